/*
 * Turns the geometry of a host rep into a Shape, or into numbers that show whether that shape
 * would change. Both ways run through Read, which picks a reader by the kind of rep and feeds a
 * target: ShapeBuilder collects a shape, ShapeFingerprint hashes the same calls. Points and curves
 * go to the target before the triangles and segments that refer to them by the numbers it
 * returned. Given a pixel length, Refinement cuts curved elements anew, and the stored
 * tessellation serves where that fails. Other kinds are drawn into a SurfaceReader, which catches
 * what they emit.
 */
#include "RepShape.h"

#include "foundation/QRTDynamicGP.h"
#include "hlr/SelfDrawnShape.h"
#include "hlr/bodies/LeafReader.h"
#include "looks/ClearPictures.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/compact/PackedIndices.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DEdgeIndicesIterator.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/Picture.h"
#include "reps3d/QRT3DCurveRep.h"
#include "reps3d/QRT3DCurvedPipeRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DLineRep.h"
#include "reps3d/QRTVizVertexBufferRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTSupport.h"
#include "tessellation/QRTRefinementEngine.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVizUV3DEdge.h"
#include "tessellation/QRTVizUV3DFace.h"
#include "tessellation/QRTVizUV3DRep.h"
#include "tessellation/QRTVizUVServices.h"
#include "tessellation/ViewRefinement.h"

#include <bit>
#include <mutex>
#include <optional>

using namespace QRTInternal;

namespace HiddenLines {
namespace {

// A bit of viewMode. When set, smooth edges of a QRTSurfacicRep and blended edges of a vertex
// buffer rep are left out.
constexpr int WithoutSmoothEdges = 0x2000;

/// Takes the same as a ShapeBuilder, and makes a number of it.
class ShapeFingerprint : public Fingerprint
{
public:
    void SetLook(const QRTGraphicAttributeSet& look) { AddCurve(look); }
    void ShowPicture(bool hasClearPixels) { Add(hasClearPixels, 5u); }
    // Hashes the bits of the coordinates, so the least change counts and 0 differs from -0. Equal
    // points are not merged: each call returns a new number, by which later calls name the point.
    std::uint32_t AddPoint(const QRTMathVectorf& point)
    {
        Add(std::bit_cast<std::uint32_t>(point.x), std::bit_cast<std::uint32_t>(point.y));
        Add(std::bit_cast<std::uint32_t>(point.z), 0);
        return _count++;
    }
    // The second word tells calls apart: 2 or 4 for a face, 3 for a curve, 1 for sharp sides, 5
    // for a picture, 6 for a hidden outline.
    void BeginFace(bool isGlass, bool isSkin) { Add(isGlass, isSkin ? 4 : 2); }
    // Shifts bind tighter than ^. Corners 1, 2, 3 give the words 131073 and 770, but 1, 3, 2 give
    // 196609 and 515, so the order of corners counts.
    void AddTriangle(std::uint32_t a, std::uint32_t b, std::uint32_t c) { Add(a ^ b << 16 ^ b >> 16, b ^ c << 8); }
    // The weights 1, 2 and 4 make the sum depend on which corner has which normal; a plain sum
    // would miss an exchange. The triangle is left out because AddTriangle has just hashed its
    // corners.
    void SetNormals(const Shape::Triangle&, const std::array<QRTMathVectorf, 3>& normals)
    {
        const QRTMathVectorf sum = normals[0] + normals[1] * 2.f + normals[2] * 4.f;
        Add(std::bit_cast<std::uint32_t>(sum.x) ^ std::bit_cast<std::uint32_t>(sum.y),
            std::bit_cast<std::uint32_t>(sum.z));
    }
    // Splits the look: what GetLookOfPlaces returns goes into the main number, the look and colour
    // words into _colors. If only those words change, the first fingerprint stays as it was.
    std::uint32_t AddCurve(const QRTGraphicAttributeSet& look)
    {
        Add(GetLookOfPlaces(look), 3);
        _colors.Add(look.GetLookWord(), look.GetColorWord());
        return _count++;
    }
    void AddSegment(std::uint32_t from, std::uint32_t to, std::uint32_t curve) { Add(from ^ curve << 16, to); }
    // Adds nothing, since the ends follow from points and segments that are hashed anyway.
    void SetEnds(std::uint32_t, std::uint32_t, std::uint32_t) {}
    void DrawSharpSides(std::uint32_t curve) { Add(curve, 1); }
    void HideOutline() { Add(0u, 6u); }
    Fingerprints GetAll() const { return {Get(), _colors.Get()}; }

private:
    std::uint32_t _count = 0;
    Fingerprint _colors;
};

/// Glass as where faces only hide what lies behind them.
template <class Target>
void BeginFace(const QRTGraphicAttributeSet& look, Target& target)
{
    target.BeginFace(look.IsTransparent() && !QRTGetOpaqueFaces(),
                     look.GetType() == QRTGraphicAttributeSet::SurfaceType);
}

/// Hands the geometry of a rep to a ShapeBuilder, or to who takes the same.
template <class Target>
class RepReader
{
public:
    explicit RepReader(Target& target) : _target(target) {}

