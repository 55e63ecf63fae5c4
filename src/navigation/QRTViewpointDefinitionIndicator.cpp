/*
 * Turns mouse events into a new camera placement, worked out on a private copy of the main
 * viewpoint, so the view itself stays put until the button comes up. Preactivate makes the copy
 * and picks the point under the cursor, Move picks again, and BeginManipulate notes the press.
 * From there Manipulate changes the copy according to _step, which motion and button changes push
 * forward, and EndManipulate animates the viewer to the result. One pick path carries first the
 * marker and then the camera; it is undrawn before what it shows changes and drawn again
 * afterwards.
 */
#include "navigation/QRTViewpointDefinitionIndicator.h"

#include "input/QRTViewerEvent.h"
#include "mathematics/QRTMathConstants.h"
#include "navigation/QRT3DViewpointEditor.h"
#include "navigation/QRT3DViewpointRep.h"
#include "picking/QRTPickPathList.h"
#include "reps3d/QRT3DCustomRep.h"
#include "support/QRTSupport.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>

namespace {

float GetDistance(const QRTMathPoint2Df& a, const QRTMathPoint2Df& b)
{
    return std::hypot(a.x - b.x, a.y - b.y);
}

} // namespace

// The copy made here only serves until Preactivate replaces it with one of the viewer's main
// viewpoint.
QRTViewpointDefinitionIndicator::QRTViewpointDefinitionIndicator(QRTCommand* father, QRT3DViewpoint& viewpoint,
                                                                 QRT3DCustomRep* marker)
    : QRT3DIndicator(father, "EditorBuidler", viewpoint),
      _defined(QRTRef<QRT3DViewpoint>::Take(new QRT3DViewpoint(viewpoint))),
      _marker(marker)
{}

QRTViewpointDefinitionIndicator::~QRTViewpointDefinitionIndicator()
{
    if (_marker)
        _marker->Destroy();
    if (_camera)
        _camera->Destroy();
}

const QRTMouseEvent* QRTViewpointDefinitionIndicator::GetMouse(QRTNotification* event)
{
    // Each cast follows its type test, and a null event gives null. Preactivate relies on this: a
    // mouse event found here proves that the event is a viewer event.
    const bool isOfViewer = event && event->IsAKindOf(QRTViewerEvent::MetaObject());
    QRTDeviceEvent* const input = isOfViewer ? static_cast<QRTViewerEvent*>(event)->GetDeviceEvent() : nullptr;
    return input && input->IsAKindOf(QRTMouseEvent::MetaObject()) ? static_cast<QRTMouseEvent*>(input) : nullptr;
}

// --- Aiming ----------------------------------------------------------------------------------------------------------

void QRTViewpointDefinitionIndicator::Aim(const QRTMouseEvent& event)
{
    const QRT3DViewpoint& main = *_viewer->GetMain3DViewpoint();
    const auto window = static_cast<float>(_viewer->GetPickWindowSize());
    QRTPickPathList hits;
    _viewer->Pick(QRTPickSimple, event.position.x, event.position.y, window / 2, window / 2, hits);
    // Stays false on a miss; _aim and the copy then keep their former values.
    _hasAim = false;
    for (const QRTPickPath* const hit : *hits.GetPickPathList()) {
        // Hits in other viewpoints are passed over, and the first one left decides.
        if (!hit || hit->Size() == 0 || hit->GetViewpoint() != &main)
            continue;
        _hasAim = true;
        _aim = hit->GetMatrix() * hit->GetIntersection();
        const QRTMathVectorf toAim = _aim - main.GetOrigin();
        // Only a perspective camera turns towards the point, and a zero vector has no direction to
        // turn to.
        if (_defined->GetProjectionType() == QRTPerspectiveProjection && toAim.Length() > 0)
            _defined->SetSightDirection(QRTMathDirectionf(toAim));
        // Depth along the sight just set, so this has to follow the turn. With toAim (3, 0, 4), a
        // parallel sight of (0, 0, 1) gives 4, while a perspective one has become (0.6, 0, 0.8)
        // and gives 5.
        _defined->SetFocus(toAim * _defined->GetSightDirection());
        return;
    }
}

