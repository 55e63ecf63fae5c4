/*
 * Writes tessellated bodies and single wires to a stream as records, and builds them again on
 * reading. On writing, the class of the rep picks the path: a refinable body or wire is described
 * as it stands, while an ordinary one is converted first and the copy described. A form byte and a
 * kind byte precede the record, and the reader chooses between body and wire by them. A rep is
 * built only from a record that came in whole and whose counts and indices fit together; otherwise
 * the caller gets a failure and a null rep.
 */
#include "files/QRTVizUVRStreamOptions.h"
#include "foundation/QRTGraphicPrimitive.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/compact/QRTVizExtendedPrimitiveSet.h"
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"
#include "primitives3d/compact/QRTVizSimplePrimitiveSet.h"
#include "reps3d/QRTMonoWireRep.h"
#include "system/As.h"
#include "system/QRTRef.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVizMonoWireRep.h"
#include "tessellation/QRTVizUV3DEdge.h"
#include "tessellation/QRTVizUV3DFace.h"
#include "tessellation/QRTVizUV3DLine.h"
#include "tessellation/QRTVizUV3DMarker.h"
#include "tessellation/QRTVizUV3DRep.h"
#include "uvcoding/Primitives.h"

#include <algorithm>
#include <memory>

/// What reps tell their codecs alone.
class [[gnu::visibility("hidden")]] QRTDmuAccess{public : static void AddLevel(
    QRTVizUV3DRep & rep, QRTViz3DFace* face, const QRTGraphicAttributeSet& look, float sag){rep.AddLOD(face, look, sag);
}
// BodyBuilder::Build hands this value back as the second entry of SetQualities, so both places
// must agree on the order.
static float GetSecondQuality(const QRTVizUV3DRep& rep)
{
    return rep._qualities[1];
}
}
;

using namespace QRTInternal;

