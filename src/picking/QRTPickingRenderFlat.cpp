#include "images/QRTPixelImage.h"
#include "picking/QRTPickingRender.h"
#include "support/QRTCharacterFont.h"
#include "system/QRTUnicodeString.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <array>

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
    if (!points)
        return;
    const auto pick = [&](int a, int b, int c) {
        if (!PickTriangle2D(points + 2 * a, points + 2 * b, points + 2 * c, 1))
            return false;
        AddPickPath();
        return true;
    };
    if (groups <= 0 || !types) {
        if (!fill && count > 0) {
            const float closing[] = {points[0], points[1], points[2 * count - 2], points[2 * count - 1]};
            ImmediateDraw2DLine(points, count, 1, flag);
            ImmediateDraw2DLine(closing, 2, 0, flag);
        }
        for (int i = 2; fill && i < count; ++i)
            if (pick(0, i - 1, i))
                return;
        return;
    }

    enum Group { Triangles = 4, Strip, Fan };
    for (int group = 0; sizes && indices && group < groups; indices += sizes[group++]) {
        const int* const entries = indices; // from 1 on
        const int type = types[group], step = type == Triangles ? 3 : 1;
        for (int i = 2; Triangles <= type && type <= Fan && i < sizes[group]; i += step)
            if (pick(entries[type == Fan ? 0 : i - 2] - 1, entries[i - 1] - 1, entries[i] - 1))
                return;
    }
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

void QRTPickingRender::ImmediateDraw2DAnnotationText(const float* point, const QRTUnicodeString& text,
                                                     QRTAnchorPoint anchor, float size, int flag,
                                                     const QRTGraphicAttributeSet*, const QRTGraphicAttributeSet*)
{
    if (!point || !_characterFont)
        return;
    if (!_viewport2D)
        return ImmediateDraw3DAnnotationText(InSpace(point).data(), text, anchor, size, flag);

    const float pixel = GetPixelFromModelRatio();
    int width = 0, height = 0, descent = 0;
    int font = 0;
    const float pixels = size == 0 || !_viewpoint2D ? 0 : _viewpoint2D->GetInverseMatrix().GetScaling() * size / pixel;
    if (pixels != 0)
        font = _characterFont->GetFontIndex(pixels);
    if (pixels == 0 || font != 0) {
        _characterFont->GetStringSize(text, &width, &height, &descent, font);
    } else { // too small to read: a bar, or a dot
        width = pixels >= 1 ? static_cast<int>(text.GetLengthInChar()) : 1;
        height = pixels >= 1 ? 3 : 1;
    }
    if (width == 0)
        return;

    const TextSize box{pixel * width, pixel * height, pixel * descent};
    const float left = point[0] + box.GetLeft(anchor), right = left + box.width;
    const float bottom = point[1] + box.GetBottom(anchor), top = bottom + box.height;
    const float corners[][2] = {{left, bottom}, {right, bottom}, {right, top}, {left, top}};
    if ((PickTriangle2D(corners[0], corners[1], corners[2], 0) ||
         PickTriangle2D(corners[0], corners[2], corners[3], 0)) &&
        !IsCursorOutsideClipped2DViewport())
        AddPickPath();
}

/// Lies in the plane of the screen, from a corner along two sides.
void QRTPickingRender::PickUprightRectangle(const QRTMathPointf& corner, const QRTMathVectorf& rightwards,
                                            const QRTMathVectorf& upwards)
{
    const QRTMathPointf above = corner + upwards, beside = corner + rightwards, opposite = above + rightwards;
    if (PickTriangle3D(corner.Data(), above.Data(), opposite.Data(), nullptr, 0) ||
        PickTriangle3D(corner.Data(), opposite.Data(), beside.Data(), nullptr, 0))
        AddPickPath();
}

void QRTPickingRender::ImmediateDraw3DAnnotationText(const float* point, const QRTUnicodeString& text,
                                                     QRTAnchorPoint anchor, float size, int)
{
    const QRT3DViewpoint* const view = Get3DViewpoint();
    if (!point || !view || !_characterFont)
        return;
    int font = 0;
    if (size != 0) {
        font = _characterFont->GetFontIndex(view->GetMatrix().GetScaling() * size /
                                            GetPixelFromModelRatio(QRTMathPointf()));
        if (font == 0)
            return;
    }
    int width = 0, height = 0, descent = 0;
    _characterFont->GetStringSize(text, &width, &height, &descent, font);
    if (width == 0)
        return;
    const QRTMathPointf at(point);
    const float pixel = GetPixelFromModelRatio(at), pixelHeight = pixel / view->GetRatioWH();
    const TextSize box{pixel * width, pixelHeight * height, pixelHeight * descent};
    const QRTMathVectorf right = view->GetRightDirection(), up = view->GetUpDirection();
    PickUprightRectangle(at + right * box.GetLeft(anchor) + up * box.GetBottom(anchor), right * box.width,
                         up * box.height);
}

// --- Pictures --------------------------------------------------------------------------------------------------------

void QRTPickingRender::ImmediateDraw2DImagePixel(const float* point, const QRTPixelImage* image, int alphaMode, int dx,
                                                 int dy)
{
    if (!image || !point || !_viewpoint)
        return;
    int width = 0, height = 0;
    image->GetSize(width, height);
    if (!_viewport2D) {
        const float pixel = GetPixelFromModelRatio({point[0], point[1], 0});
        const float middle[] = {point[0] + width * pixel / 2, point[1] + height * pixel / 2, 0};
        return ImmediateDraw3DImagePixel(middle, image, dx, dy, alphaMode);
    }
    const float pixel = GetPixelFromModelRatio();
    const float left = point[0] + dx * pixel, bottom = point[1] + dy * pixel;
    if (left <= _near.x && _near.x <= left + width * pixel && bottom <= _near.y && _near.y <= bottom + height * pixel &&
        !IsCursorOutsideClipped2DViewport()) {
        SetPickPath(_near, DimensionOfImage);
        AddPickPath();
    }
}

void QRTPickingRender::ImmediateDraw3DImagePixel(const float* point, const QRTPixelImage* image, int dx, int dy, int)
{
    const QRT3DViewpoint* const view = Get3DViewpoint();
    if (!image || !point || !view)
        return;
    int width = 0, height = 0;
    image->GetSize(width, height);
    const QRTMathPointf at(point);
    const float pixel = GetPixelFromModelRatio(at);
    const QRTMathVectorf right = view->GetRightDirection(), up = view->GetUpDirection();
    PickUprightRectangle(at + right * ((dx - width * 0.5f) * pixel) + up * ((dy - height * 0.5f) * pixel),
                         right * (width * pixel), up * (height * pixel));
}
