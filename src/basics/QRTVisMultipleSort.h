#pragma once

#include <type_traits>

// What welds equal values: sort them, then strip those that lie within a tolerance of each other. There are instances
// for int and float.
//
// The "Single" functions take values; the "Multiple" ones records of m components that stand one after another, where
// sizes, positions and permutations count values (a multiple of m); those that end in Opt take pointers to records.
//
// A permutation has an entry for everything that is sorted. After the sort it tells the new position of each, after the
// strip the position of the value that stayed for it.

template <class T>
void SingleSort(T* values, int count, int* permutation);
template <class T>
int SingleSearch(const T* values, int count, std::type_identity_t<T> value,
                 std::type_identity_t<T> tolerance); ///< -1: none
template <class T>
void SingleStrip(T* values, int* count, int* permutation, std::type_identity_t<T> tolerance);

template <class T>
void MultipleSort(T* values, int m, int size, int* permutation);
template <class T>
int MultipleSearch(const T* values, int m, int size, const std::type_identity_t<T>* record,
                   std::type_identity_t<T> tolerance);
template <class T>
void MultipleStrip(T* values, int m, int* size, int* permutation, std::type_identity_t<T> tolerance);

template <class T>
void MultipleSortOpt(T** records, int m, int count, int* permutation); ///< nothing without a permutation
/// Compares with the first record that stayed, where the other strips compare neighbours.
template <class T>
void MultipleStripOpt(T** records, int m, int* count, int* permutation, std::type_identity_t<T> tolerance);
