#pragma once

#include "system/QRTResult.h"
#include "system/QRTString.h"

#include <memory>

class QRTSysSettingController;
namespace QRTInternal {
class SettingStore;
}

/// A named store of typed values, shared by the process and kept in a file of the user's configuration folder. The
/// administrator's file of the same name gives values and locks that the user's cannot undo.
class QRTSettingRepository
{
public:
    /// One object for each name, for the life of the process. Null only for a name that is no plain file name (letters,
    /// digits, "_", "-", "."). A missing or unreadable file is an empty repository.
    static QRTSettingRepository* GetRepository(const char* name, int = 0, int = 1, QRTSysSettingController* = nullptr);
    ~QRTSettingRepository();

    /// How many values; 0: absent or another type. Types are "int" (signed and unsigned alike), "float", "double" and
    /// "string".
    int IsPresent(const char* key, const char* type) const;

    /// How many values it wrote, the lesser of `count` and the stored number; -1 and an untouched buffer when the key is
    /// absent or of another type. T: unsigned, int, float, double, QRTString.
    template <class T>
    int ReadSetting(const char* key, T* values, int count) const;

    /// Replaces value, count and type; everybody sees it at once. `count`, or -1 when the key is locked.
    template <class T>
    int WriteSetting(const char* key, const T* values, int count, int = 0);

    void GetLock(const char* key, char& lock) const; ///< 'L' locked, 'V' free
    HRESULT Lock(const char* key);                   ///< takes effect at once; Rollback leaves it
    HRESULT Unlock(const char* key);                 ///< E_ACCESSDENIED: the administrator locked it

    HRESULT Commit(int = 0); ///< makes the present values those that Rollback returns to
    HRESULT Rollback();
    /// Commits and writes the file; null: its own place, where what other processes saved meanwhile stays unless it was
    /// changed here too. A file there that can't be read stays as it is, which is a failure.
    HRESULT SaveRepository(const char* file = nullptr);

    /// Gives keys the administrator's values, locked or not; keys without one are then absent.
    HRESULT ResetToAdminValues();
    HRESULT ResetToAdminValues(const char* const* keys, int count);

    QRTString Describe(const char* key) const; ///< the key's line in the file: key, type, lock and values

private:
    explicit QRTSettingRepository(const char* name);

    const std::unique_ptr<QRTInternal::SettingStore> _store;
};
