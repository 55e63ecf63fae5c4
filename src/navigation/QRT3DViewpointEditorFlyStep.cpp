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
#include "settings/LoadedEnvironment.h"
#include "support/QRTGraphicWindow.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <array>
#include <cmath>

// One step of a flight: where the glider wants to go, what stands in the way, and what the ground does to a walker. The
// glider's drift takes the correction, for this step alone.

using QRTInternal::FlightSwitches, QRTInternal::LoadedEnvironment;

bool FlightSwitches::collides = LoadedEnvironment::Get().fliesWithCollisions;
float FlightSwitches::sensitivity = 0;
std::uint64_t FlightSwitches::lastStep = 0;

namespace {

constexpr float NominalStep = 30; // milliseconds
constexpr float Surface = 2;      // the dimension of hits that stop or carry somebody
constexpr float Foot = 1 / 8.f;   // of the height of the eyes

/// Times the nearest near plane: what is farther from the eye isn't seen through. Outside of the scene the near plane lies right
/// before it, and draws back as the eye comes closer.
constexpr float LeastGap = 1.5f;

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

    bool IsWall(const QRTMathVectorf& down) const ///< or a ceiling: nobody walks on it
    {
        constexpr float Steepest = 0.5f; // 60 degrees
        return normal * down > -Steepest;
    }
};

