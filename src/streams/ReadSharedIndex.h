#pragma once

#include "streams/QRTStreamer.h"

#include <optional>

namespace QRTInternal {

/// Stands before an object that several may hold. None: it has one holder, and follows at once.
inline std::optional<int> ReadSharedIndex(QRTStreamer& streamer)
{
    char isShared = 0;
    streamer.ReadChar(isShared);
    if (isShared != 1)
        return {};
    int index = 0;
    streamer.ReadInt(index);
    return index;
}

} // namespace QRTInternal
