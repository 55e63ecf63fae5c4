/*
 * Puts a typed interface in front of SettingStore, which holds the values and does the work.
 * GetRepository hands out the object for a name, and that object passes its calls on to the one
 * store it owns. The templates are defined here and instantiated for a fixed list of types, with
 * unsigned numbers stored as int.
 */
#include "system/QRTSettingRepository.h"
#include "system/SettingStore.h"

#include <type_traits>

using namespace QRTInternal;

namespace {

/// Signed and unsigned integers are one type here.
template <class T>
using Stored = std::conditional_t<std::is_same_v<T, unsigned>, int, T>;

} // namespace

QRTSettingRepository::QRTSettingRepository(const char* name) : _store(std::make_unique<SettingStore>(name, ".settings"))
{}

// Stands here because the header only declares SettingStore, and unique_ptr needs the whole type
// to delete it.
QRTSettingRepository::~QRTSettingRepository() = default;

QRTSettingRepository* QRTSettingRepository::GetRepository(const char* name, int, int, QRTSysSettingController*)
{
    // The constructor is private, so the object is made by a lambda inside this member, which may
    // call it.
    return QRTGetNamed<QRTSettingRepository>(name, [name] { return new QRTSettingRepository(name); });
}

int QRTSettingRepository::IsPresent(const char* key, const char* type) const
{
    // A null type becomes an empty text, which matches no type, so the answer is 0.
    const std::string_view asked = type ? type : "";
    if (asked == "int")
        return _store->Count<int>(key);
    if (asked == "float")
        return _store->Count<float>(key);
    if (asked == "double")
        return _store->Count<double>(key);
    return asked == "string" ? _store->Count<QRTString>(key) : 0;
}

template <class T>
int QRTSettingRepository::ReadSetting(const char* key, T* values, int count) const
{
    // The language lets an int pointer reach unsigned values. 4294967295 is stored as -1 and comes
    // back as 4294967295 when it is read as unsigned; for the other types the cast changes
    // nothing.
    return _store->Read(key, reinterpret_cast<Stored<T>*>(values), count);
}

template <class T>
int QRTSettingRepository::WriteSetting(const char* key, const T* values, int count, int)
{
    return _store->Write(key, reinterpret_cast<const Stored<T>*>(values), count);
}

// Callers see only the declarations, so a type that is missing from this list compiles there but
// doesn't link. A new type needs a line for reading and one for writing.
template int QRTSettingRepository::ReadSetting(const char*, unsigned*, int) const;
template int QRTSettingRepository::ReadSetting(const char*, int*, int) const;
template int QRTSettingRepository::ReadSetting(const char*, float*, int) const;
template int QRTSettingRepository::ReadSetting(const char*, double*, int) const;
template int QRTSettingRepository::ReadSetting(const char*, QRTString*, int) const;
template int QRTSettingRepository::WriteSetting(const char*, const unsigned*, int, int);
template int QRTSettingRepository::WriteSetting(const char*, const int*, int, int);
template int QRTSettingRepository::WriteSetting(const char*, const float*, int, int);
template int QRTSettingRepository::WriteSetting(const char*, const double*, int, int);
template int QRTSettingRepository::WriteSetting(const char*, const QRTString*, int, int);

void QRTSettingRepository::GetLock(const char* key, char& lock) const
{
    lock = _store->IsLocked(key) ? 'L' : 'V';
}

HRESULT QRTSettingRepository::Lock(const char* key)
{
    return _store->SetLock(key, true);
}

// A refusal by the store reaches the caller unchanged.
HRESULT QRTSettingRepository::Unlock(const char* key)
{
    return _store->SetLock(key, false);
}

HRESULT QRTSettingRepository::Commit(int)
{
    _store->Commit();
    return S_OK;
}

HRESULT QRTSettingRepository::Rollback()
{
    _store->Rollback();
    return S_OK;
}

HRESULT QRTSettingRepository::SaveRepository(const char* file)
{
    return _store->Save(file);
}

HRESULT QRTSettingRepository::ResetToAdminValues()
{
    _store->Reset();
    return S_OK;
}

HRESULT QRTSettingRepository::ResetToAdminValues(const char* const* keys, int count)
{
    // A null list is accepted only together with a count of 0.
    if (count < 0 || (count > 0 && !keys))
        return E_INVALIDARG;
    _store->Reset(keys, count);
    return S_OK;
}

QRTString QRTSettingRepository::Describe(const char* key) const
{
    return QRTString(std::string_view(_store->Describe(key)));
}
