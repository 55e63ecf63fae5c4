#pragma once

#include "frames/QRTPassDrawing.h"
#include "system/QRTRef.h"

#include <chrono>
#include <cstdint>
#include <memory>
#include <vector>

class QRT3DViewpoint;
class QRTCullingRender;
class QRTHLRDisplayList;
class QRTHLRPlaneView;
class QRTVizBaseCodeExtension;
class QRTViewpoint;

/// Draws the frames of a view without hidden lines. An engine computes what is seen, if a rep of the scene offers one and it
/// is fast enough; else faces fill the depths alone, and lines are tested against them. When such a window comes to rest,
/// the engine goes on in the background, and a frame of its own shows what it found.
class QRTPassHLR : public QRTPassDrawing
{
public:
    QRTPassHLR(QRTSupport* support, const char* name); ///< null: "HLR"
    ~QRTPassHLR() override;
    void Execute(QRTFrameData* frame) override;
    static void Enter(); ///< among the passes of frames, at load time

private:
    struct Fingerprints;
    struct Result;
    class ResultView;
    struct Views;
    struct Engine;
    struct Awaited;

    bool MayComeBack(const QRTFrameData& frame) const;
    double GetPatience(const QRTFrameData& frame) const;
    bool HasTimeForEngine(const QRTFrameData& frame, bool isSceneKnown) const;
    bool IsWorthALook(const QRTFrameData& frame, const QRTList<QRTViewpoint>& scenes) const;
    double Estimate(const QRTHLRDisplayList& instances, const QRT3DViewpoint& scene, double patience);
    void NoteWhatIsShown(const QRT3DViewpoint& scene);
    std::unique_ptr<QRTHLRPlaneView> FindEngine(const QRTList<QRTViewpoint>& scenes);
    double GetSizeOfDots(const QRT3DViewpoint& scene) const;
    double GetReachOfThinLines(const QRT3DViewpoint& scene) const;
    void Instruct(Engine& engine, QRT3DViewpoint& scene);
    std::unique_ptr<Result> FindLines(Engine& engine, QRT3DViewpoint& scene, std::size_t number);
    static Fingerprints GetFingerprints(QRTHLRPlaneView& view);
    std::unique_ptr<Result> Recolor(Engine& engine, QRT3DViewpoint& scene, double formerSeconds);
    std::unique_ptr<Result> Ask(Engine& engine, QRT3DViewpoint& scene);
    void AskInBackground(Engine& engine, const QRT3DViewpoint& scene, std::size_t number);
    void TakeAwaited();
    const Result* Compute(Engine& engine, QRT3DViewpoint& scene);
    void Record(QRTCullingRender& render, QRTViewpoint& viewpoint) const;
    static void RecordHighlights(QRTCullingRender& render, QRT3DViewpoint& scene);
    std::unique_ptr<QRTCullingRender> MakeRender(const QRTFrameData& frame, int mode) const;
    std::unique_ptr<QRTCullingRender> MakeRenderOfDepths(const QRTFrameData& frame) const;
    void RecordFaces(const QRTFrameData& frame, const QRT3DViewpoint& scene, QRT3DViewpoint& faces) const;
    void RecordScene(const QRTFrameData& frame, QRT3DViewpoint& scene, const Result* result, Views& shown);

    static constexpr double InWindows = 2, AtOnce = 0.05; // seconds

    std::vector<std::unique_ptr<Result>> _results; // one for each scene of the last frame that was computed
    bool _isSceneNew = false;                      // since then
    std::unique_ptr<Awaited> _awaited;             // null: nothing is under way
    double _secondsForCopies = AtOnce;             // that a frame may take for what an engine needs of the scene
    bool _canLeaveScene = false;                   // the last engine
    QRTRef<QRTVizBaseCodeExtension> _offer;        // of the last engine: what it keeps for the next frame stays with it
    double _seconds = 0;                           // that the engine took for it, or would take
    double _size = 0;                              // of what it computed last: corners of triangles
    double _pace = 1e-7;                           // seconds for each of them
    double _secondsToLook = 0;                     // whether lines still hold
    std::chrono::steady_clock::time_point _lastLook;
    std::uint64_t _placesSeen = 0; // fingerprint of that time
    std::size_t _shownCount = 0;   // of elements when it was given up
    bool _hasEngine = true;
    unsigned _askedAt = 0; // when there was none, by the changes among all that is offered
};
