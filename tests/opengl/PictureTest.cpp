/*
 * Draws small 3D scenes and 2D drawings into images and checks the pixels, mostly against a second
 * picture that should look the same. For 3D, a fixture builds a viewer with two boxes; a test
 * changes the scene, view mode or camera, takes a picture and measures it by green values, by ink
 * on white paper or by the number of differing pixels. Pictures come either from a support made
 * for an image or from a print support, which can also work in tiles. What a test adds to a viewer
 * must be taken out before it is destroyed.
 */
#include "Boxes.h"
#include "environments/QRTVisAdvancedHighlightData.h"
#include "environments/QRTVisGlobalIlluminationEnvData.h"
#include "environments/QRTVisInfiniteEnvironment.h"
#include "environments/QRTVisUniformGIEnvData.h"

#include "card/QRTDriver.h"
#include "clipping/QRTVisClippingFilter.h"
#include "files/QRTReadVrx.h"
#include "files/QRTWriteVrx.h"
#include "fonts/QRTFont.h"
#include "images/QRTPixelImage.h"
#include "looks/ColorEntries.h"
#include "looks/Inheritance.h"
#include "looks/ViewModes.h"
#include "picking/QRTPickPath.h"
#include "picking/QRTPickPathList.h"
#include "plugins/Scenes.h"
#include "primitives2d/QRT2DAnnotationTextGP.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "primitives2d/QRT2DLineGP.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/QRT2DCustomRep.h"
#include "reps2d/QRT2DLineRep.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCuboidRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRT3DMirrorRep.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTVisPrintSupport.h"
#include "system/QRTUnicodeString.h"
#include "tessellation/Cylinder.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVizUV3DRep.h"
#include "viewers/QRTViz2DViewer.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <ctime>
#include <limits>
#include <set>
#include <utility>
#include <vector>

// Pictures of what a viewer shows, larger than its window.

namespace {

// Green stands for the brightness of a pixel throughout these tests, since most of the scenes
// measured with it are grey, white or black. The null pointers leave out the other three channels.
unsigned GetGreen(const QRTPixelImage& picture, unsigned x, unsigned y)
{
    unsigned green = 0;
    picture.GetColorAtPixel(x, y, nullptr, &green, nullptr, nullptr);
    return green;
}

/// A sheet of one face in a colour of its own.
QRTSurfacicRep* MakeSheet(QRT3DFaceGP* face, unsigned char red, unsigned char green, unsigned char blue)
{
    // A copy, so that the colour set below doesn't reach the look that other bodies share.
    QRTGraphicAttributeSet look = Boxes::faceLook;
    look.SetType(QRTGraphicAttributeSet::SurfaceType);
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(red, green, blue, 255);
    auto* const sheet = new QRTSurfacicRep;
    sheet->AddGeomFace(face, new QRTGraphicAttributeSet(look));
    // The sphere comes from the face's own points, so a sheet needs no bounds from its caller,
    // whatever its size.
    sheet->AddBoundingElement({QRTMathPointf(face->GetSphereCenter()), face->GetSphereRadius(), 0});
    return sheet;
}

// The expected sizes and places below follow from these: a page at zoom 2.5 has 800 by 600 pixels,
// and the middle of the window is at 160, 120.
constexpr int WindowWidth = 320, WindowHeight = 240;

// Holds a viewer of 320 by 240 pixels and the scene it shows. The helpers draw through the
// viewer's own support, so whatever a test sets on the viewer or its main viewpoint counts in the
// next picture. Tests that need an empty view take the scene out of the viewer, but the fixture
// goes on owning it.
struct PicturesOfAViewer : testing::Test
{
    // Puts one box of either storage into the scene, so that the tests that keep it draw both
    // kinds at once. The view is framed last, when the scene is in the viewer and the window
    // exists.
    PicturesOfAViewer()
    {
        // The offset serves as x and as z, so the boxes stand at (-8, 0, -8) and (8, 0, 8), beside
        // each other and at different heights.
        for (const float x : {-8.f, 8.f}) {
            auto* const place = new QRT3DBagRep;
            QRT3DRep* const box = x < 0 ? Boxes::MakeStoredBox() : Boxes::MakePackedBox();
            // The box gets its bounds here, before it goes into a bag and the view is framed. The
            // sphere is about the box's own origin, and the matrix of the bag moves both.
            box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
            place->SetMatrix(QRT4x4Matrix(QRTMathVectorf(x, 0, x)));
            place->AddChild(*box);
            scene->AddChild(*place);
        }
        // Without the axes a picture holds nothing but the scene and the background, which the
        // counts of ink and of differing pixels rely on.
        viewer->SetReferenceAxis(0);
        viewer->AddRep(scene);
        viewer->Create(nullptr);
        viewer->Reframe();
    }
    ~PicturesOfAViewer() override
    {
        // Letting go of the viewer first means that it no longer refers to the scene when that is
        // destroyed.
        viewer = {};
        scene->Destroy();
    }

    QRTSupport& GetSupport() const { return *viewer->GetSupport(); }

    // Draws once through a new support that takes its settings from the window's and writes into
    // the image. That support is gone at the end of the statement, while the image keeps the
    // pixels. The size may differ from the window's.
    QRTRef<QRTPixelImage> Draw(int width = WindowWidth, int height = WindowHeight) const
    {
        // Three bytes a pixel: callers that walk through the bytes step by three and expect no
        // alpha.
        const auto image = QRTMake<QRTPixelImage>(width, height, QRTPixelsRGB);
        QRTRef<QRTSupport>::Take(createSupport(&GetSupport(), image.Get()))->Draw();
        return image;
    }

    // Takes a picture with exactly one of two ways of smoothing: eight jittered samples, or the
    // anti-aliasing of the card with no jittering.
    QRTRef<QRTPixelImage> DrawSmooth(bool isJittered, int width, int height) const ///< else the card does it
    {
        // The two settings exclude each other here, so a failure can be put down to one of them.
        // This mode stays as it is set, whereas the number of samples goes back to 0 after
        // drawing.
        viewer->SetAntiAliasingMode(!isJittered);
        GetSupport().SetNbJitteringSamples(isJittered ? 8 : 0);
        const QRTRef<QRTPixelImage> image = Draw(width, height);
        GetSupport().SetNbJitteringSamples(0);
        return image;
    }

    /// On a page with as many times the window's pixels, in those of the window.
    double GetInk(float zoom) const
    {
        // Ink is how far the bytes of a page lie below white, summed over the three channels, so a
        // black pixel counts 765 and an empty one nothing.
        QRTVisPrintSupport printer;
        printer.SetWhiteBackgroundMode(1);
        // Overlays and further viewpoints count as well, not just the main view.
        printer.ShowOnlyMainViewpoint(0);
        const auto picture = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), zoom));
        int width = 0, height = 0;
        picture->GetSize(width, height);
        const unsigned char* const pixels = picture->GetPixelsToRead();
        double ink = 0;
        for (int i = 0; i < 3 * width * height; ++i)
            ink += 255 - pixels[i];
        // A page at zoom 4 has 16 times the pixels. A black patch of 10 window pixels covers 160
        // there, and 160 * 765 / 16 is again 7650, as at zoom 1. So what grows with the page keeps
        // its ink, and what stays a pixel wide loses some.
        return ink / (zoom * zoom);
    }

    // Gives the ink that a rep adds to whatever the viewer shows already. It takes over the rep
    // and destroys it, so a caller that measures twice has to make a new one for the second time.
    double GetInkOf(QRT3DRep* rep) const ///< which is gone then
    {
        // Declared first and therefore destroyed last, after the rep has been taken out of the
        // viewer below.
        const OwnRep owned(rep);
        const double before = GetInk(1);
        viewer->AddRep(rep);
        const double ink = GetInk(1) - before;
        viewer->RemoveRep(rep);
        return ink;
    }

    // Half the height of the view at the focus, divided by the 120 pixels of half the window. With
    // a focus at 400 and an angle of 20 degrees that is 400 * 0.364 / 120, about 1.21. It holds
    // for things at the focus distance, so tests that size their parts in pixels set the focus to
    // where the parts are.
    float GetPixel() const ///< in the model, at the focus
    {
        constexpr float Degree = 0.0174533f;
        const QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
        return camera.GetFocusDistance() * std::tan(camera.GetAngle() * Degree) / (WindowHeight / 2);
    }

    QRTRef<QRTViz3DViewer> viewer = QRTMake<QRTViz3DViewer>("Scene", WindowWidth, WindowHeight);
    // Not counted by a reference here: the destructor of the fixture destroys it. Tests may take
    // it out of the viewer and put it back, but mustn't destroy it.
    QRT3DBagRep* const scene = new QRT3DBagRep;
};

/// How many pixels differ, by more than rounding does.
int CountDifferences(const QRTPixelImage& a, const QRTPixelImage& b, int most = 6)
{
    // Compares pixel by pixel and adds up the differences of red, green and blue; alpha is not
    // looked at. With the usual limit of 6, (10, 10, 10) and (12, 12, 12) still count as equal,
    // while (12, 12, 13) differs.
    int width, height, otherWidth, otherHeight, different = 0;
    a.GetSize(width, height);
    b.GetSize(otherWidth, otherHeight);
    // Pictures of unequal size or format can't be compared byte by byte. The result of -1 tells
    // this apart from a count, which is 0 or more.
    if (width != otherWidth || height != otherHeight || a.GetFormat() != b.GetFormat())
        return -1;
    // The step follows the format, so that pictures with an alpha byte can be compared as well.
    const int depth = a.GetbytesPerPixel();
    const unsigned char *first = a.GetPixelsToRead(), *second = b.GetPixelsToRead();
    for (int i = 0; i < width * height; ++i, first += depth, second += depth)
        different +=
            std::abs(first[0] - second[0]) + std::abs(first[1] - second[1]) + std::abs(first[2] - second[2]) > most;
    return different;
}

} // namespace

/// From afar a grating looks like its bars, and isn't black. Farther away it is no brighter. So it does in all views of a picture.
/// A line that stands alone before it stays black. Beside a smooth white one they are as faint.
TEST_F(PicturesOfAViewer, ShowEdgesFaintWhereTheyCrowd)
{
    constexpr int BarCount = 80, Side = 60; // pixels
    // The bars stand one unit apart, from x = -40 to 39 at z = 20, beside the two boxes that the
    // fixture has put into the scene.
    for (int i = 0; i < BarCount; ++i) {
        QRT3DRep* const bar = Boxes::MakePackedBoxOf({0.08f, 10, 0.1f});
        bar->SetBoundingElement(QRT3DBoundingSphere({}, 31, 0));
        auto* const place = new QRT3DBagRep;
        place->SetMatrix(QRT4x4Matrix(QRTMathVectorf(static_cast<float>(i - BarCount / 2), 0, 20)));
        place->AddChild(*bar);
        scene->AddChild(*place);
    }
    // Not constant: the function below refers to it, so that it measures in the right half of the
    // window once a second view lies there.
    int middle = WindowWidth / 2;
    // The mean green of a patch of 60 columns about the middle, by default of the 60 rows from 90
    // to 149. At the rim it takes the 4 rows from 150 to 153, just beyond that square. It moves
    // the camera and sets the edges itself, so the order of its calls doesn't matter.
    const auto getBrightness = [&](float distance, bool hasEdges, bool isSmooth, bool isAtRim = false) {
        const int rows = isAtRim ? 4 : Side, first = (WindowHeight - rows) / 2 + (isAtRim ? 32 : 0);
        viewer->GetMain3DViewpoint()->Set({0, 0, distance}, {0, 0, -1}, {0, 1, 0});
        viewer->SetViewMode(QRTViewMode::Edges, hasEdges);
        const QRTRef<QRTPixelImage> picture =
            isSmooth ? DrawSmooth(false, WindowWidth, WindowHeight) : Draw(WindowWidth, WindowHeight);
        unsigned sum = 0;
        for (int y = 0; y < rows; ++y)
            for (int x = 0; x < Side; ++x)
                sum += GetGreen(*picture, middle - Side / 2 + x, first + y);
        // A whole number, rounded down; the comparison of two of these means below allows for that
        // with one step of tolerance.
        return sum / (rows * Side);
    };
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    // Adds a line through the axis of the view at z = 80, between the camera and the bars at z =
    // 20. It belongs to the main viewpoint rather than to the scene, so it has to be removed
    // there.
    const auto addLine = [&](float x, float y, std::uint8_t shade) {
        QRTGraphicAttributeSet look;
        look.SetType(QRTGraphicAttributeSet::LineType);
        look.SetColor(QRTGraphicAttributeSet::DirectColor);
        look.SetColorRGBA(shade, shade, shade, 255);
        const float ends[] = {-x, -y, 80, x, y, 80};
        auto* const line = new QRT3DCustomRep(new QRT3DLineGP(ends, 2, 1, QRT3DLineGP::Segments), look);
        // Half the length of either line is just over 40, for example 40.2 for the one to (4, 40),
        // so 41 covers both.
        line->SetBoundingElement(QRT3DBoundingSphere({0, 0, 80}, 41, 0));
        viewer->GetMain3DViewpoint()->AddRep(line);
        return line;
    };
    // Nearly level, it rises by 1 over 40 units, so within the columns looked at it stays near the
    // middle row.
    QRT3DRep* line = addLine(40, 1, 0);
    viewer->GetMain3DViewpoint()->Set({0, 0, 400}, {0, 0, -1}, {0, 1, 0});
    viewer->SetViewMode(QRTViewMode::Edges, 1);
    const QRTRef<QRTPixelImage> withLine = Draw(WindowWidth, WindowHeight);
    for (int x = middle - Side / 2; x < middle + Side / 2; ++x) {
        // One dark pixel in each column is enough, since the line may cross from one row to the
        // next; a column without one would be a gap in the line.
        int darkest = 255;
        for (int y = WindowHeight / 2 - 4; y < WindowHeight / 2 + 4; ++y)
            darkest = std::min<int>(darkest, GetGreen(*withLine, x, y));
        EXPECT_LT(darkest, 20) << x;
    }
    viewer->GetMain3DViewpoint()->RemoveRep(line);
    line->Destroy();
    // The darkest red in 16 by 16 pixels about the middle. It falls where an edge shows more
    // strongly, so it tells whether the white line makes the edges beside it stand out.
    const auto getLeastRed = [&] { // blue edges have hardly any
        const QRTRef<QRTPixelImage> picture = DrawSmooth(false, WindowWidth, WindowHeight);
        unsigned least = 255;
        for (int y = WindowHeight / 2 - 8; y < WindowHeight / 2 + 8; ++y)
            for (int x = middle - 8; x < middle + 8; ++x) {
                unsigned red = 0;
                picture->GetColorAtPixel(x, y, &red, nullptr, nullptr, nullptr);
                least = std::min(least, red);
            }
        return least;
    };
    const unsigned leastRed = getLeastRed();
    line = addLine(4, 40, 255);
    // Two steps are left for rounding: if the least red was 100 before, it may be 98 beside the
    // white line, but not 97.
    EXPECT_GE(getLeastRed() + 2, leastRed);
    viewer->GetMain3DViewpoint()->RemoveRep(line);
    line->Destroy();
    // The second round repeats the measurements with a clipping plane through z = 20, the height
    // at which the bars are placed. It is added once and stays until the end of the test.
    for (const bool isCut : {false, true}) {
        const float point[] = {0, 0, 20}, kept[] = {0, 0, -1};
        if (isCut)
            viewer->AddClippingPlane(1, point, kept, 0);
        for (const bool isSmooth : {false, true}) {
            const unsigned brightness = getBrightness(220, true, isSmooth);
            // Edges may take at most three tenths of the light: where the picture without edges
            // has a mean of 200, the one with them must be above 140.
            EXPECT_GT(brightness, 0.7 * getBrightness(220, false, isSmooth)) << isCut << isSmooth;
            const unsigned farther = getBrightness(400, true, isSmooth);
            EXPECT_LE(farther, brightness + 1) << isCut << isSmooth;
            EXPECT_GE(getBrightness(400, true, isSmooth, true), 0.9 * farther) << isCut << isSmooth;
        }
        // The measurements above have left the camera at 400. It must be back at 220 before the
        // viewpoint is copied, since the copy takes over this view.
        viewer->GetMain3DViewpoint()->Set({0, 0, 220}, {0, 0, -1}, {0, 1, 0});
        const auto second = QRTMake<QRT3DViewpoint>(*viewer->GetMain3DViewpoint());
        second->AddRep(scene);
        viewer->AddViewpoint(second.Get(), QRTPlacedInFront);
        // The second view covers the right half, from column 160 on. With the middle at 240 the
        // patch reaches from 210 to 269 and lies wholly inside it.
        second->SetGLViewport(WindowWidth / 2, 0, WindowWidth / 2, WindowHeight);
        middle = WindowWidth * 3 / 4;
        // Measured both while the view in front is a further one and while it counts as a main one
        // itself.
        for (const int isMain : {0, 1}) {
            second->SetMain3DViewpoint(isMain);
            EXPECT_GT(getBrightness(220, true, false), 0.7 * getBrightness(220, false, false)) << isCut << isMain;
        }
        // Back to the whole window and a single view, as the next round expects them.
        middle = WindowWidth / 2;
        viewer->RemoveViewpoint(second.Get());
    }
}

