// What the hand does in drawings, and what it asks of the host there.
#include "input/QRTViewerEvent.h"
#include "mathematics/QRTMathPlane.h"
#include "mathematics/QRTMathTransformation.h"
#include "picking/QRTPickPath.h"
#include "reps2d/QRT2DBagRep.h"
#include "support/PlainWindow.h"
#include "support/QRTWindowsDrawingArea.h"
#include "viewers/QRT2DIndicator.h"
#include "viewers/QRT2DManipulator.h"
#include "viewers/QRTMouseDevice.h"
#include "viewers/QRTTransformationIndicate.h"
#include "viewers/QRTViz2DViewer.h"
#include "viewers/QRTVizContextualMenuHandler.h"
#include "viewers/QRTVueNotification.h"
#include "viewers/ToldSteps.h"
#include "viewers/ViewPixels.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <numbers>

namespace {

/// A hand that goes to points of the sheet.
struct HandsOnASheet : testing::Test
{
    // The plain windows are given out before the viewer is made, so that Create opens one of them.
    // The event keeps pointing at the mouse and the path beside it: changing the mouse between two
    // calls changes what the same event says.
    HandsOnASheet()
    {
        GivePlainWindowsToViewers();
        viewer = QRTMake<QRTViz2DViewer>("Sheet", 400, 300);
        viewer->Create(nullptr);
        viewpoint = viewer->GetMain2DViewpoint();
        path.SetViewpoint(viewpoint);
        event.SetVizViewer(viewer.Get());
    }

    // Projects the place with the viewpoint as it is now, so it has to be asked again once the
    // view has changed. The returned event is the same object each time, and a second call
    // overwrites the position of the first.
    QRTViewerEvent* At(const QRTMathPoint2D& place)
    {
        mouse.position = QRTInternal::GetPixel(*viewer, *viewpoint, QRTMathPointf(float(place.x), float(place.y), 0));
        return &event;
    }

    /// Presses at the first place, and goes through the others.
    void Drag(QRTManipulator& manipulator, std::initializer_list<QRTMathPoint2D> way)
    {
        manipulator.Preactivate(At(*way.begin()), nullptr);
        manipulator.Activate(&event, nullptr);
        manipulator.BeginManipulate(&event, nullptr);
        // The first place is skipped by its address and not by its value, so a way that comes back
        // to its start still gets that step. The release happens where the last step left the
        // mouse.
        for (const QRTMathPoint2D& place : way)
            if (&place != way.begin())
                manipulator.Manipulate(At(place), nullptr);
        manipulator.EndManipulate(&event, nullptr);
        manipulator.EndActivate(&event, nullptr);
    }

    ToldSteps father;
    QRTRef<QRTViz2DViewer> viewer;
    QRT2DViewpoint* viewpoint;
    QRTPickPath path;
    QRTMouseEvent mouse;
    QRTViewerEvent event{&mouse, &path};
};

double GetDifference(const QRTMathTransformation2D& a, const QRTMathTransformation2D& b)
{
    // Six coefficients hold the 2x2 matrix and the shift. The largest single difference counts, so
    // signs can't cancel out.
    double left[6], right[6], largest = 0;
    a.GetCoef(left);
    b.GetCoef(right);
    for (int i = 0; i < 6; ++i)
        largest = std::max(largest, std::abs(left[i] - right[i]));
    return largest;
}

} // namespace

TEST_F(HandsOnASheet, MoveAndTurnThings)
{
    using Mover = QRT2DManipulator;
    const QRTMathTransformation2D quarterTurn({0, 0}, std::numbers::pi / 2);
    // Along x the way ends at (5, -1), of which (5, 0) is left; freely both parts count. About the
    // origin, (10, 0) to (10, 10) turns by 45 degrees and (0, 20) by another 45, although the
    // distance grows from 10 to 20.
    const struct
    {
        const char* what;
        Mover::ManipulationStyle style;
        std::vector<QRTMathPoint2D> way;
        QRTMathTransformation2D whole;
    } cases[] = {
        {"along x", Mover::AlongDirection, {{0, 0}, {3, 4}, {5, -1}}, QRTMathTransformation2D(QRTMathVector2D(5, 0))},
        {"freely", Mover::Freely, {{0, 0}, {3, 4}, {5, -1}}, QRTMathTransformation2D(QRTMathVector2D(5, -1))},
        {"about a point", Mover::AroundPoint, {{10, 0}, {10, 10}, {0, 20}}, quarterTurn},
    };
    for (const auto& c : cases) {
        auto* const mover = new Mover(&father, "Mover", nullptr, c.style, c.style);
        QRTMathTransformation2D whole;
        father.onEvent = [&](QRTNotification& told) {
            // A notification without a transformation gives null and is passed over. Take adopts
            // the reference that the mover hands out.
            const auto step =
                QRTRef<QRTTransformation2DNotification>::Take(static_cast<QRTTransformation2DNotification*>(
                    mover->SendCommandSpecificObject(QRTTransformation2DNotification::ClassName(), &told)));
            if (step)
                whole = step->GetTransformation() * whole;
        };
        Drag(*mover, {c.way[0], c.way[1], c.way[2]});
        EXPECT_LT(GetDifference(whole, c.whole), 1e-3) << c.what;
        EXPECT_LT(GetDifference(QRTMathTransformation2D(QRTMathAxis2D(), mover->GetPosition()), c.whole), 1e-3)
            << c.what;
        // The hook refers to locals of this round, so it goes before they do and before the mover
        // ends.
        father.onEvent = {};
        mover->Destroy();
    }
}

