#pragma once

#include "basics/InUse.h"
#include "looks/QRTGraphicMaterial.h"

namespace QRTInternal {

using HeldMaterial = InUse<QRTGraphicMaterial>;

} // namespace QRTInternal
