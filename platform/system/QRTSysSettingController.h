#pragma once

#include "system/QRTEventSubscriber.h"
#include "system/QRTSettingRepository.h"

class QRTSettingInfo;
class QRTSysParamMap;

/// Base of the classes that serve one repository's settings under parameter names. It works on the very repository that
/// GetRepository gives for its name. A parameter without a map is taken as the key.
class QRTSysSettingController : public QRTEventSubscriber
{
    QRTDeclareClass(QRTSysSettingController, QRTEventSubscriber)
public:
    explicit QRTSysSettingController(const char* repository);

    virtual HRESULT Commit(int = 0);
    virtual HRESULT Rollback();
    virtual HRESULT ResetToAdminValues(const char* const* parameters, int count); ///< null and 0: all parameters
    virtual HRESULT SaveRepository(const char* file);
    virtual HRESULT ReloadValues(); ///< hook of controllers that keep copies; the base answers S_OK and never calls it
    virtual HRESULT Dump(const char* const* parameters, unsigned count); ///< values and locks to the log; null, 0: all

    void SetParamMaps(QRTSysParamMap* head);
    /// As ReadSetting and WriteSetting.
    template <class T>
    int ReadAttr(const char* key, T* values, int count);
    template <class T>
    int WriteAttr(const char* key, const T* values, int count);
    HRESULT GetInfo(const char* key, QRTSettingInfo* info, int = 0); ///< fills the lock; null info is fine
    HRESULT Lock(const char* key);
    HRESULT Unlock(const char* key);

private:
    const char* GetKey(const char* parameter) const;

    QRTSettingRepository* const _repository;
    const QRTSysParamMap* _maps = nullptr;
};
