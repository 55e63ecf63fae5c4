/*
 * Wraps one elliptical arc primitive and keeps the bounding sphere of the rep in step with it.
 * Changes go to the arc first, and SetBounds then makes the sphere anew wherever radii or their
 * unit may have changed. A rep made by the default constructor has no arc, so the modifiers do
 * nothing on it.
 */
#include "reps3d/QRT3DArcEllipseRep.h"

#include "reps3d/ShapeDrawing.h"

#include <algorithm>

QRT3DArcEllipseRep::QRT3DArcEllipseRep(const QRTMathPointf& centre, const QRTMathVectorf& normal, float firstRadius,
                                       float secondRadius, const QRTMathVectorf& axis, float startAngle, float endAngle,
                                       int fine)
    : _arc(new QRT3DArcEllipseGP(centre, normal, firstRadius, secondRadius, axis, startAngle, endAngle, fine))
{
    // Needs the arc to exist already, since SetBounds asks it for its unit.
    SetBounds(centre, firstRadius, secondRadius);
}

QRT3DArcEllipseRep* QRT3DArcEllipseRep::CreateRep(const QRTMathPointf& centre, const QRTMathVectorf& normal,
                                                  float firstRadius, float secondRadius, const QRTMathVectorf& axis,
                                                  float startAngle, float endAngle, int fine)
{
    return new QRT3DArcEllipseRep(centre, normal, firstRadius, secondRadius, axis, startAngle, endAngle, fine);
}

void QRT3DArcEllipseRep::SetBounds(const QRTMathPointf& centre, float firstRadius, float secondRadius)
{
    // The larger radius covers the whole ellipse, and so any arc of it, whatever the angles are.
    const float radius = std::max(firstRadius, secondRadius);
    // The sphere has one radius in model units and one in millimetres of the screen. Radii 3 and 5
    // give 0 and 5 for a fixed size, otherwise 5 and 0.
    SetBoundingElement(_arc->IsFixedSize() ? QRT3DBoundingSphere(centre, 0, radius)
                                           : QRT3DBoundingSphere(centre, radius, 0));
}

void QRT3DArcEllipseRep::Modify(const QRTMathPointf& centre, const QRTMathVectorf& normal, const QRTMathVectorf& axis)
{
    if (_arc)
        _arc->Modify(centre, normal, axis);
}

void QRT3DArcEllipseRep::Modify(const QRTMathPointf& centre, const QRTMathVectorf& normal, float firstRadius,
                                float secondRadius, const QRTMathVectorf& axis, float startAngle, float endAngle,
                                int fine)
{
    if (!_arc)
        return;
    _arc->Modify(centre, normal, firstRadius, secondRadius, axis, startAngle, endAngle, fine);
    SetBounds(centre, firstRadius, secondRadius);
}

void QRT3DArcEllipseRep::Modify(const QRTMathPointf& centre, float firstRadius, float secondRadius, float startAngle,
                                float endAngle)
{
    if (!_arc)
        return;
    _arc->Modify(centre, firstRadius, secondRadius, startAngle, endAngle);
    SetBounds(centre, firstRadius, secondRadius);
}

void QRT3DArcEllipseRep::FixArc(int fixed)
{
    if (!_arc)
        return;
    // Comes before SetBounds, which reads the new state from the arc.
    _arc->FixArcGP(fixed);
    const QRT3DBoundingSphere sphere = GetBoundingElement();
    // One of the two radii is 0, so the maximum in SetBounds picks the other: 5 and 0 become 0 and
    // 5 when the arc gets fixed. The number stays, its unit changes.
    SetBounds(sphere.GetCenter(), sphere.GetRadius(), sphere.GetRadiusMM());
}

void QRT3DArcEllipseRep::DrawShading(QRTRender& render, int)
{
    if (IsDrawableNow(render))
        QRTInternal::DrawShape(render, *this, _arc.get());
}
