/*
 * Describes the visualization settings in one macro list and unfolds it into an enumeration and a
 * constant array of rows. Both expansions run through the same lines in the same order, so the
 * number of an enumerator is the index of its row. Each row pairs the parameter's name with its
 * stored key, its kind, its category, a default packed into 32-bit words and the range of accepted
 * values. The range helpers and the packing run at compile time, so a malformed line tends to stop
 * the build. A second list holds the settings that are kept as copies, with their places in the
 * old integer array.
 */
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <initializer_list>
#include <limits>
#include <type_traits>

namespace QRTInternal {

/// What a setting holds: yes or no, a number, one of some numbers, a real number, a colour of three bytes.
enum class SettingKind { Flag, Number, Choice, Real, Color };

/// What a reset of one category gives back; the numbers are those of QRTInitializeVisualizationRepository.
enum class SettingCategory { Elsewhere = -1, All, Performance, Navigation, Display, AxisSystem, Lighting };

/// The values that a setting takes.
struct SettingRange
{
    // Doubles represent every 32-bit unsigned number and every float exactly, so one pair of
    // bounds serves flags, numbers, real numbers and the parts of a colour. Left at their defaults
    // they describe the single value 0, not an open range; Anything exists for that.
    double least = 0, most = 0;
    // Number n is bit n, so {0, 2, 3, 4, 5} gives 1 + 4 + 8 + 16 + 32 = 61. It stays 0 for ranges
    // made by Between, where the bounds count instead.
    std::uint32_t choices = 0; // of a choice: one bit for each number it takes
};
namespace SettingRanges {

// The bounds are taken as given, neither ordered nor checked, so the smaller one has to come
// first. Whole numbers such as 1 and 55 convert to double without loss, and 1e7 is already one.
constexpr SettingRange Between(double least, double most)
{
    return {least, most, 0};
}
// For settings whose accepted numbers have gaps, such as 0, 2, 3, 4 and 5, where a pair of bounds
// would let 1 through. The numbers must lie in 0 to 31, because the mask has 32 bits and a wider
// shift is undefined; in the constant table below the compiler refuses it. Repeating a number
// changes nothing, and an empty list leaves a mask of 0 that accepts no number. The parentheses of
// the call also keep the commas of the list from splitting a table line into more macro arguments.
constexpr SettingRange OneOf(std::initializer_list<unsigned> numbers)
{
    // Starts with bounds 0 and 0 and keeps them, so a check of a Choice has to look at the mask;
    // testing the bounds would leave only 0.
    SettingRange range;
    // For {0, 1, 2, 3} the mask grows 1, 3, 7, 15. The order of the numbers does not matter, as
    // each one only sets its own bit.
    for (const unsigned number : numbers)
        range.choices |= 1u << number;
    return range;
}
// Compares above every finite number, so a bound of this value never excludes one. Code that turns
// bounds into integers has to handle it first, since converting an infinity to an integer type is
// undefined.
inline constexpr double Infinity = std::numeric_limits<double>::infinity();
// Anything has to be spelled out, because a default SettingRange spans only 0 to 0. NotNegative
// bounds the value from below alone and serves lengths without a natural maximum, here
// FollowGroundAltitude and FlyCollisionSphereRadius.
inline constexpr SettingRange Anything = {-Infinity, Infinity, 0}, NotNegative = {0, Infinity, 0};

} // namespace SettingRanges

// clang-format off

// Every setting of the visualization, one a line. Its controller with all operations, its exported accessors and locks,
// its parameter map, default and category come from here. Value settings (flags, numbers, choices and real numbers) and
// colours differ in the number of their arguments.
//
//  kind          parameter                          stored key                           accessors: type and name                     category     default      accepts
#define QRT_VISUALIZATION_SETTINGS(Value, Color)                                                                                                                                         \
    Value(Flag,   ColorBackgroundMode,               "BGMode",                            int,      ColorBackgroundMode,               Display,     1,           Anything)               \
    Color(        BackgroundRGB,                     "Background",                                  BackgroundRGB,                     Display,     51, 51, 102)                         \
    Color(        NoShowBackgroundRGB,               "NoShowBackgroundRGB",                         NoShowBackgroundRGB,               Display,     150, 185, 165)                       \
    Color(        SelectedElementRGB,                "Highlight",                                   SelectedElementRGB,                Display,     255, 128, 0)                         \
    Color(        SelectedEdgeRGB,                   "EdgeHighlight",                               SelectedEdgeRGB,                   Display,     255, 0, 0)                           \
    Color(        PreselectedElementRGB,             "PrehighlightColor",                           PreselectedElementRGB,             Display,     255, 128, 0)                         \
    Value(Number, PreselectedElementLinetype,        "PreHighlight",                      unsigned, PreselectedElement,                Display,     4,           Between(1, 7))          \
    Color(        UnderIntensifiedRGB,               "Lowlight",                                    UnderIntensifiedRGB,               Display,     67, 102, 85)                         \
    Color(        UpdateNeededRGB,                   "UpdateNeeded",                                UpdateNeededRGB,                   Display,     255, 0, 0)                           \
    Color(        HandlesRGB,                        "Handle",                                      HandlesRGB,                        Display,     0, 255, 0)                           \
    Value(Flag,   BorderEdgesMode,                   "BorderEdgesMode",                   int,      BorderEdgesMode,                   Display,     0,           Anything)               \
    Color(        BorderEdgesRGB,                    "BorderEdgesRGB",                              BorderEdgesRGB,                    Display,     0, 255, 0)                           \
    Value(Number, BorderEdgesThickness,              "BorderEdgesThickness",              int,      BorderEdgesThickness,              Display,     3,           Between(1, 55))         \
    Value(Flag,   AllZBufferElementMode,             "AllZBufferElementMode",             int,      AllZBufferElementMode,             Display,     0,           Anything)               \
    Value(Flag,   AntiAliasingMode,                  "AntiAliasing",                      int,      AntiAliasingMode,                  Display,     0,           Anything)               \
    Value(Choice, FullSceneAntiAliasingMode,         "FullSceneAntiAliasingMode",         unsigned, FullSceneAntiAliasingMode,         Display,     0,           OneOf({0, 2, 3, 4, 5})) \
    Value(Real,   AntiAliasingOffset,                "AntiAliasingOffset",                float,    AntiAliasingOffset,                Display,     0.2f,        Between(0, 0.9))        \
    Value(Flag,   StereoMode,                        "StereoMode",                        int,      StereoMode,                        Display,     0,           Anything)               \
    Value(Flag,   OpaqueFaces,                       "OpaqueFaces",                       int,      OpaqueFaces,                       Display,     0,           Anything)               \
    Value(Flag,   DisplayCurrentScale,               "DisplayCurrentScale",               int,      DisplayCurrentScale,               Display,     0,           Anything)               \
    Value(Flag,   PreSelectionMode,                  "PreSelection",                      int,      PreSelectionMode,                  Navigation,  1,           Anything)               \
    Value(Flag,   OtherSelectionTimeoutActivity,     "Selection",                         unsigned, OtherSelectionTimeoutActivity,     Navigation,  0,           Anything)               \
    Value(Real,   OtherSelectionTimeout,             "Delay",                             float,    OtherSelectionTimeout,             Navigation,  2.f,         Between(0.1, 10))       \
    Value(Flag,   PreSelNavigatorStartedByArrowKeys, "PreSelNavigatorStartedByArrowKeys", int,      PreSelNavigatorStartedByArrowKeys, Navigation,  0,           Anything)               \
    Value(Flag,   NoZBufferSelectionMode,            "ZBuffer",                           int,      NoZBufferSelectionMode,            Navigation,  0,           Anything)               \
    Value(Flag,   BoundingBoxSelectionMode,          "Bounding Box",                      int,      BoundingBoxSelectionMode,          Navigation,  0,           Anything)               \
    Value(Number, MaxSelectionMove,                  "MaxSelectionMove",                  int,      MaxSelectionMove,                  Navigation,  50,          Between(0, 1e7))        \
    Value(Flag,   DisplayDrillList,                  "DrillListDisplay",                  int,      DisplayDrillList,                  Navigation,  1,           Anything)               \
    Value(Flag,   AuxiliaryDrillViewer,              "AuxiliaryDrillViewer",              int,      AuxiliaryDrillViewer,              Navigation,  0,           Anything)               \
    Value(Flag,   FaceHLDrill,                       "FaceHLDrill",                       int,      FaceHLDrill,                       Navigation,  0,           Anything)               \
    Value(Flag,   DisplayImmersiveDrillViewer,       "DisplayImmersiveDrillViewer",       int,      DisplayImmersiveDrillViewer,       Navigation,  1,           Anything)               \
    Value(Flag,   Gravity,                           "Gravity",                           int,      Gravity,                           Navigation,  0,           Anything)               \
    Value(Number, GravityAxis,                       "GravityAxis",                       int,      GravityAxis,                       Navigation,  0,           Between(0, 2))          \
    Value(Flag,   FollowGroundMode,                  "FollowGroundMode",                  int,      FollowGroundMode,                  Navigation,  0,           Anything)               \
    Value(Real,   FollowGroundAltitude,              "FollowGroundAltitude",              float,    FollowGroundAltitude,              Navigation,  0.f,         NotNegative)            \
    Value(Flag,   ViewpointAnimationMode,            "Viewpoint",                         int,      ViewpointAnimationMode,            Navigation,  1,           Anything)               \
    Value(Flag,   RotationSphereMode,                "RotationSphereMode",                int,      RotationSphereMode,                Navigation,  0,           Anything)               \
    Value(Flag,   FlyCollisionMode,                  "FlyCollisionMode",                  int,      FlyCollisionMode,                  Navigation,  0,           Anything)               \
    Value(Number, FlyCollisionType,                  "FlyCollisionType",                  int,      FlyCollisionType,                  Navigation,  0,           Between(0, 1))          \
    Value(Real,   FlyCollisionSphereRadius,          "FlyCollisionSphereRadius",          float,    FlyCollisionSphereRadius,          Navigation,  1000.f,      NotNegative)            \
    Value(Number, FlySensitivity,                    "FlySensitivity",                    int,      FlySensitivity,                    Navigation,  100,         Between(1, 255))        \
    Value(Number, FlySpeedMode,                      "FlySpeedMode",                      int,      FlySpeedMode,                      Navigation,  0,           Between(0, 1))          \
    Value(Number, FlySpeed,                          "FlySpeed",                          int,      FlySpeed,                          Navigation,  0,           Between(0, 1000))       \
    Value(Number, MouseSpeedValue,                   "MouseSpeedValue",                   int,      MouseSpeedValue,                   Navigation,  0,           Between(0, 100))        \
    Value(Number, KeyboardRotationAngleValue,        "KeyboardRotationAngleValue",        int,      KeyboardRotationAngleValue,        Navigation,  9,           Between(0, 360))        \
    Value(Flag,   OcclusionCullingMode,              "OcclusionCullingMode",              int,      OcclusionCullingMode,              Performance, 0,           Anything)               \
    Value(Flag,   Viz3DAccuracyMode,                 "3DAccuracy",                        int,      3DAccuracyMode,                    Performance, 1,           Anything)               \
    Value(Real,   Viz3DProportionnalAccuracy,        "3DPpAccuracy",                      float,    3DProportionnalAccuracy,           Performance, 0.2f,        Between(0.01, 1))       \
    Value(Real,   Viz3DFixedAccuracy,                "3DFxAccuracy",                      float,    3DFixedAccuracy,                   Performance, 0.2f,        Between(0.01, 10))      \
    Value(Real,   Viz3DCurveAccuracy,                "3DCvAccuracyRatio",                 float,    3DCurveAccuracy,                   Performance, 1.f,         Between(0.1, 1))        \
    Value(Flag,   Viz2DAccuracyMode,                 "2DAccuracy",                        int,      2DAccuracyMode,                    Performance, 1,           Anything)               \
    Value(Real,   Viz2DProportionnalAccuracy,        "2DPpAccuracy",                      float,    2DProportionnalAccuracy,           Performance, 0.02f,       Between(0.01, 1))       \
    Value(Real,   Viz2DFixedAccuracy,                "2DFxAccuracy",                      float,    2DFixedAccuracy,                   Performance, 0.02f,       Between(0.01, 10))      \
    Value(Real,   StaticLOD,                         "StaticLOD",                         float,    StaticLOD,                         Performance, 0.5f,        Between(0, 40))         \
    Value(Real,   DynamicLOD,                        "DynamicLOD",                        float,    DynamicLOD,                        Performance, 3.f,         Between(0, 40))         \
    Value(Number, StaticCull,                        "StaticCull",                        int,      StaticCull,                        Performance, 2,           Between(0, 40))         \
    Value(Number, DynamicCull,                       "DynamicCull",                       int,      DynamicCull,                       Performance, 3,           Between(0, 40))         \
    Value(Flag,   TransparencyMode,                  "Transparency",                      int,      TransparencyMode,                  Performance, 0,           Anything)               \
    Value(Flag,   MinimumFPSMode,                    "FPSMode",                           int,      MinimumFPSMode,                    Performance, 0,           Anything)               \
    Value(Number, NumberOfMinimumFPS,                "NumberFPS",                         int,      NumberOfMinimumFPS,                Performance, 10,          Between(1, 30))         \
    Value(Flag,   MinimumSpaceFPSMode,               "SpaceFPSMode",                      int,      MinimumSpaceFPSMode,               Performance, 0,           Anything)               \
    Value(Number, NumberOfMinimumSpaceFPS,           "NumberSpaceFPS",                    int,      NumberOfMinimumSpaceFPS,           Performance, 20,          Between(0, 30))         \
    Value(Flag,   IsoparGenerationMode,              "Isopar Generation",                 int,      IsoparGeneration,                  Performance, 0,           Anything)               \
    Value(Number, NbIsopars,                         "NbIsopars",                         int,      NbIsopars,                         Performance, 1,           Between(0, 10))         \
    Value(Flag,   TwoSideLightingMode,               "TwoSideLightingMode",               int,      TwoSideLightingMode,               Performance, 1,           Anything)               \
    Value(Choice, BackFaceCullingMode,               "BackFaceCullingMode",               int,      BackFaceCullingMode,               Performance, 0,           OneOf({0, 1, 2, 3}))    \
    Value(Flag,   LightViewerMode,                   "LightViewerMode",                   int,      LightViewerMode,                   Performance, 0,           Anything)               \
    Value(Flag,   LineicVrxMode,                     "LineicVrx",                         int,      LineicVrxMode,                     Elsewhere,   0,           Anything)               \
    Value(Flag,   ShaderMode,                        "ShaderMode",                        int,      ShaderMode,                        Performance, 0,           Anything)               \
    Value(Flag,   HaloMode,                          "HaloMode",                          int,      HaloMode,                          Performance, 0,           Anything)               \
    Value(Number, PickingWindowSize,                 "PickingWindowSize",                 int,      PickingWindowSize,                 Performance, 4,           Between(1, 100))        \
    Value(Flag,   AccuratePickingMode,               "AccuratePickingMode",               int,      AccuratePickingMode,               Performance, 0,           Anything)               \
    Value(Number, AccuratePickingWindowSize,         "AccuratePickingWindowSize",         int,      AccuratePickingWindowSize,         Performance, 1,           Between(1, 100))        \
    Value(Number, MouseDoubleClicDelay,              "MouseDoubleClicDelay",              int,      MouseDoubleClicDelay,              Performance, 500,         Between(0, 2000))       \
    Value(Number, AmbientActivation,                 "AmbientActivation",                 int,      AmbientActivation,                 Lighting,    1,           Anything)               \
    Value(Real,   DefaultDiffuseAmbientCoefficient,  "DefaultDiffuseAmbientCoefficient",  float,    DefaultDiffuseAmbientCoefficient,  Lighting,    1.f,         Anything)               \
    Value(Real,   DefaultSpecularCoefficient,        "DefaultSpecularCoefficient",        float,    DefaultSpecularCoefficient,        Lighting,    1.f,         Anything)               \
    Value(Real,   DefaultShininess,                  "DefaultShininess",                  float,    DefaultShininess,                  Lighting,    0.58593798f, Anything)

// Settings that no controller serves: the library keeps a copy of each and writes straight to the repository. Old
// repositories hold them in one array of integers, each at its place.
//
//       accessors               stored key                category     default  place
#define QRT_COPIED_SETTINGS(Copied)                                                    \
    Copied(AnimationEdgeMode,    "AnimationEdgeMode",      Navigation,  0,       33)   \
    Copied(AxisSystemLength,     "AxisSystemLength",       Display,     10,      75)   \
    Copied(CompassConfiguration, "Compass",                Elsewhere,   0,       23)   \
    Copied(HiddenEdgeMode,       "HiddenEdgeMode",         Performance, 0,       36)   \
    Copied(Outline,              "Outline",                Performance, 0,       22)   \
    Copied(SharpeSmoothEdgesRatio, "SharpeSmoothEdgesMode", Display,    0,       57)   \
    Copied(UndoMode,             "UndoMode",               Performance, 1,       37)

// clang-format on

/// Three words: the parts of a colour; others use the first, real numbers with their own bits.
using SettingWords = std::array<std::uint32_t, 3>;

// Numbered from 0 in table order: ColorBackgroundMode is 0, BackgroundRGB 1, NoShowBackgroundRGB
// 2. A line inserted in the table shifts all numbers after it, so they hold only within one build;
// what identifies a setting in the repository is its key. The parameter becomes an enumerator and
// therefore has to be a valid identifier, which is why Viz3DAccuracyMode starts with letters. Its
// accessor name 3DAccuracyMode starts with a digit and can be used only when pasted behind other
// letters.
enum class VisualizationSetting {
// Value lines begin with the kind, which the enumeration does not need. The ellipsis swallows all
// columns after the parameter, so a column added at the end of the lines leaves this macro as it
// is, while the row macro further down has to take it.
#define QRTName(Kind, Parameter, ...) Parameter,
// Colour lines carry no kind, so their parameter is the first argument. Both helpers end in a
// comma, which an enumeration allows after its last name, and both are undefined after use so that
// the next expansion can define its own.
#define QRTColorName(Parameter, ...) Parameter,
    QRT_VISUALIZATION_SETTINGS(QRTName, QRTColorName)
#undef QRTName
#undef QRTColorName
};

// One line of the table as data, for code that loops over the settings or picks one at run time.
// The accessor type and name of a line are not kept here, as they matter only to macros that
// generate functions.
struct VisualizationSettingRow
{
    // Two names that often differ: the parameter NoZBufferSelectionMode is stored under "ZBuffer",
    // and PreselectedElementLinetype under "PreHighlight". A lookup by one does not find the
    // other. Both point to string literals, which live as long as the program, so nobody frees
    // them.
    const char *parameter, *key;
    // Tells how to read builtIn and range: how many words count, whether the first word holds the
    // bits of a float, and whether the bounds or the mask of choices apply.
    SettingKind kind;
    // Elsewhere, with the value -1, marks a setting outside the numbered categories, as
    // LineicVrxMode is. No line of the two tables carries All, so code that resets everything has
    // to treat it as a request and not compare it with this field.
    SettingCategory category;
    // The default, packed by kind. BackgroundRGB holds {51, 51, 102}, NumberOfMinimumFPS holds
    // {10, 0, 0}, and StaticLOD with 0.5f holds {0x3F000000, 0, 0}. Words that the kind does not
    // use are zero, because the braces in the row leave them out.
    SettingWords builtIn;
    // Applies to the decoded value, not to the words. DynamicLOD has the default 3.f, whose word
    // is 0x40400000 or 1077936128 as an integer; compared unconverted it would lie far above the
    // limit of 40. For a colour the range holds for each of its three parts.
    SettingRange range;

