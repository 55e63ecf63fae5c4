#pragma once

#include "images/QRTPixelImage.h"
#include "system/QRTRef.h"

#include <cstdint>

class QRTPostScriptGlyph;
struct QRT2DGeomTextPixmap;
struct QRT2DGeomTextPixmapList;

/// A glyph as the system's face draws it: how much of each pixel is covered, lowest row first.
class QRTBitmapGlyph
{
public:
    virtual ~QRTBitmapGlyph() = default;

    int GetWidth() const { return _width; }
    int GetHeight() const { return _height; }
    const QRTPixelImage* GetImage() const { return _image.Get(); }

    /// Smaller, in a colour whose alpha is the coverage; larger ones stay grey. Null: less than a pixel is left.
    QRTRef<QRTPixelImage> CreateScaledImage(float factor, const std::uint8_t color[3]) const;
    void AddScaledImage(float factor, const std::uint8_t color[3], QRT2DGeomTextPixmapList& list) const;
    /// Into the image of a whole text, with the origin at a pixel. Where letters overlap the larger coverage stays.
    void DrawInto(const float position[2], float factor, const std::uint8_t color[3],
                  const QRT2DGeomTextPixmap& target) const;

private:
    friend void QRTRenderBitmapGlyphs(QRTPostScriptGlyph& glyph, float angle);

    /// The mean coverage of a block; the block is at least a pixel.
    std::uint8_t GetMean(int x0, int x1, int y0, int y1) const;

    std::uint16_t _width = 0, _height = 0;
    QRTRef<QRTPixelImage> _image;
    float _originX = 0, _originY = 0;
};

/// Adds the pictures of a turned glyph, 60 and 20 pixels high, to those that it keeps. Nothing without a face for its font.
void QRTRenderBitmapGlyphs(QRTPostScriptGlyph& glyph, float angle);
