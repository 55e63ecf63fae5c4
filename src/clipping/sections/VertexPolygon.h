#pragma once

#include "clipping/PolygonCuts.h"
#include "clipping/sections/QRTVisPolyhedronVertex.h"
#include "clipping/sections/QRTVisTriangle2D.h"
#include "system/QRTRef.h"

#include <algorithm>
#include <span>
#include <vector>

// Flat polygons whose corners belong to those beside them as well: they are filled between the same objects.

namespace QRTInternal {

template <class Vertex>
using Corners = std::vector<QRTRef<const Vertex>>;

inline QRTMathPoint GetPlace(const QRTVisPolyhedronVertex& vertex)
{
    return vertex.GetVertex();
}
inline QRTMathPoint GetPlace(const QRTVisTriangle2DVertex& vertex)
{
    return {vertex.GetX(), vertex.GetY(), 0};
}

template <class Vertex>
Corners<Vertex> Hold(const Vertex* const* vertices, int count)
{
    Corners<Vertex> corners;
    for (int i = 0; vertices && i < count; ++i)
        corners.emplace_back(vertices[i]);
    return corners;
}

/// Takes out spikes, corners that stand twice, and those that aren't needed between the two beside them. Whether there were any.
template <class Vertex, class IsNeedless>
bool Simplify(Corners<Vertex>& corners, IsNeedless isNeedless)
{
    const std::size_t before = corners.size();
    for (std::size_t i = 0, kept = 0; corners.size() > 1 && kept < corners.size();) {
        const std::size_t count = corners.size();
        i %= count;
        const auto &former = corners[(i + count - 1) % count], &at = corners[i], &next = corners[(i + 1) % count];
        const bool isSpike = count > 3 && former == next;
        if (!isSpike && at != next && (count < 4 || !isNeedless(*former, *at, *next))) {
            ++i;
            ++kept;
            continue;
        }
        corners.erase(corners.begin() + static_cast<std::ptrdiff_t>(i));
        i += count - 2; // what stood before it has another neighbour now
        kept = 0;
    }
    return corners.size() != before;
}

inline bool IsOnLine(const QRTMathPoint& before, const QRTMathPoint& at, const QRTMathPoint& after)
{
    return (at - before).IsParallel(after - at);
}

/// The third corner of a triangle that has one of the sides goes between the two others.
template <class Vertex, class MayStand>
bool Merge(Corners<Vertex>& corners, const Vertex* const triangle[3], MayStand mayStand)
{
    const std::size_t count = corners.size();
    for (std::size_t i = 0; i < count; ++i) {
        for (int k = 0; k < 3; ++k) {
            const Vertex *a = triangle[k], *b = triangle[(k + 1) % 3], *third = triangle[(k + 2) % 3];
            const auto &from = corners[i], &to = corners[(i + 1) % count];
            if (!((from == a && to == b) || (from == b && to == a)) || !mayStand(*third, i))
                continue;
            corners.emplace(corners.begin() + static_cast<std::ptrdiff_t>(i) + 1, third);
            return true;
        }
    }
    return false;
}

/// Triangles in the order in which corners can be cut off.
template <class Vertex, class Add>
void Fill(const Corners<Vertex>& corners, Add add)
{
    Polygon polygon;
    for (const QRTRef<const Vertex>& corner : corners)
        polygon.push_back(GetPlace(*corner));
    const auto find = [&](const QRTMathPoint& place) {
        return corners[static_cast<std::size_t>(std::ranges::find(polygon, place) - polygon.begin())].Get();
    };
    for (const Triangle& triangle : FillByEars(polygon))
        add(find(triangle[0]), find(triangle[1]), find(triangle[2]));
}

/// Uses the outline up. Its triangles are kept: who asks again gets the same. E_FAIL: there are fewer than three corners.
template <class Vertex, class Piece, class IsNeedless, class Make>
HRESULT Triangulate(Corners<Vertex>& corners, std::vector<QRTRef<Piece>>& kept, ::list<Piece>& triangles,
                    IsNeedless isNeedless, Make make)
{
    triangles.RemoveAll();
    if (kept.empty()) {
        if (corners.size() < 3)
            return E_FAIL;
        if (corners.size() > 3)
            Simplify(corners, isNeedless);
        Fill(corners, [&](auto... vertices) { kept.push_back(make(vertices...)); });
        corners.clear();
    }
    for (const QRTRef<Piece>& triangle : kept)
        triangles.Append(triangle.Get());
    return S_OK;
}

} // namespace QRTInternal
