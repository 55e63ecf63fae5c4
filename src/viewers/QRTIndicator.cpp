/*
 * Turns what the mouse does over empty space into lines of sight, and outlines into selections.
 * Most steps go through IsTakenByTrap, which refills the one shared indicate event, puts it in the
 * place of the viewer event and offers the original to the trap. If the trap takes the step, the
 * method returns 0 and the base class does not hear of it; otherwise the base class gets the
 * indicate event. A completed outline comes back through EndOfTrapDefinitionCB, which picks by the
 * style of the trap and sends the hits as a QRTMultiSel.
 */
#include "viewers/QRTIndicator.h"

#include "foundation/QRTVizBaseManipulatorMediator.h"
#include "picking/QRTPickPath.h"
#include "system/As.h"
#include "system/QRTEnvironment.h"
#include "viewers/QRTIndicateEvent.h"
#include "viewers/QRTMultiSel.h"
#include "viewers/QRTVizSelectionTrapManager.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRTViewpoint.h"

#include <functional>

using QRTInternal::As;

namespace {

// The numbers are those that SetTrapStyle takes and GetTrapStyle returns, where 0 means that there
// is no trap.
enum TrapStyle { RectangularTrap = 1, PolygonalTrap, FreeHandTrap };

/// What a rectangle selects, by the behaviour.
constexpr QRTPickingStyle RectanglePicks[] = {QRTPickSimple, QRTPickInside, QRTPickNotOutside, QRTPickOutside,
                                              QRTPickNotInside};

/// Whether the application wants every motion over empty space as QRTMoveOver.
bool IsAlwaysMoveOver()
{
    // Read once, at the first motion that asks; a later change of the environment has no effect.
    static const bool isAlways = QRTGetEnvNumber("QRT_MOVE_OVER") != 0;
    return isAlways;
}

} // namespace

QRTIndicator::QRTIndicator(QRTCommand* father, const QRTString& name, QRTViewpoint* viewpoint,
                           QRTVizBaseManipulatorMediator* mediator)
    : QRTManipulator(father, name, nullptr, mediator ? mediator : CreateMediator("QRTIndicatorMediator")),
      _viewpoint(viewpoint),
      _indicateEvent(new QRTIndicateEvent)
{
    _preactivationCursor = QRTVizCursor::Arrow;
    if (_viewpoint)
        _viewpoint->AddRef();
    if (GetMediator())
        GetMediator()->SetViewpoint(_viewpoint);
}

// Gives back the reference that `new` made for the event and the one that the constructor added to
// the viewpoint.
QRTIndicator::~QRTIndicator()
{
    _indicateEvent->Release();
    if (_viewpoint)
        _viewpoint->Release();
}

// Overwrites the event in place, so its address stays the same while its content changes with each
// step. Without a viewpoint, viewer or device event both points keep their default values.
void QRTIndicator::UpdateIndicateEvent(const QRTViewerEvent& event)
{
    QRTMathPointf nearPoint, farPoint;
    if (_viewpoint && event.GetVizViewer() && event.GetDeviceEvent())
        event.GetVizViewer()->ComputeModelFromDeviceEvent(nearPoint, farPoint, *_viewpoint, *event.GetDeviceEvent());
    *_indicateEvent = QRTIndicateEvent(nearPoint, farPoint, _viewpoint, &event);
}

// The result is shared by all steps: who needs the line of sight later must copy it before the
// next event arrives.
QRTIndicateEvent* QRTIndicator::GetIndicateEvent(const QRTViewerEvent& event)
{
    UpdateIndicateEvent(event);
    return _indicateEvent;
}

// --- Steps -----------------------------------------------------------------------------------------------------------

/// Puts the line of sight into the place of a viewer event, and lets the trap have the event first.
template <class Step>
bool QRTIndicator::IsTakenByTrap(QRTNotification*& notification, Step step)
{
    // Kept apart because the trap needs the original event, while `notification`, a reference to
    // the caller's parameter, is changed to the indicate event even if there is no trap. Other
    // notifications stay as they are.
    auto* const event = As<QRTViewerEvent>(notification);
    if (!event)
        return false;
    notification = GetIndicateEvent(*event);
    const QRTRef<QRTVizSelectionTrapManager> trap = _trap; // who hears of a selection may end it
    return trap && std::invoke(step, *trap, event) != 0;
}

MInfo QRTIndicator::Preactivate(QRTNotification* event, QRTManipulator* origin)
{
    if (!As<QRTViewerEvent>(event))
        return QRTManipulator::Preactivate(event, origin);
    const bool isTaken = IsTakenByTrap(event, &QRTVizSelectionTrapManager::Preactivate);
    const MInfo done = isTaken ? 0 : QRTManipulator::Preactivate(event, origin);
    // After the base class, so that this cursor wins. It is the one that the last EndPreactivate
    // saved, or the arrow if there was none.
    if (_viewer && _viewer->GetSaveIndicatorCursor())
        _viewer->SetCursor(_savedCursor);
    return done;
}

