#include "hlr/bodies/QRTVisHLRRender.h"

#include "foundation/QRTGeomGPSet.h"
#include "geometry/QRT3x3Matrix.h"
#include "hlr/bodies/QRTVisHLR3DGPCountRender.h"
#include "hlr/bodies/QRTVisHLRBody.h"
#include "hlr/bodies/QRTVisHLREdge.h"
#include "hlr/bodies/QRTVisHLRFace.h"
#include "hlr/bodies/QRTVisHLRPoint.h"
#include "hlr/bodies/QRTVisHLRSortAndMergeRender.h"
#include "hlr/bodies/QRTVisHLRTesselEdge.h"
#include "hlr/bodies/QRTVisHLRTriangle.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "reps3d/QRT3DBagRep.h"
#include "support/QRTSupport.h"
#include "system/QRTTrace.h"
#include "tessellation/QRTSurfacicRep.h"

#include <algorithm>
#include <unordered_map>

using namespace QRTInternal;

/// What is known of the rep that is visited. Vertices go by their numbers among the merged ones.
struct QRTVisHLRRender::Leaf
{
    explicit Leaf(const QRTSupport& support) : vertices(support) {}

    QRTVisHLRSortAndMergeRender vertices;
    std::vector<QRTVisHLRPoint*> points;
    std::unordered_map<std::uint64_t, QRTVisHLRTesselEdge*> sides; // by both ends, the lower one first
    int surfacesLeft = 0, linesLeft = 0, primitivesDone = 0, nextSide = 1;
};

static const QRTTrace& GetTrace()
{
    static const QRTTrace& trace = *new QRTTrace("VISHLRRENDER", "VisHLRRender");
    return trace;
}

QRTVisHLRRender::QRTVisHLRRender(const QRTSupport& support) : LeafReader(support) {}

QRTVisHLRRender::~QRTVisHLRRender()
{
    DestroyBodies();
}

void QRTVisHLRRender::DestroyBodies()
{
    _leaf.reset();
    for (QRTVisHLRBody* const body : _bodies)
        delete body;
    _bodies.RemoveAll();
}

// --- The walk --------------------------------------------------------------------------------------------------------

void QRTVisHLRRender::Draw(::list<QRTRep>& reps)
{
    GetTrace().Print("\nBEGINNING THE QRTVisHLRRender::Draw");
    for (QRTRep* const rep : reps)
        if (rep && rep->IsA3DRep()) {
            if (rep->IsInvalid())
                rep->ComputeBoundingElement(1);
            rep->Draw(*this, 1);
        }
    _leaf.reset();
    GetTrace().Print("\nENDING THE QRTVisHLRRender::Draw");
}

int QRTVisHLRRender::DrawRepresentation(QRTRep& rep, int inside, void*& state)
{
    _leaf.reset();
    if (!rep.IsA3DRep() || rep.IsAKindOf(QRT3DBagRep::MetaObject()))
        return LeafReader::DrawRepresentation(rep, inside, state);
    GetTrace().Print("%s", rep.IsA());
    QRTVisHLR3DGPCountRender counter(*GetSupport());
    counter.Count(rep);
    if (counter.GetNumberOfSurfaceGPs() + counter.GetNumberOfLineGPs() > 0) {
        auto* const body = new QRTVisHLRBody;
        body->SetBoundingSphere(static_cast<QRT3DRep&>(rep).GetBoundingElement());
        _bodies.Append(body);
        _leaf = std::make_unique<Leaf>(*GetSupport());
        _leaf->surfacesLeft = counter.GetNumberOfSurfaceGPs();
        _leaf->linesLeft = counter.GetNumberOfLineGPs();
        _leaf->vertices.Draw(rep);
        const float* const vertices = _leaf->vertices.GetVertices();
        for (int i = 0; i < _leaf->vertices.GetVerticesArraySize(); i += 3) {
            QRTMathPointf point(vertices + i);
            if (!_matrices.empty())
                point = _matrices.back() * point;
            _leaf->points.push_back(new QRTVisHLRPoint(point.x, point.y, point.z, i / 3 + 1));
            body->AddPoint(_leaf->points.back());
        }
        if (_mode == QRTHLRGeometricEdges && rep.IsAKindOf(QRTSurfacicRep::MetaObject()))
            BuildEdges(static_cast<QRTSurfacicRep*>(&rep), vertices);
    }
    return LeafReader::DrawRepresentation(rep, inside, state);
}

