/*
 * Replaces coarse segments and triangles by finer ones that follow the bend given by tangents and
 * normals, as finely as the view calls for. RefineEdge and RefineLine put point numbers and
 * tangents in order for RefineCurve; RefineFace gathers the tangents of the border and has a
 * FaceWork go through the triangles. A Judge, built from the view for each call, decides whether a
 * piece is dropped as unseen, kept as it is or cut, and how finely. Results go out through the
 * callbacks, and E_FAIL tells the caller to draw the original. The work arrays belong to the
 * engine and are reused, so one engine does one piece of work at a time.
 */
#include "tessellation/DefaultRefinementEngine.h"

#include "mathematics/QRTMathPoint.h"
#include "primitives3d/compact/PackedIndices.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "system/QRTEnvironment.h"
#include "tessellation/ArcHeight.h"
#include "tessellation/FloatArrays.h"
#include "tessellation/QRTVizUV3DEdge.h"
#include "tessellation/QRTVizUV3DFace.h"
#include "tessellation/QRTVizUV3DLine.h"
#include "tessellation/QRTVizUVServices.h"
#include "tessellation/SidesOfEdge.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"
#include "viewpoints/WayOfDepth.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <memory>

namespace QRTInternal {

namespace {

constexpr unsigned Polyline = 1;         // of the kinds of lines
// These are bits 2 and 3. The number of texture coordinates is joined to them with |, so it must
// be 3 at most to stay readable: 2 | 0xC gives 0xE.
constexpr std::uint32_t BothSides = 0xC; // in the flags of a mesh, which always have it

/// On the way from one point to another, along the curve that leaves it with this tangent.
QRTMathVector GetControlOffset(const QRTMathVector& way, const QRTMathVector& tangent)
{
    // The part of the way that runs along the tangent, a third of it. With a tangent of length 1,
    // way (3, 0, 0) and tangent (0.6, 0.8, 0) give 1.8 / 3 = 0.6 and so (0.36, 0.48, 0). The
    // tangent counts twice, so turning it round changes nothing.
    return way * tangent / 3 * tangent;
}

} // namespace

// --- What is too coarse ----------------------------------------------------------------------------------------------

/// The view, as pieces are judged by it.
class DefaultRefinementEngine::Judge
{
public:
    explicit Judge(const DefaultRefinementEngine& engine)
        : _eye(engine._viewpoint->GetOrigin()),
          _sight(GetWayOfLeastDepth(*engine._viewpoint)),
          _isPerspective(engine._viewpoint->GetProjectionType() == QRTPerspectiveProjection && engine._pixel == 0),
          _cullsFrustum(engine._cullsFrustum)
    {
        constexpr double WhileMoving = 2;
        const QRT3DViewpoint& viewpoint = *engine._viewpoint;
        if (engine._pixel > 0) {
            // With a pixel size given, all points get the depth 1, and a piece is fine while its
            // deviation is below quality times pixel. The infinite distance switches the shortcut
            // for far pieces off.
            _reach = 1 / (double{QRTVizGetUVQuality()} * engine._pixel);
            _farDistance = std::numeric_limits<double>::infinity();
            _parallelDepth = 1;
        } else {
            // The tolerance is in the divisor, so movement halves the reach. With a quality of 1
            // and a scale of 0.001 it is 1000, and a deviation of 0.01 is fine beyond a depth of
            // 10; while moving it is 500, and fine beyond 5.
            _reach = 1 / (QRTVizGetUVQuality() * (viewpoint.IsAnimated() ? WhileMoving : 1) * engine._scale);
            _farDistance = _reach * engine._quality;
            _parallelDepth = double{viewpoint.GetFocusDistance()} / viewpoint.GetInverseMatrix().GetLargestScaling();
        }
        // The Judge keeps these pointers without freeing them, so it must not be used after the
        // planes of the viewport change.
        engine._viewport->GetPlanes(&_planeX, &_planeY, &_planeZ, &_planeD);
        _planeCount = engine._viewport->GetNbPlanes();
    }

