#pragma once

#include "opengl/card/View.h"
#include "reps3d/QRTLeafBlock.h"

#include <cstdint>
#include <vector>

namespace QRTInternal {

/// Finds the leaves that a plane cuts: only these have to be closed there.
class CutLeaves
{
public:
    CutLeaves(const View::Four& plane, const Affine& toPlane); ///< the matrix of the leaves' frame

    bool MayCut(const QRTLeafBounds& bounds) const;
    /// Those of the run that may be cut; `numbers` holds them.
    QRTLeafRun Choose(const QRTLeafRun& run, std::vector<std::uint32_t>& numbers) const;

private:
    QRTFourSpheres::Mask MayCut(const QRTFourSpheres& spheres) const;

    View::Four _plane; ///< in the leaves' frame
    float _reach;      ///< of a sphere with the radius 1
    float _slack;      ///< what rounding may hide
};

} // namespace QRTInternal
