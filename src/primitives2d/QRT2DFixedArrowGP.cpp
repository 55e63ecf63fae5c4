/*
 * Draws an arrow whose points are computed anew for each frame from millimetres of the screen, so
 * that zooming doesn't change its size. PlaceAt finds the points, and ImmediateDraw keeps them in
 * the object before it draws them. Stream writes these kept points too, so they are those of the
 * last drawing. Stream and UnStream have to handle the same fields in the same order.
 */
#include "primitives2d/QRT2DFixedArrowGP.h"

#include "foundation/QRTRender.h"
#include "primitives2d/PlanePoints.h"
#include "primitives2d/PlaneSizes.h"
#include "system/QRTUnicodeString.h"

#include <cmath>

using namespace QRTInternal;

namespace {

// Six points of two floats: 2 of the shaft, 3 of the head, 1 of the text. They are streamed as one
// block from the first on, so Geometry must hold nothing else and keep its order.
constexpr int NumbersOfGeometry = 12;

} // namespace

QRT2DFixedArrowGP::QRT2DFixedArrowGP(const QRTMathPoint2Df& position, const QRTMathDirection2Df& direction,
                                     float length, float headLength, float headAngle, int filled)
    : _position(position),
      _direction(direction),
      _length(length),
      _headLength(headLength),
      _headAngle(headAngle),
      _filled(filled)
{}

void QRT2DFixedArrowGP::AssociateText(const char* text)
{
    if (text && *text)
        _text = text;
}

QRT2DFixedArrowGP::Geometry QRT2DFixedArrowGP::PlaceAt(float modelUnitsPerMillimetre) const
{
    // The whole length includes the head. Length 10 and head 3 at 2 units per millimetre give a
    // head of 6 and a shaft of 14.
    const float head = modelUnitsPerMillimetre * _headLength, shaft = modelUnitsPerMillimetre * _length - head;
    // The direction turned a quarter counter-clockwise: (1, 0) gives (0, 1). The tangent of the
    // half angle makes half of the width from the length of the head.
    const QRTMathVector2Df across(-_direction.y, _direction.x), halfWidth = across * (std::tan(_headAngle) * head);
    const QRTMathPoint2Df base = _position + _direction * shaft;
    constexpr float TextDistance = 0.6f;
    return {{_position, base},
            {base + halfWidth, base + _direction * head, base - halfWidth},
            base + across * (TextDistance * head)};
}

void QRT2DFixedArrowGP::ImmediateDraw(QRTRender& render, const QRTViewpoint*, const QRTViewport* viewport)
{
    // The scale is taken at the position, the one point that doesn't depend on it.
    _geometry = PlaceAt(GetMillimetre(render, viewport, _position));
    render.ImmediateDraw2DPolyline(_geometry.shaft[0].Data(), 2, QRTTessOrdinary);
    render.ImmediateDraw2DPolygon(_geometry.head[0].Data(), 3, _filled, 0, nullptr, nullptr, nullptr, QRTTessOrdinary);
    if (_text)
        render.ImmediateDraw2DAnnotationText(_geometry.text.Data(), QRTUnicodeString(_text->c_str()), QRTAnchorBaseLeft,
                                             0, 0, nullptr, nullptr);
}

// | position | direction | length, head, angle | filled | what was drawn last | text |

void QRT2DFixedArrowGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (!WriteNewTag(streamer, withTag, QRTRecordTag::FixedArrow2D))
        return;
    QRTGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteFloat(_position.Data(), 2);
    streamer.WriteFloat(_direction.Data(), 2);
    for (const float number : {_length, _headLength, _headAngle})
        streamer.WriteFloat(number);
    streamer.WriteInt(_filled);
    streamer.WriteFloat(_geometry.shaft[0].Data(), NumbersOfGeometry);
    // A missing text is written as a length of 0, with no characters after it.
    const int length = _text ? static_cast<int>(_text->size()) : 0;
    streamer.WriteInt(length);
    if (length)
        streamer.WriteChar(_text->data(), length);
}

void QRT2DFixedArrowGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    streamer.ReadFloat(_position.Data(), 2);
    streamer.ReadFloat(_direction.Data(), 2);
    for (float* number : {&_length, &_headLength, &_headAngle})
        streamer.ReadFloat(*number);
    streamer.ReadInt(_filled);
    streamer.ReadFloat(_geometry.shaft[0].Data(), NumbersOfGeometry);
    // The string gets its full length first, as the characters are read straight into it. A count
    // of 0 leaves an empty text, which is written as 0 again.
    _text.emplace(ReadCount(streamer, 1), '\0');
    streamer.ReadChar(_text->data(), static_cast<int>(_text->size()));
}
