/*
 * Sorts records of `m` components in lexicographic order, finds a record by bisection and
 * collapses neighbours that match within a tolerance. Records either lie side by side in one array
 * or are reached through an array of pointers, in which case only the pointers move. Sorting comes
 * first: the search needs its order, and the strips expect equal records to be neighbours. A sort
 * writes a permutation from old to new places, and the strip after it rewrites the same
 * permutation to lead to the records that are left.
 */
#include "basics/QRTVisMultipleSort.h"

#include "basics/SortSteps.h"

#include <algorithm>
#include <numeric>
#include <vector>

using namespace QRTInternal;

namespace {

/// The partitions decide the order of equal records. That counts for short arrays, such as lists of picked paths, which never
/// use up their budget. A long range that partitions badly does, and is merged: equals then keep their order.
constexpr int PartitionBudget = 500;
constexpr int ShortRange = 500;

/// What a partition costs that leaves so many records on its larger side.
constexpr int CostOf(int recordCount, int larger)
{
    // Half of 3200 records on each side costs 1. More than 3100 on one side costs 31, so 17 such
    // partitions in a row use up a budget of 500.
    return recordCount > ShortRange && larger > recordCount - recordCount / 32 ? PartitionBudget / 16 : 1;
}

template <class T>
bool Matches(T a, T b, T tolerance)
{
    using Wide = std::conditional_t<std::is_integral_v<T>, std::int64_t, T>;
    // The difference of two ints may not fit an int, so it is taken in 64 bits. Both bounds belong
    // to the range: tolerance 0 means equal. A NaN matches nothing.
    const Wide difference = Wide{a} - Wide{b};
    return -Wide{tolerance} <= difference && difference <= Wide{tolerance};
}

template <class T>
bool MatchesAll(const T* a, const T* b, int m, T tolerance)
{
    return std::equal(a, a + m, b, [=](T x, T y) { return Matches(x, y, tolerance); });
}

/// The order of records by all components, equals as they stand. Where most records are in order already, as in a mesh
/// that was built row by row, merging is fast.
template <class T, class GetRecord>
std::vector<int> OrderByMerging(int count, int m, GetRecord getRecord)
{
    struct Key
    {
        T value; // the first component, at hand
        int record;
    };
    std::vector<Key> keys;
    keys.reserve(count);
    for (int i = 0; i < count; ++i)
        keys.push_back({*getRecord(i), i});
    std::stable_sort(keys.begin(), keys.end(), [&](const Key& a, const Key& b) {
        // Most comparisons end here without a look at the records. Only equal first components
        // lead to the rest of the record, which does not exist when m is 1.
        if (a.value != b.value || m == 1)
            return a.value < b.value;
        return QRTVisCompareComponents(getRecord(a.record) + 1, getRecord(b.record) + 1, m - 1) < 0;
    });
    std::vector<int> order;
    order.reserve(count);
    for (const Key& key : keys)
        order.push_back(key.record);
    return order;
}

// Puts record order[i] at place i: 30 10 20 with the order 1 2 0 becomes 10 20 30. It needs a
// copy, because a record may be overwritten before its turn to be read.
template <class T>
void Reorder(T* values, int m, const std::vector<int>& order)
{
    const std::vector<T> before(values, values + order.size() * m);
    for (const int from : order)
        values = std::copy_n(&before[std::size_t(from) * m], m, values);
}

template <class T>
void Merge(const SortedRecords<T>& records, int count)
{
    // The order counts from the start of these records, so a caller that merges a part of a range
    // passes From(first) and the length of that part.
    const std::vector<int> order = OrderByMerging<T>(count, records.m, [&](int i) { return records[i]; });
    Reorder(records.values, records.m, order);
    if (records.companions)
        Reorder(records.companions, 1, order);
}

template <class T>
void Merge(const SortedPointers<T>& pointers, int count)
{
    const std::vector<int> order = OrderByMerging<T>(count, pointers.m, [&](int i) { return pointers.records[i]; });
    Reorder(pointers.records, 1, order);
    Reorder(pointers.companions, 1, order);
}

/// Partitions would leave such records where they are.
template <class T>
bool AreInOrder(const SortedRecords<T>& records, int first, int last)
{
    // Comparing neighbours is enough, and the first component that differs decides. With the first
    // record as pivot, a range that is already sorted would otherwise split off one record at a
    // time.
    while (++first < last) {
        const T *a = records[first - 1], *b = records[first];
        const T* const end = a + records.m;
        while (a != end && *a == *b)
            ++a, ++b;
        if (a != end && !(*a < *b))
            return false;
    }
    return true;
}

/// Moves the records of [first, last) that `belongs` tells behind position `end`, and returns the last one's position.
template <class Records, class Test>
int Gather(const Records& records, int end, int first, int last, Test belongs)
{
    // `end` is the place of the last record gathered so far. A swap sends back a record that was
    // already tested and does not belong, so nothing is skipped.
    for (int i = first; i < last; ++i)
        if (belongs(i))
            records.Swap(i, ++end);
    return end;
}

/// The first record is the pivot: the smaller ones go before it. Returns its place.
template <class T>
int PartitionAtFirst(const SortedRecords<T>& records, int first, int last, int component)
{
    const T pivot = records[first][component];
    // The pivot waits at `first` meanwhile. 5 8 3 9 1 becomes 5 3 1 9 8 with boundary 2, and the
    // swap then gives 1 3 5 9 8. With no smaller record the boundary is `first`, and the pivot
    // stays.
    const int boundary = Gather(records, first, first + 1, last, [&](int i) { return records[i][component] < pivot; });
    records.Swap(first, boundary);
    return boundary;
}

/// Sorts records that agree in all components before `component`.
template <class T>
void SortRecords(const SortedRecords<T>& records, int first, int last, int component, int budget)
{
    while (last - first > 1 && !AreInOrder(records, first, last)) {
        // Too many partitions, or a few very uneven ones, lead here. Merging bounds the time that
        // is left and also the depth of the recursion, since every partition costs at least 1.
        if (budget <= 0) {
            Merge(records.From(first), last - first);
            return;
        }
        const int pivot = PartitionAtFirst(records, first, last, component);

        // Gathering the equal ones makes three parts: smaller up to `pivot`, equal from `pivot` to
        // `lastEqual`, greater behind. Only the equal part goes on to the next component; the
        // other two still have to be sorted by this one.
        const T value = records[pivot][component];
        const int lastEqual =
            Gather(records, pivot, pivot + 1, last, [&](int i) { return records[i][component] == value; });
        budget -= CostOf(last - first, std::max(pivot - first, last - lastEqual));
        // The budget is passed by value: what one part spends is not taken from the others.
        SortRecords(records, first, pivot, component, budget);
        if (component < records.m - 1)
            SortRecords(records, pivot, lastEqual + 1, component + 1, budget);
        // The greater part is left to the loop, which saves a recursion.
        first = lastEqual + 1;
    }
}

template <class T>
void SortValues(const SortedRecords<T>& values, int first, int last, int budget)
{
    while (last - first > 1 && !AreInOrder(values, first, last)) {
        if (budget <= 0) {
            Merge(values.From(first), last - first);
            return;
        }
        // Values equal to the pivot stay on its right and are not gathered. A run of them ends at
        // the order test above, as equal neighbours count as sorted.
        const int pivot = PartitionAtFirst(values, first, last, 0);
        budget -= CostOf(last - first, std::max(pivot - first, last - pivot));
        SortValues(values, first, pivot, budget);
        first = pivot + 1;
    }
}

/// The first record, or of a long range the median of the first, the middle and the last one.
template <class T>
int ChoosePivot(const SortedPointers<T>& elements, int first, int last, int component)
{
    constexpr int LongRange = 100;
    if (last - first < LongRange)
        return first;
    const auto value = [&](int i) { return elements.records[i][component]; };
    const int middle = first + (last - first) / 2;
    const bool inOrder = value(first) <= value(middle);
    const int smaller = inOrder ? first : middle;
    const int greater = inOrder ? middle : first;
    // For 7, 3 and 5 as first, middle and last value, `smaller` is the middle, `greater` the
    // first, and 5 lies between them: the last one is taken. Were the last value 9, it would be
    // the first one, 7.
    return value(last) < value(smaller) ? smaller : value(last) > value(greater) ? greater : last;
}

/// Here `last` is the last record.
template <class T>
void SortPointersByComponent(const SortedPointers<T>& elements, int first, int last, int component, int budget)
{
    // Records that reach this point with no component left are equal throughout, which ends the
    // recursion.
    const auto value = [&](int i) { return elements.records[i][component]; };
    if (component >= elements.m)
        return;
    while (first < last) {
        if (budget <= 0) {
            Merge(elements.From(first), last - first + 1);
            return;
        }
        // The pivot waits at the end, out of the way of the loop below.
        elements.Swap(ChoosePivot(elements, first, last, component), last);
        const T pivot = value(last);
        int boundary = last;
        // A record that is not smaller goes to the back, and `i` stays, because the one that came
        // in its place is untested. 4 9 2 4 with the last as pivot becomes 2 9 4 4 with boundary
        // 1. The swap then gives 2 4 4 9, and the gathering finds both 4s at 1 and 2.
        for (int i = first; i < boundary;) {
            if (value(i) < pivot)
                ++i;
            else
                elements.Swap(i, --boundary);
        }
        elements.Swap(boundary, last);
        const int lastEqual =
            Gather(elements, boundary, boundary + 1, last + 1, [&](int i) { return value(i) == pivot; });
        budget -= CostOf(last - first, std::max(boundary - first, last - lastEqual));
        SortPointersByComponent(elements, first, boundary - 1, component, budget);
        SortPointersByComponent(elements, boundary, lastEqual, component + 1, budget);
        first = lastEqual + 1;
    }
}

/// Sorts with `sort`, which takes the records, and tells where every value went.
template <class T, class Sort>
void SortAndReport(T* values, int m, int recordCount, int* permutation, Sort sort)
{
    // Without a permutation there are no starts, the sort has no companions to move, and the loop
    // below does nothing.
    std::vector<int> starts = Positions(permutation ? recordCount : 0);
    sort(SortedRecords<T>{values, m, permutation ? starts.data() : nullptr});
    // The permutation counts single values. With m = 2, a record that came from place 2 and now
    // stands at 0 gives permutation[4] = 0 and permutation[5] = 1.
    for (int i = 0; i < static_cast<int>(starts.size()); ++i)
        for (int k = 0; k < m; ++k)
            permutation[starts[i] * m + k] = i * m + k;
}

} // namespace

