/*
 * Maps window pixels to points of a 2D scene and back, and keeps the bags of reps that the view
 * shows. The anchor's pixel shows the origin, the zoom gives the scale around it, and a matrix
 * leads on to the scene. Reframing measures the bags and sets origin and zoom; CreateViewportFrom
 * has to run after such changes, as it applies the bounds, refreshes the clip's pixels and writes
 * the viewport. A snapshot copies the view but works on the bags of its source, which must outlive
 * that use.
 */
#include "viewpoints/QRT2DViewpoint.h"

#include "mathematics/QRTMathTransformation.h"
#include "mathematics/QRTTolerance.h"
#include "renders/QRTDLPool.h"
#include "reps2d/QRT2DBagRep.h"
#include "viewers/QRTIndicator.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT2DViewport.h"
#include "viewpoints/ScaleInView.h"
#include "viewpoints/ScreenTexts.h"
#include "viewpoints/ViewedBag.h"

#include <algorithm>
#include <cmath>

// The base class is given the child lists of these bags, so they must stay in place until
// SetRepLists takes the lists back.
struct QRT2DViewpoint::Bags
{
    QRTInternal::ViewedBag<QRT2DBagRep> main, furtive;
    QRT2DBagRep highlight;
};

namespace {

// Each axis has two bits of its own: Right + Top is 6, which gives 6 & 3 = Right and 6 & 12 = Top.
constexpr int AlongX = 3, AlongY = 12; // the bits of an anchor

// Without a bit for this axis, or with both, the middle is taken.
float AtAnchor(int anchor, int low, int high, float middle, float atLow, float atHigh)
{
    return anchor == low ? atLow : anchor == high ? atHigh : middle;
}

/// Who frames a view in a part of the window may give the size of that part, as in 3D.
QRTMathPoint2Df GetWindowSize(const QRT2DViewpoint& view, float width, float height)
{
    // The size given is replaced only if it equals the part's size and there is a viewer;
    // otherwise it already stands for the window.
    int x, y, partWidth, partHeight;
    view.GetGLViewport(x, y, partWidth, partHeight);
    const QRTVizViewer* const viewer = view.GetVizViewer();
    QRTMathPoint2Df window(width, height);
    if (viewer && width == static_cast<float>(partWidth) && height == static_cast<float>(partHeight))
        viewer->GetGraphicSize(&window.x, &window.y);
    return window;
}

} // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

QRT2DViewpoint::QRT2DViewpoint() : _bags(std::make_unique<Bags>())
{
    SetViewport(new QRT2DViewport);
    ShowBags();
}

QRT2DViewpoint::QRT2DViewpoint(const QRTMathPoint2Df& origin, float zoom)
    : QRTViewpoint(zoom), _bags(std::make_unique<Bags>())
{
    _view.origin = QRTMathPoint2D(origin);
    SetViewport(new QRT2DViewport);
    ShowBags();
}

// The bags are new and empty, and ShowBags registers them in place of any lists that the base copy
// brought along.
QRT2DViewpoint::QRT2DViewpoint(const QRT2DViewpoint& other)
    : QRTViewpoint(other), _view(other._view), _bags(std::make_unique<Bags>())
{
    if (!GetViewport())
        SetViewport(new QRT2DViewport);
    ShowBags();
}

// Leaves `_shownBags` null until Clone fills it in, so nothing may ask such an object for its reps
// before that.
QRT2DViewpoint::QRT2DViewpoint(SnapshotTag) {}

// The matrix is put back, so the view stays in its own coordinates, and the bags aren't touched:
// it goes on showing its own reps.
QRT2DViewpoint& QRT2DViewpoint::operator=(const QRT2DViewpoint& other)
{
    const QRT3x3Matrix matrix = _view.matrix;
    _view = other._view;
    _view.matrix = matrix;
    QRTViewpoint::operator=(other);
    return *this;
}

