#pragma once

#include "foundation/OwnPrimitive.h"
#include "primitives3d/QRT3DPolylineGP.h"
#include "reps3d/QRT3DRep.h"

#include <vector>

/// A curve. It has several polylines, the finest first, of which a view draws one. The sag of a polyline tells how far it may lie
/// beside the curve.
class QRT3DCurveRep : public QRT3DRep
{
    QRTDeclareClass(QRT3DCurveRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    QRT3DCurveRep() = default;
    explicit QRT3DCurveRep(QRTModelIdentificator& identificator, void* controller = nullptr)
        : QRT3DRep(identificator, controller)
    {}
    static QRT3DCurveRep* CreateRep() { return new QRT3DCurveRep; }

    /// Takes it over. An index that is too large adds it at the end, one below 0 does nothing.
    void AddWireframeLOD(int i, QRT3DPolylineGP* line, float sag);
    void GetWireframeLOD(int i, QRT3DPolylineGP*& line, float& sag) const; ///< null and 0: there is no such polyline

    void DrawShading(QRTRender& render, int inside) override;

private:
    std::vector<QRTInternal::OwnPrimitive<QRT3DPolylineGP>> _levels;
    std::vector<float> _sags;
};
