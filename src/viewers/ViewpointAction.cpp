/*
 * Gives the foreground of a viewer to an indicator with its own editor for one move, and puts the
 * former indicator back afterwards. Start ends a running action first, and Stop breaks the editor
 * off before it goes through End.
 */
#include "viewers/ViewpointAction.h"

#include "navigation/QRT3DViewpointEditor.h"
#include "navigation/QRTViewpointIndicator.h"
#include "system/QRTRef.h"
#include "viewers/QRTVizViewer.h"

#include <utility>

namespace QRTInternal {

QRTViewpointIndicator* ViewpointAction::Start(QRTVizViewer& viewer, QRTViewpoint& viewpoint, QRTViewpointEditor* editor)
{
    End(viewer);
    _editor = editor;
    _indicator = new QRTViewpointIndicator(&viewer, "ViewpointIndicator", viewpoint, *editor);
    _former = viewer.SetForegroundIndicator(_indicator);
    return _indicator;
}

void ViewpointAction::End(QRTVizViewer& viewer)
{
    if (!_indicator)
        return;
    if (_editor->IsAKindOf(QRT3DViewpointEditor::MetaObject()))
        static_cast<QRT3DViewpointEditor*>(_editor)->UnlockHorizontal();
    // Cleared before the viewer is called, so that an End that comes in meanwhile returns at once.
    QRTViewpointIndicator* const indicator = std::exchange(_indicator, nullptr);
    viewer.StopAnalysing(indicator);
    viewer.SetForegroundIndicator(std::exchange(_former, nullptr));
    indicator->SetFather(QRTCommandSelector::GetCommandSelectorInstance()); // both may be at work right now
    indicator->Destroy();
    QRTCommandDeletion(std::exchange(_editor, nullptr));
}

void ViewpointAction::Stop(QRTVizViewer& viewer)
{
    // Keeps the viewer alive through whatever BreakOff sets off, since End still needs it.
    const QRTRef<QRTVizViewer> held(&viewer);
    QRTViewpointEditor* const editor = _editor;
    if (editor)
        editor->BreakOff();
    if (editor == _editor) // who heard of it may have started another one
        End(viewer);
}

} // namespace QRTInternal
