/*
 * Moves and zooms a 2D view by mouse, keyboard and 3D mouse. SetMode binds handlers to the places
 * of the action table, and the bound handlers turn events into pixels and zoom steps. Most of them
 * end in Jump, which converts pixels to model lengths and changes the viewpoint as one
 * modification. Framing an area goes its own way: a ZoomArea lives from the start of the drag
 * until its stop or a break-off. The keys with Control and the zoom to the cursor change the
 * viewpoint directly.
 */
#include "navigation/QRT2DViewpointEditor.h"

#include "input/QRTKeybdEvent.h"
#include "input/QRTKeyboardEvent.h"
#include "mathematics/QRTMathConstants.h"
#include "navigation/QRTSpaceExamine.h"
#include "navigation/ZoomArea.h"
#include "support/QRTSupport.h"
#include "system/As.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT2DViewport.h"

#include <cmath>

using QRTInternal::As;

QRT2DViewpointEditor::QRT2DViewpointEditor(const QRTString& name, QRT2DViewpoint& viewpoint, Mode mode)
    : QRTViewpointEditor(name, &viewpoint), _viewpoint2D(&viewpoint), _mode(mode)
{}

// ZoomArea is a complete type here, as deleting the one that may be left requires.
QRT2DViewpointEditor::~QRT2DViewpointEditor() = default;

void QRT2DViewpointEditor::Activate(QRTNotification* event)
{
    QRTViewpointEditor::Activate(event);
    // Binds the handlers of the mode that the constructor merely stored.
    SetMode(_mode);
}

void QRT2DViewpointEditor::BreakOff()
{
    // An area that is still being drawn is dropped without framing anything;
    // StopViewpointDefinition does nothing once it is gone.
    _zoomArea.reset();
    QRTViewpointEditor::BreakOff();
}

/// With Shift an area is framed here, no viewpoint placed.
void QRT2DViewpointEditor::SetMessage(int first, int second, int third, int fourth)
{
    QRTViewpointEditor::SetMessage(first == ShiftDragText ? GetMessageOf(ShiftDragAction, ForDrag) : first, second,
                                   third, fourth);
}

void QRT2DViewpointEditor::Bind(ActionPlace place, const MouseHandlers& handlers, int message,
                                QRTVizCursor::QRTVizStyle cursor)
{
    // The table wants the key handler before the stop handler, while MouseHandlers has it last.
    // The casts make pointers to members of this class fit the table, so they may be called only
    // on an object of this class. Handlers that weren't given are null.
    _actions[place] = {static_cast<MouseHandler>(handlers.start),
                       static_cast<MouseHandler>(handlers.drive),
                       static_cast<KeyHandler>(handlers.key),
                       static_cast<MouseHandler>(handlers.stop),
                       message,
                       cursor};
}

void QRT2DViewpointEditor::SetMode(Mode mode)
{
    constexpr MouseHandlers PanAround{&QRT2DViewpointEditor::Start, &QRT2DViewpointEditor::MouseTranslate,
                                      &QRT2DViewpointEditor::Stop, &QRT2DViewpointEditor::KeyboardTranslate};
    constexpr MouseHandlers ZoomInAndOut{&QRT2DViewpointEditor::Start, &QRT2DViewpointEditor::DriveZoom,
                                         &QRT2DViewpointEditor::Stop, &QRT2DViewpointEditor::KeyZoom};
    constexpr MouseHandlers FrameArea{&QRT2DViewpointEditor::StartViewpointDefinition,
                                      &QRT2DViewpointEditor::DriveViewpointDefinition,
                                      &QRT2DViewpointEditor::StopViewpointDefinition};
    // Setting the same mode again leaves a running drag alone; another mode ends it first, before
    // its handlers are replaced.
    if (IsManipulating()) {
        if (mode == _mode)
            return;
        BreakOff();
    }
    _mode = mode;
    // This must come before the binds: the modes other than Standard2D bind the drag alone, and
    // the other places keep what they get here.
    InitActionPointers();
    switch (mode) {
    case Standard2D:
        // Center is virtual, so the pointer also reaches the override of a derived editor. The
        // click has no other handler, as all is done at its start.
        Bind(ClickAction, {&QRT2DViewpointEditor::Center}, CenterMessage, QRTVizCursor::Target);
        Bind(DragAction, PanAround, PanMessage, QRTVizCursor::Move);
        Bind(TwoButtonDragAction, ZoomInAndOut, ZoomMessage, QRTVizCursor::Zoom);
        Bind(ShiftDragAction, FrameArea, ZoomAreaMessage, QRTVizCursor::Target);
        break;
    case Zoom2D:
        Bind(DragAction, ZoomInAndOut, ZoomMessage, QRTVizCursor::Zoom);
        break;
    case ZoomArea2D:
        Bind(DragAction, FrameArea, ZoomAreaMessage, QRTVizCursor::Target);
        break;
    case Pan2D:
        Bind(DragAction, PanAround, PanMessage, QRTVizCursor::Move);
        break;
    }
}

// --- The one move of all ---------------------------------------------------------------------------------------------

