#include "mesh.h"

#include <charconv>
#include <cstdint>
#include <cstring>
#include <fstream>
#include <sstream>
#include <string_view>

namespace {

/// A title of 80 bytes, the number of triangles, and 50 bytes each: a normal, three points, and two bytes for nobody. Some programs
/// write more behind them. Where text stands in place of the number, the file would have to be larger than any.
bool ReadBinaryStl(std::string_view bytes, Triangles& triangles)
{
    constexpr std::size_t Title = 80, Each = 50, Normal = 12;
    std::uint32_t count;
    if (bytes.size() < Title + sizeof count)
        return false;
    std::memcpy(&count, &bytes[Title], sizeof count);
    bytes.remove_prefix(Title + sizeof count);
    if (bytes.size() < Each * count)
        return false;
    for (std::size_t i = 0; i < count; ++i) {
        float points[9];
        std::memcpy(points, &bytes[Each * i + Normal], sizeof points);
        for (int corner = 0; corner < 9; corner += 3)
            triangles.emplace_back(points[corner], points[corner + 1], points[corner + 2]);
    }
    return true;
}

std::string_view TakeWord(std::string_view& line)
{
    line.remove_prefix(std::min(line.size(), line.find_first_not_of(" \t\r")));
    const std::string_view word = line.substr(0, line.find_first_of(" \t\r"));
    line.remove_prefix(word.size());
    return word;
}

template <class Number>
Number TakeNumber(std::string_view& line)
{
    std::string_view word = TakeWord(line);
    if (word.starts_with('+'))
        word.remove_prefix(1);
    Number number{};
    std::from_chars(word.data(), word.data() + word.size(), number); // in every locale
    return number;
}

QRTMathPointf TakePoint(std::string_view& line)
{
    const float x = TakeNumber<float>(line), y = TakeNumber<float>(line), z = TakeNumber<float>(line);
    return {x, y, z};
}

/// Text of either kind: "vertex" is a corner of a triangle, "v" a point, and "f" names those round a polygon, from 1 on or, below
/// 0, from the last one back. None where a "facet" doesn't end: the file was cut off.
Triangles ReadText(std::string_view text)
{
    Triangles triangles, points;
    bool isWhole = true;
    while (!text.empty()) {
        std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(text.size(), line.size() + 1));
        const std::string_view kind = TakeWord(line);
        if (kind == "facet" || kind == "endfacet")
            isWhole = kind == "endfacet";
        else if (kind == "vertex")
            triangles.push_back(TakePoint(line));
        else if (kind == "v")
            points.push_back(TakePoint(line));
        else if (kind == "f") {
            Triangles polygon;
            while (const long number = TakeNumber<long>(line)) {
                const std::size_t place = number > 0 ? number - 1 : points.size() + number;
                if (place < points.size())
                    polygon.push_back(points[place]);
            }
            const Triangles filled = Fill(polygon);
            triangles.insert(triangles.end(), filled.begin(), filled.end());
        }
    }
    triangles.resize(isWhole ? triangles.size() / 3 * 3 : 0);
    return triangles;
}

/// A line that ends with a backslash goes on in the next one.
void JoinLines(std::string& text)
{
    for (const std::string_view end : {"\\\n", "\\\r\n"})
        for (std::size_t at = 0; (at = text.find(end, at)) != std::string::npos;)
            text.replace(at, end.size(), end.size(), ' ');
}

} // namespace

Triangles ReadMesh(const std::string& path)
{
    std::ostringstream content;
    if (!(content << std::ifstream(path, std::ios::binary).rdbuf())) // folders open, but can't be read
        return {};
    std::string bytes = std::move(content).str();
    Triangles triangles;
    if (ReadBinaryStl(bytes, triangles))
        return triangles;
    JoinLines(bytes);
    return ReadText(bytes);
}
