// Stands in until the class is there; then the build leaves this file out.
#include "fonts/QRTStrokeFont.h"

QRTStrokeFont::QRTStrokeFont(int index) : QRTFont(index) {}
void QRTStrokeFont::ReadStrokeFontFile() {}
HRESULT QRTStrokeFont::GetTextPolyLine(QRTUnicodeString, QRT2DGeomTextAttributeSet&, QRT2DGeomTextPolylineList&)
{
    return E_NOTIMPL;
}
