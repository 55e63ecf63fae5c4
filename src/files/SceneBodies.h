#pragma once

#include "files/BodySource.h"
#include "system/QRTResult.h"
#include "system/QRTStream.h"
#include "tessellation/BodyLoader.h"

#include <atomic>
#include <chrono>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <thread>
#include <vector>

class QRT3DRep;
class QRTILockBytes2;

namespace QRTInternal {

/// The bodies of an open scene file. It stays open: what the light forms know holds for this file, also when another one
/// takes its place. Where somebody writes into it, its bodies are lost.
///
/// While frames show light forms that are too coarse for them, a thread reads finer geometry, the worst first, and the
/// application's loop puts it in place, some in each turn. Large ones that no frame has shown yet come before the first that
/// does, within a moment, and pictures that are kept wait for all of theirs.
///
/// The file's rep tells of frames. Once something was taken out of it, or hung into another scene too, all scenes do.
class SceneBodies final : public BodyLoader
{
public:
    /// Null: the file has none that could be read. A failure says that there is no such file.
    static QRTRef<SceneBodies> Open(const char* path, HRESULT& result);

    QRTILockBytes2& GetFile() const { return *_file; }
    QRTRep* Read(const QRTVizSurfacicRepProxy& lightForm) override;
    bool HasDamage() const override { return _isDamageTold; }

    std::uint32_t Enter(QRTVizSurfacicRepProxy& lightForm) override;
    void Leave(std::uint32_t number) override;
    void NoteView(QRTRender& render) override;
    void NoteMove() override;
    static void NoteScene(QRTRender& render); ///< by frames before they draw a scene

private:
    struct View;
    struct Coarse
    {
        std::uint32_t number;
        int position;
        float error;                             // over what views bear
        QRTVizSurfacicRepProxy* finer = nullptr; // when it is read; null: it is damaged
    };

    explicit SceneBodies(QRTRef<QRTILockBytes2> file);
    ~SceneBodies() override;

    // In a frame
    bool HasAllFor(const View& view);
    void NoteView(QRTRender& render, bool isOfScene);
    void ReadAll(const View& view);
    void ReadLargest(const View& view);
    void ReplaceMoved();

    // In the application's loop
    void ContinueLater();
    void Continue();
    bool IsBusy() const;
    void TakeViews();
    float GetError(const QRTVizSurfacicRepProxy& form, std::span<const View> views) const;
    std::vector<Coarse> FindCoarse();
    void PutInPlace();
    void AskForFrames();
    void Read(std::vector<Coarse> coarse);
    void ReadInThread();
    bool IsOverwritten(); ///< from any thread
    QRTRep* Read(BodySource& source, int position, const QRTVizSurfacicRepProxy& likeIt);
    void TellOfDamage(); ///< once, from any thread

    const QRTRef<QRTILockBytes2> _file;
    const QRTStgElement _asOpened;        // its state
    const std::size_t _sample;            // of its content then
    std::atomic<std::int64_t> _lastWrite; // until which it was the same
    BodySource _source;
    std::vector<QRTVizSurfacicRepProxy*> _lightForms; // by their numbers, also those that got finer; null: it left
    std::vector<std::uint32_t> _freeNumbers;
    std::optional<std::vector<std::uint32_t>> _largest; // that no frame has shown; nothing: there was none

    std::vector<View> _views;
    std::size_t _next = 0, _left = 0; // light forms to look at for these views
    std::vector<Coarse> _read;        // to be put in place
    std::chrono::steady_clock::time_point _lastFrame;
    bool _isOutdated = false; // no frame shows yet what was put in place
    bool _looksAgain = false; // when all that was found is done: parts may have moved meanwhile
    bool _hasMoved = false;   // something, since ReplaceMoved

    std::mutex _mutex; // over what follows
    std::vector<View> _notedViews;
    std::vector<Coarse> _wanted, _readInThread; // the worst comes last
    bool _isReading = false, _isCalled = false; // Continue comes
    std::shared_ptr<SceneBodies*> _self;        // for calls that are still on their way when this ends

    std::unique_ptr<BodySource> _sourceOfThread;
    std::atomic<bool> _isEnding = false, _isDamageTold = false;
    std::thread _thread;
};

/// The scene of a file with its large bodies in their light form, whatever the session wants. The caller's; null: there is none.
QRT3DRep* ReadLightly(const char* path);

} // namespace QRTInternal
