/*
 * Writes a scene into one block of memory and reads it back, and loads the content of plain scene
 * files from disk or over HTTP. A block starts with a tag, a byte that tells the byte order, and
 * the version; the codec of the root rep writes what follows. Reading takes these three in the
 * same order, because the conversion must be set before the first number is read. Finished buffers
 * go to the caller, who ends them by free.
 */
#include "files/QRTSceneServices.h"

#include "files/FileStart.h"
#include "files/QRTReadVrx.h"
#include "files/QRTVRXSetting.h"
#include "files/SceneCodec.h"
#include "files/SceneExtent.h"
#include "files/SceneSource.h"
#include "foundation/QRTRep.h"
#include "streams/QRTStreamer.h"
#include "system/File.h"
#include "system/QRTFiles.h"
#include "system/QRTHttpClient.h"
#include "system/RunsOutOfMemory.h"

#include <cstring>
#include <limits>
#include <span>
#include <string_view>

using namespace QRTInternal;

// --- A scene as one stream -----------------------------------------------------------------------------------------------

namespace {

constexpr std::string_view Tag = "K2SceneGraph";
constexpr unsigned char NativeOrder = QRTVRXContainer::NativeOrder;

// QRTVrxLineic sets more than its own flag: it also lets custom reps in, as QRTVrxWithCustomReps
// does, and turns on the axes. The flag for custom reps is a negative one, hence the inversion.
QRTVRXSetting MakeSetting(QRTSettingVrx bits)
{
    QRTVRXSetting setting(int{QRTVRXSetting::Usual});
    setting.SetNo3DCustomRepFlag(!(bits & (QRTVrxWithCustomReps | QRTVrxLineic)));
    setting.SetShowAndNoShowFlag(bits & QRTVrxShowAndNoShow);
    setting.SetShowFreeModeFlag(bits & QRTVrxShowFree);
    setting.SetLineicFlag(bits & QRTVrxLineic);
    setting.SetAxisFlag(bits & QRTVrxLineic);
    return setting;
}

// The codec is looked up before the first byte is written, so a rep without one fails with an
// empty stream. ReadSceneGraph takes the tag, the order and the version back in just this
// sequence.
HRESULT WriteScene(QRTRep& rep, QRTStreamer& streamer, const QRTVRXSetting& setting)
{
    QRTForceVrxLibraryLoading(1);
    const auto codec = FindCodec(&rep);
    if (!codec)
        return E_FAIL;
    streamer.SetBEStatus(!setting.GetLineicFlag());
    streamer.WriteChar(Tag.data(), static_cast<int>(Tag.size()));
    streamer.WriteUChar(NativeOrder);
    streamer.WriteInt(QRTDescribeVrx::GetCurrentVersion());
    return codec->Stream(streamer, &setting, 1);
}

} // namespace

HRESULT QRTWriteSceneGraph(QRTRep* rep, void*& bytes, int& size, QRTSettingVrx setting)
{
    bytes = nullptr;
    size = 0;
    if (!rep)
        return E_FAIL;
    const SceneExtent extent(*rep);
    if (!extent.IsBearable())
        return E_FAIL;
    bool isWhole;
    rep = extent.MakeFull(isWhole);

    QRTStreamer streamer(nullptr, 0); // what it allocates is ours
    // This value remains when memory ends before WriteScene returns, because the assignment is
    // then skipped.
    HRESULT result = E_OUTOFMEMORY;
    RunsOutOfMemory([&] { result = WriteScene(*rep, streamer, MakeSetting(setting)); });
    // The buffer gets its owner before the result is looked at, so both failures below free it.
    MallocBytes written(streamer.GetBuffer());
    if (FAILED(result))
        return result;
    if (streamer.GetLength() > unsigned{std::numeric_limits<int>::max()})
        return E_FAIL;
    bytes = written.release();
    size = static_cast<int>(streamer.GetLength());
    return isWhole ? S_OK : S_FALSE;
}

HRESULT QRTWriteTargetReleaseSceneGraph(QRTRep* rep, void*& bytes, int& size, QRTSettingVrx setting,
                                        QRTVizTargetVRX target)
{
    const VersionInForce version(target);
    return QRTWriteSceneGraph(rep, bytes, size, setting);
}

