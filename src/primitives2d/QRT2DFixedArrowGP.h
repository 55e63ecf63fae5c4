#pragma once

#include "foundation/QRTDynamicGP.h"
#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"

#include <optional>
#include <string>

/// An arrow in a drawing that keeps its size on the screen: its lengths are millimetres there. A text may begin left of its
/// head: it stands beside arrows to the right and down, and lies across those that point left or up.
class QRT2DFixedArrowGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT2DFixedArrowGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    QRT2DFixedArrowGP() = default;
    QRT2DFixedArrowGP(const QRTMathPoint2Df& position, const QRTMathDirection2Df& direction, float length,
                      float headLength, float headAngle, int filled); ///< headAngle: half the opening, radians

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;

    void AssociateText(const char* text); ///< empty: stays as it was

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
