/*
 * Lets clicks hit the faces that close a solid where it is cut, and tells whether drawn triangles,
 * corners and edges near a cut are gone. FindOpenings notes where the line of sight comes out of
 * what is cut away, FindCutOf and the AddWallsOf overloads hand the walls of each solid to
 * _cutFaces, and AddCutFaces turns the faces found there into hits. FindCutOf has to run for a rep
 * before its elements are added, since it sets _isParted, which AddWallsOf reads. The tests for
 * gone places share CutLine, which works in the frame of _path.
 */
#include "clipping/BeyondCut.h"
#include "clipping/KeptStretch.h"
#include "clipping/QRTVisFiltersStack.h"
#include "clipping/l_QRTVisFilter.h"
#include "foundation/QRTLeafContent.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "geometry/TurnNormal.h"
#include "looks/QRTDisplayListEntry.h"
#include "picking/BestHits.h"
#include "picking/CutFaces.h"
#include "picking/QRTPickPathList.h"
#include "picking/QRTPickingRender.h"
#include "picking/RayTest.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/SolidWalls.h"
#include "primitives3d/WallNormals.h"
#include "primitives3d/compact/FaceBoxes.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <span>

using namespace QRTInternal;

// The faces that solids get where they are cut. No surface lies there, so the walls of the solids tell.

namespace {

/// From a place on its border into the triangle, by no more than this.
QRTMathPointf MoveInto(const TriangleOnRay& triangle, const QRTMathPointf& place, float distance)
{
    // The way leads to the middle of the triangle, so a place on its border moves off its sides
    // and corners alike.
    const QRTMathVectorf way = triangle.a + (triangle.ab + triangle.ac) / 3 - place;
    const float length = way.Length();
    // Stops at the middle at the latest: with a distance of 2 and a way of 8 it goes a quarter of
    // it, with a way of 1 it goes all of it. A way of no length is not divided by.
    return place + way * (length > distance ? distance / length : 1);
}

/// The point lies on it, or so near.
bool IsNear(const TriangleOnRay& triangle, const QRTMathPointf& point, float distance)
{
    const QRTMathVectorf& normal = triangle.normal;
    // The normal isn't of unit length. Both tests below multiply the distance by its length
    // instead of dividing, and a triangle without area is near to nothing.
    const float area = normal.Length();
    if (!(area > 0) || std::abs((point - triangle.a) * normal) > distance * area)
        return false;
    const QRTMathPointf corners[] = {triangle.a, triangle.c, triangle.b, triangle.a}; // as the normal tells
    for (int i = 0; i < 3; ++i) {
        const QRTMathVectorf side = corners[i + 1] - corners[i];
        // The product is the height over the side times the lengths of side and normal, so the
        // bound carries both. Each side is tested as an endless line: beyond a sharp corner,
        // points a little farther than the distance still pass.
        if ((side ^ (point - corners[i])) * normal < -distance * side.Length() * area)
            return false;
    }
    return true;
}

/// Of a line in its plane.
bool HoldsSome(const SolidCut& cut, const QRTMathPoint& from, const QRTMathPoint& to)
{
    // Whether the line through a and b has p and q on different sides. Two lines cross if this
    // holds both ways round, as it is asked below.
    const auto parts = [&](const QRTMathPoint& a, const QRTMathPoint& b, const QRTMathPoint& p, const QRTMathPoint& q) {
        const auto isLeft = [&](const QRTMathPoint& point) { return ((b - a) ^ (point - a)) * cut.outwards > 0; };
        return isLeft(p) != isLeft(q);
    };
    bool isMet = false;
    cut.contours.closed.ForEach([&](std::span<const QRTMathPointf> contour) {
        for (std::size_t i = 0; i < contour.size() && !isMet; ++i) {
            const auto get = [&](std::size_t k) { return cut.origin + QRTMathVector(QRTMathPoint(contour[k])); };
            const QRTMathPoint start = get(i), end = get((i + 1) % contour.size());
            isMet = parts(from, to, start, end) && parts(start, end, from, to);
        }
    });
    // If no contour is crossed, both ends lie alike and the first one tells for the whole line. A
    // crossing tells that some of it is inside even where both ends are outside, but it doesn't
    // count for a cut that is touched.
    return cut.Holds(from) || (isMet && !cut.isTouched);
}

constexpr float DepthWithin = 4; // of the reach over cuts: there cuts tell on which side something lies

} // namespace

