// A frame of a scene that stays as it is takes as many allocations as the one before, however large the scene.
#include "Allocations.h"
#include "support/PlainWindow.h"

#include "frames/QRTFrameManager.h"
#include "frames/QRTVisualizationScheduler.h"
#include "picking/QRTPickPathList.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "system/QRTProcess.h"
#include "system/QRTRef.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

namespace {

constexpr std::size_t LargeBlock = 4096;

QRT3DRep* MakeTriangle(float x)
{
    // The triangle names each corner by the place of its first coordinate in points, so the second
    // corner is 3, not 1.
    const float points[] = {x, 0, 0, x + 1, 0, 0, x, 1, 0}, normal[] = {0, 0, 1};
    const int triangle[] = {0, 3, 6};
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::SolidType);
    auto* const face =
        new QRT3DFaceGP(points, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1);
    auto* const rep = new QRT3DCustomRep(face, look);
    // The farthest corner is 1 away from this centre, so a radius of 2 encloses the triangle.
    rep->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(x, 0, 0), 2, 0));
    return rep;
}

// Draws the scene six times and answers with the allocations of the last frame, so what the five
// before it allocate once and keep doesn't count.
int CountInASteadyFrame(int leafCount)
{
    auto* const scene = new QRT3DBagRep;
    for (int i = 0; i < leafCount; ++i) {
        auto* const bag = new QRT3DBagRep;
        bag->AddChild(*MakeTriangle(0));
        // Rows of 100: leaf 250 stands at x = 50, y = 2. With 10,000 leaves the camera at (50, 50)
        // looks at the middle of a square.
        bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(i % 100, i / 100, 0)));
        scene->AddChild(*bag);
    }
    int count = 0;
    {
        auto* const camera = new QRT3DViewpoint(QRTMathPointf(50, 50, 200), QRTMathDirectionf(0, 0, -1),
                                                QRTMathDirectionf(0, 1, 0), 1, 1000, QRTPerspectiveProjection, 200);
        camera->AddRep(scene);
        const auto window = QRTMake<PlainWindow>(1000, 1000);
        window->AddViewpoint(camera, 1);
        window->Create(nullptr);
        QRTVisualizationScheduler& scheduler = *QRTVisualizationScheduler::GetInstance();
        constexpr int WarmUp = 5;
        for (int frame = 0; frame <= WarmUp; ++frame) {
            // Set back before the request, so that both the request and the drawing of this frame
            // are counted.
            allocationCount = 0;
            scheduler.DrawRequest(window.Get());
            // One request may need several jobs. The frame is complete when the manager holds none
            // any more.
            while (scheduler.GetFrameManager()->HasFrames())
                scheduler.DoDrawJob();
            count = allocationCount;
        }
    }
    // The scene outlives the block above, at whose end the reference to the window is given up.
    scene->Destroy();
    return count;
}

} // namespace

TEST(Frames, TakeNoMoreMemoryForLargerScenes)
{
    const int small = CountInASteadyFrame(10);
    // Without this, a counter that stands still at 0 would pass the comparison below.
    EXPECT_GT(small, 0);
    constexpr int OfThreads = 20; // they don't meet in the same way each time
    EXPECT_LT(CountInASteadyFrame(10'000), small + OfThreads);
}

/// Whatever a frame or a pick lacked, the next one is as good as ever.
TEST(Frames, GoOnAfterMemoryHasRunOut)
{
    constexpr int PartCount = 5000, Size = 300;
    auto* const scene = new QRT3DBagRep;
    const auto window = QRTMake<PlainWindow>(Size, Size);
    auto* const camera = new QRT3DViewpoint(QRTMathPointf(50, 25, 200), QRTMathDirectionf(0, 0, -1),
                                            QRTMathDirectionf(0, 1, 0), 1, 1000, QRTPerspectiveProjection, 200);
    camera->AddRep(scene);
    window->AddViewpoint(camera, 1);
    window->Create(nullptr);
    const auto count = [&] {
        QRTPickPathList hits;
        // The loop below ends with 12 times 500, that is 6000 parts, so a limit of 10,000 cuts no
        // pick short.
        hits.SetMaxPickLimit(2 * PartCount);
        window->Pick(QRTPickNotOutside, Size / 2, Size / 2, Size / 2, Size / 2, hits, nullptr, nullptr, 0, 0);
        return hits.GetPathCount();
    };
    QRTSetLogHook([](const char*, const char*) {});
    smallestLimited = LargeBlock;
    int shown = 0;
    // The scene grows by 500 parts in each round, so lists that were long enough before have to
    // grow again, now with one large block more than the last time.
    for (int blocks = 0; blocks < 12; ++blocks) {
        for (int i = 0; i < PartCount / 10; ++i, ++shown) {
            auto* const place = new QRT3DBagRep;
            place->AddChild(*MakeTriangle(0));
            place->SetMatrix(QRT4x4Matrix(QRTMathVectorf(shown % 100, shown / 100, 0)));
            scene->AddChild(*place);
        }
        allocationsLeft = blocks;
        window->DrawSceneDirectly(nullptr, 0);
        // Drawing has used some of the budget, so the pick gets a full one of its own.
        allocationsLeft = blocks;
        const int hits = count();
        allocationsLeft = Plenty;
        // A pick that lacks memory may find nothing, but must not pass off a part of the hits as
        // all of them.
        EXPECT_TRUE(hits == 0 || hits == shown) << hits;
        // With memory back, one more frame has to make good whatever the poor one left out.
        window->DrawSceneDirectly(nullptr, 0);
        EXPECT_EQ(count(), shown);
    }
    // The limit and the hook are global and would reach into the tests that follow.
    smallestLimited = 0;
    QRTSetLogHook(nullptr);
    camera->RemoveRep(scene);
    scene->Destroy();
}
