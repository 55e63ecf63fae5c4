#pragma once

#include <cstdint>

class QRTTrace;
class QRTVisuAnimationWeakRef;

/// Something that changes with time. A graphic window lets it make a step for each frame, and ends it when it is over. End it
/// earlier by `Destroy`, which also works during one of its steps.
///
/// In each run its progress goes from 0 to 100. With `backAndForth` it goes to 100 and back to 0, each in half the time.
class QRTVisuAnimation
{
public:
    /// `delay` tells after how many milliseconds it begins. With a `runCount` of 0 it never ends.
    QRTVisuAnimation(float seconds, unsigned char backAndForth, int runCount, float delay);
    QRTVisuAnimation(const QRTVisuAnimation&) = delete;
    QRTVisuAnimation& operator=(const QRTVisuAnimation&) = delete;
    virtual ~QRTVisuAnimation();

    unsigned char Step(); ///< 1: it is over
    /// Ends it, if it makes a step right now then after that. Weak references to it are empty at once.
    void Destroy();

    // The time before the first step
    float WakeUp(); ///< how many milliseconds are left; 0: it has begun
    unsigned char IsSleeping() const { return _isSleeping; }
    float GetDelay() const { return _delay; }

    // These functions tell how far the next step goes, whatever time has passed
    void FirstValuation(float seconds);
    void CutShort();
    void CutShortImmediately(); ///< goes to the end at once

    QRTVisuAnimationWeakRef* GetWeakRef(); ///< the caller gets a reference

    static const QRTTrace& GetTrace(); ///< the trace that notes which animations begin and end

protected:
    virtual void GoToStep() {} ///< override it to show the present progress
    float GetProgress() const { return _progress; }
    bool IsEnding() const { return _isEnding; } ///< true: it was ended during the present step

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
