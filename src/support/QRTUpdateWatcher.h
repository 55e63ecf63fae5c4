#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "basics/list.h"

class QRTUpdateWatcherRep;
class QRTViewpoint;

/// Tells a support whether parts have come, gone, moved or changed their bounds since an algorithm last ran. Looks,
/// filters and what joins the highlighted reps don't count. Algorithm 0 watches scene and highlight, 1 to 3 the scene
/// alone. It watches the viewpoints that are there when it is made.
class QRTUpdateWatcher : public QRTVizBaseIUnknown
{
public:
    explicit QRTUpdateWatcher(const QRTList<QRTViewpoint>& viewpoints);
    QRTUpdateWatcher(const QRTUpdateWatcher&) = delete;
    QRTUpdateWatcher& operator=(const QRTUpdateWatcher&) = delete;
    ~QRTUpdateWatcher() override;

    unsigned char GetUpToDateFlag(unsigned algorithm) const;
    void SetUpToDateFlag(unsigned algorithm);

private:
    QRTUpdateWatcherRep *_scene, *_highlight;
};
