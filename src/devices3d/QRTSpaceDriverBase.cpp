#include "devices3d/QRTSpaceDriverBase.h"

#include "devices3d/QRTISpaceDriver.h"
#include "devices3d/QRTSpaceListenerBase.h"
#include "devices3d/QRTSpaceNotification.h"
#include "geometry/QRT4x4Matrix.h"
#include "support/QRTGraphicWindow.h"
#include "system/As.h"
#include "system/QRTTie.h"

using QRTInternal::As;

namespace {

struct DriverTie : QRTTie<QRTISpaceDriver, QRTSpaceDriverBase>
{
    using QRTTie::QRTTie;
    HRESULT RegisterWindow(QRTGraphicWindow* window) override { return _object->RegisterWindow(window); }
    HRESULT UnregisterWindow(QRTGraphicWindow* window) override { return _object->UnregisterWindow(window); }
    HRESULT Reserved() override { return _object->Reserved(); }
};

} // namespace

QRTBaseUnknown* CreateTIEQRTISpaceDriverQRTSpaceDriverBase(QRTBaseUnknown* object)
{
    return QRTLinkTie<DriverTie, QRTSpaceDriverBase>(object);
}

QRTSpaceDriverBase::QRTSpaceDriverBase() : _listener(QRTSpaceListenerBase::GetInstance())
{
    AddCallback(_listener->GetCallbackManager(), QRTSpaceListenerBase::DEVICE_EVENT(),
                &QRTSpaceDriverBase::OnDeviceEvent);
    _listener->InitBase();
}

QRTSpaceDriverBase::~QRTSpaceDriverBase()
{
    RemoveCallbacks(_listener->GetCallbackManager());
    _listener->Release();
}

HRESULT QRTSpaceDriverBase::RegisterWindow(QRTGraphicWindow* window)
{
    UnregisterWindow(_window);
    _window = window;
    _listener->RegisterWindow(window);
    return S_OK;
}

HRESULT QRTSpaceDriverBase::UnregisterWindow(QRTGraphicWindow*)
{
    if (_window)
        _listener->UnregisterWindow(_window);
    _window = nullptr;
    return S_OK;
}

void QRTSpaceDriverBase::OnDeviceEvent(const char*, void*, QRTNotification* event, void*, int)
{
    const auto* const notification = As<QRTSpaceNotification>(event);
    if (!notification || !_window)
        return;
    const QRTTypeSpaceEvent_s& what = notification->event;
    const bool isMotion = what.kind == QRTTypeSpaceEvent_s::Motion;
    QRT4x4Matrix motion;
    if (isMotion) {
        const auto getRow = [&](int row) { return QRTMathVectorf(QRTMathVector(what.motion[row])); };
        motion = QRT4x4Matrix(getRow(0), getRow(1), getRow(2), getRow(3));
    }
    const QRTRef<QRTGraphicWindow> window(_window); // a button may close it
    window->HandleSpaceEvent(motion, isMotion ? 0 : what.button.number, isMotion ? 0 : what.button.isPressed,
                             what.kind);
}
