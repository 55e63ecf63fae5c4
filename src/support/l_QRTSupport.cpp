/*
 * Holds what a support needs beside its settings: whether something moves, when to draw again,
 * which part of a larger picture it draws, debug modes and a watcher for changes. Movement of all
 * supports is added up in one counter, so IsDynamicMode answers for the whole process, unless a
 * Standstill silences it on the calling thread. Requests for later frames are delayed calls of the
 * window that end in DrawAgain; supports that aren't windows ignore them. Starts and stops must
 * pair up, and the destructor gives back what is still counted.
 */
#include "support/l_QRTSupport.h"

#include "basics/GetTimeInMilliseconds.h"
#include "frames/DestructionsLocked.h"
#include "frames/QRTFrameData.h"
#include "frames/QRTFrameManager.h"
#include "frames/QRTPassCulling.h"
#include "frames/QRTSupportAlgoFactory.h"
#include "frames/QRTVisualizationScheduler.h"
#include "looks/ViewModes.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTUpdateWatcher.h"
#include "system/QRTEnvironment.h"
#include "system/RunsOutOfMemory.h"
#include "viewpoints/QRTViewpoint.h"

#include <algorithm>
#include <atomic>

namespace {

// A support adds at most three: one for each of its two marks and one for all its animations
// together.
std::atomic<unsigned> movingCount = 0; // one for each mark of each support
thread_local bool standsStill = false;

} // namespace

l_QRTSupport::l_QRTSupport(QRTSupport& support) : _support(support)
{
    if (QRTGetEnv("VISU_DEBUG_SPRITES"))
        AddDebugMode(l_QRTDebugSprites);
}

// Marks, animations and pending frames aren't taken over: the counter was not raised for them on
// behalf of the copy, whose destructor would lower it.
l_QRTSupport::l_QRTSupport(const l_QRTSupport& other, QRTSupport& support)
    : QRTEventSubscriber(other), _support(support), _quality(other._quality)
{}

l_QRTSupport::~l_QRTSupport()
{
    Stop(_isManipulated);
    Stop(_isViewpointManipulated);
    if (_viewpointAnimations > 0)
        --movingCount;
}

// --- Whether something moves -----------------------------------------------------------------------------------------

void l_QRTSupport::Start(bool& mark)
{
    // Starting twice counts once, so a single Stop is enough.
    if (!mark)
        ++movingCount;
    mark = true;
}

void l_QRTSupport::Stop(bool& mark)
{
    if (mark)
        --movingCount;
    mark = false;
}

void l_QRTSupport::StartViewpointAnimation()
{
    // Only the first of several animations raises the counter, and only the end of the last one
    // lowers it.
    if (_viewpointAnimations++ == 0)
        ++movingCount;
}

void l_QRTSupport::StopViewpointAnimation()
{
    // A stop without a start is ignored, which keeps both counts from falling below zero.
    if (_viewpointAnimations > 0 && --_viewpointAnimations == 0)
        --movingCount;
}

void l_QRTSupport::FollowAnimations(QRTViewpoint& viewpoint)
{
    AddCallback(&viewpoint, QRTViewpoint::VIEWPOINT_ANIMATION_STARTED(), &l_QRTSupport::AnimationStarts, &viewpoint);
    AddCallback(&viewpoint, QRTViewpoint::VIEWPOINT_ANIMATION_STOPED(), &l_QRTSupport::AnimationStops, &viewpoint);
}

void l_QRTSupport::LeaveAnimations(QRTViewpoint& viewpoint)
{
    RemoveCallbacks(&viewpoint);
    // Without callbacks the end of a running animation would go unnoticed and the counter would
    // stay raised, so it is ended here. For a view that isn't animated this does nothing.
    AnimationStops(nullptr, nullptr, nullptr, &viewpoint, 0);
}

void l_QRTSupport::AnimationStarts(const char*, void*, QRTNotification*, void* viewpoint, int)
{
    // A view that reports its start twice is counted once, as one stop takes it out.
    if (std::ranges::find(_animatedViewpoints, viewpoint) != _animatedViewpoints.end())
        return;
    _animatedViewpoints.push_back(viewpoint);
    StartViewpointAnimation();
}

void l_QRTSupport::AnimationStops(const char*, void*, QRTNotification*, void* viewpoint, int)
{
    if (std::erase(_animatedViewpoints, viewpoint))
        StopViewpointAnimation();
}

unsigned l_QRTSupport::IsDynamicMode()
{
    return standsStill ? 0 : movingCount.load();
}

l_QRTSupport::Standstill::Standstill(bool on) : _before(standsStill)
{
    // An inner Standstill(false) doesn't lift an outer one.
    standsStill |= on;
}

l_QRTSupport::Standstill::~Standstill()
{
    // Puts the former state back rather than false, so nested objects have to end in reverse
    // order, as local ones do.
    standsStill = _before;
}

bool l_QRTSupport::StandsStill()
{
    return standsStill;
}

/// The scenes are walked as for a picture, which costs little beside drawing one.
bool l_QRTSupport::AreBodiesDue()
{
    if (!_finerBodies)
        return false;
    // The walk below may change the mark; a different value afterwards is the answer.
    const auto former = _finerBodies;
    // IsDynamicMode answers 0 during the walk, so the scenes are treated as for a picture at rest
    // even while something moves.
    const Standstill standstill(true);
    const QRTInternal::DestructionsLocked locked;
    QRTInternal::RunsOutOfMemory([&] { // then those that were read are shown
        const auto frame = QRTMake<QRTFrameData>();
        QRTSupportAlgoFactory::Get().InitAlgoData(&_support, frame.Get());
        QRTPassCulling(&_support, "Bodies").Execute(frame.Get());
        _support.ResetDL(frame->GetMainViewpointList());
    });
    return _finerBodies != former;
}

