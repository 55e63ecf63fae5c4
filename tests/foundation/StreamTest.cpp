// The stream as a buffer and as the view of a file.
#include "streams/QRTDescribeVrx.h"
#include "streams/QRTStreamer.h"
#include "system/QRTError.h"
#include "system/QRTStream.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <random>
#include <string>
#include <vector>

namespace {

/// A stream of a storage, whose bytes outlive it.
class FileInMemory : public QRTStream
{
public:
    // Kept apart from the stream because Close deletes the stream. The tests still look at the
    // bytes and flags here afterwards, so a Disk must be declared before the stream that refers to
    // it.
    struct Disk
    {
        std::string bytes;
        std::uint64_t room = 1000000; ///< writes past it fall short
        // Read ends here while Stat goes on reporting the full size. With 8 bytes and a limit of
        // 5, a reader is promised 8 and gets 5.
        std::uint64_t readable = 1000000;
        // Cleared by Close and set by nothing else in the class, so a test that opens the same
        // Disk again sets it back itself.
        bool open = true;
        bool seeks = true;
        int calls = 0; // that write or move
    };
    explicit FileInMemory(Disk& disk) : _disk(disk) {}

    // A short read still returns S_OK, and only done tells of it. With 5 readable bytes and the
    // position at 4, a request for 4 bytes yields 1; at or past the end it yields 0.
    HRESULT Read(void* data, std::uint64_t size, std::uint64_t* done) override
    {
        const std::uint64_t end = std::min<std::uint64_t>(_disk.bytes.size(), _disk.readable);
        *done = std::min(size, end - std::min(end, _position));
        std::copy_n(_disk.bytes.data() + _position, *done, static_cast<char*>(data));
        _position += *done;
        return S_OK;
    }
    // As in Read, a shortfall shows only in done: with room for 3 bytes, a write of 4 stores 3 and
    // returns S_OK.
    HRESULT Write(const void* data, std::uint64_t size, std::uint64_t* done) override
    {
        ++_disk.calls;
        *done = std::min(size, _disk.room - std::min(_disk.room, _position));
        // Taking the larger size keeps the tail when a patch lands in the middle: 5 bytes written
        // at 0 into 6 leave the sixth alone.
        _disk.bytes.resize(std::max<std::size_t>(_disk.bytes.size(), _position + *done));
        std::copy_n(static_cast<const char*>(data), *done, _disk.bytes.data() + _position);
        _position += *done;
        return S_OK;
    }
    // The origin argument is ignored and the offset is taken from the start of the bytes. A
    // refused move counts as a call too, but leaves the position where it was.
    HRESULT Seek(std::int64_t offset, int, std::uint64_t* position) override
    {
        ++_disk.calls;
        if (!_disk.seeks)
            return E_FAIL;
        *position = _position = offset;
        return S_OK;
    }
    HRESULT SetSize(std::uint64_t) override { return QRTResult(0x800300FE); }
    HRESULT Stat(QRTStgElement& element) override
    {
        element.size = _disk.bytes.size();
        return S_OK;
    }
    HRESULT SetType(int, int) override { return S_OK; }
    // The object deletes itself, so it must come from new and must not be touched after this call.
    HRESULT Close() override
    {
        _disk.open = false;
        delete this;
        return S_OK;
    }

private:
    Disk& _disk;
    std::uint64_t _position = 0;
};

// The value starts out unset, so callers depend on ReadInt storing a number even when it fails;
// IsEmptyAfterWritingThrough expects 0 then.
int NextInt(QRTStreamer& stream)
{
    int value;
    stream.ReadInt(value);
    return value;
}

TEST(Stream, IsReadFromItsStartOnceItIsWritten)
{
    QRTStreamer stream;
    stream.SetCompressionFlags(QRTStreamer::BooleansAsBits);
    // The second argument reserves the wide form, a byte of FF and four bytes of value, so that
    // WriteIntAt can later put in a number that would not fit the single byte a small one takes.
    stream.WriteInt(0, 1);
    stream.WriteBoolean(1);
    stream.WriteIntAt(1000, 0);
    stream.WriteInt(5);
    // No Reset comes between writing and reading: the first read after a write begins at byte 0 by
    // itself.
    EXPECT_EQ(NextInt(stream), 1000);
    EXPECT_EQ(stream.ReadBoolean(), 1);
    EXPECT_EQ(NextInt(stream), 5);
    EXPECT_FALSE(stream.IsCorrupted());

    // Starts at 3 so that the 0 expected below can only have been stored by the failed read.
    double beyond = 3;
    stream.ReadDouble(beyond);
    EXPECT_EQ(beyond, 0);
    EXPECT_TRUE(stream.IsCorrupted());
}

TEST(Stream, PatchesReservedIntegersInEveryForm)
{
    struct Case
    {
        const char* what;
        int version, compression;
    } cases[] = {
        {"compact", 1101910, 0},
        {"plain", 1100500, 0},
        {"packed", 1101910, QRTStreamer::PackedIntegers | QRTStreamer::BooleansAsBits},
    };
    for (const Case& c : cases) {
        QRTStreamer stream;
        stream.SetCurrentVersion(c.version);
        stream.SetCompressionFlags(c.compression);
        unsigned places[20];
        for (unsigned& place : places) { // packed ones cross the end of a word of bits
            place = stream.GetLength();
            stream.WriteInt(0, 1);
        }
        // Patching starts only once all twenty places are reserved, so a patch that spilled over
        // its place would spoil a neighbour. The values run from 0 to 19000, which covers both
        // small numbers and ones wider than a byte.
        for (int i = 0; i < 20; ++i)
            stream.WriteIntAt(i * 1000, places[i]);
        for (int i = 0; i < 20; ++i)
            EXPECT_EQ(NextInt(stream), i * 1000) << c.what;
    }
}

TEST(Stream, PatchesPackedIntegersOfItsLatestContents)
{
    QRTStreamer stream;
    stream.SetCompressionFlags(QRTStreamer::PackedIntegers | QRTStreamer::BooleansAsBits);
    // Both rounds put the integer at byte 8: first after 8 bytes of data, then after a 4-byte word
    // holding 8 bits and 4 bytes of data. With the place equal, anything remembered about it from
    // the first round would misplace the second patch.
    for (const int bitCount : {0, 8}) { // the size code begins a word of bits only the first time
        stream.Reset();
        stream.WriteBits(0, bitCount);
        stream.WriteData("12345678", bitCount ? 4 : 8);
        const unsigned place = stream.GetCurrentPosition();
        EXPECT_EQ(place, 8u);
        stream.WriteInt(0, 1);
        stream.WriteInt(5);
        stream.WriteIntAt(1000, place);

        stream.Reset();
        unsigned bits;
        stream.ReadBits(bits, bitCount);
        // A null destination passes over the bytes without storing them.
        stream.ReadData(nullptr, bitCount ? 4 : 8);
        EXPECT_EQ(NextInt(stream), 1000) << bitCount;
        EXPECT_EQ(NextInt(stream), 5) << bitCount;
    }
}

TEST(Stream, MovesOnlyWithinItsLength)
{
    QRTStreamer stream;
    stream.WriteChar("0123456789", 10);
    char c;
    EXPECT_EQ(stream.SetCurrentPosition(4), S_OK);
    stream.ReadChar(c);
    EXPECT_EQ(c, '4');
    EXPECT_EQ(stream.Advance(-2), S_OK);
    EXPECT_EQ(stream.GetCurrentPosition(), 3u);
    // From position 3 in 10 bytes these lead to -1, to 11 and far before the start. Such a jump is
    // dropped without an error: the result is S_OK and the position stays 3.
    for (const int jump : {-4, 8, -1000000}) {
        EXPECT_EQ(stream.Advance(jump), S_OK);
        EXPECT_EQ(stream.GetCurrentPosition(), 3u) << jump;
    }
    stream.Reset();
    stream.ReadChar(c);
    EXPECT_EQ(c, '0');
}

TEST(Stream, GrowsInLargeStepsAndRefusesFourGigabytes)
{
    QRTStreamer stream(10);
    const std::string many(600000, 'x');
    stream.WriteChar(many.data(), static_cast<int>(many.size()));
    stream.WriteChar('y');
    EXPECT_EQ(std::string(stream.GetBuffer(), stream.GetLength()), many + 'y');
    // The size is 2 to the power of 32, which would be 0 if cut to 32 bits. The source holds only
    // 600000 bytes, so the refusal has to come before anything is copied.
    EXPECT_THROW(stream.WriteData(many.data(), std::int64_t{1} << 32), QRTResourceError);
    EXPECT_EQ(std::string(stream.GetBuffer(), stream.GetLength()), many + 'y') << "the contents stay";
}

TEST(Stream, ImpossibleCountsAreRefused)
{
    QRTStreamer stream;
    stream.WriteChar("12345678", 8);
    // Negative counts given to the writer must do no harm either; the readers below use only the 8
    // bytes written before them.
    stream.WriteChar("123", -1);
    stream.WriteVerticesArray(nullptr, -3);
    stream.SetNumberOfVertices(4);

    struct Case
    {
        const char* what;
        void (*read)(QRTStreamer& stream);
    } cases[] = {
        {"bytes",
         [](QRTStreamer& s) {
             char c;
             s.ReadChar(&c, -1);
         }},
        {"floats",
         [](QRTStreamer& s) {
             float f;
             s.ReadFloat(&f, -1);
         }},
        {"more floats than 32 bits count",
         [](QRTStreamer& s) {
             double* none = nullptr;
             // 2 to the power of 30 doubles take 2 to the power of 33 bytes, which is 0 in 32 bits
             // and would seem to fit. The null pointer is never to be written to.
             s.ReadDouble(none, 1 << 30);
         }},
        {"indices",
         [](QRTStreamer& s) {
             unsigned i;
             s.unpackc(&i, -1, 3);
         }},
        {"indices that take no bits, more than anyone could mean",
         [](QRTStreamer& s) {
             s.SetCompressionFlags(QRTStreamer::IndicesAsBits | QRTStreamer::BooleansAsBits);
             // With a single vertex an index needs no bits, so comparing the count with the bytes
             // left cannot refuse it; the count itself has to be judged.
             s.SetNumberOfVertices(1);
             s.HasIndices(1 << 30);
         }},
        {"normals",
         [](QRTStreamer& s) {
             float f;
             s.ReadNormalsArray(&f, -3);
         }},
        {"texture coordinates",
         [](QRTStreamer& s) {
             float f;
             s.ReadTexturesArray(&f, -3, 2);
         }},
        {"texture coordinates of four dimensions",
         [](QRTStreamer& s) {
             float f[3];
             s.ReadTexturesArray(f, 3, 4);
         }},
    };
    for (const Case& c : cases) {
        // Each case gets its own reader, since a mark of corruption left by one would make the
        // next pass unearned. Position 0 afterwards shows that a refused read consumes nothing.
        QRTStreamer reader(stream.GetBuffer(), 8);
        c.read(reader);
        EXPECT_TRUE(reader.IsCorrupted()) << c.what;
        EXPECT_EQ(reader.GetCurrentPosition(), 0u) << c.what;
    }
}

TEST(Stream, StandsOnACallersBuffer)
{
    QRTDescribeVrx::SetCurrentVersion(1101430);
    // A stream takes the common version when it is made and keeps it when that changes; SetBuffer
    // below makes it take the common version anew.
    QRTStreamer stream;
    QRTDescribeVrx::SetCurrentVersion(1101910);
    EXPECT_EQ(stream.GetCurrentVersion(), 1101430);

    char bytes[] = {1, 2, 3};
    EXPECT_EQ(stream.SetBuffer(nullptr, 3), E_FAIL);
    EXPECT_EQ(stream.SetBuffer(bytes, 3), S_OK);
    EXPECT_EQ(stream.GetCurrentVersion(), 1101910);
    EXPECT_EQ(stream.GetBuffer(), bytes);
    EXPECT_FALSE(stream.IsBufferAllocated());
    EXPECT_EQ(NextInt(stream), 1);

    // A writer that is given nothing hands its block to the caller.
    void* block;
    {
        QRTStreamer writer(nullptr, 0);
        writer.WriteInt(7);
        block = writer.GetBuffer();
    }
    EXPECT_EQ(*static_cast<char*>(block), 7);
    // The block outlives its writer and is released with free, so the stream has to allocate it
    // with the matching C functions.
    std::free(block);
}

TEST(Stream, KeepsAFileInMemoryOrWritesThrough)
{
    for (const int through : {0, 1}) {
        FileInMemory::Disk disk;
        QRTStreamer writer(new FileInMemory(disk), "Scene", through);
        EXPECT_STREQ(writer.GetName(), "Scene");
        EXPECT_EQ(writer.SetMinSize(100), S_OK);
        writer.WriteInt(0, 1);
        writer.WriteInt(5);
        writer.WriteIntAt(300, 0);
        // The reserved integer takes 5 bytes and the 5 takes one. Writing through puts all 6 on
        // the disk at once, while the other mode holds them back until Commit.
        EXPECT_EQ(disk.bytes.size(), through ? 6u : 0u);
        EXPECT_EQ(writer.Commit(), S_OK);
        EXPECT_FALSE(disk.open);
        // 300 is 0x012C, stored low byte first as 2C 01 00 00 after the FF. The length is given
        // because the text contains zero bytes.
        EXPECT_EQ(disk.bytes, std::string("\xFF\x2C\x01\0\0\x05", 6));

        disk.open = true;
        QRTStreamer reader(new FileInMemory(disk), "Scene", through);
        EXPECT_EQ(NextInt(reader), 300);
        // Called with one byte still unread: the file is closed, yet the rest must stay readable
        // from memory.
        EXPECT_EQ(reader.MakeStandalone(), S_OK);
        EXPECT_FALSE(disk.open);
        EXPECT_EQ(NextInt(reader), 5);
        EXPECT_FALSE(reader.IsCorrupted());
        EXPECT_EQ(reader.MakeStandalone(), E_FAIL) << "no file is left";
    }
}

TEST(Stream, WritesBitsThroughWordByWord)
{
    FileInMemory::Disk kept, through;
    for (FileInMemory::Disk* const disk : {&kept, &through}) {
        QRTStreamer writer(new FileInMemory(*disk), nullptr, disk == &through);
        for (int i = 0; i < 1000; ++i)
            writer.WriteBit(i % 3 == 0);
        writer.WriteLong(7);
        EXPECT_EQ(writer.Commit(), S_OK);
    }
    EXPECT_EQ(through.bytes, kept.bytes);
    // 1000 bits fill 32 words of 32 bits. A move and a write for each word come to about 64 calls,
    // whereas touching the disk for each bit would take at least 1000.
    EXPECT_LT(through.calls, 200);
}

TEST(Stream, TellsWhenAFileFallsShort)
{
    for (const int through : {0, 1}) {
        FileInMemory::Disk full = {.bytes = "", .room = 3};
        QRTStreamer writer(new FileInMemory(full), nullptr, through);
        writer.WriteLong(1);
        // WriteLong needs 4 bytes and finds room for 3. The test looks for the failure in Commit,
        // which has to report it in both modes.
        EXPECT_EQ(writer.Commit(), E_FAIL);

        FileInMemory::Disk damaged = {.bytes = "12345678", .readable = 5};
        QRTStreamer reader(new FileInMemory(damaged), nullptr, through);
        int value;
        reader.ReadLong(value);
        // The characters 1 to 4 are the bytes 31 to 34, read low byte first. The second read finds
        // one byte of the four it needs and must give 0 rather than a partial number.
        EXPECT_EQ(value, 0x34333231);
        reader.ReadLong(value);
        EXPECT_EQ(value, 0);
        EXPECT_TRUE(reader.IsCorrupted());
        EXPECT_EQ(reader.MakeStandalone(), E_FAIL);
    }
}

TEST(Stream, PatchesNothingButItsContents)
{
    for (const int through : {0, 1})
        for (const int place : {-1, 3, 8, 1000}) {
            FileInMemory::Disk disk;
            QRTStreamer writer(new FileInMemory(disk), nullptr, through);
            writer.SetCurrentVersion(1100500); // plain integers
            writer.WriteData("123456", 6);
            writer.WriteIntAt(0, place);
            EXPECT_EQ(writer.GetLength(), 6u) << place;
            EXPECT_EQ(writer.Commit(), E_FAIL) << place;
            // A refused patch makes Commit fail. Bytes written through are on the disk already,
            // while contents kept in memory are then not written at all.
            EXPECT_EQ(disk.bytes, through ? "123456" : "") << place;
        }

    FileInMemory::Disk tape = {.bytes = "", .seeks = false};
    QRTStreamer writer(new FileInMemory(tape), nullptr, 1);
    writer.WriteInt(0, 1);
    writer.WriteInt(5);
    writer.WriteIntAt(1000, 0);
    // The patch has to move back, which this storage refuses, so the reserved zeros stay and the
    // failure is remembered until Commit.
    EXPECT_EQ(tape.bytes, std::string("\xFF\0\0\0\0\x05", 6));
    EXPECT_EQ(writer.Commit(), E_FAIL);
}

TEST(Stream, IsEmptyAfterWritingThrough)
{
    FileInMemory::Disk disk;
    QRTStreamer stream(new FileInMemory(disk), nullptr, 1);
    stream.WriteInt(5);
    EXPECT_EQ(stream.Commit(), S_OK);
    EXPECT_EQ(NextInt(stream), 0);
    EXPECT_TRUE(stream.IsCorrupted());
    stream.WriteInt(6);
    stream.WriteBit(1);
    // After Commit the stream goes on in memory from nothing. The 6 takes one byte, and the single
    // bit takes the lowest place of a whole 4-byte word.
    EXPECT_EQ(std::string(stream.GetBuffer(), stream.GetLength()), std::string("\x06\x01\0\0\0", 5));
}

TEST(Stream, ForgetsWhatItGatheredWithItsContents)
{
    // Writes -1 in place of an index if the stream still knows the object, so one remembered from
    // earlier contents would show up in the reading.
    const auto write = [](QRTStreamer& stream, unsigned color, void* shared) {
        QRTGraphicAttributeSet attribute(0, color);
        attribute.SetColor(QRTGraphicAttributeSet::DirectColor);
        stream.WriteAttribute(attribute);
        stream.WriteInt(stream.FindIndex(shared) < 0 ? stream.RegisterObject(shared) : -1);
    };
    const auto read = [](QRTStreamer& stream, const char* what) {
        QRTGraphicAttributeSet attribute;
        stream.ReadAttribute(attribute);
        // Index 0 has to count as new even though the same stream registered the object while
        // writing: what was written must not pass for what has been read.
        EXPECT_FALSE(stream.IsValidIndex(NextInt(stream))) << what << ": its record follows";
        EXPECT_FALSE(stream.IsCorrupted()) << what;
        return attribute.GetColorWord();
    };
    int shared = 0;
    QRTStreamer stream, other;
    for (QRTStreamer* const written : {&stream, &other}) {
        written->SetCompressionFlags(QRTStreamer::AttributeTable);
        write(*written, written == &stream ? 0x112233FF : 0x445566FF, &shared);
    }
    EXPECT_EQ(read(stream, "read back"), 0x112233FFu);
    stream.Reset();
    EXPECT_EQ(read(stream, "read again"), 0x112233FFu);
    stream.ResetBuffer();
    write(stream, 0x778899FF, &shared);
    EXPECT_EQ(read(stream, "written anew"), 0x778899FFu);
    // The stream reads in the buffer of the other one without owning it, so the other has to live
    // on until the reading is done.
    stream.SetBuffer(other.GetBuffer(), other.GetLength());
    EXPECT_EQ(read(stream, "the next contents"), 0x445566FFu);
}

TEST(Stream, NumbersSharedObjectsInTheOrderOfTheirFirstUse)
{
    int a = 0, b = 0;
    QRTStreamer writer;
    EXPECT_EQ(writer.FindIndex(&a), -1);
    EXPECT_EQ(writer.RegisterObject(&a), 0);
    EXPECT_EQ(writer.RegisterObject(&b), 1);
    EXPECT_EQ(writer.FindIndex(&b), 1);

    QRTStreamer reader;
    for (int* const object : {&a, &b}) {
        const int index = object == &b;
        // An index equal to the number of objects read so far announces a new one and is no error.
        // Hence the check for corruption after the loop, before 1000 is tried.
        EXPECT_FALSE(reader.IsValidIndex(index));
        reader.AddMultiRefObject(object, index);
        EXPECT_TRUE(reader.IsValidIndex(index));
        EXPECT_EQ(reader.GetMultiRefObject(index), object);
    }
    EXPECT_FALSE(reader.IsCorrupted());
    EXPECT_EQ(reader.GetMultiRefObject(-1), nullptr);
    EXPECT_EQ(reader.GetMultiRefObject(2), nullptr);
    EXPECT_FALSE(reader.IsValidIndex(1000));
    EXPECT_TRUE(reader.IsCorrupted()) << "a new object has the next index";
}

TEST(Stream, KeepsScratchMemoryForTheNextCaller)
{
    QRTStreamer stream;
    void* const large = stream.CreateTemporaryBuffer(200);
    void* const other = stream.CreateTemporaryBuffer(50);
    EXPECT_NE(large, other);
    stream.ReleaseTemporaryBuffer(large);
    stream.ReleaseTemporaryBuffer(nullptr);
    // The released block of 200 bytes is large enough for 100, so it is handed out again instead
    // of a new one.
    EXPECT_EQ(stream.CreateTemporaryBuffer(100), large);
    stream.ReleaseTemporaryBuffer(other);
    // Larger than both earlier blocks; filling it to the last byte lets a memory checker notice
    // one that is too short.
    std::fill_n(static_cast<char*>(stream.CreateTemporaryBuffer(5000)), 5000, 'x');
}

TEST(Stream, ArraysOfAnySizeComeBack)
{
    std::mt19937 random(1);
    std::normal_distribution<float> normal;
    for (const int version : {1101220, 1101910})
        for (const int elementCount : {0, 1, 2, 63, 64, 65, 1000}) {
            const int count = 3 * elementCount;
            std::vector<float> vertices(count), normals(count);
            for (int i = 0; i < count; i += 3) {
                const int axis = random() % 12;
                float v[] = {normal(random), normal(random), normal(random)};
                // A quarter of the normals lie along an axis. For axis 1, components 2 and 0 are
                // cleared, which leaves 1 or -1 in component 1 after the division by the length.
                if (axis < 3)
                    v[(axis + 1) % 3] = v[(axis + 2) % 3] = 0;
                const float length = std::hypot(v[0], v[1], v[2]);
                for (int k = 0; k < 3; ++k) {
                    normals[i + k] = v[k] / length;
                    // Only 0, 1 and 2 occur, so values repeat often, and the vertices can be
                    // compared exactly, unlike the normals.
                    vertices[i + k] = static_cast<float>(random() % 3);
                }
            }
            QRTStreamer stream;
            stream.SetCurrentVersion(version);
            stream.WriteVerticesArray(vertices.data(), count);
            stream.WriteNormalsArray(normals.data(), count);
            // Read back after both arrays, it shows that each reader consumed just as many bytes
            // as its writer produced.
            stream.WriteChar('e');

            std::vector<float> readVertices(count), readNormals(count);
            stream.ReadVerticesArray(readVertices.data(), count);
            stream.ReadNormalsArray(readNormals.data(), count);
            char end;
            stream.ReadChar(end);
            EXPECT_EQ(end, 'e');
            EXPECT_EQ(readVertices, vertices);
            // Before, the third component was always z, which says little where it is small.
            const double precision = version < 1101221 ? 0.01 : 1e-4;
            EXPECT_THAT(readNormals, testing::Pointwise(testing::FloatNear(precision), normals)) << version;
        }
}

} // namespace