    // Triangles name corners by their place in the float array, so vertex 2 comes as 2 *
    // FloatsOfVertex. Join must run first, because GetPoint looks corners up in the numbers it
    // stores.
    void AddFace(QRTVizVertexBuffer* buffer, QRTViz3DFace* face, const QRTGraphicAttributeSet& look)
    {
        if (!buffer || !face)
            return;
        Join(*buffer);
        BeginFace(look, _target);
        const float* const ofFace = face->GetNormal();
        const float* const normals = ofFace ? nullptr : buffer->GetNormals();
        // Stays 0 without vertex normals; the test below then passes only for a face with a normal
        // of its own. It also keeps a buffer with fewer normals than vertices from being read past
        // its end.
        const unsigned normalsEnd = normals ? FloatsOfVertex * buffer->GetNumberOfNormals() : 0;
        const auto getNormal = [&](unsigned place) { return QRTMathVectorf(ofFace ? ofFace : normals + place); };
        ForEachTriangle(*face, [&](unsigned a, unsigned b, unsigned c, int) {
            _target.AddTriangle(GetPoint(a), GetPoint(b), GetPoint(c));
            if (ofFace || std::max({a, b, c}) < normalsEnd)
                _target.SetNormals({GetPoint(a), GetPoint(b), GetPoint(c)}, {getNormal(a), getNormal(b), getNormal(c)});
            return false;
        });
    }
    // Edge indices count vertices, not floats, hence the factor that GetPoint divides out again.
    // An edge of 4 indices gives 3 segments; one of fewer than 2 gives its curve but neither
    // segments nor ends.
    void AddEdge(QRTVizVertexBuffer* buffer, QRTViz3DEdge* edge, const QRTGraphicAttributeSet& look)
    {
        if (!buffer || !edge)
            return;
        Join(*buffer);
        const std::uint32_t curve = _target.AddCurve(look);
        const QRTViz3DEdgeIndicesIterator indices(*edge);
        for (unsigned i = 1; i < indices.GetNbIndices(); ++i)
            _target.AddSegment(GetPoint(FloatsOfVertex * indices.GetIndex(i - 1)),
                               GetPoint(FloatsOfVertex * indices.GetIndex(i)), curve);
        if (const unsigned count = indices.GetNbIndices(); count > 1)
            _target.SetEnds(curve, GetPoint(FloatsOfVertex * indices.GetIndex(0)),
                            GetPoint(FloatsOfVertex * indices.GetIndex(count - 1)));
    }

