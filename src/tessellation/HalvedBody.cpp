/*
 * Halves sides of a body's triangles and builds buffer, faces and edges anew from the pieces. The
 * constructor copies the body into plain lists of vertex numbers; Choose then notes which sides to
 * cut and where, and Split applies that to faces and edges alike through GetMiddle, which adds
 * each missing vertex once. New vertices go behind the old ones, whose numbers stay valid, and
 * MakeBuffer derives their remaining values from their two parents. HalveBorder goes through all
 * this once and writes the result back into the body.
 */
#include "tessellation/HalvedBody.h"

#include "basics/QRTVizMetaClass.h"
#include "outlines/EdgeTable.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/compact/PackedIndices.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"
#include "primitives3d/compact/QRTVizPrimitiveSet.h"
#include "tessellation/Chord.h"
#include "tessellation/FloatArrays.h"
#include "tessellation/QRTVizUV3DEdge.h"
#include "tessellation/QRTVizUV3DRep.h"

#include <bit>
#include <numeric>

namespace QRTInternal {

namespace {

// Goes set by set and skips empty slots. The constructor and HalveBorder both walk the body this
// way, so the n-th face found there is also the n-th in _faces.
template <class Use>
void ForEachPrimitive(const QRTVizVertexBufferRep& body, Use use)
{
    for (unsigned s = 0; s < body.GetNbSets(); ++s)
        for (unsigned i = 0; body.GetSet(s) && i < body.GetSet(s)->GetNumberOfPrimitives(); ++i)
            if (QRTVizPrimitive* const primitive = body.GetSet(s)->GetPrimitive(i))
                use(*primitive);
}

} // namespace

HalvedBody::HalvedBody(QRTVizUV3DRep& body) : _body(body), _buffer(*body.GetVertexBuffer())
{
    const std::size_t count = _buffer.GetNumberOfVertices();
    for (std::size_t i = 0; i < count; ++i)
        _points.emplace_back(_buffer.GetVertices() + Dimension * i);
    // Either no normals at all or one for each vertex: those that the buffer lacks are filled up,
    // so that AddVertex and MakeBuffer can index both lists alike.
    for (std::size_t i = 0; _buffer.GetNormals() && i < count; ++i)
        _normals.push_back(i < _buffer.GetNumberOfNormals() ? QRTMathVectorf(_buffer.GetNormals() + Dimension * i)
                                                            : QRTMathVectorf());
    ForEachPrimitive(body, [&](QRTVizPrimitive& primitive) {
        if (primitive.IsAKindOf(QRTVizMetaFace))
            ReadFace(static_cast<QRTViz3DFace&>(primitive));
        else if (primitive.IsAKindOf(QRTVizMetaEdge))
            ReadEdge(static_cast<QRTViz3DEdge&>(primitive));
    });
    std::vector<EdgeTable::Triangle> triangles;
    for (const Face& face : _faces)
        for (std::size_t t = 0; t < face.toLookAt.size(); t += 3)
            triangles.push_back({face.toLookAt[t], face.toLookAt[t + 1], face.toLookAt[t + 2]});
    _places = FindPlaces({_buffer.GetVertices(), Dimension * count}, triangles);
}

void HalvedBody::ReadFace(QRTViz3DFace& face)
{
    Face& read = _faces.emplace_back();
    read.normal = face.GetNormal();
    ForEachTriangle(face, [&](unsigned a, unsigned b, unsigned c, int) {
        for (const unsigned place : {a, b, c})
            read.toLookAt.push_back(place / FloatsOfVertex);
        return false;
    });
}

void HalvedBody::ReadEdge(QRTViz3DEdge& edge)
{
    Edge& read = _edges.emplace_back();
    void* indices;
    unsigned count, indexType;
    edge.Get(indices, count, indexType, 0);
    const PackedIndices list(indices, indexType, count);
    // Packed indices already number vertices; others are offsets into the floats and have to be
    // divided.
    for (unsigned i = 0; i < count; ++i)
        read.vertices.push_back(list.Get(i) / (edge.IsPacked() ? 1 : FloatsOfVertex));
    read.tangents = GetTangents(count, [&](float*& values, unsigned& valueCount, unsigned& isNew) {
        return edge.ComputeTangents(values, valueCount, isNew, _body.GetVertexBuffer(), 0);
    });
}

std::size_t HalvedBody::CountTriangles() const
{
    std::size_t count = 0;
    for (const Face& face : _faces)
        count += (face.whole.size() + face.toLookAt.size()) / 3;
    return count;
}

// --- Halving ---------------------------------------------------------------------------------------------------------

void HalvedBody::Choose(unsigned a, unsigned b, const Chord& chord, bool isCut)
{
    // An earlier entry is left alone, so even a refusal, with isCut false, stands against a later
    // wish to cut.
    _sides.try_emplace(GetSide(a, b), Side{isCut, chord.GetMiddle(), chord.GetTangent()});
}

void HalvedBody::Split()
{
    for (Face& face : _faces)
        Split(face);
    for (Edge& edge : _edges)
        Split(edge);
    // The sides have to live until the edges are done, which take tangents from them. _parents
    // stays, as MakeBuffer needs it for the vertices of all rounds.
    _sides.clear();
    _middles.clear();
}

// Finds the decision by places, but the vertex by numbers. If one face has vertices 3 and 7 where
// another has 12 and 15, both find the same Side, yet each gets a middle vertex of its own, so
// different normals stay apart. None: the side isn't cut.
unsigned HalvedBody::GetMiddle(unsigned a, unsigned b)
{
    const auto side = _sides.find(GetSide(a, b));
    if (side == _sides.end() || !side->second.isCut)
        return None;
    const auto [middle, isNew] = _middles.try_emplace(GetPair(a, b), None);
    if (isNew)
        middle->second = AddVertex(a, b, side->second);
    return middle->second;
}

// Extends _points, _parents, _places and any _normals by one entry each, which keeps them in step.
// The first middle of a side lends its number as place to the later ones, so in another round they
// count as standing together.
unsigned HalvedBody::AddVertex(unsigned a, unsigned b, Side& side)
{
    const auto number = static_cast<unsigned>(_points.size());
    _points.push_back(side.middle);
    if (!_normals.empty()) {
        _normals.push_back(_normals[a] + _normals[b]);
        _normals.back().Normalize();
    }
    _parents.push_back({a, b});
    if (side.place == None)
        side.place = number;
    _places.push_back(side.place);
    return number;
}

// Makes two, three or four triangles of one, depending on how many sides are cut. Those without a
// cut go to whole and aren't looked at again. Corners are only rotated, never swapped, so the
// pieces run the same way round as their triangle.
void HalvedBody::Split(Face& face)
{
    std::vector<unsigned> split;
    const auto add = [&](unsigned a, unsigned b, unsigned c) { split.insert(split.end(), {a, b, c}); };
    for (std::size_t t = 0; t < face.toLookAt.size(); t += 3) {
        std::array<unsigned, 3> corners, middles; // of the side that begins at the corner
        std::copy_n(&face.toLookAt[t], 3, corners.begin());
        for (std::size_t i = 0; i < 3; ++i)
            middles[i] = GetMiddle(corners[i], corners[(i + 1) % 3]);
        const auto cutCount = 3 - std::ranges::count(middles, None);
        const auto turn = [&](std::size_t first) {
            std::rotate(corners.begin(), corners.begin() + first, corners.end());
            std::rotate(middles.begin(), middles.begin() + first, middles.end());
        };
        if (cutCount == 0) {
            face.whole.insert(face.whole.end(), corners.begin(), corners.end());
            continue;
        }
        // One cut: turned until the cut side is ab. Two cuts: until the side left whole is ca. If
        // middles is {None, 8, 9}, the first corner becomes (0 + 1) % 3 = 1, and None moves to the
        // end.
        if (cutCount == 1)
            turn(std::ranges::find_if(middles, [](unsigned middle) { return middle != None; }) - middles.begin());
        else if (cutCount == 2)
            turn((std::ranges::find(middles, None) - middles.begin() + 1) % 3);
        const auto [a, b, c] = corners;
        const auto [ab, bc, ca] = middles;
        if (cutCount == 1) {
            add(a, ab, c);
            add(ab, b, c);
        } else if (cutCount == 2) {
            add(ab, b, bc);
            // Without the corner at b, the quadrangle a, ab, bc, c is left. Its shorter diagonal
            // divides it, to keep the triangles from getting thin.
            const auto getLength = [&](unsigned from, unsigned to) {
                return (_points[to] - _points[from]).SquaredLength();
            };
            const bool isFromCorner = getLength(a, bc) < getLength(ab, c);
            add(a, ab, isFromCorner ? bc : c);
            add(isFromCorner ? a : ab, bc, c);
        } else {
            add(a, ab, ca);
            add(ab, b, bc);
            add(ca, bc, c);
            add(ab, bc, ca);
        }
    }
    face.toLookAt = std::move(split);
}

// Puts the middles between the vertices of the line, so n vertices become 2n - 1 at most.
// Tangents, if there are any, grow along with them, one for each vertex.
void HalvedBody::Split(Edge& edge)
{
    Edge split;
    for (std::size_t i = 0; i < edge.vertices.size(); ++i) {
        const unsigned vertex = edge.vertices[i], middle = i > 0 ? GetMiddle(edge.vertices[i - 1], vertex) : None;
        if (middle != None) {
            split.vertices.push_back(middle);
            if (!edge.tangents.empty())
                split.tangents.push_back(_sides.find(GetSide(edge.vertices[i - 1], vertex))->second.tangent);
        }
        split.vertices.push_back(vertex);
        if (!edge.tangents.empty())
            split.tangents.push_back(edge.tangents[i]);
    }
    edge = std::move(split);
}

// --- What becomes of it ----------------------------------------------------------------------------------------------

QRTRef<QRTVizVertexBuffer> HalvedBody::MakeBuffer() const
{
    const auto made = QRTMake<QRTVizOptimizedVertexBuffer>();
    const auto count = static_cast<unsigned>(_points.size());
    if (FAILED(made->Allocate(count, static_cast<unsigned>(_normals.size()), _buffer.GetTextures() != nullptr,
                              Dimension, _buffer.HasUV(), _buffer.HasTangents() && _buffer.HasBinormals(), 1)))
        return nullptr;
    std::copy_n(_points[0].Data(), Dimension * count, made->GetVertices());
    if (!_normals.empty())
        std::copy_n(_normals[0].Data(), Dimension * count, made->GetNormals());
    // Old vertices are copied, new ones get the mean of their parents, read from the new array.
    // That needs the order of numbers: with 4 old vertices, 4 may come from {0, 1} and 5 from {4,
    // 2}, and 4 is written by then.
    const auto fill = [&](const float* from, std::size_t width, float* to, std::size_t step) {
        const std::size_t oldCount = count - _parents.size();
        for (std::size_t i = 0; from && to && i < count; ++i)
            for (std::size_t k = 0; k < width; ++k)
                to[step * i + k] =
                    i < oldCount
                        ? from[width * i + k]
                        : (to[step * _parents[i - oldCount][0] + k] + to[step * _parents[i - oldCount][1] + k]) / 2;
    };
    fill(_buffer.GetTextures(), _buffer.GetNumberOfTextureCoordinates(), made->GetTextures(), Dimension);
    fill(_buffer.GetUV(), 2, made->GetUV(), 2);
    fill(_buffer.GetTangents(), Dimension, made->GetTangents(), Dimension);
    fill(_buffer.GetBinormals(), Dimension, made->GetBinormals(), Dimension);
    return QRTRef<QRTVizVertexBuffer>(made.Get());
}

QRTViz3DFace HalvedBody::MakeFace(const Face& face)
{
    std::vector<unsigned> corners = face.whole;
    corners.insert(corners.end(), face.toLookAt.begin(), face.toLookAt.end());
    QRTViz3DFace made(corners.data(), static_cast<unsigned>(corners.size() / 3), nullptr, 0, nullptr, nullptr, 0,
                      nullptr, Index32, face.normal, 1);
    made.CompressIndices();
    return made;
}

// The sides must use the vertex numbers of this body, and its edges must be of type
// QRTVizUV3DEdge, to which they are cast unchecked.
QRTRef<QRTVizVertexBuffer> HalvedBody::HalveBorder(const std::vector<QRTVizUV3DFace::Rim>& sides)
{
    for (const auto& [vertices, tangents] : sides) {
        const auto [a, b] = vertices;
        Choose(a, b, Chord::OfCurve(_points[a], _points[b], QRTMathVector(tangents[0]), QRTMathVector(tangents[1])),
               true);
    }
    std::vector<QRTViz3DFace*> faces;
    std::vector<QRTVizUV3DEdge*> edges;
    ForEachPrimitive(_body, [&](QRTVizPrimitive& primitive) {
        if (primitive.IsAKindOf(QRTVizMetaFace))
            faces.push_back(static_cast<QRTViz3DFace*>(&primitive));
        else if (primitive.IsAKindOf(QRTVizMetaEdge))
            edges.push_back(static_cast<QRTVizUV3DEdge*>(&primitive));
    });
    for (const QRTVizUV3DEdge* const edge : edges) { // as their second faces know them
        // An edge without a second list gets an empty entry all the same, since the second list of
        // edge i is looked up at edges.size() + i: with 5 edges, that of edge 2 is _edges[7].
        Edge& inSecond = _edges.emplace_back();
        if (const void* const indices = edge->GetIndicesInFace2()) {
            inSecond.vertices.resize(edge->GetSize());
            PackedIndices(const_cast<void*>(indices), edge->GetIndexType(), edge->GetSize())
                .CopyTo(inSecond.vertices.data(), Index32);
        }
    }
    Split();
    // Without a buffer neither loop runs, and the body stays as it was.
    const QRTRef<QRTVizVertexBuffer> buffer = MakeBuffer();
    for (std::size_t i = 0; buffer && i < faces.size(); ++i)
        *faces[i] = MakeFace(_faces[i]);
    for (std::size_t i = 0; buffer && i < edges.size(); ++i) {
        const Edge &halved = _edges[i], &inSecond = _edges[edges.size() + i];
        // The same length means that no side of it was cut, so its indices also fit the new
        // buffer.
        if (halved.vertices.size() == edges[i]->GetSize())
            continue;
        edges[i]->ChangeIndices(halved.vertices.data(), static_cast<unsigned>(halved.vertices.size()), Index32);
        if (!inSecond.vertices.empty())
            edges[i]->ChangeIndicesInFace2(inSecond.vertices.data(), Index32);
        edges[i]->CompressIndices();
        std::vector<QRTMathVectorf> tangents(halved.tangents.begin(), halved.tangents.end());
        if (edges[i]->HasExplicitTangents() && !tangents.empty())
            static_cast<QRTVizUV3DStdEdgeWithShortTangents*>(edges[i])->SetTangents(tangents[0].Data());
    }
    return buffer;
}

} // namespace QRTInternal
