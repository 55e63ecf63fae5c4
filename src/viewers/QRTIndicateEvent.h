#pragma once

#include "input/QRTViewerEvent.h"
#include "mathematics/QRTMathPoint.h"

class QRTViewpoint;

/// Tells where the user points: the line of sight through the cursor, in coordinates of the model, and the view to which it
/// belongs.
class QRTIndicateEvent : public QRTViewerEvent
{
    QRTDeclareClass(QRTIndicateEvent, QRTViewerEvent)
public:
    QRTIndicateEvent() = default;
    QRTIndicateEvent(const QRTMathPointf& nearPoint, const QRTMathPointf& farPoint, QRTViewpoint* viewpoint,
                     const QRTViewerEvent* event)
        : QRTViewerEvent(event ? event->GetDeviceEvent() : nullptr, event ? event->GetPickPath() : nullptr),
          _near(nearPoint),
          _far(farPoint),
          _viewpoint(viewpoint)
    {
        SetVizViewer(event ? event->GetVizViewer() : nullptr);
        SetViewer(event ? event->GetViewer() : nullptr);
    }

    QRTMathPointf GetNearPoint() const { return _near; }
    QRTMathPointf GetFarPoint() const { return _far; }
    QRTViewpoint* GetViewpoint() const { return _viewpoint; }

private:
    QRTMathPointf _near, _far;
    QRTViewpoint* _viewpoint = nullptr;
};
