#pragma once

#include "basics/QRTTimeStampedEvent.h"
#include "frames/QRTVizDuration.h"

/// What a window tells of its frames: how long the last one took, and how long each pass of it.
class QRTFrameEvent : public QRTTimeStampedEvent
{
public:
    QRTFrameEvent() = default;
    QRTFrameEvent(const QRTFrameEvent&) = delete;
    QRTFrameEvent& operator=(const QRTFrameEvent&) = delete;

    /// Trees of durations. They belong to the event.
    const QRTList<QRTVizDuration>& GetDurations() const { return _all.GetChildList(); }
    void SetDuration(QRTVizDuration* duration) ///< takes it over, in place of the former ones
    {
        _all.RemoveChildren();
        _all.AddChild(duration);
    }

private:
    QRTVizDuration _all;
};
