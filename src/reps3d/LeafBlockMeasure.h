#pragma once

#include <cstdint>

class QRT3DBoundingSphere;
struct QRTLeafBlock;

namespace QRTInternal {

bool IsSimple(const QRT3DBoundingSphere& sphere); ///< it is finite, and no part of it has a size in millimetres

// What is known of all leaves of a block together
void FindStreams(QRTLeafBlock& block);
void Measure(QRTLeafBlock& block);
bool IsWithinBounds(const QRTLeafBlock& block, std::uint32_t leaf); ///< the bounds hold for this one too

} // namespace QRTInternal
