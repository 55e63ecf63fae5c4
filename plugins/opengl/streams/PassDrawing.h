#pragma once

#include "opengl/batches/Painter.h"
#include "opengl/sections/CutStack.h"
#include "opengl/sections/KeptSections.h"
#include "opengl/streams/SceneView.h"
#include "opengl/streams/StreamPlan.h"
#include "opengl/targets/Picture.h"
#include "primitives3d/SolidWalls.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <utility>
#include <vector>

namespace QRTInternal {

class CrowdedEdges;
class KeptScene;
class QRTGLStateMachine;

/// Whether lines show where cuts end solids. Alone: nothing else does.
enum class CutBorders { None, OnFaces, Alone };

/// What the renders of one pass share, whatever matrix they stand under: the view, its lights and cuts, and what the
/// stream that is being drawn asks of the graphics interface.
class PassDrawing
{
public:
    PassDrawing(Painter& painter, QRTGLStateMachine& state, std::shared_ptr<KeptSections> sections)
        : _painter(painter), _state(state), _sections(std::move(sections))
    {}

    /// `shown` is the part of the picture that is drawn into, `whole` what the projection covers.
    void BeginView(const WayToEye& sceneToEye, const float projection[16], const PixelRectangle& whole,
                   const PixelRectangle& shown, const std::array<float, 2>& shift, ///< pixels that a sample moves it by
                   float pixelScale); ///< pixels that stand for one of a screen
    void EndView();
    /// Where cuts end what is drawn, or only what of it is highlighted. Hidden edges are dashed.
    void SetBorders(CutBorders borders, bool withHidden, bool ofHighlightsAlone)
    {
        _borders = borders;
        _marksHiddenEdges = withHidden;
        _hasBordersOfHighlightsAlone = ofHighlightsAlone;
    }
    bool MarksHiddenEdges() const { return _marksHiddenEdges; }
    void SetLinesAlone(bool on) { _areLinesAlone = on; }    ///< nothing else shows
    void ShowBorders(bool on) { _showsBorders = on; }       ///< of the solids that come now
    void ShowColours(bool on) { _painter.ShowColours(on); } ///< surfaces; else they only hide what lies behind them
    void JoinLines(bool on) { _painter.JoinLines(on); }
    void KeepAlpha(bool on) { _keepsAlpha = on; } ///< what isn't blended is opaque, whatever its colour says
    void SetOutlinesExact(bool on) { _areOutlinesExact = on; } ///< in the picture that highlights cover
    void Flush() { _painter.Flush(); }
    SceneView& GetScene() { return _scene; } ///< what is changed there holds for shapes that come now
    const WayToEye& GetSceneToEye() const { return _scene.GetSceneToEye(); }
    const float* GetProjection() const { return _scene.Get().projection; } ///< takes points as rows

