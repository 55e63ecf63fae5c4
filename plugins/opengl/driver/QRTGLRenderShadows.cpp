#include "card/QRTVisuTexture.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTVisColorf.h"
#include "opengl/driver/QRTGLContext.h"
#include "opengl/driver/QRTGLRender.h"
#include "opengl/driver/SupportPicture.h"
#include "renders/QRTDataShadowMapping.h"
#include "support/QRTSupport.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

/// What lies in the shadow of a light of the view. Nothing: it shines on nothing that is seen, or has no map.
std::optional<ShadowOverlay::Shadow> QRTGLRender::GetShadow(const QRTDataShadowMapping& data, int light) const
{
    // The one that was made from where this light stands
    const View& view = _drawing->GetPainter().GetView();
    const WayToEye& toEye = _drawing->GetSceneToEye();
    const auto getDistance = [&](const QRTDataShadowMapping::Map& map) {
        const View::Four &place = view.lightPlaces[light], &axis = view.lightCones[light];
        const QRTMathPointf& from = map.position;
        const std::array<float, 3> way = toEye.Turn(map.direction.x, map.direction.y, map.direction.z),
                                   stands = place[3] == 0 ? way : toEye(from.x, from.y, from.z);
        float sum = 0;
        for (std::size_t i = 0; i < 3; ++i)
            sum += std::pow(place[i] - stands[i], 2.f) + std::pow(axis[i] - way[i], 2.f);
        return sum;
    };
    const QRTDataShadowMapping::Map& map = *std::ranges::min_element(data.GetMaps(), {}, getDistance);
    if (!map.texture || data.GetNothingInLightFlag())
        return std::nullopt;
    QRTGLContext& context = *_picture->GetContext();
    const Affine toScene = toEye.GetMatrix().Inverse(), sceneToLight = Affine::FromRows(map.modelView.GetMatrix());
    const float* const seen = map.projection.GetMatrix();
    int width, height;
    map.texture->GetDimension(width, height);

    ShadowOverlay::Shadow shadow;
    shadow.light = light;
    shadow.toMap = (toScene * sceneToLight).Then(seen);
    if (map.isAllAround) {
        width /= QRTDataShadowMapping::Columns;
        shadow.around = {seen[0], -seen[10], seen[14]};
    }
    const QRTVisColor& colour = data.GetShadowColor();
    shadow.colour = {colour.Red() / 255.f, colour.Green() / 255.f, colour.Blue() / 255.f, colour.Alpha() / 255.f};
    shadow.cell = 2 / std::min(seen[0], seen[5]) / static_cast<float>(width);
    shadow.map = map.texture->Bind(&context);
    map.texture->UnBind(&context);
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
    std::vector<ShadowOverlay::Shadow> shadows, all;
    for (int i = 0; QRTDataShadowMapping* const data = GetShadowMappingData(i); ++i) {
        AddShadows(i, all);
        if (!arePictures || !BlendPictureOfShadow(*data))
            AddShadows(i, shadows);
    }
    DrawShadows(shadows);
    ShadeSurfaces(all);
    _drawing->GetRules().keepsGlare = false;
    if (_picture->GetPicture().HasGlare())
        _picture->GetContext()->GetQuad().LimitGlare();
}

/// That of a light, as often as it shines in the view.
void QRTGLRender::AddShadows(int number, std::vector<ShadowOverlay::Shadow>& shadows)
{
    const QRTDataShadowMapping* const data = GetShadowMappingData(number);
    const View& view = _drawing->GetPainter().GetView();
    for (int i = 0; data && i < view.lightCount && shadows.size() < QRTMostShadows; ++i)
        if (static_cast<int>(view.lightColours[i][3]) == number + 1)
            if (std::optional<ShadowOverlay::Shadow> shadow = GetShadow(*data, i)) {
                const QRTDataShadowMapping* const finer = data->GetFinerOnes();
                std::optional<ShadowOverlay::Shadow> near = finer ? GetShadow(*finer, i) : std::nullopt;
                if (near && shadows.size() + 1 < QRTMostShadows) {
                    near->part = ShadowOverlay::NearEye;
                    shadow->part = ShadowOverlay::Beyond;
                    shadows.push_back(*near);
                }
                shadows.push_back(*shadow);
            }
}

void QRTGLRender::DrawShadows(const std::vector<ShadowOverlay::Shadow>& shadows)
{
    if (!shadows.empty())
        _picture->GetContext()->GetShadows().Draw(_picture->GetPicture(), _drawing->GetProjection(),
                                                  _drawing->GetPainter().GetView(), shadows);
}

/// What blends comes later, and looks them up as it is lit. Its programs read other textures, too: for the last ones there may be no
/// room.
void QRTGLRender::ShadeSurfaces(std::span<const ShadowOverlay::Shadow> shadows)
{
    constexpr std::size_t Most = 8;
    shadows = shadows.first(std::min(shadows.size(), Most));
    _picture->GetContext()->GetShadows().Bind(shadows);
    _drawing->GetRules().shadowsOnSurfaces = static_cast<int>(shadows.size());
}

/// Once the lamps are known: surfaces glow only by the shine that reaches them.
void QRTGLRender::ShadeGlow()
{
    std::vector<ShadowOverlay::Shadow> shadows;
    for (int i = 0; GetShadowMappingData(i); ++i)
        AddShadows(i, shadows);
    ShadeSurfaces(shadows);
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
