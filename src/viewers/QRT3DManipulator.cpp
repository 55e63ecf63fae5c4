#include "viewers/QRT3DManipulator.h"

#include "input/QRTMouseEvent.h"
#include "input/QRTViewerEvent.h"
#include "mathematics/QRTMathError.h"
#include "picking/QRTPickPath.h"
#include "reps3d/QRT3DRep.h"
#include "system/As.h"
#include "system/QRTTrace.h"
#include "viewers/QRTVizViewer.h"
#include "viewers/ToldStep.h"
#include "viewers/ViewPixels.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>

using QRTInternal::As;

namespace {

const QRTTrace& GetTrace()
{
    static const QRTTrace& trace = *new QRTTrace("QRT3DManip", "3D-Data Manipulation");
    return trace;
}

template <class Triple>
void TraceTriple(const char* name, const Triple& v)
{
    GetTrace().Print("  %s=(%f,%f,%f)\n", name, v.x, v.y, v.z);
}

/// The point of the line under the point.
QRTMathPoint GetFoot(const QRTMathPoint& point, const QRTMathLine& line)
{
    return line.EvalPoint(line.Project(point));
}

/// Less than 30 degrees from where a thing that turns passes from its near side to its far one.
bool IsNearOutline(const QRTMathVector& lever, const QRTMathDirection& sight)
{
    return std::abs(lever * sight) < lever.Length() / 2;
}

/// Where the line of sight meets the ball. Beyond its outline the ball goes on turning under the cursor.
QRTMathPoint GetBallPoint(const QRTMathLine& sight, const QRTMathPoint& centre, double radius, int side)
{
    const QRTMathPoint nearest = GetFoot(centre, sight);
    const double distance = nearest.DistanceTo(centre);
    if (distance < radius)
        return nearest + sight.GetDirection() * (side * std::sqrt(radius * radius - distance * distance));
    const QRTMathDirection outwards(nearest - centre), towardsEye = -sight.GetDirection();
    const double beyond = (side < 0 ? -1 : 1) * (distance - radius) / radius;
    return centre + radius * (outwards * std::cos(beyond) + towardsEye * std::sin(beyond));
}

} // namespace

QRT3DManipulator::QRT3DManipulator(QRTCommand* father, const QRTString& name, QRT3DRep* rep, ManipulationStyle main,
                                   ManipulationStyle alternate)
    : QRTManipulator(father, name, rep, CreateMediator("QRT3DManipulatorMediator")),
      _mainStyle(main),
      _alternateStyle(alternate)
{}

QRT3DManipulator::~QRT3DManipulator()
{
    Feedback(0);
}

void QRT3DManipulator::TraceStep(const char* step) const
{
    GetTrace().Print("%s->%s  (QRT3DManip)\n", GetName().ConvertToChar(), step);
}

void QRT3DManipulator::TraceMotion() const
{
    if (!GetTrace().IsActive())
        return;
    GetTrace().Print("  Position:");
    TraceTriple("X", _position.GetFirstDirection());
    TraceTriple("Y", _position.GetSecondDirection());
    TraceTriple("Z", _position.GetThirdDirection());
    TraceTriple("O", _position.GetOrigin());
    GetTrace().Print("  Notification Delta:");
    double coefficients[12];
    _step.GetTransformation().GetCoef(coefficients);
    for (int i = 0; const char* const name : {"X", "Y", "Z", "T"})
        TraceTriple(name, QRTMathVector(coefficients + 3 * i++));
}

// --- What the application sets ---------------------------------------------------------------------------------------

void QRT3DManipulator::SetRotationPoint(const QRTMathPoint& point)
{
    TraceStep("SetRotationPoint");
    _centre = point;
}

void QRT3DManipulator::SetTranslationDirection(const QRTMathDirection& direction)
{
    TraceStep("SetTranslationDirection");
    _axisDirection = direction;
}

void QRT3DManipulator::SetRotationLine(const QRTMathLine& line)
{
    TraceStep("SetRotationLine");
    _axisDirection = line.GetDirection();
    _centre = line.GetOrigin();
}

void QRT3DManipulator::SetTranslationPlane(const QRTMathPlane& plane)
{
    TraceStep("SetTranslationPlane");
    _planeDirections[0] = plane.GetFirstDirection();
    _planeDirections[1] = plane.GetSecondDirection();
    _planeDirections[2] = plane.GetNormal();
}

