// A million parts over ten thousand shapes: written as a scene, read back, and what it takes until they can be drawn.

#include "Bags.h"
#include "files/QRTReadVrx.h"
#include "files/QRTWriteVrx.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "tessellation/QRTSurfacicRep.h"

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <random>

namespace {

constexpr int ShapeCount = 10'000, PartCount = 1'000'000, Side = 12; // 288 triangles each

// Makes a square patch of 13 by 13 points whose heights are random, so the shapes differ in their
// coordinates but not in their size.
QRTSurfacicRep* MakeShape(std::mt19937& random)
{
    // Points and normals are in local vectors that end with this function, so the face is told to
    // copy them.
    constexpr char Copies = QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals;
    std::vector<float> points, normals;
    std::vector<int> triangles;
    for (int row = 0; row <= Side; ++row)
        for (int column = 0; column <= Side; ++column) {
            points.insert(points.end(), {static_cast<float>(column), static_cast<float>(row),
                                         static_cast<float>(random() % 100) / 100});
            normals.insert(normals.end(), {0, 0, 1});
            // Indices count floats, not points, hence the factor 3. For row 1, column 2, a is 3 *
            // (13 + 2) = 45 and above is 84, which gives the triangles 45, 48, 87 and 45, 87, 84.
            // The last row and column only add points.
            const int a = 3 * (row * (Side + 1) + column), above = a + 3 * (Side + 1);
            if (row < Side && column < Side)
                triangles.insert(triangles.end(), {a, a + 3, above + 3, a, above + 3, above});
        }
    const int floats = static_cast<int>(points.size());
    auto* const face = new QRT3DFaceGP(points.data(), floats, normals.data(), floats, triangles.data(), 2 * Side * Side,
                                       nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, Copies);
    auto* const body = QRTSurfacicRep::CreateRep();
    body->AddGeomFace(face, new QRTGraphicAttributeSet);
    // From the middle of the patch to a corner it is sqrt(72), about 8.5, and heights stay below
    // 1, so 9 holds all points.
    body->SetBoundingElement({{6, 6, 0}, 9, 0});
    body->SetEditMode(0);
    return body;
}

QRT3DBagRep* MakeScene()
{
    // The fixed seed gives the same scene in each run and in both benchmarks.
    std::mt19937 random(1);
    std::vector<QRTSurfacicRep*> shapes(ShapeCount);
    for (QRTSurfacicRep*& shape : shapes)
        shape = MakeShape(random);
    std::vector<QRT3DBagRep*> parts(PartCount);
    for (int i = 0; i < PartCount; ++i) {
        parts[i] = new QRT3DBagRep;
        parts[i]->AddChild(*shapes[i % ShapeCount]);
        // A square of 1000 by 1000 parts: part 2345 stands at x = 6900, y = 40. Patches are 12
        // wide, so a step of 20 leaves gaps.
        parts[i]->SetMatrix(QRT4x4Matrix(QRTMathVectorf(20.f * (i % 1000), 20.f * (i / 1000), 0)));
    }
    return PutInBags(parts, 100);
}

// Owns the buffer that QRTWriteVrx hands back through data and size, and frees it at the end of
// its scope. It must not be copied, or the same memory would be freed twice.
struct Bytes
{
    void* data = nullptr;
    int size = 0;
    ~Bytes() { std::free(data); }
};

void WriteMillionParts(benchmark::State& state)
{
    QRT3DBagRep* const scene = MakeScene();
    for (auto _ : state) {
        // Declared inside the loop so each write starts with an empty buffer; freeing it is part
        // of the time.
        Bytes bytes;
        if (QRTWriteVrx(scene, bytes.data, bytes.size, QRTVrxUsual))
            state.SkipWithError("not written");
        state.counters["MB"] = bytes.size / 1e6;
    }
    scene->Destroy();
}

void ReadMillionParts(benchmark::State& state)
{
    Bytes bytes;
    QRT3DBagRep* const scene = MakeScene();
    QRTWriteVrx(scene, bytes.data, bytes.size, QRTVrxUsual);
    // Only the bytes are needed from here on, so the reads don't run beside a second scene in
    // memory.
    scene->Destroy();
    for (auto _ : state) {
        QRT3DRep* const read = QRTReadVrx(bytes.data, bytes.size);
        if (!read) {
            state.SkipWithError("not read");
            break;
        }
        state.PauseTiming();
        // Taking the scene down is kept out of the time.
        read->Destroy();
        state.ResumeTiming();
    }
}

BENCHMARK(WriteMillionParts)->Unit(benchmark::kMillisecond)->Iterations(3);
BENCHMARK(ReadMillionParts)->Unit(benchmark::kMillisecond)->Iterations(3);

} // namespace
