/*
 * Keeps the triangles, strips and fans of a face in one block, and changes their index width or
 * form on demand. BuildBuffer writes the flags and counts at the head of a new block whose bytes
 * Size adds up, and GetLists reads that head again to find where each list lies. The constructors,
 * Allocate and ConvertIndicesTo build blocks this way, and the getters look into them through
 * GetLists. Pointers into a block last only until the face takes another one, which a change of
 * width, an assignment or Empty brings about. The block itself records whether it came from the
 * pool, so whichever face holds it last can release it rightly.
 */
#include "primitives3d/compact/QRTViz3DFace.h"

#include "basics/QRTVizMetaClass.h"
#include "foundation/QRTRender.h"
#include "looks/ShadowChanges.h"
#include "primitives3d/compact/FaceBoxes.h"
#include "primitives3d/compact/FaceLists.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "system/QRTError.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <numeric>

using namespace QRTInternal;

namespace {

constexpr std::uint64_t LargestBlock = 0xFFFFFFFF; // places in the block are 32 bits

std::uint32_t Sum(const unsigned* lengths, unsigned count)
{
    return std::accumulate(lengths, lengths + count, 0u);
}

} // namespace

// --- The block -------------------------------------------------------------------------------------------------------

std::uint64_t QRTViz3DFace::Size::GetBufferSize() const
{
    // Counts in 64 bits, so that BuildBuffer can still tell when a face needs more than
    // LargestBlock. One triangle with 8-bit indices takes two words, for the flags and the count,
    // and three bytes of indices: 11 bytes.
    std::uint64_t words = 1;
    if (withNormal)
        words += 3;
    if (triangleCount > 0)
        words += 1;
    if (stripCount > 0)
        words += 1 + std::uint64_t{stripCount};
    if (fanCount > 0)
        words += 1 + std::uint64_t{fanCount};
    // Only a face with both strips and fans stores the place of its fans. Without strips, the fans
    // start right behind the triangles.
    if (stripCount > 0 && fanCount > 0)
        words += 1;
    return sizeof(std::uint32_t) * words + BytesOfIndex(indexType) * GetIndexCount();
}

QRTViz3DFace::Lists QRTViz3DFace::GetLists() const
{
    Lists lists;
    if (!_block)
        return lists;
    // The words must be read in the very order in which BuildBuffer lays them out. Each flag tells
    // whether its word is there at all, so a missing flag would shift all that follows.
    const std::uint32_t flags = *_block;
    std::uint32_t* word = _block + 1;
    lists.indexType = GetIndexType();
    if (flags & Normal) {
        lists.normal = reinterpret_cast<float*>(word);
        word += 3;
    }
    if (flags & Triangles)
        lists.triangleCount = *word++;
    if (flags & Strips)
        lists.stripCount = *word++;
    if (flags & Fans)
        lists.fanCount = *word++;
    if ((flags & Strips) && (flags & Fans))
        lists.placeOfFans = word++;
    if (flags & Strips) {
        lists.stripLengths = word;
        word += lists.stripCount;
    }
    if (flags & Fans) {
        lists.fanLengths = word;
        word += lists.fanCount;
    }

    std::byte* const indices = reinterpret_cast<std::byte*>(word);
    // Triangles need no lengths, as each has three indices. This is also where strips start, or
    // fans if there are no strips.
    std::byte* const pastTriangles = indices + std::size_t{3} * lists.triangleCount * BytesOfIndex(lists.indexType);
    lists.indices = indices;
    if (flags & Triangles)
        lists.triangles = indices;
    if (flags & Strips)
        lists.strips = pastTriangles;
    // The stored place counts bytes from the start of the block, not from the indices, and spares
    // adding up the strip lengths here.
    if (flags & Fans)
        lists.fans = lists.placeOfFans ? reinterpret_cast<std::byte*>(_block) + *lists.placeOfFans : pastTriangles;
    return lists;
}

QRTViz3DFace::Size QRTViz3DFace::Lists::GetSize() const
{
    // The index counts of strips and fans aren't stored, so they are summed from the lengths. The
    // lengths must therefore be filled in before anything asks for the size.
    return {triangleCount,     stripCount, Sum(stripLengths, stripCount), fanCount, Sum(fanLengths, fanCount),
            normal != nullptr, indexType};
}

