// How cameras follow the hand: in perspective and parallel views, near the origin and far from it.

#include "Hand.h"

#include "input/QRTKeybdEvent.h"
#include "mathematics/QRTMathConstants.h"
#include "navigation/QRTBasic3DViewpointEditor.h"
#include "reps3d/QRT3DRep.h"
#include "system/QRTRef.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

using Mode = QRTBasic3DViewpointEditorMode;

namespace {

constexpr float Width = 1000, Height = 500;

// A camera to start from. Every test of the Moves fixture runs once with each of them.
struct Kind
{
    const char* what;
    QRTProjectionType projection;
    QRTMathPointf eye;
    // Distance from the eye to the target.
    float focus;
};

constexpr Kind Kinds[] = {
    {"perspective", QRTPerspectiveProjection, {10, 20, 30}, 100},
    {"parallel", QRTParallelProjection, {10, 20, 30}, 100},
    {"far from the origin", QRTPerspectiveProjection, {50000, -20000, 300}, 1000},
    {"a small part", QRTPerspectiveProjection, {0.1f, 0.2f, 0.3f}, 0.05f},
};

class Moves : public testing::TestWithParam<Kind>
{
protected:
    Moves()
    {
        GivePlainWindowsToViewers();
        viewer = QRTRef<QRTViz3DViewer>::Take(new QRTViz3DViewer("Moves", int(Width), int(Height)));
        viewer->Create(nullptr);
        view = viewer->GetMain3DViewpoint();
        const Kind& kind = GetParam();
        view->SetProjectionType(kind.projection);
        // Without gravity the camera may roll and turn freely; a test that needs an upright view
        // switches it on itself.
        view->SetGravityMode(QRTGravityOff);
        view->SetFocus(kind.focus);
        view->SetAngle(20);
        // The sight runs along no axis, so mixed up axes or signs show in the results.
        view->Set(kind.eye, QRTMathDirectionf(1, 2, -1), QRTMathDirectionf(0, 0, 1));
        editor = QRTRef<QRTBasic3DViewpointEditor>::Take(new QRTBasic3DViewpointEditor("Moves", *view, Mode::Examine));
    }

    /// Under a pixel, as far ahead as the target.
    QRTMathPointf GetPoint(QRTMathPoint2Df pixel) const
    {
        // Works for both projections, since it takes the ray from the viewer and doesn't assume
        // that it leaves the eye.
        QRTMathPointf nearPoint, farPoint;
        viewer->GetViewpointCoordinatesFromPixel(nearPoint, farPoint, *view, pixel.x, pixel.y);
        const QRTMathVectorf ray = farPoint - nearPoint;
        // How far the plane through the target lies ahead of the near point, measured along the
        // sight. With a focus distance of 100 and a near point 1 ahead of the eye, 99 are left.
        const float depth = view->GetFocusDistance() - (nearPoint - view->GetOrigin()) * view->GetSightDirection();
        // The ray is scaled until its part along the sight equals that depth: if this part is 990,
        // by 0.1. Scaling by length alone would fall short for pixels away from the middle.
        return nearPoint + ray * (depth / (ray * view->GetSightDirection()));
    }
    // The way back from GetPoint. A test takes a point before a drag and asks here where it is
    // seen afterwards.
    QRTMathPoint2Df GetPixel(const QRTMathPointf& point) const
    {
        QRTMathPoint2Df pixel;
        view->ComputePixelFromModel(point, pixel, Width, Height, viewer->GetMMInSupportUnit(), 1);
        return pixel;
    }
    static void ExpectNear(QRTMathPoint2Df found, QRTMathPoint2Df wanted, const char* what)
    {
        // Each axis may be off by little more than half a pixel.
        EXPECT_NEAR(found.x, wanted.x, 0.6f) << what;
        EXPECT_NEAR(found.y, wanted.y, 0.6f) << what;
    }

    QRTRef<QRTViz3DViewer> viewer;
    // Belongs to the viewer. The editor works on it too and is declared last, so it lets go first.
    QRT3DViewpoint* view;
    QRTRef<QRTBasic3DViewpointEditor> editor;
};

INSTANTIATE_TEST_SUITE_P(InViews, Moves, testing::ValuesIn(Kinds));

} // namespace