QRTMathPoint2D QRT2DViewpointEditor::GetModelPoint(float x, float y) const
{
    // Callers must have checked the viewer. Without a support every pixel gives the same point, so
    // differences are zero and nothing moves.
    const QRTSupport* const support = _vizViewer->GetSupport();
    if (!support)
        return {};
    float width, height;
    _vizViewer->GetGraphicSize(&width, &height);
    return _viewpoint2D->GetExactPoint(x, y, width, height, support->GetMMInSupportUnit(), support->GetRatioWH());
}

/// In pixels: of the window, or of the view's part of it.
QRTMathPoint2Df QRT2DViewpointEditor::GetMiddle() const
{
    float windowWidth, windowHeight;
    _vizViewer->GetGraphicSize(&windowWidth, &windowHeight);
    int x, y, width, height;
    _viewpoint2D->GetGLViewport(x, y, width, height);
    // The viewport counts y from the lower edge, the mouse from the upper one. In a window 600
    // high, a part with y 0 and height 200 has its middle at 500. A viewport without size falls
    // back to the whole window.
    if (width > 0 && height > 0)
        return {x + width / 2.0f, windowHeight - (y + height / 2.0f)};
    return {windowWidth / 2, windowHeight / 2};
}

/// 100 steps halve the zoom.
void QRT2DViewpointEditor::ChangeZoom(float steps)
{
    // The factor is a power, so steps add up: twice 50 has the effect of once 100, and -100
    // doubles the zoom. It stays positive, whatever the steps.
    _viewpoint2D->SetZoom(_viewpoint2D->GetZoom() * std::exp2(-steps / 100));
}

/// The picture goes along by x and y pixels; z are steps of zoom.
void QRT2DViewpointEditor::Jump(const QRTMathVectorf& move)
{
    _viewpoint2D->BeginModification();
    if (_vizViewer) {
        const QRTMathPoint2Df middle = GetMiddle();
        // The view moves against the pixels, so that the picture goes with them. This comes before
        // the zoom, because the pixels were measured at the old one.
        _viewpoint2D->Move(GetModelPoint(middle.x, middle.y) - GetModelPoint(middle.x + move.x, middle.y + move.y));
    }
    ChangeZoom(move.z);
    _viewpoint2D->EndModification(1);
}

// --- Mouse -----------------------------------------------------------------------------------------------------------

void QRT2DViewpointEditor::MouseTranslate(QRTMouseEvent& event)
{
    if (GetTransformationsEventsLocks() & LockTranslation)
        return;
    Jump({event.position.x - _lastPosition.x, event.position.y - _lastPosition.y, 0});
    // Each event moves by the way since the last one; without this the earlier way would be added
    // again.
    _lastPosition = event.position;
}

void QRT2DViewpointEditor::DriveZoom(QRTMouseEvent& event)
{
    if (GetTransformationsEventsLocks() & LockZoom)
        return;
    // Dragging down by 100 pixels halves the zoom, dragging up by as much doubles it.
    Jump({0, 0, event.position.y - _lastPosition.y});
    _lastPosition = event.position;
}

void QRT2DViewpointEditor::Center(QRTMouseEvent& event)
{
    if (!_vizViewer)
        return;
    const QRTMathPoint2Df middle = GetMiddle();
    // The picture moves by the way from the cursor to the middle. With the middle at (400, 300), a
    // click at (500, 300) shifts it by -100, and the clicked point lies in the middle.
    Jump({middle.x - event.position.x, middle.y - event.position.y, 0});
}

void QRT2DViewpointEditor::StartViewpointDefinition(QRTMouseEvent& event)
{
    if (_vizViewer)
        _zoomArea = std::make_unique<ZoomArea>(*this, *_vizViewer, *_viewpoint2D, event);
}

void QRT2DViewpointEditor::DriveViewpointDefinition(QRTMouseEvent& event)
{
    if (_zoomArea)
        _zoomArea->Drag(event);
}

void QRT2DViewpointEditor::StopViewpointDefinition(QRTMouseEvent& event)
{
    if (!_zoomArea)
        return;
    // The release comes before the questions, so that the box has its final corner. The box is
    // copied because the area is gone before the view changes.
    _zoomArea->Release(event);
    const bool isDrawn = _zoomArea->IsDrawn();
    const ZoomArea::Box box = _zoomArea->GetBox();
    _zoomArea.reset();
    QRTSupport* const support = _vizViewer ? _vizViewer->GetSupport() : nullptr;
    if (!isDrawn || !support || (box.x1 == box.x2 && box.y1 == box.y2)) // a click frames nothing
        return;
    float width, height;
    _vizViewer->GetGraphicSize(&width, &height);
    // A drag may run in any direction: from (300, 200) to (100, 50) gives x from 100 to 300 and y
    // from 50 to 200. The braces matter, as minmax then returns values; with two plain arguments
    // it would return references to temporaries that are already gone.
    const auto [xMin, xMax] = std::minmax({static_cast<float>(box.x1), static_cast<float>(box.x2)});
    const auto [yMin, yMax] = std::minmax({static_cast<float>(box.y1), static_cast<float>(box.y2)});
    _vizViewer->GetMain2DViewpoint()->ReframeOn(xMin, xMax, yMin, yMax, width, height, support->GetMMInSupportUnit(),
                                                support->GetRatioWH());
}

