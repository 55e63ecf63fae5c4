/*
 * Keeps up to four contexts that ended supports gave back, so that the next support need not wait
 * for a new one. Take hands out the one returned last, and GiveBack keeps a context or has the
 * manager destroy it. The mutex guards the list alone: contexts are made and destroyed outside the
 * lock.
 */
#include "opengl/driver/RestingContexts.h"

#include "card/QRTVisuContextManager.h"
#include "frames/QRTVisualizationScheduler.h"
#include "opengl/driver/QRTGLContext.h"

namespace QRTInternal {

RestingContexts& RestingContexts::Get()
{
    static RestingContexts& contexts = *new RestingContexts; // supports may end after everything else
    return contexts;
}

QRTVisuContext* RestingContexts::Take()
{
    {
        const std::lock_guard lock(_mutex);
        if (!_contexts.empty()) {
            QRTVisuContext* const context = _contexts.back();
            _contexts.pop_back();
            return context;
        }
    }
    return QRTVisualizationScheduler::GetContextManager()->CreateOffScreenContext(nullptr, 0, 1, 1, 1, 1);
}

void RestingContexts::GiveBack(QRTVisuContext* context)
{
    if (!context)
        return;
    if (static_cast<QRTGLContext*>(context)->MayRest()) {
        // A fifth one is destroyed below.
        constexpr std::size_t Most = 4;
        const std::lock_guard lock(_mutex);
        if (_contexts.size() < Most) {
            _contexts.push_back(context);
            return;
        }
    }
    QRTVisualizationScheduler::GetContextManager()->DestroyContext(context);
}

} // namespace QRTInternal
