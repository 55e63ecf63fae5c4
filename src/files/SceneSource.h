#pragma once

#include "files/QRTVRXContainer.h"
#include "files/SceneBodies.h"
#include "streams/QRTStreamer.h"

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <memory>

class QRTILockBytes2;

namespace QRTInternal {

struct Free
{
    void operator()(void* block) const { std::free(block); }
};
using MallocBytes = std::unique_ptr<char[], Free>;

/// A scene file before anything in it is understood: a tree of containers, or one plain stream.
struct SceneSource
{
    /// Those of the storages count too.
    enum Status : std::uint32_t {
        Open = 0,
        NoAccess = 1,
        NotReadable = 2,
        NoContainer = 3,
        NoData = 17,
        Marshalled = ~0u ///< a file of the oldest kind, or none at all
    };

    static constexpr unsigned char LastFormat = 10; ///< first byte of a plain stream; 1: this machine's byte order
    static constexpr int ReservedBytes = 100;       ///< before what a plain stream says of itself

    static SceneSource FromFile(const char* path, std::uint32_t mode);
    static SceneSource FromFileLightly(const char* path, std::uint32_t mode); ///< keeps it open for `bodies`
    static SceneSource FromBytes(const void* bytes, std::size_t size, std::uint32_t mode); ///< which stay the caller's
    static SceneSource FromBytes(QRTILockBytes2& bytes, std::uint32_t mode);

    std::uint32_t status = Open;
    bool isLight = false;       // the scene comes with a rep that stands for the file
    QRTRef<SceneBodies> bodies; // null: they are read with the scene
    std::unique_ptr<QRTVRXContainer> main;
    MallocBytes bytes;                  // `plain` reads them
    std::unique_ptr<QRTStreamer> plain; // behind the first byte

private:
    static SceneSource Refuse(std::uint32_t status);
    static SceneSource FromStorage(QRTStorage* storage, std::uint32_t mode);
    static SceneSource FromPlain(const void* bytes, std::size_t size);
    static SceneSource FromPlain(unsigned char format, const void* rest, std::size_t size);
};

} // namespace QRTInternal
