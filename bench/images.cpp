// Work on pictures of 100 megapixels, against a plain copy of the same bytes.
#include "Photograph.h"

#include <benchmark/benchmark.h>

namespace {

// One picture for each format, made when first asked for and kept. The format is the index, so its
// value must be below 5. Benchmarks share these pictures and must not change them.
const QRTPixelImage& Picture(QRTPixelImageFormat format)
{
    static QRTRef<QRTPixelImage> pictures[5];
    QRTRef<QRTPixelImage>& picture = pictures[format];
    // Other formats are converted from the RGB picture; the call to itself ends there, since RGB
    // is made directly.
    if (!picture)
        picture = format == QRTPixelsRGB ? MakePhotograph()
                                         : QRTRef<QRTPixelImage>::Take(Picture(QRTPixelsRGB).Duplicate(format));
    return *picture;
}

// Ends an image made by a benchmark. Its release counts in the time of the loop.
void Release(QRTPixelImage* image)
{
    benchmark::DoNotOptimize(image);
    image->Release();
}

// The measure for the others: a duplicate in the same format.
void Copy(benchmark::State& state)
{
    const QRTPixelImage& picture = Picture(QRTPixelsRGB);
    for (auto _ : state)
        Release(picture.Duplicate());
}

void Convert(benchmark::State& state)
{
    const QRTPixelImage& picture = Picture(static_cast<QRTPixelImageFormat>(state.range(0)));
    for (auto _ : state)
        Release(picture.Duplicate(static_cast<QRTPixelImageFormat>(state.range(1))));
}

void Zoom(benchmark::State& state)
{
    const QRTPixelImage& picture = Picture(static_cast<QRTPixelImageFormat>(state.range(0)));
    const bool grows = state.range(2);
    // Growing starts from a quarter of the picture and doubles both sides, shrinking from the
    // whole, so the larger image has the full size either way.
    const auto part =
        QRTRef<QRTPixelImage>::Take(grows ? picture.CreateSubImage(0, 0, Width / 2, Height / 2) : picture.Duplicate());
    for (auto _ : state)
        Release(part->CreateZoomedImage(grows ? 2.0f : 0.5f, static_cast<int>(state.range(1))));
}

void Rotate(benchmark::State& state)
{
    const QRTPixelImage& picture = Picture(static_cast<QRTPixelImageFormat>(state.range(0)));
    for (auto _ : state)
        Release(picture.CreateRotatedImage(static_cast<int>(state.range(1))));
}

void Sharpen(benchmark::State& state)
{
    // Sharpening works in place, hence the private copy. Each iteration sharpens the result of the
    // one before.
    const auto picture = QRTRef<QRTPixelImage>::Take(Picture(QRTPixelsRGB).Duplicate());
    for (auto _ : state)
        picture->Sharpen(30);
}

void Dither(benchmark::State& state)
{
    for (auto _ : state) {
        // Dithering changes the picture, so each iteration gets a fresh grey copy while the clock
        // stands still.
        state.PauseTiming();
        const auto picture = QRTRef<QRTPixelImage>::Take(Picture(QRTPixelsGrey).Duplicate());
        state.ResumeTiming();
        picture->Dither();
    }
}

void Insert(benchmark::State& state)
{
    const auto picture = QRTRef<QRTPixelImage>::Take(Picture(QRTPixelsRGB).Duplicate());
    // Both pictures have the same size, so at an offset of 100 the inserted one reaches past the
    // edge.
    for (auto _ : state)
        picture->InsertPixelImage(100, 100, &Picture(QRTPixelsRGB), static_cast<int>(state.range(0)));
}

} // namespace

BENCHMARK(Copy)->Unit(benchmark::kMillisecond);
// Nine pairs, including those of equal formats, then bilevel to and from grey.
BENCHMARK(Convert)
    ->ArgNames({"from", "to"})
    ->ArgsProduct({{QRTPixelsGrey, QRTPixelsRGB, QRTPixelsRGBA}, {QRTPixelsGrey, QRTPixelsRGB, QRTPixelsRGBA}})
    ->Args({QRTPixelsGrey, QRTPixelsBilevel})
    ->Args({QRTPixelsBilevel, QRTPixelsGrey})
    ->Unit(benchmark::kMillisecond);
// Eight combinations, and bilevel only for shrinking at quality 1.
BENCHMARK(Zoom)
    ->ArgNames({"format", "quality", "grows"})
    ->ArgsProduct({{QRTPixelsGrey, QRTPixelsRGB}, {1, 3}, {0, 1}})
    ->Args({QRTPixelsBilevel, 1, 0})
    ->Unit(benchmark::kMillisecond);
BENCHMARK(Rotate)
    ->ArgNames({"format", "angle"})
    ->ArgsProduct({{QRTPixelsGrey, QRTPixelsRGB, QRTPixelsBilevel}, {90, 180}})
    ->Unit(benchmark::kMillisecond);
BENCHMARK(Sharpen)->Unit(benchmark::kMillisecond);
BENCHMARK(Dither)->Unit(benchmark::kMillisecond);
BENCHMARK(Insert)->ArgName("transparent")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
