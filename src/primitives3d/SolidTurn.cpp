#include "primitives3d/SolidTurn.h"

#include "foundation/PartBoxes.h"
#include "foundation/QRTLeafContent.h"
#include "foundation/QRTRep.h"
#include "foundation/TightSphere.h"
#include "geometry/CreateBoundingSphere.h"
#include "looks/QRTDisplayListEntry.h"
#include "mathematics/QRTMathVector.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/SolidGirth.h"
#include "primitives3d/SolidWalls.h"
#include "primitives3d/WallNormals.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRTVizVertexBufferRep.h"
#include "system/As.h"
#include "tessellation/QRTSurfacicRep.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

namespace QRTInternal {

namespace {

QRTMathVector GetPoint(const float* vertices, unsigned at)
{
    return QRTMathVector(QRTMathVectorf(vertices + at));
}

/// Sums over a surface: of its areas, as vectors, and of the products of places with them. Where the surface is closed
/// the areas cancel out, and the products are the volume, along each axis alike. Where it has an opening some direction
/// lacks a part of it, so that the three eigenvalues differ, by as much in thin bodies as in thick ones.
class SurfaceSums
{
public:
    explicit SurfaceSums(bool ignoresNormals) : _ignoresNormals(ignoresNormals) {}

    void Add(QRT3DFaceGP& surface)
    {
        auto* const face = surface.GetCompactFace();
        const QRTVizVertexBuffer* const buffer = surface.GetVertexBuffer();
        const float* const vertices = buffer ? buffer->GetVertices() : nullptr;
        const std::size_t before = _count;
        if (face && vertices)
            AddTriangles(*face, *buffer, vertices);
        _isWhole &= _count > before;
    }
    /// Some of it is on the card alone, or comes later.
    bool IsWhole() const { return _isWhole && _size > 0; }
    /// Some triangles turn as their normals say, and others don't.
    bool IsMixed() const { return _turnedCount > 0 && _turnedCount < _count; }

    /// In parts of the volume. Of what is flat it is infinite.
    double GetGap() const { return Measure().gap; }
    SolidTurn GetTurn() const
    {
        constexpr double Gap = 0.02;
        const Measures measures = Measure();
        if (measures.gap > Gap)
            return {.isKnown = true, .isOpen = true};
        return {.isKnown = true,
                .isInwards = measures.volume < 0,
                .ignoresNormals = _ignoresNormals,
                .turnsAlong = !_ignoresNormals && _turnedCount == 0,
                .turnsAgainst = !_ignoresNormals && _turnedCount == _count,
                .girth = _girth.Get()};
    }

private:
    struct Measures
    {
        double volume, gap;
    };
    Measures Measure() const
    {
        constexpr double Rounding = 1e-9;
        const QRTMathVector middle = _middle / _size;
        QRTMathVector rows[3]; // as seen from the middle, so that little is lost
        for (int i = 0; i < 3; ++i)
            rows[i] = _products[i] - _areas * middle[i];
        double sum = 0, squares = 0; // of the eigenvalues
        for (int i = 0; i < 3; ++i) {
            sum += rows[i][i];
            for (int k = 0; k < 3; ++k)
                squares += rows[i][k] * rows[k][i];
        }
        const bool isFlat = std::abs(sum) <= Rounding * _size * std::sqrt(_size);
        return {sum, isFlat ? std::numeric_limits<double>::infinity() : std::abs(3 * squares / (sum * sum) - 1)};
    }
    void AddTriangles(QRTViz3DFace& face, const QRTVizVertexBuffer& buffer, const float* vertices)
    {
        const unsigned vertexFloats = FloatsOfVertex * buffer.GetNumberOfVertices();
        const WallNormals normals(face, buffer);
        ForEachTriangle(face, [&](unsigned i, unsigned j, unsigned k, int) {
            if (std::max({i, j, k}) >= vertexFloats)
                return false;
            ++_count;
            if (!HasPlace(vertices + i) || !HasPlace(vertices + j) || !HasPlace(vertices + k))
                return false; // it shows nowhere, and leaves a gap
            if (!_origin)
                _origin = GetPoint(vertices, i);
            const auto get = [&](unsigned at) { return GetPoint(vertices, at) - *_origin; };
            const QRTMathVector a = get(i), b = get(j), c = get(k);
            QRTMathVector area = (b - a) ^ (c - a);
            if (!_ignoresNormals && normals.PointAgainst(area, i, j, k)) {
                area = -area;
                ++_turnedCount;
            }
            const QRTMathVector place = a + b + c;
            const double size = area.Length();
            _size += size;
            _middle += place * size;
            _areas += area;
            for (int axis = 0; axis < 3; ++axis)
                _products[axis] += area * place[axis];
            _girth.Add(a, b, c, area);
            return false;
        });
    }

