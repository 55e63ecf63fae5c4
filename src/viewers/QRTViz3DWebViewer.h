#pragma once

#include "viewers/QRTViz3DViewer.h"

/// A 3D viewer that hears mouse and keys of its window by itself. To a QRTViz3DViewer the host has to hand them.
class QRTViz3DWebViewer : public QRTViz3DViewer
{
    QRTDeclareClass(QRTViz3DWebViewer, QRTViz3DViewer)
public:
    QRTViz3DWebViewer(const QRTString& name, int width, int height, std::uint32_t style = 0);
    ~QRTViz3DWebViewer() override;

    void Create(CWnd* parent) override;
    virtual void InterpretDeviceEvent(const char*, void*, QRTNotification* event, void*, int);
    virtual void InterpretKeybdEvent(const char*, void*, QRTNotification* event, void*, int);
};

QRTVizViewer* QRTGetWebViewerByName(QRTString name); ///< finds viewers of every kind; null: none has this name
