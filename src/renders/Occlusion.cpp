/*
 * Decides whether spheres are hidden by what was drawn before, from depth maps of falling
 * fineness. The constructor copies the maps and boils the projection down to a few factors, which
 * later questions only read. A Frame adds the matrix of a rep; its FindCells turns a sphere into a
 * range of cells on a fitting map, and IsHidden and At compare the depths there with that of the
 * sphere. A Frame refers to its Occlusion, which has to outlive it.
 */
#include "renders/Occlusion.h"

#include "reps3d/QRT3DBagRep.h"
#include "support/PaperScale.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <iterator>

namespace QRTInternal {

namespace {

constexpr float Uncovered = 0.9999999f; // a window depth from which on nothing was drawn
constexpr float Rounding = 1e-6f;       // of window depths

} // namespace

Occlusion::Occlusion(QRTSupport& support, const QRT3DViewpoint& view)
    : _scene(&view.GetBag()),
      _toEye(view.GetInverseMatrix()),
      _isPerspective(view.GetProjectionType() == QRTPerspectiveProjection)
{
    float* given[LevelCount];
    support.GetOcclusionMaps(&given[0], &given[1], &given[2], &given[3], &given[4]);
    int side = FinestSide;
    for (int level = 0; level < LevelCount; ++level, side /= 2) {
        Map& map = _maps[level];
        // The sides are 128, 64, 32, 16 and 8. The depths are copied, so that lookups do not
        // depend on the arrays of the support.
        map.farthest.assign(given[level], given[level] + side * side);
        if (level == 0) {
            map.nearest = map.farthest;
            continue;
        }
        const std::vector<float>& finer = _maps[level - 1].nearest;
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x) {
                // The finer map has rows of 2 * side cells. For side 64, x = 3 and y = 1 this is
                // index 2 * (128 + 3) = 262, which is row 2, column 6; the other three cells lie
                // beside and above it.
                const float* const four = &finer[2 * (2 * side * y + x)];
                map.nearest.push_back(std::min({four[0], four[1], four[2 * side], four[2 * side + 1]}));
            }
    }
    _hidesNothing = std::ranges::none_of(_maps[0].farthest, [](float depth) { return depth < Uncovered; });

    // The view may cover a part of the whole, of which the picture may show a part, too.
    float width, height, x, y, shownWidth, shownHeight;
    support.GetWidthAndHeight(width, height);
    const l_QRTSupport& letter = *support.GetLetter();
    letter.GetSubSupportPosition(x, y);
    letter.GetDrawnSize(shownWidth, shownHeight);
    int left, bottom, viewWidth, viewHeight;
    view.GetGLViewport(left, bottom, viewWidth, viewHeight);
    if (viewWidth < 1 || viewHeight < 1) {
        left = bottom = 0;
        viewWidth = static_cast<int>(width);
        viewHeight = static_cast<int>(height);
    }
    QRT4x4Matrix projection;
    view.ComputeProjectionMatrix(static_cast<float>(viewWidth), static_cast<float>(viewHeight), support.GetRatioWH(),
                                 projection);
    const float* const m = projection.GetMatrix();
    const float pixel = std::max(GetPaperScale(support.GetMMInSupportUnit()), 1.f); // of the screen
    // Turns clip coordinates from -1 to 1 into parts of the shown picture from 0 to 1. With size
    // and shown both 800, start 0, scale 1 and shift 0, the axis gets scale 0.5 and shift 0.5, so
    // -1 leads to 0 and 1 to 1.
    const auto place = [pixel](float scale, float shift, float start, int size, float shown) {
        const float half = static_cast<float>(size) / shown / 2;
        return Axis{scale * half, (shift + 1) * half + start / shown, pixel / shown};
    };
    _x = place(m[0], _isPerspective ? -m[8] : m[12], static_cast<float>(left) - x, viewWidth, shownWidth);
    _y = place(m[5], _isPerspective ? -m[9] : m[13], static_cast<float>(bottom) - y, viewHeight, shownHeight);
    // Window depth is shift + scale / distance in perspective, otherwise shift + scale * distance.
    // A perspective with m[10] = -2 and m[14] = -3 gives scale -1.5 and shift 1.5: distance 1 has
    // depth 0, distance 3 has depth 1.
    _depthScale = (_isPerspective ? m[14] : -m[10]) / 2;
    _depthShift = ((_isPerspective ? -m[10] : m[14]) + 1) / 2;
}

/// A full clone has a bag of its own, round that of the view.
bool Occlusion::IsOf(const QRTViewpoint& view) const
{
    if (!view.Is3D())
        return false;
    const QRT3DBagRep& bag = static_cast<const QRT3DViewpoint&>(view).GetBag();
    const list<QRTRep>& children = *bag.GetChildren();
    return &bag == _scene || (!children.IsEmpty() && children[0] == _scene);
}

