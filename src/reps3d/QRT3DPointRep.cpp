/*
 * Builds the single mark of a point and its bounding sphere. Modify and SetSymbol each read back
 * the half that they don't change, then build both anew.
 */
#include "reps3d/QRT3DPointRep.h"

#include "reps3d/ShapeDrawing.h"

void QRT3DPointRep::BuildPoint(const QRTMathPointf& point, QRTSymbolType symbol)
{
    _marker.reset(new QRT3DMarkerGP(point.Data(), 1, symbol, 1));
    SetBoundingElement(QRT3DBoundingSphere(point, 0, 1));
}

QRTMathPointf QRT3DPointRep::GetPoint() const
{
    if (!_marker)
        return {};
    float* point;
    int count;
    QRTSymbolType symbol;
    _marker->Get(&point, &count, &symbol);
    return QRTMathPointf(point);
}

void QRT3DPointRep::Modify(const QRTMathPointf& point)
{
    // Stays 1 only where there is no mark yet; otherwise Get overwrites it, so a moved point keeps
    // its symbol.
    auto symbol = static_cast<QRTSymbolType>(1);
    float* former;
    int count;
    if (_marker)
        _marker->Get(&former, &count, &symbol);
    BuildPoint(point, symbol);
}

void QRT3DPointRep::SetSymbol(QRTSymbolType symbol)
{
    // Where there is no mark, this makes one at the origin.
    BuildPoint(GetPoint(), symbol);
}

void QRT3DPointRep::DrawShading(QRTRender& render, int inside)
{
    if (inside ? render.IsDrawable(GetGraphicAttributeSet(), *this, nullptr) : IsDrawableNow(render))
        QRTInternal::DrawShape(render, *this, _marker.get());
}