TEST_P(Moves, PannedPointStaysUnderTheCursor)
{
    editor->SetMode(Mode::Pan);
    Hand hand(*editor, *viewer);
    const QRTMathDirectionf sight = view->GetSightDirection();
    // Must be taken before the drag, as GetPoint goes by the present camera.
    const QRTMathPointf point = GetPoint({300, 200});
    hand.Drag({300, 200}, {777, 50});
    ExpectNear(GetPixel(point), {777, 50}, "in the window");
    // A pan shifts the camera without turning it, so the direction stays exactly the same.
    EXPECT_EQ(view->GetSightDirection(), sight);

    view->SetGLViewport(100, 50, 600, 400); // the right and the upper part are another view's
    // Taken anew, since both the camera and the part of the window it fills have changed.
    const QRTMathPointf inPart = GetPoint({300, 200});
    hand.Drag({300, 200}, {500, 250});
    ExpectNear(GetPixel(inPart), {500, 250}, "in a part of it");
}

TEST_P(Moves, ZoomKeepsTheRotationCentre)
{
    editor->SetMode(Mode::Zoom);
    Hand hand(*editor, *viewer);
    const float focus = view->GetFocusDistance();
    // Centres are fractions of the window: (0.2, 0.7) is the pixel (200, 350).
    for (const QRTMathPoint2Df center : {QRTMathPoint2Df(0.5f, 0.5f), QRTMathPoint2Df(0.2f, 0.7f)}) {
        editor->SetRotationCenterDirection(center.x, center.y);
        const QRTMathPoint2Df pixel(center.x * Width, center.y * Height);
        const QRTMathPointf point = GetPoint(pixel);
        // Towards larger y the camera moves away, towards smaller y it comes nearer.
        hand.Drag({400, 100}, {400, 200});
        ExpectNear(GetPixel(point), pixel, "away");
        hand.Drag({400, 200}, {400, 100});
        ExpectNear(GetPixel(point), pixel, "and back");
        // Equal drags there and back cancel out. The focus is the one from before the loop, so the
        // second round checks both.
        EXPECT_NEAR(view->GetFocusDistance() / focus, 1, 0.02f);
    }
    editor->SetRotationCenterDirection(0.5f, 0.5f);
    const float former = view->GetFocusDistance();
    // Only the 100 pixels of height count; the 50 to the side must change nothing.
    hand.Drag({0, 300}, {50, 200});
    EXPECT_NEAR(view->GetFocusDistance() / former, 0.5f, 1e-3f) << "100 pixels halve the distance";
}

/// What the drag gripped on the ball round the target follows the cursor, and the target stays.
TEST_P(Moves, TurnedBallFollowsTheCursor)
{
    const double angle = view->GetAngle() * QRTDegreeToRadian;
    const bool isParallel = view->GetProjectionType() == QRTParallelProjection;
    // A ball of radius f * sin(a) round the target just touches a cone of half angle a from the
    // eye. Parallel rays don't spread, so there f * tan(a) takes its place. With a focus distance
    // of 100 and 20 degrees, nine tenths of these are 30.8 and 32.8.
    const float radius =
        0.9f * view->GetFocusDistance() * static_cast<float>(isParallel ? std::tan(angle) : std::sin(angle));
    const auto grip = [&](QRTMathPoint2Df pixel) {
        QRTMathPointf nearPoint, farPoint;
        viewer->GetViewpointCoordinatesFromPixel(nearPoint, farPoint, *view, pixel.x, pixel.y);
        // In doubles, because the squares below are subtracted from each other.
        const QRTMathVector ray(QRTMathDirectionf(farPoint - nearPoint)), from(view->GetTarget() - nearPoint);
        // How far along the ray its point nearest to the target lies.
        const double middle = from * ray;
        // Half the chord is taken off to get the nearer of the two points where the ray meets the
        // ball, the one that faces the eye. A ray passing 3 beside the target of a ball of radius
        // 5 enters it 4 before its middle. The ray must hit the ball, or the root is of a negative
        // number.
        return QRTMathPointf(QRTMathPoint(nearPoint) +
                             ray * (middle - std::sqrt(radius * radius - (from * from - middle * middle))));
    };
    editor->SetMode(Mode::Rotate);
    Hand hand(*editor, *viewer);
    const QRTMathPointf target = view->GetTarget(), point = grip({450, 200});
    const float focus = view->GetFocusDistance();
    hand.Drag({450, 200}, {600, 280});
    ExpectNear(GetPixel(point), {600, 280}, "the grip");
    ExpectNear(GetPixel(target), {Width / 2, Height / 2}, "the target");
    // The eye goes round the target at an unchanged distance.
    EXPECT_FLOAT_EQ(view->GetFocusDistance(), focus);
}

