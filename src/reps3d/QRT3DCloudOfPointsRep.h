#pragma once

#include "foundation/OwnPrimitive.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "reps3d/QRT3DRep.h"

/// Many points, such as those of a scan, each shown by a mark. They are seen through all faces. To let faces hide them, give them a
/// look of QRTGraphicAttributeSet::LineType.
class QRT3DCloudOfPointsRep : public QRT3DRep
{
    QRTDeclareClass(QRT3DCloudOfPointsRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    QRT3DCloudOfPointsRep() = default;
    QRT3DCloudOfPointsRep(float* points, int count, QRTSymbolType symbol); ///< copies the points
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
