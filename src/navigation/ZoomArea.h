#pragma once

#include "mathematics/QRTMathPoint.h"
#include "system/QRTWatched.h"

class QRT2DCustomRep;
class QRT2DIndicator;
class QRT2DViewpoint;
class QRTCommand;
class QRTMouseEvent;
class QRTVizViewer;

/// The rectangle that the user drags out to say what a view shall show, drawn over the picture. It ends with the drag.
class ZoomArea
{
public:
    struct Box
    {
        double x1 = 0, y1 = 0, x2 = 0, y2 = 0;
    };

    /// The corners are those of `view`, the press is the first one.
    ZoomArea(QRTCommand& father, QRTVizViewer& viewer, QRT2DViewpoint& view, QRTMouseEvent& press);
    ZoomArea(const ZoomArea&) = delete;
    ZoomArea& operator=(const ZoomArea&) = delete;
    ~ZoomArea();

    void Drag(QRTMouseEvent& event, const Box* limits = nullptr);
    void Release(QRTMouseEvent& event); ///< the corners stay
    const Box& GetBox() const { return _box; }
    bool IsDrawn() const { return _rectangle != nullptr; }

private:
    void Draw();
    void Undraw();
    void TakeBox();

    QRTWatched<QRTVizViewer> _viewer;
    QRT2DViewpoint& _view;
    QRT2DIndicator* _indicator;
    QRT2DCustomRep* _rectangle = nullptr;
    Box _box;
};