int QRTVisHLRRender::EndDrawRepresentation(QRTRep& rep, void*& state)
{
    if (_leaf && (_mode == QRTHLRGeometricEdges || _mode == QRTHLRMergedEdges))
        GetBody().MergeInternalEdges();
    _leaf.reset();
    return LeafReader::EndDrawRepresentation(rep, state);
}

QRTRender* QRTVisHLRRender::PushMatrix(const QRT4x4Matrix& matrix)
{
    _matrices.push_back(_matrices.empty() ? matrix : matrix * _matrices.back());
    return this;
}

QRTRender* QRTVisHLRRender::PushMatrix(const QRT3x3Matrix& matrix)
{
    QRTMathVector2Df first, second;
    QRTMathPoint2Df origin;
    matrix.GetComponents(first, second, origin);
    return PushMatrix(QRT4x4Matrix(QRTMathVectorf(first.x, first.y, 0), QRTMathVectorf(second.x, second.y, 0),
                                   QRTMathVectorf(0, 0, first.Length()), QRTMathVectorf(origin.x, origin.y, 0)));
}

void QRTVisHLRRender::PopMatrix(QRTRender*)
{
    if (!_matrices.empty())
        _matrices.pop_back();
}

void QRTVisHLRRender::AddInstance(QRTRep*)
{
    if (_leaf)
        _leaf->surfacesLeft = _leaf->linesLeft = 0;
}

QRTVisHLRBody& QRTVisHLRRender::GetBody() const
{
    return *_bodies[_bodies.Size() - 1];
}

// --- Sides and model edges -------------------------------------------------------------------------------------------

QRTVisHLRTesselEdge* QRTVisHLRRender::MakeSide(int a, int b)
{
    auto* const side = new QRTVisHLRTesselEdge(_leaf->points[a], _leaf->points[b], _leaf->nextSide++);
    _leaf->points[a]->AddTesselEdge(side);
    _leaf->points[b]->AddTesselEdge(side);
    GetBody().AddTesselEdge(side);
    return side;
}

/// The one between these vertices, made when nobody has asked for it.
QRTVisHLRTesselEdge* QRTVisHLRRender::FindSide(int a, int b)
{
    const std::uint64_t key = static_cast<std::uint64_t>(std::min(a, b)) << 32 | static_cast<unsigned>(std::max(a, b));
    QRTVisHLRTesselEdge*& side = _leaf->sides[key];
    if (!side)
        side = MakeSide(a, b);
    return side;
}

static void Append(QRTVisHLREdge& edge, QRTVisHLRTesselEdge& side)
{
    edge.AddTesselEdge(&side);
    side.SetEdge(&edge);
    side.SetBorderFlag(1);
}

/// Lines of a rep by itself have their own sides: no triangle shares them.
void QRTVisHLRRender::AddLine(int count, int kind)
{
    if (!_leaf || _leaf->linesLeft <= 0)
        return;
    --_leaf->linesLeft;
    const int* const mapping = _leaf->vertices.GetMappingArray(_leaf->primitivesDone++);
    if (count < 2 || kind > QRT3DLineGP::ClosedPolyline || !mapping)
        return;
    auto* const edge = new QRTVisHLREdge;
    ForEachSegment(count, kind, [&](int i, int j, int) {
        Append(*edge, *MakeSide(mapping[3 * i] / 3, mapping[3 * j] / 3));
        return false;
    });
    GetBody().AddEdge(edge);
}

void QRTVisHLRRender::Draw3DLine(QRT3DLineGP& line)
{
    AddLine(line.GetNbPoints(), line.GetLineType());
}

void QRTVisHLRRender::ImmediateDraw3DPolyline(const float*, int count, TessFlag)
{
    AddLine(count, QRT3DLineGP::Polyline);
}

HRESULT QRTVisHLRRender::BuildEdges(const QRTSurfacicRep* rep, const float* vertices)
{
    if (!rep || !vertices || !_leaf)
        return E_FAIL;
    for (int i = 0; i < rep->GeomNumberOfEdges(); ++i)
        ProcessEdge(vertices, rep->GeomEdge(i));
    for (QRTGeomGPSet* set = rep->GetGeomGPSet(); set; set = set->GetNext())
        if (set->GetType() <= QRTGeomSmoothEdges)
            for (int i = 0; i < set->GetSize(); ++i)
                ProcessEdge(vertices, set->GetGP(i));
    return S_OK;
}

