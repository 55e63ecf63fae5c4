/*
 * Writes scenes with refinable bodies into a storage and reads them back, be it in a file, in
 * memory or in bytes that the application supplies. The public functions bring these forms down to
 * one Write and one ReadFrom, which work on QRTILockBytes2. Both take the options first, then the
 * scene, then the containers of applications; on reading, the options that come from the file are
 * in place before the scene is read. The options object is shared by these steps and is changed on
 * the way. Where memory ends during WriteParts or a read, the caller gets E_OUTOFMEMORY.
 */
#include "files/QRTReadVrx.h"
#include "files/QRTSceneServices.h"
#include "files/QRTVRXAdhesion.h"
#include "files/QRTVRXContainer.h"
#include "files/QRTVRXSetting.h"
#include "files/QRTVizUVRStreamOptions.h"
#include "files/SceneCodec.h"
#include "files/SceneExtent.h"
#include "foundation/QRTRep.h"
#include "reps3d/QRT3DBagRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "streams/QRTStreamer.h"
#include "system/QRTFiles.h"
#include "system/QRTILockBytes2.h"
#include "system/QRTStorage.h"
#include "system/RunsOutOfMemory.h"
#include "tessellation/QRTVizUVServices.h"

#include <memory>
#include <utility>

using namespace QRTInternal;

// Files of refinable bodies: in the container "MAIN" the streams "Options" and "Skeleton", which is the scene, and what
// applications keep beside it.

