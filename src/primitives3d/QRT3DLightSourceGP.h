#pragma once

#include "foundation/QRTGraphicPrimitive.h"
#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"

enum QRTLightSourceType : std::int32_t {
    QRTDirectionalLight, ///< light from one direction, as that of the sun. The direction points to the light
    QRTSpotLight,        ///< a cone of light, whose axis is the direction
    QRTPointLight
};
enum QRTLightSourceMode : std::int32_t {
    QRTLightOfEye, ///< it moves with the camera. x points to the right, y up, z to the viewer
    QRTLightOfScene
};

/// The numbers of a light. Angles are in degrees, from the axis of the cone to its side. With 180 and 360 it shines in all
/// directions.
struct QRTLightParameters
{
    static constexpr QRTMathDirectionf NoDirection = QRTMathDirectionf::Stored(0, 0, 0);

    QRTLightSourceType type = QRTDirectionalLight;
    QRTLightSourceMode mode = QRTLightOfEye;
    QRTMathPointf position;
    QRTMathDirectionf direction = NoDirection, up = NoDirection, right = NoDirection;
    float innerAngle = 180, cutOffAngle = 180, exponent = 0;
    float falloff[2] = {0, 1};
    /// How it grows weaker with the distance: a constant, a linear and a quadratic part.
    float attenuation[3] = {1, 0, 0};
    float area[2] = {0, 0}, areaPair[2] = {0, 0};
    float ambient[4] = {0, 0, 0, 1}, diffuse[4] = {0.5f, 0.5f, 0.5f, 1}, specular[4] = {0.7f, 0.7f, 0.7f, 1};
    unsigned applicativeMode = 0;
};

/// A light. It falls on all that a frame draws after it.
class QRT3DLightSourceGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRT3DLightSourceGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;

    QRT3DLightSourceGP();
    explicit QRT3DLightSourceGP(const QRTLightParameters& light) : _light(light) {}
    /// The light is white, and has no softer border: the inner cone is as wide as the whole one.
    QRT3DLightSourceGP(QRTLightSourceType type, QRTLightSourceMode mode, const QRTMathPointf& position,
                       const QRTMathDirectionf& direction, float angle, float exponent, float constant, float linear,
                       float quadratic);
    QRT3DLightSourceGP(QRTLightSourceType type, QRTLightSourceMode mode, const QRTMathPointf& position,
                       const QRTMathDirectionf& direction, const QRTMathDirectionf& up, const QRTMathDirectionf& right,
                       const float* ambient, const float* diffuse, const float* specular, float cutOffAngle,
                       float exponent, float innerAngle, float constant, float linear, float quadratic, float falloff1,
                       float falloff2, float area1, float area2, const float* areaPair);

    const QRTVizMetaClass& MetaClass() const override;
    const char* VizIsA() const override;
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void Draw(QRTRender& render) override;

    const QRTLightParameters& Get() const { return _light; }
    // Pass null for what you don't want to know
    void Get(QRTLightSourceType& type, QRTLightSourceMode& mode, QRTMathPointf& position, QRTMathDirectionf& direction,
             float* cutOffAngle, float* exponent, float* constant, float* linear, float* quadratic) const;
    void Get(QRTLightSourceType& type, QRTLightSourceMode& mode, QRTMathPointf& position, QRTMathDirectionf& direction,
             QRTMathDirectionf& up, QRTMathDirectionf& right, float* cutOffAngle, float* exponent, float* innerAngle,
             float* constant, float* linear, float* quadratic, float* falloff1, float* falloff2, float* area1,
             float* area2, float* areaPair) const;
    /// Pass null for what you don't want to know.
    void GetColor(const float** ambient, const float** diffuse, const float** specular) const;
    void SetColor(const float* ambient, const float* diffuse, const float* specular);
    void SetApplicativeMode(unsigned mode) { _light.applicativeMode = mode; }
    unsigned GetApplicativeMode() const { return _light.applicativeMode; }

private:
    QRTLightParameters _light;
};
