#pragma once

#include <array>
#include <bitset>

/// Which layers are hidden: a byte for each, not 0 where the layer is filtered out.
using QRTLayerTable = std::array<unsigned char, 1024>;

/// Some layers.
using QRTLayerSet = std::bitset<1024>;
