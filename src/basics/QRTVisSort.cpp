#include "basics/QRTVisSort.h"

#include "basics/SortSteps.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <numeric>
#include <vector>

using namespace QRTInternal;

namespace {

/// The greatest element stands at the top, position 0; the children of i are 2i + 1 and 2i + 2.
template <class Elements>
void SiftDown(const Elements& elements, int top, int count)
{
    for (int largest = top;; top = largest) {
        const std::int64_t left = std::int64_t{2} * top + 1;
        for (std::int64_t child = left; child < std::min<std::int64_t>(left + 2, count); ++child)
            if (elements.Compare(static_cast<int>(child), largest) > 0)
                largest = static_cast<int>(child);
        if (largest == top)
            return;
        elements.Swap(top, largest);
    }
}

template <class Elements>
void HeapSort(const Elements& elements, int count)
{
    for (int i = count / 2 - 1; i >= 0; --i)
        SiftDown(elements, i, count);
    for (int last = count - 1; last > 0; --last) {
        elements.Swap(0, last);
        SiftDown(elements, 0, last);
    }
}

template <class T>
void InsertionSort(const SortedPointers<T>& elements, int count)
{
    for (int i = 1; i < count; ++i) {
        T* const record = elements.records[i];
        int j = i;
        while (j > 0 && elements.compare(elements.records[j - 1], record, elements.m) > 0)
            --j;
        std::rotate(elements.records + j, elements.records + i, elements.records + i + 1);
        if (elements.companions)
            std::rotate(elements.companions + j, elements.companions + i, elements.companions + i + 1);
    }
}

/// A few are sorted by insertion, which is faster for them.
template <class T>
void SortPointers(const SortedPointers<T>& elements, int count)
{
    constexpr int Few = 50;
    if (count < Few)
        InsertionSort(elements, count);
    else
        HeapSort(elements, count);
}

template <class T>
struct ComparedValues : SortedRecords<T>
{
    QRTVisCompare<T> compare;
    int Compare(int i, int j) const { return compare(this->values[i], this->values[j]); }
};

template <class T>
struct ComparedRecords : SortedRecords<T>
{
    QRTVisCompareRecords<T> compare;
    int Compare(int i, int j) const { return compare((*this)[i], (*this)[j], this->m); }
};

/// Values and records tell the new position of every value, or of the caller's number of it.
template <class Elements>
void SortAndReport(Elements elements, int count, int* permutation, int mode)
{
    if (!permutation) {
        HeapSort(elements, count);
        return;
    }
    std::vector<int> starts = Positions(count);
    elements.companions = starts.data();
    HeapSort(elements, count);

    const int m = elements.m;
    const std::vector<int> numbers =
        mode ? std::vector<int>(permutation, permutation + count * m) : Positions(count * m);
    for (int i = 0; i < count; ++i)
        for (int k = 0; k < m; ++k)
            permutation[numbers[starts[i] * m + k]] = i * m + k;
}

/// Pointers tell the new position of every record, or the caller's number of that position.
template <class T, class Sort>
void SortAndReport(SortedPointers<T> elements, int count, int* permutation, int mode, Sort sort)
{
    if (!permutation) {
        sort(elements, count);
        return;
    }
    std::vector<int> starts = Positions(count);
    const std::vector<int> numbers = mode ? std::vector<int>(permutation, permutation + count) : starts;
    elements.companions = starts.data();
    sort(elements, count);
    for (int i = 0; i < count; ++i)
        permutation[starts[i]] = numbers[i];
}

template <class T>
void IntroSort(SortedPointers<T> elements, int count, int depth)
{
    while (depth > 0 && count > 0) {
        const int pivot = count - 1;
        elements.Swap(0, pivot);
        --depth;
        int boundary = pivot;
        for (int i = 0; i < boundary;) {
            if (elements.Compare(i, pivot) >= 0)
                elements.Swap(i, --boundary);
            else
                ++i;
        }
        elements.Swap(boundary, pivot);
        IntroSort(elements.From(boundary), count - boundary, depth);
        count = boundary;
    }
    SortPointers(elements, count);
}

} // namespace

template <class T>
void QRTVisHeapSort(T* values, int count, std::type_identity_t<QRTVisCompare<T>> compare, int* permutation, int mode)
{
    if (values && compare && count > 0)
        SortAndReport(ComparedValues<T>{{values, 1, nullptr}, compare}, count, permutation, mode);
}

