/*
 * Opens an existing compound file and turns its folder entries into a tree of StorageFolder
 * objects. Read takes the header first, then the table of sectors, then the entries and the table
 * of the short streams, and each step needs what the one before it left in _sectors. Streams keep
 * just their size and first sector until Find follows their chain. Long ones then get pieces of
 * the file, while short ones are copied into memory.
 */
#include "system/CompoundFile.h"

#include "system/CompoundLayout.h"
#include "system/QRTStorage.h"

#include <algorithm>
#include <cstring>

namespace QRTInternal {

using namespace CompoundLayout;

/// Everything is checked against the length of the file: a damaged one ends no process.
class CompoundFile::Reader
{
public:
    explicit Reader(CompoundFile& file) : _file(file) {}

    // A file that is too short or has another signature is no compound file; once the signature
    // fits, whatever else is wrong counts as damage.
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
    // The header takes the place of one whole sector, hence the + 1: with 512 bytes, sector 0
    // begins at 512 and sector 3 at 2,048.
    std::uint64_t GetOffset(std::uint32_t sector) const { return (std::uint64_t{sector} + 1) * _file._sectors.size; }
    bool IsInFile(std::uint32_t sector) const { return sector <= Largest && GetOffset(sector) < _length; }

    /// A sector of numbers; the file may end within its last one.
    bool ReadNumbers(std::uint32_t sector, std::vector<std::uint32_t>& numbers)
    {
        // Numbers behind the end of the file count as Free: if 100 bytes of a 512-byte sector are
        // there, 25 are read and 103 keep this value.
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
        // The table sectors that the length of the file fills, and one more: 1 MiB has 2,048 small
        // sectors, which fill 16, so most is 17. This ends a chain of start sectors that runs in a
        // circle, and bounds what is reserved below.
        const std::uint64_t most = _length / _file._sectors.size / perSector + 1;
        std::vector<std::uint32_t> starts(std::begin(header.tableStarts), std::end(header.tableStarts));
        std::uint32_t next = header.firstOfTableStarts;
        for (std::uint64_t read = 0; next <= Largest; ++read) {
            if (read > most || !ReadNumbers(next, starts))
                return false;
            // The last number of such a sector leads to the next one and is no table sector, so it
            // is taken off before more are appended.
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
        // A count above the size of the table means that the chain runs in a circle; its length is
        // then 0, which for the folders ends in a refusal.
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
            // The size is held against the file first, because FindPieces makes as many steps as
            // the size demands.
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

    // Keeps its own list of open places, so the depth of the tree costs no call stack. Entries
    // reached by left and right go into the same folder, child leads into a new one. The order and
    // colours of the stored tree are not looked at, since the map sorts by itself.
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
            // Each entry may be reached once, which refuses circles as well as entries shared by
            // two folders.
            if (number >= _entries.size() || isSeen[number])
                return false;
            isSeen[number] = true;
            const Entry& entry = _entries[number];
            // Counts the zero behind the name too: "abc" is stored with 8 bytes, which gives 4
            // units and a text of 3.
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
                // The element owns the folder through a shared_ptr, so this pointer stays good
                // when the element moves into the map below.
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

// file is set even if reading fails, so look at the result first. _isWriting stays false,
// therefore CanWrite says no.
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
    // The size sets the number of steps, so a circular chain ends too, while one that is too short
    // runs into a number outside the table and fails. With 512-byte sectors, size 1,300 rounds up
    // to 1,536, and the chain 3, 4, 7 gives the pieces {2048, 1024} and {4096, 512}.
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

// Success clears firstSector, so later calls return at once. On failure the content stays as it
// was, because both branches fill a local vector first.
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
        // Short sectors are counted within the stream that holds them all, which has no header, so
        // there is no + 1. A stream of 100 bytes takes 64 from one and 36 from the next.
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

} // namespace QRTInternal
