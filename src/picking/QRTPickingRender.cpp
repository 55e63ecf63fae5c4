/*
 * Carries a pick through one view after another. BeginDraw narrows a copy of the view to the
 * window and sets up ray, eye and cuts; the visit of the reps then keeps the way down, the lent
 * looks and whether picking is on. SetPickPath holds the best candidate so far in _path, and
 * AddPickPath ranks it, gives it its elements and hands a copy to _bestHits. EndDraw adds the
 * faces of cuts and undoes what BeginDraw switched. Switches are counted, so each one needs its
 * counterpart.
 */
#include "picking/QRTPickingRender.h"

#include "looks/ColorEntries.h"
#include "looks/LinePrecedence.h"
#include "looks/QRTDisplayListEntry.h"
#include "looks/ViewModes.h"
#include "picking/BestHits.h"
#include "picking/CutFaces.h"
#include "picking/QRTPickPathList.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT2DViewport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

using namespace QRTInternal;

// Views, reps and the hits that are kept. How the window moves with matrices stands in QRTPickingRenderMatrices.cpp, what
// cuts the scene in QRTPickingRenderCuts.cpp, the tests against window and ray in QRTPickingRenderTests.cpp and
// QRTPickingRenderGeometry.cpp, the primitives in QRTPickingRenderPrimitives.cpp.

namespace {

constexpr int BackgroundIsNotPicked = 4; // of the support's mode for 3D backgrounds
// Picking is switched by the background bits of the inheritance mode, so InheritAttributes counts
// these calls together with others that carry the same bits.
constexpr int DisablePicking = QRTInheritance::Background, EnablePicking = QRTInheritance::End(DisablePicking);

/// View modes that say themselves what is picked.
constexpr int OwnModes = Outlines | WithoutHidden | Wireframe | IsoLines | FacesAlone;
// Clears all the form bits in DrawRepresentation instead of being put in as a mode.
constexpr int NothingBelow = 4; // a rep's pick mode

bool IsWireframe(const QRTSupport& support)
{
    return (support.GetViewMode() & (Shading | Edges)) == Edges;
}

} // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

QRTPickingRender::QRTPickingRender(const QRTSupport& support, float x, float y, float halfWidth, float halfHeight,
                                   QRTPickPathList& list)
    : QRTRepRender(support),
      _list(list),
      _window{x, halfWidth, y, halfHeight},
      _bestHits(std::make_shared<BestHits>(list, IsWireframe(support))),
      _cutFaces(std::make_shared<CutFaces>())
{
    _isPicking = 1;
    _main3DHighlightOff = true;
    // Faces and edges are both visited whatever the user's mode shows. IsWireframe asks the
    // support and not this value, so _bestHits still learns of the real mode.
    _viewMode = (_viewMode & ~(Outlines | Materials)) | Shading | Edges;
}

// The child shares _bestHits and _cutFaces with its parent, so the hits of both compete with each
// other. A member that isn't named here starts from its default: a new one that a child needs must
// be added to the list.
QRTPickingRender::QRTPickingRender(const QRTPickingRender& parent)
    : QRTRepRender(parent),
      _path(parent._path),
      _list(parent._list),
      _window(parent._window),
      _pickViewpoint(parent._pickViewpoint),
      _near(parent._near),
      _far(parent._far),
      _ray(parent._ray),
      _box2D(parent._box2D),
      _isTurned2D(parent._isTurned2D),
      _clippingBox(parent._clippingBox),
      _scissors(parent._scissors),
      _lineMode(parent._lineMode),
      _subSubElements(parent._subSubElements),
      _stopsAfterFirst(parent._stopsAfterFirst),
      _usesWindowForFaces(parent._usesWindowForFaces),
      _findsBeside(parent._findsBeside),
      _looksThroughPictures(parent._looksThroughPictures),
      _findsLinesOfShapes(parent._findsLinesOfShapes),
      _findsAllFaces(parent._findsAllFaces),
      _worldViewpoint(parent._worldViewpoint),
      _way(parent._way),
      _whole(parent._whole),
      _fromEye(parent._fromEye),
      _eye(parent._eye),
      _supportCut(parent._supportCut),
      _cuts(parent._cuts),
      _cutPlanes(parent._cutPlanes),
      _isParted(parent._isParted),
      _priorityRepDepth(parent._priorityRepDepth),
      _elementMode(parent._elementMode),
      _isEnabled(parent._isEnabled),
      _disabledDepth(parent._disabledDepth),
      _lentOpacity(parent._lentOpacity),
      _lentColour(parent._lentColour),
      _bestHits(parent._bestHits),
      _cutFaces(parent._cutFaces)
{
    _isPicking = 1;
    _priority = parent._priority;
}

