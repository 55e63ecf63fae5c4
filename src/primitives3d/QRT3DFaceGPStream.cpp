/*
 * Writes and reads the record of a face, with the stream's version choosing between two layouts.
 * Before PackedGeometry, StreamOldForm and UnStreamOldForm pass the geometry through a PlainFace:
 * the writer fills it from the surface, and the reader fills it from the stream, checks it and
 * then builds _face and _buffer. From PackedGeometry on, the compact objects stream themselves,
 * and only where LightDataStreaming() returns true. No field carries a name or a length of its
 * own, so each writer and its reader must take the same fields in the same order under the same
 * version tests.
 */
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/SurfaceLists.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "primitives3d/compact/TextureTriples.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

#include <cmath>
#include <memory>
#include <unordered_map>

// The record of a face: its bounds, then in light streams nothing more, else the compact face and its vertex buffer.
// Before the compact forms it held plain arrays.

namespace {

// Stream versions

constexpr float ShortNormalUnit = 32767;

using Buffer = QRTViz3DFaceVertexBuffer;

/// The arrays of the older form. Indices are places among the floats of the vertices.
struct PlainFace
{
    // Vertices, normals and textures take three floats per vertex, uv two. Normals may instead
    // hold just three floats in all, which stand for the whole face. An empty vector means that
    // the face has no such data.
    std::vector<float> vertices, normals, textures, uv;
    std::vector<int> triangles, strips, stripLengths, fans, fanLengths;

