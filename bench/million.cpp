// What a million parts ask: entering and leaving lists and bags, the table of a stream's attributes, and the sorts.
#include "basics/QRTVisMultipleSort.h"
#include "basics/list.h"
#include "foundation/QRTRepPath.h"
#include "reps3d/QRT3DBagRep.h"
#include "streams/QRTStreamer.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <array>
#include <numeric>
#include <random>
#include <vector>

namespace {

constexpr int Million = 1000000;

// The values travel as benchmark arguments, so they appear as 0, 1 and 2 in the names of the runs.
enum Order { FirstToLast, LastToFirst, AtRandom };
// Must stand before the registrations that use it: objects at namespace scope in one file are
// initialized from top to bottom.
const std::vector<std::int64_t> everyOrder{FirstToLast, LastToFirst, AtRandom};

// Expects the values in ascending order, which FirstToLast leaves as it is. The generator is made
// anew with the same seed, so equal sizes are shuffled alike in each run.
template <class T>
void Arrange(std::vector<T>& values, std::int64_t order)
{
    if (order == LastToFirst)
        std::reverse(values.begin(), values.end());
    else if (order == AtRandom)
        std::shuffle(values.begin(), values.end(), std::mt19937(1));
}

// Of 64 bytes, so that neighbouring parts do not have neighbouring addresses as small values
// would.
struct Part
{
    int number[16];
};

// Pointers to consecutive elements of one static array. The count must not exceed a million, or
// the pointers would run past its end.
std::vector<Part*> GetParts(std::int64_t count)
{
    static std::vector<Part> parts(Million);
    std::vector<Part*> pointers(count);
    std::iota(pointers.begin(), pointers.end(), parts.data());
    return pointers;
}

// ---- lists

void Enter(benchmark::State& state)
{
    const std::vector<Part*> parts = GetParts(state.range(0));
    for (auto _ : state) {
        list<Part> children;
        // Each call must find out whether the part is in the list already, and here it is not. The
        // end of the list at the close of the iteration is timed as well.
        for (Part* part : parts)
            children.AppendIfAbsent(part);
        benchmark::DoNotOptimize(children.Size());
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(Enter)->Arg(1000)->Arg(100000)->Arg(Million)->Unit(benchmark::kMillisecond);

void Leave(benchmark::State& state)
{
    std::vector<Part*> parts = GetParts(state.range(0));
    list<Part> all;
    for (Part* part : parts)
        all.AppendIfAbsent(part);
    // Only the order of leaving changes; the list was filled before and keeps the order of the
    // addresses.
    Arrange(parts, state.range(1));
    for (auto _ : state) {
        state.PauseTiming();
        // The loop empties the list, so each iteration starts from an untimed copy of the full
        // one.
        list<Part> children = all;
        state.ResumeTiming();
        for (Part* part : parts)
            children.RemoveItem(part);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(Leave)
    ->ArgsProduct({{1000, 100000, Million}, everyOrder})
    ->ArgNames({"", "order"})
    ->Unit(benchmark::kMillisecond);

/// What an edited assembly pays: one part leaves, then all others are visited.
void LeaveAndVisit(benchmark::State& state)
{
    const std::vector<Part*> parts = GetParts(state.range(0));
    list<Part> children;
    for (Part* part : parts)
        children.AppendIfAbsent(part);
    for (auto _ : state) {
        Part* const part = children[children.Size() / 2];
        children.RemoveItem(part);
        // Adding up the addresses makes the loop read each pointer, and the sum is handed on so
        // that the visit cannot be optimized away. Overflow wraps harmlessly in an unsigned type.
        std::uintptr_t sum = 0;
        for (const Part* child : children)
            sum += reinterpret_cast<std::uintptr_t>(child);
        benchmark::DoNotOptimize(sum);
        // Puts the part back at the end, so that the list has the same size in each iteration.
        children.Append(part);
    }
}
BENCHMARK(LeaveAndVisit)->Arg(1000)->Arg(100000)->Arg(Million)->Unit(benchmark::kMicrosecond);

void OneElementEach(benchmark::State& state)
{
    const std::vector<Part*> parts = GetParts(Million);
    // The lists live through all iterations: filling and emptying are timed, construction is not.
    std::vector<list<Part>> parents(Million);
    for (auto _ : state) {
        for (int i = 0; i < Million; ++i)
            parents[i].Append(parts[i]);
        for (list<Part>& list : parents)
            list.RemoveAll();
    }
    state.SetItemsProcessed(state.iterations() * Million);
}
BENCHMARK(OneElementEach)->Unit(benchmark::kMillisecond);

// ---- reps

QRT3DRep* MakeBox()
{
    auto* const box = new QRT3DRep;
    // The bounds are given by hand, a unit sphere at the origin, since the rep has no geometry.
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 1, 0));
    return box;
}

// Whether the shared box ends while the bags still hold it, or is left to the bags.
enum FirstToEnd { BoxFirst, BagsFirst };

/// A part that is used a million times.
void OneBoxUnderAllBags(benchmark::State& state)
{
    for (auto _ : state) {
        QRT3DRep* const box = MakeBox();
        std::vector<QRT3DBagRep*> bags(state.range(0));
        for (QRT3DBagRep*& bag : bags) {
            bag = new QRT3DBagRep;
            bag->AddChild(*box);
        }
        // The box has every bag as a parent at this point, so its end has to reach each of them.
        // The bags then end without it.
        if (state.range(1) == BoxFirst)
            box->Destroy();
        for (QRT3DBagRep* const bag : bags)
            bag->Destroy(); // the last one with the box that is left to it
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(OneBoxUnderAllBags)
    ->ArgsProduct({{1000, 100000, Million}, {BoxFirst, BagsFirst}})
    ->ArgNames({"", "first"})
    ->Unit(benchmark::kMillisecond);

// How the boxes go: taken out of the bag and then destroyed, destroyed while still in it, or left
// to the end of the bag.
enum End { Removed, Destroyed, WithTheirBag };

/// Boxes enter one bag, are measured, and go one by one.
void AllBoxesUnderOneBag(benchmark::State& state)
{
    for (auto _ : state) {
        auto* const bag = new QRT3DBagRep;
        std::vector<QRT3DRep*> boxes(state.range(0));
        for (QRT3DRep*& box : boxes) {
            box = MakeBox();
            bag->AddChild(*box);
        }
        // Asks for the bounds before anything leaves, so that the removals meet a bag that has
        // been measured.
        benchmark::DoNotOptimize(bag->GetBoundingElement().GetRadius());
        if (state.range(1) == Removed)
            for (QRT3DRep* const box : boxes)
                bag->RemoveChild(*box);
        // Boxes that were removed no longer belong to the bag, and those of the second kind end
        // while in it, so both are destroyed here. The third kind is left to bag->Destroy, and
        // destroying those here as well would make it the second kind.
        if (state.range(1) != WithTheirBag)
            for (QRT3DRep* const box : boxes)
                box->Destroy();
        bag->Destroy();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(AllBoxesUnderOneBag)
    ->ArgsProduct({{1000, 100000, Million}, {Removed, Destroyed, WithTheirBag}})
    ->ArgNames({"", "end"})
    ->Unit(benchmark::kMillisecond);

/// Each child ends while a path leads to it, and its bag is asked for its bounds now and then.
void PathsToBoxesThatEnd(benchmark::State& state)
{
    for (auto _ : state) {
        auto* const bag = new QRT3DBagRep;
        std::vector<QRT3DRep*> boxes(state.range(0));
        std::vector<QRTRepPath> paths(state.range(0));
        for (std::size_t i = 0; i < boxes.size(); ++i) {
            boxes[i] = MakeBox();
            bag->AddChild(*boxes[i]);
            // A path leads from the top down: the bag first, then the box in it.
            paths[i].AddRep(*bag);
            paths[i].AddRep(*boxes[i]);
        }
        for (std::size_t i = 0; i < boxes.size(); ++i) {
            boxes[i]->Destroy();
            // Asked at 0, 1000, 2000 and so on: once for 1,000 boxes, 1,000 times for a million.
            // Asking after each box would let the measuring of the bounds dominate.
            if (i % 1000 == 0)
                benchmark::DoNotOptimize(bag->GetBoundingElement().GetRadius());
            // Checks in the timed loop that the end of the box has reached the path; otherwise the
            // run is marked as failed.
            if (paths[i].IsValid())
                state.SkipWithError("a path leads to a box that has ended");
        }
        bag->Destroy();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(PathsToBoxesThatEnd)->Arg(1000)->Arg(100000)->Arg(Million)->Unit(benchmark::kMillisecond);

// ---- attributes

void WriteColours(benchmark::State& state)
{
    QRTStreamer stream;
    stream.SetCompressionFlags(QRTStreamer::AttributeTable);
    QRTGraphicAttributeSet attribute;
    attribute.SetColor(QRTGraphicAttributeSet::DirectColor);
    for (auto _ : state) {
        stream.Reset();
        for (unsigned i = 0; i < Million; ++i) {
            // The argument is the number of different colours: with 10 the same ten values return
            // over and over, with a million no value returns within an iteration.
            attribute.SetColorRGBA(i % static_cast<unsigned>(state.range(0)));
            stream.WriteAttribute(attribute);
        }
    }
    state.SetItemsProcessed(state.iterations() * Million);
}
BENCHMARK(WriteColours)->Arg(10)->Arg(100000)->Arg(Million)->Unit(benchmark::kMillisecond);

// ---- sorts

using Point = std::array<float, 3>;

/// Each point of a grid belongs to several triangles.
std::vector<Point> GetPoints(std::int64_t order)
{
    // Each point occurs five times in a row, which makes 200,000 different ones from 200 columns
    // of 1,000. Index 5007 gives x = 1 and y = 1001 % 1000 = 1. As generated, the points are
    // already sorted by x, then y.
    std::vector<Point> points;
    for (int i = 0; i < Million; ++i)
        points.push_back({float(i / 5000), float(i / 5 % 1000), 0});
    Arrange(points, order);
    return points;
}

void SortMultiple(benchmark::State& state)
{
    const std::vector<Point> points = GetPoints(state.range(0));
    // MultipleSort is given the number of floats, 3 * Million, and the permutation has room for as
    // many entries; MultipleSortOpt below is given the number of points.
    std::vector<int> permutation(3 * Million);
    for (auto _ : state) {
        // A fresh copy, so that each iteration starts from the same order. The copy is timed here
        // and in SortStandard.
        std::vector<Point> sorted = points;
        MultipleSort(sorted.data()->data(), 3, 3 * Million, permutation.data());
    }
}
BENCHMARK(SortMultiple)->ArgsProduct({everyOrder})->ArgName("order")->Unit(benchmark::kMillisecond);

void SortMultipleOpt(benchmark::State& state)
{
    std::vector<Point> points = GetPoints(state.range(0));
    std::vector<int> permutation(Million);
    for (auto _ : state) {
        // The pointers are collected anew in each iteration, so that the sort finds them in the
        // given order; collecting them is part of the time.
        std::vector<float*> sorted;
        for (Point& point : points)
            sorted.push_back(point.data());
        MultipleSortOpt(sorted.data(), 3, Million, permutation.data());
    }
}
BENCHMARK(SortMultipleOpt)->ArgsProduct({everyOrder})->ArgName("order")->Unit(benchmark::kMillisecond);

/// To compare with.
void SortStandard(benchmark::State& state)
{
    const std::vector<Point> points = GetPoints(state.range(0));
    for (auto _ : state) {
        std::vector<Point> sorted = points;
        // Arrays compare element by element, so this sorts by x, then y, then z.
        std::sort(sorted.begin(), sorted.end());
        // Makes the compiler treat memory as read, so that the sorted values cannot be dropped as
        // unused.
        benchmark::ClobberMemory();
    }
}
BENCHMARK(SortStandard)->ArgsProduct({everyOrder})->ArgName("order")->Unit(benchmark::kMillisecond);

} // namespace
