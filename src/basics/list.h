#pragma once

#include "basics/QRTPointerList.h"

/// A list of pointers, such as the children of a rep. It doesn't own what they point to. Positions count from 0. To add, find and
/// remove elements is fast, however long the list is. Where a pointer stands in the list several times, the last one is found.
///
/// `for (QRTRep* child : children)` is as fast as for an array. Don't change the list in such a loop: use the cursor, Start and
/// Next, for that.
///
/// Several threads may read a list at the same time, but only while nobody changes it.
template <class T>
class QRTList : private QRTPointerList
{
public:
    using value_type = T*;
    using const_iterator = T* const*;

    int Size() const { return Count(); }
    int IsEmpty() const { return Count() == 0; }

    /// The element at a position from 0 to Size() - 1.
    T* operator[](int i) const { return static_cast<T*>(Element(i)); }
    void Replace(int i, T* element) { QRTPointerList::Replace(i, element); }

    const_iterator begin() const { return reinterpret_cast<const_iterator>(Elements()); }
    const_iterator end() const { return begin() + Count(); }

    /// The last position of the pointer; -1: it isn't in the list.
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

    /// Takes out the pointer, and answers its position. Where it stands in the list several times, the last one goes. Where it
    /// isn't there, the answer is the size of the list.
    int RemoveItem(const T* element) { return QRTPointerList::RemoveItem(element); }
    void RemovePosition(int position) { QRTPointerList::RemovePosition(position); }
    void RemoveAll() { Free(); } ///< also frees the memory of the list

    template <class Test>
    void RemoveIf(Test isOut) ///< takes out all elements for which the test answers true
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
    T* Next() ///< null: there are no more elements
    {
        const int position = Cursor();
        if (position >= Count())
            return nullptr;
        SetCursor(position + 1);
        return (*this)[position];
    }
    int GetCursor() const { return Cursor(); }
    using QRTPointerList::SetCursor; ///< an empty list may forget it

    using QRTPointerList::Prefetch; ///< asks for the memory of the elements, for who reads them soon

    /// Make room for one more element at least.
    using QRTPointerList::GrowFreeSlotsAfter;
    using QRTPointerList::GrowFreeSlotsBefore;
};

#ifdef QRT_SHORT_NAMES // after "using namespace std" it would meet that of the standard library
template <class T>
using list = QRTList<T>;
#endif
