#include "files/SceneCodec.h"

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
    const QRTRef<QRTProtocolDmuStream> codec = className ? FindCodec(std::as_const(name)) : nullptr;
    if (!codec)
        return SceneFault::UnknownClass;
    void* read = nullptr;
    const auto destroy = [&read] {
        if (read)
            static_cast<QRTRep*>(read)->Destroy();
    };
    try {
        codec->UnStream(streamer, read);
    } catch (...) {
        destroy();
        throw;
    }
    if (streamer.IsCorrupted()) {
        destroy();
        return SceneFault::Damaged;
    }
    rep = static_cast<QRTRep*>(read);
    return rep ? SceneFault::None : SceneFault::NoRep;
}

} // namespace QRTInternal
