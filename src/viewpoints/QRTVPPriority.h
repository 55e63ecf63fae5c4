#pragma once

#include <cstdint>

/// When a viewpoint is drawn among the others of its window. QRTVPPriorityBack is drawn first, and QRTVPPriorityFront covers all
/// others.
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

int ConvertPriority(QRTVPPriority priority); ///< answers a number from -1000 to 1000
