/*
 * Turns bare points into shapes and draws them at once. Each primitive copies its points, and
 * where needed indices and colours, to the painter's stage, notes the offsets in a Shape and
 * passes it to DrawShape, which adds the current look and instance. The callers' arrays aren't
 * needed after the call. The primitives return early while the drawing is silent, before they
 * stage anything.
 */
#include "images/QRTPixelImage.h"
#include "opengl/QRTGLContext.h"
#include "opengl/QRTGLRender.h"
#include "opengl/SupportPicture.h"
#include "opengl/card/ShaderTexts.h"

#include <algorithm>
#include <array>

namespace QRTInternal {

// Geometry that primitives hand over as bare points, each time they are drawn.

namespace {

/// Copies points to where they go to the card from; those of the plane get a third coordinate.
std::uint32_t StagePoints(Painter& painter, const float* points, int count, int dimension)
{
    // Stage sets the offset, by which the shape finds the points later. The plane points (1, 2)
    // and (3, 4) become 1 2 0 3 4 0.
    std::uint32_t offset;
    float* to = painter.Stage<float>(3 * std::size_t(count), offset).data();
    for (int i = 0; i < count; ++i, to += 3, points += dimension) {
        to[0] = points[0];
        to[1] = points[1];
        to[2] = dimension == 3 ? points[2] : 0;
    }
    return offset;
}

/// How the points of a line belong together: in pairs, one after the other, and back to the first.
GLenum GetLineMode(int kind)
{
    // Four points give two segments for kind 0, four for kind 2, and three for any other kind.
    return kind == 0 ? GL_LINES : kind == 2 ? GL_LINE_LOOP : GL_LINE_STRIP;
}

} // namespace

// Look and instance are taken from the current state here, so a caller that changes `_now` for one
// shape does so before this call and restores it after.
void QRTGLRender::DrawShape(Painter& painter, const Shape& shape, Drawn drawn, std::uint32_t kind)
{
    painter.Draw(painter.AddShape(nullptr, shape), GetLook(painter, drawn, kind), GetInstance(painter));
}

void QRTGLRender::DrawLine(const float* points, int count, int dimension, int kind, TessFlag flag)
{
    if (count < 2 || _drawing->IsSilent())
        return;
    Painter& painter = _drawing->GetPainter();
    Shape shape;
    shape.mode = GetLineMode(kind);
    shape.count = static_cast<std::uint32_t>(count);
    shape.places = StagePoints(painter, points, count, dimension);
    if (flag != QRTTessNoLineType || _now->look.pattern == Look::Solid) {
        DrawShape(painter, shape, Drawn::Line);
        return;
    }
    // The line type is to be ignored, so the pattern is solid for this one shape. The line look
    // has to be forgotten both times: else this shape would get the former pattern, or the next
    // one the solid pattern.
    const std::uint16_t pattern = std::exchange(_now->look.pattern, Look::Solid);
    _now->lineLook.Forget();
    DrawShape(painter, shape, Drawn::Line);
    _now->look.pattern = pattern;
    _now->lineLook.Forget();
}

void QRTGLRender::DrawMarkers(const float* points, int count, int dimension, QRTSymbolType symbol)
{
    if (count < 1 || _drawing->IsSilent())
        return;
    Painter& painter = _drawing->GetPainter();
    Shape shape;
    shape.mode = GL_POINTS;
    shape.count = static_cast<std::uint32_t>(count);
    shape.places = StagePoints(painter, points, count, dimension);
    _now->look.symbol = static_cast<std::uint32_t>(symbol);
    DrawShape(painter, shape, Drawn::Line, ProgramKind::Symbols);
}

void QRTGLRender::ImmediateDraw3DMarker(const float* points, int count, QRTSymbolType symbol)
{
    DrawMarkers(points, count, 3, symbol);
}

void QRTGLRender::ImmediateDraw2DMarker(const float* points, int count, QRTSymbolType symbol)
{
    DrawMarkers(points, count, 2, symbol);
}

void QRTGLRender::ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag flag)
{
    DrawLine(points, count, 3, kind, flag);
}

void QRTGLRender::ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag flag)
{
    DrawLine(points, count, 2, kind, flag);
}

