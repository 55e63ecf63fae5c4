#pragma once

#include <atomic>
#include <memory>

namespace QRTInternal {

class FrameTimer;

/// How fine pictures are. While something moves and the settings ask for a least frame rate, a frame that takes too long is
/// cut short, the next one is coarser at once, and later ones get finer by and by.
class FramePace
{
public:
    struct Precision // in pixels
    {
        float sag = 0.5f;
        int culling = 2;
    };

    FramePace();
    FramePace(const FramePace& other); ///< nothing moves in a copy
    FramePace& operator=(const FramePace&) = delete;
    ~FramePace();

    Precision GetPrecision() const ///< how fine the next frame is to be
    {
        const Precision moving = _moving;
        return moving.culling > 0 ? moving : _resting.load();
    }
    void TakePrecisionOf(const FramePace& other) { _resting = other._resting.load(); }
    void SetSag(float pixels) { _resting = Precision{pixels, _resting.load().culling}; }
    void SetCulling(int pixels) { _resting = Precision{_resting.load().sag, pixels}; }

    void Use(int on); ///< off: the last picture is as fine as before
    int IsUsed() const { return _isUsed; }
    int IsInterrupted() const { return _isLate.load(std::memory_order_relaxed); } ///< the frame is to end now
    void SetInterrupted(int on) { _isLate = on; }                                 ///< from any thread

    void Begin();                                            ///< the first frame of a movement begins
    void FrameEnds();                                        ///< a frame is drawn
    void FrameBegins();                                      ///< the next one
    void End();                                              ///< the movement is over
    void SetFrameTime(float seconds) { _seconds = seconds; } ///< how long the last frame took

private:
    std::atomic<Precision> _resting{Precision()};
    std::atomic<Precision> _moving{Precision{0, 0}}; // 0 while nothing does: written by frames
    std::atomic<int> _isLate = 0;
    int _isUsed = 0;
    bool _isMoving = false;
    float _step = 0, _seconds = 0;
    Precision _next;
    std::unique_ptr<FrameTimer> _timer; // raises _isLate
};

} // namespace QRTInternal
