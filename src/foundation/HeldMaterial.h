#pragma once

#include "foundation/InUse.h"
#include "foundation/QRTGraphicMaterial.h"

namespace QRTInternal {

using HeldMaterial = InUse<QRTGraphicMaterial>;

} // namespace QRTInternal