QRTPickingRender::~QRTPickingRender() = default;

// --- Views -----------------------------------------------------------------------------------------------------------

/// Views of parts of the window lie over the main one, and the later ones over the earlier, whatever the depths are.
static int GetLayer(const QRTSupport& window, const QRTViewpoint& view)
{
    const auto getPart = [](const QRTViewpoint& of) {
        std::array<int, 4> part{};
        of.GetGLViewport(part[0], part[1], part[2], part[3]);
        return part;
    };
    const std::array<int, 4> part = getPart(view);
    const QRT3DViewpoint* const main = window.GetMain3DViewpoint();
    // An empty part, or one that equals the main view's, counts as the main layer.
    if (part[2] <= 0 || part[3] <= 0 || (main && part == getPart(*main)))
        return 0;
    const list<QRTViewpoint>& views = window.GetListOfViewpoint();
    // The first view of the list gets 1, the third 3. One that isn't in the list comes after them
    // all.
    return 1 + static_cast<int>(std::find(views.begin(), views.end(), &view) - views.begin());
}

/// Works on a snapshot, since frames under way may read the viewpoint. It leads to the bags of the live one.
void QRTPickingRender::BeginDraw(QRTViewpoint& viewpoint)
{
    QRTViewpoint* view = nullptr;
    viewpoint.Clone(&view);
    auto held = QRTRef<QRTViewpoint>::Take(view); // until the render has it
    if (const QRTViewport* const viewport = viewpoint.GetViewport())
        view->SetViewport(viewport->Clone());
    // SetCurrentPath writes this one into the path, so hits name the live viewpoint and not the
    // snapshot.
    _pickViewpoint = &viewpoint;
    _path.SetLayer(GetLayer(*_support, viewpoint));
    _allElementsInZ = 0;
    if (!view->Is3D()) {
        float bounds[4];
        // A 2D view with translation bounds is first laid out for the whole window; at 800 by 600
        // that is centre 400, 300 with half sizes 400 and 300. The layout for the pick window
        // follows and is the one that stays.
        if (static_cast<QRT2DViewpoint*>(view)->GetTranslationBounds(bounds[0], bounds[1], bounds[2], bounds[3]))
            view->CreateViewportFrom(_width / 2, _height / 2, _width / 2, _height / 2, _width, _height,
                                     _pixelsPerMillimetre, _pixelRatio);
    }
    const Window& w = _window;
    view->CreateViewportFrom(w.x, w.y, w.halfWidth, w.halfHeight, _width, _height, _pixelsPerMillimetre, _pixelRatio);
    view->ComputeModelFromPixel(w.x, w.y, _whole.near, _whole.far, _width, _height, _pixelsPerMillimetre, _pixelRatio);
    _cutFaces->ray = {_whole.near, _whole.far};
    constexpr float Right = 0.011f, Down = 0.007f;
    view->ComputeModelFromPixel(w.x + Right, w.y + Down, _cutFaces->line.from, _cutFaces->line.to, _width, _height,
                                _pixelsPerMillimetre, _pixelRatio);

    // Planes come to the window afterwards, in the base they would take its place.
    const int planeCount = std::exchange(_clippingPlaneCount, 0);
    QRTRepRender::BeginDraw(*view);
    _clippingPlaneCount = planeCount;
    // `held` keeps the snapshot alive while the base's viewpoint is released; only then does
    // Detach hand it over.
    _viewpoint->Release();
    TakeView(held.Detach(), _viewport);

    // Both were made for the view before and don't fit this one.
    _child.reset();
    _cornerRays.clear();
    _isViewpointCurrent = true;
    _worldViewpoint = _viewpoint3D;
    _cutPlanes = 0;
    _fromEye.reset();
    if (_viewpoint3D)
        Begin3D(*_viewpoint3D);
    else
        MakeBox2D();
    // Has to follow Begin3D, which fills _supportCut. In a 2D view the list may still be that of
    // an earlier view, hence the test for _viewpoint3D.
    _cutFaces->BeginFilter(_viewpoint3D && !_supportCut.empty());
    UpdateCuts();
}