template <class T>
void QRTVisHeapSort(T* values, int count, int* permutation, int mode)
{
    QRTVisHeapSort(values, count, QRTVisCompareValues<T>, permutation, mode);
}

template <class T>
void QRTVisHeapSortM(T* records, int m, int count, std::type_identity_t<QRTVisCompareRecords<T>> compare,
                     int* permutation, int mode)
{
    if (records && compare && m > 0 && count > 0)
        SortAndReport(ComparedRecords<T>{{records, m, nullptr}, compare}, count, permutation, mode);
}

template <class T>
void QRTVisHeapSortM(T* records, int m, int count, int* permutation, int mode)
{
    QRTVisHeapSortM(records, m, count, QRTVisCompareComponents<T>, permutation, mode);
}

template <class T>
void QRTVisHeapSortMOpt(T** records, int m, int count, std::type_identity_t<QRTVisCompareRecords<T>> compare,
                        int* permutation, int mode)
{
    if (records && compare && count > 0)
        SortAndReport<T>({records, m, compare, nullptr}, count, permutation, mode, SortPointers<T>);
}

template <class T>
void QRTVisHeapSortMOpt(T** records, int m, int count, int* permutation, int mode)
{
    QRTVisHeapSortMOpt(records, m, count, QRTVisCompareComponents<T>, permutation, mode);
}

template <class T>
void QRTVisInsertionSortMOpt(T** records, int m, int count, std::type_identity_t<QRTVisCompareRecords<T>> compare,
                             int* permutation, int mode)
{
    if (records && compare && count > 0)
        SortAndReport<T>({records, m, compare, nullptr}, count, permutation, mode, InsertionSort<T>);
}

template <class T>
void QRTVisInsertionSortMOpt(T** records, int m, int count, int* permutation, int mode)
{
    QRTVisInsertionSortMOpt(records, m, count, QRTVisCompareComponents<T>, permutation, mode);
}

template <class T>
void QRTVisIntroSortMOpt(T** records, int m, int count, std::type_identity_t<QRTVisCompareRecords<T>> compare,
                         int* permutation, int mode)
{
    if (!records || !compare || m == 0 || count < 1)
        return;
    if (permutation && !mode)
        std::iota(permutation, permutation + count, 0);
    IntroSort<T>({records, m, compare, permutation}, count, 2 * static_cast<int>(std::log(count)));
}

template <class T>
void QRTVisIntroSortMOpt(T** records, int m, int count, int* permutation, int mode)
{
    QRTVisIntroSortMOpt(records, m, count, QRTVisCompareComponents<T>, permutation, mode);
}

int QRTVisCompareDoubles(const double& a, const double& b)
{
    return QRTVisCompareValues(a, b);
}

int QRTVisCompareDoubleKeys(const double* a, const double* b, int m)
{
    return QRTVisCompareComponents(a, b, m);
}

void QRTVisSortWithIndexes(double* values, int count, int* indexes)
{
    QRTVisHeapSort(values, count, indexes);
}

#define QRTInstantiateSorts(T)                                                                                         \
    template void QRTVisHeapSort(T*, int, QRTVisCompare<T>, int*, int);                                                \
    template void QRTVisHeapSort(T*, int, int*, int);                                                                  \
    template void QRTVisHeapSortM(T*, int, int, QRTVisCompareRecords<T>, int*, int);                                   \
    template void QRTVisHeapSortM(T*, int, int, int*, int);                                                            \
    template void QRTVisHeapSortMOpt(T**, int, int, QRTVisCompareRecords<T>, int*, int);                               \
    template void QRTVisHeapSortMOpt(T**, int, int, int*, int);                                                        \
    template void QRTVisInsertionSortMOpt(T**, int, int, QRTVisCompareRecords<T>, int*, int);                          \
    template void QRTVisInsertionSortMOpt(T**, int, int, int*, int)

#define QRTInstantiateIntroSort(T)                                                                                     \
    template void QRTVisIntroSortMOpt(T**, int, int, QRTVisCompareRecords<T>, int*, int);                              \
    template void QRTVisIntroSortMOpt(T**, int, int, int*, int)

QRTInstantiateSorts(int);
QRTInstantiateSorts(float);
QRTInstantiateSorts(double);
QRTInstantiateSorts(void*);
QRTInstantiateIntroSort(int);
QRTInstantiateIntroSort(float);
QRTInstantiateIntroSort(void*);