    void AddPrimitive(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& look)
    {
        if (!primitive)
            return;
        if (primitive->IsAKindOf(QRT3DFaceGP::MetaObject())) {
            auto* const face = static_cast<QRT3DFaceGP*>(primitive);
            AddFace(face->GetVertexBuffer(), face->GetCompactFace(), look);
        } else if (primitive->IsAKindOf(QRT3DEdgeGP::MetaObject())) {
            auto* const edge = static_cast<QRT3DEdgeGP*>(primitive);
            AddEdge(edge->GetVertexBuffer(), edge->GetCompactEdge(), look);
        } else if (primitive->IsAKindOf(QRT3DLineGP::MetaObject())) {
            const auto& line = *static_cast<QRT3DLineGP*>(primitive);
            AddLine(line.GetPoints(), line.GetNbPoints(), line.GetLineType(), look);
        } else if (primitive->IsAKindOf(QRT3DBoundingGP::MetaObject())) {
            BeginFace(look, _target);
            ForEachTriangle(*static_cast<QRT3DBoundingGP*>(primitive),
                            [&](const float* a, const float* b, const float* c, int) {
                                _target.AddTriangle(AddPoint(a), AddPoint(b), AddPoint(c));
                                return false;
                            });
        } else if (primitive->IsAKindOf(QRTDynamicGP::MetaObject()) &&
                   look.GetType() >= QRTGraphicAttributeSet::SurfaceType) {
            AddSelfDrawn(*static_cast<QRTDynamicGP*>(primitive), look);
        }
    }
    // Null points count as none: the curve is still added, without segments or ends.
    void AddLine(const float* points, int count, int kind, const QRTGraphicAttributeSet& look)
    {
        const std::uint32_t curve = _target.AddCurve(look);
        ForEachSegment(points ? count : 0, kind, [&](int i, int j, int) {
            _target.AddSegment(AddPoint(points + 3 * i), AddPoint(points + 3 * j), curve);
            return false;
        });
        if (points && count > 1 && kind == QRT3DLineGP::Polyline)
            _target.SetEnds(curve, AddPoint(points), AddPoint(points + 3 * (count - 1)));
    }

private:
    // The points come as a flat list, 9 floats a triangle: 18 floats make two. Their number must
    // be a multiple of 9, as the loop stops only when p meets end exactly.
    void AddSelfDrawn(QRTDynamicGP& primitive, const QRTGraphicAttributeSet& look)
    {
        const QRTSupport anywhere(1, 1, nullptr);
        const SelfDrawnShape shape(anywhere, primitive, nullptr, nullptr);
        const float *const points = shape.GetPoints().data(), *const end = points + shape.GetPoints().size();
        if (!shape.IsEmpty())
            BeginFace(look, _target);
        for (const float* p = points; p != end; p += 9)
            _target.AddTriangle(AddPoint(p), AddPoint(p + 3), AddPoint(p + 6));
    }
    std::uint32_t AddPoint(const float* point) { return _target.AddPoint(QRTMathVectorf(point)); }
    // Turns a float place into the target's number for that vertex. An index beyond the buffer
    // gives None instead of reading outside _numbers.
    std::uint32_t GetPoint(unsigned place) const
    {
        const unsigned vertex = place / FloatsOfVertex;
        return vertex < _numbers.size() ? _numbers[vertex] : None;
    }
    // Adds a buffer's vertices once for a run of elements that share it, so neighbouring triangles
    // get equal corner numbers. Only the latest buffer is remembered, by address: the sequence A,
    // A, B, A adds A twice.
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

    Target& _target;
    const QRTVizVertexBuffer* _joined = nullptr;
    std::vector<std::uint32_t> _numbers; // of its vertices among the points
};

template <class Target>
void ReadBody(const QRTSurfacicRep& body, int viewMode, Target& target)
{
    // The order counts twice: the first set with elements may lend its look, and the smooth set
    // must stay last because the final loop breaks off there.
    constexpr QRTGeomType EdgeSets[] = {QRTGeomBorderEdges, QRTGeomSharpEdges, QRTGeomSmoothEdges};
    const auto isThere = [&](QRTGeomType type) { return body.GeomNumberOfElt(type) > 0; };
    QRTGraphicAttributeSet look;
    body.GetGeomEdgesAttribut(look);
    const QRTGeomType* const first = std::ranges::find_if(EdgeSets, isThere);
    // A body without edges of its own takes the look of its first filled set: with 0 border and 12
    // sharp edges, that of the sharp ones. With own edges, or with no set filled, the general edge
    // look holds.
    target.SetLook(body.GeomNumberOfEdges() > 0 || first == std::end(EdgeSets) ? look : body.GetLookOfSet(*first));
    RepReader reader(target);
    for (int i = 0; i < body.GeomNumberOfFaces(); ++i) {
        QRTGraphicAttributeSet ofFace;
        body.GetGeomFaceAttribut(i, ofFace);
        reader.AddPrimitive(body.GeomFace(i), ofFace);
    }
    for (int i = 0; i < body.GeomNumberOfEdges(); ++i)
        reader.AddPrimitive(body.GeomEdge(i), look);
    for (const QRTGeomType type : EdgeSets) {
        if (type == QRTGeomSmoothEdges && viewMode & WithoutSmoothEdges)
            break;
        for (int i = 0; i < body.GeomNumberOfElt(type); ++i)
            reader.AddPrimitive(body.GeomElt(type, i), body.GetLookOfSet(type));
    }
}

/// Cuts the elements of a body that knows its curves as finely as one sees them.
template <class Target>
class Refinement
{
public:
    // The engine gets this as the client pointer of both callbacks, so the object must stay where
    // it was built; ReadVertexBufferRep constructs it in place.
    Refinement(Target& target, QRTVizVertexBuffer* buffer, float deviation, float pixel)
        : _target(target), _buffer(buffer), _engine(deviation, pixel)
    {
        _engine->SetMeshCallback(
            [](void* client, QRTRefinementEngine::MeshCBData& mesh) {
                static_cast<Refinement*>(client)->AddPiece(mesh);
            },
            this);
        _engine->SetBarsCallback(
            [](void* client, QRTRefinementEngine::BarsCBData& bars) {
                static_cast<Refinement*>(client)->AddPiece(bars);
            },
            this);
    }

