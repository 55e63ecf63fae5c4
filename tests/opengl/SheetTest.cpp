/*
 * Builds small 2D scenes, renders them into RGB pictures and checks the bytes, either against a
 * second rendering or against pixel counts that follow from the geometry. The fixture keeps a root
 * bag, a 2D viewpoint and the list of viewpoints to draw: a test fills the bag, adds it to the
 * viewpoint, chooses a window with Show and calls Draw. Draw runs one of two culling passes before
 * the same drawing pass, and many tests demand equal bytes from both. Tests of drawings in space
 * put a local 3D viewpoint into the list and take it out before it goes out of scope. Random
 * scenes come from a generator with a fixed seed, so a failure can be repeated.
 */
#include "card/QRTDriver.h"
#include "fonts/FontEnvironment.h"
#include "images/QRTPixelImage.h"
#include "looks/Inheritance.h"
#include "primitives2d/QRT2DAnnotationTextGP.h"
#include "primitives2d/QRT2DArcCircleGP.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "primitives2d/QRT2DLineGP.h"
#include "primitives2d/QRT2DMarkerGP.h"
#include "primitives2d/QRT2DNurbsGP.h"
#include "primitives2d/QRT2DRectangleGP.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "reps2d/QRT2DAnnotationTextRep.h"
#include "reps2d/QRT2DArcCircleRep.h"
#include "reps2d/QRT2DArrowSymbolRep.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/QRT2DCustomRep.h"
#include "reps2d/QRT2DImagePixelRep.h"
#include "reps2d/QRT2DLineRep.h"
#include "reps2d/QRT2DPerforatedPolygonRep.h"
#include "reps2d/QRT2DPointRep.h"
#include "reps2d/QRT2DPolygonRep.h"
#include "reps2d/QRT2DScissorBagRep.h"
#include "reps2d/QRT2DSymbolRep.h"
#include "reps2d/QRT2DTo3DRep.h"
#include "streams/QRTStreamer.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "system/QRTUnicodeString.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/QRTSystemFaces.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>
#include <numbers>
#include <random>
#include <set>

// Drawings, from the scene to the pixels. A sheet is the same drawn by the page and element by element

namespace {

// Width and height of a picture in pixels. Pixel (x, y) starts at byte 3 * (y * Size + x), so a
// full picture has 200 * 200 * 3 = 120000 bytes.
constexpr int Size = 200;
using Pixels = std::vector<unsigned char>;

// GoogleTest makes a new fixture for each test, so each one starts with an empty sheet, a
// generator in its first state and a list that holds just the 2D viewpoint. What a test adds to
// the sheet may stay there, since the sheet is destroyed at the end; what lives on a test's own
// stack has to be detached by that test.
class SheetTest : public testing::Test
{
protected:
    // The list gets the address of a member, which is why view is declared before views: members
    // are destroyed in reverse, so the list goes first.
    SheetTest() { views.Append(&view); }
    // Runs before the members are destroyed, so view is still alive when the sheet is taken out of
    // it. It also runs after tests that never added the sheet to view. A test that hangs the sheet
    // into a rep of its own has to take it out again first, or the sheet could end with that rep
    // and be destroyed here once more.
    ~SheetTest() override
    {
        view.RemoveRep(sheet);
        sheet->Destroy();
    }

    // Renders the viewpoints in views once and returns the bytes, three per pixel. The result is
    // empty when no support can be made for the image or its context can't be set. Two empty
    // results compare as equal, which is why many tests also check that a picture holds several
    // different byte values.
    Pixels Draw(bool byPage, int antiAliasing = 0)
    {
        // The image is the target of the drawing, and the small support called like serves
        // createSupport as a pattern for the size. Both live until the function returns, longer
        // than the support that is made from them.
        const auto image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
        QRTSupport like(Size, Size, nullptr);
        const auto support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
        if (!support)
            return {};
        support->SetAntiAliasingMode(antiAliasing);
        if (!support->SetContext())
            return {};
        // The one difference between the two ways of drawing: by page, the support chooses the
        // culling render; otherwise it is the plain QRTCullingRender, made directly. The temporary
        // unique_ptr destroys the render at the end of the statement, before the drawing pass
        // starts.
        std::unique_ptr<QRTCullingRender>(byPage ? support->CreateCullingRender() : new QRTCullingRender(*support))
            ->Draw(views, 0, 0);
        support->Clear();
        std::unique_ptr<QRTDrawRender>(support->CreateDrawingRender())->Draw(views, 0, 0);
        // ResetDL and GrabPixelImage both stand before UnsetContext, while the context of this
        // support is still current. The pixels have to be grabbed before they are copied out of
        // the image below.
        support->ResetDL(views);
        support->GrabPixelImage(0, 0, Size, Size, image.Get(), 0);
        support->UnsetContext();
        return {image->GetPixelsToRead(), image->GetPixelsToRead() + Size * Size * 3};
    }
    /// So far below each other. The drawing ends with them.
    Pixels DrawOnTwoPlanes(QRT2DBagRep* drawing, QRT3DViewpoint& space, float apart, const QRTMathDirectionf& up,
                           bool byPage = false)
    {
        space.SetMain3DViewpoint(1);
        QRT2DTo3DRep* planes[2];
        for (const int i : {0, 1}) {
            planes[i] =
                new QRT2DTo3DRep(drawing, {0, 0, -apart * static_cast<float>(i)}, {1, 0, 0}, up, QRT2DTo3DRep::Fixed);
            space.AddRep(planes[i]);
        }
        // Only the space is to be drawn. The second RemoveAll below matters as much, because space
        // belongs to the caller and may go out of scope right after the call.
        views.RemoveAll();
        views.Append(&space);
        const Pixels drawn = Draw(byPage);
        views.RemoveAll();
        for (QRT2DTo3DRep* const plane : planes) {
            space.RemoveRep(plane);
            plane->Destroy();
        }
        return drawn;
    }
    // Points the view at a square with its lower left corner at (x, y) and sides of the given
    // width, spread over the whole picture. The scale is Size / width: a width of 100 gives 2
    // pixels per unit, and a width of Size gives one pixel per unit, which lets tests use their
    // coordinates as pixel numbers.
    void Show(float x, float y, float width)
    {
        const float pixelsPerMillimetre = QRTSupport(1, 1, nullptr).GetMMInSupportUnit(); // displays differ
        view.ReframeOn(x, x + width, y, y + width, Size, Size, pixelsPerMillimetre, 1);
    }

    // A fixed opaque colour, given directly instead of by index. It takes nothing from the
    // generator, so calling it leaves random scenes as they are.
    static QRTGraphicAttributeSet MakeLook(int red, int green, int blue)
    {
        QRTGraphicAttributeSet look;
        look.SetColor(QRTGraphicAttributeSet::DirectColor);
        look.SetColorRGBA(red, green, blue, 255);
        return look;
    }
    // A random look that is mostly plain: two of three have a direct colour, the rest an index
    // from 0 to 249; four of five have thickness 1, the rest 1 to 7; three of four have line type
    // 1, the rest 1 to 8. The number of draws from the generator varies with the branches taken,
    // so an edit here changes every element that is made afterwards.
    QRTGraphicAttributeSet MakeLook()
    {
        QRTGraphicAttributeSet look;
        look.SetColor(random() % 3 ? QRTGraphicAttributeSet::DirectColor : random() % 250);
        look.SetColorRGBA(static_cast<int>(random() % 256), static_cast<int>(random() % 256), 40, 255);
        look.SetThickness(random() % 5 ? 1 : 1 + random() % 7);
        look.SetLineType(random() % 4 ? 1 : 1 + random() % 8);
        return look;
    }
    // Gives a number from 0 up to, but not including, most, in steps of a thousandth of it. For
    // most = 100 a draw of 7250 becomes 100 * 250 / 1000 = 25.
    float GetNumber(float most) { return most * static_cast<float>(random() % 1000) / 1000; }
    // The braces fix the order: x is drawn before y. Arguments in ordinary parentheses have no
    // such order, so there two draws may be swapped by another compiler.
    QRTMathPoint2Df GetPlace() { return {GetNumber(100), GetNumber(100)}; }

    // Makes one random element inside the square from 0 to 100, though symbols and texts may reach
    // beyond it. The caller owns the result until it puts it into a bag. Three places are drawn at
    // first whatever kind follows, and numbers without a case of their own (7, 8 and 9) give a
    // plain line, which makes lines the commonest kind.
    QRT2DRep* MakeRep()
    {
        const QRTMathPoint2Df at = GetPlace(), end = GetPlace(), third = GetPlace();
        const float points[] = {at.x, at.y, end.x, end.y, third.x, third.y}, along[] = {1, 1};
        QRT2DRep* rep = nullptr;
        switch (random() % 12) {
        case 11: {
            // An empty text, a plain one, and one with a dash and a letter beyond U+FFFF, which
            // takes two units in UTF-16.
            const char* const words[] = {"", "K 12", "Pump – 𝔸 cold"};
            // The look is made in any case, but only one label in four is told to use it. Its size
            // is 0 in one case of three.
            const QRTGraphicAttributeSet own = MakeLook();
            const int hasOwn = random() % 4 == 0;
            rep = new QRT2DAnnotationTextRep(at.Data(), QRTUnicodeString(words[random() % 3]),
                                             static_cast<QRTAnchorPoint>(random() % 9),
                                             random() % 3 ? GetNumber(12) : 0, hasOwn, &own, nullptr);
            break;
        }
        case 10: {
            // One text in four gets no font. Tests further down use a null font for letters that
            // are made of strokes.
            QRTFont* const outlines = random() % 4 ? QRTFont::sGetFont("DejaVuSans.ttf") : nullptr;
            auto* const text = new QRT2DGeometricTextGP(at.Data(), QRTUnicodeString("Ø 42 mm"), 1 + GetNumber(8), 0, 3,
                                                        1, outlines, 0, GetNumber(90), 0, 1, 0, 0, 0);
            // Returns at once, as case 6 does: a custom rep has a look for each of its primitives,
            // and the assignment at the end is meant for reps with a single look.
            return new QRT2DCustomRep(text, MakeLook());
        }
        case 0: {
            // Two contours of three corners each, one after the other in a flat array: the random
            // triangle, then a fixed small one around (55, 53). The counts in corners tell where
            // the second begins, so the array needs 2 * (3 + 3) = 12 numbers.
            const float holed[] = {at.x, at.y, end.x, end.y, third.x, third.y, 50, 50, 60, 50, 55, 60};
            const int corners[] = {3, 3};
            if (random() % 2)
                rep = new QRT2DPolygonRep(points, 3, 1);
            else
                rep = new QRT2DPerforatedPolygonRep(2, corners, holed, static_cast<int>(random() % 3));
            break;
        }
        case 1:
            rep = new QRT2DPointRep(at, static_cast<QRTSymbolType>(1 + random() % 9));
            break;
        case 2:
            rep = new QRT2DLineRep(points, 3, 1, static_cast<int>(1 + random() % 2), QRTTessOrdinary);
            break;
        case 3:
            // The radius may come out as 0. The last angle stays below 6 and so short of a full
            // turn, which is about 6.28.
            rep = new QRT2DArcCircleRep(at.Data(), GetNumber(10), 0, GetNumber(6), 0, 0);
            break;
        case 4:
            // Takes symbol types 18 to 29, whereas the points of case 1 take 1 to 9.
            rep = new QRT2DSymbolRep(at, 5, static_cast<QRTSymbolType>(18 + random() % 12),
                                     static_cast<int>(random() % 2));
            break;
        case 5:
            rep = new QRT2DArrowSymbolRep(at.Data(), along, 6, 0.4f, QRTSymbolHollowHead, 1);
            break;
        case 6: {
            // One rep with two primitives, each with its own look, made from the same three
            // places: the outline of a rectangle between the first two, and a polyline through all
            // of them.
            auto* const custom = new QRT2DCustomRep(new QRT2DRectangleGP(points, points + 2, 0), MakeLook());
            custom->AddGP(new QRT2DLineGP(points, 3, 1, QRT2DLineGP::Polyline), MakeLook());
            return custom;
        }
        default:
            rep = new QRT2DLineRep(at, end);
            break;
        }
        rep->SetGraphicAttributeSet(MakeLook());
        return rep;
    }
    // Adds count random elements. They are handed over to the bag, and nobody keeps a pointer to
    // them.
    void Fill(QRT2DBagRep& bag, int count)
    {
        for (int i = 0; i < count; ++i)
            bag.AddChild(*MakeRep());
    }

    // Leads font lookups to the folder with DejaVuSans.ttf, which the tests ask for by name. Being
    // the first member, it is destroyed last, after the viewpoint and the list.
    FontEnvironment fonts{{"QRTFontPath", "/usr/share/fonts/truetype/dejavu"}};
    // The fixed seed gives each test the same sequence on every run. One draw more or less early
    // in a test changes everything random that comes after it.
    std::mt19937 random{7};
    // The root of the drawing, created here and destroyed by the fixture's destructor. The pointer
    // is constant, so a test can fill the sheet but can't exchange it.
    QRT2DBagRep* const sheet = new QRT2DBagRep;
    // A member and not an object on the heap. Where something else takes over a reference to it,
    // as a window does, the test first calls AddRef, so that giving that reference back doesn't
    // delete it.
    QRT2DViewpoint view{{0, 0}, 1};
    list<QRTViewpoint> views;
};

} // namespace

