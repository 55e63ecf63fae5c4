/*
 * Writes and reads arrays of vertex indices in the narrowest form that the number of vertices
 * allows. IndexBytes picks the form from that number, the version and the options, so writer and
 * reader must agree on all three. Whole-byte forms are packed in a scratch buffer and moved as one
 * block; the others go index by index through the bit or integer methods. The unpackc methods take
 * the number from SetNumberOfVertices, which therefore has to be called before them. Reading first
 * compares the count with what is left of the stream.
 */
#include "streams/QRTStreamer.h"

#include <algorithm>
#include <bit>
#include <cstring>

// Indices, by the number of vertices: one byte below 256, two below 65536, three below 2^24, the highest first, else a
// compact integer. Or a field of as many bits as the number itself has.

namespace {

constexpr int ByBitsOrInteger = 0;

/// None for a single vertex.
constexpr unsigned char FieldWidth(unsigned count)
{
    // The width is that of the count, not of the highest index: 256 vertices give 9 bits, although
    // 255 would fit in 8. Streams depend on it.
    return count < 2 ? 0 : static_cast<unsigned char>(std::bit_width(count));
}

// An index is moved as a whole word; the next one takes the place of what is too much.
constexpr int WordSize = sizeof(std::uint32_t), Margin = WordSize - 1; // behind the last one

constexpr std::uint32_t HighestFirst(std::uint32_t word)
{
    return std::endian::native == std::endian::little ? __builtin_bswap32(word) : word;
}

template <int size>
void Pack(const unsigned* indices, int count, unsigned char* bytes)
{
    for (int i = 0; i < count; ++i, bytes += size) {
        // With two bytes an index, 0x1234 becomes 0x12340000 and lies in memory as 12 34 00 00.
        // The next index starts two bytes on and overwrites the zeros, so the order must be
        // ascending.
        const std::uint32_t word = HighestFirst(indices[i] << 8 * (WordSize - size));
        std::memcpy(bytes, &word, WordSize);
    }
}

template <int size, class Index>
void Unpack(const unsigned char* bytes, Index* indices, int count, unsigned factor)
{
    for (int i = 0; i < count; ++i, bytes += size) {
        std::uint32_t word;
        std::memcpy(&word, bytes, WordSize);
        // The shift drops the bytes that belong to the next index. The product wraps and is then
        // cut to the width of Index.
        indices[i] = static_cast<Index>((HighestFirst(word) >> 8 * (WordSize - size)) * factor);
    }
}

} // namespace

void QRTStreamer::SetNumberOfVertices(int count)
{
    _vertexCount = std::max(count, 0);
}

int QRTStreamer::IndexBytes(int vertexCount) const
{
    if (Uses(IndicesAsBits))
        return ByBitsOrInteger;
    // Streams before CompactIntegers have no one-byte form and use two bytes even for a few
    // vertices.
    if (vertexCount < 1 << 8 && _version >= QRTStreamVersion::CompactIntegers)
        return 1;
    return vertexCount < 1 << 16 ? 2 : vertexCount < 1 << 24 ? 3 : ByBitsOrInteger;
}

bool QRTStreamer::HoldsIndex(unsigned index) const
{
    const int size = IndexBytes(_vertexCount);
    const unsigned bits = Uses(IndicesAsBits) ? FieldWidth(_vertexCount) : size == ByBitsOrInteger ? 32u : 8u * size;
    // Tells whether the index fits its field, not whether such a vertex exists: with 10 vertices
    // in one-byte form, 255 still passes.
    return static_cast<unsigned>(std::bit_width(index)) <= bits;
}

void QRTStreamer::WriteIndex(int index, int vertexCount)
{
    const unsigned value = static_cast<unsigned>(index);
    WriteIndices(&value, 1, vertexCount);
}

