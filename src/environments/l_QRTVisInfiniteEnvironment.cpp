/*
 * Turns an ambiance into lights, planes, shading, glow and backgrounds, and lays its look over a
 * support for as long as it is attached. Attach saves the values of the support before it replaces
 * them, and Detach gives them back, except for view settings that were changed meanwhile. In
 * between, the setters for background, ambient light and material write to the saved values, so
 * that Detach hands out the latest ones. For each frame, an update record carries the values for
 * ground and shade from one step to the next.
 */
#include "environments/l_QRTVisInfiniteEnvironment.h"

#include "environments/BuildBackgrounds.h"
#include "environments/QRTVisInfiniteEnvUpdateData.h"
#include "frames/QRTFrameData.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTVisEffectResourceCache.h"
#include "primitives3d/QRT3DLightSourceGP.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <utility>

using namespace QRTInternal;

// Goes through the main 3D viewpoints in the order of the support's list. Saved views are matched
// to viewpoints by that order alone, so reading and writing both go through here. Is3D has to be
// asked before the cast.
template <class Use>
static void ForEachMainView(const QRTSupport& support, Use use)
{
    for (QRTViewpoint* const viewpoint : support.GetListOfViewpoint())
        if (viewpoint->Is3D() && static_cast<QRT3DViewpoint*>(viewpoint)->IsMain3DViewpoint())
            use(static_cast<QRT3DViewpoint&>(*viewpoint));
}

// --- Life ------------------------------------------------------------------------------------------------------------

l_QRTVisInfiniteEnvironment* l_QRTVisInfiniteEnvironment::Create(const Ambiance& ambiance, QRTSupport& support,
                                                                 l_QRTVisInfiniteEnvironment* previous)
{
    auto* const letter = new l_QRTVisInfiniteEnvironment;
    // The ground of the previous environment is only handed to the new plane as a model; it still
    // belongs to the previous one, which destroys it.
    letter->Build(ambiance, support, previous ? previous->_planes[0] : nullptr);
    return letter;
}

l_QRTVisInfiniteEnvironment::l_QRTVisInfiniteEnvironment() : _decorations(new QRT3DBagRep)
{
    QRTVisEffectResourceCache::AddUser();
}

l_QRTVisInfiniteEnvironment::~l_QRTVisInfiniteEnvironment()
{
    for (QRTVisInfiniteBackground* const background : _backgrounds)
        background->Release();
    for (QRTVisInfinitePlane* const plane : _planes)
        if (plane)
            plane->Destroy();
    _lights.clear();
    _decorations->Destroy();
    QRTVisEffectResourceCache::RemoveUser();
}

