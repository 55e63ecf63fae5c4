/*
 * Pools textures under a count of users: the first user makes the cache, the last one ends it.
 * GetTexture hands out a matching entry that nobody else holds, or adds a new one, and callers
 * give a texture back merely by releasing their reference. Clean counts down on idle entries and
 * drops those whose count has run out. One mutex guards the users and the life of the cache,
 * another the entries.
 */
#include "card/QRTVisuTextureCache.h"

#include "card/QRTVisuContextManager.h"
#include "card/QRTVisuTexture.h"
#include "frames/QRTVisualizationScheduler.h"
#include "system/Lasting.h"

#include <algorithm>
#include <memory>

namespace {

constexpr int CleansOfIdleTextures = 2;

struct Users
{
    std::mutex mutex;
    int count = 0;
    std::unique_ptr<QRTVisuTextureCache> cache;
};

Users& GetUsers()
{
    static QRTInternal::Lasting<Users> users; // supports may end after everything else
    return *users;
}

bool IsHeldByCacheAlone(QRTVisuTexture& texture)
{
    // Release answers the count that is left, so 1 means the entry's own reference. Callers hold
    // _mutex, which keeps GetTexture from handing the texture out meanwhile.
    texture.AddRef();
    return texture.Release() == 1;
}

} // namespace

QRTVisuTextureCache::QRTVisuTextureCache() = default;

QRTVisuTextureCache::~QRTVisuTextureCache() = default;

QRTVisuTextureCache* QRTVisuTextureCache::GetInstance()
{
    const std::lock_guard lock(GetUsers().mutex);
    // The pointer is good while a user remains counted; the last RemoveUser destroys the cache.
    return GetUsers().cache.get();
}

void QRTVisuTextureCache::AddUser()
{
    Users& users = GetUsers();
    const std::lock_guard lock(users.mutex);
    if (users.count++ == 0)
        users.cache.reset(new QRTVisuTextureCache);
}

void QRTVisuTextureCache::RemoveUser()
{
    Users& users = GetUsers();
    // Declared before the lock, and so destroyed after it.
    std::unique_ptr<QRTVisuTextureCache> last; // ends without the lock: its textures make contexts current
    const std::lock_guard lock(users.mutex);
    if (users.count > 0 && --users.count == 0)
        last = std::move(users.cache);
}

std::vector<QRTVisuTextureCache::Entry>::iterator
QRTVisuTextureCache::FindIdle(const QRTVisuTextureParameters& parameters, int width, int height,
                              QRTTextureFormat format, int rectangleMode)
{
    if (!rectangleMode) { // such textures were made with sides of powers of two
        // A request for 600 x 300 looks for 1024 x 512.
        width = QRTVisuTexture::RoundUpToPowerOf2(width);
        height = QRTVisuTexture::RoundUpToPowerOf2(height);
    }
    return std::ranges::find_if(_entries, [&](const Entry& entry) {
        QRTVisuTexture& texture = *entry.texture;
        int ownWidth, ownHeight;
        texture.GetDimension(ownWidth, ownHeight);
        return ownWidth == width && ownHeight == height && texture.GetFormat() == format &&
               texture.IsRectangleMode() == rectangleMode && texture.IsSameParam(parameters) &&
               IsHeldByCacheAlone(texture);
    });
}

QRTVisuTexture* QRTVisuTextureCache::GetTexture(const char* name, void* owner,
                                                const QRTVisuTextureParameters& parameters, int width, int height,
                                                QRTTextureFormat format, int rectangleMode)
{
    const std::lock_guard lock(_mutex);
    auto entry = FindIdle(parameters, width, height, format, rectangleMode);
    if (entry == _entries.end()) {
        QRTVisuContextManager* const contexts = QRTVisualizationScheduler::GetContextManager();
        auto texture =
            QRTRef<QRTVisuTexture>::Take(contexts ? contexts->CreateVisuTexture(width, height, format) : nullptr);
        if (!texture)
            return nullptr;
        texture->SetRectangleMode(rectangleMode);
        // The mode is asked back because a texture may not take it on, as the base does not. Its
        // sides are then rounded, which is what FindIdle searches for without rectangle mode.
        if (!texture->IsRectangleMode())
            texture->ResizeDimensionToPowerOf2();
        texture->SetStoreInRamFlag(0);
        texture->SetTextureParameters(parameters);
        _entries.push_back({std::move(texture), 0, {}, nullptr});
        // push_back may move the entries, which makes the iterator from FindIdle useless.
        entry = _entries.end() - 1;
    }
    if (name)
        entry->name = name;
    entry->cleansLeft = CleansOfIdleTextures;
    entry->owner = owner;
    // The copy adds a reference and Detach passes it to the caller. Until that is released, the
    // entry does not count as idle.
    return QRTRef(entry->texture).Detach();
}

void QRTVisuTextureCache::Clean()
{
    const std::lock_guard lock(_mutex);
    // The order of the && matters: the count goes down for idle entries alone. It falls from 2 to
    // 1, then to 0, and the third such Clean removes the entry.
    std::erase_if(_entries, [](Entry& entry) { return IsHeldByCacheAlone(*entry.texture) && entry.cleansLeft-- == 0; });
}

void QRTVisuTextureCache::GetAllTextures(void* owner, list<QRTVisuTexture>& textures)
{
    const std::lock_guard lock(_mutex);
    // Sorts the pool itself; entries of equal name keep their order.
    std::ranges::stable_sort(_entries, [](const Entry& a, const Entry& b) { return a.name.Compare(b.name) < 0; });
    // An entry belongs to whoever asked for it last, even after that owner has let the texture go.
    for (const Entry& entry : _entries)
        if (entry.owner == owner)
            textures.AppendIfAbsent(entry.texture.Get());
}
