/*
 * Checks the leaves of 2D scenes and the bags with a special task: their boxes, the primitives
 * they pass on and where they place their contents. The counting render accepts whatever it is
 * asked about and tallies lines, areas, outlines and scissor calls. Tests that need more than a
 * tally derive a local View from it, which keeps positions, corners or a camera. Tallies run on
 * within a test unless it sets them back, so a later expectation may be a sum.
 */
#include "foundation/QRTRepPath.h"
#include "foundation/QRTRepRender.h"
#include "images/QRTPixelImage.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "primitives2d/QRT2DLineGP.h"
#include "reps2d/QRT2DArrowSymbolRep.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/QRT2DCustomRep.h"
#include "reps2d/QRT2DImagePixelRep.h"
#include "reps2d/QRT2DLineRep.h"
#include "reps2d/QRT2DPerforatedPolygonRep.h"
#include "reps2d/QRT2DPointRep.h"
#include "reps2d/QRT2DScissorBagRep.h"
#include "reps2d/QRT2DSymbolRep.h"
#include "reps2d/QRT2DTo3DRep.h"
#include "streams/QRTStreamer.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gmock/gmock.h>

#include <cmath>

// The leaves and special bags of 2D scenes

using testing::ElementsAre;

namespace {

/// Counts what reaches it, wherever it lies.
class Counter : public QRTRepRender
{
public:
    explicit Counter(const QRTSupport& support) : QRTRepRender(support) {}

    using QRTRepRender::IsDrawable;
    int IsDrawable(const QRTGraphicAttributeSet&, int) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet&, const QRTRep&, QRTGraphicMaterial*) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet&, const QRT2DBoundingBox&, const QRTRep&) override { return 1; }
    int IsToSmall(const QRT2DBoundingBox&) override { return 0; }
    int IsInside(const QRT2DBoundingBox&) override { return 0; }
    void Draw2DLine(QRT2DLineGP&) override { ++lines; }
    // The condition picks the counter, and the increment then applies to the one picked.
    void Draw2DPolygon(QRT2DPolygonGP& polygon) override { ++(polygon.IsFilled() ? areas : outlines); }
    // Opening and closing go into one string, so it shows their order and whether each fence was
    // closed.
    void DrawScissor(float*, const QRTGraphicAttributeSet&) override { fences += "("; }
    void EndDrawScissor() override { fences += ")"; }

    int lines = 0, areas = 0, outlines = 0;
    std::string fences;
};

struct Reps2D : testing::Test
{
    QRTSupport support{100, 100, nullptr};
    Counter render{support};
};

QRT2DLineGP* MakeLine()
{
    const float points[] = {0, 0, 3, 4};
    return new QRT2DLineGP(points, 2, 1, QRT2DLineGP::Segments);
}

std::array<float, 4> GetSides(const QRT2DRep& rep)
{
    std::array<float, 4> sides;
    // The order is left, right, low, high, as in all the expected lists below.
    rep.GetBoundingElement().GetParameter(&sides[0], &sides[1], &sides[2], &sides[3]);
    return sides;
}

} // namespace

