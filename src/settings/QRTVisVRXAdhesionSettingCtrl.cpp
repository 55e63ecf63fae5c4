/*
 * Connects the interface of the adhesion settings to the one controller that serves them. Calls on
 * the interface reach a tie, which forwards them to the controller, and the controller reads or
 * writes the repository at each call. The methods of tie and controller are expanded from the same
 * list of settings, so they stay in step.
 */
#include "settings/QRTVisVRXAdhesionSettingCtrl.h"
#include "settings/SettingComponents.h"

using namespace QRTInternal;

namespace {

class AdhesionSettingTie final : public QRTTie<QRTIVisVRXAdhesionSettingAtt, QRTVisVRXAdhesionSettingCtrl>
{
public:
    using QRTTie::QRTTie;

#define QRTFlag(Parameter) QRTForwardSetting(Parameter, QRTFlagOut, QRTFlagIn, value)
    QRT_VRX_ADHESION_SETTINGS(QRTFlag)
#undef QRTFlag
};

} // namespace

QRTBaseUnknown* CreateTIEQRTIVisVRXAdhesionSettingAttQRTVisVRXAdhesionSettingCtrl(QRTBaseUnknown* object)
{
    return QRTLinkTie<AdhesionSettingTie, QRTVisVRXAdhesionSettingCtrl>(object);
}

QRTBaseUnknown* CreateTIEQRTICreateInstanceQRTVisVRXAdhesionSettingCtrlExt(QRTBaseUnknown*)
{
    return new SettingControllerCreator<QRTVisVRXAdhesionSettingCtrl>;
}

QRTSysParamMap* QRTVisVRXAdhesionSettingCtrl::parameterMaps = nullptr;

QRTVisVRXAdhesionSettingCtrl::QRTVisVRXAdhesionSettingCtrl() : QRTSysSettingController("VRXFormat")
{
    SetParamMaps(parameterMaps);
    Commit(0);
}

HRESULT QRTVisVRXAdhesionSettingCtrl::GetController(const IID& id, void** out)
{
    if (!out)
        return E_FAIL;
    // Made on the heap and not deleted, so it is still there for callers that run while the
    // process shuts down.
    static QRTVisVRXAdhesionSettingCtrl& controller = *new QRTVisVRXAdhesionSettingCtrl;
    return controller.QueryInterface(id, out);
}

HRESULT QRTVisVRXAdhesionSettingCtrl::Read(Setting setting, unsigned char& on)
{
    // Read into an unsigned of its own, so `on` changes only when one value arrived. A missing
    // value isn't an error: the answer is S_OK all the same.
    unsigned stored = 0;
    if (ReadAttr(GetKeyOf(setting), &stored, 1) == 1)
        on = static_cast<unsigned char>(stored);
    return S_OK;
}

HRESULT QRTVisVRXAdhesionSettingCtrl::Write(Setting setting, unsigned char on)
{
    // Any value but 0 is stored as 1.
    const unsigned stored = on != 0;
    return WriteAttr(GetKeyOf(setting), &stored, 1) == 1 ? S_OK : E_FAIL;
}