QRT2DViewpoint::~QRT2DViewpoint()
{
    // Only a viewpoint with bags of its own signs off from the manager; a snapshot leaves that
    // alone.
    if (_bags)
        UnreferenceViewpointFromManager();
    // Has to happen here, as the bags are destroyed right after this body.
    SetRepLists(nullptr, nullptr, nullptr, nullptr);
}

void QRT2DViewpoint::ShowBags()
{
    _shownBags = _bags.get();
    SetRepLists(_bags->main.GetChildren(), _bags->furtive.GetChildren(), _bags->highlight.GetChildren(), nullptr);
}

// Allocates on the first call and refreshes the same object on later ones, so `storage` must hold
// null or a QRT2DViewpoint. Unlike an assignment, this takes the matrix too.
QRTViewpoint* QRT2DViewpoint::Clone(QRTViewpoint** storage) const
{
    if (!*storage) {
        *storage = new QRT2DViewpoint(SnapshotTag{});
        (*storage)->IsMalloced(0);
    }
    auto* const snapshot = static_cast<QRT2DViewpoint*>(*storage);
    snapshot->CopyView(*this);
    snapshot->_view = _view;
    snapshot->_shownBags = _shownBags;
    return snapshot;
}

QRTViewpoint* QRT2DViewpoint::Clone() const
{
    return new QRT2DViewpoint(*this);
}

// Each shown bag goes as a single child into the matching bag of the clone, which also works from
// a snapshot, as `_shownBags` is read and not `_bags`. Both viewpoints then use one display list
// pool.
QRTViewpoint* QRT2DViewpoint::FullClone()
{
    auto* const clone = new QRT2DViewpoint(*this);
    if (_shownBags) {
        clone->_bags->main.AddChild(_shownBags->main);
        clone->_bags->furtive.AddChild(_shownBags->furtive);
        clone->_bags->highlight.AddChild(_shownBags->highlight);
    }
    clone->SetDisplayListPool(GetDisplayListPool());
    return clone;
}

int QRT2DViewpoint::SizeOf() const
{
    return sizeof(QRT2DViewpoint);
}

// The type is set on each call, so a pool put in from outside is also switched before anybody
// takes a list from it.
QRTDLPool* QRT2DViewpoint::GetDisplayListPool()
{
    QRTDLPool* const pool = QRTViewpoint::GetDisplayListPool();
    pool->SetType(QRTReducedDisplayList);
    return pool;
}

QRTPooledDisplayList* QRT2DViewpoint::GetPooledDisplayList()
{
    return GetDisplayListPool()->Take(true, 0);
}

// Null and indicators of other kinds are dropped without a word.
void QRT2DViewpoint::AttachIndicator(QRTIndicator* indicator)
{
    if (indicator && indicator->IsAKindOf("QRT2DIndicator"))
        QRTViewpoint::AttachIndicator(indicator);
}

// --- View ------------------------------------------------------------------------------------------------------------

QRTMathPoint2Df QRT2DViewpoint::GetOrigin() const
{
    // Rounds to floats. To shift the view use Move: a round trip through SetOrigin loses the
    // digits that only doubles hold.
    return QRTMathPoint2Df(_view.origin);
}

void QRT2DViewpoint::SetOrigin(const QRTMathPoint2Df& origin)
{
    if (!std::isfinite(origin.x) || !std::isfinite(origin.y))
        return;
    _view.origin = QRTMathPoint2D(origin);
    Modify();
}

// At an x of 10,000,000 floats are a whole unit apart; a way of 0.25 still counts here, because
// the sum is made in doubles. A way that isn't finite changes nothing, as it would spoil the
// origin for good.
void QRT2DViewpoint::Move(const QRTMathVector2D& way)
{
    if (!std::isfinite(way.x) || !std::isfinite(way.y))
        return;
    _view.origin += way;
    Modify();
}

