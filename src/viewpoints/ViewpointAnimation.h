#pragma once

#include "system/QRTRef.h"
#include "viewpoints/QRTViewpoint.h"
#include "viewpoints/QRTVisuAnimation.h"

namespace QRTInternal {

/// Moves a viewpoint to where another one stands. Its viewer hears of each step.
class ViewpointAnimation : public QRTVisuAnimation
{
protected:
    ViewpointAnimation(float seconds, QRTViewpoint* viewpoint, const QRTViewpoint* target);

    virtual void MoveTo(float part) = 0; ///< 0: the start, 1: the target

    const QRTRef<QRTViewpoint> _viewpoint;
    const QRTRef<QRTViewpoint> _start, _end; // as they were when the animation was made

private:
    void GoToStep() final;
    void TellViewer(const char* event) const;
};

} // namespace QRTInternal
