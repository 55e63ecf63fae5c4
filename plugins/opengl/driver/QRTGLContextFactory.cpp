/*
 * Finds out what OpenGL offers on this machine and makes the contexts and textures that draw with
 * it. The facts are asked of a context once, then shared by all threads without a lock.
 * GetSpecialExtention asks for them early and sets the library's flags and hooks; the other
 * methods hand over to QRTGLContext and QRTGLTexture.
 */
#include "opengl/driver/QRTGLContextFactory.h"

#include "card/QRTDriver.h"
#include "card/QRTVisuContextManager.h"
#include "frames/QRTVisualizationScheduler.h"
#include "opengl/driver/QRTGLContext.h"
#include "opengl/driver/QRTGLTexture.h"
#include "opengl/gl/CardFacts.h"
#include "support/QRTSupport.h"

#include <atomic>
#include <memory>

namespace QRTInternal {

const CardFacts& QRTGLContextFactory::GetFacts()
{
    static std::atomic<const CardFacts*> known = nullptr;
    if (const CardFacts* const facts = known)
        return *facts;
    QRTVisuContextManager* const contexts = QRTVisualizationScheduler::GetContextManager();
    // A context that is current already is used as it is. Else the manager's info context is
    // borrowed for the question and given back below.
    const bool hasContext = contexts->IsThereACurrentContext();
    if (!hasContext)
        contexts->SetInfoVisuContext();
    std::unique_ptr<const CardFacts> facts;
    if (hasContext || contexts->GetInfoVisuContext())
        facts = std::make_unique<const CardFacts>(CardFacts::Ask());
    if (!hasContext)
        contexts->UnsetInfoVisuContext();
    static const CardFacts none;
    // A failure is not remembered: known stays null, and the next call asks again.
    if (!facts)
        return none;
    // Of two threads that ask at once, the first to swap wins, and its facts stay until the
    // process ends. The other finds them in first, and its own copy is deleted with facts.
    const CardFacts* first = nullptr;
    return known.compare_exchange_strong(first, facts.get()) ? *facts.release() : *first;
}

void QRTGLContextFactory::GetSpecialExtention()
{
    GetFacts(); // who asks later may hold what a thread that draws waits for
    constexpr std::uint32_t IndicesAndPoints = 2;
    QRTVisGPUStorageManager::SetNumberOfMemorySpaceToManage(IndicesAndPoints);
    constexpr std::uint32_t Indices = 0;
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
    // Without a device, QRTGLContext::Create would make the context that stands for none, so this
    // one takes its place.
    static QRTNativeDevice nowhere;
    return QRTGLContext::Create(partner, device ? device : &nowhere);
}

} // namespace QRTInternal