// Draws 30 bags with 60 random elements each at three scales and demands the same bytes from both
// culling passes.
TEST_F(SheetTest, LooksTheSameByThePageAtAnyZoom)
{
    for (int i = 0; i < 30; ++i) {
        auto* const bag = new QRT2DBagRep;
        Fill(*bag, 60);
        // Bags 1, 6, 11 and so on get a red colour and pass something of it on to their elements.
        // Bags 2, 9, 16 and 23 are halved and moved, so that a corner at (100, 100) lands on (70,
        // 80). Bag 16 has both.
        if (i % 5 == 1) {
            bag->SetColorRGBA(200, 30, 30, 255);
            bag->SetInheritanceMode(0x4);
        }
        if (i % 7 == 2)
            bag->SetMatrix(QRT3x3Matrix({0.5f, 0}, {0, 0.5f}, {20, 30}));
        sheet->AddChild(*bag);
    }
    view.AddRep(sheet);
    // The scene is about 100 units wide. It fills some 20 pixels at the first width, half of a
    // pixel per unit at the second, and at the third a unit takes 20 pixels, with most elements
    // outside the view.
    for (const float width : {1000.f, 100.f, 10.f}) {
        // The window is off the middle across, a third of its width to the left instead of a half.
        // For a width of 100 it runs from about 16.7 to 116.7, so elements are cut off by its left
        // border.
        Show(50 - width / 3, 50 - width / 2, width);
        const Pixels single = Draw(false);
        // A blank or missing picture has few different byte values. Without this check two of them
        // would pass as equal below.
        EXPECT_GT(std::set(single.begin(), single.end()).size(), 10u) << width;
        EXPECT_TRUE(Draw(true) == single) << width;
        // The second drawing by page meets whatever the first one left behind in reps and
        // viewpoint, and must not differ because of it.
        EXPECT_TRUE(Draw(true) == single) << width << ", again";
    }
}

// Here 100 small bags, each with a matrix that turns, scales and perhaps mirrors it, are drawn
// both ways at four scales, and one of them is moved between the scales.
TEST_F(SheetTest, SymbolsLookTheSameByThePageWhereverMatricesPlaceThem)
{
    // Gives a symbol a new matrix. Half of them turn by 90 degrees, the others by up to 6 radians;
    // the scale lies between 0.1 and 0.3; a negative side mirrors. With 90 degrees and 0.2 for
    // both, the x axis becomes (0, 0.2) and the y axis (-0.2, 0). An old matrix is replaced, so
    // repeated calls don't add up.
    const auto place = [&](QRT2DBagRep& symbol, float far) {
        const float angle = random() % 2 ? GetNumber(6) : 1.5707963f, size = 0.1f + GetNumber(0.2f),
                    side = random() % 2 ? size : -size;
        symbol.SetMatrix(QRT3x3Matrix({size * std::cos(angle), size * std::sin(angle)},
                                      {-side * std::sin(angle), side * std::cos(angle)},
                                      {GetNumber(far), GetNumber(far)}));
    };
    std::vector<QRT2DBagRep*> symbols;
    for (int i = 0; i < 100; ++i) {
        symbols.push_back(new QRT2DBagRep);
        Fill(*symbols.back(), 6);
        place(*symbols.back(), 100);
        // Symbols 1, 5, 9 and so on go into their predecessor. That one has a number divisible by
        // 4 and lies in the sheet itself, so symbols are nested one deep at most, and two matrices
        // are multiplied for the inner one.
        if (i % 4 == 1) { // it lies in the one before
            symbols[i - 1]->AddChild(*symbols[i]);
        } else {
            sheet->AddChild(*symbols.back());
        }
        if (i % 5 == 2) {
            symbols.back()->SetGraphicAttributeSet(MakeLook());
            symbols.back()->SetInheritanceMode(QRTInheritance::Color | QRTInheritance::LineWidth);
        }
    }
    view.AddRep(sheet);
    for (const float width : {1000.f, 100.f, 10.f, 30.f}) {
        Show(50 - width / 3, 50 - width / 2, width);
        const Pixels single = Draw(false), byPage = Draw(true);
        EXPECT_GT(std::set(single.begin(), single.end()).size(), 10u) << width;
        int different = 0;
        // Compares whole pixels, not bytes, so that one wrong pixel counts once even if all three
        // of its colours differ.
        for (std::size_t i = 0; i < single.size(); i += 3)
            different += !std::equal(&single[i], &single[i] + 3, &byPage[i]);
        EXPECT_LE(different, 1) << width << ", where two matrices are rounded into one";
        // Moves one symbol after its pictures were taken, so the next width has to be drawn with a
        // matrix that changed since the last time. A nested symbol moves within its parent.
        place(*symbols[random() % symbols.size()], 100);
    }
}

// Puts strokes exactly on the edge of what is visible, where rounding could lose half of them or
// all. First the edge is that of the view, then that of a fence with the same square.
TEST_F(SheetTest, StrokesOnTheEdgeOfTheViewOrOnAFenceAreWhole)
{
    constexpr float corners[] = {0, 0, 100, 0, 100, 100, 0, 100}, origin[] = {0, 0};
    // Makes an H that fills the square from 0 to 100. The box of the text has four corners, and
    // their order in space depends on the angle, so the smallest and largest values are searched
    // over all of them. The matrix then maps these to 0 and 100: a box from 2 to 7 gets the factor
    // 20 and the offset -40.
    const auto makeLetter = [&](float angle) { // as large as the view
        auto* const letter =
            new QRT2DGeometricTextGP(origin, QRTUnicodeString("H"), 10, 0, 3, 1, nullptr, 0, angle, 0, 1, 0, 0, 0);
        float box[8];
        letter->GetBoundingBox(box);
        // For a braced list std::minmax returns its two values by copy, so the names stay valid
        // after the list is gone.
        const auto [left, right] = std::minmax({box[0], box[2], box[4], box[6]});
        const auto [low, high] = std::minmax({box[1], box[3], box[5], box[7]});
        const float x = 100 / (right - left), y = 100 / (high - low);
        auto* const bag = new QRT2DBagRep;
        bag->SetMatrix(QRT3x3Matrix({x, 0}, {0, y}, {-x * left, -y * low}));
        bag->AddChild(*new QRT2DCustomRep(letter, MakeLook(255, 255, 255)));
        return bag;
    };
    // Takes two numbers of corners and makes a filled rectangle between them. As both lie on the
    // same side of the square, it has no height or no width, yet it must still appear as a line of
    // pixels.
    const auto makeBar = [&](int from, int to) {
        auto* const bar = new QRT2DRectangleGP(corners + 2 * from, corners + 2 * to, 1);
        return new QRT2DCustomRep(bar, MakeLook(255, 255, 255));
    };
    const struct
    {
        const char* what;
        std::vector<QRT2DRep*> reps;
    } cases[] = {
        {"a frame", {new QRT2DLineRep(corners, 4, 1, QRT2DLineGP::ClosedPolyline, QRTTessOrdinary)}},
        {"letters", {makeLetter(0), makeLetter(90)}},
        {"flat areas", {makeBar(0, 1), makeBar(1, 2), makeBar(3, 2), makeBar(0, 3)}},
    };
    // The contour of the fence is the same square that frame, letters and bars touch. It does not
    // cut anything until ActivateScissor(1).
    auto* const fence = new QRT2DScissorBagRep(4, corners, 0);
    sheet->AddChild(*fence);
    view.AddRep(sheet);
    for (const auto& c : cases) {
        for (QRT2DRep* const rep : c.reps)
            fence->AddChild(*rep);
        for (const bool byPage : {true, false}) {
            Show(0, 0, 100);
            const Pixels pixels = Draw(byPage);
            // A third of the way along each side is away from the middle, where the crossbar of
            // the H would meet it. The four places are pixels (0, 66), (199, 66), (66, 0) and (66,
            // 199). The upright H covers the first two, the turned one the others.
            constexpr int Last = Size - 1, Aside = Size / 3;
            for (const auto& [x, y] : {std::pair{0, Aside}, {Last, Aside}, {Aside, 0}, {Aside, Last}})
                EXPECT_EQ(pixels[3 * (y * Size + x)], 255) << c.what << ' ' << x << ' ' << y;

            // Now the square lies about 17 pixels inside the picture, so only the fence can cut
            // the strokes. Since they run along its contour, switching it on must not change a
            // pixel. It is switched off again for the next pass, which begins without it.
            Show(-10, -10, 120);
            const Pixels whole = Draw(byPage);
            fence->ActivateScissor(1);
            EXPECT_TRUE(Draw(byPage) == whole) << c.what << ", by page: " << byPage;
            fence->ActivateScissor(0);
        }
        // The next case counts on these being gone from the fence, or it would be drawn on top of
        // them.
        for (QRT2DRep* const rep : c.reps)
            rep->Destroy();
    }
}

// Draws circles as closed polylines and looks at the neighbours of each inked pixel to find bumps,
// gaps and loose ends.
TEST_F(SheetTest, ThinCurvesAreOnePixelWideAndWhole)
{
    // The sides are about 2.1, 5.2 and 0.23 pixels long, by 2 * pi * radius / sides. In the first
    // two cases the outermost points have whole coordinates, such as 100 + 40 = 140, and so fall
    // exactly between two pixels.
    struct Case
    {
        const char* what;
        float x, y, radius;
        int sides;
    } cases[] = {
        {"outermost points on borders of pixels", 100, 100, 40, 120},
        {"… and of few lines", 100, 100, 30, 36},
        {"lines far shorter than a pixel", 100, 100.5f, 72.25f, 2000},
    };
    view.AddRep(sheet);
    Show(0, 0, Size);
    for (const Case& c : cases) {
        std::vector<float> points;
        for (int i = 0; i < c.sides; ++i) {
            const double angle = 2 * std::numbers::pi * i / c.sides;
            points.push_back(static_cast<float>(c.x + c.radius * std::cos(angle)));
            points.push_back(static_cast<float>(c.y + c.radius * std::sin(angle)));
        }
        auto* const curve = new QRT2DCustomRep(new QRT2DLineGP(points.data(), c.sides, 1, QRT2DLineGP::ClosedPolyline),
                                               MakeLook(255, 0, 0));
        sheet->AddChild(*curve);
        const Pixels pixels = Draw(true);
        curve->Destroy();
        // The curve is pure red, so the first byte of a pixel tells whether it was hit.
        const auto isInked = [&](int x, int y) { return pixels[3 * (y * Size + x)] == 255; };
        int inked = 0, nubs = 0, ends = 0;
        // The outermost rows and columns are left out, because each pixel that is looked at needs
        // eight neighbours. The circles don't reach that far.
        for (int y = 1; y < Size - 1; ++y)
            for (int x = 1; x < Size - 1; ++x) {
                if (!isInked(x, y))
                    continue;
                // Neighbours are counted apart: those that share a side (across and along) and
                // those that share only a corner (aslant).
                const int across = isInked(x - 1, y) + isInked(x + 1, y), along = isInked(x, y - 1) + isInked(x, y + 1);
                const int aslant =
                    isInked(x - 1, y - 1) + isInked(x + 1, y - 1) + isInked(x - 1, y + 1) + isInked(x + 1, y + 1);
                ++inked;
                // A nub has one neighbour at a side and two at corners. If the three pixels above
                // it are inked and nothing else, along is 1 and aslant 2: it sticks out of a
                // straight row and makes the line two pixels wide there.
                nubs += across + along == 1 && aslant == 2; // on a row of three
                // In a closed curve each pixel has at least two neighbours. With fewer it is the
                // end of a line, so there is a gap.
                ends += across + along + aslant < 2;
            }
        // A circle that is one pixel wide and may step diagonally has about 5.66 * radius pixels,
        // for example 226 for a radius of 40, where 200 is the limit. This makes sure that the
        // curve is there at all.
        EXPECT_GT(inked, 5 * c.radius) << c.what;
        EXPECT_EQ(nubs, 0) << c.what;
        EXPECT_EQ(ends, 0) << c.what;
    }
}

// Thin polygons may contain no centre of a pixel and would then vanish or break up. Each one is
// drawn alone, and the inked pixels of each row are counted.
TEST_F(SheetTest, AreasNarrowerThanAPixelAreOnePixelWide)
{
    struct Case
    {
        const char* what;
        int opacity;
        // Numbers of points in each contour, whose coordinates follow each other in points. For
        // the room, {4, 4} means eight points, so 16 numbers, and the second contour is the inside
        // of the walls.
        std::vector<int> contours;
        std::vector<float> points;
        int inRow; ///< pixels of each row that show it
    } cases[] = {
        {"a bar", 255, {4}, {50.1f, 50, 50.8f, 50, 50.8f, 150, 50.1f, 150}, 1},
        {"… that one sees through", 100, {4}, {50.1f, 50, 50.8f, 50, 50.8f, 150, 50.1f, 150}, 1},
        {"… between two columns of pixels", 255, {4}, {50.75f, 50, 51.25f, 50, 51.25f, 150, 50.75f, 150}, 1},
        {"… with a point in its side", 255, {5}, {50.6f, 50, 51.1f, 50, 51.1f, 90, 51.1f, 150, 50.6f, 150}, 1},
        {"… that slants", 255, {4}, {60.5f, 50, 61.1f, 50, 81.1f, 150, 80.5f, 150}, 1},
        {"a triangle", 255, {3}, {50.6f, 50, 51.2f, 50, 50.9f, 150}, 1},
        {"walls of a corner", 255, {6}, {20.6f, 40, 60, 40, 60, 40.4f, 21, 40.4f, 21, 160, 20.6f, 160}, 1},
        {"walls of a room",
         100,
         {4, 4},
         {20.6f, 40, 90, 40, 90, 160, 20.6f, 160, 21, 40.4f, 21, 159.6f, 89.6f, 159.6f, 89.6f, 40.4f},
         2},
        {"a wide area", 255, {4}, {50.6f, 50, 54.6f, 50, 54.6f, 150, 50.6f, 150}, 4},
        {"… with a narrow rim",
         255,
         {8},
         {50.9f, 45, 54, 45, 54.6f, 45.6f, 54.6f, 154, 54, 154.6f, 50.9f, 154.6f, 50.55f, 154, 50.55f, 45.6f},
         4},
    };
    // A unit is a pixel here, so pixel centres lie at .5. The bar from 50.1 to 50.8 covers the
    // centre at 50.5; the one from 50.75 to 51.25 covers none and must still give one pixel. The
    // wide area from 50.6 to 54.6 covers 51.5, 52.5, 53.5 and 54.5, which makes four.
    view.AddRep(sheet);
    Show(0, 0, Size);
    for (const Case& c : cases)
        for (const bool byPage : {true, false}) {
            auto* const area = new QRT2DPerforatedPolygonRep(static_cast<int>(c.contours.size()), c.contours.data(),
                                                             c.points.data(), 1);
            area->SetColor(QRTGraphicAttributeSet::DirectColor);
            area->SetColorRGBA(255, 0, 0, c.opacity);
            sheet->AddChild(*area);
            const Pixels pixels = Draw(byPage);
            area->Destroy();
            std::set<int> inRows, colours;
            // Rows 55 to 144 lie inside all shapes and clear of their ends. The horizontal walls
            // of the corner and the room, at 40 and near 160, would otherwise fill whole rows.
            for (int y = 55; y < 145; ++y) {
                int inked = 0;
                for (int x = 0; x < Size; ++x)
                    if (const int red = pixels[3 * (y * Size + x)]; red != pixels[0]) {
                        ++inked;
                        // Collects the shades that occur. Where a see-through area is painted
                        // twice on a pixel, that pixel gets a second shade.
                        colours.insert(red);
                    }
                inRows.insert(inked);
            }
            // The set must hold exactly one number, so a single row with a pixel more or less
            // makes the test fail.
            EXPECT_EQ(inRows, std::set{c.inRow}) << c.what << ", by page: " << byPage;
            EXPECT_EQ(colours.size(), 1u) << c.what << ", by page: " << byPage;
        }
}

