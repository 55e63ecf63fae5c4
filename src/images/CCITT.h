#pragma once

#include <algorithm>
#include <vector>

/// Codes one row of a black and white image at a time as white and black runs in turn (ITU-T T.4, one-dimensional), white
/// first, without any mark at the end. Codes may come from files: decoding stops at the end of the code, at a pattern
/// that is none and at the end of the row, and what is missing is white.
class CCITT
{
public:
    static constexpr unsigned LongestCode = 1u << 28; ///< bytes that are read of a code: positions are bits in 32 bits

    // The code comes from new[] and is the caller's; the result is its length in bytes.
    static unsigned encode(unsigned char*& code, const unsigned char* bits, unsigned width);           ///< 1 = black
    static unsigned encode_from_grey(unsigned char*& code, const unsigned char* grey, unsigned width); ///< black < 128
    static unsigned encode(unsigned char*& code, const std::vector<unsigned>& runs);

    static void decode(unsigned char* bits, const unsigned char* code, unsigned length,
                       unsigned width); ///< sets the black bits
    static std::vector<unsigned> decode(const unsigned char* code, unsigned length,
                                        unsigned width); ///< adds up to width

    /// Calls paint(begin, end) for each black run.
    template <class Paint>
    static void for_each_black_run(const unsigned char* code, unsigned length, unsigned width, Paint&& paint);

    // Length of the run of 0 or 1 bits from bit `start` on, up to bit `end`.
    static unsigned find_zero_run(const unsigned char* bits, unsigned start, unsigned end);
    static unsigned find_one_run(const unsigned char* bits, unsigned start, unsigned end);

    // The run at a bit position of a code; the position moves on. At the end of the code or at an unknown pattern it
    // moves to the end and the run is 0.
    static unsigned find_white_run(const unsigned char* code, const unsigned char* end, unsigned* position);
    static unsigned find_black_run(const unsigned char* code, const unsigned char* end, unsigned* position);

    // Callers hold the decoding tables between these two.
    static void build_decoding_states();
    static void destroy_decoding_states();
};

template <class Paint>
void CCITT::for_each_black_run(const unsigned char* code, unsigned length, unsigned width, Paint&& paint)
{
    length = code ? std::min(length, LongestCode) : 0;
    for (unsigned position = 0, pixel = 0; pixel < width && position < length * 8;) {
        pixel += std::min(find_white_run(code, code + length, &position), width - pixel);
        const unsigned black = std::min(find_black_run(code, code + length, &position), width - pixel);
        if (black > 0)
            paint(pixel, pixel + black);
        pixel += black;
    }
}
