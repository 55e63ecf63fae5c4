#pragma once

#include "opengl/batches/CallDrawer.h"
#include "opengl/batches/CallList.h"
#include "opengl/batches/Stage.h"
#include "opengl/gl/BufferTexture.h"
#include "opengl/gl/StreamBuffers.h"
#include "opengl/meshes/ShapeStore.h"
#include "opengl/sections/CapPainter.h"
#include "opengl/targets/NearestDepths.h"

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <utility>
#include <vector>

namespace QRTInternal {

class CrowdedEdges;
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
    Painter();
    ~Painter();
    Painter(const Painter&) = delete;
    Painter& operator=(const Painter&) = delete;

    const View& GetView() const { return _view; }
    void SetView(const View& view);              ///< draws what was gathered under the last one
    void SetCuts(std::vector<View::Four> table); ///< the tree, and what is closed; their sizes stand in the view

    /// Surfaces show this kind of program's picture in place of their own, and nothing else is drawn. 0: all as usual.
    void ShowInstead(std::uint32_t kind);

    // What is drawn between them serves to close solids at the view's planes, and is not seen itself.
    void BeginCap(const CapPainter::Former& former, const CapPainter::Faces& faces);
    int CountCapLayers(const CapPainter::Faces& faces); ///< of a cap that the view has
    bool EndCap(); ///< false: there was too much of it. It is wanted once more, up to the next EndCap
    /// Where in the picture that is seen which comes now. Single shapes may lie anywhere unless they are expected.
    void ExpectInCap(const PixelRectangle& place) { _cap.place = _cap.place | place; }
    void ExpectShapes(bool on) { _areShapesExpected = on; }
    const PixelRectangle& GetCapPlace() const { return _cap.place; }
    enum class CapLines { None, Later, OnFaces, Alone };
    void SetCapLineWidth(float pixels) { _capLineWidth = pixels; }
    /// Of this view from now on. Later: over these faces come others. Alone: they are all that shows. Black: but where something
    /// lends them a colour …
    void SetCapLines(CapLines lines, bool areBlack)
    {
        _capLines = lines;
        _areCapLinesBlack = areBlack;
    }
    void ShowColours(bool on); ///< … but for solids that show their faces all the same, while this is on
    void ShowCapLines(bool on) { _wantsCapLines = on; } ///< of the solids that come now
    bool ShowsCapLines() const { return _wantsCapLines; }
    bool OutlinesCaps() const { return _capLines > CapLines::Later; }
    bool HasCapOutlines() const { return _capPainter.HasOutlines(); }
    void DrawCapOutlines(bool areHidden, bool areOnFaces); ///< thin ones may fade, see MarkFadingEdges
    void TellCapOutlines() { _capPainter.TellOutlines(); } ///< to the edges that come now
    void ForgetCapOutlines()
    {
        _capPainter.ForgetOutlines();
        _widestCapOutline = 0;
    }

    /// Outlines tell by them what hides them. 0: as depths tell alone.
    void ShowFaceDepths(GLuint depths, bool isBehind); ///< only what is hidden is wanted
    /// Other lines: the planes of faces hide them, up to the next ShowFaceDepths. Behind: only what these hide is wanted.
    /// Apart: lines have depths of their own, see Picture::BeginLines.
    void HideUnderFaces(GLuint depths, bool areAmongEdges, bool haveCaps, bool areLinesApart, bool isBehind = false);
    /// … by the faces in it. Null: no more. Where they crowd they grow faint. Null: they don't
    void HideBodyLines(Picture* picture, ScreenQuad* quad, CrowdedEdges* crowds)
    {
        _picture = picture;
        _quad = quad;
        _crowds = crowds;
    }
    /// … or marks, letters, pictures and wide lines stand on faces, which only cover what these have over them.
    void StandOnFaces(GLuint depths);

    void KeepOrder(bool keep); ///< see CallList
    bool KeepsOrder() const { return _calls.KeepsOrder(); }
    // For surfaces alone
    void SetPolygonOffset(float factor, float units); ///< 0, 0: none
    void SetSurfaces(CallDrawer::Surfaces surfaces);  ///< … and what else they do
    /// Of the faces that lines ask now, see CallDrawer::Manner. Nothing: they ask none.
    std::optional<std::array<float, 3>> GetFacePlace() const;
    void SetFilling(GLenum filling); ///< of looks that are filled
    void SetWireWidth(float pixels); ///< of looks that are not
    void PutWiresOnFaces(bool on);   ///< that are shown under them