    /// That a view may change, by their stencil, and what marks them then.
    struct Pixels
    {
        GLenum test = GL_ALWAYS;
        GLint mark = 0;
        GLuint tested = 0, marked = 0; ///< bits of it
    };
    void KeepToPixels(const Pixels& pixels); ///< until it is told others. Call it before BeginStream
    /// See FadeEdges. 0: none do. Call it before BeginStream.
    void SetWidthOfFading(float width) { _widthOfFading = width; }
    void BeginStream(int stream, bool allInDepth, Picture& picture, ScreenQuad& quad); ///< that is drawn into
    /// What comes in between is drawn as the plan says: the list of the stream that has begun.
    void BeginList(const StreamPlan& plan, Picture& picture, ScreenQuad& quad, CrowdedRods& rods);
    void EndList(const StreamPlan& plan);
    void EndFading(Picture& picture, CrowdedEdges& edges);
    /// Rods stay before it until this stream ends, see Picture::OpenRods. Opaque pixels of its pictures tell their planes.
    void BeginGlass(Picture& picture, ScreenQuad& quad);
    void ForgetFadedEdges() { _areEdgesMarked = false; } ///< the next picture has none yet
    /// The next marks, texts and wide lines of highlighted and furtive elements, as others do.
    void StandOnFaces(Picture& picture, ScreenQuad& quad);
    void EndStream();
    /// In the stream of glass, which tinges marks, texts and images behind it. That of lines leaves them out then.
    void DrawMarksUnderGlass(Picture& picture, ScreenQuad& quad, const std::function<void()>& drawGlass,
                             const std::function<void()>& drawMarks);
    /// In the stream of highlights: these cover what glass before them has tinged.
    void DrawHighlightsUnderGlass(Picture& picture, ScreenQuad& quad, const std::function<void()>& drawHighlights,
                                  const std::function<void()>& drawGlass);
    /// Though cuts and lists end what is gathered: each pass ends before the next one begins, for which the stream comes again.
    void DrawEachPass(std::span<const Pass> passes, const std::function<void()>& play, bool hasLeaves);
    bool DrawsMarksAlone() const { return _painter.Draws(Pass::Drawn::Marks); }
    bool AreMarksDrawn() const { return _areFacesKept; }              ///< below glass
    void KeepGlare(bool on) { _keepsGlare = on; }                     ///< of surfaces, until shadows lie on them
    void ShadeSurfaces(int shadows) { _shadowsOnSurfaces = shadows; } ///< in streams that begin now; see Painter
    /// Surfaces of the scene, in this view: lines ask them. See Picture.
    void TellPlanes(bool on) { _tellsPlanes = on; }
    bool TellsPlanes() const { return _tellsPlanes; }
    bool HasPlanes() const { return _hasPlanes; }
    /// What comes may lie on them. Edges that hide under faces have depths of their own until the stream ends.
    void BeginLines(Picture& picture, ScreenQuad& quad, bool forEdges = false);
    /// With the planes of its surfaces.
    void DrawKept(KeptScene& scene, Picture& picture, ScreenQuad& quad);
    int GetStream() const { return _stream; }
    void ForgetDepths();         ///< in the part of the picture that the view shows
    void SetAllInDepth(bool on); ///< for streams that are drawn over the scene otherwise
    void SetHalfTransparent(bool on);
    void SetLeafCount(std::size_t count) { _leafCount = count; } ///< of the stream, in blocks
    std::size_t GetLeafCount() const { return _leafCount; }
    void SetLighting(bool on, bool doColoursTellParts)
    {
        _lighting = on;
        _doColoursTellParts = doColoursTellParts;
    }
    bool IsLit() const { return _isLit && _lighting; } ///< surfaces; all else is not

    void PushFence(const Affine& toPolygon, const float* points, int count); ///< see SceneView
    void PopFence();

    // What lies between is cut, also by the cuts round it. Its content comes twice more to close solids: see KeptSections. Cuts inside
    // closed theirs before.
    void OpenCut(const QRTSectionTree& tree, const WayToEye& toEye, const QRTSectionTree& inScene);
    void BeginClosing();
    bool GoOnClosing(); ///< true: the content has to come once more
    bool IsClosing() const { return !_isSilent && _isClosing; }
    void DrawOpaqueAmongGlass(const std::function<void()>& draw); ///< while its backs come
    KeptSections& GetSections() { return *_sections; }
    bool HasBorders() const { return GetBorders() != CutBorders::None && _showsBorders; }
    bool AreBordersBlack() const { return !ShowsLinesAlone() && !_doColoursTellParts; }
    /// Lines are drawn that cuts may leave in the air: see AskTouchedCuts.
    bool HasEdgesAtCuts() const;
    const CutStack& GetCuts() const { return _cuts; }
    void CloseCut();

    void BeginSolid(std::uint32_t key); ///< of CutOrder
    /// The same among edges: whether a plane goes through what they belong to.
    void SetCut(bool isCut) { _isCut = isCut; }
    bool IsCut() const { return _isCut && HasEdgesAtCuts(); }
    std::uint32_t GetCutColour(std::uint32_t ofFace); ///< that of its first face, for all of them …
    /// … or this one. Without faces the border has the colour of the lines.
    void SetCutColour(std::uint32_t colour)
    {
        if (!ShowsLinesAlone())
            _cutColour = colour;
    }
    std::optional<std::uint32_t> GetColourOfEdges() const { return _colourOfEdges; }
    void SetColourOfEdges(std::uint32_t colour) { _colourOfEdges = colour; } ///< of its solid
    bool HasCutColour() const { return _cutColour.has_value(); }
    std::uint32_t GetCutPicture(std::uint32_t ofFace); ///< the same: whether it has a picture, see ProgramKind
    void SetCutPicture(std::uint32_t kind) { _cutPicture = kind; }
    /// Before its first face.
    void SetWalls(const SolidWalls* walls) { _walls = walls; }
    const SolidWalls* TakeWalls() { return std::exchange(_walls, nullptr); }
    void SkipFaces() { _skipsFaces = true; } ///< the others of the solid: they are known, or belong to another stream
    bool SkipsFaces() const { return _skipsFaces && IsClosing(); }

