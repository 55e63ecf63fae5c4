/*
 * Sets up the card and the painter for each view, stream and list, and plays content several times
 * where glass, marks or highlights need it. Calls nest: BeginView, BeginStream, BeginList, shapes
 * through GetPainter, then the matching ends. The painter gathers shapes, so state is changed
 * after a Flush, or shapes gathered earlier would be drawn with it. UpdateView derives the numbers
 * of the view from scene, cuts and rules, and runs again whenever one of its sources changes.
 */
#include "opengl/streams/PassDrawing.h"

#include "opengl/gl/DrawState.h"
#include "opengl/meshes/Symbols.h"
#include "opengl/shaders/LineDepths.h"
#include "opengl/streams/QRTGLStateMachine.h"
#include "opengl/streams/ViewPlace.h"
#include "opengl/targets/KeptScene.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace QRTInternal {

PassDrawing::PassDrawing(Painter& painter, QRTGLStateMachine& state, ScreenQuad& quad,
                         std::shared_ptr<KeptSections> sections)
    : _painter(painter),
      _state(state),
      _quad(quad),
      _pixels(painter, state),
      _faces(painter, quad),
      _cuts(std::move(sections))
{}

void PassDrawing::BeginView(const ViewPlace& place, float pixelScale)
{
    _state.SetDepthFunc(GL_LEQUAL); // some passes play streams without their brackets
    _painter.Flush();
    _painter.ForgetFound();
    _painter.ShowColours(true);
    // Whole pixels, and at least one: a scale of 1.5 gives 2, and 0.4 rounds to 0 and is raised to
    // 1.
    _painter.SetWireWidth(std::max(std::round(pixelScale), 1.f));
    _scene.Begin(place, pixelScale);
    _cuts.BeginView(GetSceneToEye());
    _faces.BeginView();
    _isNearer = false;
    CardState::Modify([&](DrawState& state) {
        state.view = place.whole;
        state.part = place.shown;
        state.isKeptToPart = true;
    });
}

void PassDrawing::EndView()
{
    _painter.Rest();
    CardState::Modify([](DrawState& state) { state.isKeptToPart = false; });
}

void PassDrawing::BeginStream(int stream, bool allInDepth, Picture& picture)
{
    _painter.Flush();
    _stream = stream;
    GetSections().GetFaces().BeginStream(stream);
    const StreamState& rule = GetStreamState(stream);
    _painter.KeepOrder(rule.keepsOrder);
    // During Play the passes are those it has set, and resetting them here would lose them.
    if (!_isPlayedForPasses)
        _painter.SetPasses({});
    _painter.ShadeSurfaces(stream <= QRTTransparent ? _rules.shadowsOnSurfaces : 0);
    _painter.SetPicture(picture);
    _painter.CoverBlurredLines((stream == QRTFurtiveInDepth || stream == QRTFurtive) && picture.IsMean());
    const bool isOverScene = QRTDefaultIn2DMode <= stream && stream <= QRTLastPriority && !allInDepth;
    // Streams over the scene get 0 as their farthest depth; EndStream puts 1 back for those that
    // follow.
    CardState::Modify([isOverScene](DrawState& state) { state.depth.farthest = isOverScene ? 0 : 1; });
    _painter.KeepMarksOnTop(isOverScene);
    _state.SetDepthTest(1);
    // Without a test depths are not written either, so the test stays on and lets all pass
    _state.SetDepthFunc(rule.testsDepth ? rule.depthTest : GL_ALWAYS);
    _state.DepthMask(rule.writesDepth);
    SetBlend(rule.blends);
    _state.BlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    BringNearer(rule.coversSame);
    BeginDashesTogether(stream == QRTHiddenEdges && _rules.marksHiddenEdges);
    // Comes after the rule of the stream, whose depth function and mask it replaces.
    if (allInDepth)
        SetAllInDepth(true);
    // Comes last, since it asks the painter for its passes and ShowsLinesAlone looks at _stream,
    // both set above.
    _faces.BeginStream(stream, ShowsLinesAlone(), picture);
}