    void PutHighlightsLast(bool on); ///< of lines that no depths tell apart
    bool PutsHighlightsLast() const { return _manner.putsHighlightsLast; }

    /// With several samples a pixel, software renderers leave gaps between lines that are shorter than one: circles would be
    /// dashed.
    void JoinLines(bool on);
    void SeeThrough(bool on);        ///< what has such a colour
    void ShadeSurfaces(int shadows); ///< so many of those that are bound, see ShadowOverlay::Bind. 0: none
    void StayBehindRods(GLuint colours, GLuint depths); ///< see Picture::OpenRods. 0: no more
    /// Surfaces whose order shows hide what lies behind them where their picture is opaque. They tell their planes
    /// where faces have.
    void HideByPictures(CallDrawer::Pictures pictures, bool tellsPlane);
    /// Of lit surfaces whose order shows: Backs or Fronts of ProgramKind, with which comes all else. 0: one after the other.
    void ShowSide(std::uint32_t side);
    bool ShowsBacksAlone() const { return _side == ProgramKind::Backs; }
    void SetPicture(Picture& picture) { _whole = &picture; } ///< that is drawn into
    void ExpectGlass(bool on) { _hasGlass = on; }            ///< … beside pictures, with ShowSide
    bool AwaitsBorders();                                    ///< of opaque pixels, after it
    bool AwaitsHiding();                                     ///< of lines behind pictures, after all that blends
    void ShowPicturesAlone(bool on);                         ///< the opaque pixels of such surfaces, and nothing else
    bool ShowsPicturesAlone() const
    {
        using enum CallDrawer::Pictures;
        return _manner.pictures == OpaqueAlone || _manner.pictures == First || _manner.pictures == Borders ||
               _manner.pictures == Hiding;
    }
    void KeepMarksOnTop(bool on); ///< they hide what is drawn later, such as highlights
    void ShowMarks(CallDrawer::Marks marks);
    bool ShowsMarksWithAll() const { return _manner.marks == CallDrawer::Marks::WithAll; }
    bool ShowsMarksAlone() const { return _manner.marks == CallDrawer::Marks::Alone; }
    void TellFaces(bool on); ///< from lines, in the stencil: see CallDrawer
    /// There, too: lines that are no wider. 0: no more
    void MarkFadingEdges(float width, const CallDrawer::Pixels& pixels);
    void StandOnGlass(GLuint depths); ///< … or on faces: those that both have together. 0: no more
    void CoverBlurredLines(bool on);  ///< by those that are drawn now; see Picture::IsMean

    std::uint32_t GetRound() const { return _round; }
    void MakeRoom(); ///< to be called before the numbers of a shape are asked for: may flush
    Stage& GetStage() { return _stage; }
    const Stage& GetStage() const { return _stage; }
    /// What stays on the card longer. It may be filled until the next flush.
    ShapeStore& GetStore() { return _store; }

    // See CallList::Add
    void Draw(std::uint32_t shape, std::uint32_t look, const Instance& instance)
    {
        _cap.isAnywhere |= !_areShapesExpected;
        _calls.Add(shape, look, instance);
    }
    void Draw(std::uint32_t shape, std::uint32_t look, const Places& places, std::uint32_t colour)
    {
        _calls.Add(shape, look, places, colour);
    }
    void Draw(const Pieces& pieces, std::uint32_t look) { _calls.Add(pieces, look); }
    void Draw(Interlude& interlude, std::uint32_t part) { _calls.Add(interlude, part); }
    /// Staged just now. It becomes part of the last one, if that looks alike and has the same place: texts and images come by the
    /// thousand.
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
    void Forget();   ///< what was gathered is not drawn, and nobody is asked any more
    void Rest();     ///< after a pass: what went to the card for it can be used again
    void GiveBack(); ///< the picture is done, and the next one may be small: what has its size, or was sent for it

    /// A texture that is needed until the next flush only.
    void DeleteAfterwards(GLuint texture) { _oldTextures.push_back(texture); }

private:
    enum Table { Leaves, Frames, Order, PieceList, Points, Corners, TableCount };

