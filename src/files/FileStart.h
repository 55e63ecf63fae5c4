#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

namespace QRTInternal {

/// The first bytes of a file, which tell what it is.
class FileStart
{
public:
    explicit FileStart(const char* path);

    bool IsOpen() const { return _isOpen; } ///< also an empty file, but no folder or device
    std::span<const std::uint8_t> GetBytes() const
    {
        return std::span(_bytes).first(_count);
    }                                             ///< empty: none can be read
    std::size_t GetSize() const { return _size; } ///< of the whole file

private:
    std::array<std::uint8_t, 256> _bytes;
    std::size_t _count = 0, _size = 0;
    bool _isOpen = false;
};

} // namespace QRTInternal
