/*
 * Builds the predefined ambiances by name and lists the names that a context offers. The settings
 * of an ambiance are rows in constant tables, tied together by its name. Create walks the tables
 * and hands matching rows to small functions, which turn a row into environment data and set it on
 * the new object. Some rows lead on to a second table: an illumination with occlusion, a sun, a
 * textured background. A process-wide flag for recorded sessions changes what Create makes of
 * DarkBlue and whether it sets a type. The name lists are kept apart from the tables, so a new
 * ambiance needs an entry in both to be offered.
 */
#include "environments/QRTVisInfiniteEnvironmentFactory.h"

#include "command/QRTRecord.h"
#include "environments/QRTVisInfiniteEnvironment.h"

#include <array>
#include <atomic>
#include <string_view>

// Each table holds the records of all ambiances, in the order in which an ambiance gets them.

namespace {

using Vector = std::array<float, 3>;
using Color = std::uint32_t; // 0xRRGGBBAA
// Must be spelled like the name in the rows below, which repeat it as a literal. Create puts this
// recipe in the place of DarkBlue once a session has been recorded.
constexpr char TestedDarkBlue[] = "TestedDarkBlue";

// Rows are filled by position, so the order of the fields is the layout of the table: a field
// inserted in the middle shifts the values behind it in existing rows. The same holds for the
// structs that follow.
struct Illumination
{
    const char* ambiance;
    // Selects the branch in AddIllumination. With QRTVisSSAOGI the ambiance also needs a row in
    // the occlusion table, or no illumination is set.
    QRTVisGIType type;
    float coefficient;
    std::uint32_t isAutomatic;
    Color color;
    // Read for QRTVisFacticeLightsGI alone; the rows of other types fill it with zeros that go
    // nowhere.
    struct
    {
        float ambient, atEye, againstLights;
    } further;
};

// The second half of an illumination of type QRTVisSSAOGI. A row whose ambiance has no such
// illumination is not reached.
struct Occlusion
{
    const char* ambiance;
    // The maximum stands before the minimum: CleanSpace has 0.118 as the upper bound and 0.005 as
    // the lower one.
    float radius, maxRadius, minRadius;
    Color shadows;
    float attenuation, contrast, slotAngle;
    std::uint32_t usesPlane;
    float normalEdges;
};

// Optional: for an ambiance without a row here, SetGlow isn't called and the new object keeps the
// glow it was constructed with.
struct Glow
{
    const char* ambiance;
    std::uint32_t onBackground;
    float backgroundSize, backgroundCoefficient;
    // The two values behind it are passed on even if this is 0, as for Fullness, whose scene glow
    // is off but still carries 4 and 2.25.
    std::uint32_t onScene;
    float sceneSize, sceneCoefficient, specular;
};

// An ambiance may have several rows, which are added in table order: Neon gets two skies,
// KORVALiveSimulation a basic background and then a sky.
struct Background
{
    const char* ambiance;
    // AddBackground tells basic backgrounds and skies apart and treats whatever else stands here
    // as textured, which needs a row in the surroundings.
    QRTVisBackgroundType type;
    Vector direction;
    // The defaults from here on let a row without a sky end after its color, as that of CrystalLab
    // does. They are read in the sky branch alone.
    Color color, sky = 0, skyLine = 0;
    std::uint32_t skyLineType = 1;
    float skyLineRatio = 100, skyIntensity = 1;
};

struct Light
{
    const char* ambiance;
    // QRTVisSun requires a row in the sun table as well; without one the light is dropped
    // silently.
    QRTVisLightType type;
    Vector direction;
    Color color;
    float intensity, diffuse, specular;
    struct
    {
        // Rows write 0 or 1 here. Another number wouldn't compile, since brace initialization
        // refuses to narrow it to bool.
        bool isOn;
        std::uint32_t mapSize, blurSize;
        Color color;
    } shadow;
    std::uint32_t isInfluencedByPlane;
};

// One row serves all lights of type QRTVisSun in its ambiance. A second row for the same name
// would add each of those lights twice.
struct Sun
{
    const char* ambiance;
    float angle, haloAngle;
    Color halo;
};

// This table also decides which names exist, as Create refuses a name without a row here. One row
// per ambiance is enough: a second would just call SetPlane again.
struct Ground
{
    const char* ambiance;
    // The height becomes the z of the origin, though the position mode is automatic for all rows.
    // It differs from 0 in three of them: Fullness (-26), Heat (-29) and Underwater (-25).
    float height, radiusRatio;
    std::uint32_t colorMode;
    // The last byte is the opacity. The background of LightBlue, 0x8CD8F024, has red 140, green
    // 216, blue 240 and alpha 36 of 255, about 14 percent.
    Color color, background;
    float diffuse, ambient;
    std::uint32_t isLit, makesBackground, showsBack;
    struct
    {
        std::uint32_t strength, skyLine, radialRatio, altitudeRatio;
    } fading;
    struct
    {
        std::uint32_t isOn;
        Color color, subColor;
    } grid;
    struct
    {
        float coefficient, blur;
        std::uint32_t blurCount;
    } mirror;
};

struct Surroundings // top, bottom, front, back, right, left
{
    const char* ambiance;
    // Six names are expected. A shorter list would compile but leave null pointers at its end, and
    // AddBackground copies all six.
    const char* files[6];
};

// clang-format off
constexpr Illumination illuminations[] = {
    {"LightBlue", QRTVisUniformGI, 1, 0, 0x4D4D4DFF, {0, 0, 0}},
    {"DarkGrey", QRTVisUniformGI, 1, 0, 0x4D4D4DFF, {0, 0, 0}},
    {"DarkBlue", QRTVisUniformGI, 1, 0, 0x4D4D4DFF, {0, 0, 0}},
    {"CleanSpace", QRTVisSSAOGI, 1, 0, 0x999999FF, {0, 0, 0}},
    {"CrystalLab", QRTVisSSAOGI, 1, 0, 0x71787FFF, {0, 0, 0}},
    {"Shiny", QRTVisSSAOGI, 1, 0, 0x4D4D4DFF, {0, 0, 0}},
    {"Neon", QRTVisFacticeLightsGI, 1, 1, 0x646464FF, {1, 0.5f, 0.5f}},
    {"Summer", QRTVisFacticeLightsGI, 1, 1, 0x646464FF, {1, 0.25f, 0.5f}},
    {"Icy", QRTVisFacticeLightsGI, 1, 1, 0x646464FF, {0.75f, 0.5f, 0.25f}},
    {"Fullness", QRTVisSSAOGI, 1.37f, 0, 0x64646EFF, {0, 0, 0}},
    {"Heat", QRTVisSSAOGI, 0.63f, 0, 0xFFF8EBFF, {0, 0, 0}},
    {"Underwater", QRTVisSSAOGI, 1.17f, 0, 0x646872FF, {0, 0, 0}},
    {"AdvancedShiny", QRTVisSSAOGI, 0.22f, 0, 0x646464FF, {0, 0, 0}},
    {"KVXMLPlayer", QRTVisFacticeLightsGI, 1, 1, 0x646464FF, {0.75f, 0.25f, 0.5f}},
    {"KORVALiveSimulation", QRTVisFacticeLightsGI, 1.03f, 1, 0x646464FF, {0.3f, 0, 0}},
    {"Playground", QRTVisUniformGI, 1.27f, 0, 0x646464FF, {0, 0, 0}},
    {"TestedDarkBlue", QRTVisFacticeLightsGI, 1, 1, 0x646464FF, {0.31f, 0, 0.5f}},
};

// Has one row for each illumination of type QRTVisSSAOGI above; the two tables have to be kept in
// step.
constexpr Occlusion occlusions[] = {
    {"CleanSpace", 4, 0.118f, 0.005f, 0x000000FF, 1.032f, 1.52f, 14.8f, 1, 1},
    {"CrystalLab", 4, 0.118f, 0.009f, 0x161819FF, 0.984f, 1.46f, 14.8f, 0, 1},
    {"Shiny", 4, 0.118f, 0.007f, 0x000000FF, 0.954f, 1.96f, 14.8f, 1, 1},
    {"Fullness", 6, 0.2f, 0.01f, 0x00002CFF, 0.106f, 0.972f, 5, 1, 0.5f},
    {"Heat", 6, 0.2f, 0.01f, 0x00000EFF, 0.058f, 1.404f, 5, 1, 0.5f},
    {"Underwater", 10, 0.2f, 0.01f, 0x000000FF, 0.088f, 0.816f, 5, 1, 0.5f},
    {"AdvancedShiny", 6, 0.2f, 0.01f, 0x000000FF, 0.146f, 1.96f, 5, 1, 0.5f},
};

constexpr Glow glows[] = {
    {"Fullness", 1, 8, 1.8f, 0, 4, 2.25f, 1.03f},
    {"Heat", 1, 8, 1.69f, 1, 4, 0.54f, 0.99f},
    {"AdvancedShiny", 1, 6, 4, 1, 4, 1.03f, 1.03f},
};

constexpr Background backgrounds[] = {
    {"LightBlue", QRTVisSkyBackground, {0, 0, -1}, 0x85CDE4FF, 0x85CDE4FF, 0xEDFAFFFF, 1, 100, 1},
    {"DarkGrey", QRTVisSkyBackground, {0, 0, -1}, 0xA2A2A2FF, 0xA2A2A2FF, 0x7F7F7FFF, 1, 100, 1},
    {"DarkBlue", QRTVisSkyBackground, {0, 0, -1}, 0x002740FF, 0x002740FF, 0x164873FF, 1, 100, 1},
    {"CleanSpace", QRTVisSkyBackground, {0, 0, -1}, 0xFFFFFFFF, 0xFFFFFFFF, 0xDCDCDCFF, 1, 100, 1},
    {"CrystalLab", QRTVisTexturedBackground, {1, 0, 0}, 0x8495A5FF},
    {"Shiny", QRTVisSkyBackground, {0, 0, -1}, 0x0000FFFF, 0xA0A0A0FF, 0x000000FF, 1, 100, 1},
    {"Neon", QRTVisSkyBackground, {0, 0, -1}, 0x0000FFFF, 0x96A0FFFF, 0x000000FF, 1, 100, 1},
    {"Neon", QRTVisSkyBackground, {0.01f, 0, 1}, 0x7878FF80, 0x96A0FFFF, 0x00000000, 1, 100, 1},
    {"Summer", QRTVisTexturedBackground, {0, 0, 1}, 0xC8C8FFFF},
    {"Icy", QRTVisSkyBackground, {0, 0, 1}, 0x0000FFFF, 0xA0A0FFFF, 0xFFFFFFFF, 1, 100, 1},
    {"Fullness", QRTVisSkyBackground, {0, 0, -1}, 0xFFFFFFFF, 0xFFFFFFFF, 0xF4F4FFFF, 3, 54, 1.03f},
    {"Heat", QRTVisTexturedBackground, {1, 0, 0}, 0x0000FFFF},
    {"Underwater", QRTVisSkyBackground, {0, 0, -1}, 0x0000ACFF, 0x0000ACFF, 0xDFEBFFFF, 3, 61, 1},
    {"AdvancedShiny", QRTVisSkyBackground, {0, 0, -1}, 0x0000FFFF, 0xA0A0A0FF, 0x000000FF, 1, 100, 1},
    {"KVXMLPlayer", QRTVisSkyBackground, {0, 0, -1}, 0x85CDE4FF, 0x85CDE4FF, 0xEDFAFFFF, 1, 100, 1},
    {"KORVALiveSimulation", QRTVisBasicBackground, {1, 0, 0}, 0xDBE2E6FF},
    {"KORVALiveSimulation", QRTVisSkyBackground, {0, 0, -1}, 0xDBE2E6FF, 0xDBE2E6FF, 0xF5F9FAEA, 1, 100, 1},
    {"Playground", QRTVisTexturedBackground, {1, 0, 0}, 0x000000FF},
    {"TestedDarkBlue", QRTVisSkyBackground, {0, 0, -1}, 0x002740FF, 0x002740FF, 0x005E99FF, 1, 100, 1},
};

// DarkBlue and TestedDarkBlue are separate recipes, so a change to one doesn't reach the other.
// Here they differ clearly: DarkBlue has a light with a shadow and a miner lamp, TestedDarkBlue
// two basic lights without shadows.
constexpr Light lights[] = {
    {"LightBlue", QRTVisBasicLight, {0, 0, -1}, 0xFFFFFFFF, 0.12f, 1, 1, {1, 3, 4, 0x0000005A}, 1},
    {"LightBlue", QRTVisMinerLamp, {0.337858f, -0.376259f, -0.862718f}, 0xFFFFFFFF, 1, 0.74f, 0.74f, {0, 2, 0, 0xFFFFFFFF}, 0},
    {"DarkGrey", QRTVisBasicLight, {0, 0, -1}, 0xFFFFFFFF, 0.12f, 1, 1, {1, 3, 4, 0x0000004D}, 1},
    {"DarkGrey", QRTVisMinerLamp, {0.341664f, -0.373715f, -0.862324f}, 0xFFFFFFFF, 0.96f, 0.74f, 0.74f, {0, 2, 0, 0xFFFFFFFF}, 0},
    {"DarkBlue", QRTVisBasicLight, {0, 0, -1}, 0xF0FAFFFF, 0.12f, 1, 1, {1, 3, 4, 0x001A2E4D}, 1},
    {"DarkBlue", QRTVisMinerLamp, {0.341664f, -0.373715f, -0.862324f}, 0xF0FAFFFF, 1, 0.74f, 0.74f, {0, 2, 0, 0xFFFFFFFF}, 0},
    {"CleanSpace", QRTVisBasicLight, {0, 0, -1}, 0xFFFFFFFF, 0.4f, 0.78f, 0.95f, {1, 2, 20, 0x0000005A}, 1},
    {"CleanSpace", QRTVisBasicLight, {0, 0.953939f, -0.3f}, 0xFFFFFFFF, 0.36f, 0.78f, 0.95f, {0, 3, 4, 0x0000005A}, 1},
    {"CleanSpace", QRTVisBasicLight, {-0.812449f, -0.499926f, -0.3f}, 0xFFFFFFFF, 0.36f, 0.78f, 0.95f, {0, 3, 4, 0x0000005A}, 1},
    {"CleanSpace", QRTVisBasicLight, {0.808579f, -0.506163f, -0.3f}, 0xFFFFFFFF, 0.36f, 0.78f, 0.95f, {0, 3, 4, 0x0000005A}, 1},
    {"CrystalLab", QRTVisBasicLight, {0, 0, 1}, 0xD6E3F1FF, 0.62f, 0.8f, 0.88f, {0, 3, 4, 0x0000005A}, 0},
    {"CrystalLab", QRTVisBasicLight, {0, 0.953426f, 0.301626f}, 0xD6E3F1FF, 0.4f, 0.8f, 0.89f, {0, 3, 4, 0x0000005A}, 0},
    {"CrystalLab", QRTVisBasicLight, {-0.81483f, -0.495002f, 0.301704f}, 0xD6E3F1FF, 0.4f, 0.8f, 0.89f, {0, 3, 4, 0x0000005A}, 0},
    {"CrystalLab", QRTVisBasicLight, {0.80619f, -0.5094f, 0.300948f}, 0xD6E3F1FF, 0.4f, 0.8f, 0.89f, {0, 3, 4, 0x0000005A}, 0},
    {"Shiny", QRTVisBasicLight, {0, 0, -1}, 0xFFFFFFFF, 0.58f, 0.78f, 0.95f, {1, 4, 3, 0x0000005A}, 1},
    {"Shiny", QRTVisBasicLight, {0, 0.953939f, -0.3f}, 0xFFFFFFFF, 0.36f, 0.78f, 0.95f, {0, 3, 0, 0x0000005A}, 1},
    {"Shiny", QRTVisBasicLight, {-0.812449f, -0.499926f, -0.3f}, 0xFFFFFFFF, 0.36f, 0.78f, 0.95f, {0, 3, 0, 0x0000005A}, 1},
    {"Shiny", QRTVisBasicLight, {0.808579f, -0.506163f, -0.3f}, 0xFFFFFFFF, 0.36f, 0.78f, 0.95f, {0, 3, 0, 0x0000005A}, 1},
    {"Neon", QRTVisBasicLight, {0, 0, 1}, 0x7878FF80, 1.4f, 0.6f, 0, {0, 3, 4, 0x0000005A}, 0},
    {"Neon", QRTVisBasicLight, {1, 0, 0.5f}, 0x7878FF80, 0.5f, 0.6f, 0, {0, 3, 4, 0x0000005A}, 0},
    {"Neon", QRTVisBasicLight, {8.65798e-7f, 1, 0.5f}, 0x7878FF80, 0.5f, 0.6f, 0, {0, 3, 4, 0x0000005A}, 0},
    {"Neon", QRTVisBasicLight, {-1, 8.65798e-7f, 0.5f}, 0x7878FF80, 0.5f, 0.6f, 0, {0, 3, 4, 0x0000005A}, 0},
    {"Neon", QRTVisBasicLight, {8.65798e-7f, -1, 0.5f}, 0x7878FF80, 0.5f, 0.6f, 0, {0, 3, 4, 0x0000005A}, 0},
    {"Summer", QRTVisBasicLight, {1, 1, -1}, 0xFFFFFFFF, 1, 0.6f, 0.8f, {1, 3, 4, 0x0000005A}, 1},
    {"Icy", QRTVisSun, {0, 0, -1}, 0xFFFFFFFF, 1, 0.6f, 0.8f, {1, 3, 4, 0x0000005A}, 1},
    {"Fullness", QRTVisBasicLight, {0, 0, -1}, 0xFFFFFFFF, 0.74f, 0.6f, 0, {1, 3, 20, 0x0B004870}, 1},
    {"Fullness", QRTVisBasicLight, {0, 1, 0}, 0xFFFFFFFF, 0.24f, 0.6f, 0, {0, 3, 4, 0x0000005A}, 0},
    {"Fullness", QRTVisBasicLight, {0, -1, 0}, 0xFFFFFFFF, 0.24f, 0.6f, 0, {0, 3, 4, 0x0000005A}, 0},
    {"Fullness", QRTVisBasicLight, {1, 0, 0}, 0xFFFFFFFF, 0.24f, 0.6f, 0, {0, 3, 4, 0x0000005A}, 0},
    {"Fullness", QRTVisBasicLight, {-1, 0, 0}, 0xFFFFFFFF, 0.24f, 0.6f, 0, {0, 3, 4, 0x0000005A}, 0},
    {"Heat", QRTVisSun, {0.584631f, 0.587104f, -0.559924f}, 0xFFFFFFFF, 1, 0.6f, 0.8f, {1, 4, 2, 0x00001C8C}, 1},
    {"Underwater", QRTVisBasicLight, {0, 0, 1}, 0xB2FFFFFF, 1.38f, 0.6f, 0, {0, 3, 4, 0x0000005A}, 0},
    {"Underwater", QRTVisBasicLight, {0, 0.951019f, -0.309132f}, 0xFFFFFFFF, 0.54f, 0.6f, 0, {0, 3, 4, 0x0000005A}, 0},
    {"Underwater", QRTVisBasicLight, {0, -0.953869f, -0.300225f}, 0xFFFFFFFF, 0.5f, 0.6f, 0, {0, 3, 4, 0x0000005A}, 0},
    {"Underwater", QRTVisBasicLight, {0.953869f, 0, -0.300225f}, 0xFFFFFFFF, 0.52f, 0.6f, 0, {0, 3, 4, 0x0000005A}, 0},
    {"Underwater", QRTVisBasicLight, {-0.953868f, 0, -0.300225f}, 0xFFFFFFFF, 0.52f, 0.6f, 0, {0, 3, 4, 0x0000005A}, 0},
    {"Underwater", QRTVisMinerLamp, {8.65798e-7f, -0.70277f, 0.711417f}, 0xC6FFFFFF, 0.24f, 1.02f, 0, {0, 3, 4, 0x0000005A}, 0},
    {"AdvancedShiny", QRTVisBasicLight, {0, 0, -1}, 0xFFFFFFFF, 0.76f, 0.6f, 0.8f, {1, 3, 4, 0x0000005A}, 1},
    {"AdvancedShiny", QRTVisBasicLight, {0, 0.953939f, -0.3f}, 0xFFFFFFFF, 0.56f, 0.6f, 0, {0, 3, 4, 0x0000005A}, 1},
    {"AdvancedShiny", QRTVisBasicLight, {-0.812449f, -0.499926f, -0.3f}, 0xFFFFFFFF, 0.56f, 0.6f, 0, {0, 3, 4, 0x0000005A}, 1},
    {"AdvancedShiny", QRTVisBasicLight, {0.808579f, -0.506163f, -0.3f}, 0xFFFFFFFF, 0.56f, 0.6f, 0, {0, 3, 4, 0x0000005A}, 1},
    {"KVXMLPlayer", QRTVisBasicLight, {0, 0, -1}, 0xFFFFFFFF, 1, 0.6f, 0.8f, {0, 3, 4, 0x0000005A}, 1},
    {"KORVALiveSimulation", QRTVisBasicLight, {-0.129221f, -0.62418f, -0.77052f}, 0xFFFFFFFF, 0.9f, 0.91f, 0.3f, {1, 3, 4, 0x0000005A}, 0},
    {"KORVALiveSimulation", QRTVisBasicLight, {0.129248f, 0.623109f, 0.771382f}, 0xE0FFFFFF, 0.9f, 0.91f, 0.3f, {0, 3, 4, 0x0000005A}, 0},
    {"Playground", QRTVisSun, {-0.275868f, -0.0786989f, -0.957968f}, 0xFFFFFFFF, 1.4f, 0.6f, 0.8f, {1, 3, 4, 0x0000005A}, 1},
    {"Playground", QRTVisBasicLight, {0, 0, -1}, 0x3B4761FF, 1, 0.24f, 0, {0, 3, 4, 0x0000005A}, 0},
    {"Playground", QRTVisBasicLight, {0, 0, 1}, 0x60554BFF, 0.36f, 0.95f, 0, {0, 3, 4, 0x0000005A}, 0},
    {"TestedDarkBlue", QRTVisBasicLight, {-0.129754f, -0.622217f, -0.772017f}, 0xFFFFFFFF, 0.98f, 0.93f, 0.35f, {0, 3, 4, 0x0000005A}, 1},
    {"TestedDarkBlue", QRTVisBasicLight, {0.129018f, 0.62126f, 0.772911f}, 0xE0FFFFFF, 0.96f, 0.93f, 0.47f, {0, 3, 4, 0x0000005A}, 0},
};

constexpr Ground grounds[] = {
    {"LightBlue", 0, 1.89f, 2, 0x85CDE4FF, 0x8CD8F024, 1, 1, 0, 1, 0, {3, 30, 0, 1}, {1, 0xEDFAFFFF, 0xEDFAFF80}, {0, 0, 1}},
    {"DarkGrey", 0, 1, 2, 0xA2A2A2FF, 0x7F7F7FFF, 1, 1, 0, 1, 0, {4, 0, 20, 1}, {1, 0x262626FF, 0x4D4D4D80}, {0, 0, 1}},
    {"DarkBlue", 0, 4, 2, 0x005E99FF, 0x002740FF, 1, 1, 0, 1, 0, {3, 10, 0, 1}, {1, 0x006AACFF, 0x006AAC80}, {0, 0, 1}},
    {"CleanSpace", 0, 1, 2, 0xFFFFFFFF, 0xDCDCDCFF, 1, 1, 0, 1, 0, {4, 0, 20, 0}, {0, 0x000000FF, 0x00000080}, {0, 0, 1}},
    {"CrystalLab", 0, 2.07f, 2, 0xF9FFFFFF, 0xFFFFFFFF, 2, 0, 0, 0, 0, {3, 10, 26, 0}, {0, 0x000000FF, 0x00000080}, {0.171717f, 0.4f, 2}},
    {"Shiny", 0, 1.96f, 2, 0xA0A0A0FF, 0xFFFFFFFF, 1, 1, 0, 0, 0, {4, 10, 20, 0}, {0, 0x000000FF, 0x00000080}, {0.656566f, 1, 2}},
    {"Neon", 0, 1, 1, 0xDCDCFFFF, 0xFFFFFFFF, 1, 1, 0, 0, 0, {4, 10, 20, 5}, {1, 0x000000FF, 0x00000078}, {0.5f, 0, 1}},
    {"Summer", 0, 1, 1, 0xDCDCFFFF, 0xFFFFFFFF, 1.4f, 1, 1, 1, 0, {4, 10, 20, 5}, {1, 0x000064A0, 0x0000643C}, {0, 0, 1}},
    {"Icy", 0, 1, 1, 0xFFFFFFFF, 0xFFFFFFFF, 1, 1, 1, 0, 0, {4, 10, 20, 5}, {0, 0x000000FF, 0x00000078}, {0.4f, 16, 1}},
    {"Fullness", -26, 0.62f, 2, 0xFFFFFFFF, 0xBDBDFFFF, 1, 1, 1, 1, 0, {6, 10, 22, 0}, {0, 0x000000FF, 0x00000080}, {0, 3, 1}},
    {"Heat", -29, 1.93f, 2, 0xCACA89FF, 0xCBBB9DFF, 1, 1, 0, 1, 0, {6, 10, 10, 0}, {0, 0x000000FF, 0x00000080}, {0.373737f, 3.6f, 2}},
    {"Underwater", -25, 1.73f, 2, 0xC3EFFFFF, 0xFFFFFFFF, 1, 1, 0, 0, 0, {6, 10, 34, 0}, {0, 0x000000FF, 0x00000080}, {0.111111f, 4.2f, 1}},
    {"AdvancedShiny", 0, 1.96f, 2, 0xA0A0A0FF, 0xFFFFFFFF, 1, 1, 0, 0, 0, {4, 10, 20, 0}, {0, 0x000000FF, 0x00000080}, {0.69697f, 2.2f, 2}},
    {"KVXMLPlayer", 0, 1, 2, 0x85CDE4FF, 0x8CD8F024, 1, 1, 1, 1, 1, {3, 30, 20, 0}, {0, 0x000000FF, 0x000000FF}, {0.494949f, 0, 1}},
    {"KORVALiveSimulation", 0, 1.96f, 2, 0xF5F9FAFF, 0xDBE2E6FF, 1.4f, 1, 0, 1, 0, {3, 30, 20, 0}, {1, 0xB5C3CBFF, 0xB5C3CB80}, {0, 0, 1}},
    {"Playground", 0, 2.41f, 2, 0x282420FF, 0xFFFFFFFF, 2, 0, 1, 0, 0, {1, 10, 0, 0}, {0, 0x000000FF, 0x00000080}, {0, 0, 1}},
    {"TestedDarkBlue", 0, 1.96f, 2, 0x000022FF, 0x004773FF, 0.96f, 1, 0, 1, 0, {3, 30, 0, 5}, {1, 0x4C789DFF, 0x4C789D80}, {0, 0, 1}},
};

// Lists the same three ambiances that have a light of type QRTVisSun above.
constexpr Sun suns[] = {
    {"Icy", 7, 20, 0xFFFFE6FF},
    {"Heat", 4, 32, 0xFFFFF9FF},
    {"Playground", 2, 10, 0xFFFFE0FF},
};

// A macro, because a braced list can't be kept in a constant and then used to initialize an array
// member. By the order of the files, image 5 is the top, 6 the bottom, 1 the front, 3 the back, 2
// the right and 4 the left.
#define QRT_LANDSCAPE {"VisInfiniteBackground5.jpg", "VisInfiniteBackground6.jpg", "VisInfiniteBackground1.jpg", \
                       "VisInfiniteBackground3.jpg", "VisInfiniteBackground2.jpg", "VisInfiniteBackground4.jpg"}
