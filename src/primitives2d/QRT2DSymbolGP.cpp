/*
 * Draws marks and arrow heads at a position, and streams them. ImmediateDraw first settles the
 * size, converting it when it is meant in millimetres and the viewport allows it, and DrawShape
 * then builds the shape from that size. Both kinds draw through a small pen that turns points,
 * arcs and colours into calls on the render. Arrow heads add a direction and an angle to what a
 * mark holds.
 */
#include "primitives2d/QRT2DSymbolGP.h"

#include "foundation/QRTRender.h"
#include "geometry/ArcPoints.h"
#include "looks/ColorEntries.h"
#include "mathematics/QRTMathDirection.h"
#include "primitives2d/PlanePoints.h"
#include "primitives2d/PlaneSizes.h"
#include "primitives2d/QRT2DArcCircleGP.h"
#include "primitives2d/QRT2DArrowSymbolGP.h"

#include <algorithm>
#include <cmath>
#include <span>

using namespace QRTInternal;

namespace {

// Red, green, blue and opacity, from the highest byte to the lowest. Yellow and red exceed the
// largest int, hence the casts.
constexpr int Yellow = static_cast<int>(0xFFFF00FF), Green = 0x00FF00FF, Red = static_cast<int>(0xFF0000FF);

/// Draws shapes with the colour that the symbol came with, and with others between them.
class Pen
{
public:
    // Keeps a reference, so the pen must not outlive the render. DrawShape makes one for each
    // call.
    explicit Pen(QRTRender& render) : _render(render) {}

    void DrawLine(std::span<const QRTMathPoint2Df> points) const
    {
        // The render reads x and y pairs from the first point on, so the span must not be empty
        // and its points must lie without gaps.
        _render.ImmediateDraw2DPolyline(points[0].Data(), static_cast<int>(points.size()), QRTTessOrdinary);
    }
    void DrawPolygon(std::span<const QRTMathPoint2Df> points, int fill) const
    {
        _render.ImmediateDraw2DPolygon(points[0].Data(), static_cast<int>(points.size()), fill, 0, nullptr, nullptr,
                                       nullptr, QRTTessOrdinary);
    }
    void DrawArc(const QRTMathPoint2Df& centre, float radius, double start, double end, int fill) const
    {
        // The arc is a temporary primitive, drawn at once. It gets no viewport, as the radius has
        // been converted before.
        QRT2DArcCircleGP(centre, radius, start, end, fill, 0).ImmediateDraw(_render, nullptr, nullptr);
    }
    void DrawCircle(const QRTMathPoint2Df& centre, float radius, int fill) const
    {
        DrawArc(centre, radius, 0, FullTurn, fill);
    }

    void SetColor(int index) const { _render.SetForeground(index); }
    void SetRGBA(int rgba) const { _render.SetForegroundRGBA(rgba); }

    /// What lies below is hidden, then comes the outline.
    template <class Shape>
    void DrawHollow(Shape shape) const
    {
        QRTGraphicAttributeSet paper;
        paper.SetColor(QRTColorEntry::Background);
        // The filled shape in the background colour has to come first, or it would cover the
        // outline. The outline then takes the colour that was set before.
        _render.BeginCover(paper);
        shape(1);
        _render.EndCover();
        shape(0);
    }
    template <class Shape>
    void DrawFramed(int rgba, Shape shape) const
    {
        // The frame is drawn last so that the area doesn't hide it. Black stays set afterwards, as
        // the former colour isn't put back.
        SetRGBA(rgba);
        shape(1);
        SetColor(QRTColorEntry::Black);
        shape(0);
    }

private:
    QRTRender& _render;
};

} // namespace

void QRT2DSymbolGP::ImmediateDraw(QRTRender& render, const QRTViewpoint*, const QRTViewport* viewport)
{
    // Without a viewport there is nothing to convert with, so the size is used as it is. With a
    // factor of 0.5 at the position, a size of 10 becomes 5.
    const bool isOnScreen = viewport && _mode == Millimetres;
    DrawShape(render, _position, isOnScreen ? _size * GetMillimetre(render, viewport, _position) : _size);
}