namespace {

constexpr const char *OptionsName = "Options", *SceneName = "Skeleton";
// Reading and writing set these same forms on the stream of the scene, so a change here has to
// suit files that are already saved.
constexpr int Forms = QRTStreamer::AttributeTable | QRTStreamer::IndicesAsBits | QRTStreamer::BooleansAsBits;

QRTRef<QRTILockBytes2> OpenFile(const QRTUnicodeString& path, HRESULT& result)
{
    QRTILockBytes2* file = nullptr;
    result = QRTCreateFileILockBytes2(path, file);
    return QRTRef<QRTILockBytes2>::Take(file);
}

QRTRef<QRTILockBytes2> OpenMemory(const void* bytes, std::size_t size, HRESULT& result)
{
    QRTILockBytes2* memory = nullptr;
    result = QRTCreateMemILockBytes(const_cast<void*>(bytes), size, memory); // readers don't write
    return QRTRef<QRTILockBytes2>::Take(memory);
}

/// Write settings for those who give none, for one write.
class SettingsInForce
{
public:
    explicit SettingsInForce(QRTVizUVRStreamOptions& options) : _options(options), _former(options.GetVRXSettings())
    {
        if (_former)
            return;
        // In lineic mode custom reps and axes are written too, so three flags go together, as in
        // MakeSetting of QRTSceneServices.cpp.
        if (QRTGetLineicVrxMode() == 1) {
            _own.SetLineicFlag(1);
            _own.SetNo3DCustomRepFlag(0);
            _own.SetAxisFlag(1);
        }
        options.SetVRXSettings(&_own);
    }
    SettingsInForce(const SettingsInForce&) = delete;
    SettingsInForce& operator=(const SettingsInForce&) = delete;
    // Puts null back where the caller gave no settings. Otherwise the options would keep a pointer
    // to _own, which ends with this object.
    ~SettingsInForce() { _options.SetVRXSettings(_former); }

private:
    QRTVizUVRStreamOptions& _options;
    QRTVRXSetting* const _former;
    QRTVRXSetting _own{int{QRTVRXSetting::Usual}};
};

HRESULT WriteScene(QRTRep& rep, QRTStreamer& streamer, QRTVizUVRStreamOptions& options)
{
    QRTForceVrxLibraryLoading(1);
    streamer.SetUVR(&options);
    streamer.SetCompressionFlags(Forms);
    const auto write = [&](QRTRep& scene) {
        const auto codec = FindCodec(&scene);
        return codec ? codec->Stream(streamer, options.GetVRXSettings(), 1) : E_FAIL;
    };
    const bool isSmooth = QRTVizIsABody(rep) == S_OK; // as which it stands among refinable bodies alone
    // There are three ways. A rep without a refinable codec, or a smooth body in a format other
    // than QRTUVBodies, goes to the ordinary codec. Others go to the refinable one. If that fails
    // with QRTUVBodies, the rep is written once more inside a bag.
    const auto refinable = FindCodec<QRTProtocolUVRStream>(&rep);
    if (!refinable || (isSmooth && options.GetStreamingFormat() != QRTUVBodies))
        return write(rep);
    const unsigned start = streamer.GetCurrentPosition();
    const HRESULT result = refinable->Stream(streamer, options, 1);
    if (SUCCEEDED(result) || options.GetStreamingFormat() != QRTUVBodies)
        return result;
    // The failed attempt may have left bytes behind, so the next one starts over them.
    streamer.SetCurrentPosition(start); // in bags they stand as ordinary ones
    const auto end = [&](QRT3DBagRep* bag) {
        // The rep belongs to the caller. It must leave the bag first, or it would end together
        // with it. As a deleter this runs after write has returned, and also when write throws.
        bag->RemoveChild(rep);
        bag->Destroy();
    };
    const std::unique_ptr<QRT3DBagRep, decltype(end)> bag(new QRT3DBagRep, end);
    bag->AddChild(rep);
    return write(*bag);
}

HRESULT WriteParts(QRTRep* rep, QRTVRXContainer& main, QRTVizUVRStreamOptions& options)
{
    QRTStreamer* const record = main.CreateStreamer(OptionsName);
    if (!record)
        return E_FAIL;
    if (const HRESULT result = options.Stream(*record); FAILED(result))
        return result;
    if (rep) {
        QRTStreamer* const scene = main.CreateStreamer(SceneName);
        if (!scene)
            return E_FAIL;
        if (const HRESULT result = WriteScene(*rep, *scene, options); FAILED(result))
            return result;
    }
    const HRESULT result =
        QRTFetchApplicativeContainers(rep, &main, options.GetStreamModelForContainers(), options.GetVRXSettings());
    // S_FALSE from containers that are switched off is a success too and leads to Commit. After a
    // failure in one of the steps above nothing is committed.
    return SUCCEEDED(result) ? main.Commit() : result;
}

/// Without a rep the file has only what applications keep. `path`: where the bytes are; null: in no file.
HRESULT Write(QRTRep* rep, QRTILockBytes2* bytes, QRTVizUVRStreamOptions& options, const char* path = nullptr)
{
    if (!bytes)
        return E_INVALIDARG;
    bool isWhole = true;
    if (rep) {
        // These checks come before OpenRootStg, so a scene that is refused here leaves the storage
        // unopened. Making bodies full may fall short: with a path, extent.Lacks can then refuse
        // the write; otherwise it goes on, and S_FALSE tells of it at the end.
        const SceneExtent extent(*rep);
        if (!extent.IsBearable())
            return E_FAIL;
        rep = extent.MakeFull(isWhole);
        if (!isWhole && path && extent.Lacks(path))
            return E_FAIL;
    }
    const VersionInForce version(static_cast<int>(options.GetVRXTargetVersion()));
    // From here on the options have settings even if the caller gave none, which the calls below
    // count on. The former ones return when this object ends, on each way out.
    const SettingsInForce settings(options);
    const bool hasContainers = QRTGetVRXAdhesionCurrentlyRequested(options.GetVRXSettings()) > 0;
    // This may switch on the flag for show and no-show, so it has to come before the scene is
    // written.
    if (hasContainers)
        QRTApplicativeContainersVRXSettingsOverride(rep, options.GetVRXSettings());
    options.SetSkipUselessBags(!hasContainers);

    constexpr std::uint32_t Create = 1;
    QRTStorage* storage = nullptr;
    if (const HRESULT result = QRTStorage::OpenRootStg(bytes, Create, storage); FAILED(result))
        return result;
    QRTVRXContainer main("MAIN", storage, QRTVrxWrite | QRTVrxDirect);
    HRESULT result = E_OUTOFMEMORY;
    if (RunsOutOfMemory([&] { result = WriteParts(rep, main, options); }))
        return E_OUTOFMEMORY;
    // A failure keeps its own code; S_OK alone gives way to S_FALSE.
    return result == S_OK && !isWhole ? S_FALSE : result;
}

HRESULT Write(QRTRep* rep, const QRTUnicodeString& path, QRTVizUVRStreamOptions& options)
{
    HRESULT result;
    const auto file = OpenFile(path, result);
    return file ? Write(rep, file.Get(), options, path.ConvertToString()) : result;
}

HRESULT Write(QRTRep* rep, void*& bytes, std::size_t& size, QRTVizUVRStreamOptions& options)
{
    bytes = nullptr;
    size = 0;
    HRESULT result;
    const auto memory = OpenMemory(nullptr, 0, result);
    if (memory)
        result = Write(rep, memory.Get(), options);
    if (FAILED(result))
        return result;
    // S_FALSE from Write outlives a successful transfer, so the caller still learns that bodies
    // are coarse or missing.
    const HRESULT taken = QRTGetMemFromILockBytes(memory.Get(), bytes, size);
    return FAILED(taken) ? taken : result;
}

HRESULT ReadFrom(QRTILockBytes2* bytes, QRTVizUVRStreamOptions& options, QRTRep*& read)
{
    QRTStorage* storage = nullptr;
    if (const HRESULT result = QRTStorage::OpenRootStg(bytes, 0, storage); FAILED(result))
        return result;
    QRTVRXContainer main("MAIN", storage, QRTVrxRead);
    QRTStreamer* const record = main.GetStreamer(OptionsName);
    if (!record)
        return E_FAIL;
    if (const HRESULT result = options.UnStream(*record); FAILED(result))
        return result;
    SceneFault fault = SceneFault::None;
    // A file without this stream is no failure: QRTWriteUVRNoGeometry writes such files. read then
    // stays null, and the containers are loaded all the same.
    if (QRTStreamer* const scene = main.GetStreamer(SceneName)) {
        QRTForceVrxLibraryLoading(1);
        scene->SetUVR(&options);
        scene->SetCompressionFlags(Forms);
        fault = ReadRep(*scene, read);
    }
    const bool isWhole = fault == SceneFault::None;
    // A fault ends reading here if nothing was read. With a partial scene the containers are still
    // loaded, and the last line reports QRTStgDamaged unless they fail themselves.
    if (!isWhole && !read)
        return E_FAIL;
    // An empty list means no choice, so null is passed and no container is left out by name.
    const QRTListValQRTUnicodeString names = options.GetAutoLoadContainerList();
    const HRESULT result = QRTLoadApplicativeContainers(read, options.GetUnstreamModelForContainers(), &main,
                                                        names.Size() ? &names : nullptr);
    return isWhole || FAILED(result) ? result : QRTStgDamaged;
}

/// Wherever memory ends on the way from the bytes to the scene: whoever asked hears it, and gets nothing.
template <class Work>
HRESULT ReadWhileMemoryLasts(QRTRep*& read, Work work)
{
    read = nullptr;
    HRESULT result = E_OUTOFMEMORY;
    // exchange clears the caller's pointer in the same step that ends the half-read scene, so that
    // no dangling pointer is left.
    if (RunsOutOfMemory([&] { result = work(); }) && read)
        std::exchange(read, nullptr)->Destroy();
    return result;
}

} // namespace