constexpr Surroundings surroundings[] = {
    {"Summer", QRT_LANDSCAPE},
    {"Heat", QRT_LANDSCAPE},
    {"CrystalLab", {"CrystalLab_top.jpg", "CrystalLab_bottom.jpg", "CrystalLab_near.jpg",
                    "CrystalLab_near.jpg", "CrystalLab_near.jpg", "CrystalLab_near.jpg"}},
    {"Playground", {"Playground_top.png", "Playground_bottom.png", "Playground_front.png",
                    "Playground_back.png", "Playground_right.png", "Playground_left.png"}},
};
#undef QRT_LANDSCAPE
// clang-format on

// --- From the tables to an ambiance ----------------------------------------------------------------------------------

QRTMathDirectionf MakeDirection(const Vector& given)
{
    // The components are passed on as they stand in the table, where not all have unit length: {1,
    // 1, -1} of Summer is about 1.73 long.
    return {given[0], given[1], given[2]};
}

// Calls use for the matching rows in table order, and not at all if there are none, so a missing
// row passes without notice. Comparing a string_view with the name compares characters, not
// pointers, and is sensitive to case.
template <class Row, std::size_t Count, class Use>
void ForEachRow(const Row (&rows)[Count], std::string_view ambiance, Use use)
{
    for (const Row& row : rows)
        if (ambiance == row.ambiance)
            use(row);
}

