// A rectangle drawn in a perspective view: what it frames fills the view, wherever the target was.

#include "Hand.h"

#include "navigation/QRTBasic3DViewpointEditor.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCuboidRep.h"
#include "system/QRTRef.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

/// Depths count from the eye.
struct Block
{
    // The front face stands at this depth; the test turns it into z = -depth, because the eye
    // starts at the origin looking down -z.
    float left, right, low, high, depth;
    float rise = 0; // its top lies so much farther away
};

} // namespace

TEST(FramedArea, FillsTheView)
{
    // Part is the share of the view the drag covers: 200 of 1000 pixels across and 100 of 500
    // down, so 0.2 both ways.
    constexpr float Width = 1000, Height = 500, Focus = 1000, Part = 0.2f;
    const Block wall{-5000, 5000, -5000, 5000, 5000};
    const struct
    {
        const char* what;
        std::vector<Block> scene;
        // For the sloping ground this is the depth at y = 0: it starts 500 away at y = -100 and
        // gains 1000 up to y = 100, so 1000 in the middle.
        float depth; // of what is framed
    } cases[] = {
        {"nothing", {}, Focus},
        {"a screw on a block round the target", {{-500, 500, -500, 500, 500}, {-10, 10, -10, 10, 480}}, 480},
        {"what lies far behind the target", {wall}, 5000},
        {"a frame, not what is seen through it",
         {wall, {-60, -30, -30, 30, 500}, {30, 60, -30, 30, 500}, {-60, 60, -30, -15, 500}, {-60, 60, 15, 30, 500}},
         500},
        {"what is seen past a cable", {wall, {24, 28, -1000, 1000, 300}}, 5000},
        {"a ground in its middle", {{-5000, 5000, -100, 100, 500, 1000}}, 1000},
        {"a mast beside its middle", {{24, 28, -1000, 1000, 300}}, 300},
    };
    GivePlainWindowsToViewers();
    for (const auto& [what, blocks, depth] : cases) {
        const auto viewer = QRTMake<QRTViz3DViewer>("Area", int(Width), int(Height));
        viewer->Create(nullptr);
        QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
        view.SetGravityMode(QRTGravityOff);
        view.SetFocus(Focus);
        view.Set({0, 0, 0}, QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
        auto* const scene = new QRT3DBagRep;
        for (const Block& b : blocks)
            scene->AddChild(*QRT3DCuboidRep::CreateRep({b.left, b.low, -b.depth}, {b.right - b.left, 0, 0},
                                                       {0, b.high - b.low, -b.rise}, {0, 0, -5}, 63));
        viewer->AddRep(scene);
        const auto editor = QRTRef<QRTBasic3DViewpointEditor>::Take(
            new QRTBasic3DViewpointEditor("Area", view, QRTBasic3DViewpointEditorMode::ZoomArea));
        Hand hand(*editor, *viewer);
        // The rectangle's middle is (500, 250), the middle of the window, so the eye should move
        // straight ahead and only z needs checking.
        hand.Drag({400, 200}, {600, 300});
        // The checks want the view where the animation ends, not where it starts.
        viewer->AbortAllAnimations(1);
        // To fill the view, a part of 0.2 must be seen from 0.2 of its distance. For the screw at
        // 480 that leaves 96, and the eye has moved 384.
        EXPECT_NEAR(view.GetFocusDistance(), Part * depth, 0.02f * depth) << what;
        EXPECT_NEAR(-view.GetOrigin().z, (1 - Part) * depth, 0.02f * depth) << what;
        // The scene is taken out of the viewer before it is destroyed, as the viewer lives until
        // the end of the loop body.
        viewer->RemoveRep(scene);
        scene->Destroy();
    }
}
