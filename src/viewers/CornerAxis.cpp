/*
 * Shows the axes of the model near the lower right corner of what the camera fills, in a view that
 * copies the camera's directions. A resize of the window or a change of the camera leads through
 * Update to Place, which reads the support, the camera and the distance from the corner anew each
 * time. The view also holds this object as its window fit until the destructor takes it back.
 * Activating the manipulator on the axes leads to ChangeView.
 */
#include "viewers/CornerAxis.h"

#include "command/QRTRecord.h"
#include "reps3d/QRT3DReferenceAxisRep.h"
#include "settings/QRTDialogLook.h"
#include "support/QRTGraphicWindow.h"
#include "viewers/CornerPlace.h"
#include "viewers/QRT3DManipulator.h"
#include "viewers/QRTManipulatorNotification.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>

namespace QRTInternal {

namespace {

QRT3DReferenceAxisRep* MakeAxis()
{
    constexpr int Length = 6; // millimetres
    QRT4x4Matrix frame;
    auto* const axis = new QRT3DReferenceAxisRep(frame, Length, 0);
    axis->SetThickness(0);
    return axis;
}

/// Where the axes stand, from the corner.
QRTMathPoint2Df GetDistance(float pixelsPerMillimetre)
{
    constexpr int ModernLook = 3;
    int level = 0;
    // Either the returned look or the level written through the pointer is enough to choose the
    // fixed distance.
    if (const int answer = GetDialogLook(&level); std::max(answer, level) >= ModernLook)
        return {80, 55};
    if (QRTRecord::IsRecorded()) // the same on every screen
        return {31, 26};
    // Whole pixels: at 4 per millimetre this gives 36 and 30.
    return {std::trunc(9.08f * pixelsPerMillimetre), std::trunc(7.62f * pixelsPerMillimetre)};
}

} // namespace

CornerAxis::CornerAxis(QRTViz3DViewer& viewer, QRT3DViewpoint& camera)
    : QRTCommand(&viewer, "CornerAxis"),
      _viewer(viewer),
      _view(QRTMake<QRT3DViewpoint>()),
      _axis(MakeAxis()),
      _manipulator(new QRT3DManipulator(this, "ManipAxis", _axis, {}, {}))
{
    Analyse(_manipulator, QRTManipulator::GetQRTActivate(), &CornerAxis::ChangeView);
    _view->AddRep(_axis);
    _view->SetWindowFit(this);
    // Sets _camera, which Place reads, and places the view before the viewer gets it.
    Follow(camera);
    viewer.AddViewpoint(_view.Get(), QRTPlacedInFront);
    AddCallback(viewer.GetSupport(), QRTGraphicWindow::GRAPHICWINDOW_RESIZE(), &CornerAxis::Update);
}

CornerAxis::~CornerAxis()
{
    _manipulator->SetFather(QRTCommandSelector::GetCommandSelectorInstance()); // it may be what ends the viewer
    _manipulator->Destroy();
    // The view is counted by reference and may outlast this object, so it must let go of the
    // window fit first. The axis goes last, when the viewer no longer has the view.
    _view->SetWindowFit(nullptr);
    _viewer.RemoveViewpoint(_view.Get());
    _axis->Destroy();
}

void CornerAxis::Follow(QRT3DViewpoint& camera)
{
    // Must run before _subscription is overwritten, or the former camera would go on moving the
    // axes.
    RemoveCallback(_subscription);
    _camera = QRTRef(&camera);
    _subscription = AddCallback(&camera, QRTViewpoint::VIEWPOINT_MODIFIED(), &CornerAxis::Update);
    Place();
}

void CornerAxis::SetPickable(int on)
{
    // The pick mode runs the other way round: 0 while the axes can be picked, 1 while they cannot.
    _axis->SetPickMode(!on);
}

void CornerAxis::Update(const char*, void*, QRTNotification*, void*, int)
{
    Place();
}

void CornerAxis::Place()
{
    float width, height;
    _viewer.GetSupport()->GetWidthAndHeight(width, height);
    Place(*_view, width, height, 1);
}

/// An oblique view shows the axes beside its middle without distortion.
void CornerAxis::Place(QRTViewpoint& viewpoint, float width, float height, float scale) const
{
    const QRTSupport& window = *_viewer.GetSupport();
    const float pixelsPerMillimetre = window.GetMMInSupportUnit(), ratio = window.GetRatioWH();
    const QRTMathPoint2Df distance = GetDistance(pixelsPerMillimetre);
    // In a window 1000 wide of which the camera fills the left 600 from the bottom, a distance of
    // 31 and 26 gives the pixel 431, 26.
    const QRTMathPoint2Df pixel = GetCornerPixel(width, *_camera, {distance.x * scale, distance.y * scale});

    auto& view = static_cast<QRT3DViewpoint&>(viewpoint);
    view.BeginModification();
    // The ray through the pixel is computed in a straight view with the camera's directions, so
    // the oblique projection of the last call has to go first.
    view.ResetProjectionDirection();
    view.SetSightDirection(_camera->GetSightDirection());
    view.SetUpDirection(_camera->GetUpDirection());
    view.Reframe(width, height, pixelsPerMillimetre, ratio);
    QRTMathPointf nearPoint, farPoint;
    view.ComputeModelFromPixel(pixel.x, pixel.y, nearPoint, farPoint, width, height, pixelsPerMillimetre, ratio);
    // Keeps the camera's direction for the projection and must come before the next line, which
    // replaces the sight direction by the ray through the pixel.
    view.SetProjectionDirection(view.GetSightDirection());
    view.SetSightDirection(QRTMathDirectionf(farPoint - nearPoint));
    view.EndModification(1);
}

void CornerAxis::ChangeView(QRTCommand*, QRTNotification*, void*)
{
    // Changing the main view may end the viewer and this command with it; the reference keeps the
    // members usable to the end.
    const QRTRef<CornerAxis> self(this);
    const bool wasFlat = _viewer.GetMainViewpoint() != _viewer.GetMain3DViewpoint();
    if (!wasFlat)
        _viewer.SetMainViewpoint(_viewer.GetMain2DViewpoint());
    else
        _viewer.RestoreLastMainViewpoint();
    if (wasFlat && !_viewer.GetMainViewpoint()->Is3D()) // it came from another sheet
        _viewer.SetMainViewpoint(_viewer.GetMain3DViewpoint());
}

} // namespace QRTInternal