    /// Only the vertices that the surface names, in the order in which it does.
    explicit PlainFace(QRT3DFaceGP& face);
    PlainFace() = default;
    bool HasSoundIndices() const;
};

// Walks the triangles, then the strips, then the fans, and renumbers their vertices on the way.
// Without a vertex buffer all arrays stay empty, and the record then holds counts of zero.
PlainFace::PlainFace(QRT3DFaceGP& face)
{
    const QRTInternal::SurfaceLists lists(face);
    const QRTVizVertexBuffer* const buffer = face.GetVertexBuffer();
    if (!buffer)
        return;
    const float* const faceTextures = buffer->HasTextures() ? buffer->GetTextures() : nullptr;
    const float* const faceUV = buffer->HasUV() ? buffer->GetUV() : nullptr;
    const bool hasOneNormal = lists.normalFloats == 3;
    // Normals are taken per vertex only where there are as many as vertices, because one index
    // serves both arrays. Otherwise they are left out.
    const bool hasNormals = !hasOneNormal && buffer->GetNumberOfNormals() == buffer->GetNumberOfVertices();
    const float* const faceNormals = hasNormals ? buffer->GetNormals() : nullptr;
    if (hasOneNormal)
        normals.assign(lists.normals, lists.normals + 3);

    // Maps an index of the surface to its place in the new arrays. Triangles, strips and fans
    // share it, so a vertex that several of them use is written once.
    std::unordered_map<int, int> places;
    const auto place = [&](int index) {
        // The new place is the size of vertices before the copy. If 12 comes first it gets place
        // 0, a following 3 gets place 3, and a second 12 finds 0 again and copies nothing.
        const auto [known, isNew] = places.emplace(index, static_cast<int>(vertices.size()));
        if (isNew) {
            const auto copy = [](std::vector<float>& to, const float* from, int first, int count) {
                if (from)
                    to.insert(to.end(), from + first, from + first + count);
            };
            copy(vertices, lists.vertices, index, 3);
            copy(normals, faceNormals, index, 3);
            copy(textures, faceTextures, index, 3);
            // The index counts floats of the vertices, three to a vertex, but uv has two. Index 12
            // is vertex 4, whose pair starts at 8.
            copy(uv, faceUV, index / 3 * 2, 2);
        }
        return known->second;
    };
    const auto copyIndices = [&](std::vector<int>& to, const int* from, int count) {
        for (int i = 0; i < count; ++i)
            to.push_back(place(from[i]));
    };
    const auto copyRuns = [&](std::vector<int>& to, std::vector<int>& lengths, const int* from, const int* fromLengths,
                              int runs) {
        // The indices of all runs lie one after another, so the sum of the lengths tells how many
        // to copy: runs of 4 and 5 take 9.
        lengths.assign(fromLengths, fromLengths + runs);
        int count = 0;
        for (const int length : lengths)
            count += length;
        copyIndices(to, from, count);
    };
    copyIndices(triangles, lists.triangles, 3 * lists.triangleCount);
    copyRuns(strips, stripLengths, lists.strips, lists.stripLengths, lists.stripCount);
    copyRuns(fans, fanLengths, lists.fans, lists.fanLengths, lists.fanCount);
    // An emptied array makes StreamOldForm write the face as one without textures.
    if (!textures.empty() && QRTInternal::LacksCoordinates(textures.data()))
        textures.clear();
}

// An index must be the first float of a vertex that exists. With 12 floats, 0, 3, 6 and 9 pass,
// while 10 fails as no multiple of 3 and 12 lies past the end.
bool PlainFace::HasSoundIndices() const
{
    const auto isSound = [this](const std::vector<int>& indices) {
        return std::all_of(indices.begin(), indices.end(), [this](int index) {
            return 0 <= index && index % 3 == 0 && index < static_cast<int>(vertices.size());
        });
    };
    return vertices.empty() || (isSound(triangles) && isSound(strips) && isSound(fans));
}

/// An array that a vertex buffer takes over; null for none.
float* AsArray(const std::vector<float>& values)
{
    if (values.empty())
        return nullptr;
    // A fresh array is needed because the vectors of a PlainFace end with the function that reads
    // the stream, while the buffer lives on.
    auto* const copy = new float[values.size()];
    std::copy(values.begin(), values.end(), copy);
    return copy;
}

// --- Lists of the older form -------------------------------------------------------------------------------------------

void WriteFloats(QRTStreamer& streamer, const std::vector<float>& values)
{
    streamer.WriteFloat(values.data(), static_cast<int>(values.size()));
}

void ReadFloats(QRTStreamer& streamer, std::vector<float>& values, int count)
{
    // Asked before the resize, so that a wrong count in the stream can't demand a huge allocation.
    // The product is formed in 64 bits, since 600,000,000 floats already take more bytes than an
    // int can count. On failure the vector stays empty.
    if (!streamer.HasBytes(std::int64_t{count} * static_cast<int>(sizeof(float))))
        return;
    values.resize(count);
    streamer.ReadFloat(values.data(), count);
}

void WriteNormals(QRTStreamer& streamer, const std::vector<float>& normals)
{
    if (streamer.GetCurrentVersion() < QRTStreamVersion::ShortNormals) {
        WriteFloats(streamer, normals);
        return;
    }
    // The clamp keeps the product within a short: 1.001 would otherwise give about 32800, above
    // the limit of 32767. A component of 0.5 becomes 16384 and is read back as about 0.50002, so
    // this form loses a little precision.
    for (const float component : normals)
        streamer.WriteShort(static_cast<short>(std::lround(std::clamp(component, -1.f, 1.f) * ShortNormalUnit)));
}

void ReadNormals(QRTStreamer& streamer, std::vector<float>& normals, int count)
{
    if (streamer.GetCurrentVersion() < QRTStreamVersion::ShortNormals) {
        ReadFloats(streamer, normals, count);
        return;
    }
    if (!streamer.HasBytes(std::int64_t{count} * static_cast<int>(sizeof(short))))
        return;
    normals.resize(count);
    for (float& component : normals) {
        short value = 0;
        streamer.ReadShort(value);
        component = static_cast<float>(value) / ShortNormalUnit;
    }
}

// ReadNumber must test the same version, as the two encodings can't be told apart from the bytes
// alone.
void WriteNumber(QRTStreamer& streamer, int value)
{
    if (streamer.GetCurrentVersion() >= QRTStreamVersion::CompactIndices)
        streamer.WriteUInt(value);
    else
        streamer.OldWriteInt(value);
}

int ReadNumber(QRTStreamer& streamer)
{
    int value = 0;
    if (streamer.GetCurrentVersion() >= QRTStreamVersion::CompactIndices) {
        unsigned number = 0;
        streamer.ReadUInt(number);
        // A number above the range of int turns negative here. ReadRuns relies on that to reject
        // such a length, and HasSoundIndices to reject such an index.
        value = static_cast<int>(number);
    } else {
        streamer.OldReadInt(value);
    }
    return value;
}

/// Newer streams hold numbers of vertices, older ones places of floats.
int GetFactor(const QRTStreamer& streamer)
{
    // With factor 3, place 12 is written as 4 and read back as 12. This version test is separate
    // from the one in WriteNumber: one settles what a number means, the other how it is encoded.
    return streamer.GetCurrentVersion() >= QRTStreamVersion::CompactIntegers ? 3 : 1;
}

void WriteIndices(QRTStreamer& streamer, const std::vector<int>& indices)
{
    // The division leaves no remainder, because PlainFace gives out only places that are multiples
    // of 3.
    for (const int index : indices)
        WriteNumber(streamer, index / GetFactor(streamer));
}

void ReadIndices(QRTStreamer& streamer, std::vector<int>& indices, std::int64_t count)
{
    if (!streamer.HasBytes(count)) // each takes a byte at least
        return;
    indices.resize(count);
    // The product is formed in 64 bits because three times a large int would overflow, which is
    // undefined for signed numbers.
    for (int& index : indices)
        index = static_cast<int>(std::int64_t{ReadNumber(streamer)} * GetFactor(streamer));
}

void WriteRuns(QRTStreamer& streamer, const std::vector<int>& lengths, const std::vector<int>& indices)
{
    // All lengths come before the first index, since ReadRuns needs their sum to know how many
    // indices follow.
    for (const int length : lengths)
        WriteNumber(streamer, length);
    WriteIndices(streamer, indices);
}

void ReadRuns(QRTStreamer& streamer, std::vector<int>& lengths, std::vector<int>& indices, int runs)
{
    if (!streamer.HasBytes(runs))
        return;
    lengths.resize(runs);
    std::int64_t count = 0;
    for (int& length : lengths) {
        length = ReadNumber(streamer);
        // A negative length could cancel others in the sum and hide a wrong count, so it marks the
        // stream as corrupted and the indices are not read.
        if (length < 0)
            streamer.SetCorrupted();
        count += length;
    }
    if (!streamer.IsCorrupted())
        ReadIndices(streamer, indices, count);
}

} // namespace

