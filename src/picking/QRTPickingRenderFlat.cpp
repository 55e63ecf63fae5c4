#include "images/QRTPixelImage.h"
#include "picking/QRTPickingRender.h"
#include "primitives3d/PrimitivePieces.h"
#include "support/QRTCharacterFont.h"
#include "system/QRTUnicodeString.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <array>

using namespace QRTInternal;

// What lies in a plane: 2D geometry, in its own view or placed in space, and texts and pictures that face the eye.

namespace {

constexpr float DimensionOfPoint = 0, DimensionOfImage = 0.5f, DimensionOfLine = 1;

std::array<float, 3> InSpace(const float* point)
{
    return {point[0], point[1], 0};
}

} // namespace

// --- Lines, markers, polygons ----------------------------------------------------------------------------------------

/// In its own view each segment is a hit, and a closed line is open.
void QRTPickingRender::ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag)
{
    if (!points)
        return;
    const int step = _viewport2D && kind == 0 ? 2 : 1;
    for (int i = 1; i < count; i += step) {
        const float *const a = points + 2 * (i - 1), *const b = points + 2 * i;
        if (_viewport2D ? PickLine2D(a, b, DimensionOfLine)
                        : PickLine3D(InSpace(a).data(), InSpace(b).data(), DimensionOfLine, nullptr, 0)) {
            AddPickPath();
            if (!_viewport2D)
                return;
        }
    }
}

void QRTPickingRender::ImmediateDraw2DMarker(const float* points, int count, QRTSymbolType)
{
    for (int i = 0; points && i < count; ++i) {
        const float* const point = points + 2 * i;
        if (_viewport2D ? PickPoint2D(point, DimensionOfPoint)
                        : PickPoint3D(InSpace(point).data(), DimensionOfPoint, nullptr, 0))
            return AddPickPath();
    }
}

void QRTPickingRender::ImmediateDraw2DPolygon(const float* points, int count, int fill, int groups, const int* types,
                                              const int* sizes, const int* indices, TessFlag flag)
{
    if (!points || count <= 0)
        return;
    if (!fill && (groups <= 0 || !types)) {
        const float closing[] = {points[0], points[1], points[2 * count - 2], points[2 * count - 1]};
        ImmediateDraw2DLine(points, count, 1, flag);
        ImmediateDraw2DLine(closing, 2, 0, flag);
        return;
    }
    if (ForEachTriangleOfPolygon(count, groups, types, sizes, indices, [&](int a, int b, int c) {
            return PickTriangle2D(points + 2 * a, points + 2 * b, points + 2 * c, 1);
        }))
        AddPickPath();
}

void QRTPickingRender::ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors)
{
    ImmediateDraw2DQuadStrip(points, count, colors, 0);
}

void QRTPickingRender::ImmediateDraw2DQuadStrip(const float* points, int count, const float*, const unsigned char&)
{
    for (int i = 2; points && i < count; ++i)
        if (PickTriangle2D(points + 2 * (i - 2), points + 2 * (i - 1), points + 2 * i, 1))
            return AddPickPath();
}

// --- Texts -----------------------------------------------------------------------------------------------------------

namespace {

/// Where a text lies from its anchor: the low corner, in parts of its width and in its height and descent.
struct TextSize
{
    float width, height, descent;

    float GetLeft(QRTAnchorPoint anchor) const { return -static_cast<float>(anchor % 3) / 2 * width; }
    float GetBottom(QRTAnchorPoint anchor) const ///< anchors at the bottom, on the base line, at the top
    {
        return anchor < 3 ? 0 : anchor < 6 ? -descent : -height;
    }
};

} // namespace

QRTPickingRender::Corners QRTPickingRender::GetCorners(const QRTMathPointf& corner, const QRTMathVectorf& rightwards,
                                                       const QRTMathVectorf& upwards)
{
    return {corner, corner + rightwards, corner + upwards + rightwards, corner + upwards};
}

std::optional<QRTPickingRender::Corners> QRTPickingRender::FindText2D(const float* point, const QRTUnicodeString& text,
                                                                      QRTAnchorPoint anchor, float size) const
{
    if (!point || !_characterFont)
        return {};
    const float pixel = GetPixelFromModelRatio();
    int width = 0, height = 0, descent = 0, font = 0;
    const float pixels = size == 0 || !_viewpoint2D ? 0 : _viewpoint2D->GetInverseMatrix().GetScaling() * size / pixel;
    if (pixels != 0)
        font = _characterFont->GetFontIndex(pixels);
    if (pixels == 0 || font != 0) {
        _characterFont->GetStringSize(text, &width, &height, &descent, font);
    } else { // too small to read: a bar, or a dot
        width = pixels >= 1 ? text.GetLengthInChar() : 1;
        height = pixels >= 1 ? 3 : 1;
    }
    if (width == 0)
        return {};
    const TextSize box{pixel * width, pixel * height, pixel * descent};
    return GetCorners({point[0] + box.GetLeft(anchor), point[1] + box.GetBottom(anchor), 0}, {box.width, 0, 0},
                      {0, box.height, 0});
}

