#pragma once

#include "system/QRTLibraries.h"

#include <atomic>
#include <type_traits>
#include <utility>

namespace QRTInternal {

/// A function of the plug-in that codes bodies which can be refined. Without it calls answer E_FAIL, or null.
template <class Function>
class UVCodingEntry;

template <class Result, class... Arguments>
class UVCodingEntry<Result(Arguments...)>
{
public:
    explicit UVCodingEntry(const char* name) : _name(name) {}

    Result operator()(Arguments... arguments)
    {
        auto* function = _function.load();
        if (!function)
            _function = function =
                reinterpret_cast<Result (*)(Arguments...)>(QRTGetFunctionAddress("QRTUVEncoding.dll", _name));
        if (function)
            return function(std::forward<Arguments>(arguments)...);
        if constexpr (std::is_pointer_v<Result>)
            return nullptr;
        else
            return E_FAIL;
    }

private:
    const char* _name;
    std::atomic<Result (*)(Arguments...)> _function = nullptr;
};

} // namespace QRTInternal
