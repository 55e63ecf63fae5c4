/*
 * Keeps the settings as bits of one word, which copies take over; a null source gives 0.
 */
#include "files/QRTVRXSetting.h"

QRTVRXSetting::QRTVRXSetting(int flags) : _flags(static_cast<std::uint32_t>(flags)) {}
QRTVRXSetting::QRTVRXSetting(const QRTVRXSetting* other) : _flags(other ? other->_flags : 0) {}
QRTVRXSetting::QRTVRXSetting(const QRTVRXSetting&) = default;
QRTVRXSetting& QRTVRXSetting::operator=(const QRTVRXSetting&) = default;
QRTVRXSetting::~QRTVRXSetting() = default;

int QRTVRXSetting::GetKLVOverrideFlag() const
{
    // WithoutKLV wins if both bits are set.
    return Has(WithoutKLV) ? static_cast<int>(WithoutKLV) : static_cast<int>(_flags & WithKLV);
}

void QRTVRXSetting::SetKLVOverrideFlag(unsigned flag)
{
    // Clears both bits first, so the new choice replaces the old one.
    _flags = (_flags & ~(WithKLV | WithoutKLV)) | flag;
}
