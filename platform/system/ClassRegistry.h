#pragma once

#include "system/QRTMetaClass.h"

#include <vector>

namespace QRTInternal {

/// The registered code extensions of a class itself, without those of its bases.
std::vector<QRTMetaClass*> QRTGetExtensionsOf(const char* className);

} // namespace QRTInternal
