/*
 * Runs a post effect with the material of the frame's mirroring set on that mirroring for the
 * length of the run. The mirroring is the state that the methods share: they hand it to the
 * render, ask it for a viewpoint of mirrors for each 3D view and for the number of blurring
 * passes, and tell it which pass is current. A frame without mirroring draws nothing here.
 */
#include "effects/QRTPassSmoothTexture.h"

#include "environments/l_QRT3DMirroring.h"
#include "frames/QRTFrameData.h"
#include "looks/QRTVisColorf.h"
#include "renders/QRTDrawRender.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>

QRTPassSmoothTexture::QRTPassSmoothTexture(const char* texture, QRTSupport* support, const char* name)
    : QRTPassPostEffect(texture, "SmoothTexture.fx", 3, support, name)
{}

/// The pass before left the reflections in the picture too: there stays what is sharp.
void QRTPassSmoothTexture::Execute(QRTFrameData* frame)
{
    constexpr int Depths = 0x100;
    l_QRT3DMirroring* const mirroring = _support && frame ? frame->GetMirroring() : nullptr;
    if (!mirroring || !HasTexture(*frame) || !_support->SetContext())
        return;
    _support->Clear(Depths, QRTVisColorf(0, 0, 0, 1));
    mirroring->SetAdvancedMaterial(GetEffectMaterial());
    QRTPassPostEffect::Execute(frame);
    // The material is lent for this run only; left in place, it would still be set on the
    // mirroring afterwards.
    mirroring->SetAdvancedMaterial(nullptr);
    _support->UnsetContext();
}

QRTDrawRender* QRTPassSmoothTexture::CreateDrawRender(QRTFrameData* frame)
{
    QRTDrawRender* const render = QRTPassPostEffect::CreateDrawRender(frame);
    if (render && frame) {
        render->SetRenderMode(QRTDrawRender::MirrorSmoothing);
        render->SetMirroring(frame->GetMirroring());
        render->SetSubSupportData(*frame->GetSubSupportData());
    }
    return render;
}

void QRTPassSmoothTexture::AddViewpoints(::list<QRTViewpoint>& views, QRTFrameData* frame)
{
    l_QRT3DMirroring* const mirroring = _support && frame ? frame->GetMirroring() : nullptr;
    if (!mirroring)
        return;
    // A view for which no mirror viewpoint comes back adds nothing to the list.
    for (const QRTViewpoint* view : frame->Get3DViewpointWithEffectList())
        if (QRTViewpoint* const mirrors = mirroring->CreateMirrorViewpoint(static_cast<const QRT3DViewpoint&>(*view)))
            views.Append(mirrors);
    const bool isMoving = frame->IsDynamicMode() || _support->GetLetter()->IsDrawnInHaste();
    const unsigned wanted = mirroring->GetMaxBlurringPass(),
                   most = frame->GetDynamicRenderingQuality()->mirror.mostPasses;
    // In motion the quality setting caps the passes: 5 wanted and 2 allowed gives 2, and 5 again
    // once the view is still.
    SetIterationCount(isMoving ? std::min(wanted, most) : wanted);
}

void QRTPassSmoothTexture::PrepareIteration(int i, QRTFrameData* frame)
{
    // Negative numbers are kept out, since the cast would turn -1 into a huge pass number.
    if (l_QRT3DMirroring* const mirroring = frame ? frame->GetMirroring() : nullptr; mirroring && i >= 0)
        mirroring->SetCurrentBlurringPass(static_cast<unsigned>(i));
}
