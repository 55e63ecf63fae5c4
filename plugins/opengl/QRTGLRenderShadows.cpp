#include "card/QRTVisuTexture.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTVisColorf.h"
#include "opengl/QRTGLContext.h"
#include "opengl/QRTGLRender.h"
#include "opengl/SupportPicture.h"
#include "renders/QRTDataShadowMapping.h"
#include "support/QRTSupport.h"

#include <algorithm>

namespace QRTInternal {

/// What lies in the shadow of a light. Nothing: it shines on nothing that is seen, or has no map.
std::optional<ShadowOverlay::Shadow> QRTGLRender::GetShadow(QRTDataShadowMapping& data) const
{
    QRTVisuTexture* const map = data.GetShadowTextureToModify();
    if (!map || data.GetNothingInLightFlag())
        return std::nullopt;
    QRTGLContext& context = *_picture->GetContext();
    const Affine toScene = _drawing->GetSceneToEye().GetMatrix().Inverse();
    const QRT4x4Matrix modelView = data.GetModelviewMatrix(), projection = data.GetProjectionMatrix();
    const Affine sceneToLight = Affine::FromRows(modelView.GetMatrix());
    const Affine lightToEye = sceneToLight.Inverse() * _drawing->GetSceneToEye().GetMatrix();
    const float* const seen = projection.GetMatrix();
    const bool isParallel = seen[15] == 1;
    int width, height;
    map->GetDimension(width, height);

    ShadowOverlay::Shadow shadow;
    std::copy_n(_drawing->GetProjection(), 16, shadow.projection.begin());
    shadow.toMap = (toScene * sceneToLight).Then(seen);
    std::ranges::copy(isParallel ? lightToEye.Turn(0, 0, 1) : lightToEye(0, 0, 0), shadow.light.begin());
    shadow.light[3] = isParallel ? 0 : 1;
    const QRTVisColor& colour = data.GetShadowColor();
    shadow.colour = {colour.Red() / 255.f, colour.Green() / 255.f, colour.Blue() / 255.f, colour.Alpha() / 255.f};
    shadow.darkness = shadow.colour[3];
    shadow.cell = 2 / std::min(seen[0], seen[5]) / static_cast<float>(width);
    shadow.map = map->Bind(&context);
    map->UnBind(&context);
    return shadow;
}

/// Once all surfaces are drawn. Edges and what stands in front of the scene keep their colours.
void QRTGLRender::BlendShadowOnScene()
{
    if (!_drawing || GetRenderMode() != Picture || !GetRenderShadowStage())
        return;
    _drawing->Flush();
    QRTGLContext& context = *_picture->GetContext();
    const bool arePictures = GetSupport()->GetShadowVersion() == QRTShadowBlended;
    for (int i = 0; QRTDataShadowMapping* const data = GetShadowMappingData(i); ++i) {
        if (arePictures && BlendPictureOfShadow(*data))
            continue;
        if (const std::optional<ShadowOverlay::Shadow> shadow = GetShadow(*data))
            context.GetShadows().Draw(_picture->GetPicture(), *shadow);
    }
}

/// One that a pass has drawn before. False: there is none, or no effect to lay it over the scene.
bool QRTGLRender::BlendPictureOfShadow(QRTDataShadowMapping& data)
{
    constexpr char Name[] = "BlendShadowMap";
    QRTVisuTexture* const picture = data.GetBlendTexture();
    QRTGraphicMaterial* const effect = picture ? data.GetBlendMaterial() : nullptr;
    if (!effect || !effect->IsShader())
        return false;
    const QRTVisColorf colour(data.GetShadowColor());
    effect->setParameterString(effect->getParameter("inputTexture"), Name, sizeof Name - 1);
    effect->setParameterColor(effect->getParameter("shadowColor"), colour.Red(), colour.Green(), colour.Blue(),
                              colour.Alpha());
    picture->DeclareToFx(Name, _picture->GetContext());
    DrawOverView(*effect);
    picture->RemoveFromFx();
    return true;
}

/// For a picture of a shadow alone the scene is drawn without colours …
void QRTGLRender::BindShaderShadowTexture()
{
    if (!_drawing || GetRenderMode() != ShadowBlending)
        return;
    QRTGLStateMachine& state = _picture->GetContext()->GetState();
    state.SetDepthTest(1);
    state.DepthMask(1);
    state.ColorMask(0, 0, 0, 0);
}

/// … and where the light doesn't reach what is seen becomes white.
void QRTGLRender::UnbindShaderShadowTexture()
{
    if (!_drawing || GetRenderMode() != ShadowBlending)
        return;
    _drawing->Flush();
    QRTDataShadowMapping* const data = GetShadowMappingData(static_cast<int>(GetWorkingShadowLightNumber()));
    std::optional<ShadowOverlay::Shadow> shadow = data ? GetShadow(*data) : std::nullopt;
    if (!shadow)
        return;
    shadow->colour = {1, 1, 1, 1};
    _picture->GetContext()->GetShadows().Draw(_picture->GetPicture(), *shadow);
}

} // namespace QRTInternal
