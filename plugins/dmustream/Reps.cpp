/*
 * Defines the records of the single classes of reps and the table through which they are found. A
 * Take function passes members to the fields object in a fixed order, which is the layout of the
 * file; functions of derived classes first call that of their base. When reading, pointers that
 * come back null are left out, but only after everything belonging to them has been consumed.
 * FindRepClass leads from a name, a code or a class in memory to an entry of the table. Writing
 * for older programs, it falls back to a base class they know.
 */
#include "QRTDmuAccess.h"
#include "RecordCodes.h"

#include "clipping/QRTVisClippingFilter.h"
#include "clipping/QRTVisLayerFilter.h"
#include "clipping/QRTVisPolygonalScissorFilter.h"
#include "clipping/l_QRTVisFilter.h"
#include "foundation/OwnPrimitive.h"
#include "primitives2d/QRT2DArrowSymbolGP.h"
#include "primitives2d/QRT2DPolygonGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFixedArrowGP.h"
#include "primitives3d/QRT3DFixedPlanGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/QRT3DPolylineGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTVizExtendedPrimitiveSet.h"
#include "primitives3d/compact/QRTVizSimplePrimitiveSet.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps2d/QRT2DArcCircleRep.h"
#include "reps2d/QRT2DArrowSymbolRep.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/QRT2DBagRepWithToleranceScale.h"
#include "reps2d/QRT2DCustomRep.h"
#include "reps2d/QRT2DImagePixelRep.h"
#include "reps2d/QRT2DLineRep.h"
#include "reps2d/QRT2DPerforatedPolygonRep.h"
#include "reps2d/QRT2DPointRep.h"
#include "reps2d/QRT2DPolygonRep.h"
#include "reps2d/QRT2DScissorBagRep.h"
#include "reps2d/QRT2DTo3DRep.h"
#include "reps3d/QRT3DArcCircleRep.h"
#include "reps3d/QRT3DAxisRep.h"
#include "reps3d/QRT3DAxisSystemRep.h"
#include "reps3d/QRT3DBagRepWithToleranceScale.h"
#include "reps3d/QRT3DCurveRep.h"
#include "reps3d/QRT3DCurvedPipeRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DFilterBagRepWithToleranceScale.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "reps3d/QRT3DLineRep.h"
#include "reps3d/QRT3DLodRep.h"
#include "reps3d/QRT3DMirrorRep.h"
#include "reps3d/QRT3DPlanRep.h"
#include "reps3d/QRT3DPointRep.h"
#include "reps3d/QRT3DScalePlaneRep.h"
#include "reps3d/QRT3DSemanticBagRep.h"
#include "reps3d/QRTGroundRep.h"
#include "reps3d/QRTMonoWireRep.h"
#include "reps3d/QRTVizVertexBufferRep.h"
#include "reps3d/QRTVizVoxelRep.h"
#include "streams/QRTStreamerClassNames.h"
#include "streams/RecordTags.h"
#include "tessellation/OrdinaryCopy.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVRXRep.h"
#include "tessellation/QRTVizMonoWireRep.h"
#include "tessellation/QRTVizSurfacicRepProxy.h"
#include "tessellation/QRTVizUV3DRep.h"

#include <algorithm>
#include <array>
#include <bit>
#include <string_view>

// What each class of reps has beside the fields of all. A function serves both directions.

using namespace QRTInternal;

