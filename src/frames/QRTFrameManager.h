#pragma once

#include "frames/QRTGWFrames.h"

class QRTPassLauncher;
class QRTVisualizationScheduler;

/// Turns requests to draw windows into frames, and runs these: each draw job brings every frame under way one entry
/// further, and asks for the next job while frames are left. All on the thread of the window system.
class QRTFrameManager
{
public:
    explicit QRTFrameManager(QRTVisualizationScheduler& scheduler);
    QRTFrameManager(const QRTFrameManager&) = delete;
    QRTFrameManager& operator=(const QRTFrameManager&) = delete;
    virtual ~QRTFrameManager();

    void DrawRequest(QRTGraphicWindow* window); ///< a frame that waits already serves all requests
    void DoDrawJob();
    void RunGraphics();                                   ///< runs a draw job with the passes as they are
    bool SendEventInEventLoop(QRTGraphicWindow* window);  ///< asks for a draw job; false: the window can't
    void ResetAndRedraw();                                ///< all frames begin anew
    void UnregisterGW(QRTGraphicWindow* window);          ///< it ends, or can't be seen any more: its frames go
    void DropBegunFrames(const QRTGraphicWindow& window); ///< it shows a newer picture than theirs
    void SetNewAlgoOnGW(QRTGraphicWindow* window);        ///< builds its tree of passes anew
    void ReinitGWFrames(QRTGraphicWindow* window);        ///< a frame that waits takes the passes of the new tree
    bool HasFrames() const { return !_windows.empty(); }

    // For programs that turn an event loop of their own
    void InitEventLoopCB() {}
    void EventLoopCB() { DoDrawJob(); }
    void ReleaseEventLoopCB() {}
    void SwitchToSlaveScheduling() {}

    QRTGWFrames* GetGWIteratorList(const QRTGraphicWindow* window) const; ///< null: it has no frames
    QRTList<QRTGWFrames> GiveAllFrames() const;
    QRTList<QRTPassIterator> GiveAllPassIterators() const;

private:
    using Windows = std::vector<QRTRef<QRTGraphicWindow>>;
    using Positions = std::vector<std::pair<std::uint64_t, const QRTPass*>>; // frames, and what each runs next

    using FreshFrames = std::vector<std::pair<std::uint64_t, QRTRef<QRTGraphicWindow>>>;

    Windows GetWindows() const;
    void RunStep(Windows& finished);
    void LaunchFrames();
    Positions GetPositions() const;
    FreshFrames GetFreshFrames() const;
    void TraceFrames() const;
    void PostNextJob();

    QRTVisualizationScheduler& _scheduler;
    std::vector<std::unique_ptr<QRTGWFrames>> _windows; // those with frames, in the order of their first requests
    std::unique_ptr<QRTPassLauncher> _launcher;         // made by the first job
    bool _isJobPosted = false, _isRunning = false;
    Windows _requests; // that came while passes ran
};
