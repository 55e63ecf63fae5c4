/*
 * Lets the user click the corners of a polygon on the overlay, and completes the trap with them.
 * Each corner is held as pixel, overlay point and model point, in lists that run parallel; their
 * last entry is still loose and follows the mouse. Clicks fix that entry, moves shift it, and Edit
 * closes the polygon. When a view changes, pixels and overlay points are worked out again from the
 * model points. Fixed corners and edges stay drawn in _polygon, while the band to the mouse is a
 * separate outline.
 */
#include "viewers/QRTVizPolygonalSelectionTrap.h"

#include "looks/ColorEntries.h"
#include "mathematics/QRTMathLine.h"
#include "navigation/CameraFrame.h"
#include "navigation/QRT2DViewpointEditor.h"
#include "navigation/QRT3DViewpointEditor.h"
#include "primitives2d/QRT2DLineGP.h"
#include "primitives2d/QRT2DMarkerGP.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/QRT2DCustomRep.h"
#include "reps2d/QRT2DScissorBagRep.h"
#include "system/As.h"
#include "viewers/QRTVizViewer.h"
#include "viewers/ViewPixels.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

using namespace QRTInternal;

namespace {

constexpr unsigned OutlineColor = QRTColorEntry::Background, CrossingColor = QRTColorEntry::Green;
constexpr unsigned BandLineType = 6, CrossingBandLineType = 2;

} // namespace

QRTVizPolygonalSelectionTrap::~QRTVizPolygonalSelectionTrap()
{
    RestoreCursor();
    DestroyPolygon();
}

// --- Steps -----------------------------------------------------------------------------------------------------------

int QRTVizPolygonalSelectionTrap::Activate(QRTVizViewer* viewer, QRTViewerEvent* event)
{
    if (!viewer)
        return Taken;
    if (!_mainViewpoint)
        _mainViewpoint = viewer->GetMainViewpoint();
    if (!_mainViewpoint)
        return Taken;

    // The polygon follows zooms and moves of the view; only turns would tear it apart
    const auto* const camera = As<QRT3DViewpoint>(_mainViewpoint.Get());
    // The model points of a camera lie at its focus distance. In perspective, parts at other
    // depths shift against them when the camera moves, so zoom and translation are locked there
    // too.
    const bool isPerspective = camera && camera->GetProjectionType() == QRTPerspectiveProjection;
    constexpr int AllMoves =
        QRTViewpointEditor::LockZoom | QRTViewpointEditor::LockRotation | QRTViewpointEditor::LockTranslation;
    _editors.Lock(viewer->Get2DViewpointEditor(), QRTViewpointEditor::LockRotation);
    _editors.Lock(viewer->Get3DViewpointEditor(), isPerspective ? AllMoves : QRTViewpointEditor::LockRotation);

    QRTVizSelectionTrapManager::Activate(viewer, event);
    if (_viewer)
        Subscribe();
    return Taken;
}

HRESULT QRTVizPolygonalSelectionTrap::BeginTrap(QRTVizViewer* viewer)
{
    _formerCursor.reset();
    return QRTVizSelectionTrapManager::BeginTrap(viewer);
}

int QRTVizPolygonalSelectionTrap::BeginManipulate(QRTViewerEvent* event)
{
    const QRTMouseEvent* const mouse = GetMouseEvent(event);
    if (!mouse || !_viewer)
        return Taken;
    if (_pixels.empty()) {
        Begin(mouse->position);
        return Taken;
    }
    // A refused click fixes nothing; the last entry just stays loose.
    _pixels.back() = mouse->position;
    UpdateLastPoint();
    if (IsLastPointWanted())
        FixLastPoint();
    DrawOutline();
    return Taken;
}

void QRTVizPolygonalSelectionTrap::Begin(const QRTMathPoint2Df& pixel)
{
    // The click may land in another view than the main one. The callbacks then move to that view,
    // and are zeroed first because Subscribe does nothing while _callbacks[0] is set.
    if (QRTViewpoint* const view = FindViewUnder(*_viewer, pixel); view && view != _mainViewpoint.Get()) {
        for (int& callback : _callbacks)
            RemoveCallback(std::exchange(callback, 0));
        _mainViewpoint = view;
        Subscribe();
    }
    _pixels = {pixel};
    // UpdateLastPoint writes to the back of all three lists, so each needs its one entry by now.
    _overlayPoints.resize(1);
    _modelPoints.resize(1);
    UpdateLastPoint();
    if (!_polygon)
        MakePolygon(false);
    FixLastPoint();
}

