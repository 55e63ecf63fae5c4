// Packed geometry: what it takes in memory, and how fast it is made, written and read. The memory counts what the heap
// adds, too.
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"
#include "primitives3d/compact/QRTVizSimplePrimitiveSet.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRTVizVertexBufferRep.h"
#include "streams/QRTStreamer.h"

#include <benchmark/benchmark.h>

#include <malloc.h>
#include <memory>
#include <vector>

namespace {

/// A sheet of side² vertices: its triangles one by one, or a strip for each row.
QRTViz3DFace MakeSheet(unsigned side, bool asStrips)
{
    // Numbers are offsets into an array of floats, three to a vertex, not vertex numbers. For a
    // side of 3, strips give 2 rows of 6 numbers, and single triangles give 4 cells of 6 numbers;
    // both are 8 triangles.
    std::vector<unsigned> places, lengths;
    const auto at = [side](unsigned row, unsigned column) { return 3 * (row * side + column); };
    for (unsigned row = 0; row + 1 < side; ++row) {
        // Collected for both forms, but used for strips alone: without them the strip count below
        // is 0.
        lengths.push_back(2 * side);
        for (unsigned column = 0; column < side; ++column) {
            if (asStrips)
                places.insert(places.end(), {at(row, column), at(row + 1, column)});
            else if (column + 1 < side)
                places.insert(places.end(), {at(row, column), at(row + 1, column), at(row, column + 1),
                                             at(row, column + 1), at(row + 1, column), at(row + 1, column + 1)});
        }
    }
    // One of the two counts is 0, which lets the same array be passed for triangles and for
    // strips.
    const unsigned triangleCount = asStrips ? 0 : static_cast<unsigned>(places.size() / 3);
    const unsigned stripCount = asStrips ? static_cast<unsigned>(lengths.size()) : 0;
    return {places.data(), triangleCount, places.data(), stripCount, lengths.data(), nullptr, 0, nullptr, nullptr};
}

// Two triangles for each cell between the vertices, so a side of 500 has 2 * 499 * 499 = 498,002.
// It holds for both forms of MakeSheet.
unsigned CountTriangles(unsigned side)
{
    return 2 * (side - 1) * (side - 1);
}

// The sheet is built once, outside the timing. Each pass packs a fresh copy, since the sheet must
// stay unpacked for the next one; the time therefore includes making and ending the copy.
void Make(benchmark::State& state)
{
    const QRTViz3DFace sheet = MakeSheet(static_cast<unsigned>(state.range(0)), state.range(1));
    for (auto _ : state) {
        QRTViz3DFace copy(sheet);
        benchmark::DoNotOptimize(copy.CompressIndices());
    }
    // kIsRate divides the total by the elapsed time, giving triangles per second.
    state.counters["triangles"] = benchmark::Counter(static_cast<double>(state.iterations()) *
                                                         CountTriangles(static_cast<unsigned>(state.range(0))),
                                                     benchmark::Counter::kIsRate);
}
// Vertex numbers reach 8, 224 and 249,999 for these sides: the first two fit in a byte, the last
// needs more than 16 bits.
BENCHMARK(Make)->ArgNames({"side", "strips"})->ArgsProduct({{3, 15, 500}, {0, 1}});

void Write(benchmark::State& state)
{
    const unsigned side = static_cast<unsigned>(state.range(0));
    QRTViz3DFace sheet = MakeSheet(side, state.range(1));
    QRTStreamer stream;
    stream.SetNumberOfVertices(static_cast<int>(side * side));
    for (auto _ : state) {
        // Starts over on each pass, so that the length read after the loop stands for one sheet
        // and can be multiplied by the passes.
        stream.Reset();
        sheet.Stream(stream, 0);
    }
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations()) * stream.GetLength());
}
BENCHMARK(Write)->ArgNames({"side", "strips"})->ArgsProduct({{3, 15, 500}, {0, 1}});