namespace {

// Stands as three axes and the origin, 12 floats. The components are taken from the matrix in both
// directions, but when reading they are overwritten and set back.
void Place(Fields& fields, QRT4x4Matrix& matrix)
{
    QRTMathVectorf x, y, z;
    QRTMathPointf origin;
    matrix.GetComponents(x, y, z, origin);
    for (float* const row : {x.Data(), y.Data(), z.Data(), origin.Data()})
        fields.Place(row, 3);
    if (fields.IsReading())
        matrix.SetComponents(x, y, z, origin);
}
// The same in the plane: two axes and the origin, 6 floats.
void Place(Fields& fields, QRT3x3Matrix& matrix)
{
    QRTMathVector2Df x, y;
    QRTMathPoint2Df origin;
    matrix.GetComponents(x, y, origin);
    for (float* const row : {x.Data(), y.Data(), origin.Data()})
        fields.Place(row, 2);
    if (fields.IsReading())
        matrix.SetComponents(x, y, origin);
}

// A flag comes first, and the matrix follows only if it is true. If a file has none, the bag is
// left as it is, without a call of SetMatrix.
template <class Matrix, class Bag>
void TakeMatrix(Fields& fields, Bag& bag, const Matrix* written)
{
    bool hasMatrix = written != nullptr;
    fields(hasMatrix);
    if (!hasMatrix)
        return;
    Matrix matrix = written ? *written : Matrix();
    Place(fields, matrix);
    if (fields.IsReading())
        bag.SetMatrix(matrix);
}

// Filters are counted, so a holder gives back its reference instead of deleting them.
struct ReleaseFilter
{
    void operator()(QRTVisFilter* filter) const { filter->Release(); }
};
using FilterRef = std::unique_ptr<QRTVisFilter, ReleaseFilter>;

/// Empty, to be read. Null: the tag isn't that of a filter.
QRTVisFilter* MakeFilter(unsigned char tag)
{
    // What is passed to Create below only yields an empty filter of the right class; its content
    // comes from the UnStream that the caller does next.
    constexpr unsigned char NoLayers[1024] = {};
    switch (tag) {
    case QRTRecordTag::LayerFilter:
        return QRTVisLayerFilter::Create(NoLayers, QRTLayersReplace);
    case QRTRecordTag::ClippingPlanes:
        return QRTVisClippingFilter::Create(0, nullptr, nullptr, nullptr);
    case QRTRecordTag::Scissor:
        return QRTVisPolygonalScissorFilter::Create(0, nullptr, {}, {1, 0, 0}, {0, 1, 0}, {});
    default:
        return nullptr;
    }
}

} // namespace

// --- 3D bags -----------------------------------------------------------------------------------------------------------

void QRTDmuAccess::Take(RepFields& fields, QRT3DBagRep& bag)
{
    TakeMatrix(fields, bag, bag.GetMatrix());
}

void QRTDmuAccess::Take(RepFields& fields, QRT3DSemanticBagRep& bag)
{
    // The fields of the base come first, in both directions. Swapping the two would make existing
    // files unreadable.
    Take(fields, static_cast<QRT3DBagRep&>(bag));
    fields(bag._type);
}

/// Its bodies are in the file in which it stands.
void QRTDmuAccess::Take(RepFields& fields, QRTVRXRep& file)
{
    Take(fields, static_cast<QRT3DBagRep&>(file));
    // The loader comes from the streamer that reads and isn't part of the record, so writing has
    // nothing to do here.
    if (fields.IsReading())
        file.SetLoader(fields.GetStreamer().GetBodyLoader());
}

/// Filters write themselves, some of them nothing. No tag ends their list.
void QRTDmuAccess::Take(RepFields& fields, QRT3DFilterBagRep& bag)
{
    Take(fields, static_cast<QRT3DBagRep&>(bag));
    QRTStreamer& streamer = fields.GetStreamer();
    if (!fields.IsReading()) {
        for (QRTVisFilter* const filter : bag._filters) {
            // Filters without a letter, or whose letter isn't streamed, are passed over without a
            // message.
            const bool isWanted = filter->GetLetter() && filter->GetLetter()->IsStreamed();
            // The filter's own Stream is tried first and WriteFilter only if that fails. If both
            // fail the scene is still written, without this filter.
            if (isWanted && FAILED(filter->Stream(streamer, 1)) && !WriteFilter(fields, *filter))
                TellOfScene("a filter is left out");
        }
        // Ends the list for the loop below, which has no count to go by. It is needed even if no
        // filter was written.
        streamer.WriteUChar(QRTRecordTag::NoRecord);
        return;
    }
    // Ends at NoRecord or when the stream is corrupted; the latter keeps a damaged file from
    // running on forever.
    while (!streamer.IsCorrupted()) {
        unsigned char tag = 0;
        streamer.ReadUChar(tag);
        if (tag == QRTRecordTag::NoRecord)
            return;
        // TakeFilter gets the tag first, and MakeFilter only those it returns null for. A tag that
        // neither knows makes the stream corrupted, since the length of what follows is unknown.
        if (const FilterRef own{TakeFilter(fields, tag, nullptr)})
            bag.AddFilter(own.get());
        else if (const FilterRef filter{MakeFilter(tag)}) {
            filter->UnStream(streamer);
            // After UnStream, so that the bag gets the filter with its content. The reference held
            // here ends with this branch, and the bag has to have its own.
            bag.AddFilter(filter.get());
        } else
            streamer.SetCorrupted();
    }
}

// One function for the 2D and 3D bags with such a scale, which follows the fields of the bag
// below. When writing, the same value is simply set again.
template <class Bag>
void QRTDmuAccess::Take(RepFields& fields, BagWithToleranceScale<Bag>& bag)
{
    Take(fields, static_cast<Bag&>(bag));
    float scale = 1;
    bag.GetToleranceScale(scale);
    fields(scale);
    bag.SetToleranceScale(scale);
}

