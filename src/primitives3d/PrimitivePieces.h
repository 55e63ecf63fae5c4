#pragma once

#include "primitives3d/SurfaceLists.h"
#include "primitives3d/compact/PackedIndices.h"
#include "primitives3d/compact/QRTViz3DFace.h"

#include <cstdint>

namespace QRTInternal {

/// A place in the walk over the triangles of a face.
struct TriangleCursor
{
    enum Part : std::uint32_t { Triangles, Fans, Strips };
    Part part = Triangles;
    unsigned list = 0;     ///< the triangle, fan or strip
    unsigned corner = 2;   ///< the last one of the next triangle, in its fan or strip
    std::size_t begin = 0; ///< of the fan or strip, among the indices of its part
};

/// Triangles, fans and strips, whatever holds them. An index times `step` is the place of a vertex's x.
template <class Index>
struct TriangleLists
{
    const Index* triangles = nullptr;
    unsigned triangleCount = 0;
    const Index* fans = nullptr;
    unsigned fanCount = 0;
    const unsigned* fanLengths = nullptr;
    const Index* strips = nullptr;
    unsigned stripCount = 0;
    const unsigned* stripLengths = nullptr;
    unsigned step = 1;

    /// use(i, j, k, number): triangles have the numbers from 1 on, then each fan has one, then each strip.
    template <class Use>
    bool ForEach(Use use) const
    {
        TriangleCursor start;
        return ForEachFrom(start, ~std::size_t{0}, use);
    }

    /// The same for so many of them, from the cursor on. It stays behind the last one.
    template <class Use>
    bool ForEachFrom(TriangleCursor& at, std::size_t count, Use use) const
    {
        if (at.part == TriangleCursor::Triangles) {
            for (; count > 0 && at.list < triangleCount; ++at.list, --count) {
                const Index* const i = triangles + 3 * std::size_t{at.list};
                if (use(i[0] * step, i[1] * step, i[2] * step, static_cast<int>(at.list + 1)))
                    return true;
            }
            if (at.list < triangleCount)
                return false;
            at = {TriangleCursor::Fans};
        }
        const auto walk = [&](const Index* indices, unsigned listCount, const unsigned* lengths, unsigned firstNumber,
                              bool isFan) {
            for (; at.list < listCount; at.begin += lengths[at.list++], at.corner = 2)
                for (const Index* const i = indices + at.begin; at.corner < lengths[at.list]; ++at.corner, --count) {
                    if (count == 0)
                        return false;
                    const unsigned k = at.corner;
                    const unsigned turn = k % 2; // every second triangle of a strip runs backwards
                    const unsigned first = isFan ? 0 : k - 2 + turn;
                    const unsigned second = isFan ? k - 1 : k - 1 - turn;
                    if (use(i[first] * step, i[second] * step, i[k] * step, static_cast<int>(firstNumber + at.list)))
                        return true;
                }
            return false;
        };
        if (at.part == TriangleCursor::Fans) {
            if (walk(fans, fanCount, fanLengths, triangleCount + 1, true))
                return true;
            if (at.list < fanCount)
                return false;
            at = {TriangleCursor::Strips};
        }
        return walk(strips, stripCount, stripLengths, triangleCount + fanCount + 1, false);
    }

    /// Of those that no cursor needs: the first ones, each by itself.
    template <class Use>
    bool UseTriangle(std::size_t triangle, Use use) const
    {
        const Index* const i = triangles + 3 * triangle;
        return use(i[0] * step, i[1] * step, i[2] * step, static_cast<int>(triangle + 1));
    }
};

/// Calls `use` with the lists of a face, in the width of its indices.
template <class Use>
auto WithTriangleLists(QRTViz3DFace& face, Use use)
{
    void *triangles = nullptr, *strips = nullptr, *fans = nullptr;
    unsigned triangleCount = 0, stripCount = 0, fanCount = 0, type = Index32;
    unsigned *stripLengths = nullptr, *fanLengths = nullptr;
    face.Get(triangles, triangleCount, strips, stripCount, stripLengths, fans, fanCount, fanLengths, type, 0);
    const auto call = [&]<class Index>(Index) {
        return use(TriangleLists<Index>{
            static_cast<const Index*>(triangles), triangleCount, static_cast<const Index*>(fans), fanCount, fanLengths,
            static_cast<const Index*>(strips), stripCount, stripLengths, face.IsPacked() ? FloatsOfVertex : 1});
    };
    return type == Index8 ? call(std::uint8_t()) : type == Index16 ? call(std::uint16_t()) : call(std::uint32_t());
}

/// use(i, j, k, number): places of three vertices in the arrays of the vertex buffer, for their points and normals alike.
/// Triangles have the numbers from 1 on, then each fan has one, then each strip. True from it ends the walk, and comes
/// back.
template <class Use>
bool ForEachTriangle(QRTViz3DFace& face, Use use)
{
    return WithTriangleLists(face, [&](const auto& lists) { return lists.ForEach(use); });
}

/// Of what cylinders and pipes answer.
inline TriangleLists<int> GetTriangleLists(const SurfaceLists& lists)
{
    const auto count = [](int value) { return static_cast<unsigned>(value); };
    const auto lengths = [](const int* values) { return reinterpret_cast<const unsigned*>(values); };
    return {lists.triangles,         count(lists.triangleCount), lists.fans,
            count(lists.fanCount),   lengths(lists.fanLengths),  lists.strips,
            count(lists.stripCount), lengths(lists.stripLengths)};
}

/// The same of cylinders and pipes: use(a, b, c, number), with points.
template <class Use>
bool ForEachTriangle(const QRT3DBoundingGP& shape, Use use)
{
    const SurfaceLists lists(const_cast<QRT3DBoundingGP&>(shape)); // reads only
    const float* const points = lists.vertices;
    return points && GetTriangleLists(lists).ForEach([&](unsigned i, unsigned j, unsigned k, int number) {
        return use(points + i, points + j, points + k, number);
    });
}

/// use(i, j, number): numbers of two points. Kind 0 pairs them, 1 is an open line, 2 a closed one. Numbers are those of
/// pairs, from 1 on, and 0 in lines. True from `use` ends the walk, and comes back.
template <class Use>
bool ForEachSegment(int pointCount, int kind, Use use)
{
    const bool arePairs = kind == 0;
    for (int i = 1; i < pointCount; i += arePairs ? 2 : 1)
        if (use(i - 1, i, arePairs ? i / 2 + 1 : 0))
            return true;
    return kind == 2 && pointCount > 1 && use(pointCount - 1, 0, 0);
}

/// use(i, j, k): numbers of points of a 2D polygon. Without groups it is a fan over all of them; else each group is of
/// triangles (4), a strip (5) or a fan (6) of so many indices, which count from 1. True from `use` ends the walk, and comes
/// back.
template <class Use>
bool ForEachTriangleOfPolygon(int pointCount, int groups, const int* types, const int* sizes, const int* indices,
                              Use use)
{
    if (groups <= 0 || !types) {
        for (int i = 2; i < pointCount; ++i)
            if (use(0, i - 1, i))
                return true;
        return false;
    }
    enum Group { Triangles = 4, Strip, Fan };
    for (int group = 0; sizes && indices && group < groups; indices += sizes[group++]) {
        const int type = types[group], step = type == Triangles ? 3 : 1;
        for (int i = 2; Triangles <= type && type <= Fan && i < sizes[group]; i += step)
            if (use(indices[type == Fan ? 0 : i - 2] - 1, indices[i - 1] - 1, indices[i] - 1))
                return true;
    }
    return false;
}

} // namespace QRTInternal
