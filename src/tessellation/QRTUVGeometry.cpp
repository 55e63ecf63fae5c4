/*
 * Works out normals, tangents and axis systems of the exact shapes behind faces and edges. Where a
 * shape has answers, the member for one point calls the one for many with a count of 1, which
 * fetches the frame once if it needs one and runs a helper on each point. For round shapes the
 * helpers divide by the radius instead of measuring the vector, so a result has length 1 only for
 * a point that lies on the shape. What a shape doesn't override ends in E_NOTIMPL from the base
 * class.
 */
#include "tessellation/QRTUVGeometry.h"

#include "primitives3d/compact/PackedIndices.h"
#include "tessellation/FloatArrays.h"
#include "tessellation/QRTUVCircle.h"
#include "tessellation/QRTUVCone.h"
#include "tessellation/QRTUVCylinder.h"
#include "tessellation/QRTUVLine.h"
#include "tessellation/QRTUVPlane.h"
#include "tessellation/QRTUVSphere.h"
#include "tessellation/QRTUVTore.h"

#include <cmath>

using namespace QRTInternal;

namespace {

// The floats are widened to doubles before the subtraction, so the difference adds no float
// rounding of its own.
QRTMathVector GetOffset(const float* point, const QRTMathPoint& from)
{
    return QRTMathPoint(point[0], point[1], point[2]) - from;
}

// Divides by the length that the caller expects, not by the vector's own. A point at distance 3
// from the axis of a cylinder with radius 2 thus gets a normal of length 1.5. A length of 0 writes
// three zeros instead of dividing.
HRESULT Store(const QRTMathVector& vector, double length, float* result)
{
    const QRTMathVector unit = length != 0 ? vector / length : QRTMathVector();
    for (int i = 0; i < 3; ++i)
        result[i] = static_cast<float>(unit[i]);
    return S_OK;
}

/// compute(point, result) for each of them, until one fails.
template <class Compute>
HRESULT ComputeEach(const float* points, unsigned count, float* results, Compute compute)
{
    HRESULT result = S_OK;
    // i counts floats, not points, so one index serves both arrays. A count of 0 touches neither
    // and gives S_OK; after a failure, the results behind it keep what they held.
    for (std::size_t i = 0; i < Dimension * count && SUCCEEDED(result); i += Dimension)
        result = compute(points + i, results + i);
    return result;
}

// The reference is added before the pointer leaves, so whoever calls one of the getters below owes
// a Release. Without it, that Release would take away the owner's reference.
template <class Shape>
Shape* Share(Shape& shape)
{
    shape.AddRef();
    return &shape;
}

} // namespace

// --- Any shape -------------------------------------------------------------------------------------------------------

unsigned QRTUVGeometry::AddRef()
{
    // The count starts at 1, so whoever creates the object holds the first reference without
    // calling AddRef.
    return ++_references;
}

unsigned QRTUVGeometry::Release()
{
    // The new count is kept in a local, because the member is gone after the delete and another
    // thread may change it before. If two threads release the last two references, one gets 1 and
    // the other 0, and only the latter deletes.
    const unsigned left = --_references;
    if (left == 0)
        delete this;
    return left;
}

// clang-format off
HRESULT QRTUVGeometry::ComputeNormal(const float*, float*) const { return E_NOTIMPL; }
// These defaults let a shape override just what it can answer. They leave the results unwritten,
// so a caller must look at the returned code before using them.
HRESULT QRTUVGeometry::ComputeNormals(const float*, unsigned, float*) const { return E_NOTIMPL; }
HRESULT QRTUVGeometry::ComputeTangent(const float*, float*) const { return E_NOTIMPL; }
HRESULT QRTUVGeometry::ComputeTangents(const float*, unsigned, float*) const { return E_NOTIMPL; }
HRESULT QRTUVGeometry::ComputeTangents(unsigned, unsigned char, const void*, const float*, unsigned, float*) const { return E_NOTIMPL; }
HRESULT QRTUVGeometry::GetAxisSystem(QRTMathPoint&, QRTMathDirection&, QRTMathDirection&, QRTMathDirection&) const { return E_NOTIMPL; }

QRTUVCircle* QRTUVGeometry::GetCircle() { return nullptr; }
QRTUVLine* QRTUVGeometry::GetLine() { return nullptr; }
QRTUVCylinder* QRTUVGeometry::GetCylinder() { return nullptr; }
QRTUVCone* QRTUVGeometry::GetCone() { return nullptr; }
QRTUVPlane* QRTUVGeometry::GetPlane() { return nullptr; }
QRTUVSphere* QRTUVGeometry::GetSphere() { return nullptr; }
QRTUVTore* QRTUVGeometry::GetTore() { return nullptr; }