bool l_QRTSupport::IsDrawnInHaste() const
{
    return IsDynamicMode() && _support.IsAKindOf(QRTGraphicWindow::MetaObject());
}

void l_QRTSupport::DrawAgainSoon()
{
    constexpr unsigned Soon = 200; // milliseconds
    if (!_support.IsAKindOf(QRTGraphicWindow::MetaObject()))
        return;
    auto& window = static_cast<QRTGraphicWindow&>(_support);
    // Each call puts the frame off again: calls at 0 and 150 ms lead to one frame at 350 ms.
    window.CancelDelayedCall(_laterFrame);
    _laterFrame = window.SetDelayedCall(Soon, this, &l_QRTSupport::OnLaterFrame);
}

void l_QRTSupport::OnLaterFrame(void*)
{
    // The call is over, so its number must not be cancelled later.
    _laterFrame = 0;
    DrawAgain();
}

void l_QRTSupport::DrawAgainAt(std::uint64_t time)
{
    // The earliest time wins. With a picture due at 500, a wish for 800 changes nothing, while one
    // for 300 replaces it.
    if (!_support.IsAKindOf(QRTGraphicWindow::MetaObject()) || (_nextPicture && _nextPictureTime <= time))
        return;
    auto& window = static_cast<QRTGraphicWindow&>(_support);
    window.CancelDelayedCall(_nextPicture);
    const std::uint64_t now = GetTimeInMilliseconds();
    // A time that has passed means at once; the unsigned difference would wrap around to a huge
    // delay.
    _nextPicture = window.SetDelayedCall(time > now ? static_cast<unsigned>(time - now) : 0, this,
                                         &l_QRTSupport::OnNextPicture);
    _nextPictureTime = time;
}

void l_QRTSupport::OnNextPicture(void*)
{
    _nextPicture = 0;
    DrawAgain();
}

void l_QRTSupport::DrawAgain()
{
    if (!_support.IsAKindOf(QRTGraphicWindow::MetaObject()))
        return;
    auto& window = static_cast<QRTGraphicWindow&>(_support);
    QRTVisualizationScheduler& scheduler = *QRTVisualizationScheduler::GetInstance();
    // Asked before DrawRequest, so that it tells of frames that were there without this request.
    const bool isFrameUnderWay = scheduler.GetFrameManager()->GetGWIteratorList(&window); // something has changed too
    scheduler.DrawRequest(&window);
    // Marks that earlier results of the passes still hold, which is true only if the window is
    // drawn again for this request alone.
    if (!isFrameUnderWay)
        window.SetExposeJustDoneFlag();
}

// --- The part of a larger picture ------------------------------------------------------------------------------------

void l_QRTSupport::GetDrawnSize(float& width, float& height) const
{
    // A tile's support has the size of the whole picture, so the size of its part is what counts
    // here.
    if (IsSubSupport())
        _part.GetSubSupportSize(width, height);
    else
        _support.GetWidthAndHeight(width, height);
}

bool l_QRTSupport::DrawsSpritesAlone() const
{
    return _support.AreSpritesActivated() && !_support.GetDrawPathMode() &&
           !_support.ViewMode(QRTViewMode::WithoutHidden | QRTViewMode::HidingFaces) &&
           !_support.IsAdvancedHighlightActivated() && !_support.IsMirroringActivated() &&
           !_support.IsSSAOActivated() && !_support.IsGlowingActivated();
}

// --- For those who look for faults -----------------------------------------------------------------------------------

void l_QRTSupport::AddDebugMode(l_QRTSupportDebugMode mode)
{
    // Each mode is listed once at most.
    if (!GetDebugModeFlag(mode))
        _debugModes.push_back(mode);
}

void l_QRTSupport::RemoveDebugMode(l_QRTSupportDebugMode mode)
{
    std::erase(_debugModes, mode);
}

int l_QRTSupport::GetDebugModeFlag(l_QRTSupportDebugMode mode) const
{
    return std::ranges::count(_debugModes, mode) > 0;
}

// --- Whether the scenes have changed ---------------------------------------------------------------------------------

void l_QRTSupport::UseUpdateWatcher(unsigned char on)
{
    if (!_support.GetMain3DViewpoint())
        return;
    if (!on) {
        // The watcher is shared by its users and goes with the last of them. Switching off too
        // often does nothing.
        if (_watcherUses > 0 && --_watcherUses == 0)
            _watcher = nullptr;
        return;
    }
    // Made at the first use, from the views that the support has then.
    if (!_watcher)
        _watcher = QRTMake<QRTUpdateWatcher>(_support.GetListOfViewpoint());
    ++_watcherUses;
}

unsigned char l_QRTSupport::GetUpToDateFlag(unsigned algorithm) const
{
    // Without a watcher nothing counts as up to date, so callers have to do their work again.
    return _watcher && _watcher->GetUpToDateFlag(algorithm);
}

void l_QRTSupport::SetUpToDateFlag(unsigned algorithm)
{
    if (_watcher)
        _watcher->SetUpToDateFlag(algorithm);
}
