/*
 * Writes small PostScript fonts into strings, so that tests can read fonts whose content they know
 * exactly. Type1Text encrypts each charstring, puts them into the private part and encrypts that
 * part again, then wraps it as binary, hexadecimal or segmented data. CIDText gathers its glyph
 * map, charstrings and subroutines in one block of data and states their offsets in the readable
 * text before it. Tests change the public fields first and then call one of the const methods,
 * which build the result anew.
 */
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

// PostScript fonts of a test's own.

using Program = std::vector<int>; ///< bytes of a charstring

// Each byte is combined with the key's upper half, and the encrypted byte then changes the key. A
// byte thus depends on those before it, so text has to be encrypted in one call. With the key
// 55665 (0xD971), "x" (0x78) becomes 0x78 ^ 0xD9 = 0xA1.
inline std::string Encrypt(const std::string& text, unsigned key)
{
    std::string result;
    for (const char c : text) {
        const auto cipher = static_cast<std::uint8_t>(static_cast<std::uint8_t>(c) ^ key >> 8);
        key = ((cipher + key) * 52845 + 22719) & 0xFFFF;
        result += static_cast<char>(cipher);
    }
    return result;
}

/// `leading` bytes only vary the encryption; below 0 there is none.
inline std::string EncryptProgram(const Program& program, int leading = 4)
{
    // Without the limit a negative count would convert to a huge size.
    std::string bytes(std::max(leading, 0), 'x');
    for (const int byte : program)
        bytes += static_cast<char>(byte);
    return leading < 0 ? bytes : Encrypt(bytes, 4330);
}

struct Type1Text
{
    std::string header = "/FullName (Sample Bold) readonly def\n/FamilyName (Sample) readonly def\n/Weight (Bold) def\n"
                         "/FontName /Sample-Bold def\n/FontMatrix [0.001 0 0 0.001 0 0] readonly def\n"
                         "/FontBBox {-10 -200 900 800} readonly def\n/UnderlinePosition -100 def\n"
                         "/UnderlineThickness 50 def\n/Encoding StandardEncoding def\n";
    // Goes into the encrypted part, unlike `header`, which stays readable.
    std::string hints = "/BlueValues [-10 0 700 710 ] def\n/OtherBlues [-210 -200 ] def\n/StdVW [84 ] def\n";
    std::vector<Program> subroutines;
    std::vector<std::pair<std::string, Program>> glyphs;

    /// What the font encrypts.
    std::string MakePlainPrograms() const
    {
        // The four x are the leading bytes that a reader drops after decrypting.
        std::string text = "xxxxdup /Private 8 dict dup begin\n" + hints;
        text += "/Subrs " + std::to_string(subroutines.size()) + " array\n";
        for (std::size_t i = 0; i < subroutines.size(); ++i) {
            // The length written below is that of the encrypted program with its four leading
            // bytes, so a program of 5 bytes is announced as 9.
            const std::string program = EncryptProgram(subroutines[i]);
            text += "dup " + std::to_string(i) + " " + std::to_string(program.size()) + " RD " + program + " NP\n";
        }
        text += "ND\n2 index /CharStrings " + std::to_string(glyphs.size()) + " dict dup begin\n";
        for (const auto& [name, content] : glyphs) {
            const std::string program = EncryptProgram(content);
            text += "/" + name + " " + std::to_string(program.size()) + " RD " + program + " ND\n";
        }
        return text + "end\nend\nreadonly put\n";
    }
    std::string MakePrograms() const { return Encrypt(MakePlainPrograms(), 55665); }

    std::string MakeBinary() const { return "%!PS\n" + header + "currentfile eexec\n" + MakePrograms(); }
    std::string MakeHexadecimal() const
    {
        std::string text = "%!PS\n" + header + "currentfile eexec\n";
        for (const char c : MakePrograms()) {
            constexpr char Digits[] = "0123456789abcdef";
            // A char may be negative, and shifting it would give a negative index, hence the cast.
            // The mask with 15 below removes the sign bits by itself.
            text += Digits[static_cast<std::uint8_t>(c) >> 4];
            if (text.size() % 7 == 0)
                text += "\r\n"; // also between the digits of a byte
            text += Digits[c & 15];
        }
        return text;
    }
    std::string MakeSegments() const
    {
        // A segment is the byte 0x80, its type, the length in four bytes with the lowest first,
        // and the content. A length of 300 is written as 2C 01 00 00.
        const auto segment = [](char type, const std::string& content) {
            std::string text = {'\x80', type};
            for (int shift = 0; shift < 32; shift += 8)
                text += static_cast<char>(content.size() >> shift);
            return text + content;
        };
        const std::string programs = MakePrograms();
        // The encrypted part is split after 100 bytes, so a reader has to join segments of the
        // same type before decrypting. `substr` throws if that part is shorter than 100 bytes.
        return segment(1, "%!PS\n" + header + "currentfile eexec\n") + segment(2, programs.substr(0, 100)) +
               segment(2, programs.substr(100)) + segment(1, std::string(64, '0')) + "\x80\x03";
    }
};

