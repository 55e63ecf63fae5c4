#pragma once

#include "basics/InUse.h"
#include "system/QRTString.h"

#include <map>
#include <vector>

class QRTGraphicMaterial;
class QRTTexturePixelImage;
class QRTUnicodeString;

/// Screen effects and environments that use the same file share one material and one texture. The cache lives as long as
/// it has users; each user that leaves lets go what nobody else uses any more.
///
/// What it answers is held once more for the caller. Files that were not found are remembered: they answer null.
class QRTVisEffectResourceCache
{
public:
    QRTVisEffectResourceCache(const QRTVisEffectResourceCache&) = delete;
    QRTVisEffectResourceCache& operator=(const QRTVisEffectResourceCache&) = delete;

    static void AddUser();
    static void RemoveUser();
    static QRTVisEffectResourceCache* GetInstance(); ///< null: the cache has no user

    /// Between Lock and Unlock nothing is freed, so that a new environment finds what the former one had.
    void Lock();
    void Unlock(); ///< the cache may end with it

    int HasShader(const QRTString& name) const;
    QRTGraphicMaterial* GetShader(const QRTString& name, int copy); ///< copy: a material of the caller's own
    void AddShaderFromString(const QRTString& name, const QRTUnicodeString& text); ///< the first one of a name stays
    QRTTexturePixelImage* GetTexture(const QRTString& name);
    void PurgeUnused();

private:
    using Material = QRTInternal::InUse<QRTGraphicMaterial>;
    struct Copy
    {
        Material source, copy;
    };

    QRTVisEffectResourceCache() = default;
    ~QRTVisEffectResourceCache();

    // The last one ends first.
    std::map<QRTString, Material> _shaders;
    std::vector<Copy> _copies;
    std::map<QRTString, QRTInternal::InUse<QRTTexturePixelImage>> _textures;
    int _lockCount = 0;
    bool _mustPurge = false;
};
