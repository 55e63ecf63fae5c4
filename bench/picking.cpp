// What lies under the cursor: in an assembly of a million parts, however it is arranged, and on one large face.
#include "Bags.h"

#include "clipping/QRTVisClippingFilter.h"
#include "clipping/QRTVisClippingProfile.h"
#include "clipping/QRTVisClippingSectionsFilter.h"
#include "picking/QRTPickPathList.h"
#include "picking/QRTPickingRender.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"
#include "primitives3d/compact/QRTVizSimplePrimitiveSet.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRTVizVertexBufferRep.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <map>
#include <random>

namespace {

constexpr int Side = 100; // of the cube that the parts fill
constexpr float Distance = 10;

class Support : public QRTSupport
{
public:
    Support() : QRTSupport(1600, 1200, nullptr) {}
};

QRTGraphicAttributeSet GetLook()
{
    QRTGraphicAttributeSet look;
    look.SetType(3);
    return look;
}

/// A ball of 288 triangles.
QRT3DRep* MakeShape()
{
    constexpr int Rings = 12;
    std::vector<float> points;
    std::vector<int> triangles;
    for (int i = 0; i <= Rings; ++i)
        for (int k = 0; k <= Rings; ++k) {
            const float a = 3.14159f * static_cast<float>(i) / Rings, b = 6.28318f * static_cast<float>(k) / Rings;
            points.insert(points.end(),
                          {3 * std::sin(a) * std::cos(b), 3 * std::sin(a) * std::sin(b), 3 * std::cos(a)});
            const int here = 3 * (i * (Rings + 1) + k), below = here + 3 * (Rings + 1);
            if (i < Rings && k < Rings)
                triangles.insert(triangles.end(), {here, below, here + 3, here + 3, below, below + 3});
        }
    auto* const face = new QRT3DFaceGP(
        points.data(), static_cast<int>(points.size()), points.data(), static_cast<int>(points.size()),
        triangles.data(), static_cast<int>(triangles.size()) / 3, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
        QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals);
    auto* const rep = new QRT3DCustomRep(face, GetLook());
    rep->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 3.01f, 0));
    return rep;
}

enum Arrangement { Neighbours, Flat, StrewnBags, StrewnFlat };

QRT3DRep* MakeAssembly(std::int64_t arrangement)
{
    std::vector<QRT3DBagRep*> parts;
    std::vector<QRT3DRep*> shapes;
    std::generate_n(std::back_inserter(shapes), 100, MakeShape);
    std::mt19937 random(3);
    for (int i = 0; i < Side * Side * Side; ++i) {
        auto* const part = new QRT3DBagRep;
        // Neighbours of four by four by four follow each other, and these as well.
        const int inner = i % 125, outer = i / 125;
        const int x = inner % 5 + 5 * (outer % 20), y = inner / 5 % 5 + 5 * (outer / 20 % 20),
                  z = inner / 25 + 5 * (outer / 400);
        const float angle = static_cast<float>(random() % 100) / 10;
        const QRT4x4Matrix turn(QRTMathVectorf(angle, 1, 0), QRTMathPointf());
        const auto at = [](int place) { return Distance * (static_cast<float>(place) - Side / 2.f); };
        part->SetMatrix(turn * QRT4x4Matrix(QRTMathVectorf(at(x), at(y), at(z))));
        part->AddChild(*shapes[random() % shapes.size()]);
        parts.push_back(part);
    }
    if (arrangement == StrewnBags || arrangement == StrewnFlat)
        std::shuffle(parts.begin(), parts.end(), random);
    return PutInBags(std::move(parts), arrangement == Neighbours   ? 125
                                       : arrangement == StrewnBags ? 1000
                                                                   : Side * Side * Side);
}

enum CutKind { Whole, Plane, Steps };

/// Rolling hills of ten million triangles.
QRT3DRep* MakeFace(bool isShuffled)
{
    constexpr unsigned Width = 2237;
    std::vector<float> points;
    std::vector<std::array<unsigned, 3>> triangles;
    for (unsigned y = 0; y < Width; ++y)
        for (unsigned x = 0; x < Width; ++x) {
            const float u = static_cast<float>(x) / Width * 1000 - 500, v = static_cast<float>(y) / Width * 1000 - 500;
            points.insert(points.end(), {u, v, 30 * std::sin(u / 50) * std::cos(v / 70)});
            const unsigned here = y * Width + x;
            if (x + 1 < Width && y + 1 < Width) {
                triangles.push_back({here, here + 1, here + Width});
                triangles.push_back({here + 1, here + Width + 1, here + Width});
            }
        }
    if (isShuffled)
        std::shuffle(triangles.begin(), triangles.end(), std::mt19937(1));
    auto** const faces = new QRTVizPrimitive*[1];
    faces[0] = new QRTViz3DFace(triangles.data(), static_cast<unsigned>(triangles.size()), nullptr, 0, nullptr, nullptr,
                                0, nullptr, 2, nullptr, 1);
    const QRTGraphicAttributeSet look = GetLook();
    auto** const sets = new QRTVizPrimitiveSet*[1];
    sets[0] = new QRTVizSimplePrimitiveSet(1, faces, &look, QRTVizFaces, 0);
    auto* const buffer =
        new QRTVizOptimizedVertexBuffer(Width * Width, 0, points.data(), nullptr, nullptr, 0, nullptr, nullptr);
    QRT3DRep* const rep = QRTVizVertexBufferRep::CreateRep(buffer, 1, sets);
    buffer->Release();
    rep->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 720, 0));
    return rep;
}

