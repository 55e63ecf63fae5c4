/*
 * Keeps the planes, sections and scissors that are in force, and answers whether points, spheres
 * or pixels are cut away by them. Clipping planes are stacked in the world, and UpdateCuts brings
 * them into the frame of _path, shortens the ray by them and puts them behind the planes of the
 * window in _viewport3D. The tests tell both kinds apart by _cutPlanes, so that count has to match
 * what was appended. Scissors are stacked as polygons in pixels, and a pixel has to lie within
 * each of them.
 */
#include "clipping/BeyondCut.h"
#include "clipping/PolygonCuts.h"
#include "clipping/QRTVisClippingPlanes.h"
#include "clipping/QRTVisFiltersStack.h"
#include "clipping/l_QRTVisClippingSectionsFilter.h"
#include "clipping/sections/QRTVisPolyhedronVertex.h"
#include "clipping/sections/QRTVisTetrahedron.h"
#include "geometry/QRT2DBoundingBox.h"
#include "geometry/TurnNormal.h"
#include "mathematics/QRTMathBox.h"
#include "picking/PolygonTests.h"
#include "picking/QRTClipSegmentByPlanes.h"
#include "picking/QRTPickingRender.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>

using namespace QRTInternal;

// Planes, sections and scissors: what they cut away is not picked.

// --- Planes ----------------------------------------------------------------------------------------------------------

/// Those of the support cut also what is drawn on top of everything. The ray ends where the first plane cuts it.
void QRTPickingRender::UpdateCuts()
{
    // Starts again from the whole ray, since a ray that was shortened can't be made longer when a
    // cut is removed.
    _near = _whole.near;
    _far = _whole.far;
    _ray = _far - _near;
    if (!_viewport3D)
        return;
    if (_cutPlanes) {
        // Takes off as many planes as the last call appended, so it has to happen before the count
        // is set to zero.
        constexpr float None[QRT3DViewport::MostPlanes] = {};
        *_viewport3D -= QRT3DViewport(_cutPlanes, None, None, None, None);
    }

    // The last column of the matrix, which is where the frame has its origin in the world.
    const QRTMathVectorf origin(_path.GetMatrix().GetMatrix() + 12);
    _cutPlanes = 0;
    const auto cut = [&](const Plane& plane) {
        const QRTMathVectorf normal = TurnBack(plane.normal, _path.GetMatrix());
        const float length = normal.Length();
        if (!(length > 0))
            return;
        // The plane as seen from this frame. With the origin at z = 2 and a plane at z = 5 that
        // keeps what lies above, the offset is -3, so z from 3 on is kept here.
        const KeptSide side{normal / length, (origin - QRTMathVectorf(plane.point)) * plane.normal / length};
        QRTClipSegmentByPlanes(_near, _far, {&side, 1});
        // The viewport has its signs the other way round: positive is cut away, as IsBehindPlane
        // reads it.
        const float x = -side.normal.x, y = -side.normal.y, z = -side.normal.z, d = -side.offset;
        *_viewport3D += QRT3DViewport(1, &x, &y, &z, &d);
        ++_cutPlanes;
    };
    std::ranges::for_each(_supportCut, cut);
    for (const Cut& planes : _cuts)
        std::ranges::for_each(planes, cut);
    _ray = _far - _near;
    // The rays through the corners were shortened by the old planes. GetCornerRays makes them anew
    // when they are asked for.
    _cornerRays.clear();
}

void QRTPickingRender::AddClippingPlanes(const float* record)
{
    if (!record)
        return;
    constexpr float Margin = 0.005f; // for what lies on the plane itself
    const auto margin = static_cast<float>(GetReachOverCut(Margin, GetPickedPixel()));
    const QRTVisClippingPlanes planes = QRTVisClippingPlanes::Of(record);
    const QRT4x4Matrix& toWorld = _path.GetMatrix();
    QRT4x4Matrix inverse;
    toWorld.GetInvertedMatrix(inverse);

    Cut cut;
    for (int i = 0; i < std::min(planes.count, QRTVisClippingPlanes::Most); ++i) {
        const QRTMathDirectionf normal{QRTMathVectorf(planes.normals[i])};
        // The plane moves against its normal, away from what is kept, so that clicks still find
        // what lies in it.
        const QRTMathPointf onPlane(planes.points[i]), point = toWorld * (onPlane - normal * margin);
        const QRTMathVectorf inWorld = TurnBack(normal, inverse);
        const float length = inWorld.Length();
        // The margin is measured again in the world, because the matrix may scale: 0.005 in a
        // frame scaled by 2 is stored as 0.01. CutLine and IsBeyondCut need it to get back to the
        // plane itself.
        cut.push_back({point, inWorld, length > 0 ? (toWorld * onPlane - point) * inWorld / length : 0});
    }
    // Pushed even if the record has no planes, so that each removal finds the cut that belongs to
    // it.
    _cuts.push_back(std::move(cut));
    UpdateCuts();
}

