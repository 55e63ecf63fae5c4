#pragma once

#include "system/StoredNumber.h"

#include <cstddef>
#include <cstdint>
#include <span>

namespace QRTInternal {

/// A stretch of a font file, whose numbers are big-endian. Whatever lies outside reads as 0 and a part is cut to what is
/// there, so a damaged font leads nowhere; who must tell a missing value from a 0 asks `Has` first.
class FontBytes
{
public:
    constexpr FontBytes() = default;
    constexpr FontBytes(const std::uint8_t* data, std::size_t size) : _data(data), _size(size) {}
    constexpr explicit FontBytes(std::span<const std::uint8_t> bytes) : _data(bytes.data()), _size(bytes.size()) {}

    const std::uint8_t* Data() const { return _data; }
    std::size_t Size() const { return _size; }
    bool IsEmpty() const { return _size == 0; }
    bool Has(std::uint64_t offset, std::uint64_t count) const { return offset <= _size && count <= _size - offset; }

    std::uint8_t U8(std::uint64_t offset) const { return offset < _size ? _data[offset] : 0; }
    std::uint16_t U16(std::uint64_t offset) const { return Has(offset, 2) ? Big16::Read(_data + offset) : 0; }
    std::int16_t S16(std::uint64_t offset) const { return static_cast<std::int16_t>(U16(offset)); }
    std::uint32_t U32(std::uint64_t offset) const { return Has(offset, 4) ? Big32::Read(_data + offset) : 0; }
    /// An unsigned number of up to four bytes, where the font tells how many.
    std::uint32_t Number(std::uint64_t offset, int size) const
    {
        std::uint32_t number = 0;
        for (int i = 0; i < size; ++i)
            number = number << 8 | U8(offset + i);
        return number;
    }
    std::int32_t S32(std::uint64_t offset) const { return static_cast<std::int32_t>(U32(offset)); }

    FontBytes From(std::uint64_t offset) const { return Part(offset, _size); }
    FontBytes Part(std::uint64_t offset, std::uint64_t count) const
    {
        if (offset >= _size)
            return {};
        const std::uint64_t left = _size - offset;
        return {_data + offset, static_cast<std::size_t>(count < left ? count : left)};
    }

private:
    const std::uint8_t* _data = nullptr;
    std::size_t _size = 0;
};

} // namespace QRTInternal
