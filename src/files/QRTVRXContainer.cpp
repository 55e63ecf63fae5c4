/*
 * Maps a tree of named containers onto nested storages of a scene file. Opening a container opens
 * its header stream first, since the byte order and scene version found there are handed on to the
 * streamers made later. Streamers and children are opened when asked for, then kept, so a second
 * request gives the same object. Writing ends with Commit, which runs from the innermost
 * containers outwards; reading may end with MakeStandalone or Detach, which load the content and
 * let go of the storage. Failures come back as null or E_FAIL.
 */
#include "files/QRTVRXContainer.h"

#include "streams/QRTDescribeVrx.h"
#include "streams/QRTStreamer.h"
#include "system/QRTError.h"
#include "system/QRTStorage.h"

#include <algorithm>
#include <cstdio>
#include <utility>

namespace {

constexpr int HeaderSize = 10;
constexpr const char* ContentName = "MainDataStream";

} // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

QRTVRXContainer::QRTVRXContainer(const char* name)
    : QRTVRXContainer(name, nullptr, QRTDescribeVrx::GetCurrentVersion(), QRTVrxWrite | QRTVrxInMemory)
{}

QRTVRXContainer::QRTVRXContainer(const char* name, QRTStorage* storage, std::uint32_t mode)
    : QRTVRXContainer(name, storage, QRTDescribeVrx::GetCurrentVersion(), mode)
{}

// Without a storage no header is opened; that waits until RegisterChildContainer supplies one.
QRTVRXContainer::QRTVRXContainer(const char* name, QRTStorage* storage, unsigned sceneVersion, std::uint32_t mode)
    : _name(name ? name : ""), _storage(storage), _mode(mode), _sceneVersion(sceneVersion)
{
    if (_storage)
        OpenHeader();
}

QRTVRXContainer::~QRTVRXContainer()
{
    // The list is emptied and each father pointer cleared before the delete, so a child's
    // LeaveFather can't change the list while it is being walked. Children go first because their
    // storages lie within this one.
    for (QRTVRXContainer* const child : std::exchange(_children, {})) {
        child->_father = nullptr;
        delete child;
    }
    LeaveFather();
    // The streamers work on streams of the storage, so they have to go before it is closed.
    _streamers.clear();
    _header.reset();
    LeaveStorage(false);
}

void QRTVRXContainer::LeaveFather()
{
    // Once out of the father's list, this container is no longer deleted by the father's
    // destructor.
    if (_father)
        std::erase(_father->_children, this);
    _father = nullptr;
}

/// What still stands in the file would end with the father's storage.
HRESULT QRTVRXContainer::Detach()
{
    // A container whose storage is already gone has been loaded before and only needs to leave its
    // father. It is tested here because MakeStandalone fails without a storage. If loading fails,
    // the father remains the owner.
    if (!IsRead() || !_father || (_storage && FAILED(MakeStandalone(0, 1))))
        return E_FAIL;
    LeaveFather();
    return S_OK;
}

/// A storage ends with the one around it, and takes its containers' storages along.
void QRTVRXContainer::LeaveStorage(bool isClosed)
{
    // Containers below are told that their storage is closed already, so they only forget the
    // pointer. With three nested containers there is a single Close, on the outermost storage.
    for (QRTVRXContainer* const child : _children)
        child->LeaveStorage(true);
    if (QRTStorage* const storage = std::exchange(_storage, nullptr); storage && !isClosed)
        storage->Close();
}

bool QRTVRXContainer::IsRead() const
{
    return _mode & QRTVrxRead;
}

bool QRTVRXContainer::IsWritten() const
{
    return _mode & QRTVrxWrite;
}

// --- Header ----------------------------------------------------------------------------------------------------------

void QRTVRXContainer::OpenHeader()
{
    if (!IsRead() && !IsWritten())
        return;
    // While this runs _header is still null, so the header's own streamer starts without
    // conversion and with the _sceneVersion from the constructor. If the stream can't be had,
    // _header stays null, and its users test for that.
    _header = MakeStreamer(IsRead() ? _storage->OpenStream(_name.c_str()) : _storage->CreateStream(_name.c_str()),
                           _name.c_str());
    IsRead() ? ReadHeader() : WriteHeader();
}

HRESULT QRTVRXContainer::WriteHeader()
{
    // Runs when the container is opened and again in Commit, hence the return to position 0. The
    // fields take at most 1 + 4 + 4 = 9 bytes, which fit into HeaderSize.
    if (!_header || FAILED(_header->SetMinSize(HeaderSize)) || FAILED(_header->SetCurrentPosition(0)))
        return E_FAIL;
    _header->WriteUChar(NativeOrder);
    if (_sceneVersion >= QRTStreamVersion::ContainerOrder)
        _header->WriteULong(_sceneVersion);
    _header->WriteULong(_version);
    return S_OK;
}