TEST_P(Moves, DragBesideTheBallRolls)
{
    editor->SetMode(Mode::Rotate);
    Hand hand(*editor, *viewer);
    // This pixel is 400 to the right of the middle, outside the ball.
    const QRTMathPointf eye = view->GetOrigin(), point = GetPoint({900, 250});
    hand.Drag({900, 250}, {900, 350});
    const QRTMathPoint2Df pixel = GetPixel(point);
    // Only the angle round the middle is compared. The point stays on its circle of 400 pixels,
    // while the cursor ends some 412 away, so the two don't meet.
    EXPECT_NEAR(std::atan2(pixel.y - 250, pixel.x - 500), std::atan2(100, 400), 1e-3);
    EXPECT_EQ(view->GetOrigin(), eye);
}

TEST_P(Moves, TiltTurnsAboutTheEye)
{
    editor->SetMode(Mode::Tilt);
    Hand hand(*editor, *viewer);
    const QRTMathPointf eye = view->GetOrigin();
    const QRTMathDirectionf sight = view->GetSightDirection();
    // 125 pixels. The smaller side, 500, stands for half a turn, so this is a quarter of that, 45
    // degrees.
    hand.Drag({300, 100}, {300 + Height / 4, 100});
    EXPECT_EQ(view->GetOrigin(), eye);
    EXPECT_NEAR(view->GetSightDirection().AngleTo(sight), QRTPI / 4, 1e-4)
        << "the smaller side of the view: half a turn";
}

TEST_P(Moves, AreaFillsTheView)
{
    editor->SetMode(Mode::ZoomArea);
    Hand hand(*editor, *viewer);
    // The middle of the rectangle dragged below. The scene is empty, so what is framed counts as
    // being as far away as the target.
    const QRTMathPointf middle = GetPoint({300, 200});
    const QRTMathPointf eye = view->GetOrigin();
    const float focus = view->GetFocusDistance();
    // A press and release without a motion leave a rectangle without a size, and the camera must
    // stay.
    hand.Press(300, 200);
    hand.Release();
    EXPECT_EQ(view->GetOrigin(), eye) << "a click frames nothing";
    hand.Drag({250, 175}, {350, 225});
    viewer->AbortAllAnimations(1);
    // The rectangle is 100 by 50 pixels, a tenth of the window each way, so a tenth of the
    // distance is left.
    EXPECT_NEAR(view->GetFocusDistance() / focus, 0.1f, 1e-4f);
    ExpectNear(GetPixel(middle), {Width / 2, Height / 2}, "its middle");
}

TEST_P(Moves, AreaBesideTheMiddleKeepsTheViewUpright)
{
    view->SetGravityMode(QRTGravityNearest);
    editor->SetMode(Mode::ZoomArea);
    // This hand lives until the end of the statement, long enough for the whole drag.
    Hand(*editor, *viewer).Drag({50, 20}, {250, 120});
    viewer->AbortAllAnimations(1);
    // The view is upright when its right direction is level, at right angles to gravity.
    EXPECT_NEAR(view->GetRightDirection() * view->GetGravityDirection(), 0, 1e-5f);
}

/// Beside a bolt, ten kilometres down a railway, floats have steps of a millimetre, which are some pixels.
TEST(MovesAlongARailway, AreAsFineAsNearTheOrigin)
{
    // Between 2^23 and 2^24, where neighbouring floats are 1 apart. This number and sums such as
    // Away + 10 are whole, so the start itself isn't rounded and any difference comes from the
    // moves.
    constexpr float Away = 10485760;
    GivePlainWindowsToViewers();
    const struct
    {
        const char* what;
        Mode mode;
        QRTViewpointGravityMode gravity;
        float sceneRadius; // the view ends with it
    } cases[] = {
        {"a pan", Mode::Pan, QRTGravityOff, 1e7f},
        {"a zoom", Mode::Zoom, QRTGravityOff, 1e7f},
        {"a turn", Mode::Rotate, QRTGravityOff, 1e7f},
        {"a turn of the bolt alone", Mode::Rotate, QRTGravityOff, 50},
        {"… with gravity", Mode::Rotate, QRTGravityNearest, 50},
    };
    for (const auto& c : cases) {
        // Where the eye went, step by step: first near the origin, then far away.
        std::vector<QRTMathVector> ways[2];
        for (const float away : {0.f, Away}) {
            QRT3DRep scene;
            // The middle of the sphere is about 4 from the target of the view, and moves along
            // with it to the far place.
            scene.SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(away + 90, 180, -50), c.sceneRadius, 0));
            const auto viewer = QRTRef<QRTViz3DViewer>::Take(new QRTViz3DViewer("Railway", int(Width), int(Height)));
            viewer->Create(nullptr);
            viewer->AddRep(&scene);
            QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
            view.SetGravityMode(c.gravity);
            view.SetFocus(200);
            view.Set({away + 10, 20, 30}, QRTMathDirectionf(1, 2, -1), QRTMathDirectionf(0, 0, 1));
            const auto editor =
                QRTRef<QRTBasic3DViewpointEditor>::Take(new QRTBasic3DViewpointEditor("Railway", view, c.mode));
            Hand hand(*editor, *viewer);
            // The drag is played step by step here, as the planes are set before each motion and
            // the eye is noted after it.
            hand.Press(450, 200);
            for (int step = 1; step <= 100; ++step) {
                view.SetNearFar(Width, Height, viewer->GetMMInSupportUnit()); // as frames do
                hand.Move(450.f + static_cast<float>(step), 200);
                // Counted from the start, so that both ways can be compared. The plain origin is
                // in floats and would jump by whole units out there.
                ways[away > 0].push_back(view.GetExactOrigin() - QRTMathPoint(away + 10, 20, 30));
            }
            hand.Release();
            viewer->RemoveRep(&scene);
        }
        double farthest = 0;
        // Steps are compared one by one and the largest gap is kept, so a jump in the middle shows
        // even if the ends agree.
        for (std::size_t i = 0; i < ways[0].size(); ++i)
            farthest = std::max(farthest, (ways[0][i] - ways[1][i]).Length());
        EXPECT_LT(farthest, 0.03) << c.what << ": a tenth of a pixel";
    }
}

