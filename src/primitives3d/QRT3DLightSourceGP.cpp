/*
 * Keeps all numbers of a light in one QRTLightParameters, and hands them to the render, to callers
 * and to streams. The constructors name the members they set, and the others take the defaults of
 * the struct. The getters copy the numbers out, except for the colours, which they lend as
 * pointers. Stream and UnStream must go through the same fields in the same order, as nothing in
 * the data tells them apart.
 */
#include "primitives3d/QRT3DLightSourceGP.h"

#include "basics/QRTVizMetaClass.h"
#include "foundation/QRTRender.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

#include <algorithm>

namespace {

// Lets the getters take null for a number that the caller does not want.
void Give(float* to, float value)
{
    if (to)
        *to = value;
}

} // namespace

QRT3DLightSourceGP::QRT3DLightSourceGP()
{
    // The light stands at z = 1 and its direction runs along -z. The right vector is up cross
    // direction: (0, 1, 0) x (0, 0, -1) = (-1, 0, 0). Type, mode and colours stay as the struct
    // has them.
    _light.position = {0, 0, 1};
    _light.direction = QRTMathDirectionf::Stored(0, 0, -1);
    _light.up = QRTMathDirectionf::Stored(0, 1, 0);
    _light.right = QRTMathDirectionf::Stored(-1, 0, 0);
    // This sets the linear and quadratic parts to 1 as well, which the struct leaves at 0.
    std::ranges::fill(_light.attenuation, 1.f);
}

// Up and right stay NoDirection and the ambient colour stays black, because the list does not name
// them. Designators must follow the order of the members in the struct, so moving a member there
// means moving it here.
QRT3DLightSourceGP::QRT3DLightSourceGP(QRTLightSourceType type, QRTLightSourceMode mode, const QRTMathPointf& position,
                                       const QRTMathDirectionf& direction, float angle, float exponent, float constant,
                                       float linear, float quadratic)
    : _light{.type = type,
             .mode = mode,
             .position = position,
             .direction = direction,
             .innerAngle = angle,
             .cutOffAngle = angle,
             .exponent = exponent,
             .attenuation = {constant, linear, quadratic},
             .diffuse = {1, 1, 1, 1},
             .specular = {1, 1, 1, 1}}
{}

// The parameters have the cut-off angle before the inner one, the struct has them the other way
// round. Both are floats, so the compiler would not notice if they were swapped.
QRT3DLightSourceGP::QRT3DLightSourceGP(QRTLightSourceType type, QRTLightSourceMode mode, const QRTMathPointf& position,
                                       const QRTMathDirectionf& direction, const QRTMathDirectionf& up,
                                       const QRTMathDirectionf& right, const float* ambient, const float* diffuse,
                                       const float* specular, float cutOffAngle, float exponent, float innerAngle,
                                       float constant, float linear, float quadratic, float falloff1, float falloff2,
                                       float area1, float area2, const float* areaPair)
    : _light{.type = type,
             .mode = mode,
             .position = position,
             .direction = direction,
             .up = up,
             .right = right,
             .innerAngle = innerAngle,
             .cutOffAngle = cutOffAngle,
             .exponent = exponent,
             .falloff = {falloff1, falloff2},
             .attenuation = {constant, linear, quadratic},
             .area = {area1, area2}}
{
    // Unlike the getters this takes no null: `areaPair` must point to two floats, and each colour
    // to four.
    std::copy_n(areaPair, 2, _light.areaPair);
    SetColor(ambient, diffuse, specular);
}

const QRTVizMetaClass& QRT3DLightSourceGP::MetaClass() const
{
    return QRTVizMetaLight;
}

const char* QRT3DLightSourceGP::VizIsA() const
{
    return "QRT3DLightSourceGP";
}

void QRT3DLightSourceGP::Draw(QRTRender& render)
{
    render.DrawLightSource(*this);
}

