#include "hlr/QRTPassHLR.h"

#include "card/QRTVisGPUStorageManager.h"
#include "card/QRTVisuContext.h"
#include "card/QRTVisuContextManager.h"
#include "command/QRTRecord.h"
#include "files/SceneProtocols.h"
#include "frames/EnteredPasses.h"
#include "frames/QRTFrameData.h"
#include "frames/QRTVisualizationScheduler.h"
#include "hlr/LinesInBackground.h"
#include "hlr/QRTHLRCullingRender.h"
#include "hlr/QRTHLRPlaneView.h"
#include "hlr/QRTOutlineCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "renders/QRTPooledDisplayList.h"
#include "reps3d/QRT3DBagRep.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTSupport.h"
#include "support/QRTWindowsDrawingArea.h"
#include "support/l_QRTSupport.h"
#include "system/As.h"
#include "system/QRTProcess.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/ViewCenter.h"
#include "window/QRTMessageLoop.h"

#include <algorithm>
#include <chrono>
#include <exception>
#include <limits>
#include <optional>
#include <string>
#include <utility>

using namespace QRTInternal;

namespace {

bool IsScene(const QRTViewpoint* viewpoint)
{
    return viewpoint->Is3D() && static_cast<const QRT3DViewpoint*>(viewpoint)->IsMain3DViewpoint();
}

/// All main views; those without a part of the window only when no other has one.
list<QRTViewpoint> GetScenes(const list<QRTViewpoint>& viewpoints)
{
    list<QRTViewpoint> scenes;
    QRTViewpoint* last = nullptr;
    for (QRTViewpoint* viewpoint : viewpoints) {
        if (!IsScene(viewpoint))
            continue;
        last = viewpoint;
        int x, y, width, height;
        viewpoint->GetGLViewport(x, y, width, height);
        if (width > 0 && height > 0)
            scenes.AppendIfAbsent(viewpoint);
    }
    if (scenes.IsEmpty())
        scenes.AppendIfAbsent(last);
    return scenes;
}

/// The first one in the order of the tree, and who offers it. A class that was asked once isn't asked again.
QRTHLRPlaneView* FindPlaneView(QRTRep& rep, std::vector<const QRTMetaClass*>& asked,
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

} // namespace

// --- Results ---------------------------------------------------------------------------------------------------------

/// Of a view. It stays until the next one, for windows that were covered.
struct QRTPassHLR::Result
{
    explicit Result(const QRT3DViewpoint& scene) : showSpace(scene.IsShowSpace())
    {
        if (!showSpace) {
            lines.SetShowMode(1, 0);
            others.SetShowMode(1, 0);
        }
    }
    Result(const Result&) = delete;
    Result& operator=(const Result&) = delete;
    ~Result()
    {
        for (QRTRep* placed : *others.GetChildren())
            placed->Empty(); // of a rep of the scene
        others.Destroy();
        lines.Destroy();
    }

    QRT3DBagRep &lines = *new QRT3DBagRep, &others = *new QRT3DBagRep;
    std::uint64_t fingerprint = 0; // of what they were computed from; 0: nobody can tell
    const int showSpace;
    bool hasRest = true; // something in the scene that needs no engine
    double seconds = 0;  // that it took
};

/// What the engine works out in the background, for a frame that comes by itself.
struct QRTPassHLR::Awaited
{
    std::size_t number;             // of the scene
    std::unique_ptr<Result> result; // all but the lines
    std::unique_ptr<LinesInBackground> lines;
    bool hasFollowers = false; // other scenes of the window
};

/// Shows the lines of a result in place of the scene, or something else at the same depths.
class QRTPassHLR::ResultView
{
public:
    ResultView(QRT3DViewpoint& scene, const Result& result)
        : _lines(result.lines), _view(QRTRef<QRT3DViewpoint>::Take(static_cast<QRT3DViewpoint*>(scene.Clone())))
    {
        _view->SetDisplayListPool(scene.GetDisplayListPool());
        _view->AddRep(&_lines);
        _lines.SetBoundingElement(scene.GetBoundingSphere()); // the same depths
    }
    ResultView(const ResultView&) = delete;
    ResultView& operator=(const ResultView&) = delete;
    ~ResultView() { _view->RemoveRep(&_lines); }

