#pragma once

#include "foundation/QRTRender.h"
#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"

namespace QRTInternal {

/// What a plane of fixed size shows in this view: its square, or two arms that meet at one of its corners.
struct FixedPlanFigure
{
    FixedPlanFigure(const QRTRender& render, const QRTMathPointf& origin, const QRTMathDirectionf& first,
                    const QRTMathDirectionf& second, float lengthInMM, int visuMode)
    {
        constexpr int CornerMark = 1;
        const float half = render.GetMMFromModelRatio(origin) * lengthInMM * 0.5f;
        const QRTMathVectorf a = first * half, b = second * half;
        if (visuMode == CornerMark) {
            const QRTMathPointf tip = origin + a;
            Add({tip + (a + b) * 0.5f, tip, tip + (a - b) * 0.5f});
        } else {
            Add({origin + a, origin + b, origin - a, origin - b, origin + a});
        }
    }
    void Draw(QRTRender& render) const { render.ImmediateDraw3DPolyline(points[0], count, QRTTessOrdinary); }

    float points[5][3];
    int count = 0;

private:
    void Add(std::initializer_list<QRTMathPointf> corners)
    {
        for (const QRTMathPointf& corner : corners)
            std::copy_n(corner.Data(), 3, points[count++]);
    }
};

} // namespace QRTInternal
