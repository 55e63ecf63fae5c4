#pragma once

#include <cstdint>
#include <string>

namespace QRTInternal {

// The program of all that lies in a plane. Single elements and pages share it, so that they are the same to the pixel.

constexpr int LetterBands = 16; ///< rows, and columns, into which the edges of a letter are sorted

// Of letters in the font of the screen: its sizes, the height of a bar that stands for such a text, and the pixels in a number
constexpr int ScreenSizes = 7, ScreenBarHeight = 3, BitsOfNumber = 24;

std::string GetSheetVertexShader(std::uint32_t viewKind);
std::string GetSheetFragmentShader(std::uint32_t viewKind);

} // namespace QRTInternal
