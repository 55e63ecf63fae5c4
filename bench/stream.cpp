// Arrays of a million vertices through the scene stream. The rate counts the floats in memory; "copy" is what the machine
// can do at all.
#include "basics/QRTVisMultipleSort.h"
#include "streams/QRTStreamer.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <cstring>
#include <vector>

namespace {

// The square of Side in the constructor below, so i / Side and i % Side both run from 0 to 999 and
// u and v stay below 1.
constexpr int VertexCount = 1000000;
// Each array of Surface holds three entries for a vertex, the indices too, so this one count
// serves for every array that is written or read.
constexpr int FloatCount = 3 * VertexCount;

/// A bent sheet, row by row, as tessellated surfaces come.
struct Surface
{
    std::vector<float> vertices, normals, coordinates;
    std::vector<unsigned> indices;

    Surface()
    {
        constexpr int Side = 1000;
        for (int i = 0; i < VertexCount; ++i) {
            // For i = 2500 the row is 2 and the column 500, which gives u = 0.002 and v = 0.5.
            const float u = float(i / Side) / Side, v = float(i % Side) / Side;
            const float height = std::sin(6 * u) * std::cos(4 * v);
            vertices.insert(vertices.end(), {u, v, height});
            // These are the slopes of the height along u and v with the sign turned, so (dx, dy,
            // 1) stands upright on the sheet. Dividing by the length makes it a unit vector.
            const float dx = -6 * std::cos(6 * u) * std::cos(4 * v), dy = 4 * std::sin(6 * u) * std::sin(4 * v);
            const float length = std::hypot(dx, dy, 1.0f);
            normals.insert(normals.end(), {dx / length, dy / length, 1 / length});
            coordinates.insert(coordinates.end(), {u, v, 0});
            // Vertex 7 gives 7, 3 and 2. No index reaches VertexCount, and the three sequences
            // climb at different speeds, so neighbours in the array are close in one place and far
            // apart in another.
            indices.insert(indices.end(), {unsigned(i), unsigned(i / 2), unsigned(i / 3)});
        }
    }
};

const Surface& GetSurface()
{
    // Built at the first call and then shared. The vectors take some time to fill, so a benchmark
    // that must not count this asks for the surface ahead of its loop.
    static const Surface surface;
    return surface;
}

void Copy(benchmark::State& state)
{
    const Surface& surface = GetSurface();
    std::vector<float> copy(FloatCount);
    for (auto _ : state) {
        std::memcpy(copy.data(), surface.vertices.data(), sizeof(float) * FloatCount);
        benchmark::ClobberMemory();
    }
    state.SetBytesProcessed(state.iterations() * sizeof(float) * FloatCount);
}
BENCHMARK(Copy)->Unit(benchmark::kMillisecond);

using Write = void (*)(QRTStreamer& stream, const Surface& surface);
using Read = void (*)(QRTStreamer& stream, std::vector<float>& floats);

// Times one kind of write into a stream that is reused, with a Reset ahead of each pass. The
// counter puts the length in the stream beside the rate, to be compared with the 12,000,000 bytes
// that the floats take in memory.
void Written(benchmark::State& state, Write write)
{
    const Surface& surface = GetSurface();
    QRTStreamer stream;
    for (auto _ : state) {
        stream.Reset();
        write(stream, surface);
    }
    state.SetBytesProcessed(state.iterations() * sizeof(float) * FloatCount);
    state.counters["bytes"] = stream.GetLength();
}

// Writes once outside the timing, then rewinds and reads the same data in each pass. The two
// functions must be a pair: the reader has to ask for the same kind and count that the writer put
// in.
void ReadBack(benchmark::State& state, Write write, Read read)
{
    QRTStreamer stream;
    write(stream, GetSurface());
    // Set after the writing, so it can affect the reading alone.
    stream.SetConversion(state.range(0) != 0);
    std::vector<float> floats(FloatCount);
    for (auto _ : state) {
        stream.Reset();
        read(stream, floats);
        benchmark::ClobberMemory();
    }
    // Looked at once, after the loop. Runs with conversion are not judged by this flag.
    if (stream.IsCorrupted() && !stream.GetConversion())
        state.SkipWithError("the stream is corrupted");
    state.SetBytesProcessed(state.iterations() * sizeof(float) * FloatCount);
}

void WriteFloats(QRTStreamer& stream, const Surface& s)
{
    stream.WriteFloat(s.vertices.data(), FloatCount);
}
void ReadFloats(QRTStreamer& stream, std::vector<float>& f)
{
    stream.ReadFloat(f.data(), FloatCount);
}
void WriteVertices(QRTStreamer& stream, const Surface& s)
{
    stream.WriteVerticesArray(s.vertices.data(), FloatCount);
}
void ReadVertices(QRTStreamer& stream, std::vector<float>& f)
{
    stream.ReadVerticesArray(f.data(), FloatCount);
}
void WriteNormals(QRTStreamer& stream, const Surface& s)
{
    stream.WriteNormalsArray(s.normals.data(), FloatCount);
}
void ReadNormals(QRTStreamer& stream, std::vector<float>& f)
{
    stream.ReadNormalsArray(f.data(), FloatCount);
}
void WriteTextures(QRTStreamer& stream, const Surface& s)
{
    stream.WriteTexturesArray(s.coordinates.data(), FloatCount);
}
void ReadTextures(QRTStreamer& stream, std::vector<float>& f)
{
    // The dimension comes out of the stream ahead of the array, and the array can't be read
    // without it, so the two reads must stay in this order.
    char dimension;
    stream.ReadChar(dimension);
    stream.ReadTexturesArray(f.data(), FloatCount, dimension);
}
void WriteIndices(QRTStreamer& stream, const Surface& s)
{
    stream.SetNumberOfVertices(VertexCount);
    stream.packc(s.indices.data(), FloatCount);
}
void ReadIndices(QRTStreamer& stream, std::vector<float>& f)
{
    // The same number as in WriteIndices, set before the unpacking as it was set before the
    // packing.
    stream.SetNumberOfVertices(VertexCount);
    // The vector just lends its memory, as an unsigned takes the room of a float. Nothing uses the
    // values as floats.
    stream.unpackc(reinterpret_cast<unsigned*>(f.data()), FloatCount, 3);
}

// Needs a Write and a Read function whose names end in What: Floats stands for WriteFloats and
// ReadFloats. The last semicolon is left to the place of use.
#define STREAM_BENCHMARK(What)                                                                                         \
    BENCHMARK_CAPTURE(Written, What, Write##What)->Unit(benchmark::kMillisecond);                                      \
    BENCHMARK_CAPTURE(ReadBack, What, Write##What, Read##What)->Arg(0)->Unit(benchmark::kMillisecond)

STREAM_BENCHMARK(Floats);
// The same pair as Floats, but the argument 1 makes ReadBack turn the conversion on.
BENCHMARK_CAPTURE(ReadBack, ForeignFloats, WriteFloats, ReadFloats)->Arg(1)->Unit(benchmark::kMillisecond);
STREAM_BENCHMARK(Vertices);
STREAM_BENCHMARK(Normals);
STREAM_BENCHMARK(Textures);
STREAM_BENCHMARK(Indices);

/// Welding a mesh whose points come in order, which is the hard case for the sort.
void Weld(benchmark::State& state)
{
    // The argument counts vertices and the size counts floats: 1000 gives 3000.
    const int size = 3 * static_cast<int>(state.range(0));
    std::vector<int> permutation(size);
    for (auto _ : state) {
        // Made anew in each pass, so that every sort starts from the points in their first order.
        // Its time is part of the result.
        std::vector<float> vertices(GetSurface().vertices.begin(), GetSurface().vertices.begin() + size);
        int left = size;
        // The sort comes first, as the strip takes the vertices and the permutation that it leaves
        // behind.
        MultipleSort(vertices.data(), 3, size, permutation.data());
        MultipleStrip(vertices.data(), 3, &left, permutation.data(), 1e-6f);
    }
}
BENCHMARK(Weld)->Arg(1000)->Arg(100000)->Arg(VertexCount)->Unit(benchmark::kMillisecond);

} // namespace
