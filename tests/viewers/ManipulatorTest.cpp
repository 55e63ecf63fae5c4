// What manipulators tell their father, step by step, and how they end.
#include "viewers/ToldSteps.h"

#include "command/QRTApplication.h"
#include "foundation/QRTVizBaseManipulatorMediator.h"
#include "input/QRTViewerEvent.h"
#include "reps3d/QRT3DBagRep.h"
#include "support/PlainWindow.h"
#include "system/QRTCallbackManager.h"
#include "viewers/QRTDropNotification.h"
#include "viewers/QRTManipulator.h"
#include "viewers/QRTManipulatorNotification.h"
#include "viewers/QRTMouseDevice.h"
#include "viewers/QRTMultiSel.h"
#include "viewers/QRTTransformationNotification.h"
#include "viewers/QRTVizViewer.h"

#include <gtest/gtest.h>

namespace {

using Step = MInfo (QRTManipulator::*)(QRTNotification*, QRTManipulator*);

// Gives each test a manipulator whose father notes the steps it is told, so that a test can
// compare them as one string; Take returns the string and empties it. Most calls go straight to
// the manipulator, with an event but no viewer. Destroy only asks for the end, and the deletion
// follows when the application processes its events. The later fixture, EndingInside, goes through
// a viewer and a mouse instead, and ends an object while one of these steps is being told.
struct Manipulators : testing::Test
{
    Manipulators() { GivePlainWindowsToViewers(); }
    ~Manipulators() override
    {
        manipulator->Destroy();
        // Processed here, while father is still alive: members end only after this body.
        QRTApplication::MainApplication()->ProcessEvents();
    }