/// Where the scene's origin is seen, so that they go with the scene.
void PassDrawing::BeginDashesTogether(bool on)
{
    View& view = _scene.Change();
    Vec2 start = {0, 0};
    const std::array<float, 3> origin = GetSceneToEye()(0, 0, 0);
    const auto project = [&](int i) {
        // The matrix lies by columns, so i picks a row: 0 and 1 give x and y, 3 gives the divisor.
        const float* const column = view.projection + i;
        return origin[0] * column[0] + origin[1] * column[4] + origin[2] * column[8] + column[12];
    };
    constexpr float Farthest = 1e5f; // beyond it pixels are rounded away
    // An origin at or behind the eye has no place in the picture, and the start stays at 0, 0.
    for (int i = 0; on && i < 2 && project(3) > 0; ++i) {
        // From -1..1 to pixels: 0.5 after the division, in a view 800 wide, gives (0.25 + 0.5) *
        // 800 = 600.
        const float pixel = (project(i) / project(3) * 0.5f + 0.5f) * view.size[i];
        start[i] = std::abs(pixel) < Farthest ? pixel : 0;
    }
    const bool haveChanged = view.haveDashesOneStart != on || view.dashStart != start;
    view.haveDashesOneStart = on;
    view.dashStart = start;
    if (haveChanged)
        UpdateView();
}

void PassDrawing::ForgetDepths()
{
    constexpr GLfloat Farthest = 1;
    _faces.ForgetOthers();
    // Shapes gathered so far must still meet the old depths. The mask is opened next because a
    // clear writes nothing while it is closed.
    _painter.Flush();
    _state.DepthMask(1);
    glClearBufferfv(GL_DEPTH, 0, &Farthest);
    _state.DepthMask(GetStreamState(_stream).writesDepth);
}

void PassDrawing::RecordPlanesOfFaces(Picture& picture, CrowdedLines& crowds, bool isOverOthers)
{
    // Set before the return, as crowded lines need their tubes even when surfaces tell no planes.
    _painter.SetTubes({_faces.TellsPlanes() ? &_quad : nullptr, _pixels.DoCrowdsFade() ? &crowds : nullptr});
    if (!_faces.TellsPlanes() || _faces.RecordsPlanes())
        return;
    _painter.Flush();
    _pixels.ClearEdges(); // rods use all of the stencil
    _faces.RecordPlanes(picture, isOverOthers);
}

void PassDrawing::Play(std::vector<Pass> passes, const std::function<void()>& play)
{
    _painter.SetPassesOfPlay(std::move(passes));
    // Tells BeginStream, BeginList and EndStream, which the content may call, to leave the passes
    // alone. The flush comes before it falls, so that the last shapes still belong to these
    // passes.
    _isPlayedForPasses = true;
    play();
    _painter.Flush();
    _isPlayedForPasses = false;
}

/// They know how near the glass is, to stand on it as on faces. Where both lie in one place they come first, as lines do.
void PassDrawing::DrawMarksUnderGlass(Picture& picture, const std::function<void()>& drawGlass,
                                      const std::function<void()>& drawMarks)
{
    using enum Target;
    _painter.Flush();
    // Glass is drawn for its depth alone, with colours shut off in the painter and on the card,
    // and both are opened again before any mark comes. A result of 0 means no glass was found:
    // then no marks are drawn here, and EndMarksUnderGlass is told so.
    const GLuint glass = picture.FindDepths(_quad, [&] {
        _painter.ShowColours(false);
        _state.ColorMask(0, 0, 0, 0);
        _state.DepthMask(1);
        Play({{.drawn = Pass::Drawn::AllButMarks, .writes = {Depth}}}, drawGlass);
        _painter.ShowColours(true);
        _state.ColorMask(1, 1, 1, 1);
    });
    if (glass)
        Play({{.drawn = Pass::Drawn::Marks,
               .reads = {FaceDepth, FacePlane, GlassDepth},
               .writes = {Colour, Depth, Plane}}},
             [&] {
                 BeginStream(QRTInDepth, false, picture);
                 _faces.BeginMarksUnderGlass(glass, picture);
                 drawMarks();
                 EndStream();
                 picture.KeepFaces();
                 picture.EndStream();
             });
    _faces.EndMarksUnderGlass(glass != 0);
    // The marks went through a stream of their own and left its state behind, so that of glass
    // begins anew.
    BeginStream(QRTTransparent, false, picture);
}