// The record is only asked whether it is null. The last cut goes, so cuts have to be removed in
// the reverse order.
void QRTPickingRender::RemoveClippingPlanes(const float* record)
{
    if (!record || _cuts.empty())
        return;
    _cuts.pop_back();
    UpdateCuts();
}

// One plane that has the point on its positive side is enough. A point exactly on a plane is not
// behind it.
bool QRTPickingRender::IsBehindPlane(const float* point, int first, int end) const
{
    float *x, *y, *z, *d;
    _viewport3D->GetPlanes(&x, &y, &z, &d);
    for (int i = first; i < end; ++i)
        if (x[i] * point[0] + y[i] * point[1] + z[i] * point[2] + d[i] > 0)
            return true;
    return false;
}

// Asks the planes before those of the cuts. Without a 3D viewport no point is in the window.
bool QRTPickingRender::IsInWindow(const float* point) const
{
    return _viewport3D && !IsBehindPlane(point, 0, _viewport3D->GetNbPlanes() - _cutPlanes);
}

// Asks the last _cutPlanes planes, margin included. Without a 3D viewport nothing is cut away.
bool QRTPickingRender::IsCutAway(const float* point) const
{
    return _viewport3D &&
           IsBehindPlane(point, std::max(_viewport3D->GetNbPlanes() - _cutPlanes, 0), _viewport3D->GetNbPlanes());
}

/// Cuts keep a margin, so that clicks find what lies in their planes. A part that is gone doesn't.
bool QRTPickingRender::IsBeyondCut(const QRTRep& leaf, const QRT3DBoundingSphere& sphere) const
{
    // Reps with children are left to their leaves, and the sphere rules out most others before
    // their content is looked at.
    if ((!IsCut() && !HasFilters()) || leaf.GetChildren() || IsLeftWhole(sphere))
        return false;
    const auto isBeyond = [&](const Plane& plane) {
        const QRTMathVector outwards = -QRTMathVector(plane.normal);
        const double length = outwards.Length();
        if (!(length > 0))
            return false;
        // Takes the margin back, so that a part which ends exactly at the cut, but lies on its
        // removed side, counts as gone.
        const QRTMathPoint point = QRTMathPoint(plane.point) - outwards * (plane.margin / length);
        return LiesBeyond(HalfSpace::Behind(point, outwards), _path.GetMatrix(), leaf, sphere);
    };
    return std::ranges::any_of(_supportCut, isBeyond) ||
           std::ranges::any_of(_cuts, [&](const Cut& planes) { return std::ranges::any_of(planes, isBeyond); }) ||
           (HasFilters() && std::ranges::any_of(_filters->GetLetters(), [&](const l_QRTVisFilter* letter) {
                return letter->RemovesWhole(leaf, sphere, *this);
            }));
}

/// Of several rays the best hit is kept, so that points are asked for before: else the part is lost whose front is cut away
/// while its back is seen.
bool QRTPickingRender::IsRemoved(const QRTMathPointf& point)
{
    return HasFilters() && std::ranges::any_of(_filters->GetLetters(), [&](l_QRTVisFilter* letter) {
               return letter->IsPointFiltered(point, *this) == 1;
           });
}

// Planes are not asked here. IsLeftWhole calls this for the filters and then tests the planes
// itself.
bool QRTPickingRender::MayBeCut(const QRT3DBoundingSphere& sphere) const
{
    return HasFilters() && std::ranges::any_of(_filters->GetLetters(), [&](const l_QRTVisFilter* letter) {
               return letter->MayCut(sphere, *this);
           });
}

