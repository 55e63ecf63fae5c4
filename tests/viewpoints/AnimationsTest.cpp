/*
 * Steps animations by hand on a clock that stands still until a test moves it, so the progress of
 * a frame can be foretold to the percent. A small animation class writes down the progress it is
 * given, which shows timing, repetition, delay and early ending without a camera. The later tests
 * let animations move 3D and 2D viewpoints and a rep, look at these between two steps, and compare
 * the end with the target. The clock and the 3D animation mode outlive a single test, so both are
 * set back after use.
 */
#include "foundation/QRTRep.h"
#include "foundation/QRTRepWeakRef.h"
#include "reps3d/QRT3DRep.h"
#include "system/QRTCallbackManager.h"
#include "threads/QRTClock.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRTVisu2DViewpointAnimation.h"
#include "viewpoints/QRTVisu3DViewpointAnimation.h"
#include "viewpoints/QRTVisuAnimationWeakRef.h"
#include "viewpoints/QRTVisuRepAppearAnimation.h"

#include <gmock/gmock.h>

// Progress over time, the end of runs, and what cameras and reps make of it

namespace {

// The time in milliseconds that the clock of these tests answers. It moves where a test or Run
// adds to it, and not by itself.
std::uint64_t now;

/// Keeps the progress of every step.
class Witness : public QRTVisuAnimation
{
public:
    using QRTVisuAnimation::QRTVisuAnimation;
    // Whole percents, one entry for each call of GoToStep, the oldest first.
    std::vector<int> steps;

private:
    // The cast cuts off decimals, so 0.01 is added first: 99.995, which is 100 but for rounding,
    // is kept as 100 and not as 99.
    void GoToStep() override { steps.push_back(static_cast<int>(GetProgress() + 0.01f)); }
};

class Animations : public testing::Test
{
protected:
    Animations()
    {
        // GoogleTest makes a new fixture for each test, so each begins at the same time, whatever
        // the one before it added.
        now = 1'000'000;
        // The lambda reads now at each call, so adding to now is enough to let time pass for the
        // animations.
        QRTSetClock([] { return now; });
    }
    ~Animations() override { QRTSetClock(nullptr); }

    /// Steps every 100 ms until the animation has ended, and answers how many steps that took.
    static int Run(QRTVisuAnimation& animation, int most = 1000)
    {
        // The last step leaves the loop before the increment, so counting begins at 1. An
        // animation that ends on its third step gives 3, with 200 ms passed; one that doesn't end
        // gives most.
        int count = 1;
        for (; !animation.Step() && count < most; ++count)
            now += 100;
        return count;
    }

    // Directions become vectors first, so that their difference has a length to measure. For unit
    // vectors a length of 1e-5 means an angle of about 1e-5 radians.
    static void ExpectSameView(const QRT3DViewpoint& actual, const QRT3DViewpoint& expected)
    {
        EXPECT_LT((actual.GetOrigin() - expected.GetOrigin()).Length(), 1e-4f);
        EXPECT_LT((QRTMathVectorf(actual.GetSightDirection()) - expected.GetSightDirection()).Length(), 1e-5f);
        EXPECT_LT((QRTMathVectorf(actual.GetUpDirection()) - expected.GetUpDirection()).Length(), 1e-5f);
        EXPECT_FLOAT_EQ(actual.GetFocusDistance(), expected.GetFocusDistance());
        EXPECT_FLOAT_EQ(actual.GetAngle(), expected.GetAngle());
        EXPECT_EQ(actual.GetProjectionType(), expected.GetProjectionType());
    }
};

// Counts the begin and end events of a viewer separately, since they don't come in equal numbers:
// the begin event is heard again while one animation goes on.
struct Listener : QRTEventSubscriber
{
    void Begin(const char*, void*, QRTNotification*, void*, int) { ++begun; }
    void End(const char*, void*, QRTNotification*, void*, int) { ++ended; }
    int begun = 0, ended = 0;
};

} // namespace