/// `characters`: lines such as "C 65 ; WX 500 ; N A ; B 0 0 500 700 ;".
inline std::string MakeMetricFile(const std::string& characters, const std::string& items = "CapHeight 700\n")
{
    // The 9 is fixed and does not follow the number of lines in `characters`.
    return "StartFontMetrics 2.0\n" + items + "StartCharMetrics 9\n" + characters + "EndCharMetrics\nEndFontMetrics\n";
}

/// A CID-keyed font with one font dictionary for each entry of `leadingBytes`; glyphs are numbered as they come.
struct CIDText
{
    struct Glyph
    {
        // Index into `leadingBytes`; Make throws for a glyph with a program whose index has no
        // entry there.
        int dictionary;
        Program program; // none: no outline
    };

    std::string header =
        "/CIDFontName /Sample-Bold def\n/CIDSystemInfo 3 dict dup begin\n /Registry (Adobe) def\n"
        " /Ordering (Sample1) def\n /Supplement 0 def\nend def\n/FontBBox [-100 -250 1100 900] def\n"
        "/FontInfo 2 dict dup begin\n/Notice () def\n/FullName (Sample East Bold) readonly def\nend def\n";
    std::vector<int> leadingBytes = {4};
    // Runs parallel to `leadingBytes`: a test that adds a font dictionary there must add a list
    // here too, even an empty one.
    std::vector<std::vector<Program>> subroutines = {{}};
    std::vector<Glyph> glyphs;

    std::string Make(bool isHexadecimal = false) const
    {
        std::string map, programs, dictionaries;
        // Writes `value` in `count` bytes, highest first: 300 in three bytes is 00 01 2C. Higher
        // bytes that do not fit are dropped.
        const auto number = [](std::size_t value, int count) {
            std::string bytes;
            while (count-- > 0)
                bytes += static_cast<char>(value >> 8 * count);
            return bytes;
        };
        // An entry has one byte for the dictionary and three for the offset. There is one entry
        // more than glyphs, so two glyphs need 12 bytes and the first program starts at 12.
        const std::size_t mapSize = 4 * (glyphs.size() + 1);
        for (const Glyph& glyph : glyphs) {
            // The offset is taken before the program is added. A glyph without a program therefore
            // shares its offset with the next entry, which makes its length 0.
            map += number(glyph.dictionary, 1) + number(mapSize + programs.size(), 3);
            if (!glyph.program.empty())
                programs += EncryptProgram(glyph.program, leadingBytes.at(glyph.dictionary));
        }
        // The closing entry marks where the last program ends.
        map += number(0, 1) + number(mapSize + programs.size(), 3);
        std::string data = map + programs;
        for (std::size_t i = 0; i < leadingBytes.size(); ++i) {
            std::string offsets, bodies;
            // The subroutines follow their own offsets of two bytes each, again with a closing
            // one: three subroutines at 100 have their first body at 108.
            const std::size_t start = data.size() + 2 * (subroutines[i].size() + 1);
            for (const Program& program : subroutines[i]) {
                offsets += number(start + bodies.size(), 2);
                bodies += EncryptProgram(program, leadingBytes[i]);
            }
            offsets += number(start + bodies.size(), 2);
            // `data` must not have grown yet, since its size is the place where this dictionary's
            // offsets will begin.
            dictionaries += "dup " + std::to_string(i) + "\n14 dict begin\n/FontMatrix [ 0.001 0 0 0.001 0 0 ] def\n" +
                            "/Private 5 dict dup begin\n/SubrMapOffset " + std::to_string(data.size()) +
                            " def\n/SDBytes 2 def\n/SubrCount " + std::to_string(subroutines[i].size()) +
                            " def\n/lenIV " + std::to_string(leadingBytes[i]) + " def\nend def\ncurrentdict end\nput\n";
            data += offsets + bodies;
        }
        std::string text = "%!PS\n" + header + "/CIDMapOffset 0 def\n/FDBytes 1 def\n/GDBytes 3 def\n/CIDCount " +
                           std::to_string(glyphs.size()) + " def\n/FDArray " + std::to_string(leadingBytes.size()) +
                           " array\n" + dictionaries + "def\n";
        if (!isHexadecimal)
            return text + "(Binary) " + std::to_string(data.size()) + " StartData " + data;
        // The length counts two digits for each byte but not the line breaks that follow them.
        text += "(Hex) " + std::to_string(2 * data.size()) + " StartData ";
        for (const char c : data)
            text += {"0123456789ABCDEF"[static_cast<std::uint8_t>(c) >> 4], "0123456789ABCDEF"[c & 15], '\n'};
        return text;
    }
};
