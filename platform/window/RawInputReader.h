#pragma once

#include "threads/QRTThreads.h"
#include "window/HidDevices.h"
#include "window/SpaceDaemon.h"

#include <atomic>
#include <deque>
#include <mutex>
#include <span>

namespace QRTInternal {

/// Reads 3D mice on a thread of its own and posts messages: one for each report, one when a device comes or goes. The
/// daemon is asked first, the kernel only while there is none, for both read the same device.
class RawInputReader : public QRTThreads
{
public:
    static RawInputReader& Get();

    bool Start(HWND target); ///< the thread runs as long as there are targets
    void Stop(HWND target);
    bool Read(std::int64_t number, QRTRawReport& out); ///< while it is among the latest

private:
    struct OpenDevice
    {
        HidDevices::Device device;
        int descriptor;
    };

    RawInputReader();
    ~RawInputReader() override = default;
    int Begin(void*) override;
    void Wake();

    void Look(bool tells); ///< for a daemon, else for devices
    void LookForDevices(bool tells);
    void ReadDaemon();
    void Handle(const SpaceDaemon::Packet& packet);
    void SetPresent(bool isPresent);
    void SendMotion();
    void SendButtons();
    bool ReadDevice(OpenDevice& device); ///< false: it is gone
    void CloseDevice(OpenDevice& device, bool tells);
    void SendReport(std::uint64_t device, std::span<const std::uint8_t> bytes);
    void SendRest(std::uint64_t device); ///< nothing moves, no button is down
    void Post(std::uint32_t message, std::uint64_t wParam, std::int64_t lParam);

    std::mutex _mutex; // of targets and reports
    std::vector<HWND> _targets;
    std::deque<QRTRawReport> _reports;
    std::int64_t _lastReport = 0; // the number of the last one

    // Of the thread alone
    int _alarm, _watch = -1;
    std::atomic<bool> _isEnding = false;
    int _attempts = 0; // left to find a daemon
    SpaceDaemon _daemon;
    bool _isPresent = false; // a device at the daemon
    std::uint32_t _vendor = 0, _product = 0;
    std::array<std::int16_t, 6> _motion = {}; // the daemon tells changes only
    std::uint32_t _buttons = 0;
    std::vector<OpenDevice> _devices;
};

} // namespace QRTInternal
