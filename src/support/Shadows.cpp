/*
 * Keeps one shadow map per light and, while shadows are on, a bag that holds what throws them.
 * Lights can change whether shadows are on or off, since Begin and End leave the list of maps
 * alone. Maps whose light has ended stay in the list until another light is added.
 */
#include "support/Shadows.h"

#include "renders/QRTDataShadowMapping.h"
#include "reps3d/QRT3DBagRepWithBox.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>

using namespace QRTInternal;

Shadows::Shadows() = default;

Shadows::~Shadows()
{
    EndScene();
}

// --- On and off ------------------------------------------------------------------------------------------------------

void Shadows::Begin(const QRT3DViewpoint* viewpoint)
{
    // Shadows count as on even without a viewpoint; a later call can then still supply the scene.
    // Once there is one, it is kept.
    _areOn = true;
    if (_scene || !viewpoint)
        return;
    _scene = QRT3DBagRepWithBox::CreateRep();
    _scene->AddChild(viewpoint->GetBag());
}

void Shadows::End()
{
    _areOn = false;
    for (const auto& map : _maps)
        map->SetShadowTexture(nullptr);
    EndScene();
}

void Shadows::ForgetMaps()
{
    if (_scene)
        _scene->SetBoundingBox(nullptr);
}

void Shadows::EndScene()
{
    if (!_scene)
        return;
    // The child is the viewpoint's own bag, so it is taken out before the outer one is destroyed.
    _scene->Empty();
    _scene->Destroy();
    _scene = nullptr;
}

// --- The lights that throw them --------------------------------------------------------------------------------------

static auto IsOf(const QRT3DLightSourceRep* light)
{
    return [light](const auto& map) { return map->GetLightSource() == light; };
}

bool Shadows::HasLight(const QRT3DLightSourceRep* light) const
{
    return std::ranges::any_of(_maps, IsOf(light));
}

bool Shadows::AddLight(QRT3DLightSourceRep* light)
{
    if (!light || HasLight(light))
        return false;
    std::erase_if(_maps, IsOf(nullptr)); // theirs have ended
    _maps.push_back(QRTMake<QRTDataShadowMapping>(light));
    return true;
}

bool Shadows::SetLight(QRT3DLightSourceRep* light)
{
    // With lights A and B, setting A changes nothing and B stays.
    if (!light || HasLight(light))
        return false;
    _maps.clear();
    return AddLight(light);
}

bool Shadows::RemoveLight(const QRT3DLightSourceRep* light)
{
    // Null is refused, as it would match the maps whose light has ended.
    return light && std::erase_if(_maps, IsOf(light)) > 0;
}

void Shadows::SetMap(QRTDataShadowMapping* map)
{
    const QRT3DLightSourceRep* const light = map ? map->GetLightSource() : nullptr;
    if (!light || !HasLight(light))
        return;
    // Adding comes first and skips a map already listed, so exactly one map of the light remains.
    if (std::ranges::find(_maps, map, &QRTRef<QRTDataShadowMapping>::Get) == _maps.end())
        _maps.emplace_back(map);
    std::erase_if(_maps, [&](const auto& other) { return other != map && IsOf(light)(other); });
}

QRTDataShadowMapping* Shadows::GetMap(int i) const
{
    return 0 <= i && i < std::ssize(_maps) ? _maps[i].Get() : nullptr;
}

bool Shadows::AddLightsOf(const Shadows& other)
{
    bool isChange = false;
    for (const auto& map : other._maps)
        if (AddLight(map->GetLightSource())) {
            // AddLight appends, so the last map is the new one. Lights already here keep their own
            // settings.
            _maps.back()->TakeSettingsOf(*map);
            isChange = true;
        }
    return isChange;
}
