/*
 * Keeps rings of unit normals round cylinder axes, so that parallel or opposite directions with
 * the same segment count share one. AddNormalSet first asks Find, which looks up the cells near
 * the direction in `_places` and compares the rings listed there; if none fits, it appends a ring
 * to `_rings` and enters its index under its cell. The getters take the index that AddNormalSet
 * returned.
 */
#include "geometry/QRTCylinderNormalCollector.h"

#include "mathematics/QRTTolerance.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr float Cell = 1.f / 256; // far wider than directions that count as parallel lie apart

// A vector without a usable length, 0 or not finite, becomes the default vector instead of being
// divided.
QRTMathVectorf GetUnit(const float* vector)
{
    const QRTMathVectorf v(vector);
    const float length = std::sqrt(v * v);
    return length > 0 && std::isfinite(length) ? v * (1 / length) : QRTMathVectorf();
}

// Cell numbers of unit vectors and their neighbours run from -257 to 257. The offset makes them
// 255 to 769, which fits into 12 bits each. The segment count sits above these, so Find needn't
// compare it.
std::uint64_t GetCell(int x, int y, int z, int segmentCount)
{
    constexpr std::uint64_t Offset = 512, Bits = 12;
    return ((static_cast<std::uint64_t>(segmentCount) << Bits | (x + Offset)) << Bits | (y + Offset)) << Bits |
           (z + Offset);
}

/// Calls `visit` with the cell of the direction, and with those beside it.
template <class Visit>
void ForCells(const QRTMathVectorf& direction, int segmentCount, int reach, Visit visit)
{
    // Rounding down keeps the cells equally wide across 0: -0.001 falls into cell -1, where a
    // plain cast would give 0.
    const int x = static_cast<int>(std::floor(direction.x / Cell)),
              y = static_cast<int>(std::floor(direction.y / Cell)),
              z = static_cast<int>(std::floor(direction.z / Cell));
    for (int i = -reach; i <= reach; ++i)
        for (int j = -reach; j <= reach; ++j)
            for (int k = -reach; k <= reach; ++k)
                visit(GetCell(x + i, y + j, z + k, segmentCount));
}

} // namespace

float QRTCylinderNormalCollector::GetSmallComponent()
{
    return static_cast<float>(std::sqrt(2 * QRTGetDefaultTolerance().length));
}

// The first component that isn't small decides by its sign, in the order x, y, z: (0, -1, 0) gives
// false and (0, 1, 0) true.
bool QRTCylinderNormalCollector::TurnsForwards(const QRTMathVectorf& direction)
{
    const float small = GetSmallComponent();
    const float reference = std::abs(direction.x) >= small   ? direction.x
                            : std::abs(direction.y) >= small ? direction.y
                                                             : direction.z;
    return reference >= small;
}

/// Opposite directions have the same ring.
int QRTCylinderNormalCollector::Find(const QRTMathVectorf& direction, int segmentCount) const
{
    const double tolerance = QRTGetDefaultTolerance().ratio;
    int found = -1;
    for (const QRTMathVectorf& side : {direction, direction * -1.f})
        ForCells(side, segmentCount, 1, [&](std::uint64_t cell) {
            const auto [first, last] = _places.equal_range(cell);
            for (auto place = first; place != last; ++place) {
                // The ring keeps its direction as it was given, so it is brought to length 1 here.
                const float cosine = GetUnit(_rings[place->second]->direction) * side;
                if (1 - std::abs(double{cosine}) < tolerance)
                    found = std::max(found, place->second);
            }
        });
    return found;
}

int QRTCylinderNormalCollector::AddNormalSet(const float* direction, const float* base1, const float* base2,
                                             int segmentCount)
{
    const QRTMathVectorf unit = GetUnit(direction);
    // A known ring is returned as it is, and the bases of this call are ignored.
    if (const int known = Find(unit, segmentCount); known >= 0)
        return known;
    auto ring = std::make_unique<Ring>();
    const QRTMathVectorf first = GetUnit(base1), second = GetUnit(base2);
    std::copy_n(direction, 3, ring->direction);
    std::copy_n(first.Data(), 3, ring->base1);
    std::copy_n(second.Data(), 3, ring->base2);
    ring->segmentCount = segmentCount;
    if (segmentCount > 0) {
        ring->normals = std::make_unique<float[]>(3 * std::size_t(segmentCount));
        const float step = 2 * std::numbers::pi_v<float> / segmentCount;
        const bool isForwards = TurnsForwards(unit);
        for (int i = 0; i < segmentCount; ++i) {
            // With 4 segments, normal 1 is at 90° forwards, which is `second`, and at 270°
            // backwards, which is its opposite.
            const float angle = isForwards ? i * step : 2 * std::numbers::pi_v<float> - i * step;
            const QRTMathVectorf normal = first * std::cos(angle) + second * std::sin(angle);
            std::copy_n(normal.Data(), 3, ring->normals.get() + 3 * i);
        }
    }
    const int index = static_cast<int>(_rings.size());
    _rings.push_back(std::move(ring));
    // One cell is enough, since Find also searches the neighbours.
    ForCells(unit, segmentCount, 0, [&](std::uint64_t cell) { _places.emplace(cell, index); });
    return index;
}

float* QRTCylinderNormalCollector::GetNormalSet(int i) const
{
    return 0 <= i && i < static_cast<int>(_rings.size()) ? _rings[i]->normals.get() : nullptr;
}

// These pointers lead into the ring itself. Writing another direction through them would leave its
// entry in `_places` under the old cell. A bad index leaves the arguments unchanged.
void QRTCylinderNormalCollector::Get(int i, float*& direction, float*& base1, float*& base2)
{
    if (i < 0 || i >= static_cast<int>(_rings.size()))
        return;
    direction = _rings[i]->direction;
    base1 = _rings[i]->base1;
    base2 = _rings[i]->base2;
}

void QRTCylinderNormalCollector::GetVectorBase(int i, float* direction, float* base1, float* base2) const
{
    if (i < 0 || i >= static_cast<int>(_rings.size()))
        return;
    std::copy_n(_rings[i]->direction, 3, direction);
    std::copy_n(_rings[i]->base1, 3, base1);
    std::copy_n(_rings[i]->base2, 3, base2);
}
