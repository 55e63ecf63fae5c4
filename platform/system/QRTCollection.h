#pragma once

#include "system/QRTString.h"
#include "system/QRTUnicodeString.h"

#include <algorithm>
#include <cassert>
#include <vector>

/// A list of values, whose positions count from 1.
template <class T>
class QRTCollection
{
public:
    void Append(const T& value) { _values.push_back(value); } ///< also takes null pointers
    void Append(const QRTCollection& other)
    {
        const std::size_t count = other._values.size(); // it may be this collection itself
        _values.reserve(_values.size() + count);
        for (std::size_t i = 0; i < count; ++i)
            _values.push_back(other._values[i]);
    }
    int Size() const { return static_cast<int>(_values.size()); }

    T& operator[](int position) ///< the position must be from 1 to the size
    {
        assert(position >= 1 && position <= Size());
        return _values[position - 1];
    }
    const T& operator[](int position) const { return const_cast<QRTCollection&>(*this)[position]; }

    int Locate(const T& value, int from = 1) const ///< the position; 0: the value isn't there
    {
        for (int position = std::max(from, 1); position <= Size(); ++position)
            if (_values[position - 1] == value)
                return position;
        return 0;
    }
    void RemovePosition(int position) ///< the ones behind it move up
    {
        assert(position >= 1 && position <= Size());
        _values.erase(_values.begin() + (position - 1));
    }
    void RemoveAll() { _values.clear(); }
    void RemoveDuplicates() ///< of equal values the first one stays
    {
        std::vector<T> kept;
        for (const T& value : _values)
            if (std::find(kept.begin(), kept.end(), value) == kept.end())
                kept.push_back(value);
        _values = std::move(kept);
    }
    void Sort() { std::sort(_values.begin(), _values.end()); } ///< ascending

    T* begin() { return _values.data(); }
    T* end() { return _values.data() + _values.size(); }
    const T* begin() const { return _values.data(); }
    const T* end() const { return _values.data() + _values.size(); }
    bool operator==(const QRTCollection&) const = default;

private:
    std::vector<T> _values;
};

using QRTRawCollPV = QRTCollection<void*>; // owns nothing
using QRTRawCollint = QRTCollection<int>;
using QRTListValQRTString = QRTCollection<QRTString>;
using QRTListValQRTUnicodeString = QRTCollection<QRTUnicodeString>;
