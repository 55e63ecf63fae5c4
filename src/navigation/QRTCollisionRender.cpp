/*
 * Gathers the triangles that cut into a sphere round the eye, and derives from them a push and the
 * part of a move that is still free. A traversal asks IsDrawable what is near; the drawing methods
 * split shapes into triangles, bring the corners into the model's frame with _matrix, and pass
 * them to Meet, which adds at most one contact for each. PushMatrix hands the contacts on to a
 * child and PopMatrix takes them back. Radius and eye have to be set before anything is drawn, and
 * ComputeResponse and GetFreePart read the contacts afterwards. No method here sets the count
 * back.
 */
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
#include <functional>
#include <limits>
#include <vector>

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
// Above 0 where b lies counterclockwise from a; its half is the signed area of the triangle they
// span with the origin.
double Cross(const Flat& a, const Flat& b)
{
    return a.x * b.y - a.y * b.x;
}

/// The point of a triangle that is nearest to the origin.
Flat GetNearest(const Flat (&corners)[3])
{
    Flat nearest{};
    double least = std::numeric_limits<double>::infinity();
    bool isInside = true;
    for (int i = 0; i < 3; ++i) {
        const Flat from = corners[i], along = corners[(i + 1) % 3] - from;
        // The origin is inside if it lies left of each edge, which holds only for counterclockwise
        // corners; Meet lays its axes so that they are.
        isInside &= Cross(from, along) >= 0;
        // The foot of the perpendicular, kept on the edge: corners (1, 0), (3, 0), (1, 2) first
        // give 2 / 4, which is cut to 0 and yields (1, 0). Meet has dropped triangles without
        // area, so no edge has length 0.
        const Flat point = from - along * std::clamp(Dot(from, along) / Dot(along, along), -1.0, 0.0);
        if (const double distance = Dot(point, point); distance < least) {
            least = distance;
            nearest = point;
        }
    }
    return isInside ? Flat{} : nearest;
}

/// What a disk round the origin has in common with the triangle from there to a and b; below 0 where that turns clockwise.
double GetCommonArea(const Flat& a, const Flat& b, double radius)
{
    const auto sector = [=](const Flat& from, const Flat& to) {
        return radius * radius / 2 * std::atan2(Cross(from, to), Dot(from, to));
    };
    const Flat along = b - a;
    // The points a + t * along on the circle solve t² + 2 * half * t + (a² − radius²) / squared =
    // 0. What stands under the square root is root, and enter and leave are the two solutions.
    const double squared = Dot(along, along), half = Dot(a, along) / squared;
    const double root = half * half - (Dot(a, a) - radius * radius) / squared;
    const double enter = -half - std::sqrt(std::max(root, 0.0)), leave = -half + std::sqrt(std::max(root, 0.0));
    // Here the edge misses the disk, and the angle alone counts: a = (1, 0), b = (0, 1) and radius
    // 0.5 give 0.125 * π / 2, about 0.196. With radius 2 the edge lies wholly inside, and the
    // triangle's own 0.5 comes out below.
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

// Takes the contacts along but not _matrix, which PushMatrix sets right after.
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
    // Pushes of 0.02 with area 3 and 0.06 with area 1 in one direction have the mean 0.03; a
    // divisor of 2 makes it 0.015. Without any area, or with divisor 0, the response is zero
    // though the count may not be.
    response = area > 0 && divisor != 0 ? QRTMathVectorf(sum * (1 / (area * divisor))) : QRTMathVectorf();
    return _contactCount;
}

QRTMathVectorf QRTCollisionRender::GetFreePart(const QRTMathVectorf& move) const
{
    std::vector<Contact> contacts(_contacts.begin(), _contacts.begin() + _contactCount);
    // Deepest first, for the order in which the parts are taken away affects the result.
    std::ranges::sort(contacts, std::greater(), [](const Contact& contact) { return contact.push.Length(); });
    QRTMathVector free(move);
    for (const Contact& contact : contacts) {
        const QRTMathDirection out(contact.push);
        free -= out * std::min(free * out, 0.0);
    }
    const double noise = 1e-6 * move.Length();
    // Giving way to one contact can lead into another. With the pushes along (0, 1) and then (0.8,
    // -0.6), the move (-1, 0) becomes (-0.36, -0.48), which goes against the first again, so
    // nothing of it is left. The noise keeps rounding from counting as that.
    const bool isInCorner = std::ranges::any_of(
        contacts, [&](const Contact& contact) { return free * QRTMathDirection(contact.push) < -noise; });
    return isInCorner ? QRTMathVectorf() : QRTMathVectorf(free);
}