/// A new block with room for all that `size` counts. The one before it is the caller's to release.
QRTViz3DFace::Lists QRTViz3DFace::BuildBuffer(const Size& size, std::uint32_t flags)
{
    const std::uint64_t bytes = size.GetBufferSize();
    void* block = nullptr;
    // A block that would be too large is not even asked for. It stays null and ends in the same
    // error as a failed allocation.
    if (bytes <= LargestBlock)
        block = flags & Pooled ? QRTVizArrayPool::AllocateArray(bytes) : ::operator new(bytes, std::nothrow);
    // Up to here _block is untouched, so a face that gets this error keeps what it had.
    if (!block) {
        QRTResourceError error(QRTOutOfMemory);
        error.Setup("QRTViz3DFace", 1653);
        throw error;
    }
    constexpr std::uint32_t FlagsOfTypes[] = {Indices8, Indices16, Indices32};
    // The index type serves as a place in this table, so it must be 0, 1 or 2.
    flags |= FlagsOfTypes[size.indexType];
    _block = static_cast<std::uint32_t*>(block);
    std::uint32_t* word = _block + 1;
    // Room for the normal is only skipped here. The caller writes its three floats, as it does the
    // lengths and indices.
    if (size.withNormal) {
        flags |= Normal;
        word += 3;
    }
    if (size.triangleCount > 0) {
        flags |= Triangles;
        *word++ = size.triangleCount;
    }
    if (size.stripCount > 0) {
        flags |= Strips;
        *word++ = size.stripCount;
    }
    if (size.fanCount > 0) {
        flags |= Fans;
        *word++ = size.fanCount;
    }
    // Fans come last, so their place is the end of the block less their own bytes. With one
    // triangle, a strip of 4 and a fan of 5 in 8 bits, seven words and 12 indices make 40 bytes,
    // and the fans stand at 35, which is 28 + 3 + 4.
    if (size.stripCount > 0 && size.fanCount > 0)
        *word = static_cast<std::uint32_t>(bytes - std::uint64_t{size.fanIndexCount} * BytesOfIndex(size.indexType));
    *_block = flags;
    // Works only now that flags and counts are written, since GetLists relies on nothing else.
    return GetLists();
}

void QRTViz3DFace::ForgetMeasures()
{
    // Whatever was worked out from the former lists no longer holds. The area goes back to -1,
    // which means that nobody asked yet.
    ++vertexChanges;
    FaceBoxes::Forget(*this);
    SetTurnOfSolid({});
    SetArea({});
}

void QRTViz3DFace::Release()
{
    ForgetMeasures();
    // The pool wants the size back, which is computed from the block's own counts and lengths, so
    // these must still be intact. Without a block, Has answers false and operator delete does
    // nothing with null.
    if (Has(Pooled))
        QRTVizArrayPool::FreeArray(GetLists().GetSize().GetBufferSize(), _block);
    else
        ::operator delete(_block);
    // Lets the destructor run after Empty without freeing the block twice.
    _block = nullptr;
}

// --- Life ------------------------------------------------------------------------------------------------------------

QRTViz3DFace::QRTViz3DFace(const void* triangles, unsigned triangleCount, const void* strips, unsigned stripCount,
                           const unsigned* stripLengths, const void* fans, unsigned fanCount,
                           const unsigned* fanLengths, unsigned indexType, const float* normal, unsigned char packed)
{
    const Size size = {
        triangleCount,     stripCount, Sum(stripLengths, stripCount), fanCount, Sum(fanLengths, fanCount),
        normal != nullptr, indexType};
    const Lists lists = BuildBuffer(size, packed ? Packed : NoFlags);
    const std::size_t width = BytesOfIndex(indexType);
    // memcpy must not get null pointers, even for 0 bytes, and lists that are absent are null on
    // both sides.
    const auto copy = [](void* to, const void* from, std::size_t bytes) {
        if (bytes > 0)
            std::memcpy(to, from, bytes);
    };
    copy(lists.normal, normal, normal ? 3 * sizeof(float) : 0);
    copy(lists.stripLengths, stripLengths, stripCount * sizeof(unsigned));
    copy(lists.fanLengths, fanLengths, fanCount * sizeof(unsigned));
    copy(lists.triangles, triangles, 3 * width * triangleCount);
    copy(lists.strips, strips, width * size.stripIndexCount);
    copy(lists.fans, fans, width * size.fanIndexCount);
}

QRTViz3DFace::QRTViz3DFace(const unsigned* triangles, unsigned triangleCount, const unsigned* strips,
                           unsigned stripCount, const unsigned* stripLengths, const unsigned* fans, unsigned fanCount,
                           const unsigned* fanLengths, const float* normal)
    : QRTViz3DFace(triangles, triangleCount, strips, stripCount, stripLengths, fans, fanCount, fanLengths, Index32,
                   normal, 0)
{}

