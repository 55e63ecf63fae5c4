/*
 * Draws marks into a Render that records coordinates, text and image format instead of painting,
 * and compares these with values worked out by hand. The fixture supplies a fixed view and two
 * helpers: Draw clears the recorded points and text and draws one mark, Reread sends a mark
 * through a stream into another one. Many tests chain the two, so that a mark is judged by what it
 * draws after it has been read.
 */
#include "foundation/QRTRender.h"
#include "images/QRTPixelImage.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DArcCircleGP.h"
#include "primitives3d/QRT3DArrowGP.h"
#include "primitives3d/QRT3DFixedArrowGP.h"
#include "primitives3d/QRT3DFixedPlanGP.h"
#include "primitives3d/QRT3DImagePixelGP.h"
#include "settings/QRTVisualizationSettings.h"
#include "streams/QRTStreamer.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <memory>

// Marks that are worked out for every picture: arcs, arrows, planes, texts and images

using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

namespace {

// Stands in for a real renderer. The overrides assign rather than append, so a test sees just the
// last call of each kind.
class Render : public QRTRender
{
public:
    using QRTRender::QRTRender;

    void ImmediateDraw3DPolyline(const float* coordinates, int count, TessFlag) override
    {
        points.assign(coordinates, coordinates + 3 * count);
    }
    void ImmediateDraw3DAnnotationText(const float* point, const QRTUnicodeString& string, QRTAnchorPoint, float,
                                       int) override
    {
        place.assign(point, point + 3);
        text = string.ConvertToString().ConvertToChar();
    }
    void ImmediateDraw3DImagePixel(const float*, const QRTPixelImage* image, int dx, int dy, int) override
    {
        format = image->GetFormat();
        // The same field holds two values here, the offsets of the image, but three coordinates
        // after a text.
        place = {static_cast<float>(dx), static_cast<float>(dy)};
    }
    // Answers by the first argument alone. A test moves seenFrom to either side of a mark's size,
    // and the default lets practically everything through.
    int IsDrawable(float x, float, float) override { return x > seenFrom; }

    std::vector<float> points, place;
    std::string text;
    QRTPixelImageFormat format = QRTPixelsNone;
    float seenFrom = -1e9f;
};

class Marks : public testing::Test
{
protected:
    // Leaves place and format as they were, so a test that expects no image to be drawn has to
    // reset format itself.
    void Draw(QRTDynamicGP& mark)
    {
        render.points.clear();
        render.text.clear();
        mark.ImmediateDraw(render, &view, nullptr);
    }
    // Version and light mode are set before writing, and the reading uses the same stream. The
    // number 4711 behind the record must come back intact, which shows that UnStream consumed
    // exactly as much as Stream wrote.
    template <class T>
    void Reread(T& written, T& read, int version = 1101910, unsigned light = 0)
    {
        QRTStreamer stream;
        stream.SetCurrentVersion(version);
        stream.SetLightDataStreaming(light);
        written.Stream(stream, 0);
        stream.WriteLong(4711);
        stream.Reset();
        read.UnStream(stream);
        int mark;
        stream.ReadLong(mark);
        EXPECT_EQ(mark, 4711);
    }

    // Has to be declared before render, which is constructed from it.
    QRTSupport support{100, 100, nullptr};
    Render render{support};
    // The viewer stands at z = 10 and looks down the z axis, with y up, so marks in the xy plane
    // face the viewer.
    QRT3DViewpoint view{QRTMathPointf(0, 0, 10),
                        QRTMathDirectionf(0, 0, -1),
                        QRTMathDirectionf(0, 1, 0),
                        1,
                        100,
                        QRTParallelProjection,
                        10};
};

} // namespace

