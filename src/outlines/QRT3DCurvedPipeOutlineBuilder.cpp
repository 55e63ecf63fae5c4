#include "outlines/QRT3DCurvedPipeOutlineBuilder.h"

#include "outlines/SilhouetteOfRing.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"

#include <cmath>

void QRT3DCurvedPipeOutlineBuilder::AddSurface(QRT3DBoundingGP& surface)
{
    if (!surface.IsAKindOf(QRT3DCurvedPipeGP::MetaObject()))
        return QRTOutlineBuilder::AddSurface(surface);
    float *centres = nullptr, *rings = nullptr, *start = nullptr, *end = nullptr, inverseRadius;
    int sectionCount = 0, ringSize = 0;
    static_cast<QRT3DCurvedPipeGP&>(surface).Get(&centres, &sectionCount, &rings, &ringSize, &start, &end,
                                                 &inverseRadius);
    AddTesselation(centres, sectionCount, rings, ringSize, start, end);
}

void QRT3DCurvedPipeOutlineBuilder::AddTesselation(const float* centres, int sectionCount, const float* ringPoints,
                                                   int pointsPerRing, const float* startDirection,
                                                   const float* endDirection)
{
    const auto read = [](const float* coordinates, int count, std::vector<QRTMathPointf>& points) {
        points.clear();
        for (int i = 0; i < count; ++i)
            points.emplace_back(coordinates + 3 * i);
    };
    if (!centres || !ringPoints || !startDirection || !endDirection)
        return;
    read(centres, sectionCount, _centres);
    read(ringPoints, sectionCount * pointsPerRing, _rings);
    _ringSize = pointsPerRing;
    _startDirection = QRTMathVectorf(startDirection);
    _endDirection = QRTMathVectorf(endDirection);
}

/// The eye looks along the tube, by some 15 degrees.
bool QRT3DCurvedPipeOutlineBuilder::IsEndOn(int section) const
{
    constexpr float Limit = 0.965f;
    const QRTMathVectorf normal =
        TriangleNormalDirection(GetPoint(section, 0), GetPoint(section, 1), GetPoint(section, 2));
    const QRTMathVectorf sight = SightVector(GetPoint(section, 0));
    return std::abs(normal * sight) >= Limit * std::sqrt((sight * sight) * (normal * normal));
}

bool QRT3DCurvedPipeOutlineBuilder::IsSideSeen(int section, int i) const
{
    const int before = GetBefore(i);
    return IsSeen(
        TriangleNormalDirection(GetPoint(section, before), GetPoint(section + 1, before), GetPoint(section, i)),
        GetPoint(section, i));
}

std::pair<int, int> QRT3DCurvedPipeOutlineBuilder::FindSilhouette(int section) const
{
    auto [away, back] = QRTInternal::FindSilhouette(
        _ringSize, [&](int i) { return IsSeen(GetPoint(section, i) - _centres[section], GetPoint(section, i)); });
    while (back != away && IsSideSeen(section, back))
        back = GetBefore(back);
    while (away != back && !IsSideSeen(section, away))
        away = GetBefore(away);
    return {away, back};
}

auto QRT3DCurvedPipeOutlineBuilder::GetStrip(int section) const -> Strip
{
    Strip strip;
    for (int i = 0; i < _ringSize; ++i) {
        const QRTMathPointf &a = GetPoint(section, i), &b = GetPoint(section + 1, i), &c = GetPoint(section, i + 1),
                            &d = GetPoint(section + 1, i + 1);
        strip.emplace_back(IsSeen(TriangleNormalDirection(a, b, c), c), IsSeen(TriangleNormalDirection(b, d, c), c));
    }
    return strip;
}

void QRT3DCurvedPipeOutlineBuilder::AddOutlinesOfTriangles(int section, bool isLast)
{
    const Strip strip = GetStrip(section), next = isLast ? Strip() : GetStrip(section + 1);
    for (int i = 0; i < _ringSize; ++i) {
        const auto [first, second] = strip[i];
        if (first != second)
            AddOutline(GetPoint(section + 1, i), GetPoint(section, i + 1), GetOutward(section, i + 1));
        else if (second != strip[(i + 1) % _ringSize].first)
            AddOutline(GetPoint(section, i + 1), GetPoint(section + 1, i + 1), GetOutward(section, i + 1));
        if (!isLast && next[i].first != second)
            AddOutline(GetPoint(section + 1, i), GetPoint(section + 1, i + 1), GetOutward(section + 1, i));
    }
}

/// Where the flat end meets a side of which only one is seen.
void QRT3DCurvedPipeOutlineBuilder::AddOutlinesOfEnd(int section, int neighbour, const QRTMathVectorf& direction)
{
    const bool isEndSeen = IsSeen(direction, GetPoint(section, 0));
    for (int i = 0; i < _ringSize; ++i) {
        const QRTMathPointf &a = GetPoint(section, i), &b = GetPoint(section, i + 1);
        const QRTMathVectorf side = neighbour > section ? TriangleNormalDirection(a, GetPoint(neighbour, i), b)
                                                        : TriangleNormalDirection(a, b, GetPoint(neighbour, i + 1));
        if (IsSeen(side, a) != isEndSeen)
            AddOutline(a, b);
    }
}

void QRT3DCurvedPipeOutlineBuilder::ComputeOutlines()
{
    ClearOutlines();
    const int count = static_cast<int>(_centres.size());
    if (count < 2 || _ringSize < 3)
        return;
    std::vector<bool> isEndOn(count, false);
    std::vector<std::pair<int, int>> silhouettes(count);
    for (int k = 1; k <= count - 2; ++k) {
        if (IsEndOn(k)) {
            isEndOn[k] = isEndOn[k - 1] = true;
            if (k > 1)
                isEndOn[k - 2] = true;
            continue;
        }
        silhouettes[k] = FindSilhouette(k);
        if (silhouettes[k].first == silhouettes[k].second)
            isEndOn[k] = true;
    }
    isEndOn[0] = isEndOn[count - 2] = true;

    // A line needs both of its sections
    for (int k = 1; k <= count - 3; ++k)
        if (isEndOn[k + 1])
            isEndOn[k] = true;
    for (int std::pair<int, int>::*const side : {&std::pair<int, int>::first, &std::pair<int, int>::second})
        for (int k = 1; k <= count - 3; ++k)
            if (!isEndOn[k])
                AddOutline(GetPoint(k, silhouettes[k].*side), GetPoint(k + 1, silhouettes[k + 1].*side),
                           GetOutward(k, silhouettes[k].*side));
    for (int k = 0; k <= count - 3; ++k)
        if (isEndOn[k])
            AddOutlinesOfTriangles(k, false);
    AddOutlinesOfTriangles(count - 2, true);
    AddOutlinesOfEnd(0, 1, _startDirection);
    AddOutlinesOfEnd(count - 1, count - 2, _endDirection);
}
