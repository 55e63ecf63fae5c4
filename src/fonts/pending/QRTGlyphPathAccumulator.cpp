// Stands in until the class is there; then the build leaves this file out.
#include "fonts/QRTGlyphPathAccumulator.h"

#include <algorithm>
#include <cmath>

// Opens a contour with no segments yet. Its start is stored among the points but not counted in
// the size, so each contour holds one point more than its segments bring.
void QRTGlyphPathAccumulator::MoveTo(QRTMathPoint2Df start)
{
    _contourSizes.push_back(0);
    _points.push_back(start);
}

// A segment before the first MoveTo has no contour and is dropped. The caller must pass three
// points for a cubic, else one: a start, a line and a cubic store 1 + 1 + 3 = 5 points.
void QRTGlyphPathAccumulator::AddSegment(SegmentKind kind, const QRTMathPoint2Df* points)
{
    if (_contourSizes.empty() || IsFull())
        return;
    ++_contourSizes.back();
    _segmentKinds.push_back(kind);
    _points.insert(_points.end(), points, points + (kind == Cubic ? 3 : 1));
}

std::unique_ptr<QRTGlyphOutline> QRTGlyphPathAccumulator::Flatten(double) const
{
    auto outline = std::make_unique<QRTGlyphOutline>();
    const auto add = [&](float x, float y) {
        // Clamped first, because converting a float outside the 16-bit range is undefined; the
        // conversion cuts off fractions.
        const QRTGlyphOutline::Point point{static_cast<std::int16_t>(std::clamp(x, -32767.f, 32767.f)),
                                           static_cast<std::int16_t>(std::clamp(y, -32767.f, 32767.f))};
        int& size = outline->ContourSizes.back();
        // Drops a point equal to the contour's previous or first one, so a contour that returns to
        // its start doesn't store it twice.
        if (size && (outline->Points.back() == point || outline->Points[outline->Points.size() - size] == point))
            return;
        outline->Points.push_back(point);
        ++size;
    };
    const QRTMathPoint2Df* p = _points.data();
    auto kind = _segmentKinds.begin();
    for (const int size : _contourSizes) {
        outline->ContourSizes.push_back(0);
        QRTMathPoint2Df last = *p++;
        add(last.x, last.y);
        for (int i = 0; i < size; ++i, ++kind) {
            constexpr int Steps = 8;
            if (*kind == Cubic) {
                for (int s = 1; s < Steps; ++s) {
                    // Weights of the cubic at t: step 4 gives 1/8, 3/8, 3/8, 1/8. The end point is
                    // added exactly below.
                    const float t = static_cast<float>(s) / Steps, u = 1 - t;
                    const float a = u * u * u, b = 3 * u * u * t, c = 3 * u * t * t, d = t * t * t;
                    add(a * last.x + b * p[0].x + c * p[1].x + d * p[2].x,
                        a * last.y + b * p[0].y + c * p[1].y + d * p[2].y);
                }
                p += 2;
            }
            last = *p++;
            add(last.x, last.y);
        }
    }
    return outline;
}
