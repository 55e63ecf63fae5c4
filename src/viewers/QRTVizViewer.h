#pragma once

class QRTVizDisplayContext;

/// A view of scenes. One viewer of the process is the current one.
class QRTVizViewer
{
public:
    virtual ~QRTVizViewer();

    static QRTVizViewer* GetCurrentViewer(); ///< null: none
    static void SetCurrentViewer(QRTVizViewer* viewer);

    virtual QRTVizDisplayContext* GetDisplayContext(); ///< null: it uses the settings
};