/// It comes once more where they are. Their lines show through it as others do.
void PassDrawing::DrawHighlightsUnderGlass(Picture& picture, const std::function<void()>& drawHighlights,
                                           const std::function<void()>& drawGlass)
{
    constexpr GLint UnderGlass = CallDrawer::UnderGlass, AllBits = CallDrawer::AllBits, None = 0;
    _painter.Flush();
    _state.StencilMask(UnderGlass);
    glClearBufferiv(GL_STENCIL, 0, &None);
    // Highlights write AllBits through a mask that lets just UnderGlass pass, so the other bits,
    // which may belong to views, stay as they are.
    _state.StencilFunc(GL_ALWAYS, AllBits, AllBits);
    _state.StencilOp(GL_KEEP, GL_KEEP, GL_REPLACE);
    _state.SetStencilTest(1);
    _painter.TellFaces(true);
    drawHighlights();
    _painter.TellFaces(false);
    // The mark now lacks UnderGlass, so what is drawn from here on sets that bit to 0, and glass
    // won't come again there.
    _state.StencilFunc(GL_ALWAYS, AllBits - UnderGlass, AllBits);
    EndStream(); // with the borders of their cuts

    // Glass now tests the bit and changes none, so several layers of it can cover the same pixel.
    _state.StencilMask(0);
    _state.StencilFunc(GL_EQUAL, UnderGlass, UnderGlass);
    BeginStream(QRTTransparent, false, picture);
    drawGlass();
    _painter.Flush();
    _state.SetStencilTest(0);
    _state.StencilMask(~0u);
}

void PassDrawing::DrawEachPass(std::span<const Pass> passes, const std::function<void()>& play, bool hasLeaves)
{
    const auto isOpaque = [](const Pass& pass) { return pass.pixels == Pass::Pixels::Opaque; };
    const auto glass = std::ranges::find_if_not(passes, isOpaque);
    // Leading opaque passes are played together, the rest one by one: two opaque passes and two
    // others make three plays. If all are opaque the loop below has nothing to do, and without
    // passes nothing is played.
    if (glass != passes.begin()) // in one: their order doesn't show
        Play({passes.begin(), glass}, play);
    if (hasLeaves) // which have no pictures
        _painter.ExpectGlass();
    for (const Pass& pass : std::span(glass, passes.end())) {
        if (!_painter.IsNeeded(pass))
            continue;
        // Cutouts alone close no solids, as BeginClosing passes over them, so what is known of
        // faces is kept for that pass.
        if (pass.drawn != Pass::Drawn::Cutouts)
            GetSections().GetFaces().ForgetStream();
        Play({pass}, play);
    }
}

void PassDrawing::BeginGlass(Picture& picture)
{
    _painter.Flush();
    _faces.BeginGlass(picture);
    const FadedRods::Textures rods = picture.OpenRods(_quad);
    // The painter holds these textures until EndStream hands it zeros.
    _painter.StayBehindRods(rods.colours, rods.depths);
}

void PassDrawing::EndFading(Picture& picture, CrowdedLines& crowds)
{
    _pixels.EndFading(picture, crowds, _scene.Get());
}

void PassDrawing::BeginList(const StreamPlan& plan, Picture& picture, CrowdedLines& crowds)
{
    if (!_isPlayedForPasses)
        _painter.SetPasses(plan.passes);
    _painter.SetFilling(GL_FILL);
    _painter.PutWiresOnFaces(plan.areWiresOnFaces);
    // Steps run in the order of the enum, whatever order the plan was filled in, so moving an
    // enumerator changes what is drawn. FacesBelow depends on it: the first step that asks for
    // faces wins.
    for (int i = 0; i < static_cast<int>(StreamStep::Count); ++i)
        if (const auto step = static_cast<StreamStep>(i); plan.Has(step))
            Do(step, picture, crowds);
    if (plan.clampsDepth)
        CardState::Modify([](DrawState& state) { state.depth.isClamped = true; });
}

