/*
 * Times the culling of a large grid of boxes and the playing of the display list that culling
 * fills. A scene is built at its first use for a pair of leaf count and order, then shared by
 * later benchmarks of the process, so whatever a benchmark adds to it must be taken out again.
 * Cull fills the camera's display list, the benchmark reads or plays it, and ResetDL has to follow
 * before the next Cull. A static initializer enters a do-nothing driver function before main, so
 * playing ends there.
 */
#include "Bags.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "renders/QRTPooledDisplayList.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "support/QRTSupport.h"
#include "system/QRTLibraries.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <random>

// A frame of an assembly: 1,000, 100,000 or 1,000,000 boxes in bags of 100, all in sight. Times are for each leaf.

namespace {

constexpr int WidthOfBag = 100;

/// The driver that the frame is made for: it takes runs of faces and edges.
const bool isDriverEntered = [] {
    // The plus sign turns the lambda without captures into a plain function pointer, which
    // reinterpret_cast can take. It answers 0 to code 150 and 1 to others.
    const auto answer = +[](std::int32_t code) -> std::int64_t { return code != 150; };
    QRTSetEntryPoint("QRTVisOpenGL.dll", "Driver_DrawMenb", reinterpret_cast<void*>(answer));
    return true;
}();

// A cube from -1 to 1 on each axis. Its corners are not shared between faces: each face has four
// vertices of its own, so that each can carry the flat normal of its face.
QRT3DCustomRep* MakeBox()
{
    std::vector<float> vertices, normals;
    std::vector<int> triangles;
    for (int axis = 0; axis < 3; ++axis)
        for (const float side : {-1.f, 1.f}) {
            // An index into the array of floats, not a vertex number: the second face starts at
            // 12, and its last corner is 12 + 3 * 3 = 21.
            const int first = static_cast<int>(vertices.size());
            for (int corner = 0; corner < 4; ++corner) {
                float point[3];
                point[axis] = side;
                // The corners run round the square as (-1,-1), (1,-1), (1,1), (-1,1) on the two
                // other axes, so 0,1,2 and 0,2,3 split it along one diagonal.
                point[(axis + 1) % 3] = corner == 1 || corner == 2 ? 1 : -1;
                point[(axis + 2) % 3] = corner >= 2 ? 1 : -1;
                vertices.insert(vertices.end(), point, point + 3);
                for (int i = 0; i < 3; ++i)
                    normals.push_back(i == axis ? side : 0);
            }
            for (const int corner : {0, 1, 2, 0, 2, 3})
                triangles.push_back(first + 3 * corner);
        }
    // 6 faces of 4 corners with 3 coordinates give 72 floats, for vertices and normals alike; 36
    // indices make 12 triangles.
    const int floats = static_cast<int>(vertices.size());
    auto* const face = new QRT3DFaceGP(vertices.data(), floats, normals.data(), floats, triangles.data(),
                                       static_cast<int>(triangles.size()) / 3, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                       nullptr, 0, 5);
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::SolidType);
    auto* const box = new QRT3DCustomRep(face, look);
    box->SetGraphicAttributeSet(look);
    // The corner (1,1,1) lies sqrt(3) from the centre, so the sphere just encloses the cube.
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), std::sqrt(3.f), 0));
    return box;
}

struct Scene
{
    Scene(int leafCount, bool isScattered)
    {
        // The fixed seed gives the same scattered order in each run, so that runs can be compared.
        std::mt19937 random(1);
        // The smallest cube of places that holds the leaves: 100,000 has a cube root of about
        // 46.4, so the side is 47 and the last places stay empty.
        const int side = static_cast<int>(std::ceil(std::cbrt(leafCount)));
        constexpr float Step = 4;
        for (int i = 0; i < leafCount; ++i)
            leaves.push_back(new QRT3DBagRep);
        // Shuffled before places are given: neighbours in space and in a bag are then leaves that
        // were allocated at different times, while the geometry stays the same.
        if (isScattered)
            std::shuffle(leaves.begin(), leaves.end(), random);
        QRT3DCustomRep* const box = MakeBox();
        for (int i = 0; i < leafCount; ++i) {
            // With a side of 10, leaf 123 stands in column 3, row 2, layer 1, at (12, 8, 4). Boxes
            // are 2 wide, so a step of 4 leaves gaps of 2.
            const QRTMathVectorf place(i % side * Step, i / side % side * Step, i / side / side * Step);
            leaves[i]->SetMatrix(QRT4x4Matrix(place));
            leaves[i]->AddChild(*box);
        }
        camera.AddRep(PutInBags(leaves, WidthOfBag));

        // With a side of 10, middle is 20 and distance 120: the eye stands at (20, 20, 140) and
        // looks back along -z.
        const float middle = side * Step / 2, distance = side * Step * 3;
        camera.SetMain3DViewpoint(1);
        camera.Set(QRTMathPointf(middle, middle, middle + distance), QRTMathDirectionf(0, 0, -1),
                   QRTMathDirectionf(0, 1, 0));
        camera.SetFocus(distance);
        camera.SetNearFar(Pixels, Pixels, 4);
        support.SetCullingPrecision(0);
        views.Append(&camera);
    }

