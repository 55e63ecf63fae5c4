/*
 * Draws geometry that arrives as plain arrays of floats: arrows, lines, markers, coloured strips,
 * triangles and boxes. The entry points give up early when the drawing is silent; otherwise they
 * write points, corners and sometimes tints to the painter's stage, which gathers them in a Shape,
 * and hand that on with a look and an instance. Arrows come in as ordinary lines and are told
 * apart by a flag that lasts as long as one dynamic primitive. Colour and line pattern are changed
 * in the shared appearance for a single shape and put back right after it.
 */
#include "images/QRTPixelImage.h"
#include "opengl/driver/QRTGLContext.h"
#include "opengl/driver/QRTGLRender.h"
#include "opengl/driver/SupportPicture.h"
#include "opengl/meshes/CardGeometry.h"
#include "opengl/shaders/ShaderTexts.h"
#include "primitives3d/QRT3DArrowGP.h"
#include "primitives3d/QRT3DFixedArrowGP.h"
#include "primitives3d/QRTVizVoxelGP.h"

#include <algorithm>
#include <array>

namespace QRTInternal {

// Geometry that primitives hand over as bare points, each time they are drawn.

void QRTGLRender::DrawShape(Painter& painter, const Shape& shape, Drawn drawn, std::uint32_t kind)
{
    // Look and instance are asked for here, so a caller that wants another colour or pattern for
    // one shape has to set it before the call and restore it after.
    painter.Draw(painter.GetStage().AddShape(nullptr, shape), GetLook(painter, drawn, kind), GetInstance(painter));
}

/// The points of an arrow.
enum { Start, Neck, Left, Tip, Right, NeckAgain, ArrowPointCount };

void QRTGLRender::DrawDynamicGP(QRTDynamicGP& primitive)
{
    // The flag holds only during the call of the base class, in which ImmediateDraw3DLine reads
    // it. Outside of it a line that happens to have six points stays a line.
    _isArrow = primitive.IsAKindOf(QRT3DArrowGP::MetaObject()) || primitive.IsAKindOf(QRT3DFixedArrowGP::MetaObject());
    QRTDrawRender::DrawDynamicGP(primitive);
    _isArrow = false;
}

/// Both corners beside the neck know where this is, and the tip.
void QRTGLRender::DrawArrow(const float* points)
{
    // Five segments as pairs of ends: the shaft, then the outline of the head from the neck over
    // left, tip and right back to the neck.
    static constexpr std::uint32_t Ends[] = {Start, Neck, Neck, Left, Left, Tip, Tip, Right, Right, NeckAgain};
    _drawing->GetFaces().TestOverlay(_picture->GetPicture());
    Painter& painter = _drawing->GetPainter();
    Shape shape;
    shape.mode = GL_LINES;
    shape.isOneLine = true;
    const float *const neck = points + 3 * Neck, *const tip = points + 3 * Tip;
    for (ShapePoint& point : painter.GetStage().AddPoints(ArrowPointCount, shape)) {
        point = {};
        std::copy_n(points, 3, point.place);
        // Not a direction here: each point carries the place of the neck in its normal, and that
        // of the tip in its tint.
        std::copy_n(neck, 3, point.normal);
        points += 3;
    }
    const std::span<View::Four> tints = painter.GetStage().AddTints(ArrowPointCount, shape);
    std::ranges::fill(tints, View::Four{tip[0], tip[1], tip[2], 0});
    // The fourth component is 1 for the two corners beside the neck and 0 for the other points,
    // which tells them apart.
    tints[Left][3] = tints[Right][3] = 1;
    painter.GetStage().AddCorners(Ends, shape);
    DrawShape(painter, shape, Drawn::Line, ProgramKind::Head);
}

void QRTGLRender::ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag flag)
{
    if (count < 2 || _drawing->IsSilent())
        return;
    if (_isArrow && count == ArrowPointCount) {
        DrawArrow(points);
        return;
    }
    Painter& painter = _drawing->GetPainter();
    CardGeometry geometry(painter, *_picture->GetContext()->GetGPUStorageManager());
    const Shape shape = geometry.GetLine(points, static_cast<std::size_t>(count), 3, kind);
    // A line that must not show a line type is drawn solid. If the look is solid anyway, nothing
    // has to be switched.
    if (flag != QRTTessNoLineType || _now->look.pattern == Look::Solid) {
        DrawShape(painter, shape, Drawn::Line);
        return;
    }
    // The look for lines is kept between draws, so it has to be forgotten on both sides of the
    // change: before, or this line would still be dashed, and after, or later ones would stay
    // solid.
    const std::uint16_t pattern = std::exchange(_now->look.pattern, Look::Solid);
    _now->looks.line.Forget();
    DrawShape(painter, shape, Drawn::Line);
    _now->look.pattern = pattern;
    _now->looks.line.Forget();
}

const std::array<float, 4>& QRTGLRender::GetFrameCenter() const
{
    // With a parent, its frame counts and not this render's own, so that markers placed by
    // different matrices below it share one centre.
    return (_parent ? _parent->GetToEye() : _drawing->GetSceneToEye()).center;
}

