// The compact forms of numbers:
//
//   integer                       value                            one byte, below 255
//                                 0xFF · value                     four bytes
//   packed integer                size code · value                two bits: 1, 2 or 3 for one, two or four bytes
//                                                                  (0: four bytes, a place for WriteIntAt)
//   bits                          gathered in 32-bit words, lowest first; a word stands where its first bit was written

#include "streams/QRTStreamer.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace {

// The mark can't be a value itself, so 255 already takes five bytes.
constexpr unsigned char ValueFollows = 0xFF;
constexpr unsigned BitsOfWord = 32;

enum PackedSize : unsigned { Reserved, OneByte, TwoBytes, FourBytes };
constexpr unsigned char BitsOfPackedSize = 2;

constexpr unsigned Lowest(unsigned value, unsigned bits)
{
    // A shift by 32 is undefined for a 32-bit number, so a full word is passed on as it is. The
    // shifts in AppendBits and ReadBits have the same guard.
    return bits < BitsOfWord ? value & ((1u << bits) - 1) : value;
}

} // namespace

// Bits

void QRTStreamer::AppendBits(unsigned value, unsigned count)
{
    while (count > 0) {
        if (_bitsLeft == 0) {
            // The position is kept before WriteULong reserves the word with zeros. Bytes written
            // later follow the reserved word, while its bits are filled in afterwards.
            _bitWordPosition = _position;
            _bitWord = 0;
            _bitsLeft = BitsOfWord;
            WriteULong(_bitWord);
        }
        // A field may cross words: with 3 bits left, a field of 5 puts its lowest three at the top
        // of this word and the other two at the bottom of the next.
        const unsigned taken = std::min(count, _bitsLeft);
        // Zero bits need no write, as the reserved word already holds zeros.
        if (const unsigned bits = Lowest(value, taken)) {
            _bitWord |= bits << (BitsOfWord - _bitsLeft);
            _bitsWait = true;
        }
        _bitsLeft -= taken;
        if (_bitsLeft == 0 || !_writesThrough)
            PutWaitingBits();
        count -= taken;
        value = taken < BitsOfWord ? value >> taken : 0;
    }
}

/// A file gets a word of bits when it is full, or when the stream leaves the place where it writes.
void QRTStreamer::PutWaitingBits()
{
    if (std::exchange(_bitsWait, false))
        Overwrite(_bitWordPosition, _bitWord);
}

void QRTStreamer::WriteBit(unsigned char bit)
{
    // Only the value 1 sets the bit; 2 is written as 0.
    AppendBits(bit == 1, 1);
}

void QRTStreamer::WriteBits(unsigned value, unsigned char count)
{
    // Without BooleansAsBits each bit takes a byte of its own, lowest first.
    if (Uses(BooleansAsBits))
        AppendBits(value, std::min<unsigned>(count, BitsOfWord));
    else
        for (; count > 0; --count, value >>= 1)
            WriteUChar(value & 1);
}

void QRTStreamer::WriteBoolean(unsigned char value)
{
    if (Uses(BooleansAsBits))
        WriteBit(value);
    else
        WriteUChar(value);
}

unsigned char QRTStreamer::ReadBit()
{
    unsigned bit;
    ReadBits(bit, 1);
    return static_cast<unsigned char>(bit);
}

void QRTStreamer::ReadBits(unsigned& value, unsigned char count)
{
    BeginReading(); // forgets the bits of the writer
    value = 0;
    for (unsigned done = 0; done < std::min<unsigned>(count, BitsOfWord);) {
        if (_bitsLeft == 0) {
            // Fetches the next word where the stream stands now, which is where the writer
            // reserved it. Bits must therefore be read in the same order among the other data as
            // they were written.
            ReadULong(_bitWord);
            _bitsLeft = BitsOfWord;
        }
        const unsigned taken = std::min(count - done, _bitsLeft);
        value |= Lowest(_bitWord, taken) << done;
        _bitWord = taken < BitsOfWord ? _bitWord >> taken : 0;
        _bitsLeft -= taken;
        done += taken;
    }
}

unsigned char QRTStreamer::ReadBoolean()
{
    if (Uses(BooleansAsBits))
        return ReadBit();
    unsigned char value;
    ReadUChar(value);
    return value;
}

// Integers

