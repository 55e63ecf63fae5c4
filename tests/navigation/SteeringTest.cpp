// Where keys, clicks, the less usual drags and the space mouse bring a camera, and the cross at its target.

#include "Hand.h"

#include "foundation/QRTRender.h"
#include "input/QRTKeybdEvent.h"
#include "mathematics/QRTMathConstants.h"
#include "navigation/QRT3DTargetMarkerGP.h"
#include "navigation/QRTBasic3DViewpointEditor.h"
#include "reps3d/QRT3DPointRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/QRTMessage.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

using Mode = QRTBasic3DViewpointEditorMode;

namespace {

constexpr float Width = 800, Height = 400, Focus = 100;

class Steering : public testing::Test
{
protected:
    Steering()
    {
        GivePlainWindowsToViewers();
        viewer = QRTRef<QRTViz3DViewer>::Take(new QRTViz3DViewer("Steering", int(Width), int(Height)));
        viewer->Create(nullptr);
        view = viewer->GetMain3DViewpoint();
        view->SetGravityMode(QRTGravityOff);
        // KeysMoveDuringAGesture derives its pan from this angle, as tan(20 degrees) / 2, so the
        // two numbers change together.
        view->SetAngle(20);
        editor =
            QRTRef<QRTBasic3DViewpointEditor>::Take(new QRTBasic3DViewpointEditor("Steering", *view, Mode::Examine));
        PutBack();
    }

    // Sets the camera and then notes its frame, against which ExpectEye and ExpectTarget measure.
    // The given up direction isn't square to the line of sight, so the directions are read back
    // from the view. The focus is set before the target is read, because the target lies that far
    // along the sight. Mode and angle stay as they are.
    void PutBack()
    {
        view->Set({10, 20, 30}, QRTMathDirectionf(1, 2, -1), QRTMathDirectionf(0, 0, 1));
        view->SetFocus(Focus);
        target = view->GetTarget();
        right = view->GetRightDirection();
        up = view->GetUpDirection();
        sight = view->GetSightDirection();
    }

    void Type(int key, unsigned modifiers, QRTKeybdType kind = QRTKeyIsDown) const
    {
        const QRTKeybdEvent event(kind, static_cast<unsigned>(key), modifiers, 1);
        editor->HandleKeyboardEvent(&event, viewer.Get());
    }

    /// Seen from the former target, in the former camera's frame and in focus distances: at first (0, 0, 1).
    void ExpectEye(QRTMathVectorf wanted, const char* what) const
    {
        // For a camera that has not moved, eye is -100 times the sight: its products with right
        // and up are 0, and the last line gives 1. The tolerance is a ten-thousandth of the focus,
        // 0.01 units, as in ExpectTarget.
        const QRTMathVectorf eye = view->GetOrigin() - target;
        EXPECT_NEAR(eye * right / Focus, wanted.x, 1e-4f) << what;
        EXPECT_NEAR(eye * up / Focus, wanted.y, 1e-4f) << what;
        EXPECT_NEAR(-(eye * sight) / Focus, wanted.z, 1e-4f) << what;
    }
    void ExpectTarget(const char* what) const { EXPECT_LT(view->GetTarget().DistanceTo(target), 1e-2f) << what; }

    QRTRef<QRTViz3DViewer> viewer;
    QRT3DViewpoint* view;
    QRTRef<QRTBasic3DViewpointEditor> editor;
    QRTMathPointf target;
    QRTMathDirectionf right, up, sight;
};

/// Keeps the lines that are drawn, and where.
class Lines : public QRTRender
{
public:
    using QRTRender::PushMatrix;
    using QRTRender::QRTRender;

    // Only the shift is kept, so the ends that follow are relative to place. Returning this sends
    // further drawing to the same object, and as no other render is made, PopMatrix has nothing to
    // give back.
    QRTRender* PushMatrix(const QRT4x4Matrix& matrix) override
    {
        matrix.GetTranslation(place);
        return this;
    }
    void PopMatrix(QRTRender*) override {}
    // Points are packed as x, y, z, so point i begins at 3 * i. The ends of later calls are
    // appended.
    void ImmediateDraw3DLine(const float* points, int count, int, TessFlag) override
    {
        for (int i = 0; i < count; ++i)
            ends.emplace_back(points + 3 * i);
    }

