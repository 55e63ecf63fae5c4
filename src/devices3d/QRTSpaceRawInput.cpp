/*
 * Turns raw reports of 3D mice into motion events and key messages, and keeps the settings for
 * this in a small file. After Start, OnInput gets the window's input messages, takes all that wait
 * and lets Read sort them. Button changes are posted to the window at once, while motion is stored
 * for each device until SendMotion filters it and sends it through the calibration to the
 * listener. Rest ends held buttons and motion, so that nothing stays pressed or moving when input
 * stops coming.
 */
#include "devices3d/QRTSpaceRawInput.h"

#include "devices3d/QRTSpaceCalibration.h"
#include "devices3d/QRTSpaceDetection.h"
#include "devices3d/QRTSpaceListenerBase.h"
#include "system/QRTFileReplacement.h"
#include "system/QRTFiles.h"
#include "window/QRTMessageLoop.h"
#include "window/QRTRawInput.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <span>
#include <vector>

namespace {

enum ReportNumber { Translation = 1, Rotation = 2, ButtonReport = 3 };
constexpr int SendsUntilForgotten = 5;

/// Values from the second byte on, lowest byte first.
std::int16_t GetWord(const QRTRawReport& report, std::size_t index)
{
    // Index 0 takes bytes 1 and 2, index 1 takes bytes 3 and 4. The cast brings back the sign:
    // 0x5E, 0xFF is 0xFF5E, thus -162.
    return static_cast<std::int16_t>(report.bytes[1 + 2 * index] | report.bytes[2 + 2 * index] << 8);
}

std::size_t CountWords(const QRTRawReport& report)
{
    // The size counts the report number in byte 0, so 7 bytes hold 3 words and 13 hold 6; an odd
    // byte at the end is dropped. The cap keeps GetWord inside the array whatever size is
    // reported.
    const std::size_t size = std::min<std::size_t>(report.size, sizeof report.bytes);
    return size < 1 ? 0 : (size - 1) / 2;
}

/// The driver's virtual key of a button; 0: none.
int GetKey(std::uint32_t product, std::size_t button)
{
    // The index is the button's number counted from 1, so place 0 is only a filler. A 0 in a
    // table, or a number past its end, means that no key is sent.
    static constexpr std::uint8_t pilot[] = {0,  13, 14, 15, 16, 17, 18, 3,  4,  5,  6,
                                             23, 24, 25, 26, 2,  1,  30, 31, 29, 27, 1},
                                  explorer[] = {0, 13, 14, 3, 4, 5, 6, 23, 24, 25, 26, 2, 1, 30, 31, 27},
                                  small[] = {0, 1, 2}, pro[] = {0,  1,  2,  3, 0, 5, 6, 0, 0, 9,  0,  0,  0,  13,
                                                                14, 15, 16, 0, 0, 0, 0, 0, 0, 23, 24, 25, 26, 27};
    constexpr std::size_t KeyCount = 32;
    std::span<const std::uint8_t> keys;
    switch (product) {
    case 0xC625:
        keys = pilot;
        break;
    case 0xC627:
        keys = explorer;
        break;
    case 0xC626:
    case 0xC628:
        keys = small;
        break;
    case 0xC62B:
        keys = pro;
        break;
    case 0xC629:
        // No table here: numbers 1 to 31 are the keys themselves, and higher ones give none.
        // Products not listed get the same without that limit.
        return button < KeyCount ? static_cast<int>(button) : 0;
    default:
        return static_cast<int>(button);
    }
    return button < keys.size() ? keys[button] : 0;
}

} // namespace

QRTSpaceRawInput::QRTSpaceRawInput(QRTSpaceListenerBase& listener, QRTSpaceCalibration& calibration)
    : _listener(listener), _calibration(calibration)
{}

QRTSpaceRawInput::~QRTSpaceRawInput()
{
    // _window is set only by a Start that succeeded, so a source that was never started isn't
    // stopped.
    if (_window)
        QRTGetRawInputSource().stop(_window);
}

