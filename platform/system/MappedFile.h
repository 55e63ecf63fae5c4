#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <span>
#include <vector>

namespace QRTInternal {

/// The bytes of a file that the system reads when somebody looks at them, so that opening a large one costs nothing.
/// A file that is replaced meanwhile keeps its old bytes here; one that somebody shortens in place must not be looked at. Who keeps
/// one for long takes a copy.
class MappedFile
{
public:
    MappedFile() = default;
    explicit MappedFile(const char* path);
    explicit MappedFile(std::FILE* file); ///< may be closed afterwards; a stream in memory is copied
    static MappedFile Copy(const char* path);
    MappedFile(MappedFile&& other) noexcept { Swap(other); }
    MappedFile& operator=(MappedFile&& other) noexcept
    {
        Swap(other);
        return *this;
    }
    ~MappedFile();

    bool IsOpen() const { return _isOpen; } ///< also an empty file
    std::span<const std::uint8_t> GetBytes() const { return _bytes; }

private:
    void Map(std::FILE* file, bool copies = false);
    void Swap(MappedFile& other) noexcept;

    std::span<const std::uint8_t> _bytes;
    std::vector<std::uint8_t> _read; // of a stream
    bool _isOpen = false;
};

} // namespace QRTInternal
