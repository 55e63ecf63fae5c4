#pragma once

#include <cstdint>

/// When a viewpoint is drawn among the others of its window: the last ones first.
enum QRTVPPriority : std::int32_t {
    QRTVPPriorityFront,
    QRTVPPriorityHigh100,
    QRTVPPriorityHigh50,
    QRTVPPriorityHigh4,
    QRTVPPriorityHigh3,
    QRTVPPriorityHigh2,
    QRTVPPriorityHigh1,
    QRTVPPriorityDefault,
    QRTVPPriorityLow1,
    QRTVPPriorityLow2,
    QRTVPPriorityLow3,
    QRTVPPriorityLow4,
    QRTVPPriorityLow50,
    QRTVPPriorityBack
};

int ConvertPriority(QRTVPPriority priority); ///< -1000 to 1000; 0 for other values
