#include "tessellation/QRTVizUV3DRep.h"

#include "geometry/PointRounding.h"
#include "looks/QRTMappingOperator.h"
#include "outlines/EdgeTable.h"
#include "outlines/PointNumbers.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTViz3DFaceTrianglesIterator.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "tessellation/QRTVizUV3DEdge.h"
#include "tessellation/QRTVizUV3DFace.h"
#include "tessellation/SidesOfEdge.h"
#include "tessellation/ViewRefinement.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <span>
#include <unordered_map>
#include <utility>
#include <vector>

using namespace QRTInternal;

void QRTVizUV3DRep::SetQualities(unsigned count, const float* qualities)
{
    std::copy_n(qualities, std::min<std::size_t>(count, std::size(_qualities)), _qualities);
}

HRESULT QRTVizUV3DRep::ActivateRefinement(QRTRender& render, int inside)
{
    return QRTInternal::ActivateRefinement(render, inside, *this);
}

QRTRef<QRT3DFaceGP> QRTVizUV3DRep::MakeSurface(const QRTRender& render, QRTVizPrimitive& face) const
{
    const QRTRef<QRT3DFaceGP> shown = MakeShownSurface(static_cast<QRTVizUV3DFace&>(face), GetVertexBuffer(), render,
                                                       GetBoundingElement(), GetMesh0Quality());
    return shown ? shown : QRTVizVertexBufferRep::MakeSurface(render, face);
}

std::vector<float> QRTVizUV3DRep::GetSides(const QRTRender& render, QRTViz3DEdge& edge) const
{
    std::vector<float> shown;
    if (auto* const refinable = dynamic_cast<QRTVizUV3DEdge*>(&edge))
        shown = GetShownSides(*refinable, GetVertexBuffer(), render, GetBoundingElement(), GetMesh0Quality());
    return shown.empty() ? QRTVizVertexBufferRep::GetSides(render, edge) : shown;
}

HRESULT QRTVizUV3DRep::GetIndex(std::uint32_t id, unsigned& index) const
{
    unsigned place = 0;
    const auto isIn = [&](QRTVizGeomType type) {
        const QRTVizPrimitiveSet* const set = GetSet(type);
        for (unsigned i = 0; set && i < set->GetNumberOfPrimitives(); ++i)
            if (const QRTVizPrimitive* const primitive = set->GetPrimitive(i)) {
                if (static_cast<std::uint32_t>(primitive->GetId()) == id)
                    return true;
                ++place;
            }
        return false;
    };
    bool isFound = isIn(QRTVizFaces) || isIn(QRTVizEdges);
    for (int type = QRTVizBorderEdges; !isFound && type <= QRTVizOthers; ++type)
        isFound = isIn(static_cast<QRTVizGeomType>(type));
    if (!isFound)
        return E_FAIL;
    index = place;
    return S_OK;
}

// --- Borders without edges -------------------------------------------------------------------------------------------

namespace {

using SideOfTriangle = std::array<std::uint32_t, 2>; // vertices
using Rim = QRTVizUV3DFace::Rim;

template <class Use>
void ForEachEdge(const QRTVizUV3DFace& face, Use use)
{
    unsigned edgeCount = 0;
    QRTVizUV3DEdge** const edges = face.GetEdges(edgeCount);
    for (unsigned i = 0; i < edgeCount; ++i)
        if (edges[i])
            use(*edges[i]);
}

/// Finds the sides that a single triangle of a face has, and no edge that the next face knows too. Where triangles have
/// vertices of their own such an edge misses some of them: its sides are found beside theirs. An EdgeTable would take ten times as
/// long: most faces have no such side.
class BorderFinder
{
public:
    explicit BorderFinder(std::size_t vertexCount) : _neighbours(vertexCount) {}

