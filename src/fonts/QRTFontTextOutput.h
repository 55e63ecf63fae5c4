/*
 * Plain records for text drawn as glyph images: one image at a position, or a list of images that
 * share one position, along with the settings for rendering them.
 */
#pragma once

#include "images/QRTPixelImage.h"
#include "mathematics/QRTMathPoint.h"
#include "system/QRTRef.h"

#include <vector>

class QRTViewpoint;

/// What `QRTFont::Show2DText` is asked for.
enum QRTTextOutput : std::int32_t { QRTTextAsTriangles, QRTTextAsGlyphImages, QRTTextAsPolylines, QRTTextAsImage };

struct PixmapRenderingInformationType
{
    // Not owned: whoever sets it keeps the viewpoint alive while this record is in use.
    const QRTViewpoint* Projection = nullptr; ///< maps the text's space to pixels …
    std::uint8_t Color[4] = {};
    float ViewportValues[4] = {}; ///< … with these
    float ScreenAngle = 0, PixelScale = 1;
    std::int32_t SizeIndex = 0; ///< 0: the large glyph images
};

struct QRT2DGeomTextPixmapList
{
    struct Entry
    {
        // These four start without a value, unlike the anchor in QRT2DGeomTextPixmap, so set them
        // before an entry is read.
        float anchorX, anchorY, dx, dy;
        QRTRef<QRTPixelImage> image;
    };
    QRTMathPoint2Df Position;
    std::vector<Entry> Entries;
};

struct QRT2DGeomTextPixmap
{
    QRTMathPoint2Df Position;
    float AnchorX = 0, AnchorY = 0;
    QRTRef<QRTPixelImage> Image;
};
