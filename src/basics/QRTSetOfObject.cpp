/*
 * Keeps untyped pointers in a vector and turns a lack of memory into a plain result instead of an
 * exception. Room is made through Reserve first, so the insertion that follows has its place and
 * cannot throw.
 */
#include "basics/QRTSetOfObject.h"

#include <algorithm>
#include <new>

namespace {

/// False: no memory, and the elements stay where they are.
bool Reserve(std::vector<void*>& elements, std::size_t capacity)
{
    try {
        elements.reserve(capacity);
        return true;
    } catch (const std::bad_alloc&) {
        return false;
    }
}

} // namespace

QRTSetOfObject::QRTSetOfObject(int capacity)
{
    Reserve(_elements, std::max(capacity, 0));
}

QRTSetOfObject::QRTSetOfObject(const QRTSetOfObject& other)
{
    *this = other;
}

QRTSetOfObject& QRTSetOfObject::operator=(const QRTSetOfObject& other)
{
    if (this != &other) {
        Empty();
        // The old elements are gone by now: when there is no memory, the set stays empty.
        if (Reserve(_elements, other._elements.capacity()))
            _elements.assign(other._elements.begin(), other._elements.end());
    }
    return *this;
}

int QRTSetOfObject::IsMember(const void* object) const
{
    const auto found = std::find(_elements.rbegin(), _elements.rend(), object);
    // With 4 elements and the last match at position 2, the difference is 3 and the result 2.
    // Without a match it is 0, which gives -1.
    return static_cast<int>(_elements.rend() - found) - 1;
}

void QRTSetOfObject::operator+=(void* object)
{
    const std::size_t capacity = _elements.capacity();
    if (object && (_elements.size() < capacity || Reserve(_elements, capacity ? capacity + capacity / 2 : 5)))
        _elements.push_back(object);
}

void QRTSetOfObject::operator-=(void* object)
{
    const int position = IsMember(object);
    if (position >= 0)
        _elements.erase(_elements.begin() + position);
}

void QRTSetOfObject::Empty()
{
    // clear() would keep the capacity; the temporary takes the memory along and frees it.
    std::vector<void*>().swap(_elements);
}
