#pragma once

#include "foundation/QRTRender.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

// What the primitives that keep points of a plane do alike.

namespace QRTInternal {

/// Whether one of the points can be seen. Not without a render.
inline bool HasDrawablePoint(QRTRender* render, const float* points, int count)
{
    for (int i = 0; render && points && i < count; ++i)
        if (render->IsDrawable(points[2 * i], points[2 * i + 1], 0.f))
            return true;
    return false;
}

/// A count of elements that follow in the stream, with so many bytes each. More than it still holds: corrupted, and 0.
inline int CheckCount(QRTStreamer& streamer, int count, int bytes)
{
    if (count >= 0 && streamer.HasBytes(std::int64_t{count} * bytes))
        return count;
    streamer.SetCorrupted();
    return 0;
}

inline int ReadCount(QRTStreamer& streamer, int bytes)
{
    int count = 0;
    streamer.ReadInt(count);
    return CheckCount(streamer, count, bytes);
}

inline int ReadPointCount(QRTStreamer& streamer)
{
    return ReadCount(streamer, 2 * sizeof(float));
}

/// The class's byte, or for old versions that there is no record: false.
inline bool WriteNewTag(QRTStreamer& streamer, int withTag, QRTRecordTag::Tag tag)
{
    const bool isKnown = !withTag || streamer.GetCurrentVersion() >= QRTStreamVersion::Annotations;
    if (withTag)
        streamer.WriteUChar(isKnown ? tag : QRTRecordTag::NoRecord);
    return isKnown;
}

} // namespace QRTInternal
