// Which of two solids lies on top where both are cut: the one with less girth.

#include "primitives3d/SolidGirth.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

using QRTInternal::SolidGirth;

namespace {

constexpr float Pi = std::numbers::pi_v<float>;

struct Bar
{
    float radius, bore, length;
    float bend = 0; ///< the radius of its middle line. 0: it is straight

    // off is the distance from the middle line. A bent bar is turned round the y axis by along /
    // bend: with a bend of 100 and a length of 100 * Pi its far end lies half a turn on. A
    // straight bar needs its own case, since it would divide by 0.
    QRTMathVector GetPlace(float off, float angle, float along) const
    {
        const float x = bend + off * std::cos(angle), y = off * std::sin(angle);
        return bend == 0 ? QRTMathVector(x, y, along)
                         : QRTMathVector(x * std::cos(along / bend), y, x * std::sin(along / bend));
    }
};

float GetGirth(const Bar& bar)
{
    constexpr int Around = 24, Steps = 24;
    SolidGirth girth;
    const auto add = [&](const QRTMathVector& a, const QRTMathVector& b, const QRTMathVector& c) {
        girth.Add(a, b, c, (b - a) ^ (c - a));
    };
    // Round the section: the outside, the last end, the bore, the first end
    const float offs[] = {bar.radius, bar.radius, bar.bore, bar.bore}, ends[] = {0, bar.length, bar.length, 0};
    // The sides join the four corners of the section, and side 3 leads back to the first. A side
    // gives 24 * 24 quadrilaterals of two triangles, so all of them make 4 * 24 * 24 * 2 = 4608.
    // With a bore of 0 the inner side shrinks to the middle line and adds triangles without area.
    for (int side = 0; side < 4; ++side)
        for (int step = 0; step < Steps; ++step)
            for (int i = 0; i < Around; ++i) {
                // std::lerp meets both ends exactly, and the remainder brings the last place round
                // to the first, so neighbours share their corners and no gap opens.
                const auto get = [&](int k, int j) {
                    const float part = static_cast<float>(step + k) / Steps;
                    return bar.GetPlace(std::lerp(offs[side], offs[(side + 1) % 4], part),
                                        2 * Pi * static_cast<float>((i + j) % Around) / Around,
                                        std::lerp(ends[side], ends[(side + 1) % 4], part));
                };
                // Both triangles run the same way round, so they face the same side.
                add(get(0, 0), get(0, 1), get(1, 1));
                add(get(0, 0), get(1, 1), get(1, 0));
            }
    return girth.Get();
}

} // namespace

TEST(SolidGirth, TellsTheSlimmerOne)
{
    const struct
    {
        const char* what;
        Bar slim, thick;
    } cases[] = {
        {"a bolt in a flat nut", {8, 0, 200}, {12.5f, 7.2f, 6}},
        {"a hollow shank in a flat nut", {16, 12, 60}, {23, 15.2f, 6}},
        {"a pipe in its flange", {24, 20, 300}, {60, 23.5f, 10}},
        {"a shaft in a thin wheel", {10, 0, 200}, {60, 9.8f, 3}},
        {"a shaft in its bush", {10, 0, 200}, {13, 9.9f, 20}},
        {"a shaft in a washer", {10, 0, 200}, {20, 9.9f, 2}},
        {"a shaft in a sheet without a hole", {10, 0, 200}, {20, 0, 2}},
        {"a bush in an arm", {13, 10, 20}, {15, 0, 200}},
        {"a key in its shaft", {3, 0, 60}, {10, 0, 80}},
        {"a ring in the groove of a shaft", {1.5f, 0, 2 * Pi * 10.5f, 10.5f}, {10, 0, 200}},
        {"the shield of a cable", {4.2f, 4, 1000}, {5, 0, 1000}},
        {"a glass with water", {33, 30, 150}, {30.5f, 0, 100}},
        {"a pipe with water", {11, 10, 1000}, {10.1f, 0, 1000}},
        {"a bent pole in a straight sleeve", {10, 0, 100 * Pi, 100}, {13, 0, 60}},
        {"a bent pole in a bent sleeve", {10, 0, 100 * Pi, 100}, {15, 0, 50, 100}},
        {"a pane in its ring", {165, 0, 4}, {205, 150, 28}},
        {"a drumhead in its hoop", {152, 0, 1}, {8, 0, 2 * Pi * 150, 150}},
        {"a web in its tyre", {290, 0, 20}, {40, 0, 2 * Pi * 320, 320}},
    };
    for (const auto& [what, slim, thick] : cases)
        EXPECT_LT(GetGirth(slim), GetGirth(thick)) << what;
    const auto getGirth = [](float length, float width, float thickness) {
        // The third argument is the volume, and the thickness comes in through it alone: 310 * 300
        // * 18 = 1674000 for the shelf, 9720000 for the side board.
        return SolidGirth::GetOfBar(length, width, length * width * thickness);
    };
    EXPECT_LT(getGirth(310, 300, 18), getGirth(1800, 300, 18)) << "a shelf in its side board";
    EXPECT_LT(getGirth(100, 100, 2), getGirth(280, 80, 4)) << "a sheet in a lath";
}
