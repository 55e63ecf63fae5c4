/*
 * Turns environment variables into one constant object. The first call of Get reads them all, and
 * later calls return the same object. Most are flags that ask only whether a variable exists; a
 * few are read as numbers.
 */
#include "settings/LoadedEnvironment.h"
#include "system/QRTEnvironment.h"

#include <cstdio>

namespace QRTInternal {

namespace {

bool Exists(const char* variable)
{
    // Here 0 is the answer for a variable that was found. Its value isn't looked at, so a flag set
    // to "0" is on too.
    return QRTGetEnvValue(variable) == 0;
}

int ReadUVVersion(bool hasLevel3)
{
    int version = 12;
    if (Exists("UVVersion")) {
        version = QRTGetEnvNumber("UVVersion");
        std::printf("WARNING : UV version forced to %d.", version);
    }
    return hasLevel3 ? 13 : version;
}

} // namespace

// Members are initialized in the order of their declaration: hasUVLevel3 must stay declared before
// defaultUVVersion, which is computed from it.
LoadedEnvironment::LoadedEnvironment()
    : usesOldImageAlpha(Exists("QRT_DRAW_PIXELIMAGE_OLD_ALPHA")),
      measuresFacesTheOldWay(Exists("BBRENDER_USE_OLD_CODE")),
      fliesWithCollisions(Exists("QRTFlyCollision")),
      showsLostInSpace(Exists("QRTLostInSpace")),
      writesShaderBlocks(Exists("QRT_SHADER_TEXTURE_PATH_FOR_VRX")),
      readsShaderBlocks(Exists("QRT_SHADER_UNSTREAM")),
      selectsFacesThroughEdges(Exists("QRTVizNewFacesSelectionForWireframeMode")),
      watchesPathElements(Exists("QRTPathElementMlkAction")),
      trackedPathElement(QRTGetEnvNumber("QRTPathElementToTrack")),
      readsUVFirst(Exists("ReadUVRMode")),
      omitsSchemaLocation(QRTGetEnvNumber("XSD_VALID_KVXML") != 0),
      hasUVLevel3(Exists("UVLevel3")),
      hasPolarUVVectors(Exists("UVPolarVectors")),
      defaultUVVersion(ReadUVVersion(hasUVLevel3))
{}

const LoadedEnvironment& LoadedEnvironment::Get()
{
    static const LoadedEnvironment environment;
    return environment;
}

} // namespace QRTInternal