bool QRTSpaceRawInput::Start(HWND window)
{
    // A second Start changes nothing and answers true, as the first window stays. With no window,
    // or a source that refuses, _window is still 0 and the answer is false.
    if (_window || !window ||
        !QRTGetRawInputSource().start(QRTRawDevice::MultiAxisPage, QRTRawDevice::MultiAxisUsage, window))
        return _window != 0;
    _window = window;
    return true;
}

float QRTSpaceRawInput::GetSpeedFactor(int speed)
{
    constexpr float factors[] = {0.25f, 0.5f, 1, 2, 4};
    // The speed may come unchecked from SetSpeed or the file, so a number outside 0 to 4 must not
    // reach the array; it counts as factor 1.
    return 0 <= speed && speed < static_cast<int>(std::size(factors)) ? factors[speed] : 1;
}

int QRTSpaceRawInput::GetSpeed(float sensitivity)
{
    constexpr float limits[] = {0.25f, 0.5f, 1, 2};
    // The number of limits passed is the speed, which rounds up to the next step: 0.3 passes only
    // 0.25 and gives 1 (factor 0.5), 1 gives 2, and anything above 2 gives 4.
    return static_cast<int>(std::ranges::count_if(limits, [=](float limit) { return sensitivity > limit; }));
}

// --- Reports ---------------------------------------------------------------------------------------------------------

/// Reports that wait already give one event together.
void QRTSpaceRawInput::OnInput(const QRTMessage& message)
{
    const QRTRawInputSource& source = QRTGetRawInputSource();
    QRTMessage next = message;
    bool moves = false;
    do {
        QRTRawReport report = {};
        if (next.wParam != 0) { // in the background
            // Rest has sent the zero motion and emptied _motions, so what was read earlier in this
            // loop must not count any more.
            moves = false;
            Rest();
        } else if (source.read(next.lParam, report)) {
            // With |= Read runs for every report; a short-circuiting || would skip the ones after
            // the first motion.
            moves |= Read(report);
        }
    } while (QRTMessageLoop::PeekMessage(next, _window, QRTWindowMessage::Input));
    if (moves)
        SendMotion();
}

bool QRTSpaceRawInput::FindProduct(std::uint64_t device, std::uint32_t& product)
{
    auto known = _products.find(device);
    if (known == _products.end()) {
        const QRTRawInputSource& source = QRTGetRawInputSource();
        // The first call only asks for the number of devices. The list can change or fail before
        // the second, so its answer is clamped to the room there is, and a negative one counts as
        // 0.
        std::vector<QRTRawDevice> devices(std::max(source.list(nullptr, 0), 0));
        const int count = source.list(devices.data(), static_cast<int>(devices.size()));
        devices.resize(std::clamp<int>(count, 0, static_cast<int>(devices.size())));
        // Only supported devices are remembered. Reports of any other find no entry and cause a
        // new listing each time.
        for (const QRTRawDevice& found : devices)
            if (QRTSpaceIsSupported(found))
                _products[found.handle] = found.product;
        known = _products.find(device);
    }
    if (known == _products.end())
        return false;
    product = known->second;
    return true;
}

bool QRTSpaceRawInput::Read(const QRTRawReport& report)
{
    constexpr std::size_t Half = 3;
    std::uint32_t product = 0;
    const std::size_t count = CountWords(report);
    if (count == 0 || !FindProduct(report.device, product))
        return false;
    if (report.bytes[0] == ButtonReport)
        ReadButtons(report, product);
    if ((report.bytes[0] != Translation && report.bytes[0] != Rotation) || count < Half)
        return false;

    Motion& motion = _motions[report.device];
    // A rotation report fills values 3 to 5. A translation report fills 0 to 2, or all six if it
    // has at least six words: 13 bytes with number 1 carry the turns too.
    const std::size_t first = report.bytes[0] == Rotation ? Half : 0;
    const std::size_t last = first == 0 && count >= 2 * Half ? 2 * Half : first + Half;
    for (std::size_t i = first; i < last; ++i)
        motion.values[i] = GetWord(report, i - first);
    // Each report starts the count anew, so only a device that has gone silent runs down in
    // SendMotion.
    motion.countdown = SendsUntilForgotten;
    motion.isNew = true;
    return true;
}

