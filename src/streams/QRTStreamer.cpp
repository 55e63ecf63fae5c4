/*
 * Keeps the bytes of a stream and its one position, and moves them between a buffer in memory and
 * a file. WriteData and ReadData choose the route by two flags, _writesThrough and _readsThrough;
 * with neither set they work on _buffer. Load turns a stream that is read from its file into one
 * in memory, before it is written to, enlarged or made standalone. A read that fails gives zeros
 * and sets _corrupted, while a write that the file refuses sets _writeFailed, which Commit
 * reports. What was gathered in memory reaches the file through Commit, not through the
 * destructor.
 */
#include "streams/QRTStreamer.h"

#include "files/QRTVRXContainer.h"
#include "streams/QRTDescribeVrx.h"
#include "system/QRTError.h"
#include "system/QRTStream.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <utility>

namespace {

constexpr int FirstCapacity = 50000;
// Length and position are kept in 32 bits, so sums are made in 64 bits and held against this limit
// before they are narrowed.
constexpr std::uint64_t LongestStream = std::numeric_limits<std::uint32_t>::max();
constexpr std::uint64_t GrowthSteps[] = {500000, 50000}; // the second when memory is short
constexpr HRESULT StorageCannotSetSize = QRTResult(0x800300FE);

enum SeekOrigin { FromStart = 0 };

bool ReadWhole(QRTStream& file, char* data, std::uint64_t size, std::uint64_t& done)
{
    // Zeroed before the call and limited after it, so that callers can use `done` as a count
    // within their own memory even when the read fails.
    done = 0;
    const HRESULT result = file.Read(data, size, &done);
    done = std::min(done, size);
    return SUCCEEDED(result) && done == size;
}

bool WriteWhole(QRTStream& file, const void* data, std::uint64_t size)
{
    std::uint64_t done = 0;
    return SUCCEEDED(file.Write(data, size, &done)) && done == size;
}

bool MoveTo(QRTStream& file, std::uint32_t position)
{
    std::uint64_t reached = 0;
    return SUCCEEDED(file.Seek(position, FromStart, &reached)) && reached == position;
}

} // namespace

// Construction

QRTStreamer::QRTStreamer() : QRTStreamer(FirstCapacity) {}

QRTStreamer::QRTStreamer(int size) : _version(QRTDescribeVrx::GetCurrentVersion()), _ownsBuffer(true)
{
    // Without memory the capacity stays 0, and the first write takes a block through Grow.
    if (size > 0)
        _buffer = static_cast<char*>(std::malloc(size));
    if (_buffer)
        _capacity = size;
}

QRTStreamer::QRTStreamer(void* buffer, int size)
    : _buffer(static_cast<char*>(buffer)),
      _length(buffer ? std::max(size, 0) : 0),
      _capacity(_length),
      _version(QRTDescribeVrx::GetCurrentVersion())
{}

QRTStreamer::QRTStreamer(QRTStream* file, const char* name, int write)
    : _file(file), _version(QRTDescribeVrx::GetCurrentVersion()), _ownsBuffer(true), _writesThrough(file && (write & 1))
{
    if (name)
        _name = name;
    QRTStgElement element = {};
    if (!file || FAILED(file->Stat(element)) || element.size > LongestStream) {
        _corrupted = true;
        return;
    }
    _length = static_cast<std::uint32_t>(element.size);
    // An empty file has nothing to read: with write 0 its contents gather in memory until Commit.
    _readsThrough = !_writesThrough && _length > 0;
}

QRTStreamer::~QRTStreamer()
{
    CloseFile();
    if (_ownsBuffer)
        std::free(_buffer);
}

// Reading and writing

void QRTStreamer::WriteData(const void* data, std::int64_t size)
{
    if (size <= 0)
        return;
    const std::uint64_t end = _position + static_cast<std::uint64_t>(size);
    if (end > LongestStream)
        ThrowOutOfMemory();
    if (_readsThrough)
        Load();
    if (_writesThrough) {
        // After one failure nothing more is sent to the file, but position and length go on
        // counting as if it were.
        _writeFailed = _writeFailed || !WriteWhole(*_file, data, size);
    } else {
        if (end > _capacity)
            Grow(end);
        std::memcpy(_buffer + _position, data, size);
    }
    _position = static_cast<std::uint32_t>(end);
    // Writing over earlier bytes does not cut off what follows them.
    _length = std::max(_length, _position);
}

