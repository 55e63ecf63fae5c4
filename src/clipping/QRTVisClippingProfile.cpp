/*
 * Cuts the model along a polyline that is swept through it in one direction. The profile's data is
 * in its letter, a ProfileLetter with direction, points and orientation, which derives one section
 * per segment while it is made. The setters build a new letter from the values of the old one, so
 * a frozen copy that shares the old letter keeps its shape. For the sheet and the levels the
 * polyline is projected along the sweep, which leaves segments in a plane to work with.
 */
#include "clipping/QRTVisClippingProfile.h"

#include "clipping/l_QRTVisClippingGeom.h"

#include <algorithm>
#include <cmath>

using namespace QRTInternal;

namespace {

struct Segment // of the polyline, seen along the sweep
{
    int section;
    QRTMathPoint from, to;

    QRTMathVector GetDirection() const
    {
        QRTMathVector way = to - from;
        way.Normalize();
        return way;
    }
    // The direction has length 1, so both products are signed distances from the endless line.
    // With a line along x through the origin, ends at (1, 2) and (3, 1) give 2 and 1: both on one
    // side, so this lies beside it.
    bool LiesBeside(const Segment& line, double hair) const
    {
        const QRTMathVector along = line.GetDirection();
        const double first = (along ^ (from - line.from)).z, second = (along ^ (to - line.from)).z;
        return std::min(first, second) > hair || std::max(first, second) < -hair;
    }
};

class ProfileLetter : public l_QRTVisClippingGeom
{
public:
    ProfileLetter(const QRTMathDirectionf& direction, std::vector<float> points, int orientation)
        : direction(direction), points(std::move(points)), orientation(orientation)
    {
        // Without an orientation there are no sections, so GetLine finds nothing and all levels
        // are 0. The points are kept all the same.
        if (orientation != 0)
            AddSections();
    }

    int GetSectionCount() const override { return GetPointCount() - 1; }
    unsigned GetBiggestCoordinate() const override
    {
        float biggest = 0;
        for (const float value : points)
            biggest = std::max(biggest, std::abs(value));
        // 4e9 still fits into 32 bits; converting a float beyond that range would be undefined.
        // The fraction is cut off: 12.7 gives 12.
        return static_cast<unsigned>(std::min(biggest, 4e9f));
    }

    std::vector<Polygon> GetSheet(double reach) const override;
    std::vector<int> GetLevels(std::span<const QRTMathPoint> places, double reach) const override;

    int GetPointCount() const { return static_cast<int>(points.size() / 3); }
    QRTMathPoint GetPoint(int i) const { return QRTMathPoint(QRTMathPointf(&points[3 * i])); }