QRTVisSSAOGIEnvData MakeOcclusion(const Occlusion& row)
{
    QRTVisSSAOGIEnvData occlusion;
    occlusion._radius = row.radius;
    occlusion._adaptativeMaxRadius = row.maxRadius;
    occlusion._adaptativeMinRadius = row.minRadius;
    occlusion._shadowsColor = QRTVisColor(row.shadows);
    occlusion._attenuation = row.attenuation;
    occlusion._contrast = row.contrast;
    occlusion._slotAngle = row.slotAngle;
    // The same for all ambiances, hence not a column of the table.
    occlusion._samplingQuality = 2;
    occlusion._usePlane = row.usesPlane;
    occlusion._blurEdgeDetectionFromNormal = row.normalEdges;
    return occlusion;
}

// The coefficient, the automatic flag and the color are common to all types; the type then decides
// which second record goes with them to SetGlobalIllumination.
void AddIllumination(QRTVisInfiniteEnvironment& ambiance, const Illumination& row)
{
    QRTVisGlobalIlluminationEnvData light;
    light._coef = row.coefficient;
    light._automaticColor = row.isAutomatic;
    light._color = QRTVisColor(row.color);
    if (row.type == QRTVisUniformGI) {
        ambiance.SetGlobalIllumination(light, QRTVisUniformGIEnvData());
    } else if (row.type == QRTVisFacticeLightsGI) {
        QRTVisFacticeLightsGIEnvData further;
        further._kAmb = row.further.ambient;
        further._kAmbEye = row.further.atEye;
        further._kAmbLight = row.further.againstLights;
        ambiance.SetGlobalIllumination(light, further);
    } else {
        // Reached for any type but the two above. The call is made inside the loop, so it depends
        // on a matching occlusion row.
        ForEachRow(occlusions, row.ambiance, [&](const Occlusion& occlusion) {
            ambiance.SetGlobalIllumination(light, MakeOcclusion(occlusion));
        });
    }
}

