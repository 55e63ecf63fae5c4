#pragma once

#include "mathematics/QRTMathPoint.h"
#include "navigation/QRT2DTargetRep.h"
#include "navigation/QRT3DFlyRep.h"
#include "navigation/QRT3DViewpointEditor.h"
#include "navigation/QRTFlyGlider.h"

/// What a 3D viewpoint editor knows of flying and walking.
struct QRT3DViewpointEditor::Flight
{
    float speed = 1;
    std::int32_t subscription = 0; // to the viewer's updates, which bring the steps; 0: none
    std::weak_ptr<const void> viewpointLife;

    // With the glider
    std::unique_ptr<QRTFlyGlider> glider;
    QRT3DFlyRep* rep = nullptr;
    QRTMathVectorf correction; // of the glider's drift, for one step
    float lastPickedDepth = 0;
    std::int32_t collisionType = 1;
    bool mayBackOff = true;
    std::int32_t fallMode = 0;
    float sphereRadius = 1000, sightHeight = 2000;

    // Without: speeds in the camera's frame, for a second
    QRTMathVectorf translationSpeed, rotationSpeed;
    QRTMathVectorf thrust, turn;
    std::uint32_t lastStepTime = 0;
    float sceneRadius = 0;
    std::int32_t way = 0;
    QRT2DTargetRep* target = nullptr;
};