/// It goes on under the mouse, and leaves a mark and an edge behind.
void QRTVizPolygonalSelectionTrap::FixLastPoint()
{
    // The first click takes the lists from one entry to two, the second to three: the copy pushed
    // at the end becomes the new loose entry. With a single entry there is no edge to draw yet.
    _hasNewMarks = true;
    const QRTMathPoint2Df fixed = _overlayPoints.back();
    if (_marks) {
        _marks->AddGP(new QRT2DMarkerGP(fixed.Data(), 1, QRTSymbolDot), GetOutlineLook());
        if (_overlayPoints.size() > 1) {
            const QRTMathPoint2Df edge[] = {fixed, _overlayPoints[_overlayPoints.size() - 2]};
            _marks->AddGP(new QRT2DLineGP(edge, 2, 1, QRT2DLineGP::Segments), GetOutlineLook());
        }
    }
    _pixels.push_back(_pixels.back());
    _overlayPoints.push_back(fixed);
    _modelPoints.push_back(_modelPoints.back());
}

bool QRTVizPolygonalSelectionTrap::IsLastPointWanted() const
{
    // The range stops before the last entry, which would match itself. A click close to an earlier
    // corner, the first one included, adds nothing.
    const auto isAtLast = [this](const QRTMathPoint2Df& pixel) { return IsNear(pixel, _pixels.back()); };
    return std::none_of(_pixels.begin(), _pixels.end() - 1, isAtLast) && IsSimplePolygon(0);
}

int QRTVizPolygonalSelectionTrap::Move(QRTViewerEvent* event)
{
    if (_pixels.empty())
        return 0;
    if (!_viewer || !event)
        return Taken;
    const QRTMouseEvent* const mouse = GetMouseEvent(event);
    if (!mouse)
        return Taken;
    _pixels.back() = mouse->position;
    if (SUCCEEDED(UpdateLastPoint())) {
        // _formerCursor holds the shape to put back and also marks a crossing for DrawBand. It is
        // stored once per crossing, or Refused itself would be taken for the former shape.
        if (IsSimplePolygon(0))
            RestoreCursor();
        else if (!_formerCursor)
            _formerCursor = _viewer->SetCursor(QRTVizCursor::Refused);
        // The fixed part is drawn again only after a corner was added; otherwise the band is
        // enough.
        _hasNewMarks ? DrawOutline() : DrawBand();
    }
    _last.position = mouse->position;
    return Taken;
}

int QRTVizPolygonalSelectionTrap::Edit(QRTViewerEvent* event)
{
    _editors.Unlock();
    if (_pixels.size() < 3 || !event)
        return Taken;
    HideOutline();
    const QRTMouseEvent* const mouse = GetMouseEvent(event);
    if (!mouse)
        return Taken;
    _pixels.back() = mouse->position;
    // Clamps the mouse position as the fixed corner was clamped, so that the exact comparison
    // below can match.
    UpdateLastPoint();
    if (_pixels.back() == _pixels[_pixels.size() - 2]) { // the first of the two clicks has fixed it
        _pixels.pop_back();
        _overlayPoints.pop_back();
        _modelPoints.pop_back();
    }
    RestoreCursor();
    UndrawFromOverlay(_polygon, 0);
    DestroyPolygon();
    // The doubled corner must be gone by now: with it the test would answer 1 before it looks at
    // the closing edge.
    const int isSimple = IsSimplePolygon(1);
    if (_viewer) {
        float width = 0, height = 0;
        _viewer->GetGraphicSize(&width, &height);
        // Turns y round to count from the opposite edge: at height 600, 50 becomes 550. This comes
        // after UpdateLastPoint, which works with the pixels as the mouse gives them.
        for (QRTMathPoint2Df& pixel : _pixels)
            pixel.y = height - pixel.y;
    }
    CompleteTrap(isSimple);
    return Taken;
}

void QRTVizPolygonalSelectionTrap::ResetPoints()
{
    QRTVizSelectionTrapManager::ResetPoints();
    // Cleared together with the points of the base, so that the lists stay parallel.
    _modelPoints.clear();
}

void QRTVizPolygonalSelectionTrap::RestoreCursor()
{
    if (_formerCursor && _viewer)
        _viewer->SetCursor(*_formerCursor);
    _formerCursor.reset();
}

// --- Views -----------------------------------------------------------------------------------------------------------

