/*
 * Turns clock time into a progress from 0 to 100 and hands it to GoToStep. WakeUp first has to
 * count down the delay, as Step does nothing while the animation sleeps. After that, Step computes
 * the progress, shows it, and then decides whether to turn back, begin another run or report the
 * end.
 */
#include "viewpoints/QRTVisuAnimation.h"

#include "system/QRTTrace.h"
#include "threads/QRTClock.h"
#include "viewpoints/QRTVisuAnimationWeakRef.h"

#include <algorithm>
#include <utility>

namespace {

constexpr float Complete = 100;

} // namespace

QRTVisuAnimation::QRTVisuAnimation(float seconds, unsigned char backAndForth, int runCount, float delay)
    : _duration(backAndForth ? seconds / 2 : seconds),
      _delay(delay),
      _start(QRTGetClock()),
      _runCount(runCount),
      _isBackAndForth(backAndForth),
      _isSleeping(delay != 0)
{
    GetTrace().Print("NEW VISUANIMATION : %zx\n", reinterpret_cast<std::uintptr_t>(this));
}

QRTVisuAnimation::~QRTVisuAnimation()
{
    GetTrace().Print("DEL VISUANIMATION :%zx\n", reinterpret_cast<std::uintptr_t>(this));
    // The reference object outlives the animation until its holders release it, so it must forget
    // the pointer now.
    if (_weakReference)
        _weakReference->KillRef();
}

const QRTTrace& QRTVisuAnimation::GetTrace()
{
    static const QRTTrace trace("VisuAnimation", "Animations of views and reps");
    return trace;
}

unsigned char QRTVisuAnimation::Step()
{
    if (_isSleeping || _isStepping) // who hears of a step may turn the event loop
        return 0;
    const std::uint64_t now = QRTGetClock();
    // The way begins with the first step, so time lost before it doesn't skip any of the movement.
    if (!std::exchange(_hasStarted, true))
        _start = now;
    ++_stepCount;
    // The flag is set at first, so the first step shows progress 0 whatever the clock says.
    if (!std::exchange(_isProgressGiven, false)) {
        // The average time of a step is added: at the third step, after 0.3 s, the progress is
        // that of 0.4 s.
        const float elapsed = static_cast<float>(now - _start) / 1000;
        // When the frame will be seen that is being prepared. After a slow one that is told too late: nothing goes back for it
        _reached = std::max(_reached, elapsed + elapsed / _stepCount);
        SetProgressAt(_reached);
        if (_isReverse)
            _progress = Complete - _progress;
    }
    // Destroy sees this flag and only marks the animation, because the members are still needed
    // after GoToStep.
    _isStepping = true;
    GoToStep();
    _isStepping = false;
    if (_isEnding)
        return 1;

    // Exact comparison works here, as SetProgressAt gives precisely 100 from the duration on, and
    // the way back then precisely 0.
    const bool turns = _isBackAndForth && !_isReverse && _progress == Complete;
    const bool isRunOver = _isReverse ? _progress == 0 : _progress == Complete && !turns;
    if (!turns && !isRunOver)
        return 0;
    _isReverse = turns;
    _progress = 0;
    _stepCount = 0;
    _reached = 0;
    _start = now;
    // Only a finished run is counted, not a turn. With a count of 2, the first end compares 1 and
    // the second 2, which is the last.
    return isRunOver && _currentRun++ == _runCount;
}

void QRTVisuAnimation::Destroy()
{
    if (!_isStepping) {
        delete this;
        return;
    }
    _isEnding = true;
    if (QRTVisuAnimationWeakRef* const reference = std::exchange(_weakReference, nullptr))
        reference->KillRef();
}

void QRTVisuAnimation::SetProgressAt(float seconds)
{
    // A duration of 0 gives 100 at once, without a division, for any time from 0 on.
    _progress = seconds < _duration ? std::max(seconds, 0.f) / _duration * Complete : Complete;
}

float QRTVisuAnimation::WakeUp()
{
    if (!_isSleeping)
        return 0;
    const std::uint64_t now = QRTGetClock();
    const float slept = static_cast<float>(now - _start);
    _isSleeping = slept < _delay;
    // Of 500 ms, 300 are left after 200; the next call measures from now.
    _delay = _isSleeping ? _delay - slept : 0;
    _start = now;
    return _delay;
}

void QRTVisuAnimation::FirstValuation(float seconds)
{
    // Later steps stay at this time until the clock has passed it.
    _reached = seconds;
    SetProgressAt(seconds);
    _isProgressGiven = true;
}

void QRTVisuAnimation::CutShort()
{
    _progress = Complete;
    _isProgressGiven = true;
}

void QRTVisuAnimation::CutShortImmediately()
{
    CutShort();
    GoToStep();
}

// --- Weak references -------------------------------------------------------------------------------------------------

QRTVisuAnimationWeakRef* QRTVisuAnimation::GetWeakRef()
{
    if (_weakReference)
        _weakReference->AddRef();
    else
        _weakReference = new QRTVisuAnimationWeakRef(this);
    return _weakReference;
}

int QRTVisuAnimationWeakRef::Release()
{
    if (--_references > 0)
        return _references;
    // Unlinks the animation first, or it would keep a pointer to a deleted reference.
    SetComponent(nullptr);
    delete this;
    return 0;
}

void QRTVisuAnimationWeakRef::SetComponent(QRTVisuAnimation* animation)
{
    // Done before the new link, so that setting the same animation again doesn't empty this very
    // reference.
    if (_animation)
        _animation->_weakReference = nullptr;
    _animation = animation;
    if (!_animation)
        return;
    if (_animation->_weakReference)
        _animation->_weakReference->KillRef();
    _animation->_weakReference = this;
}
