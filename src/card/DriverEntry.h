#pragma once

#include "system/QRTLibraries.h"

#include <atomic>
#include <chrono>

namespace QRTInternal {

const char* QRTDriverLibraryName(); ///< by batch mode and variables, asked at each look-up

/// One function of the driver library, for any thread. A found one is kept for life, a missing one is looked up again when
/// the table of functions has changed.
template <class Signature>
class DriverEntry
{
public:
    explicit DriverEntry(const char* name, const char* (*library)() = QRTDriverLibraryName)
        : _name(name), _library(library)
    {}

    Signature* Find()
    {
        if (Signature* const known = _function.load(std::memory_order_acquire))
            return known;
        const unsigned changes = QRTCountEntryPointChanges();
        if (_missingSince.load(std::memory_order_relaxed) == changes &&
            Clock::now().time_since_epoch() < _nextTry.load())
            return nullptr;
        const LibraryHandler found = QRTGetEntryPoint(_library(), _name);
        const auto function = reinterpret_cast<Signature*>(found.function);
        if (function) {
            _function.store(function, std::memory_order_release);
        } else {
            // The process may have been short of memory or descriptors.
            constexpr std::chrono::milliseconds Rest{100};
            _nextTry = found.library ? Clock::duration::max() : (Clock::now() + Rest).time_since_epoch();
            _missingSince.store(changes, std::memory_order_relaxed);
        }
        return function;
    }

private:
    using Clock = std::chrono::steady_clock;

    const char* const _name;
    const char* (*const _library)();
    std::atomic<Signature*> _function = nullptr;
    std::atomic<unsigned> _missingSince = 0; // the changes of the table when it was asked
    std::atomic<Clock::duration> _nextTry = Clock::duration::zero();
};

} // namespace QRTInternal
