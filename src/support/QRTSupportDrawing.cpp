#include "hlr/QRTOutlineCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "support/FrameTraces.h"
#include "support/QRTDriver.h"
#include "support/QRTPassContainer.h"
#include "support/QRTPassLauncher.h"
#include "support/QRTSupport.h"
#include "support/QRTSupportAlgoFactory.h"
#include "support/QRTVisualizationScheduler.h"
#include "support/QRTVizResourcePool.h"
#include "support/l_QRTSupport.h"
#include "system/QRTEnvironment.h"
#include "viewpoints/QRTViewpoint.h"

#include <cstdio>
#include <memory>

using namespace QRTInternal;

// How a support is drawn.

namespace {

struct DestructionsLocked
{
    DestructionsLocked() { QRTVisualizationScheduler::LockCachedDestructions(); }
    ~DestructionsLocked() { QRTVisualizationScheduler::UnlockCachedDestructions(); }
};

} // namespace

void QRTSupport::Draw()
{
    DrawSceneDirectly(nullptr, 0);
}

void QRTSupport::DrawSceneDirectly(QRTViewpoint* viewpoint, short doNotSwap)
{
    if (GetUpdatePassAlgoFlag())
        UpdateAlgo();
    UncachePassContainer();
    if (!GetPassContainer())
        return;
    const DestructionsLocked locked;
    QRTPassIterator iterator(GetPassContainer()->GetSerialMembers());
    GetSchedulerTrace().Print("Direct Draw on GW %p.\n\tIterator %p \n", static_cast<void*>(this),
                              static_cast<void*>(&iterator));

    QRTFrameData& frame = *iterator.GetFrameData();
    InitAlgoData(&frame);
    frame.SetDoNotSwapFlag(doNotSwap);
    if (viewpoint) {
        list<QRTViewpoint> only;
        only.Append(viewpoint);
        frame.SetMainViewpointList(only);
    }
    QRTDirectPassLauncher launcher;
    while (!iterator.IsFinished()) {
        launcher.AddFrame(&iterator);
        launcher.Launch();
    }
}

void QRTSupport::InitAlgoData(QRTFrameData* frame)
{
    if (frame)
        frame->SetDynamicMode(l_QRTSupport::IsDynamicMode() != 0, {});
    QRTSupportAlgoFactory::Get().InitAlgoData(this, frame);
}

/// Where "QRTVisuNoThread" is 0, one thread has the contexts of all supports.
QRTPooledThread* QRTSupport::GetContextThread() const
{
    static const bool hasThread = QRTGetEnvNumber("QRTVisuNoThread", -1) == 0;
    if (!hasThread)
        return nullptr;
    return QRTVisualizationScheduler::GetInstance()->GetResourcePool()->GetContextThread(
        QRTVisualizationResource::Context());
}

// --- The tree of passes ------------------------------------------------------------------------------------------------

void QRTSupport::SetNewPassContainer(QRTPassContainerGeneral* root)
{
    _passes.newRoot = QRTRef<QRTPassContainerGeneral>::Take(root);
}

void QRTSupport::UncachePassContainer()
{
    if (_passes.newRoot)
        _passes.root = std::move(_passes.newRoot);
}

void QRTSupport::UpdateAlgo()
{
    QRTSupportAlgoFactory::Get().CreateSupportAlgo(this);
}

// --- Renders -----------------------------------------------------------------------------------------------------------

QRTCullingRender* QRTSupport::CreateCullingRender()
{
    auto* const render = new QRTOutlineCullingRender(*this);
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
