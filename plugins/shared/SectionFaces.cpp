/*
 * Finds the flat faces that a tree of cutting planes leaves on a solid and appends them to the
 * caller's list. Find takes each distinct plane once: it marks the nodes that lead to it, finds
 * towards which sides it has faces, then cuts the solid there, fills the outline and parts the
 * filling by the other planes. GoDown is the walk behind both searches, first with a bare window,
 * then with triangles and borders. The steps hand over through members such as `_node`,
 * `_leadsToPlane`, `_windows` and `_cut`, so their order in Find and CutAt is fixed.
 */
#include "shared/SectionFaces.h"

#include "mathematics/QRTMathPlane.h"
#include "shared/Tessellation.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace QRTInternal {

namespace {

using Node = QRTSectionTree::Node;
using Kind = SectionFace::Side::Kind;

// Only for normals of length 1, on which the distances and tolerances here rest too.
double GetTurn(const Node& a, const Node& b) ///< its cosine
{
    return a.plane[0] * b.plane[0] + a.plane[1] * b.plane[1] + a.plane[2] * b.plane[2];
}

// Positive above the node's plane, negative below.
double Measure(const Node& node, const QRTMathPoint& point)
{
    return node.plane[0] * point.x + node.plane[1] * point.y + node.plane[2] * point.z + node.plane[3];
}

/// The same from both ends.
QRTMathPointf Cut(const QRTMathPointf& a, const QRTMathPointf& b, double heightOfA, double heightOfB)
{
    // Rounding would give two slightly different points for one edge walked in both directions.
    // Starting from the higher end gives the same bits each time, which the exact comparison in
    // DropSeams needs. The heights must have opposite signs: with 3 and -1 the point lies 3 / 4 of
    // the way from the higher end.
    if (heightOfA < heightOfB)
        return Cut(b, a, heightOfB, heightOfA);
    return QRTMathPointf(QRTMathPoint(a) +
                         QRTMathVector(QRTMathPoint(b) - QRTMathPoint(a)) * (heightOfA / (heightOfA - heightOfB)));
}

} // namespace

/// What lies in a plane goes with the side that goes. Of a curved cut each plane has faces in a strip alone: only where that comes near
/// the solid it is cut there.
void SectionFaceFinder::Find(const Solid& solid, const QRTSectionTree& tree, std::vector<SectionFace>& faces)
{
    _tree = &tree;
    // The distance below which things count as touching. It grows with the solid: a radius of 100
    // gives 0.0002, plus the rounding.
    _hair = 2e-6 * solid.radius + solid.rounding;
    const std::vector<Node>& nodes = tree.nodes;
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        const Node& node = nodes[i];
        const double height = Measure(node, solid.middle);
        // Several nodes may hold one plane, even turned round. The first stands for all of them,
        // or its faces would come twice.
        const auto isKnown = [&](const Node& other) { return AreSame(other, node, GetTurn(other, node)); };
        // Too far away to meet the ball round the solid.
        if (std::abs(height) > solid.radius + _hair ||
            std::any_of(nodes.begin(), nodes.begin() + static_cast<std::ptrdiff_t>(i), isKnown))
            continue;
        _node = static_cast<std::int32_t>(i);
        // Must come before FindSides, since GoDown asks `_leadsToPlane` through PartsNothing.
        FindWaysToPlane();
        FindSides(MakeWindow(solid, height));
        // A plane may have faces towards both sides in different places. Each direction needs a
        // cut of its own, and is left out if its windows are empty.
        for (const bool looksUp : {false, true})
            if (!_windows[looksUp].empty())
                CutAt(solid, looksUp, faces);
    }
}

