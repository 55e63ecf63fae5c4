#include "tessellation/OrdinaryCopy.h"

#include "basics/QRTVizMetaClass.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DLine.h"
#include "primitives3d/compact/QRTVizExtendedPrimitiveSet.h"
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"
#include "primitives3d/compact/QRTVizRefinementLevel.h"
#include "primitives3d/compact/QRTVizSimplePrimitiveSet.h"
#include "reps3d/QRTMonoWireRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "system/As.h"
#include "tessellation/ArcHeight.h"
#include "tessellation/FloatArrays.h"
#include "tessellation/QRTVizMonoWireRep.h"
#include "tessellation/QRTVizUV3DRep.h"
#include "tessellation/QRTVizUVServices.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <memory>
#include <numeric>
#include <unordered_map>
#include <vector>

// Sides that are too long are halved, all of a body at once, and that again and again. Whoever shares a side gets the
// same point on it, so faces and edges go on meeting.

namespace QRTInternal {

namespace {

/// How far chords may be off their curves.
class Accuracy
{
public:
    explicit Accuracy(const QRT3DBoundingSphere& bounds)
    {
        const float ofSize = QRTGet3DProportionnalAccuracy() / 100 * bounds.GetRadius(); // as for arcs
        const bool isFixed = QRTGet3DAccuracyMode() == 1 || !(ofSize > 0);
        _allowed = isFixed ? QRTGet3DFixedAccuracy() : ofSize;
        _finest = ofSize > 0 ? std::min(_allowed, ofSize) : _allowed;
    }
    float Get(std::size_t pieceCount) const { return pieceCount < Few ? _finest : _allowed; }

    /// Calls halve(sag) for as long as there are chords that are off by more, and answers whether there were any.
    template <class Halve, class Count>
    bool ForEachStep(float greatestDeviation, Halve halve, Count count) const
    {
        constexpr float Unknown = 0x1p63f;
        constexpr int MostSteps = 8;
        int steps = 0;
        for (float sag = greatestDeviation / DeviationOfSag;
             steps < MostSteps && greatestDeviation < Unknown && count() < Most && sag > Get(count()); ++steps) {
            halve(Get(count()));
            sag /= 4;
        }
        return steps > 0;
    }

    /// The height of an arc, in that which the refinement measures at the ends of its chord.
    static constexpr float DeviationOfSag = 4;

private:
    static constexpr std::size_t Few = 250, Most = 250'000; // triangles or segments

    float _allowed, _finest;
};

// --- Chords ----------------------------------------------------------------------------------------------------------

/// A side, and how much of it goes along the curve or surface at each of its ends. From both ends it has the same middle,
/// to the last bit.
class Chord
{
public:
    static Chord OfCurve(const QRTMathPointf& first, const QRTMathPointf& last, QRTMathVector tangentAtFirst,
                         QRTMathVector tangentAtLast)
    {
        const QRTMathVector way(last - first);
        FillTangentsAtCorners(way, tangentAtFirst, tangentAtLast);
        const auto along = [&](const QRTMathVector& tangent) {
            return tangent.SquaredLength() > 0 ? way * tangent * tangent : way;
        };
        return {first, last, along(tangentAtFirst), along(tangentAtLast),
                GetCosineOfTurn(way, tangentAtFirst, tangentAtLast)};
    }
    static Chord OfSurface(const QRTMathPointf& first, const QRTMathPointf& last, const QRTMathVectorf& normalAtFirst,
                           const QRTMathVectorf& normalAtLast)
    {
        const QRTMathVector way(last - first), atFirst(normalAtFirst), atLast(normalAtLast);
        return {first, last, way - way * atFirst * atFirst, way - way * atLast * atLast, atFirst * atLast};
    }

