#pragma once

#include "mathematics/QRTMathTypes.h"

class QRT3DViewpoint;

/// What the middle of an oblique view shows at the distance of the focus. Where the projection runs along the picture plane
/// the point stays as it was.
void GetVizAssymTarget(const QRT3DViewpoint& viewpoint, QRTMathPointf& target);
