/*
 * Turns one light primitive into a SceneLight in the frame of the eye and adds it to the scene of
 * the current drawing, unless the infinite environment overloads that light. Colours are copied,
 * place and axis are transformed, and the shadow number is looked up last.
 */
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "opengl/driver/QRTGLRender.h"
#include "primitives3d/QRT3DLightSourceGP.h"
#include "renders/QRTDataShadowMapping.h"
#include "reps3d/QRT3DLightSourceRep.h"

#include <cmath>
#include <numbers>

namespace QRTInternal {

void QRTGLRender::DrawLightSource(QRT3DLightSourceGP& light)
{
    if (_infiniteEnvironment && _infiniteEnvironment->IsOverloadedLight(light))
        return;
    const QRTLightParameters& given = light.Get();
    // Lights in any other mode are fixed to the eye: they skip GetToEye() and are only reflected,
    // and that only while a mirrored scene is drawn.
    const WayToEye toEye = given.mode == QRTLightOfScene ? GetToEye() : WayToEye{GetReflectionOfEye()};
    const auto turn = [&](const QRTMathDirectionf& way) { return toEye.Turn(way.x, way.y, way.z); };
    const auto three = [](const float* colour) { return std::array<float, 3>{colour[0], colour[1], colour[2]}; };

    SceneLight added;
    added.colour = three(given.diffuse);
    added.shine = three(given.specular);
    added.ambient = three(given.ambient);
    added.isOfView = light.GetApplicativeMode() != 0;
    constexpr unsigned OfAmbiance = 2;
    if (light.GetApplicativeMode() == OfAmbiance)
        for (float& value : added.shine) {
            constexpr float Softer = 0.4f; // or flat faces that throw it into the eye would be white
            value *= Softer;
        }
    added.isDirectional = given.type == QRTDirectionalLight;
    added.place =
        added.isDirectional ? turn(given.direction) : toEye(given.position.x, given.position.y, given.position.z);
    added.fades = {given.attenuation[0], given.attenuation[1], given.attenuation[2], 0};
    constexpr float WidestCone = 90;
    // A wider spot, say of 120 degrees, keeps its position and fading but gets no axis or cone.
    if (given.type == QRTSpotLight && given.cutOffAngle <= WidestCone) {
        added.axis = turn(given.direction);
        // The cosine of the angle in degrees: 60 gives 0.5, and a narrower cone gives a larger
        // value.
        added.cone = std::cos(given.cutOffAngle * std::numbers::pi_v<float> / 180);
        added.fades[3] = std::max(given.exponent, 0.f);
    }
    const QRTGLRender* outermost = this; // which knows the shadows
    while (outermost->_parent)
        outermost = outermost->_parent;
    // Ends at the first null mapping. The number is one above the index, so mapping 0 gives 1; if
    // several match, the last one counts.
    for (int i = 0; const QRTDataShadowMapping* const data = outermost->GetShadowMappingData(i); ++i)
        if (const QRT3DLightSourceRep* const source = data->GetLightSource(); source && source->IsSeenAs(light))
            added.shadow = i + 1;
    _drawing->GetScene().AddLight(added);
}

} // namespace QRTInternal
