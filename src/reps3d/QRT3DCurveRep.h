#pragma once

#include "foundation/OwnPrimitive.h"
#include "primitives3d/QRT3DPolylineGP.h"
#include "reps3d/QRT3DRep.h"

#include <vector>

/// A curve as a polyline for each of several sags, which ascend. A view draws one of them.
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

    void AddWireframeLOD(int i, QRT3DPolylineGP* line,
                         float sag); ///< takes it over. Past the end it comes last; below 0 nothing happens
    void GetWireframeLOD(int i, QRT3DPolylineGP*& line, float& sag) const; ///< null and 0 outside of the list

    void DrawShading(QRTRender& render, int inside) override;

private:
    std::vector<QRTInternal::OwnPrimitive<QRT3DPolylineGP>> _levels;
    std::vector<float> _sags;
};