void QRTPickingRender::Begin3D(const QRT3DViewpoint& view)
{
    _eye.isPerspective = view.GetProjectionType() == QRTPerspectiveProjection;
    _eye.sight = view.GetSightDirection();
    // With this offset, sight * point + offset is how far a point lies ahead of the eye. For an
    // origin of 0, 0, 5 and a sight of 0, 0, -1 the offset is 5, and the world's origin comes out
    // 5 ahead.
    _eye.offset = -(QRTMathVectorf(view.GetOrigin()) * _eye.sight);
    _eye.depth = std::abs(view.GetFocusDistance() * view.GetMatrix().GetScaling());
    if (QRTInternal::WindowFromEye::IsWanted(view)) {
        _fromEye.emplace(view, QRTInternal::WindowFromEye::Place{_window.x, _window.y, _window.halfWidth,
                                                                 _window.halfHeight, _width, _height, _pixelRatio});
        PlaceWindow();
    }

    // The support's planes cut the main view alone; another 3D view must not keep them from the
    // view before.
    _supportCut.clear();
    if (view.IsMain3DViewpoint()) {
        // Picking starts switched off here. DrawRepresentation turns it on around each rep that
        // isn't in the background, and EndDraw takes this step back.
        if (_background3DViewMode & BackgroundIsNotPicked)
            InheritAttributes(nullptr, DisablePicking);
        for (int i = 0; i < _clippingPlaneCount; ++i)
            _supportCut.push_back({QRTMathPointf(_clippingPoints + 3 * i), QRTMathVectorf(_clippingNormals + 3 * i)});
        if (_support->GetBoxNbPlane() == QRT3DViewport::FrustumPlanes) {
            QRTMathPointf* points;
            QRTMathDirectionf* normals;
            _support->GetBoxPointAndNormal(&points, &normals);
            _clippingBox.emplace(QRT3DViewport::FrustumPlanes, points, normals);
        }
    }
    if (QRTGetAllZBufferElementMode())
        SetAllElementInZMode(1);
}

/// The window of a 2D view as a body, which can be turned.
void QRTPickingRender::MakeBox2D()
{
    // Stands before the early return, so a view without a 2D viewport also starts unturned.
    _isTurned2D = 0;
    if (!_viewport2D)
        return;
    constexpr float Half = 20;
    float xMin, xMax, yMin, yMax;
    _viewport2D->GetParameter(&xMin, &xMax, &yMin, &yMax);
    // Point and normal of the same index make one plane, and the normals look out of the body: the
    // fourth plane goes through xMax along +x, the fifth through yMax along +y. Both arrays must
    // keep the same order.
    const QRTMathPointf points[] = {{xMin, yMin, Half}, {xMin, yMin, -Half}, {xMin, yMin, Half},
                                    {xMax, yMin, Half}, {xMin, yMax, Half},  {xMin, yMin, Half}};
    const QRTMathDirectionf normals[] = {{0, 0, 1}, {0, 0, -1}, {-1, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, -1, 0}};
    _box2D.emplace(QRT3DViewport::FrustumPlanes, points, normals);
}

