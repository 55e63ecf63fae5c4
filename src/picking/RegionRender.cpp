/*
 * Picks the leaf reps that lie in, across or beside a window of pixels. For a leaf the flags are
 * cleared, IsDrawable and EnterRep try to answer from its bounds, and otherwise its primitives are
 * broken into points, lines and triangles that pass through the LookAt methods. These raise
 * _isSeen and _isFound, from which EndDrawRepresentation decides whether to add the pick path.
 * Triangles in space also gather in _surface, which EndSurface must close after the last one of a
 * surface. An open scissor leaves what it still shows on _fenced, as polygons in pixels, for
 * LookAtFencedPart to clip against.
 */
#include "picking/RegionRender.h"

#include "basics/BulkHeap.h"
#include "clipping/KeptStretch.h"
#include "clipping/PolygonTree.h"
#include "geometry/QRT2DBoundingBox.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "picking/QRTPickPathList.h"
#include "picking/RayTest.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DIndexedLineGP.h"
#include "primitives3d/QRT3DIndexedLineGPIterator.h"
#include "primitives3d/WallNormals.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DEdgeIndicesIterator.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace QRTInternal {

RegionRender::RegionRender(const QRTSupport& support, float x, float y, float halfWidth, float halfHeight,
                           QRTPickPathList& list, Piece piece, Hit hit)
    : QRTPickingRender(support, x, y, halfWidth, halfHeight, list),
      _bulk(std::make_shared<BulkHeap::Use>()),
      _wanted(piece),
      _hit(hit)
{
    // A region gathers whatever it hits, so the limit of the caller's list is replaced by one too
    // high to be reached in practice.
    constexpr int Everything = 100000000;
    list.SetMaxPickLimit(Everything);
}

// --- Reps ------------------------------------------------------------------------------------------------------------

int RegionRender::DrawRepresentation(QRTRep& rep, int inside, void*& state)
{
    _isLeaf = !rep.GetChildren();
    // Children overwrite these flags while their parent is still open, so they can only speak for
    // leaves. They are cleared before the base class goes on, as the tests of the bounds already
    // write to them.
    _isFound = _isSeen = _isWhole = false;
    return QRTPickingRender::DrawRepresentation(rep, inside, state);
}

int RegionRender::EndDrawRepresentation(QRTRep& rep, void*& state)
{
    // With WhenNoneIsFound a leaf must have been seen too: where nothing was drawn, or all of it
    // was hidden, nothing may be found either, and the leaf would be picked for it.
    if (ChoosesReps() && _isLeaf && (_hit == WhenOneIsFound ? _isFound : _isSeen && !_isFound))
        AddPickPath();
    // A parent ends after its last child. If that child left _isLeaf set, the parent would be
    // added as well.
    _isLeaf = _isFound = _isSeen = _isWhole = false;
    return QRTPickingRender::EndDrawRepresentation(rep, state);
}

/// An element that can't be picked isn't inside or outside, and so its rep is neither as a whole.
int RegionRender::IsPickable(const QRTGraphicAttributeSet& attributes)
{
    _isOfSolid = attributes.GetType() == QRTGraphicAttributeSet::SolidType;
    if (!attributes.IsNotPickable())
        return 1;
    // With WhenNoneIsFound the raised flag bars the path at the end of the rep. With
    // WhenOneIsFound nothing changes, and another element of the same rep may still make it a hit.
    _isFound |= _hit == WhenNoneIsFound;
    return 0;
}

/// It is no hit, whatever it holds.
int RegionRender::RefuseRep()
{
    // Assigned, not or-ed: with WhenOneIsFound this also drops what was found before.
    _isFound = _hit == WhenNoneIsFound;
    return 0;
}

int RegionRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRTRep& rep, QRTGraphicMaterial*)
{
    if (!IsPickable(attributes))
        return 0;
    SetCurrentAttribute(attributes, 1);
    SetCurrentPath(&rep);
    return 1;
}

/// Bounds that lie inside or outside as a whole answer for all that is in them, as long as nothing hides a part of it.
int RegionRender::EnterRep(const QRTGraphicAttributeSet& attributes, const QRTRep& rep, Place place,
                           const QRTMathPointf& center, bool mayBeHidden)
{
    const Place wanted = _wanted == InsidePiece ? Inside : Outside,
                unwanted = _wanted == InsidePiece ? Outside : Inside;
    // With InsidePiece and WhenOneIsFound, bounds outside hold no wanted piece, so Outside is
    // missed. With InsidePiece and WhenNoneIsFound, bounds inside hold wanted pieces that bar the
    // hit, so Inside is missed. This goes for parents too, whose children are then not entered.
    const Place missed = _hit == WhenOneIsFound ? unwanted : wanted; // no hit lies there
    if (place == missed)
        return RefuseRep();
    if (!IsDrawable(attributes, rep, nullptr))
        return 0;
    // Here the bounds can't answer: a parent's say nothing about which of its leaves are hits,
    // crossing ones leave both places open, and a hidden part might change the result.
    if (rep.GetChildren() || place == Crossing || mayBeHidden || !_scissors.empty())
        return 1;
    // The leaf is drawn after all, but with _isWhole set LookAt3D takes a point as seen without
    // testing it against the window or the cuts.
    if (!KnowsByBounds()) {
        _isWhole = place == Inside;
        return 1;
    }
    // These are the values with which EndDrawRepresentation adds the path in either mode; the 0
    // below spares drawing the leaf.
    _isFound = _hit == WhenOneIsFound;
    _isSeen = true;
    SetWhole(center);
    return 0;
}

int RegionRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT3DBoundingSphere& sphere,
                             const QRTRep& rep, QRTGraphicMaterial*)
{
    // An infinite sphere can't lie in the window as a whole, so where a piece outside bars the hit
    // it is refused at once.
    const bool isNothing =
        sphere.IsEmpty() || (sphere.IsInfinite() && _wanted == OutsidePiece && _hit == WhenNoneIsFound);
    if (!_viewport3D || isNothing)
        return RefuseRep();
    if (IsBeyondCut(rep, sphere))
        return RefuseRep();
    const Place place = FindPlace(sphere);
    // Remembered for the primitives of this rep: DrawQRTViz3DEdge and LookAtTriangle3D only take
    // their slower ways through the cuts if it is set.
    _isCutThrough = (IsCut() || HasFilters()) && !IsLeftWhole(sphere);
    if (!EnterRep(attributes, rep, place, sphere.GetCenter(), (IsCut() && place == Outside) || MayBeCut(sphere)))
        return 0;
    const bool isCutByPlanesAlone = _isCutThrough && _scissors.empty() && !MayBeCut(sphere);
    // As _wanted is InsidePiece here, Judge raises both _isSeen and _isFound.
    if (isCutByPlanesAlone && _wanted == InsidePiece && !rep.GetChildren() && HasEdgeBetweenCuts(rep, sphere))
        Judge(true, false);
    return 1;
}

RegionRender::Place RegionRender::FindPlace(const QRT3DBoundingSphere& sphere)
{
    return IsOutside3DViewport(sphere) ? Outside : IsInside3DViewport(sphere) ? Inside : Crossing;
}

int RegionRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT2DBoundingBox& box, const QRTRep& rep)
{
    // Without a viewport of its own the plane is shown in space, and a sphere round the box is
    // judged instead.
    if (!_viewport2D)
        return IsDrawable(attributes, QRT3DBoundingSphere(box), rep, nullptr);
    if (box.IsEmpty())
        return RefuseRep();
    // A box inside counts as Crossing unless KnowsByBounds() holds, so EnterRep never sets
    // _isWhole for it. LookAt2D doesn't read that flag and has to judge the points one by one.
    const bool isInside =
        KnowsByBounds() && IsInside2DViewport(box, GetMMFromModelRatio()) && IsInsideClipped2DViewport(box);
    const Place place = IsOutside2DViewport(box) ? Outside : isInside ? Inside : Crossing;
    return EnterRep(attributes, rep, place, {box.GetCenter().x, box.GetCenter().y, 0}, IsCut() && place == Outside);
}

void RegionRender::TakeStyle(const QRTPickingRender& parent)
{
    // The parent must be a RegionRender too, as the cast doesn't check it. The flags go along so
    // that the nested render carries on where the parent stands, with the same scissors open.
    const auto& other = static_cast<const RegionRender&>(parent);
    _isLeaf = other._isLeaf;
    _isFound = other._isFound;
    _isSeen = other._isSeen;
    _isWhole = other._isWhole;
    _isCutThrough = other._isCutThrough;
    _isOfSolid = other._isOfSolid;
    _fenced = other._fenced;
}

/// A leaf may place a part of itself.
void RegionRender::GiveStyle(QRTPickingRender& parent) const
{
    auto& other = static_cast<RegionRender&>(parent);
    // Or-ed, so that what the parent had found before stays. The other flags describe the rep and
    // are the parent's own already.
    other._isFound |= _isFound;
    other._isSeen |= _isSeen;
}

// --- Pieces ----------------------------------------------------------------------------------------------------------

/// What is hidden isn't inside as a whole; else it doesn't count.
void RegionRender::Judge(bool isInside, bool isHidden)
{
    const bool wantsInside = _wanted == InsidePiece;
    _isSeen |= !isHidden;
    // A hidden piece never raises _isSeen. It raises _isFound only with OutsidePiece and
    // WhenNoneIsFound, where a leaf has to be inside with all it has. A visible piece outside the
    // window raises both flags with OutsidePiece, but only _isSeen with InsidePiece.
    _isFound |= isHidden ? !wantsInside && _hit == WhenNoneIsFound : isInside == wantsInside;
}

