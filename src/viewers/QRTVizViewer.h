#pragma once

#include "command/QRTCommand.h"

class QRTSupport;
class QRTViewer;
class QRTViewpoint;
class QRTVizDisplayContext;

/// A view of scenes. One viewer of the process is the current one.
class QRTVizViewer : public QRTCommand
{
    QRTDeclareClass(QRTVizViewer, QRTCommand)
public:
    QRTDeclareEvent(QRTVizViewer, VIEWER_BEGIN_VIEWPOINT_ANIMATION)
    QRTDeclareEvent(QRTVizViewer, VIEWER_END_VIEWPOINT_ANIMATION)

    using QRTCommand::QRTCommand;
    ~QRTVizViewer() override;

    static QRTVizViewer* GetCurrentViewer(); ///< null: none
    static void SetCurrentViewer(QRTVizViewer* viewer);

    virtual QRTVizDisplayContext* GetDisplayContext();              ///< null: it uses the settings
    virtual QRTSupport* GetSupport();                               ///< where it is drawn; null: nowhere
    virtual void GetGraphicSize(float* width, float* height) const; ///< in pixels
    virtual int ViewMode(int mask) const;
    virtual void SetViewMode(int bits, int on);
    virtual QRTViewer* GetQRTViewer() const; ///< the host's window around it
    virtual QRTViewpoint* GetMainViewpoint() const;
    virtual void EnableAltDrillSelector(int) {} ///< 1 while a click with Alt looks for what lies behind
};