template <class T>
void SingleSort(T* values, int count, int* permutation)
{
    if (values && count > 0)
        SortAndReport(values, 1, count, permutation,
                      [=](const SortedRecords<T>& records) { SortValues(records, 0, count, PartitionBudget); });
}

template <class T>
void MultipleSort(T* values, int m, int size, int* permutation)
{
    // Values behind the last whole record are not sorted: of 7 values with m = 3, the seventh
    // stays. Even when size is below m, one record is reported, so the permutation needs room for
    // m numbers.
    if (values && m > 0 && size > 0)
        SortAndReport(values, m, std::max(size / m, 1), permutation,
                      [=](const SortedRecords<T>& records) { SortRecords(records, 0, size / m, 0, PartitionBudget); });
}

template <class T>
void MultipleSortOpt(T** records, int m, int count, int* permutation)
{
    // Unlike the other sorts, this one requires a permutation, and it counts records, not values.
    if (!records || !permutation || count < 1)
        return;
    std::vector<int> starts = Positions(count);
    if (m > 0)
        SortPointersByComponent<T>({records, m, QRTVisCompareComponents<T>, starts.data()}, 0, count - 1, 0,
                                   PartitionBudget);
    for (int i = 0; i < count; ++i)
        permutation[starts[i]] = i;
}

