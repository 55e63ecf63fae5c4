/*
 * Keeps a tree of folders and streams inside one compound file. A QRTStorage is a handle to a
 * folder and a StorageStream one to a stream's content; all handles of a tree share the
 * CompoundFile, and handles to the same element share its data. Small contents stay in memory,
 * others pass through a stream's window into the file. Commit has to go from the inside out: a
 * nested storage leaves a snapshot in its folder, the parent's Commit picks it up, and the root's
 * hands the result to the file. Close deletes the handle, after those opened from it.
 */
#include "system/QRTStorage.h"

#include "system/CompoundFile.h"
#include "system/LockBytes.h"
#include "system/QRTFiles.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

using namespace QRTInternal;

// --- Streams ---------------------------------------------------------------------------------------------------------

namespace QRTInternal {

/// Small reads and writes are gathered in a window; large ones go straight to their place.
class StorageStream : public QRTStream
{
public:
    // The owner is held by a plain pointer and must outlive the stream. QRTStorage::Close sees to
    // that by closing its streams before it deletes itself.
    StorageStream(QRTStorage& owner, std::shared_ptr<CompoundFile> file, std::shared_ptr<StorageContent> content,
                  const QRTUnicodeString& name, bool canWrite)
        : _owner(&owner), _file(std::move(file)), _content(std::move(content)), _name(name), _canWrite(canWrite)
    {}

    HRESULT Read(void* data, std::uint64_t size, std::uint64_t* done) override;
    HRESULT Write(const void* data, std::uint64_t size, std::uint64_t* done) override;
    HRESULT Seek(std::int64_t offset, int origin, std::uint64_t* position) override;
    HRESULT SetSize(std::uint64_t size) override;
    HRESULT Stat(QRTStgElement& element) override;
    HRESULT SetType(int, int) override { return S_OK; }
    HRESULT Close() override;
    bool Rest(); ///< all that was written stands where it belongs, and nothing more is taken than that

private:
    static constexpr std::size_t WindowSize = 64 << 10;

    // The content's size lags behind while written bytes wait in the window. With 10000 bytes in
    // the content and 50 waiting from 10000 on, the answer is 10050; a window in the middle
    // changes nothing, hence the maximum.
    std::uint64_t GetSize() const { return std::max(_content->size, _isChanged ? _windowBegin + _window.size() : 0); }
    bool Settle(); ///< what was written reaches the file
    bool LeaveMemory();