    bool IsSilent() const { return _isSilent || _isClosing; } ///< what is no wall of a solid isn't drawn
    bool AreWallsSilent() const { return _isSilent; }
    bool AreLeavesSilent() const { return _isSilent || _painter.DrawsCutoutsAlone(); } ///< those of blocks have none

    /// To be called before a shape's numbers are asked for.
    Painter& GetPainter()
    {
        if (_scene.HasChanged() || HavePlanesChanged())
            UpdateView();
        _painter.MakeRoom();
        return _painter;
    }

private:
    void Do(StreamStep step, Picture& picture, ScreenQuad& quad, CrowdedRods& rods);
    void BeginPlanes(Picture& picture, ScreenQuad& quad, CrowdedRods& rods, bool isOverOthers);
    void HideUnderFaces(Picture& picture, ScreenQuad& quad, bool areAmongEdges);
    void ShowUnderFaces(Picture& picture);
    void CoverWideLines(Picture& picture, ScreenQuad& quad);
    void PutMarksOnFaces(Picture& picture, ScreenQuad& quad);
    void FadeEdges(Picture& picture);
    void LeaveDepths();
    void Play(std::vector<Pass> passes, const std::function<void()>& play);
    struct CutLevel
    {
        bool isOpen;    // not one that is left out
        bool wasSilent; // before it
    };

    void UpdateView();
    bool HavePlanesChanged() const;
    CutBorders GetBorders() const; ///< of the stream
    bool ShowsLinesAlone() const { return GetBorders() == CutBorders::Alone; }
    void UseDepth(bool on);
    void BringNearer(bool on);
    void MarkPixels(GLuint more); ///< bits
    void CountOwnEdges();
    void BeginDashesTogether(bool on);
    void SetBlend(bool on);

    Painter& _painter;
    QRTGLStateMachine& _state;
    const std::shared_ptr<KeptSections> _sections; ///< of the context
    unsigned _planeChanges = 0;                    ///< of the state machine, when they were looked at last
    SceneView _scene;
    CutStack _cuts;
    std::vector<CutLevel> _cutLevels;
    int _stream = 0;
    std::optional<std::uint32_t> _cutColour, _cutPicture, _colourOfEdges;
    const SolidWalls* _walls = nullptr; ///< that differ
    bool _skipsFaces = false;
    std::size_t _leafCount = 0;
    CutBorders _borders = CutBorders::None;
    bool _hasBordersOfHighlightsAlone = false, _showsBorders = true, _areLinesAlone = false;
    GLuint _faceDepths = 0;                                                ///< a copy, for lines
    bool _tellsPlanes = false, _hasPlanes = false, _recordsPlanes = false; ///< surfaces do so now
    bool _hasOwnDepths = false;                                            ///< what others drew is forgotten
    bool _hasCuts = false;                                                 ///< the view, perhaps
    bool _isPlayedForPasses = false;                                       ///< see Play
    int _shadowsOnSurfaces = 0;
    bool _isLit = false, _lighting = true, _doColoursTellParts = false, _isSilent = false, _isClosing = false,
         _isCut = false, _isNearer = false;
    bool _keepsAlpha = false, _keepsGlare = false, _marksHiddenEdges = false, _areOutlinesExact = false;
    bool _knowsFaces = false; ///< the stream does
    bool _areMarksDrawn = false;
    Pixels _pixels;                                        ///< of the view
    bool _areEdgesFading = false, _areEdgesMarked = false; ///< of this stream; of the picture, perhaps by other views
    float _widthOfFading = 0;
    bool _areFacesKept = false; ///< as they were before the marks that came before glass
};

} // namespace QRTInternal