/// So flat that its edges fill the few rows of pixels it has. They lie far behind each other, but in one plane.
TEST_F(PicturesOfAViewer, ShowTheColourOfADeckThatIsSeenFlat)
{
    // The 200 columns are the middle ones of the picture, from 250 to 449, so that the ends of the
    // deck don't count.
    constexpr int BoardCount = 9, Width = 700, Height = 450, Columns = 200, RowsOfOutline = 4;
    constexpr unsigned Black = 50;
    constexpr float Pitch = 127.5f;
    viewer->RemoveRep(scene);
    auto* const deck = new QRT3DBagRep;
    for (int i = 0; i < BoardCount; ++i) {
        QRT3DRep* const board = Boxes::MakePackedBoxOf({144, 20, 10});
        board->SetBoundingElement(QRT3DBoundingSphere({}, 730, 0));
        auto* const place = new QRT3DBagRep;
        // With nine boards the middle one is at 0 and the outer ones at -4 * 127.5 = -510 and 510.
        place->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, Pitch * static_cast<float>(i - BoardCount / 2), 0)));
        place->AddChild(*board);
        deck->AddChild(*place);
    }
    viewer->AddRep(deck);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    camera.SetAngle(7);
    // The sight passes through the origin and falls by 240 over a way of about 9960, which is 1.4
    // degrees. The nine boards therefore lie almost in one line, one behind the other.
    camera.Set({-3000, -9500, 240}, {3000, 9500, -240}, {0, 0, 1});
    for (const bool isSmooth : {false, true}) {
        const QRTRef<QRTPixelImage> picture = isSmooth ? DrawSmooth(false, Width, Height) : Draw(Width, Height);
        int black = 0;
        for (int x = (Width - Columns) / 2; x < (Width + Columns) / 2; ++x)
            for (int y = 0; y < Height; ++y)
                black += GetGreen(*picture, x, y) < Black;
        // On average fewer than four black pixels in a column, 800 in all. If the edges of the
        // boards behind showed as well, the deck would be black from top to bottom.
        EXPECT_LT(black, RowsOfOutline * Columns) << isSmooth;
    }
    // The deck belongs to this test, so it leaves the viewer before it is destroyed.
    viewer->RemoveRep(deck);
    deck->Destroy();
}

/// From afar fences let through what they really do, and dense rows of rods hide what lies behind them.
TEST_F(PicturesOfAViewer, ShowWhatLiesBehindFences)
{
    constexpr int WireCount = 200, Side = 40; // pixels
    // The wires stand at x = -50 to 49.5, half a unit apart, and reach from y = -40 to 40.
    constexpr float Gap = 0.5f, Reach = 40;
    constexpr double GreenOfGround = 225; // below the fence, in an ambiance
    // One kind of fence and the share of light it has to let through. Wires of radius 0.02 cover
    // 0.04 of every 0.5 units, the teeth of the comb 0.4, which leaves a fifth of the light
    // between them.
    struct Case
    {
        const char* what;
        float radius;       ///< 0: free lines
        double least, most; ///< of the light that comes through
    } cases[] = {{"wires", 0.02f, 0.65, 0.9}, {"lines", 0, 0.65, 0.9}, {"a comb", 0.2f, 0, 0.4}};
    // Has no type yet, as the loop sets the one for solids or for lines just before each use.
    QRTGraphicAttributeSet black;
    black.SetColor(QRTGraphicAttributeSet::DirectColor);
    black.SetColorRGBA(0, 0, 0, 255);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
    viewer->GetMain3DViewpoint()->Set({0, 0, 400}, {0, 0, -1}, {0, 1, 0});
    // The sum of green over the 40 by 40 pixels in the middle; the index gives the column by its
    // remainder and the row by its quotient. At most it is 1600 * 255 = 408000, which fits easily.
    const auto getBrightness = [&](bool isSmooth) {
        const QRTRef<QRTPixelImage> picture =
            isSmooth ? DrawSmooth(false, WindowWidth, WindowHeight) : Draw(WindowWidth, WindowHeight);
        unsigned sum = 0;
        for (int i = 0; i < Side * Side; ++i)
            sum += GetGreen(*picture, (WindowWidth - Side) / 2 + i % Side, (WindowHeight - Side) / 2 + i / Side);
        return sum;
    };
    // What is seen without a fence, jagged at 0 and smooth at 1, so that the flag serves as the
    // index. It must be taken before the other viewpoint and the fences are there.
    const unsigned behind[] = {getBrightness(false), getBrightness(true)};
    // A second viewpoint of the same view over the whole window. A fence in it is drawn apart from
    // the scene behind, whereas in the main viewpoint both are drawn together.
    const auto over = QRTMake<QRT3DViewpoint>(*viewer->GetMain3DViewpoint());
    viewer->AddViewpoint(over.Get(), QRTPlacedInFront);
    over->SetGLViewport(0, 0, WindowWidth, WindowHeight);
    QRTGraphicAttributeSet glass;
    glass.SetType(QRTGraphicAttributeSet::SolidType);
    glass.SetColor(QRTGraphicAttributeSet::DirectColor);
    glass.SetColorRGBA(90, 90, 90, 230);
    glass.SetTransparentMode(1);
    // A sheet of 80 by 80 at z = -3, just behind the fences at z = 0. It isn't in the viewer yet,
    // since the first comparisons go without it.
    auto* const pane = new QRT3DCuboidRep({-Reach, -Reach, -3}, {2 * Reach, 0, 0}, {0, 2 * Reach, 0}, {0, 0, 1}, 3);
    pane->SetGraphicAttributeSet(glass);
    for (const Case& c : cases) {
        auto* const fence = new QRT3DBagRep;
        for (int i = 0; i < WireCount; ++i) {
            const float x = Gap * static_cast<float>(i - WireCount / 2), ends[] = {x, -Reach, 0, x, Reach, 0};
            QRT3DRep* wire;
            if (c.radius > 0) {
                black.SetType(QRTGraphicAttributeSet::SolidType);
                wire = new QRT3DCylinderRep({x, -Reach, 0}, {x, Reach, 0}, c.radius);
                wire->SetGraphicAttributeSet(black);
            } else {
                black.SetType(QRTGraphicAttributeSet::LineType);
                wire = new QRT3DCustomRep(new QRT3DLineGP(ends, 2, 1, QRT3DLineGP::Segments), black);
                // The line primitive is given its bounds by hand; the sphere about the middle of
                // the wire has half its length as radius.
                wire->SetBoundingElement(QRT3DBoundingSphere({x, 0, 0}, Reach, 0));
            }
            fence->AddChild(*wire);
        }
        // The same fence goes first into the viewpoint that has the scene and then into the one
        // over it, and must let through the same share of light in both.
        for (QRT3DViewpoint* const view : {viewer->GetMain3DViewpoint(), over.Get()}) {
            view->AddRep(fence);
            for (const bool isSmooth : {false, true}) {
                const double light = static_cast<double>(getBrightness(isSmooth)) / behind[isSmooth];
                EXPECT_GE(light, c.least) << c.what << isSmooth << (view == over.Get());
                EXPECT_LE(light, c.most) << c.what << isSmooth << (view == over.Get());
            }
            view->RemoveRep(fence);
        }
        viewer->GetMain3DViewpoint()->AddRep(pane);
        // The reference for this part holds the pane but not yet the fence, so the quotient below
        // is again what the fence alone takes away.
        const unsigned ofPane[] = {getBrightness(false), getBrightness(true)};
        viewer->GetMain3DViewpoint()->AddRep(fence);
        for (const bool isSmooth : {false, true}) {
            const double light = static_cast<double>(getBrightness(isSmooth)) / ofPane[isSmooth];
            EXPECT_GE(light, c.least) << c.what << " before glass" << isSmooth;
            EXPECT_LE(light, c.most) << c.what << " before glass" << isSmooth;
        }
        // The pane has to go first, as the ground is meant to be seen straight through the fence.
        viewer->GetMain3DViewpoint()->RemoveRep(pane);
        viewer->SetInfiniteEnvironment("CleanSpace");
        // There is no picture without the fence to compare with here, so the sum is set against
        // 1600 pixels of the known green, 225 * 1600 = 360000.
        const double ofGround = getBrightness(false) / (GreenOfGround * Side * Side);
        EXPECT_GE(ofGround, c.least) << c.what;
        EXPECT_LE(ofGround, c.most) << c.what;
        // The ambiance goes again before the next fence, whose first comparisons use the pictures
        // taken without one.
        viewer->SetInfiniteEnvironment(nullptr);
        viewer->GetMain3DViewpoint()->RemoveRep(fence);
        fence->Destroy();
    }
    viewer->RemoveViewpoint(over.Get());
    pane->Destroy();
}

/// Both are open surfaces, and are drawn together.
TEST_F(PicturesOfAViewer, ShowFencesAlikeBesideTexturedFaces)
{
    constexpr int WireCount = 80;
    constexpr float Distance = 400, Gap = 1.3f, Width = 0.4f; // the last ones in pixels
    viewer->RemoveRep(scene);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Materials, 1);
    viewer->GetMain3DViewpoint()->Set({0, 0, Distance}, {0, 0, -1}, {0, 1, 0});
    // The focus is where the wires are, so that the size of a pixel below holds for them.
    viewer->GetMain3DViewpoint()->SetFocus(Distance);
    const float pixel = GetPixel(), reach = 50 * pixel;
    auto* const fence = new QRT3DBagRep;
    // The wires begin in the middle of the window and go on to the right, 1.3 pixels apart and 0.4
    // wide, over a little more than 100 pixels. The pixel that is read, 50 to the right, lies
    // among them.
    for (int i = 0; i < WireCount; ++i) {
        const float x = static_cast<float>(i) * Gap * pixel;
        fence->AddChild(*new QRT3DCylinderRep({x, -reach, 0}, {x, reach, 0}, Width / 2 * pixel));
    }
    auto* const aside = new QRT3DBagRep;
    QRT3DRep* const label = Boxes::MakeCutOut();
    Boxes::ShowColumns(*label, {255}, QRTTextureTrilinear);
    aside->AddChild(*label);
    // A hundred pixels to the left, so the label doesn't cover the wires. Its mere presence must
    // not change how they are drawn.
    aside->SetMatrix(QRT4x4Matrix(QRTMathVectorf(-100 * pixel, 0, 0)));
    viewer->AddRep(fence);
    // Taken before the label is added, as the value that has to come out again exactly.
    const unsigned alone = GetGreen(*Draw(), WindowWidth / 2 + 50, WindowHeight / 2);
    viewer->AddRep(aside);
    EXPECT_EQ(GetGreen(*Draw(), WindowWidth / 2 + 50, WindowHeight / 2), alone);
    for (QRT3DBagRep* const rep : {fence, aside}) {
        viewer->RemoveRep(rep);
        rep->Destroy();
    }
}

/// Where the wires of both lie now closer together and now wider apart.
TEST_F(PicturesOfAViewer, ShowNetsBehindEachOtherInAnEvenColour)
{
    // The square of 160 pixels is split into 8 by 8 parts of 20 pixels, each judged by its darkest
    // pixel.
    constexpr int Side = 160, Part = 20, PartsInRow = Side / Part; // pixels
    constexpr float Distance = 400, Mesh = 8, Radius = 0.15f;      // … the last ones, too
    constexpr unsigned Even = 28;
    viewer->RemoveRep(scene);
    // On plain white, whatever is darker comes from the wires.
    viewer->SetGraduatedBackground(0);
    viewer->SetBackgroundColor(1, 1, 1, 1);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
    viewer->GetMain3DViewpoint()->Set({0, 0, Distance}, {0, 0, -1}, {0, 1, 0});
    viewer->GetMain3DViewpoint()->SetFocus(Distance);
    const float pixel = GetPixel(), reach = 200 * pixel;
    QRTGraphicAttributeSet black;
    black.SetType(QRTGraphicAttributeSet::SolidType);
    black.SetColor(QRTGraphicAttributeSet::DirectColor);
    black.SetColorRGBA(0, 0, 0, 255);
    auto* const nets = new QRT3DBagRep;
    const auto addWire = [&](const QRTMathPointf& from, const QRTMathPointf& to) {
        auto* const wire = new QRT3DCylinderRep(from, to, Radius * pixel);
        wire->SetGraphicAttributeSet(black);
        nets->AddChild(*wire);
    };
    // The second net lies 172 behind the first. In perspective its mesh of 8 pixels looks like 8 *
    // 400 / 572, about 5.6, so the wires of the two fall together in some places and between each
    // other in others.
    for (const float z : {0.f, -0.43f * Distance})
        for (float place = -reach; place <= reach; place += Mesh * pixel) {
            addWire({place, -reach, z}, {place, reach, z});
            addWire({-reach, place, z}, {reach, place, z});
        }
    viewer->AddRep(nets);
    for (const bool isSmooth : {false, true}) {
        const QRTRef<QRTPixelImage> picture =
            isSmooth ? DrawSmooth(false, WindowWidth, WindowHeight) : Draw(WindowWidth, WindowHeight);
        unsigned darkest = 255, brightest = 0;
        // Parts are counted row by row: number 10 is the third in the second row, with its corner
        // 40 pixels to the right of the square's and 20 further along y.
        for (int part = 0; part < PartsInRow * PartsInRow; ++part) {
            const int left = (WindowWidth - Side) / 2 + part % PartsInRow * Part;
            const int top = (WindowHeight - Side) / 2 + part / PartsInRow * Part;
            // A part is larger than two meshes of either net, so each has wires of both in it.
            // What is compared is how dark these get, not how many there are.
            unsigned ofWires = 255;
            for (int i = 0; i < Part * Part; ++i)
                ofWires = std::min(ofWires, GetGreen(*picture, left + i % Part, top + i / Part));
            darkest = std::min(darkest, ofWires);
            brightest = std::max(brightest, ofWires);
        }
        // If wires that fall together grew darker than single ones, the darkest parts would be far
        // from the brightest ones; 28 steps are allowed.
        EXPECT_LE(brightest - darkest, Even) << isSmooth;
    }
    viewer->RemoveRep(nets);
    nets->Destroy();
}

/// Whatever part of a pixel they take beside whole ones.
TEST_F(PicturesOfAViewer, ShowBarsOfOneSizeAlike)
{
    constexpr int BarCount = 30;
    // The fraction makes the bars begin at different parts of a pixel. The 30 bars reach from
    // 109.5 pixels left of the middle to about 102 right of it, so all of them are in the window.
    constexpr float Distance = 400, Gap = 7.3f; // the last one in pixels
    viewer->RemoveRep(scene);
    viewer->SetGraduatedBackground(0);
    viewer->SetBackgroundColor(1, 1, 1, 1);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    viewer->GetMain3DViewpoint()->Set({0, 0, Distance}, {0, 0, -1}, {0, 1, 0});
    viewer->GetMain3DViewpoint()->SetFocus(Distance);
    const float pixel = GetPixel();
    for (const float width : {1.7f, 2.3f, 2.7f}) {
        auto* const fence = new QRT3DBagRep;
        for (int i = 0; i < BarCount; ++i) {
            const float x = static_cast<float>(i - BarCount / 2) * Gap * pixel, reach = 50 * pixel;
            fence->AddChild(*new QRT3DCylinderRep({x, -reach, 0}, {x, reach, 0}, width / 2 * pixel));
        }
        viewer->AddRep(fence);
        const QRTRef<QRTPixelImage> picture = Draw();
        int pixels = 0;
        // Counts the pixels of the middle row that aren't white. It doesn't matter how dark they
        // are, just how many columns the bars take.
        for (int x = 0; x < WindowWidth; ++x)
            pixels += GetGreen(*picture, x, WindowHeight / 2) < 255;
        // Each bar takes its width rounded to whole pixels: 1.7 and 2.3 give 2 and together 60,
        // while 2.7 gives 3 and together 90. A single bar that is drawn wider or narrower spoils
        // the sum.
        EXPECT_EQ(pixels, BarCount * std::lround(width)) << width;
        viewer->RemoveRep(fence);
        fence->Destroy();
    }
}