    void Gather();
    void EndRound();
    void UploadView();
    template <class Value>
    void Change(Value& manner, Value value);
    void BeginCapSample();
    void UseFaceDepths(GLuint depths, std::uint32_t outlineKind, std::uint32_t lineKind, bool areUnderMarks);
    void SetLinesApart(bool on);
    static void BindGlass(GLuint depths);
    std::uint32_t GetViewKind() const; ///< the bits of ProgramKind that follow from the view
    template <class Row>
    GLuint Fill(const std::vector<Row>& rows);
    CallDrawer::Staged Send();
    void BindFaceDepths(GLuint depths) const;
    void DrawCalls(std::uint32_t side, const CallDrawer::Staged* staged = nullptr);
    bool MayBeHighlighted(const Call& call) const;
    void DrawHighlightsAgain(const CallDrawer::Staged& staged);
    void HideBodyLines(const CallDrawer::Staged& staged);
    bool SortBodyLines(GLuint depths);
    void DrawOpaquePixels(const CallDrawer::Staged& staged);
    void DrawInOrder(const CallDrawer::Staged& staged);
    void HideByTexels(const CallDrawer::Staged& staged);
    bool HasPictures();
    bool HasGlass(); ///< that tinges them
    void TakeColours();
    void HideInTruePlace(bool on);
    void DrawForCap();
    void DrawForCap(const CapPainter::Step& step);
    PixelRectangle FindCapPlace() const;
    float FindCapLineWidth();
    void DrawCrowds();
    std::optional<CapPainter::Step> FindCrowd();

    View _view;
    std::vector<View::Four> _cuts;
    std::array<float, 2> _shift = {0, 0}; ///< of all that is seen, in pixels
    bool _viewChanged = true, _showsCapLines = true, _wantsCapLines = true;
    CapLines _capLines = CapLines::None;
    bool _areCapLinesBlack = false;
    float _capLineWidth = 1, _widestCapOutline = 0;
    bool _areShapesExpected = false;
    CallDrawer::Manner _manner;
    bool _doPicturesTellPlanes = false;
    std::uint32_t _side = 0;     ///< see ShowSide
    bool _isInTruePlace = false; ///< what the view brings a hair nearer
    bool _areLinesApart = false; ///< from faces, by their depths
    bool _knowsGlass = false;    ///< the marks that come now do
    Picture* _whole = nullptr;   ///< see SetPicture
    bool _hasGlass = false, _awaitsBorders = false, _awaitsHiding = false;
    Picture* _picture = nullptr;     ///< whose faces hide the lines of thin bodies
    ScreenQuad* _quad = nullptr;     ///< … and what copies their depths
    CrowdedEdges* _crowds = nullptr; ///< … and what fades them
    NearestDepths _nearestDepths;    ///< … before which thin bodies need no test
    GLuint _bodyLinePixels = 0;      ///< a query: how many they had when they were drawn last
    bool _countsBodyLines = false, _areRodsFading = false;

    std::uint32_t _round = 1;
    Stage _stage;
    CallList _calls{_stage};
    CallDrawer _drawer{_stage};
    std::function<void()> _gatherer;

    GLuint _viewBuffer = 0;
    GLuint _cutBuffer = 0, _cutTable = 0; // made for the first cut
    GLuint _tables[TableCount] = {};
    StreamBuffers _buffers;
    ShapeStore _store;
    CapPainter _capPainter;
    struct Cap
    {
        CapPainter::Former former;
        int sample = 0, samples = 1;                  ///< of a smooth picture, each by itself
        PixelRectangle place;                         ///< see ExpectInCap
        bool isAnywhere = false;                      ///< some shape was not expected
        CapPainter::Faces faces;                      ///< in which they end
        float lineWidth = 1;                          ///< of its widest lines
        CapLayers::Target target = CapLayers::Counts; ///< into which its content is drawn now
        std::optional<CapPainter::Step> crowd;        ///< … where that is counted
        bool isWhole = false;                         ///< all of it is here: the other targets follow at once
        bool isBegun = false;                         ///< some of it is gone already
        bool haveFaces = false;                       ///< solids that come now, not lines alone
        bool hasGaps = false;                         ///< see CapPainter::Surface
        bool hasPictures = false;                     ///< on solids among glass: their cut faces hide
    };
    Cap _cap; ///< that is closed now
    std::vector<GLuint> _oldTextures;
    // Of all calls, while they are sent
    std::vector<Instance> _instances;
    std::vector<Piece> _pieces;
};

} // namespace QRTInternal
