#pragma once

#include "mathematics/QRTMathTypes.h"

class QRTRender;
class QRTViewport;

namespace QRTInternal {

bool IsPlaneView(const QRTViewport& viewport);

/// The model length of a millimetre of the screen, where the point stands.
float GetMillimetre(const QRTRender& render, const QRTViewport* viewport, const QRTMathPoint2Df& at);

} // namespace QRTInternal
