/*
 * Cuts a shape along a tree of planes and closes the solids that this opens. Cut moves the tree
 * into the frame of the shape, and ShapeCut does the work in its constructor: it makes a plane for
 * each node, finds the faces that close the solids, and then sends triangles and lines down the
 * tree, which divides them where they cross a plane. The order matters, as walls in the plane of a
 * cut face give way to it. Make then puts pieces, faces and lines into a new shape. Cut calls it
 * only if something was lost; else it hands back the old shape.
 */
#include "Cut.h"

#include "clipping/ContourMaker.h"
#include "shared/SectionFaces.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <set>
#include <span>

namespace HiddenLines {
namespace {

using QRTInternal::SectionFace;
using QRTInternal::SolidPlane;

/// Of each triangle. The solids of one part may overlap, as a rib and its plate do, so each is closed by itself, together with
/// its cavities. Where a part has gaps nobody knows which faces hang together: there it is one, but for the faces that belong to
/// none, as a roof of sheets over a house.
std::vector<std::uint32_t> FindSolids(const Shape& shape)
{
    std::vector<std::uint32_t> solids(shape.triangles.size());
    if (!shape.isClosed) {
        std::ranges::transform(shape.facets, solids.begin(), [](const auto& facet) { return facet.isSkin ? None : 0; });
        return solids;
    }
    std::vector<std::uint32_t> next(shape.points.size()); // towards the one that names the shell of a point
    std::iota(next.begin(), next.end(), 0);
    // Halves the way to the root while it walks there, so later calls are short.
    const auto find = [&](std::uint32_t point) {
        while (next[point] != point)
            point = next[point] = next[next[point]];
        return point;
    };
    // Triangles that share a point end up in one shell: (0, 1, 2) and (2, 3, 4) get the same root.
    for (const auto& [a, b, c] : shape.triangles) {
        next[find(a)] = find(b);
        next[find(b)] = find(c);
    }
    struct Shell
    {
        Box box;
        // Six times the signed volume. Only its sign is asked for.
        double volume = 0;
    };
    std::map<std::uint32_t, Shell> shells;
    for (std::size_t t = 0; t < solids.size(); ++t) {
        solids[t] = find(shape.triangles[t][0]);
        Shell& shell = shells[solids[t]];
        QRTMathVector corners[3];
        for (int i = 0; i < 3; ++i) {
            const QRTMathVectorf& point = shape.points[shape.triangles[t][i]];
            shell.box.Add(point);
            // Counted from a point of the shape: far from the origin the products would lose the
            // digits that decide the sign.
            corners[i] = QRTMathVector(point) - QRTMathVector(shape.points.front());
        }
        shell.volume += corners[0] * (corners[1] ^ corners[2]);
    }
    // Walls of a cavity turn the other way than those of a solid: their sum is below 0, or not
    // below 0 if the shape is inside out.
    const auto isCavity = [&](const Shell& shell) { return (shell.volume < 0) != shape.isInsideOut; };
    for (const auto& [cavity, inner] : shells) {
        if (!isCavity(inner))
            continue;
        // Boxes alone decide. A cavity whose box lies in those of two solids joins both into one.
        for (const auto& [solid, outer] : shells)
            if (!isCavity(outer) && outer.box.Contains(inner.box))
                next[find(cavity)] = find(solid);
    }
    // Asked again, since joining the cavities has changed roots.
    std::ranges::transform(solids, solids.begin(), find);
    return solids;
}

/// Its faces, which close solids, are those that pictures show. Here the walls and lines of the shape are cut.
class ShapeCut
{
public:
    /// The same tree in the scene, and in the frame of the shape, where all was rounded so far.
    ShapeCut(const Shape& shape, const QRTSectionTree& inScene, const QRTSectionTree& tree, double rounding,
             bool isSolid)
        : _shape(shape),
          _inScene(inScene),
          _tree(tree),
          _rounding(rounding),
          _middle(QRTMathPoint() + (QRTMathVector(shape.box.low) + QRTMathVector(shape.box.high)) / 2),
          _radius(QRTMathVector(shape.box.high - shape.box.low).Length() / 2)
    {
        // In the order of the nodes, so one number finds both a node and its plane.
        for (const auto& [plane, above, below] : tree.nodes)
            _planes.emplace_back(HalfSpace{{-plane[0], -plane[1], -plane[2]}, -plane[3]}, _middle, _radius, rounding);
        // A shape with gaps is closed only if the caller calls it solid; else it stays open where
        // it is cut.
        if (shape.isClosed || isSolid)
            CloseSolids();
        CutTriangles();
        CutLines();
    }

