/*
 * Holds the parameters of a light and a primitive made from them, which is what gets drawn. The
 * parameters in _light are the source: most setters change them and then call BuildGP, which
 * throws the primitive away, makes a new one and reports the changed look. The getters read _light
 * and never ask the primitive. A shadow picture is held beside this by reference count, with a
 * flag that tells when it must be refreshed.
 */
#include "reps3d/QRT3DLightSourceRep.h"

#include "images/QRTTexturePixelImage.h"

#include <algorithm>

namespace {

// Accepts 0 to 90 degrees, both included, and exactly 360. So 45 and 360 pass, while 120, 359 and
// -1 don't.
bool IsAngle(float angle)
{
    constexpr float AllAround = 360;
    return (angle >= 0 && angle <= 90) || angle == AllAround;
}

} // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

QRT3DLightSourceRep::QRT3DLightSourceRep(const QRTLightParameters& light) : _light(light)
{
    SetShowFreeMode(1);
    _bounds.SetInfinite(); // it shines into the picture from wherever it stands
    BuildGP();
}

QRT3DLightSourceRep::QRT3DLightSourceRep() : QRT3DLightSourceRep(QRTLightParameters()) {}

// Parameters that aren't named here keep the defaults of QRTLightParameters.
QRT3DLightSourceRep::QRT3DLightSourceRep(QRTLightSourceType type, QRTLightSourceMode mode,
                                         const QRTMathPointf& position, const QRTMathDirectionf& direction,
                                         float cutOffAngle)
    : QRT3DLightSourceRep(QRTLightParameters{
          .type = type, .mode = mode, .position = position, .direction = direction, .cutOffAngle = cutOffAngle})
{}

// A temporary primitive turns the long row of arguments into one set of parameters. It lives until
// the constructor it calls has finished, so the light is copied into _light in time.
QRT3DLightSourceRep::QRT3DLightSourceRep(QRTLightSourceType type, QRTLightSourceMode mode,
                                         const QRTMathPointf& position, const QRTMathDirectionf& direction,
                                         const QRTMathDirectionf& up, const QRTMathDirectionf& right,
                                         const float* ambient, const float* diffuse, const float* specular,
                                         float cutOffAngle, float exponent, float innerAngle, float constant,
                                         float linear, float quadratic, float falloff1, float falloff2, float area1,
                                         float area2, const float* areaPair)
    : QRT3DLightSourceRep(QRT3DLightSourceGP(type, mode, position, direction, up, right, ambient, diffuse, specular,
                                             cutOffAngle, exponent, innerAngle, constant, linear, quadratic, falloff1,
                                             falloff2, area1, area2, areaPair)
                              .Get())
{}

// The light is first built with defaults, so that the assignment finds an object in order, with a
// primitive to replace.
QRT3DLightSourceRep::QRT3DLightSourceRep(const QRT3DLightSourceRep& other) : QRT3DLightSourceRep()
{
    *this = other;
}

QRT3DLightSourceRep& QRT3DLightSourceRep::operator=(const QRT3DLightSourceRep& other)
{
    if (this == &other)
        return *this;
    QRT3DRep::operator=(other);
    _light = other._light;
    // The copy gets a picture of its own, so refreshing the shadow of one light doesn't alter that
    // of the other.
    SetShadowTexture(other._shadow ? new QRTTexturePixelImage(*other._shadow) : nullptr);
    // A copy starts out active whatever the other light was, and its shadow is marked to be made
    // anew.
    _isActive = _mustRefreshShadow = 1;
    BuildGP();
    return *this;
}

QRT3DLightSourceRep::~QRT3DLightSourceRep()
{
    // Passing null gives back the reference to the picture and leaves none in its place.
    SetShadowTexture(nullptr);
    QRTGraphicPrimitive::Destroy(_primitive);
}

QRT3DLightSourceRep* QRT3DLightSourceRep::CreateRep()
{
    return new QRT3DLightSourceRep;
}

QRT3DLightSourceRep* QRT3DLightSourceRep::CreateRep(QRTLightSourceType type, QRTLightSourceMode mode,
                                                    const QRTMathPointf& position, const QRTMathDirectionf& direction,
                                                    float cutOffAngle)
{
    return new QRT3DLightSourceRep(type, mode, position, direction, cutOffAngle);
}

void QRT3DLightSourceRep::DrawShading(QRTRender& render, int)
{
    // There is no check for null here: the constructors have called BuildGP, and after that a
    // primitive is always present.
    _primitive->Draw(render);
}

/// Frames that were recorded before keep the light as it was.
void QRT3DLightSourceRep::BuildGP()
{
    // The former primitive ends here, so don't keep a pointer to it across a call of a setter. At
    // the first call, from the constructor, there is none yet.
    if (_primitive)
        QRTGraphicPrimitive::Destroy(_primitive);
    _primitive = new QRT3DLightSourceGP(_light);
    // Reported after the new primitive is in place, so that whoever reacts finds the new light.
    LookChanged();
}

// --- Parameters ------------------------------------------------------------------------------------------------------

void QRT3DLightSourceRep::SetType(QRTLightSourceType type)
{
    // An unchanged type returns early, which spares a new primitive and the report of a changed
    // look.
    if (type == _light.type)
        return;
    _light.type = type;
    BuildGP();
}