// The largest scaling keeps the sphere round its content even where the matrix stretches the axes
// unevenly.
Occlusion::Frame::Frame(const Occlusion& occlusion, const QRT4x4Matrix& toScene)
    : _occlusion(occlusion), _toEye(toScene * occlusion._toEye), _scaling(_toEye.GetLargestScaling())
{}

/// What a sphere covers of one of the maps; both ends belong to it.
struct Occlusion::Frame::Cells
{
    const Map* map;
    int side, left, right, bottom, top;
    float front, back, frontDepth; // of the sphere

    template <class Visit>
    bool AreAll(Visit visit) const
    {
        for (int row = bottom; row <= top; ++row)
            for (int i = row * side + left; i <= row * side + right; ++i)
                if (!visit(i))
                    return false;
        return true;
    }
};

/// The box round the sphere is as wide in the picture as its end that lies farther out there.
Occlusion::Frame::Cells Occlusion::Frame::FindCells(const QRTMathPointf& center, float radius, float around) const
{
    const Occlusion& o = _occlusion;
    const QRTMathPointf place = _toEye * center;
    const float r = radius * _scaling, front = -place.z - r, back = -place.z + r;
    // The sphere reaches the plane of the eye, where dividing by the distance makes no sense. The
    // null map tells the callers that nothing can be said.
    if (o._isPerspective && front <= 0)
        return {nullptr, 0, 0, 0, 0, 0, front, back, 0};
    const float nearSize = o._isPerspective ? 1 / front : 1, farSize = o._isPerspective ? 1 / back : 1;
    const auto getEnds = [&](const Axis& axis, float middle, float& low, float& high) {
        // With middle 3, r = 1, front 1 and back 3 in perspective, first is 2 and shrinks to 2 / 3
        // at the far end, while last is 4 and stays 4 at the near end. Taking one size for both
        // would make the box too narrow.
        const float first = middle - r, last = middle + r, reach = axis.pixel * around;
        low = axis.shift + axis.scale * first * (first < 0 ? nearSize : farSize) - reach;
        high = axis.shift + axis.scale * last * (last > 0 ? nearSize : farSize) + reach;
        low = std::min(1.f, std::max(0.f, low)); // in this order what is no number covers the whole picture
        high = std::max(0.f, std::min(1.f, high));
    };
    float left, right, bottom, top;
    getEnds(o._x, place.x, left, right);
    getEnds(o._y, place.y, bottom, top);

    constexpr float MostCells = 4;
    int level = 0, side = FinestSide;
    // A size of 0.1 covers 12.8 cells, then 6.4, then 3.2, and so ends on level 2 with side 32. On
    // the coarsest map the range may be wider than MostCells.
    for (const float size = std::max(right - left, top - bottom); size * side > MostCells && level + 1 < LevelCount;
         ++level)
        side /= 2;
    // Part 1 would give index side, one past the last cell.
    const auto cellAt = [side](float part) { return std::min(static_cast<int>(part * side), side - 1); };
    const float depth = o._depthShift + o._depthScale * (o._isPerspective ? nearSize : front);
    return {&o._maps[level], side, cellAt(left), cellAt(right), cellAt(bottom), cellAt(top), front, back, depth};
}

bool Occlusion::Frame::IsHidden(const QRTMathPointf& center, float radius, float around) const
{
    const Cells cells = FindCells(center, radius, around);
    // The cap keeps cells in which nothing was drawn from hiding a sphere that lies at or beyond
    // the far end; the rounding keeps a surface from hiding itself.
    const float depth = std::min(cells.frontDepth, Uncovered) - Rounding;
    return cells.map && cells.AreAll([&](int i) { return cells.map->farthest[i] < depth; });
}

Occlusion::Frame::Look Occlusion::Frame::At(const QRTMathPointf& center, float radius, float around) const
{
    const Cells cells = FindCells(center, radius, around);
    if (!cells.map)
        return {Answer::Partly, Nowhere};
    float farthest = 0, nearest = 1;
    cells.AreAll([&](int i) {
        farthest = std::max(farthest, cells.map->farthest[i]);
        nearest = std::min(nearest, cells.map->nearest[i]);
        return true;
    });
    // Nothing was drawn there, or even the back of the sphere lies before the nearest thing found.
    if (nearest >= Uncovered || cells.back < _occlusion.GetDistance(nearest))
        return {Answer::Seen, Nowhere};
    // A single cell with nothing drawn lets one see through, so then no distance hides.
    const float hiddenFrom = farthest < Uncovered ? _occlusion.GetDistance(farthest + Rounding) : Nowhere;
    return {cells.front > hiddenFrom ? Answer::Hidden : Answer::Partly, hiddenFrom};
}

/// At which something has this depth in the picture.
float Occlusion::GetDistance(float depth) const
{
    // Undoes the depth formula of the constructor: with scale -1.5 and shift 1.5, depth 0.75 gives
    // -1.5 / -0.75 = 2.
    return _isPerspective ? _depthScale / (depth - _depthShift) : (depth - _depthShift) / _depthScale;
}

} // namespace QRTInternal
