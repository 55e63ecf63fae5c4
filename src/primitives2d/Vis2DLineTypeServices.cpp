#include "primitives2d/Vis2DLineTypeServices.h"

HRESULT Vis2DLineTypeServices::Apply2DLineType(const QRT2DLineGP&, unsigned short, float, QRTFont*, QRT2DLineGP*&,
                                               float)
{
    return E_FAIL;
}

HRESULT Vis2DLineTypeServices::GetPolylineFromEllipse(const QRT2DArcEllipseGP*, QRT2DLineGP*&, float)
{
    return E_FAIL;
}

void Vis2DLineTypeServices::StreamGPWith2DLineTypeToFile(QRTSupport&) {}