// Counts all pixels of a rectangular outline, because one that is missing at a corner is easy to
// overlook in a picture.
TEST_F(SheetTest, FramesKeepTheirCorners)
{
    constexpr float corners[] = {20, 20, 80, 20, 80, 60, 20, 60};
    sheet->AddChild(*new QRT2DLineRep(corners, 4, 1, QRT2DLineGP::ClosedPolyline, QRTTessOrdinary));
    view.AddRep(sheet);
    for (const float aside : {0.f, 0.25f, 0.4f}) { // on borders of pixels, in their middle, between
        Show(aside, aside, 100);
        const Pixels pixels = Draw(true);
        int inked = 0;
        for (int i = 0; i < Size * Size; ++i)
            inked += pixels[3 * i] == 255;
        // The frame is 60 by 40 units, so 120 by 80 pixels between the middles of its lines. Its
        // outline spans 121 by 81 pixels, and 2 * (121 + 81) less the 4 corners that are counted
        // twice is 400, the same as 2 * (120 + 80). One lost corner gives 399.
        EXPECT_EQ(inked, 2 * (120 + 80)) << aside;
    }
}

// Three lines that are 8 thick cross a square fence. Each begins and ends outside it, so no end of
// a line may show, and the width of the line must be cut as well as its length.
TEST_F(SheetTest, WideLinesEndAtTheFence)
{
    const float square[] = {20, 20, 80, 20, 80, 80, 20, 80};
    auto* const fence = new QRT2DScissorBagRep(4, square, 0);
    fence->ActivateScissor(1);
    for (const QRTMathPoint2Df& end : {QRTMathPoint2Df(100, 50), {100, 90}, {50, 100}}) {
        auto* const line = new QRT2DLineRep({0, 10}, end);
        QRTGraphicAttributeSet look = MakeLook(255, 0, 0);
        look.SetThickness(8);
        line->SetGraphicAttributeSet(look);
        fence->AddChild(*line);
    }
    sheet->AddChild(*fence);
    view.AddRep(sheet);
    Show(0, 0, 100);
    for (const bool byPage : {true, false}) {
        const Pixels pixels = Draw(byPage);
        int inside = 0, outside = 0;
        for (int i = 0; i < Size * Size; ++i) {
            // Turns the number of a pixel into whole units of the drawing: column 40 becomes 20,
            // the first one inside, and column 160 becomes 80, the first one outside.
            const int x = i % Size * 100 / Size, y = i / Size * 100 / Size;
            if (pixels[3 * i] == 255 && pixels[3 * i + 1] == 0)
                ++(20 <= x && x < 80 && 20 <= y && y < 80 ? inside : outside);
        }
        // Without this a fence that hides everything would pass, since nothing would lie outside
        // it either.
        EXPECT_GT(inside, 500) << byPage;
        EXPECT_EQ(outside, 0) << byPage;
    }
}

/// A scene that is edited at random shows what it shows element by element.
TEST_F(SheetTest, PagesFollowWhatChanges)
{
    // The sheet and twelve bags with 40 elements each. These pointers stay in use during the whole
    // test, so the bags themselves must never be destroyed by a change.
    std::vector<QRT2DBagRep*> bags = {sheet};
    for (int i = 0; i < 12; ++i) {
        bags.push_back(new QRT2DBagRep);
        Fill(*bags.back(), 40);
        // The parent is chosen among the bags that came before: size() - 1 leaves out the new one,
        // which is the last. So a bag can't come to lie in itself. For the first one the remainder
        // is 0 and the parent is the sheet.
        bags[random() % (bags.size() - 1)]->AddChild(*bags.back());
    }
    view.AddRep(sheet);
    Show(0, 0, 100);
    // Chooses one direct child. The bag must not be empty, as the number of children is the
    // divisor. The sheet always holds at least the first bag, and the others start with 40
    // elements.
    const auto pick = [&](QRT2DBagRep& bag) {
        return (*bag.GetChildren())[static_cast<int>(random() % bag.GetChildren()->Size())];
    };
    // The seven kinds of change: add, destroy, colour, highlight, show or hide, move a bag, and
    // modify a line. Each gets a bag and picks its own target in it.
    const std::function<void(QRT2DBagRep&)> changes[] = {
        [&](QRT2DBagRep& bag) { bag.AddChild(*MakeRep()); },
        [&](QRT2DBagRep& bag) {
            QRTRep* const child = pick(bag);
            // Only elements without children are destroyed. A bag would leave a dangling pointer
            // in bags.
            if (!child->GetChildren())
                child->Destroy();
        },
        [&](QRT2DBagRep& bag) { pick(bag)->SetColor(random() % 250); },
        [&](QRT2DBagRep& bag) {
            QRTRep* const child = pick(bag);
            child->SetHighlightMode(!child->GetGraphicAttributeSet().IsHighlighted(), 0);
        },
        [&](QRT2DBagRep& bag) {
            QRTRep* const child = pick(bag);
            child->SetShowMode(!child->IsHidden(), 0);
        },
        [&](QRT2DBagRep& bag) { bag.SetMatrix(QRT3x3Matrix(QRTMathVector2Df(GetNumber(10), 0))); },
        [&](QRT2DBagRep& bag) {
            // The cast is valid only after the check of the kind. If the child isn't a line, this
            // change does nothing, and the comparison simply repeats.
            if (QRTRep* const child = pick(bag); child->IsAKindOf(QRT2DLineRep::MetaObject()))
                static_cast<QRT2DLineRep*>(child)->Modify(GetPlace(), GetPlace());
        },
    };
    for (int i = 0; i < 120; ++i) {
        // The kind is drawn in a statement of its own, before the bag, so the order of the two
        // draws is fixed.
        const std::size_t number = random() % std::size(changes);
        changes[number](*bags[random() % bags.size()]);
        // Compares after changes 0, 3, 6 and so on, 40 times in all, so that up to three changes
        // have to be taken in at once. ASSERT stops at the first difference, because later
        // pictures build on the same scene.
        if (i % 3 == 0) {
            ASSERT_TRUE(Draw(true) == Draw(false)) << i << ", after change " << number;
        }
    }
}

/// Rubber bands change their primitives and leave their reps alone.
TEST_F(SheetTest, PrimitivesThatChangeInPlaceAreDrawnAsTheyAreNow)
{
    Fill(*sheet, 40);
    // The pointers to the arc and the array are kept, so that the primitives can be changed later
    // without a call to the rep that holds them.
    auto* const arc = new QRT2DArcCircleGP(QRTMathPoint2Df(50, 50), 10, 0, 6, 0, 0);
    float ends[] = {10, 10, 90, 90};
    auto* const custom = new QRT2DCustomRep(arc, MakeLook());
    // Passes 0 in the third place, where the other polylines here pass 1, and goes with an array
    // that the test itself changes below.
    custom->AddGP(new QRT2DLineGP(ends, 2, 0, QRT2DLineGP::Polyline), MakeLook());
    sheet->AddChild(*custom);
    view.AddRep(sheet);
    Show(0, 0, 100);
    Pixels last = Draw(true);
    for (int i = 1; i < 4; ++i) {
        const float centre[] = {50, 50 + 5 * static_cast<float>(i)};
        // The centre moves to (50, 55), (50, 60) and (50, 65), and the radius goes from 10 to 20.
        // The line starts at x = 30, 50 and 70. Neither the rep nor the sheet is told.
        arc->Modify(centre, 20);
        ends[0] += 20;
        const Pixels now = Draw(true);
        // Two conditions are needed: the picture by page must have changed since the last one, and
        // it must be what the plain culling shows now. An outdated picture fails at the first.
        EXPECT_TRUE(now != last) << i;
        EXPECT_TRUE(now == Draw(false)) << i;
        last = now;
    }
}

// Draws the same 20 lines at the origin and far away from it, with the view moved along. Near
// 50000 floats are about 0.004 apart, which is less than a hundredth of a pixel here, so the
// shapes can survive if no step rounds more coarsely than that.
TEST_F(SheetTest, KeepsItsShapeFarFromTheOrigin)
{
    const auto draw = [&](float far) {
        // A bag of its own instead of the sheet, since it has to be removed and destroyed after
        // each drawing.
        auto* const bag = new QRT2DBagRep;
        for (int i = 0; i < 20; ++i) {
            const float at = far + 4 * static_cast<float>(i);
            bag->AddChild(*new QRT2DLineRep(QRTMathPoint2Df(at, far + 5), QRTMathPoint2Df(at + 20, far + 95)));
        }
        view.AddRep(bag);
        Show(far, far, 100);
        const Pixels pixels = Draw(true);
        view.RemoveRep(bag);
        bag->Destroy();
        return pixels;
    };
    const Pixels here = draw(0);
    for (const float far : {5000.f, 50000.f}) {
        const Pixels there = draw(far);
        int different = 0;
        for (std::size_t i = 0; i < here.size(); i += 3)
            different += here[i] != there[i];
        // Some pixels may flip where a line passes close to the border between two. The limit is
        // 150 out of 40000.
        EXPECT_LT(different, 150) << far;
    }
}

// Goes much further out than the test before, but with a matrix: the elements have small
// coordinates, and only their bag lies far away. Here the pictures must be equal to the byte.
TEST_F(SheetTest, DetailsKeepTheirShapeKilometresFromTheOrigin)
{
    const auto draw = [&](float far) {
        auto* const detail = new QRT2DBagRep;
        // At 5242880 neighbouring floats are 0.5 apart, while a pixel of the first window is 64 /
        // 200 = 0.32 wide. Adding the offset to each point in floats would push lines onto wrong
        // pixels, so offset and origin of the view have to cancel out before they meet the points.
        detail->SetMatrix(QRT3x3Matrix(QRTMathVector2Df(far, 0)));
        for (int i = 0; i < 20; ++i) {
            const float at = 3 * static_cast<float>(i) - 30;
            detail->AddChild(*new QRT2DLineRep(QRTMathPoint2Df(at, -25), QRTMathPoint2Df(at + 8, 25)));
            for (int row = 0; row < 20; ++row) { // and tiny ones
                // A grid of 20 by 20 short strokes between -1 and 1 around the middle of the view.
                // They show whether fine detail holds once the zoom is 40 times larger.
                const QRTMathPoint2Df tiny(at / 30, static_cast<float>(row - 10) / 10);
                detail->AddChild(*new QRT2DLineRep(tiny, tiny + QRTMathVector2Df(0.05f, 0.03f)));
            }
        }
        view.AddRep(detail);
        Show(far - 32, -32, 64);
        // An uneven factor, so that the scale is no round number and the strokes fall on all sorts
        // of fractions of pixels.
        view.SetZoom(1.13f * view.GetZoom());
        std::vector<Pixels> pictures{Draw(true)};
        // The zoom is multiplied by what it is already, so the second pass is 40 times nearer than
        // the first. The moves add up to (0.3, 0.2), which is still below the 0.5 between two
        // floats at that distance.
        for (const float zoom : {1.f, 40.f}) { // and while it moves on by less than floats can there
            view.SetZoom(zoom * view.GetZoom());
            view.Move({0.15, 0.1});
            pictures.push_back(Draw(true));
        }
        view.RemoveRep(detail);
        detail->Destroy();
        return pictures;
    };
    // The far offset is 5 * 2^20, and far - 32 is whole as well, so floats hold both of them
    // exactly. Differences between the pictures therefore don't come from the input.
    const std::vector<Pixels> here = draw(0), there = draw(5242880);
    for (std::size_t i = 0; i < here.size(); ++i) {
        EXPECT_GT(std::set(here[i].begin(), here[i].end()).size(), 1u) << i;
        EXPECT_TRUE(here[i] == there[i]) << i;
    }
}

// Puts a triangular fence around 100 random elements. The pages must be cut by it just as the
// elements are.
TEST_F(SheetTest, FencesHoldForPages)
{
    Fill(*sheet, 100);
    const float triangle[] = {10, 10, 90, 20, 40, 90};
    // The fence lives on the stack and the sheet belongs to the fixture. Before the test ends, the
    // fence therefore has to leave the view and the sheet has to leave the fence, as the last two
    // statements do.
    QRT2DScissorBagRep fence(3, triangle, 0);
    fence.AddChild(*sheet);
    view.AddRep(&fence);
    Show(0, 0, 100);
    const Pixels whole = Draw(true);
    fence.ActivateScissor(1);
    const Pixels fenced = Draw(true);
    EXPECT_TRUE(fenced != whole);
    EXPECT_TRUE(fenced == Draw(false));
    // Pixel 0 lies in a corner of the picture that the triangle doesn't reach, so its colour is
    // that of the paper.
    const auto isPaper = [&](int x, int y) {
        return std::equal(&fenced[3 * (y * Size + x)], &fenced[3 * (y * Size + x)] + 3, &fenced[0]);
    };
    // Row 5 and column 5 are at 2.5 units, while the triangle begins at 10. Nothing may be drawn
    // along them, whatever the unfenced scene has there.
    for (int i = 0; i < Size; ++i)
        EXPECT_TRUE(isPaper(i, 5) && isPaper(5, i)) << i;
    view.RemoveRep(&fence);
    fence.RemoveChild(*sheet);
}

