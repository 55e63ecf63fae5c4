#pragma once

#include "opengl/sections/ClosedSolid.h"
#include "opengl/sections/OpenCuts.h"
#include "opengl/streams/FacesBelow.h"
#include "opengl/streams/MarkedPixels.h"
#include "opengl/streams/SceneView.h"
#include "opengl/streams/StreamPlan.h"
#include "opengl/streams/ViewRules.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

namespace QRTInternal {

class QRTGLStateMachine;

/// What the renders of one pass share, whatever matrix they stand under: the view, its lights and cuts, and what the
/// stream that is being drawn asks of the graphics interface.
class PassDrawing
{
public:
    PassDrawing(Painter& painter, QRTGLStateMachine& state, ScreenQuad& quad, std::shared_ptr<KeptSections> sections);

    void BeginView(const ViewPlace& place, float pixelScale); ///< pixels that stand for one of a screen
    void EndView();

    // What is changed there holds for streams, or shapes, that come now
    ViewRules& GetRules() { return _rules; }
    const ViewRules& GetRules() const { return _rules; }
    SceneView& GetScene() { return _scene; }
    MarkedPixels& GetPixels() { return _pixels; }
    FacesBelow& GetFaces() { return _faces; }

    const WayToEye& GetSceneToEye() const { return _scene.GetSceneToEye(); }
    const float* GetProjection() const { return _scene.Get().projection; } ///< takes points as rows
    /// To be called before a shape's numbers are asked for.
    Painter& GetPainter();
    void Flush() { _painter.Flush(); }

    void BeginStream(int stream, bool allInDepth, Picture& picture); ///< that is drawn into
    void EndStream();
    int GetStream() const { return _stream; }
    /// What comes in between is drawn as the plan says: the list of the stream that has begun.
    void BeginList(const StreamPlan& plan, Picture& picture, CrowdedLines& crowds);
    void EndList(const StreamPlan& plan);
    void EndFading(Picture& picture, CrowdedLines& crowds);
    void SetLeafCount(std::size_t count) { _leafCount = count; } ///< of the list, in blocks
    std::size_t GetLeafCount() const { return _leafCount; }

    /// Rods stay before it until this stream ends, see Picture::OpenRods. Opaque pixels of its pictures tell their planes.
    void BeginGlass(Picture& picture);
    /// In the stream of glass, which tinges marks, texts and images behind it. That of lines leaves them out then.
    void DrawMarksUnderGlass(Picture& picture, const std::function<void()>& drawGlass,
                             const std::function<void()>& drawMarks);
    /// In the stream of highlights: these cover what glass before them has tinged.
    void DrawHighlightsUnderGlass(Picture& picture, const std::function<void()>& drawHighlights,
                                  const std::function<void()>& drawGlass);
    /// Though cuts and lists end what is gathered: each pass ends before the next one begins, for which the stream comes again.
    void DrawEachPass(std::span<const Pass> passes, const std::function<void()>& play, bool hasLeaves);
    void DrawOpaqueAmongGlass(const std::function<void()>& draw); ///< while its backs come

    void ForgetDepths();         ///< in the part of the picture that the view shows
    void SetAllInDepth(bool on); ///< for streams that are drawn over the scene otherwise
    void SetHalfTransparent(bool on);
    bool IsLit() const { return GetStreamState(_stream).isLit && _rules.isLit; } ///< surfaces; all else is not

    void PushFence(const Affine& toPolygon, const float* points, int count); ///< see SceneView
    void PopFence();

    // What lies between is cut, also by the cuts round it. Its content comes once more to close solids: see KeptSections.
    void OpenCut(const QRTSectionTree& tree, const WayToEye& toEye, const QRTSectionTree& inScene);
    void BeginClosing();
    std::span<ClosingFace> FindClosingFaces(); ///< of what was told since the last time
    void CloseCut();
    const CutStack& GetCuts() const { return _cuts.GetStack(); }
    KeptSections& GetSections() { return _cuts.GetSections(); }
    bool IsClosing() const { return _cuts.IsClosing(); }
    bool IsSilent() const { return _cuts.IsSilent(); } ///< what is no wall of a solid isn't drawn
    bool AreWallsSilent() const { return _cuts.AreWallsSilent(); }
    bool AreLeavesSilent() const
    {
        return AreWallsSilent() || _painter.GetPasses().DrawsCutoutsAlone();
    } ///< those of blocks have none

    /// Its edges may lie in a plane that goes through it, or touches it.
    void BeginSolid(std::uint32_t key); ///< of CutOrder
    ClosedSolid& GetSolid() { return _solid; }
    bool IsCut() const { return _isCut && HasEdgesAtCuts(); }
    /// Lines are drawn that cuts may leave in the air: see LeafReaches::AskTouched.
    bool HasEdgesAtCuts() const { return _stream >= QRTInDepth && !GetCuts().GetNodes().empty(); }
    bool HasBorders() const;
    bool ShowsLinesAlone() const { return GetBorders() == CutBorders::Alone; }

private:
    void Do(StreamStep step, Picture& picture, CrowdedLines& crowds);
    void RecordPlanesOfFaces(Picture& picture, CrowdedLines& crowds, bool isOverOthers);
    void Play(std::vector<Pass> passes, const std::function<void()>& play);
    void UpdateView();
    CutBorders GetBorders() const; ///< of the stream
    void BringNearer(bool on);
    void BeginDashesTogether(bool on);
    void SetBlend(bool on);

    Painter& _painter;
    QRTGLStateMachine& _state;
    ScreenQuad& _quad;
    ViewRules _rules;
    SceneView _scene;
    MarkedPixels _pixels;
    FacesBelow _faces;
    OpenCuts _cuts;
    ClosedSolid _solid;
    bool _isCut = false; ///< that one
    int _stream = 0;
    std::size_t _leafCount = 0;
    unsigned _planeChanges = 0; ///< of the state machine, when they were looked at last
    bool _isNearer = false;
    bool _isPlayedForPasses = false; ///< see Play
};

} // namespace QRTInternal