/// No gesture in any mode leaves a camera that isn't one.
TEST_P(Moves, CameraStaysOne)
{
    // A fixed seed repeats the same gestures on every run of a build, so the number in a failure
    // message leads back to its gesture.
    std::mt19937 random(1);
    // Gives 0 to count - 1; count must not be 0.
    const auto any = [&](int count) { return static_cast<int>(random() % count); };
    // Borders and middle of the window, places outside it, a number whose square overflows a
    // float, and two that aren't finite.
    const float places[] = {0, 1, 250, 499, 500, 999, -3000, 1e6f, 1e30f, NAN, INFINITY};
    Hand hand(*editor, *viewer);
    for (int i = 0; i < 2000; ++i) {
        const auto mode = static_cast<Mode>(any(15));
        view->SetGravityMode(static_cast<QRTViewpointGravityMode>(any(3)));
        editor->SetMode(mode);
        // Three times in four a pixel from 0 to 999, else one of the odd places.
        const auto place = [&] { return any(4) ? any(1000) : places[any(std::size(places))]; };
        // No modifiers two times in three, else any mix of the lowest three bits.
        hand.Press(place(), place(), any(3) ? 0 : any(8));
        for (int step = any(6); step > 0; --step) {
            // Three steps in five are motions; the others change the second button or press a key.
            // With no steps at all the gesture is a click.
            switch (any(5)) {
            case 0:
                hand.HoldSecond(any(2));
                break;
            case 1:
                hand.Key(static_cast<QRTDeviceKey>(1 + any(6)));
                break;
            default:
                hand.Move(place(), place());
            }
        }
        hand.Release();
        // Now and then the centre moves to 0, 0.5 or 1 on each axis, the edges of the window
        // included.
        if (any(10) == 0)
            editor->SetRotationCenterDirection(any(3) / 2.0f, any(3) / 2.0f);
        const QRTKeybdEvent key(QRTKeybdEvent::PageUp + any(8) * 0x100000, any(4), QRTKeyIsDown, 0);
        editor->HandleKeyboardEvent(&key, viewer.Get());

        // Checked after every gesture, and the camera is never put back, so small errors may add
        // up over all 2000 and still have to stay within the limits.
        const QRTMathPointf& eye = view->GetOrigin();
        const QRTMathDirectionf &sight = view->GetSightDirection(), &up = view->GetUpDirection();
        ASSERT_TRUE(std::isfinite(eye.x) && std::isfinite(eye.y) && std::isfinite(eye.z))
            << i << " in mode " << int(mode);
        // A length that isn't a number fails here too, as it is near nothing.
        ASSERT_NEAR(sight.Length(), 1, 1e-4f) << i << " in mode " << int(mode);
        ASSERT_NEAR(up.Length(), 1, 1e-4f) << i << " in mode " << int(mode);
        ASSERT_NEAR(sight * up, 0, 1e-4f) << i << " in mode " << int(mode);
        ASSERT_TRUE(std::isfinite(view->GetFocusDistance()) && view->GetFocusDistance() > 0) << i;
    }
}
