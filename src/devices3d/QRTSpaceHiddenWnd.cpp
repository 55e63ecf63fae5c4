#include "devices3d/QRTSpaceHiddenWnd.h"

#include "devices3d/QRTSpaceCalibration.h"
#include "devices3d/QRTSpaceDriverRPC.h"
#include "devices3d/QRTSpaceListenerBase.h"
#include "devices3d/QRTSpaceSettingsFile.h"
#include "system/QRTEnvironment.h"
#include "threads/QRTThreads.h"
#include "window/QRTMessageLoop.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <random>

namespace {

struct Messages
{
    static std::uint32_t Name(const char* name) { return QRTMessageLoop::RegisterWindowMessage(name); }

    const std::uint32_t motion = Name("MotionEvent"), press = Name("ButtonPressEvent"),
                        release = Name("ButtonReleaseEvent"), command = Name("CommandEvent"),
                        syncCommand = Name("SyncCommandEvent"), syncGet = Name("SyncGetEvent"),
                        syncSet = Name("SyncSetEvent"), keyDown = Name("S3DM_KeyDown"), keyUp = Name("S3DM_KeyUp");
};
const Messages& GetMessages()
{
    static const Messages messages;
    return messages;
}

/// What command messages say.
enum Command {
    LinkChanges = 27695,
    RegisterAgain = 27704,
    DeviceIs = 27705,
    HandsAreShaken = 27706,
    PacketKind = 27711
};

/// What the others are about.
enum Sync {
    Connection = 2,
    SaveConfiguration,
    FunctionCount,
    FunctionDefinition,
    Assignment,
    AbsoluteAssignment,
    Filter = 11,
    Sensitivity = 14
};
enum FilterNumber { TranslationFilter = 1, RotationFilter, DominantFilter };
enum PacketCommand { DefineFunction = 5, TextOfButton = 8, TextOfInfoLine = 13 };
constexpr std::uint32_t PacketType = 3;

constexpr int ButtonCount = 32;
constexpr int TimeForPacket = 5000; // milliseconds

std::uint32_t GetLow(std::uint64_t value)
{
    return value & 0xFFFF;
}
std::uint32_t GetHigh(std::uint64_t value)
{
    return value >> 16 & 0xFFFF;
}

/// Keeps the listener, and the window with it, while a message is handled: a button may close the last window.
class Hold
{
public:
    Hold() : _listener(QRTSpaceListenerBase::GetInstance()) {}
    Hold(const Hold&) = delete;
    ~Hold() { _listener->Release(); }

private:
    QRTSpaceListenerBase* const _listener;
};

} // namespace

class QRTSpaceHiddenWnd::Sender : public QRTThreads
{
public:
    explicit Sender(QRTSpaceHiddenWnd& window) : QRTThreads("SpacePackets"), _window(window) {}

protected:
    int Begin(void*) override
    {
        CopyDataPacket packet;
        while (_window.WaitForPacket(packet)) {
            const QRTCopyData data{PacketKind, static_cast<std::uint32_t>(packet.data.size()), packet.data.data()};
            QRTMessageLoop::SendMessageTimeout(packet.driver, QRTWindowMessage::CopyData, packet.sender,
                                               reinterpret_cast<std::intptr_t>(&data), TimeForPacket, nullptr);
        }
        return 0;
    }

private:
    QRTSpaceHiddenWnd& _window;
};

// --- Life ------------------------------------------------------------------------------------------------------------

QRTSpaceHiddenWnd::QRTSpaceHiddenWnd(QRTSpaceListenerBase& owner)
    : _owner(owner),
      _calibration(QRTSpaceCalibration::GetInstance()),
      _thread(QRTGetSystemThreadId()),
      _rawInput(owner, *_calibration)
{
    if (Create(nullptr, "Space Target", 0, 0, 10, 10, 0, false))
        Register();
}

QRTSpaceHiddenWnd::~QRTSpaceHiddenWnd()
{
    TerminateCopyDataThread();
    Unregister();
    if (_isInRawInputMode) {
        const QRTSpaceSettingsRecord record{_thread, {}, 0};
        QRTSpaceRemoveSettingsFile(&record);
    }
    _calibration->Release();
}

