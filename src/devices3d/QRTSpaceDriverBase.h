#pragma once

#include "system/QRTEventSubscriber.h"

class QRTGraphicWindow;
class QRTSpaceListenerBase;

/// Hands the input of all 3D mice to a graphic window. Each window makes one by its name.
class QRTSpaceDriverBase : public QRTEventSubscriber
{
    QRTDeclareClass(QRTSpaceDriverBase, QRTBaseUnknown)
public:
    QRTSpaceDriverBase();
    QRTSpaceDriverBase(const QRTSpaceDriverBase&) = delete;
    QRTSpaceDriverBase& operator=(const QRTSpaceDriverBase&) = delete;
    ~QRTSpaceDriverBase() override;

    HRESULT RegisterWindow(QRTGraphicWindow* window); ///< in the place of the former one
    HRESULT UnregisterWindow(QRTGraphicWindow* window);
    HRESULT Reserved() { return S_OK; }

private:
    void OnDeviceEvent(const char*, void*, QRTNotification* event, void*, int);

    QRTSpaceListenerBase* const _listener;
    QRTGraphicWindow* _window = nullptr; // not its own
};

QRTBaseUnknown* CreateTIEQRTISpaceDriverQRTSpaceDriverBase(QRTBaseUnknown* object);