void QRT2DViewpoint::SetZoom(const float& zoom)
{
    // Must come before the clamp, which would let NaN through.
    if (!std::isfinite(zoom))
        return;
    const float bounded = std::clamp(zoom, GetMinimumZoomBound(), GetMaximumZoomBound());
    // Compared after the clamp, so zooming on at a bound doesn't report a change each time.
    if (bounded == GetZoom())
        return;
    StoreZoom(bounded);
    Modify();
}

QRTViewpointZoomType QRT2DViewpoint::GetZoomType() const
{
    return _view.zoomType;
}

// The zoom keeps its number and gets a new meaning: at 4 pixels per millimetre and a height of
// 600, a zoom of 1 goes from 4 pixels per unit to 300 when the type changes from physical to by
// height.
void QRT2DViewpoint::SetZoomType(QRTViewpointZoomType type)
{
    _view.zoomType = type;
    Modify();
}

QRT2DViewpoint::Anchor QRT2DViewpoint::GetAnchor() const
{
    return _view.anchor;
}

// The origin stays the same point of the scene, so the picture shifts until that point lies at the
// new anchor.
void QRT2DViewpoint::SetAnchor(Anchor anchor)
{
    _view.anchor = anchor;
    Modify();
}

int QRT2DViewpoint::GetTranslationBounds(float& xMin, float& xMax, float& yMin, float& yMax) const
{
    xMin = _view.xMin;
    xMax = _view.xMax;
    yMin = _view.yMin;
    yMax = _view.yMax;
    return _hasTranslationBounds;
}

// The numbers take effect at the next CreateViewport, without a call of Modify. An `xMin` of
// NoBound marks the bounds as not set.
void QRT2DViewpoint::SetTranslationBounds(float xMin, float xMax, float yMin, float yMax)
{
    _view.xMin = xMin;
    _view.xMax = xMax;
    _view.yMin = yMin;
    _view.yMax = yMax;
    _hasTranslationBounds = xMin != NoBound;
}

int QRT2DViewpoint::GetDepth() const
{
    return _view.depth;
}

void QRT2DViewpoint::SetDepth(int depth)
{
    _view.depth = depth;
}

void QRT2DViewpoint::CreateClippedViewport(const QRTMathPoint2Df& a, const QRTMathPoint2Df& b)
{
    _view.clippedCorners[0] = a;
    _view.clippedCorners[1] = b;
    _view.isClipped = true;
}

void QRT2DViewpoint::ResetClippedViewport()
{
    _view.isClipped = false;
}

// Both corners are written even when the result is 0; they are then left over from an earlier clip
// or were never computed.
int QRT2DViewpoint::GetClippedViewport(QRTMathPoint2Df& a, QRTMathPoint2Df& b) const
{
    a = _view.clippedPixels[0];
    b = _view.clippedPixels[1];
    return _view.isClipped;
}

const QRT3x3Matrix& QRT2DViewpoint::GetMatrix() const
{
    return _view.matrix;
}

// Inverts anew on each call, as the matrix can change without notice. The reference leads to a
// member that the next call overwrites; copy it to keep it.
const QRT3x3Matrix& QRT2DViewpoint::GetInverseMatrix() const
{
    _view.matrix.GetInvertedMatrix(_inverse);
    return _inverse;
}

// Compares exactly, so even the smallest pan makes a difference. Corners count only while the clip
// is on, since ResetClippedViewport leaves the old ones in place.
bool QRT2DViewpoint::ShowsSameAs(const QRT2DViewpoint& other) const
{
    const View &a = _view, &b = other._view;
    return a.origin == b.origin && GetZoom() == other.GetZoom() && a.zoomAlongX == b.zoomAlongX &&
           a.zoomType == b.zoomType && a.anchor == b.anchor && a.isClipped == b.isClipped &&
           (!a.isClipped || std::ranges::equal(a.clippedCorners, b.clippedCorners)) &&
           IsShowSpace() == other.IsShowSpace() && GetPLMViewMode() == other.GetPLMViewMode();
}

QRT2DViewpoint& QRT2DViewpoint::operator*=(const QRT3x3Matrix& matrix)
{
    _view.matrix *= matrix;
    return *this;
}