// type_identity_t lets the array alone decide T, so that a double literal can be the tolerance for
// floats.
template <class T>
int SingleSearch(const T* values, int count, std::type_identity_t<T> value, std::type_identity_t<T> tolerance)
{
    return MultipleSearch(values, 1, count, &value, tolerance);
}

template <class T>
int MultipleSearch(const T* values, int m, int size, const std::type_identity_t<T>* record,
                   std::type_identity_t<T> tolerance)
{
    if (!values || m < 1 || size < m)
        return -1;
    int first = 0, last = size / m;
    // Ends when the middle repeats. If all of 5 records are smaller, it goes 2, 3, 4, 4. The
    // result is the index of the record's first value. Among several matches it is the one met
    // first, not necessarily the lowest.
    for (int middle = last / 2, before = -1; middle != before;) {
        const T* const candidate = values + std::ptrdiff_t{middle} * m;
        if (MatchesAll(record, candidate, m, tolerance))
            return middle * m;
        (QRTVisCompareComponents(candidate, record, m) > 0 ? last : first) = middle;
        before = std::exchange(middle, (first + last) / 2);
    }
    return -1;
}

template <class T>
void SingleStrip(T* values, int* count, int* permutation, std::type_identity_t<T> tolerance)
{
    MultipleStrip(values, 1, count, permutation, tolerance);
}

