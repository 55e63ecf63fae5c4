#pragma once

#include "frames/QRTPassIterator.h"

/// Gets frames and lets them advance: every Launch brings each frame that is started one entry further.
class QRTPassLauncher
{
public:
    QRTPassLauncher() = default;
    QRTPassLauncher(const QRTPassLauncher&) = delete;
    QRTPassLauncher& operator=(const QRTPassLauncher&) = delete;
    virtual ~QRTPassLauncher() = default;

    virtual void AddFrame(QRTPassIterator* frame); ///< it stays the caller's
    virtual void Launch() = 0;
    virtual void Clear(); ///< forgets the frames

    static void RunPass(QRTPass& pass, QRTFrameData& frame); ///< one that throws drops the frame

protected:
    using Frames = std::vector<QRTPassIterator*>;

    void SortWaiting(const char* who);
    virtual void StartFrame(QRTPassIterator& frame); ///< one that waited

    /// One step on the calling thread. One frame is under way at a time, so that no resource needs a lock.
    void LaunchHere(const char* sorter, const char* runner);

    Frames _started, _waiting;
};

/// Draws a support at once.
class QRTDirectPassLauncher : public QRTPassLauncher
{
public:
    void Launch() override { LaunchHere("DrawDirectPassLauncher", "DrawDirectPassLauncher"); }
};
