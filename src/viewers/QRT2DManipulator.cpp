/*
 * Turns mouse motion into steps that move or turn a position in the plane. BeginManipulate fixes
 * the viewpoint and the contact point; Manipulate then compares the cursor with that contact,
 * makes a transformation for the current style and hands it to the base class as a notification.
 * Contact point, position and rotation point move on with each step, so steps add up instead of
 * being measured from the start. A drag must therefore begin before it goes on.
 */
#include "viewers/QRT2DManipulator.h"

#include "foundation/QRT2DRep.h"
#include "input/QRTMouseEvent.h"
#include "input/QRTViewerEvent.h"
#include "picking/QRTPickPath.h"
#include "system/As.h"
#include "viewers/QRTVizViewer.h"
#include "viewers/ToldStep.h"
#include "viewpoints/QRTViewpoint.h"

using QRTInternal::As;

QRT2DManipulator::QRT2DManipulator(QRTCommand* father, const QRTString& name, QRT2DRep* rep, ManipulationStyle main,
                                   ManipulationStyle alternate)
    : QRTManipulator(father, name, rep, CreateMediator("QRT2DManipulatorMediator")),
      _mainStyle(main),
      _alternateStyle(alternate),
      _style(main)
{}

// Leaves the style in use alone: a drag under way changes only when its button combination does.
void QRT2DManipulator::SetStyle(ManipulationStyle main, ManipulationStyle alternate)
{
    _mainStyle = main;
    _alternateStyle = alternate;
}

void QRT2DManipulator::SetTranslationDirection(const QRTMathDirection2D& direction)
{
    _translationDirection = direction;
}

void QRT2DManipulator::SetRotationPoint(const QRTMathPoint2D& point)
{
    _rotationPoint = point;
}

QRTMathAxis2D QRT2DManipulator::GetPosition() const
{
    return _position;
}

void QRT2DManipulator::SetPosition(const QRTMathAxis2D& position)
{
    // Needs the old position, so it comes before the assignment. Moving the origin from (0,0) to
    // (5,0) without turning takes a rotation point (1,1) to (6,1).
    _rotationPoint = QRTMathTransformation2D(_position, position) * _rotationPoint;
    _position = position;
}

void* QRT2DManipulator::SendCommandSpecificObject(const char* name, QRTNotification* notification)
{
    if (name == QRTTransformation2DNotification::ClassName())
        return QRTInternal::GetToldStep<QRTTransformation2DNotification>(notification);
    return QRTManipulator::SendCommandSpecificObject(name, notification);
}

// --- Steps -----------------------------------------------------------------------------------------------------------

/// Takes the viewer, and the style that the buttons ask for; null: no motion of the mouse.
QRTMouseEvent* QRT2DManipulator::TakeMouseEvent(QRTViewerEvent& event)
{
    _eventViewer = event.GetVizViewer();
    auto* const mouse = As<QRTMouseEvent>(event.GetDeviceEvent());
    if (mouse && (mouse->combination != _lastCombination || GetInteractiveState() != QRTManipManipulating)) {
        _style = mouse->combination & QRTMouseEvent::FirstOtherButton ? _alternateStyle : _mainStyle;
        _lastCombination = mouse->combination;
    }
    return mouse;
}

MInfo QRT2DManipulator::BeginManipulate(QRTNotification* notification, QRTManipulator* origin)
{
    if (auto* const event = As<QRTViewerEvent>(notification)) {
        QRTMouseEvent* const mouse = TakeMouseEvent(*event);
        if (!mouse)
            return 1;
        // The pick path is read only here, so the drag keeps this viewpoint even when the cursor
        // leaves the part.
        _viewpoint = event->GetPickPath() ? event->GetPickPath()->GetViewpoint() : nullptr;
        _contact = GetIntersection(mouse);
        _previousPosition = _position;
    }
    return QRTManipulator::BeginManipulate(notification, origin);
}

MInfo QRT2DManipulator::Manipulate(QRTNotification* notification, QRTManipulator* origin)
{
    auto* const event = As<QRTViewerEvent>(notification);
    if (!event)
        return QRTManipulator::Manipulate(notification, origin);
    _step.SetBasicNotification(event);
    const ManipulationStyle former = _style;
    QRTMouseEvent* const mouse = TakeMouseEvent(*event);
    if (_style != former) // from here on: what was turned doesn't jump under the cursor
        _contact = GetIntersection(mouse);
    return mouse ? MouseManipulate(mouse, _style) : 0;
}

MInfo QRT2DManipulator::EndManipulate(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::EndManipulate(event, origin);
}

MInfo QRT2DManipulator::MouseManipulate(QRTDeviceEvent* event, ManipulationStyle style)
{
    const QRTMathPoint2D point = GetIntersection(event);
    const QRTMathVector2D way = point - _contact;
    QRTMathTransformation2D motion;
    switch (style) {
    case AlongDirection:
        // The dot product keeps only the share of the way along the direction: (3,4) along (1,0)
        // gives (3,0).
        motion = QRTMathTransformation2D((way * _translationDirection) * _translationDirection);
        break;
    case Freely:
        motion = QRTMathTransformation2D(way);
        break;
    case AroundPoint:
        // Only the angle counts, not the distance: about (0,0), a contact at (2,0) and a cursor at
        // (0,5) give a quarter turn.
        motion = QRTMathTransformation2D(_rotationPoint, (_contact - _rotationPoint).AngleTo(point - _rotationPoint));
        break;
    }
    const QRTMathAxis2D former = _position;
    // Follows the motion, not the cursor: after that quarter turn it is at (0,2), still on its
    // circle.
    _contact = motion * _contact;
    _position = motion * _previousPosition;
    _previousPosition = _position;
    _step.SetTransformation(QRTMathTransformation2D(former, _position));
    // A turn about this point leaves it in place; a translation carries it along with the part.
    _rotationPoint = _step.GetTransformation() * _rotationPoint;
    return QRTManipulator::Manipulate(&_step, nullptr);
}

QRTMathPoint2D QRT2DManipulator::GetIntersection(QRTDeviceEvent* event) const
{
    QRTMathPointf nearPoint, farPoint;
    // Without a viewer, event or viewpoint both points keep their initial values.
    if (_eventViewer && event && _viewpoint)
        _eventViewer->ComputeModelFromDeviceEvent(nearPoint, farPoint, *_viewpoint.Get(), *event);
    return {farPoint.x, farPoint.y};
}