// Draws a blue area over the whole view inside a fence with a red border and counts the red
// pixels. They are all there only if the border is drawn after the content and doesn't take its
// colour.
TEST_F(SheetTest, BordersOfFencesLieOverTheirContentInTheirOwnLook)
{
    const float paper[] = {0, 0, 100, 0, 100, 100, 0, 100}, square[] = {20, 20, 80, 20, 80, 80, 20, 80};
    auto* const blue = new QRT2DPolygonRep(paper, 4, 1);
    blue->SetGraphicAttributeSet(MakeLook(0, 0, 255));
    sheet->AddChild(*blue);
    // The 1 in the last place asks for the border. The fences in the tests above pass 0 and only
    // cut.
    QRT2DScissorBagRep fence(4, square, 1);
    fence.SetGraphicAttributeSet(MakeLook(255, 0, 0));
    fence.ActivateScissor(1);
    fence.AddChild(*sheet);
    view.AddRep(&fence);
    Show(0, 0, 100);
    for (const bool byPage : {true, false}) {
        const Pixels drawn = Draw(byPage);
        int red = 0;
        for (std::size_t i = 0; i < drawn.size(); i += 3)
            red += drawn[i] == 255 && drawn[i + 2] == 0;
        // Each side is 60 units long at 2 pixels per unit, so 120 pixels. The tolerance of 4
        // leaves room for how the corners are counted.
        constexpr int SidesInPixels = 4 * 120;
        EXPECT_NEAR(red, SidesInPixels, 4) << byPage;
    }
    view.RemoveRep(&fence);
    fence.RemoveChild(*sheet);
}

// The view shows one corner of the fence, and the only element inside lies elsewhere. The border
// must appear although no child is visible.
TEST_F(SheetTest, BordersOfFencesAreSeenWhereNothingInsideIs)
{
    const float square[] = {20, 20, 80, 20, 80, 80, 20, 80}, below[] = {30, 30, 40, 30, 40, 40, 30, 40};
    sheet->AddChild(*new QRT2DPolygonRep(below, 4, 1));
    QRT2DScissorBagRep fence(4, square, 1);
    fence.SetGraphicAttributeSet(MakeLook(255, 0, 0));
    fence.ActivateScissor(1);
    fence.AddChild(*sheet);
    // States the box of the fence itself as the smallest and largest x, then the smallest and
    // largest y. The box of its child ends at 40 and doesn't reach the view, which begins at 70.
    fence.SetBoundingElement({20, 80, 20, 80});
    view.AddRep(&fence);
    // At 10 pixels per unit the corner (80, 80) is at pixel (100, 100). Of the two sides that meet
    // there 100 pixels each are visible, together 200, which happens to be Size.
    Show(70, 70, 20); // its upper right corner is in the middle
    for (const bool byPage : {true, false}) {
        const Pixels drawn = Draw(byPage);
        int red = 0;
        for (std::size_t i = 0; i < drawn.size(); i += 3)
            red += drawn[i] == 255 && drawn[i + 2] == 0;
        EXPECT_NEAR(red, Size, 4) << byPage;
    }
    view.RemoveRep(&fence);
    fence.RemoveChild(*sheet);
}

/// Hollow symbols stay hollow, and texts readable, in whatever colour they come.
TEST_F(SheetTest, WhatLiesUnderAPrimitiveKeepsItsColour)
{
    view.AddRep(sheet);
    Show(0, 0, Size); // a pixel is a unit
    QRTFont* const font = QRTFont::sGetFont("DejaVuSans.ttf");
    ASSERT_TRUE(font);
    // With a unit per pixel: the text stands at (20, 140) on a plate from (10, 110) to (190, 190),
    // and the hollow square is centred on (100, 50). The two don't touch, so each can be probed
    // alone.
    const float place[] = {20, 140}, plate[] = {10, 110, 190, 110, 190, 190, 10, 190}, below[] = {100, 50};
    constexpr int blue[] = {0, 0, 255};
    auto* const text = new QRT2DGeometricTextGP(place, QRTUnicodeString("l"), 20, 0, 3, 1, font, 0, 0, 0, 1, 0, 0, 0);
    text->SetTextBackground(plate, 4, blue);
    auto* const rep = new QRT2DCustomRep(text, MakeLook(0, 0, 0));
    // With a size of 80 in units of the drawing the square reaches from 10 to 90, so its upper
    // side crosses column 100 at about row 90.
    rep->AddGP(new QRT2DSymbolGP(below, 80, QRTSymbolHollowSquare, QRT2DSymbolGP::ModelUnits), MakeLook(0, 0, 0));
    sheet->AddChild(*rep);
    // Each case is switched on before its two pictures and off after them, so that they don't mix.
    // In the last one the sheet keeps its green look, but without the inheritance mode it no
    // longer passes it on.
    const struct
    {
        const char* what;
        std::function<void(int)> set;
    } cases[] = {
        {"as it is", [](int) {}},
        {"highlighted", [&](int on) { rep->SetHighlightMode(on, 0); }},
        {"in a colour of its bag",
         [&](int on) {
             sheet->SetGraphicAttributeSet(MakeLook(0, 120, 0));
             sheet->SetInheritanceMode(on ? QRTInheritance::Color : 0);
         }},
    };
    // Gathers the colours of the outline over all cases. Both ways of drawing must agree within a
    // case for the total to be the number of cases, 3, and not more.
    std::set<std::array<unsigned char, 3>> outlines;
    for (const auto& c : cases) {
        c.set(1);
        for (const bool byPage : {false, true}) {
            const Pixels drawn = Draw(byPage);
            const auto at = [&](int x, int y) {
                const auto first = drawn.begin() + 3 * (y * Size + x);
                return std::array<unsigned char, 3>{first[0], first[1], first[2]};
            };
            // Point (100, 180) is on the plate, right of the letter. It must stay blue even if the
            // text itself takes another colour.
            EXPECT_EQ(at(100, 180), (std::array<unsigned char, 3>{0, 0, 255})) << c.what << byPage;
            // The middle of the hollow square must look like the paper at (1, 1).
            EXPECT_EQ(at(100, 50), at(1, 1)) << c.what << byPage;
            std::set<std::array<unsigned char, 3>> outline;
            // Looks up column 100 across the upper side of the square and keeps what isn't paper.
            for (int y = 85; y < 95; ++y)
                if (at(100, y) != at(1, 1))
                    outline.insert(at(100, y));
            EXPECT_EQ(outline.size(), 1u) << c.what << byPage;
            // merge moves the elements out of outline, so its size has to be checked before.
            outlines.merge(outline);
        }
        c.set(0);
    }
    EXPECT_EQ(outlines.size(), std::size(cases)) << "each has its colour";
    sheet->RemoveChild(*rep);
    rep->Destroy();
}

/// An old version takes the spacing at its word, so that all letters are far outside the view.
TEST_F(SheetTest, TextsThatRunBackwardsCoverNothingBesideTheirLetters)
{
    QRTFont* const font = QRTFont::sGetFont("DejaVuSans.ttf");
    ASSERT_TRUE(font);
    const float place[] = {0, 0};
    const QRTUnicodeString words("SOLI DEO GLORIA 1747");
    // The spacing of -10000 would put the second letter far to the left of the first if it were
    // taken literally.
    auto* const text = new QRT2DGeometricTextGP(place, words, 90, 1, 3, 1, font, 0, 0, -10000, 1, 0, 0, 3);
    auto* const drawing = new QRT2DBagRep;
    drawing->AddChild(*new QRT2DCustomRep(text, MakeLook(255, 0, 0)));
    QRT3DViewpoint space({-900, -1500, 1400}, {600, 1500, -350}, {0, 0, 1}, 1, 5000, QRTPerspectiveProjection, 180);
    const Pixels drawn = DrawOnTwoPlanes(drawing, space, 60, {0, 0, 1});
    // Must come first: the comparison below starts at the second pixel, which an empty picture
    // doesn't have.
    ASSERT_FALSE(drawn.empty());
    // Compares the picture with itself, shifted by one pixel. If each pixel equals the one before
    // it, all have the colour of the first.
    EXPECT_TRUE(std::equal(drawn.begin() + 3, drawn.end(), drawn.begin())) << "all is background";
}

/// The disc is filled with the colour of the paper, which nobody else takes.
TEST_F(SheetTest, AreasBesideAHollowSymbolAreAlikeInAHalfTransparentGroup)
{
    view.AddRep(sheet);
    Show(0, 0, Size); // a pixel is a unit
    QRTGraphicAttributeSet glass = MakeLook(0, 0, 255);
    // The group passes its blue and its alpha of 90 to all that lies in it, so the black of the
    // primitives below isn't what appears.
    glass.SetColorRGBA(0, 0, 255, 90);
    glass.SetTransparentMode(1);
    sheet->SetGraphicAttributeSet(glass);
    sheet->SetInheritanceMode(QRTInheritance::Color | QRTInheritance::Alpha);
    // Everything is on the diagonal: a square from 20 to 60, the disc from 80 to 120 and a square
    // from 140 to 180. The order of adding is the point, with one square before the disc and one
    // after it.
    const float disc[] = {100, 100}, before[][2] = {{20, 20}, {60, 60}}, after[][2] = {{140, 140}, {180, 180}};
    auto* const rep = new QRT2DCustomRep(new QRT2DRectangleGP(before[0], before[1], 1), MakeLook(0, 0, 0));
    rep->AddGP(new QRT2DSymbolGP(disc, 40, QRTSymbolHollowDisc, QRT2DSymbolGP::ModelUnits), MakeLook(0, 0, 0));
    rep->AddGP(new QRT2DRectangleGP(after[0], after[1], 1), MakeLook(0, 0, 0));
    sheet->AddChild(*rep);
    for (const bool byPage : {false, true}) {
        const Pixels drawn = Draw(byPage);
        // One number serves for both coordinates: 40 and 160 are the middles of the two squares
        // and 1 is paper.
        const auto at = [&](int place) {
            const auto first = drawn.begin() + 3 * (place * Size + place);
            return std::array<unsigned char, 3>{first[0], first[1], first[2]};
        };
        EXPECT_NE(at(40), at(1)) << byPage;
        // If the colour in which the disc is filled stayed in force, the second square would take
        // it or blend differently from the first.
        EXPECT_EQ(at(160), at(40)) << byPage;
    }
    sheet->RemoveChild(*rep);
    rep->Destroy();
}

// A label with a red look of its own is followed by an area in the blue look of the rep. The red
// must be used for the letters and must not stay on for the area.
TEST_F(SheetTest, ALabelKeepsItsOwnColourToItself)
{
    view.AddRep(sheet);
    Show(0, 0, Size); // a pixel is a unit
    const QRTGraphicAttributeSet red = MakeLook(255, 0, 0), blue = MakeLook(0, 0, 255);
    const float low[] = {100, 20}, high[] = {180, 60};
    auto* const rep = new QRT2DCustomRep(
        new QRT2DAnnotationTextGP({20, 100}, QRTUnicodeString("Label"), QRTAnchorBaseLeft, 0, 1, &red, nullptr), blue);
    rep->AddGP(new QRT2DRectangleGP(low, high, 1), blue);
    sheet->AddChild(*rep);
    const Pixels drawn = Draw(false);
    int inRed = 0;
    for (std::size_t i = 0; i < drawn.size(); i += 3)
        inRed += drawn[i] == 255 && drawn[i + 2] == 0;
    EXPECT_GT(inRed, 20);
    // The first byte of pixel (140, 40), the middle of the area from (100, 20) to (180, 60). It
    // must be purely blue.
    const std::size_t middle = 3 * (40 * Size + 140);
    EXPECT_EQ(drawn[middle], 0);
    EXPECT_EQ(drawn[middle + 2], 255);
}

// In UTF-16 a character beyond U+FFFF is a pair of units. The label has to join them into one sign
// and not show two unknown characters.
TEST_F(SheetTest, LabelsShowPairsAsTheCharactersThatTheyStandFor)
{
    view.AddRep(sheet);
    Show(0, 0, Size); // a pixel is a unit
    // The length of 2 counts units, not characters. Each call adds its label, draws it and takes
    // it out again, so the pictures differ only by the text and the way of drawing.
    const auto draw = [&](const char16_t* text, bool byPage) {
        auto* const rep = new QRT2DCustomRep(
            new QRT2DAnnotationTextGP({20, 100}, {text, 2}, QRTAnchorBaseLeft, 0, 0, nullptr, nullptr),
            MakeLook(0, 0, 0));
        sheet->AddChild(*rep);
        Pixels drawn = Draw(byPage);
        sheet->RemoveChild(*rep);
        rep->Destroy();
        return drawn;
    };
    // U+1D538 is the pair D835 DD38. The second text has the first half twice, which forms no
    // pair, so it shows what comes out for units that can't be joined.
    const Pixels sign = draw(u"\U0001D538", false), boxes = draw(u"\xD835\xD835", false);
    EXPECT_TRUE(sign != boxes);
    EXPECT_TRUE(sign == draw(u"\U0001D538", true));
}

