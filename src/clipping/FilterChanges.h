#pragma once

#include <atomic>
#include <cstdint>

namespace QRTInternal {

/// Goes up when a filter of any scene comes, changes or goes: what was drawn of the scene may be cut in another way now.
inline std::atomic<std::uint32_t> filterChanges = 0;

} // namespace QRTInternal
