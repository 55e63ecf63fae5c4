/*
 * Turns scene files, or their bytes in memory, into a 3D rep, a header and a status. The public
 * functions go through ReadFile, ReadBytes or ReadFiles to ReadScene, which sorts out sources that
 * can't be read and leaves the others to ReadParts. This reads the description first, because its
 * version decides whether a header, a scale and light bodies are to be expected. Running out of
 * memory ends as a status. The last functions only find out what a file is, from its storage or
 * its first bytes.
 */
#include "files/QRTReadVrx.h"

#include "files/FileStart.h"
#include "files/QRTSceneServices.h"
#include "files/QRTVRXAdhesion.h"
#include "files/QRTVizUVRStreamOptions.h"
#include "files/QRTVrxHeader.h"
#include "files/SceneCodec.h"
#include "files/SceneSource.h"
#include "foundation/SemanticLevel.h"
#include "mathematics/QRTGeometrySessionScale.h"
#include "mathematics/QRTTolerance.h"
#include "reps2d/QRT2DTo3DRep.h"
#include "settings/LoadedEnvironment.h"
#include "settings/QRTVisBaseEnv.h"
#include "system/As.h"
#include "system/QRTEnvironment.h"
#include "system/QRTILockBytes2.h"
#include "system/QRTLibraries.h"
#include "system/QRTStorage.h"
#include "system/QRTTimes.h"
#include "system/RunsOutOfMemory.h"
#include "tessellation/QRTVRXRep.h"

#include <cmath>
#include <cstdio>
#include <future>
#include <limits>
#include <span>
#include <utility>

using namespace QRTInternal;

// How a file becomes a scene: what it says of itself, its header, and its tree, each from a container of its own or one
// behind the other in a plain stream.

namespace {

/// Those of SceneSource come before.
enum Status : std::uint32_t {
    // Zero, so that the tests of the form `if (const Status status = ...)` leave a function only
    // on a failure. The numbers go out to callers in vrxFileStatus.
    Read = 0,
    NotMarshalled = 1,
    PartMissing = 4,
    NoOldDescribeStream = 5,
    NoDescribeStream = 6,
    NoDescribeCodec = 7,
    NoDescribe = 8,
    NoHeaderStream = 9,
    NoHeaderCodec = 10,
    NoHeader = 11,
    NoSceneGraphStream = 12,
    NoSceneGraphCodec = 13,
    NoSceneGraph = 14,
    TooNew = 15,
    NoResources = 16,
    ScaledOtherwise = 18,
    ScaledUp = 19,
    ScaledDown = 20,
    SeveralScales = 21,
    Damaged = 22
};

// Versions that changed what a file holds
constexpr int HasHeader = 1101000, KnowsLightForms = 1101430, KnowsScale = 1101800;

/// A stream of the file, or a container with one.
class Part
{
public:
    // A stream of this name wins, and a container is looked for only without one. The stream's own
    // header is passed here, so that whoever gets the stream starts at the content.
    Part(QRTVRXContainer& main, const char* name) : _stream(main.GetStreamer(name))
    {
        if (_stream)
            QRTSkipContainerStreamHeader(*_stream);
        else
            _container = main.GetChildContainer(name);
    }

