#pragma once

#include "looks/QRTRenderTypes.h"
#include "mathematics/QRTMathPoint.h"

#include <array>
#include <optional>

class QRT2DViewpoint;
class QRT3DViewpoint;
class QRTCharacterFont;
class QRTPixelImage;
class QRTRender;
class QRTUnicodeString;

// Where texts and images lie that keep their size on the screen: four corners, round from the lower left one. Nothing when
// something is missing, or when a text is empty or too small to be read.

namespace QRTInternal {

using ScreenBox = std::optional<std::array<QRTMathPointf, 4>>;

ScreenBox FindText3D(const QRTRender& render, const QRT3DViewpoint* view, const QRTCharacterFont* font,
                     const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor, float size);
ScreenBox FindImage3D(const QRTRender& render, const QRT3DViewpoint* view, const float* point,
                      const QRTPixelImage* image, int dx, int dy);

/// In a drawing texts that are too small are bars and dots. Without a view the size doesn't count.
ScreenBox FindText2D(const QRTRender& render, const QRT2DViewpoint* view, const QRTCharacterFont* font,
                     const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor, float size);
/// The same with the length of a pixel in the model, and of a unit of the size.
ScreenBox FindText2D(float pixel, float unit, const QRTCharacterFont* font, const float* point,
                     const QRTUnicodeString& text, QRTAnchorPoint anchor, float size);
ScreenBox FindImage2D(const QRTRender& render, const QRT2DViewpoint* view, const float* point,
                      const QRTPixelImage* image, int dx, int dy);

} // namespace QRTInternal
