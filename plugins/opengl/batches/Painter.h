#pragma once

#include "opengl/batches/CallDrawer.h"
#include "opengl/batches/CallList.h"
#include "opengl/batches/PassList.h"
#include "opengl/batches/PointCalls.h"
#include "opengl/batches/SentStage.h"
#include "opengl/batches/SentView.h"
#include "opengl/batches/Stage.h"
#include "opengl/meshes/ShapeStore.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <utility>
#include <vector>

namespace QRTInternal {

class CrowdedLines;
class Picture;
class ScreenQuad;

/// Draws shapes in the context that was current when it was made.
///
/// Nothing is drawn at once: the stage holds what shapes consist of, the list gathers them into calls, and Flush sends and
/// draws it all. Whoever changes the state of the graphics interface flushes first. Numbers of the stage are good until then,
/// which GetRound tells.
class Painter
{
public:
    Painter() = default;
    Painter(const Painter&) = delete;
    Painter& operator=(const Painter&) = delete;

    const View& GetView() const { return _view.Get(); }
    void SetView(const View& view);              ///< draws what was gathered under the last one
    void SetCuts(std::vector<View::Four> table); ///< their tree, whose size stands in the view

    /// Surfaces show this kind of program's picture in place of their own, and nothing else is drawn. 0: all as usual.
    void ShowInstead(std::uint32_t kind) { Change(_manner.shownInstead, kind); }

    /// Of surfaces; else they only hide what lies behind them.
    void ShowColours(bool on) { Change(_manner.filled.showColours, on); }

    /// Outlines tell by them what hides them. 0: as depths tell alone.
    void ShowFaceDepths(GLuint depths, bool isBehind); ///< only what is hidden is wanted
    /// Other lines: the planes of faces hide them, up to the next ShowFaceDepths. Behind: only what these hide is wanted.
    void HideUnderFaces(GLuint depths, bool areAmongEdges, bool haveCuts, bool isBehind = false);
    /// Thin cylinders come as lines once the faces of their list are there: they ask the planes of these, and grow faint where they crowd.
    struct Tubes
    {
        ScreenQuad* quad = nullptr;     ///< copies these faces. Null: nobody knows them
        CrowdedLines* crowds = nullptr; ///< null: none grows faint
    };
    void SetTubes(const Tubes& tubes) { _tubes = tubes; }
    /// … or marks, letters, pictures and wide lines stand on faces, which only cover what these have over them.
    void StandOnFaces(GLuint depths);

    void KeepOrder(bool keep); ///< see CallList
    bool KeepsOrder() const { return _calls.KeepsOrder(); }
    // For surfaces alone
    void SetPolygonOffset(float factor, float units) ///< 0, 0: none
    {
        Change(_manner.filled.offsetFactor, factor);
        Change(_manner.filled.offsetUnits, units);
    }
    /// … and what else they do.
    void SetSurfaces(CallDrawer::Surfaces surfaces) { Change(_manner.surfaces, surfaces); }
    /// Of the faces that lines ask now, see CallDrawer::Manner. Nothing: they ask none.
    std::optional<std::array<float, 3>> GetFacePlace() const;
    void SetFilling(GLenum filling) { Change(_manner.filled.filling, filling); }  ///< of looks that are filled
    void SetWireWidth(float pixels) { Change(_manner.filled.wireWidth, pixels); } ///< of looks that are not
    /// That are shown under them.
    void PutWiresOnFaces(bool on) { Change(_manner.filled.areWiresOnFaces, on); }

    /// In which all is drawn that comes now. None: all in one, or first the backs of lit surfaces where their order shows.
    void SetPasses(std::vector<Pass> passes);
    void SetPassesOfPlay(std::vector<Pass> passes); ///< see PassList::isPlayedForEach
    const PassList& GetPasses() const { return _passes; }
    bool IsNeeded(const Pass& pass) const { return _found.AreWantedBy(pass); } ///< by what came since ForgetFound
    void ForgetFound() { _found = {}; }
    void ExpectGlass() { _found.hasGlass = true; } ///< beside cutouts

    /// With several samples a pixel, software renderers leave gaps between lines that are shorter than one: circles would be
    /// dashed.
    void JoinLines(bool on) { Change(_manner.lines.areJoined, on); }
    void SeeThrough(bool on) { Change(_manner.isSeenThrough, on); } ///< what has such a colour
    /// So many of those that are bound, see ShadowOverlay::Bind. 0: none.
    void ShadeSurfaces(int shadows) { Change(_manner.light.shadows, shadows); }
    void StayBehindRods(GLuint colours, GLuint depths);      ///< see Picture::OpenRods. 0: no more
    void SetPicture(Picture& picture) { _whole = &picture; } ///< that is drawn into
    /// They hide what is drawn later, such as highlights.
    void KeepMarksOnTop(bool on) { Change(_manner.areMarksOnTop, on); }
    void TellFaces(bool on) { Change(_manner.lines.tellFaces, on); } ///< from lines, in the stencil: see CallDrawer
    /// There, too: lines that are no wider. 0: no more
    void MarkFadingEdges(float width) { Change(_manner.lines.fadingWidth, width); }
    void StandOnGlass(GLuint depths); ///< … or on faces: those that both have together. 0: no more
    /// By those that are drawn now; see Picture::IsMean.
    void CoverBlurredLines(bool on) { Change(_manner.lines.coverBlurred, on); }