void AddGlow(QRTVisInfiniteEnvironment& ambiance, const Glow& row)
{
    QRTVisGlowingData glow;
    glow._activationOnBackground = row.onBackground;
    glow._effectSizeOnBackground = row.backgroundSize;
    glow._effectCoefOnBackground = row.backgroundCoefficient;
    glow._activationOnScene = row.onScene;
    glow._effectSizeOnScene = row.sceneSize;
    glow._effectCoefOnScene = row.sceneCoefficient;
    glow._basicSpecularCoef = row.specular;
    ambiance.SetGlow(glow);
}

void AddLight(QRTVisInfiniteEnvironment& ambiance, const Light& row)
{
    QRTVisLightEnvData light;
    light._direction = MakeDirection(row.direction);
    light._color = QRTVisColor(row.color);
    light._intensity = row.intensity;
    light._kDiff = row.diffuse;
    light._kSpec = row.specular;
    light._shadowActivation = row.shadow.isOn;
    light._shadowMapSize = row.shadow.mapSize;
    light._shadowBlurSize = row.shadow.blurSize;
    light._shadowColor = QRTVisColor(row.shadow.color);
    light._influencedByPlane = row.isInfluencedByPlane;
    // Each type has its own way into the ambiance. What is neither a miner lamp nor a basic light
    // counts as a sun and takes its angles and halo from the sun table: for Icy 7, 20 and
    // 0xFFFFE6FF.
    if (row.type == QRTVisMinerLamp)
        ambiance.AddMinerLamp(light);
    else if (row.type == QRTVisBasicLight)
        ambiance.AddLight(light);
    else
        ForEachRow(suns, row.ambiance, [&](const Sun& sun) {
            QRTVisSunEnvData data;
            data._angle = sun.angle;
            data._angleHalo = sun.haloAngle;
            data._colHalo = QRTVisColor(sun.halo);
            ambiance.AddSun(light, data);
        });
}

