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

/// What a small font of squares says about itself.
struct SmallFont
{
    std::string family = "Small";
    int first = 'A', last = 'Z'; ///< its characters
    int weight = 400;
    int width = 1000; ///< of every glyph
    int italicAngle = 0;
    std::size_t start = 0;                                      ///< in its file
    bool isSymbol = false;                                      ///< its characters are symbols with codes of their own
    std::vector<std::pair<std::string, std::string>> more = {}; ///< tables
};

/// A font whose glyphs are squares from 0 to 700, with an em of 1000.
inline std::string MakeFont(const SmallFont& font)
{
    const int glyphs = font.last - font.first + 2; // with the one for missing characters
    const std::string square = FontWriter()
                                   .U16s(1, 0, 0, 700, 700, 3, 0)
                                   .Text(std::string(4, 1)) // points on the outline, whole coordinates
                                   .U16s(0, 0, 700, 0, 0, 700, 0, -700)
                                   .Zeros(2);
    FontWriter metrics, places, outlines, name;
    for (int i = 0; i < glyphs; ++i) {
        places.U32(outlines.bytes.size());
        outlines.Text(square);
    }
    places.U32(outlines.bytes.size());
    metrics.U16s(font.width, 0).Zeros(2 * (glyphs - 1));

    FontWriter texts;
    name.U16s(0, 3, 6 + 3 * 12);
    for (int identifier : {1, 4, 6}) {
        const std::size_t begin = texts.bytes.size();
        for (char c : font.family)
            texts.U16(c);
        name.U16s(3, 1, 0x409, identifier, static_cast<int>(texts.bytes.size() - begin), static_cast<int>(begin));
    }
    name.Text(texts);

    const int delta = 1 - font.first;
    std::vector<std::pair<std::string, std::string>> tables = {
        {"OS/2",
         FontWriter().U16s(0, 600, font.weight, 5).Zeros(54).U16s(0, font.first, font.last).Zeros(6).U16s(800, 200)},
        {"cmap", MakeCharacterMap(!font.isSymbol, {{{font.first, font.last, delta, 0}}, {{0xFFFF, 0xFFFF, 1, 0}}})},
        {"glyf", outlines},
        {"head", FontWriter().Zeros(18).U16(1000).Zeros(30).U16s(1, 0)},
        {"hhea", FontWriter().Zeros(4).U16s(800, -200, 0).Zeros(24).U16(1)},
        {"hmtx", metrics},
        {"loca", places},
        {"maxp", FontWriter().U32(0x10000).U16(glyphs).Zeros(26)},
        {"name", name},
        {"post", FontWriter().U32(0x30000).U16s(font.italicAngle, 0, 0, 0).Zeros(20)}};
    tables.insert(tables.end(), font.more.begin(), font.more.end());
    return MakeSfnt(tables, font.start);
}

/// A collection of small fonts.
inline std::string MakeCollection(std::vector<SmallFont> fonts)
{
    FontWriter header;
    header.Text("ttcf").U32(0x10000).U32(fonts.size());
    std::string faces;
    for (SmallFont& font : fonts) {
        font.start = 12 + 4 * fonts.size() + faces.size();
        header.U32(font.start);
        faces += MakeFont(font);
    }
    return header.bytes + faces;
}