// Lists the symbols made of arcs, including one of the arrow kinds. A new symbol with arcs must be
// added here, since whatever is not listed counts as straight.
bool QRT2DSymbolGP::HasStraightLines() const
{
    constexpr QRTSymbolType round[] = {QRTSymbolCircle,      QRTSymbolHollowDisc, QRTSymbolFilledDisc,
                                       QRTSymbolCrossedDisc, QRTSymbolGreenDisc,  QRTSymbolHalfCircles};
    return std::ranges::find(round, _symbol) == std::end(round);
}

void QRT2DSymbolGP::DrawShape(QRTRender& render, const QRTMathPoint2Df& position, float size) const
{
    const float half = size / 2;
    const Pen pen(render);
    // Maps a square from -1 to 1 onto the symbol's extent: with position (10, 20) and size 4,
    // at(1, -1) is (12, 18).
    const auto at = [&](float x, float y) { return QRTMathPoint2Df(position.x + x * half, position.y + y * half); };
    const auto line = [&](QRTMathPoint2Df a, QRTMathPoint2Df b) { pen.DrawLine(std::array{a, b}); };
    const auto circle = [&](int fill) { pen.DrawCircle(position, half, fill); };
    const auto square = [&](int fill) {
        pen.DrawPolygon(std::array{at(-1, -1), at(-1, 1), at(1, 1), at(1, -1)}, fill);
    };
    const auto triangle = [&](int fill) { pen.DrawPolygon(std::array{at(0, 1), at(-1, -1), at(1, -1)}, fill); };
    const auto pointDown = [&](int fill) { pen.DrawPolygon(std::array{at(0, -1), at(1, 1), at(-1, 1)}, fill); };
    const auto diamond = [&](int fill) { pen.DrawPolygon(std::array{at(0, 1), at(1, 0), at(0, -1), at(-1, 0)}, fill); };
    // The square root of one half. It puts the ends of slanted strokes on the circle with radius
    // half, so a cross is as large as a disc.
    constexpr float Diagonal = 0.70710677f;

    switch (_symbol) {
    case QRTSymbolCross:
        line(at(Diagonal, -Diagonal), at(-Diagonal, Diagonal));
        line(at(Diagonal, Diagonal), at(-Diagonal, -Diagonal));
        break;
    case QRTSymbolPlus:
        line(at(1, 0), at(-1, 0));
        line(at(0, 1), at(0, -1));
        break;
    case QRTSymbolCircle:
        circle(0);
        break;
    case QRTSymbolHollowDisc:
        pen.DrawHollow(circle);
        break;
    case QRTSymbolFilledDisc:
        circle(1);
        break;
    case QRTSymbolCrossedDisc:
        // The strokes must follow the disc, whose cover would hide them.
        pen.DrawHollow(circle);
        line(at(Diagonal, Diagonal), at(-Diagonal, -Diagonal));
        line(at(-Diagonal, Diagonal), at(Diagonal, -Diagonal));
        break;
    case QRTSymbolHollowSquare:
        pen.DrawHollow(square);
        break;
    case QRTSymbolFilledSquare:
        square(1);
        break;
    case QRTSymbolHollowTriangle:
        pen.DrawHollow(triangle);
        break;
    case QRTSymbolFilledTriangle:
        triangle(1);
        break;
    case QRTSymbolFramedSquare:
        // White is a colour entry here and not an RGBA value, so DrawFramed doesn't fit, but the
        // order of area and frame is the same.
        pen.SetColor(QRTColorEntry::White);
        square(1);
        pen.SetColor(QRTColorEntry::Black);
        square(0);
        break;
    case QRTSymbolYellowDiamond:
        pen.DrawFramed(Yellow, diamond);
        break;
    case QRTSymbolGreenDisc:
        pen.DrawFramed(Green, circle);
        break;
    case QRTSymbolRedTriangle:
        pen.DrawFramed(Red, pointDown);
        break;
    // Other values draw nothing, which also covers unknown numbers from a stream.
    default:
        break;
    }
}

void QRT2DSymbolGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::Symbol2D);
    QRTGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteInt(_mode);
    streamer.WriteFloat(_position.Data(), 2);
    streamer.WriteFloat(_size);
    streamer.WriteInt(_symbol);
}

void QRT2DSymbolGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    // Read as an int and then converted without a check of its range.
    int symbol = 0;
    streamer.ReadInt(_mode);
    streamer.ReadFloat(_position.Data(), 2);
    streamer.ReadFloat(_size);
    streamer.ReadInt(symbol);
    _symbol = static_cast<QRTSymbolType>(symbol);
}

