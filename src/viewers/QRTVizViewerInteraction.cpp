#include "viewers/ViewerState.h"

// What the user does with the manipulators of a viewer.

void QRTVizViewer::Preactivate(QRTManipulator*, QRTDevice*) {}
void QRTVizViewer::MoveOver(QRTManipulator*, QRTDevice*) {}
void QRTVizViewer::Move(QRTManipulator*, QRTDevice*) {}
void QRTVizViewer::EndPreactivate(QRTManipulator*, QRTDevice*) {}
void QRTVizViewer::Activate(QRTManipulator*, QRTDevice*) {}
void QRTVizViewer::BeginManipulate(QRTManipulator*, QRTDevice*) {}
void QRTVizViewer::Manipulate(QRTManipulator*, QRTDevice*) {}
void QRTVizViewer::EndManipulate(QRTManipulator*, QRTDevice*) {}
void QRTVizViewer::Context(QRTManipulator*, QRTDevice*) {}
void QRTVizViewer::EndContext(QRTManipulator*, QRTDevice*) {}
void QRTVizViewer::Edit(QRTManipulator*, QRTDevice*) {}
void QRTVizViewer::DrillActivate(QRTManipulator*, QRTDevice*) {}
void QRTVizViewer::SendQRTContext(QRTManipulator*, QRTNotification*) {}
void QRTVizViewer::AddManipOnRepPath(QRTVizBasePathElementRep*) {}
void QRTVizViewer::RemoveManipOnRepPath(QRTVizBasePathElementRep*) {}
void QRTVizViewer::CheckAutomaticBehavior() {}
void QRTVizViewer::UnreferenceManipulator(QRTManipulator*) {}
void QRTVizViewer::RemoveManipulatorToActive() {}

QRTManipulator* QRTVizViewer::ChooseManipulator(QRTPickPathList&, QRTPickPath&)
{
    return nullptr;
}

void QRTVizViewer::Pick(QRTPickingStyle, float, float, float, float, QRTPickPathList&, QRTRepPath*, const float*, int,
                        int)
{}

void QRTVizViewer::Pick(QRTPickingStyle, const QRTMathPointf&, const QRTMathDirectionf&, float, float, float, float,
                        QRTPickPathList&, QRTRepPath*, int)
{}

void QRTVizViewer::IncrementPick(float, float, QRTPickPathList&, int) {}

void QRTVizViewer::ReceiveKeyEvent(QRTKeyboardEvent& event)
{
    _state->mouse.device->ReceiveKeyEvent(event);
}

void QRTVizViewer::SetManipulatorToActive(QRTManipulator* manipulator)
{
    _state->interaction.toActivate = manipulator;
}

QRTManipulator* QRTVizViewer::GetManipulatorToActive() const
{
    return _state->interaction.toActivate;
}

ViewerInteractiveState QRTVizViewer::GetInteractiveState() const
{
    return _state->interaction.state;
}

void QRTVizViewer::SetInteractiveState(ViewerInteractiveState state)
{
    _state->interaction.state = state;
}

void QRTVizViewer::DoPickNextTime()
{
    _state->interaction.picksNextTime = true;
}

void QRTVizViewer::DontPickNextTime()
{
    _state->interaction.picksNextTime = false;
}

int QRTVizViewer::IsThereAPickingNextTime() const
{
    return _state->interaction.picksNextTime;
}

int QRTVizViewer::GetPickWindowSize() const
{
    return _state->window ? _state->window->GetPickWindowSize() : 0;
}

void QRTVizViewer::SetPickWindowSize(int) {}

void QRTVizViewer::SetPickEditor()
{
    _state->interaction.hasPickEditor = true;
}

int QRTVizViewer::GetPickEditor() const
{
    return _state->interaction.hasPickEditor;
}

void QRTVizViewer::EnableAltDrillSelector(int on)
{
    _state->interaction.looksBehind = on & 1;
}

int QRTVizViewer::GetAltDrillSelectorFlag() const
{
    return _state->interaction.looksBehind;
}

void QRTVizViewer::SetSaveIndicatorCursor(int cursor)
{
    _state->interaction.savedCursor = cursor;
}

int QRTVizViewer::GetSaveIndicatorCursor() const
{
    return _state->interaction.savedCursor;
}

int QRTVizViewer::GetSpaceFocus() const
{
    return _state->interaction.spaceFocus;
}

void QRTVizViewer::SetSpaceFocus(int focus)
{
    _state->interaction.spaceFocus = focus;
}
