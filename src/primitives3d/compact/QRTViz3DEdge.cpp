/*
 * Keeps the vertex indices of one polyline and draws, converts and streams them. They stand in a
 * Store, either inside it or in an array from the pool or operator new[], and its packed flag
 * tells whether they are vertex numbers or places. Allocate, ChangeIndices and ConvertIndicesTo
 * prepare a second Store and hand it to Replace, which swaps it in and frees the former one, so
 * the old indices stay readable until then.
 */
#include "primitives3d/compact/QRTViz3DEdge.h"

#include "basics/QRTVizMetaClass.h"
#include "foundation/QRTRender.h"
#include "primitives3d/compact/OwnVertexCount.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "system/QRTError.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <utility>

// The record:
//
//   index count        compact; with bit 31 the next field is there
//   vertex count       for the width of the indices, where the stream's own number of vertices does not suffice
//   vertex numbers

using namespace QRTInternal;

namespace {

// Leaves bit 31 of the count in the record free for the flag below. Even at 32 bits an index, the
// size in bytes stays below 2^29 and fits an unsigned.
constexpr unsigned LargestCount = (1u << 27) - 1;
constexpr unsigned OwnVertexCountFollows = 1u << 31;

} // namespace

// --- Where the indices stand -----------------------------------------------------------------------------------------

std::size_t QRTViz3DEdge::Store::GetBytes() const
{
    return std::size_t{count} * BytesOfIndex(indexType);
}

bool QRTViz3DEdge::Store::FitsInline(unsigned count, unsigned indexType)
{
    // Two indices fit at any width, taking up to 8 bytes, so a line between two vertices needs no
    // array.
    return count <= (indexType == Index8 ? 4 : 2);
}

// Expects a store without an array, as it frees none, and with fromArrayPool already set. The new
// indices are not initialised.
void* QRTViz3DEdge::Store::Make(unsigned newCount, unsigned newType, bool allowInline)
{
    count = newCount;
    indexType = newType;
    isInline = allowInline && newCount > 0 && FitsInline(newCount, newType);
    if (isInline || newCount == 0)
        return GetData();
    // A count that is too large skips the allocation, so array is still null and it ends in the
    // same error as a lack of memory.
    if (newCount <= LargestCount)
        array = fromArrayPool ? QRTVizArrayPool::AllocateArray(GetBytes()) : ::operator new[](GetBytes(), std::nothrow);
    if (!array)
        QRTThrow(QRTResourceError(QRTOutOfMemory));
    return array;
}

void QRTViz3DEdge::Store::Release()
{
    // The size for the pool comes from count and indexType, so the array must go back before count
    // is cleared.
    if (!isInline && fromArrayPool)
        QRTVizArrayPool::FreeArray(GetBytes(), array);
    else if (!isInline)
        ::operator delete[](array);
    array = nullptr;
    count = 0;
    isInline = 0;
}

PackedIndices QRTViz3DEdge::Store::GetIndices() const
{
    // The view is writable although the method is const. For inline indices it points into this
    // Store and must not outlive it.
    return {const_cast<Store*>(this)->GetData(), indexType, count};
}

void QRTViz3DEdge::Replace(Store store)
{
    // The parameter is a plain copy that shares its array with the caller's Store. After the swap
    // it holds the former array, which is freed here; the caller must not release its own.
    std::swap(_store, store);
    store.Release();
}

// --- Life ------------------------------------------------------------------------------------------------------------

QRTViz3DEdge::QRTViz3DEdge(const void* indices, unsigned count, unsigned indexType, unsigned char packed, unsigned copy,
                           unsigned char allowInline, unsigned char fromArrayPool)
{
    _store.packed = packed != 0;
    _store.fromArrayPool = fromArrayPool != 0;
    // An array that is handed over is kept as it is, unless the indices fit inline or shall stand
    // in the pool. Then they are copied and the array is deleted below. Either way it ends in
    // operator delete[], so it must come from operator new[].
    if (!copy && !fromArrayPool && !(allowInline && Store::FitsInline(count, indexType)) && count <= LargestCount) {
        _store.array = const_cast<void*>(indices);
        _store.count = count;
        _store.indexType = indexType;
        return;
    }
    void* const data = _store.Make(count, indexType, allowInline);
    if (count > 0)
        std::memcpy(data, indices, _store.GetBytes());
    if (!copy)
        ::operator delete[](const_cast<void*>(indices));
}