TEST_F(HandsOnASheet, ChangeFromTurningToMovingWithoutAJump)
{
    // The first style holds for a plain drag and the second while the other button is down, as the
    // two halves of this test show.
    auto* const mover =
        new QRT2DManipulator(&father, "Mover", nullptr, QRT2DManipulator::Freely, QRT2DManipulator::AroundPoint);
    mover->Preactivate(At({10, 0}), nullptr);
    mover->Activate(&event, nullptr);
    mover->BeginManipulate(&event, nullptr);
    mouse.combination = QRTMouseEvent::FirstOtherButton;
    mover->Manipulate(At({0, 30}), nullptr); // farther from the point that it turns about than it was taken
    const QRTMathPoint2D turned = mover->GetPosition().GetOrigin();
    mouse.combination = 0;
    // The place is the same and just the button is let go, so a shift of the origin here would be
    // the jump.
    mover->Manipulate(&event, nullptr);
    EXPECT_LT(turned.DistanceTo(mover->GetPosition().GetOrigin()), 1e-3);
    // From (0, 30) to (5, 30) is a way of 5, which the origin has to follow one to one after the
    // turn.
    mover->Manipulate(At({5, 30}), nullptr);
    EXPECT_NEAR(turned.DistanceTo(mover->GetPosition().GetOrigin()), 5, 1e-3);
    mover->EndManipulate(&event, nullptr);
    mover->EndActivate(&event, nullptr);
    mover->Destroy();
}

TEST_F(HandsOnASheet, ShowAMotionOverEmptySpace)
{
    // The way is (0, 0), (2, 3), (5, 3). Scaling is one plus the shift on each axis: (3, 4), then
    // (6, 4), so the last step is 6/3 = 2 by 4/4 = 1. Turning takes the shift as a complex number
    // plus one: (6 + 3i) / (3 + 3i) = 1.5 - 0.5i, a turn back that also stretches.
    const struct
    {
        const char* what;
        IndicationStyle style;
        QRTMathTransformation2D indication, lastStep;
    } cases[] = {
        {"moved", QRTIndicateTranslation, QRTMathTransformation2D(QRTMathVector2D(5, 3)),
         QRTMathTransformation2D(QRTMathVector2D(3, 0))},
        {"scaled", QRTIndicateScaling, {{{6, 0}, {0, 4}}, {0, 0}}, {{{2, 0}, {0, 1}}, {0, 0}}},
        {"turned", QRTIndicateTurning, {{{6, 3}, {-3, 6}}, {0, 0}}, {{{1.5, -0.5}, {0.5, 1.5}}, {0, 0}}},
    };
    for (const auto& c : cases) {
        auto* const indicator = new QRT2DIndicator(&father, "Indicator", *viewpoint, c.style, c.style);
        QRTMathTransformation2D step;
        father.onEvent = [&](QRTNotification& told) {
            auto* const motion = static_cast<QRTVueNotification&>(told).GetDataNotification();
            // Overwritten and not multiplied, so after the drag it holds the last motion told,
            // while GetIndication holds the whole.
            if (motion && motion->IsAKindOf(QRTTransformationIndicate::MetaObject()))
                step = static_cast<QRTTransformationIndicate*>(motion)->GetTransformation();
        };
        Drag(*indicator, {{0, 0}, {2, 3}, {5, 3}});
        EXPECT_LT(GetDifference(indicator->GetIndication(), c.indication), 1e-3) << c.what;
        EXPECT_LT(GetDifference(step, c.lastStep), 1e-3) << c.what;
        father.onEvent = {};
        indicator->Destroy();
    }
}