void QRTStreamer::Grow(std::uint64_t end)
{
    for (const std::uint64_t step : GrowthSteps) {
        // Always beyond `end`, unless the limit cuts it: with a capacity of 50000 and an end of
        // 50004, the first step gives 550000 and the second 100000. A failed realloc leaves the
        // old block intact, so the second try still has the contents.
        const std::uint64_t capacity = std::min(_capacity + ((end - _capacity) / step + 1) * step, LongestStream);
        if (void* const grown = std::realloc(_buffer, capacity)) {
            _buffer = static_cast<char*>(grown);
            _capacity = static_cast<std::uint32_t>(capacity);
            return;
        }
    }
    ThrowOutOfMemory();
}

void QRTStreamer::ThrowOutOfMemory()
{
    QRTThrow(QRTResourceError(QRTOutOfMemory));
}

void QRTStreamer::ReadData(void* data, std::int64_t size)
{
    constexpr std::int64_t Number = 4; // as most are
    const std::uint64_t inWindow = std::uint64_t{_position} - _windowBegin, wanted = static_cast<std::uint64_t>(size);
    // The short way for bytes that already lie in the window. A position before the window wraps
    // to a huge `inWindow`, so one comparison covers both sides. A pending rewind takes the long
    // way, because HasBytes has to carry it out first.
    if (data && size > 0 && _readsThrough && !_rewindPending && inWindow < _window.size() &&
        wanted <= std::min<std::uint64_t>(_window.size() - inWindow, GetBytesLeft())) {
        const char* const here = _window.data() + inWindow;
        size == Number ? std::memcpy(data, here, Number) : std::memcpy(data, here, wanted);
        _position += static_cast<std::uint32_t>(size);
        return;
    }
    const bool complete = HasBytes(size);
    // Null data skips the bytes. A negative size has failed in HasBytes and moves nothing.
    if (!data || size <= 0) {
        if (complete)
            Advance(static_cast<int>(size));
        return;
    }
    // The position stays where it is: with 3 bytes left, a read of 4 gives zeros and consumes none
    // of the 3.
    if (!complete) {
        std::memset(data, 0, size);
        return;
    }
    // No seek is needed, since SetCurrentPosition moves the file together with _position.
    if (_writesThrough) {
        std::uint64_t done;
        if (!ReadWhole(*_file, static_cast<char*>(data), size, done)) {
            std::memset(data, 0, size);
            _corrupted = true;
        }
    } else if (_readsThrough) {
        if (!ReadFile(static_cast<char*>(data), size)) {
            std::memset(data, 0, size);
            _corrupted = true;
        }
    } else {
        std::memcpy(data, _buffer + _position, size);
    }
    _position += static_cast<std::uint32_t>(size);
}

/// From where we are, by way of the window; what is larger goes straight to its place.
bool QRTStreamer::ReadFile(char* data, std::uint64_t size)
{
    constexpr std::uint64_t WindowSize = 256 << 10;
    // A read may cross windows: for 8 bytes at 262140 with a window over the first 262144 bytes, 4
    // come from its end, then a new window begins at 262144 and gives the other 4.
    for (std::uint64_t at = _position; size > 0;) {
        std::uint64_t done;
        const std::uint64_t inWindow = at - _windowBegin; // huge before its begin
        if (inWindow < _window.size()) {
            done = std::min(size, _window.size() - inWindow);
            std::memcpy(data, _window.data() + inWindow, done);
        } else if (!MoveTo(*_file, static_cast<std::uint32_t>(at))) {
            return false;
        } else if (size >= WindowSize) {
            return ReadWhole(*_file, data, size, done);
        } else {
            _windowBegin = static_cast<std::uint32_t>(at);
            _window.resize(std::min(WindowSize, _length - at));
            ReadWhole(*_file, _window.data(), _window.size(), done);
            _window.resize(done); // a damaged file gives what it can
            // Without this the loop would never end, as the next turn would find the window empty
            // again.
            if (done == 0)
                return false;
            // Here `done` counts what came into the window, not what was copied, so the steps
            // below must be left out.
            continue;
        }
        data += done;
        at += done;
        size -= done;
    }
    return true;
}

