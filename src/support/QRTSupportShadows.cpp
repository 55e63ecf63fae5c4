#include "card/QRTDriver.h"
#include "environments/QRT3DMirroring.h"
#include "environments/QRTVisAdvancedHighlight.h"
#include "environments/QRTVisInfiniteEnvironmentStack.h"
#include "renders/QRTDataShadowMapping.h"
#include "reps3d/QRT3DBagRepWithBox.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>

// Shadows, mirrors and the highlight that is an effect. Each asks for passes of its own.

// --- Whether there are shadows ---------------------------------------------------------------------------------------

int QRTSupport::IsShadowMappingPossible(QRTVisShadowVersion version)
{
    return GetShadowMappingAbilityFlag(version);
}

int QRTSupport::IsShadowMappingPossible()
{
    return IsShadowMappingPossible(QRTShadowAutomatic);
}

void QRTSupport::SetShadowOnFlag(unsigned char on)
{
    const bool isOn = on != 0;
    if (isOn == _shadows.isOn || !GetShadowMappingAbilityFlag(_shadows.version))
        return;
    SetUpdatePassAlgoFlag(1);
    _shadows.isOn = isOn;
    if (!isOn) {
        for (QRTDataShadowMapping* data : _shadows.data)
            data->SetShadowTexture(nullptr);
        if (_shadows.scene) {
            _shadows.scene->Empty();
            _shadows.scene->Destroy();
            _shadows.scene = nullptr;
        }
        SetDefaultFxMaterial(nullptr);
    } else if (const QRT3DViewpoint* const viewpoint = _shadows.scene ? nullptr : GetMain3DViewpoint()) {
        _shadows.scene = QRT3DBagRepWithBox::CreateRep();
        _shadows.scene->AddChild(viewpoint->GetBag());
    }
}

void QRTSupport::SetShadowVersion(QRTVisShadowVersion version)
{
    if (version == _shadows.version || !GetShadowMappingAbilityFlag(version))
        return;
    const bool wasOn = _shadows.isOn;
    if (wasOn)
        SetShadowOnFlag(0);
    _shadows.version = version;
    if (wasOn)
        SetShadowOnFlag(1);
}

void QRTSupport::SetShadowMode(QRTVisShadowMode mode)
{
    SetShadowOnFlag(mode != QRTShadowOff);
    switch (mode) {
    case QRTShadowModeMapAlone:
        return SetShadowVersion(QRTShadowMapAlone);
    case QRTShadowModeSimple:
        return SetShadowVersion(QRTShadowSimple);
    case QRTShadowModeSmooth:
        return SetShadowVersion(QRTShadowSmooth);
    default:
        return SetShadowVersion(QRTShadowAutomatic);
    }
}

QRTVisShadowMode QRTSupport::GetShadowMode() const
{
    constexpr QRTVisShadowMode Modes[] = {QRTShadowModeMapAlone, QRTShadowModeSimple, QRTShadowModeSmooth,
                                          QRTShadowModeAutomatic};
    const unsigned version = _shadows.version;
    return _shadows.isOn && version < std::size(Modes) ? Modes[version] : QRTShadowOff;
}

void QRTSupport::SetShadowMapSize(int size)
{
    _shadows.mapSize = size;
}

void QRTSupport::GetShadowPolygonOffset(int& factor, int& units) const
{
    factor = _shadows.offsetFactor;
    units = _shadows.offsetUnits;
}

void QRTSupport::SetShadowPolygonOffset(int factor, int units)
{
    _shadows.offsetFactor = factor;
    _shadows.offsetUnits = units;
}

// --- The lights that throw them --------------------------------------------------------------------------------------

QRTDataShadowMapping* QRTSupport::GetShadowMappingData(int i) const
{
    return 0 <= i && i < _shadows.data.Size() ? _shadows.data[i] : nullptr;
}

QRT3DLightSourceRep* QRTSupport::GetShadowingLight(int i) const
{
    const QRTDataShadowMapping* const data = GetShadowMappingData(i);
    return data ? data->GetLightSource() : nullptr;
}

static bool HasLight(const list<QRTDataShadowMapping>& all, const QRT3DLightSourceRep* light)
{
    return std::ranges::any_of(all, [light](const auto* data) { return data->GetLightSource() == light; });
}

