#pragma once

#include "mathematics/QRTMathPoint.h"
#include "system/QRTEventSubscriber.h"

class QRT3DViewpoint;
class QRT3DViewpointEditor;
class QRTVizViewer;

/// Moves a camera for as long as a 3D mouse is deflected, by one step for each frame that is drawn. Its editor holds it.
class QRTSpaceExamine : public QRTEventSubscriber
{
    QRTDeclareClass(QRTSpaceExamine, QRTEventSubscriber)
public:
    QRTSpaceExamine(QRT3DViewpoint* viewpoint, QRTVizViewer* viewer, QRT3DViewpointEditor* editor);
    ~QRTSpaceExamine() override;

    void SetData(const QRTMathVectorf& translation, const QRTMathVectorf& rotation); ///< in the camera's frame
    void StartSpaceExamine();
    void EndSpaceExamine();
    void ComputeNextStep(const char*, void*, QRTNotification* notification, void*, int);

    static int GetFastZoom(); ///< not 0: all motion is a zoom to what lies under the cursor
    static void SetFastZoom(int on);

private:
    void Move(QRTMathVectorf translation, QRTMathVectorf rotation);
    void ZoomToCursor(float step);

    QRT3DViewpoint* const _viewpoint;
    QRTVizViewer* const _viewer;
    QRT3DViewpointEditor* const _editor;
    QRTMathVectorf _translation, _rotation;
    int _subscription = 0; // to the viewer's updates; 0: it rests
    std::uint64_t _lastStepTime = 0;
};