void QRTVizPolygonalSelectionTrap::Subscribe()
{
    // The first callback stands for all four: while it is set, a second call adds none. Entries 0
    // and 1 belong to the main viewpoint, 2 and 3 to the overlay.
    if (_callbacks[0] || !_mainViewpoint)
        return;
    QRTViewpoint* const overlay = _viewer->GetOverlayViewpoint();
    int next = 0;
    for (QRTViewpoint* const viewpoint : {_mainViewpoint.Get(), overlay}) {
        _callbacks[next++] = AddCallback(viewpoint, QRTViewpoint::VIEWPOINT_MODIFIED(),
                                         &QRTVizPolygonalSelectionTrap::OnViewpointModified);
        _callbacks[next++] = AddCallback(viewpoint, QRTViewpoint::VIEWPOINT_DESTROYED(),
                                         &QRTVizPolygonalSelectionTrap::OnViewpointDestroyed);
    }
}

void QRTVizPolygonalSelectionTrap::RemoveSubscriptions()
{
    QRTVizSelectionTrapManager::RemoveSubscriptions();
    for (int& callback : _callbacks)
        RemoveCallback(std::exchange(callback, 0));
}

void QRTVizPolygonalSelectionTrap::OnViewpointDestroyed(const char*, void*, QRTNotification*, void*, int)
{
    // Either viewpoint may be the one that goes, so the callbacks of both are removed. Without
    // _mainViewpoint, UpdateLastPoint fails and DrawOutline returns at once.
    for (int& callback : _callbacks)
        RemoveCallback(std::exchange(callback, 0));
    _mainViewpoint = nullptr;
}

HRESULT QRTVizPolygonalSelectionTrap::UpdateLastPoint()
{
    if (!_mainViewpoint || !_viewer || _pixels.empty())
        return E_FAIL;
    if (const ViewArea area(*_viewer, *_mainViewpoint.Get()); !area.IsEmpty())
        _pixels.back() = area.Clamp(_pixels.back());
    const QRTMathPoint2Df pixel = _pixels.back();
    _overlayPoints.back() = GetOverlayPoint(pixel);
    QRTMathPointf &point = _modelPoints.back(), farPoint;
    if (const auto* const camera = As<QRT3DViewpoint>(_mainViewpoint.Get())) // as far away as what the user looks at
        point = GetPointAhead(*camera, GetRay(*_viewer, *camera, pixel), camera->GetFocusDistance());
    else
        _viewer->GetViewpointCoordinatesFromPixel(point, farPoint, *_mainViewpoint.Get(), pixel.x, pixel.y);
    return S_OK;
}

/// The camera moves: the points stay where they are in the model.
void QRTVizPolygonalSelectionTrap::OnViewpointModified(const char*, void*, QRTNotification*, void*, int)
{
    if (!_mainViewpoint || !_viewer || _pixels.empty())
        return;
    // Starts from the model points each time, so rounding doesn't build up over many camera moves.
    // The loose entry shifts as well, until the next mouse move sets it again.
    for (std::size_t i = 0; i < _pixels.size(); ++i) {
        _pixels[i] = GetPixel(*_viewer, *_mainViewpoint.Get(), _modelPoints[i]);
        _overlayPoints[i] = GetOverlayPoint(_pixels[i]);
    }
    // The old picture is erased while its rep still exists. The new one is cut to the view, since
    // corners may now lie outside of it.
    EraseOutline();
    DestroyOutline();
    DestroyPolygon();
    MakePolygon(true);
    // Leaves out the loose entry: with corners A, B, C and the mouse, three of the four points get
    // dots, and two edges join them.
    const int fixed = int(_overlayPoints.size()) - 1;
    _marks->AddGP(new QRT2DMarkerGP(_overlayPoints.front().Data(), fixed, QRTSymbolDot), GetOutlineLook());
    _marks->AddGP(new QRT2DLineGP(_overlayPoints.data(), fixed, 1, QRT2DLineGP::Polyline), GetOutlineLook());
    DrawOutline();
}

// --- What it draws ---------------------------------------------------------------------------------------------------

QRT2DBagRep* QRTVizPolygonalSelectionTrap::MakeScissors() const
{
    const ViewArea area(*_viewer, *_mainViewpoint.Get());
    // Callers have to expect null, and then draw uncut.
    if (area.IsEmpty())
        return nullptr;
    const QRTMathPoint2Df corners[] = {GetOverlayPoint({area.left, area.top}), GetOverlayPoint({area.right, area.top}),
                                       GetOverlayPoint({area.right, area.bottom}),
                                       GetOverlayPoint({area.left, area.bottom})};
    auto* const scissors = new QRT2DScissorBagRep(4, corners[0].Data(), 0);
    scissors->ActivateScissor(1);
    return scissors;
}

