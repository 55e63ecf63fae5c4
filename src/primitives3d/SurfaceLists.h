/*
 * Borrows the vertex, normal and index lists of a surface for the length of a scope, and searches
 * their indices. The destructor hands back the same variables that the constructor had filled, so
 * callers must not point them elsewhere. The surface has to outlive the object.
 */
#pragma once

#include "primitives3d/QRT3DBoundingGP.h"

namespace QRTInternal {

/// What QRT3DBoundingGP::Get answers, given back at the end of the scope.
class SurfaceLists
{
public:
    explicit SurfaceLists(QRT3DBoundingGP& surface) : _surface(surface)
    {
        surface.Get(&_allocated, &vertices, &vertexFloats, &normals, &normalFloats, &triangles, &triangleCount, &strips,
                    &stripCount, &stripLengths, &fans, &fanCount, &fanLengths);
    }
    // A copy would give the same lists back twice.
    SurfaceLists(const SurfaceLists&) = delete;
    SurfaceLists& operator=(const SurfaceLists&) = delete;
    ~SurfaceLists()
    {
        _surface.Clear(&_allocated, &vertices, &vertexFloats, &normals, &normalFloats, &triangles, &triangleCount,
                       &strips, &stripCount, &stripLengths, &fans, &fanCount, &fanLengths);
    }

    /// Calls `visit` with each index, those of triangles first, until it answers true. False: it never did.
    template <class Visit>
    bool FindIndex(Visit visit) const
    {
        // Each list is searched with a copy of the visitor, so what it counts in itself does not
        // carry over to the next.
        const auto findIn = [&](const int* indices, int count) {
            return std::find_if(indices, indices + count, visit) != indices + count;
        };
        // Strips and fans have as many indices as their lengths add up to: strips of 4 and 5 make
        // 9.
        return findIn(triangles, 3 * triangleCount) || findIn(strips, Sum(stripLengths, stripCount)) ||
               findIn(fans, Sum(fanLengths, fanCount));
    }

    float *vertices = nullptr, *normals = nullptr;
    int vertexFloats = 0, normalFloats = 0;
    int *triangles = nullptr, *strips = nullptr, *stripLengths = nullptr, *fans = nullptr, *fanLengths = nullptr;
    int triangleCount = 0, stripCount = 0, fanCount = 0;

private:
    static int Sum(const int* lengths, int count)
    {
        int sum = 0;
        for (int i = 0; i < count; ++i)
            sum += lengths[i];
        return sum;
    }

    QRT3DBoundingGP& _surface;
    int _allocated = 0;
};

} // namespace QRTInternal
