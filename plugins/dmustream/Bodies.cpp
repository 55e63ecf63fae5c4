/*
 * Writes and reads the geometry of a body with the same code: each call on the fields either
 * stores a value or fills it in. TakeBody sends the parts through in a fixed order, first the
 * vertex buffers and faces, then edges, isos and sets. Elements numbers buffers and faces as they
 * pass, and later parts refer to them by these numbers, so both directions have to count alike.
 * When reading, what uses mended vertices is cut down to its good part, and what can't be kept is
 * dropped and mostly noted as a loss.
 */
#include "QRTDmuAccess.h"

#include "foundation/QRTGeomGPSet.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "system/QRTRef.h"
#include "tessellation/QRTSurfacicRep.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

// The geometry of a body stands alone: it refers to nothing outside of its record. Its faces are written without their
// vertices, which many of them share.

using namespace QRTInternal;

namespace {

// What Find gives for null or an unknown object. Get turns it back into null, since no list gets
// that long.
constexpr std::uint32_t None = ~0u;

// Compact primitives are ended by their own Destroy, so a unique_ptr needs this in place of
// delete.
struct EndCompact
{
    void operator()(QRTVizPrimitive* primitive) const { primitive->Destroy(); }
};

// Objects by number and numbers by object. The number is the place in the list, so the order of
// adding is part of what is stored.
template <class Object>
class Numbers
{
public:
    void Add(Object* object)
    {
        // Null may be added, and more than once: each call takes up a place. If the second of
        // three faces is damaged, the third still has number 2, as it had when written.
        _numbers.try_emplace(object, static_cast<std::uint32_t>(_objects.size()));
        _objects.push_back(object);
    }
    void AddOnce(Object* object)
    {
        if (object && !_numbers.contains(object))
            Add(object);
    }
    std::uint32_t Find(const Object* object) const
    {
        // Null is never found, even if it has a place in the list.
        const auto found = object ? _numbers.find(object) : _numbers.end();
        return found == _numbers.end() ? None : found->second;
    }
    Object* Get(std::uint32_t number) const { return number < _objects.size() ? _objects[number] : nullptr; }
    const std::vector<Object*>& GetAll() const { return _objects; }

private:
    std::vector<Object*> _objects;
    std::unordered_map<const Object*, std::uint32_t> _numbers;
};

/// What the elements of one body share.
class Elements
{
public:
    explicit Elements(PrimitiveFields& fields)
        : _fields(fields), _hadGeometry(fields.GetStreamer().LightDataStreaming())
    {}
    ~Elements()
    {
        // When reading, the list holds the references that TakeBuffers detached. When writing it
        // took none, so there is nothing to give back.
        if (_fields.IsReading())
            for (QRTVizVertexBuffer* const buffer : _buffers.GetAll())
                if (buffer)
                    buffer->Release();
    }

    void AddFace(QRT3DFaceGP* face)
    {
        if (face)
            _buffers.AddOnce(face->GetVertexBuffer());
    }
    void TakeBuffers(QRTVizVertexBuffer*& ofBody)
    {
        _buffers.AddOnce(ofBody);
        // The body's own buffer is stored as a number behind the buffers themselves. Without one
        // it is None, which reads back as null.
        std::uint32_t number = _buffers.Find(ofBody);
        const std::size_t count = _fields.Count(_buffers.GetAll().size());
        // A damaged count can't keep the loop going, as it stops once the streamer finds the data
        // corrupted.
        for (std::size_t i = 0; i < count && !_fields.GetStreamer().IsCorrupted(); ++i) {
            QRTVizVertexBuffer* buffer = _buffers.Get(static_cast<std::uint32_t>(i));
            std::vector<std::uint32_t> mended;
            _fields.Buffer(buffer, mended);
            if (_fields.IsReading()) {
                // Holds the reference until the list has the buffer; from then on the destructor
                // releases it, hence the detaching.
                auto read = QRTRef<QRTVizVertexBuffer>::Take(buffer);
                _buffers.Add(buffer);
                read.Detach();
            }
            // The vertices that had to be mended are remembered for each buffer, so that faces and
            // edges can be freed of them later.
            if (!mended.empty())
                _mended.emplace(buffer, std::move(mended));
        }
        _fields(number);
        ofBody = _buffers.Get(number);
    }

