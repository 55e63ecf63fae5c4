#include "navigation/QRTViewpointEditor.h"

#include "mathematics/QRTMathConstants.h"

float QRTViewpointEditor::_TurnAngle = static_cast<float>(QRTPI / 16);

QRTViewpointEditor::QRTViewpointEditor(const QRTString& name, QRTViewpoint* viewpoint)
    : QRTCommand(nullptr, name), _viewpoint(viewpoint)
{}

QRTViewpointEditor::~QRTViewpointEditor() = default;

void QRTViewpointEditor::SetMessage(float) {}

void QRTViewpointEditor::Activate(QRTNotification*) {}

void QRTViewpointEditor::BeginManipulate(QRTNotification*) {}

void QRTViewpointEditor::Manipulate(QRTNotification*) {}

void QRTViewpointEditor::EndManipulate(QRTNotification*) {}

void QRTViewpointEditor::SetMessage(int, int, int, int) {}

QRTVizCursor::QRTVizStyle QRTViewpointEditor::SetCursor(QRTVizCursor::QRTVizStyle)
{
    return {};
}

void QRTViewpointEditor::InitActionPointers() {}

void QRTViewpointEditor::SetTransformationsEventsLocks(int) {}

void QRTViewpointEditor::Start(QRTMouseEvent&) {}

void QRTViewpointEditor::Stop(QRTMouseEvent&) {}

void QRTViewpointEditor::SetViewer(QRTViewer*) {}
