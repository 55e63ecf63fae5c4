#pragma once

#include <array>

/// Which layers are hidden: a byte for each, not 0 where the layer is filtered out.
using QRTLayerTable = std::array<unsigned char, 1024>;