// --- The record --------------------------------------------------------------------------------------------------------

void QRT3DFaceGP::Stream(QRTStreamer& streamer, int withTag)
{
    // A face without geometry leaves only the tag NoRecord, or nothing at all where no tag is
    // wanted. In that case the bounds aren't written either.
    if (!_face) {
        if (withTag)
            streamer.WriteUChar(QRTRecordTag::NoRecord);
        return;
    }
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::Face3D);
    // The base gets 0 for its tag, because the record has just one and it is already written.
    QRT3DBoundingGP::Stream(streamer, 0);
    if (streamer.GetCurrentVersion() < QRTStreamVersion::PackedGeometry) {
        StreamOldForm(streamer);
        return;
    }
    if (streamer.LightDataStreaming()) {
        _face->Stream(streamer, 0);
        // This byte tells UnStream whether a buffer follows.
        streamer.WriteUChar(_buffer != nullptr);
        if (_buffer)
            _buffer->Stream(streamer);
    }
    if (streamer.GetCurrentVersion() >= QRTStreamVersion::PackedOrientation)
        streamer.WriteChar(_orientation);
}

void QRT3DFaceGP::UnStream(QRTStreamer& streamer)
{
    // The object may already hold geometry, so that is dropped before the pointers are set anew.
    DropAll();
    _isRead = true;
    QRT3DBoundingGP::UnStream(streamer);
    if (streamer.GetCurrentVersion() < QRTStreamVersion::PackedGeometry) {
        UnStreamOldForm(streamer);
        return;
    }
    if (streamer.LightDataStreaming()) {
        _face = new QRTViz3DFace;
        _face->UnStream(streamer);
        unsigned char hasBuffer = 0;
        streamer.ReadUChar(hasBuffer);
        if (hasBuffer) {
            _buffer = new Buffer;
            _buffer->UnStream(streamer);
            // A face with a normal of its own counts as having normals although its buffer need
            // not hold them.
            _allocMode = _face->GetNormal() ? Buffer::CopyVertices | Buffer::CopyNormals : Buffer::CopyVertices;
            // The face can be checked only now, after both parts are read, because its indices
            // refer to the buffer.
            if (!_face->FitsInto(*_buffer))
                Empty();
        }
    }
    // Streams before PackedOrientation don't hold the orientation, so it gets a defined value
    // first. The older form has returned by now with the one that it read itself.
    _orientation = 0;
    if (streamer.GetCurrentVersion() >= QRTStreamVersion::PackedOrientation)
        streamer.ReadChar(_orientation);
}

