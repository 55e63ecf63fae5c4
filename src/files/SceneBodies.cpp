#include "files/SceneBodies.h"

#include "basics/GrowHeapAtOnce.h"
#include "command/QRTApplication.h"
#include "foundation/PartMoves.h"
#include "frames/QRTVisualizationScheduler.h"
#include "renders/QRTCullingRender.h"
#include "reps3d/QRT3DBagRep.h"
#include "support/QRTGraphicWindow.h"
#include "support/l_QRTSupport.h"
#include "system/As.h"
#include "system/Log.h"
#include "system/QRTILockBytes2.h"
#include "system/QRTUnicodeString.h"
#include "system/QRTWatched.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVRXRep.h"
#include "tessellation/QRTVizSurfacicRepProxy.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <system_error>
#include <utility>

namespace QRTInternal {

namespace {

using Clock = std::chrono::steady_clock;

std::atomic<unsigned> finerBodies = 0; // of all files, since they were drawn first

/// How long a turn of the loop may be held, and how long a frame that shows some of the bodies may stand.
constexpr auto TurnTime = std::chrono::milliseconds(2), FrameTime = std::chrono::milliseconds(100);

/// Threads that read are over before the process takes its libraries down.
class ReadingThreads
{
public:
    static ReadingThreads& Get()
    {
        static ReadingThreads threads;
        return threads;
    }
    ~ReadingThreads()
    {
        _isOver = true;
        while (_count > 0)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    void Enter() { ++_count; }
    void Leave() { --_count; }
    bool IsOver() const { return _isOver; }

private:
    std::atomic<int> _count = 0;
    std::atomic<bool> _isOver = false;
};

} // namespace

/// Where the file stands in a frame, or how this shows its scene.
struct SceneBodies::View
{
    SceneCamera camera;
    float sag; // that it bears, at depth 1
    QRTWatched<QRTGraphicWindow> window;
    bool isOfScene; // for what hangs elsewhere than in the file