    std::uint32_t GetRound() const { return _round; }
    void MakeRoom(); ///< to be called before the numbers of a shape are asked for: may flush
    Stage& GetStage() { return _stage; }
    const Stage& GetStage() const { return _stage; }
    /// What stays on the card longer. It may be filled until the next flush.
    ShapeStore& GetStore() { return _store; }

    // See CallList::Add
    void Draw(std::uint32_t shape, std::uint32_t look, const Instance& instance) { _calls.Add(shape, look, instance); }
    void Draw(std::uint32_t shape, std::uint32_t look, const Places& places, std::uint32_t colour)
    {
        _calls.Add(shape, look, places, colour);
    }
    void Draw(const Pieces& pieces, std::uint32_t look) { _calls.Add(pieces, look); }
    void Draw(Interlude& interlude, std::uint32_t part) { _calls.Add(interlude, part); }
    /// Staged just now, with tints. It becomes part of the last one, if that looks alike and has the same place: texts and images come
    /// by the thousand. Points do so whatever came between them, where the order doesn't show.
    void DrawNext(const Shape& shape, std::uint32_t look, const Instance& instance);
    const CallList& GetCalls() const { return _calls; }
    void DrawCorners(const Shape& shape) { _drawer.DrawCorners(shape); } ///< for interludes

    /// Asked for once, before the next flush draws, or something else where the order shows: it may add what was gathered
    /// elsewhere.
    void SetGatherer(std::function<void()> gatherer) { _gatherer = std::move(gatherer); }
    bool HasGatherer() const { return _gatherer != nullptr; }
    void Flush();
    /// Asked before each call of a flush: when it answers true the rest is left out. Null: nobody is in a hurry.
    void SetInterruption(std::function<bool()> isInterrupted) { _drawer.SetInterruption(std::move(isInterrupted)); }
    void Forget(); ///< what was gathered is not drawn, and nobody is asked any more
    void Rest();   ///< after a pass: what went to the card for it can be used again
    bool MakeNextProgram() { return _drawer.MakeNextProgram(); } ///< see ShapePrograms::MakeNext
    void GiveBack(); ///< the picture is done, and the next one may be small: what has its size, or was sent for it

    /// A texture that is needed until the next flush only.
    void DeleteAfterwards(GLuint texture) { _sent.DeleteAfterwards(texture); }

private:
    void Gather();
    void EndRound();
    /// What was gathered is drawn in the former manner.
    template <class Value>
    void Change(Value& manner, Value value)
    {
        if (value == manner)
            return;
        Flush();
        manner = value;
    }
    void UseFaceDepths(GLuint depths, std::uint32_t outlineKind, std::uint32_t lineKind, bool areUnderMarks);
    void BindFaceDepths(GLuint depths) const;
    GatheredKinds FindKinds() const;
    void DrawPasses(const CallDrawer::Staged& staged);
    void Draw(const Pass& pass, const GatheredKinds& found, const CallDrawer::Staged& staged);
    void DrawCalls(Pass::Drawn drawn);
    template <class IsWanted>
    void DrawCalls(std::uint32_t more, IsWanted isWanted) ///< see CallDrawer::Draw
    {
        for (const auto& [order, number] : _calls.GetOrder()) {
            if (_drawer.IsInterrupted())
                break;
            if (isWanted(_calls[number]))
                _drawer.Draw(_calls[number], more);
        }
    }
    void DrawTubes(CallDrawer::Manner manner, const CallDrawer::Staged& staged);
    bool MayBeHighlighted(const Call& call) const;
    void TakeCopies(const Pass& pass); ///< of what it reads
    void HideInTruePlace(bool on, bool tellsPlane);

    SentView _view;
    CallDrawer::Manner _manner;
    PassList _passes;
    GatheredKinds _found;      ///< in the whole stream
    Picture* _whole = nullptr; ///< see SetPicture
    Tubes _tubes;

    std::uint32_t _round = 1;
    Stage _stage;
    PointCalls _points;
    CallList _calls{_stage};
    SentStage _sent;
    CallDrawer _drawer{_stage};
    std::function<void()> _gatherer;
    ShapeStore _store;
};

} // namespace QRTInternal
