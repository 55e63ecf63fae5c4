#pragma once

#include "command/QRTCommand.h"
#include "system/QRTRef.h"
#include "viewpoints/WindowFit.h"

class QRT3DManipulator;
class QRT3DReferenceAxisRep;
class QRT3DViewpoint;
class QRTViz3DViewer;

namespace QRTInternal {

/// The axes of the model in a corner of a 3D viewer, in a view of their own that turns with the camera. A click on them
/// changes between the 3D and the 2D view.
class CornerAxis : public QRTCommand, private WindowFit
{
public:
    CornerAxis(QRTViz3DViewer& viewer, QRT3DViewpoint& camera);
    ~CornerAxis() override;

    void Follow(QRT3DViewpoint& camera);
    void SetPickable(int on);

private:
    void Update(const char*, void*, QRTNotification*, void*, int);
    void Place();
    void Place(QRTViewpoint& view, float width, float height, float scale) const override;
    void ChangeView(QRTCommand*, QRTNotification*, void*);

    QRTViz3DViewer& _viewer;
    const QRTRef<QRT3DViewpoint> _view;
    QRTRef<QRT3DViewpoint> _camera;
    int _subscription = 0; // to the camera
    QRT3DReferenceAxisRep* const _axis;
    QRT3DManipulator* const _manipulator;
};

} // namespace QRTInternal
