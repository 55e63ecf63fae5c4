/*
 * Checks 2D primitives by turning their drawing into data. The log render adds one entry for each
 * call that reaches its overrides, with a name and the numbers passed, and Of returns the entries
 * of a single primitive. A table of kinds offers a filled and an empty primitive of each sort, and
 * the stream tests run through all of it, with whole and with damaged records. The other tests
 * build their own primitives for one matter each, such as line lengths, reversed routes, the
 * accuracy of curves, printing and symbols.
 */
#include "foundation/QRTRepRender.h"
#include "images/QRTPixelImage.h"
#include "primitives2d/QRT2DArrowSymbolGP.h"
#include "primitives2d/QRT2DFixedArrowGP.h"
#include "primitives2d/QRT2DImagePixelGP.h"
#include "primitives2d/QRT2DLineGeometryGP.h"
#include "primitives2d/QRT2DMarkerGP.h"
#include "primitives2d/QRT2DNurbsGP.h"
#include "primitives2d/QRT2DPerforatedPolygonGP.h"
#include "primitives2d/QRT2DPolyBezierGP.h"
#include "primitives2d/QRT2DPolyPolygonGP.h"
#include "primitives2d/QRT2DRectangleGP.h"
#include "settings/QRTVisualizationSettings.h"
#include "streams/QRTStreamer.h"
#include "support/QRTSupport.h"
#include "system/QRTUnicodeString.h"

#include <gmock/gmock.h>

#include <cmath>
#include <functional>
#include <numbers>

// What drawings are made of: what it draws, and that streams bring it back

using testing::ElementsAre;

namespace {

/// Notes what is drawn.
class Log : public QRTRepRender
{
public:
    explicit Log(const QRTSupport& support) : QRTRepRender(support) {}

    struct Entry
    {
        std::string what;
        std::vector<float> numbers;
        // Numbers must be equal exactly, without a tolerance.
        bool operator==(const Entry&) const = default;
    };
    const std::vector<Entry>& Of(QRTGraphicPrimitive& primitive) ///< until the next one
    {
        entries.clear();
        primitive.Draw(*this);
        return entries;
    }

    // Handing over this render brings the primitive's immediate calls back to the overrides below.
    void DrawDynamicGP(QRTDynamicGP& primitive) override { primitive.ImmediateDraw(*this, nullptr, nullptr); }
    void SetForeground(const int& index) override { entries.push_back({"colour", {static_cast<float>(index)}}); }
    // The value goes into the name, since a float can't hold every 32-bit number exactly.
    void SetForegroundRGBA(int rgba) override { entries.push_back({"rgba " + std::to_string(rgba), {}}); }
    void ImmediateDraw2DMarker(const float* points, int count, QRTSymbolType symbol) override
    {
        entries.push_back({"marks " + std::to_string(symbol), {points, points + 2 * count}});
    }
    void ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag flag) override
    {
        // Kind and flag are part of the name, so a line that comes back with another kind counts
        // as different.
        entries.push_back({"line " + std::to_string(kind) + ' ' + std::to_string(flag), {points, points + 2 * count}});
    }
    void ImmediateDraw2DPolygon(const float* points, int count, int fill, int groups, const int* types,
                                const int* sizes, const int* indices, TessFlag) override
    {
        Entry entry{fill ? "area" : "outline", {points, points + 2 * count}};
        // The indices of all groups lie one after another, and first is where the current group
        // begins: with sizes of 4 and 4 it is 0, then 4. Without groups only the points are noted.
        for (int i = 0, first = 0; i < groups; first += sizes[i++]) {
            entry.what += ' ' + std::to_string(types[i]);
            for (int k = 0; k < sizes[i]; ++k)
                entry.numbers.push_back(static_cast<float>(indices[first + k]));
        }
        entries.push_back(entry);
    }
    void ImmediateDraw2DAnnotationText(const float* point, const QRTUnicodeString& text, QRTAnchorPoint, float, int,
                                       const QRTGraphicAttributeSet*, const QRTGraphicAttributeSet*) override
    {
        entries.push_back({text.ConvertToString().ConvertToChar(), {point, point + 2}});
    }
    void ImmediateDraw2DImagePixel(const float* point, const QRTPixelImage* image, int alphaMode, int x, int y) override
    {
        int width, height;
        image->GetSize(width, height);
        // The size of the image is noted, its pixels are not.
        std::vector<float> numbers = {point[0], point[1]};
        for (const int number : {alphaMode, x, y, width, height})
            numbers.push_back(static_cast<float>(number));
        entries.push_back({"image", numbers});
    }

