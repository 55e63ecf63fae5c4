/*
 * Shows one point as a mark. Position and symbol live only in the marker primitive, not in fields
 * of the rep, so GetPoint asks the marker, and the private BuildPoint replaces it whenever one of
 * them changes.
 */
#pragma once

#include "foundation/OwnPrimitive.h"
#include "mathematics/QRTMathPoint.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "reps3d/QRT3DRep.h"

/// A point, shown as a mark.
class QRT3DPointRep : public QRT3DRep
{
    QRTDeclareClass(QRT3DPointRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    // Holds no mark until Modify or SetSymbol builds one.
    QRT3DPointRep() = default;
    explicit QRT3DPointRep(QRTModelIdentificator& identificator, void* controller = nullptr)
        : QRT3DRep(identificator, controller)
    {}
    QRT3DPointRep(const QRTMathPointf& point, QRTSymbolType symbol) { BuildPoint(point, symbol); }
    QRT3DPointRep(const QRTMathPointf& point, QRTSymbolType symbol, QRTModelIdentificator& identificator,
                  void* controller)
        : QRT3DRep(identificator, controller)
    {
        BuildPoint(point, symbol);
    }
    static QRT3DPointRep* CreateRep() { return new QRT3DPointRep; }
    static QRT3DPointRep* CreateRep(const QRTMathPointf& point, QRTSymbolType symbol)
    {
        return new QRT3DPointRep(point, symbol);
    }

    QRTMathPointf GetPoint() const; ///< the origin where there is no mark
    // Keeps the symbol of the present mark.
    void Modify(const QRTMathPointf& point);
    void SetSymbol(QRTSymbolType symbol);

    void DrawShading(QRTRender& render, int inside) override;

private:
    void BuildPoint(const QRTMathPointf& point, QRTSymbolType symbol);

    // Null until BuildPoint has run. Code that reads the marker has to check for that first.
    QRTInternal::OwnPrimitive<QRT3DMarkerGP> _marker;
};
