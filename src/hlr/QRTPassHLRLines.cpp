#include "hlr/PassHLRResults.h"

#include "card/QRTVisuContextManager.h"
#include "command/QRTRecord.h"
#include "files/SceneProtocols.h"
#include "frames/QRTFrameData.h"
#include "frames/QRTVisualizationScheduler.h"
#include "hlr/QRTHLRPlaneView.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTSupport.h"
#include "support/QRTWindowsDrawingArea.h"
#include "support/l_QRTSupport.h"
#include "system/As.h"
#include "system/QRTProcess.h"
#include "viewpoints/ViewCenter.h"

#include <algorithm>
#include <exception>
#include <limits>
#include <optional>
#include <string>
#include <utility>

using namespace QRTInternal;

// How the lines come from an engine.

/// Lines that take long may come with a later frame of this window.
bool QRTPassHLR::MayComeBack(const QRTFrameData& frame) const
{
    const auto* const window = As<QRTGraphicWindow>(_support);
    const QRTWindowsDrawingArea* const area = window ? window->GetDrawingArea() : nullptr;
    return _canLeaveScene && !frame.IsDynamicMode() && area && area->GetHandle() && !QRTRecord::IsRecorded() &&
           !l_QRTSupport::StandsStill();
}

/// In seconds. Pictures that somebody keeps are always computed.
double QRTPassHLR::GetPatience(const QRTFrameData& frame) const
{
    constexpr double WhileMoving = 0.05; // then the depths show the same at once
    return l_QRTSupport::StandsStill() ? std::numeric_limits<double>::infinity()
           : frame.IsDynamicMode()     ? WhileMoving
           : MayComeBack(frame)        ? AtOnce
                                       : InWindows;
}

/// A window that comes back by itself is at rest.
bool QRTPassHLR::HasTimeForEngine(const QRTFrameData& frame, bool isSceneKnown) const
{
    if (isSceneKnown && MayComeBack(frame))
        return _isSceneNew ? _awaited || !LinesInBackground::IsBusy()
                           : std::ranges::any_of(_results, [](const auto& result) { return result != nullptr; });
    return _seconds <= GetPatience(frame) && (_hasEngine || !frame.IsDynamicMode());
}

constexpr double NoTimeForALook = 0.05;

/// Who clicks on a part or gives it a colour would see all lines twitch if those that still hold didn't stay. Where colours
/// keep changing the window never rests, but the same lines are shown, and who looks now and then sees that.
bool QRTPassHLR::IsWorthALook(const QRTFrameData& frame, const list<QRTViewpoint>& scenes) const
{
    constexpr double NowAndThen = 0.5, Seldom = 20; // the last one in times that a look takes
    if (!MayComeBack(frame))
        return false;
    std::size_t number = 0;
    const auto isShown = [&](const QRTViewpoint* scene) {
        const Result* const result = number < _results.size() ? _results[number].get() : nullptr;
        ++number;
        return result && result->fingerprints.places != 0 &&
               result->viewpoint->ShowsSameAs(static_cast<const QRT3DViewpoint&>(*scene));
    };
    const double pause = _secondsToLook > NoTimeForALook        ? Seldom * _secondsToLook
                         : std::ranges::any_of(scenes, isShown) ? 0
                                                                : NowAndThen;
    return std::chrono::steady_clock::now() - _lastLook >= std::chrono::duration<double>(pause);
}

// --- The engine ------------------------------------------------------------------------------------------------------

/// The first one in the order of the tree, and who offers it. A class that was asked once isn't asked again.
static QRTHLRPlaneView* FindPlaneView(QRTRep& rep, std::vector<const QRTMetaClass*>& asked,
                                      QRTRef<QRTVizBaseCodeExtension>& offer)
{
    const QRTMetaClass* const kind = rep.GetMetaObject();
    if (std::ranges::find(asked, kind) == asked.end()) { // there are few
        asked.push_back(kind);
        if (auto extension = QRTRef<QRTVizBaseCodeExtension>::Take(
                QRTVizBaseCodeExtension::GetExt(QRTProtocolHLRPlaneView::ClassID(), &rep)))
            if (QRTHLRPlaneView* const view = static_cast<QRTProtocolHLRPlaneView&>(*extension).CreatePlaneView()) {
                offer = std::move(extension);
                return view;
            }
    }
    if (const list<QRTRep>* const children = rep.GetChildren())
        for (QRTRep* child : *children)
            if (QRTHLRPlaneView* const view = FindPlaneView(*child, asked, offer))
                return view;
    return nullptr;
}

