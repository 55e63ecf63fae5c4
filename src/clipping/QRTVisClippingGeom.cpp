/*
 * Answers geometric questions about numbered sections whose data sits in a shared letter. Setting
 * a letter tells the filters in `_filters` to take up the change. A cell is first compared with
 * the plane of a section and then with the section's ends, both loosely, while triangles are held
 * to a far tighter tolerance. Without a letter, or with a number out of range, each query has its
 * own fallback.
 */
#include "clipping/QRTVisClippingGeom.h"

#include "clipping/QRTVisClippingSectionsFilter.h"
#include "clipping/l_QRTVisClippingGeom.h"
#include "clipping/sections/QRTVisPolyhedronVertex.h"
#include "clipping/sections/QRTVisTetrahedron.h"

#include <algorithm>

namespace {

using Section = l_QRTVisClippingGeom::Section;

const Section* Find(const l_QRTVisClippingGeom* letter, int section)
{
    if (!letter || section < 0 || section >= static_cast<int>(letter->GetSections().size()))
        return nullptr;
    return &letter->GetSections()[section];
}

/// All of them lie beyond one end; null entries do.
bool AreBeyond(const Section& section, const QRTVisPolyhedronVertex* const points[4])
{
    constexpr double Margin = 0.1;
    // All points must be beyond the same limit; points past different ends may still span the
    // section. Distances of 0.2, 0.3 and 5 with one null entry are beyond, but a single 0.05 makes
    // the answer no.
    return std::ranges::any_of(section.limits, [&](const l_QRTVisClippingGeom::Limit& limit) {
        return std::all_of(points, points + 4, [&](const QRTVisPolyhedronVertex* point) {
            return !point || limit.Measure(point->GetVertex()) > Margin;
        });
    });
}

} // namespace

QRTVisClippingGeom::~QRTVisClippingGeom() = default;

unsigned QRTVisClippingGeom::AddRef()
{
    return ++_references;
}

unsigned QRTVisClippingGeom::Release()
{
    const unsigned count = --_references;
    if (count == 0)
        delete this;
    return count;
}

void QRTVisClippingGeom::SetLetter(l_QRTVisClippingGeom* letter)
{
    _letter = QRTRef(letter);
    // Walks a copy, since filters add and remove themselves in `_filters`. The new letter is
    // already in place when they are told.
    for (QRTVisClippingSectionsFilter* filter : std::vector(_filters))
        filter->OnGeometryChanged();
}

HRESULT QRTVisClippingGeom::GetSectionCount(int& count) const
{
    if (!_letter)
        return E_FAIL;
    count = _letter->GetSectionCount();
    return S_OK;
}

HRESULT QRTVisClippingGeom::GetSectionPlane(int number, QRTMathPlane& plane, QRTMathVector& towardsRemoved) const
{
    const Section* const section = Find(_letter.Get(), number);
    // A section that doesn't cut fails like a missing one, and the outputs stay untouched.
    if (!section || !section->IsCutting())
        return E_FAIL;
    plane = section->plane;
    towardsRemoved = section->towardsRemoved;
    return S_OK;
}

int QRTVisClippingGeom::IsTetrahedronIntersectingSection(int number, const QRTVisTetrahedron* tetrahedron, double& d0,
                                                         double& d1, double& d2, double& d3) const
{
    if (!tetrahedron)
        return 0;
    const Section* const section = Find(_letter.Get(), number);
    const Section& cut = section ? *section : Section();
    const QRTVisPolyhedronVertex* const* const vertices = tetrahedron->GetVertices();
    double distances[4];
    // Signed distance along the direction of removal: with the origin at z = 50 and the direction
    // (0, 0, 1), a vertex at z = 53 gives 3.
    for (int i = 0; i < 4; ++i)
        distances[i] = (vertices[i]->GetVertex() - cut.plane.GetOrigin()) * cut.towardsRemoved;
    d0 = distances[0];
    d1 = distances[1];
    d2 = distances[2];
    d3 = distances[3];
    const auto [least, most] = std::ranges::minmax(distances);
    // The plane has a slack of 1 on both sides. Distances from -5 to -0.5 still count as crossing;
    // from -5 to -2 they don't. The four outputs are set either way.
    return least <= 1 && most >= -1 && AreIntersectionPointsInsideSection(number, vertices);
}

int QRTVisClippingGeom::AreIntersectionPointsInsideSection(int number,
                                                           const QRTVisPolyhedronVertex* const points[4]) const
{
    const Section* const section = Find(_letter.Get(), number);
    // A missing section counts as inside here, whereas IsTriangleInsideSection answers 0 for it.
    return !section || !AreBeyond(*section, points);
}

/// Points that also lie on a neighbour stand where the two meet; they need no measuring.
int QRTVisClippingGeom::IsTriangleInsideSection(int geometry, int number, const QRTVisPolyhedronVertex* a,
                                                const QRTVisPolyhedronVertex* b, const QRTVisPolyhedronVertex* c) const
{
    constexpr double Tolerance = 1e-6;
    const Section* const section = Find(_letter.Get(), number);
    if (!section || !a || !b || !c)
        return 0;
    return std::ranges::all_of(std::initializer_list{a, b, c}, [&](const QRTVisPolyhedronVertex* point) {
        return point->IsInsideSection(geometry, number) &&
               std::ranges::all_of(section->limits, [&](const l_QRTVisClippingGeom::Limit& limit) {
                   // Parallel planes don't meet in a line, so lying on both says nothing about the
                   // end of the section; such points are measured.
                   const bool isJoint =
                       !section->hasParallelNeighbour && point->IsInsideSection(geometry, limit.neighbour);
                   return isJoint || limit.Measure(point->GetVertex()) <= Tolerance;
               });
    });
}

unsigned QRTVisClippingGeom::GetBiggestCoordinate() const
{
    return _letter ? _letter->GetBiggestCoordinate() : 0;
}
