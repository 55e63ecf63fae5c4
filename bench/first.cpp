// What a scene costs before it turns: made, drawn for the first time, in memory, and when it goes. Times are those of the
// calling thread's processor; see opengl.cpp for how to leave the rasteriser out.
#include "Assembly.h"
#include "Measures.h"

#include "card/QRTDriver.h"
#include "images/QRTPixelImage.h"
#include "looks/ViewModes.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"

#include <benchmark/benchmark.h>

#include <memory>
#include <optional>

using namespace QRTInternal;

namespace {

// Keeps a context set from its constructor to its destructor. Draw does not wait for the picture;
// a caller that needs it complete calls Finish after it. Test support before calling either, as
// both use it unchecked.
class Picture
{
public:
    Picture()
    {
        QRTSupport like(Size, Size, nullptr);
        like.SetCullingPrecision(0); // no part is too small
        support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
        // Both failures end in a null support, so users test one thing and the destructor unsets
        // nothing.
        if (!support || !support->SetContext()) {
            support = {};
            return;
        }
        support->SetViewMode(FormOfView, 0);
        support->SetViewMode(Shading | Edges, 1);
    }
    ~Picture()
    {
        if (support)
            support->UnsetContext();
    }
    // Culling comes before drawing, and the lists are reset last, ready for the next frame. Each
    // render ends with its own statement.
    void Draw(list<QRTViewpoint>& views)
    {
        std::unique_ptr<QRTCullingRender>(support->CreateCullingRender())->Draw(views, 0, 0);
        support->Clear();
        std::unique_ptr<QRTDrawRender>(support->CreateDrawingRender())->Draw(views, 0, 0);
        support->ResetDL(views);
    }

    void Finish() { support->GrabPixelImage(0, 0, Size, Size, image.Get(), 0); } ///< waits for all that was drawn

    QRTRef<QRTSupport> support; ///< null: there is no OpenGL

private:
    static constexpr int Size = 512;
    const QRTRef<QRTPixelImage> image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
};

// Measures one assembly from making to ending. A new Picture on each pass gives the first frame a
// context that has drawn nothing, so the difference to the second frame is what is done once.
void OfAnAssembly(benchmark::State& state)
{
    const int count = static_cast<int>(state.range(0));
    double making = 0, drawing = 0, again = 0, ending = 0, sceneBytes = 0, cardBytes = 0;
    for (auto _ : state) {
        Picture picture;
        if (!picture.support) {
            state.SkipWithError("no OpenGL");
            return;
        }
        const double before = GetMemory();
        const Stopwatch all;
        // An optional lets the end be timed by reset instead of waiting for the end of the scope.
        // With the second argument at 0 the last number is 100; with 1 it equals the number of
        // parts.
        std::optional<Assembly> assembly(std::in_place, count, state.range(1) ? count : 100);
        making += all.GetMilliseconds();
        // Memory is read after the stopwatch, so that reading it is not part of the time.
        const double made = GetMemory();
        const Stopwatch first;
        picture.Draw(assembly->views);
        drawing += first.GetMilliseconds();
        const double drawn = GetMemory();
        const Stopwatch second;
        picture.Draw(assembly->views);
        again += second.GetMilliseconds();
        sceneBytes += made - before;
        cardBytes += drawn - made;
        const Stopwatch end;
        // The picture still exists here, so the assembly goes while its context is set.
        assembly.reset();
        ending += end.GetMilliseconds();
    }
    const auto count_ = static_cast<double>(state.iterations());
    state.counters["making_ms"] = making / count_;
    state.counters["first_ms"] = drawing / count_;
    state.counters["second_ms"] = again / count_;
    state.counters["ending_ms"] = ending / count_;
    // Divided by the passes and then by the parts: bytes for one part.
    state.counters["scene_bytes"] = sceneBytes / count_ / count;
    state.counters["drawn_bytes"] = cardBytes / count_ / count;
}
BENCHMARK(OfAnAssembly)
    ->ArgNames({"parts", "different"})
    ->ArgsProduct({{100000, 1000000}, {0, 1}})
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1);

