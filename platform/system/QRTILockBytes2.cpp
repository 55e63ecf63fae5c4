/*
 * Offers bytes at offsets through one interface, kept either in a block of memory or in a file.
 * The memory kind enlarges its own block as writes need it, but can't enlarge a block that it was
 * given. The file kind opens its path when it is first needed, for reading at first, and opens it
 * again with both rights for a write or a change of size. The functions at the end create both
 * kinds and take the block out of the memory kind.
 */
#include "system/As.h"
#include "system/LockBytes.h"
#include "system/QRTFiles.h"
#include "system/RunsOutOfMemory.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <thread>
#include <utility>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace QRTInternal {

namespace {

enum ElementKind { BytesKind = 3 };

HRESULT Tell(std::uint64_t* done, std::uint64_t count, HRESULT result = S_OK)
{
    if (done)
        *done = count;
    return result;
}

// pread may deliver less than asked, so this repeats until all is there, the file ends or an error
// comes. It doesn't use the descriptor's file position, which lets two threads read through one
// descriptor.
std::uint64_t ReadPart(int descriptor, std::uint64_t offset, char* data, std::uint64_t size)
{
    std::uint64_t done = 0;
    while (done < size) {
        const ssize_t count = pread(descriptor, data + done, size - done, static_cast<off_t>(offset + done));
        if (count < 0 && errno == EINTR)
            continue;
        if (count <= 0)
            break;
        done += static_cast<std::uint64_t>(count);
    }
    return done;
}

} // namespace

// --- In memory -------------------------------------------------------------------------------------------------------

MemoryLockBytes::MemoryLockBytes(void* block, std::uint64_t size)
    : _block(static_cast<char*>(block)), _size(size), _capacity(size), _isOwn(false)
{}

MemoryLockBytes::~MemoryLockBytes()
{
    if (_isOwn)
        std::free(_block);
}

HRESULT MemoryLockBytes::ReadAt(std::uint64_t offset, void* data, std::uint64_t size, std::uint64_t* done)
{
    // Reading past the end isn't an error: of 10 bytes, a request for 5 at offset 8 gets 2, and
    // one at offset 10 gets 0.
    const std::uint64_t count = offset < _size ? std::min(size, _size - offset) : 0;
    if (count > 0)
        std::memcpy(data, _block + offset, count);
    return Tell(done, count);
}

HRESULT MemoryLockBytes::WriteAt(std::uint64_t offset, const void* data, std::uint64_t size, std::uint64_t* done)
{
    const std::uint64_t end = offset + size;
    // A sum smaller than the offset has overflowed. When the write begins behind the end, SetSize
    // fills the gap with zeros.
    if (end < offset || (end > _size && FAILED(SetSize(end))))
        return Tell(done, 0, E_FAIL);
    if (size > 0)
        std::memcpy(_block + offset, data, size);
    return Tell(done, size);
}

HRESULT MemoryLockBytes::SetSize(std::uint64_t size)
{
    if (size > _capacity) {
        // Growing by half keeps many small writes from moving the block each time: a capacity of
        // 100 becomes 150 for 101 bytes, but 400 for 400.
        const std::uint64_t capacity = std::max(size, _capacity + _capacity / 2);
        // A foreign block must not go to realloc. If realloc fails, the old block and both sizes
        // stay as they were.
        void* const block = _isOwn ? std::realloc(_block, capacity) : nullptr;
        if (!block)
            return E_FAIL;
        _block = static_cast<char*>(block);
        _capacity = capacity;
    }
    // The room behind the end may hold bytes from before a shrinking, or whatever realloc left
    // there.
    if (size > _size)
        std::memset(_block + _size, 0, size - _size);
    _size = size;
    return S_OK;
}

HRESULT MemoryLockBytes::Stat(QRTStgElement& element)
{
    element = {BytesKind, {}, _size};
    return S_OK;
}

char* MemoryLockBytes::Take(std::size_t& size)
{
    size = _size;
    // A request for 0 bytes may yield null, which callers would take for a failure.
    const std::size_t least = std::max<std::size_t>(_size, 1);
    // A foreign block stays where it is, and the caller gets a copy. In both cases the caller ends
    // the result by free.
    if (!_isOwn || !_block) {
        char* const copy = static_cast<char*>(std::malloc(least));
        if (copy && _size > 0)
            std::memcpy(copy, _block, _size);
        return copy;
    }
    // The object is empty afterwards but usable: its destructor frees null, and the next growth
    // starts from null, where realloc acts as malloc.
    _size = _capacity = 0;
    char* const block = std::exchange(_block, nullptr);
    // Gives back the spare capacity. If that fails, the old block is still valid and serves as
    // well.
    void* const exact = std::realloc(block, least);
    return exact ? static_cast<char*>(exact) : block;
}

bool MemoryLockBytes::TakeFrom(MemoryLockBytes& other)
{
    // Swapping is limited to own blocks, since a foreign one must not change its owner. The other
    // object gets the former content in exchange.
    if (!_isOwn || !other._isOwn)
        return false;
    std::swap(_block, other._block);
    std::swap(_size, other._size);
    std::swap(_capacity, other._capacity);
    return true;
}