TEST_F(Animations, ProgressWithTheClockTowardsTheNextFrame)
{
    // The arguments are the seconds of a run, whether it goes back and forth, the number of runs
    // and the delay in milliseconds.
    Witness animation(1, 0, 1, 0);
    Run(animation);
    // By elapsed time alone, frames of 100 ms would give 0, 10, 20 and so on. Progress runs 5 to 9
    // points ahead of that, so that a picture suits the moment when it is seen: 15 after 100 ms,
    // 99 after 900 ms.
    EXPECT_THAT(animation.steps, testing::ElementsAre(0, 15, 26, 37, 48, 58, 68, 78, 88, 99, 100));
}

TEST_F(Animations, NeverGoBackAfterASlowFrame)
{
    // The last step comes 630 ms after the first. A lead as long as the slow frame of 300 ms would
    // give 93 there, and the shorter frames after it would then pull the progress back. Equal
    // neighbours pass the check: it may stand still for a frame.
    Witness animation(1, 0, 1, 0);
    for (const int frame : {250, 16, 16, 16, 16, 300, 16, 16}) {
        animation.Step();
        now += frame;
    }
    EXPECT_TRUE(std::ranges::is_sorted(animation.steps)) << testing::PrintToString(animation.steps);
    EXPECT_LT(animation.steps.back(), 80);
}

TEST_F(Animations, RunAsOftenAsAsked)
{
    const struct
    {
        const char* what;
        float seconds;
        unsigned char backAndForth;
        int runCount;
        int turns; // steps at an end
    } cases[] = {
        {"once", 1, 0, 1, 1},
        {"three times", 1, 0, 3, 3},
        {"there and back", 1, 1, 1, 2},
        {"there and back twice", 1, 1, 2, 4},
    };
    for (const auto& c : cases) {
        Witness animation(c.seconds, c.backAndForth, c.runCount, 0);
        const std::uint64_t start = now;
        Run(animation);
        const long full = std::count(animation.steps.begin(), animation.steps.end(), 100);
        // The first entry is the 0 of the start and no turn, so it is left out. Going there and
        // back twice gives two entries of 100 and two of 0, hence 4 turns; an end that was met
        // twice or jumped over would change the sum.
        const long empty = std::count(animation.steps.begin() + 1, animation.steps.end(), 0);
        EXPECT_EQ(c.backAndForth ? full + empty : full, c.turns) << c.what;
        // The seconds are those of a whole run, so going there and back takes 1000 ms as well, not
        // 2000.
        EXPECT_NEAR(now - start, c.runCount * 1000.0, 300.0 * c.runCount) << c.what;
    }
    // A run count of 0 means without end: 500 steps cover 49.9 seconds, about 250 runs of 0.2
    // seconds.
    Witness endless(0.2f, 0, 0, 0);
    EXPECT_EQ(Run(endless, 500), 500);
}

TEST_F(Animations, SleepUntilTheirDelayHasPassed)
{
    Witness animation(1, 0, 1, 250);
    // The first step starts the delay and moves nothing, which is why 150 of the 250 ms are left
    // after 100.
    EXPECT_FALSE(animation.Step());
    now += 100;
    EXPECT_EQ(animation.WakeUp(), 150);
    EXPECT_TRUE(animation.IsSleeping());
    now += 200;
    EXPECT_FALSE(animation.Step());
    EXPECT_THAT(animation.steps, testing::IsEmpty());
    EXPECT_EQ(animation.WakeUp(), 0);
    EXPECT_FALSE(animation.IsSleeping());
    // 300 ms have passed since the first step, 50 more than the delay. Progress still begins at 0,
    // so it counts from this step and not from the end of the delay.
    animation.Step();
    EXPECT_THAT(animation.steps, testing::ElementsAre(0));
}

TEST_F(Animations, TakeTheirFirstProgressFromTheLastFrame)
{
    // A quarter of a second in a run of one second makes 25 percent. Three seconds would make 300,
    // but progress stops at 100 and the animation ends with its first step, as does one that lasts
    // no time at all.
    Witness slow(1, 0, 1, 0), immediate(0, 0, 1, 0), late(1, 0, 1, 0), cut(1, 0, 1, 0);
    slow.FirstValuation(0.25f);
    EXPECT_FALSE(slow.Step());
    immediate.FirstValuation(0);
    EXPECT_TRUE(immediate.Step());
    late.FirstValuation(3);
    EXPECT_TRUE(late.Step());
    cut.Step();
    // Cutting short leaves the end to the next step, which goes to 100 although the clock hasn't
    // moved.
    cut.CutShort();
    EXPECT_TRUE(cut.Step());
    EXPECT_EQ(slow.steps[0], 25);
    EXPECT_EQ(late.steps[0], 100);
    EXPECT_EQ(cut.steps[1], 100);
}