HRESULT QRTVRXContainer::ReadHeader()
{
    if (!_header || FAILED(_header->SetCurrentPosition(0)))
        return E_FAIL;
    unsigned char order = 0;
    _header->ReadUChar(order);
    // Has to come before the first number is read: a version 3 in the other byte order would come
    // out as 50331648. The order itself is one byte and reads the same either way.
    if (order != NativeOrder)
        _header->SetConversion(1);
    _header->ReadULong(_version);
    if (_sceneVersion < QRTStreamVersion::ContainerVersions)
        return S_OK;
    // Assumed for headers that hold just one number, the container's own version. If that number
    // reaches ContainerVersions it is the scene's instead, and the container's follows it.
    _sceneVersion = QRTStreamVersion::ContainerVersions;
    if (_version >= QRTStreamVersion::ContainerVersions) { // containers have small numbers: this is the scene's
        _sceneVersion = _version;
        _header->ReadULong(_version);
    }
    // MakeStreamer copies this version, like the conversion, from the header to each later
    // streamer.
    _header->SetCurrentVersion(static_cast<int>(_sceneVersion));
    return S_OK;
}

// --- Streams ---------------------------------------------------------------------------------------------------------

std::unique_ptr<QRTStreamer> QRTVRXContainer::MakeStreamer(QRTStream* stream, const char* name)
{
    constexpr int Data = 2, BlockSize = 10240;
    const bool isDirect = !IsRead() && (_mode & QRTVrxDirect);
    if (!stream)
        return nullptr;
    // A container that isn't read needs either the direct or the in-memory mode. With neither, the
    // stream is closed here, as no streamer will take it over.
    if (!IsRead() && !isDirect && !(_mode & QRTVrxInMemory)) {
        stream->Close();
        return nullptr;
    }
    try {
        if (isDirect)
            stream->SetType(Data, BlockSize);
        auto streamer = std::make_unique<QRTStreamer>(stream, name, isDirect);
        streamer->SetConversion(_header ? _header->GetConversion() : 0);
        streamer->SetCurrentVersion(_header ? _header->GetCurrentVersion() : static_cast<int>(_sceneVersion));
        streamer->SetContainer(this);
        return streamer;
    } catch (const QRTError&) {
        return nullptr;
    }
}

QRTStreamer* QRTVRXContainer::Add(QRTStream* stream, const char* name)
{
    auto streamer = MakeStreamer(stream, name);
    // The vector holds pointers to the streamers, so those given to callers stay valid when it
    // grows.
    return streamer ? _streamers.emplace_back(std::move(streamer)).get() : nullptr;
}

QRTStreamer* QRTVRXContainer::Find(const char* name) const
{
    // The header's streamer is not in _streamers. Asking for the container's own name gives this
    // one rather than opening the stream twice.
    if (_header && _name == name)
        return _header.get();
    const auto found = std::find_if(_streamers.begin(), _streamers.end(), [name](const auto& streamer) {
        return std::string_view(streamer->GetName()) == name;
    });
    return found != _streamers.end() ? found->get() : nullptr;
}

QRTStreamer* QRTVRXContainer::GetStreamer()
{
    // In older scenes the content follows the header in the same stream.
    if (_sceneVersion < QRTStreamVersion::MainStreams)
        return _header.get();
    QRTStreamer* const streamer = GetStreamer(ContentName);
    // Only a written container creates the missing stream; a reader gets null.
    return streamer || !IsWritten() ? streamer : CreateStreamer(ContentName);
}

QRTStreamer* QRTVRXContainer::GetStreamer(const char* name)
{
    if (!name)
        return nullptr;
    if (QRTStreamer* const known = Find(name))
        return known;
    // After MakeStandalone there is no storage, so only streamers already known are found.
    return _storage ? Add(_storage->OpenStream(name), name) : nullptr;
}

QRTStreamer* QRTVRXContainer::CreateStreamer(const char* name)
{
    if (!name || !IsWritten() || !_storage)
        return nullptr;
    if (QRTStreamer* const known = Find(name))
        return known;
    return Add(_storage->CreateStream(name), name);
}

// --- Containers ------------------------------------------------------------------------------------------------------

