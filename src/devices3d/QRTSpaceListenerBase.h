#pragma once

#include "devices3d/QRTTypeSpaceEvent_s.h"
#include "system/QRTMetaClass.h"
#include "system/QRTRef.h"

#include <memory>

class QRTCallbackManager;
class QRTGraphicWindow;
class QRTSpaceCalibration;
class QRTSpaceHiddenWnd;
class QRTSpaceNotification;
class QRTThrMessageQueue;
class QRTUnicodeString;

/// Where all input of 3D mice comes together: subscribers hear each event at once, other threads find it in the queue. One
/// for the process, which ends with its last Release.
class QRTSpaceListenerBase
{
public:
    QRTDeclareEvent(QRTSpaceListenerBase, DEVICE_EVENT) ///< with a QRTSpaceNotification

    static QRTSpaceListenerBase* GetInstance();
    void Release();
    QRTSpaceListenerBase(const QRTSpaceListenerBase&) = delete;
    QRTSpaceListenerBase& operator=(const QRTSpaceListenerBase&) = delete;

    int OnEvent(const QRTTypeSpaceEvent_s* event); ///< 0; −1: there is none
    int Connect();                                 ///< from then on its queue gets each event too
    int Disconnect() { return 0; }
    int RegisterWindow(QRTGraphicWindow*) { return 0; }
    int UnregisterWindow(QRTGraphicWindow*) { return 0; }
    QRTCallbackManager* GetCallbackManager() const;
    QRTThrMessageQueue* GetMessageQueue() const;
    QRTSpaceHiddenWnd* GetQRTSpaceHiddenWnd() const;

    // Handed on to the calibration
    void AddFunction(int id, int title, const QRTUnicodeString& text);
    int InitBase();
    void SetFunctionCount(int count);
    int GetSpaceDeviceID(int* second) const;
    void SetSpaceDeviceID(int id, int second);
    void SetButtonAssignment(int button, int function);
    void SetDominant(unsigned char on);
    void SetRotationOff(unsigned char off);
    void SetTranslationOff(unsigned char off);
    void SetSensitivity(float sensitivity); ///< the driver's

    // Handed on to the driver
    void GetDriverFunction(int number);
    void GetDriverButtonAssignment(int button);
    void SetDriverButtonAssignment(int button, int function);
    void SetDriverButtonRestoreDefault(int button);
    void SetDriverButtonText(int button, const QRTUnicodeString& text);
    void SetDriverInfoLineText(const QRTUnicodeString& text);
    void SetDriverDominant(unsigned char on);
    void SetDriverRotation(unsigned char on);
    void SetDriverTranslation(unsigned char on);
    void SetDriverSensitivity(float sensitivity); ///< how fast it moves views: 0.25, 0.5, 1, 2 or 4

private:
    QRTSpaceListenerBase();
    ~QRTSpaceListenerBase();

    int _references = 1;
    const std::unique_ptr<QRTThrMessageQueue> _queue;
    QRTSpaceCalibration* const _calibration;
    const QRTRef<QRTCallbackManager> _callbacks;
    const QRTRef<QRTSpaceNotification> _notification;
    bool _isConnected = false;
    std::unique_ptr<QRTSpaceHiddenWnd> _window; // last: it speaks to all the others
};
