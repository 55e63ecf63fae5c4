#include "renders/QRTCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "support/QRTDriver.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRTViewpoint.h"

#include <cstdio>
#include <memory>

// How a support is drawn.

void QRTSupport::Draw() {}

QRTCullingRender* QRTSupport::CreateCullingRender()
{
    auto* const render = new QRTCullingRender(*this);
    render->UseLeafBlocks();
    return render;
}

QRTDrawRender* QRTSupport::CreateDrawingRender()
{
    return new QRTDrawRender(*this);
}

list<QRTViewpoint> QRTSupport::Culling(list<QRTViewpoint>& viewpoints)
{
    list<QRTViewpoint> shown;
    for (QRTViewpoint* viewpoint : viewpoints)
        if (!viewpoint->IsEmpty())
            shown.AppendIfAbsent(viewpoint);
    const std::unique_ptr<QRTCullingRender> render(CreateCullingRender());
    DrawWithRender(*render, shown);
    return shown;
}

void QRTSupport::Drawing(list<QRTViewpoint>&)
{
    std::fputs("ArchiPipeline : the Drawing function of QRTSupport does nothing anymore\n", stderr);
}

/// The picture is kept before furtive elements come on top of it, so that they can go without drawing all of it again.
void QRTSupport::DrawWithRender(QRTRender& render, list<QRTViewpoint>& viewpoints)
{
    render.Draw(viewpoints, _modes.stereo, _modes.stereoValue);
    if (render.IsADrawingRender() && !_modes.drawPath)
        SaveRenderBuffer();
    render.DrawFurtive(viewpoints, _modes.stereo, _modes.stereoValue);
    render.DrawDialog(viewpoints, 0, _modes.stereoValue);
}

// --- Shadows -----------------------------------------------------------------------------------------------------------

void QRTSupport::SetShadowMapSize(int) {}
void QRTSupport::SetShadowMode(QRTVisShadowMode) {}
void QRTSupport::SetShadowOnFlag(unsigned char) {}

int QRTSupport::IsShadowMappingPossible(QRTVisShadowVersion version)
{
    return GetShadowMappingAbilityFlag(version);
}

int QRTSupport::IsShadowMappingPossible()
{
    constexpr auto UsualVersion = static_cast<QRTVisShadowVersion>(3);
    return IsShadowMappingPossible(UsualVersion);
}

// --- The time of a frame -----------------------------------------------------------------------------------------------

void QRTSupport::StartTimer() {}
void QRTSupport::SuspendTimer() {}
void QRTSupport::ResetTimer() {}
void QRTSupport::StopTimer() {}
