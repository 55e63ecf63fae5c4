/*
 * Draws bitmap primitives into a renderer that paints nothing and only notes the extents of what
 * it is asked to draw. The draw helper makes a fresh renderer for each bitmap and returns its two
 * lists, black polygons and polylines, for comparison. Pixel sizes are chosen relative to a screen
 * pixel, because that decides which of the two lists is filled.
 */
#include "foundation/QRTRender.h"
#include "geometry/QRT2DBoundingBox.h"
#include "primitives2d/QRT2DBitmapGP.h"
#include "support/QRTSupport.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

/// What is drawn black, as x0, x1 and y.
class Render : public QRTRender
{
public:
    using QRTRender::QRTRender;
    void SetForegroundRGBA(int colour) override { isBlack = colour == 0xFF; }
    void ImmediateDraw2DPolygon(const float* points, int, int, int, const int*, const int*, const int*,
                                TessFlag) override
    {
        if (isBlack)
            runs.push_back({points[0], points[2], points[1]});
    }
    void ImmediateDraw2DPolyline(const float* points, int, TessFlag) override
    {
        lines.push_back({points[0], points[2], points[1]});
    }
    bool isBlack = false;
    std::vector<std::vector<float>> runs, lines;
};

} // namespace

TEST(Bitmaps, DrawTheirBlackRunsFromTheLowestRow)
{
    const QRTSupport support(10, 10, nullptr);
    const float pixel = Render(support).GetPixelFromModelRatio();
    const auto draw = [&](const std::vector<unsigned char>& bits, int width, int height, int polarity, float size) {
        Render render(support);
        QRT2DBitmapGP(0, 0, bits.data(), width, height, polarity, size, size, 1)
            .ImmediateDraw(render, nullptr, nullptr);
        return std::pair(render.runs, render.lines);
    };
    const float large = 2 * pixel;
    // 0xF0 sets the four left bits. Polarity 1 draws the clear bits black, columns 4 to 8;
    // polarity 0 draws the set ones, 0 to 4.
    EXPECT_THAT(draw({0xF0}, 8, 1, 1, large).first, ElementsAre(ElementsAre(4 * large, 8 * large, 0)));
    EXPECT_THAT(draw({0xF0}, 8, 1, 0, large).first, ElementsAre(ElementsAre(0, 4 * large, 0)));
    // The last row of the data lies at y 0 and is drawn first: in 0xC0 only the third bit is
    // clear, while the 0x00 row above it is black across all 3 columns.
    EXPECT_THAT(draw({0x00, 0xC0}, 3, 2, 1, large).first,
                ElementsAre(ElementsAre(2 * large, 3 * large, 0), ElementsAre(0, 3 * large, large)));

    // Pixels that are smaller than the screen's become lines, over gaps of one
    const float small = pixel / 2;
    // The upper row sets bits 0, 2 and 5. The single clear bit 1 is drawn over, giving 0 to 3, but
    // the two at 3 and 4 split the line.
    const auto [runs, lines] = draw({0b10100100, 0b10000000}, 8, 2, 0, small);
    EXPECT_TRUE(runs.empty());
    EXPECT_THAT(lines, ElementsAre(ElementsAre(0, small, 0), ElementsAre(0, 3 * small, small),
                                   ElementsAre(5 * small, 6 * small, small)));

    const unsigned char none = 0;
    float x0, x1, y0, y1;
    QRT2DBitmapGP(1, 2, &none, 0, 0, 1, 0.5f, 0.5f, 1).GetBoundingBox().GetParameter(&x0, &x1, &y0, &y1);
    EXPECT_THAT((std::vector{x0, x1, y0, y1}), ElementsAre(1, 1, 2, 2));
}