/// With a driver that answers; else devices are read here, unless a driver runs that might read them too.
int QRTSpaceHiddenWnd::Register()
{
    Unregister();
    const bool wantsDriver = QRTGetEnvNumber("Vis_SpaceDevice_RawInput") == 0;
    if (wantsDriver && Link()) {
        StartCopyDataThread();
        return 0;
    }
    if (wantsDriver && QRTMessageLoop::FindWindow("MAGELLAN_3D_CONTROLLER"))
        return 0;
    _isInRawInputMode = _rawInput.Start(GetHandle());
    if (!_isInRawInputMode)
        return 0;
    constexpr int RawDevice = 32;
    _owner.SetSpaceDeviceID(RawDevice, 0);
    _rawInput.Load();
    _rawInput.SetTranslation(!_calibration->GetTranslationOff());
    _rawInput.SetRotation(!_calibration->GetRotationOff());
    _rawInput.SetDominant(_calibration->GetDominant());
    _calibration->SetSyncSensitivity(QRTSpaceRawInput::GetSpeedFactor(_rawInput.GetSpeed()));
    return 0;
}

bool QRTSpaceHiddenWnd::Link()
{
    if (cMGL3DOpenRPC(&_driver) != 0) {
        cMGL3DCloseRPC();
        _driver = 0;
        return false;
    }
    _isLinkOpen = true;
    ShakeHands();
    if (_isGenuine)
        for (const int command : {LinkChanges, HandsAreShaken})
            QRTMessageLoop::PostMessage(_driver, GetMessages().command, command, GetHandle());
    return true;
}

int QRTSpaceHiddenWnd::Unregister()
{
    _isGenuine = false;
    if (_driver) {
        MagellanSaveDriverConfig();
        QRTMessageLoop::PostMessage(_driver, GetMessages().command, LinkChanges, _driver);
    }
    _driver = 0;
    _connection = 0;
    if (std::exchange(_isLinkOpen, false))
        cMGL3DCloseRPC();
    return 0;
}

/// A genuine driver knows the answer.
void QRTSpaceHiddenWnd::ShakeHands()
{
    static std::mt19937 random{std::random_device()()};
    const auto a = static_cast<std::uint32_t>(random()), b = static_cast<std::uint32_t>(random()),
               c = static_cast<std::uint32_t>(random());
    std::uint32_t answer = 0;
    _isGenuine = cMGL3DProtection(a, b, c, &answer) == 0 && answer == (a ^ b ^ c);
}

// --- Packets ---------------------------------------------------------------------------------------------------------

int QRTSpaceHiddenWnd::StartCopyDataThread()
{
    if (_isInRawInputMode || !_driver || _sender)
        return 0;
    _isStopping = false;
    _sender = std::make_unique<Sender>(*this);
    return _sender->Run();
}

int QRTSpaceHiddenWnd::TerminateCopyDataThread()
{
    if (!_sender)
        return 0;
    {
        const std::lock_guard lock(_mutex);
        _isStopping = true;
        _packets.clear();
    }
    _comes.notify_all();
    _sender->Join();
    _sender.reset();
    return 0;
}

void QRTSpaceHiddenWnd::PushCopyDataPacket(CopyDataPacket packet)
{
    {
        const std::lock_guard lock(_mutex);
        if (_isStopping)
            return;
        _packets.push_back(std::move(packet));
    }
    _comes.notify_one();
}

int QRTSpaceHiddenWnd::PopCopyDataPacket(CopyDataPacket& packet)
{
    const std::lock_guard lock(_mutex);
    if (_packets.empty())
        return 0;
    packet = std::move(_packets.front());
    _packets.pop_front();
    return 1;
}

bool QRTSpaceHiddenWnd::WaitForPacket(CopyDataPacket& packet)
{
    std::unique_lock lock(_mutex);
    _comes.wait(lock, [this] { return _isStopping || !_packets.empty(); });
    if (_isStopping)
        return false;
    packet = std::move(_packets.front());
    _packets.pop_front();
    return true;
}

/// Length, connection, type, command and button, then the text with a zero; the last two bytes are filling.
void QRTSpaceHiddenWnd::SendText(int command, int button, const QRTUnicodeString& text)
{
    if (!_connection)
        return;
    const auto textSize = 2 * static_cast<std::uint32_t>(text.GetLengthInChar());
    const std::uint32_t head[] = {textSize + 24, _connection, PacketType, static_cast<std::uint32_t>(command),
                                  static_cast<std::uint32_t>(button)};
    CopyDataPacket packet{GetHandle(), _driver, std::vector<std::uint8_t>(head[0])};
    std::memcpy(packet.data.data(), head, sizeof head);
    if (textSize > 0)
        std::memcpy(packet.data.data() + sizeof head, text.ConvertToUCChar(), textSize);
    PushCopyDataPacket(std::move(packet));
}

