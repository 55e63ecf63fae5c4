/*
 * Gathers shapes, instances and points, and draws them together when Flush is called. A setter
 * such as SetView compares, flushes if the value is new, and only then takes it, so that what was
 * gathered is drawn as it was meant when it came. Flush lets the gatherer add its share, turns
 * points into calls, sorts, sends view and stage to the card, and plays the passes that find
 * something to draw; then a new round begins and numbers of the stage are void. Passes change a
 * copy of _manner, so their settings end with them.
 */
#include "opengl/batches/Painter.h"

#include "opengl/gl/DrawState.h"
#include "opengl/meshes/Symbols.h"
#include "opengl/shaders/LineDepths.h"
#include "opengl/shaders/ShaderTexts.h"
#include "opengl/targets/CrowdedLines.h"
#include "opengl/targets/Picture.h"

#include <algorithm>
#include <utility>

namespace QRTInternal {

// ---- what holds for all that is drawn

void Painter::SetView(const View& view)
{
    if (view == _view.Get())
        return;
    // Flush sends the view as it is at that moment, so the old one must still be in place here.
    Flush();
    _view.Set(view);
}

void Painter::SetCuts(std::vector<View::Four> table)
{
    if (table == _view.GetCuts())
        return;
    Flush();
    _view.SetCuts(std::move(table));
}

/// Of several samples a copy holds the first one.
static void FindDepthPlace(CallDrawer::Manner& manner)
{
    // Tells of the framebuffer that is bound for drawing now. The place is kept as an offset from
    // the middle of the pixel: one sample gives 0, 0, and a first sample at 0.25, 0.75 gives
    // -0.25, 0.25.
    GLint samples = 0;
    glGetIntegerv(GL_SAMPLES, &samples);
    float place[2] = {0.5f, 0.5f};
    if (samples > 1)
        glGetMultisamplefv(GL_SAMPLE_POSITION, 0, place);
    for (int i = 0; i < 2; ++i)
        manner.faces.depthPlace[i] = place[i] - 0.5f;
}

// Other lines stop asking about faces, as their kind becomes 0. Marks stand on the faces unless
// only hidden outlines are wanted.
void Painter::ShowFaceDepths(GLuint depths, bool isBehind)
{
    UseFaceDepths(depths,
                  !depths    ? 0
                  : isBehind ? ProgramKind::FaceDepths | ProgramKind::BehindFaces
                             : ProgramKind::FaceDepths,
                  0, depths && !isBehind);
    if (depths)
        FindDepthPlace(_manner);
}

// Outlines ask the depths too if areAmongEdges is set; else their kind becomes 0.
void Painter::HideUnderFaces(GLuint depths, bool areAmongEdges, bool haveCuts, bool isBehind)
{
    UseFaceDepths(depths, depths && areAmongEdges ? std::uint32_t{ProgramKind::FaceDepths} : 0,
                  !depths    ? 0
                  : isBehind ? ProgramKind::UnderFaces | ProgramKind::BehindFaces
                             : std::uint32_t{ProgramKind::UnderFaces},
                  depths != 0 && !isBehind);
    FindDepthPlace(_manner);
    _manner.faces.haveCuts = haveCuts;
}

// Outlines keep their kind. Other lines and marks change together: both stand on the faces, or
// with 0 neither does.
void Painter::StandOnFaces(GLuint depths)
{
    UseFaceDepths(depths, _manner.faces.outlineKind, depths ? std::uint32_t{ProgramKind::OnFaces} : 0, depths != 0);
    FindDepthPlace(_manner);
}

void Painter::UseFaceDepths(GLuint depths, std::uint32_t outlineKind, std::uint32_t lineKind, bool areUnderMarks)
{
    const std::uint32_t markKind = areUnderMarks ? std::uint32_t{ProgramKind::OnFaces} : 0;
    if (outlineKind == _manner.faces.outlineKind && lineKind == _manner.faces.lineKind &&
        markKind == _manner.faces.markKind)
        return;
    // What was gathered still needs the textures bound so far, so it is drawn before
    // BindFaceDepths replaces them.
    Flush();
    _manner.faces.outlineKind = outlineKind;
    _manner.faces.lineKind = lineKind;
    _manner.faces.markKind = markKind;
    BindFaceDepths(depths);
}

void Painter::BindFaceDepths(GLuint depths) const
{
    BindForLong(DepthTextureUnit, depths);
    // Planes go with the depths: without these, or before SetPicture, the unit is emptied.
    BindForLong(PlaneTextureUnit, depths && _whole ? _whole->GetPlainPlanes() : 0);
}

void Painter::KeepOrder(bool keep)
{
    if (keep == _calls.KeepsOrder())
        return;
    Flush();
    _calls.KeepOrder(keep);
}

std::optional<std::array<float, 3>> Painter::GetFacePlace() const
{
    if (!(_manner.faces.lineKind & ProgramKind::UnderFaces))
        return {};
    return _manner.faces.GetPlace();
}

void Painter::StayBehindRods(GLuint colours, GLuint depths)
{
    if (!colours && !_manner.light.passesRods)
        return;
    // Comes before the binding: when the flag turns, Change flushes, and those calls still find
    // the former textures.
    Change(_manner.light.passesRods, colours != 0);
    BindForLong(RodTextureUnit, colours);
    BindForLong(RodDepthUnit, depths);
}

void Painter::SetPasses(std::vector<Pass> passes)
{
    // The choice is made now: a KeepOrder that comes later doesn't change the list.
    if (passes.empty() && KeepsOrder()) // one sees the inside of lit surfaces through their outside
        passes = {{.drawn = Pass::Drawn::Backs}, {.drawn = Pass::Drawn::Fronts}};
    else if (passes.empty())
        passes.emplace_back();
    // A list set here never counts as played, so it differs from one set by SetPassesOfPlay even
    // if the passes are the same.
    if (PassList list{std::move(passes)}; list != _passes) {
        Flush();
        _passes = std::move(list);
    }
}

void Painter::SetPassesOfPlay(std::vector<Pass> passes)
{
    // Flushes even for equal passes, since the copies below shall hold all that was gathered
    // before. They are taken once, here; DrawPasses takes none for such a list.
    Flush();
    _passes = {std::move(passes), true};
    std::ranges::for_each(_passes.passes, [this](const Pass& pass) { TakeCopies(pass); });
}

void Painter::StandOnGlass(GLuint depths)
{
    if (!depths && !_view.KnowsGlass())
        return;
    Flush();
    _view.TellGlass(depths != 0);
    BindForLong(GlassDepthUnit, depths);
}

void Painter::DrawNext(const Shape& shape, std::uint32_t look, const Instance& instance)
{
    // Points wait in _points until Flush, and so may join others of their look and place that came
    // long before. Where the order shows they go the way of other shapes, which can join only the
    // last call.
    if (shape.mode == GL_POINTS && !KeepsOrder())
        _points.Add(shape, look, instance);
    else if (!_stage.Join(_calls.GetLast(look, instance), shape))
        Draw(_stage.AddShape(nullptr, shape), look, instance);
}

// ---- rounds

void Painter::MakeRoom()
{
    // Gathering may itself fill the stage, so the room is looked at afterwards.
    if (KeepsOrder()) // what was gathered comes before what is drawn now
        Gather();
    if (_stage.IsFull(_calls.GetMostTexels()))
        Flush();
}

void Painter::Gather()
{
    // The member is emptied before the call, so the gatherer runs once even if it makes room or
    // flushes itself.
    if (const std::function<void()> gatherer = std::exchange(_gatherer, nullptr))
        gatherer();
}

void Painter::Flush()
{
    // The order matters: the gatherer may add points as well as calls, and points become calls
    // only by MoveInto. Asked earlier, IsEmpty could miss both.
    Gather();
    _points.MoveInto(_calls, _stage);
    if (!_calls.IsEmpty()) {
        _calls.Sort();
        _view.Send();
        _manner.viewKind = _view.GetKind();
        _manner.light.isOne = GetView().HasOneLight();
        _manner.state = CardState::Get();
        _manner.filled.mostOffset = LineDepths::GetMostOffset(GetView());
        const DrawnIn drawnIn(_manner.state); // the last one leaves nothing behind
        _store.Send();
        const CallDrawer::Staged staged = _sent.Send(_stage, _calls, _manner.TellsCutLeaves());
        _drawer.Begin(_manner, staged);
        DrawPasses(staged);
        _drawer.End();
        if (_sent.GetBuffers().AreMany())
            _sent.GetBuffers().Done();
    }
    // Done even if nothing was drawn: the textures go, and the round number rises with every
    // flush.
    _sent.DeleteTextures();
    EndRound();
}

GatheredKinds Painter::FindKinds() const
{
    GatheredKinds found;
    for (const Call& call : _calls.GetAll()) {
        // A cutout never counts as glass, not even while another picture is shown instead and it
        // isn't counted as a cutout either.
        const bool isCutout = _drawer.IsParted(call);
        found.hasCutouts |= isCutout && !_manner.shownInstead;
        found.hasGlass |= !isCutout && _drawer.IsSurface(call);
        found.hasTubes |= _tubes.quad && _drawer.IsBodyLine(call);
    }
    return found;
}

void Painter::DrawPasses(const CallDrawer::Staged& staged)
{
    GatheredKinds found = FindKinds();
    // Kept over several flushes, until ForgetFound. In a played list the borders of cutouts are
    // thus drawn even if this flush holds cutouts alone and the glass came in an earlier one.
    _found.hasCutouts |= found.hasCutouts;
    _found.hasGlass |= found.hasGlass;
    if (_passes.isPlayedForEach) // glass may have come with other shapes
        found.hasGlass = _found.hasGlass;
    for (const Pass& pass : _passes.passes)
        if (found.AreWantedBy(pass)) {
            // Taken just before the pass, so that the copy holds what the passes before it have
            // drawn.
            if (!_passes.isPlayedForEach)
                TakeCopies(pass);
            Draw(pass, found, staged);
        }
}

void Painter::DrawCalls(Pass::Drawn drawn)
{
    using enum Pass::Drawn;
    // Backs, Fronts, Cutouts and All take every call here. What sets the first three apart are the
    // program bits given below and the manner begun before.
    const auto isWanted = [&](const Call& call) {
        switch (drawn) {
        case Faces:
            return !_drawer.IsBodyLine(call);
        case Tubes:
            return _drawer.IsBodyLine(call);
        case Marks:
            return _drawer.IsMark(call);
        case AllButMarks:
            return !_drawer.IsMark(call);
        case HighlightedLines:
            return _drawer.IsLine(call) && MayBeHighlighted(call);
        default:
            return true;
        }
    };
    DrawCalls(drawn == Backs || drawn == Fronts ? std::uint32_t{ProgramKind::OneSide}
              : drawn == Cutouts                ? std::uint32_t{ProgramKind::Parted}
                                                : 0u,
              isWanted);
}

/// Some of what it draws.
bool Painter::MayBeHighlighted(const Call& call) const
{
    // One match is enough for the whole call, so its other instances are drawn with it. Kinds that
    // can't be looked into answer true, lest a highlight be missed.
    const std::uint32_t highlight = GetView().GetHighlight();
    const auto hasIt = [=](const Instance& instance) { return View::IsSame(instance.colour, highlight); };
    switch (call.kind) {
    case Call::Instances:
        return std::ranges::any_of(call.instances, hasIt);
    case Call::Kept:
        return call.places.mayBeHighlighted;
    case Call::Cut:
        return call.cut.empty() ? call.pieces.mayBeHighlighted : std::ranges::any_of(call.cut, hasIt, &Piece::instance);
    default:
        return true;
    }
}

void Painter::DrawTubes(CallDrawer::Manner manner, const CallDrawer::Staged& staged)
{
    _drawer.Forget();
    // Without a copy the tubes are still drawn, but with the face settings of the former manner
    // and without fading.
    const GLuint depths = _whole->CopyDepths(*_tubes.quad, true); // 0: the card has no room
    // Each step is tried only if those before it succeeded. BeginRods is handed the stencil state
    // of the copied manner, so it must run before that manner is begun.
    const bool areFading =
        depths && _tubes.crowds && _whole->BeginFading() && _tubes.crowds->BeginRods(manner.state.stencil);
    if (depths) {
        BindFaceDepths(depths);
        manner.faces.lineKind = ProgramKind::UnderFaces;
        manner.faces.haveCuts = false;
        FindDepthPlace(manner);
        manner.lines.tellWidths = areFading;
    }
    _drawer.Begin(manner, staged);
    DrawCalls(Pass::Drawn::Tubes);
    if (!areFading)
        return;
    _drawer.Forget();
    // _manner still has the state from before the tubes, as only the copy was given to BeginRods.
    const DrawnIn drawnIn(_manner.state);
    _whole->Fade(*_tubes.crowds, true, GetView());
}

void Painter::TakeCopies(const Pass& pass)
{
    // Needs the picture given to SetPicture.
    if (pass.reads.Has(Target::ColourBefore))
        BindForLong(SeenTextureUnit, _whole->CopyColours());
}

void Painter::Draw(const Pass& pass, const GatheredKinds& found, const CallDrawer::Staged& staged)
{
    CallDrawer::Manner manner = _manner;
    manner.pass.drawn = pass.drawn;
    manner.pass.pixels = pass.pixels;
    // Clear pixels have borders too, but only where cutouts and glass come in the same stream.
    manner.pass.hasBorders = pass.pixels == Pass::Pixels::Borders ||
                             (pass.pixels == Pass::Pixels::Clear && found.hasCutouts && found.hasGlass);
    if (pass.drawn == Pass::Drawn::Cutouts) {
        // Cutouts write only the targets their pass names: one that names Depth alone leaves the
        // colours untouched.
        manner.state.depth.isWritten = pass.writes.Has(Target::Depth);
        if (!pass.writes.Has(Target::Colour)) {
            manner.state.channels[0] = 0;
            manner.filled.showColours = false;
        }
    }
    if (pass.drawn == Pass::Drawn::Tubes)
        return DrawTubes(manner, staged);
    const bool tellsPlane = pass.writes.Has(Target::Plane);
    if (pass.isInPlace) {
        manner.surfaces = tellsPlane ? CallDrawer::Surfaces::TellPlanes : CallDrawer::Surfaces::Offset;
        HideInTruePlace(true, tellsPlane);
    }
    _drawer.Begin(manner, staged);
    DrawCalls(pass.drawn);
    // Reached even if an interruption ended DrawCalls early, so view and targets are always set
    // back.
    if (pass.isInPlace)
        HideInTruePlace(false, tellsPlane);
}

/// What comes now.
void Painter::HideInTruePlace(bool on, bool tellsPlane)
{
    // Sent at once, since Flush sent the view before the passes began.
    _view.SetInTruePlace(on);
    _view.Send();
    if (tellsPlane && on)
        _whole->RecordPlanes();
    else if (tellsPlane)
        Picture::RecordColours();
}

void Painter::Forget()
{
    // Unlike Flush this draws nothing, and textures given to DeleteAfterwards stay until the next
    // flush.
    _gatherer = nullptr;
    _drawer.SetInterruption(nullptr);
    EndRound();
}

void Painter::EndRound()
{
    _points.Clear();
    _calls.Clear();
    _stage.Clear();
    // Whoever kept numbers of the stage sees by this that they are void.
    ++_round;
}

void Painter::Rest()
{
    // Flushes first, as the gathered calls have yet to use the buffers that are released here.
    Flush();
    _stage.Rest();
    _sent.GetBuffers().Done();
}

void Painter::GiveBack()
{
    Rest();
    _sent.GetBuffers().GiveBack();
}

} // namespace QRTInternal
