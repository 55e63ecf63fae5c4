#pragma once

#include "foundation/OwnPrimitive.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "reps3d/QRT3DRep.h"

/// Many points, as one set of marks. They lie before all faces, as marks do, unless their look has the `LineType`: faces hide
/// the points of a scan that lie behind them then.
class QRT3DCloudOfPointsRep : public QRT3DRep
{
    QRTDeclareClass(QRT3DCloudOfPointsRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    QRT3DCloudOfPointsRep() = default;
    QRT3DCloudOfPointsRep(float* points, int count, QRTSymbolType symbol); ///< copied
    QRT3DCloudOfPointsRep(float* points, int count, QRTSymbolType symbol, QRTModelIdentificator& identificator,
                          void* controller);
    static QRT3DCloudOfPointsRep* CreateRep() { return new QRT3DCloudOfPointsRep; }
    static QRT3DCloudOfPointsRep* CreateRep(float* points, int count, QRTSymbolType symbol)
    {
        return new QRT3DCloudOfPointsRep(points, count, symbol);
    }

    void SetSymbolType(QRTSymbolType symbol);
    void DrawShading(QRTRender& render, int inside) override;

private:
    void Build(float* points, int count, QRTSymbolType symbol);

    QRTInternal::OwnPrimitive<QRT3DMarkerGP> _marker;
};
