// What is picked is what the picture shows, however the scene is shown.
#include "Boxes.h"

#include "clipping/QRTVisCircularScissorFilter.h"
#include "clipping/QRTVisClippingFilter.h"
#include "clipping/QRTVisClippingProfile.h"
#include "clipping/QRTVisClippingSectionsFilter.h"
#include "clipping/QRTVisClippingTrihedron.h"
#include "clipping/QRTVisLayerFilter.h"
#include "clipping/QRTVisPolygonalScissorFilter.h"
#include "images/QRTPixelImage.h"
#include "looks/Inheritance.h"
#include "looks/ViewModes.h"
#include "picking/QRTPickPathList.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DImagePixelGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRT3DLineRep.h"
#include "support/QRTSupport.h"
#include "viewers/QRTViz3DWebViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <random>
#include <set>

namespace {

// Scenes of simple parts are drawn, the picture is grabbed, and picks at its pixels must return
// the part that the picture shows there. Several tests share a scene of boxes whose colors are
// numbers, so that a pixel can be read back as a part; the others build small scenes around one
// hard case, with cuts, thin parts, lines or textures. Colors or known positions give the expected
// part, and a pick path gives the found one. The order matters: view mode and viewpoint are set
// before drawing and picking, and a picture is grabbed after the draw. A scene is destroyed only
// after it left the viewer or the viewer was let go.
constexpr int PictureWidth = 640, PictureHeight = 480;

/// Boxes strewn over the view, each with a color of its own, which is its number.
class NumberedBoxes
{
public:
    // The layers are dealt out in turn, so 60 of the 300 boxes are in the hidden one: those with
    // the indices 2, 7, 12 and so on. The largest color is 300 * 47 = 14100, which fits into the
    // two bytes used for it.
    static constexpr int Count = 300, LayerCount = 5, HiddenLayer = 2;

    // One box rep is shared by 300 bags, and each bag adds a place, a color and a layer. The scene
    // is framed last, when the viewer already holds it.
    NumberedBoxes()
    {
        viewer->Create(nullptr);
        QRT3DRep* const box = Boxes::MakePackedBox();
        box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
        for (int i = 0; i < Count; ++i) {
            auto* const part = new QRT3DBagRep;
            // The order in which function arguments are evaluated isn't fixed in C++, and neither
            // are the exact results of the standard distributions. So the layout may differ
            // between compilers in spite of the fixed seed, and checks should rest on rough
            // counts, not on a certain box.
            part->SetMatrix(QRT4x4Matrix(QRTMathVectorf(Between(-3, 3), Between(-3, 3), Between(-3, 3)), {}) *
                            QRT4x4Matrix(QRTMathVectorf(Between(-50, 50), Between(-50, 50), Between(-50, 50))));
            part->AddChild(*box);
            // Steps of 47 leave gaps between the numbers, so that a mixed color seldom looks like
            // a box, and starting at 1 keeps 0 free for "nothing". Index 5 gives 282, which is red
            // 26 and green 1, as 26 + 256 = 282.
            const int color = (i + 1) * 47;
            part->SetColor(QRTGraphicAttributeSet::DirectColor);
            part->SetColorRGBA(color & 255, color >> 8, 0, 255);
            // The bag has the color but the shared box is what gets drawn, so the color must be
            // handed down. Without this the boxes would look alike and the picture couldn't be
            // read.
            part->SetInheritanceMode(QRTInheritance::Colors);
            part->SetLayerNumber(i % LayerCount);
            scene->AddChild(*part);
            // The key is the bag, since the box below it is the same rep in all the paths and
            // tells nothing.
            numbers[part] = color;
            if (i % LayerCount == HiddenLayer)
                inHiddenLayer.insert(color);
        }
        viewer->AddRep(scene);
        viewer->SetReferenceAxis(0);
        // White has a full blue channel, while the boxes have none. That is how GetPicture tells
        // the background from a number.
        viewer->SetBackgroundColor(1, 1, 1, 1);
        viewer->SetViewMode(QRTViewMode::AnyForm, 0);
        viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::FacesAlone | QRTViewMode::WithoutLines, 1);
        // Shading would darken the colors by the angle of a face, and then they would no longer be
        // the numbers that were set.
        viewer->GetSupport()->DisableLighting(1);
        viewer->Reframe();
    }
    // The viewer was given the scene, so it is let go first and never holds a destroyed one.
    ~NumberedBoxes()
    {
        viewer = {};
        scene->Destroy();
    }

    // Each call moves the shared generator on. One more call in the constructor or in a test
    // therefore shifts the boxes or rectangles that come after it.
    float Between(float low, float high) { return std::uniform_real_distribution<float>(low, high)(_random); }

    /// Where each box is seen.
    std::map<int, std::vector<QRTMathPoint2Df>> GetPicture() const
    {
        // The grab reads what was drawn last, so a changed filter or viewpoint shows up only after
        // this draw.
        viewer->GetSupport()->Draw();
        const auto image = QRTRef<QRTPixelImage>::Take(
            viewer->GetSupport()->GrabPixelImage(0, 0, PictureWidth, PictureHeight, nullptr, 0));
        // The image starts with its bottom row, while picks count rows from the top. The loop
        // therefore begins with row 479 for the first bytes and goes down to 0, with three bytes a
        // pixel.
        const unsigned char* pixel = image->GetPixelsToRead();
        // A pixel counts if its blue is 0 and red + 256 * green is a multiple of 47: red 26 and
        // green 1 make 282, which is the sixth box. The positions are pixel middles, hence the
        // halves, and have the same origin as those given to Pick.
        std::map<int, std::vector<QRTMathPoint2Df>> seen;
        for (int row = PictureHeight; row-- > 0;)
            for (int x = 0; x < PictureWidth; ++x, pixel += 3)
                if (const int color = pixel[0] | pixel[1] << 8; !pixel[2] && color % 47 == 0)
                    seen[color].push_back({static_cast<float>(x) + 0.5f, static_cast<float>(row) + 0.5f});
        return seen;
    }

    // The result has the numbers of the boxes on any of the paths found. A box that was hit more
    // than once appears once, and the order of the hits is lost; Click is for tests that need the
    // first one.
    std::set<int> Pick(QRTPickingStyle style, const QRTMathPoint2Df& middle, float halfWidth, float halfHeight) const
    {
        QRTPickPathList hits;
        viewer->Pick(style, middle.x, middle.y, halfWidth, halfHeight, hits);
        std::set<int> found;
        // The whole path is searched, as the scene stands before the bag on it and the shared box
        // behind it. Reps that aren't in the map are passed over.
        for (QRTPickPath* const hit : *hits.GetPickPathList())
            for (int i = 0; i < hit->Size(); ++i)
                if (const auto part = numbers.find((*hit)[i]); part != numbers.end())
                    found.insert(part->second);
        return found;
    }

    int Click(int x, int y) const ///< in the middle of a pixel. 0: nothing is there
    {
        QRTPickPathList hits;
        // From the middle of the pixel the pick reaches 0.1 to either side, so it stays between
        // 0.4 and 0.6 of that pixel and touches no neighbour.
        viewer->Pick(QRTPickSimple, static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f, 0.1f, 0.1f, hits);
        if (hits.GetPathCount() == 0)
            return 0;
        // The first path is taken as the answer of a click, here and in the tests below.
        const QRTPickPath& best = *(*hits.GetPickPathList())[0];
        // A path ends with the shared box, so the bag that has the number is the last but one. A
        // path that is too short for this counts as no box, like one whose bag is unknown.
        const auto part = best.Size() >= 2 ? numbers.find(best[best.Size() - 2]) : numbers.end();
        return part != numbers.end() ? part->second : 0;
    }

    QRTRef<QRTViz3DWebViewer> viewer = QRTMake<QRTViz3DWebViewer>("Numbers", PictureWidth, PictureHeight);
    QRT3DFilterBagRep* const scene = new QRT3DFilterBagRep;
    std::map<const QRTRep*, int> numbers;
    // These are colors as in the map, not indices, so that they can be compared with what Pick
    // returns.
    std::set<int> inHiddenLayer;

private:
    // Members with an initializer are ready before the body of the constructor runs, so that
    // Between can be used there although this one is declared last.
    std::mt19937 _random{5};
};

// Selections by rectangle are held against the boxes' visible pixels. Only what the pixels prove
// is checked: hidden pixels of a box may stick out of the rectangle, so a box that seems to be
// inside need not be reported as such.
void CompareSelections(NumberedBoxes& boxes, const char* view)
{
    const auto seen = boxes.GetPicture();
    // With too few boxes in view the rounds below would prove little. A failed assertion leaves
    // this function only; the test that called it goes on with its next view.
    ASSERT_GT(seen.size(), 50u) << view;
    for (int round = 0; round < 20; ++round) {
        const QRTMathPoint2Df middle{boxes.Between(0, PictureWidth), boxes.Between(0, PictureHeight)};
        // The rectangles are 20 to 600 pixels wide and 20 to 400 high, and may reach beyond the
        // window. Pixels within 1.5 of a border decide nothing, since drawing and picking may
        // round differently there.
        const float halfWidth = boxes.Between(10, 300), halfHeight = boxes.Between(10, 200), rounding = 1.5f;
        const std::set<int> inside = boxes.Pick(QRTPickInside, middle, halfWidth, halfHeight),
                            touched = boxes.Pick(QRTPickNotOutside, middle, halfWidth, halfHeight);
        for (const auto& [box, pixels] : seen) {
            int within = 0;
            bool isBeside = false;
            for (const QRTMathPoint2Df& pixel : pixels) {
                // These say how far a pixel lies beyond the sides, and are negative inside. With
                // the middle at 300 and a half width of 100, x = 250.5 gives -50.5 and x = 402.5
                // gives 2.5. The larger of both directions decides: inside needs both, outside
                // needs one.
                const float x = std::abs(pixel.x - middle.x) - halfWidth, y = std::abs(pixel.y - middle.y) - halfHeight;
                within += std::max(x, y) < -rounding;
                isBeside |= std::max(x, y) > rounding;
            }
            // What covers the rectangle without an edge in it isn't touched.
            const bool isCovering = static_cast<float>(within) > 2 * halfWidth * halfHeight;
            // The rectangle has 4 * halfWidth * halfHeight pixels, so a box is taken to cover it
            // from half of that on. At 100 by 50 these are 10000 of 20000 pixels. Other boxes with
            // even one pixel well inside must be touched.
            EXPECT_TRUE(within == 0 || isCovering || touched.contains(box)) << view << ", box " << box / 47;
            // One visible pixel clearly outside is enough to show that the box isn't wholly
            // inside.
            EXPECT_FALSE(isBeside && inside.contains(box)) << view << ", box " << box / 47;
        }
        // Picking what isn't outside is the wider of the two styles, so it must contain what the
        // narrower one finds, also boxes that the picture doesn't show.
        for (const int box : inside)
            EXPECT_TRUE(touched.contains(box)) << view;
    }
}

} // namespace