void l_QRTVisInfiniteEnvironment::Build(const Ambiance& ambiance, const QRTSupport& support,
                                        const QRTVisInfinitePlane* formerGround)
{
    _imposesProjection = ambiance.imposesProjection;
    _imposesGravity = ambiance.imposesGravity;
    _replacesLights = ambiance.replacesLights;
    _replacesBackground = ambiance.replacesBackground;
    // Without an active plane the vertical is the z axis. GetViewsToLeave later compares with this
    // view to tell imposed values from chosen ones.
    _view = {ambiance.projection, ambiance.gravity ? QRTGravityNearest : QRTGravityOff,
             ambiance.plane._activation ? ambiance.plane._normal : QRTMathDirectionf(0, 0, 1)};

    // Miner lamps wait for BuildFurtherLights. Added here, they would count in the automatic
    // ambient colour and in the main direction of the light.
    for (const QRTVisLightEnvExtendedData& light : ambiance.lights)
        if (light.type != QRTVisMinerLamp)
            AddLight(light, ambiance.plane, true);
    // The backgrounds are blended in their given order into one colour; a sky counts with the
    // colour of its skyline.
    for (const QRTVisBackgroundEnvExtendedData& background : ambiance.backgrounds)
        BlendBackground(
            QRTVisColorf(background.type == QRTVisSkyBackground ? background.sky._skyLineCol : background._color));
    // Needs the lights and the background colour from above, as the automatic colour is made of
    // both. The ground is blended in later and has no part in it.
    BuildAmbientLight(ambiance, support);

    if (ambiance.plane._activation) {
        const bool isShaded = ambiance.illumination.HasOcclusion() && ambiance.illumination.occlusion._usePlane;
        QRTVisPlaneEnvExtendedData ground = ambiance.plane;
        // The ground loses its own grid as soon as the ambiance has a separate grid plane, even
        // one that isn't activated.
        ground._gridActivation = ground._gridActivation && !ambiance.gridPlane;
        _planes[0] = QRTVisInfinitePlane::Create(ground, _lights, _ambientColor, isShaded, formerGround);
    }
    if (ambiance.gridPlane && ambiance.gridPlane->_activation)
        _planes[1] = QRTVisInfinitePlane::Create(*ambiance.gridPlane, _lights, _ambientColor, 0, nullptr);

    if (ambiance.glow._activationOnBackground || ambiance.glow._activationOnScene)
        _glow = QRTRef<QRTVisGlowing>::Take(QRTVisGlowing::Create(ambiance.glow));
    if (ambiance.illumination.HasOcclusion() && ambiance.illumination._coef > 0) {
        const QRTVisSSAOGIEnvData& shade = ambiance.illumination.occlusion;
        _stillShade = QRTRef<QRTVisSSAO>::Take(QRTVisSSAO::Create(shade));
        // The still shade must exist by now, since the moving one is created with it.
        // UpdateFromFrameData chooses between the two.
        _movingShade = QRTRef<QRTVisSSAO>::Take(QRTVisSSAO::Create(
            shade, support.GetLetter()->GetDynamicRenderingQuality().ambientOcclusion, _stillShade.Get()));
    }
    // Comes after the planes because it may scale _ambientColor, and they are created with the
    // unscaled colour.
    BuildFurtherLights(ambiance);
    BuildBackgrounds(ambiance);
}

// --- Lights ----------------------------------------------------------------------------------------------------------

void l_QRTVisInfiniteEnvironment::AddLight(const QRTVisLightEnvExtendedData& light, const QRTVisPlaneEnvData& ground,
                                           bool isFixedToScene)
{
    _lights.push_back(
        QRTRef<QRTVisInfiniteLight>::Take(QRTVisInfiniteLight::Create(light, ground, *_decorations, isFixedToScene)));
    // Bare pointers in the same order as _lights, which keeps the lights alive.
    _lentLights.Append(_lights.back().Get());
}

/// Light that comes from everywhere takes its colour from the background, unless it has one of its own.
void l_QRTVisInfiniteEnvironment::BuildAmbientLight(const Ambiance& ambiance, const QRTSupport& support)
{
    const QRTVisGlobalIlluminationEnvExtendedData& light = ambiance.illumination;
    _replacesAmbient = light._activation && light.type != QRTVisNoGI;
    // The colour is still needed for the planes, but Attach won't write it to the support in this
    // case.
    if (!_replacesAmbient) {
        float red, green, blue;
        support.GetGlobalAmbientLight(&red, &green, &blue);
        _ambientColor = QRTVisColorf(red, green, blue, 1);
        return;
    }
    _ambientColor = QRTVisColorf(0, 0, 0, 1);
    // Black here isn't the same as no replacement: the ambient light of the support is then
    // replaced by black.
    if (light._coef <= 0)
        return;
    if (!light._automaticColor) {
        _ambientColor = QRTVisColorf(light._color) * light._coef;
        return;
    }
    // A light of luminance 1 and visibility 1 gives a brightness of 0.5. With a coefficient of 0.4
    // and a background component of 0.5, the result is (0.3 + 0.5) * 0.2 = 0.16. The 0.3 leaves
    // some light even before a black background.
    float brightness = 0;
    for (const auto& built : _lights)
        brightness += QRTVisColorf(built->GetColor()).Luminance() * 0.5f * built->GetVisibility();
    _ambientColor = (QRTVisColorf(0.3f, 0.3f, 0.3f, 1) + _backgroundColor) * (brightness * light._coef);
}

