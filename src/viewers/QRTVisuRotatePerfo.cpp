/*
 * Times a viewer by a loop that the window's swaps keep going. InitRotatePerfo subscribes and
 * draws once; each swap then comes to OnSwap, which counts the frame, adds up its times and either
 * turns the camera for another step or ends the run and tells its listeners. The sums stay in
 * `_durations` until the next InitRotatePerfo.
 */
#include "viewers/QRTVisuRotatePerfo.h"

#include "basics/GetTimeInMilliseconds.h"
#include "frames/QRTPassContainer.h"
#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTMathTransformation.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTSwapEvent.h"
#include "system/As.h"
#include "system/QRTCallbackManager.h"
#include "system/QRTRef.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>

using QRTInternal::As;

QRTVisuRotatePerfo::QRTVisuRotatePerfo(QRTVizViewer* viewer) : _viewer(viewer)
{
    const QRTSupport* const support = viewer ? viewer->GetSupport() : nullptr;
    if (!support)
        return;
    // Slot 0 is the whole frame, and the passes follow from slot 1 in the order of the container.
    // AddDurations relies on this order.
    _durations.emplace_back("Visualization Time");
    if (QRTPassContainerGeneral* const passes = support->GetPassContainer())
        for (const QRTPass* const pass : passes->GetSerialMembers())
            _durations.emplace_back(pass->GetName());
}

QRTVisuRotatePerfo::~QRTVisuRotatePerfo()
{
    Stop();
}

void QRTVisuRotatePerfo::InitRotatePerfo(int frameCount, float degreesPerFrame, int axis, int withUpdates,
                                         int timeLimit)
{
    if (!_viewer)
        return;
    _frameCount = frameCount;
    _degreesPerFrame = degreesPerFrame;
    _axis = axis;
    // A negative limit becomes 0, which means no limit.
    _timeLimit = static_cast<unsigned>(std::max(timeLimit, 0));
    for (QRTVizDuration& duration : _durations)
        duration.SetTimes(0, 0);
    auto* const window = As<QRTGraphicWindow>(_viewer->GetSupport());
    // A run under way keeps its callbacks, its frame count and its last time. Only the sums and
    // the settings above are new, and the next swap uses them.
    if (_swapCallback || frameCount < 1 || !window)
        return;
    _swapCallback = AddCallback(window, QRTGraphicWindow::GRAPHICWINDOW_SWAP(), &QRTVisuRotatePerfo::OnSwap);
    if (withUpdates) {
        _updateCallback = AddCallback(window, QRTGraphicWindow::GRAPHICWINDOW_UPDATE(), &QRTVisuRotatePerfo::OnUpdate);
        _animated = _viewer->GetMain3DViewpoint();
        _animated->StartAnimation(this);
    }
    _frames = 0;
    // The first frame is measured from here to the time stamp of the first swap.
    _lastTime = static_cast<unsigned>(GetTimeInMilliseconds());
    _viewer->Draw();
}

void QRTVisuRotatePerfo::Stop()
{
    // The ids are zeroed as they are handed over, because InitRotatePerfo takes a `_swapCallback`
    // other than 0 for a run under way.
    RemoveCallback(std::exchange(_swapCallback, 0));
    RemoveCallback(std::exchange(_updateCallback, 0));
    if (_animated)
        _animated->StopAnimation(this);
    _animated = nullptr;
}

void QRTVisuRotatePerfo::GetValues(QRTVizDuration*& durations, int& count) const
{
    count = static_cast<int>(_durations.size());
    durations = new QRTVizDuration[_durations.size()];
    std::copy(_durations.begin(), _durations.end(), durations);
}

// --- Frames ----------------------------------------------------------------------------------------------------------

void QRTVisuRotatePerfo::OnUpdate(const char*, void*, QRTNotification*, void*, int)
{
    if (_viewer)
        _viewer->Draw();
}

void QRTVisuRotatePerfo::OnSwap(const char*, void*, QRTNotification* event, void*, int)
{
    const QRTRef<QRTVisuRotatePerfo> held(this); // whoever hears of the end may need it no longer
    ++_frames;
    if (event)
        AddDurations(*event);
    // Compares the summed time, not that of one frame: with a limit of 1000, a sum of 1000 goes on
    // and 1001 ends the run.
    const bool isLate = _timeLimit && !_durations.empty() && _durations[0].GetElapsedTime() > _timeLimit;
    // With a frame count of 3, swaps 1 to 3 turn the camera and swap 4 ends the run, so four
    // frames are timed.
    if (_viewer && _frames <= _frameCount && !isLate) {
        TurnCamera(*_viewer->GetMain3DViewpoint());
        return;
    }
    // Stopped before the listeners hear of it, so that one of them can begin a new run at once.
    Stop();
    GetCallbackManager()->DispatchCallbacks(END_ROTATE_PERFO());
}

/// The passes share the time from frame to frame as they shared the frame's own.
void QRTVisuRotatePerfo::AddDurations(const QRTNotification& event)
{
    const auto* const swap = As<QRTSwapEvent>(&event);
    if (!swap || _durations.empty())
        return;
    const auto add = [](QRTVizDuration& sum, unsigned elapsed) { sum.SetTimes(0, sum.GetElapsedTime() + elapsed); };
    const unsigned time = swap->GetTimeStamp(), elapsed = time - _lastTime;
    std::size_t pass = 0;
    for (const QRTVizDuration* const all : swap->GetDurations())
        for (const QRTVizDuration* const part : all->GetChildList())
            if (++pass < _durations.size() && all->GetElapsedTime() > 0) // there may be more passes by now
                add(_durations[pass], static_cast<unsigned>(static_cast<std::uint64_t>(part->GetElapsedTime()) *
                                                            elapsed / all->GetElapsedTime()));
    add(_durations[0], elapsed);
    _lastTime = time;
}

void QRTVisuRotatePerfo::TurnCamera(QRT3DViewpoint& camera) const
{
    const QRTMathPoint target(camera.GetTarget()), eye(camera.GetOrigin());
    const QRTMathVector sight(camera.GetSightDirection()), up(camera.GetUpDirection());
    const QRTMathDirection axis = _axis == Up      ? QRTMathDirection(up)
                                  : _axis == Right ? QRTMathDirection(sight ^ up)
                                  : _axis == Sight ? QRTMathDirection(sight)
                                                   : QRTMathDirection();
    // The axis runs through the target, so the eye circles around it and the target stays where it
    // is.
    const QRTMathTransformation turn(QRTMathLine(target, axis), _degreesPerFrame * QRTDegreeToRadian);
    // About the line of sight only the up direction turns; the eye keeps its exact place.
    const QRTMathPoint newEye = _axis == Sight ? eye : turn * eye;
    const QRTMathVector newUp = _axis == Sight ? turn * up : up;

    camera.BeginModification();
    camera.SetOrigin(QRTMathPointf(newEye));
    camera.SetTarget(QRTMathPointf(target));
    camera.SetSightDirectionAs(QRTMathDirectionf(target - newEye));
    // A projection direction of its own has to make the same turn as the camera.
    if (camera.IsProjectionDirection())
        camera.SetProjectionDirectionAs(QRTMathDirectionf(turn * QRTMathVector(camera.GetProjectionDirection())));
    camera.SetUpDirection(QRTMathDirectionf(newUp));
    camera.SetFocus(static_cast<float>(newEye.DistanceTo(target)));
    camera.EndModification(1);
}