TEST(PicksAndPictures, TellTheSame)
{
    // The views follow each other on one scene. The layer filter is taken off before the cut goes
    // on, and the cut before the ambiance, so that each view differs from the first in one thing.
    NumberedBoxes boxes;
    CompareSelections(boxes, "whole");

    unsigned char shown[1024];
    // There is a flag for each layer number, and only the hidden layer's is cleared.
    std::ranges::fill(shown, 1);
    shown[NumberedBoxes::HiddenLayer] = 0;
    QRTVisLayerFilter* const layers = QRTVisLayerFilter::Create(shown, QRTLayersReplace);
    boxes.scene->AddFilter(layers);
    CompareSelections(boxes, "without a layer");
    // Half sizes of 320 and 240 around the middle make the rectangle the whole window. The
    // comparison looks at visible boxes only, so this is what shows that hidden ones aren't picked
    // either.
    for (const int box : boxes.Pick(QRTPickNotOutside, {320, 240}, 320, 240))
        EXPECT_FALSE(boxes.inHiddenLayer.contains(box));
    boxes.scene->RemoveFilter(layers);
    // Create returned a reference that belongs to the caller. It is given back once the scene no
    // longer has the filter.
    layers->Release();

    // The plane goes through the origin, and what remains is the side that its normal points to.
    // The normal is slanted against all three axes and isn't of unit length.
    const float place[] = {0, 0, 0}, kept[] = {0.3f, 1, 0.2f};
    const int unused = 0;
    QRTVisClippingFilter* const cut = QRTVisClippingFilter::Create(1, place, kept, &unused);
    boxes.scene->AddFilter(cut);
    CompareSelections(boxes, "cut");
    boxes.scene->RemoveFilter(cut);
    cut->Release();

    // This view comes last, as the environment isn't taken back. It changes what lies behind the
    // boxes, while their numbers must stay readable.
    boxes.viewer->SetInfiniteEnvironment("DarkGrey");
    CompareSelections(boxes, "with an ambiance");
}

TEST(PicksAndPictures, ClicksFindWhatCutsLeave)
{
    NumberedBoxes boxes;
    // Clicks on a grid are compared with the picture, and the number of places that show a box is
    // returned. The callers compare this count before and after a cut to see that the cut did
    // something.
    const auto compare = [&](const char* cut) {
        std::vector<int> shown(PictureWidth * PictureHeight);
        // The list of pixels for each box is turned into a box for each pixel, with 0 where there
        // is none. The cast drops the half that GetPicture added.
        for (const auto& [box, pixels] : boxes.GetPicture())
            for (const QRTMathPoint2Df& pixel : pixels)
                shown[static_cast<int>(pixel.y) * PictureWidth + static_cast<int>(pixel.x)] = box;
        int seenCount = 0, wrongCount = 0;
        // The grid has 24 rows and 32 columns, at most 768 clicks. Its margin of 4 keeps the
        // neighbours, which are up to two pixels away, within the array.
        for (int y = 4; y < PictureHeight - 4; y += 20)
            for (int x = 4; x < PictureWidth - 4; x += 20) {
                // Indexing by place lets one number stand for a step in either direction: 1 is the
                // next column and PictureWidth the next row.
                const int place = y * PictureWidth + x, box = shown[place];
                bool isWithin = true; // else the click may meet a neighbour's edge
                for (const int beside : {-1, 1, -PictureWidth, PictureWidth})
                    isWithin &= shown[place + beside] == box && shown[place + 2 * beside] == box;
                if (!isWithin)
                    continue;
                // Places without a box are clicked too and must give 0, but they aren't counted as
                // seen. So a click that finds something cut away is a mistake as well.
                seenCount += box != 0;
                wrongCount += boxes.Click(x, y) != box;
            }
        EXPECT_EQ(wrongCount, 0) << cut;
        return seenCount;
    };
    const int all = compare("nothing");
    // The circle is about (5, 5) with radius 35. The six corners, given as pairs, form an L: a
    // foot 80 wide below -5, and a column 40 wide to the left of 0. The line has five points of
    // three coordinates and runs in a zigzag at height 0.
    const QRTMathPointf origin(0, 0, 0);
    const QRTMathDirectionf x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
    const float middle[] = {5, 5}, corners[] = {-40, -40, 40, -40, 40, -5, 0, -5, 0, 40, -40, 40};
    const float line[] = {-30, -10, 0, -10, -10, 0, 0, 10, 0, 20, 10, 0, 30, -20, 0};
    const auto corner = QRTRef<QRTVisClippingTrihedron>::Take(QRTVisClippingTrihedron::Create(origin, x, y, z, 1));
    const auto profile = QRTRef<QRTVisClippingProfile>::Take(QRTVisClippingProfile::Create(origin, z, 1));
    profile->SetPolygon(5, line);
    // A corner and a profile aren't filters themselves. Each goes into a sections filter of its
    // own, so that they can be tried one at a time.
    const auto byCorner = QRTRef<QRTVisClippingSectionsFilter>::Take(QRTVisClippingSectionsFilter::Create()),
               byProfile = QRTRef<QRTVisClippingSectionsFilter>::Take(QRTVisClippingSectionsFilter::Create());
    byCorner->AddClippingGeom(corner.Get());
    byProfile->AddClippingGeom(profile.Get());
    // Take adopts the reference that Create returned. The last two are wrapped without it, because
    // byCorner and byProfile keep their own references and the loop still needs byCorner for
    // comparison.
    const struct
    {
        const char* what;
        QRTRef<QRTVisFilter> filter;
    } cases[] = {
        {"a circle",
         QRTRef<QRTVisFilter>::Take(QRTVisCircularScissorFilter::Create(middle, 35, origin, x, {0, 1, 0.3f}, {}))},
        {"an L", QRTRef<QRTVisFilter>::Take(QRTVisPolygonalScissorFilter::Create(6, corners, origin, x, z, {}))},
        {"a corner", QRTRef<QRTVisFilter>(byCorner.Get())},
        {"a profile", QRTRef<QRTVisFilter>(byProfile.Get())},
    };
    for (const auto& [what, filter] : cases) {
        boxes.scene->AddFilter(filter.Get());
        // The cut must take something but leave more than 20 places, or the clicks would have been
        // tried on one kind of place only.
        const int left = compare(what);
        EXPECT_GT(left, 20) << what;
        EXPECT_LT(left, all) << what;
        if (filter.Get() == byCorner.Get()) {
            // The axes aren't at right angles: the first two have a product of 0.29. The product
            // of all three is about -1.07, and its minus sign is what makes them left-handed. The
            // corner is changed while its filter is in use, so the next draw and the next picks
            // must both notice.
            corner->SetAxis({1, 0.3f, 0}, {0.2f, 0.3f, 1}, {-0.4f, 1, 0.2f}); // left-handed, and not upright
            corner->SetOrigin({-10, 10, 5});
            compare("a skew corner");
            // Turned round, the corner takes what it left and leaves what it took, and at 0 it
            // cuts nothing, so that the count is back at that of the uncut scene.
            corner->SetClippingOrientation(-1);
            EXPECT_LT(compare("all but a skew corner"), left);
            corner->SetClippingOrientation(0);
            EXPECT_EQ(compare("nothing any more"), all);
        }
        // Otherwise the next shape would cut what this one has left, and its count would be too
        // small.
        boxes.scene->RemoveFilter(filter.Get());
    }
}

/// Seen from the side, what it took lies right beside what it left.
TEST(PicksAndPictures, ClicksBesideACutFindNoLineBehindIt)
{
    auto viewer = QRTMake<QRTViz3DWebViewer>("Cut", PictureWidth, PictureHeight);
    auto* const scene = new QRT3DFilterBagRep;
    QRT3DRep* const box = Boxes::MakePackedBox();
    box->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 6.2f, 0));
    scene->AddChild(*box);
    viewer->AddRep(scene);
    QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
    // Without perspective a step in height is the same number of pixels at any depth, so one scale
    // holds for the line and the cut.
    view.SetProjectionType(QRTParallelProjection);
    view.Set({0, 0, 0}, {0, 1, 0}, {0, 0, 1});
    viewer->ReframeOn(QRT3DBoundingSphere({0, 0, 0}, 7, 0));
    // Only the row is of interest: the view is along y with z upwards, so the height z alone
    // decides it.
    const auto getRow = [&](float z) {
        QRTMathPoint2Df pixel;
        view.ComputePixelFromModel({1, 0, z}, pixel, PictureWidth, PictureHeight,
                                   viewer->GetSupport()->GetMMInSupportUnit(), 1);
        return pixel;
    };
    const QRTMathPoint2Df onCut = getRow(0);
    // Rows count downwards, so height 1 has a smaller y than height 0. The difference is the
    // number of pixels in one unit, and its inverse is the size of a pixel in the model.
    const float pixel = 1 / (onCut.y - getRow(1).y);

    // The line lies two pixels above the later cut, and at y = -4 it runs before the box. The
    // click is one pixel below the cut, which is three from the line and within its reach of four.
    auto* const line = new QRT3DLineRep({-5, -4, 2 * pixel}, {5, -4, 2 * pixel});
    line->SetGraphicAttributeSet(Boxes::edgeLook);
    scene->AddChild(*line);
    const auto click = [&] {
        QRTPickPathList hits;
        viewer->Pick(QRTPickWithoutBackground, onCut.x, onCut.y + 1, 4, 4, hits);
        const QRTPickPath* const best = hits.GetPathCount() ? (*hits.GetPickPathList())[0] : nullptr;
        return best ? (*best)[best->Size() - 1] : nullptr;
    };
    // Before the cut the line wins although the cursor is on the box. This shows that the click
    // does reach it, so that the second result is due to the cut.
    EXPECT_EQ(click(), line);
    // The half below height 0 is kept. The line at height 2 * pixel goes with the upper half, and
    // the click must no longer find it.
    const float place[] = {0, 0, 0}, kept[] = {0, 0, -1};
    const int unused = 0;
    const auto cut = QRTRef<QRTVisClippingFilter>::Take(QRTVisClippingFilter::Create(1, place, kept, &unused));
    scene->AddFilter(cut.Get());
    EXPECT_EQ(click(), box);
    viewer = {};
    scene->Destroy();
}

/// Also a drawing's lines belong to parts that hide each other.
TEST(PicksAndPictures, ClicksFindTheSameInEveryViewMode)
{
    using namespace QRTViewMode;
    NumberedBoxes boxes;
    // No picture is needed here: picks in one mode are compared with picks in another, at 20 by 15
    // places. Each place gives a set, so the order of hits within it doesn't count.
    const auto click = [&](int mode) {
        // Modes are bits that add up. Those for the form are cleared first, or the mode before
        // would still be in force.
        boxes.viewer->SetViewMode(AnyForm, 0);
        boxes.viewer->SetViewMode(mode, 1);
        std::vector<std::set<int>> found;
        for (int x = 8; x < PictureWidth; x += 32)
            for (int y = 8; y < PictureHeight; y += 32)
                found.push_back(boxes.Pick(QRTPickSimple, {static_cast<float>(x), static_cast<float>(y)}, 4, 4));
        return found;
    };
    // Shading is the measure for the others. The half size of 4 lets lines near the cursor take
    // part, which a narrower click would miss.
    const auto usual = click(Shading);
    EXPECT_EQ(click(WithoutHidden), usual);
    EXPECT_EQ(click(HidingFaces), usual);
    EXPECT_EQ(click(Wireframe), usual);
}

/// Where faces only hide others, the sides of a round part are lines that no edge makes.
TEST(PicksAndPictures, ClicksOnAnOutlineFindItsPart)
{
    using namespace QRTViewMode;
    // A pixel counts as drawn from a red value of 60 on, so that the faint rims of smoothed lines
    // are left out.
    constexpr int Size = 150, Ink = 60;
    const auto viewer = QRTMake<QRTViz3DWebViewer>("Shaft", Size, Size);
    viewer->Create(nullptr);
    viewer->SetReferenceAxis(0);
    // With a plain black background whatever is bright enough belongs to the part. A graduated one
    // or the axis would count as ink.
    viewer->SetGraduatedBackground(0);
    viewer->SetBackgroundColor(0, 0, 0, 0);
    auto* const shaft = new QRT3DCylinderRep(QRTMathPointf(0, 0, -9), QRTMathPointf(0, 0, 9), 5);
    shaft->SetGraphicAttributeSet(Boxes::faceLook);
    viewer->AddRep(shaft);
    viewer->Reframe();
    for (const int mode : {HidingFaces, WithoutHidden, Wireframe}) {
        viewer->SetViewMode(AnyForm, 0);
        viewer->SetViewMode(mode, 1);
        viewer->GetSupport()->Draw();
        const auto image =
            QRTRef<QRTPixelImage>::Take(viewer->GetSupport()->GrabPixelImage(0, 0, Size, Size, nullptr, 0));
        int inked = 0, missed = 0;
        // The index runs through the image from its bottom row. Index 0 is the pixel at (0.5,
        // 149.5) for a pick, and the last one is at (149.5, 0.5).
        for (int i = 0; i < Size * Size; ++i) {
            if (image->GetPixelsToRead()[3 * i] < Ink)
                continue;
            QRTPickPathList hits;
            viewer->Pick(QRTPickSimple, i % Size + 0.5f, Size - i / Size - 0.5f, 4, 4, hits);
            ++inked;
            // A path without reps is the background, so here a click beside a drawn line was lost.
            missed += (*hits.GetPickPathList())[0]->Size() == 0;
        }
        // This makes sure that the mode has drawn an outline at all; with no ink nothing could be
        // missed.
        EXPECT_GT(inked, 200) << mode;
        EXPECT_EQ(missed, 0) << mode;
    }
    viewer->RemoveRep(shaft);
    shaft->Destroy();
}

