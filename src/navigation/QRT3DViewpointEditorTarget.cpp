/*
 * Finds the point that the camera looks at and turns about, moves the camera to suit it, and draws
 * the cross that marks it. A click goes through SetTargetOnPickedObject, which picks a point or
 * takes one in empty space, turns or shifts the camera towards it and then approaches by a part of
 * the way. SetTargetOnFrontObject picks again at the rotation centre when a gesture ends. A marker
 * must leave the view with the same furtive flag that it was added with, and is destroyed as it
 * leaves.
 */
#include "command/QRTRecord.h"
#include "looks/ColorEntries.h"
#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTTolerance.h"
#include "navigation/CameraFrame.h"
#include "navigation/QRT3DTargetMarkerGP.h"
#include "navigation/ViewpointFlight.h"
#include "picking/QRTPickPath.h"
#include "reps3d/QRT3DCustomRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewers/ViewPixels.h"
#include "viewers/ZoomTarget.h"

#include <algorithm>
#include <cmath>

// What the camera looks at and turns about: how it is chosen, and how it is marked meanwhile.

// --- Choosing --------------------------------------------------------------------------------------------------------

/// Of the first thing of this view under a pixel.
bool QRT3DViewpointEditor::FindTarget(float x, float y, QRTMathPointf& point) const
{
    if (!_vizViewer)
        return false;
    const std::optional<QRTMathPointf> seen =
        QRTInternal::FindSeen(*_vizViewer, *_viewpoint3D, {x, y}, _vizViewer->GetPickWindowSize() / 2.0f);
    // A miss hands the caller's own value back, so SetTargetOnFrontObject can pass _target itself
    // and keep the old target when nothing is hit.
    point = seen.value_or(point);
    return seen.has_value();
}

void QRT3DViewpointEditor::Focus(QRTMouseEvent& event)
{
    SetTargetOnPickedObject(event, 0);
}

/// A click into empty space takes what is as far away there as the target was.
void QRT3DViewpointEditor::SetTargetOnPickedObject(QRTMouseEvent& event, float part)
{
    if (!_vizViewer)
        return;
    QRT3DViewpoint& view = *_viewpoint3D;
    const bool isParallel = view.GetProjectionType() == QRTParallelProjection;
    const float focus = view.GetFocusDistance();
    QRTMathPointf target;
    if (!FindTarget(event.position.x, event.position.y, target)) {
        const QRT3DViewpoint::Ray ray = QRTInternal::GetRay(*_vizViewer, view, event.position);
        // With a focus distance of 200 in perspective, the point lies 200 from the eye along the
        // ray through the pixel, not 200 deep along the sight.
        target = isParallel ? GetPointAhead(view, ray, focus) : view.GetOrigin() + QRTMathDirectionf(ray.toFar) * focus;
    }

    view.BeginModification();
    if (isParallel) {
        static const bool isJournal = QRTRecord::RecordMod() == 1 || QRTRecord::RecordMod() == 2;
        if (isJournal) // as sessions of the past did
            AimAt(target);
        // The eye is set back from the target by the focus distance, so the target falls on the
        // sight axis and the focus distance still fits.
        view.SetOrigin(target - view.GetSightDirection() * focus);
    } else if (HasUsualCenter()) {
        AimAt(target);
        view.SetTarget(target);
    } else {
        // With the rotation centre off its usual place, aiming straight at the target would bring
        // it to the wrong spot of the view.
        PutAtCenter(target);
    }
    _target = target;
    if (view.GetGravityMode() != QRTGravityOff)
        view.SetVertical(view.GetGravityDirection());
    Approach(target, part);
    view.EndModification(1);
}

void QRT3DViewpointEditor::SetTargetOnFrontObject()
{
    QRTMathPoint2Df pixel;
    if (!GetRotationCenterPixel(pixel) || !FindTarget(pixel.x, pixel.y, _target))
        return;
    if (_viewpoint3D->GetProjectionType() == QRTParallelProjection)
        _viewpoint3D->SetOrigin(_target - _viewpoint3D->GetSightDirection() * _viewpoint3D->GetFocusDistance());
    else
        _viewpoint3D->SetTarget(_target);
}

void QRT3DViewpointEditor::AimAt(const QRTMathPointf& target)
{
    const QRTMathVectorf toTarget = target - _viewpoint3D->GetOrigin();
    if (toTarget.Length() > QRTGetDefaultTolerance().length)
        _viewpoint3D->SetSightDirection(QRTMathDirectionf(toTarget));
}

