#pragma once

#include "clipping/QRTSectionTree.h"
#include "opengl/shaders/View.h"

#include <cstdint>

namespace QRTInternal {

/// The same cut in the frame of what this matrix places, … `moved` keeps its memory.
void MoveInto(const QRTSectionTree& cut, const Affine& placed, QRTSectionTree& moved);
/// … or in the one where it is placed.
QRTSectionTree MoveOutOf(const QRTSectionTree& cut, const Affine& placed);

/// Bit by bit, so that what is known of one holds for the other.
bool AreSame(const QRTSectionTree& a, const QRTSectionTree& b);
std::uint64_t GetHashOfCut(const QRTSectionTree& cut);
std::uint64_t AddToHash(std::uint64_t hash, std::uint64_t value);

} // namespace QRTInternal
