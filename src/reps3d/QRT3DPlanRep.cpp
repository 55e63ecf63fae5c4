/*
 * Makes the primitive of a plane with a bounding sphere that fits its size on the screen, and
 * draws it if there is one.
 */
#include "reps3d/QRT3DPlanRep.h"

#include "reps3d/ShapeDrawing.h"

#include <algorithm>

QRT3DPlanRep::QRT3DPlanRep(const QRTMathPointf& origin, const QRTMathDirectionf& first, const QRTMathDirectionf& second,
                           float size)
    : _plane(new QRT3DFixedPlanGP(origin, first, second, size))
{
    constexpr float LeastReach = 15; // in millimetres of the screen
    // Half the size counts, but at least 15: size 20 gives 15, size 50 gives 25.
    SetBoundingElement(QRT3DBoundingSphere(origin, 0, std::max(LeastReach, size / 2)));
}

void QRT3DPlanRep::Get(QRTMathPointf& origin, QRTMathDirectionf& first, QRTMathDirectionf& second) const
{
    if (_plane)
        _plane->Get(origin, first, second);
}

void QRT3DPlanRep::DrawShading(QRTRender& render, int)
{
    if (_plane && IsDrawableNow(render))
        QRTInternal::DrawShape(render, *this, _plane.get());
}