// --- In a file -------------------------------------------------------------------------------------------------------

bool FileLockBytes::OpenToRead()
{
    if (_descriptor < 0)
        _descriptor = open(_path.c_str(), O_RDONLY | O_CLOEXEC);
    return _descriptor >= 0;
}

bool FileLockBytes::OpenToWrite()
{
    if (_isBorrowed || _canWrite)
        return true;
    // The rights of an open descriptor can't be extended, so one for reading is closed first.
    Close(0);
    _descriptor = open(_path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666);
    return _canWrite = _descriptor >= 0;
}

/// Large reads go to two threads: one alone leaves half of the memory's speed unused.
HRESULT FileLockBytes::ReadAt(std::uint64_t offset, void* data, std::uint64_t size, std::uint64_t* done)
{
    constexpr std::uint64_t Large = 4 << 20;
    if (!OpenToRead())
        return Tell(done, 0, E_FAIL);
    char* const to = static_cast<char*>(data);
    if (size < Large)
        return Tell(done, ReadPart(_descriptor, offset, to, size));
    // An odd size gives its extra byte to the second half, which begins at `half` and has size -
    // half bytes.
    const std::uint64_t half = size / 2;
    std::uint64_t behind = 0;
    const auto readBehind = [&] { behind = ReadPart(_descriptor, offset + half, to + half, size - half); };
    std::thread second;
    const bool isAlone = RunsOutOfMemory([&] { second = std::thread(readBehind); });
    const std::uint64_t before = ReadPart(_descriptor, offset, to, half);
    // Where no second thread could be started, this one reads the second half after the first.
    isAlone ? readBehind() : second.join();
    // The count promises bytes without a gap. With halves of 2 MiB, a first part that stops at 1
    // MiB makes the answer 1 MiB, whatever the second one read.
    return Tell(done, before < half ? before : half + behind);
}

HRESULT FileLockBytes::WriteAt(std::uint64_t offset, const void* data, std::uint64_t size, std::uint64_t* done)
{
    std::uint64_t written = 0;
    // OpenToWrite stands first, so that even a write of 0 bytes makes a missing file.
    while (OpenToWrite() && written < size) {
        const ssize_t count = pwrite(_descriptor, static_cast<const char*>(data) + written, size - written,
                                     static_cast<off_t>(offset + written));
        if (count < 0 && errno == EINTR)
            continue;
        if (count <= 0)
            break;
        written += static_cast<std::uint64_t>(count);
    }
    return Tell(done, written, written == size ? S_OK : E_FAIL);
}

HRESULT FileLockBytes::SetSize(std::uint64_t size)
{
    return OpenToWrite() && ftruncate(_descriptor, static_cast<off_t>(size)) == 0 ? S_OK : E_FAIL;
}

HRESULT FileLockBytes::Flush()
{
    return !_canWrite || fsync(_descriptor) == 0 ? S_OK : E_FAIL;
}

HRESULT FileLockBytes::Stat(QRTStgElement& element)
{
    struct stat state;
    element = {BytesKind, _path.c_str(), 0};
    // A missing file counts as an empty one, with size 0 and without an error.
    if (!OpenToRead())
        return errno == ENOENT ? S_OK : E_FAIL; // nobody has written yet
    if (fstat(_descriptor, &state) != 0)
        return E_FAIL;
    constexpr std::int64_t Second = 1'000'000'000;
    element.size = static_cast<std::uint64_t>(state.st_size);
    // One number in nanoseconds: 2 seconds and 5 nanoseconds give 2000000005.
    element.lastWrite = state.st_mtim.tv_sec * Second + state.st_mtim.tv_nsec;
    return S_OK;
}

HRESULT FileLockBytes::Open(int, int, int, int)
{
    return OpenToRead() ? S_OK : E_FAIL;
}

HRESULT FileLockBytes::Close(int)
{
    // A borrowed descriptor stays open and in use. For an own one, -1 makes the next access open
    // the path again.
    if (_descriptor >= 0 && !_isBorrowed)
        close(std::exchange(_descriptor, -1));
    _canWrite = false;
    return S_OK;
}

} // namespace QRTInternal

using namespace QRTInternal;

HRESULT QRTCreateMemILockBytes(void* block, std::uint64_t size, QRTILockBytes2*& out)
{
    out = block ? new MemoryLockBytes(block, size) : new MemoryLockBytes;
    return S_OK;
}

HRESULT QRTCreateFileILockBytes2(const QRTUnicodeString& path, QRTILockBytes2*& out)
{
    const QRTString text = path.ConvertToString();
    // The empty folder adds nothing here; the call serves to turn each "\" into "/".
    out = !text.IsEmpty() ? new FileLockBytes(QRTMakePath("", text)) : nullptr;
    return out ? S_OK : E_FAIL;
}

HRESULT QRTGetMemFromILockBytes(QRTILockBytes2* bytes, void*& block, std::size_t& size)
{
    block = nullptr;
    size = 0;
    // For bytes of another kind the block stays null, and the answer is a failure.
    if (auto* const memory = As<MemoryLockBytes>(bytes))
        block = memory->Take(size);
    return block ? S_OK : E_FAIL;
}