void QRTViewpointDefinitionIndicator::ShowMarker()
{
    if (!_hasAim)
        return;
    _viewer->AddRepFurtive(_marker);
    _viewer->DrawElement(*_path);
}

void QRTViewpointDefinitionIndicator::HideMarker()
{
    if (!_hasAim)
        return;
    _viewer->RemoveRepFurtive(_marker);
    _viewer->UndrawElement(*_path);
}

MInfo QRTViewpointDefinitionIndicator::Preactivate(QRTNotification* event, QRTManipulator*)
{
    const QRTMouseEvent* const mouse = GetMouse(event);
    if (!mouse || !static_cast<QRTViewerEvent*>(event)->GetVizViewer())
        return 1;
    _viewer = static_cast<QRTViewerEvent*>(event)->GetVizViewer();
    if (_step != Step::Idle) {
        Aim(*mouse);
        _viewer->DrawElement(*_path);
        return 1;
    }
    // Taken anew for each definition, because the view may have moved since, and before Aim, which
    // writes into it.
    _defined = QRTRef<QRT3DViewpoint>::Take(new QRT3DViewpoint(*_viewer->GetMain3DViewpoint()));
    Aim(*mouse);
    constexpr int OnTop = 2;
    _path = QRTMake<QRTPickPath>(_marker);
    _path->SetFurtive(1);
    _path->SetZBuffer(OnTop);
    _path->SetViewpoint(_viewer->GetMain3DViewpoint());
    ShowMarker();
    _step = Step::Aims;
    return 1;
}

MInfo QRTViewpointDefinitionIndicator::Move(QRTNotification* event, QRTManipulator*)
{
    const QRTMouseEvent* const mouse = GetMouse(event);
    if (mouse && _viewer && _path) {
        // Has to come before Aim: HideMarker goes by the _hasAim with which the marker was shown,
        // and a miss would clear it and leave the marker on screen.
        HideMarker();
        Aim(*mouse);
        ShowMarker();
    }
    return 1;
}

MInfo QRTViewpointDefinitionIndicator::EndPreactivate(QRTNotification* event, QRTManipulator* origin)
{
    if (_step == Step::Idle)
        return QRT3DIndicator::EndPreactivate(event, origin);
    // _step is left alone, so a Preactivate that follows goes on with this definition and copies
    // no viewpoint.
    if (_viewer)
        HideMarker();
    return 1;
}

// --- Placing ---------------------------------------------------------------------------------------------------------

MInfo QRTViewpointDefinitionIndicator::BeginManipulate(QRTNotification* event, QRTManipulator*)
{
    const QRTMouseEvent* const mouse = GetMouse(event);
    if (!mouse)
        return 1;
    // Without an aim the step stays at Aims, for which Manipulate changes nothing and
    // EndManipulate returns early.
    if (_hasAim) {
        _step = Step::Pressed;
        _press = mouse->position;
    }
    _buttons = mouse->combination;
    return 1;
}

/// A second button turns, whatever was set before.
void QRTViewpointDefinitionIndicator::FollowButtons(const QRTMouseEvent& event)
{
    _buttons = event.combination;
    const bool isSecond = event.combination & QRTMouseEvent::FirstOtherButton;
    // Turning is first entered by the second button, and not before the drag has begun. After that
    // any change of buttons switches between Turns and SetsDistanceAgain.
    const bool begins =
        _step == Step::SetsDistanceAgain || (isSecond && (_step == Step::SetsDistance || _step == Step::Flicked));
    if (_step == Step::Turns)
        _step = Step::SetsDistanceAgain;
    else if (begins) {
        // TurnCamera measures from here, so the first turn does not jump by the way covered while
        // the distance was set.
        _step = Step::Turns;
        _lastTurn = event.position;
    }
}

