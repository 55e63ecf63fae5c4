/*
 * Trades fineness for speed while something moves. Begin starts a timer for the first frame, which
 * is still drawn at the resting precision; FrameBegins then sets the precision of each later frame
 * by whether the timer called the last one late, and End returns to the resting values.
 */
#include "frames/FramePace.h"

#include "frames/FrameTimer.h"
#include "settings/QRTVisualizationSettings.h"

#include <algorithm>

using namespace QRTInternal;

namespace {

constexpr float LeastStep = 1; // of the precisions

/// The longest time of a frame. 0: it may take any.
std::chrono::milliseconds GetLimit()
{
    const int rate = QRTGetMinimumFPSMode() ? QRTGetNumberOfMinimumFPS() : 0;
    // At 30 frames per second the limit is 33 ms, as the division drops the rest.
    return std::chrono::milliseconds(rate > 0 ? 1000 / rate : 0);
}

} // namespace

FramePace::FramePace() = default;
FramePace::FramePace(const FramePace& other) : _resting(other._resting.load()) {}
FramePace::~FramePace() = default;

void FramePace::Use(int on)
{
    _isUsed = on;
    _next = _resting;
    if (!on)
        _moving = Precision{0, 0};
}

void FramePace::Begin()
{
    const std::chrono::milliseconds limit = GetLimit();
    if (_isMoving || limit.count() == 0)
        return;
    _isMoving = true;
    _next = _resting;
    // If the last frame took 0.5 s and 10 per second are wanted, the step is 5 pixels.
    _step = std::max(_seconds * QRTGetNumberOfMinimumFPS(), LeastStep);
    _isLate = 0;
    if (!_timer)
        _timer = std::make_unique<FrameTimer>(_isLate);
    _timer->Start(limit);
}

void FramePace::FrameEnds()
{
    if (_isMoving)
        _timer->Stop();
}

/// Coarser by the whole step, finer by one that halves each time.
void FramePace::FrameBegins()
{
    constexpr Precision Finest{1, 2};
    if (!_isMoving)
        return;
    // Reads and clears the flag in one go. With a step of 5, a late frame takes culling from 2 to
    // 7; if the next is in time, the step becomes 2.5 and culling 5.
    if (_isLate.exchange(0)) {
        _next.sag += _step;
        _next.culling += static_cast<int>(_step);
    } else {
        _step = std::max(_step / 2, LeastStep);
        if (_next.sag > Finest.sag)
            _next.sag = std::max(_next.sag - _step, Finest.sag);
        if (_next.culling > Finest.culling)
            _next.culling = std::max(_next.culling - static_cast<int>(_step), Finest.culling);
    }
    _moving = _next;
    _timer->Start(GetLimit());
}

void FramePace::End()
{
    FrameEnds();
    _isMoving = false;
    _moving = Precision{0, 0};
    _isLate = 0;
}
