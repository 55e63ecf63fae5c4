/*
 * Forwards a support's shadow requests to _shadows, which holds the settings, the lights and a map
 * for each light, and hands mirrors to _surroundings and the effect highlight to _highlight.
 * Switching shadows on or off and changing the highlight set SetUpdatePassAlgoFlag, since passes
 * come or go with them. A change of lights sets it just while shadows are on, because without
 * shadows no pass depends on the lights. A new map size or fitting makes _shadows forget its maps
 * instead.
 */
#include "card/QRTDriver.h"
#include "environments/QRTVisAdvancedHighlight.h"
#include "renders/QRTDataShadowMapping.h"
#include "support/QRTSupport.h"

#include <utility>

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
    // Any nonzero value counts as on. A request for the present state is dropped, so Begin and End
    // alternate, and so is one made while the current version isn't possible.
    if ((on != 0) == _shadows.AreOn() || !GetShadowMappingAbilityFlag(_shadows.settings.version))
        return;
    SetUpdatePassAlgoFlag(1);
    if (on) {
        _shadows.Begin(GetMain3DViewpoint());
    } else {
        _shadows.End();
        SetDefaultFxMaterial(nullptr);
    }
}

void QRTSupport::SetShadowVersion(QRTVisShadowVersion version)
{
    if (version == _shadows.settings.version || !GetShadowMappingAbilityFlag(version))
        return;
    // A running version is ended under its own number and begun again under the new one, because
    // SetShadowOnFlag checks whichever version is stored at that moment. The test above has
    // already made sure that the new one can start.
    const bool wereOn = _shadows.AreOn();
    if (wereOn)
        SetShadowOnFlag(0);
    _shadows.settings.version = version;
    if (wereOn)
        SetShadowOnFlag(1);
}

void QRTSupport::SetShadowMode(QRTVisShadowMode mode)
{
    // Off comes through here too: the shadows end first, then the default case stores the
    // automatic version, which starts nothing because they are no longer on.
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
    // The version is an index into Modes, so the table must keep the order of the version's
    // values. As unsigned, a negative value also lies past the end and reads as off.
    const unsigned version = _shadows.settings.version;
    return _shadows.AreOn() && version < std::size(Modes) ? Modes[version] : QRTShadowOff;
}

void QRTSupport::SetShadowMapSize(int size)
{
    // std::exchange stores the new size and gives back the old one, so setting the same size again
    // keeps the maps.
    if (std::exchange(_shadows.settings.mapSize, size) != size)
        _shadows.ForgetMaps();
}

void QRTSupport::SetLightViewFitting(QRTVisLightViewFittingMode mode)
{
    if (std::exchange(_shadows.settings.fitting, mode) != mode)
        _shadows.ForgetMaps();
}

void QRTSupport::GetShadowPolygonOffset(int& factor, int& units) const
{
    factor = _shadows.settings.offsetFactor;
    units = _shadows.settings.offsetUnits;
}

void QRTSupport::SetShadowPolygonOffset(int factor, int units)
{
    _shadows.settings.offsetFactor = factor;
    _shadows.settings.offsetUnits = units;
}

void QRTSupport::TakeShadowsOf(const QRTSupport& other)
{
    // The settings come before the switch, which tests the version in them. Shadows that are on
    // here stay on even if the other support has none.
    _shadows.settings = other._shadows.settings;
    if (other._shadows.AreOn())
        QRTSupport::SetShadowOnFlag(1);
    if (_shadows.AddLightsOf(other._shadows) && _shadows.AreOn())
        SetUpdatePassAlgoFlag(1);
}

// --- The lights that throw them --------------------------------------------------------------------------------------

QRTDataShadowMapping* QRTSupport::GetShadowMappingData(int i) const
{
    return _shadows.GetMap(i);
}

QRT3DLightSourceRep* QRTSupport::GetShadowingLight(int i) const
{
    const QRTDataShadowMapping* const map = _shadows.GetMap(i);
    return map ? map->GetLightSource() : nullptr;
}

void QRTSupport::AddShadowingLight(QRT3DLightSourceRep* light)
{
    if (_shadows.AddLight(light) && _shadows.AreOn())
        SetUpdatePassAlgoFlag(1);
}

void QRTSupport::SetShadowingLight(QRT3DLightSourceRep* light)
{
    if (_shadows.SetLight(light) && _shadows.AreOn())
        SetUpdatePassAlgoFlag(1);
}

void QRTSupport::RemoveShadowingLight(QRT3DLightSourceRep* light)
{
    if (_shadows.RemoveLight(light) && _shadows.AreOn())
        SetUpdatePassAlgoFlag(1);
}

void QRTSupport::UpdateLightShadowData(QRTDataShadowMapping* data)
{
    _shadows.SetMap(data);
}

// --- Mirrors and highlight -------------------------------------------------------------------------------------------

void QRTSupport::ActivateMirroring(int on)
{
    _surroundings.ShowMirrors(on);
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
