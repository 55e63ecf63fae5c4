#include "support/QRTVisTexturesStorageManager.h"

#include "support/QRTDriver.h"
#include "support/QRTVisuContextManager.h"
#include "support/QRTVisualizationScheduler.h"
#include "threads/QRTMutex.h"

#include <algorithm>
#include <mutex>

namespace {

/// What all managers share. The lock lets its holder in again: giving up a texture makes contexts current.
struct SharedTextures
{
    QRTMutex mutex;
    std::uint32_t highest = 0;
    std::vector<std::uint32_t> free;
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
    const std::lock_guard lock(GetShared().mutex);
    std::erase(GetShared().managers, this);
}

std::uint32_t QRTVisTexturesStorageManager::CreateStorage(std::uint32_t number)
{
    SharedTextures& shared = GetShared();
    const std::lock_guard lock(shared.mutex);
    if (!shared.free.empty()) {
        number = shared.free.back();
        shared.free.pop_back();
    } else if (number == 0) {
        number = ++shared.highest;
    }
    if (_storages.size() < shared.highest)
        _storages.resize(shared.highest);
    return number;
}

QRTVisTexturesStorage* QRTVisTexturesStorageManager::GetStorage(std::uint32_t number)
{
    return number == 0 || number > _storages.size() ? nullptr : &_storages[number - 1];
}

void QRTVisTexturesStorageManager::DestroyStorage(std::uint32_t number)
{
    QRTVisTexturesStorage* const storage = GetStorage(number);
    if (storage && storage->GetID() != 0)
        DeleteDLTexture(static_cast<std::int32_t>(storage->GetID()));
    if (storage)
        *storage = {};
}

void QRTVisTexturesStorageManager::DestroyAllStorages()
{
    for (std::uint32_t number = 1; number <= _storages.size(); ++number)
        DestroyStorage(number);
}

void QRTVisTexturesStorageManager::sFreeStorageInAllManagers(std::uint32_t number)
{
    SharedTextures& shared = GetShared();
    const std::lock_guard lock(shared.mutex);
    if (number == 0 || number > shared.highest)
        return;
    QRTVisuContextManager* const contexts = QRTVisualizationScheduler::GetContextManager(); // may make managers
    for (QRTVisTexturesStorageManager* const manager : shared.managers) {
        const QRTVisTexturesStorage* const storage = manager->GetStorage(number);
        if (!storage || storage->GetID() == 0)
            continue;
        contexts->SetCurrentContext(manager->_context);
        manager->DestroyStorage(number);
        contexts->UnsetCurrentContext(manager->_context);
    }
    shared.free.push_back(number);
}

void QRTVisTexturesStorageManager::sResetStorageInAllManagers(std::uint32_t number)
{
    const std::lock_guard lock(GetShared().mutex);
    if (number != 0)
        for (QRTVisTexturesStorageManager* const manager : GetShared().managers)
            if (QRTVisTexturesStorage* const storage = manager->GetStorage(number))
                storage->SetValid(0);
}
