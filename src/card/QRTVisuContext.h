#pragma once

#include "card/QRTVisuStateMachine.h"
#include "window/QRTNativeDevice.h"

#include <cstdint>
#include <memory>

class QRTCharacterFont;
class QRTVisGPUStorageManager;
class QRTVisTexturesStorageManager;

/// A context of the graphics interface with all that belongs to it. The driver derives from it and fills it; its factory
/// makes and the context manager ends them.
class QRTVisuContext
{
    friend class QRTVisuContextManager;

public:
    virtual void MakeCurrent() = 0; ///< on this thread
    virtual void BuildCharacterFont() = 0;
    virtual void ReleaseSensitiveData() = 0; ///< frees what lives in the context, which must be current
    virtual QRTVisGPUStorageManager* GetGPUStorageManager();
    virtual QRTVisTexturesStorageManager* GetTexturesStorageManager();
    virtual void FlushStateMachine();
    virtual std::uint16_t IsExtensionPresent(const char* name);

    short HasSharedcontext() const { return _partner != nullptr; }
    /// Contexts bring the format of their pixels along, so a device takes any. 0 without one.
    short SetDCPixelFormat(QRTNativeDevice* device, int) const { return device != nullptr; }
    QRTCharacterFont* GetCharacterFont() const; ///< its own font, or else that of its partner
    QRTNativeDevice* GetDevice() const { return _device; }
    void SetDevice(QRTNativeDevice* device) { _device = device; }
    QRTVisuStateMachine* GetStateMachine() const { return _stateMachine.get(); }
    GraphicAcceleration GetGraphicAcceleration() const { return _acceleration; }

protected:
    explicit QRTVisuContext(QRTVisuContext* partner);
    virtual ~QRTVisuContext();
    QRTVisuContext(const QRTVisuContext&) = delete;
    QRTVisuContext& operator=(const QRTVisuContext&) = delete;

    QRTVisuContext* _partner; ///< whose resources it shares
    QRTCharacterFont* _characterFont = nullptr;
    std::unique_ptr<QRTVisuStateMachine> _stateMachine;
    std::unique_ptr<QRTVisGPUStorageManager> _gpuStorageManager;
    std::unique_ptr<QRTVisTexturesStorageManager> _texturesStorageManager;
    QRTNativeDevice* _device = nullptr;
    GraphicAcceleration _acceleration{};
};