QRT3DViewpointEditor::Encounter QRT3DViewpointEditor::CollisionPick(const QRTMathVectorf& along, float length,
                                                                    const QRTMathPointf& origin)
{
    constexpr float FarFactor = 1000;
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

    // Collisions look a little further than one step goes: after a slow frame a single one would pass thin walls.
    const unsigned steps =
        isTimed && FlightSwitches::collides ? std::max(elapsed / static_cast<unsigned>(NominalStep), 1u) : 1;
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

/// What carries a part of a foot where nothing lies right under the eye: planks beside a crack, bars of a grating, the edge
/// that it leaves. The height is that of the eye, and its distance is told as if the surface went on below it.
QRT3DViewpointEditor::Encounter QRT3DViewpointEditor::FindFoothold(float height, float reach)
{
    const float halfFoot = Foot / 2 * height;
    auto* const window = static_cast<QRTGraphicWindow*>(_vizViewer->GetSupport());
    Encounter highest;
    if (!window || !(halfFoot > 0))
        return highest;

    // Its size in pixels for a camera that looks down from the eye
    const QRT3DViewpoint& camera = *_vizViewer->GetMain3DViewpoint();
    const bool isPerspective = camera.GetProjectionType() == QRTPerspectiveProjection;
    float windowWidth, windowHeight;
    window->GetWidthAndHeight(windowWidth, windowHeight);
    const float pixel =
        camera.GetScaleFactor(windowWidth, windowHeight, window->GetMMInSupportUnit(), window->GetRatioWH()) *
        (isPerspective ? height : camera.GetFocusDistance());
    const float size = halfFoot / pixel;

    const QRTMathPointf eye = _flight->glider->GetPosition();
    const QRTMathDirectionf down(_flight->glider->GetGravityAccel());
    QRTPickPathList hits;
    window->Pick(camera, QRTPickSimple, eye, down, height - halfFoot, reach, size, size, hits, nullptr, 1, true);
    for (const QRTPickPath* const hit : *hits.GetPickPathList()) {
        Encounter found = {hit->GetDimension() == Surface, 0, hit->GetGlobalIntersection(),
                           GetUnit(hit->GetGlobalNormal())};
        if (!found.exists || found.IsWall(down))
            continue;
        const QRTMathVectorf way = found.point - eye;
        found.distance = std::max(way * found.normal / (found.normal * down), way * down); // round bars are no higher
        if (!highest.exists || found.distance < highest.distance)
            highest = found;
    }
    return highest;
}

/// What lies on both sides of a joint, along the way or across: a foot is wider, and stands on the lower one.
QRT3DViewpointEditor::Encounter QRT3DViewpointEditor::FindSidesOfJoint(float height)
{
    const QRTFlyGlider& glider = *_flight->glider;
    const QRTMathVectorf down = GetUnit(glider.GetGravityAccel()), left = glider.GetLeft();
    const QRTMathVectorf aside = GetUnit(left + (down ^ left)) * (Foot / 2 * height);
    const Encounter first = CollisionPick(down, height, glider.GetPosition() + aside);
    const Encounter second = CollisionPick(down, height, glider.GetPosition() - aside);
    const Encounter& lower = first.distance > second.distance ? first : second;
    return first.exists && second.exists && !lower.IsWall(down) ? lower : Encounter();
}

/// The eye keeps its height on stairs and ramps, as far as ceilings let it. A sphere keeps it with its lowest point, and rises
/// softly, but as fast as it walks. Answers how the eye moves for that.
QRTMathVectorf QRT3DViewpointEditor::FollowGround(Encounter ground, float length, float factor)
{
    QRTFlyGlider& glider = *_flight->glider;
    const QRTMathVectorf gravity = glider.GetGravityAccel(), down = GetUnit(gravity);
    if (glider.IsOnTheGround()) // a step down takes no longer than its tread
        glider.SetGravitySpeed(down * length);
    const bool hasSphere = _flight->collisionType == 2;
    const float height = _flight->sightHeight + (hasSphere ? _flight->sphereRadius : 0);
    const float reach = height + glider.GetGravitySpeed().Length() + gravity.Length() * factor;
    const auto isInReach = [&] { return ground.exists && ground.distance <= reach; };
    if (!isInReach()) {
        if (const Encounter foothold = FindFoothold(height, reach); foothold.exists)
            ground = foothold;
    } else if (const Encounter sides = FindSidesOfJoint(height); sides.exists && sides.distance < ground.distance) {
        ground = sides;
    }
    if (!ground.exists) {
        glider.SetGravityMode(0);
        glider.SetGravitySpeed({});
        return {};
    }
    glider.SetOnTheGround(isInReach());
    if (!isInReach()) {
        glider.SetGravityMode(1);
        return {};
    }
    constexpr float Softly = 0.05f, Rounding = 1e-5f;
    const float tooLow = height - ground.distance;
    float rise = tooLow;
    if (hasSphere) {
        rise = std::min(tooLow, std::max(tooLow * Softly, length));
    } else if (rise > 0 && ground.IsWall(down)) {
        rise = 0;
    } else if (rise > Rounding * _flight->sightHeight) {
        const Encounter ceiling = CollisionPick(-down, rise, glider.GetPosition());
        if (ceiling.exists)
            rise = std::clamp(ceiling.distance - LeastGap * _viewpoint3D->GetBoundedNear(), 0.f, rise);
    }
    const QRTMathVectorf lift = down * -rise;
    Correct(lift, factor);
    glider.SetGravitySpeed({});
    return lift;
}

/// Rays find the ground below and the obstacle ahead. The glider slides along it, and stops where it meets it squarely.
void QRT3DViewpointEditor::CorrectByPicks(const QRTMathPointf& next, float factor, const Encounter& ground)
{
    QRTFlyGlider& glider = *_flight->glider;
    const QRTMathVectorf move = next - glider.GetPosition(), ahead = GetUnit(move);
    const float length = move.Length();
    QRTMathPointf start = glider.GetPosition();
    if (_flight->fallMode)
        start += FollowGround(ground, length, factor);
    if (!(length > 0)) // it stands before a wall
        return;

    Encounter obstacle = CollisionPick(move, length, start);
    if (!obstacle.exists)
        return;
    obstacle.distance -= length; // from where it wants to go
    if (_flight->rep)
        for (int k = static_cast<int>(Warnings.size()); k > 0; --k)
            if (10 * k * length < obstacle.distance && obstacle.distance <= 10 * (k + 1) * length) {
                const auto& [red, green, blue] = Warnings[k - 1];
                _flight->rep->SetArrowColor(red, green, blue);
                break;
            }
    const float nearest = _viewpoint3D->GetBoundedNear(), reach = std::max(2 * length, nearest + length);
    const float gap = (start + move - obstacle.point) * obstacle.normal; // a slanted way ends close to the wall
    if (reach < obstacle.distance && gap > LeastGap * nearest)
        return;
    const float squareness = obstacle.normal * ahead;
    if (std::abs(squareness + 1) <= 10 * QRTGetDefaultTolerance().angle) {
        glider.MultiplySpeed(0);
        return;
    }
    QRTMathVectorf normal = obstacle.normal;
    const QRTMathVectorf down = GetUnit(glider.GetGravityAccel());
    if (_flight->fallMode && obstacle.IsWall(down)) // who walks doesn't slide up a leaning one
        normal = GetUnit(normal - down * (normal * down));
    const QRTMathVectorf along = GetUnit(GetUnit(normal ^ ahead) ^ normal);
    QRTMathVectorf slide = along * (move * along);
    const Encounter second = CollisionPick(slide, slide.Length(), start);
    const bool isBelowCeiling = _flight->fallMode && second.normal * down > 0;
    if (second.exists && second.distance - slide.Length() <= reach && (second.normal * ahead < 0 || isBelowCeiling))
        slide = {};
    Correct(slide - move, factor);
}

/// A sphere round the eye meets the scene. The move, and the lift by the ground, lose what leads further into it, and the
/// sphere is pushed out softly.
void QRT3DViewpointEditor::CorrectBySphere(const QRTMathPointf& next, unsigned elapsed, float factor,
                                           const Encounter& ground)
{
    QRTFlyGlider& glider = *_flight->glider;
    const QRTMathPointf start = glider.GetPosition();
    const QRTMathVectorf move = next - start;
    const float length = move.Length(), radius = _flight->sphereRadius;

    const Encounter obstacle = length > 0 ? CollisionPick(move, length, start) : Encounter();
    if (obstacle.exists && obstacle.distance < length && _flight->mayBackOff) {
        constexpr float Margin = 0.8f; // of the sphere's radius
        Correct(GetUnit(move) * (obstacle.distance - Margin * radius - length), factor);
        _flight->mayBackOff = false;
        return;
    }

    constexpr int Size = 100;
    const QRTSupport support(Size, Size, nullptr);
    QRTCollisionRender body(support);
    QRTMathVectorf push;
    const bool isHeld = MeetScene(body, push);
    const QRTMathVectorf lift = _flight->fallMode ? FollowGround(ground, length, factor) : QRTMathVectorf();
    if (isHeld) {
        _flight->mayBackOff = false;
        Correct(body.GetFreePart(move) - move + body.GetFreePart(lift) - lift + push, factor);
    } else if (!std::exchange(_flight->mayBackOff, true) && !_flight->fallMode) {
        Correct(-move, factor);
    }

    const QRTMathVectorf corrected = glider.GetNextPosition(elapsed) - start;
    const float way = corrected.Length();
    const Encounter still = way > 0 ? CollisionPick(corrected, way, start) : Encounter();
    if (still.exists && still.distance < 2 * way) {
        const QRTMathVectorf back = (start - next) * (1 / factor);
        glider.SetDriftSpeed(glider.GetDriftSpeed() - _flight->correction + back);
        _flight->correction = back;
    }
}

bool QRT3DViewpointEditor::MeetScene(QRTCollisionRender& body, QRTMathVectorf& push)
{
    constexpr float Divisor = 20;
    body.SetRadius(_flight->sphereRadius);
    body.SetEyeMatrix(QRT4x4Matrix(QRTMathVectorf(_flight->glider->GetPosition())));
    body.BeginDraw(*_viewpoint3D);
    _viewpoint3D->GetBag().Draw(body, 0);
    body.EndDraw(*_viewpoint3D);
    return body.ComputeResponse(Divisor, push) > 0;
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