    // Declared before the manipulator, whose initialiser takes its address.
    ToldSteps father;
    QRTViewerEvent event;
    QRTManipulator* manipulator = new QRTManipulator(&father, "Part", nullptr);
};

TEST_F(Manipulators, TakeTheStepsThatFitTheirState)
{
    using M = QRTManipulator;
    struct
    {
        const char* what;
        std::vector<Step> steps;
        // 1 when the last step was accepted, 0 when it was refused or had nothing to do.
        MInfo lastAnswer;
        // Only what reached the father. In the click, EndManipulate is missing because no
        // BeginManipulate came before it; in the menu, the Move between Context and EndContext is
        // swallowed; a Move from idle is told as Preactivate first.
        const char* told;
        // The state after the last step. A refused step leaves it alone: Activate from idle stays
        // idle.
        MState state;
    } cases[] = {
        {"a hover",
         {&M::Preactivate, &M::Move, &M::MoveOver, &M::EndPreactivate},
         1,
         "Preactivate Move MoveOver EndPreactivate",
         QRTManipIdle},
        {"a move comes first", {&M::Move}, 1, "Preactivate Move", QRTManipPreactivated},
        {"a drag",
         {&M::Preactivate, &M::Activate, &M::BeginManipulate, &M::Manipulate, &M::EndManipulate, &M::EndActivate},
         1,
         "Preactivate Activate BeginManipulate Manipulate EndManipulate EndActivate",
         QRTManipIdle},
        {"a click",
         {&M::Preactivate, &M::Activate, &M::EndManipulate, &M::EndActivate},
         1,
         "Preactivate Activate EndActivate",
         QRTManipIdle},
        {"a press from nowhere", {&M::Activate}, 0, "", QRTManipIdle},
        {"no press before", {&M::Preactivate, &M::BeginManipulate}, 0, "Preactivate", QRTManipPreactivated},
        {"a menu",
         {&M::Preactivate, &M::Context, &M::Move, &M::EndContext},
         1,
         "Preactivate Context EndContext",
         QRTManipIdle},
        {"editions",
         {&M::Edit, &M::Preactivate, &M::Activate, &M::Edit, &M::Edit, &M::EndEdit},
         0,
         "Preactivate Activate Edit Edit",
         QRTManipActivated},
        {"reset under way",
         {&M::Preactivate, &M::Activate, &M::BeginManipulate},
         1,
         "Preactivate Activate BeginManipulate",
         QRTManipManipulating},
    };
    for (const auto& c : cases) {
        MInfo answer = 0;
        for (const Step step : c.steps)
            answer = (manipulator->*step)(&event, nullptr);
        EXPECT_EQ(answer, c.lastAnswer) << c.what;
        EXPECT_EQ(father.Take(), c.told) << c.what;
        EXPECT_EQ(manipulator->GetInteractiveState(), c.state) << c.what;
        manipulator->ResetState();
        manipulator->EndManipulate(nullptr, nullptr); // a pressed one stays so until then
        EXPECT_EQ(manipulator->GetDeviceState(), QRTManipReleased) << c.what;
        // Throws away whatever the reset told, so the next case starts with an empty string.
        father.Take();
    }
    // Without an event the step is refused and the father hears nothing.
    EXPECT_EQ(manipulator->Move(nullptr, nullptr), 0);
    EXPECT_EQ(father.Take(), "");
}

TEST_F(Manipulators, TakeADropBetweenItsBrackets)
{
    QRTNotification drag;
    // No BeginPreDrop has come yet, so the drop is refused.
    EXPECT_EQ(manipulator->Drop(&event, &drag, nullptr), 0);
    EXPECT_EQ(manipulator->BeginPreDrop(&event, &drag, nullptr), 1);
    EXPECT_EQ(manipulator->BeginPreDrop(&event, &drag, nullptr), 0);
    EXPECT_EQ(manipulator->PreDrop(&event, &drag, nullptr), 1);
    EXPECT_EQ(manipulator->Drop(&event, &drag, nullptr), 1);
    // The accepted Drop has closed the bracket, so a second one needs a new BeginPreDrop.
    EXPECT_EQ(manipulator->Drop(&event, &drag, nullptr), 0);
    manipulator->BeginPreDrop(&event, &drag, nullptr);
    EXPECT_EQ(manipulator->EndPreDrop(&event, &drag, nullptr), 1);
    // The three refused calls are absent here.
    EXPECT_EQ(father.Take(), "BeginPreDrop PreDrop Drop BeginPreDrop EndPreDrop");
}

TEST(ManipulatorNotifications, KnowTheirKind)
{
    QRTNotification event, drag;
    // The kinds are related one way only: a MoveOver counts as a Move, a Move not as a MoveOver.
    EXPECT_TRUE(QRTMoveOver(&event).IsAKindOf("QRTMove"));
    EXPECT_FALSE(QRTMove(&event).IsAKindOf("QRTMoveOver"));
    EXPECT_TRUE(QRTDrillActivate(&event).IsAKindOf(QRTManipulator::GetQRTActivate()));
    EXPECT_TRUE(QRTDrop(&event, &drag).IsAKindOf("QRTVueNotification"));
    EXPECT_FALSE(QRTDrop(&event, &drag).IsAKindOf("QRTManipulatorNotification"));
    EXPECT_FALSE(QRTMultiSel(&event).IsAKindOf("QRTManipulatorNotification"));
    // The very object passed in must come back, not a copy.
    EXPECT_EQ(QRTDrop(&event, &drag).GetBasicDragNotification(), &drag);
}

TEST(ManipulatorNotifications, TellTurnsInBothDirections)
{
    QRTTransformationNotification step;
    QRTMathLine axis;
    double told = 0;
    // One notification is used again and again, so each angle must replace the last. An angle of 0
    // is no rotation, yet it must still be written: told holds -1 from the round before.
    for (const double angle : {1., -1., 0.}) {
        step.SetRotation(QRTMathLine(QRTMathPoint(), QRTMathDirection(0, 0, 1)), angle);
        EXPECT_EQ(step.IsRotation(axis, told) != 0, angle != 0);
        EXPECT_EQ(told, angle);
    }
}

TEST_F(Manipulators, BelongToReps)
{
    auto *const first = new QRT3DBagRep, *const second = new QRT3DBagRep;
    manipulator->AssociateToRep(first);
    manipulator->AddRepToManipulate(second);
    // Adding the same rep twice counts once, since the single removal that follows already clears
    // its manipulator.
    manipulator->AddRepToManipulate(second);
    EXPECT_EQ(first->GetManip(), manipulator);
    manipulator->RemoveRepToManipulate(second);
    EXPECT_EQ(second->GetManip(), nullptr);
    // Linked again, so that the rep ends while the manipulator still knows it.
    manipulator->AddRepToManipulate(second);

    second->Destroy(); // it tells the manipulator
    manipulator->Destroy();
    // The rep loses the manipulator as soon as Destroy is called, before any event is processed.
    // The fixture's destructor then calls Destroy a second time.
    EXPECT_EQ(first->GetManip(), nullptr) << "nobody finds it any more";
    first->Destroy();
}

/// Answers whatever it is asked.
class Mediator : public QRTVizBaseManipulatorMediator
{
public:
    ~Mediator() override { ++ended; }
    // Returns itself, so that a test can tell from the pointer that the question arrived.
    void* DecodeInfo(const char*, QRTNotification*) override { return this; }
    QRTVizViewer* GetViewer() const { return _viewer; }

