/*
 * Bounds space by planes in four parallel arrays and tests points and spheres against them. A
 * sphere is tested as its centre with its radius as margin, which measures true distance only
 * while the normals have length one. Sections go behind the planes of the view with += and leave
 * with -=, so these calls must pair like a stack, the last added being the first taken away.
 */
#include "viewpoints/QRT3DViewport.h"

#include "geometry/QRT3DBoundingSphere.h"
#include "geometry/QRT4x4Matrix.h"
#include "geometry/TurnNormal.h"

#include <algorithm>

namespace {

/// What keeps its size on the screen counts with its length in the model.
float GetRadiusInModel(const QRT3DBoundingSphere& sphere, float millimetre)
{
    constexpr float Nothing = 1e-6f;
    return sphere.GetRadius() + (sphere.GetRadiusMM() > Nothing ? sphere.GetRadiusMM() * millimetre : 0);
}

} // namespace

// A count of 14 keeps 12 planes and notes 2 as left out; a negative count gives none of either.
QRT3DViewport::QRT3DViewport(int count, const float* x, const float* y, const float* z, const float* d)
    : _count(std::clamp(count, 0, MostPlanes)), _leftOut(std::max(count, 0) - _count)
{
    std::copy_n(x, _count, _x);
    std::copy_n(y, _count, _y);
    std::copy_n(z, _count, _z);
    std::copy_n(d, _count, _d);
}

QRT3DViewport::QRT3DViewport(int count, const QRTMathPointf* points, const QRTMathDirectionf* normals)
    : _count(std::clamp(count, 0, MostPlanes)), _leftOut(std::max(count, 0) - _count)
{
    for (int i = 0; i < _count; ++i) {
        _x[i] = normals[i].x;
        _y[i] = normals[i].y;
        _z[i] = normals[i].z;
        // Puts the point on the plane: normal (0, 0, 1) through z = 5 gives d = -5, so z = 6
        // yields 1 and lies outside.
        _d[i] = -(normals[i] * QRTMathVectorf(points[i]));
    }
}

QRTViewport* QRT3DViewport::Clone(QRTViewport** storage) const
{
    // Storage that is passed in must already hold a QRT3DViewport, since the cast below does not
    // check it.
    if (!*storage) {
        *storage = new QRT3DViewport;
        (*storage)->IsMalloced(0);
    }
    // Ownership belongs to the storage, not to the source, so its flag is put back after the
    // assignment.
    const int ownsItself = (*storage)->IsMalloced();
    static_cast<QRT3DViewport&>(**storage) = *this;
    (*storage)->IsMalloced(ownsItself);
    return *storage;
}

QRTViewport* QRT3DViewport::Clone() const
{
    auto* const clone = new QRT3DViewport(*this);
    clone->IsMalloced(1);
    return clone;
}

int QRT3DViewport::SizeOf() const
{
    return sizeof(QRT3DViewport);
}

void QRT3DViewport::operator*=(const QRT4x4Matrix& matrix)
{
    QRT4x4Matrix inverse;
    matrix.GetInvertedMatrix(inverse);
    for (int i = 0; i < _count; ++i) {
        const QRTMathVectorf normal(_x[i], _y[i], _z[i]);
        // For a normal of length one, origin - normal * d is a point on the plane. It moves with
        // the matrix, while the normal needs the inverse to stay perpendicular under uneven
        // scaling.
        const QRTMathPointf moved = matrix * (QRTMathPointf() - normal * _d[i]);
        const QRTMathDirectionf turned(QRTInternal::TurnBack(normal, inverse));
        _x[i] = turned.x;
        _y[i] = turned.y;
        _z[i] = turned.z;
        _d[i] = -(turned * QRTMathVectorf(moved));
    }
}

void QRT3DViewport::operator+=(const QRT3DViewport& other)
{
    // With 10 planes here and 6 in the other, 2 are added and 4 are counted as left out.
    const int added = std::min(other._count, MostPlanes - _count);
    std::copy_n(other._x, added, _x + _count);
    std::copy_n(other._y, added, _y + _count);
    std::copy_n(other._z, added, _z + _count);
    std::copy_n(other._d, added, _d + _count);
    _count += added;
    _leftOut += other._count - added;
}

void QRT3DViewport::operator-=(const QRT3DViewport& other)
{
    // The planes left out came last, so they go first: after 10 + 6, 4 leave _leftOut and 2 leave
    // _count, which is 10 again. Planes are not compared, only counted off the end.
    const int leftOut = std::min(_leftOut, other._count);
    _leftOut -= leftOut;
    _count = std::max(_count - (other._count - leftOut), 0);
}

void QRT3DViewport::GetPlanes(float** x, float** y, float** z, float** d)
{
    *x = _x;
    *y = _y;
    *z = _z;
    *d = _d;
}

int QRT3DViewport::IsInside(const float point[3]) const
{
    return IsInside(point, 0);
}

int QRT3DViewport::IsInside(const float* point, float margin) const
{
    // Written as a negated <=, so that a NaN coordinate counts as not inside. Without planes every
    // point is inside.
    for (int i = _count - 1; i >= 0; --i)
        if (!(_x[i] * point[0] + _y[i] * point[1] + _z[i] * point[2] + _d[i] <= -margin))
            return 0;
    return 1;
}

int QRT3DViewport::IsInside(const QRT3DBoundingSphere& sphere, float millimetre) const
{
    if (!sphere.HasFinitePart() || sphere.HasInfinitePart())
        return 0;
    return IsInside(sphere.GetCenter().Data(), GetRadiusInModel(sphere, millimetre));
}

int QRT3DViewport::IsOutside(const QRT3DBoundingSphere& sphere, float millimetre) const
{
    // An empty sphere is outside and never inside; an infinite one is neither.
    if (sphere.IsEmpty())
        return 1;
    if (sphere.HasInfinitePart())
        return 0;
    return IsOutside(sphere.GetCenter().Data(), GetRadiusInModel(sphere, millimetre));
}

int QRT3DViewport::IsOutside(const float point[3], float margin) const
{
    // Section planes are passed over here. A sphere that crosses a plane is neither inside nor
    // outside, and one near a corner may be kept although it shows nothing.
    const int count = std::min(_count, FrustumPlanes);
    for (int i = 0; i < count; ++i)
        if (_x[i] * point[0] + _y[i] * point[1] + _z[i] * point[2] + _d[i] - margin > 0)
            return 1;
    return 0;
}