    /// Null when read: damaged. Its edges find it by its number all the same.
    void TakeFace(QRT3DFaceGP*& face)
    {
        QRTStreamer& streamer = _fields.GetStreamer();
        std::uint32_t bufferNumber = face ? _buffers.Find(face->GetVertexBuffer()) : None;
        char mode = face ? face->GetAllocMode() : 0;
        auto* compact = face ? face->GetCompactFace() : nullptr;

        // Switched off just for the face itself and then put back: its buffer follows as a number,
        // its triangles separately below.
        streamer.SetLightDataStreaming(0);
        _fields.Any(face);
        streamer.SetLightDataStreaming(_hadGeometry);
        _fields(bufferNumber, mode);
        QRTVizVertexBuffer* const buffer = _buffers.Get(bufferNumber);
        // Both directions set this from the same buffer before the triangles pass, so they work
        // with the same number.
        streamer.SetNumberOfVertices(buffer ? static_cast<int>(buffer->GetNumberOfVertices()) : 0);
        if (!_fields.IsReading()) {
            // A face without triangles writes an empty set of them, because the reader expects one
            // for each face.
            compact ? compact->Stream(streamer, 0) : QRTViz3DFace().Stream(streamer, 0);
            _faces.Add(face);
            return;
        }
        OwnPrimitive<QRT3DFaceGP> read(std::exchange(face, nullptr));
        std::unique_ptr<QRTViz3DFace, EndCompact> triangles(new QRTViz3DFace);
        triangles->UnStream(streamer);
        // The triangles fit but some use mended vertices, so a copy without those takes their
        // place. Only a buffer with an entry in _mended gets here, so the brackets add none. The
        // next test then judges the copy.
        if (buffer && triangles->FitsInto(*buffer) && !HasAllOf(*buffer, *triangles))
            triangles.reset(CopyWithout(_mended[buffer], *triangles));
        if (read && buffer && HasAllOf(*buffer, *triangles)) {
            read->SetVizPrimitive(triangles.release(), 0);
            read->SetVertexBuffer(buffer);
            read->SetAllocMode(mode);
            if (_mended.contains(buffer))
                read->ComputeBox(); // the stored one is no better than the vertices were
        } else {
            // A face that was stored without a buffer had nothing to show, so dropping it is no
            // loss.
            if (read && bufferNumber != None)
                _fields.NoteLoss();
            read.reset();
        }
        _faces.Add(read.get());
        face = read.release();
    }

    // Edges carry more than other elements: the numbers of the faces they lie between. When
    // reading, an edge that isn't whole becomes null, and its stretches wait for TakeStretches,
    // which has to be called before the next element or they would be taken for that one's.
    template <class Primitive>
    void TakeElement(Primitive*& element)
    {
        _fields.Any(element);
        auto* const edge = dynamic_cast<QRT3DEdgeGP*>(element);
        bool isEdge = edge;
        // The writer's answer is stored, so the reader knows that two numbers follow even if the
        // edge itself couldn't be read.
        _fields(isEdge);
        if (!isEdge)
            return;
        QRT3DBoundingGP *first = nullptr, *second = nullptr;
        if (edge)
            edge->GetBoundingGPs(&first, &second);
        std::uint32_t numbers[] = {_faces.Find(dynamic_cast<QRT3DFaceGP*>(first)),
                                   _faces.Find(dynamic_cast<QRT3DFaceGP*>(second))};
        _fields.Array(numbers, 2);
        if (!_fields.IsReading() || !edge)
            return;
        // Comes before the question for the vertex buffer, which an edge has through its faces.
        edge->SetBoundingGPs(_faces.Get(numbers[0]), _faces.Get(numbers[1]));
        int isNew = 0;
        auto* const compact = edge->GetVizPrimitive(isNew);
        const QRTVizVertexBuffer* const buffer = edge->GetVertexBuffer();
        if (compact && buffer && HasAllOf(*buffer, *compact))
            return;
        // The points exist but some were mended: the good stretches are kept as edges of their
        // own. In either case the edge that was read is released below.
        if (compact && buffer && compact->FitsInto(*buffer))
            KeepStretches(*edge, static_cast<QRTViz3DEdge&>(*compact), _mended[buffer]);
        else if (numbers[0] != None) // without a face it had no points before
            _fields.NoteLoss();
        element->Release();
        element = nullptr;
    }

