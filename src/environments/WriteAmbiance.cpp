#include "environments/AmbianceStoreForm.h"
#include "environments/AmbianceWriters.h"
#include "environments/StoredAmbiance.h"

#include <algorithm>

namespace QRTInternal {

namespace {

template <class Out>
void WriteIllumination(Out& out, const QRTVisInfiniteEnvironment& ambiance)
{
    QRTVisGlobalIlluminationEnvData light;
    QRTVisGIType type;
    ambiance.GetGlobalIllumination(light, type);
    out.Section("Global illumination");
    out.Record("GlobalIllumination", "QRTVisGlobalIlluminationEnvData", [&](const std::string& variable) {
        out.Write("Activation", light._activation, "_activation");
        if (!light._activation) {
            out.Call("SetGlobalIllumination", {variable});
            return;
        }
        out.Write("Coef", light._coef, "_coef");
        out.Write("Color", light._color, "_color");
        out.Write("AutomaticColor", light._automaticColor, "_automaticColor");
        constexpr StoredIllumination types[] = {StoredNone, StoredUniform, StoredLights, StoredOcclusion};
        out.Write("GIType", unsigned{types[type]});
        const auto set = [&](const std::string& kind) { out.Call("SetGlobalIllumination", {variable, kind}); };
        if (type == QRTVisUniformGI) {
            out.Record("UniformAmbient", "QRTVisUniformGIEnvData", set);
        } else if (type == QRTVisFacticeLightsGI) {
            QRTVisFacticeLightsGIEnvData further;
            ambiance.GetFacticeLightsGIData(further);
            out.Record("FacticeLights", "QRTVisFacticeLightsGIEnvData", [&](const std::string& kind) {
                out.Write("AmbientCoef", further._kAmb, "_kAmb");
                out.Write("AmbientEyeCoef", further._kAmbEye, "_kAmbEye");
                out.Write("ActivationLightCoef", further._kAmbLight, "_kAmbLight");
                set(kind);
            });
        } else if (type == QRTVisSSAOGI) {
            QRTVisSSAOGIEnvData o;
            ambiance.GetSSAOGIData(o);
            out.Record("SSAO", "QRTVisSSAOGIEnvData", [&](const std::string& kind) {
                constexpr const char* radii[] = {"QRTVisSSAOGIEnvData::FixedRadius",
                                                 "QRTVisSSAOGIEnvData::DynamicRadiusFromBE"};
                out.Write("ShadowsColor", o._shadowsColor, "_shadowsColor");
                out.Write("RadiusType", o._radiusType, "_radiusType", radii[o._radiusType != 0]);
                out.Write("Radius", o._radius, "_radius");
                out.Level("AdaptativeRadius", [&] {
                    out.Write("Activation", o._adaptativeRadius, "_adaptativeRadius");
                    out.Write("Max", o._adaptativeMaxRadius, "_adaptativeMaxRadius");
                    out.Write("Min", o._adaptativeMinRadius, "_adaptativeMinRadius");
                });
                out.Write("Attenuation", o._attenuation, "_attenuation");
                out.Write("Contrast", o._contrast, "_contrast");
                out.Write("SamplingQuality", unsigned{o._samplingQuality}, "_samplingQuality");
                out.Write("SlotAngle", o._slotAngle, "_slotAngle");
                out.Level("Blur", [&] {
                    out.Write("Activation", unsigned{o._blur}, "_blur");
                    out.Write("Level", unsigned{o._blurLevel}, "_blurLevel");
                    out.Level("EdgeDetection", [&] {
                        out.Level("Z", [&] {
                            out.Write("Ratio", o._blurEdgeDetectionFromZ, "_blurEdgeDetectionFromZ");
                            out.Write("Strength", o._blurEdgeDetectionFromZStrength, "_blurEdgeDetectionFromZStrength");
                        });
                        out.Level("Normal", [&] {
                            out.Write("Ratio", o._blurEdgeDetectionFromNormal, "_blurEdgeDetectionFromNormal");
                        });
                    });
                });
                out.Write("RandomQuality", unsigned{o._randomQuality}, "_randomQuality");
                out.Write("UsePlane", unsigned{o._usePlane}, "_usePlane");
                set(kind);
            });
        }
    });
}

template <class Out>
void WriteGlow(Out& out, const QRTVisInfiniteEnvironment& ambiance)
{
    QRTVisGlowingData glow;
    ambiance.GetGlow(glow);
    out.Section("Glow");
    out.Record("Glow", "QRTVisGlowingData", [&](const std::string& variable) {
        out.Level("Background", [&] {
            out.Write("Activation", glow._activationOnBackground, "_activationOnBackground");
            out.Write("Coef", glow._effectCoefOnBackground, "_effectCoefOnBackground");
            out.Write("NumPass", glow._numPassOnBackground, "_numPassOnBackground");
            out.Write("Size", glow._effectSizeOnBackground, "_effectSizeOnBackground");
        });
        out.Level("Scene", [&] {
            out.Write("Activation", glow._activationOnScene, "_activationOnScene");
            out.Write("Coef", glow._effectCoefOnScene, "_effectCoefOnScene");
            out.Write("NumPass", glow._numPassOnScene, "_numPassOnScene");
            out.Write("Size", glow._effectSizeOnScene, "_effectSizeOnScene");
            out.Write("BasicSpecularCoef", glow._basicSpecularCoef, "_basicSpecularCoef");
            out.Write("GlowObjectCoef", glow._glowObjectsCoef, "_glowObjectsCoef");
        });
        out.Call("SetGlow", {variable});
    });
}

template <class Out>
void WriteLights(Out& out, const QRTVisInfiniteEnvironment& ambiance)
{
    out.Section("Lights");
    out.Level("Lights", [&] {
        QRTVisLightEnvData light;
        QRTVisLightType type;
        unsigned i = 0;
        for (; ambiance.GetLightData(i, light, type) == S_OK; ++i)
            out.Record("Light" + std::to_string(i), "QRTVisLightEnvData", [&](const std::string& variable) {
                out.Write("Direction", light._direction, "_direction");
                out.Write("Color", light._color, "_color");
                out.Write("Intensity", light._intensity, "_intensity");
                out.Write("DiffuseCoef", light._kDiff, "_kDiff");
                out.Write("SpecularCoef", light._kSpec, "_kSpec");
                out.Level("Shadow", [&] {
                    out.Write("Activation", unsigned{light._shadowActivation}, "_shadowActivation");
                    out.Write("BlurType", light._shadowBlurType, "_shadowBlurType");
                    out.Write("BlurSize", unsigned{light._shadowBlurSize}, "_shadowBlurSize");
                    out.Write("MapSize", unsigned{light._shadowMapSize}, "_shadowMapSize");
                    out.Write("Color", light._shadowColor, "_shadowColor");
                });
                out.Write("GeometryActivation", unsigned{light._geometryActivation}, "_geometryActivation");
                out.Write("InfluencedByPlane", unsigned{light._influencedByPlane}, "_influencedByPlane");
                out.Write("LightType", static_cast<unsigned>(type));
                if (type != QRTVisSun) {
                    out.Call(type == QRTVisMinerLamp ? "AddMinerLamp" : "AddLight", {variable});
                    return;
                }
                QRTVisSunEnvData sun;
                ambiance.GetSunData(i, sun);
                out.Record("Sun", "QRTVisSunEnvData", [&](const std::string& second) {
                    out.Write("VisuActivation", unsigned{sun._visuActivation}, "_visuActivation");
                    out.Write("Angle", sun._angle, "_angle");
                    out.Write("AngleHalo", sun._angleHalo, "_angleHalo");
                    out.Write("ColorHalo", sun._colHalo, "_colHalo");
                    out.Call("AddSun", {variable, second});
                });
            });
        out.Write("Num", i);
    });
}

/// Parameters of an effect: the first of the three types that one has.
template <class Out>
void WriteParameters(Out& out, const QRTVisInfiniteEnvironment& ambiance, unsigned i)
{
    enum Type : unsigned { None, Number, Color, Text };
    QRTString name;
    unsigned p = 0;
    for (; ambiance.GetShaderBackgroundParam(i, p, name) == S_OK; ++p)
        out.Level("Param" + std::to_string(p), [&] {
            float number, least, most, step;
            QRTVisColorf color;
            QRTString text;
            unsigned type = None;
            std::string source;
            const auto write = [&](Type of, const auto& value) {
                type = of;
                out.Write("Value", value);
                source = AmbianceSourceWriter::GetText(value);
            };
            out.Write("Name", name);
            if (ambiance.GetShaderBackgroundData(i, name, number, least, most, step) == S_OK)
                write(Number, number);
            else if (ambiance.GetShaderBackgroundData(i, name, color) == S_OK)
                write(Color, color);
            else if (ambiance.GetShaderBackgroundData(i, name, text) == S_OK)
                write(Text, text);
            out.Write("Type", type);
            if (type != None)
                out.Line("env->ModifyShaderBackground(" + std::to_string(i) + ", " +
                         AmbianceSourceWriter::GetText(name) + ", " + source + ");\n");
        });
    out.Write("Num", p);
}

template <class Out>
void WriteBackgrounds(Out& out, const QRTVisInfiniteEnvironment& ambiance, const StoredImages& images)
{
    out.Section("Backgrounds");
    out.Level("Backgrounds", [&] {
        QRTVisBackgroundEnvData background;
        QRTVisBackgroundType type;
        unsigned i = 0;
        for (; ambiance.GetBackgroundData(i, background, type) == S_OK; ++i)
            out.Record("Background" + std::to_string(i), "QRTVisBackgroundEnvData", [&](const std::string& variable) {
                out.Write("Direction", background._direction, "_direction");
                out.Write("Color", background._color, "_color");
                if (type == QRTVisBasicBackground) {
                    out.Write("BackgroundType", unsigned{StoredBasic});
                    out.Call("AddBasicBackground", {variable});
                } else if (QRTVisSkyEnvData sky; ambiance.GetSkyData(i, sky) == S_OK) {
                    out.Write("BackgroundType", unsigned{StoredSky});
                    out.Record("Sky", "QRTVisSkyEnvData", [&](const std::string& second) {
                        out.Write("SkyLineType", sky._skyLineType, "_skyLineType");
                        out.Write("SkyLineRatio", sky._skyLineRatio, "_skyLineRatio");
                        out.Write("Color", sky._color, "_color");
                        out.Write("SkyLineColor", sky._skyLineCol, "_skyLineCol");
                        out.Write("SkyIntensity", sky._skyIntensity, "_skyIntensity");
                        out.Call("AddSky", {variable, second});
                    });
                } else if (QRTVisTexturedBackgroundEnvData files = images(i);
                           type == QRTVisImagesBackground || ambiance.GetTexturedBackgroundData(i, files) == S_OK) {
                    out.Write("BackgroundType", unsigned{StoredCube});
                    out.Record("CubeMap", "QRTVisTexturedBackgroundEnvData", [&](const std::string& second) {
                        for (int face = 0; face < 6; ++face)
                            out.Write(FacesOfCube[face], files._textureFiles[face],
                                      ("_textureFiles[" + std::to_string(face) + ']').c_str());
                        out.Call("AddTexturedBackground", {variable, second});
                    });
                } else if (QRTVisShaderBackgroundEnvData shader; ambiance.GetShaderBackgroundData(i, shader) == S_OK) {
                    out.Write("BackgroundType", unsigned{StoredShader});
                    out.Record("ShaderSky", "QRTVisShaderBackgroundEnvData", [&](const std::string& second) {
                        out.Write("ShaderFile", shader._shaderFile, "_shaderFile");
                        out.Call("AddShaderBackground", {variable, second});
                        WriteParameters(out, ambiance, i);
                    });
                } else {
                    out.Write("BackgroundType", unsigned{NotStored});
                }
            });
        out.Write("Num", i);
    });
}

template <class Out>
void WriteTexture(Out& out, const QRTVisPlaneBasicTextureEnvData& texture)
{
    out.Write("Path", texture._texture, "_texture");
    out.Write("Rotate", texture._rotate, "_rotate");
    out.Write("Scale", texture._scale, "_scale");
    out.Write("TranslateU", texture._translateU, "_translateU");
    out.Write("TranslateV", texture._translateV, "_translateV");
}

template <class Out>
void WriteGroundTexture(Out& out, const QRTVisInfiniteEnvironment& ambiance)
{
    out.Level("Texture", [&] {
        out.Write("Type", static_cast<unsigned>(ambiance.GetPlaneTextureType()));
        if (QRTVisPlaneBasicTextureEnvData texture; ambiance.GetPlaneTextureData(texture) == S_OK)
            out.Record("OneTexture", "QRTVisPlaneBasicTextureEnvData", [&](const std::string& variable) {
                WriteTexture(out, texture);
                out.Call("SetPlaneTexture", {variable});
            });
        if (QRTVisPlaneMultiTextureEnvData textures; ambiance.GetPlaneTextureData(textures) == S_OK)
            out.Record("MultiTexture", "QRTVisPlaneMultiTextureEnvData", [&](const std::string& variable) {
                out.Member("Map", "_map", [&] { WriteTexture(out, textures._map); });
                for (int i = 0; i < 2; ++i)
                    out.Member("Texture" + std::to_string(i), "_textures[" + std::to_string(i) + ']', [&] {
                        WriteTexture(out, textures._textures[i]);
                        out.Write("MirrorRatio", textures._textures[i]._mirrorRatio, "_mirrorRatio");
                    });
                out.Call("SetPlaneTexture", {variable});
            });
    });
}

template <class Out>
void WriteGround(Out& out, const QRTVisInfiniteEnvironment& ambiance)
{
    using Ground = QRTVisPlaneEnvData;
    Ground plane;
    ambiance.GetPlaneData(plane);
    out.Section("Plane");
    out.Record("Plane", "QRTVisPlaneEnvData", [&](const std::string& variable) {
        out.Write("Activation", unsigned{plane._activation}, "_activation");
        if (plane._activation) {
            constexpr const char* modes[] = {
                "QRTVisPlaneEnvData::QRTVisPositionAutomatic", "QRTVisPlaneEnvData::QRTVisPositionHalfManual",
                "QRTVisPlaneEnvData::QRTVisPositionHalfManualWithZBuffer", "QRTVisPlaneEnvData::QRTVisPositionManual",
                "QRTVisPlaneEnvData::QRTVisPositionManualWithZBuffer"};
            constexpr const char* colors[] = {"QRTVisPlaneEnvData::QRTVisColorAutomatic",
                                              "QRTVisPlaneEnvData::QRTVisColorManual",
                                              "QRTVisPlaneEnvData::QRTVisBiColorManual"};
            constexpr int storedColors[] = {1, 0, 2}; // of the three modes
            const unsigned mode = std::min(plane._positionMode, 4u), color = std::min(plane._colorMode, 2u);
            out.Write("Normal", plane._normal, "_normal");
            out.Write("Direction", plane._direction, "_direction");
            out.Write("PositionMode", mode, "_positionMode", modes[mode]);
            out.Write("Position", plane._origin, "_origin");
            out.Write("AltitudeRatio", unsigned{plane._altitudeRatio}, "_altitudeRatio");
            out.Write("BackFaceActivation", unsigned{plane._backFaceActivation}, "_backFaceActivation");
            out.Write("ColorAutomatic", storedColors[color], "_colorMode", colors[color]);
            out.Write("FadingStrenght", unsigned{plane._fadingStrength}, "_fadingStrength");
            out.Write("RadialRatioFading", unsigned{plane._radialRatioFading}, "_radialRatioFading");
            out.Write("RadiusRatio", plane._radiusRatio, "_radiusRatio");
            out.Level("Ground", [&] {
                out.Write("Activation", unsigned{plane._groundActivation}, "_groundActivation");
                out.Write("Color", plane._color, "_color");
                out.Write("DiffuseCoef", plane._kDiff, "_kDiff");
                out.Write("AmbientCoef", plane._kAmb, "_kAmb");
                out.Write("LightActivation", unsigned{plane._lightColorActivation}, "_lightColorActivation");
                out.Level("Mirror", [&] {
                    out.Write("Coef", plane._mirrorCoef, "_mirrorCoef");
                    out.Level("Blurring", [&] {
                        out.Write("Distance", plane._mirrorBlur, "_mirrorBlur");
                        out.Write("Level", unsigned{plane._mirrorBlurNum}, "_mirrorBlurNum");
                    });
                });
                WriteGroundTexture(out, ambiance);
            });
            out.Level("Background", [&] {
                out.Write("BackgroundGeneration", unsigned{plane._backgroundGeneration}, "_backgroundGeneration");
                out.Write("SkyLineFading", unsigned{plane._skyLineFading}, "_skyLineFading");
                out.Write("ColorBackground", plane._colorBackgound, "_colorBackgound");
            });
            out.Level("Grid", [&] {
                out.Write("Activation", unsigned{plane._gridActivation}, "_gridActivation");
                out.Level("MainGrid", [&] {
                    out.Write("Num", unsigned{plane._gridNum}, "_gridNum");
                    out.Write("Color", plane._gridCol, "_gridCol");
                });
                out.Level("SubGrid", [&] {
                    out.Write("Num", unsigned{plane._subGridNum}, "_subGridNum");
                    out.Write("Color", plane._subGridCol, "_subGridCol");
                });
            });
        }
        out.Call("SetPlane", {variable});
    });
}

template <class Out>
void WriteAmbiance(Out& out, const QRTVisInfiniteEnvironment& ambiance, const StoredImages& images)
{
    out.Write("Version", unsigned{CurrentAmbiance});
    out.Write("Name", ambiance.GetInfoName());
    out.Write("Type", static_cast<unsigned>(ambiance.GetType()));
    WriteIllumination(out, ambiance);
    WriteGlow(out, ambiance);
    WriteLights(out, ambiance);
    WriteBackgrounds(out, ambiance, images);
    WriteGround(out, ambiance);
}

} // namespace

void StoreValues(const QRTVisInfiniteEnvironment& ambiance, const StoredImages& images,
                 QRTSysPreferenceRepository& store, const char* root)
{
    AmbianceStoreWriter writer(store, root);
    WriteAmbiance(writer, ambiance, images);
}

std::string WriteAmbianceAsSource(const QRTVisInfiniteEnvironment& ambiance, const StoredImages& images)
{
    AmbianceSourceWriter writer;
    WriteAmbiance(writer, ambiance, images);
    return writer.GetText();
}

} // namespace QRTInternal