TEST_F(HandsOnASheet, OpenTheMenuOfTheHost)
{
    // The viewer leaves opening and closing to this handler, which has to call Context and
    // EndContext on the manipulator itself; filling is asked for in between. The father is told of
    // the end but not of the opening.
    struct Menu : QRTVizContextualMenuHandler
    {
        void HandleContext(QRTManipulator* manipulator, QRTDevice* device) override
        {
            asked += "open ";
            manipulator->Context(device->GetCurrentEvent(), nullptr);
        }
        void HandleEndContext(QRTManipulator* manipulator, QRTDevice* device) override
        {
            asked += "close";
            manipulator->EndContext(device->GetCurrentEvent(), nullptr);
        }
        void HandleSendContext(QRTManipulator*, QRTNotification*) override { asked += "fill "; }
        std::string asked;
    } menu;
    viewer->SetContextualMenuHandler(&menu);
    auto* const manipulator = new QRTManipulator(&father, "Part", nullptr);
    QRTMouseDevice* const device = viewer->GetMouseDevice();
    viewer->Preactivate(manipulator, device);
    viewer->Context(manipulator, device);
    EXPECT_EQ(manipulator->GetInteractiveState(), QRTManipInContext);
    viewer->EndContext(manipulator, device);
    EXPECT_EQ(menu.asked, "open fill close");
    EXPECT_EQ(father.Take(), "Preactivate EndContext");
    manipulator->Destroy();
}

TEST_F(HandsOnASheet, AreDescribedToAssistiveTools)
{
    QRTAccessibleImpl& described =
        static_cast<QRTGraphicWindow*>(viewer->GetSupport())->GetDrawingArea()->GetAccessible();
    // Children are asked for by number, in a VARIANT of type VT_I4; the string further down is
    // refused with E_INVALIDARG.
    const auto number = [](std::int32_t value) {
        VARIANT variant{};
        variant.vt = VT_I4;
        variant.lVal = value;
        return variant;
    };
    const struct
    {
        int child;
        const char16_t* name;
        int role;
    } cases[] = {{0, u"Parent", 10}, {3, u"Gamin", 40}};
    for (const auto& c : cases) {
        BSTR name = nullptr;
        VARIANT role{};
        EXPECT_EQ(described.get_accName(number(c.child), &name), S_OK);
        EXPECT_EQ(std::u16string(name), c.name);
        SysFreeString(name);
        EXPECT_EQ(described.get_accRole(number(c.child), &role), S_OK);
        EXPECT_EQ(role.lVal, c.role);
    }
    VARIANT text{};
    text.vt = VT_BSTR;
    BSTR name = nullptr;
    EXPECT_EQ(described.get_accName(text, &name), E_INVALIDARG);
    described.ChangFocus(10, 20, 100, 50);
    std::int32_t left, top, width, height;
    EXPECT_EQ(described.accLocation(&left, &top, &width, &height, number(0)), S_OK);
    EXPECT_EQ(width, 100);
    EXPECT_EQ(height, -50);
}

/// The drawing of a part lies on the part.
TEST_F(HandsOnASheet, FindThingsInSpaceWhereTheDrawingHasThem)
{
    // Sheet x runs along model y and sheet y along model z, from (1, 2, 3): the point (25, -7)
    // lies at (1, 27, -4).
    const QRTMathPlane plane({1, 2, 3}, QRTMathVector(0, 1, 0), QRTMathVector(0, 0, 1));
    viewer->SetPlane(plane);
    // The changes add up, each on top of the earlier ones. The first does nothing, so that
    // SetPlane is tested alone. The index in the message tells after which of them the two views
    // parted.
    const std::function<void()> steps[] = {
        [] {},
        [&] {
            viewpoint->SetOrigin({30, -20});
        },
        [&] { viewer->ReframeOn(0, 60, 10, 50); },
        [&] { viewer->Resize(500, 200); },
        [&] { viewpoint->SetAnchor(QRT2DViewpoint::Left); },
    };
    for (const auto& step : steps) {
        step();
        for (const QRTMathPoint2Df& point : {QRTMathPoint2Df(0, 0), QRTMathPoint2Df(25, -7)}) {
            const QRTMathPoint2Df drawn = viewer->GetPixelCoordinates(point),
                                  seen = QRTInternal::GetPixel(*viewer, *viewer->GetMain3DViewpoint(),
                                                               {1, 2 + point.x, 3 + point.y});
            EXPECT_NEAR(seen.x, drawn.x, 0.1) << &step - steps;
            EXPECT_NEAR(seen.y, drawn.y, 0.1) << &step - steps;
        }
    }
}
