/*
 * Turns compact bodies and wires into ordinary ones with finer triangles, and tells what such
 * bodies contain. The primitives go into a coarse level, the host's refiner fills a second level
 * from it, and new elements are built from that one, while ids, exact shapes and looks still come
 * from the source. Faces have to be made before edges, because an edge looks up its neighbours
 * among the faces already made. The code also keeps one quality value for the process and forwards
 * reading and writing to functions known by name.
 */
#include "tessellation/QRTVizUVServices.h"

#include "mathematics/QRTMathPlane.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/compact/QRTViz3DEdgeIndicesIterator.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DMarker.h"
#include "primitives3d/compact/QRTVizIndexed3DMarker.h"
#include "primitives3d/compact/QRTVizRefinementLevel.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/QRTMonoWireRep.h"
#include "system/As.h"
#include "system/QRTLibraries.h"
#include "tessellation/QRTMeshRefiner.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTUVCone.h"
#include "tessellation/QRTUVCylinder.h"
#include "tessellation/QRTUVPlane.h"
#include "tessellation/QRTUVSphere.h"
#include "tessellation/QRTVisMeasurableGP.h"
#include "tessellation/QRTVizMonoWireRep.h"
#include "tessellation/QRTVizUV3DEdge.h"
#include "tessellation/QRTVizUV3DLine.h"
#include "tessellation/QRTVizUV3DRep.h"
#include "tessellation/UVCoding.h"

#include <atomic>
#include <unordered_map>
#include <vector>

using namespace QRTInternal;

// --- Quality ---------------------------------------------------------------------------------------------------------

namespace {

constexpr float Finest = 1, Coarsest = 32;

// Atomic, so one thread can read it while another sets it. The limits above hold only for the two
// stepping functions; the setter stores whatever it is given.
std::atomic<float> quality = 4;

} // namespace

float QRTVizGetUVQuality()
{
    return quality;
}

void QRTVizSetUVQuality(float pixels)
{
    quality = pixels;
}

HRESULT QRTVizIncreaseUVQuality()
{
    // The limit is tested before the step, not after it. From 4 two calls succeed and leave 1, and
    // the third fails; a value of 1.5 still goes down to 0.75.
    if (quality <= Finest)
        return E_FAIL;
    quality = quality / 2;
    return S_OK;
}

HRESULT QRTVizDecreaseUVQuality()
{
    if (quality >= Coarsest)
        return E_FAIL;
    quality = quality * 2;
    return S_OK;
}

// --- Files -----------------------------------------------------------------------------------------------------------

HRESULT QRTReadUV(const char** names, unsigned count, QRTRep** reps)
{
    // The entry is built on the first call, once even if several threads arrive together, and
    // serves all later ones. Each overload passes a name of its own.
    static UVCodingEntry<HRESULT(const char**, unsigned, QRTRep**)> read("QRTReadUVFiles");
    return read(names, count, reps);
}

HRESULT QRTReadUV(const char* name, QRTUVDecoder& decoder)
{
    static UVCodingEntry<HRESULT(const char*, QRTUVDecoder&)> read("QRTReadUVWithDecoder");
    return read(name, decoder);
}

QRTRep* QRTReadUV(const char* name)
{
    static UVCodingEntry<QRTRep*(const char*)> read("QRTReadUVFile");
    return read(name);
}

HRESULT QRTWriteUV(const char* name, QRTRep* rep, float sag, unsigned options)
{
    static UVCodingEntry<HRESULT(const char*, QRTRep*, float, unsigned)> write("QRTWriteUV");
    return write(name, rep, sag, options);
}

// --- The host's refiner ----------------------------------------------------------------------------------------------

namespace {

// `quality` is the parameter here and hides the value for the process, which takes no part in
// this. Both callers put the sag of their rep in it.
HRESULT Refine(const QRTVizRefinementLevel& coarse, QRTVizRefinementLevel& refined, float& quality)
{
    constexpr unsigned FinestLevel = 7;
    QRTMeshRefiner* const refiner = QRTMeshRefiner::GetRefiner();
    if (!refiner)
        return E_FAIL;
    void* data = nullptr;
    QRTRep* made = nullptr;
    const HRESULT result = refiner->RefineMesh(0, FinestLevel, coarse, refined, quality, data, made);
    // What the refiner allocated has to go back to it after a failed call too, so this doesn't
    // depend on `result`.
    if (data)
        refiner->FreeApplicativeData(data);
    return result;
}

// Works only while the point and curve types stand next to each other in the enumeration. These
// sets are left out of the coarse level, and AddElements uses the body's own primitives where the
// refined level has none.
bool HasPoints(int type)
{
    return type >= QRTVizPoints && type <= QRTVizCurves2;
}

} // namespace

