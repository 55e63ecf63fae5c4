#pragma once

#include "support/QRTSupport.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRTViewpoint.h"

#include <array>
#include <cstdint>

// How 2D and 3D viewers follow what happens to their viewpoints.

namespace QRTInternal {

enum class ViewpointChange : std::intptr_t { Stopped = -1, Modified, Started }; ///< a movement begins or ends

/// Three subscriptions; the method gets the change as client data.
template <class Viewer>
std::array<int, 3> FollowChanges(Viewer& viewer, QRTViewpoint& viewpoint,
                                 void (Viewer::*method)(const char*, void*, QRTNotification*, void*, int))
{
    const auto follow = [&](const char* event, ViewpointChange change) {
        return viewer.AddCallback(&viewpoint, event, method, reinterpret_cast<void*>(change));
    };
    return {follow(QRTViewpoint::VIEWPOINT_ANIMATION_STARTED(), ViewpointChange::Started),
            follow(QRTViewpoint::VIEWPOINT_MODIFIED(), ViewpointChange::Modified),
            follow(QRTViewpoint::VIEWPOINT_ANIMATION_STOPED(), ViewpointChange::Stopped)};
}

inline ViewpointChange GetChange(void* clientData)
{
    return static_cast<ViewpointChange>(reinterpret_cast<std::intptr_t>(clientData));
}

/// Pictures are coarser while the view moves, and fine at rest.
inline void UseQuality(const QRTVizViewer& viewer, bool moves)
{
    float sag;
    int pixels;
    if (moves)
        viewer.GetDynamicQuality(sag, pixels);
    else
        viewer.GetStaticQuality(sag, pixels);
    viewer.GetSupport()->SetSagPrecision(sag);
    viewer.GetSupport()->SetCullingPrecision(pixels);
}

} // namespace QRTInternal
