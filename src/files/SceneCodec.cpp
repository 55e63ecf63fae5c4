/*
 * Reads one rep from a stream through the plug-in for its class. ReadRep takes the class name from
 * the stream, lets the codec found under it build the object, and sums up the outcome as a
 * SceneFault. A rep is handed over only if the stream isn't marked as corrupted afterwards.
 */
#include "files/SceneCodec.h"

#include "files/QRTVizUVRStreamOptions.h"
#include "foundation/QRTRep.h"
#include "settings/QRTInterfaceIdentifiers.h"
#include "streams/QRTStreamer.h"

#include <memory>
#include <utility>

namespace QRTInternal {

QRTRef<QRTIDmuStream> FindCodec(QRTDescribeVrx& describe)
{
    void* found = nullptr;
    describe.QueryInterface(IID_QRTIDmuStream, &found);
    return QRTRef<QRTIDmuStream>::Take(static_cast<QRTIDmuStream*>(found));
}

SceneFault ReadRep(QRTStreamer& streamer, QRTRep*& rep)
{
    rep = nullptr;
    char* name = nullptr;
    streamer.ReadClassName(name);
    const std::unique_ptr<char[]> className(name);
    if (!name)
        return SceneFault::UnknownClass;
    QRTVizUVRStreamOptions* const options = streamer.GetUVR();
    const QRTRef<QRTProtocolUVRStream> refinable =
        options ? FindCodec<QRTProtocolUVRStream>(std::as_const(name)) : nullptr;
    // Asked only when no refinable codec was found, so exactly one of the two runs below.
    const QRTRef<QRTProtocolDmuStream> codec = refinable ? nullptr : FindCodec(std::as_const(name));
    if (!refinable && !codec)
        return SceneFault::UnknownClass;

    HRESULT result = S_OK;
    void* read = nullptr;
    QRTRep* body = nullptr;
    // Captures by reference, so it sees what a codec had already handed out when it threw.
    const auto destroy = [&] {
        if (QRTRep* const found = refinable ? body : static_cast<QRTRep*>(read))
            found->Destroy();
    };
    try {
        if (refinable)
            result = refinable->UnStream(streamer, *options, body);
        else
            result = codec->UnStream(streamer, read);
    } catch (...) {
        destroy();
        throw;
    }
    if (streamer.IsCorrupted()) {
        destroy();
        return SceneFault::Damaged;
    }
    rep = refinable ? body : static_cast<QRTRep*>(read);
    if (!rep)
        return SceneFault::NoRep;
    // Bytes left over mean loss too: stopping at 900 of 1000 gives Incomplete, though the rep is
    // kept.
    const bool isAllRead = streamer.GetCurrentPosition() == streamer.GetLength();
    return result == S_FALSE || !isAllRead ? SceneFault::Incomplete : SceneFault::None;
}

} // namespace QRTInternal