MInfo QRTViewpointDefinitionIndicator::Manipulate(QRTNotification* event, QRTManipulator*)
{
    constexpr float Threshold = 3; // pixels
    if (!_viewer)
        return 0;
    const QRTMouseEvent* const mouse = GetMouse(event);
    if (!mouse)
        return 1;
    if (mouse->combination != _buttons) {
        FollowButtons(*mouse);
        return 1;
    }
    switch (_step) {
    case Step::Pressed:
        // Keeps a shaky click from becoming a drag: a move of (2, 2) is 2.83 pixels and still a
        // press, (3, 1) is 3.16 and starts one.
        if (GetDistance(mouse->position, _press) <= Threshold)
            break;
        // The distance is set first, so that the camera appears where it belongs.
        _step = Step::SetsDistance;
        SetDistance(*mouse);
        ShowCamera();
        _dragStart = {mouse->position, mouse->GetTimeStamp()};
        // Filling the slots with the start gives IsFlick valid moments from its first call and
        // drops those of an earlier drag.
        _history.fill(_dragStart);
        _highestSpeed = 0;
        break;
    case Step::SetsDistance:
        // IsFlick also records the motion, so it has to see each one made in this step.
        if (IsFlick(*mouse)) {
            float width, height;
            _viewer->GetGraphicSize(&width, &height);
            const QRTSupport* const support = _viewer->GetSupport();
            // The aim in pixels: with the cursor's position it gives the line that HasLeftFlick
            // measures against.
            _viewer->GetMain3DViewpoint()->ComputePixelFromModel(
                _aim, _flickFrom, width, height, _viewer->GetMMInSupportUnit(), support ? support->GetRatioWH() : 1);
            _flickTo = mouse->position;
            _step = Step::Flicked;
        } else {
            SetDistance(*mouse);
        }
        break;
    case Step::Flicked:
        if (HasLeftFlick(mouse->position)) {
            _step = Step::Turns;
            _lastTurn = mouse->position;
        } else {
            SetDistance(*mouse);
        }
        break;
    case Step::Turns:
        TurnCamera(*mouse);
        break;
    case Step::SetsDistanceAgain:
        SetDistance(*mouse);
        break;
    default:
        break;
    }
    return 1;
}

void QRTViewpointDefinitionIndicator::ShowCamera()
{
    // The marker goes while the path still holds it; after Load the path stands for the camera and
    // could no longer undraw it.
    _viewer->RemoveRepFurtive(_marker);
    _viewer->UndrawElement(*_path);
    if (!_camera) {
        const bool isIn3D = _viewer->IsAKindOf(QRTViz3DViewer::MetaObject());
        _camera =
            QRT3DViewpointRep::CreateRep(_defined.Get(), isIn3D ? static_cast<QRTViz3DViewer*>(_viewer) : nullptr);
        _viewer->AddRepFurtive(_camera);
        _path->Load(_camera);
    }
    _viewer->DrawElement(*_path);
}

/// The farther the cursor is from the aim, in its plane, the more the camera sees: it stands where that fills its view.
void QRTViewpointDefinitionIndicator::SetDistance(const QRTMouseEvent& event)
{
    _viewer->UndrawElement(*_path);
    float width, height;
    _viewer->GetGraphicSize(&width, &height);
    QRTMathPointf nearPoint, farPoint;
    _viewer->GetViewpointCoordinatesFromPixel(nearPoint, farPoint, *_viewer->GetMain3DViewpoint(), event.position.x,
                                              event.position.y);
    const QRTMathVectorf sight = _defined->GetSightDirection(), up = _defined->GetUpDirection(),
                         ray = farPoint - nearPoint;
    // A ray parallel to the plane never meets it, and the width is a divisor below.
    if (ray * sight != 0 && width > 0) {
        // Where the cursor's ray meets the plane through the aim, square to the sight. With sight
        // (0, 0, 1), aim (0, 0, 10), nearPoint (0, 0, 0) and ray (1, 0, 5) the factor is 10 / 5 =
        // 2 and the point (2, 0, 10).
        const QRTMathPointf inPlane = nearPoint + ray * ((_aim - nearPoint) * sight / (ray * sight));
        const QRTMathVectorf aside = inPlane - _aim;
        // Half the height the camera must see; a sideways offset is scaled to height by the
        // window's proportions. In a window of 800 by 400 an offset of 2 to the side counts as 1,
        // and an angle of 45 degrees then puts the camera 1 before the aim.
        const float half = std::max(std::abs(aside * up), std::abs(aside * (sight ^ up)) * height / width);
        const float distance = half / std::tan(_defined->GetAngle() * static_cast<float>(QRTPI) / 180);
        // With the cursor right on the aim the distance is 0, and the camera stays where it was.
        if (distance > 0 && std::isfinite(distance)) {
            _defined->BeginModification();
            _defined->SetFocus(distance);
            _defined->SetOrigin(_aim - sight * distance);
            _defined->EndModification(1);
        }
    }
    _viewer->DrawElement(*_path);
}

