/*
 * Checks the services that replace a 2D line by the strokes of repeated letters and that turn an
 * ellipse into a polyline. Apply calls the first service, checks that its code and its result
 * agree, and hands back bare points, so the tests deal with geometry alone. A curve takes two
 * steps: it becomes a polyline, which then gets the letters. Primitives are made with new and
 * released by hand.
 */
#include "fonts/QRTFont.h"
#include "primitives2d/QRT2DArcEllipseGP.h"
#include "primitives2d/QRT2DLineGeometryGP.h"
#include "primitives2d/Vis2DLineTypeServices.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

// Line types that are made of letters, as plain lines

namespace {

constexpr float Height = 4;
constexpr char16_t TwoLines = 212, Ticks = 72;

struct LetteredLines : testing::Test
{
    QRTFont* font = QRTFont::sGetFont("LINE.font");

    /// Pairs of points; empty: it stays a plain line.
    std::vector<QRTMathPoint2Df> Apply(const QRT2DLineGP& line, char16_t letter, float tolerance = 1)
    {
        // It must stay null on failure and be set on success; the expectation below ties the two
        // together.
        QRT2DLineGP* result = nullptr;
        const HRESULT code = Vis2DLineTypeServices::Apply2DLineType(line, letter, Height, font, result, tolerance);
        EXPECT_EQ(SUCCEEDED(code), result != nullptr);
        std::vector<QRTMathPoint2Df> points;
        if (!result)
            return points;
        float* numbers;
        int count, kind;
        result->Get(&numbers, &count, &kind);
        EXPECT_EQ(kind, QRT2DLineGP::Segments);
        // The points are copied before the release, so nothing depends on how long the line's own
        // array lives.
        for (int i = 0; i < count; ++i)
            points.emplace_back(numbers + 2 * i);
        result->Release();
        return points;
    }
};

TEST_F(LetteredLines, HaveWholeLettersFromEndToEnd)
{
    ASSERT_NE(font, nullptr) << "the library brings it";
    const float ends[] = {10, 5, 40, 5};
    auto* line = new QRT2DLineGP(ends, 2, 1, QRT2DLineGP::Segments);
    const std::vector<QRTMathPoint2Df> points = Apply(*line, Ticks);
    ASSERT_FALSE(points.empty());
    const auto [left, right] = std::ranges::minmax(points, {}, &QRTMathPoint2Df::x);
    EXPECT_NEAR(left.x, 10, 1e-3);
    EXPECT_NEAR(right.x, 40, 1e-3);
    const auto [low, high] = std::ranges::minmax(points, {}, &QRTMathPoint2Df::y);
    // The line lies at y = 5, so strokes that reach equally far to both sides add up to 10.
    EXPECT_NEAR(low.y + high.y, 10, 1e-3) << "the line runs through their middle";
    EXPECT_TRUE(Apply(*line, Ticks, 0).empty());

    // The line is 1e9 long and the letters are 4 high; the service has to refuse instead of
    // filling memory.
    const float endless[] = {0, 0, 1e9f, 0};
    auto* longest = new QRT2DLineGP(endless, 2, 1, QRT2DLineGP::Segments);
    EXPECT_TRUE(Apply(*longest, Ticks).empty()) << "more letters than anybody sees";
    line->Release();
    longest->Release();
}

TEST_F(LetteredLines, FollowCurves)
{
    constexpr double Turn = 6.283185307179586;
    auto* circle = new QRT2DArcEllipseGP(QRTMathPoint2D(7, 3), 20, 20, 0, Turn, 0, 0, 0);
    QRT2DLineGP* polyline = nullptr;
    ASSERT_EQ(Vis2DLineTypeServices::GetPolylineFromEllipse(circle, polyline, 1), S_OK);
    const std::vector<QRTMathPoint2Df> points = Apply(*polyline, TwoLines);
    ASSERT_FALSE(points.empty());
    // Both start beyond what the radius of 20 can give, so the first point replaces them.
    float inner = 100, outer = 0;
    for (const QRTMathPoint2Df point : points) {
        const float radius = std::hypot(point.x - 7, point.y - 3);
        inner = std::min(inner, radius);
        outer = std::max(outer, radius);
    }
    // Distances of 20 - d and 20 + d add up to 40 for any d. The bare circle would pass this too,
    // so the next check asks for a gap between them.
    EXPECT_NEAR(inner + outer, 40, 0.05) << "one line inside, one outside";
    EXPECT_GT(outer - inner, 0.5);

    auto* tiny = new QRT2DArcEllipseGP(QRTMathPoint2D(7, 3), 1e-5, 1e-5, 0, Turn, 0, 0, 0);
    // It starts as a valid pointer to show that a failure sets it to null; polyline still holds
    // the object for the release.
    QRT2DLineGP* none = polyline;
    EXPECT_EQ(Vis2DLineTypeServices::GetPolylineFromEllipse(tiny, none, 1), E_FAIL);
    EXPECT_EQ(none, nullptr);
    for (QRTGraphicPrimitive* gp : {static_cast<QRTGraphicPrimitive*>(circle), static_cast<QRTGraphicPrimitive*>(tiny),
                                    static_cast<QRTGraphicPrimitive*>(polyline)})
        gp->Release();
}

} // namespace
