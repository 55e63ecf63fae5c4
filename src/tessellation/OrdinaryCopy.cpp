/*
 * Makes copies of wires and bodies whose chords have been cut until they lie close enough to their
 * curves. MakeOrdinaryCopy derives an Accuracy from the bounding sphere, and this sets both the
 * target and the number of passes. A wire goes through MakeFiner, a body through BodyCutter: Cut
 * runs the passes, then MakeRep rebuilds the sets over the new vertices. In a body each pass
 * judges edges and faces before anything is split, so that triangles agree on the sides they
 * share.
 */
#include "tessellation/OrdinaryCopy.h"

#include "basics/QRTVizMetaClass.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DLine.h"
#include "primitives3d/compact/QRTVizExtendedPrimitiveSet.h"
#include "primitives3d/compact/QRTVizRefinementLevel.h"
#include "primitives3d/compact/QRTVizSimplePrimitiveSet.h"
#include "reps3d/QRTMonoWireRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "system/As.h"
#include "tessellation/Chord.h"
#include "tessellation/HalvedBody.h"
#include "tessellation/QRTVizMonoWireRep.h"
#include "tessellation/QRTVizUV3DRep.h"
#include "tessellation/QRTVizUVServices.h"

#include <algorithm>
#include <vector>

// Sides that are too long are halved, all of a body at once, and that again and again.

namespace QRTInternal {

namespace {

/// How far chords may be off their curves.
class Accuracy
{
public:
    // With a proportional accuracy of 0.2 and a radius of 50, ofSize is 0.1. If the fixed mode
    // allows 0.5, _allowed is 0.5 and _finest 0.1; in the proportional mode both are 0.1.
    explicit Accuracy(const QRT3DBoundingSphere& bounds)
    {
        const float ofSize = QRTGet3DProportionnalAccuracy() / 100 * bounds.GetRadius(); // as for arcs
        // Negated so that a NaN falls back to the fixed accuracy just as a radius of zero does.
        const bool isFixed = QRTGet3DAccuracyMode() == 1 || !(ofSize > 0);
        _allowed = isFixed ? QRTGet3DFixedAccuracy() : ofSize;
        // In the fixed mode a large body can have an ofSize above the fixed accuracy; the minimum
        // keeps that from making it coarser.
        _finest = ofSize > 0 ? std::min(_allowed, ofSize) : _allowed;
    }
    float Get(std::size_t pieceCount) const { return pieceCount < Few ? _finest : _allowed; }

    /// Calls halve(sag) for as long as there are chords that are off by more, and answers whether there were any.
    template <class Halve, class Count>
    bool ForEachStep(float greatestDeviation, Halve halve, Count count) const
    {
        constexpr float Unknown = 0x1p63f;
        constexpr int MostSteps = 8;
        // The count is asked anew before each step, because the last one changed it. Most
        // therefore bounds where a step may start, not what comes out of it, and the target
        // relaxes once there are 250 pieces.
        int steps = 0;
        for (float sag = greatestDeviation / Chord::DeviationOfSag;
             steps < MostSteps && greatestDeviation < Unknown && count() < Most && sag > Get(count()); ++steps) {
            halve(Get(count()));
            // The largest sag is estimated, not measured again: halving a chord leaves about a
            // quarter of it. From 1.0 with a target of 0.1, steps run at 1.0 and 0.25, and 0.0625
            // ends the loop.
            sag /= 4;
        }
        return steps > 0;
    }

private:
    static constexpr std::size_t Few = 250, Most = 250'000; // triangles or segments