    std::vector<SideOfTriangle> Find(QRTVizUV3DFace& face)
    {
        const auto forEachSide = [&](auto use) {
            ForEachTriangle(face, [&](unsigned i, unsigned j, unsigned k, int) {
                i /= FloatsOfVertex, j /= FloatsOfVertex, k /= FloatsOfVertex;
                for (const auto& [from, to] : {std::pair(i, j), std::pair(j, k), std::pair(k, i)})
                    use(std::min(from, to), std::max(from, to));
                return false;
            });
            ForEachEdge(face, [&](QRTVizUV3DEdge& edge) {
                if (!edge.GetFace1() || !edge.GetFace2())
                    return;
                ForEachSide(edge, face, [&](std::uint32_t a, std::uint32_t b, std::size_t) {
                    if (std::max(a, b) < _neighbours.size())
                        use(std::min(a, b), std::max(a, b));
                });
            });
        };
        forEachSide([&](std::uint32_t a, std::uint32_t b) {
            _neighbours[a] ^= Mix(b);
            _neighbours[b] ^= Mix(a);
        });
        std::vector<SideOfTriangle> sides, border;
        forEachSide([&](std::uint32_t a, std::uint32_t b) {
            if (_neighbours[a] != 0 && _neighbours[b] != 0)
                sides.push_back({a, b});
        });
        std::ranges::sort(sides);
        for (std::size_t i = 0, next; i < sides.size(); i = next) {
            for (next = i + 1; next < sides.size() && sides[next] == sides[i];)
                ++next;
            if (next == i + 1)
                border.push_back(sides[i]);
            for (const std::uint32_t vertex : sides[i])
                _neighbours[vertex] = 0;
        }
        return border;
    }

private:
    static std::uint64_t Mix(std::uint32_t vertex) { return (vertex + std::uint64_t{1}) * 0x9E3779B97F4A7C15u; }

    std::vector<std::uint64_t> _neighbours; // of each vertex; those along other sides come twice, and cancel out
};

void Turn(Rim& rim)
{
    std::swap(rim.vertices[0], rim.vertices[1]);
    std::swap(rim.tangents[0], rim.tangents[1]);
}

/// Of a face's edges: by their vertices, of which the lower one comes first.
std::vector<Rim> FindRims(const QRTVizUV3DFace& face, QRTVizVertexBuffer& buffer)
{
    std::vector<Rim> rims;
    std::vector<float> workRoom;
    ForEachEdge(face, [&](QRTVizUV3DEdge& edge) {
        ForEachRim(edge, face, buffer, workRoom, [&](Rim rim) {
            if (rim.vertices[1] < rim.vertices[0])
                Turn(rim);
            rims.push_back(rim);
        });
    });
    std::ranges::sort(rims, {}, &Rim::vertices);
    return rims;
}

/// Of the curve in which two surfaces meet, at one end of a chord.
QRTMathVectorf GetTangent(const QRTMathVectorf& first, const QRTMathVectorf& second, const QRTMathVectorf& chord)
{
    constexpr float Smooth = 0.01f; // a sine
    QRTMathVectorf tangent = first ^ second;
    if (tangent * tangent < Smooth * Smooth)
        tangent = chord - first * (chord * first);
    tangent.Normalize();
    return std::abs(tangent * chord) < LeastCosineOfSmooth ? chord : tangent;
}

} // namespace