    // False: it is to be taken as it is
    bool AddFace(QRTVizPrimitive& primitive, const QRTGraphicAttributeSet& look)
    {
        auto* const face = dynamic_cast<QRTVizUV3DFace*>(&primitive);
        BeginFace(look, _target);
        return face && SUCCEEDED(_engine->RefineFace(face, _buffer));
    }
    bool AddEdge(QRTVizPrimitive& primitive, const QRTGraphicAttributeSet& look)
    {
        auto* const edge = dynamic_cast<QRTVizUV3DEdge*>(&primitive);
        // Marks that no piece has come yet. The first piece of bars makes the curve, so an edge
        // that yields none adds no curve either.
        _curve = None;
        _look = look;
        return edge && SUCCEEDED(_engine->RefineEdge(edge, _buffer));
    }

private:
    // Each corner is passed to AddPoint separately, even where triangles share it: 2 triangles
    // give 6 numbers, used as 0, 1, 2 and 3, 4, 5.
    void AddPiece(const QRTRefinementEngine::MeshCBData& mesh)
    {
        const std::size_t count = std::size_t{3} * mesh.triangleCount;
        Place(mesh.vertices, PackedIndices(const_cast<void*>(mesh.triangles), mesh.indexType, count), count);
        for (std::size_t i = 0; i < count; i += 3)
            _target.AddTriangle(_numbers[i], _numbers[i + 1], _numbers[i + 2]);
    }
    // An edge can arrive in several pieces. The first makes the curve and fixes _first; the others
    // add to the same curve and move its end.
    void AddPiece(const QRTRefinementEngine::BarsCBData& bars)
    {
        const bool isFirst = _curve == None;
        if (isFirst)
            _curve = _target.AddCurve(_look);
        if (bars.indices) {
            Place(bars.points, PackedIndices(const_cast<void*>(bars.indices), bars.indexType, bars.count), bars.count);
        } else {
            _numbers.clear();
            for (std::size_t i = 0; i < bars.count; ++i)
                _numbers.push_back(_target.AddPoint(QRTMathVectorf(bars.points + 3 * i)));
        }
        // With topology 0 the points are pairs: 4 numbers give the segments 0-1 and 2-3. Otherwise
        // they form a chain: 0-1, 1-2 and 2-3.
        for (std::size_t i = 1; i < _numbers.size(); i += bars.topology == 0 ? 2 : 1)
            _target.AddSegment(_numbers[i - 1], _numbers[i], _curve);
        if (!_numbers.empty()) {
            if (isFirst)
                _first = _numbers.front();
            _target.SetEnds(_curve, _first, _numbers.back());
        }
    }
    void Place(const float* points, const PackedIndices& list, std::size_t count)
    {
        _numbers.clear();
        for (std::size_t i = 0; i < count; ++i)
            _numbers.push_back(_target.AddPoint(QRTMathVectorf(points + std::size_t{3} * list.Get(i))));
    }

