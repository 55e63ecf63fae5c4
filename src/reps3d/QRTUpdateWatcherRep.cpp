/*
 * Keeps a flag for each watched algorithm that tells whether it has worked since the last change.
 * The constructor hangs bags of the main 3D viewpoints below this group, SetInvalid clears the
 * flags together, and SetUpToDateFlag sets one again. An algorithm must be added first, since the
 * setter ignores unknown numbers.
 */
#include "reps3d/QRTUpdateWatcherRep.h"

#include "viewpoints/QRT3DViewpointBags.h"

#include <algorithm>

QRTUpdateWatcherRep::QRTUpdateWatcherRep(const list<QRTViewpoint>& viewpoints, unsigned char mode)
{
    for (QRTViewpoint* viewpoint : viewpoints) {
        if (!viewpoint->Is3D())
            continue;
        auto& camera = static_cast<QRT3DViewpoint&>(*viewpoint);
        if (camera.IsMain3DViewpoint())
            AddChild(mode == HighlightBags ? camera._shownBags->highlight : camera.GetBag());
    }
}

void QRTUpdateWatcherRep::AddWatchedAlgo(int algorithm)
{
    _watched.push_back({static_cast<unsigned>(algorithm), false});
}

unsigned char QRTUpdateWatcherRep::GetUpToDateFlag(unsigned algorithm) const
{
    // An algorithm that isn't watched counts as up to date.
    const auto found = std::ranges::find(_watched, algorithm, &Watched::algorithm);
    return found == _watched.end() || found->isUpToDate;
}

/// A bag that is marked already keeps the next change to itself, so they are measured here.
void QRTUpdateWatcherRep::SetUpToDateFlag(unsigned algorithm)
{
    const auto found = std::ranges::find(_watched, algorithm, &Watched::algorithm);
    if (found == _watched.end())
        return;
    for (QRTRep* bag : *GetChildren())
        static_cast<QRT3DRep*>(bag)->GetBoundingElement();
    // Set after the measuring, so that a SetInvalid during it can't clear the flag again.
    found->isUpToDate = true;
}

void QRTUpdateWatcherRep::SetInvalid()
{
    for (Watched& watched : _watched)
        watched.isUpToDate = false;
}

void QRTUpdateWatcherRep::Destroy()
{
    Empty();
    QRT3DBagRep::Destroy();
}
