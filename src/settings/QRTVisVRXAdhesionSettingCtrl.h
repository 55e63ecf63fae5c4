#pragma once

#include "settings/QRTIVisVRXAdhesionSettingAtt.h"
#include "system/QRTSysSettingController.h"

#include <array>

/// The controller of the repository "VRXFormat". It keeps no values and has no defaults: a flag without a stored value
/// stays as the caller set it. There is one for the process.
class QRTVisVRXAdhesionSettingCtrl : public QRTSysSettingController
{
    QRTDeclareClass(QRTVisVRXAdhesionSettingCtrl, QRTSysSettingController)
public:
    enum class Setting {
#define QRTFlag(Parameter) Parameter,
        QRT_VRX_ADHESION_SETTINGS(QRTFlag)
#undef QRTFlag
    };
#define QRTFlag(Parameter) #Parameter,
    static constexpr std::array Keys = {QRT_VRX_ADHESION_SETTINGS(QRTFlag)}; ///< also the parameter names
#undef QRTFlag

    static QRTSysParamMap* parameterMaps; ///< made when the library is loaded

    /// Makes the controller on first use and asks it for the interface.
    static HRESULT GetController(const QRTGUID& id, void** out);

#define QRTFlag(Parameter) QRTServeSetting(QRTVisVRXAdhesionSettingCtrl, Parameter, QRTFlagOut, QRTFlagIn, value)
    QRT_VRX_ADHESION_SETTINGS(QRTFlag)
#undef QRTFlag

private:
    QRTVisVRXAdhesionSettingCtrl();

    static const char* GetKeyOf(Setting setting)
    {
        return Keys[static_cast<std::size_t>(setting)];
    }
    HRESULT Read(Setting setting, unsigned char& on);
    HRESULT Write(Setting setting, unsigned char on);
};

QRTBaseUnknown* CreateTIEQRTIVisVRXAdhesionSettingAttQRTVisVRXAdhesionSettingCtrl(QRTBaseUnknown* object);
QRTBaseUnknown* CreateTIEQRTICreateInstanceQRTVisVRXAdhesionSettingCtrlExt(QRTBaseUnknown* object);
