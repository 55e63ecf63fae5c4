/*
 * Renders the glow of the scene and of the background into one picture each, lets the base class's
 * effect run over it, and leaves picture and effect size with the environment's glow object.
 * Execute handles the two kinds in turn, with a limit on the passes while the view moves.
 * FindParts gives the rectangles of the views, and the effect runs once for each of them. The
 * drawing itself counts as the first pass, so the base class gets one iteration less.
 */
#include "effects/QRTPassGlowing.h"

#include "effects/HelperPicture.h"
#include "environments/QRTVisGlowing.h"
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "frames/QRTFrameData.h"
#include "looks/QRTVisColorf.h"
#include "looks/ViewModes.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "viewpoints/QRTViewpoint.h"

#include <algorithm>
#include <array>
#include <vector>

using namespace QRTInternal;

namespace {

/// Of the picture: left, bottom, right, top.
using GlowPart = std::array<float, 4>;

// Edges that coincide count as inside, so a rectangle holds itself and equal views give one part.
bool HoldsPart(const GlowPart& outer, const GlowPart& inner)
{
    return outer[0] <= inner[0] && outer[1] <= inner[1] && inner[2] <= outer[2] && inner[3] <= outer[3];
}

/// Where the views lie that stand beside others.
std::vector<GlowPart> FindParts(const ::list<QRTViewpoint>& views, const VisSubSupportData& shown)
{
    float left = 0, bottom = 0, wholeWidth, wholeHeight;
    if (shown.IsSubSupport())
        shown.GetSubSupportPositionAndSize(left, bottom, wholeWidth, wholeHeight);
    std::vector<GlowPart> parts;
    for (const QRTViewpoint* const view : views) {
        int x, y, width, height;
        view->GetGLViewport(x, y, width, height);
        constexpr float Farthest = 65536;
        // Kept for a viewport without a size, which then covers everything up to the farthest
        // edge.
        GlowPart part = {0, 0, Farthest, Farthest};
        // Counted from the corner of the sub support: with that at 100, a view from 100 to 500
        // becomes 0 to 400.
        if (width > 0 && height > 0)
            part = {static_cast<float>(x) - left, static_cast<float>(y) - bottom, static_cast<float>(x + width) - left,
                    static_cast<float>(y + height) - bottom};
        if (std::ranges::none_of(parts, [&](const GlowPart& other) { return HoldsPart(other, part); }))
            parts.push_back(part);
    }
    return parts;
}

} // namespace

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
    const std::vector<GlowPart> parts = FindParts(views, *frame->GetSubSupportData());

    for (const unsigned kind : {0u, 1u}) {
        if (!(kind ? data._activationOnBackground : data._activationOnScene))
            continue;
        const QRTVisGlowQualityData& most = kind ? quality.glowOnBackground : quality.glowOnScene;
        const unsigned wanted = kind ? data._numPassOnBackground : data._numPassOnScene;
        // Limits apply only in motion. A limit of 0 passes turns the glow off, which also keeps 0
        // out of the division below.
        const bool isOff = isMoving && (most.isOff || most.mostPasses == 0);
        const unsigned passes = isMoving ? std::min<unsigned>(wanted, most.mostPasses) : wanted;
        // The old picture goes first, so that a kind that is given up below has none.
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
        render->SetShadowMappingDataList(frame->GetShadowDataList());
        render->Draw(views, 0, 0);
        const QRTRef<QRTVisuTexture> map =
            picture.Grab(kind ? "EnvironmentGlowMap" : "SpecularGlowMap", QRTTextureRGBA);
        glow->SetVisuTexture(map.Get(), kind);

        // Fewer passes reach as far with larger steps.
        float size = kind ? data._effectSizeOnBackground : data._effectSizeOnScene;
        // With 4 wanted and 2 allowed the factor is 4 * 0.5 / 2 + 0.5 = 1.5; with 1 allowed it is
        // 2.5.
        if (passes != wanted)
            size *= static_cast<float>(wanted) * 0.5f / static_cast<float>(passes) + 0.5f;
        glow->SetEffectSize(size, kind);
        // One pass is the bare picture, without the effect. The test also keeps `passes - 1` from
        // wrapping around at 0.
        QRTGraphicMaterial* const effect = map && passes > 1 ? GetEffectMaterial() : nullptr;
        if (!effect)
            continue;
        effect->setParameterFloat(effect->getParameter("effectStrenght"), 1);
        effect->setParameterFloat(effect->getParameter("effectSize"), size);
        effect->setParameterFloat(effect->getParameter("kept"), 1);
        SetIterationCount(passes - 1);
        for (const auto& [left, bottom, right, top] : parts) {
            effect->setParameterColor(effect->getParameter("part"), left, bottom, right, top);
            // The map is registered anew before each run, under the name that the constructor gave
            // the base class.
            frame->AddVisuTexture(QRTVisGlowing::TextureName, map.Get());
            QRTPassPostEffect::Execute(frame);
        }
    }
}
