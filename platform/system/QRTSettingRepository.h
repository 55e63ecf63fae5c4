#pragma once

#include "system/QRTResult.h"
#include "system/QRTString.h"

#include <memory>

class QRTSysSettingController;
namespace QRTInternal {
class SettingStore;
}

/// A named store of settings. The whole process shares it, and it is kept in a file of the user's configuration folder. The
/// administrator may have a file with the same name, whose locked values users can't change.
class QRTSettingRepository
{
public:
    /// Finds the repository with this name, which lives as long as the process. Where its file is missing or can't be read, it is
    /// empty. Null: the name has other characters than letters, digits, "_", "-" and ".".
    static QRTSettingRepository* GetRepository(const char* name, int = 0, int = 1, QRTSysSettingController* = nullptr);
    ~QRTSettingRepository();

    /// How many values the key has. 0: there is no such key, or its values have another type. Types are "int", also for unsigned
    /// numbers, "float", "double" and "string".
    int IsPresent(const char* key, const char* type) const;

    /// Reads up to `count` values of a key, and answers how many it wrote. -1: there is no such key, or its values have another
    /// type, and the buffer stays as it is. T is unsigned, int, float, double or QRTString.
    template <class T>
    int ReadSetting(const char* key, T* values, int count) const;

    /// Replaces the values of a key, whatever type they had. All of the process see the new ones at once. The answer is `count`, or
    /// -1 where the key is locked.
    template <class T>
    int WriteSetting(const char* key, const T* values, int count, int = 0);

    void GetLock(const char* key, char& lock) const; ///< 'L': the key is locked, 'V': it is free
    HRESULT Lock(const char* key);                   ///< Rollback doesn't undo it
    HRESULT Unlock(const char* key);                 ///< E_ACCESSDENIED: the administrator has locked the key

    HRESULT Commit(int = 0); ///< from now on Rollback returns to the present values
    HRESULT Rollback();
    /// Commits the values, and writes them into a file. Null stands for the repository's own file. There, values that other
    /// processes saved meanwhile stay, unless they were changed here too. Saving fails where that file exists and can't be read,
    /// and leaves it as it is.
    HRESULT SaveRepository(const char* file = nullptr);

    /// Gives all keys the values of the administrator's file. Keys that this file doesn't have are removed.
    HRESULT ResetToAdminValues();
    HRESULT ResetToAdminValues(const char* const* keys, int count);

    /// The line that the key has in the file: its name, type, lock and values.
    QRTString Describe(const char* key) const;

private:
    explicit QRTSettingRepository(const char* name);

    const std::unique_ptr<QRTInternal::SettingStore> _store;
};
