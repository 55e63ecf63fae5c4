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

void ProfileLetter::AddSections()
{
    const QRTMathVector sweep(direction.x, direction.y, direction.z);
    const int count = GetSectionCount();
    for (int i = 0; i < count; ++i) {
        const QRTMathPoint from = GetPoint(i), to = GetPoint(i + 1);
        const QRTMathVector way = to - from;
        Section section;
        section.plane.SetOrigin(from);
        if (section.plane.SetVectors(sweep, way) == S_OK)
            section.towardsRemoved = (sweep ^ way) * (orientation / way.Length());
        // Neighbours meet along the sweep, also where the polyline climbs it.
        const QRTMathDirection across(way - sweep * (way * sweep));
        if (i > 0)
            section.limits.push_back({HalfSpace::Behind(from, -across), i - 1});
        if (i < count - 1)
            section.limits.push_back({HalfSpace::Behind(to, across), i + 1});
        _sections.push_back(std::move(section));
    }
    for (int i = 0; i + 1 < count; ++i)
        if (QRTMathVector(_sections[i].plane.GetNormal()).IsParallel(_sections[i + 1].plane.GetNormal()))
            _sections[i].hasParallelNeighbour = _sections[i + 1].hasParallelNeighbour = true;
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

QRTVisClippingGeom* QRTVisClippingProfile::Freeze() const
{
    auto* const frozen = new QRTVisClippingProfile;
    frozen->SetLetter(GetLetter());
    return frozen;
}
