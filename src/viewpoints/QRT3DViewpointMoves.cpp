#include "geometry/QRTGeometricPredicates.h"
#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTTolerance.h"
#include "support/QRTSupport.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT3DViewpointBags.h"

#include <algorithm>
#include <cmath>

// Moves of the camera as a whole: onto a scene, about a point, and against the vertical.

namespace {

constexpr double AlongVertical = 0.5 * QRTDegreeToRadian;
constexpr double LargestRighting = QRTPI / 64; // what one step may turn a camera towards the nearer upright
constexpr double LeastWeight = 0.1;            // steeper sights aren't righted

/// 1 for a level sight, 0 for one along the vertical.
double GetLevelWeight(double trim)
{
    return (std::cos(2 * trim) + 1) / 2;
}

} // namespace

// --- Reframing -------------------------------------------------------------------------------------------------------

void QRT3DViewpoint::Reframe(float width, float height, float pixelsPerMillimetre, float ratio)
{
    Reframe(width, height, pixelsPerMillimetre, ratio, GetSphereToFrame());
}

/// Seen from near a sphere covers more than its radius: wide angles leave more room.
void QRT3DViewpoint::Reframe(float width, float height, float, float ratio, const QRT3DBoundingSphere& sphere)
{
    Camera& c = _camera;
    if (c.angle != c.lens)
        SetAngleTo(c.lens);
    constexpr float Widest = 20; // half of the view, at the depth 1: wider ones show a scene as a dot
    const bool isSeen = c.projection != QRTPerspectiveProjection || (0 < c.tangent && c.tangent < Widest);
    if (std::abs(c.tangent) < QRTGetDefaultTolerance().angle || !isSeen) {
        constexpr float UsualAngle = 15;
        SetAngleTo(UsualAngle);
    }
    constexpr float NarrowestAngle = 0.05f; // floats tell no more from farther off which line lies before a face
    if (std::abs(c.angle) < NarrowestAngle)
        SetAngleTo(NarrowestAngle);
    float radius = sphere.GetRadius();
    if (radius == 0)
        radius = sphere.GetRadiusMM();
    if (radius == 0)
        radius = 1;
    const float aspect = GetAspect(width, height, ratio);
    const float narrowest = 0 < aspect && aspect < 1 ? c.tangent * aspect : c.tangent;
    float room = 1.05f;
    if (c.projection == QRTPerspectiveProjection)
        room = std::max(room, 1.01f * std::hypot(1.f, narrowest));
    const float focus = room * radius / narrowest;
    if (!std::isfinite(focus))
        return;
    c.focus = focus;
    PutEye(QRTMathPoint(sphere.GetCenter()) - QRTMathVector(c.sight) * c.focus);
    Orthogonalize();
    Modify();
}

void QRT3DViewpoint::Stretch(int x1, int y1, int x2, int y2)
{
    QRTVizViewer* const viewer = GetVizViewer();
    QRTSupport* const support = viewer ? viewer->GetSupport() : nullptr;
    if (!support || x1 == x2 || y1 == y2)
        return;
    float width, height;
    viewer->GetGraphicSize(&width, &height);

    float x = (x1 + x2) / 2.0f, y = (y1 + y2) / 2.0f; // goes into the middle, as far away as the target
    MapToWholeWindow(x, y, width, height);
    const Frustum frustum = ComputeFrustum(GetAspect(width, height, support->GetRatioWH()));
    const float former = _camera.focus;
    const float growth = _camera.projection == QRTPerspectiveProjection ? former / frustum.nearDistance : 1;
    const QRTMathVectorf sideways = _camera.matrix * (frustum.At(x / width, y / height, 0) * growth);
    const float focus = former / std::abs(height / (y2 - y1));
    SetFocus(focus);
    Move(_camera.sight * (former - focus) + sideways);
    SetRatioWH(GetRatioWH() * std::abs((x2 - x1) * (height / width) / (y2 - y1)));
}

// --- Turning ---------------------------------------------------------------------------------------------------------