    bool IsOffBy(float sag) const
    {
        const double most = double{sag} * Accuracy::DeviationOfSag;
        return (_way - _alongFirst).SquaredLength() > most * most || (_way - _alongLast).SquaredLength() > most * most;
    }
    /// Of the curve that the views show, too.
    QRTMathPointf GetMiddle() const
    {
        return QRTMathPointf(_middle + (_alongFirst - _alongLast) * (GetStretchOfArc(_cosine) / 8));
    }
    QRTMathVector GetTangent() const
    {
        QRTMathVector tangent = 2 * _way - (_alongFirst + _alongLast) / 3;
        tangent.Normalize();
        return tangent;
    }

private:
    Chord(const QRTMathPointf& first, const QRTMathPointf& last, const QRTMathVector& alongFirst,
          const QRTMathVector& alongLast, double cosine)
        : _middle((double{first.x} + last.x) / 2, (double{first.y} + last.y) / 2, (double{first.z} + last.z) / 2),
          _way(last - first),
          _alongFirst(alongFirst),
          _alongLast(alongLast),
          _cosine(cosine)
    {}

    QRTMathPoint _middle; // of the straight side
    QRTMathVector _way, _alongFirst, _alongLast;
    double _cosine; // of the turn from one end to the other
};

/// Of an edge or a line, for each point. Empty: it doesn't know its curve.
template <class Compute>
std::vector<QRTMathVector> GetTangents(unsigned pointCount, Compute compute)
{
    std::vector<float> room(Dimension * pointCount);
    float* tangents = room.data();
    unsigned count = pointCount, isNew = 0;
    const HRESULT result = compute(tangents, count, isNew);
    const std::unique_ptr<float[]> made(isNew ? tangents : nullptr);
    std::vector<QRTMathVector> found;
    for (std::size_t i = 0; SUCCEEDED(result) && count == pointCount && i < count; ++i)
        found.push_back(VectorAt(tangents + Dimension * i));
    return found;
}

// --- Lines -----------------------------------------------------------------------------------------------------------

/// Null: it is fine as it is.
QRTViz3DLine* MakeFiner(QRTViz3DLine& line, const Accuracy& accuracy, float deviation)
{
    constexpr unsigned Polyline = 1;
    float* floats = nullptr;
    unsigned count = 0, kind = 0;
    line.Get(&floats, &count, &kind);
    if (kind != Polyline || count < 2)
        return nullptr;
    std::vector<QRTMathVector> tangents =
        GetTangents(count, [&](float*& values, unsigned& valueCount, unsigned& isNew) {
            return line.ComputeTangents(values, valueCount, isNew, 0);
        });
    if (tangents.empty())
        return nullptr;
    std::vector<QRTMathPointf> points;
    for (std::size_t i = 0; i < count; ++i)
        points.emplace_back(floats + Dimension * i);

    const auto halve = [&](float sag) {
        std::vector<QRTMathPointf> finer = {points[0]};
        std::vector<QRTMathVector> ofFiner = {tangents[0]};
        for (std::size_t i = 1; i < points.size(); ++i) {
            const Chord chord = Chord::OfCurve(points[i - 1], points[i], tangents[i - 1], tangents[i]);
            if (chord.IsOffBy(sag)) {
                finer.push_back(chord.GetMiddle());
                ofFiner.push_back(chord.GetTangent());
            }
            finer.push_back(points[i]);
            ofFiner.push_back(tangents[i]);
        }
        points = std::move(finer);
        tangents = std::move(ofFiner);
    };
    if (!accuracy.ForEachStep(deviation, halve, [&] { return points.size(); }))
        return nullptr;
    return new QRTViz3DLine(points[0].Data(), static_cast<unsigned>(points.size()), kind, 1, 0);
}

// --- Bodies ----------------------------------------------------------------------------------------------------------

class BodyCutter
{
public:
    BodyCutter(QRTVizUV3DRep& body, const Accuracy& accuracy);
    bool Cut();                             ///< false: there was nothing to cut
    QRTVizVertexBufferRep* MakeRep() const; ///< null: no memory

private:
    static constexpr unsigned None = ~0u;

    struct Face
    {
        const float* normal;                   // null: it is round
        std::vector<unsigned> whole, toLookAt; // triangles, by their vertices
    };
    struct Edge
    {
        std::vector<unsigned> vertices;
        std::vector<QRTMathVector> tangents; // at each, if it knows its curve
    };
    struct Side
    {
        bool isCut;
        QRTMathPointf middle;
        QRTMathVector tangent;
        unsigned place = None; // of the middle, once somebody has it
    };

    void FindPlaces();
    void ReadFace(QRTViz3DFace& face);
    void ReadEdge(QRTViz3DEdge& edge);

