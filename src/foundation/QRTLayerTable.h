#pragma once

#include <array>
#include <bitset>

/// Tells which layers are hidden. It has a byte for each, which is 0 where the layer is shown.
using QRTLayerTable = std::array<unsigned char, 1024>;

/// Some layers.
using QRTLayerSet = std::bitset<1024>;
