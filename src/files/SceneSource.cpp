#include "files/SceneSource.h"

#include "files/QRTSceneServices.h"
#include "settings/QRTVisBaseEnv.h"
#include "system/QRTILockBytes2.h"
#include "system/QRTRef.h"
#include "system/QRTStorage.h"

#include <cstdio>
#include <limits>

namespace QRTInternal {

SceneSource SceneSource::Refuse(std::uint32_t status)
{
    SceneSource source;
    source.status = status;
    return source;
}

SceneSource SceneSource::FromStorage(QRTStorage* storage, std::uint32_t mode)
{
    SceneSource source;
    source.main = std::make_unique<QRTVRXContainer>("MAIN", storage, mode | QRTVrxRead);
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
    if ((static_cast<std::uint32_t>(result) & FacilityMask) == StorageFacility)
        return Refuse(static_cast<std::uint32_t>(result));
    if (result == QRTStgAccessDenied)
        return Refuse(NoAccess);

    char* rest = nullptr;
    int size = 0;
    unsigned char format = 0;
    const bool isPlain = QRTLoadPlainVrxBuffer(path, rest, size, format) == 1;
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
    MallocBytes content(static_cast<char*>(std::malloc(element.size)));
    std::uint64_t done = 0;
    if (!content || FAILED(bytes.ReadAt(0, content.get(), element.size, &done)) || done != element.size)
        return Refuse(NotReadable);
    SceneSource source = FromPlain(content.get(), element.size);
    source.bytes = std::move(content);
    return source;
}

} // namespace QRTInternal
