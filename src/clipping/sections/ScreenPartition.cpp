/*
 * Divides the screen into convex pieces, in each of which sights meet the same section faces.
 * DivideScreen starts with one rectangle, and Projector turns each face that separates a full cell
 * from one that isn't into an outline in pixels. Lay cuts the pieces by an outline with an area
 * and notes the face, while Part cuts them along one that is seen edge on. At the end a ray
 * through the middle of each piece tells whether it starts in removed space, and orders its faces
 * by depth.
 */
#include "clipping/sections/ScreenPartition.h"

#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

#include <algorithm>
#include <cmath>
#include <ranges>

namespace QRTInternal {

namespace {

using Outline = std::vector<QRTMathPoint2D>;

// The outline is convex and its GetArea is positive: the first rectangle is so, and Split keeps
// it. The faces are indices into the faces of the partition.
struct Covered
{
    Outline outline;
    std::vector<int> faces;
};

// A fan of triangles from corner 0; its sign tells the direction of the outline. A 4 by 3
// rectangle gives 12 + 12 = 24. Fewer than three points give 0.
double GetArea(const Outline& outline) // twice
{
    double area = 0;
    for (std::size_t i = 2; i < outline.size(); ++i)
        area += (outline[i - 1] - outline[0]) ^ (outline[i] - outline[0]);
    return area;
}

/// Parts of it left of the line and right of it.
std::pair<Outline, Outline> Split(const Outline& outline, const QRTMathPoint2D& from, const QRTMathPoint2D& to)
{
    // Each part is one outline only because the outline given is convex. A corner on the line goes
    // to both parts.
    std::pair<Outline, Outline> parts;
    const auto measure = [&](const QRTMathPoint2D& point) { return (to - from) ^ (point - from); };
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const QRTMathPoint2D &a = outline[i], &b = outline[(i + 1) % outline.size()];
        const double atA = measure(a), atB = measure(b);
        if (atA >= 0)
            parts.first.push_back(a);
        if (atA <= 0)
            parts.second.push_back(a);
        // Strictly less, so that a side which merely ends on the line adds no second point there.
        if (atA * atB < 0) {
            // The measure changes evenly along the side: with 2 at a and -6 at b, the crossing
            // lies 2 / 8 = 0.25 of the way from a.
            const QRTMathPoint2D middle = a + (b - a) * (atA / (atA - atB));
            parts.first.push_back(middle);
            parts.second.push_back(middle);
        }
    }
    // Compared with twice the area, so parts below 0.0005 square pixels are emptied. Callers read
    // an empty outline as no part on that side.
    constexpr double LeastArea = 1e-3; // of a pixel
    for (Outline* part : {&parts.first, &parts.second})
        if (std::abs(GetArea(*part)) < LeastArea)
            part->clear();
    return parts;
}

/// What it covers of each piece becomes one of its own.
void Lay(const Outline& shape, int face, std::vector<Covered>& pieces)
{
    std::vector<Covered> result;
    for (Covered& piece : pieces) {
        // A copy, because the piece itself is still needed if the shape turns out to miss it.
        Covered inside = piece;
        std::vector<Covered> beside;
        for (std::size_t i = 0; i < shape.size() && !inside.outline.empty(); ++i) {
            // The shape is convex and runs so that its inside is on the left. What falls right of
            // a side is outside and keeps the faces found so far. A small square in the middle of
            // a large one leaves four such parts and itself.
            auto [left, right] = Split(inside.outline, shape[i], shape[(i + 1) % shape.size()]);
            if (!right.empty())
                beside.push_back({std::move(right), inside.faces});
            inside.outline = std::move(left);
        }
        // The parts cut off on the way are dropped with it, so a shape that misses a piece doesn't
        // break it up.
        if (inside.outline.empty()) { // it stays whole
            result.push_back(std::move(piece));
            continue;
        }
        // Added after the parts beside took their copies of the list, so they don't get this face.
        inside.faces.push_back(face);
        result.push_back(std::move(inside));
        for (Covered& part : beside)
            result.push_back(std::move(part));
    }
    pieces = std::move(result);
}

/// A face that is seen edge on covers nothing, but sights on both its sides differ.
void Part(const Outline& shape, std::vector<Covered>& pieces)
{
    // On a line, the least and greatest points in this order are its two ends; y decides where the
    // line is upright.
    const auto order = [](const QRTMathPoint2D& a, const QRTMathPoint2D& b) {
        return std::pair(a.x, a.y) < std::pair(b.x, b.y);
    };
    const auto [from, to] = std::ranges::minmax_element(shape, order);
    const QRTMathVector2D way = *to - *from;
    std::vector<Covered> result;
    for (Covered& piece : pieces) {
        auto [left, right] = Split(piece.outline, *from, *to);
        // Measures the piece along the segment, where the segment itself runs from 0 to way * way.
        // If it goes from (0, 0) to (4, 0), that is 0 to 16, and a piece from x = 5 to 9 covers 20
        // to 36 and isn't reached.
        const auto isReached = [&](const Outline& outline) {
            const auto along = [&](const QRTMathPoint2D& point) { return way * (point - *from); };
            const auto [least, most] = std::ranges::minmax(outline | std::views::transform(along));
            return least < way * way && most > 0;
        };
        if (left.empty() || right.empty() || !isReached(piece.outline)) {
            result.push_back(std::move(piece));
            continue;
        }
        // The cut crosses the whole piece, even if the segment ends within it, which keeps both
        // parts convex. The list is copied here and moved on the next line, so the order matters.
        result.push_back({std::move(left), piece.faces});
        result.push_back({std::move(right), std::move(piece.faces)});
    }
    pieces = std::move(result);
}

constexpr double Near = 1e-3; // of a pixel: what single-precision places hardly tell apart

// Compares the area with the length, which bounds the width. An outline 100 pixels long counts as
// edge on if twice its area is below 0.2. It expects the direction that Project gives; two points
// have no area and always pass.
bool IsSeenEdgeOn(const Outline& outline)
{
    double length = 0;
    for (const QRTMathPoint2D& point : outline)
        length = std::max(length, (point - outline[0]).Length());
    return GetArea(outline) < 2 * Near * length;
}

// Keeps a reference to the view, which therefore has to outlive it.
class Projector
{
public:
    explicit Projector(const ScreenView& view) : _view(view)
    {
        view.toModel.GetInvertedMatrix(_toPartition);
        float *x, *y, *z, *d;
        view.viewport->GetPlanes(&x, &y, &z, &d);
        const auto isSide = [](int plane) { return 2 <= plane && plane < QRT3DViewport::FrustumPlanes; };
        for (int i = 0; i < view.viewport->GetNbPlanes(); ++i)
            if (!isSide(i)) // the pieces end there anyway
                _ends.push_back({{x[i], y[i], z[i]}, d[i]});
    }

