#include "foundation/QRT3DBoundingSphere.h"
#include "foundation/QRT4x4Matrix.h"
#include "foundation/QRTStreamer.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <functional>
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

std::size_t largestAllocation = 0;

/// From here on the largest allocation is noted, in builds that can tell.
void WatchAllocations()
{
#ifdef __SANITIZE_ADDRESS__
    static const int watching = __sanitizer_install_malloc_and_free_hooks(
        [](const volatile void*, std::size_t size) { largestAllocation = std::max(largestAllocation, size); },
        [](const volatile void*) {});
    ASSERT_TRUE(watching);
#endif
    largestAllocation = 0;
}

using Values = std::vector<double>;
using Bytes = std::vector<unsigned char>;

constexpr int currentVersion = 1101910;
constexpr int bits = QRTStreamer::BooleansAsBits;

struct Record
{
    const char* what;
    int version;
    int compression;
    std::function<void(QRTStreamer&)> write;
    std::function<Values(QRTStreamer&)> read;
    Values values;
    std::string bytes; ///< in hexadecimal, a blank between values: what lies between two is reversed by other machines
    double precision = 0;
};

/// Reads `count` values with one of the stream's operations.
template <class T>
Values Several(QRTStreamer& stream, int count, void (QRTStreamer::*read)(T&))
{
    Values values;
    for (int i = 0; i < count; ++i) {
        T value;
        (stream.*read)(value);
        values.push_back(value);
    }
    return values;
}

template <class T>
Values Array(QRTStreamer& stream, int count, void (QRTStreamer::*read)(T*, int))
{
    std::vector<T> values(count, T(77));
    (stream.*read)(values.data(), count);
    return Values(values.begin(), values.end());
}

template <class T>
Values Indices(QRTStreamer& stream, int vertexCount, int count, int factor)
{
    stream.SetNumberOfVertices(vertexCount);
    std::vector<T> indices(count, T(77));
    stream.unpackc(indices.data(), count, factor);
    return Values(indices.begin(), indices.end());
}

Values Text(QRTStreamer& stream)
{
    char* text = nullptr;
    stream.ReadString(text);
    const std::unique_ptr<char[]> owner(text);
    return Values(text, text + std::strlen(text));
}

