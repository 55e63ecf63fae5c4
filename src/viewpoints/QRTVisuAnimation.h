#pragma once

#include <cstdint>

class QRTTrace;
class QRTVisuAnimationWeakRef;

/// A timed change that a graphic window steps with each frame, and ends when it is over. Whoever ends one earlier does so
/// with `Destroy`: its own step may be what leads there.
///
/// Its progress goes from 0 to 100 in each run. Back and forth it returns to 0 within the run, each way in half the time.
class QRTVisuAnimation
{
public:
    /// The delay is in milliseconds. A run count of 0 never ends.
    QRTVisuAnimation(float seconds, unsigned char backAndForth, int runCount, float delay);
    QRTVisuAnimation(const QRTVisuAnimation&) = delete;
    QRTVisuAnimation& operator=(const QRTVisuAnimation&) = delete;
    virtual ~QRTVisuAnimation();

    unsigned char Step(); ///< 1: it is over
    void Destroy();       ///< now, or after the step that it takes; the references to it are empty at once

    // The delay before the first step
    float WakeUp(); ///< what is left of it, in milliseconds; 0: awake
    unsigned char IsSleeping() const { return _isSleeping; }
    float GetDelay() const { return _delay; }

    // What the next step takes instead of the time that has passed
    void FirstValuation(float seconds);
    void CutShort();
    void CutShortImmediately(); ///< without waiting for the step

    QRTVisuAnimationWeakRef* GetWeakRef(); ///< with a reference for the caller

    static const QRTTrace& GetTrace(); ///< of animations that come and go

protected:
    virtual void GoToStep() {} ///< shows the progress
    float GetProgress() const { return _progress; }
    bool IsEnding() const { return _isEnding; } ///< somebody has ended it inside this step

private:
    friend class QRTVisuAnimationWeakRef;

    void SetProgressAt(float seconds);

    const float _duration; // of one way
    float _progress = 0, _delay;
    std::uint64_t _start = 0; // of the sleep, then of the way
    int _stepCount = 0;       // on that way
    float _reached = 0;       // the same, in seconds
    int _currentRun = 1;
    const int _runCount;
    const bool _isBackAndForth;
    bool _isReverse = false, _isSleeping, _hasStarted = false, _isProgressGiven = true;
    bool _isStepping = false, _isEnding = false;
    QRTVisuAnimationWeakRef* _weakReference = nullptr;
};
