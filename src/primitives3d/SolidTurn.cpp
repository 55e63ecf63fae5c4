#include "primitives3d/SolidTurn.h"

#include "foundation/PartBoxes.h"
#include "foundation/QRTLeafContent.h"
#include "foundation/QRTRep.h"
#include "foundation/TightSphere.h"
#include "looks/QRTDisplayListEntry.h"
#include "mathematics/QRTMathVector.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace QRTInternal {

namespace {

/// Sums over a surface: of its areas, as vectors, and of the products of places with them. Where the surface is closed
/// the areas cancel out, and the products are the volume, along each axis alike. Where it has an opening some direction
/// lacks a part of it, so that the three eigenvalues differ, by as much in thin bodies as in thick ones.
class SurfaceSums
{
public:
    explicit SurfaceSums(bool ignoresNormals) : _ignoresNormals(ignoresNormals) {}

    void Add(QRT3DFaceGP& surface)
    {
        int created;
        auto* const face = static_cast<QRTViz3DFace*>(surface.GetVizPrimitive(created));
        const QRTVizVertexBuffer* const buffer = surface.GetVertexBuffer();
        const float* const vertices = buffer ? buffer->GetVertices() : nullptr;
        const std::size_t before = _count;
        if (face && vertices)
            AddTriangles(*face, *buffer, vertices);
        _isWhole &= _count > before;
    }
    /// Some of it is on the card alone, or comes later.
    bool IsWhole() const { return _isWhole && _size > 0; }

    SolidTurn GetTurn() const
    {
        constexpr double Rounding = 1e-9, Gap = 0.02, OfVolume = 18; // 3 axes, 3 corners, and areas twice as large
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
        if (isFlat || std::abs(3 * squares - sum * sum) > Gap * sum * sum)
            return {.isKnown = true, .isOpen = true};
        return {.isKnown = true,
                .isInwards = sum < 0,
                .ignoresNormals = _ignoresNormals,
                .volume = static_cast<float>(std::abs(sum) / OfVolume)};
    }

private:
    void AddTriangles(QRTViz3DFace& face, const QRTVizVertexBuffer& buffer, const float* vertices)
    {
        const unsigned vertexFloats = FloatsOfVertex * buffer.GetNumberOfVertices();
        const float* const ofAll = _ignoresNormals ? nullptr : face.GetNormal();
        const float* const normals = _ignoresNormals ? nullptr : buffer.GetNormals();
        const unsigned normalFloats = normals ? FloatsOfVertex * buffer.GetNumberOfNormals() : 0;
        const auto getNormal = [&](unsigned i) { return QRTMathVector(QRTMathVectorf(normals + i)); };
        ForEachTriangle(face, [&](unsigned i, unsigned j, unsigned k, int) {
            const unsigned last = std::max({i, j, k});
            if (last >= vertexFloats)
                return false;
            if (!_origin)
                _origin = QRTMathVector(QRTMathVectorf(vertices + i));
            const auto get = [&](unsigned at) { return QRTMathVector(QRTMathVectorf(vertices + at)) - *_origin; };
            const QRTMathVector a = get(i), b = get(j), c = get(k);
            QRTMathVector area = (b - a) ^ (c - a);
            if (ofAll ? area * QRTMathVector(QRTMathVectorf(ofAll)) < 0
                      : last < normalFloats && area * (getNormal(i) + getNormal(j) + getNormal(k)) < 0)
                area = -area;
            const QRTMathVector place = a + b + c;
            const double size = area.Length();
            _size += size;
            _middle += place * size;
            _areas += area;
            for (int axis = 0; axis < 3; ++axis)
                _products[axis] += area * place[axis];
            ++_count;
            return false;
        });
    }

    const bool _ignoresNormals;
    std::optional<QRTMathVector> _origin;
    QRTMathVector _areas, _middle, _products[3];
    double _size = 0;
    std::size_t _count = 0; // of triangles
    bool _isWhole = true;
};

/// Of the finest level. Skins may lie beside the body.
bool IsWall(const QRTLeafPiece& piece)
{
    return piece.opcode == QRTDrawFace3D && piece.IsAt(0) &&
           piece.look.GetType() != QRTGraphicAttributeSet::SurfaceType;
}

QRT3DFaceGP& GetFace(const QRTLeafPiece& piece)
{
    return *static_cast<QRT3DFaceGP*>(const_cast<void*>(piece.primitive));
}

float GetVolume(const BoxOfSpheres& box)
{
    const QRTMathVectorf size = box.IsEmpty() ? QRTMathVectorf() : box.GetSize();
    return size.x * size.y * size.z;
}

BoxOfSpheres GetBox(std::span<const QRTLeafPiece> pieces)
{
    BoxOfSpheres box;
    for (const QRTLeafPiece& piece : pieces)
        if (IsWall(piece)) {
            QRT3DFaceGP& face = GetFace(piece);
            const QRTMathPointf middle(face.GetBoxCenter());
            const QRTMathVectorf half(face.GetBoxDimensions());
            box.Add(middle - half, middle + half);
        }
    return box;
}

} // namespace

SolidTurn GetSolidTurn(std::span<const QRTLeafPiece> pieces)
{
    const auto found = std::find_if(pieces.rbegin(), pieces.rend(), IsWall);
    if (found == pieces.rend())
        return {};
    int created;
    auto* const last = static_cast<QRTViz3DFace*>(GetFace(*found).GetVizPrimitive(created));
    if (const SolidTurn known = last ? last->GetTurnOfSolid() : SolidTurn(); known.isKnown)
        return known;
    SolidTurn turn;
    for (const bool ignoresNormals : {false, true}) {
        SurfaceSums sums(ignoresNormals);
        for (const QRTLeafPiece& piece : pieces)
            if (IsWall(piece))
                sums.Add(GetFace(piece));
        if (!sums.IsWhole())
            return {.volume = GetVolume(GetBox(pieces))};
        turn = sums.GetTurn();
        if (!turn.isOpen)
            break;
    }
    if (turn.isOpen)
        turn.volume = GetVolume(GetBox(pieces));
    last->SetTurnOfSolid(turn);
    return turn;
}

SolidTurn GetSolidTurn(const QRTRep& rep)
{
    QRTLeafContent content;
    if (!rep.GetLeafContent(content)) { // it draws more than that, but its body is what it holds
        content = {};
        auto& holder = const_cast<QRTRep&>(rep);
        for (int i = 0; QRTGraphicPrimitive* const held = holder.GetGeomElement(i); ++i)
            if (held->GetMetaObject() == QRT3DFaceGP::MetaObject())
                content.pieces.push_back({held, QRTDrawFace3D, 0, {}});
    }
    const std::span<const QRTLeafPiece> pieces = content.pieces;
    SolidTurn turn = GetSolidTurn(content.levelEnds.empty() ? pieces : pieces.first(content.levelEnds[0]));
    if (turn.volume == 0) { // a cylinder, for one
        ::list<QRTRep> parts;
        parts.Append(const_cast<QRTRep*>(&rep));
        turn.volume = GetVolume(GetBoxOfParts(parts));
    }
    return turn;
}

} // namespace QRTInternal
