// What a cut with many points costs before its first frame: scissors over polygons, and sections along a polyline. And what
// a frame costs whose plane cuts many solids in one spot, as bags place them that hang in several others.
#include "basics/list.h"
#include "clipping/QRTVisClippingFilter.h"
#include "clipping/QRTVisClippingProfile.h"
#include "clipping/QRTVisClippingSectionsFilter.h"
#include "clipping/QRTVisPolygonalScissorFilter.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "looks/ViewModes.h"
#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCuboidRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "viewers/QRTViz3DWebViewer.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <random>
#include <vector>

namespace {

/// The step leads from corner to corner round a circle; every other pair of them stands further in.
void MakeScissor(benchmark::State& state, int step, double inner)
{
    const int count = static_cast<int>(state.range(0));
    std::vector<float> points;
    // Bit 1 of i changes every two points, so two stand at the inner radius and the next two at
    // 100. With 40 points, step 1 and an inner radius of 90 this makes ten teeth.
    for (int i = 0; i < count; ++i) {
        const double angle = 2 * QRTPI * i * step / count, radius = i & 2 ? 100 : inner;
        points.push_back(static_cast<float>(radius * std::cos(angle)));
        points.push_back(static_cast<float>(radius * std::sin(angle)));
    }
    // The filter is let go within the loop, so its end is timed along with its making.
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
    // Half the points per step leads almost straight across: with 41 points each step is 20/41 of
    // a turn, about 176 degrees, so the edges cross near the middle. The counts must be odd, so
    // that the steps reach each point before they come back to the first.
    MakeScissor(state, static_cast<int>(state.range(0)) / 2, 100);
}
BENCHMARK(ScissorOverAStar)->ArgName("points")->Arg(41)->Arg(401)->Unit(benchmark::kMillisecond);

void SectionsAlongAWave(benchmark::State& state)
{
    const int count = static_cast<int>(state.range(0));
    std::vector<float> points;
    for (int i = 0; i < count; ++i) {
        // x runs from -500 to just under 500, which holds about four waves. So 30 points give a
        // coarse line and 3000 a smooth one, of the same shape.
        const float x = 1000.f * static_cast<float>(i) / static_cast<float>(count) - 500;
        points.insert(points.end(), {x, 100 * std::sin(x / 40), 0});
    }
    const auto profile = QRTRef<QRTVisClippingProfile>::Take(QRTVisClippingProfile::Create({}, {0, 0, 1}, 1));
    profile->SetPolygon(count, points.data());
    for (auto _ : state) {
        // A new filter in each pass, so the cells aren't asked of one that has already given them.
        // The profile is built once, outside the timing.
        const auto filter = QRTRef<QRTVisClippingSectionsFilter>::Take(QRTVisClippingSectionsFilter::Create());
        filter->AddClippingGeom(profile.Get());
        ::list<QRTVisTetrahedron> cells;
        benchmark::DoNotOptimize(filter->GetTetraedronList(cells));
    }
}
BENCHMARK(SectionsAlongAWave)->ArgName("points")->Arg(30)->Arg(300)->Arg(3000)->Unit(benchmark::kMillisecond);

/// So many lie in each spot, in one place or a little apart.
void SolidsInTheSameSpots(benchmark::State& state)
{
    // The first number counts solids, not bags, and both should be multiples of InBag. 10,000
    // solids with 100 in a spot make 100 spots of 25 bags each.
    const int count = static_cast<int>(state.range(0)), inSpot = static_cast<int>(state.range(1));
    const float apart = state.range(2) ? 4 : 0;
    constexpr int InBag = 4;
    // One bag with four solids, 10 to 13 wide, hangs in each of the bags below. The solids exist
    // once, and just the matrices differ.
    auto* const few = new QRT3DBagRep;
    for (int i = 0; i < InBag; ++i) {
        const float size = 10 + static_cast<float>(i);
        few->AddChild(*QRT3DCuboidRep::CreateRep({0, 0, -5}, {size, 0, 0}, {0, size, 0}, {0, 0, 10}, 5));
    }
    auto* const root = new QRT3DFilterBagRep;
    std::mt19937 random(1);
    // Shifts by less than 4. With spots 20 apart and solids at most 13 wide, neighbouring spots
    // still don't touch.
    const auto step = [&] { return apart * static_cast<float>(random() % 1000) / 1000; };
    const int spots = count / inSpot, row = static_cast<int>(std::ceil(std::sqrt(spots)));
    for (int spot = 0; spot < spots; ++spot)
        for (int i = 0; i < inSpot; i += InBag) {
            auto* const bag = new QRT3DBagRep;
            bag->AddChild(*few);
            bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(20 * static_cast<float>(spot % row) + step(),
                                                       20 * static_cast<float>(spot / row) + step(), 0)));
            root->AddChild(*bag);
        }
    const float point[] = {0, 0, 0}, kept[] = {0, 0, -1};
    const int value = 0;
    root->AddFilter(QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, point, kept, &value)).Get());
    const auto viewer = QRTMake<QRTViz3DWebViewer>("Cut", 400, 300);
    viewer->GetSupport()->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
    viewer->AddRep(root);
    viewer->Reframe();
    for (auto _ : state)
        viewer->GetSupport()->Draw();
    viewer->RemoveRep(root);
}
// Four to 10,000 solids in a spot at the same total show what crowding costs; the last row has ten
// times as many solids at the crowding of the second.
BENCHMARK(SolidsInTheSameSpots)
    ->ArgNames({"solids", "inSpot", "apart"})
    ->Args({10000, 4, 0})
    ->Args({10000, 100, 1})
    ->Args({10000, 1000, 1})
    ->Args({10000, 10000, 0})
    ->Args({10000, 10000, 1})
    ->Args({100000, 100, 1})
    ->Unit(benchmark::kMillisecond);

} // namespace
