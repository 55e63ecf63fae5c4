/*
 * Starts, steers and ends a flight, which goes one of two ways for the whole process: with a
 * glider, or by a thrust that moves the camera itself. Both keep their state in _flight and
 * subscribe to the viewer's updates, which call ComputeNextStep. A drag starts with StartFly, is
 * steered by DriveFly and KeyFly, and ends with StopFly. The glider takes its turns and velocity
 * directly, while the thrust gets them through ComputeDirection and UpdateSpeed. The last part
 * hands mouse events to an indicator while the user places a camera.
 */
#include "command/QRTRecord.h"
#include "input/QRTKeyboardEvent.h"
#include "input/QRTViewerEvent.h"
#include "navigation/FlightSwitches.h"
#include "navigation/QRTViewpointDefinitionIndicator.h"
#include "navigation/ViewpointFlight.h"
#include "picking/QRTPickPathList.h"
#include "settings/LoadedEnvironment.h"
#include "settings/QRTVisualizationSettings.h"
#include "system/QRTEnvironment.h"
#include "system/QRTProcess.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// How a flight begins, is steered and ends. Its steps stand in QRT3DViewpointEditorFlyStep.cpp.

using QRTInternal::FlightSwitches, QRTInternal::LoadedEnvironment;

namespace {

bool HasButton(const QRTMouseEvent& event)
{
    return event.combination & QRTMouseEvent::FirstOtherButton;
}

} // namespace

bool QRT3DViewpointEditor::UsesGlider()
{
    // The static is set at the first call, so a later change of the record mode can't switch a
    // flight under way from one kind of state to the other. Record modes 1 and 2 lead to the
    // thrust, unless QRTNewFly is set.
    static const bool usesGlider =
        (QRTRecord::RecordMod() != 1 && QRTRecord::RecordMod() != 2) || QRTGetEnv("QRTNewFly");
    return usesGlider;
}

// --- Steps come with the viewer's updates ----------------------------------------------------------------------------

void QRT3DViewpointEditor::UpdateAnimation(unsigned)
{
    // Works as a switch. With a glider, a call subscribes and the next one unsubscribes, which is
    // why StartFly and EndFly look at the subscription first. Without one it follows the speeds:
    // it subscribes once something moves, unsubscribes when all stands still, and otherwise
    // changes nothing.
    Flight& flight = *_flight;
    constexpr float Standing = 1e-15f;
    const bool moves = flight.rotationSpeed.Length() + flight.translationSpeed.Length() > Standing;
    if (!flight.subscription) {
        if (!UsesGlider() && !moves)
            return;
        if (!_vizViewer)
            return;
        flight.viewpointLife = _viewpoint3D->GetLife();
        _viewpoint3D->StartAnimation(this);
        flight.subscription =
            AddCallback(_vizViewer, QRTVizViewer::VIEWER_UPDATE(), &QRT3DViewpointEditor::ComputeNextStep);
        // Zero tells StepThrust that there is no earlier step to measure from; it then takes the
        // duration of the viewer's last update.
        flight.lastStepTime = 0;
        _vizViewer->GenerateUpdateEvent();
    } else if (UsesGlider() || !moves) {
        RemoveCallback(std::exchange(flight.subscription, 0));
        _viewpoint3D->StopAnimation(this);
    }
}

void QRT3DViewpointEditor::StartFly()
{
    // Zero makes the first glider step last 0 milliseconds, so the time since an earlier flight
    // isn't flown.
    FlightSwitches::lastStep = 0;
    if (!_flight->subscription)
        UpdateAnimation(0);
}

void QRT3DViewpointEditor::EndFly()
{
    if (_flight->subscription)
        UpdateAnimation(0);
    // MoveGlider takes the former correction back out of the drift. One left over would push the
    // next flight's glider, whose drift never had it.
    _flight->correction = {};
}

void QRT3DViewpointEditor::CleanFly()
{
    _flight->glider.reset();
    if (QRT3DFlyRep* const rep = std::exchange(_flight->rep, nullptr)) {
        rep->Close();
        rep->Destroy();
    }
}

// --- Begin and end -----------------------------------------------------------------------------------------------------