    /// Of a face in the partition: what sights meet, in pixels.
    Outline Project(std::vector<QRTMathPoint> polygon) const
    {
        // Clipping comes before projection, because in perspective a point level with the eye has
        // no finite pixel.
        const QRT3DViewpoint& viewpoint = *_view.viewpoint;
        const QRTMathVectorf sight = viewpoint.GetSightDirection();
        for (QRTMathPoint& point : polygon)
            point = QRTMathPoint(_view.toModel * QRTMathPointf(point));
        if (viewpoint.GetProjectionType() == QRTPerspectiveProjection) {
            constexpr float Least = 1e-3f; // of the focus distance
            const QRTMathPointf nearest = viewpoint.GetOrigin() + sight * (Least * viewpoint.GetFocusDistance());
            Clip(polygon, HalfSpace::Behind(QRTMathPoint(nearest), -QRTMathVector(sight)));
        }
        for (const HalfSpace& end : _ends)
            Clip(polygon, end);
        Outline outline;
        for (const QRTMathPoint& point : polygon) {
            QRTMathPoint2Df pixel;
            viewpoint.ComputePixelFromModel(QRTMathPointf(point), pixel, _view.width, _view.height,
                                            _view.pixelsPerMillimetre, _view.ratio);
            // Leaves out points that fall on the one before, and the loop below does so across the
            // end. Split needs two distinct points to have a line.
            if (outline.empty() || outline.back().DistanceTo(QRTMathPoint2D(pixel)) > Near)
                outline.emplace_back(pixel);
        }
        while (outline.size() > 1 && outline.back().DistanceTo(outline.front()) <= Near)
            outline.pop_back();
        // Faces can be seen from either side; Lay needs their inside on the left.
        if (GetArea(outline) < 0)
            std::ranges::reverse(outline);
        return outline;
    }

    std::pair<QRTMathPointf, QRTMathPointf> GetRay(const Outline& outline) const
    {
        // The mean of the corners lies inside because the outline is convex. It must not be empty.
        QRTMathPoint2D middle;
        for (const QRTMathPoint2D& point : outline)
            middle += QRTMathVector2D(point.x, point.y) * (1.0 / static_cast<double>(outline.size()));
        std::pair<QRTMathPointf, QRTMathPointf> ray;
        _view.viewpoint->ComputeModelFromPixel(static_cast<float>(middle.x), static_cast<float>(middle.y), ray.first,
                                               ray.second, _view.width, _view.height, _view.pixelsPerMillimetre,
                                               _view.ratio);
        return ray;
    }

