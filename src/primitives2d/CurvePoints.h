#pragma once

#include "foundation/QRTRender.h"
#include "mathematics/QRTMathPoint.h"
#include "settings/QRTVisualizationSettings.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace QRTInternal {

/// How far the chords of a curve of that size may lie from it.
inline double GetCurveAccuracy(const QRTRender& render, double size)
{
    if (QRTGet2DAccuracyMode() == 0)
        return QRTGet2DProportionnalAccuracy() * size / 100;
    float scale = 1;
    render.GetToleranceScale(scale);
    return double{QRTGet2DFixedAccuracy()} * scale;
}

/// A curve as a polyline. It starts from as many chords as half a circle of the curve's size takes; where the curve bends
/// more than that, chords are halved until they lie close enough.
class CurvePoints
{
public:
    static constexpr int MostChords = 100, MostHalvings = 6;

    /// get(share of the way, point): false where there is none.
    template <class Get>
    CurvePoints(double accuracy, double size, Get get) : _points(GetScratch())
    {
        _points.clear();
        const int chords = CountChords(accuracy, size);
        QRTMathPoint2D last, next;
        bool hasLast = get(0, last);
        if (hasLast)
            Add(last);
        for (int i = 1; i <= chords; ++i) {
            const double from = double(i - 1) / chords, to = double(i) / chords;
            const bool hasNext = get(to, next);
            if (hasNext) {
                if (hasLast)
                    Halve(accuracy, from, last, to, next, MostHalvings, get);
                Add(next);
            }
            last = next;
            hasLast = hasNext;
        }
    }

    void Draw(QRTRender& render) const
    {
        if (!_points.empty())
            render.ImmediateDraw2DPolyline(_points.data(), static_cast<int>(_points.size() / 2), QRTTessCurve);
    }

private:
    static std::vector<float>& GetScratch()
    {
        thread_local std::vector<float> points; // drawing threads work on curves at the same time
        return points;
    }

    static int CountChords(double accuracy, double size)
    {
        const double angle = std::acos(1 - std::min(accuracy, size) / size);
        return angle > 0 ? static_cast<int>(std::clamp(std::numbers::pi / angle / 2 + 0.5, 1., double{MostChords}))
                         : MostChords;
    }

    void Add(const QRTMathPoint2D& point)
    {
        _points.push_back(static_cast<float>(point.x));
        _points.push_back(static_cast<float>(point.y));
    }

    /// The curve's distance from a chord, at a quarter and three quarters too: in the middle it may cross.
    template <class Get>
    void Halve(double accuracy, double from, const QRTMathPoint2D& a, double to, const QRTMathPoint2D& b, int left,
               const Get& get)
    {
        constexpr double Rounding = 1.5; // the first count is rounded; chords that only just miss aren't worth a point
        if (left == 0 || !(accuracy > 0))
            return;
        const QRTMathVector2D chord = b - a;
        const double length = chord.Length();
        QRTMathPoint2D middle;
        double distance = 0;
        for (const double share : {0.25, 0.75, 0.5}) {
            if (!get(from + share * (to - from), middle))
                return;
            const QRTMathVector2D way = middle - a;
            const double along = length > 0 ? std::clamp((way * chord) / length, 0., length) : 0;
            const QRTMathVector2D off = length > 0 ? way - chord * (along / length) : way;
            distance = std::max(distance, off.Length());
        }
        if (distance <= Rounding * accuracy)
            return;
        const double half = (from + to) / 2;
        Halve(accuracy, from, a, half, middle, left - 1, get);
        Add(middle);
        Halve(accuracy, half, middle, to, b, left - 1, get);
    }

    std::vector<float>& _points;
};

} // namespace QRTInternal
