#include "system/CompoundFile.h"

#include "system/As.h"
#include "system/LockBytes.h"
#include "system/QRTStorage.h"
#include "system/StoredNumber.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <span>

namespace QRTInternal {

namespace {

constexpr std::uint64_t Page = 4096;
constexpr std::uint64_t LockedPage = 0x7FFFF000; // belongs to nobody in large files; small ones end before it
constexpr std::uint32_t SmallSector = 512, LargeSector = 4096, ShortSector = 64;
constexpr std::size_t TableStartsInHeader = 109;

enum Sector : std::uint32_t {
    Free = 0xFFFFFFFF,
    LastOfChain = 0xFFFFFFFE,
    OfTable = 0xFFFFFFFD,
    OfTableStarts = 0xFFFFFFFC,
    Largest = 0xFFFFFFFA
};
enum EntryKind : std::uint8_t { NoEntry = 0, FolderEntry = 1, StreamEntry = 2, RootEntry = 5 };
constexpr std::uint32_t Nobody = 0xFFFFFFFF; // among entries

struct Header
{
    std::uint8_t signature[8] = {0xD0, 0xCF, 0x11, 0xE0, 0xA1, 0xB1, 0x1A, 0xE1};
    std::uint8_t classId[16] = {};
    Little16 minorVersion = 0x3E, version = 3, byteOrder = 0xFFFE;
    Little16 sectorShift = 9, shortShift = 6;
    std::uint8_t reserved[6] = {};
    Little32 folderSectors, tableSectors, firstOfFolders, transaction, smallestInFile = 4096;
    Little32 firstOfShortTable = LastOfChain, shortTableSectors;
    Little32 firstOfTableStarts = LastOfChain, tableStartSectors;
    Little32 tableStarts[TableStartsInHeader];
};
static_assert(sizeof(Header) == 512);

struct Entry
{
    static constexpr std::size_t MostUnits = 32; // with the zero behind them

