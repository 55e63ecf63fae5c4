/*
 * Joins two watcher reps, one for the main bags and one for the highlight bags, and calls an
 * algorithm up to date only when both agree.
 */
#include "support/QRTUpdateWatcher.h"

#include "reps3d/QRTUpdateWatcherRep.h"

QRTUpdateWatcher::QRTUpdateWatcher(const list<QRTViewpoint>& viewpoints)
    : _scene(new QRTUpdateWatcherRep(viewpoints, QRTUpdateWatcherRep::MainBags)),
      _highlight(new QRTUpdateWatcherRep(viewpoints, QRTUpdateWatcherRep::HighlightBags))
{
    for (const int algorithm : {0, 1, 2, 3})
        _scene->AddWatchedAlgo(algorithm);
    _highlight->AddWatchedAlgo(0);
}

QRTUpdateWatcher::~QRTUpdateWatcher()
{
    // The reps were made with new in the constructor and belong to this object alone, as it can't
    // be copied.
    _scene->Destroy();
    _highlight->Destroy();
}

unsigned char QRTUpdateWatcher::GetUpToDateFlag(unsigned algorithm) const
{
    return _scene->GetUpToDateFlag(algorithm) && _highlight->GetUpToDateFlag(algorithm);
}

void QRTUpdateWatcher::SetUpToDateFlag(unsigned algorithm)
{
    _scene->SetUpToDateFlag(algorithm);
    _highlight->SetUpToDateFlag(algorithm);
}