/// Groups of triangles (4), strips (5) and fans (6); their indices count from 1. Without any the outline is convex.
void QRTGLRender::ImmediateDraw2DPolygon(const float* points, int count, int fill, int groups, const int* types,
                                         const int* sizes, const int* indices, TessFlag flag)
{
    if (!fill) {
        DrawLine(points, count, 2, 2, flag);
        return;
    }
    if (_drawing->IsSilent())
        return;
    std::vector<std::uint32_t> triangles;
    // A fan around the first point: five points give 0 1 2, 0 2 3 and 0 3 4. Fewer than three give
    // no triangle, and nothing is drawn.
    for (int i = 1; groups == 0 && i + 1 < count; ++i)
        for (const int corner : {0, i, i + 1})
            triangles.push_back(static_cast<std::uint32_t>(corner));
    // `indices` moves on by the size of each group, so corners count from the group's start. A
    // strip of five gives 0 1 2, 1 2 3 and 2 3 4, where every second triangle turns the other way.
    // Separate triangles advance by three, and an incomplete one at the end is left out.
    for (int group = 0; group < groups; indices += sizes[group++])
        for (int i = 0; i + 2 < sizes[group]; i += types[group] == GL_TRIANGLES ? 3 : 1) {
            const int first = types[group] == GL_TRIANGLE_FAN ? 0 : i;
            for (const int corner : {first, i + 1, i + 2})
                triangles.push_back(static_cast<std::uint32_t>(indices[corner] - 1));
        }
    // One wrong index drops the whole polygon. An index of 0 becomes -1 and, without a sign,
    // 4294967295, so this one comparison finds it too.
    const auto isWrong = [count](std::uint32_t index) { return index >= static_cast<std::uint32_t>(count); };
    if (triangles.empty() || std::ranges::any_of(triangles, isWrong))
        return;

    Painter& painter = _drawing->GetPainter();
    Shape shape;
    shape.places = StagePoints(painter, points, count, 2);
    shape.count = static_cast<std::uint32_t>(triangles.size());
    std::ranges::copy(triangles, painter.Stage<std::uint32_t>(triangles.size(), shape.firstIndex).begin());
    DrawShape(painter, shape, Drawn::Surface);
}

/// A colour for each point, blended between them.
void QRTGLRender::ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors)
{
    if (count < 3 || _drawing->IsSilent())
        return;
    Painter& painter = _drawing->GetPainter();
    Shape shape;
    shape.places = StagePoints(painter, points, count, 2);
    // Colours come as three numbers for each point and are staged as four, with an opacity of 1.
    float* tint = painter.Stage<float>(4 * std::size_t(count), shape.tints).data();
    for (int i = 0; i < count; ++i, tint += 4, colors += 3) {
        std::copy_n(colors, 3, tint);
        tint[3] = 1;
    }
    // Each point after the second adds a triangle with the two before it: four points give six
    // indices, 0 1 2 and 1 2 3.
    shape.count = static_cast<std::uint32_t>(3 * (count - 2));
    std::uint32_t* index = painter.Stage<std::uint32_t>(shape.count, shape.firstIndex).data();
    for (std::uint32_t i = 0; i + 2 < static_cast<std::uint32_t>(count); ++i)
        for (std::uint32_t corner = 0; corner < 3; ++corner)
            *index++ = i + corner;
    const std::uint32_t colour = std::exchange(_now->colour, ~0u); // white: the points' colours as they are
    DrawShape(painter, shape, Drawn::Surface, ProgramKind::Tinted);
    _now->colour = colour;
}

void QRTGLRender::ImmediateDrawTriangle(float* a, float* b, float* c)
{
    if (_drawing->IsSilent())
        return;
    Painter& painter = _drawing->GetPainter();
    Shape shape;
    shape.count = 3;
    float* to = painter.Stage<float>(9, shape.places).data();
    for (const float* point : {a, b, c})
        to = std::copy_n(point, 3, to);
    const float u[] = {b[0] - a[0], b[1] - a[1], b[2] - a[2]}, v[] = {c[0] - a[0], c[1] - a[1], c[2] - a[2]};
    // The cross product of two sides, not brought to length 1. For a = (0, 0, 0), b = (2, 0, 0)
    // and c = (0, 3, 0) it is (0, 0, 6), twice the area; corners on one line give zero.
    for (int i = 0; i < 3; ++i)
        shape.normal[i] = u[(i + 1) % 3] * v[(i + 2) % 3] - u[(i + 2) % 3] * v[(i + 1) % 3];
    DrawShape(painter, shape, Drawn::Surface);
}

void QRTGLRender::ImmediateDrawOcclusionBox(float xMin, float yMin, float zMin, float xMax, float yMax, float zMax)
{
    if (_drawing->IsSilent())
        return;
    Painter& painter = _drawing->GetPainter();
    Shape shape;
    float* to = painter.Stage<float>(24, shape.places).data();
    // The bits of the number choose the maximum for x (1), y (2) and z (4): corner 5 is xMax,
    // yMin, zMax. The table of sides relies on this numbering.
    for (int corner = 0; corner < 8; ++corner) {
        *to++ = corner & 1 ? xMax : xMin;
        *to++ = corner & 2 ? yMax : yMin;
        *to++ = corner & 4 ? zMax : zMin;
    }
    // Two triangles for each side, in the order z, z, y, y, x, x with the minimum first. Seen from
    // outside they all run counterclockwise, as long as each minimum is below its maximum; a
    // changed triple has to keep that.
    static constexpr std::uint32_t Sides[] = {0, 2, 1, 1, 2, 3, 4, 5, 6, 6, 5, 7, 0, 1, 4, 4, 1, 5,
                                              2, 6, 3, 3, 6, 7, 0, 4, 2, 2, 4, 6, 1, 3, 5, 5, 3, 7};
    shape.count = static_cast<std::uint32_t>(std::size(Sides));
    std::ranges::copy(Sides, painter.Stage<std::uint32_t>(shape.count, shape.firstIndex).begin());
    DrawShape(painter, shape, Drawn::Surface);
}

} // namespace QRTInternal
