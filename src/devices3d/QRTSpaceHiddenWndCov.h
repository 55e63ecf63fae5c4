/*
 * Gives other code the calls of the hidden window without handing out the window itself. An object
 * takes a reference to the one listener of the process when it is made and gives it back when it
 * ends. In between, a call fetches the window from the listener and passes arguments and answer
 * through unchanged. The cMGL3D calls go past the window, to the global functions of the same
 * names. Nothing but the listener pointer is kept here, so several objects work on the same
 * window.
 */
#pragma once

#include "devices3d/QRTSpaceDriverRPC.h"
#include "devices3d/QRTSpaceHiddenWnd.h"
#include "devices3d/QRTSpaceListenerBase.h"

/// The hidden window for other libraries: it stays as long as this object.
class QRTSpaceHiddenWndCov
{
public:
    // GetInstance counts one reference for this object, and first makes the listener with its
    // window if there is none yet.
    QRTSpaceHiddenWndCov() : _listener(QRTSpaceListenerBase::GetInstance()) {}
    // A copy would hold the pointer without a reference of its own. Two destructors would then
    // call Release for one GetInstance, and the listener could go while others still use it.
    QRTSpaceHiddenWndCov(const QRTSpaceHiddenWndCov&) = delete;
    QRTSpaceHiddenWndCov& operator=(const QRTSpaceHiddenWndCov&) = delete;
    // If this was the last reference, the listener and its window are deleted within this call, so
    // no pointer to either may be used after it.
    ~QRTSpaceHiddenWndCov() { _listener->Release(); }

    // clang-format off
    int Register() { return Get().Register(); }
    int Unregister() { return Get().Unregister(); }
    int StartCopyDataThread() { return Get().StartCopyDataThread(); }
    int TerminateCopyDataThread() { return Get().TerminateCopyDataThread(); }
    void PushCopyDataPacket(CopyDataPacket packet) { Get().PushCopyDataPacket(std::move(packet)); }
    int PopCopyDataPacket(CopyDataPacket& packet) { return Get().PopCopyDataPacket(packet); }

    int OnCopyData(HWND sender, const QRTCopyData* data) { return Get().OnCopyData(sender, data); }
    int OnSpaceMotion(std::uint64_t w, std::int64_t l) { return Get().OnSpaceMotion(w, l); }
    int OnSpaceButtonPress(std::uint64_t w, std::int64_t l) { return Get().OnSpaceButtonPress(w, l); }
    int OnSpaceButtonRelease(std::uint64_t w, std::int64_t l) { return Get().OnSpaceButtonRelease(w, l); }
    int OnSpaceCommand(std::uint64_t w, std::int64_t l) { return Get().OnSpaceCommand(w, l); }
    int OnSpaceSyncCommandEvent(std::uint64_t w, std::int64_t l) { return Get().OnSpaceSyncCommandEvent(w, l); }
    int OnSpaceSyncGetEvent(std::uint64_t w, std::int64_t l) { return Get().OnSpaceSyncGetEvent(w, l); }
    int OnSpaceSyncSetEvent(std::uint64_t w, std::int64_t l) { return Get().OnSpaceSyncSetEvent(w, l); }

    void MagellanRequestFunction(int number) { Get().MagellanRequestFunction(number); }
    void MagellanRequestButtonAssignment(int button) { Get().MagellanRequestButtonAssignment(button); }
    void MagellanSaveDriverConfig() { Get().MagellanSaveDriverConfig(); }
    void MagellanSendButtonAssignment(int button, int function) { Get().MagellanSendButtonAssignment(button, function); }
    void MagellanSendButtonAssignmentAbsolute(int button, int function) { Get().MagellanSendButtonAssignmentAbsolute(button, function); }
    void MagellanSendFilterChange(int filter, int state) { Get().MagellanSendFilterChange(filter, state); }
    void MagellanSendSliderValue(int code, float value) { Get().MagellanSendSliderValue(code, value); }
    void MagellanRespondToSyncQuery() { Get().MagellanRespondToSyncQuery(); }
    void MagellanSendButtonText(int button, const QRTUnicodeString& text) { Get().MagellanSendButtonText(button, text); }
    void MagellanSendInfoLineText(const QRTUnicodeString& text) { Get().MagellanSendInfoLineText(text); }

    // In the window, this call and the next are the Magellan requests for a function and a button
    // assignment under other names, so both ways ask the same.
    void GetDriverFunction(int number) { Get().GetDriverFunction(number); }
    void GetDriverButtonAssignment(int button) { Get().GetDriverButtonAssignment(button); }
    void SetDriverButtonAssignment(int button, int function) { Get().SetDriverButtonAssignment(button, function); }
    void SetDriverButtonRestoreDefault(int button) { Get().SetDriverButtonRestoreDefault(button); }
    void SetDriverButtonText(int button, const QRTUnicodeString& text) { Get().SetDriverButtonText(button, text); }
    void SetDriverInfoLineText(const QRTUnicodeString& text) { Get().SetDriverInfoLineText(text); }
    void SetDriverDominant(unsigned char on) { Get().SetDriverDominant(on); }
    void SetDriverRotation(unsigned char on) { Get().SetDriverRotation(on); }
    void SetDriverTranslation(unsigned char on) { Get().SetDriverTranslation(on); }
    void SetDriverSensitivity(float sensitivity) { Get().SetDriverSensitivity(sensitivity); }

    // The leading :: is needed in this group: without it the name would find the member itself,
    // which would call itself without end.
    int cMGL3DOpenRPC(HWND* driverWindow) { return ::cMGL3DOpenRPC(driverWindow); }
    int cMGL3DCloseRPC() { return ::cMGL3DCloseRPC(); }
    int cMGL3DDriverWindow(HWND* window) { return ::cMGL3DDriverWindow(window); }
    int cMGL3DMotionData(std::int16_t* six) { return ::cMGL3DMotionData(six); }
    int cMGL3DProtection(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t* answer) { return ::cMGL3DProtection(a, b, c, answer); }
    std::uint32_t cMGL3DGetUserMagicNumber() { return ::cMGL3DGetUserMagicNumber(); }
    // clang-format on

private:
    // The pointer isn't null here: the listener makes its window in its constructor, drops it only
    // in its destructor, and can't end before this object's Release.
    QRTSpaceHiddenWnd& Get() const { return *_listener->GetQRTSpaceHiddenWnd(); }

    QRTSpaceListenerBase* const _listener;
};
