#pragma once

#include <algorithm>
#include <string>

/// What both text classes do alike; `Text` is std::string or std::u16string.
namespace QRTInternal {

template <class Text>
int Search(const Text& text, const Text& what, int from)
{
    const std::size_t found = text.find(what, static_cast<std::size_t>(std::max(from, 0)));
    return found == Text::npos ? -1 : static_cast<int>(found);
}

template <class Text>
Text Piece(const Text& text, int from, int count)
{
    const std::size_t start = static_cast<std::size_t>(std::max(from, 0));
    if (start >= text.size() || count == 0)
        return {};
    return text.substr(start, count < 0 ? Text::npos : static_cast<std::size_t>(count));
}

/// In one pass: what the replacement brings in is not searched again.
template <class Text>
int ReplaceAll(Text& text, const Text& what, const Text& with)
{
    if (what.empty())
        return 0;
    Text result;
    int replaced = 0;
    std::size_t from = 0;
    for (std::size_t found; (found = text.find(what, from)) != Text::npos; from = found + what.size(), ++replaced)
        result.append(text, from, found - from).append(with);
    if (replaced)
        text = result.append(text, from, Text::npos);
    return replaced;
}

} // namespace QRTInternal
