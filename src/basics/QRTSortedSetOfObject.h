#pragma once

#include "basics/QRTSetOfObject.h"

/// A set of untyped pointers in ascending order, without equal ones: by a comparison, or by address.
class QRTSortedSetOfObject : public QRTSetOfObject
{
public:
    using Comparison = int (*)(void* a, void* b); ///< below 0, 0 or above 0

    explicit QRTSortedSetOfObject(int capacity = 0, Comparison compare = nullptr)
        : QRTSetOfObject(capacity), _compare(compare)
    {}

    void operator+=(void* object); ///< null, and what equals an element, is ignored
    void operator-=(void* object); ///< takes out the element that equals it
    int Find(void* object) const;  ///< the position of the element that equals it, or -1
    void Sort();                   ///< puts the last element in its place among the others, which are in order

private:
    int Compare(void* a, void* b) const;

    Comparison _compare;
};
