/*
 * Gives textures numbers that hold in all managers, while each manager keeps its own table of what
 * a number means in its context. CreateStorage hands out a number and makes room for it,
 * GetStorage finds the slot, and sFreeStorageInAllManagers empties that slot in each manager
 * before the number can be used again. The numbers, the free ones and the list of managers are
 * shared under one lock.
 */
#include "support/QRTVisTexturesStorageManager.h"

#include "support/QRTDriver.h"
#include "support/QRTVisuContextManager.h"
#include "support/QRTVisualizationScheduler.h"
#include "system/QRTTrace.h"
#include "threads/QRTMutex.h"

#include <algorithm>
#include <mutex>

namespace {

const QRTTrace& GetTrace()
{
    // Never deleted, so that managers which end late in the process can still print.
    static const QRTTrace& trace = *new QRTTrace("VisGPUStorage", "Visu GPU Storage management");
    return trace;
}

/// What all managers share. The lock lets its holder in again: giving up a texture makes contexts current.
struct SharedTextures
{
    QRTMutex mutex;
    // The largest number given out by counting; numbers start at 1, as 0 stands for none.
    std::uint32_t highest = 0;
    std::vector<std::uint32_t> free;
    // Not owned: a manager enters itself when it is made and leaves when it ends.
    std::vector<QRTVisTexturesStorageManager*> managers;
};

SharedTextures& GetShared()
{
    static SharedTextures& shared = *new SharedTextures; // textures may end after everything else
    return shared;
}

} // namespace

QRTVisTexturesStorageManager::QRTVisTexturesStorageManager(QRTVisuContext* context) : _context(context)
{
    const std::lock_guard lock(GetShared().mutex);
    GetShared().managers.push_back(this);
}

QRTVisTexturesStorageManager::~QRTVisTexturesStorageManager()
{
    // Leaving the list under the lock keeps a walk over all managers from meeting one that is half
    // gone. No texture is given up here; DestroyAllStorages does that.
    const std::lock_guard lock(GetShared().mutex);
    std::erase(GetShared().managers, this);
    GetTrace().Print("\n\nStarting destruction of the Textures Storage Manager %p", this);
    GetTrace().Print("\n\tDestroying array handling storage IDs");
    GetTrace().Print("\n\t\t%d ID(s) were left inside for a memory space allocation of %d IDs",
                     static_cast<int>(_storages.size()), static_cast<int>(_storages.capacity()));
    GetTrace().Print("\n\nThe Textures Storage Manager %p associated to the VisuContext %p is now destroyed.\n", this,
                     _context);
}

std::uint32_t QRTVisTexturesStorageManager::CreateStorage(std::uint32_t number)
{
    GetTrace().Print("\n\nStorage creation started in Textures Storage Manager %p", this);
    SharedTextures& shared = GetShared();
    const std::lock_guard lock(shared.mutex);
    // Freed numbers go first, the last one freed before the others. With none free, a highest
    // number of 4 and 0 passed in, the caller gets 5.
    if (!shared.free.empty()) {
        number = shared.free.back();
        shared.free.pop_back();
    } else if (number == 0) {
        number = ++shared.highest;
    }
    // The table grows to the highest number of all managers, not just to this one. Growing may
    // move the slots, so a pointer from GetStorage must not be kept across this call.
    if (_storages.size() < shared.highest)
        _storages.resize(shared.highest);
    GetTrace().Print("\nStorage creation ended in GPU Storage Manager %p\n", this);
    return number;
}

QRTVisTexturesStorage* QRTVisTexturesStorageManager::GetStorage(std::uint32_t number)
{
    // Number 1 lies in slot 0. A number that another manager gave out may lie beyond this table
    // until this manager makes a storage itself; it then gives null.
    return number == 0 || number > _storages.size() ? nullptr : &_storages[number - 1];
}

void QRTVisTexturesStorageManager::DestroyStorage(std::uint32_t number)
{
    QRTVisTexturesStorage* const storage = GetStorage(number);
    // ID 0 means that the slot holds no texture. The context that owns the texture must be current
    // for the deletion.
    if (storage && storage->GetID() != 0) {
        DeleteDLTexture(static_cast<std::int32_t>(storage->GetID()));
        GetTrace().Print("\nDestroying the Storage ID=%d stored in the GPU Manager %p", number, this);
    }
    if (storage)
        *storage = {};
}

void QRTVisTexturesStorageManager::DestroyAllStorages()
{
    GetTrace().Print("\nDestroying all the %d storages in Textures Manager %p", static_cast<int>(_storages.size()),
                     this);
    for (std::uint32_t number = 1; number <= _storages.size(); ++number)
        DestroyStorage(number);
}

void QRTVisTexturesStorageManager::sFreeStorageInAllManagers(std::uint32_t number)
{
    SharedTextures& shared = GetShared();
    const std::lock_guard lock(shared.mutex);
    if (number == 0 || number > shared.highest)
        return;
    GetTrace().Print("\nStorage ID=%d has asked to be destroyed in all the Textures Manager", number);
    // Fetched before the loop, since a manager made during the walk would grow the list and
    // invalidate its iterators.
    QRTVisuContextManager* const contexts = QRTVisualizationScheduler::GetContextManager(); // may make managers
    for (QRTVisTexturesStorageManager* const manager : shared.managers) {
        const QRTVisTexturesStorage* const storage = manager->GetStorage(number);
        // Managers without a texture under this number are passed over, which spares them a change
        // of context.
        if (!storage || storage->GetID() == 0)
            continue;
        contexts->SetCurrentContext(manager->_context);
        manager->DestroyStorage(number);
        contexts->UnsetCurrentContext(manager->_context);
    }
    // Last, after the slots are empty and still under the lock, so that nobody gets the number
    // while an old texture hangs on it.
    shared.free.push_back(number);
    GetTrace().Print("\n\tStorage ID=%d is set as reusable in all the Textures Storage Manager", number);
    GetTrace().Print("\n\t%d Storages can be reused", static_cast<int>(shared.free.size()));
}

void QRTVisTexturesStorageManager::sResetStorageInAllManagers(std::uint32_t number)
{
    if (number == 0)
        return;
    GetTrace().Print("\nStorage ID=%d has asked to be reseted in all the Textures Storage Manager", number);
    const std::lock_guard lock(GetShared().mutex);
    // The textures stay and are only marked as not valid, so no context has to be made current.
    for (QRTVisTexturesStorageManager* const manager : GetShared().managers)
        if (QRTVisTexturesStorage* const storage = manager->GetStorage(number))
            storage->SetValid(0);
}
