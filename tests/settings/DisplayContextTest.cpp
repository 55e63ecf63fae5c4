#include "settings/QRTVizDisplayContext.h"

#include "Sandbox.h"
#include "system/QRTRef.h"
#include "system/QRTUnicodeString.h"

#include <cstdlib>

TEST(DisplayContext, KeepsWhatIsStandard)
{
    const auto context = QRTMake<QRTVizDisplayContext>();
    EXPECT_FLOAT_EQ(context->GetThicknessInMM(64), 0.13f);
    unsigned short pixels[63], visibility[63];
    float millimetres[63];
    std::fill_n(pixels, 63, 9);
    std::fill_n(visibility, 63, 1);
    std::fill_n(millimetres, 63, 5.f);
    context->SetThicknessTable(pixels, millimetres, visibility);
    EXPECT_FLOAT_EQ(context->GetThicknessInMM(0), 5) << "as the first one";
    EXPECT_FLOAT_EQ(context->GetThicknessInMM(60), 1.4f);
    EXPECT_EQ(context->GetThicknessVisibility(55) + context->GetThicknessVisibility(56), 1);

    const float dashes[25] = {3, -1};
    for (const auto& [type, expected] : {std::pair(5, 6u), {30, 20u}, {64, 0u}}) {
        context->SetLinetypeSegments(type, 25, dashes);
        unsigned count;
        float* segments;
        context->GetLinetypeSegments(type, &count, &segments);
        EXPECT_EQ(count, expected) << type;
        std::free(segments);
    }
}

TEST(DisplayContext, TakesItsTemporaryFontAlong)
{
    const Sandbox sandbox;
    const std::string temporary = QRTGetTempDirectory(), font = temporary + "/DisplayContextTest.font";
    const std::string elsewhere = sandbox.Write("QRTTemp/DisplayContextTest.font", "x");
    std::ofstream(font) << "x";
    auto context = QRTMake<QRTVizDisplayContext>();
    context->SetLineTypeFontName("DisplayContextTest.font", sandbox.Path("QRTTemp").c_str());
    context->SetLineTypeFontName("../DisplayContextTest.font", (temporary + "/.").c_str());
    context->SetLineTypeFontName("DisplayContextTest.font", temporary.c_str());
    EXPECT_TRUE(std::filesystem::exists(elsewhere)) << "only its name is that of the temporary folder";

    auto copy = QRTMake<QRTVizDisplayContext>(*context);
    context = nullptr;
    EXPECT_TRUE(std::filesystem::exists(font)) << "the copy uses it";
    copy = nullptr;
    EXPECT_FALSE(std::filesystem::exists(font));
}