    Little16 name[MostUnits] = {};
    Little16 nameBytes;
    std::uint8_t kind = NoEntry, isBlack = 1;
    Little32 left = Nobody, right = Nobody, child = Nobody;
    std::uint8_t classId[16] = {};
    Little32 state;
    Little64 created, changed;
    Little32 firstSector;
    Little64 size;
};
static_assert(sizeof(Entry) == 128);

constexpr std::uint64_t RoundUp(std::uint64_t value, std::uint64_t step)
{
    return (value + step - 1) / step * step;
}

char16_t GetCapital(char16_t unit)
{
    const bool isSmall = (unit >= u'a' && unit <= u'z') || (unit >= 0xE0 && unit <= 0xFE && unit != 0xF7);
    return isSmall ? static_cast<char16_t>(unit - 0x20) : unit;
}

/// `done` by reference: the call that sets it may stand beside it.
bool IsWhole(HRESULT result, const std::uint64_t& done, std::uint64_t size)
{
    return SUCCEEDED(result) && done == size;
}

} // namespace

bool ShortNamesFirst::operator()(const QRTUnicodeString& a, const QRTUnicodeString& b) const
{
    if (a.GetLengthInChar() != b.GetLengthInChar())
        return a.GetLengthInChar() < b.GetLengthInChar();
    const std::u16string_view first(a.ConvertToUCChar(), a.GetLengthInChar()),
        second(b.ConvertToUCChar(), b.GetLengthInChar());
    return std::lexicographical_compare(first.begin(), first.end(), second.begin(), second.end(),
                                        [](char16_t x, char16_t y) { return GetCapital(x) < GetCapital(y); });
}

// --- Space -----------------------------------------------------------------------------------------------------------

std::shared_ptr<CompoundFile> CompoundFile::Create(const char* path)
{
    auto file = std::make_shared<CompoundFile>();
    file->_replacement = std::make_unique<QRTFileReplacement>(path);
    std::FILE* const opened = file->_replacement->GetFile();
    if (!opened)
        return nullptr;
    file->_bytes = QRTRef<QRTILockBytes2>::Take(new FileLockBytes(fileno(opened)));
    file->_isWriting = true;
    file->_end = Page; // behind the header
    return file;
}

std::shared_ptr<CompoundFile> CompoundFile::Create(QRTILockBytes2& target)
{
    if (const auto* const bytes = As<FileLockBytes>(&target)) {
        auto file = Create(bytes->GetPath().c_str());
        if (file)
            file->_target = QRTRef(&target);
        return file;
    }
    auto file = std::make_shared<CompoundFile>();
    file->_bytes = QRTRef<QRTILockBytes2>::Take(new MemoryLockBytes);
    file->_target = QRTRef(&target);
    file->_isWriting = true;
    file->_end = Page;
    return file;
}

/// Of this size, or smaller where the locked page is near.
StoragePiece CompoundFile::Take(std::uint64_t size)
{
    const std::lock_guard lock(_mutex);
    for (auto piece = _free.begin(); piece != _free.end(); ++piece) {
        const auto [offset, room] = *piece;
        if (room < size)
            continue;
        _free.erase(piece);
        if (room > size)
            _free[offset + size] = room - size;
        return {offset, size};
    }
    if (_end == LockedPage)
        _end += Page;
    if (_end < LockedPage)
        size = std::min(size, LockedPage - _end);
    const std::uint64_t offset = _end;
    _end += size;
    return {offset, size};
}

/// For the next stream, which finds it empty.
void CompoundFile::GiveBack(StoragePiece piece)
{
    if (piece.size == 0)
        return;
    Erase(piece);
    const std::lock_guard lock(_mutex);
    auto next = _free.lower_bound(piece.offset);
    if (next != _free.end() && piece.offset + piece.size == next->first) {
        piece.size += next->second;
        next = _free.erase(next);
    }
    if (next != _free.begin())
        if (const auto before = std::prev(next); before->first + before->second == piece.offset) {
            piece = {before->first, before->second + piece.size};
            _free.erase(before);
        }
    if (piece.offset + piece.size == _end)
        _end = piece.offset;
    else
        _free[piece.offset] = piece.size;
}

void CompoundFile::Erase(StoragePiece piece)
{
    static constexpr std::array<char, Page> zeros = {};
    QRTStgElement state = {};
    _bytes->Stat(state); // nothing was written behind the end
    const std::uint64_t end = std::min(piece.offset + piece.size, state.size);
    for (std::uint64_t at = piece.offset; at < end;) {
        const std::uint64_t size = std::min<std::uint64_t>(end - at, zeros.size());
        std::uint64_t done = 0;
        _hasFailed |= !IsWhole(_bytes->WriteAt(at, zeros.data(), size, &done), done, size);
        at += size;
    }
}

void CompoundFile::Resize(StorageContent& content, std::uint64_t size)
{
    constexpr std::uint64_t SmallestPiece = Page, LargestPiece = 16 << 20;
    std::uint64_t room = 0;
    for (const StoragePiece& piece : content.pieces)
        room += piece.size;
    while (room < size) { // pieces double, so that a stream stays in few of them
        const std::uint64_t usual =
            content.pieces.empty() ? SmallestPiece : std::min(2 * content.pieces.back().size, LargestPiece);
        const StoragePiece piece = Take(std::max(usual, RoundUp(size - room, Page)));
        room += piece.size;
        if (!content.pieces.empty() && content.pieces.back().offset + content.pieces.back().size == piece.offset)
            content.pieces.back().size += piece.size;
        else
            content.pieces.push_back(piece);
    }
    if (size < content.size) { // what is cut off must not come back when the stream grows again
        std::uint64_t begin = 0;
        for (const StoragePiece& piece : content.pieces) {
            const std::uint64_t from = std::clamp(size, begin, begin + piece.size),
                                to = std::min(content.size, begin + piece.size);
            if (from < to)
                Erase({piece.offset + from - begin, to - from});
            begin += piece.size;
        }
    }
    content.size = size;
}

void CompoundFile::GiveBackRest(StorageContent& content)
{
    std::uint64_t begin = 0;
    const std::uint64_t used = RoundUp(content.size, Page);
    for (StoragePiece& piece : content.pieces) {
        const std::uint64_t kept = std::clamp(used, begin, begin + piece.size) - begin;
        begin += piece.size;
        GiveBack({piece.offset + kept, piece.size - kept});
        piece.size = kept;
    }
    std::erase_if(content.pieces, [](const StoragePiece& piece) { return piece.size == 0; });
}

// --- Streams ---------------------------------------------------------------------------------------------------------

namespace {

/// use(offset in the file, offset in the data, size) for the pieces of a part.
template <class Use>
bool ForEachPart(const StorageContent& content, std::uint64_t position, std::uint64_t size, Use use)
{
    std::uint64_t begin = 0, done = 0;
    for (const StoragePiece& piece : content.pieces) {
        const std::uint64_t from = position + done;
        if (done < size && from >= begin && from < begin + piece.size) {
            const std::uint64_t count = std::min(size - done, begin + piece.size - from);
            if (!use(piece.offset + from - begin, done, count))
                return false;
            done += count;
        }
        begin += piece.size;
    }
    return done == size;
}

} // namespace

bool CompoundFile::ReadAt(const StorageContent& content, std::uint64_t position, char* data, std::uint64_t size)
{
    return ForEachPart(content, position, size, [&](std::uint64_t offset, std::uint64_t at, std::uint64_t count) {
        std::uint64_t done = 0;
        const HRESULT result = _bytes->ReadAt(offset, data + at, count, &done);
        if (_isWriting && SUCCEEDED(result) && done < count) { // room that nobody has written yet
            std::memset(data + at + done, 0, count - done);
            done = count;
        }
        return IsWhole(result, done, count);
    });
}

bool CompoundFile::WriteAt(StorageContent& content, std::uint64_t position, const char* data, std::uint64_t size)
{
    if (position + size > content.size)
        Resize(content, position + size);
    const bool isWritten =
        ForEachPart(content, position, size, [&](std::uint64_t offset, std::uint64_t at, std::uint64_t count) {
            std::uint64_t done = 0;
            const HRESULT result = _bytes->WriteAt(offset, data + at, count, &done);
            return IsWhole(result, done, count);
        });
    _hasFailed |= !isWritten;
    return isWritten;
}

// --- Reading ---------------------------------------------------------------------------------------------------------

/// Everything is checked against the length of the file: a damaged one ends no process.
class CompoundFile::Reader
{
public:
    explicit Reader(CompoundFile& file) : _file(file) {}

