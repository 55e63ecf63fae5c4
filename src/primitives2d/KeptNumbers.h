#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

namespace QRTInternal {

/// Numbers that a primitive copied, or those of its caller, who keeps them as long as it lives.
class KeptNumbers
{
public:
    KeptNumbers() = default;
    KeptNumbers(const float* values, std::size_t count, bool copy)
        : _own(values, values + (copy && values ? count : 0)), _callers(copy ? nullptr : values)
    {}

    float* Get() const { return const_cast<float*>(_callers ? _callers : _own.empty() ? nullptr : _own.data()); }
    bool IsOwn() const { return !_callers; }
    float* MakeRoom(std::size_t count) ///< of its own, for a reader to fill
    {
        _callers = nullptr;
        _own.assign(count, 0);
        return _own.data();
    }

private:
    std::vector<float> _own;
    const float* _callers = nullptr;
};

} // namespace QRTInternal
