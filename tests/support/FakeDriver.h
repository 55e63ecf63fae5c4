#pragma once

#include "card/DriverEntry.h"
#include "card/QRTDriver.h"
#include "card/QRTVisGPUStorageManager.h"
#include "card/QRTVisTexturesStorageManager.h"
#include "card/QRTVisuContext.h"
#include "card/QRTVisuContextFactory.h"
#include "card/QRTVisuTexture.h"
#include "system/QRTLibraries.h"

#include <algorithm>
#include <vector>

/// A driver whose contexts only note what is asked of them.
namespace FakeDriver {

inline const QRTVisuContext* current = nullptr;
inline int switches = 0;
inline GraphicAcceleration acceleration = QRTAccelerationUnknown; ///< of new contexts
inline std::vector<std::uint64_t> deletedBuffers;
inline std::vector<std::int32_t> deletedTextures;

class Context : public QRTVisuContext
{
public:
    explicit Context(QRTVisuContext* partner = nullptr, bool isNone = false) : QRTVisuContext(partner), _isNone(isNone)
    {
        _acceleration = acceleration;
        _stateMachine = std::make_unique<QRTVisuStateMachine>();
        _gpuStorageManager = std::make_unique<QRTVisGPUStorageManager>(this);
        _texturesStorageManager = std::make_unique<QRTVisTexturesStorageManager>(this);
    }
    ~Context() override = default;
    void MakeCurrent() override
    {
        current = _isNone ? nullptr : this;
        ++switches;
    }
    void BuildCharacterFont() override {}
    void ReleaseSensitiveData() override { _texturesStorageManager->DestroyAllStorages(); }
    QRTVisGPUStorageManager* GetGPUStorageManager() override { return _gpuStorageManager.get(); }
    QRTVisTexturesStorageManager* GetTexturesStorageManager() override { return _texturesStorageManager.get(); }

private:
    bool _isNone;
};

class Texture : public QRTVisuTexture
{
public:
    Texture(int width, int height, QRTTextureFormat format) : QRTVisuTexture(width, height, format) {}
    void SetRectangleMode(int on) override { _rectangle = on; }
    int IsRectangleMode() override { return _rectangle; }
    void GenerateGPU(std::uint32_t& name) override { name = ++generated; }
    static inline std::uint32_t generated = 0;

private:
    int _rectangle = 0;
};

class Factory : public QRTVisuContextFactory
{
public:
    QRTVisuTexture* CreateVisuTexture(int width, int height, QRTTextureFormat format) override
    {
        return new Texture(width, height, format);
    }
    QRTVisuContext* NewContext(QRTVisuContext* partner, QRTNativeDevice* device) override
    {
        return new Context(partner, !device);
    }
    QRTVisuContext* NewOffScreenContext(QRTVisuContext* partner, QRTNativeDevice*, short, int, int, short) override
    {
        return new Context(partner);
    }
};

/// To be called before the library looks for its driver.
inline void Enter()
{
    const auto enter = [](const char* entry, auto* function) {
        QRTSetEntryPoint(QRTInternal::QRTDriverLibraryName(), entry, reinterpret_cast<void*>(function));
    };
    enter(
        "Driver_SpecificCreateVisuContextFactory", +[]() -> QRTVisuContextFactory* { return new Factory; });
    enter(
        "Driver_IsOpenGLExtensionPresent", +[](const char*) -> std::uint16_t { return 0; });
    enter(
        "Driver_DeleteRenderAllData", +[](const std::uint64_t* names, std::uint32_t count) {
            deletedBuffers.insert(deletedBuffers.end(), names, names + count);
        });
    enter(
        "Driver_DeleteDLTexture", +[](std::int32_t name) { deletedTextures.push_back(name); });
}

} // namespace FakeDriver
