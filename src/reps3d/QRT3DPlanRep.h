/*
 * Wraps a plane primitive that is given once, in the constructor with an origin and two
 * directions, and is only read and drawn after that.
 */
#pragma once

#include "foundation/OwnPrimitive.h"
#include "primitives3d/QRT3DFixedPlanGP.h"
#include "reps3d/QRT3DRep.h"

/// A plane, shown as a square that keeps its size on the screen.
class QRT3DPlanRep : public QRT3DRep
{
    QRTDeclareClass(QRT3DPlanRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    // No public method adds a plane later: such a rep draws nothing, and its Get leaves the
    // arguments as they were.
    QRT3DPlanRep() = default;
    explicit QRT3DPlanRep(QRTModelIdentificator& identificator, void* controller = nullptr)
        : QRT3DRep(identificator, controller)
    {}
    QRT3DPlanRep(const QRTMathPointf& origin, const QRTMathDirectionf& first, const QRTMathDirectionf& second,
                 float size);
    static QRT3DPlanRep* CreateRep() { return new QRT3DPlanRep; }
    // Half of `size` becomes the reach of the bounding sphere on the screen, with a lower limit of
    // 15 millimetres.
    static QRT3DPlanRep* CreateRep(const QRTMathPointf& origin, const QRTMathDirectionf& first,
                                   const QRTMathDirectionf& second, float size)
    {
        return new QRT3DPlanRep(origin, first, second, size);
    }

    /// The directions are those of the diagonals.
    void Get(QRTMathPointf& origin, QRTMathDirectionf& first, QRTMathDirectionf& second) const;
    void DrawShading(QRTRender& render, int inside) override;

private:
    QRTInternal::OwnPrimitive<QRT3DFixedPlanGP> _plane;
};
