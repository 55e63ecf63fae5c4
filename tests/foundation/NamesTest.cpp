/*
 * Checks four name functions at both ends of their ranges: the first and last value must give the
 * right text, and the values next to them null.
 */
#include "basics/QRTVisNames.h"

#include <gtest/gtest.h>

namespace {

TEST(Names, CoverExactlyTheirValues)
{
    struct Case
    {
        const char* (*name)(unsigned);
        unsigned first, last;
        const char *firstName, *lastName;
    } cases[] = {
        {QRTVisColorName, 239, 255, "EDGEHIGHLIGHT", "TRUECOLOR"},
        {QRTVisLineTypeName, 1, 6, "solid", "unknown"},
        {QRTVisRepTypeName, 0, 3, "none", "volume"},
        {QRTVisSymbolName, 0, 29, "NOTUSED", "MANIPULATOR_TRIANGLE"},
    };
    for (const Case& c : cases) {
        EXPECT_STREQ(c.name(c.first), c.firstName);
        EXPECT_STREQ(c.name(c.last), c.lastName);
        // Where first is 0 this wraps to the largest unsigned value, so null is expected there as
        // well.
        EXPECT_EQ(c.name(c.first - 1), nullptr) << c.firstName;
        EXPECT_EQ(c.name(c.last + 1), nullptr) << c.lastName;
        EXPECT_EQ(c.name(0xFFFFFFF0), nullptr) << c.firstName;
    }
}

} // namespace
