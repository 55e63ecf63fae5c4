#pragma once

#include "reps3d/QRT3DRep.h"

class QRT3DViewpoint;
class QRTViz3DViewer;

/// Shows another camera in the scene, as the pyramid that it sees. It follows that camera, which must live as long as this rep.
class QRT3DViewpointRep : public QRT3DRep
{
public:
    QRT3DViewpointRep(QRT3DViewpoint* shown, QRTViz3DViewer* viewer);
    static QRT3DViewpointRep* CreateRep(QRT3DViewpoint* shown, QRTViz3DViewer* viewer)
    {
        return new QRT3DViewpointRep(shown, viewer);
    }

    void DrawShading(QRTRender& render, int inside) override;

private:
    QRT3DViewpoint* _shown;
    QRTViz3DViewer* _viewer;
};
