/*
 * Moves a viewpoint step by step and tells its viewer about it. Each step compares the viewpoint's
 * place with the one that the last step left; a difference means that someone else moved it, and
 * the animation is cut short.
 */
#include "viewpoints/ViewpointAnimation.h"

#include "system/QRTCallbackManager.h"
#include "viewers/QRTVizViewer.h"

namespace QRTInternal {

namespace {

QRTRef<QRTViewpoint> CopyOf(const QRTViewpoint* viewpoint)
{
    return QRTRef<QRTViewpoint>::Take(viewpoint ? viewpoint->Clone() : nullptr);
}

} // namespace

ViewpointAnimation::ViewpointAnimation(float seconds, QRTViewpoint* viewpoint, const QRTViewpoint* target)
    : QRTVisuAnimation(seconds, 0, 1, 0), _viewpoint(viewpoint), _start(CopyOf(viewpoint)), _end(CopyOf(target))
{}

void ViewpointAnimation::GoToStep()
{
    if (!_viewpoint || !_end)
        return;
    const float part = GetProgress() / 100;
    if (!IsOnItsWay()) {
        CutShort();
        TellViewer(QRTVizViewer::VIEWER_END_VIEWPOINT_ANIMATION());
        return;
    }
    TellViewer(QRTVizViewer::VIEWER_BEGIN_VIEWPOINT_ANIMATION());
    // Asked only now, since a callback of the event above may have ended the animation.
    if (IsEnding())
        return;
    _isPassingBy = part < 1;
    MoveTo(part);
    _isPassingBy = false;
    // Read back after the move, so that the next step compares with what the viewpoint really
    // holds.
    _left = GetPlace(*_viewpoint);
    if (part == 1)
        TellViewer(QRTVizViewer::VIEWER_END_VIEWPOINT_ANIMATION());
}

bool ViewpointAnimation::IsOnItsWay() const
{
    return GetPlace(*_viewpoint) == (_left ? *_left : GetPlace(*_start));
}

void ViewpointAnimation::TellViewer(const char* event) const
{
    QRTVizViewer* const viewer = _viewpoint->GetVizViewer();
    if (viewer && viewer->HasCallbackManager())
        viewer->GetCallbackManager()->DispatchCallbacks(event);
}

} // namespace QRTInternal
