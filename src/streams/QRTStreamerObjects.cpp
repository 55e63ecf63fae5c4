/*
 * Writes and reads class names and keeps the numbering of objects that several others share. Names
 * are full strings in streams before CompactIntegers and one-byte codes after that, looked up in a
 * table common to all streamers. A writer numbers an object with RegisterObject and finds it again
 * with FindIndex. A reader passes each index to IsValidIndex, which reserves a place for a new
 * object, and then calls AddMultiRefObject or GetMultiRefObject.
 */
#include "streams/QRTStreamer.h"
#include "streams/QRTStreamerClassNames.h"

#include <string_view>
#include <utility>

static QRTStreamerClassNames classNames;

QRTStreamerClassNames* QRTStreamer::_classNames = &classNames;

// --- Class names -----------------------------------------------------------------------------------------------------

HRESULT QRTStreamer::WriteClassName(const char* name)
{
    if (_version < QRTStreamVersion::CompactIntegers) {
        WriteString(name);
        return S_OK;
    }
    const int code = _classNames->GetCode(name);
    // Fails before anything is written, so the stream stays as it was.
    if (code == QRTStreamerClassNames::NoCode)
        return E_FAIL;
    WriteUChar(static_cast<unsigned char>(code));
    return S_OK;
}

char* QRTStreamer::ReadClassName(int& allocated)
{
    allocated = _version < QRTStreamVersion::CompactIntegers;
    if (allocated) {
        char* name = nullptr;
        ReadString(name);
        return name;
    }
    unsigned char code = 0;
    ReadUChar(code);
    // Points into the constant table, so the caller must neither change nor delete it; allocated
    // is 0 to say so. An unknown code gives null.
    return const_cast<char*>(_classNames->GetName(code));
}

// Here the name is the caller's own array in both forms. For an unknown code it is left untouched,
// so it should be set beforehand.
void QRTStreamer::ReadClassName(char*& name)
{
    int allocated = 0;
    char* const read = ReadClassName(allocated);
    if (allocated) {
        name = read;
    } else if (read) {
        const std::string_view text = read;
        name = new char[text.size() + 1];
        name[text.copy(name, text.size())] = 0;
    }
}

// --- Shared objects --------------------------------------------------------------------------------------------------

// Objects that others share. Writer and reader number them in the order of their first appearance.

int QRTStreamer::RegisterObject(void* object)
{
    const int index = static_cast<int>(_sharedObjects.size());
    _sharedObjects.push_back({object, AnyObject});
    // Keeps the first index if the same object is registered twice.
    _sharedIndices.emplace(object, index);
    return index;
}

int QRTStreamer::FindIndex(void* object)
{
    const auto found = _sharedIndices.find(object);
    return found != _sharedIndices.end() ? found->second : -1;
}

int QRTStreamer::IsValidIndex(int index)
{
    const int count = static_cast<int>(_sharedObjects.size());
    if (index < 0 || index > count)
        _corrupted = true;
    // An index equal to the count announces a new object: with 3 known, 0 to 2 return 1, and 3
    // adds an empty place and returns 0.
    if (index < count)
        return 1;
    _sharedObjects.push_back({});
    return 0;
}

void QRTStreamer::AddMultiRefObject(void* object, int index, SharedKind kind, std::shared_ptr<void> held)
{
    if (index >= 0 && index < static_cast<int>(_sharedObjects.size()))
        _sharedObjects[index] = {object, kind, std::move(held)};
}

void* QRTStreamer::GetMultiRefObject(int index, SharedKind kind)
{
    if (index < 0 || index >= static_cast<int>(_sharedObjects.size()))
        return nullptr;
    if (_sharedObjects[index].kind == kind)
        return _sharedObjects[index].object;
    // The index is known, but its object was stored as another kind; handing it out would let the
    // caller cast it to a wrong type.
    _corrupted = true;
    return nullptr;
}

void QRTStreamer::ReadBoundingPrimitive(float* a, float* b, float* c, float& d)
{
    for (float* const triple : {a, b, c})
        ReadFloat(triple, 3);
    ReadFloat(d);
}
