/*
 * Turns what 3D mice do into numbered raw reports, whether it comes from the daemon's socket or
 * from the kernel's devices. One thread waits for all of them with poll, keeps the latest reports
 * in a queue and posts each one's number to the target windows, which fetch the report with Read.
 * The first target starts the thread, and removing the last one ends it. Targets and reports are
 * shared under the mutex. The table of functions at the end is how the rest of the library gets
 * here.
 */
#include "window/RawInputReader.h"

#include "threads/QRTClock.h"
#include "window/QRTMessageLoop.h"
#include "window/UserInput.h"
#include "window/XDisplay.h"

#include <algorithm>
#include <filesystem>
#include <limits>
#include <utility>

#include <fcntl.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/inotify.h>
#include <unistd.h>

namespace QRTInternal {

namespace {

// The handle in reports and messages for whatever the daemon reads, since its packets are not told
// apart by device here.
constexpr std::uint64_t DaemonDevice = 1;
constexpr int RepeatTime = 8; // milliseconds, as devices do
// A receiver that falls further behind loses the oldest reports: Read answers false for them.
constexpr std::size_t MostReports = 1024;

// A new socket answers a moment later.
constexpr int MostAttempts = 20, AttemptTime = 50;
enum ReportNumber : std::uint8_t { MotionReport = 1, ButtonReport = 3 };
enum Change { Came = 1, Went = 2 };

/// The daemon numbers the buttons of these models without gaps; their reports have gaps.
bool HasGaps(std::uint32_t vendor, std::uint32_t product)
{
    return (vendor == 0x046D && product == 0xC62B) ||
           (vendor == 0x256F && (product == 0xC631 || product == 0xC632 || product == 0xC638));
}
// The index is the daemon's number of a button, the value its bit in the report: button 4 is bit
// 0, button 10 is bit 26.
constexpr std::array<std::uint8_t, 15> BitsWithGaps = {12, 13, 14, 15, 0, 1, 2, 4, 5, 8, 26, 22, 23, 24, 25};

} // namespace

RawInputReader& RawInputReader::Get()
{
    // Never deleted, so that no destructor runs at exit while the thread may still be using the
    // object.
    static RawInputReader& reader = *new RawInputReader;
    return reader;
}

RawInputReader::RawInputReader() : QRTThreads("RawInput"), _alarm(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {}

void RawInputReader::Wake()
{
    const std::uint64_t one = 1;
    [[maybe_unused]] const auto written = write(_alarm, &one, sizeof one);
}

bool RawInputReader::Start(HWND target)
{
    const std::lock_guard lock(_mutex);
    // A window that asks twice is listed once, so that one Stop takes it out.
    if (std::find(_targets.begin(), _targets.end(), target) == _targets.end())
        _targets.push_back(target);
    if (_targets.size() > 1)
        return true;
    _isEnding = false;
    if (SUCCEEDED(Run()))
        return true;
    // Without a thread the list must be empty, or the next Start would take the thread for running
    // and answer true.
    _targets.clear();
    return false;
}

void RawInputReader::Stop(HWND target)
{
    {
        // The lock ends with this block, before Join: the thread takes it to send reports, and
        // would never finish if it were held here.
        const std::lock_guard lock(_mutex);
        if (std::erase(_targets, target) == 0 || !_targets.empty())
            return;
    }
    // Set before the alarm, so that the thread finds it set when poll returns.
    _isEnding = true;
    Wake();
    Join();
}

bool RawInputReader::Read(std::int64_t number, QRTRawReport& out)
{
    const std::lock_guard lock(_mutex);
    // Counts back from the latest report, which has 0. If the last number is 1030 and 1024 reports
    // are kept, number 7 gives 1023 and is the front of the queue; number 6 is lost.
    const std::int64_t back = _lastReport - number;
    if (back < 0 || back >= static_cast<std::int64_t>(_reports.size()))
        return false;
    out = _reports[_reports.size() - 1 - back];
    return true;
}

int RawInputReader::Begin(void*)
{
    _watch = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
    // The folders are watched rather than the files, so that a socket or device that doesn't exist
    // yet is noticed. IN_ATTRIB is needed because a new device file may become readable only when
    // its rights change.
    const std::string folders[] = {std::filesystem::path(SpaceDaemon::GetSocketPath()).parent_path(),
                                   HidDevices::devices};
    for (const std::string& folder : folders)
        inotify_add_watch(_watch, folder.c_str(), IN_CREATE | IN_DELETE | IN_ATTRIB | IN_MOVED_TO);
    _isPresent = true; // whoever starts has asked for the devices that there are
    Look(false);
    while (!_isEnding) {
        // Built anew in each turn, as descriptors come and go. The alarm is at 0, the folders at
        // 1, the daemon at 2, the devices from 3 on. A closed daemon has -1, which poll passes
        // over.
        std::vector<pollfd> descriptors{{_alarm, POLLIN, 0}, {_watch, POLLIN, 0}, {_daemon.GetDescriptor(), POLLIN, 0}};
        for (const OpenDevice& device : _devices)
            descriptors.push_back({device.descriptor, POLLIN, 0});
        // The daemon is silent while a deflection stays the same, but a device would go on
        // reporting, so the last motion is sent again every 8 ms until it is zero.
        const bool isMoving = std::any_of(_motion.begin(), _motion.end(), [](int value) { return value != 0; });
        const bool looksAgain = !_daemon.IsOpen() && _attempts > 0;
        const int wait = isMoving ? RepeatTime : looksAgain ? AttemptTime : -1;
        if (poll(descriptors.data(), descriptors.size(), wait) == 0) {
            if (isMoving)
                SendMotion();
            else if (_attempts-- > 0)
                Look(true);
        }

        std::uint8_t ignored[4096];
        // Emptied, or poll would return at once in every turn.
        if (descriptors[0].revents)
            while (read(_alarm, ignored, sizeof ignored) > 0) {
            }
        if (descriptors[2].revents)
            ReadDaemon();
        for (std::size_t i = _devices.size(); i-- > 0;)
            if (descriptors[3 + i].revents && !ReadDevice(_devices[i])) {
                CloseDevice(_devices[i], true);
                _devices.erase(_devices.begin() + i);
            }
        if (descriptors[1].revents) {
            while (read(_watch, ignored, sizeof ignored) > 0) {
            }
            // The new file may be the socket of a daemon that doesn't accept connections yet. If
            // this look fails, up to 20 more follow, 50 ms apart: about a second.
            _attempts = MostAttempts;
            Look(true);
        }
    }
    _daemon.Close();
    for (OpenDevice& device : _devices)
        CloseDevice(device, false);
    _devices.clear();
    // The object outlives the thread. Motion left here would be repeated when a later Start runs
    // the thread again.
    _motion = {};
    close(_watch);
    return 0;
}

void RawInputReader::Look(bool tells)
{
    if (_daemon.IsOpen())
        return;
    if (!_daemon.Open()) {
        LookForDevices(tells);
        return;
    }
    // The daemon reads these devices from now on; if they stayed open, each movement would be
    // reported twice.
    for (OpenDevice& device : _devices)
        CloseDevice(device, tells);
    _devices.clear();
}

void RawInputReader::LookForDevices(bool tells)
{
    for (const HidDevices::Device& found : HidDevices::List()) {
        // Devices are known by their path, so this can run after each change in the folders
        // without opening one twice.
        const auto isSame = [&](const OpenDevice& known) { return known.device.path == found.path; };
        if (std::any_of(_devices.begin(), _devices.end(), isSame))
            continue;
        const int descriptor = open(found.path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
        // One that may not be read yet is left for a later look.
        if (descriptor < 0)
            continue;
        _devices.push_back({found, descriptor});
        if (tells)
            Post(QRTWindowMessage::InputDeviceChange, Came, static_cast<std::int64_t>(found.facts.handle));
    }
}

// --- The daemon --------------------------------------------------------------------------------------------------------

void RawInputReader::ReadDaemon()
{
    std::vector<SpaceDaemon::Packet> packets;
    const bool isThere = _daemon.Read(packets);
    // Packets that came before the connection broke still count, so they are handled before the
    // loss is.
    for (const SpaceDaemon::Packet& packet : packets)
        Handle(packet);
    if (isThere)
        return;
    // Rest and departure are told first. The connection must be closed before Look, which does
    // nothing while it is open.
    SetPresent(false);
    _daemon.Close();
    Look(true);
}

void RawInputReader::Handle(const SpaceDaemon::Packet& packet)
{
    switch (packet[0]) {
    case SpaceDaemon::Motion: {
        // The second and third axes change places and signs: a shift of 10, 20, 30 becomes 10,
        // -30, -20, and the turns follow the same pattern.
        const std::int32_t values[] = {packet[1], -packet[3], -packet[2], packet[4], -packet[6], -packet[5]};
        using Limits = std::numeric_limits<std::int16_t>;
        // Motion proves that there is a device, so its arrival is told before its first report.
        SetPresent(true);
        // Limited rather than cut to 16 bits: 40000 becomes 32767, where a plain cast would turn
        // it into -25536, a push the other way.
        std::transform(std::begin(values), std::end(values), _motion.begin(), [](std::int32_t value) {
            return static_cast<std::int16_t>(std::clamp<std::int32_t>(value, Limits::min(), Limits::max()));
        });
        SendMotion();
        break;
    }
    case SpaceDaemon::ButtonDown:
    case SpaceDaemon::ButtonUp: {
        // Unsigned, so that a negative number becomes a huge one and is dropped below. Shifting by
        // 32 or more would be undefined.
        std::uint32_t button = packet[1];
        if (HasGaps(_vendor, _product) && button < BitsWithGaps.size())
            button = BitsWithGaps[button];
        if (button >= 32)
            break;
        const std::uint32_t bit = 1u << button;
        _buttons = packet[0] == SpaceDaemon::ButtonDown ? _buttons | bit : _buttons & ~bit;
        SendButtons();
        break;
    }
    case SpaceDaemon::DeviceChange:
        _vendor = packet[4];
        _product = packet[5];
        SetPresent(packet[1] == 0);
        break;
    case SpaceDaemon::Device:
        _vendor = packet[1];
        _product = packet[2];
        if (packet[7] >= 0)
            SetPresent(true);
        break;
    default:
        break;
    }
}

void RawInputReader::SetPresent(bool isPresent)
{
    // Only a real change goes on, so repeated news of the same state posts nothing.
    if (std::exchange(_isPresent, isPresent) == isPresent)
        return;
    if (!isPresent) {
        // Cleared so that the thread stops repeating the motion, and sent as rest so that
        // receivers don't keep moving or hold a button for a device that is gone.
        _motion = {};
        _buttons = 0;
        SendRest(DaemonDevice);
    }
    Post(QRTWindowMessage::InputDeviceChange, isPresent ? Came : Went, DaemonDevice);
}

void RawInputReader::SendMotion()
{
    // The report's number, then six 16-bit values with the low byte first: -2 becomes FE FF.
    std::array<std::uint8_t, 13> report = {MotionReport};
    for (std::size_t i = 0; i < _motion.size(); ++i) {
        report[1 + 2 * i] = static_cast<std::uint8_t>(_motion[i]);
        report[2 + 2 * i] = static_cast<std::uint8_t>(_motion[i] >> 8);
    }
    SendReport(DaemonDevice, report);
}

void RawInputReader::SendButtons()
{
    // The report's number, then 32 button bits with the lowest byte first: bit 12 alone gives 00
    // 10 00 00.
    std::array<std::uint8_t, 5> report = {ButtonReport};
    for (std::size_t i = 0; i < 4; ++i)
        report[1 + i] = static_cast<std::uint8_t>(_buttons >> 8 * i);
    SendReport(DaemonDevice, report);
}

// --- The kernel's devices ----------------------------------------------------------------------------------------------

/// One read is one report.
bool RawInputReader::ReadDevice(OpenDevice& device)
{
    std::array<std::uint8_t, sizeof QRTRawReport::bytes> report;
    const ssize_t size = read(device.descriptor, report.data(), report.size());
    if (size > 0)
        SendReport(device.device.facts.handle, std::span(report).first(size));
    // Having nothing to read now, or being interrupted, doesn't mean that the device is gone; an
    // end of file or another error does.
    return size > 0 || (size < 0 && (errno == EAGAIN || errno == EINTR));
}

void RawInputReader::CloseDevice(OpenDevice& device, bool tells)
{
    close(device.descriptor);
    if (!tells)
        return;
    SendRest(device.device.facts.handle);
    Post(QRTWindowMessage::InputDeviceChange, Went, static_cast<std::int64_t>(device.device.facts.handle));
}

// --- Messages ----------------------------------------------------------------------------------------------------------

void RawInputReader::SendRest(std::uint64_t device)
{
    SendReport(device, std::array<std::uint8_t, 13>{MotionReport});
    SendReport(device, std::array<std::uint8_t, 5>{ButtonReport});
}

void RawInputReader::SendReport(std::uint64_t device, std::span<const std::uint8_t> bytes)
{
    QRTRawReport report = {
        device, static_cast<std::uint32_t>(QRTGetClock()), static_cast<std::uint32_t>(bytes.size()), {}};
    // The bytes must fit into the report. ReadDevice sees to that by reading into a buffer of the
    // same size.
    std::copy(bytes.begin(), bytes.end(), report.bytes);
    std::int64_t number;
    {
        // Queue and number change together, as Read works out positions from both. The report is
        // stored before its number is posted, so a quick receiver finds it.
        const std::lock_guard lock(_mutex);
        _reports.push_back(report);
        if (_reports.size() > MostReports)
            _reports.pop_front();
        number = ++_lastReport;
    }
    // Without a display there is no window in front to go by, so the input counts as meant for
    // this program.
    const bool isInFront = UserInput::Get().GetActiveWindow() || XDisplay::GetDescriptor() < 0;
    Post(QRTWindowMessage::Input, isInFront ? 0 : 1, number);
}

void RawInputReader::Post(std::uint32_t message, std::uint64_t wParam, std::int64_t lParam)
{
    std::vector<HWND> targets;
    {
        const std::lock_guard lock(_mutex);
        // Copied, so that nothing is posted while holding the lock that Start, Stop and Read need.
        targets = _targets;
    }
    for (const HWND target : targets)
        QRTMessageLoop::PostMessage(target, message, wParam, lParam);
}

} // namespace QRTInternal

const QRTRawInputSource* QRTGetSystemRawInput()
{
    using namespace QRTInternal;
    static constexpr QRTRawInputSource Source = {
        [](QRTRawDevice* out, int capacity) {
            std::vector<QRTRawDevice> found;
            // This connection serves the question alone and closes right after it; the reader has
            // its own.
            if (SpaceDaemon().Open()) { // it may find a device at any time, so it counts as one
                constexpr std::uint32_t AnyVendor = 0x256F;
                found.push_back(
                    {DaemonDevice, AnyVendor, 0, QRTRawDevice::MultiAxisPage, QRTRawDevice::MultiAxisUsage});
            } else {
                for (const HidDevices::Device& device : HidDevices::List())
                    found.push_back(device.facts);
            }
            // Copies no more than fit, but answers how many there are: with 3 found and room for
            // 2, two are copied and the answer is 3. Capacity 0 asks for the number alone.
            std::copy_n(found.begin(), std::min<std::size_t>(found.size(), std::max(capacity, 0)), out);
            return static_cast<int>(found.size());
        },
        [](std::uint16_t page, std::uint16_t usage, HWND target) {
            // Other kinds of devices are refused without starting the thread.
            return page == QRTRawDevice::MultiAxisPage && usage == QRTRawDevice::MultiAxisUsage &&
                   RawInputReader::Get().Start(target);
        },
        [](HWND target) { RawInputReader::Get().Stop(target); },
        [](std::int64_t number, QRTRawReport& out) { return RawInputReader::Get().Read(number, out); },
    };
    return &Source;
}