bool RegionRender::IsHidden(const QRTMathPointf& point)
{
    return IsRemoved(point) || (!_scissors.empty() && IsOutsideScissorPolygon(point));
}

void RegionRender::LookAt3D(const float* point)
{
    // Null is allowed: Draw3DIndexedLine passes it for an index beyond its vertices.
    if (IsSettled() || !point)
        return;
    if (_isWhole) {
        _isSeen = true;
        return;
    }
    // The window is asked before the cuts and scissors, since HasToldAll may make those tests
    // needless.
    const bool isInside = IsInside3D(point);
    if (HasToldAll(isInside))
        return;
    const bool isHidden = IsCutAway(point) || IsHidden(QRTMathPointf(point));
    Judge(!isHidden && isInside, isHidden);
}

void RegionRender::LookAt2D(const float* point)
{
    if (IsSettled())
        return;
    // The plane is z = 0 in space. The temporary point lives until the call returns, so its Data()
    // stays valid for that long.
    if (!_viewport2D)
        return LookAt3D(QRTMathPointf(point[0], point[1], 0).Data());
    const bool isInside = IsInside2D(point);
    if (HasToldAll(isInside))
        return;
    const bool isHidden =
        IsOutsideClipped2DViewport(point) || (!_scissors.empty() && IsOutsideScissorPolygon({point[0], point[1], 0}));
    Judge(!isHidden && isInside, isHidden);
}

/// Between points outside a line may cross the window; between points inside it may leave what isn't convex.
void RegionRender::LookAtLine3D(const float* a, const float* b)
{
    if (!a || !b)
        return;
    if (!_fenced.empty())
        LookAtFencedPart({QRTMathPoint(QRTMathPointf(a)), QRTMathPoint(QRTMathPointf(b))});
    // LookAtFencedPart has clipped the line already, except where filters made it return at once.
    // It also takes the window for a rectangle, so other regions need the second test.
    if (!IsSettled() && (_fenced.empty() || HasFilters() || !IsConvex()))
        _isFound = IsWantedOn(a, b);
}

bool RegionRender::IsWantedOn(const float* a, const float* b)
{
    if (!_viewport3D)
        return false;
    QRTMathPointf first(a), second(b);
    // The ends are judged elsewhere, by LookAt3D. Between two points inside a convex region
    // nothing can be outside, so without hidden ends to look between only other regions are asked.
    if (_wanted == OutsidePiece)
        return (!IsConvex() && !IsLineInside3D(a, b)) ||
               (LooksBetweenHiddenEnds() && IsSomeOf(first, second, [this](const QRTMathPointf& point) {
                    return !IsInside3D(point.Data()) && !IsCutAway(point.Data()) && !IsHidden(point);
                }));
    // Shortens the line in place to what lies within the planes; if nothing is left there is
    // nothing to find.
    if (!ClipToPlanes(first, second, QRT3DViewport::MostPlanes))
        return false;
    const QRTMathVectorf half = (second - first) * 0.5f;
    // The sphere round the remaining piece has its middle as centre and half its length as radius.
    // If no cut can reach into it and no scissor is open, the piece is visible without asking its
    // pixels.
    const bool isWhole = _scissors.empty() && !MayBeCut({first + half, half.Length(), 0});
    return isWhole || IsSomeOf(first, second, [this](const QRTMathPointf& point) { return !IsHidden(point); });
}

void RegionRender::LookAtLine2D(const float* a, const float* b)
{
    if (IsSettled())
        return;
    if (!_viewport2D)
        return LookAtLine3D(QRTMathPointf(a[0], a[1], 0).Data(), QRTMathPointf(b[0], b[1], 0).Data());
    // Under a clipped view or a scissor the part in the window may be hidden while the rest shows,
    // so meeting the window isn't enough: the line is clipped in pixels first. Its ends are left
    // to the callers, which pass them to LookAt2D before.
    if (QRTMathPoint2Df corners[2];
        !_fenced.empty() || (_viewpoint2D && _viewpoint2D->GetClippedViewport(corners[0], corners[1])))
        LookAtFencedPart({{a[0], a[1], 0}, {b[0], b[1], 0}});
    else if (_wanted == InsidePiece)
        _isFound = MeetsWindow2D(a, b);
    if (_wanted == OutsidePiece && !IsConvex())
        _isFound |= !IsLineInside2D(a, b);
}

