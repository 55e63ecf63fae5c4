/*
 * Moves origin and zoom in a straight line between two 2D views, and writes both within one
 * modification, so that no listener sees the new origin with the old zoom.
 */
#include "viewpoints/QRTVisu2DViewpointAnimation.h"

#include "viewpoints/QRT2DViewpoint.h"

QRTVisu2DViewpointAnimation::QRTVisu2DViewpointAnimation(float seconds, QRT2DViewpoint* viewpoint,
                                                         const QRT2DViewpoint* target)
    : ViewpointAnimation(seconds, viewpoint, target)
{}

void QRTVisu2DViewpointAnimation::MoveTo(float part)
{
    auto& view = static_cast<QRT2DViewpoint&>(*_viewpoint);
    const QRTMathPoint2Df from = static_cast<const QRT2DViewpoint&>(*_start).GetOrigin(),
                          to = static_cast<const QRT2DViewpoint&>(*_end).GetOrigin();
    const bool isThere = part == 1; // sums of floats may miss it
    view.BeginModification();
    view.SetOrigin(isThere ? to : from + (to - from) * part);
    // From zoom 2 to zoom 4, a part of 0.25 gives 2.5.
    view.SetZoom(isThere ? _end->GetZoom() : _start->GetZoom() + (_end->GetZoom() - _start->GetZoom()) * part);
    view.EndModification(1);
}

QRTInternal::ViewpointAnimation::Place QRTVisu2DViewpointAnimation::GetPlace(const QRTViewpoint& viewpoint) const
{
    // The same three values that MoveTo changes, so two equal places mean the same picture
    // position.
    const QRTMathPoint2Df origin = static_cast<const QRT2DViewpoint&>(viewpoint).GetOrigin();
    return {origin.x, origin.y, viewpoint.GetZoom()};
}
