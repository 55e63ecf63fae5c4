// The record of a face, in which absent parts take no byte:
//
//   flags              a byte: triangles 1, strips 2, fans 4, normal 8, always 64; 128: the next field is there. 0: empty
//   vertex count       for the width of the indices, where the stream's own number of vertices does not suffice
//   triangle count · strip count · fan count
//   index count        of all of them, five bytes
//   normal             three floats
//   strip lengths · fan lengths
//   vertex numbers     of the triangles, the strips and the fans

#include "primitives3d/compact/FaceLists.h"
#include "primitives3d/compact/OwnVertexCount.h"
#include "primitives3d/compact/QRTViz3DLODFace.h"
#include "streams/QRTStreamer.h"
#include "system/QRTEnvironment.h"

#include <algorithm>
#include <numeric>
#include <vector>

using namespace QRTInternal;

namespace {

constexpr unsigned char PartFlags = 0x0F, AlwaysSet = 0x40, VertexCountFollows = 0x80;

/// Readers of surface data once cut longer strips down to the bits of the number of vertices.
bool HoldsLength(const QRTStreamer& streamer, unsigned length)
{
    static const bool isPatched = QRTGetEnvNumber("QRTVisUVRIndicesPatch", 1) != 0;
    if (streamer.GetCurrentVersion() >= QRTStreamVersion::LongStrips)
        return true;
    if (!streamer.GetUVR())
        return streamer.HoldsIndex(length);
    const unsigned vertexCount = static_cast<unsigned>(std::max(streamer.GetNumberOfVertices(), 1));
    return !isPatched || std::bit_width(length) <= std::bit_width(vertexCount);
}

void WriteLengths(QRTStreamer& streamer, const unsigned* lengths, unsigned count)
{
    if (streamer.GetCurrentVersion() < QRTStreamVersion::LongStrips)
        streamer.packc(lengths, static_cast<int>(count));
    else
        for (unsigned i = 0; i < count; ++i)
            streamer.WriteInt(static_cast<int>(lengths[i]));
}

/// False: there are not so many.
bool ReadLengths(QRTStreamer& streamer, std::vector<unsigned>& lengths, std::uint64_t count)
{
    const bool asIndices = streamer.GetCurrentVersion() < QRTStreamVersion::LongStrips;
    if (count > 0x7FFFFFFF ||
        !(asIndices ? streamer.HasIndices(static_cast<int>(count)) : streamer.HasBytes(static_cast<int>(count))))
        return false;
    lengths.resize(count);
    if (asIndices)
        streamer.unpackc(lengths.data(), static_cast<int>(count), 1);
    else
        for (unsigned& length : lengths) {
            int value;
            streamer.ReadInt(value);
            length = static_cast<unsigned>(value);
        }
    return true;
}

} // namespace

void QRTViz3DFace::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(FaceTag);
    if (!_block) {
        streamer.WriteUChar(0);
        return;
    }
    const Lists lists = GetLists();
    const Size size = lists.GetSize();
    const auto own = OwnVertexCount::For(streamer, GetMaxIndex());
    const auto longest = [](const unsigned* lengths, unsigned count) {
        return count > 0 ? *std::max_element(lengths, lengths + count) : 0;
    };
    const bool asTriangles = !HoldsLength(
        streamer, std::max(longest(lists.stripLengths, lists.stripCount), longest(lists.fanLengths, lists.fanCount)));
    const unsigned char ownFlag = own.IsNeeded() ? VertexCountFollows : 0;
    if (asTriangles)
        streamer.WriteUChar(ownFlag | Triangles | (lists.normal ? Normal : NoFlags));
    else
        streamer.WriteUChar(static_cast<unsigned char>(ownFlag | AlwaysSet | (*_block & PartFlags)));
    own.Write();
    if (asTriangles) {
        StreamAsTriangles(streamer);
        return;
    }

    for (const unsigned count : {lists.triangleCount, lists.stripCount, lists.fanCount})
        if (count > 0)
            streamer.WriteUInt(count);
    streamer.WriteInt(static_cast<int>(size.GetIndexCount()), 1);
    if (lists.normal)
        streamer.WriteFloat(lists.normal, 3);
    WriteLengths(streamer, lists.stripLengths, lists.stripCount);
    WriteLengths(streamer, lists.fanLengths, lists.fanCount);
    lists.GetIndices().Stream(streamer, !IsPacked());
}

