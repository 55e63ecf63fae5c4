/*
 * Keeps triangles of the screen with the list of sections seen in them, and tests their shape.
 * Vertices and triangles come from one shared pool and are counted: both start at one reference,
 * and the Release that brings the count to zero gives the block back. The list is made of three
 * collections where equal positions belong together, so the functions that change it treat the
 * three alike. The shape tests read nothing but the vertices, which stay the same for life.
 */
#include "clipping/sections/QRTVisTriangle2D.h"

#include "mathematics/QRTMathVector.h"
#include "mathematics/QRTTolerance.h"
#include "threads/QRTMemoryPools.h"

#include <algorithm>

namespace {

/// Partitions of the screen make and drop them by the thousand.
void* GetPool()
{
    constexpr std::uint32_t Flags = 0x400040;
    // Made at the first call and shared by both classes. C++ lets one thread run this
    // initialisation while others wait.
    static void* const pool = QRTSysCreatePool(Flags, 0, "QRTVisTriangle2D");
    return pool;
}

template <class Counted>
unsigned ReleaseCounted(const Counted* object, std::atomic<unsigned>& references)
{
    // The count must come from the decrement itself: with a second read, two threads could both
    // see 0 and both delete.
    const unsigned count = --references;
    if (count == 0)
        delete object;
    return count;
}

/// Of which side of the line from a to b the point lies; 0: on it.
double GetSide(const QRTMathPoint2D& a, const QRTMathPoint2D& b, const QRTMathPoint2D& point)
{
    // Twice the signed area of a, b and point. For the line from (0, 0) to (2, 0), the point (1,
    // 3) gives 6 and (1, -3) gives -6.
    return (b - a) ^ (point - a);
}

} // namespace

// Because this is noexcept, a null result makes the new expression yield null without running the
// constructor, so callers have to test for it.
void* QRTVisTriangle2DVertex::operator new(std::size_t size) noexcept
{
    return QRTSpecializedNew(size, GetPool());
}

// Must name the same pool as operator new.
void QRTVisTriangle2DVertex::operator delete(void* block)
{
    QRTSpecializedDelete(block, GetPool());
}

unsigned QRTVisTriangle2DVertex::Release() const
{
    return ReleaseCounted(this, _references);
}

void* QRTVisTriangle2D::operator new(std::size_t size) noexcept
{
    return QRTSpecializedNew(size, GetPool());
}

void QRTVisTriangle2D::operator delete(void* block)
{
    QRTSpecializedDelete(block, GetPool());
}

unsigned QRTVisTriangle2D::Release() const
{
    return ReleaseCounted(this, _references);
}

// --- Its shape -------------------------------------------------------------------------------------------------------

int QRTVisTriangle2D::IsValid() const
{
    if (!_vertices[0] || !_vertices[1] || !_vertices[2])
        return 0;
    const auto getSide = [&](int i) { return _vertices[(i + 1) % 3]->GetPoint() - _vertices[i]->GetPoint(); };
    const QRTMathVector2D sides[] = {getSide(0), getSide(1), getSide(2)};
    const double squares[] = {sides[0].SquaredLength(), sides[1].SquaredLength(), sides[2].SquaredLength()};
    const auto [least, most] = std::ranges::minmax(squares);
    const QRTTolerance& tolerance = QRTGetDefaultTolerance();
    // Refuses a side that is too short in itself, or too short against the longest one. It also
    // keeps zero lengths out of the angle test below.
    if (least <= tolerance.squaredLength || least < tolerance.squaredLength * most)
        return 0;
    // Twice the area; squaring it makes the winding irrelevant. The test below compares the
    // squared sine of the smallest angle with twice the tolerance, without dividing. Sides 3, 4
    // and 5 give 144 * 9 / (9 * 16 * 25) = 0.36, the square of 3/5.
    const double area = sides[0] ^ sides[1];
    // The smallest angle stands between the two longest sides.
    return area * area * least > 2 * tolerance.angle * squares[0] * squares[1] * squares[2];
}