    HRESULT Read(std::shared_ptr<StorageFolder>& root)
    {
        QRTStgElement state = {};
        Header header;
        if (FAILED(_file._bytes->Stat(state)) || state.size < sizeof header || !ReadAt(0, &header, sizeof header) ||
            std::memcmp(header.signature, Header().signature, sizeof header.signature) != 0)
            return QRTStgNoStorage;
        _length = state.size;
        const bool isLarge = header.version == 4;
        const std::uint32_t sector = isLarge ? LargeSector : SmallSector;
        if ((!isLarge && header.version != 3) || header.byteOrder != 0xFFFE ||
            header.sectorShift != (isLarge ? 12 : 9) || header.shortShift != 6 ||
            header.smallestInFile != StorageContent::SmallestInFile)
            return QRTStgDamaged;
        _file._sectors.size = sector;
        return ReadTable(header) && ReadFolders(header, root) ? S_OK : QRTStgDamaged;
    }

private:
    bool ReadAt(std::uint64_t offset, void* data, std::uint64_t size)
    {
        std::uint64_t done = 0;
        return IsWhole(_file._bytes->ReadAt(offset, data, size, &done), done, size);
    }
    std::uint64_t GetOffset(std::uint32_t sector) const { return (std::uint64_t{sector} + 1) * _file._sectors.size; }
    bool IsInFile(std::uint32_t sector) const { return sector <= Largest && GetOffset(sector) < _length; }