/// While nobody offers one, the scene isn't searched again before something registers.
std::unique_ptr<QRTHLRPlaneView> QRTPassHLR::FindEngine(const list<QRTViewpoint>& scenes)
{
    if (!_hasEngine && _askedAt == QRTVizBaseCodeExtension::CountChanges())
        return nullptr;
    std::vector<const QRTMetaClass*> asked;
    QRTHLRPlaneView* engine = nullptr;
    for (const QRTViewpoint* scene : scenes)
        for (QRTRep* rep : scene->GetRepList())
            if (!engine && rep)
                engine = FindPlaneView(*rep, asked, _offer);
    _hasEngine = engine || asked.empty(); // nobody could be asked in an empty scene
    _canLeaveScene = engine && engine->CanLeaveScene();
    _askedAt = QRTVizBaseCodeExtension::CountChanges();
    return std::unique_ptr<QRTHLRPlaneView>(engine);
}

/// False: the engine failed, as where it finds no memory for a large scene.
template <class Step>
static bool TryTo(Step step)
{
    try {
        return step();
    } catch (const std::exception& problem) {
        QRTSysLogAbend((std::string("Hidden lines are not computed: ") + problem.what()).c_str());
        return false;
    }
}

static std::chrono::steady_clock::time_point GetTimeAfter(double seconds)
{
    using Clock = std::chrono::steady_clock;
    return Clock::now() + std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(seconds));
}

QRTPassHLR::Fingerprints QRTPassHLR::GetFingerprints(QRTHLRPlaneView& view)
{
    try {
        return {view.GetFingerprint(), view.GetFingerprintOfPlaces()};
    } catch (const std::exception&) { // no memory
        return {};
    }
}

static bool IsSame(std::uint64_t fingerprint, std::uint64_t other)
{
    return fingerprint != 0 && fingerprint == other;
}

void QRTPassHLR::Instruct(Engine& engine, QRT3DViewpoint& scene)
{
    LineTask& task = engine.task;
    task.instances->Swap(*engine.lister.GetHLRDisplayList());
    task.maker->SetOrigin(GetViewCenter(scene));
    task.view->SetViewPoint(&scene);
    task.view->SetViewMode(_support->ViewMode(~0));
    if (_support->PolyhedralHLR())
        task.view->ForcePolyhedralHLRMode();
    task.view->SetDisplayList(task.instances.get());
    task.view->SetOutputMaker(task.maker.get());
    task.view->SetSizeOfDots(GetSizeOfDots(scene));
    task.view->SetReachOfThinLines(GetReachOfThinLines(scene));
    task.view->SetColorMap(*_support->GetColorMap());
    task.view->SetDeadline(std::chrono::steady_clock::time_point::max());
}

/// Where nothing has changed that they depend on the lines stay: a part may be hovered, or something lie over the view. Null:
/// nobody waits that long, or the engine found nothing.
std::unique_ptr<QRTPassHLR::Result> QRTPassHLR::FindLines(Engine& engine, QRT3DViewpoint& scene, std::size_t number)
{
    if (engine.lister.HasLeftOut())
        return nullptr;
    Instruct(engine, scene);
    std::unique_ptr<Result> former = number < engine.former.size() ? std::move(engine.former[number]) : nullptr;
    const bool isOfSpace = former && former->viewpoint->IsShowSpace() == scene.IsShowSpace();
    const Fingerprints now = isOfSpace || engine.mayComeBack ? GetFingerprints(*engine.task.view) : Fingerprints();
    if (isOfSpace && IsSame(former->fingerprints.lines, now.lines)) {
        _seconds += former->seconds;
        return former;
    }
    if (engine.mayComeBack) {
        _secondsToLook =
            std::min(std::chrono::duration<double>(std::chrono::steady_clock::now() - engine.start).count(),
                     std::max(NoTimeForALook, 2 * _secondsToLook)); // one that was held up doesn't count
        if (std::unique_ptr<Result> result = Recolor(engine, scene, former ? former->seconds : engine.formerSeconds))
            return result;
    }
    const bool areStill = IsSame(std::exchange(_placesSeen, now.places), now.places);
    if (engine.isHurried && !areStill) {
        _isSceneNew = true;
        return nullptr;
    }
    const double estimate =
        engine.isHurried ? engine.formerSeconds : Estimate(*engine.task.instances, scene, engine.patience);
    if (estimate > engine.patience) {
        _seconds = estimate;
    } else if (!engine.isAtRest) { // else there was no time for them before
        std::unique_ptr<Result> result = Ask(engine, scene);
        if (result || _seconds <= engine.patience)
            return result;
        engine.patience = 0;
    }
    if (!engine.mayComeBack)
        return nullptr;
    if (_awaited && _awaited->number == number && IsSame(_awaited->result->fingerprints.places, now.places) &&
        _awaited->result->viewpoint->IsShowSpace() == scene.IsShowSpace())
        _awaited->hasOtherColors = !IsSame(_awaited->result->fingerprints.lines, now.lines);
    else
        AskInBackground(engine, scene, number);
    return nullptr;
}

