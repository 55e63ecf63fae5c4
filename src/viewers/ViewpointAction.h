#pragma once

class QRTIndicator;
class QRTViewpoint;
class QRTViewpointEditor;
class QRTViewpointIndicator;
class QRTVizViewer;

namespace QRTInternal {

/// A move of the view that the user makes once: until it ends, the mouse belongs to an editor made for it.
class ViewpointAction
{
public:
    /// Takes the editor over. Who hears of the end analyses the notifications of the indicator that it answers.
    QRTViewpointIndicator* Start(QRTVizViewer& viewer, QRTViewpoint& viewpoint, QRTViewpointEditor* editor);
    void End(QRTVizViewer& viewer);  ///< does nothing when none runs
    void Stop(QRTVizViewer& viewer); ///< likewise, maybe in the middle of a drag, which leaves the view as it is then

    QRTViewpointEditor* GetEditor() const { return _editor; } ///< null: none runs

private:
    QRTViewpointEditor* _editor = nullptr;
    QRTViewpointIndicator* _indicator = nullptr;
    QRTIndicator* _former = nullptr; // back in its place at the end
};

} // namespace QRTInternal