/// Further lights stand in for what surfaces throw back; lamps move with the eye.
void l_QRTVisInfiniteEnvironment::BuildFurtherLights(const Ambiance& ambiance)
{
    const QRTVisGlobalIlluminationEnvExtendedData& illumination = ambiance.illumination;
    if (illumination._activation && illumination._coef > 0 && illumination.type == QRTVisFacticeLightsGI) {
        const auto add = [&](const QRTMathDirectionf& direction, float share, bool isFixedToScene) {
            QRTVisLightEnvExtendedData light;
            light._influencedByPlane = light._shadowActivation = 0;
            light._direction = direction;
            light._kDiff = 1;
            light._kSpec = 0; // only what shines itself is seen in surfaces
            light._color = QRTVisColor(_ambientColor * share);
            AddLight(light, ambiance.plane, isFixedToScene);
        };
        if (illumination.lights._kAmbLight > 0 && !_lights.empty()) {
            // The directions are weighted by intensity and the new light shines against their sum.
            // Equal lights along (1, 0, 0) and (0, 0, -1) give one along (-1, 0, 1).
            QRTMathVectorf sum;
            for (const auto& light : _lights)
                sum += light->GetIntensity() * QRTMathVectorf(light->GetDirection());
            // Lights that cancel each other out leave no direction to turn around, so nothing is
            // added.
            if (sum.SquaredLength() > 0)
                add(QRTMathDirectionf(-sum), illumination.lights._kAmbLight, true);
        }
        if (illumination.lights._kAmbEye > 0)
            add({0, 0, -1}, illumination.lights._kAmbEye, false);
        // Only now, because the lights above take their colour from the unscaled value. From an
        // ambient 0.2, with _kAmbLight 0.5 and _kAmb 0.6, the light gets 0.1 and 0.12 remains as
        // ambient.
        _ambientColor *= illumination.lights._kAmb;
    }
    for (const QRTVisLightEnvExtendedData& light : ambiance.lights)
        if (light.type == QRTVisMinerLamp)
            AddLight(light, ambiance.plane, false);
}

int l_QRTVisInfiniteEnvironment::IsOverloadedLight(const QRT3DLightSourceGP& light) const
{
    constexpr unsigned OfApplication = 1;
    // Lights of other modes are never overridden, nor is any light while this environment is
    // inactive.
    return _isActive && _replacesLights && light.GetApplicativeMode() == OfApplication;
}

// --- Backgrounds -----------------------------------------------------------------------------------------------------

void l_QRTVisInfiniteEnvironment::BlendBackground(const QRTVisColorf& color)
{
    // Alpha is weighted like the colours. Red 0.8 with alpha 0.25 over red 0.4 with alpha 1 gives
    // red 0.75 * 0.4 + 0.25 * 0.8 = 0.5 and alpha 0.75 + 0.0625 = 0.8125. An alpha of 1 replaces
    // the former colour altogether.
    const float share = color.Alpha(), rest = 1 - share;
    const QRTVisColorf& former = _backgroundColor;
    if (share == 0 && former.Alpha() == 0) { // of a picture that will lie on paper of that colour
        _backgroundColor = color;
        return;
    }
    _backgroundColor =
        QRTVisColorf(rest * former.Red() + share * color.Red(), rest * former.Green() + share * color.Green(),
                     rest * former.Blue() + share * color.Blue(), rest * former.Alpha() + share * share);
}

void l_QRTVisInfiniteEnvironment::AddBackground(QRTVisInfiniteBackground* background, unsigned priority)
{
    // A builder may have nothing to show for its data; such a result is skipped.
    if (!background)
        return;
    background->SetPriority(priority);
    int place = _backgrounds.Size();
    // Appended just to make room; the loop then moves higher priorities up by one. Equal ones keep
    // the order in which they came: 3 added to 1, 3, 4 lands between the old 3 and the 4.
    _backgrounds.Append(background);
    for (; place > 0 && _backgrounds[place - 1]->GetPriority() > priority; --place)
        _backgrounds.Replace(place, _backgrounds[place - 1]);
    _backgrounds.Replace(place, background);
}

