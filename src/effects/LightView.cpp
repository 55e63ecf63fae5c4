/*
 * Makes the viewpoints from which a light sees given points, with volumes as tight as possible to
 * spend pixels and depth well. MakeLightViews places one view at the light, fits its sides to the
 * points and lets FindStart draw the near plane back to whatever throws shadows into it. If one
 * view would be too wide, LookAround makes up to six instead. CutPart finds what a box and a view
 * have in common; it relies on eight corners in the order of Sides, which GetCorners keeps too.
 */
#include "effects/LightView.h"

#include "mathematics/QRTMathConstants.h"
#include "reps3d/QRT3DLightSourceRep.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace QRTInternal {

namespace {

using Polygon = std::vector<QRTMathPointf>;

/// Sides by the numbers of their corners: the view's near face first, then its far one.
constexpr int Sides[6][4] = {{0, 1, 2, 3}, {4, 7, 6, 5}, {1, 2, 6, 5}, {3, 2, 6, 7}, {0, 3, 7, 4}, {1, 0, 4, 5}};

/// The normal of a side.
QRTMathVectorf GetInwards(const QRTMathPointf body[8], const int (&side)[4], const QRTMathPointf& inside)
{
    const QRTMathPointf& on = body[side[0]];
    // The flip below makes the result independent of the order in which a side lists its corners.
    // Its length is not 1: that does no harm where only signs and ratios count, but distances need
    // it normalized.
    const QRTMathVectorf normal = (body[side[1]] - on) ^ (body[side[3]] - on);
    return (inside - on) * normal < 0 ? -normal : normal;
}

/// What of a polygon lies before a plane.
Polygon Cut(const Polygon& polygon, const QRTMathPointf& on, const QRTMathVectorf& normal)
{
    Polygon kept;
    // Walks along the edges from a to b, keeping corners on or before the plane and adding a point
    // where an edge crosses it. With a at 1 and b at -3 that point lies a quarter of the way from
    // a. An empty polygon stays empty.
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const QRTMathPointf &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        const float atA = (a - on) * normal, atB = (b - on) * normal;
        if (atA >= 0)
            kept.push_back(a);
        if ((atA < 0) != (atB < 0)) // from the nearer end: the other one may lie where floats are rough
            kept.push_back(std::abs(atA) < std::abs(atB) ? a + (b - a) * (atA / (atA - atB))
                                                         : b + (a - b) * (atB / (atB - atA)));
    }
    return kept;
}

QRTMathPointf GetMiddle(std::span<const QRTMathPointf> points)
{
    // Sums the differences to the first point, which stay small and exact even far from the
    // origin. There must be at least one point.
    QRTMathVectorf sum;
    for (const QRTMathPointf& point : points)
        sum += point - points[0];
    return points[0] + sum * (1 / static_cast<float>(points.size()));
}

void AddSidesWithin(const QRTMathPointf body[8], const QRTMathPointf other[8], std::vector<QRTMathPointf>& corners)
{
    // Each side of `body` is cut by all six planes of `other`; what remains are corners of the
    // common volume that lie on the surface of `body`.
    const QRTMathPointf inside = GetMiddle({other, 8});
    for (const auto& side : Sides) {
        Polygon polygon = {body[side[0]], body[side[1]], body[side[2]], body[side[3]]};
        for (const auto& cut : Sides)
            polygon = Cut(polygon, other[cut[0]], GetInwards(other, cut, inside));
        corners.insert(corners.end(), polygon.begin(), polygon.end());
    }
}