/// Turns the camera about its eye until the target stands where the rotation centre is in the view, and keeps it level to
/// its present up. Of the new sight and up the rise follows from how high the target stands, the heading from the rest.
void QRT3DViewpointEditor::PutAtCenter(const QRTMathPointf& target)
{
    QRT3DViewpoint& view = *_viewpoint3D;
    const QRTMathVectorf toTarget = target - view.GetOrigin();
    if (toTarget.Length() <= QRTGetDefaultTolerance().length)
        return;
    const QRTMathVector t{QRTMathDirectionf(toTarget)}, up{view.GetUpDirection()};
    const QRTMathDirectionf center = GetDirectionToCenter();
    const QRTMathDirectionf& sight = view.GetSightDirection();
    // The wanted place of the target, split along the camera's axes. A centre straight along the
    // sight gives ahead 1, high 0 and right 0.
    const double ahead = center * sight, high = center * view.GetUpDirection();
    const double right = center * (sight ^ view.GetUpDirection());

    const double height = t * up;
    // The height has to equal ahead * sin(rise) + high * cos(rise), which is hypot(high, ahead) *
    // sin(rise + atan2(high, ahead)). With ahead 1, high 0 and a height of 0.5 the rise is 30
    // degrees. The clamp serves targets steeper than a tilt can match, where asin would give NaN:
    // ahead 0.8, high 0 and a height of 0.9 make 1.125, taken as 1.
    const double rise = std::asin(std::clamp(height / std::hypot(high, ahead), -1.0, 1.0)) - std::atan2(high, ahead);
    const double levelAhead = ahead * std::cos(rise) - high * std::sin(rise);
    const QRTMathVector level = t - up * height;
    // The level part of t is levelAhead along the new forward plus right to its side. This
    // combination cancels the sideways part and leaves forward, scaled by levelAhead squared plus
    // right squared.
    const QRTMathVector heading = level * levelAhead - (level ^ up) * right;
    // A target straight above or below the eye gives no heading, so the camera is left as it is.
    if (heading.Length() <= QRTGetDefaultTolerance().angle)
        return;
    const QRTMathDirection forward(heading);

    CameraFrame camera(view);
    camera.sight = QRTMathDirectionf(forward * std::cos(rise) + up * std::sin(rise));
    camera.up = QRTMathDirectionf(up * std::cos(rise) - forward * std::sin(rise));
    MoveCamera(camera);
    // The focus is a depth along the new sight, hence taken after the move: a target 10 away with
    // ahead at 0.8 gives 8.
    view.SetFocus(toTarget * view.GetSightDirection());
}

/// By a part of the way.
void QRT3DViewpointEditor::Approach(const QRTMathPointf& target, float part)
{
    QRT3DViewpoint& view = *_viewpoint3D;
    const float focus = view.GetFocusDistance();
    // Focus 100 and part 0.5 move the eye 50 ahead and leave a focus of 50, so the focal point
    // stays where it is.
    view.Move(view.GetSightDirection() * (focus * part));
    view.SetFocus(focus * (1 - part));
    KeepHeightAndTarget(target);
}

void QRT3DViewpointEditor::KeepHeightAndTarget(const QRTMathPointf& target)
{
    if (!_horizon.isOn)
        return;
    KeepHeight();
    AimAt(target);
    _viewpoint3D->SetFocus(target.DistanceTo(_viewpoint3D->GetOrigin()));
}

// --- Marking ---------------------------------------------------------------------------------------------------------

QRT3DCustomRep* QRT3DViewpointEditor::MakeMarker() const
{
    QRTGraphicAttributeSet look;
    look.SetPickMode(1);
    look.SetType(1);
    look.SetColor(QRTColorEntry::SelectedElement);
    const bool isIn3D = _vizViewer && _vizViewer->IsAKindOf(QRTViz3DViewer::MetaObject());
    auto* const cross = new QRT3DTargetMarkerGP(isIn3D ? static_cast<QRTViz3DViewer*>(_vizViewer) : nullptr);
    cross->SetScreenPosition(_centerX, _centerY);
    QRT3DCustomRep* const marker = QRT3DCustomRep::CreateRep(cross, look);
    marker->SetIn3DBackground(0);
    return marker;
}

