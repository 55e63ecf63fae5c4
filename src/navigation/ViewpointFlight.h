#pragma once

#include "mathematics/QRTMathPoint.h"
#include "navigation/QRT3DViewpointEditor.h"
#include "navigation/QRTFlyGlider.h"

/// What a 3D viewpoint editor knows of flying and walking.
struct QRT3DViewpointEditor::Flight
{
    QRTMathVectorf translationSpeed, rotationSpeed;
    std::int32_t subscription = 0; // to the viewer's updates, which bring the steps; 0: none
    std::uint32_t lastStepTime = 0;
    std::int32_t way = 0;
    float speed = 1;
    std::int32_t collisionType = 1;
    std::int32_t fallMode = 0;
    float sphereRadius = 1000, sightHeight = 2000;
    std::unique_ptr<QRTFlyGlider> glider;
};