// Takes the same page at once and in tiles, shaded and as a drawing with hidden lines removed, and
// expects them to be equal. Then checks the size of a page on white and that its paper is purely
// white.
TEST_F(PicturesOfAViewer, HaveNoSeams)
{
    QRTVisPrintSupport printer;
    for (const bool isDrawing : {false, true}) {
        viewer->SetHLR(isDrawing);
        // A tiling size of 0 is used for the picture in one piece that the tiled ones are held
        // against.
        printer.SetTilingSize(0);
        const auto atOnce = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 900u, 700u));
        ASSERT_TRUE(atOnce);
        // The sides 256 and 512 divide neither 900 nor 700, and 300 divides the width alone, so
        // the page is no whole number of tiles in at least one direction.
        for (const unsigned side : {256u, 300u, 512u}) {
            printer.SetTilingSize(side);
            const auto tiled = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 900u, 700u));
            ASSERT_TRUE(tiled);
            EXPECT_EQ(CountDifferences(*tiled, *atOnce), 0) << side << (isDrawing ? " without hidden lines" : "");
        }
    }
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    int white = 0;
    unsigned red, green, blue, alpha;
    printer.SetWhiteBackgroundMode(1);
    // The zoom applies to the window's size: 320 * 2.5 = 800 and 240 * 2.5 = 600.
    const auto onPaper = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 2.5f));
    int width, height;
    onPaper->GetSize(width, height);
    EXPECT_EQ(width, 800);
    EXPECT_EQ(height, 600);
    onPaper->GetColorAtPixel(1, 1, &red, &green, &blue, &alpha);
    // Three channels of 255 each, so the corner of the page is white.
    EXPECT_EQ(red + green + blue, 765u);
    // Every tenth pixel of the middle row makes 80 samples. At least one of them must not have
    // full red, as the boxes stand there.
    for (int x = 0; x < width; x += 10)
        white += onPaper->GetColorAtPixel(x, height / 2, &red, &green, &blue, &alpha) == QRTPixelsRGB && red == 255;
    EXPECT_LT(white, width / 10) << "the boxes";
    constexpr unsigned char NearlyWhite = 254;
    const unsigned char* const pixels = onPaper->GetPixelsToRead();
    // A white that went through blending or rounding could come out as 254, so not one byte of the
    // page may have that value.
    EXPECT_EQ(std::count(pixels, pixels + 3 * width * height, NearlyWhite), 0) << "the paper";
}

// Compares the ink of a page at zoom 4 with that of the window, which is already brought to the
// window's pixels. A quotient near 1 means that lines and letters have grown with the page; lines
// that stayed one pixel wide would give about a quarter.
TEST_F(PicturesOfAViewer, KeepLinesAndLettersAsLargeAsTheyAre)
{
    viewer->SetViewMode(QRTViewMode::Wireframe, 1);
    EXPECT_NEAR(GetInk(4) / GetInk(1), 1, 0.3) << "wires";
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    viewer->RemoveRep(scene);
    // The lines and texts that follow are 2D ones on the overlay. The scene is out of the viewer
    // by then, so the ink is theirs alone.
    const QRTMathPoint2Df line[] = {{10, 10}, {200, 10}};
    const auto makeText = [](float y, float size) {
        return new QRT2DAnnotationTextGP({10, y}, QRTUnicodeString("Letters"), QRTAnchorBottomLeft, size, 0, nullptr,
                                         nullptr);
    };
    QRTGraphicPrimitive* const drawn[] = {new QRT2DLineGP(line, 2, 1, QRT2DLineGP::Polyline), makeText(10, 0),
                                          makeText(10, 14), makeText(10, 6)};
    for (QRTGraphicPrimitive* const primitive : drawn) {
        // The rep is owned here and leaves the overlay at the end of the round, before it is
        // destroyed.
        const OwnRep sheet(new QRT2DCustomRep(primitive, {}));
        viewer->AddRepOverlay(static_cast<QRT2DRep*>(sheet.get()));
        const double onScreen = GetInk(1);
        // Also guards the quotient below against a division by zero.
        EXPECT_GT(onScreen, 0);
        EXPECT_NEAR(GetInk(4) / onScreen, 1, 0.5); // small letters are finer
        viewer->RemoveRepOverlay(static_cast<QRT2DRep*>(sheet.get()));
    }
    viewer->AddRep(scene);
}

/// Enlarged pixels would have equal neighbours everywhere.
TEST_F(PicturesOfAViewer, ShowThinRodsAsThinAsTheirPixels)
{
    constexpr float Zoom = 4;
    // The ink of the scene is measured at both zooms before the rod comes in and is subtracted
    // below, so that only the rod is compared.
    const double inWindow = GetInk(1), onPage = GetInk(Zoom);
    auto* const rod = new QRT3DCylinderRep({-20, 0, 20}, {20, 0, 20}, 0.001f);
    viewer->AddRep(rod);
    // A rod this thin is one pixel wide in both pictures. On the page it is 4 times as long in
    // pixels but no wider, and the ink is divided by 16, so 4 / 16 = 0.25 is left, give or take
    // 0.05.
    EXPECT_NEAR((GetInk(Zoom) - onPage) / (GetInk(1) - inWindow), 1 / Zoom, 0.05);
    viewer->RemoveRep(rod);
    rod->Destroy();
}

/// The lines round it and its end would be wider than the rod.
TEST_F(PicturesOfAViewer, ShowThinRodsWithoutLinesRoundThem)
{
    const QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    // The rods are put where the camera looks and stand upright in the picture, 10 units long.
    // That is the depth for which the size of a pixel is known.
    const QRTMathPointf middle = camera.GetTarget();
    const QRTMathVectorf half = QRTMathVectorf(camera.GetUpDirection()) * 5;
    const float pixel = GetPixel();
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::SolidType);
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(200, 120, 60, 255);
    viewer->RemoveRep(scene);
    viewer->SetStaticQuality(0.5f, 0); // so that thin ones have ends at all
    for (const float zoom : {1.f, 4.f})
        for (const float pixels : {1.f, 12.f}) {
            // Half the wanted width as the radius, so the rods are 1 and 12 window pixels wide.
            const OwnRep rod(new QRT3DCylinderRep(middle - half, middle + half, pixels * pixel / 2));
            rod->SetGraphicAttributeSet(look);
            viewer->AddRep(static_cast<QRT3DRep*>(rod.get()));
            viewer->SetViewMode(QRTViewMode::Edges, 0);
            // The ink without lines, taken anew for each rod and zoom since it depends on both.
            const double shaded = GetInk(zoom);
            for (const int lines : {int{QRTViewMode::Edges}, int{QRTViewMode::Outlines},
                                    QRTViewMode::Outlines | QRTViewMode::HiddenEdges}) {
                viewer->SetViewMode(lines, 1);
                // Exactly the same ink is expected for the thin rod, and a different one for the
                // thick rod. At zoom 4 the thin one covers 4 pixels of the page and still has no
                // lines, so the width in the window decides.
                EXPECT_EQ(GetInk(zoom) != shaded, pixels > 3) << pixels << " pixels wide, " << zoom << ", " << lines;
                // The modes add up, so each is switched off again before the next one is measured.
                viewer->SetViewMode(lines, 0);
            }
            viewer->RemoveRep(static_cast<QRT3DRep*>(rod.get()));
        }
    viewer->AddRep(scene);
}

/// Its far end is as thin as a rod that has none at all.
TEST_F(PicturesOfAViewer, ShowLinesRoundALongRodWhereItIsWideEnough)
{
    constexpr float Distance = 400, Near = 100, Far = 4000; // the rod is a few pixels wide at the first one
    // These are columns 195 and 225. At 35 pixels right of the middle the rod is about 265 from
    // the eye and 3.8 pixels wide; at 65 it is about 466 away and 2.1 pixels wide. So lines still
    // have to be fully black at the first width and gone at the second.
    constexpr int Middle = WindowWidth / 2, LastLined = Middle + 35, FirstBare = Middle + 65;
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    camera.SetProjectionType(QRTPerspectiveProjection);
    camera.Set({0, 0, Distance}, {0, 0, -1}, {0, 1, 0});
    camera.SetFocus(Distance);
    // A width in pixels times this and times a depth gives the length that looks so wide at that
    // depth.
    const float pixel = GetPixel() / Distance; // where the depth is 1
    viewer->RemoveRep(scene);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges | QRTViewMode::Outlines, 1);
    // The near end appears 80 pixels left of the middle and the far end 100 right of it. The
    // radius is 5 pixels at the depth of 100, which makes the rod 10 pixels wide there and a
    // quarter of a pixel at 4000.
    const OwnRep rod(new QRT3DCylinderRep({-80 * pixel * Near, 0, Distance - Near},
                                          {100 * pixel * Far, 0, Distance - Far}, 5 * pixel * Near));
    viewer->AddRep(static_cast<QRT3DRep*>(rod.get()));
    const QRTRef<QRTPixelImage> picture = Draw();
    int before = 0, beyond = 0; // black pixels
    for (int x = 0; x < WindowWidth; ++x)
        for (int y = 0; y < WindowHeight; ++y)
            if (GetGreen(*picture, x, y) == 0) {
                before += x <= LastLined;
                beyond += x >= FirstBare;
            }
    // The limit is 115, and there are 116 columns from the near end at 80 to the last lined one at
    // 195, so on average each needs a black pixel.
    EXPECT_GT(before, LastLined - Middle + 80);
    EXPECT_EQ(beyond, 0);
    const auto getDarkest = [&](int x) {
        int darkest = 255;
        for (int y = 0; y < WindowHeight; ++y)
            darkest = std::min<int>(darkest, GetGreen(*picture, x, y));
        return darkest;
    };
    // The largest change of the darkest pixel from one column to the next, from before the middle
    // to where the lines are gone. A sudden end of the lines would show as one large step.
    int steepest = 0; // they grow faint little by little
    for (int x = Middle - 60; x < FirstBare; ++x)
        steepest = std::max(steepest, std::abs(getDarkest(x + 1) - getDarkest(x)));
    EXPECT_LT(steepest, 8);
    viewer->RemoveRep(static_cast<QRT3DRep*>(rod.get()));
    viewer->AddRep(scene);
}

/// Thick ones would make a black bar of it.
TEST_F(PicturesOfAViewer, ShowThinLinesRoundRodsOfAFewPixels)
{
    const QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    const QRTMathVectorf half = QRTMathVectorf(camera.GetUpDirection()) * 5;
    QRTGraphicAttributeSet white;
    white.SetType(QRTGraphicAttributeSet::SolidType);
    white.SetColor(QRTGraphicAttributeSet::DirectColor);
    white.SetColorRGBA(255, 255, 255, 255);
    viewer->RemoveRep(scene);
    viewer->SetViewMode(QRTViewMode::Edges, 0);
    // The ink that the outlines add: the same white rod is measured without them and with them,
    // and the difference leaves out the shading of the rod itself.
    const auto getInkOfLines = [&](float pixels) {
        double ink[2];
        for (const int lines : {0, 1}) {
            viewer->SetViewMode(QRTViewMode::Outlines, lines);
            // A new rod each time, since measuring destroys it.
            auto* const rod =
                new QRT3DCylinderRep(camera.GetTarget() - half, camera.GetTarget() + half, pixels * GetPixel() / 2);
            rod->SetGraphicAttributeSet(white);
            ink[lines] = GetInkOf(rod);
        }
        return ink[1] - ink[0];
    };
    // The outlines of a rod 5 pixels wide have about half the ink of those round one of 20 pixels,
    // though both are equally long. So the lines get thinner with the rod.
    EXPECT_NEAR(getInkOfLines(5) / getInkOfLines(20), 0.5, 0.15);
    viewer->AddRep(scene);
}

/// What lies behind doesn't show between them.
TEST_F(PicturesOfAViewer, FillRodsOfAFewPixelsUpToTheLinesRoundThem)
{
    const QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    // The operator gives the cross product, so this points sideways in the picture, at right
    // angles to the sight and to the upward direction.
    const QRTMathVectorf up(camera.GetUpDirection()), aside = QRTMathVectorf(camera.GetSightDirection()) ^ up;
    QRTGraphicAttributeSet dark;
    dark.SetType(QRTGraphicAttributeSet::SolidType);
    dark.SetColor(QRTGraphicAttributeSet::DirectColor);
    dark.SetColorRGBA(60, 60, 60, 255);
    viewer->RemoveRep(scene);
    viewer->SetBackgroundColor(1, 1, 1, 0);
    viewer->SetGraduatedBackground(0);
    viewer->SetViewMode(QRTViewMode::Edges, 0);
    viewer->SetViewMode(QRTViewMode::Outlines, 1);
    for (const float pixels : {3.f, 5.f, 7.f}) {
        int holes = 0;
        // Nine slopes from -1 to 0.84, so that the borders of the rod cross the pixels in many
        // ways.
        for (float slope = -1; slope < 1; slope += 0.23f) {
            const QRTMathVectorf half = (up + aside * slope) * (100 * GetPixel());
            const float radius = pixels * GetPixel() / 2;
            // A small part of the radius, so the rod is finely divided and its silhouette stays
            // round at this size.
            float sag = 0.004f * radius;
            const OwnRep rod(new QRT3DCylinderRep(camera.GetTarget() - half, camera.GetTarget() + half, radius, &sag));
            rod->SetGraphicAttributeSet(dark);
            viewer->AddRep(static_cast<QRT3DRep*>(rod.get()));
            const QRTRef<QRTPixelImage> picture = Draw();
            // The rod is dark grey and the background white; 200 lies between them, so a pixel
            // that is mostly background counts as light.
            const auto isDark = [&](int x, int y) { return GetGreen(*picture, x, y) < 200; };
            // The outermost pixels are left out, since the neighbours on both sides are read.
            for (int y = 1; y < WindowHeight - 1; ++y)
                for (int x = 1; x < WindowWidth - 1; ++x)
                    holes += !isDark(x, y) && isDark(x - 1, y) && isDark(x + 1, y);
            viewer->RemoveRep(static_cast<QRT3DRep*>(rod.get()));
        }
        EXPECT_EQ(holes, 0) << pixels;
    }
    viewer->AddRep(scene);
}

/// As one that has these measures itself.
TEST_F(PicturesOfAViewer, ShowThinRodsAsWideAsTheirBagStretchesThem)
{
    const QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    const QRTMathVectorf up(camera.GetUpDirection()), sight(camera.GetSightDirection()), way = up * 10;
    const float pixel = GetPixel();
    // Half a pixel aside, so that the rod covers one column of pixels evenly instead of falling on
    // the border of two.
    const QRTMathPointf middle = camera.GetTarget() + (sight ^ up) * (pixel / 2); // of a column of pixels
    viewer->RemoveRep(scene);
    for (const int lines : {0, int{QRTViewMode::Outlines}})
        for (const float pixels : {0.5f, 1.f}) {
            const float width = pixels * pixel;
            viewer->SetViewMode(QRTViewMode::Outlines, lines != 0);
            // The measure to compare with is a rod that has its true length and width without a
            // matrix.
            const double wanted = GetInkOf(new QRT3DCylinderRep(middle - way / 2, middle + way / 2, width / 2));
            // A rod of length 1 and diameter 1 along x, which gets its measures from the bag
            // alone.
            QRT3DBagRep* const bag = MakeBag({new QRT3DCylinderRep({-0.5f, 0, 0}, {0.5f, 0, 0}, 0.5f)});
            // The matrix takes x to the 10 units along the rod, and y and z to its width across
            // the picture and in depth. So the diameter of 1 becomes half a pixel or a whole one.
            bag->SetMatrix(QRT4x4Matrix(way, (sight ^ up) * width, sight * width, middle - QRTMathPointf()));
            EXPECT_NEAR(GetInkOf(bag) / wanted, 1, 0.3) << pixels << " pixels wide" << (lines ? ", with outlines" : "");
        }
    viewer->AddRep(scene);
}

