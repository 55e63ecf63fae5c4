#pragma once

#include <type_traits>

// Sorts in ascending order of a comparison, or of the values themselves. They can report where every element went:
// permutation[starting position] = new position. There are instances for int, float, double and void*.
//
// A record has m components; records are compared by the first one that differs. The sorts that end in MOpt take
// pointers to records and move only the pointers.

/// Below 0: a comes first, 0: equal.
template <class T>
using QRTVisCompare = int (*)(const T& a, const T& b);
template <class T>
using QRTVisCompareRecords = int (*)(const T* a, const T* b, int m);

/// mode not 0: the permutation holds a number for every element, and permutation[number] = new position.
template <class T>
void QRTVisHeapSort(T* values, int count, std::type_identity_t<QRTVisCompare<T>> compare, int* permutation = nullptr,
                    int mode = 0);
template <class T>
void QRTVisHeapSort(T* values, int count, int* permutation = nullptr, int mode = 0);

/// Sorts records that stand one after another. The permutation counts values: it has m * count entries.
template <class T>
void QRTVisHeapSortM(T* records, int m, int count, std::type_identity_t<QRTVisCompareRecords<T>> compare,
                     int* permutation = nullptr, int mode = 0);
template <class T>
void QRTVisHeapSortM(T* records, int m, int count, int* permutation = nullptr, int mode = 0);

/// mode not 0: the permutation holds a number for every position, and tells the number of the new one in place of it.
/// Fewer than 50 records keep the order of equals.
template <class T>
void QRTVisHeapSortMOpt(T** records, int m, int count, std::type_identity_t<QRTVisCompareRecords<T>> compare,
                        int* permutation = nullptr, int mode = 0);
template <class T>
void QRTVisHeapSortMOpt(T** records, int m, int count, int* permutation = nullptr, int mode = 0);

/// Sorts pointers to records as QRTVisHeapSortMOpt does, but equal records keep their order.
template <class T>
void QRTVisInsertionSortMOpt(T** records, int m, int count, std::type_identity_t<QRTVisCompareRecords<T>> compare,
                             int* permutation = nullptr, int mode = 0);
template <class T>
void QRTVisInsertionSortMOpt(T** records, int m, int count, int* permutation = nullptr, int mode = 0);

/// Compare doubles, and records of doubles: -1, 0 or 1. What is no number equals every other value, and differs in a record.
int QRTVisCompareDoubles(const double& a, const double& b);
int QRTVisCompareDoubleKeys(const double* a, const double* b, int m);

/// Sorts in ascending order. Each entry of `indexes`, which may be null, tells where the value that began there has gone.
void QRTVisSortWithIndexes(double* values, int count, int* indexes);

/// Sorts pointers to records. The permutation tells the other way round: permutation[new position] = starting position. With a
/// mode other than 0 it holds a number for every record, which goes where the record goes. Not for doubles.
template <class T>
void QRTVisIntroSortMOpt(T** records, int m, int count, std::type_identity_t<QRTVisCompareRecords<T>> compare,
                         int* permutation = nullptr, int mode = 0);
template <class T>
void QRTVisIntroSortMOpt(T** records, int m, int count, int* permutation = nullptr, int mode = 0);
