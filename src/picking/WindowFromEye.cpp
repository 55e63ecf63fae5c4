/*
 * Holds the window of a pick as an eye point in double and short float offsets from it to points
 * on the near, far and side planes. The constructor gets the offsets from rays through the middle
 * and the edges of the window, MoveBelow takes eye and offsets into the coordinates of a part, and
 * PlacePlanes makes plane distances of them. Sums are done in double and rounded last, so large
 * coordinates lose little.
 */
#include "picking/WindowFromEye.h"

#include "geometry/QRT4x4Matrix.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"
#include "viewpoints/ViewCenter.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace QRTInternal {

bool WindowFromEye::IsWanted(const QRT3DViewpoint& view)
{
    return GetViewCenter(view) != QRTMathPointf();
}

WindowFromEye::WindowFromEye(const QRT3DViewpoint& view, const Place& place) : _eye(view.GetExactOrigin())
{
    const auto look = [&](float right, float down) {
        return view.ComputeRayFromPixel(place.x + right * place.halfWidth, place.y + down * place.halfHeight,
                                        place.width, place.height, place.ratio);
    };
    const QRT3DViewpoint::Ray middle = look(0, 0);
    _toNear = middle.toNear;
    _toFar = middle.toFar;
    if (view.GetProjectionType() == QRTPerspectiveProjection)
        return; // the sides meet in the eye
    // Left, right, lower, upper: PlacePlanes pairs these by index with planes 2 to 5 of the
    // viewport, so the order must stay.
    _toSides[0] = look(-1, 0).toNear;
    _toSides[1] = look(1, 0).toNear;
    _toSides[2] = look(0, 1).toNear;
    _toSides[3] = look(0, -1).toNear;
}

void WindowFromEye::MoveBelow(const QRT4x4Matrix& matrix)
{
    const float* const m = matrix.GetMatrix();
    const QRTMathVector rows[3] = {{m[0], m[1], m[2]}, {m[4], m[5], m[6]}, {m[8], m[9], m[10]}};
    // Dotted with these cross products and divided by the determinant, a vector is multiplied by
    // the inverse of the upper 3x3 part. With a scale of 2, (2, 0, 0) gives 2 * 4 / 8 = 1. The
    // determinant must not be 0.
    const QRTMathVector across[3] = {rows[1] ^ rows[2], rows[2] ^ rows[0], rows[0] ^ rows[1]};
    const double determinant = rows[0] * across[0];
    const auto turnBack = [&](const QRTMathVector& way) {
        return QRTMathVector(way * across[0], way * across[1], way * across[2]) * (1 / determinant);
    };
    // Only the eye is a place and loses the translation; the offsets are directions and are just
    // turned and scaled back.
    const QRTMathVector eye = turnBack(_eye - QRTMathPoint(m[12], m[13], m[14]));
    _eye = QRTMathPoint(eye.x, eye.y, eye.z);
    for (QRTMathVectorf* const way : {&_toNear, &_toFar, &_toSides[0], &_toSides[1], &_toSides[2], &_toSides[3]})
        *way = QRTMathVectorf(turnBack(QRTMathVector(*way)));
}

/// What is still far from the origin may lie a step of a float beside its place: it is let in.
void WindowFromEye::PlacePlanes(QRT3DViewport& window) const
{
    float *x, *y, *z, *d;
    window.GetPlanes(&x, &y, &z, &d);
    // With an eye coordinate of 1,000,000 the step is about 0.12.
    const double step =
        std::numeric_limits<float>::epsilon() * std::max({std::abs(_eye.x), std::abs(_eye.y), std::abs(_eye.z)});
    const QRTMathVectorf* const places[] = {&_toNear, &_toFar, &_toSides[0], &_toSides[1], &_toSides[2], &_toSides[3]};
    for (int i = 0; i < std::min(window.GetNbPlanes(), QRT3DViewport::FrustumPlanes); ++i) {
        const QRTMathPoint place = _eye + QRTMathVector(*places[i]);
        d[i] = static_cast<float>(-(x[i] * place.x + y[i] * place.y + z[i] * place.z) - step);
    }
}

} // namespace QRTInternal