/// Its two sides would look like two rods.
TEST_F(PicturesOfAViewer, ShowThinRodsAsOneLineWhereFacesOnlyHide)
{
    const QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    const QRTMathVectorf up(camera.GetUpDirection()), sight(camera.GetSightDirection()), way = up * 10;
    const float pixel = GetPixel();
    // Wide enough to have two sides that fall into different columns, yet still to be drawn as one
    // line.
    const float width = 1.7f * pixel;
    const QRTMathPointf middle = camera.GetTarget() + (sight ^ up) * (pixel / 2),
                        from = middle - way / 2; // of a column
    viewer->RemoveRep(scene);
    // The forms are cleared first, so that nothing but the hiding faces and the outlines set next
    // is drawn.
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::HidingFaces | QRTViewMode::Outlines, 1);
    // Wraps a primitive in a black rep with generous bounds, as the same primitive is used at its
    // true size and in a stretched bag.
    const auto makePart = [](QRTGraphicPrimitive* primitive, unsigned type) {
        QRTGraphicAttributeSet look;
        look.SetType(type);
        look.SetColor(QRTColorEntry::Black);
        auto* const rep = new QRT3DCustomRep(primitive, look);
        rep->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 100, 0));
        return rep;
    };
    const QRTMathPointf to = middle + way / 2;
    const float ends[] = {from.x, from.y, from.z, to.x, to.y, to.z};
    // The reference is a plain line with the same ends as the rod. The rods below may have its ink
    // give or take three tenths, while two lines would have about twice as much.
    const double line =
        GetInkOf(makePart(new QRT3DLineGP(ends, 2, 1, QRT3DLineGP::Segments), QRTGraphicAttributeSet::LineType));
    EXPECT_GT(line, 0);

    // First as a rep of its own, with its real measures and in the black of the line.
    auto* const rod = new QRT3DCylinderRep(from, to, width / 2);
    QRTGraphicAttributeSet black = rod->GetGraphicAttributeSet();
    black.SetColor(QRTColorEntry::Black);
    rod->SetGraphicAttributeSet(black);
    EXPECT_NEAR(GetInkOf(rod) / line, 1, 0.3);

    float start[] = {-0.5f, 0, 0}, axis[] = {1, 0, 0};
    // Then as a bare primitive that a bag stretches to the same measures, once in a plain bag and
    // once in one that can hold filters.
    for (const bool isFiltered : {false, true}) {
        QRT3DBagRep* const bag = isFiltered ? new QRT3DFilterBagRep : new QRT3DBagRep;
        bag->AddChild(*makePart(new QRT3DCylinderGP(start, axis, 0.5f, 0.05f), QRTGraphicAttributeSet::SolidType));
        bag->SetMatrix(QRT4x4Matrix(way, (sight ^ up) * width, sight * width, middle - QRTMathPointf()));
        EXPECT_NEAR(GetInkOf(bag) / line, 1, 0.3) << (isFiltered ? "below a filter" : "stretched");
    }
    viewer->AddRep(scene);
}

/// The eye looks along the way in which their bag presses them.
TEST_F(PicturesOfAViewer, ShowPressedPartsAsFinelyAsOthers)
{
    // The scale along the sight, against 0.5 across it, so the parts are pressed 500 times as flat
    // as they are without it.
    constexpr float Thin = 0.001f;
    const QRT3DBoundingSphere bounds({0, 0, 10}, 15, 0);
    const auto makeRod = []() -> QRT3DRep* { return new QRT3DCylinderRep({0, 0, 0}, {0, 0, 1}, 10); };
    // A body with a large square as its face and one of half the side as its coarser level. If the
    // coarse one were drawn, a quarter of the ink would be left, far beyond the tolerance.
    const auto makeLevels = [&]() -> QRT3DRep* {
        const auto makeSquare = [](float half) {
            const float points[] = {-half, -half, 0, -half, half, 0, half, half, 0, half, -half, 0},
                        normal[] = {0, 0, -1};
            constexpr int triangles[] = {0, 3, 6, 0, 6, 9};
            return new QRT3DFaceGP(points, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                   nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
        };
        QRTSurfacicRep* const body = QRTSurfacicRep::CreateRep();
        body->AddGeomFace(makeSquare(10), new QRTGraphicAttributeSet(Boxes::faceLook));
        body->AddLOD(makeSquare(5), new QRTGraphicAttributeSet(Boxes::faceLook), 4);
        body->SetBoundingElement(bounds);
        return body;
    };
    // The refinable rep is made from a cylinder with few sides that goes away at the end of the
    // function. How round it gets shows in its ink.
    const auto makeRefinable = [&]() -> QRT3DRep* {
        const OwnRep body(MakeCylinder(6, true));
        auto* const refinable = static_cast<QRT3DRep*>(QRTMakeUVRep(static_cast<QRTSurfacicRep&>(*body)));
        refinable->SetBoundingElement(bounds);
        return refinable;
    };
    QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
    // The eye is at x = -40 and looks along x, where the matrix of the bag below puts the flat
    // direction of the parts.
    view.Set({-40, 0, 0}, {1, 0, 0}, {0, 0, 1});
    view.SetFocus(40);
    viewer->RemoveRep(scene);
    const auto measure = [&](QRT3DRep* part, float thickness) {
        QRT3DBagRep* const bag = MakeBag({part});
        // The part's x and y become y and z of the model at half size, and its own z goes along
        // the sight with the given thickness. Only the depth changes with the thickness, so the
        // outline seen stays the same.
        bag->SetMatrix(QRT4x4Matrix({0, 0.5f, 0}, {0, 0, 0.5f}, {thickness, 0, 0}, {}));
        return GetInkOf(bag);
    };
    // Measures one part at an even scale and one pressed flat. Both must have the same ink within
    // the tolerance, since the eye can't see the depth.
    const auto compare = [&](const auto& makePart, const char* name, double tolerance = 0.02) {
        const double wanted = measure(makePart(), 0.5f);
        // A part that isn't drawn at all would otherwise make the quotient meaningless.
        EXPECT_GT(wanted, 1000) << name;
        EXPECT_NEAR(measure(makePart(), Thin) / wanted, 1, tolerance) << name;
    };
    for (const QRTProjectionType projection : {QRTPerspectiveProjection, QRTParallelProjection}) {
        view.SetProjectionType(projection);
        viewer->SetViewMode(QRTViewMode::AnyForm, 0);
        viewer->SetViewMode(QRTViewMode::Shading, 1);
        compare(makeRod, "a cylinder");
        compare(makeLevels, "a body with levels");
        compare(makeRefinable, "a refinable body");
        viewer->SetViewMode(QRTViewMode::AnyForm, 0);
        viewer->SetViewMode(QRTViewMode::HidingFaces | QRTViewMode::Edges, 1);
        // Just the lines are left here, which have less ink, so a tenth is allowed instead of a
        // fiftieth.
        compare(makeRod, "the rim of a cylinder", 0.1);
    }
    viewer->AddRep(scene);
}

// Enlarged letters would have borders in steps as large as the zoom. This looks for a step of a
// single pixel between the rows of the page.
TEST_F(PicturesOfAViewer, HaveLettersAsFineAsTheirLines)
{
    viewer->RemoveRep(scene);
    const QRTMathPointf place;
    auto* const note =
        new QRT3DCustomRep(new QRT3DAnnotationTextGP(place, QRTUnicodeString("SOS 8%"), QRTAnchorBase, 0, 0), {});
    note->SetBoundingElement(QRT3DBoundingSphere(place, 1, 15));
    const OwnRep owned(note);
    viewer->AddRep(note);
    QRTVisPrintSupport printer;
    printer.SetWhiteBackgroundMode(1);
    for (const float zoom : {4.f, 8.f}) {
        const auto page = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), zoom));
        int width, height;
        page->GetSize(width, height);
        const unsigned char* const pixels = page->GetPixelsToRead();
        // The distances between the places where the ink begins in neighbouring rows. Window
        // pixels enlarged 4 times would give 0 or multiples of 4, while slanted and round letters
        // drawn for the page give 1 somewhere.
        std::set<int> steps; // from each row's first ink to that of the next
        for (int y = 0, last = -1; y < height; ++y) {
            const unsigned char *const row = pixels + 3 * width * y, *const end = row + 3 * width;
            // Counted in bytes and divided by 3 to get the column. A row without ink ends at the
            // width of the page and is told apart by that below.
            const auto first = static_cast<int>(std::find_if(row, end, [](int c) { return c < 128; }) - row) / 3;
            if (last >= 0 && last < width && first < width)
                steps.insert(std::abs(first - last));
            last = first;
        }
        EXPECT_TRUE(steps.contains(1)) << zoom;
    }
    viewer->RemoveRep(note);
    viewer->AddRep(scene);
}

/// A beam that one looks along fills the view by its sphere, and hardly any of it by the slice.
TEST_F(PicturesOfAViewer, TakeNoLongerOnAPageWhereACutLeavesASlice)
{
    viewer->RemoveRep(scene);
    QRT3DRep* const beam = Boxes::MakeBoxByNormals(false, {0.4f, 25, 0.4f});
    beam->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 130, 0));
    const OwnRep owned(MakeBag({beam}));
    viewer->AddRep(static_cast<QRT3DRep*>(owned.get()));
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
    QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
    view.SetProjectionType(QRTParallelProjection);
    view.Set({}, {0, 1, 0}, {0, 0, 1});
    // Frames a small sphere rather than the whole beam, so that its end fills a good part of the
    // view.
    viewer->ReframeOn(QRT3DBoundingSphere(QRTMathPointf(), 14, 0));
    // The least processor time of three pages, as other work on the computer can only make a run
    // longer. The page has 2560 by 1920 pixels in tiles of 512.
    const auto measure = [&] {
        QRTVisPrintSupport printer;
        printer.SetTilingSize(512);
        std::clock_t least = std::numeric_limits<std::clock_t>::max();
        for (int i = 0; i < 3; ++i) {
            const std::clock_t start = std::clock();
            const auto page = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 8));
            least = std::min(least, std::clock() - start);
        }
        return static_cast<double>(least);
    };
    const double whole = measure();
    // Two planes at y = 0 and y = 0.2 that keep what lies between them, so a slice of 0.2 is left
    // of the beam.
    const float points[] = {0, 0, 0, 0, 0.2f, 0}, kept[] = {0, 1, 0, 0, -1, 0};
    viewer->AddClippingPlane(2, points, kept, 0);
    // Closing the cut may cost something, but the sphere of the beam covers the page and must not
    // make the work grow with it: less than three times the time of the uncut beam is allowed.
    EXPECT_LT(measure(), 3 * whole);
    viewer->RemoveRep(static_cast<QRT3DRep*>(owned.get()));
    viewer->AddRep(scene);
}

/// A long one reaches from the eye into the distance.
TEST_F(PicturesOfAViewer, CloseCutSolidsAsTheWindowDoes)
{
    constexpr float Size = 1e4f;
    constexpr int Zoom = 3, OfBorders = 200; // pixels, whose lines are as wide in both
    viewer->RemoveRep(scene);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    QRT3DRep* const beam = Boxes::MakeBoxByNormals(false, {30 * Size, Size, Size});
    beam->SetBoundingElement(QRT3DBoundingSphere({}, 151 * Size, 0));
    auto* const section = new QRT3DFilterBagRep;
    const OwnRep owned(section);
    section->AddChild(*MakeBag({beam}));
    // The plane lies at z = 0 and keeps the side below it, so one looks from above on the face
    // that closes the cut.
    const float point[] = {0, 0, 0}, kept[] = {0, 0, -1};
    const int unused = 0;
    // The filter acts on what the bag holds, not on the whole viewer. The temporary reference lets
    // go of the filter after it has been added.
    section->AddFilter(QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, point, kept, &unused)).Get());
    viewer->AddRep(section);
    QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
    view.SetProjectionType(QRTPerspectiveProjection);
    view.Set({-153 * Size, -8 * Size, 14 * Size}, {0.6f, 0.4f, -0.7f}, {0, 0, 1});
    view.SetAngle(22);
    view.SetFocus(20 * Size);
    const auto window = QRTRef<QRTPixelImage>::Take(QRTVisPrintSupport().GeneratePicture(GetSupport(), 1.f));
    const auto page = QRTRef<QRTPixelImage>::Take(QRTVisPrintSupport().GeneratePicture(GetSupport(), float{Zoom}));
    int different = 0;
    // Holds each pixel of the window against the middle one of the 3 by 3 page pixels that cover
    // it: column 10 and row 20 belong to 31 and 61 there.
    for (unsigned y = 0; y < WindowHeight; ++y)
        for (unsigned x = 0; x < WindowWidth; ++x)
            different += GetGreen(*window, x, y) != GetGreen(*page, Zoom * x + 1, Zoom * y + 1);
    EXPECT_LE(different, OfBorders);
    viewer->RemoveRep(section);
    viewer->AddRep(scene);
}

/// Far below a long ceiling the letters reach up to where it comes nearer than they are.
TEST_F(PicturesOfAViewer, ShowSignsAsTheWindowDoes)
{
    viewer->RemoveRep(scene);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    QRT3DRep* const slab = Boxes::MakeBoxByNormals(false, {4, 1, 0.25f});
    slab->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 21, 0));
    const OwnRep ceiling(MakeBag({slab}));
    static_cast<QRT3DBagRep&>(*ceiling).SetMatrix(QRT4x4Matrix(QRTMathVectorf(20, 0, 3.5f))); // from 0 to 40, above 3
    // Puts a sign into the view, alone or with the ceiling, and counts the purely red pixels. The
    // camera stands at height 1 and looks level along x, so the ceiling above 3 comes down towards
    // the horizon with the distance.
    const auto countRed = [&](QRTRep& sign, float zoom, bool hasCeiling) {
        viewer->AddRep(static_cast<QRT3DRep*>(&sign));
        if (hasCeiling)
            viewer->AddRep(static_cast<QRT3DRep*>(ceiling.get()));
        QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
        view.SetProjectionType(QRTPerspectiveProjection);
        view.Set(QRTMathPointf(0, 0, 1), QRTMathDirectionf(1, 0, 0), QRTMathDirectionf(0, 0, 1));
        view.SetAngle(20);
        view.SetFocus(20);
        const auto page = QRTRef<QRTPixelImage>::Take(QRTVisPrintSupport().GeneratePicture(GetSupport(), zoom));
        int width, height, red = 0;
        page->GetSize(width, height);
        const unsigned char* const pixels = page->GetPixelsToRead();
        // Red without green is the colour of the sign alone, so neither the ceiling nor the
        // background is counted.
        for (int i = 0; i < 3 * width * height; i += 3)
            red += pixels[i] == 255 && pixels[i + 1] == 0;
        viewer->RemoveRep(static_cast<QRT3DRep*>(&sign));
        viewer->RemoveRep(static_cast<QRT3DRep*>(ceiling.get()));
        return red;
    };
    struct Case
    {
        const char* what;
        float height;
        bool isSeen;
    } cases[] = {
        {"just below the ceiling", 2.8f, true},
        {"a little lower", 2.7f, true},
        {"above it", 4, false},
    };
    for (const Case& c : cases) {
        const QRTMathPointf place(39, 0, c.height);
        auto* const sign =
            new QRT3DCustomRep(new QRT3DAnnotationTextGP(place, QRTUnicodeString("EXIT"), QRTAnchorBase, 0, 0),
                               Boxes::GetLook(QRTGraphicAttributeSet::LineType, 255, 0, 0));
        sign->SetBoundingElement(QRT3DBoundingSphere(place, 1, 0));
        const OwnRep owned(sign);
        // The ceiling must not hide a single pixel of a sign below it, so the count has to equal
        // that without the ceiling. A sign above it has to vanish completely, in the window's size
        // as well as on the larger page.
        for (const float zoom : {1.f, 4.f})
            EXPECT_EQ(countRed(*sign, zoom, true), c.isSeen ? countRed(*sign, zoom, false) : 0)
                << c.what << ' ' << zoom;
    }
    viewer->AddRep(scene);
}

/// The farther a letter lies from the place of its text, the more counts how exactly a face tells what it rises.
TEST_F(PicturesOfAViewer, ShowLongSignsWholeOnTheirFace)
{
    constexpr int Width = 1000, Height = 100;
    viewer->RemoveRep(scene);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    QRT3DRep* const slab = Boxes::MakeBoxByNormals(false, {20, 20, 0.5f});
    slab->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 142, 0));
    const OwnRep owned(slab);
    const QRTMathPointf place(0, 0, 1);
    // Counts the red pixels of a row of 60 letters that begins at the place, drawn with the given
    // type of look. The sign is made anew for each count and is gone afterwards.
    const auto countRed = [&](unsigned type) {
        auto* const sign = new QRT3DCustomRep(
            new QRT3DAnnotationTextGP(place, QRTUnicodeString(std::string(60, 'H').c_str()), QRTAnchorBottomLeft, 0, 0),
            Boxes::GetLook(type, 255, 0, 0));
        sign->SetBoundingElement(QRT3DBoundingSphere(place, 10, 0));
        const OwnRep ownedSign(sign);
        viewer->AddRep(sign);
        const QRTRef<QRTPixelImage> picture = Draw(Width, Height);
        viewer->RemoveRep(sign);
        const unsigned char* const pixels = picture->GetPixelsToRead();
        int red = 0;
        for (int i = 0; i < 3 * Width * Height; i += 3)
            red += pixels[i] == 255 && pixels[i + 1] == 0;
        return red;
    };
    // In place before the first sign is drawn, and kept through all the turns of the camera.
    viewer->AddRep(slab);
    QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
    view.SetAngle(2);
    view.SetClippingMode(3); // as if something stood before the eye: depths are coarse
    view.SetClippingValue(1, 1000);
    // Ten different upward directions, from (1, 0, 0) to (1, 0.9, 0). The letters follow the
    // picture and not the face, so in each turn the row runs over the slab in another direction.
    for (int roll = 0; roll < 10; ++roll) {
        view.Set(place - 100 * QRTMathVectorf(1, 1, -1), {1, 1, -1}, {1, 0.1f * static_cast<float>(roll), 0});
        const int shown = countRed(QRTGraphicAttributeSet::LineType);
        // Without this, two empty pictures would count as equal.
        EXPECT_GT(shown, 0);
        // The same text in another type of look is the measure: if the slab swallowed parts of the
        // letters in one of them, the counts would differ.
        EXPECT_EQ(shown, countRed(QRTGraphicAttributeSet::PlainType)) << roll;
    }
    viewer->RemoveRep(slab);
    viewer->AddRep(scene);
}

