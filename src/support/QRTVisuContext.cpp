/*
 * Gives a context's plain answers, with no storage managers and no extensions, and lets it borrow
 * its partner's character font.
 */
#include "support/QRTVisuContext.h"

#include "support/QRTVisGPUStorageManager.h"
#include "support/QRTVisTexturesStorageManager.h"

QRTVisuContext::QRTVisuContext(QRTVisuContext* partner) : _partner(partner) {}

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
    if (_stateMachine)
        _stateMachine->Flush();
}

std::uint16_t QRTVisuContext::IsExtensionPresent(const char*)
{
    return 0;
}

QRTCharacterFont* QRTVisuContext::GetCharacterFont() const
{
    // The context's own font comes first, then the search follows the partners until one has a
    // font or the chain ends with null.
    return _characterFont || !_partner ? _characterFont : _partner->GetCharacterFont();
}