// With an identity view matrix, an origin of (5000010, 3) and a `matrix` that shifts by (5000000,
// 0), the new origin is (10, 3). The shown point must be taken before the view matrix changes. The
// translation is cleared because the origin, held in doubles, takes over all of it. Both matrices
// need an inverse.
void QRT2DViewpoint::MoveBelow(const QRT3x3Matrix& matrix)
{
    const QRTMathPoint2D shown = _view.matrix.GetTransformation() * _view.origin;
    _view.matrix *= matrix.GetInvertedMatrix();
    _view.matrix.SetTranslation({0, 0});
    _view.origin = _view.matrix.GetTransformation().GetInverse() * (matrix.GetTransformation().GetInverse() * shown);
}

// --- Pixels ----------------------------------------------------------------------------------------------------------

QRT2DViewpoint::PixelsPerUnit QRT2DViewpoint::GetPixelsPerUnit(float width, float height, float pixelsPerMillimetre,
                                                               float ratio) const
{
    const float zoom = GetZoom(), zoomX = zoom * _view.zoomAlongX / (GetRatioWH() * ratio);
    if (_view.zoomType == QRTZoomPhysical)
        return {zoomX * pixelsPerMillimetre, zoom * pixelsPerMillimetre};
    // For a window of 800 by 600 at zoom 1 and ratios of 1, by height gives 300 pixels per unit
    // both ways; by both lengths gives 400 across and 300 up.
    return {zoomX * (_view.zoomType == QRTZoomByHeight ? height : width) / 2, zoom * height / 2};
}

/// A part of the window is shown as high as that, and has its anchors at its own sides.
QRTMathPoint2Df QRT2DViewpoint::GetAnchorPixel(float width, float height) const
{
    int x, y, partWidth, partHeight;
    GetGLViewport(x, y, partWidth, partHeight);
    // A part without a size would divide by zero below, so the whole width is used then.
    const bool isPart = partWidth > 0 && partHeight > 0;
    // In a window of 800 by 600, a square part counts as 600 wide: Left lies at pixel 100 and
    // Right at 700.
    const float shownWidth = isPart ? height * static_cast<float>(partWidth) / static_cast<float>(partHeight) : width;
    const float left = (width - shownWidth) / 2;
    return {AtAnchor(_view.anchor & AlongX, Left, Right, width / 2, left, left + shownWidth),
            AtAnchor(_view.anchor & AlongY, Top, Bottom, height / 2, 0, height)};
}

// Units per pixel along y. The ratio affects the x scale alone, so 1 will do.
float QRT2DViewpoint::GetScaleFactor(float width, float height, float pixelsPerMillimetre, float) const
{
    return 1 / GetPixelsPerUnit(width, height, pixelsPerMillimetre, 1).y;
}

QRTMathPoint2D QRT2DViewpoint::GetExactPoint(float x, float y, float width, float height, float pixelsPerMillimetre,
                                             float ratio) const
{
    // ComputePixelFromModel takes the same steps backwards and ends with the opposite mapping;
    // change the two together.
    MapToWholeWindow(x, y, width, height);
    const PixelsPerUnit scale = GetPixelsPerUnit(width, height, pixelsPerMillimetre, ratio);
    const QRTMathPoint2Df anchor = GetAnchorPixel(width, height);
    // Pixels count downwards and the scene upwards, hence the swapped difference for y. With the
    // anchor at (400, 300), 300 pixels per unit and the origin at (10, 20), pixel (700, 150) gives
    // (11, 20.5). The offset from the anchor is small enough for floats; the doubles matter once
    // the origin is added.
    const QRTMathPoint2D shown((x - anchor.x) / scale.x + _view.origin.x, (anchor.y - y) / scale.y + _view.origin.y);
    return _view.matrix.GetTransformation() * shown;
}

