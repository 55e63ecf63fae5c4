/*
 * Measures how deep a scene is and how many parts it has, and loads the full bodies behind its
 * light forms. The constructor's walk gathers files and light forms on the way; MakeFull and Lacks
 * work from these lists and don't walk again.
 */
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
#include <filesystem>
#include <system_error>

namespace QRTInternal {

SceneExtent::SceneExtent(QRTRep& scene) : _scene(&scene)
{
    const SemanticLevel level(SemanticLevel::AsItIs); // a look at what hangs below files reads none of them
    _all = Measure(scene, 1);
}

SceneExtent::Extent SceneExtent::Measure(QRTRep& rep, int level)
{
    // Ends the recursion, also where reps form a cycle. A rep at level 1001 answers 1001 and each
    // level above adds one, so the total stays over MostLevels and IsBearable refuses.
    if (level > MostLevels)
        return {level, 1};
    const bool isShared = rep.GetNbParents() > 1;
    if (isShared)
        if (const auto known = _shared.find(&rep); known != _shared.end())
            return known->second;

    // Levels count from this rep down, so a stored extent also holds where the rep turns up at
    // another depth. Parts add up per place: two links to a shared child of 5 parts give 1 + 5 + 5
    // = 11.
    Extent extent{1, 1};
    const bool wasInFile = _isInFile;
    if (auto* const file = As<QRTVRXRep>(&rep)) {
        if (!wasInFile || file->GetUrl())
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
    // Siblings that come next aren't below this file.
    _isInFile = wasInFile;
    if (isShared)
        _shared.emplace(&rep, extent);
    return extent;
}

QRTRep* SceneExtent::MakeFull(bool& isWhole) const
{
    const auto report = [] {
        void* found = nullptr;
        QRTInstantiateComponent("VRXErrorReporter", IID_QRTIVRXErrorReporter, &found);
        if (const auto reporter = QRTRef<QRTIVRXErrorReporter>::Take(static_cast<QRTIVRXErrorReporter*>(found)))
            reporter->ReportError("ERR_0015", "QRTReadWriteVRXErrors", nullptr);
    };
    isWhole = true;
    bool isTold = false;
    for (QRTVRXRep* const file : _files)
        if (const HRESULT result = file->SwitchToFull(); result != S_OK) {
            report();
            isTold = true;
            if (result == S_FALSE || file->SafeGetChildren()->IsEmpty()) // else its light forms tell
                isWhole = false;
        }
    for (const QRTRep_WR& found : _lightForms)
        if (auto* const lightForm = As<QRTVizSurfacicRepProxy>(found.GiveRep())) {
            const bool hasBody = lightForm->HasBody(); // else it is all there is
            const QRTRep* const body = lightForm->SwitchToFull();
            // Success is a rep other than the light form; null or the light form itself means that
            // the body couldn't be had.
            if (!hasBody || (body && body != lightForm))
                continue;
            isWhole = false;
            if (!isTold)
                report();
        }
    return _scene.GiveRep();
}

bool SceneExtent::Lacks(const char* path) const
{
    return std::ranges::any_of(_files, [path](QRTVRXRep* file) {
        // With an error code, equivalent answers false for a path that doesn't exist instead of
        // throwing.
        std::error_code isMissing;
        return file->GetUrl() && std::filesystem::equivalent(file->GetUrl(), path, isMissing) &&
               file->SwitchToFull() != S_OK;
    });
}

} // namespace QRTInternal
