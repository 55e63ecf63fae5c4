#pragma once

#include "Shape.h"

#include <optional>

class QRTRep;

namespace HiddenLines {

/// The surfaces of a rep, and the lines along them that a walk leaves to the engine. Nothing: no geometry known here.
std::optional<Shape> MakeShape(QRTRep& rep, int viewMode);

} // namespace HiddenLines