// --- Arrow heads -----------------------------------------------------------------------------------------------------

void QRT2DArrowSymbolGP::Get(float** position, float** direction, float* size, float* angle, QRTSymbolType* symbol,
                             int* mode)
{
    *position = _position.Data();
    *direction = _direction.Data();
    *size = _size;
    *angle = _angle;
    *symbol = _symbol;
    *mode = _mode;
}

void QRT2DArrowSymbolGP::ImmediateDraw(QRTRender& render, const QRTViewpoint*, const QRTViewport* viewport)
{
    // The ratio belongs to the render as a whole and not to a place, so it is used for plane views
    // alone. Elsewhere the size stays in model units.
    const bool isOnScreen = _mode == Millimetres && viewport && IsPlaneView(*viewport);
    DrawShape(render, _position, isOnScreen ? _size * render.GetMMFromModelRatio() : _size);
}

void QRT2DArrowSymbolGP::DrawShape(QRTRender& render, const QRTMathPoint2Df& position, float size) const
{
    const QRTMathDirection2Df direction(_direction);
    // The direction turned clockwise by a quarter: (1, 0) gives (0, -1), the right side of the
    // line.
    const QRTMathVector2Df across(direction.y, -direction.x);
    const Pen pen(render);
    const auto headAt = [&](const QRTMathPoint2Df& tip) {
        const QRTMathPoint2Df base = tip - direction * size;
        // The angle lies between the axis and one edge, so it is half of the opening. For tip (0,
        // 0), direction (1, 0), size 10 and a tangent of 0.5, the points are (-10, -5), (0, 0) and
        // (-10, 5).
        const QRTMathVector2Df halfWidth = across * (std::tan(_angle) * size);
        return std::array{base + halfWidth, tip, base - halfWidth};
    };
    // The tip of the second head lies in the middle of the first one's base.
    const auto first = headAt(position), second = headAt(position - direction * size);
    const auto head = [&](int fill) { pen.DrawPolygon(first, fill); };

    switch (_symbol) {
    case QRTSymbolOpenHead:
        // With the tip as the middle point, a polyline leaves the base open, while a polygon
        // closes it.
        pen.DrawLine(first);
        break;
    case QRTSymbolOutlinedHead:
        head(0);
        break;
    case QRTSymbolHollowHead:
        pen.DrawHollow(head);
        break;
    case QRTSymbolFilledHead:
        head(1);
        break;
    case QRTSymbolDoubleOpenHead:
        pen.DrawLine(first);
        pen.DrawLine(second);
        break;
    case QRTSymbolDoubleFilledHead:
        head(1);
        pen.DrawPolygon(second, 1);
        break;
    case QRTSymbolHalfCircles: { // on both sides of the line, one on its left and one on its right
        const float radius = size / 2;
        // The angle of the left normal, a quarter turn for direction (1, 0). From the right centre
        // it points back to the position, and half a turn more does so from the left one, so both
        // arcs begin there.
        const double start = std::atan2(direction.x, -direction.y), half = FullTurn / 2;
        pen.DrawArc(position + across * radius, radius, start, start + half, 0);
        pen.DrawArc(position - across * radius, radius, start + half, start, 0);
        break;
    }
    default:
        break;
    }
}

namespace {

/// Before, records had the direction and the angle alone.
bool HasWholeArrow(const QRTStreamer& streamer)
{
    return streamer.GetCurrentVersion() >= QRTStreamVersion::ArrowPlaces;
}

} // namespace

void QRT2DArrowSymbolGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::ArrowSymbol2D);
    // Older records lose the mode, position, size and symbol.
    if (HasWholeArrow(streamer))
        QRT2DSymbolGP::Stream(streamer, 0);
    else
        QRTGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteFloat(_direction.Data(), 2);
    streamer.WriteFloat(_angle);
}

void QRT2DArrowSymbolGP::UnStream(QRTStreamer& streamer)
{
    // With an older record, the members that it lacks keep the values they had before.
    if (HasWholeArrow(streamer))
        QRT2DSymbolGP::UnStream(streamer);
    else
        QRTGraphicPrimitive::UnStream(streamer);
    streamer.ReadFloat(_direction.Data(), 2);
    streamer.ReadFloat(_angle);
}