    bool IsThere() const { return _stream || _container; }
    // Can be null although IsThere is true, when the container has no stream. Hence the separate
    // statuses for a missing part and a missing stream.
    QRTStreamer* GetStreamer() const { return _container ? _container->GetStreamer() : _stream; }

private:
    QRTStreamer* _stream;
    QRTVRXContainer* _container = nullptr;
};

/// The streams in which the three parts are found. In a plain file they are one.
struct Streams
{
    QRTStreamer *describe, *header, *sceneGraph;
};

Status FindStreams(QRTVRXContainer& main, bool isHeaderOnly, Streams& streams)
{
    const Part sceneGraph(main, "SceneGraph"), header(main, "Header"), describe(main, "Describe"),
        oldDescribe(main, "VRXHEADER");
    // One of the two descriptions is enough here. Which one is used depends on the container's
    // version below, so the one that is needed can still turn out to have no stream.
    if ((!sceneGraph.IsThere() && !isHeaderOnly) || !header.IsThere() ||
        (!describe.IsThere() && !oldDescribe.IsThere()))
        return PartMissing;
    const bool isOld = main.GetVersion() == 0;
    streams = {.describe = (isOld ? oldDescribe : describe).GetStreamer(),
               .header = header.GetStreamer(),
               .sceneGraph = sceneGraph.GetStreamer()};
    if (!streams.describe)
        return isOld ? NoOldDescribeStream : NoDescribeStream;
    // One byte and the reserved ones stand before the old description, as at the start of a plain
    // file; QRTReadVrxInfo passes the same.
    if (isOld)
        streams.describe->Advance(1 + SceneSource::ReservedBytes);
    return Read;
}

Status ReadDescribe(QRTStreamer& stream, QRTRef<QRTDescribeVrx>& describe)
{
    // The object made here serves only to find the codec for its class.
    const auto codec = FindCodec(*QRTMake<QRTDescribeVrx>());
    if (!codec)
        return NoDescribeCodec;
    QRTDescribeVrx* read = nullptr;
    codec->Read(stream, read);
    describe = QRTRef<QRTDescribeVrx>::Take(read);
    return read ? Read : NoDescribe;
}

Status ReadHeader(QRTStreamer* stream, int version, QRTRef<QRTVrxHeader>& header)
{
    if (!stream)
        return NoHeaderStream;
    // Has to be set before the codec reads, since the stream is what tells it the file's version.
    stream->SetCurrentVersion(version);
    const auto codec = FindCodec("QRTVrxHeader");
    if (!codec)
        return NoHeaderCodec;
    void* read = nullptr;
    codec->UnStream(*stream, read);
    if (!read)
        return NoHeader;
    header = QRTRef<QRTVrxHeader>::Take(static_cast<QRTVrxHeader*>(read));
    header->SetSetting(QRTDescribeVrx::GetSetting());
    header->SetVersionNumber(version);
    return Read;
}

/// Lengths of a file in other units than those of the session would be wrong.
Status CompareScale(const QRTVrxHeader& header)
{
    const auto differ = [](float a, float b) { return std::abs(a - b) > QRTGetDefaultTolerance().ratio; };
    float scale = 0;
    // A true answer means that no single scale holds for the whole file, so there is nothing to
    // compare.
    if (header.GetToleranceScale(scale))
        return SeveralScales;
    // Zero stands for a file that names no scale. It fits only a session of the standard scale.
    if (scale == 0)
        return QRTGeometrySessionScale::IsStandardScaleSession() ? Read : ScaledOtherwise;
    // In a session of scale 1, a file of 1000 gives ScaledUp and one of 0.01 ScaledDown. In a
    // session of 1000, a file of 1 gives ScaledOtherwise.
    if (!differ(scale, static_cast<float>(QRTGeometrySessionScale::GetSessionScale())))
        return Read;
    if (!differ(scale, 1))
        return ScaledOtherwise;
    return scale > 1 ? ScaledUp : ScaledDown;
}

/// With `bodies` large ones are there in their light form first. Damaged with a root: this lacks some of what is below it.
Status ReadSceneGraph(QRTStreamer* stream, int version, SceneBodies* bodies, QRTRep*& root)
{
    if (!stream)
        return NoSceneGraphStream;
    stream->SetCurrentVersion(version);
    // Null bodies switch the light form off, so that the stream brings each body whole. Both
    // settings must be there before ReadRep starts.
    stream->SetLightSceneGraph(bodies != nullptr);
    stream->SetBodyLoader(bodies);
    switch (ReadRep(*stream, root)) {
    case SceneFault::UnknownClass:
        return NoSceneGraphCodec;
    case SceneFault::NoRep:
        return NoSceneGraph;
    case SceneFault::Damaged:
    case SceneFault::Incomplete:
        return Damaged;
    default:
        return Read;
    }
}

/// Callers expect a 3D rep with valid bounds.
QRT3DRep* Place(QRTRep& root)
{
    auto* scene = As<QRT3DRep>(&root);
    if (!scene) {
        scene = QRT2DTo3DRep::CreateRep();
        scene->AddChild(root);
    }
    // Called for what it does to an invalid rep, which is to bring its bounds up to date; the
    // answer isn't needed.
    if (scene->IsInvalid())
        scene->GetShowBoundingElement();
    return scene;
}

/// The rep that stands for the file, and knows where its bodies are. Null: all are there.
QRT3DRep* PutBelowFile(QRT3DRep& scene, const char* path, SceneBodies* bodies)
{
    // In force until the function returns, thus for the creation of the file's rep and for
    // AddChild.
    const SemanticLevel level(SemanticLevel::AsItIs);
    QRTVRXRep* const file = QRTVRXRep::CreateRep(path);
    file->SetLoader(bodies);
    file->AddChild(scene);
    return file;
}

struct Result
{
    // The rep is a bare pointer that passes to the caller. The header is counted and goes away
    // with the result unless it is detached.
    std::uint32_t status = Read;
    QRT3DRep* rep = nullptr;
    QRTRef<QRTVrxHeader> header;
};

std::uint32_t ReadParts(const SceneSource& source, const char* path, bool isHeaderOnly, Result& result)
{
    // In a plain file the three pointers are the same stream, and each part starts where the one
    // before it ended. The parts must therefore be read in this order, and none may be left out.
    Streams streams = {source.plain.get(), source.plain.get(), source.plain.get()};
    if (source.plain)
        source.plain->Advance(SceneSource::ReservedBytes);
    else if (const Status status = FindStreams(*source.main, isHeaderOnly, streams))
        return status;

    QRTRef<QRTDescribeVrx> describe;
    if (const Status status = ReadDescribe(*streams.describe, describe))
        return status;
    const int version = describe->GetReadVersionNumber();
    if (version > QRTDescribeVrx::GetCurrentVersion())
        return TooNew;
    // Files older than this leave the header null, which is no failure.
    if (version >= HasHeader)
        if (const Status status = ReadHeader(streams.header, version, result.header))
            return status;
    // KnowsScale is above HasHeader, so the header was read just before and can't be null. It
    // stays in the result when the scale is refused. A file of version 1101500 has a header and
    // may have light forms, but its scale isn't compared.
    if (version >= KnowsScale)
        if (const Status status = CompareScale(*result.header))
            return status;
    if (isHeaderOnly)
        return Read;

    // The light form needs a path, because the rep put above the scene is made from it. Bytes from
    // memory and files older than KnowsLightForms are read whole, even when the source was opened
    // lightly.
    const bool isLight = source.isLight && path && version >= KnowsLightForms;
    SceneBodies* const bodies = isLight ? source.bodies.Get() : nullptr;
    QRTRep* root = nullptr;
    const Status status = ReadSceneGraph(streams.sceneGraph, version, bodies, root);
    // The root decides, not the status: a damaged scene with a root is still placed and goes out
    // together with the status Damaged.
    if (!root)
        return status;
    result.rep = Place(*root);
    if (isLight)
        result.rep = PutBelowFile(*result.rep, path, bodies);
    return status;
}

/// `path` is null when the bytes came from elsewhere.
Result ReadScene(const SceneSource& source, const char* path, QRTSettingVrx setting, bool isHeaderOnly = false)
{
    Result result;
    if (source.status == SceneSource::Marshalled) {
        // These files are read by their path alone. They give no header, so a request for the
        // header only ends as NotMarshalled.
        result.rep = isHeaderOnly ? nullptr : As<QRT3DRep>(QRTReadMarshalledVrx(path, setting));
        result.status = result.rep ? Read : NotMarshalled;
        return result;
    }
    if (source.status != SceneSource::Open) {
        // The source's own statuses share the number range with those above and go out unchanged.
        result.status = source.status;
        return result;
    }
    const bool isWatched = QRTVisBaseEnv::IsCheckUpVRXContainer();
    unsigned timer = 0, cpu = 0, elapsed = 0;
    if (isWatched)
        QRTResetTimes(timer, "QRTReadVrx");
    // Must come before ReadParts, which looks for codecs from its first step on.
    QRTForceVrxLibraryLoading(1);
    result.status = ReadParts(source, path, isHeaderOnly, result);
    if (isWatched) {
        if (source.main) {
            std::puts("QRTREADVRX on a container VRX : ");
            source.main->Dump();
        }
        QRTGetTimes(timer, cpu, elapsed);
        QRTReleaseTimes(timer);
        std::printf("Read Time : CPU = %u ELAPSED = %u\n", cpu, elapsed);
    }
    return result;
}

// When memory runs out, `read` is left before its result is assigned, so callers get NoResources
// with neither rep nor header.
template <class Work>
Result ReadWhileMemoryLasts(Work read)
{
    Result result;
    if (RunsOutOfMemory([&] { result = read(); }))
        return {.status = NoResources, .rep = nullptr, .header = nullptr};
    return result;
}

/// In sessions that ask for it, files of refinable bodies come first.
template <class... Source>
bool ReadRefinable(Result& result, const Source&... source)
{
    // False leaves the result untouched, and the caller goes on with the usual way of reading.
    // True can also mean a damaged file, as long as there is a rep. No header is filled in here.
    if (!LoadedEnvironment::Get().readsUVFirst)
        return false;
    QRTVizUVRStreamOptions options;
    options.SetUnStreamMode(_QRTVizUVRMode{1});
    QRTRep* rep = nullptr;
    const HRESULT read = QRTReadUVR(source..., options, rep);
    if (!rep)
        return false;
    result.rep = Place(*rep);
    result.status = read == QRTStgDamaged ? Damaged : Read;
    return true;
}

bool IsReadLightly()
{
    return QRTGetLightSceneGraph() == 1;
}

Result ReadFile(const char* path, QRTSettingVrx setting, QRTVizVRXAccessMode mode, bool isHeaderOnly = false)
{
    return ReadWhileMemoryLasts([&] {
        // A request for the header only skips this, since it would bring a rep and no header.
        if (Result result; path && !isHeaderOnly && ReadRefinable(result, QRTUnicodeString(path)))
            return result;
        const auto open = !isHeaderOnly && IsReadLightly() ? SceneSource::FromFileLightly : SceneSource::FromFile;
        return ReadScene(open(path, mode), path, setting, isHeaderOnly);
    });
}

Result ReadBytes(const void* bytes, int count, bool isHeaderOnly = false)
{
    // A negative count is taken as zero before it becomes an unsigned size, where -1 would be the
    // largest one.
    const std::size_t size = count > 0 ? count : 0;
    return ReadWhileMemoryLasts([&] {
        if (Result result; !isHeaderOnly && ReadRefinable(result, bytes, size))
            return result;
        return ReadScene(SceneSource::FromBytes(bytes, size, QRTVrxInMemory), nullptr, QRTVrxUsual, isHeaderOnly);
    });
}

// --- Several files -------------------------------------------------------------------------------------------------------

/// All of a file, so that whoever reads it waits for no disk.
SceneSource Fetch(const char* path)
{
    if (IsReadLightly())
        return SceneSource::FromFileLightly(path, QRTVrxInMemory);
    SceneSource source = SceneSource::FromFile(path, QRTVrxInMemory);
    // Takes the content into memory now, on the thread that fetches, instead of during the
    // parsing. Plain sources have no container and need nothing more.
    if (source.main && FAILED(source.main->MakeStandalone(1, 1))) {
        source.main.reset();
        // With this status ReadScene stops before it touches the container that was just dropped.
        source.status = NoResources;
    }
    return source;
}

/// Calls `take(i, result)` for each file. At most two are in memory at a time.
template <class Take>
void ReadFiles(std::span<const char* const> paths, QRTSettingVrx setting, Take take)
{
    // The environment is asked once, at the first call, and the answer holds for the rest of the
    // process.
    static const bool isAhead = !QRTGetEnv("ZOLT_VRX_OPTIM") && !QRTGetEnv("MultiThreadOff");
    if (!isAhead || paths.size() < 2) {
        for (std::size_t i = 0; i < paths.size(); ++i)
            take(i, ReadFile(paths[i], setting, QRTVrxInMemory));
        return;
    }
    const auto fetch = [&](std::size_t i) { // invalid: there was no memory for it
        constexpr auto OnAnotherThread = std::launch::async | std::launch::deferred; // or here, when there is none
        std::future<SceneSource> source;
        // Past the last file the future stays invalid as well, so the loop may ask for i + 1
        // without a check.
        if (i < paths.size())
            RunsOutOfMemory([&] { source = std::async(OnAnotherThread, Fetch, paths[i]); });
        return source;
    };
    auto next = fetch(0);
    // With three files, the first is waited for, then the second is fetched while the first is
    // parsed, and so on. The results are taken in the order of the paths, on the calling thread.
    for (std::size_t i = 0; i < paths.size(); ++i) {
        auto source = std::move(next);
        // Waiting before the next fetch starts is what keeps it at two files: one being parsed and
        // one being fetched. A deferred fetch runs here, inside wait.
        if (source.valid())
            source.wait();
        next = fetch(i + 1);
        // Both `get`, which throws again what the fetch threw, and the fetch made here in place of
        // an invalid future are inside the guard. A shortage of memory thus costs this file only,
        // and the loop goes on.
        take(i, ReadWhileMemoryLasts(
                    [&] { return ReadScene(source.valid() ? source.get() : Fetch(paths[i]), paths[i], setting); }));
    }
}

std::span<const char* const> GetPaths(const char* const* paths, int count)
{
    // Null paths or a count of zero or less become an empty list.
    return paths && count > 0 ? std::span(paths, count) : std::span<const char* const>();
}

} // namespace

