/*
 * Completes a compound file whose long streams are already in place, and hands it over to its
 * destination. Commit lets Writer number the folders and streams, choose the sector size, store
 * the short streams, their table and the folders, and put the table of sectors behind them.
 * Entries, chains and the short table are gathered in memory, because first sectors are known only
 * after the space has been taken. The header comes last, and a file can be committed just once.
 */
#include "system/CompoundFile.h"

#include "system/As.h"
#include "system/CompoundLayout.h"
#include "system/LockBytes.h"

#include <algorithm>
#include <span>
#include <string_view>

namespace QRTInternal {

using namespace CompoundLayout;

class CompoundFile::Writer
{
public:
    explicit Writer(CompoundFile& file) : _file(file) {}

    // Call it once per Writer, since the root has to be entry 0. Long streams must have their
    // pieces in this file by now, and short ones their bytes in few.
    bool Write(const StorageFolder& root)
    {
        _entries.emplace_back();
        SetName(_entries[0], u"Root Entry");
        _entries[0].kind = RootEntry;
        // AddFolder lets _entries grow, so no reference into it may be held across this call.
        const std::uint32_t child = AddFolder(root);
        _entries[0].child = child;
        ChooseSectors();
        WriteShortStreams();
        _shortTable.resize(RoundUp(_shortTable.size(), _sector / sizeof(Little32)), Little32(Free));
        // Entries fill whole sectors: 5 of them become 8 with small sectors and 32 with large
        // ones, the added ones being NoEntry.
        _entries.resize(RoundUp(_entries.size(), _sector / sizeof(Entry)));
        const auto shortTable = MakeStream(_shortTable.size() * sizeof(Little32));
        const auto folders = MakeStream(_entries.size() * sizeof(Entry));
        // Only now do all these chains have their pieces. The folders have their space already,
        // but their bytes are stored further down, so entries can still change here.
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
        // Finds how many levels are full: 5 elements give 2, 7 give 3.
        while (numbers.size() + 1 >= std::size_t{2} << depth)
            ++depth;
        return Balance(numbers, depth);
    }

    // The middle element becomes the parent, which keeps the order of the map. Of A to E, C is on
    // top with B and E below it, all black, while A and D hang under those two in red; so every
    // way down passes the same number of black entries.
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

    // Long streams are just noted, as their first sector depends on the sector size. Short ones
    // get a run of neighbouring numbers: 100 bytes starting at number 10 set 10 to 11 and 11 to
    // LastOfChain. _shortStreams must keep the same order, for WriteShortStreams lays the bytes
    // down by it.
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
        // In this format the root's entry tells where the short streams lie, so the chain just
        // made belongs to entry 0.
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
            // Zeros fill up to the next multiple of 64, which puts each stream where its number in
            // _shortTable says: 100 bytes take 128.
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
        // The table takes 4 bytes for each 512, and its own sectors need listing as well. With
        // _end at 2,140,000,000 the streams may still end before the locked page, but some 16.7
        // million bytes of table carry the file past it, so it gets large sectors.
        const std::uint64_t table = streams / SmallSector * sizeof(Little32);
        _sector = streams + table + table / SmallSector + Reserve < LockedPage ? SmallSector : LargeSector;
    }

    /// use(sector) for each that the chain needs.
    template <class Use>
    void ForEachSector(const StorageContent& content, Use use) const
    {
        // A piece may be longer than what the stream uses: 5,000 bytes in a piece of 8,192 take 10
        // small sectors, and the other 6 stay Free.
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
            // The table lists its own sectors too, so the count is repeated until it stays the
            // same. With 1,020 small sectors in front, 8 table sectors seem enough with their
            // 1,024 numbers, but that makes 1,028 sectors, which need 9.
            for (std::uint64_t before = ~std::uint64_t{0}; before != tableCount + startCount;) {
                before = tableCount + startCount;
                tableCount = (first + before + perSector - 1) / perSector;
                // A start sector of 512 bytes holds 127 starts, its last number being the way to
                // the next: 237 table sectors are 128 more than the header takes, which makes 2.
                startCount = tableCount > TableStartsInHeader
                                 ? (tableCount - TableStartsInHeader + perSector - 2) / (perSector - 1)
                                 : 0;
            }
        };
        count();
        const std::uint64_t locked = GetSector(LockedPage);
        // The table is one unbroken run, so it moves behind the locked page as a whole if it would
        // cover it. It is then counted again, having more sectors to list.
        if (_sector == LargeSector && first <= locked && first + tableCount + startCount > locked) {
            first = locked + 1;
            count();
        }

        std::vector<Little32> table(tableCount * perSector, Little32(Free));
        for (const Chain& chain : _chains) {
            // Each sector is the last one until another follows: the chain 7, 8, 20 sets 7 to 8, 8
            // to 20 and 20 to LastOfChain.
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
            // Wraps around for the first 109, which do not use it. For the others the division
            // skips the last number of each start sector: with small sectors, 126 stays 126 and
            // 127 becomes 128.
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
    // Setting the size to 0 drops the old header, so a copy that breaks off does not leave it in
    // front of mixed bytes.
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
    // _hasFailed is asked again after the writing, because it may have been set meanwhile.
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
    // The cast takes for granted that _bytes is in memory when there is no replacement and _target
    // is in memory; whoever sets these up has to keep to that. If the target does not take the
    // bytes over, they are copied.
    return memory && memory->TakeFrom(static_cast<MemoryLockBytes&>(*_bytes)) ? S_OK : CopyTo(*_target, *_bytes);
}

} // namespace QRTInternal