void QRT3DLightSourceRep::SetMode(QRTLightSourceMode mode)
{
    if (mode == _light.mode)
        return;
    _light.mode = mode;
    BuildGP();
}

void QRT3DLightSourceRep::SetLocationParameters(const QRTMathPointf& position, const QRTMathDirectionf& direction)
{
    _light.position = position;
    _light.direction = direction;
    // A shadow depends on where the light stands and points, so the picture made before no longer
    // fits.
    _mustRefreshShadow = 1;
    BuildGP();
}

void QRT3DLightSourceRep::SetUpAndRightParameters(const QRTMathDirectionf& up, const QRTMathDirectionf& right)
{
    _light.up = up;
    _light.right = right;
    BuildGP();
}

void QRT3DLightSourceRep::SetSpotLightParameters(float cutOffAngle, float exponent)
{
    // An angle out of range is dropped without notice and the former one stays: after 30, a call
    // with 120 leaves 30.
    if (IsAngle(cutOffAngle))
        _light.cutOffAngle = cutOffAngle;
    if (_light.exponent >= 0)
        _light.exponent = exponent;
    BuildGP();
}

void QRT3DLightSourceRep::SetSpotLightInnerParameters(float angle)
{
    // Checked by itself, not against the cut-off angle, so an inner angle larger than that is kept
    // too. The primitive is built anew even if the angle was refused.
    if (IsAngle(angle))
        _light.innerAngle = angle;
    BuildGP();
}

void QRT3DLightSourceRep::SetFalloffParameters(float first, float second)
{
    _light.falloff[0] = first;
    _light.falloff[1] = second;
    BuildGP();
}

void QRT3DLightSourceRep::SetAttenuationParameters(float constant, float linear, float quadratic)
{
    _light.attenuation[0] = constant;
    _light.attenuation[1] = linear;
    _light.attenuation[2] = quadratic;
    BuildGP();
}

void QRT3DLightSourceRep::SetAreaParameters(float first, float second, float* pair)
{
    _light.area[0] = first;
    _light.area[1] = second;
    // Reads two floats, so unlike the colours in SetColorParameters the pair must not be null.
    std::copy_n(pair, 2, _light.areaPair);
    BuildGP();
}

void QRT3DLightSourceRep::SetColorParameters(const float* ambient, const float* diffuse, const float* specular)
{
    // The array reference fixes the length at four floats, which a given colour must have. Null
    // leaves that colour alone, so a caller can change just the diffuse one.
    const auto set = [](float(&colour)[4], const float* given) {
        if (given)
            std::copy_n(given, 4, colour);
    };
    set(_light.ambient, ambient);
    set(_light.diffuse, diffuse);
    set(_light.specular, specular);
    BuildGP();
}

void QRT3DLightSourceRep::SetApplicativeMode(unsigned mode)
{
    if (mode == _light.applicativeMode)
        return;
    _light.applicativeMode = mode;
    // Set on the present primitive instead of building a new one. Since _light has the mode as
    // well, the next BuildGP carries it over.
    _primitive->SetApplicativeMode(mode);
}

void QRT3DLightSourceRep::GetLocationParameters(QRTMathPointf& position, QRTMathDirectionf& direction) const
{
    position = _light.position;
    direction = _light.direction;
}

void QRT3DLightSourceRep::GetUpAndRightParameters(QRTMathDirectionf& up, QRTMathDirectionf& right) const
{
    up = _light.up;
    right = _light.right;
}

void QRT3DLightSourceRep::GetSpotLightParameters(float& cutOffAngle, float& exponent) const
{
    // These are the values kept, so an angle that the setter refused doesn't show up here.
    cutOffAngle = _light.cutOffAngle;
    exponent = _light.exponent;
}

void QRT3DLightSourceRep::GetFalloffParameters(float& first, float& second) const
{
    first = _light.falloff[0];
    second = _light.falloff[1];
}

void QRT3DLightSourceRep::GetAttenuationParameters(float& constant, float& linear, float& quadratic) const
{
    constant = _light.attenuation[0];
    linear = _light.attenuation[1];
    quadratic = _light.attenuation[2];
}

void QRT3DLightSourceRep::GetAreaParameters(float& first, float& second, float** pair) const
{
    first = _light.area[0];
    second = _light.area[1];
    *pair[0] = _light.areaPair[0];
    *pair[1] = _light.areaPair[1];
}

void QRT3DLightSourceRep::GetColorParameters(const float** ambient, const float** diffuse, const float** specular) const
{
    // Callers get pointers into _light, not copies. They show later changes and hold only as long
    // as this rep lives. Null may be passed for colours that aren't wanted.
    const auto give = [](const float** to, const float* colour) {
        if (to)
            *to = colour;
    };
    give(ambient, _light.ambient);
    give(diffuse, _light.diffuse);
    give(specular, _light.specular);
}

void QRT3DLightSourceRep::SetShadowTexture(QRTTexturePixelImage* texture)
{
    // The new picture is counted before the old one is let go. If both are the same, its count
    // goes from 1 to 2 and back to 1, and never touches 0 on the way.
    if (texture)
        texture->AddReference();
    if (_shadow) {
        _shadow->SubReference();
        _shadow->Destroy();
    }
    // The rep now holds one reference to this picture, or none after null. The next call or the
    // destructor gives it back.
    _shadow = texture;
}
