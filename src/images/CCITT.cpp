/*
 * Turns a row of pixels into a list of run lengths and that list into code bits, and back. On the
 * way in, FindRuns takes bits or grey values up to 64 pixels at a time, and CodeWriter packs the
 * words of White and Black in turn. On the way back, ReadRun looks up the next bits in the same
 * tables, and for_each_black_run alternates between the colours. The tables are built at compile
 * time from the words below, so no call depends on an earlier one.
 */
#include "images/CCITT.h"

#include "images/PixelRows.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstring>
#include <string_view>

using namespace QRTInternal;

namespace {

// The code words of ITU-T T.4. The first 64 stand for runs of 0 to 63 and end a run, the others for 64, 128, … 2560.
constexpr unsigned EndingCodes = 64, MakeUpCodes = 40, LongestMakeUp = 64 * MakeUpCodes;
using CodeWords = std::array<std::string_view, EndingCodes + MakeUpCodes>;

// The place gives the run: place 8 is 8 pixels, place 66 is 64 * (66 - 64 + 1) = 192. Leading
// zeros are part of a word.
constexpr CodeWords WhiteWords = {
    "00110101", "000111", "0111", "1000", "1011", "1100", "1110", "1111",                                   // 0
    "10011", "10100", "00111", "01000", "001000", "000011", "110100", "110101",                             // 8
    "101010", "101011", "0100111", "0001100", "0001000", "0010111", "0000011", "0000100",                   // 16
    "0101000", "0101011", "0010011", "0100100", "0011000", "00000010", "00000011", "00011010",              // 24
    "00011011", "00010010", "00010011", "00010100", "00010101", "00010110", "00010111", "00101000",         // 32
    "00101001", "00101010", "00101011", "00101100", "00101101", "00000100", "00000101", "00001010",         // 40
    "00001011", "01010010", "01010011", "01010100", "01010101", "00100100", "00100101", "01011000",         // 48
    "01011001", "01011010", "01011011", "01001010", "01001011", "00110010", "00110011", "00110100",         // 56
    "11011", "10010", "010111", "0110111", "00110110", "00110111", "01100100", "01100101",                  // 64
    "01101000", "01100111", "011001100", "011001101", "011010010", "011010011", "011010100", "011010101",   // 576
    "011010110", "011010111", "011011000", "011011001", "011011010", "011011011", "010011000", "010011001", // 1088
    "010011010", "011000", "010011011",                                                                     // 1600
    // both colours
    "00000001000", "00000001100", "00000001101", "000000010010", "000000010011", "000000010100", "000000010101",
    "000000010110", "000000010111", "000000011100", "000000011101", "000000011110", "000000011111"};

constexpr CodeWords BlackWords = {
    "0000110111", "010", "11", "10", "011", "0011", "0010", "00011",                                      // 0
    "000101", "000100", "0000100", "0000101", "0000111", "00000100", "00000111", "000011000",             // 8
    "0000010111", "0000011000", "0000001000", "00001100111", "00001101000", "00001101100", "00000110111", // 16
    "00000101000", "00000010111", "00000011000", "000011001010", "000011001011", "000011001100",          // 23
    "000011001101", "000001101000", "000001101001", "000001101010", "000001101011", "000011010010",       // 29
    "000011010011", "000011010100", "000011010101", "000011010110", "000011010111", "000001101100",       // 35
    "000001101101", "000011011010", "000011011011", "000001010100", "000001010101", "000001010110",       // 41
    "000001010111", "000001100100", "000001100101", "000001010010", "000001010011", "000000100100",       // 47
    "000000110111", "000000111000", "000000100111", "000000101000", "000001011000", "000001011001",       // 53
    "000000101011", "000000101100", "000001011010", "000001100110", "000001100111",                       // 59
    "0000001111", "000011001000", "000011001001", "000001011011", "000000110011", "000000110100",         // 64
    "000000110101", "0000001101100", "0000001101101", "0000001001010", "0000001001011", "0000001001100",  // 448
    "0000001001101", "0000001110010", "0000001110011", "0000001110100", "0000001110101", "0000001110110", // 832
    "0000001110111", "0000001010010", "0000001010011", "0000001010100", "0000001010101", "0000001011010", // 1216
    "0000001011011", "0000001100100", "0000001100101",                                                    // 1600
    // both colours
    "00000001000", "00000001100", "00000001101", "000000010010", "000000010011", "000000010100", "000000010101",
    "000000010110", "000000010111", "000000011100", "000000011101", "000000011110", "000000011111"};

struct Code
{
    // Aligned to the right: the white word 0111 becomes bits 7, length 4. Without the length its
    // leading zero would be lost.
    std::uint16_t bits = 0, length = 0;
};

struct Run // what a pattern of bits begins with; length 0: no code
{
    std::uint16_t pixels = 0, length = 0;
};

/// One colour's codes both ways. `IndexBits` is the length of its longest code.
template <unsigned IndexBits>
struct Colour
{
    static constexpr unsigned Bits = IndexBits;
    std::array<Code, EndingCodes + MakeUpCodes> codes;
    // Indexed by the next IndexBits bits of a code, however short the word is that they begin
    // with. Patterns that no word claims keep length 0.
    std::array<Run, 1u << IndexBits> runs;