/// How far from the light the first of what throws shadows stands in its view. That begins at `nearest` or before.
float FindStart(const QRT3DViewpoint& view, float nearest, float least,
                std::span<const QRT3DBagRepWithBox::Part> throwing)
{
    // A view looks along its negative z axis, so this is positive ahead of the eye.
    const auto getDepth = [&](const QRTMathPointf& point) { return -(view.GetInverseMatrix() * point).z; };
    QRTMathPointf seen[8];
    view.GetAbsoluteFrustum(seen, 1, 1, 0, 1);
    float first = nearest;
    // In perspective nothing nearer than `least` can be seen. A parallel view has no such limit:
    // its volume is stretched back to the nearest corner of any part, even behind the eye.
    if (view.GetProjectionType() == QRTPerspectiveProjection)
        first = least;
    else
        for (const QRT3DBagRepWithBox::Part& part : throwing)
            for (const QRTMathPointf& corner : GetCorners(part.box.data()))
                first = std::min(first, getDepth(corner));
    // Moves the near corners back along the edges of the volume until they lie at the depth
    // `first`. With nearest 10, farthest 30 and first 4 they move by 6 / 20 of an edge.
    for (int i = 0; i < 4; ++i) {
        const QRTMathVectorf back = seen[i] - seen[i + 4];
        seen[i] += back * ((nearest - first) / (getDepth(seen[i + 4]) - nearest));
    }
    // Only what lies within the stretched volume counts; a part beside it can't throw a shadow
    // into the view.
    float start = nearest;
    for (const QRT3DBagRepWithBox::Part& part : throwing)
        for (const QRTMathPointf& point : CutPart(part, seen))
            start = std::min(start, getDepth(point));
    constexpr float Margin = 0.01f;
    return start < nearest ? start - Margin * (nearest - start) : nearest;
}

constexpr float SmallestPart = 1e-3f; // of the depth: nearer ones would cost all its precision

/// One view ahead, one to the right and one up, and then the opposite ones. Together they see everything.
std::vector<QRTRef<QRT3DViewpoint>> LookAround(const QRT3DViewpoint& ahead, bool seesBehind,
                                               std::span<const QRTMathPointf> points)
{
    constexpr float Side = 1.06f; // they overlap, so that each shadow can be smoothed in one of them
    const QRTMathVectorf ways[] = {QRTMathVectorf(ahead.GetSightDirection()), QRTMathVectorf(ahead.GetRightDirection()),
                                   QRTMathVectorf(ahead.GetUpDirection())};
    float farthest = 0;
    for (const QRTMathPointf& point : points)
        farthest = std::max(farthest, ahead.GetOrigin().DistanceTo(point));
    // Half a side is 1.06 times the distance, so each view opens nearly 47 degrees to every side
    // instead of 45.
    const float nearest = SmallestPart * farthest, half = Side * nearest;
    std::vector<QRTRef<QRT3DViewpoint>> views;
    // Gives six entries in a fixed order: ahead, right, up, behind, left, down. A view that isn't
    // needed leaves a null in its place, so the index still tells the direction; the first one is
    // always there.
    for (const float sign : {1.f, -1.f})
        for (const int way : {0, 1, 2}) {
            const auto view = QRTMake<QRT3DViewpoint>();
            view->BeginModification();
            view->SetProjectionType(QRTPerspectiveProjection);
            // Looking up or down, the up direction of `ahead` is the line of sight itself, so the
            // one ahead, or its opposite, takes its place.
            view->Set(ahead.GetOrigin(), QRTMathDirectionf(sign * ways[way]),
                      QRTMathDirectionf(way == 2 ? -sign * ways[0] : ways[2]));
            view->SetFrustum(-half, half, -half, half, nearest, farthest);
            view->EndModification(0);
            // Tells whether all points lie beyond one and the same border. Points beyond different
            // borders keep a view, so it may turn out empty, but none that sees a point is
            // dropped.
            const auto areAllBeside = [&](float x, float y) {
                return std::ranges::all_of(points, [&](const QRTMathPointf& point) {
                    const QRTMathPointf seen = view->GetInverseMatrix() * point;
                    return x * seen.x + y * seen.y > -Side * seen.z;
                });
            };
            const bool seesNone = areAllBeside(1, 0) || areAllBeside(-1, 0) || areAllBeside(0, 1) ||
                                  areAllBeside(0, -1) || (views.size() == 3 && !seesBehind);
            views.push_back(seesNone && !views.empty() ? nullptr : view);
        }
    return views;
}

} // namespace