    QRTStorage* _owner;
    std::shared_ptr<CompoundFile> _file;
    std::shared_ptr<StorageContent> _content;
    QRTUnicodeString _name;
    bool _canWrite, _isChanged = false; // the window holds what was written
    std::uint64_t _position = 0, _windowBegin = 0;
    std::vector<char> _window;
};

// Settles first, so that bytes just written are found and counted in the length. A read is cut at
// the end of the content: at position 90 of 100, a request for 50 gives 10 bytes. At the end or
// past it the answer is S_OK with 0 bytes.
HRESULT StorageStream::Read(void* data, std::uint64_t size, std::uint64_t* done)
{
    char* to = static_cast<char*>(data);
    if (done)
        *done = 0;
    if (!Settle())
        return E_FAIL;
    const std::uint64_t length = _content->size;
    for (std::uint64_t left = _position < length ? std::min(size, length - _position) : 0; left > 0;) {
        std::uint64_t count = left;
        if (_content->IsInMemory()) {
            std::memcpy(to, _content->few.data() + _position, count);
        } else if (_position >= _windowBegin && _position < _windowBegin + _window.size()) {
            // The window may hold only the first part of what is asked; the next round gets the
            // rest.
            count = std::min(left, _windowBegin + _window.size() - _position);
            std::memcpy(to, _window.data() + (_position - _windowBegin), count);
        } else if (left >= WindowSize) {
            if (!_file->ReadAt(*_content, _position, to, left))
                return E_FAIL;
        } else {
            // This round only fills the window, and the next one copies from it. The window is
            // never empty here, because the position lies before the end, so the loop moves on.
            _window.resize(std::min<std::uint64_t>(WindowSize, length - _position));
            _windowBegin = _position;
            if (!_file->ReadAt(*_content, _windowBegin, _window.data(), _window.size())) {
                // Otherwise a later read would take the bytes of the failed one for content.
                _window.clear();
                return E_FAIL;
            }
            continue;
        }
        to += count;
        _position += count;
        left -= count;
        if (done)
            *done += count;
    }
    return S_OK;
}

// A window that was only read stays, as it still serves reads. One that was written is emptied,
// and the next small read loads it again.
bool StorageStream::Settle()
{
    if (!std::exchange(_isChanged, false))
        return true;
    const std::vector<char> written = std::exchange(_window, {});
    return _file->WriteAt(*_content, _windowBegin, written.data(), written.size());
}

// Moves a content from memory into the file when it is about to reach SmallestInFile. The file is
// asked for that much room at once, then the size returns to the true number of bytes, so that the
// spare room doesn't count as content.
bool StorageStream::LeaveMemory()
{
    const std::vector<char> few = std::exchange(_content->few, {});
    _content->size = 0;
    _file->Resize(*_content, StorageContent::SmallestInFile);
    _content->size = few.size();
    return few.empty() || _file->WriteAt(*_content, 0, few.data(), few.size());
}

HRESULT StorageStream::Write(const void* data, std::uint64_t size, std::uint64_t* done)
{
    if (done)
        *done = 0;
    // The second test catches an end that wraps around: position 2^64 - 1 and size 2 give an end
    // of 1.
    if (!_canWrite || _position + size < _position)
        return QRTStgAccessDenied;
    const std::uint64_t end = _position + size;
    const char* const from = static_cast<const char*>(data);
    // The move comes before the write, so that memory holds only contents below SmallestInFile.
    if (_content->IsInMemory() && end >= StorageContent::SmallestInFile && !LeaveMemory())
        return E_FAIL;
    if (_content->IsInMemory()) {
        // After a seek past the end the gap is filled with zeros: with 10 bytes, writing 5 at
        // position 20 gives a size of 25, and bytes 10 to 19 are 0.
        if (end > _content->size)
            _content->few.resize(_content->size = end);
        std::copy_n(from, size, _content->few.begin() + static_cast<std::ptrdiff_t>(_position));
    } else {
        // Lengths are often filled in when their content is written: they mostly wait here still
        const bool isWaiting = _isChanged && _windowBegin <= _position && _position <= _windowBegin + _window.size();
        // A write joins the window if it starts inside it or right behind it. With 200 bytes
        // waiting from 1000 on, 1100 and 1200 join, but 1201 would leave a gap and starts a new
        // window. So does a write that would make the window longer than WindowSize.
        if (!isWaiting || end > _windowBegin + WindowSize) {
            if (!Settle())
                return E_FAIL;
            // Settle leaves a window alone that was only read; its bytes must not mix with those
            // written from the new beginning.
            _window.clear();
            _windowBegin = _position;
        }
        if (size >= WindowSize) {
            if (!_file->WriteAt(*_content, _position, from, size))
                return E_FAIL;
        } else {
            // The maximum keeps what stands behind the written part: 4 bytes put near the front of
            // a window of 200 leave it at 200.
            _window.resize(std::max<std::size_t>(_window.size(), end - _windowBegin));
            std::copy_n(from, size, _window.begin() + static_cast<std::ptrdiff_t>(_position - _windowBegin));
            _isChanged = true;
        }
    }
    _position = end;
    if (done)
        *done = size;
    return S_OK;
}

HRESULT StorageStream::Seek(std::int64_t offset, int origin, std::uint64_t* position)
{
    // Origin 0 is the start, 1 the present position, and any other value the end, including bytes
    // that still wait in the window.
    const std::uint64_t from = origin == 0 ? 0 : origin == 1 ? _position : GetSize();
    if (offset < 0 && static_cast<std::uint64_t>(-offset) > from)
        return E_FAIL;
    // A negative offset works by unsigned wrap-around: from 100, -30 leads to 70. Positions past
    // the end are allowed.
    _position = from + static_cast<std::uint64_t>(offset);
    if (position)
        *position = _position;
    return S_OK;
}

HRESULT StorageStream::SetSize(std::uint64_t size)
{
    if (!_canWrite)
        return QRTStgAccessDenied;
    if (!Settle())
        return E_FAIL;
    // A window that was read may reach past the new end, so it goes. The position stays where it
    // is, even behind the end.
    _window.clear();
    if (_content->IsInMemory() && size >= StorageContent::SmallestInFile && !LeaveMemory())
        return E_FAIL;
    if (_content->IsInMemory())
        _content->few.resize(_content->size = size);
    else
        _file->Resize(*_content, size);
    return S_OK;
}

HRESULT StorageStream::Stat(QRTStgElement& element)
{
    constexpr int StreamKind = 2;
    element = {StreamKind, _name, GetSize()};
    return S_OK;
}

// Also brings a content back into memory that SetSize has made smaller than SmallestInFile. Its
// bytes must be read before Resize(0) gives up their place. The stream stays usable, since Commit
// calls this on open streams.
bool StorageStream::Rest()
{
    bool isWhole = Settle();
    if (!_canWrite || _content->IsInMemory())
        return isWhole;
    std::vector<char> few;
    if (_content->size < StorageContent::SmallestInFile) {
        few.resize(_content->size);
        isWhole &= _file->ReadAt(*_content, 0, few.data(), few.size());
        _file->Resize(*_content, 0);
    }
    _file->GiveBackRest(*_content);
    if (_content->IsInMemory()) {
        _content->size = few.size();
        _content->few = std::move(few);
    }
    return isWhole;
}

HRESULT StorageStream::Close()
{
    const bool isWhole = Rest();
    // The storage's own Close runs until this set is empty, so a stream that stayed in it would be
    // closed again after its deletion.
    _owner->_openStreams.erase(this);
    delete this;
    return isWhole ? S_OK : E_FAIL;
}

} // namespace QRTInternal