    Target& _target;
    QRTVizVertexBuffer* const _buffer;
    const EvenRefinement _engine;
    QRTGraphicAttributeSet _look;
    std::uint32_t _curve = None, _first = None; // of the edge: its first point
    std::vector<std::uint32_t> _numbers;        // of a piece's corners among the points
};

template <class Target>
void ReadVertexBufferRep(const QRTVizVertexBufferRep& rep, int viewMode, float pixel, Target& target)
{
    std::optional<Refinement<Target>> refinement;
    // A pixel length above 0 requires a rep that KnowsCurves accepts, because the cast to
    // QRTVizUV3DRep relies on that kind. At 0 the stored tessellation is read as it is.
    if (pixel > 0)
        refinement.emplace(target, rep.GetVertexBuffer(), static_cast<const QRTVizUV3DRep&>(rep).GetMesh0Quality(),
                           pixel);
    const QRTVizPrimitiveSet *const edges = rep.GetSet(QRTVizEdges), *const borders = rep.GetSet(QRTVizBorderEdges);
    const QRTVizPrimitiveSet* const lines = edges ? edges : borders;
    const QRTGraphicAttributeSet* const look = lines ? lines->GetGraphicAttributeSet() : nullptr;
    target.SetLook(look ? *look : QRTGraphicAttributeSet());
    RepReader reader(target);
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
            const QRTGraphicAttributeSet own = look ? *look : QRTGraphicAttributeSet();
            if (type == QRTVizFaces && primitive->IsAKindOf(QRTViz3DFace().MetaClass())) {
                if (!refinement || !refinement->AddFace(*primitive, own))
                    reader.AddFace(rep.GetVertexBuffer(), static_cast<QRTViz3DFace*>(primitive), own);
            } else if (areEdges && primitive->IsAKindOf(QRTViz3DEdge().MetaClass())) {
                if (!refinement || !refinement->AddEdge(*primitive, own))
                    reader.AddEdge(rep.GetVertexBuffer(), static_cast<QRTViz3DEdge*>(primitive), own);
            }
        }
    }
}

template <class Target>
void ReadCustomRep(const QRT3DCustomRep& rep, int viewMode, Target& target)
{
    target.SetLook(rep.GetOutlineLook());
    if (!rep.HasLines())
        target.DrawSharpSides(target.AddCurve(rep.GetOutlineLook()));
    RepReader reader(target);
    // Compares the class itself: a rep of a derived class gives false, and its QRT3DEdgeGP
    // primitives are left out below.
    const bool hasEdges = rep.GetMetaObject() == QRT3DCustomRep::MetaObject(); // the walk has drawn others
    for (int i = 0; i < rep.GetGPSize(); ++i) {
        QRTGraphicPrimitive* const primitive = rep.GetGP(i);
        const QRTGraphicAttributeSet& look = rep.GetAttribut(i);
        if (look.IsHidden() && !(viewMode & WithHiddenParts))
            continue;
        const bool isEdge = primitive && primitive->IsAKindOf(QRT3DEdgeGP::MetaObject());
        if (!isEdge || (hasEdges && look.GetType() == QRTGraphicAttributeSet::LineType))
            reader.AddPrimitive(primitive, look);
    }
}

template <class Target>
void ReadSurface(QRTGraphicPrimitive* surface, const QRTGraphicAttributeSet& look, Target& target)
{
    target.SetLook(look);
    target.DrawSharpSides(target.AddCurve(look)); // the rims of its ends
    RepReader(target).AddPrimitive(surface, look);
}