void AddBackground(QRTVisInfiniteEnvironment& ambiance, const Background& row)
{
    QRTVisBackgroundEnvData background;
    background._direction = MakeDirection(row.direction);
    background._color = QRTVisColor(row.color);
    if (row.type == QRTVisBasicBackground) {
        ambiance.AddBasicBackground(background);
    } else if (row.type == QRTVisSkyBackground) {
        QRTVisSkyEnvData sky;
        sky._color = QRTVisColor(row.sky);
        sky._skyLineCol = QRTVisColor(row.skyLine);
        sky._skyLineType = row.skyLineType;
        sky._skyLineRatio = row.skyLineRatio;
        sky._skyIntensity = row.skyIntensity;
        ambiance.AddSky(background, sky);
    } else {
        // The images are found by the name of the ambiance, not of the background, so two textured
        // backgrounds in one ambiance would show the same six.
        ForEachRow(surroundings, row.ambiance, [&](const Surroundings& images) {
            QRTVisTexturedBackgroundEnvData data;
            // Copies six entries without a check of the target, so _textureFiles must have room
            // for them. The order stays that of the table, from top to left.
            std::ranges::copy(images.files, data._textureFiles);
            ambiance.AddTexturedBackground(background, data);
        });
    }
}

// Sets what the table has columns for; the other fields of the plane data keep their defaults. The
// texture isn't among them: Create sets it separately.
void AddGround(QRTVisInfiniteEnvironment& ambiance, const Ground& row)
{
    QRTVisPlaneEnvData ground;
    ground._positionMode = QRTVisPlaneEnvData::QRTVisPositionAutomatic;
    ground._origin.z = row.height;
    ground._radiusRatio = row.radiusRatio;
    ground._colorMode = row.colorMode;
    ground._color = QRTVisColor(row.color);
    ground._colorBackgound = QRTVisColor(row.background);
    ground._kDiff = row.diffuse;
    ground._kAmb = row.ambient;
    ground._lightColorActivation = row.isLit;
    ground._backgroundGeneration = row.makesBackground;
    ground._backFaceActivation = row.showsBack;
    ground._fadingStrength = row.fading.strength;
    ground._skyLineFading = row.fading.skyLine;
    ground._radialRatioFading = row.fading.radialRatio;
    ground._altitudeRatio = row.fading.altitudeRatio;
    ground._gridActivation = row.grid.isOn;
    ground._gridCol = QRTVisColor(row.grid.color);
    ground._subGridCol = QRTVisColor(row.grid.subColor);
    ground._mirrorCoef = row.mirror.coefficient;
    ground._mirrorBlur = row.mirror.blur;
    ground._mirrorBlurNum = row.mirror.blurCount;
    ambiance.SetPlane(ground);
}

