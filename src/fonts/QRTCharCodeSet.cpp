/*
 * Gathers distinct character codes, first in a small array and, once a call to Add might overflow
 * it, in a flag table for all 65536 codes, from which GetCodes rebuilds its list.
 */
#include "fonts/QRTCharCodeSet.h"

#include <algorithm>

void QRTCharCodeSet::Add(int count, const char16_t* codes)
{
    // Repeats count here too: three codes held plus three repeats make 6 > 5, so the table takes
    // over.
    const bool fits = _count + std::max(count, 0) <= static_cast<int>(_few.size());
    if (!_map && !fits) {
        _map = std::make_unique<Map>();
        for (int i = 0; i < _count; ++i)
            (*_map)[_few[i]] = true;
    }
    for (int i = 0; i < count; ++i) {
        const char16_t code = codes[i];
        if (_map) {
            _count += !(*_map)[code];
            (*_map)[code] = true;
        } else if (std::find(_few.begin(), _few.begin() + _count, code) == _few.begin() + _count)
            _few[_count++] = code;
    }
}

std::span<const char16_t> QRTCharCodeSet::GetCodes()
{
    if (!_map)
        return {_few.data(), static_cast<std::size_t>(_count)};
    _codes.clear();
    for (int code = 0; code < static_cast<int>(_map->size()); ++code)
        if ((*_map)[code])
            _codes.push_back(static_cast<char16_t>(code));
    return _codes;
}