// Letters with strokes thinner than a pixel could lose them when these pass between two centres.
// The text is moved on by a twentieth of a pixel 20 times, through one whole pixel, and must keep
// its strokes at each step.
TEST_F(SheetTest, StrokesOfSmallLettersNeverFallBetweenPixels)
{
    QRTFont* const font = QRTFont::sGetFont("DejaVuSans.ttf");
    ASSERT_TRUE(font);
    view.AddRep(sheet);
    Show(0, 0, Size); // a pixel is a unit
    constexpr float Height = 7;
    for (int i = 0; i < 20; ++i) {
        const float place[] = {20 + i * 0.05f, 20 + i * 0.05f};
        auto* const text =
            new QRT2DGeometricTextGP(place, QRTUnicodeString("l-l-l"), Height, 0, 3, 1, font, 0, 0, 0, 1, 0, 0, 0);
        auto* const rep = new QRT2DCustomRep(text, MakeLook(0, 0, 0));
        sheet->AddChild(*rep);
        const Pixels drawn = Draw(false);
        int inked = 0;
        for (std::size_t k = 0; k < drawn.size(); k += 3)
            inked += drawn[k] != drawn[0];
        // For a height of 7 the limit is 3 * 6 + 2 * 2 = 22 pixels: six for each upright letter
        // and two for each hyphen. A vertical stroke that is lost takes away more than the others
        // can make up for only if they are one pixel wide.
        EXPECT_GE(inked, 3 * (Height - 1) + 2 * 2) << i;
        sheet->RemoveChild(*rep);
        rep->Destroy();
    }
}

/// Seen from afar, in a drawing and on a plane in space: ink covers as much of their box at every distance.
TEST_F(SheetTest, TextsTooSmallToReadAreAsFaintAsPrint)
{
    QRTFont* const font = QRTFont::sGetFont("DejaVuSans.ttf");
    // The sheet of paper reaches from -1200 to 1200. The widest view is 10 * 200 / 1 = 2000 units,
    // so its borders never come into the picture and all that is darker than white is ink.
    constexpr float place[] = {0, 0}, low[] = {-1200, -1200}, high[] = {1200, 1200};
    constexpr int white[] = {255, 255, 255};
    QRT3DViewpoint space;
    space.SetMain3DViewpoint(1);
    // The tangent of 26.565 degrees is 0.5, so half of the width is seen on each side for each
    // unit of distance. An eye at height width above the plane then sees just what Show(-width /
    // 2, -width / 2, width) shows.
    space.SetAngle(26.565f); // as wide as it is far
    const struct
    {
        const char* text;
        QRTFont* font;
        bool hasBackground;
    } cases[] = {{"-K17 F42", nullptr, false},
                 {"-K17 F42", nullptr, true},
                 {"-K17 F42", font, false},
                 {"Ж17 Д42", font, false}}; // no strokes stand in for these
    for (const auto& c : cases) {
        auto* const text =
            new QRT2DGeometricTextGP(place, QRTUnicodeString(c.text), 10, 1, 2, 0, c.font, 0, 0, -10000, 1, 0, 0, 0);
        float box[8];
        text->GetBoundingBox(box);
        // The background covers the box of the text in the white of the paper. It must not change
        // how dark the text appears from afar.
        if (c.hasBackground)
            text->SetTextBackground(box, 4, white);
        auto* const drawing = new QRT2DBagRep;
        auto* const paper = new QRT2DCustomRep(new QRT2DRectangleGP(low, high, 1), MakeLook(255, 255, 255));
        paper->AddGP(text, MakeLook(0, 0, 0));
        drawing->AddChild(*paper);
        // The same drawing is in the flat view and on a plane. It ends with the plane, so at the
        // end of the case it is taken out of the view first.
        auto* const plane = new QRT2DTo3DRep(drawing, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, QRT2DTo3DRep::Fixed);
        view.AddRep(drawing);
        space.AddRep(plane);
        // Returns the part of the text's box that is covered by ink, with the letters drawn at the
        // given height in pixels. The text is 10 units high, so a height of 2 needs a view of 1000
        // units.
        const auto getInk = [&](float height, bool isInSpace) { // of its box
            const float width = 10 * Size / height;
            Show(-width / 2, -width / 2, width);
            space.Set({0, 0, width}, {0, 0, -1}, {0, 1, 0});
            views.RemoveAll();
            views.Append(isInSpace ? static_cast<QRTViewpoint*>(&space) : &view);
            const Pixels drawn = Draw(!isInSpace);
            // Each pixel adds its darkness from 0 to 1, so grey pixels count as a part. This makes
            // a faint grey text comparable to a sharp black one.
            double ink = 0;
            for (std::size_t i = 0; i < drawn.size(); i += 3)
                ink += 1 - drawn[i] / 255.0;
            // The box is measured in units and has to be turned into pixels: one unit is height /
            // 10 pixels, hence height * height / 100 for areas. A box of 60 by 10 units at a
            // height of 2 has 600 * 4 / 100 = 24 pixels.
            return ink / ((box[2] - box[0]) * (box[5] - box[1]) * height * height / 100);
        };
        constexpr float Readable = 6, HardlyTooSmall = 5, Small = 2, Smallest = 1; // pixels
        // This one value is the measure for the rest: half the size and the view in space have to
        // agree with it within 0.01. The last check compares heights 5 and 6, where a jump would
        // be seen as sudden fading while one zooms.
        const double ofSmall = getInk(Small, false);
        EXPECT_NEAR(ofSmall, 0.19, 0.05) << c.text;
        EXPECT_NEAR(getInk(Smallest, false), ofSmall, 0.01) << c.text;
        EXPECT_NEAR(getInk(Small, true), ofSmall, 0.01) << c.text << " in space";
        EXPECT_NEAR(getInk(Smallest, true), ofSmall, 0.01) << c.text << " in space";
        EXPECT_NEAR(getInk(HardlyTooSmall, false), getInk(Readable, false), 0.08) << c.text << " fades at once";
        view.RemoveRep(drawing);
        space.RemoveRep(plane);
        plane->Destroy();
    }
    views.RemoveAll();
}

// Draws a single full stop without a font, so that it consists of strokes, and checks that it is a
// filled block and not a ring or a hatching.
TEST_F(SheetTest, DotsOfLettersMadeOfStrokesAreFullAtEverySize)
{
    view.AddRep(sheet);
    const float place[] = {0, 0};
    auto* const text =
        new QRT2DGeometricTextGP(place, QRTUnicodeString("."), 1000, 0, 3, 1, nullptr, 0, 0, 0, 1, 0, 0, 0);
    sheet->AddChild(*new QRT2DCustomRep(text, MakeLook(0, 0, 0)));
    for (const float width : {5000.f, 1200.f, 300.f})
        for (const bool byPage : {false, true}) {
            // Puts the origin of the text at a quarter of the picture, pixel (50, 50). The size of
            // 1000 units is then 40, about 167 and about 667 pixels, of which the dot is a small
            // part.
            Show(-width / 4, -width / 4, width);
            const Pixels drawn = Draw(byPage);
            // An empty box to begin with: the limits start on the wrong sides, so that the first
            // inked pixel sets all four.
            int left = Size, right = -1, bottom = Size, top = -1, inked = 0;
            for (int i = 0; i < Size * Size; ++i)
                if (drawn[3 * i] != drawn[0]) {
                    left = std::min(left, i % Size);
                    right = std::max(right, i % Size);
                    bottom = std::min(bottom, i / Size);
                    top = std::max(top, i / Size);
                    ++inked;
                }
            EXPECT_GT(inked, 8) << width;
            // Compares the ink with the box around it. A dot of 10 by 10 pixels may lack 5 of
            // them, but not its middle.
            EXPECT_GE(inked, 0.95 * (right - left + 1) * (top - bottom + 1)) << width << (byPage ? " by page" : "");
        }
}

/// A card draws large pictures in parts.
TEST_F(SheetTest, TextsRunOnFromPartToPartOfALargePicture)
{
    constexpr int Width = 5000, Height = 60;
    for (int i = 0; i < 400; ++i) {
        // Places lie in steps of a half, across from -125 to 124.5 and up from -1 to 1.5. With 400
        // texts along the strip, some are likely to lie over any border between two parts.
        const float at[] = {static_cast<float>(random() % 500) / 2 - 125, static_cast<float>(random() % 6) / 2 - 1};
        auto* const text =
            new QRT2DGeometricTextGP(at, QRTUnicodeString("Sample"), 0.7f, 0, 3, 1, nullptr, 0, 0, 0, 1, 0, 0, 0);
        sheet->AddChild(*new QRT2DCustomRep(text, MakeLook(0, 0, 0)));
    }
    view.AddRep(sheet);
    view.SetOrigin({0, 0});
    view.SetZoom(8.3333f);
    const auto window = QRTRef<QRTGraphicWindow>::Take(createGraphicWindow(Width, Height));
    // The window works with a counted reference to the viewpoint, which is a member of the
    // fixture. The extra reference keeps its count from falling to zero when the window lets go of
    // it.
    view.AddRef();
    window->AddViewpoint(&view, 1);
    window->SetBackgroundColor(1, 1, 1);
    window->Draw();
    const auto whole = QRTMake<QRTPixelImage>(Width, Height, QRTPixelsRGB),
               parts = QRTMake<QRTPixelImage>(Width, Height, QRTPixelsRGB);
    // The window's own picture is taken first and is the measure. The support made from the window
    // then draws the same scene into the second image.
    window->GrabPixelImage(0, 0, Width, Height, whole.Get(), 0);
    QRTRef<QRTSupport>::Take(createSupport(window.Get(), parts.Get()))->Draw();
    window->RemoveViewpoint(&view);
    const Pixels expected(whole->GetPixelsToRead(), whole->GetPixelsToRead() + 3 * Width * Height);
    // Counts black bytes, so that two pictures without any text can't pass as equal.
    EXPECT_GT(std::ranges::count(expected, 0), 10000);
    EXPECT_TRUE(Pixels(parts->GetPixelsToRead(), parts->GetPixelsToRead() + 3 * Width * Height) == expected);
}

/// Where the lines of a polyline overlap, too.
TEST_F(SheetTest, ALineThatOneSeesThroughIsEven)
{
    // A line with sharp bends. Where it is 7 thick, its parts overlap at each corner, and the
    // closed circle added below overlaps where its end meets its start.
    constexpr float corners[] = {10, 10, 40, 10, 40, 40, 80, 40, 90, 20};
    constexpr double Turn = 6.2831853;
    view.AddRep(sheet);
    Show(0.15f, 0.15f, 100);
    for (const unsigned thickness : {1u, 2u, 7u}) {
        const auto draw = [&](int alpha, bool byPage) {
            QRTGraphicAttributeSet look = MakeLook(250, 250, 250);
            look.SetColorRGBA(250, 250, 250, alpha);
            look.SetThickness(thickness);
            auto* const rep = new QRT2DCustomRep(new QRT2DLineGP(corners, 5, 1, QRT2DLineGP::Polyline), look);
            rep->AddGP(new QRT2DArcCircleGP(QRTMathPoint2D(30, 70), 15, 0, Turn, 0, 1), look);
            sheet->AddChild(*rep);
            const Pixels drawn = Draw(byPage);
            rep->Destroy();
            return drawn;
        };
        // The opaque picture tells which pixels belong to the line at all. The see-through one has
        // to cover the same ones, each of them once.
        const Pixels opaque = draw(255, true), even = draw(128, true);
        EXPECT_TRUE(draw(128, false) == even) << thickness;
        int missing = 0, darker = 0, inked = 0;
        for (std::size_t i = 0; i < even.size(); i += 3) {
            missing += (opaque[i] != opaque[0]) != (even[i] != even[0]);
            // An alpha of 128 takes a pixel half of the way from paper to line; painted twice, it
            // goes three quarters of the way. The limit of 0.6 lies between. On black paper that
            // is about 125 or 188 with a limit of 150.
            darker += even[i] > even[0] + (opaque[i] - opaque[0]) * 0.6;
            inked += opaque[i] != opaque[0];
        }
        EXPECT_GT(inked, 200) << thickness;
        // Fewer than one inked pixel in a hundred may be painted twice.
        EXPECT_LT(100 * darker, inked) << thickness; // pixels on the very rim of two lines may belong to both
        EXPECT_EQ(missing, 0) << thickness;
    }
}

/// Parallel to the screen, and turned away.
TEST_F(SheetTest, LettersAreSmoothWhereAllElseIs)
{
    const float at[] = {10, 40};
    // Runs once with letters from a font and once, with a null font, with letters made of strokes.
    for (QRTFont* const font : {QRTFont::sGetFont("DejaVuSans.ttf"), static_cast<QRTFont*>(nullptr)}) {
        auto* const text =
            new QRT2DGeometricTextGP(at, QRTUnicodeString("Ø 42"), 20, 0, 3, 1, font, 0, 5, 0, 1, 0, 0, 0);
        auto* const rep = new QRT2DCustomRep(text, MakeLook(250, 250, 250));
        sheet->AddChild(*rep);
        view.AddRep(sheet);
        Show(0, 0, 100);
        const Pixels jagged = Draw(true), smooth = Draw(true, 1);
        // Without smoothing there are just the colours of text and paper, and the text is grey
        // with one value for all three bytes. With it, the edges add shades in between, so more
        // than 6 values occur.
        EXPECT_LE(std::set(jagged.begin(), jagged.end()).size(), 3u) << "text and paper";
        EXPECT_GT(std::set(smooth.begin(), smooth.end()).size(), 6u);
        rep->Destroy();
    }
}