void PassDrawing::Do(StreamStep step, Picture& picture, CrowdedLines& crowds)
{
    using enum StreamStep;
    switch (step) {
    case TakeFaces:
        return _faces.TakeFaces(picture);
    case RecordPlanes:
    case RecordOwnPlanes:
        // Both steps record planes alike; they differ in isOverOthers, which is true for
        // RecordOwnPlanes.
        return RecordPlanesOfFaces(picture, crowds, step == RecordOwnPlanes);
    case CopyFaces:
        return _faces.BeginLines(picture);
    case ClearDepth:
        return ForgetDepths();
    case TestLines:
    case TestLinesAmongEdges:
        return _faces.TestLines(picture, step == TestLinesAmongEdges);
    case TestMarks:
        return _faces.TestMarks(picture);
    case KeepFaces:
        return _faces.Keep(picture);
    case TestHiddenLines:
        // The painter's comparison with kept faces replaces the test of the card, which would
        // reject the very lines that are wanted. Without such faces the function stays as the
        // stream set it.
        if (_faces.TestHiddenLines(picture))
            _state.SetDepthFunc(GL_ALWAYS);
        return;
    case FadeCrowds:
        return _pixels.BeginFading(picture);
    case FreezeDepth:
        _state.DepthMask(0);
        return;
    case TestOverlay:
        return _faces.TestOverlay(picture);
    case TestThinHighlights:
        return _faces.TestThinHighlights(picture);
    case Count:
        return;
    }
}

void PassDrawing::EndList(const StreamPlan& plan)
{
    // Shapes of the list are still waiting and need the clamping it asked for. The plan has to be
    // the one BeginList got, or clamping stays on.
    _painter.Flush();
    if (plan.clampsDepth)
        CardState::Modify([](DrawState& state) { state.depth.isClamped = false; });
}

void PassDrawing::EndStream()
{
    // First of all, since the last shapes need the passes, tubes, rods and depth range that are
    // taken back below.
    _painter.Flush();
    if (!_isPlayedForPasses)
        _painter.SetPasses({});
    _painter.SetTubes({});
    _painter.StayBehindRods(0, 0);
    BringNearer(false);
    CardState::Modify([](DrawState& state) { state.depth.farthest = 1; });
    _painter.KeepMarksOnTop(false);
    _faces.EndStream();
}

void PassDrawing::SetBlend(bool on)
{
    _state.SetBlend(on);
    _painter.SeeThrough(on);
    constexpr float All = 2;
    // Opacity is held at 1 when alpha is kept and nothing blends, else at 0. Glare is limited to 1
    // in blending streams and to 0 in others if it is kept, and 2 stands for no limit.
    const float leastOpacity = _rules.keepsAlpha && !on, limited = _rules.keepsGlare ? static_cast<float>(on) : All;
    View& view = _scene.Change();
    const bool isSame = view.minOpacity == leastOpacity && view.glareOpacity == limited;
    view.minOpacity = leastOpacity;
    view.glareOpacity = limited;
    if (!isSame)
        UpdateView();
}

void PassDrawing::BringNearer(bool on)
{
    if (std::exchange(_isNearer, on) != on)
        UpdateView(); // what stays on the card is drawn without asking for the painter
}

void PassDrawing::SetAllInDepth(bool on)
{
    // Other streams have depth rules of their own, which this must not replace.
    if (_stream < QRTDefaultIn2DMode || _stream > QRTLastPriority)
        return;
    _painter.Flush();
    _state.SetDepthFunc(on ? GL_LEQUAL : GL_ALWAYS);
    _state.DepthMask(on);
}

void PassDrawing::SetHalfTransparent(bool on)
{
    _painter.Flush();
    // Turning it off returns to the rule of the stream, so one that blends anyway goes on
    // blending.
    SetBlend(on || GetStreamState(_stream).blends);
}