// --- One file ------------------------------------------------------------------------------------------------------------

QRT3DRep* QRTReadVrx(const void* bytes, int size)
{
    return ReadBytes(bytes, size).rep;
}

QRT3DRep* QRTReadVrx(const void* bytes, int size, QRTVrxHeader*)
{
    return ReadBytes(bytes, size).rep;
}

QRT3DRep* QRTInternal::ReadLightly(const char* path)
{
    // Reads lightly whatever the session's setting is, and doesn't try the refinable form first.
    return ReadWhileMemoryLasts(
               [path] { return ReadScene(SceneSource::FromFileLightly(path, QRTVrxInMemory), path, QRTVrxUsual); })
        .rep;
}

QRT3DRep* QRTReadVrx(const char* path, QRTSettingVrx setting, QRTVizVRXAccessMode mode)
{
    return ReadFile(path, setting, mode).rep;
}

QRT3DRep* QRTReadVrx(const char* path, QRTSettingVrx setting, QRTVrxHeader*& header, QRTVizVRXAccessMode mode)
{
    Result result = ReadFile(path, setting, mode);
    // The reference passes to the caller. It is null when reading stopped before the header, or
    // when the file came in its refinable form.
    header = result.header.Detach();
    return result.rep;
}

QRT3DRep* QRTReadVrx(QRTILockBytes2* bytes)
{
    if (!bytes)
        return nullptr;
    QRT3DRep* const rep = ReadWhileMemoryLasts([bytes] {
                              return ReadScene(SceneSource::FromBytes(*bytes, QRTVrxInMemory), nullptr, QRTVrxUsual);
                          }).rep;
    // Closes the caller's bytes whether or not a scene came out of them, so they can't be read
    // again through this object.
    bytes->Close(0);
    return rep;
}

