/*
 * Makes contexts by passing each request on to NewContext or NewOffScreenContext, and keeps one
 * hidden window that lends its device to the info and shared contexts.
 */
#include "support/QRTVisuContextFactory.h"

#include "window/CWnd.h"

std::int16_t QRTVisuContextFactory::_isPixelBufferPossible = -1;

QRTVisuContextFactory::QRTVisuContextFactory() = default;

QRTVisuContextFactory::~QRTVisuContextFactory() = default;

void QRTVisuContextFactory::GetSpecialExtention() {}

QRTVisuTexture* QRTVisuContextFactory::CreateVisuTexture(int, int, QRTTextureFormat)
{
    return nullptr;
}

QRTVisuContext* QRTVisuContextFactory::CreateContext(QRTVisuContext* partner, QRTNativeDevice* device)
{
    return NewContext(partner, device);
}

QRTVisuContext* QRTVisuContextFactory::CreateSharedContext()
{
    // The window comes from CreateInfoContext; before that has succeeded, the shared context is
    // asked for without a device.
    return NewContext(nullptr, _infoWindow ? _infoWindow->GetDevice() : nullptr);
}

QRTVisuContext* QRTVisuContextFactory::CreateInfoContext()
{
    if (!_infoWindow) {
        auto window = std::make_unique<CWnd>();
        // Only a window that was really created is kept. After a failure the local one is dropped,
        // the caller gets null and the next call tries again.
        if (window->Create(nullptr, "OpenGLCtx", 0, 0, 0, 0, 0, false))
            _infoWindow = std::move(window);
    }
    return _infoWindow ? NewContext(nullptr, _infoWindow->GetDevice()) : nullptr;
}

QRTVisuContext* QRTVisuContextFactory::CreateOffScreenContext(QRTVisuContext* partner, QRTNativeDevice* device,
                                                              short mode, int width, int height, short flag)
{
    return NewOffScreenContext(partner, device, mode, width, height, flag);
}
