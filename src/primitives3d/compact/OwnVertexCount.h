#pragma once

#include "streams/QRTStreamer.h"

#include <algorithm>

namespace QRTInternal {

/// Streams write indices as narrow as their number of vertices allows. A primitive whose indices would not all survive
/// that, because nobody set the number or set too small a one, tells in its record how many vertices it needs. While this
/// lives, the stream goes by that.
class OwnVertexCount
{
public:
    static OwnVertexCount For(QRTStreamer& streamer, unsigned largestNumber)
    {
        const bool isNeeded = !streamer.HoldsIndex(largestNumber);
        return {streamer, isNeeded, std::min(largestNumber, LargestCount - 1) + 1};
    }
    static OwnVertexCount Read(QRTStreamer& streamer, bool follows)
    {
        unsigned count = 0;
        if (follows)
            streamer.ReadUInt(count);
        return {streamer, follows, std::min(count, LargestCount)};
    }
    OwnVertexCount(const OwnVertexCount&) = delete;
    OwnVertexCount& operator=(const OwnVertexCount&) = delete;
    ~OwnVertexCount() { _streamer.SetNumberOfVertices(_outer); }

    bool IsNeeded() const { return _isNeeded; }
    void Write() const
    {
        if (_isNeeded)
            _streamer.WriteUInt(static_cast<unsigned>(_streamer.GetNumberOfVertices()));
    }

private:
    static constexpr unsigned LargestCount = 0x7FFFFFFF;

    OwnVertexCount(QRTStreamer& streamer, bool isNeeded, unsigned count)
        : _streamer(streamer), _outer(streamer.GetNumberOfVertices()), _isNeeded(isNeeded)
    {
        if (isNeeded)
            streamer.SetNumberOfVertices(static_cast<int>(count));
    }

    QRTStreamer& _streamer;
    int _outer;
    bool _isNeeded;
};

} // namespace QRTInternal