    QRTMathVectorf place;
    std::vector<QRTMathVectorf> ends;
};

} // namespace

TEST_F(Steering, KeysMoveAtAnyTime)
{
    constexpr unsigned Control = QRTKeybdEvent::Control, Shift = QRTKeybdEvent::Shift;
    // Taken from the setting, so the test follows whatever angle it has. The eye goes round the
    // target on a circle of radius 1, which gives the sine and cosine. When the scene turns to the
    // left, the eye goes to the right.
    const float angle = static_cast<float>(QRTGetKeyboardRotationAngleValue() * QRTDegreeToRadian),
                aside = std::sin(angle), behind = std::cos(angle);
    const struct
    {
        const char* what;
        int key;
        unsigned modifiers;
        QRTMathVectorf eye;
    } cases[] = {
        {"nearer", QRTKey::PageUp, Control, {0, 0, 0.9f}},
        {"farther", QRTKey::PageDown, Control, {0, 0, 1.1f}},
        {"turned to the left", QRTKey::Left, Shift, {aside, 0, behind}}, // the scene, that is
        {"turned to the right", QRTKey::Right, Shift, {-aside, 0, behind}},
        {"turned up", QRTKey::Up, Shift, {0, -aside, behind}},
        {"turned down", QRTKey::Down, Shift, {0, aside, behind}},
        {"rolled to the left", QRTKey::Left, Control | Shift, {0, 0, 1}},
        {"without Control or Shift", QRTKey::Left, 0, {0, 0, 1}},
    };
    for (const auto& [what, key, modifiers, eye] : cases) {
        PutBack();
        // First the release alone, which must change nothing, then the press from the same place.
        Type(key, modifiers, QRTKeyIsUp);
        ExpectEye({0, 0, 1}, "a key that comes up");
        Type(key, modifiers);
        ExpectEye(eye, what);
        ExpectTarget(what);
        const bool isRolled = modifiers == (Control | Shift);
        // Rolling leaves the eye where it is, so only the up direction shows it: it leans towards
        // the former right by the sine of the angle.
        EXPECT_NEAR(view->GetUpDirection() * right, isRolled ? aside : 0, 1e-4f) << what;
    }

    // A tenth of the view's width, as much upwards
    const struct
    {
        int key;
        QRTMathPoint2Df pixel;
    } pans[] = {
        {QRTKey::Left, {320, 200}}, {QRTKey::Right, {480, 200}}, {QRTKey::Up, {400, 120}}, {QRTKey::Down, {400, 280}}};
    for (const auto& [key, wanted] : pans) {
        PutBack();
        QRTMathPointf nearPoint, farPoint;
        viewer->GetViewpointCoordinatesFromPixel(nearPoint, farPoint, *view, Width / 2, Height / 2);
        Type(key, Control);
        QRTMathPoint2Df pixel;
        view->ComputePixelFromModel(nearPoint, pixel, Width, Height, viewer->GetMMInSupportUnit(), 1);
        EXPECT_LT(pixel.DistanceTo(wanted), 1) << pixel.x << ' ' << pixel.y;
    }
}

