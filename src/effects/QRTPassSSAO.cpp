#include "effects/QRTPassSSAO.h"

#include "effects/HelperPicture.h"
#include "environments/QRTVisSSAO.h"
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "frames/QRTFrameData.h"
#include "looks/QRTVisColorf.h"
#include "looks/ViewModes.h"
#include "support/QRTSupport.h"

using namespace QRTInternal;

QRTPassSSAO::QRTPassSSAO(QRTSupport* support, const char* name) : QRTPass(support, name)
{
    if (!support)
        return;
    _toLock.Append(QRTVisualizationResource::Context());
    _toUnlock.Append(QRTVisualizationResource::Context());
}

void QRTPassSSAO::Execute(QRTFrameData* frame)
{
    l_QRTVisInfiniteEnvironment* const environment = _support && frame ? frame->GetInfiniteEnvironment() : nullptr;
    QRTVisSSAO* const shade = environment ? environment->GetSSAO() : nullptr;
    const bool showsFaces =
        _support && _support->ViewMode(QRTViewMode::Shading) && !_support->ViewMode(QRTViewMode::HidingFaces);
    if (!shade || !showsFaces || frame->Get3DViewpointWithEffectList().IsEmpty())
        return;
    HelperPicture picture(*_support, *frame);
    if (!picture)
        return;
    constexpr int ColoursAndDepths = 0x4100;
    ::list<QRTViewpoint> views;
    for (QRTViewpoint* view : frame->Get3DViewpointWithEffectList())
        views.Append(view);
    _support->Clear(ColoursAndDepths, QRTVisColorf(0, 0, 0, 0)); // pixels at the rim of something get less shade
    const std::unique_ptr<QRTDrawRender> render =
        picture.CreateRender(QRTDrawRender::NormalAlphaMap, QRTViewMode::Shading);
    if (!render)
        return;
    render->FilterDialog(1);
    render->Draw(views, 0, 0);
    shade->SetNormalAlphaMapTexture(picture.Grab("NormalAlphaMap", QRTTextureRGBA).Get());
    shade->SetZMapTexture(picture.Grab("ZMap", QRTTextureDepth).Get());

    // From here on the maps are all that counts: views without a scene cover the picture with what the effect makes of them.
    ::list<QRTViewpoint> emptyViews;
    for (const QRTViewpoint* view : views)
        emptyViews.Append(view->Clone());
    shade->ResetStep();
    render->SetRenderMode(QRTDrawRender::OcclusionMap);
    while (shade->GetNumStep() > 1 && shade->GetNumStep() - 1 > shade->GetStep()) {
        render->Draw(emptyViews, 0, 0);
        shade->SetSSAOMapTexture(picture.Grab("SSAOMap", QRTTextureRGBA).Get());
        shade->NextStep();
    }
    QRTFrameData::ReleaseViewpointList(emptyViews);
}
