/*
 * Wraps a vector of pointers with int positions, which it does not check; removing elements never
 * touches what they point to.
 */
#pragma once

#include <algorithm>
#include <vector>

/// A growing array of pointers, which it does not own.
template <class T>
class QRTVizPtrList
{
public:
    int Size() const { return static_cast<int>(_elements.size()); }
    T*& operator[](int i) { return _elements[i]; }
    T* operator[](int i) const { return _elements[i]; }
    void Append(T* element) { _elements.push_back(element); }
    // Shifts all elements by one, so positions that callers remember no longer fit.
    void InsertFirst(T* element) { _elements.insert(_elements.begin(), element); }
    void Remove(int position) { _elements.erase(_elements.begin() + position); } ///< later ones move up
    bool Contains(const T* element) const { return std::ranges::find(_elements, element) != _elements.end(); }
    void RemoveAll() { _elements.clear(); }

    // Adding or removing elements may invalidate these iterators, so don't change the list while
    // looping.
    auto begin() const { return _elements.begin(); }
    auto end() const { return _elements.end(); }

private:
    std::vector<T*> _elements;
};
