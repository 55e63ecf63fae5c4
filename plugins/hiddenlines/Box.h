#pragma once

#include "geometry/BoxRound.h"
#include "mathematics/QRTMathVector.h"

namespace HiddenLines {

using Box = QRTInternal::BoxRound<QRTMathVectorf>;

} // namespace HiddenLines