HRESULT QRTVisTriangle2D::IsVertexInside(const Vertex* point, int& inside) const
{
    inside = 0;
    if (!point || !_vertices[0] || !_vertices[1] || !_vertices[2])
        return E_FAIL;
    // The point is beside a side if it and the third vertex lie strictly on opposite sides of its
    // line. This holds for both windings, and a product of 0 leaves the point inside.
    const auto isBeside = [&](int i) {
        const QRTMathPoint2D &a = _vertices[i]->GetPoint(), &b = _vertices[(i + 1) % 3]->GetPoint(),
                             &third = _vertices[(i + 2) % 3]->GetPoint();
        return GetSide(a, b, point->GetPoint()) * GetSide(a, b, third) < 0;
    };
    // The bounding box matters when the vertices lie on one line: then the products in isBeside
    // are 0 and reject nothing. With (0, 0), (1, 0) and (2, 0), the point (5, 0) is refused here
    // alone.
    const auto isBeyond = [&](double (Vertex::*get)() const) {
        const auto [least, most] = std::ranges::minmax(
            {(_vertices[0].Get()->*get)(), (_vertices[1].Get()->*get)(), (_vertices[2].Get()->*get)()});
        return (point->*get)() < least || (point->*get)() > most;
    };
    inside = !isBeyond(&Vertex::GetX) && !isBeyond(&Vertex::GetY) && !isBeside(0) && !isBeside(1) && !isBeside(2);
    return S_OK;
}

// --- Its sections ----------------------------------------------------------------------------------------------------

HRESULT QRTVisTriangle2D::SetGeomAndSectionNum(int geometry, int section, int front)
{
    // Passes the present flag back in, so that this empties the three lists and leaves the flag as
    // it was.
    SetFrontClippingAtt(_isFront);
    _geometries.Append(geometry);
    _sections.Append(section);
    _fronts.Append(front);
    return S_OK;
}

HRESULT QRTVisTriangle2D::SetGeomAndSectionNum(const QRTRawCollint& geometries, const QRTRawCollint& sections,
                                               const QRTRawCollint& fronts)
{
    // Checked before anything is copied, so a failure leaves the old list whole.
    if (geometries.Size() != sections.Size() || geometries.Size() != fronts.Size())
        return E_FAIL;
    _geometries = geometries;
    _sections = sections;
    _fronts = fronts;
    return S_OK;
}

HRESULT QRTVisTriangle2D::SetGeomAndSectionNum(const QRTVisTriangle2D* other)
{
    return other ? SetGeomAndSectionNum(other->_geometries, other->_sections, other->_fronts) : E_FAIL;
}

HRESULT QRTVisTriangle2D::AddGeomAndSectionNum(const QRTVisTriangle2D* other)
{
    if (!other)
        return E_FAIL;
    _geometries.Append(other->_geometries);
    _sections.Append(other->_sections);
    _fronts.Append(other->_fronts);
    return S_OK;
}

HRESULT QRTVisTriangle2D::AddFirstGeomAndSectionNum(const QRTVisTriangle2D* other)
{
    if (!other)
        return E_FAIL;
    if (other->_geometries.Size() == 0)
        return S_OK;
    // Positions count from 1. The values are read before the first Append, so this also works if
    // other is this triangle.
    const int geometry = other->_geometries[1], section = other->_sections[1], front = other->_fronts[1];
    _geometries.Append(geometry);
    _sections.Append(section);
    _fronts.Append(front);
    return S_OK;
}

HRESULT QRTVisTriangle2D::GetGeomAndSectionNum(QRTRawCollint& geometries, QRTRawCollint& sections,
                                               QRTRawCollint& fronts) const
{
    geometries = _geometries;
    sections = _sections;
    fronts = _fronts;
    return S_OK;
}

HRESULT QRTVisTriangle2D::GetGeomAndSectionNumCount(int& count) const
{
    count = _geometries.Size();
    return S_OK;
}

// The front flag of the triangle isn't compared either. Null is never identical.
int QRTVisTriangle2D::IsGeomAndSectionNumIdentical(const QRTVisTriangle2D* other) const
{
    return other && _geometries == other->_geometries && _sections == other->_sections;
}

void QRTVisTriangle2D::SetFrontClippingAtt(int isFront)
{
    _isFront = static_cast<std::int8_t>(isFront);
    _geometries.RemoveAll();
    _sections.RemoveAll();
    _fronts.RemoveAll();
}
