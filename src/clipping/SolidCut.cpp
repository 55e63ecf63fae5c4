/*
 * Cuts the triangles of a solid with a plane and joins the lines where they meet it into contours.
 * Begin sets the plane and its tolerances and empties the stores, so it comes before any Add. The
 * Add methods gather triangles that reach the plane as facets, and some that lie in it as walls.
 * Finish then turns the facets into contours, and checks these against the walls. Places are held
 * relative to the origin of the plane, and heights grow against the outward direction.
 * SolidCut::Holds can afterwards tell whether a point lies within the contours.
 */
#include "clipping/SolidCut.h"

#include "foundation/QRTLeafContent.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/SolidWalls.h"
#include "primitives3d/WallNormals.h"
#include "primitives3d/compact/FaceBoxes.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "system/As.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace QRTInternal {

/// By how often the contours run round it.
bool SolidCut::Holds(const QRTMathPoint& inPlane) const
{
    if (isTouched)
        return false;
    const QRTMathVectorf point(inPlane - origin),
        size(std::abs(static_cast<float>(outwards.x)), std::abs(static_cast<float>(outwards.y)),
             std::abs(static_cast<float>(outwards.z)));
    // Leaving out the longest component of the normal keeps the contours from collapsing into a
    // line. The other two axes follow in cyclic order, so just the sign of the component left out
    // can reverse the turns. For outwards (0, 0, -1) the axis is 2, u is 0, v is 1, and the sum is
    // negated at the end.
    const int axis = size.x >= std::max(size.y, size.z) ? 0 : size.y >= size.z ? 1 : 2; // along which one looks
    const int u = (axis + 1) % 3, v = (axis + 2) % 3;
    int turns = 0;
    contours.closed.ForEach([&](std::span<const QRTMathPointf> contour) {
        for (std::size_t i = 0; i < contour.size(); ++i) {
            const QRTMathPointf &a = contour[i], &b = contour[i + 1 < contour.size() ? i + 1 : 0];
            // A corner level with the point counts as not over it, so two sides that meet there
            // aren't both counted as crossings.
            const bool isOver = a[v] > point[v];
            if (isOver == (b[v] > point[v]))
                continue;
            const double side =
                (double{b[u]} - a[u]) * (double{point[v]} - a[v]) - (double{b[v]} - a[v]) * (double{point[u]} - a[u]);
            // Only sides that pass at greater u than the point count. In the square (0,0), (1,0),
            // (1,1), (0,1) with the point (0.5, 0.5), the side at u = 1 rises with side 0.5 and
            // adds a turn. The one at u = 0 falls, also with 0.5, and adds none.
            if (!isOver && side > 0)
                ++turns;
            else if (isOver && side < 0)
                --turns;
        }
    });
    return (outwards[axis] > 0 ? turns : -turns) > 0;
}

/// Places are rounded by where they stand in their frame, and heights by the size of the solid.
SolidPlane::SolidPlane(const HalfSpace& kept, const QRTMathPoint& middle, double radius, double rounding)
    : origin(middle)
{
    constexpr double Rounding = 1e-6, Digits = 1.2e-7;
    const double size = kept.outwards.Length();
    // Without a direction all of this becomes 0, instead of a division by zero.
    const QRTMathVector outwards = size > 0 ? kept.outwards / size : QRTMathVector();
    up = QRTMathVectorf(-outwards);
    // Taken from the origin as it is stored, not from middle, so that the offset fits the places
    // measured from it.
    const double place = outwards * QRTMathVector(QRTMathPoint(origin)), distance = size > 0 ? kept.offset / size : 0;
    offset = static_cast<float>(-(place + distance));
    // Heights up to this far from 0 count as in the plane. For radius 100, no extra rounding and a
    // plane through both the middle and the origin of the frame, it is 0.0001. With the same solid
    // 10000 away along the normal, place and distance are 10000 and -10000, which adds 0.0024.
    hair = static_cast<float>(Rounding * (std::abs(place + distance) + radius) +
                              Digits * (std::abs(place) + std::abs(distance)) + rounding);
}