QRTFlyGlider* QRT3DViewpointEditor::InitFly(int withRep)
{
    // A glider that is still there is used again, set to where the camera is now.
    Flight& flight = *_flight;
    if (!flight.glider)
        flight.glider = std::make_unique<QRTFlyGlider>();
    flight.glider->UpdateFromViewpoint(*_viewpoint3D);
    if (withRep && !flight.rep)
        flight.rep = QRT3DFlyRep::CreateRep(_vizViewer, this);

    // Read again at each call, so what SetFallMode, SetSphereRadius and the like were given lasts
    // until the next InitFly.
    flight.fallMode = QRTGetFollowGroundMode() != 0;
    flight.collisionType = QRTGetFlyCollisionType() != 0 ? 2 : 1;
    flight.sphereRadius = QRTGetFlyCollisionShereRadius();
    flight.sightHeight = QRTGetFollowGroundAltitude();
    if (flight.fallMode) {
        // Gravity grows with the scene: a bounding sphere with a radius of 500 gives an
        // acceleration of 0.0001 * 500 = 0.05. The minus sign further down points it against the
        // vertical.
        constexpr float PartOfTheScene = 0.0001f;
        const bool isIn3D = _vizViewer && _vizViewer->IsAKindOf(QRTViz3DViewer::MetaObject());
        const float radius =
            isIn3D ? static_cast<QRTViz3DViewer*>(_vizViewer)->GetGlobalBoundingSphere().GetRadius() : 1;
        flight.glider->SetGravityMode(1);
        flight.glider->SetGravitySpeed({});
        // a locked horizon lends the viewpoint the camera's upright, and who looks down still stands on the ground
        const QRTMathDirectionf vertical = _horizon.isOn ? _horizon.formerGravity : _viewpoint3D->GetGravityDirection();
        flight.glider->SetGravityAccel(vertical * (-PartOfTheScene * radius));
    }
    return flight.glider.get();
}

/// In sight of something it is crossed in 400 steps.
float QRT3DViewpointEditor::GetFirstVelocity(const QRTMouseEvent& event)
{
    // Needs a viewer; StartFly checks for one. The addend keeps the glider moving when the speed
    // setting is 0.
    if (!_vizViewer->GetSupport() || QRTGetFlySpeedMode() != 0)
        return static_cast<float>(QRTGetFlySpeed()) + 0.009f;
    constexpr float HalfWindow = 7.5f, Steps = 400;
    // With nothing under the cursor, the depth of the last hit counts, and before the first hit
    // the focus distance. A hit 800 away with a speed of 1 gives 800 / 400 = 2.
    float distance = _flight->lastPickedDepth > 0 ? _flight->lastPickedDepth : _viewpoint3D->GetFocusDistance();
    QRTPickPathList hits;
    _vizViewer->Pick(QRTPickSimple, event.position.x, event.position.y, HalfWindow, HalfWindow, hits);
    if (const QRTPickPath* const first = (*hits.GetPickPathList())[0]; first && first->Size() > 0)
        distance = _flight->lastPickedDepth =
            first->GetGlobalIntersection().DistanceTo(_vizViewer->GetMain3DViewpoint()->GetOrigin());
    return distance / Steps * _flight->speed;
}

void QRT3DViewpointEditor::StartFly(QRTMouseEvent& event)
{
    Flight& flight = *_flight;
    FlightSwitches::collides = QRTGetFlyCollisionMode() != 0;
    FlightSwitches::sensitivity = static_cast<float>(QRTGetFlySensitivity());
    if (UsesGlider()) {
        const float velocity = _vizViewer ? GetFirstVelocity(event) : 1; // before the arrow stands in the way
        InitFly(1);
        if (!_vizViewer)
            return;
        flight.glider->SetVelocity(velocity);
        StartFly();
        _vizViewer->Draw();
        return;
    }
    // Comes first because ComputeDirection needs the scene's radius and UpdateSpeed a speed other
    // than 0.
    InitializeThrust();
    SetCursor(QRTVizCursor::Forward);
    // ComputeDirection measures from this start position during the whole drag, not from the last
    // event.
    _startPosition = _lastPosition = event.position;
    if (_vizViewer && !flight.target) {
        constexpr int HalfSize = 10, BracketLength = 6;
        float width, height;
        _vizViewer->GetGraphicSize(&width, &height);
        // The overlay counts y from the bottom, the mouse from the top: in a view 600 high, a
        // cursor at 100 gives 500.
        const float point[] = {event.position.x, height - event.position.y};
        flight.target = new QRT2DTargetRep(point, HalfSize, BracketLength);
        _vizViewer->AddRepOverlay(flight.target);
    }
    ComputeDirection(event, 0);
    // Must be set before UpdateSpeed, which takes a way of 0 as a stop.
    flight.way = 1;
    UpdateSpeed(event.GetTimeStamp());
}

