#pragma once

#include "basics/QRTTimeStampedEvent.h"
#include "frames/QRTVizDuration.h"

/// Tells how long the last frame of a window took, and how long each of its passes.
class QRTFrameEvent : public QRTTimeStampedEvent
{
public:
    QRTFrameEvent() = default;
    QRTFrameEvent(const QRTFrameEvent&) = delete;
    QRTFrameEvent& operator=(const QRTFrameEvent&) = delete;

    /// The durations, as trees. They belong to the event.
    const QRTList<QRTVizDuration>& GetDurations() const { return _all.GetChildList(); }
    void SetDuration(QRTVizDuration* duration) ///< takes it over, in place of the former ones
    {
        _all.RemoveChildren();
        _all.AddChild(duration);
    }

private:
    QRTVizDuration _all;
};