QRTMathAxis QRT3DManipulator::GetPosition() const
{
    return _position;
}

void QRT3DManipulator::SetPosition(const QRTMathAxis& position)
{
    TraceStep("SetPosition");
    if (_style == Drag)
        _centre = QRTMathTransformation(_position, position) * _centre;
    _position = position;
}

void* QRT3DManipulator::SendCommandSpecificObject(const char* name, QRTNotification* notification)
{
    if (name == QRTTransformationNotification::ClassName())
        return QRTInternal::GetToldStep<QRTTransformationNotification>(notification);
    return QRTManipulator::SendCommandSpecificObject(name, notification);
}

// --- Steps -----------------------------------------------------------------------------------------------------------

void QRT3DManipulator::ChooseStyle(std::uint32_t combination)
{
    _style = combination & QRTMouseEvent::FirstOtherButton ? _alternateStyle : _mainStyle;
    _lastCombination = combination;
    ConnectReferencesAxis(_style);
}

void QRT3DManipulator::ConnectReferencesAxis(ManipulationStyle style)
{
    if (style == InPlane || style == Drag)
        _order = {0, 1, 2};
    if (!_viewpoint3D)
        return;
    if (style == AroundPoint || style == AroundLine)
        ChooseSide(_contact, style);
    if (style == FacingPlane) { // its normal is the direction that points most at the eye
        const QRTMathDirection sight = GetSightTo(_taken);
        const auto getSine = [&](int i) { return (_planeDirections[i] ^ sight).Length(); };
        const double first = getSine(0), second = getSine(1), normal = getSine(2);
        if (second > first && normal > first)
            _order = {1, 2, 0};
        else if (first > second && normal > second)
            _order = {0, 2, 1};
        else
            _order = {0, 1, 2};
    }
}

/// On which a thing turns that is held at the point.
void QRT3DManipulator::ChooseSide(const QRTMathPoint& held, ManipulationStyle style)
{
    const QRTMathPoint middle = style == AroundPoint ? _centre : GetFoot(held, QRTMathLine(_centre, _axisDirection));
    const QRTMathVector lever = held - middle;
    const QRTMathDirection sight = GetSightTo(held);
    const double doubtful = style == AroundLine ? 0.2 : 0; // up to there a door rather opens towards the viewer
    _sphereSide = lever * sight > doubtful * lever.Length() ? 1 : -1;
    _isSideOpen = IsNearOutline(lever, sight);
}

/// The direction from the eye to the point.
QRTMathDirection QRT3DManipulator::GetSightTo(const QRTMathPoint& point) const
{
    if (_viewpoint3D->GetProjectionType() == QRTParallelProjection)
        return QRTMathDirection(QRTMathVector(_viewpoint3D->GetSightDirection()));
    return QRTMathDirection(point - QRTMathPoint(_viewpoint3D->GetOrigin()));
}

QRTMathPoint QRT3DManipulator::GetPickPoint(QRTViewerEvent* event) const
{
    const QRTPickPath* const path = event ? event->GetPickPath() : nullptr;
    return path ? QRTMathPoint(path->GetGlobalIntersection()) : QRTMathPoint();
}

/// Takes the point under the cursor.
void QRT3DManipulator::Touch(QRTViewerEvent& event)
{
    if (const QRTPickPath* const path = event.GetPickPath()) {
        QRTViewpoint* const viewpoint = path->GetViewpoint();
        _viewpoint3D = viewpoint && viewpoint->Is3D() ? static_cast<QRT3DViewpoint*>(viewpoint) : nullptr;
    }
    _contact = _taken = GetPickPoint(&event);
}

void QRT3DManipulator::Hover(QRTNotification* notification, bool isNew)
{
    QRTViewerEvent* const event = As<QRTViewerEvent>(notification);
    if (!event)
        return;
    _eventViewer = event->GetVizViewer();
    const QRTMouseEvent* const mouse = As<QRTMouseEvent>(event->GetDeviceEvent());
    if (!mouse)
        return;
    Touch(*event);
    if (isNew || mouse->combination != _lastCombination)
        ChooseStyle(mouse->combination);
    Feedback(1);
}

MInfo QRT3DManipulator::Preactivate(QRTNotification* event, QRTManipulator* origin)
{
    Hover(event, true);
    return QRTManipulator::Preactivate(event, origin);
}

