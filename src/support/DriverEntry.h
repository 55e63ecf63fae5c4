#pragma once

#include "system/QRTLibraries.h"

#include <atomic>

namespace QRTInternal {

const char* QRTDriverLibraryName(); ///< by batch mode and variables, asked at each look-up

/// One function of the driver library. A found one is kept for life, a missing one is looked up again at the next call,
/// from any thread.
template <class Signature>
class DriverEntry
{
public:
    explicit DriverEntry(const char* name, const char* (*library)() = QRTDriverLibraryName)
        : _name(name), _library(library)
    {}

    Signature* Find()
    {
        Signature* function = _function.load(std::memory_order_acquire);
        if (!function) {
            function = reinterpret_cast<Signature*>(QRTGetEntryPoint(_library(), _name).function);
            _function.store(function, std::memory_order_release);
        }
        return function;
    }

private:
    const char* const _name;
    const char* (*const _library)();
    std::atomic<Signature*> _function = nullptr;
};

} // namespace QRTInternal