TEST_F(Reps2D, LeavesHaveTheBoxOfTheirPrimitive)
{
    QRT2DLineRep line(QRTMathPoint2Df(3, 5), QRTMathPoint2Df(1, 9));
    // The line runs from x = 3 back to x = 1, but the box has its sides sorted.
    EXPECT_THAT(GetSides(line), ElementsAre(1, 3, 5, 9));
    line.Modify(QRTMathPoint2Df(0, 0), QRTMathPoint2Df(2, 2));
    EXPECT_THAT(GetSides(line), ElementsAre(0, 2, 0, 2));

    const QRT2DSymbolRep inModel(QRTMathPoint2Df(0, 0), 3, QRTSymbolCircle, QRT2DSymbolGP::ModelUnits),
        onScreen(QRTMathPoint2Df(0, 0), 3, QRTSymbolCircle, QRT2DSymbolGP::Millimetres);
    // In model units the box reaches the full size of 3 to each side. In millimetres the size is
    // kept beside the sides, as its extent in the model depends on the zoom.
    EXPECT_THAT(GetSides(inModel), ElementsAre(-3, 3, -3, 3));
    EXPECT_EQ(onScreen.GetBoundingElement().GetSizeMM(), 3);
    QRT2DBoundingBox stretched = onScreen.GetBoundingElement();
    // A quarter turn that stretches one axis by 2 and halves the other. The size in millimetres
    // follows the larger factor: 3 * 2 = 6.
    stretched *= QRT3x3Matrix({0, 2}, {-0.5f, 0}, {});
    EXPECT_EQ(stretched.GetSizeMM(), 6);

    constexpr float tip[] = {1, 1}, along[] = {1, 0};
    const QRT2DArrowSymbolRep arrow(tip, along, 3, 0, QRTSymbolFilledHead, QRT2DSymbolGP::ModelUnits),
        twoHeads(tip, along, 3, 0, QRTSymbolDoubleOpenHead, QRT2DSymbolGP::ModelUnits);
    EXPECT_THAT(GetSides(arrow), ElementsAre(-2, 4, -2, 4));
    // One head takes 3 to each side of the tip at (1, 1), two heads take 6.
    EXPECT_THAT(GetSides(twoHeads), ElementsAre(-5, 7, -5, 7));

    const auto picture = QRTMake<QRTPixelImage>(100, 50, QRTPixelsRGB);
    picture->SetXPixelSize(0.5f);
    picture->SetYPixelSize(0.5f);
    const QRT2DImagePixelRep image(tip, picture.Get(), QRT2DImagePixelGP::Averaged, 0, 0, 0),
        moved(tip, picture.Get(), QRT2DImagePixelGP::Averaged, 20, -10, 1);
    // 100 by 50 pixels of 0.5 make 50 by 25 units, starting at (1, 1).
    EXPECT_THAT(GetSides(image), ElementsAre(1, 51, 1, 26));
    // The shift of 20 and -10 pixels is 10 and -5 units. The box holds both places: 1 to 51 joined
    // with 11 to 61, and 1 to 26 joined with -4 to 21.
    EXPECT_THAT(GetSides(moved), ElementsAre(1, 61, -4, 26));

    QRT2DPointRep point;
    point.SetSymbol(QRTSymbolStar);
    point.Modify(QRTMathPoint2Df(4, 2));
    // The star adds nothing to the box, which is just the point.
    EXPECT_THAT(GetSides(point), ElementsAre(4, 4, 2, 2));
}

TEST_F(Reps2D, ImagesStayTransparentWhereverTheyGo)
{
    struct View : Counter
    {
        using Counter::Counter;
        void DrawDynamicGP(QRTDynamicGP& primitive) override
        {
            QRTPixelImage* image;
            int x, y;
            // The cast holds because the only rep drawn into this view has an image as its
            // primitive.
            static_cast<QRT2DImagePixelGP&>(primitive).Get(&position, &image, &alphaMode, &x, &y);
        }
        float* position = nullptr;
        int alphaMode = 0;
    } view(support);
    const float here[] = {1, 2}, there[] = {3, 4};
    QRT2DImagePixelRep rep(here, QRTMake<QRTPixelImage>(3, 2, QRTPixelsRGBA).Get(), 0, 0, 0, 0);
    rep.SetAlphaMode(1);
    // Moving comes after the alpha mode on purpose: it must not set the mode back.
    rep.Modify(there);
    rep.DrawShading(view, 0);
    ASSERT_TRUE(view.position);
    EXPECT_EQ(view.position[0], there[0]);
    EXPECT_EQ(view.alphaMode, 1);
}

/// Of a fixed size, which stand upright in all groups.
TEST_F(Reps2D, HighlightsFrameImagesWhereTheyStand)
{
    struct View : Counter
    {
        using Counter::Counter;
        // Unlike the other renders, this one passes a viewpoint, which an image of fixed size
        // needs to find its corners.
        void DrawDynamicGP(QRTDynamicGP& primitive) override { primitive.ImmediateDraw(*this, &viewpoint, nullptr); }
        void ImmediateDraw2DPolygon(const float* points, int count, int, int, const int*, const int*, const int*,
                                    TessFlag) override
        {
            for (int i = 0; i < count; ++i) {
                // The corners arrive in the coordinates of the group; this brings them back to
                // what the viewer sees. Rounding removes the small errors of the inversion.
                const QRTMathPoint2Df seen = viewpoint.GetInverseMatrix() * QRTMathPoint2Df(points + 2 * i);
                for (const float number : {seen.x, seen.y})
                    corners.push_back(static_cast<int>(std::lround(number)));
            }
        }
        QRT2DViewpoint viewpoint;
        std::vector<int> corners;
    } view(support);
    const QRT3x3Matrix group({0, 2}, {-0.5f, 0}, {30, 40});
    // The viewpoint takes the inverse of the group's matrix, as if the rep hung below that group.
    view.viewpoint *= group.GetInvertedMatrix();
    const float place[] = {0, 0};
    QRT2DImagePixelRep rep(place, QRTMake<QRTPixelImage>(20, 10, QRTPixelsRGBA).Get(), QRT2DImagePixelGP::FixedSize, 5,
                           6, 0);
    QRTRepPath path;
    rep.DrawPath(view, 0, path);
    // The group moves (0, 0) to (30, 40), and the shift of 5 and 6 leads to (35, 46). From there
    // the frame is 20 by 10 and upright, although the group turns and stretches.
    EXPECT_THAT(view.corners, ElementsAre(35, 46, 55, 46, 55, 56, 35, 56));
}

