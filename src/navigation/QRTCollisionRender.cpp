#include "navigation/QRTCollisionRender.h"

#include "geometry/QRT3DBoundingSphere.h"
#include "looks/ViewModes.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/QRT3DBagRep.h"

#include <algorithm>
#include <cmath>

using namespace QRTInternal;

namespace {

struct Flat // a point of a triangle's plane
{
    double x, y;
    Flat operator+(const Flat& o) const { return {x + o.x, y + o.y}; }
    Flat operator-(const Flat& o) const { return {x - o.x, y - o.y}; }
    Flat operator*(double f) const { return {x * f, y * f}; }
};
double Dot(const Flat& a, const Flat& b)
{
    return a.x * b.x + a.y * b.y;
}
double Cross(const Flat& a, const Flat& b)
{
    return a.x * b.y - a.y * b.x;
}

/// What a disk round the origin has in common with the triangle from there to a and b; below 0 where that turns clockwise.
double GetCommonArea(const Flat& a, const Flat& b, double radius)
{
    const auto sector = [=](const Flat& from, const Flat& to) {
        return radius * radius / 2 * std::atan2(Cross(from, to), Dot(from, to));
    };
    const Flat along = b - a;
    const double squared = Dot(along, along), half = Dot(a, along) / squared;
    const double root = half * half - (Dot(a, a) - radius * radius) / squared;
    const double enter = -half - std::sqrt(std::max(root, 0.0)), leave = -half + std::sqrt(std::max(root, 0.0));
    if (root <= 0 || enter >= 1 || leave <= 0)
        return sector(a, b);
    const Flat first = a + along * std::max(enter, 0.0), last = a + along * std::min(leave, 1.0);
    return (enter > 0 ? sector(a, first) : 0) + Cross(first, last) / 2 + (leave < 1 ? sector(last, b) : 0);
}

} // namespace

QRTCollisionRender::QRTCollisionRender(const QRTSupport& support) : QRTRender(support)
{
    SetViewMode(QRTViewMode::Shading, 1); // whatever the window shows, surfaces are hard
}

QRTCollisionRender::QRTCollisionRender(const QRTCollisionRender& other)
    : QRTRender(other),
      _eye(other._eye),
      _radius(other._radius),
      _eyeMatrix(other._eyeMatrix),
      _contactCount(other._contactCount),
      _contacts(other._contacts)
{}

void QRTCollisionRender::SetEyeMatrix(QRT4x4Matrix matrix)
{
    _eye = matrix * QRTMathPointf();
    _eyeMatrix = matrix;
}

int QRTCollisionRender::ComputeResponse(float divisor, QRTMathVectorf& response) const
{
    double area = 0;
    QRTMathVector sum;
    for (int i = 0; i < _contactCount; ++i) {
        area += _contacts[i].area;
        sum += _contacts[i].push * double(_contacts[i].area);
    }
    response = area > 0 && divisor != 0 ? QRTMathVectorf(sum * (1 / (area * divisor))) : QRTMathVectorf();
    return _contactCount;
}

// --- What is near ----------------------------------------------------------------------------------------------------

void QRTCollisionRender::DrawRepresentation(QRTRep& rep)
{
    _bag = rep.IsAKindOf(QRT3DBagRep::MetaObject()) ? &rep : nullptr;
}

bool QRTCollisionRender::IsNear(const QRTMathPointf& center, float radius) const
{
    return !IsFull() && (_matrix * center).DistanceTo(_eye) <= radius * _matrix.GetScaling() + _radius;
}

int QRTCollisionRender::IsDrawable(const QRTGraphicAttributeSet&, const QRT3DBoundingSphere& sphere, const QRTRep&,
                                   QRTGraphicMaterial*)
{
    return IsNear(sphere.GetCenter(), sphere.GetRadius());
}

int QRTCollisionRender::IsDrawable(const QRTGraphicAttributeSet&, const float* center, float radius, int)
{
    return IsNear(QRTMathPointf(center[0], center[1], center[2]), radius);
}

