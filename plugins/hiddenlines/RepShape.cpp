#include "RepShape.h"

#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DEdgeIndicesIterator.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/QRT3DCurvedPipeRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRTVizVertexBufferRep.h"
#include "tessellation/QRTSurfacicRep.h"

using namespace QRTInternal;

namespace HiddenLines {
namespace {

constexpr int WithoutSmoothEdges = 0x2000;

class RepReader
{
public:
    explicit RepReader(const QRTGraphicAttributeSet& look) : _builder(look) {}

    void AddFace(QRTVizVertexBuffer* buffer, QRTViz3DFace* face)
    {
        if (!buffer || !face)
            return;
        Join(*buffer);
        ForEachTriangle(*face, [&](unsigned a, unsigned b, unsigned c, int) {
            _builder.AddTriangle(GetPoint(a), GetPoint(b), GetPoint(c));
            return false;
        });
    }
    void AddEdge(QRTVizVertexBuffer* buffer, QRTViz3DEdge* edge, const QRTGraphicAttributeSet& look)
    {
        if (!buffer || !edge)
            return;
        Join(*buffer);
        const std::uint32_t curve = _builder.AddCurve(look);
        const QRTViz3DEdgeIndicesIterator indices(*edge);
        for (unsigned i = 1; i < indices.GetNbIndices(); ++i)
            _builder.AddSegment(GetPoint(FloatsOfVertex * indices.GetIndex(i - 1)),
                                GetPoint(FloatsOfVertex * indices.GetIndex(i)), curve);
    }

    void AddPrimitive(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& look)
    {
        int created = 0;
        if (!primitive)
            return;
        if (primitive->IsAKindOf(QRT3DFaceGP::MetaObject())) {
            auto* const face = static_cast<QRT3DFaceGP*>(primitive);
            AddFace(face->GetVertexBuffer(), static_cast<QRTViz3DFace*>(face->GetVizPrimitive(created)));
        } else if (primitive->IsAKindOf(QRT3DEdgeGP::MetaObject())) {
            auto* const edge = static_cast<QRT3DEdgeGP*>(primitive);
            AddEdge(edge->GetVertexBuffer(), static_cast<QRTViz3DEdge*>(edge->GetVizPrimitive(created)), look);
        } else if (primitive->IsAKindOf(QRT3DLineGP::MetaObject())) {
            AddLine(*static_cast<QRT3DLineGP*>(primitive), look);
        } else if (primitive->IsAKindOf(QRT3DBoundingGP::MetaObject())) {
            ForEachTriangle(*static_cast<QRT3DBoundingGP*>(primitive),
                            [&](const float* a, const float* b, const float* c, int) {
                                _builder.AddTriangle(AddPoint(a), AddPoint(b), AddPoint(c));
                                return false;
                            });
        }
    }

    void DrawSharpSides(const QRTGraphicAttributeSet& look) { _builder.DrawSharpSides(_builder.AddCurve(look)); }

    std::optional<Shape> Finish()
    {
        Shape shape = _builder.Finish();
        return shape.sides.empty() && shape.triangles.empty() ? std::nullopt : std::optional(std::move(shape));
    }

private:
    std::uint32_t AddPoint(const float* point) { return _builder.AddPoint(QRTMathVectorf(point)); }
    std::uint32_t GetPoint(unsigned place) const
    {
        const unsigned vertex = place / FloatsOfVertex;
        return vertex < _numbers.size() ? _numbers[vertex] : None;
    }
    void Join(const QRTVizVertexBuffer& buffer)
    {
        if (_joined == &buffer)
            return;
        _joined = &buffer;
        const float* const points = buffer.GetVertices();
        _numbers.resize(points ? buffer.GetNumberOfVertices() : 0);
        for (std::size_t i = 0; i < _numbers.size(); ++i)
            _numbers[i] = AddPoint(points + FloatsOfVertex * i);
    }
    void AddLine(const QRT3DLineGP& line, const QRTGraphicAttributeSet& look)
    {
        const float* const points = line.GetPoints();
        const std::uint32_t curve = _builder.AddCurve(look);
        ForEachSegment(points ? line.GetNbPoints() : 0, line.GetLineType(), [&](int i, int j, int) {
            _builder.AddSegment(AddPoint(points + 3 * i), AddPoint(points + 3 * j), curve);
            return false;
        });
    }