// The counts are taken before the base class pushes the filter, since only a comparison with them
// tells whether this filter brought planes or letters that cut. If it brought planes, its letters
// needn't be asked. Each BeginFilter has its EndFilter in PopFilter.
void QRTPickingRender::PushFilter(QRTVisFilter* filter)
{
    _child.reset();
    const std::size_t planes = _cuts.size();
    const int letters = _filters ? _filters->GetLetters().Size() : 0;
    QRTRepRender::PushFilter(filter);
    _cutFaces->BeginFilter(_cuts.size() > planes || CutsSight(letters));
}

void QRTPickingRender::PopFilter(QRTVisFilter* filter)
{
    _child.reset();
    _cutFaces->EndFilter();
    QRTRepRender::PopFilter(filter);
}

/// What the open cuts leave of a line in this frame.
std::vector<KeptStretch> QRTPickingRender::CutLine(const QRTMathPoint& a, const QRTMathPoint& b) const
{
    // Starts with a single stretch, which each plane and letter can only narrow. If nothing cuts,
    // it is returned as it is.
    std::vector<KeptStretch> kept(1);
    const auto cut = [&](const Cut& planes) {
        for (const Plane& plane : planes) {
            const double length = plane.normal.Length();
            if (!(length > 0))
                continue;
            const QRTMathVector outwards = -QRTMathVector(plane.normal) / length;
            // The normal of a plane points to what is kept. AddClippingPlanes has moved the plane
            // outwards by its margin, and this takes the margin back, so that the line ends at the
            // cut itself and not a little beyond it.
            const HalfSpace space =
                HalfSpace::Behind(QRTMathPoint(plane.point) - outwards * double{plane.margin}, outwards);
            // Planes are kept in the world, while a and b are in the frame of _path, so the
            // half-space is carried there first.
            std::vector<KeptStretch> byPlane =
                GetKeptStretches(a, b, {{space.CarryBack(_path.GetMatrix())}}, plane.margin);
            // FindOpenings reads the start of a stretch and skips those without this flag.
            for (KeptStretch& stretch : byPlane)
                stretch.closesSolids = stretch.IsEntry();
            kept = GetCommonStretches(kept, byPlane);
        }
    };
    cut(_supportCut);
    std::ranges::for_each(_cuts, cut);
    std::vector<KeptStretch> byFilter;
    // A letter that returns false has no say about this line, and what is kept so far stays.
    if (HasFilters())
        for (const l_QRTVisFilter* const letter : _filters->GetLetters())
            if (letter->CutLine(a, b, *this, byFilter))
                kept = GetCommonStretches(kept, byFilter);
    return kept;
}

/// Some letter does, from this one on.
bool QRTPickingRender::CutsSight(int firstLetter) const
{
    // With three letters before the push, firstLetter is 3: a size of 3 means that none was added,
    // and the older ones are not asked again.
    if (!_filters || !_viewport3D || _filters->GetLetters().Size() <= firstLetter)
        return false;
    QRT4x4Matrix inverse;
    _path.GetMatrix().GetInvertedMatrix(inverse);
    const QRTMathPoint from(inverse * _cutFaces->line.from), to(inverse * _cutFaces->line.to);
    const ::list<l_QRTVisFilter>& letters = _filters->GetLetters();
    std::vector<KeptStretch> kept;
    // Only the answer matters here. The stretches are thrown away, and FindOpenings gets them
    // again through CutLine.
    return std::any_of(letters.begin() + firstLetter, letters.end(),
                       [&](const l_QRTVisFilter* letter) { return letter->CutLine(from, to, *this, kept); });
}

