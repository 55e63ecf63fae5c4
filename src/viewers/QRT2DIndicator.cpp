/*
 * Turns mouse events in a 2D view into a transformation that is moved, scaled or turned.
 * BeginManipulate fixes the start point and reports the whole transformation; each Manipulate then
 * reports only the step since the last accepted point. TakeMouseEvent has to come first in both,
 * as it sets the viewer that GetIntersection computes with and the style. Notifications that are
 * not viewer events go to the base class.
 */
#include "viewers/QRT2DIndicator.h"

#include "input/QRTMouseEvent.h"
#include "mathematics/QRTTolerance.h"
#include "system/As.h"
#include "viewers/QRTTransformationIndicate.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT2DViewpoint.h"

#include <cmath>

using QRTInternal::As;

namespace {

bool IsFlat(const QRTMathTransformation2D& transformation)
{
    // A determinant near 0 means that the plane collapses to a line or a point and that there is
    // no inverse.
    return std::abs(transformation.GetMatrix().GetDeterminant()) <= QRTGetDefaultTolerance().length;
}

} // namespace

QRT2DIndicator::QRT2DIndicator(QRTCommand* father, const QRTString& name, QRT2DViewpoint& viewpoint,
                               IndicationStyle main, IndicationStyle alternate)
    : QRTIndicator(father, name, &viewpoint, CreateMediator("QRT2DIndicatorMediator")),
      _viewpoint2D(viewpoint),
      _mainStyle(main),
      _alternateStyle(alternate),
      _style(main)
{
    // Replaces the event that the base class holds. GetTransformationIndicate casts without a
    // check and relies on this type.
    _indicateEvent->Release();
    _indicateEvent = new QRTTransformationIndicate;
}

QRT2DIndicator::~QRT2DIndicator() = default;

/// Takes the viewer, and the style that the buttons ask for; null: no motion of the mouse.
QRTMouseEvent* QRT2DIndicator::TakeMouseEvent(QRTViewerEvent& event)
{
    _eventViewer = event.GetVizViewer();
    auto* const mouse = As<QRTMouseEvent>(event.GetDeviceEvent());
    if (mouse)
        _style = mouse->combination & QRTMouseEvent::FirstOtherButton ? _alternateStyle : _mainStyle;
    return mouse;
}

MInfo QRT2DIndicator::BeginManipulate(QRTNotification* notification, QRTManipulator* origin)
{
    auto* const event = As<QRTViewerEvent>(notification);
    if (!event)
        return notification ? QRTIndicator::BeginManipulate(notification, origin) : 0;
    QRTMouseEvent* const mouse = TakeMouseEvent(*event);
    if (!mouse)
        return 0;
    _start = GetIntersection(mouse);
    // Keeps the scaling and turning of the last manipulation and moves only the origin to the
    // point pressed.
    _indication = QRTMathTransformation2D(_indication.GetMatrix(), QRTMathVector2D(_start));
    UpdateIndicateEvent(*event);
    GetTransformationIndicate().SetTransformation(_indication);
    return QRTIndicator::BeginManipulate(_indicateEvent, origin);
}

MInfo QRT2DIndicator::Manipulate(QRTNotification* notification, QRTManipulator* origin)
{
    auto* const event = As<QRTViewerEvent>(notification);
    if (!event)
        return QRTIndicator::Manipulate(notification, origin);
    QRTMouseEvent* const mouse = TakeMouseEvent(*event);
    if (!mouse)
        return 0;
    UpdateIndicateEvent(*event);
    return MouseManipulate(mouse, _style);
}

MInfo QRT2DIndicator::MouseManipulate(QRTDeviceEvent* event, IndicationStyle style)
{
    const QRTMathPoint2D point = GetIntersection(event);
    const QRTMathVector2D motion = point - _start;
    const QRTMath2x2Matrix& former = _indication.GetMatrix();
    QRTMathTransformation2D indication, step;
    switch (style) {
    case QRTIndicateTranslation:
        step = QRTMathTransformation2D(motion);
        indication = step * _indication;
        break;
    case QRTIndicateScaling: {
        // Moves the corner (1, 1) with the mouse: from the identity, a motion of (2, 0.5) gives
        // the factors 3 and 1.5.
        const QRTMathVector2D corner = former * QRTMathVector2D(1, 1) + motion;
        indication = {{{corner.x, 0}, {0, corner.y}}, _indication.GetTranslation()};
        // A flat transformation has no inverse, so the step then stays as constructed while the
        // new scaling is still taken over.
        if (!IsFlat(_indication))
            step = indication * _indication.GetInverse();
        break;
    }
    case QRTIndicateTurning: {
        // Moves the tip of the first axis and sets the second at a right angle to it. From the
        // identity, a motion of (0, 1) gives the tip (1, 1): a turn by 45 degrees that also
        // lengthens by the root of 2.
        const QRTMathVector2D tip = former * QRTMathVector2D(1, 0) + motion;
        indication = {{tip, {-tip.y, tip.x}}, _indication.GetTranslation()};
        step = indication * _indication.GetInverse();
        break;
    }
    }
    // Returns before anything is stored, so the next motion is still measured from the last
    // accepted point. Scaling may pass through flat shapes.
    if (style != QRTIndicateScaling && IsFlat(step))
        return 0;
    _indication = indication;
    _start = point;
    GetTransformationIndicate().SetTransformation(step);
    return QRTIndicator::Manipulate(_indicateEvent, nullptr);
}

QRTMathPoint2D QRT2DIndicator::GetIntersection(QRTDeviceEvent* event) const
{
    QRTMathPointf nearPoint, farPoint;
    if (_eventViewer && event)
        _eventViewer->ComputeModelFromDeviceEvent(nearPoint, farPoint, _viewpoint2D, *event);
    // Without a viewer or an event, this is the point as default constructed.
    return {farPoint.x, farPoint.y};
}

QRTTransformationIndicate& QRT2DIndicator::GetTransformationIndicate() const
{
    return static_cast<QRTTransformationIndicate&>(*_indicateEvent);
}
