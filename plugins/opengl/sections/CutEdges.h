#pragma once

#include "opengl/sections/CutFaces.h"
#include "opengl/shaders/View.h"

#include <span>
#include <vector>

namespace QRTInternal {

/// Where cut faces may meet, as far as the projection shows it. Whether they do the card tells for each point.
std::vector<CutEdge> FindEdges(std::span<const CutPlane> planes, std::span<const CutFaces> faces,
                               const float projection[16]);

} // namespace QRTInternal