    void Halve(float sag);
    void Judge(const Edge& edge, float sag);
    void Judge(const Face& face, float sag);
    void Split(Face& face);
    void Split(Edge& edge);
    unsigned GetMiddle(unsigned a, unsigned b);
    unsigned AddVertex(unsigned a, unsigned b, Side& side);
    std::size_t CountTriangles() const;

    std::uint64_t GetSide(unsigned a, unsigned b) const { return GetPair(_places[a], _places[b]); }
    static std::uint64_t GetPair(unsigned a, unsigned b)
    {
        return std::uint64_t{std::min(a, b)} << 32 | std::max(a, b);
    }

    QRTRef<QRTVizVertexBuffer> MakeBuffer() const;
    QRTVizPrimitive* MakePrimitive(QRTVizPrimitive& primitive, const Face*& face, const Edge*& edge) const;

    QRTVizUV3DRep& _body;
    const QRTVizVertexBuffer& _buffer;
    const Accuracy _accuracy;
    std::vector<Face> _faces; // in their order in the sets
    std::vector<Edge> _edges;

    std::vector<QRTMathPointf> _points;
    std::vector<QRTMathVectorf> _normals;
    std::vector<std::array<unsigned, 2>> _parents; // of the new vertices
    std::vector<unsigned> _places;                 // of each vertex: the first one that stands there