    QRTMathPoint GetInPartition(const QRTMathPointf& point) const { return QRTMathPoint(_toPartition * point); }

private:
    const ScreenView& _view;
    QRT4x4Matrix _toPartition;
    std::vector<HalfSpace> _ends;
};

} // namespace

std::vector<ScreenPiece> DivideScreen(std::span<const l_QRTVisClippingGeom* const> geometries,
                                      const SectionPartition& partition, const QRTSectionTree& tree,
                                      const ScreenView& view)
{
    const Projector projector(view);
    const QRT3DViewpoint& viewpoint = *view.viewpoint;
    const QRT4x4Matrix& toEye = viewpoint.GetInverseMatrix();

    const double width = view.width, height = view.height;
    // Its corners run in the direction that gives a positive area, as Lay expects.
    std::vector<Covered> pieces{{{{0, 0}, {width, 0}, {width, height}, {0, height}}, {}}};
    const std::vector<SectionPartition::Face>& faces = partition.GetFaces();
    for (int i = 0; i < static_cast<int>(faces.size()); ++i) {
        const SectionPartition::Face& face = faces[i];
        // A face between two cells that are both full, or both not, changes nothing along a sight.
        if (face.sections.empty() || face.plane < 0 ||
            partition.IsFull(face.cells[0]) == partition.IsFull(face.cells[1]))
            continue;
        std::vector<QRTMathPoint> polygon;
        for (const int point : face.points)
            polygon.push_back(partition.GetPoints()[point]);
        const Outline outline = projector.Project(std::move(polygon));
        // Nothing is left after clipping, or the face shrinks to one point.
        if (outline.size() < 2)
            continue;
        if (IsSeenEdgeOn(outline))
            Part(outline, pieces);
        else
            Lay(outline, i, pieces);
    }

    std::vector<ScreenPiece> result;
    for (Covered& piece : pieces) {
        const auto [near, far] = projector.GetRay(piece.outline);
        ScreenPiece made;
        // The tree is asked in the space of the partition, so the near end of the ray is taken
        // back there.
        made.startsRemoved = tree.Ask(projector.GetInPartition(near)) == QRTSectionTree::Removed;
        for (const int number : piece.faces) {
            const SectionPartition::Face& face = faces[number];
            const auto& [geometry, section] = face.sections.front();
            const l_QRTVisClippingGeom::Section& shape = geometries[geometry]->GetSections()[section];
            const QRTMathPlane& plane = shape.plane;
            const QRTMathPointf origin = view.toModel * QRTMathPointf(plane.GetOrigin());
            const QRTMathVectorf normal = view.toModel * QRTMathVectorf(plane.GetNormal());
            const float along = normal * (far - near);
            ScreenPiece::Layer layer;
            // The share of the ray from near to far before it meets the plane. If the plane is 3
            // away along the normal and the ray advances 12, this is 0.25. The length of the
            // normal cancels out. A ray parallel to the plane gets 1, the far end.
            layer.depth = along == 0 ? 1 : normal * (origin - near) / along;
            // The sight runs against the direction of removed space, so it passes from removed
            // into kept.
            layer.isFront = (view.toModel * QRTMathVectorf(shape.towardsRemoved)) * (far - near) < 0;

            const QRTMathPointf place = toEye * origin;
            QRTMathVectorf upright = toEye * normal;
            // In perspective it depends on which side of the plane the eye is, not on the
            // direction of the normal alone.
            const bool isTurnedAway = viewpoint.GetProjectionType() == QRTPerspectiveProjection
                                          ? normal * (viewpoint.GetOrigin() - origin) < 0
                                          : upright.z < 0;
            if (isTurnedAway)
                upright = -upright;
            // The equation is 0 on the plane, in the space of the eye. With upright (0, 0, 1) and
            // place (0, 0, -5) the last term is 5, and z = -5 gives 0.
            layer.plane = {upright.x, upright.y, upright.z, -(upright * QRTMathVectorf(place))};
            made.layers.push_back(layer);
        }
        // Nearest first. Layers of equal depth stay in the order of their face numbers, in which
        // they were laid.
        std::ranges::stable_sort(made.layers, {}, &ScreenPiece::Layer::depth);
        // Moved only now, as GetRay needed the outline above.
        made.outline = std::move(piece.outline);
        result.push_back(std::move(made));
    }
    return result;
}

} // namespace QRTInternal
