#pragma once

#include "system/QRTRef.h"
#include "viewpoints/QRTViewpoint.h"
#include "viewpoints/QRTVisuAnimation.h"

#include <array>
#include <optional>

namespace QRTInternal {

/// Moves a viewpoint to where another one stands. Its viewer hears of each step. Who moves the viewpoint meanwhile, as a fit
/// does, ends the way there.
class ViewpointAnimation : public QRTVisuAnimation
{
public:
    bool IsOnItsWay() const;                          ///< nobody else has moved the viewpoint since
    bool IsPassingBy() const { return _isPassingBy; } ///< it moves the viewpoint now, and not to the target yet

protected:
    ViewpointAnimation(float seconds, QRTViewpoint* viewpoint, const QRTViewpoint* target);

    using Place = std::array<double, 10>;

    virtual void MoveTo(float part) = 0;                             ///< 0: the start, 1: the target
    virtual Place GetPlace(const QRTViewpoint& viewpoint) const = 0; ///< what tells whether it was moved

    const QRTRef<QRTViewpoint> _viewpoint;
    const QRTRef<QRTViewpoint> _start, _end; // as they were when the animation was made

private:
    void GoToStep() final;
    void TellViewer(const char* event) const;

    std::optional<Place> _left; // by the last step
    bool _isPassingBy = false;
};

} // namespace QRTInternal
