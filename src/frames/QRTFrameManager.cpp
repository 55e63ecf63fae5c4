/*
 * Keeps the frames of each window and moves them on in draw jobs from the event loop, normally by
 * one entry a job. DrawRequest adds a frame that waits and posts a job; DoDrawJob brings passes
 * and animations up to date and calls RunGraphics, which lets RunStep launch the current entries,
 * remove finished frames and take up requests that came meanwhile. One job serves all windows,
 * which _isJobPosted keeps track of, and _isRunning protects the lists while passes run. What is
 * left gets another job before the host is told of swaps and updates.
 */
#include "frames/QRTFrameManager.h"

#include "card/FrameTraces.h"
#include "command/QRTRecord.h"
#include "frames/QRTMTPassLauncher.h"
#include "frames/QRTPassContainer.h"
#include "frames/QRTVisualizationScheduler.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTWindowsDrawingArea.h"

#include <algorithm>
#include <utility>

using namespace QRTInternal;

namespace {

// Skips null and keeps the order in which windows first came. The element type holds a reference,
// so a window lives at least as long as its entry.
template <class Windows>
void AddAbsent(Windows& windows, QRTGraphicWindow* window)
{
    if (window && std::ranges::find(windows, window, &QRTRef<QRTGraphicWindow>::Get) == windows.end())
        windows.emplace_back(window);
}

/// Slaves don't speak for themselves: the windows whose pictures they show do, after all others.
template <class Windows, class Send>
void Notify(const Windows& windows, const Send& send)
{
    // If slaves A and B show the pictures of M, and W is a plain window, W is told first and then
    // M, once for both slaves.
    Windows masters;
    for (const QRTRef<QRTGraphicWindow>& window : windows)
        if (window->GetSlaveMode())
            AddAbsent(masters, window->GetVirtualWindow());
        else
            send(*window);
    for (const QRTRef<QRTGraphicWindow>& master : masters)
        send(*master);
}

} // namespace

QRTFrameManager::QRTFrameManager(QRTVisualizationScheduler& scheduler) : _scheduler(scheduler) {}

QRTFrameManager::~QRTFrameManager() = default;

// --- Requests --------------------------------------------------------------------------------------------------------

void QRTFrameManager::DrawRequest(QRTGraphicWindow* window)
{
    if (!window || window->IsDeprecated())
        return;
    window->UnsetExposeJustDoneFlag();
    // Nothing is queued for a window whose drawing is discarded; its area is told to draw later.
    if (window->IsDrawDiscarded()) {
        window->GetDrawingArea()->DrawWhenSeen();
        return;
    }
    // The frames are being walked through and launched at this time, so adding one could
    // invalidate iterators. RunStep repeats the request once the launch is over.
    if (_isRunning) {
        AddAbsent(_requests, window);
        return;
    }
    if (QRTPassContainerGeneral* const root = window->GetPassContainer()) {
        // In slave mode without a virtual window there is no picture to share, so the request goes
        // to its slave windows one by one.
        if (window->GetSlaveMode() && !window->GetVirtualWindow()) {
            for (int i = 0; i < window->GetNbSlaveWindow(); ++i)
                DrawRequest(window->GetSlaveWindow(i));
        } else {
            QRTGWFrames* frames = GetGWIteratorList(window);
            if (!frames)
                frames = _windows.emplace_back(std::make_unique<QRTGWFrames>(*window)).get();
            // A window has at most one frame waiting: three requests before the next job give one
            // new frame. Frames that have begun don't count, so a new one can queue up behind
            // them.
            if (frames->FindNotBegun() == frames->GetFrames().end())
                frames->GetFrames().push_back(std::make_unique<QRTPassIterator>(root->GetSerialMembers()));
        }
    }
    if (!_isJobPosted)
        SendEventInEventLoop(window);
}