    bool operator==(const View& other) const
    {
        return camera == other.camera && sag == other.sag && window.Get() == other.window.Get() &&
               isOfScene == other.isOfScene;
    }
    /// Over what the view bears; 0: the place isn't seen.
    float GetError(const QRT3DBoundingSphere& sphere, float sagOfForm) const
    {
        constexpr float Large = 1e9f;
        const float radius = sphere.GetRadius();
        if (camera.IsOutside(sphere.GetCenter(), radius))
            return 0;
        const float depth = camera.GetDepth(sphere.GetCenter()) - (camera.IsPerspective() ? radius : 0);
        const float borne = depth * sag;
        return borne * Large > sagOfForm ? sagOfForm / borne : Large;
    }
};

// --- The file ----------------------------------------------------------------------------------------------------------

namespace {

/// Those of which something may hang elsewhere. Scenes belong to threads, each of which finds only its own.
class ScatteredFiles
{
public:
    static ScatteredFiles& Get()
    {
        static ScatteredFiles& files = *new ScatteredFiles;
        return files;
    }
    void Enter(SceneBodies& file)
    {
        const Entry entry{&file, std::this_thread::get_id()};
        const std::lock_guard lock(_mutex);
        if (std::ranges::find(_entries, entry) == _entries.end())
            _entries.push_back(entry);
    }
    void Leave(SceneBodies& file)
    {
        const std::lock_guard lock(_mutex);
        std::erase_if(_entries, [&](const Entry& entry) { return entry.file == &file; });
    }
    template <class Use>
    void ForEach(std::thread::id thread, Use use)
    {
        const std::lock_guard lock(_mutex);    // several threads may walk a scene
        std::vector<QRTRef<SceneBodies>> held; // they may end meanwhile
        for (const Entry& entry : _entries)
            if (entry.thread == thread)
                held.emplace_back(entry.file);
        for (const QRTRef<SceneBodies>& file : held)
            use(*file);
    }

private:
    struct Entry
    {
        SceneBodies* file;
        std::thread::id thread;
        bool operator==(const Entry&) const = default;
    };
    std::recursive_mutex _mutex;
    std::vector<Entry> _entries;
};

/// Of light forms, and of groups that may hold some.
void NotePartMove(const QRTRep& bag, const QRTRep& part)
{
    const auto* const form = As<QRTVizSurfacicRepProxy>(&part);
    if (form ? !form->HasBody() : !part.IsAKindOf(QRT3DBagRep::MetaObject()))
        return;
    for (const QRTRep* rep = &bag; rep; rep = rep->GetRepParents(0))
        if (const auto* const file = As<QRTVRXRep>(rep); file && file->GetLoader())
            file->GetLoader()->NoteMove();
}

QRTStgElement GetState(QRTILockBytes2& file)
{
    QRTStgElement state = {};
    file.Stat(state);
    return state;
}

/// Of some blocks all over it.
std::size_t MakeSample(QRTILockBytes2& file, std::uint64_t size)
{
    constexpr std::uint64_t Count = 8, Length = 4096;
    std::string blocks(Count * Length, 0);
    for (std::uint64_t i = 0, done; i < Count; ++i)
        file.ReadAt((size - std::min(size, Length)) / (Count - 1) * i, blocks.data() + i * Length, Length, &done);
    return std::hash<std::string>()(blocks);
}

} // namespace

SceneBodies::SceneBodies(QRTRef<QRTILockBytes2> file)
    : _file(std::move(file)),
      _asOpened(GetState(*_file)),
      _sample(MakeSample(*_file, _asOpened.size)),
      _lastWrite(_asOpened.lastWrite),
      _source(*_file),
      _self(std::make_shared<SceneBodies*>(this))
{}

SceneBodies::~SceneBodies()
{
    ScatteredFiles::Get().Leave(*this);
    _isEnding = true;
    if (_thread.joinable())
        _thread.join();
    for (const std::vector<Coarse>* const all : {&_read, &_readInThread})
        for (const Coarse& read : *all)
            if (read.finer)
                read.finer->Destroy();
}

QRTRef<SceneBodies> SceneBodies::Open(const char* path, HRESULT& result)
{
    QRTILockBytes2* made = nullptr;
    result = path ? QRTCreateFileILockBytes2(QRTUnicodeString(path), made) : E_FAIL;
    const auto file = QRTRef<QRTILockBytes2>::Take(made);
    if (SUCCEEDED(result))
        result = file->Open();
    if (FAILED(result))
        return nullptr;
    partMoves = NotePartMove;
    auto bodies = QRTRef<SceneBodies>::Take(new SceneBodies(file));
    return bodies->_source.IsOpen() ? bodies : nullptr;
}

QRTRep* SceneBodies::Read(const QRTVizSurfacicRepProxy& lightForm)
{
    return Read(_source, lightForm.GetRepPosInStreamer(), lightForm);
}

/// Backups and shared disks set the time of a file that is as it was.
bool SceneBodies::IsOverwritten()
{
    const QRTStgElement now = GetState(*_file);
    if (now.size != _asOpened.size)
        return true;
    if (now.lastWrite == _lastWrite)
        return false;
    if (MakeSample(*_file, now.size) != _sample)
        return true;
    _lastWrite = now.lastWrite;
    return false;
}

/// Another file that was copied over this one may have a body at the same place.
QRTRep* SceneBodies::Read(BodySource& source, int position, const QRTVizSurfacicRepProxy& likeIt)
{
    bool isWhole;
    QRTRep* body = source.Read(position, likeIt, isWhole);
    if (IsOverwritten()) {
        isWhole = false;
        if (QRTRep* const other = std::exchange(body, nullptr))
            other->Destroy();
    }
    if (!isWhole && position != -1)
        TellOfDamage();
    return body;
}

void SceneBodies::TellOfDamage()
{
    if (!_isDamageTold.exchange(true))
        QRTLog("Scene file", "some of its bodies are damaged: they stay coarse, or lack what can't be read");
}

// --- Light forms ---------------------------------------------------------------------------------------------------------

std::uint32_t SceneBodies::Enter(QRTVizSurfacicRepProxy& lightForm)
{
    if (_freeNumbers.empty()) {
        _lightForms.push_back(&lightForm);
        return static_cast<std::uint32_t>(_lightForms.size() - 1);
    }
    const std::uint32_t number = _freeNumbers.back();
    _freeNumbers.pop_back();
    _lightForms[number] = &lightForm;
    return number;
}

void SceneBodies::Leave(std::uint32_t number)
{
    _lightForms[number] = nullptr;
    _freeNumbers.push_back(number);
}

void SceneBodies::NoteMove()
{
    _hasMoved = true;
    ScatteredFiles::Get().Enter(*this);
}

void SceneBodies::NoteView(QRTRender& render)
{
    NoteView(render, false);
}

/// As QRTVRXRep does for what is in its file.
void SceneBodies::NoteScene(QRTRender& render)
{
    const bool needsBodies = QRTVRXRep::NeedsBodies(render);
    const auto* const window = As<QRTGraphicWindow>(render.GetSupport()); // whose frames may run on others
    ScatteredFiles::Get().ForEach(window ? window->GetThread() : std::this_thread::get_id(), [&](SceneBodies& file) {
        if (needsBodies)
            file.ReplaceMoved();
        else
            file.NoteView(render, true);
    });
}

void SceneBodies::NoteView(QRTRender& render, bool isOfScene)
{
    constexpr std::size_t Most = 16; // places of the file in all windows
    const auto* const culling = As<QRTCullingRender>(&render);
    if (!culling || !render.Get3DViewpoint())
        return;
    const View view{culling->GetCamera(), render.Get2DModelSag(), As<QRTGraphicWindow>(render.GetSupport()), isOfScene};
    const bool isAlone = !render.IsMultiThreadMode(); // others would walk the content meanwhile
    if (isAlone && l_QRTSupport::StandsStill())
        ReadAll(view);
    else if (isAlone)
        ReadLargest(view);
    render.GetSupport()->GetLetter()->SetFinerBodies(finerBodies);
    const std::lock_guard lock(_mutex);
    if (_notedViews.size() == Most)
        _notedViews.erase(_notedViews.begin());
    _notedViews.push_back(view);
    ContinueLater();
}

// --- In a frame ----------------------------------------------------------------------------------------------------------

/// The loop has looked since the last frame.
bool SceneBodies::HasAllFor(const View& view)
{
    const std::lock_guard lock(_mutex);
    return _notedViews.empty() && !IsBusy() && std::ranges::find(_views, view) != _views.end();
}

void SceneBodies::ReadAll(const View& view)
{
    if (HasAllFor(view))
        return;
    for (QRTVizSurfacicRepProxy* const form : _lightForms)
        if (form && form->IsCoarse() && GetError(*form, {&view, 1}) > 1) {
            form->TakeWholeGeometry();
            ++finerBodies;
            _isOutdated = true; // in other windows
        }
}

/// Frames of all files wait for a moment at once, and in the long run for a small share of the time. What was drawn before
/// stays: another thread may be drawing it now.
void SceneBodies::ReadLargest(const View& view)
{
    constexpr std::size_t Most = 300;
    constexpr int Share = 20;
    constexpr auto Moment = std::chrono::milliseconds(250);
    if (!_largest) {
        _largest.emplace();
        for (std::uint32_t i = 0; i < _lightForms.size(); ++i)
            if (_lightForms[i] && _lightForms[i]->IsCoarse())
                _largest->push_back(i);
        const auto few = _largest->begin() + std::min(Most, _largest->size());
        std::ranges::partial_sort(*_largest, few, std::greater(), [this](auto i) { return _lightForms[i]->GetSag(); });
        _largest->erase(few, _largest->end());
    }
    static std::atomic<Clock::time_point> balanced; // when they have made up for it
    const auto start = Clock::now();
    const auto waited = std::max(balanced.load(), start) - start;
    const auto end = start + Moment - waited / Share;
    std::erase_if(*_largest, [&](std::uint32_t i) {
        QRTVizSurfacicRepProxy* const form = _lightForms[i];
        if (!form || !form->IsCoarse() || form->IsDrawn())
            return true;
        if (Clock::now() >= end || GetError(*form, {&view, 1}) <= 1)
            return false;
        form->TakeWholeGeometry();
        return true;
    });
    balanced = start + waited + Share * (Clock::now() - start);
}

// --- In the application's loop -------------------------------------------------------------------------------------------

/// Under the lock.
void SceneBodies::ContinueLater()
{
    if (std::exchange(_isCalled, true))
        return;
    QRTApplication::MainApplication()->Post([self = std::weak_ptr(_self)] {
        if (const auto bodies = self.lock()) {
            const QRTRef held(*bodies); // the last light form may go meanwhile
            held->Continue();
        }
    });
}

void SceneBodies::Continue()
{
    TakeViews();
    PutInPlace();
    Read(FindCoarse());
    const std::lock_guard lock(_mutex);
    if (!IsBusy() && std::exchange(_looksAgain, false))
        _left = _lightForms.size();
    if (_left > 0 || !_read.empty())
        ContinueLater();
}

/// Under the lock.
bool SceneBodies::IsBusy() const
{
    return _left > 0 || _isReading || !_read.empty() || !_readInThread.empty();
}

/// For new ones all light forms are looked at once more, from where the last look ended. Most frames that come meanwhile
/// only show what was put in place.
void SceneBodies::TakeViews()
{
    const std::lock_guard lock(_mutex);
    _isCalled = false;
    _read.insert(_read.end(), _readInThread.begin(), _readInThread.end());
    _readInThread.clear();
    if (_notedViews.empty())
        return;
    if (_notedViews == _views && IsBusy()) {
        _notedViews.clear();
        _looksAgain = true;
        return;
    }
    _views = std::exchange(_notedViews, {});
    _wanted.clear();
    _left = _lightForms.size();
}

void SceneBodies::PutInPlace()
{
    const auto end = Clock::now() + TurnTime;
    while (!_read.empty() && Clock::now() < end) {
        const Coarse read = _read.back();
        _read.pop_back();
        QRTVizSurfacicRepProxy* const form = read.number < _lightForms.size() ? _lightForms[read.number] : nullptr;
        if (form && form->IsCoarse() && form->GetRepPosInStreamer() == read.position) { // else it left meanwhile
            if (read.finer)
                form->TakeGeometryOf(*read.finer);
            else
                form->SetLoader(nullptr); // there is nothing finer
            _isOutdated |= read.finer != nullptr;
            finerBodies += read.finer != nullptr;
        }
        if (read.finer)
            read.finer->Destroy();
    }
    AskForFrames();
}

/// One for all that came since the last, unless nothing more comes.
void SceneBodies::AskForFrames()
{
    const auto now = Clock::now();
    const auto isReading = [this] {
        const std::lock_guard lock(_mutex);
        return _isReading;
    };
    if (!_isOutdated || (now < _lastFrame + FrameTime && isReading()))
        return;
    for (const View& view : _views)
        if (QRTGraphicWindow* const window = view.window.Get())
            QRTVisualizationScheduler::GetInstance()->DrawRequest(window);
    _lastFrame = now;
    _isOutdated = false;
}

namespace {

/// Wherever the rep stands in its file or elsewhere in a scene, and isn't hidden. The sphere is in its own frame.
template <class Use>
void ForEachPlace(const QRTRep& rep, const QRT3DBoundingSphere& sphere, const BodyLoader& loader, Use use)
{
    if (rep.IsHidden())
        return;
    const auto* const file = As<QRTVRXRep>(&rep);
    const bool isInFile = file && file->GetUrl() && file->GetLoader() == &loader; // without a path it stands within it
    if (isInFile || !rep.GetRepParents(0)) {
        use(sphere, !isInFile);
        return;
    }
    for (int i = 0; const QRTRep* const parent = rep.GetRepParents(i); ++i) {
        const auto* const bag = As<QRT3DBagRep>(parent);
        QRT3DBoundingSphere placed = sphere;
        if (const QRT4x4Matrix* const matrix = bag ? bag->GetMatrix() : nullptr)
            placed *= *matrix;
        ForEachPlace(*parent, placed, loader, use);
    }
}

} // namespace

/// The largest in all places that the views show.
float SceneBodies::GetError(const QRTVizSurfacicRepProxy& form, std::span<const View> views) const
{
    const QRT3DBoundingSphere& bounds = form.GetBoundingElement();
    const float share = form.GetSag() / bounds.GetRadius(); // some places enlarge both
    float error = 0;
    ForEachPlace(form, bounds, *this, [&](const QRT3DBoundingSphere& sphere, bool isElsewhere) {
        for (const View& view : views)
            if (view.isOfScene == isElsewhere)
                error = std::max(error, view.GetError(sphere, share * sphere.GetRadius()));
    });
    return error;
}

/// Views that need bodies have them of the file, too.
void SceneBodies::ReplaceMoved()
{
    if (!std::exchange(_hasMoved, false))
        return;
    for (std::size_t i = 0; i < _lightForms.size(); ++i) {
        QRTVizSurfacicRepProxy* const form = _lightForms[i];
        bool isMoved = false;
        if (form && form->GetRepParents(0))
            ForEachPlace(*form, form->GetBoundingElement(), *this,
                         [&](auto&, bool isElsewhere) { isMoved |= isElsewhere; });
        if (isMoved)
            form->SwitchToFull();
    }
}

/// Those that some view shows too coarsely, as far as the turn's time goes.
std::vector<SceneBodies::Coarse> SceneBodies::FindCoarse()
{
    std::vector<Coarse> found;
    for (const auto end = Clock::now() + TurnTime; _left > 0 && Clock::now() < end; --_left) {
        const auto number = static_cast<std::uint32_t>(_next++ % _lightForms.size());
        const QRTVizSurfacicRepProxy* const form = _lightForms[number];
        if (!form || !form->IsCoarse())
            continue;
        if (const float error = GetError(*form, _views); error > 1)
            found.push_back({number, form->GetRepPosInStreamer(), error});
    }
    return found;
}

// --- Reading -------------------------------------------------------------------------------------------------------------

void SceneBodies::Read(std::vector<Coarse> coarse)
{
    const std::lock_guard lock(_mutex);
    _wanted.insert(_wanted.end(), coarse.begin(), coarse.end());
    std::ranges::sort(_wanted, {}, &Coarse::error);
    if (_wanted.empty() || _isReading)
        return;
    if (_thread.joinable())
        _thread.join(); // it has nothing more to do
    if (!_sourceOfThread)
        _sourceOfThread = std::make_unique<BodySource>(*_file);
    ReadingThreads::Get().Enter();
    _isReading = true;
    try {
        _thread = std::thread(&SceneBodies::ReadInThread, this);
    } catch (const std::system_error&) { // the light forms stay as they are
        ReadingThreads::Get().Leave();
        _isReading = false;
        _wanted.clear();
    }
}

void SceneBodies::ReadInThread()
{
    auto* const plain = QRTVizSurfacicRepProxy::CreateRep();
    const auto take = [this](Coarse& next) {
        const std::lock_guard lock(_mutex);
        _isReading = !_wanted.empty() && !_isEnding && !ReadingThreads::Get().IsOver();
        if (!_isReading) {
            ContinueLater(); // the last frame waits for this
            return false;
        }
        next = _wanted.back();
        _wanted.pop_back();
        return true;
    };
    for (Coarse next; take(next);) {
        GrowHeapAtOnce();
        if (QRTRep* const body = Read(*_sourceOfThread, next.position, *plain))
            next.finer = QRTVizSurfacicRepProxy::CreateFrom(static_cast<QRTSurfacicRep&>(*body));
        const std::lock_guard lock(_mutex);
        _readInThread.push_back(next);
        ContinueLater();
    }
    plain->Destroy();
    ReadingThreads::Get().Leave();
}

} // namespace QRTInternal
