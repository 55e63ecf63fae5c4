/*
 * Moves the camera of a 3D viewpoint from the keyboard, in two ways. HandleKeyboardEvent looks the
 * event up in a table of patterns and approaches, shifts or turns by a set step, unless the
 * matching lock is on. The Key methods instead read an arrow vector from the event and hand Jump
 * or JumpAround a move and a rotation vector, scaled by the focus distance and _TurnAngle.
 * KeyRotate also relies on the _ball state that StartRotate sets up, and refreshes it after the
 * jump.
 */
#include "input/QRTKeybdEvent.h"
#include "input/QRTKeyboardEvent.h"
#include "mathematics/QRTMathConstants.h"
#include "navigation/CameraFrame.h"
#include "navigation/ViewpointFlight.h"
#include "picking/QRTPickPath.h"
#include "reps3d/QRT3DRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "viewers/QRTVizViewer.h"

#include <cmath>

// Moves by keyboard: at any time with Control and Shift, and during a gesture.

// --- At any time -----------------------------------------------------------------------------------------------------

namespace {

enum class KeyMove { Approach, Shift, Turn };

/// In the camera's frame: where the eye goes, or the axis and sense of a turn.
struct KeyPattern
{
    unsigned code, modifiers, excludedModifiers;
    KeyMove move;
    QRTMathVectorf way;
};

constexpr unsigned Control = QRTKeybdEvent::Control, Shift = QRTKeybdEvent::Shift;

// The first match wins, so rows must not overlap. Left with Control, with Shift and with both are
// three different moves: the excluded modifier keeps the first two rows from taking the third.
// Forward is negative z.
constexpr KeyPattern Patterns[] = {
    {QRTKeybdEvent::PageUp, Control, 0, KeyMove::Approach, {0, 0, -1}},
    {QRTKeybdEvent::PageDown, Control, 0, KeyMove::Approach, {0, 0, 1}},
    {QRTKeybdEvent::Up, Control, Shift, KeyMove::Shift, {0, -1, 0}}, // the scene goes up
    {QRTKeybdEvent::Down, Control, Shift, KeyMove::Shift, {0, 1, 0}},
    {QRTKeybdEvent::Left, Control, Shift, KeyMove::Shift, {1, 0, 0}},
    {QRTKeybdEvent::Right, Control, Shift, KeyMove::Shift, {-1, 0, 0}},
    {QRTKeybdEvent::Up, Shift, Control, KeyMove::Turn, {-1, 0, 0}},
    {QRTKeybdEvent::Down, Shift, Control, KeyMove::Turn, {1, 0, 0}},
    {QRTKeybdEvent::Left, Shift, Control, KeyMove::Turn, {0, -1, 0}},
    {QRTKeybdEvent::Right, Shift, Control, KeyMove::Turn, {0, 1, 0}},
    {QRTKeybdEvent::Left, Control | Shift, 0, KeyMove::Turn, {0, 0, 1}},
    {QRTKeybdEvent::Right, Control | Shift, 0, KeyMove::Turn, {0, 0, -1}},
};

const KeyPattern* FindPattern(const QRTKeybdEvent& event)
{
    for (const KeyPattern& p : Patterns)
        if (event & QRTKeybdEvent(p.code, p.modifiers, QRTKeyIsDown, p.excludedModifiers))
            return &p;
    return nullptr;
}

} // namespace

void QRT3DViewpointEditor::HandleKeyboardEvent(const QRTNotification* event, QRTVizViewer* viewer)
{
    if (!event || !viewer || !event->IsAKindOf(QRTKeybdEvent::MetaObject()))
        return;
    const KeyPattern* const pattern = FindPattern(static_cast<const QRTKeybdEvent&>(*event));
    if (!pattern)
        return;
    QRT3DViewpoint& view = *_viewpoint3D;
    const int locks = GetTransformationsEventsLocks();
    const QRTMathVectorf way = view.GetMatrix() * pattern->way;
    const bool zooms = pattern->move == KeyMove::Approach && !(locks & LockZoom);
    if (zooms && pattern->way.z < 0)
        BringTargetToCenter();
    // Read after BringTargetToCenter, which may change the target, and before the move, because
    // zoom and turn both hold on to this point.
    const QRTMathPoint target = GetExactTarget(view);

    if (zooms) {
        // With a focus distance of 100 and the target straight ahead, PageUp goes 10 forward and
        // the focus becomes 90; PageDown goes 10 back and it becomes 110.
        constexpr float Part = 0.1f;
        view.Move(way * (Part * view.GetFocusDistance()));
        view.SetFocus(static_cast<float>(view.GetExactOrigin().DistanceTo(target)));
    } else if (pattern->move == KeyMove::Shift && !(locks & LockTranslation)) {
        float width, height;
        viewer->GetGraphicSize(&width, &height);
        QRTMathPointf top, bottom, ignored; // a window's width, upright: on the near plane
        viewer->GetViewpointCoordinatesFromPixel(top, ignored, view, 0, 0);
        viewer->GetViewpointCoordinatesFromPixel(bottom, ignored, view, 0, width);
        view.Move(way * (top.DistanceTo(bottom) / 10));
    } else if (pattern->move == KeyMove::Turn && !(locks & LockRotation)) {
        // The turn is a vector along the axis with the angle in radians as its length, hence the
        // conversion from degrees.
        CameraFrame camera(view);
        camera.Turn(way * static_cast<float>(QRTGetKeyboardRotationAngleValue() * QRTDegreeToRadian), target);
        view.BeginModification();
        view.SetExactly(camera.eye, camera.sight, camera.up);
        view.EndModification(1);
    }
}

