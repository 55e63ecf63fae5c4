/*
 * Finds for each cell of the picture the depth behind which closed solids hide things, and answers
 * from it whether a box is hidden. Add takes the solids nearest first, in rounds; each round drops
 * what earlier ones hide, draws the rest into patches of their own, and then merges these into the
 * shared _depths. A patch keeps the farthest front in a cell, the merge the nearest patch. Threads
 * share the work, but _depths changes only in the last step of a round, so the tests before it see
 * a steady state.
 */
#include "Covers.h"

#include "Parallel.h"

#include <atomic>
#include <memory>

namespace HiddenLines {

/// What one solid covers. A cell that its outline doesn't touch is covered whole, or not at all.
struct Covers::Patch
{
    static std::size_t GetSize(const Extent& extent)
    {
        return static_cast<std::size_t>(extent.right - extent.left + 1) *
               static_cast<std::size_t>(extent.top - extent.bottom + 1);
    }
    std::size_t Find(int x, int y) const
    {
        return static_cast<std::size_t>(y - extent.bottom) * width + static_cast<std::size_t>(x - extent.left);
    }
    bool Has(int x, int y) const
    {
        return extent.left <= x && x <= extent.right && extent.bottom <= y && y <= extent.top;
    }
    void Sink(int x, int y, float depth)
    {
        if (!Has(x, y))
            return;
        float& here = depths[Find(x, y)];
        if (!isShared) {
            here = std::max(here, depth);
            return;
        }
        // A failed exchange loads the newer value into former, and the loop ends once that is as
        // deep. The largest depth wins in whatever order the threads come, so relaxed access will
        // do.
        const std::atomic_ref deepest(here);
        for (float former = deepest.load(std::memory_order_relaxed);
             depth > former && !deepest.compare_exchange_weak(former, depth, std::memory_order_relaxed);)
            ;
    }
    void Meet(int x, int y)
    {
        if (Has(x, y))
            std::atomic_ref(isMet[Find(x, y)]).store(true, std::memory_order_relaxed);
    }

    const View& view;
    const Extent extent;
    const std::size_t width = static_cast<std::size_t>(extent.right - extent.left + 1);
    const std::span<float> depths; // of the farthest front; infinite where the outline passes
    const std::span<char> isMet;   // the middle of the cell, by a front
    const bool isShared;           // by several threads
};

bool Covers::Hide(const Extent& extent) const
{
    for (int y = extent.bottom; y <= extent.top; ++y)
        for (int x = extent.left; x <= extent.right; ++x)
            if (!Hide(_cells.GetNumber(x, y), extent.nearest))
                return false;
    return true;
}

bool Covers::Hide(const View& view, const Box& ofShape) const
{
    const std::optional<Extent> extent = _cells.Measure(view.GetBox(ofShape));
    return extent && Hide(*extent);
}

/// Nothing: it covers no cell whole.
std::optional<Extent> Covers::Measure(const View& view) const
{
    if (!view.GetShape().isClosed || view.HidesNothing())
        return std::nullopt;
    const std::optional<Extent> extent = _cells.Measure(view.GetBox(view.GetShape().box));
    // The border of the box runs through its outermost cells, so whole ones need at least three
    // along both sides, as from 4 to 6.
    const bool isLarge = extent && extent->right - extent->left >= 2 && extent->top - extent->bottom >= 2;
    return isLarge ? extent : std::nullopt;
}

/// Nearest parts first: they cover others.
void Covers::Add(std::span<const View> views, double tolerance)
{
    constexpr float None = -Box::Infinity;
    std::vector<std::pair<float, std::uint32_t>> depths(views.size());
    ForAllStretches(views.size(), [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) {
            const std::optional<Extent> extent = Measure(views[i]);
            depths[i] = {extent ? extent->nearest : None, static_cast<std::uint32_t>(i)};
        }
    });
    std::erase_if(depths, [](const auto& entry) { return entry.first == None; });
    std::ranges::sort(depths);
    std::vector<std::uint32_t> order;
    for (const auto& [depth, part] : depths)
        order.push_back(part);
    // Parts of one round can't hide each other, only later ones. The rounds begin at 0, 64 and
    // 160, with 64, 96 and 144 parts, the last one cut to what is left.
    for (std::size_t begin = 0, count = 64; begin < order.size(); begin += count, count += count / 2)
        AddRound(views, std::span(order).subspan(begin, std::min(count, order.size() - begin)), tolerance);
}

