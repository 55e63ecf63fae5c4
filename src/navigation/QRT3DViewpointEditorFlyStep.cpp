#include "basics/GetTimeInMilliseconds.h"
#include "basics/QRTTimeStampedEvent.h"
#include "command/QRTRecord.h"
#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTTolerance.h"
#include "navigation/FlightSwitches.h"
#include "navigation/QRTCollisionRender.h"
#include "navigation/ViewpointFlight.h"
#include "picking/QRTPickPathList.h"
#include "reps3d/QRT3DBagRep.h"
#include "support/QRTSupport.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <array>
#include <cmath>

// One step of a flight: where the glider wants to go, what stands in the way, and what the ground does to a walker. The
// glider's drift takes the correction, for this step alone.

using QRTInternal::FlightSwitches;

bool FlightSwitches::collides = false;
float FlightSwitches::sensitivity = 0;
std::uint64_t FlightSwitches::lastStep = 0;

namespace {

constexpr float NominalStep = 30; // milliseconds

/// The arrow's colours, from an obstacle close ahead to free space.
constexpr std::array<std::array<int, 3>, 6> Warnings = {
    {{255, 0, 0}, {200, 50, 0}, {150, 100, 0}, {100, 150, 0}, {50, 200, 0}, {0, 255, 0}}};

QRTMathVectorf GetUnit(const QRTMathVectorf& vector)
{
    const float length = vector.Length();
    return length > 0 ? vector * (1 / length) : QRTMathVectorf();
}

} // namespace

/// The nearest surface that looks against a ray.
struct QRT3DViewpointEditor::Encounter
{
    bool exists = false;
    float distance = 0;
    QRTMathPointf point;
    QRTMathVectorf normal;
};

QRT3DViewpointEditor::Encounter QRT3DViewpointEditor::CollisionPick(const QRTMathVectorf& along, float length,
                                                                    const QRTMathPointf& origin)
{
    constexpr float Surface = 2, FarFactor = 1000;
    const float nearDistance = std::min(0.01f, length / 10); // models may be tiny
    Encounter nearest;
    if (!_vizViewer || !(along.Length() > 0))
        return nearest;
    const QRTMathDirectionf direction(along);
    const auto window = static_cast<float>(_vizViewer->GetPickWindowSize());
    QRTPickPathList hits;
    _vizViewer->Pick(QRTPickSimple, origin, direction, nearDistance, length * FarFactor, window, window, hits, nullptr,
                     1);
    if (hits.GetPathCount() == 0 && _flight->rep)
        _flight->rep->SetArrowColor(Warnings.back()[0], Warnings.back()[1], Warnings.back()[2]);
    for (const QRTPickPath* const hit : *hits.GetPickPathList()) {
        if (!hit || hit->GetDimension() != Surface)
            continue;
        const QRTMathVectorf normal = GetUnit(hit->GetGlobalNormal());
        const QRTMathPointf point = hit->GetGlobalIntersection();
        const float distance = point.DistanceTo(origin);
        if (normal * direction < 0 && (!nearest.exists || distance < nearest.distance))
            nearest = {true, distance, point, normal};
    }
    return nearest;
}

void QRT3DViewpointEditor::ComputeNextStep(const char*, void*, QRTNotification* event, void*, int)
{
    if (UsesGlider())
        StepGlider();
    else if (event && event->IsAKindOf(QRTTimeStampedEvent::MetaObject()))
        StepThrust(*event);
}

// --- With the glider -------------------------------------------------------------------------------------------------

void QRT3DViewpointEditor::StepGlider()
{
    const bool isTimed = QRTRecord::RecordMod() != 1 && QRTRecord::RecordMod() != 2;
    constexpr std::uint64_t TimeInJournals = 100;
    std::uint64_t& last = FlightSwitches::lastStep;
    const std::uint64_t now = isTimed ? GetTimeInMilliseconds() : last ? TimeInJournals : 0;
    if (isTimed && last == 0)
        last = now;
    constexpr std::uint64_t LongestStep = 1000; // after a pause it goes on where it was
    const auto elapsed = static_cast<unsigned>(std::min(now - std::min(last, now), LongestStep));
    QRTFlyGlider* const glider = _flight->glider.get();
    if (!_vizViewer || !glider)
        return;

    // Rays look a little further than one step goes: after a slow frame a single one would pass thin walls.
    const bool isDivided = isTimed && FlightSwitches::collides && _flight->collisionType == 1;
    const unsigned steps = isDivided ? std::max(elapsed / static_cast<unsigned>(NominalStep), 1u) : 1;
    for (unsigned i = 0; i < steps; ++i)
        MoveGlider(elapsed * (i + 1) / steps - elapsed * i / steps);
    if (_viewpoint3D->GetGravityMode() != QRTGravityOff)
        KeepGliderLevel();
    last = now;
    const QRTRef<QRTVizViewer> viewer(_vizViewer); // who hears of the new view may end everything
    const std::weak_ptr<const void> self = GetLife();
    glider->UpdateViewpoint(*viewer->GetMain3DViewpoint());
    if (!self.expired())
        UpdateFlyRep();
}

