#pragma once

#include "Fingerprint.h"
#include "Shape.h"

class QRTRep;

namespace HiddenLines {

constexpr int WithHiddenParts = 1 << 30; ///< beside the view mode: of a view that shows the hidden space

/// The surfaces of a rep, and the lines along them that a walk leaves to the engine. Empty: no geometry known here. Bodies
/// that know their curves are as round as one sees them where a pixel has this length, which is 0 for all others.
Shape MakeShape(QRTRep& rep, int viewMode, float pixel);

bool KnowsCurves(const QRTRep& rep); ///< it is such a body

/// Other numbers: the shape would be another one too.
Fingerprints GetFingerprints(QRTRep& rep, int viewMode, float pixel);

} // namespace HiddenLines