/// Where the line of sight comes out of what the open cuts take away, or also goes into it. Clicks find surfaces that lie a little
/// before a cut. Half of that counts here, so that none is left to neither.
void QRTPickingRender::FindOpenings()
{
    constexpr double Rounding = 3e-7; // of points in the frames of solids
    QRT4x4Matrix inverse;
    _path.GetMatrix().GetInvertedMatrix(inverse);
    const QRTMathPoint from(inverse * _cutFaces->line.from), to(inverse * _cutFaces->line.to);
    std::vector<CutFaces::Opening> openings;
    const auto add = [&](const std::vector<KeptStretch>& kept, bool isFarSide) {
        for (const KeptStretch& stretch : kept) {
            if (!stretch.closesSolids)
                continue;
            // On the way back fractions count from the far end: a stretch that starts at 0.3 there
            // lies at 0.7 of the line as seen from the eye.
            const double depth = isFarSide ? 1 - stretch.from : stretch.from;
            // Openings are kept in the world, because solids with other matrices are compared with
            // them.
            const QRTMathVectorf outwards = TurnBack(QRTMathVectorf(stretch.outwards), inverse);
            openings.push_back({depth, FindDepthOfCut(depth, QRTMathVector(outwards)), stretch.rounding / 2 + Rounding,
                                outwards, isFarSide});
        }
    };
    add(CutLine(from, to), false);
    // With its ends swapped, the line enters what is kept where it left it on the way there. So
    // one rule for starts of stretches finds both sides.
    if (FindsFarSides())
        add(CutLine(to, from), true); // there it comes out on its way back
    _cutFaces->SetOpenings(openings);
}

/// Of the rep that is visited, or of an element.
template <class Add>
void QRTPickingRender::AddWalls(bool isGlass, bool areFaces, Add add)
{
    // The hit is made in a function, so that it is built only when _cutFaces asks for it. It takes
    // the matrix and the way of this moment, which have changed by the time AddCutFaces runs.
    _cutFaces->AddWalls(add, isGlass, [&] {
        auto hit = QRTMake<QRTPickPath>(_path);
        hit->SetZBuffer(1);
        hit->SetPriority(GetPriority(OtherHit));
        hit->SetDimension(DimensionOfSurface);
        hit->SetId(0);
        // Walls that come from an element and not from faces are told apart by the element, so its
        // data go into the hit.
        if (!areFaces)
            LoadElements(*hit);
        return CutFaces::Solid{hit, _way.reps, areFaces};
    });
}

/// Only what reaches over a cut is closed there.
void QRTPickingRender::FindCutOf(const QRTRep& rep, const QRT3DBoundingSphere* sphere)
{
    // Cleared before the first return, so that elements of a rep that isn't cut add no walls
    // through AddWallsOf.
    _isParted = false;
    if (!_viewport3D || !_cutFaces->IsInCut())
        return;
    if (!_cutFaces->KnowsOpenings())
        FindOpenings();
    // Stands before the next return, since the solid before this one has to end even if this one
    // has nothing to close.
    _cutFaces->EndSolid();
    if (!_cutFaces->HasOpenings() || (sphere && IsLeftWhole(*sphere)))
        return;
    const SolidTurn turn = GetSolidTurn(rep);
    _cutFaces->BeginSolid(turn, _path.GetMatrix(), sphere ? *sphere : QRT3DBoundingSphere());
    // An open solid has no inside that a cut could show, so no walls are collected for it.
    if (turn.isOpen || !_isEnabled)
        return;
    QRTLeafContent content;
    if (!rep.GetLeafContent(content))
        GetHeldFaces(rep, content);
    // Also true if there are no pieces at all. Then the walls come one at a time while the rep is
    // drawn, through AddWallsOf.
    _isParted = std::ranges::none_of(content.pieces, IsWall); // those that are drawn tell
    if (_isParted)
        return;
    // Opacity lent from above decides for the whole solid. Without it, one transparent wall is
    // enough to make the cut face glass.
    const bool isGlass = _lentOpacity.depth > 0 ? _lentOpacity.isGlass
                                                : std::ranges::any_of(content.pieces, [](const QRTLeafPiece& piece) {
                                                      return IsWall(piece) && piece.look.IsTransparent();
                                                  });
    AddWalls(isGlass, true, [&](SolidCutter& cutter) { cutter.Add(content.pieces); });
}