/// Round what it meets.
void QRT3DViewpointEditor::MoveGlider(unsigned elapsed)
{
    QRTFlyGlider* const glider = _flight->glider.get();
    if (FlightSwitches::collides) {
        const float factor = std::max(elapsed / NominalStep, 1.f);
        glider->SetDriftSpeed(glider->GetDriftSpeed() - std::exchange(_flight->correction, {}));
        QRTMathPointf next = glider->GetNextPosition(elapsed);
        Encounter ground;
        if (_flight->fallMode) {
            constexpr float DeepestGround = 20000;
            const QRTMathVectorf gravity = glider->GetGravityAccel(), down = GetUnit(gravity);
            ground = CollisionPick(gravity, DeepestGround, glider->GetPosition());
            if (glider->IsOnTheGround())
                next = next - down * ((next - glider->GetPosition()) * down);
        }
        if (_flight->collisionType == 1) {
            CorrectByPicks(next, factor, ground);
        } else if (_flight->collisionType == 2) {
            CorrectBySphere(next, elapsed, factor, ground);
        } else {
            glider->SetGravityMode(0);
            glider->SetGravitySpeed({});
        }
    }
    glider->UpdatePosition(elapsed);
    glider->UpdateSpeed(elapsed);
}

void QRT3DViewpointEditor::KeepGliderLevel()
{
    constexpr float NearlyVertical = 0.999f;
    QRTFlyGlider& glider = *_flight->glider;
    const QRTMathVectorf vertical = _viewpoint3D->GetGravityDirection(), cap = glider.GetCap();
    QRTMathVectorf up = glider.GetUp(), left;
    const float rise = cap * vertical;
    if (std::abs(rise) > NearlyVertical) {
        left = up ^ (rise > 0 ? vertical : -vertical);
    } else {
        left = up * vertical > 0 ? vertical ^ cap : cap ^ vertical;
        up = cap ^ left;
    }
    glider.SetUp(QRTMathDirectionf(up));
    glider.SetLeft(QRTMathDirectionf(left));
}

void QRT3DViewpointEditor::Correct(const QRTMathVectorf& move, float factor)
{
    const QRTMathVectorf drift = move * (1 / factor);
    _flight->correction += drift;
    _flight->glider->SetDriftSpeed(_flight->glider->GetDriftSpeed() + drift);
}

void QRT3DViewpointEditor::Land(const QRTMathVectorf& lift)
{
    Correct(lift, 1);
    _flight->glider->SetOnTheGround(1);
    _flight->glider->SetGravitySpeed({});
}

void QRT3DViewpointEditor::Fall()
{
    _flight->glider->SetGravityMode(1);
    _flight->glider->SetOnTheGround(0);
}

/// Rays find the ground below and the obstacle ahead. The glider slides along it, and stops where it meets it squarely.
void QRT3DViewpointEditor::CorrectByPicks(const QRTMathPointf& next, float factor, const Encounter& ground)
{
    QRTFlyGlider& glider = *_flight->glider;
    const QRTMathPointf start = glider.GetPosition();
    const QRTMathVectorf move = next - start, ahead = GetUnit(move);
    const float length = move.Length();
    if (_flight->fallMode) {
        const QRTMathVectorf gravity = glider.GetGravityAccel();
        const float fall = gravity.Length() + glider.GetGravitySpeed().Length();
        if (!ground.exists) {
            glider.SetGravityMode(0);
            glider.SetGravitySpeed({});
        } else if (_flight->sightHeight > ground.distance || fall * factor > ground.distance) {
            Land(GetUnit(gravity) * ((ground.distance - _flight->sightHeight) / factor));
        } else {
            const float slope = ground.normal * ahead;
            const double reach = length / (slope + 1.0);
            if (slope >= 0 ||
                fall * factor + ground.distance > std::sqrt(std::max(reach * reach - length * length, 0.0)))
                Fall();
        }
    }
    if (!(length > 0)) // it stands before a wall
        return;

    const Encounter obstacle = CollisionPick(move, length, next);
    if (!obstacle.exists)
        return;
    if (_flight->rep)
        for (int k = static_cast<int>(Warnings.size()); k > 0; --k)
            if (10 * k * length < obstacle.distance && obstacle.distance <= 10 * (k + 1) * length) {
                const auto& [red, green, blue] = Warnings[k - 1];
                _flight->rep->SetArrowColor(red, green, blue);
                break;
            }
    const float reach = std::max(2 * length, _viewpoint3D->GetNearPlane() + length);
    if (reach < obstacle.distance)
        return;
    const float squareness = obstacle.normal * ahead;
    if (std::abs(squareness + 1) <= 10 * QRTGetDefaultTolerance().angle) {
        glider.MultiplySpeed(0);
        return;
    }
    const QRTMathVectorf along = GetUnit(GetUnit(obstacle.normal ^ ahead) ^ obstacle.normal);
    QRTMathVectorf slide = along * (ahead * along * glider.GetVelocity());
    const Encounter second = CollisionPick(slide, slide.Length(), start + slide);
    if (second.exists && second.distance <= reach && second.normal * ahead < 0)
        slide = {};
    Correct(start - next + slide, factor);
}

