/*
 * Draws paths and furtive reps straight over the picture that is already there. A culling render
 * first records them, with the depths of the last frame and with simpler window modes;
 * DrawRecorded then draws the recordings into the front buffer and clears them. Guards set the
 * modes and planes and put them back when their scope ends. Taking paths away restores the saved
 * picture and draws the remaining furtive reps again, or asks for a frame.
 */
#include "card/QRTVisuContext.h"
#include "foundation/QRTRepPath.h"
#include "frames/DestructionsLocked.h"
#include "frames/QRTFrameManager.h"
#include "hlr/QRTOutlineCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTGraphicWindow.h"
#include "support/l_QRTSupport.h"
#include "system/As.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>

// Paths drawn over the last picture of a window, without a frame. Where that can't be, a frame is asked for.

namespace {

void AskForFrame(QRTGraphicWindow& window)
{
    QRTVisualizationScheduler::GetInstance()->DrawRequest(&window);
}

/// Reps have come and gone since the last frame, so a camera would lay its near and far planes elsewhere: what is drawn over
/// the picture has the depths of the picture.
class DepthsOfLastFrame
{
public:
    explicit DepthsOfLastFrame(QRTViewpoint& viewpoint) : _camera(QRTInternal::As<QRT3DViewpoint>(&viewpoint))
    {
        if (!_camera)
            return;
        // Read before the mode changes below, while the camera still answers with the planes of
        // the picture.
        const float near = _camera->GetNearPlane(), far = _camera->GetEndOfDepths();
        _mode = _camera->GetClippingMode();
        // The camera's own values, which the destructor puts back together with the mode.
        _camera->GetClippingValue(&_near, &_far);
        constexpr int NearAndFar = 3;
        _camera->SetClippingMode(NearAndFar);
        _camera->SetClippingValue(near, far);
    }
    DepthsOfLastFrame(const DepthsOfLastFrame&) = delete;
    DepthsOfLastFrame& operator=(const DepthsOfLastFrame&) = delete;
    ~DepthsOfLastFrame()
    {
        if (!_camera)
            return;
        _camera->SetClippingMode(_mode);
        _camera->SetClippingValue(_near, _far);
    }

private:
    // Null for a viewpoint that isn't a 3D one; the guard then does nothing, and the other members
    // stay unset.
    QRT3DViewpoint* const _camera;
    int _mode;
    float _near, _far;
};

} // namespace

/// What drawing over a picture changes in the modes of a window, for as long as it takes.
class QRTGraphicWindow::OverlayModes
{
public:
    explicit OverlayModes(QRTGraphicWindow& window)
        : _window(window),
          _drawPathMode(window.GetDrawPathMode()),
          _occlusionMode(window.GetOcclusionMode()),
          _samples(window.Is_Super_Sampling_FSAA() ? window.GetNbJitteringSamples() : 0)
    {
        Set(1, 0, 0);
    }
    OverlayModes(const OverlayModes&) = delete;
    OverlayModes& operator=(const OverlayModes&) = delete;
    ~OverlayModes() { Set(_drawPathMode, _occlusionMode, _samples); }

private:
    void Set(int drawPathMode, short occlusionMode, int samples)
    {
        _window.SetDrawPathMode(drawPathMode);
        // Tests the mode found at the start, not the argument. Where it was 0, it is neither
        // switched off nor put back.
        if (_occlusionMode) // in small windows it is off by itself, and comes back with their size
            _window.SetOcclusionMode(occlusionMode);
        _window.SetNbJitteringSamples(samples);
    }

    QRTGraphicWindow& _window;
    const int _drawPathMode;
    const short _occlusionMode;
    const int _samples;
};

void QRTGraphicWindow::DrawRepPath(QRTRepPath& path, int flag)
{
    list<QRTRepPath> paths;
    paths.Append(&path);
    DrawRepPathes(paths, flag);
}

// The first path speaks for the whole list: its viewpoint is the one drawn, and its furtive state
// decides between drawing at once and a frame. Callers should therefore group paths by both. An
// empty list, a null first path or a viewpoint of another window ends the call without drawing.
void QRTGraphicWindow::DrawRepPathes(list<QRTRepPath>& paths, int flag)
{
    if (paths.IsEmpty() || !paths[0] || !TakesOverlays())
        return;
    QRTViewpoint* const viewpoint = paths[0]->GetViewpoint();
    if (!viewpoint || !GetListOfViewpoint().Contains(viewpoint))
        return;
    const bool isBetterInFrame =
        QRTGetNoZBufferSelectionMode() || IsAdvancedHighlightActivated() || Is_Super_Sampling_FSAA();
    if (viewpoint->Is3D() && !paths[0]->GetFurtive() && isBetterInFrame) { // what is furtive stands in none
        AskForFrame(*this);
        return;
    }
    // These guards last until the end of the method, so modes and planes also hold while
    // DrawingRepPath draws what was recorded.
    const OverlayModes modes(*this);
    const DepthsOfLastFrame depths(*viewpoint);
    const QRTInternal::DestructionsLocked locked;
    // This render only records, and is gone before the drawing begins. Where none can be made, the
    // drawing below still runs and resets the lists.
    if (const std::unique_ptr<QRTCullingRender> culling{CreateCullingRender()}) {
        if (ViewMode(QRTViewMode::WithoutHidden)) { // lines are all that shows
            culling->SetViewMode(QRTViewMode::WithoutHidden, 0);
            // Switched on after the mode without hidden lines, as a refinement of it: both are set
            // on the culling render, not on the window.
            culling->SetViewMode(QRTOutlineCullingRender::LinesByDepth, 1);
            culling->CoverLines(GetLetter()->GetSizeOfDots());
        }
        culling->DrawPathes(paths, *viewpoint, flag);
    }
    DrawingRepPath(viewpoint);
}