QRTVRXContainer* QRTVRXContainer::GetRootContainer()
{
    QRTVRXContainer* root = this;
    while (root->_father)
        root = root->_father;
    return root;
}

QRTVRXContainer* QRTVRXContainer::FindChild(const char* name) const
{
    const auto found =
        std::find_if(_children.begin(), _children.end(), [name](const auto* child) { return child->_name == name; });
    return found != _children.end() ? *found : nullptr;
}

QRTVRXContainer* QRTVRXContainer::Add(QRTVRXContainer* child)
{
    // Doesn't look for duplicates: callers must have tried FindChild first. From here on the child
    // is deleted with this container.
    child->_father = this;
    _children.push_back(child);
    return child;
}

QRTVRXContainer* QRTVRXContainer::GetChildContainer(const char* name)
{
    if (!name)
        return nullptr;
    if (QRTVRXContainer* const known = FindChild(name))
        return known;
    QRTStorage* const storage = _storage ? _storage->OpenStorage(name) : nullptr;
    // The scene version isn't passed on, because the child reads it from its own header.
    // CreateChildContainer does pass it, since there the child writes that header.
    return storage ? Add(new QRTVRXContainer(name, storage, _mode)) : nullptr;
}

QRTVRXContainer* QRTVRXContainer::CreateChildContainer(const char* name)
{
    if (!name || !IsWritten() || !_storage)
        return nullptr;
    if (QRTVRXContainer* const known = FindChild(name))
        return known;
    QRTStorage* const storage = _storage->CreateStorage(name);
    return storage ? Add(new QRTVRXContainer(name, storage, _sceneVersion, _mode)) : nullptr;
}

HRESULT QRTVRXContainer::RegisterChildContainer(QRTVRXContainer* container)
{
    // Takes only a named container that has no storage, header or father, and whose name is still
    // free here. On failure it remains the caller's; on success this container owns it.
    if (!container || !IsWritten() || !_storage || container->_name.empty() || container->_storage ||
        container->_header || container->_father || FindChild(container->GetName()))
        return E_FAIL;
    QRTStorage* const storage = _storage->CreateStorage(container->GetName());
    if (!storage)
        return E_FAIL;
    // Storage and mode must be set before OpenHeader, which uses both.
    container->_storage = storage;
    container->_mode = _mode;
    container->OpenHeader();
    Add(container);
    return S_OK;
}

const QRTListValQRTUnicodeString* QRTVRXContainer::GetApplicativeFilter() const
{
    const QRTVRXContainer* container = this;
    // The nearest filter hides those further up; they are not merged.
    while (!container->_filter && container->_father)
        container = container->_father;
    return container->_filter.get();
}

HRESULT QRTVRXContainer::SetApplicativeFilters(const QRTListValQRTUnicodeString& names)
{
    // The first call gives this container a filter of its own, which from then on replaces the
    // inherited one here and below.
    if (!_filter)
        _filter = std::make_unique<QRTListValQRTUnicodeString>();
    _filter->Append(names);
    return S_OK;
}

// --- The whole -------------------------------------------------------------------------------------------------------

HRESULT QRTVRXContainer::Commit()
{
    if (!IsWritten())
        return E_FAIL;
    // Inner containers first, the own storage last. The first failure ends the whole, but what was
    // committed before it is not taken back.
    for (QRTVRXContainer* const child : _children)
        if (FAILED(child->Commit()))
            return E_FAIL;
    // The header is written anew because SetVersion may have been called since it was opened.
    if (_header && (FAILED(WriteHeader()) || FAILED(_header->Commit())))
        return E_FAIL;
    for (const auto& streamer : _streamers)
        if (FAILED(streamer->Commit()))
            return E_FAIL;
    return !_storage || SUCCEEDED(_storage->Commit()) ? S_OK : E_FAIL;
}

HRESULT QRTVRXContainer::MakeStandalone(int, int recursive)
{
    constexpr int StorageKind = 1;
    if (!IsRead() || !_storage)
        return E_FAIL;
    // Goes through what the storage holds, not through the known children and streamers, so parts
    // that nobody has asked for are loaded as well. The header's stream is among them and is found
    // by its name. With recursive 0, inner storages are passed over.
    for (const QRTStgElement& element : _storage->GetElements()) {
        const QRTString name = element.name.ConvertToString();
        if (element.kind == StorageKind) {
            QRTVRXContainer* const child = recursive ? GetChildContainer(name) : nullptr;
            if (recursive && (!child || FAILED(child->MakeStandalone(0, 1))))
                return E_FAIL;
        } else {
            QRTStreamer* const streamer = GetStreamer(name);
            if (!streamer || FAILED(streamer->MakeStandalone()))
                return E_FAIL;
        }
    }
    // Reached only when everything was loaded; after a failure the storage stays open.
    LeaveStorage(false);
    return S_OK;
}

