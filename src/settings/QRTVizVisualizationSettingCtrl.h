#pragma once

#include "settings/SettingOperations.h"
#include "settings/VisualizationSettingTable.h"
#include "system/QRTSysSettingController.h"

/// The controller of the repository "VisualizationRepository". It keeps all values in memory, so that reading one costs
/// no more than reading a field; a rollback or a reset reads them again. There is one for the process.
class QRTVizVisualizationSettingCtrl : public QRTSysSettingController
{
    QRTDeclareClass(QRTVizVisualizationSettingCtrl, QRTSysSettingController)
public:
    using Setting = QRTInternal::VisualizationSetting;
    using SettingWords = QRTInternal::SettingWords;

    /// Makes the controller on first use and asks it for the interface.
    static HRESULT GetController(const QRTGUID& id, void** out);

    HRESULT Rollback() override;
    HRESULT ResetToAdminValues(const char* const* parameters, int count) override;
    HRESULT ReloadValues() override;

#define QRTValue(Kind, Parameter, ...)                                                                                 \
    QRTServeSetting(QRTVizVisualizationSettingCtrl, Parameter, QRT##Kind##Out, QRT##Kind##In, value)
#define QRTColor(Parameter, ...)                                                                                       \
    QRTServeSetting(QRTVizVisualizationSettingCtrl, Parameter, QRTColorOut, QRTColorIn, red, green, blue)
    QRT_VISUALIZATION_SETTINGS(QRTValue, QRTColor)
#undef QRTValue
#undef QRTColor

    HRESULT GetBackFaceCullingMode(unsigned char& on) const;
    HRESULT SetBackFaceCullingMode(unsigned char on);

    static QRTSysParamMap* parameterMaps; ///< of all its settings, made when the library is loaded

    /// The colour of backgrounds while none is stored. The developer's look has one of its own.
    static SettingWords GetDefaultBackground();

    /// The colour of selected elements where pictures must look as they always did.
    static constexpr SettingWords ClassicOrange = {255, 118, 0};

private:
    QRTVizVisualizationSettingCtrl();

    static const QRTInternal::VisualizationSettingRow& GetRow(Setting setting)
    {
        return QRTInternal::VisualizationSettingRows[static_cast<std::size_t>(setting)];
    }
    static const char* GetKeyOf(Setting setting)
    {
        return GetRow(setting).key;
    }
    SettingWords& At(Setting setting)
    {
        return _values[static_cast<std::size_t>(setting)];
    }
    const SettingWords& At(Setting setting) const
    {
        return _values[static_cast<std::size_t>(setting)];
    }

    HRESULT Read(Setting setting, unsigned char& on) const;
    HRESULT Read(Setting setting, unsigned& number) const;
    HRESULT Read(Setting setting, float& number) const;
    HRESULT Read(Setting setting, unsigned& red, unsigned& green, unsigned& blue) const;
    HRESULT Write(Setting setting, unsigned char on);
    HRESULT Write(Setting setting, unsigned number);
    HRESULT Write(Setting setting, float number);
    HRESULT Write(Setting setting, unsigned red, unsigned green, unsigned blue);

    bool Accepts(Setting setting, double value) const;
    bool MayBeStored(Setting setting, const SettingWords& words) const;
    HRESULT Store(Setting setting, const SettingWords& words);
    void SetDefaultValues();
    void LoadAllValues();

    std::array<SettingWords, QRTInternal::VisualizationSettingRows.size()> _values;
};

QRTBaseUnknown* CreateTIEQRTIVizVisualizationSettingAttQRTVizVisualizationSettingCtrl(QRTBaseUnknown* object);
QRTBaseUnknown* CreateTIEQRTICreateInstanceQRTVizVisualizationSettingCtrlExt(QRTBaseUnknown* object);
