#pragma once

namespace QRTInternal {

/// The variables that the library reads once, when it is loaded: later changes of the environment change nothing here.
struct LoadedEnvironment
{
    static const LoadedEnvironment& Get();

    bool usesOldImageAlpha;        ///< glyph images of 2D texts are mixed as they once were
    bool measuresFacesTheOldWay;   ///< boxes reach to all vertices, also those without a triangle
    bool fliesWithCollisions;      ///< with a 3D mouse, until the mouse begins a flight with the setting
    bool showsLostInSpace;         ///< the fly display points back to the model
    bool writesShaderBlocks;       ///< at the end of a material's record
    bool readsShaderBlocks;        ///< the same when it is read
    bool selectsFacesThroughEdges; ///< in wireframe views, with the picking window
    bool watchesPathElements;      ///< keeps book of their creation and destruction
    int trackedPathElement;        ///< the one whose calls are printed, by its serial number
    bool readsUVFirst;             ///< scene files are tried as UV streams first
    bool omitsSchemaLocation;      ///< in XML scene documents
    bool hasUVLevel3;              ///< instead of level 7
    bool hasPolarUVVectors;
    int defaultUVVersion;

private:
    LoadedEnvironment();
};

} // namespace QRTInternal

extern int _Nb_Jittering_Samples; ///< of full-scene anti-aliasing; 0: off