TEST_F(Steering, KeysMoveDuringAGesture)
{
    // In numbers, step is 0.414, stepBack 0.293, turn 11.25 degrees and half 0.182. Page Up thus
    // leaves 0.586 of the distance and Page Down makes it 1.293. Turning upwards takes half of
    // turn.
    const float step = std::sqrt(2.0f) - 1, stepBack = 1 - std::sqrt(0.5f), turn = static_cast<float>(QRTPI / 16),
                half = static_cast<float>(std::tan(20 * QRTDegreeToRadian) / 2);
    const struct
    {
        const char* what;
        Mode mode;
        QRTDeviceKey key;
        QRTMathVectorf eye;
        bool keepsTarget;
    } cases[] = {
        {"zoom, Page Up", Mode::Zoom, QRTDeviceKey::PageUp, {0, 0, 1 - step}, true},
        {"zoom, Page Down", Mode::Zoom, QRTDeviceKey::PageDown, {0, 0, 1 + stepBack}, true},
        {"zoom, up", Mode::Zoom, QRTDeviceKey::Up, {0, 0, 1 - step}, true},
        {"zoom, left", Mode::Zoom, QRTDeviceKey::Left, {std::sin(turn), 0, std::cos(turn)}, true},
        {"pan, left", Mode::Pan, QRTDeviceKey::Left, {half, 0, 1}, false},
        {"pan, up", Mode::Pan, QRTDeviceKey::Up, {0, -half, 1}, false},
        {"pan, Page Up", Mode::Pan, QRTDeviceKey::PageUp, {0, 0, 1 - step}, false},
        {"turn, right", Mode::Rotate, QRTDeviceKey::Right, {-std::sin(turn), 0, std::cos(turn)}, true},
        {"turn, up", Mode::Rotate, QRTDeviceKey::Up, {0, -std::sin(turn / 2), std::cos(turn / 2)}, true},
    };
    for (const auto& [what, mode, key, eye, keepsTarget] : cases) {
        PutBack();
        editor->SetMode(mode);
        Hand hand(*editor, *viewer);
        hand.Press(Width / 2, Height / 2);
        hand.Key(key);
        ExpectEye(eye, what);
        if (keepsTarget)
            ExpectTarget(what);
        hand.Release();
    }

    PutBack();
    editor->SetMode(Mode::Rotate);
    Hand hand(*editor, *viewer);
    // 790 of 800 pixels across: the key that turns the camera about the target from the middle now
    // rolls it. The eye stays, and up leans by sin(11.25 degrees), 0.195.
    hand.Press(Width - 10, Height / 2);
    hand.Key(QRTDeviceKey::Right);
    hand.Release();
    ExpectEye({0, 0, 1}, "beside the ball");
    EXPECT_NEAR(view->GetUpDirection() * right, std::sin(turn), 1e-4f);
}

TEST_F(Steering, TurnsAboutAnAxisLeaveTheAxisWhereItIs)
{
    // The axis passes 5 units beside the target, so a turn about the target instead would change
    // the distances below.
    const QRTMathPointf foot = target + right * 5;
    editor->SetRotateAxis(QRTMathLine(QRTMathPoint(foot), QRTMathDirection(QRTMathVector(up))));
    editor->SetMode(Mode::AxisRotate);
    Hand hand(*editor, *viewer);
    hand.Drag({400, 200}, {450, 230});
    // Makes sure that the eye has moved, since the distances would also hold for a view at rest.
    EXPECT_GT(view->GetOrigin().DistanceTo(target - sight * Focus), 5);
    // A turn about a line keeps the distance to each of its points. An eye that keeps its distance
    // from several of them can only have moved on a circle around the line.
    for (const float height : {-10.f, 0.f, 10.f}) {
        const QRTMathPointf point = foot + up * height;
        EXPECT_NEAR(point.DistanceTo(view->GetOrigin()), point.DistanceTo(target - sight * Focus), 1e-2f) << height;
    }
    EXPECT_NEAR(view->GetUpDirection() * up, 1, 1e-5f);
}

/// With Control the hand on a flight zooms and turns; a click steps back.
TEST_F(Steering, AFlyingHandTurnsOnlyAfterTenPixels)
{
    editor->SetMode(Mode::Fly);
    Hand hand(*editor, *viewer);
    const auto drag = [&hand](float x, float y) {
        hand.Press(400, 200, QRTMouseEvent::Control);
        hand.Move(400, 200); // no click any more
        hand.Move(x, y);
        hand.Release();
    };
    // The nine pixels aside are below the ten of the test's name, so the eye comes straight in,
    // and 100 pixels halve its distance.
    drag(409, 100);
    ExpectEye({0, 0, 0.5f}, "100 pixels up, 9 aside");
    ExpectTarget("100 pixels up");
    PutBack();
    drag(500, 200);
    // The sight turns and yet the target stays, so the eye went round it.
    ExpectTarget("100 pixels aside");
    EXPECT_GT(view->GetSightDirection().AngleTo(sight), 0.1f);
    PutBack();
    hand.Press(400, 200, QRTMouseEvent::Control);
    hand.Release();
    ExpectEye({0, 0, 2}, "a click");
    ExpectTarget("a click");
}