MInfo QRT3DManipulator::MoveOver(QRTNotification* event, QRTManipulator* origin)
{
    Hover(event, false);
    return QRTManipulator::MoveOver(event, origin);
}

MInfo QRT3DManipulator::Move(QRTNotification* event, QRTManipulator* origin)
{
    Hover(event, false);
    return QRTManipulator::Move(event, origin);
}

MInfo QRT3DManipulator::EndPreactivate(QRTNotification* event, QRTManipulator* origin)
{
    Feedback(0);
    return QRTManipulator::EndPreactivate(event, origin);
}

MInfo QRT3DManipulator::Context(QRTNotification* event, QRTManipulator* origin)
{
    Feedback(0);
    return QRTManipulator::Context(event, origin);
}

MInfo QRT3DManipulator::BeginManipulate(QRTNotification* notification, QRTManipulator* origin)
{
    if (QRTViewerEvent* const event = As<QRTViewerEvent>(notification)) {
        TraceStep("BeginManipulate");
        _eventViewer = event->GetVizViewer();
        if (const QRTMouseEvent* const mouse = As<QRTMouseEvent>(event->GetDeviceEvent())) {
            Touch(*event);
            TraceTriple("_ContactPoint", _contact);
            ChooseStyle(mouse->combination);
            _previousPosition = _position;
        }
    }
    return QRTManipulator::BeginManipulate(notification, origin);
}

MInfo QRT3DManipulator::Manipulate(QRTNotification* notification, QRTManipulator* origin)
{
    TraceStep("Manipulate");
    QRTViewerEvent* const event = As<QRTViewerEvent>(notification);
    if (!event)
        return QRTManipulator::Manipulate(notification, origin);
    _step.SetBasicNotification(event);
    QRTMouseEvent* const mouse = As<QRTMouseEvent>(event->GetDeviceEvent());
    if (!mouse)
        return 0;
    if (mouse->combination != _lastCombination)
        ChooseStyle(mouse->combination);
    return MouseManipulate(mouse, _style);
}

MInfo QRT3DManipulator::EndManipulate(QRTNotification* event, QRTManipulator* origin)
{
    TraceStep("EndManipulate");
    Feedback(0);
    return QRTManipulator::EndManipulate(event, origin);
}

MInfo QRT3DManipulator::MouseManipulate(QRTDeviceEvent* event, ManipulationStyle style)
{
    _step.SetRotation(QRTMathLine(), 0);
    const Motion motion = ComputeMotion(event, style);
    if (!motion)
        return 0;
    _contact = *motion * _contact;
    try {
        _position = *motion * _previousPosition;
    } catch (const QRTMathInputError&) {
        // a flat frame stays where it is
    }
    _previousPosition = _position;
    Feedback(1);
    _step.SetTransformation(*motion);
    if (style == Drag)
        _centre = *motion * _centre;
    TraceMotion();
    return QRTManipulator::Manipulate(&_step, nullptr);
}

// --- From the cursor to the motion -----------------------------------------------------------------------------------

QRT3DManipulator::Motion QRT3DManipulator::ComputeMotion(QRTDeviceEvent* event, ManipulationStyle style)
{
    switch (style) {
    case AlongDirection: {
        QRTMathPoint point;
        GetLineIntersection(event, _axisDirection, _contact, point);
        return QRTMathTransformation(point - _contact);
    }
    case FacingPlane:
        ConnectReferencesAxis(style);
        return MoveInPlane(event);
    case InPlane:
        return MoveInPlane(event);
    case Drag:
        return DragOverPlane(event);
    case AroundLine:
        return TurnAroundLine(event);
    case AroundPoint:
        return TurnAroundPoint(event);
    }
    return QRTMathTransformation();
}

QRT3DManipulator::Motion QRT3DManipulator::MoveInPlane(QRTDeviceEvent* event) const
{
    QRTMathPoint point;
    if (!GetPlaneIntersection(event, _planeDirections[_order[2]], _contact, point) || !IsInSight(point))
        return {};
    return QRTMathTransformation(point - _contact);
}