/// Below which nodes the plane comes, once or again. Elsewhere it parts nothing.
void SectionFaceFinder::FindWaysToPlane()
{
    const std::vector<Node>& nodes = _tree->nodes;
    const Node& own = nodes[static_cast<std::size_t>(_node)];
    _leadsToPlane.assign(nodes.size(), false);
    // A negative index is an end of the tree, not a node.
    const auto leads = [&](std::int32_t below) { return below >= 0 && _leadsToPlane[static_cast<std::size_t>(below)]; };
    // Backwards, therefore, so that the marks of both children are set before they are read.
    for (std::size_t i = nodes.size(); i-- > 0;) // what is below a node comes after it
        _leadsToPlane[i] =
            leads(nodes[i].above) || leads(nodes[i].below) || AreSame(nodes[i], own, GetTurn(nodes[i], own));
}

/// A square of the plane, round all that it may meet of the solid.
SectionFaceFinder::Window SectionFaceFinder::MakeWindow(const Solid& solid, double height) const
{
    const double* const plane = _tree->nodes[static_cast<std::size_t>(_node)].plane;
    const QRTMathVector normal(plane[0], plane[1], plane[2]);
    // An axis well away from the normal, or the cross product would be almost zero. If x is 0.7 or
    // more, y can be at most about 0.71.
    const QRTMathVector aside = std::abs(normal.x) < 0.7 ? QRTMathVector(1, 0, 0) : QRTMathVector(0, 1, 0);
    QRTMathVector across = normal ^ aside;
    // Half a side is the radius and a hair, so the square holds the whole circle in which the
    // plane can meet the ball.
    across = across * ((solid.radius + _hair) / across.Length());
    const QRTMathVector along = normal ^ across;
    // The foot of the middle on the plane: `height` is the middle's signed distance from it.
    const QRTMathPoint middle = solid.middle - normal * height;
    return {middle + across + along, middle - across + along, middle - across - along, middle + across - along};
}

/// Down the tree on both sides of the plane at once. `divide` parts the content between the ways that lead on from a node;
/// `use` takes what comes to an end.
template <class Content, class Divide, class Use>
void SectionFaceFinder::GoDown(const Sides& sides, Content content, const Divide& divide, const Use& use) const
{
    if (content.empty() || PartsNothing(sides))
        return;
    // An end is negative, so the greater of both is a side still under way, if there is one.
    // Children come after their parents, so each step leads to higher places and the walk ends.
    const std::int32_t next = std::max(sides.above, sides.below);
    if (next < 0)
        return use(sides, std::move(content));
    const Node &node = _tree->nodes[static_cast<std::size_t>(next)],
               &own = _tree->nodes[static_cast<std::size_t>(_node)];
    const double turn = GetTurn(node, own);
    // In the plane itself there is nothing to divide. Here the two sides part: one goes on above
    // the node, the other below, and the other way round if its normal is opposite.
    if (AreSame(node, own, turn))
        return GoDown(turn > 0 ? sides.GoOn(next, node.above, node.below) : sides.GoOn(next, node.below, node.above),
                      std::move(content), divide, use);
    // Any other plane crosses the content, and over each part of it both sides of our plane lie on
    // the same side of the node.
    const Sides up = sides.GoOn(next, node.above, node.above), down = sides.GoOn(next, node.below, node.below);
    Content above, below;
    divide(node, up, down, content, above, below);
    GoDown(up, std::move(above), divide, use);
    GoDown(down, std::move(below), divide, use);
}

/// Towards which sides the plane has faces in the window.
void SectionFaceFinder::FindSides(const Window& all)
{
    const auto divide = [&](const Node& node, const Sides&, const Sides&, const Window& window, Window& above,
                            Window& below) {
        for (std::size_t i = 0; i < window.size(); ++i) {
            const QRTMathPoint &from = window[i], &to = window[i + 1 < window.size() ? i + 1 : 0];
            const double start = Measure(node, from), end = Measure(node, to);
            // Corners within a hair go to both parts. An edge is cut only if it clearly runs from
            // one side to the other, so no second point arises beside such a corner.
            if (start >= -_hair)
                above.push_back(from);
            if (start <= _hair)
                below.push_back(from);
            if ((start > _hair && end < -_hair) || (start < -_hair && end > _hair)) {
                // With distances 3 and -1 the edge is met at 3 / 4 of its length.
                const QRTMathPoint met = from + (to - from) * (start / (start - end));
                above.push_back(met);
                below.push_back(met);
            }
        }
        // A part that nowhere reaches further than a hair from the node's plane is a mere sliver
        // and is dropped, so that it brings about no cut.
        const auto isWide = [&](double side) {
            return std::ranges::any_of(window, [&](const QRTMathPoint& p) { return Measure(node, p) * side > _hair; });
        };
        if (!isWide(1))
            above.clear();
        if (!isWide(-1))
            below.clear();
    };
    for (std::vector<Window>& windows : _windows)
        windows.clear();
    // PartsNothing has stopped where both sides fare alike, so here just one is kept. If it isn't
    // the one above, the face looks up.
    GoDown({}, all, divide, [&](const Sides& sides, Window window) {
        _windows[sides.above != QRTSectionTree::Kept].push_back(std::move(window));
    });
}

