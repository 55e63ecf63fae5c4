/*
 * Holds two simple shapes, a rectangle with sides parallel to the axes and a strip of coloured
 * quadrilaterals. Both hand themselves to the render, which asks for their data through Get.
 */
#include "primitives2d/QRT2DRectangleGP.h"

#include "primitives2d/PlanePoints.h"
#include "primitives2d/QRT2DQuadStripGP.h"

#include <algorithm>

using namespace QRTInternal;

// The corners may be any two opposite ones, in either order: (5, 1) and (2, 4) become minimum (2,
// 1) and maximum (5, 4).
QRT2DRectangleGP::QRT2DRectangleGP(const float* corner1, const float* corner2, int fill)
    : _fill(fill),
      _maximum(QRTMathPoint2Df::GetMaximum(QRTMathPoint2Df(corner1), QRTMathPoint2Df(corner2))),
      _minimum(QRTMathPoint2Df::GetMinimum(QRTMathPoint2Df(corner1), QRTMathPoint2Df(corner2)))
{}

void QRT2DRectangleGP::Get(float** minimum, float** maximum, int* fill)
{
    *minimum = _minimum.Data();
    *maximum = _maximum.Data();
    *fill = _fill;
}

void QRT2DRectangleGP::Draw(QRTRender& render)
{
    render.Draw2DRectangle(*this);
}

int QRT2DRectangleGP::DetailCulling(QRTRender* render)
{
    // Two corners are stored, so the other two are put together here, going around the rectangle.
    const float corners[] = {_minimum.x, _minimum.y, _minimum.x, _maximum.y,
                             _maximum.x, _maximum.y, _maximum.x, _minimum.y};
    return HasDrawablePoint(render, corners, 4);
}

void QRT2DRectangleGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::Rectangle2D);
    QRTGraphicPrimitive::Stream(streamer, 0);
    // One byte holds the filling, so values above 255 lose their upper part.
    streamer.WriteUChar(static_cast<unsigned char>(_fill));
    streamer.WriteFloat(_maximum.Data(), 2);
    streamer.WriteFloat(_minimum.Data(), 2);
}

void QRT2DRectangleGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    unsigned char fill = 0;
    streamer.ReadUChar(fill);
    _fill = fill;
    // The maximum comes first, as it was written. The two are not sorted again.
    streamer.ReadFloat(_maximum.Data(), 2);
    streamer.ReadFloat(_minimum.Data(), 2);
}

// --- Quad strip ------------------------------------------------------------------------------------------------------

QRT2DQuadStripGP::QRT2DQuadStripGP(const float* points, int count, const float* colors)
    : _points(points, points + 2 * std::size_t(std::max(count, 0))),
      _colors(colors, colors + 3 * std::size_t(std::max(count, 0)))
{}

void QRT2DQuadStripGP::Draw(QRTRender& render)
{
    render.Draw2DQuadStrip(*this);
}

// The count follows from the coordinates: 8 floats are 4 points, which go with 12 colour values.
void QRT2DQuadStripGP::Get(float** points, int* count, float** colors)
{
    *points = _points.data();
    *count = static_cast<int>(_points.size() / 2);
    *colors = _colors.data();
}
