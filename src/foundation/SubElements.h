#pragma once

#include "basics/list.h"

#include <utility>

namespace QRTInternal {

/// Parts of a rep by their index. Copies have indices of their own.
class SubElements
{
public:
    SubElements() = default;
    SubElements(const SubElements& other) { Set(other._indices); }
    SubElements& operator=(const SubElements& other)
    {
        Set(other._indices);
        return *this;
    }
    ~SubElements() { Set({}); }

    const QRTList<int>& Get() const { return _indices; }
    void Set(const QRTList<int>& indices)
    {
        QRTList<int> copies;
        for (const int* index : indices)
            copies.Append(new int(*index));
        for (const int* index : _indices)
            delete index;
        _indices = std::move(copies);
    }

private:
    QRTList<int> _indices;
};

} // namespace QRTInternal