// The one part of an ambiance that is written as code rather than as table rows; Create uses it
// for Heat.
QRTVisPlaneMultiTextureEnvData MakeStonesInSand()
{
    QRTVisPlaneMultiTextureEnvData ground;
    ground._map._texture = "VisInfiniteGround_stone.rgba";
    ground._map._scale = 0.0697f;
    // All textures share one image. The first two are then told apart by scale, 0.63685 against
    // 0.35825 or about 1.78 to 1, and by the rotation of the second; any further ones keep their
    // default scale.
    for (auto& texture : ground._textures)
        texture._texture = "VisInfiniteGround_sand.rgba";
    ground._textures[0]._scale = 0.63685f;
    ground._textures[0]._mirrorRatio = 0;
    ground._textures[1]._scale = 0.35825f;
    ground._textures[1]._rotate = 33;
    return ground;
}

// Names that aren't listed here, unknown ones included, give a perspective type, so a new ambiance
// needs an entry only if it should differ.
QRTVisInfiniteEnvType GetType(std::string_view name)
{
    if (name == "LightBlue" || name == "DarkGrey" || name == "DarkBlue")
        return QRTVisEnvParallel;
    return name == "KVXMLPlayer" || name == "KORVALiveSimulation" ? QRTVisEnvAsViewed : QRTVisEnvPerspective;
}