/// What turns is taken relative to the centre: far from the origin a matrix would lose it.
void QRT3DViewpoint::Turn(const QRTMathVectorf& rotation, const QRTMathPointf& center)
{
    Camera& c = _camera;
    const QRT4x4Matrix turn(rotation, QRTMathPointf());
    PutEye(QRTMathPoint(center) + QRTMathVector(turn * QRTMathVectorf(GetExactOrigin() - QRTMathPoint(center))));
    c.sight = turn * c.sight;
    c.up = turn * c.up;
    c.right = turn * c.right;
    if (c.isOblique)
        c.projectionDirection = turn * c.projectionDirection;
}

void QRT3DViewpoint::Rotate(const QRTMathVectorf& rotation, const QRTMathPointf& center)
{
    Camera& c = _camera;
    const float angle = rotation.Length();
    if (!(std::isfinite(angle) && angle > QRTGetDefaultTolerance().rotation)) {
        if (c.gravity != QRTGravityOff)
            ApplyGravity();
        return;
    }
    if (c.gravity == QRTGravityOff) {
        Turn(c.matrix * rotation, center);
    } else {
        // Turned sideways, a camera that looks about level goes round the vertical; a steep one round its own up.
        QRTMathVectorf yaw = c.up * rotation.y;
        if (GetLevelWeight(GetTrim(c.vertical)) > 0.25)
            yaw = c.vertical * (c.up * c.vertical > 0 ? rotation.y : -rotation.y);
        const QRTMathVectorf pitchAndRoll = c.matrix * QRTMathVectorf(rotation.x, 0, rotation.z);
        Turn(pitchAndRoll, center);
        Turn(yaw, center);
    }
    Orthogonalize(); // what products lose, ten thousand small turns would add up
    BeginModification();
    ApplyGravity();
    Modify();
    EndModification(1);
}

void QRT3DViewpoint::ApplyGravity()
{
    Camera& c = _camera;
    if (c.gravity == QRTGravityOff || Special_angle(c.vertical, c.sight, AlongVertical) == 1)
        return;
    const QRTMathDirectionf level(c.sight ^ c.vertical);
    const double twist = GetTwist(c.vertical);
    double weight = GetLevelWeight(GetTrim(c.vertical));
    if (weight < LeastWeight)
        weight = 0;
    double turn = -twist * weight;
    if (c.gravity != QRTGravityUpright) {
        const double nearest = twist < -QRTPI / 2 ? -QRTPI : twist > QRTPI / 2 ? QRTPI : 0;
        turn = std::clamp((nearest - twist) * weight, -LargestRighting, LargestRighting);
    }

    const QRTMathVectorf projection = c.inverse * static_cast<const QRTMathVectorf&>(c.projectionDirection);
    const QRTMathDirectionf upright(level ^ c.sight);
    const float angle = static_cast<float>(twist + turn);
    c.up = QRTMathDirectionf(upright * std::cos(angle) - level * std::sin(angle));
    Orthogonalize();
    if (c.isOblique)
        c.projectionDirection = QRTMathDirectionf(c.matrix * projection);
    Modify();
}

double QRT3DViewpoint::GetTwist(const QRTMathDirectionf& vertical) const
{
    const QRTMathDirectionf level(_camera.sight ^ vertical);
    const double twist = Value_angle(_camera.sight ^ _camera.up, level, _camera.sight);
    return twist > QRTPI ? twist - 2 * QRTPI : twist;
}

double QRT3DViewpoint::GetTrim(const QRTMathDirectionf& vertical) const
{
    if (Special_angle(vertical, _camera.sight, AlongVertical) == 1)
        return _camera.sight * vertical <= 0 ? -QRTPI / 2 : QRTPI / 2;
    return QRTPI / 2 - Value_angle(_camera.sight, vertical, QRTMathDirectionf(_camera.sight ^ vertical));
}

double QRT3DViewpoint::GetCape(const QRTMathDirectionf& vertical, const QRTMathDirectionf& north) const
{
    if (Special_angle(vertical, _camera.sight, AlongVertical) == 1) {
        const double heading = Value_angle(north, _camera.up, vertical);
        return _camera.sight * vertical <= 0 ? -heading : QRTPI - heading;
    }
    return QRTPI / 2 - Value_angle(north, QRTMathDirectionf(vertical ^ _camera.sight), vertical);
}