/// In perspective. A flight goes half the way there; a walk stays on its floor.
TEST_F(Steering, AClickAimsAtWhatItMeets)
{
    // This is 80 ahead of the eye, 8 to the right and 5 up, so sqrt(6489) = 80.6 away. A flight
    // ends 40.3 from it, and 0.45 of the way is 36.2.
    const QRTMathPointf thing = target + right * 8 + up * 5 - sight * 20.f;
    // It lives on the stack, so it has to leave the viewer before the test ends.
    QRT3DPointRep mark(thing, QRTSymbolType(1));
    viewer->AddRep(&mark);
    for (const Mode mode : {Mode::Examine, Mode::Fly, Mode::Walk}) {
        PutBack();
        editor->SetMode(mode);
        Hand hand(*editor, *viewer);
        const QRTMathPointf eye = view->GetOrigin();
        view->SetNearFar(Width, Height, viewer->GetMMInSupportUnit()); // as frames do
        QRTMathPoint2Df pixel;
        view->ComputePixelFromModel(thing, pixel, Width, Height, viewer->GetMMInSupportUnit(), 1);
        hand.Press(pixel.x, pixel.y);
        hand.Release();
        EXPECT_LT(view->GetTarget().DistanceTo(thing), 0.1f) << int(mode);
        const QRTMathVectorf way = view->GetOrigin() - eye;
        if (mode == Mode::Examine)
            EXPECT_EQ(way.Length(), 0);
        else
            EXPECT_GT(way.Length(), 0.45f * thing.DistanceTo(eye)) << int(mode);
        if (mode == Mode::Walk)
            EXPECT_NEAR(way * up, 0, 1e-2f);
        else
            EXPECT_NEAR(view->GetOrigin().DistanceTo(thing), thing.DistanceTo(eye) * (mode == Mode::Fly ? 0.5f : 1),
                        0.1f);
    }
    viewer->RemoveRep(&mark);
}

TEST_F(Steering, ASpaceMouseAnimatesTheViewUntilItRests)
{
    QRTMathVectorf none, push(0, 0, 1), twist(0, 0.5f, 0);
    for (const Mode mode : {Mode::TurnAround, Mode::PanZoom, Mode::Walk, Mode::Fly, Mode::Rotate}) {
        editor->SetMode(mode);
        Hand hand(*editor, *viewer);
        // Walk and Fly are expected to have a glider, and only while the device is pushed.
        const bool flies = mode == Mode::Walk || mode == Mode::Fly;
        editor->SpaceMove(push, twist);
        EXPECT_TRUE(view->IsAnimated()) << int(mode);
        EXPECT_EQ(editor->GetFlyGlider() != nullptr, flies) << int(mode);
        editor->SpaceMove(none, none);
        EXPECT_FALSE(view->IsAnimated()) << int(mode);
        EXPECT_FALSE(editor->GetFlyGlider()) << int(mode);

        // Starts again so that there is a motion for the lock to stop; the same push then ends it.
        editor->SpaceMove(push, twist);
        editor->SetTransformationsEventsLocks(QRTViewpointEditor::LockRotation); // the other hand begins a polygon
        editor->SpaceMove(push, twist);
        EXPECT_FALSE(view->IsAnimated()) << int(mode);
        // The rounds share one editor, so a lock left on would stop the first push in the next
        // mode.
        editor->SetTransformationsEventsLocks(0);
    }
}

TEST_F(Steering, ACrossMarksTheTargetAndTheNorth)
{
    const QRTSupport support(int(Width), int(Height), nullptr);
    Lines lines(support);
    QRT3DTargetMarkerGP(viewer.Get()).ImmediateDraw(lines, view, nullptr);
    EXPECT_LT((lines.place - QRTMathVectorf(target)).Length(), 1e-3f);
    ASSERT_EQ(lines.ends.size(), 10u);
    // 50 pixels, turned into model units at the depth of the target.
    const float size = 50 * lines.GetPixelFromModelRatio(target);
    const QRTMathVectorf vertical(viewer->GetVertical()), north(viewer->GetNorth());
    EXPECT_GT(size, 0);
    EXPECT_NEAR(lines.ends[0] * vertical, size, 1e-4f * size);
    float south = 0, gap = size;
    for (const QRTMathVectorf& end : lines.ends) {
        south = std::min(south, end * north);
        // Ends without a share towards the north are left out. The nearest of the others should be
        // 0.15 of 50, or 7.5 pixels, from the centre. If there is none, gap stays at size and
        // fails below.
        if (end * north > 1e-4f * size)
            gap = std::min(gap, end * north);
    }
    EXPECT_NEAR(south, -size, 1e-4f * size);
    EXPECT_NEAR(gap, 0.15f * size, 1e-4f * size) << "the arm to the north comes nearer";
}
