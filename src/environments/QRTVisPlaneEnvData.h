#pragma once

#include "looks/QRTVisColor.h"
#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"

#include <cstdint>

/// The ground of an ambiance, with its grid and its mirror image.
class QRTVisPlaneEnvData
{
public:
    /// Where the ground lies. With the modes that end in WithZBuffer it hides what lies below it, unless its `_color` is
    /// transparent.
    enum PositionMode : std::uint32_t {
        QRTVisPositionAutomatic,  ///< under the scene
        QRTVisPositionHalfManual, ///< under the scene, but at the height of `_origin`
        QRTVisPositionHalfManualWithZBuffer,
        QRTVisPositionManual, ///< round `_origin`, and as far as `_baseRadius` where that is above 0
        QRTVisPositionManualWithZBuffer
    };
    enum ColorMode : std::uint32_t { QRTVisColorAutomatic, QRTVisColorManual, QRTVisBiColorManual };

    virtual ~QRTVisPlaneEnvData() = default;

    std::uint32_t _activation : 1 = 1;
    std::uint32_t _backFaceActivation : 1 = 0;
    std::uint32_t _fadingStrength : 4 = 3; ///< how strongly the ground is seen from a low camera. 0: it is never seen
    std::uint32_t _skyLineFading : 7 = 10;
    std::uint32_t _radialRatioFading : 7 = 20;
    std::uint32_t _altitudeRatio : 7 = 5; ///< the gap between ground and scene, in percent of the scene's diagonal
    std::uint32_t _groundActivation : 1 = 1;
    std::uint32_t _backgroundGeneration : 1 = 1; ///< 1: up to the horizon the ground hides the backgrounds
    std::uint32_t _lightColorActivation : 1 = 1; ///< 1: light falls on its colours, 0: they are shown as they are
    std::uint32_t _gridActivation : 1 = 1;
    std::uint32_t _gridNum : 12 = 20, _subGridNum : 12 = 4;
    std::uint32_t _mirrorBlurNum : 4 = 1;
    QRTMathDirectionf _normal{0, 0, 1}, _direction{1, 0, 0};
    std::uint32_t _positionMode = QRTVisPositionHalfManualWithZBuffer;
    QRTMathPointf _origin;
    float _baseRadius = 0, _radiusRatio = 1;
    std::uint32_t _colorMode = QRTVisBiColorManual;
    QRTVisColor _color, _colorBackgound;
    float _kDiff = 1, _kAmb = 1; ///< how much it takes of the lamps, and of the light that comes from everywhere
    QRTVisColor _gridCol{0, 0, 0, 255}, _subGridCol{0, 0, 0, 128};
    float _mirrorCoef = 0, _mirrorBlur = 0; ///< with a coefficient above 0 the ground is a mirror
};
