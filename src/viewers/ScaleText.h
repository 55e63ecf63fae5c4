#pragma once

#include "system/QRTEventSubscriber.h"
#include "system/QRTRef.h"
#include "viewpoints/WindowFit.h"

class QRT2DAnnotationTextRep;
class QRT2DViewpoint;
class QRT3DViewpoint;
class QRTViz3DViewer;

namespace QRTInternal {

/// Tells in a corner of a 3D viewer at which scale it shows the model: how many millimetres on the screen a model unit has.
/// Only parallel views have one.
class ScaleText : public QRTEventSubscriber, private WindowFit
{
public:
    ScaleText(QRTViz3DViewer& viewer, QRT3DViewpoint& camera);
    ~ScaleText() override;

    void Follow(QRT3DViewpoint& camera);
    void Refresh();

private:
    void Update(const char*, void*, QRTNotification*, void*, int);
    void Place(QRTViewpoint& view, float width, float height, float scale) const override;
    float GetShownHeight() const;

    QRTViz3DViewer& _viewer;
    const QRTRef<QRT2DViewpoint> _overlay;
    QRTRef<QRT3DViewpoint> _camera;
    int _subscription = 0; // to the camera
    QRT2DAnnotationTextRep* _text = nullptr;
};

} // namespace QRTInternal
