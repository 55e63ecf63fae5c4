#pragma once

#include <string>
#include <vector>

/// The paths of the font files that the system has: TrueType, OpenType, collections and Type 1, with the metric files
/// (.afm) that lie beside them. Sorted, each once.
std::vector<std::string> QRTListSystemFontFiles();
