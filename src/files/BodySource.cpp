/*
 * Gets single bodies out of a scene file by their position. The constructor goes from the root
 * storage down to the stream of surfacic reps, and a step that fails leaves the members after it
 * null. Read moves that one stream to the entry, so two reads must not overlap.
 */
#include "files/BodySource.h"

#include "files/QRTReadVrx.h"
#include "files/QRTVRXContainer.h"
#include "files/SceneCodec.h"
#include "foundation/QRTRep.h"
#include "streams/QRTDescribeVrx.h"
#include "streams/QRTStreamer.h"
#include "system/QRTError.h"
#include "system/QRTStorage.h"
#include "tessellation/QRTVizSurfacicRepProxy.h"

#include <new>

namespace QRTInternal {

BodySource::BodySource(QRTILockBytes2& file)
{
    QRTStorage* storage = nullptr;
    if (FAILED(QRTStorage::OpenRootStg(&file, 0, storage)))
        return;
    QRTForceVrxLibraryLoading(1);
    _codec = FindCodec("QRTSurfacicRep");
    _main = std::make_unique<QRTVRXContainer>("MAIN", storage, QRTVrxRead | QRTVrxInMemory);
    if (QRTVRXContainer* const sceneGraph = _main->GetChildContainer("SceneGraph"))
        _entries = sceneGraph->GetStreamer("SurfacicReps");
}

BodySource::~BodySource() = default;

QRTRep* BodySource::Read(int position, const QRTVizSurfacicRepProxy& likeIt, bool& isWhole)
{
    isWhole = false;
    if (!_entries || !_codec || position < 0 || static_cast<unsigned>(position) >= _entries->GetLength())
        return nullptr;
    _entries->SetCorrupted(false);
    _entries->SetCurrentPosition(static_cast<unsigned>(position));
    auto* const given = static_cast<QRTRep*>(const_cast<QRTVizSurfacicRepProxy*>(&likeIt));
    // The codec gets the proxy through the same pointer in which it answers. If the pointer still
    // holds the proxy afterwards, no new body was made, and the caller must not get a rep that
    // belongs to others.
    void* read = given;
    try {
        isWhole = _codec->UnStream(*_entries, read) == S_OK;
    } catch (const QRTError&) {
        return nullptr;
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
    return read == given ? nullptr : static_cast<QRTRep*>(read);
}

} // namespace QRTInternal
