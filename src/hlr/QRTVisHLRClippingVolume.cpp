/*
 * Tells whether a volume keeps a rep whole, removes it or cuts it, for volumes made of planes, of
 * a swept profile or of a tree of sections. Each kind starts from the bounding sphere of the rep,
 * placed in the scene, and answers QRTHLRCrossing where there is no usable sphere. Planes go on to
 * a bounding box where the sphere is too coarse; the other two stay with the sphere. Planes and
 * profiles also build an equivalent filter on the first request and keep it for later ones.
 */
#include "hlr/QRTVisHLRClippingVolume.h"

#include "clipping/QRTVisClippingFilter.h"
#include "clipping/QRTVisPolygonalScissorFilter.h"
#include "geometry/BoxRound.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "mathematics/QRTMathBox.h"
#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTMathTransformation.h"
#include "renders/QRT3DBoundingBoxRender.h"
#include "reps3d/QRT3DRep.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>

namespace {

/// Of a rep, in the scene; empty where it has none to go by.
QRT3DBoundingSphere GetPlacedSphere(const QRT3DRep& rep, const QRT4x4Matrix* position)
{
    QRT3DBoundingSphere sphere = rep.GetBoundingElement();
    // An infinite or zero-sized sphere is of no use for the distance tests, so callers get an
    // empty one and must ask IsEmpty first.
    if (sphere.HasInfinitePart() || sphere.GetRadius() <= 0)
        return {};
    if (position)
        sphere *= *position;
    return sphere;
}

} // namespace

/// Along the axes of the scene. A rep without a finite size has none.
HRESULT QRTVisHLRClippingVolume::ComputeBoundingBox(QRT3DRep* rep, const QRT4x4Matrix* position, QRTMathBox& box) const
{
    if (!rep || GetPlacedSphere(*rep, nullptr).IsEmpty())
        return E_FAIL;
    constexpr int Size = 100;
    QRTSupport support(Size, Size, nullptr);
    QRT3DBoundingBoxRender render(support, QRTMathTransformation());
    if (position)
        render.SetMatrix(*position);
    rep->Draw(render, 1);
    return render.GetBoundingBox(box.low, box.high);
}

// --- Planes ----------------------------------------------------------------------------------------------------------

QRTVisHLRClippingVolumeByPlanes::QRTVisHLRClippingVolumeByPlanes(QRTVizPtrList<QRTMathPlane>& planes,
                                                                 const QRT3DBoundingSphere& sphere,
                                                                 const int* identifiers)
    : _sphere(sphere)
{
    for (QRTMathPlane* const plane : planes)
        _planes.emplace_back(plane);
    // The pointer carries no length: it must lead to at least planes.Size() numbers, in the order
    // of the planes.
    if (identifiers)
        _identifiers.assign(identifiers, identifiers + planes.Size());
}

QRTVisHLRClippingVolumeByPlanes::~QRTVisHLRClippingVolumeByPlanes() = default;

void QRTVisHLRClippingVolumeByPlanes::GetDefinition(QRTVizPtrList<QRTMathPlane>& planes, QRT3DBoundingSphere& sphere,
                                                    const int*& identifiers) const
{
    planes.RemoveAll();
    for (const auto& plane : _planes)
        planes.Append(plane.get());
    sphere = _sphere;
    identifiers = _identifiers.empty() ? nullptr : _identifiers.data();
}

/// Most reps lie clear of all planes with their whole sphere; only others are measured.
HRESULT QRTVisHLRClippingVolumeByPlanes::Visibility(QRT3DRep* rep, const QRT4x4Matrix* position, int& code) const
{
    code = QRTHLRWhole;
    if (!rep)
        return S_FALSE;
    const QRT3DBoundingSphere sphere = GetPlacedSphere(*rep, position);
    if (sphere.IsEmpty()) {
        code = QRTHLRCrossing;
        return S_OK;
    }
    // The smallest signed distance decides, since a point must be in front of every plane to stay.
    // Without planes it is infinite, so the rep is whole.
    const auto getNearest = [&](const QRTMathPoint& point) {
        double nearest = std::numeric_limits<double>::infinity();
        for (const auto& plane : _planes)
            nearest = std::min(nearest, plane->SignedDistanceTo(point));
        return nearest;
    };
    const double depth = getNearest(QRTMathPoint(sphere.GetCenter()));
    // With radius 2, distances of 5 and 3 give a depth of 3: whole. Distances of 5 and -3 give -3:
    // one plane alone removes the rep. From -2 to 2 the sphere can't tell, and the box is
    // measured.
    if (std::abs(depth) > sphere.GetRadius()) {
        code = depth > 0 ? QRTHLRWhole : QRTHLRGone;
        return S_OK;
    }
    QRTMathBox box;
    if (FAILED(ComputeBoundingBox(rep, position, box))) {
        code = QRTHLRCrossing;
        return S_OK;
    }
    // Used only for planes that the box doesn't meet; the box is then on one side, and its middle
    // speaks for all of it.
    const QRTMathPoint middle = box.low + (box.high - box.low) * 0.5;
    for (const auto& plane : _planes) {
        // A cut doesn't end the loop: a later plane may have the whole box behind it, and gone
        // wins over crossing in any order of planes.
        if (box.Intersects(*plane)) {
            code = QRTHLRCrossing;
        } else if (plane->SignedDistanceTo(middle) <= 0) {
            code = QRTHLRGone;
            break;
        }
    }
    return S_OK;
}