    const bool _ignoresNormals;
    std::optional<QRTMathVector> _origin;
    QRTMathVector _areas, _middle, _products[3];
    SolidGirth _girth;
    double _size = 0;
    std::size_t _count = 0, _turnedCount = 0; // of triangles
    bool _isWhole = true;
};

QRT3DFaceGP& GetFace(const QRTLeafPiece& piece)
{
    return *static_cast<QRT3DFaceGP*>(const_cast<void*>(piece.primitive));
}

/// That of a solid in some direction. Its triangles face outwards there, or all may lie inside out.
class OutermostVertex
{
public:
    explicit OutermostVertex(std::span<const QRTLeafPiece> pieces)
    {
        const QRTVizVertexBuffer* buffer = nullptr; // faces may share one
        std::size_t corners = 0;
        const auto find = [&] { // some hold a whole scene
            if (buffer && buffer->GetNumberOfVertices() <= corners)
                Find(*buffer);
        };
        for (const QRTLeafPiece& piece : pieces) {
            if (!IsWall(piece))
                continue;
            if (const QRTVizVertexBuffer* const next = GetFace(piece).GetVertexBuffer(); next != buffer) {
                find();
                buffer = next;
                corners = 0;
            }
            const QRTViz3DFace* const face = buffer ? GetTriangles(piece, *buffer) : nullptr;
            corners += face ? face->GetNVert() : 0;
        }
        find();
        for (const QRTLeafPiece& piece : pieces)
            if (QRTViz3DFace* const face = _buffer ? GetTriangles(piece, *_buffer) : nullptr)
                AddTriangles(*face);
    }
    bool IsFacingOutwards() const { return _outwards > 0; }

private:
    static constexpr float Way[3] = {0.53f, 0.62f, 0.58f}; // along no face of usual parts

    /// Null: it is no wall, or has another buffer.
    static QRTViz3DFace* GetTriangles(const QRTLeafPiece& piece, const QRTVizVertexBuffer& buffer)
    {
        return IsWall(piece) && GetFace(piece).GetVertexBuffer() == &buffer ? GetFace(piece).GetCompactFace() : nullptr;
    }
    void Find(const QRTVizVertexBuffer& buffer)
    {
        const float* const vertices = buffer.GetVertices();
        const unsigned end = vertices ? FloatsOfVertex * buffer.GetNumberOfVertices() : 0;
        for (unsigned i = 0; i < end; i += FloatsOfVertex) {
            const float height = vertices[i] * Way[0] + vertices[i + 1] * Way[1] + vertices[i + 2] * Way[2];
            if (!(height > _height)) // or it is no number
                continue;
            _height = height;
            _buffer = &buffer;
            _place = i;
        }
    }
    void AddTriangles(QRTViz3DFace& face)
    {
        const float* const vertices = _buffer->GetVertices();
        const WallNormals normals(face, *_buffer);
        ForEachTriangle(face, [&](unsigned i, unsigned j, unsigned k, int) {
            if ((i != _place && j != _place && k != _place) ||
                std::max({i, j, k}) >= FloatsOfVertex * _buffer->GetNumberOfVertices())
                return false;
            const QRTMathVector a = GetPoint(vertices, i);
            const QRTMathVector area = (GetPoint(vertices, j) - a) ^ (GetPoint(vertices, k) - a);
            const double size = area.Length(), along = area * GetPoint(Way, 0);
            if (size > 0)
                _outwards += (normals.PointAgainst(area, i, j, k) ? -along : along) / size;
            return false;
        });
    }