void QRTViewpointDefinitionIndicator::TurnCamera(const QRTMouseEvent& event)
{
    // 100 pixels make a quarter turn.
    constexpr float RadiansPerPixel = static_cast<float>(QRTPI) / 200;
    const QRTMathVector2Df move = event.position - _lastTurn;
    _lastTurn = event.position;
    _viewer->UndrawElement(*_path);
    QRT3DViewpointEditor::RotateAround(*_defined, {-RadiansPerPixel * move.y, -RadiansPerPixel * move.x, 0},
                                       _viewer->GetMain3DViewpoint()->GetGravityDirection());
    _viewer->DrawElement(*_path);
}

/// A fast drag that has nearly stopped.
bool QRTViewpointDefinitionIndicator::IsFlick(const QRTMouseEvent& event)
{
    constexpr std::uint32_t Window = 500; // milliseconds
    constexpr float ShortestDrag = 10;
    const Moment now{event.position, event.GetTimeStamp()};
    std::rotate(_history.begin(), _history.begin() + 1, _history.end());
    _history.back() = now;
    // The oldest moment still inside the window. The search always succeeds, as the moment just
    // added has age 0.
    const auto first = std::find_if(_history.begin(), _history.end(),
                                    [&](const Moment& moment) { return now.time - moment.time <= Window; });
    float speed = 0;
    // One moment alone, or two with the same time, give no speed and would divide by zero. After a
    // pause longer than the window the speed is therefore 0, which counts as stopped.
    if (first < _history.end() - 1 && now.time != first->time)
        speed = GetDistance(now.position, first->position) / static_cast<float>(now.time - first->time) * 1000;
    _highestSpeed = std::max(_highestSpeed, speed);
    // After a peak of 1000 pixels in a second, anything below 200 is a flick once the cursor is
    // more than 10 pixels from the start. With no speed measured yet, 0 < 0 fails.
    return GetDistance(now.position, _dragStart.position) > ShortestDrag && speed < _highestSpeed / 5;
}

/// To the side: its own line still sets the distance.
bool QRTViewpointDefinitionIndicator::HasLeftFlick(const QRTMathPoint2Df& cursor) const
{
    constexpr float Deviation = 8; // pixels
    const QRTMathVector2Df line = _flickTo - _flickFrom, toCursor = cursor - _flickFrom;
    const float length = std::hypot(line.x, line.y);
    // The cross product over the length is the distance from the endless line, so going on past
    // _flickTo does not leave it. For a line of (100, 0), a cursor at (150, 9) is 9 aside and
    // leaves, at (150, 5) it stays. A line without length falls back to the distance from its
    // point.
    const float aside =
        length > 0 ? std::abs(line.x * toCursor.y - line.y * toCursor.x) / length : std::hypot(toCursor.x, toCursor.y);
    return aside > Deviation;
}

MInfo QRTViewpointDefinitionIndicator::EndManipulate(QRTNotification* event, QRTManipulator*)
{
    // Relies on the order of Step: Idle and Aims come before Pressed.
    if (!GetMouse(event) || _step < Step::Pressed || !_viewer)
        return 1;
    if (_hasAim)
        _viewer->UndrawElement(*_path);
    _path = {};
    _viewer->RemoveRepFurtive(_marker);
    // Clearing the member keeps the destructor from destroying the marker again.
    std::exchange(_marker, nullptr)->Destroy();
    if (QRT3DViewpointRep* const camera = std::exchange(_camera, nullptr)) {
        _viewer->RemoveRepFurtive(camera);
        camera->Destroy();
    }
    _step = Step::Idle;
    // The members are reset before the animation starts, and the local reference keeps the
    // viewpoint alive during the call. After a press without a drag this is the viewpoint as Aim
    // left it.
    const QRTRef<QRT3DViewpoint> defined = std::exchange(_defined, {});
    _viewer->AnimateViewpoint(*defined);
    return 1;
}
