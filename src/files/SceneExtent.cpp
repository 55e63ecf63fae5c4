#include "files/SceneExtent.h"

#include "files/SceneProtocols.h"
#include "foundation/QRTRep.h"
#include "foundation/SemanticLevel.h"
#include "settings/QRTInterfaceIdentifiers.h"
#include "system/As.h"
#include "system/QRTComponents.h"
#include "system/QRTRef.h"
#include "tessellation/QRTVRXRep.h"
#include "tessellation/QRTVizSurfacicRepProxy.h"

#include <algorithm>

namespace QRTInternal {

SceneExtent::SceneExtent(QRTRep& scene) : _scene(&scene)
{
    const SemanticLevel level(SemanticLevel::AsItIs); // a look at what hangs below files reads none of them
    _all = Measure(scene, 1);
}

SceneExtent::Extent SceneExtent::Measure(QRTRep& rep, int level)
{
    if (level > MostLevels)
        return {level, 1};
    const bool isShared = rep.GetNbParents() > 1;
    if (isShared)
        if (const auto known = _shared.find(&rep); known != _shared.end())
            return known->second;

    Extent extent{1, 1};
    auto* const file = _isInFile ? nullptr : As<QRTVRXRep>(&rep);
    if (file) {
        _files.push_back(file);
        _isInFile = true;
    }
    if (As<QRTVizSurfacicRepProxy>(&rep)) {
        _lightForms.emplace_back(&rep);
    } else if (const list<QRTRep>* const children = rep.GetChildren()) {
        for (QRTRep* const child : *children) {
            const Extent below = Measure(*child, level + 1);
            extent.levels = std::max(extent.levels, below.levels + 1);
            extent.parts += below.parts;
        }
    }
    if (file)
        _isInFile = false;
    if (isShared)
        _shared.emplace(&rep, extent);
    return extent;
}

QRTRep* SceneExtent::MakeFull() const
{
    const auto report = [] {
        void* found = nullptr;
        QRTInstantiateComponent("VRXErrorReporter", IID_QRTIVRXErrorReporter, &found);
        if (const auto reporter = QRTRef<QRTIVRXErrorReporter>::Take(static_cast<QRTIVRXErrorReporter*>(found)))
            reporter->ReportError("ERR_0015", "QRTReadWriteVRXErrors", nullptr);
    };
    bool isTold = false;
    for (QRTVRXRep* const file : _files)
        if (file->SwitchToFull() != S_OK) {
            report();
            isTold = true;
        }
    for (const QRTRep_WR& found : _lightForms)
        if (auto* const lightForm = As<QRTVizSurfacicRepProxy>(found.GiveRep())) {
            const QRTRep* const body = lightForm->SwitchToFull();
            if ((!body || body == lightForm) && !isTold)
                report();
        }
    return _scene.GiveRep();
}

} // namespace QRTInternal
