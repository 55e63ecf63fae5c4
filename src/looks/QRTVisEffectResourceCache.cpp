/*
 * Shares materials and textures by name among users. The one instance lives from the first AddUser
 * to the last RemoveUser, and each earlier RemoveUser purges what only the cache holds. Lock
 * counts as a user and puts purging off until the last Unlock.
 */
#include "looks/QRTVisEffectResourceCache.h"

#include "images/QRTTexturePixelImage.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTVisMaterialServices.h"
#include "system/QRTUnicodeString.h"
#include "threads/QRTMutex.h"

#include <mutex>
#include <utility>

namespace {

// Must let the same thread take it again: Lock calls AddUser, and RemoveUser calls PurgeUnused,
// with it held.
QRTMutex mutex; // scenes change while frames are drawn
QRTVisEffectResourceCache* instance = nullptr;
int userCount = 0;

template <class Held>
bool IsUnused(const Held& held)
{
    // A count of 1 is the cache's own reference. Empty entries don't count as unused, so a failed
    // creation stays remembered and isn't tried again.
    return held && held->GetReferenceNumber() == 1;
}

} // namespace

QRTVisEffectResourceCache::~QRTVisEffectResourceCache() = default;

void QRTVisEffectResourceCache::AddUser()
{
    const std::lock_guard lock(mutex);
    ++userCount;
    if (!instance)
        instance = new QRTVisEffectResourceCache;
}

void QRTVisEffectResourceCache::RemoveUser()
{
    const std::lock_guard lock(mutex);
    if (userCount == 0)
        return;
    if (--userCount == 0)
        delete std::exchange(instance, nullptr);
    else
        instance->PurgeUnused();
}

QRTVisEffectResourceCache* QRTVisEffectResourceCache::GetInstance()
{
    return instance;
}

void QRTVisEffectResourceCache::Lock()
{
    const std::lock_guard lock(mutex);
    ++_lockCount;
    AddUser();
}

void QRTVisEffectResourceCache::Unlock()
{
    const std::lock_guard lock(mutex);
    if (_lockCount == 0)
        return;
    if (--_lockCount == 0 && std::exchange(_mustPurge, false))
        PurgeUnused();
    // Comes last, since it may delete this object. The mutex is no member, so the guard can still
    // release it.
    RemoveUser();
}

int QRTVisEffectResourceCache::HasShader(const QRTString& name) const
{
    const std::lock_guard lock(mutex);
    return _shaders.contains(name);
}

QRTGraphicMaterial* QRTVisEffectResourceCache::GetShader(const QRTString& name, int copy)
{
    const std::lock_guard lock(mutex);
    auto found = _shaders.find(name);
    if (found == _shaders.end())
        found = _shaders.emplace(name, Material::Take(QRTVisMaterialServices::CreateShader(name, 1))).first;
    const Material& shader = found->second;
    if (!copy || !shader)
        return shader.Share();
    // Each call with copy makes a new material, which can't be found by name.
    return _copies.emplace_back(shader, Material(new QRTGraphicMaterial(*shader.Get()))).copy.Share();
}

void QRTVisEffectResourceCache::AddShaderFromString(const QRTString& name, const QRTUnicodeString& text)
{
    const std::lock_guard lock(mutex);
    // The first material under a name stays; a later text is ignored.
    if (!HasShader(name))
        _shaders.emplace(name,
                         Material::Take(QRTVisMaterialServices::CreateShaderFromString(name, text.ConvertToString())));
}

QRTTexturePixelImage* QRTVisEffectResourceCache::GetTexture(const QRTString& name)
{
    const std::lock_guard lock(mutex);
    const auto [entry, isNew] = _textures.try_emplace(name);
    if (isNew)
        entry->second = QRTInternal::InUse<QRTTexturePixelImage>::Take(QRTVisMaterialServices::CreateTexture(name, 1));
    return entry->second.Share();
}

void QRTVisEffectResourceCache::PurgeUnused()
{
    const std::lock_guard lock(mutex);
    if (_lockCount > 0) {
        _mustPurge = true;
        return;
    }
    std::erase_if(_textures, [](const auto& entry) { return IsUnused(entry.second); });
    // Copies go before shaders, because an entry is built with its original and may hold the last
    // other reference to it.
    std::erase_if(_copies, [](const Copy& entry) { return IsUnused(entry.copy); });
    std::erase_if(_shaders, [](const auto& entry) { return IsUnused(entry.second); });
}
