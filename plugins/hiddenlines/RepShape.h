#pragma once

#include "Shape.h"

class QRTRep;

namespace HiddenLines {

constexpr int WithHiddenParts = 1 << 30; ///< beside the view mode: of a view that shows the hidden space

/// The surfaces of a rep, and the lines along them that a walk leaves to the engine. Empty: no geometry known here.
Shape MakeShape(QRTRep& rep, int viewMode);

/// Another number: the shape would be another one too.
std::uint64_t GetFingerprint(QRTRep& rep, int viewMode);

} // namespace HiddenLines