void Covers::AddRound(std::span<const View> views, std::span<const std::uint32_t> parts, double tolerance)
{
    std::vector<std::optional<Extent>> extents(parts.size());
    ForAll(parts.size(), [&](std::size_t i) {
        extents[i] = Measure(views[parts[i]]);
        if (extents[i] && Hide(*extents[i]))
            extents[i] = std::nullopt;
    });
    std::size_t size = 0;
    for (const std::optional<Extent>& extent : extents)
        size += extent ? Patch::GetSize(*extent) : 0;
    const Unwritten<float> depths(size);
    const Unwritten<char> areMet(size);
    // All patches of the round share two pieces of memory. Minus infinity lets the first Sink win,
    // whatever its depth.
    ForAllStretches(size, [&](std::size_t begin, std::size_t end) {
        std::fill(&depths[begin], depths.begin() + end, -Box::Infinity);
        std::fill(&areMet[begin], areMet.begin() + end, 0);
    });
    std::vector<Patch> patches;
    size = 0;
    for (std::size_t i = 0; i < parts.size(); ++i)
        if (extents[i]) {
            const View& view = views[parts[i]];
            const std::size_t ofPatch = Patch::GetSize(*extents[i]);
            // The last cluster only marks the end, hence the minus one. This must agree with how
            // Divide splits a shape: if two threads got portions of a patch that isn't shared,
            // Sink could lose depths.
            patches.push_back({.view = view,
                               .extent = *extents[i],
                               .depths = {&depths[size], ofPatch},
                               .isMet = {&areMet[size], ofPatch},
                               .isShared = view.GetShape().clusters.size() - 1 > MostClusters});
            size += ofPatch;
        }
    const std::vector<Portion> portions =
        Divide(patches.size(), [&](std::size_t i) -> const Shape& { return patches[i].view.GetShape(); });
    ForAllPortions(portions, [&](std::size_t begin, std::size_t end) {
        PlacedPoints points(_cells);
        for (std::size_t i = begin; i < end; ++i)
            Fill(patches[portions[i].part], portions[i], points);
    });
    // Only now is the farthest front of each cell known, and Fill no longer reads _depths.
    ForAll(patches.size(), [&](std::size_t i) { Cover(patches[i], static_cast<float>(tolerance)); });
}

void Covers::Fill(Patch& patch, const Portion& portion, PlacedPoints& points) const
{
    const View& view = patch.view;
    const Shape& shape = view.GetShape();
    const Projection& projection = _cells.GetProjection();
    // Infinity outlasts any depth sunk before or after, so the cell can't be covered. The spare
    // arguments take what ForEachAlong adds.
    const auto touch = [&](int x, int y, auto...) { patch.Sink(x, y, Box::Infinity); };
    for (std::uint32_t i = portion.begin; i < portion.end; ++i) {
        const Shape::Cluster &cluster = shape.clusters[i], &next = shape.clusters[i + 1];
        const Extent extent = _cells.Measure(view.GetBox(cluster.box)).value_or(patch.extent);
        if (Hide(extent)) { // nobody knows how deep this one is
            // The cluster is skipped, so its cells are given up for this solid. Little is lost:
            // something nearer covers them already.
            for (int y = extent.bottom; y <= extent.top; ++y)
                for (int x = extent.left; x <= extent.right; ++x)
                    touch(x, y);
            continue;
        }
        for (std::uint32_t t = cluster.triangles; t < next.triangles; ++t) {
            const Facing facing = view.GetFacing(t);
            if (!facing.isFront && !facing.isSteep)
                continue;
            Outline outline;
            float depth = -Box::Infinity; // of its farthest corner
            for (int i = 0; i < 3; ++i) {
                const PlacedPoints::Point& point = points.Get(view, shape.triangles[t][i]);
                outline[i] = point.inCells;
                depth = std::max(depth, point.depth);
            }
            if (facing.isSteep || view.IsGlass(t)) { // tolerances count along the normal
                _cells.ForEachBelow(outline, touch);
                continue;
            }
            // Corners at depths 2, 3 and 5 sink 5 into each cell the triangle may touch, so the
            // cover is rather too deep than too near. Meeting the middle is a stricter test, and
            // tells cells inside the outline from those outside.
            _cells.ForEachBelow(outline, [&](int x, int y) { patch.Sink(x, y, depth); });
            _cells.ForEachMiddle(outline, [&](int x, int y) { patch.Meet(x, y); });
        }
        for (std::uint32_t s = cluster.sides; s < next.sides; ++s) {
            const auto [first, second] = shape.sides[s].triangles;
            // The outline runs where a front meets a back, or where a side has one triangle only.
            // ForEachAlong wants places on the picture, not in cells as the triangles above.
            if (first != None && (second == None || view.GetFacing(first).isFront != view.GetFacing(second).isFront))
                _cells.ForEachAlong(projection.Project(view.GetPoint(shape.sides[s].from)),
                                    projection.Project(view.GetPoint(shape.sides[s].to)), touch);
        }
    }
}

void Covers::Cover(const Patch& patch, float tolerance)
{
    // A cell whose middle no front met may still hold minus infinity, which would hide everything
    // behind it; it is left out.
    for (int y = patch.extent.bottom; y <= patch.extent.top; ++y)
        for (int x = patch.extent.left; x <= patch.extent.right; ++x)
            if (const std::size_t place = patch.Find(x, y); patch.isMet[place]) {
                const float depth = patch.depths[place] + tolerance;
                const std::atomic_ref nearest(_depths[_cells.GetNumber(x, y)]);
                // Patches overlap and come from several threads, so the nearest depth is kept by
                // exchange: 5 replaces 8, but not 4. Infinity is below nothing and changes no
                // cell.
                for (float former = nearest; depth < former && !nearest.compare_exchange_weak(former, depth);)
                    ;
            }
}

} // namespace HiddenLines