// --- During a gesture ------------------------------------------------------------------------------------------------

namespace {

/// Along the camera's z axis: a step forward, or a shorter one back.
float GetStep(float focus, float halfDoublings)
{
    // Zero gives no step. With a focus of 10, a value of 1 gives 10 * (1 - 1.414) = -4.14, and -1
    // gives 10 * (1 - 0.707) = 2.93. A value of 2 would cover the whole focus distance.
    return focus * (1 - std::exp2(halfDoublings / 2));
}

QRTMathVectorf GetKeyTurn(const QRTMathVectorf& arrow, float angle)
{
    // Up and down turn by half the angle that left and right do. The z part is left out because
    // GetStep takes it.
    return {-0.5f * angle * arrow.y, angle * arrow.x, 0};
}

} // namespace

void QRT3DViewpointEditor::KeyTilt(QRTKeyboardEvent& event)
{
    QRTMathVectorf arrow;
    if (event.IsArrow(arrow))
        Jump({0, 0, GetStep(_viewpoint3D->GetFocusDistance(), arrow.z)}, GetKeyTurn(arrow, _TurnAngle));
}

void QRT3DViewpointEditor::KeyZoomAndTurn(QRTKeyboardEvent& event)
{
    QRTMathVectorf arrow;
    if (event.IsArrow(arrow) && !_viewpoint3D->IsProjectionDirection())
        JumpAround({0, 0, GetStep(_viewpoint3D->GetFocusDistance(), arrow.z)}, GetKeyTurn(arrow, _TurnAngle));
}

// The y and z parts are added before GetStep, so vertical arrows zoom as the depth keys do and
// only x turns.
void QRT3DViewpointEditor::KeyZoom(QRTKeyboardEvent& event)
{
    QRTMathVectorf arrow;
    if (event.IsArrow(arrow) && !_viewpoint3D->IsProjectionDirection())
        JumpAround({0, 0, GetStep(_viewpoint3D->GetFocusDistance(), arrow.z + arrow.y)}, {0, _TurnAngle * arrow.x, 0});
}

void QRT3DViewpointEditor::KeyboardTranslate(QRTKeyboardEvent& event)
{
    QRTMathVectorf arrow;
    if (!event.IsArrow(arrow))
        return;
    // With a focus of 100 and an angle of 45 degrees, half is 100 * 1 / 2 = 50. The eye moves
    // against the arrow, so the scene seems to go along with it.
    const float focus = _viewpoint3D->GetFocusDistance();
    const float half = static_cast<float>(focus * std::tan(_viewpoint3D->GetAngle() * QRTDegreeToRadian)) / 2;
    Jump({-half * arrow.x, -half * arrow.y, GetStep(focus, arrow.z)}, {});
}

// An x of 1 and a y of -1 roll in the same sense; equal x and y cancel out.
void QRT3DViewpointEditor::KeyRoll(QRTKeyboardEvent& event)
{
    QRTMathVectorf arrow;
    if (event.IsArrow(arrow))
        JumpAround({}, {0, 0, (arrow.x - arrow.y) * _TurnAngle});
}

/// The ball goes along with the camera.
void QRT3DViewpointEditor::KeyRotate(QRTKeyboardEvent& event)
{
    QRTMathVectorf arrow;
    if (!event.IsArrow(arrow))
        return;
    // In the upright mode it does not matter whether the ball was missed. Otherwise a miss leaves
    // only the roll, as in DriveRotate.
    QRT3DViewpoint& view = *_viewpoint3D;
    if (view.GetGravityMode() == QRTGravityNearest || !_ball.isMissed)
        JumpAround({0, 0, GetStep(view.GetFocusDistance(), arrow.z)}, GetKeyTurn(arrow, _TurnAngle));
    else
        KeyRoll(event);

    // The jump can change the focus distance, so the radius has to be renewed before GripBall,
    // which measures with it. The cursor has not moved, hence _lastPosition.
    _ball.radius = GetBallRadius();
    GripBall(_lastPosition, view.GetSightDirection() * view.GetFocusDistance());
    _ball.cross = nullptr; // the next ball gets a new one
    ShowFocusPoint(UpdateBall(), 0);
    if (_vizViewer)
        _vizViewer->Draw();
}

// Moves the eye back and lengthens the focus by the same amount, so the target stays where it was:
// with a focus of 100 and a part of 0.5, the eye goes back 50 and the focus becomes 150. The part
// must be above -1, or the focus would not stay positive.
void QRT3DViewpointEditor::JumpBackwardOf(float part)
{
    QRT3DViewpoint& view = *_viewpoint3D;
    const QRTMathPointf target = view.GetTarget();
    const float focus = view.GetFocusDistance();
    view.BeginModification();
    view.Move(view.GetSightDirection() * (-focus * part));
    view.SetFocus(focus * (part + 1));
    KeepHeightAndTarget(target);
    view.EndModification(1);
}