QRTRender* QRTCollisionRender::PushMatrix(const QRT4x4Matrix& matrix)
{
    auto* const child = new QRTCollisionRender(*this);
    child->_matrix = matrix * _matrix;
    return child;
}

void QRTCollisionRender::PopMatrix(QRTRender* render)
{
    const std::unique_ptr<QRTCollisionRender> child(static_cast<QRTCollisionRender*>(render));
    if (!child)
        return;
    _contactCount = child->_contactCount;
    _contacts = child->_contacts;
}

// --- Surfaces --------------------------------------------------------------------------------------------------------

void QRTCollisionRender::Draw3DFace(QRT3DFaceGP& face)
{
    QRTVizVertexBuffer* const former = SetCurrentVertexBuffer(face.GetVertexBuffer());
    int created = 0;
    auto* const compact = static_cast<QRTViz3DFace*>(face.GetVizPrimitive(created));
    DrawQRTViz3DFace(compact);
    if (created)
        delete compact;
    SetCurrentVertexBuffer(former);
}

void QRTCollisionRender::Draw3DPlanarFace(QRT3DPlanarFaceGP& face)
{
    Draw3DFace(face);
}

void QRTCollisionRender::DrawQRTViz3DFace(QRTViz3DFace* face)
{
    const float* const vertices = _currentVertexBuffer ? _currentVertexBuffer->GetVertices() : nullptr;
    if (!vertices || !face)
        return;
    const unsigned end = FloatsOfVertex * _currentVertexBuffer->GetNumberOfVertices();
    const auto at = [&](unsigned i) { return _matrix * QRTMathPointf(vertices[i], vertices[i + 1], vertices[i + 2]); };
    ForEachTriangle(*face, [&](unsigned i, unsigned j, unsigned k, int) {
        if (std::max({i, j, k}) < end)
            Meet(at(i), at(j), at(k));
        return IsFull();
    });
}

void QRTCollisionRender::DrawPrimitiveSet(QRTVizPrimitiveSet* set)
{
    DrawPrimitiveSet(set, _viewpoint3D, _viewport3D);
}

void QRTCollisionRender::MeetRoundShape(const QRT3DBoundingGP& shape)
{
    ForEachTriangle(shape, [this](const float* a, const float* b, const float* c, int) {
        Meet(_matrix * QRTMathPointf(a), _matrix * QRTMathPointf(b), _matrix * QRTMathPointf(c));
        return IsFull();
    });
}

void QRTCollisionRender::Draw3DCylinder(QRT3DCylinderGP& cylinder, int)
{
    MeetRoundShape(cylinder);
}

void QRTCollisionRender::Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe)
{
    MeetRoundShape(pipe);
}

/// The sphere cuts a disk out of the triangle's plane. What lies of it in the triangle is the weight, and how deep the
/// plane enters the sphere is the push.
void QRTCollisionRender::Meet(const QRTMathPointf& c, const QRTMathPointf& a, const QRTMathPointf& b)
{
    if (IsFull())
        return;
    const QRTMathVector toA(a - c), toB(b - c), normal = toA ^ toB;
    if (normal.Length() <= 1e-12 * toA.Length() * toB.Length())
        return;
    const QRTMathDirection up(normal);
    const QRTMathVector toEye(_eye - c);
    const double height = toEye * up;
    if (std::abs(height) >= _radius)
        return;

    // In the triangle's plane, round the point below the eye.
    const QRTMathDirection x(toA);
    const QRTMathVector y = up ^ x, foot = toEye - up * height;
    const auto flatten = [&](const QRTMathVector& v) { return Flat{(v - foot) * x, (v - foot) * y}; };
    const Flat corners[] = {flatten({}), flatten(toA), flatten(toB)};
    const double disk = std::sqrt(double(_radius) * _radius - height * height);
    double area = 0;
    for (int i = 0; i < 3; ++i)
        area += GetCommonArea(corners[i], corners[(i + 1) % 3], disk);
    if (area <= 0)
        return;
    const QRTMathVector away = up * (height < 0 ? -1.0 : 1.0);
    _contacts[_contactCount++] = {away * (_radius - std::abs(height)), static_cast<float>(area)};
}
