#pragma once

namespace QRTInternal {

/// One line for the log, which is standard error or the hook.
void QRTLog(const char* kind, const char* text);

} // namespace QRTInternal