// --- 3D leaves ---------------------------------------------------------------------------------------------------------

void QRTDmuAccess::Take(RepFields& fields, QRT3DAxisRep& rep)
{
    for (auto& arrow : rep._arrows)
        fields.Any(arrow);
    bool hasFrame{rep._frame};
    fields(hasFrame);
    if (!hasFrame)
        return;
    // When reading, a rep made without a frame gets one to be filled; an existing one is
    // overwritten in place. When writing, the flag has already shown that there is one.
    if (!rep._frame)
        rep._frame = QRTMake<QRT4x4Matrix>();
    Place(fields, *rep._frame);
}

namespace {

/// Only bodies link edges with their faces again: elsewhere they stand as lines.
void TakeAlone(RepFields& fields, QRTGraphicPrimitive*& primitive)
{
    // When reading, primitive is yet to be filled, so there is nothing to look at and it is taken
    // as it comes. When writing, only edges need the detour below.
    auto* const edge = fields.IsReading() ? nullptr : dynamic_cast<QRT3DEdgeGP*>(primitive);
    if (!edge) {
        fields.Any(primitive);
        return;
    }
    QRT3DBoundingGP *first, *second;
    float* vertices = nullptr;
    int *places = nullptr, count = 0;
    edge->Get(&first, &second, &vertices, &places, &count);
    std::vector<float> points;
    // The places are offsets in floats, not numbers of points: places 0 and 6 take floats 0 to 2
    // and 6 to 8, the first and third point, and give a line of two points.
    for (int i = 0; i < count && vertices; ++i)
        points.insert(points.end(), vertices + places[i], vertices + places[i] + 3);
    // The line lives only until it is written. The caller's pointer still refers to the edge, so
    // writing doesn't change the rep.
    const OwnPrimitive<QRTGraphicPrimitive> line(
        new QRT3DPolylineGP(points.data(), static_cast<int>(points.size() / 3), 1));
    QRTGraphicPrimitive* written = line.get();
    fields.Any(written);
}

} // namespace

/// The parts of a custom rep.
template <class Part>
void QRTDmuAccess::TakeParts(RepFields& fields, std::vector<Part>& parts)
{
    // A part has at least one byte for its primitive and two words for its look, so 9 bytes.
    constexpr int LeastSize = 1 + 2 * sizeof(std::uint32_t);
    const std::size_t count = fields.Count(parts.size(), LeastSize);
    parts.reserve(count);
    for (std::size_t i = 0; i < count; ++i) {
        // A copy, so that writing leaves the rep alone. When reading, the look is consumed even if
        // the primitive is null, and only then is the part dropped; the rep may thus end up with
        // fewer parts than the count says.
        Part part = fields.IsReading() ? Part{} : parts[i];
        TakeAlone(fields, part.primitive);
        fields(part.attributes);
        if (fields.IsReading() && part.primitive)
            parts.push_back(part);
    }
}

void QRTDmuAccess::Take(RepFields& fields, QRT3DCustomRep& rep)
{
    TakeParts(fields, rep._parts.GetAll());
}

void QRTDmuAccess::Take(RepFields& fields, QRT3DAxisSystemRep& rep)
{
    Take(fields, static_cast<QRT3DCustomRep&>(rep));
    fields(rep._length, rep._kind);
    const QRTMetaClass *const mark = QRT3DMarkerGP::MetaObject(), *const arrow = QRT3DFixedArrowGP::MetaObject(),
                              *const plane = QRT3DFixedPlanGP::MetaObject();
    // The kind promises which primitive stands at which index: for a system a mark, three arrows
    // and three planes, otherwise one plane. TakeParts may have dropped some, which moves the
    // later ones forward.
    std::vector<const QRTMetaClass*> expected;
    if (rep._kind == QRT3DAxisSystemRep::System)
        expected = {mark, arrow, arrow, arrow, plane, plane, plane};
    else
        expected = {plane};
    // A missing primitive or one of another class takes the promise back. If the mark was lost,
    // for instance, an arrow stands at index 0 and the kind becomes Undecided; the parts
    // themselves stay.
    for (std::size_t i = 0; i < expected.size(); ++i)
        if (i >= static_cast<std::size_t>(rep.GetGPSize()) || !rep.GetGP(static_cast<int>(i))->IsAKindOf(expected[i]))
            rep._kind = QRT3DAxisSystemRep::Undecided;
}