// A wide flat box and a tall thin one through its middle, in one bag that the caller takes over.
// The corners where they meet and the post that hides things behind it are what the tests need.
static QRT3DBagRep* MakePostOnSlab()
{
    QRT3DRep* const slab = Boxes::MakeBoxByNormals(false, {4, 4, 0.25f});
    QRT3DRep* const post = Boxes::MakeBoxByNormals(false, {0.5f, 0.5f, 4});
    for (QRT3DRep* const part : {slab, post})
        part->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 24, 0));
    return MakeBag({slab, post});
}

/// Also where the next tile or a post before it hides the place of a sign.
TEST_F(PicturesOfAViewer, KeepSignsOnTheirFacesInTiles)
{
    viewer->RemoveRep(scene);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    QRT3DBagRep* const parts = MakePostOnSlab();
    const OwnRep owned(parts);
    for (int i = 0; i < 20; ++i) {
        // Five columns, 8 apart, and four rows, 6 apart: the eighth sign, with i = 7, is at x = 2
        // * 8 - 16 = 0 and y = 1 * 6 - 9 = -3.
        const QRTMathPointf place(static_cast<float>(i % 5 * 8 - 16), static_cast<float>(i / 5 * 6 - 9), 0.5f);
        auto* const sign =
            new QRT3DCustomRep(new QRT3DAnnotationTextGP(place, QRTUnicodeString("Sign"), QRTAnchorBase, 0, 0),
                               Boxes::GetLook(QRTGraphicAttributeSet::LineType, 255, 0, 0));
        sign->SetBoundingElement(QRT3DBoundingSphere(place, 2, 0));
        // The signs go into the same bag as the faces, so they are removed and freed along with
        // it.
        parts->AddChild(*sign);
    }
    viewer->AddRep(parts);
    viewer->GetMain3DViewpoint()->Set({-60, -60, 60}, {1, 1, -0.9f}, {0, 0, 1});
    viewer->Reframe();
    QRTVisPrintSupport printer;
    const auto atOnce = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 4.f));
    // The page is 1280 by 960, so tiles of 650 cut it near the middle, and signs there have their
    // places in one tile and letters in the next.
    printer.SetTilingSize(650);
    const auto tiled = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 4.f));
    EXPECT_LE(CountDifferences(*tiled, *atOnce), 5) << "rounding";
    viewer->RemoveRep(parts);
    viewer->AddRep(scene);
}

/// Signs beside, on and behind round parts, with their places in the next tile.
TEST_F(PicturesOfAViewer, HideSignsInTilesAsInTheWholePicture)
{
    viewer->RemoveRep(scene);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    auto* const parts = new QRT3DBagRep;
    const OwnRep owned(parts);
    const QRTGraphicAttributeSet look = Boxes::GetLook(QRTGraphicAttributeSet::LineType, 255, 0, 0);
    // The round parts have a radius of 4 and a height of 6. The places are beside one, on its
    // side, behind it and on its top, in this order.
    const QRTMathVectorf places[] = {{5, 0, 3}, {0, -4, 3}, {-2, 5, 5}, {0, 0, 6}};
    // Twelve parts in three rows of four, 15 apart, so that borders of tiles run through some of
    // them.
    for (int i = 0; i < 12; ++i) {
        const QRTMathPointf middle(static_cast<float>(i % 4 * 15), static_cast<float>(i / 4 * 15), 0);
        parts->AddChild(*new QRT3DCylinderRep(middle, middle + QRTMathVectorf(0, 0, 6), 4));
        for (const QRTMathVectorf& aside : places) {
            const QRTMathPointf place = middle + aside;
            const float point[] = {place.x, place.y, place.z};
            // At each place there is a text and a cross, as both are tied to a point of the model
            // but drawn in the plane of the picture.
            QRTGraphicPrimitive* const signs[] = {
                new QRT3DAnnotationTextGP(place, QRTUnicodeString("Sign 24"), QRTAnchorBottom, 0, 0),
                new QRT3DMarkerGP(point, 1, QRTSymbolCross, 1)};
            for (QRTGraphicPrimitive* const sign : signs) {
                auto* const rep = new QRT3DCustomRep(sign, look);
                rep->SetBoundingElement(QRT3DBoundingSphere(place, 5, 0));
                parts->AddChild(*rep);
            }
        }
    }
    viewer->AddRep(parts);
    viewer->GetMain3DViewpoint()->Set({-60, -60, 60}, {0.3f, 1, -0.5f}, {0, 0, 1});
    viewer->Reframe();
    QRTVisPrintSupport printer;
    // Gives the same page of 960 by 720 pixels in tiles of the given side, or in one piece for 0.
    const auto take = [&](unsigned side) {
        printer.SetTilingSize(side);
        return QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 3.f));
    };
    const auto atOnce = take(0);
    for (const unsigned side : {150u, 400u})
        EXPECT_LE(CountDifferences(*take(side), *atOnce), 5) << side << ", rounding";
    viewer->RemoveRep(parts);
    viewer->AddRep(scene);
}

// Prints a single slanted line from a 2D viewer and expects more pixels to differ from a white
// page than the window is wide. This shows that a drawing reaches the paper at all.
TEST(PicturesOfADrawing, ShowIt)
{
    const QRTMathPoint2Df line[] = {{0, 0}, {100, 50}};
    auto* const sheet = new QRT2DCustomRep(new QRT2DLineGP(line, 2, 1, QRT2DLineGP::Polyline), {});
    // Framing the view below needs to know how far the drawing reaches.
    sheet->SetBoundingElement(QRT2DBoundingBox(0, 100, 0, 50));
    {
        // The viewer lives in a block of its own, so that it has let go of the sheet before that
        // is destroyed below.
        const auto viewer = QRTMake<QRTViz2DViewer>("Sheet", WindowWidth, WindowHeight);
        viewer->AddRep(sheet);
        viewer->Create(nullptr);
        viewer->Reframe();
        QRTVisPrintSupport printer;
        printer.SetWhiteBackgroundMode(1);
        const auto page = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(*viewer->GetSupport(), 2));
        const auto white = QRTMake<QRTPixelImage>(2 * WindowWidth, 2 * WindowHeight, QRTPixelsRGB);
        white->Clear(255, 255, 255, 255, 255, 255);
        EXPECT_GT(CountDifferences(*page, *white), WindowWidth);
    }
    sheet->Destroy();
}

/// Whatever the window's size, a line on paper has its millimetres, and letters that no screen could show are those of
/// their font.
TEST(PicturesOfADrawing, HaveTheirMillimetresOnPaper)
{
    // In millimetres. The page is 200 / 0.05 = 4000 pixels wide.
    constexpr float PixelSize = 0.05f, Width = 200, Height = 80;
    const float ends[] = {0, 40, Width, 40};
    auto* const thick = new QRT2DLineRep(QRTMathPoint2Df(0, 20), QRTMathPoint2Df(Width, 20));
    thick->SetThickness(3);
    auto* const fine = new QRT2DLineRep(ends);
    auto* const dashed = new QRT2DLineRep(QRTMathPoint2Df(0, 10), QRTMathPoint2Df(Width, 10));
    dashed->SetLineType(2);
    const float place[] = {100, 60};
    QRTFont* const font = QRTFont::sGetFont("DejaVuSans.ttf");
    // Without the font there are no letters to measure, and the test stops here.
    ASSERT_TRUE(font);
    auto* const letter = new QRT2DCustomRep(
        new QRT2DGeometricTextGP(place, QRTUnicodeString("l"), 3.5f, 0, 3, 1, font, 0, 0, 0, 1, 0, 0, 0), {});
    QRT2DBagRep sheet;
    for (QRT2DRep* const rep : std::initializer_list<QRT2DRep*>{thick, fine, dashed, letter})
        sheet.AddChild(*rep);
    // Two windows of different size, 100 by 40 and 250 by 100, must lead to the same measures on
    // paper.
    for (const int width : {100, 250}) { // of the window, in pixels
        const auto viewer = QRTMake<QRTViz2DViewer>("Sheet", width, static_cast<int>(width * Height / Width));
        viewer->AddRep(&sheet);
        viewer->Create(nullptr);
        viewer->ReframeOn(0, Width, 0, Height);
        QRTVisPrintSupport printer;
        printer.SetWhiteBackgroundMode(1);
        printer.SetPaperPixel(PixelSize);
        // The zoom makes up for the window: 4000 / 100 = 40 for the small one and 4000 / 250 = 16
        // for the large one, so both give a page of 4000 pixels.
        const auto page = QRTRef<QRTPixelImage>::Take(
            printer.GeneratePicture(*viewer->GetSupport(), Width / PixelSize / static_cast<float>(width)));
        int pixels, rows;
        page->GetSize(pixels, rows);
        EXPECT_NEAR(static_cast<float>(pixels) * page->GetXPixelSize(), Width, 0.1f);
        // Takes a place on the sheet in millimetres and turns it into a pixel, for example x = 30
        // into column 600.
        const auto isInked = [&](float x, float y) {
            unsigned red = 255;
            page->GetColorAtPixel(static_cast<unsigned>(x / PixelSize), static_cast<unsigned>(y / PixelSize), &red,
                                  nullptr, nullptr, nullptr);
            return red < 128;
        };
        // How thick a level line is at x: goes up the column pixel by pixel between the two limits
        // and adds up what is inked. It begins half a pixel in, so that rounding can't make it
        // read a row twice.
        const auto measure = [&](float x, float from, float to) {
            int inked = 0;
            for (float y = from + PixelSize / 2; y < to; y += PixelSize)
                inked += isInked(x, y);
            return static_cast<float>(inked) * PixelSize;
        };
        // The thick line has to be 0.7 mm or 14 pixels, and the other one 0.13 mm, which is
        // between two and three pixels; one pixel of tolerance is left for either.
        EXPECT_NEAR(measure(30, 15, 25), 0.7f, PixelSize) << width;
        EXPECT_NEAR(measure(30, 35, 45), 0.13f, PixelSize) << width;
        int dashes = 0;
        // Counts the beginnings of dashes, which are inked pixels with an empty one to their left.
        for (float x = PixelSize; x < Width; x += PixelSize)
            dashes += isInked(x, 10) && !isInked(x - PixelSize, 10);
        constexpr float Bits = 16; // pixels of a screen
        // The pattern repeats after 16 pixels of a screen. So the number of dashes is the width of
        // the sheet in screen pixels divided by 16, whatever the window's size is.
        EXPECT_NEAR(dashes, Width * QRTSupport(1, 1, nullptr).GetMMInSupportUnit() / Bits, 1) << width;
        // The letter is a single upright stroke, so the ink along one row is the width of its
        // stem. It has to be more than six pixels of the page.
        float stem = 0;
        for (float x = 98; x < 104; x += PixelSize)
            stem += isInked(x, 61) ? PixelSize : 0;
        EXPECT_GT(stem, 0.3f) << "strokes would be a pixel wide";
        viewer->RemoveRep(&sheet);
    }
    // The sheet is on the stack and the lines are not, so they are taken out of it and destroyed
    // one by one before it goes away.
    for (QRT2DRep* const rep : std::initializer_list<QRT2DRep*>{thick, fine, dashed, letter}) {
        sheet.RemoveChild(*rep);
        rep->Destroy();
    }
}

/// The window shows nothing but the sheet, whose sides end at any part of a pixel.
TEST(PicturesOfADrawing, HaveTheBorderOfASheetOnPaper)
{
    constexpr float Width = 300, Height = 200;
    const QRTMathPoint2Df corners[] = {{0, 0}, {Width, 0}, {Width, Height}, {0, Height}};
    QRT2DCustomRep sheet;
    sheet.AddGP(new QRT2DLineGP(corners, 4, 1, QRT2DLineGP::ClosedPolyline), {});
    sheet.SetBoundingElement(QRT2DBoundingBox(0, Width, 0, Height));
    const auto viewer = QRTMake<QRTViz2DViewer>("Sheet", 150, 100);
    viewer->AddRep(&sheet);
    viewer->Create(nullptr);
    viewer->Reframe();
    QRTVisPrintSupport printer;
    printer.SetWhiteBackgroundMode(1);
    // Pages that would need 400 to 400.9 rows, so the upper side of the sheet ends at different
    // parts of the last pixel.
    for (const float rows : {400.f, 400.2f, 400.5f, 400.9f}) {
        const float pixelSize = Height / rows;
        printer.SetPaperPixel(pixelSize);
        // The window has 100 rows, so this zoom asks for just as many rows as the sheet needs with
        // that size of a pixel.
        const auto page = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(*viewer->GetSupport(), rows / 100));
        int right, top;
        page->GetSize(right, top);
        const auto isInked = [&](int x, int y) {
            unsigned red = 255;
            page->GetColorAtPixel(x, y, &red, nullptr, nullptr, nullptr);
            return red < 128;
        };
        EXPECT_NEAR(static_cast<float>(top), rows, 1);
        // The border must be in the outermost row or column on each of the four sides. If the page
        // were cut short or made a pixel too large, one of them would be empty.
        EXPECT_TRUE(isInked(right / 2, 0) && isInked(right / 2, top - 1)) << rows;
        EXPECT_TRUE(isInked(0, top / 2) && isInked(right - 1, top / 2)) << rows;
    }
    viewer->RemoveRep(&sheet);
}

/// They lie at every part of a pixel.
TEST(PicturesOfADrawing, HaveEqualLinesInHatching)
{
    constexpr float PixelSize = 25.4f / 300, Width = 200, Height = 40;
    for (const int thickness : {1, 2, 3, 4})
        for (const float rise : {10.f, -10.f}) {
            QRTGraphicAttributeSet pen;
            pen.SetThickness(thickness);
            QRT2DCustomRep hatching;
            hatching.SetBoundingElement(QRT2DBoundingBox(0, Width, 0, Height));
            // This distance is about 50.11 pixels of the page, so each of the 41 lines begins 0.11
            // pixels further within its pixel than the one before.
            for (float x = 10; x < Width - 20; x += 4.2426407f) {
                // The lines run at 45 degrees, rising for one value and falling for the other, and
                // all of them cross the height of 20, where the row is read.
                const QRTMathPoint2Df ends[] = {{x, 20 - rise}, {x + 20, 20 + rise}};
                hatching.AddGP(new QRT2DLineGP(ends, 2, 1, QRT2DLineGP::Segments), pen);
            }
            const auto viewer = QRTMake<QRTViz2DViewer>("Sheet", 400, 80);
            viewer->AddRep(&hatching);
            viewer->Create(nullptr);
            viewer->ReframeOn(0, Width, 0, Height);
            QRTVisPrintSupport printer;
            printer.SetWhiteBackgroundMode(1);
            printer.SetPaperPixel(PixelSize);
            const auto page =
                QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(*viewer->GetSupport(), Width / PixelSize / 400));
            std::set<int> widths;
            int pixels, rows, inked = 0;
            page->GetSize(pixels, rows);
            // Goes along the middle row and notes how many pixels each line takes there. The width
            // is noted at the first empty pixel after a line, and the counter starts again at 0.
            for (int x = 0; x < pixels; ++x) {
                unsigned red = 255;
                page->GetColorAtPixel(x, rows / 2, &red, nullptr, nullptr, nullptr);
                if (red < 128)
                    ++inked;
                else if (inked > 0)
                    widths.insert(std::exchange(inked, 0));
            }
            // A set with one entry means that all the lines are equally wide. It would have two if
            // some were rounded up and others down.
            EXPECT_EQ(widths.size(), 1u) << thickness << ' ' << rise << ' ' << testing::PrintToString(widths);
            viewer->RemoveRep(&hatching);
        }
}

