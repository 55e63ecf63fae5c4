/*
 * Finds where the planes of the cuts end something that is kept, and answers questions about these
 * faces. FindFaces reduces each plane to the polygon that the view shows and sends it down the
 * tree of cuts, where FaceFinder splits it until the fate of both sides is known for each piece.
 * Pieces with one side kept and the other gone become faces, whose corners the methods of CutFaces
 * read later. A plane is four floats, normal and offset, and measures positive on the side to
 * which its normal points.
 */
#include "opengl/sections/CutFaces.h"

#include "clipping/QRTSectionTree.h"
#include "mathematics/QRTMathVector.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace QRTInternal {

View::Four Turn(const View::Four& plane)
{
    return {-plane[0], -plane[1], -plane[2], -plane[3]};
}

bool AreSame(const View::Four& a, const View::Four& b)
{
    constexpr float Same = 1e-5f;
    // Normals are compared as they are, the offset in relation to its size: near 1000 it may
    // differ by about 0.01. The negated comparison below makes planes with a NaN differ.
    const auto getScale = [&](int i) { return i == 3 ? 1 + std::abs(b[3]) : 1; };
    for (int i = 0; i < 4; ++i)
        if (!(std::abs(a[i] - b[i]) < Same * getScale(i)))
            return false;
    return true;
}

HalfSpace GetBelow(const View::Four& plane)
{
    return {{plane[0], plane[1], plane[2]}, plane[3]};
}

namespace {

constexpr double Farthest = 0x1p24; // where deep views have no end

/// What floats don't tell apart there.
double GetHair(const View::Four& plane, const QRTMathPoint& place)
{
    // In relation to the terms that are summed when a place is measured: they may cancel, but
    // their rounding errors stay.
    return 4e-7 * (std::abs(plane[3]) + QRTMathVector(place).Length());
}

/// Of what the view shows.
std::vector<QRTMathPoint> GetCorners(const float projection[16])
{
    std::vector<QRTMathPoint> corners;
    for (const double depth : {-1., 1.}) {
        // Solves the projection for the z that has this depth. With near 1 and far 3, the entries
        // 10, 11, 14 and 15 are -2, -1, -3 and 0: depth -1 gives -3 / 3 = -1, and depth 1 gives -3
        // / 1 = -3. A slope of 0 means that there is no end.
        const double slope = depth * projection[11] - projection[10];
        const double z = slope != 0 ? (projection[14] - depth * projection[15]) / slope : Farthest * projection[14];
        const double w = z * projection[11] + projection[15];
        for (const double x : {-1., 1.})
            for (const double y : {-1., 1.})
                corners.push_back({(x * w - z * projection[8] - projection[12]) / projection[0],
                                   (y * w - z * projection[9] - projection[13]) / projection[5], z});
    }
    return corners;
}

/// What the view shows of a plane.
Polygon GetShown(const View::Four& plane, std::span<const QRTMathPoint> corners, std::span<const HalfSpace> frustum)
{
    const QRTMathVector normal(plane[0], plane[1], plane[2]);
    // The axis must not run along the normal, or `aside` would have no length to normalize.
    QRTMathVector aside = normal ^ (std::abs(plane[0]) < 0.5f ? QRTMathVector(1, 0, 0) : QRTMathVector(0, 1, 0));
    aside.Normalize();
    const QRTMathVector up = normal ^ aside;
    constexpr double Endless = std::numeric_limits<double>::max();
    // A rectangle round the corners, as seen along the normal, holds all that the frustum can
    // leave of the plane. The normal must have length 1, as `normal * plane[3]` has to lead
    // exactly to the plane.
    double low[2] = {Endless, Endless}, high[2] = {-Endless, -Endless};
    for (const QRTMathPoint& corner : corners)
        for (const int i : {0, 1}) {
            const double along = (i == 0 ? aside : up) * QRTMathVector(corner);
            low[i] = std::min(low[i], along);
            high[i] = std::max(high[i], along);
        }
    Polygon shown;
    for (const auto& [x, y] : {std::pair(low[0], low[1]), {high[0], low[1]}, {high[0], high[1]}, {low[0], high[1]}})
        shown.push_back(QRTMathPoint() + (aside * x + up * y - normal * plane[3]));
    for (const HalfSpace& space : frustum)
        Clip(shown, space);
    return shown;
}

/// Goes down the tree of cuts on both sides of a plane at once.
class FaceFinder
{
public:
    FaceFinder(std::span<const CutNode> cuts, CutFaces& found) : _cuts(cuts), _found(found) {}