void QRT2DViewpoint::ComputeModelFromPixel(float x, float y, float& modelX, float& modelY, const float& width,
                                           const float& height, const float& pixelsPerMillimetre,
                                           const float& ratio) const
{
    const QRTMathPoint2Df point(GetExactPoint(x, y, width, height, pixelsPerMillimetre, ratio));
    modelX = point.x;
    modelY = point.y;
}

void QRT2DViewpoint::ComputePixelFromModel(float modelX, float modelY, float& x, float& y, const float& width,
                                           const float& height, const float& pixelsPerMillimetre,
                                           const float& ratio) const
{
    // The matrix leads from view to scene, so this way needs its inverse, and it comes first
    // because origin and scale belong to the view.
    const QRTMathPoint2Df point = GetInverseMatrix() * QRTMathPoint2Df(modelX, modelY);
    const PixelsPerUnit scale = GetPixelsPerUnit(width, height, pixelsPerMillimetre, ratio);
    const QRTMathPoint2Df anchor = GetAnchorPixel(width, height);
    x = static_cast<float>((point.x - _view.origin.x) * scale.x + anchor.x);
    y = static_cast<float>((_view.origin.y - point.y) * scale.y + anchor.y);
    MapFromWholeWindow(x, y, width, height);
}

void QRT2DViewpoint::ComputeModelFromPixel(float x, float y, QRTMathPointf& nearPoint, QRTMathPointf& farPoint,
                                           float width, float height, float pixelsPerMillimetre, float ratio) const
{
    nearPoint = {};
    ComputeModelFromPixel(x, y, nearPoint.x, nearPoint.y, width, height, pixelsPerMillimetre, ratio);
    // Both points are the same, so don't derive a direction of sight from them.
    farPoint = nearPoint;
}

void QRT2DViewpoint::ComputePixelFromModel(const QRTMathPointf& point, QRTMathPoint2Df& pixel, float width,
                                           float height, float pixelsPerMillimetre, float ratio) const
{
    ComputePixelFromModel(point.x, point.y, pixel.x, pixel.y, width, height, pixelsPerMillimetre, ratio);
}

// --- Reframing -------------------------------------------------------------------------------------------------------

void QRT2DViewpoint::Reframe(float partWidth, float partHeight, float pixelsPerMillimetre, float ratio)
{
    const auto [width, height] = GetWindowSize(*this, partWidth, partHeight);
    const QRT2DBoundingBox box = GetBoundingBox();
    float xMin, xMax, yMin, yMax;
    box.GetParameter(&xMin, &xMax, &yMin, &yMax);
    // This first pass finds the zoom that the margin below depends on.
    ReframeOn(xMin, xMax, yMin, yMax, width, height, pixelsPerMillimetre, ratio);

    // What keeps its size on the screen, at the new zoom.
    const float margin = QRTInternal::GetScaleInView(*this, width, height, pixelsPerMillimetre, ratio) *
                         box.GetSizeMM() * pixelsPerMillimetre;
    // At 0.5 units per pixel and 4 pixels per millimetre, 10 mm become a margin of 20 units on
    // each side.
    if (margin != 0)
        ReframeOn(xMin - margin, xMax + margin, yMin - margin, yMax + margin, width, height, pixelsPerMillimetre,
                  ratio);
    if (box.HasInfinitePart() && !GetWindowFit())
        QRTInternal::ReframeWithTexts(*this, box, width, height, pixelsPerMillimetre, ratio);
}