MInfo QRTIndicator::EndPreactivate(QRTNotification* event, QRTManipulator* origin)
{
    if (!As<QRTViewerEvent>(event))
        return QRTManipulator::EndPreactivate(event, origin);
    const bool isTaken = IsTakenByTrap(event, &QRTVizSelectionTrapManager::EndPreactivate);
    // Swaps the cursors: what SetCursor returns is kept for the next Preactivate.
    if (_viewer && _viewer->GetSaveIndicatorCursor())
        _savedCursor = _viewer->SetCursor(_preactivationCursor);
    return isTaken ? 0 : QRTManipulator::EndPreactivate(event, origin);
}

MInfo QRTIndicator::Activate(QRTNotification* event, QRTManipulator* origin)
{
    // The trap's Activate wants the viewer as well, so it can't be passed as a plain member
    // pointer like the other steps.
    const auto activate = [](QRTVizSelectionTrapManager& trap, QRTViewerEvent* viewerEvent) {
        return trap.Activate(viewerEvent->GetVizViewer(), viewerEvent);
    };
    if (!IsTakenByTrap(event, activate))
        return QRTManipulator::Activate(event, origin);
    // The base class is skipped on this path, and EndOfTrapDefinitionCB does nothing while _viewer
    // is null. `event` is the indicate event by now, which has the viewer of the original.
    RecordViewer(event); // for the end of the trap
    return 0;
}

MInfo QRTIndicator::Move(QRTNotification* event, QRTManipulator* origin)
{
    if (IsTakenByTrap(event, &QRTVizSelectionTrapManager::Move))
        return 0;
    // Decides only what the base class is told; the trap was offered the motion as Move in both
    // cases.
    return IsAlwaysMoveOver() ? QRTManipulator::MoveOver(event, origin) : QRTManipulator::Move(event, origin);
}

MInfo QRTIndicator::MoveOver(QRTNotification* event, QRTManipulator* origin)
{
    // The condition runs first, so the base class gets the `event` that IsTakenByTrap has already
    // exchanged.
    return IsTakenByTrap(event, &QRTVizSelectionTrapManager::MoveOver) ? 0 : QRTManipulator::MoveOver(event, origin);
}

MInfo QRTIndicator::EndActivate(QRTNotification* event, QRTManipulator* origin)
{
    return IsTakenByTrap(event, &QRTVizSelectionTrapManager::EndActivate) ? 0
                                                                          : QRTManipulator::EndActivate(event, origin);
}

MInfo QRTIndicator::BeginManipulate(QRTNotification* event, QRTManipulator* origin)
{
    return IsTakenByTrap(event, &QRTVizSelectionTrapManager::BeginManipulate)
               ? 0
               : QRTManipulator::BeginManipulate(event, origin);
}

MInfo QRTIndicator::Manipulate(QRTNotification* event, QRTManipulator* origin)
{
    return IsTakenByTrap(event, &QRTVizSelectionTrapManager::Manipulate) ? 0
                                                                         : QRTManipulator::Manipulate(event, origin);
}

MInfo QRTIndicator::EndManipulate(QRTNotification* event, QRTManipulator* origin)
{
    return IsTakenByTrap(event, &QRTVizSelectionTrapManager::EndManipulate)
               ? 0
               : QRTManipulator::EndManipulate(event, origin);
}

MInfo QRTIndicator::Edit(QRTNotification* event, QRTManipulator* origin)
{
    return IsTakenByTrap(event, &QRTVizSelectionTrapManager::Edit) ? 0 : QRTManipulator::Edit(event, origin);
}

MInfo QRTIndicator::EndEdit(QRTNotification* event, QRTManipulator* origin)
{
    return IsTakenByTrap(event, &QRTVizSelectionTrapManager::EndEdit) ? 0 : QRTManipulator::EndEdit(event, origin);
}

MInfo QRTIndicator::Context(QRTNotification* event, QRTManipulator* origin)
{
    const auto* const viewerEvent = As<QRTViewerEvent>(event);
    // The trap is not asked here, so a contextual menu can be requested while a trap is in use.
    return QRTManipulator::Context(viewerEvent ? GetIndicateEvent(*viewerEvent) : event, origin);
}

MInfo QRTIndicator::EndContext(QRTNotification* event, QRTManipulator* origin)
{
    const auto* const viewerEvent = As<QRTViewerEvent>(event);
    return QRTManipulator::EndContext(viewerEvent ? GetIndicateEvent(*viewerEvent) : event, origin);
}

// --- Selecting several things ----------------------------------------------------------------------------------------

void QRTIndicator::SetMultiSelBehavior(int behavior)
{
    // Beyond its being positive, the value matters only to PickInRectangle; polygons and free-hand
    // curves select the same for 1 as for 4.
    _multiSelBehavior = behavior;
    if (behavior < 1)
        DropTrap();
    else
        UseTrap(_trap ? _trap->GetTrapStyle() : int(RectangularTrap));
}

void QRTIndicator::SetTrapStyle(unsigned style)
{
    // Without a positive behaviour the style is ignored, not remembered for later.
    if (_multiSelBehavior > 0)
        UseTrap(int(style));
}