bool QRTFrameManager::SendEventInEventLoop(QRTGraphicWindow* window)
{
    constexpr int RecorderAsksForDrawing = 2;
    QRTWindowsDrawingArea* const area = window ? window->GetDrawingArea() : nullptr;
    // False means that no job was posted, and _isJobPosted stays as it was; the frames keep
    // waiting for a later one.
    if (QRTRecord::RecordMod() == RecorderAsksForDrawing || !area || !area->GetPtrClientDC())
        return false;
    // Set before the event is sent, so that a job which ran within that call could clear it again.
    _isJobPosted = true;
    area->SendDoUpdateInEventQueue();
    return true;
}

void QRTFrameManager::PostNextJob()
{
    // Goes on to the next window if one can't take the event, for example because it has no device
    // context; the first success ends the loop.
    for (std::size_t i = 0; !_isJobPosted && i < _windows.size(); ++i)
        SendEventInEventLoop(&_windows[i]->GetWindow());
}

void QRTFrameManager::UnregisterGW(QRTGraphicWindow* window)
{
    GetSchedulerTrace().Print("QRTFrameManager Unregistering GW %p\n", static_cast<void*>(window));
    // The launcher works with bare pointers to these frames, so they are only marked here, and
    // RunStep removes them.
    if (_isRunning) { // what runs can't go at once: it ends with this step
        if (QRTGWFrames* const frames = GetGWIteratorList(window))
            for (const std::unique_ptr<QRTPassIterator>& frame : frames->GetFrames())
                frame->GetFrameData()->Drop();
        return;
    }
    // The cache is looked after only if frames have really gone, since it is their end that may
    // let destroyed elements go.
    if (std::erase_if(_windows, [=](const auto& frames) { return &frames->GetWindow() == window; }))
        _scheduler.ManageCurrentDestroyedCache();
    _isJobPosted = false; // it may have been this window's
    PostNextJob();
}

/// They end with the next job, which tells the host as usual.
void QRTFrameManager::DropBegunFrames(const QRTGraphicWindow& window)
{
    if (QRTGWFrames* const frames = GetGWIteratorList(&window))
        for (const std::unique_ptr<QRTPassIterator>& frame : frames->GetFrames())
            if (!frame->HasNotBegun())
                frame->GetFrameData()->Drop();
}

QRTFrameManager::Windows QRTFrameManager::GetWindows() const
{
    Windows windows;
    for (const std::unique_ptr<QRTGWFrames>& frames : _windows)
        windows.emplace_back(&frames->GetWindow());
    return windows;
}

void QRTFrameManager::ResetAndRedraw()
{
    // Collected before the clearing, which takes away the frames that name the windows. While
    // passes run, DrawRequest merely notes the windows.
    const Windows windows = GetWindows();
    if (!_isRunning) // else they finish, and new ones follow
        _windows.clear();
    for (const QRTRef<QRTGraphicWindow>& window : windows)
        DrawRequest(window.Get());
}

void QRTFrameManager::SetNewAlgoOnGW(QRTGraphicWindow* window)
{
    if (!window)
        return;
    window->UpdateAlgo();
    window->UncachePassContainer();
    // Comes last, because it compares the waiting frame with the passes that the window has by
    // now.
    ReinitGWFrames(window);
}

void QRTFrameManager::ReinitGWFrames(QRTGraphicWindow* window)
{
    QRTGWFrames* const frames = GetGWIteratorList(window);
    if (!frames || !window->GetPassContainer() || _isRunning)
        return;
    // Only the waiting frame is exchanged; those that have begun go on with the passes they
    // started with. It is judged by its first entry, and an empty list of passes always leads to a
    // new iterator.
    const auto waiting = frames->FindNotBegun();
    const list<QRTPass> passes = window->GetPassContainer()->GetSerialMembers();
    if (waiting != frames->GetFrames().end() && (passes.IsEmpty() || (*waiting)->GetCurrentEntry() != passes[0]))
        *waiting = std::make_unique<QRTPassIterator>(passes);
}

// --- Frames ----------------------------------------------------------------------------------------------------------