HRESULT QRTVizCreateMesh0RefinementLevel(QRTVizUV3DRep& rep, QRTVizRefinementLevel& level)
{
    level.SetVertexBuffer(rep.GetVertexBuffer());
    // Keeps the order within each set, because BodyMaker later pairs primitive i of a set with
    // primitive i of the level.
    for (int type = 0; type < QRTVizNoGeomType; ++type)
        if (const QRTVizPrimitiveSet* const set =
                HasPoints(type) ? nullptr : rep.GetSet(static_cast<QRTVizGeomType>(type)))
            for (unsigned i = 0; i < set->GetNumberOfPrimitives(); ++i)
                level.AddPrimitive(set->GetGeomType(), set->GetPrimitive(i));
    return S_OK;
}

HRESULT QRTVizUVRefine(QRTVizUV3DRep& rep, QRTVizRefinementLevel& refined, float& quality)
{
    QRTVizRefinementLevel coarse;
    QRTVizCreateMesh0RefinementLevel(rep, coarse);
    quality = rep.GetSag();
    return Refine(coarse, refined, quality);
}

HRESULT QRTVizUVRefine(QRTVizMonoWireRep& rep, QRTVizRefinementLevel& refined, float& quality)
{
    QRTVizRefinementLevel coarse;
    coarse.AddPrimitive(QRTVizWires, rep.GetWireEdge());
    quality = rep.GetSag();
    return Refine(coarse, refined, quality);
}

// --- Ordinary bodies -------------------------------------------------------------------------------------------------

namespace {

/// The shape itself, for as long as the result lives.
template <class Shape>
QRTRef<Shape> AsShape(QRTUVGeometry* geometry, Shape* (QRTUVGeometry::*ask)())
{
    return QRTRef<Shape>::Take(geometry ? (geometry->*ask)() : nullptr);
}

// Records the id and at most one exact shape. The first kind that answers wins, and a primitive
// without a known shape gets just its number.
void TakeNumberAndShape(QRTGraphicPrimitive* primitive, const QRTVizPrimitive& from)
{
    primitive->SetGeometricModelId(static_cast<unsigned>(from.GetId()));
    const auto geometry = QRTRef<QRTUVGeometry>::Take(from.GetGeometry());
    QRTVisMeasurableGP measure(primitive);
    const auto center = [](const auto& shape) { return QRTMathPoint(shape->GetCenter()); };
    const auto axis = [](const auto& shape) { return QRTMathVector(shape->GetAxis()); };
    if (const auto cylinder = AsShape(geometry.Get(), &QRTUVGeometry::GetCylinder)) {
        measure.SetCylinder(center(cylinder), axis(cylinder), cylinder->GetRadius());
    } else if (const auto cone = AsShape(geometry.Get(), &QRTUVGeometry::GetCone)) {
        measure.SetCone(center(cone), axis(cone), cone->GetSemiAngle());
    } else if (const auto circle = AsShape(geometry.Get(), &QRTUVGeometry::GetCircle)) {
        measure.SetCircle(center(circle), axis(circle), circle->GetRadius());
    } else if (AsShape(geometry.Get(), &QRTUVGeometry::GetPlane)) {
        measure.SetPlane({});
    } else if (const auto sphere = AsShape(geometry.Get(), &QRTUVGeometry::GetSphere)) {
        measure.SetSphere(center(sphere), sphere->GetRadius());
    }
}

QRT3DLineGP* MakeLine(const QRTViz3DLine& line)
{
    float* points;
    unsigned count, kind;
    line.Get(&points, &count, &kind);
    return new QRT3DLineGP(points, static_cast<int>(count), 1, static_cast<int>(kind));
}

QRT3DLineGP* MakeLine(QRTViz3DEdge& edge, const QRTVizVertexBuffer& buffer)
{
    std::vector<float> points;
    const QRTViz3DEdgeIndicesIterator numbers(edge);
    for (unsigned i = 0; i < numbers.GetNbIndices(); ++i) {
        // Index 5 stands for the floats 15, 16 and 17. The product is a std::size_t, which keeps
        // large indices from overflowing 32 bits on 64-bit platforms.
        const float* const point = buffer.GetVertices() + std::size_t{3} * numbers.GetIndex(i);
        points.insert(points.end(), point, point + 3);
    }
    return new QRT3DLineGP(points.data(), static_cast<int>(points.size() / 3), 1, QRT3DLineGP::Polyline);
}

QRT3DMarkerGP* MakeMarker(QRTViz3DMarker& marker)
{
    float* points;
    int count;
    QRTSymbolType symbol;
    marker.Get(&points, &count, &symbol);
    return new QRT3DMarkerGP(points, count, symbol, 1);
}

template <class Rep>
void TakeIdentity(QRT3DRep& made, const Rep& rep)
{
    static_cast<QRT3DGeomRep&>(made).SetBoundingElement(rep.GetBoundingElement());
    made.SetGraphicAttributeSet(rep.GetGraphicAttributeSet());
    made.SetGeometricModelId(rep.GetGeometricModelId());
}

/// A body made of a refined one, element by element.
class BodyMaker
{
public:
    // Keeps references only, so rep, level and body must outlive the maker. Call AddFaces first:
    // AddElements finds the neighbours of an edge in `_faces`, which is empty until then.
    BodyMaker(QRTVizUV3DRep& rep, QRTVizRefinementLevel& level, QRTSurfacicRep& body)
        : _rep(rep), _level(level), _body(body)
    {}

