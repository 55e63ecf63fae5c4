/*
 * Offers the same calls for bytes in memory and bytes in a file: reading and writing at an offset,
 * resizing, flushing and closing. Either class may work on something that belongs to the caller,
 * and a flag in each records that. Copying is forbidden, since two objects would then hold the
 * same block or descriptor.
 */
#pragma once

#include "system/QRTILockBytes2.h"

#include <string>

namespace QRTInternal {

/// In memory: an own block that grows, or a caller's.
class MemoryLockBytes : public QRTILockBytes2
{
    QRTDeclareClass(MemoryLockBytes, QRTILockBytes2)
public:
    MemoryLockBytes() = default;
    MemoryLockBytes(void* block, std::uint64_t size);
    MemoryLockBytes(const MemoryLockBytes&) = delete;
    MemoryLockBytes& operator=(const MemoryLockBytes&) = delete;
    ~MemoryLockBytes() override;

    HRESULT ReadAt(std::uint64_t offset, void* data, std::uint64_t size, std::uint64_t* done) override;
    HRESULT WriteAt(std::uint64_t offset, const void* data, std::uint64_t size, std::uint64_t* done) override;
    HRESULT SetSize(std::uint64_t size) override;
    HRESULT Flush() override { return S_OK; }
    HRESULT Stat(QRTStgElement& element) override;
    // The four arguments are ignored. A default object has size 0 and so answers E_FAIL until it
    // has got some bytes.
    HRESULT Open(int, int, int, int) override { return _size > 0 ? S_OK : E_FAIL; }
    // Leaves block and size as they are, so a later Open gives the same answer as before.
    HRESULT Close(int) override { return S_OK; }

    char* Take(std::size_t& size); ///< null: no memory
    bool TakeFrom(MemoryLockBytes& other);

private:
    char* _block = nullptr; // from malloc when it is own
    std::uint64_t _size = 0, _capacity = 0;
    bool _isOwn = true;
};

/// In a file, which is held by its descriptor: another one may take its place meanwhile.
class FileLockBytes : public QRTILockBytes2
{
    QRTDeclareClass(FileLockBytes, QRTILockBytes2)
public:
    // Keeps the path without touching the file; the descriptor stays -1 for now.
    explicit FileLockBytes(std::string path) : _path(std::move(path)) {}
    explicit FileLockBytes(int descriptor) : _descriptor(descriptor), _isBorrowed(true) {} ///< stays the caller's
    FileLockBytes(const FileLockBytes&) = delete;
    FileLockBytes& operator=(const FileLockBytes&) = delete;
    // A call from a destructor doesn't reach overrides of derived classes, so it is this class's
    // Close that runs.
    ~FileLockBytes() override { Close(0); }

    HRESULT ReadAt(std::uint64_t offset, void* data, std::uint64_t size, std::uint64_t* done) override;
    HRESULT WriteAt(std::uint64_t offset, const void* data, std::uint64_t size, std::uint64_t* done) override;
    HRESULT SetSize(std::uint64_t size) override;
    HRESULT Flush() override;
    HRESULT Stat(QRTStgElement& element) override;
    HRESULT Open(int, int, int, int) override;
    HRESULT Close(int) override;

    const std::string& GetPath() const { return _path; }

private:
    bool OpenToRead();
    bool OpenToWrite();

    std::string _path;
    int _descriptor = -1;
    bool _isBorrowed = false, _canWrite = false;
};

} // namespace QRTInternal
