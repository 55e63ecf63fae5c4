#pragma once

#include "settings/SettingOperations.h"
#include "settings/VisualizationSettingTable.h"
#include "system/QRTBaseUnknown.h"

/// The settings of the visualization, four operations each.
class QRTIVizVisualizationSettingAtt : public QRTBaseUnknown
{
    QRTDeclareClass(QRTIVizVisualizationSettingAtt, QRTBaseUnknown)
public:
#define QRTValue(Kind, Parameter, ...) QRTOfferSetting(Parameter, QRT##Kind##Out, QRT##Kind##In)
#define QRTColor(Parameter, ...) QRTOfferSetting(Parameter, QRTColorOut, QRTColorIn)
    QRT_VISUALIZATION_SETTINGS(QRTValue, QRTColor)
#undef QRTValue
#undef QRTColor

    // The same mode as yes or no: whether faces seen from behind are left out, in either pair of modes.
    virtual HRESULT GetBackFaceCullingMode(unsigned char& on) = 0;
    virtual HRESULT SetBackFaceCullingMode(unsigned char on) = 0;
};
