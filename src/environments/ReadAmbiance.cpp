#include "environments/AmbianceStoreForm.h"
#include "environments/AmbianceWriters.h"
#include "environments/StoredAmbiance.h"

#include <algorithm>

namespace QRTInternal {

namespace {

using In = AmbianceStoreReader;
constexpr unsigned MostEntries = 1000; // of lights, backgrounds and parameters

void ReadIllumination(In& in, QRTVisInfiniteEnvironment& ambiance)
{
    if (!in.Has("Activation", "unsigned int"))
        return;
    QRTVisGlobalIlluminationEnvData light;
    light._activation = in.Get("Activation", 1u, 1);
    light._coef = in.Get("Coef", light._coef);
    if (in.version >= ColorOfIllumination) {
        light._color = in.Get("Color", light._color);
        light._automaticColor = in.Get("AutomaticColor", light._automaticColor, 1);
    }
    const unsigned type = in.Get("GIType", unsigned{StoredLights});
    if (type == StoredUniform) {
        in.LaterLevel("UniformAmbient", [&] {
            if (in.version < ColorOfIllumination && in.Has("AmbientColor", "unsigned int")) {
                light._color = in.Get("AmbientColor", light._color);
                light._automaticColor = 0;
            }
        });
        ambiance.SetGlobalIllumination(light, QRTVisUniformGIEnvData());
    } else if (type == StoredLights) {
        QRTVisFacticeLightsGIEnvData further;
        in.LaterLevel("FacticeLights", [&] {
            further._kAmb = in.Get("AmbientCoef", further._kAmb);
            further._kAmbEye = in.Get("AmbientEyeCoef", further._kAmbEye);
            further._kAmbLight = in.Get("ActivationLightCoef", further._kAmbLight);
        });
        ambiance.SetGlobalIllumination(light, further);
    } else if (type == StoredOcclusion) {
        QRTVisSSAOGIEnvData o;
        in.LaterLevel("SSAO", [&] {
            o._shadowsColor = in.Get("ShadowsColor", o._shadowsColor);
            o._radiusType = in.Get("RadiusType", 0u, 1);
            o._radius = in.Get("Radius", o._radius);
            in.Level("AdaptativeRadius", [&] {
                o._adaptativeRadius = in.Get("Activation", o._adaptativeRadius, 1);
                o._adaptativeMaxRadius = in.Get("Max", o._adaptativeMaxRadius);
                o._adaptativeMinRadius = in.Get("Min", o._adaptativeMinRadius);
            });
            o._attenuation = in.Get("Attenuation", o._attenuation);
            o._contrast = in.Get("Contrast", o._contrast);
            o._samplingQuality = in.Get("SamplingQuality", 1u, 3);
            o._slotAngle = in.Get("SlotAngle", o._slotAngle);
            if (in.version != FlatLevels)
                in.Level("Blur", [&] {
                    o._blur = in.Get("Activation", 0u, 1);
                    o._blurLevel = in.Get("Level", 2u, 15);
                    in.Level("EdgeDetection", [&] {
                        in.Level("Z", [&] {
                            o._blurEdgeDetectionFromZ = in.Get("Ratio", o._blurEdgeDetectionFromZ);
                            o._blurEdgeDetectionFromZStrength = in.Get("Strength", o._blurEdgeDetectionFromZStrength);
                        });
                        in.Level("Normal", [&] {
                            o._blurEdgeDetectionFromNormal = in.Get("Ratio", o._blurEdgeDetectionFromNormal);
                        });
                    });
                });
            o._randomQuality = in.Get("RandomQuality", 0u, 3);
            o._usePlane = in.Get("UsePlane", 0u, 1);
        });
        ambiance.SetGlobalIllumination(light, o);
    }
}

void ReadGlow(In& in, QRTVisInfiniteEnvironment& ambiance)
{
    QRTVisGlowingData glow;
    in.Level("Background", [&] {
        glow._activationOnBackground = in.Get("Activation", glow._activationOnBackground, 1);
        glow._effectCoefOnBackground = in.Get("Coef", glow._effectCoefOnBackground);
        glow._numPassOnBackground = in.Get("NumPass", glow._numPassOnBackground, 100);
        glow._effectSizeOnBackground = in.Get("Size", glow._effectSizeOnBackground);
    });
    in.Level("Scene", [&] {
        glow._activationOnScene = in.Get("Activation", glow._activationOnScene, 1);
        glow._effectCoefOnScene = in.Get("Coef", glow._effectCoefOnScene);
        glow._numPassOnScene = in.Get("NumPass", glow._numPassOnScene, 100);
        glow._effectSizeOnScene = in.Get("Size", glow._effectSizeOnScene);
        glow._basicSpecularCoef = in.Get("BasicSpecularCoef", glow._basicSpecularCoef);
        glow._glowObjectsCoef = in.Get("GlowObjectCoef", glow._glowObjectsCoef);
    });
    ambiance.SetGlow(glow);
}

void ReadLight(In& in, QRTVisInfiniteEnvironment& ambiance)
{
    if (!in.Has("Direction", "float"))
        return;
    QRTVisLightEnvData light;
    light._direction = in.Get("Direction", light._direction);
    light._color = in.Get("Color", light._color);
    light._intensity = in.Get("Intensity", light._intensity);
    light._kDiff = in.Get("DiffuseCoef", light._kDiff);
    light._kSpec = in.Get("SpecularCoef", light._kSpec);
    if (in.version < FirstShadows)
        light._shadowActivation = in.Get("ShadowActivation", unsigned{light._shadowActivation}, 1);
    else
        in.Level("Shadow", [&] {
            constexpr unsigned LargestMap = 7;
            light._shadowActivation = in.Get("Activation", 0u, 1);
            light._shadowBlurType = in.Get("BlurType", 0u);
            light._shadowBlurSize = in.Get("BlurSize", 4u, 1023);
            light._shadowType = in.Get("Type", 0u);
            light._shadowColor = in.Get("Color", light._shadowColor);
            const unsigned size = in.Get("MapSize", 3u, LargestMap);
            light._shadowMapSize = std::min(size + (in.version < SmallShadowMaps ? 2 : 0), LargestMap);
        });
    light._geometryActivation = in.Get("GeometryActivation", unsigned{light._geometryActivation}, 1);
    light._influencedByPlane = in.Get("InfluencedByPlane", unsigned{light._influencedByPlane}, 1);
    const unsigned type = in.Get("LightType", static_cast<unsigned>(QRTVisSun));
    if (type == QRTVisBasicLight) {
        ambiance.AddLight(light);
    } else if (type == QRTVisMinerLamp) {
        ambiance.AddMinerLamp(light);
    } else if (type == QRTVisSun) {
        QRTVisSunEnvData sun;
        in.LaterLevel("Sun", [&] {
            sun._visuActivation = in.Get("VisuActivation", 1u, 1);
            sun._angle = in.Get("Angle", sun._angle);
            sun._angleHalo = in.Get("AngleHalo", sun._angleHalo);
            sun._colHalo = in.Get("ColorHalo", sun._colHalo);
        });
        ambiance.AddSun(light, sun);
    }
}

void ReadParameters(In& in, QRTVisInfiniteEnvironment& ambiance, unsigned background)
{
    enum Type : unsigned { Number = 1, Color, Text };
    const unsigned count = in.Get("Num", 0u, MostEntries);
    for (unsigned p = 0; p < count; ++p)
        in.Level("Param" + std::to_string(p), [&] {
            const QRTString name = in.Get("Name", QRTString());
            const unsigned type = in.Get("Type", 0u);
            if (type == Number)
                ambiance.ModifyShaderBackground(background, name, in.Get("Value", 0.f));
            else if (type == Color)
                ambiance.ModifyShaderBackground(background, name, in.Get("Value", QRTVisColorf()));
            else if (type == Text)
                ambiance.ModifyShaderBackground(background, name, in.Get("Value", QRTString()));
        });
}

void ReadBackground(In& in, QRTVisInfiniteEnvironment& ambiance)
{
    if (!in.Has("Direction", "float"))
        return;
    QRTVisBackgroundEnvData background;
    background._direction = in.Get("Direction", background._direction);
    background._color = in.Get("Color", background._color);
    switch (in.Get("BackgroundType", unsigned{StoredSky})) {
    case StoredBasic:
        ambiance.AddBasicBackground(background);
        break;
    case StoredSky: {
        QRTVisSkyEnvData sky;
        in.LaterLevel("Sky", [&] {
            sky._skyLineType = in.Get("SkyLineType", sky._skyLineType);
            sky._skyLineRatio = in.Get("SkyLineRatio", sky._skyLineRatio);
            sky._color = in.Get("Color", sky._color);
            sky._skyLineCol = in.Get("SkyLineColor", sky._skyLineCol);
            sky._skyIntensity = in.Get("SkyIntensity", sky._skyIntensity);
        });
        ambiance.AddSky(background, sky);
        break;
    }
    case StoredCube: {
        QRTVisTexturedBackgroundEnvData files;
        in.LaterLevel("CubeMap", [&] {
            for (int face = 0; face < 6; ++face) // images were once stored under longer tags
                files._textureFiles[face] =
                    in.Get(FacesOfCube[face], in.Get(std::string("Texture") + FacesOfCube[face], QRTString()));
        });
        ambiance.AddTexturedBackground(background, files);
        break;
    }
    case StoredShader:
        in.LaterLevel("ShaderSky", [&] {
            QRTVisShaderBackgroundEnvData shader;
            shader._shaderFile = in.Get("ShaderFile", QRTString());
            ReadParameters(in, ambiance, static_cast<unsigned>(ambiance.AddShaderBackground(background, shader)));
        });
        break;
    default:
        break;
    }
}

void ReadTexture(In& in, QRTVisPlaneBasicTextureEnvData& texture)
{
    texture._texture = in.Get("Path", texture._texture);
    texture._rotate = in.Get("Rotate", texture._rotate);
    texture._scale = in.Get("Scale", texture._scale);
    texture._translateU = in.Get("TranslateU", texture._translateU);
    texture._translateV = in.Get("TranslateV", texture._translateV);
}

void ReadGroundTexture(In& in, QRTVisInfiniteEnvironment& ambiance)
{
    const unsigned type = in.Get("Type", 0u);
    if (type == QRTVisBasicPlaneTexture) {
        QRTVisPlaneBasicTextureEnvData texture;
        in.LaterLevel("OneTexture", [&] { ReadTexture(in, texture); });
        ambiance.SetPlaneTexture(texture);
    } else if (type == QRTVisMultiPlaneTexture) {
        QRTVisPlaneMultiTextureEnvData textures;
        in.LaterLevel("MultiTexture", [&] {
            in.Level("Map", [&] { ReadTexture(in, textures._map); });
            for (int i = 0; i < 2; ++i)
                in.Level("Texture" + std::to_string(i), [&] {
                    ReadTexture(in, textures._textures[i]);
                    textures._textures[i]._mirrorRatio = in.Get("MirrorRatio", 1.f);
                });
        });
        ambiance.SetPlaneTexture(textures);
    }
}

void ReadPresentGround(In& in, QRTVisInfiniteEnvironment& ambiance, QRTVisPlaneEnvData& plane)
{
    using Ground = QRTVisPlaneEnvData;
    const auto get = [&](const char* tag, unsigned usual, unsigned most) { return in.Get(tag, usual, most); };
    plane._activation = get("Activation", 0, 1);
    plane._normal = in.Get("Normal", plane._normal);
    plane._direction = in.Get("Direction", plane._direction);
    const unsigned mode = in.Get("PositionMode", 0u);
    plane._positionMode = mode <= Ground::QRTVisPositionManualWithZBuffer ? mode : 0;
    plane._origin = in.Get("Position", plane._origin);
    plane._altitudeRatio = get("AltitudeRatio", 5, 127);
    plane._backFaceActivation = get("BackFaceActivation", 0, 1);
    const int color = in.Get("ColorAutomatic", 2);
    plane._colorMode = color == 1   ? Ground::QRTVisColorAutomatic
                       : color == 0 ? Ground::QRTVisColorManual
                                    : Ground::QRTVisBiColorManual;
    plane._fadingStrength = get("FadingStrenght", plane._fadingStrength, 15);
    plane._radialRatioFading = get("RadialRatioFading", plane._radialRatioFading, 127);
    plane._radiusRatio = in.Get("RadiusRatio", plane._radiusRatio);
    in.LaterLevel("Background", [&] {
        plane._backgroundGeneration = get("BackgroundGeneration", plane._backgroundGeneration, 1);
        plane._skyLineFading = get("SkyLineFading", plane._skyLineFading, 127);
        plane._colorBackgound = in.Get("ColorBackground", plane._colorBackgound);
    });
    in.Level("Ground", [&] { plane._groundActivation = get("Activation", plane._groundActivation, 1); });
    in.LaterLevel("Ground", [&] {
        plane._color = in.Get("Color", plane._color);
        plane._kDiff = in.Get("DiffuseCoef", plane._kDiff);
        plane._kAmb = in.Get("AmbientCoef", plane._kAmb);
        plane._lightColorActivation = get("LightActivation", plane._lightColorActivation, 1);
        in.Level("Mirror", [&] {
            plane._mirrorCoef = in.Get("Coef", plane._mirrorCoef);
            in.Level("Blurring", [&] {
                plane._mirrorBlur = in.Get("Distance", plane._mirrorBlur);
                plane._mirrorBlurNum = get("Level", plane._mirrorBlurNum, 15);
            });
        });
        in.Level("Texture", [&] { ReadGroundTexture(in, ambiance); });
    });
    const auto readSubGrid = [&] {
        in.Level("SubGrid", [&] {
            plane._subGridNum = get("Num", plane._subGridNum, 4095);
            plane._subGridCol = in.Get("Color", plane._subGridCol);
        });
    };
    in.Level("Grid", [&] {
        plane._gridActivation = get("Activation", plane._gridActivation, 1);
        in.LaterLevel("MainGrid", [&] {
            plane._gridNum = get("Num", plane._gridNum, 4095);
            plane._gridCol = in.Get("Color", plane._gridCol);
        });
        if (in.version != FlatLevels)
            readSubGrid();
    });
    if (in.version == FlatLevels)
        readSubGrid();
}

void ReadAmbiance(In& in, QRTVisInfiniteEnvironment& ambiance)
{
    in.version = in.Get("Version", 0u);
    ambiance.SetInfoName(in.Get("Name", ambiance.GetInfoName()));
    ambiance.SetType(static_cast<QRTVisInfiniteEnvType>(in.Get("Type", 0u, QRTVisEnvPerspective)));
    in.Level("GlobalIllumination", [&] { ReadIllumination(in, ambiance); });
    in.Level("Glow", [&] { ReadGlow(in, ambiance); });
    const auto readAll = [&](const char* tag, const char* tagOfOne, unsigned usual, auto read) {
        in.LaterLevel(tag, [&] {
            const unsigned count = in.version == FlatLevels ? usual : in.Get("Num", usual, MostEntries);
            for (unsigned i = 0; i < count; ++i)
                in.Level(tagOfOne + std::to_string(i), [&] { read(in, ambiance); });
        });
    };
    readAll("Lights", "Light", 9, ReadLight);
    readAll("Backgrounds", "Background", 10, ReadBackground);
    QRTVisPlaneEnvData plane;
    plane._activation = 0;
    plane._positionMode = QRTVisPlaneEnvData::QRTVisPositionAutomatic;
    in.Level("Plane", [&] {
        if (in.Has("Activation", "unsigned int"))
            ReadPresentGround(in, ambiance, plane);
    });
    ambiance.SetPlane(plane);
}

} // namespace

int ReadValues(QRTVisInfiniteEnvironment& ambiance, QRTSysPreferenceRepository& store, const char* root)
{
    AmbianceStoreReader reader(store, root);
    ReadAmbiance(reader, ambiance);
    return static_cast<int>(reader.version);
}

} // namespace QRTInternal