    const QRTMathDirectionf direction;
    const std::vector<float> points;
    const int orientation;

private:
    void AddSections();
    QRTMathPlane GetAcross() const { return {{}, QRTMathDirection(direction.x, direction.y, direction.z)}; }
    std::vector<Segment> GetLine(double reach) const;
};

/// A segment without length, or along the sweep, has no plane. The polyline goes on behind it, and the last ones that have a
/// plane have no end.
void ProfileLetter::AddSections()
{
    const QRTMathVector sweep(direction.x, direction.y, direction.z);
    int before = -1; // the last one with a plane
    for (int i = 0; i < GetSectionCount(); ++i) {
        const QRTMathPoint from = GetPoint(i), to = GetPoint(i + 1);
        const QRTMathVector way = to - from;
        // The entry is made before the plane is tried, so the index of a section stays that of its
        // segment, even behind a skipped one.
        Section& section = _sections.emplace_back();
        section.plane.SetOrigin(from);
        if (section.plane.SetVectors(sweep, way) != S_OK)
            continue;
        // The cross product is square to the plane, and the sign of the orientation picks the
        // side. A sweep along z, a way of (2, 0, 0) and an orientation of 1 give (0, 2, 0) * (1 /
        // 2) = (0, 1, 0).
        section.towardsRemoved = (sweep ^ way) * (orientation / way.Length());
        if (before >= 0) { // neighbours meet along the sweep, also where the polyline climbs it
            Section& neighbour = _sections[before];
            const auto getAcross = [&](const QRTMathVector& along) {
                return QRTMathDirection(along - sweep * (along * sweep));
            };
            // Skipped segments may lie between the two. Their points differ only along the sweep,
            // so this end and the start of the new section still bound the same edge.
            const QRTMathPoint end = GetPoint(before + 1);
            neighbour.limits.push_back({HalfSpace::Behind(end, getAcross(end - GetPoint(before))), i});
            section.limits.push_back({HalfSpace::Behind(from, -getAcross(way)), before});
            if (QRTMathVector(neighbour.plane.GetNormal()).IsParallel(section.plane.GetNormal()))
                neighbour.hasParallelNeighbour = section.hasParallelNeighbour = true;
        }
        before = i;
    }
}

// Looks for a line that separates the two, first by their extents in x and y, then along each
// segment. Segments on one common line need the extents, as neither lies beside the other.
bool AreApart(const Segment& a, const Segment& b, double hair)
{
    for (double QRTMathPoint::*const axis : {&QRTMathPoint::x, &QRTMathPoint::y}) {
        const auto [least, most] = std::minmax(a.from.*axis, a.to.*axis);
        if (most + hair < std::min(b.from.*axis, b.to.*axis) || least - hair > std::max(b.from.*axis, b.to.*axis))
            return true;
    }
    return a.LiesBeside(b, hair) || b.LiesBeside(a, hair);
}

/// Neighbours meet in a point, unless the second runs back on the first.
bool IsSimple(const std::vector<Segment>& line, double hair)
{
    // Neighbours share a point, so AreApart would refuse them; only their directions are compared.
    // Ways of (1, 0) and (-1, 0) have a product of -1 and a cross product of 0, so the line folds
    // back.
    for (std::size_t i = 0; i + 1 < line.size(); ++i) {
        const QRTMathVector way = line[i].GetDirection(), next = line[i + 1].GetDirection();
        if (way * next < 0 && std::abs((way ^ next).z) < 1e-9)
            return false;
        for (std::size_t k = i + 2; k < line.size(); ++k)
            if (!AreApart(line[i], line[k], hair))
                return false;
    }
    return true;
}

/// Its ends go on as far as that.
std::vector<Segment> ProfileLetter::GetLine(double reach) const
{
    const QRTMathPlane across = GetAcross();
    std::vector<Segment> line;
    for (int i = 0; i < static_cast<int>(_sections.size()); ++i)
        if (_sections[i].IsCutting()) {
            QRTMathPoint from, to;
            across.Project(GetPoint(i), from.x, from.y);
            across.Project(GetPoint(i + 1), to.x, to.y);
            line.push_back({i, line.empty() ? from : line.back().to, to}); // without gaps
        }
    if (line.empty())
        return {};
    const QRTMathVector start = line.front().GetDirection(), end = line.back().GetDirection();
    line.front().from -= start * reach;
    line.back().to += end * reach;
    return line;
}

// Each polygon stands at the index of its section, and sections that don't cut keep an empty one.
// A polyline that meets itself gives no sheet at all.
std::vector<Polygon> ProfileLetter::GetSheet(double reach) const
{
    const std::vector<Segment> line = GetLine(reach);
    if (line.empty() || !IsSimple(line, 1e-12 * reach))
        return {};

    const QRTMathPlane across = GetAcross();
    std::vector<Polygon> sheet(_sections.size());
    const auto getPlace = [&](const QRTMathPoint& point, double up) {
        return QRTMathPoint() + QRTMathVector(across.GetFirstDirection()) * point.x +
               QRTMathVector(across.GetSecondDirection()) * point.y + QRTMathVector(across.GetNormal()) * up;
    };
    for (const auto& [section, from, to] : line)
        sheet[section] = {getPlace(from, -reach), getPlace(to, -reach), getPlace(to, reach), getPlace(from, reach)};
    return sheet;
}

/// Counts what a sight from each point passes. It runs at 45 degrees or more to both ends, so none of them gets out of its way.
std::vector<int> ProfileLetter::GetLevels(std::span<const QRTMathPoint> places, double reach) const
{
    std::vector<int> levels(places.size());
    const std::vector<Segment> line = GetLine(4 * reach);
    if (line.empty())
        return levels;
    const QRTMathVector start = line.front().GetDirection(), end = line.back().GetDirection();
    // Takes the sum or the difference, whichever stays within 45 degrees of the lines of both
    // ends; the sight runs square to it. Ends along (1, 0) and (0, 1) have a product of 0, so this
    // is (1, -1).
    const QRTMathVector acrossSight = start * end > 0 ? start + end : start - end;
    std::vector<double> heights{acrossSight * QRTMathVector(line.front().from)};
    for (const Segment& segment : line)
        heights.push_back(acrossSight * QRTMathVector(segment.to));

    const QRTMathPlane across = GetAcross();
    for (std::size_t i = 0; i < places.size(); ++i) {
        QRTMathPoint place;
        across.Project(places[i], place.x, place.y);
        const double height = acrossSight * QRTMathVector(place);
        for (std::size_t k = 0; k < line.size(); ++k) {
            // A corner at exactly this height counts as not above it for both segments that share
            // it. So where the line rises on through the corner, it is counted once, not twice.
            const bool rises = heights[k + 1] > height;
            if (rises == (heights[k] > height))
                continue;
            const double left = ((line[k].to - line[k].from) ^ (place - line[k].from)).z;
            // Only segments on one side of the place count, so the sight runs one way. If it
            // passes a rising and a falling one, they cancel: 1 - 1 = 0.
            if (rises ? left > 0 : left < 0)
                levels[i] += rises == (orientation > 0) ? 1 : -1;
        }
    }
    return levels;
}

const ProfileLetter& ReadProfile(const l_QRTVisClippingGeom* letter)
{
    return static_cast<const ProfileLetter&>(*letter);
}

} // namespace