/// The last level stands for what is too small to be seen, and may be a line.
template <class Shape>
void QRTDmuAccess::TakeLevels(RepFields& fields, QRTRoundRep& rep)
{
    // The sags come before the levels, as a rep being read must have them set before it is asked
    // for its number of levels.
    std::vector<float> sags = rep._sags;
    fields.Array(sags);
    if (fields.IsReading())
        rep.SetSags(sags);
    for (int i = 0; i < rep.GetLevelCount(); ++i) {
        QRTGraphicPrimitive* level = rep.GetLevel(i);
        // With three levels, 0 and 1 must be of class Shape and 2 may be something else. A single
        // level is the finest one and not the last resort, hence the test for i > 0.
        if (i > 0 && i == rep.GetLevelCount() - 1)
            fields.Any(level);
        else {
            // A level of another class gives null here, and is written as such.
            auto* shape = dynamic_cast<Shape*>(level);
            fields.Any(shape);
            level = shape;
        }
        // After a null the rep keeps what it has at this level.
        if (fields.IsReading() && level)
            rep.SetLevel(i, level);
    }
}

void QRTDmuAccess::Take(RepFields& fields, QRT3DCylinderRep& rep)
{
    TakeLevels<QRT3DCylinderGP>(fields, rep);
    fields(rep._axis);
}

/// Hosts choose the bodies: some have faces.
void QRTDmuAccess::Take(RepFields& fields, QRT3DCurvedPipeRep& rep)
{
    // The widest class is given as Shape, so the cast in TakeLevels lets through whatever the host
    // chose.
    TakeLevels<QRTGraphicPrimitive>(fields, rep);
}

/// Without levels of detail the finest one stays, which is the part itself.
void QRTDmuAccess::Take(RepFields& fields, QRT3DLodRep& rep)
{
    // The setting matters only to a writer; a reader takes as many levels as the file has.
    const bool isFinestAlone = !fields.IsReading() && fields.Wants(QRTVRXSetting::NoLods);
    // With NoLods a rep of three levels writes 1, that at index 0, and an empty one still writes
    // 0.
    const std::size_t count = fields.Count(std::min(rep._levels.size(), isFinestAlone ? 1 : rep._levels.size()));
    rep._levels.reserve(count);
    rep._sags.reserve(count);
    for (std::size_t i = 0; i < count && !fields.GetStreamer().IsCorrupted(); ++i) {
        float sag = fields.IsReading() ? 0 : rep._sags[i];
        QRTRep* level = fields.IsReading() ? nullptr : rep._levels[i];
        fields(sag);
        fields.Owned(level);
        if (!fields.IsReading() || !level)
            continue;
        if (level->IsA3DRep()) {
            // Level and sag are added together or not at all: the two vectors must keep the same
            // length, since they are read by the same index.
            rep._levels.push_back(static_cast<QRT3DRep*>(level));
            rep._sags.push_back(sag);
        } else
            level->Destroy();
    }
}

void QRTDmuAccess::Take(RepFields& fields, QRT3DLineRep& rep)
{
    fields.Any(rep._line);
}

void QRTDmuAccess::Take(RepFields& fields, QRT3DCurveRep& rep)
{
    fields.Array(rep._sags);
    // Sags and levels go in pairs and only the sags carry a count, so they have to be read first.
    rep._levels.resize(rep._sags.size());
    for (auto& level : rep._levels) {
        QRT3DLineGP* line = level.get();
        fields.Any(line);
        if (fields.IsReading() && line) {
            // The file may hold a line of another class, but the levels are polylines. The points
            // are taken over into a new one, and the line that was read is destroyed afterwards.
            level.reset(new QRT3DPolylineGP(line->GetPoints(), line->GetNbPoints(), 1));
            QRTGraphicPrimitive::Destroy(line);
        }
    }
}

void QRTDmuAccess::Take(RepFields& fields, QRT3DPointRep& rep)
{
    fields.Any(rep._marker);
}

void QRTDmuAccess::Take(RepFields& fields, QRT3DPlanRep& rep)
{
    fields.Any(rep._plane);
}

void QRTDmuAccess::Take(RepFields& fields, QRT3DArcEllipseRep& rep)
{
    fields.Any(rep._arc);
}