    void AddFaces()
    {
        const QRTVizPrimitiveSet* const set = _rep.GetSet(QRTVizFaces);
        // Stops at the shorter of the two lists, since a face needs both its refined primitive and
        // its source. With 5 refined faces and 6 in the set, the sixth isn't made.
        for (unsigned i = 0; set && i < std::min(_level.GetNbFaces(), set->GetNumberOfPrimitives()); ++i) {
            auto* const face = new QRT3DFaceGP;
            face->SetVertexBuffer(_level.GetVertexBuffer());
            // The 0 lets the face take over the level's primitive, just as Make does for refined
            // edges. Buffer and primitive have to be in place before the box is computed.
            face->SetVizPrimitive(_level.GetFace(i), 0);
            face->ComputeBox();
            TakeNumberAndShape(face, *set->GetPrimitive(i));
            _faces[_level.GetFace(i)] = face;
            _faces[set->GetPrimitive(i)] = face; // refined edges may name the faces as they were
            _body.AddGeomFace(face, MakeLook(*set, i));
        }
    }

    // Makes elements from the source set, in the refined form where the level has one. Position i
    // links the two, so a null entry is skipped without moving the rest. The type goes on as a
    // QRTGeomType of the same number, so both enumerations must agree on these sets.
    void AddElements(QRTVizGeomType type)
    {
        const QRTVizPrimitiveSet* const set = _rep.GetSet(type);
        if (const QRTGraphicAttributeSet* const look = set ? set->GetGraphicAttributeSet(0u) : nullptr;
            look && type == QRTVizEdges)
            _body.SetGeomEdgesAttribut(*look); // all edges of a body share one
        for (unsigned i = 0; set && i < set->GetNumberOfPrimitives(); ++i) {
            QRTVizPrimitive* const own = set->GetPrimitive(i);
            if (!own)
                continue;
            QRTVizPrimitive* const refined = _level.GetPrimitive(type, i);
            QRTVizPrimitive* const shown = refined ? refined : own;
            // The level may hand back the source primitive itself. That one still belongs to the
            // rep, so only a different one may be given away or destroyed.
            QRTGraphicPrimitive* const element = Make(*shown, refined && refined != own);
            if (!element)
                continue;
            TakeNumberAndShape(element, *own);
            if (type == QRTVizEdges)
                _body.AddGeomEdge(static_cast<QRT3DEdgeGP*>(element));
            else
                _body.AddGeomElt(static_cast<QRTGeomType>(type), element, MakeLook(*set, i));
        }
    }

private:
    static QRTGraphicAttributeSet* MakeLook(const QRTVizPrimitiveSet& set, unsigned i)
    {
        const QRTGraphicAttributeSet* const look = set.GetGraphicAttributeSet(i);
        return look ? new QRTGraphicAttributeSet(*look) : new QRTGraphicAttributeSet;
    }