/// Lines that run where they ran before only take the colours of today. The next ones will take as long as those did.
std::unique_ptr<QRTPassHLR::Result> QRTPassHLR::Recolor(Engine& engine, QRT3DViewpoint& scene, double formerSeconds)
{
    if (!TryTo([&] { return engine.task.view->KnowsPlaces(); }))
        return nullptr;
    const double seconds = _seconds;
    _size = 0; // the pace stays
    std::unique_ptr<Result> result = Ask(engine, scene);
    _seconds = seconds;
    if (result) {
        result->seconds = formerSeconds;
        _seconds += formerSeconds;
    }
    return result;
}

/// It needs the scene for a moment. Where that takes too long it goes on with the next frame, and gets more time once the window
/// is at rest.
void QRTPassHLR::AskInBackground(Engine& engine, const QRT3DViewpoint& scene, std::size_t number)
{
    if (_awaited && _awaited->number != number) { // that scene comes first
        _awaited->hasFollowers = true;
        return;
    }
    _awaited = nullptr;
    if (_secondsForCopies > InWindows)
        return;
    _isSceneNew = true; // unless this succeeds
    if (LinesInBackground::IsBusy())
        return;
    LineTask task = std::exchange(engine.task, {});
    engine.task.view.reset(static_cast<QRTProtocolHLRPlaneView&>(*_offer).CreatePlaneView());
    auto result = std::make_unique<Result>(scene);
    result->fingerprints = GetFingerprints(*task.view);
    task.maker->SetAssociatedNotHandledRep(&result->others);
    const double seconds = engine.isAtRest ? _secondsForCopies : engine.patience;
    task.view->SetDeadline(GetTimeAfter(seconds));
    if (!TryTo([&] { return task.view->LeaveScene(); })) {
        if (engine.isAtRest)
            _secondsForCopies *= 2;
        return;
    }
    _secondsForCopies = AtOnce;
    task.maker->SetAssociatedNotHandledRep(nullptr);
    task.view->SetDeadline(std::chrono::steady_clock::time_point::max());
    if (!result->others.GetChildren()->IsEmpty()) // which may change without a word
        result->fingerprints = {};
    auto lines = LinesInBackground::Start(std::move(task), [this] { _support->GetLetter()->DrawAgain(); });
    if (!lines)
        return;
    _awaited = std::make_unique<Awaited>(number, std::move(result), std::move(lines));
    _isSceneNew = false;
}

void QRTPassHLR::TakeAwaited()
{
    if (!_awaited || !_awaited->lines->IsDone())
        return;
    const std::unique_ptr<Awaited> awaited = std::move(_awaited);
    _isSceneNew |= awaited->hasOtherColors;
    _isSceneNew |=
        awaited->hasFollowers && awaited->result->fingerprints.lines != 0; // else it would be worked out again
    GatheredLines* const lines = awaited->lines->GetLines();
    if (!lines || awaited->number >= _results.size())
        return;
    lines->AddTo(awaited->result->lines);
    awaited->result->seconds = awaited->lines->GetSeconds();
    _seconds = std::max(_seconds, awaited->result->seconds);
    _results[awaited->number] = std::move(awaited->result);
}

std::unique_ptr<QRTPassHLR::Result> QRTPassHLR::Ask(Engine& engine, QRT3DViewpoint& scene)
{
    auto result = std::make_unique<Result>(scene);
    const LineTask& task = engine.task;
    if (task.instances->NbInstances() == 0)
        return result;
    task.maker->SetAssociatedHandledRep(&result->lines);
    task.maker->SetAssociatedNotHandledRep(&result->others);
    const auto start = std::chrono::steady_clock::now();
    const bool isWaitedFor = engine.patience < std::numeric_limits<double>::infinity();
    if (isWaitedFor)
        task.view->SetDeadline(GetTimeAfter(engine.patience));
    const bool isDone = TryTo([&] {
        std::optional<QRTVisuContextManager::Break> forOthers; // a window wouldn't wait for them afterwards
        if (!isWaitedFor)
            forOthers.emplace(*QRTVisualizationScheduler::GetContextManager());
        result->fingerprints = {task.view->GetFingerprint(), task.view->GetFingerprintOfPlaces()};
        task.view->ComputeHLR();
        return true;
    });
    task.maker->AddTo(result->lines);
    task.maker->SetAssociatedHandledRep(nullptr);
    task.view->SetDeadline(std::chrono::steady_clock::time_point::max());
    const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    constexpr double Large = 1e6;
    if (_size > Large)
        _pace = std::max(seconds / _size, _pace / 2); // parts that are known already take less
    _seconds += seconds;
    result->seconds = seconds;
    const bool hasOthers = !result->others.GetChildren()->IsEmpty(), // which may change without a word
        isEmpty = result->lines.GetChildren()->IsEmpty() && !hasOthers;
    if (hasOthers)
        result->fingerprints = {};
    return isEmpty || !isDone ? nullptr : std::move(result); // it was too late, or failed
}
