#pragma once

#include "system/QRTBaseUnknown.h"

class QRTViz3DViewer;

/// Remembers how far apart the eyes are for whom a 3D viewer shows its scene all around.
class QRTVRImmersionManager : public QRTBaseUnknown
{
    QRTDeclareClass(QRTVRImmersionManager, QRTBaseUnknown)
public:
    explicit QRTVRImmersionManager(QRTViz3DViewer* viewer) : _viewer(viewer) {}

    QRTViz3DViewer* GetViewer() const { return _viewer; }
    void SetLastSetImmersionIPD(float distance) { _eyeDistance = distance; }
    float GetLastSetImmersionIPD(); ///< when none was set: that of the virtual-reality system, asked once

private:
    static constexpr float NotSet = -1;

    QRTViz3DViewer* const _viewer;
    float _eyeDistance = NotSet;
};
