#pragma once

#include <vector>

/// A growing array of untyped pointers, which it does not own. The same pointer may stand in it several times.
class QRTSetOfObject
{
public:
    explicit QRTSetOfObject(int capacity = 0);
    QRTSetOfObject(const QRTSetOfObject& other); ///< spare room is copied too
    QRTSetOfObject& operator=(const QRTSetOfObject& other);

    int GetSize() const { return static_cast<int>(_elements.size()); }
    void* operator[](int i) const { return 0 <= i && i < GetSize() ? _elements[i] : nullptr; }
    int IsMember(const void* object) const; ///< the last position of the pointer, or -1

    void operator+=(void* object); ///< null is ignored; without memory the set stays as it is
    void operator-=(void* object); ///< takes out the last occurrence
    void Empty();                  ///< frees the memory too

protected:
    std::vector<void*> _elements;
};