namespace {

// Goes into the header and again in front of each body, and both readers refuse another value.
// Changing it makes streams written before unreadable.
constexpr std::uint8_t Form = 1;
// These values are stored in the stream, so their order must stay. The range check on reading also
// counts on Wire being the last.
enum BodyKind : std::uint8_t { Surface, Wire };
// Stored beside each part of a wire. A number outside these three matches no branch in Build and
// ends the read.
enum Role : std::uint8_t { Line, FirstPoint, LastPoint };

struct EndRep
{
    void operator()(QRTRep* rep) const { rep->Destroy(); }
};

// --- Bodies ----------------------------------------------------------------------------------------------------------

std::vector<float> Copy(const float* values, std::size_t count)
{
    return values ? std::vector<float>(values, values + count) : std::vector<float>();
}

// Faces name edges and edges name faces, across sets and in any order, so a first pass numbers
// them and a second describes them. The record holds copies and does not depend on the rep
// afterwards.
BodyRecord Describe(const QRTVizUV3DRep& rep)
{
    BodyRecord body;
    body.deviation = rep.GetMesh0Quality();
    body.secondQuality = QRTDmuAccess::GetSecondQuality(rep);
    body.sag = rep.GetSag();
    QRTVizVertexBuffer* const buffer = rep.GetVertexBuffer();
    if (buffer) {
        body.points = Copy(buffer->GetVertices(), std::size_t{3} * buffer->GetNumberOfVertices());
        body.normals = Copy(buffer->GetNormals(), std::size_t{3} * buffer->GetNumberOfNormals());
        body.uv = Copy(buffer->GetUV(), std::size_t{2} * buffer->GetNumberOfUV());
        body.textureDimension = buffer->GetNumberOfTextureCoordinates();
        body.textures = Copy(buffer->GetTextures(), std::size_t{body.textureDimension} * buffer->GetNumberOfTextures());
    }
    NeighbourNumbers numbers;
    // Faces and edges are counted apart and from 1, which leaves 0 free for "no neighbour". Two
    // faces followed by an edge get 1, 2 and 1. The order must match the one in which BodyBuilder
    // fills _faces and _edges.
    unsigned edgeCount = 0, faceCount = 0;
    for (unsigned s = 0; s < rep.GetNbSets(); ++s)
        for (unsigned i = 0; rep.GetSet(s) && i < rep.GetSet(s)->GetNumberOfPrimitives(); ++i) {
            QRTVizPrimitive* const primitive = rep.GetSet(s)->GetPrimitive(i);
            if (dynamic_cast<QRTViz3DFace*>(primitive))
                numbers[primitive] = ++faceCount;
            else if (dynamic_cast<QRTViz3DEdge*>(primitive))
                numbers[primitive] = ++edgeCount;
        }
    for (unsigned s = 0; s < rep.GetNbSets(); ++s) {
        const QRTVizPrimitiveSet* const set = rep.GetSet(s);
        if (!set)
            continue;
        SetRecord& record = body.sets.emplace_back();
        record.kind = static_cast<std::uint8_t>(set->GetGeomType());
        for (unsigned i = 0; i < set->GetNumberOfPrimitives(); ++i)
            if (QRTVizPrimitive* const primitive = set->GetPrimitive(i)) {
                record.primitives.push_back(QRTInternal::Describe(*primitive, buffer, numbers));
                // A set with a look per primitive stores one for each, with a default in place of
                // a null so that the counts stay equal. Other sets store the look of their first
                // primitive alone: three primitives give three looks in the first case and one in
                // the second.
                if (const QRTGraphicAttributeSet* const look = set->GetGraphicAttributeSet(i);
                    set->WithGAS() || record.looks.empty())
                    record.looks.push_back(look ? *look : QRTGraphicAttributeSet());
            }
        // No look is here yet only if the set gave no primitive; its own look is then kept, if it
        // has one.
        if (const QRTGraphicAttributeSet* const look = set->GetGraphicAttributeSet(); look && record.looks.empty())
            record.looks.push_back(*look);
    }
    for (unsigned i = 0; i < rep.NumberOfLODs(); ++i) {
        LevelRecord level{{}, *rep.LODAttribute(i), rep.LODSag(i)};
        // A level without a face still keeps its look and sag. Its corners stay empty, and reading
        // makes a face of no triangles from it.
        if (QRTViz3DFace* const face = rep.LODFace(i))
            ForEachTriangle(*face, [&](unsigned a, unsigned b, unsigned c, int) {
                // The places count floats in the vertex array. Dividing turns them into vertex
                // numbers, which is what the reader checks against the vertex count.
                for (const unsigned place : {a, b, c})
                    level.corners.push_back(place / FloatsOfVertex);
                return false;
            });
        body.levels.push_back(std::move(level));
    }
    return body;
}

/// Puts a body together. What is damaged in it ends the read.
class BodyBuilder
{
public:
    // The record is held by reference and must outlive the builder. The vertex count is rounded
    // down here, and MakeBuffer refuses points that do not divide by three.
    explicit BodyBuilder(const BodyRecord& record)
        : _record(record), _vertexCount(static_cast<unsigned>(record.points.size() / 3))
    {}
    // Destroys the primitives that no set has taken over, which is what remains when a read fails
    // halfway. After a successful Build the lists are empty.
    ~BodyBuilder()
    {
        for (const auto& primitives : _primitives)
            for (QRTVizPrimitive* const primitive : primitives)
                primitive->Destroy();
    }

    QRTVizUV3DRep* Build()
    {
        const QRTRef<QRTVizVertexBuffer> buffer = MakeBuffer();
        // The order matters: the buffer checks come before the primitives, and linking needs all
        // faces and edges to exist. A failure in any step returns before a set is made.
        if (!buffer || !MakePrimitives() || !LinkNeighbours())
            return nullptr;
        auto** const sets = new QRTVizPrimitiveSet*[_record.sets.size()];
        // The exchange empties the builder's list as the set receives the primitives, so the
        // destructor does not destroy them a second time.
        for (std::size_t s = 0; s < _record.sets.size(); ++s)
            sets[s] = MakeSet(_record.sets[s], std::exchange(_primitives[s], {}));
        auto* const rep = QRTVizUV3DRep::CreateRep(buffer.Get(), static_cast<unsigned>(_record.sets.size()), sets);
        const float qualities[] = {_record.deviation, _record.secondQuality};
        rep->SetQualities(2, qualities);
        rep->SetSag(_record.sag);
        for (const LevelRecord& level : _record.levels) {
            // The corners index the same vertices as the body itself. MakeBuffer has already
            // checked them, so they are passed on here without another test.
            auto* const face = new QRTViz3DFace(level.corners.data(), static_cast<unsigned>(level.corners.size() / 3),
                                                nullptr, 0, nullptr, nullptr, 0, nullptr, Index32, nullptr, 1);
            face->CompressIndices();
            QRTDmuAccess::AddLevel(*rep, face, level.look, level.sag);
        }
        return rep;
    }

private:
    QRTRef<QRTVizVertexBuffer> MakeBuffer() const
    {
        const BodyRecord& r = _record;
        constexpr unsigned MostSets = 15;
        // Normals may be fewer than the vertices but not more, uv is absent or complete, and
        // textures must match exactly. Four vertices take 12 floats of points, up to 12 of
        // normals, 0 or 8 of uv and, with a texture dimension of 2, 8 of textures.
        const bool isSound =
            r.points.size() % 3 == 0 && r.normals.size() % 3 == 0 && r.normals.size() <= r.points.size() &&
            r.textureDimension <= 3 && (r.uv.empty() || r.uv.size() == std::size_t{2} * _vertexCount) &&
            r.textures.size() == std::size_t{r.textureDimension} * _vertexCount && r.sets.size() <= MostSets;
        const bool hasLevels = std::all_of(r.levels.begin(), r.levels.end(), [this](const LevelRecord& level) {
            return level.corners.size() % 3 == 0 && std::all_of(level.corners.begin(), level.corners.end(),
                                                                [this](unsigned i) { return i < _vertexCount; });
        });
        if (!isSound || !hasLevels)
            return nullptr;
        // The data() of an empty vector need not be null, so an absent array is turned into a null
        // pointer explicitly.
        const auto orNull = [](const std::vector<float>& values) { return values.empty() ? nullptr : values.data(); };
        return QRTRef<QRTVizVertexBuffer>::Take(new QRTVizOptimizedVertexBuffer(
            _vertexCount, static_cast<unsigned>(r.normals.size() / 3), orNull(r.points), orNull(r.normals),
            orNull(r.textures), static_cast<int>(r.textureDimension), orNull(r.uv), nullptr));
    }