/// By planes and filters.
bool QRTPickingRender::IsLeftWhole(const QRT3DBoundingSphere& sphere) const
{
    // When in doubt the answer is no, which costs callers a closer test but loses nothing. Spheres
    // with an infinite part or a size in millimetres can't be compared with planes here.
    if (!sphere.HasFinitePart() || sphere.HasInfinitePart() || sphere.GetRadiusMM() > 0 || MayBeCut(sphere))
        return false;
    float *x, *y, *z, *d;
    _viewport3D->GetPlanes(&x, &y, &z, &d);
    const QRTMathPointf& center = sphere.GetCenter();
    // UpdateCuts puts the planes of cuts last in the viewport, so the last _cutPlanes of them are
    // tested. They have unit normals in this frame and are negative on the kept side: with a
    // radius of 2, a centre at -3 is left whole and one at -1 is not.
    for (int i = std::max(_viewport3D->GetNbPlanes() - _cutPlanes, 0); i < _viewport3D->GetNbPlanes(); ++i)
        if (x[i] * center.x + y[i] * center.y + z[i] * center.z + d[i] > -sphere.GetRadius())
            return false;
    return true;
}

/// At the target. Far from the origin places are coarser.
float QRTPickingRender::GetPickedPixel() const
{
    if (!_worldViewpoint)
        return QRTRepRender::GetPickedPixel();
    constexpr float Rounding = 1e-5f;
    const float pixel = _worldViewpoint->GetFocusDistance() * _scaleFactor,
                finest = Rounding * QRTMathVectorf(_worldViewpoint->GetOrigin()).Length();
    // An eye 10000 from the origin gives at least 0.1, whatever the zoom. The division takes the
    // length from the world into the frame of _path.
    return std::max(pixel, finest) / _path.GetMatrix().GetLargestScaling();
}

/// So far clicks find what lies over the plane of a cut, in the frame of the part or of the cut.
float QRTPickingRender::GetReachOverCuts() const
{
    constexpr float OverPlane = 0.006f;
    const float pixel = GetPickedPixel(), scaling = _path.GetMatrix().GetLargestScaling();
    // The reach is found once with the pixel of this frame and once with that of the world, and
    // the second is brought back: at a scaling of 10, a reach of 0.5 in the world is 0.05 here.
    // The larger one counts.
    return static_cast<float>(
        std::max(GetReachOverCut(OverPlane, pixel), GetReachOverCut(OverPlane, pixel * scaling) / scaling));
}

/// As in pictures. What is no solid is seen there from both sides.
bool QRTPickingRender::IsGoneWithSolid(const TriangleOnRay& triangle, const float* outwards) const
{
    if (_currentAttribute.GetType() != QRTGraphicAttributeSet::SolidType)
        return false;
    const QRTMathPoint near(_near);
    const QRTMathVector ray(_ray), normal(triangle.normal);
    // The part of the ray at which it meets the plane of the triangle. That place is then tested
    // like any other.
    const double depth = normal * (QRTMathPoint(triangle.a) - near) / (normal * ray);
    return IsGoneWithSolid(triangle, outwards, near + ray * depth);
}

