#pragma once

#include "system/QRTResult.h"
#include "system/QRTString.h"

#include <memory>

namespace QRTInternal {
class SettingStore;
}

/// A store like the setting repository with stricter types, for trees of values under dotted keys. Changes are seen at
/// once and kept only by SaveRepository.
class QRTSysPreferenceRepository
{
public:
    /// One object for each name, for the life of the process. Null for a name that is no plain file name.
    static QRTSysPreferenceRepository* GetPreferenceRepository(const QRTString& name);
    ~QRTSysPreferenceRepository();

    /// 1: the key has a value of exactly this type: "unsigned int", "int", "float" or "QRTString".
    int IsPresent(const QRTString& key, const char* type) const;

    /// Reads `count` values. T is unsigned, int, float or QRTString. E_FAIL: the key is missing, or has another type or fewer
    /// values; nothing is written then.
    template <class T>
    HRESULT ReadPreference(const QRTString& key, T* values, int count = 1) const;
    template <class T>
    HRESULT WritePreference(const QRTString& key, const T* values, int count = 1);
    HRESULT DelPreference(const QRTString& key); ///< S_FALSE: there was no such key
    HRESULT SaveRepository(const char* file = nullptr);

private:
    explicit QRTSysPreferenceRepository(const char* name);

    const std::unique_ptr<QRTInternal::SettingStore> _store;
};
