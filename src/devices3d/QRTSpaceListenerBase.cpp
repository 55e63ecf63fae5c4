/*
 * Keeps the one listener of the process and spreads what 3D mice do. GetInstance and Release count
 * its users under a mutex: the first makes it, the last deletes it. An event given to OnEvent goes
 * into the queue, if Connect was called before, and then to the subscribers within the same call.
 * The other methods mostly hand settings on, either to the calibration or, through the hidden
 * window, to the driver.
 */
#include "devices3d/QRTSpaceListenerBase.h"

#include "devices3d/QRTSpaceCalibration.h"
#include "devices3d/QRTSpaceHiddenWnd.h"
#include "devices3d/QRTSpaceNotification.h"
#include "devices3d/QRTSpaceThrMessage.h"
#include "system/QRTCallbackManager.h"

#include <mutex>

namespace {

// Guards both theListener and its _references. Being recursive, it lets the same thread come in
// again without blocking itself.
std::recursive_mutex listenerMutex; // also while the one is made
QRTSpaceListenerBase* theListener = nullptr;

} // namespace

QRTThrMessage* QRTThrMsgCreateQRTSpaceThrMessage()
{
    return new QRTSpaceThrMessage;
}

QRTSpaceListenerBase* QRTSpaceListenerBase::GetInstance()
{
    const std::lock_guard lock(listenerMutex);
    if (theListener)
        ++theListener->_references;
    else
        theListener = new QRTSpaceListenerBase;
    return theListener;
}

void QRTSpaceListenerBase::Release()
{
    {
        const std::lock_guard lock(listenerMutex);
        // After two GetInstance calls the count is 2: the first Release leaves 1 and returns, the
        // second reaches 0 and goes on to delete.
        if (--_references > 0)
            return;
        // Cleared under the lock, so a later GetInstance makes a new listener and can't hand out
        // the one about to be deleted. The delete itself runs with the lock given back.
        theListener = nullptr;
    }
    delete this;
}

QRTSpaceListenerBase::QRTSpaceListenerBase()
    : _queue(std::make_unique<QRTThrMessageQueue>()),
      _calibration(QRTSpaceCalibration::GetInstance()),
      _callbacks(QRTMake<QRTCallbackManager>()),
      _notification(QRTMake<QRTSpaceNotification>())
{
    // The calibration is handed this pointer because theListener is still null until the
    // constructor returns: a GetInstance from in here would start a second listener.
    _calibration->SetListenerBase(this);
    _window = std::make_unique<QRTSpaceHiddenWnd>(*this);
}

QRTSpaceListenerBase::~QRTSpaceListenerBase()
{
    // The window goes first, while all that it speaks to still exists. reset empties the pointer
    // before it deletes, so driver calls that come back meanwhile find null and do nothing.
    _window.reset();
    // Others may still hold the calibration after the Release below, so it must not keep a pointer
    // to this listener.
    _calibration->SetListenerBase(nullptr);
    _calibration->Release();
}

int QRTSpaceListenerBase::OnEvent(const QRTTypeSpaceEvent_s* event)
{
    if (!event)
        return -1;
    if (_isConnected) {
        // Each queued event needs a message of its own, since another thread may read it after the
        // shared notification has moved on to later events.
        const auto message = QRTMake<QRTSpaceThrMessage>();
        message->event = *event;
        _queue->PutMsg(message.Get());
    }
    // These two references keep both objects alive if a subscriber's Release deletes this listener
    // during the dispatch. For the same reason no member may be touched after DispatchCallbacks.
    const QRTRef<QRTSpaceNotification> notification(_notification); // a button may close the last window
    const QRTRef<QRTCallbackManager> callbacks(_callbacks);
    notification->event = *event;
    callbacks->DispatchCallbacks(DEVICE_EVENT(), notification.Get());
    return 0;
}

int QRTSpaceListenerBase::Connect()
{
    _isConnected = true;
    return 0;
}

QRTCallbackManager* QRTSpaceListenerBase::GetCallbackManager() const
{
    return _callbacks.Get();
}

QRTThrMessageQueue* QRTSpaceListenerBase::GetMessageQueue() const
{
    return _queue.get();
}

QRTSpaceHiddenWnd* QRTSpaceListenerBase::GetQRTSpaceHiddenWnd() const
{
    return _window.get();
}

// --- Handed on -------------------------------------------------------------------------------------------------------

// clang-format off
void QRTSpaceListenerBase::AddFunction(int id, int title, const QRTUnicodeString& text) { _calibration->AddFunction(id, title, text); }
int QRTSpaceListenerBase::InitBase() { return _calibration->InitBase(); }
void QRTSpaceListenerBase::SetFunctionCount(int count) { _calibration->SetFunctionCount(count); }
int QRTSpaceListenerBase::GetSpaceDeviceID(int* second) const { return _calibration->GetSpaceDeviceID(second); }
void QRTSpaceListenerBase::SetSpaceDeviceID(int id, int second) { _calibration->SetSpaceDeviceID(id, second); }
void QRTSpaceListenerBase::SetButtonAssignment(int button, int function) { _calibration->SetButtonAssignment(button, function); }
void QRTSpaceListenerBase::SetDominant(unsigned char on) { _calibration->SetDominant(on); }
// Takes "off", while SetDriverRotation takes "on": the same flag means the opposite in the two
// directions. The next method differs from SetDriverTranslation likewise.
void QRTSpaceListenerBase::SetRotationOff(unsigned char off) { _calibration->SetRotationOff(off); }
void QRTSpaceListenerBase::SetTranslationOff(unsigned char off) { _calibration->SetTranslationOff(off); }
void QRTSpaceListenerBase::SetSensitivity(float sensitivity) { _calibration->SetSyncSensitivity(sensitivity); }

// The window is not there yet, or not any more, while the listener itself begins and ends.
void QRTSpaceListenerBase::GetDriverFunction(int number) { if (_window) _window->GetDriverFunction(number); }
void QRTSpaceListenerBase::GetDriverButtonAssignment(int button) { if (_window) _window->GetDriverButtonAssignment(button); }
void QRTSpaceListenerBase::SetDriverButtonAssignment(int button, int function) { if (_window) _window->SetDriverButtonAssignment(button, function); }
void QRTSpaceListenerBase::SetDriverButtonRestoreDefault(int button) { if (_window) _window->SetDriverButtonRestoreDefault(button); }
void QRTSpaceListenerBase::SetDriverButtonText(int button, const QRTUnicodeString& text) { if (_window) _window->SetDriverButtonText(button, text); }
void QRTSpaceListenerBase::SetDriverInfoLineText(const QRTUnicodeString& text) { if (_window) _window->SetDriverInfoLineText(text); }
void QRTSpaceListenerBase::SetDriverDominant(unsigned char on) { if (_window) _window->SetDriverDominant(on); }
void QRTSpaceListenerBase::SetDriverRotation(unsigned char on) { if (_window) _window->SetDriverRotation(on); }
void QRTSpaceListenerBase::SetDriverTranslation(unsigned char on) { if (_window) _window->SetDriverTranslation(on); }
void QRTSpaceListenerBase::SetDriverSensitivity(float sensitivity) { if (_window) _window->SetDriverSensitivity(sensitivity); }
// clang-format on