void SolidCutter::Begin(const HalfSpace& kept, const QRTMathPoint& middle, double radius, const SolidTurn& turn,
                        double rounding)
{
    constexpr double Beside = 1e-4;
    const double size = kept.outwards.Length();
    _outwards = size > 0 ? kept.outwards / size : QRTMathVector();
    _plane = SolidPlane(kept, middle, radius, rounding);
    // Finish may lift the plane a little, so triangles that begin just above it have to be
    // gathered too.
    _reach = _plane.hair + static_cast<float>(2 * radius * Beside);
    TakeTurn(turn);
    _lowest = 0;
    _vertices = nullptr;
    _heights.clear();
    _facets.clear();
    _walls.clear();
}

void SolidCutter::TakeTurn(const SolidTurn& turn)
{
    // The normals are asked just where the turn isn't already settled by one of these flags.
    _asksNormals = !turn.ignoresNormals && !turn.turnsAlong && !turn.turnsAgainst;
    // The two flags cancel each other when both are set.
    _isInwards = turn.isInwards != turn.turnsAgainst;
}

/// All at once, as soon as the faces have as many corners: most triangles pass by the plane, and share their vertices.
void SolidCutter::MeasureVertices(const float* vertices, unsigned floatCount, unsigned cornerCount)
{
    // Arrays are known by their address, so they must stay in place and unchanged while solids are
    // added.
    if (std::exchange(_vertices, vertices) != vertices) {
        _cornersOfVertices = 0;
        _heights.clear();
    }
    _cornersOfVertices += cornerCount;
    // With 100 vertices, a first face of 60 corners is measured corner by corner. A second one of
    // 50 brings the sum to 110, and all heights are then worked out once.
    if (!_heights.empty() || FloatsOfVertex * _cornersOfVertices < floatCount)
        return;
    _heights.resize(floatCount / FloatsOfVertex);
    for (std::size_t i = 0; i < _heights.size(); ++i)
        _heights[i] = _plane.GetHeight(vertices + FloatsOfVertex * i);
}

template <class ForEachTriangle>
void SolidCutter::AddTriangles(ForEachTriangle forEachTriangle, const float* vertices, unsigned floatCount,
                               const WallNormals& normals)
{
    const auto getPlace = [&](unsigned i) {
        return QRTMathPointf(vertices[i] - _plane.origin.x, vertices[i + 1] - _plane.origin.y,
                             vertices[i + 2] - _plane.origin.z);
    };
    // The stored heights belong to one array. For another one, or before they are measured, each
    // height is worked out when needed.
    const float* const heights = vertices == _vertices && !_heights.empty() ? _heights.data() : nullptr;
    const auto getHeight = [&](unsigned i) {
        return heights ? heights[i / FloatsOfVertex] : _plane.GetHeight(vertices + i);
    };
    forEachTriangle([&](unsigned i, unsigned j, unsigned k, int) {
        if (std::max({i, j, k}) >= floatCount)
            return false;
        const float a = getHeight(i), b = getHeight(j), c = getHeight(k);
        const float lowest = std::min({a, b, c});
        const bool isInPlane = std::max({a, b, c}) <= _plane.hair && lowest >= -_plane.hair;
        // Noted before triangles are dropped, since one far below the plane still tells Finish
        // that the solid goes on there.
        _lowest = std::min(_lowest, lowest);
        // Cut takes a corner as above only beyond the hair, so a triangle without such a corner
        // could give no line.
        if (!isInPlane && !(std::max({a, b, c}) > _plane.hair && lowest <= _reach)) // or some is no number
            return false;
        Facet facet{{getPlace(i), getPlace(j), getPlace(k)}, {a, b, c}};
        bool isTurned = _isInwards;
        if (_asksNormals) {
            const QRTMathVectorf area = (facet.corners[1] - facet.corners[0]) ^ (facet.corners[2] - facet.corners[0]);
            isTurned ^= normals.PointAgainst(QRTMathVector(area), i, j, k);
        }
        if (isTurned) {
            // Swapping two corners reverses the turn. Their heights have to go with them, as Cut
            // pairs both by index.
            std::swap(facet.corners[1], facet.corners[2]);
            std::swap(facet.heights[1], facet.heights[2]);
        }
        const auto& [from, to, last] = facet.corners;
        // Of the triangles in the plane, those that face away from up become walls. EndsAtWall
        // relies on this turn.
        if (!isInPlane)
            _facets.push_back(facet);
        else if (((to - from) ^ (last - from)) * _plane.up < 0)
            _walls.push_back({from, to, last});
        return false;
    });
}