    std::vector<Entry> entries;
};

struct Primitives2D : testing::Test
{
    QRTSupport support{100, 100, nullptr};
    Log log{support};
};

// The second array holds two outlines of four points each, the smaller inside the larger;
// twoSquares tells where to cut it.
const float square[] = {0, 0, 10, 0, 10, 10, 0, 10}, squares[] = {0, 0, 10, 0, 10, 10, 0, 10, 2, 2, 4, 2, 4, 4, 2, 4};
const int twoSquares[] = {4, 4};
// Four control points of order 4 need 4 + 4 = 8 knots. With weights of 1 the spline is an ordinary
// cubic curve.
const float wave[] = {0, 0, 5, 10, 10, -10, 15, 0}, ones[] = {1, 1, 1, 1}, knots[] = {0, 0, 0, 0, 1, 1, 1, 1};
const float at[] = {3, 4}, along[] = {0, 2};

QRTGraphicPrimitive* MakeArrow()
{
    auto* const arrow = new QRT2DFixedArrowGP(QRTMathPoint2Df(at), QRTMathDirection2Df(0, 1), 10, 3, 0.5f, 1);
    arrow->AssociateText("A");
    return arrow;
}

QRTGraphicPrimitive* MakeImage()
{
    // The ref made here ends with this statement, so from then on the image lives through the
    // primitive.
    return new QRT2DImagePixelGP(at, QRTMake<QRTPixelImage>(3, 2, QRTPixelsRGB).Get(), 0, 5, 6, 0);
}

struct Kind
{
    const char* what;
    // Both must make the same class, since the empty one reads what the other has written.
    std::function<QRTGraphicPrimitive*()> make, makeEmpty;
    int firstVersion = 0; ///< older streams say that there is none
};
// A new row brings a primitive into both stream tests. The version is given where a stream of
// 1101800 gets only a record of length 1; the other rows must write more than that.
const Kind kinds[] = {
    {"line", [] { return new QRT2DLineGP(square, 4, 1, 2); }, [] { return new QRT2DLineGP; }},
    {"segment", [] { return new QRT2DLineGP(square, 2, 1, 0); }, [] { return new QRT2DLineGP; }},
    {"marks", [] { return new QRT2DMarkerGP(square, 4, QRTSymbolDisc); }, [] { return new QRT2DMarkerGP; }},
    {"rectangle", [] { return new QRT2DRectangleGP(square, square + 4, 0); }, [] { return new QRT2DRectangleGP; }},
    {"area", [] { return new QRT2DPolygonGP(square, 4, 1); }, [] { return new QRT2DPolygonGP; }},
    {"outline", [] { return new QRT2DPolygonGP(square, 4, 0); }, [] { return new QRT2DPolygonGP; }},
    {"area with a hole", [] { return new QRT2DPerforatedPolygonGP(2, twoSquares, squares); },
     [] { return new QRT2DPerforatedPolygonGP; }},
    {"several areas", [] { return new QRT2DPolyPolygonGP(squares, 2, twoSquares, 1, 0); },
     [] { return new QRT2DPolyPolygonGP; }, 1101810},
    {"several outlines", [] { return new QRT2DPolyPolygonGP(squares, 2, twoSquares, 0, 0); },
     [] { return new QRT2DPolyPolygonGP; }, 1101810},
    {"spline", [] { return new QRT2DNurbsGP(4, wave, 4, knots, 8, 0, 1, ones, 1); }, [] { return new QRT2DNurbsGP; },
     1101810},
    {"cubic curves", [] { return new QRT2DPolyBezierGP(wave, 4, 1); }, [] { return new QRT2DPolyBezierGP; }, 1101810},
    {"symbol", [] { return new QRT2DSymbolGP(at, 4, QRTSymbolHollowSquare, 1); }, [] { return new QRT2DSymbolGP; }},
    {"arrow head", [] { return new QRT2DArrowSymbolGP(at, along, 4, 0.5f, QRTSymbolFilledHead, 1); },
     [] { return new QRT2DArrowSymbolGP; }},
    {"arrow", MakeArrow, [] { return new QRT2DFixedArrowGP; }, 1101810},
    {"image", MakeImage, [] { return new QRT2DImagePixelGP; }, 1101810},
};

