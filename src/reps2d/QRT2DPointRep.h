/*
 * Declares a leaf whose whole state is its marker primitive: neither the point nor the symbol is
 * stored beside it. Constructors and changes therefore meet in BuildPoint, which replaces the
 * marker.
 */
#pragma once

#include "mathematics/QRTMathPoint.h"
#include "primitives2d/QRT2DMarkerGP.h"
#include "reps2d/QRT2DLeafRep.h"

/// A point of a drawing, shown as a mark.
class QRT2DPointRep : public QRT2DLeafRep<QRT2DMarkerGP, QRTPointRule>
{
    QRTDeclareClass(QRT2DPointRep, QRT2DRep)
    friend class QRTDmuAccess;

public:
    QRT2DPointRep() = default;
    QRT2DPointRep(const QRTMathPoint2Df& point, QRTSymbolType symbol) { BuildPoint(point, symbol); }
    QRT2DPointRep(const QRTMathPoint2Df& point, QRTSymbolType symbol, QRTModelIdentificator& identificator,
                  void* controller)
        : QRT2DLeafRep(identificator, controller)
    {
        BuildPoint(point, symbol);
    }

    void Modify(const QRTMathPoint2Df& point);
    void SetSymbol(QRTSymbolType symbol);

protected:
    // Needs both values each time, as the former marker is ended.
    void BuildPoint(const QRTMathPoint2Df& point, QRTSymbolType symbol);
};
