#pragma once

#include <cstdint>

class QRTIShader;

enum QRTFxImplementation : std::int32_t { QRTPlainFx = 1 };

/// The effect library, which is there or not.
class QRTShaderManager
{
public:
    static QRTIShader* CreateShader(); ///< null: no effects here. Ended with Destroy
    static QRTFxImplementation GetShaderVersion();
    static void CleanShaderTextureToDestroyList(); ///< frees the textures that ended effects have left
};