float GetDistance(const float* point, const float* a, const float* b)
{
    // The cross product divided by the length gives the distance from the endless line through a
    // and b, not from the piece between them. For (3, 4) and a line from (0, 0) to (10, 0) that is
    // 40 / 10 = 4. If a and b coincide, the answer is 0 instead of a division by zero.
    const float x = b[0] - a[0], y = b[1] - a[1], length = std::hypot(x, y);
    return length > 0 ? std::abs((point[0] - a[0]) * y - (point[1] - a[1]) * x) / length : 0;
}

} // namespace

TEST_F(Primitives2D, ComeBackFromStreams)
{
    for (const Kind& kind : kinds) {
        const QRTRef<QRTGraphicPrimitive> primitive = QRTRef<QRTGraphicPrimitive>::Take(kind.make()),
                                          read = QRTRef<QRTGraphicPrimitive>::Take(kind.makeEmpty());
        // 0 keeps the version that a new stream starts with. The second pass reads into a
        // primitive that is already filled, so old contents have to give way.
        for (const int version : {0, 1101840}) {
            QRTStreamer stream;
            if (version)
                stream.SetCurrentVersion(version);
            primitive->Stream(stream, 0);
            stream.Reset();
            read->UnStream(stream);
            EXPECT_FALSE(stream.IsCorrupted()) << kind.what;
            // This has to be a copy: the next call of Of clears the list, and a reference would
            // then compare the second drawing with itself.
            const auto expected = log.Of(*primitive);
            EXPECT_FALSE(expected.empty()) << kind.what;
            EXPECT_TRUE(log.Of(*read) == expected) << kind.what << ", version " << version;
        }
        QRTStreamer old;
        old.SetCurrentVersion(1101800);
        primitive->Stream(old, 1);
        EXPECT_EQ(old.GetLength() == 1, kind.firstVersion > 1101800) << kind.what;
    }
}

/// Numbers that say more than the stream holds, and indices of points that aren't there.
TEST_F(Primitives2D, DamagedRecordsLeaveThemHarmless)
{
    for (const Kind& kind : kinds) {
        const auto primitive = QRTRef<QRTGraphicPrimitive>::Take(kind.make());
        QRTStreamer whole;
        primitive->Stream(whole, 0);
        const int length = static_cast<int>(whole.GetLength());
        std::vector<char> bytes(length);
        whole.Reset();
        whole.ReadData(bytes.data(), length);
        // One byte at a time is replaced by each of three values. The limit of 200 places keeps
        // long records from taking too much time.
        for (int place = 0; place < std::min(length, 200); ++place)
            for (const char damage : {'\x7F', '\xFF', '\0'}) {
                std::vector<char> damaged = bytes;
                damaged[place] = damage;
                QRTStreamer stream;
                stream.WriteData(damaged.data(), length);
                stream.Reset();
                const auto read = QRTRef<QRTGraphicPrimitive>::Take(kind.makeEmpty());
                // Whether the stream reports damage isn't asked, as some changed bytes still make
                // a valid record. The test is that reading and drawing come to an end.
                read->UnStream(stream);
                // Drawing matters because wrong counts or indices may do harm only when the points
                // are fetched.
                log.Of(*read);
            }
    }
}

TEST_F(Primitives2D, LinesOfAMillionUnitsAreUnbounded)
{
    // The cases fit a limit of 1,000,000 times the tolerance: at 0.5 it would be 500,000, which
    // lies between the two last lengths.
    struct Case
    {
        const char* what;
        float length;
        int count;
        float tolerance;
        TessFlag expected;
    } cases[] = {
        {"just longer", 1000001, 2, 1, QRTTessUnbounded},
        {"shorter", 999999, 2, 1, QRTTessOrdinary},
        {"three points", 2000000, 3, 1, QRTTessOrdinary},
        {"long for a finer scale", 600000, 2, 0.5f, QRTTessUnbounded},
        {"short there too", 400000, 2, 0.5f, QRTTessOrdinary},
    };
    for (const Case& c : cases) {
        // The count decides how many of the three points are used. With the third one the line is
        // ordinary even at 2,000,000.
        const float points[] = {0, 0, c.length, 0, 0, 0};
        EXPECT_EQ(QRT2DLineGP(points, c.count, 1, 1).GetTessStatus(c.tolerance), c.expected) << c.what;
    }
    QRT2DLineGP line(square, 2, 1, 0);
    line.SetTessStatus(QRTTessCurve);
    // A status set by hand wins over the computed one, which would be ordinary for a length of 10.
    EXPECT_EQ(line.GetTessStatus(0.5f), QRTTessCurve);
}