/// All its points must be among the merged vertices.
HRESULT QRTVisHLRRender::ProcessEdge(const float* vertices, QRTGraphicPrimitive* primitive)
{
    std::vector<int> numbers;
    const auto addPoint = [&](const float* point) {
        const int count = _leaf->vertices.GetVerticesArraySize() / 3;
        int low = 0, high = count;
        while (low < high) {
            const int middle = (low + high) / 2;
            if (std::lexicographical_compare(vertices + 3 * middle, vertices + 3 * middle + 3, point, point + 3))
                low = middle + 1;
            else
                high = middle;
        }
        if (low == count || !std::equal(point, point + 3, vertices + 3 * low))
            return false;
        numbers.push_back(low);
        return true;
    };
    int kind = QRT3DLineGP::Polyline;
    if (primitive && primitive->IsAKindOf(QRT3DLineGP::MetaObject())) {
        float* points = nullptr;
        int count = 0;
        static_cast<QRT3DLineGP*>(primitive)->Get(&points, &count, &kind);
        if (kind == QRT3DLineGP::Segments && count % 2 != 0)
            return E_FAIL;
        for (int i = 0; points && i < count; ++i)
            if (!addPoint(points + 3 * i))
                return E_FAIL;
    } else if (primitive && primitive->IsAKindOf(QRT3DEdgeGP::MetaObject())) {
        QRT3DBoundingGP *first = nullptr, *second = nullptr;
        float* points = nullptr;
        int *indices = nullptr, count = 0;
        static_cast<QRT3DEdgeGP*>(primitive)->Get(&first, &second, &points, &indices, &count);
        if (!points || !indices)
            return E_FAIL;
        for (int i = 0; i < count; ++i)
            if (!addPoint(points + indices[i]))
                return E_FAIL;
    } else {
        return E_FAIL;
    }

    auto edge = std::make_unique<QRTVisHLREdge>();
    if (kind <= QRT3DLineGP::ClosedPolyline)
        ForEachSegment(static_cast<int>(numbers.size()), kind, [&](int i, int j, int) {
            if (numbers[i] != numbers[j])
                Append(*edge, *FindSide(numbers[i], numbers[j]));
            return false;
        });
    if (!edge->GetTesselEdges()->IsEmpty()) {
        edge->SetFinal();
        GetBody().AddEdge(edge.release());
    }
    return S_OK;
}

// --- Faces -----------------------------------------------------------------------------------------------------------

/// One face of the body after the other; `mapping` leads from places among the vertices of its primitive to merged ones.
class QRTVisHLRRender::FaceBuilder
{
public:
    FaceBuilder(QRTVisHLRRender& render, const int* mapping) : _render(render), _mapping(mapping) {}

    /// By places. Triangles without an area, as strips have them, are left out.
    void AddTriangle(unsigned a, unsigned b, unsigned c)
    {
        const int numbers[3] = {_mapping[a] / 3, _mapping[b] / 3, _mapping[c] / 3};
        if (numbers[0] == numbers[1] || numbers[1] == numbers[2] || numbers[2] == numbers[0])
            return;
        QRTVisHLRTesselEdge* sides[3];
        for (int i = 0; i < 3; ++i) {
            sides[i] = _render.FindSide(numbers[i], numbers[(i + 1) % 3]);
            if (sides[i]->GetNumberOfRef() == 0)
                _face->AddTesselEdge(sides[i]);
            sides[i]->IncRef();
        }
        const std::vector<QRTVisHLRPoint*>& points = _render._leaf->points;
        const QRTMathPointf& origin = *points[numbers[0]];
        auto* const normal = new QRTMathVectorf((*points[numbers[1]] - origin) ^ (*points[numbers[2]] - origin));
        normal->Normalize();
        auto* const triangle = new QRTVisHLRTriangle(sides[0], sides[1], sides[2], normal);
        for (QRTVisHLRTesselEdge* const side : sides)
            side->AddTriangle(triangle);
        _triangles->Append(triangle);
    }
    void Finish() ///< and begins the next one
    {
        QRTVisHLRBody& body = _render.GetBody();
        std::vector<QRTVisHLRTesselEdge*> added, gone;
        for (QRTVisHLRTesselEdge* const side : *_face->GetTesselEdges()) {
            if (side->GetNumberOfRef() == 1) {
                if (!side->GetEdge()) {
                    auto* const edge = new QRTVisHLREdge;
                    Append(*edge, *side);
                    body.AddEdge(edge);
                }
                _face->AddEdge(side->GetEdge());
            }
            if (side->GetTriangles()->Size() > 2)
                Split(*side, added, gone);
            side->SetRef(0);
        }
        for (const QRTVisHLRTesselEdge* const side : gone)
            _face->GetTesselEdges()->RemoveItem(side);
        for (QRTVisHLRTesselEdge* const side : added)
            _face->AddTesselEdge(side);
        _face->SetTriangles(_triangles.release());
        body.AddFace(_face.release());
        _face = std::make_unique<QRTVisHLRFace>();
        _triangles = std::make_unique<::list<QRTVisHLRTriangle>>();
    }

private:
    /// Where more than two triangles meet, each further pair gets a side of its own at the same place.
    void Split(QRTVisHLRTesselEdge& side, std::vector<QRTVisHLRTesselEdge*>& added,
               std::vector<QRTVisHLRTesselEdge*>& gone)
    {
        ::list<QRTVisHLRTriangle>& triangles = *side.GetTriangles();
        if (triangles.Size() - side.GetNumberOfRef() >= 2)
            gone.push_back(&side);
        for (int i = 2; i < triangles.Size(); ++i) {
            if (i % 2 == 0) {
                auto* const next =
                    new QRTVisHLRTesselEdge(side.GetPoint1(), side.GetPoint2(), _render._leaf->nextSide++);
                next->GetPoint1()->AddTesselEdge(next);
                next->GetPoint2()->AddTesselEdge(next);
                _render.GetBody().AddTesselEdge(next);
                added.push_back(next);
            }
            QRTVisHLRTriangle* const triangle = triangles[i];
            triangle->ReplaceTesselEdge(triangle->GetTesselEdge1() == &side   ? 1
                                        : triangle->GetTesselEdge2() == &side ? 2
                                                                              : 3,
                                        added.back());
            added.back()->AddTriangle(triangle);
        }
        while (triangles.Size() > 2)
            triangles.RemovePosition(triangles.Size() - 1);
    }