void QRTGraphicWindow::DrawFurtiveReps(const list<QRTRepPath>& paths)
{
    list<QRTViewpoint> views;
    // Views without furtive reps are left out, so nothing is recorded or drawn for them.
    for (QRTViewpoint* const view : GetListOfViewpoint())
        if (!view->GetFurtiveRepList().IsEmpty())
            views.Append(view);
    const bool isLeftToCaller = std::ranges::any_of(paths, [](const QRTRepPath* path) {
        // Looks for the first element of the path among the furtive reps of its viewpoint. A
        // single hit leaves the whole redraw to the caller.
        return path && path->GetViewpoint() && path->GetViewpoint()->GetFurtiveRepList().Contains((*path)[0]);
    });
    if (views.IsEmpty() || isLeftToCaller || !TakesOverlays())
        return;
    const OverlayModes modes(*this);
    const QRTInternal::DestructionsLocked locked;
    if (const std::unique_ptr<QRTCullingRender> culling{CreateCullingRender()}) {
        for (QRTViewpoint* const view : views) {
            const DepthsOfLastFrame depths(*view);
            // One view at a time, because the planes set just above belong to this camera alone.
            list<QRTViewpoint> only;
            only.Append(view);
            culling->DrawFurtive(only, 0, 0);
        }
    }
    DrawRecorded(views);
}

/// Not while a frame is under way: it shows all that there is.
bool QRTGraphicWindow::TakesOverlays() const
{
    // GetSlaveMode is true for a master as well as for a slave, so neither takes overlays. An
    // iterator list means that the frame manager still has a frame of this window in work.
    return !GetSlaveMode() && !_scheduler.GetFrameManager()->GetGWIteratorList(this);
}

void QRTGraphicWindow::DrawingRepPath(QRTViewpoint* viewpoint)
{
    list<QRTViewpoint> only;
    only.Append(viewpoint);
    DrawRecorded(only);
}

// Draws what the culling render has recorded in the given viewpoints. SetContext and UnsetContext
// enclose the drawing, and so do SwitchFront and SwitchBack inside them; each pair must stay
// complete.
void QRTGraphicWindow::DrawRecorded(list<QRTViewpoint>& viewpoints)
{
    if (SetContext()) {
        const std::unique_ptr<QRTDrawRender> render(CreateDrawingRender());
        if (QRTVisuContext* const context = GetVisuContext(); context && render) {
            // The render needs the storage of the context that it draws in, so both managers come
            // from the current one.
            render->SetGPUStorageManager(context->GetGPUStorageManager());
            render->SetTexturesStorageManager(context->GetTexturesStorageManager());
        }
        SwitchFront();
        if (render)
            DrawWithRender(*render, viewpoints);
        SwitchBack();
        UnsetContext();
    }
    // Also without a context: recordings left behind would otherwise be drawn again with the next
    // overlay.
    ResetDL(viewpoints);
}

void QRTGraphicWindow::UnDrawRepPath(QRTRepPath& path)
{
    if (path.GetPSOFaceZ()) {
        AskForFrame(*this);
        return;
    }
    list<QRTRepPath> paths;
    paths.Append(&path);
    UnDrawRepPathes(paths);
}

void QRTGraphicWindow::UnDrawRepPathes(list<QRTRepPath>& paths)
{
    // What isn't furtive is part of the picture itself, so only a new frame can take it away.
    // Again the first path decides for the list.
    if (paths.IsEmpty() || !paths[0] || !paths[0]->GetFurtive()) {
        AskForFrame(*this);
    } else if (IsRestorable()) {
        // The order counts: the saved picture comes back, the furtive reps that remain are drawn
        // over it, and then the result is shown. If none remain, the bare picture is what gets
        // swapped in.
        RestoreRenderBuffer();
        DrawFurtiveReps(paths);
        SwapBackBuffer();
    } else {
        // With no saved picture to go back to, the same paths are drawn once more, with flag 1.
        DrawRepPathes(paths, 1);
    }
}