    // The number of leading words in builtIn that carry the value, 3 for a colour and 1 for the
    // other kinds. Code that copies or compares values can stop there.
    constexpr int GetWordCount() const { return kind == SettingKind::Color ? 3 : 1; }
};

/// The table at run time, by VisualizationSetting.
inline constexpr auto VisualizationSettingRows = [] {
    using namespace SettingRanges;
    // Packs a default into one word according to the type of its literal, not the kind of the
    // line. 0.2f keeps its bits as 0x3E4CCCCD, and 50 stays 50. The default of a Real therefore
    // needs the suffix f: a plain 0.5 is a double, takes the other branch and is cut to 0. The
    // explicit cast is needed because braces do not accept a narrowing conversion from a variable.
    constexpr auto word = [](auto value) {
        if constexpr (std::is_same_v<decltype(value), float>)
            return std::bit_cast<std::uint32_t>(value);
        else
            return static_cast<std::uint32_t>(value);
    };
    // to_array counts the rows itself, so a new table line needs no size to be changed. The
    // helpers in the table, such as Between and OneOf, are looked up where the macro is expanded,
    // hence the using directive above. Colour lines have no column for accepted values and get 0
    // to 255 from their row macro. Their parts go into the braces without word, so a negative
    // constant there does not compile.
    return std::to_array<VisualizationSettingRow>({
#define QRTRow(Kind, Parameter, Key, Type, Name, Category, Default, Range)                                             \
    {#Parameter, Key, SettingKind::Kind, SettingCategory::Category, {word(Default)}, Range},
#define QRTColorRow(Parameter, Key, Name, Category, Red, Green, Blue)                                                  \
    {#Parameter, Key, SettingKind::Color, SettingCategory::Category, {Red, Green, Blue}, Between(0, 255)},
        QRT_VISUALIZATION_SETTINGS(QRTRow, QRTColorRow)
#undef QRTRow
#undef QRTColorRow
    });
}();

} // namespace QRTInternal