void QRTVizPolygonalSelectionTrap::MakePolygon(bool cut)
{
    _polygon = new QRT2DBagRep;
    _marks = new QRT2DCustomRep;
    _marks->SetColor(OutlineColor);
    _marks->SetHighlightMode(1, 0);
    QRT2DBagRep* const scissors = cut ? MakeScissors() : nullptr;
    if (scissors)
        _polygon->AddChild(*scissors);
    (scissors ? scissors : _polygon)->AddChild(*_marks);
}

void QRTVizPolygonalSelectionTrap::DestroyPolygon()
{
    // The marks hang under the polygon, so only their pointer is cleared. The exchange lets a
    // second call do nothing.
    _marks = nullptr;
    if (QRT2DBagRep* const polygon = std::exchange(_polygon, nullptr))
        polygon->Destroy();
}

void QRTVizPolygonalSelectionTrap::DrawOutline()
{
    if (!_mainViewpoint || !_viewer || _overlayPoints.empty())
        return;
    DrawOnOverlay(_polygon, 0); // it stays in the picture
    _hasNewMarks = false;
    DrawBand();
}

/// The edges from the last fixed point to the mouse, and from there back to the first one.
void QRTVizPolygonalSelectionTrap::DrawBand()
{
    std::vector<QRTMathPoint2Df> band = _overlayPoints;
    // With fixed corners A, B, C and the mouse at M the band is A, M, C. With one corner it stays
    // A, M, a single edge.
    if (band.size() >= 3)
        band = {_overlayPoints.front(), _overlayPoints.back(), _overlayPoints[_overlayPoints.size() - 2]};
    const QRTGraphicAttributeSet look = _formerCursor ? GetOutlineLook(CrossingBandLineType, CrossingColor)
                                                      : GetOutlineLook(BandLineType, OutlineColor);
    auto* const rep =
        new QRT2DCustomRep(new QRT2DLineGP(band.data(), int(band.size()), 1, QRT2DLineGP::Polyline), look);
    QRT2DBagRep* const scissors = MakeScissors();
    if (!scissors) {
        ShowOutline(rep);
        return;
    }
    scissors->AddChild(*rep);
    auto* const outline = new QRT2DBagRep;
    outline->AddChild(*scissors);
    ShowOutline(outline);
}

void QRTVizPolygonalSelectionTrap::EraseOutline()
{
    UndrawFromOverlay(_polygon, 0);
}

int QRTVizPolygonalSelectionTrap::IsSimplePolygon(int closing) const
{
    const int count = int(_overlayPoints.size());
    if (count < 4)
        return 1;
    const auto at = [this](int i) { return QRTMathPoint2D(_overlayPoints[i]); };
    const QRTMathPoint2D last = at(count - 1);
    // If the last point repeats its neighbour, the new edge has no length; if it repeats the
    // first, the closing edge has none.
    if (last == at(count - 2) || last == at(0))
        return 1;
    const auto crosses = [&at](const QRTMathLine2D& line, int i) {
        // The bounds are left out, so edges that only touch at an end don't count as crossing.
        const auto isInside = [](double parameter) { return parameter > 0 && parameter < 1; };
        double t = 0, u = 0;
        return line.Intersect(QRTMathLine2D(at(i), at(i + 1)), t, u) && isInside(t) && isInside(u);
    };
    // Edges that share a corner are skipped. With points 0 to 4 the new edge 3-4 is tested against
    // 0-1 and 1-2, the closing edge 0-4 against 1-2 and 2-3.
    const QRTMathLine2D newEdge(at(count - 2), last), closingEdge(at(0), last);
    // For (0,0), (4,0), (4,4), (1,-2) the new edge meets the first one at t = 2/3 and u = 1/2, so
    // the answer is 0. Older edges passed this test before they were fixed.
    for (int i = 0; i <= count - 4; ++i)
        if (crosses(newEdge, i))
            return 0;
    // Edit alone asks for this: while the user still draws, later corners can free the closing
    // edge again.
    for (int i = 1; closing && i <= count - 3; ++i)
        if (crosses(closingEdge, i))
            return 0;
    return 1;
}