    double GetDepth(const QRTMathPoint& point) const
    {
        // Measured along the line of sight, not as the distance to the eye; it is negative behind
        // the eye. Without perspective one depth serves for all points.
        return _isPerspective ? (point - _eye) * _sight : _parallelDepth;
    }
    bool IsFar(double depth) const { return depth > _farDistance; }
    // Also false for a depth of 0 or less, even with no deviation at all: a piece that reaches
    // behind the eye is not kept by this test.
    bool IsFine(double deviation, double depth) const { return depth > deviation * _reach; }
    std::uint8_t GetLevel(double deviation, double depth) const
    {
        constexpr double Finest = RefinementLevels - 1;
        // In front of the eye a ratio below 1 means that IsFine holds, and it gives level 0. Above
        // that the fraction is cut off: 2.7 becomes 2.
        const double ratio = deviation * _reach / depth;
        // The comparison comes before the cast, as a number of -1 or less does not fit the
        // unsigned type. Written this way round, it also sends the NaN of 0 / 0 to the finest
        // level.
        return static_cast<std::uint8_t>(ratio > -1 ? std::min(ratio, Finest) : Finest); // behind the eye: the finest
    }

    /// What is round bulges out of its corners, by less than its longest side.
    template <std::size_t N>
    bool IsUnseen(const std::array<QRTMathPoint, N>& corners, const std::array<double, N>& depths) const
    {
        constexpr int FirstSide = 2; // the planes before and behind don't count
        if (!_cullsFrustum)
            return false;
        double squared = 0;
        for (std::size_t i = 0; i < N; ++i)
            squared = std::max(squared, (corners[(i + 1) % N] - corners[i]).SquaredLength());
        // Used as a margin in both tests below, so that a piece whose corners are just outside,
        // but whose bend may reach into the view, is not dropped.
        const double bulge = std::sqrt(squared);
        if (_isPerspective && std::all_of(depths.begin(), depths.end(), [&](double depth) { return depth < -bulge; }))
            return true;
        // All corners must be beyond the same plane. A piece that lies outside across two planes
        // passes as seen, which costs time but loses nothing.
        for (int i = FirstSide; i < _planeCount; ++i)
            if (std::all_of(corners.begin(), corners.end(), [&](const QRTMathPoint& p) {
                    // The positive side of a plane is outside. With planes of unit normals the sum
                    // is a distance: for a bulge of 3, corners at 3, 4 and 5 are unseen, while one
                    // at 2 keeps the piece.
                    return _planeX[i] * p.x + _planeY[i] * p.y + _planeZ[i] * p.z + _planeD[i] >= bulge;
                }))
                return true;
        return false;
    }

private:
    QRTMathPoint _eye;
    QRTMathVector _sight;
    bool _isPerspective, _cullsFrustum;
    double _reach;       // how far a deviation of 1 is seen
    double _farDistance; // no deviation of the mesh is seen from there on
    double _parallelDepth;
    float *_planeX, *_planeY, *_planeZ, *_planeD;
    int _planeCount;
};

/// A side of a triangle, or a segment of a curve, seen from both of its ends.
struct DefaultRefinementEngine::Side
{
    std::uint8_t atFirst = 0, atLast = 0; // how finely it is to be cut
    bool isFine = true;

