/*
 * Walks through an ambiance and hands its values to a writer, which either puts them into the
 * preference repository or turns them into source code that builds the same ambiance. The
 * functions are templates over that writer, so both forms share one order and one set of
 * conditions. A value goes out with its tag for the store and, where it belongs to a record, the
 * member's name for the source. Record() and Level() nest what their lambdas write, and Call()
 * names the method that takes the finished records. WriteAmbiance() runs the sections in turn.
 */
#include "environments/AmbianceRecords.h"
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
        // Illumination that is off ends here: the call takes the outer record alone, and neither
        // its values nor its type are written.
        if (!light._activation) {
            out.Call("SetGlobalIllumination", {variable});
            return;
        }
        out.Write("Coef", light._coef, "_coef");
        out.Write("Color", light._color, "_color");
        out.Write("AutomaticColor", light._automaticColor, "_automaticColor");
        // Indexed by QRTVisGIType, so the entries must follow the order of that enum, and a new
        // type needs one here. The store has numbers of its own.
        constexpr StoredIllumination types[] = {StoredNone, StoredUniform, StoredLights, StoredOcclusion};
        out.Write("GIType", unsigned{types[type]});
        // Runs inside the inner record, where the names of both variables are known: `variable` is
        // the outer one, `kind` the inner.
        const auto set = [&](const std::string& kind) { out.Call("SetGlobalIllumination", {variable, kind}); };
        // This record has no values to write, so `set` alone is its body.
        if (type == QRTVisUniformGI) {
            out.Record("UniformAmbient", "QRTVisUniformGIEnvData", set);
        } else if (type == QRTVisFacticeLightsGI) {
            QRTVisFacticeLightsGIEnvData further;
            ambiance.GetFacticeLightsGIData(further);
            out.Record("FacticeLights", "QRTVisFacticeLightsGIEnvData", [&](const std::string& kind) {
                // The members come before the call, as the source has to fill the record before it
                // passes it on.
                Visit(out, further);
                set(kind);
            });
        } else if (type == QRTVisSSAOGI) {
            QRTVisSSAOGIEnvData o;
            ambiance.GetSSAOGIData(o);
            out.Record("SSAO", "QRTVisSSAOGIEnvData", [&](const std::string& kind) {
                constexpr const char* radii[] = {"QRTVisSSAOGIEnvData::FixedRadius",
                                                 "QRTVisSSAOGIEnvData::DynamicRadiusFromBE"};
                out.Write("ShadowsColor", o._shadowsColor, "_shadowsColor");
                // The number is written as it is, while the name is picked by zero or not: a 2 is
                // stored as 2 and named DynamicRadiusFromBE.
                out.Write("RadiusType", o._radiusType, "_radiusType", radii[o._radiusType != 0]);
                Visit(out, o);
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
        // Nothing here depends on whether the glow is on; its values are written either way.
        Visit(out, glow);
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
        // There is no count to ask for: the loop runs until an index fails. With two lights it
        // writes Light0 and Light1, fails at 2 and leaves `i` at 2, which becomes Num below.
        for (; ambiance.GetLightData(i, light, type) == S_OK; ++i)
            out.Record("Light" + std::to_string(i), "QRTVisLightEnvData", [&](const std::string& variable) {
                // The shadow is passed as a callback, so Visit() settles where it comes among the
                // values of the light.
                Visit(out, light, [&] {
                    out.Level("Shadow", [&] {
                        // The braces make these values unsigned for the writer and, unlike a cast,
                        // don't compile for a type whose values might not fit, such as a signed
                        // one.
                        out.Write("Activation", unsigned{light._shadowActivation}, "_shadowActivation");
                        out.Write("BlurType", light._shadowBlurType, "_shadowBlurType");
                        out.Write("BlurSize", unsigned{light._shadowBlurSize}, "_shadowBlurSize");
                        out.Write("MapSize", unsigned{light._shadowMapSize}, "_shadowMapSize");
                        out.Write("Color", light._shadowColor, "_shadowColor");
                    });
                });
                out.Write("LightType", static_cast<unsigned>(type));
                // Only a sun has a second record. Other lights are complete with their first one
                // and leave here, after their type was written.
                if (type != QRTVisSun) {
                    out.Call(type == QRTVisMinerLamp ? "AddMinerLamp" : "AddLight", {variable});
                    return;
                }
                QRTVisSunEnvData sun;
                // Asked with the index among all lights, not among the suns.
                ambiance.GetSunData(i, sun);
                out.Record("Sun", "QRTVisSunEnvData", [&](const std::string& second) {
                    Visit(out, sun);
                    // Called for inside the inner record, since AddSun takes both variables.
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
    // These numbers go into the store as Type, so their order must stay: 0 for none, then 1, 2 and
    // 3.
    enum Type : unsigned { None, Number, Color, Text };
    QRTString name;
    unsigned p = 0;
    // The index gives just the name; the value is then asked for by that name.
    for (; ambiance.GetShaderBackgroundParam(i, p, name) == S_OK; ++p)
        out.Level("Param" + std::to_string(p), [&] {
            float number, least, most, step;
            QRTVisColorf color;
            QRTString text;
            unsigned type = None;
            std::string source;
            // Keeps the type and the source text of the value, because both are needed after the
            // value itself is written.
            const auto write = [&](Type of, const auto& value) {
                type = of;
                out.Write("Value", value);
                source = AmbianceSourceWriter::GetText(value);
            };
            out.Write("Name", name);
            // The getters are tried in turn and the first S_OK decides. A parameter that none of
            // them knows gets a Name and Type 0, but no Value and no line in the source.
            if (ambiance.GetShaderBackgroundData(i, name, number, least, most, step) == S_OK)
                write(Number, number);
            else if (ambiance.GetShaderBackgroundData(i, name, color) == S_OK)
                write(Color, color);
            else if (ambiance.GetShaderBackgroundData(i, name, text) == S_OK)
                write(Text, text);
            out.Write("Type", type);
            // The line addresses the background by its index, so it must follow the
            // AddShaderBackground call that creates it.
            if (type != None)
                out.Line("env->ModifyShaderBackground(" + std::to_string(i) + ", " +
                         AmbianceSourceWriter::GetText(name) + ", " + source + ");\n");
        });
    out.Write("Num", p);
    out.Line(";\n"); // ends them, also where there are none
}

/// Of images the source names only those that there are. In the store the first two have a second tag.
template <class Out>
void WriteFace(Out& out, const QRTString& file, int face, bool isImage)
{
    const std::string tag = FacesOfCube[face], member = "_textureFiles[" + std::to_string(face) + ']';
    // A null member keeps an empty image out of the source, while the store still gets its tag.
    // Faces of a cube map are named even if they are empty.
    out.Write(tag, file, isImage && file == "" ? nullptr : member.c_str());
    // Face 1 of an image, for example, is stored under FacesOfCube[1] and again under "Texture"
    // followed by that same tag.
    if (isImage && face < 2)
        out.Write("Texture" + tag, file);
}

template <class Out>
void WriteBackgrounds(Out& out, const QRTVisInfiniteEnvironment& ambiance, const StoredImages& images)
{
    out.Section("Backgrounds");
    out.Level("Backgrounds", [&] {
        QRTVisBackgroundEnvData background;
        QRTVisBackgroundType type;
        unsigned i = 0;
        // Ends at the first index that fails, as with the lights, and `i` is then the count for
        // Num.
        for (; ambiance.GetBackgroundData(i, background, type) == S_OK; ++i)
            out.Record("Background" + std::to_string(i), "QRTVisBackgroundEnvData", [&](const std::string& variable) {
                out.Write("Direction", background._direction, "_direction");
                out.Write("Color", background._color, "_color");
                out.Write("LayerMode", background._layerMode, "_layerMode");
                // The kind is found by elimination: the basic one by its type, the others by which
                // getter answers S_OK. The order of the branches therefore matters, and each one
                // writes its own BackgroundType.
                if (type == QRTVisBasicBackground) {
                    out.Write("BackgroundType", unsigned{StoredBasic});
                    out.Call("AddBasicBackground", {variable});
                } else if (QRTVisSkyEnvData sky; ambiance.GetSkyData(i, sky) == S_OK) {
                    out.Write("BackgroundType", unsigned{StoredSky});
                    out.Record("Sky", "QRTVisSkyEnvData", [&](const std::string& second) {
                        Visit(out, sky);
                        out.Call("AddSky", {variable, second});
                    });
                } else if (QRTVisTexturedBackgroundEnvData files = images(i);
                           type == QRTVisImagesBackground || ambiance.GetTexturedBackgroundData(i, files) == S_OK) {
                    // For images `files` stays as images(i) gave it, because the || stops there;
                    // for other types GetTexturedBackgroundData() fills it. Since images(i) runs
                    // before either test, it is also asked about shader backgrounds and must cope
                    // with one that has no images.
                    out.Write("BackgroundType", unsigned{StoredCube});
                    out.Record("CubeMap", "QRTVisTexturedBackgroundEnvData", [&](const std::string& second) {
                        for (int face = 0; face < 6; ++face)
                            WriteFace(out, files._textureFiles[face], face, type == QRTVisImagesBackground);
                        out.Call("AddTexturedBackground", {variable, second});
                    });
                } else if (QRTVisShaderBackgroundEnvData shader; ambiance.GetShaderBackgroundData(i, shader) == S_OK) {
                    out.Write("BackgroundType", unsigned{StoredShader});
                    out.Record("ShaderSky", "QRTVisShaderBackgroundEnvData", [&](const std::string& second) {
                        out.Write("ShaderFile", shader._shaderFile, "_shaderFile");
                        out.Call("AddShaderBackground", {variable, second});
                        // After the call above, since the parameters modify a background that must
                        // already have been added.
                        WriteParameters(out, ambiance, i);
                    });
                } else {
                    // Still takes up an index and counts in Num, so the backgrounds after it keep
                    // their numbers; no call adds it.
                    out.Write("BackgroundType", unsigned{NotStored});
                }
            });
        out.Write("Num", i);
    });
}

template <class Out>
void WriteGroundTexture(Out& out, const QRTVisInfiniteEnvironment& ambiance)
{
    out.Level("Texture", [&] {
        out.Write("Type", static_cast<unsigned>(ambiance.GetPlaneTextureType()));
        // The type of the record selects the overload. The two questions are independent, without
        // an else, and if neither answers S_OK just the Type is written.
        if (QRTVisPlaneBasicTextureEnvData texture; ambiance.GetPlaneTextureData(texture) == S_OK)
            out.Record("OneTexture", "QRTVisPlaneBasicTextureEnvData", [&](const std::string& variable) {
                Visit(out, texture);
                out.Call("SetPlaneTexture", {variable});
            });
        if (QRTVisPlaneMultiTextureEnvData textures; ambiance.GetPlaneTextureData(textures) == S_OK)
            out.Record("MultiTexture", "QRTVisPlaneMultiTextureEnvData", [&](const std::string& variable) {
                Visit(out, textures);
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
            // The store counts differently from the enum: automatic is 0 here and stored as 1,
            // manual is 1 and stored as 0, two colours are 2 in both.
            constexpr int storedColors[] = {1, 0, 2}; // of the three modes
            // Keeps the indices inside the tables: a position mode of 7 becomes 4, a colour mode
            // of 5 becomes 2. The limited values are also the ones written.
            const unsigned mode = std::min(plane._positionMode, 4u), color = std::min(plane._colorMode, 2u);
            out.Write("Normal", plane._normal, "_normal");
            out.Write("Direction", plane._direction, "_direction");
            out.Write("PositionMode", mode, "_positionMode", modes[mode]);
            out.Write("Position", plane._origin, "_origin");
            out.Write("AltitudeRatio", unsigned{plane._altitudeRatio}, "_altitudeRatio");
            out.Write("BackFaceActivation", unsigned{plane._backFaceActivation}, "_backFaceActivation");
            // The two forms part here: the store gets the translated number, the source the name
            // of the enumerator.
            out.Write("ColorAutomatic", storedColors[color], "_colorMode", colors[color]);
            VisitFading(out, plane);
            // Plane, ground and grid each have an "Activation"; the levels keep these tags apart.
            out.Level("Ground", [&] {
                out.Write("Activation", unsigned{plane._groundActivation}, "_groundActivation");
                VisitColours(out, plane);
                WriteGroundTexture(out, ambiance);
            });
            out.Level("Background", [&] { VisitBackground(out, plane); });
            // Both grids are written even when the grid is off, so their settings aren't lost.
            out.Level("Grid", [&] {
                out.Write("Activation", unsigned{plane._gridActivation}, "_gridActivation");
                out.Level("MainGrid", [&] { VisitMainGrid(out, plane); });
                out.Level("SubGrid", [&] { VisitSubGrid(out, plane); });
            });
        }
        // Outside the condition, so that a plane that is off is set as well, with nothing but its
        // activation.
        out.Call("SetPlane", {variable});
    });
}

/// Stored ones may be of a type that nobody knows here: it asks nothing of the views.
const char* GetTypeName(QRTVisInfiniteEnvType type)
{
    return type == QRTVisEnvParallel      ? "QRTVisEnvParallel"
           : type == QRTVisEnvPerspective ? "QRTVisEnvPerspective"
                                          : "QRTVisEnvAsViewed";
}

template <class Out>
void WriteAmbiance(Out& out, const QRTVisInfiniteEnvironment& ambiance, const StoredImages& images)
{
    out.Write("Version", unsigned{CurrentAmbiance});
    out.Write("Name", ambiance.GetInfoName());
    // The number is kept unchanged, also for a type that GetTypeName() doesn't know and that the
    // source names QRTVisEnvAsViewed.
    out.Write("Type", static_cast<unsigned>(ambiance.GetType()));
    out.Call("SetType", {GetTypeName(ambiance.GetType())});
    WriteIllumination(out, ambiance);
    WriteGlow(out, ambiance);
    WriteLights(out, ambiance);
    WriteBackgrounds(out, ambiance, images);
    WriteGround(out, ambiance);
}

} // namespace

// Only writes the values; saving the repository is left to the caller, as StoreAmbiance() does
// when it saves its list.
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
    // Without an argument GetText() gives all that was gathered; with one, as used for the
    // parameters, it gives the source text of a single value.
    return writer.GetText();
}

} // namespace QRTInternal
