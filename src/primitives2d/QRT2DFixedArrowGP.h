#pragma once

#include "foundation/QRTDynamicGP.h"
#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"

#include <optional>
#include <string>

/// An arrow in a drawing that always has the same size on the screen. Its lengths are millimetres of the screen. It may have a text
/// at its head, which covers the arrow where that points left or up.
class QRT2DFixedArrowGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT2DFixedArrowGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    QRT2DFixedArrowGP() = default;
    /// headAngle is half of the angle at the tip, in radians.
    QRT2DFixedArrowGP(const QRTMathPoint2Df& position, const QRTMathDirection2Df& direction, float length,
                      float headLength, float headAngle, int filled);

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;

    void AssociateText(const char* text); ///< an empty text changes nothing

private:
    /// What was drawn last, as streams keep it.
    struct Geometry
    {
        QRTMathPoint2Df shaft[2], head[3], text;
    };

    Geometry PlaceAt(float modelUnitsPerMillimetre) const;

    QRTMathPoint2Df _position;
    QRTMathDirection2Df _direction;
    float _length = 0, _headLength = 0, _headAngle = 0;
    std::int32_t _filled = 0;
    Geometry _geometry;
    std::optional<std::string> _text;
};
