/*
 * Writes a scene into a file, a block of memory or a given storage, and answers with a status
 * number or an HRESULT. The entry points pack their arguments into a Request; those for plain
 * files and memory first let WriteRefinable take it. Otherwise WriteScene guards against lack of
 * memory, OpenAndWrite checks session and scene before it opens the target, and WriteInto fills
 * the containers and commits. The colour map and the target version are not passed down but put in
 * force around the writing, so they must outlast it.
 */
#include "files/QRTWriteVrx.h"

#include "files/QRTReadVrx.h"
#include "files/QRTSceneServices.h"
#include "files/QRTVRXAdhesion.h"
#include "files/QRTVRXContainer.h"
#include "files/QRTVRXSetting.h"
#include "files/QRTVizUVRStreamOptions.h"
#include "files/QRTVrxHeader.h"
#include "files/SceneCodec.h"
#include "files/SceneExtent.h"
#include "foundation/QRTRep.h"
#include "settings/QRTVisBaseEnv.h"
#include "settings/QRTVisualizationSettings.h"
#include "streams/QRTStreamer.h"
#include "streams/StreamVersions.h"
#include "system/QRTEnvironment.h"
#include "system/QRTILockBytes2.h"
#include "system/QRTStorage.h"
#include "system/RunsOutOfMemory.h"

#include <cstdio>
#include <cstdlib>
#include <limits>
#include <memory>
#include <optional>
#include <utility>

using namespace QRTInternal;

// How a scene becomes a file: containers for what the scene says of itself, for its header and its tree, and those of the
// application. The file appears whole, or the old one stays.