QRTViz3DFace::QRTViz3DFace(const QRTViz3DFace& other) : QRTVizPrimitive(other)
{
    if (!other._block)
        return;
    const Size size = other.GetLists().GetSize();
    BuildBuffer(size, 0);
    // Copies flags, counts and lists in one go. The place of the fans stays right, because it
    // counts from the start of the block. Pooled must then be cleared, since this block comes from
    // operator new and Release would otherwise hand it to the pool.
    std::memcpy(_block, other._block, size.GetBufferSize());
    *_block &= ~std::uint32_t{Pooled};
}

QRTViz3DFace& QRTViz3DFace::operator=(const QRTViz3DFace& other)
{
    // Copying comes first, so a failed allocation leaves this face as it was, and assigning a face
    // to itself works. After the swap, `copy` releases the former block.
    QRTViz3DFace copy(other);
    ForgetMeasures();
    std::swap(_block, copy._block);
    return *this;
}

QRTViz3DFace::~QRTViz3DFace()
{
    Release();
}

void QRTViz3DFace::Empty()
{
    Release();
    ResetDLs();
}

QRTVizPrimitive* QRTViz3DFace::Duplicate() const
{
    return new QRTViz3DFace(*this);
}

unsigned QRTViz3DFace::Allocate(unsigned triangleCount, void*& triangles, unsigned stripCount, unsigned stripIndexCount,
                                unsigned*& stripLengths, void*& strips, unsigned fanCount, unsigned fanIndexCount,
                                unsigned*& fanLengths, void*& fans, unsigned char withNormal, float*& normal,
                                unsigned indexType, unsigned char packed, unsigned char fromPool)
{
    // The face must be empty, because BuildBuffer replaces _block without releasing it. The
    // lengths that the caller fills in must add up to the index counts given here, as the size is
    // later worked out from them, also when a pooled block goes back.
    const Size size = {triangleCount, stripCount, stripIndexCount, fanCount, fanIndexCount, withNormal != 0, indexType};
    const Lists lists = BuildBuffer(size, (packed ? Packed : NoFlags) | (fromPool ? Pooled : NoFlags));
    triangles = lists.triangles;
    stripLengths = lists.stripLengths;
    strips = lists.strips;
    fanLengths = lists.fanLengths;
    fans = lists.fans;
    normal = lists.normal;
    // Nothing is cut off: BuildBuffer has thrown for sizes beyond 32 bits.
    return static_cast<unsigned>(size.GetBufferSize());
}

// --- What it holds ---------------------------------------------------------------------------------------------------

void QRTViz3DFace::Get(void*& triangles, unsigned& triangleCount, void*& strips, unsigned& stripCount,
                       unsigned*& stripLengths, void*& fans, unsigned& fanCount, unsigned*& fanLengths,
                       unsigned& indexType, int unpack)
{
    // Must precede GetLists, since Unpack may move the lists to a new block with wider indices.
    if (unpack)
        Unpack();
    const Lists lists = GetLists();
    triangles = lists.triangles;
    triangleCount = lists.triangleCount;
    strips = lists.strips;
    stripCount = lists.stripCount;
    stripLengths = lists.stripLengths;
    fans = lists.fans;
    fanCount = lists.fanCount;
    fanLengths = lists.fanLengths;
    indexType = lists.indexType;
}

void QRTViz3DFace::Get(unsigned*& triangles, unsigned& triangleCount, unsigned*& strips, unsigned& stripCount,
                       unsigned*& stripLengths, unsigned*& fans, unsigned& fanCount, unsigned*& fanLengths,
                       float*& normal)
{
    // The casts below need 32-bit indices. Widening before Unpack also gives it room for the
    // places, so it needn't build another block.
    ConvertIndicesTo(Index32, 0);
    Unpack();
    const Lists lists = GetLists();
    triangles = static_cast<unsigned*>(lists.triangles);
    triangleCount = lists.triangleCount;
    strips = static_cast<unsigned*>(lists.strips);
    stripCount = lists.stripCount;
    stripLengths = lists.stripLengths;
    fans = static_cast<unsigned*>(lists.fans);
    fanCount = lists.fanCount;
    fanLengths = lists.fanLengths;
    normal = lists.normal;
}

float* QRTViz3DFace::GetNormal() const
{
    return Has(Normal) ? reinterpret_cast<float*>(_block + 1) : nullptr;
}

