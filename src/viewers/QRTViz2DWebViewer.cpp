#include "viewers/QRTViz2DWebViewer.h"

QRTViz2DWebViewer::QRTViz2DWebViewer(const QRTString& name, int width, int height, std::uint32_t style)
    : QRTViz2DViewer(name, width, height, style)
{}

QRTViz2DWebViewer::~QRTViz2DWebViewer() = default;

void QRTViz2DWebViewer::Create(CWnd* parent)
{
    QRTViz2DViewer::Create(parent);
}

void QRTViz2DWebViewer::SetViewpointManipulation(ViewpointManipulationType) {}
void QRTViz2DWebViewer::InterpretDeviceEvent(const char*, void*, QRTNotification*, void*, int) {}
void QRTViz2DWebViewer::InterpretKeybdEvent(const char*, void*, QRTNotification*, void*, int) {}
void QRTViz2DWebViewer::EndManipulate(QRTCommand*, QRTNotification*, void*) {}