void l_QRTVisInfiniteEnvironment::BuildBackgrounds(const Ambiance& ambiance)
{
    constexpr unsigned OfSuns = 1, OfGround = 3, OfInstallation = 4;
    const QRTMathVectorf up(ambiance.plane._normal);
    for (const QRTVisBackgroundEnvExtendedData& background : ambiance.backgrounds)
        AddBackground(BuildBackground(background, up), background.GetLayer());
    for (const QRTVisLightEnvExtendedData& light : ambiance.lights)
        AddBackground(BuildLightBackground(light, ambiance.plane), OfSuns);
    if (_planes[0] && ambiance.plane._backgroundGeneration) {
        // Only a fully opaque ground cuts off what lies in its layer or beneath; through a
        // translucent one they stay visible. This runs before the ground's own background is
        // added, so that one isn't cut.
        for (QRTVisInfiniteBackground* const background : _backgrounds)
            if (background->GetPriority() <= OfGround && _planes[0]->GetPlaneColor(1).Alpha() >= 1)
                background->EndAtHorizon(up);
        AddBackground(BuildGroundBackground(*_planes[0], ambiance.plane), OfGround);
        // Blended before the glow is looked at, so the choice between dark and light images takes
        // the ground into account.
        BlendBackground(_planes[0]->GetPlaneColor(1));
    }
    if (_glow) { // an installation may mark what glows, with images all around
        const bool isDark = _backgroundColor.Luminance() < 0.4f;
        QRTVisBackgroundEnvExtendedData marks({}, QRTVisTexturedBackground);
        // Fills entries 2 to 5 and leaves the first two as they are.
        std::fill_n(marks.files._textureFiles + 2, 4, isDark ? "vis_prototype_dark.png" : "vis_prototype.png");
        AddBackground(BuildBackground(marks, up), OfInstallation);
    }
}

// --- On its support --------------------------------------------------------------------------------------------------

bool l_QRTVisInfiniteEnvironment::View::operator==(const View& other) const
{
    return projection == other.projection && gravity == other.gravity &&
           QRTMathVectorf(vertical) == QRTMathVectorf(other.vertical);
}

/// Near and far planes stay as the view has them.
void l_QRTVisInfiniteEnvironment::SetView(QRT3DViewpoint& viewpoint, const View& view) const
{
    if (_imposesProjection) {
        float nearDistance, farDistance;
        const int mode = viewpoint.GetClippingMode();
        viewpoint.GetClippingValue(&nearDistance, &farDistance);
        viewpoint.SetProjectionType(view.projection);
        viewpoint.SetClippingMode(mode);
        viewpoint.SetClippingValue(nearDistance, farDistance);
    }
    if (_imposesGravity) {
        viewpoint.SetGravityMode(view.gravity);
        viewpoint.SetGravityDirection(view.vertical);
    }
}

/// Those that came later stay as they are.
void l_QRTVisInfiniteEnvironment::SetViews(const QRTSupport& support, const std::vector<View>& views) const
{
    auto view = views.begin();
    if (_changesViews)
        ForEachMainView(support, [&](QRT3DViewpoint& viewpoint) {
            // The iterator moves on with each viewpoint, so the first view goes to the first main
            // viewpoint and so on; surplus views are ignored.
            if (view != views.end())
                SetView(viewpoint, *view++);
        });
}

std::vector<l_QRTVisInfiniteEnvironment::View> l_QRTVisInfiniteEnvironment::GetViews(const QRTSupport& support) const
{
    std::vector<View> views;
    ForEachMainView(support, [&](const QRT3DViewpoint& view) {
        views.push_back({view.GetProjectionType(), view.GetGravityMode(), view.GetGravityDirection()});
    });
    return views;
}

void l_QRTVisInfiniteEnvironment::KeepViews(QRTSupport& support, const l_QRTVisInfiniteEnvironment& former,
                                            const std::vector<View>& views)
{
    // If both environments impose the same, the former one's saved views are taken over, and
    // Detach goes back to what was there before either. Call it after Attach, which would
    // overwrite _saved.views.
    if (_imposesProjection != former._imposesProjection || _imposesGravity != former._imposesGravity ||
        !(_view == former._view))
        return;
    SetViews(support, views);
    _saved.views = former._saved.views;
}