/// Its boxes are seen and clicked, and between them those of the main one.
TEST(PicksAndPictures, AViewOfAPartOfTheWindowLiesOverTheMainOne)
{
    // The view is placed from the bottom of the window, while picks count from the top. Its rows
    // are therefore 480 - 90 - 240 = 150 up to 390.
    constexpr int Left = 150, Bottom = 90, Width = 300, Height = 240, Step = 6;
    NumberedBoxes boxes;
    const auto above = QRTMake<QRT3DViewpoint>();
    // Both viewpoints show the same scene, the second one from the side. A box number alone
    // doesn't say through which of them it was found, so the path is asked for its viewpoint
    // below.
    above->AddRep(boxes.scene);
    above->Set({-400, 60, 30}, {1, 0, 0}, {0, 0, 1});
    boxes.viewer->AddViewpoint(above.Get(), QRTPlacedInFront);
    above->SetGLViewport(Left, Bottom, Width, Height);

    // Being the main viewpoint must make no difference to what lies in front, in the picture or
    // for a click.
    for (const bool isMain : {false, true}) {
        above->SetMain3DViewpoint(isMain);
        // Looking up a pixel that isn't in the map adds it with 0, which is also the answer for
        // "no box".
        std::map<std::pair<int, int>, int> shown; // which box each pixel shows
        for (const auto& [box, pixels] : boxes.GetPicture())
            for (const QRTMathPoint2Df& pixel : pixels)
                shown[{static_cast<int>(pixel.x), static_cast<int>(pixel.y)}] = box;
        int ofAbove = 0, ofMain = 0;
        // The grid starts one step within the border of the upper view and has 39 rows and 49
        // columns, so that the frame itself isn't clicked.
        for (int y = PictureHeight - Bottom - Height + Step; y < PictureHeight - Bottom; y += Step)
            for (int x = Left + Step; x < Left + Width; x += Step) {
                const int box = shown[{x, y}];
                // The four diagonal neighbours must show the same box, which keeps the click off
                // borders. Places without a box are skipped, as the counts below are about boxes
                // only.
                const auto isOfBox = [&](int side, int below) { return shown[{x + side, y + below}] == box; };
                if (!box || !isOfBox(-1, -1) || !isOfBox(1, -1) || !isOfBox(-1, 1) || !isOfBox(1, 1))
                    continue;
                QRTPickPathList hits;
                boxes.viewer->Pick(QRTPickSimple, static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f, 0.1f,
                                   0.1f, hits);
                ASSERT_GT(hits.GetPathCount(), 0) << x << ", " << y;
                const QRTPickPath& best = *(*hits.GetPickPathList())[0];
                ++(best.GetViewpoint() == above.Get() ? ofAbove : ofMain);
                // The number must match whichever view the box belongs to. The last rep is the
                // shared box again, so the bag before it is looked up.
                EXPECT_EQ(boxes.numbers[best[best.Size() - 2]], box) << x << ", " << y;
            }
        // Both counts are needed: the upper view has to win where it shows a box, and the main one
        // has to be found in its gaps.
        EXPECT_GT(ofAbove, 100) << isMain;
        EXPECT_GT(ofMain, 100) << isMain;
    }
}

/// Where lines and thin parts lie close to each other a click finds more than one of them.
TEST(PicksAndPictures, ClicksTakeWhatIsSeenNearestToTheCursor)
{
    auto viewer = QRTMake<QRTViz3DWebViewer>("Wires", PictureWidth, PictureHeight);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
    QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
    view.SetProjectionType(QRTParallelProjection);
    // The whole scene of a case is framed by a given radius, which sets the scale: the window is
    // 480 high, so a radius of 200 gives 480 / 400 = 1.2 pixels a unit.
    const auto look = [&](const QRTMathDirectionf& sight, float radius) {
        view.Set({0, 0, 0}, sight, {0, 0, 1});
        viewer->ReframeOn(QRT3DBoundingSphere({0, 0, 0}, radius, 0));
    };
    const auto getPixel = [&](const QRTMathPointf& point) {
        QRTMathPoint2Df pixel;
        view.ComputePixelFromModel(point, pixel, PictureWidth, PictureHeight,
                                   viewer->GetSupport()->GetMMInSupportUnit(), 1);
        return pixel;
    };
    // The click reaches four pixels to either side and returns the last rep of the first path, or
    // null if it met nothing. The return type is written out because one branch yields a null
    // pointer.
    const auto click = [&](float x, float y) -> const QRTRep* {
        QRTPickPathList hits;
        viewer->Pick(QRTPickWithoutBackground, x, y, 4, 4, hits);
        const QRTPickPath* const best = hits.GetPathCount() ? (*hits.GetPickPathList())[0] : nullptr;
        return best ? (*best)[best->Size() - 1] : nullptr;
    };
    const auto makeLine = [](const QRTMathPointf& from, const QRTMathPointf& to) {
        auto* const line = new QRT3DLineRep(from, to);
        line->SetGraphicAttributeSet(Boxes::GetLook(QRTGraphicAttributeSet::LineType, 200, 20, 20));
        return line;
    };
    // The parts are in the viewer only while `use` runs and are destroyed after it, so their
    // pointers must not be used later.
    const auto show = [&](std::initializer_list<QRT3DRep*> parts, const auto& use) {
        for (QRT3DRep* const part : parts)
            viewer->AddRep(part);
        use();
        for (QRT3DRep* const part : parts) {
            viewer->RemoveRep(part);
            part->Destroy();
        }
    };

    // The factors are for a box that reaches 5, 3 and 2 from its middle, so this one reaches 300,
    // 1 and 200. Its half diagonal is 360.6, just within the sphere of 361.
    QRT3DRep* const sheet = Boxes::MakePackedBoxOf({60, 1.f / 3, 100}); // two millimetres thick
    sheet->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 361, 0));
    show({sheet, makeLine({0, 2, -150}, {0, 2, 150})}, [&] {
        look({1, 1, 0}, 480);
        // The line is at y = 2, one behind the back of the sheet, and is hidden although very
        // near. Of the 11 clicks the middle one is right on it, and even there the sheet must be
        // found.
        const QRTMathPoint2Df line = getPixel({0, 2, 7});
        for (float beside = -5; beside < 6; ++beside)
            EXPECT_EQ(click(line.x + beside, line.y), sheet) << beside << " pixels beside a line behind it";
    });

    // The line at height -8 is behind the shaft, which reaches down to -10. It is hidden, but near
    // enough to the rim for a click below the rim to reach it.
    auto* const shaft = new QRT3DCylinderRep(QRTMathPointf(-150, 0, 0), QRTMathPointf(150, 0, 0), 10);
    shaft->SetGraphicAttributeSet(Boxes::faceLook);
    show({shaft, makeLine({-150, 30, -8}, {150, 30, -8})}, [&] {
        look({0, 1, 0}, 200);
        // Two pixels below the rim are within the reach of four and six are not, so the first
        // click finds the shaft and the second nothing.
        const QRTMathPoint2Df rim = getPixel({13, 0, -10});
        EXPECT_EQ(click(rim.x, rim.y + 2), shaft) << "beside it, and a line behind it";
        EXPECT_EQ(click(rim.x, rim.y + 6), nullptr);
        // At this radius a unit is 0.04 pixels, so that the shaft with its 20 units is 0.8 pixels
        // wide. It must still be met from three pixels away.
        look({0, 1, 0}, 6000);
        const QRTMathPoint2Df middle = getPixel({13, 0, 0});
        EXPECT_EQ(click(middle.x, middle.y + 3), shaft) << "thinner than a pixel";
        EXPECT_EQ(click(middle.x, middle.y + 6), nullptr);
    });

    std::vector<QRT3DRep*> terminals;
    // Each reaches 2.5 to the side, 15 in depth and 40 in height. They are 5 wide at a distance of
    // 5.2, which leaves a gap of a quarter of a pixel, and the nine are centred on 0.
    for (int i = 0; i < 9; ++i) {
        QRT3DRep* const box = Boxes::MakePackedBoxOf({0.5f, 5, 20});
        box->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 43, 0));
        auto* const terminal = new QRT3DBagRep;
        terminal->SetMatrix(QRT4x4Matrix(QRTMathVectorf(5.2f * static_cast<float>(i - 4), 0, 0)));
        terminal->AddChild(*box);
        viewer->AddRep(terminal);
        terminals.push_back(terminal);
    }
    look({0, 1, 0}, 200); // each is six pixels wide
    for (std::size_t i = 0; i < terminals.size(); ++i) {
        // The point is on the front face. Its half width is three pixels, so a click two pixels
        // aside is still on the terminal but has the edges of the neighbour within its reach.
        const QRTMathPoint2Df middle = getPixel({5.2f * (static_cast<float>(i) - 4), -15, 7});
        for (const float beside : {-2.f, 0.f, 2.f}) {
            QRTPickPathList hits;
            viewer->Pick(QRTPickWithoutBackground, middle.x + beside, middle.y, 4, 4, hits);
            ASSERT_GT(hits.GetPathCount(), 0);
            const QRTPickPath& best = *(*hits.GetPickPathList())[0];
            EXPECT_EQ(best[best.Size() - 2], terminals[i]) << "in a row, " << beside << " pixels from its middle";
        }
    }
    for (QRT3DRep* const terminal : terminals) {
        viewer->RemoveRep(terminal);
        terminal->Destroy();
    }

    // Two lines a little apart in the picture, the nearer one 20 in front. At 1.2 pixels a unit
    // they are 1.2 and then 2.4 pixels apart, so a click on either has the other within reach.
    // Depth must not decide then.
    for (const float above : {1.f, 2.f}) {
        QRT3DRep* const far = makeLine({-150, 0, 0}, {150, 0, 0});
        QRT3DRep* const near = makeLine({-150, -20, above}, {150, -20, above});
        show({far, near}, [&] {
            look({0, 1, 0}, 200);
            const QRTMathPoint2Df onFar = getPixel({13, 0, 0}), onNear = getPixel({13, -20, above});
            // This checks the scale that the case is built on; if the framing changed, the next
            // two lines could pass without testing closeness.
            EXPECT_NEAR(onFar.y - onNear.y, 1.2f * above, 0.2f);
            EXPECT_EQ(click(onFar.x, onFar.y), far) << above;
            EXPECT_EQ(click(onNear.x, onNear.y), near) << above;
        });
    }

    // The block reaches 50, 30 and 20. The line starts on its front face, at y = -30, and runs on
    // inside it, so only its end can be seen.
    QRT3DRep* const block = Boxes::MakePackedBoxOf({10, 10, 10});
    block->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 62, 0));
    QRT3DRep* const within = makeLine({0, -30, 0}, {20, 20, 0});
    show({block, within}, [&] {
        look({0, 1, 0}, 200);
        const QRTMathPoint2Df end = getPixel({0, -30, 0});
        EXPECT_EQ(click(end.x, end.y), within) << "there it comes out";
        // Three pixels are 2.5 units, where the line is already behind the face. It is within
        // reach but hidden.
        EXPECT_EQ(click(end.x + 3, end.y), block) << "which hides it there";
    });
}

