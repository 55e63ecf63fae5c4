#pragma once

#include "clipping/QRTSectionTree.h"
#include "opengl/shaders/View.h"
#include "reps3d/QRTLeafBlock.h"

#include <cstdint>
#include <span>

namespace QRTInternal {

/// Whether the cuts leave leaves whole, or take them all: these needn't be drawn.
class CutRest
{
public:
    CutRest(std::span<const CutNode> cuts, const Affine& toEye);

    QRTSectionTree::Answer Ask(const QRTLeafBounds& bounds) const;

private:
    QRTSectionTree _tree; // in the leaves' frame
    float _slack = 0;     // what rounding may hide
};

/// Of what is drawn, three floats each; those of edges lie among the vertices of their faces. Empty: nobody knows.
std::span<const float> GetPoints(const QRTLeafPiece& piece);
bool IsBodyLine(const QRTLeafPiece& piece); ///< a line that stands for a thin body, which is closed

/// What cuts leave of a solid that only touches them: all or nothing. Cut: it does more, or less. Edges of one that goes would stay
/// in their planes, and hang in the air. One that stays has nothing to close.
QRTSectionTree::Answer AskTouchedCuts(std::span<const CutNode> cuts, const Affine& toEye, const QRTLeafBlock& block,
                                      std::uint32_t leaf);

} // namespace QRTInternal
