// Stands in until the class is there; then the build leaves this file out.
#include "fonts/QRTType1Font.h"

#include "fonts/QRTFontResourceError.h"

QRTType1Font::QRTType1Font(int index) : QRTPostScriptFont(index)
{
    QRTThrow(QRTFontResourceError(FoInNotReadable), _Path);
}
QRTType1Font::~QRTType1Font() = default;
PostScriptProgramContext QRTType1Font::GetProgramContext(int) const
{
    return {};
}
void QRTType1Font::sInitializeType1StaticData() {}
void QRTType1Font::sResetType1Environment() {}
