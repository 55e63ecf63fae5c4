#include "opengl/driver/QRTGLContext.h"

#include "basics/GetTimeInMilliseconds.h"
#include "card/QRTDriver.h"
#include "card/QRTVisuContextManager.h"
#include "environments/QRTVisDynamicRenderingQualityData.h"
#include "frames/QRTVisualizationScheduler.h"
#include "opengl/gl/CardFacts.h"
#include "opengl/gl/DrawState.h"
#include "support/QRTSupport.h"
#include "system/QRTEnvironment.h"
#include "system/QRTProcess.h"

#include <atomic>
#include <cstddef>
#include <cstdlib>
#include <cstring>

namespace QRTInternal {

/// Those that cost a processor more than the scene does.
static void PauseEffectsWhileMoving()
{
    static const bool isDone [[maybe_unused]] = [] {
        QRTVisDynamicRenderingQualityData quality;
        quality.mirror.isSharp = quality.mirror.isCoarse = 1;
        quality.glowOnScene.isOff = quality.glowOnBackground.isOff = quality.ambientOcclusion.isOff = 1;
        QRTVisDefaultDynamicRenderingQualityData::SetDefault(quality);
        return true;
    }();
}

/// Drawing on the processor takes memory for each call, and frees it. The heap would give it back to the system each time, or not, as chance
/// has it: a frame then takes twice as long. It keeps twice the largest block that was ever freed, up to this one, unless the host has told
/// it a limit.
static void KeepFreeMemory()
{
    constexpr std::size_t Largest = 31 << 20;
    void* volatile block = std::malloc(Largest); // nobody touches it, so that it costs nothing
    std::free(block);
}

QRTGLContext* QRTGLContext::Create(QRTVisuContext* partner, QRTNativeDevice* device)
{
    if (!device)
        return new QRTGLContext(nullptr, nullptr, nullptr);
    static std::atomic<bool> isMissing = false;
    auto card = CardContext::Create(device->display);
    if (!isMissing.exchange(!card) && !card)
        QRTSysLogAbend("Nothing is drawn: the machine offers no OpenGL 3.3, or too little memory for it");
    return card ? new QRTGLContext(partner, device, std::move(card)) : nullptr;
}

QRTGLContext::QRTGLContext(QRTVisuContext* partner, QRTNativeDevice* device, std::unique_ptr<CardContext> card)
    : QRTVisuContext(partner), _card(std::move(card))
{
    _device = device;
    if (_card)
        Prepare();
}

void QRTGLContext::MakeCurrent()
{
    if (!_card)
        CardContext::Release();
    else if (!_card->MakeCurrent() && _card->IsLost())
        Renew();
}

/// The card slept or was reset, and has lost all it had. The library sends it again.
void QRTGLContext::Renew()
{
    auto card = CardContext::Create(nullptr);
    if (!card)
        return; // the next one who draws tries again
    {
        const CardContext::Nowhere lost;
        if (_tools)
            _tools->painter.Forget();
        _gpuStorageManager->DestroyAllStorages();
        _texturesStorageManager->DestroyAllStorages();
        _leafLists.reset();
        _tools.reset();
        _card.reset();
    }
    _card = std::move(card);
    ++_losses;
    if (_card->MakeCurrent())
        MakeTools();
}

/// Everything in a context needs it current; the one that was current before is so again.
void QRTGLContext::Prepare()
{
    const CardContext::Kept former;
    _card->MakeCurrent();
    _gpuStorageManager = std::make_unique<QRTVisGPUStorageManager>(this);
    MakeTools();
    _texturesStorageManager = std::make_unique<QRTVisTexturesStorageManager>(this);
    const CardFacts facts = CardFacts::Ask();
    _acceleration = facts.isSoftware ? QRTAccelerationSoftware : QRTAccelerationHardware;
    if (facts.isSoftware) {
        PauseEffectsWhileMoving();
        KeepFreeMemory();
    }

    // The library finds no video memory on many machines, and would keep nothing on the card
    if (!QRTGetEnv("QRTGFXMEM")) {
        constexpr float WhenNobodyKnows = 1 << 30, BytesOfHalfAKilobyte = 512;
        const float wanted =
            facts.memory > 0 ? static_cast<float>(facts.memory) * BytesOfHalfAKilobyte : WhenNobodyKnows;
        const float given = _gpuStorageManager->CheckMemFree(0);
        if (given < wanted)
            _gpuStorageManager->IncreaseMemFree(wanted - given);
    }
}

void QRTGLContext::MakeTools()
{
    _tools = std::make_unique<Tools>();
    _stateMachine = std::make_unique<QRTGLStateMachine>(_tools->painter);
    _stateMachine->SetPolygonOffsetFill(1); // edges win over their faces
    _leafLists = std::make_unique<LeafLists>(_tools->painter, *_gpuStorageManager);
}

void QRTGLContext::BuildCharacterFont()
{
    QRTSupport::MakeCharacterFont();             // there was no window yet, and there may never be one
    _characterFont = QRTSupport::_characterFont; // its letters go to the card when they are drawn
}

void QRTGLContext::ReleaseSensitiveData()
{
    if (!_card || !_tools)
        return;
    _tools->painter.Flush();
    _gpuStorageManager->DestroyAllStorages();
    _texturesStorageManager->DestroyAllStorages();
    _leafLists.reset();
    _tools.reset();
}

void QRTGLContext::GiveBack()
{
    if (!_tools)
        return;
    _tools->painter.GiveBack();
    _tools->crowdedLines.GiveBack();
}

void QRTGLContext::BeginFrame()
{
    _timeOfFrame = GetTimeInMilliseconds();
    CardState::Renew(); // the host may have drawn meanwhile
    _tools->painter.Flush();
    QRTVisGPUStorageManager::sFreeStorageInAllManagers();
    if (_gpuStorageManager->GetResetFlag()) { // surfaces are packed anew
        _gpuStorageManager->DestroyAllStorages();
        _gpuStorageManager->SetResetFlag(0);
    }
    _tools->painter.GetStore().TakeBack();
    _tools->sheetStore.BeginFrame();
    if (_tools->letters.BeginFrame())
        _tools->sheetStore.Clear();
    _tools->images.BeginFrame();
}

std::uint16_t QRTGLContext::IsExtensionPresent(const char* name)
{
    GLint count = 0;
    glGetIntegerv(GL_NUM_EXTENSIONS, &count);
    for (GLint i = 0; i < count; ++i)
        if (std::strcmp(reinterpret_cast<const char*>(glGetStringi(GL_EXTENSIONS, static_cast<GLuint>(i))), name) == 0)
            return 1;
    return 0;
}

GLuint QRTGLContext::GetWhite()
{
    if (!_tools->white) {
        constexpr std::uint8_t Pixel[] = {255, 255, 255, 255};
        glGenTextures(1, &_tools->white);
        glBindTexture(GL_TEXTURE_2D, _tools->white);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 1, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, Pixel);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    }
    return _tools->white;
}

} // namespace QRTInternal