/// A sphere round the eye meets the scene, and is pushed out of it.
void QRT3DViewpointEditor::CorrectBySphere(const QRTMathPointf& next, unsigned elapsed, float factor,
                                           const Encounter& ground)
{
    QRTFlyGlider& glider = *_flight->glider;
    const QRTMathPointf start = glider.GetPosition();
    const QRTMathVectorf move = next - start, ahead = GetUnit(move);
    const float length = move.Length(), radius = _flight->sphereRadius;

    const Encounter obstacle = length > 0 ? CollisionPick(move, length, next) : Encounter();
    const float toObstacle = obstacle.exists ? start.DistanceTo(obstacle.point) : 0;
    if (toObstacle != 0 && toObstacle < length && _flight->mayBackOff) {
        constexpr float Margin = 0.8f; // of the sphere's radius
        Correct(ahead * (toObstacle - Margin * radius - length), factor);
        _flight->mayBackOff = false;
        return;
    }

    constexpr int Size = 100;
    constexpr float Divisor = 20;
    QRTSupport support(Size, Size, nullptr);
    QRTCollisionRender render(support);
    render.SetRadius(radius);
    render.SetEyeMatrix(_viewpoint3D->GetMatrix());
    render.BeginDraw(*_viewpoint3D);
    _viewpoint3D->GetBag().Draw(render, 0);
    QRTMathVectorf push;
    const int contacts = render.ComputeResponse(Divisor, push);
    render.EndDraw(*_viewpoint3D);

    const QRTMathVectorf gravity = glider.GetGravityAccel();
    const float tooLow = _flight->sightHeight + radius - ground.distance;
    const QRTMathVectorf lift = GetUnit(gravity) * (-0.05f * tooLow);
    if (contacts > 0) {
        _flight->mayBackOff = false;
        if (_flight->fallMode) {
            if (push * gravity < 0 && ground.exists && tooLow > 0)
                Land(lift * (1 / factor));
            else if (push * move > 0)
                glider.SetOnTheGround(0);
            else
                Land(push * gravity > 0 ? lift * (1 / factor) : QRTMathVectorf());
        }
        const QRTMathVectorf out = GetUnit(push);
        const float squareness = -(ahead * out);
        QRTMathVectorf slide = -move;
        if (squareness < 1)
            slide += GetUnit(ahead + out * std::abs(squareness)) *
                         (std::sqrt(std::max(1 - squareness * squareness, 0.f)) * length) +
                     push;
        Correct(slide, factor);
    } else if (_flight->fallMode) {
        if (!ground.exists) {
            glider.SetGravityMode(0);
            glider.SetGravitySpeed({});
        } else if (tooLow > 0) {
            Land(lift);
        } else {
            Fall();
        }
    } else if (!std::exchange(_flight->mayBackOff, true)) {
        Correct(-move, factor);
    }

    const QRTMathPointf corrected = glider.GetNextPosition(elapsed);
    const float way = corrected.DistanceTo(start);
    const Encounter still = way > 0 ? CollisionPick(corrected - start, way, corrected) : Encounter();
    if (still.exists && way > still.distance) {
        const QRTMathVectorf back = (start - next) * (1 / factor);
        glider.SetDriftSpeed(glider.GetDriftSpeed() - _flight->correction + back);
        _flight->correction = back;
    }
}

// --- Without it --------------------------------------------------------------------------------------------------------

/// The camera leans into the turn.
void QRT3DViewpointEditor::StepThrust(const QRTNotification& event)
{
    Flight& flight = *_flight;
    const std::uint32_t time = static_cast<const QRTTimeStampedEvent&>(event).GetTimeStamp();
    const std::uint32_t last = std::exchange(flight.lastStepTime, time);
    const float seconds =
        last == 0 && _vizViewer ? _vizViewer->GetLastUpdateDuration() : static_cast<float>(time - last) / 1000;
    const QRTMathVectorf translation = flight.translationSpeed * seconds, rotation = flight.rotationSpeed * seconds;
    if (IsHorizontalLocked()) {
        Jump(translation, rotation);
        return;
    }
    constexpr float Most = 0.5f;
    const QRTMathDirectionf vertical = _viewpoint3D->GetGravityDirection();
    QRTMathVectorf lean = (_viewpoint3D->GetMatrix() * flight.rotationSpeed) ^ _viewpoint3D->GetSightDirection();
    lean = lean * (flight.translationSpeed.z < 0 ? -0.2f : 0.2f);
    if (lean.Length() > Most)
        lean = GetUnit(lean) * Most;
    const std::weak_ptr<const void> view = _viewpoint3D->GetLife();
    _viewpoint3D->SetGravityDirection(QRTMathDirectionf(vertical + lean));
    Jump(translation, rotation);
    if (!view.expired())
        _viewpoint3D->SetGravityDirection(vertical);
}