unsigned QRTIndicator::GetTrapStyle() const
{
    return _trap ? _trap->GetTrapStyle() : 0;
}

void QRTIndicator::DropTrap()
{
    if (!_trap)
        return;
    _trap->EraseOutline();
    // Before the trap is released, as the callback was added with the trap as its sender.
    RemoveCallback(std::exchange(_trapCallback, 0));
    _trap = nullptr;
}

void QRTIndicator::UseTrap(int style)
{
    // The same style keeps its trap and callback and loses only the outline drawn so far.
    if (_trap && _trap->GetTrapStyle() == style) {
        _trap->EraseOutline();
        return;
    }
    DropTrap();
    _trap = QRTRef<QRTVizSelectionTrapManager>::Take(QRTVizCreateSelectionTrap(style));
    // If no trap could be made, _trap stays null and the steps go to the base class.
    if (_trap)
        _trapCallback = AddCallback(_trap.Get(), QRTVizSelectionTrapManager::TRAP_COMPLETED(),
                                    &QRTIndicator::EndOfTrapDefinitionCB);
}

void QRTIndicator::EndOfTrapDefinitionCB(const char*, void*, QRTNotification* notification, void*, int)
{
    const auto* const outline = As<QRTVizSelectionTrapManagerTRAP_COMPLETEDEvt>(notification);
    if (!outline || !_trap || !_viewer || !outline->GetPoints())
        return;
    // Made once and reused: the hits of one selection are gone when the next outline is completed.
    if (!_multiSelEvent) {
        constexpr int MostParts = 1'000'000;
        _multiSelEvent = QRTMake<QRTMultiSelEvent>();
        _multiSelEvent->GetContainedObject().SetMaxPickLimit(MostParts);
    }
    QRTPickPathList& hits = _multiSelEvent->GetContainedObject();
    hits.Reset();
    const float* const points = outline->GetPoints();
    const int count = outline->GetNbPoints();
    switch (_trap->GetTrapStyle()) {
    case RectangularTrap:
        // Two opposite corners, as x and y pairs. With any other count nothing is picked, yet the
        // notification below is still sent, with an empty list.
        if (count == 2)
            PickInRectangle(QRTMathPoint2Df(points), QRTMathPoint2Df(points + 2), hits);
        break;
    case PolygonalTrap: {
        float width = 0, height = 0;
        _viewer->GetGraphicSize(&width, &height);
        // The window is the whole picture, given as centre and half sizes: 400, 300, 400, 300 for
        // 800 by 600 pixels. The polygon then narrows it.
        _viewer->Pick(QRTPickInsidePolygon, width / 2, height / 2, width / 2, height / 2, hits, nullptr, points, count);
        break;
    }
    case FreeHandTrap:
        PickAlong(points, count, hits);
        break;
    }
    Send(new QRTMultiSel(_multiSelEvent.Get()));
}

void QRTIndicator::PickInRectangle(const QRTMathPoint2Df& a, const QRTMathPoint2Df& b, QRTPickPathList& hits)
{
    // Larger values count as 4, the last entry. Entry 0 is not reached, since a behaviour below 1
    // drops the trap.
    const int behavior = std::min(_multiSelBehavior, int(std::size(RectanglePicks)) - 1);
    // Centre and half sizes, whichever corner came first: (10, 40) and (30, 20) give the centre
    // (20, 30) and half sizes of 10.
    _viewer->Pick(RectanglePicks[behavior], (a.x + b.x) / 2, (a.y + b.y) / 2, std::abs(b.x - a.x) / 2,
                  std::abs(b.y - a.y) / 2, hits);
}

/// In windows that follow each other along the curve. What lies under several of them is hit several times.
void QRTIndicator::PickAlong(const float* points, int count, QRTPickPathList& hits)
{
    // At least 1, because with a size of 0 the loop over the steps below would not end.
    const float size = float(std::max(_viewer->GetPickWindowSize(), 1));
    const auto pickAt = [&](const QRTMathPoint2Df& pixel) {
        QRTPickPathList found;
        found.SetMaxPickLimit(hits.GetMaxPickLimit());
        _viewer->Pick(QRTPickWithoutBackground, pixel.x, pixel.y, size, size, found);
        for (QRTPickPath* const hit : *found.GetPickPathList())
            if (hits.GetPathCount() < hits.GetMaxPickLimit()) {
                // `found` ends with this call, so a path that goes over to `hits` is counted once
                // more.
                hit->AddRef();
                hits += *hit;
            }
    };
    for (int i = 0; i < count; ++i) {
        const QRTMathPoint2Df from(points + 2 * i);
        pickAt(from);
        if (i + 1 == count)
            break;
        const QRTMathVector2Df way = QRTMathPoint2Df(points + 2 * (i + 1)) - from;
        const float length = way.Length();
        // Fills the gap between two points: with a size of 5 and a way of 12 pixels it picks at 5
        // and 10, and the next round picks the end point. Equal points have length 0, so the loop
        // is skipped and nothing is divided by it.
        for (int step = 1; float(step) * size < length; ++step)
            pickAt(from + way * (float(step) * size / length));
    }
}
