/*
 * Serves the settings of one repository and forwards nearly all work to it. Callers may reach a
 * controller through the interface QRTISysSettingController, whose forwarder is registered at
 * program start. ResetToAdminValues and Dump take parameter names and translate them with GetKey,
 * which walks the linked list of QRTSysParamMap objects given to SetParamMaps. ReadAttr,
 * WriteAttr, GetInfo, Lock and Unlock use the key as it comes, without that translation.
 */
#include "system/QRTSysSettingController.h"
#include "system/Log.h"
#include "system/QRTComponents.h"
#include "system/QRTSettingInfo.h"
#include "system/QRTSysParamMap.h"
#include "system/QRTTie.h"

#include <cassert>
#include <string_view>
#include <vector>

using namespace QRTInternal;

namespace {

// Forwards the interface's operations to the controller. They are virtual there too, so overrides
// in derived controllers are reached.
class SettingControllerTie final : public QRTTie<QRTISysSettingController, QRTSysSettingController>
{
public:
    using QRTTie::QRTTie;

    HRESULT Commit(int option) override { return _object->Commit(option); }
    HRESULT ResetToAdminValues(const char* const* parameters, int count) override
    {
        return _object->ResetToAdminValues(parameters, count);
    }
    HRESULT Rollback() override { return _object->Rollback(); }
    HRESULT SaveRepository(const char* file) override { return _object->SaveRepository(file); }
};

// Every controller offers the interface, whatever its class enters itself.
[[maybe_unused]] const bool entered = [] {
    QRTMetaClass* const offered = QRTISysSettingController::MetaObject();
    QRTFillDictionary(offered->GetId(), offered);
    QRTFillDictionary(QRTSysSettingController::MetaObject(), offered,
                      QRTLinkTie<SettingControllerTie, QRTSysSettingController>);
    return true;
}();

} // namespace

// Joins at the front, so the newest map is found first. The names aren't copied; they and the head
// pointer must outlive the map.
QRTSysParamMap::QRTSysParamMap(QRTSysParamMap** head, const char* const* names)
    : _head(head), _names(names), _next(*head)
{
    *head = this;
}

QRTSysParamMap::~QRTSysParamMap()
{
    // Walks the links instead of the maps, so the first map needs no special case: the link to
    // change may be the head itself. A map that isn't in the list changes nothing.
    QRTSysParamMap** link = _head;
    while (*link && *link != this)
        link = &(*link)->_next;
    if (*link)
        *link = _next;
}

HRESULT QRTSettingInfo::Refresh()
{
    // The callback gets this object, so that it can fill it in; without a callback there is nobody
    // to ask.
    return _ask ? _ask(this) : E_FAIL;
}

HRESULT QRTSettingInfo::ChangeLock(unsigned char lock)
{
    return _change ? _change(lock) : E_FAIL;
}

QRTSysSettingController::QRTSysSettingController(const char* repository)
    : _repository(QRTSettingRepository::GetRepository(repository))
{
    // The other methods use the repository without a check, so the name must be one that
    // GetRepository accepts.
    assert(_repository && "a repository's name is a plain file name");
}

HRESULT QRTSysSettingController::Commit(int)
{
    return _repository->Commit();
}

HRESULT QRTSysSettingController::Rollback()
{
    return _repository->Rollback();
}

HRESULT QRTSysSettingController::ResetToAdminValues(const char* const* parameters, int count)
{
    // Without a list the repository resets on its own terms, and the maps play no part.
    if (!parameters || count <= 0)
        return _repository->ResetToAdminValues();
    // A copy, since the caller's array is const. Only pointers are copied; the strings still
    // belong to the caller or the maps.
    std::vector<const char*> keys(parameters, parameters + count);
    for (const char*& key : keys)
        key = GetKey(key);
    return _repository->ResetToAdminValues(keys.data(), count);
}

HRESULT QRTSysSettingController::SaveRepository(const char* file)
{
    return _repository->SaveRepository(file);
}

HRESULT QRTSysSettingController::ReloadValues()
{
    return S_OK;
}

HRESULT QRTSysSettingController::Dump(const char* const* parameters, unsigned count)
{
    const auto dump = [this](const char* key) { QRTLog("setting", _repository->Describe(key)); };
    for (unsigned i = 0; parameters && i < count; ++i)
        dump(GetKey(parameters[i]));
    // Without a list, only keys that have a map are logged.
    if (!parameters || count == 0)
        for (const QRTSysParamMap* map = _maps; map; map = map->GetNext())
            dump(map->GetKey());
    return S_OK;
}

void QRTSysSettingController::SetParamMaps(QRTSysParamMap* head)
{
    // Keeps the first map of the moment. Maps that join later go in front of it and stay unseen
    // until this is called again; the maps must live as long as they are used here.
    _maps = head;
}

const char* QRTSysSettingController::GetKey(const char* parameter) const
{
    const std::string_view name = parameter ? parameter : "";
    // The first match wins, so of two maps for one parameter the one made later decides. Without a
    // match the parameter itself comes back, null included.
    for (const QRTSysParamMap* map = _maps; map; map = map->GetNext())
        if (name == map->GetParameter())
            return map->GetKey();
    return parameter;
}

template <class T>
int QRTSysSettingController::ReadAttr(const char* key, T* values, int count)
{
    return _repository->ReadSetting(key, values, count);
}

template <class T>
int QRTSysSettingController::WriteAttr(const char* key, const T* values, int count)
{
    return _repository->WriteSetting(key, values, count);
}

// Types that callers in other sources can use; one that isn't listed fails to link.
template int QRTSysSettingController::ReadAttr(const char*, unsigned*, int);
template int QRTSysSettingController::ReadAttr(const char*, int*, int);
template int QRTSysSettingController::ReadAttr(const char*, float*, int);
template int QRTSysSettingController::ReadAttr(const char*, double*, int);
template int QRTSysSettingController::ReadAttr(const char*, QRTString*, int);
template int QRTSysSettingController::WriteAttr(const char*, const unsigned*, int);
template int QRTSysSettingController::WriteAttr(const char*, const int*, int);
template int QRTSysSettingController::WriteAttr(const char*, const float*, int);
template int QRTSysSettingController::WriteAttr(const char*, const double*, int);
template int QRTSysSettingController::WriteAttr(const char*, const QRTString*, int);

HRESULT QRTSysSettingController::GetInfo(const char* key, QRTSettingInfo* info, int)
{
    // Stands as the answer if GetLock leaves it unchanged; the result of GetLock isn't passed on.
    char lock = 'V';
    _repository->GetLock(key, lock);
    if (info)
        info->SetLock(lock);
    return S_OK;
}

HRESULT QRTSysSettingController::Lock(const char* key)
{
    return _repository->Lock(key);
}

HRESULT QRTSysSettingController::Unlock(const char* key)
{
    return _repository->Unlock(key);
}
