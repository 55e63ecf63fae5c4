#pragma once

#include "system/QRTResult.h"

class QRTGraphicMaterial;
class QRTString;
class QRTTexturePixelImage;

/// Effects and textures from the application's resource folders. What is made is held once for the caller, by
/// `AddReference`; null without a name or a file. With `search` a name is looked up first, without it is a path.
class QRTVisMaterialServices
{
public:
    enum TextureKind : int { Plain = 0, WithRGBA = 1 }; ///< the second one looks for a copy in a folder "rgba"

    QRTVisMaterialServices() = delete;

    // Replace the name by a full path; E_FAIL: not found
    static HRESULT FindShaderFullPath(QRTString& name);
    static HRESULT FindTextureFullPath(QRTString& name, int kind);

    // Materials with an effect, also when the effect can't be understood
    static QRTGraphicMaterial* CreateShader(const char* name, unsigned search);
    static QRTGraphicMaterial* CreateShaderFromRessources(const char* name);
    static QRTGraphicMaterial* CreateShaderFromString(const char* name, const char* text);

    static QRTTexturePixelImage* CreateTexture(const char* name, unsigned search);
    static QRTTexturePixelImage* CreateTextureFromRessources(const char* name);

private:
    static HRESULT FindFullPath(QRTString& name, int kind);
};
