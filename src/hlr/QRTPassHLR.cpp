/*
 * Draws a frame in two stages: display lists are filled first, then one render draws them all.
 * Execute takes over lines that were finished in the background, decides whether an engine is
 * asked, and walks the viewpoints in order. Each main 3D viewpoint goes through Compute, which
 * returns its lines or null, and RecordScene, which records either those lines with separate
 * depths or the whole scene with lines tested by depth. Results are kept between frames and
 * matched to scenes by their position alone, so Compute must be called once per scene in drawing
 * order. A scene marked as new discards that match, and time measured in one frame decides whether
 * the next one may ask the engine.
 */
#include "hlr/QRTPassHLR.h"

#include "basics/QRTVizBaseCodeExtension.h"
#include "card/QRTVisGPUStorageManager.h"
#include "card/QRTVisuContext.h"
#include "frames/EnteredPasses.h"
#include "frames/QRTFrameData.h"
#include "hlr/PassHLRResults.h"
#include "hlr/QRTOutlineCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "renders/QRTPooledDisplayList.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "window/QRTMessageLoop.h"

#include <algorithm>
#include <chrono>
#include <utility>

using namespace QRTInternal;

namespace {

bool IsScene(const QRTViewpoint* viewpoint)
{
    // The cast relies on Is3D() being tested first.
    return viewpoint->Is3D() && static_cast<const QRT3DViewpoint*>(viewpoint)->IsMain3DViewpoint();
}

list<QRTViewpoint> GetScenes(const list<QRTViewpoint>& viewpoints)
{
    list<QRTViewpoint> scenes;
    for (QRTViewpoint* viewpoint : viewpoints)
        if (IsScene(viewpoint))
            scenes.AppendIfAbsent(viewpoint);
    return scenes;
}

} // namespace

// --- Results ---------------------------------------------------------------------------------------------------------

/// Shows the lines of a result in place of the scene, or something else at the same depths.
class QRTPassHLR::ResultView
{
public:
    // The clone brings the scene's camera but holds the result's lines. The result is referred to,
    // not copied, so it must outlive this view.
    ResultView(QRT3DViewpoint& scene, const Result& result)
        : _lines(result.lines), _view(QRTRef<QRT3DViewpoint>::Take(static_cast<QRT3DViewpoint*>(scene.Clone())))
    {
        _view->SetDisplayListPool(scene.GetDisplayListPool());
        _view->AddRep(&_lines);
        _lines.SetBoundingElement(scene.GetBoundingSphere()); // the same depths
    }
    // A copy would remove the lines from the same view twice.
    ResultView(const ResultView&) = delete;
    ResultView& operator=(const ResultView&) = delete;
    // The lines belong to a result that is kept for later frames, while the view lasts for one.
    ~ResultView() { _view->RemoveRep(&_lines); }

    QRT3DViewpoint& Get() const { return *_view; }

private:
    QRT3DBagRep& _lines;
    const QRTRef<QRT3DViewpoint> _view;
};

struct QRTPassHLR::Views
{
    list<QRTViewpoint> all; // in the order in which they are drawn
    // Owns the clones that the list above points to, so both must last until the frame is drawn
    // and its display lists are reset.
    std::vector<std::unique_ptr<ResultView>> results;
};

// --- The pass --------------------------------------------------------------------------------------------------------

QRTPassHLR::QRTPassHLR(QRTSupport* support, const char* name) : QRTPassDrawing(support, name ? name : "HLR") {}

// Defined here because the header only declares Result and Awaited, and their unique_ptrs need the
// complete types to delete them.
QRTPassHLR::~QRTPassHLR() = default;

void QRTPassHLR::Enter()
{
    EnterPass("QRTPassHLR",
              [](QRTSupport* support, const char* name, int) -> QRTPass* { return new QRTPassHLR(support, name); });
}