namespace {

enum Status : std::uint32_t {
    // Must stay 0: the callers below take any other value as a reason to stop and return it. The
    // numbers leave this file unchanged as results of QRTWriteVrx, so they can't be renumbered
    // freely.
    Written = 0,
    NoRep = 1,
    NoFile = 2,
    NoMemory = 3,
    NoStorageInMemory = 4,
    NoTarget = 5,
    NoDescribe = 7,
    NoDescribeStream = 9,
    NoDescribeCodec = 10,
    NoHeader = 12,
    NoHeaderStream = 14,
    NoHeaderCodec = 15,
    NoSceneGraph = 16,
    NoSceneGraphStream = 18,
    NoSceneGraphCodec = 19,
    NoResources = 20,
    SeveralScales = 21,
    MemoryNotHandedOut = 22,
    NotCommitted = 29,
    SessionRefuses = 30,
    TargetTooOld = 31,
    AccuracyRefuses = 32,
    WrittenCoarsely = 33,
    SourceKept = 34
};

/// What is written, and how.
struct Request
{
    QRTRep* rep;
    int mode;                               // QRTVizVRXAccessMode
    // Often points to a parameter of the entry point, so a Request must not be kept after that
    // call has returned.
    const QRTSettingVrx* setting = nullptr; // null: the write setting says all
    const QRTVRXSetting* writing = nullptr; // null: the usual one
    QRTColorMap* colorMap = nullptr;
    QRTVrxHeader* header = nullptr; // null: one is made
    const char* path = nullptr;     // null: it goes elsewhere than into a file
};

bool IsSwitchedOn(const char* variable)
{
    // Only whether there is a value counts. Its text isn't looked at here.
    return QRTGetEnv(variable) != nullptr;
}

/// In some states of the session, what is on the screen is no scene for others.
Status GetRefusal(const Request& request)
{
    constexpr int OldestTarget = 1101430;
    constexpr float Finest = 0.01f;
    // Static, so the environment is asked once, at the first call, and later changes to it have no
    // effect in this process.
    static const bool refusesFineAccuracies = IsSwitchedOn("QRT_ALLOWED_ACCURACY_MICRON_ONLYFOR_PXR_WQD");
    static const bool refusesSteps = IsSwitchedOn("QRT_ALLOWED_TESS_STEP_ONLYFOR_PXR_WQD");
    float transient;
    const auto refuse = [](Status status, const char* reason) {
        std::puts(reason);
        return status;
    };
    // One of the two being below the limit is enough. Exactly 0.01f still passes, 0.009f does not,
    // but this refuses only where the variable is set.
    const bool isFine = QRTGet3DFixedAccuracy() < Finest || QRTGet3DCurveAccuracy() < Finest;
    // The transient mode refuses by itself, whatever the accuracies and the variable are. The
    // value it fills in isn't used.
    if ((refusesFineAccuracies && isFine) || QRTGetTransientAccMode(transient))
        return refuse(AccuracyRefuses, "Accuracy 3D  < 0.01f. VRX SAVING NOT ALLOWED");
    if (refusesSteps)
        return refuse(AccuracyRefuses, "Step forced to finite value VRX SAVING NOT ALLOWED");
    if (QRTDescribeVrx::GetCurrentVersion() < OldestTarget)
        return TargetTooOld;
    // OpenAndWrite dereferences the scene right after this function, so the test has to stay here.
    // As the accuracy and the version are looked at earlier, a null scene can also come back with
    // their status.
    if (!request.rep)
        return NoRep;
    if (QRTGetWysiwygMode())
        return refuse(SessionRefuses, "WYSIWYG MODE ON. VRX SAVING NOT ALLOWED");
    if (QRTGetSharpnessMode())
        return refuse(SessionRefuses, "SHARPNESS MODE ON. VRX SAVING NOT ALLOWED");
    return Written;
}

QRTVRXSetting MakeSetting(const Request& request)
{
    // Works on a copy, so the caller's setting stays as it was. The bits below only change what
    // they name: a bit that isn't set leaves the value of the copy.
    QRTVRXSetting writing = request.writing ? *request.writing : QRTVRXSetting(int{QRTVRXSetting::Usual});
    const int bits = request.setting ? *request.setting : 0;
    if (bits & QRTVrxWithCustomReps)
        writing.SetNo3DCustomRepFlag(0);
    if (bits & QRTVrxShowAndNoShow)
        writing.SetShowAndNoShowFlag(1);
    if (bits & QRTVrxShowFree)
        writing.SetShowFreeModeFlag(1);
    // If both bits are set, the first one wins. With neither the override stays as given.
    if (bits & QRTVrxWithKLV)
        writing.SetKLVOverrideFlag(QRTVRXSetting::WithKLV);
    else if (bits & QRTVrxWithoutKLV)
        writing.SetKLVOverrideFlag(QRTVRXSetting::WithoutKLV);
    // The session can ask for this too, even when the request has no bits at all. It then also
    // clears the flag against custom reps, whether or not QRTVrxWithCustomReps was set.
    if (bits & QRTVrxLineic || QRTGetLineicVrxMode() == 1) {
        writing.SetLineicFlag(1);
        writing.SetNo3DCustomRepFlag(0);
        writing.SetAxisFlag(1);
    }
    return writing;
}

/// In sessions that ask for it, a file of refinable bodies is written instead. `write` takes the options.
template <class Write>
std::optional<std::uint32_t> WriteRefinable(const Request& request, _QRTVizUVRFormat format, Write write)
{
    static const bool isOn = IsSwitchedOn("WriteUVRMode");
    // An empty answer means that this way is off and the caller must write the ordinary file. Any
    // value, even 0, means that the request has been dealt with.
    if (!isOn)
        return std::nullopt;
    QRTVRXSetting setting = MakeSetting(request);
    QRTVizUVRStreamOptions options(format);
    // The options get a pointer to the local setting, which is why both live here until `write`
    // has returned.
    options.SetVRXSettings(&setting);
    options.SetUVOptions(0);
    const HRESULT result = write(options);
    // A failure is an answer as well, so the callers don't try the ordinary file after it.
    if (FAILED(result))
        return 1;
    // Other codes of success, such as S_FALSE, count as written but not as fine as asked for.
    return result == S_OK ? Written : WrittenCoarsely;
}

/// The colours of the scene, for as long as it is written.
class ColorMapInForce
{
public:
    explicit ColorMapInForce(QRTColorMap* map)
    {
        if (map)
            QRTDescribeVrx::SetColorMap(map);
    }
    ColorMapInForce(const ColorMapInForce&) = delete;
    ColorMapInForce& operator=(const ColorMapInForce&) = delete;
    // Sets null and not the map that was there before. Two of these must therefore not be nested,
    // as the end of the inner one would take the map from the outer one too.
    ~ColorMapInForce() { QRTDescribeVrx::SetColorMap(nullptr); }
};

Status WriteDescribe(QRTVRXContainer& main, const Request& request, const QRTVRXSetting& setting)
{
    constexpr int LargestRecord = 50;
    // Without a setting the record says QRTVrxUsual, whereas MakeSetting then starts from no bits.
    const auto describe = QRTMake<QRTDescribeVrx>(request.setting ? *request.setting : QRTVrxUsual);
    QRTVRXContainer* const container = main.CreateChildContainer("Describe");
    if (!container)
        return NoDescribe;
    QRTStreamer* const stream = container->GetStreamer();
    if (!stream)
        return NoDescribeStream;
    stream->SetMinSize(LargestRecord);
    const auto codec = FindCodec(*describe);
    // A missing codec and a codec that fails give the same status.
    return codec && SUCCEEDED(codec->Write(*stream, &setting)) ? Written : NoDescribeCodec;
}

Status WriteHeader(QRTVRXContainer& main, const Request& request, const QRTVRXSetting& setting)
{
    const auto header = request.header ? QRTRef(request.header) : QRTMake<QRTVrxHeader>();
    // This also changes a header that the caller passed in: its box and scale are those of the
    // written scene afterwards.
    header->SetRep(request.rep);
    // Can only be asked after SetRep, which finds the scale. Several scales stop the writing only
    // from the version SessionScales on; for older targets it goes on.
    if (float scale;
        header->GetToleranceScale(scale) && QRTDescribeVrx::GetCurrentVersion() >= QRTStreamVersion::SessionScales)
        return SeveralScales; // no session would read it
    QRTVRXContainer* const container = main.CreateChildContainer("Header");
    if (!container)
        return NoHeader;
    QRTStreamer* const stream = container->GetStreamer();
    if (!stream)
        return NoHeaderStream;
    const auto codec = FindCodec(header.Get());
    return codec && SUCCEEDED(codec->Stream(*stream, &setting, 1)) ? Written : NoHeaderCodec;
}

Status WriteSceneGraph(QRTVRXContainer& main, const Request& request, const QRTVRXSetting& setting)
{
    auto container = std::make_unique<QRTVRXSceneGraphContainer>("SceneGraph");
    // Until it is registered the container belongs to the unique_ptr, which deletes it if
    // registering fails. After that the parent has it, and release() keeps it from being deleted
    // twice.
    if (FAILED(main.RegisterChildContainer(container.get())))
        return NoSceneGraph;
    QRTVRXContainer& sceneGraph = *container.release();
    QRTListValQRTUnicodeString filters;
    filters.Append("QM&W");
    // This filter is added only while adhesion is off, so the list has one entry or two.
    if (!QRTGetVRXAdhesionActivated())
        filters.Append("2DLayout");
    sceneGraph.SetApplicativeFilters(filters);
    QRTStreamer* const stream = sceneGraph.GetStreamer();
    if (!stream)
        return NoSceneGraphStream;
    // Comes before the codec, which writes to this stream. The flag may stem from the session and
    // not from the request, see MakeSetting.
    stream->SetBEStatus(!setting.GetLineicFlag());
    const auto codec = FindCodec(request.rep);
    return codec && SUCCEEDED(codec->Stream(*stream, &setting, 1)) ? Written : NoSceneGraphCodec;
}

/// Takes the storage over.
Status WriteInto(QRTStorage* storage, const Request& request)
{
    QRTForceVrxLibraryLoading(1);
    QRTVRXSetting setting = MakeSetting(request);
    // May still change the setting, so it has to come before the first container is written with
    // it.
    if (QRTGetVRXAdhesionCurrentlyRequested(&setting) > 0)
        QRTApplicativeContainersVRXSettingsOverride(request.rep, &setting);

    constexpr unsigned ContainerVersion = 1;
    QRTVRXContainer main("MAIN", storage, static_cast<std::uint32_t>(request.mode | QRTVrxWrite));
    main.SetVersion(ContainerVersion);
    // Declared after the container and so ended before it, but only once Commit has returned. All
    // writing below sees the map.
    const ColorMapInForce colorMap(request.colorMap);
    // The containers are made in this order. The first status other than 0 leaves the function
    // without reaching Commit.
    for (const auto write : {&WriteDescribe, &WriteHeader, &WriteSceneGraph})
        if (const Status status = write(main, request, setting))
            return status;
    // Runs when the three containers above are complete, and gets the setting as the override left
    // it.
    QRTFetchApplicativeContainers(request.rep, &main, nullptr, &setting);
    if (QRTVisBaseEnv::IsCheckUpVRXContainer()) {
        std::puts("QRTWRITEVRX as a container VRX");
        main.Dump();
        std::puts("");
    }
    return SUCCEEDED(main.Commit()) ? Written : NotCommitted;
}

template <class Open>
Status OpenAndWrite(const Request& request, Open open)
{
    if (const Status refusal = GetRefusal(request))
        return refusal;
    // Everything that can turn the scene down comes before `open`, so a refused scene doesn't
    // touch the target.
    const SceneExtent extent(*request.rep);
    if (!extent.IsBearable())
        return NoResources;
    Request full = request;
    bool isWhole;
    // The copy of the request gets the completed scene, while the checks keep using the original.
    // isWhole has no value until MakeFull sets it.
    full.rep = extent.MakeFull(isWhole);
    if (!isWhole && request.path && extent.Lacks(request.path))
        return SourceKept; // others may still read them there
    QRTStorage* storage = nullptr;
    if (const Status status = open(storage))
        return status;
    const Status status = WriteInto(storage, full);
    // An error outranks an incomplete scene: 12 stays 12, while 0 with isWhole false becomes
    // WrittenCoarsely, 33.
    return status || isWhole ? status : WrittenCoarsely;
}

/// `open` makes the storage, and answers a status when it can't.
template <class Open>
Status WriteScene(const Request& request, Open open)
{
    Status status = Written;
    // The answer of RunsOutOfMemory is looked at first, because status still says Written if
    // OpenAndWrite was broken off before it returned.
    return RunsOutOfMemory([&] { status = OpenAndWrite(request, open); }) ? NoResources : status;
}

constexpr std::uint32_t Create = 1; // how storages are opened

std::uint32_t WriteToFile(const Request& request)
{
    const char* const path = request.path;
    static const _QRTVizUVRFormat format = IsSwitchedOn("WriteUVRCGMode") ? QRTDmuBodies : QRTUVBodies;
    const auto writeRefinable = [&](auto& options) {
        return QRTWriteUVR(request.rep, QRTUnicodeString(path), options);
    };
    // Tests whether there is an answer, not what it is, since Written is 0. With an answer
    // WriteScene isn't reached, and neither are GetRefusal and the check of the extent. A null
    // path skips this way and ends as NoTarget below, unless a check refuses earlier.
    if (const auto status = path ? WriteRefinable(request, format, writeRefinable) : std::nullopt)
        return *status;
    return WriteScene(request, [path](QRTStorage*& storage) {
        if (!path)
            return NoTarget;
        return SUCCEEDED(QRTStorage::OpenRootStg(QRTUnicodeString(path), Create, storage)) ? Written : NoFile;
    });
}

Status WriteToBytes(QRTILockBytes2* bytes, const Request& request)
{
    return WriteScene(request, [bytes](QRTStorage*& storage) {
        return SUCCEEDED(QRTStorage::OpenRootStg(bytes, Create, storage)) ? Written : NoStorageInMemory;
    });
}

QRTRef<QRTILockBytes2> MakeMemory()
{
    QRTILockBytes2* bytes = nullptr;
    // The result isn't kept: the pointer starts as null, and callers test the reference they get.
    QRTCreateMemILockBytes(nullptr, 0, bytes);
    return QRTRef<QRTILockBytes2>::Take(bytes);
}

} // namespace

