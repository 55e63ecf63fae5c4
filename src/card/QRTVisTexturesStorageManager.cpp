/*
 * Gives out texture numbers that hold in all rendering contexts and keeps, per context, the
 * driver's name behind each. Unlike the other storages, a texture is deleted as soon as its number
 * is given up, by visiting each context that has it. Where a visit fails, the name waits in that
 * manager's _left until CreateStorage or DestroyAllStorages calls DeleteLeft there. The numbers
 * and the list of managers are shared behind one lock.
 */
#include "card/QRTVisTexturesStorageManager.h"

#include "card/QRTDriver.h"
#include "card/QRTVisuContextManager.h"
#include "card/StorageTable.h"
#include "frames/QRTVisualizationScheduler.h"
#include "system/Lasting.h"
#include "threads/QRTMutex.h"

#include <algorithm>
#include <mutex>
#include <utility>

using namespace QRTInternal;

namespace {

/// What all managers share. The lock lets its holder in again: giving up a texture makes contexts current.
struct SharedTextures : StorageNumbers
{
    QRTMutex mutex;
    std::vector<QRTVisTexturesStorageManager*> managers;
};

SharedTextures& GetSharedTextures()
{
    static Lasting<SharedTextures> shared; // textures may end after everything else
    return *shared;
}

} // namespace

QRTVisTexturesStorageManager::QRTVisTexturesStorageManager(QRTVisuContext* context) : _context(context)
{
    const std::lock_guard lock(GetSharedTextures().mutex);
    // From here on the static functions include this manager.
    GetSharedTextures().managers.push_back(this);
}

QRTVisTexturesStorageManager::~QRTVisTexturesStorageManager()
{
    SharedTextures& shared = GetSharedTextures();
    const std::lock_guard lock(shared.mutex);
    // Taken out under the lock, so that no other thread finds it while giving up or resetting a
    // texture.
    std::erase(shared.managers, this);
    GetStorageTrace().Print("\n\nStarting destruction of the Textures Storage Manager %p", this);
    GetStorageTrace().Print("\n\tDestroying array handling storage IDs");
    GetStorageTrace().Print("\n\t\t%d ID(s) were left inside for a memory space allocation of %d IDs",
                            static_cast<int>(_storages.size()), static_cast<int>(_storages.capacity()));
    GetStorageTrace().Print("\n\nThe Textures Storage Manager %p associated to the VisuContext %p is now destroyed.\n",
                            this, _context);
    if (!shared.managers.empty())
        return;
    GetStorageTrace().Print("\n\tDestroying static array handling reusable storage IDs");
    GetStorageTrace().Print("\n\t\t%d unused ID(s) were left inside for a memory space allocation of %d IDs",
                            static_cast<int>(shared.free.size()), static_cast<int>(shared.free.capacity()));
    // The highest number is not set back, since textures may still hold numbers when the last
    // manager goes.
    shared.free.clear();
}

std::uint32_t QRTVisTexturesStorageManager::CreateStorage(std::uint32_t number)
{
    GetStorageTrace().Print("\n\nStorage creation started in Textures Storage Manager %p", this);
    SharedTextures& shared = GetSharedTextures();
    const std::lock_guard lock(shared.mutex);
    // Names left over from failed visits are deleted here, so the context of this manager must be
    // current.
    DeleteLeft();
    // A number that is passed in came from another manager or an earlier call; it is kept, and
    // only the table grows for it.
    if (number == 0)
        number = shared.Take();
    constexpr std::size_t FirstPlaces = 10;
    GrowStorageTable(_storages, shared.highest, FirstPlaces);
    GetStorageTrace().Print("\nStorage creation ended in GPU Storage Manager %p\n", this);
    return number;
}

QRTVisTexturesStorage* QRTVisTexturesStorageManager::GetStorage(std::uint32_t number)
{
    return number == 0 || number > _storages.size() ? nullptr : &_storages[number - 1];
}

// Needs this manager's context current. The record is emptied, but the number is not made
// reusable, as other contexts may still use it.
void QRTVisTexturesStorageManager::DestroyStorage(std::uint32_t number)
{
    QRTVisTexturesStorage* const storage = GetStorage(number);
    if (storage && storage->GetID() != 0) {
        DeleteDLTexture(static_cast<std::int32_t>(storage->GetID()));
        GetStorageTrace().Print("\nDestroying the Storage ID=%d stored in the GPU Manager %p", number, this);
    }
    if (storage)
        *storage = {};
}

void QRTVisTexturesStorageManager::DeleteLeft()
{
    // The list is emptied before the first deletion, so no name can be deleted twice.
    for (const std::uint32_t name : std::exchange(_left, {}))
        DeleteDLTexture(static_cast<std::int32_t>(name));
}

void QRTVisTexturesStorageManager::DestroyAllStorages()
{
    const std::lock_guard lock(GetSharedTextures().mutex);
    DeleteLeft();
    GetStorageTrace().Print("\nDestroying all the %d storages in Textures Manager %p",
                            static_cast<int>(_storages.size()), this);
    for (std::uint32_t number = 1; number <= _storages.size(); ++number)
        DestroyStorage(number);
}

void QRTVisTexturesStorageManager::sFreeStorageInAllManagers(std::uint32_t number)
{
    SharedTextures& shared = GetSharedTextures();
    std::unique_lock lock(shared.mutex);
    // A number above the highest was never given out. Without managers there is neither a texture
    // to delete nor a list worth extending.
    if (number == 0 || number > shared.highest || shared.managers.empty())
        return;
    // Making managers takes this same lock in their constructors, possibly on another thread, so
    // it is not held meanwhile. Fetching the context manager before the loop also lets the loop
    // see managers made by that call.
    lock.unlock();
    QRTVisuContextManager* const contexts = QRTVisualizationScheduler::GetContextManager(); // may make managers
    lock.lock();
    GetStorageTrace().Print("\nStorage ID=%d has asked to be destroyed in all the Textures Manager", number);
    for (QRTVisTexturesStorageManager* const manager : shared.managers) {
        QRTVisTexturesStorage* const storage = manager->GetStorage(number);
        // Contexts without this texture are passed over, which saves making them current.
        if (!storage || storage->GetID() == 0)
            continue;
        // The visit lasts through both branches. If it fails, only the name is kept for later; the
        // record is emptied in either case, so the number doesn't have to wait for that context.
        if (const QRTVisuContextManager::Visit visit(*contexts, *manager->_context); visit)
            manager->DestroyStorage(number);
        else
            manager->_left.push_back(storage->GetID());
        *storage = {};
    }
    // Comes after the loop, when no manager has a record under the number any more. It is added
    // even if no context had a texture for it.
    shared.free.push_back(number);
    GetStorageTrace().Print("\n\tStorage ID=%d is set as reusable in all the Textures Storage Manager", number);
    GetStorageTrace().Print("\n\t%d Storages can be reused", static_cast<int>(shared.free.size()));
}

void QRTVisTexturesStorageManager::sResetStorageInAllManagers(std::uint32_t number)
{
    if (number == 0)
        return;
    GetStorageTrace().Print("\nStorage ID=%d has asked to be reseted in all the Textures Storage Manager", number);
    const std::lock_guard lock(GetSharedTextures().mutex);
    // The name stays and only the pixels count as outdated, so no context has to be made current.
    for (QRTVisTexturesStorageManager* const manager : GetSharedTextures().managers)
        if (QRTVisTexturesStorage* const storage = manager->GetStorage(number))
            storage->SetValid(0);
}