/// Every second triangle of a strip is turned round, so that all of them show the same side.
void QRTViz3DFace::StreamAsTriangles(QRTStreamer& streamer) const
{
    const Lists lists = GetLists();
    std::vector<unsigned> indices(GetNVert());
    lists.GetIndices().CopyTo(indices.data(), Index32);
    std::vector<unsigned> triangles(indices.begin(), indices.begin() + 3 * std::ptrdiff_t{lists.triangleCount});
    const unsigned* next = indices.data() + triangles.size();
    for (unsigned i = 0; i < lists.stripCount; next += lists.stripLengths[i++])
        for (unsigned k = 0; k + 2 < lists.stripLengths[i]; ++k)
            triangles.insert(triangles.end(), {next[k], next[k + 1 + k % 2], next[k + 2 - k % 2]});
    for (unsigned i = 0; i < lists.fanCount; next += lists.fanLengths[i++])
        for (unsigned k = 1; k + 1 < lists.fanLengths[i]; ++k)
            triangles.insert(triangles.end(), {next[0], next[k], next[k + 1]});

    streamer.WriteUInt(static_cast<unsigned>(triangles.size() / 3));
    streamer.WriteInt(static_cast<int>(triangles.size()), 1);
    if (lists.normal)
        streamer.WriteFloat(lists.normal, 3);
    PackedIndices(triangles.data(), Index32, triangles.size()).Stream(streamer, !IsPacked());
}

/// Damage leaves the face empty.
void QRTViz3DFace::UnStream(QRTStreamer& streamer)
{
    Release();
    unsigned char flags;
    streamer.ReadUChar(flags);
    if (flags == 0)
        return;
    const auto own = OwnVertexCount::Read(streamer, flags & VertexCountFollows);

    Size size;
    size.withNormal = flags & Normal;
    if (flags & Triangles)
        streamer.ReadUInt(size.triangleCount);
    if (flags & Strips)
        streamer.ReadUInt(size.stripCount);
    if (flags & Fans)
        streamer.ReadUInt(size.fanCount);
    int indexCount;
    streamer.ReadInt(indexCount);
    float normal[3] = {};
    if (size.withNormal)
        streamer.ReadFloat(normal, 3);

    std::vector<unsigned> lengths;
    const bool hasLengths = ReadLengths(streamer, lengths, std::uint64_t{size.stripCount} + size.fanCount);
    const auto firstFan = lengths.begin() + (hasLengths ? size.stripCount : 0);
    const std::uint64_t stripIndexCount = std::accumulate(lengths.begin(), firstFan, std::uint64_t{0});
    const std::uint64_t fanIndexCount = std::accumulate(firstFan, lengths.end(), std::uint64_t{0});
    const std::uint64_t expected = std::uint64_t{3} * size.triangleCount + stripIndexCount + fanIndexCount;
    if (!hasLengths || indexCount < 0 || expected != static_cast<unsigned>(indexCount) ||
        !streamer.HasIndices(indexCount)) {
        streamer.SetCorrupted();
        return;
    }
    size.stripIndexCount = static_cast<unsigned>(stripIndexCount);
    size.fanIndexCount = static_cast<unsigned>(fanIndexCount);

    const bool isLight = streamer.LightSceneGraph();
    size.indexType = isLight ? ComputePackedUnStreamIndexType(streamer) : unsigned{Index32};
    const Lists lists = BuildBuffer(size, isLight ? Packed : NoFlags);
    if (lists.normal)
        std::copy_n(normal, 3, lists.normal);
    std::copy(lengths.begin(), firstFan, lists.stripLengths);
    std::copy(firstFan, lengths.end(), lists.fanLengths);
    lists.GetIndices().UnStream(streamer, !isLight);
}

// --- Faces of a level of detail --------------------------------------------------------------------------------------

QRTVizPrimitive* QRTViz3DLODFace::Duplicate() const
{
    return new QRTViz3DLODFace(*this);
}

/// First how many vertices the face needs, which is then the number of vertices for the rest of its record. 0: they are
/// too many to be told here, and the face tells them.
void QRTViz3DLODFace::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(LODFaceTag);
    const unsigned needed = GetMaxIndex() + 1;
    const int count = streamer.HoldsIndex(needed) ? static_cast<int>(needed) : 0;
    streamer.packc(count);
    const int outer = streamer.GetNumberOfVertices();
    streamer.SetNumberOfVertices(count);
    QRTViz3DFace::Stream(streamer, 0);
    streamer.SetNumberOfVertices(outer);
}

void QRTViz3DLODFace::UnStream(QRTStreamer& streamer)
{
    int count;
    streamer.unpackc(count);
    const int outer = streamer.GetNumberOfVertices();
    streamer.SetNumberOfVertices(count);
    QRTViz3DFace::UnStream(streamer);
    streamer.SetNumberOfVertices(outer);
}