/// A sheet of so many triangles.
void OfAFace(benchmark::State& state)
{
    // Turns a triangle count into vertices a side: 10,000,000 / 2 has the root 2236.07, so the
    // side is 2237 and the sheet has 2 * 2236 * 2236 = 9,999,392 triangles.
    const int side = static_cast<int>(std::sqrt(static_cast<double>(state.range(0)) / 2)) + 1;
    std::vector<float> places;
    std::vector<int> triangles;
    for (int row = 0; row < side; ++row)
        for (int column = 0; column < side; ++column) {
            // The offset of this vertex's x, taken before it is appended. Like the triangles'
            // numbers, it counts floats.
            const int at = static_cast<int>(places.size());
            // Heights follow a fixed pattern from 0 to 63/64, the same in every run: row 1, column
            // 2 gives (31 + 34) % 64 = 1, hence 1/64.
            places.insert(places.end(), {static_cast<float>(column), static_cast<float>(row),
                                         static_cast<float>((row * 31 + column * 17) % 64) / 64});
            // The last row and column have vertices but start no cell; going on would name
            // vertices that don't exist.
            if (row + 1 == side || column + 1 == side)
                continue;
            // The vertex one row on, a whole row of 3 * side floats later. It is appended when the
            // next row is reached.
            const int above = at + 3 * side;
            triangles.insert(triangles.end(), {at, at + 3, above, above, at + 3, above + 3});
        }
    // placeCount counts floats, three for each vertex.
    const int placeCount = static_cast<int>(places.size()), triangleCount = static_cast<int>(triangles.size() / 3);
    std::vector<float> normals(places.size());
    // Sets each z to 1, so the normals are (0, 0, 1) whatever the heights.
    for (std::size_t i = 2; i < normals.size(); i += 3)
        normals[i] = 1;
    double first = 0, second = 0, bytes = 0;
    for (auto _ : state) {
        Picture picture;
        if (!picture.support) {
            state.SkipWithError("no OpenGL");
            return;
        }
        // Face, rep and view are made before the first stopwatch, so just drawing is timed.
        auto* const face = new QRT3DFaceGP(places.data(), placeCount, normals.data(), placeCount, triangles.data(),
                                           triangleCount, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 5);
        auto* const rep = new QRT3DCustomRep(face, GetLook(QRTGraphicAttributeSet::SolidType, 10));
        const float middle = static_cast<float>(side) / 2;
        // A radius of 2 * middle covers the sheet, whose corners are about 1.41 * middle from its
        // centre.
        rep->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(middle, middle, 0), 2 * middle, 0));
        QRT3DViewpoint view;
        view.SetMain3DViewpoint(1);
        view.AddRep(rep);
        view.Set(QRTMathPointf(middle, middle, 4 * middle), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
        list<QRTViewpoint> views;
        views.Append(&view);
        const double before = GetMemory();
        const Stopwatch all;
        picture.Draw(views);
        first += all.GetMilliseconds();
        bytes += GetMemory() - before;
        const Stopwatch again;
        picture.Draw(views);
        second += again.GetMilliseconds();
        // The view must let go of the rep before it is destroyed, as the view itself lasts until
        // the end of the pass.
        view.RemoveRep(rep);
        rep->Destroy();
    }
    const auto count = static_cast<double>(state.iterations());
    state.counters["first_ms"] = first / count;
    state.counters["second_ms"] = second / count;
    // Divided by the triangles really made, not by the number asked for.
    state.counters["drawn_bytes"] = bytes / count / triangleCount;
}
BENCHMARK(OfAFace)->ArgName("triangles")->Arg(10000000)->Unit(benchmark::kMillisecond)->Iterations(1);

