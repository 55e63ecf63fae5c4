/*
 * Opens a named settings repository on demand and has a callback copy its values out. Get and the
 * lock functions open it at first use, while Commit, Save and Rollback act on a repository that is
 * already open and otherwise do nothing. Initialize reads again on each call, and Rollback reads
 * again so that the copies follow the restored values.
 */
#pragma once

#include "system/QRTSettingRepository.h"

#include <mutex>

namespace QRTInternal {

/// A repository without a controller: the first question opens and reads it, also when several threads ask first.
class SmallRepository
{
public:
    using Read = void (*)(QRTSettingRepository& repository);

    // Being constexpr, it lets a static object be ready before any dynamic initialization runs.
    // The name is kept as a pointer and must outlive the object.
    constexpr SmallRepository(const char* name, Read read) : _name(name), _read(read) {}

    QRTSettingRepository& Get()
    {
        std::call_once(_firstUse, [this] {
            // An earlier direct Initialize has already read the values, so they are not read
            // twice.
            if (!_repository)
                Initialize(0);
        });
        return *_repository;
    }

    void Initialize(int mode) ///< mode 2 resets to the administrator's values; every mode reads
    {
        _repository = QRTSettingRepository::GetRepository(_name);
        if (mode == 2)
            _repository->ResetToAdminValues();
        // Comes after the reset, so that the callback sees the administrator's values. The
        // callback must use the reference it gets: calling Get() here during the first use would
        // enter the same call_once again.
        _read(*_repository);
    }

    // Nothing before the first use.
    void Commit()
    {
        if (_repository)
            _repository->Commit();
    }
    void Save()
    {
        if (_repository)
            _repository->SaveRepository();
    }
    void Rollback()
    {
        if (_repository) {
            _repository->Rollback();
            _read(*_repository);
        }
    }

    char GetLock(const char* key)
    {
        // The answer when the repository writes no lock state of its own.
        char lock = 'V';
        Get().GetLock(key, lock);
        return lock;
    }
    HRESULT SetLock(const char* key, int lock) { return lock ? Get().Lock(key) : Get().Unlock(key); }

private:
    const char* const _name;
    const Read _read;
    QRTSettingRepository* _repository = nullptr;
    std::once_flag _firstUse;
};

/// The exported functions that every one of them has.
#define QRTDefineRepositoryFunctions(Name, repository)                                                                 \
    void QRTCommit##Name##Repository()                                                                                 \
    {                                                                                                                  \
        repository.Commit();                                                                                           \
    }                                                                                                                  \
    void QRTSave##Name##Repository()                                                                                   \
    {                                                                                                                  \
        repository.Save();                                                                                             \
    }                                                                                                                  \
    void QRTRollback##Name##Repository()                                                                               \
    {                                                                                                                  \
        repository.Rollback();                                                                                         \
    }

} // namespace QRTInternal