// --- Storages --------------------------------------------------------------------------------------------------------

namespace {

bool IsName(const QRTUnicodeString& name)
{
    constexpr int MostUnits = 31;
    const std::u16string_view units(name.ConvertToUCChar(), name.GetLengthInChar());
    // The list's length is given because it ends in a zero unit, where a plain literal would be
    // cut off. Length counts UTF-16 units, so a character outside the basic plane takes 2 of the
    // 31.
    return !units.empty() && units.size() <= MostUnits &&
           units.find_first_of(std::u16string_view(u"/\\:!\0", 5)) == units.npos;
}

} // namespace

QRTStorage::QRTStorage(std::shared_ptr<CompoundFile> file, std::shared_ptr<StorageFolder> folder,
                       const QRTUnicodeString& name, QRTStorage* parent)
    : _file(std::move(file)), _folder(std::move(folder)), _name(name), _parent(parent)
{}

QRTStorage::~QRTStorage() = default;

// Mode 0 opens an existing file, and any other value creates one with an empty root folder.
HRESULT QRTStorage::OpenRootStg(const QRTUnicodeString& path, std::uint32_t mode, QRTStorage*& storage, std::uint32_t)
{
    storage = nullptr;
    const QRTString text = path.ConvertToString();
    if (text.IsEmpty() || text.SearchSubString("://") >= 0)
        return QRTStgNoStorage;
    const std::string native = QRTMakePath("", text);
    if (mode != 0) {
        const auto file = CompoundFile::Create(native.c_str());
        if (!file)
            return QRTStgAccessDenied;
        storage = new QRTStorage(file, std::make_shared<StorageFolder>(), path, nullptr);
        return S_OK;
    }
    QRTFileInfo info;
    if (QRTGetFileInfo(text, &info) != 0)
        return QRTStgNotFound;
    if (info.isFolder)
        return QRTStgNoStorage;
    // Take adopts the reference that the new object comes with. It is released on return, so the
    // other overload adds one of its own for Read.
    const auto bytes = QRTRef<QRTILockBytes2>::Take(new FileLockBytes(native));
    // The file may have gone since it was looked up, so a missing one is told apart here once
    // more.
    if (FAILED(bytes->Open()))
        return errno == ENOENT ? QRTStgNotFound : QRTStgAccessDenied;
    const HRESULT result = OpenRootStg(bytes.Get(), 0, storage);
    // The other overload knows only bytes and leaves the name empty.
    if (storage)
        storage->_name = path;
    return result;
}

HRESULT QRTStorage::OpenRootStg(QRTILockBytes2* bytes, std::uint32_t mode, QRTStorage*& storage, std::uint32_t)
{
    storage = nullptr;
    if (!bytes)
        return E_FAIL;
    std::shared_ptr<CompoundFile> file;
    std::shared_ptr<StorageFolder> root;
    if (mode != 0) {
        file = CompoundFile::Create(*bytes);
        root = std::make_shared<StorageFolder>();
        if (!file)
            return QRTStgAccessDenied;
    } else if (const HRESULT result = CompoundFile::Read(QRTRef(bytes), file, root); FAILED(result)) {
        return result;
    }
    storage = new QRTStorage(file, root, {}, nullptr);
    return S_OK;
}