void QRTSpaceRawInput::ReadButtons(const QRTRawReport& report, std::uint32_t product)
{
    constexpr std::size_t WordSize = 16;
    const Buttons before = _held[report.device].buttons;
    // Starting from the old state keeps buttons that the report doesn't cover: a report with one
    // word sets bits 0 to 15 and leaves the others as they were.
    Buttons now = before;
    for (std::size_t bit = 0; bit < std::min(CountWords(report) * WordSize, now.size()); ++bit)
        now[bit] = GetWord(report, bit / WordSize) >> bit % WordSize & 1;
    _held[report.device] = {product, now};
    // A device stays in _held only while a button is down, so Rest finds just those that still
    // need key-ups.
    if (now.none())
        _held.erase(report.device);
    SendKeys(report.device, product, before, now);
}

void QRTSpaceRawInput::SendKeys(std::uint64_t device, std::uint32_t product, Buttons before, Buttons now) const
{
    static const std::uint32_t down = QRTMessageLoop::RegisterWindowMessage("S3DM_KeyDown"),
                               up = QRTMessageLoop::RegisterWindowMessage("S3DM_KeyUp");
    // Only bits that changed give a message, and bit 0 is button 1. With an empty "now", as Rest
    // passes it, every held button that has a key gets its key-up.
    for (std::size_t bit = 0; bit < now.size(); ++bit)
        if (const int key = before[bit] == now[bit] ? 0 : GetKey(product, bit + 1))
            QRTMessageLoop::PostMessage(_window, now[bit] ? down : up, key, static_cast<std::int64_t>(device));
}

// --- Motion ----------------------------------------------------------------------------------------------------------

QRTSpaceRawInput::Values QRTSpaceRawInput::Filter(Values values) const
{
    constexpr float Scale = 0.96f; // an event holds the motion for 40 milliseconds
    // The switches come before the choice of the strongest value, or an axis that is off could win
    // and leave no motion at all. The values are a copy, so the stored ones stay unfiltered.
    if (!_translates)
        std::fill_n(values.begin(), 3, 0.0f);
    if (!_rotates)
        std::fill_n(values.begin() + 3, 3, 0.0f);
    if (_isDominant) {
        const auto strongest = std::ranges::max_element(values, {}, [](float value) { return std::abs(value); });
        // Saved because the fill wipes it too. In dominant mode 10, -40, 5, 30, 0, 0 leaves only
        // -40, which at speed 2 becomes -38.4.
        const float kept = *strongest;
        values.fill(0);
        *strongest = kept;
    }
    for (float& value : values)
        value *= Scale * GetSpeedFactor(_speed);
    return values;
}

void QRTSpaceRawInput::SendMotion()
{
    std::vector<Values> due; // a receiver may end this object's devices
    for (auto entry = _motions.begin(); entry != _motions.end();) {
        Motion& motion = entry->second;
        // Counts the sends that other devices cause. After a report, 5 falls to 4 in its own send;
        // if the device then stays silent, the fourth send after that finds 1 and sets its motion
        // to zero.
        if (motion.countdown-- <= 1) {
            motion.values = {};
            motion.isNew = true;
        }
        if (std::exchange(motion.isNew, false))
            due.push_back(Filter(motion.values));
        // A device at rest is dropped once its zeros are in the list; its next motion report makes
        // a new entry.
        entry = motion.values == Values{} ? _motions.erase(entry) : std::next(entry);
    }
    for (const Values& values : due)
        Send(values);
}