    /// What is left of the edge that was taken last, where it lacks a point. The caller's.
    std::vector<QRT3DEdgeGP*> TakeStretches() { return std::exchange(_stretches, {}); }

private:
    void KeepStretches(const QRT3DEdgeGP& edge, QRTViz3DEdge& compact, const std::vector<std::uint32_t>& missing)
    {
        QRT3DBoundingGP *first = nullptr, *second = nullptr;
        edge.GetBoundingGPs(&first, &second);
        // One edge may become several, each between the same two faces as before. The constructor
        // takes its places as int, hence the copy.
        for (const std::vector<std::uint32_t>& stretch : GetStretchesWithout(missing, compact)) {
            std::vector<int> places(stretch.begin(), stretch.end());
            _stretches.push_back(new QRT3DEdgeGP(first, second, places.data(), static_cast<int>(places.size())));
        }
    }

    bool HasAllOf(const QRTVizVertexBuffer& buffer, QRTVizPrimitive& compact) const
    {
        // First the indices must lie within the buffer, then none of them may be a mended vertex.
        // A buffer without an entry has none.
        if (!compact.FitsInto(buffer))
            return false;
        const auto mended = _mended.find(&buffer);
        return mended == _mended.end() || !UsesAny(compact, mended->second);
    }

    PrimitiveFields& _fields;
    const unsigned _hadGeometry;
    std::vector<QRT3DEdgeGP*> _stretches;
    Numbers<QRTVizVertexBuffer> _buffers;
    std::unordered_map<const QRTVizVertexBuffer*, std::vector<std::uint32_t>> _mended; // their vertices, if any were
    Numbers<QRT3DFaceGP> _faces;
};

/// The looks of a set: one for each element, or one for all, which stands with the first.
QRTGraphicAttributeSet* GetLook(QRTGeomGPSet& set, int i)
{
    return set.WithGAS() ? set.GetGAS(i) : i == 0 ? set.GetGAS() : nullptr;
}

/// Hosts may hang any primitive into any set: who wants a certain kind asks for it.
bool IsSet(QRTGeomType type)
{
    // Relies on the order of QRTGeomType. A type that was read may be any number, so this is
    // tested before the body is given an element.
    return QRTGeomBorderEdges <= type && type <= QRTGeomFaces;
}

} // namespace

/// One body, list by list. What is written stands in its lists; what is read is added to them.
class QRTDmuAccess::BodyFields
{
public:
    BodyFields(PrimitiveFields& fields, QRTSurfacicRep& body)
        : _fields(fields), _body(body), _isReading(fields.IsReading()), _elements(fields)
    {}

    void TakeShape(bool withLevels)
    {
        _fields(_body._sag, _body._angle, _body._step, _body._edgesLook);
        // Collects the buffers before TakeBuffers stores their count. Levels that aren't wanted
        // add none, so no buffer goes along just for them.
        for (const auto& face : _body._faces)
            _elements.AddFace(face.face);
        if (withLevels)
            for (const auto& level : _body._levels)
                _elements.AddFace(level.face);
        QRTVizVertexBuffer* shared = _body._vertexBuffer;
        _elements.TakeBuffers(shared);
        if (_isReading)
            _body.SetVertexBuffer(shared);
        // Faces get the lower numbers, levels the next ones, and edges may refer to either.
        TakeFaces(_body._faces, true);
        TakeFaces(_body._levels, withLevels);
    }

    void TakeEdges(bool areWanted)
    {
        TakeEach(_body._edges, areWanted, [this](QRT3DEdgeGP*& edge) {
            _elements.TakeElement(edge);
            // This adds to the very list that TakeEach goes through. That works because reading
            // fills an entry outside of the list, and writing leaves no stretches.
            for (QRT3DEdgeGP* const stretch : _elements.TakeStretches())
                _body._edges.push_back(stretch);
            return edge != nullptr;
        });
    }

    void TakeIsos(bool areWanted)
    {
        TakeEach(_body._isos, areWanted, [this](QRTSurfacicRep::IsoGroup& group) {
            std::vector<QRT3DLineGP*> lines(group.lines, group.lines + group.count);
            _fields(group.look);
            lines.resize(_fields.Count(lines.size()));
            for (QRT3DLineGP*& line : lines)
                _fields.Any(line);
            if (!_isReading)
                return true;
            // Lines that couldn't be read are squeezed out; the group stays, if need be with none.
            std::erase(lines, nullptr);
            group.count = static_cast<int>(lines.size());
            group.lines = new QRT3DLineGP*[lines.size()];
            std::ranges::copy(lines, group.lines);
            return true;
        });
    }

