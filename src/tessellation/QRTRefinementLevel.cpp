/*
 * Keeps the result of a refinement: a vertex buffer, faces, edges and lists of further primitives
 * by type. Adding takes a reference, and the getters lend plain pointers that last only as long as
 * somebody holds one.
 */
#include "tessellation/QRTRefinementLevel.h"

#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"

namespace {

// Null is dropped, so the lists have no gaps and a number below the count always finds a
// primitive.
template <class Primitive>
void Append(std::vector<QRTRef<Primitive>>& list, Primitive* primitive)
{
    if (primitive)
        list.push_back(QRTRef(primitive));
}

// A number past the end answers null instead of reading outside the list.
template <class Primitive>
Primitive* Get(const std::vector<QRTRef<Primitive>>& list, unsigned i)
{
    return i < list.size() ? list[i].Get() : nullptr;
}

} // namespace

QRTRefinementLevel::QRTRefinementLevel() = default;
QRTRefinementLevel::~QRTRefinementLevel() = default;

QRTRefinementLevel::QRTRefinementLevel(const QRTRefinementLevel& other)
    : _buffer(other._buffer), _faces(other._faces), _edges(other._edges)
{}

QRTRefinementLevel& QRTRefinementLevel::operator=(const QRTRefinementLevel& other)
{
    _buffer = other._buffer;
    _faces = other._faces;
    _edges = other._edges;
    return *this;
}

void QRTRefinementLevel::SetVertexBuffer(QRTVizVertexBuffer* buffer)
{
    _buffer = QRTRef(buffer);
}

QRTVizVertexBuffer* QRTRefinementLevel::GetVertexBuffer() const
{
    return _buffer.Get();
}

void QRTRefinementLevel::Clear()
{
    // Gives up only the references held here; what others hold lives on.
    _buffer = nullptr;
    _faces.clear();
    _edges.clear();
    for (auto& primitives : _primitives)
        primitives.clear();
}

void QRTRefinementLevel::AddFace(QRT3DFaceGP* face)
{
    Append(_faces, face);
}

void QRTRefinementLevel::AddEdge(QRT3DEdgeGP* edge)
{
    Append(_edges, edge);
}

void QRTRefinementLevel::AddPrimitive(QRTGeomType type, QRTGraphicPrimitive* primitive)
{
    // The type is an index into the array of lists, so it is checked first. A primitive of another
    // type is ignored without notice.
    if (IsKind(type))
        Append(_primitives[type], primitive);
}

unsigned QRTRefinementLevel::GetNbPrimitives(QRTGeomType type) const
{
    return IsKind(type) ? static_cast<unsigned>(_primitives[type].size()) : 0;
}

QRT3DFaceGP* QRTRefinementLevel::GetFace(unsigned i) const
{
    return Get(_faces, i);
}

QRT3DEdgeGP* QRTRefinementLevel::GetEdge(unsigned i) const
{
    return Get(_edges, i);
}

QRTGraphicPrimitive* QRTRefinementLevel::GetPrimitive(QRTGeomType type, unsigned i) const
{
    // Null stands both for a type without a list and for a number past the end.
    return IsKind(type) ? Get(_primitives[type], i) : nullptr;
}
