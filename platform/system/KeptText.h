#pragma once

#include <string>

namespace QRTInternal {

/// A copy of the text that stays for ever; equal texts share one.
const char* QRTKeepText(std::string text);

} // namespace QRTInternal
