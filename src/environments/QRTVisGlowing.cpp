/*
 * Holds the glow effect with one texture and one size for each of the two kinds. A frame sets the
 * textures, draws between Bind and UnBind, and lets go of the textures with CleanAfterDraw.
 */
#include "environments/QRTVisGlowing.h"

#include "card/QRTVisuTexture.h"
#include "looks/QRTVisEffectResourceCache.h"

using namespace QRTInternal;

QRTVisGlowing* QRTVisGlowing::Create(const QRTVisGlowingData& data)
{
    return new QRTVisGlowing(data);
}

// The sizes are copied because SetEffectSize may change them, while `_data` is const.
QRTVisGlowing::QRTVisGlowing(const QRTVisGlowingData& data)
    : _data(data), _sizes{data._effectSizeOnScene, data._effectSizeOnBackground}
{
    QRTVisEffectResourceCache::AddUser();
    _effect = HeldMaterial::Take(QRTVisEffectResourceCache::GetInstance()->GetShader("Glow.fx", 1));
}

QRTVisGlowing::~QRTVisGlowing()
{
    // Members are destroyed only after this body, so the effect must be released here to go before
    // RemoveUser.
    _effect = {};
    QRTVisEffectResourceCache::RemoveUser();
}

void QRTVisGlowing::SetVisuTexture(QRTVisuTexture* texture, unsigned kind)
{
    _maps[kind != 0] = QRTRef(texture);
}

void QRTVisGlowing::CleanAfterDraw()
{
    for (QRTRef<QRTVisuTexture>& map : _maps)
        map = nullptr;
}

int QRTVisGlowing::Bind(QRTVisuContext* context, unsigned kind)
{
    QRTVisuTexture* const map = GetVisuTexture(kind);
    // Nothing is bound yet when this returns 0. UnBind doesn't look at the activation, so call it
    // only after a 1.
    if (!_effect || !map || !(kind ? _data._activationOnBackground : _data._activationOnScene))
        return 0;
    // The length leaves out the final zero: sizeof gives 15 for these 14 characters.
    _effect->setParameterString(_effect->getParameter("inputTexture"), TextureName, sizeof TextureName - 1);
    map->Bind(context);
    map->DeclareToFx(TextureName, context);
    _effect->setParameterFloat(_effect->getParameter("effectSize"), GetEffectSize(kind));
    _effect->setParameterFloat(_effect->getParameter("effectStrenght"),
                               kind ? _data._effectCoefOnBackground : _data._effectCoefOnScene);
    return 1;
}

void QRTVisGlowing::UnBind(QRTVisuContext* context, unsigned kind)
{
    QRTVisuTexture* const map = GetVisuTexture(kind);
    if (!_effect || !map)
        return;
    map->UnBind(context);
    map->RemoveFromFx();
    _effect->setParameterString(_effect->getParameter("inputTexture"), "", 0);
}
