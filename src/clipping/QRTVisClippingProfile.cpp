#include "clipping/QRTVisClippingProfile.h"

#include "clipping/l_QRTVisClippingGeom.h"

#include <algorithm>
#include <cmath>

using namespace QRTInternal;

namespace {

class ProfileLetter : public l_QRTVisClippingGeom
{
public:
    ProfileLetter(const QRTMathDirectionf& direction, std::vector<float> points, int orientation)
        : direction(direction), points(std::move(points)), orientation(orientation)
    {
        if (orientation != 0)
            AddSections();
    }

    int GetSectionCount() const override { return GetPointCount() - 1; }
    unsigned GetBiggestCoordinate() const override
    {
        float biggest = 0;
        for (const float value : points)
            biggest = std::max(biggest, std::abs(value));
        return static_cast<unsigned>(std::min(biggest, 4e9f));
    }

    int GetPointCount() const { return static_cast<int>(points.size() / 3); }
    QRTMathPoint GetPoint(int i) const { return QRTMathPoint(QRTMathPointf(&points[3 * i])); }

    const QRTMathDirectionf direction;
    const std::vector<float> points;
    const int orientation;

private:
    void AddSections();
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
        Section& section = _sections.emplace_back();
        section.plane.SetOrigin(from);
        if (section.plane.SetVectors(sweep, way) != S_OK)
            continue;
        section.towardsRemoved = (sweep ^ way) * (orientation / way.Length());
        if (before >= 0) { // neighbours meet along the sweep, also where the polyline climbs it
            Section& neighbour = _sections[before];
            const auto getAcross = [&](const QRTMathVector& along) {
                return QRTMathDirection(along - sweep * (along * sweep));
            };
            const QRTMathPoint end = GetPoint(before + 1);
            neighbour.limits.push_back({HalfSpace::Behind(end, getAcross(end - GetPoint(before))), i});
            section.limits.push_back({HalfSpace::Behind(from, -getAcross(way)), before});
            if (QRTMathVector(neighbour.plane.GetNormal()).IsParallel(section.plane.GetNormal()))
                neighbour.hasParallelNeighbour = section.hasParallelNeighbour = true;
        }
        before = i;
    }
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

QRTVisClippingGeom* QRTVisClippingProfile::Freeze() const
{
    auto* const frozen = new QRTVisClippingProfile;
    frozen->SetLetter(GetLetter());
    return frozen;
}
