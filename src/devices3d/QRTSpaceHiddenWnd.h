#pragma once

#include "devices3d/QRTSpaceRawInput.h"
#include "system/QRTUnicodeString.h"
#include "window/CWnd.h"

#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <vector>

/// Texts for the driver, sent by a thread: the driver may let them wait.
struct CopyDataPacket
{
    HWND sender = 0, driver = 0;
    std::vector<std::uint8_t> data; ///< as the driver reads it
};

/// The window that the driver of a 3D mouse talks to. Where none runs, devices are read here.
class QRTSpaceHiddenWnd : public CWnd
{
public:
    explicit QRTSpaceHiddenWnd(QRTSpaceListenerBase& owner);
    ~QRTSpaceHiddenWnd() override;

    int Register();
    int Unregister();
    int IsInRawInputMode() const { return _isInRawInputMode; }
    int StartCopyDataThread();
    int TerminateCopyDataThread();
    void PushCopyDataPacket(CopyDataPacket packet);
    int PopCopyDataPacket(CopyDataPacket& packet); ///< 0: there is none

    // What the driver says. All answer 0, but for the first one: 1
    int OnCopyData(HWND sender, const QRTCopyData* data);
    int OnSpaceMotion(std::uint64_t wParam, std::int64_t lParam);
    int OnSpaceButtonPress(std::uint64_t wParam, std::int64_t lParam);
    int OnSpaceButtonRelease(std::uint64_t wParam, std::int64_t lParam);
    int OnSpaceCommand(std::uint64_t wParam, std::int64_t lParam);
    int OnSpaceSyncCommandEvent(std::uint64_t wParam, std::int64_t lParam);
    int OnSpaceSyncGetEvent(std::uint64_t, std::int64_t) { return 0; }
    int OnSpaceSyncSetEvent(std::uint64_t wParam, std::int64_t lParam);

    // What it is told, once it has given a connection
    void MagellanRequestFunction(int number);
    void MagellanRequestButtonAssignment(int button);
    void MagellanSaveDriverConfig();
    void MagellanSendButtonAssignment(int button, int function);
    void MagellanSendButtonAssignmentAbsolute(int button, int function);
    void MagellanSendFilterChange(int filter, int state);
    void MagellanSendSliderValue(int code, float value);
    void MagellanRespondToSyncQuery();
    void MagellanSendButtonText(int button, const QRTUnicodeString& text);
    void MagellanSendInfoLineText(const QRTUnicodeString& text);

    // The same for devices that are read here
    void GetDriverFunction(int number) { MagellanRequestFunction(number); }
    void GetDriverButtonAssignment(int button) { MagellanRequestButtonAssignment(button); }
    void SetDriverButtonAssignment(int button, int function);
    void SetDriverButtonRestoreDefault(int button);
    void SetDriverButtonText(int button, const QRTUnicodeString& text);
    void SetDriverInfoLineText(const QRTUnicodeString& text);
    void SetDriverDominant(unsigned char on);
    void SetDriverRotation(unsigned char on);
    void SetDriverTranslation(unsigned char on);
    void SetDriverSensitivity(float sensitivity);

protected:
    std::int64_t OnMessage(const QRTMessage& message) override;

private:
    class Sender;
    struct ButtonText
    {
        int button;
        QRTUnicodeString text;
    };

    bool Link();
    void ShakeHands();
    bool HearsDriver() const { return _isGenuine && !_isInRawInputMode; }
    bool WaitForPacket(CopyDataPacket& packet); // false: the thread shall end
    void Post(std::uint32_t message, int code, std::uint32_t value);
    void SendText(int command, int button, const QRTUnicodeString& text);
    void SendButton(int button, bool isPressed);
    void OnKey(int key, bool isDown);
    void WriteSettings() const;

    QRTSpaceListenerBase& _owner;
    QRTSpaceCalibration* const _calibration;
    const std::uint32_t _thread;
    bool _isLinkOpen = false, _isGenuine = false, _isInRawInputMode = false;
    HWND _driver = 0;
    std::uint16_t _connection = 0; // 0: the driver has given none
    std::vector<ButtonText> _buttonTexts;
    QRTUnicodeString _infoLine;

    std::mutex _mutex; // of the packets
    std::condition_variable _comes;
    std::deque<CopyDataPacket> _packets;
    bool _isStopping = false;
    std::unique_ptr<Sender> _sender;

    QRTSpaceRawInput _rawInput;
};