// A cylinder derives from the circle but turns GetCircle back to null in its own class, so it
// answers as a cylinder only.
QRTUVCircle* QRTUVCircle::GetCircle() { return Share(*this); }
QRTUVLine* QRTUVLine::GetLine() { return Share(*this); }
QRTUVCylinder* QRTUVCylinder::GetCylinder() { return Share(*this); }
QRTUVCone* QRTUVCone::GetCone() { return Share(*this); }
QRTUVPlane* QRTUVPlane::GetPlane() { return Share(*this); }
QRTUVSphere* QRTUVSphere::GetSphere() { return Share(*this); }
QRTUVTore* QRTUVTore::GetTore() { return Share(*this); }
// clang-format on

HRESULT QRTUVGeometry::GetAxisSystem(QRTMathPointf& origin, QRTMathDirectionf& x, QRTMathDirectionf& y,
                                     QRTMathDirectionf& z) const
{
    QRTMathPoint exactOrigin;
    QRTMathDirection exactX(1, 0, 0), exactY(0, 1, 0), exactZ(0, 0, 1);
    // This picks the virtual overload in doubles, so a shape overrides that one alone and the
    // float version follows.
    const HRESULT result = GetAxisSystem(exactOrigin, exactX, exactY, exactZ);
    // The caller's values are written only on success, and survive the E_NOTIMPL of a shape
    // without axes, such as a line.
    if (SUCCEEDED(result)) {
        origin = QRTMathPointf(exactOrigin);
        x = QRTMathDirectionf(exactX);
        y = QRTMathDirectionf(exactY);
        z = QRTMathDirectionf(exactZ);
    }
    return result;
}

// Crosses the axis with a reference that isn't parallel to it. For the axis (0, 0, 1) the
// reference is (1, 0, 0), so y becomes (0, 1, 0) and x = y ^ axis becomes (1, 0, 0).
void QRTUVGeometry::ComputeAxisSystem(const QRTMathDirection& axis, QRTMathDirection& x, QRTMathDirection& y)
{
    // An axis along x would give a null product with (1, 0, 0), so another reference takes over
    // above 0.8. (1, 1, 0) is parallel only to unit axes whose x is about 0.71 in size, which is
    // below that limit.
    const QRTMathDirection reference = std::abs(axis.x) > 0.8 ? QRTMathDirection(1, 1, 0) : QRTMathDirection(1, 0, 0);
    y = QRTMathDirection(axis ^ reference);
    x = QRTMathDirection(y ^ axis);
}

void QRTUVGeometry::ComputeAxisSystem(const QRTMathDirectionf& axis, QRTMathDirectionf& x, QRTMathDirectionf& y)
{
    // This reference differs from the one in doubles, so for a slanted axis near x the two
    // overloads can give different x and y. Take both directions of a frame from the same
    // overload.
    const QRTMathDirectionf reference =
        std::abs(axis.x) > 0.8f ? QRTMathDirectionf(0, 1, 0) : QRTMathDirectionf(1, 0, 0);
    y = QRTMathDirectionf(axis ^ reference);
    x = QRTMathDirectionf(y ^ axis);
}

// --- Around an axis --------------------------------------------------------------------------------------------------

HRESULT QRTUVAxisShape::GetAxisSystem(QRTMathPoint& origin, QRTMathDirection& x, QRTMathDirection& y,
                                      QRTMathDirection& z) const
{
    origin = QRTMathPoint(_center);
    z = QRTMathDirection(_axis);
    // Only the axis is stored. x and y follow from it by the same rule on each call, so all frames
    // of one shape agree.
    ComputeAxisSystem(z, x, y);
    return S_OK;
}

QRTUVAxisShape::Frame QRTUVAxisShape::GetFrame() const
{
    Frame frame;
    // The qualified name avoids the virtual call, so an override in a derived class doesn't change
    // this frame. The result can be dropped because this version returns nothing but S_OK.
    QRTUVAxisShape::GetAxisSystem(frame.origin, frame.x, frame.y, frame.z);
    return frame;
}

// --- Circle and cylinder ---------------------------------------------------------------------------------------------

HRESULT QRTUVCircle::ComputeTangent(const QRTMathPoint& center, const QRTMathDirection&, double radius,
                                    const QRTMathDirection& x, const QRTMathDirection& y, const float* point,
                                    float* tangent)
{
    const QRTMathVector offset = GetOffset(point, center);
    // Turns the offset by 90 degrees in the circle's plane: parts (a, b) along x and y become (-b,
    // a). With radius 2, the parts (2, 0) give (0, 2) / 2 = (0, 1), so tangents run from x towards
    // y. A part along the axis drops out.
    return Store((offset * x) * y - (offset * y) * x, radius, tangent);
}

