/*
 * Keeps the table that turns shared objects into indices for writing, and indices back into
 * objects for reading.
 */
#include "foundation/QRTStreamer.h"

// Objects that others share. Writer and reader number them in the order of their first appearance.

int QRTStreamer::RegisterObject(void* object)
{
    const int index = static_cast<int>(_sharedObjects.size());
    _sharedObjects.push_back({object, AnyObject});
    _sharedIndices.emplace(object, index);
    return index;
}

int QRTStreamer::FindIndex(void* object)
{
    const auto found = _sharedIndices.find(object);
    return found != _sharedIndices.end() ? found->second : -1;
}

// With three objects known, 0 to 2 return 1. Index 3 is the next new one: it returns 0 and gets an
// empty entry at once, so that objects met while it is being read are numbered after it.
// AddMultiRefObject fills the entry later.
int QRTStreamer::IsValidIndex(int index)
{
    const int count = static_cast<int>(_sharedObjects.size());
    if (index < 0 || index > count)
        _corrupted = true;
    if (index < count)
        return 1;
    _sharedObjects.push_back({});
    return 0;
}

void QRTStreamer::AddMultiRefObject(void* object, int index, SharedKind kind)
{
    if (index >= 0 && index < static_cast<int>(_sharedObjects.size()))
        _sharedObjects[index] = {object, kind};
}

void* QRTStreamer::GetMultiRefObject(int index, SharedKind kind)
{
    if (index < 0 || index >= static_cast<int>(_sharedObjects.size()))
        return nullptr;
    if (_sharedObjects[index].kind == kind)
        return _sharedObjects[index].object;
    // The object was entered as another kind, and the caller would take the untyped pointer for
    // the wrong type.
    _corrupted = true;
    return nullptr;
}

void QRTStreamer::ReadBoundingPrimitive(float* a, float* b, float* c, float& d)
{
    for (float* const triple : {a, b, c})
        ReadFloat(triple, 3);
    ReadFloat(d);
}
