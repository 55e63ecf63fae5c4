#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"

class QRT3DViewpoint;
class QRT3DViewport;
class QRT4x4Matrix;

namespace QRTInternal {

/// The window of a pick as the eye has it. Kilometres from the origin of a scene floats have steps of half a millimetre, but below
/// the matrix of a part they are small: there the window lies as exactly as the part is drawn.
class WindowFromEye
{
public:
    struct Place ///< in pixels
    {
        float x, y, halfWidth, halfHeight;
        float width, height, ratio; ///< of the support
    };
    static bool IsWanted(const QRT3DViewpoint& view); ///< near the origin nobody would see a difference
    WindowFromEye(const QRT3DViewpoint& view, const Place& place);

    void MoveBelow(const QRT4x4Matrix& matrix);
    void PlacePlanes(QRT3DViewport& window) const; ///< which has their normals
    // The ends of the ray through its middle
    QRTMathPointf GetNear() const { return QRTMathPointf(_eye + QRTMathVector(_toNear)); }
    QRTMathPointf GetFar() const { return QRTMathPointf(_eye + QRTMathVector(_toFar)); }

private:
    QRTMathPoint _eye;
    QRTMathVectorf _toNear, _toFar, _toSides[4];
};

} // namespace QRTInternal
