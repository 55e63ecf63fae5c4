#pragma once

#include "frames/QRTPassIterator.h"

class QRTGraphicWindow;

/// The frames of a window, in the order in which they were asked for. At most one has not begun.
class QRTGWFrames
{
public:
    using Frames = std::vector<std::unique_ptr<QRTPassIterator>>;

    explicit QRTGWFrames(QRTGraphicWindow& window) : _window(&window) {}
    virtual ~QRTGWFrames() = default;

    QRTGraphicWindow& GetWindow() const { return *_window; }
    Frames& GetFrames() { return _frames; }
    Frames::iterator FindNotBegun()
    {
        return std::find_if(_frames.begin(), _frames.end(), [](const auto& frame) { return frame->HasNotBegun(); });
    }

private:
    QRTGraphicWindow* _window;
    Frames _frames;
};