    /// A sector of numbers; the file may end within its last one.
    bool ReadNumbers(std::uint32_t sector, std::vector<std::uint32_t>& numbers)
    {
        std::vector<Little32> stored(_file._sectors.size / sizeof(Little32), Little32(Free));
        if (!IsInFile(sector) || !ReadAt(GetOffset(sector), stored.data(),
                                         std::min<std::uint64_t>(_file._sectors.size, _length - GetOffset(sector))))
            return false;
        numbers.insert(numbers.end(), stored.begin(), stored.end());
        return true;
    }

    bool ReadTable(const Header& header)
    {
        const std::uint32_t perSector = _file._sectors.size / sizeof(Little32);
        const std::uint64_t most = _length / _file._sectors.size / perSector + 1;
        std::vector<std::uint32_t> starts(std::begin(header.tableStarts), std::end(header.tableStarts));
        std::uint32_t next = header.firstOfTableStarts;
        for (std::uint64_t read = 0; next <= Largest; ++read) {
            if (read > most || !ReadNumbers(next, starts))
                return false;
            next = starts.back();
            starts.pop_back();
        }
        if (header.tableSectors > most || header.tableSectors > starts.size())
            return false;
        std::vector<std::uint32_t>& table = _file._sectors.next;
        table.reserve(std::size_t{header.tableSectors} * perSector);
        for (std::uint32_t i = 0; i < header.tableSectors; ++i)
            if (!ReadNumbers(starts[i], table))
                return false;
        return true;
    }

    bool ReadChain(std::uint32_t first, std::uint64_t size, std::vector<char>& data)
    {
        StorageContent content;
        content.size = size;
        data.resize(size);
        return _file.FindPieces(first, size, content.pieces) && _file.ReadAt(content, 0, data.data(), size);
    }

    /// The length of a chain that tells its end alone.
    std::uint64_t Measure(std::uint32_t sector) const
    {
        std::uint64_t count = 0;
        const std::vector<std::uint32_t>& next = _file._sectors.next;
        for (; sector < next.size() && count <= next.size(); sector = next[sector])
            ++count;
        return count <= next.size() ? count * _file._sectors.size : 0;
    }

    bool ReadFolders(const Header& header, std::shared_ptr<StorageFolder>& root)
    {
        std::vector<char> data;
        if (!ReadChain(header.firstOfFolders, Measure(header.firstOfFolders), data) || data.size() < sizeof(Entry))
            return false;
        _entries.resize(data.size() / sizeof(Entry));
        std::memcpy(_entries.data(), data.data(), _entries.size() * sizeof(Entry));
        if (_entries[0].kind != RootEntry)
            return false;
        const std::uint64_t shortSize = GetSize(_entries[0]);
        StorageContent& shortStreams = _file._sectors.shortStreams;
        if (shortSize > 0) {
            if (shortSize > _length || !ReadChain(header.firstOfShortTable, Measure(header.firstOfShortTable), data) ||
                !_file.FindPieces(_entries[0].firstSector, shortSize, shortStreams.pieces))
                return false;
            shortStreams.size = shortSize;
            std::vector<Little32> stored(data.size() / sizeof(Little32));
            if (!stored.empty())
                std::memcpy(stored.data(), data.data(), stored.size() * sizeof(Little32));
            _file._sectors.nextShort.assign(stored.begin(), stored.end());
        }
        root = std::make_shared<StorageFolder>();
        return ReadTree(*root);
    }

    std::uint64_t GetSize(const Entry& entry) const
    {
        const std::uint64_t size = entry.size; // older writers left noise in the upper half
        return _file._sectors.size == SmallSector ? size & 0xFFFFFFFF : size;
    }