    // Makes the primitives set by set and files faces and edges in stream order, which restores
    // the numbers given by Describe. On false, what was made stays in _primitives for the
    // destructor.
    bool MakePrimitives()
    {
        for (const SetRecord& set : _record.sets) {
            std::vector<QRTVizPrimitive*>& made = _primitives.emplace_back();
            // MakeSet can serve one look for the whole set or one for each primitive, and no count
            // in between.
            if (set.kind >= QRTVizNoGeomType || (set.looks.size() != 1 && set.looks.size() != set.primitives.size()))
                return false;
            for (const PrimitiveRecord& record : set.primitives) {
                // Face sets take faces alone and other sets take none.
                if ((set.kind == QRTVizFaces) != (record.kind == PrimitiveRecord::Face))
                    return false;
                QRTVizPrimitive* const primitive = Make(record, _vertexCount);
                if (!primitive)
                    return false;
                // Stored at once, so that a failure on a later record still gets it destroyed.
                made.push_back(primitive);
                if (record.kind == PrimitiveRecord::Face)
                    _faces.push_back(static_cast<QRTVizUV3DFace*>(primitive));
                else if (record.kind < PrimitiveRecord::PlainLine)
                    _edges.push_back(static_cast<QRTVizUV3DEdge*>(primitive));
            }
        }
        return true;
    }

    // Runs after the primitives of all sets exist, since a face may name an edge from a later set.
    // It walks the records in the same order as MakePrimitives, which keeps the two counters in
    // step with _faces and _edges.
    bool LinkNeighbours()
    {
        std::size_t face = 0, edge = 0;
        for (const SetRecord& set : _record.sets)
            for (const PrimitiveRecord& record : set.primitives) {
                const bool isFace = record.kind == PrimitiveRecord::Face;
                const std::size_t count = isFace ? _edges.size() : _faces.size();
                // Numbers start at 1, so the count itself is still valid: with three faces an edge
                // may name 0 to 3, and 4 ends the read.
                if (std::any_of(record.others.begin(), record.others.end(), [=](unsigned i) { return i > count; }))
                    return false;
                if (isFace) {
                    QRTVizUV3DFace& owner = *_faces[face++];
                    owner.SetNumberOfEdges(static_cast<unsigned>(record.others.size()));
                    for (const unsigned number : record.others)
                        if (number > 0)
                            owner.AddEdge(_edges[number - 1]);
                } else if (record.kind < PrimitiveRecord::PlainLine) {
                    // A missing entry counts as 0 and gives a null face, so an edge may have two
                    // neighbours, one or none.
                    const auto find = [&](std::size_t i) {
                        const unsigned number = i < record.others.size() ? record.others[i] : 0;
                        return number > 0 ? _faces[number - 1] : nullptr;
                    };
                    _edges[edge++]->SetAdjacentFaces(find(0), find(1));
                }
            }
        return true;
    }