// --- What is near ----------------------------------------------------------------------------------------------------

void QRTCollisionRender::DrawRepresentation(QRTRep& rep)
{
    _bag = rep.IsAKindOf(QRT3DBagRep::MetaObject()) ? &rep : nullptr;
}

bool QRTCollisionRender::IsNear(const QRTMathPointf& center, float radius) const
{
    // Compared in the model's frame, hence the scaled radius. Once the contacts are full nothing
    // counts as near, which spares the rest of the scene.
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
    // The child starts with the contacts so far, so that the limit holds across all levels. It
    // belongs to the caller until PopMatrix deletes it.
    auto* const child = new QRTCollisionRender(*this);
    child->_matrix = matrix * _matrix;
    return child;
}

void QRTCollisionRender::PopMatrix(QRTRender* render)
{
    const std::unique_ptr<QRTCollisionRender> child(static_cast<QRTCollisionRender*>(render));
    if (!child)
        return;
    // Replaces rather than appends, since the child's contacts include those it was given.
    _contactCount = child->_contactCount;
    _contacts = child->_contacts;
}

// --- Surfaces --------------------------------------------------------------------------------------------------------

void QRTCollisionRender::Draw3DFace(QRT3DFaceGP& face)
{
    // DrawQRTViz3DFace reads its corners from the current buffer, so the face's own has to be set
    // first and the former one put back.
    QRTVizVertexBuffer* const former = SetCurrentVertexBuffer(face.GetVertexBuffer());
    DrawQRTViz3DFace(face.GetCompactFace());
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
        // The indices count floats, not vertices; a triangle that points past the end of the
        // buffer is left out.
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

/// The sphere cuts a disk out of the triangle's plane. What lies of it in the triangle is the weight. The push leads away
/// from the nearest point, so that one glides round edges, and is as long as that lies deep in the sphere.
void QRTCollisionRender::Meet(const QRTMathPointf& c, const QRTMathPointf& a, const QRTMathPointf& b)
{
    if (IsFull())
        return;
    const QRTMathVector toA(a - c), toB(b - c), normal = toA ^ toB;
    // The quotient of these lengths is the sine of the angle at c, so the test for a triangle
    // without area works at any size.
    if (normal.Length() <= 1e-12 * toA.Length() * toB.Length())
        return;
    const QRTMathDirection up(normal);
    const QRTMathVector toEye(_eye - c);
    const double height = toEye * up;
    if (std::abs(height) >= _radius)
        return;

    // In the triangle's plane, round the point below the eye.
    const QRTMathDirection x(toA);
    // With y = up ^ x the corners c, a, b run counterclockwise whichever way the triangle faces,
    // as GetNearest needs.
    const QRTMathVector y = up ^ x, foot = toEye - up * height;
    const auto flatten = [&](const QRTMathVector& v) { return Flat{(v - foot) * x, (v - foot) * y}; };
    const Flat corners[] = {flatten({}), flatten(toA), flatten(toB)};
    // Radius 0.1 and height 0.06 give a disk of 0.08. The test of the height above keeps the
    // root's argument positive.
    const double disk = std::sqrt(double(_radius) * _radius - height * height);
    const Flat nearest = GetNearest(corners);
    const QRTMathVector away = up * height - x * nearest.x - y * nearest.y; // from there to the eye
    const double distance = away.Length();
    if (distance >= _radius)
        return;
    double area = 0;
    // The signed parts of the three edges add up to the common area; where the foot lies outside
    // the triangle, the clockwise ones take away what is too much.
    for (int i = 0; i < 3; ++i)
        area += GetCommonArea(corners[i], corners[(i + 1) % 3], disk);
    // Its length is _radius - distance: 0.1 and 0.06 give 0.04. An eye right on the triangle has
    // no direction away from it and takes the normal's. As the distance is below the radius, no
    // push is zero, and GetFreePart can take its direction.
    const QRTMathVector push = distance > 0 ? away * (_radius / distance - 1) : up * double(_radius);
    _contacts[_contactCount++] = {push, static_cast<float>(std::max(area, 0.0))};
}