HRESULT QRTUVCircle::ComputeTangent(const float* point, float* tangent) const
{
    return ComputeTangents(point, 1, tangent);
}

HRESULT QRTUVCircle::ComputeTangents(const float* points, unsigned count, float* tangents) const
{
    Frame frame;
    // This call is virtual, so its failure is passed on before any tangent is written.
    const HRESULT result = GetAxisSystem(frame.origin, frame.x, frame.y, frame.z);
    if (FAILED(result))
        return result;
    return ComputeEach(points, count, tangents, [&](const float* point, float* tangent) {
        return ComputeTangent(frame.origin, frame.z, _radius, frame.x, frame.y, point, tangent);
    });
}

HRESULT QRTUVCircle::ComputeTangents(unsigned indexType, unsigned char areNumbers, const void* indices,
                                     const float* points, unsigned count, float* tangents) const
{
    Frame frame;
    const HRESULT result = GetAxisSystem(frame.origin, frame.x, frame.y, frame.z);
    if (FAILED(result) || indexType > Index32)
        return result;
    const PackedIndices places(const_cast<void*>(indices), indexType, count);
    // The indices either number vertices, and are scaled by the floats of one, or give the place
    // of a point's first float, and are used as they are.
    const std::size_t step = areNumbers ? FloatsOfVertex : 1;
    // Points are picked from anywhere, but tangents are packed in the order of the indices: the
    // third index fills floats 6 to 8.
    for (std::size_t i = 0; i < count; ++i)
        ComputeTangent(frame.origin, frame.z, _radius, frame.x, frame.y, points + places.Get(i) * step,
                       tangents + Dimension * i);
    return S_OK;
}

HRESULT QRTUVCylinder::ComputeTangent(const float*, float*) const
{
    return E_NOTIMPL;
}

// The overload with indices is inherited from the circle and does give tangents; only the two
// without indices answer E_NOTIMPL.
HRESULT QRTUVCylinder::ComputeTangents(const float*, unsigned, float*) const
{
    return E_NOTIMPL;
}

HRESULT QRTUVCylinder::ComputeNormal(const QRTMathDirection& x, const QRTMathDirection& y, const float* point,
                                     float* normal) const
{
    const QRTMathVector offset = GetOffset(point, QRTMathPoint(GetCenter()));
    // Adding the parts along x and y leaves out the one along the axis, so the height of the point
    // doesn't matter. With the axis along z and radius 2, the offset (0, 2, 7) gives (0, 1, 0). x
    // and y must be the unit directions of this cylinder's frame.
    return Store((offset * x) * x + (offset * y) * y, GetRadius(), normal);
}

HRESULT QRTUVCylinder::ComputeNormal(const float* point, float* normal) const
{
    return ComputeNormals(point, 1, normal);
}

HRESULT QRTUVCylinder::ComputeNormals(const float* points, unsigned count, float* normals) const
{
    const Frame frame = GetFrame();
    return ComputeEach(points, count, normals, [&](const float* point, float* normal) {
        return ComputeNormal(frame.x, frame.y, point, normal);
    });
}

// --- Cone ------------------------------------------------------------------------------------------------------------

HRESULT QRTUVCone::ComputeNormal(const QRTMathPoint& apex, const QRTMathDirection& axis, double semiAngle,
                                 const QRTMathDirection& x, const QRTMathDirection& y, const float* point,
                                 float* normal)
{
    const QRTMathVector offset = GetOffset(point, apex);
    // The cone's radius at the height of the point above the apex: with a half angle of 45 degrees
    // and a height of 3, it is 3. At the apex it is 0, and Store writes zeros.
    const double radius = std::tan(semiAngle) * (offset * axis);
    return Store((offset * x) * x + (offset * y) * y, radius, normal);
}

HRESULT QRTUVCone::ComputeNormal(const float* point, float* normal) const
{
    return ComputeNormals(point, 1, normal);
}

HRESULT QRTUVCone::ComputeNormals(const float* points, unsigned count, float* normals) const
{
    // The frame's origin is the stored centre, which serves as the apex below.
    const Frame frame = GetFrame();
    return ComputeEach(points, count, normals, [&](const float* point, float* normal) {
        return ComputeNormal(frame.origin, frame.z, _semiAngle, frame.x, frame.y, point, normal);
    });
}

// --- Plane -----------------------------------------------------------------------------------------------------------

void QRTUVPlane::GetEquation(float& a, float& b, float& c, float& d) const
{
    a = _equation[0];
    b = _equation[1];
    c = _equation[2];
    d = _equation[3];
}