/// A recorded session looks the same for ever; once one ran, all of this process does.
bool IsTested()
{
    // Nothing sets it back to false. It is atomic because ambiances may be asked for on several
    // threads. Ambiances made before it became true aren't changed.
    static std::atomic<bool> isTested = false;
    if (QRTRecord::IsRecorded())
        isTested = true;
    return isTested;
}

} // namespace

// Returns a new object to which the factory keeps no pointer, or null for a name without a ground
// row. "None", which GetPredefinedList offers, is such a name. TestedDarkBlue and Playground are
// in no list but can be created by name.
QRTVisInfiniteEnvironment* QRTVisInfiniteEnvironmentFactory::Create(const QRTString& name)
{
    // Asked once, so that the choice of the recipe and the choice of the type below agree even if
    // another thread starts a recording in between.
    const bool isTested = IsTested();
    // A view, not a copy: it relies on the characters of name staying valid until the end of this
    // call. Names other than DarkBlue keep their own recipe in a recorded session.
    const std::string_view recipe = isTested && name == "DarkBlue" ? TestedDarkBlue : name.ConvertToChar();
    // Tested before anything is allocated, so an unknown name costs nothing and leaves nothing to
    // free.
    if (std::ranges::none_of(grounds, [&](const Ground& ground) { return recipe == ground.ambiance; }))
        return nullptr;
    // Passing data() on works because both sources of the view end with a null character; a view
    // of part of a string would not do. The object is named after the recipe, so in a recorded
    // session DarkBlue is called TestedDarkBlue.
    auto* const ambiance = new QRTVisInfiniteEnvironment(QRTString(recipe.data()));
    // In a recorded session the type stays the one set by the constructor, whatever the ambiance.
    if (!isTested)
        ambiance->SetType(GetType(recipe));
    // Ties a table to the function that takes its rows. A function for another kind of row is
    // refused by the compiler, as the row type comes from the table.
    const auto add = [&](const auto& rows, auto use) {
        ForEachRow(rows, recipe, [&](const auto& row) { use(*ambiance, row); });
    };
    // For Neon these calls set one illumination, find no glow, then add five lights and two skies;
    // the ground comes last.
    add(illuminations, AddIllumination);
    add(glows, AddGlow);
    add(lights, AddLight);
    add(backgrounds, AddBackground);
    // The recipe is compared here, not the requested name. SetPlaneTexture thus runs before
    // SetPlane, which AddGround calls below.
    if (recipe == "Heat")
        ambiance->SetPlaneTexture(MakeStonesInSand());
    add(grounds, AddGround);
    return ambiance;
}