std::optional<QRTPickingRender::Corners> QRTPickingRender::FindText3D(const float* point, const QRTUnicodeString& text,
                                                                      QRTAnchorPoint anchor, float size) const
{
    const QRT3DViewpoint* const view = Get3DViewpoint();
    if (!point || !view || !_characterFont)
        return {};
    int font = 0;
    if (size != 0) {
        const float pixel = GetPixelFromModelRatio(QRTMathPointf());
        font = _characterFont->GetFontIndex(view->GetMatrix().GetScaling() * size / pixel);
        if (font == 0)
            return {};
    }
    int width = 0, height = 0, descent = 0;
    _characterFont->GetStringSize(text, &width, &height, &descent, font);
    if (width == 0)
        return {};
    const QRTMathPointf at(point);
    const float pixel = GetPixelFromModelRatio(at), pixelHeight = pixel / view->GetRatioWH();
    const TextSize box{pixel * width, pixelHeight * height, pixelHeight * descent};
    const QRTMathVectorf right = view->GetRightDirection(), up = view->GetUpDirection();
    return GetCorners(at + right * box.GetLeft(anchor) + up * box.GetBottom(anchor), right * box.width,
                      up * box.height);
}

void QRTPickingRender::ImmediateDraw2DAnnotationText(const float* point, const QRTUnicodeString& text,
                                                     QRTAnchorPoint anchor, float size, int flag,
                                                     const QRTGraphicAttributeSet*, const QRTGraphicAttributeSet*)
{
    if (point && !_viewport2D)
        return ImmediateDraw3DAnnotationText(InSpace(point).data(), text, anchor, size, flag);
    const auto corners = FindText2D(point, text, anchor, size);
    if (!corners)
        return;
    const auto pick = [&](int a, int b, int c) {
        return PickTriangle2D((*corners)[a].Data(), (*corners)[b].Data(), (*corners)[c].Data(), 0);
    };
    if ((pick(0, 1, 2) || pick(0, 2, 3)) && !IsCursorOutsideClipped2DViewport())
        AddPickPath();
}

void QRTPickingRender::ImmediateDraw3DAnnotationText(const float* point, const QRTUnicodeString& text,
                                                     QRTAnchorPoint anchor, float size, int)
{
    PickRectangle(FindText3D(point, text, anchor, size));
}

void QRTPickingRender::PickRectangle(const std::optional<Corners>& corners)
{
    if (!corners)
        return;
    const auto pick = [&](int a, int b, int c) {
        return PickTriangle3D((*corners)[a].Data(), (*corners)[b].Data(), (*corners)[c].Data(), nullptr, 0);
    };
    if (pick(0, 3, 2) || pick(0, 2, 1))
        AddPickPath();
}

// --- Pictures --------------------------------------------------------------------------------------------------------

std::optional<QRTPickingRender::Corners> QRTPickingRender::FindImage2D(const float* point, const QRTPixelImage* image,
                                                                       int dx, int dy) const
{
    if (!image || !point || !_viewpoint)
        return {};
    int width = 0, height = 0;
    image->GetSize(width, height);
    const float pixel = GetPixelFromModelRatio();
    return GetCorners({point[0] + dx * pixel, point[1] + dy * pixel, 0}, {width * pixel, 0, 0}, {0, height * pixel, 0});
}

std::optional<QRTPickingRender::Corners> QRTPickingRender::FindImage3D(const float* point, const QRTPixelImage* image,
                                                                       int dx, int dy) const
{
    const QRT3DViewpoint* const view = Get3DViewpoint();
    if (!image || !point || !view)
        return {};
    int width = 0, height = 0;
    image->GetSize(width, height);
    const QRTMathPointf at(point);
    const float pixel = GetPixelFromModelRatio(at);
    const QRTMathVectorf right = view->GetRightDirection(), up = view->GetUpDirection();
    return GetCorners(at + right * ((dx - width * 0.5f) * pixel) + up * ((dy - height * 0.5f) * pixel),
                      right * (width * pixel), up * (height * pixel));
}

void QRTPickingRender::ImmediateDraw2DImagePixel(const float* point, const QRTPixelImage* image, int alphaMode, int dx,
                                                 int dy)
{
    if (!image || !point)
        return;
    if (!_viewport2D) {
        int width = 0, height = 0;
        image->GetSize(width, height);
        const float pixel = GetPixelFromModelRatio({point[0], point[1], 0});
        const float middle[] = {point[0] + width * pixel / 2, point[1] + height * pixel / 2, 0};
        return ImmediateDraw3DImagePixel(middle, image, dx, dy, alphaMode);
    }
    const auto corners = FindImage2D(point, image, dx, dy);
    if (!corners || _near.x < (*corners)[0].x || _near.x > (*corners)[2].x || _near.y < (*corners)[0].y ||
        _near.y > (*corners)[2].y || IsCursorOutsideClipped2DViewport())
        return;
    SetPickPath(_near, DimensionOfImage);
    AddPickPath();
}

void QRTPickingRender::ImmediateDraw3DImagePixel(const float* point, const QRTPixelImage* image, int dx, int dy, int)
{
    PickRectangle(FindImage3D(point, image, dx, dy));
}
