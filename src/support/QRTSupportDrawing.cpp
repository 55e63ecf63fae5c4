/*
 * Draws a support directly, by launching the passes of its tree until they are finished, and
 * supplies what they work with: the tree, the renders, the prepared frame and the timer. A new
 * tree comes from the algorithm factory, waits beside the current one and takes its place in
 * UncachePassContainer. InitAlgoData has to run on a frame before its first launch, and what a
 * single picture wants otherwise is set after it. When memory runs out there, the frame is marked
 * as dropped, and the drawing code looks at that mark before it keeps the frame as the last one.
 */
#include "card/FrameTraces.h"
#include "card/QRTDriver.h"
#include "clipping/QRTVisContextFilter.h"
#include "environments/QRTVisAdvancedHighlight.h"
#include "frames/DestructionsLocked.h"
#include "frames/QRTFrameManager.h"
#include "frames/QRTPassContainer.h"
#include "frames/QRTPassLauncher.h"
#include "frames/QRTSupportAlgoFactory.h"
#include "frames/QRTVizResourcePool.h"
#include "hlr/QRTOutlineCullingRender.h"
#include "renders/QRTCullingRenderGLCluster.h"
#include "renders/QRTDrawRender.h"
#include "support/QRTClusterEngine.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "system/As.h"
#include "system/QRTEnvironment.h"
#include "system/QRTProcess.h"
#include "system/RunsOutOfMemory.h"
#include "viewpoints/QRTViewpoint.h"

#include <algorithm>
#include <cstdio>
#include <memory>

using namespace QRTInternal;

// How a support is drawn.

void QRTSupport::Draw()
{
    // No viewpoint of its own and no ban on swapping: this is the whole picture, which a window
    // may keep as its last frame.
    DrawSceneDirectly(nullptr, 0);
}

void QRTSupport::DrawSceneDirectly(QRTViewpoint* viewpoint, short doNotSwap)
{
    auto* const window = As<QRTGraphicWindow>(this);
    // Lives until the end of the method, so that InitAlgoData finds it and leaves the quality that
    // is due alone.
    const l_QRTSupport::Standstill standstill(!window); // for a picture
    if (GetUpdatePassAlgoFlag() && window)              // a frame that is asked for takes it too
        QRTVisualizationScheduler::GetInstance()->SetNewAlgoOnGW(window);
    else if (GetUpdatePassAlgoFlag())
        UpdateAlgo();
    // Done before the iterator is made, so that it walks the tree which the support goes on
    // holding.
    UncachePassContainer();
    if (!GetPassContainer())
        return;
    // Declared before the iterator, so it is destroyed after it and covers all the launches.
    const DestructionsLocked locked;
    QRTPassIterator iterator(GetPassContainer()->GetSerialMembers());
    GetSchedulerTrace().Print("Direct Draw on GW %p.\n\tIterator %p \n", static_cast<void*>(this),
                              static_cast<void*>(&iterator));

    QRTFrameData& frame = *iterator.GetFrameData();
    frame.SetDirect();
    InitAlgoData(&frame);
    frame.SetDoNotSwapFlag(doNotSwap);
    frame.SetSubSupportData(_letter->GetSubSupportData());
    // InitAlgoData has just given the frame all viewpoints of the support, so the single one must
    // be set after it or it would be overwritten.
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
    _letter->NoteDirectPicture();
    // Draw() passes null and 0, so its picture is whole unless the frame was dropped. With a
    // viewpoint, or with doNotSwap at 1, the window keeps its former last frame.
    const bool isWhole = !viewpoint && !doNotSwap && !frame.IsDropped();
    if (window && isWhole) {
        QRTVisualizationScheduler::GetInstance()->GetFrameManager()->DropBegunFrames(*window);
        window->SetLastFrameData(&frame);
    }
}

// Null until a factory is given; until then the one of the process does the work. A factory that
// is given is held by a reference of its own.
static std::atomic<QRTSupportAlgoFactory*> givenFactory = nullptr;

static QRTSupportAlgoFactory& GetAlgoFactory()
{
    QRTSupportAlgoFactory* const given = givenFactory;
    return given ? *given : QRTSupportAlgoFactory::Get();
}

void QRTSupport::SetAlgoFactory(QRTSupportAlgoFactory* factory)
{
    if (!factory)
        return;
    // The reference is added before the former one is released. If the same factory is given
    // twice, its count goes from 1 to 2 and back to 1, and never touches 0.
    factory->AddRef();
    if (QRTSupportAlgoFactory* const former = givenFactory.exchange(factory))
        former->Release();
}

