#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace QRTInternal {

/// A connection to the free daemon that reads 3D mice. It talks in 32-bit words of the machine's order; a packet may come
/// in pieces:
///
///     word 0              words 1 to 7
///     0 motion            x, y, z, turns about them, milliseconds since the last one
///     1, 2 button         its number; pressed, released
///     3 device            0 came or 1 went, its number, type, vendor, product
///     0x7FAA2004 device   vendor, product; word 7 below 0: there is none. Also how it is asked for
class SpaceDaemon
{
public:
    using Packet = std::array<std::int32_t, 8>;
    static constexpr std::int32_t Motion = 0, ButtonDown = 1, ButtonUp = 2, DeviceChange = 3, Device = 0x7FAA2004;

    static std::string GetSocketPath(); ///< the variable SPNAV_SOCKET, else the usual place

    SpaceDaemon() = default;
    SpaceDaemon(const SpaceDaemon&) = delete;
    SpaceDaemon& operator=(const SpaceDaemon&) = delete;
    ~SpaceDaemon() { Close(); }

    bool Open(); ///< false: it doesn't run
    void Close();
    bool IsOpen() const { return _socket >= 0; }
    int GetDescriptor() const { return _socket; }

    bool Read(std::vector<Packet>& packets); ///< what has come; false: the daemon is gone

private:
    void TakeGreeting();

    int _socket = -1;
    bool _isGreeted = false;
    std::vector<std::uint8_t> _bytes; // of a packet that is not whole yet
};

} // namespace QRTInternal
