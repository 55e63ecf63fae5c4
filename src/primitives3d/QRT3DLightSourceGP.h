#pragma once

#include "foundation/QRTGraphicPrimitive.h"
#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"

enum QRTLightSourceType : std::int32_t {
    QRTDirectionalLight, ///< its direction points towards it
    QRTSpotLight,        ///< its direction is the axis of the cone
    QRTPointLight
};
enum QRTLightSourceMode : std::int32_t {
    QRTLightOfEye, ///< x to the right, y up, z to the viewer
    QRTLightOfScene
};

/// What there is to say of a light. Angles are in degrees, from the axis of the cone; 180 and 360 shine all around.
struct QRTLightParameters
{
    static constexpr QRTMathDirectionf NoDirection = QRTMathDirectionf::Stored(0, 0, 0);

    QRTLightSourceType type = QRTDirectionalLight;
    QRTLightSourceMode mode = QRTLightOfEye;
    QRTMathPointf position;
    QRTMathDirectionf direction = NoDirection, up = NoDirection, right = NoDirection;
    float innerAngle = 180, cutOffAngle = 180, exponent = 0;
    float falloff[2] = {0, 1};
    float attenuation[3] = {1, 0, 0}; ///< constant, linear, quadratic
    float area[2] = {0, 0}, areaPair[2] = {0, 0};
    float ambient[4] = {0, 0, 0, 1}, diffuse[4] = {0.5f, 0.5f, 0.5f, 1}, specular[4] = {0.7f, 0.7f, 0.7f, 1};
    unsigned applicativeMode = 0;
};

/// Switches a light on, for what a frame draws after it.
class QRT3DLightSourceGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRT3DLightSourceGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;

    QRT3DLightSourceGP();
    explicit QRT3DLightSourceGP(const QRTLightParameters& light) : _light(light) {}
    /// Shines white; the angle is that of the whole and of the inner cone.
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
    // What is asked through pointers may be null
    void Get(QRTLightSourceType& type, QRTLightSourceMode& mode, QRTMathPointf& position, QRTMathDirectionf& direction,
             float* cutOffAngle, float* exponent, float* constant, float* linear, float* quadratic) const;
    void Get(QRTLightSourceType& type, QRTLightSourceMode& mode, QRTMathPointf& position, QRTMathDirectionf& direction,
             QRTMathDirectionf& up, QRTMathDirectionf& right, float* cutOffAngle, float* exponent, float* innerAngle,
             float* constant, float* linear, float* quadratic, float* falloff1, float* falloff2, float* area1,
             float* area2, float* areaPair) const;
    void GetColor(const float** ambient, const float** diffuse, const float** specular) const; ///< null: not asked
    void SetColor(const float* ambient, const float* diffuse, const float* specular);
    void SetApplicativeMode(unsigned mode) { _light.applicativeMode = mode; }
    unsigned GetApplicativeMode() const { return _light.applicativeMode; }

private:
    QRTLightParameters _light;
};
