#pragma once

#include "system/QRTStream.h"

#include <cstdint>
#include <memory>
#include <unordered_set>
#include <vector>

class QRTILockBytes2;

inline constexpr HRESULT QRTStgNotFound = QRTResult(0x80030002);     ///< no such file
inline constexpr HRESULT QRTStgAccessDenied = QRTResult(0x80030005); ///< no right to read or write there
inline constexpr HRESULT QRTStgNoStorage = QRTResult(0x80030050);    ///< another kind of file
inline constexpr HRESULT QRTStgDamaged = QRTResult(0x8FFD0001);

namespace QRTInternal {
struct StorageFolder;
class CompoundFile;
class StorageStream;
} // namespace QRTInternal

/// A file of named streams, and of storages that hold more of them, like a small file system; common tools open it. A file
/// is written beside its place, which it takes whole when the root is committed: a write that fails, or ends without
/// Commit, leaves what was there before.
///
/// Names have up to 31 units without / \ : !, and differ by more than case. A storage belongs to one thread at a time, and
/// so does each stream; streams of one file may be written at once.
class QRTStorage
{
public:
    /// `mode` 0 reads, anything else creates. A failure leaves `storage` null.
    static HRESULT OpenRootStg(const QRTUnicodeString& path, std::uint32_t mode, QRTStorage*& storage,
                               std::uint32_t = 3);
    static HRESULT OpenRootStg(QRTILockBytes2* bytes, std::uint32_t mode, QRTStorage*& storage, std::uint32_t = 3);

    // Null on failure. What was created and closed can be opened, to be read
    QRTStorage* CreateStorage(const QRTUnicodeString& name);
    QRTStorage* OpenStorage(const QRTUnicodeString& name);
    QRTStream* CreateStream(const QRTUnicodeString& name);
    QRTStream* OpenStream(const QRTUnicodeString& name);
    std::vector<QRTStgElement> GetElements() const; ///< short names first, then by letter
    QRTUnicodeString GetName() const { return _name; }

    /// Of a storage: keeps its streams, and the storages in it as they were when they were committed. One that never was
    /// is gone when it closes.
    HRESULT Commit();
    HRESULT Close(); ///< ends the object, and first what is still open in it

private:
    friend class QRTInternal::StorageStream;

    QRTStorage(std::shared_ptr<QRTInternal::CompoundFile> file, std::shared_ptr<QRTInternal::StorageFolder> folder,
               const QRTUnicodeString& name, QRTStorage* parent);
    ~QRTStorage();
    bool Rest(); ///< of all streams that are open
    QRTStorage* Enter(const std::shared_ptr<QRTInternal::StorageFolder>& folder, const QRTUnicodeString& name);
    QRTStream* Enter(std::unique_ptr<QRTInternal::StorageStream> stream);

    std::shared_ptr<QRTInternal::CompoundFile> _file;
    std::shared_ptr<QRTInternal::StorageFolder> _folder;
    QRTUnicodeString _name;
    QRTStorage* _parent;
    std::unordered_set<QRTStorage*> _openStorages;
    std::unordered_set<QRTInternal::StorageStream*> _openStreams;
};