/// Asks pixel by pixel.
template <class Test>
bool RegionRender::IsSomeOf(const QRTMathPointf& a, const QRTMathPointf& b, Test test) const
{
    constexpr float MostSteps = 4096;
    const QRTViewpoint* const view = _viewpoint3D ? Get3DViewpoint() : _viewpoint;
    QRTMathPoint2Df first, second;
    view->ComputePixelFromModel(a, first, _width, _height, _pixelsPerMillimetre, _pixelRatio);
    view->ComputePixelFromModel(b, second, _width, _height, _pixelsPerMillimetre, _pixelRatio);
    const float length = (second - first).Length();
    // A line of 10.3 pixels gets 11 + 1 = 12 steps, so 13 points about 0.86 pixels apart on
    // average. A length of 0 still gives one step, which keeps the division below from being by
    // zero. A length that is infinite or not a number fails the comparison and gets MostSteps, so
    // it is never cast.
    const int steps = static_cast<int>(length < MostSteps ? std::ceil(length) + 1 : MostSteps);
    for (int i = 0; i <= steps; ++i)
        if (test(a + (b - a) * (static_cast<float>(i) / static_cast<float>(steps))))
            return true;
    return false;
}

/// An area that holds the whole window has no side in it.
void RegionRender::LookAtTriangle2D(const float* a, const float* b, const float* c)
{
    for (const float* point : {a, b, c})
        LookAt2D(point);
    if (!_fenced.empty())
        LookAtFencedPart({{a[0], a[1], 0}, {b[0], b[1], 0}, {c[0], c[1], 0}});
    LookAtLine2D(a, b);
    LookAtLine2D(b, c);
    LookAtLine2D(c, a);
    // With OutsidePiece the corners have told enough: those of an area round the window lie
    // outside it.
    if (IsSettled() || _wanted != InsidePiece || !_fenced.empty())
        return;
    // No corner and no side fell into the window, so the area either misses it or covers it. The
    // middle of the window tells which.
    if (_viewport2D) {
        if (IsCursorIn(a, b, c))
            LookAt2D(_near.Data());
        return;
    }
    const QRTMathPointf corners[] = {{a[0], a[1], 0}, {b[0], b[1], 0}, {c[0], c[1], 0}};
    const TriangleOnRay triangle(corners[0].Data(), corners[1].Data(), corners[2].Data());
    const float determinant = GetDeterminant(triangle.normal);
    // A determinant of 0 means that the ray runs along the plane of the triangle, where GetDepth
    // would divide by zero. The point that is met goes through LookAt3D, so that cuts and scissors
    // still count.
    if (determinant != 0 && triangle.IsMet(_near, _ray, determinant))
        LookAt3D((_near + _ray * triangle.GetDepth(_near, _ray)).Data());
}

// --- Scissors --------------------------------------------------------------------------------------------------------

void RegionRender::DrawScissor(float* polygon, const QRTGraphicAttributeSet& attributes)
{
    // The base class has to go first: it puts the polygon in pixels on _scissors, whose last entry
    // is read below.
    QRTPickingRender::DrawScissor(polygon, attributes);
    Polygon fence;
    const std::vector<float>& pixels = _scissors.back();
    for (std::size_t i = 0; i < pixels.size(); i += 2)
        fence.emplace_back(pixels[i], pixels[i + 1], 0);
    const QRTSectionTree tree = MakePolygonTree(fence);
    std::vector<Polygon> left;
    // A nested scissor starts from what the one around it has left, so the last entry of _fenced
    // stands for all open ones together. It may be empty; it is still pushed, as EndDrawScissor
    // takes one off again.
    for (const Polygon& piece : _fenced.empty() ? GetClippedView() : _fenced.back())
        tree.Keep(piece, left);
    _fenced.push_back(std::move(left));
}

void RegionRender::EndDrawScissor()
{
    QRTPickingRender::EndDrawScissor();
    if (!_fenced.empty())
        _fenced.pop_back();
}

std::vector<Polygon> RegionRender::GetClippedView() const
{
    constexpr float Far = 1e6f;
    QRTMathPoint2Df a, b;
    if (!_viewpoint2D || !_viewpoint2D->GetClippedViewport(a, b)) {
        // The order of the corners matters, as LookAtFencedPart takes (-side.y, side.x) as the way
        // out. The first side runs from (-1e6, 1e6) to (1e6, 1e6), which gives (0, 2e6), away from
        // the square.
        a = {-Far, Far};
        b = {Far, -Far};
    }
    return {{{a.x, a.y, 0}, {b.x, a.y, 0}, {b.x, b.y, 0}, {a.x, b.y, 0}}};
}

/// Empty: nothing of it is in front of the eye, or cuts leave none.
Polygon RegionRender::GetPixels(Polygon shape) const
{
    if (!_viewport2D && _viewport3D) {
        float *x, *y, *z, *d;
        _viewport3D->GetPlanes(&x, &y, &z, &d);
        constexpr int FirstSide = 2;
        // Clipping comes before the change to pixels, as a point behind the eye has no sensible
        // pixel. The side planes are passed over: the caller clips to the window itself, and with
        // OutsidePiece needs what lies beyond it.
        for (int i = 0; i < _viewport3D->GetNbPlanes(); ++i)
            if (i < FirstSide || i >= QRT3DViewport::FrustumPlanes)
                Clip(shape, {{x[i], y[i], z[i]}, d[i]});
    }
    const QRTViewpoint* const view = _viewpoint3D ? Get3DViewpoint() : _viewpoint;
    for (QRTMathPoint& point : shape) {
        QRTMathPoint2Df pixel;
        view->ComputePixelFromModel(QRTMathPointf(point), pixel, _width, _height, _pixelsPerMillimetre, _pixelRatio);
        point = {pixel.x, pixel.y, 0};
    }
    return shape;
}