TEST_F(Animations, AreHeldWithoutBeingKept)
{
    // On the heap, so that it can go while the reference is still there.
    auto* first = new Witness(1, 0, 1, 0);
    QRTVisuAnimationWeakRef* const reference = first->GetWeakRef();
    EXPECT_EQ(first->GetWeakRef(), reference);
    // Both calls of GetWeakRef gave the same object and counted once each, so one is left here.
    // The animation holds no count of its own: its deletion empties the reference, and the last
    // Release still answers 0.
    EXPECT_EQ(reference->Release(), 1);
    EXPECT_EQ(reference->GetComponent(), first);
    delete first;
    EXPECT_EQ(reference->GetComponent(), nullptr);

    Witness second(1, 0, 1, 0);
    reference->SetComponent(&second);
    EXPECT_EQ(reference->GetComponent(), &second);
    EXPECT_EQ(reference->Release(), 0);
    second.GetWeakRef()->Release(); // a new one
}

TEST_F(Animations, BringACameraToItsTarget)
{
    for (const int mode : {0, 1}) {
        for (const bool isOpposite : {false, true}) {
            QRTVisu3DViewpointAnimation::SetAnimationMode(mode);
            QRTVizViewer viewer("", 100, 100);
            Listener listener;
            listener.AddCallback(&viewer, QRTVizViewer::VIEWER_BEGIN_VIEWPOINT_ANIMATION(), &Listener::Begin);
            listener.AddCallback(&viewer, QRTVizViewer::VIEWER_END_VIEWPOINT_ANIMATION(), &Listener::End);
            QRT3DViewpoint camera, target;
            camera.SetViewer(&viewer);
            camera.Set(QRTMathPointf(100, 0, 0), QRTMathDirectionf(-1, 0, 0), QRTMathDirectionf(0, 0, 1));
            camera.SetFocus(100);
            // Both targets look at the point (0, 0, 0), as the camera does. One is reached by a
            // quarter turn over the top, the other lies on the far side, where the sight has to
            // turn by half a circle.
            target.Set(isOpposite ? QRTMathPointf(-50, 0, 0) : QRTMathPointf(0, 0, 50),
                       isOpposite ? QRTMathDirectionf(1, 0, 0) : QRTMathDirectionf(0, 0, -1),
                       isOpposite ? QRTMathDirectionf(0, 0, 1) : QRTMathDirectionf(0, 1, 0));
            target.SetFocus(50);
            target.SetAngle(30);
            target.SetProjectionType(QRTParallelProjection);
            {
                QRTVisu3DViewpointAnimation animation(0.8f, &camera, &target);
                EXPECT_EQ(camera.IsAnimated(), 1);
                for (int i = 0; !animation.Step(); ++i) {
                    now += 50;
                    const QRTMathVectorf sight = camera.GetSightDirection();
                    EXPECT_NEAR(sight * camera.GetUpDirection(), 0, 1e-5) << mode << isOpposite << i;
                    // In the quarter turn the two ups are square to each other at the start, so
                    // the product begins at 0 and needs the small tolerance.
                    EXPECT_GE(camera.GetUpDirection() * target.GetUpDirection(), -1e-5) << "it never leans away";
                    if (mode == 1) { // on its way round what it looks at
                        EXPECT_NEAR((camera.GetOrigin() - QRTMathPointf()).Length(), camera.GetFocusDistance(), 0.01);
                        EXPECT_NEAR(camera.GetTarget().x, 0, 0.01);
                    }
                }
            }
            // The camera counts as animated from the construction of the animation to its
            // destruction, so the block has to be closed before this line.
            EXPECT_EQ(camera.IsAnimated(), 0);
            ExpectSameView(camera, target);
            // 0.8 seconds in frames of 50 ms make some 16 steps, so more than ten begin events
            // mean that they come with the steps and not once for the animation.
            EXPECT_GT(listener.begun, 10);
            EXPECT_EQ(listener.ended, 1);
        }
    }
    // The mode is static and would otherwise stay at 1 for the tests that follow.
    QRTVisu3DViewpointAnimation::SetAnimationMode(0);
}