/// Reads the surfaces that a rep of the host shows. Views draw its lines themselves. Reps that are lines come for sheets alone,
/// which get them from here.
template <class Target>
class SurfaceReader : public LeafReader
{
public:
    // The constructor does all the work: rep.Draw calls the overrides below, which hand on what
    // they get. The members must therefore be set up before it, and the object can be dropped at
    // once.
    SurfaceReader(const QRTSupport& support, QRTRep& rep, Target& target)
        : LeafReader(support),
          _reader(target),
          _look(rep.GetGraphicAttributeSet()),
          _isLine(rep.IsAKindOf(QRT3DLineRep::MetaObject()) || rep.IsAKindOf(QRT3DCurveRep::MetaObject()))
    {
        // Replaces the type of the rep's look: SurfaceType lets AddPrimitive accept a QRTDynamicGP
        // and makes BeginFace flag the face as skin.
        _look.SetType(_isLine ? QRTGraphicAttributeSet::LineType : QRTGraphicAttributeSet::SurfaceType);
        target.DrawSharpSides(target.AddCurve(_look)); // nobody else draws its edges
        static std::mutex lock;                        // hosts draw on one thread
        const std::lock_guard guard(lock);
        rep.Draw(*this, 1);
    }

private:
    void Draw3DFace(QRT3DFaceGP& face) override { _reader.AddPrimitive(&face, _look); }
    void Draw3DPlanarFace(QRT3DPlanarFaceGP& face) override { _reader.AddPrimitive(&face, _look); }
    void Draw3DCylinder(QRT3DCylinderGP& cylinder, int) override { _reader.AddPrimitive(&cylinder, _look); }
    void Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe) override { _reader.AddPrimitive(&pipe, _look); }
    void DrawDynamicGP(QRTDynamicGP& primitive) override { _reader.AddPrimitive(&primitive, _look); }
    // The corners are looked up in _currentVertexBuffer, so it must be set when this call comes;
    // with null, AddFace passes the face over.
    void DrawQRTViz3DFace(QRTViz3DFace* face) override { _reader.AddFace(_currentVertexBuffer, face, _look); }
    // Lines count only when the rep itself is a line; those of other reps are dropped here.
    void ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag) override
    {
        if (_isLine)
            _reader.AddLine(points, count, kind, _look);
    }

    RepReader<Target> _reader;
    QRTGraphicAttributeSet _look;
    const bool _isLine;
};

template <class Target>
void Read(QRTRep& rep, int viewMode, float pixel, Target& target)
{
    if (rep.IsA3DRep() && HasPicture(static_cast<QRT3DRep&>(rep)))
        target.ShowPicture(HasClearPixels(*rep.GetGraphicMaterial()));
    // The first kind that fits wins. A kind with a reader of its own must be tested before the
    // last branch, which takes whatever is left.
    if (rep.IsAKindOf(QRTSurfacicRep::MetaObject()))
        ReadBody(static_cast<QRTSurfacicRep&>(rep), viewMode, target);
    else if (rep.IsAKindOf(QRTVizVertexBufferRep::MetaObject()))
        ReadVertexBufferRep(static_cast<QRTVizVertexBufferRep&>(rep), viewMode, pixel, target);
    else if (rep.IsAKindOf(QRT3DCustomRep::MetaObject()))
        ReadCustomRep(static_cast<QRT3DCustomRep&>(rep), viewMode, target);
    else if (rep.IsAKindOf(QRT3DCylinderRep::MetaObject()))
        ReadSurface(static_cast<QRT3DCylinderRep&>(rep).GeomCylinder(), rep.GetGraphicAttributeSet(), target);
    else if (rep.IsAKindOf(QRT3DCurvedPipeRep::MetaObject()))
        ReadSurface(static_cast<QRT3DCurvedPipeRep&>(rep).GeomCurvedPipe(), rep.GetGraphicAttributeSet(), target);
    else
        SurfaceReader(QRTSupport(1, 1, nullptr), rep, target);
    if (IsPrint(rep))
        target.HideOutline();
}

} // namespace

// ReadVertexBufferRep casts to this same kind once it gets a pixel length, so ask here before
// passing one to MakeShape.
bool KnowsCurves(const QRTRep& rep)
{
    return rep.IsAKindOf(QRTVizUV3DRep::MetaObject());
}

Shape MakeShape(QRTRep& rep, int viewMode, float pixel)
{
    ShapeBuilder builder;
    Read(rep, viewMode, pixel, builder);
    return builder.Finish();
}

// Hashes the stored tessellation and never refines, which spares the cost of cutting; what steers
// the refinement is hashed instead.
Fingerprints GetFingerprints(QRTRep& rep, int viewMode, float pixel)
{
    constexpr float AsItIs = 0;
    ShapeFingerprint fingerprint;
    Read(rep, viewMode, AsItIs, fingerprint);
    // Stands for the refined geometry: another pixel length or UV quality gives other input to the
    // hash. At pixel 0 the quality counts as 0 too, so changing it does not touch reps that are
    // read as they are.
    const float refinement[] = {pixel, pixel > 0 ? QRTVizGetUVQuality() : 0};
    fingerprint.Add(refinement, static_cast<int>(std::size(refinement)));
    return fingerprint.GetAll();
}

} // namespace HiddenLines