/// As the card places points: the matrix moves them far, and the centre back, before the small numbers are added.
void QRTGLRender::PlaceFromCenter(const float* point, const std::array<float, 4>& center, float* place) const
{
    for (int i = 0; i < 3; ++i) {
        const float* const column = _level.own.columns[i];
        // The brackets matter. With a shift of 1000000 and a centre of 999990 they give exactly
        // 10, to which 0.01 can be added; added to the million first, it would be lost, since
        // floats there are 0.0625 apart.
        place[i] = column[0] * point[0] + column[1] * point[1] + column[2] * point[2] + (column[3] - center[i]);
    }
}

/// Those that stand in the same frame are drawn together, whatever their own places and colours are: there may be millions.
void QRTGLRender::ImmediateDraw3DMarker(const float* points, int count, QRTSymbolType symbol)
{
    if (count < 1 || _drawing->IsSilent())
        return;
    _drawing->GetFaces().TestOverlay(_picture->GetPicture());
    Painter& painter = _drawing->GetPainter();
    Shape shape;
    shape.mode = GL_POINTS;
    shape.count = static_cast<std::uint32_t>(count);
    const auto number = static_cast<std::size_t>(count);
    const std::array<float, 4>& center = GetFrameCenter();
    for (ShapePoint& point : painter.GetStage().AddPoints(number, shape)) {
        PlaceFromCenter(points, center, point.place);
        points += 3;
    }
    View::Four tint;
    // Red is the lowest byte: 0xFF0000FF becomes 1, 0, 0, 1.
    for (int i = 0; i < 4; ++i)
        tint[i] = static_cast<float>(_now->colour >> 8 * i & 0xFF) / 255;
    std::ranges::fill(painter.GetStage().AddTints(number, shape), tint);
    _now->look.symbol = static_cast<std::uint32_t>(symbol);
    const auto addLeaf = [&] {
        Affine place;
        // Gives back the centre that PlaceFromCenter took off each point.
        for (int i = 0; i < 3; ++i)
            place.columns[i][3] = center[i];
        return painter.GetStage().AddLeaf(place);
    };
    constexpr std::uint32_t White = ~0u;
    // The instance is white and the colour sits in the tints, so markers of different colours
    // don't need different instances.
    const Instance instance{(_parent ? _parent->_level.centerBelow : _level.centerBelow).Get(painter, addLeaf),
                            GetFrame(painter), White};
    painter.DrawNext(shape, GetLook(painter, Drawn::Line, ProgramKind::Symbols | ProgramKind::Tinted), instance);
}

void QRTGLRender::ImmediateDrawVoxelTree(QRTVizVoxelGP* tree, int level, int, float)
{
    // Three floats for each cell. Without a tree the list is empty, and the count of 0 makes the
    // marker call return at once.
    const std::vector<float> cells = tree ? tree->GetCells(level) : std::vector<float>();
    ImmediateDraw3DMarker(cells.data(), static_cast<int>(cells.size() / 3), QRTSymbolDot);
}

/// A colour for each point, blended between them.
void QRTGLRender::ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors)
{
    if (count < 3 || _drawing->IsSilent())
        return;
    Painter& painter = _drawing->GetPainter();
    Shape shape;
    painter.GetStage().AddPoints(points, static_cast<std::size_t>(count), 2, shape);
    for (View::Four& tint : painter.GetStage().AddTints(static_cast<std::size_t>(count), shape)) {
        tint = {colors[0], colors[1], colors[2], 1};
        colors += 3;
    }
    // Each point from the third on closes a triangle with the two before it: 4 points give 0 1 2
    // and 1 2 3, which are 6 corners.
    std::uint32_t* index = painter.GetStage().AddCorners(3 * (static_cast<std::size_t>(count) - 2), shape).data();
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
    const std::span<ShapePoint> points = painter.GetStage().AddPoints(3, shape);
    std::copy_n(a, 3, points[0].place);
    std::copy_n(b, 3, points[1].place);
    std::copy_n(c, 3, points[2].place);
    painter.GetStage().AddCorners(std::array<std::uint32_t, 3>{0, 1, 2}, shape);
    DrawShape(painter, shape, Drawn::Surface);
}

void QRTGLRender::ImmediateDrawOcclusionBox(float xMin, float yMin, float zMin, float xMax, float yMax, float zMax)
{
    if (_drawing->IsSilent())
        return;
    Painter& painter = _drawing->GetPainter();
    Shape shape;
    int corner = 0;
    for (ShapePoint& point : painter.GetStage().AddPoints(8, shape)) {
        // The bits of the number choose the sides: corner 5 is binary 101 and lies at xMax, yMin,
        // zMax.
        point.place[0] = corner & 1 ? xMax : xMin;
        point.place[1] = corner & 2 ? yMax : yMin;
        point.place[2] = corner & 4 ? zMax : zMin;
        ++corner;
    }
    // Two triangles for each of the six faces, all turning counterclockwise as seen from outside.
    // A changed order would turn a face inside out.
    static constexpr std::uint32_t Sides[] = {0, 2, 1, 1, 2, 3, 4, 5, 6, 6, 5, 7, 0, 1, 4, 4, 1, 5,
                                              2, 6, 3, 3, 6, 7, 0, 4, 2, 2, 4, 6, 1, 3, 5, 5, 3, 7};
    painter.GetStage().AddCorners(Sides, shape);
    DrawShape(painter, shape, Drawn::Surface);
}

} // namespace QRTInternal