Bytes FromHexadecimal(const std::string& text, bool foreign)
{
    Bytes bytes;
    std::size_t valueBegin = 0;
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

/// A matrix or a volume, read back when it writes the same bytes again.
template <class T>
Record Object(const char* what, const T& object, const std::string& bytes)
{
    const Bytes expected = FromHexadecimal(bytes, false);
    return {what,
            currentVersion,
            0,
            [=](QRTStreamer& stream) { object.Stream(stream, 0); },
            [](QRTStreamer& stream) {
                T copy;
                copy.UnStream(stream);
                QRTStreamer again;
                copy.Stream(again, 0);
                const auto* const begin = reinterpret_cast<const unsigned char*>(again.GetBuffer());
                return Values(begin, begin + again.GetLength());
            },
            Values(expected.begin(), expected.end()),
            bytes};
}

Values Attributes(QRTStreamer& stream, int count)
{
    Values words;
    for (int i = 0; i < count; ++i) {
        QRTGraphicAttributeSet attribute;
        stream.ReadAttribute(attribute);
        words.push_back(attribute.GetLookWord());
        words.push_back(attribute.GetColorWord());
    }
    return words;
}

const std::vector<Record>& Records()
{
    using S = QRTStreamer;
    static const float vertices[] = {0, 0, 0, 0, 0, 0, 1, 2, 3, 1, 2, 4, 1, 5, 6};
    static const float normals[] = {1, 0, 0, 0, 0, -1, 0.6f, 0.8f, 0, -0.8f, 0.6f, 0};
    static const std::vector<Record> records = {
        {"numbers as they stand",
         currentVersion,
         0,
         [](S& s) {
             s.WriteChar(7);
             s.WriteShort(0x102);
             s.WriteLong(0x1020304);
             s.WriteFloat(1);
             s.WriteDouble(-2);
         },
         [](S& s) {
             char a;
             short b;
             int c;
             float d;
             double e;
             s.ReadChar(a);
             s.ReadShort(b);
             s.ReadLong(c);
             s.ReadFloat(d);
             s.ReadDouble(e);
             return Values{double(a), double(b), double(c), d, e};
         },
         {7, 0x102, 0x1020304, 1, -2},
         "07 0201 04030201 0000803F 00000000000000C0"},
        {"unsigned numbers",
         currentVersion,
         0,
         [](S& s) {
             s.WriteUChar(200);
             s.WriteUShort(0xFF01);
             s.WriteULong(0xFF000001);
         },
         [](S& s) {
             unsigned char a;
             unsigned short b;
             unsigned c;
             s.ReadUChar(a);
             s.ReadUShort(b);
             s.ReadULong(c);
             return Values{double(a), double(b), double(c)};
         },
         {200, 0xFF01, 0xFF000001},
         "C8 01FF 010000FF"},
        {"arrays",
         currentVersion,
         0,
         [](S& s) {
             const short shorts[] = {1, -2};
             const int ints[] = {3, -4};
             const float floats[] = {0.5, 2};
             const double doubles[] = {1, 2};
             s.WriteShort(shorts, 2);
             s.WriteInt(ints, 2);
             s.WriteFloat(floats, 2);
             s.WriteDouble(doubles, 2);
         },
         [](S& s) {
             Values all = Array<short>(s, 2, &S::ReadShort);
             for (const Values& more : {Array<int>(s, 2, &S::ReadInt), Array<float>(s, 2, &S::ReadFloat),
                                        Array<double>(s, 2, &S::ReadDouble)})
                 all.insert(all.end(), more.begin(), more.end());
             return all;
         },
         {1, -2, 3, -4, 0.5, 2, 1, 2},
         "0100 FEFF 03000000 FCFFFFFF 0000003F 00000040 000000000000F03F 0000000000000040"},

        {"compact integers",
         currentVersion,
         0,
         [](S& s) {
             s.WriteInt(254);
             s.WriteInt(255);
             s.WriteInt(7, 1);
             s.WriteInt(-1);
         },
         [](S& s) { return Several<int>(s, 4, &S::ReadInt); },
         {254, 255, 7, -1},
         "FE FF FF000000 FF 07000000 FF FFFFFFFF"},
        {"the first compact integers",
         1100600,
         0,
         [](S& s) {
             s.WriteInt(254);
             s.WriteInt(255);
         },
         [](S& s) { return Several<int>(s, 2, &S::ReadInt); },
         {254, 255},
         "FE FF FF000000"},
        {"integers before them",
         1100599,
         0,
         [](S& s) {
             s.WriteInt(254);
             s.WriteInt(7, 1);
         },
         [](S& s) { return Several<int>(s, 2, &S::ReadInt); },
         {254, 7},
         "FE000000 07000000"},
        {"compact unsigned integers",
         1101410,
         0,
         [](S& s) {
             s.WriteUInt(12);
             s.WriteUInt(300);
         },
         [](S& s) { return Several<unsigned>(s, 2, &S::ReadUInt); },
         {12, 300},
         "0C FF 2C010000"},
        {"unsigned integers before them",
         1101409,
         0,
         [](S& s) {
             s.WriteUInt(12);
             s.WriteUInt(300);
         },
         [](S& s) { return Several<unsigned>(s, 2, &S::ReadUInt); },
         {12, 300},
         "0C000000 2C010000"},
        {"packed integers",
         currentVersion,
         S::PackedIntegers | bits,
         [](S& s) {
             s.WriteInt(254);
             s.WriteUInt(255);
             s.WriteInt(65535);
             s.WriteInt(5, 1);
         },
         [](S& s) { return Several<int>(s, 4, &S::ReadInt); },
         {254, 255, 65535, 5},
         "39000000 FE FF00 FFFF0000 05000000"},

        {"text", currentVersion, 0, [](S& s) { s.WriteString("abc"); }, Text, {'a', 'b', 'c'}, "03 61 62 63"},
        {"text of old versions",
         1100500,
         0,
         [](S& s) { s.WriteString("abc"); },
         Text,
         {'a', 'b', 'c'},
         "03000000 61 62 63"},
        {"no text", currentVersion, 0, [](S& s) { s.WriteString(nullptr); }, Text, {}, "00"},

        {"bits and a byte",
         currentVersion,
         bits,
         [](S& s) {
             s.WriteBoolean(1);
             s.WriteBoolean(0);
             s.WriteBit(1);
             s.WriteChar(7);
         },
         [](S& s) {
             const Values read = {double(s.ReadBoolean()), double(s.ReadBoolean()), double(s.ReadBit())};
             char byte;
             s.ReadChar(byte);
             return Values{read[0], read[1], read[2], double(byte)};
         },
         {1, 0, 1, 7},
         "05000000 07"},
        {"bits across two words",
         currentVersion,
         bits,
         [](S& s) {
             s.WriteBits(0x2AAAAAAA, 30);
             s.WriteBits(5, 3);
         },
         [](S& s) {
             unsigned a, b;
             s.ReadBits(a, 30);
             s.ReadBits(b, 3);
             return Values{double(a), double(b)};
         },
         {0x2AAAAAAA, 5},
         "AAAAAA6A 01000000"},
        {"bits as bytes",
         currentVersion,
         0,
         [](S& s) { s.WriteBits(5, 3); },
         [](S& s) { return Array<char>(s, 3, &S::ReadChar); },
         {1, 0, 1},
         "01 00 01"},

        {"indices of one byte",
         1100600,
         0,
         [](S& s) {
             s.SetNumberOfVertices(255);
             for (int i : {0, 1, 254})
                 s.packc(i);
         },
         [](S& s) { return Indices<unsigned>(s, 255, 3, 3); },
         {0, 3, 762},
         "00 01 FE"},
        {"the same in old versions",
         1100500,
         0,
         [](S& s) {
             s.SetNumberOfVertices(255);
             for (int i : {0, 1, 254})
                 s.packc(i);
         },
         [](S& s) { return Indices<unsigned>(s, 255, 3, 3); },
         {0, 3, 762},
         "00 00 00 01 00 FE"},
        {"indices of two bytes",
         currentVersion,
         0,
         [](S& s) {
             const unsigned i[] = {299, 5};
             s.SetNumberOfVertices(300);
             s.packc(i, 2);
         },
         [](S& s) { return Indices<unsigned short>(s, 300, 2, 1); },
         {299, 5},
         "01 2B 00 05"},
        {"indices of three bytes",
         currentVersion,
         0,
         [](S& s) {
             s.SetNumberOfVertices(70000);
             s.packc(65536);
         },
         [](S& s) { return Indices<unsigned>(s, 70000, 1, 1); },
         {65536},
         "01 00 00"},
        {"indices of 2^24 vertices",
         currentVersion,
         0,
         [](S& s) {
             s.SetNumberOfVertices(1 << 24);
             s.packc(3);
             s.packc(0xFFFFFF);
         },
         [](S& s) { return Indices<unsigned>(s, 1 << 24, 2, 1); },
         {3, 0xFFFFFF},
         "03 FF FFFFFF00"},
        {"indices as bits",
         currentVersion,
         S::IndicesAsBits | bits,
         [](S& s) {
             s.SetNumberOfVertices(500);
             for (int i : {499, 0, 1, 3})
                 s.packc(i);
         },
         [](S& s) { return Indices<unsigned char>(s, 500, 4, 1); },
         {499 & 0xFF, 0, 1, 3},
         "F3010418 00000000"},

        {"coded vertices", currentVersion, 0, [](S& s) { s.WriteVerticesArray(vertices, 15); },
         [](S& s) { return Array<float>(s, 15, &S::ReadVerticesArray); }, Values(vertices, vertices + 15),
         "00 85 03 06 0000803F 00000040 00004040 00008040 0000A040 0000C040"},
        {"plain vertices",
         currentVersion,
         0,
         [](S& s) { s.WriteVerticesArray(vertices + 6, 3); },
         [](S& s) { return Array<float>(s, 3, &S::ReadVerticesArray); },
         {1, 2, 3},
         "01 0000803F 00000040 00004040"},
        {"normals", 1101221, 0, [](S& s) { s.WriteNormalsArray(normals, 12); },
         [](S& s) { return Array<float>(s, 12, &S::ReadNormalsArray); }, Values(normals, normals + 12),
         "04 CC4C 0000 CC4C 0000 B6 12", 1e-4},
        {"normals of old versions", 1101220, 0, [](S& s) { s.WriteNormalsArray(normals, 12); },
         [](S& s) { return Array<float>(s, 12, &S::ReadNormalsArray); }, Values(normals, normals + 12),
         "FF7F 0000 0000 0000 CC4C 6566 9B99 CC4C 02", 1e-2},
        {"texture coordinates on a line",
         currentVersion,
         0,
         [](S& s) {
             const float t[] = {0.5, 0, 0, 1, 0, 0};
             s.WriteTexturesArray(t, 6);
         },
         [](S& s) {
             char dimension;
             s.ReadChar(dimension);
             float t[6];
             s.ReadTexturesArray(t, 6, dimension);
             return Values(t, t + 6);
         },
         {0.5, 0, 0, 1, 0, 0},
         "01 0000003F 0000803F"},
        {"texture coordinates in a plane",
         currentVersion,
         0,
         [](S& s) {
             const float t[] = {0.5, 0.25, 0, 1, 0, 0};
             s.WriteTexturesArray(t, 6);
         },
         [](S& s) {
             char dimension;
             s.ReadChar(dimension);
             float t[6];
             s.ReadTexturesArray(t, 6, dimension);
             return Values(t, t + 6);
         },
         {0.5, 0.25, 0, 1, 0, 0},
         "02 0000003F 0000803E 0000803F 00000000"},
        {"texture coordinates in space",
         currentVersion,
         0,
         [](S& s) {
             const float t[] = {0, 0, 2};
             s.WriteTexturesArray(t, 3);
         },
         [](S& s) {
             char dimension;
             s.ReadChar(dimension);
             float t[3];
             s.ReadTexturesArray(t, 3, dimension);
             return Values(t, t + 3);
         },
         {0, 0, 2},
         "03 00000000 00000000 00000040"},

        {"unit vectors",
         currentVersion,
         bits,
         [](S& s) {
             const float long_[] = {0, 3, -4}, axis[] = {0, -5, 0};
             s.EncodeNormal(long_);
             s.EncodeNormal(axis);
         },
         [](S& s) {
             float a[3] = {}, b[3] = {};
             s.DecodeNormal(a);
             s.DecodeNormal(b);
             return Values{a[0], a[1], a[2], b[0], b[1], b[2]};
         },
         {0, 0.6, -0.8, 0, -1, 0},
         "95000000 0000 CC4C",
         1e-4},
        {"polar vectors",
         currentVersion,
         bits,
         [](S& s) {
             const float v[] = {0, 0, 1, 0, 0, -1};
             s.EncodePolarVector(v);
             s.EncodePolarVector(v + 3);
         },
         [](S& s) {
             float a[3] = {}, b[3] = {};
             s.DecodePolarVector(a);
             s.DecodePolarVector(b);
             return Values{a[0], a[1], a[2], b[0], b[1], b[2]};
         },
         {0, 0, 1, 0, 0, -1},
         "0000 0000 08000000 FFFF 0000"},
        {"packed polar vectors",
         currentVersion,
         bits,
         [](S& s) {
             const float v[] = {0, 0, 1, 0, 0, -1};
             s.EncodePolarVectors(2, v);
         },
         [](S& s) {
             alignas(2) unsigned char packed[10];
             s.DecodePolarVectors(2, packed);
             return Values(packed, packed + 10);
         },
         {0, 0, 0, 0, 255, 255, 0, 0, 0, 1},
         "0000 0000 FFFF 0000 08000000"},

        {"plain attributes",
         currentVersion,
         0,
         [](S& s) {
             s.WriteAttribute({0xFD040400, 0x11223344});
         },
         [](S& s) { return Attributes(s, 1); },
         {0xFD040400, 0x11223344},
         "000404FD 44332211"},
        {"a table of attributes",
         currentVersion,
         S::AttributeTable,
         [](S& s) {
             s.SetNumberOfVertices(70000);
             for (const QRTGraphicAttributeSet& a :
                  {QRTGraphicAttributeSet(0xFD040400, 255), {0xFF040400, 0x11223344}, {0xFD040400, 255}})
                 s.WriteAttribute(a);
             s.packc(1);
         },
         [](S& s) {
             s.SetNumberOfVertices(70000);
             Values words = Attributes(s, 3);
             int index;
             s.unpackc(index);
             words.push_back(index);
             return words;
         },
         {0xFD040400, 255, 0xFF040400, 0x11223344, 0xFD040400, 255, 1},
         "000404FD 01 000404FF 44332211 00 00 00 01"},
        {"a table of attributes among bits",
         currentVersion,
         S::AttributeTable | S::IndicesAsBits | bits,
         [](S& s) {
             for (const unsigned look : {0xFD040400, 0xFD040401, 0xFD040400, 0xFD040401})
                 s.WriteAttribute({look, 255});
         },
         [](S& s) { return Attributes(s, 4); },
         {0xFD040400, 255, 0xFD040401, 255, 0xFD040400, 255, 0xFD040401, 255},
         "000404FD 11000000 010404FD"},

        Object("a matrix", QRT4x4Matrix(),
               "0000803F 00000000 00000000 00000000 00000000 0000803F 00000000 00000000 "
               "00000000 00000000 0000803F 00000000 00000000 00000000 00000000 0000803F"),
        Object("a bounding sphere", QRT3DBoundingSphere(QRTMathPointf(1, 2, 3), 4, 5),
               "01 00 00008040 0000A040 0000803F 00000040 00004040"),
    };
    return records;
}

Bytes Written(const Record& record)
{
    QRTStreamer stream;
    stream.SetCurrentVersion(record.version);
    stream.SetCompressionFlags(record.compression);
    record.write(stream);
    const auto* const begin = reinterpret_cast<const unsigned char*>(stream.GetBuffer());
    return Bytes(begin, begin + stream.GetLength());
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
        for (std::size_t length = 0; length < whole.size(); ++length)
            EXPECT_TRUE(ReadFrom(record, Bytes(whole.begin(), whole.begin() + length)).corrupted)
                << record.what << ", " << length << " bytes";
    }
}

TEST(StreamRecords, AnyChangedByteIsReadWithoutHarm)
{
    WatchAllocations();
    for (const Record& record : Records()) {
        const Bytes whole = Written(record);
        for (std::size_t i = 0; i < whole.size(); ++i)
            for (int change = 1; change < 256; ++change) {
                Bytes damaged = whole;
                damaged[i] ^= change;
                EXPECT_LE(ReadFrom(record, damaged).values.size(), whole.size() + record.values.size()) << record.what;
                ReadFrom(record, damaged, true);
            }
    }
    EXPECT_LE(largestAllocation, 50000u) << "a damaged count took more memory than a new stream";
}

} // namespace
