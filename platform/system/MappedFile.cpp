/*
 * Shows the bytes of a regular file through a read-only mapping, or through a vector when a copy
 * is wanted or the stream has no descriptor. The constructors and Copy lead to Map, which sets the
 * span and the open flag.
 */
#include "system/MappedFile.h"
#include "system/File.h"
#include "system/QRTFiles.h"

#include <sys/mman.h>
#include <sys/stat.h>
#include <utility>

namespace QRTInternal {

namespace {

std::vector<std::uint8_t> ReadStream(std::FILE* file)
{
    constexpr std::size_t BlockSize = 0x10000;
    std::vector<std::uint8_t> bytes;
    std::rewind(file);
    // A short block ends the loop: 70000 bytes come as 65536 and 4464, while exactly 65536 need a
    // second round that reads 0.
    for (std::size_t count = BlockSize, size = 0; count == BlockSize; size += count) {
        bytes.resize(size + BlockSize);
        count = std::fread(bytes.data() + size, 1, BlockSize, file);
        bytes.resize(size + count);
    }
    return bytes;
}

} // namespace

MappedFile::MappedFile(const char* path)
{
    if (const File file(QRTOpenFile(path, "rb")); file)
        Map(file.get());
}

MappedFile::MappedFile(std::FILE* file)
{
    if (file)
        Map(file);
}

MappedFile MappedFile::Copy(const char* path)
{
    MappedFile copy;
    if (const File file(QRTOpenFile(path, "rb")); file)
        copy.Map(file.get(), true);
    return copy;
}

MappedFile::~MappedFile()
{
    // Bytes with an empty _read came from mmap; copied ones go with the vector.
    if (!_bytes.empty() && _read.empty())
        munmap(const_cast<std::uint8_t*>(_bytes.data()), _bytes.size());
}

void MappedFile::Map(std::FILE* file, bool copies)
{
    struct stat info;
    const int descriptor = fileno(file);
    _isOpen = descriptor < 0 || (fstat(descriptor, &info) == 0 && S_ISREG(info.st_mode)); // a device may have no end
    if (!_isOpen)
        return;
    if (copies || descriptor < 0) {
        _read = ReadStream(file);
        _bytes = _read;
        return;
    }
    const auto size = static_cast<std::size_t>(info.st_size);
    // mmap refuses a length of 0, so an empty file skips it and still counts as open below.
    void* const bytes = size ? mmap(nullptr, size, PROT_READ, MAP_PRIVATE, descriptor, 0) : MAP_FAILED;
    if (bytes != MAP_FAILED)
        _bytes = {static_cast<const std::uint8_t*>(bytes), size};
    else
        _isOpen = size == 0;
}

void MappedFile::Swap(MappedFile& other) noexcept
{
    std::swap(_bytes, other._bytes);
    // Swapped vectors keep their elements in place, so a span into _read stays valid.
    std::swap(_read, other._read);
    std::swap(_isOpen, other._isOpen);
}

} // namespace QRTInternal
