/*
 * Walks the records of an ambiance field by field and reports each value and level to an Io. As
 * writers and reader take the same walk, a field added here is stored, read back and written as
 * source at once. QRT_VALUE passes a tag, the current value, the member's name and a setter: the
 * writers ignore the setter, while the reader takes the current value as default and calls the
 * setter with its result. Tags are relative to the level that is open, so the caller decides where
 * a record lies.
 */
#pragma once

#include "environments/QRTVisFacticeLightsGIEnvData.h"
#include "environments/QRTVisGlowingData.h"
#include "environments/QRTVisLightEnvData.h"
#include "environments/QRTVisPlaneEnvData.h"
#include "environments/QRTVisPlaneMultiTextureEnvData.h"
#include "environments/QRTVisSSAOGIEnvData.h"
#include "environments/QRTVisSkyEnvData.h"
#include "environments/QRTVisSunEnvData.h"

namespace QRTInternal {

// The values of the records of an ambiance, each with its tag in the store, and with its largest number where that is
// limited. Both writers and the reader go through these lists.

#define QRT_VALUE(io, tag, record, member, ...)                                                                        \
    io.Value(tag, record.member, #member, [&](const auto& value) { record.member = value; } __VA_OPT__(, ) __VA_ARGS__)

// A tag is part of a key in the store: after a change of tag, values stored before count as absent
// and the defaults stay. The name of a member matters only to the source text.
template <class Io>
void Visit(Io& io, QRTVisFacticeLightsGIEnvData& lights)
{
    QRT_VALUE(io, "AmbientCoef", lights, _kAmb);
    QRT_VALUE(io, "AmbientEyeCoef", lights, _kAmbEye);
    QRT_VALUE(io, "ActivationLightCoef", lights, _kAmbLight);
}

template <class Io>
void Visit(Io& io, QRTVisSSAOGIEnvData& shade)
{
    QRT_VALUE(io, "Radius", shade, _radius);
    io.Level("AdaptativeRadius", [&] {
        // The last argument is the limit that the reader puts on a stored number: with 1, a stored
        // 7 is read as 1. Writers pass over it and write the value as it is.
        QRT_VALUE(io, "Activation", shade, _adaptativeRadius, 1);
        QRT_VALUE(io, "Max", shade, _adaptativeMaxRadius);
        QRT_VALUE(io, "Min", shade, _adaptativeMinRadius);
    });
    QRT_VALUE(io, "Attenuation", shade, _attenuation);
    QRT_VALUE(io, "Contrast", shade, _contrast);
    QRT_VALUE(io, "SamplingQuality", shade, _samplingQuality, 3);
    QRT_VALUE(io, "SlotAngle", shade, _slotAngle);
    // Only a reader of version 0 is flat. It skips this level, and the blur keeps its defaults.
    if (!io.IsFlat())
        io.Level("Blur", [&] {
            QRT_VALUE(io, "Activation", shade, _blur, 1);
            QRT_VALUE(io, "Level", shade, _blurLevel, 15);
            io.Level("EdgeDetection", [&] {
                // Levels nest into the key, so the two ratios stay apart: one ends in
                // Blur.EdgeDetection.Z.Ratio, the other in Blur.EdgeDetection.Normal.Ratio.
                io.Level("Z", [&] {
                    QRT_VALUE(io, "Ratio", shade, _blurEdgeDetectionFromZ);
                    QRT_VALUE(io, "Strength", shade, _blurEdgeDetectionFromZStrength);
                });
                io.Level("Normal", [&] { QRT_VALUE(io, "Ratio", shade, _blurEdgeDetectionFromNormal); });
            });
        });
    QRT_VALUE(io, "RandomQuality", shade, _randomQuality, 3);
    QRT_VALUE(io, "UsePlane", shade, _usePlane, 1);
}

template <class Io>
void Visit(Io& io, QRTVisGlowingData& glow)
{
    // A stored 250 is read as 100, for the background as for the scene.
    constexpr unsigned MostPasses = 100;
    io.Level("Background", [&] {
        QRT_VALUE(io, "Activation", glow, _activationOnBackground, 1);
        QRT_VALUE(io, "Coef", glow, _effectCoefOnBackground);
        QRT_VALUE(io, "NumPass", glow, _numPassOnBackground, MostPasses);
        QRT_VALUE(io, "Size", glow, _effectSizeOnBackground);
    });
    // Activation, Coef, NumPass and Size are tags of the background too; only the level keeps the
    // two sets from overwriting each other.
    io.Level("Scene", [&] {
        QRT_VALUE(io, "Activation", glow, _activationOnScene, 1);
        QRT_VALUE(io, "Coef", glow, _effectCoefOnScene);
        QRT_VALUE(io, "NumPass", glow, _numPassOnScene, MostPasses);
        QRT_VALUE(io, "Size", glow, _effectSizeOnScene);
        QRT_VALUE(io, "BasicSpecularCoef", glow, _basicSpecularCoef);
        QRT_VALUE(io, "GlowObjectCoef", glow, _glowObjectsCoef);
    });
}

/// Its shadow comes in between.
template <class Io, class Shadow>
void Visit(Io& io, QRTVisLightEnvData& light, Shadow shadow)
{
    QRT_VALUE(io, "Direction", light, _direction);
    QRT_VALUE(io, "Color", light, _color);
    QRT_VALUE(io, "Intensity", light, _intensity);
    QRT_VALUE(io, "DiffuseCoef", light, _kDiff);
    QRT_VALUE(io, "SpecularCoef", light, _kSpec);
    // The caller visits the shadow in this callback. Its place decides where the shadow's lines
    // stand in the source text: after the coefficients of the light and before its activation.
    shadow();
    QRT_VALUE(io, "GeometryActivation", light, _geometryActivation, 1);
    QRT_VALUE(io, "InfluencedByPlane", light, _influencedByPlane, 1);
}

template <class Io>
void Visit(Io& io, QRTVisSunEnvData& sun)
{
    QRT_VALUE(io, "VisuActivation", sun, _visuActivation, 1);
    QRT_VALUE(io, "Angle", sun, _angle);
    QRT_VALUE(io, "AngleHalo", sun, _angleHalo);
    QRT_VALUE(io, "ColorHalo", sun, _colHalo);
}

template <class Io>
void Visit(Io& io, QRTVisSkyEnvData& sky)
{
    // There is no limit here, so a stored number reaches the record as it is.
    QRT_VALUE(io, "SkyLineType", sky, _skyLineType);
    QRT_VALUE(io, "SkyLineRatio", sky, _skyLineRatio);
    QRT_VALUE(io, "Color", sky, _color);
    QRT_VALUE(io, "SkyLineColor", sky, _skyLineCol);
    QRT_VALUE(io, "SkyIntensity", sky, _skyIntensity);
}

template <class Io>
void Visit(Io& io, QRTVisPlaneBasicTextureEnvData& texture)
{
    QRT_VALUE(io, "Path", texture, _texture);
    QRT_VALUE(io, "Rotate", texture, _rotate);
    QRT_VALUE(io, "Scale", texture, _scale);
    QRT_VALUE(io, "TranslateU", texture, _translateU);
    QRT_VALUE(io, "TranslateV", texture, _translateV);
}

template <class Io>
void Visit(Io& io, QRTVisPlaneMultiTextureEnvData& textures)
{
    // Member takes two names: the first becomes part of the key in a store, the second part of the
    // path in the source text.
    io.Member("Map", "_map", [&] { Visit(io, textures._map); });
    // For i = 0 the key gets Texture0 and the source path gets _textures[0], which gives a line
    // such as data3._textures[0]._mirrorRatio=0.5f;
    for (int i = 0; i < 2; ++i)
        io.Member("Texture" + std::to_string(i), "_textures[" + std::to_string(i) + ']', [&] {
            QRTVisPlaneMultiTextureEnvData::Texture& texture = textures._textures[i];
            // The cast is to a reference, so what the reader sets lands in this texture and not in
            // a copy.
            Visit(io, static_cast<QRTVisPlaneBasicTextureEnvData&>(texture));
            QRT_VALUE(io, "MirrorRatio", texture, _mirrorRatio);
        });
}

// --- The ground, level by level --------------------------------------------------------------------------------------

template <class Io>
void VisitFading(Io& io, QRTVisPlaneEnvData& ground)
{
    // The tag has to keep this spelling: it is the key under which stores hold the value, and
    // another one would not find it.
    QRT_VALUE(io, "FadingStrenght", ground, _fadingStrength, 15);
    QRT_VALUE(io, "RadialRatioFading", ground, _radialRatioFading, 127);
    QRT_VALUE(io, "RadiusRatio", ground, _radiusRatio);
    QRT_VALUE(io, "BaseRadius", ground, _baseRadius);
}

template <class Io>
void VisitColours(Io& io, QRTVisPlaneEnvData& ground)
{
    QRT_VALUE(io, "Color", ground, _color);
    QRT_VALUE(io, "DiffuseCoef", ground, _kDiff);
    QRT_VALUE(io, "AmbientCoef", ground, _kAmb);
    QRT_VALUE(io, "LightActivation", ground, _lightColorActivation, 1);
    // These levels exist in keys alone. For the source text the coefficient and the blurring
    // values remain direct members of the ground, so no Member is opened.
    io.Level("Mirror", [&] {
        QRT_VALUE(io, "Coef", ground, _mirrorCoef);
        io.Level("Blurring", [&] {
            QRT_VALUE(io, "Distance", ground, _mirrorBlur);
            QRT_VALUE(io, "Level", ground, _mirrorBlurNum, 15);
        });
    });
}

template <class Io>
void VisitBackground(Io& io, QRTVisPlaneEnvData& ground)
{
    QRT_VALUE(io, "BackgroundGeneration", ground, _backgroundGeneration, 1);
    QRT_VALUE(io, "SkyLineFading", ground, _skyLineFading, 127);
    QRT_VALUE(io, "ColorBackground", ground, _colorBackgound);
}

// The limit for both grids: a stored 5000 is read as 4095.
constexpr unsigned MostGridLines = 4095;

// Both grids use the tags Num and Color, and VisitColours uses Color as well. The caller must open
// a different level for each, or in a store the last one written would replace the others.
template <class Io>
void VisitMainGrid(Io& io, QRTVisPlaneEnvData& ground)
{
    QRT_VALUE(io, "Num", ground, _gridNum, MostGridLines);
    QRT_VALUE(io, "Color", ground, _gridCol);
}

template <class Io>
void VisitSubGrid(Io& io, QRTVisPlaneEnvData& ground)
{
    QRT_VALUE(io, "Num", ground, _subGridNum, MostGridLines);
    QRT_VALUE(io, "Color", ground, _subGridCol);
}

} // namespace QRTInternal
