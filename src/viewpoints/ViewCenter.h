#pragma once

#include "mathematics/QRTMathPoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

/// A point near what one looks at. Kilometres from the origin of a scene floats have steps of half a millimetre, so who draws
/// counts from there. Where nobody would see a difference it is the origin.
inline QRTMathPointf GetViewCenter(const QRT3DViewpoint& view)
{
    constexpr double Far = 64; // times the focus
    const QRTMathPoint eye = view.GetExactOrigin();
    float focus = view.GetFocusDistance();
    if (view.GetProjectionType() == QRTParallelProjection) // the eye may stand anywhere, but the scene lies before it
        focus = std::clamp(focus, view.GetNearPlane(), view.GetFarPlane());
    if (!(QRTMathVector(eye.x, eye.y, eye.z).Length() > Far * std::abs(focus)))
        return {};
    return QRTMathPointf(eye + QRTMathVector(view.GetSightDirection()) * focus);
}

} // namespace QRTInternal
