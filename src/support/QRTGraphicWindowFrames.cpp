/*
 * Measures the time between pictures and tells listeners what the passes of a frame cost.
 * SetLastFrameData keeps the finished frame and carries its depths over to the window's
 * viewpoints; GenerateSwapEvent then reports on that frame, so it has to come after.
 * GenerateUpdateEvent reports from the window's own pass container instead.
 */
#include "support/GraphicWindowFrames.h"

#include "basics/GetTimeInMilliseconds.h"
#include "frames/QRTPassContainer.h"
#include "renders/QRTCullingRender.h"
#include "system/As.h"
#include "viewpoints/QRT3DViewpoint.h"

// What a window tells of its frames.

namespace {

/// A frame draws a clone of the viewpoint. Its near and far planes hold for what is drawn over the picture, too.
void TakeDepths(QRTViewpoint& viewpoint, QRTViewpoint& drawn)
{
    auto* const camera = QRTInternal::As<QRT3DViewpoint>(&viewpoint);
    const auto* const drawnCamera = QRTInternal::As<QRT3DViewpoint>(&drawn);
    // A shared display list pool is what tells that the clone was made from this viewpoint; other
    // pairs are passed over.
    if (camera && drawnCamera && camera->GetDisplayListPool() == drawn.GetDisplayListPool())
        camera->TakeDepthsOf(*drawnCamera);
}

} // namespace

void QRTGraphicWindow::Swap()
{
    unsigned cpu, elapsed;
    // If the measure can't be stopped, the former times stay. A new one starts either way and runs
    // until the next swap.
    if (SUCCEEDED(_frames->sinceSwap.StopInteraction(&cpu, &elapsed)))
        _frames->frameRate.SetTimes(cpu, elapsed);
    _frames->sinceSwap.StartInteraction("frameRate");
}

const QRTVizDuration& QRTGraphicWindow::GetFrameRateDuration() const
{
    return _frames->frameRate;
}

QRTCullingRender* QRTGraphicWindow::CreateCullingRender()
{
    constexpr QRTVizSemanticLevel Everything = -1;
    QRTCullingRender* const render = QRTSupport::CreateCullingRender();
    if (render)
        render->SetSemanticLevel(Everything);
    return render;
}

void QRTGraphicWindow::SetLastFrameData(QRTFrameData* frame)
{
    // Null drops the former frame as well.
    _frames->last = QRTRef(frame);
    if (!frame)
        return;
    // Tries each drawn viewpoint with each of the window; TakeDepths sorts out the pairs that
    // belong together.
    for (QRTViewpoint* const drawn : frame->GetMainViewpointList())
        for (QRTViewpoint* const viewpoint : GetListOfViewpoint())
            TakeDepths(*viewpoint, *drawn);
    // Must follow the loop above, which still reads these viewpoints.
    frame->ForgetViewpoints(); // the scene may go
}

void QRTGraphicWindow::SendFrameEvent(const char* name, QRTFrameEvent& event, QRTFrameData* frame)
{
    // A given frame is measured with the algorithm it was drawn with, which need not be the
    // window's present one.
    QRTPassContainerGeneral* const passes = frame ? frame->GetAlgorithm() : GetPassContainer();
    auto duration = std::make_unique<QRTVizDuration>();
    // Without passes the tree is just its root, and the event is sent all the same.
    if (passes)
        passes->ComputeDurationTree(*duration, frame);
    duration->SetName("Visualization Time");
    event.SetDuration(duration.release());
    event.SetTimeStamp(static_cast<std::uint32_t>(GetTimeInMilliseconds()));
    DispatchCallbacks(name, &event);
}

void QRTGraphicWindow::GenerateSwapEvent()
{
    if (GetPassContainer())
        SendFrameEvent(GRAPHICWINDOW_SWAP(), _frames->swap, _frames->last.Get());
}

void QRTGraphicWindow::GenerateUpdateEvent(int first)
{
    if (!GetPassContainer())
        return;
    // The whole array gets one value: 1 for the first advance of a draw job, -1 for later ones.
    std::ranges::fill(_frames->update.indicators, first ? 1 : -1);
    SendFrameEvent(GRAPHICWINDOW_UPDATE(), _frames->update, nullptr);
}