void QRTDmuAccess::Take(RepFields& fields, QRTMonoWireRep& rep)
{
    // Count gives the number to use in both directions, so this resize changes nothing when
    // writing and makes room for null pointers when reading.
    rep._faces.resize(fields.Count(rep._faces.size()));
    for (QRTGraphicPrimitive*& face : rep._faces)
        fields.Any(face);
    rep._edges.resize(fields.Count(rep._edges.size()));
    for (auto& edge : rep._edges) {
        // The wire has no bodies with which its edges could be linked, so they go through
        // TakeAlone and come back as lines.
        TakeAlone(fields, edge.primitive);
        fields(edge.attributes);
    }
    if (fields.IsReading()) {
        // Only after both loops: the entries are needed until their data has been consumed. An
        // edge takes its look with it.
        std::erase(rep._faces, nullptr);
        std::erase_if(rep._edges, [](const auto& edge) { return !edge.primitive; });
    }
    // That the faces have no look of their own is a state in itself, kept by the flag. Writing a
    // usual look instead would make them seem to have one.
    bool hasLook = rep._faceAttributes.has_value();
    fields(hasLook);
    if (!hasLook)
        return;
    QRTGraphicAttributeSet look = rep.GetFaceAttributes();
    fields(look);
    rep._faceAttributes = look;
}

void QRTDmuAccess::Take(RepFields& fields, QRTVizVoxelRep& rep)
{
    bool hasTree = rep._tree != nullptr;
    fields(hasTree);
    if (!hasTree)
        return;
    if (!fields.IsReading()) {
        // The tree writes itself past the fields object, so this call and UnStreamProxy below have
        // to match each other.
        rep._tree->StreamProxy(fields.GetStreamer());
        return;
    }
    auto* const tree = new QRTVizVoxelGP;
    tree->UnStreamProxy(fields.GetStreamer());
    rep.SetTree(tree, QRTVizVoxelRep::AroundCube);
}

/// The sets know their primitives, and lose those that the buffer doesn't have.
void QRTDmuAccess::Take(RepFields& fields, QRTVizVertexBufferRep& rep)
{
    // The order matters: the buffer comes first because the sets and the levels of detail refer to
    // its vertices and are checked against it when read.
    QRTStreamer& streamer = fields.GetStreamer();
    fields(rep._sag);
    bool hasBuffer = rep._vertexBuffer != nullptr;
    // Filled by Buffer when reading. Primitives that use vertices listed here are replaced below
    // by copies that do without them.
    std::vector<std::uint32_t> mended;
    fields(hasBuffer);
    if (hasBuffer) {
        QRTVizVertexBuffer* buffer = rep._vertexBuffer;
        fields.Buffer(buffer, mended);
        if (!buffer)
            return;
        if (fields.IsReading()) {
            rep.SetVertexBuffer(buffer);
            // The rep has its own reference by now, so the one that came from reading is given up.
            buffer->Release();
        }
        // The sets are streamed with this number known, so it must be set before the first of
        // them, in both directions.
        streamer.SetNumberOfVertices(static_cast<int>(rep._vertexBuffer->GetNumberOfVertices()));
    }

    const std::size_t setCount = fields.Count(rep._setCount);
    if (!fields.IsReading()) {
        for (std::size_t i = 0; i < setCount; ++i)
            rep._sets[i]->Stream(streamer, 1);
    } else {
        // Sized for the most sets a rep can have instead of by the count in the file, which may be
        // damaged; the loop keeps to the same limit.
        auto** const sets = new QRTVizPrimitiveSet*[QRTVizVertexBufferRep::MostSets];
        unsigned readCount = 0;
        while (readCount < std::min<std::size_t>(setCount, QRTVizVertexBufferRep::MostSets) &&
               !streamer.IsCorrupted()) {
            unsigned char tag = 0;
            streamer.ReadUChar(tag);
            // Tags other than that of simple sets are taken for extended ones.
            QRTVizPrimitiveSet* const set = tag == QRTVizPrimitiveSet::SimpleTag
                                                ? static_cast<QRTVizPrimitiveSet*>(new QRTVizSimplePrimitiveSet)
                                                : new QRTVizExtendedPrimitiveSet;
            set->UnStream(streamer);
            // Must come before the loop below, which looks into the primitives and counts as lost
            // those that are null.
            if (rep._vertexBuffer)
                set->CheckAgainst(*rep._vertexBuffer);
            for (unsigned i = 0; i < set->GetNumberOfPrimitives(); ++i) {
                QRTVizPrimitive*& primitive = set->_primitives[i];
                if (!primitive)
                    fields.NoteLoss();
                if (!primitive || !UsesAny(*primitive, mended))
                    continue;
                // Without the mended vertices an edge may fall into several stretches, and its
                // copy has just one of them. Two stretches thus mean that one is lost; a single
                // one isn't noted.
                auto* const edge = dynamic_cast<QRTViz3DEdge*>(primitive);
                if (edge && GetStretchesWithout(mended, *edge).size() > 1) // one of them remains
                    fields.NoteLoss();
                // The copy is made from the old primitive before the slot is overwritten, and only
                // then is the old one destroyed.
                QRTVizPrimitive* const former = std::exchange(primitive, CopyWithout(mended, *primitive));
                former->Destroy();
            }
            sets[readCount++] = set;
        }
        // The array itself goes to the rep along with its sets and isn't freed here.
        rep.SetSets(readCount, sets);
    }

    const std::size_t levelCount = fields.Count(rep.NumberOfLODs());
    for (unsigned i = 0; i < levelCount && !streamer.IsCorrupted(); ++i) {
        QRTGraphicAttributeSet look = fields.IsReading() ? QRTGraphicAttributeSet() : *rep.LODAttribute(i);
        float sag = rep.LODSag(i);
        fields(look, sag);
        // A face made here belongs to this loop until AddLOD takes it. When writing it is the
        // rep's own and mustn't be destroyed.
        QRTViz3DFace* const face = fields.IsReading() ? new QRTViz3DFace : rep.LODFace(i);
        if (!fields.IsReading())
            face->Stream(streamer, 0);
        else {
            face->UnStream(streamer);
            // Asked before UsesAny and CopyWithout, so these see only faces whose vertices exist.
            // Without a buffer no face is sound.
            const bool isSound = rep._vertexBuffer && face->FitsInto(*rep._vertexBuffer);
            // A face that needs no change goes to the rep itself, and continue passes over the
            // Destroy at the end.
            if (isSound && !UsesAny(*face, mended)) {
                rep.AddLOD(face, look, sag);
                continue;
            }
            // Here the rep gets a copy, so the face that was read is destroyed below, just like
            // one that doesn't fit.
            if (isSound)
                rep.AddLOD(CopyWithout(mended, *face), look, sag);
            else
                fields.NoteLoss();
            face->Destroy();
        }
    }
}