    float _height = -std::numeric_limits<float>::infinity();
    const QRTVizVertexBuffer* _buffer = nullptr;
    unsigned _place = 0;
    double _outwards = 0;
};

BoxOfSpheres GetBox(std::span<const QRTLeafPiece> pieces)
{
    BoxOfSpheres box;
    for (const QRTLeafPiece& piece : pieces)
        if (IsWall(piece)) {
            QRT3DFaceGP& face = GetFace(piece);
            const QRTMathPointf middle(face.GetBoxCenter());
            const QRTMathVectorf half(face.GetBoxDimensions());
            box.Add({middle - half, middle + half});
        }
    return box;
}

/// What was measured before other vertices were written counts no more.
SolidTurn GetSolidTurn(std::span<const QRTLeafPiece> pieces, unsigned changeCount)
{
    const auto found = std::find_if(pieces.rbegin(), pieces.rend(), IsWall);
    if (found == pieces.rend())
        return {};
    auto* const last = GetFace(*found).GetCompactFace();
    if (const SolidTurn known = last ? last->GetTurnOfSolid() : SolidTurn();
        known.isKnown && known.changeCount == changeCount)
        return known;
    SolidTurn turn{.isOpen = true};
    double gap = std::numeric_limits<double>::infinity();
    for (const bool ignoresNormals : {false, true}) {
        SurfaceSums sums(ignoresNormals);
        for (const QRTLeafPiece& piece : pieces)
            if (IsWall(piece))
                sums.Add(GetFace(piece));
        if (!sums.IsWhole())
            return {.girth = SolidGirth::Get(GetBox(pieces))};
        if (turn.isOpen || sums.GetGap() < gap)
            turn = sums.GetTurn();
        gap = sums.GetGap();
        if (!turn.isOpen && !sums.IsMixed()) // smooth normals contradict the folds of a hose that is bent too tightly
            break;
    }
    if (turn.isOpen)
        turn.girth = SolidGirth::Get(GetBox(pieces));
    turn.changeCount = changeCount;
    last->SetTurnOfSolid(turn);
    return turn;
}

/// Of an element. It tells whether a face belongs to a solid.
QRTGraphicAttributeSet GetLook(const QRTRep& body, int number)
{
    if (const auto* const custom = As<QRT3DCustomRep>(&body))
        return custom->GetAttribut(number);
    const auto* const faces = As<QRTSurfacicRep>(&body);
    const QRTGraphicAttributeSet* const look = faces ? faces->GetGraphicAttribut(number) : nullptr;
    return look ? *look : QRTGraphicAttributeSet();
}

} // namespace

SolidTurn GetSolidTurn(std::span<const QRTLeafPiece> pieces)
{
    return GetSolidTurn(pieces, 0);
}

bool IsSolidInwards(std::span<const QRTLeafPiece> pieces)
{
    const OutermostVertex outermost(pieces);
    return !outermost.IsFacingOutwards() && GetSolidTurn(pieces).isInwards;
}

bool GetHeldFaces(const QRTRep& body, QRTLeafContent& content)
{
    content = {};
    if (const auto* const packed = As<QRTVizVertexBufferRep>(&body)) {
        content.pieces = packed->GetHeldFaces();
        return false;
    }
    auto& holder = const_cast<QRTRep&>(body);
    bool areAll = true;
    for (int i = 0; QRTGraphicPrimitive* const held = holder.GetGeomElement(i); ++i) {
        if (held->IsAKindOf(QRT3DFaceGP::MetaObject()))
            content.pieces.push_back({held, QRTDrawFace3D, 0, GetLook(body, i)});
        else
            areAll &= held->IsAKindOf(QRT3DEdgeGP::MetaObject()) != 0; // these lie on the faces
    }
    return areAll;
}

SolidTurn GetSolidTurn(const QRTRep& rep)
{
    QRTLeafContent content;
    unsigned changeCount = 0;
    if (!rep.GetLeafContent(content)) { // it draws more than that, or is edited, but its body is what it holds
        GetHeldFaces(rep, content);
        for (const QRTLeafPiece& piece : content.pieces)
            if (const QRTVizVertexBuffer* const buffer = GetFace(piece).GetVertexBuffer())
                changeCount += buffer->GetChangeCount();
        constexpr unsigned Kept = (1u << 24) - 1;
        changeCount &= Kept;
    }
    const std::span<const QRTLeafPiece> pieces = content.pieces;
    SolidTurn turn = GetSolidTurn(content.levelEnds.empty() ? pieces : pieces.first(content.levelEnds[0]), changeCount);
    if (turn.girth == 0 && rep.IsA3DRep()) { // a cylinder, for one
        turn.girth = GetGirthOfPart(const_cast<QRTRep&>(rep));
    }
    return turn;
}

} // namespace QRTInternal
