#pragma once

#include "system/QRTResult.h"

class QRT3DBoundingSphere;
class QRTRender;

namespace QRTInternal {

/// Asks the render to refine what has these bounds and deviates so much from its shape, if that is seen from where the eye
/// is; else not to. E_FAIL: it has no 3D view.
HRESULT ActivateRefinement(QRTRender& render, int inside, const QRT3DBoundingSphere& bounds, float deviation);

} // namespace QRTInternal