    static double GetDeviationOfCurve(const QRTMathVector& way, const QRTMathVector& tangent)
    {
        // How far the other end lies from the tangent line, for a tangent of length 1. A way of 10
        // that is 0.1 radians off its tangent gives about 1, some four times the sag of such an
        // arc. The direction of either vector does not matter, so both ends use the same way.
        return (tangent ^ way).Length();
    }
    static double GetDeviationOfSurface(const QRTMathVector& way, const QRTMathVector& normal)
    {
        // How far the other end lies from the tangent plane. A null normal gives 0, so that end
        // asks for no cutting when it is in front of the eye.
        return std::abs(way * normal);
    }
    Side(const Judge& judge, double first, double last, double firstDepth, double lastDepth)
        : atFirst(judge.GetLevel(first, firstDepth)),
          atLast(judge.GetLevel(last, lastDepth)),
          isFine(judge.IsFine(first, firstDepth) && judge.IsFine(last, lastDepth))
    {}
};

// --- Edges and wires -------------------------------------------------------------------------------------------------

/// Through the points that `_numbers` names, with a tangent for each.
HRESULT DefaultRefinementEngine::RefineCurve(const float* points, const float* tangents)
{
    // Needs at least two numbers, which both callers see to: with none, the size less 1 below
    // would wrap around.
    const Judge judge(*this);
    _kept.clear();
    // Counts over all batches, as _kept is emptied at each hand-over. It reaches the number of
    // segments only if none was cut or dropped, and then nothing has gone to the callback yet, so
    // the caller's own drawing can't double it.
    std::size_t keptCount = 0;
    const auto handOverKept = [&] { // in their order along the curve: its dashes go on from piece to piece
        if (!_kept.empty()) {
            BarsCBData bars = {static_cast<std::uint32_t>(_kept.size()), _kept.data(), Index32, points, Dimension, 0};
            _barsCallback(_barsClient, bars);
        }
        _kept.clear();
    };
    for (std::size_t i = 0; i + 1 < _numbers.size(); ++i) {
        const std::array ends = {PointAt(points + Dimension * _numbers[i]),
                                 PointAt(points + Dimension * _numbers[i + 1])};
        const std::array depths = {judge.GetDepth(ends[0]), judge.GetDepth(ends[1])};
        const QRTMathVector way = ends[1] - ends[0];
        // Points are found through their numbers, but tangents by their place along the curve: a
        // point that is passed twice can have a different tangent each time.
        QRTMathVector tangent = VectorAt(tangents + Dimension * i),
                      nextTangent = VectorAt(tangents + Dimension * (i + 1));
        FillTangentsAtCorners(way, tangent, nextTangent);
        const auto keep = [&] {
            _kept.insert(_kept.end(), {_numbers[i], _numbers[i + 1]});
            ++keptCount;
        };
        if (judge.IsFar(depths[0]) && judge.IsFar(depths[1])) {
            keep();
            continue;
        }
        // A dropped segment isn't counted as kept, so the curve ends with S_OK and the caller does
        // not draw it whole. The kept ones are pairs of numbers, so a gap between them does no
        // harm.
        if (judge.IsUnseen(ends, depths))
            continue;
        const Side side(judge, Side::GetDeviationOfCurve(way, tangent), Side::GetDeviationOfCurve(way, nextTangent),
                        depths[0], depths[1]);
        if (side.isFine) {
            keep();
            continue;
        }

        const double stretch = GetStretchOfArc(GetCosineOfTurn(way, tangent, nextTangent));
        // Control points of a cubic curve. The second one starts from the last end with the way
        // reversed, so that it lies back towards the first.
        const QRTMathPoint afterFirst = ends[0] + stretch * GetControlOffset(way, tangent),
                           beforeLast = ends[1] + stretch * GetControlOffset(-way, nextTangent);
        const SegmentPattern& pattern = GetSegmentPattern(side.atFirst, side.atLast);
        _vertices.resize(Dimension * pattern.size());
        float* vertex = _vertices.data();
        for (const auto& [u, v] : pattern) {
            // Weights of a cubic Bézier curve. At u = v = 0.5 they are 0.125, 0.375, 0.375 and
            // 0.125; at u = 1, v = 0 the first end comes out itself, so pieces meet without a gap.
            const double a = u * u * u, b = 3 * u * u * v, c = 3 * u * v * v, d = v * v * v;
            for (int k = 0; k < 3; ++k)
                *vertex++ = static_cast<float>(a * ends[0][k] + b * afterFirst[k] + c * beforeLast[k] + d * ends[1][k]);
        }
        handOverKept();
        BarsCBData bars = {
            static_cast<std::uint32_t>(pattern.size()), nullptr, Index32, _vertices.data(), Dimension, 1};
        // The next piece that is cut overwrites _vertices, so the callback has to be done with the
        // points when it returns.
        _barsCallback(_barsClient, bars);
    }
    if (keptCount == _numbers.size() - 1)
        return E_FAIL; // nothing to refine: the caller draws it as it is
    handOverKept();
    return S_OK;
}

HRESULT DefaultRefinementEngine::RefineEdge(QRTVizUV3DEdge* edge, QRTVizVertexBuffer* buffer)
{
    const float* const vertices = buffer ? buffer->GetVertices() : nullptr;
    if (!_viewpoint || !_viewport || !_barsCallback || !edge || !vertices)
        return E_FAIL;
    void* indices;
    unsigned count, indexType, isNew;
    edge->Get(indices, count, indexType, 0);
    if (count < 2)
        return S_OK;
    _tangents.resize(Dimension * count);
    float* tangents = _tangents.data();
    const HRESULT result = edge->ComputeTangents(tangents, count, isNew, buffer, 0);
    // ComputeTangents can put an array of its own into `tangents`; if isNew says so, it is ours to
    // free. Taking it over before the result is checked frees it on the failing path as well.
    const std::unique_ptr<float[]> made(isNew ? tangents : nullptr);
    // No tangents to be had counts as nothing to refine, so the caller draws the edge as it is.
    // Other errors go through unchanged.
    if (FAILED(result))
        return result == E_NOTIMPL ? E_FAIL : result;

    const PackedIndices list(indices, indexType, count);
    _numbers.resize(count);
    list.CopyTo(_numbers.data(), Index32);
    // Unpacked indices count floats, not vertices: the one at 2 * FloatsOfVertex is vertex 2.
    if (!edge->IsPacked())
        for (std::uint32_t& number : _numbers)
            number /= FloatsOfVertex;
    return RefineCurve(vertices, tangents);
}

HRESULT DefaultRefinementEngine::RefineLine(QRTVizUV3DLine* line)
{
    if (!_viewpoint || !_viewport || !_barsCallback || !line || line->GetLineType() != Polyline)
        return E_FAIL;
    float* points;
    unsigned count, kind, isNew;
    line->Get(&points, &count, &kind);
    if (count < 2)
        return S_OK;
    _tangents.resize(Dimension * count);
    float* tangents = _tangents.data();
    const HRESULT result = line->ComputeTangents(tangents, count, isNew, 0);
    const std::unique_ptr<float[]> made(isNew ? tangents : nullptr);
    if (FAILED(result))
        return result == E_NOTIMPL ? E_FAIL : result;
    _numbers.resize(count);
    // The points of a line are already in order, so each is named by its own place.
    for (unsigned i = 0; i < count; ++i)
        _numbers[i] = i;
    return RefineCurve(points, tangents);
}

// --- Borders of faces ------------------------------------------------------------------------------------------------

/// Neighbours know the same tangents along their common edge: so they bend it alike, whatever their normals are.
void DefaultRefinementEngine::ReadBorder(const QRTVizUV3DFace& face, QRTVizVertexBuffer* buffer)
{
    // Only ever grows, and new entries are 0. Between faces all entries are 0, which ForgetBorder
    // restores; a stale one would lead into the border of another face.
    _borderOfVertex.resize(std::max<std::size_t>(_borderOfVertex.size(), buffer->GetNumberOfVertices()));
    const auto add = [this](const QRTVizUV3DFace::Rim& side) {
        for (const int end : {0, 1}) {
            const std::uint32_t vertex = side.vertices[end];
            // Each vertex heads a chain through _border, by place plus 1, with 0 as its end. Sides
            // 5-8 and then 5-9 make entries 1 to 4: vertex 5 holds 3 (towards 9), whose next is 1
            // (towards 8).
            _border.push_back({side.tangents[end], side.vertices[1 - end], _borderOfVertex[vertex]});
            _borderOfVertex[vertex] = static_cast<std::uint32_t>(_border.size());
        }
    };
    // Rims come before edges. New entries go to the front of a chain, so where both describe the
    // same side, the tangent of the edge is found first.
    for (const QRTVizUV3DFace::Rim& rim : face.GetRims())
        if (std::max(rim.vertices[0], rim.vertices[1]) < _borderOfVertex.size())
            add(rim);
    unsigned edgeCount;
    QRTVizUV3DEdge** const edges = face.GetEdges(edgeCount);
    for (unsigned i = 0; i < edgeCount; ++i)
        if (edges[i])
            ForEachRim(*edges[i], face, *buffer, _tangents, add);
}

// Null if the side from `vertex` to `towards` is not on the border. `vertex` must be within
// _borderOfVertex, and the pointer holds until _border next changes.
const float* DefaultRefinementEngine::FindBorderTangent(std::uint32_t vertex, std::uint32_t towards) const
{
    for (std::uint32_t i = _borderOfVertex[vertex]; i > 0; i = _border[i - 1].next)
        if (_border[i - 1].towards == towards)
            return _border[i - 1].tangent.Data();
    return nullptr;
}

// Resets just the entries that were set, so the cost follows the border of the face and not the
// size of the buffer.
void DefaultRefinementEngine::ForgetBorder()
{
    for (const BorderTangent& entry : _border)
        _borderOfVertex[entry.towards] = 0; // each vertex of the border is somebody's next one
    _border.clear();
}

// --- Faces -----------------------------------------------------------------------------------------------------------

/// One face while it is refined.
class DefaultRefinementEngine::FaceWork
{
public:
    FaceWork(DefaultRefinementEngine& engine, QRTVizUV3DFace& face, QRTVizVertexBuffer& buffer)
        : _engine(engine),
          _vertices(buffer.GetVertices()),
          _normals(buffer.GetNormals()),
          _faceNormal(face.GetNormal()),
          _normalCount(buffer.GetNumberOfNormals()),
          _judge(engine)
    {
        // Read once for the whole process: a later change of the variable has no effect.
        static const bool isExact = QRTGetEnv("UVCanonicalNormalRefinement") != nullptr;
        if (isExact && !_faceNormal)
            _geometry = QRTRef<QRTUVGeometry>::Take(face.GetGeometry());
        // Otherwise _textures stays null and the dimension 0, and both kinds of hand-over then
        // send a mesh without textures.
        if (engine._textureDimension > 0 && buffer.GetNumberOfTextures() > 0) {
            _textures = buffer.GetTextures();
            _textureDimension = buffer.GetNumberOfTextureCoordinates();
        }
    }