    ShapeBuilder _builder;
    const QRTVizVertexBuffer* _joined = nullptr;
    std::vector<std::uint32_t> _numbers; // of its vertices among the points
};

std::optional<Shape> ReadBody(const QRTSurfacicRep& body, int viewMode)
{
    QRTGraphicAttributeSet look;
    body.GetGeomEdgesAttribut(look);
    RepReader reader(look);
    for (int i = 0; i < body.GeomNumberOfFaces(); ++i)
        reader.AddPrimitive(body.GeomFace(i), look);
    for (int i = 0; i < body.GeomNumberOfEdges(); ++i)
        reader.AddPrimitive(body.GeomEdge(i), look);
    for (const QRTGeomType type : {QRTGeomBorderEdges, QRTGeomSharpEdges, QRTGeomSmoothEdges}) {
        if (type == QRTGeomSmoothEdges && viewMode & WithoutSmoothEdges)
            break;
        for (int i = 0; i < body.GeomNumberOfElt(type); ++i) {
            QRTGraphicAttributeSet own = look;
            body.GetGeomEltAttribut(type, i, own);
            reader.AddPrimitive(body.GeomElt(type, i), own);
        }
    }
    return reader.Finish();
}

std::optional<Shape> ReadVertexBufferRep(const QRTVizVertexBufferRep& rep, int viewMode)
{
    const QRTVizPrimitiveSet* const borders = rep.GetSet(QRTVizBorderEdges);
    const QRTGraphicAttributeSet* const ofBorders = borders ? borders->GetGraphicAttributeSet() : nullptr;
    RepReader reader(ofBorders ? *ofBorders : QRTGraphicAttributeSet());
    for (unsigned s = 0; s < rep.GetNbSets(); ++s) {
        const QRTVizPrimitiveSet* const set = rep.GetSet(s);
        if (!set)
            continue;
        const QRTVizGeomType type = set->GetGeomType();
        const bool areEdges = type == QRTVizBorderEdges || type == QRTVizDarkEdges || type == QRTVizEdges ||
                              (type == QRTVizBlendedEdges && !(viewMode & WithoutSmoothEdges));
        for (unsigned i = 0; i < set->GetNumberOfPrimitives(); ++i) {
            QRTVizPrimitive* const primitive = set->GetPrimitive(i);
            const QRTGraphicAttributeSet* const look = set->GetGraphicAttributeSet(i);
            if (!primitive)
                continue;
            if (type == QRTVizFaces && primitive->IsAKindOf(QRTViz3DFace().MetaClass()))
                reader.AddFace(rep.GetVertexBuffer(), static_cast<QRTViz3DFace*>(primitive));
            else if (areEdges && primitive->IsAKindOf(QRTViz3DEdge().MetaClass()))
                reader.AddEdge(rep.GetVertexBuffer(), static_cast<QRTViz3DEdge*>(primitive),
                               look ? *look : QRTGraphicAttributeSet());
        }
    }
    return reader.Finish();
}

std::optional<Shape> ReadCustomRep(const QRT3DCustomRep& rep)
{
    RepReader reader(rep.GetAttribut(0));
    for (int i = 0; i < rep.GetGPSize(); ++i) {
        QRTGraphicPrimitive* const primitive = rep.GetGP(i);
        if (primitive && !primitive->IsAKindOf(QRT3DEdgeGP::MetaObject())) // the walk has drawn those
            reader.AddPrimitive(primitive, rep.GetAttribut(i));
    }
    return reader.Finish();
}

std::optional<Shape> ReadSurface(QRTGraphicPrimitive* surface, const QRTGraphicAttributeSet& look)
{
    RepReader reader(look);
    reader.DrawSharpSides(look); // the rims of its ends
    reader.AddPrimitive(surface, look);
    return reader.Finish();
}

} // namespace

std::optional<Shape> MakeShape(QRTRep& rep, int viewMode)
{
    if (rep.IsAKindOf(QRTSurfacicRep::MetaObject()))
        return ReadBody(static_cast<QRTSurfacicRep&>(rep), viewMode);
    if (rep.IsAKindOf(QRTVizVertexBufferRep::MetaObject()))
        return ReadVertexBufferRep(static_cast<QRTVizVertexBufferRep&>(rep), viewMode);
    if (rep.IsAKindOf(QRT3DCustomRep::MetaObject()))
        return ReadCustomRep(static_cast<QRT3DCustomRep&>(rep));
    if (rep.IsAKindOf(QRT3DCylinderRep::MetaObject()))
        return ReadSurface(static_cast<QRT3DCylinderRep&>(rep).GeomCylinder(), rep.GetGraphicAttributeSet());
    if (rep.IsAKindOf(QRT3DCurvedPipeRep::MetaObject()))
        return ReadSurface(static_cast<QRT3DCurvedPipeRep&>(rep).GeomCurvedPipe(), rep.GetGraphicAttributeSet());
    return std::nullopt;
}

} // namespace HiddenLines