TEST_F(Marks, ArcsHaveAsManyPointsAsTheirAccuracyAsks)
{
    // The mode outlives the test, so the old value is put back at the end.
    const int mode = QRTGet3DAccuracyMode();
    QRTSet3DAccuracyMode(0);
    constexpr float Turn = 6.2831853f;
    QRT3DArcCircleGP circle({1, 0, 0}, {0, 0, 1}, 10, {1, 0, 0}, 0, Turn, 0);
    Draw(circle);
    // Three floats per point. The arc starts at centre plus radius, 1 + 10 = 11, and after a full
    // turn its last point lies there again.
    ASSERT_EQ(render.points.size(), 52 * 3u);
    EXPECT_THAT(std::vector(render.points.begin(), render.points.begin() + 3), ElementsAre(11, 0, 0));
    EXPECT_NEAR(render.points[52 * 3 - 3], 11, 1e-5);

    circle.Modify({0, 0, 0}, {0, 0, 1}, 10, 10, {1, 0, 0}, 0, Turn / 2, 1);
    Draw(circle);
    // Half the turn, yet more points: the last argument went from 0 to 1 and asks for a finer arc.
    EXPECT_EQ(render.points.size(), 202 * 3u);
    // The radius is 10, so 9.5 lets the circle be drawn and 10.5 does not.
    render.seenFrom = 9.5f;
    EXPECT_TRUE(circle.DetailCulling(&render));
    render.seenFrom = 10.5f;
    EXPECT_FALSE(circle.DetailCulling(&render));

    // From three quarters over the full turn to one quarter, and an ellipse that is flat along its axis
    QRT3DArcEllipseGP flat({0, 0, 0}, {0, 0, 1}, 0, 5, {1, 0, 0}, Turn * 0.75f, Turn / 4, 0), read;
    Reread(flat, read);
    Draw(read);
    ASSERT_FALSE(render.points.empty());
    // The arc starts at three quarters of a turn, where y is -5, and runs through zero to one
    // quarter, where y is 5. The indices pick the y of the first and of the last point.
    EXPECT_NEAR(render.points[1], -5, 1e-4);
    EXPECT_NEAR(render.points[render.points.size() - 2], 5, 1e-4);
    // One radius is 0, and a division by it would show up here as infinity or NaN.
    for (const float coordinate : render.points)
        EXPECT_TRUE(std::isfinite(coordinate));
    QRT3DArcEllipseGP empty;
    Draw(empty);
    EXPECT_TRUE(render.points.empty());
    QRTSet3DAccuracyMode(mode);
}

/// Those of a model in metres are smaller than the fixed accuracy, or not much larger.
TEST_F(Marks, SmallArcsAreRoundWithAFixedAccuracyToo)
{
    const int mode = QRTGet3DAccuracyMode();
    QRTSet3DAccuracyMode(1);
    // The number of points must not depend on the radius, even in this mode.
    for (const float radius : {0.0005f, 0.03f, 0.05f, 1.f}) {
        QRT3DArcCircleGP circle({0, 0, 0}, {0, 0, 1}, radius, {1, 0, 0}, 0, 6.2831853f, 0);
        Draw(circle);
        EXPECT_EQ(render.points.size(), 52 * 3u) << radius;
    }
    QRTSet3DAccuracyMode(mode);
}