    constexpr explicit Colour(const CodeWords& words) : codes(), runs()
    {
        for (unsigned i = 0; i < words.size(); ++i) {
            Code& code = codes[i];
            for (char bit : words[i])
                code.bits = static_cast<std::uint16_t>(code.bits << 1 | (bit - '0'));
            code.length = static_cast<std::uint16_t>(words[i].size());

            const unsigned pixels = i < EndingCodes ? i : 64 * (i - EndingCodes + 1);
            const unsigned free = IndexBits - code.length;
            // Every pattern that begins with the word gets its entry: white 0111 leaves 8 bits
            // free and fills 1792 to 2047. No word begins another, so entries don't overwrite each
            // other.
            for (unsigned rest = 0; rest < 1u << free; ++rest)
                runs[(code.bits << free) + rest] = {static_cast<std::uint16_t>(pixels), code.length};
        }
    }
};
constexpr Colour<12> White(WhiteWords);
constexpr Colour<13> Black(BlackWords);

/// Words whose first byte holds the highest bits, from and to this machine's order.
template <class Word>
Word HighestFirst(Word word)
{
    if constexpr (std::endian::native == std::endian::big)
        return word;
    else if constexpr (sizeof word == 8)
        return __builtin_bswap64(word);
    else
        return __builtin_bswap32(word);
}

std::uint64_t ReadHighestFirst(const unsigned char* bytes)
{
    std::uint64_t word;
    std::memcpy(&word, bytes, sizeof word);
    return HighestFirst(word);
}

/// Packs codes, highest bit first.
class CodeWriter
{
public:
    CodeWriter() { _words.reserve(64); }

    template <class Colour>
    void Write(const Colour& colour, unsigned pixels)
    {
        // A run of 3000 gives the words for 2560 and 384, then the one for 56. An ending word
        // follows even when it stands for 0, because the reader goes on adding until it finds one.
        for (; pixels >= 64; pixels -= std::min(pixels / 64 * 64, LongestMakeUp))
            Write(colour.codes[EndingCodes + std::min(pixels / 64, MakeUpCodes) - 1]);
        Write(colour.codes[pixels]);
    }

    unsigned Finish(unsigned char*& code)
    {
        // Counted before the last, partly filled word is added: 10 bits left over make 2 bytes,
        // not 4.
        const std::size_t length = _words.size() * 4 + (_count + 7) / 8;
        // The remaining bits go to the top, with zeros behind them. The shift needs 64 bits, as it
        // is by 32 when none remain.
        _words.push_back(HighestFirst(static_cast<std::uint32_t>(_bits << (32 - _count))));
        code = new unsigned char[length];
        std::memcpy(code, _words.data(), length);
        return static_cast<unsigned>(length);
    }

private:
    void Write(Code code)
    {
        // At most 31 bits wait and a code adds at most 13, so none of the waiting ones leaves the
        // 64 bits. Those already written stay above and are cut off by the cast to 32 bits.
        _bits = _bits << code.length | code.bits;
        _count += code.length;
        if (_count >= 32) {
            _count -= 32;
            _words.push_back(HighestFirst(static_cast<std::uint32_t>(_bits >> _count)));
        }
    }

