/*
 * Turns the data of one light into what a support needs: its visible share, its color, its shadow
 * settings and, if it lights geometry, a directional source in the given bag. Build runs once,
 * from Create, and lets SinkBelow settle direction and visibility first, because color and source
 * depend on both. A light that the ground hides entirely stops there, without source or shadow.
 */
#include "environments/QRTVisInfiniteLight.h"

#include "geometry/QRT3DBoundingSphere.h"
#include "mathematics/QRTMathConstants.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DLightSourceRep.h"

#include <cmath>

QRTVisInfiniteLight* QRTVisInfiniteLight::Create(const QRTVisLightEnvExtendedData& light,
                                                 const QRTVisPlaneEnvData& ground, QRT3DBagRep& bag,
                                                 unsigned isFixedToScene)
{
    auto* const built = new QRTVisInfiniteLight;
    built->Build(light, ground, bag, isFixedToScene != 0);
    return built;
}

QRTVisInfiniteLight::~QRTVisInfiniteLight()
{
    if (_source)
        _source->Destroy();
}

/// A sun fades while its halo crosses the horizon, and shines from just above it meanwhile.
void QRTVisInfiniteLight::SinkBelow(const QRTMathDirectionf& normal, const QRTVisLightEnvExtendedData& light)
{
    const QRTMathVector n(normal), d(_direction);
    // A light that shines straight down on a ground with normal (0, 0, 1) gives -1.
    const double towards = n * d; // above 0: it comes from below the ground
    if (light.type != QRTVisSun) {
        _visibility = towards < 0;
        return;
    }
    const double half = light.sun._angleHalo / 2 * QRTDegreeToRadian, edge = std::sin(half);
    // A halo of 10 degrees has half = 5 and edge = 0.087, so the sun fades between 0.087 and
    // -0.087. Without a halo edge is 0, the middle branch is out of reach and nothing is divided
    // by zero.
    if (towards > edge) {
        _visibility = 0;
    } else if (towards > -edge) {
        // The new direction lies halfway between the horizon and the upper rim of the halo. With
        // half = 5 and the sun's center on the horizon it dips 2.5 degrees, and the visibility is
        // about 0.25. It reaches 0 at edge and 1 at -edge, so there is no jump.
        QRTMathVector along = d - towards * n;
        along.Normalize();
        const QRTMathVector below = towards * along - std::sqrt(1 - towards * towards) * n;
        QRTMathVector rim = std::cos(half) * d + std::sin(half) * below;
        rim.Normalize();
        QRTMathVector shining = 0.5 * along + 0.5 * rim;
        shining.Normalize();
        _visibility = static_cast<float>(1 - (shining * along - std::cos(half)) / (1 - std::cos(half)));
        _direction = QRTMathDirectionf(QRTMathVectorf(shining));
    }
}

void QRTVisInfiniteLight::Build(const QRTVisLightEnvExtendedData& light, const QRTVisPlaneEnvData& ground,
                                QRT3DBagRep& bag, bool isFixedToScene)
{
    _direction = light._direction;
    if (ground._activation && light._influencedByPlane)
        SinkBelow(ground._normal, light);
    // Written this way it also turns a NaN into 0.
    if (!(_visibility > 0)) {
        _visibility = 0;
        return;
    }
    _intensity = light._intensity;
    const float strength = _intensity * _visibility;
    const QRTVisColorf color = QRTVisColorf(light._color) * (light._kDiff * strength);
    _color = QRTVisColor(color);
    if (light._geometryActivation && _intensity > 0) {
        constexpr float Everywhere = 180, none[] = {0, 0, 0, 1};
        constexpr unsigned OfAmbiance = 2;
        const float shine = light._kSpec * strength;
        const float diffuse[] = {color.Red(), color.Green(), color.Blue(), 1}, specular[] = {shine, shine, shine, 1};
        _source = new QRT3DLightSourceRep(QRTDirectionalLight, isFixedToScene ? QRTLightOfScene : QRTLightOfEye,
                                          QRTMathPointf(), QRTMathDirectionf(-QRTMathVectorf(_direction)), Everywhere);
        _source->SetApplicativeMode(OfAmbiance);
        QRT3DBoundingSphere everywhere;
        everywhere.SetInfinite();
        _source->SetBoundingElement(everywhere);
        _source->SetShowMode(0, 0);
        _source->SetShowFreeMode(1);
        _source->SetColorParameters(none, diffuse, specular);
        bag.AddChild(*_source);
    }
    constexpr unsigned MapSizes[] = {64, 128, 256, 512, 1024}, Usual = 512;
    // An index, not a size: 2 gives 256 pixels, and 5 or more gives the usual 512.
    _shadow = {light._shadowActivation != 0, light._shadowColor, light._shadowBlurType, light._shadowBlurSize,
               light._shadowMapSize < std::size(MapSizes) ? MapSizes[light._shadowMapSize] : Usual};
}

void QRTVisInfiniteLight::ComputePlaneColor(QRTVisColorf& out, const QRTMathDirectionf& normal) const
{
    // Straight down gives slope 0 and the full color, a grazing light slope 1 and nothing. At 60
    // degrees from the normal slope is 0.5, which leaves 0.75.
    const float slope = 1 + QRTMathVectorf(_direction) * QRTMathVectorf(normal);
    out = QRTVisColorf(_color) * ((1 - slope * slope) * _visibility);
}