void QRTDmuAccess::Take(RepFields& fields, QRTSurfacicRep& rep)
{
    fields.Body(rep);
}

/// One that reflects chosen parts reflects the whole scene when it comes back.
void QRTDmuAccess::Take(RepFields& fields, QRT3DMirrorRep& rep)
{
    fields(rep._point, rep._normal);
    QRT3DMirrorGP* surface = rep._surface.get();
    fields.Any(surface);
    // If no surface was read, the rep keeps the one it was made with. The message below is for
    // what the record has no field for: the list of chosen parts.
    if (fields.IsReading() && surface)
        rep._surface.reset(surface);
    else if (rep._mirroredReps)
        TellOfScene("what a mirror reflects is left out, if it isn't the whole scene");
}

/// Its lines and labels are its children.
void QRTDmuAccess::Take(RepFields& fields, QRT3DScalePlaneRep& rep)
{
    fields(rep._inverseScale);
    // The axes have no mark in the file: x comes before y, size before spacing.
    for (QRT3DScalePlaneRep::Axis* const axis : {&rep._x, &rep._y})
        fields(axis->size, axis->spacing);
}

void QRTDmuAccess::Take(RepFields& fields, QRTGroundRep& rep)
{
    // How far the ground has been moved along its vertical: with a vertical of 0, 0, 1, a plane
    // origin at height 0 and a current one at 2.5, the offset is 2.5. The file has this distance
    // in place of the current origin.
    float offset = (rep._currentOrigin - rep._planeOrigin) * (rep._vertical * 1.f);
    fields(rep._hasFace, rep._hasOriginMark, rep._isSeenFromBelow, rep._size, rep._firstGridLook, rep._secondGridLook,
           rep._givenOrigin, rep._planeOrigin, rep._vertical, offset);
    // Only now, as the move needs the plane origin and the vertical that were just read.
    if (fields.IsReading())
        rep.Translate(offset);
}

// --- 2D reps -----------------------------------------------------------------------------------------------------------

void QRTDmuAccess::Take(RepFields& fields, QRT2DBagRep& bag)
{
    TakeMatrix(fields, bag, bag.GetMatrix());
}

void QRTDmuAccess::Take(RepFields& fields, QRT2DScissorBagRep& bag)
{
    Take(fields, static_cast<QRT2DBagRep&>(bag));
    // The first float holds the number of points, and its sign tells whether the border is
    // visible: -4 means four points without a visible border, followed by 8 coordinates. The file
    // has the two apart.
    const int count = bag._polygon ? static_cast<int>(std::abs(bag._polygon[0])) : 0;
    bool isBorderVisible = bag._polygon && bag._polygon[0] > 0;
    std::vector<float> points;
    if (count > 0)
        points.assign(bag._polygon + 1, bag._polygon + 1 + 2 * count);
    fields(bag._isActive, isBorderVisible);
    fields.Array(points);
    // Two floats make a point, so 8 give 4. SetPolygon is called even without points, which clears
    // what the bag had.
    if (fields.IsReading())
        bag.SetPolygon(static_cast<int>(points.size() / 2), points.data(), isBorderVisible);
}