// Tells whether the solid right behind a face is cut away while the room before it is kept. Then
// the face lies in the plane of the cut and goes with its solid.
bool QRTPickingRender::IsGoneWithSolid(const TriangleOnRay& triangle, const float* outwards,
                                       const QRTMathPoint& place) const
{
    const float reach = GetReachOverCuts();
    const QRTMathVector turned = -QRTMathVector(triangle.normal);
    const double area = turned.Length();
    if (!(area > 0) || !_worldViewpoint || _way.reps.empty() || IsLeftWhole({QRTMathPointf(place), reach, 0}))
        return false;
    const SolidTurn turn = GetSolidTurn(*_way.reps.back());
    // The normal of the wall points against the order of its corners.
    const bool contradicts = outwards && !turn.ignoresNormals && turned * QRTMathVector(QRTMathVectorf(outwards)) < 0;
    // Two reasons to turn cancel out: a solid that is turned inwards and whose normals contradict
    // keeps the direction, and so does one with neither. With just one of them it is reversed.
    const QRTMathVector out = turned * ((turn.isInwards == contradicts ? 1 : -1) / area);
    constexpr float OfWay = 8e-6f; // to the eye, as in pictures
    const QRT4x4Matrix& toWorld = _path.GetMatrix();
    const float way = (toWorld * QRTMathPointf(place)).DistanceTo(_worldViewpoint->GetOrigin());
    // The step inwards grows with the distance to the eye: from 1000 away it is 0.008 in the
    // world.
    const QRTMathPoint within = place - out * (OfWay * way / toWorld.GetLargestScaling());
    const std::vector<KeptStretch> kept = CutLine(place + out * reach, within);
    // The line runs from outside the face to just within. Its start has to be kept and its end cut
    // off. If nothing of it is kept, the answer is no, as then the cut doesn't lie between them.
    return !kept.empty() && kept.front().from == 0 && kept.back().to < 1;
}

/// Where a corner lies in the plane of a cut that takes the triangle, a place beside it that is gone.
QRTPickingRender::Corners3 QRTPickingRender::GetCornersInCut(const float* a, const float* b, const float* c)
{
    const TriangleOnRay triangle(a, b, c);
    Corners3 corners{triangle.a, triangle.b, triangle.c};
    const float reach = GetReachOverCuts();
    for (QRTMathPointf& corner : corners) {
        if (IsLeftWhole({corner, reach, 0}))
            continue;
        const QRTMathPointf within = MoveInto(triangle, corner, DepthWithin * reach);
        if (IsCutAway(within.Data()) || IsRemoved(within))
            corner = within;
    }
    return corners;
}

/// A cut leaves none of the faces that meet there. Asked by edges, which may lie in its plane.
bool QRTPickingRender::IsGoneWithFaces(const QRTMathPointf& point)
{
    const float reach = GetReachOverCuts();
    QRTLeafContent content;
    // Without faces to ask, an edge isn't gone.
    if (_way.reps.empty() || IsLeftWhole({point, reach, 0}) ||
        !(_way.reps.back()->GetLeafContent(content) || GetHeldFaces(*_way.reps.back(), content)))
        return false;
    bool isOnFace = false;
    for (const QRTLeafPiece& piece : content.pieces) {
        if (piece.opcode != QRTDrawFace3D)
            continue;
        auto& surface = *static_cast<QRT3DFaceGP*>(const_cast<void*>(piece.primitive));
        int created;
        auto* const face = static_cast<QRTViz3DFace*>(surface.GetVizPrimitive(created));
        const QRTVizVertexBuffer* const buffer = surface.GetVertexBuffer();
        const float* const vertices = buffer ? buffer->GetVertices() : nullptr;
        if (!face || !vertices)
            continue;
        const bool isSheet = piece.look.GetType() == QRTGraphicAttributeSet::SurfaceType;
        // Indices count floats and not vertices, so the bound is in floats too.
        const unsigned end = FloatsOfVertex * buffer->GetNumberOfVertices();
        const WallNormals normals(*face, *buffer);
        // True for a triangle at the point of which something is left. One such triangle keeps the
        // edge.
        const auto isLeft = [&](unsigned i, unsigned j, unsigned k, int) {
            if (std::max({i, j, k}) >= end)
                return false;
            const TriangleOnRay triangle(vertices + i, vertices + j, vertices + k);
            if (!IsNear(triangle, point, reach))
                return false;
            // Set before it is known whether the triangle is gone: a point near no face at all
            // must not be taken for one whose faces are all gone.
            isOnFace = true;
            const QRTMathPointf within = MoveInto(triangle, point, DepthWithin * reach);
            // A sheet has no inside that could go with a cut, so the third test is for walls of
            // solids.
            return !IsCutAway(within.Data()) && !IsRemoved(within) &&
                   (isSheet || !IsGoneWithSolid(triangle, normals.GetOutwards(i, j, k).Data(), QRTMathPoint(within)));
        };
        // Boxes save the walk through all triangles. Until they are ready each one is asked, and
        // IsNear sorts out those far away.
        const FaceBoxes* const boxes = FaceBoxes::Get(*face, *buffer);
        if (WithTriangleLists(*face, [&](const auto& lists) {
                return boxes && boxes->IsReady() ? boxes->ForEachAround(lists, point, reach, isLeft)
                                                 : lists.ForEach(isLeft);
            }))
            return false;
    }
    return isOnFace;
}

