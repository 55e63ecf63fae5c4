#pragma once

#include <cstdint>
#include <cstring>

/// The planes of a filter, as renders and drivers get them: by the address of 49 words. What lies behind them is cut off.
struct QRTVisClippingPlanes
{
    static constexpr int Most = 6;

    std::int32_t count;
    float points[Most][3], normals[Most][3];
    std::int32_t values[Most], secondValues[Most]; // what its owner notes about each plane

    static QRTVisClippingPlanes Of(const float* record)
    {
        QRTVisClippingPlanes planes;
        std::memcpy(&planes, record, sizeof planes);
        return planes;
    }
};
static_assert(sizeof(QRTVisClippingPlanes) == 49 * sizeof(float));
