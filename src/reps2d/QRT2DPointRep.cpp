/*
 * Shows a point as a marker primitive with bounds of one millimetre around it. Modify and
 * SetSymbol each read the part they keep from the old marker and build a new one.
 */
#include "reps2d/QRT2DPointRep.h"

void QRT2DPointRep::BuildPoint(const QRTMathPoint2Df& point, QRTSymbolType symbol)
{
    constexpr float Millimetre = 1;
    SetPrimitive(new QRT2DMarkerGP(point.Data(), 1, symbol), {point.x, point.y, Millimetre});
}

void QRT2DPointRep::Modify(const QRTMathPoint2Df& point)
{
    float* former;
    int count;
    QRTSymbolType symbol = QRTSymbolCross;
    if (_primitive)
        _primitive->Get(&former, &count, &symbol);
    BuildPoint(point, symbol);
}

void QRT2DPointRep::SetSymbol(QRTSymbolType symbol)
{
    float* point = nullptr;
    int count = 0;
    QRTSymbolType former;
    if (_primitive)
        _primitive->Get(&point, &count, &former);
    // Without a former marker the count stays 0 and a default point is used.
    BuildPoint(count ? QRTMathPoint2Df(point) : QRTMathPoint2Df(), symbol);
}
