/*
 * Hands out the space of a compound file in pieces and reads and writes stream contents that are
 * spread over them. Resize gets pieces from Take, GiveBackRest returns unused ones through
 * GiveBack, and ForEachPart translates a position in a stream into offsets in the file. Take and
 * GiveBack lock `_mutex` around `_free` and `_end`. Space is zeroed before it is reused, so that
 * grown streams read as zeros. Failed writes are remembered in `_hasFailed`.
 */
#include "system/CompoundFile.h"

#include "system/As.h"
#include "system/CompoundLayout.h"
#include "system/LockBytes.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <string_view>

namespace QRTInternal {

using namespace CompoundLayout;

static char16_t GetCapital(char16_t unit)
{
    // In Latin-1 the small letters from 0xE0 to 0xFE lie 0x20 above their capitals; 0xF7 is the
    // division sign and has none.
    const bool isSmall = (unit >= u'a' && unit <= u'z') || (unit >= 0xE0 && unit <= 0xFE && unit != 0xF7);
    return isSmall ? static_cast<char16_t>(unit - 0x20) : unit;
}

// Length decides before spelling, so "Zz" comes before "aaa". "ab" and "AB" are equivalent:
// neither comes before the other.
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
    // A target that is itself a file is written through a replacement for its path, any other
    // through a buffer in memory. Either way the target is only remembered here.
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
        // A copy, because the entry is erased below while both values are still needed.
        const auto [offset, room] = *piece;
        if (room < size)
            continue;
        _free.erase(piece);
        // The rest stays free: 4096 bytes taken from 12288 at offset 4096 leave 8192 at offset
        // 8192.
        if (room > size)
            _free[offset + size] = room - size;
        return {offset, size};
    }
    if (_end == LockedPage)
        _end += Page;
    // A piece ends at the locked page at the latest, and the next call steps over that page.
    // Callers must therefore be ready to get less than they asked for.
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
    // Erased before it is listed as free, so no other stream can take the piece while zeros are
    // still being written to it.
    Erase(piece);
    const std::lock_guard lock(_mutex);
    auto next = _free.lower_bound(piece.offset);
    // Merging with both neighbours keeps free pieces from touching each other, so that large
    // requests find room.
    if (next != _free.end() && piece.offset + piece.size == next->first) {
        piece.size += next->second;
        next = _free.erase(next);
    }
    if (next != _free.begin())
        if (const auto before = std::prev(next); before->first + before->second == piece.offset) {
            piece = {before->first, before->second + piece.size};
            _free.erase(before);
        }
    // Space at the end isn't listed but cut off. With 4096 bytes free at 8192 and `_end` at 16384,
    // giving back 4096 at 12288 moves `_end` to 8192.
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
        // A failure doesn't stop the loop; it is kept in the flag.
        _hasFailed |= !IsWhole(_bytes->WriteAt(at, zeros.data(), size, &done), done, size);
        at += size;
    }
}

void CompoundFile::Resize(StorageContent& content, std::uint64_t size)
{
    constexpr std::uint64_t SmallestPiece = Page, LargestOfShort = 128 << 10, LargestPiece = 16 << 20;
    std::uint64_t room = 0;
    for (const StoragePiece& piece : content.pieces)
        room += piece.size;
    while (room <
           size) { // pieces double, so that a stream stays in few of them; those of long ones leave little unused
        // An eighth of the present room, but at least 128 KiB and at most 16 MiB: 8 MiB of room
        // allow a piece of 1 MiB.
        const std::uint64_t most = std::clamp(RoundUp(room / 8, Page), LargestOfShort, LargestPiece);
        const std::uint64_t usual =
            content.pieces.empty() ? SmallestPiece : std::min(2 * content.pieces.back().size, most);
        // At least what is missing, so one large write normally needs one piece. Where Take
        // returns less, the loop goes round again.
        const StoragePiece piece = Take(std::max(usual, RoundUp(size - room, Page)));
        room += piece.size;
        // A piece that directly follows the last one extends it, which keeps the list short.
        if (!content.pieces.empty() && content.pieces.back().offset + content.pieces.back().size == piece.offset)
            content.pieces.back().size += piece.size;
        else
            content.pieces.push_back(piece);
    }
    if (size < content.size) { // what is cut off must not come back when the stream grows again
        std::uint64_t begin = 0;
        for (const StoragePiece& piece : content.pieces) {
            // The cut-off part within this piece. Shrinking from 10000 to 5000 over pieces of 4096
            // and 8192 bytes leaves the first alone and erases 5000 bytes from 904 on in the
            // second. The pieces themselves stay with the stream until GiveBackRest.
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
        // With 8192 bytes used, pieces of 4096 and 8192 keep 4096 each, and the second returns its
        // other half. Pieces wholly behind the used part keep 0 and are dropped below.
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
        // Moves on with `done`, so a part continues at the start of the next piece: 200 bytes from
        // 4000 with a first piece of 4096 become 96 and 104.
        const std::uint64_t from = position + done;
        if (done < size && from >= begin && from < begin + piece.size) {
            const std::uint64_t count = std::min(size - done, begin + piece.size - from);
            if (!use(piece.offset + from - begin, done, count))
                return false;
            done += count;
        }
        begin += piece.size;
    }
    // False where the part reaches beyond the last piece.
    return done == size;
}

} // namespace

bool CompoundFile::ReadAt(const StorageContent& content, std::uint64_t position, char* data, std::uint64_t size)
{
    return ForEachPart(content, position, size, [&](std::uint64_t offset, std::uint64_t at, std::uint64_t count) {
        std::uint64_t done = 0;
        const HRESULT result = _bytes->ReadAt(offset, data + at, count, &done);
        // While writing, a piece may lie partly behind the end of the file, and the missing bytes
        // count as zeros. When only reading, a short read is a failure.
        if (_isWriting && SUCCEEDED(result) && done < count) { // room that nobody has written yet
            std::memset(data + at + done, 0, count - done);
            done = count;
        }
        return IsWhole(result, done, count);
    });
}

bool CompoundFile::WriteAt(StorageContent& content, std::uint64_t position, const char* data, std::uint64_t size)
{
    // Room must exist before the pieces are walked. A write that starts behind the old end leaves
    // a gap of zeros.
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

} // namespace QRTInternal
