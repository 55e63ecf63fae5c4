/*
 * Adds curve values to an edge: the tangents follow the plain edge in the stream, behind a flag
 * that tells whether there are any.
 */
#include "primitives3d/QRT3DEdgeGPWithCrvParams.h"

#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

HRESULT QRT3DEdgeGPWithCrvParams::SetTangents(float* tangents, int copy)
{
    // Only a copy needs tangents and points; without copy even null is passed on.
    if (copy && (!tangents || GetSize() == 0))
        return E_FAIL;
    _curve.SetTangents(tangents, GetSize(), copy);
    return S_OK;
}

void QRT3DEdgeGPWithCrvParams::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::EdgeWithParameters3D);
    QRT3DEdgeGP::Stream(streamer, 0);
    const std::vector<float>& tangents = _curve.GetTangents();
    streamer.WriteBoolean(!tangents.empty());
    if (tangents.empty())
        return;
    streamer.WriteUInt(tangents.size() / 3);
    streamer.WriteFloat(tangents.data(), static_cast<int>(tangents.size()));
}

void QRT3DEdgeGPWithCrvParams::UnStream(QRTStreamer& streamer)
{
    QRT3DEdgeGP::UnStream(streamer);
    _curve = {};
    if (!streamer.ReadBoolean())
        return;
    unsigned count = 0;
    streamer.ReadUInt(count);
    // Each tangent takes 3 * 4 = 12 bytes. The 64-bit product cannot overflow, and a count beyond
    // the stream allocates nothing.
    if (!streamer.HasBytes(std::int64_t{3} * count * static_cast<int>(sizeof(float))))
        return;
    std::vector<float> tangents(3 * std::size_t{count});
    streamer.ReadFloat(tangents.data(), static_cast<int>(tangents.size()));
    _curve.SetTangents(std::move(tangents));
}