/// Judges what is left of a line or a convex area. None of its ends, sides and corners need be in that.
void RegionRender::LookAtFencedPart(const Polygon& shape)
{
    // In space filters can't be told from the clipped outline; LookAtLine3D then asks IsWantedOn
    // instead.
    if (IsSettled() || (!_viewport2D && HasFilters()))
        return;
    constexpr double Hair = 0.01; // of a pixel: areas that only touch a side aren't beyond it
    // With the window at x = 100 and a half width of 20, the right side lies at 120 for
    // InsidePiece and at 120.01 for OutsidePiece.
    const double hairOfFence = shape.size() > 2 ? Hair : 0, hairOfWindow = _wanted == InsidePiece ? 0 : Hair;
    const HalfSpace window[] = {{{1, 0, 0}, -(_window.x + _window.halfWidth + hairOfWindow)},
                                {{-1, 0, 0}, _window.x - _window.halfWidth - hairOfWindow},
                                {{0, 1, 0}, -(_window.y + _window.halfHeight + hairOfWindow)},
                                {{0, -1, 0}, _window.y - _window.halfHeight - hairOfWindow}};
    const Polygon pixels = GetPixels(shape);
    const auto isBeyond = [](const HalfSpace& side) {
        return [&side](const QRTMathPoint& point) { return side.Measure(point) > 0; };
    };
    // A quick answer from the corners: nothing is inside if one side has them all beyond it, and
    // nothing is outside if no side has any beyond it. A shape that passes a corner of the window
    // may escape the first test, and the clipping below decides.
    const bool hasNone =
        _wanted == InsidePiece
            ? std::ranges::any_of(window,
                                  [&](const HalfSpace& side) { return std::ranges::all_of(pixels, isBeyond(side)); })
            : std::ranges::none_of(window,
                                   [&](const HalfSpace& side) { return std::ranges::any_of(pixels, isBeyond(side)); });
    // Otherwise go on even without a hit, since WhenNoneIsFound still has to learn whether
    // anything of the shape is seen.
    if (hasNone && (_isSeen || _hit == WhenOneIsFound))
        return; // it has nothing more to tell
    const std::vector<Polygon> clipped = _fenced.empty() ? GetClippedView() : std::vector<Polygon>();
    for (const Polygon& piece : _fenced.empty() ? clipped : _fenced.back()) {
        Polygon left = pixels;
        for (std::size_t i = 0; i < piece.size() && !left.empty(); ++i) {
            const QRTMathVector side = piece[(i + 1) % piece.size()] - piece[i];
            QRTMathVector outwards(-side.y, side.x, 0);
            outwards.Normalize();
            // The side moves inwards by the hair, so an area that merely touches the fence is
            // clipped to nothing and doesn't count as seen.
            Clip(left, HalfSpace::Behind(piece[i] - outwards * hairOfFence, outwards));
        }
        if (left.empty())
            continue;
        _isSeen = true;
        bool isCut = false;
        // The operator doesn't stop early, so `left` is clipped to each of the four sides even
        // after isCut is true.
        for (const HalfSpace& side : window)
            isCut |= Clip(left, side);
        // Outside is what a side has cut off, or the whole piece if nothing of it is left in the
        // window.
        _isFound |= _wanted == InsidePiece ? !left.empty() : isCut || left.empty();
    }
}

// --- Primitives in space ---------------------------------------------------------------------------------------------

void RegionRender::DrawQRTViz3DFace(QRTViz3DFace* face)
{
    const float* const vertices = _currentVertexBuffer ? _currentVertexBuffer->GetVertices() : nullptr;
    if (IsSettled() || !vertices || !face)
        return;
    const unsigned end = FloatsOfVertex * _currentVertexBuffer->GetNumberOfVertices();
    const WallNormals normals(*face, *_currentVertexBuffer);
    // i, j and k are offsets into the array of floats, not numbers of vertices, and so is `end`. A
    // triangle that reaches beyond the buffer is skipped; the returned true ends the walk.
    ForEachTriangle(*face, [&](unsigned i, unsigned j, unsigned k, int) {
        if (std::max({i, j, k}) < end)
            LookAtTriangle3D(vertices + i, vertices + j, vertices + k, normals.GetOutwards(i, j, k).Data());
        return IsSettled();
    });
    EndSurface();
}

