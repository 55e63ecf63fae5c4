/*
 * Draws the views with the shadow blending render for one light and hands the resulting picture to
 * that light's shadow data as its blend texture. The frame's shadow list supplies that data, which
 * also holds the material to draw with. An early return leaves the former blend texture in place.
 */
#include "effects/QRTPassBlendShadow.h"

#include "effects/HelperPicture.h"
#include "frames/QRTFrameData.h"
#include "looks/QRTVisColorf.h"
#include "looks/ViewModes.h"
#include "renders/QRTDataShadowMapping.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

using namespace QRTInternal;

QRTPassBlendShadow::QRTPassBlendShadow(QRTSupport* support, const char* name, unsigned light)
    : QRTPass(support, name), _light(light)
{
    if (!support)
        return;
    _toLock.Append(QRTVisualizationResource::Context());
    _toUnlock.Append(QRTVisualizationResource::Context());
}

void QRTPassBlendShadow::Execute(QRTFrameData* frame)
{
    if (!_support || !frame)
        return;
    ::list<QRTDataShadowMapping> shadows = frame->GetShadowDataList();
    // The list may be shorter than the place asked for: with 2 entries, light 2 yields null and
    // nothing is drawn.
    QRTDataShadowMapping* const shadow =
        _light < static_cast<unsigned>(shadows.Size()) ? shadows[static_cast<int>(_light)] : nullptr;
    HelperPicture picture(*_support, *frame);
    if (!shadow || !picture)
        return;
    constexpr int Everything = 0x4500;
    _support->Clear(Everything, QRTVisColorf(0, 0, 0, 0));
    const auto render = picture.CreateRender(QRTDrawRender::ShadowBlending, QRTViewMode::Shading);
    if (!render)
        return;
    render->SetShadowMappingDataList(shadows);
    render->SetWorkingShadowLightNumber(_light);
    render->SetBlendingShadowMaterial(shadow->GetBlendMaterial());
    ::list<QRTViewpoint> views = frame->Get3DViewpointWithEffectList();
    render->Draw(views, 0, 0);
    shadow->SetBlendTexture(picture.Grab("BlendShadowMap", QRTTextureRGBA).Get());
}
