#include "effects/QRTPassGlowing.h"

#include "effects/HelperPicture.h"
#include "environments/QRTVisGlowing.h"
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "frames/QRTFrameData.h"
#include "looks/QRTVisColorf.h"
#include "looks/ViewModes.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"

#include <algorithm>

using namespace QRTInternal;

QRTPassGlowing::QRTPassGlowing(QRTSupport* support, const char* name)
    : QRTPassPostEffect(QRTVisGlowing::TextureName, "Glow.fx", 1, support, name)
{}

void QRTPassGlowing::Execute(QRTFrameData* frame)
{
    l_QRTVisInfiniteEnvironment* const environment = _support && frame ? frame->GetInfiniteEnvironment() : nullptr;
    QRTVisGlowing* const glow = environment ? environment->GetGlow() : nullptr;
    if (!glow || frame->Get3DViewpointWithEffectList().IsEmpty())
        return;
    const QRTVisGlowingData& data = glow->GetData();
    const QRTVisDynamicRenderingQualityData& quality = *frame->GetDynamicRenderingQuality();
    const bool isMoving = frame->IsDynamicMode() || _support->GetLetter()->IsDrawnInHaste();
    ::list<QRTViewpoint> views;
    for (QRTViewpoint* view : frame->Get3DViewpointWithEffectList())
        views.Append(view);

    for (const unsigned kind : {0u, 1u}) {
        if (!(kind ? data._activationOnBackground : data._activationOnScene))
            continue;
        const QRTVisGlowQualityData& most = kind ? quality.glowOnBackground : quality.glowOnScene;
        const unsigned wanted = kind ? data._numPassOnBackground : data._numPassOnScene;
        const bool isOff = isMoving && (most.isOff || most.mostPasses == 0);
        const unsigned passes = isMoving ? std::min<unsigned>(wanted, most.mostPasses) : wanted;
        glow->SetVisuTexture(nullptr, kind);
        HelperPicture picture(*_support, *frame);
        if (isOff || !picture)
            continue;
        constexpr int ColoursAndDepths = 0x4100;
        _support->Clear(ColoursAndDepths, QRTVisColorf(0, 0, 0, 0));
        const auto render = picture.CreateRender(kind ? QRTDrawRender::BackgroundGlow : QRTDrawRender::SceneGlow,
                                                 QRTViewMode::Shading | QRTViewMode::Materials);
        if (!render)
            continue;
        render->Draw(views, 0, 0);
        const QRTRef<QRTVisuTexture> map =
            picture.Grab(kind ? "EnvironmentGlowMap" : "SpecularGlowMap", QRTTextureRGBA);
        glow->SetVisuTexture(map.Get(), kind);

        // Fewer passes reach as far with larger steps.
        float size = kind ? data._effectSizeOnBackground : data._effectSizeOnScene;
        if (passes != wanted)
            size *= static_cast<float>(wanted) * 0.5f / static_cast<float>(passes) + 0.5f;
        glow->SetEffectSize(size, kind);
        QRTGraphicMaterial* const effect = map && passes > 1 ? GetEffectMaterial() : nullptr;
        if (!effect)
            continue;
        effect->setParameterFloat(effect->getParameter("effectStrenght"), 1);
        effect->setParameterFloat(effect->getParameter("effectSize"), size);
        frame->AddVisuTexture(QRTVisGlowing::TextureName, map.Get());
        SetIterationCount(passes - 1);
        QRTPassPostEffect::Execute(frame);
    }
}
