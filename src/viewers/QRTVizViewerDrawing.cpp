/*
 * Asks the scheduler for whole frames and, between them, draws or undraws single paths on the
 * picture that the window has kept. Path drawing restores that picture, draws and swaps; what is
 * to last is saved into it, and furtive reps are drawn outside the saved part, so the next restore
 * wipes them. BeginDrawElement and EndDrawElement bracket several draws so that restore and swap
 * happen once. When a frame is shown, InterpretUpdate records how long it took and tells the
 * viewer's listeners.
 */
#include "foundation/QRTRepPath.h"
#include "frames/QRTVisualizationScheduler.h"
#include "support/QRTUpdateEvent.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewers/ViewerState.h"

// How a viewer asks for frames, draws single paths over the last picture, and tells when a frame is shown.

// --- Frames ------------------------------------------------------------------------------------------------------------

void QRTVizViewer::Draw()
{
    // A request made while locked is dropped, not put off: whoever unlocks must call Draw again.
    if (!_state->drawing.isLocked && _state->window)
        QRTVisualizationScheduler::GetInstance()->DrawRequest(_state->window.Get());
}

void QRTVizViewer::LockDrawRequest(int on)
{
    _state->drawing.isLocked = on;
    if (on && _state->window)
        for (QRTViewpoint* const viewpoint : _state->window->GetListOfViewpoint())
            viewpoint->SetDisplayListPool(nullptr);
}

void QRTVizViewer::GenerateUpdateEvent()
{
    if (_state->window)
        _state->window->GenerateUpdateEvent(0);
}

void QRTVizViewer::InterpretUpdate(const char*, void*, QRTNotification* event, void*, int)
{
    // The cast is unchecked, so this may only be registered for notifications that are update
    // events.
    const auto& update = static_cast<const QRTUpdateEvent&>(*event);
    _state->views.NotePicture();
    if (!update.GetDurations().IsEmpty())
        SetLastUpdateDuration(update.GetDurations()[0]);

    // Sent after the duration is stored, so a listener that asks for it gets this frame's. The
    // event lives on the stack and must not be kept.
    QRTViewerEvent own;
    own.SetTimeStamp(update.GetTimeStamp());
    own.SetVizViewer(this);
    GetCallbackManager()->DispatchCallbacks(VIEWER_UPDATE(), &own);
}

namespace {

// Copies the whole tree, each part with its own parts. release() passes every copied part to its
// parent.
std::unique_ptr<QRTVizDuration> CopyWithParts(const QRTVizDuration& duration)
{
    auto copy = std::make_unique<QRTVizDuration>(duration);
    for (const QRTVizDuration* const part : duration.GetChildList())
        copy->AddChild(CopyWithParts(*part).release());
    return copy;
}

} // namespace

void QRTVizViewer::SetLastUpdateDuration(QRTVizDuration* duration)
{
    if (!duration)
        return;
    _state->drawing.duration = CopyWithParts(*duration);
    _state->drawing.lastDuration = static_cast<float>(duration->GetElapsedTime());
}

void QRTVizViewer::GetLastUpdateDuration(QRTVizDuration** duration) const
{
    // It stays the viewer's and is replaced by the next SetLastUpdateDuration, so callers must
    // neither delete nor keep it.
    if (duration)
        *duration = _state->drawing.duration.get();
}

float QRTVizViewer::GetLastUpdateDuration() const
{
    // A stored 250 is returned as 0.25.
    return _state->drawing.lastDuration / 1000;
}

void QRTVizViewer::GetLastUpdateDuration(float& a, float& b, float& c, float& d, float& e)
{
    a = b = c = d = e = 0;
}

/// The windows of our drivers cull on one thread each.
void QRTVizViewer::GetMultiThreadCullingPerformances(int* count, float** times) const
{
    if (count)
        *count = 0;
    if (times)
        *times = nullptr;
}

// --- Paths over the last picture ---------------------------------------------------------------------------------------

/// Where a path is drawn that names no viewpoint.
void QRTVizViewer::GiveViewpoint(QRTRepPath& path)
{
    if (path.GetViewpoint())
        return;
    if (IsAKindOf(QRTViz3DViewer::MetaObject()))
        path.SetViewpoint(_main3DViewpoint);
    else
        path.SetViewpoint(_main2DViewpoint);
}

void QRTVizViewer::BeginDrawElement()
{
    // Puts the kept picture back once for the whole series; until EndDrawElement, DrawElements
    // only adds its paths to it.
    if (_state->window)
        _state->window->RestoreRenderBuffer();
    _state->drawing.isOpen = true;
}

void QRTVizViewer::EndDrawElement(unsigned keep)
{
    if (QRTGraphicWindow* const window = _state->window.Get()) {
        // Saved before the furtive reps are drawn, so that the kept picture stays without them.
        if (keep)
            window->SaveRenderBuffer();
        window->DrawFurtiveReps({});
        window->SwapBackBuffer();
    }
    _state->drawing.isOpen = false;
}

void QRTVizViewer::DrawElement(QRTRepPath& path)
{
    list<QRTRepPath> paths;
    paths.Append(&path);
    DrawElements(paths);
}

void QRTVizViewer::DrawElements(list<QRTRepPath>& paths)
{
    // The first path speaks for the list: it alone is given a viewpoint and decides whether all
    // are drawn as furtive.
    if (paths.IsEmpty() || !paths[0])
        return;
    GiveViewpoint(*paths[0]);
    QRTGraphicWindow* const window = _state->window.Get();
    if (!window)
        return;
    const bool isAlone = !_state->drawing.isOpen;
    if (!isAlone) {
        window->DrawRepPathes(paths, 0);
        return;
    }
    // Outside a series each call is complete in itself: restore, draw, swap.
    window->RestoreRenderBuffer();
    if (paths[0]->GetFurtive()) {
        window->DrawFurtiveReps(paths);
        window->DrawRepPathes(paths, 0);
    } else { // it is kept, without what is furtive
        window->DrawRepPathes(paths, 0);
        window->SaveRenderBuffer();
        window->DrawFurtiveReps(paths);
    }
    window->SwapBackBuffer();
}

/// Without the window's help, where it has a picture of its own to put back. False: it is the window's turn.
bool QRTVizViewer::UndrawFromPicture(list<QRTRepPath>& paths)
{
    QRTRepPath& path = *paths[0];
    GiveViewpoint(path);
    QRTGraphicWindow* const window = _state->window.Get();
    // True although nothing was done, because the callers use the window unchecked when they get
    // false.
    if (!window)
        return true;
    if (!window->GetFrameBufferObjectId())
        return false;
    if (path.GetFurtive()) { // the kept picture is without it
        window->RestoreRenderBuffer();
        window->DrawFurtiveReps(paths);
        window->SwapBackBuffer();
    } else {
        // The path is part of the kept picture, so restoring that would bring it back; only a new
        // frame is without it.
        QRTVisualizationScheduler::GetInstance()->DrawRequest(window);
    }
    return true;
}

void QRTVizViewer::UndrawElement(QRTRepPath& path)
{
    list<QRTRepPath> paths;
    paths.Append(&path);
    if (!UndrawFromPicture(paths))
        _state->window->UnDrawRepPath(path);
}

void QRTVizViewer::UndrawElements(list<QRTRepPath>& paths)
{
    if (!paths.IsEmpty() && paths[0] && !UndrawFromPicture(paths))
        _state->window->UnDrawRepPathes(paths);
}