/// Whatever becomes of one side becomes of the other, too.
bool SectionFaceFinder::PartsNothing(const Sides& sides) const
{
    constexpr std::int32_t Kept = QRTSectionTree::Kept;
    // Two ends may differ in number and still both be gone; only being kept counts.
    if (sides.above < 0 && sides.below < 0)
        return (sides.above == Kept) == (sides.below == Kept);
    // Both sides are at one node and our plane doesn't come again below it, so nothing further
    // down can tell them apart.
    return sides.above == sides.below && !_leadsToPlane[static_cast<std::size_t>(sides.above)];
}

/// Either way round.
bool SectionFaceFinder::AreSame(const Node& a, const Node& b, double turn) const
{
    // The limit allows about 4.5e-6 radians. Multiplying by the turn also brings opposite planes
    // together: z = 5 as (0, 0, 1, -5) and as (0, 0, -1, 5) has turn -1, and -5 + 5 is 0.
    return std::abs(turn) > 1 - 1e-11 && std::abs(a.plane[3] - turn * b.plane[3]) <= _hair;
}

void SectionFaceFinder::CutAt(const Solid& solid, bool looksUp, std::vector<SectionFace>& faces)
{
    const double* const plane = _tree->nodes[static_cast<std::size_t>(_node)].plane;
    const HalfSpace below{{plane[0], plane[1], plane[2]}, plane[3]};
    // What stays is below a face that looks up, and above one that looks down.
    _cutter.Begin(looksUp ? below : below.GetOther(), solid.middle, solid.radius, solid.turn, solid.rounding);
    solid.addWalls(_cutter);
    _cutter.Finish(_cut);
    // AddFaces reads this to choose among the parts.
    _looksUp = looksUp;
    // KeepNear can follow only one window. It may also drop contours, after which the marks in
    // `areWalls` would belong to the wrong ones.
    if (_tree->nodes.size() > 1 && _windows[looksUp].size() == 1 && _cut.areWalls.empty())
        KeepNear(_windows[looksUp].front());
    // Seams are sought among the faces of this cut alone; those found before stay as they are.
    const std::size_t first = faces.size();
    AddFaces(Fill(), faces);
    DropSeams(faces, first);
}