void QRTSupport::AddShadowingLight(QRT3DLightSourceRep* light)
{
    if (!light || HasLight(_shadows.data, light))
        return;
    if (_shadows.isOn)
        SetUpdatePassAlgoFlag(1);
    _shadows.data.Append(new QRTDataShadowMapping(light));
}

void QRTSupport::SetShadowingLight(QRT3DLightSourceRep* light)
{
    if (!light || HasLight(_shadows.data, light))
        return;
    for (QRTDataShadowMapping* data : _shadows.data)
        data->Release();
    _shadows.data.RemoveAll();
    AddShadowingLight(light);
}

/// All of a light, but one of them.
void QRTSupport::RemoveShadowData(const QRT3DLightSourceRep* light, const QRTDataShadowMapping* kept)
{
    for (int i = _shadows.data.Size() - 1; i >= 0; --i) {
        QRTDataShadowMapping* const data = _shadows.data[i];
        if (data == kept || data->GetLightSource() != light)
            continue;
        _shadows.data.RemovePosition(i);
        data->Release();
    }
}

void QRTSupport::RemoveShadowingLight(QRT3DLightSourceRep* light)
{
    if (!light || !HasLight(_shadows.data, light))
        return;
    RemoveShadowData(light, nullptr);
    if (_shadows.isOn)
        SetUpdatePassAlgoFlag(1);
}

void QRTSupport::UpdateLightShadowData(QRTDataShadowMapping* data)
{
    const QRT3DLightSourceRep* const light = data ? data->GetLightSource() : nullptr;
    if (!light || !HasLight(_shadows.data, light))
        return;
    if (!_shadows.data.Contains(data)) {
        data->AddRef();
        _shadows.data.Append(data);
    }
    RemoveShadowData(light, data);
}

// --- With the support ------------------------------------------------------------------------------------------------

void QRTSupport::CopyShadows(const QRTSupport& other)
{
    _shadows.version = other._shadows.version;
    _shadows.offsetFactor = other._shadows.offsetFactor;
    _shadows.offsetUnits = other._shadows.offsetUnits;
    _shadows.fitting = other._shadows.fitting;
    _shadows.mapSize = other._shadows.mapSize;
    if (other._shadows.isOn)
        QRTSupport::SetShadowOnFlag(1);
    for (const QRTDataShadowMapping* data : other._shadows.data)
        AddShadowingLight(data->GetLightSource());
}

void QRTSupport::EndShadows()
{
    if (_shadows.scene) {
        _shadows.scene->Empty();
        _shadows.scene->Destroy();
    }
    for (QRTDataShadowMapping* data : _shadows.data)
        data->Release();
}

// --- Mirrors and highlight -------------------------------------------------------------------------------------------

void QRTSupport::ActivateMirroring(int on)
{
    if (on == _isMirroringAsked)
        return;
    _isMirroringAsked = on;
    UpdateMirroring();
}

/// Mirrors are asked for, or belong to the surroundings. Then the others needn't be looked for.
void QRTSupport::UpdateMirroring()
{
    const bool isWanted = _isMirroringAsked || AskEnvironment(QRTVisInfiniteEnvironmentStack::Mirroring, 0);
    if (!isWanted && _mirroring) {
        _mirroring->Destroy();
        _mirroring = nullptr;
        SetUpdatePassAlgoFlag(1);
    } else if (isWanted && !_mirroring) {
        _mirroring = QRT3DMirroring::Create(GetMain3DViewpoint());
        if (_mirroring)
            SetUpdatePassAlgoFlag(1);
    }
    if (_mirroring)
        _mirroring->SetFastUpdateMode(!_isMirroringAsked);
}

void QRTSupport::ActivateAdvancedHighlight(unsigned on, const QRTVisAdvancedHighlightData& data)
{
    if (!on)
        _highlight = nullptr;
    else if (_highlight)
        _highlight->SetData(data);
    else
        _highlight = QRTRef<QRTVisAdvancedHighlight>::Take(QRTVisAdvancedHighlight::Create(data));
    SetUpdatePassAlgoFlag(1);
}
