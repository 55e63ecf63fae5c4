/*
 * Builds an ambiance from the values in a preference store. The version is read first and kept in
 * the reader, because the functions below choose tags, levels and defaults by it. Then come
 * illumination, glow, lights, backgrounds and ground, each gathered in a plain data object and
 * handed to the ambiance through its setters. The reader is shared by all of them and goes down
 * into nested levels, where the given function reads the values. What isn't stored falls back on
 * the default named at the call.
 */
#include "environments/AmbianceRecords.h"
#include "environments/AmbianceStoreForm.h"
#include "environments/AmbianceWriters.h"
#include "environments/StoredAmbiance.h"

#include <algorithm>

namespace QRTInternal {

namespace {

using In = AmbianceStoreReader;
// Given to the reader as the limit of stored counts, so that a damaged number doesn't lead to an
// almost endless loop.
constexpr unsigned MostEntries = 1000; // of lights, backgrounds and parameters

void ReadIllumination(In& in, QRTVisInfiniteEnvironment& ambiance)
{
    // Without a stored activation the ambiance keeps the illumination that it has.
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
        // Before ColorOfIllumination the colour stood in the level of the uniform light. It was a
        // chosen one, hence the automatic colour is turned off.
        if (in.version < ColorOfIllumination) {
            in.LaterLevel("UniformAmbient", [&] { light._color = in.Get("AmbientColor", light._color); });
            light._automaticColor = 0;
        }
        ambiance.SetGlobalIllumination(light, QRTVisUniformGIEnvData());
    } else if (type == StoredLights) {
        QRTVisFacticeLightsGIEnvData further;
        in.LaterLevel("FacticeLights", [&] { Visit(in, further); });
        ambiance.SetGlobalIllumination(light, further);
    } else if (type == StoredOcclusion) {
        QRTVisSSAOGIEnvData o;
        constexpr unsigned UsualBlur = 2;
        o._usePlane = 0; // so is what isn't stored
        // These defaults must be in place before the level is read, so that stored values replace
        // them. In a FlatLevels store the blur stays on at level 10, as the data class has it; in
        // others it is off unless stored.
        if (in.version != FlatLevels) {
            o._blur = 0;
            o._blurLevel = UsualBlur;
        }
        in.LaterLevel("SSAO", [&] {
            o._shadowsColor = in.Get("ShadowsColor", o._shadowsColor);
            // A missing type means a fixed radius in units of the scene, although a new data
            // object starts with one in percent.
            o._radiusType = in.Get("RadiusType", 0u, 1);
            Visit(in, o);
        });
        ambiance.SetGlobalIllumination(light, o);
    }
}

void ReadGlow(In& in, QRTVisInfiniteEnvironment& ambiance)
{
    QRTVisGlowingData glow;
    Visit(in, glow);
    ambiance.SetGlow(glow);
}

void ReadLight(In& in, QRTVisInfiniteEnvironment& ambiance)
{
    // An entry without a direction is no light. It is skipped, and the entries after it are still
    // read.
    if (!in.Has("Direction", "float"))
        return;
    QRTVisLightEnvData light;
    Visit(in, light, [&] {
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
                // Before SmallShadowMaps the sizes were counted from two steps higher: a stored 3
                // becomes 5, and 6 becomes 7 instead of 8. The limit matters, since the field has
                // 3 bits and would turn 8 into 0.
                light._shadowMapSize = std::min(size + (in.version < SmallShadowMaps ? 2 : 0), LargestMap);
            });
    });
    // A missing type means a sun; an unknown one adds no light.
    const unsigned type = in.Get("LightType", static_cast<unsigned>(QRTVisSun));
    if (type == QRTVisBasicLight) {
        ambiance.AddLight(light);
    } else if (type == QRTVisMinerLamp) {
        ambiance.AddMinerLamp(light);
    } else if (type == QRTVisSun) {
        QRTVisSunEnvData sun;
        in.LaterLevel("Sun", [&] { Visit(in, sun); });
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
    background._layerMode = in.Get("LayerMode", background._layerMode);
    background._color = in.Get("Color", background._color);
    switch (in.Get("BackgroundType", unsigned{StoredSky})) {
    case StoredBasic:
        ambiance.AddBasicBackground(background);
        break;
    case StoredSky: {
        QRTVisSkyEnvData sky;
        in.LaterLevel("Sky", [&] { Visit(in, sky); });
        ambiance.AddSky(background, sky);
        break;
    }
    case StoredCube: {
        QRTVisTexturedBackgroundEnvData files;
        in.LaterLevel("CubeMap", [&] {
            // The inner Get reads the longer tag first and its result is the default of the outer
            // one, so the short tag wins where both are stored. FacesOfCube must have the order of
            // _textureFiles.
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
            // The background must be added before its parameters are read, since they are set by
            // the index that AddShaderBackground returns.
            ReadParameters(in, ambiance, static_cast<unsigned>(ambiance.AddShaderBackground(background, shader)));
        });
        break;
    default:
        break;
    }
}

void ReadGroundTexture(In& in, QRTVisInfiniteEnvironment& ambiance)
{
    // With any other type no texture is set.
    const unsigned type = in.Get("Type", 0u);
    if (type == QRTVisBasicPlaneTexture) {
        QRTVisPlaneBasicTextureEnvData texture;
        in.LaterLevel("OneTexture", [&] { Visit(in, texture); });
        ambiance.SetPlaneTexture(texture);
    } else if (type == QRTVisMultiPlaneTexture) {
        QRTVisPlaneMultiTextureEnvData textures;
        in.LaterLevel("MultiTexture", [&] { Visit(in, textures); });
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
    // A number beyond the last mode, such as 5, falls back to the automatic position.
    plane._positionMode = mode <= Ground::QRTVisPositionManualWithZBuffer ? mode : 0;
    plane._origin = in.Get("Position", plane._origin);
    // The limit is the largest value that the 7 bits of the field can hold.
    plane._altitudeRatio = get("AltitudeRatio", 5, 127);
    plane._backFaceActivation = get("BackFaceActivation", 0, 1);
    // The stored number is not the value of the enum: 1 means automatic and 0 manual, while the
    // enum has them the other way round. Everything else, and a missing value, means two colours.
    const int color = in.Get("ColorAutomatic", 2);
    plane._colorMode = color == 1   ? Ground::QRTVisColorAutomatic
                       : color == 0 ? Ground::QRTVisColorManual
                                    : Ground::QRTVisBiColorManual;
    VisitFading(in, plane);
    in.LaterLevel("Background", [&] { VisitBackground(in, plane); });
    in.Level("Ground", [&] { plane._groundActivation = get("Activation", plane._groundActivation, 1); });
    in.LaterLevel("Ground", [&] {
        VisitColours(in, plane);
        in.Level("Texture", [&] { ReadGroundTexture(in, ambiance); });
    });
    // The sub-grid lies inside the level of the grid, but beside it in a FlatLevels store. One
    // function serves both places, and exactly one of the two calls below is made.
    const auto readSubGrid = [&] { in.Level("SubGrid", [&] { VisitSubGrid(in, plane); }); };
    in.Level("Grid", [&] {
        plane._gridActivation = get("Activation", plane._gridActivation, 1);
        in.LaterLevel("MainGrid", [&] { VisitMainGrid(in, plane); });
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
    ambiance.SetType(static_cast<QRTVisInfiniteEnvType>(in.Get("Type", 0u)));
    in.Level("GlobalIllumination", [&] { ReadIllumination(in, ambiance); });
    in.Level("Glow", [&] { ReadGlow(in, ambiance); });
    const auto readAll = [&](const char* tag, const char* tagOfOne, unsigned usual, auto read) {
        in.LaterLevel(tag, [&] {
            // A FlatLevels store isn't asked for a count: 9 lights and 10 backgrounds are tried,
            // and those without a direction drop out. Other versions use the same numbers if their
            // count is missing.
            const unsigned count = in.version == FlatLevels ? usual : in.Get("Num", usual, MostEntries);
            for (unsigned i = 0; i < count; ++i)
                in.Level(tagOfOne + std::to_string(i), [&] { read(in, ambiance); });
        });
    };
    readAll("Lights", "Light", 9, ReadLight);
    readAll("Backgrounds", "Background", 10, ReadBackground);
    QRTVisPlaneEnvData plane;
    // SetPlane is called in any case, so a store without a ground replaces the ambiance's ground
    // by one that is off. That is why these two values differ from the defaults of the class.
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
    // -1 tells that no version was stored. The values have been read even then, as those of
    // version 0.
    return reader.Has("Version", "unsigned int") ? static_cast<int>(reader.version) : -1;
}

} // namespace QRTInternal
