#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

/// Big-endian bytes, written one value after the other.
class FontWriter
{
public:
    FontWriter& U8(int value) { return Put(value, 1); }
    FontWriter& U16(int value) { return Put(value, 2); }
    FontWriter& U32(std::int64_t value) { return Put(value, 4); }
    FontWriter& Text(const std::string& text)
    {
        bytes += text;
        return *this;
    }
    template <class... Values>
    FontWriter& U16s(Values... values)
    {
        (U16(values), ...);
        return *this;
    }
    FontWriter& Zeros(int count) { return Text(std::string(count, 0)); }
    operator const std::string&() const { return bytes; }

    std::string bytes;

private:
    FontWriter& Put(std::int64_t value, int size)
    {
        for (int i = size - 1; i >= 0; --i)
            bytes += static_cast<char>(value >> 8 * i);
        return *this;
    }
};

/// An sfnt file made of the given tables. `start` is where it will stand in a larger file.
inline std::string MakeSfnt(const std::vector<std::pair<std::string, std::string>>& tables, std::size_t start = 0)
{
    FontWriter file;
    file.U32(0x10000).U16s(static_cast<int>(tables.size()), 0, 0, 0);
    std::size_t offset = start + 12 + 16 * tables.size();
    for (const auto& [tag, content] : tables) {
        file.Text(tag).U32(0).U32(offset).U32(content.size());
        offset += content.size();
    }
    for (const auto& [tag, content] : tables)
        file.Text(content);
    return file;
}

/// A character map of one subtable for the Windows platform; each segment: first and last character, delta, offset.
inline std::string MakeCharacterMap(int encoding, const std::vector<std::array<int, 4>>& segments,
                                    const std::vector<int>& glyphs = {})
{
    const int count = static_cast<int>(segments.size());
    FontWriter map;
    map.U16s(0, 1, 3, encoding).U32(12);
    map.U16s(4, 16 + 8 * count + 2 * static_cast<int>(glyphs.size()), 0, 2 * count, 0, 0, 0);
    for (const auto& segment : segments)
        map.U16(segment[1]);
    map.U16(0);
    for (int field : {0, 2, 3})
        for (const auto& segment : segments)
            map.U16(segment[field]);
    for (int glyph : glyphs)
        map.U16(glyph);
    return map;
}
