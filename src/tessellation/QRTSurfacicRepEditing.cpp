// Edit mode: each face with vertices of its own, or all over one buffer.

#include "foundation/QRTGeomGPSet.h"
#include "outlines/PointNumbers.h"
#include "primitives3d/QRT3DEdgeGPWithCrvParams.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DEdgeIndicesIterator.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "tessellation/EditMode.h"
#include "tessellation/QRTSurfacicRep.h"

#include <algorithm>
#include <deque>
#include <unordered_map>
#include <utility>
#include <vector>

namespace {

using Item = QRTVizEditModeList_;

using FaceBuffer = QRTViz3DFaceVertexBuffer;

// Given to faces that ExplodeGeometry takes off the common buffer. StripGeometry sets 0 instead,
// or normals alone for planar faces.
constexpr char OwnArrays = FaceBuffer::CopyVertices | FaceBuffer::CopyNormals | FaceBuffer::CopyTextures; // of a face

bool IsPlanar(const QRT3DFaceGP& face)
{
    return face.IsAKindOf(QRT3DPlanarFaceGP::MetaObject());
}

// The kind is asked first, because copying a planar face as a plain one would lose what only the
// planar class holds. The caller owns the new face.
QRT3DFaceGP* Copy(const QRT3DFaceGP& face)
{
    return IsPlanar(face) ? new QRT3DPlanarFaceGP(static_cast<const QRT3DPlanarFaceGP&>(face)) : new QRT3DFaceGP(face);
}

// Edges with curve parameters need a copy of their own class for the same reason, or the
// parameters would be lost.
QRT3DEdgeGP* Copy(const QRT3DEdgeGP& edge)
{
    return edge.IsAKindOf(QRT3DEdgeGPWithCrvParams::MetaObject())
               ? new QRT3DEdgeGPWithCrvParams(static_cast<const QRT3DEdgeGPWithCrvParams&>(edge))
               : new QRT3DEdgeGP(edge);
}

/// What is worked on, each face once, with the edges that stand on it.
class Items
{
public:
    void AddFace(QRT3DFaceGP* face, int level)
    {
        QRTViz3DFace* const compact = face ? face->GetCompactFace() : nullptr;
        // A face without compact form gets no item, and so its edges find none in AddEdge either.
        if (!compact)
            return;
        // The list and the map keep pointers to the items. A deque leaves them in place when it
        // grows at its end, which a vector would not.
        Item& item = _items.emplace_back();
        item.face = compact;
        item.owner = face;
        item.level = level;
        // Remembered as it is now: ExplodeGeometry compares it with the face's buffer afterwards
        // to see which faces were given a new one.
        item.buffer = face->GetVertexBuffer();
        _byFace[face] = &item;
        list.Append(&item);
    }
    void AddEdge(QRT3DEdgeGP& edge)
    {
        QRT3DBoundingGP *first = nullptr, *second = nullptr;
        edge.GetBoundingGPs(&first, &second);
        auto* const compact = edge.GetCompactEdge();
        // An edge goes to its first face only, so it is never worked on twice. All faces must be
        // added before the first edge, or it finds no item.
        if (const auto item = _byFace.find(first); compact && item != _byFace.end())
            item->second->edges.Append(compact);
    }

    QRTVizPtrList<Item> list;

private:
    std::deque<Item> _items;
    std::unordered_map<const QRT3DBoundingGP*, Item*> _byFace;
};

/// Lets edges of one face go over to another one.
class NewFaceOfEdges
{
public:
    // The buffers are read here once, so both faces must have their vertices by now.
    NewFaceOfEdges(QRT3DFaceGP& former, QRT3DFaceGP& face)
        : _former(former), _face(face), _from(former.GetVertexBuffer()), _to(face.GetVertexBuffer())
    {}

