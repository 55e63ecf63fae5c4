#include "tessellation/QRTVizSurfacicRepProxy.h"

#include "files/QRTVRXRep.h"
#include "foundation/QRTRepWeakRef.h"
#include "system/QRTRef.h"

QRTRep* QRTVizSurfacicRepProxy::SwitchToFull()
{
    QRTRep* file = GetRepParents(0);
    while (file && !file->IsAKindOf(QRTVRXRep::MetaObject()))
        file = file->GetRepParents(0);
    if (!file)
        return nullptr;
    const auto body = QRTRef<QRTRepWeakRef>::Take(GetRepWeakRef()); // this rep may be gone afterwards
    static_cast<QRTVRXRep*>(file)->SwitchToFull();
    return body->GiveRep();
}