HRESULT QRTVisHLRClippingVolumeByPlanes::ComputeEquivalentFilter(QRTVisFilter*& filter, QRT3DBoundingSphere& sphere)
{
    sphere = _sphere;
    if (!_filter && !_planes.empty()) {
        std::vector<float> points, normals;
        for (const auto& plane : _planes) {
            const QRTMathPointf origin(plane->GetOrigin());
            const QRTMathVectorf normal(plane->GetNormal());
            points.insert(points.end(), origin.Data(), origin.Data() + 3);
            normals.insert(normals.end(), normal.Data(), normal.Data() + 3);
        }
        const std::vector<int> values(_planes.size());
        _filter = QRTRef<QRTVisFilter>::Take(
            QRTVisClippingFilter::Create(static_cast<int>(_planes.size()), points.data(), normals.data(), values.data(),
                                         _identifiers.empty() ? nullptr : _identifiers.data()));
    }
    // The copy holds a reference of its own, which Detach hands to the caller, while _filter keeps
    // the first one.
    filter = QRTRef(_filter).Detach();
    return S_OK;
}

// --- Profiles --------------------------------------------------------------------------------------------------------

/// Away from the viewer.
static QRTMathVector GetAxis(const QRT4x4Matrix& position, const QRTMathVector& sight)
{
    QRTMathVectorf x, y, z;
    QRTMathPointf origin;
    position.GetComponents(x, y, z, origin);
    QRTMathVector axis(z);
    if (axis.SquaredLength() == 0)
        return sight;
    axis.Normalize();
    // With z at (0, 0, 2) and a sight of (0, 0, -1), the unit axis times the sight is -1, so the
    // axis is turned round to (0, 0, -1).
    return axis * sight < 0 ? -axis : axis;
}

// _sight must stay declared before _along, which is computed from it during initialisation. Null
// points leave the profile empty, whatever the count; Visibility and ComputeVertex then fail.
QRTVisHLRClippingVolumeBy2DProfile::QRTVisHLRClippingVolumeBy2DProfile(unsigned count, const float* points,
                                                                       const QRT4x4Matrix& position,
                                                                       const QRT3DBoundingSphere& sphere,
                                                                       const QRT3DViewpoint& viewpoint)
    : _position(position),
      _sphere(sphere),
      _sight(QRTMathVectorf(viewpoint.GetSightDirection())),
      _along(GetAxis(position, _sight)),
      _isPerspective(viewpoint.GetProjectionType() == QRTPerspectiveProjection)
{
    for (unsigned i = 0; points && i < count; ++i)
        _points.emplace_back(points[2 * i], points[2 * i + 1]);
}

QRTVisHLRClippingVolumeBy2DProfile::~QRTVisHLRClippingVolumeBy2DProfile() = default;

QRTMathPoint QRTVisHLRClippingVolumeBy2DProfile::Place(const QRTMathPoint2Df& point) const
{
    return QRTMathPoint(_position * QRTMathPointf(point.x, point.y, 0));
}

/// Across the prism, towards the viewer; its depth counts in radii of the sphere, from the middle.
QRTMathPlane QRTVisHLRClippingVolumeBy2DProfile::GetPlane(double depth) const
{
    // With a radius of 5, a depth of -1 gives the plane 5 units from the centre on the viewer's
    // side.
    return {QRTMathPoint(_sphere.GetCenter()) + _along * (depth * _sphere.GetRadius()), _along * -1.};
}

