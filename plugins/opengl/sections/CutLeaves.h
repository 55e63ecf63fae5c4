#pragma once

#include "clipping/QRTSectionTree.h"
#include "opengl/shaders/View.h"
#include "reps3d/QRTLeafBlock.h"

#include <array>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

namespace QRTInternal {

/// Finds the leaves that some planes cut: only these have to be closed there.
class CutLeaves
{
public:
    CutLeaves(std::span<const CutPlane> planes, const Affine& toEye); ///< by the matrix of the leaves' frame
    /// Of these planes alone, or of both that meet in an edge. What lies above one of the last planes shows elsewhere.
    CutLeaves(std::span<const CutPlane> planes, std::span<const View::Four> closed, std::span<const CutEdge> edges,
              std::span<const View::Four> beside, const Affine& toEye);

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

    std::vector<std::pair<Plane, Plane>> _closed; ///< with the strip in which they have faces
    std::vector<Plane> _around;                   ///< beyond one of them all is gone
    std::vector<std::pair<Plane, Plane>> _edges;
};

/// Which leaves the cuts leave whole, and which ones go: these needn't be drawn.
class CutRest
{
public:
    CutRest(std::span<const CutNode> cuts, const Affine& toEye);

    QRTSectionTree::Answer Ask(const QRTLeafBounds& bounds) const;
    void Ask(QRTFourSpheres spheres, QRTSectionTree::Answer answers[4]) const;

private:
    QRTSectionTree _tree; // in the leaves' frame
    float _slack = 0;     // what rounding may hide
};

/// The points of a leaf's surfaces, three floats each, as they stand now. Nothing: it has others too.
std::vector<std::span<const float>> GetSurfacePoints(const QRTLeafBlock::Content& content);

/// The corners of what planes cut out of the box round some points, in the eye's frame as the planes.
std::vector<std::array<float, 3>> FindSlices(std::span<const View::Four> planes, std::span<const float> points,
                                             const Affine& toEye);

/// What they leave of a leaf, by its points as they stand now. Cut: also where it only touches one, or nobody knows.
QRTSectionTree::Answer AskCuts(std::span<const CutNode> cuts, const Affine& toEye, const QRTLeafBlock& block,
                               std::uint32_t leaf);

/// … of a solid that only touches them: all or nothing. Cut: it does more, or less. Edges of one that goes would stay in their planes,
/// and hang in the air. One that stays has nothing to close, and its marks would cover those of what goes, see CapPainter.
QRTSectionTree::Answer AskTouchedCuts(std::span<const CutNode> cuts, const Affine& toEye, const QRTLeafBlock& block,
                                      std::uint32_t leaf);

} // namespace QRTInternal