/// A page of a given size shows at 1:10 what the window does.
TEST(PicturesOfADrawing, KeepTheirScaleOnPaper)
{
    constexpr float PixelSize = 0.1f, Length = 300;
    QRT2DLineRep line(QRTMathPoint2Df(0, 0), QRTMathPoint2Df(Length, 0));
    const auto viewer = QRTMake<QRTViz2DViewer>("Plan", 100, 80);
    viewer->AddRep(&line);
    viewer->Create(nullptr);
    QRT2DViewpoint& view = *viewer->GetMain2DViewpoint();
    // The middle of the line lies in the middle of the view, so at 1:10 its 30 mm have room on
    // both sides of a page of 50 mm.
    view.SetOrigin(QRTMathPoint2Df(Length / 2, 0));
    view.SetZoom(0.1f);
    QRTVisPrintSupport printer;
    printer.SetWhiteBackgroundMode(1);
    printer.SetPaperPixel(PixelSize);
    // The length of the line in millimetres: counts the columns that have a dark pixel in the ten
    // rows about the middle of the page, so it doesn't matter which of them the line is in.
    const auto measure = [](const QRTPixelImage& page) {
        int inked = 0;
        for (unsigned x = 0; x < 500; ++x) {
            unsigned darkest = 255;
            for (unsigned y = 35; y < 45; ++y) {
                unsigned red = 255;
                page.GetColorAtPixel(x, y, &red, nullptr, nullptr, nullptr);
                darkest = std::min(darkest, red);
            }
            inked += darkest < 128;
        }
        return static_cast<float>(inked) * PixelSize;
    };
    const auto page = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(*viewer->GetSupport(), 500u, 80u));
    // 300 units at 1:10 make 30 mm, or 300 of the 500 columns, with three columns of tolerance.
    EXPECT_NEAR(measure(*page), Length / 10, 3 * PixelSize);
    const auto own = QRTMake<QRTPixelImage>(500, 80, QRTPixelsRGB);
    // The same page in an image that the caller has made must keep the scale as well.
    EXPECT_TRUE(printer.GeneratePicture(*viewer->GetSupport(), own.Get()));
    EXPECT_NEAR(measure(*own), Length / 10, 3 * PixelSize);
    EXPECT_EQ(view.GetZoom(), 0.1f) << "the window stays as it is";
    viewer->RemoveRep(&line);
}

// With all that ambiances have: a mirror in the ground, shadows, shaded corners and glow.
TEST_F(PicturesOfAViewer, ShowTheSurroundingsOfTheWindow)
{
    viewer->SetInfiniteEnvironment("AdvancedShiny");
    QRTVisPrintSupport printer;
    const auto take = [&](unsigned side) {
        printer.SetTilingSize(side);
        return QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), WindowWidth, WindowHeight));
    };
    // The picture in one piece has to equal, pixel by pixel, what a support draws straight into an
    // image of the window's size.
    const auto shown = QRTMake<QRTPixelImage>(WindowWidth, WindowHeight, QRTPixelsRGB), picture = take(0);
    QRTRef<QRTSupport>::Take(createSupport(&GetSupport(), shown.Get()))->Draw();
    EXPECT_EQ(CountDifferences(*picture, *shown), 0);
    // One pixel in 200, which is 384.
    constexpr int Few = WindowWidth * WindowHeight / 200; // the noise in the shade begins anew in each tile
    EXPECT_LT(CountDifferences(*take(128), *picture), Few);

    QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
    viewer->SetInfiniteEnvironment("LightBlue");
    // Setting this ambiance has changed the projection of the view. It is put back to perspective
    // next, so that a change made while printing would be noticed.
    EXPECT_EQ(view.GetProjectionType(), QRTParallelProjection);
    view.SetProjectionType(QRTPerspectiveProjection);
    printer.SetWhiteBackgroundMode(1);
    // The picture itself isn't needed, just what taking it does to the view.
    take(0);
    EXPECT_EQ(view.GetProjectionType(), QRTPerspectiveProjection) << "the window stays as it is";
}

/// Smoothed, its pixels lie between both sides.
TEST_F(PicturesOfAViewer, HaveNoDarkDashesAlongABorderInAnAmbiance)
{
    viewer->RemoveRep(scene);
    float sag = 0.05f;
    // A wide cylinder that rises slightly along its length, so its border runs across the picture
    // at a flat angle.
    auto* const hull = new QRT3DCylinderRep({-1000, 0, 0}, {1000, 0, 100}, 300, &sag);
    QRTGraphicAttributeSet look = Boxes::faceLook;
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(238, 240, 242, 255);
    hull->SetGraphicAttributeSet(look);
    const OwnRep owned(hull);
    viewer->AddRep(hull);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    viewer->GetMain3DViewpoint()->Set({0, 0, 0}, {0.3f, 1, -0.3f}, {0, 0, 1});
    viewer->Reframe();
    viewer->SetInfiniteEnvironment("CleanSpace");
    viewer->SetAntiAliasingMode(1);
    const auto picture = QRTRef<QRTPixelImage>::Take(QRTVisPrintSupport().GeneratePicture(GetSupport(), 600u, 400u));
    // Counts pixels that are more than 12 steps darker than both the one above and the one below.
    // With 200 between 215 and 220 a pixel counts, as 212 is less than 215.
    int dark = 0;
    for (unsigned x = 200; x < 400; ++x)
        for (unsigned y = 1; y < 399; ++y)
            dark +=
                GetGreen(*picture, x, y) + 12 < std::min(GetGreen(*picture, x, y - 1), GetGreen(*picture, x, y + 1));
    EXPECT_EQ(dark, 0);
    viewer->RemoveRep(hull);
}

/// A smooth pixel shows a part and the ground below it, and each has its own shade.
TEST_F(PicturesOfAViewer, HaveNoDashesBetweenAPartAndTheShadeUnderIt)
{
    viewer->RemoveRep(scene);
    // Two level strips, each 200 long: one at height 6 from y = 0 to 20, the other at height 0
    // from y = 70 to 260. The first is the part, the second the lower surface seen behind it.
    const float corners[] = {0, 0, 6, 200, 0, 6, 200, 20, 6, 0, 20, 6, 0, 70, 0, 200, 70, 0, 200, 260, 0, 0, 260, 0};
    const float up[] = {0, 0, 1};
    // The indices count floats and not points, so 12 is the fifth corner.
    const int triangles[] = {0, 3, 6, 0, 6, 9, 12, 15, 18, 12, 18, 21};
    auto* const face = new QRT3DFaceGP(corners, 24, up, 3, triangles, 4, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                       nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
    QRTSurfacicRep* const blade = MakeSheet(face, 125, 128, 132);
    const OwnRep owned(blade);
    viewer->AddRep(blade);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    const QRTMathDirectionf sight(0.62f, 0.35f, -0.5f);
    // The eye is 400 along the sight before the point (100, 10, 6), which is in the middle of the
    // upper strip.
    viewer->GetMain3DViewpoint()->Set({100 - 400 * sight.x, 10 - 400 * sight.y, 6 - 400 * sight.z}, sight, {0, 0, 1});
    viewer->GetMain3DViewpoint()->SetTarget({100, 10, 6});
    viewer->GetMain3DViewpoint()->SetAngle(5);
    viewer->SetInfiniteEnvironment("CleanSpace");
    for (const bool isJittered : {false, true}) {
        const QRTRef<QRTPixelImage> picture = DrawSmooth(isJittered, 800, 600);
        // The opposite of a dark dash: pixels more than 6 steps lighter than both of their
        // neighbours above and below. They would be seen as a bright dashed line under the part.
        int light = 0;
        for (unsigned x = 300; x < 700; ++x)
            for (unsigned y = 1; y < 599; ++y)
                light +=
                    GetGreen(*picture, x, y) > 6 + std::max(GetGreen(*picture, x, y - 1), GetGreen(*picture, x, y + 1));
        EXPECT_EQ(light, 0) << (isJittered ? "by jittering" : "by the card");
    }
    viewer->RemoveRep(blade);
}

/// The shade on a ledge ends where the ledge does.
TEST_F(PicturesOfAViewer, HaveNoDotsAlongAShadedLedge)
{
    viewer->RemoveRep(scene);
    float sag = 0.02f;
    // The upper cylinder has a radius of 21 and begins at 52, the lower one has 22 and ends at 50.
    // So a ledge 1 wide runs round under a gap of 2.
    auto* const lower = new QRT3DCylinderRep({0, 0, -300}, {0, 0, 50}, 22, &sag);
    auto* const upper = new QRT3DCylinderRep({0, 0, 52}, {0, 0, 400}, 21, &sag);
    QRTGraphicAttributeSet look = Boxes::faceLook;
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(30, 140, 90, 255);
    lower->SetGraphicAttributeSet(look);
    // The look is copied when it is set on a part, so the same variable serves for the second
    // colour.
    look.SetColorRGBA(30, 30, 34, 255);
    upper->SetGraphicAttributeSet(look);
    const OwnRep owned[] = {OwnRep(lower), OwnRep(upper)};
    for (QRT3DRep* const part : {lower, upper})
        viewer->AddRep(part);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    viewer->SetInfiniteEnvironment("CleanSpace");
    viewer->GetMain3DViewpoint()->Set({0, 0, 0}, {-0.6f, 0.7f, -0.3f}, {0, 0, 1});
    viewer->Reframe();
    for (const bool isJittered : {false, true}) {
        const QRTRef<QRTPixelImage> picture = DrawSmooth(isJittered, 1000, 1000);
        int dark = 0;
        for (unsigned x = 400; x < 600; ++x)
            for (unsigned y = 400; y < 600; ++y)
                dark += GetGreen(*picture, x, y) + 12 <
                        std::min(GetGreen(*picture, x, y - 1), GetGreen(*picture, x, y + 1));
        EXPECT_LT(dark, 6) << (isJittered ? "by jittering" : "by the card"); // where the ledge is a pixel wide
    }
    for (QRT3DRep* const part : {lower, upper})
        viewer->RemoveRep(part);
}

/// Its edge hardly rises in the picture, so that it goes on a pixel higher every now and then.
TEST_F(PicturesOfAViewer, HaveAnEvenShadeAlongTheFootOfABoard)
{
    viewer->RemoveRep(scene);
    QRT3DRep* const board = Boxes::MakePackedBoxOf({50, 40, 2.5f});
    board->SetBoundingElement(QRT3DBoundingSphere({}, 280, 0));
    board->SetColor(QRTGraphicAttributeSet::DirectColor);
    board->SetColorRGBA(210, 200, 190, 255);
    board->SetInheritanceMode(QRTInheritance::ASMColor);
    const OwnRep owned(board);
    viewer->AddRep(board);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    viewer->GetMain3DViewpoint()->Set({0, 0, 0}, {0.1f, 1, -0.25f}, {0, 0, 1});
    viewer->ReframeOn({{0, 0, 85}, 170, 0});
    viewer->SetInfiniteEnvironment("CleanSpace");
    const QRTRef<QRTPixelImage> picture = DrawSmooth(true, 1200, 900);
    // The darkest pixel of a column among the first 300 rows, which tells how deep the shade along
    // the foot is there.
    const auto getDarkest = [&](unsigned x) {
        int darkest = 255;
        for (unsigned y = 0; y < 300; ++y)
            darkest = std::min(darkest, static_cast<int>(GetGreen(*picture, x, y)));
        return darkest;
    };
    int steps = 0;
    // Compares columns that are 4 apart, so one sudden change counts up to four times. Of the 800
    // columns fewer than 60 may show a change of more than 5 steps.
    for (unsigned x = 200; x < 1000; ++x)
        steps += std::abs(getDarkest(x + 4) - getDarkest(x)) > 5;
    EXPECT_LT(steps, 60);
    viewer->RemoveRep(board);
}

/// Also before the window has drawn it.
TEST_F(PicturesOfAViewer, ShowTheLightOfAnAmbianceThatHasChanged)
{
    // The ambiance is made here and not by a name, as the test has to change its light while the
    // viewer uses it.
    const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
    ambiance->RemovePlane();
    QRTVisGlobalIlluminationEnvData light;
    // Otherwise the colour given below wouldn't be the one that counts.
    light._automaticColor = 0;
    // Changes the light of the ambiance and draws into an image at once; the window isn't drawn in
    // between.
    const auto take = [&](const QRTVisColor& color) {
        light._color = color;
        ambiance->SetGlobalIllumination(light, QRTVisUniformGIEnvData());
        auto picture = QRTMake<QRTPixelImage>(WindowWidth, WindowHeight, QRTPixelsRGB);
        QRTRef<QRTSupport>::Take(createSupport(&GetSupport(), picture.Get()))->Draw();
        return picture;
    };
    ambiance->SetGlobalIllumination(light, QRTVisUniformGIEnvData());
    viewer->SetInfiniteEnvironment(ambiance.Get());
    // Red, green and red again, in this order. The last picture must equal the first, so nothing
    // of the green light may be left over.
    const auto red = take({255, 0, 0, 255}), green = take({0, 255, 0, 255}), redAgain = take({255, 0, 0, 255});
    EXPECT_GT(CountDifferences(*red, *green), 100);
    EXPECT_EQ(CountDifferences(*red, *redAgain), 0);
}

/// Nobody sees this grid.
TEST_F(PicturesOfAViewer, ShowWholeEdgesOnAGroundWithAGrid)
{
    viewer->RemoveRep(scene);
    QRT3DRep* const box = Boxes::MakePackedBox();
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 7, 0));
    const OwnRep owned(box);
    viewer->AddRep(box);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Edges, 1);
    viewer->GetMain3DViewpoint()->Set({-30, -70, 30}, {0.4f, 1, -0.35f}, {0, 0, 1});
    viewer->Reframe();
    const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
    viewer->SetInfiniteEnvironment(ambiance.Get());
    QRTVisPlaneEnvData ground;
    ground._origin.z = -2;
    // Both colours of the grid have an alpha of 0, so switching it on may not change a pixel.
    ground._gridCol = ground._subGridCol = QRTVisColor(0, 0, 0, 0);
    const auto take = [&](bool withGrid) {
        ground._gridActivation = withGrid;
        // The ground is handed to the ambiance again after each change of the flag.
        ambiance->SetPlane(ground);
        auto picture = QRTMake<QRTPixelImage>(WindowWidth, WindowHeight, QRTPixelsRGB);
        QRTRef<QRTSupport>::Take(createSupport(&GetSupport(), picture.Get()))->Draw();
        return picture;
    };
    EXPECT_EQ(CountDifferences(*take(true), *take(false)), 0);
    viewer->RemoveRep(box);
    viewer->AddRep(scene);
}

/// A bar before a wall. Its shade just reaches the next tile.
TEST_F(PicturesOfAViewer, ShadeTheWallBehindABarAsFarInAllTiles)
{
    viewer->RemoveRep(scene);
    auto* const parts = new QRT3DBagRep;
    const OwnRep owned(parts);
    // Adds a box by its lowest corner and its size along the three axes. The bag owns it.
    const auto add = [&](const QRTMathPointf& corner, const QRTMathVectorf& size) {
        parts->AddChild(*QRT3DCuboidRep::CreateRep(corner, {size.x, 0, 0}, {0, size.y, 0}, {0, 0, size.z}, 3));
    };
    // The wall is 600 by 600 and 10 thick, with its front at y = 100. The bar before it is 1.7
    // thick and begins at y = 90, a good 8 away from the wall.
    add({-300, 100, -300}, {600, 10, 600});
    add({-300, 90, 43.3f}, {600, 1.7f, 1.7f});
    viewer->AddRep(parts);
    viewer->SetInfiniteEnvironment("Heat");
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
    view.SetProjectionType(QRTPerspectiveProjection);
    view.Set({0, 0, 0}, {0, 1, 0}, {0, 0, 1});
    view.SetAngle(40);
    QRTVisPrintSupport printer;
    const auto take = [&](unsigned side) {
        printer.SetTilingSize(side);
        return QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 500u, 900u));
    };
    constexpr int Rounding = 3;
    // Finer than elsewhere: differences of more than 3 steps count, as the edge of a shade is
    // faint, and ten pixels of the page may have them.
    EXPECT_LE(CountDifferences(*take(250), *take(0), Rounding), 10);
    viewer->RemoveRep(parts);
    viewer->AddRep(scene);
}

/// Lines ask the faces beside them whether these hide them.
TEST_F(PicturesOfAViewer, ShowEdgesAcrossTilesAsInTheWholePicture)
{
    viewer->RemoveRep(scene);
    auto* const parts = new QRT3DBagRep;
    const OwnRep owned(parts);
    // The slab has its upper side at z = 0, and a cylinder of radius 6 stands on it, so there are
    // edges on faces, edges before others and a round outline.
    parts->AddChild(*QRT3DCuboidRep::CreateRep({-10, -10, -5}, {20, 0, 0}, {0, 20, 0}, {0, 0, 5}, 3));
    parts->AddChild(*new QRT3DCylinderRep({0, 0, 0}, {0, 0, 6}, 6));
    viewer->AddRep(parts);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges | QRTViewMode::Outlines, 1);
    QRTVisPrintSupport printer;
    const auto take = [&](unsigned side) {
        printer.SetTilingSize(side);
        return QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 2.f));
    };
    // Four ways of looking down on the parts, as each puts the edges on other borders of the
    // tiles.
    for (const float fall : {-0.1f, -0.2f, -0.3f, -0.4f}) {
        viewer->GetMain3DViewpoint()->Set({60, -60, 60}, {-1, 1.2f, fall}, {0, 0, 1});
        viewer->Reframe();
        // Tiles of 32 cut the page of 640 by 480 into 20 by 15. Since many lines then lie right at
        // a border, not one pixel may differ.
        EXPECT_EQ(CountDifferences(*take(32), *take(0)), 0) << fall;
    }
    viewer->RemoveRep(parts);
    viewer->AddRep(scene);
}