void QRTStreamer::WriteInt(int value, int forceLong)
{
    if (Uses(PackedIntegers)) {
        WriteSizedInt(value, forceLong);
    } else if (_version < QRTStreamVersion::CompactIntegers) {
        // A negative value becomes a large unsigned one and takes the long form: 254 is the single
        // byte FE, while 255 and -1 are FF and four bytes. forceLong gives small values that form
        // too, so that WriteIntAt can replace them.
        WriteLong(value);
    } else if (!forceLong && static_cast<unsigned>(value) < ValueFollows) {
        WriteUChar(static_cast<unsigned char>(value));
    } else {
        WriteUChar(ValueFollows);
        WriteLong(value);
    }
}

void QRTStreamer::ReadInt(int& value)
{
    if (Uses(PackedIntegers)) {
        value = static_cast<int>(ReadSizedInt());
    } else if (_version < QRTStreamVersion::CompactIntegers) {
        ReadLong(value);
    } else {
        unsigned char first;
        ReadUChar(first);
        value = first;
        if (first == ValueFollows)
            ReadLong(value);
    }
}

void QRTStreamer::WriteUInt(unsigned value)
{
    if (!Uses(PackedIntegers) && _version < QRTStreamVersion::PackedGeometry)
        WriteULong(value);
    else
        WriteInt(static_cast<int>(value));
}

void QRTStreamer::ReadUInt(unsigned& value)
{
    if (!Uses(PackedIntegers) && _version < QRTStreamVersion::PackedGeometry) {
        ReadULong(value);
        return;
    }
    int read;
    ReadInt(read);
    value = static_cast<unsigned>(read);
}

void QRTStreamer::WriteSizedInt(unsigned value, int forceLong)
{
    // The limits themselves go to the next size: 254 takes one byte, 255 two, and 65535 four.
    const PackedSize size = forceLong                                           ? Reserved
                            : value < std::numeric_limits<std::uint8_t>::max()  ? OneByte
                            : value < std::numeric_limits<std::uint16_t>::max() ? TwoBytes
                                                                                : FourBytes;
    // Kept before the size code, because WriteBits may reserve a new word first. At position 100
    // with no bits left, the word stands at 100 and the value at 104, so _packedLongs maps 100 to
    // 104.
    const unsigned begin = _position;
    WriteBits(size, BitsOfPackedSize);
    if (size == Reserved)
        _packedLongs[begin] = _position;

    if (size == OneByte)
        WriteUChar(static_cast<unsigned char>(value));
    else if (size == TwoBytes)
        WriteUShort(static_cast<unsigned short>(value));
    else
        WriteULong(value);
}

unsigned QRTStreamer::ReadSizedInt()
{
    unsigned size, value = 0;
    ReadBits(size, BitsOfPackedSize);
    if (size == OneByte) {
        unsigned char narrow;
        ReadUChar(narrow);
        value = narrow;
    } else if (size == TwoBytes) {
        unsigned short narrow;
        ReadUShort(narrow);
        value = narrow;
    } else {
        // Reserved and FourBytes are read alike, since a reserved place holds a full value.
        ReadULong(value);
    }
    return value;
}

// The position is the one the stream had before WriteInt was called with forceLong. For packed
// integers the map leads to the value; in the compact form it lies one byte on, behind the mark,
// so 100 becomes 101.
void QRTStreamer::WriteIntAt(int value, int position)
{
    std::uint64_t place = static_cast<unsigned>(position);
    if (Uses(PackedIntegers)) {
        const auto reserved = _packedLongs.find(static_cast<unsigned>(position));
        if (reserved != _packedLongs.end())
            place = reserved->second;
    } else if (_version >= QRTStreamVersion::CompactIntegers) {
        place += sizeof(ValueFollows);
    }
    Overwrite(place, static_cast<unsigned>(value));
}

void QRTStreamer::WriteString(const char* text)
{
    // A null text is written like an empty one. The terminating zero is not stored; ReadString
    // adds it.
    const int length = text ? static_cast<int>(std::strlen(text)) : 0;
    WriteInt(length);
    WriteChar(text, length);
}

void QRTStreamer::ReadString(char*& text)
{
    int length;
    ReadInt(length);
    if (!HasBytes(length))
        length = 0;
    // The caller owns the array and releases it with delete[]. A length the stream can't supply
    // gives an empty string, not null.
    text = new char[std::size_t(length) + 1];
    ReadChar(text, length);
    text[length] = '\0';
}