    void Refine(const std::uint32_t* numbers)
    {
        for (std::size_t i = 0; i < 3; ++i) {
            _corners[i] = PointAt(_vertices + Dimension * numbers[i]);
            _depths[i] = _judge.GetDepth(_corners[i]);
        }
        const auto keep = [&] { _engine._kept.insert(_engine._kept.end(), numbers, numbers + 3); };
        if (std::all_of(_depths.begin(), _depths.end(), [&](double depth) { return _judge.IsFar(depth); })) {
            keep();
            return;
        }
        if (_judge.IsUnseen(_corners, _depths))
            return;
        for (std::size_t i = 0; i < 3; ++i)
            _cornerNormals[i] = GetNormal(numbers[i]);
        // All three must be looked at before the test, as each call leaves control points that
        // ComputePoints needs even for a side that is fine. The order, opposite to corners 0, 1
        // and 2, is the one in which the pattern takes its levels.
        const Side side12 = Look(numbers, 1, 2), side02 = Look(numbers, 0, 2), side01 = Look(numbers, 0, 1);
        if (side12.isFine && side02.isFine && side01.isFine)
            keep();
        else
            HandOver(numbers, GetTrianglePattern({side12.atFirst, side12.atLast, side02.atFirst, side02.atLast,
                                                  side01.atFirst, side01.atLast}));
    }