/// Surfaces are judged by their points, and by the lines where they end or bend: one that fills the region has none in it.
void RegionRender::LookAtTriangle3D(const float* a, const float* b, const float* c, const float* outwards)
{
    if (_wanted == InsidePiece && _isSeen && _viewport3D && IsBesideWindow(a, b, c))
        return; // it has nothing more to tell
    const Corners3 corners{QRTMathPointf(a), QRTMathPointf(b), QRTMathPointf(c)};
    Corners3 shown = corners;
    // Must come before the triangle may be dropped below: the border that a cut leaves on it is
    // judged from its true corners.
    if (_isCutThrough)
        LookAtCutOf(a, b, c);
    if (_isCutThrough && _isOfSolid) {
        const TriangleOnRay triangle(a, b, c);
        // The place asked is the middle of the triangle, a + (ab + ac) / 3.
        if (IsGoneWithSolid(triangle, outwards, QRTMathPoint(triangle.a + (triangle.ab + triangle.ac) / 3)))
            return Judge(false, true);
        shown = GetCornersInCut(a, b, c);
    }
    for (const QRTMathPointf& point : shown)
        LookAt3D(point.Data());
    std::uint8_t sides = 0;
    // Bit i stands for the side from corner i to the next one, so sides 0 and 2 give 1 + 4 = 5.
    for (int i = 0; i < 3 && !IsSettled(); ++i)
        if (IsWantedOn(shown[i].Data(), shown[(i + 1) % 3].Data()))
            sides |= static_cast<std::uint8_t>(1 << i);
    // With InsidePiece a side in the window is no find yet: between two triangles in one plane no
    // line shows. It is noted, and EndSurface decides once the neighbours are known.
    if (_wanted == OutsidePiece) { // whatever leaves the region does
        _isFound |= sides != 0;
    } else if (sides != 0) {
        const auto getNumber = [this](const QRTMathPointf& point) { return _surface.points.Find(point); };
        // Numbers go to the true corners, not to the shown ones: GetCornersInCut may give
        // neighbours different points, and their common side would then look like two borders.
        // Triangles and sides must stay in step.
        _surface.triangles.push_back({getNumber(corners[0]), getNumber(corners[1]), getNumber(corners[2])});
        _surface.sides.push_back(sides);
    }
}

/// Where its triangles end or bend it shows a line.
void RegionRender::EndSurface()
{
    // Emptied before the early return, so that the next surface doesn't start with triangles of
    // this one.
    const auto [points, triangles, sides] = std::exchange(_surface, {});
    if (IsSettled() || triangles.empty())
        return;
    constexpr float Bend = 1e-3f;
    const EdgeTable table(points.GetAll(), triangles, 0, sides);
    // For a flat square of two triangles whose diagonal crosses the window, both are noted and
    // their normals agree, so nothing is found. The second normal is asked with the ends swapped,
    // as neighbours run along their common side in opposite ways.
    _isFound = std::ranges::any_of(table.GetEdges(), [&](const EdgeTable::Edge& edge) {
        const auto [from, to] = edge.ends;
        return edge.IsBorder() ||
               (table.GetNormal(edge.triangles[0], from, to) - table.GetNormal(edge.triangles[1], to, from)).Length() >
                   Bend;
    });
}

/// That cuts leave of a line. Where it only touches one nothing is.
std::vector<KeptStretch> RegionRender::FindPieces(const QRTMathPoint& from, const QRTMathPoint& to) const
{
    std::vector<KeptStretch> pieces = CutLine(from, to);
    const double length = (to - from).Length(), least = GetReachOverCuts();
    // The ends of a piece are parts of the line: from 0.2 to 0.25 on a line of length 10 is a
    // piece of 0.5.
    std::erase_if(pieces, [&](const KeptStretch& piece) { return (piece.to - piece.from) * length < least; });
    return pieces;
}

/// Where cuts part a triangle one sees borders, from one of its sides to another.
void RegionRender::LookAtCutOf(const float* a, const float* b, const float* c)
{
    if (IsSettled() || !a || !b || !c)
        return;
    constexpr double Hair = 1e-4; // on the side that is seen
    struct End
    {
        QRTMathPointf point;
        int side;
    };
    std::vector<End> ends;
    const float* const corners[] = {a, b, c};
    for (const int side : {0, 1, 2}) {
        const QRTMathPoint from{QRTMathPointf(corners[side])}, to{QRTMathPointf(corners[(side + 1) % 3])};
        for (const KeptStretch& stretch : FindPieces(from, to)) {
            // The point moves off the cut by 1e-4 of the side, but no further than the middle of
            // the stretch, so its two ends can't pass each other. Of a stretch from 0.25 to 1 just
            // the point at 0.2501 is added, as 1 is a corner and not a cut.
            const double hair = std::min(Hair, (stretch.to - stretch.from) / 2);
            if (stretch.from > 0)
                ends.push_back({QRTMathPointf(from + (to - from) * (stretch.from + hair)), side});
            if (stretch.to < 1)
                ends.push_back({QRTMathPointf(from + (to - from) * (stretch.to - hair)), side});
        }
    }
    for (const End& end : ends) {
        LookAt3D(end.point.Data());
        // Joins ends on different sides, each pair once. A cut through sides 0 and 1 thus gives a
        // single line, and none runs along a side of the triangle.
        for (const End& other : ends)
            if (other.side > end.side)
                LookAtLine3D(end.point.Data(), other.point.Data());
    }
}