    void Take(QRT3DEdgeGP& edge)
    {
        QRT3DBoundingGP *first = nullptr, *second = nullptr;
        edge.GetBoundingGPs(&first, &second);
        const bool isFirst = first == &_former;
        // The numbers in an edge name vertices of its first face. If that one is replaced, the
        // points must be found in the new face before either side changes; if just the second is,
        // changing the pointer is enough.
        if (isFirst ? TakePoints(edge) : second == &_former)
            edge.SetBoundingGPs(isFirst ? &_face : first, second == &_former ? &_face : second);
    }

private:
    /// False: the face lacks one of them, and the edge is as it was.
    bool TakePoints(QRT3DEdgeGP& edge)
    {
        auto* const compact = edge.GetCompactEdge();
        if (!compact || !_from || !_from->GetVertices() || !_to || !_to->GetVertices())
            return false;
        QRTViz3DEdgeIndicesIterator numbers(compact);
        // All numbers are found before the first is written, so a point that is missing leaves the
        // edge untouched.
        std::vector<unsigned> found(numbers.GetNbIndices());
        for (unsigned k = 0; k < found.size(); ++k)
            if (!Find(numbers.GetIndex(k), found[k]))
                return false;
        for (unsigned k = 0; k < found.size(); ++k)
            numbers.SetIndex(k, found[k]);
        edge.ResetStorage();
        return true;
    }

    /// Mostly it has the same number. Where several vertices of a face lie in one place, that tells them apart.
    bool Find(unsigned former, unsigned& vertex)
    {
        const auto getPoint = [](const QRTVizVertexBuffer& buffer, unsigned i) {
            return QRTMathPointf(buffer.GetVertices() + std::size_t{3} * i);
        };
        const QRTMathPointf point = getPoint(*_from, former);
        const unsigned count = _to->GetNumberOfVertices();
        vertex = former;
        // A number beyond the new face, such as 7 among 5 vertices, is not read but goes on to the
        // search by place.
        if (former < count && getPoint(*_to, former) == point)
            return true;
        // Built at the first vertex whose number does not fit, and then used for all further
        // edges. Faces with unchanged numbering never pay for it.
        if (_places.IsEmpty())
            _places = {_to->GetVertices(), count};
        vertex = _places.Find(point);
        return vertex != QRTInternal::PointNumbers::NoNumber;
    }

    QRT3DFaceGP &_former, &_face;
    QRTVizVertexBuffer *_from, *_to;
    QRTInternal::VerticesByPoint _places; // of the new face
};

} // namespace

template <class Use>
void QRTSurfacicRep::ForEachEdge(Use use) const
{
    // Numbers follow the order of drawing: faces, edges, then sets. Elements of sets that are no
    // edges are counted but not passed on, so that FindElement can take the number. Null edges of
    // the body do reach the callback.
    int number = GeomNumberOfFaces();
    for (QRT3DEdgeGP* const edge : _edges)
        use(number++, edge);
    for (QRTGeomGPSet* set = _sets; set; set = set->GetNext())
        for (int i = 0; i < set->GetSize(); ++i, ++number)
            if (QRTGraphicPrimitive* const primitive = set->GetGP(i);
                primitive && primitive->IsAKindOf(QRT3DEdgeGP::MetaObject()))
                use(number, static_cast<QRT3DEdgeGP*>(primitive));
}

void QRTSurfacicRep::ReplaceFace(int i, QRT3DFaceGP* face)
{
    // A body over one buffer cannot hold a face with another, so all faces get vertices of their
    // own first. This must precede the exchange, while the former face still belongs to the body.
    if (_vertexBuffer && face && face->GetVertexBuffer() != _vertexBuffer)
        ExplodeGeometry();
    // No reference is added here: the one of the caller passes to the body, and the one held on
    // the former face is released at the end.
    QRT3DFaceGP* const former = std::exchange(_faces[i].face, face);
    if (!former)
        return;
    if (face) {
        NewFaceOfEdges edges(*former, *face);
        ForEachEdge([&](int, QRT3DEdgeGP* edge) {
            if (edge)
                edges.Take(*edge);
        });
    }
    former->Release();
}

int QRTSurfacicRep::EditMode() const
{
    // Answers by the state of the vertices, not by whether editing is under way: a body that never
    // had a common buffer says 1 although _isEdited is false.
    return !_vertexBuffer;
}

HRESULT QRTSurfacicRep::SetEditMode(int on)
{
    const bool wasEdited = std::exchange(_isEdited, on != 0);
    // Vertices may have been moved during editing, so the boxes are computed anew, before the
    // geometry is stripped.
    if (wasEdited && !on)
        for (const FaceOfBody& body : _faces)
            if (body.face)
                body.face->ComputeBox();
    // Converts only if the vertices are not yet as asked. Switching on a body without a common
    // buffer goes on to the next step, and switching off one that was off and has a buffer does
    // nothing at all.
    if ((on != 0) != (EditMode() != 0))
        return on ? ExplodeGeometry() : StripGeometry();
    if (on || wasEdited)
        GeometryChanged(); // bags that drew it from copies visit it now, and the other way round
    return S_OK;
}