    QRTVisHLRRender& _render;
    const int* const _mapping;
    std::unique_ptr<QRTVisHLRFace> _face = std::make_unique<QRTVisHLRFace>();
    std::unique_ptr<::list<QRTVisHLRTriangle>> _triangles = std::make_unique<::list<QRTVisHLRTriangle>>();
};

/// From the places of its vertices to merged ones. Null: nobody has counted it.
const int* QRTVisHLRRender::TakeSurface()
{
    if (!_leaf || _leaf->surfacesLeft <= 0)
        return nullptr;
    --_leaf->surfacesLeft;
    return _leaf->vertices.GetMappingArray(_leaf->primitivesDone++);
}

/// `getFace(number, i)`: which face of the body has the i-th triangle, whose list has this number. They come in order.
template <class GetFace>
void QRTVisHLRRender::AddFaces(QRT3DBoundingGP& surface, GetFace getFace)
{
    const int* const mapping = TakeSurface();
    if (!mapping)
        return;
    const SurfaceLists lists(surface);
    FaceBuilder face(*this, mapping);
    int current = 0, i = 0;
    GetTriangleLists(lists).ForEach([&](unsigned a, unsigned b, unsigned c, int number) {
        if (const int next = getFace(number, i++); next != current) {
            face.Finish();
            current = next;
        }
        face.AddTriangle(a, b, c);
        return false;
    });
    face.Finish();
}

void QRTVisHLRRender::DrawQRTViz3DFace(QRTViz3DFace* face)
{
    const int* const mapping = TakeSurface();
    if (!mapping || !face)
        return;
    FaceBuilder builder(*this, mapping);
    ForEachTriangle(*face, [&](unsigned a, unsigned b, unsigned c, int) {
        builder.AddTriangle(a, b, c);
        return false;
    });
    builder.Finish();
}

void QRTVisHLRRender::Draw3DBoundingGP(QRT3DBoundingGP& surface)
{
    AddFaces(surface, [](int, int) { return 0; });
}

void QRTVisHLRRender::Draw3DFace(QRT3DFaceGP& face)
{
    Draw3DBoundingGP(face);
}

void QRTVisHLRRender::Draw3DPlanarFace(QRT3DPlanarFaceGP& face)
{
    Draw3DBoundingGP(face);
}

/// Both ends, which are fans, and two halves of the side, which is a strip.
void QRTVisHLRRender::Draw3DCylinder(QRT3DCylinderGP& cylinder, int)
{
    float *points = nullptr, *normals = nullptr, axis[3], unitAxis[3];
    int count = 0;
    cylinder.Get(&points, &count, &normals, axis, unitAxis);
    const int middle = 2 * (count - 2) + 2 * (count / 2); // triangles before the second half
    AddFaces(cylinder, [&](int number, int i) { return number < 3 ? number - 1 : i < middle ? 2 : 3; });
}

/// Both ends, and the tube.
void QRTVisHLRRender::Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe)
{
    AddFaces(pipe, [](int number, int) { return std::min(number, 3) - 1; });
}