void l_QRTVisInfiniteEnvironment::SaveProperties(QRTSupport& support)
{
    // Has to run before anything on the support is replaced, or the environment's own values would
    // be saved as the former ones.
    _saved.views = GetViews(support);
    float red, green, blue;
    _saved.isAmbientOn = support.IsAmbientActivated();
    support.SetAmbientActivation(1); // or it answers black
    support.GetGlobalAmbientLight(&red, &green, &blue);
    support.SetAmbientActivation(_saved.isAmbientOn);
    _saved.ambient = QRTVisColorf(red, green, blue, 1);
    support.GetBackgroundColor(&red, &green, &blue);
    _saved.background = QRTVisColorf(red, green, blue, 1);
    _saved.material = HeldMaterial(support.GetGraphicMaterial());
}

/// The copy of a support has what the other letter gave that, which may be older, and gives back what the other one will.
void l_QRTVisInfiniteEnvironment::Attach(QRTSupport& support, const l_QRTVisInfiniteEnvironment* like)
{
    SaveProperties(support);
    if (_planes[0])
        _planes[0]->Attach(support);
    if (like && _planes[0] && like->_planes[0])
        _planes[0]->LieLike(*like->_planes[0]);
    // The support already shows the look of the other environment, so what was just saved is not
    // the original. If the background was white, the other made it blue and this one wants red,
    // blue was saved; now white returns to the support and to _saved before red is set.
    if (like) {
        like->RestoreLook(support);
        _saved = like->_saved;
    }
    if (_replacesLights)
        support.SetGraphicMaterial(nullptr);
    if (_replacesAmbient) {
        support.SetGlobalAmbientLight(_ambientColor.Red(), _ambientColor.Green(), _ambientColor.Blue());
        support.SetAmbientActivation(1);
    }
    if (_replacesBackground)
        support.SetBackgroundColor(_backgroundColor.Red(), _backgroundColor.Green(), _backgroundColor.Blue());
    // Each main viewpoint gets the same view, hence as many copies as views were saved.
    if (!like)
        SetViews(support, std::vector(_saved.views.size(), _view));
    // Set last here and cleared first in Detach, so that the setters below answer 0 while this
    // class itself writes to the support.
    _keepsValues = true;
}

void l_QRTVisInfiniteEnvironment::RestoreLook(QRTSupport& support) const
{
    // The same flags as in Attach: what this environment didn't replace isn't written back, so
    // later changes to it survive.
    if (_replacesLights)
        support.SetGraphicMaterial(_saved.material.Get());
    if (_replacesAmbient) {
        support.SetGlobalAmbientLight(_saved.ambient.Red(), _saved.ambient.Green(), _saved.ambient.Blue());
        support.SetAmbientActivation(_saved.isAmbientOn);
    }
    if (_replacesBackground)
        support.SetBackgroundColor(_saved.background.Red(), _saved.background.Green(), _saved.background.Blue());
}

/// What the user has chosen meanwhile stays.
std::vector<l_QRTVisInfiniteEnvironment::View>
l_QRTVisInfiniteEnvironment::GetViewsToLeave(const QRTSupport& support) const
{
    std::vector<View> views = GetViews(support);
    for (std::size_t i = 0; i < std::min(views.size(), _saved.views.size()); ++i) {
        // Starts from the saved view and puts back each property that no longer has the imposed
        // value. If gravity was off and nearest was imposed, nearest goes back to off, while
        // another mode found now is kept. Viewpoints beyond the saved ones keep what they have.
        const View now = std::exchange(views[i], _saved.views[i]);
        if (now.projection != _view.projection)
            views[i].projection = now.projection;
        if (now.gravity != _view.gravity)
            views[i].gravity = now.gravity;
        if (QRTMathVectorf(now.vertical) != QRTMathVectorf(_view.vertical))
            views[i].vertical = now.vertical;
    }
    return views;
}

