#pragma once

#include "reps3d/QRTLeafBlock.h"

#include <cstdint>
#include <memory>

class QRT3DBoundingSphere;

namespace QRTInternal {

bool IsSimple(const QRT3DBoundingSphere& sphere); ///< it is finite, and no part of it has a size in millimetres

/// From now on it is another block for all who know it by its number.
void SetKinds(QRTLeafBlock& block, std::shared_ptr<QRTLeafBlock::Kinds> kinds);

// What is known of all leaves of a block together
void FindStreams(QRTLeafBlock& block);
void Measure(QRTLeafBlock& block);
bool IsWithinBounds(const QRTLeafBlock& block, std::uint32_t leaf); ///< the bounds hold for this one too

} // namespace QRTInternal