    /// What the plane's sides meet: nodes, or what becomes of them, which is less than `Kept` where they go.
    struct Sides
    {
        float above = 0, below = 0;
    };
    void Find(const Sides& sides, Polygon part)
    {
        if (part.size() < 3)
            return;
        // While a side is still in a node, this is a node's number. A side that stands elsewhere
        // waits, as `goOn` leaves it unchanged.
        const float next = std::max(sides.above, sides.below);
        if (next < 0) {
            const bool isGoneAbove = sides.above < Kept, isGoneBelow = sides.below < Kept;
            auto& faces = std::min(sides.above, sides.below) == RemovedByOther ? _found.ofOthers : _found.faces;
            // Where both sides are kept, or both are gone, nothing ends at the plane.
            if (isGoneAbove != isGoneBelow)
                faces.push_back({std::move(part), isGoneAbove});
            return;
        }
        const auto& [plane, ways] = _cuts[static_cast<std::size_t>(next)];
        const auto goOn = [&, &ways = ways](float above, float below) {
            const auto go = [&](float side, float way) {
                // What goes at a node whose third way isn't 0 is marked, so that its face ends up
                // in `ofOthers`.
                return side != next ? side : way < Kept && ways[2] != 0 ? RemovedByOther : way;
            };
            return Sides{go(sides.above, above), go(sides.below, below)};
        };
        // In its own plane the polygon can't be split. Here the two sides part instead: the upper
        // one takes the first way, the lower one the second, and the other way round if the plane
        // is turned.
        if (AreSame(plane, _found.plane))
            return Find(goOn(ways[0], ways[1]), std::move(part));
        if (AreSame(Turn(plane), _found.plane))
            return Find(goOn(ways[1], ways[0]), std::move(part));
        const HalfSpace below = GetBelow(plane);
        const auto isAbove = [&, &plane = plane](const QRTMathPoint& p) {
            return below.Measure(p) > GetHair(plane, p);
        };
        const auto isBelow = [&, &plane = plane](const QRTMathPoint& p) {
            return below.Measure(p) < -GetHair(plane, p);
        };
        const bool isAnyAbove = std::ranges::any_of(part, isAbove), isAnyBelow = std::ranges::any_of(part, isBelow);
        Polygon other;
        // From here `other` is what lies above and `part` what lies below. A polygon that is
        // within the hair everywhere counts as below; an empty one ends with the next call.
        if (isAnyAbove && isAnyBelow) {
            other = part;
            Clip(other, below.GetOther());
            Clip(part, below);
        } else if (isAnyAbove) {
            std::swap(part, other);
        }
        Find(goOn(ways[0], ways[0]), std::move(other));
        Find(goOn(ways[1], ways[1]), std::move(part));
    }

private:
    static constexpr float Kept = QRTSectionTree::Kept, RemovedByOther = QRTSectionTree::Removed - 1;

    const std::span<const CutNode> _cuts;
    CutFaces& _found;
};

} // namespace

std::vector<HalfSpace> GetFrustum(const float projection[16])
{
    std::vector<HalfSpace> frustum;
    for (const int column : {0, 1, 2})
        for (const float sign : {-1.f, 1.f}) {
            View::Four plane;
            for (int row = 0; row < 4; ++row)
                plane[row] = sign * projection[4 * row + column] - projection[4 * row + 3];
            frustum.push_back(GetBelow(plane));
        }
    // Without a far end, the loop yields a plane that has no normal and clips nothing by distance.
    // This one ends the view at the same z as GetCorners.
    if (projection[10] == projection[11])
        frustum.push_back({{0, 0, -1}, Farthest * projection[14]});
    return frustum;
}

std::array<View::Four, 4> GetBeside(const View& view, const PixelRectangle& part)
{
    constexpr int Rounding = 2;
    const auto [x, y, width, height] = part.Widen(Rounding);
    const int ends[2][2] = {{x, x + width}, {y, y + height}};
    std::array<View::Four, 4> planes;
    for (int i = 0; i < 4; ++i) {
        const int axis = i / 2;
        const float sign = i % 2 == 0 ? -1.f : 1.f;
        // From pixels to the range from -1 to 1: an end at pixel 200 in a view that is 800 wide
        // and begins at 0 gives -0.5.
        const float end = 2 * (static_cast<float>(ends[axis][i % 2]) - view.origin[axis]) / view.size[axis] - 1;
        // The planes aren't normalized: the sign of what they measure counts, but it is no
        // distance.
        for (int row = 0; row < 4; ++row)
            planes[i][row] = sign * (view.projection[4 * row + axis] - end * view.projection[4 * row + 3]);
    }
    return planes;
}

