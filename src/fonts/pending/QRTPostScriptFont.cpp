// Stands in until the class is there; then the build leaves this file out.
#include "fonts/QRTPostScriptFont.h"

QRTPostScriptFont::QRTPostScriptFont() = default;
QRTPostScriptFont::QRTPostScriptFont(int index) : QRTOutlineFont(index) {}
QRTPostScriptFont::~QRTPostScriptFont() = default;
HRESULT QRTPostScriptFont::GetFontMetrics(QRTFontMetrics&)
{
    return E_FAIL;
}
void QRTPostScriptFont::ReadAfmOtherInformation() {}
bool QRTPostScriptFont::FindCodeOfGlyph(int, char16_t&) const
{
    return false;
}
void QRTPostScriptFont::sInitializePostScriptStaticData() {}
void QRTPostScriptFont::sResetPostScriptEnvironment() {}