    bool LeavesAll() const { return _isWhole; }

    Shape Make(std::vector<CutContours>* contours) const
    {
        ShapeBuilder builder(_shape.curves);
        std::vector<KnownTriangle> known;
        for (const Piece& piece : _pieces)
            AddPiece(piece, builder, known);
        const std::uint32_t border = builder.AddCurve(_shape.curves[Curve::FreeSides].look, true);
        const bool isGlass = IsMostlyGlass();
        for (const SectionFace& face : _faces)
            AddFace(face, isGlass, border, builder, contours);
        for (const auto& [from, to, curve] : _lines) // those that run along a border are that
            builder.AddSegment(builder.AddPoint(from), builder.AddPoint(to), curve);
        if (_shape.hasPicture)
            builder.ShowPicture(_shape.hasClearPixels);
        Shape rest = builder.Finish();
        // After Finish, as the sags are written into the finished triangles.
        KeepSags(known, rest);
        return rest;
    }

private:
    using HalfSpace = QRTInternal::HalfSpace;
    using Points = std::array<QRTMathVectorf, 3>; // of a triangle, or of a line, which has two
    /// Which shares each of these has in a point between them: it lies over a plane as they do.
    using Shares = std::array<double, 3>;
    using Polygon = std::vector<Shares>; // convex, or the two ends of a line
    // What the tree leaves of one triangle. It is convex and turned as the triangle was, since
    // Divide keeps the order of the corners.
    struct Piece
    {
        std::uint32_t triangle; // of the shape
        std::vector<QRTMathVectorf> corners;
    };
    struct Line
    {
        QRTMathVectorf from, to;
        std::uint32_t curve;
    };
    struct Sides // of a plane, to which something in it belongs
    {
        bool above, below;
    };

    // Each solid is closed from its own triangles alone. Those without a solid are left out here,
    // but CutTriangles cuts them like the others.
    void CloseSolids()
    {
        const std::vector<std::uint32_t> solids = FindSolids(_shape);
        std::map<std::uint32_t, std::vector<Shape::Triangle>> walls;
        for (std::size_t t = 0; t < solids.size(); ++t)
            if (solids[t] != None)
                walls[solids[t]].push_back(_shape.triangles[t]);
        QRTInternal::SolidTurn turn;
        turn.ignoresNormals = true;
        turn.isInwards = _shape.isInsideOut;
        QRTInternal::SectionFaceFinder finder;
        for (const auto& [solid, triangles] : walls)
            finder.Find({_middle, _radius, turn,
                         [&](QRTInternal::SolidCutter& cutter) { cutter.Add(_shape.points, triangles); }, _rounding},
                        _tree, _faces);
    }