/// Texts and images face the eye, while the faces that bear or cover them are seen slantwise.
TEST(PicksAndPictures, ClicksFindTextsAndImagesWhereTheyAreSeen)
{
    constexpr int Width = 90, Height = 60, Beside = 10;
    // Pure red tells the image from whatever else is drawn, and its size in pixels is the same at
    // any distance, so its rectangle can be worked out from its middle.
    const auto red = QRTMake<QRTPixelImage>(Width, Height, QRTPixelsRGB);
    for (int i = 0; i < Width * Height; ++i)
        red->GetPixelsToModify()[3 * i] = 255;
    const auto viewer = QRTMake<QRTViz3DWebViewer>("Standing", PictureWidth, PictureHeight);
    viewer->Create(nullptr);
    viewer->SetReferenceAxis(0);
    viewer->SetViewMode(QRTViewMode::Shading, 1);
    QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
    // The eye looks down slantwise, so an upright image and the top of the plate are at an angle.
    // Comparing one depth for the whole image would fail against such a face.
    view.Set({0, 0, 0}, {0.2f, 1, -0.8f}, {0, 0, 1});
    // The returned bag is what is moved, added to the viewer and later destroyed. It also is the
    // first rep of a path, by which a click is recognised.
    const auto add = [&](QRT3DRep* part, const QRTMathVectorf& place) {
        part->SetBoundingElement(QRT3DBoundingSphere({}, 79, 50));
        auto* const placed = new QRT3DBagRep;
        placed->SetMatrix(QRT4x4Matrix(place));
        placed->AddChild(*part);
        viewer->AddRep(placed);
        return placed;
    };
    // The plate reaches 50, 60 and 2 and is lowered by 2, so that its top is at height 0. The post
    // stands on it from x = 15 to 25, y = -16 to -4 and up to height 40.
    QRT3DRep* const plate = add(Boxes::MakePackedBoxOf({10, 20, 1}), {0, 0, -2});
    QRT3DRep* const post = add(Boxes::MakePackedBoxOf({1, 2, 10}), {20, -10, 20});
    QRT3DBagRep* const image =
        add(new QRT3DCustomRep(new QRT3DImagePixelGP({0, 0, 0}, red.Get(), 0, 0), Boxes::edgeLook), {});

    // The places follow from these sizes: y = -60 is the front edge of the plate, y = -16 the
    // front of the post and height 40 its top. isSeen tells whether any part of the image shows,
    // not whether all of it does.
    const struct
    {
        const char* what;
        QRTMathVectorf place;
        bool isSeen;
    } cases[] = {
        {"on the plate", {0, 0, 0}, true},          {"above it", {0, 0, 2}, true},
        {"high above it", {0, 0, 28}, true},        {"under it", {0, 0, -2}, false},
        {"far under it", {0, 0, -22}, false},       {"under its end", {0, 58, -2}, true},
        {"on its front edge", {-30, -60, 0}, true}, {"behind its front edge", {-30, -56, 0}, true},
        {"on the post", {16, -16, 13}, true},       {"on top of the post", {20, -16, 40}, true},
        {"behind the post", {30, 5, 0}, true},
    };
    // The scene is framed again after each change of projection, so that both show it in a similar
    // size.
    for (const auto projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        view.SetProjectionType(projection);
        viewer->ReframeOn(QRT3DBoundingSphere({}, 90, 0));
        for (const auto& [what, place, isSeen] : cases) {
            image->SetMatrix(QRT4x4Matrix(place));
            viewer->GetSupport()->Draw();
            const auto picture = QRTRef<QRTPixelImage>::Take(
                viewer->GetSupport()->GrabPixelImage(0, 0, PictureWidth, PictureHeight, nullptr, 0));
            // The caller gives rows from the top as for a pick, and they are turned round here:
            // row 0 is the last of the 480 in the image.
            const auto isRed = [&](int x, int y) { // rows begin at the bottom
                const unsigned char* const pixel =
                    picture->GetPixelsToRead() + std::ptrdiff_t{3} * ((PictureHeight - 1 - y) * PictureWidth + x);
                return pixel[0] == 255 && pixel[1] == 0;
            };
            QRTMathPoint2Df middle;
            view.ComputePixelFromModel(QRTMathPointf() + place, middle, PictureWidth, PictureHeight,
                                       viewer->GetSupport()->GetMMInSupportUnit(), 1);
            // The image is centred on the projected point, so it begins 45 pixels to the left and
            // 30 above.
            const int left = static_cast<int>(middle.x) - Width / 2, low = static_cast<int>(middle.y) - Height / 2;
            int seenCount = 0, wrongCount = 0;
            // The grid goes 10 pixels beyond the image to each side. With steps of 7 these are 16
            // by 12 places, so clicks beside the image are tried too.
            for (int y = low - Beside; y < low + Height + Beside; y += 7)
                for (int x = left - Beside; x < left + Width + Beside; x += 7) {
                    const bool isHere = isRed(x, y);
                    // Where a pixel two steps away differs, a border is near and rounding may
                    // decide either way, so the place is left out.
                    if (isHere != isRed(x - 2, y) || isHere != isRed(x + 2, y) || isHere != isRed(x, y - 2) ||
                        isHere != isRed(x, y + 2))
                        continue;
                    QRTPickPathList hits;
                    viewer->Pick(QRTPickWithoutBackground, static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f,
                                 0.1f, 0.1f, hits);
                    const QRTPickPath* const best = hits.GetPathCount() ? (*hits.GetPickPathList())[0] : nullptr;
                    seenCount += isHere;
                    // It is a mistake to miss the image where it is red, and also to find it where
                    // something covers it or where it isn't.
                    wrongCount += isHere != (best && (*best)[0] == image);
                }
            // This holds the picture itself against the table, so that the clicks aren't compared
            // with a picture that is wrong.
            EXPECT_EQ(seenCount > 0, isSeen) << what << ' ' << projection;
            EXPECT_LE(wrongCount, 1) << what << ' ' << projection << ": more than a pixel where two faces meet";
        }
    }
    for (QRT3DRep* const part : {plate, post, static_cast<QRT3DRep*>(image)}) {
        viewer->RemoveRep(part);
        part->Destroy();
    }
}

/// Its lines meet there, and those that end at the next corner lie two pixels away and a little nearer to the eye.
TEST(PicksAndPictures, ClicksOnCornersAndEdgesTellThem)
{
    // The strip is 120 wide and 10000 long. A further edge goes 10000 the other way from its
    // second corner, so three lines meet there and two at the first one.
    const float far = -10000, width = 120;
    const QRTMathPointf corners[] = {{0, 0, 0}, {0, width, 0}, {far, 0, 0}, {far, width, 0}, {0, -far, 0}};
    const int edges[][2] = {{0, 1}, {0, 2}, {1, 3}, {1, 4}, {2, 3}};
    auto* const strip = new QRT3DBagRep;
    auto* const lines = new QRT3DCustomRep;
    for (const auto& [from, to] : edges) {
        const float points[] = {corners[from].x, corners[from].y, 0, corners[to].x, corners[to].y, 0};
        // The five edges are primitives of one rep, so the path can't tell them apart. The tests
        // look at the point that was hit instead.
        lines->AddGP(new QRT3DLineGP(points, 2, 1, QRT3DLineGP::Polyline),
                     Boxes::GetLook(QRTGraphicAttributeSet::LineType, 0, 0, 0));
    }
    // The sphere has its middle at the first corner and must hold the far ends, which are about
    // 10000 away.
    lines->SetBoundingElement({{0, 0, 0}, 15000, 0});
    strip->AddChild(*lines);
    auto viewer = QRTMake<QRTViz3DWebViewer>("Strip", PictureWidth, PictureHeight);
    viewer->Create(nullptr);
    viewer->AddRep(strip);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
    QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
    // The point is projected and clicked, and the hit is returned in the scene. If nothing was hit
    // the result is (1, 1, 1), which is 1.73 from the first corner and so fails the check for less
    // than 1.
    const auto click = [&](const QRTMathPointf& at) {
        QRTMathPoint2Df pixel;
        view.ComputePixelFromModel(at, pixel, PictureWidth, PictureHeight, viewer->GetSupport()->GetMMInSupportUnit(),
                                   1);
        QRTPickPathList hits;
        viewer->Pick(QRTPickSimple, pixel.x, pixel.y, 4, 4, hits);
        return hits.GetPathCount() ? (*hits.GetPickPathList())[0]->GetGlobalIntersection() : QRTMathPointf(1, 1, 1);
    };
    for (float angle = 0; angle < 6.2f; angle += 0.3f) {
        // The eye goes round the corner at 30000 to the side and 40000 up, so it is 50000 away,
        // which is also the focus. From there the strip is narrow enough for both of its corners
        // to be within reach.
        const QRTMathVectorf toEye(30000 * std::cos(angle), 30000 * std::sin(angle), 40000);
        view.Set(QRTMathPointf() + toEye, QRTMathDirectionf(toEye * -1), {0, 0, 1});
        view.SetFocus(50000);
        for (const int corner : {0, 1})
            EXPECT_LT(click(corners[corner]).DistanceTo(corners[corner]), 1) << corner << " from " << angle;
        // A quarter of the way along, at x = -2500, the two long edges are told apart by y, which
        // is 0 for one and 120 for the other.
        for (const float edge : {0.f, width})
            EXPECT_NEAR(click({far / 4, edge, 0}).y, edge, 1) << "from " << angle;
    }
    viewer = {};
    strip->Destroy();
}

/// A sheet has two beside each other, which are a few pixels apart.
TEST(PicksAndPictures, ClicksTellTheNearerOfTwoCorners)
{
    // The sheet reaches 100, 30 and 1, so the two corners clicked below are one above the other, 2
    // units apart.
    QRT3DRep* const sheet = Boxes::MakePackedBoxOf({20, 10, 0.5f});
    sheet->SetBoundingElement({{0, 0, 0}, 105, 0});
    auto viewer = QRTMake<QRTViz3DWebViewer>("Sheet", PictureWidth, PictureHeight);
    viewer->AddRep(sheet);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
    QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
    // In parallel projection the distance between the two corners in the picture depends on the
    // direction alone.
    view.SetProjectionType(QRTParallelProjection);
    const QRTMathPointf corners[] = {{100, 30, 1}, {100, 30, -1}};
    for (float angle = 0.2f; angle < 1.5f; angle += 0.1f)
        for (const float upwards : {-1.f, -0.5f, -0.2f, 0.1f, 0.6f}) {
            // The eye is outside the corner, from above at -1 to below at 0.6. The steeper it
            // looks, the closer together the two corners appear.
            view.Set({0, 0, 0}, {-std::cos(angle), -std::sin(angle), upwards}, {0, 0, 1});
            // A radius of 140 in 480 rows gives about 1.7 pixels a unit. At a slope of -1 the
            // corners are then some 2.4 pixels apart, so a shift of 0.7 still leaves the intended
            // one the nearer.
            viewer->ReframeOn({corners[0], 140, 0});
            for (const QRTMathPointf& corner : corners)
                for (const float beside : {-0.7f, 0.f, 0.7f})
                    for (const float below : {-0.7f, 0.f, 0.7f}) {
                        QRTMathPoint2Df pixel;
                        view.ComputePixelFromModel(corner, pixel, PictureWidth, PictureHeight,
                                                   viewer->GetMMInSupportUnit(), 1);
                        QRTPickPathList hits;
                        viewer->Pick(QRTPickSimple, pixel.x + beside, pixel.y + below, 4, 4, hits);
                        // The hit must be the corner itself. The other one is 2 away, so 0.1
                        // leaves no doubt about which was taken.
                        EXPECT_LT((*hits.GetPickPathList())[0]->GetGlobalIntersection().DistanceTo(corner), 0.1f)
                            << angle << ' ' << upwards << ' ' << beside << ' ' << below;
                    }
        }
    viewer = {};
    sheet->Destroy();
}