void QRTStreamer::WriteIndices(const unsigned* indices, int count, int vertexCount)
{
    const int size = IndexBytes(vertexCount);
    if (size == ByBitsOrInteger) {
        for (int i = 0; i < count; ++i)
            if (Uses(IndicesAsBits))
                WriteBits(indices[i], FieldWidth(vertexCount));
            else
                WriteInt(static_cast<int>(indices[i]));
        return;
    }
    const std::int64_t bytes = std::int64_t{size} * std::max(count, 0);
    // Pack writes four bytes for each index, so the last one can reach up to three bytes past the
    // packed data. WriteData leaves that margin out.
    unsigned char* const packed = Scratch(_bytes, bytes + Margin);
    const auto pack = size == 1 ? Pack<1> : size == 2 ? Pack<2> : Pack<3>;
    pack(indices, count, packed);
    WriteData(packed, bytes);
}

int QRTStreamer::ReadIndex(int vertexCount)
{
    unsigned value;
    ReadIndices(&value, 1, 1, vertexCount);
    return static_cast<int>(value);
}

void QRTStreamer::unpackc(unsigned char* indices, int count, int factor)
{
    ReadIndices(indices, count, factor, _vertexCount);
}

void QRTStreamer::unpackc(unsigned short* indices, int count, int factor)
{
    ReadIndices(indices, count, factor, _vertexCount);
}

void QRTStreamer::unpackc(unsigned* indices, int count, int factor)
{
    ReadIndices(indices, count, factor, _vertexCount);
}

int QRTStreamer::ReadPackedInt(unsigned max)
{
    unsigned value;
    ReadBits(value, FieldWidth(max));
    return static_cast<int>(value);
}

/// All of them must be there before the first one is read. Fields without a bit are always there, so a damaged count is
/// told by the length of the whole stream.
bool QRTStreamer::HasIndices(int count, int vertexCount)
{
    // Has to come before _bitsLeft is used below, which could otherwise still count bits of the
    // writer.
    BeginReading();
    // A compact integer takes at least one byte, so this is a lower bound and a sound count is not
    // refused.
    const int leastBits = Uses(IndicesAsBits) ? FieldWidth(vertexCount) : 8 * std::max(IndexBytes(vertexCount), 1);
    const std::int64_t bytesLeft = GetBytesLeft();
    // Bits already fetched with the current word count as well: 4 bytes ahead and 10 bits in hand
    // hold 42 bits, enough for eight fields of 5.
    const std::int64_t bitsLeft = 8 * bytesLeft + (Uses(IndicesAsBits) ? _bitsLeft : 0);
    const std::int64_t mostIndices = leastBits > 0 ? bitsLeft / leastBits : std::int64_t{8} * _length;
    if (count >= 0 && count <= mostIndices)
        return true;
    _corrupted = true;
    return false;
}

template <class Index>
void QRTStreamer::ReadIndices(Index* indices, int count, int factor, int vertexCount)
{
    const unsigned scale = static_cast<unsigned>(factor);
    if (!HasIndices(count, vertexCount)) {
        // The caller gets zeros instead of uninitialised indices; a negative count fills nothing.
        std::fill_n(indices, std::max(count, 0), Index{0});
        return;
    }
    const int size = IndexBytes(vertexCount);
    if (size == ByBitsOrInteger) {
        for (int i = 0; i < count; ++i) {
            int index;
            if (Uses(IndicesAsBits))
                index = ReadPackedInt(vertexCount);
            else
                ReadInt(index);
            indices[i] = static_cast<Index>(static_cast<unsigned>(index) * scale);
        }
        return;
    }
    const std::int64_t bytes = std::int64_t{size} * count;
    // Unpack loads a whole word for the last index too, so the margin must be there although
    // ReadData does not fill it.
    unsigned char* const packed = Scratch(_bytes, bytes + Margin);
    ReadData(packed, bytes);
    const auto unpack = size == 1 ? Unpack<1, Index> : size == 2 ? Unpack<2, Index> : Unpack<3, Index>;
    unpack(packed, indices, count, scale);
}
