#pragma once

#include "mathematics/QRTMathPoint.h"

#include <optional>

class QRT3DViewpoint;
class QRTVizViewer;

/// What a zoom goes towards. A camera has a target at any time, but that may lie far behind what the user sees, or before it.
namespace QRTInternal {

/// The first thing of a view in a window of pixels.
std::optional<QRTMathPointf> FindSeen(QRTVizViewer& viewer, const QRT3DViewpoint& shown, QRTMathPoint2Df pixel,
                                      float halfWindow);

/// How far ahead of the eye that lies which a rectangle of pixels frames: what is seen in its middle, or stands round that.
std::optional<float> FindFramedDepth(QRTVizViewer& viewer, const QRT3DViewpoint& shown, QRTMathPoint2Df from,
                                     QRTMathPoint2Df to);

/// A parallel view looks the same from anywhere along its sight. Where what is under the cursor lies so far from the target that
/// floats lose its pixels, the target comes there. `view` may be on its way from what the viewer shows.
void BringTargetUnder(QRTVizViewer& viewer, QRT3DViewpoint& view, QRTMathPoint2Df pixel);

/// From the line of sight of a parallel view to what a pixel shows. Near and far come next to the eye: points there are as fine.
QRTMathVectorf GetWayBeside(const QRTVizViewer& viewer, QRT3DViewpoint& view, QRTMathPoint2Df pixel);

} // namespace QRTInternal
