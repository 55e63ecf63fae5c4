// Row codes: the standard's bits, everything that is coded comes back, damaged codes end within their row.
#include "images/CCITT.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <memory>
#include <numeric>
#include <random>

using Bytes = std::vector<unsigned char>;
using Runs = std::vector<unsigned>;

namespace {

// CCITT::encode allocates the array and returns its length. The owner frees it with delete[] after
// the return value has been copied from it.
Bytes Encode(const Bytes& bits, unsigned width)
{
    unsigned char* code = nullptr;
    const unsigned length = CCITT::encode(code, bits.data(), width);
    const std::unique_ptr<unsigned char[]> owner(code);
    return Bytes(code, code + length);
}

Bytes Encode(const Runs& runs)
{
    unsigned char* code = nullptr;
    const unsigned length = CCITT::encode(code, runs);
    const std::unique_ptr<unsigned char[]> owner(code);
    return Bytes(code, code + length);
}

} // namespace

// A row starts with a white run, and its code is padded with zero bits to a whole byte. White 8 is
// 10011 and black 8 is 000101, which together with five padding bits give 0x98, 0xA0. A row that
// starts black begins with the code of a white run of 0, 0x35.
TEST(CCITT, WritesTheCodesOfTheStandard)
{
    struct Case
    {
        const char* what;
        Bytes bits;
        unsigned width;
        Bytes code;
    } cases[] = {
        {"white 8", {0x00}, 8, {0x98}},
        {"white 8, black 8", {0x00, 0xFF}, 16, {0x98, 0xA0}},
        {"black 1 after a white run of 0", {0x80}, 1, {0x35, 0x40}},
        {"an empty row", {}, 0, {0x35}},
    };
    for (const Case& c : cases)
        EXPECT_EQ(Encode(c.bits, c.width), c.code) << c.what;
    // 2560 = 000000011111, 1 = 000111
    EXPECT_EQ(Encode(Runs{2561}), (Bytes{0x01, 0xF1, 0xC0}));
}

TEST(CCITT, RunsOfEveryLengthComeBack)
{
    for (unsigned run = 1; run < 2700; ++run) {
        // The last run is longer than 2 * 2560, so it needs the code for 2560 more than once. The
        // four runs add up to 3 * run + 5203, the width that decode is given.
        const Runs runs = {run, run, 3, 5200 + run};
        const Bytes code = Encode(runs);
        EXPECT_EQ(CCITT::decode(code.data(), code.size(), 3 * run + 5203), runs);
    }
}

TEST(CCITT, RowsOfBitsAndOfGreyLevelsComeBack)
{
    std::mt19937 random(5);
    for (unsigned width : {1u, 7u, 8u, 9u, 63u, 64u, 65u, 200u, 1031u}) {
        Bytes bits((width + 7) / 8), grey(width, 255);
        // run is 0 at x 0, so black turns to 1 at once and the row starts with black. Its coded
        // form therefore begins with a white run of 0.
        for (unsigned x = 0, run = 0, black = 0; x < width; ++x, --run) {
            if (run == 0) {
                run = 1 + random() % (random() % 2 ? 3 : 90);
                black = !black;
            }
            if (black) {
                bits[x / 8] |= 0x80 >> x % 8;
                // Levels from 0 to 127 have to count as black; white pixels keep their 255.
                grey[x] = random() % 128;
            }
        }
        const Bytes code = Encode(bits, width);
        Bytes again(bits.size());
        CCITT::decode(again.data(), code.data(), code.size(), width);
        EXPECT_EQ(again, bits) << width;

        Runs runs;
        // The first run is 0 and doesn't move x; turning black over is what lets the loop go on.
        for (unsigned x = 0, black = 0; x < width; x += runs.back(), black = !black)
            runs.push_back((black ? CCITT::find_one_run : CCITT::find_zero_run)(bits.data(), x, width));
        EXPECT_EQ(CCITT::decode(code.data(), code.size(), width), runs) << width;

        unsigned char* fromGrey = nullptr;
        const unsigned length = CCITT::encode_from_grey(fromGrey, grey.data(), width);
        EXPECT_EQ(Bytes(fromGrey, fromGrey + length), code) << width;
        delete[] fromGrey;
    }
}

TEST(CCITT, DamagedCodesGiveARowOfTheRightWidth)
{
    struct Case
    {
        const char* what;
        Bytes code;
        // What is missing or can't be decoded becomes white, and runs are cut at the row's end: 8
        // white and 2 black leave 10 white of 20, and a code that ends after its 8 white pixels
        // gives one run of 20.
        Runs runs;
    } cases[] = {
        {"no code", {}, {20}},
        {"a pattern that is none", {0x00, 0x00, 0x00}, {20}},
        {"cut after the white run", {0x98}, {20}},
        {"black beyond the row", Encode(Runs{8, 500}), {8, 12}},
        {"white beyond the row", Encode(Runs{500, 8}), {20}},
        {"too short a row", Encode(Runs{8, 2}), {8, 2, 10}},
    };
    for (const Case& c : cases)
        EXPECT_EQ(CCITT::decode(c.code.data(), c.code.size(), 20), c.runs) << c.what;

    std::mt19937 random(1);
    for (int i = 0; i < 20000; ++i) {
        Bytes code(random() % 12);
        for (unsigned char& byte : code)
            byte = random() % 3 ? random() : 0;
        const unsigned width = 1 + random() % 70;
        const Runs runs = CCITT::decode(code.data(), code.size(), width);
        EXPECT_EQ(std::accumulate(runs.begin(), runs.end(), 0u), width);
        Bytes bits((width + 7) / 8);
        CCITT::decode(bits.data(), code.data(), code.size(), width);
    }
}