/// Pulled at its contact point the thing turns about the centre, the less so the farther it is pulled at once.
QRT3DManipulator::Motion QRT3DManipulator::DragOverPlane(QRTDeviceEvent* event) const
{
    const QRTMathDirection& normal = _planeDirections[_order[2]];
    QRTMathPoint point;
    if (!GetPlaneIntersection(event, normal, _contact, point) || !IsInSight(point))
        return {};
    const double pulled = point.DistanceTo(_contact);
    if (pulled == 0)
        return QRTMathTransformation();

    constexpr double Light = 6; // a pull this many times shorter than the lever turns it fully
    const QRTMathPoint foot = GetFoot(point, QRTMathLine(_centre, normal));
    const QRTMathVector lever = _contact - foot;
    const double share = std::min(lever.Length() / pulled / Light, 1.0);
    const double angle = share * share * lever.AngleTo(point - foot, normal);
    const QRTMathTransformation turn(QRTMathLine(foot, normal), angle);
    return QRTMathTransformation(point - turn * _contact) * turn; // the contact point comes to the cursor
}

/// What is taken near its outline, as a closed door at its handle, can follow the hand on the near and on the far side.
/// The way of the hand tells which, until the thing is some way off the outline.
QRTMathPoint QRT3DManipulator::GetCirclePoint(const QRTMathLine& sight, const QRTMathPoint& foot)
{
    const QRTMathVector from = _contact - foot;
    const double radius = from.Length();
    const QRTMathPlane plane(foot, _axisDirection);
    const QRTMathPoint eye = plane.Project(sight.GetOrigin());
    const QRTMathLine flatSight(eye, plane.Project(sight.EvalPoint(1)));
    const QRTMathPoint2Df start = GetPixelOf(_taken);
    const QRTMathVector2Df way = GetPixelOf(GetFoot(_contact, sight)) - start;
    constexpr float Back = 6; // pixels from where it was taken, the hand may choose anew
    if (way.Length() < Back)
        ChooseSide(_taken, AroundLine);
    const QRTMathPoint point = GetBallPoint(flatSight, foot, radius, _sphereSide);
    if (!_isSideOpen || flatSight.DistanceTo(foot) >= radius)
        return point;

    const QRTMathPoint other = GetBallPoint(flatSight, foot, radius, -_sphereSide);
    const QRTMathVector forwards(_viewpoint3D->GetSightDirection());
    const QRTMathVector up = _axisDirection * (QRTMathVector(_viewpoint3D->GetUpDirection()) * _axisDirection);
    const auto getWayTowards = [&](const QRTMathPoint& p) {
        constexpr double Slope = 0.2; // who pulls a thing nearer in a level view moves the mouse downwards
        const QRTMathVector2Df there = GetPixelOf(p + Slope * ((p - _taken) * forwards) * up) - start;
        return way * there / std::max(there.Length(), 1.f);
    };
    // The hand drifts, and most doors open towards the viewer
    const float doubt = 1 + (_sphereSide < 0 ? 0.5f : 0.1f) * way.Length();
    const bool changes = from * (other - foot) > 0 && getWayTowards(other) > getWayTowards(point) + doubt;
    if (changes)
        _sphereSide = -_sphereSide;
    _isSideOpen = IsNearOutline(point - foot, flatSight.GetDirection());
    return changes ? other : point;
}

QRT3DManipulator::Motion QRT3DManipulator::TurnAroundLine(QRTDeviceEvent* event)
{
    if (!_eventViewer || !_viewpoint3D)
        return {};
    const QRTMathLine axis(_centre, _axisDirection);
    const QRTMathPoint foot = GetFoot(_contact, axis);
    const QRTMathVector from = _contact - foot;
    QRTMathPoint point;
    constexpr double Flat = 0.3; // the width of its circle to the length: the sight meets the plane far off, if at all
    if (std::abs(QRTMathVector(_viewpoint3D->GetSightDirection()) * _axisDirection) < Flat) {
        // the contact point goes to and fro nearly on a line, as that of a ball does
        point = GetCirclePoint(GetLineOfSight(event), foot);
    } else if (!GetPlaneIntersection(event, _axisDirection, _contact, point))
        return {};
    const QRTMathVector to = point - foot;
    if (from * to < 0 || _axisDirection.Length() < 10 * QRTGetDefaultTolerance().angle)
        return {};
    const double angle = from.AngleTo(to, _axisDirection);
    _step.SetRotation(axis, angle);
    return QRTMathTransformation(axis, angle);
}

