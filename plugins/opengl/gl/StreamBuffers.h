#pragma once

#include "opengl/gl/GL.h"

#include <cstddef>
#include <cstdint>
#include <deque>
#include <vector>

namespace QRTInternal {

/// Buffers for what goes to the card again and again. One that the card has read serves once more: its memory is there
/// already, and nobody waits.
class StreamBuffers
{
public:
    StreamBuffers() = default;
    StreamBuffers(const StreamBuffers&) = delete;
    StreamBuffers& operator=(const StreamBuffers&) = delete;
    ~StreamBuffers();

    GLuint Fill(const void* data, std::size_t size);    ///< a buffer that keeps this until Done
    void Done();                                        ///< all commands that read them have been given
    void GiveBack();                                    ///< those that wait for the next ones: none may come for long
    std::size_t GetFreeBytes() const;                   ///< of those that wait for the next ones
    bool AreMany() const { return _used.size() > 256; } ///< time for Done

private:
    struct Buffer
    {
        GLuint name;
        std::size_t capacity;
        std::uint32_t lastUse = 0; ///< how often Done was called before
    };
    struct Batch
    {
        GLsync isRead;
        std::vector<Buffer> buffers;
    };

    void TakeBack();
    Buffer GetFree(std::size_t size);

    std::vector<Buffer> _free, _used;
    std::deque<Batch> _waiting;
    std::uint32_t _doneCount = 0;
};

} // namespace QRTInternal
