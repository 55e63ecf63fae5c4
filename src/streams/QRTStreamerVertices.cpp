#include "streams/QRTStreamer.h"

#include <algorithm>
#include <array>
#include <cstring>

#ifdef __SSE2__
#include <emmintrin.h>
#endif

// Vertices. Each one stores what differs from the one before it, from the first component that differs on:
//
//   raw flag      1: plain floats follow, because codes would take more than they save
//   codes         two bits a vertex, four in a byte: 0 x y z · 3 y z · 2 z · 1 nothing
//   count         of the floats that follow
//   floats

namespace {

constexpr int Dimensions = 3;
constexpr int CodesInByte = 4;
constexpr int FloatsAtOnce = 4; // a vertex and one more, which does no harm

constexpr std::int64_t CodeBytes(int vertexCount)
{
    return (std::int64_t{vertexCount} + CodesInByte - 1) / CodesInByte;
}
constexpr unsigned CodeOfStored(unsigned floats)
{
    return (floats + 1) % CodesInByte;
}
constexpr unsigned StoredOfCode(unsigned code)
{
    return (code + CodesInByte - 1) % CodesInByte;
}
unsigned StoredBy(const unsigned char* codes, int vertex)
{
    return StoredOfCode(codes[vertex / CodesInByte] >> 2 * (vertex % CodesInByte) & (CodesInByte - 1));
}

/// Puts down the floats that a vertex has of its own, and answers its code. Reads and writes four floats at a time.
unsigned EncodeVertex(const float* vertex, const float* last, float*& stored)
{
#ifdef __SSE2__
    const __m128 difference = _mm_sub_ps(_mm_loadu_ps(vertex), _mm_loadu_ps(last));
    const int differs = _mm_movemask_ps(_mm_cmpneq_ps(difference, _mm_setzero_ps())); // a bit for each component
    constexpr unsigned char OwnOf[] = {0, 3, 2, 3, 1, 3, 2, 3};
    const unsigned own = OwnOf[differs & 7];
#else
    const bool x = vertex[0] - last[0] != 0;
    const bool y = x | (vertex[1] - last[1] != 0);
    const bool z = y | (vertex[2] - last[2] != 0);
    const unsigned own = x + y + z;
#endif
    std::memcpy(stored, vertex + Dimensions - own, FloatsAtOnce * sizeof(float));
    stored += own;
    return CodeOfStored(own);
}

/// Returns the end of the floats that are to be stored.
float* EncodeRun(const float* vertices, int vertexCount, const float* last, unsigned char* codes, float* stored)
{
    for (int i = 0; i < vertexCount; i += CodesInByte) {
        unsigned code = 0;
        const int count = std::min(CodesInByte, vertexCount - i);
        for (int k = 0; k < count; ++k, last = vertices, vertices += Dimensions)
            code |= EncodeVertex(vertices, last, stored) << 2 * k;
        *codes++ = static_cast<unsigned char>(code);
    }
    return stored;
}

/// The last few vertices are read from a copy, because there is nothing behind them.
float* EncodeVertices(const float* vertices, int vertexCount, unsigned char* codes, float* stored)
{
    constexpr int MostCopied = CodesInByte + 1;
    const float origin[FloatsAtOnce] = {};
    const int inPlace = std::max(vertexCount - 2, 0) / CodesInByte * CodesInByte;
    stored = EncodeRun(vertices, inPlace, origin, codes, stored);

    float copies[Dimensions * (1 + MostCopied) + FloatsAtOnce] = {}; // the vertex before them first
    const int before = inPlace > 0 ? Dimensions : 0;
    std::copy(vertices + Dimensions * inPlace - before, vertices + Dimensions * vertexCount,
              copies + Dimensions - before);
    return EncodeRun(copies + Dimensions, vertexCount - inPlace, copies, codes + inPlace / CodesInByte, stored);
}

/// Of all vertices.
std::int64_t CountStored(const unsigned char* codes, int vertexCount)
{
    constexpr std::array<std::uint8_t, 256> OfByte = [] {
        std::array<std::uint8_t, 256> sums{};
        for (unsigned byte = 0; byte < sums.size(); ++byte)
            for (int i = 0; i < CodesInByte; ++i)
                sums[byte] += StoredOfCode(byte >> 2 * i & (CodesInByte - 1));
        return sums;
    }();
    const int whole = vertexCount / CodesInByte;
    std::int64_t sum = 0;
    for (int i = 0; i < whole; ++i)
        sum += OfByte[codes[i]];
    for (int i = whole * CodesInByte; i < vertexCount; ++i)
        sum += StoredBy(codes, i);
    return sum;
}

/// A vertex keeps the first floats of the one before it; those of its own are its last ones. Moves four floats at a time,
/// also some that stand beside the stored ones.
void DecodeVertices(const unsigned char* codes, int vertexCount, const float* stored, float* vertices)
{
    using Four = float __attribute__((vector_size(FloatsAtOnce * sizeof(float))));
    using Mask = decltype(Four() > Four());
    constexpr Mask Own[] = {{0, 0, 0, 0}, {0, 0, -1, 0}, {0, -1, -1, 0}, {-1, -1, -1, 0}};
    Four vertex = {};
    for (int i = 0; i < vertexCount; ++i, vertices += Dimensions) {
        const unsigned own = StoredBy(codes, i);
        Four fresh;
        std::memcpy(&fresh, stored + own - Dimensions, sizeof fresh);
        vertex = Own[own] ? fresh : vertex;
        stored += own;
        if (i + 1 < vertexCount) // the next one takes the place of the fourth
            std::memcpy(vertices, &vertex, sizeof vertex);
        else
            std::memcpy(vertices, &vertex, Dimensions * sizeof(float));
    }
}

} // namespace