    bool ReadTree(StorageFolder& root)
    {
        struct Place
        {
            std::uint32_t entry;
            StorageFolder* folder;
        };
        std::vector<bool> isSeen(_entries.size());
        isSeen[0] = true;
        std::vector<Place> open = {{_entries[0].child, &root}};
        while (!open.empty()) {
            const auto [number, folder] = open.back();
            open.pop_back();
            if (number == Nobody)
                continue;
            if (number >= _entries.size() || isSeen[number])
                return false;
            isSeen[number] = true;
            const Entry& entry = _entries[number];
            const std::size_t units = entry.nameBytes / 2;
            if (units < 1 || units > Entry::MostUnits || (entry.kind != FolderEntry && entry.kind != StreamEntry))
                return false;
            char16_t name[Entry::MostUnits];
            std::copy_n(entry.name, units, name);
            const QRTUnicodeString text(name, static_cast<int>(units) - 1);
            if (folder->elements.contains(text))
                return false;
            StorageElement element;
            if (entry.kind == FolderEntry) {
                element.folder = std::make_shared<StorageFolder>();
                open.push_back({entry.child, element.folder.get()});
            } else {
                element.content = std::make_shared<StorageContent>();
                element.content->size = GetSize(entry);
                if (element.content->size > _length)
                    return false;
                if (element.content->size > 0)
                    element.content->firstSector = entry.firstSector;
            }
            folder->elements.emplace(text, std::move(element));
            open.push_back({entry.left, folder});
            open.push_back({entry.right, folder});
        }
        return true;
    }

    CompoundFile& _file;
    std::uint64_t _length = 0;
    std::vector<Entry> _entries;
};

HRESULT CompoundFile::Read(QRTRef<QRTILockBytes2> bytes, std::shared_ptr<CompoundFile>& file,
                           std::shared_ptr<StorageFolder>& root)
{
    file = std::make_shared<CompoundFile>();
    file->_bytes = std::move(bytes);
    return Reader(*file).Read(root);
}

/// Sectors that follow each other make one piece.
bool CompoundFile::FindPieces(std::uint32_t sector, std::uint64_t size, std::vector<StoragePiece>& pieces) const
{
    for (std::uint64_t left = RoundUp(size, _sectors.size); left > 0; left -= _sectors.size) {
        if (sector >= _sectors.next.size())
            return false;
        const std::uint64_t offset = (std::uint64_t{sector} + 1) * _sectors.size;
        if (!pieces.empty() && pieces.back().offset + pieces.back().size == offset)
            pieces.back().size += _sectors.size;
        else
            pieces.push_back({offset, _sectors.size});
        sector = _sectors.next[sector];
    }
    return true;
}

bool CompoundFile::Find(StorageContent& content)
{
    if (!content.firstSector)
        return true;
    std::uint32_t sector = *content.firstSector;
    if (content.size >= StorageContent::SmallestInFile) {
        std::vector<StoragePiece> pieces;
        if (!FindPieces(sector, content.size, pieces))
            return false;
        content.pieces = std::move(pieces);
    } else {
        std::vector<char> few(content.size);
        for (std::uint64_t at = 0; at < content.size; at += ShortSector) {
            const std::uint64_t count = std::min<std::uint64_t>(ShortSector, content.size - at);
            if (sector >= _sectors.nextShort.size() ||
                !ReadAt(_sectors.shortStreams, std::uint64_t{sector} * ShortSector, few.data() + at, count))
                return false;
            sector = _sectors.nextShort[sector];
        }
        content.few = std::move(few);
    }
    content.firstSector.reset();
    return true;
}

// --- Commit ----------------------------------------------------------------------------------------------------------

class CompoundFile::Writer
{
public:
    explicit Writer(CompoundFile& file) : _file(file) {}

