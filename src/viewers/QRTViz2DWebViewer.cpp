/*
 * Connects the 2D viewer to the device and key events of its own window, and hands them to the
 * shared routing functions. It can also put a one-time action in charge of the view:
 * SetViewpointManipulation starts it, and EndManipulate takes it away and tells the listeners.
 */
#include "viewers/QRTViz2DWebViewer.h"

#include "navigation/QRT2DViewpointEditor.h"
#include "navigation/QRTViewpointIndicator.h"
#include "support/QRTGraphicWindow.h"
#include "system/QRTRef.h"
#include "viewers/EventRouting.h"
#include "viewpoints/QRT2DViewpoint.h"

QRTViz2DWebViewer::QRTViz2DWebViewer(const QRTString& name, int width, int height, std::uint32_t style)
    : QRTViz2DViewer(name, width, height, style)
{
    // Set here because Create makes the standard editor only if it finds this flag.
    SetLocalTransformation(1);
}

QRTViz2DWebViewer::~QRTViz2DWebViewer()
{
    TellDestroyed();
    _action.End(*this);
}

void QRTViz2DWebViewer::Create(CWnd* parent)
{
    // Comes first, as the window to subscribe to is made there.
    QRTViz2DViewer::Create(parent);
    AddCallback(GetSupport(), QRTGraphicWindow::DEVICE_ACTION(), &QRTViz2DWebViewer::InterpretDeviceEvent);
    AddCallback(GetSupport(), QRTGraphicWindow::KEYBD_EVENT(), &QRTViz2DWebViewer::InterpretKeybdEvent);
}

void QRTViz2DWebViewer::InterpretDeviceEvent(const char*, void*, QRTNotification* event, void*, int)
{
    QRTInternal::RouteDeviceEvent(*this, event);
}

void QRTViz2DWebViewer::InterpretKeybdEvent(const char*, void*, QRTNotification* event, void*, int)
{
    QRTInternal::RouteKeybdEvent(*this, event);
}

void QRTViz2DWebViewer::SetViewpointManipulation(ViewpointManipulationType type)
{
    QRTViewpoint& main = *GetMainViewpoint();
    if (main.Is3D())
        return;
    const QRTRef<QRTVizViewer> held(this);
    // One action at a time: the former one ends before another starts, and for Nothing that is
    // all.
    _action.Stop(*this);
    if (type == Nothing)
        return;
    const auto mode = type == Pan        ? QRT2DViewpointEditor::Pan2D
                      : type == Zoom     ? QRT2DViewpointEditor::Zoom2D
                      : type == ZoomArea ? QRT2DViewpointEditor::ZoomArea2D
                                         : QRT2DViewpointEditor::Standard2D;
    auto* const editor = new QRT2DViewpointEditor("ViewpointAction", static_cast<QRT2DViewpoint&>(main), mode);
    QRTViewpointIndicator* const indicator = _action.Start(*this, main, editor);
    Analyse(indicator, QRTManipulator::GetQRTEndManipulate(), &QRTViz2DWebViewer::EndManipulate);
}

void QRTViz2DWebViewer::EndManipulate(QRTCommand*, QRTNotification*, void*)
{
    // Ended before the event goes out, so that a listener may start the next action.
    SetViewpointManipulation(Nothing);
    GetCallbackManager()->DispatchCallbacks(NAVIGATION_VIEWPOINT_ACTION_ENDED());
}
