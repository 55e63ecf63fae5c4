#pragma once

#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathPoint.h"

/// Where the ground lies in one frame.
struct QRTVisInfinitePlaneUpdateData
{
    bool mustMove = false, mustCastShadows = false; // the ground, or the shadows, in this frame
    bool isWithoutShadows = false;                  // in this frame
    bool mustDrawAgain = false; // another frame must follow soon: this one leaves the shadows as they are
    bool measuresShowSpace = true;
    std::uint32_t placeChange = 0, shadowChange = 0; // the changes of the scene that it takes into account
    QRTMathPointf position;                          // the middle of the disc
    float radius = 0;
    QRT4x4Matrix matrix;
    QRTMathPointf shadowCenter; // the middle of the box around the scene
    float shadowSize = 0;       // half the diagonal of that box
};

/// What the shading of corners needs to know of the scene.
struct QRTVisInfiniteSSAOUpdateData
{
    float sceneRadius = 1;
    int projection = 1;
    bool isSmooth = false;   // the picture has several samples a pixel …
    bool isJittered = false; // … or is the mean of several
};

/// What the surroundings of a scene work out while it is culled, for when it is drawn.
struct QRTVisInfiniteEnvUpdateData
{
    QRTVisInfinitePlaneUpdateData ground;
    QRTVisInfiniteSSAOUpdateData occlusion;
};