TEST_F(Primitives2D, OwnLinesRunTheOtherWay)
{
    // The last argument is the kind, pairs for 0 and one route for 1. The third one is 0 only for
    // a line that works on the caller's array, which must not be changed.
    QRT2DLineGP pairs(square, 4, 1, 0), way(square, 3, 1, 1), callers(square, 4, 0, 1);
    for (QRT2DLineGP* line : {&pairs, &way, &callers})
        line->ReverseLineRoute();
    // Each pair is turned round in its place; the order of the pairs stays.
    EXPECT_THAT(log.Of(pairs)[0].numbers, ElementsAre(10, 0, 0, 0, 0, 10, 10, 10));
    EXPECT_THAT(log.Of(way)[0].numbers, ElementsAre(10, 10, 10, 0, 0, 0));
    EXPECT_THAT(log.Of(callers)[0].numbers, testing::ElementsAreArray(square));

    const float tangents[] = {1, 0, 0, 1};
    QRT2DLineGeometryGP curve(square, 3, tangents, 1, 1);
    curve.ReverseLineRoute();
    QRTMathDirection2Df start, end;
    curve.GetExtremityTangents(start, end);
    // The old end tangent (0, 1) becomes the start and changes its sign, since the curve now
    // leaves where it used to arrive.
    EXPECT_EQ(start, QRTMathVector2Df(0, -1));
    EXPECT_EQ(end, QRTMathVector2Df(-1, 0));
}

/// A full circle as a rational spline, and a wave that bends both ways.
TEST_F(Primitives2D, CurvesHoldTheirAccuracyWithFewPoints)
{
    constexpr float Side = 0.70710678f;
    // The nine points go round a square, and the corners weigh 0.7071, which bends each quarter
    // into an exact arc. Order 3 and nine points need 12 knots.
    const float circle[] = {1, 0, 1, 1, 0, 1, -1, 1, -1, 0, -1, -1, 0, -1, 1, -1, 1, 0};
    const float weights[] = {1, Side, 1, Side, 1, Side, 1, Side, 1}, turns[] = {0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 4};
    QRT2DNurbsGP round(3, circle, 9, turns, 12, 0, 4, weights, 1);
    const auto& points = log.Of(round).at(0).numbers;
    // The bound follows the accuracy mode in force, so the test doesn't depend on which one is
    // set.
    const float accuracy = QRTGet2DAccuracyMode() == 0
                               ? QRTGet2DProportionnalAccuracy() * std::numbers::sqrt2_v<float> / 100
                               : QRTGet2DFixedAccuracy();
    for (std::size_t i = 0; i + 3 < points.size(); i += 2) {
        EXPECT_NEAR(std::hypot(points[i], points[i + 1]), 1, 1e-5);
        // The middle of a chord is where it lies farthest inside the circle; 1 minus its distance
        // from the centre is the error of that chord.
        const float middle = std::hypot(points[i] + points[i + 2], points[i + 1] + points[i + 3]) / 2;
        EXPECT_LT(1 - middle, 1.6f * accuracy);
    }
    // A chord that spans twice the angle a strays by 1 - cos(a), so a full turn needs at least pi
    // / acos(1 - accuracy) chords. With an accuracy of 0.01 that would be about 22, and fewer than
    // 49 points would be allowed.
    const double needed = std::numbers::pi / std::acos(1 - accuracy);
    EXPECT_LT(static_cast<double>(points.size()) / 2, 2.2 * needed);

    // Start and end are the same point, so a subdivision that looked only at the distance between
    // the ends would stop at once.
    const float teardrop[] = {0, 0, -10, 20, 10, 20, 0, 0};
    QRT2DPolyBezierGP loop(teardrop, 4, 1);
    const auto& way = log.Of(loop).at(0).numbers;
    ASSERT_GT(way.size(), 12u) << "its ends meet, and yet it isn't a point";
    // The index is rounded to the x of a middle point: 26 numbers give 26 / 4 * 2 = 12, the
    // seventh of 13 points. It must lie off the line of the first piece, or the loop would be
    // flat.
    EXPECT_GT(GetDistance(&way[way.size() / 4 * 2], &way[0], &way[2]), 0.1f);
}

