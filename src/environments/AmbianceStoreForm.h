#pragma once

namespace QRTInternal {

// The stored form has a version. Versions before 4 had other layouts, which are still read:
//   0  lights, backgrounds and most records lie directly under the level above
//   1  a shadow is one flag
//   2  the colour of uniform light stands with its kind
//   3  sizes of shadow maps count from 256 pixels on
// clang-format off
enum AmbianceVersion : unsigned { FlatLevels = 0, FirstShadows = 2, ColorOfIllumination = 3, SmallShadowMaps = 4, CurrentAmbiance = 4 };
// clang-format on

// What GIType, LightType and BackgroundType hold.
enum StoredIllumination : unsigned { StoredUniform, StoredLights, StoredOcclusion, StoredNone };
enum StoredBackground : unsigned { StoredBasic, StoredSky, StoredCube, StoredShader, NotStored };
inline constexpr const char* FacesOfCube[] = {"Top", "Bottom", "Front", "Back", "Right", "Left"};

} // namespace QRTInternal