    void TakeSets(bool withEdges, bool withIsos)
    {
        std::vector<QRTGeomGPSet*> sets;
        // Hangs on the order of the types: those up to QRTGeomSmoothEdges go with the edges, those
        // from QRTGeomPoints on always go, and those in between go with the isos.
        for (QRTGeomGPSet* set = _body._sets; set; set = set->GetNext())
            if (set->GetType() <= QRTGeomSmoothEdges ? withEdges : set->GetType() >= QRTGeomPoints || withIsos)
                sets.push_back(set);
        // When reading into a body without sets, this fills the list with nulls, and each null
        // stands for a set to be read.
        sets.resize(_fields.Count(sets.size()));
        for (QRTGeomGPSet* const set : sets)
            set ? WriteSet(*set) : ReadSet();
    }

private:
    /// `take` answers whether an entry that was read is whole.
    template <class Entry, class Take>
    void TakeEach(std::vector<Entry>& entries, bool areWanted, Take take)
    {
        // A list that isn't wanted is stored with the count 0 and not left out, so the reader
        // needs no knowledge of the choice.
        const std::size_t count = _fields.Count(areWanted ? entries.size() : 0);
        for (std::size_t i = 0; i < count && !_fields.GetStreamer().IsCorrupted(); ++i) {
            Entry read{};
            // Writing passes the entry of the list itself, reading an empty one that joins the
            // list only if it came out whole.
            if (take(_isReading ? read : entries[i]) && _isReading)
                entries.push_back(std::move(read));
        }
    }

    /// Levels are faces with a sag.
    template <class Face>
    void TakeFaces(std::vector<Face>& faces, bool areWanted)
    {
        TakeEach(faces, areWanted, [this](Face& face) {
            _fields(face.look);
            if constexpr (requires { face.sag; })
                _fields(face.sag);
            _elements.TakeFace(face.face);
            return face.face != nullptr;
        });
    }

    void WriteSet(QRTGeomGPSet& set)
    {
        QRTGeomType type = set.GetType();
        _fields(type);
        const int count = static_cast<int>(_fields.Count(static_cast<std::size_t>(set.GetSize())));
        for (int i = 0; i < count; ++i) {
            QRTGraphicAttributeSet* const look = GetLook(set, i);
            // A copy, since the field wants an owner and the look belongs to the set. It goes
            // ahead of its element, as ReadSet expects.
            auto written = look ? std::make_unique<QRTGraphicAttributeSet>(*look) : nullptr;
            QRTGraphicPrimitive* element = set.GetGP(i);
            _fields(written);
            _elements.TakeElement(element);
        }
    }
    void ReadSet()
    {
        QRTGeomType type{};
        _fields(type);
        for (std::size_t left = _fields.Count(0); left > 0 && !_fields.GetStreamer().IsCorrupted(); --left) {
            std::unique_ptr<QRTGraphicAttributeSet> look;
            QRTGraphicPrimitive* element = nullptr;
            _fields(look);
            _elements.TakeElement(element);
            // Each stretch gets a copy of the look, as one edge may leave several. There is no
            // whole element then, so the look itself isn't handed over below.
            for (QRT3DEdgeGP* const stretch : _elements.TakeStretches())
                _body.AddGeomElt(type, stretch, look ? new QRTGraphicAttributeSet(*look) : nullptr);
            if (element && IsSet(type)) {
                _body.AddGeomElt(type, element, look.release());
            } else if (element) {
                _fields.NoteLoss();
                element->Release();
            }
        }
    }

    PrimitiveFields& _fields;
    QRTSurfacicRep& _body;
    const bool _isReading;
    Elements _elements;
};

void QRTDmuAccess::TakeBody(PrimitiveFields& fields, QRTSurfacicRep& body, bool withEdges, bool withIsos,
                            bool withLevels)
{
    // One object for all four steps, because it keeps the numbers that edges and sets use for the
    // faces of TakeShape. The order of the calls is the order of the data.
    BodyFields taken(fields, body);
    taken.TakeShape(withLevels);
    taken.TakeEdges(withEdges);
    taken.TakeIsos(withIsos);
    taken.TakeSets(withEdges, withIsos);
    if (fields.IsReading())
        body.GeometryChanged();
}
