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

/// Pulls a thing that turns in a circle. Lengths are in radiuses, from the axis.
struct PullingHand
{
    double aside, behind; // as the view shows it
    double firstBehind;   // where it took the thing
    double told;          // 0 where the view doesn't show how far behind it is, 1 where it does
};

/// How much pulls and pushes count beside ways to the side: fully for a closed door, which is taken beside the axis, and not
/// for a knob, which is taken before it.
double GetPullShare(double behind)
{
    const double share = 1 - behind * behind;
    return share * share;
}

/// How far behind the axis the thing comes. A line of sight meets the circle on a near and on a far side, and a hand that
/// is there holds the thing. One that pulls it into the circle brings it to the near side, also by a pull to the side only.
double GetPulledBehind(const PullingHand& hand)
{
    const double aside = std::abs(hand.aside), side = std::sqrt(std::max(1 - aside * aside, 0.0));
    if (std::abs(hand.behind) < side) {
        constexpr double FarSide = 0.7; // what is taken there stays there when it is pulled to the side
        if (hand.firstBehind > FarSide)
            return hand.behind;
        const double way = std::clamp(side - hand.firstBehind, 2 * aside * aside * side, 2 * side); // to the near side
        return side * std::max(1 - 2 * (side - hand.behind) / way, -1.0);
    }
    // Outside, it goes up to halfway from where it is next to the hand in the picture to where it points at the hand
    const double nextToHand = aside < 1 ? std::copysign(side, hand.behind) : hand.firstBehind * (1 - aside);
    const double first = hand.firstBehind;
    const double share = GetPullShare(std::clamp(hand.behind, std::min(first, 0.0), std::max(first, 0.0)));
    return std::lerp(nextToHand, hand.behind, hand.told * share / 2);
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
    if (style == AroundPoint)
        _sphereSide = (_contact - _centre) * GetSightTo(_contact) > 0 ? 1 : -1;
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

/// Where a thing that turns goes with the hand, in views that show its circle almost from the edge.
QRTMathPoint QRT3DManipulator::GetCirclePoint(const QRTMathLine& sight, const QRTMathPoint& foot) const
{
    const auto flatten = [&](const QRTMathVector& v) { return v - _axisDirection * (v * _axisDirection); };
    const QRTMathDirection direction = sight.GetDirection(), forwards(flatten(direction));
    const QRTMathDirection firstSight = GetSightTo(_taken);
    const QRTMathVector right = forwards ^ _axisDirection, lever = _taken - foot, way = sight.GetOrigin() - foot;
    const double radius = lever.Length(), behind = lever * forwards;
    PullingHand hand;
    hand.aside = way * right / radius;
    hand.firstBehind = lever * QRTMathDirection(flatten(firstSight)) / radius;

    // A level view doesn't show depth: who pulls a closed door nearer there moves the mouse downwards
    constexpr double Least = 0.15;
    const auto getSlope = [&](const QRTMathDirection& d) { return d * _axisDirection / (d * forwards); };
    const double firstSlope = getSlope(firstSight), slope = getSlope(direction);
    const double up = QRTMathVector(_viewpoint3D->GetUpDirection()) * _axisDirection;
    const double missing = std::max(1 - std::abs(firstSlope) / Least, 0.0) * GetPullShare(hand.firstBehind);
    const double told = std::clamp(firstSlope / Least - up * missing, -1.0, 1.0);   // below 0 from above
    const double height = way * _axisDirection + (behind - way * forwards) * slope; // of the hand, at the first depth
    hand.behind = (behind - height * told / std::max(told < 0 ? -slope : slope, Least)) / radius;
    hand.told = std::abs(told);

    const bool isSeenFromInside = _viewpoint3D->GetProjectionType() != QRTParallelProjection &&
                                  flatten(QRTMathPoint(_viewpoint3D->GetOrigin()) - foot).Length() < radius;
    const double pulled = isSeenFromInside ? std::sqrt(1 - hand.aside * hand.aside) : GetPulledBehind(hand);
    return foot + radius * (right * hand.aside + forwards * pulled);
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
    if (std::abs(QRTMathVector(_viewpoint3D->GetSightDirection()) * _axisDirection) < Flat)
        point = GetCirclePoint(GetLineOfSight(event), foot);
    else if (!GetPlaneIntersection(event, _axisDirection, _contact, point))
        return {};
    if (_axisDirection.Length() < 10 * QRTGetDefaultTolerance().angle)
        return {};
    QRTMathVector to = point - foot;
    if (from * to < 0) // no step turns by more than a right angle: the next one goes on
        to = QRTMathVector(QRTMathDirection(from)) + QRTMathVector(QRTMathDirection(to));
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
