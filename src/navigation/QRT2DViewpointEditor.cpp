#include "navigation/QRT2DViewpointEditor.h"

#include "viewpoints/QRT2DViewpoint.h"

QRT2DViewpointEditor::QRT2DViewpointEditor(const QRTString& name, QRT2DViewpoint& viewpoint, Mode)
    : QRTViewpointEditor(name, &viewpoint), _viewpoint2D(&viewpoint)
{}

QRT2DViewpointEditor::~QRT2DViewpointEditor() = default;

void QRT2DViewpointEditor::Activate(QRTNotification*) {}

void QRT2DViewpointEditor::HandleKeyboardEvent(const QRTNotification*, QRTVizViewer*) {}

void QRT2DViewpointEditor::MouseTranslate(QRTMouseEvent&) {}

void QRT2DViewpointEditor::DriveZoom(QRTMouseEvent&) {}

void QRT2DViewpointEditor::Center(QRTMouseEvent&) {}

void QRT2DViewpointEditor::StartViewpointDefinition(QRTMouseEvent&) {}

void QRT2DViewpointEditor::DriveViewpointDefinition(QRTMouseEvent&) {}

void QRT2DViewpointEditor::StopViewpointDefinition(QRTMouseEvent&) {}

void QRT2DViewpointEditor::KeyboardTranslate(QRTKeyboardEvent&) {}

void QRT2DViewpointEditor::KeyZoom(QRTKeyboardEvent&) {}

void QRT2DViewpointEditor::SetMode(Mode) {}

void QRT2DViewpointEditor::Jump(const QRTMathVectorf&) {}

void QRT2DViewpointEditor::SpaceMove(const QRTMathVectorf&) {}
