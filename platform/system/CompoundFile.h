#pragma once

#include "system/QRTFileReplacement.h"
#include "system/QRTILockBytes2.h"
#include "system/QRTRef.h"

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

namespace QRTInternal {

/// A stretch of the file.
struct StoragePiece
{
    std::uint64_t offset, size;
};

/// The bytes of a stream: in memory while they are few, else in the file.
struct StorageContent
{
    static constexpr std::uint64_t SmallestInFile = 4096;

    std::uint64_t size = 0;
    std::vector<char> few;
    std::vector<StoragePiece> pieces;
    std::optional<std::uint32_t> firstSector; // of one that nobody has asked for yet

    bool IsInMemory() const { return pieces.empty() && !firstSector; }
};

struct StorageFolder;

/// A stream, or a folder. Folders that are written have a second state, which their own last commit left.
struct StorageElement
{
    std::shared_ptr<StorageContent> content;
    std::shared_ptr<StorageFolder> folder;
};

struct ShortNamesFirst
{
    bool operator()(const QRTUnicodeString& a, const QRTUnicodeString& b) const;
};

struct StorageFolder
{
    std::map<QRTUnicodeString, StorageElement, ShortNamesFirst> elements;
    std::shared_ptr<const StorageFolder> committed; // null: it never was
};

/// A compound file: named streams in a tree of folders, in the openly documented format of that name.
///
///     header · streams, each from a multiple of 4,096 on · short streams, one behind the other · folders · table of sectors
///
/// Sectors have 512 bytes, in files from 2 GB on 4,096. Streams grow piece by piece, so that several can do so at once.
class CompoundFile
{
public:
    static HRESULT Read(QRTRef<QRTILockBytes2> bytes, std::shared_ptr<CompoundFile>& file,
                        std::shared_ptr<StorageFolder>& root);
    static std::shared_ptr<CompoundFile> Create(const char* path); ///< null: there can be no such file
    static std::shared_ptr<CompoundFile> Create(QRTILockBytes2& target);

    bool CanWrite() const { return _isWriting && !_isDone; }
    bool Find(StorageContent& content); ///< where a stream is that was read; false: it is damaged
    bool ReadAt(const StorageContent& content, std::uint64_t position, char* data, std::uint64_t size);
    bool WriteAt(StorageContent& content, std::uint64_t position, const char* data, std::uint64_t size);
    void Resize(StorageContent& content, std::uint64_t size); ///< of one in the file; new bytes are 0
    void GiveBackRest(StorageContent& content);               ///< what it took and did not fill
    HRESULT Commit(const StorageFolder& root);

private:
    class Reader;
    class Writer;
    struct Sectors // as they were read
    {
        std::uint32_t size = 512;
        std::vector<std::uint32_t> next, nextShort;
        StorageContent shortStreams;
    };

    bool FindPieces(std::uint32_t first, std::uint64_t size, std::vector<StoragePiece>& pieces) const;
    StoragePiece Take(std::uint64_t size);
    void GiveBack(StoragePiece piece);
    void Erase(StoragePiece piece);

    QRTRef<QRTILockBytes2> _bytes, _target; // where it stands; where it goes when it is done
    std::unique_ptr<QRTFileReplacement> _replacement;
    Sectors _sectors;
    bool _isWriting = false, _isDone = false, _hasFailed = false;

    std::mutex _mutex; // over the space
    std::uint64_t _end = 0;
    std::map<std::uint64_t, std::uint64_t> _free; // size by offset
};

} // namespace QRTInternal