    std::vector<std::uint32_t> _words;
    std::uint64_t _bits = 0; // the lowest `_count` ones are still to be written
    unsigned _count = 0;     // below 32
};

/// The same bits from the other end.
std::uint64_t Mirror(std::uint64_t bits)
{
    bits = (bits >> 1 & 0x5555555555555555) | (bits & 0x5555555555555555) << 1;
    bits = (bits >> 2 & 0x3333333333333333) | (bits & 0x3333333333333333) << 2;
    bits = (bits >> 4 & 0x0F0F0F0F0F0F0F0F) | (bits & 0x0F0F0F0F0F0F0F0F) << 4;
    return __builtin_bswap64(bits);
}

/// The runs of a row. `read(first, count)` gives up to 64 of its pixels as bits, the first one lowest, 1 black.
template <class Read>
std::vector<unsigned> FindRuns(unsigned width, Read read)
{
    std::vector<unsigned> runs;
    runs.reserve(256);
    // The pixel before the row counts as white, so a row that begins black gets a first run of 0
    // and the list still begins with white.
    std::uint64_t before = 0; // the last pixel that was read
    unsigned runStart = 0;
    for (std::uint64_t first = 0; first < width; first += 64) {
        const unsigned count = static_cast<unsigned>(std::min<std::uint64_t>(width - first, 64));
        const std::uint64_t pixels = read(static_cast<std::size_t>(first), count);
        // A bit is set where a pixel differs from the one before it. Pixels 0 0 1 1 1 0 give
        // changes at 2 and 5, hence runs of 2 and 3 and the final 1. The mask drops what lies
        // beyond count.
        std::uint64_t changes = (pixels ^ (pixels << 1 | before)) & ~std::uint64_t(0) >> (64 - count);
        for (; changes; changes &= changes - 1) {
            const unsigned place = static_cast<unsigned>(first) + std::countr_zero(changes);
            runs.push_back(place - runStart);
            runStart = place;
        }
        before = pixels >> 63;
    }
    runs.push_back(width - runStart);
    return runs;
}

/// Bits from `start` on that equal the lowest bit of `wanted`, which is all zeros or all ones.
unsigned FindRun(const unsigned char* bits, unsigned start, unsigned end, std::uint64_t wanted)
{
    std::uint64_t position = start;
    while (position < end) {
        const std::uint64_t byte = position / 8;
        const int skipped = position % 8;
        int equal, looked;
        // Eight bytes are read at once only where they lie wholly before end; the rest goes byte
        // by byte, so nothing behind the last byte is touched.
        if (byte * 8 + 64 <= end) {
            looked = 64 - skipped;
            equal = std::countl_zero((ReadHighestFirst(bits + byte) ^ wanted) << skipped);
        } else {
            looked = 8 - skipped;
            // Wanted bits become 0 and leading zeros are counted. In the byte 11100111 from bit 3
            // on, a search for zeros gives 2 of the 5 bits looked at.
            equal = std::countl_zero(static_cast<unsigned char>((bits[byte] ^ wanted) << skipped));
        }
        position += std::min(equal, looked);
        if (equal < looked)
            break;
    }
    return static_cast<unsigned>(std::min<std::uint64_t>(position, end)) - start;
}

/// The next bits of a code, highest first; zeros behind its end.
unsigned PeekBits(const unsigned char* code, const unsigned char* end, unsigned position, unsigned count)
{
    const unsigned char* byte = code + position / 8;
    if (end - byte >= 8)
        return static_cast<unsigned>(ReadHighestFirst(byte) << position % 8 >> (64 - count));
    std::uint32_t window = 0;
    for (int i = 0; i < 3; ++i, ++byte)
        window = window << 8 | (byte < end ? *byte : 0);
    return (window << (8 + position % 8)) >> (32 - count);
}

template <class Colour>
unsigned ReadRun(const Colour& colour, const unsigned char* code, const unsigned char* end, unsigned& position)
{
    constexpr unsigned TooLong = 1u << 31; // longer than any row
    // With at most 2^28 bytes a bit position reaches 2^31 and stays within 32 bits.
    const unsigned endPosition = static_cast<unsigned>(std::min<std::size_t>(end - code, CCITT::LongestCode)) * 8;
    unsigned pixels = 0;
    while (position < endPosition) {
        const Run part = colour.runs[PeekBits(code, end, position, Colour::Bits)];
        if (part.length == 0)
            break;
        position += part.length;
        pixels = std::min(pixels + part.pixels, TooLong);
        // Below 64 is an ending word. White 010111 10011 adds 192 and 8 and returns 200, 11 bits
        // further on.
        if (part.pixels < 64)
            return pixels;
    }
    // Pixels from make-up words without an ending word are given up, and the moved position ends
    // the loop in for_each_black_run.
    position = endPosition;
    return 0;
}

/// At least one bit.
void SetBits(unsigned char* bits, unsigned begin, unsigned end)
{
    const unsigned first = begin / 8, last = (end - 1) / 8;
    // The end is exclusive: for 3 to 13 head is 0x1F and tail 0xF8, which sets bits 3 to 7 and 8
    // to 12.
    const unsigned char head = 0xFF >> begin % 8, tail = static_cast<unsigned char>(0xFF << (7 - (end - 1) % 8));
    if (first == last) {
        bits[first] |= head & tail;
        return;
    }
    bits[first] |= head;
    std::memset(bits + first + 1, 0xFF, last - first - 1);
    bits[last] |= tail;
}

} // namespace

