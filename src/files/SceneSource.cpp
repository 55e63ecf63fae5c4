/*
 * Opens a scene from a path, a memory block or a byte store, and answers either the container tree
 * of a storage or a stream over a plain file. The ways in try the storage first and then, unless
 * its failure already settles the matter, the plain form, whose first byte tells the format. A
 * failure comes back as a source whose `status` isn't Open. The streamer reads memory that it is
 * merely pointed at, so a block allocated on the way moves into `bytes` of the same source and
 * lives as long as that.
 */
#include "files/SceneSource.h"

#include "files/FileStart.h"
#include "files/QRTReadVrx.h"
#include "files/QRTSceneServices.h"
#include "files/SceneCodec.h"
#include "settings/QRTVisBaseEnv.h"
#include "system/QRTILockBytes2.h"
#include "system/QRTRef.h"
#include "system/QRTStorage.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <limits>
#include <span>

namespace QRTInternal {

namespace {

/// How much of a plain stream is worth reading: of a large file of something else, such as zeros, no more than the start,
/// which tells so.
std::size_t GetReadableSize(std::span<const std::uint8_t> start, std::size_t size)
{
    // First is 1 + 100 + 50 = 151 bytes: the format byte, the reserved ones and room for the
    // describe. A shorter start can't be judged, so the whole size is answered. The cut to 151
    // needs a longer stream whose describe lacks a version from 1 to the current one: 1,000,000
    // bytes with version 0 give 151.
    constexpr std::size_t MostOfDescribe = 50, First = 1 + SceneSource::ReservedBytes + MostOfDescribe;
    if (size <= First || start.size() < First || start.front() > SceneSource::LastFormat)
        return size;
    QRTForceVrxLibraryLoading(1);
    QRTStreamer stream(const_cast<std::uint8_t*>(start.data() + 1), First - 1); // it only reads
    stream.SetConversion(start.front() != 1);
    stream.Advance(SceneSource::ReservedBytes);
    QRTDescribeVrx* read = nullptr;
    if (const auto codec = FindCodec(*QRTMake<QRTDescribeVrx>()))
        codec->Read(stream, read);
    const auto describe = QRTRef<QRTDescribeVrx>::Take(read);
    const int version = describe ? describe->GetReadVersionNumber() : 0;
    return 0 < version && version <= QRTDescribeVrx::GetCurrentVersion() ? size : First;
}

} // namespace

SceneSource SceneSource::Refuse(std::uint32_t status)
{
    SceneSource source;
    source.status = status;
    return source;
}

SceneSource SceneSource::FromStorage(QRTStorage* storage, std::uint32_t mode)
{
    const auto close = [](QRTStorage* open) { open->Close(); };
    // Closes the storage if building the container throws. Once the container exists, release()
    // ends this guard, so that the storage isn't closed here on return.
    std::unique_ptr<QRTStorage, decltype(close)> open(storage, close);
    SceneSource source;
    source.main = std::make_unique<QRTVRXContainer>("MAIN", storage, mode | QRTVrxRead);
    open.release();
    if (!source.main->GetStreamer("MAIN")) { // a storage of something else
        std::puts("COULD NOT EXTRACT CONTAINERS FROM STORAGE !!!");
        return Refuse(NoContainer);
    }
    return source;
}

SceneSource SceneSource::FromPlain(unsigned char format, const void* rest, std::size_t size)
{
    if (QRTVisBaseEnv::IsCheckUpVRXContainer())
        std::puts("QRTREADVRX on a standard VRX");
    // The streamer takes an int, so a larger size is refused before the cast. A negative int from
    // FromFile becomes a huge size_t and ends here too.
    if (size == 0 || size > std::size_t{std::numeric_limits<int>::max()})
        return Refuse(NoData);
    SceneSource source;
    source.plain = std::make_unique<QRTStreamer>(const_cast<void*>(rest), static_cast<int>(size)); // it only reads
    source.plain->SetConversion(format != 1);
    return source;
}

SceneSource SceneSource::FromPlain(const void* bytes, std::size_t size)
{
    if (size == 0)
        return Refuse(NoData);
    const auto* const first = static_cast<const unsigned char*>(bytes);
    // A lone byte of 10 or less passes the check above but leaves size 0 for the other overload,
    // which answers NoData.
    return *first > LastFormat ? Refuse(NotReadable) : FromPlain(*first, first + 1, size - 1);
}

SceneSource SceneSource::FromFile(const char* path, std::uint32_t mode)
{
    constexpr std::uint32_t FacilityMask = 0x1FFF0000, StorageFacility = 0x0FFD0000;
    if (!path)
        return Refuse(NoData);
    QRTStorage* storage = nullptr;
    const HRESULT result = QRTStorage::OpenRootStg(QRTUnicodeString(path), 0, storage);
    if (SUCCEEDED(result))
        return FromStorage(storage, mode);
    // Errors of the storage itself are final and become the status unchanged. The mask drops the
    // severity bit: 0x8FFD0003 & 0x1FFF0000 is 0x0FFD0000. After other failures, except a denied
    // access, the file may still be plain.
    if ((static_cast<std::uint32_t>(result) & FacilityMask) == StorageFacility)
        return Refuse(static_cast<std::uint32_t>(result));
    if (result == QRTStgAccessDenied)
        return Refuse(NoAccess);

    const FileStart start(path);
    if (const std::size_t readable = GetReadableSize(start.GetBytes(), start.GetSize()); readable < start.GetSize()) {
        MallocBytes copy(static_cast<char*>(std::malloc(readable)));
        if (!copy)
            return Refuse(NoAccess);
        std::ranges::copy(start.GetBytes().first(readable), copy.get());
        SceneSource source = FromPlain(copy.get(), readable);
        // Moving the pointer leaves the block where it is, so the address in the streamer stays
        // valid.
        source.bytes = std::move(copy);
        return source;
    }
    char* rest = nullptr;
    int size = 0;
    unsigned char format = 0;
    const bool isPlain = QRTLoadPlainVrxBuffer(path, rest, size, format) == 1;
    // Owns the block before the check, so that a refusal frees it as well.
    MallocBytes bytes(rest);
    if (!isPlain)
        return Refuse(Marshalled);
    SceneSource source = FromPlain(format, rest, size);
    source.bytes = std::move(bytes);
    return source;
}

SceneSource SceneSource::FromFileLightly(const char* path, std::uint32_t mode)
{
    HRESULT result;
    QRTRef<SceneBodies> bodies = SceneBodies::Open(path, result);
    // Without bodies the file is read the full way. `isLight` is set in both cases, on a refused
    // source too.
    SceneSource source = bodies ? FromBytes(bodies->GetFile(), mode) : FromFile(path, mode);
    source.isLight = true;
    source.bodies = std::move(bodies);
    return source;
}

SceneSource SceneSource::FromBytes(const void* bytes, std::size_t size, std::uint32_t mode)
{
    if (!bytes || size == 0)
        return Refuse(NoData);
    QRTILockBytes2* made = nullptr;
    QRTCreateMemILockBytes(const_cast<void*>(bytes), size, made); // they are only read
    const auto memory = QRTRef<QRTILockBytes2>::Take(made);
    QRTStorage* storage = nullptr;
    if (memory && SUCCEEDED(QRTStorage::OpenRootStg(made, 0, storage)))
        return FromStorage(storage, mode);
    // The streamer reads the caller's block itself and `bytes` stays null, so the block must
    // outlive the source.
    return FromPlain(bytes, size);
}

SceneSource SceneSource::FromBytes(QRTILockBytes2& bytes, std::uint32_t mode)
{
    if (FAILED(bytes.Open(0, 1, 0)))
        return Refuse(NoAccess);
    QRTStorage* storage = nullptr;
    if (SUCCEEDED(QRTStorage::OpenRootStg(&bytes, 0, storage)))
        return FromStorage(storage, mode);
    if (FAILED(bytes.Open(0, 1, 0)))
        return Refuse(NoAccess);

    QRTStgElement element;
    if (FAILED(bytes.Stat(element)))
        return Refuse(NotReadable);
    if (element.size == 0)
        return Refuse(NoData);
    std::uint64_t done = 0;
    std::array<std::uint8_t, 256> start;
    if (FAILED(bytes.ReadAt(0, start.data(), start.size(), &done)))
        return Refuse(NotReadable);
    // The 256 bytes cover the 151 that the check wants; first(done) keeps out what a short read
    // left unfilled.
    const std::size_t size = GetReadableSize(std::span(start).first(done), element.size);
    MallocBytes content(static_cast<char*>(std::malloc(size)));
    // A short read is refused, as the streamer would otherwise run into memory that was never
    // filled.
    if (!content || FAILED(bytes.ReadAt(0, content.get(), size, &done)) || done != size)
        return Refuse(NotReadable);
    SceneSource source = FromPlain(content.get(), size);
    source.bytes = std::move(content);
    return source;
}

} // namespace QRTInternal
