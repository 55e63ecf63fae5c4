/*
 * Passes typed reads and writes of preferences to a SettingStore and turns the counts it answers
 * into HRESULTs. A read or write succeeds only if the full number of values went through. The
 * constructor is private, so objects come from GetPreferenceRepository, and each one owns its
 * store.
 */
#include "system/QRTSysPreferenceRepository.h"
#include "system/SettingStore.h"

using namespace QRTInternal;

QRTSysPreferenceRepository::QRTSysPreferenceRepository(const char* name)
    : _store(std::make_unique<SettingStore>(name, ".preferences"))
{}

// Defaulted here because the header only declares SettingStore, and unique_ptr needs the complete
// type to delete it.
QRTSysPreferenceRepository::~QRTSysPreferenceRepository() = default;

QRTSysPreferenceRepository* QRTSysPreferenceRepository::GetPreferenceRepository(const QRTString& name)
{
    return QRTGetNamed<QRTSysPreferenceRepository>(name, [&name] { return new QRTSysPreferenceRepository(name); });
}

int QRTSysPreferenceRepository::IsPresent(const QRTString& key, const char* type) const
{
    const std::string_view asked = type ? type : "";
    // The names must match exactly: "unsigned" or "double" counts as 0, just as a null type does.
    const int count = asked == "unsigned int" ? _store->Count<unsigned>(key)
                      : asked == "int"        ? _store->Count<int>(key)
                      : asked == "float"      ? _store->Count<float>(key)
                      : asked == "QRTString"  ? _store->Count<QRTString>(key)
                                              : 0;
    return count > 0;
}

template <class T>
HRESULT QRTSysPreferenceRepository::ReadPreference(const QRTString& key, T* values, int count) const
{
    // Counting first leaves the caller's array untouched on failure: asking for 4 values where the
    // key holds 3 ends here, before Read.
    if (count < 1 || _store->Count<T>(key) < count)
        return E_FAIL;
    return _store->Read(key, values, count) == count ? S_OK : E_FAIL;
}

template <class T>
HRESULT QRTSysPreferenceRepository::WritePreference(const QRTString& key, const T* values, int count)
{
    return count > 0 && _store->Write(key, values, count) == count ? S_OK : E_FAIL;
}

// The template bodies are visible only here, so a further type needs its own lines in this list,
// or its callers won't link.
template HRESULT QRTSysPreferenceRepository::ReadPreference(const QRTString&, unsigned*, int) const;
template HRESULT QRTSysPreferenceRepository::ReadPreference(const QRTString&, int*, int) const;
template HRESULT QRTSysPreferenceRepository::ReadPreference(const QRTString&, float*, int) const;
template HRESULT QRTSysPreferenceRepository::ReadPreference(const QRTString&, QRTString*, int) const;
template HRESULT QRTSysPreferenceRepository::WritePreference(const QRTString&, const unsigned*, int);
template HRESULT QRTSysPreferenceRepository::WritePreference(const QRTString&, const int*, int);
template HRESULT QRTSysPreferenceRepository::WritePreference(const QRTString&, const float*, int);
template HRESULT QRTSysPreferenceRepository::WritePreference(const QRTString&, const QRTString*, int);

HRESULT QRTSysPreferenceRepository::DelPreference(const QRTString& key)
{
    // S_FALSE also passes SUCCEEDED; a caller who must know whether the key existed compares with
    // S_OK.
    return _store->Remove(key) ? S_OK : S_FALSE;
}

HRESULT QRTSysPreferenceRepository::SaveRepository(const char* file)
{
    return _store->Save(file);
}