/// Its letters are blocks, from the pen on.
TEST_F(SheetTest, AFaceOfTheHostDrawsSmallLettersOfPostScriptFonts)
{
    // Stands in for the faces of the operating system. The table is static and its functions
    // capture nothing, so its address stays valid while it is registered.
    static constexpr QRTSystemFaces Faces = {
        [](const char16_t*, QRTFontDescription& out) {
            std::u16string_view(u"Blocks").copy(out.face, 6);
            return true;
        },
        [](const QRTFontDescription&, char16_t, double, int x, int y, int width, int height, std::uint8_t* coverage) {
            // Fills a block of 30 by 30 pixels from (x, y) on with full coverage, cut off at the
            // right and at the last row, so that nothing is written beyond the width * height
            // bytes.
            for (int row = y; row < std::min(height, y + 30); ++row)
                std::fill_n(coverage + row * width + x, std::min(30, width - x), std::uint8_t{255});
            return true;
        },
        [](const QRTFontDescription&, const char*, unsigned, void*, unsigned) { return -1; }};
    // The order counts: faces and the file that relates the two fonts are set up and what was
    // known before is forgotten, all before the font is asked for below.
    QRTSetSystemFaces(&Faces);
    FontEnvironment related;
    related.AddFile("PostScriptRelatedTrueType", "C059-Roman.t1 Blocks\n");
    FontEnvironment::Forget();
    const float at[] = {20, 40};
    QRTFont* const font = QRTFont::sGetFont("C059-Roman.t1");
    ASSERT_NE(font, nullptr);
    auto* const text = new QRT2DGeometricTextGP(at, QRTUnicodeString("M"), 20, 0, 3, 1, font, 0, 0, 0, 1, 0, 0, 0);
    auto* const rep = new QRT2DCustomRep(text, MakeLook(250, 0, 0));
    sheet->AddChild(*rep);
    view.AddRep(sheet);
    Show(0, 0, 100);
    for (const bool byPage : {false, true}) {
        const Pixels drawn = Draw(byPage);
        const auto isInked = [&](int x, int y) { return drawn[3 * (y * Size + x)] > 200; };
        int inked = 0;
        for (int i = 0; i < Size * Size; ++i)
            inked += isInked(i % Size, i / Size);
        // The text is 20 units high, so 40 pixels. The block is 30 pixels in a letter of 60, so it
        // comes out as 30 * 40 / 60 = 20 pixels wide and high, 400 in all.
        EXPECT_NEAR(inked, 20 * 20, 50) << "of 60 pixels, which its letters have, the text has 40";
        // The text starts at pixel (40, 80). A block of 20 pixels then ends at (60, 100), with its
        // middle at (50, 90).
        EXPECT_TRUE(isInked(50, 90)) << "the middle of the block";
    }
    rep->Destroy();
    // Takes the replacement out again, so that later tests don't get blocks for letters.
    QRTSetSystemFaces(nullptr);
}

// The comparison of the two culling passes once more, now with the sheet on a plane: in three
// modes of the plane, with and without the 2D priority as depth, from straight above and from the
// side.
TEST_F(SheetTest, LooksTheSameByThePageOnAPlaneInSpace)
{
    for (int i = 0; i < 6; ++i) {
        auto* const bag = new QRT2DBagRep;
        Fill(*bag, 40);
        sheet->AddChild(*bag);
    }
    QRT3DViewpoint space;
    space.SetMain3DViewpoint(1);
    space.SetFocus(200);
    space.SetAngle(20);
    // The list holds only the 3D viewpoint during this test. It is a local variable, so the list
    // is emptied again before the end.
    views.RemoveAll();
    views.Append(&space);
    for (const auto mode : {QRT2DTo3DRep::Fixed, QRT2DTo3DRep::FacesViewer, QRT2DTo3DRep::FixedOneSided})
        for (const int byPriority : {0, 1}) {
            auto* const plane = new QRT2DTo3DRep(sheet, QRTMathPointf(0, 0, 0), QRTMathDirectionf(1, 0, 0),
                                                 QRTMathDirectionf(0, 1, 0), mode);
            plane->Set2DPriorityAsZ(byPriority);
            space.AddRep(plane);
            for (const float aside : {0.f, 150.f}) {
                // The line of sight always meets the plane at (50, 50, 0): from (200, 50, 200)
                // along (-150, 0, -200), or straight down when aside is 0.
                space.Set(QRTMathPointf(50 + aside, 50, 200), QRTMathDirectionf(-aside, 0, -200),
                          QRTMathDirectionf(0, 1, 0));
                const Pixels single = Draw(false);
                EXPECT_GT(std::set(single.begin(), single.end()).size(), 10u) << mode;
                EXPECT_TRUE(Draw(true) == single) << mode << ", " << byPriority << ", " << aside;
            }
            space.RemoveRep(plane);
            // The sheet has to leave the plane first. It is used for the next mode and belongs to
            // the fixture.
            plane->RemoveChild(*sheet);
            plane->Destroy();
        }
    views.RemoveAll();
}

/// Wherever the curve stands in its drawing.
TEST_F(SheetTest, DashesOfCurvesFollowEachOtherOnAPlaneInSpace)
{
    constexpr int Sides = 64;
    // Both have 65 points. The circle ends where it began, and the straight one goes from y = 10
    // to y = 90 in 64 equal stretches.
    std::vector<QRTMathPoint2Df> circle, straight; // the second one runs away from the eye
    for (int i = 0; i <= Sides; ++i) {
        const float part = static_cast<float>(i) / Sides, angle = 2 * std::numbers::pi_v<float> * part;
        circle.push_back({50 + 40 * std::cos(angle), 50 + 40 * std::sin(angle)});
        straight.push_back({50, 10 + 80 * part});
    }
    // Draws the points as one dashed line on a plane. The linesBefore elements come earlier in the
    // drawing and lie outside the view, so they only shift the place of the curve among its
    // neighbours.
    const auto draw = [&](const std::vector<QRTMathPoint2Df>& points, int linesBefore) {
        auto* const drawing = new QRT2DBagRep;
        for (int i = 0; i < linesBefore; ++i)
            drawing->AddChild(*new QRT2DLineRep({-900, 0}, {-800, static_cast<float>(i)})); // beside the view
        QRTGraphicAttributeSet dashes = MakeLook(200, 0, 0);
        dashes.SetThickness(4);
        dashes.SetLineType(3);
        auto* const line = new QRT2DLineGP(points.data(), static_cast<int>(points.size()), 1, QRT2DLineGP::Polyline);
        drawing->AddChild(*new QRT2DCustomRep(line, dashes));
        QRT3DViewpoint space({50, -60, 70}, {0, 110, -70}, {0, 0, 1}, 1, 500, QRTPerspectiveProjection, 130);
        space.SetAngle(25);
        // With a distance of 0 both planes lie in the same place and show the same dashes.
        return DrawOnTwoPlanes(drawing, space, 0, {0, 1, 0}, true);
    };
    const Pixels alone = draw(circle, 0);
    EXPECT_GT(std::set(alone.begin(), alone.end()).size(), 1u);
    // If the dashes depended on what was drawn before them, one of these numbers would move or
    // break them.
    for (const int linesBefore : {200, 220, 240})
        EXPECT_TRUE(draw(circle, linesBefore) == alone) << linesBefore;
    // The same line in 64 stretches and in one. The pattern has to run on over each joint instead
    // of starting again, and perspective must not alter that, so not a pixel may differ.
    const Pixels inStretches = draw(straight, 0), atOnce = draw({straight.front(), straight.back()}, 0);
    int others = 0;
    for (std::size_t i = 0; i < atOnce.size(); i += 3)
        others += inStretches[i] != atOnce[i];
    EXPECT_EQ(others, 0);
}

// A plane that faces the viewer is turned while it is drawn. Once the mode is fixed again it must
// lie as it did before, unless someone has given it another matrix in the meantime.
TEST_F(SheetTest, GoesBackToItsPlaneWhenItTurnsNoMore)
{
    Fill(*sheet, 40);
    auto* const plane = new QRT2DTo3DRep(sheet, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, QRT2DTo3DRep::Fixed);
    QRT3DViewpoint space({-100, 50, 200}, {150, 0, -200}, {0, 1, 0}, 20, 200, QRTPerspectiveProjection, 20);
    space.SetMain3DViewpoint(1);
    space.AddRep(plane);
    views.RemoveAll();
    views.Append(&space);
    // The mode is set before each drawing, so that what the last mode did to the plane is still
    // there when the new one starts.
    const auto draw = [&](int mode) {
        plane->SetStaticMode(mode);
        return Draw(false);
    };
    const Pixels fixed = draw(QRT2DTo3DRep::Fixed);
    // Each pass first turns the plane and checks that this shows, then goes back. The eye is in
    // front of the plane, so the mode with one side shows the same as the fixed one.
    for (const int mode : {QRT2DTo3DRep::FixedOneSided, QRT2DTo3DRep::Fixed}) {
        EXPECT_FALSE(draw(QRT2DTo3DRep::FacesViewer) == fixed);
        EXPECT_TRUE(draw(mode) == fixed) << mode;
    }
    // Here the matrix is set between the drawing that turns the plane and the way back. The origin
    // must then land on (0, 0, 7): the old position may be restored only if nobody has replaced
    // it.
    draw(QRT2DTo3DRep::FacesViewer);
    plane->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, 7)));
    plane->SetStaticMode(QRT2DTo3DRep::Fixed);
    EXPECT_EQ(*plane->GetMatrix() * QRTMathPointf(), QRTMathPointf(0, 0, 7)) << "the host placed it since";
    views.RemoveAll();
    space.RemoveRep(plane);
    plane->RemoveChild(*sheet);
    plane->Destroy();
}

/// What lies on an area isn't torn by it where parts may hide the drawing.
TEST_F(SheetTest, KeepsItsOrderOnAPlaneWithDepth)
{
    const float low[] = {0, 0}, high[] = {90, 40}, place[] = {10, 10};
    using enum QRTGraphicAttributeSet::Type;
    // Draws a light plate with a frame, a text and a mark on it, all in the same plane, with the
    // given types for the plate and for what lies on it. Since they have the same depth, only
    // their order can decide which is on top.
    const auto draw = [&](unsigned typeOfGround, unsigned typeOfInk) {
        QRTGraphicAttributeSet ground = MakeLook(250, 250, 180), ink = MakeLook(0, 0, 0);
        ground.SetType(typeOfGround);
        ink.SetType(typeOfInk);
        auto* const shapes = new QRT2DCustomRep(new QRT2DRectangleGP(low, high, 1), ground);
        shapes->AddGP(new QRT2DRectangleGP(low, high, 0), ink);
        // The matrix moves text and mark by (5, 5), so that they come from another bag than the
        // plate they lie on.
        auto* const inner = new QRT2DBagRep; // a matrix of its own
        inner->SetMatrix(QRT3x3Matrix({1, 0}, {0, 1}, {5, 5}));
        auto* const marked = new QRT2DCustomRep(
            new QRT2DGeometricTextGP(place, QRTUnicodeString("0.05"), 20, 0, 4, 0, nullptr, 0, 0, 0, 1, 0, 0, 0), ink);
        marked->AddGP(new QRT2DMarkerGP(place, 1, QRTSymbolDisc), ink);
        inner->AddChild(*marked);
        auto* const drawing = new QRT2DBagRep;
        drawing->AddChild(*shapes);
        drawing->AddChild(*inner);
        QRT3DViewpoint space({150, -120, 90}, {-105, 120, -70}, {0, 0, 1}, 1, 500, QRTPerspectiveProjection, 180);
        return DrawOnTwoPlanes(drawing, space, 60, {0, 0.3f, 0.95f}); // one above the other
    };
    // The plain type is the measure. The other two combinations must give the same bytes, with
    // each element still over the one before it and the nearer plane still hiding the farther one.
    const Pixels inFront = draw(PlainType, PlainType);
    EXPECT_GT(std::set(inFront.begin(), inFront.end()).size(), 3u);
    EXPECT_TRUE(draw(LineType, LineType) == inFront);
    EXPECT_TRUE(draw(SurfaceType, LineType) == inFront);
}

// A filled square is cut by a triangular fence on a plane. The cut must not depend on the type of
// the look or on whether 2D priorities become depths, so all six combinations are compared with
// one picture.
TEST_F(SheetTest, FencesHoldOnAPlaneInSpaceForAnyType)
{
    const float low[] = {0, 0}, high[] = {100, 100}, triangle[] = {10, 10, 90, 10, 50, 90};
    QRT3DViewpoint space({50, 50, 200}, {0, 0, -1}, {0, 1, 0}, 1, 500, QRTParallelProjection, 200);
    space.SetMain3DViewpoint(1);
    views.RemoveAll();
    views.Append(&space);
    const auto draw = [&](unsigned type, int byPriority) {
        QRTGraphicAttributeSet look = MakeLook(255, 0, 0);
        look.SetType(type);
        auto* const fence = new QRT2DScissorBagRep(3, triangle, 0);
        fence->ActivateScissor(1);
        fence->AddChild(*new QRT2DCustomRep(new QRT2DRectangleGP(low, high, 1), look));
        // The plane holds the fence and the fence holds the area, so destroying the plane ends all
        // three. Each combination starts from new ones.
        auto* const plane = new QRT2DTo3DRep(fence, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, QRT2DTo3DRep::Fixed);
        plane->Set2DPriorityAsZ(byPriority);
        space.AddRep(plane);
        const Pixels drawn = Draw(false);
        space.RemoveRep(plane);
        plane->Destroy();
        return drawn;
    };
    using enum QRTGraphicAttributeSet::Type;
    const Pixels fenced = draw(PlainType, 0);
    // Two pictures with nothing in them would be equal too, so there has to be more than one
    // value.
    EXPECT_GT(std::set(fenced.begin(), fenced.end()).size(), 1u);
    for (const unsigned type : {PlainType, LineType, SurfaceType})
        for (const int byPriority : {0, 1})
            EXPECT_TRUE(draw(type, byPriority) == fenced) << type << ", " << byPriority;
    views.RemoveAll();
}

