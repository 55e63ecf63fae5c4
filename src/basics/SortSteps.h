#pragma once

#include "basics/QRTVisSort.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <numeric>
#include <utility>
#include <vector>

namespace QRTInternal {

// What the sorts of this folder share. Each one works on elements that it compares and swaps by position; companions, an
// array of ints or null, go where the elements go.

inline std::vector<int> Positions(int count)
{
    std::vector<int> positions(count);
    std::iota(positions.begin(), positions.end(), 0);
    return positions;
}

template <class T>
int QRTVisCompareValues(const T& a, const T& b)
{
    if constexpr (std::is_pointer_v<T>)
        return QRTVisCompareValues(reinterpret_cast<std::uintptr_t>(a), reinterpret_cast<std::uintptr_t>(b));
    else
        return (a > b) - (a < b);
}

/// By the first component that differs. One that is not a number differs from everything, and comes last.
template <class T>
int QRTVisCompareComponents(const T* a, const T* b, int m)
{
    const T* const end = a + m;
    while (a != end && *a == *b)
        ++a, ++b;
    if (a == end)
        return 0;
    return QRTVisCompareValues(*a, *b) < 0 ? -1 : 1;
}

/// Pointers to records.
template <class T>
struct SortedPointers
{
    T** records;
    int m;
    QRTVisCompareRecords<T> compare;
    int* companions;

    int Compare(int i, int j) const { return compare(records[i], records[j], m); }
    void Swap(int i, int j) const
    {
        std::swap(records[i], records[j]);
        if (companions)
            std::swap(companions[i], companions[j]);
    }
    SortedPointers From(int first) const
    {
        return {records + first, m, compare, companions ? companions + first : nullptr};
    }
};

/// Records that stand one after another, and plain values, which have one component.
template <class T>
struct SortedRecords
{
    T* values;
    int m;
    int* companions;

    T* operator[](int i) const { return values + std::ptrdiff_t{i} * m; }
    void Swap(int i, int j) const
    {
        if (i == j)
            return;
        std::swap_ranges((*this)[i], (*this)[i] + m, (*this)[j]);
        if (companions)
            std::swap(companions[i], companions[j]);
    }
    SortedRecords From(int first) const { return {(*this)[first], m, companions ? companions + first : nullptr}; }
};

} // namespace QRTInternal