/// Edges tell faces how their common border runs. Where a face has none it would leave gaps beside another one, which is cut
/// in its own way; so would the triangles round a pole, each of which has a vertex of its own there.
void QRTVizUV3DRep::JoinFaces()
{
    const QRTVizPrimitiveSet* const faces = GetSet(QRTVizFaces);
    QRTVizVertexBuffer* const buffer = GetVertexBuffer();
    if (!buffer || !buffer->GetVertices() || !faces)
        return;
    struct Side
    {
        std::array<std::uint32_t, 2> places; // of its ends, in the same order in all faces
        QRTVizUV3DFace* face;
        bool hasEdge;
        Rim rim; // with the tangents of the edge
    };
    const auto getPoint = [&](const Side& side, int end) {
        return QRTMathPointf(buffer->GetVertices() + std::size_t{FloatsOfVertex} * side.rim.vertices[end]);
    };
    const auto getNormal = [&](const Side& side, int end) {
        const float* const normal = side.face->GetNormal();
        const bool hasOwn = !normal && buffer->GetNormals() && side.rim.vertices[end] < buffer->GetNumberOfNormals();
        return normal   ? QRTMathVectorf(normal)
               : hasOwn ? QRTMathVectorf(buffer->GetNormals() + std::size_t{FloatsOfVertex} * side.rim.vertices[end])
                        : QRTMathVectorf();
    };

    const auto getTangents = [&](const Side& a, const Side& b) -> std::optional<std::array<QRTMathVectorf, 2>> {
        constexpr float Straight = 1e-4f;
        std::array<QRTMathVectorf, 2> tangents;
        QRTMathVectorf chord = getPoint(a, 1) - getPoint(a, 0);
        chord.Normalize();
        bool isStraight = true;
        for (const int end : {0, 1}) {
            const QRTMathVectorf first = getNormal(a, end), second = getNormal(b, end);
            isStraight &= std::max(std::abs(first * chord), std::abs(second * chord)) < Straight;
            tangents[end] = GetTangent(first, second, chord);
        }
        return isStraight ? std::nullopt : std::optional(tangents);
    };

    BorderFinder borders(buffer->GetNumberOfVertices());
    std::vector<Side> sides;
    for (unsigned i = 0; i < faces->GetNumberOfPrimitives(); ++i) {
        auto* const face = static_cast<QRTVizUV3DFace*>(faces->GetPrimitive(i));
        if (!face)
            continue;
        const std::vector<SideOfTriangle> border = borders.Find(*face);
        const std::vector<Rim> ofEdges = border.empty() ? std::vector<Rim>() : FindRims(*face, *buffer);
        for (const SideOfTriangle& vertices : border) {
            const auto found = std::ranges::lower_bound(ofEdges, vertices, {}, &Rim::vertices);
            const bool hasEdge = found != ofEdges.end() && found->vertices == vertices;
            sides.push_back({{}, face, hasEdge, hasEdge ? *found : Rim{vertices, {}}});
        }
    }

    std::unordered_map<QRTVizUV3DFace*, std::vector<Rim>> rims;
    const auto join = [&](std::vector<Side>& sides, auto points) { // answers those that meet no other one
        for (Side& side : sides) {
            side.places = {points.Find(getPoint(side, 0)), points.Find(getPoint(side, 1))};
            if (side.places[1] < side.places[0]) {
                std::swap(side.places[0], side.places[1]);
                Turn(side.rim);
            }
        }
        std::ranges::sort(sides, {}, &Side::places);
        std::vector<Side> alone;
        for (std::size_t i = 0, next; i < sides.size(); i = next) {
            for (next = i + 1; next < sides.size() && sides[next].places == sides[i].places;)
                ++next;
            const std::span<const Side> here(&sides[i], next - i);
            if (here.size() == 1)
                alone.push_back(here[0]);
            const auto known = std::ranges::find(here, true, &Side::hasEdge);
            const auto tangents = known != here.end() ? std::optional(known->rim.tangents)
                                  : here.size() == 2  ? getTangents(here[0], here[1])
                                                      : std::nullopt;
            for (const Side& side : here)
                if (tangents && !side.hasEdge)
                    rims[side.face].push_back({side.rim.vertices, *tangents});
        }
        return alone;
    };
    if (std::vector<Side> alone = join(sides, PointNumbers()); !alone.empty()) {
        const std::size_t floatCount = std::size_t{FloatsOfVertex} * buffer->GetNumberOfVertices();
        join(alone, PlaceNumbers(GetRoundingOfPoints({buffer->GetVertices(), floatCount})));
    }
    for (const auto& [face, found] : rims)
        face->SetRims(found);
}

// --- Textures --------------------------------------------------------------------------------------------------------

namespace {

/// New numbers for vertices, so that no two faces share one.
class Separation
{
public:
    explicit Separation(unsigned vertexCount) : _numbers(vertexCount, Unseen) {}

    void BeginFace()
    {
        for (; _faceBegin < sources.size(); ++_faceBegin)
            _numbers[sources[_faceBegin]] = Unseen;
    }
    unsigned GetNumber(unsigned old)
    {
        if (_numbers[old] == Unseen) {
            _numbers[old] = static_cast<unsigned>(sources.size());
            sources.push_back(old);
        }
        return _numbers[old];
    }

    std::vector<unsigned> sources; // of each new vertex, the old one

private:
    static constexpr unsigned Unseen = ~0u;

    std::vector<unsigned> _numbers;
    std::size_t _faceBegin = 0;
};

/// As the edge keeps its indices: places among the floats, unless it is packed.
std::vector<unsigned> Renumber(const QRTVizUV3DEdge& edge, const void* indices, Separation& separation)
{
    const PackedIndices old(const_cast<void*>(indices), edge.GetIndexType(), edge.GetSize());
    const unsigned step = edge.IsPacked() ? 1 : FloatsOfVertex;
    std::vector<unsigned> numbers(edge.GetSize());
    for (std::size_t i = 0; i < numbers.size(); ++i)
        numbers[i] = separation.GetNumber(old.Get(i) / step) * step;
    return numbers;
}

} // namespace