void QRTPickingRender::EndDraw(QRTViewpoint& viewpoint)
{
    // Asked before the base ends the view, since the last step below still needs the answer.
    const bool isMain = _viewpoint3D && _viewpoint3D->IsMain3DViewpoint();
    // The filter is closed before the cut faces are added, and they are added while the view is
    // still there for AddPickPath, which drops hits without a viewpoint.
    _cutFaces->EndFilter();
    AddCutFaces();
    _child.reset();
    QRTRepRender::EndDraw(viewpoint);
    _worldViewpoint = nullptr;
    _isTurned2D = 0;
    _box2D.reset();
    _clippingBox.reset();
    // Same condition as in Begin3D; otherwise _disabledDepth would carry over into the next view.
    if (isMain && _background3DViewMode & BackgroundIsNotPicked)
        InheritAttributes(nullptr, EnablePicking);
}

// --- Reps ------------------------------------------------------------------------------------------------------------

int QRTPickingRender::DrawRepresentation(QRTRep& rep, int inside, void*& state)
{
    if (const int pickMode = rep.GetRepPickMode(FormOfView)) {
        // Saved even if the view's own mode wins and nothing changes, so that
        // EndDrawRepresentation can pop on the pick mode alone.
        _viewModes.push_back(_viewMode & FormOfView);
        if (!(_viewMode & OwnModes))
            _viewMode = (_viewMode & ~FormOfView) | (pickMode == NothingBelow ? 0 : pickMode);
    }
    if (_background3DViewMode & BackgroundIsNotPicked && !rep.IsIn3DBackground())
        InheritAttributes(nullptr, EnablePicking);
    if (rep.GetInheritanceMode() & QRTInheritance::Priority)
        ++_priorityRepDepth;
    // Comes last, so that mode, switch and priority already hold when the base works on the rep.
    return QRTRepRender::DrawRepresentation(rep, inside, state);
}

int QRTPickingRender::EndDrawRepresentation(QRTRep& rep, void*& state)
{
    // The base finishes first, under the rep's own settings; the steps below then undo those of
    // DrawRepresentation.
    const int answer = QRTRepRender::EndDrawRepresentation(rep, state);
    if (rep.GetInheritanceMode() & QRTInheritance::Priority)
        --_priorityRepDepth;
    if (_background3DViewMode & BackgroundIsNotPicked && !rep.IsIn3DBackground())
        InheritAttributes(nullptr, DisablePicking);
    // Tests for an empty stack as well, since the pick mode is asked anew here and might have been
    // 0 at the start.
    if (rep.GetRepPickMode(FormOfView) && !_viewModes.empty()) {
        _viewMode = (_viewMode & ~FormOfView) | _viewModes.back();
        _viewModes.pop_back();
    }
    return answer;
}

void QRTPickingRender::InheritAttributes(const QRTGraphicAttributeSet* attributes, int mode)
{
    // Two nested switches off need two switches on: the depth goes 1, 2, 1, 0, and picking returns
    // only at 0.
    if (mode & DisablePicking && _disabledDepth++ == 0)
        _isEnabled = 0;
    if (mode & EnablePicking && --_disabledDepth == 0)
        _isEnabled = 1;
    // The outermost lender decides; those nested in it only raise the depth. Without attributes it
    // counts as opaque.
    if (mode & QRTInheritance::Alpha && _lentOpacity.depth++ == 0)
        _lentOpacity.isGlass = attributes && attributes->IsTransparent();
    if (mode & QRTInheritance::End(QRTInheritance::Alpha) && _lentOpacity.depth > 0)
        --_lentOpacity.depth;
    for (const int kind : {QRTInheritance::Color, QRTInheritance::ASMColor}) {
        const bool isOfPart = kind == QRTInheritance::ASMColor;
        if (mode & kind && attributes) {
            // Both kinds of colour share one depth and one look, again the outermost. ofParts
            // counts apart how many of them come from parts, which GetPrecedence needs for black
            // lines.
            if (_lentColour.depth++ == 0)
                _lentColour.look = *attributes;
            _lentColour.ofParts += isOfPart;
        }
        if (mode & QRTInheritance::End(kind) && _lentColour.depth > 0) {
            --_lentColour.depth;
            _lentColour.ofParts -= isOfPart;
        }
    }
    QRTRepRender::InheritAttributes(attributes, mode);
}