    // Leaves the camera's display list filled; the caller has to call ResetDL once it is done with
    // the list.
    void Cull(bool withBlocks)
    {
        QRTCullingRender render(support);
        if (withBlocks)
            render.UseLeafBlocks();
        render.Draw(views, 0, 0);
    }

    static constexpr int Pixels = 2000;
    QRTSupport support{Pixels, Pixels, nullptr};
    QRT3DViewpoint camera;
    list<QRTViewpoint> views;
    std::vector<QRT3DBagRep*> leaves;
};

Scene& GetScene(int leafCount, bool isScattered)
{
    static std::map<std::pair<int, bool>, Scene*> scenes; // as long as the process
    // A new key gets a null pointer, and the reference lets the new scene be stored without a
    // second search.
    Scene*& scene = scenes[{leafCount, isScattered}];
    if (!scene)
        scene = new Scene(leafCount, isScattered);
    return *scene;
}

void CountLeaves(benchmark::State& state)
{
    // The library multiplies the count by the iterations, divides by the time and inverts: 10
    // iterations over 1,000 leaves in 10 ms show as 1 microsecond.
    state.counters["time/leaf"] =
        benchmark::Counter(static_cast<double>(state.range(0)),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void Culling(benchmark::State& state, bool withBlocks, int movingOneIn)
{
    Scene& scene = GetScene(static_cast<int>(state.range(0)), state.range(1) != 0);
    // An untimed frame, since the list must be filled before its elements can be counted.
    scene.Cull(withBlocks);
    const QRTPooledDisplayList& displayList = *scene.camera.GetFilledDisplayList()[0];
    state.counters["bytes/leaf"] = static_cast<double>(displayList.GetNbElem(QRTSolids)) * 12 / state.range(0);
    scene.support.ResetDL(scene.views);
    float shift = 0;
    for (auto _ : state) {
        // 0 means that nothing moves. With 1000, leaves 0, 1000, 2000 and so on move.
        if (movingOneIn) {
            // Shift alternates between 0.1 and 0, so the leaves step by +0.05, then -0.05, and
            // swing about their places instead of wandering off.
            shift = 0.1f - shift;
            for (std::size_t i = 0; i < scene.leaves.size(); i += movingOneIn) {
                QRT4x4Matrix matrix = *scene.leaves[i]->GetMatrix();
                QRTMathVectorf place;
                matrix.GetTranslation(place);
                matrix.SetTranslation(place + QRTMathVectorf(shift - 0.05f, 0, 0));
                scene.leaves[i]->SetMatrix(matrix);
            }
        }
        scene.Cull(withBlocks);
        scene.support.ResetDL(scene.views);
    }
    CountLeaves(state);
}

/// One part leaves a bag that holds all of them and comes back, then a frame is culled.
void ReplacingInAWideBag(benchmark::State& state)
{
    Scene& scene = GetScene(static_cast<int>(state.range(0)), false);
    auto* const bag = new QRT3DBagRep;
    for (QRT3DBagRep* leaf : scene.leaves)
        bag->AddChild(*leaf);
    // The leaves still hang in their grid bags too, so a frame now reaches them by two ways.
    scene.camera.AddRep(bag);
    const auto replaceOne = [&] {
        QRT3DBagRep& part = *scene.leaves[scene.leaves.size() / 2];
        bag->RemoveChild(part);
        bag->AddChild(part);
        scene.Cull(true);
        scene.support.ResetDL(scene.views);
    };
    replaceOne();
    replaceOne(); // from then on the bag keeps its children's bounds
    for (auto _ : state)
        replaceOne();
    // The scene outlives this benchmark, so the bag must be out of the camera before it ends.
    scene.camera.RemoveRep(bag);
    bag->Destroy();
}
BENCHMARK(ReplacingInAWideBag)->Arg(1000)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMicrosecond);

/// Everything from the display list up to the driver, which does nothing.
void Playing(benchmark::State& state)
{
    Scene& scene = GetScene(static_cast<int>(state.range(0)), state.range(1) != 0);
    // Culled once; the loop then plays the same list again and again, between BeginDraw and
    // EndDraw.
    scene.Cull(true);
    QRTDrawRender render(scene.support);
    render.BeginDraw(scene.camera);
    for (auto _ : state)
        render.DrawDLL(scene.camera.GetFilledDisplayList(), QRTSolids);
    render.EndDraw(scene.camera);
    scene.support.ResetDL(scene.views);
    CountLeaves(state);
}

void Sizes(benchmark::internal::Benchmark* benchmark)
{
    // The names follow the order of the arguments: range(0) is the leaf count, range(1) the
    // scattering.
    benchmark->ArgNames({"leaves", "scattered"})->Unit(benchmark::kMicrosecond);
    for (const int scattered : {0, 1})
        for (const int leaves : {1'000, 100'000, 1'000'000})
            benchmark->Args({leaves, scattered});
}

BENCHMARK_CAPTURE(Culling, still, true, 0)->Apply(Sizes);
BENCHMARK_CAPTURE(Culling, one_in_1000_moves, true, 1000)->Apply(Sizes);
BENCHMARK_CAPTURE(Culling, one_by_one, false, 0)->Apply(Sizes);
BENCHMARK(Playing)->Apply(Sizes);

} // namespace
