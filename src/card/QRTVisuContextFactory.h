#pragma once

#include "images/QRTTextureTypes.h"
#include "window/QRTNativeDevice.h"

#include <memory>

class CWnd;
class QRTVisuContext;
class QRTVisuTexture;

/// Makes the driver's contexts. Those that need no window of their own stand on a hidden one.
class QRTVisuContextFactory
{
public:
    QRTVisuContextFactory();
    virtual ~QRTVisuContextFactory();
    QRTVisuContextFactory(const QRTVisuContextFactory&) = delete;
    QRTVisuContextFactory& operator=(const QRTVisuContextFactory&) = delete;

    virtual void GetSpecialExtention(); ///< the information context is current: what can the graphics interface do?
    virtual QRTVisuTexture* CreateVisuTexture(int width, int height, QRTTextureFormat format);
    virtual QRTVisuContext* NewContext(QRTVisuContext* partner, QRTNativeDevice* device) = 0;
    virtual QRTVisuContext* NewOffScreenContext(QRTVisuContext* partner, QRTNativeDevice* device, short mode, int width,
                                                int height, short flag) = 0;

    QRTVisuContext* CreateContext(QRTVisuContext* partner, QRTNativeDevice* device);
    QRTVisuContext* CreateSharedContext();
    QRTVisuContext* CreateInfoContext(); ///< null: there is no hidden window
    QRTVisuContext* CreateOffScreenContext(QRTVisuContext* partner, QRTNativeDevice* device, short mode, int width,
                                           int height, short flag);
    static std::int16_t GetPBufferPossibleFlag() { return _isPixelBufferPossible; }

protected:
    static std::int16_t _isPixelBufferPossible; ///< -1: not known yet; 0: no

private:
    std::unique_ptr<CWnd> _infoWindow;
};
