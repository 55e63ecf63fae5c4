#pragma once

#include "settings/SettingOperations.h"
#include "system/QRTBaseUnknown.h"

/// The containers of applications that a scene file may carry, one flag each: whether it is written and read.
#define QRT_VRX_ADHESION_SETTINGS(Flag)                                                                                \
    Flag(K1_Model_CommentPage) Flag(K1_Model_LnF) Flag(K2_ZEP) Flag(K1K2_QMW) Flag(Voxels)

/// How the application reads and changes these flags.
class QRTIVisVRXAdhesionSettingAtt : public QRTBaseUnknown
{
    QRTDeclareClass(QRTIVisVRXAdhesionSettingAtt, QRTBaseUnknown)
public:
#define QRTFlag(Parameter) QRTOfferSetting(Parameter, QRTFlagOut, QRTFlagIn)
    QRT_VRX_ADHESION_SETTINGS(QRTFlag)
#undef QRTFlag
};