// Gives a reference to a list that lives as long as the process, so callers needn't free it and
// must copy it to change it. The lists are built on the first call, and the language makes that
// safe against concurrent first calls.
const QRTListValQRTString& QRTVisInfiniteEnvironmentFactory::GetPredefinedList(const char* context)
{
    using Names = QRTListValQRTString;
    const auto make = [](std::initializer_list<const char*> names) {
        Names list;
        for (const char* const name : names)
            list.Append(QRTString(name));
        return list;
    };
    // Takes pointers because an initializer list can't hold references, and because it spares
    // copying the lists just to pass them.
    const auto join = [](std::initializer_list<const Names*> lists) {
        Names all;
        for (const Names* const list : lists)
            all.Append(*list);
        // Needed since the lists overlap: Shiny is in both live and first, so the usual list is
        // joined from 15 entries but has 14 different names.
        all.RemoveDuplicates();
        return all;
    };
    // The order of these definitions matters: the joined lists below read the earlier ones while
    // they are being built, so a list has to stand before those that use it.
    static const Names work = make({"LightBlue", "DarkGrey", "DarkBlue", "None"});
    static const Names live = make({"CleanSpace", "CrystalLab", "Shiny"});
    static const Names first = make({"Shiny", "Neon", "Summer", "Icy"});
    static const Names second = make({"Fullness", "Heat", "Underwater", "AdvancedShiny"});
    static const Names workbench = make({"KORVALiveSimulation"}), player = make({"KVXMLPlayer"});
    static const Names korva = join({&work, &live}), visu = join({&first, &second});
    static const Names all = join({&korva, &workbench, &visu, &player}), usual = join({&korva, &visu});
    // Holds references to the static lists above, not copies. A new context needs just a row here.
    static const struct
    {
        std::string_view context;
        const Names& names;
    } contexts[] = {{"KORVA", korva},  {"KORVALive", live}, {"KORVAWork", work},     {"Visu", visu},
                    {"VisuV1", first}, {"VisuV2", second},  {"KVXMLPlayer", player}, {"All", all}};
    // The name bound here refers to the static list itself, so returning it leaves no dangling
    // reference. A null context skips the comparison, which would otherwise read through the null
    // pointer.
    for (const auto& [known, names] : contexts)
        if (context && known == context)
            return names;
    // For a null or unknown context, also one in other letter case such as "visu". The names of
    // the workbench and the player are left out; "All" has them.
    return usual;
}
