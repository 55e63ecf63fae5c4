/*
 * Runs a rotation measure on a real viewer, once without and once with updates, and checks both
 * the camera and the figures it gives. The message loop has to run for the measure to advance, and
 * a callback counts its end. Afterwards the camera must be as far from the same target as before,
 * but seen from another side.
 */
#include "Boxes.h"

#include "system/QRTRef.h"
#include "viewers/QRTVisuRotatePerfo.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/QRTMessageLoop.h"

#include <gtest/gtest.h>

#include <memory>

/// The camera goes round its target, a step for each frame, until the frames are counted.
TEST(TurningView, IsMeasured)
{
    // Declared before the viewer and the measure, so it is destroyed after both and outlives the
    // object that calls it back.
    struct Listener : QRTEventSubscriber
    {
        void End(const char*, void*, QRTNotification*, void*, int) { ++ends; }
        int ends = 0;
    } listener;
    const auto viewer = QRTMake<QRTViz3DViewer>("Scene", 200, 150);
    QRT3DRep* const box = Boxes::MakePackedBox();
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    viewer->AddRep(box);
    viewer->Create(nullptr);
    viewer->Reframe();
    const auto turn = [](int count) {
        for (int i = 0; i < count; ++i)
            QRTMessageLoop::RunOnce(0);
    };
    turn(50);

    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    const auto measure = QRTMake<QRTVisuRotatePerfo>(viewer.Get());
    listener.AddCallback(measure.Get(), QRTVisuRotatePerfo::END_ROTATE_PERFO(), &Listener::End);
    for (const int withUpdates : {0, 1}) {
        const QRTMathPointf target = camera.GetTarget();
        const QRTMathVectorf before = camera.GetOrigin() - target;
        listener.ends = 0;
        measure->InitRotatePerfo(0, 10, QRTVisuRotatePerfo::Up, withUpdates, 0);
        measure->InitRotatePerfo(4, 10, QRTVisuRotatePerfo::Up, withUpdates, 0);
        EXPECT_EQ(camera.IsAnimated(), withUpdates);
        // At most 200 rounds of 5 loop passes, so a measure that does not end fails the test and
        // does not hang it.
        for (int i = 0; i < 200 && !listener.ends; ++i) {
            turn(5);
            if (!withUpdates)
                viewer->Draw();
        }
        EXPECT_EQ(listener.ends, 1);
        EXPECT_EQ(camera.IsAnimated(), 0);
        int frames, count;
        measure->GetValue(frames);
        EXPECT_EQ(frames, 5) << "the last one ends it";
        const QRTMathVectorf after = camera.GetOrigin() - target;
        EXPECT_NEAR(after.Length(), before.Length(), 0.01f);
        EXPECT_NEAR(camera.GetTarget().DistanceTo(target), 0, 0.01f);
        // Four steps make 40 degrees, about 0.7 radians, on a level circle; from a raised
        // viewpoint the angle between the two directions is smaller, hence the lower limit.
        EXPECT_GT(before.AngleTo(after), 0.5) << "four steps of 10 degrees, seen from above";
        QRTVizDuration* durations;
        measure->GetValues(durations, count);
        // The array comes from GetValues and is the caller's to delete.
        const std::unique_ptr<QRTVizDuration[]> owned(durations);
        EXPECT_GT(count, 1);
        EXPECT_STREQ(owned[0].GetName(), "Visualization Time");
    }
    measure->InitRotatePerfo(1000, 10, QRTVisuRotatePerfo::Sight, 1, 0); // and ends with it
    viewer->RemoveRep(box);
    box->Destroy();
}
