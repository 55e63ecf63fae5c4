/*
 * Turns a packed one-bit image into runs of black pixels when it is built, and draws these runs
 * over one white rectangle for each frame. The runs lie by row from the lowest one and from left
 * to right within a row. Drawing counts on that order, both to join thin rows into lines and to
 * leave out runs while the view moves. Positions are computed in double and become float just
 * before they go to the render.
 */
#include "primitives2d/QRT2DBitmapGP.h"

#include "foundation/QRTRender.h"
#include "geometry/QRT2DBoundingBox.h"
#include "system/As.h"
#include "viewpoints/QRT2DViewport.h"
#include "viewpoints/QRTViewpoint.h"

#include <limits>

namespace {

// Equals no finite row, and any distance from it is infinite, so the first run passes the tests
// for animation.
constexpr double Nowhere = -std::numeric_limits<double>::infinity();

struct Span
{
    double first, end, row;
};

void DrawRectangle(QRTRender& render, const Span& span, double height)
{
    const auto x0 = static_cast<float>(span.first), x1 = static_cast<float>(span.end),
               y0 = static_cast<float>(span.row), y1 = static_cast<float>(span.row + height);
    const float corners[] = {x0, y0, x1, y0, x1, y1, x0, y1};
    render.ImmediateDraw2DPolygon(corners, 4, 1, 0, nullptr, nullptr, nullptr, QRTTessOrdinary);
}

/// Rows below the height of a screen pixel are drawn as lines, which run on over gaps of one pixel.
class Lines
{
public:
    // The small surplus lets a gap of exactly one pixel pass despite rounding.
    Lines(QRTRender& render, double gap) : _render(render), _gap(gap * 1.001) {}
    // Add draws a line only when the next one begins, so the last line is drawn here.
    ~Lines() { Flush(); }
    Lines(const Lines&) = delete;
    Lines& operator=(const Lines&) = delete;

    // Needs spans in the order of the runs. With pixels 1 wide, 0 to 3 and 4 to 6 become one line
    // from 0 to 6, while a span from 8 on starts a new one.
    void Add(const Span& span)
    {
        if (span.row == _line.row && span.first - _line.end <= _gap) {
            _line.end = span.end;
            return;
        }
        Flush();
        _line = span;
    }

private:
    void Flush()
    {
        if (_line.row == Nowhere)
            return;
        const auto y = static_cast<float>(_line.row);
        const float ends[] = {static_cast<float>(_line.first), y, static_cast<float>(_line.end), y};
        _render.ImmediateDraw2DPolyline(ends, 2, QRTTessOrdinary);
    }

    QRTRender& _render;
    double _gap;
    Span _line{Nowhere, Nowhere, Nowhere};
};

} // namespace

QRT2DBitmapGP::QRT2DBitmapGP(float x, float y, const unsigned char* bits, int width, int height, int polarity,
                             float pixelWidth, float pixelHeight, float /*thirdScale*/)
    : _x(x), _y(y), _pixelWidth(pixelWidth), _pixelHeight(pixelHeight), _width(width), _height(height)
{
    // Rounds up to whole bytes: 10 pixels take 2.
    const std::ptrdiff_t rowBytes = (std::ptrdiff_t{width} + 7) / 8;
    for (int row = 0; row < height; ++row) {
        const unsigned char* const line = bits + (height - 1 - row) * rowBytes;
        const auto isBlack = [&](int i) { return ((line[i / 8] >> (7 - i % 8)) & 1) == (polarity ? 0 : 1); };
        for (int i = 0; i < width; ++i) {
            if (!isBlack(i))
                continue;
            const int first = i;
            // Stops at the first pixel that isn't black, so the outer loop may step over it. The
            // bits 11100110 give the runs 0 to 3 and 5 to 7.
            while (i < width && isBlack(i))
                ++i;
            _runs.push_back({row, first, i});
        }
    }
    _runs.shrink_to_fit();
}

QRT2DBoundingBox QRT2DBitmapGP::GetBoundingBox() const
{
    const auto x = static_cast<float>(_x), y = static_cast<float>(_y);
    return {x, x + static_cast<float>(_width) * _pixelWidth, y, y + static_cast<float>(_height) * _pixelHeight};
}

void QRT2DBitmapGP::ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport)
{
    constexpr int White = -1, Black = 0xFF;
    render.SetForegroundRGBA(White);
    // Stands for the white pixels together, and covers what was drawn below the image.
    DrawRectangle(render, {_x, _x + double{_pixelWidth} * _width, _y}, double{_pixelHeight} * _height);
    render.SetForegroundRGBA(Black);
    render.SetLineAttributes(1, 1);

    // Set only where there is a window, which the test in the loop asks for first.
    float xMin, xMax, yMin, yMax;
    const auto* const window = QRTInternal::As<QRT2DViewport>(viewport);
    if (window)
        window->GetParameter(&xMin, &xMax, &yMin, &yMax);
    const double pixel = render.GetPixelFromModelRatio();
    const bool isAnimated = viewpoint && viewpoint->IsAnimated();
    const bool drawsLines = _pixelHeight < pixel && !render.IsAKindOf("QRTPrintRender");
    Lines lines(render, _pixelWidth);
    double lastRow = Nowhere, lastEnd = Nowhere;
    for (const Run& run : _runs) {
        const Span span{_x + double{_pixelWidth} * run.first, _x + double{_pixelWidth} * run.end,
                        _y + double{_pixelHeight} * run.row};
        if (window && (span.first > xMax || span.end < xMin || span.row > yMax || span.row + _pixelHeight < yMin))
            continue;
        if (isAnimated) { // only what another pixel of the screen shows
            if (span.row != lastRow) {
                // Measured from the last row drawn. With rows 0.3 high and a pixel of 1, rows 1
                // and 2 after row 0 end at 0.6 and 0.9 and are left out, while row 3 reaches 1.2
                // and is drawn.
                if (span.row + _pixelHeight - lastRow < pixel)
                    continue;
                lastEnd = Nowhere;
            }
            if (span.end - lastEnd < pixel)
                continue;
        }
        if (drawsLines)
            lines.Add(span);
        else
            DrawRectangle(render, span, _pixelHeight);
        // Runs left out don't come here, so their small steps add up until they reach a whole
        // pixel.
        lastRow = span.row;
        lastEnd = span.end;
    }
}
