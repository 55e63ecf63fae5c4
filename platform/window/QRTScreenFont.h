#pragma once

#include "system/QRTBaseUnknown.h"
#include "window/QRTSystemFaces.h"

#include <memory>
#include <string>

/// A character as pixels, black and white or smooth. The pen stands on the baseline; rows are lowest first.
struct QRTGlyphPicture
{
    int width = 0, height = 0;
    int left = 0, bottom = 0;               ///< from the pen to the picture's lower left corner
    int advance = 0;                        ///< of the pen to the next character
    const std::uint8_t* coverage = nullptr; ///< one byte a pixel, owned by the font. Black and white: 0 or 255
};

/// The desktop's font for messages; "Sans" without fontconfig.
bool QRTGetMessageFont(QRTFontDescription& out);

/// The fonts that have what a family lacks, the best first: each as "file,family", ended by a null.
std::u16string QRTGetFontLinks(const char16_t* family);

/// A font for small upright texts on the screen. Characters that its face lacks come from others. A text is as wide as
/// its characters' advances, so measuring, drawing and picking agree. Any thread may ask.
class QRTScreenFont : public QRTBaseUnknown
{
    QRTDeclareClass(QRTScreenFont, QRTBaseUnknown)
public:
    /// Never null, with a reference for the caller; the same description gives the same object.
    static QRTScreenFont* Get(const QRTFontDescription& description);

    /// For tests, of fonts got from now on: figures that follow from the height alone, as where no font file is found.
    /// Letters are boxes then.
    static void UseFixedFigures(bool use);

    int GetHeight() const; ///< pixels, of a line
    int GetDescent() const;
    /// `advances` are those of the units: the second one of a pair has none.
    int GetTextWidth(const char16_t* text, int count, int* advances = nullptr) const;
    bool GetGlyph(char32_t code, QRTGlyphPicture& out, bool isSmooth = false) const; ///< either advances as far

private:
    struct Glyphs;
    class BoxGlyphs;
    class FaceGlyphs;

    explicit QRTScreenFont(std::unique_ptr<Glyphs> glyphs);
    ~QRTScreenFont() override;

    const std::unique_ptr<Glyphs> _glyphs;
};