// --- Messages --------------------------------------------------------------------------------------------------------

std::int64_t QRTSpaceHiddenWnd::OnMessage(const QRTMessage& message)
{
    const Messages& messages = GetMessages();
    const std::uint32_t number = message.message;
    constexpr std::uint32_t Handled[] = {QRTWindowMessage::CopyData, QRTWindowMessage::Input,
                                         QRTWindowMessage::InputDeviceChange, QRTWindowMessage::ActivateApplication};
    if (number < QRTWindowMessage::FirstRegistered && std::ranges::find(Handled, number) == std::end(Handled))
        return CWnd::OnMessage(message);
    const Hold hold;
    if (number == QRTWindowMessage::CopyData)
        return OnCopyData(static_cast<HWND>(message.wParam), reinterpret_cast<const QRTCopyData*>(message.lParam));
    if (number == messages.motion)
        return OnSpaceMotion(message.wParam, message.lParam);
    if (number == messages.press)
        return OnSpaceButtonPress(message.wParam, message.lParam);
    if (number == messages.release)
        return OnSpaceButtonRelease(message.wParam, message.lParam);
    if (number == messages.command)
        return OnSpaceCommand(message.wParam, message.lParam);
    if (number == messages.syncCommand)
        return OnSpaceSyncCommandEvent(message.wParam, message.lParam);
    if (number == messages.syncSet)
        return OnSpaceSyncSetEvent(message.wParam, message.lParam);
    if (number == messages.keyDown || number == messages.keyUp) {
        OnKey(static_cast<int>(message.wParam), number == messages.keyDown);
    } else if (number == QRTWindowMessage::Input) {
        _rawInput.OnInput(message);
    } else if (number == QRTWindowMessage::ActivateApplication) {
        if (message.wParam == 0)
            _rawInput.Rest();
    } else if (number == QRTWindowMessage::InputDeviceChange) {
        constexpr std::uint64_t Went = 2;
        _rawInput.ForgetDevices();
        if (message.wParam == Went)
            _rawInput.Rest(static_cast<std::uint64_t>(message.lParam));
    }
    return 0;
}

int QRTSpaceHiddenWnd::OnCopyData(HWND sender, const QRTCopyData* data)
{
    constexpr std::uint32_t HeadSize = 24, LeastSize = 28;
    std::uint32_t head[HeadSize / 4];
    if (!HearsDriver() || sender != _driver || !data || !data->data || data->size < LeastSize)
        return 1;
    std::memcpy(head, data->data, HeadSize);
    const auto [length, ignored, type, command, function, title] = head;
    if (length < LeastSize || length > data->size || type != PacketType || command != DefineFunction)
        return 1;
    std::u16string text((length - LeastSize) / 2, 0);
    std::memcpy(text.data(), static_cast<const std::uint8_t*>(data->data) + HeadSize, 2 * text.size());
    QRTMessageLoop::ReplyMessage(1);
    _owner.AddFunction(static_cast<int>(function), static_cast<int>(title),
                       QRTUnicodeString(text.data(), static_cast<int>(text.size())));
    return 1;
}

/// Only the newest of those that wait counts.
int QRTSpaceHiddenWnd::OnSpaceMotion(std::uint64_t wParam, std::int64_t lParam)
{
    QRTMessage newer;
    while (QRTMessageLoop::PeekMessage(newer, GetHandle(), GetMessages().motion)) {
        wParam = newer.wParam;
        lParam = newer.lParam;
    }
    if (!HearsDriver())
        return 0;
    std::int16_t values[6];
    if (cMGL3DMotionData(values) != 0 || (wParam == 0 && lParam == 0))
        std::fill(std::begin(values), std::end(values), std::int16_t(0));
    double six[6];
    std::copy(std::begin(values), std::end(values), six);
    QRTTypeSpaceEvent_s event = {};
    event.kind = QRTTypeSpaceEvent_s::Motion;
    _calibration->Calibrate(six, event.motion[0]);
    _owner.OnEvent(&event);
    if (std::ranges::all_of(values, [](int value) { return value == 0; }))
        ShakeHands();
    return 0;
}

void QRTSpaceHiddenWnd::SendButton(int button, bool isPressed)
{
    QRTTypeSpaceEvent_s event = {};
    event.kind = QRTTypeSpaceEvent_s::Button;
    event.button = {button, isPressed};
    _owner.OnEvent(&event);
}