// --- For whoever looks for a fault -----------------------------------------------------------------------------------

namespace {

constexpr int Width = 70;

std::string GetMargin(int rank)
{
    return std::string(rank + 1, '|');
}

std::string GetRule(int rank)
{
    // Bars and dashes together give lines of equal length: rank 2 has 3 bars and 68 dashes, rank 0
    // has 1 and 70. From rank 70 on there are no dashes; a negative count would turn into a huge
    // size.
    return GetMargin(rank) + std::string(std::max(Width - rank, 0), '-');
}

// Lists the streams of a storage within its frame, then each inner storage below it, one rank
// deeper. Inner storages are opened just for this and closed again.
void DumpStorage(QRTStorage& storage, int rank)
{
    constexpr int StorageKind = 1;
    const std::vector<QRTStgElement> elements = storage.GetElements();
    std::printf("%s\n%s Storage %s", GetRule(rank).c_str(), GetMargin(rank).c_str(),
                storage.GetName().ConvertToString().ConvertToChar());
    for (const QRTStgElement& element : elements)
        if (element.kind != StorageKind)
            std::printf("\n%s   Stream %s (%llu bytes)", GetMargin(rank).c_str(),
                        element.name.ConvertToString().ConvertToChar(), static_cast<unsigned long long>(element.size));
    std::printf("\n%s\n", GetRule(rank).c_str());
    for (const QRTStgElement& element : elements)
        if (QRTStorage* const inner = element.kind == StorageKind ? storage.OpenStorage(element.name) : nullptr) {
            DumpStorage(*inner, rank + 1);
            inner->Close();
        }
}

} // namespace

void QRTVRXContainer::Dump()
{
    Dump(0);
}

// Shows only what has been opened so far, whereas DumpStructure lists what the storage holds.
void QRTVRXContainer::Dump(int rank) const
{
    std::printf("%s\n%s Container %s - V%u (%s%s)\n", GetRule(rank).c_str(), GetMargin(rank).c_str(), GetName(),
                _version, IsRead() ? "Read " : "Write ", _mode & QRTVrxDirect ? "Direct" : "Memory");
    const auto dump = [&](const QRTStreamer& streamer) {
        const std::string size =
            streamer.GetLength() > 0 ? std::to_string(streamer.GetLength()) + " bytes" : std::string("No data");
        std::printf("%s -> Streamer %s - Conversion %s (%s)\n", GetMargin(rank).c_str(), streamer.GetName(),
                    streamer.GetConversion() ? "ON" : "OFF", size.c_str());
    };
    if (_header)
        dump(*_header);
    for (const auto& streamer : _streamers)
        dump(*streamer);
    std::printf("%s\n", GetRule(rank).c_str());
    for (const QRTVRXContainer* const child : _children)
        child->Dump(rank + 1);
}

void QRTVRXContainer::DumpStructure()
{
    if (_storage)
        DumpStorage(*_storage, 0);
}

// --- Paths -----------------------------------------------------------------------------------------------------------

QRTVRXContainerPath* QRTVRXContainerPath::ParsePath(const QRTUnicodeString& text, const QRTUnicodeString& separator)
{
    auto* const path = new QRTVRXContainerPath;
    const std::u16string_view all(text.ConvertToUCChar(), text.GetLengthInChar()),
        between(separator.ConvertToUCChar(), separator.GetLengthInChar());
    const auto add = [&](std::u16string_view name) {
        path->AppendContainer(QRTUnicodeString(name.data(), static_cast<int>(name.size())));
    };
    std::size_t begin = 0;
    // With "/" between names, "A//B" gives "A", "" and "B", while "/A/" gives just "A": a
    // separator at position 0 adds nothing, nor does an empty rest. An empty separator would be
    // found at the same place forever, so it skips the loop and the whole text becomes one name.
    for (std::size_t at = 0; !between.empty() && (at = all.find(between, begin)) != all.npos;) {
        if (at > 0)
            add(all.substr(begin, at - begin));
        begin = at + between.size();
    }
    if (begin < all.size())
        add(all.substr(begin));
    return path;
}

void QRTVRXContainerPath::RemoveContainer(const QRTUnicodeString& name)
{
    // A name that isn't there leaves the path as it is.
    if (const auto found = std::find(_names.begin(), _names.end(), name); found != _names.end())
        _names.erase(found);
}
