/*
 * Keeps what the shadows of one light need: the light and its last recorded state, the shadow
 * maps, optional companions for mirrors and for finer maps, and the material for blending.
 * RecordLightPosition stores the state of the light, and GetLightModificationFlag compares the
 * present one with it. Settings pass from this object to a companion each time that it is switched
 * on.
 */
#include "renders/QRTDataShadowMapping.h"

#include "card/QRTVisuTexture.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTVisMaterialServices.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "system/As.h"
#include "system/QRTString.h"

#include <algorithm>
#include <utility>

QRTDataShadowMapping::QRTDataShadowMapping(QRT3DLightSourceRep* light) : _light(light), _maps(1) {}

QRTDataShadowMapping::~QRTDataShadowMapping()
{
    if (_debugRep)
        _debugRep->Destroy();
}

// --- The light -------------------------------------------------------------------------------------------------------

void QRTDataShadowMapping::SetLightSource(QRT3DLightSourceRep* light)
{
    if (light)
        _light = light;
}

QRT3DLightSourceRep* QRTDataShadowMapping::GetLightSource() const
{
    return QRTInternal::As<QRT3DLightSourceRep>(_light.GiveRep());
}

std::optional<QRTDataShadowMapping::Light> QRTDataShadowMapping::ReadLight() const
{
    const QRT3DLightSourceRep* const rep = GetLightSource();
    if (!rep)
        return std::nullopt;
    Light light;
    rep->GetLocationParameters(light.position, light.direction);
    rep->GetSpotLightParameters(light.cutOffAngle, light.exponent);
    rep->GetType(light.type);
    rep->GetMode(light.mode);
    return light;
}

void QRTDataShadowMapping::RecordLightPosition()
{
    // If the light is gone, the last record stays.
    if (const std::optional<Light> light = ReadLight())
        _recorded = light;
}

int QRTDataShadowMapping::GetLightModificationFlag() const
{
    const std::optional<Light> light = ReadLight();
    // An empty record differs from any light, so the answer is 1 before the first recording.
    // Without a light it is 0.
    return light && light != _recorded;
}

void QRTDataShadowMapping::TakeSettingsOf(const QRTDataShadowMapping& other)
{
    _fitting = other._fitting;
    _near = other._near;
    _color = other._color;
}

QRTVisLightViewFittingMode QRTDataShadowMapping::GetLightViewFitting() const
{
    // The member itself keeps the sphere, and TakeSettingsOf passes it on unchanged.
    return _fitting == QRTFitSphereOfScene ? QRTFitBoxOfScene : _fitting;
}

// --- Textures --------------------------------------------------------------------------------------------------------

void QRTDataShadowMapping::SetMaps(std::vector<Map> maps)
{
    _maps = std::move(maps);
    // One map remains even if the vector given is empty.
    _maps.resize(std::max<std::size_t>(_maps.size(), 1));
}

int QRTDataShadowMapping::CountMaps() const
{
    // Entries without a texture do not count. Those of the finer ones are added, those for mirrors
    // are not.
    const auto own = std::ranges::count_if(_maps, [](const Map& map) { return map.texture.Get() != nullptr; });
    return static_cast<int>(own) + (_finerOnes ? _finerOnes->CountMaps() : 0);
}

void QRTDataShadowMapping::SetOthers(QRTRef<QRTDataShadowMapping>& others, bool on) const
{
    // A companion that exists is kept and gets the settings again; a new one starts with the
    // present light.
    if (!on)
        others = nullptr;
    else if (!others)
        others = QRTMake<QRTDataShadowMapping>(GetLightSource());
    if (others)
        others->TakeSettingsOf(*this);
}

void QRTDataShadowMapping::SetOthersForMirrors(bool on)
{
    SetOthers(_forMirrors, on);
}

void QRTDataShadowMapping::SetFinerOnes(bool on)
{
    SetOthers(_finerOnes, on);
}

void QRTDataShadowMapping::SetShadowTexture(QRTVisuTexture* map)
{
    // The given map stands alone: companions, further maps and the scene are dropped.
    _forMirrors = _finerOnes = nullptr;
    _maps.resize(1);
    _maps[0].texture = QRTRef(map);
    _scene.reset();
}

void QRTDataShadowMapping::SetBlendTexture(QRTVisuTexture* picture)
{
    _blendTexture = QRTRef(picture);
}

QRTGraphicMaterial* QRTDataShadowMapping::GetBlendMaterial()
{
    // Made on first use and then kept, so that the shader is not generated at each call.
    if (!_blendMaterial.Get()) {
        _blendMaterial = QRTInternal::HeldMaterial(new QRTGraphicMaterial);
        QRTString file = "cg\\blendShadowMap.fx";
        QRTVisMaterialServices::FindShaderFullPath(file); // else the name stays as it is
        _blendMaterial.Get()->setShaderFileName(file);
        _blendMaterial.Get()->GenerateShader();
    }
    return _blendMaterial.Get();
}

void QRTDataShadowMapping::CreateShadowMappingDebugRep()
{
    // The old rep has to be destroyed first, since the pointer to it is overwritten next.
    if (_debugRep)
        _debugRep->Destroy();
    _debugRep = new QRT3DBagRep;
}
