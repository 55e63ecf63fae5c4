#include "primitives2d/QRT2DFixedArrowGP.h"

#include "foundation/QRTRender.h"
#include "primitives2d/PlanePoints.h"

#include <cmath>

using namespace QRTInternal;

namespace {

constexpr unsigned char FixedArrowTag = 165;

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
    const float head = modelUnitsPerMillimetre * _headLength, shaft = modelUnitsPerMillimetre * _length - head;
    const QRTMathVector2Df across(-_direction.y, _direction.x), halfWidth = across * (std::tan(_headAngle) * head);
    const QRTMathPoint2Df base = _position + _direction * shaft;
    constexpr float TextDistance = 0.6f;
    return {{_position, base},
            {base + halfWidth, base + _direction * head, base - halfWidth},
            base + across * (TextDistance * head)};
}
void QRT2DFixedArrowGP::ImmediateDraw(QRTRender&, const QRTViewpoint*, const QRTViewport*) {}
void QRT2DFixedArrowGP::Stream(QRTStreamer&, int) {}
void QRT2DFixedArrowGP::UnStream(QRTStreamer&) {}