    // Static, because the count is read after the object has gone.
    static inline int ended = 0;
};

TEST_F(Manipulators, OwnAMediatorThatKnowsTheViewer)
{
    EXPECT_EQ(manipulator->SendCommandSpecificObject("anything", nullptr), nullptr);

    auto* const mediator = new Mediator;
    auto* const mediated = new QRTManipulator(&father, "Mediated", nullptr, mediator);
    const QRTRef viewer = QRTMake<QRTVizViewer>("View", 100, 100);
    // The viewer reaches the mediator through the event, at the first step that carries it.
    event.SetVizViewer(viewer.Get());
    EXPECT_EQ(mediated->SendCommandSpecificObject("anything", nullptr), mediator);
    mediated->Preactivate(&event, nullptr);
    EXPECT_EQ(mediator->GetViewer(), viewer.Get());
    // The mediator must drop its pointer too, or it would keep one to a viewer that may end.
    mediated->DereferenceViewer(viewer.Get());
    EXPECT_EQ(mediator->GetViewer(), nullptr);
    mediated->Destroy();
    // Set to 0 after Destroy and before the events: a mediator deleted at once would not be
    // counted, so 1 proves that it ends with its manipulator, later and once.
    Mediator::ended = 0;
    QRTApplication::MainApplication()->ProcessEvents();
    EXPECT_EQ(Mediator::ended, 1);
}

/// A part that two windows show is dragged in one of them, which a key closes.
TEST_F(Manipulators, AreFreeForTheNextViewerWhenTheirsEnds)
{
    QRTRef viewer = QRTMake<QRTVizViewer>("First", 100, 100);
    const QRTRef next = QRTMake<QRTVizViewer>("Next", 100, 100);
    viewer->GetMouseDevice()->SetPointedManip(manipulator);
    viewer->Preactivate(manipulator, viewer->GetMouseDevice());
    viewer->Activate(manipulator, viewer->GetMouseDevice());
    viewer->BeginManipulate(manipulator, viewer->GetMouseDevice());
    // Forgets the steps of the drag, so that what follows shows only the effect of the closing.
    father.Take();
    // Drops the test's only reference to the viewer in the middle of the drag.
    viewer = {};
    EXPECT_EQ(father.Take(), "") << "the host is closing it";
    next->Preactivate(manipulator, next->GetMouseDevice());
    // The old drag is closed only when the next viewer takes the manipulator: its two end steps
    // come first, then the new Preactivate.
    EXPECT_EQ(father.Take(), "EndManipulate EndActivate Preactivate");
}

// --- The end, inside any notification ----------------------------------------------------------------------------------

struct EndingInside : testing::TestWithParam<const char*>
{
    EndingInside()
    {
        // Must come before the viewer is made, since the viewer needs a window.
        GivePlainWindowsToViewers();
        viewer = QRTMake<QRTVizViewer>("View", 100, 100);
    }