    /// `isOurs`: it ends here, or goes on in what is made.
    QRTGraphicPrimitive* Make(QRTVizPrimitive& primitive, bool isOurs)
    {
        QRTGraphicPrimitive* made = nullptr;
        if (auto* const edge = dynamic_cast<QRTViz3DEdge*>(&primitive)) {
            QRTViz3DFace *first = nullptr, *second = nullptr;
            edge->GetAdjacentFaces(first, second);
            if (const auto face = _faces.find(first); face != _faces.end()) {
                const auto other = _faces.find(second);
                auto* const between = new QRT3DEdgeGP;
                between->SetBoundingGPs(face->second, other != _faces.end() ? other->second : nullptr);
                // A refined edge goes on living in the new element, so the flag is false for it
                // and the early return passes by Destroy below. A source edge stays with the rep
                // and is handed over with true.
                between->SetVizPrimitive(edge, !isOurs);
                return between;
            }
            made = MakeLine(*edge, *_level.GetVertexBuffer());
        } else if (const auto* const line = dynamic_cast<QRTViz3DLine*>(&primitive)) {
            made = MakeLine(*line);
        } else if (auto* const marker = dynamic_cast<QRTViz3DMarker*>(&primitive)) {
            made = MakeMarker(*marker);
        } else if (const auto* const vertex = dynamic_cast<QRTVizIndexed3DMarker*>(&primitive)) {
            unsigned index;
            QRTSymbolType symbol;
            vertex->Get(index, &symbol);
            // The index is tested before it is used on the buffer. If it doesn't fit, no marker is
            // made; otherwise index 4 reads the floats 12 to 14.
            if (vertex->FitsInto(*_level.GetVertexBuffer()))
                made =
                    new QRT3DMarkerGP(_level.GetVertexBuffer()->GetVertices() + std::size_t{3} * index, 1, symbol, 1);
        }
        // Has to come last, because the branches above still read points out of the primitive.
        if (isOurs)
            primitive.Destroy();
        return made;
    }

    QRTVizUV3DRep& _rep;
    QRTVizRefinementLevel& _level;
    QRTSurfacicRep& _body;
    std::unordered_map<const QRTVizPrimitive*, QRT3DFaceGP*> _faces;
};

} // namespace

HRESULT QRTVizCreateSurfacicRepFromRefinedUVRep(QRTVizUV3DRep& rep, QRTVizRefinementLevel& level, QRTSurfacicRep*& made)
{
    // Tested before anything is made, so `made` is untouched on failure. BodyMaker relies on this
    // too, as it uses the buffer without a test for null.
    if (!level.GetVertexBuffer())
        return E_FAIL;
    made = QRTSurfacicRep::CreateRep();
    TakeIdentity(*made, rep);
    made->SetVertexBuffer(level.GetVertexBuffer());
    BodyMaker maker(rep, level, *made);
    maker.AddFaces();
    maker.AddElements(QRTVizEdges);
    for (int type = QRTVizBorderEdges; type <= QRTVizWires; ++type)
        maker.AddElements(static_cast<QRTVizGeomType>(type));
    return S_OK;
}

HRESULT QRTVizCreateMonoWireRepFromRefinedUVRep(QRTVizMonoWireRep& rep, QRTVizRefinementLevel& level,
                                                QRTMonoWireRep*& made)
{
    made = QRTMonoWireRep::CreateRep();
    TakeIdentity(*made, rep);
    QRTVizPrimitive* const refined = level.GetPrimitive(QRTVizWires, 0);
    const auto* const wire = dynamic_cast<QRTViz3DLine*>(refined ? refined : rep.GetWireEdge());
    if (wire) {
        QRT3DLineGP* const line = MakeLine(*wire);
        TakeNumberAndShape(line, *rep.GetWireEdge());
        made->AddGeomElt(QRTWireEdges, line, new QRTGraphicAttributeSet(rep.GetWireEdgeAttributes()));
    }
    // Only now, as `wire` may point at the refined primitive and was read above. The rep's own
    // wire must survive.
    if (refined && refined != rep.GetWireEdge())
        refined->Destroy();
    // The ends weren't refined and come straight from the rep; either may be missing. The new rep
    // files them under QRTWireFaces and the line under QRTWireEdges.
    for (QRTViz3DMarker* const point : {rep.GetFirstPoint(), rep.GetLastPoint()})
        if (point) {
            QRT3DMarkerGP* const marker = MakeMarker(*point);
            TakeNumberAndShape(marker, *point);
            made->AddGeomElt(QRTWireFaces, marker, new QRTGraphicAttributeSet(rep.GetWirePointAttributes()));
        }
    made->SetGeomEltAttribut(QRTWireFaces, rep.GetWirePointAttributes());
    return S_OK;
}

// What `quality` holds on entry has no effect, since QRTVizUVRefine first replaces it with the
// sag. For another kind of rep it stays as it was.
QRTRep* QRTVizConvertUVRepToStdRep(QRTRep& rep, float& quality)
{
    QRTVizRefinementLevel refined;
    if (auto* const body = As<QRTVizUV3DRep>(&rep)) {
        QRTSurfacicRep* made = nullptr;
        if (FAILED(QRTVizUVRefine(*body, refined, quality)) ||
            FAILED(QRTVizCreateSurfacicRepFromRefinedUVRep(*body, refined, made)))
            return nullptr;
        made->SetGeomSag(body->GetSag());
        return made;
    }
    if (auto* const wire = As<QRTVizMonoWireRep>(&rep)) {
        QRTMonoWireRep* made = nullptr;
        if (FAILED(QRTVizUVRefine(*wire, refined, quality)) ||
            FAILED(QRTVizCreateMonoWireRepFromRefinedUVRep(*wire, refined, made)))
            return nullptr;
        made->SetGeomSag(wire->GetSag());
        return made;
    }
    return nullptr;
}

