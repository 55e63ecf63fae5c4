/*
 * Turns the name of an effect or picture into a file path and makes a material or texture from it.
 * A searched name is tried as it stands, then below the user's setting path, then below the
 * installed graphic path; the first hit replaces it. The functions that make materials share two
 * steps: Prepare gives the material its picture, and HandOut generates the shader and adds the
 * caller's reference. Nothing is kept between calls, so each success makes a new object.
 */
#include "looks/QRTVisMaterialServices.h"

#include "basics/InUse.h"
#include "images/QRTImageCoders.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/QRTGraphicMaterial.h"
#include "system/QRTFiles.h"
#include "system/QRTRef.h"

#include <algorithm>
#include <fstream>
#include <iterator>

using QRTInternal::InUse;

namespace {

// The first two numbers equal those of TextureKind, because FindTextureFullPath passes the
// caller's number on as it is.
enum ResourceKind { Texture = 0, TextureWithRGBA = 1, Effect = 2 };

/// Takes the last part off a path. A separator at the very end belongs to it.
std::string CutLastPart(std::string& path, char separator)
{
    // The search starts one before the last character, so a closing separator isn't found: "a/b/"
    // gives "b/" and leaves "a/". Without another separator the whole path is the part, and
    // nothing is left.
    const std::size_t before = path.size() < 2 ? path.npos : path.rfind(separator, path.size() - 2);
    const std::size_t start = before == path.npos ? 0 : before + 1;
    std::string part = path.substr(start);
    path.erase(start);
    return part;
}

struct NameParts
{
    std::string grandparent, parent, base, extension; // folders with their slash, the base with its dot

    explicit NameParts(std::string path) : extension(CutLastPart(path, '.'))
    {
        // Each cut shortens the path, so the order matters: "a/b/c.fx" gives "fx", "c.", "b/" and
        // "a/". A name without a dot lands whole in the extension, and the other parts stay empty.
        base = CutLastPart(path, '/');
        parent = CutLastPart(path, '/');
        grandparent = CutLastPart(path, '/');
    }
};

/// Where the users' folders keep it.
std::string GetUserPath(const NameParts& name, int kind)
{
    const auto& [grandparent, parent, base, extension] = name;
    const std::string folder = "rgba/", usual = parent + base + extension;
    switch (kind) {
    case Texture:
        return "textures/" + usual;
    case Effect:
        return "materials/" + usual;
    case TextureWithRGBA:
        break;
    default:
        return {};
    }
    if (extension == "rgb" || extension == "dds")
        return "textures/" + usual;
    // The name wood/oak.jpg is looked for as textures/wood/rgba/oak.rgba.
    if (extension != "rgba")
        return "textures/" + parent + folder + base + "rgba";
    // A name that already leads through rgba/ doesn't get that folder twice: wood/rgba/oak.rgba
    // and wood/oak.rgba both become textures/wood/rgba/oak.rgba.
    return "textures/" + (parent == folder ? grandparent + usual : parent + folder + base + extension);
}

std::string GetInstalledPath(const NameParts& name, int kind)
{
    // The folders of the name are dropped: wood/oak.jpg becomes textures/oak.jpg.
    const char* const folder = kind == Effect ? "cg/" : kind == Texture || kind == TextureWithRGBA ? "textures/" : "";
    return folder + name.base + name.extension;
}

bool Find(const char* variable, const std::string& relative, QRTString& found)
{
    char path[4096];
    // An empty path stands for a kind that has no users' folder. The result is written on success
    // alone, so a failed search leaves the caller's string as it was.
    if (relative.empty() || QRTGetFilePathFromOfficialVariable(variable, relative.c_str(), path, sizeof path) != 0)
        return false;
    found = path;
    return true;
}

bool IsGiven(const char* text)
{
    return text && *text;
}

/// The picture is there for the effect to fill.
void Prepare(QRTGraphicMaterial& material)
{
    material.SetTextureImage(new QRTTexturePixelImage(2, 2, QRTPixelsRGB));
    material.SetMaterialPropertiesActivation(1);
}

/// Nobody shows a material before it is whole: one that changes its kind would have all parts packed anew.
QRTGraphicMaterial* HandOut(QRTRef<QRTGraphicMaterial> material)
{
    material->GenerateShader();
    material->AddReference();
    return material.Detach();
}

} // namespace