void RegionRender::LookAtRoundShape(const QRT3DBoundingGP& shape)
{
    if (!IsSettled())
        ForEachTriangle(shape, [this](const float* a, const float* b, const float* c, int) {
            LookAtTriangle3D(a, b, c);
            return IsSettled();
        });
    // Called even if the shape was skipped or left early, since it also empties _surface.
    EndSurface();
}

void RegionRender::Draw3DCylinder(QRT3DCylinderGP& cylinder, int)
{
    LookAtRoundShape(cylinder);
}

void RegionRender::Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe)
{
    LookAtRoundShape(pipe);
}

template <class GetPoint>
void RegionRender::LookAtPolyline(int count, int kind, GetPoint getPoint)
{
    for (int i = 0; i < count && !IsSettled(); ++i)
        LookAt3D(getPoint(i));
    // Points come first, as they often settle the matter. getPoint may give null, which both
    // LookAt methods pass over.
    if (!IsSettled() && (_wanted == InsidePiece || !IsConvex()))
        ForEachSegment(count, kind, [&](int i, int j, int) {
            LookAtLine3D(getPoint(i), getPoint(j));
            return IsSettled();
        });
}

void RegionRender::DrawQRTViz3DEdge(QRTViz3DEdge* edge)
{
    const float* const vertices = _currentVertexBuffer ? _currentVertexBuffer->GetVertices() : nullptr;
    // FitsInto is asked before any index is used, as getPoint below doesn't check them.
    if (IsSettled() || !vertices || !edge || !edge->FitsInto(*_currentVertexBuffer))
        return;
    QRTViz3DEdgeIndicesIterator indices(*edge);
    indices.SetVerticesIndicesAsPosInArray(1);
    const int count = static_cast<int>(edge->GetSize());
    const auto getPoint = [&](int i) { return vertices + indices.GetIndex(i); };
    if (!_isCutThrough)
        return LookAtPolyline(count, 1, getPoint);
    for (int i = 1; i < count && !IsSettled(); ++i)
        LookAtCutEdge(QRTMathPointf(getPoint(i - 1)), QRTMathPointf(getPoint(i)));
}

/// Piece by piece. One that lies in the plane of a cut goes with its faces.
void RegionRender::LookAtCutEdge(const QRTMathPointf& a, const QRTMathPointf& b)
{
    for (const QRTMathPointf& end : {a, b})
        if (IsCutAway(end.Data()) || IsHidden(end))
            Judge(false, true);
    const QRTMathPoint from(a), to(b);
    std::vector<KeptStretch> stretches = FindPieces(from, to);
    // With no piece left the loop should still run once, so that the line is judged and not just
    // passed over.
    if (stretches.empty())
        stretches.emplace_back();
    for (const KeptStretch& stretch : stretches) {
        const QRTMathPointf ends[] = {QRTMathPointf(from + (to - from) * stretch.from),
                                      QRTMathPointf(from + (to - from) * stretch.to)},
                            middle = ends[0] + (ends[1] - ends[0]) * 0.5f;
        // The middle speaks for its piece: the ends lie on the cuts themselves, where rounding
        // could decide either way.
        if (IsCutAway(middle.Data()) || IsHidden(middle) || IsGoneWithFaces(middle))
            Judge(false, true);
        else
            LookAtPolyline(2, 1, [&](int i) { return ends[i].Data(); });
    }
}

void RegionRender::Draw3DIndexedLine(QRT3DIndexedLineGP& line)
{
    float* vertices = nullptr;
    unsigned vertexCount = 0;
    line.GetVertices(vertices, vertexCount);
    const QRT3DIndexedLineGPIterator indices(line);
    // An index beyond the vertices gives null, so that point and its two segments drop out while
    // the rest of the line is still judged.
    if (vertices)
        LookAtPolyline(static_cast<int>(indices.GetNbIndices()), line.GetLineType(), [&](int i) -> const float* {
            const unsigned vertex = indices.GetIndex(i);
            return vertex < vertexCount ? vertices + FloatsOfVertex * vertex : nullptr;
        });
}

void RegionRender::ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag)
{
    if (points)
        LookAtPolyline(count, kind, [=](int i) { return points + 3 * i; });
}

void RegionRender::DrawDynamicGP(QRTDynamicGP& primitive)
{
    QRTPickingRender::DrawDynamicGP(primitive);
    // The triangles of the primitive arrive one at a time through ImmediateDrawTriangle, which
    // can't know the last of them. The surface is therefore closed here, after the base class is
    // done.
    EndSurface();
}

