/*
 * Provides the plain behaviour of a rendering context: no storage managers, no extensions, and a
 * character font borrowed from its partner when it has none itself.
 */
#include "card/QRTVisuContext.h"

#include "card/FrameTraces.h"
#include "card/QRTVisGPUStorageManager.h"
#include "card/QRTVisTexturesStorageManager.h"
#include "threads/QRTThreads.h"

using namespace QRTInternal;

const QRTTrace& QRTInternal::GetContextTrace()
{
    // Never destroyed, so contexts that end late can still print.
    static const QRTTrace& trace = *new QRTTrace("VisuContext", "Visu context management");
    return trace;
}

QRTVisuContext::QRTVisuContext(QRTVisuContext* partner) : _partner(partner)
{
    GetContextTrace().Print("\nCreating visu context %p on thread %i\n", static_cast<void*>(this), QRTGetThreadId());
}

QRTVisuContext::~QRTVisuContext() = default;

QRTVisGPUStorageManager* QRTVisuContext::GetGPUStorageManager()
{
    return nullptr;
}

QRTVisTexturesStorageManager* QRTVisuContext::GetTexturesStorageManager()
{
    return nullptr;
}

void QRTVisuContext::FlushStateMachine()
{
    // A context without a state machine has nothing to flush.
    if (_stateMachine)
        _stateMachine->Flush();
}

std::uint16_t QRTVisuContext::IsExtensionPresent(const char*)
{
    return 0;
}

QRTCharacterFont* QRTVisuContext::GetCharacterFont() const
{
    // The question passes from partner to partner until one has a font; null comes back if the
    // last has none either.
    return _characterFont || !_partner ? _characterFont : _partner->GetCharacterFont();
}