void QRT3DViewpointEditor::StopFly(QRTMouseEvent& event)
{
    Flight& flight = *_flight;
    if (UsesGlider()) {
        // Unsubscribes before the glider and its arrow go, so no further step comes for them.
        EndFly();
        CleanFly();
        return;
    }
    // With a way of 0, UpdateSpeed at the end clears both speeds, and UpdateAnimation then drops
    // the subscription.
    flight.way = 0;
    SetTargetOnFrontObject();
    RemoveFlightTarget();
    UpdateSpeed(event.GetTimeStamp());
}

void QRT3DViewpointEditor::RemoveFlightTarget()
{
    QRT2DTargetRep* const target = std::exchange(_flight->target, nullptr);
    if (!target)
        return;
    if (_vizViewer)
        _vizViewer->RemoveRepOverlay(target);
    target->Destroy();
}

// --- Steering --------------------------------------------------------------------------------------------------------

/// The farther the cursor is from the rotation centre, the more the glider turns; near it, it hardly does.
void QRT3DViewpointEditor::DriveFly(QRTMouseEvent& event)
{
    if (!UsesGlider()) {
        _viewpoint3D->BeginModification();
        ComputeDirection(event, IsHorizontalLocked());
        UpdateSpeed(event.GetTimeStamp());
        _viewpoint3D->EndModification(1);
        return;
    }
    QRTFlyGlider* const glider = _flight->glider.get();
    int x = 0, y = 0;
    if (!glider || !_vizViewer)
        return;
    GetRotationCenterPixelCoordinates(x, y);
    // Both are divisors in steer below.
    if (x == 0 || y == 0)
        return;
    const auto steer = [](float cursor, int middle) {
        // The cube makes the middle gentle. With the middle at 400, a cursor at 600 gives 200 /
        // 800 * 3 = 0.75, cubed about 0.42; at 500 it is an eighth of that. The negative divisor
        // gives a cursor to the right a negative turn.
        const float aside = (cursor - static_cast<float>(middle)) / (2 * static_cast<float>(middle)) * 3;
        return aside * aside * aside * FlightSwitches::sensitivity / -10000;
    };
    const float sideways = steer(event.position.x, x), upwards = steer(event.position.y, y);
    // The button trades turning for banking. Without it the bank is set back to 0, or the roll
    // would go on after its release.
    if (HasButton(event)) {
        glider->Bank(sideways);
    } else {
        glider->Turn(sideways);
        // A locked horizon takes the upward part away and leaves the turn to the side.
        glider->Pull(IsHorizontalLocked() ? 0 : upwards);
        glider->Bank(0);
    }
    _vizViewer->Draw();
}

void QRT3DViewpointEditor::KeyFly(QRTKeyboardEvent& event)
{
    QRTMathVectorf direction;
    const bool isArrow = event.IsArrow(direction);
    if (!UsesGlider()) {
        if (isArrow && direction.z != 0)
            ChangeThrust(static_cast<int>(direction.z), event.GetTimeStamp());
        return;
    }
    QRTFlyGlider* const glider = _flight->glider.get();
    if (!glider)
        return;
    // One key each way nearly cancels out: 100 becomes 140, then 98.
    constexpr float Faster = 1.4f, Slower = 0.7f;
    if (isArrow && direction.z != 0)
        glider->MultiplySpeed(direction.z > 0 ? Faster : Slower);
    SetMessage(glider->GetVelocity());
}

