/*
 * Makes a 3D viewer feed itself: once it is created, device and keyboard notifications of its
 * window call back into the viewer, which hands them to the shared routing functions.
 */
#include "viewers/QRTViz3DWebViewer.h"

#include "support/QRTGraphicWindow.h"
#include "viewers/EventRouting.h"
#include "viewers/ViewerList.h"

QRTViz3DWebViewer::QRTViz3DWebViewer(const QRTString& name, int width, int height, std::uint32_t style)
    : QRTViz3DViewer(name, width, height, style)
{
    SetLocalTransformation(1);
}

QRTViz3DWebViewer::~QRTViz3DWebViewer()
{
    // Done here, while the object is still whole; the base destructors run after the derived part
    // is gone.
    TellDestroyed();
}

void QRTViz3DWebViewer::Create(CWnd* parent)
{
    QRTViz3DViewer::Create(parent);
    AddCallback(GetSupport(), QRTGraphicWindow::DEVICE_ACTION(), &QRTViz3DWebViewer::InterpretDeviceEvent);
    AddCallback(GetSupport(), QRTGraphicWindow::KEYBD_EVENT(), &QRTViz3DWebViewer::InterpretKeybdEvent);
}

void QRTViz3DWebViewer::InterpretDeviceEvent(const char*, void*, QRTNotification* event, void*, int)
{
    QRTInternal::RouteDeviceEvent(*this, event);
}

void QRTViz3DWebViewer::InterpretKeybdEvent(const char*, void*, QRTNotification* event, void*, int)
{
    QRTInternal::RouteKeybdEvent(*this, event);
}

// With equal names the first one in the list wins.
QRTVizViewer* QRTGetWebViewerByName(QRTString name)
{
    for (QRTVizViewer* const viewer : QRTInternal::GetViewers())
        if (viewer->GetName() == name)
            return viewer;
    return nullptr;
}