void SolidCutter::Add(std::span<const QRTLeafPiece> pieces)
{
    for (const QRTLeafPiece& piece : pieces) {
        if (!IsWall(piece))
            continue;
        auto& surface = *static_cast<QRT3DFaceGP*>(const_cast<void*>(piece.primitive));
        auto* const face = surface.GetCompactFace();
        if (const QRTVizVertexBuffer* const buffer = surface.GetVertexBuffer(); face && buffer)
            Add(*face, *buffer);
    }
}

/// Boxes pay where most of a face is far away.
void SolidCutter::Add(QRTViz3DFace& face, const QRTVizVertexBuffer& buffer)
{
    constexpr unsigned Large = 1 << 15;
    const float* const vertices = buffer.GetVertices();
    if (!vertices)
        return;
    const unsigned floatCount = FloatsOfVertex * buffer.GetNumberOfVertices();
    const bool isLarge = face.GetNVert() >= Large;
    // Few vertices of a large face are looked at, so measuring all of them would be wasted.
    if (!isLarge)
        MeasureVertices(vertices, floatCount, face.GetNVert());
    AddTriangles(
        [&](auto use) {
            // The slice is given in the coordinates of the buffer, so the offset is moved back
            // from the origin of the plane to that of the frame.
            if (!isLarge)
                ForEachTriangle(face, use);
            else
                ForEachTriangleNear(
                    face, buffer,
                    PlaneSlice{_plane.up, _plane.up * (QRTMathPointf() - _plane.origin) + _plane.offset, _reach}, use);
        },
        vertices, floatCount, WallNormals(face, buffer));
}

void SolidCutter::Add(const QRT3DBoundingGP& shape)
{
    const SurfaceLists lists(const_cast<QRT3DBoundingGP&>(shape)); // reads only
    const auto* const pipe = As<QRT3DCurvedPipeGP>(&shape);
    // Replaces the turn that Begin was given, and holds for what is added later as well.
    TakeTurn(pipe ? pipe->GetTurn() : SolidTurn());
    if (lists.vertices)
        AddTriangles([&](auto use) { GetTriangleLists(lists).ForEach(use); }, lists.vertices,
                     static_cast<unsigned>(lists.vertexFloats),
                     WallNormals(nullptr, lists.normals, static_cast<unsigned>(lists.normalFloats)));
}

/// Which turn as the solid does.
void SolidCutter::Add(std::span<const QRTMathVectorf> points, std::span<const std::array<std::uint32_t, 3>> triangles)
{
    // The points are read as one row of floats, which works only without gaps between them. The
    // indices are scaled to match: point 4 begins at float 12.
    static_assert(sizeof(QRTMathVectorf) == FloatsOfVertex * sizeof(float));
    if (points.empty())
        return;
    const float* const vertices = points.front().Data();
    const auto floatCount = static_cast<unsigned>(FloatsOfVertex * points.size());
    MeasureVertices(vertices, floatCount, static_cast<unsigned>(3 * triangles.size()));
    AddTriangles(
        [&](auto use) {
            for (const auto& [a, b, c] : triangles)
                use(FloatsOfVertex * a, FloatsOfVertex * b, FloatsOfVertex * c, 0);
        },
        vertices, floatCount, WallNormals(nullptr, nullptr, 0));
}

