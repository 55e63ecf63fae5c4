#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "environments/QRTVisInfiniteEnvironmentExtendedData.h"

class QRT3DBagRep;
class QRT3DLightSourceRep;

/// A light of an ambiance as a support shows it: how much of it is above the ground, and what it throws there. What lights
/// the scene stands in a bag of the support's surroundings.
class QRTVisInfiniteLight : public QRTVizBaseIUnknown
{
public:
    static QRTVisInfiniteLight* Create(const QRTVisLightEnvExtendedData& light, const QRTVisPlaneEnvData& ground,
                                       QRT3DBagRep& bag, unsigned isFixedToScene); ///< 0: it moves with the eye
    ~QRTVisInfiniteLight() override;

    /// The light that it adds to a plane with this normal.
    void ComputePlaneColor(QRTVisColorf& out, const QRTMathDirectionf& normal) const;
    const QRTMathDirectionf& GetDirection() const { return _direction; } ///< the direction in which it shines
    const QRTVisColor& GetColor() const { return _color; }
    float GetVisibility() const { return _visibility; } ///< how much of it is above the ground, from 0 to 1
    float GetIntensity() const { return _intensity; }

    int IsShadowActivated() const { return _shadow.isOn; }
    const QRTVisColor& GetShadowColor() const { return _shadow.color; }
    unsigned GetShadowBlurType() const { return _shadow.blurType; }
    unsigned GetShadowBlurSize() const { return _shadow.blurSize; }
    unsigned GetShadowMapSize() const { return _shadow.mapSize; } ///< the number of pixels on each side

private:
    QRTVisInfiniteLight() = default;
    void Build(const QRTVisLightEnvExtendedData& light, const QRTVisPlaneEnvData& ground, QRT3DBagRep& bag,
               bool isFixedToScene);
    void SinkBelow(const QRTMathDirectionf& normal, const QRTVisLightEnvExtendedData& light);

    QRT3DLightSourceRep* _source = nullptr;
    QRTVisColor _color;
    QRTMathDirectionf _direction;
    float _visibility = 1, _intensity = 1;
    struct
    {
        bool isOn = false;
        QRTVisColor color;
        unsigned blurType = 0, blurSize = 4, mapSize = 512;
    } _shadow;
};