// Turns the cut into triangles and a border. Loose lines and walls give border only; the other
// closed contours are filled as well.
SectionFaceFinder::Part SectionFaceFinder::Fill() const
{
    Part part;
    const auto& [contours, loose] = _cut.contours;
    loose.ForEach([&](std::span<const QRTMathPointf> line) {
        for (std::size_t i = 1; i < line.size(); ++i)
            part.border.push_back({line[i - 1], line[i], Kind::End});
    });
    if (contours.ends.empty())
        return part;
    const QRTMathPlane plane(QRTMathPoint(contours.points.front()), _cut.outwards);
    std::vector<QRTMathPointf> points; // of what is closed
    std::vector<float> flat;
    std::vector<std::int32_t> sizes;
    std::size_t number = 0;
    contours.ForEach([&](std::span<const QRTMathPointf> contour) {
        // Counted before anything returns, so that each contour meets its own mark.
        const bool isWall = !_cut.areWalls.empty() && _cut.areWalls[number++];
        if (_cut.isTouched && !isWall) // there is none
            return;
        for (std::size_t i = 0; i < contour.size(); ++i)
            part.border.push_back(
                {contour[i], contour[i + 1 < contour.size() ? i + 1 : 0], isWall ? Kind::Wall : Kind::End});
        if (isWall)
            return;
        for (const QRTMathPointf& point : contour) {
            double u, v;
            plane.Project(QRTMathPoint(point), u, v);
            // Runs along with `points`: the pair at 2 * i is the point at i, on which the corners
            // taken from either rest.
            flat.insert(flat.end(), {static_cast<float>(u), static_cast<float>(v)});
        }
        points.insert(points.end(), contour.begin(), contour.end());
        sizes.push_back(static_cast<std::int32_t>(contour.size()));
    });
    if (sizes.empty())
        return part;
    // Left turns alone don't suffice: a five-pointed star drawn in one line has them throughout.
    // But its first coordinate changes direction four times, while a contour that runs round once
    // does so twice.
    const auto isConvex = [&] { // and runs round once
        int turns = 0;
        const std::size_t count = points.size();
        for (std::size_t i = 0; i < count; ++i) {
            const float *const a = &flat[2 * i], *const b = &flat[2 * ((i + 1) % count)],
                               *const c = &flat[2 * ((i + 2) % count)];
            if ((b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]) < 0)
                return false;
            turns += (b[0] > a[0]) != (c[0] > b[0]);
        }
        return turns <= 2;
    };
    // The common case needs no triangulation: a fan from the first point fills it, and gives two
    // triangles for four points.
    if (sizes.size() == 1 && isConvex()) {
        for (std::size_t i = 2; i < points.size(); ++i)
            part.triangles.push_back({points[0], points[i - 1], points[i]});
        return part;
    }
    // By a positive rule a contour running left counts 1, and a hole in it, running the other way,
    // brings that back to 0.
    const TriangulatedContours filled =
        FillContours(flat.data(), static_cast<int>(sizes.size()), sizes.data(), FillRule::Positive);
    // Points made where contours cross exist only in the plane's two coordinates. They are put
    // behind the given ones, since the vertices count through both.
    for (std::size_t i = 0; i < filled.newPoints.size(); i += 2)
        points.push_back(QRTMathPointf(plane.GetOrigin() +
                                       QRTMathVector(plane.GetFirstDirection()) * filled.newPoints[i] +
                                       QRTMathVector(plane.GetSecondDirection()) * filled.newPoints[i + 1]));
    for (std::size_t i = 0; i + 2 < filled.vertices.size(); i += 3) {
        const auto get = [&](std::size_t corner) {
            // Vertices are numbered from 1.
            return points[static_cast<std::size_t>(filled.vertices[i + corner] - 1)];
        };
        part.triangles.push_back({get(0), get(1), get(2)});
    }
    return part;
}

/// Of a curved cut each plane has a face in a strip alone. What lies beside it would be filled, and then parted by all other planes.
void SectionFaceFinder::KeepNear(const Window& window)
{
    // The cut stays clear of the window, which is only as exact as the hair, and so leaves the
    // true edges of the face to Split.
    const double margin = 100 * _hair;
    for (std::size_t i = 0; i < window.size(); ++i) {
        const QRTMathPoint &from = window[i], &to = window[i + 1 < window.size() ? i + 1 : 0];
        QRTMathVector inwards = _cut.outwards ^ (to - from);
        // Such a short edge gives no dependable direction.
        if (inwards.Length() <= _hair)
            continue;
        inwards.Normalize();
        const auto isOutside = [&](const QRTMathPoint& corner) { return inwards * (corner - from) < -_hair; };
        // `outwards` turns with the side looked at, so the window may run either way round. If a
        // corner lies outside, the direction was the wrong one.
        if (std::ranges::any_of(window, isOutside))
            inwards = -inwards;
        const auto measure = [&](const QRTMathPointf& point) {
            // The points of the cut are relative to its origin, the window isn't.
            return inwards * (_cut.origin + QRTMathVector(QRTMathPoint(point) - QRTMathPoint()) - from) + margin;
        };
        Polylines kept;
        _cut.contours.closed.ForEach([&](std::span<const QRTMathPointf> contour) {
            const std::size_t first = kept.points.size();
            for (std::size_t k = 0; k < contour.size(); ++k) {
                const QRTMathPointf &point = contour[k], &next = contour[k + 1 < contour.size() ? k + 1 : 0];
                const double height = measure(point), ofNext = measure(next);
                if (height >= 0)
                    kept.points.push_back(point);
                if (height * ofNext < 0)
                    kept.points.push_back(Cut(point, next, height, ofNext));
            }
            // Fewer than three points enclose nothing; what this contour left is taken back.
            if (kept.points.size() < first + 3)
                kept.points.resize(first);
            else
                kept.ends.push_back(static_cast<std::uint32_t>(kept.points.size()));
        });
        // The next edge of the window goes on with what this one kept.
        _cut.contours.closed = std::move(kept);
    }
}