/// From afar they are one pixel wide, however thin they are.
TEST(PicksAndPictures, ClicksFindThinRodsWhereTheyAreDrawn)
{
    constexpr int Size = 300, Blue = 2;
    const auto viewer = QRTMake<QRTViz3DWebViewer>("Strings", Size, Size);
    viewer->SetReferenceAxis(0);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
    // The rods are found by their blue, which lighting would darken on the sides that face away.
    viewer->GetSupport()->DisableLighting(1);
    // The plate reaches 200, 180 and 2, so its top is at height 2 and it lies under the whole
    // length of a rod.
    QRT3DRep* const plate = Boxes::MakePackedBoxOf({40, 60, 1});
    plate->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 270, 0));
    viewer->AddRep(plate);
    QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
    for (const QRTProjectionType projection : {QRTPerspectiveProjection, QRTParallelProjection}) {
        view.SetProjectionType(projection);
        view.Set({0, 0, 0}, {0.1f, 0.6f, -1}, {0, 1, 0});
        viewer->ReframeOn(QRT3DBoundingSphere({0, 0, 0}, 150, 0)); // a pixel is 1 wide
        // At one pixel a unit these rods are 0.04 to 2 pixels wide, from far below a pixel to
        // clearly solid.
        for (const float radius : {0.02f, 0.4f, 0.65f, 1.f})
            for (const float above : {0.f, 15.f}) {
                // The lowest point of the rod is `above` over the plate. With 0 it just touches,
                // where the depths of both nearly agree; a radius of 0.4 and 15 above give a
                // height of 17.4.
                const float height = 2 + radius + above;
                // It runs slantwise over the pixel grid, so that the drawn pixels go in steps and
                // their middles aren't always on the axis.
                auto* const rod = new QRT3DCylinderRep({-30, -100, height}, {50, 100, height}, radius);
                rod->SetGraphicAttributeSet(Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 0, 0, 255));
                viewer->AddRep(rod);
                viewer->GetSupport()->Draw();
                const auto image =
                    QRTRef<QRTPixelImage>::Take(viewer->GetSupport()->GrabPixelImage(0, 0, Size, Size, nullptr, 0));
                int shown = 0, missed = 0; // at its end, and where it becomes a line
                for (int i = 0; i < Size * Size; ++i) {
                    // Only pixels that are strongly blue count as the rod, not those where it is
                    // mixed with what is behind it.
                    if (image->GetPixelsToRead()[3 * i + Blue] < 200)
                        continue;
                    QRTPickPathList hits;
                    viewer->Pick(QRTPickSimple, i % Size + 0.5f, Size - i / Size - 0.5f, 4, 4, hits);
                    const QRTPickPath& best = *(*hits.GetPickPathList())[0];
                    ++shown;
                    // Each pixel that shows the rod is clicked. A background path and one that
                    // ends with the plate both count as missed.
                    missed += best.Size() == 0 || best[best.Size() - 1] != rod;
                }
                EXPECT_GT(shown, 100) << radius;
                EXPECT_LE(missed, 2) << "of " << shown << ", radius " << radius << ", " << above
                                     << " above the plate, projection " << projection;
                // Each rod leaves before the next is added, or a click could find one of another
                // radius near the same place.
                viewer->RemoveRep(rod);
                rod->Destroy();
            }
    }
    viewer->RemoveRep(plate);
    plate->Destroy();
}

/// They have no edges along their sides, but are met beside the cursor as others are. In a row each is found where it shows.
TEST(PicksAndPictures, ClicksFindRoundPartsOfAnyWidthOverFaces)
{
    constexpr int Size = 200, Around = 12;
    constexpr float Length = 120;
    const auto viewer = QRTMake<QRTViz3DWebViewer>("Pipes", Size, Size);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
    QRT3DRep* const wall = Boxes::MakePackedBoxOf({40, 60, 1});
    // The wall fills the view behind the round parts, so that a click beside them always has a
    // face under it. The parts are at height 30, well before it.
    wall->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 270, 0));
    viewer->AddRep(wall);
    QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
    view.SetProjectionType(QRTParallelProjection);
    view.Set({0, 0, 0}, {0, 0, -1}, {0, 1, 0});
    viewer->ReframeOn(QRT3DBoundingSphere({0, 0, 0}, 100, 0));
    // The view is straight down with y upwards, so y alone decides the row.
    const auto getPixel = [&](float y) {
        QRTMathPoint2Df pixel;
        view.ComputePixelFromModel({0, y, 0}, pixel, Size, Size, viewer->GetSupport()->GetMMInSupportUnit(), 1);
        return pixel;
    };
    const QRTMathPoint2Df middle = getPixel(0);
    // The sizes below are meant in pixels, and this turns them into model units. It is measured
    // from the view instead of being derived from the window and the framing.
    const float pixel = 1 / (middle.y - getPixel(1).y);

    const auto makeRod = [](float y, float radius) -> QRT3DRep* {
        auto* const rod = new QRT3DCylinderRep({-Length, y, 30}, {Length, y, 30}, radius);
        rod->SetGraphicAttributeSet(Boxes::faceLook);
        return rod;
    };
    // A pipe is given by its two spine points and a ring of 12 points about each. The arrays from
    // new are handed to the primitive and aren't freed here, while `back` and `ahead` live only
    // for this call.
    const auto makePipe = [](float y, float radius) -> QRT3DRep* {
        float *spine = new float[6]{-Length, y, 30, Length, y, 30}, *rings = new float[6 * Around];
        float back[] = {-1, 0, 0}, ahead[] = {1, 0, 0};
        // The first 12 points belong to the left end and the next 12 to the right one. Point 15
        // has 15 % 12 = 3, which is 90 degrees, so it lies at the right end, one radius above the
        // spine.
        for (int i = 0; i < 2 * Around; ++i) {
            const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i % Around) / Around;
            const float place[] = {spine[i < Around ? 0 : 3], y + radius * std::cos(angle),
                                   30 + radius * std::sin(angle)};
            std::copy_n(place, 3, rings + 3 * i);
        }
        auto* const pipe =
            new QRT3DCustomRep(new QRT3DCurvedPipeGP(spine, 2, rings, Around, back, ahead, radius), Boxes::faceLook);
        pipe->SetBoundingElement(QRT3DBoundingSphere({0, y, 30}, Length + radius, 0));
        return pipe;
    };
    for (const bool isPipe : {false, true})
        for (const float half : {0.5f, 0.9f, 1.5f, 2.5f, 4.f, 15.f}) { // of its width, in pixels
            // The two lambdas have different types, so the conditional needs the plus signs, which
            // turn both into plain function pointers.
            const auto make = isPipe ? +makePipe : +makeRod;
            // A gap of one pixel remains between the two. With a half width of 2.5 the part ends
            // 2.5 pixels above its middle, and the neighbour begins at 3.5 and has its own middle
            // at 6.
            QRT3DRep *const part = make(0, half * pixel), *const neighbour = make((2 * half + 1) * pixel, half * pixel);
            viewer->AddRep(neighbour);
            viewer->AddRep(part);
            // For a half width of 2.5 the first click is 3.3 above the middle, in the gap but only
            // 0.2 from the neighbour. The last ones are 3 and 6 pixels below the part, which is
            // within and beyond the reach of 4, so the wall comes last.
            const struct
            {
                float down;
                const QRTRep* found;
            } clicks[] = {{-half - 0.8f, neighbour}, {0.2f - half, part}, {0, part},       {half - 0.2f, part},
                          {half + 0.5f, part},       {half + 3, part},    {half + 6, wall}};
            for (const auto& [down, found] : clicks) {
                QRTPickPathList hits;
                viewer->Pick(QRTPickSimple, middle.x, middle.y + down, 4, 4, hits);
                const QRTPickPath& best = *(*hits.GetPickPathList())[0];
                // An empty path is the background and becomes null, which equals none of the
                // expected reps.
                EXPECT_EQ(best.Size() ? best[best.Size() - 1] : nullptr, found)
                    << (isPipe ? "pipe, " : "rod, ") << 2 * half << " pixels wide, " << down << " below its middle";
            }
            for (QRT3DRep* const rep : {part, neighbour}) {
                viewer->RemoveRep(rep);
                rep->Destroy();
            }
        }
    viewer->RemoveRep(wall);
    wall->Destroy();
}

/// People, trees and signs on flat faces.
TEST(PicksAndPictures, ClicksGoThroughPicturesWhereTheyAreClear)
{
    auto viewer = QRTMake<QRTViz3DWebViewer>("Pictures", PictureWidth, PictureHeight);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Materials, 1);
    QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
    view.SetProjectionType(QRTParallelProjection);
    view.Set({0, 0, 0}, {0, 0, -1}, {0, 1, 0});
    viewer->ReframeOn(QRT3DBoundingSphere({0, 0, 0}, 20, 0));
    // The place is given in the model and `beside` in pixels, so that a click can be set a known
    // distance from the border between the opaque and the clear half, which is at x = 0.
    const auto pick = [&](QRTPickingStyle style, float x, float beside, float half) -> const QRTRep* {
        QRTMathPoint2Df pixel;
        view.ComputePixelFromModel({x, 0.5f, 0}, pixel, PictureWidth, PictureHeight,
                                   viewer->GetSupport()->GetMMInSupportUnit(), 1);
        QRTPickPathList hits;
        viewer->Pick(style, pixel.x + beside, pixel.y, half, half, hits);
        const QRTPickPath* const best = hits.GetPathCount() ? (*hits.GetPickPathList())[0] : nullptr;
        return best ? (*best)[best->Size() - 1] : nullptr;
    };
    const auto click = [&](float x, float beside = 0) { return pick(QRTPickWithoutBackground, x, beside, 4); };

    // The wall reaches 10, 6 and 2 and is set 9 lower. The eye looks down, so it is behind the
    // picture everywhere that is clicked.
    QRT3DRep *const person = Boxes::MakeCutOut(), *const wall = Boxes::MakePackedBoxOf({2, 2, 1});
    wall->SetBoundingElement(QRT3DBoundingSphere({}, 12, 0));
    auto* const behind = new QRT3DBagRep;
    behind->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, -9)));
    behind->AddChild(*wall);
    viewer->AddRep(person);
    // Without anything behind, the clear half must give nothing. Two pixels into it the opaque
    // half is within reach and is taken, as nothing is right under the cursor.
    EXPECT_EQ(click(2.5f), nullptr);
    EXPECT_EQ(click(0, 2), person) << "nothing else is near";
    viewer->AddRep(behind);
    EXPECT_EQ(click(-2.5f), person);
    EXPECT_EQ(click(2.5f), wall);
    // The same click as before, but now the wall is seen right under the cursor, and that goes
    // before a picture that is only near.
    EXPECT_EQ(click(0, 2), wall);
    // This style doesn't look at what is clear, so the surface in front is found where the click
    // above went through it.
    EXPECT_EQ(pick(QRTPickNormal, 2.5f, 0, 4), person) << "all surfaces are wanted";
    // Without materials the picture isn't drawn and the face is solid, so the click must stop at
    // it. The mode is set again for the cases that follow.
    viewer->SetViewMode(QRTViewMode::Materials, 0);
    EXPECT_EQ(click(2.5f), person) << "it shows no picture";
    viewer->SetViewMode(QRTViewMode::Materials, 1);
    // It is only removed, not destroyed, because it is used again below.
    viewer->RemoveRep(person);

    auto* const turned = new QRT3DBagRep;
    // This is half a turn about z: x and y change their signs. With the eye turned likewise,
    // coordinates in the part, in the scene and in the eye can be told apart by which side is
    // opaque.
    turned->SetMatrix(QRT4x4Matrix({-1, 0, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, 0}));
    turned->AddChild(*person);
    viewer->AddRep(turned);
    view.Set(view.GetOrigin(), {0, 0, -1}, {0, -1, 0});
    // The picture runs by 0.1 * x + 0.5 and is opaque below 0.5. At x = 2.5 in the scene both the
    // part and the eye have -2.5, which gives 0.25, so it is opaque there. Taken in the scene it
    // is -2.5 that gives 0.25.
    const struct
    {
        QRTMappingFunction mapping;
        float opaqueAt;
    } cases[] = {{QRTMappingOfPrimitive, 2.5f}, {QRTMappingInScene, -2.5f}, {QRTMappingInEye, 2.5f}};
    for (const auto& c : cases) {
        person->GetGraphicMaterial()->SetMappingFunction(c.mapping);
        person->GetGraphicMaterial()->SetPlanar(QRTComponentS, 0.1f, 0, 0, 0.5f);
        EXPECT_EQ(click(c.opaqueAt), person) << c.mapping;
        // The opposite side has 0.75 and is clear, so the click has to reach the wall.
        EXPECT_EQ(click(-c.opaqueAt), wall) << c.mapping;
    }
    viewer->RemoveRep(turned);
    // The picture is a child of this bag, so it isn't destroyed on its own.
    turned->Destroy();

    // Opaque and clear columns take turns, so many of both fall on one pixel. A click on such a
    // picture must find it wherever the cursor is, rather than depend on which column it happens
    // to meet.
    std::vector<unsigned char> leaves(2048); // finer than pixels
    for (std::size_t i = 0; i < leaves.size(); i += 2)
        leaves[i] = 255;
    QRT3DRep* const tree = Boxes::MakeCutOut(leaves);
    viewer->AddRep(tree);
    for (float beside = 0; beside < 5; beside += 0.3f)
        EXPECT_EQ(click(2.5f, beside), tree) << beside;
    for (QRT3DRep* const rep : {tree, static_cast<QRT3DRep*>(behind)}) {
        viewer->RemoveRep(rep);
        rep->Destroy();
    }
}