// The unique_ptr deletes the new storage if the insertion throws. Once it is in the set, this
// storage's Close will close it, unless the caller does so earlier.
QRTStorage* QRTStorage::Enter(const std::shared_ptr<StorageFolder>& folder, const QRTUnicodeString& name)
{
    const auto end = [](QRTStorage* unentered) { delete unentered; };
    std::unique_ptr<QRTStorage, decltype(end)> storage(new QRTStorage(_file, folder, name, this), end);
    _openStorages.insert(storage.get());
    return storage.release();
}

QRTStream* QRTStorage::Enter(std::unique_ptr<StorageStream> stream)
{
    _openStreams.insert(stream.get());
    return stream.release();
}

QRTStorage* QRTStorage::CreateStorage(const QRTUnicodeString& name)
{
    if (!_file->CanWrite() || !IsName(name) || _folder->elements.contains(name))
        return nullptr;
    const auto folder = std::make_shared<StorageFolder>();
    // An element has either a content or a folder, and the other pointer is null; that is how
    // streams and storages are told apart.
    _folder->elements[name] = {nullptr, folder};
    return Enter(folder, name);
}

QRTStorage* QRTStorage::OpenStorage(const QRTUnicodeString& name)
{
    const auto found = _folder->elements.find(name);
    return found != _folder->elements.end() && found->second.folder ? Enter(found->second.folder, found->first)
                                                                    : nullptr;
}

// The stream is in the folder at once, and unlike a new storage it stays there when it is closed.
// Only this handle can write it: OpenStream gives handles for reading.
QRTStream* QRTStorage::CreateStream(const QRTUnicodeString& name)
{
    if (!_file->CanWrite() || !IsName(name) || _folder->elements.contains(name))
        return nullptr;
    const auto content = std::make_shared<StorageContent>();
    _folder->elements[name] = {content, nullptr};
    return Enter(std::make_unique<StorageStream>(*this, _file, content, name, true));
}

// Null also where the name belongs to a storage, or where the file can't find the content.
QRTStream* QRTStorage::OpenStream(const QRTUnicodeString& name)
{
    const auto found = _folder->elements.find(name);
    if (found == _folder->elements.end() || !found->second.content || !_file->Find(*found->second.content))
        return nullptr;
    return Enter(std::make_unique<StorageStream>(*this, _file, found->second.content, found->first, false));
}

// Sizes come from the contents, so bytes that still wait in an open stream's window are missing
// here, while the stream's Stat counts them. Storages have size 0.
std::vector<QRTStgElement> QRTStorage::GetElements() const
{
    constexpr int StorageKind = 1, StreamKind = 2;
    std::vector<QRTStgElement> elements;
    for (const auto& [name, element] : _folder->elements)
        elements.push_back(
            {element.folder ? StorageKind : StreamKind, name, element.folder ? 0 : element.content->size});
    return elements;
}

// Goes through all open handles below this one, and on after a failure, since &= still makes each
// call.
bool QRTStorage::Rest()
{
    bool isWhole = true;
    for (StorageStream* const stream : _openStreams)
        isWhole &= stream->Rest();
    for (QRTStorage* const storage : _openStorages)
        isWhole &= storage->Rest();
    return isWhole;
}

HRESULT QRTStorage::Commit()
{
    if (!_file->CanWrite())
        return E_FAIL;
    if (!Rest())
        return E_FAIL;
    // Streams go into the snapshot as they are, nested storages as they were at their own last
    // Commit. If a child commits with stream a and then gets b, the parent's Commit has only a; a
    // child that never committed is left out. The snapshot is a new folder each time, so one that
    // a parent already took stays unchanged.
    const auto state = std::make_shared<StorageFolder>();
    for (const auto& [name, element] : _folder->elements)
        if (!element.folder)
            state->elements[name] = element;
        else if (element.folder->committed)
            state->elements[name] = {nullptr, std::const_pointer_cast<StorageFolder>(element.folder->committed)};
    _folder->committed = state;
    // S_OK from a nested storage means only that its state is noted in memory; the root's Commit
    // passes it to the file.
    return _parent ? S_OK : _file->Commit(*state);
}

HRESULT QRTStorage::Close()
{
    // Each Close removes its entry from the set, so the loop takes the first one anew instead of
    // stepping on from an erased entry.
    while (!_openStreams.empty())
        (*_openStreams.begin())->Close();
    while (!_openStorages.empty())
        (*_openStorages.begin())->Close();
    if (_parent) {
        _parent->_openStorages.erase(this);
        // In a writable file, a storage that closes without ever having been committed disappears
        // from its parent, and its name is free again. Close itself commits nothing.
        if (_file->CanWrite() && !_folder->committed)
            _parent->_folder->elements.erase(_name);
    }
    delete this;
    return S_OK;
}
