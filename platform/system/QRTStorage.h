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

/// A file that holds named streams, and storages with further streams, as a small file system does. Common tools can open it. The
/// file appears when its root is committed. If that fails, or nobody calls Commit, the former file stays.
///
/// Names have up to 31 characters without / \ : !, and don't differ by capitals alone. Use a storage or a stream on one thread at a
/// time. Several streams of a file may be written at once.
class QRTStorage
{
public:
    /// Opens a file to read it, with mode 0, or makes a new one. After a failure `storage` is null.
    static HRESULT OpenRootStg(const QRTUnicodeString& path, std::uint32_t mode, QRTStorage*& storage,
                               std::uint32_t = 3);
    static HRESULT OpenRootStg(QRTILockBytes2* bytes, std::uint32_t mode, QRTStorage*& storage, std::uint32_t = 3);

    // Null: it failed. A stream that was made and closed can be opened again to read it
    QRTStorage* CreateStorage(const QRTUnicodeString& name);
    QRTStorage* OpenStorage(const QRTUnicodeString& name);
    QRTStream* CreateStream(const QRTUnicodeString& name);
    QRTStream* OpenStream(const QRTUnicodeString& name);
    std::vector<QRTStgElement> GetElements() const; ///< short names come first, then they are sorted by their letters
    QRTUnicodeString GetName() const { return _name; }

    /// Keeps the streams of this storage, and the storages in it as they were at their own Commit. A storage without a Commit is
    /// lost when it is closed.
    HRESULT Commit();
    HRESULT Close(); ///< ends this object, and all that is still open in it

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