QRTGWFrames* QRTFrameManager::GetGWIteratorList(const QRTGraphicWindow* window) const
{
    for (const std::unique_ptr<QRTGWFrames>& frames : _windows)
        if (&frames->GetWindow() == window)
            return frames.get();
    return nullptr;
}

list<QRTGWFrames> QRTFrameManager::GiveAllFrames() const
{
    list<QRTGWFrames> all;
    for (const std::unique_ptr<QRTGWFrames>& frames : _windows)
        all.Append(frames.get());
    return all;
}

list<QRTPassIterator> QRTFrameManager::GiveAllPassIterators() const
{
    list<QRTPassIterator> all;
    for (const std::unique_ptr<QRTGWFrames>& frames : _windows)
        for (const std::unique_ptr<QRTPassIterator>& frame : frames->GetFrames())
            all.Append(frame.get());
    return all;
}

// Pairs each frame's number with its current entry, so that RunGraphics can see what has moved.
// Numbers are used because a new iterator might get the address of a deleted one.
QRTFrameManager::Positions QRTFrameManager::GetPositions() const
{
    Positions positions;
    for (const QRTPassIterator* frame : GiveAllPassIterators())
        positions.emplace_back(frame->GetFrameData()->GetFrameID(), frame->GetCurrentEntry());
    return positions;
}

/// Those that haven't begun, with their windows.
QRTFrameManager::FreshFrames QRTFrameManager::GetFreshFrames() const
{
    FreshFrames fresh;
    for (const std::unique_ptr<QRTGWFrames>& frames : _windows)
        for (const std::unique_ptr<QRTPassIterator>& frame : frames->GetFrames())
            if (frame->HasNotBegun())
                fresh.emplace_back(frame->GetFrameData()->GetFrameID(), &frames->GetWindow());
    return fresh;
}

void QRTFrameManager::TraceFrames() const
{
    const QRTTrace& trace = GetSchedulerTrace();
    if (!trace.IsActive())
        return;
    for (const std::unique_ptr<QRTGWFrames>& frames : _windows) {
        trace.Print("GW %p has %d frames :\n", static_cast<void*>(&frames->GetWindow()),
                    static_cast<int>(frames->GetFrames().size()));
        for (const std::unique_ptr<QRTPassIterator>& frame : frames->GetFrames()) {
            QRTPass* const entry = frame->GetCurrentEntry();
            trace.Print("\tIterator %p --> %s %p\n", static_cast<void*>(frame.get()),
                        entry ? entry->GetDescription().ConvertToChar() : "?", static_cast<void*>(entry));
        }
    }
}

// --- Draw jobs -------------------------------------------------------------------------------------------------------

void QRTFrameManager::DoDrawJob()
{
    if (_isRunning) // somebody turns the event loop meanwhile
        return;
    const Windows windows = GetWindows(); // stay until the job is over, and with them the scheduler
    try {
        for (const QRTRef<QRTGraphicWindow>& window : windows) {
            if (window->GetUpdatePassAlgoFlag()) {
                SetNewAlgoOnGW(window.Get());
            } else { // the host may have given it other passes since the frame was asked for
                window->UncachePassContainer();
                ReinitGWFrames(window.Get());
            }
            window->StepAnimations();
        }
    } catch (...) { // of the host, who hears of each step: the frames come with another job
        // If the mark stayed, DrawRequest would believe that a job is still to come and would post
        // none.
        _isJobPosted = false;
        PostNextJob();
        throw;
    }
    // Cleared before the frames run, so that PostNextJob can post the next job at the end of
    // RunGraphics.
    _isJobPosted = false;
    RunGraphics();
}