/// Devices have z down and y towards the user, views z towards the user and y up.
void QRTSpaceRawInput::Send(const Values& values)
{
    const auto& [x, y, z, aboutX, aboutY, aboutZ] = values;
    // The second and third axes change places and the old z changes sign: lifting the cap, z =
    // -100, gives 100 upwards in the view.
    const double six[] = {x, -z, y, aboutX, -aboutZ, aboutY};
    QRTTypeSpaceEvent_s event = {};
    event.kind = QRTTypeSpaceEvent_s::Motion;
    _calibration.Calibrate(six, event.motion[0]);
    _listener.OnEvent(&event);
}

void QRTSpaceRawInput::Rest()
{
    // Rest(device) removes its entry, so the loop ends, and taking begin() anew holds no iterator
    // that a receiver could make invalid. The second loop is for devices that move without a held
    // button.
    while (!_held.empty())
        Rest(_held.begin()->first);
    while (!_motions.empty())
        Rest(_motions.begin()->first);
}

void QRTSpaceRawInput::Rest(std::uint64_t device)
{
    // The entry is taken out before the key-ups go out, and the motion before its zero event, so a
    // second call for the same device sends nothing.
    if (const auto held = _held.extract(device))
        SendKeys(device, held.mapped().product, held.mapped().buttons, {});
    if (_motions.erase(device) > 0)
        Send({});
}

// --- The file of parameters ------------------------------------------------------------------------------------------

namespace {

// Two flags, four numbers of four bytes and one flag: 2 + 16 + 1.
constexpr std::size_t FileSize = 19;

std::string GetParameterFile(bool makesFolder)
{
    const std::string folder = QRTMakePath(QRTGetUserConfigFolder(), "3Dconnexion/s3dm_viewer");
    std::error_code ignored; // without a folder there is no file either
    if (makesFolder)
        std::filesystem::create_directories(folder, ignored);
    return QRTMakePath(folder.c_str(), "3dmouseparams.txt");
}

} // namespace

/// Two bytes that say whether it moves and turns, four numbers, a byte.
void QRTSpaceRawInput::Save()
{
    std::vector<std::uint8_t> bytes{_translates, _rotates};
    // Lowest byte first on any machine, so speed 2 is written as 2, 0, 0, 0. The numbers begin at
    // bytes 2, 6, 10 and 14, the places where Load looks for them; a change here needs the same
    // there.
    for (const int number : {_speed, options.option1, int{options.option2 != 0}, options.option3})
        for (int shift = 0; shift < 32; shift += 8)
            bytes.push_back(static_cast<std::uint8_t>(static_cast<std::uint32_t>(number) >> shift));
    bytes.push_back(options.option4 != 0);
    QRTFileReplacement file(GetParameterFile(true).c_str());
    // Finish is reached only when all bytes were written.
    if (file.GetFile() && std::fwrite(bytes.data(), 1, bytes.size(), file.GetFile()) == bytes.size())
        file.Finish();
}

/// The first two bytes aren't read: a device that was left without motion would seem dead.
void QRTSpaceRawInput::Load()
{
    std::uint8_t bytes[FileSize];
    std::FILE* const file = QRTOpenFile(GetParameterFile(false).c_str(), "rb");
    if (!file)
        return;
    // Read whole before any member changes, so a short file can't leave half of the settings
    // replaced.
    const bool isWhole = std::fread(bytes, 1, FileSize, file) == FileSize;
    std::fclose(file);
    if (!isWhole)
        return;
    const auto getNumber = [&](std::size_t place) {
        std::uint32_t number = 0;
        // Goes from the highest byte down, the reverse of the order in Save.
        for (int i = 3; i >= 0; --i)
            number = number << 8 | bytes[place + i];
        return static_cast<int>(number);
    };
    // Both are switched on whatever the file holds. The dominant mode isn't in the file and stays
    // as it is.
    _translates = _rotates = 1;
    _speed = getNumber(2);
    options = {getNumber(6), getNumber(10), getNumber(14), static_cast<unsigned char>(bytes[18] != 0)};
}
