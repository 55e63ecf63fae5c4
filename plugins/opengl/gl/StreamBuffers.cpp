/*
 * Lends out buffers for data that is written once and read by the card soon after. Fill takes one
 * from the free ones or makes it and counts it as used; Done puts all used ones behind a fence;
 * TakeBack frees them again once that fence has passed. The context they belong to must be current
 * for all of this, the destructor included.
 */
#include "opengl/gl/StreamBuffers.h"

#include "opengl/gl/Fences.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace QRTInternal {

StreamBuffers::~StreamBuffers()
{
    for (Batch& batch : _waiting) {
        EndFence(batch.isRead);
        _used.insert(_used.end(), batch.buffers.begin(), batch.buffers.end());
    }
    _used.insert(_used.end(), _free.begin(), _free.end());
    for (const Buffer& buffer : _used)
        glDeleteBuffers(1, &buffer.name);
}

void StreamBuffers::TakeBack()
{
    // A timeout of 0 just asks and doesn't wait. The oldest batch comes first, so the search ends
    // at one that is still being read. A failed wait counts as passed, or it would block the queue
    // for good.
    while (!_waiting.empty() && glClientWaitSync(_waiting.front().isRead, 0, 0) != GL_TIMEOUT_EXPIRED) {
        Batch& batch = _waiting.front();
        EndFence(batch.isRead);
        _free.insert(_free.end(), batch.buffers.begin(), batch.buffers.end());
        _waiting.pop_front();
    }
    constexpr std::size_t MostFree = 64;
    constexpr std::uint32_t MostRest = 32; // a frame has several passes
    // The unsigned difference stays right when the count wraps: 5 - 0xFFFFFFFE is 7.
    const auto isOld = [this](const Buffer& buffer) { return _doneCount - buffer.lastUse > MostRest; };
    // Batches are appended in the order of their use, so the front is the oldest one and the loop
    // may stop at the first that is young enough.
    for (; _free.size() > MostFree || (!_free.empty() && isOld(_free.front())); _free.erase(_free.begin()))
        glDeleteBuffers(1, &_free.front().name); // the one that has rested longest
}

void StreamBuffers::GiveBack()
{
    TakeBack();
    for (const Buffer& buffer : _free)
        glDeleteBuffers(1, &buffer.name);
    _free.clear();
}

std::size_t StreamBuffers::GetFreeBytes() const
{
    std::size_t bytes = 0;
    for (const Buffer& buffer : _free)
        bytes += buffer.capacity;
    return bytes;
}

/// The sizes are powers of two, so that much the same data finds its buffer again.
StreamBuffers::Buffer StreamBuffers::GetFree(std::size_t size)
{
    constexpr std::size_t Smallest = 1 << 12;
    // 5000 bytes get 8192, and 100 get 4096.
    const std::size_t capacity = std::bit_ceil(std::max(size, Smallest));
    const auto found = std::ranges::find(_free, capacity, &Buffer::capacity);
    if (found != _free.end()) {
        const Buffer buffer{found->name, capacity, _doneCount};
        _free.erase(found);
        glBindBuffer(GL_COPY_WRITE_BUFFER, buffer.name);
        return buffer;
    }
    Buffer buffer{0, capacity, _doneCount};
    glGenBuffers(1, &buffer.name);
    // It stays bound to this target, where Fill writes into it.
    glBindBuffer(GL_COPY_WRITE_BUFFER, buffer.name);
    glBufferData(GL_COPY_WRITE_BUFFER, static_cast<GLsizeiptr>(capacity), nullptr, GL_STREAM_DRAW);
    return buffer;
}

GLuint StreamBuffers::Fill(const void* data, std::size_t size)
{
    _used.push_back(GetFree(size));
    // No synchronizing is needed: the buffer is new or its fence has passed.
    constexpr GLbitfield Access = GL_MAP_WRITE_BIT | GL_MAP_INVALIDATE_RANGE_BIT | GL_MAP_UNSYNCHRONIZED_BIT;
    const auto length = static_cast<GLsizeiptr>(size);
    void* const room = size > 0 ? glMapBufferRange(GL_COPY_WRITE_BUFFER, 0, length, Access) : nullptr;
    if (room)
        std::memcpy(room, data, size);
    // Unmapping answers false when the contents were lost meanwhile. Then, or without a mapping,
    // the data is sent the plain way.
    if (size > 0 && !(room && glUnmapBuffer(GL_COPY_WRITE_BUFFER)))
        glBufferSubData(GL_COPY_WRITE_BUFFER, 0, length, data);
    return _used.back().name;
}

void StreamBuffers::Done()
{
    ++_doneCount;
    if (!_used.empty())
        _waiting.push_back({glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0), std::move(_used)});
    // A moved vector has no certain contents until it is cleared.
    _used.clear();
    TakeBack();
}

} // namespace QRTInternal