    void CutTriangles()
    {
        std::vector<Polygon> pieces;
        for (std::uint32_t t = 0; t < _shape.triangles.size(); ++t) {
            const auto [a, b, c] = _shape.triangles[t];
            const Points points{_shape.points[a], _shape.points[b], _shape.points[c]};
            pieces.clear();
            // With && Keep would no longer be called once something was lost, and the pieces of
            // all later triangles would be missing.
            _isWhole &=
                Keep(0, points, {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, pieces, [&](const SolidPlane& plane) -> Sides {
                    // If the normal and the upper side are both (0, 0, 1) the solid is below, so
                    // the wall stays where the tree keeps what is below the plane. Inside out it
                    // is the reverse.
                    const bool isBelow = (_shape.normals[t] * plane.up > 0) != _shape.isInsideOut;
                    return {!isBelow, isBelow}; // the solid lies behind its wall
                });
            for (const Polygon& piece : pieces) {
                std::vector<QRTMathVectorf>& corners = _pieces.emplace_back(Piece{t, {}}).corners;
                for (const Shares& corner : piece)
                    corners.push_back(GetPlace(points, corner));
            }
        }
    }

    /// Only those that are always drawn.
    void CutLines()
    {
        std::vector<Polygon> pieces;
        for (const Shape::Side& side : _shape.sides) {
            if (side.curve <= Curve::FreeSides)
                continue;
            // There is no third point. Both ends have a third share of 0, and so has what Divide
            // puts between them, so it counts for nothing.
            const Points points{_shape.points[side.from], _shape.points[side.to]};
            pieces.clear();
            _isWhole &= Keep(0, points, {{1, 0, 0}, {0, 1, 0}}, pieces,
                             [&](const SolidPlane& plane) { return FindSides(side, plane); });
            for (const Polygon& piece : pieces)
                _lines.push_back({GetPlace(points, piece[0]), GetPlace(points, piece[1]), side.curve});
        }
    }

    // The shares add up to 1: {0.25, 0.75, 0} lies on the first side, three quarters of the way to
    // the second point.
    static QRTMathVectorf GetPlace(const Points& points, const Shares& shares)
    {
        QRTMathVector place;
        for (int i = 0; i < 3; ++i)
            place += QRTMathVector(points[i]) * shares[i];
        return QRTMathVectorf(place);
    }

    /// A line lies where the triangles beside it do.
    Sides FindSides(const Shape::Side& side, const SolidPlane& plane) const
    {
        // An apex above the plane and one below it give both sides. So does a line whose triangles
        // lie in the plane, or that has none.
        Sides sides{};
        for (const std::uint32_t triangle : side.triangles) {
            const double height = triangle == None ? 0 : Measure(plane, _shape.points[_shape.GetApex(triangle, side)]);
            sides.above |= height > 0;
            sides.below |= height < 0;
        }
        return sides.above || sides.below ? sides : Sides{true, true};
    }

    static double Measure(const SolidPlane& plane, const QRTMathVectorf& point) ///< 0: it lies in the plane
    {
        // What lies within a hair of the plane counts as in it, or walls along a cut would be
        // split into slivers.
        const float height = plane.GetHeight(point.Data());
        return std::abs(height) <= plane.hair ? 0 : height;
    }

    /// Adds what is kept of a part below a node. True: that is all. findSides(plane) tells where something belongs that lies in the plane.
    template <class FindSides>
    bool Keep(std::int32_t node, const Points& points, const Polygon& part, std::vector<Polygon>& pieces,
              const FindSides& findSides) const
    {
        // A number below 0 is no node, but the end of the way: what gets there is kept or dropped.
        if (node < 0) {
            if (node == QRTSectionTree::Kept)
                pieces.push_back(part);
            return node == QRTSectionTree::Kept;
        }
        const auto& [equation, above, below] = _tree.nodes[static_cast<std::size_t>(node)];
        const SolidPlane& plane = _planes[static_cast<std::size_t>(node)];
        // Taken at the corners of the whole triangle and shared out from there, so rounded places
        // of earlier cuts don't add up.
        const double ofPoints[] = {Measure(plane, points[0]), Measure(plane, points[1]), Measure(plane, points[2])};
        std::vector<double> heights;
        for (const Shares& corner : part) {
            // A corner that Divide put into a plane may miss 0 by the rounding of its shares. At a
            // radius of 1000 up to 1e-9 counts as 0.
            constexpr double Rounding = 1e-12;
            const double height = corner[0] * ofPoints[0] + corner[1] * ofPoints[1] + corner[2] * ofPoints[2];
            heights.push_back(std::abs(height) <= Rounding * _radius ? 0 : height);
        }
        const auto [lowest, highest] = std::ranges::minmax(heights);
        if (lowest < 0 && highest > 0) {
            const auto [up, down] = Divide(part, heights);
            // Where both halves are kept whole their pieces are taken back and the undivided part
            // stands for them, so a plane that removes nothing there leaves no seam.
            const std::size_t first = pieces.size();
            const bool isUpWhole = Keep(above, points, up, pieces, findSides);
            // Keep comes first in the condition: the lower half has to be followed even if the
            // upper one has lost something.
            if (!Keep(below, points, down, pieces, findSides) || !isUpWhole)
                return false;
            pieces.resize(first);
            pieces.push_back(part);
            return true;
        }
        // Corners in the plane go along with the rest: heights of 0, 0 and 2 send all of it up.
        if (lowest < 0 || highest > 0)
            return Keep(highest > 0 ? above : below, points, part, pieces, findSides);
        // All of it lies in the plane. Without a side nothing is added and the result is false, so
        // a wall under a cut face goes and the shape counts as changed.
        const Sides sides = IsCovered(points, part) ? Sides() : findSides(plane);
        const std::size_t before = pieces.size();
        const bool isKept = sides.above && Keep(above, points, part, pieces, findSides);
        // Below is tried only if above left no piece, or the part could be there twice.
        return isKept || (sides.below && pieces.size() == before && Keep(below, points, part, pieces, findSides));
    }

    static std::array<Polygon, 2> Divide(const Polygon& part, const std::vector<double>& heights)
    {
        std::array<Polygon, 2> parts; // above, and below
        auto& [up, down] = parts;
        for (std::size_t i = 0; i < part.size(); ++i) {
            const std::size_t next = i + 1 < part.size() ? i + 1 : 0;
            const double from = heights[i], to = heights[next];
            if (from >= 0)
                up.push_back(part[i]);
            if (from <= 0)
                down.push_back(part[i]);
            // A product of 0 means that an end lies in the plane. It went to both halves already,
            // so no new corner is needed.
            if (from * to >= 0 || (i > 0 && part.size() == 2)) // a line has no way back
                continue;
            Shares& met = up.emplace_back();
            // Heights of 3 and -1 meet the plane at 3 / (3 + 1), three quarters of the way.
            for (int k = 0; k < 3; ++k)
                met[k] = part[i][k] + (part[next][k] - part[i][k]) * (from / (from - to));
            down.push_back(met);
        }
        return parts;
    }

    /// Whether a cut face lies there. It takes the place of walls in its plane.
    bool IsCovered(const Points& points, const Polygon& part) const
    {
        // The average of the corners lies inside a convex part, and speaks for all of it.
        Shares shares{};
        for (const Shares& corner : part)
            for (int i = 0; i < 3; ++i)
                shares[i] += corner[i] / static_cast<double>(part.size());
        const QRTMathVectorf middle = GetPlace(points, shares);
        return std::ranges::any_of(_faces, [&](const SectionFace& face) {
            const SolidPlane& plane = _planes[static_cast<std::size_t>(face.node)];
            // Corners of a face count from its origin, so the point is moved there, too.
            const QRTMathPointf place(QRTMathPoint(QRTMathPointf(middle.Data())) - (face.origin - QRTMathPoint()));
            // A face in another plane covers nothing here, even if the point lies over one of its
            // triangles.
            if (Measure(plane, middle) != 0)
                return false;
            for (std::size_t i = 0; i < face.corners.size(); i += 3) {
                const auto getSide = [&](std::size_t from, std::size_t to) {
                    const QRTMathPointf &a = face.corners[i + from], &b = face.corners[i + to];
                    return ((b - a) ^ (place - a)) * plane.up;
                };
                const auto [least, most] = std::minmax({getSide(0, 1), getSide(1, 2), getSide(2, 0)});
                // Triangles may turn either way, so the point is inside if no two sides disagree.
                // On an edge, at 0, it counts as inside.
                if (least >= 0 || most <= 0)
                    return true;
            }
            return false;
        });
    }

    using KnownTriangle = std::pair<Shape::Triangle, Shape::Sag>;

    /// A piece of a facet is smaller, but its surface lies as far from it.
    static void KeepSags(std::vector<KnownTriangle>& known, Shape& rest)
    {
        std::ranges::sort(known, {}, &KnownTriangle::first);
        // Found anew, since the triangle with the largest one may be gone.
        rest.largestSag = 0;
        for (std::size_t t = 0; t < rest.triangles.size(); ++t) {
            // Looked up by corner numbers, so it doesn't matter where the finished shape has put a
            // triangle. One that isn't found keeps the sag it has.
            const auto own = std::ranges::lower_bound(known, rest.triangles[t], {}, &KnownTriangle::first);
            if (own != known.end() && own->first == rest.triangles[t])
                rest.sags[t] = own->second;
            rest.largestSag = std::max(rest.largestSag, rest.sags[t].GetLargest());
        }
    }

    void AddPiece(const Piece& piece, ShapeBuilder& builder, std::vector<KnownTriangle>& known) const
    {
        const std::uint32_t source = piece.triangle;
        builder.BeginFace(source >= _shape.firstGlass);
        std::vector<std::uint32_t> numbers;
        for (const QRTMathVectorf& corner : piece.corners)
            numbers.push_back(builder.AddPoint(corner));
        // A fan from the first corner, which a convex piece allows: five corners give (0, 1, 2),
        // (0, 2, 3) and (0, 3, 4).
        for (std::size_t i = 2; i < numbers.size(); ++i) {
            builder.AddTriangle(numbers[0], numbers[i - 1], numbers[i]);
            known.emplace_back(Shape::Triangle{numbers[0], numbers[i - 1], numbers[i]}, _shape.sags[source]);
        }
    }

    void AddFace(const SectionFace& face, bool isGlass, std::uint32_t border, ShapeBuilder& builder,
                 std::vector<CutContours>* contours) const
    {
        // Adding the origin of the face leads back into the frame of the shape, where the pieces
        // are.
        const auto getNumber = [&](const QRTMathPointf& point) {
            return builder.AddPoint(
                QRTMathVectorf(QRTMathVector(face.origin + (QRTMathPoint(point) - QRTMathPoint()) - QRTMathPoint())));
        };
        const QRTMathVectorf& up = _planes[static_cast<std::size_t>(face.node)].up;
        builder.BeginFace(isGlass);
        std::set<std::array<std::uint32_t, 2>> open; // sides of one triangle alone
        for (std::size_t i = 0; i < face.corners.size(); i += 3) {
            const QRTMathPointf &a = face.corners[i], &b = face.corners[i + 1], &c = face.corners[i + 2];
            Shape::Triangle triangle{getNumber(a), getNumber(b), getNumber(c)};
            const bool looksUp = ((b - a) ^ (c - a)) * up > 0;
            // Triangles turn as the face looks, or the other way if the shape is inside out, so
            // that they agree with its walls.
            if ((looksUp == face.looksUp) == _shape.isInsideOut)
                std::swap(triangle[1], triangle[2]);
            builder.AddTriangle(triangle[0], triangle[1], triangle[2]);
            // Neighbours run along their common side in opposite ways, so it drops out. Of (0, 1,
            // 2) and (0, 2, 3) the first enters 2 to 0, the second erases it with 0 to 2, and the
            // four outer sides are left.
            for (int k = 0; k < 3; ++k)
                if (const std::uint32_t from = triangle[k], to = triangle[(k + 1) % 3]; open.erase({to, from}) == 0)
                    open.insert({from, to});
        }
        for (const auto& [from, to, kind] : face.border)
            if (kind != SectionFace::Side::Wall) // its edges are there
                builder.AddSegment(getNumber(from), getNumber(to), border, kind == SectionFace::Side::Corner);
        if (contours && !open.empty())
            AddContours(face, open, builder, *contours);
    }

    void AddContours(const SectionFace& face, const std::set<std::array<std::uint32_t, 2>>& sides,
                     const ShapeBuilder& builder, std::vector<CutContours>& contours) const
    {
        QRTInternal::ContourMaker maker;
        // The set is sorted by numbers, not along the outline: the maker has to link the sides.
        for (const auto& [from, to] : sides)
            maker.Add(QRTMathPointf(builder.GetPoint(from).Data()), QRTMathPointf(builder.GetPoint(to).Data()));
        QRTInternal::Contours found;
        maker.Make(found);
        // The same node in the scene, where CutContours has its plane. The points stay in the
        // frame of the shape.
        const double* const plane = _inScene.nodes[static_cast<std::size_t>(face.node)].plane;
        const QRTMathVector up(plane[0], plane[1], plane[2]);
        // With a normal of length 1 this point lies in the plane: {0, 0, 1, -5} gives (0, 0, 5). A
        // face that looks up has the solid below it, so its normal is turned down.
        CutContours& all =
            contours.emplace_back(CutContours{{QRTMathPoint() - up * plane[3], face.looksUp ? -up : up}, {}, {}});
        found.closed.ForEach([&](std::span<const QRTMathPointf> contour) {
            for (const QRTMathPointf& point : contour)
                all.points.emplace_back(point.Data());
            // Contours follow each other in the points: with sizes 4 and 3 the second one begins
            // at point 4.
            all.sizes.push_back(static_cast<std::int32_t>(contour.size()));
        });
    }

    /// By its surface: a block of glass may have opaque bores.
    bool IsMostlyGlass() const
    {
        // Sums twice the areas, which doesn't change the sign. Where glass and the rest are equal
        // the cut face is opaque.
        double balance = 0;
        for (std::uint32_t t = 0; t < _shape.triangles.size(); ++t) {
            const auto [a, b, c] = _shape.triangles[t];
            const QRTMathVectorf& origin = _shape.points[a];
            const double size = ((_shape.points[b] - origin) ^ (_shape.points[c] - origin)).Length();
            if (_shape.isClosed || !_shape.facets[t].isSkin)
                balance += t >= _shape.firstGlass ? size : -size;
        }
        return balance > 0;
    }

    // Only referred to, like the trees: they must outlive this object.
    const Shape& _shape;
    const QRTSectionTree &_inScene, &_tree;
    const double _rounding;
    const QRTMathPoint _middle;
    const double _radius;
    std::vector<SolidPlane> _planes; // of the nodes; their upper side is above
    std::vector<SectionFace> _faces;
    std::vector<Piece> _pieces;
    std::vector<Line> _lines;
    bool _isWhole = true;
};

} // namespace

std::shared_ptr<const Shape> Cut(const std::shared_ptr<const Shape>& shape, const QRT4x4Matrix& position,
                                 const QRTSectionTree& cut, bool isSolid, std::vector<CutContours>* contours)
{
    // ShapeCut starts at node 0, so there has to be one.
    if (cut.nodes.empty())
        return shape;
    constexpr double Digits = 2.5e-7; // of where it stands
    QRTSectionTree tree;
    cut.MoveTo(position, tree);
    QRTMathVectorf x, y, z;
    QRTMathPointf origin;
    position.GetComponents(x, y, z, origin);
    const float scale = std::max({x.Length(), y.Length(), z.Length()});
    // How far places in the scene are rounded, in units of the shape: 0.0025 at a distance of
    // 10000, and half of that at a scale of 2. The test keeps a scale of 0 from dividing.
    const double rounding = scale > 0 ? Digits * (origin - QRTMathPointf()).Length() / scale : 0;
    const ShapeCut rest(*shape, cut, tree, rounding, isSolid);
    // The same pointer comes back if nothing was lost, and then no contours are added.
    return rest.LeavesAll() ? shape : std::make_shared<const Shape>(rest.Make(contours));
}

} // namespace HiddenLines
