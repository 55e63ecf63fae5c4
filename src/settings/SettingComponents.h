#pragma once

#include "system/QRTComponents.h"
#include "system/QRTTie.h"

#include <string>

namespace QRTInternal {

/// Makes a setting controller for those who know it only by name: a code extension of the controller's class.
template <class Controller>
class SettingControllerCreator final : public QRTICreateInstance
{
public:
    static QRTMetaClass* GetExtension()
    {
        static QRTMetaClass* const meta = fct_RetrieveMetaObject(
            (std::string(Controller::ClassName()) + "Ext").c_str(), QRTCodeExtensionClass, QRTBaseUnknown::MetaObject(),
            Controller::ClassName(), "Kestrova", sizeof(SettingControllerCreator));
        return meta;
    }

    HRESULT CreateInstance(void** out) override
    {
        void* controller = nullptr;
        if (!out || FAILED(Controller::GetController(QRTISysSettingController::ClassId(), &controller)))
            return E_FAIL;
        *out = controller;
        return S_OK;
    }
};

} // namespace QRTInternal
