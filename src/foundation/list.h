#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

/// The library's list of pointers, which it never owns: children and parents of reps, viewpoints, passes, windows.
/// Free slots on both sides make additions at either end cheap. Searches run from the last element to the first.
///
///     block:  | before | elements … | after |
///
/// The cursor is for walks that outlive a loop: it stays on its next element when one below it is removed.
template <class T>
class list
{
public:
    using value_type = T*;
    using const_iterator = T* const*;

    list() = default;
    list(const list& other)
        : _count(other._count),
          _before(other._before),
          _after(other._after),
          _cursor(other._cursor),
          _elements(NewBlock(_before, _count, _after))
    {
        std::copy_n(other._elements, _count, _elements);
    }
    list(list&& other) noexcept { Swap(other); }
    list& operator=(const list& other)
    {
        if (this != &other)
            list(other).Swap(*this);
        return *this;
    }
    list& operator=(list&& other) noexcept
    {
        list(std::move(other)).Swap(*this);
        return *this;
    }
    ~list() { delete[](_elements - _before); }

    int Size() const { return _count; }
    int IsEmpty() const { return _count == 0; }

    /// From 0 to Size() - 1.
    T*& operator[](int i) { return _elements[i]; }
    T* operator[](int i) const { return _elements[i]; }

    T** begin() { return _elements; }
    T** end() { return _elements + _count; }
    T* const* begin() const { return _elements; }
    T* const* end() const { return _elements + _count; }

    /// The last position of the pointer; -1: absent.
    int Locate(const T* element) const
    {
        int i = _count - 1;
        while (i >= 0 && _elements[i] != element)
            --i;
        return i;
    }
    int Contains(const T* element) const { return Locate(element) >= 0; }

    void Append(T* element) ///< also null, also twice
    {
        GrowFreeSlotsAfter();
        _elements[_count] = element;
        ++_count;
        --_after;
    }
    void AppendIfAbsent(T* element) ///< null is ignored
    {
        if (element && !Contains(element))
            Append(element);
    }
    void InsertFirst(T* element) ///< also null, also twice
    {
        GrowFreeSlotsBefore();
        *--_elements = element;
        ++_count;
        --_before;
    }
    void InsertFirstIfAbsent(T* element) ///< null is ignored
    {
        if (element && !Contains(element))
            InsertFirst(element);
    }

    /// Takes out the last occurrence and answers its position; absent: the size, and nothing changes.
    int RemoveItem(const T* element)
    {
        const int position = Locate(element);
        if (position < 0)
            return _count;
        RemovePosition(position);
        return position;
    }
    void RemovePosition(int position)
    {
        std::copy(_elements + position + 1, _elements + _count, _elements + position);
        --_count;
        ++_after;
        if (position < _cursor)
            --_cursor;
    }
    void RemoveAll() { list().Swap(*this); } ///< frees the memory too

    // The cursor: for (set.Start(); T* element = set.Next();)
    void Start() { _cursor = 0; }
    T* Next() { return _cursor < _count ? _elements[_cursor++] : nullptr; } ///< null at the end
    int GetCursor() const { return _cursor; }
    void SetCursor(int position) { _cursor = position; }

    /// Make room for one more element at least, as many as there are when the free slots are used up.
    void GrowFreeSlotsAfter()
    {
        if (_after <= 0)
            Resize(_before, std::max(_count, 1));
    }
    void GrowFreeSlotsBefore()
    {
        if (_before <= 0)
            Resize(std::max(_count, 1), _after);
    }

    void Swap(list& other) noexcept
    {
        std::swap(_count, other._count);
        std::swap(_before, other._before);
        std::swap(_after, other._after);
        std::swap(_cursor, other._cursor);
        std::swap(_elements, other._elements);
    }

private:
    static T** NewBlock(std::int32_t before, std::int32_t count, std::int32_t after)
    {
        const std::size_t slots = std::size_t(before) + count + after;
        return slots ? new T*[slots] + before : nullptr;
    }
    void Resize(std::int32_t before, std::int32_t after)
    {
        T** const elements = NewBlock(before, _count, after);
        std::copy_n(_elements, _count, elements);
        delete[](_elements - _before);
        _elements = elements;
        _before = before;
        _after = after;
    }

    std::int32_t _count = 0;
    std::int32_t _before = 0, _after = 0; // free slots
    std::int32_t _cursor = 0;
    T** _elements = nullptr;
};