// --- What a body has -------------------------------------------------------------------------------------------------

HRESULT QRTVizIsABody(QRTRep& rep)
{
    return As<QRTVizUV3DRep>(&rep) || As<QRTVizMonoWireRep>(&rep) ? S_OK : E_FAIL;
}

HRESULT QRTVizGetRepInfo(QRTRep& rep, QRTVizRepInfo& info)
{
    info = {};
    if (As<QRTVizMonoWireRep>(&rep)) {
        info.wires = 1;
        info.points = 2;
        return S_OK;
    }
    const auto* const body = As<QRTVizUV3DRep>(&rep);
    if (!body)
        return E_FAIL;
    // Indexed by geometry type, so the order must follow the enumeration, with a place for each
    // type below QRTVizNoGeomType. Null marks the faces, which are looked at one by one: a face
    // that has a normal of its own counts as flat, the others as curved.
    std::uint32_t* const counters[] = {
        &info.borderEdges, &info.darkEdges, &info.blendedEdges, &info.points, &info.points2, &info.points3,
        &info.curves,      &info.curves2,   &info.wires,        &info.others, nullptr,       &info.edges};
    for (unsigned s = 0; s < body->GetNbSets(); ++s) {
        const QRTVizPrimitiveSet* const set = body->GetSet(s);
        const int type = set ? set->GetGeomType() : int{QRTVizNoGeomType};
        if (type < 0 || type >= QRTVizNoGeomType)
            continue;
        if (counters[type])
            *counters[type] += set->GetNumberOfPrimitives();
        else
            for (unsigned i = 0; i < set->GetNumberOfPrimitives(); ++i)
                if (const auto* const face = static_cast<QRTViz3DFace*>(set->GetPrimitive(i)))
                    ++(face->GetNormal() ? info.flatFaces : info.curvedFaces);
    }
    return S_OK;
}

HRESULT GetCanonicalInformation(QRTRep& rep, ::list<int>& elements, ::list<QRTVizMeasurableIterator>& found)
{
    using Create = QRTVizMeasurableIterator* (*)(QRTVizPrimitive*, QRTVizVertexBuffer*);
    auto* const body = As<QRTVizVertexBufferRep>(&rep);
    auto* const wire = As<QRTVizMonoWireRep>(&rep);
    if (!body && !wire)
        return As<QRT3DGeomRep>(&rep) ? E_NOTIMPL : E_FAIL;
    // Without that function the call still succeeds, and each requested number gets null.
    const auto create =
        reinterpret_cast<Create>(QRTGetFunctionAddress("QRTVizIterators.dll", "CreateMeasurableIterator"));
    std::vector<QRTVizPrimitive*> primitives;
    // These have the numbers 0, 1 and 2. A missing end keeps its place as null, so the wire is 2
    // all the same.
    if (wire)
        primitives = {wire->GetFirstPoint(), wire->GetLastPoint(), wire->GetWireEdge()};
    const auto addSet = [&](int type) {
        const QRTVizPrimitiveSet* const set = body ? body->GetSet(static_cast<QRTVizGeomType>(type)) : nullptr;
        for (unsigned i = 0; set && i < set->GetNumberOfPrimitives(); ++i)
            primitives.push_back(set->GetPrimitive(i));
    };
    // The order gives the numbers. With 6 faces and 4 border edges, 0 to 5 are the faces and 7 is
    // the second border edge; null primitives count too.
    addSet(QRTVizFaces);
    for (int type = QRTVizBorderEdges; type <= QRTVizOthers; ++type)
        addSet(type);
    for (const int* const number : elements) {
        const bool isThere = number && *number >= 0 && static_cast<std::size_t>(*number) < primitives.size();
        QRTVizPrimitive* const primitive = isThere ? primitives[*number] : nullptr;
        // Appends an entry for each number, null included, so that answer k belongs to request k.
        // With 10 primitives the requests 7, 99 and -1 give one lookup and two nulls.
        found.Append(create && primitive ? create(primitive, body ? body->GetVertexBuffer() : nullptr) : nullptr);
    }
    return S_OK;
}