TEST(PicksAndPictures, ClicksFindRoundPartsWhereTheirPicturesShow)
{
    constexpr int Size = 100, Around = 16, Row = Size / 2;
    float centre[] = {0, 0, -5}, axis[] = {0, 0, 10}, down[] = {0, 0, -1}, up[] = {0, 0, 1};
    auto* const cylinder = new QRT3DCylinderGP(centre, axis, 5, 0.1f);
    float *circle, *normals, *spine = new float[6]{0, 0, -5, 0, 0, 5}, *rings = new float[6 * Around];
    int count;
    // The number of points round the cylinder is chosen by the primitive, so it is asked for
    // before the texture coordinates can be laid out.
    cylinder->Get(&circle, &count, &normals, axis, up);
    std::vector<float> ofCylinder, ofPipe; // once around
    // The coordinates restart after each round of `count` points, for four rounds. They go from 0
    // up to just below 1.
    for (int i = 0; i < 4 * count; ++i)
        ofCylinder.push_back(static_cast<float>(i % count) / static_cast<float>(count));
    for (int i = 0; i < 2 * Around; ++i) {
        const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i % Around) / Around;
        const float place[] = {5 * std::cos(angle), 5 * std::sin(angle), i < Around ? -5.f : 5.f};
        std::copy_n(place, 3, rings + 3 * i);
    }
    // The order follows the pipe's own points: the first and last 16 go once round an end, and the
    // 32 between them alternate between both rings, so two at a time share a value. Index 20 gives
    // (20 - 16) / 2 = 2, which is 2 / 16 = 0.125.
    for (int i = 0; i < 4 * Around; ++i) // in the middle two rings take turns
        ofPipe.push_back(static_cast<float>(i < Around || i >= 3 * Around ? i % Around : (i - Around) / 2) / Around);
    auto* const pipe = new QRT3DCurvedPipeGP(spine, 2, rings, Around, down, up, 5);
    cylinder->SetTextureCoordinates(ofCylinder.data(), 1);
    pipe->SetTextureCoordinates(ofPipe.data(), 1);

    const auto viewer = QRTMake<QRTViz3DWebViewer>("Round pictures", Size, Size);
    viewer->SetReferenceAxis(0);
    viewer->SetGraduatedBackground(0);
    // On black a red value above 0 can only come from the part, which is what isSeen looks for.
    viewer->SetBackgroundColor(0, 0, 0, 0);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Materials, 1);
    viewer->GetMain3DViewpoint()->SetProjectionType(QRTParallelProjection);
    viewer->GetMain3DViewpoint()->Set({-20, -50, 0}, {0.4f, 1, 0}, {0, 0, 1});
    viewer->ReframeOn(QRT3DBoundingSphere({}, 4, 0));
    // The two shapes have different types, and the list needs one, hence the casts.
    for (QRTGraphicPrimitive* const shape :
         {static_cast<QRTGraphicPrimitive*>(cylinder), static_cast<QRTGraphicPrimitive*>(pipe)}) {
        auto* const part =
            new QRT3DCustomRep(shape, Boxes::GetLook(QRTGraphicAttributeSet::SurfaceType, 255, 255, 255));
        part->SetBoundingElement(QRT3DBoundingSphere({}, 8, 0));
        Boxes::ShowColumns(*part, {255, 0, 0, 255, 0, 0});
        viewer->AddRep(part);
        viewer->GetSupport()->Draw();
        const auto image =
            QRTRef<QRTPixelImage>::Take(viewer->GetSupport()->GrabPixelImage(0, 0, Size, Size, nullptr, 0));
        // One row through the middle is enough, as the picture changes round the part and not
        // along it.
        const auto isSeen = [&](int x) { return image->GetPixelsToRead()[3 * (Size * Row + x)] > 0; };
        int seen = 0, clear = 0;
        // The two columns at each side are left out, since isSeen looks two pixels to the left and
        // right. Places near a change from shown to clear are skipped.
        for (int x = 2; x < Size - 2; ++x) {
            if (isSeen(x) != isSeen(x - 2) || isSeen(x) != isSeen(x + 2))
                continue;
            ++(isSeen(x) ? seen : clear);
            QRTPickPathList hits;
            viewer->Pick(QRTPickWithoutBackground, static_cast<float>(x) + 0.5f, Row, 0.5f, 0.5f, hits);
            // Nothing is behind the part, so a clear place must give no hit at all. This holds for
            // the far wall too, which is seen through the clear parts of the near one.
            EXPECT_EQ(hits.GetPathCount() > 0, isSeen(x)) << (shape == pipe ? "pipe " : "cylinder ") << x;
        }
        // Both kinds must occur more than ten times, or only one half of the rule would have been
        // tried.
        EXPECT_GT(std::min(seen, clear), Size / 10);
        viewer->RemoveRep(part);
        part->Destroy();
    }
}

/// As a zip before the seam of two panels, whose edges it covers: on each of its pixels.
TEST(PicksAndPictures, ClicksOnALineFindItBeforeTheEdgesThatItCovers)
{
    constexpr int Size = 400, Width = 3;
    constexpr float Front = 1, Height = 200;
    const auto viewer = QRTMake<QRTViz3DWebViewer>("Zip", Size, Size);
    viewer->SetReferenceAxis(0);
    viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
    auto* const panels = new QRT3DBagRep;
    viewer->AddRep(panels);
    // Each panel reaches 1, 50 and 200, so moved by 50 to either side they meet at y = 0. Their
    // front is at x = 1, and the edges of both run along the seam.
    for (const float beside : {-50.f, 50.f}) {
        QRT3DRep* const panel = Boxes::MakePackedBoxOf({Front / 5, 50.f / 3, Height / 2});
        panel->SetBoundingElement({{0, 0, 0}, Height * 1.1f, 0});
        auto* const place = new QRT3DBagRep;
        place->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, beside, 0)));
        place->AddChild(*panel);
        panels->AddChild(*place);
    }
    for (const QRTMathDirectionf& sight : {QRTMathDirectionf(-8, -6, -3), QRTMathDirectionf(-1, 0.1f, -1)})
        for (const float pixelsBefore : {0.25f, 0.7f, 1.5f, 3.f}) {
            viewer->GetMain3DViewpoint()->Set({0, 0, 0}, sight, {0, 0, 1});
            viewer->ReframeOn({{0, 0, 0}, Height, 0});
            // The view has a radius of 200 in 400 pixels, so a pixel is one unit, and 0.7 pixels
            // before the front is x = 1.7. The smallest distance is the hardest, as the depths of
            // line and edges are nearly the same.
            const float x = Front + pixelsBefore * 2 * Height / Size;
            std::vector<float> points;
            // The line has a point every 10 units from -200 to 200, which makes 41. It is thus a
            // chain of short pieces, and a click may fall on any of their joints.
            for (float z = -Height; z <= Height; z += 10)
                points.insert(points.end(), {x, 0, z});
            auto look = Boxes::GetLook(QRTGraphicAttributeSet::LineType, 0, 255, 0);
            look.SetThickness(Width);
            auto* const zip = new QRT3DCustomRep(
                new QRT3DLineGP(points.data(), static_cast<int>(points.size() / 3), 1, QRT3DLineGP::Polyline), look);
            zip->SetBoundingElement({{x, 0, 0}, Height, 0});
            viewer->AddRep(zip);
            viewer->GetSupport()->Draw();
            const auto image =
                QRTRef<QRTPixelImage>::Take(viewer->GetSupport()->GrabPixelImage(0, 0, Size, Size, nullptr, 0));
            int shown = 0, missed = 0;
            // Only the middle half of the rows is used, away from the ends of the line. Steps of 7
            // give 29 rows.
            for (int row = Size / 4; row < Size * 3 / 4; row += 7)
                for (int column = 0; column < Size; ++column) {
                    unsigned red, green, blue;
                    // The image counts its rows from the bottom and the click from the top, hence
                    // the turned row.
                    image->GetColorAtPixel(static_cast<unsigned>(column), static_cast<unsigned>(Size - 1 - row), &red,
                                           &green, &blue, nullptr);
                    // Only pure green is sure to be the line. Pixels mixed with an edge or a panel
                    // are left out.
                    if (red > 0 || green < 255)
                        continue;
                    QRTPickPathList hits;
                    viewer->Pick(QRTPickSimple, static_cast<float>(column), static_cast<float>(row), 4, 4, hits);
                    const QRTPickPath& best = *(*hits.GetPickPathList())[0];
                    ++shown;
                    missed += best.Size() == 0 || best[best.Size() - 1] != zip;
                }
            // With 29 rows and 3 pixels in each about 87 are expected. The bound is 600 / 7 = 85
            // less 3, which is 82, so the line must show in almost its whole width.
            EXPECT_GT(shown, Width * Size / 2 / 7 - Width);
            EXPECT_EQ(missed, 0) << "of " << shown << ", " << pixelsBefore << " pixels before them";
            viewer->RemoveRep(zip);
            zip->Destroy();
        }
    viewer->RemoveRep(panels);
    panels->Destroy();
}

