/*
 * Makes a section tree straight from the sheets of one or two geometries, without dividing space
 * into cells. Each sheet turns its polygons into borders and sorts them into a tree of its own.
 * For two sheets, a test whether they reach each other decides which answer of the first tree the
 * second one may refine, and SheetJoiner builds the common tree. With no sheet, more than two, or
 * one without borders, the result is a default tree.
 */
#include "clipping/sections/SheetTree.h"

#include "clipping/sections/BorderTree.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

namespace {

/// Sections that are the borders themselves.
struct Sheet
{
    std::vector<HalfSpace> planes;
    std::vector<BorderTree::Border> borders;

    Sheet(const l_QRTVisClippingGeom& geometry, double reach)
    {
        // Polygon i belongs to section i, but planes are numbered without the empty ones: if the
        // second of three is empty, the third section gets plane 1.
        const std::vector<Polygon> sheet = geometry.GetSheet(reach);
        for (std::size_t i = 0; i < sheet.size(); ++i) {
            if (sheet[i].empty())
                continue;
            const l_QRTVisClippingGeom::Section& section = geometry.GetSections()[i];
            const QRTMathVector normal = section.plane.GetNormal();
            borders.push_back({sheet[i], static_cast<int>(planes.size()), normal * section.towardsRemoved > 0});
            planes.push_back(HalfSpace::Behind(section.plane.GetOrigin(), normal));
        }
    }

    BorderTree MakeTree(double tolerance) const
    {
        BorderTree tree(planes, tolerance);
        tree.Add(borders, QRTSectionTree::Kept);
        return tree;
    }

    /// A hair before its sections, on their removed side.
    bool IsReachedBy(const QRTSectionTree& other, double hair) const
    {
        // Moved off its own plane, a border that coincides with one of the other sheet is not left
        // to rounding. One kept piece of one border is enough.
        return std::ranges::any_of(borders, [&](const BorderTree::Border& border) {
            const QRTMathVector off = planes[border.plane].outwards * (border.isRemovedAbove ? hair : -hair);
            Polygon polygon = border.polygon;
            for (QRTMathPoint& point : polygon)
                point += off;
            std::vector<Polygon> kept;
            other.Keep(polygon, kept);
            return !kept.empty();
        });
    }
};

/// Lets a second sheet part what the tree of the first one leaves to it.
class SheetJoiner
{
public:
    SheetJoiner(const BorderTree& first, const QRTSectionTree& second, std::int32_t left, const Sheet& sheetOfSecond,
                double tolerance)
        : _first(first), _second(second), _left(left), _tolerance(tolerance), _joined(sheetOfSecond.planes, tolerance)
    {
        // The whole join happens here, from the root of the first tree and with all borders of the
        // second sheet.
        Add(0, sheetOfSecond.borders, {}, {});
    }
    const QRTSectionTree& GetTree() const { return _joined.GetTree(); }

private:
    /// The way leads from the place into the cell.
    std::int32_t Add(std::int32_t node, std::vector<BorderTree::Border> borders, const QRTMathPoint& place,
                     const QRTMathVector& way)
    {
        // Numbers below 0 are answers, not nodes. One that differs from _left stands. Otherwise
        // the borders that came down to this cell part it, or, if none did, one point decides for
        // all of it.
        if (node < 0)
            return node != _left     ? node
                   : borders.empty() ? AskSecond(place, way)
                                     : _joined.Add(std::move(borders), QRTSectionTree::Kept);
        const QRTSectionTree::Node& parting = _first.GetTree().nodes[node];
        const HalfSpace plane{{parting.plane[0], parting.plane[1], parting.plane[2]}, parting.plane[3]};
        std::vector<BorderTree::Border> above, below;
        _joined.Part(std::move(borders), plane, above, below);
        // _joined grows while the children are added, so the node is known by its number and gets
        // its ways last.
        const std::int32_t number = _joined.Add(parting);
        const QRTMathPoint& onPlane = _first.GetPlace(node);
        const std::int32_t whatIsAbove = Add(parting.above, std::move(above), onPlane, plane.outwards);
        _joined.SetWays(number, whatIsAbove, Add(parting.below, std::move(below), onPlane, -plane.outwards));
        return number;
    }

    /// Where none of its sections is: they may lie in the plane beside.
    std::int32_t AskSecond(const QRTMathPoint& place, const QRTMathVector& way) const
    {
        constexpr double Parallel = 0.999;
        std::int32_t node = 0;
        while (node >= 0) {
            const auto& [plane, above, below] = _second.nodes[node];
            const HalfSpace space{{plane[0], plane[1], plane[2]}, plane[3]};
            const double height = space.Measure(place), rise = space.outwards * way;
            // On a plane the height has no reliable sign, so the way into the cell decides: height
            // 0 and rise -1 lead below. Parallel allows about 2.6 degrees.
            const bool isBeside = std::abs(height) < 2 * _tolerance && std::abs(rise) > Parallel;
            node = (isBeside ? rise : height) > 0 ? above : below;
        }
        return node;
    }

    const BorderTree& _first;
    const QRTSectionTree& _second;
    const std::int32_t _left;
    const double _tolerance;
    BorderTree _joined;
};

} // namespace

QRTSectionTree MakeTreeOfSheets(SectionPartition::Geometries geometries)
{
    constexpr double Hair = 1e-10;
    const double half = SectionPartition::GetHalfOfBox(geometries), tolerance = Hair * half;
    std::vector<Sheet> sheets;
    for (const l_QRTVisClippingGeom* geometry : geometries)
        if (std::ranges::any_of(geometry->GetSections(), &l_QRTVisClippingGeom::Section::IsCutting))
            sheets.emplace_back(*geometry, half);
    if (sheets.empty() || sheets.size() > 2 ||
        std::ranges::any_of(sheets, [](const Sheet& sheet) { return sheet.borders.empty(); }))
        return {};
    std::ranges::stable_sort(sheets, {}, [](const Sheet& sheet) { return sheet.borders.size(); });
    const BorderTree first = sheets[0].MakeTree(tolerance);
    if (sheets.size() == 1)
        return first.GetTree();
    const BorderTree second = sheets[1].MakeTree(tolerance);
    // A hundred tolerances: for a half of 1000 the hair is 0.00001 and the tolerance 0.0000001.
    const double hair = SectionPartition::Tolerance * half;
    const bool areApart =
        !sheets[0].IsReachedBy(second.GetTree(), hair) && !sheets[1].IsReachedBy(first.GetTree(), hair);
    // If they are apart, the second sheet parts what the first removes, so space goes where both
    // remove it. Otherwise it parts what the first keeps, and space goes where either removes it.
    const std::int32_t left = areApart ? QRTSectionTree::Removed : QRTSectionTree::Kept;
    return SheetJoiner(first, second.GetTree(), left, sheets[1], tolerance).GetTree();
}

} // namespace QRTInternal
