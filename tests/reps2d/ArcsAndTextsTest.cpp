/*
 * Checks arcs, ellipses and annotation texts by what they draw. The render used here keeps the
 * arguments of the last polyline, polygon or text call in plain fields, and the tests draw a rep
 * or a primitive and compare those fields with worked-out values. A later drawing overwrites what
 * an earlier one left, so comparing two drawings needs a copy of the first. Two tests send
 * primitives through a stream before they draw them.
 */
#include "foundation/QRTRepRender.h"
#include "primitives2d/QRT2DAnnotationTextGP.h"
#include "reps2d/QRT2DAnnotationTextRep.h"
#include "reps2d/QRT2DArcCircleRep.h"
#include "streams/QRTStreamer.h"
#include "support/QRTSupport.h"
#include "system/QRTUnicodeString.h"

#include <gmock/gmock.h>

#include <cmath>
#include <numbers>

using testing::ElementsAre;

namespace {

/// Takes what is drawn at once, wherever it lies.
class Paper : public QRTRepRender
{
public:
    explicit Paper(const QRTSupport& support) : QRTRepRender(support) {}

    using QRTRepRender::IsDrawable;
    int IsDrawable(const QRTGraphicAttributeSet&) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet&, const QRT2DBoundingBox&, const QRTRep&) override { return 1; }
    // The primitive gets this render back, so its immediate calls land in the overrides below.
    void DrawDynamicGP(QRTDynamicGP& primitive) override { primitive.ImmediateDraw(*this, nullptr, nullptr); }
    void ImmediateDraw2DPolyline(const float* given, int count, TessFlag) override
    {
        // The count is in points of two floats each, hence twice as many numbers.
        points.assign(given, given + 2 * count);
        isArea = false;
    }
    void ImmediateDraw2DPolygon(const float* given, int count, int, int, const int*, const int*, const int*,
                                TessFlag) override
    {
        points.assign(given, given + 2 * count);
        isArea = true;
    }
    void ImmediateDraw2DAnnotationText(const float*, const QRTUnicodeString& given, QRTAnchorPoint, float, int,
                                       const QRTGraphicAttributeSet* textAttributes,
                                       const QRTGraphicAttributeSet*) override
    {
        text = given.ConvertToString();
        // A colour of 0 stands for a text that came without attributes.
        color = textAttributes ? textAttributes->GetColor() : 0;
    }

    std::vector<float> points;
    bool isArea = false;
    std::string text;
    unsigned color = 0;
};

struct Drawings : testing::Test
{
    QRTSupport support{100, 100, nullptr};
    Paper paper{support};
    const float centre[2] = {10, 20};
};

constexpr float Pi = std::numbers::pi_v<float>;

} // namespace

TEST_F(Drawings, ArcsRunCounterClockwiseFromTheirStart)
{
    QRT2DArcCircleRep arc(centre, 4, 0, Pi / 2, 0, 1);
    arc.DrawShading(paper, 0);
    // A reference, not a copy: after the second drawing it shows the new arc.
    const std::vector<float>& points = paper.points;
    ASSERT_EQ(points.size(), 2 * 102u) << "a quarter of 400 segments";
    EXPECT_FALSE(paper.isArea);
    EXPECT_FLOAT_EQ(points[0], 14);
    EXPECT_FLOAT_EQ(points[1], 20);
    EXPECT_NEAR(points[points.size() - 2], 10, 1e-5);
    EXPECT_FLOAT_EQ(points.back(), 24);

    const float other[] = {0, 0};
    arc.Modify(other, 1);
    arc.DrawShading(paper, 0);
    EXPECT_FLOAT_EQ(points[0], 1);
    float xMin, xMax, yMin, yMax;
    arc.GetBoundingElement().GetParameter(&xMin, &xMax, &yMin, &yMax);
    // The sides are 10 - 4, 10 + 4, 20 - 4 and 20 + 4: room for the whole circle as it was built,
    // neither cut down to the drawn quarter nor changed by Modify.
    EXPECT_THAT((std::array{xMin, xMax, yMin, yMax}), ElementsAre(6, 14, 16, 24));
}

TEST_F(Drawings, ATurnedEllipseMayBoundAnArea)
{
    QRT2DArcEllipseRep ellipse(centre, 4, 2, 0, 2 * Pi, Pi / 2, 1, 0);
    ellipse.DrawShading(paper, 0);
    EXPECT_TRUE(paper.isArea);
    ASSERT_GT(paper.points.size(), 8u);
    // Unturned, the ellipse starts 4 to the right of its centre; the quarter turn puts that point
    // above it, at (10, 24).
    EXPECT_NEAR(paper.points[0], 10, 1e-5);
    EXPECT_FLOAT_EQ(paper.points[1], 24);
}

TEST_F(Drawings, ArcsComeBackFromAStream)
{
    // The second arc starts with other values, so equal drawings can only come from the stream.
    QRT2DArcCircleGP arc(QRTMathPoint2D(1, 2), 3, -Pi / 2, Pi / 2, 1, 1), read(QRTMathPoint2D(), 9, 1, 2, 0, 0);
    QRTStreamer stream;
    arc.Stream(stream, 0);
    stream.Reset();
    read.UnStream(stream);
    EXPECT_FALSE(stream.IsCorrupted());
    arc.Draw(paper);
    const std::vector<float> expected = paper.points;
    read.Draw(paper);
    EXPECT_EQ(paper.points, expected);
    EXPECT_FLOAT_EQ(expected[1], -1) << "the lowest point first";
}

TEST_F(Drawings, TextsTakeAttributesOnlyWithAnOption)
{
    QRTGraphicAttributeSet red;
    red.SetColor(7);
    for (const int option : {0, 1}) {
        QRT2DAnnotationTextRep rep(centre, QRTUnicodeString("42 mm"), QRTAnchorBase, 3, option, &red, nullptr);
        QRT2DAnnotationTextRep copy(rep);
        copy.DrawShading(paper, 0);
        EXPECT_EQ(paper.text, "42 mm");
        // Both passes hand in the red attributes, but only option 1 lets their colour reach the
        // render.
        EXPECT_EQ(paper.color, option ? 7u : 0u);
    }
}

TEST_F(Drawings, OldStreamsLeaveTextsOut)
{
    QRTGraphicAttributeSet red;
    red.SetColor(7);
    QRT2DAnnotationTextGP text(QRTMathPoint2Df(1, 2), QRTUnicodeString("42 mm"), QRTAnchorBase, 3, 1, &red, nullptr);
    QRTStreamer old, stream;
    old.SetCurrentVersion(1101800);
    text.Stream(old, 1);
    // For this version the text leaves a record of length 1 instead of its contents.
    EXPECT_EQ(old.GetLength(), 1u);

    text.Stream(stream, 0);
    stream.Reset();
    QRT2DAnnotationTextGP read;
    read.UnStream(stream);
    read.ImmediateDraw(paper, nullptr, nullptr);
    EXPECT_EQ(paper.text, "42 mm");
    EXPECT_EQ(paper.color, 7u);
}
