/*
 * Moves frames through their passes. AddFrame sorts them into started and waiting ones; LaunchHere
 * begins a waiting one only when none is started, runs the current entry of each started frame,
 * and then advances them together. The frames are plain pointers that the caller must keep alive,
 * and here only Clear takes them out of _started, even after their last entry.
 */
#include "frames/QRTPassLauncher.h"

#include "card/FrameTraces.h"
#include "system/QRTProcess.h"

#include <algorithm>
#include <exception>
#include <string>

using namespace QRTInternal;

void QRTPassLauncher::AddFrame(QRTPassIterator* frame)
{
    if (!frame)
        return;
    Frames& frames = frame->HasNotBegun() ? _waiting : _started;
    // Every offer counts, even of a frame that is in the list already, so waiting raises its rank
    // in SortWaiting.
    if (frame->HasNotBegun())
        frame->CountWait();
    if (std::ranges::count(frames, frame) == 0)
        frames.push_back(frame);
}

void QRTPassLauncher::Clear()
{
    _started.clear();
    _waiting.clear();
}

/// Who has waited longest comes last, and among equals who came last.
void QRTPassLauncher::SortWaiting(const char* who)
{
    for (std::size_t end = _waiting.size(); end > 1; --end)
        for (std::size_t i = 1; i < end; ++i) {
            QRTPassIterator *&first = _waiting[i - 1], *&second = _waiting[i];
            // Counts of 3, 1, 2 become 1, 3, 2 and then 1, 2, 3, and LaunchHere takes the back.
            // Equal counts aren't swapped and so keep their order.
            if (first->GetWaitCount() <= second->GetWaitCount())
                continue;
            GetSchedulerTrace().Print("%s Sorting Iterator %p (%u) and %p (%u)...........SWAP THEM\n", who,
                                      static_cast<void*>(first), first->GetWaitCount(), static_cast<void*>(second),
                                      second->GetWaitCount());
            std::swap(first, second);
        }
}

void QRTPassLauncher::StartFrame(QRTPassIterator& frame)
{
    std::erase(_waiting, &frame);
    _started.push_back(&frame);
    frame.MarkStarted();
}

void QRTPassLauncher::LaunchHere(const char* sorter, const char* runner)
{
    if (_started.empty() && !_waiting.empty()) {
        SortWaiting(sorter);
        StartFrame(*_waiting.back());
    }
    for (QRTPassIterator* frame : _started)
        if (QRTPass* const entry = frame->GetCurrentEntry()) {
            GetSchedulerTrace().Print("%s Running Pass %s %p\n", runner, entry->GetName(), static_cast<void*>(entry));
            for (QRTPass* pass : entry->GetSubPasses()) {
                pass->PreRun();
                RunPass(*pass, *frame->GetFrameData());
                pass->PostRun();
            }
        }
    for (QRTPassIterator* frame : _started)
        frame->Advance();
}

void QRTPassLauncher::RunPass(QRTPass& pass, QRTFrameData& frame)
{
    const auto drop = [&](const char* reason) {
        // A dropped frame counts as finished, so none of its later entries runs; in LaunchHere the
        // other sub-passes of the current entry still do.
        frame.Drop();
        QRTSysLogAbend((std::string("A frame is dropped, its pass ") + pass.GetName() + " failed: " + reason).c_str());
    };
    try {
        pass.Run(&frame);
    } catch (const std::exception& exception) {
        drop(exception.what());
    } catch (...) {
        drop("an exception of unknown kind");
    }
}