/// As areas in place of its pixels do, from wherever one looks; also where these are many for one of the screen, which has the
/// mean of two colours along their borders.
TEST_F(SheetTest, ImagesLieOnTheirPlaneInSpace)
{
    // The image covers x from 10 to 106 and y from 20 to 84, so it lies within the plate from (0,
    // 0) to (110, 90) that is drawn under it.
    constexpr int Columns = 6, Rows = 4;
    constexpr float Side = 16, place[] = {10, 20};
    // Red alternates between 40 and 250 like a chessboard, green rises with the row and blue with
    // the column. An image that is mirrored or shifted by one field is therefore told apart.
    const auto getColour = [](int column, int row) {
        return std::array<int, 3>{(column + row) % 2 ? 250 : 40, 60 * row, 40 * column};
    };
    // Each field becomes each * each pixels, and their size shrinks to match, so the image is as
    // large in the drawing in either case: 6 * 1 pixels of 16 units, or 6 * 50 of 0.32.
    const auto makeImage = [&](int each) { // pixels for one
        const auto image = QRTMake<QRTPixelImage>(Columns * each, Rows * each, QRTPixelsRGB);
        unsigned char* to = image->GetPixelsToModify();
        for (int y = 0; y < Rows * each; ++y)
            for (int x = 0; x < Columns * each; ++x)
                for (const int colour : getColour(x / each, y / each))
                    *to++ = static_cast<unsigned char>(colour);
        image->SetXPixelSize(Side / static_cast<float>(each));
        image->SetYPixelSize(Side / static_cast<float>(each));
        return new QRT2DImagePixelRep(place, image.Get(), QRT2DImagePixelGP::Averaged, 0, 0, 0);
    };
    // The same fields as 24 filled rectangles, starting at the same corner. They show what the
    // image has to look like.
    const auto makeAreas = [&] {
        auto* const areas = new QRT2DCustomRep;
        for (int i = 0; i < Columns * Rows; ++i) {
            const QRTMathPoint2Df low =
                QRTMathPoint2Df(place) +
                QRTMathVector2Df(Side * static_cast<float>(i % Columns), Side * static_cast<float>(i / Columns));
            const auto [red, green, blue] = getColour(i % Columns, i / Columns);
            QRTGraphicAttributeSet look = MakeLook(red, green, blue);
            look.SetType(QRTGraphicAttributeSet::LineType);
            areas->AddGP(new QRT2DRectangleGP(low.Data(), (low + QRTMathVector2Df(Side, Side)).Data(), 1), look);
        }
        return areas;
    };
    const float low[] = {0, 0}, high[] = {110, 90};
    // Puts the plate first and the image or the areas over it. The viewpoint is copied because
    // DrawOnTwoPlanes changes the one it gets, and each picture has to start from the same state.
    const auto draw = [&](QRT2DRep* shown, const QRT3DViewpoint& from) {
        QRTGraphicAttributeSet look = MakeLook(220, 250, 250);
        look.SetType(QRTGraphicAttributeSet::LineType);
        shown->SetGraphicAttributeSet(look);
        auto* const drawing = new QRT2DBagRep;
        drawing->AddChild(*new QRT2DCustomRep(new QRT2DRectangleGP(low, high, 1), look));
        drawing->AddChild(*shown);
        QRT3DViewpoint space(from);
        return DrawOnTwoPlanes(drawing, space, 40, {0, 1, 0.2f}); // the first one hides a part of the next
    };
    const struct
    {
        const char* what;
        QRTMathPointf eye;
        QRTMathDirectionf sight, up;
        QRTProjectionType projection;
    } eyes[] = {
        {"from above", {60, 50, 200}, {0, 0, -1}, {0, 1, 0}, QRTPerspectiveProjection},
        {"turned", {60, 50, 200}, {0, 0, -1}, {1, 2, 0}, QRTPerspectiveProjection},
        {"slanted", {150, -120, 90}, {-105, 170, -70}, {0, 0, 1}, QRTPerspectiveProjection},
        {"slanted, without perspective", {150, -120, 90}, {-105, 170, -70}, {0, 0, 1}, QRTParallelProjection},
        {"from below", {60, -50, -200}, {0, 100, 200}, {0, 0, 1}, QRTPerspectiveProjection},
        {"on it", {40, 10, 15}, {1, 5, -1}, {0, 0, 1}, QRTPerspectiveProjection},
    };
    for (const auto& [what, eye, sight, up, projection] : eyes) {
        const QRT3DViewpoint from(eye, sight, up, 1, 600, projection, 200);
        const Pixels areas = draw(makeAreas(), from);
        EXPECT_GT(std::set(areas.begin(), areas.end()).size(), 5u) << what;
        // Once with few large pixels and once with 300 by 200 of them, more than the screen has
        // for the image.
        for (const int each : {1, 50}) {
            const Pixels image = draw(makeImage(each), from);
            int different = 0;
            for (std::size_t i = 0; i < areas.size(); i += 3)
                different += std::abs(areas[i] - image[i]) > 30;
            // Neighbouring fields differ by 210 in red, so a difference of more than 30 marks a
            // misplaced or mixed pixel. Up to 1000 of 40000 are allowed, as they occur along the
            // borders of the fields.
            EXPECT_LT(different, Size * Size / 40) << what << ", " << each;
        }
    }
}

namespace {

/// What is drawn, cut out of its background.
struct Shape
{
    // Finds the smallest box around all pixels that differ from the first one and keeps which of
    // them are drawn. The first pixel of the picture therefore has to be background. If nothing is
    // drawn, the box is empty, no pixel is stored and width becomes -size.
    Shape(const QRTPixelImage& image, int size)
    {
        const unsigned char* const pixels = image.GetPixelsToRead();
        const auto isDrawn = [=](int i) { return !std::equal(pixels + 3 * i, pixels + 3 * i + 3, pixels); };
        int left = size, right = -1, low = size, high = -1;
        for (int i = 0; i < size * size; ++i)
            if (isDrawn(i)) {
                left = std::min(left, i % size);
                right = std::max(right, i % size);
                low = std::min(low, i / size);
                // The pixels are visited row by row, so the last one found always lies in the
                // highest row and no comparison is needed.
                high = i / size;
            }
        width = right - left + 1;
        for (int y = low; y <= high; ++y)
            for (int x = left; x <= right; ++x)
                drawn.push_back(isDrawn(y * size + x));
    }
    // A float, since the counts of two shapes are divided by each other.
    auto GetCount() const { return static_cast<float>(std::ranges::count(drawn, true)); }
    // Makes each pixel a block of scale by scale pixels, as a picture with finer pixels should
    // show it.
    Shape GetEnlarged(int scale) const
    {
        Shape larger = *this;
        larger.width *= scale;
        larger.drawn.resize(drawn.size() * scale * scale);
        // Splits the number of the new pixel into row and column and divides both by scale. With a
        // width of 4 and scale 2, pixel 19 is in row 2 and column 3, which go back to row 1 and
        // column 1, so to pixel 5.
        for (std::size_t i = 0; i < larger.drawn.size(); ++i)
            larger.drawn[i] = drawn[i / larger.width / scale * width + i % larger.width / scale];
        return larger;
    }
    // Compares width and pixels, which together fix the height too. The position in the picture
    // isn't kept, so a shape that is merely shifted counts as equal.
    bool operator==(const Shape&) const = default;

    int width;
    std::vector<bool> drawn;
};

} // namespace

/// Twice the pixels, twice as many to the millimetre: lines, dashes, marks and letters are as large on paper.
TEST_F(SheetTest, APictureForPaperKeepsItsMillimetres)
{
    const float ofScreens = QRTSupport(1, 1, nullptr).GetMMInSupportUnit();
    // Draws one rep in a picture with scale times the pixels and as many times more pixels to the
    // millimetre, while the window stays 100 units wide. Whatever has a size in millimetres must
    // then grow by scale in pixels.
    const auto draw = [&](int scale, QRT2DRep& rep) {
        const int size = scale * Size;
        const float pixelsPerMillimetre = static_cast<float>(scale) * ofScreens;
        QRT2DViewpoint paper({0, 0}, 1);
        paper.AddRep(&rep);
        paper.ReframeOn(0, 100, 0, 100, static_cast<float>(size), static_cast<float>(size), pixelsPerMillimetre, 1);
        const auto image = QRTMake<QRTPixelImage>(size, size, QRTPixelsRGB);
        QRTSupport like(static_cast<float>(size), static_cast<float>(size), nullptr);
        like.SetMMInSupportUnit(pixelsPerMillimetre);
        // The viewpoint lives on the stack, and the support holds a counted reference. The
        // additional one keeps it from being deleted there.
        paper.AddRef();
        like.AddViewpoint(&paper, 1);
        QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()))->Draw();
        // The reps belong to the caller, which draws each of them several times, so they must
        // leave the viewpoint before it ends.
        paper.RemoveRep(&rep);
        return Shape(*image, size);
    };
    QRT2DLineRep line(QRTMathPoint2Df(20, 20), QRTMathPoint2Df(80, 20)),
        dashes(QRTMathPoint2Df(20, 40), QRTMathPoint2Df(80, 40));
    line.SetThickness(4);
    dashes.SetLineType(3);
    for (QRT2DRep* const rep : {&line, &dashes}) {
        // At scale 4 both length and thickness are four times as many pixels, so the area is 16
        // times as large. The tolerance allows for rounded widths and dashes.
        const float onScreen = draw(1, *rep).GetCount(), onPaper = draw(4, *rep).GetCount();
        EXPECT_GT(onScreen, 10);
        EXPECT_NEAR(onPaper / onScreen, 16, 4);
    }

    // What is made of pixels has larger ones
    constexpr float place[] = {50, 50};
    constexpr unsigned char bits[] = {0xF0, 0x30, 0xC0, 0x50};
    // Makes a small image of 4 by 4 black and white pixels. Each byte of bits gives one row, from
    // its highest bit on; the lower four are never read, as the shift goes from 7 down to 4. The
    // conversion comes last, so both formats start from the same pixels.
    const auto make = [&](QRTPixelImageFormat format) {
        const auto image = QRTMake<QRTPixelImage>(4, 4, QRTPixelsRGB);
        for (int i = 0; i < 16; ++i)
            std::fill_n(image->GetPixelsToModify() + 3 * i, 3, bits[i / 4] >> (7 - i % 4) & 1 ? 0 : 255);
        image->ChangeFormat(format);
        return image;
    };
    QRT2DImagePixelRep colours(place, make(QRTPixelsRGB).Get(), QRT2DImagePixelGP::FixedSize, 0, 0, 0),
        blackAndWhite(place, make(QRTPixelsBilevel).Get(), QRT2DImagePixelGP::FixedSize, 0, 0, 0);
    // The format must not matter: enlarged by 2 or 3, each pixel becomes a block with sharp edges.
    // Afterwards the two images are compared with each other at scale 1.
    for (QRT2DRep* const rep : std::initializer_list<QRT2DRep*>{&colours, &blackAndWhite})
        for (const int scale : {2, 3})
            EXPECT_TRUE(draw(scale, *rep) == draw(1, *rep).GetEnlarged(scale)) << rep->IsA() << " " << scale;
    EXPECT_TRUE(draw(1, blackAndWhite) == draw(1, colours));

    // Marks are as large, and sharp
    QRT2DPointRep disc(QRTMathPoint2Df(place), QRTSymbolDisc), rings(QRTMathPoint2Df(place), QRTSymbolRings);
    // Takes the width at scale 1 as the measure. If the disc were 7 pixels wide there, it would
    // have to be 56 wide at scale 8 and cover about 2463 pixels, within 4 percent. A disc that was
    // only enlarged in blocks would have the right width but steps along its rim.
    for (const int scale : {2, 3, 8}) {
        const int width = scale * draw(1, disc).width;
        const auto area = static_cast<float>(width * width) * std::numbers::pi_v<float> / 4;
        const Shape onPaper = draw(scale, disc);
        EXPECT_EQ(onPaper.width, width);
        EXPECT_NEAR(onPaper.GetCount(), area, 0.04f * area) << scale;
        EXPECT_EQ(draw(scale, rings).width, width);
    }
}

/// Until one of their pixels fills it; also when they came from a stream, where opaque ones have no alpha.
TEST_F(SheetTest, ImagesGrowWithTheView)
{
    constexpr int Width = 60, Height = 40;
    constexpr float place[] = {10, 20};
    const auto image = QRTMake<QRTPixelImage>(Width, Height, QRTPixelsRGB);
    // Each pixel has a colour of its own, which tells where it came from. The largest values are 4
    // * 59 = 236 and 6 * 39 = 234, so they fit into a byte.
    const auto getColour = [](int x, int y) {
        return Pixels{static_cast<unsigned char>(4 * x), static_cast<unsigned char>(6 * y), 100};
    };
    for (int i = 0; i < Width * Height; ++i)
        std::ranges::copy(getColour(i % Width, i / Width), image->GetPixelsToModify() + 3 * i);
    image->SetXPixelSize(1);
    image->SetYPixelSize(1);
    auto* const made = new QRT2DImagePixelGP(place, image.Get(), 1, 0, 0, 0);
    // Writes the primitive to a stream and reads it into an empty one, so that the second pass of
    // the loop below shows what survived the way through the stream.
    QRTStreamer stream;
    made->Stream(stream, 0);
    auto* const read = new QRT2DImagePixelGP;
    read->UnStream(stream);
    view.AddRep(sheet);
    for (QRT2DImagePixelGP* const primitive : {made, read}) {
        auto* const rep = new QRT2DCustomRep(primitive, MakeLook(0, 0, 0));
        // The box of the image: 60 and 40 pixels of one unit each, from the corner (10, 20) on.
        rep->SetBoundingElement(QRT2DBoundingBox(10, 70, 20, 60));
        sheet->AddChild(*rep);
        for (const float width : {80.f, 30.f, 5.f, 0.1f})
            for (const auto& [x, y] : {std::pair{30, 20}, {Width - 1, Height - 1}}) {
                // Centres the view on the middle of image pixel (x, y). At a width of 80 that
                // pixel is 2.5 screen pixels wide, at 0.1 it is 2000 and fills the view. The
                // second place is the last pixel of the image, where a step too far would leave
                // it.
                const float half = width / 2;
                Show(place[0] + static_cast<float>(x) + 0.5f - half, place[1] + static_cast<float>(y) + 0.5f - half,
                     width);
                const Pixels drawn = Draw(false);
                const auto middle = drawn.begin() + 3 * (Size / 2 * Size + Size / 2);
                EXPECT_EQ(Pixels(middle, middle + 3), getColour(x, y)) << width << ", " << x;
            }
        sheet->RemoveChild(*rep);
        rep->Destroy();
    }
}