// Needs a common buffer, since it is released at the end without a check. Both callers here make
// sure of that.
HRESULT QRTSurfacicRep::ExplodeGeometry()
{
    Items items;
    for (int i = 0; i < NumberOfLODs(); ++i)
        items.AddFace(_levels[i].face, i + 1);
    for (const FaceOfBody& body : _faces)
        items.AddFace(body.face, 0);
    ForEachEdge([&](int, QRT3DEdgeGP* edge) {
        if (!edge)
            return;
        items.AddEdge(*edge);
        edge->ResetStorage(); // it will name vertices of its face's own buffer
    });

    const HRESULT result = items.list.Size() ? QRTVizExplodeGeometry(items.list, _vertexBuffer, 0) : S_OK;
    for (Item* const item : items.list) {
        if (item->buffer == item->owner->GetVertexBuffer())
            continue; // it had one of its own, or found no memory
        item->owner->SetVertexBuffer(item->buffer);
        item->owner->SetAllocMode(OwnArrays);
        // The face has been given the buffer by now, so the reference that came with the item can
        // go.
        if (item->buffer)
            item->buffer->Release();
    }
    // Only after the faces have moved to their new buffers. The null it leaves is what EditMode
    // answers by.
    std::exchange(_vertexBuffer, nullptr)->Release();
    GeometryChanged();
    return result;
}

/// Frames that are under way may still read faces and edges: copies take their places.
HRESULT QRTSurfacicRep::StripGeometry()
{
    Items items;
    // Leads from a former face to its copy, so that the copied edges can be set between the new
    // faces.
    std::unordered_map<const QRT3DBoundingGP*, QRT3DFaceGP*> copies;
    std::vector<QRT3DFaceGP*> formerFaces; // kept until their edges have left them
    const auto replace = [&](QRT3DFaceGP*& face, int level) {
        if (!face)
            return;
        QRT3DFaceGP* const copy = Copy(*face);
        copies[face] = copy;
        formerFaces.push_back(std::exchange(face, copy));
        items.AddFace(copy, level);
    };
    for (int i = 0; i < NumberOfLODs(); ++i)
        replace(_levels[i].face, i + 1);
    for (FaceOfBody& body : _faces)
        replace(body.face, 0);

    // Gathered beforehand, because the loop below replaces elements in the very lists that
    // ForEachEdge walks through.
    std::vector<std::pair<int, QRT3DEdgeGP*>> edges;
    ForEachEdge([&](int number, QRT3DEdgeGP* edge) {
        if (edge)
            edges.emplace_back(number, edge);
    });
    for (const auto& [number, edge] : edges) {
        QRT3DBoundingGP *first = nullptr, *second = nullptr;
        edge->GetBoundingGPs(&first, &second);
        const auto find = [&](const QRT3DBoundingGP* face) -> QRT3DBoundingGP* {
            const auto copy = copies.find(face);
            // A face that is not of this body has no copy, and the new edge has null on that side.
            return copy == copies.end() ? nullptr : copy->second;
        };
        QRT3DEdgeGP* const copy = Copy(*edge);
        copy->SetBoundingGPs(find(first), find(second));
        items.AddEdge(*copy);
        // The number leads back to the place of the edge, in the body's own list or in a set.
        // Copies keep the numbers valid, as none is added or removed.
        const Element element = FindElement(number);
        if (element.kind == Element::Edge)
            std::exchange(_edges[element.i], copy)->Release();
        else
            element.set->SetGP(element.i, copy);
    }
    for (QRT3DFaceGP* const face : formerFaces)
        face->Release();

    const HRESULT result = items.list.Size() ? QRTVizStripGeometry(items.list, _vertexBuffer, 0) : S_OK;
    // On failure the copies stay in the body with the buffers they already have, and nothing
    // points to a common one.
    if (SUCCEEDED(result) && _vertexBuffer)
        for (Item* const item : items.list) {
            item->owner->SetVertexBuffer(_vertexBuffer);
            // Planar faces keep normals of their own even over the common buffer; other faces keep
            // no arrays of theirs.
            item->owner->SetAllocMode(IsPlanar(*item->owner) ? FaceBuffer::CopyNormals : 0);
        }
    // Also after a failure, because faces and edges have been replaced by copies in any case.
    GeometryChanged();
    return result;
}