// The sheet is written once before the loop, then read again and again from the same stream. Its
// triangles are stored one by one; the second argument is the light setting, not the strips.
void Read(benchmark::State& state)
{
    const unsigned side = static_cast<unsigned>(state.range(0));
    QRTStreamer stream;
    stream.SetNumberOfVertices(static_cast<int>(side * side));
    // Set before the sheet is written and left alone after, so writing and reading work under the
    // same setting.
    stream.SetLightSceneGraph(static_cast<unsigned>(state.range(1)));
    MakeSheet(side, false).Stream(stream, 0);
    for (auto _ : state) {
        stream.SetCurrentPosition(0);
        // A new face on each pass, so nothing is left from the last reading; its end is timed too.
        QRTViz3DFace face;
        face.UnStream(stream);
        benchmark::DoNotOptimize(face);
    }
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations()) * stream.GetLength());
}
BENCHMARK(Read)->ArgNames({"side", "light"})->ArgsProduct({{3, 15, 500}, {0, 1}});

// --- Memory ----------------------------------------------------------------------------------------------------------

// A block of 100 × 60 × 40 mm: six flat faces and twelve edges.
constexpr float BoxVertices[] = {0, 0, 0,  100, 0, 0,  0, 60, 0,  100, 60, 0, //
                                 0, 0, 40, 100, 0, 40, 0, 60, 40, 100, 60, 40};
// In a corner's number, bit 0 stands for x = 100, bit 1 for y = 60 and bit 2 for z = 40. The order
// makes the first triangle turn around the outward normal: 0, 2, 1 gives -z, as in the first row
// of Normals.
constexpr std::uint8_t Corners[6][4] = {{0, 2, 1, 3}, {4, 5, 6, 7}, {0, 1, 4, 5},
                                        {2, 6, 3, 7}, {0, 4, 2, 6}, {1, 3, 5, 7}}; // strips
// In the order of Corners, since one index reads both.
constexpr float Normals[6][3] = {{0, 0, -1}, {0, 0, 1}, {0, -1, 0}, {0, 1, 0}, {-1, 0, 0}, {1, 0, 0}};
// Ends differ in one bit: four edges along x, then four along y, then four along z.
constexpr std::uint8_t Ends[12][2] = {{0, 1}, {2, 3}, {4, 5}, {6, 7}, {0, 2}, {1, 3},
                                      {4, 6}, {5, 7}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};

/// Everything packed, over one vertex buffer.
QRTVizVertexBufferRep* MakePackedBox()
{
    constexpr unsigned Length = 4;
    // These arrays are made with new and passed on to the sets; nothing here frees them.
    auto** const faces = new QRTVizPrimitive*[6];
    for (int i = 0; i < 6; ++i)
        faces[i] = new QRTViz3DFace(nullptr, 0, Corners[i], 1, &Length, nullptr, 0, nullptr, 0, Normals[i], 1);
    auto** const edges = new QRTVizPrimitive*[12];
    for (int i = 0; i < 12; ++i)
        edges[i] = new QRTViz3DEdge(Ends[i], 2, 0, 1, 1, 1, 0);
    auto** const sets = new QRTVizPrimitiveSet* [2] {
        new QRTVizSimplePrimitiveSet(6, faces, nullptr, QRTVizFaces, 0),
            new QRTVizSimplePrimitiveSet(12, edges, nullptr, QRTVizEdges, 0)
    };
    // Places alone, for 8 shared vertices: the faces carry their normals themselves.
    auto* const buffer = new QRTVizOptimizedVertexBuffer(8, 0, BoxVertices, nullptr, nullptr, 0, nullptr, nullptr);
    auto* const rep = QRTVizVertexBufferRep::CreateRep(buffer, 2, sets);
    // Gives up this function's own reference, which has to wait until the rep has been made from
    // the buffer.
    buffer->Release();
    return rep;
}

