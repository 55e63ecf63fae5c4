#pragma once

#include <cstdint>
#include <string>

namespace QRTInternal {

// The program of all that lies in a plane. Single elements and pages share it, so that they are the same to the pixel.

constexpr int LetterBands = 16; ///< rows, and columns, into which the edges of a letter are sorted

std::string GetSheetVertexShader(std::uint32_t viewKind);
std::string GetSheetFragmentShader(std::uint32_t viewKind);

} // namespace QRTInternal