/// The ray's line alone is compared with a cell; the window only tells how far round it cells are of interest.
void QRTPickingRender::GetTetrahedraSelectionZone(const l_QRTVisClippingSectionsFilter* filter,
                                                  ::list<QRTVisTetrahedron>& zone) const
{
    // Without a 3D view, or if the filter can't give its cells, the zone stays as it was.
    const QRT3DViewpoint* const view = Get3DViewpoint();
    ::list<QRTVisTetrahedron> all;
    if (!view || !filter || filter->GetTetraedronList(all) != S_OK)
        return;
    const QRTMathPoint near(_near);
    const QRTMathVector ray = QRTMathPoint(_far) - near;
    QRTMathBox box{near, near};
    const auto grow = [](QRTMathBox& grown, const QRTMathPoint& point) {
        grown.low = QRTMathPoint::GetMinimum(grown.low, point);
        grown.high = QRTMathPoint::GetMaximum(grown.high, point);
    };
    grow(box, near + ray);
    // The box takes in the ray and the near and far ends at all four corners of the window, so it
    // covers what the window sees.
    for (const auto& [right, below] : {std::pair{1, -1}, {1, 1}, {-1, -1}, {-1, 1}}) {
        Ray corner;
        view->ComputeModelFromPixel(_window.x + right * _window.halfWidth, _window.y + below * _window.halfHeight,
                                    corner.near, corner.far, _width, _height, _pixelsPerMillimetre, _pixelRatio);
        grow(box, QRTMathPoint(corner.near));
        grow(box, QRTMathPoint(corner.far));
    }

    const auto isMet = [&](const QRTVisTetrahedron& cell) {
        QRTMathPoint points[4];
        for (int i = 0; i < 4; ++i)
            points[i] = cell.GetVertices()[i]->GetVertex();
        QRTMathBox own{points[0], points[0]};
        for (const QRTMathPoint& point : points)
            grow(own, point);
        // Apart along one axis is apart altogether. This cheap test comes before the planes.
        for (int i = 0; i < 3; ++i)
            if (own.low[i] > box.high[i] || own.high[i] < box.low[i])
                return false;
        // Seen along the ray, a cell that the ray misses has two outermost corners with all others
        // to one side. One of them at least is among the first three, so the fourth needn't be
        // tried.
        for (int i = 0; i < 3; ++i) { // planes through the ray and a corner: others lie on both sides
            const QRTMathVector normal = ray ^ (points[i] - near);
            bool isBefore = false, isBehind = false;
            for (int k = 0; k < 4; ++k) {
                // The corner that defines the plane lies in it. Rounding could put it on a side,
                // so its distance is set to zero.
                const double distance = k == i ? 0 : normal * (points[k] - near);
                isBefore |= distance < 0;
                isBehind |= distance > 0;
            }
            if (!isBefore || !isBehind)
                return false;
        }
        return true;
    };
    for (QRTVisTetrahedron* cell : all)
        if (isMet(*cell))
            zone.Append(cell);
}

/// Depths of cut scenes count along the whole ray, so that they compare with those of others.
void QRTPickingRender::CorrectDepth(float& depth) const
{
    if (!_cutPlanes)
        return;
    const QRTMathVectorf ray = _whole.far - _whole.near;
    // If cuts leave 40 to 100 of a ray that is 100 long, a depth of 0.5 means the place at 70,
    // which is 0.7 of the whole ray. A ray without length leaves the depth alone.
    if (const float squared = ray.SquaredLength(); squared != 0)
        depth = ray * (_near + _ray * depth - _whole.near) / squared;
}

/// Through the corners of the window.
const std::vector<QRTPickingRender::Ray>& QRTPickingRender::GetCornerRays()
{
    // Rays are made once and kept until UpdateCuts clears them. If faces aren't picked by the
    // window, the list stays empty.
    if (!_usesWindowForFaces || !_cornerRays.empty())
        return _cornerRays;
    const QRT3DViewpoint* const view = Get3DViewpoint();
    if (!view)
        return _cornerRays;
    std::vector<KeptSide> sides;
    float *x, *y, *z, *d;
    _viewport3D->GetPlanes(&x, &y, &z, &d);
    // The planes of the cuts, with their signs turned back to those of KeptSide.
    for (int i = std::max(_viewport3D->GetNbPlanes() - _cutPlanes, 0); i < _viewport3D->GetNbPlanes(); ++i)
        sides.push_back({{-x[i], -y[i], -z[i]}, -d[i]});
    const Window& w = _window;
    // The corners go round the window in order, so that neighbours in the list share a side of it.
    for (const auto& [right, below] : {std::pair{1, 1}, {1, -1}, {-1, -1}, {-1, 1}}) {
        Ray ray;
        view->ComputeModelFromPixel(w.x + right * w.halfWidth, w.y + below * w.halfHeight, ray.near, ray.far, _width,
                                    _height, _pixelsPerMillimetre, _pixelRatio);
        QRTClipSegmentByPlanes(ray.near, ray.far, sides);
        _cornerRays.push_back(ray);
    }
    return _cornerRays;
}