void QRT3DViewpointEditor::UpdateFlyRep()
{
    QRT3DFlyRep* const rep = _flight->rep;
    if (!rep)
        return;
    if (LoadedEnvironment::Get().showsLostInSpace && KORVADR6())
        rep->UpdateLostInSpaceDirection(_viewpoint3D);
    if (const QRTFlyGlider* const glider = _flight->glider.get()) {
        rep->SetVelocity(glider->GetVelocity());
        rep->SetPullSpeed(glider->GetPullSpeed());
        rep->SetTurnSpeed(glider->GetTurnSpeed());
        rep->SetBankSpeed(glider->GetBankSpeed());
        rep->SetModified(1);
    }
}

// --- Without the glider ------------------------------------------------------------------------------------------------

void QRT3DViewpointEditor::ComputeDirection(QRTMouseEvent& event, int keepsLevel)
{
    constexpr float StillZone = 10; // pixels
    Flight& flight = *_flight;
    // An offset to the side turns about the camera's up direction, one up or down about its right
    // direction; a level flight drops the latter.
    QRTMathVector2Df aside = event.position - _startPosition;
    if (keepsLevel)
        aside.y = 0;
    const float length = std::hypot(aside.x, aside.y);
    // Cleared before the return, so a cursor back in the still zone flies straight on.
    flight.turn.x = flight.turn.y = 0;
    if (length <= StillZone || flight.sceneRadius <= 0)
        return;
    // Speed in 200ths of the scene's radius. The exponential damps turns in fast flight: at 100
    // such parts, to exp(-1), about 0.37.
    const float speed = flight.thrust.z / (flight.sceneRadius / 200);
    const float factor = (length - StillZone) * std::exp(-speed * speed / 10000) / 40000;
    // Holds the whole turn to 1 at most. At slow speed, 110 pixels give a factor of 100 / 40000 =
    // 0.0025 and a turn of 0.275; 210 pixels would give 1.05 and are cut to 1.
    const float limited = factor * std::min(1.f, 1 / (length * factor));
    flight.turn.x = aside.y * limited;
    flight.turn.y = aside.x * limited;
}

void QRT3DViewpointEditor::UpdateSpeed(unsigned time)
{
    Flight& flight = *_flight;
    if (flight.way == 0) {
        flight.translationSpeed = flight.rotationSpeed = {};
    } else {
        const auto way = static_cast<float>(flight.way);
        // The camera's z runs against its sight, so forward is negative: way 1 and speed 2 give
        // -2. Going backward also reverses the turn.
        flight.thrust.z = -way * flight.speed;
        flight.translationSpeed = flight.thrust;
        flight.rotationSpeed = flight.turn * way;
    }
    UpdateAnimation(time);
}

void QRT3DViewpointEditor::InverseSpeed(unsigned time)
{
    _flight->way = -_flight->way;
    SetCursor(_flight->way > 0 ? QRTVizCursor::Forward : QRTVizCursor::Backward);
    UpdateSpeed(time);
}

void QRT3DViewpointEditor::InitializeThrust()
{
    // ChangeThrust multiplies the speed, and 0 would stay 0. GetSpeed fills in a fiftieth of the
    // scene's radius instead, so whichever is called first decides.
    if (_flight->speed == 0)
        _flight->speed = 1;
    _flight->sceneRadius = _viewpoint3D->GetBoundingSphere().GetRadius();
}

void QRT3DViewpointEditor::ChangeThrust(int step, unsigned time)
{
    constexpr float Fastest = 0.5f, Slowest = 0.01f; // of the scene's radius; in its units
    InitializeThrust();
    float& speed = _flight->speed;
    const float radius = _flight->sceneRadius;
    if (step >= 1) {
        // Tested before the step, so the speed can end above the limit: with a radius of 100, a
        // speed of 50 still rises to 70.7, and the next step is refused. Two steps double the
        // speed. A radius of 0 sets no limit.
        if (radius != 0 && speed / radius > Fastest)
            return;
        speed *= std::numbers::sqrt2_v<float>;
    } else if (step < 0 && speed > Slowest) {
        speed /= std::numbers::sqrt2_v<float>;
    }
    SetMessage(speed);
    UpdateSpeed(time);
}

