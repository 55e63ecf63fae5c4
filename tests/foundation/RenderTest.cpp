/*
 * Drives the common base of renders through Pen, which notes the colors it is told to set and can
 * pose as one render of several. The fixture has a 400 by 400 support and a camera at z = 100 that
 * looks at the origin. Leaf puts its layer number into a list shared by all leaves, so a test can
 * tell which reps a draw reached.
 */
#include "clipping/QRTVisLayerFilter.h"
#include "foundation/QRTRepRender.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "looks/Inheritance.h"
#include "looks/ViewModes.h"
#include "reps3d/QRT3DRep.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gmock/gmock.h>

// What renders of every kind have from their bases: looks that groups lend, modes, detail, and which reps they visit.

namespace {

class Pen : public QRTRepRender
{
public:
    using QRTRepRender::QRTRepRender;

    void SetForeground(const int& index) override { _calls += " color " + std::to_string(index); }
    int IsMultiThreadMode() const override { return isOneOfMany; }

    std::string Take() { return std::exchange(_calls, {}); }
    std::string Inherit(const QRTGraphicAttributeSet* look, int mode)
    {
        InheritAttributes(look, mode);
        return Take();
    }

    bool isOneOfMany = false;

private:
    std::string _calls;
};

/// Tells its layer when it is drawn.
struct Leaf : QRT3DRep
{
    void DrawShading(QRTRender& render, int inside) override
    {
        if (OkToDraw(render, &inside))
            drawn.push_back(GetLayerNumber());
    }
    static inline std::vector<int> drawn;
};

struct Renders : testing::Test
{
    Renders()
    {
        camera.Set(QRTMathPointf(0, 0, 100), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
        camera.SetFocus(100);
        camera.CreateViewport(400, 400, 4, 1);
    }

    QRTSupport support{400, 400, nullptr};
    Pen pen{support};
    QRT3DViewpoint camera;
    const QRT3DBoundingSphere ball{QRTMathPointf(0, 0, 0), 1, 0};
};

} // namespace

TEST_F(Renders, TakeTheLookOfTheOutermostGroup)
{
    using namespace QRTInheritance;
    QRTGraphicAttributeSet outer, inner;
    outer.SetColor(7);
    inner.SetColor(9);

    EXPECT_THAT(pen.Inherit(&outer, Color), testing::EndsWith("color 7"));
    EXPECT_EQ(pen.Inherit(&inner, Color), "");
    // The highlight sets 251 over the 7 that the outer group lent, and ending it sets 7 again. The
    // 9 of the inner group is not set when that group begins or ends.
    EXPECT_THAT(pen.Inherit(&inner, Highlight), testing::HasSubstr("color 251")) << "above any colour";
    EXPECT_EQ(pen.HighlightInheritance(), 1);
    EXPECT_EQ(pen.Inherit(&inner, End(Highlight)), " color 7");
    EXPECT_EQ(pen.Inherit(&inner, End(Color)), "");
    EXPECT_EQ(pen.ColorInheritance(), 1);
    EXPECT_EQ(pen.Inherit(nullptr, End(Color)), "");
    pen.InheritAttributes(&outer, End(Color));
    EXPECT_EQ(pen.ColorInheritance(), 0);
}

TEST_F(Renders, LeaveThe2DModeWhenTheLastOneUnlocksIt)
{
    pen.Set2DModeState(1);
    pen.Set2DModeState(0);
    // Both settings count, the one to 0 as well, so it takes two unlocks to leave the mode.
    pen.Unlock2DMode();
    EXPECT_EQ(pen.Get2DModeState(), 1);
    pen.Unlock2DMode();
    EXPECT_EQ(pen.Get2DModeState(), 0);
}

TEST_F(Renders, TakeTheLevelOfDetailThatTheSupportWants)
{
    const float sags[9] = {};
    _QRTOGLDrawMode mode;
    // The level stands in the bits from 12 up. It is 7, which fits nine levels; with four levels
    // the answer is held to 3.
    mode.bits = 1 | 7 << 12;
    support.SetOGLRenderDrawMode(mode);
    EXPECT_EQ(pen.Get3DLODNumber(ball, 9, sags), 7);
    EXPECT_EQ(pen.Get3DLODNumber(ball, 4, sags), 3) << "the last one";
}

TEST_F(Renders, MeasurePixelsWhereTheyStand)
{
    camera.SetProjectionType(QRTPerspectiveProjection);
    camera.CreateViewport(400, 400, 4, 1);
    pen.BeginDraw(camera);
    const float near = pen.GetPixelFromModelRatio(QRTMathPointf(0, 0, 50));
    // This point is 100 away from the camera and the one before 50, so a pixel covers twice the
    // length here.
    EXPECT_FLOAT_EQ(pen.GetPixelFromModelRatio(QRTMathPointf(0, 0, 0)), 2 * near);
    EXPECT_TRUE(pen.IsDrawable(0.f, 0.f, 0.f));
    EXPECT_FALSE(pen.IsDrawable(1e5f, 0.f, 0.f));

    QRTRender* const moved = pen.PushMatrix(QRT4x4Matrix(QRTMathVectorf(10, 0, 0)));
    // Moving the model by 10 shows as a camera at -10 in model coordinates. The matrix acts on the
    // returned render alone, which PopMatrix takes back before EndDraw.
    EXPECT_FLOAT_EQ(moved->Get3DViewpoint()->GetOrigin().x, -10);
    EXPECT_FLOAT_EQ(pen.Get3DViewpoint()->GetOrigin().x, 0);
    pen.PopMatrix(moved);
    pen.EndDraw(camera);
}

TEST_F(Renders, FilterTheMainViewAlone)
{
    Leaf reps[3];
    int layer = 5;
    for (Leaf& rep : reps) {
        rep.SetBoundingElement(ball);
        rep.SetLayerNumber(layer++);
        camera.AddRep(&rep);
    }
    unsigned char shown[1024];
    std::ranges::fill(shown, 1);
    shown[6] = 0;
    QRTVisFilter* const filter = QRTVisLayerFilter::Create(shown, QRTLayersReplace);
    pen.AddFilterForMainViewpoints(filter);
    pen.AddFilterForMainViewpoints(filter);
    // The test gives up its own reference; the 1 that is left is the pen's, though the filter was
    // added twice.
    EXPECT_EQ(filter->Release(), 1u) << "kept once";

    const auto draw = [&] {
        list<QRTViewpoint> views;
        views.Append(&camera);
        pen.Draw(views, 0, 0);
        return std::exchange(Leaf::drawn, {});
    };
    EXPECT_THAT(draw(), testing::ElementsAre(5, 6, 7));
    // Layer 6 drops out only after this, since the filter applies to main viewpoints.
    camera.SetMain3DViewpoint(1);
    EXPECT_THAT(draw(), testing::ElementsAre(5, 7));
    pen.isOneOfMany = true;
    EXPECT_THAT(draw(), testing::ElementsAre()) << "it has no share yet";
    // The reps are locals and end before the camera of the fixture, so they must be taken out of
    // it.
    for (Leaf& rep : reps)
        camera.RemoveRep(&rep);
}
