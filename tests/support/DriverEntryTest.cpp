#include "card/DriverEntry.h"

#include <gtest/gtest.h>

using namespace QRTInternal;

TEST(DriverEntries, AreLookedUpAgainOnceTheTableChanged)
{
    static int lookUps = 0;
    const auto library = [] {
        ++lookUps;
        return "QRTProbeDriver";
    };
    DriverEntry<int()> entry("Answer", library);
    EXPECT_EQ(entry.Find(), nullptr);
    EXPECT_EQ(entry.Find(), nullptr);
    EXPECT_EQ(lookUps, 1);

    int (*const answer)() = [] { return 42; };
    QRTSetEntryPoint("QRTProbeDriver", "Answer", reinterpret_cast<void*>(answer));
    EXPECT_EQ(entry.Find(), answer);
    QRTSetEntryPoint("QRTProbeDriver", "Answer", nullptr);
    EXPECT_EQ(entry.Find(), answer) << "a found one is kept";
    EXPECT_EQ(lookUps, 2);
}