/// As far as the other planes leave the part.
void SectionFaceFinder::AddFaces(Part all, std::vector<SectionFace>& faces) const
{
    constexpr std::int32_t Kept = QRTSectionTree::Kept;
    // A corner shows where this face ends: on one side it isn't one. The sides of a round cut have none between them
    constexpr double Smooth = 0.98;
    const auto isKnown = [](const Sides& s) { return s.above < 0 && s.below < 0; };
    // Where both sides end this is the final answer, the same that the last step below gives.
    const auto hasFace = [&](const Sides& s) { return s.above != s.below && (s.above != Kept) == _looksUp; };
    const auto divide = [&](const Node& node, const Sides& up, const Sides& down, const Part& part, Part& above,
                            Part& below) {
        std::vector<SectionFace::Side> seam;
        Split(node, part, above, below, seam);
        // No corner is drawn if the planes differ by less than about 11.5 degrees, if the node
        // leads to the same on both sides, or if both parts are settled and either both have a
        // face or neither has. Otherwise it is drawn for now, and DropSeams takes it away if the
        // face goes on.
        if (std::abs(GetTurn(node, _tree->nodes[static_cast<std::size_t>(_node)])) >= Smooth ||
            node.above == node.below || (isKnown(up) && isKnown(down) && hasFace(up) == hasFace(down)))
            return;
        // Split lays the seam with the part above on its left, so the part below gets it reversed
        // and has its face on the left, too.
        for (const auto& [from, to, kind] : seam) {
            above.border.push_back({from, to, kind});
            below.border.push_back({to, from, kind});
        }
    };
    GoDown({}, std::move(all), divide, [&](const Sides& sides, Part part) {
        // The cut was made for one direction. Parts that face the other way come with the cut for
        // that.
        if ((sides.above != Kept) != _looksUp)
            return;
        SectionFace& face = faces.emplace_back(SectionFace{_node, _looksUp, _cut.origin, {}, std::move(part.border)});
        // Three corners in a row make a triangle.
        for (const auto& triangle : part.triangles)
            face.corners.insert(face.corners.end(), triangle.begin(), triangle.end());
    });
}

