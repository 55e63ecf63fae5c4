// What a cut with many points costs before its first frame: scissors over polygons, and sections along a polyline.
#include "basics/list.h"
#include "clipping/QRTVisClippingProfile.h"
#include "clipping/QRTVisClippingSectionsFilter.h"
#include "clipping/QRTVisPolygonalScissorFilter.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"
#include "system/QRTRef.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

namespace {

/// The step leads from corner to corner round a circle; every other pair of them stands further in.
void MakeScissor(benchmark::State& state, int step, double inner)
{
    const int count = static_cast<int>(state.range(0));
    std::vector<float> points;
    for (int i = 0; i < count; ++i) {
        const double angle = 2 * QRTPI * i * step / count, radius = i & 2 ? 100 : inner;
        points.push_back(static_cast<float>(radius * std::cos(angle)));
        points.push_back(static_cast<float>(radius * std::sin(angle)));
    }
    for (auto _ : state)
        benchmark::DoNotOptimize(QRTRef<QRTVisPolygonalScissorFilter>::Take(QRTVisPolygonalScissorFilter::Create(
            count, points.data(), {}, QRTMathDirectionf(1, 0, 0), QRTMathDirectionf(0, 1, 0), {})));
}

void ScissorOverAGear(benchmark::State& state)
{
    MakeScissor(state, 1, 90);
}
BENCHMARK(ScissorOverAGear)->ArgName("points")->Arg(40)->Arg(400)->Arg(4000)->Unit(benchmark::kMillisecond);

void ScissorOverAStar(benchmark::State& state)
{
    MakeScissor(state, static_cast<int>(state.range(0)) / 2, 100);
}
BENCHMARK(ScissorOverAStar)->ArgName("points")->Arg(41)->Arg(401)->Unit(benchmark::kMillisecond);

void SectionsAlongAWave(benchmark::State& state)
{
    const int count = static_cast<int>(state.range(0));
    std::vector<float> points;
    for (int i = 0; i < count; ++i) {
        const float x = 1000.f * static_cast<float>(i) / static_cast<float>(count) - 500;
        points.insert(points.end(), {x, 100 * std::sin(x / 40), 0});
    }
    const auto profile = QRTRef<QRTVisClippingProfile>::Take(QRTVisClippingProfile::Create({}, {0, 0, 1}, 1));
    profile->SetPolygon(count, points.data());
    for (auto _ : state) {
        const auto filter = QRTRef<QRTVisClippingSectionsFilter>::Take(QRTVisClippingSectionsFilter::Create());
        filter->AddClippingGeom(profile.Get());
        ::list<QRTVisTetrahedron> cells;
        benchmark::DoNotOptimize(filter->GetTetraedronList(cells));
    }
}
BENCHMARK(SectionsAlongAWave)->ArgName("points")->Arg(30)->Arg(300)->Arg(3000)->Unit(benchmark::kMillisecond);

} // namespace