/// All of the file, for who writes into it or lets go of it.
bool QRTStreamer::Load()
{
    if (!std::exchange(_readsThrough, false))
        return true;
    _window = {};
    _buffer = static_cast<char*>(std::malloc(_length));
    if (!_buffer)
        QRTThrow(QRTResourceError(QRTOutOfMemory, "QRTStreamer::QRTStreamer: out of memory"));
    _capacity = _length;
    std::uint64_t done = 0;
    if (MoveTo(*_file, 0) && ReadWhole(*_file, _buffer, _length, done))
        return true;
    // Only what really arrived counts as contents. The position may now lie behind the end, which
    // GetBytesLeft answers with 0.
    _length = static_cast<std::uint32_t>(done);
    _corrupted = true;
    return false;
}

/// The first read starts at the first byte: what was just written can be read without a seek.
void QRTStreamer::BeginReading()
{
    if (std::exchange(_rewindPending, false) && _position != 0)
        Reset();
}

bool QRTStreamer::HasBytes(std::int64_t size)
{
    // Must come before the bytes are counted: after writing 12 bytes the position is 12 and
    // nothing would be left, after the rewind all 12 are.
    BeginReading();
    if (size >= 0 && static_cast<std::uint64_t>(size) <= GetBytesLeft())
        return true;
    _corrupted = true;
    return false;
}

/// Changes a value written before and goes on where writing stood. When there is no way to it, Commit tells.
void QRTStreamer::Overwrite(std::uint64_t position, unsigned value)
{
    const bool rewindPending = _rewindPending;
    const unsigned end = _position;
    // The length is tested here because SetCurrentPosition answers S_OK past the end without
    // moving, and the value would then land in the wrong place.
    if (position + sizeof(value) > _length || FAILED(SetCurrentPosition(static_cast<unsigned>(position)))) {
        _writeFailed = true;
        return;
    }
    WriteData(&value, sizeof(value));
    _writeFailed |= FAILED(SetCurrentPosition(end));
    // Moving has cleared the flag; without restoring it, the first read would start at the end of
    // what was written.
    _rewindPending = rewindPending;
}

// Position

HRESULT QRTStreamer::SetCurrentPosition(unsigned position)
{
    if (position == _position || position > _length)
        return S_OK;
    PutWaitingBits();
    if (_writesThrough && !MoveTo(*_file, position))
        return E_FAIL;
    // Whoever chose a place reads from there and is not sent back to the start.
    _rewindPending = false;
    _position = position;
    return S_OK;
}

HRESULT QRTStreamer::Advance(int bytes)
{
    // Negative steps work by wrapping: 100 and -20 give 80. A step to before the start wraps to a
    // huge position.
    return SetCurrentPosition(_position + static_cast<unsigned>(bytes));
}

void QRTStreamer::Reset()
{
    // Moving comes first, because it puts waiting bits in their place before ForgetTables drops
    // the count of bits left.
    SetCurrentPosition(0);
    ForgetTables();
}

/// What gathered on the way from the start: whoever goes that way again gathers it again.
void QRTStreamer::ForgetTables()
{
    _bitsLeft = 0;
    _attributes.clear();
    _attributeIndices.clear();
    _sharedObjects.clear();
    _sharedIndices.clear();
}

// Buffer and file

HRESULT QRTStreamer::SetBuffer(char* buffer, int size)
{
    if (!buffer || size < 0)
        return E_FAIL;
    // Frees a buffer the stream owns, so `buffer` must not be that one. It also sets the version
    // back to the current one, so a different version has to be set after this call.
    ResetBuffer();
    _buffer = buffer;
    _ownsBuffer = false;
    _length = _capacity = size;
    return S_OK;
}

void QRTStreamer::ResetBuffer()
{
    ForgetContents();
    _vertexCount = 0;
    _boundingElementsInvalid = false;
    _version = QRTDescribeVrx::GetCurrentVersion();
}

void QRTStreamer::ForgetContents()
{
    if (_ownsBuffer)
        std::free(_buffer);
    _buffer = nullptr;
    _length = _capacity = _position = 0;
    _rewindPending = true;
    _writeFailed = false;
    _bitsWait = false;
    _packedLongs.clear();
    ForgetTables();
}

HRESULT QRTStreamer::SetMinSize(int size)
{
    // Compared in 64 bits, so that a negative size counts as small and not as huge.
    if (size <= std::int64_t{_length})
        return S_OK;
    if (_writesThrough) {
        // Reserving is only a help, so a storage that cannot do it counts as success.
        const HRESULT result = _file->SetSize(size);
        return result == StorageCannotSetSize ? S_OK : result;
    }
    Load();
    // This may also shrink the block, say from 50000 to 1000, but never below the contents, since
    // `size` is greater than _length.
    void* const block = std::realloc(_buffer, size);
    if (!block)
        return E_FAIL;
    _buffer = static_cast<char*>(block);
    _capacity = size;
    return S_OK;
}

