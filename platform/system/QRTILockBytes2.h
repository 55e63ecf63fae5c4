#pragma once

#include "system/QRTBaseUnknown.h"
#include "system/QRTStream.h"

#include <cstddef>

/// Bytes in memory or in a file, for storages that stand on them. One user at a time.
class QRTILockBytes2 : public QRTBaseUnknown
{
    QRTDeclareClass(QRTILockBytes2, QRTBaseUnknown)
public:
    /// Reads less than that at the end, and answers S_OK there, too.
    virtual HRESULT ReadAt(std::uint64_t offset, void* data, std::uint64_t size, std::uint64_t* done) = 0;
    virtual HRESULT WriteAt(std::uint64_t offset, const void* data, std::uint64_t size, std::uint64_t* done) = 0;
    virtual HRESULT SetSize(std::uint64_t size) = 0;
    virtual HRESULT Flush() = 0;
    virtual HRESULT Stat(QRTStgElement& element) = 0;
    virtual HRESULT Open(int = 0, int = 1, int = 0, int = 0) = 0; ///< E_FAIL: nothing there to read
    virtual HRESULT Close(int = 0) = 0;                           ///< lets go of the file until the next use
};

/// Makes bytes on a block of the caller, which stays the caller's and doesn't grow. With null and 0 they are empty, and grow.
HRESULT QRTCreateMemILockBytes(void* block, std::uint64_t size, QRTILockBytes2*& out);
/// Makes bytes in a file, which appears with the first write. A storage that is made on them is written beside it until its
/// Commit.
HRESULT QRTCreateFileILockBytes2(const QRTUnicodeString& path, QRTILockBytes2*& out);
/// Gives the bytes in memory; the caller calls free. Bytes that grew by themselves are empty then. Of a caller's block this is a
/// copy.
HRESULT QRTGetMemFromILockBytes(QRTILockBytes2* bytes, void*& block, std::size_t& size);