    bool Write(const StorageFolder& root)
    {
        _entries.emplace_back();
        SetName(_entries[0], u"Root Entry");
        _entries[0].kind = RootEntry;
        const std::uint32_t child = AddFolder(root);
        _entries[0].child = child;
        ChooseSectors();
        WriteShortStreams();
        _shortTable.resize(RoundUp(_shortTable.size(), _sector / sizeof(Little32)), Little32(Free));
        _entries.resize(RoundUp(_entries.size(), _sector / sizeof(Entry)));
        const auto shortTable = MakeStream(_shortTable.size() * sizeof(Little32));
        const auto folders = MakeStream(_entries.size() * sizeof(Entry));
        for (const Chain& chain : _chains)
            if (chain.entry != Nobody)
                _entries[chain.entry].firstSector = GetFirst(*chain.content);

        Header header;
        header.version = _sector == SmallSector ? 3 : 4;
        header.sectorShift = _sector == SmallSector ? 9 : 12;
        header.folderSectors = _sector == SmallSector ? 0 : CountSectors(*folders);
        header.firstOfFolders = GetFirst(*folders);
        header.firstOfShortTable = GetFirst(*shortTable);
        header.shortTableSectors = CountSectors(*shortTable);
        return Store(*shortTable, _shortTable.data()) && Store(*folders, _entries.data()) && WriteTable(header) &&
               SUCCEEDED(_file._bytes->Flush()) && WriteBytes(0, &header, sizeof header);
    }

private:
    struct Chain
    {
        std::shared_ptr<const StorageContent> content;
        std::uint32_t entry; // Nobody: it is the file's own
    };

    static void SetName(Entry& entry, std::u16string_view name)
    {
        std::copy(name.begin(), name.end(), entry.name);
        entry.nameBytes = static_cast<std::uint16_t>(2 * (name.size() + 1));
    }

    // --- Folders: the elements of each make a balanced tree

    std::uint32_t AddFolder(const StorageFolder& folder)
    {
        std::vector<std::uint32_t> numbers;
        for (const auto& [name, element] : folder.elements) {
            const auto number = static_cast<std::uint32_t>(_entries.size());
            numbers.push_back(number);
            _entries.emplace_back();
            SetName(_entries[number], {name.ConvertToUCChar(), static_cast<std::size_t>(name.GetLengthInChar())});
            if (element.folder) {
                _entries[number].kind = FolderEntry;
                const std::uint32_t child = AddFolder(*element.folder);
                _entries[number].child = child;
            } else {
                _entries[number].kind = StreamEntry;
                AddContent(number, element.content);
            }
        }
        int depth = 0; // of the full part of the tree: what hangs below it is red
        while (numbers.size() + 1 >= std::size_t{2} << depth)
            ++depth;
        return Balance(numbers, depth);
    }

    std::uint32_t Balance(std::span<const std::uint32_t> numbers, int depth)
    {
        if (numbers.empty())
            return Nobody;
        const std::size_t middle = numbers.size() / 2;
        Entry& entry = _entries[numbers[middle]];
        entry.isBlack = depth > 0;
        entry.left = Balance(numbers.first(middle), depth - 1);
        entry.right = Balance(numbers.subspan(middle + 1), depth - 1);
        return numbers[middle];
    }

    void AddContent(std::uint32_t number, const std::shared_ptr<const StorageContent>& content)
    {
        Entry& entry = _entries[number];
        entry.size = content->size;
        if (content->size >= StorageContent::SmallestInFile) {
            _chains.push_back({content, number});
            return;
        }
        entry.firstSector = LastOfChain;
        if (content->size == 0)
            return;
        entry.firstSector = static_cast<std::uint32_t>(_shortTable.size());
        _shortStreams.push_back(content);
        for (std::uint64_t at = ShortSector; at < content->size; at += ShortSector)
            _shortTable.push_back(static_cast<std::uint32_t>(_shortTable.size()) + 1);
        _shortTable.push_back(LastOfChain);
    }

    // --- The file's own streams