/// The frame after one of many neighbours left, came back, or moved.
void OfAWideBag(benchmark::State& state)
{
    Picture picture;
    if (!picture.support) {
        state.SkipWithError("no OpenGL");
        return;
    }
    const int count = static_cast<int>(state.range(0));
    auto* const bag = new QRT3DBagRep;
    QRT3DCustomRep* const shape = MakeShape(0.5f, 0.5f);
    std::vector<QRT3DBagRep*> parts;
    // The edge of a cube with room for all parts: the root of 1,000,000 is 100, so 101. Adding 1
    // also covers a root rounded down.
    const int side = static_cast<int>(std::cbrt(count)) + 1;
    for (int i = 0; i < count; ++i) {
        parts.push_back(new QRT3DBagRep);
        parts.back()->AddChild(*shape);
        // Part i fills x first, then y, then z: with a side of 101, part 10,303 is at (1, 1, 1).
        parts.back()->SetMatrix(QRT4x4Matrix(QRTMathVectorf(
            static_cast<float>(i % side), static_cast<float>(i / side % side), static_cast<float>(i / side / side))));
        bag->AddChild(*parts.back());
    }
    QRT3DViewpoint view;
    view.SetMain3DViewpoint(1);
    view.AddRep(bag);
    const float middle = static_cast<float>(side) / 2;
    view.Set(QRTMathPointf(middle, middle, 8 * middle), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    list<QRTViewpoint> views;
    views.Append(&view);
    for (auto _ : state) {
        const auto draw = [&](const char* name) {
            const Stopwatch time;
            picture.Draw(views);
            // Set, not summed, so a counter shows the last pass; the benchmark runs one.
            state.counters[name] = time.GetMilliseconds();
        };
        draw("first_ms");
        // An unchanged frame, against which the frames after a change can be held.
        draw("second_ms");
        // Halves, thirds and quarters of the count pick three different parts. Those removed are
        // added again below, so they have to stay alive outside the bag.
        bag->RemoveChild(*parts[parts.size() / 2]);
        draw("one_leaves_ms");
        bag->RemoveChild(*parts[parts.size() / 3]);
        draw("another_leaves_ms");
        bag->AddChild(*parts[parts.size() / 2]);
        draw("one_returns_ms");
        // No frame is drawn after this return, so the last time covers it together with the move.
        bag->AddChild(*parts[parts.size() / 3]);
        parts[parts.size() / 4]->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, 1)));
        draw("one_moves_ms");
    }
    view.RemoveRep(bag);
    bag->Destroy();
}
BENCHMARK(OfAWideBag)->ArgName("parts")->Arg(1000000)->Unit(benchmark::kMillisecond)->Iterations(1);

/// Documents that are opened and closed one after the other, in one window.
void OfManyScenes(benchmark::State& state)
{
    constexpr int SceneCount = 24, FewScenes = 10, FrameCount = 3;
    const int count = static_cast<int>(state.range(0));
    Picture picture;
    if (!picture.support) {
        state.SkipWithError("no OpenGL");
        return;
    }
    // The assembly ends with this function, after its frames have been finished: one document
    // opened, shown and closed.
    const auto show = [&] {
        Assembly assembly(count, count / 2);
        for (int frame = 0; frame < FrameCount; ++frame) {
            picture.Draw(assembly.views);
            picture.Finish();
        }
    };
    for (auto _ : state) {
        int scene = 0;
        // Goes on from the scenes already shown: the calls below show 1, then 9 more, then 14
        // more. Its count is a total of scenes and hides the outer one, which show uses for parts.
        const auto showUpTo = [&](int count) {
            for (; scene < count; ++scene)
                show();
            return GetMemory() / 1e6;
        };
        state.counters["MB_after_1"] = showUpTo(1);
        state.counters["MB_after_10"] = showUpTo(FewScenes);
        state.counters["MB_after_24"] = showUpTo(SceneCount);
    }
}
BENCHMARK(OfManyScenes)->ArgName("parts")->Arg(20000)->Unit(benchmark::kMillisecond)->Iterations(1);

/// The first frame of a window after another one has drawn for a while.
void OfAWindowThatRested(benchmark::State& state)
{
    constexpr int FrameCount = 300;
    // Two contexts in one thread; the one made last is set at first, so draw has to set the one it
    // needs.
    Picture rests, draws;
    if (!rests.support || !draws.support) {
        state.SkipWithError("no OpenGL");
        return;
    }
    // Declared after the pictures, so the assemblies end before them.
    Assembly resting(static_cast<int>(state.range(0)), 100), turning(10000, 100);
    // The context is set before the stopwatch starts and the picture is finished after it is read,
    // so neither the switch nor the wait counts.
    const auto draw = [](Picture& picture, Assembly& assembly) {
        picture.support->SetContext();
        const Stopwatch time;
        picture.Draw(assembly.views);
        const double sum = time.GetMilliseconds();
        picture.Finish();
        return sum;
    };
    for (auto _ : state) {
        state.counters["first_ms"] = draw(rests, resting);
        // An untimed frame between the first and the usual one, so that what the first leaves to
        // be done is not taken as usual.
        draw(rests, resting);
        state.counters["usual_ms"] = draw(rests, resting);
        for (int frame = 0; frame < FrameCount; ++frame) {
            // Turns the other scene a little on each frame, so its 300 frames differ.
            turning.Look(0.3f, 0.01f * static_cast<float>(frame));
            draw(draws, turning);
        }
        // To be compared with usual_ms: the same scene, unchanged, after the other window's
        // frames.
        state.counters["after_rest_ms"] = draw(rests, resting);
    }
}
BENCHMARK(OfAWindowThatRested)->ArgName("parts")->Arg(100000)->Unit(benchmark::kMillisecond)->Iterations(1);

} // namespace
