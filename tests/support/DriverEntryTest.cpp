#include "card/DriverEntry.h"
#include "Sandbox.h"
#include "SecondProcess.h"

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

const SecondProcess driverFinder("driverFinder",
                                 [] { EXPECT_STREQ(QRTDriverLibraryName(), std::getenv("EXPECTED_DRIVER")); });

TEST(Drivers, AreChosenByVariables)
{
    const struct
    {
        const char *variable, *value, *library;
    } cases[] = {
        {"QRTDLGBOUCHON", "no", "QRTVisOpenGL.dll"},
        {"QRTDLGBOUCHON", "OUI", "QRTVisNoGraphicalAPI.dll"},
        {"QRTBatchMode", "1", "QRTVisOpenGL.dll"},
        {"QRTBatchMode", "2", "QRTVisNoGraphicalAPI.dll"},
        {"QRTD3D", "", "QRTVisD3D.dll"},
        {"QRTDetectGraphicNeeded", "", "QRTVisDetectGraphicNeeded.dll"},
    };
    for (const auto& [variable, value, library] : cases) {
        Sandbox box;
        box.Set(variable, value);
        box.Set("EXPECTED_DRIVER", library);
        EXPECT_EQ(driverFinder.Run(), 0) << variable << " " << value;
    }
}