void QRT3DLightSourceGP::Get(QRTLightSourceType& type, QRTLightSourceMode& mode, QRTMathPointf& position,
                             QRTMathDirectionf& direction, float* cutOffAngle, float* exponent, float* constant,
                             float* linear, float* quadratic) const
{
    type = _light.type;
    mode = _light.mode;
    position = _light.position;
    direction = _light.direction;
    Give(cutOffAngle, _light.cutOffAngle);
    Give(exponent, _light.exponent);
    Give(constant, _light.attenuation[0]);
    Give(linear, _light.attenuation[1]);
    Give(quadratic, _light.attenuation[2]);
}

void QRT3DLightSourceGP::Get(QRTLightSourceType& type, QRTLightSourceMode& mode, QRTMathPointf& position,
                             QRTMathDirectionf& direction, QRTMathDirectionf& up, QRTMathDirectionf& right,
                             float* cutOffAngle, float* exponent, float* innerAngle, float* constant, float* linear,
                             float* quadratic, float* falloff1, float* falloff2, float* area1, float* area2,
                             float* areaPair) const
{
    // The shorter Get fills what both have in common. The inner angle stands between exponent and
    // constant in this list only, so keep the order of the arguments in mind when changing either.
    Get(type, mode, position, direction, cutOffAngle, exponent, constant, linear, quadratic);
    up = _light.up;
    right = _light.right;
    Give(innerAngle, _light.innerAngle);
    Give(falloff1, _light.falloff[0]);
    Give(falloff2, _light.falloff[1]);
    Give(area1, _light.area[0]);
    Give(area2, _light.area[1]);
    // The caller's array needs room for two floats.
    if (areaPair)
        std::ranges::copy(_light.areaPair, areaPair);
}

// The pointers lead into this light: they hold as long as it lives, and show what a later SetColor
// writes.
void QRT3DLightSourceGP::GetColor(const float** ambient, const float** diffuse, const float** specular) const
{
    if (ambient)
        *ambient = _light.ambient;
    if (diffuse)
        *diffuse = _light.diffuse;
    if (specular)
        *specular = _light.specular;
}

// Replaces all three colours at once, four floats each. To change one, pass the present values of
// the others, which GetColor gives.
void QRT3DLightSourceGP::SetColor(const float* ambient, const float* diffuse, const float* specular)
{
    std::copy_n(ambient, 4, _light.ambient);
    std::copy_n(diffuse, 4, _light.diffuse);
    std::copy_n(specular, 4, _light.specular);
}

// --- Stream ------------------------------------------------------------------------------------------------------------

void QRT3DLightSourceGP::Stream(QRTStreamer& streamer, int withTag)
{
    // UnStream does not read the tag, so it has to be called with the stream already past it.
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::LightSource);
    QRTGraphicPrimitive::Stream(streamer, 0);
    // After the part of the base come 2 ints and 23 floats: 3 + 3 for position and direction, 3 *
    // 4 for the colours, 1 + 1 for cut-off angle and exponent, and 3 for the attenuation.
    streamer.WriteInt(_light.type);
    streamer.WriteInt(_light.mode);
    streamer.WriteFloat(_light.position.Data(), 3);
    streamer.WriteFloat(_light.direction.Data(), 3);
    for (const float* const colour : {_light.ambient, _light.diffuse, _light.specular})
        streamer.WriteFloat(colour, 4);
    streamer.WriteFloat(_light.cutOffAngle);
    streamer.WriteFloat(_light.exponent);
    streamer.WriteFloat(_light.attenuation, 3);
}

void QRT3DLightSourceGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    // ReadInt fills an int, and a reference to int cannot bind to an enum, hence the detour
    // through these two.
    int type = 0, mode = 0;
    streamer.ReadInt(type);
    streamer.ReadInt(mode);
    _light.type = static_cast<QRTLightSourceType>(type);
    _light.mode = static_cast<QRTLightSourceMode>(mode);
    streamer.ReadFloat(_light.position.Data(), 3);
    streamer.ReadFloat(_light.direction.Data(), 3);
    // The order of the colours must be that of Stream, since each is just four floats.
    for (float* const colour : {_light.ambient, _light.diffuse, _light.specular})
        streamer.ReadFloat(colour, 4);
    streamer.ReadFloat(_light.cutOffAngle);
    streamer.ReadFloat(_light.exponent);
    streamer.ReadFloat(_light.attenuation, 3);
}
