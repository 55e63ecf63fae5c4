#pragma once

class QRT2DBoundingBox;
class QRT2DViewpoint;

namespace QRTInternal {

/// Grows what a drawing's view shows, the box, by the texts that keep their size on the screen and that nobody has measured.
void ReframeWithTexts(QRT2DViewpoint& view, const QRT2DBoundingBox& box, float width, float height,
                      float pixelsPerMillimetre, float ratio);

} // namespace QRTInternal