void QRTFrameManager::RunGraphics()
{
    if (_isRunning)
        return;
    if (!_launcher)
        _launcher = std::make_unique<QRTMTPassLauncher>(_scheduler);
    TraceFrames();
    // While recording, a frame is drawn completely within this call. The loop ends when no windows
    // are left, or when a step changes no position, since otherwise a frame that is stuck would
    // keep it going forever.
    const bool runsToTheEnd = QRTRecord::IsRecorded();
    const Positions first = GetPositions();
    const FreshFrames fresh = GetFreshFrames();
    Positions before, now = first;
    Windows finished, advanced;
    do {
        before = std::move(now);
        RunStep(finished);
        now = GetPositions();
    } while (runsToTheEnd && !_windows.empty() && now != before);

    // Finds frames that were there at the start and now stand at another entry. Those that have
    // ended are no longer in the lists and count as finished instead.
    for (const std::unique_ptr<QRTGWFrames>& frames : _windows)
        for (const std::unique_ptr<QRTPassIterator>& frame : frames->GetFrames())
            for (const auto& [identifier, entry] : first)
                if (identifier == frame->GetFrameData()->GetFrameID() && entry != frame->GetCurrentEntry())
                    AddAbsent(advanced, &frames->GetWindow());
    for (const auto& [identifier, window] : fresh) // a frame of one step has no other moment to be told of
        if (!runsToTheEnd && std::ranges::find(now, identifier, &Positions::value_type::first) == now.end())
            AddAbsent(advanced, window.Get());
    // Done before the host is told, so that the remaining frames have their job even if one of its
    // handlers throws.
    PostNextJob();

    Notify(finished, [](QRTGraphicWindow& window) { window.GenerateSwapEvent(); });
    bool isFirst = true;
    // Only the first window told gets true: for A and B the calls pass true and then false.
    Notify(advanced, [&](QRTGraphicWindow& window) { window.GenerateUpdateEvent(std::exchange(isFirst, false)); });
}

/// What is to be done before frames, and their passes, may ask for more of them: that waits.
void QRTFrameManager::LaunchFrames()
{
    // The destructor resets the mark even if a pass throws; otherwise all later jobs would return
    // at once.
    struct Running
    {
        explicit Running(bool& mark) : mark(mark) { mark = true; }
        ~Running() { mark = false; }
        bool& mark;
    } const running(_isRunning);
    // Pointers from the step before must go first, because RunStep may have deleted some of those
    // frames since.
    _launcher->Clear();
    for (const std::unique_ptr<QRTGWFrames>& frames : _windows)
        for (const std::unique_ptr<QRTPassIterator>& frame : frames->GetFrames()) {
            // Done just once for a frame, before its first entry is launched.
            if (frame->HasNotBegun())
                frames->GetWindow().InitAlgoData(frame->GetFrameData());
            _launcher->AddFrame(frame.get());
        }
    _launcher->Launch();
}

/// Brings all frames one entry further. Those that come to their end go, and their windows are added.
void QRTFrameManager::RunStep(Windows& finished)
{
    const Windows windows = GetWindows(); // passes may give up the last other reference
    LaunchFrames();
    bool hasFinished = false;
    for (const std::unique_ptr<QRTGWFrames>& frames : _windows)
        std::erase_if(frames->GetFrames(), [&](const std::unique_ptr<QRTPassIterator>& frame) {
            if (!frame->IsFinished())
                return false;
            if (!frame->GetFrameData()->IsDropped()) // else the window shows another picture
                frames->GetWindow().SetLastFrameData(frame->GetFrameData());
            // Dropped frames are reported as finished too, though they leave the window's last
            // frame data alone.
            AddAbsent(finished, &frames->GetWindow());
            return hasFinished = true;
        });
    // Windows without frames go only now, as the loop above still walks through the list.
    std::erase_if(_windows, [](const auto& frames) { return frames->GetFrames().empty(); });
    if (hasFinished)
        _scheduler.ManageCurrentDestroyedCache();
    // The list is emptied before the requests are repeated. _isRunning is false again by now, so
    // they make real frames instead of being noted once more.
    for (const QRTRef<QRTGraphicWindow>& window : std::exchange(_requests, {}))
        DrawRequest(window.Get());
}
