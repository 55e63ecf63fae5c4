#include "navigation/QRTBasic3DViewpointEditor.h"

QRTBasic3DViewpointEditor::QRTBasic3DViewpointEditor(const QRTString& name, QRT3DViewpoint& viewpoint,
                                                     QRTBasic3DViewpointEditorMode mode)
    : QRT3DViewpointEditor(name, viewpoint), _mode(mode)
{}

void QRTBasic3DViewpointEditor::Activate(QRTNotification*) {}

void QRTBasic3DViewpointEditor::BeginManipulate(QRTNotification*) {}

void QRTBasic3DViewpointEditor::EndManipulate(QRTNotification*) {}

void QRTBasic3DViewpointEditor::SpaceMove(QRTMathVectorf&, QRTMathVectorf&) {}

void QRTBasic3DViewpointEditor::SetMode(QRTBasic3DViewpointEditorMode) {}

QRTBasic3DViewpointEditorMode QRTBasic3DViewpointEditor::GetMode() const
{
    return {};
}

void QRTBasic3DViewpointEditor::Seek(QRTMouseEvent&) {}

void QRTBasic3DViewpointEditor::StepBack(QRTMouseEvent&) {}

void QRTBasic3DViewpointEditor::ToggleSpeed(QRTMouseEvent&) {}

void QRTBasic3DViewpointEditor::DoNothing(QRTMouseEvent&) {}

void QRTBasic3DViewpointEditor::StartThisTilt(QRTMouseEvent&) {}

void QRTBasic3DViewpointEditor::StartAnimation(QRTMouseEvent&) {}

void QRTBasic3DViewpointEditor::StartZoomArea(QRTMouseEvent&) {}

void QRTBasic3DViewpointEditor::DriveZoomArea(QRTMouseEvent&) {}

void QRTBasic3DViewpointEditor::StopZoomArea(QRTMouseEvent&) {}

void QRTBasic3DViewpointEditor::StartDirectFly(QRTMouseEvent&) {}

void QRTBasic3DViewpointEditor::StopDirectFly(QRTMouseEvent&) {}

void QRTBasic3DViewpointEditor::SetHeadTrackingMode(int) {}

int QRTBasic3DViewpointEditor::GetHeadTrackingMode() const
{
    return 0;
}

void QRTBasic3DViewpointEditor::SetHandTrackingMode(int) {}

int QRTBasic3DViewpointEditor::GetHandTrackingMode() const
{
    return 0;
}
