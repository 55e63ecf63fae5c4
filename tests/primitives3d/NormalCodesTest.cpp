/*
 * Checks three ways to pack a direction into few bits: a 16-bit code, a form with two shorts and a
 * code byte, and polar angles with a flag byte. One test sends many directions there and back and
 * bounds the error of each way. The others pin down exact bits and see to it that damaged codes
 * still give finite numbers.
 */
#include "streams/QRTVizNormalCodes.h"

#include <gmock/gmock.h>

#include <cmath>
#include <random>

namespace {

using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

// The three floats have to stay together and in this order, because the address of x is passed on
// as an array of three.
struct Vector
{
    float x, y, z;
};

std::vector<Vector> Directions()
{
    std::vector<Vector> directions;
    // Axes and diagonals come first, as they lie on the borders between the cases of the
    // encodings. 0.57735026 is 1 / sqrt(3).
    for (const float sign : {1.0f, -1.0f})
        directions.insert(directions.end(), {{sign, 0, 0},
                                             {0, sign, 0},
                                             {0, 0, sign},
                                             {sign * 0.6f, 0.8f, 0},
                                             {0, sign * 0.8f, -0.6f},
                                             {sign * 0.57735026f, 0.57735026f, 0.57735026f}});
    std::mt19937 random(7);
    // Three normally distributed components, divided by their length, spread evenly over the
    // sphere. The fixed seed repeats the same 2000 in each run.
    std::normal_distribution<float> normal;
    for (int i = 0; i < 2000; ++i) {
        const float x = normal(random), y = normal(random), z = normal(random), length = std::hypot(x, y, z);
        directions.push_back({x / length, y / length, z / length});
    }
    return directions;
}

float Distance(const Vector& a, const Vector& b)
{
    return std::hypot(a.x - b.x, a.y - b.y, a.z - b.z);
}

TEST(NormalCodes, ComeBackNearTheirDirection)
{
    for (const Vector& v : Directions()) {
        Vector from16, from36;
        QRTVizUnCompressNormal(QRTVizCompressNormal(v.x, v.y, v.z), from16.x, from16.y, from16.z);
        EXPECT_LT(Distance(v, from16), 0.04f);
        QRTVizSimulateNormalCompression36(v.x, v.y, v.z, from36.x, from36.y, from36.z);
        EXPECT_LT(Distance(v, from36), 2e-4f);

        short x, y, z;
        QRTVizSimulateNormalCompression36(v.x, v.y, v.z, x, y, z);
        // The overload for shorts scales 1 to 32767.
        EXPECT_LT(Distance(v, {x / 32767.0f, y / 32767.0f, z / 32767.0f}), 2e-4f);

        unsigned char flag;
        unsigned short angles[2];
        EncodePolarVector35(&v.x, &flag, angles);
        Vector polar;
        double precise[3];
        // The same codes are decoded once to float and once to double, and both results have to
        // agree.
        DecodePolarVectors35(1, &flag, angles, &polar.x, 1);
        DecodePolarVectors35(1, &flag, angles, precise);
        EXPECT_LT(Distance(v, polar), 5e-5f);
        EXPECT_NEAR(std::hypot(precise[0] - polar.x, precise[1] - polar.y, precise[2] - polar.z), 0, 1e-6);
    }
}

TEST(NormalCodes, HaveTheirExactBits)
{
    EXPECT_EQ(QRTVizCompressNormal(0, 0, 1), 0x1000);
    EXPECT_EQ(QRTVizCompressNormal(1, 0, 0), 0);
    // The highest bit stands for the negative x, and two fields of five bits are full at 31 each.
    EXPECT_EQ(QRTVizCompressNormal(-0.57735026f, 0.57735026f, 0.57735026f), 0x8000 | 31 << 5 | 31);
    EXPECT_EQ(QRTVizCompressNormal(0.9f, 0.3f, 0.3f) >> 5 & 31, 16);
    EXPECT_EQ(QRTVizCompressNormal(5, 5, 5), 31 << 5 | 31) << "too long a vector spills into no other bit";

    short a = 5, b = 6;
    unsigned char code;
    QRTVizCompressNormal36(0, 0, -3, a, b, code);
    // Along an axis only the code is written: a and b keep the 5 and 6 they had before.
    EXPECT_THAT((std::vector<int>{a, b, code}), ElementsAre(5, 6, 11));
    QRTVizCompressNormal36(0.6f, 0.6f, 0.52915f, a, b, code);
    EXPECT_EQ(code, 2) << "of two equal ones the second is left out";

    // The lowest bit of flag is clear for the upper pole and set for the equator and the lower
    // one, with polar running from 0 at the equator to 65535 at the lower pole. The quarter turn
    // sits above that bit, so (0, -1, 0) gives 1 | 3 << 1 = 7.
    struct Case
    {
        Vector vector;
        int flag, polar, azimuth;
    } cases[] = {
        {{0, 0, 1}, 0, 0, 0},          {{0, 0, -1}, 1, 65535, 0},      {{1, 0, 0}, 1, 0, 0},
        {{0, 1, 0}, 1 | 1 << 1, 0, 0}, {{-1, 0, 0}, 1 | 2 << 1, 0, 0}, {{0, -1, 0}, 1 | 3 << 1, 0, 0},
    };
    for (const Case& c : cases) {
        unsigned short angles[2];
        EncodePolarVector35(1, &c.vector.x, &code, angles);
        EXPECT_THAT((std::vector<int>{code, angles[0], angles[1]}), ElementsAre(c.flag, c.polar, c.azimuth));
    }
}

TEST(NormalCodes, DamagedCodesGiveNumbers)
{
    // Preset to distinct values, so an output that is left alone can be told from one that is
    // written.
    float x = 1, y = 2, z = 3;
    QRTVizUnCompressNormal36(5, 5, 255, x, y, z);
    EXPECT_THAT((std::vector<float>{x, y, z}), ElementsAre(1, 2, 3)) << "no such code";
    QRTVizUnCompressNormal36(32767, -32768, 0, x, y, z);
    // Both stored components are about 1 in size, so the square of the third would be negative. It
    // has to become 0, not NaN. The shorts below meet the same case with another code.
    EXPECT_EQ(x, 0) << "two components longer than 1";
    short s[3];
    QRTVizUnCompressNormal36(-32768, -32768, 3, s[0], s[1], s[2]);
    EXPECT_EQ(s[1], 0);

    float vector[3];
    const unsigned short angles[2] = {100, 200};
    const unsigned char noQuadrant = 255;
    DecodePolarVectors35(1, &noQuadrant, angles, vector, 1);
    // A flag with no valid quadrant gives a fixed unit vector whatever the angles say.
    EXPECT_THAT(vector, Pointwise(FloatNear(1e-6f), {0.0f, 0.0f, -1.0f}));
}

} // namespace
