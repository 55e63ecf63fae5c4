/*
 * Fills contours with triangles and returns them through C pointers as a single group of indices,
 * with points that the filling added put behind the given ones. The results come from malloc, and
 * a group count of 0 means that there are none.
 */
#include "shared/Tessellation.h"

#include <cstdlib>
#include <cstring>

using namespace QRTInternal;

// The entry that fills polygons and letters. It is compiled into every driver, and into a library of its own for
// programs that draw without one.

namespace {

template <class T>
T* MakeArray(const T* values, std::size_t count)
{
    T* const array = static_cast<T*>(std::malloc(count * sizeof(T)));
    if (array)
        std::memcpy(array, values, count * sizeof(T));
    return array;
}

} // namespace

extern "C" void Driver_Tesselation(float** points, std::int32_t contours, const std::int32_t* sizes,
                                   std::int32_t* groupCount, std::int32_t** groupSizes, std::int32_t** groupTypes,
                                   std::int32_t** indices, std::int64_t* counter, std::int32_t option)
{
    constexpr std::int32_t Polygons = 0, Triangles = 4;
    const FillRule rule = option == Polygons ? FillRule::Odd : FillRule::NonZero;
    const TriangulatedContours filled = FillContours(*points, contours, sizes, rule);

    // Counts points, each of two floats. Contours of 4 and 3 points give 7, and the counter starts
    // at 8; sizes below 0 add nothing.
    std::size_t given = 0;
    for (int i = 0; i < contours; ++i)
        given += sizes[i] > 0 ? sizes[i] : 0;
    *groupCount = 0;
    *groupSizes = *groupTypes = *indices = nullptr;
    *counter = static_cast<std::int64_t>(given) + 1;
    if (filled.vertices.empty())
        return;

    const std::size_t added = filled.newPoints.size();
    if (added) {
        // The caller's array must come from malloc, as it may move here. With 7 given points and 2
        // added ones, `added` is 4 and the array gets 18 floats. On failure the old array stays
        // valid and the group count stays 0.
        void* const longer = std::realloc(*points, (2 * given + added) * sizeof(float));
        if (!longer)
            return;
        *points = static_cast<float*>(longer);
        // Behind the given points, so that those keep their places.
        std::memcpy(*points + 2 * given, filled.newPoints.data(), added * sizeof(float));
        *counter += static_cast<std::int64_t>(added / 2);
    }
    const std::int32_t size = static_cast<std::int32_t>(filled.vertices.size());
    *groupSizes = MakeArray(&size, 1);
    *groupTypes = MakeArray(&Triangles, 1);
    *indices = MakeArray(filled.vertices.data(), filled.vertices.size());
    if (*groupSizes && *groupTypes && *indices) {
        *groupCount = 1;
        return;
    }
    for (std::int32_t** const array : {groupSizes, groupTypes, indices}) { // all of it, or nothing
        std::free(*array);
        *array = nullptr;
    }
}
