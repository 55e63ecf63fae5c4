#pragma once

#include <atomic>
#include <cstdint>

namespace QRTInternal {

/// The number of what a primitive keeps on the graphics card, and whether the data is there alone. It is set when the
/// primitive is drawn, while the next frame may be culled already.
class CardStorage
{
public:
    static constexpr std::uint32_t NoNumber = 0x7FFFFFFF; ///< 0 means the same

    constexpr CardStorage(std::uint32_t number = 0) : _word(number) {}
    CardStorage(const CardStorage&) {} ///< a copy has nothing there yet
    CardStorage& operator=(const CardStorage&) { return *this; }

    std::uint32_t GetNumber() const { return _word.load(std::memory_order_relaxed) & NoNumber; }
    void SetNumber(std::uint32_t number) { _word = (_word & Alone) | (number & NoNumber); }
    bool IsValid() const { return GetNumber() != 0 && GetNumber() != NoNumber; }
    bool IsAlone() const { return _word.load(std::memory_order_relaxed) & Alone; }
    void SetAlone() { _word |= Alone; }

private:
    static constexpr std::uint32_t Alone = NoNumber + 1; // the top bit

    std::atomic<std::uint32_t> _word = 0;
};

} // namespace QRTInternal