QRT3DRep* QRTReadVrxWithHeader(const void* bytes, int size, QRTVrxHeader*& header)
{
    Result result = ReadBytes(bytes, size);
    header = result.header.Detach();
    return result.rep;
}

vrxFileStatus QRTReadVrxWithStatus(const char* path, QRTSettingVrx setting, QRTVizVRXAccessMode mode)
{
    const Result result = ReadFile(path, setting, mode);
    return {.status = result.status, .rep = result.rep};
}

QRTVrxHeader* QRTReadVrxHeader(const void* bytes, int size)
{
    // The scene graph isn't read, so there is no rep to give back.
    return ReadBytes(bytes, size, true).header.Detach();
}

QRTVrxHeader* QRTReadVrxHeader(const char* path, QRTSettingVrx setting, QRTVizVRXAccessMode mode)
{
    return ReadFile(path, setting, mode, true).header.Detach();
}

// --- Several files -------------------------------------------------------------------------------------------------------

QRT3DRep** QRTReadVrx(const char* const* paths, int count, QRTSettingVrx setting)
{
    const auto files = GetPaths(paths, count);
    // One entry for each path, in the same order, null where a file gave no rep. The caller gets
    // the array and has to delete it as one; for an empty list it has no entries but isn't null.
    auto reps = std::make_unique<QRT3DRep*[]>(files.size());
    ReadFiles(files, setting, [&](std::size_t i, const Result& result) { reps[i] = result.rep; });
    return reps.release();
}