    // A single look always leads to the simple set, even if the set that was written kept a look
    // per primitive but had just one primitive.
    static QRTVizPrimitiveSet* MakeSet(const SetRecord& record, const std::vector<QRTVizPrimitive*>& made)
    {
        auto** const primitives = new QRTVizPrimitive*[made.size()];
        std::copy(made.begin(), made.end(), primitives);
        const auto count = static_cast<unsigned>(made.size());
        const auto kind = static_cast<QRTVizGeomType>(record.kind);
        if (record.looks.size() == 1)
            return new QRTVizSimplePrimitiveSet(count, primitives, record.looks.data(), kind, 0);
        auto* const looks = new QRTGraphicAttributeSet[count];
        std::copy(record.looks.begin(), record.looks.end(), looks);
        return new QRTVizExtendedPrimitiveSet(count, primitives, looks, kind, 0);
    }

    const BodyRecord& _record;
    unsigned _vertexCount;
    std::vector<std::vector<QRTVizPrimitive*>> _primitives; // of each set, until it has them
    // Number n of the stream is entry n - 1 here and in _edges. Both lists merely point at
    // primitives that _primitives or the sets hold.
    std::vector<QRTVizUV3DFace*> _faces;
    std::vector<QRTVizUV3DEdge*> _edges;
};

// --- Wires -----------------------------------------------------------------------------------------------------------

WireRecord Describe(const QRTVizMonoWireRep& rep)
{
    WireRecord wire;
    wire.deviation = rep.GetMesh0Quality();
    wire.sag = rep.GetSag();
    wire.wireLook = rep.GetWireEdgeAttributes();
    wire.pointLook = rep.GetWirePointAttributes();
    // Part and role are added together to keep both lists equally long. A missing part leaves no
    // gap, so the role has to tell the ends apart: a wire without a first point stores the roles 0
    // and 2.
    const auto add = [&](QRTVizPrimitive* part, Role role) {
        if (!part)
            return;
        wire.parts.push_back(QRTInternal::Describe(*part, nullptr, {}));
        wire.roles.push_back(role);
    };
    add(rep.GetWireEdge(), Line);
    add(rep.GetFirstPoint(), FirstPoint);
    add(rep.GetLastPoint(), LastPoint);
    return wire;
}

QRTVizMonoWireRep* Build(const WireRecord& record)
{
    std::unique_ptr<QRTVizMonoWireRep, EndRep> rep(QRTVizMonoWireRep::CreateRep());
    QRTViz3DMarker *first = nullptr, *last = nullptr;
    bool isSound = record.parts.size() == record.roles.size();
    for (std::size_t i = 0; i < record.parts.size() && isSound; ++i) {
        // With a vertex count of 0, any part that refers to a vertex index is refused. Parts of a
        // wire have to carry their own points.
        QRTVizPrimitive* const part = Make(record.parts[i], 0);
        const Role role = static_cast<Role>(record.roles[i]);
        // A second line finds the wire edge already set, leaves this null and falls through to the
        // failing branch.
        auto* const line = role == Line && !rep->GetWireEdge() ? dynamic_cast<QRTViz3DLine*>(part) : nullptr;
        auto* const marker = dynamic_cast<QRTViz3DMarker*>(part);
        if (line)
            rep->SetWireEdge(line, record.wireLook);
        else if (marker && role == FirstPoint && !first)
            first = marker;
        else if (marker && role == LastPoint && !last)
            last = marker;
        else {
            // No one has taken this part yet, so it is destroyed here. It is null if Make refused
            // the record.
            isSound = false;
            if (part)
                part->Destroy();
        }
    }
    // Also runs after a failure, so that markers accepted before it reach the rep and are not left
    // without a holder.
    rep->SetWirePoints(first, last, record.pointLook);
    rep->SetMesh0Quality(record.deviation);
    rep->SetSag(record.sag);
    return isSound ? rep.release() : nullptr;
}

/// Of a body that is a single wire.
std::unique_ptr<QRTVizMonoWireRep, EndRep> MakeWire(const QRTMonoWireRep& body)
{
    std::unique_ptr<QRTVizMonoWireRep, EndRep> rep(QRTVizMonoWireRep::CreateRep());
    if (const auto* const line = As<QRT3DLineGP>(body.GeomElt(QRTWireEdges, 0))) {
        const QRTGraphicAttributeSet* const look = body.GeomEltAttribut(QRTWireEdges, 0);
        auto* const edge = new QRTVizUV3DLine(line->GetPoints(), static_cast<unsigned>(line->GetNbPoints()),
                                              static_cast<unsigned>(line->GetLineType()), 1, 0);
        edge->SetId(line->GetGeometricModelId());
        rep->SetWireEdge(edge, look ? *look : QRTGraphicAttributeSet());
    }
    QRTViz3DMarker* ends[2] = {};
    // The two ends are elements 0 and 1 of the body's wire faces. An end that is not a marker
    // stays null, and Describe then leaves it out.
    for (int i = 0; i < 2; ++i)
        if (auto* const marker = As<QRT3DMarkerGP>(body.GeomElt(QRTWireFaces, i))) {
            float* points;
            int count;
            QRTSymbolType symbol;
            marker->Get(&points, &count, &symbol);
            auto* const end = new QRTVizUV3DMarker(points, count, symbol, 1);
            end->SetId(marker->GetGeometricModelId());
            ends[i] = end;
        }
    const QRTGraphicAttributeSet* const look = body.GeomEltAttribut(QRTWireFaces);
    rep->SetWirePoints(ends[0], ends[1], look ? *look : QRTGraphicAttributeSet());
    // The sag is taken from the body, but the deviation is not: it stays as CreateRep left it and
    // is written that way.
    rep->SetSag(body.GeomSag());
    return rep;
}

// --- One after the other ---------------------------------------------------------------------------------------------

template <class Record>
HRESULT Write(QRTStreamer& streamer, BodyKind kind, Record record)
{
    // QRTReadUVBody takes these two bytes itself before it hands the stream to Read, so they must
    // stay in this order and outside the record.
    streamer.WriteUChar(Form);
    streamer.WriteUChar(kind);
    RecordExchange exchange(streamer, false);
    Exchange(exchange, record);
    return S_OK;
}

// Goes through the same Exchange as Write, so the order of the fields cannot drift apart. False
// means that the record is incomplete and must not be built from.
template <class Record>
bool Read(QRTStreamer& streamer, Record& record)
{
    RecordExchange exchange(streamer, true);
    Exchange(exchange, record);
    return exchange.IsWhole();
}

} // namespace

