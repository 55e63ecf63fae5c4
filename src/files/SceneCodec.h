#pragma once

#include "basics/QRTVizBaseCodeExtension.h"
#include "files/SceneProtocols.h"
#include "streams/QRTDescribeVrx.h"
#include "system/QRTRef.h"

class QRTRep;
class QRTStreamer;

namespace QRTInternal {

/// Who writes and reads the records of an object's class, or of a class by name. Null: nobody.
template <class Object>
QRTRef<QRTProtocolDmuStream> FindCodec(Object* object)
{
    return QRTRef<QRTProtocolDmuStream>::Take(
        static_cast<QRTProtocolDmuStream*>(QRTVizBaseCodeExtension::GetExt(QRTProtocolDmuStream::ClassID(), object)));
}
QRTRef<QRTIDmuStream> FindCodec(QRTDescribeVrx& describe);

enum class SceneFault { None, UnknownClass, NoRep, Damaged };
/// The rep that comes next in a stream, behind its class. It is the caller's, and null with any fault.
SceneFault ReadRep(QRTStreamer& streamer, QRTRep*& rep);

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