void QRTDmuAccess::Take(RepFields& fields, QRT2DTo3DRep& rep)
{
    // The plane stands like the matrix of a 3D bag: a flag, then 12 floats if there is one. The
    // kind of matrix is named, since a 2D rep has a 3D one here.
    TakeMatrix<QRT4x4Matrix>(fields, rep, rep.GetPlane());
    fields(rep._staticMode, rep._priorityAsZ, rep._advancedPriority, rep._spherical, rep._anchor);
}

void QRTDmuAccess::Take(RepFields& fields, QRT2DCustomRep& rep)
{
    TakeParts(fields, rep._parts.GetAll());
}

void QRTDmuAccess::Take(RepFields& fields, QRT2DImagePixelRep& rep)
{
    fields.Any(rep._primitive);
    fields(rep._zoomMode, rep._xOffset, rep._yOffset, rep._offsetsInImagePixels);
}

void QRTDmuAccess::Take(RepFields& fields, QRT2DPerforatedPolygonRep& rep)
{
    // The polygon has its own pair of functions for the stream, which have to match. The outlines
    // follow with a count of their own.
    if (fields.IsReading())
        rep.UnStreamPerforatedPolygon(fields.GetStreamer());
    else
        rep.StreamPerforatedPolygon(fields.GetStreamer());
    rep._outlines.resize(fields.Count(rep._outlines.size()));
    for (auto& outline : rep._outlines)
        fields.Any(outline);
    // Outlines that came back null are removed after the loop, so that the count from the file
    // holds while it runs.
    if (fields.IsReading())
        std::erase(rep._outlines, nullptr);
}

// For reps that have just one primitive, in a smart pointer of this name. Without the constraint
// the template would match a derived class exactly, and win over the function written for its
// base.
template <class Leaf>
requires requires(Leaf& leaf)
{
    leaf._primitive.get();
}
void QRTDmuAccess::Take(RepFields& fields, Leaf& leaf)
{
    fields.Any(leaf._primitive);
}

// --- The table ---------------------------------------------------------------------------------------------------------

#define QRT_REP_CLASS(Class, ...) QRTDmuAccess::Describe<Class>(#Class __VA_OPT__(, ) __VA_ARGS__)

// Built at the first call and never changed, so pointers to its entries can be kept. Names and own
// codes are what files refer to: a class that is renamed needs its old name here, and an own code
// must be unique, since the first match is taken.
const std::vector<RepClass>& QRTInternal::GetRepClasses()
{
    static const std::vector<RepClass> classes = {
        QRT_REP_CLASS(QRT3DAxisRep),
        QRT_REP_CLASS(QRT3DBagRep),
        QRT_REP_CLASS(QRT3DCurvedPipeRep),
        QRT_REP_CLASS(QRT3DCustomRep),
        QRT_REP_CLASS(QRT3DCylinderRep),
        QRT_REP_CLASS(QRT3DLodRep),
        QRT_REP_CLASS(QRTSurfacicRep),
        QRT_REP_CLASS(QRT3DLineRep),
        QRT_REP_CLASS(QRT2DBagRep),
        QRT_REP_CLASS(QRT2DCustomRep),
        QRT_REP_CLASS(QRT3DCurveRep),
        QRT_REP_CLASS(QRT3DPointRep),
        QRT_REP_CLASS(QRT3DPlanRep),
        QRT_REP_CLASS(QRTMonoWireRep),
        QRT_REP_CLASS(QRT2DTo3DRep),
        QRT_REP_CLASS(QRTVRXRep),
        QRT_REP_CLASS(QRTVizVoxelRep),
        QRT_REP_CLASS(QRT3DSemanticBagRep),
        QRT_REP_CLASS(QRTVizVertexBufferRep),
        QRT_REP_CLASS(QRTVizSurfacicRepProxy),
        QRTDmuAccess::Describe<QRTVRXRep>("QRTSmartVRXRep"), // without a class of its own
        QRT_REP_CLASS(QRT2DScissorBagRep),
        QRT_REP_CLASS(QRT2DPointRep),
        QRT_REP_CLASS(QRT3DFilterBagRep),
        QRT_REP_CLASS(QRT3DArcCircleRep),
        QRT_REP_CLASS(QRT3DArcEllipseRep),
        QRT_REP_CLASS(QRT3DAxisSystemRep),
        QRT_REP_CLASS(QRT3DBagRepWithToleranceScale),
        QRT_REP_CLASS(QRT2DLineRep),
        QRT_REP_CLASS(QRT2DArcCircleRep),
        QRT_REP_CLASS(QRT2DArcEllipseRep),
        QRT_REP_CLASS(QRT2DArrowSymbolRep),
        QRT_REP_CLASS(QRT2DPolygonRep),
        QRT_REP_CLASS(QRT2DImagePixelRep),
        QRT_REP_CLASS(QRT2DPerforatedPolygonRep),
        QRT_REP_CLASS(QRT3DFilterBagRepWithToleranceScale),
        QRT_REP_CLASS(QRT3DLightSourceRep, 1),
        QRT_REP_CLASS(QRT3DMirrorRep, 2),
        QRT_REP_CLASS(QRT3DScalePlaneRep, 3),
        QRT_REP_CLASS(QRTGroundRep, 4),
        QRT_REP_CLASS(QRT2DBagRepWithToleranceScale, 5),
    };
    return classes;
}

