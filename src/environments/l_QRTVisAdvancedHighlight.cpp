/*
 * Holds the shader and the settings of a highlight effect and binds them, with a texture set from
 * outside, around a drawing step. SetVisuTexture comes first, then Bind, UnBind and
 * CleanAfterDraw. Without the shader or the texture, Bind answers 0 and changes nothing.
 */
#include "environments/l_QRTVisAdvancedHighlight.h"

#include "card/QRTVisuTexture.h"
#include "looks/QRTVisColorf.h"
#include "looks/QRTVisEffectResourceCache.h"

using namespace QRTInternal;

l_QRTVisAdvancedHighlight* l_QRTVisAdvancedHighlight::Create(const QRTVisAdvancedHighlightData& data)
{
    return new l_QRTVisAdvancedHighlight(data);
}

l_QRTVisAdvancedHighlight::l_QRTVisAdvancedHighlight(const QRTVisAdvancedHighlightData& data) : _data(data)
{
    QRTVisEffectResourceCache::AddUser();
    _effect = HeldMaterial::Take(QRTVisEffectResourceCache::GetInstance()->GetShader("AdvancedHighlight.fx", 1));
}

l_QRTVisAdvancedHighlight::~l_QRTVisAdvancedHighlight()
{
    // Let go here by hand, because members are destroyed only after this body and the material
    // would otherwise outlast the RemoveUser call.
    _effect = {};
    QRTVisEffectResourceCache::RemoveUser();
}

int l_QRTVisAdvancedHighlight::ReplacesUsual() const
{
    // If the shader couldn't be had, this answers 0 and the usual highlight stays, whatever the
    // data ask for.
    return _data._isDrawn && !_data._withUsual && _effect && _effect->IsShader();
}

void l_QRTVisAdvancedHighlight::SetVisuTexture(QRTVisuTexture* texture)
{
    _map = QRTRef(texture);
}

void l_QRTVisAdvancedHighlight::CleanAfterDraw()
{
    _map = nullptr;
}

int l_QRTVisAdvancedHighlight::Bind(float, float, float, float, QRTVisuContext* context)
{
    if (!_effect || !_map)
        return 0;
    // The length leaves out the closing null: the array has 25 characters, 24 are passed.
    _effect->setParameterString(_effect->getParameter("inputTexture"), TextureName, sizeof TextureName - 1);
    _map->Bind(context);
    _map->DeclareToFx(TextureName, context);
    const auto setColor = [&](const char* name, const QRTVisColor& given) {
        const QRTVisColorf color(given);
        _effect->setParameterColor(_effect->getParameter(name), color.Red(), color.Green(), color.Blue(),
                                   color.Alpha());
    };
    const auto set = [&](const char* name, float value) {
        _effect->setParameterFloat(_effect->getParameter(name), value);
    };
    setColor("outlineColor", _data._outlineColor);
    setColor("haloColor", _data._haloColor);
    setColor("scanEffectColor", _data._scanEffectColor);
    set("haloIntensity", _data._haloIntensity);
    set("haloSize", _data._haloSize);
    set("scanEffectIntensity", _data._scanEffectIntensity);
    return 1;
}

void l_QRTVisAdvancedHighlight::UnBind(QRTVisuContext* context)
{
    // The same test as in Bind, so CleanAfterDraw must come after this call; with the texture gone
    // nothing would be unbound.
    if (!_effect || !_map)
        return;
    _map->UnBind(context);
    _map->RemoveFromFx();
    _effect->setParameterString(_effect->getParameter("inputTexture"), "", 0);
}