unsigned QRTViz3DFace::GetNVert() const
{
    return static_cast<unsigned>(GetLists().GetSize().GetIndexCount());
}

unsigned QRTViz3DFace::GetIndexType() const
{
    // An empty face answers Index32, as it has no flags.
    return Has(Indices8) ? Index8 : Has(Indices16) ? Index16 : Index32;
}

unsigned QRTViz3DFace::GetMaxIndex() const
{
    const unsigned largest = GetLists().GetIndices().GetLargest();
    // Places are divided by the three floats of a vertex: place 27 belongs to vertex 9.
    return IsPacked() ? largest : largest / FloatsOfVertex;
}

unsigned QRTViz3DFace::GetMinIndex() const
{
    const unsigned smallest = GetLists().GetIndices().GetSmallest();
    return IsPacked() ? smallest : smallest / FloatsOfVertex;
}

void QRTViz3DFace::GetIndicesRange(unsigned& min, unsigned& max) const
{
    min = GetMinIndex();
    max = GetMaxIndex();
}

bool QRTViz3DFace::FitsInto(const QRTVizVertexBuffer& buffer) const
{
    // Without vertices the count is 0, so no index can be within it.
    unsigned vertexCount = buffer.GetVertices() ? buffer.GetNumberOfVertices() : 0;
    // Where the face has no normal of its own, its indices also reach into the normals of the
    // buffer, so the shorter array sets the limit.
    if (buffer.GetNormals() && !GetNormal())
        vertexCount = std::min(vertexCount, buffer.GetNumberOfNormals());
    return GetLists().GetIndices().AreWithin(vertexCount, !IsPacked());
}

// --- Width and form of the indices -----------------------------------------------------------------------------------

HRESULT QRTViz3DFace::ConvertIndicesTo(unsigned indexType, int check)
{
    const Lists old = GetLists();
    if (!_block || indexType == old.indexType)
        return S_OK;
    // Only a narrower type can be too small. The largest index is taken as stored, so a place of
    // 300 can't go into 8 bits although its vertex is number 100. Without `check`, the caller must
    // know that the indices fit.
    if (check && indexType < old.indexType && NarrowestIndexType(old.GetIndices().GetLargest()) > indexType)
        return E_FAIL;

    QRTViz3DFace converted;
    Size size = old.GetSize();
    size.indexType = indexType;
    // Packed is passed on, because the values keep their meaning. Pooled is not, so the new block
    // comes from operator new.
    const Lists lists = converted.BuildBuffer(size, *_block & Packed);
    if (old.normal)
        std::copy_n(old.normal, 3, lists.normal);
    std::copy_n(old.stripLengths, old.stripCount, lists.stripLengths);
    std::copy_n(old.fanLengths, old.fanCount, lists.fanLengths);
    // Triangles, strips and fans lie one behind the other, so one copy converts them all.
    old.GetIndices().CopyTo(lists.indices, indexType);
    // `converted` now holds the old block and releases it on return, to the pool if its flag says
    // so.
    std::swap(_block, converted._block);
    return S_OK;
}

unsigned QRTViz3DFace::CompressIndices()
{
    // Needs no check, as the type is chosen from the largest stored index.
    ConvertIndicesTo(NarrowestIndexType(GetLists().GetIndices().GetLargest()), 0);
    return GetIndexType();
}

void QRTViz3DFace::Unpack()
{
    if (!IsPacked())
        return;
    // A place is three times the number, so it may need a wider type: vertex 100 fits into 8 bits,
    // but its place 300 doesn't. Widening has to come before MakePlaces, which works within the
    // present width.
    const unsigned needed = GetTypeOfPlaces(GetMaxIndex());
    if (needed > GetIndexType())
        ConvertIndicesTo(needed, 0);
    // The lists are fetched anew because the conversion may have replaced the block. Packed is
    // cleared only after the values have changed, since it tells how to read them.
    GetLists().GetIndices().MakePlaces();
    *_block &= ~std::uint32_t{Packed};
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

const QRTVizMetaClass& QRTViz3DFace::MetaClass() const
{
    return QRTVizMetaFace;
}

const char* QRTViz3DFace::VizIsA() const
{
    return "QRTViz3DFace";
}

void QRTViz3DFace::Draw(QRTRender& render)
{
    render.DrawQRTViz3DFace(this);
}

HRESULT QRTViz3DFace::GetBorderEdges(unsigned&, QRTViz3DEdge**&)
{
    return E_NOTIMPL;
}
