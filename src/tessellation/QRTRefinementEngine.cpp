/*
 * Hands out refinement engines with one reference for the caller: the override if one is set, else
 * a new engine or that of the thread.
 */
#include "tessellation/QRTRefinementEngine.h"

#include "system/QRTRef.h"
#include "tessellation/DefaultRefinementEngine.h"

using namespace QRTInternal;

namespace {

std::atomic<QRTRefinementEngine*> override = nullptr;

} // namespace

QRTRefinementEngine* QRTRefinementEngine::GetEngine(QRTEngineType type, QRTEngineSafety safety)
{
    // Comes before the tests of type and safety, so it answers for all of them.
    if (QRTRefinementEngine* const engine = override)
        return QRTRef(engine).Detach();
    if (type != QRTUsualEngine)
        return nullptr;
    if (safety == QRTOwnEngine)
        return new DefaultRefinementEngine;
    // Take adopts the reference a new engine starts with; the thread keeps it until it ends.
    thread_local const QRTRef<QRTRefinementEngine> shared =
        QRTRef<QRTRefinementEngine>::Take(new DefaultRefinementEngine);
    return safety == QRTSharedEngine ? QRTRef(shared).Detach() : nullptr;
}

unsigned QRTRefinementEngine::Release()
{
    const unsigned left = --_references;
    if (left == 0)
        delete this;
    return left;
}

void QRTRefinementEngine::SetHRVEngine(QRTRefinementEngine* engine)
{
    override = engine;
}

void QRTRefinementEngine::ResetHRVEngine()
{
    override = nullptr;
}