/// Stored faces, each with vertices of its own, and edges between them.
QRT3DCustomRep* MakeStoredBox()
{
    // Offsets of four vertices in an array of 12 floats, which form one strip of two triangles.
    constexpr int Places[] = {0, 3, 6, 9}, Length = 4;
    auto* const rep = new QRT3DCustomRep;
    QRT3DFaceGP* faces[6];
    for (int i = 0; i < 6; ++i) {
        // Copies the four corners out of the shared eight, in strip order, so Places suits all six
        // faces. The box stores 24 vertices this way. The array lasts for one pass of the loop,
        // hence the flag that asks for a copy.
        float vertices[12];
        for (int k = 0; k < 4; ++k)
            std::copy_n(BoxVertices + 3 * Corners[i][k], 3, vertices + 3 * k);
        faces[i] = new QRT3DFaceGP(vertices, 12, Normals[i], 3, nullptr, 0, Places, 1, &Length, nullptr, 0, nullptr,
                                   nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
        rep->AddGP(faces[i], {});
    }
    for (int i = 0; i < 12; ++i) {
        int line[] = {0, 3};
        // Two edges start from each face, paired with the next one; the remainder wraps, so edge
        // 11 joins faces 5 and 0.
        rep->AddGP(new QRT3DEdgeGP(faces[i / 2], faces[(i / 2 + 1) % 6], line, 2), {});
    }
    return rep;
}

/// What one of many takes, in bytes.
template <class Make, class End>
void Memory(benchmark::State& state, Make make, End end)
{
    constexpr int Count = 10000;
    // Reserved before the first reading, so the vector's own storage does not count.
    std::vector<decltype(make())> objects(Count);
    for (auto _ : state) {
        const std::size_t before = mallinfo2().uordblks;
        for (auto& object : objects)
            object = make();
        // Read while the objects are still alive; ending them first would leave nothing to
        // measure.
        state.counters["bytes"] = static_cast<double>(mallinfo2().uordblks - before) / Count;
        for (auto& object : objects)
            end(object);
    }
}

void EndPrimitive(QRTVizPrimitive* primitive)
{
    primitive->Destroy();
}

void MemoryOfFace(benchmark::State& state)
{
    QRTViz3DFace sheet = MakeSheet(static_cast<unsigned>(state.range(0)), state.range(1));
    // Packed before it is duplicated, so what is measured is copies of the packed form.
    sheet.CompressIndices();
    Memory(
        state, [&] { return sheet.Duplicate(); }, EndPrimitive);
    // Has to follow Memory, which sets the counter read here. Sides of 2, 9 and 30 share the bytes
    // among 2, 128 and 1,682 triangles.
    state.counters["a triangle"] = state.counters["bytes"] / CountTriangles(static_cast<unsigned>(state.range(0)));
}
// One pass is enough, as sizes are counted here and not times.
BENCHMARK(MemoryOfFace)->ArgNames({"side", "strips"})->ArgsProduct({{2, 9, 30}, {0, 1}})->Iterations(1);

void MemoryOfEdge(benchmark::State& state)
{
    // The numbers are all zero: just how many there are matters for the size.
    const std::vector<std::uint8_t> numbers(static_cast<std::size_t>(state.range(0)));
    const unsigned count = static_cast<unsigned>(numbers.size());
    Memory(
        state, [&] { return static_cast<QRTVizPrimitive*>(new QRTViz3DEdge(numbers.data(), count, 0, 1, 1, 1, 0)); },
        EndPrimitive);
}
BENCHMARK(MemoryOfEdge)->ArgName("points")->Arg(2)->Arg(20)->Iterations(1);

void MemoryOfBox(benchmark::State& state)
{
    // Takes the base type, so that one function ends both kinds of box.
    const auto end = [](QRTRep* box) { box->Destroy(); };
    if (state.range(0))
        Memory(state, MakePackedBox, end);
    else
        Memory(state, MakeStoredBox, end);
}
BENCHMARK(MemoryOfBox)->ArgName("packed")->Arg(0)->Arg(1)->Iterations(1);

} // namespace
