#pragma once

#include "system/QRTNotification.h"

/// An event that tells when it happened, in milliseconds. The sender writes the time.
class QRTTimeStampedEvent : public QRTNotification
{
    QRTDeclareClass(QRTTimeStampedEvent, QRTNotification)
public:
    std::uint32_t GetTimeStamp() const { return _time; }
    void SetTimeStamp(std::uint32_t milliseconds) { _time = milliseconds; }

private:
    std::uint32_t _time = 0;
};