void QRT3DFaceGP::StreamOldForm(QRTStreamer& streamer)
{
    const PlainFace plain(*this);
    const int version = streamer.GetCurrentVersion();
    // The first two numbers count floats, the third counts triangles, and the last two count runs.
    // A single triangle with normals per vertex gives 9, 9, 1, 0, 0.
    streamer.WriteInt(static_cast<int>(plain.vertices.size()));
    streamer.WriteInt(static_cast<int>(plain.normals.size()));
    streamer.WriteInt(static_cast<int>(plain.triangles.size() / 3));
    streamer.WriteInt(static_cast<int>(plain.stripLengths.size()));
    streamer.WriteInt(static_cast<int>(plain.fanLengths.size()));
    if (version >= QRTStreamVersion::PlainModelIds)
        streamer.WriteChar(_orientation);
    const bool hasTextures = !plain.textures.empty();
    // The reader stores this mode in _allocMode before it asks HasVertices() and HasNormals(),
    // which decide what it takes from the stream next.
    streamer.WriteChar(
        static_cast<char>(Buffer::CopyVertices | Buffer::CopyNormals | (hasTextures ? Buffer::CopyTextures : 0)));
    WriteFloats(streamer, plain.vertices);
    streamer.WriteUChar(hasTextures);
    WriteFloats(streamer, plain.textures);
    // The reader takes this byte and ignores its value, but it must be there or all later fields
    // would shift.
    if (version >= QRTStreamVersion::TextureMark)
        streamer.WriteUChar(0);
    WriteNormals(streamer, plain.normals);
    WriteIndices(streamer, plain.triangles);
    WriteRuns(streamer, plain.stripLengths, plain.strips);
    WriteRuns(streamer, plain.fanLengths, plain.fans);
    streamer.WriteUChar(!plain.uv.empty());
    WriteFloats(streamer, plain.uv);
}

void QRT3DFaceGP::UnStreamOldForm(QRTStreamer& streamer)
{
    const int version = streamer.GetCurrentVersion();
    int vertexFloats = 0, normalFloats = 0, triangleCount = 0, stripCount = 0, fanCount = 0;
    for (int* count : {&vertexFloats, &normalFloats, &triangleCount, &stripCount, &fanCount})
        streamer.ReadInt(*count);
    if (version >= QRTStreamVersion::PlainModelIds)
        streamer.ReadChar(_orientation);
    streamer.ReadChar(_allocMode);

    PlainFace plain;
    if (HasVertices()) {
        ReadFloats(streamer, plain.vertices, vertexFloats);
        unsigned char hasTextures = 0, mark = 0;
        streamer.ReadUChar(hasTextures);
        if (hasTextures) {
            ReadFloats(streamer, plain.textures, vertexFloats);
        } else {
            _allocMode |= Buffer::CopyTextures;
            _allocMode ^= Buffer::KeepTextures;
        }
        if (version >= QRTStreamVersion::TextureMark)
            streamer.ReadUChar(mark);
    }
    if (HasNormals())
        ReadNormals(streamer, plain.normals, normalFloats);
    ReadIndices(streamer, plain.triangles, std::int64_t{3} * triangleCount);
    ReadRuns(streamer, plain.stripLengths, plain.strips, stripCount);
    ReadRuns(streamer, plain.fanLengths, plain.fans, fanCount);
    unsigned char hasUV = 0;
    streamer.ReadUChar(hasUV);
    // The size of uv isn't stored but follows from the vertices: 12 floats are 4 vertices and so 8
    // floats of uv.
    if (hasUV)
        ReadFloats(streamer, plain.uv, vertexFloats / 3 * 2);
    // Nothing has been built up to here, so a corrupted stream leaves no half-made face or buffer
    // behind.
    if (streamer.IsCorrupted())
        return;
    if (!plain.HasSoundIndices()) {
        streamer.SetCorrupted();
        return;
    }

    // Three floats are one normal for the whole face. It goes to the face below and not to the
    // buffer, whose normals belong to single vertices.
    const bool hasOneNormal = plain.normals.size() == 3;
    if (!plain.vertices.empty() || (!plain.normals.empty() && !hasOneNormal)) {
        constexpr int TextureDimension = 3;
        _buffer =
            new Buffer(plain.vertices.size() / 3, hasOneNormal ? 0 : plain.normals.size() / 3, AsArray(plain.vertices),
                       hasOneNormal ? nullptr : AsArray(plain.normals), AsArray(plain.textures), TextureDimension,
                       AsArray(plain.uv), nullptr, Buffer::KeepVertices | Buffer::KeepNormals | Buffer::KeepTextures);
    }
    // An int may be read through a pointer to unsigned, and a value that isn't negative stays the
    // same. ReadRuns has already refused negative lengths.
    const auto numbers = [](const std::vector<int>& values) {
        return reinterpret_cast<const unsigned*>(values.data());
    };
    _face = new QRTViz3DFace(numbers(plain.triangles), plain.triangles.size() / 3, numbers(plain.strips),
                             plain.stripLengths.size(), numbers(plain.stripLengths), numbers(plain.fans),
                             plain.fanLengths.size(), numbers(plain.fanLengths),
                             hasOneNormal ? plain.normals.data() : nullptr);
}