void QRTPickingRender::InheritElementType(int, int mode)
{
    _elementMode = mode;
}

void QRTPickingRender::SetFurtive(int furtive)
{
    _path.SetFurtive(furtive);
}

// --- The way down ----------------------------------------------------------------------------------------------------

void QRTPickingRender::Way::Pop()
{
    // A level that was pushed but never given a rep has nothing to erase, yet it must be left all
    // the same to match PushReference.
    if (0 <= level && level < static_cast<int>(reps.size()))
        reps.erase(reps.begin() + level);
    --level;
}

void QRTPickingRender::Way::Load(const QRTRep& rep)
{
    // Replaces the rep of this level instead of adding to it: with A and B on the way and level 1,
    // loading C leaves A and C.
    if (level < 0)
        level = 0;
    else if (level < static_cast<int>(reps.size()))
        reps.erase(reps.begin() + level);
    reps.push_back(&rep);
}

void QRTPickingRender::PushReference()
{
    QRTRepRender::PushReference();
    // The next Load then goes one step deeper and leaves the rep above in place.
    ++_way.level;
}

void QRTPickingRender::PopReference()
{
    QRTRepRender::PopReference();
    _way.Pop();
    // The elements were those of the rep that is left, and the parent's next hit must not carry
    // them.
    _way.elements.clear();
}

void QRTPickingRender::SetCurrentPath(const QRTRep* rep)
{
    // Null leaves the way as it is; the viewpoint is still renewed.
    if (rep)
        _way.Load(*rep);
    _path.SetViewpoint(_pickViewpoint);
}

void QRTPickingRender::SetCurrentPath(int element)
{
    _way.elements.clear();
    // -1 stands for no element, so the way is left without one.
    if (element != -1)
        _way.elements.push_back(element);
}

void QRTPickingRender::SetCurrentPath(const list<int>& elements)
{
    _way.elements.clear();
    // The list holds addresses; the numbers are copied, so the way doesn't depend on how long they
    // live.
    for (const int* element : elements)
        if (element)
            _way.elements.push_back(*element);
}

// --- Hits ------------------------------------------------------------------------------------------------------------

int QRTPickingRender::SetPickPath(const QRTMathPointf& point, const QRTMathDirectionf& direction, float depth,
                                  float dimension, int element)
{
    CorrectDepth(depth);
    if (dimension == DimensionOfSurface)
        depth = static_cast<float>(_cutFaces->GetDepthSeen(depth));
    // Keeps the nearest: with 0.4 in the path, 0.5 is refused and another 0.4 takes its place. A
    // refusal leaves the path untouched, so the earlier candidate can still be added.
    if (!_isEnabled || (_path.GetDeep() < depth && !(_acceptsSameElement && element == _path.GetId())) ||
        IsRemoved(point))
        return 0;
    _path.SetIntersection(point);
    _path.SetDirection(direction);
    _path.SetDeep(std::clamp(depth, 0.f, 1.f));
    _path.SetDimension(dimension);
    _path.SetId(element);
    return 1;
}

int QRTPickingRender::SetPickPath(const QRTMathPointf& point, float dimension)
{
    if (!_isEnabled)
        return 0;
    _path.SetIntersection(point);
    _path.SetDirection({0, 0, 1});
    // Depth 0 is the nearest there is, so a later candidate with a greater depth is refused until
    // AddPickPath has run.
    _path.SetDeep(0);
    _path.SetDimension(dimension);
    return 1;
}

/// What is drawn now.
bool QRTPickingRender::IsSeenThrough() const
{
    // A lent opacity goes before the rep's own, even where it is opaque.
    return _lentOpacity.depth > 0 ? _lentOpacity.isGlass : _currentAttribute.IsTransparent();
}

void QRTPickingRender::AddPickPath()
{
    AddPickPath(OtherHit);
}