QRT3DRep** QRTReadVrx(const char* const* paths, int count, QRTSettingVrx setting, QRTVrxHeader**& headers)
{
    const auto files = GetPaths(paths, count);
    auto reps = std::make_unique<QRT3DRep*[]>(files.size());
    auto found = std::make_unique<QRTVrxHeader*[]>(files.size());
    // Takes the result by value, because Detach has to change it.
    ReadFiles(files, setting, [&](std::size_t i, Result result) {
        reps[i] = result.rep;
        found[i] = result.header.Detach();
    });
    headers = found.release();
    return reps.release();
}

vrxFileStatus* QRTReadVrxWithStatus(const char* const* paths, int count, QRTSettingVrx setting)
{
    const auto files = GetPaths(paths, count);
    auto statuses = std::make_unique<vrxFileStatus[]>(files.size());
    // Only status and rep are copied; the header's reference ends with each result.
    ReadFiles(files, setting,
              [&](std::size_t i, const Result& result) { statuses[i] = {.status = result.status, .rep = result.rep}; });
    return statuses.release();
}

// --- What a file is ------------------------------------------------------------------------------------------------------

int QRTReadVrxInfo(const char* path, QRTDescribeVrx*& describe, int& formatByte)
{
    describe = nullptr;
    const FileStart start(path);
    const std::span<const std::uint8_t> content = start.GetBytes();
    constexpr std::size_t Longest = std::numeric_limits<int>::max();
    // The size is answered as an int, so larger files are refused. On this way out formatByte
    // keeps the caller's value.
    if (content.empty() || start.GetSize() > Longest || content.front() > SceneSource::LastFormat)
        return -1;
    formatByte = content.front();
    QRTForceVrxLibraryLoading(1);
    // Starts behind the format byte and holds 255 bytes at most, which is all that the description
    // can be read from.
    QRTStreamer stream(const_cast<std::uint8_t*>(content.data() + 1),
                       static_cast<int>(content.size() - 1)); // reads only
    stream.SetConversion(formatByte != 1);
    stream.Advance(SceneSource::ReservedBytes);
    QRTRef<QRTDescribeVrx> read;
    // Only a missing codec is a failure here. A description that can't be read gives a null
    // `describe`, and still the size.
    if (ReadDescribe(stream, read) == NoDescribeCodec)
        return -1;
    describe = read.Detach();
    // The format byte doesn't count: a file of 10000 bytes gives 9999.
    return static_cast<int>(start.GetSize() - 1);
}

