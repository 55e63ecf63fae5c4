/*
 * Collects the edges of a tube's triangles where one side is seen and the other isn't.
 * AddTesselation copies the rings and turns them so that the triangles look outwards.
 * ComputeOutlines then walks the sections and compares each strip of triangles with the one
 * before, so it needs the tube and the eye first.
 */
#include "outlines/QRT3DCurvedPipeOutlineBuilder.h"

#include "primitives3d/QRT3DCurvedPipeGP.h"

#include <algorithm>
#include <utility>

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
    // Without one of the arrays the former tube stays.
    if (!centres || !ringPoints || !startDirection || !endDirection)
        return;
    read(centres, sectionCount, _centres);
    read(ringPoints, sectionCount * pointsPerRing, _rings);
    _ringSize = pointsPerRing;
    _startDirection = QRTMathVectorf(startDirection);
    _endDirection = QRTMathVectorf(endDirection);
    _isClosed = QRT3DCurvedPipeGP::IsClosed(ringPoints, sectionCount, pointsPerRing);
    // The last ring becomes the same as the first, so that the last strip ends exactly at section
    // 0.
    if (_isClosed)
        std::copy_n(_rings.begin(), _ringSize, _rings.end() - _ringSize);
    if (sectionCount < 1 || _ringSize < 3 ||
        TriangleNormalDirection(_rings[0], _rings[1], _rings[2]) * _startDirection >= 0)
        return;
    // All rings are turned alike, so that points with the same place on neighbouring rings still
    // belong together.
    for (auto ring = _rings.begin(); ring != _rings.end(); ring += _ringSize) // else its triangles look inwards
        std::reverse(ring, ring + _ringSize);
}

auto QRT3DCurvedPipeOutlineBuilder::GetStrip(int section) const -> Strip
{
    Strip strip;
    for (int i = 0; i < _ringSize; ++i) {
        const QRTMathPointf &a = GetPoint(section, i), &b = GetPoint(section + 1, i), &c = GetPoint(section, i + 1),
                            &d = GetPoint(section + 1, i + 1);
        // The diagonal from b to c splits the quad. The first triangle has an edge on this
        // section's ring, the second one on the next ring, and c belongs to both.
        strip.emplace_back(IsSeen(TriangleNormalDirection(a, b, c), c), IsSeen(TriangleNormalDirection(b, d, c), c));
    }
    return strip;
}

/// Each section is the border of two strips. That of an end is flat.
void QRT3DCurvedPipeOutlineBuilder::ComputeOutlines()
{
    ClearOutlines();
    const int last = static_cast<int>(_centres.size()) - 1;
    if (last < 1 || _ringSize < 3)
        return;
    const auto getEnd = [this](int section, const QRTMathVectorf& direction) {
        // The whole lid has one flag, so at the last section only ring edges can be added, and no
        // point of a section behind it is read.
        const bool isSeen = IsSeen(direction, GetPoint(section, 0));
        return Strip(_ringSize, {isSeen, isSeen});
    };
    Strip before = _isClosed ? GetStrip(last - 1) : getEnd(0, _startDirection);
    // With 4 sections an open tube visits 0 to 3, a closed one 0 to 2, as section 3 is section 0
    // again.
    for (int k = 0; k <= (_isClosed ? last - 1 : last); ++k) {
        Strip strip = k < last ? GetStrip(k) : getEnd(last, _endDirection);
        const bool isRound = _isClosed || (0 < k && k < last);
        for (int i = 0; i < _ringSize; ++i) {
            // On this ring edge the second triangle of the strip before meets the first one of
            // this strip.
            if (before[i].second != strip[i].first)
                AddOutline(GetPoint(k, i), GetPoint(k, i + 1), isRound ? GetOutward(k, i) : QRTMathVectorf());
            if (strip[i].first != strip[i].second)
                AddOutline(GetPoint(k + 1, i), GetPoint(k, i + 1), GetOutward(k, i + 1));
            if (strip[i].second != strip[(i + 1) % _ringSize].first)
                AddOutline(GetPoint(k, i + 1), GetPoint(k + 1, i + 1), GetOutward(k, i + 1));
        }
        before = std::move(strip);
    }
}
