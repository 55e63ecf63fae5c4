/*
 * Tests the binary format of QRTStreamer with a table of records. A record holds a writer, a
 * reader, the expected values and the bytes in hexadecimal, together with the version and
 * compression flags that both directions need. Numbers, Geometry and Looks make the table, Records
 * joins it once, and Written and ReadFrom run a single record through a new stream. The four tests
 * at the end loop over the table, so a new kind of record needs just an entry there.
 */
#include "foundation/QRT2DRep.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "geometry/QRT4x4Matrix.h"
#include "streams/QRTStreamer.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <functional>
#include <iterator>
#include <memory>
#include <string>
#include <vector>

// Every kind of record goes through the same loops: its exact bytes, read back in both byte orders, cut at every byte,
// and with every byte changed.

#ifdef __SANITIZE_ADDRESS__
extern "C" int __sanitizer_install_malloc_and_free_hooks(void (*onMalloc)(const volatile void*, std::size_t),
                                                         void (*onFree)(const volatile void*));
#endif

namespace {

// A global, because the hooks are plain functions that can carry no state. It stays 0 in builds
// without the address sanitizer.
std::size_t largestAllocation = 0;

/// From here on the largest allocation is noted, in builds that can tell.
void WatchAllocations()
{
#ifdef __SANITIZE_ADDRESS__
    // Static, so that the hooks are installed once, however often this is called. A result of 0
    // means that they could not be installed.
    static const int watching = __sanitizer_install_malloc_and_free_hooks(
        [](const volatile void*, std::size_t size) { largestAllocation = std::max(largestAllocation, size); },
        [](const volatile void*) {});
    ASSERT_TRUE(watching);
#endif
    largestAllocation = 0;
}

using Values = std::vector<double>;
using Bytes = std::vector<unsigned char>;

constexpr int CurrentVersion = 1101910;
constexpr int Bits = QRTStreamer::BooleansAsBits;

using Stream = QRTStreamer;
using Writer = std::function<void(Stream&)>;
using Reader = std::function<Values(Stream&)>;

// The bytes do not tell the version or the compression, so writing and reading must be given the
// same ones. A precision of 0 asks for exact values.
struct Record
{
    const char* what;
    int version;
    int compression;
    Writer write;
    Reader read;
    Values values;
    std::string bytes; ///< in hexadecimal, a blank between values: other machines reverse what stands between two
    double precision = 0;
};

// Writers and readers. Whatever is read into holds other values before.

template <class T, class... Given>
Writer Write(void (Stream::*write)(T), Given... values)
{
    // The fold over the comma writes the values from left to right. Arrays given here are kept as
    // pointers, so they must live until the writer runs.
    return [=](Stream& stream) { ((stream.*write)(values), ...); };
}

template <class T>
Writer WriteArray(void (Stream::*write)(const T*, int), std::vector<T> values)
{
    return [=](Stream& stream) { (stream.*write)(values.data(), static_cast<int>(values.size())); };
}

// With forceLong an integer gets four bytes even where one would do: in the current version 7 is
// written as FF 07000000.
Writer WriteInts(std::vector<int> values, int forceLong = 0)
{
    return [=](Stream& stream) {
        for (const int value : values)
            stream.WriteInt(value, forceLong);
    };
}

Writer WriteIndices(int vertexCount, std::vector<unsigned> indices)
{
    return [=](Stream& stream) {
        // The number of vertices must be set first, as it decides how wide an index is.
        // ReadIndices is given the same number.
        stream.SetNumberOfVertices(vertexCount);
        for (const unsigned index : indices)
            stream.packc(static_cast<int>(index));
    };
}

Writer WriteBits(unsigned value, unsigned char count)
{
    return [=](Stream& stream) { stream.WriteBits(value, count); };
}

Writer WriteAttributes(std::vector<QRTGraphicAttributeSet> attributes)
{
    return [=](Stream& stream) {
        for (const QRTGraphicAttributeSet& attribute : attributes)
            stream.WriteAttribute(attribute);
    };
}

/// Writes one after another, as `Both` reads.
Writer Both(Writer first, Writer second)
{
    return [=](Stream& stream) {
        first(stream);
        second(stream);
    };
}

Reader Both(Reader first, Reader second)
{
    return [=](Stream& stream) {
        Values values = first(stream);
        const Values more = second(stream);
        values.insert(values.end(), more.begin(), more.end());
        return values;
    };
}

template <class T>
Reader Read(void (Stream::*read)(T&), int count = 1)
{
    return [=](Stream& stream) {
        Values values;
        for (int i = 0; i < count; ++i) {
            T value = 77;
            (stream.*read)(value);
            values.push_back(value);
        }
        return values;
    };
}

template <class T>
Reader ReadArray(void (Stream::*read)(T*, int), int count)
{
    return [=](Stream& stream) {
        std::vector<T> values(count, T(77));
        (stream.*read)(values.data(), count);
        return Values(values.begin(), values.end());
    };
}

template <class T>
Reader ReadIndices(int vertexCount, int count, int factor)
{
    return [=](Stream& stream) {
        stream.SetNumberOfVertices(vertexCount);
        std::vector<T> indices(count, T(77));
        // Indices come back multiplied by factor: 254 with factor 3 gives 762. T may be narrower
        // than an index, so 499 read into an unsigned char leaves 243.
        stream.unpackc(indices.data(), count, factor);
        return Values(indices.begin(), indices.end());
    };
}

Reader ReadBits(unsigned char count)
{
    return [=](Stream& stream) {
        unsigned value = 77;
        stream.ReadBits(value, count);
        return Values{double(value)};
    };
}

Values ReadBoolean(Stream& stream)
{
    return {double(stream.ReadBoolean())};
}

Values ReadText(Stream& stream)
{
    char* text = nullptr;
    // The array belongs to the reader from here on. Damaged streams are read this way too, so
    // ReadString has to leave a terminated string in every case, or strlen would run past it.
    stream.ReadString(text);
    const std::unique_ptr<char[]> owner(text);
    return Values(text, text + std::strlen(text));
}

Reader ReadTextures(int count)
{
    return [=](Stream& stream) {
        char dimension;
        stream.ReadChar(dimension);
        std::vector<float> coordinates(count, 77.0f);
        stream.ReadTexturesArray(coordinates.data(), count, dimension);
        return Values(coordinates.begin(), coordinates.end());
    };
}

Reader ReadVectors(void (Stream::*decode)(float*), int count)
{
    return [=](Stream& stream) {
        std::vector<float> vectors(3 * count, 77.0f);
        for (int i = 0; i < count; ++i)
            (stream.*decode)(&vectors[3 * i]);
        return Values(vectors.begin(), vectors.end());
    };
}

Values ReadPackedVectors(Stream& stream)
{
    // Each vector takes five bytes: first come two 16-bit numbers for each vector, then one more
    // byte for each, so two vectors need 10. The alignment lets the first part be stored as 16-bit
    // numbers.
    alignas(unsigned short) unsigned char packed[10];
    stream.DecodePolarVectors(2, packed);
    return Values(packed, packed + 10);
}

Reader ReadAttributes(int count)
{
    return [=](Stream& stream) {
        Values words;
        for (int i = 0; i < count; ++i) {
            QRTGraphicAttributeSet attribute;
            stream.ReadAttribute(attribute);
            words.push_back(attribute.GetLookWord());
            words.push_back(attribute.GetColorWord());
        }
        return words;
    };
}

Bytes FromHexadecimal(const std::string& text, bool foreign)
{
    Bytes bytes;
    std::size_t valueBegin = 0;
    // The loop goes one past the end so that the last value is closed like the others. Closing a
    // value reverses its bytes for a foreign stream: 04030201 becomes 01020304, while single bytes
    // stay as they are.
    for (std::size_t i = 0; i <= text.size(); ++i) {
        if (i == text.size() || text[i] == ' ') {
            if (foreign)
                std::reverse(bytes.begin() + valueBegin, bytes.end());
            valueBegin = bytes.size();
        } else {
            bytes.push_back(static_cast<unsigned char>(std::stoi(text.substr(i++, 2), nullptr, 16)));
        }
    }
    return bytes;
}

Bytes Contents(const Stream& stream)
{
    const auto* const begin = reinterpret_cast<const unsigned char*>(stream.GetBuffer());
    return Bytes(begin, begin + stream.GetLength());
}

/// A matrix or a volume, whose values are the bytes that it writes once it is read back.
template <class T>
Record Object(const char* what, const T& object, const std::string& text)
{
    const Writer write = [=](Stream& stream) { object.Stream(stream, 0); };
    const Reader read = [](Stream& stream) {
        T copy;
        copy.UnStream(stream);
        Stream again;
        copy.Stream(again, 0);
        const Bytes bytes = Contents(again);
        return Values(bytes.begin(), bytes.end());
    };
    // The expected bytes are not reversed, for the reader writes the object again in the native
    // order, whatever order it came in. So an object can be compared without access to its
    // members.
    const Bytes bytes = FromHexadecimal(text, false);
    return {what, CurrentVersion, 0, write, read, Values(bytes.begin(), bytes.end()), text};
}

// Pairs of versions such as 1100599 and 1100600 stand on either side of a change of format. Before
// it an integer takes four bytes; after it values up to 254 take one, and others take FF and then
// four bytes, so 255 and -1 need five. The length of a text follows suit: 3 is 03000000 in version
// 1100500 and 03 in the current one. Unsigned integers change later, at 1101410.
std::vector<Record> Numbers()
{
    using S = Stream;
    // Bits fill words of 32 from the lowest up, and a word stands where its first bit was written:
    // 1, 0, 1 and the byte 7 give 05000000 07. After 30 bits the 5 is split: its lower two bits,
    // 01, go on top and make the word 0x6AAAAAAA, and the last 1 opens a new word. Packed integers
    // keep their width in two bits each: 254, 255, 65535 and the forced 5 have 1, 2, 3 and 0,
    // together 0x39.
    return {
        Record("bytes", CurrentVersion, 0, Both(Write(&S::WriteChar, -1), Write(&S::WriteUChar, 200)),
               Both(Read(&S::ReadChar), Read(&S::ReadUChar)), {-1, 200}, "FF C8"),
        Record("16 bits", CurrentVersion, 0, Both(Write(&S::WriteShort, -2), Write(&S::WriteUShort, 0xFF01)),
               Both(Read(&S::ReadShort), Read(&S::ReadUShort)), {-2, 0xFF01}, "FEFF 01FF"),
        Record("32 bits", CurrentVersion, 0, Both(Write(&S::WriteLong, 0x1020304), Write(&S::WriteULong, 0xFF000001)),
               Both(Read(&S::ReadLong), Read(&S::ReadULong)), {0x1020304, 0xFF000001}, "04030201 010000FF"),
        Record("32 bits by their old names", CurrentVersion, 0,
               Both(Write(&S::OldWriteInt, -2), Write(&S::OldWriteUInt, 3)),
               Both(Read(&S::OldReadInt), Read(&S::OldReadUInt)), {-2, 3}, "FEFFFFFF 03000000"),
        Record("floats", CurrentVersion, 0, Both(Write(&S::WriteFloat, 1), Write(&S::WriteDouble, -2)),
               Both(Read(&S::ReadFloat), Read(&S::ReadDouble)), {1, -2}, "0000803F 00000000000000C0"),
        Record("arrays of bytes", CurrentVersion, 0, WriteArray<unsigned char>(&S::WriteUChar, {1, 200}),
               ReadArray<unsigned char>(&S::ReadUChar, 2), {1, 200}, "01 C8"),
        Record("arrays of 16 bits", CurrentVersion, 0, WriteArray<short>(&S::WriteShort, {1, -2}),
               ReadArray<short>(&S::ReadShort, 2), {1, -2}, "0100 FEFF"),
        Record("arrays of 32 bits", CurrentVersion, 0, WriteArray<int>(&S::WriteInt, {3, -4}),
               ReadArray<int>(&S::ReadInt, 2), {3, -4}, "03000000 FCFFFFFF"),
        Record("arrays of floats", CurrentVersion, 0, WriteArray<float>(&S::WriteFloat, {0.5, 2}),
               ReadArray<float>(&S::ReadFloat, 2), {0.5, 2}, "0000003F 00000040"),
        Record("arrays of doubles", CurrentVersion, 0, WriteArray<double>(&S::WriteDouble, {1, 2}),
               ReadArray<double>(&S::ReadDouble, 2), {1, 2}, "000000000000F03F 0000000000000040"),

        Record("compact integers", 1100600, 0, WriteInts({254, 255, -1}), Read<int>(&S::ReadInt, 3), {254, 255, -1},
               "FE FF FF000000 FF FFFFFFFF"),
        Record("reserved integers", CurrentVersion, 0, WriteInts({7}, 1), Read<int>(&S::ReadInt), {7}, "FF 07000000"),
        Record("integers before them", 1100599, 0, WriteInts({254, 7}, 1), Read<int>(&S::ReadInt, 2), {254, 7},
               "FE000000 07000000"),
        Record("compact unsigned integers", 1101410, 0, Write(&S::WriteUInt, 12, 300), Read<unsigned>(&S::ReadUInt, 2),
               {12, 300}, "0C FF 2C010000"),
        Record("unsigned integers before them", 1101409, 0, Write(&S::WriteUInt, 12, 300),
               Read<unsigned>(&S::ReadUInt, 2), {12, 300}, "0C000000 2C010000"),
        Record("packed integers", CurrentVersion, S::PackedIntegers | Bits,
               Both(WriteInts({254, 255, 65535}), WriteInts({5}, 1)), Read<int>(&S::ReadInt, 4), {254, 255, 65535, 5},
               "39000000 FE FF00 FFFF0000 05000000"),

        Record("text", CurrentVersion, 0, Write(&S::WriteString, "abc"), ReadText, {'a', 'b', 'c'}, "03 61 62 63"),
        Record("text of old versions", 1100500, 0, Write(&S::WriteString, "abc"), ReadText, {'a', 'b', 'c'},
               "03000000 61 62 63"),
        Record("no text", CurrentVersion, 0, Write(&S::WriteString, nullptr), ReadText, {}, "00"),

        Record("bits and a byte", CurrentVersion, Bits, Both(Write(&S::WriteBoolean, 1, 0, 1), Write(&S::WriteChar, 7)),
               Both(Both(ReadBoolean, ReadBits(2)), Read(&S::ReadChar)), {1, 2, 7}, "05000000 07"),
        Record("bits across two words", CurrentVersion, Bits, Both(WriteBits(0x2AAAAAAA, 30), WriteBits(5, 3)),
               Both(ReadBits(30), ReadBits(3)), {0x2AAAAAAA, 5}, "AAAAAA6A 01000000"),
        Record("bits as bytes", CurrentVersion, 0, WriteBits(5, 3), ReadArray<char>(&S::ReadChar, 3), {1, 0, 1},
               "01 00 01"),
    };
}

// The number of vertices sets the width of an index: 255 vertices need one byte, 300 two and 70000
// three, the high byte first, so 299 is 01 2B. These are single bytes, hence the blanks, and
// foreign streams do not turn them round. With 2^24 vertices indices take the form of compact
// integers. As bits, 500 vertices need 9 for each index: 499, 0, 1 and 3 give the word 0x180401F3,
// and the last index reaches into a second word.
std::vector<Record> Geometry()
{
    using S = Stream;
    // Two vertices at the origin and three that share coordinates. The coded form starts with 00
    // and stores just the six floats 1 to 6 for these 15 coordinates; the plain form starts with
    // 01 and stores them all.
    const std::vector<float> vertices = {0, 0, 0, 0, 0, 0, 1, 2, 3, 1, 2, 4, 1, 5, 6};
    // Old versions store x and y as 16-bit numbers scaled by 32767, and a bit for the sign of z,
    // whose size follows from the unit length. For 0.6 and 0.8 the lost fractions leave about
    // 0.006 instead of 0 for z, hence the precision of 1e-2 in that record.
    const std::vector<float> normals = {1, 0, 0, 0, 0, -1, 0.6f, 0.8f, 0, -0.8f, 0.6f, 0};
    // The length of tooLong is 5, and it comes back as 0, 0.6, -0.8. The records that use these
    // arrays capture them by value in a lambda and call Write inside it, because Write alone would
    // keep pointers to locals that are gone when the writer runs.
    const float tooLong[] = {0, 3, -4}, up[] = {0, 0, 1}, down[] = {0, 0, -1}, upAndDown[] = {0, 0, 1, 0, 0, -1};
    const Writer writePolarVectors = [=](S& stream) { stream.EncodePolarVectors(2, upAndDown); };
    // Texture coordinates are stored in as few dimensions as the whole array needs: 0.5, 0, 0 and
    // 1, 0, 0 need one, so the byte 01 and two floats do.
    return {
        Record("indices of one byte", 1100600, 0, WriteIndices(255, {0, 1, 254}), ReadIndices<unsigned>(255, 3, 3),
               {0, 3, 762}, "00 01 FE"),
        Record("the same in old versions", 1100500, 0, WriteIndices(255, {0, 1, 254}), ReadIndices<unsigned>(255, 3, 3),
               {0, 3, 762}, "00 00 00 01 00 FE"),
        Record("indices of two bytes", CurrentVersion, 0, WriteIndices(300, {299, 5}),
               ReadIndices<unsigned short>(300, 2, 1), {299, 5}, "01 2B 00 05"),
        Record("indices of three bytes", CurrentVersion, 0, WriteIndices(70000, {65536}),
               ReadIndices<unsigned>(70000, 1, 1), {65536}, "01 00 00"),
        Record("indices of 2^24 vertices", CurrentVersion, 0, WriteIndices(1 << 24, {3, 0xFFFFFF}),
               ReadIndices<unsigned>(1 << 24, 2, 1), {3, 0xFFFFFF}, "03 FF FFFFFF00"),
        Record("indices as bits", CurrentVersion, S::IndicesAsBits | Bits, WriteIndices(500, {499, 0, 1, 3}),
               ReadIndices<unsigned char>(500, 4, 1), {499 & 0xFF, 0, 1, 3}, "F3010418 00000000"),

        Record("coded vertices", CurrentVersion, 0, WriteArray(&S::WriteVerticesArray, vertices),
               ReadArray(&S::ReadVerticesArray, 15), Values(vertices.begin(), vertices.end()),
               "00 85 03 06 0000803F 00000040 00004040 00008040 0000A040 0000C040"),
        Record("plain vertices", CurrentVersion, 0, WriteArray<float>(&S::WriteVerticesArray, {1, 2, 3}),
               ReadArray(&S::ReadVerticesArray, 3), {1, 2, 3}, "01 0000803F 00000040 00004040"),
        Record("normals", 1101221, 0, WriteArray(&S::WriteNormalsArray, normals), ReadArray(&S::ReadNormalsArray, 12),
               Values(normals.begin(), normals.end()), "04 CC4C 0000 CC4C 0000 B6 12", 1e-4),
        Record("normals of old versions", 1101220, 0, WriteArray(&S::WriteNormalsArray, normals),
               ReadArray(&S::ReadNormalsArray, 12), Values(normals.begin(), normals.end()),
               "FF7F 0000 0000 0000 CC4C 6566 9B99 CC4C 02", 1e-2),
        Record("texture coordinates on a line", CurrentVersion, 0,
               WriteArray<float>(&S::WriteTexturesArray, {0.5, 0, 0, 1, 0, 0}), ReadTextures(6), {0.5, 0, 0, 1, 0, 0},
               "01 0000003F 0000803F"),
        Record("texture coordinates in a plane", CurrentVersion, 0,
               WriteArray<float>(&S::WriteTexturesArray, {0.5, 0.25, 0, 1, 0, 0}), ReadTextures(6),
               {0.5, 0.25, 0, 1, 0, 0}, "02 0000003F 0000803E 0000803F 00000000"),
        Record("texture coordinates in space", CurrentVersion, 0, WriteArray<float>(&S::WriteTexturesArray, {0, 0, 2}),
               ReadTextures(3), {0, 0, 2}, "03 00000000 00000000 00000040"),

        Record(
            "unit vectors", CurrentVersion, Bits, [=](S& s) { Write(&S::EncodeNormal, tooLong, down)(s); },
            ReadVectors(&S::DecodeNormal, 2), {0, 0.6, -0.8, 0, 0, -1}, "B5000000 0000 CC4C", 1e-4),
        Record(
            "polar vectors", CurrentVersion, Bits, [=](S& s) { Write(&S::EncodePolarVector, up, down)(s); },
            ReadVectors(&S::DecodePolarVector, 2), {0, 0, 1, 0, 0, -1}, "0000 0000 08000000 FFFF 0000"),
        Record("packed polar vectors", CurrentVersion, Bits, writePolarVectors, ReadPackedVectors,
               {0, 0, 0, 0, 255, 255, 0, 0, 0, 1}, "0000 0000 FFFF 0000 08000000"),

        Object("a matrix", QRT4x4Matrix(),
               "0000803F 00000000 00000000 00000000 00000000 0000803F 00000000 00000000 "
               "00000000 00000000 0000803F 00000000 00000000 00000000 00000000 0000803F"),
        Object("a bounding sphere", QRT3DBoundingSphere(QRTMathPointf(1, 2, 3), 4, 5),
               "01 00 00008040 0000A040 0000803F 00000040 00004040"),
    };
}

void WriteRep(Stream& stream)
{
    QRT2DRep rep;
    // 0x404 is 1028, above 254, so it is stored in the long form, FF 04040000. The four color
    // parts become the color word 0x11223344, with the first one on top.
    rep.SetInheritanceMode(0x404);
    rep.SetColorRGBA(0x11, 0x22, 0x33, 0x44);
    rep.Stream(stream, 0);
}

Values ReadRep(Stream& stream)
{
    QRT2DRep rep;
    rep.UnStream(stream);
    const QRTGraphicAttributeSet& look = rep.GetGraphicAttributeSet();
    return {double(rep.GetInheritanceMode()), double(look.GetLookWord()), double(look.GetColorWord())};
}

std::vector<Record> Looks()
{
    // The look word tells whether a color word follows: 0xFF040400 has one, 0xFD040400 has none,
    // and 255 is read back for it.
    const QRTGraphicAttributeSet plain(0xFD040400, 255), hidden(0xFD040408, 255), colored(0xFF040400, 0x11223344);
    // With a table an attribute is written in full once and then by its number. The first needs no
    // number, the next gets 01, which is new and so is followed by its words, and the third is
    // just 00 for plain. The index after them still takes three bytes. Among bits the numbers 1, 0
    // and 1 take two bits each, which makes 0x11.
    return {
        Record("a rep", CurrentVersion, 0, WriteRep, ReadRep, {0x404, 0xFF040400, 0x11223344},
               "FF 04040000 000404FF 44332211 00 00 000000BF 0000003F 000000BF 0000003F 00000000"),
        Record("attributes", CurrentVersion, 0, WriteAttributes({colored}), ReadAttributes(1), {0xFF040400, 0x11223344},
               "000404FF 44332211"),
        Record("a table of attributes among indices", CurrentVersion, Stream::AttributeTable,
               Both(WriteIndices(70000, {1}),
                    Both(WriteAttributes({plain, colored, plain}), Write<int>(&Stream::packc, 2))),
               Both(ReadIndices<unsigned>(70000, 1, 1), Both(ReadAttributes(3), Read<int>(&Stream::unpackc))),
               {1, 0xFD040400, 255, 0xFF040400, 0x11223344, 0xFD040400, 255, 2},
               "00 00 01 000404FD 01 000404FF 44332211 00 00 00 02"),
        Record("a table of attributes among bits", CurrentVersion,
               Stream::AttributeTable | Stream::IndicesAsBits | Bits, WriteAttributes({plain, hidden, plain, hidden}),
               ReadAttributes(4), {0xFD040400, 255, 0xFD040408, 255, 0xFD040400, 255, 0xFD040408, 255},
               "000404FD 11000000 080404FD"),
    };
}

const std::vector<Record>& Records()
{
    // Made on the first call and then shared by the tests. Writers and readers run many times,
    // each time on a new stream, so they may not keep anything between two runs.
    static const std::vector<Record> records = [] {
        std::vector<Record> all = Numbers();
        std::ranges::copy(Geometry(), std::back_inserter(all));
        std::ranges::copy(Looks(), std::back_inserter(all));
        return all;
    }();
    return records;
}

Bytes Written(const Record& record)
{
    QRTStreamer stream;
    stream.SetCurrentVersion(record.version);
    stream.SetCompressionFlags(record.compression);
    record.write(stream);
    return Contents(stream);
}

struct ReadResult
{
    Values values;
    bool corrupted;
};

ReadResult ReadFrom(const Record& record, const Bytes& bytes, bool foreign = false)
{
    // An exact copy, so that the sanitizer sees a read past its end.
    const std::unique_ptr<char[]> copy(new char[bytes.size()]);
    std::copy(bytes.begin(), bytes.end(), copy.get());
    QRTStreamer stream(copy.get(), static_cast<int>(bytes.size()));
    stream.SetCurrentVersion(record.version);
    stream.SetCompressionFlags(record.compression);
    stream.SetConversion(foreign);
    // The reading comes first: only after it can IsCorrupted tell whether anything went wrong.
    Values values = record.read(stream);
    return {std::move(values), stream.IsCorrupted() != 0};
}

TEST(StreamRecords, HaveTheirExactBytes)
{
    for (const Record& record : Records())
        EXPECT_EQ(Written(record), FromHexadecimal(record.bytes, false)) << record.what;
}

TEST(StreamRecords, AreReadBackInBothByteOrders)
{
    for (const Record& record : Records())
        for (const bool foreign : {false, true}) {
            const ReadResult read = ReadFrom(record, FromHexadecimal(record.bytes, foreign), foreign);
            EXPECT_THAT(read.values, testing::Pointwise(testing::DoubleNear(record.precision), record.values))
                << record.what << (foreign ? ", foreign bytes" : "");
            EXPECT_FALSE(read.corrupted) << record.what;
        }
}

TEST(StreamRecords, AreCorruptedWhereverTheyAreCut)
{
    for (const Record& record : Records()) {
        const Bytes whole = Written(record);
        // From nothing at all to one byte short. A reader must therefore take every byte of its
        // record, or a cut at the end would go unnoticed.
        for (std::size_t length = 0; length < whole.size(); ++length)
            EXPECT_TRUE(ReadFrom(record, Bytes(whole.begin(), whole.begin() + length)).corrupted)
                << record.what << ", " << length << " bytes";
    }
}

TEST(StreamRecords, AnyChangedByteIsReadWithoutHarm)
{
    for (const Record& record : Records())
        ReadFrom(record, Written(record)); // tables that are made on first use
    WatchAllocations();
    for (const Record& record : Records()) {
        const Bytes whole = Written(record);
        for (std::size_t i = 0; i < whole.size(); ++i)
            for (int change = 1; change < 256; ++change) {
                Bytes damaged = whole;
                damaged[i] ^= change;
                // A damaged count may not produce more values than there are bytes, beyond those
                // that the record has anyway.
                EXPECT_LE(ReadFrom(record, damaged).values.size(), whole.size() + record.values.size()) << record.what;
                ReadFrom(record, damaged, true);
            }
    }
    EXPECT_LE(largestAllocation, 50000u) << "a damaged count took more memory than a new stream";
}

} // namespace