QRT3DManipulator::Motion QRT3DManipulator::TurnAroundPoint(QRTDeviceEvent* event)
{
    const QRTMathVector from = _contact - _centre;
    const double radius = from.Length();
    if (radius == 0)
        return QRTMathTransformation();
    QRTMathPoint point;
    GetSphereIntersection(event, _centre, radius, _sphereSide, point);
    const QRTMathVector to = point - _centre, normal = from ^ to;
    if (normal.Length() == 0)
        return {};
    const QRTMathLine axis(_centre, QRTMathDirection(normal));
    const double angle = from.AngleTo(to);
    _step.SetRotation(axis, angle);
    return QRTMathTransformation(axis, angle);
}

QRTMathLine QRT3DManipulator::GetLineOfSight(QRTDeviceEvent* event) const
{
    QRTMathPointf nearPoint, farPoint;
    if (_eventViewer && event && _viewpoint3D)
        _eventViewer->ComputeModelFromDeviceEvent(nearPoint, farPoint, *_viewpoint3D.Get(), *event);
    const QRTMathPoint origin(nearPoint);
    return {origin, QRTMathDirection(QRTMathPoint(farPoint) - origin)};
}

QRTMathPoint2Df QRT3DManipulator::GetPixelOf(const QRTMathPoint& point) const
{
    return QRTInternal::GetPixel(*_eventViewer.Get(), *_viewpoint3D.Get(), QRTMathPointf(point));
}

/// False beside and behind the eye, where no cursor reaches.
bool QRT3DManipulator::IsInSight(const QRTMathPoint& point) const
{
    constexpr float NoPixel = 1e-6f;
    const QRTMathPoint2Df pixel = GetPixelOf(point);
    return std::abs(pixel.x) > NoPixel || std::abs(pixel.y) > NoPixel;
}

/// A plane with this normal.
bool QRT3DManipulator::IsSeenEdgeOn(const QRTMathDirection& normal) const
{
    return std::abs(QRTMathVector(_viewpoint3D->GetSightDirection()) * normal) <= QRTGetDefaultTolerance().angle;
}

void QRT3DManipulator::GetLineIntersection(QRTDeviceEvent* event, const QRTMathDirection& direction,
                                           const QRTMathPoint& origin, QRTMathPoint& result) const
{
    const QRTMathLine line(origin, direction), sight = GetLineOfSight(event);
    double t = 0, u = 0;
    if (!direction.IsParallel(sight.GetDirection())) // else every point of the line is under the cursor
        line.DistanceTo(sight, t, u);
    result = line.EvalPoint(t);
}

int QRT3DManipulator::GetPlaneIntersection(QRTDeviceEvent* event, const QRTMathDirection& normal,
                                           const QRTMathPoint& origin, QRTMathPoint& result) const
{
    if (!_eventViewer || !event || !_viewpoint3D)
        return 0;
    const QRTMathPlane plane(origin, normal);
    const double tolerance = QRTGetDefaultTolerance().angle;
    const QRTMathLine sight = GetLineOfSight(event);
    double t = 0;
    if (plane.Intersect(sight, tolerance, t) == 1 && !IsSeenEdgeOn(normal)) {
        result = sight.EvalPoint(t);
        return 1;
    }
    const QRTMouseEvent* const mouse = As<QRTMouseEvent>(event);
    if (!mouse)
        return 0;

    // The plane is seen edge-on: move as far as the cursor does at the depth of the origin
    const QRTMathPoint2Df pixel = GetPixelOf(origin);
    QRTMathPointf a, b, c, d;
    _eventViewer->GetViewpointCoordinatesFromPixel(a, b, *_viewpoint3D.Get(), pixel.x, pixel.y);
    _eventViewer->GetViewpointCoordinatesFromPixel(c, d, *_viewpoint3D.Get(), mouse->position.x, mouse->position.y);
    const double depth = b == a ? 0 : origin.DistanceTo(QRTMathPoint(a)) / QRTMathPoint(b).DistanceTo(QRTMathPoint(a));
    result = plane.Project(QRTMathLine(QRTMathPoint(c), QRTMathPoint(d)).EvalPoint(depth));
    return 1;
}

void QRT3DManipulator::GetSphereIntersection(QRTDeviceEvent* event, const QRTMathPoint& centre, double radius, int side,
                                             QRTMathPoint& result) const
{
    TraceStep("GetSphereIntersection");
    TraceTriple("iCenter", centre);
    result = GetBallPoint(GetLineOfSight(event), centre, radius, side);
    TraceTriple("oIntersection", result);
}