std::vector<QRTMathPointf> GetCorners(const float box[6])
{
    // Goes round the face instead of zigzagging, as Sides expects. box[0] to box[2] are one corner
    // and box[3] to box[5] the opposite one: corner 5 is made of box[0], box[4] and box[5].
    constexpr int Order[4][2] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
    std::vector<QRTMathPointf> corners;
    for (int i = 0; i < 8; ++i)
        corners.emplace_back(box[3 * Order[i % 4][0]], box[3 * Order[i % 4][1] + 1], box[3 * (i / 4) + 2]);
    return corners;
}

std::vector<QRTMathPointf> CutPart(const QRT3DBagRepWithBox::Part& part, const QRTMathPointf view[8])
{
    const QRTMathPointf inside = GetMiddle({view, 8});
    // A quick way out: the sphere around the part lies wholly behind one side. The normal is
    // brought to length 1 here because it is compared with the radius.
    for (const auto& side : Sides)
        if (QRTMathDirectionf(GetInwards(view, side, inside)) * (part.center - view[side[0]]) < -part.radius)
            return {};
    const std::vector<QRTMathPointf> corners = GetCorners(part.box.data());
    std::vector<QRTMathPointf> common;
    // Both ways are needed: a box wholly within the view adds no corners by the sides of the view,
    // and a view wholly within the box none by those of the box.
    AddSidesWithin(corners.data(), view, common);
    AddSidesWithin(view, corners.data(), common);
    return common;
}