TEST_F(Marks, ArrowsLieFlatBeforeTheViewer)
{
    QRT3DArrowGP arrow({0, 0, 0}, {1, 0, 0}, 10, 5, 1);
    char label[] = "x";
    arrow.AssociateText(label);
    Draw(arrow);
    // The offset of 1 moves the start to x = 1. The shaft ends at 1 + 10 - 5 = 6 and the tip is at
    // 11. The head spreads to 1 on either side, and the line returns to the end of the shaft.
    EXPECT_THAT(render.points, ElementsAre(1, 0, 0, 6, 0, 0, 6, 1, 0, 11, 0, 0, 6, -1, 0, 6, 0, 0));
    EXPECT_EQ(render.text, "x");
    EXPECT_THAT(render.place, ElementsAre(6, 3, 0));

    QRT3DArrowGP read;
    Reread(arrow, read);
    QRTMathPointf origin;
    QRTMathDirectionf direction, side;
    int length, head, offset;
    char* text;
    read.Get(origin, direction, side, length, head, offset, text);
    // Length and head survive the stream; the offset of 1 does not and reads as 0.
    EXPECT_THAT((std::vector{length, head, offset}), ElementsAre(10, 5, 0));
    EXPECT_STREQ(text, "x");
    // Get hands out a string that the caller has to release with free.
    std::free(text);

    // Points straight along the line of sight, so there is no direction in which it could lie flat
    // before the viewer, and nothing is drawn.
    QRT3DArrowGP away({0, 0, 0}, {0, 0, -1}, 10, 5, 1);
    Draw(away);
    EXPECT_TRUE(render.points.empty());
    // A null viewpoint must be survived; the call itself is the check.
    away.ImmediateDraw(render, nullptr, nullptr);

    QRT3DFixedArrowGP fixed({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 12);
    Draw(fixed);
    const float millimetre = render.GetMMFromModelRatio(QRTMathPointf());
    ASSERT_EQ(render.points.size(), 18u);
    // Sizes are in millimetres on the output, hence the ratio. Index 9 is the x of the fourth
    // point, the tip at 12, and index 3 that of the second, the end of the shaft at 10.
    EXPECT_NEAR(render.points[9], 12 * millimetre, 1e-4);
    EXPECT_NEAR(render.points[3], 10 * millimetre, 1e-4);
    const QRT2DViewpoint drawing;
    // Cleared by hand, because the mark is drawn here without the help of Draw.
    render.points.clear();
    fixed.ImmediateDraw(render, &drawing, nullptr);
    EXPECT_TRUE(render.points.empty());
}

TEST_F(Marks, PlanesKeepTheirSizeAndTravelWithTheGeometry)
{
    QRT3DFixedPlanGP plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10), read;
    // The size of 10 is the diagonal: a corner lies 5 millimetres from the centre, which makes
    // each coordinate 5 * sqrt(0.5). The square repeats its first corner to close the line.
    const float millimetre = render.GetMMFromModelRatio(QRTMathPointf()), corner = 5 * millimetre * std::sqrt(0.5f);
    const std::vector<float> square = {corner, corner,  0,      corner, -corner, 0,      -corner, -corner,
                                       0,      -corner, corner, 0,      corner,  corner, 0};
    Draw(plane);
    EXPECT_THAT(render.points, Pointwise(FloatNear(1e-4f), square));
    // In these combinations of version and light mode the geometry itself travels in the record.
    for (const auto& [version, light] : {std::pair{1100900, 0u}, {1101400, 0u}, {1101910, 1u}}) {
        plane.SetVisuMode(0);
        Reread(plane, read, version, light);
        Draw(read);
        EXPECT_THAT(render.points, Pointwise(FloatNear(1e-4f), square)) << version;
    }
    QRT3DFixedPlanGP untouched;
    Reread(plane, untouched);
    Draw(untouched);
    // With the newest version and no light data the size does not arrive, so the first corner
    // stays at 0.
    EXPECT_EQ(render.points[0], 0);

    int created = 0;
    plane.SetVisuMode(1);
    read.SetVizPrimitive(plane.GetVizPrimitive(created), 0);
    Draw(read);
    // Three points instead of the five of the square: the plane now draws in the other mode, with
    // the primitive taken from the first plane.
    EXPECT_EQ(render.points.size(), 9u);
    EXPECT_TRUE(read.IsAKindOf("QRTBaseUnknown"));
}

TEST_F(Marks, TextsKeepTheirCharacters)
{
    QRT3DAnnotationTextGP text({1, 2, 3}, QRTUnicodeString("aéb"), QRTAnchorTop, 4, 5), read;
    // A text that was only default constructed draws an empty string.
    Draw(read);
    EXPECT_EQ(render.text, "");
    Reread(text, read);
    Draw(read);
    EXPECT_EQ(render.text, "aéb");
    EXPECT_THAT(render.place, ElementsAre(1, 2, 3));
    render.seenFrom = 2;
    EXPECT_FALSE(read.DetailCulling(&render));

    QRTStreamer damaged;
    damaged.SetCurrentVersion(1101910);
    text.Stream(damaged, 0);
    // In UTF-8 the string takes four bytes, so the fifth byte from the end is its length.
    damaged.SetCurrentPosition(damaged.GetLength() - 5);
    damaged.WriteUChar(200); // more bytes than follow
    damaged.Reset();
    read.UnStream(damaged);
    EXPECT_TRUE(damaged.IsCorrupted());
    Draw(read);
    // The mark held a valid text before, which must not survive the failed reading.
    EXPECT_EQ(render.text, "");
}

TEST_F(Marks, ImagesAreKeptInGreyOrColour)
{
    const auto bits = QRTMake<QRTPixelImage>(3, 2, QRTPixelsBilevel);
    QRT3DImagePixelGP image({0, 0, 0}, bits.Get(), 7, 8), read, older;
    // Making the mark must leave the caller's image in its own format, although the mark later
    // draws it as RGBA.
    EXPECT_EQ(bits->GetFormat(), QRTPixelsBilevel);
    Reread(image, read);
    Draw(read);
    EXPECT_EQ(render.format, QRTPixelsRGBA);
    EXPECT_THAT(render.place, ElementsAre(7, 8));
    // Draw does not reset the format, and the value from the drawing before would hide that
    // nothing is drawn after a round trip in this older version.
    render.format = QRTPixelsNone;
    Reread(image, older, 1101719);
    Draw(older);
    EXPECT_EQ(render.format, QRTPixelsNone);
}
