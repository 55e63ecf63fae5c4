#pragma once

#include <cstddef>
#include <cstdlib>
#include <new>
#include <type_traits>
#include <utility>

namespace QRTInternal {

/// An array of plain values, which aren't filled before somebody writes them. A long one grows without a copy: the system gives
/// its pages a new place.
template <class T>
class HeapArray
{
public:
    static_assert(std::is_trivially_copyable_v<T>);
    HeapArray() = default;
    HeapArray(HeapArray&& other) noexcept : _values(std::exchange(other._values, nullptr)) {}
    HeapArray& operator=(HeapArray&& other) noexcept
    {
        std::swap(_values, other._values);
        return *this;
    }
    ~HeapArray() { std::free(_values); }

    void Resize(std::size_t count) ///< the values that it has stay
    {
        void* const resized = std::realloc(_values, count * sizeof(T));
        if (!resized)
            throw std::bad_alloc();
        _values = static_cast<T*>(resized);
    }
    T* get() const { return _values; }
    T& operator[](std::size_t i) const { return _values[i]; }

private:
    T* _values = nullptr;
};

} // namespace QRTInternal
