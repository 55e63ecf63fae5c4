#pragma once

#include <cstdint>

/// Calls to a 3D mouse driver that runs as a program of its own. No such driver runs here: tests play one.
struct QRTSpaceDriverLink
{
    int (*open)(); ///< -2: there is no driver
    void (*close)();

    // These answer 0, or -1 with zeroed outputs
    int (*driverWindow)(std::uint32_t& handle);
    int (*motion)(std::int16_t values[6]); ///< translation x y z, rotation x y z
    int (*protection)(const std::uint32_t challenge[3], std::uint32_t& answer);
};
void QRTSetSpaceDriverLink(const QRTSpaceDriverLink* link); ///< must outlive its use; null: there is no driver
const QRTSpaceDriverLink& QRTGetSpaceDriverLink();