/// Where the plane runs along an edge of a body that has cracks, one side of it may lie above the plane and the other one below:
/// then the contour has a gap as long as the edge. A little beside that it has none.
void SolidCutter::Finish(SolidCut& cut)
{
    constexpr float Beside = 1e-4f; // of what is cut
    cut.origin = QRTMathPoint(_plane.origin);
    cut.outwards = _outwards;
    cut.contours.Clear();
    cut.areWalls.clear();
    // The lowest height starts at 0, so a solid of which nothing was gathered counts as touched
    // too.
    cut.isTouched = _lowest >= -_plane.hair;
    if (cut.isTouched && _walls.empty())
        return;
    const int gaps = Cut(0, cut.contours);
    // Facets were gathered up to _reach, and a corner may lie a hair above the lifted plane and
    // still count as in it. A greater lift would miss triangles and open new gaps.
    const float lift = std::min(Beside * _maker.GetSize(), _reach - _plane.hair);
    // The second cut is taken only if it has fewer gaps. Its points are then moved back down into
    // the real plane.
    if (gaps > 0 && Cut(lift, _other) < gaps) {
        for (std::vector<QRTMathPointf>* const points : {&_other.closed.points, &_other.loose.points})
            for (QRTMathPointf& point : *points)
                point -= _plane.up * lift;
        std::swap(cut.contours, _other);
    }
    cut.contours.DropStraightOn(_plane.up, _plane.hair);
    // There is one answer for each closed contour, in their order, so this must follow the
    // dropping above. Without walls the list stays empty.
    if (!_walls.empty())
        cut.contours.closed.ForEach(
            [&](std::span<const QRTMathPointf> contour) { cut.areWalls.push_back(EndsAtWall(contour)); });
    if (cut.isTouched)
        cut.contours.loose.Clear();
}

/// It goes on inwards from wherever one looks, as a few places tell.
bool SolidCutter::EndsAtWall(std::span<const QRTMathPointf> contour) const
{
    constexpr std::size_t Places = 7;
    constexpr float Inwards = 1e-3f; // of a side
    // The step keeps this to seven places at most: 20 corners give a step of 3 and the places 0, 3
    // and so on to 18, while 4 corners are all tried.
    for (std::size_t i = 0; i < contour.size(); i += contour.size() / Places + 1) {
        const QRTMathPointf &from = contour[i], &to = contour[i + 1 < contour.size() ? i + 1 : 0];
        // The middle of a side, moved off it by a thousandth of its length, so that rounding on
        // the border doesn't decide.
        const QRTMathPointf place = from + (to - from) * 0.5f + ((to - from) ^ _plane.up) * Inwards;
        // Walls turn against up, so a place to the positive side of an edge is outside. One on the
        // edge still counts as held.
        const auto holds = [&](const std::array<QRTMathPointf, 3>& wall) {
            for (int corner = 0; corner < 3; ++corner)
                if (((wall[(corner + 1) % 3] - wall[corner]) ^ (place - wall[corner])) * _plane.up > 0)
                    return false;
            return true;
        };
        if (std::ranges::none_of(_walls, holds))
            return false;
    }
    return true;
}

/// Each triangle gives a way from where its border rises to where it falls back. Where it passes a side is told from the upper end of
/// that, so that neighbours get the same point, to the last bit.
int SolidCutter::Cut(float lift, Contours& contours)
{
    _maker.Clear();
    for (const auto& [corners, heights] : _facets) {
        QRTMathPointf ends[2]; // where it rises, and where it falls
        int count = 0;
        for (int i = 0; i < 3; ++i) {
            const int next = i < 2 ? i + 1 : 0;
            // Lifting the plane is the same as lowering all heights.
            float from = heights[i] - lift, to = heights[next] - lift;
            const bool rises = to > _plane.hair;
            if ((from > _plane.hair) == rises)
                continue;
            ++count;
            const QRTMathPointf &upper = corners[rises ? next : i], &lower = corners[rises ? i : next];
            if (rises)
                std::swap(from, to);
            // A lower end within the hair is taken as it stands, so that triangles sharing this
            // corner meet there exactly. Otherwise the heights divide the side: with 3 above and
            // -1 below, the point lies 3 / 4 of the way down from the upper end.
            ends[!rises] = to >= -_plane.hair ? lower : upper + (lower - upper) * (from / (from - to));
        }
        // Going once round a triangle crosses the plane twice or not at all. Facets gathered only
        // for the lift have no crossing in the first cut.
        if (count == 2)
            _maker.Add(ends[0], ends[1]);
    }
    return _maker.Make(contours);
}

} // namespace QRTInternal
