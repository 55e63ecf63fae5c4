#pragma once

#include "viewers/QRTViz2DViewer.h"
#include "viewers/ViewpointAction.h"

/// A 2D viewer that hears mouse and keys of its window by itself. The middle button moves the drawing. With the left button held
/// too it zooms, and with Shift it frames an area. The wheel scrolls, and with Control it zooms about the middle of the view.
class QRTViz2DWebViewer : public QRTViz2DViewer
{
    QRTDeclareClass(QRTViz2DWebViewer, QRTViz2DViewer)
public:
    QRTDeclareEvent(QRTViz2DWebViewer, NAVIGATION_VIEWPOINT_ACTION_ENDED)

    enum ViewpointManipulationType : std::int32_t { Nothing, Pan, Zoom, ZoomArea };

    QRTViz2DWebViewer(const QRTString& name, int width, int height, std::uint32_t style = 0);
    ~QRTViz2DWebViewer() override;

    void Create(CWnd* parent) override;
    /// Tells what the next drag does with the view.
    virtual void SetViewpointManipulation(ViewpointManipulationType type);
    virtual void InterpretDeviceEvent(const char*, void*, QRTNotification* event, void*, int);
    virtual void InterpretKeybdEvent(const char*, void*, QRTNotification* event, void*, int);
    using QRTVizViewer::EndManipulate;

protected:
    virtual void EndManipulate(QRTCommand*, QRTNotification*, void*); ///< called when the user has moved the view

private:
    QRTInternal::ViewpointAction _action;
};
