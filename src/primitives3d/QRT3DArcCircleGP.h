/*
 * Makes the arc of a circle out of that of an ellipse by giving its one radius twice. Drawing,
 * culling and reading are inherited; Stream differs, as it writes a tag of its own.
 */
#pragma once

#include "primitives3d/QRT3DArcEllipseGP.h"

/// An arc of a circle in space.
class QRT3DArcCircleGP : public QRT3DArcEllipseGP
{
    QRTDeclareClass(QRT3DArcCircleGP, QRT3DArcEllipseGP)
    friend class QRTDmuAccess;

public:
    using QRT3DArcEllipseGP::IsAKindOf;

    QRT3DArcCircleGP() = default;
    QRT3DArcCircleGP(const QRTMathPointf& centre, const QRTMathVectorf& normal, float radius,
                     const QRTMathVectorf& axis, float startAngle, float endAngle, int fine)
        : QRT3DArcEllipseGP(centre, normal, radius, radius, axis, startAngle, endAngle, fine)
    {}

    void Stream(QRTStreamer& streamer, int withTag) override;
};
