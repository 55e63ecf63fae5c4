#pragma once

#include "files/SceneProtocols.h"
#include "system/QRTRef.h"

#include <memory>

class QRTILockBytes2;
class QRTRep;
class QRTStreamer;
class QRTVRXContainer;
class QRTVizSurfacicRepProxy;

namespace QRTInternal {

/// Reads the bodies of a scene file for one thread. Several may read the same bytes.
class BodySource
{
public:
    explicit BodySource(QRTILockBytes2& file);
    ~BodySource();

    bool IsOpen() const { return _main != nullptr; } ///< false: it has no containers
    /// The caller's; null: damaged. It isn't whole when it lacks some elements.
    QRTRep* Read(int position, const QRTVizSurfacicRepProxy& likeIt, bool& isWhole);

private:
    std::unique_ptr<QRTVRXContainer> _main;
    QRTStreamer* _entries = nullptr; // where each body stands
    QRTRef<QRTProtocolDmuStream> _codec;
};

} // namespace QRTInternal