// --- Into memory and files ---------------------------------------------------------------------------------------------

std::uint32_t QRTWriteVrx(QRTRep* rep, void*& bytes, int& size, QRTSettingVrx setting, QRTColorMap* map,
                          QRTVrxHeader* header)
{
    // Cleared before anything can fail, so that an early return doesn't leave the caller with old
    // values.
    bytes = nullptr;
    size = 0;
    const Request request = {
        .rep = rep, .mode = QRTVrxInMemory, .setting = &setting, .writing = nullptr, .colorMap = map, .header = header};
    std::size_t length = 0;
    // Both count as success here, since a coarser file is still a file whose bytes are handed out.
    const auto isWritten = [](std::uint32_t status) { return status == Written || status == WrittenCoarsely; };
    std::uint32_t status;
    const auto writeRefinable = [&](auto& options) { return QRTWriteUVR(rep, bytes, length, options); };
    if (const auto refinable = WriteRefinable(request, QRTUVBodies, writeRefinable)) {
        status = *refinable;
        if (!isWritten(status))
            return status;
    } else {
        const QRTRef<QRTILockBytes2> memory = MakeMemory();
        if (!memory)
            return NoMemory;
        status = WriteToBytes(memory.Get(), request);
        if (!isWritten(status))
            return status;
        if (FAILED(QRTGetMemFromILockBytes(memory.Get(), bytes, length)))
            return MemoryNotHandedOut;
    }
    // The largest size an int holds is 2147483647. One byte more frees the block again, and the
    // caller gets null, size 0 and MemoryNotHandedOut.
    if (length > std::size_t{std::numeric_limits<int>::max()}) { // whoever needs more asks with a 64-bit size
        std::free(std::exchange(bytes, nullptr));
        return MemoryNotHandedOut;
    }
    size = static_cast<int>(length);
    return status;
}

