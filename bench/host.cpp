// What a host does with an assembly between two frames: parts of a hundred shapes, each with a place of its own, in bags of
// a hundred. Times are for each part that is touched.
#include "Bags.h"
#include "reps3d/QRT3DBagRep.h"

#include <benchmark/benchmark.h>

#include <vector>

namespace {

constexpr int ShapeCount = 100, InBag = 100;

class Assembly
{
public:
    explicit Assembly(int partCount)
    {
        std::vector<QRT3DRep*> shapes(ShapeCount);
        for (QRT3DRep*& shape : shapes) {
            shape = new QRT3DRep;
            shape->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 1, 0));
        }
        for (int i = 0; i < partCount; ++i) {
            parts.push_back(new QRT3DBagRep);
            parts.back()->AddChild(*shapes[static_cast<std::size_t>(i * 7 % ShapeCount)]);
            parts.back()->SetMatrix(QRT4x4Matrix(QRTMathVectorf(3 * static_cast<float>(i), 0, 0)));
        }
        root = PutInBags(parts, InBag);
    }
    ~Assembly() { root->Destroy(); }

    QRT3DBagRep* root;
    std::vector<QRT3DBagRep*> parts;
};

void CountParts(benchmark::State& state)
{
    state.counters["time/part"] =
        benchmark::Counter(static_cast<double>(state.range(0)),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void Sizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(10000)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);
}

void HighlightWithAllBelow(benchmark::State& state)
{
    const Assembly assembly(static_cast<int>(state.range(0)));
    int on = 0;
    for (auto _ : state)
        assembly.root->SetHighlightMode(on ^= 1, 1);
    CountParts(state);
}
BENCHMARK(HighlightWithAllBelow)->Apply(Sizes);

/// Each new bag hangs in the last one: none of them may stand above it.
void BuildDownwards(benchmark::State& state)
{
    for (auto _ : state) {
        std::vector<QRT3DBagRep> bags(static_cast<std::size_t>(state.range(0)));
        for (std::size_t i = 1; i < bags.size(); ++i)
            bags[i - 1].AddChild(bags[i]);
    }
    CountParts(state);
}
BENCHMARK(BuildDownwards)->Apply(Sizes);

} // namespace
