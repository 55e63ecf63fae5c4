/*
 * A circle is kept as an ellipse with two equal radii and an axis angle of 0, so the base class
 * does its tessellation, culling and immediate drawing. Only the record in the stream and the call
 * to the render differ.
 */
#pragma once

#include "primitives2d/QRT2DArcEllipseGP.h"

/// An arc of a circle in a drawing.
class QRT2DArcCircleGP : public QRT2DArcEllipseGP
{
    QRTDeclareClass(QRT2DArcCircleGP, QRT2DArcEllipseGP)
    friend class QRTDmuAccess;

public:
    using QRT2DArcEllipseGP::IsAKindOf;

    QRT2DArcCircleGP() = default;
    QRT2DArcCircleGP(const QRTMathPoint2D& centre, double radius, double startAngle, double endAngle, int filled,
                     int fine)
        : QRT2DArcEllipseGP(centre, radius, radius, startAngle, endAngle, 0, filled, fine)
    {}
    QRT2DArcCircleGP(const QRTMathPoint2Df& centre, double radius, double startAngle, double endAngle, int filled,
                     int fine)
        : QRT2DArcCircleGP(QRTMathPoint2D(centre), radius, startAngle, endAngle, filled, fine)
    {}

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void Draw(QRTRender& render) override;

    // Giving the radius twice keeps the two equal; the base also tells the page of the change.
    void Modify(const float centre[2], float radius) { QRT2DArcEllipseGP::Modify(centre, radius, radius); }
    // The centre is a pointer to the arc's own numbers, the rest are copies.
    void Get(double** centre, double* radius, double* startAngle, double* endAngle, int* filled)
    {
        *centre = _centre.Data();
        *radius = _firstRadius;
        *startAngle = _startAngle;
        *endAngle = _endAngle;
        *filled = _isFilled;
    }
};