int QRTCheckVrxType(const void* bytes, int size)
{
    // The answers are -1 when there is nothing to check, 1 for a storage or a known first byte,
    // and 0 for other content.
    if (!bytes || size <= 0)
        return -1;
    QRTILockBytes2* made = nullptr;
    if (FAILED(QRTCreateMemILockBytes(const_cast<void*>(bytes), size, made)))
        return -1;
    const auto memory = QRTRef<QRTILockBytes2>::Take(made);
    QRTStorage* storage = nullptr;
    if (SUCCEEDED(QRTStorage::OpenRootStg(made, 0, storage))) {
        // Opened only to see whether it can be; it is closed while `memory` still holds the bytes
        // below it.
        storage->Close();
        return 1;
    }
    return *static_cast<const unsigned char*>(bytes) <= SceneSource::LastFormat;
}

int QRTCheckVrxType(const char* path)
{
    QRTStorage* storage = nullptr;
    if (path && SUCCEEDED(QRTStorage::OpenRootStg(QRTUnicodeString(path), 0, storage))) {
        storage->Close();
        return 1;
    }
    const FileStart start(path);
    if (!start.IsOpen())
        return -1;
    const auto content = start.GetBytes();
    // An empty regular file counts as a scene file too, while a folder has already given -1.
    return content.empty() || content.front() <= SceneSource::LastFormat;
}

void QRTForceVrxLibraryLoading(int which)
{
    // Looked up for its side effect, as the entry point itself is dropped. The readers here pass 1
    // before they ask for a codec.
    QRTGetEntryPoint(which ? "QRTVisDmuStream" : "QRTVisMarshalling");
}
