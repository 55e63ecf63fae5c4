#pragma once

#include <cstdint>

class QRTIShader;

enum QRTFxImplementation : std::int32_t { QRTPlainFx = 1 };

/// Gives access to the library of effects, which may be missing.
class QRTShaderManager
{
public:
    static QRTIShader* CreateShader(); ///< null: there are no effects here. End the shader with Destroy
    static QRTFxImplementation GetShaderVersion();
    static void CleanShaderTextureToDestroyList(); ///< frees the textures that ended effects have left
};
