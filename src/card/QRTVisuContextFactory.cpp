/*
 * Passes requests for contexts on to the driver's NewContext and NewOffScreenContext.
 * CreateInfoContext makes the hidden window and CreateSharedContext borrows its device later on,
 * so the information context has to come first.
 */
#include "card/QRTVisuContextFactory.h"

#include "card/FrameTraces.h"
#include "window/CWnd.h"

using namespace QRTInternal;

std::int16_t QRTVisuContextFactory::_isPixelBufferPossible = -1;

QRTVisuContextFactory::QRTVisuContextFactory() = default;

QRTVisuContextFactory::~QRTVisuContextFactory()
{
    // Members are destroyed after this body, so the window can still be asked for its device.
    if (_infoWindow)
        GetContextTrace().Print("Destroying INFO device %p\n", static_cast<void*>(_infoWindow->GetDevice()));
}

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
    // Without a hidden window the driver gets a null device.
    return NewContext(nullptr, _infoWindow ? _infoWindow->GetDevice() : nullptr);
}

QRTVisuContext* QRTVisuContextFactory::CreateInfoContext()
{
    if (!_infoWindow) {
        auto window = std::make_unique<CWnd>();
        // The window is kept only once Create has succeeded. After a failure _infoWindow stays
        // empty, the result is null and the next call tries again.
        if (window->Create(nullptr, "OpenGLCtx", 0, 0, 0, 0, 0, false))
            _infoWindow = std::move(window);
    }
    QRTVisuContext* const context = _infoWindow ? NewContext(nullptr, _infoWindow->GetDevice()) : nullptr;
    GetContextTrace().Print("Creating INFO context %p\n", static_cast<void*>(context));
    return context;
}

QRTVisuContext* QRTVisuContextFactory::CreateOffScreenContext(QRTVisuContext* partner, QRTNativeDevice* device,
                                                              short mode, int width, int height, short flag)
{
    return NewOffScreenContext(partner, device, mode, width, height, flag);
}
