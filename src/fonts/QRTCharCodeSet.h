#pragma once

#include <array>
#include <memory>
#include <span>
#include <vector>

/// The distinct characters of texts about to be shown, so that their glyphs are prepared in one go. Up to five need no
/// memory beside the set, which covers the usual short annotation.
class QRTCharCodeSet
{
public:
    void Add(int count, const char16_t* codes);
    int GetCount() const { return _count; }

    /// In the order of their arrival as long as they are few, else ascending. Valid until the set changes or ends.
    std::span<const char16_t> GetCodes();

private:
    using Map = std::array<bool, 65536>;

    int _count = 0;
    std::array<char16_t, 5> _few{};
    std::unique_ptr<Map> _map; // takes over from `_few`
    std::vector<char16_t> _codes;
};
using QRTGlyphCodeSet = QRTCharCodeSet;