    std::shared_ptr<StorageContent> MakeStream(std::uint64_t size)
    {
        const auto content = std::make_shared<StorageContent>();
        _file.Resize(*content, size);
        _file.GiveBackRest(*content);
        _chains.push_back({content, Nobody});
        return content;
    }
    bool Store(StorageContent& content, const void* data)
    {
        return _file.WriteAt(content, 0, static_cast<const char*>(data), content.size);
    }

    void WriteShortStreams()
    {
        constexpr std::size_t Gathered = 1 << 20;
        const auto all = MakeStream(_shortTable.size() * ShortSector);
        _chains.back().entry = 0;
        _entries[0].size = all->size;
        std::vector<char> data;
        std::uint64_t position = 0;
        const auto write = [&] {
            _file.WriteAt(*all, position, data.data(), data.size());
            position += data.size();
            data.clear();
        };
        for (const auto& stream : _shortStreams) {
            data.insert(data.end(), stream->few.begin(), stream->few.end());
            data.resize(RoundUp(data.size(), ShortSector));
            if (data.size() >= Gathered)
                write();
        }
        write();
    }

    // --- Sectors

    std::uint32_t GetSector(std::uint64_t offset) const { return static_cast<std::uint32_t>(offset / _sector - 1); }
    std::uint32_t GetFirst(const StorageContent& content) const
    {
        return content.size > 0 ? GetSector(content.pieces.front().offset) : std::uint32_t{LastOfChain};
    }
    std::uint32_t CountSectors(const StorageContent& content) const
    {
        return static_cast<std::uint32_t>(RoundUp(content.size, _sector) / _sector);
    }

    /// Small ones, unless what is to come may pass the locked page.
    void ChooseSectors()
    {
        constexpr std::uint64_t Reserve = 1 << 20;
        const std::uint64_t streams =
            _file._end + _shortTable.size() * (ShortSector + sizeof(Little32)) + _entries.size() * sizeof(Entry);
        const std::uint64_t table = streams / SmallSector * sizeof(Little32);
        _sector = streams + table + table / SmallSector + Reserve < LockedPage ? SmallSector : LargeSector;
    }

    /// use(sector) for each that the chain needs.
    template <class Use>
    void ForEachSector(const StorageContent& content, Use use) const
    {
        std::uint64_t left = CountSectors(content);
        for (const StoragePiece& piece : content.pieces)
            for (std::uint64_t at = 0; at < piece.size && left > 0; at += _sector, --left)
                use(GetSector(piece.offset + at));
    }