QRTRep* QRTInternal::ReadSceneGraph(const void* bytes, int size, bool& isWhole)
{
    isWhole = false;
    // The tag has 12 characters. The size is compared first and as a signed number, so that 11 or
    // -1 is turned down before memcmp reads 12 bytes.
    if (!bytes || size < static_cast<int>(Tag.size()) || std::memcmp(bytes, Tag.data(), Tag.size()) != 0)
        return nullptr;
    QRTStreamer streamer(const_cast<void*>(bytes), size); // it only reads
    streamer.Advance(static_cast<int>(Tag.size()));
    unsigned char order = 0;
    streamer.ReadUChar(order);
    streamer.SetConversion(order != NativeOrder);
    int version = 0;
    streamer.ReadInt(version);
    streamer.SetCurrentVersion(version);
    QRTForceVrxLibraryLoading(1);
    QRTRep* rep = nullptr;
    const bool lacksMemory = RunsOutOfMemory([&] { isWhole = ReadRep(streamer, rep) == SceneFault::None; });
    return lacksMemory ? nullptr : rep;
}

QRTRep* QRTReadSceneGraph(const void* bytes, int size)
{
    bool isWhole;
    return ReadSceneGraph(bytes, size, isWhole);
}

// --- Plain streams -------------------------------------------------------------------------------------------------------

namespace {

bool IsAddress(const char* path)
{
    return std::strstr(path, "http://") != nullptr;
}

// Five bytes of content give the first one in first, a copy of the other four, and the size 4.
// bytes and size are set on success alone, whereas first is also set when its format is refused.
int TakePlain(std::span<const char> content, char*& bytes, int& size, unsigned char& first)
{
    if (content.empty() || content.size() > std::size_t{std::numeric_limits<int>::max()})
        return -1;
    first = static_cast<unsigned char>(content.front());
    if (first > SceneSource::LastFormat)
        return -1;
    const std::span<const char> rest = content.subspan(1);
    MallocBytes copy(static_cast<char*>(std::malloc(content.size()))); // never none, also for a rest that is empty
    if (!copy)
        return -1;
    std::ranges::copy(rest, copy.get());
    bytes = copy.release();
    size = static_cast<int>(rest.size());
    return 1;
}

} // namespace

int QRTLoadPlainVrxBuffer(const char* path, char*& bytes, int& size, unsigned char& first, void*)
{
    bytes = nullptr;
    size = 0;
    first = 0;
    if (!path)
        return -1;
    if (IsAddress(path)) {
        QRTHttpClient client;
        char* content = nullptr;
        int length = 0;
        return SUCCEEDED(client.Get(path, content, length)) ? TakePlain(std::span(content, length), bytes, size, first)
                                                            : -1;
    }
    // The start of the file is enough to refuse another kind of file before memory for all of it
    // is taken.
    const FileStart start(path);
    if (start.GetBytes().empty() || start.GetSize() > std::size_t{std::numeric_limits<int>::max()})
        return -1;
    first = start.GetBytes().front();
    if (first > SceneSource::LastFormat)
        return -1;
    const std::size_t rest = start.GetSize() - 1;
    MallocBytes content(static_cast<char*>(std::malloc(start.GetSize()))); // never none, also for a rest that is empty
    const File file(QRTOpenFile(path, "rb"));
    // Reading starts behind the format byte and must yield just the rest. For a file of one byte
    // the rest is 0, fread answers 0, and the load succeeds with the size 0.
    if (!content || !file || std::fseek(file.get(), 1, SEEK_SET) != 0 ||
        std::fread(content.get(), 1, rest, file.get()) != rest)
        return -1;
    bytes = content.release();
    size = static_cast<int>(rest);
    return 1;
}

QRTRep* QRTReadMarshalledVrx(const char*, QRTSettingVrx)
{
    return nullptr;
}

void QRTSkipContainerStreamHeader(QRTStreamer& streamer)
{
    constexpr unsigned TellsVersion = 1101310;
    unsigned char order = 0;
    streamer.ReadUChar(order);
    streamer.SetConversion(order != NativeOrder);
    unsigned version = 0;
    streamer.ReadULong(version);
    // From version 1101310 on a second number follows: 1101309 ends the header here, 1101310 has
    // one more to skip.
    if (!streamer.IsCorrupted() && version >= TellsVersion)
        streamer.ReadULong(version); // that of the content
}