void RegionRender::DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive)
{
    QRTPickingRender::DrawQRTVizDynamicPrimitive(primitive);
    EndSurface();
}

void RegionRender::ImmediateDrawTriangle(float* a, float* b, float* c)
{
    if (!IsSettled() && a && b && c)
        LookAtTriangle3D(a, b, c);
}

void RegionRender::ImmediateDraw3DMarker(const float* points, int count, QRTSymbolType)
{
    for (int i = 0; points && i < count; ++i)
        LookAt3D(points + 3 * i);
}

// --- Primitives in a plane -------------------------------------------------------------------------------------------

void RegionRender::ImmediateDraw2DMarker(const float* points, int count, QRTSymbolType)
{
    for (int i = 0; points && i < count; ++i)
        LookAt2D(points + 2 * i);
}

void RegionRender::ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag)
{
    // LookAtLine2D doesn't judge the ends of a line, so the points have to be passed on their own.
    for (int i = 0; points && i < count; ++i)
        LookAt2D(points + 2 * i);
    if (points && !IsSettled())
        ForEachSegment(count, kind, [&](int i, int j, int) {
            LookAtLine2D(points + 2 * i, points + 2 * j);
            return IsSettled();
        });
}

void RegionRender::ImmediateDraw2DPolygon(const float* points, int count, int fill, int groups, const int* types,
                                          const int* sizes, const int* indices, TessFlag flag)
{
    if (!points || IsSettled())
        return;
    // An unfilled polygon without groups is just its outline, so the window may lie within it
    // without touching anything.
    if (!fill && (groups <= 0 || !types))
        return ImmediateDraw2DLine(points, count, 2, flag);
    ForEachTriangleOfPolygon(count, groups, types, sizes, indices, [&](int a, int b, int c) {
        LookAtTriangle2D(points + 2 * a, points + 2 * b, points + 2 * c);
        return IsSettled();
    });
}

void RegionRender::ImmediateDraw2DQuadStrip(const float* points, int count, const float*, const unsigned char&)
{
    // Three points in a row make a triangle: four points give 0, 1, 2 and 1, 2, 3, which together
    // cover one quad.
    for (int i = 2; points && i < count && !IsSettled(); ++i)
        LookAtTriangle2D(points + 2 * (i - 2), points + 2 * (i - 1), points + 2 * i);
}

// --- Texts and pictures ----------------------------------------------------------------------------------------------

void RegionRender::LookAtArea(const std::optional<Corners>& corners)
{
    if (!corners || IsSettled())
        return;
    const Corners& c = *corners;
    // Split along the diagonal from corner 0 to corner 2, so that an area round the whole window
    // is found too.
    if (_viewport2D) { // as two triangles
        LookAtTriangle2D(c[0].Data(), c[1].Data(), c[2].Data());
        LookAtTriangle2D(c[0].Data(), c[2].Data(), c[3].Data());
        return;
    }
    if (!_fenced.empty())
        LookAtFencedPart(Polygon(c.begin(), c.end()));
    for (std::size_t i = 0; i < c.size(); ++i) {
        LookAt3D(c[i].Data());
        LookAtLine3D(c[i].Data(), c[(i + 1) % c.size()].Data());
    }
}

void RegionRender::NoteGone()
{
    // A part that isn't shown counts as hidden: it bars a leaf that has to be inside as a whole,
    // and changes nothing otherwise.
    if (!IsSettled())
        Judge(false, true);
}

void RegionRender::Draw2DGeometricText(QRT2DGeometricTextGP& text)
{
    float c[8];
    text.GetBoundingBox(c);
    // The box comes as four corners of two floats each, in order round it, so c + 4 is the corner
    // opposite to c.
    LookAtTriangle2D(c, c + 2, c + 4);
    LookAtTriangle2D(c, c + 4, c + 6);
}

void RegionRender::ImmediateDraw2DAnnotationText(const float* point, const QRTUnicodeString& text,
                                                 QRTAnchorPoint anchor, float size, int flag,
                                                 const QRTGraphicAttributeSet* textAttributes,
                                                 const QRTGraphicAttributeSet* frameAttributes)
{
    if (_viewport2D)
        LookAtArea(FindText2D(point, text, anchor, size));
    else
        QRTPickingRender::ImmediateDraw2DAnnotationText(point, text, anchor, size, flag, textAttributes,
                                                        frameAttributes);
}

void RegionRender::ImmediateDraw2DImagePixel(const float* point, const QRTPixelImage* image, int alphaMode, int dx,
                                             int dy)
{
    if (_viewport2D)
        LookAtArea(FindImage2D(point, image, dx, dy));
    else
        QRTPickingRender::ImmediateDraw2DImagePixel(point, image, alphaMode, dx, dy);
}

} // namespace QRTInternal