QRTViz3DEdge::QRTViz3DEdge(const unsigned* indices, unsigned count, unsigned indexType, unsigned copy)
{
    if (!copy && indexType == Index32 && count <= LargestCount) {
        _store.array = const_cast<unsigned*>(indices);
        _store.count = count;
        return;
    }
    void* const data = _store.Make(count, indexType, true);
    PackedIndices(const_cast<unsigned*>(indices), Index32, count).CopyTo(data, indexType);
}

// The copy has indices of its own: inline if the other's are, else in an array from operator
// new[], even where the other one uses the pool.
QRTViz3DEdge::QRTViz3DEdge(const QRTViz3DEdge& other)
    : QRTViz3DEdge(other.GetIndices().GetData(), other._store.count, other._store.indexType, other._store.packed, 1,
                   other._store.isInline, 0)
{}

QRTViz3DEdge& QRTViz3DEdge::operator=(const QRTViz3DEdge& other)
{
    // Copying comes first, so assigning an edge to itself does no harm. The former indices go with
    // the local copy.
    QRTViz3DEdge copy(other);
    std::swap(_store, copy._store);
    return *this;
}

QRTViz3DEdge::~QRTViz3DEdge()
{
    _store.Release();
}

void QRTViz3DEdge::Empty()
{
    _store.Release();
    ResetDLs();
}

QRTVizPrimitive* QRTViz3DEdge::Duplicate() const
{
    return new QRTViz3DEdge(*this);
}

unsigned QRTViz3DEdge::Allocate(unsigned count, void*& indices, void*& tangents, unsigned indexType,
                                unsigned char packed)
{
    tangents = nullptr;
    return Allocate(count, indices, indexType, packed);
}

// The caller fills in the indices afterwards. The result is the size of the array in bytes, 10 for
// five 16-bit indices, or 0 if they stand inline.
unsigned QRTViz3DEdge::Allocate(unsigned count, void*& indices, unsigned indexType, unsigned char packed)
{
    Store store;
    store.packed = packed != 0;
    store.fromArrayPool = 1;
    store.Make(count, indexType, true);
    Replace(store);
    indices = _store.GetData();
    return _store.isInline ? 0 : static_cast<unsigned>(_store.GetBytes());
}

HRESULT QRTViz3DEdge::ChangeIndices(const void* indices, unsigned count, unsigned indexType)
{
    Store store;
    store.packed = _store.packed;
    store.fromArrayPool = _store.fromArrayPool;
    const bool isEmpty = !indices || count == 0;
    if (!isEmpty) {
        void* const data = store.Make(count, indexType, true);
        // The source may be this edge's own indices, since they are freed only by Replace.
        std::memcpy(data, indices, store.GetBytes());
    }
    Replace(store);
    return isEmpty ? E_FAIL : S_OK;
}

// --- What it holds ---------------------------------------------------------------------------------------------------

void QRTViz3DEdge::Get(void*& indices, unsigned& count, unsigned& indexType, int unpack)
{
    // Must come before the fields are read, as it may move the indices and change their type.
    if (unpack)
        Unpack();
    indices = _store.GetData();
    count = _store.count;
    indexType = _store.indexType;
}

unsigned QRTViz3DEdge::GetMaxIndex() const
{
    return GetIndices().GetLargest();
}

bool QRTViz3DEdge::FitsInto(const QRTVizVertexBuffer& buffer) const
{
    // Without vertices the count is 0, and only an edge without indices fits.
    return GetIndices().AreWithin(buffer.GetVertices() ? buffer.GetNumberOfVertices() : 0, !_store.packed);
}

HRESULT QRTViz3DEdge::ConvertIndicesTo(unsigned indexType, int check)
{
    if (indexType == _store.indexType)
        return S_OK;
    // A largest index of 300 needs Index16, so a checked conversion to Index8 fails and changes
    // nothing. Unchecked, the high bits would be lost.
    if (check && NarrowestIndexType(GetMaxIndex()) > indexType)
        return E_FAIL;
    Store store;
    store.packed = _store.packed;
    store.fromArrayPool = _store.fromArrayPool;
    void* const data = store.Make(_store.count, indexType, true);
    GetIndices().CopyTo(data, indexType);
    Replace(store);
    return S_OK;
}

