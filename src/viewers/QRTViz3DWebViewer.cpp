#include "viewers/QRTViz3DWebViewer.h"

QRTViz3DWebViewer::QRTViz3DWebViewer(const QRTString& name, int width, int height, std::uint32_t style)
    : QRTViz3DViewer(name, width, height, style)
{}

QRTViz3DWebViewer::~QRTViz3DWebViewer() = default;

void QRTViz3DWebViewer::Create(CWnd* parent)
{
    QRTViz3DViewer::Create(parent);
}

void QRTViz3DWebViewer::InterpretDeviceEvent(const char*, void*, QRTNotification*, void*, int) {}
void QRTViz3DWebViewer::InterpretKeybdEvent(const char*, void*, QRTNotification*, void*, int) {}

QRTVizViewer* QRTGetWebViewerByName(QRTString name)
{
    QRTVizViewer::InitViewerClassList();
    while (QRTVizViewer* const viewer = QRTVizViewer::GetNextClassElement())
        if (viewer->GetName() == name)
            return viewer;
    return nullptr;
}
