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
    const float* const seen = projection.GetMatrix();
    int width, height;
    map->GetDimension(width, height);

    ShadowOverlay::Shadow shadow;
    shadow.toMap = (toScene * sceneToLight).Then(seen);
    const QRTVisColor& colour = data.GetShadowColor();
    shadow.colour = {colour.Red() / 255.f, colour.Green() / 255.f, colour.Blue() / 255.f, colour.Alpha() / 255.f};
    shadow.cell = 2 / std::min(seen[0], seen[5]) / static_cast<float>(width);
    shadow.map = map->Bind(&context);
    map->UnBind(&context);
    return shadow;
}

/// Once all surfaces are drawn. Edges and what stands in front of the scene keep their colours.
void QRTGLRender::BlendShadowOnScene()
{
    const bool isPicture = GetRenderMode() == Picture;
    if (!_drawing || (!isPicture && GetRenderMode() != MirroredScene) || !GetRenderShadowStage())
        return;
    _drawing->Flush();
    const bool arePictures = isPicture && GetSupport()->GetShadowVersion() == QRTShadowBlended;
    std::vector<ShadowOverlay::Shadow> shadows;
    for (int i = 0; QRTDataShadowMapping* const data = GetShadowMappingData(i); ++i)
        if (!arePictures || !BlendPictureOfShadow(*data))
            AddShadows(i, shadows);
    DrawShadows(shadows);
    if (_picture->GetPicture().HasGlare())
        _picture->GetContext()->GetQuad().LimitGlare();
}

/// That of a light, as often as it shines in the view.
void QRTGLRender::AddShadows(int number, std::vector<ShadowOverlay::Shadow>& shadows)
{
    QRTDataShadowMapping* const data = GetShadowMappingData(number);
    std::optional<ShadowOverlay::Shadow> shadow = data ? GetShadow(*data) : std::nullopt;
    const View& view = _drawing->GetPainter().GetView();
    for (int i = 0; shadow && i < view.GetLightCount(); ++i) {
        shadow->light = i;
        if (static_cast<int>(view.lightColours[i][3]) == number + 1 && shadows.size() < ShadowOverlay::MaxShadows)
            shadows.push_back(*shadow);
    }
}

void QRTGLRender::DrawShadows(const std::vector<ShadowOverlay::Shadow>& shadows)
{
    if (!shadows.empty())
        _picture->GetContext()->GetShadows().Draw(_picture->GetPicture(), _drawing->GetProjection(),
                                                  _drawing->GetPainter().GetView(), shadows);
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
    BeginDrawDL(QRTSolids); // all that comes is drawn as they are: lit, so that it tells its normals
    _picture->GetContext()->GetState().ColorMask(0, 0, 0, 0);
}

/// … and where the light doesn't reach what is seen becomes white.
void QRTGLRender::UnbindShaderShadowTexture()
{
    if (!_drawing || GetRenderMode() != ShadowBlending)
        return;
    EndDrawDL(QRTSolids);
    std::vector<ShadowOverlay::Shadow> shadows;
    AddShadows(static_cast<int>(GetWorkingShadowLightNumber()), shadows);
    for (ShadowOverlay::Shadow& shadow : shadows) {
        const float most = shadow.colour[3];
        shadow.colour = {1, 1, 1, most};
        shadow.strength = 1 / std::max(most, 1e-6f); // it is laid over the scene by so much again
    }
    DrawShadows(shadows);
}

} // namespace QRTInternal