int QRTSpaceHiddenWnd::OnSpaceButtonPress(std::uint64_t wParam, std::int64_t)
{
    if (HearsDriver())
        SendButton(static_cast<int>(wParam), true);
    return 0;
}

int QRTSpaceHiddenWnd::OnSpaceButtonRelease(std::uint64_t wParam, std::int64_t)
{
    if (!HearsDriver())
        return 0;
    SendButton(static_cast<int>(wParam), false);
    ShakeHands();
    return 0;
}

/// Some buttons stand for keys of the keyboard.
void QRTSpaceHiddenWnd::OnKey(int key, bool isDown)
{
    constexpr int FirstKey = 23, keys[] = {QRTKey::Escape, QRTKey::Alt, QRTKey::Shift, QRTKey::Control};
    if (FirstKey <= key && key < FirstKey + static_cast<int>(std::size(keys)))
        QRTSendKey(keys[key - FirstKey], isDown);
    else
        SendButton(key, isDown);
}

int QRTSpaceHiddenWnd::OnSpaceCommand(std::uint64_t wParam, std::int64_t lParam)
{
    if (_isInRawInputMode)
        return 0;
    if (wParam == RegisterAgain)
        Register();
    else if (wParam == DeviceIs && _isGenuine)
        _owner.SetSpaceDeviceID(static_cast<int>(GetLow(lParam)), GetHigh(lParam) != 0);
    return 0;
}

int QRTSpaceHiddenWnd::OnSpaceSyncCommandEvent(std::uint64_t wParam, std::int64_t)
{
    if (_isInRawInputMode || GetLow(wParam) != Connection)
        return 0;
    _connection = static_cast<std::uint16_t>(GetHigh(wParam));
    MagellanRespondToSyncQuery();
    return 0;
}

int QRTSpaceHiddenWnd::OnSpaceSyncSetEvent(std::uint64_t wParam, std::int64_t lParam)
{
    if (!HearsDriver())
        return 0;
    const auto low = static_cast<int>(GetLow(lParam)), high = static_cast<int>(GetHigh(lParam));
    switch (GetLow(wParam)) {
    case FunctionCount:
        _owner.SetFunctionCount(low);
        break;
    case Assignment:
        _owner.SetButtonAssignment(low, high);
        break;
    case Filter:
        if (low == TranslationFilter)
            _owner.SetTranslationOff(high != 1);
        else if (low == RotationFilter)
            _owner.SetRotationOff(high != 1);
        else if (low == DominantFilter)
            _owner.SetDominant(high == 1);
        break;
    case Sensitivity:
        _owner.SetSensitivity(std::bit_cast<float>(static_cast<std::uint32_t>(lParam)));
        break;
    default:
        break;
    }
    return 0;
}

// --- Requests --------------------------------------------------------------------------------------------------------

void QRTSpaceHiddenWnd::Post(std::uint32_t message, int code, std::uint32_t value)
{
    if (_connection)
        QRTMessageLoop::PostMessage(_driver, message, std::uint32_t{_connection} << 16 | code, value);
}

namespace {

std::uint32_t Join(int high, int low)
{
    return static_cast<std::uint32_t>(high) << 16 | GetLow(static_cast<std::uint32_t>(low));
}

} // namespace

void QRTSpaceHiddenWnd::MagellanRequestFunction(int number)
{
    Post(GetMessages().syncGet, FunctionDefinition, Join(0, number));
}

void QRTSpaceHiddenWnd::MagellanRequestButtonAssignment(int button)
{
    Post(GetMessages().syncGet, Assignment, Join(0, button));
}

void QRTSpaceHiddenWnd::MagellanSaveDriverConfig()
{
    Post(GetMessages().syncCommand, SaveConfiguration, 0);
}

void QRTSpaceHiddenWnd::MagellanSendButtonAssignment(int button, int function)
{
    Post(GetMessages().syncSet, Assignment, Join(function, button));
}

void QRTSpaceHiddenWnd::MagellanSendButtonAssignmentAbsolute(int button, int function)
{
    Post(GetMessages().syncSet, AbsoluteAssignment, Join(function, button));
}

void QRTSpaceHiddenWnd::MagellanSendFilterChange(int filter, int state)
{
    Post(GetMessages().syncSet, Filter, Join(state, filter));
    Post(GetMessages().syncGet, Filter, Join(0, filter));
}

