#pragma once

#include "looks/QRTVisColor.h"
#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"

#include <cstdint>

/// The ground of an ambiance, with its grid and its mirror image.
class QRTVisPlaneEnvData
{
public:
    /// Those with a Z-buffer hide what lies below the ground, unless its `_color` lets that through.
    enum PositionMode : std::uint32_t {
        QRTVisPositionAutomatic,  ///< under the scene
        QRTVisPositionHalfManual, ///< there too, but as high as `_origin`
        QRTVisPositionHalfManualWithZBuffer,
        QRTVisPositionManual, ///< round `_origin`; a `_baseRadius` above 0 tells how far
        QRTVisPositionManualWithZBuffer
    };
    enum ColorMode : std::uint32_t { QRTVisColorAutomatic, QRTVisColorManual, QRTVisBiColorManual };

    virtual ~QRTVisPlaneEnvData() = default;

    std::uint32_t _activation : 1 = 1;
    std::uint32_t _backFaceActivation : 1 = 0;
    std::uint32_t _fadingStrength : 4 = 3; ///< high ones keep it where it is seen flat; 0: it is never seen
    std::uint32_t _skyLineFading : 7 = 10;
    std::uint32_t _radialRatioFading : 7 = 20;
    std::uint32_t _altitudeRatio : 7 =
        5; ///< gap below the scene, in percent of its diagonal; 0: the scene stands on it
    std::uint32_t _groundActivation : 1 = 1;
    std::uint32_t _backgroundGeneration : 1 = 1; ///< up to the horizon it hides what the backgrounds show there
    std::uint32_t _lightColorActivation : 1 = 1; ///< its colours take on that of the light; 0: they show as they are
    std::uint32_t _gridActivation : 1 = 1;
    std::uint32_t _gridNum : 12 = 20, _subGridNum : 12 = 4;
    std::uint32_t _mirrorBlurNum : 4 = 1;
    QRTMathDirectionf _normal{0, 0, 1}, _direction{1, 0, 0};
    std::uint32_t _positionMode = QRTVisPositionHalfManualWithZBuffer;
    QRTMathPointf _origin;
    float _baseRadius = 0, _radiusRatio = 1;
    std::uint32_t _colorMode = QRTVisBiColorManual;
    QRTVisColor _color, _colorBackgound;
    float _kDiff = 1, _kAmb = 1; ///< of the lights, and of the general one, which comes on top as white as it is
    QRTVisColor _gridCol{0, 0, 0, 255}, _subGridCol{0, 0, 0, 128};
    float _mirrorCoef = 0, _mirrorBlur = 0; ///< a coefficient above 0 makes it a mirror
};
