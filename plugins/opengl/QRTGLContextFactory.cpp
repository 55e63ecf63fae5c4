/*
 * Creates the OpenGL contexts and textures, and sets the limits and abilities that they share.
 */
#include "opengl/QRTGLContextFactory.h"

#include "card/QRTDriver.h"
#include "opengl/QRTGLContext.h"
#include "opengl/QRTGLTexture.h"
#include "support/QRTSupport.h"

namespace QRTInternal {

void QRTGLContextFactory::GetSpecialExtention()
{
    constexpr std::uint32_t IndicesAndPoints = 2;
    QRTVisGPUStorageManager::SetNumberOfMemorySpaceToManage(IndicesAndPoints);
    constexpr std::uint32_t Indices = 0;
    // The driver hands over a pointer to a storage number, which has to be readable when this is
    // called. The storage is freed in the indices' space of all managers, since any of them may
    // hold a copy.
    const auto freeEdge = [](void* handle) {
        QRTVisGPUStorageManager::sFreeStorageInAllManagers(*static_cast<const std::uint32_t*>(handle), Indices);
    };
    DriverInitFreeFunctions(freeEdge, nullptr);
    QRTSupport::_MaxNbLight = View::MaxLights;
    _isPixelBufferPossible = 1;
    QRTVisuTexture::_s_textureClampAbilityFlag = 1;
    QRTVisuTexture::_s_depthTextureAbilityFlag = 1;
    QRTVisuTexture::_s_shadowAbilityFlag = 1;
    QRTVisuTexture::_s_rectangleTextureAbilityFlag = 1;
}

QRTVisuTexture* QRTGLContextFactory::CreateVisuTexture(int width, int height, QRTTextureFormat format)
{
    return new QRTGLTexture(width, height, format);
}

QRTVisuContext* QRTGLContextFactory::NewContext(QRTVisuContext* partner, QRTNativeDevice* device)
{
    return QRTGLContext::Create(partner, device);
}

/// All contexts draw off screen.
QRTVisuContext* QRTGLContextFactory::NewOffScreenContext(QRTVisuContext* partner, QRTNativeDevice* device, short, int,
                                                         int, short)
{
    // Static, so that its address stays valid for contexts that outlive this call; all that come
    // without a device share it.
    static QRTNativeDevice nowhere;
    return QRTGLContext::Create(partner, device ? device : &nowhere);
}

} // namespace QRTInternal