void QRT2DViewpoint::ReframeOn(const float& xMin, const float& xMax, const float& yMin, const float& yMax,
                               const float& partWidth, const float& partHeight, const float& pixelsPerMillimetre,
                               const float& ratio)
{
    const auto [width, height] = GetWindowSize(*this, partWidth, partHeight);
    const QRTTolerance& tolerance = QRTGetDefaultTolerance();
    const float dx = std::abs(xMax - xMin), dy = std::abs(yMax - yMin);
    // The sum isn't finite if any bound is infinite or NaN, or if a length overflows. Returning
    // before BeginModification keeps it paired with EndModification.
    if (!std::isfinite(dx + dy) || width <= 0 || height <= 0)
        return; // no zoom shows that
    BeginModification();
    _view.origin = {}; // far from there a close look is shorter than the steps that coordinates have
    // The upper right corner minus the lower left one: the size that the current zoom shows. It
    // has to be measured before SetZoom.
    const QRTMathVector2D shown = GetExactPoint(width, 0, width, height, pixelsPerMillimetre, ratio) -
                                  GetExactPoint(0, height, width, height, pixelsPerMillimetre, ratio);
    const auto shownWidth = static_cast<float>(shown.x), shownHeight = static_cast<float>(shown.y);

    _view.origin.x = AtAnchor(_view.anchor & AlongX, Left, Right, (xMin + xMax) / 2, xMin, xMax);
    // The scene's y runs upwards, so Top takes `yMax`, while the pixels of GetAnchorPixel have Top
    // at 0.
    _view.origin.y = AtAnchor(_view.anchor & AlongY, Top, Bottom, (yMin + yMax) / 2, yMax, yMin);

    if (_view.zoomType != QRTZoomByBothLengths) {
        // A box that is hardly more than a point only moves the origin, as no zoom follows from
        // it.
        if (dx > tolerance.length || dy > tolerance.length) {
            // The smaller growth wins, so that both sides fit: with 8 by 6 shown and a box of 4 by
            // 2, 16 <= 24 picks 8 / 4 = 2, where 3 would cut off the width. Comparing products
            // avoids a division by zero for a box that is flat along one axis.
            const float growth = shownWidth * dy <= shownHeight * dx ? shownWidth / dx : shownHeight / dy;
            // Reframing on what already fits leaves the zoom as it is, free of rounding drift.
            if (std::abs(1 - growth) > tolerance.ratio)
                SetZoom(growth * GetZoom());
        }
    } else if (dx > tolerance.length && dy > tolerance.length) {
        SetZoom(shownHeight * GetZoom() / dy);
        // The zoom follows the height and this factor corrects the width: for 8 by 6 shown and a
        // box of 4 by 2, the zoom grows by 3 and the factor by 2 / 3, which makes 2 along x. It
        // uses the lengths measured before, so a zoom stopped at its bound keeps the proportions.
        _view.zoomAlongX *= (shownWidth / dx) / (shownHeight / dy);
    }
    Modify();
    EndModification(1);
}

void QRT2DViewpoint::CreateViewport(float width, float height, float pixelsPerMillimetre, float ratio)
{
    // Half of the width is above PartOfWholeView, so this call always applies the translation
    // bounds.
    CreateViewportFrom(width / 2, height / 2, width / 2, height / 2, width, height, pixelsPerMillimetre, ratio);
}

