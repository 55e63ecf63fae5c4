/*
 * Builds the segment primitive of a rep together with its bounding sphere, gives the two ends back
 * and draws the segment. BuildLine replaces primitive and sphere in one go, so they describe the
 * same line.
 */
#include "reps3d/QRT3DLineRep.h"

#include "reps3d/ShapeDrawing.h"

#include <algorithm>
#include <cmath>

void QRT3DLineRep::BuildLine(const QRTMathPointf& start, const QRTMathPointf& end)
{
    const float points[] = {start.x, start.y, start.z, end.x, end.y, end.z};
    _line.reset(new QRT3DLineGP(points, 2, 1, QRT3DLineGP::Segments));
    const QRTMathVectorf half = (end - start) * 0.5f;
    // The sphere has the segment as its diameter: ends (0, 0, 0) and (6, 8, 0) give the centre (3,
    // 4, 0) and the radius 5.
    QRT3DBoundingSphere sphere(start + half, std::sqrt(half * half), 0);
    if (_line->GetTessStatus(1) == QRTTessUnbounded)
        sphere.SetInfinite();
    SetBoundingElement(sphere);
}

void QRT3DLineRep::Get(float coordinates[6]) const
{
    // Without a line the caller still gets defined numbers.
    if (_line && _line->GetNbPoints() == 2)
        std::copy_n(_line->GetPoints(), 6, coordinates);
    else
        std::fill_n(coordinates, 6, 0.f);
}

void QRT3DLineRep::Get(QRTMathPointf& start, QRTMathPointf& end) const
{
    float coordinates[6];
    Get(coordinates);
    start = QRTMathPointf(coordinates);
    end = QRTMathPointf(coordinates + 3);
}

void QRT3DLineRep::DrawShading(QRTRender& render, int inside)
{
    if (inside ? render.IsDrawable(GetGraphicAttributeSet(), *this, nullptr) : IsDrawableNow(render))
        QRTInternal::DrawShape(render, *this, _line.get());
}
