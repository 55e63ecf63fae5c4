#pragma once

#include "opengl/card/View.h"
#include "reps3d/QRTLeafBlock.h"

#include <cstdint>
#include <span>
#include <vector>

namespace QRTInternal {

/// Finds the leaves that some planes cut: only these have to be closed there.
class CutLeaves
{
public:
    /// Of all planes, or of those in `closed`. The matrix is that of the leaves' frame.
    CutLeaves(std::span<const CutPlane> planes, std::span<const View::Four> closed, const Affine& toEye);

    bool MayCut(const QRTLeafBounds& bounds) const;
    static bool MayCut(std::span<const CutPlane> planes, const Affine& toEye, const QRTLeafBounds& bounds);
    /// Those of the run that may be cut; `numbers` holds them.
    QRTLeafRun Choose(const QRTLeafRun& run, std::vector<std::uint32_t>& numbers) const;

private:
    struct Plane // in the leaves' frame
    {
        View::Four plane;
        float reach; // of a sphere with the radius 1
        float slack; // what rounding may hide

        Plane(const View::Four& inEye, const Affine& toEye);
    };

    QRTFourSpheres::Mask MayCut(const QRTFourSpheres& spheres) const;

    std::vector<Plane> _closed, _around; ///< beyond one of the latter all is gone
};

/// Whether a solid lies beyond the cuts and touches them. Its edges in their planes would stay, and hang in the air.
bool OnlyTouchesCuts(std::span<const CutNode> cuts, const Affine& toEye, const QRTLeafBlock& block, std::uint32_t leaf);

} // namespace QRTInternal
