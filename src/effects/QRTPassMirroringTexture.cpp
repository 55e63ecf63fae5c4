#include "effects/QRTPassMirroringTexture.h"

#include "effects/HelperPicture.h"
#include "environments/l_QRT3DMirroring.h"
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "frames/QRTFrameData.h"
#include "looks/QRTVisColorf.h"
#include "looks/ViewModes.h"
#include "renders/QRTCullingRender.h"
#include "support/QRTSupport.h"

using namespace QRTInternal;

QRTPassMirroringTexture::QRTPassMirroringTexture(QRTSupport* support, const char* name) : QRTPass(support, name)
{
    if (!support)
        return;
    _toLock.Append(QRTVisualizationResource::Context());
    _toUnlock.Append(QRTVisualizationResource::Context());
    _toLock.Append(QRTVisualizationResource::Support(support, QRTVisualizationResource::SHARE_IN_FRAME));
}

/// From 1 on; 0: there is none.
static unsigned FindMirror(const l_QRT3DMirroring& mirroring, const QRT3DMirrorData* wanted)
{
    for (int i = 0; const QRT3DMirrorData* const mirror = mirroring[i]; ++i)
        if (mirror == wanted)
            return static_cast<unsigned>(i) + 1;
    return 0;
}

void QRTPassMirroringTexture::Execute(QRTFrameData* frame)
{
    l_QRT3DMirroring* const mirroring = _support && frame ? frame->GetMirroring() : nullptr;
    l_QRTVisInfiniteEnvironment* const environment = mirroring ? frame->GetInfiniteEnvironment() : nullptr;
    if (!environment || !environment->GetMirrorData() || frame->Get3DViewpointWithEffectList().IsEmpty())
        return;
    auto& main = static_cast<QRT3DViewpoint&>(*frame->Get3DViewpointWithEffectList()[0]);
    mirroring->Update(&main, environment);
    HelperPicture picture(*_support, *frame);
    const unsigned mirror = FindMirror(*mirroring, environment->GetMirrorData());
    if (!picture || mirror == 0)
        return;
    constexpr int Everything = 0x4500;
    _support->Clear(Everything, QRTVisColorf(0, 0, 0, 1));
    mirroring->SetCurrentID(mirror);
    if (const auto view = QRTRef<QRT3DViewpoint>::Take(mirroring->CreateMirroredViewpoint(main))) {
        view->SetMain3DViewpoint(1);
        ::list<QRTViewpoint> views;
        views.Append(view.Get());
        if (const std::unique_ptr<QRTCullingRender> culling{_support->CreateCullingRender()}) {
            culling->SetGPUStorageManager(frame->GetGPUStorageManager());
            culling->SetTexturesStorageManager(frame->GetTexturesStorageManager());
            culling->DisableDynamicElements();
            culling->Draw(views, 0, 0);
        }
        const int shown = _support->GetViewMode() & QRTViewMode::AnyForm;
        if (const std::unique_ptr<QRTDrawRender> render = picture.CreateRender(QRTDrawRender::MirroredScene, shown)) {
            render->SetMirroring(mirroring);
            render->Draw(views, 0, 0);
            mirroring->SetTexture(picture.Grab("MirroringMap", QRTTextureRGBA).Get());
        }
        _support->ResetDL(views);
    }
    mirroring->SetCurrentID(0);
}