// --- Keyboard --------------------------------------------------------------------------------------------------------

void QRT2DViewpointEditor::KeyZoom(QRTKeyboardEvent& event)
{
    QRTMathVectorf arrow;
    // An arrow of 1 in y or z gives -100 steps and doubles the zoom; sideways arrows change
    // nothing.
    if (_vizViewer && event.IsArrow(arrow))
        Jump({0, 0, -100 * (arrow.y + arrow.z)});
}

void QRT2DViewpointEditor::KeyboardTranslate(QRTKeyboardEvent& event)
{
    QRTMathVectorf arrow;
    if (!_vizViewer || !event.IsArrow(arrow))
        return;
    float width, height;
    _vizViewer->GetGraphicSize(&width, &height);
    // Both directions use the height, so steps sideways and upwards are equally long: 200 pixels
    // in a window 800 high. The sign of y turns because pixels count downwards.
    Jump({height / 4 * arrow.x, -height / 4 * arrow.y, -100 * arrow.z});
}

/// At any time, with Control.
void QRT2DViewpointEditor::HandleKeyboardEvent(const QRTNotification* event, QRTVizViewer* viewer)
{
    const auto* const pressed = As<QRTKeybdEvent>(event);
    if (!pressed || !viewer)
        return;
    const auto is = [pressed](unsigned code) {
        return *pressed & QRTKeybdEvent(code, QRTKeybdEvent::Control, QRTKeyIsDown, QRTKeybdEvent::Shift);
    };
    const int locks = GetTransformationsEventsLocks();
    // Each lock is asked on its own, so a locked zoom still lets the arrows move the view.
    if (!(locks & LockZoom)) {
        if (is(QRTKeybdEvent::PageUp))
            _viewpoint2D->SetZoom(_viewpoint2D->GetZoom() * 1.1f);
        else if (is(QRTKeybdEvent::PageDown))
            _viewpoint2D->SetZoom(_viewpoint2D->GetZoom() * 0.9f);
    }
    // Differences of truth values give -1, 0 or 1. Any other key leaves the way at zero, and the
    // function ends before it makes a viewport.
    const QRTMathVector2Df way(is(QRTKeybdEvent::Right) - is(QRTKeybdEvent::Left),
                               is(QRTKeybdEvent::Up) - is(QRTKeybdEvent::Down));
    QRTSupport* const support = viewer->GetSupport();
    if (locks & LockTranslation || way == QRTMathVector2Df() || !support)
        return;
    float width, height, xMin, xMax, yMin, yMax;
    viewer->GetGraphicSize(&width, &height);
    // The viewport is made for the present window size before its range is read. One step is a
    // tenth of that range: 20 if x runs from 0 to 200. Here the view goes in the direction of the
    // key, so the picture goes the other way.
    _viewpoint2D->CreateViewport(width, height, support->GetMMInSupportUnit(), support->GetRatioWH());
    static_cast<QRT2DViewport*>(_viewpoint2D->GetViewport())->GetParameter(&xMin, &xMax, &yMin, &yMax);
    _viewpoint2D->Move({way.x * (xMax - xMin) / 10, way.y * (yMax - yMin) / 10});
}

// --- 3D mouse --------------------------------------------------------------------------------------------------------

void QRT2DViewpointEditor::SpaceMove(const QRTMathVectorf& translation)
{
    constexpr float Rest = 1e-5f;
    // Jump counts y downwards, and its positive steps make the picture smaller, hence the two
    // turned signs.
    const QRTMathVectorf move(translation.x, -translation.y, -translation.z);
    // A movement this small counts as letting go and ends the animation. The first real one starts
    // it, and later ones find it running.
    if (move.Length() < Rest) {
        if (_viewpoint2D->IsAnimated())
            _viewpoint2D->StopAnimation(this);
        return;
    }
    if (!_viewpoint2D->IsAnimated())
        _viewpoint2D->StartAnimation(this);
    // Fast zoom uses the depth alone; shifts sideways and upwards are ignored.
    if (QRTSpaceExamine::GetFastZoom())
        ZoomToCursor(move.z);
    else
        Jump(move);
}

/// What lies under the cursor stays there.
void QRT2DViewpointEditor::ZoomToCursor(float steps)
{
    if (!_vizViewer)
        return ChangeZoom(steps);
    int x = 0, y = 0;
    _vizViewer->GetMousePosition(&x, &y);
    const auto getPoint = [&] { return GetModelPoint(static_cast<float>(x), static_cast<float>(y)); };
    // This point must be read before the zoom changes. If the cursor is over 10 with the middle at
    // 0, doubling the zoom puts it over 5; moving the view by 10 - 5 brings it back over 10.
    const QRTMathPoint2D former = getPoint();
    _viewpoint2D->BeginModification();
    ChangeZoom(steps);
    _viewpoint2D->Move(former - getPoint());
    _viewpoint2D->EndModification(1);
}