/// A view of the scene, in which the cursor hovers.
class Hover
{
public:
    explicit Hover(QRT3DRep* scene)
        : _camera(QRTMake<QRT3DViewpoint>(QRTMathPointf(900, 700, 1100), QRTMathDirectionf(-9, -7, -11),
                                          QRTMathDirectionf(0, 1, 0), 1.f, 5000.f, QRTPerspectiveProjection, 1500.f))
    {
        _camera->SetMain3DViewpoint(1);
        _camera->AddRep(scene);
        _views.Append(_camera.Get());
    }

    int Pick(bool forgetsAll = false)
    {
        _step += 1;
        const float x = 800 + 300 * std::sin(_step * 0.37f), y = 600 + 250 * std::cos(_step * 0.23f);
        QRTPickPathList hits;
        QRTPickingRender render(_support, x, y, 4, 4, hits);
        render.Draw(_views, 0, 0);
        hits.SortGraphicAttributeSet(QRTPickByDepth);
        (void)forgetsAll;
        return hits.GetPathCount();
    }

private:
    Support _support;
    QRTRef<QRT3DViewpoint> _camera;
    ::list<QRTViewpoint> _views;
    float _step = 0;
};

void Measure(benchmark::State& state, Hover& hover)
{
    using Clock = std::chrono::steady_clock;
    const auto getMilliseconds = [](Clock::duration time) {
        return std::chrono::duration<double, std::milli>(time).count();
    };
    static std::map<const Hover*, double> firsts;
    if (!firsts.contains(&hover)) {
        const auto start = Clock::now();
        hover.Pick();
        firsts[&hover] = getMilliseconds(Clock::now() - start);
    }
    std::vector<double> times;
    double hits = 0;
    for (auto _ : state) {
        const auto start = Clock::now();
        hits += hover.Pick();
        times.push_back(getMilliseconds(Clock::now() - start));
    }
    std::ranges::sort(times);
    state.counters["first, ms"] = firsts[&hover];
    state.counters["median, ms"] = times[times.size() / 2];
    state.counters["worst, ms"] = times.back();
    state.counters["hits"] = hits / static_cast<double>(times.size());
}

void Assembly(benchmark::State& state)
{
    static std::map<std::int64_t, std::unique_ptr<Hover>> views;
    std::unique_ptr<Hover>& view = views[state.range(0)];
    if (!view)
        view = std::make_unique<Hover>(MakeAssembly(state.range(0)));
    Measure(state, *view);
}
BENCHMARK(Assembly)
    ->ArgName("arrangement")
    ->DenseRange(Neighbours, StrewnFlat)
    ->Iterations(1000)
    ->Unit(benchmark::kMillisecond);

QRTRef<QRTVisFilter> MakeCut(std::int64_t kind)
{
    const float middle[] = {0, 0, 0}, kept[] = {-1, -1, -1};
    const int unused = 0;
    if (kind == Plane)
        return QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, middle, kept, &unused));
    const auto steps = QRTRef<QRTVisClippingProfile>::Take(QRTVisClippingProfile::Create({}, {0, 1, 0}, -1));
    constexpr int Points = 11;
    std::vector<float> points;
    for (int i = 0; i < Points; ++i) {
        const auto across = static_cast<float>(100 * (i / 2) - 250), along = static_cast<float>(i % 4 / 2 * 60);
        points.insert(points.end(), {across, 0, along});
    }
    steps->SetPolygon(Points, points.data());
    auto* const filter = QRTVisClippingSectionsFilter::Create();
    filter->AddClippingGeom(steps.Get());
    return QRTRef<QRTVisFilter>::Take(filter);
}

/// The same hover over the whole assembly, and where it is cut through its middle.
void CutAssembly(benchmark::State& state)
{
    static QRT3DFilterBagRep* const scene = [] {
        auto* const bag = new QRT3DFilterBagRep;
        bag->AddChild(*MakeAssembly(Neighbours));
        return bag;
    }();
    static Hover view(scene);
    scene->EmptyFilters();
    if (state.range(0) != Whole)
        scene->AddFilter(MakeCut(state.range(0)).Get());
    Measure(state, view);
}
BENCHMARK(CutAssembly)->ArgName("cut")->DenseRange(Whole, Steps)->Iterations(1000)->Unit(benchmark::kMillisecond);

void LargeFace(benchmark::State& state)
{
    static std::map<std::int64_t, std::unique_ptr<Hover>> views;
    std::unique_ptr<Hover>& view = views[state.range(0)];
    if (!view)
        view = std::make_unique<Hover>(MakeFace(state.range(0)));
    Measure(state, *view);
}
BENCHMARK(LargeFace)->ArgName("shuffled")->Arg(0)->Arg(1)->Iterations(200)->Unit(benchmark::kMillisecond);

} // namespace