unsigned QRTViz3DEdge::CompressIndices()
{
    ConvertIndicesTo(NarrowestIndexType(GetMaxIndex()), 0);
    return _store.indexType;
}

void QRTViz3DEdge::Unpack()
{
    if (!_store.packed)
        return;
    // Places are three times as large as numbers, so the indices are widened before they are
    // multiplied: 100 fits 8 bits, but its place 300 needs 16.
    const unsigned needed = GetTypeOfPlaces(GetMaxIndex());
    if (needed > _store.indexType)
        ConvertIndicesTo(needed, 0);
    GetIndices().MakePlaces();
    _store.packed = 0;
}

HRESULT QRTViz3DEdge::ComputeTangents(float*& tangents, unsigned& count, unsigned& isNew, QRTVizVertexBuffer*, int)
{
    tangents = nullptr;
    count = isNew = 0;
    return E_NOTIMPL;
}

HRESULT QRTViz3DEdge::GetAdjacentFaces(QRTViz3DFace*&, QRTViz3DFace*&)
{
    return E_NOTIMPL;
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

const QRTVizMetaClass& QRTViz3DEdge::MetaClass() const
{
    return QRTVizMetaEdge;
}

const char* QRTViz3DEdge::VizIsA() const
{
    return "QRTViz3DEdge";
}

void QRTViz3DEdge::Draw(QRTRender& render)
{
    render.DrawQRTViz3DEdge(this);
}

int QRTViz3DEdge::DetailCulling(QRTRender* render)
{
    constexpr float Tolerance = 0.01f;
    const QRTVizVertexBuffer* const buffer = render ? render->GetCurrentVertexBuffer() : nullptr;
    const float* const vertices = buffer ? buffer->GetVertices() : nullptr;
    if (!vertices)
        return 0;
    const int step = _store.packed ? FloatsOfVertex : 1;
    const PackedIndices indices = GetIndices();
    // One drawable vertex settles it. Only when there is none are the lines between them tested,
    // which may cross the view with both ends outside.
    for (unsigned i = 0; i < _store.count; ++i) {
        const float* const point = vertices + std::size_t{indices.Get(i)} * step;
        if (render->IsDrawable(point[0], point[1], point[2]))
            return 1;
    }
    return render->CheckPolylineVersusBox(vertices, static_cast<int>(_store.count), 0, _store.GetData(),
                                          static_cast<int>(_store.indexType), step, nullptr, Tolerance) != 0;
}

// --- Stream ----------------------------------------------------------------------------------------------------------

void QRTViz3DEdge::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(EdgeTag);
    const unsigned largest = GetMaxIndex();
    // Must live until the indices are written, as its destructor restores the stream's own number
    // of vertices. A largest place of 300 is vertex 100, so a record that needs its own count
    // states 101.
    const auto own = OwnVertexCount::For(streamer, _store.packed ? largest : largest / FloatsOfVertex);
    streamer.WriteUInt(_store.count | (own.IsNeeded() ? OwnVertexCountFollows : 0));
    own.Write();
    GetIndices().Stream(streamer, !_store.packed);
}

/// Damage leaves the edge empty, and so does a single index.
void QRTViz3DEdge::UnStream(QRTStreamer& streamer)
{
    Replace({});
    unsigned count;
    streamer.ReadUInt(count);
    // Reads the second field while bit 31 still tells whether it is there; the bit is cleared only
    // afterwards.
    const auto own = OwnVertexCount::Read(streamer, count & OwnVertexCountFollows);
    count &= ~OwnVertexCountFollows;
    if (count > LargestCount || !streamer.HasIndices(static_cast<int>(count))) {
        streamer.SetCorrupted();
        return;
    }
    const bool isLight = streamer.LightSceneGraph();
    Store store;
    store.packed = isLight;
    // The type for a light scene graph is asked for while the record's own vertex count is in
    // force. Otherwise the numbers become places while they are read, and 32 bits leave room for
    // the factor 3.
    store.Make(count, isLight ? ComputePackedUnStreamIndexType(streamer) : unsigned{Index32}, true);
    Replace(store);
    GetIndices().UnStream(streamer, !isLight);
    if (count == 1)
        _store.Release();
}
