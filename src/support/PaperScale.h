#pragma once

namespace QRTInternal {

/// How many pixels of such a picture stand for one of a screen: sizes in pixels are meant for screens, and keep their
/// millimetres on paper.
float GetPaperScale(float pixelsPerMillimetre);

/// Letters that are lower have too few pixels to be read, and strokes stand in for them: 1.5 mm on a screen.
float GetSmallestReadable(float pixelsPerMillimetre); ///< in pixels

} // namespace QRTInternal
