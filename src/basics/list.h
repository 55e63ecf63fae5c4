#pragma once

#include "basics/QRTPointerList.h"

/// The library's list of pointers, which it never owns: children and parents of reps, viewpoints, passes, windows. It is
/// one pointer wide. Additions at either end are cheap; elements are found and removed without a walk, however long the list
/// is, and the others keep their order. Searches run from the last element to the first.
///
/// The elements stand side by side, so `for (QRTRep* child : children)` is as fast as an array. Every change ends such a
/// walk. The cursor is for walks that change the list: it stays on its next element when one below it is removed.
///
/// Several threads may read one list at a time, with everything that is const. Who changes it must be alone.
template <class T>
class QRTList : private QRTPointerList
{
public:
    using value_type = T*;
    using const_iterator = T* const*;

    int Size() const { return Count(); }
    int IsEmpty() const { return Count() == 0; }

    /// From 0 to Size() - 1.
    T* operator[](int i) const { return static_cast<T*>(Element(i)); }
    void Replace(int i, T* element) { QRTPointerList::Replace(i, element); }

    const_iterator begin() const { return reinterpret_cast<const_iterator>(Elements()); }
    const_iterator end() const { return begin() + Count(); }

    /// The last position of the pointer; -1: absent.
    int Locate(const T* element) const { return QRTPointerList::Locate(element); }
    int Contains(const T* element) const { return Locate(element) >= 0; }

    void Append(T* element) { QRTPointerList::Append(element); } ///< also null, also twice
    void AppendIfAbsent(T* element)                              ///< null is ignored
    {
        if (element && FindSlot(element) < 0)
            Append(element);
    }
    void InsertFirst(T* element) { QRTPointerList::InsertFirst(element); } ///< also null, also twice
    void InsertFirstIfAbsent(T* element)                                   ///< null is ignored
    {
        if (element && FindSlot(element) < 0)
            InsertFirst(element);
    }

    /// Takes out the last occurrence and answers its position; absent: the size, and nothing changes.
    int RemoveItem(const T* element) { return QRTPointerList::RemoveItem(element); }
    void RemovePosition(int position) { QRTPointerList::RemovePosition(position); }
    void RemoveAll() { Free(); } ///< frees the memory too

    template <class Test>
    void RemoveIf(Test isOut) ///< in one walk, which takes no memory
    {
        void** const elements = Compact();
        int kept = 0;
        for (int i = 0; i < Count(); ++i)
            if (!isOut(static_cast<T*>(elements[i])))
                elements[kept++] = elements[i];
        if (elements)
            Truncate(kept);
    }
    void Swap(QRTList& other) noexcept { QRTPointerList::Swap(other); }

    // The cursor: for (set.Start(); T* element = set.Next();)
    void Start() { SetCursor(0); }
    T* Next() ///< null at the end
    {
        const int position = Cursor();
        if (position >= Count())
            return nullptr;
        SetCursor(position + 1);
        return (*this)[position];
    }
    int GetCursor() const { return Cursor(); }
    using QRTPointerList::SetCursor; ///< an empty list may forget it

    /// Make room for one more element at least.
    using QRTPointerList::GrowFreeSlotsAfter;
    using QRTPointerList::GrowFreeSlotsBefore;
};

#ifdef QRT_SHORT_NAMES // after "using namespace std" it would meet that of the standard library
template <class T>
using list = QRTList<T>;
#endif