    float _allowed, _finest;
};

// --- Lines -----------------------------------------------------------------------------------------------------------

/// Null: it is fine as it is.
QRTViz3DLine* MakeFiner(QRTViz3DLine& line, const Accuracy& accuracy, float deviation)
{
    constexpr unsigned Polyline = 1;
    float* floats = nullptr;
    unsigned count = 0, kind = 0;
    line.Get(&floats, &count, &kind);
    // The loop below takes each point and the next as a chord, so it needs this kind and at least
    // two points.
    if (kind != Polyline || count < 2)
        return nullptr;
    std::vector<QRTMathVector> tangents =
        GetTangents(count, [&](float*& values, unsigned& valueCount, unsigned& isNew) {
            return line.ComputeTangents(values, valueCount, isNew, 0);
        });
    // Without tangents nothing tells how the curve runs between two points.
    if (tangents.empty())
        return nullptr;
    std::vector<QRTMathPointf> points;
    for (std::size_t i = 0; i < count; ++i)
        points.emplace_back(floats + Dimension * i);

    // One pass. Points and tangents are rebuilt together, since the next pass reads both by the
    // same index. Old points stay, and a segment gets at most one new point: three points with
    // only the first chord off become four.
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

class BodyCutter : HalvedBody
{
public:
    BodyCutter(QRTVizUV3DRep& body, const Accuracy& accuracy) : HalvedBody(body), _accuracy(accuracy) {}
    bool Cut();                             ///< false: there was nothing to cut
    QRTVizVertexBufferRep* MakeRep() const; ///< null: no memory

private:
    void Halve(float sag);
    void Judge(const Edge& edge, float sag);
    void Judge(const Face& face, float sag);
    QRTVizPrimitive* MakePrimitive(QRTVizPrimitive& primitive, const Face*& face, const Edge*& edge) const;

    const Accuracy _accuracy;
};

bool BodyCutter::Cut()
{
    return _accuracy.ForEachStep(
        _body.GetMesh0Quality(), [this](float sag) { Halve(sag); }, [this] { return CountTriangles(); });
}

/// The edges say how their faces meet; where there is none, the rounder face does.
void BodyCutter::Halve(float sag)
{
    // Edges report each segment they judge, the fine ones too, while faces report only sides that
    // are off. Split acts on what was chosen, so it has to come last.
    for (const Edge& edge : _edges)
        Judge(edge, sag);
    for (const Face& face : _faces)
        Judge(face, sag);
    Split();
}

void BodyCutter::Judge(const Edge& edge, float sag)
{
    // An edge without tangents is passed over, as the loop then ends at once.
    for (std::size_t i = 1; i < edge.tangents.size(); ++i) {
        const unsigned a = edge.vertices[i - 1], b = edge.vertices[i];
        const Chord chord = Chord::OfCurve(_points[a], _points[b], edge.tangents[i - 1], edge.tangents[i]);
        Choose(a, b, chord, chord.IsOffBy(sag));
    }
}

void BodyCutter::Judge(const Face& face, float sag)
{
    // One normal for the whole face means that it is flat, so its chords can't be off. Without
    // normals at the points there is nothing to read below.
    if (face.normal || _normals.empty())
        return;
    for (std::size_t i = 0; i < face.toLookAt.size(); ++i) {
        // Corners come in threes, and the last of a triangle leads back to its first: 3, 4, 5 are
        // paired with 4, 5, 3.
        const unsigned a = face.toLookAt[i], b = face.toLookAt[i % 3 == 2 ? i - 2 : i + 1];
        const Chord chord = Chord::OfSurface(_points[a], _points[b], _normals[a], _normals[b]);
        if (chord.IsOffBy(sag))
            Choose(a, b, chord, true);
    }
}

// --- The copy --------------------------------------------------------------------------------------------------------

QRTVizPrimitive* BodyCutter::MakePrimitive(QRTVizPrimitive& primitive, const Face*& face, const Edge*& edge) const
{
    // Moves the caller's cursor on. Faces and edges must be listed in the order in which MakeRep
    // walks the sets, or all later ones would get the wrong shape.
    if (primitive.IsAKindOf(QRTVizMetaFace))
        return new QRTViz3DFace(MakeFace(*face++));
    if (primitive.IsAKindOf(QRTVizMetaEdge)) {
        const std::vector<unsigned>& vertices = edge++->vertices;
        auto* const made =
            new QRTViz3DEdge(vertices.data(), static_cast<unsigned>(vertices.size()), Index32, 1, 1, 1, 0);
        made->CompressIndices();
        return made;
    }
    QRTVizPrimitive* finer = nullptr;
    // A line is judged by its own number of points, not by the triangles of the body.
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
    // These run on through all sets, since the lists are those of the whole body.
    const Face* face = _faces.data();
    const Edge* edge = _edges.data();
    auto** const sets = new QRTVizPrimitiveSet*[_body.GetNbSets()];
    for (unsigned s = 0; s < _body.GetNbSets(); ++s) {
        const QRTVizPrimitiveSet& set = *_body.GetSet(s);
        const unsigned count = set.GetNumberOfPrimitives();
        auto** const primitives = new QRTVizPrimitive*[count];
        for (unsigned i = 0; i < count; ++i) {
            QRTVizPrimitive* const primitive = set.GetPrimitive(i);
            // An empty place stays empty and moves no cursor, so that elements keep their numbers.
            primitives[i] = primitive ? MakePrimitive(*primitive, face, edge) : nullptr;
        }
        if (const QRTGraphicAttributeSet* const look = set.GetGraphicAttributeSet()) {
            sets[s] = new QRTVizSimplePrimitiveSet(count, primitives, look, set.GetGeomType(), 0);
            continue;
        }
        // There is no look for the whole set, so each primitive gets its own; one without keeps
        // the default.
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
    // The faces are copied with their old indices, so the new buffer must keep the former vertices
    // at their numbers.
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
        // Stays null unless the call below sets it.
        QRTMonoWireRep* made = nullptr;
        QRTVizCreateMonoWireRepFromRefinedUVRep(*wire, finer, made);
        return made;
    }
    auto* const body = As<QRTVizUV3DRep>(&rep);
    if (!body || !body->GetVertexBuffer() || !body->GetVertexBuffer()->GetVertices())
        return nullptr;
    BodyCutter cutter(*body, Accuracy(body->GetBoundingElement()));
    // Null has two causes here: no pass was needed, or there was no memory for the buffer.
    return cutter.Cut() ? cutter.MakeRep() : nullptr;
}

} // namespace QRTInternal