/// Along the prism a rep is a disc, and the volume a polygon. At its corners a near miss counts as a cut.
HRESULT QRTVisHLRClippingVolumeBy2DProfile::Visibility(QRT3DRep* rep, const QRT4x4Matrix* position, int& code) const
{
    code = QRTHLRCrossing;
    if (!rep || _points.size() < 3)
        return E_FAIL;
    const QRT3DBoundingSphere sphere = GetPlacedSphere(*rep, position);
    if (_isPerspective || sphere.IsEmpty())
        return S_OK;
    const QRTMathPlane plane = GetPlane(-1);
    const auto project = [&](const QRTMathPoint& point) {
        QRTMathPoint2D flat;
        plane.Project(point, flat.x, flat.y);
        return flat;
    };
    const QRTMathPoint2D middle = project(QRTMathPoint(sphere.GetCenter()));
    const double radius = sphere.GetRadius();
    bool isInside = false, isCut = false;
    QRTInternal::BoxRound<QRTMathPoint2D> box;
    // Starting from the last corner brings in the side that closes the polygon.
    QRTMathPoint2D a = project(Place(_points.back()));
    for (const QRTMathPoint2Df& point : _points) {
        const QRTMathPoint2D b = project(Place(point));
        box.Add(b);
        const QRTMathVector2D side = b - a, toMiddle = middle - a;
        // Sides of almost no length, as between repeated corners, are passed over, since both
        // distances divide by the length.
        if (const double length = std::sqrt(side * side); length >= QRTEpsilon) {
            const double along = toMiddle * side / length,
                         beside = (toMiddle.x * side.y - toMiddle.y * side.x) / length;
            // This tests a rectangle round the side, wider by the radius. For a side from (0, 0)
            // to (10, 0), radius 1 and middle (10.9, 0.9), along is 10.9 and beside -0.9: a cut,
            // though the corner is about 1.27 away.
            isCut |= std::abs(beside) < radius && -radius < along && along < length + radius;
        }
        // Even-odd count of the sides to the right of the middle. Just one end may have y at or
        // below the middle, so side.y can't be zero in the division. For a side from (4, 0) to (4,
        // 10) and middle (1, 5) the hit is at x = 4, and isInside flips.
        if ((a.y <= middle.y) != (b.y <= middle.y) && a.x + side.x * (middle.y - a.y) / side.y > middle.x)
            isInside = !isInside;
        a = b;
    }
    // Takes back cuts that the rectangles claim too far out. With radius 1, a diagonal side ending
    // at (10, 10) may claim a middle at (11.27, 10); if 10 is the highest x of the box, that is
    // beyond 11 and no cut.
    const bool isFar = middle.x >= box.high.x + radius || middle.x <= box.low.x - radius ||
                       middle.y >= box.high.y + radius || middle.y <= box.low.y - radius;
    if (isCut && !isFar)
        return S_OK;
    code = isInside ? QRTHLRWhole : QRTHLRGone;
    return S_OK;
}

HRESULT QRTVisHLRClippingVolumeBy2DProfile::ComputeEquivalentFilter(QRTVisFilter*& filter, QRT3DBoundingSphere& sphere)
{
    sphere = _sphere;
    if (!_filter && !_points.empty()) {
        QRTMathVectorf x, y, z;
        QRTMathPointf origin;
        _position.GetComponents(x, y, z, origin);
        // The corners are passed as one run of floats from the first point on, so QRTMathPoint2Df
        // must hold just two packed floats.
        _filter = QRTRef<QRTVisFilter>::Take(
            QRTVisPolygonalScissorFilter::Create(static_cast<int>(_points.size()), _points.front().Data(), origin,
                                                 QRTMathDirectionf(x), QRTMathDirectionf(y), QRTGraphicAttributeSet()));
    }
    filter = QRTRef(_filter).Detach();
    return S_OK;
}

HRESULT QRTVisHLRClippingVolumeBy2DProfile::ComputeVertex(float*& vertices, int& count) const
{
    vertices = nullptr;
    count = 0;
    if (_points.empty())
        return E_FAIL;
    // Three floats for each corner at both ends: four corners take 24 floats, count is 4, and the
    // far end starts at float 12.
    vertices = new float[6 * _points.size()];
    count = static_cast<int>(_points.size());
    float* vertex = vertices;
    for (const double depth : {-1., 1.}) {
        const QRTMathPlane end = GetPlane(depth);
        for (const QRTMathPoint2Df& point : _points)
            vertex = std::copy_n(QRTMathPointf(end.Project(Place(point))).Data(), 3, vertex);
    }
    return S_OK;
}

// --- Sections --------------------------------------------------------------------------------------------------------

HRESULT QRTVisHLRClippingVolumeBySections::Visibility(QRT3DRep* rep, const QRT4x4Matrix* position, int& code) const
{
    code = QRTHLRCrossing;
    if (!rep)
        return E_FAIL;
    const QRT3DBoundingSphere sphere = GetPlacedSphere(*rep, position);
    if (sphere.IsEmpty())
        return S_OK;
    const QRTSectionTree::Answer answer = _tree.Ask(QRTMathPoint(sphere.GetCenter()), double{sphere.GetRadius()});
    // Only a clear Kept or Removed settles the matter; whatever else the tree answers counts as
    // crossing.
    code = answer == QRTSectionTree::Kept      ? QRTHLRWhole
           : answer == QRTSectionTree::Removed ? QRTHLRGone
                                               : QRTHLRCrossing;
    return S_OK;
}

HRESULT QRTVisHLRClippingVolumeBySections::ComputeEquivalentFilter(QRTVisFilter*& filter, QRT3DBoundingSphere& sphere)
{
    // The call fails, yet the sphere is filled in and the filter is null.
    filter = nullptr;
    sphere = _sphere;
    return E_FAIL;
}