// A plane faces the same way everywhere, so the point isn't read.
HRESULT QRTUVPlane::ComputeNormal(const float* equation, const float*, float* normal)
{
    std::copy_n(equation, Dimension, normal);
    return S_OK;
}

HRESULT QRTUVPlane::ComputeNormal(const float* point, float* normal) const
{
    return ComputeNormals(point, 1, normal);
}

HRESULT QRTUVPlane::ComputeNormals(const float* points, unsigned count, float* normals) const
{
    return ComputeEach(points, count, normals,
                       [this](const float* point, float* normal) { return ComputeNormal(_equation, point, normal); });
}

HRESULT QRTUVPlane::GetAxisSystem(QRTMathPoint& origin, QRTMathDirection& x, QRTMathDirection& y,
                                  QRTMathDirection& z) const
{
    const QRTMathVector normal(_equation[0], _equation[1], _equation[2]);
    const double squared = normal.SquaredLength();
    // The plane's point nearest to the world's origin is -d n / |n|², where the squared length
    // makes up for an n of any length. For 2z - 6 = 0 that is (0, 0, 2) * 6 / 4 = (0, 0, 3). A
    // null normal gives the world's origin instead of a division by 0.
    origin = QRTMathPoint() + (squared > 0 ? normal * (-_equation[3] / squared) : QRTMathVector());
    z = QRTMathDirection(normal);
    ComputeAxisSystem(z, x, y);
    return S_OK;
}

// --- Sphere ----------------------------------------------------------------------------------------------------------

HRESULT QRTUVSphere::ComputeNormal(const QRTMathPointf& center, float radius, const float* point, float* normal)
{
    // The radius is tested in the loop's condition, so 0 or less writes nothing but still returns
    // S_OK, whereas Store would write zeros.
    for (int i = 0; radius > 0 && i < 3; ++i)
        normal[i] = (point[i] - center[i]) / radius;
    return S_OK;
}

HRESULT QRTUVSphere::ComputeNormal(const float* point, float* normal) const
{
    return ComputeNormals(point, 1, normal);
}

HRESULT QRTUVSphere::ComputeNormals(const float* points, unsigned count, float* normals) const
{
    return ComputeEach(points, count, normals, [this](const float* point, float* normal) {
        return ComputeNormal(GetCenter(), _radius, point, normal);
    });
}

HRESULT QRTUVSphere::GetAxisSystem(QRTMathPoint& origin, QRTMathDirection& x, QRTMathDirection& y,
                                   QRTMathDirection& z) const
{
    // A sphere has no direction of its own, so the stored axis is passed over and a default frame
    // supplies the directions.
    const Frame world;
    origin = QRTMathPoint(GetCenter());
    x = world.x;
    y = world.y;
    z = world.z;
    return S_OK;
}

// --- Torus -----------------------------------------------------------------------------------------------------------

HRESULT QRTUVTore::ComputeNormal(const QRTMathPoint& center, const QRTMathDirection& axis, double minorRadius,
                                 double majorRadius, const QRTMathDirection& x, const QRTMathDirection& y,
                                 const float* point, float* normal)
{
    // A smaller part along x counts as rounding noise, which would otherwise choose the outward
    // direction of a point on the axis.
    constexpr double OnAxis = 1e-9;
    const QRTMathVector offset = GetOffset(point, center);
    const double along = std::abs(offset * x) > OnAxis ? offset * x : 0, across = offset * y;
    const double distance = std::hypot(along, across);
    // Leads from the axis towards the circle in the tube's middle. On the axis no direction stands
    // out, so -y is taken and nothing is divided by 0.
    const QRTMathVector outward = distance > 0 ? (along * x + across * y) / distance : -QRTMathVector(y);
    // Leads from the nearest point of the middle circle to the given point. With radii 2 and 1,
    // the offset (3, 0, 0) leaves (1, 0, 0), and (1, 0, 0) leaves (-1, 0, 0), so the normal on the
    // inner side faces the hole.
    const QRTMathVector fromTube = offset - majorRadius * outward;
    return Store((fromTube * outward) * outward + (fromTube * axis) * axis, minorRadius, normal);
}

HRESULT QRTUVTore::ComputeNormal(const float* point, float* normal) const
{
    return ComputeNormals(point, 1, normal);
}

HRESULT QRTUVTore::ComputeNormals(const float* points, unsigned count, float* normals) const
{
    const Frame frame = GetFrame();
    return ComputeEach(points, count, normals, [&](const float* point, float* normal) {
        return ComputeNormal(frame.origin, frame.z, _minorRadius, _majorRadius, frame.x, frame.y, point, normal);
    });
}