/// In no frame does the picture turn over, whichever way its top points where the camera arrives.
TEST_F(Animations, TurnEvenlyFromAnyStandardViewToAnyOther)
{
    const struct
    {
        const char* name;
        QRTMathDirectionf sight, up;
    } views[] = {
        {"front", {1, 0, 0}, {0, 0, 1}},       {"back", {-1, 0, 0}, {0, 0, 1}},    {"right", {0, 1, 0}, {0, 0, 1}},
        {"left", {0, -1, 0}, {0, 0, 1}},       {"top", {0, 0, -1}, {1, 0, 0}},     {"bottom", {0, 0, 1}, {-1, 0, 0}},
        {"top, right", {0, 0, -1}, {0, 1, 0}}, {"corner", {-1, 1, -1}, {0, 0, 1}},
    };
    for (const int mode : {0, 1}) {
        QRTVisu3DViewpointAnimation::SetAnimationMode(mode);
        for (const auto& from : views)
            for (const auto& to : views) {
                // Straight from front to back, the eye would pass the very point it looks at,
                // where no direction is left. Mode 1 goes round that point, so it is tested with
                // these pairs too.
                if (mode == 0 && from.sight * to.sight < -0.99f) // through what it looks at
                    continue;
                QRT3DViewpoint camera, target;
                for (const auto& [view, placed] : {std::pair(&from, &camera), {&to, &target}}) {
                    // The eye stands 100 before the origin, so with a focus of 100 each view looks
                    // at the same point.
                    placed->Set(QRTMathPointf() - view->sight * 100, view->sight, view->up);
                    placed->SetFocus(100);
                }
                QRTVisu3DViewpointAnimation animation(1, &camera, &target);
                const QRTMathVectorf vertical(0, 0, 1);
                // True if neither view is from straight above or below, whose ups lie flat. The
                // right direction then has to stay horizontal in each frame. For other pairs the
                // factor 0 lets the check below pass.
                const bool isLevel = from.up * vertical > 0 && to.up * vertical > 0;
                double widest = 0;
                for (bool ends = false; !ends; now += 20) {
                    const QRTMathDirectionf up = camera.GetUpDirection(), right = camera.GetRightDirection();
                    ends = animation.Step();
                    // The largest turn between two frames, in radians. Half a circle in 50 frames
                    // is 0.063 for each on average, so 0.2 leaves room for an uneven speed, while
                    // a picture turning over in one frame would give about 3.14.
                    widest = std::max(
                        {widest, up.AngleTo(camera.GetUpDirection()), right.AngleTo(camera.GetRightDirection())});
                    EXPECT_LT(isLevel * std::abs(camera.GetRightDirection() * vertical), 1e-4)
                        << from.name << " to " << to.name << ", where a hand may stop it, mode " << mode;
                }
                EXPECT_LT(widest, 0.2) << from.name << " to " << to.name << ", mode " << mode;
                ExpectSameView(camera, target);
            }
    }
    QRTVisu3DViewpointAnimation::SetAnimationMode(0);
}

TEST_F(Animations, BringAnObliqueCameraToAStraightTarget)
{
    QRT3DViewpoint camera, target;
    target.SetOrigin(QRTMathPointf(1, 2, 3));
    camera.SetProjectionDirectionAs(QRTMathDirectionf(-1, -1, -0.5f));
    // A temporary that is made, brought to its end and destroyed in one statement, with no step
    // and no time passing.
    QRTVisu3DViewpointAnimation(1, &camera, &target).CutShortImmediately();
    ExpectSameView(camera, target);
    EXPECT_FALSE(camera.IsProjectionDirection());

    // Without a target or without a camera there is nothing to move, so the camera has to keep the
    // view it was just given.
    QRTVisu3DViewpointAnimation nowhere(1, &camera, nullptr), nothing(1, nullptr, &target);
    nowhere.CutShortImmediately();
    nothing.CutShortImmediately();
    ExpectSameView(camera, target);
}