/// As all else in it, near and far.
TEST_F(SheetTest, ImagesTurnWithTheirGroup)
{
    constexpr int Width = 30, Height = 20;
    constexpr float place[] = {5, 10};
    const auto image = QRTMake<QRTPixelImage>(Width, Height, QRTPixelsRGB);
    // Splits the image into four quarters that differ in red and green, so that each turn or
    // reflection moves a different colour to a given corner.
    const auto getColour = [](bool isRight, bool isTop) {
        return Pixels{static_cast<unsigned char>(isRight ? 200 : 50), static_cast<unsigned char>(isTop ? 200 : 50),
                      100};
    };
    for (int i = 0; i < Width * Height; ++i)
        std::ranges::copy(getColour(i % Width >= Width / 2, i / Width >= Height / 2),
                          image->GetPixelsToModify() + 3 * i);
    image->SetXPixelSize(1);
    image->SetYPixelSize(1);
    auto* const group = new QRT2DBagRep;
    group->AddChild(*new QRT2DImagePixelRep(place, image.Get(), QRT2DImagePixelGP::Averaged, 0, 0, 0));
    sheet->AddChild(*group);
    view.AddRep(sheet);
    // Centres a window of the given width on a place and returns the colour there. The place is
    // thus always at the same pixel, whatever matrix and zoom are used.
    const auto getMiddle = [&](const QRTMathPoint2Df& at, float width) {
        Show(at.x - width / 2, at.y - width / 2, width);
        const Pixels drawn = Draw(false);
        const auto middle = drawn.begin() + 3 * (Size / 2 * Size + Size / 2);
        return Pixels(middle, middle + 3);
    };
    // Far away from the image, so this is the colour of the empty paper.
    const Pixels paper = getMiddle({1000, 1000}, 10);

    const struct
    {
        const char* what;
        QRTMathVector2Df x, y;
    } groups[] = {
        {"as it is", {1, 0}, {0, 1}},
        {"turned by 90 degrees", {0, 1}, {-1, 0}},
        {"by 180", {-1, 0}, {0, -1}},
        {"by 30", {0.866f, 0.5f}, {-0.5f, 0.866f}},
        {"mirrored", {-1, 0}, {0, 1}},
        {"stretched", {2, 0}, {0, 0.7f}},
        {"slanted and smaller", {0.5f, 0}, {0.3f, 0.4f}},
    };
    for (const auto& [what, x, y] : groups) {
        const QRT3x3Matrix matrix(x, y, {70, -20});
        group->SetMatrix(matrix);
        for (const float width : {200.f, 40.f, 2.f}) {
            // Takes a place as a part of the image's width and height and sends it through the
            // matrix of the group. With the turn by 90 degrees, 0.8 across and 0.2 up is (29, 14)
            // in the group and (70 - 14, -20 + 29) = (56, 9) in the sheet.
            const auto getColourAt = [&](float across, float up) {
                return getMiddle(matrix * QRTMathPoint2Df(place[0] + across * Width, place[1] + up * Height), width);
            };
            for (const bool isRight : {false, true})
                for (const bool isTop : {false, true})
                    EXPECT_EQ(getColourAt(isRight ? 0.8f : 0.2f, isTop ? 0.8f : 0.2f), getColour(isRight, isTop))
                        << what << ", " << width << isRight << isTop;
            // Four places that are a fifth of the image outside its borders. If only the box
            // around the turned image were filled, some of them would not be paper.
            for (const auto& [across, up] : {std::pair{-0.2f, 0.5f}, {1.2f, 0.5f}, {0.5f, -0.2f}, {0.5f, 1.2f}})
                EXPECT_EQ(getColourAt(across, up), paper) << what << ", " << width << ": " << across << ", " << up;
        }
    }
}

/// Whatever the zoom, and wherever between pixels their border lies.
TEST_F(SheetTest, ImagesThatAdjoinHaveNoGapBetweenThem)
{
    // The image has 50 pixels of 0.2 units, so it covers 10 by 10 units. Each matrix below maps
    // the second copy onto the square from x = 10 to 20 and y = 0 to 10, so that both share the
    // border at x = 10.
    constexpr int Side = 50;
    constexpr float place[] = {0, 0};
    const auto image = QRTMake<QRTPixelImage>(Side, Side, QRTPixelsRGB);
    std::fill_n(image->GetPixelsToModify(), 3 * Side * Side, static_cast<unsigned char>(200));
    image->SetXPixelSize(0.2f);
    image->SetYPixelSize(0.2f);
    const struct
    {
        const char* what;
        QRT3x3Matrix second; // the first one has its corner in the origin
    } groups[] = {
        {"beside", {{1, 0}, {0, 1}, {10, 0}}},
        {"turned by 180 degrees", {{-1, 0}, {0, -1}, {20, 10}}},
        {"turned by 90", {{0, 1}, {-1, 0}, {20, 0}}},
        {"mirrored", {{-1, 0}, {0, 1}, {20, 0}}},
    };
    view.AddRep(sheet);
    for (const auto& [what, second] : groups) {
        std::vector<QRT2DBagRep*> pair;
        for (const QRT3x3Matrix& matrix : {QRT3x3Matrix({1, 0}, {0, 1}, {0, 0}), second}) {
            auto* const group = pair.emplace_back(new QRT2DBagRep);
            group->AddChild(*new QRT2DImagePixelRep(place, image.Get(), QRT2DImagePixelGP::Averaged, 0, 0, 0));
            group->SetMatrix(matrix);
            sheet->AddChild(*group);
        }
        int gaps = 0;
        for (float width = 4; width < 40; width += 0.9f)
            for (const float aside : {0.f, 0.13f, 0.5f * width / Size}) { // at last through the middles of pixels
                // Puts the common border into the middle of the picture, shifted by aside.
                Show(10 - width / 2 + aside, 5 - width / 2, width);
                const Pixels drawn = Draw(false);
                // Looks at 20 pixels of the middle row, ten on each side of the border. At the
                // widest view they span 4 units, well inside the two images, so any byte other
                // than 200 is paper showing through or mixed in.
                const auto row = drawn.begin() + 3 * Size * (Size / 2);
                gaps += std::any_of(row + 3 * (Size / 2 - 10), row + 3 * (Size / 2 + 10),
                                    [](unsigned char colour) { return colour != 200; });
            }
        EXPECT_EQ(gaps, 0) << what;
        for (QRT2DBagRep* const group : pair) {
            sheet->RemoveChild(*group);
            group->Destroy();
        }
    }
}

/// Wherever between these they lie.
TEST_F(SheetTest, ImagesAreSharpWhereTheirPixelsAreAsLargeAsThoseOfTheScreen)
{
    constexpr int Side = 100;
    constexpr float Pixel = 0.3f;
    constexpr float place[] = {0, 0};
    // Columns of 0 and 200 take turns. As a row has an even number of pixels, each one starts with
    // the same colour and the stripes are vertical. Any mixing of neighbours gives a value between
    // the two.
    const auto image = QRTMake<QRTPixelImage>(Side, Side, QRTPixelsRGB);
    for (int i = 0; i < 3 * Side * Side; ++i)
        image->GetPixelsToModify()[i] = i / 3 % 2 * 200;
    image->SetXPixelSize(Pixel);
    image->SetYPixelSize(Pixel);
    sheet->AddChild(*new QRT2DImagePixelRep(place, image.Get(), QRT2DImagePixelGP::Averaged, 0, 0, 0));
    view.AddRep(sheet);
    for (const float aside : {0.f, 0.3f, 0.5f, 0.8f}) {
        // The view is 200 * 0.3 units wide, so a pixel of the image is as large as one of the
        // screen. The image starts at screen pixel 50 - aside, which puts its pixels anywhere
        // between two of the screen.
        Show((aside - Side / 2) * Pixel, -Side / 2 * Pixel, Size * Pixel);
        const Pixels drawn = Draw(false);
        const auto row = drawn.begin() + 3 * Size * (Size / 2);
        // Takes the 20 pixels around the middle, inside the image. Only the two original values
        // may occur there; a third one would mean blurring.
        const std::set colours(row + 3 * (Size / 2 - 10), row + 3 * (Size / 2 + 10));
        EXPECT_EQ(colours, (std::set<unsigned char>{0, 200})) << aside;
    }
}

/// Among lines, in their order, and as they are now.
TEST_F(SheetTest, ImagesLieWhereTheyCameAndShowTheirPixels)
{
    constexpr int Side = 20, Count = 40;
    const auto getColour = [](int i) { return Pixels{static_cast<unsigned char>(5 * i), 100, 200}; };
    // Writes a new colour into the pixels that the image already has. Alpha is 255 for the first
    // 200 pixels, the lower ten rows, and 0 for the rest.
    const auto fill = [](QRTPixelImage& image, const Pixels& colour) {
        unsigned char* const pixels = image.GetPixelsToModify();
        for (int i = 0; i < Side * Side; ++i) {
            std::ranges::copy(colour, pixels + 4 * i);
            pixels[4 * i + 3] = i < Side * Side / 2 ? 255 : 0; // the upper half is clear
        }
    };
    // Keeps the primitives, so that their pixels can be reached after the reps have been added to
    // the sheet.
    std::vector<QRT2DImagePixelGP*> images;
    for (int i = 0; i < Count; ++i) {
        const float place[] = {static_cast<float>(10 + i), 20};
        const auto image = QRTMake<QRTPixelImage>(Side, Side, QRTPixelsRGBA);
        fill(*image, getColour(i));
        images.push_back(new QRT2DImagePixelGP(place, image.Get(), QRT2DImagePixelGP::FixedSize, 0, 0, 0));
        sheet->AddChild(*new QRT2DCustomRep(images.back(), MakeLook(0, 0, 0)));
        auto* const line =
            new QRT2DLineRep(QRTMathPoint2Df(place[0] + 0.75f, 0), QRTMathPoint2Df(place[0] + 0.75f, 100));
        line->SetColor(QRTGraphicAttributeSet::DirectColor);
        line->SetColorRGBA(255, 255, 0, 255);
        sheet->AddChild(*line);
    }
    view.AddRep(sheet);
    Show(0, 0, 100);
    const auto getPixel = [](const Pixels& drawn, int x, int y) {
        const auto pixel = drawn.begin() + 3 * (y * Size + x);
        return Pixels(pixel, pixel + 3);
    };
    const Pixels yellow{255, 255, 0};
    // The first pass changes nothing, the second image 7, the third the last image. The sheet
    // isn't told, so the pictures must come from the pixels as they are at that moment.
    for (const int changed : {-1, 7, Count - 1}) {
        if (changed >= 0) {
            float* place;
            QRTPixelImage* image;
            int alphaMode, x, y;
            images[changed]->Get(&place, &image, &alphaMode, &x, &y);
            fill(*image, {1, 2, 3});
        }
        const Pixels drawn = Draw(true);
        EXPECT_TRUE(Draw(false) == drawn);
        for (int i = 0; i < Count; ++i) { // two pixels of each lie free, and its line on the second one
            const int left = 20 + 2 * i;
            // Image 7 keeps its new colour in the third pass, as the changes aren't undone.
            const Pixels colour = i == changed || (i == 7 && changed > 7) ? Pixels{1, 2, 3} : getColour(i);
            // Rows 40 to 49 are the opaque half of the images and rows 50 to 59 the clear one. At
            // row 45 the colours show that each image lies over the one before, and its line over
            // both; at row 55 there must be paper.
            EXPECT_EQ(getPixel(drawn, left, 45), colour) << i << ", " << changed;
            EXPECT_EQ(getPixel(drawn, left + 1, 45), yellow) << i;
            EXPECT_EQ(getPixel(drawn, left, 55), getPixel(drawn, 0, 0)) << i;
        }
    }
}

/// Whatever colour these have.
TEST_F(SheetTest, SmallImagesFadeIntoTheirClearParts)
{
    constexpr int Side = 40, Clear = 21; // the first column
    const auto image = QRTMake<QRTPixelImage>(Side, Side, QRTPixelsRGBA);
    // Columns 0 to 20 are white and opaque, the others black and fully clear. If the black were
    // mixed in without regard to alpha, the border would come out too dark.
    for (int i = 0; i < Side * Side; ++i)
        std::fill_n(image->GetPixelsToModify() + 4 * i, 4, i % Side < Clear ? 255 : 0);
    image->SetXPixelSize(1);
    image->SetYPixelSize(1);
    const float place[] = {100, 100};
    view.AddRep(sheet);
    for (const int quality : {2, 3}) {
        auto* const rep = new QRT2DImagePixelRep(place, image.Get(), quality, 0, 0, 0);
        sheet->AddChild(*rep);
        // The view is 400 units wide, so one screen pixel covers two columns of the image, and the
        // image starts at screen pixel 50.
        Show(0, 0, 2 * Size);
        const Pixels drawn = Draw(false);
        // Reads column x of the reduced image in row 60, half way up. Column 40 is beyond the
        // image, which is 20 pixels wide now, and so gives the paper.
        const auto getRed = [&](int x) { return int{drawn[3 * (60 * Size + 50 + x)]}; };
        EXPECT_EQ(getRed(Clear / 2 - 1), 255);
        // Screen column 10 covers image columns 20 and 21, one white and one clear, so it must be
        // the mean of white and paper. Its neighbours cover 18 and 19, all white, and 22 and 23,
        // all clear.
        EXPECT_NEAR(getRed(Clear / 2), (255 + getRed(Side)) / 2, 2) << quality;
        EXPECT_EQ(getRed(Clear / 2 + 1), getRed(Side));
        sheet->RemoveChild(*rep);
        rep->Destroy();
    }
}