    QRT3DViewpoint& Get() const { return *_view; }

private:
    QRT3DBagRep& _lines;
    const QRTRef<QRT3DViewpoint> _view;
};

struct QRTPassHLR::Views
{
    list<QRTViewpoint> all; // in the order in which they are drawn
    std::vector<std::unique_ptr<ResultView>> results;
};

/// What serves one frame.
struct QRTPassHLR::Engine
{
    QRTHLRCullingRender lister;
    LineTask task{};     // without a view: there is no engine, or no time for it
    double patience = 0; // in seconds
    bool mayComeBack = false;
    std::size_t sceneCount = 0;
    std::vector<std::unique_ptr<Result>> former{}; // of the last frame, for scenes in which nothing has changed
};

// --- The pass --------------------------------------------------------------------------------------------------------

constexpr double InWindows = 2, AtOnce = 0.2; // seconds

QRTPassHLR::QRTPassHLR(QRTSupport* support, const char* name)
    : QRTPassDrawing(support, name ? name : "HLR"), _secondsForCopies(AtOnce)
{}

QRTPassHLR::~QRTPassHLR() = default;

void QRTPassHLR::Enter()
{
    EnterPass("QRTPassHLR",
              [](QRTSupport* support, const char* name, int) -> QRTPass* { return new QRTPassHLR(support, name); });
}

/// Lines that take long may come with a later frame of this window.
bool QRTPassHLR::MayComeBack(const QRTFrameData& frame) const
{
    const auto* const window = As<QRTGraphicWindow>(_support);
    const QRTWindowsDrawingArea* const area = window ? window->GetDrawingArea() : nullptr;
    return _canLeaveScene && !frame.IsDynamicMode() && area && area->GetHandle() && !QRTRecord::IsRecorded();
}

/// In seconds. Pictures on paper and in files are always computed.
double QRTPassHLR::GetPatience(const QRTFrameData& frame) const
{
    constexpr double WhileMoving = 0.05; // then the depths show the same at once
    return frame.IsDynamicMode()                                 ? WhileMoving
           : MayComeBack(frame)                                  ? AtOnce
           : _support->IsAKindOf(QRTGraphicWindow::MetaObject()) ? InWindows
                                                                 : std::numeric_limits<double>::infinity();
}

/// A window that comes back by itself is at rest.
bool QRTPassHLR::HasTimeForEngine(const QRTFrameData& frame, bool isSceneKnown) const
{
    if (isSceneKnown && MayComeBack(frame))
        return _isSceneNew ? _awaited || !LinesInBackground::IsBusy()
                           : std::ranges::any_of(_results, [](const auto& result) { return result != nullptr; });
    return _seconds <= GetPatience(frame) && (_hasEngine || !frame.IsDynamicMode());
}

/// An engine that took too long is asked again when much less is shown.
void QRTPassHLR::NoteWhatIsShown(const QRT3DViewpoint& scene)
{
    std::size_t count = 0;
    for (const QRTPooledDisplayList* displayList : scene.GetFilledDisplayList())
        for (const int stream : {QRTSolids, QRTSurfaces, QRTTransparent}) {
            const std::size_t leaves = displayList->GetLeafCount(stream); // all entries are written out when one asks
            count += leaves ? leaves : static_cast<std::size_t>(displayList->GetNbElem(stream));
        }
    if (_seconds <= InWindows || count > _shownCount)
        _shownCount = count;
    else if (2 * count < _shownCount) {
        _seconds = InWindows;
        _secondsForCopies = AtOnce;
    }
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

/// 0: it can't be told.
static std::uint64_t GetFingerprint(QRTHLRPlaneView& view)
{
    try {
        return view.GetFingerprint();
    } catch (const std::exception&) { // no memory
        return 0;
    }
}

void QRTPassHLR::Instruct(Engine& engine, QRT3DViewpoint& scene)
{
    LineTask& task = engine.task;
    task.instances->Swap(*engine.lister.GetHLRDisplayList());
    task.maker->SetDisplayList(task.instances.get());
    task.maker->SetOrigin(GetViewCenter(scene));
    task.view->SetViewPoint(&scene);
    task.view->SetViewMode(_support->ViewMode(~0));
    if (_support->PolyhedralHLR())
        task.view->ForcePolyhedralHLRMode();
    task.view->SetDisplayList(task.instances.get());
    task.view->SetOutputMaker(task.maker.get());
    task.view->SetSizeOfDots(GetSizeOfDots(scene));
    task.view->SetDeadline(std::chrono::steady_clock::time_point::max());
}

/// Where nothing has changed that they depend on the lines stay: a part may be hovered, or something lie over the view. Null:
/// nobody waits that long, or the engine found nothing.
std::unique_ptr<QRTPassHLR::Result> QRTPassHLR::FindLines(Engine& engine, QRT3DViewpoint& scene, std::size_t number)
{
    if (engine.lister.HasLeftOut())
        return nullptr;
    Instruct(engine, scene);
    const auto isOfScene = [&](const Result& result) {
        return result.fingerprint != 0 && result.showSpace == scene.IsShowSpace() &&
               result.fingerprint == GetFingerprint(*engine.task.view);
    };
    if (std::unique_ptr<Result> former = number < engine.former.size() ? std::move(engine.former[number]) : nullptr;
        former && isOfScene(*former)) {
        _seconds += former->seconds;
        return former;
    }
    const double estimate = Estimate(*engine.task.instances, scene, engine.patience);
    std::unique_ptr<Result> result;
    if (estimate > engine.patience)
        _seconds = estimate;
    else if (result = Ask(engine, scene); result || _seconds <= engine.patience)
        return result;
    if (engine.mayComeBack && !(_awaited && _awaited->number == number && isOfScene(*_awaited->result)))
        AskInBackground(engine, scene, number);
    return nullptr;
}

/// It needs the scene for a moment. Where that takes too long it goes on with the next frame.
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
    result->fingerprint = GetFingerprint(*task.view);
    task.maker->SetAssociatedNotHandledRep(&result->others);
    task.view->SetDeadline(std::chrono::steady_clock::now() +
                           std::chrono::milliseconds(static_cast<int>(1000 * _secondsForCopies)));
    if (!TryTo([&] { return task.view->LeaveScene(); })) {
        _secondsForCopies *= 2;
        return;
    }
    _secondsForCopies = AtOnce;
    task.maker->SetAssociatedNotHandledRep(nullptr);
    task.view->SetDeadline(std::chrono::steady_clock::time_point::max());
    if (!result->others.GetChildren()->IsEmpty()) // which may change without a word
        result->fingerprint = 0;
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
    _isSceneNew |= awaited->hasFollowers && awaited->result->fingerprint != 0; // else it would be worked out again
    GatheredLines* const lines = awaited->lines->GetLines();
    if (!lines || awaited->number >= _results.size())
        return;
    lines->AddTo(awaited->result->lines);
    awaited->result->seconds = awaited->lines->GetSeconds();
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
        task.view->SetDeadline(start + std::chrono::milliseconds(static_cast<int>(1000 * engine.patience)));
    const bool isDone = TryTo([&] {
        std::optional<QRTVisuContextManager::Break> forOthers; // a window wouldn't wait for them afterwards
        if (!isWaitedFor)
            forOthers.emplace(*QRTVisualizationScheduler::GetContextManager());
        result->fingerprint = task.view->GetFingerprint();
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
        result->fingerprint = 0;
    return isEmpty || !isDone ? nullptr : std::move(result); // it was too late, or failed
}

/// Something to see: lights come with the depths too.
static bool IsAnythingRecorded(const QRT3DViewpoint& scene)
{
    for (const QRTPooledDisplayList* displayList : scene.GetFilledDisplayList())
        for (int stream = QRTSolids; stream < QRTStreamCount; ++stream)
            if (displayList->GetRecorded(stream).count > 0)
                return true;
    return false;
}

/// What was computed before a window was covered still holds. Null: the engine isn't told everything, or it would take too
/// long.
const QRTPassHLR::Result* QRTPassHLR::Compute(Engine& engine, QRT3DViewpoint& scene)
{
    const std::size_t number = engine.sceneCount++;
    const auto start = std::chrono::steady_clock::now();
    const bool isKnown = number < _results.size();
    if (isKnown)
        engine.lister.ListNothing();
    if (!isKnown || (_results[number] && _results[number]->hasRest))
        Record(engine.lister, scene);
    const bool isInterrupted = engine.lister.IsInterrupted();
    if (!isKnown) {
        const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        _results.push_back(isInterrupted ? nullptr : FindLines(engine, scene, number));
        if (engine.mayComeBack)
            _seconds += seconds;
        if (Result* const result = _results[number]                         ? _results[number].get()
                                   : _awaited && _awaited->number == number ? _awaited->result.get()
                                                                            : nullptr)
            result->hasRest = IsAnythingRecorded(scene);
        engine.task.instances->Clear();
    }
    engine.lister.ClearDLs();
    _isSceneNew |= isInterrupted;
    if (!_results[number] || isInterrupted) {
        list<QRTViewpoint> recorded;
        recorded.Append(&scene);
        _support->ResetDL(recorded);
        return nullptr;
    }
    return _results[number].get();
}

void QRTPassHLR::Record(QRTCullingRender& render, QRTViewpoint& viewpoint) const
{
    list<QRTViewpoint> viewpoints;
    viewpoints.Append(&viewpoint);
    _support->DrawWithRender(render, viewpoints);
}

/// No engine is asked for paths that are highlighted: they come and go, and their scene stays.
void QRTPassHLR::RecordHighlights(QRTCullingRender& render, QRT3DViewpoint& scene)
{
    if (scene.GetHighlightRepList().IsEmpty())
        return;
    render.BeginDraw(scene);
    for (QRTRep* rep : scene.GetHighlightRepList())
        rep->Draw(render, 0);
    render.EndDraw(scene);
}

std::unique_ptr<QRTCullingRender> QRTPassHLR::MakeRender(const QRTFrameData& frame, int mode) const
{
    std::unique_ptr<QRTCullingRender> render(_support->CreateCullingRender());
    render->SetViewMode(WithoutHidden, 0);
    render->SetViewMode(mode, 1);
    render->SetGPUStorageManager(frame.GetGPUStorageManager());
    render->SetTexturesStorageManager(frame.GetTexturesStorageManager());
    return render;
}

/// Thicker than usual ones reach over what lies before them.
static bool HasWideLines(const QRT3DViewpoint& lines)
{
    constexpr std::uint64_t Usual = 0b11;
    return std::ranges::any_of(lines.GetFilledDisplayList(), [](const QRTPooledDisplayList* displayList) {
        return (displayList->GetThicknesses() & ~Usual) != 0;
    });
}

std::unique_ptr<QRTCullingRender> QRTPassHLR::MakeRenderOfDepths(const QRTFrameData& frame) const
{
    std::unique_ptr<QRTCullingRender> depths = MakeRender(frame, Shading | HidingFaces);
    depths->DisableLineicElements();
    depths->DisableMarkerElements();
    depths->DisableDynamicElements();
    depths->DisableMain3DHighlight();
    return depths;
}

/// They are drawn before the lines, which then know what covers them.
void QRTPassHLR::RecordFaces(const QRTFrameData& frame, const QRT3DViewpoint& scene, QRT3DViewpoint& faces) const
{
    const std::unique_ptr<QRTCullingRender> depths = MakeRenderOfDepths(frame);
    depths->BeginDraw(faces);
    for (QRTRep* rep : scene.GetRepList())
        rep->Draw(*depths, 0);
    depths->EndDraw(faces);
}

/// Lines that were computed come before the depths, which would hide parts of them.
void QRTPassHLR::RecordScene(const QRTFrameData& frame, QRT3DViewpoint& scene, const Result* result, Views& shown)
{
    const int byDepth = QRTOutlineCullingRender::LinesByDepth | _support->ViewMode(HiddenEdges);
    if (!result) {
        Record(*MakeRender(frame, byDepth), scene);
        NoteWhatIsShown(scene);
        shown.all.Append(&scene);
        return;
    }
    shown.results.push_back(std::make_unique<ResultView>(scene, *result));
    QRT3DViewpoint& lines = shown.results.back()->Get();
    Record(*MakeRender(frame, Edges), lines);
    const bool areCovered = HasWideLines(lines) && !_support->ViewMode(HiddenEdges); // hidden ones show over all
    if (areCovered) {
        shown.results.push_back(std::make_unique<ResultView>(scene, *result));
        QRT3DViewpoint& faces = shown.results.back()->Get();
        RecordFaces(frame, scene, faces);
        shown.all.Append(&faces);
    }
    for (QRTPooledDisplayList* displayList : lines.GetFilledDisplayList()) {
        displayList->SetClippingPlanes(0, nullptr, nullptr, 0); // the engine knew them
        displayList->CoverWideLines(areCovered);
    }
    shown.all.Append(&lines);

    // Beside what was recorded when the instances were listed
    Record(*MakeRenderOfDepths(frame), scene);
    RecordHighlights(*MakeRender(frame, byDepth), scene);
    if (!result->others.GetChildren()->IsEmpty()) {
        const std::unique_ptr<QRTCullingRender> render = MakeRender(frame, byDepth);
        render->BeginDraw(scene);
        result->others.Draw(*render, 0);
        render->EndDraw(scene);
    }
    shown.all.Append(&scene);
}

void QRTPassHLR::Execute(QRTFrameData* frame)
{
    if (!_support || !frame || !_support->SetContext())
        return;
    const auto unset = [](QRTSupport* support) { support->UnsetContext(); };
    const std::unique_ptr<QRTSupport, decltype(unset)> context(_support);
    if (QRTVisuContext* const card = _support->GetVisuContext()) {
        frame->SetGPUStorageManager(card->GetGPUStorageManager());
        frame->SetTexturesStorageManager(card->GetTexturesStorageManager());
        if (QRTVisGPUStorageManager* const storage = card->GetGPUStorageManager())
            storage->IncreaseFrameCounter();
    }
    int stereo;
    float value;
    _support->GetStereoMode(&stereo, &value);
    if (!stereo)
        _support->Clear();

    const list<QRTViewpoint> viewpoints = frame->GetMainViewpointList(), scenes = GetScenes(viewpoints);
    TakeAwaited();
    if (frame->IsDynamicMode())
        _awaited = nullptr;
    const bool isSceneKnown = _support->GetExposeJustDoneFlag();
    _isSceneNew |= !isSceneKnown;
    _support->UnsetExposeJustDoneFlag(); // the next frame has a reason of its own
    Engine engine{.lister = QRTHLRCullingRender(*_support)};
    if (HasTimeForEngine(*frame, isSceneKnown))
        engine.task.view = FindEngine(scenes);
    engine.lister.ListEdges(engine.task.view && engine.task.view->DrawsEdgesOfCustomReps());
    engine.patience = GetPatience(*frame);
    engine.mayComeBack = MayComeBack(*frame);
    if (engine.mayComeBack) // whoever does something goes first, and a window that has changed shows it soon
        engine.lister.SetInterruption([isSceneKnown, start = std::chrono::steady_clock::now()] {
            return isSceneKnown ? QRTMessageLoop::HasInput()
                                : std::chrono::steady_clock::now() - start > std::chrono::duration<double>(AtOnce);
        });
    const bool hasEngine = engine.task.view != nullptr;
    if (hasEngine && std::exchange(_isSceneNew, false)) {
        engine.former = std::exchange(_results, {});
        _seconds = 0;
    }
    const std::unique_ptr<QRTCullingRender> ordinary = MakeRender(*frame, Shading | Edges);
    Views shown;
    for (QRTViewpoint* viewpoint : viewpoints) {
        if (scenes.Contains(viewpoint)) {
            auto& scene = static_cast<QRT3DViewpoint&>(*viewpoint);
            RecordScene(*frame, scene, hasEngine ? Compute(engine, scene) : nullptr, shown);
        } else if (!IsScene(viewpoint)) {
            Record(*ordinary, *viewpoint);
            shown.all.Append(viewpoint);
        }
    }
    _support->GetLetter()->SetOutlinesExact(!shown.results.empty());
    if (const std::unique_ptr<QRTDrawRender> render(_support->CreateDrawingRender()); render) {
        render->SetViewMode(WithoutHidden, 0);
        render->SetViewMode(Shading | Edges | HidingFaces, 1);
        render->SetViewMode(Outlines, shown.results.empty()); // else the engine drew those of cut faces too
        render->SetSubSupportData(*frame->GetSubSupportData());
        render->SetGPUStorageManager(frame->GetGPUStorageManager());
        render->SetTexturesStorageManager(frame->GetTexturesStorageManager());
        _support->DrawWithRender(*render, shown.all);
    }
    _support->ResetDL(shown.all);
    if (_isSceneNew && engine.mayComeBack)
        _support->GetLetter()->DrawAgainSoon();
}