QRTVisClippingProfile* QRTVisClippingProfile::Create(const QRTMathPointf&, const QRTMathDirectionf& direction,
                                                     int orientation)
{
    auto* const profile = new QRTVisClippingProfile;
    profile->SetLetter(QRTMake<ProfileLetter>(direction, std::vector<float>(), orientation).Get());
    return profile;
}

void QRTVisClippingProfile::SetPolygon(int count, const float* points)
{
    if (count <= 0 || !points)
        return;
    const ProfileLetter& old = ReadProfile(GetLetter());
    // The points are copied before SetLetter is called, so an array from GetPolygon may be passed
    // in again. The count is widened first, since 3 times a count above 715827882 would overflow
    // an int.
    SetLetter(QRTMake<ProfileLetter>(old.direction, std::vector(points, points + 3 * static_cast<std::size_t>(count)),
                                     old.orientation)
                  .Get());
}

void QRTVisClippingProfile::GetPolygon(int& count, const float*& points) const
{
    const ProfileLetter& letter = ReadProfile(GetLetter());
    count = letter.GetPointCount();
    points = count > 0 ? letter.points.data() : nullptr;
}

void QRTVisClippingProfile::SetClippingOrientation(int orientation)
{
    const ProfileLetter& old = ReadProfile(GetLetter());
    SetLetter(QRTMake<ProfileLetter>(old.direction, old.points, orientation).Get());
}

int QRTVisClippingProfile::GetClippingOrientation() const
{
    return ReadProfile(GetLetter()).orientation;
}

const QRTMathDirectionf& QRTVisClippingProfile::GetDirection() const
{
    return ReadProfile(GetLetter()).direction;
}

// Shares the letter instead of copying the points. That works because the setters here never alter
// a letter but put a new one in its place.
QRTVisClippingGeom* QRTVisClippingProfile::Freeze() const
{
    auto* const frozen = new QRTVisClippingProfile;
    frozen->SetLetter(GetLetter());
    return frozen;
}
