/*
 * Reads and changes single indices of a face or an edge by their position, whatever width and form
 * they are stored in. _form translates between the caller's value and the stored one, and a value
 * too large for the present index type first has the face or edge converted to a wider one. The
 * face iterator keeps a view of the lists, which ReadFace must renew after that, while the edge
 * iterator asks the edge each time.
 */
#include "primitives3d/compact/FaceLists.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DEdgeIndicesIterator.h"
#include "primitives3d/compact/QRTViz3DFaceTrianglesIterator.h"

#include <numeric>

using namespace QRTInternal;

QRTViz3DFaceTrianglesIterator::QRTViz3DFaceTrianglesIterator(QRTViz3DFace& face)
    : _face(face), _indices(nullptr, Index32, 0)
{
    ReadFace();
}

void QRTViz3DFaceTrianglesIterator::ReadFace()
{
    const QRTViz3DFace::Lists lists = _face.GetLists();
    const QRTViz3DFace::Size size = lists.GetSize();
    _indices = lists.GetIndices();
    // The three kinds follow one another in the index list. With 2 triangles, a strip of 5 indices
    // and a fan of 4, they end at 6, 11 and 15.
    _triangles = {size.triangleCount, nullptr, 0, 3 * size.triangleCount};
    _strips = {size.stripCount, lists.stripLengths, _triangles.end, _triangles.end + size.stripIndexCount};
    _fans = {size.fanCount, lists.fanLengths, _strips.end, _strips.end + size.fanIndexCount};
}

unsigned QRTViz3DFaceTrianglesIterator::GetIndex(unsigned k) const
{
    return k < GetNbIndices() ? _form.FromStored(_indices.Get(k), !_face.IsPacked()) : 0;
}

void QRTViz3DFaceTrianglesIterator::SetIndex(unsigned k, unsigned value)
{
    if (k >= GetNbIndices())
        return;
    const unsigned index = _form.ToStored(value, !_face.IsPacked());
    // The stored value has to fit the type, not the caller's.
    if (NarrowestIndexType(index) > _face.GetIndexType()) {
        _face.ConvertIndicesTo(NarrowestIndexType(index), 0);
        ReadFace();
    }
    _face.ForgetMeasures();
    _indices.Set(k, index);
}

unsigned QRTViz3DEdgeIndicesIterator::GetNbIndices() const
{
    return _edge.GetSize();
}

unsigned QRTViz3DEdgeIndicesIterator::GetIndex(unsigned k) const
{
    return k < _edge.GetSize() ? _form.FromStored(_edge.GetIndices().Get(k), !_edge.IsPacked()) : 0;
}

void QRTViz3DEdgeIndicesIterator::SetIndex(unsigned k, unsigned value)
{
    if (k >= _edge.GetSize())
        return;
    const unsigned index = _form.ToStored(value, !_edge.IsPacked());
    if (NarrowestIndexType(index) > _edge.GetIndexType())
        _edge.ConvertIndicesTo(NarrowestIndexType(index), 0);
    _edge.GetIndices().Set(k, index);
}
