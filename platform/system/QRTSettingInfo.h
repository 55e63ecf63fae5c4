#pragma once

#include "system/QRTResult.h"

#include <functional>
#include <string>

class QRTSysSettingController;

/// What a controller tells about one setting: its lock, and whom to ask about it.
class QRTSettingInfo
{
public:
    char GetLock() const { return _lock; } ///< 'L' or 'V'; 'V' when new
    void SetLock(char lock) { _lock = lock == 'L' ? 'L' : 'V'; }

    template <class T>
    void SetFunc(HRESULT (T::*info)(QRTSettingInfo*), HRESULT (T::*lock)(unsigned char),
                 QRTSysSettingController* controller, const char* parameter)
    {
        T* const owner = static_cast<T*>(controller);
        _ask = [owner, info](QRTSettingInfo* answer) { return (owner->*info)(answer); };
        _change = [owner, lock](unsigned char value) { return (owner->*lock)(value); };
        _parameter = parameter ? parameter : "";
    }
    const char* GetParameter() const { return _parameter.c_str(); }
    HRESULT Refresh(); ///< asks the controller again; E_FAIL when nobody was named
    HRESULT ChangeLock(unsigned char lock);

private:
    char _lock = 'V';
    std::string _parameter;
    std::function<HRESULT(QRTSettingInfo*)> _ask;
    std::function<HRESULT(unsigned char)> _change;
};