std::vector<QRTRef<QRT3DViewpoint>> MakeLightViews(const QRT3DLightSourceRep& light, const QRT4x4Matrix& toScene,
                                                   std::span<const QRTMathPointf> points,
                                                   std::span<const QRT3DBagRepWithBox::Part> throwing)
{
    if (points.empty())
        return {};
    QRTLightSourceType type;
    QRTMathPointf eye;
    QRTMathDirectionf direction;
    float cone, exponent;
    light.GetType(type);
    light.GetLocationParameters(eye, direction);
    light.GetSpotLightParameters(cone, exponent);
    eye = toScene * eye;
    direction = toScene * direction;

    const QRTMathPointf middle = GetMiddle(points);
    constexpr float WidestCone = 90;
    const QRTMathDirectionf Down(0, 0, -1);
    // A spot light wider than 90 degrees from its axis is treated like one that shines everywhere.
    const bool isParallel = type == QRTDirectionalLight, hasCone = type == QRTSpotLight && cone <= WidestCone;
    if (isParallel) { // it is told where it shines from
        float reach = 0;
        for (const QRTMathPointf& point : points)
            reach = std::max(reach, middle.DistanceTo(point));
        direction = -direction;
        // Two reaches back, so that all points lie between one and three reaches ahead. The small
        // minimum keeps the eye off the middle if all points coincide.
        eye = middle - 2 * std::max(reach, 1e-3f) * QRTMathVectorf(direction);
    } else if (!hasCone) { // it shines everywhere: this is where it counts
        direction = eye == middle ? Down : QRTMathDirectionf(middle - eye);
    }

    constexpr float Upright = 0.99f, Margin = 1.01f;
    const auto view = QRTMake<QRT3DViewpoint>();
    view->BeginModification();
    view->SetProjectionType(isParallel ? QRTParallelProjection : QRTPerspectiveProjection);
    view->Set(eye, direction,
              std::abs(direction.y) > Upright ? QRTMathDirectionf(1, 0, 0) : QRTMathDirectionf(0, 1, 0));

    const QRT4x4Matrix& toView = view->GetInverseMatrix();
    float nearest = std::numeric_limits<float>::max(), farthest = -nearest;
    for (const QRTMathPointf& point : points) {
        const float depth = -(toView * point).z;
        nearest = std::min(nearest, depth);
        farthest = std::max(farthest, depth);
    }
    // Everything lies behind the light, so there is nothing to see.
    if (farthest <= 0)
        return {};
    constexpr float WidestAngle = 60; // the wider a view is the coarser become its pixels
    const float toRadians = static_cast<float>(QRTDegreeToRadian), widestSide = std::tan(WidestAngle * toRadians);
    // A point behind the light makes its bound negative and so counts as wide too. At a depth of
    // 10 the bound is about 17.3 to the side.
    const bool isWide = std::ranges::any_of(points, [&](const QRTMathPointf& point) {
        const QRTMathPointf seen = toView * point;
        return std::max(std::abs(seen.x), std::abs(seen.y)) > -widestSide * seen.z;
    });
    if (isWide && !isParallel && (!hasCone || cone > WidestAngle)) {
        if (!hasCone) // always alike: borders of shadows would tremble while parts move
            view->Set(eye, Down, QRTMathDirectionf(0, 1, 0));
        return LookAround(*view, !hasCone, points);
    }
    // Keeps the near plane in front of the eye even if points lie beside or behind it: with the
    // farthest at 100 it is never nearer than 0.1.
    const float depth = std::max(farthest - nearest, SmallestPart * farthest), least = SmallestPart * farthest;
    nearest = std::max(nearest - 0.01f * depth, least);
    farthest += 0.01f * depth;

    // What it sees on its near plane
    const float widest = nearest * std::tan((hasCone ? std::min(cone, WidestAngle) : WidestAngle) * toRadians);
    float low[2], high[2];
    std::fill_n(low, 2, std::numeric_limits<float>::max());
    std::fill_n(high, 2, -std::numeric_limits<float>::max());
    for (const QRTMathPointf& point : points) {
        const QRTMathPointf seen = toView * point;
        const float place[] = {seen.x, seen.y};
        for (int axis = 0; axis < 2; ++axis) {
            // Moves a point along its ray onto the near plane: with nearest 1, a point 6 aside at
            // depth 3 lands at 2. Points before that plane or behind the eye are taken as if they
            // lay on it, which avoids dividing by 0 or turning signs round.
            const float scale = isParallel ? 1 : nearest / std::max(-seen.z, nearest);
            low[axis] = std::min(low[axis], scale * place[axis]);
            high[axis] = std::max(high[axis], scale * place[axis]);
        }
    }
    for (int axis = 0; axis < 2; ++axis) {
        if (!isParallel) {
            low[axis] = std::max(low[axis], -widest);
            high[axis] = std::min(high[axis], widest);
        }
        const float size = high[axis] - low[axis];
        // The limits have crossed, as all points lie beyond one side of the cone: from 3 to 5 with
        // a widest of 2 leaves low 3 and high 2.
        if (size < 0)
            return {};
        const float more = std::max((Margin - 1) * size, 1e-4f * nearest); // flat scenes too
        low[axis] -= more;
        high[axis] += more;
    }
    const auto setDepths = [&](float start, float end) {
        // The sides are given on the near plane. In perspective they shrink along with its
        // distance, so that the angles stay as they were fitted.
        const float scale = isParallel ? 1 : start / nearest;
        view->SetFrustum(scale * low[0], scale * high[0], scale * low[1], scale * high[1], start, end);
    };
    // FindStart reads the volume from the view, so it has to be set once before the start is
    // known.
    setDepths(nearest, farthest);
    const float start = FindStart(*view, nearest, least, throwing);
    if (isParallel) {
        // The eye itself goes back and the far plane moves away by as much: with nearest 10, start
        // 4 and farthest 30, the eye retreats by 6 and the far plane is at 36. This also works for
        // a start behind the eye.
        view->Move((start - nearest) * QRTMathVectorf(direction));
        setDepths(nearest, farthest + nearest - start);
    } else {
        // In perspective the eye has to stay at the light, so only the near plane moves. The
        // margin of FindStart may have gone below `least`, which is made good here.
        setDepths(std::max(start, least), farthest);
    }
    view->EndModification(0);
    return {view};
}

} // namespace QRTInternal
