#pragma once

#include "opengl/batches/CallList.h"

#include <cstdint>
#include <vector>

namespace QRTInternal {

class Stage;

/// Staged points that look alike and stand in the same place become one call, whatever came between them: symbols come by the
/// million, each with a look of its own choice.
class PointCalls
{
public:
    void Add(const Shape& points, std::uint32_t look, const Instance& instance);
    void MoveInto(CallList& calls, Stage& stage); ///< before these are drawn
    void Clear() { _calls.clear(); }

private:
    struct Call
    {
        std::uint32_t look;
        Instance instance;
        std::vector<std::uint32_t> points; ///< their numbers
    };

    std::vector<Call> _calls; ///< the last one that was added to comes last: mostly it is wanted again
};

} // namespace QRTInternal