/// The sun stands at its border.
TEST_F(PicturesOfAViewer, GlowAsFarWhereThePageIsNarrowerThanATile)
{
    viewer->SetInfiniteEnvironment("Heat");
    viewer->GetMain3DViewpoint()->SetProjectionType(QRTPerspectiveProjection);
    viewer->GetMain3DViewpoint()->Set({60, 150, 60}, {-1, -0.7f, 0.5f}, {0, 0, 1});
    QRTVisPrintSupport printer;
    // The page is 150 wide and the tiles have a side of 250, so there is more tile than page
    // across, while the height of 450 still needs more than one.
    const auto take = [&](unsigned side) {
        printer.SetTilingSize(side);
        return QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 150u, 450u));
    };
    EXPECT_LE(CountDifferences(*take(250), *take(0)), 10);
}

// Draws the corner between a post and a slab with the shading of two ambiances, once in one piece
// and once in tiles of 128. What darkens a corner lies partly in the next tile, and just ten
// pixels may differ.
TEST_F(PicturesOfAViewer, ShadeCornersInSmallTilesAsInTheWholePicture)
{
    viewer->RemoveRep(scene);
    QRT3DBagRep* const parts = MakePostOnSlab();
    const OwnRep owned(parts);
    viewer->AddRep(parts);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    viewer->GetMain3DViewpoint()->Set({-60, -60, 60}, {1, 1, -0.9f}, {0, 0, 1});
    // Frames the place where the post meets the slab, as the corner should fill a good part of the
    // page.
    viewer->ReframeOn(QRT3DBoundingSphere({0, 0, 1}, 8, 0));
    for (const char* ambiance : {"CleanSpace", "Heat"}) {
        viewer->SetInfiniteEnvironment(ambiance);
        QRTVisPrintSupport printer;
        const auto atOnce = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 4.f));
        printer.SetTilingSize(128);
        const auto tiled = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 4.f));
        EXPECT_LE(CountDifferences(*tiled, *atOnce), 10) << ambiance;
    }
    viewer->RemoveRep(parts);
    viewer->AddRep(scene);
}

// Takes blurred reflections in one piece and in tiles, first those in the ground of an ambiance
// and then those in a mirror that is a part of the model. The pixels that a blur mixes can lie in
// the next tile.
TEST_F(PicturesOfAViewer, BlurMirrorsInTilesAsInTheWholePicture)
{
    constexpr int Grain = 40; // it begins anew in each tile
    // The page in one piece has to be taken before the tiling size is set on the same print
    // support. Each call has a new one, so nothing stays set for the next.
    const auto expectSame = [this](const char* what) {
        QRTVisPrintSupport printer;
        const auto atOnce = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 600u, 450u));
        printer.SetTilingSize(128);
        const auto tiled = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 600u, 450u));
        // The red, green and blue of a pixel may differ by 40 in sum, which leaves room for the
        // grain, but a seam must not exceed it.
        EXPECT_EQ(CountDifferences(*tiled, *atOnce, Grain), 0) << what;
    };
    viewer->SetInfiniteEnvironment("Icy");
    expectSame("the ground");
    viewer->SetInfiniteEnvironment(nullptr);
    const float corners[] = {-20, 12, -20, 20, 12, -20, 20, 12, 20, -20, 12, 20}, normal[] = {0, -1, 0};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    // An upright mirror at y = 12 that faces the eye at y = -100. It is a local variable and
    // therefore has to leave the viewer before the test ends.
    QRT3DMirrorRep mirror(corners, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr);
    mirror.SetBlurring(2, 2);
    viewer->AddRep(&mirror);
    viewer->GetMain3DViewpoint()->Set({-40, -100, 30}, {0.4f, 1, -0.3f}, {0, 0, 1});
    viewer->Reframe();
    GetSupport().ActivateMirroring(1);
    expectSame("a part");
    viewer->RemoveRep(&mirror);
}

/// With its outline, as the window does.
TEST_F(PicturesOfAViewer, ShowWhatIsHighlightedByAnEffect)
{
    auto* const part = static_cast<QRT3DRep*>((*scene->GetChildren())[0]);
    viewer->GetMain3DViewpoint()->AddRepForHighlight(part);
    QRTVisAdvancedHighlightData outline;
    outline._haloIntensity = 0; // its grain begins anew in each tile
    GetSupport().ActivateAdvancedHighlight(1, outline);
    QRTVisPrintSupport printer;
    printer.ShowOnlyMainViewpoint(0);
    const auto page = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 1.f));
    // The page at zoom 1 is held against the picture that a support draws directly, both with the
    // effect switched on.
    EXPECT_EQ(CountDifferences(*page, *Draw()), 0);
    printer.SetTilingSize(128);
    const auto tiled = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 1.f));
    // The tiles are compared with the whole page, not with the window, so a failure here comes
    // from the tiling alone.
    EXPECT_EQ(CountDifferences(*tiled, *page), 0);
    viewer->GetMain3DViewpoint()->EmptyHighlightBag();
}

// Measures the ink that highlighting a part adds, in the window's size and on a page at zoom 4. As
// the ink is brought back to window pixels, both must agree if the outline and halo grow with the
// page.
TEST_F(PicturesOfAViewer, HaveOutlineAndHaloOfHighlightsInTheirSize)
{
    QRTVisAdvancedHighlightData outline;
    outline._scanEffectIntensity = 0; // it covers the part
    // The ink with the highlight less that without it. The highlight is emptied again each time,
    // so the next call starts from the plain scene.
    const auto getInk = [&](float zoom) {
        const double before = GetInk(zoom);
        viewer->GetMain3DViewpoint()->AddRepForHighlight(static_cast<QRT3DRep*>((*scene->GetChildren())[0]));
        const double ink = GetInk(zoom) - before;
        viewer->GetMain3DViewpoint()->EmptyHighlightBag();
        return ink;
    };
    for (const int passes : {1, 4}) {
        outline._haloPasses = passes;
        GetSupport().ActivateAdvancedHighlight(1, outline);
        // Serves as the measure and as the base of the tolerance: a quarter of it either way.
        const double inWindow = getInk(1); // where whole pixels make them a little wider
        EXPECT_NEAR(getInk(4), inWindow, 0.25 * inWindow) << passes;
    }
}

/// Also where a further view of the scene lies over them.
TEST_F(PicturesOfAViewer, LeaveOutTheAxes)
{
    // A small further view of the same scene, 50 by 50 pixels in one corner, which counts as a
    // main viewpoint too.
    const auto above = QRTMake<QRT3DViewpoint>();
    above->AddRep(scene);
    above->SetMain3DViewpoint(1);
    const auto draw = [&](int hasAxes) {
        viewer->SetReferenceAxis(hasAxes);
        viewer->AddViewpoint(above.Get(), QRTPlacedInFront);
        above->SetGLViewport(0, 0, 50, 50);
        // Taken with a print support as it is made, unlike the tests that ask for more than the
        // main viewpoint.
        const auto page = QRTRef<QRTPixelImage>::Take(QRTVisPrintSupport().GeneratePicture(GetSupport(), 1.f));
        viewer->RemoveViewpoint(above.Get());
        return page;
    };
    EXPECT_EQ(CountDifferences(*draw(1), *draw(0)), 0);
    // The scene belongs to the fixture, so this viewpoint gives it back before it goes away.
    above->RemoveRep(scene);
}

/// Their letters stand at the ends of arrows that are longer in pixels there, and as far from the corner, whatever the zoom.
TEST_F(PicturesOfAViewer, HaveTheWholeAxesOnPaper)
{
    // Counts the pixels that the axes change: the same page is taken with and without them, and
    // everything else is equal in both.
    const auto draw = [&](float paperPixel, float zoom) {
        QRTVisPrintSupport printer;
        printer.ShowOnlyMainViewpoint(0);
        printer.SetPaperPixel(paperPixel);
        const auto withAxes = [&](int hasAxes) {
            viewer->SetReferenceAxis(hasAxes);
            return QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), zoom));
        };
        return CountDifferences(*withAxes(1), *withAxes(0));
    };
    scene->SetShowMode(1, 0);
    // The size of a window pixel in millimetres, as the support tells how many of its pixels make
    // one.
    const float windowPixel = 1 / GetSupport().GetMMInSupportUnit();
    const int whole = draw(windowPixel / 3, 3);
    // A pixel on paper that is a third as large needs more of them for axes of the same size in
    // millimetres, so more than twice as many change.
    EXPECT_GT(whole, 2 * draw(windowPixel, 1));
    // With the same size of a pixel on paper, the zoom enlarges the model and not the axes. The
    // count may differ by a twentieth.
    for (const float zoom : {1.f, 1.5f})
        EXPECT_NEAR(draw(windowPixel / 3, zoom), whole, 0.05 * whole) << zoom;
}

// Made for the window, it covers pages of other shapes too.
TEST_F(PicturesOfAViewer, HaveTheGradientOfTheWindowBehindThem)
{
    viewer->SetGraduatedBackground(1);
    QRTVisPrintSupport printer;
    printer.ShowOnlyMainViewpoint(0);
    const auto page = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 300u, 900u));
    ASSERT_TRUE(page);
    unsigned low[4], high[4];
    // Two pixels of the same column, near one end and far up the page. Their sums of red, green
    // and blue have to be more than 60 apart, so the gradient runs over the whole height of a page
    // that is much narrower than the window.
    page->GetColorAtPixel(2, 2, low, low + 1, low + 2, low + 3);
    page->GetColorAtPixel(2, 700, high, high + 1, high + 2, high + 3);
    EXPECT_GT(low[0] + low[1] + low[2], high[0] + high[1] + high[2] + 60);

    // The same in images of the caller, whichever size they have
    for (const auto& [width, height] : {std::pair{300, 900}, {900, 300}, {100, 80}}) {
        const auto image = QRTMake<QRTPixelImage>(width, height, QRTPixelsRGB);
        const auto support = QRTRef<QRTSupport>::Take(createSupport(&GetSupport(), image.Get()));
        // Drawn twice into the same image, as the second time must not shift or cover anything.
        for (int time = 0; time < 2; ++time)
            support->Draw();
        const auto expected =
            QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), unsigned(width), unsigned(height)));
        EXPECT_EQ(CountDifferences(*image, *expected), 0) << width;
    }

    printer.SetWhiteBackgroundMode(1);
    GetSupport().SetViewMode(QRTViewMode::WithoutHidden, 1);
    const auto paper = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 300u, 900u));
    paper->GetColorAtPixel(2, 2, low, low + 1, low + 2, low + 3);
    // On white paper the gradient is left out: the pixel that was part of it before is now pure
    // white.
    EXPECT_EQ(low[0] + low[1] + low[2], 765u);
}

/// The axes, the scale and a title in their corners, and the gradient.
TEST_F(PicturesOfAViewer, LookLikeAWindowOfTheirSize)
{
    // A local variable, so it leaves the overlay at the end, before the viewer is done with.
    QRT2DLineRep title(QRTMathPoint2Df(10, 20), QRTMathPoint2Df(90, 20));
    viewer->AddRepOverlay(&title);
    viewer->SetReferenceAxis(1);
    viewer->SetGraduatedBackground(1);
    viewer->SetCurrentScaleDisplay(1);
    viewer->GetMain3DViewpoint()->SetProjectionType(QRTParallelProjection);
    const auto draw = [&](int width, int height) {
        const auto image = QRTMake<QRTPixelImage>(width, height, QRTPixelsRGB);
        QRTRef<QRTSupport>::Take(createSupport(&GetSupport(), image.Get()))->Draw();
        return image;
    };
    for (const auto& [width, height] : {std::pair{480, 240}, {320, 480}, {200, 150}}) {
        // Taken while the window still has its own size. Then the window gets the size of the
        // picture, and a new one must be the same, with the things in the corners at the same
        // distance from them.
        const QRTRef<QRTPixelImage> picture = draw(width, height);
        viewer->Resize(float(width), float(height));
        EXPECT_EQ(CountDifferences(*picture, *draw(width, height)), 0) << width;
        // Back to the size of the fixture, so that the next picture is again one of another size
        // than the window.
        viewer->Resize(float(WindowWidth), float(WindowHeight));
    }
    viewer->RemoveRepOverlay(&title);
}