/// Whichever part came first, also when the other one is highlighted.
TEST(PicksAndPictures, OfLinesInOnePlaceAClickTakesTheOneThatShows)
{
    using namespace QRTViewMode;
    constexpr int Size = 200, Red = 0, Blue = 2; // channels of the picture
    const auto viewer = QRTMake<QRTViz3DWebViewer>("Common lines", Size, Size);
    viewer->SetReferenceAxis(0);
    viewer->SetGraduatedBackground(0);
    viewer->SetBackgroundColor(1, 1, 1, 0);
    viewer->GetMain3DViewpoint()->Set({100, 0, 0}, {-1, 0, 0}, {0, 0, 1});
    // The mode is set, the scene drawn, and the color that shows is returned. The view stays in
    // this mode for the clicks that follow.
    const auto look = [&](int mode) {
        viewer->SetViewMode(AnyForm, 0);
        viewer->SetViewMode(mode, 1);
        viewer->GetSupport()->Draw();
        const auto image =
            QRTRef<QRTPixelImage>::Take(viewer->GetSupport()->GrabPixelImage(0, 0, Size, Size, nullptr, 0));
        bool isSeen[3] = {};
        // A red line is recognised by its low blue and a blue one by its low red, since both
        // channels are high on white. Red + Blue - colour gives the other channel: 2 for red and 0
        // for blue. A black or green line would set both flags and fail the check below.
        for (int i = 0; i < Size * Size; ++i)
            for (const int colour : {Red, Blue})
                isSeen[colour] |= image->GetPixelsToRead()[3 * i + Red + Blue - colour] < 100;
        EXPECT_NE(isSeen[Red], isSeen[Blue]);
        return isSeen[Red] ? Red : Blue;
    };
    std::map<const QRTRep*, int> colours;
    // The click is beside the middle of the lines, not on it. The bag is looked up as the last but
    // one rep, and -1 means that nothing was hit, which no color equals.
    const auto click = [&] {
        QRTPickPathList hits;
        viewer->Pick(QRTPickSimple, Size / 2 + 9, Size / 2, 4, 4, hits);
        const QRTPickPath* const best = hits.GetPathCount() ? (*hits.GetPickPathList())[0] : nullptr;
        return best ? colours[(*best)[best->Size() - 2]] : -1;
    };
    // A lent color comes from the bag while the line itself is green. If picking looked at the
    // line's own color, both would seem equal there.
    for (const bool isLent : {false, true})
        for (const int first : {Red, Blue}) {
            QRT3DBagRep* parts[2];
            for (int i = 0; i < 2; ++i) {
                const int colour = i == 0 ? first : Red + Blue - first;
                const auto shown = Boxes::GetLook(QRTGraphicAttributeSet::LineType, colour == Red ? 220 : 0, 0,
                                                  colour == Blue ? 220 : 0);
                auto* const line = new QRT3DLineRep(QRTMathPointf(0, -20, 0), QRTMathPointf(0, 20, 0));
                line->SetGraphicAttributeSet(isLent ? Boxes::GetLook(QRTGraphicAttributeSet::LineType, 0, 160, 0)
                                                    : shown);
                parts[i] = new QRT3DBagRep;
                parts[i]->SetGraphicAttributeSet(shown);
                parts[i]->SetInheritanceMode(isLent ? QRTInheritance::Color : 0);
                parts[i]->AddChild(*line);
                viewer->AddRep(parts[i]);
                colours[parts[i]] = colour;
            }
            viewer->ReframeOn(QRT3DBoundingSphere({0, 0, 0}, 20, 0));
            // The braces turn single modes into int, as the combined one is, because the list
            // needs one type.
            for (const int mode : {Shading | Edges, int{HidingFaces}, int{WithoutHidden}, int{Edges}}) {
                const int seen = look(mode);
                EXPECT_EQ(click(), seen) << mode << ", lent: " << isLent;
                for (QRT3DBagRep* const part : parts) {
                    // A highlighted part may be drawn differently, but the click is still held to
                    // what showed before. The highlight is taken off again before the other part
                    // gets it.
                    part->SetHighlightMode(1, 0);
                    EXPECT_EQ(click(), seen) << mode;
                    part->SetHighlightMode(0, 0);
                }
            }
            for (QRT3DBagRep* const part : parts) {
                viewer->RemoveRep(part);
                part->Destroy();
            }
        }
}

/// The one that stands out from the background wins only where both lie in one place.
TEST(PicksAndPictures, OfLinesBehindEachOtherAClickTakesTheFirst)
{
    const auto viewer = QRTMake<QRTViz3DWebViewer>("Lines behind each other", 200, 200);
    viewer->SetReferenceAxis(0);
    const auto makeLine = [&](float x, float z, int brightness) {
        auto* const line = new QRT3DLineRep(QRTMathPointf(x, -20, z), QRTMathPointf(x, 20, z));
        line->SetGraphicAttributeSet(
            Boxes::GetLook(QRTGraphicAttributeSet::LineType, brightness, brightness, brightness));
        viewer->AddRep(line);
        return line;
    };
    // The elements of such a list are evaluated from left to right, so the white line behind is
    // added first, then the black one that is expected. Both are at height 0 and overlap in the
    // picture.
    QRT3DRep* const lines[] = {makeLine(-1, 0, 255), makeLine(0, 0, 0),
                               makeLine(99.8f, 0.03f, 0)}; // the last one beside the cursor
    // The eye is at x = 100, so the third line is only 0.2 before it. It is the nearest of the
    // three, yet not under the cursor, and so must not win.
    viewer->GetMain3DViewpoint()->Set({100, 0, 0}, {-1, 0, 0}, {0, 0, 1});
    for (const QRTProjectionType projection : {QRTPerspectiveProjection, QRTParallelProjection})
        for (const int mode : {QRTViewMode::Shading | QRTViewMode::Edges, int{QRTViewMode::Edges}}) {
            viewer->GetMain3DViewpoint()->SetProjectionType(projection);
            viewer->SetViewMode(QRTViewMode::AnyForm, 0);
            viewer->SetViewMode(mode, 1);
            viewer->GetSupport()->Draw();
            QRTPickPathList hits;
            viewer->Pick(QRTPickSimple, 100, 100, 4, 4, hits);
            // With a single hit there would have been nothing to choose from.
            ASSERT_GT(hits.GetPathCount(), 1);
            const QRTPickPath& first = *(*hits.GetPickPathList())[0];
            EXPECT_EQ(first[first.Size() - 1], lines[1]) << projection << ' ' << mode;
        }
    for (QRT3DRep* const line : lines) {
        viewer->RemoveRep(line);
        line->Destroy();
    }
}

/// Floats have steps of half a millimetre there.
TEST(PicksAndPictures, ClicksAreExactKilometresFromTheOrigin)
{
    for (const QRTProjectionType projection : {QRTPerspectiveProjection, QRTParallelProjection}) {
        // One list for the scene at the origin and one for the distant scene, in the same order of
        // clicks, so that they can be compared place by place.
        std::vector<int> found[2];
        for (const bool isFar : {false, true}) {
            // This is 5 * 2^20, between 2^22 and 2^23, where neighbouring floats are 0.5 apart. It
            // is itself a float without rounding, and so is the eye's position 32 before it, so
            // both scenes are exactly alike.
            const float along = isFar ? 5242880 : 0;
            QRT3DRep* const box = Boxes::MakePackedBox();
            box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
            auto* const part = new QRT3DBagRep;
            part->SetMatrix(QRT4x4Matrix(QRTMathVectorf(along, 0, 0)));
            part->AddChild(*box);
            auto viewer = QRTMake<QRTViz3DWebViewer>("Far", 200, 150);
            viewer->AddRep(part);
            QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
            view.SetProjectionType(projection);
            // The eye moves along with the box. It is about 42.7 from the middle of the box, close
            // to the focus of 43.
            view.Set({along - 32, -20, 20}, {8, 5, -5}, {0, 0, 1});
            view.SetFocus(43);
            view.SetAngle(8);
            // These are 50 by 37 places, 1850 in all, with a reach of 0.01, so that the border of
            // the box is found almost exactly.
            for (float x = 3.5f; x < 200; x += 4)
                for (float y = 3.5f; y < 150; y += 4) {
                    QRTPickPathList hits;
                    viewer->Pick(QRTPickSimple, x, y, 0.01f, 0.01f, hits);
                    const QRTPickPath* const best = hits.GetPathCount() ? (*hits.GetPickPathList())[0] : nullptr;
                    found[isFar].push_back(best && (*best)[best->Size() - 1] == box);
                }
            viewer = {};
            part->Destroy();
        }
        EXPECT_EQ(found[0], found[1]) << projection;
        // More than 100 clicks must miss and more than 150 must hit, or the two lists might agree
        // only because the box is out of view or fills it.
        EXPECT_GT(std::ranges::count(found[0], 0), 100);
        EXPECT_LT(std::ranges::count(found[0], 0), 1700);
    }
}

/// A slab of a box, seen from above: its top and its bottom are cut away.
TEST(PicksAndPictures, ClicksFindTheFacesThatDrawingsCloseAtScissors)
{
    using namespace QRTViewMode;
    auto* const scene = new QRT3DFilterBagRep;
    QRT3DRep* const box = Boxes::MakePackedBox();
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    scene->AddChild(*box);
    // The prism leaves what has a height of -1 to 1, and its other sides are beyond the ends of
    // the box. From above one then looks into an open slab.
    const float polygon[] = {-9, -1, 9, -1, 9, 1, -9, 1}; // over the x and z axes
    const auto scissor = QRTRef<QRTVisPolygonalScissorFilter>::Take(
        QRTVisPolygonalScissorFilter::Create(4, polygon, {0, 0, 0}, {1, 0, 0}, {0, 0, 1}, {}));
    scene->AddFilter(scissor.Get());
    auto viewer = QRTMake<QRTViz3DWebViewer>("Slab", PictureWidth, PictureHeight);
    viewer->AddRep(scene);
    viewer->GetMain3DViewpoint()->Set({0, 0, 50}, {0, 0, -1}, {0, 1, 0});
    viewer->Reframe();
    // The click is a little off the middle and reaches only 2 pixels, so that no side or edge of
    // the box is near.
    const auto click = [&](int mode) {
        viewer->SetViewMode(AnyForm, 0);
        viewer->SetViewMode(mode, 1);
        QRTPickPathList hits;
        viewer->Pick(QRTPickSimple, PictureWidth / 2 + 9, PictureHeight / 2 + 5, 2, 2, hits);
        const QRTPickPath* const best = hits.GetPathCount() > 0 ? (*hits.GetPickPathList())[0] : nullptr;
        return best && (*best)[best->Size() - 1] == box;
    };
    // Shading leaves the cut open, so the click goes through. The two kinds of drawing close it
    // with a face, and that face belongs to the box.
    EXPECT_FALSE(click(Shading));
    EXPECT_TRUE(click(HidingFaces));
    EXPECT_TRUE(click(WithoutHidden));
    viewer = {};
    scene->Destroy();
}