HRESULT QRTVizUV3DRep::Explode()
{
    const QRTVizPrimitiveSet* const faces = GetSet(QRTVizFaces);
    if (IsExploded())
        return S_OK;
    if (!GetVertexBuffer() || !faces)
        return S_FALSE;

    struct EdgeNumbers
    {
        std::vector<unsigned> inFirst, inSecond;
    };
    Separation separation(GetVertexBuffer()->GetNumberOfVertices());
    std::vector<std::vector<unsigned>> faceNumbers(faces->GetNumberOfPrimitives());
    std::unordered_map<QRTVizUV3DEdge*, EdgeNumbers> edgeNumbers;
    for (unsigned i = 0; i < faces->GetNumberOfPrimitives(); ++i) {
        auto* const face = static_cast<QRTViz3DFace*>(faces->GetPrimitive(i));
        if (!face)
            continue;
        separation.BeginFace();
        const QRTViz3DFaceTrianglesIterator triangles(face);
        for (unsigned k = 0; k < triangles.GetNbIndices(); ++k)
            faceNumbers[i].push_back(separation.GetNumber(triangles.GetIndex(k)));
        QRTViz3DEdge** edges = nullptr;
        unsigned edgeCount = 0;
        if (FAILED(face->GetBorderEdges(edgeCount, edges)))
            continue;
        for (unsigned k = 0; k < edgeCount; ++k) {
            auto* const edge = static_cast<QRTVizUV3DEdge*>(edges[k]);
            if (!edge)
                continue;
            void* inFirst;
            unsigned count, indexType;
            edge->Get(inFirst, count, indexType, 0);
            EdgeNumbers& numbers = edgeNumbers[edge];
            if (edge->GetFace1() == face)
                numbers.inFirst = Renumber(*edge, inFirst, separation);
            if (edge->GetFace2() == face) {
                const void* const inSecond = edge->GetIndicesInFace2();
                numbers.inSecond = Renumber(*edge, inSecond ? inSecond : inFirst, separation);
            }
        }
    }

    const QRTRef<QRTVizVertexBuffer> separated = CopyVertices(separation.sources);
    if (!separated)
        return E_OUTOFMEMORY;
    for (unsigned i = 0; i < faces->GetNumberOfPrimitives(); ++i) {
        auto* const face = static_cast<QRTViz3DFace*>(faces->GetPrimitive(i));
        if (!face)
            continue;
        QRTViz3DFaceTrianglesIterator triangles(face);
        for (unsigned k = 0; k < triangles.GetNbIndices(); ++k) {
            triangles.SetIndex(k, faceNumbers[i][k]);
            if (const float* const normal = face->GetNormal())
                std::copy_n(normal, 3, separated->GetNormals() + std::size_t{3} * faceNumbers[i][k]);
        }
    }
    for (auto& [edge, numbers] : edgeNumbers) {
        if (!numbers.inFirst.empty())
            edge->ChangeIndices(numbers.inFirst.data(), edge->GetSize(), Index32);
        if (!numbers.inSecond.empty())
            edge->ChangeIndicesInFace2(numbers.inSecond.data(), Index32);
        edge->CompressIndices();
    }
    SetExploded();
    SetVertexBuffer(separated.Get());
    JoinFaces();
    return S_OK;
}

void QRTVizUV3DRep::UpdateTextureCoordinates(QRTMappingOperator* mapping)
{
    const QRTVizPrimitiveSet* const faces = GetSet(QRTVizFaces);
    if (!mapping || !GetVertexBuffer() || !faces || FAILED(Explode()) || !GetVertexBuffer()->GetTextures())
        return;
    QRTVizVertexBuffer& buffer = *GetVertexBuffer();
    const auto from = [](float* values, std::size_t place) { return values ? values + place : nullptr; };
    for (unsigned i = 0; i < faces->GetNumberOfPrimitives(); ++i) {
        const auto* const face = static_cast<QRTViz3DFace*>(faces->GetPrimitive(i));
        if (!face || face->GetNVert() == 0)
            continue;
        unsigned first, last;
        face->GetIndicesRange(first, last);
        const int count = static_cast<int>(last - first + 1);
        const std::size_t place = std::size_t{3} * first;
        mapping->ComputeTextureCoordinates(buffer.GetVertices() + place, count, from(buffer.GetNormals(), place), count,
                                           from(buffer.GetUV(), std::size_t{2} * first), buffer.GetUV() ? count : 0,
                                           buffer.GetTextures() + place);
    }
    buffer.ResetStorage();
}
