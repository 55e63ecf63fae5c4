#pragma once

#include "system/QRTResult.h"
#include "system/QRTUnicodeString.h"

/// What a storage tells about one of its elements.
struct QRTStgElement
{
    int kind; ///< 1 storage, 2 stream, 3 lock bytes
    QRTUnicodeString name;
    std::uint64_t size;         ///< 0 for storages
    std::int64_t lastWrite = 0; ///< of a file, in nanoseconds; 0: it tells none
};

/// A stream of bytes inside a storage: one position, one user at a time.
class QRTStream
{
public:
    /// Reads less than that at the end, and answers S_OK there, too.
    virtual HRESULT Read(void* data, std::uint64_t size, std::uint64_t* done) = 0;
    /// The stream grows as far as needed.
    virtual HRESULT Write(const void* data, std::uint64_t size, std::uint64_t* done) = 0;
    virtual HRESULT Seek(std::int64_t offset, int origin, std::uint64_t* position) = 0; ///< 0 start, 1 here, 2 end
    virtual HRESULT SetSize(std::uint64_t size) = 0;
    virtual HRESULT Stat(QRTStgElement& element) = 0;
    virtual HRESULT SetType(int type, int blockSize) = 0; ///< a hint; S_OK
    virtual HRESULT Close() = 0;                          ///< ends the object

protected:
    virtual ~QRTStream() = default;
};
