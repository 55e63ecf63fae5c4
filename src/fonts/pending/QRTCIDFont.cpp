// Stands in until the class is there; then the build leaves this file out.
#include "fonts/QRTCIDFont.h"

#include "fonts/QRTFontResourceError.h"

QRTCIDFont::QRTCIDFont(int index) : QRTPostScriptFont(index)
{
    QRTThrow(QRTFontResourceError(FoInNotReadable), _Path);
}
QRTCIDFont::~QRTCIDFont() = default;
void QRTCIDFont::LoadDescriptionList(int, const char16_t*) {}
PostScriptProgramContext QRTCIDFont::GetProgramContext(int) const
{
    return {};
}
bool QRTCIDFont::FindGlyphNumber(char16_t, std::uint16_t&) const
{
    return false;
}
bool QRTCIDFont::FindCodeOfGlyph(int, char16_t&) const
{
    return false;
}
void QRTCIDFont::sInitializeCIDStaticData() {}
void QRTCIDFont::sResetCIDEnvironment() {}