/// Boxes through one another, cut in their midst: each place shows the smallest of those that hold it, and a click finds that
/// one. The smaller they are the longer.
TEST(PicksAndPictures, CutFacesBelongToTheSmallestPartThere)
{
    constexpr int Count = 6;
    std::mt19937 random(2);
    const auto between = [&](float low, float high) {
        return std::uniform_real_distribution<float>(low, high)(random);
    };
    auto* const scene = new QRT3DFilterBagRep;
    // The boxes are dealt out to three groups, so that the parts compared in the common cut also
    // come from below filters of their own.
    auto* const layered = new QRT3DFilterBagRep; // by a filter that cuts nothing
    const std::vector<unsigned char> shown(1024, 1);
    layered->AddFilter(QRTRef<QRTVisFilter>::Take(QRTVisLayerFilter::Create(shown.data(), QRTLayersMerge)).Get());
    scene->AddChild(*layered);
    // This group keeps only what has a positive x, so its boxes may be absent from a place that
    // they would otherwise hold.
    auto* const halves = new QRT3DFilterBagRep; // by a cut of their own
    const float origin[] = {0, 0, 0}, aside[] = {1, 0, 0};
    const int unused = 0;
    halves->AddFilter(QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, origin, aside, &unused)).Get());
    scene->AddChild(*halves);
    QRT3DFilterBagRep* const groups[] = {layered, halves, scene};
    std::vector<QRT4x4Matrix> places;
    std::vector<QRTMathVectorf> reaches;
    std::map<const QRTRep*, int> numbers;
    for (int i = 0; i < Count; ++i) {
        // A box gets longer and thinner with its index: index 3 has the factors 1.3, 0.7 and 0.7,
        // with a volume of 0.637 of the first. The volume falls steadily, so a higher index is
        // always the smaller box. The search below relies on that.
        const float step = 0.1f * static_cast<float>(i);
        const QRTMathVectorf size(1 + step, 1 - step, 1 - step);
        // Boxes built in two ways take turns, so that both kinds of faces are closed at the cut.
        QRT3DRep* const box = i % 2 ? Boxes::MakePackedBoxOf(size) : Boxes::MakeBoxByNormals(false, size);
        reaches.emplace_back(5 * size.x, 3 * size.y, 2 * size.z);
        box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), reaches.back().Length(), 0));
        places.push_back(QRT4x4Matrix(QRTMathVectorf(between(-3, 3), between(-3, 3), between(-3, 3)), {}) *
                         QRT4x4Matrix(QRTMathVectorf(between(-4, 4), between(-4, 4), between(-4, 4))));
        auto* const part = new QRT3DBagRep;
        part->SetMatrix(places.back());
        part->AddChild(*box);
        // The index plus one is written into the color, one bit to a channel: index 4 gives 5,
        // which is red and blue. The numbers go from 1 to 6, so no box is black and none has all
        // three.
        const auto get = [&](int channel) { return (i + 1) & channel ? 200 : 0; };
        part->SetColor(QRTGraphicAttributeSet::DirectColor);
        part->SetColorRGBA(get(1), get(2), get(4), 255);
        part->SetInheritanceMode(QRTInheritance::Colors);
        groups[i % 3]->AddChild(*part);
        numbers[part] = i;
    }
    const QRTMathVectorf kept(0.3f, 1, 0.2f);
    // This is the cut whose faces are looked at. It is on the outer scene and so applies to the
    // three groups alike.
    scene->AddFilter(QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, origin, kept.Data(), &unused)).Get());
    auto viewer = QRTMake<QRTViz3DWebViewer>("Cut", PictureWidth, PictureHeight);
    viewer->AddRep(scene);
    viewer->SetReferenceAxis(0);
    viewer->SetViewMode(QRTViewMode::AnyForm, 0);
    viewer->SetViewMode(QRTViewMode::Shading, 1);

    int seen = 0;
    for (const QRTMathDirectionf& sight : {QRTMathDirectionf(0, 1, 0), QRTMathDirectionf(-0.5f, 1, 0.6f)}) {
        viewer->GetMain3DViewpoint()->Set(QRTMathPointf() - sight * 60.f, sight, {0, 0, 1});
        viewer->Reframe();
        viewer->GetSupport()->Draw();
        const auto image = QRTRef<QRTPixelImage>::Take(
            viewer->GetSupport()->GrabPixelImage(0, 0, PictureWidth, PictureHeight, nullptr, 0));
        for (int y = 4; y < PictureHeight; y += 16)
            for (int x = 4; x < PictureWidth; x += 16) {
                // A pixel is turned into two points on its line of sight, which is then followed
                // to the plane of the cut.
                QRTMathPointf from, to;
                viewer->GetMain3DViewpoint()->ComputeModelFromPixel(static_cast<float>(x), static_cast<float>(y), from,
                                                                    to, PictureWidth, PictureHeight,
                                                                    viewer->GetSupport()->GetMMInSupportUnit(), 1);
                const QRTMathVectorf way = to - from;
                // The plane goes through the origin, so the product with its normal is 0 on it.
                // From (0, -60, 0) in the direction (0, 1, 0) the products are -60 and 1, which
                // leads 60 ahead to the origin.
                const QRTMathPointf point = from - way * (QRTMathVectorf(from) * kept / (way * kept));
                int holders = 0, expected = 0;
                bool isAtBorder = false;
                for (int i = 0; i < Count; ++i) {
                    QRT4x4Matrix inverse;
                    places[static_cast<std::size_t>(i)].GetInvertedMatrix(inverse);
                    const QRTMathPointf inBox = inverse * point;
                    const QRTMathVectorf& reach = reaches[static_cast<std::size_t>(i)];
                    // This is how far the point is beyond the box, and negative inside. With a
                    // reach of (5, 3, 2), the point (4, 1, -1) gives -1, -2 and -1, so it is 1
                    // deep. For the halved group a negative x counts as outside as well; the
                    // others get -1, which doesn't decide.
                    const float outside =
                        std::max({std::abs(inBox.x) - reach.x, std::abs(inBox.y) - reach.y, std::abs(inBox.z) - reach.z,
                                  groups[i % 3] == halves ? -point.x : -1});
                    holders += outside < 0;
                    // The last box that holds the point remains, and that is the smallest one.
                    expected = outside < 0 ? i : expected;
                    isAtBorder |= std::abs(outside) < 0.3f;
                }
                // Places within 0.3 of a border are skipped, even of a box that doesn't win, as
                // are those where the plane meets no box.
                if (holders == 0 || isAtBorder)
                    continue;
                ++seen;
                unsigned colour[3];
                image->GetColorAtPixel(static_cast<unsigned>(x), static_cast<unsigned>(PictureHeight - 1 - y),
                                       &colour[0], &colour[1], &colour[2], nullptr);
                // Lighting darkens the color but keeps the relation of its channels, so a channel
                // is on if it has more than half of the strongest. A value of 80, 0 and 80 gives
                // the bits 1 and 4, which is 5.
                int shown = 0;
                for (int i = 0; i < 3; ++i)
                    shown |= (2 * colour[i] > std::max({colour[0], colour[1], colour[2]})) << i;
                // The picture is checked against the calculation, and the click below against the
                // same result, so that they can't agree on a wrong box.
                EXPECT_EQ(shown, expected + 1) << x << ", " << y << ": " << holders;
                QRTPickPathList hits;
                viewer->Pick(QRTPickSimple, static_cast<float>(x), static_cast<float>(y), 1, 1, hits);
                const QRTPickPath* const best = hits.GetPathCount() > 0 ? (*hits.GetPickPathList())[0] : nullptr;
                EXPECT_TRUE(best && numbers[(*best)[best->Size() - 2]] == expected) << x << ", " << y;
            }
    }
    EXPECT_GT(seen, 50);
    viewer = {};
    scene->Destroy();
}

/// An elbow, with a ring on either side of its bend. These cross each other, so that the wall folds back within.
static QRT3DRep* MakeTightElbow(bool isInsideOut)
{
    constexpr int Around = 16, Rings = 4;
    constexpr float Radius = 1, Bend = 0.02f;
    // The pipe comes along x and leaves along z. The inner rings are only 0.02 from the bend but
    // have a radius of 1, so each reaches far through the plane of the other.
    const QRTMathVectorf spine[Rings] = {{-1.5f, 0, 0}, {-Bend, 0, 0}, {0, 0, Bend}, {0, 0, 1.5f}}, y(0, 1, 0);
    auto *const places = new float[3 * Rings], *const rings = new float[3 * Rings * Around];
    for (int ring = 0; ring < Rings; ++ring) {
        std::copy_n(spine[ring].Data(), 3, places + 3 * ring);
        // The first two rings stand across x and the others across z. With these signs the same
        // index is on the inner side of the bend before and after it, so the wall isn't twisted.
        const QRTMathVectorf across = ring < 2 ? QRTMathVectorf(0, 0, 1) : QRTMathVectorf(-1, 0, 0);
        for (int i = 0; i < Around; ++i) {
            // The sign sets the direction in which the points go round, and with it which side of
            // the wall counts as its front.
            const float angle = (isInsideOut ? 2 : -2) * std::numbers::pi_v<float> * static_cast<float>(i) / Around;
            const QRTMathVectorf point = spine[ring] + (y * std::cos(angle) + across * std::sin(angle)) * Radius;
            std::copy_n(point.Data(), 3, rings + 3 * (ring * Around + i));
        }
    }
    float start[] = {-1, 0, 0}, end[] = {0, 0, 1};
    auto* const rep = new QRT3DCustomRep(new QRT3DCurvedPipeGP(places, Rings, rings, Around, start, end, Radius),
                                         Boxes::GetLook(QRTGraphicAttributeSet::SolidType, 0, 0, 255));
    rep->SetBoundingElement(QRT3DBoundingSphere({}, 2, 0));
    return rep;
}

/// Behind a box that is cut, and in its cut face.
TEST(PicksAndPictures, PipesWithTightBendsEndAtCutsAlone)
{
    // What has a positive y is kept. The eye is at y = -50 and looks along y, so it sees the cut
    // faces straight on.
    const float origin[] = {0, 0, 0}, kept[] = {0, 1, 0};
    const int unused = 0;
    constexpr int Size = 100, Step = 5;
    for (const bool isInsideOut : {false, true})
        for (const bool isCut : {false, true}) {
            auto* const scene = new QRT3DFilterBagRep;
            scene->AddFilter(QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, origin, kept, &unused)).Get());
            QRT3DRep *const box = Boxes::MakePackedBox(), *const pipe = MakeTightElbow(isInsideOut);
            box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
            auto* const place = new QRT3DBagRep;
            // At 0 the cut goes through the middle of the pipe, within the face of the box. Moved
            // by 5, the pipe spans y = 4 to 6, where the cut doesn't touch it and the box hides
            // it.
            place->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, isCut ? 0 : 5, 0)));
            place->AddChild(*pipe);
            scene->AddChild(*place);
            scene->AddChild(*box);
            auto viewer = QRTMake<QRTViz3DWebViewer>("Elbow", Size, Size);
            viewer->AddRep(scene);
            viewer->SetReferenceAxis(0);
            viewer->SetViewMode(QRTViewMode::AnyForm, 0);
            viewer->SetViewMode(QRTViewMode::Shading, 1);
            viewer->GetMain3DViewpoint()->SetProjectionType(QRTParallelProjection);
            // In parallel projection the eye's lines run straight at the cut, so the folded walls
            // at the bend lie one behind the other, where wrongly counted ones would show as holes
            // or as extra faces.
            viewer->GetMain3DViewpoint()->Set({0, -50, 0}, {0, 1, 0}, {0, 0, 1});
            viewer->ReframeOn(QRT3DBoundingSphere({}, 1.5f, 0));
            viewer->GetSupport()->Draw();
            const auto image =
                QRTRef<QRTPixelImage>::Take(viewer->GetSupport()->GrabPixelImage(0, 0, Size, Size, nullptr, 0));
            int shown = 0, differences = 0;
            for (int y = 4; y < Size; y += Step)
                for (int x = 4; x < Size; x += Step) {
                    unsigned red, green, blue;
                    image->GetColorAtPixel(static_cast<unsigned>(x), static_cast<unsigned>(Size - 1 - y), &red, &green,
                                           &blue, nullptr);
                    QRTPickPathList hits;
                    viewer->Pick(QRTPickSimple, static_cast<float>(x), static_cast<float>(y), 1, 1, hits);
                    const QRTPickPath* const best = hits.GetPathCount() > 0 ? (*hits.GetPickPathList())[0] : nullptr;
                    // The pipe is blue, so more blue than red marks it in the picture. The click
                    // must agree at each of the 400 places, whether the pipe shows or not.
                    const bool isShown = blue > red, isClicked = best && (*best)[best->Size() - 1] == pipe;
                    shown += isShown;
                    differences += isShown != isClicked;
                }
            // A pipe that is cut must show in the face of the box, since it is the smaller part
            // there. One that is only behind must not shine through, however its wall is folded.
            EXPECT_EQ(shown > 0, isCut) << isInsideOut;
            EXPECT_EQ(differences, 0) << isInsideOut << isCut;
            viewer = {};
            scene->Destroy();
        }
}
