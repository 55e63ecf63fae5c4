#pragma once

#include "viewpoints/ViewpointAnimation.h"

class QRT2DViewpoint;

/// Moves a 2D view step by step to the origin and the zoom of another one.
class QRTVisu2DViewpointAnimation : public QRTInternal::ViewpointAnimation
{
public:
    QRTVisu2DViewpointAnimation(float seconds, QRT2DViewpoint* viewpoint, const QRT2DViewpoint* target);

private:
    void MoveTo(float part) override;
    Place GetPlace(const QRTViewpoint& viewpoint) const override;
};