    void HandOverKept() const
    {
        // Kept triangles still refer to the buffer's own points, so nothing is copied; their
        // numbers go out together after the last triangle.
        MeshCBData mesh = {static_cast<std::uint32_t>(_engine._kept.size() / 3),
                           _engine._kept.data(),
                           Index32,
                           _vertices,
                           _normals,
                           _textures,
                           _faceNormal,
                           _textureDimension | BothSides};
        _engine._meshCallback(_engine._meshClient, mesh);
    }

private:
    /// Null: the surface does not bend there.
    QRTMathVector GetNormal(std::uint32_t vertex) const
    {
        const bool bends = !_faceNormal && _normals && vertex < _normalCount;
        return bends ? VectorAt(_normals + Dimension * vertex) : QRTMathVector();
    }

    /// Along the border if it is a part of it, else across the surface. Leaves the control points behind, and the turn between
    /// them.
    Side Look(const std::uint32_t* numbers, std::size_t i, std::size_t j)
    {
        const QRTMathVector way = _corners[j] - _corners[i];
        const float* const first = _engine.FindBorderTangent(numbers[i], numbers[j]);
        const float* const last = _engine.FindBorderTangent(numbers[j], numbers[i]);
        if (first && last) {
            QRTMathVector atFirst = VectorAt(first), atLast = VectorAt(last);
            FillTangentsAtCorners(way, atFirst, atLast);
            _controls[i][j] = _corners[i] + GetControlOffset(way, atFirst);
            _controls[j][i] = _corners[j] + GetControlOffset(-way, atLast);
            _cosinesOfTurns[i + j - 1] = GetCosineOfTurn(way, atFirst, atLast);
            return {_judge, Side::GetDeviationOfCurve(way, atFirst), Side::GetDeviationOfCurve(way, atLast), _depths[i],
                    _depths[j]};
        }
        const QRTMathVector &atFirst = _cornerNormals[i], &atLast = _cornerNormals[j];
        // A third of the way, laid into the tangent plane at the corner. With way (3, 0, 1) and
        // normal (0, 0, 1) this is (1, 0, 0). A null normal leaves way / 3, the control point of a
        // straight side.
        _controls[i][j] = _corners[i] + (way - way * atFirst * atFirst) / 3;
        _controls[j][i] = _corners[j] - (way - way * atLast * atLast) / 3;
        // The product with a null normal is 0 and would pass for a turn by a right angle; 1 stands
        // for no turn.
        const bool bends = atFirst.SquaredLength() * atLast.SquaredLength() > 0;
        _cosinesOfTurns[i + j - 1] = bends ? atFirst * atLast : 1;
        return {_judge, Side::GetDeviationOfSurface(way, atFirst), Side::GetDeviationOfSurface(way, atLast), _depths[i],
                _depths[j]};
    }