// --- Writing -----------------------------------------------------------------------------------------------------------

HRESULT QRTWriteUVR(QRTRep* rep, QRTILockBytes2* bytes, QRTVizUVRStreamOptions& options)
{
    // Null is refused here because Write takes it as a file without a scene.
    return rep ? Write(rep, bytes, options) : E_INVALIDARG;
}

HRESULT QRTWriteUVR(QRTRep* rep, const QRTUnicodeString& path, QRTVizUVRStreamOptions& options)
{
    return rep ? Write(rep, path, options) : E_INVALIDARG;
}

HRESULT QRTWriteUVR(QRTRep* rep, void*& bytes, std::size_t& size, QRTVizUVRStreamOptions& options)
{
    bytes = nullptr;
    size = 0;
    return rep ? Write(rep, bytes, size, options) : E_INVALIDARG;
}

HRESULT QRTWriteUVRNoGeometry(QRTBaseUnknown* model, QRTILockBytes2* bytes, QRTVizUVRStreamOptions& options)
{
    // The model stays set in the options after the call.
    options.SetStreamModelForContainers(model);
    return Write(nullptr, bytes, options);
}

HRESULT QRTWriteUVRNoGeometry(QRTBaseUnknown* model, const QRTUnicodeString& path, QRTVizUVRStreamOptions& options)
{
    options.SetStreamModelForContainers(model);
    return Write(nullptr, path, options);
}

HRESULT QRTWriteUVRNoGeometry(QRTBaseUnknown* model, void*& bytes, std::size_t& size, QRTVizUVRStreamOptions& options)
{
    options.SetStreamModelForContainers(model);
    return Write(nullptr, bytes, size, options);
}

// --- Reading -----------------------------------------------------------------------------------------------------------

HRESULT QRTReadUVR(QRTILockBytes2* bytes, QRTVizUVRStreamOptions& options, QRTRep*& read)
{
    return ReadWhileMemoryLasts(read, [&] { return bytes ? ReadFrom(bytes, options, read) : E_INVALIDARG; });
}

HRESULT QRTReadUVR(QRTILockBytes2* bytes, QRTRep*& read)
{
    QRTVizUVRStreamOptions options;
    return QRTReadUVR(bytes, options, read);
}

HRESULT QRTReadUVR(const QRTUnicodeString& path, QRTVizUVRStreamOptions& options, QRTRep*& read)
{
    return ReadWhileMemoryLasts(read, [&] {
        // OpenFile serves writing as well, so whether the file exists is asked first.
        if (QRTFileInfo info; QRTGetFileInfo(path.ConvertToString(), &info) != 0)
            return QRTStgNotFound;
        HRESULT result;
        const auto file = OpenFile(path, result);
        return file ? ReadFrom(file.Get(), options, read) : result;
    });
}

HRESULT QRTReadUVR(const QRTUnicodeString& path, QRTRep*& read)
{
    QRTVizUVRStreamOptions options;
    return QRTReadUVR(path, options, read);
}

HRESULT QRTReadUVR(const void* bytes, std::size_t size, QRTVizUVRStreamOptions& options, QRTRep*& read)
{
    return ReadWhileMemoryLasts(read, [&] {
        if (!bytes || size == 0)
            return E_INVALIDARG;
        HRESULT result;
        const auto memory = OpenMemory(bytes, size, result);
        return memory ? ReadFrom(memory.Get(), options, read) : result;
    });
}

HRESULT QRTReadUVR(const void* bytes, std::size_t size, QRTRep*& read)
{
    QRTVizUVRStreamOptions options;
    return QRTReadUVR(bytes, size, options, read);
}