TEST_F(Primitives2D, PartOfASplineEndsOnIt)
{
    const float steps[] = {0, 0, 0, 1, 2, 3, 3, 3}, points[] = {0, 0, 0, 10, 10, 10, 10, 0, 20, 0},
                even[] = {1, 1, 1, 1, 1};
    // The part begins at -5, before the first knot, and ends at 1, inside the curve.
    QRT2DNurbsGP whole(3, points, 5, steps, 8, 0, 3, even, 1), part(3, points, 5, steps, 8, -5, 1, even, 1);
    const auto end = [&](QRT2DNurbsGP& curve) {
        const auto& numbers = log.Of(curve).at(0).numbers;
        return std::vector(numbers.end() - 2, numbers.end());
    };
    EXPECT_THAT(end(whole), ElementsAre(20, 0));
    QRT2DNurbsGP plain(3, points, 5, steps, 8, 0, 3, nullptr, 1);
    EXPECT_EQ(log.Of(plain).at(0).numbers, log.Of(whole).at(0).numbers) << "without weights all are 1";
    // At the knot 1 this quadratic curve passes halfway between its second and third points, (0,
    // 10) and (10, 10).
    EXPECT_THAT(end(part), ElementsAre(testing::FloatNear(5, 1e-4f), testing::FloatNear(10, 1e-4f)));
}

TEST_F(Primitives2D, PrintersGetCurvesWhole)
{
    class Printer : public Log
    {
        // Under this class name the render receives curves as control points in one call, not as a
        // polyline.
        QRTDeclareClassAs(Printer, "QRTPrintRender", QRTRepRender)
    public:
        using Log::Log;
        void ImmediateDraw2DNurbsOrPolyBezier(int order, const float*, int, const float*, int, float, float,
                                              const float*, const float* points, int count) override
        {
            entries.push_back({"curve " + std::to_string(order), {points, points + 2 * count}});
        }
    } printer(support);
    QRT2DPolyBezierGP cubic(wave, 4, 1);
    // A curve without an order of its own arrives with 0; the spline below passes its 4.
    EXPECT_THAT(printer.Of(cubic), ElementsAre(Log::Entry{"curve 0", {std::begin(wave), std::end(wave)}}));
    QRT2DNurbsGP spline(4, wave, 4, knots, 8, 0, 1, ones, 1);
    spline.SetBezierKnots(wave, 4);
    EXPECT_THAT(printer.Of(spline), ElementsAre(Log::Entry{"curve 4", {std::begin(wave), std::end(wave)}}));
}

TEST_F(Primitives2D, SymbolsHideWhatLiesBelowWithTheColourOfThePaper)
{
    QRT2DSymbolGP symbol(at, 4, QRTSymbolHollowSquare, 1);
    const auto drawn = log.Of(symbol);
    ASSERT_EQ(drawn.size(), 4u);
    EXPECT_EQ(drawn[0], (Log::Entry{"colour", {254}}));
    EXPECT_EQ(drawn[1].what, "area");
    // Size 4 around (3, 4) reaches 2 to each side. This area is drawn first in colour 254 and
    // covers what is below, and the outline comes last.
    EXPECT_THAT(drawn[1].numbers, ElementsAre(1, 2, 1, 6, 5, 6, 5, 2));
    EXPECT_EQ(drawn[3].what, "outline");

    QRT2DArrowSymbolGP head(at, along, 1, std::numbers::pi_v<float> / 4, QRTSymbolDoubleOpenHead, 1);
    const auto heads = log.Of(head);
    ASSERT_EQ(heads.size(), 2u);
    // The direction (0, 2) isn't of length 1, yet the barbs lie just 1 back and, at 45 degrees, 1
    // to each side: only its heading counts. The second head is the first one moved back by 1.
    EXPECT_THAT(heads[0].numbers, ElementsAre(4, 3, 3, 4, 2, 3)) << "its tip stands at the position";
    EXPECT_THAT(heads[1].numbers, ElementsAre(4, 2, 3, 3, 2, 2));
}