    void HandOver(const std::uint32_t* numbers, const TrianglePattern& pattern)
    {
        const std::size_t count = pattern.points.size();
        _engine._vertices.resize(Dimension * count);
        _engine._normals.resize(Dimension * count);
        _engine._textures.resize(_textures ? _textureDimension * count : 0);

        // Must come before the normals, since the geometry computes them from the finished points.
        // If it fails, they are made from those at the corners.
        ComputePoints(pattern);
        const bool areExact =
            _geometry && SUCCEEDED(_geometry->ComputeNormals(_engine._vertices.data(), static_cast<unsigned>(count),
                                                             _engine._normals.data()));
        if (!areExact && !_faceNormal)
            ComputeNormals(pattern);
        for (std::size_t i = 0; _textures && i < count; ++i)
            for (std::size_t k = 0; k < _textureDimension; ++k) {
                double value = 0;
                // Textures are mixed linearly, without the bend: weights of 0.5, 0.5 and 0 over
                // 0.2 and 0.6 give 0.4.
                for (std::size_t corner = 0; corner < 3; ++corner)
                    value += pattern.points[i][corner] * _textures[_textureDimension * numbers[corner] + k];
                _engine._textures[_textureDimension * i + k] = static_cast<float>(value);
            }

        MeshCBData mesh = {static_cast<std::uint32_t>(pattern.triangles.size()),
                           pattern.triangles.data(),
                           Index32,
                           _engine._vertices.data(),
                           _faceNormal ? nullptr : _engine._normals.data(),
                           _textures ? _engine._textures.data() : nullptr,
                           _faceNormal,
                           _textureDimension | BothSides};
        _engine._meshCallback(_engine._meshClient, mesh);
    }

    /// A cubic patch: the controls of its sides, and one in the middle that makes it as round as they are.
    void ComputePoints(const TrianglePattern& pattern)
    {
        // Stretches the controls in place, so it may run just once after each round of Look. The
        // sum i + j - 1 numbers the sides 0-1, 0-2 and 1-2 as 0, 1 and 2.
        for (const auto& [i, j] : {std::pair(0, 1), {0, 2}, {1, 2}}) {
            const double stretch = GetStretchOfArc(_cosinesOfTurns[i + j - 1]);
            _controls[i][j] = _corners[i] + stretch * (_controls[i][j] - _corners[i]);
            _controls[j][i] = _corners[j] + stretch * (_controls[j][i] - _corners[j]);
        }
        QRTMathVector ofSides, ofCorners;
        for (std::size_t i = 0; i < 3; ++i) {
            ofCorners += QRTMathVector(_corners[i]) / 3;
            for (std::size_t j = 0; j < 3; ++j)
                if (i != j)
                    ofSides += QRTMathVector(_controls[i][j]) / 6;
        }
        // Pushes the mean of the six controls further from the centre of the corners by half their
        // distance, as PN triangles do. In a flat triangle with controls at the thirds both means
        // agree, and it stays flat.
        const QRTMathVector middle = ofSides + (ofSides - ofCorners) / 2;
        float* vertex = _engine._vertices.data();
        for (const auto& at : pattern.points) {
            // The weights add up to 1: at the centre 6/27 for the middle, 1/27 for each corner and
            // 3/27 for each control. On a side one weight is 0, so just its two corners and two
            // controls count. The border then follows the same cubic as RefineCurve, and
            // neighbours with equal controls meet there.
            QRTMathVector point = 6 * at[0] * at[1] * at[2] * middle;
            for (std::size_t i = 0; i < 3; ++i) {
                point += at[i] * at[i] * at[i] * QRTMathVector(_corners[i]);
                for (std::size_t j = 0; j < 3; ++j)
                    if (i != j)
                        point += 3 * at[i] * at[i] * at[j] * QRTMathVector(_controls[i][j]);
            }
            Store(point, vertex);
            vertex += Dimension;
        }
    }