/// An engine that took too long is asked again when much less is shown.
void QRTPassHLR::NoteWhatIsShown(const QRT3DViewpoint& scene)
{
    std::size_t count = 0;
    for (const QRTPooledDisplayList* displayList : scene.GetFilledDisplayList())
        for (const int stream : {QRTSolids, QRTSurfaces, QRTTransparent}) {
            const std::size_t leaves = displayList->GetLeafCount(stream); // all entries are written out when one asks
            // A display list without leaves counts by its elements instead.
            count += leaves ? leaves : static_cast<std::size_t>(displayList->GetNbElem(stream));
        }
    // While the engine is fast enough the count follows the scene; afterwards it can only grow.
    // Given up at 1000 elements, 600 change nothing, but 499 bring the time back to the 2 seconds
    // that GetPatience allows a window which can't come back.
    if (_seconds <= InWindows || count > _shownCount)
        _shownCount = count;
    else if (2 * count < _shownCount) {
        _seconds = InWindows;
        // AskInBackground doubles this after each failure at rest and stops asking above 2
        // seconds, which takes six failures from 0.05. Here it may start again.
        _secondsForCopies = AtOnce;
    }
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
    // The position among the scenes of this frame is also the index in _results.
    const std::size_t number = engine.sceneCount++;
    const auto start = std::chrono::steady_clock::now();
    // Execute empties _results when the scene is new, so an entry found here still holds, even a
    // null one.
    const bool isKnown = number < _results.size();
    if (isKnown)
        engine.lister.ListNothing();
    // A known scene is walked again just for what the lister records beside the instances. A known
    // null has no use for that.
    if (!isKnown || (_results[number] && _results[number]->hasRest))
        Record(engine.lister, scene);
    const bool isInterrupted = engine.lister.IsInterrupted();
    if (!isKnown) {
        const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        // Listing uses up the same patience as the engine: 0.05 seconds less 0.02 for the list
        // leave 0.03 for the lines, and later scenes start from there.
        if (!engine.isAtRest) // else whoever does something interrupts it
            engine.patience -= seconds;
        // An interrupted scene gets a null entry too, otherwise the next scene would take its
        // index.
        _results.push_back(isInterrupted ? nullptr : FindLines(engine, scene, number));
        if (_results[number] && _awaited && _awaited->number == number) { // for a scene that has changed since
            // Scenes that were held back for the dropped one get their turn in a later frame.
            _isSceneNew |= _awaited->hasFollowers;
            _awaited = nullptr;
        }
        if (engine.mayComeBack)
            _seconds += seconds;
        // The display lists still hold what the lister recorded, so this is the moment to note it.
        // Lines under way need the note as well, since TakeAwaited later moves their result into
        // _results.
        if (Result* const result = _results[number]                         ? _results[number].get()
                                   : _awaited && _awaited->number == number ? _awaited->result.get()
                                                                            : nullptr)
            result->hasRest = IsAnythingRecorded(scene);
        engine.task.instances->Clear();
    }
    engine.lister.ClearDLs();
    if (isInterrupted) {
        _isSceneNew = true;
        // IsWorthALook waits twenty times this long once it exceeds 0.05 seconds: an interruption
        // after 0.06 puts the next look off until 1.2 seconds after the last.
        _secondsToLook =
            std::max(_secondsToLook, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    if (!_results[number] || isInterrupted) {
        list<QRTViewpoint> recorded;
        recorded.Append(&scene);
        // RecordScene will record the whole scene, so what the lister left in it has to go first.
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
    // Execute puts the managers into the frame before any render is made.
    render->SetGPUStorageManager(frame.GetGPUStorageManager());
    render->SetTexturesStorageManager(frame.GetTexturesStorageManager());
    return render;
}

/// Thicker than usual ones reach over what lies before them.
static bool HasWideLines(const QRT3DViewpoint& lines)
{
    constexpr std::uint64_t Usual = 0b11;
    return std::ranges::any_of(lines.GetFilledDisplayList(), [](const QRTPooledDisplayList* displayList) {
        // Any bit above the lowest two counts: 0b010 is usual, 0b110 is wide.
        return (displayList->GetThicknesses() & ~Usual) != 0;
    });
}

std::unique_ptr<QRTCullingRender> QRTPassHLR::MakeRenderOfDepths(const QRTFrameData& frame) const
{
    // Lines come from the result and highlights from RecordHighlights, so they are left out here
    // and don't appear twice.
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
    // The clone's lists are filled from the scene's reps, not from the lines it holds itself.
    depths->BeginDraw(faces);
    for (QRTRep* rep : scene.GetRepList())
        rep->Draw(*depths, 0);
    depths->EndDraw(faces);
}

static bool HasAny(const QRT3DViewpoint& recorded, QRTVizElementType type)
{
    return std::ranges::any_of(recorded.GetFilledDisplayList(), [type](const QRTPooledDisplayList* displayList) {
        return displayList->GetRecorded(type).count > 0;
    });
}

/// Lines that were computed come before the depths, which would hide parts of them.
void QRTPassHLR::RecordScene(const QRTFrameData& frame, QRT3DViewpoint& scene, const Result* result, Views& shown)
{
    const int byDepth = QRTOutlineCullingRender::LinesByDepth | _support->ViewMode(HiddenEdges);
    if (!result) {
        Record(*MakeRender(frame, byDepth), scene);
        // Counts the filled display lists, so it has to follow the recording.
        NoteWhatIsShown(scene);
        shown.all.Append(&scene);
        return;
    }
    shown.results.push_back(std::make_unique<ResultView>(scene, *result));
    // Refers to the clone itself, not to its slot in the vector, so the second push_back below may
    // move the slots.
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
    const std::unique_ptr<QRTCullingRender> highlights = MakeRender(frame, byDepth);
    highlights->CoverLines(GetSizeOfDots(scene));
    RecordHighlights(*highlights, scene);
    // What the engine handed back as not handled is tested against the depths like an ordinary
    // scene.
    if (!result->others.GetChildren()->IsEmpty()) {
        const std::unique_ptr<QRTCullingRender> render = MakeRender(frame, byDepth);
        render->BeginDraw(scene);
        result->others.Draw(*render, 0);
        render->EndDraw(scene);
    }
    // An area that lies on a floor, as of its plan, covers parts of the lines in its plane: they come once more. Texts stand on
    // the faces under them, not on their leaders. Dashes of highlighted parts cover others, wherever these lie
    if (_support->ViewMode(HiddenEdges) || HasAny(scene, QRTInDepth)) {
        for (QRTPooledDisplayList* displayList : lines.GetFilledDisplayList())
            displayList->LeaveDepths();
        const std::unique_ptr<QRTCullingRender> render = MakeRender(frame, Edges);
        render->SetViewMode(HiddenEdges, 0);
        if (HasAny(lines, QRTTransparent)) // twice they would be darker
            render->DisableTransparentElements();
        render->BeginDraw(scene);
        result->lines.Draw(*render, 0);
        render->EndDraw(scene);
    }
    shown.all.Append(&scene);
}

void QRTPassHLR::Execute(QRTFrameData* frame)
{
    if (!_support || !frame || !_support->SetContext())
        return;
    const auto unset = [](QRTSupport* support) { support->UnsetContext(); };
    // Doesn't own the support: its deleter just unsets the context, on every way out. Declared
    // before the engine, views and renders, it goes after them, so they are destroyed while the
    // context is still set.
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
    // Comes before the decisions below, which read _results and _isSceneNew, and before a moving
    // view drops the background work, so lines that are already finished are kept.
    TakeAwaited();
    if (frame->IsDynamicMode())
        _awaited = nullptr;
    const bool isSceneKnown = _support->GetExposeJustDoneFlag();
    // Adds up over frames until an engine has been found to answer it.
    _isSceneNew |= !isSceneKnown;
    _support->UnsetExposeJustDoneFlag(); // the next frame has a reason of its own
    Engine engine{.lister = QRTHLRCullingRender(*_support), .formerSeconds = _seconds};
    engine.isHurried = !HasTimeForEngine(*frame, isSceneKnown);
    if (!engine.isHurried || IsWorthALook(*frame, scenes)) {
        engine.task.view = FindEngine(scenes);
        _lastLook = engine.start;
    }
    engine.lister.ListEdges(engine.task.view && engine.task.view->DrawsEdgesOfCustomReps());
    // FindEngine has just updated _canLeaveScene, on which MayComeBack and thus the patience
    // depend. The decision above still used the previous engine's answer.
    engine.patience = GetPatience(*frame);
    engine.mayComeBack = MayComeBack(*frame);
    engine.isAtRest = engine.mayComeBack && isSceneKnown;
    if (engine.mayComeBack) // whoever does something goes first, and a window that has changed shows it soon
        engine.lister.SetInterruption([isAtRest = engine.isAtRest, start = std::chrono::steady_clock::now()] {
            // At rest there is no time limit, just input; otherwise listing stops after 0.05
            // seconds.
            return isAtRest ? QRTMessageLoop::HasInput()
                            : std::chrono::steady_clock::now() - start > std::chrono::duration<double>(AtOnce);
        });
    const bool hasEngine = engine.task.view != nullptr;
    // Without an engine the flag stays set for a later frame. With one, the old results move
    // aside, where FindLines can take them back if their fingerprints still match.
    if (hasEngine && std::exchange(_isSceneNew, false)) {
        engine.former = std::exchange(_results, {});
        _seconds = 0;
    }
    const std::unique_ptr<QRTCullingRender> ordinary = MakeRender(*frame, Shading | Edges);
    Views shown;
    bool areLinesDue = false;
    double sizeOfDots = 0;
    for (QRTViewpoint* viewpoint : viewpoints) {
        if (IsScene(viewpoint)) {
            auto& scene = static_cast<QRT3DViewpoint&>(*viewpoint);
            const Result* const result = hasEngine ? Compute(engine, scene) : nullptr;
            RecordScene(*frame, scene, result, shown);
            areLinesDue |= !result && _hasEngine;
            if (result)
                sizeOfDots = GetSizeOfDots(scene);
        } else {
            Record(*ordinary, *viewpoint);
            shown.all.Append(viewpoint);
        }
    }
    // A short look mustn't make a slow engine seem fast: if it took 5 seconds before and the look
    // added 0.1, 5 is kept.
    if (engine.isHurried)
        _seconds = std::max(_seconds, engine.formerSeconds);
    // Needs all viewpoints recorded, and has to come before the drawing.
    QRT3DViewpoint::SpreadDepths(shown.all, *_support);
    _support->GetLetter()->SetOutlinesExact(sizeOfDots);
    _support->GetLetter()->SetLinesDue(areLinesDue && !l_QRTSupport::StandsStill());
    if (const std::unique_ptr<QRTDrawRender> render(_support->CreateDrawingRender()); render) {
        render->SetViewMode(WithoutHidden, 0);
        render->SetViewMode(Shading | Edges | HidingFaces, 1);
        render->SetViewMode(Outlines, shown.results.empty()); // else the engine drew those of cut faces too
        render->SetSubSupportData(*frame->GetSubSupportData());
        render->SetGPUStorageManager(frame->GetGPUStorageManager());
        render->SetTexturesStorageManager(frame->GetTexturesStorageManager());
        _support->DrawWithRender(*render, shown.all);
    }
    // The clones share the scene's display list pool, so their lists are reset while the clones
    // still exist.
    _support->ResetDL(shown.all);
    // Still new here means that the engine was interrupted, put off or not asked, so another frame
    // has to follow.
    if (_isSceneNew && engine.mayComeBack)
        _support->GetLetter()->DrawAgainSoon();
}