TEST_F(Reps2D, CustomRepsHandPrimitivesBack)
{
    QRTGraphicAttributeSet red, hidden;
    red.SetColor(7);
    hidden.SetShowMode(1);
    QRT2DCustomRep custom(MakeLine(), red);
    custom.AddGP(MakeLine(), hidden);
    EXPECT_EQ(custom.GetAttribut(2).GetColor(), 7u) << "outside of the list the first one";
    EXPECT_EQ(custom.GetGP(-1), nullptr);
    custom.DrawShading(render, 0);
    EXPECT_EQ(render.lines, 1);
    render.showSpace = 0;
    custom.DrawShading(render, 0);
    // The count goes on from the first drawing: 1 + 2 = 3, so the hidden space takes both lines
    // here.
    EXPECT_EQ(render.lines, 3) << "hidden ones too";

    const auto first = QRTRef<QRTGraphicPrimitive>::Take(custom.GetGP(0));
    // Removal goes by address, not by place in the list; one of the two lines stays.
    custom.RemoveGP(first.Get());
    EXPECT_EQ(custom.GetGPSize(), 1);
}

TEST_F(Reps2D, FencesSayWhetherTheirBorderShows)
{
    const float triangle[] = {0, 0, 1, 0, 0, 1};
    QRT2DScissorBagRep fence(3, triangle, 0);
    // Slot 0 of the polygon holds the number of points, negative while the border is invisible.
    // The coordinates follow, so slot 5 is the x of the third point.
    EXPECT_EQ(fence.GetScissorPolygon()[0], -3);
    fence.SetBorderVisible(1);
    EXPECT_EQ(fence.GetScissorPolygon()[0], 3);
    const QRT2DScissorBagRep copy(fence);
    EXPECT_EQ(const_cast<QRT2DScissorBagRep&>(copy).GetScissorPolygon()[5], 0);

    QRTRepPath path;
    fence.DrawPath(render, 0, path);
    EXPECT_EQ(render.fences, "") << "not active";
    fence.ActivateScissor(1);
    fence.DrawPath(render, 0, path);
    EXPECT_EQ(render.fences, "()");
    fence.SetPolygon(0, nullptr, 1);
    fence.DrawPath(render, 0, path);
    // The string isn't cleared, so the same "()" as before means that this drawing added no fence.
    EXPECT_EQ(render.fences, "()") << "no polygon";
}

TEST_F(Reps2D, AreasWithHolesShowTheirFillingOrTheirOutlines)
{
    const float squares[] = {0, 0, 10, 0, 10, 10, 0, 10, 2, 2, 4, 2, 4, 4, 2, 4};
    const int sizes[] = {4, 4};
    struct Case
    {
        int mode, areas, outlines;
    };
    // Mode 0 draws one outline for each of the two contours, mode 1 a single area with its hole,
    // and mode 2 both.
    for (const auto& [mode, areas, outlines] : {Case{0, 0, 2}, {1, 1, 0}, {2, 1, 2}}) {
        QRT2DPerforatedPolygonRep rep(2, sizes, squares, mode);
        render.areas = render.outlines = 0;
        rep.DrawShading(render, 0);
        EXPECT_EQ(render.areas, areas) << mode;
        EXPECT_EQ(render.outlines, outlines) << mode;
        // The hole lies inside the outer contour and has no influence on the box, whatever the
        // mode.
        EXPECT_THAT(GetSides(rep), ElementsAre(0, 10, 0, 10)) << mode;
    }

    QRT2DPerforatedPolygonRep rep(2, sizes, squares, 2), read;
    rep.SetGraphicMaterial(new QRTGraphicMaterial); // which ends with the filling
    QRTStreamer stream;
    rep.StreamPerforatedPolygon(stream);
    stream.Reset();
    read.UnStreamPerforatedPolygon(stream);
    render.areas = render.outlines = 0;
    read.DrawShading(render, 0);
    EXPECT_EQ(render.areas, 1);
    // The rep was built with mode 2, but what comes back from this stream draws as mode 1 does.
    EXPECT_EQ(render.outlines, 0);
}