    std::unordered_map<std::uint64_t, Side> _sides;       // by the places of their ends
    std::unordered_map<std::uint64_t, unsigned> _middles; // by the vertices
};

template <class Use>
void ForEachPrimitive(const QRTVizVertexBufferRep& body, Use use)
{
    for (unsigned s = 0; s < body.GetNbSets(); ++s)
        for (unsigned i = 0; body.GetSet(s) && i < body.GetSet(s)->GetNumberOfPrimitives(); ++i)
            if (QRTVizPrimitive* const primitive = body.GetSet(s)->GetPrimitive(i))
                use(*primitive);
}

BodyCutter::BodyCutter(QRTVizUV3DRep& body, const Accuracy& accuracy)
    : _body(body), _buffer(*body.GetVertexBuffer()), _accuracy(accuracy)
{
    const std::size_t count = _buffer.GetNumberOfVertices();
    for (std::size_t i = 0; i < count; ++i)
        _points.emplace_back(_buffer.GetVertices() + Dimension * i);
    for (std::size_t i = 0; _buffer.GetNormals() && i < count; ++i)
        _normals.push_back(i < _buffer.GetNumberOfNormals() ? QRTMathVectorf(_buffer.GetNormals() + Dimension * i)
                                                            : QRTMathVectorf());
    FindPlaces();
    ForEachPrimitive(body, [&](QRTVizPrimitive& primitive) {
        if (primitive.IsAKindOf(QRTVizMetaFace))
            ReadFace(static_cast<QRTViz3DFace&>(primitive));
        else if (primitive.IsAKindOf(QRTVizMetaEdge))
            ReadEdge(static_cast<QRTViz3DEdge&>(primitive));
    });
}

void BodyCutter::FindPlaces()
{
    const auto getBits = [this](unsigned i) {
        const auto bits = [](float value) { return std::bit_cast<std::uint32_t>(value + 0); }; // one zero
        return std::array{bits(_points[i].x), bits(_points[i].y), bits(_points[i].z)};
    };
    std::vector<unsigned> order(_points.size());
    std::iota(order.begin(), order.end(), 0u);
    std::ranges::sort(order, {}, getBits);
    _places.resize(_points.size());
    for (std::size_t i = 0; i < order.size(); ++i)
        _places[order[i]] = i > 0 && getBits(order[i]) == getBits(order[i - 1]) ? _places[order[i - 1]] : order[i];
}

void BodyCutter::ReadFace(QRTViz3DFace& face)
{
    Face& read = _faces.emplace_back();
    read.normal = face.GetNormal();
    ForEachTriangle(face, [&](unsigned a, unsigned b, unsigned c, int) {
        for (const unsigned place : {a, b, c})
            read.toLookAt.push_back(place / FloatsOfVertex);
        return false;
    });
}

void BodyCutter::ReadEdge(QRTViz3DEdge& edge)
{
    Edge& read = _edges.emplace_back();
    void* indices;
    unsigned count, indexType;
    edge.Get(indices, count, indexType, 0);
    const PackedIndices list(indices, indexType, count);
    for (unsigned i = 0; i < count; ++i)
        read.vertices.push_back(list.Get(i) / (edge.IsPacked() ? 1 : FloatsOfVertex));
    read.tangents = GetTangents(count, [&](float*& values, unsigned& valueCount, unsigned& isNew) {
        return edge.ComputeTangents(values, valueCount, isNew, _body.GetVertexBuffer(), 0);
    });
}

std::size_t BodyCutter::CountTriangles() const
{
    std::size_t count = 0;
    for (const Face& face : _faces)
        count += (face.whole.size() + face.toLookAt.size()) / 3;
    return count;
}

bool BodyCutter::Cut()
{
    return _accuracy.ForEachStep(
        _body.GetMesh0Quality(), [this](float sag) { Halve(sag); }, [this] { return CountTriangles(); });
}

/// The edges say how their faces meet; where there is none, the rounder face does.
void BodyCutter::Halve(float sag)
{
    _sides.clear();
    _middles.clear();
    for (const Edge& edge : _edges)
        Judge(edge, sag);
    for (const Face& face : _faces)
        Judge(face, sag);
    for (Face& face : _faces)
        Split(face);
    for (Edge& edge : _edges)
        Split(edge);
}

void BodyCutter::Judge(const Edge& edge, float sag)
{
    for (std::size_t i = 1; i < edge.tangents.size(); ++i) {
        const unsigned a = edge.vertices[i - 1], b = edge.vertices[i];
        const Chord chord = Chord::OfCurve(_points[a], _points[b], edge.tangents[i - 1], edge.tangents[i]);
        _sides.try_emplace(GetSide(a, b), Side{chord.IsOffBy(sag), chord.GetMiddle(), chord.GetTangent()});
    }
}

void BodyCutter::Judge(const Face& face, float sag)
{
    if (face.normal || _normals.empty())
        return;
    for (std::size_t i = 0; i < face.toLookAt.size(); ++i) {
        const unsigned a = face.toLookAt[i], b = face.toLookAt[i % 3 == 2 ? i - 2 : i + 1];
        const Chord chord = Chord::OfSurface(_points[a], _points[b], _normals[a], _normals[b]);
        if (chord.IsOffBy(sag))
            _sides.try_emplace(GetSide(a, b), Side{true, chord.GetMiddle(), chord.GetTangent()});
    }
}

unsigned BodyCutter::GetMiddle(unsigned a, unsigned b)
{
    const auto side = _sides.find(GetSide(a, b));
    if (side == _sides.end() || !side->second.isCut)
        return None;
    const auto [middle, isNew] = _middles.try_emplace(GetPair(a, b), None);
    if (isNew)
        middle->second = AddVertex(a, b, side->second);
    return middle->second;
}

unsigned BodyCutter::AddVertex(unsigned a, unsigned b, Side& side)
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

void BodyCutter::Split(Face& face)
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

void BodyCutter::Split(Edge& edge)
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

// --- The copy --------------------------------------------------------------------------------------------------------

QRTRef<QRTVizVertexBuffer> BodyCutter::MakeBuffer() const
{
    const auto made = QRTMake<QRTVizOptimizedVertexBuffer>();
    const auto count = static_cast<unsigned>(_points.size());
    if (FAILED(made->Allocate(count, static_cast<unsigned>(_normals.size()), _buffer.GetTextures() != nullptr,
                              Dimension, _buffer.HasUV(), _buffer.HasTangents() && _buffer.HasBinormals(), 1)))
        return nullptr;
    std::copy_n(_points[0].Data(), Dimension * count, made->GetVertices());
    if (!_normals.empty())
        std::copy_n(_normals[0].Data(), Dimension * count, made->GetNormals());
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

QRTVizPrimitive* BodyCutter::MakePrimitive(QRTVizPrimitive& primitive, const Face*& face, const Edge*& edge) const
{
    if (primitive.IsAKindOf(QRTVizMetaFace)) {
        std::vector<unsigned> corners = face->whole;
        corners.insert(corners.end(), face->toLookAt.begin(), face->toLookAt.end());
        auto* const made = new QRTViz3DFace(corners.data(), static_cast<unsigned>(corners.size() / 3), nullptr, 0,
                                            nullptr, nullptr, 0, nullptr, Index32, face++->normal, 1);
        made->CompressIndices();
        return made;
    }
    if (primitive.IsAKindOf(QRTVizMetaEdge)) {
        const std::vector<unsigned>& vertices = edge++->vertices;
        auto* const made =
            new QRTViz3DEdge(vertices.data(), static_cast<unsigned>(vertices.size()), Index32, 1, 1, 1, 0);
        made->CompressIndices();
        return made;
    }
    QRTVizPrimitive* finer = nullptr;
    if (primitive.IsAKindOf(QRTVizMetaCurve))
        finer = MakeFiner(static_cast<QRTViz3DLine&>(primitive), _accuracy, _body.GetMesh0Quality());
    return finer ? finer : primitive.Duplicate();
}

QRTVizVertexBufferRep* BodyCutter::MakeRep() const
{
    struct Made : QRTVizVertexBufferRep
    {
        using QRTVizVertexBufferRep::AddLOD;
        using QRTVizVertexBufferRep::QRTVizVertexBufferRep;
    };
    const QRTRef<QRTVizVertexBuffer> buffer = MakeBuffer();
    if (!buffer)
        return nullptr;
    const Face* face = _faces.data();
    const Edge* edge = _edges.data();
    auto** const sets = new QRTVizPrimitiveSet*[_body.GetNbSets()];
    for (unsigned s = 0; s < _body.GetNbSets(); ++s) {
        const QRTVizPrimitiveSet& set = *_body.GetSet(s);
        const unsigned count = set.GetNumberOfPrimitives();
        auto** const primitives = new QRTVizPrimitive*[count];
        for (unsigned i = 0; i < count; ++i) {
            QRTVizPrimitive* const primitive = set.GetPrimitive(i);
            primitives[i] = primitive ? MakePrimitive(*primitive, face, edge) : nullptr;
        }
        if (const QRTGraphicAttributeSet* const look = set.GetGraphicAttributeSet()) {
            sets[s] = new QRTVizSimplePrimitiveSet(count, primitives, look, set.GetGeomType(), 0);
            continue;
        }
        auto* const looks = new QRTGraphicAttributeSet[count];
        for (unsigned i = 0; i < count; ++i)
            if (const QRTGraphicAttributeSet* const look = set.GetGraphicAttributeSet(i))
                looks[i] = *look;
        sets[s] = new QRTVizExtendedPrimitiveSet(count, primitives, looks, set.GetGeomType(), 0);
    }
    auto* const made = new Made(buffer.Get(), _body.GetNbSets(), sets);
    made->SetSag(_body.GetSag());
    made->SetBoundingElement(_body.GetBoundingElement());
    made->SetGraphicAttributeSet(_body.GetGraphicAttributeSet());
    for (unsigned i = 0; i < _body.NumberOfLODs(); ++i) // over the vertices that were there before
        if (_body.LODFace(i))
            made->AddLOD(new QRTViz3DFace(*_body.LODFace(i)), *_body.LODAttribute(i), _body.LODSag(i));
    return made;
}

} // namespace

QRTRep* MakeOrdinaryCopy(QRTRep& rep)
{
    if (auto* const wire = As<QRTVizMonoWireRep>(&rep)) {
        QRTVizRefinementLevel finer;
        if (wire->GetWireEdge())
            finer.AddPrimitive(QRTVizWires, MakeFiner(*wire->GetWireEdge(), Accuracy(wire->GetBoundingElement()),
                                                      wire->GetMesh0Quality()));
        QRTMonoWireRep* made = nullptr;
        QRTVizCreateMonoWireRepFromRefinedUVRep(*wire, finer, made);
        return made;
    }
    auto* const body = As<QRTVizUV3DRep>(&rep);
    if (!body || !body->GetVertexBuffer() || !body->GetVertexBuffer()->GetVertices())
        return nullptr;
    BodyCutter cutter(*body, Accuracy(body->GetBoundingElement()));
    return cutter.Cut() ? cutter.MakeRep() : nullptr;
}

} // namespace QRTInternal