void QRTStreamer::WriteVerticesArray(const float* vertices, int count)
{
    count = std::max(count, 0);
    const int vertexCount = count / Dimensions;
    const std::int64_t codeSize = CodeBytes(vertexCount);
    unsigned char* const codes = Scratch(_bytes, codeSize);
    float* const stored = Scratch(_floats, std::int64_t{count} + FloatsAtOnce);
    const int storedCount = static_cast<int>(EncodeVertices(vertices, vertexCount, codes, stored) - stored);

    const bool raw = codeSize > std::int64_t{sizeof(float)} * (count - storedCount);
    WriteBoolean(raw);
    if (raw) {
        WriteFloat(vertices, count);
        return;
    }
    WriteData(codes, codeSize);
    WriteUInt(storedCount);
    WriteFloat(stored, storedCount);
}

void QRTStreamer::ReadVerticesArray(float* vertices, int count)
{
    if (ReadBoolean()) {
        ReadFloat(vertices, count);
    } else if (!ReadCodedVertices(vertices, count / Dimensions)) {
        _corrupted = true;
        std::fill_n(vertices, std::max(count, 0), 0.0f);
    }
}

bool QRTStreamer::ReadCodedVertices(float* vertices, int vertexCount)
{
    const std::int64_t codeSize = CodeBytes(vertexCount);
    if (!HasBytes(codeSize))
        return false;
    unsigned char* const codes = Scratch(_bytes, codeSize);
    ReadData(codes, codeSize);
    unsigned storedCount;
    ReadUInt(storedCount);
    const std::int64_t asked = CountStored(codes, vertexCount);
    if (asked != storedCount || !HasBytes(asked * std::int64_t{sizeof(float)}))
        return false;
    float* const stored = Scratch(_floats, Dimensions + asked + 1) + Dimensions;
    ReadFloat(stored, static_cast<int>(asked));
    DecodeVertices(codes, vertexCount, stored, vertices);
    return true;
}

// Texture coordinates: one byte, how many of the three components are used at all, and these of each one.

namespace {

template <int dimension>
void TakeUsed(const float* coordinates, int count, float* used)
{
    for (int i = 0; i < count; ++i, coordinates += Dimensions, used += dimension)
        for (int k = 0; k < dimension; ++k)
            used[k] = coordinates[k];
}

template <int dimension>
void PutUsed(const float* used, int count, float* coordinates)
{
    for (int i = 0; i < count; ++i, coordinates += Dimensions, used += dimension)
        for (int k = 0; k < Dimensions; ++k)
            coordinates[k] = k < dimension ? used[k] : 0;
}

} // namespace

void QRTStreamer::WriteTexturesArray(const float* coordinates, int count)
{
    count = std::max(count, 0);
    int dimension = 1;
    for (int i = 0; i + 2 < count && dimension < Dimensions; i += Dimensions)
        dimension = coordinates[i + 2] != 0 ? 3 : coordinates[i + 1] != 0 ? 2 : dimension;
    WriteChar(static_cast<char>(dimension));
    if (dimension == Dimensions) {
        WriteFloat(coordinates, count);
        return;
    }
    const int elementCount = count / Dimensions;
    float* const used = Scratch(_floats, std::int64_t{dimension} * elementCount);
    (dimension == 1 ? TakeUsed<1> : TakeUsed<2>)(coordinates, elementCount, used);
    WriteFloat(used, dimension * elementCount);
}

void QRTStreamer::ReadTexturesArray(float* coordinates, int count, int dimension)
{
    if (dimension == Dimensions) {
        ReadFloat(coordinates, count);
        return;
    }
    const int elementCount = count / Dimensions;
    const std::int64_t usedCount = std::int64_t{dimension} * elementCount;
    if (dimension < 1 || dimension > Dimensions || !HasBytes(usedCount * std::int64_t{sizeof(float)})) {
        std::fill_n(coordinates, std::max(count, 0), 0.0f);
        _corrupted = true;
        return;
    }
    float* const used = Scratch(_floats, usedCount);
    ReadFloat(used, static_cast<int>(usedCount));
    (dimension == 1 ? PutUsed<1> : PutUsed<2>)(used, elementCount, coordinates);
    std::fill(coordinates + Dimensions * elementCount, coordinates + std::max(count, 0), 0.0f);
}