TEST_F(Reps2D, PlanesInSpaceTakeDrawingsAndPlaceThem)
{
    auto* const drawing = new QRT2DBagRep;
    drawing->AddChild(*new QRT2DLineRep(QRTMathPoint2Df(0, 0), QRTMathPoint2Df(6, 8)));
    QRT2DTo3DRep plane(drawing, QRTMathPointf(5, 0, 0), QRTMathDirectionf(0, 1, 0), QRTMathDirectionf(0, 0, 1),
                       QRT2DTo3DRep::Fixed);
    EXPECT_EQ(plane.AddChild(*drawing), E_FAIL) << "it is there already";
    // The axes of the drawing become y and z in space, starting from (5, 0, 0): 1 along the first
    // and 2 along the second give (5, 1, 2).
    EXPECT_EQ(*plane.GetMatrix() * QRTMathPointf(1, 2, 0), QRTMathPointf(5, 1, 2));
    // The drawing covers 0 to 6 and 0 to 8. Its centre (3, 4) lands at (5, 3, 4), and half its
    // diagonal is 5.
    EXPECT_EQ(plane.GetBoundingElement().GetCenter(), QRTMathPointf(5, 3, 4));
    EXPECT_GE(plane.GetBoundingElement().GetRadius(), 5);

    plane.SetStaticMode(QRT2DTo3DRep::FacesViewer);
    EXPECT_EQ(plane.GetBoundingElement().GetCenter(), QRTMathPointf(5, 0, 0)) << "it may turn to any side";
    // The sphere is now around the origin of the plane, and the farthest corner (6, 8) is 10 away
    // from it.
    EXPECT_GE(plane.GetBoundingElement().GetRadius(), 10);
    EXPECT_EQ(plane.IsUVMeshToCompute(), 0);
    // The drawing is taken out before it ends, so the plane, which lives on to the end of the
    // test, doesn't keep it as a child.
    plane.RemoveChild(*drawing);
    drawing->Destroy();
}

TEST_F(Reps2D, PlanesFaceTheScreenOrTheEye)
{
    struct View : Counter
    {
        using Counter::Counter;
        QRT3DViewpoint* Get3DViewpoint() const override { return camera; }
        QRT3DViewpoint* camera = nullptr;
    } view(support);
    QRT3DViewpoint camera;
    camera.Set({0, 0, 10}, QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    view.camera = &camera;
    view.SetViewMode(QRTViewMode::Shading, 1);
    QRT2DTo3DRep plane(nullptr, {3, 0, 6}, QRTMathDirectionf(0, 1, 0), QRTMathDirectionf(0, 0, 1),
                       QRT2DTo3DRep::FacesViewer);
    // Mode 0 keeps the plane parallel to the screen: 5 along x leads from (3, 0, 6) to (8, 0, 6).
    // Mode 1 turns it to the eye at (0, 0, 10), which lies at (-3, 0, 4) from its origin. The x
    // axis at right angles to that is (4, 0, 3) / 5, and 5 along it leads to (7, 0, 9).
    for (const auto& [spherical, end] : {std::pair{0, QRTMathPointf(8, 0, 6)}, {1, QRTMathPointf(7, 0, 9)}}) {
        plane.SetSphericalMode(spherical);
        plane.DrawShading(view, 0);
        EXPECT_LT((*plane.GetMatrix() * QRTMathPointf(5, 0, 0) - end).Length(), 1e-5);
    }
    // The mirror swaps left and right, so the plane's x axis must flip to (-4, 0, -3) / 5 to look
    // right again, while y stays upright. The spherical mode is still 1 from the last pass of the
    // loop.
    camera *= QRT4x4Matrix({-1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0});
    plane.DrawShading(view, 0);
    EXPECT_LT((*plane.GetMatrix() * QRTMathPointf(5, 2, 0) - QRTMathPointf(-1, 2, 3)).Length(), 1e-5)
        << "below a group that mirrors it can be read, too";
}