/// Where two planes meet within a solid, the faces that close it have an edge, which no wall tells.
bool QRTPickingRender::HasEdgeBetweenCuts(const QRTRep& rep, const QRT3DBoundingSphere& sphere) const
{
    // One plane alone makes no edge.
    if (_cutPlanes < 2 || !sphere.HasFinitePart() || sphere.HasInfinitePart() || sphere.GetRadiusMM() > 0)
        return false;
    const QRTMathPoint center(sphere.GetCenter());
    const double radius = sphere.GetRadius();
    std::vector<HalfSpace> planes; // that pass through the sphere
    const auto add = [&](const Plane& plane) {
        const QRTMathVector outwards = -QRTMathVector(plane.normal);
        const double length = outwards.Length();
        if (!(length > 0))
            return;
        const QRTMathPoint onPlane = QRTMathPoint(plane.point) - outwards * (plane.margin / length);
        HalfSpace kept = HalfSpace::Behind(onPlane, outwards).CarryBack(_path.GetMatrix());
        const double scale = kept.outwards.Length();
        // A matrix that scales changes the length of the normal. At unit length, Measure gives a
        // distance that can be compared with the radius.
        kept = {kept.outwards / scale, kept.offset / scale};
        if (std::abs(kept.Measure(center)) < radius)
            planes.push_back(kept);
    };
    std::ranges::for_each(_supportCut, add);
    for (const Cut& cut : _cuts)
        std::ranges::for_each(cut, add);

    const auto isWithin = [&](const HalfSpace& plane, const HalfSpace& other) {
        constexpr double Parallel = 1e-6;
        const QRTMathVector along = plane.outwards ^ other.outwards;
        // For unit normals this is the squared sine of the angle between the planes. Below 1e-6,
        // which is about 0.06 degrees, they count as parallel and the division further down would
        // blow up.
        const double squared = along.SquaredLength();
        if (squared < Parallel)
            return false;
        // From the centre to the nearest place on the line where both planes meet. Planes at right
        // angles that are 3 and 4 away give a length of 5. In a sphere of radius 13 the rest is
        // 169 - 25 = 144, so the edge reaches 12 to each side.
        const QRTMathVector toEdge =
            ((along ^ other.outwards) * plane.Measure(center) + (plane.outwards ^ along) * other.Measure(center)) /
            squared;
        const double rest = radius * radius - toEdge.SquaredLength();
        if (rest <= 0)
            return false;
        const QRTMathVector half = along * std::sqrt(rest / squared);
        QRTMathPointf from(center + toEdge - half), to(center + toEdge + half);
        if (!ClipToPlanes(from, to, QRT3DViewport::MostPlanes))
            return false;
        // The content is read only now, as most pairs are expected to fail the cheaper tests on
        // the sphere and the planes.
        QRTLeafContent content;
        const SolidTurn turn = GetSolidTurn(rep);
        if (turn.isOpen || !(rep.GetLeafContent(content) || GetHeldFaces(rep, content)))
            return false;
        SolidCutter cutter;
        // Cutting by one of the two planes is enough: the edge lies in both, so it is inside the
        // solid if the face in this plane holds some of it.
        cutter.Begin(plane, center, radius, turn);
        cutter.Add(content.pieces);
        SolidCut cut;
        cutter.Finish(cut);
        return HoldsSome(cut, QRTMathPoint(from), QRTMathPoint(to));
    };
    for (std::size_t i = 0; i < planes.size(); ++i)
        for (std::size_t k = 0; k < i; ++k)
            if (isWithin(planes[i], planes[k]))
                return true;
    return false;
}

