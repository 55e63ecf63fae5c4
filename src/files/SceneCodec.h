#pragma once

#include "basics/QRTVizBaseCodeExtension.h"
#include "files/SceneProtocols.h"
#include "streams/QRTDescribeVrx.h"
#include "system/QRTRef.h"

class QRTRep;
class QRTStreamer;

namespace QRTInternal {

/// Who writes and reads the records of an object's class, or of a class by name. Null: nobody.
template <class Protocol = QRTProtocolDmuStream, class Object>
QRTRef<Protocol> FindCodec(Object* object)
{
    return QRTRef<Protocol>::Take(static_cast<Protocol*>(QRTVizBaseCodeExtension::GetExt(Protocol::ClassID(), object)));
}
QRTRef<QRTIDmuStream> FindCodec(QRTDescribeVrx& describe);

enum class SceneFault { None, UnknownClass, NoRep, Damaged, Incomplete };
/// The rep that comes next in a stream, behind its class: one that can be refined, where the stream has options for these.
/// It is the caller's, and null with any fault but Incomplete: then only some of what hangs below it is lost.
SceneFault ReadRep(QRTStreamer& streamer, QRTRep*& rep);
/// As QRTReadSceneGraph, and whether nothing of the scene is lost.
QRTRep* ReadSceneGraph(const void* bytes, int size, bool& isWhole);

/// For as long as it lives, streams are of another version.
class VersionInForce
{
public:
    explicit VersionInForce(int version) : _former(QRTDescribeVrx::GetCurrentVersion())
    {
        QRTDescribeVrx::SetCurrentVersion(version);
    }
    VersionInForce(const VersionInForce&) = delete;
    VersionInForce& operator=(const VersionInForce&) = delete;
    ~VersionInForce() { QRTDescribeVrx::SetCurrentVersion(_former); }

private:
    const int _former;
};

} // namespace QRTInternal