void QRTSupport::InitAlgoData(QRTFrameData* frame)
{
    // Put in a lambda so that RunsOutOfMemory can run all of it and answer whether memory failed.
    // The frame may be null: then the quality and the filter are still brought up to date, and the
    // rest is left out.
    const auto prepare = [&] {
        const bool isHasty = _letter->IsDrawnInHaste();
        if (!l_QRTSupport::StandsStill())
            _letter->SetQualityDue(isHasty);
        if (frame)
            frame->SetDynamicMode(isHasty, _letter->GetDynamicRenderingQuality());
        GetAlgoFactory().InitAlgoData(this, frame);
        constexpr unsigned FilterOfViewMode = 1;
        // The flag is set only after the update, so an update that fails for lack of memory is
        // tried again with the next frame.
        if (_filters.ofViewMode && !_letter->GetUpToDateFlag(FilterOfViewMode)) {
            _filters.ofViewMode->Update();
            _letter->SetUpToDateFlag(FilterOfViewMode);
        }
        if (!frame)
            return;
        _surroundings.InitFrame(*frame);
        if (_highlight)
            frame->SetAdvancedHighlight(_highlight->GenerateLetter());
    };
    if (!RunsOutOfMemory(prepare))
        return;
    QRTSysLogAbend("A frame is dropped, there is no memory for it");
    if (frame)
        frame->Drop();
}

/// Where "QRTVisuNoThread" is 0, one thread has the contexts of all supports.
QRTPooledThread* QRTSupport::GetContextThread() const
{
    // Read once, at the first call; a later change of the variable has no effect in this process.
    static const bool hasThread = QRTGetEnvNumber("QRTVisuNoThread", -1) == 0;
    if (!hasThread)
        return nullptr;
    return QRTVisualizationScheduler::GetInstance()->GetResourcePool()->GetContextThread(
        QRTVisualizationResource::Context());
}

// --- The tree of passes ------------------------------------------------------------------------------------------------

QRTPassContainerGeneral* QRTSupport::GetPassContainer() const
{
    // A waiting tree goes before the current one, even if UncachePassContainer hasn't run yet.
    return _passes.newRoot ? _passes.newRoot.Get() : _passes.root.Get();
}

void QRTSupport::SetNewPassContainer(QRTPassContainerGeneral* root)
{
    _passes.newRoot = QRTRef<QRTPassContainerGeneral>::Take(root);
    SetUpdatePassAlgoFlag(0); // it takes the place of the one that was due
}

void QRTSupport::UncachePassContainer()
{
    // Without a waiting tree the current one must stay; moving in any case would leave the support
    // with none.
    if (_passes.newRoot)
        _passes.root = std::move(_passes.newRoot);
}

void QRTSupport::UpdateAlgo()
{
    _surroundings.Update(); // an ambiance that is shown may have changed
    GetAlgoFactory().CreateSupportAlgo(this);
}

// --- Renders -----------------------------------------------------------------------------------------------------------

QRTCullingRender* QRTSupport::CreateCullingRender()
{
    // The caller owns the render that it gets; Culling puts it in a unique_ptr.
    if (QRTClusterEngine* const engine = QRTClusterEngine::GetClusterEngine(); engine && engine->IsClusterWindow(this))
        return new QRTCullingRenderGLCluster(*this);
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
    // Null and empty viewpoints are left out and repeated ones are taken once: A, null, A, B
    // becomes A, B.
    list<QRTViewpoint> shown;
    for (QRTViewpoint* viewpoint : viewpoints)
        if (viewpoint && !viewpoint->IsEmpty())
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
    const QRTClusterEngine* const engine = QRTClusterEngine::GetClusterEngine();
    const bool isOnCluster = engine && engine->IsClusterActive(); // whose displays make stereo pictures themselves
    if (isOnCluster && _modes.stereo)
        Clear();
    // With stereo mode 1, the render gets 0 on an active cluster and 1 elsewhere.
    const int stereo = isOnCluster ? 0 : _modes.stereo;
    render.Draw(viewpoints, stereo, _modes.stereoValue);
    // Culling comes through here as well, but it has no picture to keep, so only a drawing render
    // saves the buffer.
    if (render.IsADrawingRender() && !_modes.drawPath)
        SaveRenderBuffer();
    render.DrawFurtive(viewpoints, stereo, _modes.stereoValue);
    // Dialog elements come last, on top of the rest, and with stereo 0 whatever the mode is.
    render.DrawDialog(viewpoints, 0, _modes.stereoValue);
}

// --- The time of a frame -----------------------------------------------------------------------------------------------

void QRTSupport::UseTimer(int on)
{
    _pace.Use(on);
}

void QRTSupport::StartTimer()
{
    _pace.Begin();
}

void QRTSupport::SuspendTimer()
{
    // Ends one frame and ResetTimer begins one, while StartTimer and StopTimer enclose the whole
    // measurement.
    _pace.FrameEnds();
}

void QRTSupport::ResetTimer()
{
    _pace.FrameBegins();
}

void QRTSupport::StopTimer()
{
    _pace.End();
}
