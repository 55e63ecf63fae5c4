#include "files/SceneBodies.h"
#include "system/As.h"
#include "tessellation/QRTVRXRep.h"

/// The scene is there at once, with its large bodies in their light form. A file that can't be read leaves the rep empty.
extern "C" QRTVRXRep* CreateSmartRepImpl(const char* path)
{
    QRT3DRep* const scene = QRTInternal::ReadLightly(path);
    if (auto* const file = QRTInternal::As<QRTVRXRep>(scene))
        return file;
    QRTVRXRep* const file = QRTVRXRep::CreateRep(path);
    if (scene)
        file->AddChild(*scene);
    return file;
}