    /// All that a mouse does to the manipulator, through the viewer.
    void Play(QRTManipulator* manipulator)
    {
        const QRTRef held = viewer; // as whoever calls a viewer holds it
        QRTMouseDevice* const mouse = held->GetMouseDevice();
        mouse->SetPointedManip(manipulator);
        held->Preactivate(manipulator, mouse);
        // From here on the manipulator is asked of the mouse each time. The parameter may already
        // be ended, and then the mouse must answer null.
        held->Move(mouse->GetPointedManip(), mouse);
        held->MoveOver(mouse->GetPointedManip(), mouse);
        held->Activate(mouse->GetPointedManip(), mouse);
        held->BeginManipulate(mouse->GetPlugedManip(), mouse);
        held->Manipulate(mouse->GetPlugedManip(), mouse);
        held->EndManipulate(mouse->GetPlugedManip(), mouse);
        held->Edit(mouse->GetPlugedManip(), mouse);
        // The last Activate meets a plugged manipulator but no pointed one. EndActivate is not
        // called here by name, though the suite ends things inside that step too.
        mouse->SetPointedManip(nullptr);
        held->Activate(mouse->GetPlugedManip(), mouse);
    }

    // The fixture's own reference. A test may drop it during Play, which holds one more.
    QRTRef<QRTVizViewer> viewer;
};

TEST_P(EndingInside, TheManipulatorItself)
{
    ToldSteps father;
    auto* const manipulator = new QRTManipulator(&father, "Part", nullptr);
    // Watches the manipulator without keeping it: it expires when the object is really deleted.
    const std::weak_ptr<const void> life = manipulator->GetLife();
    father.on = [&](const std::string& step) {
        if (step == GetParam()) {
            manipulator->Destroy();
            // Asking twice must end the object only once.
            manipulator->Destroy();
            QRTApplication::MainApplication()->ProcessEvents(); // a dialog, say
            // Even with events processed inside the notification, the manipulator must stay,
            // because its own call is still running further up the stack.
            EXPECT_FALSE(life.expired());
        }
    };
    Play(manipulator);
    // The mouse must have let go of it in both roles, or its next move would use a deleted object.
    EXPECT_EQ(viewer->GetMouseDevice()->GetPlugedManip(), nullptr);
    EXPECT_EQ(viewer->GetMouseDevice()->GetPointedManip(), nullptr);
    // No notification is running any more, so this time the deletion goes through.
    QRTApplication::MainApplication()->ProcessEvents();
    EXPECT_TRUE(life.expired());
}

TEST_P(EndingInside, TheCommandThatHoldsIt)
{
    // On the heap, unlike in the other tests, because it asks for its own destruction.
    auto* const father = new ToldSteps;
    auto* const manipulator = new QRTManipulator(father, "Part", nullptr);
    const std::weak_ptr<const void> life = manipulator->GetLife();
    father->on = [&](const std::string& step) {
        if (step == GetParam()) {
            manipulator->Destroy();
            // Only requested: the father is inside its own callback here, and the manipulator
            // still refers to it.
            father->RequestDelayedDestruction();
        }
    };
    Play(manipulator);
    QRTApplication::MainApplication()->ProcessEvents();
    EXPECT_TRUE(life.expired());
}

TEST_P(EndingInside, TheViewer)
{
    ToldSteps father;
    auto* const manipulator = new QRTManipulator(&father, "Part", nullptr);
    const std::weak_ptr<const void> life = viewer->GetLife();
    father.on = [&](const std::string& step) {
        // Leaves held in Play as the reference that carries the viewer through the remaining
        // steps.
        if (step == GetParam())
            viewer = nullptr;
    };
    Play(manipulator);
    // The viewer ends with its last reference, when Play returns; no events need processing for
    // that.
    EXPECT_TRUE(life.expired());
    // The manipulator outlives its viewer and is ended while father is still in scope.
    manipulator->Destroy();
    QRTApplication::MainApplication()->ProcessEvents();
}

// Nine steps for each of the three tests make 27 runs. The step also names the run, which
// GoogleTest allows because the names are unique and purely alphanumeric.
INSTANTIATE_TEST_SUITE_P(Every, EndingInside,
                         testing::Values("Preactivate", "Move", "MoveOver", "Activate", "BeginManipulate", "Manipulate",
                                         "EndManipulate", "Edit", "EndActivate"),
                         [](const auto& info) { return info.param; });

} // namespace