/// As results of a computation move its vertices, step by step.
TEST_F(PicturesOfAViewer, ShowWhatIsWrittenIntoABodyThatIsEdited)
{
    // Two triangles side by side at the given height, each with its own buffer and its own edges.
    // The function makes both the body that is edited and the ones it is compared with.
    const auto makeBody = [](float height) {
        auto* const body = new QRTSurfacicRep;
        for (const float x : {-8.f, 1.f}) {
            const float corners[] = {x, -5, height, x + 7, -5, height, x, 5, height}, normal[] = {0, 0, 1};
            int triangle[] = {0, 3, 6};
            auto* const face = new QRT3DFaceGP(corners, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0,
                                               nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
            body->AddGeomFace(face, new QRTGraphicAttributeSet(Boxes::faceLook));
            body->AddGeomEdge(new QRT3DEdgeGP(face, nullptr, triangle, 3));
        }
        body->AddBoundingElement({QRTMathPointf(), 20, 0});
        return body;
    };
    // Adding 0 turns a single mode into an int, so that all entries of the list have one type.
    for (const int mode :
         {QRTViewMode::Shading | 0, QRTViewMode::Shading | QRTViewMode::Outlines, QRTViewMode::HidingFaces | 0}) {
        viewer->SetViewMode(QRTViewMode::AnyForm, 0);
        viewer->SetViewMode(mode, 1);
        QRTSurfacicRep* const body = makeBody(0);
        scene->AddChild(*body);
        const auto atFirst = Draw();
        // The body has been drawn before it is edited, so whatever was prepared for that first
        // picture has to be replaced.
        body->SetEditMode(1);
        for (const float height : {4.f, 8.f}) {
            for (int i = 0; i < body->GeomNumberOfFaces(); ++i) {
                int allocated, count;
                float* vertices;
                // Hands out the address of the vertices that the body draws, so writing there
                // moves it. No copy is made.
                body->GeomFace(i)->GetVertices(&allocated, &vertices, &count);
                // The vertices are stored as x, y, z, so these are the heights of the three
                // corners.
                vertices[2] = vertices[5] = vertices[8] = height;
                // Needed after each writing: the picture drawn next relies on this to take up the
                // new vertices.
                body->GeomFace(i)->GetVertexBuffer()->ResetStorage();
            }
            const auto edited = Draw();
            EXPECT_GT(CountDifferences(*edited, *atFirst), 100) << mode << ' ' << height;
            // A body made at this height from the start is the measure. It takes the place of the
            // edited one in the scene, so that just one of them is drawn.
            QRTSurfacicRep* const fresh = makeBody(height);
            scene->RemoveChild(*body);
            scene->AddChild(*fresh);
            EXPECT_EQ(CountDifferences(*edited, *Draw()), 0) << mode << ' ' << height;
            fresh->Destroy();
            scene->AddChild(*body);
        }
        const auto edited = Draw();
        // Leaving the edit mode must not change the picture, and the vertices have to stay where
        // they were written.
        body->SetEditMode(0);
        EXPECT_EQ(CountDifferences(*edited, *Draw()), 0) << mode;
        scene->RemoveChild(*body);
        body->Destroy();
    }
}

/// With a mark among its elements a body is drawn edge by edge.
TEST_F(PicturesOfAViewer, KeepTheEdgesOfABodyThatIsEditedAgain)
{
    const float corners[] = {-9, -9, 0, 9, -9, 0, 0, 9, 0, -9, -9, 9, 9, -9, 9, 0, 9, 9}, normal[] = {0, 0, 1};
    // The first three entries make the triangle, and all four make its closed rim. They count
    // floats, so 3 is the second corner.
    int rim[] = {0, 3, 6, 0};
    auto* const body = new QRTSurfacicRep;
    // The second triangle takes its corners from the tenth float on, which is the same shape 9
    // higher.
    for (const int first : {0, 9}) {
        auto* const face = new QRT3DFaceGP(corners + first, 9, normal, 3, rim, 1, nullptr, 0, nullptr, nullptr, 0,
                                           nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
        body->AddGeomFace(face, new QRTGraphicAttributeSet(Boxes::faceLook));
        body->AddGeomEdge(new QRT3DEdgeGP(face, nullptr, rim, 4));
    }
    body->SetGeomEdgesAttribut(Boxes::edgeLook);
    body->AddGeomElt(QRTGeomPoints, new QRT3DMarkerGP(corners, 1, QRTSymbolCross, 1),
                     new QRTGraphicAttributeSet(Boxes::edgeLook));
    body->AddBoundingElement({QRTMathPointf(), 20, 0});
    scene->AddChild(*body);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
    const auto atFirst = Draw();
    // Before, during and after editing the picture has to be the first one, pixel by pixel.
    for (const int isEdited : {0, 1, 0}) {
        body->SetEditMode(isEdited);
        EXPECT_EQ(CountDifferences(*Draw(), *atFirst), 0) << isEdited;
    }
}

/// A can with a label round it, which is clear on the right, and a plain lid.
TEST_F(PicturesOfAViewer, LeaveFacesPlainThatHaveNoTextureCoordinates)
{
    // Makes the can either with its faces as they were built or joined, depending on whether it
    // leaves the edit mode at the end. Only its first face gets texture coordinates.
    const auto makeCan = [](bool isJoined) {
        QRTSurfacicRep* const can = MakeCylinder(24, true);
        can->SetEditMode(1);
        int allocated, count;
        float* vertices;
        can->GeomFace(0)->GetVertices(&allocated, &vertices, &count);
        std::vector<float> coordinates;
        // One coordinate for each vertex from its x: the left side of the can gets 0, the middle
        // 0.5 and the right side 1. So the two columns of the texture meet in the middle.
        for (int i = 0; i < count; i += 3)
            coordinates.push_back(0.5f + vertices[i] / (2 * Radius));
        can->GeomFace(0)->SetTextureCoordinates(coordinates.data(), 1, QRTViz3DFaceVertexBuffer::CopyTextures);
        for (int i = 0; i < can->GeomNumberOfFaces(); ++i)
            can->SetGeomFaceAttribut(i, Boxes::faceLook);
        can->AddBoundingElement({{0, 0, Height / 2}, 15, 0});
        can->SetEditMode(!isJoined);
        return can;
    };
    // Writes the rep into memory and reads it back. The rep passed in is used up, and the result
    // is a bag with the copy in it, which the caller owns.
    const auto read = [](QRTRep* rep) {
        const OwnRep original(MakeBag({rep}));
        void* bytes = nullptr;
        int size = 0;
        EXPECT_EQ(QRTWriteVrx(original.get(), bytes, size, QRTVrxUsual), 0u);
        QRTRep* const bag = QRTReadVrx(bytes, size);
        // The bytes belong to the caller of the writer and are freed once the copy has been read.
        std::free(bytes);
        return bag;
    };
    const auto edit = [](QRTSurfacicRep* can) {
        can->SetEditMode(1);
        return can;
    };
    // The can that it is made from is gone when this returns, so the refinable rep has to stand on
    // its own.
    const auto refine = [&makeCan] {
        const OwnRep can(makeCan(true));
        return QRTMakeUVRep(static_cast<QRTSurfacicRep&>(*can));
    };
    viewer->RemoveRep(scene);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Materials, 1);
    QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
    view.Set({0, 0, 0}, {0, 0.6f, -0.8f}, {0, 0, 1});
    viewer->ReframeOn(QRT3DBoundingSphere({0, 0, Height / 2}, 15, 0));
    const struct
    {
        const char* what;
        QRTRep* can;
        int mostDifferences = 10; // rims are rounder once they are refined
    } cases[] = {
        {"as it was made", makeCan(false)},    {"over one buffer", makeCan(true)},
        {"edited again", edit(makeCan(true))}, {"read from a file", read(makeCan(true))},
        {"refinable", refine(), 700},          {"refinable, read from a file", read(refine()), 700},
    };
    // The picture of the first case, against which the others are held. So the order of the cases
    // matters.
    QRTRef<QRTPixelImage> expected;
    for (const auto& [what, can, mostDifferences] : cases) {
        auto* const rep = static_cast<QRT3DRep*>(can);
        // What comes from a file is wrapped in a bag, so the texture goes on its first child, and
        // otherwise on the rep itself.
        Boxes::ShowColumns(
            *static_cast<QRT3DRep*>(rep->IsAKindOf(QRT3DBagRep::MetaObject()) ? (*rep->GetChildren())[0] : rep),
            {255, 0});
        viewer->AddRep(rep);
        const auto picture = Draw();
        if (!expected)
            expected = picture;
        EXPECT_LE(CountDifferences(*picture, *expected), mostDifferences) << what;
        // Clicks on the lid in its left and its right half. The label is clear on the right, but
        // the can must be hit there too.
        for (const float x : {-5.f, 5.f}) {
            QRTMathPoint2Df pixel;
            // Turns a point on the upper end of the can into a pixel of the window, so that the
            // click follows the camera.
            view.ComputePixelFromModel({x, 0, Height}, pixel, WindowWidth, WindowHeight,
                                       GetSupport().GetMMInSupportUnit(), 1);
            QRTPickPathList hits;
            viewer->Pick(QRTPickWithoutBackground, pixel.x, pixel.y, 1, 1, hits);
            const QRTPickPath* const best = hits.GetPathCount() ? (*hits.GetPickPathList())[0] : nullptr;
            EXPECT_TRUE(best && best->GetTopRep() == rep) << what << ", clicked at " << x;
        }
        viewer->RemoveRep(rep);
        rep->Destroy();
    }
}

// Writes new vertices straight into the buffer of a packed box that has been drawn, in four view
// modes. Each picture must equal that of a box made with these measures.
TEST_F(PicturesOfAViewer, ShowVerticesOfAPackedPartThatMoved)
{
    const auto show = [this](QRT3DRep* part) {
        part->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 8, 0));
        scene->AddChild(*part);
        return part;
    };
    for (const int mode : {QRTViewMode::Shading | QRTViewMode::Edges, QRTViewMode::Shading | QRTViewMode::Outlines,
                           QRTViewMode::Wireframe | 0, QRTViewMode::WithoutHidden | 0}) {
        viewer->SetViewMode(QRTViewMode::AnyForm, 0);
        viewer->SetViewMode(mode, 1);
        auto* const part = static_cast<QRTVizVertexBufferRep*>(show(Boxes::MakePackedBox()));
        const auto atFirst = Draw();
        for (const float height : {1.5f, 2.f}) {
            // Overwrites the vertices in place. The box keeps their number and order, as just its
            // height changes, so its edges and faces go on fitting.
            std::ranges::copy(Boxes::GetVertices({1, 1, height}), part->GetVertexBuffer()->GetVertices());
            // Has to follow the writing, as the next picture takes up the new vertices through it.
            part->GetVertexBuffer()->ResetStorage();
            const auto moved = Draw();
            EXPECT_GT(CountDifferences(*moved, *atFirst), 100) << mode << ' ' << height;
            // The moved box makes room for the fresh one, since both would lie in the same place.
            // It comes back afterwards for the next height.
            scene->RemoveChild(*part);
            QRT3DRep* const fresh = show(Boxes::MakePackedBoxOf({1, 1, height}));
            EXPECT_EQ(CountDifferences(*moved, *Draw()), 0) << mode << ' ' << height;
            scene->RemoveChild(*fresh);
            fresh->Destroy();
            scene->AddChild(*part);
        }
        scene->RemoveChild(*part);
        part->Destroy();
    }
}

// Passes images of the caller in three formats, of which two get filled and the one with two
// levels is refused. It also checks that a missing image gives false and a page without width
// gives a null pointer.
TEST_F(PicturesOfAViewer, FillImagesOfTheCaller)
{
    QRTVisPrintSupport printer;
    const struct
    {
        QRTPixelImageFormat format;
        bool isFilled;
    } cases[] = {{QRTPixelsRGB, true}, {QRTPixelsRGBA, true}, {QRTPixelsBilevel, false}};
    for (const auto& c : cases) {
        const auto image = QRTMake<QRTPixelImage>(300, 200, c.format);
        // A copy of the image before it is filled, so that a call that returns true without
        // drawing is noticed.
        const auto before = QRTRef<QRTPixelImage>::Take(image->Duplicate());
        EXPECT_EQ(printer.GeneratePicture(GetSupport(), image.Get()), c.isFilled) << c.format;
        if (c.isFilled) {
            EXPECT_GT(CountDifferences(*image, *before), 1000) << c.format;
        }
    }
    printer.SetWhiteBackgroundMode(1);
    const auto paper = QRTMake<QRTPixelImage>(300, 200, QRTPixelsRGBA);
    unsigned alpha = 0;
    EXPECT_TRUE(printer.GeneratePicture(GetSupport(), paper.Get()));
    // The alpha of a pixel in the corner, where there is nothing but paper.
    paper->GetColorAtPixel(2, 2, nullptr, nullptr, nullptr, &alpha);
    EXPECT_EQ(alpha, 255u) << "paper is white, not clear";
    EXPECT_FALSE(printer.GeneratePicture(GetSupport(), nullptr));
    EXPECT_EQ(printer.GeneratePicture(GetSupport(), 0u, 100u), nullptr);
}

// Counts the different colours of a page with and without jittering. Smooth borders mix the
// colours on both sides, so there have to be more than twice as many.
TEST_F(PicturesOfAViewer, AreAsSmoothAsTheWindow)
{
    const auto countColours = [this] {
        const auto picture = QRTRef<QRTPixelImage>::Take(QRTVisPrintSupport().GeneratePicture(GetSupport(), 1.f));
        int width, height;
        picture->GetSize(width, height);
        // A set of triples, so a colour counts once however many pixels have it.
        std::set<std::array<unsigned char, 3>> colours;
        const unsigned char* const pixels = picture->GetPixelsToRead();
        for (int i = 0; i < 3 * width * height; i += 3)
            colours.insert({pixels[i], pixels[i + 1], pixels[i + 2]});
        return colours.size();
    };
    const std::size_t jagged = countColours();
    GetSupport().SetNbJitteringSamples(8);
    EXPECT_GT(countColours(), 2 * jagged);
}

/// The card's own samples and those of a moved picture fill the gaps of each other.
TEST_F(PicturesOfAViewer, ShowANarrowJointAsALine)
{
    const QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    const float pixel = GetPixel();
    // One unit of either vector is one pixel in the picture, and the joint rises by 0.03 pixels
    // per column. Over the 80 columns looked at that makes 2.4 rows, so it crosses the samples at
    // changing heights.
    const QRTMathVectorf up = QRTMathVectorf(camera.GetUpDirection()) * pixel,
                         aside = (QRTMathVectorf(camera.GetSightDirection()) ^ up) + up * 0.03f;
    std::vector<float> corners;
    // Two planks from -20 to -0.1 and from 0.1 to 20, so the joint between them is a fifth of a
    // pixel wide.
    for (const float y : {-20.f, -0.1f, 0.1f, 20.f})
        for (const float x : {-50.f, 50.f}) {
            const QRTMathPointf corner = camera.GetTarget() + aside * x + up * y;
            corners.insert(corners.end(), {corner.x, corner.y, corner.z});
        }
    const float normal[] = {-camera.GetSightDirection().x, -camera.GetSightDirection().y,
                            -camera.GetSightDirection().z};
    const int triangles[] = {0, 3, 9, 0, 9, 6, 12, 15, 21, 12, 21, 18};
    auto* const face = new QRT3DFaceGP(corners.data(), 24, normal, 3, triangles, 4, nullptr, 0, nullptr, nullptr, 0,
                                       nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
    QRTSurfacicRep* const planks = MakeSheet(face, 255, 255, 255);
    const OwnRep owned(planks);
    viewer->RemoveRep(scene);
    viewer->AddRep(planks);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    // The planks are white on black, so the joint shows as a darker pixel in a white column.
    viewer->SetBackgroundColor(0, 0, 0, 1);
    viewer->SetGraduatedBackground(0);
    viewer->SetAntiAliasingMode(1);
    // Both ways of smoothing work together here, with two and with four moved pictures.
    for (const int samples : {2, 4}) {
        GetSupport().SetNbJitteringSamples(samples);
        const QRTRef<QRTPixelImage> picture = Draw();
        int gaps = 0;
        for (int x = WindowWidth / 2 - 40; x < WindowWidth / 2 + 40; ++x) {
            unsigned darkest = 255;
            for (int y = WindowHeight / 2 - 10; y < WindowHeight / 2 + 10; ++y)
                darkest = std::min(darkest, GetGreen(*picture, x, y));
            // Compares the darkest pixel near the middle with one of the plank 12 rows away. A
            // column counts as a gap if the joint isn't at least 10 steps darker, for example 250
            // against 255.
            gaps += darkest + 10 > GetGreen(*picture, x, WindowHeight / 2 - 12);
        }
        EXPECT_EQ(gaps, 0) << samples;
    }
    viewer->RemoveRep(planks);
    viewer->AddRep(scene);
}

// Takes a picture with an alpha channel, lays it on white by hand and expects the same as from
// printing on white directly. One of the boxes is made half transparent for this.
TEST_F(PicturesOfAViewer, CanBeLaidOverAnotherBackground)
{
    QRTRep& glass = *(*scene->GetChildren())[0];
    glass.SetColorRGBA(0, 0, 0, 100);
    glass.SetTransparentMode(1);
    glass.SetInheritanceMode(QRTInheritance::Alpha);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
    const auto takePicture = [this](bool isWhite, bool isTransparent) {
        QRTVisPrintSupport printer;
        printer.SetWhiteBackgroundMode(isWhite);
        printer.SetTransparentMode(isTransparent);
        return QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 1.f));
    };
    // Mixes each pixel with white by its alpha: black with an alpha of 100 becomes 155 * 255 / 255
    // = 155. It steps by four bytes in the layer and by three in the result.
    const auto layOnWhite = [](const QRTPixelImage& layer, int& seeThrough) {
        int width, height;
        layer.GetSize(width, height);
        const auto laidOver = QRTMake<QRTPixelImage>(width, height, QRTPixelsRGB);
        const unsigned char* from = layer.GetPixelsToRead();
        unsigned char* to = laidOver->GetPixelsToModify();
        for (int i = 0; i < width * height; ++i, from += 4, to += 3) {
            const int opacity = from[3];
            // Counts the pixels that are neither clear nor solid. It adds to the number of the
            // caller, who has to set it to 0 first.
            seeThrough += opacity > 0 && opacity < 255;
            for (int k = 0; k < 3; ++k)
                to[k] = static_cast<unsigned char>((opacity * from[k] + (255 - opacity) * 255) / 255);
        }
        return laidOver;
    };
    const auto onWhite = takePicture(true, false);
    int seeThrough = 0;
    for (const bool isWhite : {false, true}) {
        seeThrough = 0;
        EXPECT_EQ(CountDifferences(*layOnWhite(*takePicture(isWhite, true), seeThrough), *onWhite), 0) << isWhite;
        // Shows that the glass has kept its transparency, as a layer that is solid throughout
        // could pass the comparison above.
        EXPECT_GT(seeThrough, 1000) << isWhite;
    }

    QRTRep* const line = QRT3DLineRep::CreateRep({-20, 0, 0}, {20, 0, 60});
    scene->AddChild(*line);
    const auto withLine = takePicture(true, false);
    EXPECT_GT(CountDifferences(*withLine, *onWhite), 20);
    EXPECT_EQ(CountDifferences(*layOnWhite(*takePicture(true, true), seeThrough), *withLine), 0)
        << "lines without a colour are black on paper";
}

// Prints a scene of many kinds of reps, writes it into memory, reads it back and prints that. The
// two pages have to be equal.
TEST_F(PicturesOfAViewer, LookAlikeOnceTheirSceneWasSaved)
{
    viewer->RemoveRep(scene);
    QRTVisPrintSupport printer;
    // Frames the view anew for each scene, so the picture depends on its bounds as well; these
    // have to survive the saving too.
    const auto takePicture = [&](QRTRep& rep) {
        viewer->AddRep(static_cast<QRT3DRep*>(&rep));
        viewer->Reframe();
        auto picture = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 900u, 700u));
        viewer->RemoveRep(static_cast<QRT3DRep*>(&rep));
        return picture;
    };
    const OwnRep everything(MakeEverything3D(1)), original(MakeBag({}));
    // Gives each child a place in a grid with four columns, 30 apart, so that they don't hide each
    // other. The number is read before the bag is added: the seventh gets i = 6 and stands at (60,
    // 30).
    for (QRTRep* const child : *everything->GetChildren()) {
        auto* const place = MakeBag({child});
        const int i = original->GetChildren()->Size();
        place->SetMatrix(QRT4x4Matrix(QRTMathVectorf{30.f * (i % 4), 30.f * (i / 4), 0}));
        original->AddChild(*place);
    }
    void* bytes = nullptr;
    int size = 0;
    ASSERT_EQ(QRTWriteVrx(original.get(), bytes, size, QRTVrxUsual), 0u);
    const OwnRep read(QRTReadVrx(bytes, size));
    // Freed before the check below, so that the memory is released even if nothing could be read.
    std::free(bytes);
    ASSERT_TRUE(read);
    const auto empty = takePicture(*OwnRep(MakeBag({}))), before = takePicture(*original), after = takePicture(*read);
    // The empty view is the measure for this: if the scene hardly showed, the comparison of the
    // two pages would say little.
    EXPECT_GT(CountDifferences(*before, *empty), 20'000);
    EXPECT_EQ(CountDifferences(*before, *after), 0);
}