std::uint32_t QRTWriteVrx(QRTRep* rep, const char* path, QRTSettingVrx setting, QRTColorMap* map,
                          QRTVizVRXAccessMode mode)
{
    return QRTWriteVrx(rep, path, setting, map, nullptr, mode);
}

std::uint32_t QRTWriteVrx(QRTRep* rep, const char* path, QRTSettingVrx setting, QRTColorMap* map, QRTVrxHeader* header,
                          QRTVizVRXAccessMode mode)
{
    return WriteToFile(
        {.rep = rep, .mode = mode, .setting = &setting, .colorMap = map, .header = header, .path = path});
}

std::uint32_t QRTWriteVrx(QRTRep* rep, const char* path, const QRTVRXSetting* setting, QRTColorMap* map,
                          QRTVizVRXAccessMode mode)
{
    return QRTWriteVrx(rep, path, nullptr, setting, map, mode);
}

std::uint32_t QRTWriteVrx(QRTRep* rep, const char* path, QRTVrxHeader* header, const QRTVRXSetting* setting,
                          QRTColorMap* map, QRTVizVRXAccessMode mode)
{
    // No setting of bits is given here, so MakeSetting adds nothing from them to `writing`, and a
    // null `writing` means the usual one.
    return WriteToFile({.rep = rep, .mode = mode, .writing = setting, .colorMap = map, .header = header, .path = path});
}

