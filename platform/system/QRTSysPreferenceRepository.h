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

    /// 1: "unsigned int", "int", "float" or "QRTString", exactly.
    int IsPresent(const QRTString& key, const char* type) const;

    /// T: unsigned, int, float, QRTString. E_FAIL, nothing written: absent, another type, fewer than `count` stored.
    template <class T>
    HRESULT ReadPreference(const QRTString& key, T* values, int count = 1) const;
    template <class T>
    HRESULT WritePreference(const QRTString& key, const T* values, int count = 1);
    HRESULT DelPreference(const QRTString& key); ///< absent: S_FALSE
    HRESULT SaveRepository(const char* file = nullptr);

private:
    explicit QRTSysPreferenceRepository(const char* name);

    const std::unique_ptr<QRTInternal::SettingStore> _store;
};