// --- What can be asked and set -----------------------------------------------------------------------------------------

QRTFlyGlider* QRT3DViewpointEditor::GetFlyGlider() const
{
    return _flight->glider.get();
}

int QRT3DViewpointEditor::GetWay() const
{
    return _flight->way;
}

void QRT3DViewpointEditor::GetSpeeds(QRTMathVectorf& translation, QRTMathVectorf& rotation) const
{
    // Per second and in the camera's frame; StepThrust multiplies them by the seconds of its step.
    translation = _flight->translationSpeed;
    rotation = _flight->rotationSpeed;
}

float QRT3DViewpointEditor::GetSpeed()
{
    constexpr float StepsAcross = 50;
    if (_flight->speed == 0)
        _flight->speed = _viewpoint3D->GetBoundingSphere().GetRadius() / StepsAcross;
    return _flight->speed;
}

void QRT3DViewpointEditor::ChangeSpeed(float speed)
{
    // Replaces the speed outright. A thrust flight feels it at the next UpdateSpeed, and 0 makes
    // GetSpeed measure it again.
    _flight->speed = speed;
}

int QRT3DViewpointEditor::IsFallMode() const
{
    return _flight->fallMode;
}

void QRT3DViewpointEditor::SetFallMode(int on)
{
    _flight->fallMode = on;
}

float QRT3DViewpointEditor::GetSightHeight() const
{
    return _flight->sightHeight;
}

void QRT3DViewpointEditor::SetSightHeight(float height)
{
    // With collision type 2, FollowGround adds the sphere's radius: a height of 1.7 and a radius
    // of 0.3 hold the eye 2.0 above the ground.
    _flight->sightHeight = height;
}

float QRT3DViewpointEditor::GetSphereRadius() const
{
    return _flight->sphereRadius;
}

void QRT3DViewpointEditor::SetSphereRadius(float radius)
{
    _flight->sphereRadius = radius;
}

int QRT3DViewpointEditor::GetCollisionDetectiontype() const
{
    return _flight->collisionType;
}

void QRT3DViewpointEditor::SetCollisionDetectiontype(int type)
{
    // With a value other than 1 or 2, MoveGlider corrects nothing and switches gravity off while
    // collisions are on.
    _flight->collisionType = type;
}

// --- Placing a camera --------------------------------------------------------------------------------------------------

namespace {

struct MouseStep : QRTViewerEvent
{
    MouseStep(QRTMouseEvent& event, QRTVizViewer* viewer) : QRTViewerEvent(&event) { SetVizViewer(viewer); }
};

} // namespace

void QRT3DViewpointEditor::StartViewpointDefinition(QRTMouseEvent& event)
{
    // A second start during a definition is ignored, so the indicator under way isn't lost.
    if (_definition || !_vizViewer)
        return;
    _definition = new QRTViewpointDefinitionIndicator(this, *_viewpoint3D, MakeMarker());
    MouseStep step(event, _vizViewer);
    // These three calls open the indicator in this order; StopViewpointDefinition closes it with
    // EndManipulate, then EndActivate.
    _definition->Preactivate(&step, nullptr);
    _definition->Activate(&step, nullptr);
    _definition->BeginManipulate(&step, nullptr);
}

void QRT3DViewpointEditor::DriveViewpointDefinition(QRTMouseEvent& event)
{
    MouseStep step(event, _vizViewer);
    if (_definition)
        _definition->Manipulate(&step, nullptr);
}

void QRT3DViewpointEditor::StopViewpointDefinition(QRTMouseEvent& event)
{
    // The member is emptied first, so a drag or stop that arrives while the indicator closes finds
    // none.
    QRTViewpointDefinitionIndicator* const definition = std::exchange(_definition, nullptr);
    if (!definition)
        return;
    MouseStep step(event, _vizViewer);
    definition->EndManipulate(&step, nullptr);
    definition->EndActivate(&step, nullptr);
    QRTCommandDeletion(definition);
}