HRESULT QRTStreamer::CloseFile()
{
    // Done while the stream still writes through, because WriteData goes to memory once the flag
    // is off.
    PutWaitingBits();
    _writesThrough = _readsThrough = false;
    // A second call finds no file and answers S_OK, so the destructor may follow Commit.
    QRTStream* const file = std::exchange(_file, nullptr);
    return file ? file->Close() : S_OK;
}

HRESULT QRTStreamer::Commit()
{
    if (!_file)
        return S_OK;
    PutWaitingBits();
    if (_writesThrough) {
        // Kept aside because ForgetContents clears the flag. The bits were put out above, so a
        // failure there is included.
        const bool failed = _writeFailed;
        const HRESULT closed = CloseFile();
        ForgetContents();
        return failed ? E_FAIL : closed;
    }
    if (_writeFailed)
        return E_FAIL;
    if (_readsThrough) {
        const HRESULT closed = CloseFile();
        // Closing leaves a length without a buffer behind, so the contents must be forgotten too.
        ForgetContents();
        return closed;
    }
    if (!_buffer || _length == 0)
        return S_OK;
    if (!MoveTo(*_file, 0) || !WriteWhole(*_file, _buffer, _length))
        return E_FAIL;
    return CloseFile();
}

HRESULT QRTStreamer::MakeStandalone()
{
    if (!_file)
        return E_FAIL;
    PutWaitingBits();
    if (!Load()) {
        CloseFile();
        return E_FAIL;
    }
    if (_writesThrough && _length > 0) {
        char* const block = static_cast<char*>(std::malloc(_length));
        if (!block)
            return E_FAIL;
        std::uint64_t done = 0;
        const bool complete = MoveTo(*_file, 0) && ReadWhole(*_file, block, _length, done);
        // The length stays, and what the file did not give reads as zeros.
        std::memset(block + done, 0, _length - done);
        if (_ownsBuffer)
            std::free(_buffer);
        _buffer = block;
        _ownsBuffer = true;
        _capacity = _length;
        if (!complete) {
            _corrupted = true;
            CloseFile();
            return E_FAIL;
        }
    }
    return CloseFile();
}

// Neighbours

QRTStreamer* QRTStreamer::CreateStreamer(const char* name)
{
    return ShareFormsWith(_container ? _container->CreateStreamer(name) : nullptr);
}

QRTStreamer* QRTStreamer::GetStreamer(const char* name)
{
    return ShareFormsWith(_container ? _container->GetStreamer(name) : nullptr);
}

/// A stream beside this one in the same file is written the same way.
QRTStreamer* QRTStreamer::ShareFormsWith(QRTStreamer* child) const
{
    // Version and byte order are not passed on; they have to be set on the child itself.
    if (child) {
        child->_vertexCount = _vertexCount;
        child->_lightSceneGraph = _lightSceneGraph;
        child->_lightData = _lightData;
        child->_compression = _compression;
    }
    return child;
}

void QRTStreamer::PopMappingOperator()
{
    if (!_mappings.empty())
        _mappings.pop_back();
}

void* QRTStreamer::CreateTemporaryBuffer(unsigned size)
{
    TemporaryBuffer* free = nullptr;
    // Takes a free buffer that is large enough, otherwise enlarges the last free one: with 100 and
    // 400 free, 300 gets the 400, while 500 replaces it. The list grows only when all are in use,
    // and that leaves pointers already given out valid, as only their owners move.
    for (TemporaryBuffer& buffer : _temporaryBuffers) {
        if (buffer.used)
            continue;
        free = &buffer;
        if (buffer.size >= size)
            break;
    }
    if (!free)
        free = &_temporaryBuffers.emplace_back();
    // When an allocation throws, the entry keeps its old size without memory, so both are tested.
    // It also stays free, because `used` is set only afterwards.
    if (!free->memory || free->size < size) {
        free->memory.reset(); // the old bytes first, so that both never stand side by side
        free->memory = std::make_unique_for_overwrite<char[]>(size);
        free->size = size;
    }
    free->used = true;
    return free->memory.get();
}

void QRTStreamer::ReleaseTemporaryBuffer(void* buffer)
{
    // The memory stays for the next caller; null or an unknown pointer changes nothing.
    for (TemporaryBuffer& candidate : _temporaryBuffers)
        if (buffer && candidate.memory.get() == buffer)
            candidate.used = false;
}