unsigned CCITT::encode(unsigned char*& code, const unsigned char* bits, unsigned width)
{
    return encode(code, FindRuns(width, [bits](std::size_t first, unsigned count) {
                      if (count == 64)
                          return Mirror(ReadHighestFirst(bits + first / 8));
                      // The last pixels go through a zeroed copy, since a direct read of 8 bytes
                      // could pass the end of the row. Mirror puts the first pixel lowest, as
                      // FindRuns needs it.
                      unsigned char rest[8] = {};
                      std::memcpy(rest, bits + first / 8, (count + 7) / 8);
                      return Mirror(ReadHighestFirst(rest));
                  }));
}

unsigned CCITT::encode_from_grey(unsigned char*& code, const unsigned char* grey, unsigned width)
{
    return encode(code, FindRuns(width, [grey](std::size_t first, unsigned count) {
                      std::uint64_t pixels = 0;
                      for (unsigned i = 0; i < count; ++i)
                          pixels = pixels >> 1 | std::uint64_t(grey[first + i] < 128) << 63;
                      // Each pixel entered at the top and pushed the earlier ones down, so after 3
                      // the first stands at bit 61 and has to move 61 further.
                      return pixels >> (64 - count);
                  }));
}

unsigned CCITT::encode(unsigned char*& code, const std::vector<unsigned>& runs)
{
    CodeWriter writer;
    // Only the place tells the colour, so a run of 0 must stay in the list to keep the turns.
    for (std::size_t i = 0; i < runs.size(); ++i)
        i % 2 == 0 ? writer.Write(White, runs[i]) : writer.Write(Black, runs[i]);
    return writer.Finish(code);
}

void CCITT::decode(unsigned char* bits, const unsigned char* code, unsigned length, unsigned width)
{
    // White runs leave bits as they are, so the row has to be zeros beforehand if it is to show
    // only this code.
    for_each_black_run(code, length, width, [bits](unsigned begin, unsigned end) { SetBits(bits, begin, end); });
}

std::vector<unsigned> CCITT::decode(const unsigned char* code, unsigned length, unsigned width)
{
    RowRuns runs;
    // RowRuns joins black runs with no white between them, so the list can be shorter than the one
    // that was coded.
    runs.AddPart(code, length, 0, width, 0);
    return std::move(runs).Finish(width);
}

unsigned CCITT::find_zero_run(const unsigned char* bits, unsigned start, unsigned end)
{
    return FindRun(bits, start, end, 0);
}

unsigned CCITT::find_one_run(const unsigned char* bits, unsigned start, unsigned end)
{
    return FindRun(bits, start, end, ~std::uint64_t(0));
}

// The caller has to know that white is due here, because the same bits can mean another run in the
// black table.
unsigned CCITT::find_white_run(const unsigned char* code, const unsigned char* end, unsigned* position)
{
    return ReadRun(White, code, end, *position);
}

unsigned CCITT::find_black_run(const unsigned char* code, const unsigned char* end, unsigned* position)
{
    return ReadRun(Black, code, end, *position);
}

// The tables are constants of the library, so holding them costs nothing and any number of threads may decode.
void CCITT::build_decoding_states() {}

void CCITT::destroy_decoding_states() {}
