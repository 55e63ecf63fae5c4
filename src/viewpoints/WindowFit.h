#pragma once

class QRTViewpoint;

namespace QRTInternal {

/// Places a view that hangs on the edges of its window. Pictures of another size than the window show it as a window of that
/// size would. It ends after the view, or takes itself away from it before.
struct WindowFit
{
    /// A distance that keeps its millimetres on paper has `scale` times as many of these pixels as in the window.
    virtual void Place(QRTViewpoint& view, float width, float height, float scale) const = 0;

protected:
    ~WindowFit() = default;
};

} // namespace QRTInternal
