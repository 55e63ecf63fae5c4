/*
 * Answers what a cutting filter leaves of spheres, points, lines and triangles. What stays is a
 * union of convex parts, each bounded by half spaces in the filter's frame; an empty list means
 * that nothing is cut. Spheres and points are carried into that frame, while for lines and
 * triangles the half spaces are carried back to the render's coordinates. The line and triangle
 * filters answer 0 for untouched, 1 for gone and 2 for pieces handed out in new memory.
 */
#include "clipping/CuttingLetter.h"

#include "clipping/BeyondCut.h"
#include "clipping/QRTVisFiltersStack.h"
#include "foundation/QRTRepRender.h"
#include "geometry/QRT3DBoundingSphere.h"

#include <algorithm>
#include <cstdlib>

using namespace QRTInternal;

namespace {

/// What the caller frees.
float* CopyToFloats(const std::vector<QRTMathPoint>& points)
{
    auto* const copy = static_cast<float*>(std::malloc(3 * points.size() * sizeof(float)));
    float* next = copy;
    for (const QRTMathPoint& point : points)
        for (const double value : {point.x, point.y, point.z})
            *next++ = static_cast<float>(value);
    return copy;
}

/// The parts of space at the tree's ends that stay, each as what bounds it.
void AddKept(const QRTSectionTree& tree, std::int32_t node, std::vector<HalfSpace>& way,
             std::vector<std::vector<HalfSpace>>& kept)
{
    const std::size_t outside = way.size();
    // Numbers below 0 are the tree's ends. The loop follows one side itself, and a further call is
    // needed only where something may stay on both.
    while (node >= 0) {
        const QRTSectionTree::Node& at = tree.nodes[node];
        const HalfSpace below{{at.plane[0], at.plane[1], at.plane[2]}, at.plane[3]};
        if (at.above != QRTSectionTree::Removed && at.below != QRTSectionTree::Removed) {
            way.push_back(below.GetOther());
            AddKept(tree, at.above, way, kept);
            way.pop_back();
        }
        const bool staysBelow = at.below != QRTSectionTree::Removed;
        way.push_back(staysBelow ? below : below.GetOther());
        node = staysBelow ? at.below : at.above;
    }
    if (node == QRTSectionTree::Kept)
        kept.push_back(way);
    // The caller goes on with the same way, so what was pushed here is taken back.
    way.resize(outside);
}

} // namespace

std::vector<CuttingLetter::ConvexPart> CuttingLetter::GetParts(const QRTSectionTree& tree)
{
    std::vector<ConvexPart> parts;
    std::vector<HalfSpace> way;
    if (tree.nodes.empty())
        return parts;
    AddKept(tree, 0, way, parts);
    // No parts would mean that nothing is cut, as for a tree without nodes. One that removes
    // everything therefore gets a part that holds no point.
    if (parts.empty())
        parts.push_back({{{}, 1}}); // nowhere
    return parts;
}

std::vector<CuttingLetter::ConvexPart> CuttingLetter::GetKeptHere(const QRTRepRender& render) const
{
    QRT4x4Matrix toFilter;
    return render.GetFiltersApply() && GetToFilter(render, toFilter) ? CarryBack(toFilter) : std::vector<ConvexPart>();
}

std::vector<CuttingLetter::ConvexPart> CuttingLetter::CarryBack(const QRT4x4Matrix& toFilter) const
{
    std::vector<ConvexPart> here = GetKept();
    for (ConvexPart& part : here)
        for (HalfSpace& space : part)
            space = space.CarryBack(toFilter);
    return here;
}

bool CuttingLetter::IsInside(const QRTMathPoint& point, const ConvexPart& part) const
{
    return std::ranges::all_of(part, [&](const HalfSpace& space) { return space.Measure(point) <= _tolerance; });
}

bool CuttingLetter::IsAsked(const QRTRepRender& render)
{
    return render.GetFiltersApply() || render.IsAPickingRender();
}

QRTSectionTree::Answer CuttingLetter::Ask(const QRTMathPoint& center, double radius) const
{
    const std::vector<ConvexPart>& kept = GetKept();
    const auto isBeyond = [&](const HalfSpace& space) {
        // Measures grow with the length of outwards, so the radius is scaled alike: with a length
        // of 2, a radius of 3 counts as 6.
        return space.Measure(center) > radius * space.outwards.Length();
    };
    const auto isBehind = [&](const HalfSpace& space) {
        return space.Measure(center) <= -radius * space.outwards.Length();
    };
    // The sphere must fit into a single part. One that straddles two kept parts is answered as
    // Cut, even if nothing of it goes.
    if (kept.empty() ||
        std::ranges::any_of(kept, [&](const ConvexPart& part) { return std::ranges::all_of(part, isBehind); }))
        return QRTSectionTree::Kept;
    // In every part a single plane must have the whole sphere beyond it. Outside a corner, where
    // no plane does so alone, the answer stays Cut.
    const bool isRemoved =
        std::ranges::all_of(kept, [&](const ConvexPart& part) { return std::ranges::any_of(part, isBeyond); });
    return isRemoved ? QRTSectionTree::Removed : QRTSectionTree::Cut;
}

/// Bounds without an end are cut, wherever they stand.
QRTSectionTree::Answer CuttingLetter::Ask(const QRT3DBoundingSphere& sphere, const QRTRepRender& render) const
{
    QRT4x4Matrix toFilter;
    if (!GetToFilter(render, toFilter))
        return QRTSectionTree::Kept;
    if (!sphere.HasFinitePart() || sphere.HasInfinitePart() || sphere.GetRadiusMM() > 0)
        return QRTSectionTree::Cut;
    // The largest scaling keeps the body within the sphere where the matrix stretches unevenly: a
    // radius of 2, scaled by 1, 1 and 3, becomes 6.
    return Ask(QRTMathPoint(toFilter * sphere.GetCenter()), sphere.GetRadius() * toFilter.GetLargestScaling());
}

