#pragma once

#include "clipping/QRTSectionTree.h"
#include "opengl/shaders/View.h"
#include "reps3d/QRTLeafBlock.h"

#include <cstdint>
#include <span>

namespace QRTInternal {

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

/// What they leave of a leaf, by its points as they stand now. Cut: also where it only touches one, or nobody knows.
QRTSectionTree::Answer AskCuts(std::span<const CutNode> cuts, const Affine& toEye, const QRTLeafBlock& block,
                               std::uint32_t leaf);

/// … of a solid that only touches them: all or nothing. Cut: it does more, or less. Edges of one that goes would stay in their planes,
/// and hang in the air. One that stays has nothing to close.
QRTSectionTree::Answer AskTouchedCuts(std::span<const CutNode> cuts, const Affine& toEye, const QRTLeafBlock& block,
                                      std::uint32_t leaf);

} // namespace QRTInternal
