#include "QRTDmuAccess.h"

#include "foundation/QRTGeomGPSet.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "tessellation/QRTSurfacicRep.h"

#include <algorithm>
#include <unordered_map>

// The geometry of a body stands alone: it refers to nothing outside of its record. Its faces are written without their
// vertices, which many of them share.

using namespace QRTInternal;

namespace {

constexpr std::uint32_t None = ~0u;

template <class Object>
class Numbers
{
public:
    void Add(Object* object)
    {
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
        std::uint32_t number = _buffers.Find(ofBody);
        const std::size_t count = _fields.Count(_buffers.GetAll().size());
        for (std::size_t i = 0; i < count && !_fields.GetStreamer().IsCorrupted(); ++i) {
            QRTVizVertexBuffer* buffer = _buffers.Get(static_cast<std::uint32_t>(i));
            _fields.Buffer(buffer);
            if (_fields.IsReading())
                _buffers.Add(buffer);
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
        int isNew = 0;
        auto* compact = face ? static_cast<QRTViz3DFace*>(face->GetVizPrimitive(isNew)) : nullptr;

        streamer.SetLightDataStreaming(0);
        _fields.Any(face);
        streamer.SetLightDataStreaming(_hadGeometry);
        _fields(bufferNumber, mode);
        QRTVizVertexBuffer* const buffer = _buffers.Get(bufferNumber);
        streamer.SetNumberOfVertices(buffer ? static_cast<int>(buffer->GetNumberOfVertices()) : 0);
        if (!_fields.IsReading()) {
            compact ? compact->Stream(streamer, 0) : QRTViz3DFace().Stream(streamer, 0);
            _faces.Add(face);
            return;
        }
        compact = new QRTViz3DFace;
        compact->UnStream(streamer);
        if (face && buffer && compact->FitsInto(*buffer)) {
            face->SetVizPrimitive(compact, 0);
            face->SetVertexBuffer(buffer);
            face->SetAllocMode(mode);
        } else {
            compact->Destroy();
            if (face)
                face->Release();
            face = nullptr;
        }
        _faces.Add(face);
    }

    template <class Primitive>
    void TakeElement(Primitive*& element)
    {
        _fields.Any(element);
        auto* const edge = dynamic_cast<QRT3DEdgeGP*>(element);
        bool isEdge = edge;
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
        edge->SetBoundingGPs(_faces.Get(numbers[0]), _faces.Get(numbers[1]));
        int isNew = 0;
        const auto* const compact = edge->GetVizPrimitive(isNew);
        const QRTVizVertexBuffer* const buffer = edge->GetVertexBuffer();
        if (compact && buffer && compact->FitsInto(*buffer))
            return;
        element->Release();
        element = nullptr;
    }

private:
    PrimitiveFields& _fields;
    const unsigned _hadGeometry;
    Numbers<QRTVizVertexBuffer> _buffers;
    Numbers<QRT3DFaceGP> _faces;
};

/// The looks of a set: one for each element, or one for all, which stands with the first.
QRTGraphicAttributeSet* GetLook(QRTGeomGPSet& set, int i)
{
    return set.WithGAS() ? set.GetGAS(i) : i == 0 ? set.GetGAS() : nullptr;
}

/// Bodies draw the elements of a set as what its type says.
bool Fits(const QRTGraphicPrimitive& element, QRTGeomType type)
{
    if (QRTGeomBorderEdges <= type && type <= QRTGeomSmoothEdges)
        return element.IsAKindOf(QRT3DEdgeGP::MetaObject());
    return type == QRTGeomFaces ? element.IsAKindOf(QRT3DFaceGP::MetaObject())
                                : QRTGeomIsos <= type && type < QRTGeomFaces;
}

} // namespace

void QRTDmuAccess::TakeBody(PrimitiveFields& fields, QRTSurfacicRep& body, bool withEdges, bool withIsos)
{
    const bool isReading = fields.IsReading();
    QRTStreamer& streamer = fields.GetStreamer();
    const auto isWhole = [&](std::size_t i, std::size_t count) { return i < count && !streamer.IsCorrupted(); };
    const auto takeLook = [&](const QRTGraphicAttributeSet* look) {
        auto taken = look ? std::make_unique<QRTGraphicAttributeSet>(*look) : nullptr;
        bool isThere = look;
        fields(isThere);
        if (!isThere)
            return taken;
        if (!taken)
            taken = std::make_unique<QRTGraphicAttributeSet>();
        fields(*taken);
        return taken;
    };

    Elements elements(fields);
    for (const auto& face : body._faces)
        elements.AddFace(face.face);
    for (const auto& level : body._levels)
        elements.AddFace(level.face);
    QRTVizVertexBuffer* shared = body._vertexBuffer;
    fields(body._sag, body._angle, body._step, body._edgesLook);
    elements.TakeBuffers(shared);
    if (isReading)
        body.SetVertexBuffer(shared);

    const std::size_t faceCount = fields.Count(body._faces.size());
    for (std::size_t i = 0; isWhole(i, faceCount); ++i) {
        QRT3DFaceGP* face = isReading ? nullptr : body._faces[i].face;
        auto look = takeLook(isReading ? nullptr : body._faces[i].look.get());
        elements.TakeFace(face);
        if (isReading && face)
            body._faces.push_back({face, std::move(look)});
    }
    const std::size_t levelCount = fields.Count(body._levels.size());
    for (std::size_t i = 0; isWhole(i, levelCount); ++i) {
        QRT3DFaceGP* face = isReading ? nullptr : body._levels[i].face;
        auto look = takeLook(isReading ? nullptr : body._levels[i].look.get());
        float sag = isReading ? 0 : body._levels[i].sag;
        fields(sag);
        elements.TakeFace(face);
        if (isReading && face)
            body._levels.push_back({face, std::move(look), sag});
    }

    const std::size_t edgeCount = fields.Count(withEdges ? body._edges.size() : 0);
    for (std::size_t i = 0; isWhole(i, edgeCount); ++i) {
        QRT3DEdgeGP* edge = isReading ? nullptr : body._edges[i];
        elements.TakeElement(edge);
        if (isReading && edge)
            body._edges.push_back(edge);
    }
    const std::size_t isoCount = fields.Count(withIsos ? body._isos.size() : 0);
    for (std::size_t i = 0; isWhole(i, isoCount); ++i) {
        std::vector<QRT3DLineGP*> lines;
        if (!isReading)
            lines.assign(body._isos[i].lines, body._isos[i].lines + body._isos[i].count);
        auto look = takeLook(isReading ? nullptr : body._isos[i].look.get());
        lines.resize(fields.Count(lines.size()));
        for (QRT3DLineGP*& line : lines)
            fields.Any(line);
        if (!isReading)
            continue;
        std::erase(lines, nullptr);
        auto** const own = new QRT3DLineGP*[lines.size()];
        std::ranges::copy(lines, own);
        body._isos.push_back({own, static_cast<int>(lines.size()), std::move(look)});
    }

    std::vector<QRTGeomGPSet*> sets;
    for (QRTGeomGPSet* set = body._sets; set; set = set->GetNext())
        if (set->GetType() <= QRTGeomSmoothEdges ? withEdges : set->GetType() >= QRTGeomPoints || withIsos)
            sets.push_back(set);
    sets.resize(fields.Count(sets.size()));
    for (QRTGeomGPSet* const set : sets) {
        QRTGeomType type = set ? set->GetType() : QRTGeomType{};
        fields(type);
        const std::size_t count = fields.Count(set ? static_cast<std::size_t>(set->GetSize()) : 0);
        for (std::size_t i = 0; isWhole(i, count); ++i) {
            QRTGraphicPrimitive* element = set ? set->GetGP(static_cast<int>(i)) : nullptr;
            auto look = takeLook(set ? GetLook(*set, static_cast<int>(i)) : nullptr);
            elements.TakeElement(element);
            if (!isReading || !element)
                continue;
            if (Fits(*element, type))
                body.AddGeomElt(type, element, look.release());
            else
                element->Release();
        }
    }
    if (isReading)
        body.GeometryChanged();
}
