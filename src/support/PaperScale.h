#pragma once

class QRTSupport;

namespace QRTInternal {

/// How many pixels of such a picture stand for one of a screen: sizes in pixels are meant for screens, and keep their
/// millimetres on paper.
float GetPaperScale(float pixelsPerMillimetre);

/// Of lines in a picture of the support, in its pixels: each may stand for a square of so many. On paper whole ones, or equal
/// lines would look unlike.
float GetLineWidth(const QRTSupport& support, int thickness, int pixelSize = 1);

/// Letters that are lower have too few pixels to be read, and strokes stand in for them: 1.5 mm on a screen.
float GetSmallestReadable(float pixelsPerMillimetre); ///< in pixels

} // namespace QRTInternal
