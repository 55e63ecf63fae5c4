#pragma once

#include "clipping/sections/SectionPartition.h"
#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathPoint.h"

#include <array>
#include <optional>

class QRT3DViewpoint;
class QRT3DViewport;

namespace QRTInternal {

/// A view on a partition, as the operations of viewpoints want it.
struct ScreenView
{
    const QRT3DViewpoint* viewpoint;
    QRT3DViewport* viewport; ///< sights begin and end at its planes
    QRT4x4Matrix toModel;    ///< from the frame of the partition
    float width, height, pixelsPerMillimetre, ratio;
};

/// A piece of the screen behind which the same sections lie.
struct ScreenPiece
{
    struct Layer
    {
        std::array<float, 4> plane; ///< in the frame of the eye, which is on its positive side
        bool isFront;               ///< kept space begins there
        float depth;
    };
    std::vector<QRTMathPoint2D> outline; ///< in pixels, convex
    std::vector<Layer> layers;           ///< nearest first
    bool startsRemoved = false;          ///< where the sight begins
};

std::vector<ScreenPiece> DivideScreen(std::span<const l_QRTVisClippingGeom* const> geometries,
                                      const SectionPartition& partition, const QRTSectionTree& tree,
                                      const ScreenView& view);

} // namespace QRTInternal
