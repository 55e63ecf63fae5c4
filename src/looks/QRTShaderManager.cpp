/*
 * Calls the functions of the effect library, which DriverEntry finds by name. Each has an answer
 * for a function that isn't found: null, a zero version, or doing nothing.
 */
#include "looks/QRTShaderManager.h"

#include "card/DriverEntry.h"

namespace {

const char* GetEffectLibrary()
{
    return "QRTVisShader";
}

std::atomic<bool> hadEffects = false; // before the first one there is nothing to clean

} // namespace

QRTIShader* QRTShaderManager::CreateShader()
{
    static QRTInternal::DriverEntry<QRTIShader*()> entry("CreateShader", GetEffectLibrary);
    const auto create = entry.Find();
    QRTIShader* const shader = create ? create() : nullptr;
    if (shader)
        hadEffects = true;
    return shader;
}

QRTFxImplementation QRTShaderManager::GetShaderVersion()
{
    static QRTInternal::DriverEntry<QRTFxImplementation()> entry("GetShaderVersion", GetEffectLibrary);
    const auto get = entry.Find();
    // Zero differs from QRTPlainFx, which is 1, so a missing function doesn't pass for the plain
    // version.
    return get ? get() : QRTFxImplementation{};
}

void QRTShaderManager::CleanShaderTextureToDestroyList()
{
    // Spares the search for the library where no effect was ever created.
    if (!hadEffects)
        return;
    static QRTInternal::DriverEntry<void()> entry("CleanShaderTextureToDestroyList", GetEffectLibrary);
    if (const auto clean = entry.Find())
        clean();
}
