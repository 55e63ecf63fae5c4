#pragma once

#include <bit>
#include <concepts>
#include <cstdint>

namespace QRTInternal {

/// A number as files keep it, whatever this machine's order of bytes is. A structure of such numbers and single bytes has
/// no gaps: it is the picture of a record.
template <std::unsigned_integral Number, std::endian Order>
class StoredNumber
{
public:
    constexpr StoredNumber(Number number = 0)
    {
        for (int i = 0; i < Size; ++i)
            _bytes[PlaceOf(i)] = static_cast<std::uint8_t>(number >> 8 * i);
    }
    constexpr operator Number() const { return Read(_bytes); }

    static constexpr Number Read(const std::uint8_t* bytes)
    {
        Number number = 0;
        for (int i = 0; i < Size; ++i)
            number = static_cast<Number>(number | Number{bytes[PlaceOf(i)]} << 8 * i);
        return number;
    }

private:
    static constexpr int Size = sizeof(Number);
    static constexpr int PlaceOf(int byte)
    {
        return Order == std::endian::little ? byte : Size - 1 - byte;
    } // 0: lowest

    std::uint8_t _bytes[Size];
};

using Little16 = StoredNumber<std::uint16_t, std::endian::little>;
using Little32 = StoredNumber<std::uint32_t, std::endian::little>;
using Little64 = StoredNumber<std::uint64_t, std::endian::little>;
using Big16 = StoredNumber<std::uint16_t, std::endian::big>;
using Big32 = StoredNumber<std::uint32_t, std::endian::big>;

} // namespace QRTInternal