    /// Behind all that it tells of.
    bool WriteTable(Header& header)
    {
        const std::uint64_t perSector = _sector / sizeof(Little32);
        std::uint64_t first = Page / _sector - 1;
        for (const Chain& chain : _chains)
            ForEachSector(*chain.content,
                          [&](std::uint32_t sector) { first = std::max<std::uint64_t>(first, sector + 1); });
        std::uint64_t tableCount = 0, startCount = 0;
        const auto count = [&] {
            for (std::uint64_t before = ~std::uint64_t{0}; before != tableCount + startCount;) {
                before = tableCount + startCount;
                tableCount = (first + before + perSector - 1) / perSector;
                startCount = tableCount > TableStartsInHeader
                                 ? (tableCount - TableStartsInHeader + perSector - 2) / (perSector - 1)
                                 : 0;
            }
        };
        count();
        const std::uint64_t locked = GetSector(LockedPage);
        if (_sector == LargeSector && first <= locked && first + tableCount + startCount > locked) {
            first = locked + 1;
            count();
        }

        std::vector<Little32> table(tableCount * perSector, Little32(Free));
        for (const Chain& chain : _chains) {
            std::uint32_t before = LastOfChain;
            ForEachSector(*chain.content, [&](std::uint32_t sector) {
                if (before != LastOfChain)
                    table[before] = sector;
                table[sector] = LastOfChain;
                before = sector;
            });
        }
        const auto own = table.begin() + static_cast<std::ptrdiff_t>(first);
        std::fill_n(own, tableCount, Little32(OfTable));
        std::fill_n(own + static_cast<std::ptrdiff_t>(tableCount), startCount, Little32(OfTableStarts));
        if (_sector == LargeSector && locked < table.size())
            table[locked] = LastOfChain;

        // Where its sectors are: the first ones stand in the header, the others in sectors that lead to each other.
        std::vector<Little32> starts(startCount * perSector, Little32(Free));
        std::fill(std::begin(header.tableStarts), std::end(header.tableStarts), Little32(Free));
        for (std::uint64_t i = 0; i < tableCount; ++i) {
            const auto sector = static_cast<std::uint32_t>(first + i);
            const std::uint64_t at = i - TableStartsInHeader;
            (i < TableStartsInHeader ? header.tableStarts[i] : starts[at + at / (perSector - 1)]) = sector;
        }
        const auto firstOfStarts = static_cast<std::uint32_t>(first + tableCount);
        for (std::uint64_t i = 1; i <= startCount; ++i)
            starts[i * perSector - 1] =
                i < startCount ? firstOfStarts + static_cast<std::uint32_t>(i) : std::uint32_t{LastOfChain};
        header.tableSectors = static_cast<std::uint32_t>(tableCount);
        header.tableStartSectors = static_cast<std::uint32_t>(startCount);
        header.firstOfTableStarts = startCount > 0 ? firstOfStarts : std::uint32_t{LastOfChain};
        const std::uint64_t begin = (first + 1) * _sector, end = begin + (tableCount + startCount) * _sector;
        return SUCCEEDED(_file._bytes->SetSize(end)) &&
               WriteBytes(begin, table.data(), table.size() * sizeof(Little32)) &&
               WriteBytes(begin + tableCount * _sector, starts.data(), starts.size() * sizeof(Little32));
    }

    bool WriteBytes(std::uint64_t offset, const void* data, std::uint64_t size)
    {
        std::uint64_t done = 0;
        return size == 0 || IsWhole(_file._bytes->WriteAt(offset, data, size, &done), done, size);
    }

    CompoundFile& _file;
    std::uint32_t _sector = SmallSector;
    std::vector<Entry> _entries;
    std::vector<Chain> _chains;
    std::vector<std::shared_ptr<const StorageContent>> _shortStreams;
    std::vector<Little32> _shortTable;
};

/// The header goes last: until it is there, nobody takes the bytes for a compound file.
static HRESULT CopyTo(QRTILockBytes2& target, QRTILockBytes2& source)
{
    constexpr std::uint64_t Step = 1 << 20;
    QRTStgElement state = {};
    if (FAILED(source.Stat(state)) || FAILED(target.SetSize(0)) || FAILED(target.SetSize(state.size)))
        return E_FAIL;
    std::vector<char> data(std::min(Step, state.size));
    const auto copy = [&](std::uint64_t from, std::uint64_t size) {
        std::uint64_t read = 0, written = 0;
        return IsWhole(source.ReadAt(from, data.data(), size, &read), read, size) &&
               IsWhole(target.WriteAt(from, data.data(), size, &written), written, size);
    };
    for (std::uint64_t at = Page; at < state.size; at += Step)
        if (!copy(at, std::min(Step, state.size - at)))
            return E_FAIL;
    return SUCCEEDED(target.Flush()) && copy(0, std::min(Page, state.size)) ? target.Flush() : E_FAIL;
}

HRESULT CompoundFile::Commit(const StorageFolder& root)
{
    if (_isDone || _hasFailed || !Writer(*this).Write(root) || _hasFailed)
        return E_FAIL;
    _isDone = true;
    if (_replacement) {
        const HRESULT result = _replacement->Finish();
        if (_target)
            _target->Close(0); // from now on it shows the new file
        return result;
    }
    auto* const memory = As<MemoryLockBytes>(_target.Get());
    return memory && memory->TakeFrom(static_cast<MemoryLockBytes&>(*_bytes)) ? S_OK : CopyTo(*_target, *_bytes);
}

} // namespace QRTInternal
