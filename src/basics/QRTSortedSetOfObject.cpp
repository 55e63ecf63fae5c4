/*
 * Keeps the inherited vector ascending: the base class appends a new pointer, and a binary search
 * then finds its place. Every later search relies on that order, so what the comparison looks at
 * must not change while an element is in the set.
 */
#include "basics/QRTSortedSetOfObject.h"

#include <algorithm>
#include <functional>

int QRTSortedSetOfObject::Compare(void* a, void* b) const
{
    if (_compare)
        return _compare(a, b);
    // Unlike <, std::less orders unrelated pointers too.
    return a == b ? 0 : std::less<>()(a, b) ? -1 : 1;
}

void QRTSortedSetOfObject::operator+=(void* object)
{
    const int size = GetSize();
    QRTSetOfObject::operator+=(object);
    if (GetSize() > size)
        Sort();
}

void QRTSortedSetOfObject::Sort()
{
    if (GetSize() < 2)
        return;
    // The last element is searched among the others: for 2 5 9 4 the place is that of 5, and the
    // rotation gives 2 4 5 9.
    const auto last = _elements.end() - 1;
    const auto place =
        std::lower_bound(_elements.begin(), last, *last, [this](void* a, void* b) { return Compare(a, b) < 0; });
    if (place != last && Compare(*place, *last) == 0)
        _elements.pop_back();
    else
        std::rotate(place, last, _elements.end());
}

int QRTSortedSetOfObject::Find(void* object) const
{
    const auto found = std::lower_bound(_elements.begin(), _elements.end(), object,
                                        [this](void* a, void* b) { return Compare(a, b) < 0; });
    return found != _elements.end() && Compare(*found, object) == 0 ? static_cast<int>(found - _elements.begin()) : -1;
}

void QRTSortedSetOfObject::operator-=(void* object)
{
    const int position = Find(object);
    if (position >= 0)
        _elements.erase(_elements.begin() + position);
}
