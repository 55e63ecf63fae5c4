#pragma once

#include "system/QRTResult.h"

class QRTGraphicMaterial;
class QRTString;
class QRTTexturePixelImage;

/// Makes effects and textures from files. With `search` files are looked for in the resource folders of the application, without it
/// the name is a path. The caller gets an `AddReference`. Null: there is no such file.
class QRTVisMaterialServices
{
public:
    enum TextureKind : int { Plain = 0, WithRGBA = 1 }; ///< WithRGBA also looks for the file in a folder "rgba"

    QRTVisMaterialServices() = delete;

    // These functions replace the name by a full path. E_FAIL: there is no such file
    static HRESULT FindShaderFullPath(QRTString& name);
    static HRESULT FindTextureFullPath(QRTString& name, int kind);

    // These functions make materials with an effect, even where the text of the effect has faults
    static QRTGraphicMaterial* CreateShader(const char* name, unsigned search);
    static QRTGraphicMaterial* CreateShaderFromRessources(const char* name);
    static QRTGraphicMaterial* CreateShaderFromString(const char* name, const char* text);

    static QRTTexturePixelImage* CreateTexture(const char* name, unsigned search);
    static QRTTexturePixelImage* CreateTextureFromRessources(const char* name);

private:
    static HRESULT FindFullPath(QRTString& name, int kind);
};