int CuttingLetter::IsFiltered(QRTRep& rep, QRTRepRender& render)
{
    QRTBoundingElement* const bounds = rep.IsA3DRep() ? rep.GetBoundingCube() : nullptr;
    // The cast relies on the check for a 3D rep. What is merely cut answers 0, as does what has no
    // bounds.
    return bounds && Ask(static_cast<const QRT3DBoundingSphere&>(*bounds), render) == QRTSectionTree::Removed;
}

bool CuttingLetter::MayCut(const QRT3DBoundingSphere& sphere, const QRTRepRender& render) const
{
    // True for what is removed as well, not only for what is cut.
    return Ask(sphere, render) != QRTSectionTree::Kept;
}

bool CuttingLetter::RemovesWhole(const QRTRep& leaf, const QRT3DBoundingSphere& sphere,
                                 const QRTRepRender& render) const
{
    QRT4x4Matrix toFilter;
    const std::vector<ConvexPart>& parts = GetKept();
    // Without the test for empty parts, all_of would hold for a filter that cuts nothing, and
    // every leaf would go.
    return !parts.empty() && GetToFilter(render, toFilter) && std::ranges::all_of(parts, [&](const ConvexPart& part) {
        return std::ranges::any_of(part,
                                   [&](const HalfSpace& space) { return LiesBeyond(space, toFilter, leaf, sphere); });
    });
}

/// In the filter's frame.
double CuttingLetter::GetTolerance(const QRTRepRender& render, const QRT4x4Matrix& toFilter) const
{
    // At a scaling of 1 a pixel of 0.05 halves the tolerance, and from 0.1 on it stays whole.
    return GetReachOverCut(_tolerance, render.GetPickedPixel() * toFilter.GetLargestScaling());
}

int CuttingLetter::IsPointFiltered(const QRTMathPointf& point, QRTRepRender& render)
{
    QRT4x4Matrix toFilter;
    // The tolerance serves as a radius: a point goes only if in each part it lies farther than
    // that beyond some plane.
    return GetToFilter(render, toFilter) &&
           Ask(QRTMathPoint(toFilter * point), GetTolerance(render, toFilter)) == QRTSectionTree::Removed;
}

bool CuttingLetter::CutLine(const QRTMathPoint& a, const QRTMathPoint& b, const QRTRepRender& render,
                            std::vector<KeptStretch>& kept) const
{
    QRT4x4Matrix toFilter;
    // False means that the line is not cut, and kept stays as the caller passed it.
    if (!GetToFilter(render, toFilter))
        return false;
    const std::vector<ConvexPart> parts = CarryBack(toFilter);
    if (parts.empty())
        return false;
    kept = GetKeptStretches(a, b, parts, GetTolerance(render, toFilter));
    for (KeptStretch& stretch : kept)
        stretch.closesSolids = stretch.IsEntry() && ClosesSolids(render);
    return true;
}

int CuttingLetter::IsLineFiltered(const QRTMathPointf& a, const QRTMathPointf& b, QRTRepRender& render,
                                  float*& segments, int& count)
{
    const std::vector<ConvexPart> kept = GetKeptHere(render);
    const QRTMathPoint from(a), to(b);
    // Parts are convex, so a line with both ends in one of them lies in it wholly.
    for (const ConvexPart& part : kept)
        if (IsInside(from, part) && IsInside(to, part))
            return 0;
    const std::vector<KeptStretch> stretches = GetKeptStretches(from, to, kept);
    // Without stretches the line is gone if there are parts at all, and untouched if nothing is
    // cut.
    if (stretches.empty())
        return !kept.empty();
    constexpr double Whole = 1e-9;
    if (stretches.front().from <= Whole && stretches.front().to >= 1 - Whole)
        return 0;
    std::vector<QRTMathPoint> points;
    // Stretches are told in shares of the line: from 0.25 to 0.5 of a length of 8 gives points at
    // 2 and 4.
    for (const KeptStretch& stretch : stretches)
        for (const double part : {stretch.from, stretch.to})
            points.push_back(from + (to - from) * part);
    segments = CopyToFloats(points);
    count = static_cast<int>(stretches.size());
    return 2;
}

int CuttingLetter::IsTriangleFiltered(const QRTMathPointf& a, const QRTMathPointf& b, const QRTMathPointf& c,
                                      QRTRepRender& render, float*& triangles, int& count)
{
    const std::vector<ConvexPart> kept = GetKeptHere(render);
    const Polygon triangle{QRTMathPoint(a), QRTMathPoint(b), QRTMathPoint(c)};
    std::vector<QRTMathPoint> points;
    for (const ConvexPart& part : kept) {
        if (std::ranges::all_of(triangle, [&](const QRTMathPoint& point) { return IsInside(point, part); }))
            return 0;
        // Each part clips a fresh copy, so a triangle that spans two parts comes back in pieces
        // even if nothing of it is lost.
        Polygon polygon = triangle;
        for (const HalfSpace& space : part)
            Clip(polygon, space);
        // Clipping leaves the polygon convex, so a fan round its first corner fills it. A triangle
        // that loses one corner has four and gives two triangles; fewer than three corners give
        // none.
        for (std::size_t i = 2; i < polygon.size(); ++i)
            points.insert(points.end(), {polygon[0], polygon[i - 1], polygon[i]});
    }
    if (points.empty())
        return !kept.empty();
    triangles = CopyToFloats(points);
    count = static_cast<int>(points.size() / 3);
    return 2;
}