    void ComputeNormals(const TrianglePattern& pattern)
    {
        static const bool isQuadratic = QRTGetEnv("UVQuadraticNormals") != nullptr;
        std::array<QRTMathVector, 3> ofSides; // opposite to each corner
        for (std::size_t i = 0; isQuadratic && i < 3; ++i) {
            const std::size_t first = (i + 1) % 3, last = (i + 2) % 3;
            const QRTMathVector way = _corners[last] - _corners[first],
                                sum = _cornerNormals[first] + _cornerNormals[last];
            const double squared = way.SquaredLength();
            // Mirrors the sum of both normals at the plane across the side, to catch an S-shaped
            // bend. Two normals (0.6, 0, 0.8) along x give (-0.6, 0, 0.8) after normalizing, where
            // a linear mix would see no change. If the corners coincide there is no such plane,
            // and the division is avoided.
            ofSides[i] = squared > 0 ? sum - 2 * (way * sum) / squared * way : sum;
            ofSides[i].Normalize();
        }
        float* normal = _engine._normals.data();
        for (const auto& at : pattern.points) {
            QRTMathVector sum;
            // Neither mix has length 1 in general, and the quadratic weights don't add up to 1 (at
            // the middle of a side they are three quarters), so the result has to be normalized.
            for (std::size_t i = 0; i < 3; ++i)
                sum += isQuadratic ? at[i] * at[i] * _cornerNormals[i] + at[(i + 1) % 3] * at[(i + 2) % 3] * ofSides[i]
                                   : at[i] * _cornerNormals[i];
            sum.Normalize();
            Store(sum, normal);
            normal += Dimension;
        }
    }

    DefaultRefinementEngine& _engine;
    const float *_vertices, *_normals, *_faceNormal, *_textures = nullptr;
    unsigned _normalCount, _textureDimension = 0;
    QRTRef<QRTUVGeometry> _geometry;
    Judge _judge;

    // Of the triangle at hand
    std::array<QRTMathPoint, 3> _corners;
    std::array<double, 3> _depths;
    std::array<QRTMathVector, 3> _cornerNormals;
    QRTMathPoint _controls[3][3];          // [i][j]: next to i, on the side to j
    std::array<double, 3> _cosinesOfTurns; // [i + j - 1]: of that side
};

HRESULT DefaultRefinementEngine::RefineFace(QRTVizUV3DFace* face, QRTVizVertexBuffer* buffer)
{
    if (!_viewpoint || !_viewport || !_meshCallback || !face || !buffer || !buffer->GetVertices())
        return E_FAIL;
    void *triangles, *strips, *fans;
    unsigned triangleCount, stripCount, fanCount, indexType, *stripLengths, *fanLengths;
    face->Get(triangles, triangleCount, strips, stripCount, stripLengths, fans, fanCount, fanLengths, indexType, 0);
    _numbers.resize(3 * std::size_t{triangleCount});
    PackedIndices(triangles, indexType, _numbers.size()).CopyTo(_numbers.data(), Index32);
    if (!face->IsPacked())
        for (std::uint32_t& number : _numbers)
            number /= FloatsOfVertex;

    _kept.clear();
    // Must precede the first Refine, since Look searches the border. ForgetBorder follows the
    // loop, ahead of both returns, so that the next face starts clean.
    ReadBorder(*face, buffer);
    FaceWork work(*this, *face, *buffer);
    for (std::size_t i = 0; i < _numbers.size(); i += 3)
        work.Refine(_numbers.data() + i);
    ForgetBorder();
    // Holds only if no triangle was cut or dropped, so nothing has been handed over yet. A face
    // without triangles ends here too, as 0 equals 0.
    if (_kept.size() == _numbers.size())
        return E_FAIL; // nothing to refine: the caller draws it as it is
    if (!_kept.empty())
        work.HandOverKept();
    return S_OK;
}

} // namespace QRTInternal