void QRT3DViewpointEditor::AddToView(QRT3DRep& rep, int furtive)
{
    _viewpoint3D->SetAddToDialogFlag(1);
    if (furtive)
        _viewpoint3D->AddFurtiveRep(&rep);
    else
        _viewpoint3D->AddRep(&rep);
    _viewpoint3D->SetAddToDialogFlag(0);
}

/// And ends it.
void QRT3DViewpointEditor::RemoveFromView(QRT3DRep& rep, int furtive)
{
    _viewpoint3D->SetAddToDialogFlag(1);
    if (furtive)
        _viewpoint3D->RemoveFurtiveRep(&rep);
    else
        _viewpoint3D->RemoveRep(&rep);
    _viewpoint3D->SetAddToDialogFlag(0);
    // The rep is gone after this, so callers clear or replace their pointer to it.
    rep.Destroy();
}

QRTRef<QRTPickPath> QRT3DViewpointEditor::MakePath(QRT3DRep& rep, int furtive) const
{
    QRTRef<QRTPickPath> path = QRTMake<QRTPickPath>(&rep);
    path->SetFurtive(furtive);
    path->SetZBuffer(1);
    path->SetViewpoint(_viewpoint3D);
    return path;
}

void QRT3DViewpointEditor::ShowTarget(QRTMouseEvent&)
{
    if (!_vizViewer || QRTGetRotationSphereMode() == 1 || _targetRep)
        return;
    _targetRep = MakeMarker();
    AddToView(*_targetRep, 0);
    _vizViewer->DrawElement(*MakePath(*_targetRep, 0));
}

void QRT3DViewpointEditor::HideTarget(QRTMouseEvent&)
{
    if (_targetRep)
        RemoveFromView(*std::exchange(_targetRep, nullptr), 0);
    if (_vizViewer)
        _vizViewer->Draw();
}

// Takes over rep: it is destroyed when replaced or hidden, or at once if the sphere mode is 1.
// Null asks for the default cross.
void QRT3DViewpointEditor::ShowFocusPoint(QRT3DRep* rep, int furtive)
{
    // Showing the present rep again has to stop here, or the removal below would destroy it before
    // it is added back.
    if (rep && rep == _focusRep)
        return;
    if (QRTGetRotationSphereMode() == 1) {
        if (rep)
            rep->Destroy();
        return;
    }
    const bool isFirst = !_focusRep;
    // Runs before _isFocusRepFurtive is overwritten, since the old rep must leave by the list it
    // came in by.
    if (_focusRep)
        RemoveFromView(*_focusRep, _isFocusRepFurtive);
    _focusRep = rep ? rep : MakeMarker();
    _focusRep->SetIn3DBackground(0);
    _isFocusRepFurtive = furtive;
    AddToView(*_focusRep, furtive);
    _focusPath = MakePath(*_focusRep, furtive);
    if (isFirst && _vizViewer)
        _vizViewer->DrawElement(*_focusPath);
}

void QRT3DViewpointEditor::HideFocusPoint()
{
    if (QRTGetRotationSphereMode() == 1 || !_vizViewer)
        return;
    // The path was made from the rep, so it is undrawn while the rep still exists.
    if (_focusPath)
        _vizViewer->UndrawElement(*_focusPath);
    if (_focusRep) {
        RemoveFromView(*std::exchange(_focusRep, nullptr), _isFocusRepFurtive);
        if (!_isFocusRepFurtive)
            _vizViewer->Draw();
    }
    _focusPath = {};
}

// --- Gestures that keep it in sight ----------------------------------------------------------------------------------

void QRT3DViewpointEditor::StartAndDisplayTarget(QRTMouseEvent& event)
{
    float width = 0, height = 0;
    if (_vizViewer)
        _vizViewer->GetGraphicSize(&width, &height);
    // Half a turn over the shorter side: in an 800 by 600 view the factor is pi / 600, so 600
    // pixels give pi. Without a size the former factor stays.
    if (width > 0 && height > 0)
        _mouseRotCoef = static_cast<float>(QRTPI) / std::min(width, height);
    Start(event);
}

void QRT3DViewpointEditor::StopAndHideTarget(QRTMouseEvent& event)
{
    Stop(event);
}

void QRT3DViewpointEditor::StopAndPickTarget(QRTMouseEvent& event)
{
    SetTargetOnFrontObject();
    Stop(event);
}

void QRT3DViewpointEditor::StopAndHideAndPickTarget(QRTMouseEvent& event)
{
    SetTargetOnFrontObject();
    StopAndHideTarget(event);
}