std::uint32_t QRTWriteVrx(QRTRep* rep, QRTStorage* storage, QRTSettingVrx setting, QRTColorMap* map,
                          QRTVizVRXAccessMode mode)
{
    if (!storage)
        return NoTarget;
    const Request request = {
        .rep = rep, .mode = mode, .setting = &setting, .writing = nullptr, .colorMap = map, .header = nullptr};
    // There is nothing to open, so the callback only passes the storage on. It is called after the
    // checks, so WriteInto doesn't take over the storage of a scene that was refused.
    // WriteRefinable isn't asked on this way.
    return WriteScene(request, [storage](QRTStorage*& given) {
        given = storage;
        return Written;
    });
}

// --- For older releases ------------------------------------------------------------------------------------------------

std::uint32_t QRTWriteTargetReleaseVrx(QRTRep* rep, const char* path, QRTSettingVrx setting, QRTColorMap* map,
                                       QRTVizTargetVRX target, QRTVizVRXAccessMode mode)
{
    // A named object, so that it lives until the call below has returned. A temporary would end
    // before the writing starts.
    const VersionInForce version(target);
    return QRTWriteVrx(rep, path, setting, map, mode);
}

namespace {

HRESULT WriteTarget(const Request& request, QRTILockBytes2* bytes, QRTVizTargetVRX target)
{
    // Tested here so that a null scene gives E_INVALIDARG. Left to GetRefusal, it would come out
    // as E_FAIL like the other refusals.
    if (!request.rep || !bytes)
        return E_INVALIDARG;
    const VersionInForce version(target);
    const Status status = WriteToBytes(bytes, request);
    // 0 becomes S_OK and 33 S_FALSE, which still passes SUCCEEDED. The rest, such as 31 or 34,
    // becomes E_FAIL, and the exact reason is lost to the caller.
    return status == Written ? S_OK : status == WrittenCoarsely ? S_FALSE : E_FAIL;
}

} // namespace