// True while walls have to be added one at a time, for elements drawn as solids.
bool QRTPickingRender::IsClosedAtCut() const
{
    return _isParted && _currentAttribute.GetType() == QRTGraphicAttributeSet::SolidType;
}

void QRTPickingRender::AddWallsOf(QRTViz3DFace& face)
{
    if (const QRTVizVertexBuffer* const buffer = _currentVertexBuffer; buffer && IsClosedAtCut())
        AddWalls(IsSeenThrough(), true, [&](SolidCutter& cutter) { cutter.Add(face, *buffer); });
}

// Not marked as made of faces, so that AddWalls loads the element into the hit and AddCutFaces may
// drop the wall behind even if it is glass.
void QRTPickingRender::AddWallsOf(QRT3DBoundingGP& shape)
{
    if (IsClosedAtCut())
        AddWalls(IsSeenThrough(), false, [&](SolidCutter& cutter) { cutter.Add(shape); });
}

/// The line that found the cut runs beside the ray.
double QRTPickingRender::FindDepthOfCut(double onLine, const QRTMathVector& outwards) const
{
    constexpr double Edgeways = 1e-3; // there both may meet it far apart
    const QRTMathPoint from(_cutFaces->line.from), near(_cutFaces->ray.from);
    const QRTMathVector ray = QRTMathPoint(_cutFaces->ray.to) - near,
                        toCut = from + (QRTMathPoint(_cutFaces->line.to) - from) * onLine - near;
    const double slope = outwards * ray;
    // Moves the depth from the line to the ray, by the plane through the place found: if the ray
    // goes 100 along the normal and the plane is 40 away, the depth is 0.4. Where the ray runs
    // almost within the plane, the depth on the line is kept.
    return std::abs(slope) > Edgeways * outwards.Length() * ray.Length() ? outwards * toCut / slope : onLine;
}

/// In the frames of the solids that they close.
void QRTPickingRender::AddCutFaces()
{
    for (const CutFaces::Face& face : _cutFaces->TakeFaces()) {
        const auto held = QRTMake<QRTPickPath>(*face.solid.hit); // several cuts may end at the same wall
        QRTPickPath& hit = *held;
        QRT4x4Matrix inverse;
        hit.GetMatrix().GetInvertedMatrix(inverse);
        const QRTMathDirectionf normal(TurnBack(face.opening.outwards, hit.GetMatrix()));
        const double depth = face.opening.depthOnRay;
        const QRTMathPoint near(_whole.near);
        // The depth counts along the whole ray, not along what cuts leave of it, as CorrectDepth
        // does for other hits.
        hit.SetIntersection(inverse * QRTMathPointf(near + (QRTMathPoint(_whole.far) - near) * depth));
        hit.SetDirection(normal);
        hit.SetDeep(static_cast<float>(depth));
        // When the list is full, a cut face gets in only if a worse hit makes room for it.
        if (_list.GetPathCount() >= _list.GetMaxPickLimit() && !_bestHits->MakeRoomFor(hit))
            continue;
        // This reference stays with the hit after held has gone at the end of the round.
        hit.AddRef();
        _bestHits->Add(hit, face.solid.way);
        // Through a cut face of glass the wall behind it is seen, so it stays among the hits.
        const bool showsItsWall = face.solid.isOfFaces && hit.IsSeenThrough();
        if (HasOneHitForEachFace() && !showsItsWall)
            _bestHits->DropWallBehind(hit);
    }
}