// --- Paths -----------------------------------------------------------------------------------------------------------

HRESULT QRTVisMaterialServices::FindFullPath(QRTString& name, int kind)
{
    if (name.IsEmpty())
        return E_FAIL;
    // NameParts cuts at forward slashes alone. The change stays in the caller's name even when no
    // file is found.
    name.ReplaceAll("\\", "/");
    if (QRTFileAccess(name, 4) == 0)
        return S_OK;
    const NameParts parts{std::string(name)};
    // The users' file is tried first and so hides an installed one of the same name.
    return Find("QRTUserSettingPath", GetUserPath(parts, kind), name) ||
                   Find("QRTGraphicPath", GetInstalledPath(parts, kind), name)
               ? S_OK
               : E_FAIL;
}

HRESULT QRTVisMaterialServices::FindShaderFullPath(QRTString& name)
{
    return FindFullPath(name, Effect);
}

HRESULT QRTVisMaterialServices::FindTextureFullPath(QRTString& name, int kind)
{
    return FindFullPath(name, kind);
}

// --- Effects ---------------------------------------------------------------------------------------------------------

QRTGraphicMaterial* QRTVisMaterialServices::CreateShader(const char* name, unsigned search)
{
    QRTString path = name;
    if (path.IsEmpty() || (search && FAILED(FindShaderFullPath(path))))
        return nullptr;
    const auto material = QRTMake<QRTGraphicMaterial>();
    material->setShaderFileName(path);
    Prepare(*material);
    return HandOut(material);
}

QRTGraphicMaterial* QRTVisMaterialServices::CreateShaderFromRessources(const char* name)
{
    QRTString path;
    if (!IsGiven(name) || !Find("QRTGraphicPath", std::string("cg/") + name, path))
        return nullptr;
    std::ifstream file(path.ConvertToChar());
    const std::string text{std::istreambuf_iterator<char>(file), {}};

    const auto material = QRTMake<QRTGraphicMaterial>();
    Prepare(*material);
    material->setShaderMode(QRTNoShader);
    material->setShaderMode(QRTFxShader);
    // The material gets the text and the name as it was given, not the path that was found.
    material->setShaderBuffer(text.c_str(), name);
    return HandOut(material);
}

QRTGraphicMaterial* QRTVisMaterialServices::CreateShaderFromString(const char* name, const char* text)
{
    if (!IsGiven(name) || !IsGiven(text))
        return nullptr;
    const auto material = QRTMake<QRTGraphicMaterial>();
    material->setShaderBuffer(text, name);
    Prepare(*material);
    return HandOut(material);
}

// --- Textures --------------------------------------------------------------------------------------------------------

QRTTexturePixelImage* QRTVisMaterialServices::CreateTexture(const char* name, unsigned search)
{
    QRTString path = name;
    // Plain keeps this search out of the rgba folder.
    if (path.IsEmpty() || (search && FAILED(FindTextureFullPath(path, Plain))))
        return nullptr;
    const auto image = QRTRef<QRTPixelImage>::Take(ReadTexturePixelImage(path, QRTModifiableImage));
    // A picture that couldn't be read gives null, and no texture is made.
    return image ? InUse(new QRTTexturePixelImage(*image)).Share() : nullptr;
}

QRTTexturePixelImage* QRTVisMaterialServices::CreateTextureFromRessources(const char* name)
{
    QRTString path;
    if (!IsGiven(name) || !Find("QRTGraphicPath", std::string("textures/") + name, path))
        return nullptr;
    // The path is full by now, so CreateTexture needn't search again.
    return CreateTexture(path, 0);
}