HRESULT QRTWriteTargetVRX(QRTRep* rep, QRTILockBytes2* bytes, QRTSettingVrx setting, QRTVizTargetVRX target,
                          QRTVizVRXAccessMode mode)
{
    return WriteTarget({.rep = rep, .mode = mode, .setting = &setting}, bytes, target);
}

HRESULT QRTWriteTargetVRX(QRTRep* rep, void*& bytes, std::uint64_t& size, QRTSettingVrx setting, QRTVizTargetVRX target,
                          QRTVizVRXAccessMode mode)
{
    bytes = nullptr;
    size = 0;
    const QRTRef<QRTILockBytes2> memory = MakeMemory();
    if (!memory)
        return E_OUTOFMEMORY;
    const HRESULT result = QRTWriteTargetVRX(rep, memory.Get(), setting, target, mode);
    if (FAILED(result))
        return result;
    std::size_t length = 0;
    const HRESULT taken = QRTGetMemFromILockBytes(memory.Get(), bytes, length);
    size = length;
    // Once the bytes are taken, the result of the writing is returned and not that of the taking,
    // so that S_FALSE for a coarser scene reaches the caller.
    return FAILED(taken) ? taken : result;
}

/// An older file stays until the new one is complete.
HRESULT QRTWriteTargetVRX(QRTRep* rep, const char* path, QRTSettingVrx setting, QRTVizTargetVRX target,
                          QRTVizVRXAccessMode mode)
{
    if (!path)
        return E_INVALIDARG;
    QRTILockBytes2* file = nullptr;
    if (const HRESULT result = QRTCreateFileILockBytes2(QRTUnicodeString(path), file); FAILED(result))
        return result;
    const auto held = QRTRef<QRTILockBytes2>::Take(file);
    // The scene goes out through the bytes. The path is passed along only so that OpenAndWrite can
    // tell whether parts that the scene lacks are still in that very file.
    return WriteTarget({.rep = rep, .mode = mode, .setting = &setting, .path = path}, file, target);
}
