#pragma once

#include "viewers/QRTViz3DViewer.h"

/// A 3D viewer that hands the events of its window to its devices itself: a host only creates it.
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

QRTVizViewer* QRTGetWebViewerByName(QRTString name); ///< any kind of viewer; null: there is none
