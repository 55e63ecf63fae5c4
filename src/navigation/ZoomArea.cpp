/*
 * Turns a mouse drag into a box by feeding the events to a 2D indicator and reading its indication
 * back. The constructor starts the manipulation, each drag replaces the box and the drawn
 * rectangle, and the release ends the manipulation but leaves both as they are. The destructor
 * takes the rectangle away.
 */
#include "navigation/ZoomArea.h"

#include "foundation/QRTRepPath.h"
#include "input/QRTMouseEvent.h"
#include "input/QRTViewerEvent.h"
#include "looks/ColorEntries.h"
#include "primitives2d/QRT2DRectangleGP.h"
#include "reps2d/QRT2DCustomRep.h"
#include "viewers/QRT2DIndicator.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT2DViewpoint.h"

#include <algorithm>
#include <utility>

namespace {

/// The mouse's input as the indicator wants it.
struct Step : QRTViewerEvent
{
    Step(QRTMouseEvent& event, QRTVizViewer* viewer) : QRTViewerEvent(&event) { SetVizViewer(viewer); }
};

} // namespace

ZoomArea::ZoomArea(QRTCommand& father, QRTVizViewer& viewer, QRT2DViewpoint& view, QRTMouseEvent& press)
    : _viewer(&viewer),
      _view(view),
      _indicator(new QRT2DIndicator(&father, "EditorBuidler", view, QRTIndicateScaling, QRTIndicateTranslation))
{
    _indicator->SetIndication({QRTMath2x2Matrix({0, 0}, {0, 0}), QRTMathVector2D()}); // it has no size yet
    Step step(press, &viewer);
    _indicator->Preactivate(&step, nullptr);
    _indicator->Activate(&step, nullptr);
    _indicator->BeginManipulate(&step, nullptr);
    // Nothing is drawn yet: the first rectangle comes with the first Drag.
    TakeBox();
}

ZoomArea::~ZoomArea()
{
    Undraw();
    _indicator->Destroy();
}

void ZoomArea::Drag(QRTMouseEvent& event, const Box* limits)
{
    Undraw();
    Step step(event, _viewer.Get());
    _indicator->Manipulate(&step, nullptr);
    TakeBox();
    if (limits) {
        // Only the box is clamped, not the indication, so the next drag starts from the unclamped
        // corners. With limits from 0 to 100, an x2 of 130 becomes 100. std::clamp needs x1 <= x2
        // and y1 <= y2 in the limits.
        _box = {std::clamp(_box.x1, limits->x1, limits->x2), std::clamp(_box.y1, limits->y1, limits->y2),
                std::clamp(_box.x2, limits->x1, limits->x2), std::clamp(_box.y2, limits->y1, limits->y2)};
    }
    Draw();
}

void ZoomArea::Release(QRTMouseEvent& event)
{
    Step step(event, _viewer.Get());
    _indicator->EndManipulate(&step, nullptr);
    _indicator->EndActivate(&step, nullptr);
}

/// The indication leads from the unit square to the box.
void ZoomArea::TakeBox()
{
    const QRTMathTransformation2D indication = _indicator->GetIndication();
    // A scaling by 30 and 20 with a translation by (5, 5) gives the corners (5, 5) and (35, 25).
    // The corners aren't sorted: a negative scaling puts x2 below x1.
    const QRTMathPoint2D from = indication * QRTMathPoint2D(0, 0), to = indication * QRTMathPoint2D(1, 1);
    _box = {from.x, from.y, to.x, to.y};
}

void ZoomArea::Draw()
{
    if (!_viewer)
        return;
    const float from[] = {static_cast<float>(_box.x1), static_cast<float>(_box.y1)};
    const float to[] = {static_cast<float>(_box.x2), static_cast<float>(_box.y2)};
    QRTGraphicAttributeSet look;
    look.SetColor(QRTColorEntry::Background);
    _rectangle = new QRT2DCustomRep(new QRT2DRectangleGP(from, to, 0), look);
    _rectangle->SetHighlightMode(1, 0);
    QRTRepPath path(&_view);
    path.AddRep(*_rectangle);
    path.SetFurtive(1);
    _viewer->DrawElement(path);
}

void ZoomArea::Undraw()
{
    if (!_rectangle)
        return;
    QRTRepPath path(&_view);
    path.AddRep(*_rectangle);
    path.SetFurtive(1);
    if (_viewer)
        _viewer->UndrawElement(path);
    // The member is cleared along with this, so IsDrawn turns false and a second Undraw returns at
    // once.
    std::exchange(_rectangle, nullptr)->Destroy();
}