void PassDrawing::DrawOpaqueAmongGlass(const std::function<void()>& draw)
{
    _painter.Flush();
    // Copied, since setting the passes of opaque shapes replaces those that must come back
    // afterwards.
    const std::vector<Pass> passes = _painter.GetPasses().passes;
    _painter.SetPassesOfPlay({{.drawn = Pass::Drawn::Backs}, {.drawn = Pass::Drawn::Fronts}});
    _state.DepthMask(1);
    draw();
    _painter.Flush();
    // Closed whatever it was before, so this belongs where glass is drawn without writing depths.
    _state.DepthMask(0);
    _painter.SetPassesOfPlay(passes);
}

void PassDrawing::PushFence(const Affine& toPolygon, const float* points, int count)
{
    _scene.PushFence(toPolygon, points, count);
    UpdateView(); // as for cuts
}

void PassDrawing::PopFence()
{
    _scene.PopFence();
    UpdateView();
}

Painter& PassDrawing::GetPainter()
{
    // Matrices and clipping planes may change many times between shapes; their numbers are worked
    // out once, when a shape asks for the painter.
    if (_scene.HasChanged() || _planeChanges != _state.GetPlaneChanges())
        UpdateView();
    _painter.MakeRoom();
    return _painter;
}

void PassDrawing::UpdateView()
{
    _planeChanges = _state.GetPlaneChanges();
    _scene.Update(_state.GetPlanes());
    // What is written to shared stays with the scene. Offsets below go into a copy, as moving the
    // shared view nearer would add up with every update.
    View& shared = _scene.Change();
    const bool isUncut = IsClosing(); // cut faces were cut before
    // The count of 0 switches cutting off for closing faces, while the table below still holds the
    // nodes.
    shared.cutNodeCount = isUncut ? 0 : static_cast<int>(GetCuts().GetNodes().size());
    const RoundCut round = isUncut ? RoundCut() : GetCuts().GetRoundCut();
    shared.roundCutPlace = round.place;
    shared.roundCutAxis = round.axis;
    shared.roundCutInner = round.inner;
    shared.roundCutOuter = round.outer;
    shared.roundCutNode = round.node;
    std::vector<View::Four> table;
    for (const CutNode& node : GetCuts().GetNodes())
        table.insert(table.end(), {node.plane, node.ways});
    _painter.SetCuts(std::move(table));
    View view = shared;
    view.areLinesAlone = _rules.areLinesAlone;
    view.areLinesOnFaces = !_rules.areLinesAlone && _rules.borders == CutBorders::OnFaces;
    constexpr float OfHalf = LineDepths::OfHalf;
    // Measured before BringNearer changes the view.
    const float hair = OfHalf * LineDepths::GetHair(view), hairOfLines = OfHalf * LineDepths::GetHairOfLines(view);
    const bool isNearer = _isNearer && !isUncut;
    if (isNearer)
        LineDepths::BringNearer(view, _stream == QRTTransparent ? LineDepths::GetStepOfGlass(view)
                                                                : LineDepths::GetStepOfHighlights(view));
    if (isNearer && _stream != QRTTransparent)
        view.highlightedFaceOffset = OfHalf * LineDepths::GetStepBackOfHighlights(shared);
    const bool isFine = isNearer && _stream != QRTTransparent && view.IsPerspective();
    view.isAllHighlighted = isFine;
    // Nearer shapes have been moved already, so their lines get no offset of their own, except
    // highlights in perspective, which keep it. So glass brought nearer gets 0 in either
    // projection.
    const float ofLines = isNearer && !isFine && !isUncut ? 0 : LineDepths::OfLines;
    view.lineOffset = ofLines * hair;
    view.lineOffsetByPixel = ofLines * hairOfLines;
    view.isNearer = isNearer;
    view.outlineOffset = isNearer ? OfHalf * LineDepths::GetHairOfOutlines(shared) : 0;
    view.areOutlinesExact = isNearer && _rules.areOutlinesExact;
    _painter.SetView(view);
}

} // namespace QRTInternal
