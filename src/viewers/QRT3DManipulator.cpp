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

constexpr double Middle = 0.25; // so near the axis, in radiuses, a thing that turns keeps to its near or its far side

/// How far over a thing has swung from its far side, 0, to its near one, 1. The distance is that of the line of sight from
/// the axis, the depth that of the hand behind it, both in radiuses. Who pulls to the side only keeps the first depth, so
/// the thing comes nearer.
double GetNearShare(double distance, double handDepth, double firstDepth)
{
    constexpr double Begin = 0.92, Swing = 0.9; // where and for how long it swings over, in depths of the far side
    constexpr double Drift = 0.35;              // of its way: so much nearer the hand comes unasked
    const double far = std::sqrt(1 - distance * distance), outwards = (distance - Middle) / (1 - Middle);
    const double way = far - std::max(firstDepth, -far);
    const double begin = Begin * far - Drift * way * (1 - outwards);
    return std::clamp((begin - handDepth) / (Swing * far * outwards), 0.0, 1.0);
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
    if (style == AroundPoint || style == AroundLine) {
        const QRTMathPoint middle =
            style == AroundPoint ? _centre : GetFoot(_contact, QRTMathLine(_centre, _axisDirection));
        const QRTMathVector lever = _contact - middle;
        const double depth = lever * GetSightTo(_contact) / lever.Length();
        constexpr double ClosedDoor = -0.05;             // in a front view it rather opens
        constexpr double Nearest = -0.2, Farthest = 0.8; // of what the hand may swing to either side
        _sphereSide = depth > (style == AroundLine ? ClosedDoor : 0) ? 1 : -1;
        _isSideOpen = depth > Nearest && depth < Farthest;
        _firstDepth = _isSideOpen ? depth : -1;
    }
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
    case AlongDirection:
        return MoveAlongDirection(event);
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

QRT3DManipulator::Motion QRT3DManipulator::MoveAlongDirection(QRTDeviceEvent* event) const
{
    QRTMathPoint point = _contact;
    GetLineIntersection(event, _axisDirection, GetFoot(_taken, QRTMathLine(_contact, _axisDirection)), point);
    if (!_eventViewer || !_viewpoint3D || !IsInSight(point))
        return {};
    return QRTMathTransformation(point - _contact);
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

/// How far behind the axis the hand is, in the plane in which the contact point turns.
double QRT3DManipulator::GetDepthOfHand(const QRTMathLine& sight, const QRTMathPoint& foot) const
{
    const QRTMathDirection direction = sight.GetDirection();
    const QRTMathDirection forwards(direction - direction * _axisDirection * _axisDirection);
    const auto getSlope = [&](const QRTMathDirection& d) { return d * _axisDirection / (d * forwards); };
    const double way = (_taken - sight.GetOrigin()) * forwards / (direction * forwards);
    const double height = (sight.EvalPoint(way) - foot) * _axisDirection; // over the plane

    // A level view doesn't show depth: who pulls a thing nearer there moves the mouse downwards
    constexpr double Least = 0.2;
    const double level = getSlope(GetSightTo(_taken)), shown = std::min(std::abs(level) / Least, 1.0);
    const double up = QRTMathVector(_viewpoint3D->GetUpDirection()) * _axisDirection;
    const double slope = std::lerp(level - Least * up, getSlope(direction), shown);
    return (_taken - foot) * forwards - height * slope / std::max(slope * slope, Least * Least);
}

/// The line of sight meets the circle of the contact point on a near and on a far side. Things keep to theirs until they
/// come to their outline, where both meet. What is taken near it, as a closed door at its handle, swings to the near side
/// when it is pulled, also to the side only, and to the far one when it is pushed.
QRTMathPoint QRT3DManipulator::GetCirclePoint(const QRTMathLine& sight, const QRTMathPoint& foot)
{
    const double radius = _contact.DistanceTo(foot);
    const QRTMathPlane plane(foot, _axisDirection);
    const QRTMathLine flatSight(plane.Project(sight.GetOrigin()), plane.Project(sight.EvalPoint(1)));
    const QRTMathVector aside = GetFoot(foot, flatSight) - foot;
    const double distance = aside.Length() / radius;
    const bool isSeenFromInside = _viewpoint3D->GetProjectionType() != QRTParallelProjection &&
                                  plane.Project(QRTMathPoint(_viewpoint3D->GetOrigin())).DistanceTo(foot) < radius;
    if (!(distance > Middle && distance < 1) || isSeenFromInside) {
        _isSideOpen = distance >= 1;
        return GetBallPoint(flatSight, foot, radius, _sphereSide);
    }

    constexpr double NearOutline = 0.9, Little = 0.35;
    const double share = GetNearShare(distance, GetDepthOfHand(sight, foot) / radius, _firstDepth);
    const double far = std::acos(distance), angle = (1 - 2 * share) * far; // from the outline
    if (std::abs(angle - _sphereSide * far) < Little && (_firstDepth > -1 || distance > NearOutline))
        _isSideOpen = true;
    if (!_isSideOpen)
        return GetBallPoint(flatSight, foot, radius, _sphereSide);
    if (distance < NearOutline)
        _sphereSide = angle > 0 ? 1 : -1;
    const auto getPoint = [&](double a) {
        return foot + aside * (std::cos(a) / distance) + flatSight.GetDirection() * (radius * std::sin(a));
    };
    const QRTMathPoint point = getPoint(angle);
    const bool isTooFar = (_contact - foot) * (point - foot) < 0; // for a step. The outline lies between
    return isTooFar ? getPoint(0) : point;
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

/// The less of the line is seen, the farther a pull goes. Who takes its origin while looking nearly along it would throw that
/// far away: there pulls grow shorter again, down to none where the line is a point.
void QRT3DManipulator::GetLineIntersection(QRTDeviceEvent* event, const QRTMathDirection& direction,
                                           const QRTMathPoint& origin, QRTMathPoint& result) const
{
    if (!_eventViewer || !_viewpoint3D)
        return;
    constexpr double Least = 0.15; // of its length: views from 6 degrees on show enough
    const auto getSeen = [&](const QRTMathDirection& sight) { return direction - sight * (direction * sight); };
    const QRTMathLine sight = GetLineOfSight(event);
    const QRTMathVector seen = getSeen(sight.GetDirection()), atFirst = getSeen(GetSightTo(origin));
    const double share = std::max(seen * seen, Least * Least - atFirst * atFirst);
    if (share > 0)
        result = origin + direction * ((sight.GetOrigin() - origin) * seen / share);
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
