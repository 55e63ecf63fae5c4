#pragma once

#include <cstdint>

/// A typeface as the system's own text drawing knows it.
struct QRTFontDescription
{
    int height = 0; ///< below 0: of the letters alone
    int weight = 0;
    int italic = 0;
    int charset = 0;
    char16_t face[32] = {};
};

// Drawing of outline fonts by the system. Ours doesn't: the functions answer no, and fonts are shown as outlines. A host
// that has such faces gives its own functions. They draw the small letters of PostScript fonts in drawings that stand still;
// which face belongs to a font says a line of the file PostScriptRelatedTrueType in a folder of QRTFontPath, such as
//
//     Sample.pfb Sample Sans Bold
//
// TrueType and OpenType fonts are always shown as outlines.

bool QRTFindSystemFace(const char16_t* fullName, QRTFontDescription& out);
/// Coverage of a glyph turned by degrees, one byte a pixel, the lowest row first. The pen stands at (x, y).
bool QRTDrawGlyph(const QRTFontDescription& font, char16_t code, double angle, int x, int y, int w, int h,
                  std::uint8_t* coverage);
/// Copies a part of a table of the face's file. How many bytes; -1: none.
int QRTGetFaceTable(const QRTFontDescription& font, const char tag[4], unsigned offset, void* buffer, unsigned size);

/// What a host gives whose system draws text itself.
struct QRTSystemFaces
{
    bool (*find)(const char16_t* fullName, QRTFontDescription& out);
    bool (*draw)(const QRTFontDescription& font, char16_t code, double angle, int x, int y, int w, int h,
                 std::uint8_t* coverage);
    int (*getTable)(const QRTFontDescription& font, const char tag[4], unsigned offset, void* buffer, unsigned size);
};
void QRTSetSystemFaces(const QRTSystemFaces* faces); ///< must outlive its use; null: none