// --- Scissors --------------------------------------------------------------------------------------------------------

/// The number of its points as a float, then these. What lies behind the eye has no pixels: the polygon ends before.
void QRTPickingRender::DrawScissor(float* polygon, const QRTGraphicAttributeSet&)
{
    std::vector<float> pixels;
    const int count = polygon ? static_cast<int>(std::abs(polygon[0])) : 0;
    const QRTViewpoint* const view = _viewpoint3D ? Get3DViewpoint() : _viewpoint;
    // In 2D the sight is zero, so each height is zero too and nothing is taken for behind the eye.
    const QRTMathVectorf sight = _viewpoint3D ? _eye.sight : QRTMathVectorf();
    const KeptSide side{sight, -(sight * QRTMathVectorf(_whole.near))};
    const auto getPoint = [&](int i) { return QRTMathPointf(polygon[1 + 2 * i], polygon[2 + 2 * i], 0); };
    for (int i = 0; view && i < count; ++i) {
        // Each side is cut on its own and gives both its ends, so a triangle that is fully in view
        // makes six points. Where sides were cut off, the polygon closes straight from one end to
        // the next.
        QRTMathPointf ends[] = {getPoint(i), getPoint((i + 1) % count)};
        if (side.GetHeight(ends[0]) < 0 && side.GetHeight(ends[1]) < 0)
            continue;
        QRTClipSegmentByPlanes(ends[0], ends[1], {&side, 1});
        for (const QRTMathPointf& end : ends) {
            QRTMathPoint2Df pixel;
            view->ComputePixelFromModel(end, pixel, _width, _height, _pixelsPerMillimetre, _pixelRatio);
            pixels.insert(pixels.end(), {pixel.x, pixel.y});
        }
    }
    // Pushed even if no point is left, since EndDrawScissor takes off one polygon for each call.
    _scissors.push_back(std::move(pixels));
}

void QRTPickingRender::EndDrawScissor()
{
    if (!_scissors.empty())
        _scissors.pop_back();
}

// Scissors within scissors leave what they have in common: one polygon that doesn't surround the
// pixel puts it outside. Without scissors no pixel is outside.
bool QRTPickingRender::IsPixelOutsideScissors(const QRTMathPoint2Df& pixel) const
{
    return std::ranges::any_of(_scissors,
                               [&](const std::vector<float>& polygon) { return !WindsAround(polygon, pixel); });
}

int QRTPickingRender::IsOutsideScissorPolygon(const QRTMathPointf& point)
{
    const QRTViewpoint* const view = _viewpoint3D ? Get3DViewpoint() : _viewpoint;
    if (_scissors.empty() || !view)
        return 0;
    QRTMathPoint2Df pixel;
    // Uses the same view and sizes as DrawScissor, so that both are in the same pixels.
    view->ComputePixelFromModel(point, pixel, _width, _height, _pixelsPerMillimetre, _pixelRatio);
    return IsPixelOutsideScissors(pixel);
}

// Asks for the middle of the picking window.
int QRTPickingRender::IsOutsideScissorPolygon()
{
    return IsPixelOutsideScissors({_window.x, _window.y});
}

// The box counts as inside if none of its four corners is outside, which also holds when there are
// no scissors.
int QRTPickingRender::IsInsideScissorPolygon(const QRT2DBoundingBox& box)
{
    float xMin, xMax, yMin, yMax;
    box.GetParameter(&xMin, &xMax, &yMin, &yMax);
    const QRTMathPointf corners[] = {{xMin, yMin, 0}, {xMax, yMin, 0}, {xMax, yMax, 0}, {xMin, yMax, 0}};
    return std::ranges::none_of(corners,
                                [this](const QRTMathPointf& corner) { return IsOutsideScissorPolygon(corner); });
}