void QRT2DViewpoint::CreateViewportFrom(float x, float y, float halfWidth, float halfHeight, float width, float height,
                                        float pixelsPerMillimetre, float ratio)
{
    float xMin, xMax, yMin, yMax;
    // The smaller pixel y is the upper edge, so this corner gives `yMax` and the opposite one
    // `yMin`.
    ComputeModelFromPixel(x - halfWidth, y - halfHeight, xMin, yMax, width, height, pixelsPerMillimetre, ratio);
    ComputeModelFromPixel(x + halfWidth, y + halfHeight, xMax, yMin, width, height, pixelsPerMillimetre, ratio);

    // A whole view stays within the bounds and takes the origin along; the small region of a pick is left alone.
    constexpr float PartOfWholeView = 0.4f;
    if (halfWidth / width > PartOfWholeView) {
        // With bounds from 0 to 100, a view from 90 to 130 moves by -30 to 60 to 100. One from -50
        // to 150 is wider than the bounds, so its origin goes to their anchor instead, 50 for
        // Center. The origin changes here without a call of Modify.
        const auto keepWithin = [](float& low, float& high, double& origin, float least, float most, float wideOrigin) {
            float move = 0;
            if (high - low > most - least)
                move = wideOrigin - origin;
            else if (low < least)
                move = least - low;
            else if (high > most)
                move = most - high;
            low += move;
            high += move;
            origin += move;
        };
        const View& v = _view;
        const float wideX = AtAnchor(v.anchor & AlongX, Left, Right, (v.xMin + v.xMax) / 2, v.xMin, v.xMax);
        const float wideY = AtAnchor(v.anchor & AlongY, Top, Bottom, (v.yMin + v.yMax) / 2, v.yMax, v.yMin);
        keepWithin(xMin, xMax, _view.origin.x, v.xMin, v.xMax, wideX);
        keepWithin(yMin, yMax, _view.origin.y, v.yMin, v.yMax, wideY);
    }

    // Comes after the bounds, because the pixels depend on the origin that these may have moved.
    if (_view.isClipped)
        for (int i = 0; i < 2; ++i)
            ComputePixelFromModel(_view.clippedCorners[i].x, _view.clippedCorners[i].y, _view.clippedPixels[i].x,
                                  _view.clippedPixels[i].y, width, height, pixelsPerMillimetre, ratio);
    // Overwrites the viewport in place, so pointers to it stay good. It must be a QRT2DViewport,
    // as the cast doesn't check.
    if (QRTViewport* const viewport = GetViewport())
        static_cast<QRT2DViewport&>(*viewport) = QRT2DViewport(xMin, xMax, yMin, yMax);
}

// --- What it shows ---------------------------------------------------------------------------------------------------

QRT2DBagRep& QRT2DViewpoint::GetBag() const
{
    // In a snapshot this is the bag of the source, so reps added or removed through the snapshot
    // change the source as well. The same holds for the methods below.
    return _shownBags->main;
}

QRT2DBagRep& QRT2DViewpoint::GetBagFurtive() const
{
    return _shownBags->furtive;
}

void QRT2DViewpoint::AddRep(QRT2DRep* rep)
{
    if (rep)
        _shownBags->main.AddChild(*rep);
}

void QRT2DViewpoint::RemoveRep(QRT2DRep* rep)
{
    if (rep)
        _shownBags->main.RemoveChild(*rep);
}

void QRT2DViewpoint::RemoveReps(QRT2DRep* rep)
{
    if (rep)
        _shownBags->main.RemoveChildren(*rep);
}

void QRT2DViewpoint::EndRemoveReps()
{
    _shownBags->main.EndRemoveChildren();
}

// These reps have a bag of their own, where RemoveRep doesn't look, but Reframe makes room for
// them like for the others.
void QRT2DViewpoint::AddFurtiveRep(QRT2DRep* rep)
{
    if (rep)
        _shownBags->furtive.AddChild(*rep);
}

void QRT2DViewpoint::RemoveFurtiveRep(QRT2DRep* rep)
{
    if (rep)
        _shownBags->furtive.RemoveChild(*rep);
}

void QRT2DViewpoint::RemoveFurtiveReps(QRT2DRep* rep)
{
    if (rep)
        _shownBags->furtive.RemoveChildren(*rep);
}

void QRT2DViewpoint::EndRemoveFurtiveReps()
{
    _shownBags->furtive.EndRemoveChildren();
}

void QRT2DViewpoint::AddRepForHighlight(QRT2DRep* rep)
{
    if (rep)
        _shownBags->highlight.AddChild(*rep);
}

void QRT2DViewpoint::RemoveRepFromHighlight(QRT2DRep* rep)
{
    if (rep)
        _shownBags->highlight.RemoveChild(*rep);
}

void QRT2DViewpoint::EmptyHighlightBag()
{
    _shownBags->highlight.Empty();
}

// Leaves out the highlight bag, so highlighting a rep doesn't change what Reframe shows. Both
// measures use the same show space, so the box fits the reps of that space alone.
QRT2DBoundingBox QRT2DViewpoint::GetBoundingBox() const
{
    QRT2DBoundingBox box = _shownBags->main.Measure(IsShowSpace());
    box += _shownBags->furtive.Measure(IsShowSpace());
    return box;
}
