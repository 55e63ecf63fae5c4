/*
 * Draws the highlighted reps of each view into a picture, hands it to the frame's highlight object
 * and, if a halo of more than one pass is wanted, runs the base class's effect on it. The views
 * drawn are clones that get the highlighted 3D reps and are used only within Execute. A culling
 * render goes over them before the picture is drawn, and at the end they are emptied and released.
 */
#include "effects/QRTPassHighlight.h"

#include "effects/HelperPicture.h"
#include "environments/l_QRTVisAdvancedHighlight.h"
#include "frames/QRTFrameData.h"
#include "looks/QRTVisColorf.h"
#include "looks/ViewModes.h"
#include "renders/QRTPrivateCullingRender.h"
#include "reps3d/QRT3DRep.h"
#include "support/PaperScale.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

using namespace QRTInternal;

QRTPassHighlight::QRTPassHighlight(QRTSupport* support, const char* name)
    : QRTPassPostEffect(l_QRTVisAdvancedHighlight::TextureName, "HighlightGlow.fx", 1, support, name)
{}

/// All that is highlighted, also behind others: each view is drawn with these reps alone.
void QRTPassHighlight::Execute(QRTFrameData* frame)
{
    l_QRTVisAdvancedHighlight* const highlight = _support && frame ? frame->GetAdvancedHighlight() : nullptr;
    if (!highlight || frame->Get3DViewpointWithEffectList().IsEmpty())
        return;
    ::list<QRTViewpoint> views;
    QRT3DBoundingSphere bounds;
    for (QRTViewpoint* view : frame->Get3DViewpointWithEffectList()) {
        const ::list<QRTRep>& highlighted = view->GetHighlightRepList();
        // A view without highlighted reps gets no clone; if this holds for all of them, the
        // highlight is switched off below.
        QRTViewpoint* const own = highlighted.IsEmpty() ? nullptr : view->Clone();
        if (!own)
            continue;
        for (QRTRep* rep : highlighted)
            if (rep->IsA3DRep()) {
                static_cast<QRT3DViewpoint*>(own)->AddRep(static_cast<QRT3DRep*>(rep));
                bounds += static_cast<QRT3DRep*>(rep)->GetBoundingElement();
            }
        views.Append(own);
    }
    const QRTVisAdvancedHighlightData& data = highlight->GetData();
    const bool isDrawn = data._isDrawn && !views.IsEmpty();
    // State and bounds are set even when nothing is drawn, so an earlier highlight doesn't stay
    // active.
    highlight->Activate(isDrawn);
    highlight->SetBounds(bounds);
    HelperPicture picture(*_support, *frame);
    if (isDrawn && picture) {
        QRTPrivateCullingRender culling(*_support);
        culling.SetViewMode(QRTViewMode::AnyForm, 0);
        culling.SetViewMode(QRTViewMode::Shading, 1);
        culling.Draw(views, 0, 0);
        constexpr int ColoursAndDepths = 0x4100;
        _support->Clear(ColoursAndDepths, QRTVisColorf(1, 0, 0, 0));
        if (const auto render = picture.CreateRender(QRTDrawRender::HighlightMap, QRTViewMode::Shading))
            render->Draw(views, 0, 0);
        const QRTRef<QRTVisuTexture> map = picture.Grab("AdvancedHighlightMap", QRTTextureRGBA);
        highlight->SetVisuTexture(map.Get());
        // The picture counts as the first pass: with `_haloPasses` at 3 the effect is set to 2
        // iterations, and with 1 it isn't used.
        QRTGraphicMaterial* const effect = data._haloPasses > 1 && map ? GetEffectMaterial() : nullptr;
        if (effect) {
            const QRTVisColorf halo(data._haloColor);
            effect->setParameterColor(effect->getParameter("haloColor"), halo.Red(), halo.Green(), halo.Blue(),
                                      halo.Alpha());
            effect->setParameterFloat(effect->getParameter("haloSize"),
                                      data._haloSize * GetPaperScale(_support->GetMMInSupportUnit()));
            SetIterationCount(static_cast<unsigned>(data._haloPasses - 1));
            frame->AddVisuTexture(l_QRTVisAdvancedHighlight::TextureName, map.Get());
            QRTPassPostEffect::Execute(frame);
        }
        _support->ResetDL(views);
    }
    // The clones exist even when `isDrawn` is false, so this must be reached on each path after
    // they are made. The inner loop relies on RemoveRep to shorten the list.
    for (QRTViewpoint* view : views) {
        auto& own = static_cast<QRT3DViewpoint&>(*view);
        while (!own.GetRepList().IsEmpty()) // they are the scene's
            own.RemoveRep(static_cast<QRT3DRep*>(own.GetRepList()[0]));
        own.Release();
    }
}