/// A hit without a depth always gets in.
void QRTPickingRender::AddPickPath(int kind)
{
    _isTriangleHit = false;
    if (!_isEnabled || !_viewpoint)
        return;
    _path.SetPriority(GetPriority(kind));
    if (_path.GetDimension() == DimensionOfLine) {
        _path.SetPrecedence(GetPrecedence());
        _path.SetThickness(static_cast<int>(_currentAttribute.GetThickness()));
    }
    _path.SetSeenThrough(IsSeenThrough());
    if (_elementMode == ElementsOfPlane && _lineMode != Lines3DOnTop)
        _path.SetZBuffer(1);
    if (_list.GetPathCount() >= _list.GetMaxPickLimit()) {
        // Hits without a depth raise the limit instead of pushing others out: 10 paths at a limit
        // of 10 make it 11. The others must win their room through _bestHits.
        if (!_path.GetZBuffer())
            _list.SetMaxPickLimit(_list.GetPathCount() + 1);
        else if (!_bestHits->MakeRoomFor(_path)) {
            // The refused candidate's depth must not stand in the way of the next one.
            _path.SetDeep(1);
            return;
        }
    }
    if (_allElementsInZ)
        _path.SetZBuffer(1);
    // The hit is a copy, since _path goes on gathering. Elements are loaded into the copy, so they
    // don't pile up from hit to hit, and before Add, which is given the finished hit.
    auto* const hit = new QRTPickPath(_path);
    LoadElements(*hit);
    _bestHits->Add(*hit, _way.reps);
    // 1 is the farthest depth, so the next candidate isn't measured against this hit.
    _path.SetDeep(1);
}

/// By the colour that the line shows. A part that lends its own has black lines on faces.
float QRTPickingRender::GetPrecedence() const
{
    if (!_colorMap)
        return 0;
    constexpr int OnFaces = Shading | Edges;
    const bool isOnFaces = (_support->GetViewMode() & (OnFaces | HidingFaces | WithoutHidden)) == OnFaces;
    if (_lentColour.ofParts && isOnFaces) {
        QRTGraphicAttributeSet black;
        black.SetColor(QRTColorEntry::Black);
        return GetLinePrecedence(black, *_colorMap);
    }
    return GetLinePrecedence(_lentColour.depth ? _lentColour.look : _currentAttribute, *_colorMap);
}

void QRTPickingRender::LoadElements(QRTPickPath& hit) const
{
    if (_way.elements.size() == 1) {
        hit.Load(_way.elements[0]);
    } else if (!_way.elements.empty()) {
        list<int> elements;
        // Append takes addresses, and these point into _way.elements, which must not change until
        // Load has read them.
        for (const int& element : _way.elements)
            elements.Append(const_cast<int*>(&element));
        hit.Load(elements);
    }
}

/// Smaller is better. What is drawn later, on top of others, comes first.
int QRTPickingRender::GetPriority(int kind) const
{
    constexpr int Most = 15;
    const int level = std::clamp(_references[_referenceTop] + _priority, 0, Most);
    if (_elementMode == ElementsOfPlane) {
        // Elements of a plane take _priority as it is, without the reference's share and without
        // the clamp.
        const int own = _priority;
        if (_lineMode != Lines3DOnTop)
            return 111 - own;
        // Both formulas fall by 2 with each step and drop to a lower band at higher priorities,
        // but at different limits. An own priority of 5 gives 84 here and 85 below; 8 gives 62
        // here and 79 below.
        if (_advancedPriority)
            return 2 * ((own < 8 ? 47 : own < 10 ? 39 : 31) - own);
        return (own < 9 ? 95 : own < 11 ? 79 : 63) - 2 * own;
    }
    // With level from 0 to 15 the bands don't overlap: 0 to 15 for 2D views, 16 to 31 for priority
    // reps, then 43 to 58 for markers, 63 to 78 for lines and 96 to 111 for the rest.
    if (!_viewpoint3D)
        return Most - level;
    if (_priorityRepDepth)
        return 31 - level;
    // Marker, line and face rank alike here, so the kind gives no lead over depth.
    if (_path.GetZBuffer())
        return 111 - level;
    return (kind == MarkerHit ? 58 : kind == LineHit ? 78 : 111) - level;
}
