#pragma once

namespace QRTInternal {

/// How many pixels of such a picture stand for one of a screen: sizes in pixels are meant for screens, and keep their
/// millimetres on paper.
float GetPaperScale(float pixelsPerMillimetre);

} // namespace QRTInternal
