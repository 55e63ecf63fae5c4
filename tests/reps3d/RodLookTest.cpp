/*
 * Tests which look a rod gets from its width in pixels and from whether a view may show lines and
 * bands.
 */
#include "reps3d/RodLook.h"

#include <gtest/gtest.h>

using namespace QRTInternal;

TEST(RodLook, FollowsFromTheWidthAndWhatAViewMayShow)
{
    // The first flag allows lines, the second bands.
    constexpr RodForm All{true, true}, Lines{true, false}, Bands{false, true}, Bodies{false, false};
    using enum RodLook;
    // A look that isn't allowed gives way to the next one: at 1 pixel line, then band, then body;
    // at 2 band, then body.
    struct Case
    {
        float pixels;
        RodLook ofAll, ofLines, ofBands, ofBodies;
    } cases[] = {
        {1, Line, Line, Band, Body},
        {2, Band, Body, Band, Body},
        {6, Body, Body, Body, Body},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(ChooseRodLook(c.pixels, All), c.ofAll) << c.pixels;
        EXPECT_EQ(ChooseRodLook(c.pixels, Lines), c.ofLines) << c.pixels;
        EXPECT_EQ(ChooseRodLook(c.pixels, Bands), c.ofBands) << c.pixels;
        EXPECT_EQ(ChooseRodLook(c.pixels, Bodies), c.ofBodies) << c.pixels;
    }
}