template <class T>
void MultipleStrip(T* values, int m, int* size, int* permutation, std::type_identity_t<T> tolerance)
{
    if (!values || !size || m < 1 || *size < m)
        return;
    const int recordCount = *size / m;
    // A single record gets its permutation here, whatever it held before. With more records it
    // must come filled from the sort.
    if (permutation && recordCount == 1)
        std::iota(permutation, permutation + m, 0);
    // A record goes when its neighbour, as it was before the strip, matches it.
    std::vector<int> places(recordCount);
    // All places are settled before anything is copied, since copying would overwrite neighbours
    // still to be compared. Matches therefore chain: with tolerance 1, 1 2 3 5 has the places 0 0
    // 0 1 and becomes 1 5.
    int last = 0;
    for (int i = 1; i < recordCount; ++i) {
        const T* const record = values + std::ptrdiff_t{i} * m;
        if (!MatchesAll(record - m, record, m, tolerance))
            ++last;
        places[i] = last;
    }
    // Only the first record of each group is copied. Its place is never behind its old one, so no
    // record is overwritten before it has been read.
    for (int i = 1; i < recordCount; ++i)
        if (places[i] != places[i - 1])
            std::copy_n(values + std::ptrdiff_t{i} * m, m, values + std::ptrdiff_t{places[i]} * m);
    // The record part of the number is replaced and the component kept: with m = 2, 5 is component
    // 1 of record 2, and if that went to place 1, the result is 3.
    if (permutation)
        for (int i = 0; i < recordCount * m; ++i)
            permutation[i] = places[permutation[i] / m] * m + permutation[i] % m;
    *size = (last + 1) * m;
}

template <class T>
void MultipleStripOpt(T** records, int m, int* count, int* permutation, std::type_identity_t<T> tolerance)
{
    if (!records || !count || *count < 1)
        return;
    std::vector<int> groups(*count);
    int last = 0;
    for (int i = 1; i < *count; ++i) {
        // Here the comparison is with the last record kept, so matches do not chain: with
        // tolerance 1, 1 2 3 5 keeps 1, 3 and 5. Pointers to dropped records are overwritten, so
        // whoever owns the records needs another way to reach them.
        if (!MatchesAll(records[i], records[last], m, tolerance))
            records[++last] = records[i];
        groups[i] = last;
    }
    if (permutation)
        for (int i = 0; i < *count; ++i)
            permutation[i] = groups[permutation[i]];
    *count = last + 1;
}

// The templates are defined in this source, so other sources can link only to the types
// instantiated below. A new element type needs its own line.
#define QRTInstantiateMultipleSort(T)                                                                                  \
    template void SingleSort(T*, int, int*);                                                                           \
    template int SingleSearch(const T*, int, T, T);                                                                    \
    template void SingleStrip(T*, int*, int*, T);                                                                      \
    template void MultipleSort(T*, int, int, int*);                                                                    \
    template int MultipleSearch(const T*, int, int, const T*, T);                                                      \
    template void MultipleStrip(T*, int, int*, int*, T);                                                               \
    template void MultipleSortOpt(T**, int, int, int*);                                                                \
    template void MultipleStripOpt(T**, int, int*, int*, T)

QRTInstantiateMultipleSort(int);
QRTInstantiateMultipleSort(float);
