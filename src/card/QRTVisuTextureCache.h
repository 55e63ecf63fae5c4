#pragma once

#include "basics/list.h"
#include "images/QRTTextureTypes.h"
#include "system/QRTRef.h"
#include "system/QRTString.h"

#include <mutex>
#include <vector>

class QRTVisuTexture;
class QRTVisuTextureParameters;

/// Textures for screen effects, one pool for the process: a pass gets an idle one of the asked kind instead of a new one in
/// every frame. It lives while there are drawing supports.
class QRTVisuTextureCache
{
public:
    virtual ~QRTVisuTextureCache();
    QRTVisuTextureCache(const QRTVisuTextureCache&) = delete;
    QRTVisuTextureCache& operator=(const QRTVisuTextureCache&) = delete;

    static QRTVisuTextureCache* GetInstance(); ///< null without users
    static void AddUser();
    static void RemoveUser();

    /// With a reference for the caller; null: none could be made. A null name keeps that of a texture that is used again.
    QRTVisuTexture* GetTexture(const char* name, void* owner, const QRTVisuTextureParameters& parameters, int width,
                               int height, QRTTextureFormat format, int rectangleMode);
    void Clean(); ///< after every frame: what nobody used for three of them goes
    void GetAllTextures(void* owner, QRTList<QRTVisuTexture>& textures); ///< appends those of an owner, by name

private:
    struct Entry
    {
        QRTRef<QRTVisuTexture> texture;
        int cleansLeft;
        QRTString name;
        void* owner;
    };

    QRTVisuTextureCache();
    std::vector<Entry>::iterator FindIdle(const QRTVisuTextureParameters& parameters, int width, int height,
                                          QRTTextureFormat format, int rectangleMode);

    std::mutex _mutex;
    std::vector<Entry> _entries;
};
