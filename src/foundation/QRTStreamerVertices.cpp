#include "foundation/QRTStreamer.h"

#include <algorithm>

// Vertices. Each one stores what differs from the one before it, from the first component that differs on:
//
//   raw flag      1: plain floats follow, because codes would take more than they save
//   codes         two bits a vertex, four in a byte: 0 x y z · 3 y z · 2 z · 1 nothing
//   count         of the floats that follow
//   floats

namespace {

constexpr int dimensions = 3;
constexpr int codesInByte = 4;

constexpr std::int64_t CodeBytes(int vertexCount)
{
    return (std::int64_t{vertexCount} + codesInByte - 1) / codesInByte;
}
constexpr unsigned CodeOfStored(unsigned floats)
{
    return (floats + 1) % codesInByte;
}
constexpr unsigned StoredOfCode(unsigned code)
{
    return (code + codesInByte - 1) % codesInByte;
}
unsigned StoredBy(const unsigned char* codes, int vertex)
{
    return StoredOfCode(codes[vertex / codesInByte] >> 2 * (vertex % codesInByte) & (codesInByte - 1));
}

/// Returns the end of the floats that are to be stored.
float* EncodeVertices(const float* vertices, int vertexCount, unsigned char* codes, float* stored)
{
    const float origin[dimensions] = {};
    const float* last = origin;
    for (int i = 0; i < vertexCount; ++i, last = vertices, vertices += dimensions) {
        const bool x = vertices[0] - last[0] != 0;
        const bool y = x | (vertices[1] - last[1] != 0);
        const bool z = y | (vertices[2] - last[2] != 0);
        // Every component is put down, and the next one overwrites it unless it is to stay.
        *stored = vertices[0];
        stored += x;
        *stored = vertices[1];
        stored += y;
        *stored = vertices[2];
        stored += z;

        const unsigned place = 2 * (i % codesInByte);
        const unsigned code = CodeOfStored(x + y + z) << place;
        codes[i / codesInByte] = static_cast<unsigned char>(place ? codes[i / codesInByte] | code : code);
    }
    return stored;
}

} // namespace

void QRTStreamer::WriteVerticesArray(const float* vertices, int count)
{
    count = std::max(count, 0);
    const int vertexCount = count / dimensions;
    const std::int64_t codeSize = CodeBytes(vertexCount);
    unsigned char* const codes = Scratch(_bytes, codeSize);
    float* const stored = Scratch(_floats, std::int64_t{count} + 1);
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
    } else if (!ReadCodedVertices(vertices, count / dimensions)) {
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
    std::int64_t asked = 0;
    for (int i = 0; i < vertexCount; ++i)
        asked += StoredBy(codes, i);
    if (asked != storedCount || !HasBytes(asked * std::int64_t{sizeof(float)}))
        return false;
    const float* stored = Scratch(_floats, asked);
    ReadFloat(_floats.data(), static_cast<int>(asked));

    const float origin[dimensions] = {};
    const float* last = origin;
    for (int i = 0; i < vertexCount; ++i, last = vertices, vertices += dimensions) {
        const unsigned fresh = StoredBy(codes, i);
        vertices[0] = fresh > 2 ? *stored++ : last[0];
        vertices[1] = fresh > 1 ? *stored++ : last[1];
        vertices[2] = fresh > 0 ? *stored++ : last[2];
    }
    return true;
}

// Texture coordinates: one byte, how many of the three components are used at all, and these of each one.

void QRTStreamer::WriteTexturesArray(const float* coordinates, int count)
{
    count = std::max(count, 0);
    int dimension = 1;
    for (int i = 0; i + 2 < count && dimension < dimensions; i += dimensions)
        dimension = coordinates[i + 2] != 0 ? 3 : coordinates[i + 1] != 0 ? 2 : dimension;
    WriteChar(static_cast<char>(dimension));
    if (dimension == dimensions) {
        WriteFloat(coordinates, count);
        return;
    }
    const int elementCount = count / dimensions;
    float* const used = Scratch(_floats, std::int64_t{dimension} * elementCount);
    for (int i = 0; i < elementCount; ++i)
        std::copy_n(coordinates + dimensions * i, dimension, used + dimension * i);
    WriteFloat(used, dimension * elementCount);
}

void QRTStreamer::ReadTexturesArray(float* coordinates, int count, int dimension)
{
    if (dimension == dimensions) {
        ReadFloat(coordinates, count);
        return;
    }
    const int elementCount = count / dimensions;
    const std::int64_t usedCount = std::int64_t{dimension} * elementCount;
    std::fill_n(coordinates, std::max(count, 0), 0.0f);
    if (dimension < 1 || dimension > dimensions || !HasBytes(usedCount * std::int64_t{sizeof(float)})) {
        _corrupted = true;
        return;
    }
    float* const used = Scratch(_floats, usedCount);
    ReadFloat(used, static_cast<int>(usedCount));
    for (int i = 0; i < elementCount; ++i)
        std::copy_n(used + dimension * i, dimension, coordinates + dimensions * i);
}
