#pragma once

#include "geometry/QRT4x4Matrix.h"
#include "primitives3d/QRT3DLightSourceGP.h"
#include "reps3d/QRT3DRep.h"

class QRTTexturePixelImage;

/// A lamp that hangs in the scene, or the sun, whose direction is the way to it. A view has up to
/// 32 lamps, with those of the viewer: if there are more, the last ones of the scene stay dark. A
/// lamp shines also while it is hidden. QRTSupport::AddShadowingLight makes it throw shadows.
class QRT3DLightSourceRep : public QRT3DRep
{
    QRTDeclareClass(QRT3DLightSourceRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    QRT3DLightSourceRep();
    QRT3DLightSourceRep(QRTLightSourceType type, QRTLightSourceMode mode, const QRTMathPointf& position,
                        const QRTMathDirectionf& direction, float cutOffAngle);
    QRT3DLightSourceRep(QRTLightSourceType type, QRTLightSourceMode mode, const QRTMathPointf& position,
                        const QRTMathDirectionf& direction, const QRTMathDirectionf& up, const QRTMathDirectionf& right,
                        const float* ambient, const float* diffuse, const float* specular, float cutOffAngle,
                        float exponent, float innerAngle, float constant, float linear, float quadratic, float falloff1,
                        float falloff2, float area1, float area2, const float* areaPair);
    QRT3DLightSourceRep(const QRT3DLightSourceRep& other);
    QRT3DLightSourceRep& operator=(const QRT3DLightSourceRep& other); ///< with a copy of the shadow's texture
    ~QRT3DLightSourceRep() override;
    static QRT3DLightSourceRep* CreateRep();
    static QRT3DLightSourceRep* CreateRep(QRTLightSourceType type, QRTLightSourceMode mode,
                                          const QRTMathPointf& position, const QRTMathDirectionf& direction,
                                          float cutOffAngle);

    void DrawShading(QRTRender& render, int inside) override;

    // Angles count from 0 to 90, or 360: others leave the light as it was
    void SetType(QRTLightSourceType type);
    void SetMode(QRTLightSourceMode mode);
    void SetLocationParameters(const QRTMathPointf& position, const QRTMathDirectionf& direction);
    void SetUpAndRightParameters(const QRTMathDirectionf& up, const QRTMathDirectionf& right);
    /// The exponent 0 lights the cone evenly, higher ones its middle most. A negative one stays for good.
    void SetSpotLightParameters(float cutOffAngle, float exponent);
    void SetAttenuationParameters(float constant, float linear, float quadratic);
    // Kept for hosts: pictures don't show them. A spot's exponent makes its light fade towards the border of its cone
    void SetSpotLightInnerParameters(float angle);
    void SetFalloffParameters(float first, float second);
    void SetAreaParameters(float first, float second, float* pair);

    void SetColorParameters(const float* ambient, const float* diffuse, const float* specular); ///< null keeps a colour
    void SetApplicativeMode(unsigned mode);

    void GetType(QRTLightSourceType& type) const { type = _light.type; }
    void GetMode(QRTLightSourceMode& mode) const { mode = _light.mode; }
    void GetLocationParameters(QRTMathPointf& position, QRTMathDirectionf& direction) const;
    void GetUpAndRightParameters(QRTMathDirectionf& up, QRTMathDirectionf& right) const;
    void GetSpotLightParameters(float& cutOffAngle, float& exponent) const;
    void GetSpotLightInnerParameters(float& angle) const { angle = _light.innerAngle; }
    void GetFalloffParameters(float& first, float& second) const;
    void GetAttenuationParameters(float& constant, float& linear, float& quadratic) const;
    void GetAreaParameters(float& first, float& second, float** pair) const; ///< through both pointers of `pair`
    void GetColorParameters(const float** ambient, const float** diffuse, const float** specular) const;
    unsigned GetApplicativeMode() const { return _light.applicativeMode; }

    // Its shadow
    void SetShadowTexture(QRTTexturePixelImage* texture); ///< holds it
    QRTTexturePixelImage* GetShadowTextureToModify() const { return _shadow; }
    void SetProjectionMatrix(const QRT4x4Matrix& matrix) { _projection = matrix; }
    QRT4x4Matrix GetProjectionMatrix() const { return _projection; }
    void SetModelviewMatrix(const QRT4x4Matrix& matrix) { _modelView = matrix; }
    QRT4x4Matrix GetModelviewMatrix() const { return _modelView; }
    void SetNear(float distance) { _near = distance; }
    float GetNear() const { return _near; }
    void SetRefreshShadowMapFlag(int on) { _mustRefreshShadow = on; }
    int GetRefreshShadowMapFlag() const { return _mustRefreshShadow; }
    void SetAutomaticNearPlanFlag(short on) { _isNearAutomatic = on; }
    short GetAutomaticNearPlanFlag() const { return _isNearAutomatic; }
    int GetNothingInLightFlag() const { return 0; }
    void SetNothingInLightFlag(int) {}

    bool IsSeenAs(const QRT3DLightSourceGP& light) const { return &light == _primitive; } ///< in what a frame draws
    void SetActive(int on) { _isActive = on; } ///< whether the support has a light left for it
    int IsActive() const { return _isActive; }

private:
    explicit QRT3DLightSourceRep(const QRTLightParameters& light);
    void BuildGP();

    QRTLightParameters _light;
    QRT3DLightSourceGP* _primitive = nullptr;
    QRTTexturePixelImage* _shadow = nullptr; // held by AddReference
    QRT4x4Matrix _projection, _modelView;
    float _near = -1;
    int _isActive = 1, _mustRefreshShadow = 1;
    short _isNearAutomatic = 1;
};