#undef QRT_REP_CLASS

// Compares the text and not the pointers, so the name may come from a file. Null is caught first,
// because a string_view can't be made from it.
const RepClass* QRTInternal::FindRepClass(const char* name)
{
    if (!name)
        return nullptr;
    const auto& classes = GetRepClasses();
    const auto found = std::ranges::find(classes, std::string_view(name), &RepClass::name);
    return found != classes.end() ? &*found : nullptr;
}

const RepClass* QRTInternal::FindRepClass(unsigned char code)
{
    const auto& classes = GetRepClasses();
    const auto own = std::ranges::find(classes, code, &RepClass::ownCode);
    // Code 0 in the table means that a class has none, so a search for it would find the first
    // such entry; it must go to the streamer's names like the other codes. Own codes come first: 3
    // gives QRT3DScalePlaneRep whatever the streamer calls it.
    return code && own != classes.end() ? &*own : FindRepClass(QRTStreamer::_classNames->GetName(code));
}

namespace {

// Both must be in the table, as TakeOrdinaryCopy uses the entry it finds without a test for null.
constexpr const char *WireClass = "QRTMonoWireRep", *BodyClass = "QRTVizVertexBufferRep";

/// What can be refined stands as an ordinary rep that looks the same, and has the same elements.
void TakeOrdinaryCopy(RepFields& fields, QRTRep& rep, const char* name)
{
    struct Destroy
    {
        void operator()(QRTRep* copy) const { copy->Destroy(); }
    };
    // The copy exists only during this call. It goes by Destroy and not by delete, which is why
    // the pointer has its own deleter.
    const std::unique_ptr<QRTRep, Destroy> copy(MakeOrdinaryCopy(rep));
    FindRepClass(name)->take(fields, copy ? *copy : rep);
}
// This entry and the next aren't in the table and can't make a rep: they serve writing alone. They
// bear the name of the ordinary class, so a reader finds that one and gets an ordinary rep.
const RepClass RefinableWire = {WireClass, 0, nullptr,
                                [](RepFields& fields, QRTRep& rep) { TakeOrdinaryCopy(fields, rep, WireClass); }};
const RepClass RefinableBody = {BodyClass, 0, nullptr,
                                [](RepFields& fields, QRTRep& rep) { TakeOrdinaryCopy(fields, rep, BodyClass); }};

} // namespace

// Climbs from the class of the rep to its bases and takes the first that fits, so a class without
// a record stands as its nearest base with one. Null means that not even a base has a record.
const RepClass* QRTInternal::FindRepClass(const QRTMetaClass* kind, int version)
{
    for (; kind; kind = kind->GetBase()) {
        // The refinable classes are compared before the table is searched, on each step, so
        // classes derived from them are written as ordinary copies too.
        if (kind == QRTVizMonoWireRep::MetaObject())
            return &RefinableWire;
        if (kind == QRTVizUV3DRep::MetaObject())
            return &RefinableBody;
        // A class with an own code is passed over for versions before FirstWithOwnRecords, and the
        // climb goes on: for these a QRTGroundRep stands as the nearest base that has a record
        // without such a code.
        if (const RepClass* const found = FindRepClass(kind->GetName()))
            if (!found->ownCode || version >= FirstWithOwnRecords)
                return found;
    }
    return nullptr;
}
