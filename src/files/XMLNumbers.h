#pragma once

#include <algorithm>
#include <charconv>
#include <string_view>

namespace QRTInternal {

/// Reads the number at the begin of a text, behind white space, and answers where it ends; null: there is none, and the value
/// is 0. Other programs write plus signs.
template <class Number>
const char* ReadNumber(std::string_view text, Number& value)
{
    value = 0;
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n\v\f"), text.size()));
    if (text.starts_with('+'))
        text.remove_prefix(1);
    const auto [next, failure] = std::from_chars(text.data(), text.data() + text.size(), value);
    return failure == std::errc() ? next : nullptr;
}

} // namespace QRTInternal
