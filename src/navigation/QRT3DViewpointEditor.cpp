#include "mathematics/QRTMathConstants.h"
#include "navigation/ViewpointFlight.h"
#include "viewpoints/QRT3DViewpoint.h"

float QRT3DViewpointEditor::_mouseRotCoef = 0, QRT3DViewpointEditor::_frontExpCoef = 0;

QRT3DViewpointEditor::QRT3DViewpointEditor(const QRTString& name, QRT3DViewpoint& viewpoint)
    : QRTViewpointEditor(name, &viewpoint), _viewpoint3D(&viewpoint), _flight(std::make_unique<Flight>())
{}

QRT3DViewpointEditor::~QRT3DViewpointEditor() = default;

void QRT3DViewpointEditor::Activate(QRTNotification*) {}

void QRT3DViewpointEditor::HandleKeyboardEvent(const QRTNotification*, QRTVizViewer*) {}

void QRT3DViewpointEditor::ShowFocusPoint(QRT3DRep*, int) {}

void QRT3DViewpointEditor::HideFocusPoint() {}

void QRT3DViewpointEditor::ShowTarget(QRTMouseEvent&) {}

void QRT3DViewpointEditor::HideTarget(QRTMouseEvent&) {}

void QRT3DViewpointEditor::Jump(const QRTMathVectorf&, const QRTMathVectorf&) {}

void QRT3DViewpointEditor::JumpAround(const QRTMathVectorf&, const QRTMathVectorf&) {}

void QRT3DViewpointEditor::StartAndDisplayTarget(QRTMouseEvent&) {}

void QRT3DViewpointEditor::StopAndHideTarget(QRTMouseEvent&) {}

void QRT3DViewpointEditor::StopAndPickTarget(QRTMouseEvent&) {}

void QRT3DViewpointEditor::StopAndHideAndPickTarget(QRTMouseEvent&) {}

void QRT3DViewpointEditor::DriveZoomAndTurn(QRTMouseEvent&) {}

void QRT3DViewpointEditor::KeyZoomAndTurn(QRTKeyboardEvent&) {}

void QRT3DViewpointEditor::KeyboardTranslate(QRTKeyboardEvent&) {}

void QRT3DViewpointEditor::KeyZoom(QRTKeyboardEvent&) {}

void QRT3DViewpointEditor::DriveZoom(QRTMouseEvent&) {}

void QRT3DViewpointEditor::DriveRoll(QRTMouseEvent&) {}

void QRT3DViewpointEditor::StopRoll(QRTMouseEvent&) {}

void QRT3DViewpointEditor::KeyRoll(QRTKeyboardEvent&) {}

void QRT3DViewpointEditor::DriveTilt(QRTMouseEvent&) {}

void QRT3DViewpointEditor::KeyTilt(QRTKeyboardEvent&) {}

void QRT3DViewpointEditor::MouseTranslate(QRTMouseEvent&) {}

void QRT3DViewpointEditor::Focus(QRTMouseEvent&) {}

void QRT3DViewpointEditor::StartRotate(QRTMouseEvent&) {}

void QRT3DViewpointEditor::DriveRotate(QRTMouseEvent&) {}

void QRT3DViewpointEditor::StopRotate(QRTMouseEvent&) {}

void QRT3DViewpointEditor::KeyRotate(QRTKeyboardEvent&) {}

void QRT3DViewpointEditor::DriveAxisRotate(QRTMouseEvent&) {}

void QRT3DViewpointEditor::RotateAround(QRT3DViewpoint&, const QRTMathVectorf&, const QRTMathDirectionf&) {}

QRTMathPointf QRT3DViewpointEditor::GetRotationCenter() const
{
    return {};
}

void QRT3DViewpointEditor::GetRotationCenterPixelCoordinates(int&, int&) const {}

void QRT3DViewpointEditor::SetRotationCenterDirection(float, float) {}

void QRT3DViewpointEditor::SetRotateAxis(QRTMathLine) {}

void QRT3DViewpointEditor::LockHorizontal() {}

void QRT3DViewpointEditor::UnlockHorizontal() {}

int QRT3DViewpointEditor::IsHorizontalLocked() const
{
    return 0;
}

QRTMathDirectionf QRT3DViewpointEditor::GetLastGravity() const
{
    return {};
}

int QRT3DViewpointEditor::GetMousePosition(QRTMouseEvent&, QRTMathPoint2Df&) const
{
    return 0;
}

void QRT3DViewpointEditor::JumpBackwardOf(float) {}

void QRT3DViewpointEditor::SetTargetOnPickedObject(QRTMouseEvent&, float) {}

void QRT3DViewpointEditor::SetTargetOnFrontObject() {}