void l_QRTVisInfiniteEnvironment::Detach(QRTSupport& support)
{
    _keepsValues = false;
    // The current views have to be read while the imposed values are still on them, as the
    // comparison depends on it.
    SetViews(support, GetViewsToLeave(support));
    RestoreLook(support);
    // Otherwise the material would be held for as long as this environment lives.
    _saved.material = HeldMaterial();
}

int l_QRTVisInfiniteEnvironment::SetBackgroundColor(float red, float green, float blue)
{
    // With 1 the value is kept for Detach and the support goes on showing the environment's. With
    // 0 nothing was taken and the caller has to set it on the support. The three setters that
    // follow work alike.
    if (!_keepsValues || !_replacesBackground)
        return 0;
    _saved.background = QRTVisColorf(red, green, blue, 1);
    return 1;
}

int l_QRTVisInfiniteEnvironment::SetGlobalAmbientLight(float red, float green, float blue)
{
    if (!_keepsValues || !_replacesAmbient)
        return 0;
    _saved.ambient = QRTVisColorf(red, green, blue, 1);
    return 1;
}

int l_QRTVisInfiniteEnvironment::SetAmbientActivation(unsigned on)
{
    if (!_keepsValues || !_replacesAmbient)
        return 0;
    // Just the lowest bit counts, so 2 means off.
    _saved.isAmbientOn = on & 1;
    return 1;
}

int l_QRTVisInfiniteEnvironment::SetSupportMaterial(QRTGraphicMaterial* material)
{
    // Tied to the lights, because it is for their sake that Attach takes the material off the
    // support.
    if (!_keepsValues || !_replacesLights)
        return 0;
    _saved.material = HeldMaterial(material);
    return 1;
}

// --- Frames ----------------------------------------------------------------------------------------------------------

void l_QRTVisInfiniteEnvironment::InitFrameData(const QRTFrameData& frame, QRTVisInfiniteEnvUpdateData& update)
{
    // The ground's part of the record passes through three steps: it is set up here,
    // ComputePosition works on it, and UpdatePosition brings the result back to the plane.
    if (_planes[0])
        _planes[0]->InitFrameData(frame, update.ground);
}

void l_QRTVisInfiniteEnvironment::UpdateFrameData(QRTFrameData& frame, QRTVisInfiniteEnvUpdateData& update)
{
    for (QRTViewpoint* const viewpoint : frame.Get3DViewpointWithEffectList())
        static_cast<QRT3DViewpoint*>(viewpoint)->AddRep(_decorations);
    // The still shade prepares the record for both; which of them reads it is decided in
    // UpdateFromFrameData.
    if (_stillShade)
        _stillShade->InitFrameData(frame, update.occlusion);
    if (_planes[0])
        _planes[0]->ComputePosition(update.ground);
}

void l_QRTVisInfiniteEnvironment::CleanAfterDraw()
{
    // This is the shade chosen by the last UpdateFromFrameData, and null before the first.
    if (_shade)
        _shade->CleanAfterDraw();
    if (_glow)
        _glow->CleanAfterDraw();
}

void l_QRTVisInfiniteEnvironment::UpdateFromFrameData(const QRTVisInfiniteEnvUpdateData& update, int isDynamic)
{
    // Both are null when the ambiance has no occlusion, so the choice has to be tested too.
    _shade = isDynamic ? _movingShade : _stillShade;
    if (_shade)
        _shade->UpdateFromFrameData(update.occlusion);
    if (_planes[0])
        _planes[0]->UpdatePosition(update.ground);
}

void l_QRTVisInfiniteEnvironment::LockAutoGroundUpdate(int locks)
{
    // Locks concern the ground alone; the separate grid plane is left out, here and in the two
    // methods below.
    if (!_planes[0])
        return;
    _planes[0]->LockAutoPositionUpdate(locks);
    _planes[0]->LockAutoShadowUpdate(locks);
}

void l_QRTVisInfiniteEnvironment::InvalidPosition()
{
    if (_planes[0])
        _planes[0]->Invalid(1, 1);
}

void l_QRTVisInfiniteEnvironment::InvalidShadows()
{
    if (_planes[0])
        _planes[0]->Invalid(0, 1);
}