std::vector<CutFaces> FindFaces(std::span<const CutPlane> planes, std::span<const CutNode> cuts,
                                const float projection[16])
{
    const std::vector<QRTMathPoint> corners = GetCorners(projection);
    const std::vector<HalfSpace> frustum = GetFrustum(projection);
    std::vector<CutFaces> found;
    for (const CutPlane& cut : planes) {
        found.push_back({cut.plane, {}, {}});
        // Both sides start at node 0, so there must be one as soon as a plane shows. The finder
        // refers to an element of `found`, which the next push_back may move, so it must not
        // outlive this step.
        FaceFinder(cuts, found.back()).Find({}, GetShown(cut.plane, corners, frustum));
    }
    return found;
}

bool CutFaces::Touch(const View::Four& other) const
{
    constexpr double Wide = 100; // it may be known by one that is nearly the same
    const HalfSpace below = GetBelow(other);
    const auto touches = [&](const CutFace& face) {
        // Corners are enough, as a face that ends at another cut was clipped there and has corners
        // in its plane.
        return std::ranges::any_of(face.corners, [&](const QRTMathPoint& corner) {
            return std::abs(below.Measure(corner)) <= Wide * GetHair(other, corner);
        });
    };
    return std::ranges::any_of(faces, touches) || std::ranges::any_of(ofOthers, touches);
}

View::Four CutFaces::FindStrip() const
{
    constexpr double Margin = 0.02, Hair = 1e-5;
    const QRTMathVector normal(plane[0], plane[1], plane[2]);
    double least = std::numeric_limits<double>::max();
    View::Four strip = {};
    for (const CutFace& side : faces)
        for (std::size_t i = 0; i < side.corners.size(); ++i) {
            // Tries the direction across each side of each face and keeps the one in which all
            // corners together take the least room. Sides without length have no direction.
            QRTMathVector across = normal ^ (side.corners[(i + 1) % side.corners.size()] - side.corners[i]);
            if (!(across.Length() > 0))
                continue;
            across.Normalize();
            double low = std::numeric_limits<double>::max(), high = -low;
            for (const CutFace& face : faces)
                for (const QRTMathPoint& corner : face.corners) {
                    const double place = across * QRTMathVector(corner);
                    low = std::min(low, place);
                    high = std::max(high, place);
                }
            if (high - low >= least)
                continue;
            least = high - low;
            // Corners from 2 to 6 give the middle 4 and a half of about 1.02 * 4 / 2 = 2.04, so
            // the outermost ones measure about 0.98 and stay inside in spite of rounding.
            const double middle = (low + high) / 2, half = (1 + Margin) * least / 2 + Hair * (std::abs(middle) + least);
            for (int k = 0; k < 3; ++k)
                strip[k] = static_cast<float>((k == 0 ? across.x : k == 1 ? across.y : across.z) / half);
            strip[3] = static_cast<float>(-middle / half);
        }
    return strip;
}

PixelRectangle CutFaces::FindPlace(const View& view) const
{
    const float* const p = view.projection;
    // Without faces these stay as they are, the size gets negative and ends as 0.
    double low[2] = {1, 1}, high[2] = {-1, -1};
    for (const CutFace& face : faces)
        for (const QRTMathPoint& c : face.corners) {
            const auto project = [&](int i) { return c.x * p[i] + c.y * p[4 + i] + c.z * p[8 + i] + p[12 + i]; };
            for (const int i : {0, 1}) {
                // The division counts on corners that were clipped by the frustum of this same
                // projection.
                const double seen = project(i) / project(3);
                low[i] = std::min(low[i], seen);
                high[i] = std::max(high[i], seen);
            }
        }
    int from[2], size[2];
    for (const int i : {0, 1}) {
        const double half = view.size[i] / 2.;
        // Rounds outwards: in a width of 800, -0.5 to 0.251 become the pixels 200 to 501, which
        // makes a size of 301.
        from[i] = static_cast<int>(std::floor((std::clamp(low[i], -1., 1.) + 1) * half));
        size[i] = static_cast<int>(std::ceil((std::clamp(high[i], -1., 1.) + 1) * half)) - from[i];
    }
    return {static_cast<int>(view.origin[0]) + from[0], static_cast<int>(view.origin[1]) + from[1],
            std::max(size[0], 0), std::max(size[1], 0)};
}

} // namespace QRTInternal
