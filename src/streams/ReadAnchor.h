#pragma once

#include "looks/QRTRenderTypes.h"
#include "streams/QRTStreamer.h"

namespace QRTInternal {

/// Out of range the stream is corrupted: the anchor chooses a row of a table.
inline QRTAnchorPoint ReadAnchor(QRTStreamer& streamer)
{
    int anchor = 0;
    streamer.ReadInt(anchor);
    if (QRTAnchorBottomLeft <= anchor && anchor <= QRTAnchorTopRight)
        return static_cast<QRTAnchorPoint>(anchor);
    streamer.SetCorrupted();
    return QRTAnchorBottomLeft;
}

} // namespace QRTInternal
