#pragma once

#include "fonts/QRTOutlineGlyph.h"
#include "fonts/postscript/QRTBitmapGlyph.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

class QRTPostScriptFont;

/// What the programs of a font's glyphs share: the subroutines that they call, and the matrix from their units to
/// thousandths of the em.
struct PostScriptProgramContext
{
    struct Matrix
    {
        float a = 1, b = 0, c = 0, d = 1; ///< x' = a x + c y, y' = b x + d y
    };

    std::span<const std::vector<std::uint8_t>> subroutines; ///< an empty one does not exist
    Matrix matrix;
};

/// A glyph of a Type 1 or CID-keyed font, drawn by a Type 1 charstring.
class QRTPostScriptGlyph : public QRTOutlineGlyph
{
public:
    /// `encodingByte`: its code in the font's own encoding. `dictionary`: of a CID-keyed font, whose subroutines it uses.
    QRTPostScriptGlyph(char16_t code, std::string name, std::uint8_t encodingByte,
                       std::span<const std::uint8_t> program, QRTPostScriptFont& font, int dictionary = 0)
        : QRTOutlineGlyph(program),
          _code(code),
          _encodingByte(encodingByte),
          _name(std::move(name)),
          _font(&font),
          _dictionary(dictionary)
    {}

    char16_t GetCode() const { return _code; }
    std::uint8_t GetEncodingByte() const { return _encodingByte; }
    const std::string& GetName() const { return _name; }
    QRTPostScriptFont& GetFont() const { return *_font; }
    int GetDictionary() const { return _dictionary; }
    std::span<const std::uint8_t> GetProgram() const { return _program; }

    /// A faulty program is reported and shows what it drew before its fault.
    void Tessellate(QRTOutlineFont* font, Quality quality, bool growsFont) override;

    /// Pictures of the glyph turned by an angle in degrees, large and small ones.
    struct Pictures
    {
        float angle = 0;
        QRTBitmapGlyph large, small;
    };
    const Pictures* FindPictures(float angle); ///< made when there are none near it; null: no face draws them
    void AddPictures(Pictures pictures) { _pictures.push_back(std::move(pictures)); }
    int GetPictureCount() const { return static_cast<int>(_pictures.size()); }

private:
    std::vector<Pictures> _pictures;
    char16_t _code;
    std::uint8_t _encodingByte;
    std::string _name;
    QRTPostScriptFont* _font;
    int _dictionary;
};

class QRTGlyphPathAccumulator;

/// Runs a glyph's program, which draws into the path, and gives the glyph's advance. A fault raises a font error that
/// names the glyph.
void InterpretType1CharString(const QRTPostScriptGlyph& glyph, QRTGlyphPathAccumulator& path, int& advance);
