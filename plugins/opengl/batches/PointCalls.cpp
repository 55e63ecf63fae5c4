/*
 * Collects points by look and instance, so that scattered ones share a call. MoveInto hands them
 * to the call list and leaves this one empty.
 */
#include "opengl/batches/PointCalls.h"

#include "opengl/batches/Stage.h"

#include <algorithm>
#include <utility>

namespace QRTInternal {

void PointCalls::Add(const Shape& points, std::uint32_t look, const Instance& instance)
{
    // Searched from the end, where the swap below puts the one used last. This changes the order
    // of the calls.
    const auto known = std::find_if(_calls.rbegin(), _calls.rend(),
                                    [&](const Call& call) { return call.look == look && call.instance == instance; });
    if (known == _calls.rend())
        _calls.push_back({look, instance, {}});
    else
        std::swap(*known, _calls.back());
    for (std::uint32_t i = 0; i < points.count; ++i)
        _calls.back().points.push_back(points.firstPoint + i);
}

void PointCalls::MoveInto(CallList& calls, Stage& stage)
{
    for (const Call& call : _calls) {
        Shape shape;
        shape.mode = GL_POINTS;
        shape.hasTints = true;
        shape.firstPoint = call.points.front();
        shape.count = static_cast<std::uint32_t>(call.points.size());
        // Numbers 5, 6, 7 span 3 and are drawn as a range; 5, 6, 9 span 5 and need corners.
        if (call.points.back() - call.points.front() + 1 != shape.count) { // others came between them
            shape.firstPoint = 0;
            stage.AddCorners(call.points, shape);
        }
        calls.Add(stage.AddShape(nullptr, shape), call.look, call.instance);
    }
    _calls.clear();
}

} // namespace QRTInternal
