#pragma once

namespace QRTInternal {

/// Glyph programs and the dictionaries of compact fonts write small numbers in one byte or two, and these begin so.
constexpr bool IsCharstringNumber(int first)
{
    return first >= 32 && first <= 254;
}

/// The number that begins with this byte; `takeByte` gives the one after it where it has two.
template <class TakeByte>
constexpr int ReadCharstringNumber(int first, TakeByte takeByte)
{
    constexpr int Zero = 139, FirstPositive = 247, FirstNegative = 251, LongerThanOneByte = 108;
    if (first < FirstPositive)
        return first - Zero;
    if (first < FirstNegative)
        return (first - FirstPositive) * 256 + takeByte() + LongerThanOneByte;
    return -(first - FirstNegative) * 256 - takeByte() - LongerThanOneByte;
}

} // namespace QRTInternal