// Parts triangles and border by the node's plane. Both use the same heights and Cut, so that their
// points agree.
void SectionFaceFinder::Split(const Node& node, const Part& part, Part& above, Part& below,
                              std::vector<SectionFace::Side>& seam) const
{
    const Node& own = _tree->nodes[static_cast<std::size_t>(_node)];
    // Moving along the face changes the height by the sine of the angle between the planes, so the
    // hair shrinks with it: a turn of 0.6 leaves 0.8 of it. The maximum keeps rounding from giving
    // a root of a negative number.
    const double turn = GetTurn(node, own), hair = _hair * std::sqrt(std::max(1 - turn * turn, 0.)); // along the face
    const auto measure = [&](const QRTMathPointf& point) { // as if it lay exactly in its plane
        const QRTMathPoint place = _cut.origin + QRTMathVector(QRTMathPoint(point) - QRTMathPoint());
        // A point rounded off its own plane by 0.001 would, at a turn of 0.6, be wrong here by
        // 0.0006; this is taken off again.
        const double height = Measure(node, place) - turn * Measure(own, place);
        // Exactly 0, so that the comparisons below need no tolerance.
        return std::abs(height) <= hair ? 0 : height;
    };
    const QRTMathVector upwards(node.plane[0], node.plane[1], node.plane[2]);
    const auto isAbove = [&](const SectionFace::Side& side) { // the face, which lies on the left of it
        return upwards * (_cut.outwards ^ QRTMathVector(side.to - side.from)) > 0;
    };
    for (const auto& triangle : part.triangles) {
        const double heights[] = {measure(triangle[0]), measure(triangle[1]), measure(triangle[2])};
        const auto [least, most] = std::ranges::minmax(heights);
        // Touching the plane with a corner or an edge isn't crossing it.
        if (least >= 0 || most <= 0) {
            (least >= 0 ? above : below).triangles.push_back(triangle);
            continue;
        }
        // Heights of 2, -1 and -1 give three points above and four below, hence one triangle and
        // two. The points keep their order, so the triangles keep their direction.
        std::vector<QRTMathPointf> up, down, met;
        for (int i = 0; i < 3; ++i) {
            const int k = (i + 1) % 3;
            if (heights[i] >= 0)
                up.push_back(triangle[i]);
            if (heights[i] <= 0)
                down.push_back(triangle[i]);
            if (heights[i] == 0)
                met.push_back(triangle[i]);
            if ((heights[i] > 0 && heights[k] < 0) || (heights[i] < 0 && heights[k] > 0))
                for (std::vector<QRTMathPointf>* const points : {&up, &down, &met})
                    points->push_back(Cut(triangle[i], triangle[k], heights[i], heights[k]));
        }
        for (std::size_t i = 2; i < up.size(); ++i)
            above.triangles.push_back({up[0], up[i - 1], up[i]});
        for (std::size_t i = 2; i < down.size(); ++i)
            below.triangles.push_back({down[0], down[i - 1], down[i]});
        // A crossed triangle meets the plane in two cut edges, or in one and the opposite corner.
        if (met.size() == 2) {
            SectionFace::Side side{met[0], met[1], Kind::Corner};
            if (!isAbove(side))
                std::swap(side.from, side.to);
            seam.push_back(side);
        }
    }
    for (const SectionFace::Side& side : part.border) {
        const double from = measure(side.from), to = measure(side.to);
        // A side that lies in the node's plane has no height to decide by. It goes to the part
        // whose face it bounds.
        if ((from >= 0 && to >= 0) || (from <= 0 && to <= 0)) {
            ((from == 0 && to == 0 ? isAbove(side) : from + to > 0) ? above : below).border.push_back(side);
            continue;
        }
        // Both halves keep direction and kind, so the face stays on their left and a wall stays a
        // wall.
        const QRTMathPointf point = Cut(side.from, side.to, from, to);
        (from > 0 ? above : below).border.push_back({side.from, point, side.kind});
        (from > 0 ? below : above).border.push_back({point, side.to, side.kind});
    }
}

/// Where the tree parts a face that goes on there is no corner.
void SectionFaceFinder::DropSeams(std::vector<SectionFace>& faces, std::size_t first)
{
    for (std::size_t i = first; i < faces.size(); ++i)
        for (std::size_t k = i + 1; k < faces.size(); ++k)
            std::erase_if(faces[i].border, [&](const SectionFace::Side& side) {
                // The two parts got the seam as the same points in reverse, so exact equality
                // finds it. A corner without a counterpart is a true end of the face and stays.
                const auto isSame = [&](const SectionFace::Side& other) {
                    return other.kind == Kind::Corner && side.from == other.to && side.to == other.from;
                };
                // Removing from the other face while this one is being searched is possible
                // because `k` is always greater than `i`: they are two lists.
                return side.kind == Kind::Corner && std::erase_if(faces[k].border, isSame) > 0;
            });
}

} // namespace QRTInternal
