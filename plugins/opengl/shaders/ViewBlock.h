#pragma once

#include <string>

namespace QRTInternal {

/// The view as shaders declare it: one block with the fields of View.
std::string GetViewBlock();

} // namespace QRTInternal
