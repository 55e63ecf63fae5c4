#pragma once

#include "viewers/QRTViz2DViewer.h"
#include "viewers/ViewpointAction.h"

/// A 2D viewer that hands the events of its window to its devices itself: a host only creates it. The middle button moves
/// the drawing, with the left one it zooms, with Shift it frames an area. The wheel scrolls, with Control it zooms about the
/// middle of the view.
class QRTViz2DWebViewer : public QRTViz2DViewer
{
    QRTDeclareClass(QRTViz2DWebViewer, QRTViz2DViewer)
public:
    QRTDeclareEvent(QRTViz2DWebViewer, NAVIGATION_VIEWPOINT_ACTION_ENDED)

    enum ViewpointManipulationType : std::int32_t { Nothing, Pan, Zoom, ZoomArea };

    QRTViz2DWebViewer(const QRTString& name, int width, int height, std::uint32_t style = 0);
    ~QRTViz2DWebViewer() override;

    void Create(CWnd* parent) override;
    virtual void SetViewpointManipulation(ViewpointManipulationType type); ///< the next drag moves the view this way
    virtual void InterpretDeviceEvent(const char*, void*, QRTNotification* event, void*, int);
    virtual void InterpretKeybdEvent(const char*, void*, QRTNotification* event, void*, int);
    using QRTVizViewer::EndManipulate;

protected:
    virtual void EndManipulate(QRTCommand*, QRTNotification*, void*); ///< of the indicator of a viewpoint action

private:
    QRTInternal::ViewpointAction _action;
};