void QRTSpaceHiddenWnd::MagellanSendSliderValue(int code, float value)
{
    Post(GetMessages().syncSet, code, std::bit_cast<std::uint32_t>(value));
    Post(GetMessages().syncGet, Sensitivity, 0);
}

void QRTSpaceHiddenWnd::MagellanRespondToSyncQuery()
{
    const std::uint32_t get = GetMessages().syncGet;
    Post(get, FunctionCount, 0);
    Post(get, Sensitivity, 0);
    for (const int filter : {TranslationFilter, RotationFilter, DominantFilter})
        Post(get, Filter, filter);
    for (int button = 1; button <= ButtonCount; ++button)
        MagellanRequestButtonAssignment(button);
    if (!_infoLine.IsEmpty())
        MagellanSendInfoLineText(_infoLine);
    for (const auto& [button, text] : _buttonTexts)
        MagellanSendButtonText(button, text);
}

void QRTSpaceHiddenWnd::MagellanSendButtonText(int button, const QRTUnicodeString& text)
{
    SendText(TextOfButton, button, text);
}

void QRTSpaceHiddenWnd::MagellanSendInfoLineText(const QRTUnicodeString& text)
{
    SendText(TextOfInfoLine, -1, text);
}

// --- Settings --------------------------------------------------------------------------------------------------------

void QRTSpaceHiddenWnd::SetDriverButtonAssignment(int button, int function)
{
    MagellanSendButtonAssignmentAbsolute(button, function);
    MagellanRequestButtonAssignment(button);
}

void QRTSpaceHiddenWnd::SetDriverButtonRestoreDefault(int button)
{
    constexpr int Default = 0xFFFE;
    MagellanSendButtonAssignment(button, Default);
    MagellanRequestButtonAssignment(button);
}

void QRTSpaceHiddenWnd::SetDriverButtonText(int button, const QRTUnicodeString& text)
{
    const auto known = std::ranges::find(_buttonTexts, button, &ButtonText::button);
    if (known == _buttonTexts.end())
        _buttonTexts.push_back({button, text});
    else
        known->text = text;
    MagellanSendButtonText(button, text);
}

void QRTSpaceHiddenWnd::SetDriverInfoLineText(const QRTUnicodeString& text)
{
    _infoLine = text;
    MagellanSendInfoLineText(text);
    WriteSettings();
}

void QRTSpaceHiddenWnd::SetDriverTranslation(unsigned char on)
{
    MagellanSendFilterChange(TranslationFilter, on != 0);
    _rawInput.SetTranslation(on);
    WriteSettings();
}

void QRTSpaceHiddenWnd::SetDriverRotation(unsigned char on)
{
    MagellanSendFilterChange(RotationFilter, on != 0);
    _rawInput.SetRotation(on);
    WriteSettings();
}

void QRTSpaceHiddenWnd::SetDriverDominant(unsigned char on)
{
    MagellanSendFilterChange(DominantFilter, on != 0);
    _rawInput.SetDominant(on);
    WriteSettings();
}

void QRTSpaceHiddenWnd::SetDriverSensitivity(float sensitivity)
{
    MagellanSendSliderValue(Sensitivity, sensitivity);
    if (!_isInRawInputMode)
        return;
    _rawInput.SetSpeed(QRTSpaceRawInput::GetSpeed(sensitivity));
    _rawInput.Save();
    _calibration->SetSyncSensitivity(QRTSpaceRawInput::GetSpeedFactor(_rawInput.GetSpeed()));
    WriteSettings();
}

/// Where no driver does, this window tells the maker's tools what the device does here.
void QRTSpaceHiddenWnd::WriteSettings() const
{
    if (!_isInRawInputMode || _buttonTexts.empty())
        return;
    const auto getText = [](const QRTUnicodeString& text) {
        return std::u16string(text.ConvertToUCChar(), text.GetLengthInChar());
    };
    QRTSpaceButtonMap buttons;
    for (const auto& [button, text] : _buttonTexts)
        buttons[getText(QRTSpaceGetKeyName(button))] = getText(text);
    const QRTSpaceSettingsRecord record{_thread, getText(_infoLine), !_calibration->GetInitBase()};
    const QRTSpaceSettingsFilters filters{_rawInput.GetRotation() != 0, _rawInput.GetTranslation() != 0,
                                          _rawInput.GetDominant() != 0,
                                          QRTSpaceRawInput::GetSpeedFactor(_rawInput.GetSpeed())};
    QRTSpaceWriteSettingsFile(&record, &filters, &buttons);
}
