#pragma once

#include <cstddef>
#include <functional>

namespace QRTInternal {

std::size_t CountProcessors(); ///< at least one. The system is asked once: that takes longer than small work does

/// Runs the work here, and at the same time on as many other threads, as far as these are free; returns once all have ended. It throws
/// nothing. The threads are made when they are needed first, and wait for the next work: in a frame new ones cost more than many do.
void WorkTogether(std::size_t others, const std::function<void()>& work);

} // namespace QRTInternal