/// As a fit does while the wheel's last zoom still goes on.
TEST_F(Animations, EndWhereSomebodyElseMovesTheView)
{
    QRT3DViewpoint camera, far, chosen;
    far.SetOrigin(QRTMathPointf(100, 0, 0));
    chosen.Set(QRTMathPointf(0, 0, 5000), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    QRTVisu3DViewpointAnimation toFar(1, &camera, &far);
    EXPECT_FALSE(toFar.Step());
    now += 300;
    EXPECT_FALSE(toFar.Step());
    // The animation has to notice that the view is no longer the one it left behind. It then ends
    // without touching the camera, or the chosen view would be overwritten by the next frame.
    camera = chosen;
    EXPECT_TRUE(toFar.Step());
    ExpectSameView(camera, chosen);

    QRTVisu3DViewpointAnimation again(1, &camera, &far);
    EXPECT_FALSE(again.Step());
    // The eye and the sight stay where they were, so a change of the up direction alone has to be
    // enough.
    camera.SetUpDirection(QRTMathDirectionf(1, 0, 0)); // a hand rolls it
    EXPECT_TRUE(again.Step());

    QRT2DViewpoint sheet, farSheet;
    farSheet.SetOrigin({100, 0});
    QRTVisu2DViewpointAnimation onSheet(1, &sheet, &farSheet);
    EXPECT_FALSE(onSheet.Step());
    sheet.SetZoom(7);
    EXPECT_TRUE(onSheet.Step());
    EXPECT_EQ(sheet.GetZoom(), 7);
}

TEST_F(Animations, BringA2DViewToItsTarget)
{
    QRT2DViewpoint view(QRTMathPoint2Df(0, 0), 1), target(QRTMathPoint2Df(10.1f, -20.7f), 3.3f);
    QRTVisu2DViewpointAnimation animation(1, &view, &target);
    animation.Step();
    now += 250;
    // 250 ms and the lead of half a frame, 125 ms, make 0.375: x is 10.1 * 0.375 = 3.7875, and the
    // zoom 1 + 2.3 * 0.375 = 1.8625.
    animation.Step(); // 0.375 of the way
    EXPECT_NEAR(view.GetOrigin().x, 3.7875, 1e-4);
    EXPECT_NEAR(view.GetZoom(), 1.8625, 1e-4);
    Run(animation);
    // Compared exactly: a view interpolated up to its end could miss the target by a last digit.
    EXPECT_EQ(view.GetOrigin(), target.GetOrigin());
    EXPECT_EQ(view.GetZoom(), target.GetZoom());
}

TEST_F(Animations, LeaveARepAsItWas)
{
    QRT3DRep rep;
    rep.SetColor(17);
    rep.SetInheritanceMode(4);
    // A copy, since the animation changes the attributes of the rep while it runs.
    const QRTGraphicAttributeSet look = rep.GetGraphicAttributeSet();
    QRTRepWeakRef* const reference = rep.GetRepWeakRef();
    {
        QRTVisuRepAppearAnimation animation(1, 0, 1, 0, reference);
        std::vector<int> alphas;
        while (!animation.Step()) {
            now += 200;
            EXPECT_TRUE(rep.GetGraphicAttributeSet().IsTransparent());
            alphas.push_back(rep.GetGraphicAttributeSet().GetAlpha());
        }
        EXPECT_EQ(alphas[0], 0);
        EXPECT_TRUE(std::is_sorted(alphas.begin(), alphas.end()));
        // The last step leaves the rep at this alpha. Its former look and inheritance mode return
        // when the animation is destroyed at the end of the block.
        EXPECT_EQ(rep.GetGraphicAttributeSet().GetAlpha(), 200);
    }
    EXPECT_EQ(rep.GetGraphicAttributeSet(), look);
    EXPECT_EQ(rep.GetInheritanceMode(), 4u);
    reference->Release();
}