extern "C" HRESULT QRTWriteUVHeader(QRTStreamer& streamer, QRTVizUVRStreamOptions&)
{
    streamer.WriteUChar(Form);
    return S_OK;
}

extern "C" HRESULT QRTReadUVHeader(QRTStreamer& streamer, QRTVizUVRStreamOptions&)
{
    // Starts at a value other than Form, so a read that leaves it untouched is refused.
    unsigned char form = 0;
    streamer.ReadUChar(form);
    return form == Form ? S_OK : E_FAIL;
}

/// An ordinary body is written as one that can be refined. `fitted` says which one it is; its class does too.
extern "C" HRESULT QRTWriteUVBody(QRTStreamer& streamer, QRTVizUVRStreamOptions&, QRTRep* rep, std::uint8_t,
                                  std::uint32_t)
{
    if (const auto* const body = As<QRTVizUV3DRep>(rep))
        return Write(streamer, Surface, Describe(*body));
    if (const auto* const wire = As<QRTVizMonoWireRep>(rep))
        return Write(streamer, Wire, Describe(*wire));
    // The converted wire lives until the end of this statement, and by then Describe has copied
    // what it needs.
    if (const auto* const wire = As<QRTMonoWireRep>(rep))
        return Write(streamer, Wire, Describe(*MakeWire(*wire)));
    if (const auto* const body = As<QRTSurfacicRep>(rep)) {
        // A body that cannot be converted fails before the first byte is written, so the stream is
        // left as it was.
        const std::unique_ptr<QRTVizUV3DRep, EndRep> refinable(MakeUVRep(*body));
        return refinable ? Write(streamer, Surface, Describe(*refinable)) : E_FAIL;
    }
    return E_FAIL;
}

extern "C" HRESULT QRTReadUVBody(QRTStreamer& streamer, QRTVizUVRStreamOptions&, QRTRep*& rep)
{
    unsigned char form = 0, kind = 0;
    // Cleared first, because the result at the end is decided by this pointer. A bad form, a
    // partial record or an unsound one all leave it null.
    rep = nullptr;
    streamer.ReadUChar(form);
    streamer.ReadUChar(kind);
    if (form != Form || kind > Wire)
        return E_FAIL;
    if (kind == Surface) {
        BodyRecord record;
        if (Read(streamer, record))
            rep = BodyBuilder(record).Build();
    } else {
        WireRecord record;
        if (Read(streamer, record))
            rep = Build(record);
    }
    return rep ? S_OK : E_FAIL;
}
