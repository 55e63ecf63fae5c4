#include "Assembly.h"

#include "card/QRTDriver.h"
#include "effects/QRTPassOcclusion.h"
#include "frames/QRTFrameData.h"
#include "frames/QRTVisualizationScheduler.h"
#include "images/QRTPixelImage.h"
#include "looks/ViewModes.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "reps3d/QRTLeafRun.h"
#include "reps3d/QRTWholeBag.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <benchmark/benchmark.h>

#include <ctime>
#include <memory>
#include <vector>

// What a frame of a large assembly costs, as CAD programs make them: parts of a hundred shapes, mixed at random, in three
// levels of placed groups, or in uneven ones, ten deep. Each part has a matrix, a direct colour, one of 300 materials, a
// layer and a naming context. Times are those of the calling thread's processor.
//
// GALLIUM_NOOP=true throws all drawing away: what remains is the processor's share with a card that costs nothing. With it,
// Mesa needs GALLIUM_THREAD=0. With MALLOC_TRIM_THRESHOLD_ set high the heap keeps its pages.

using namespace QRTInternal;

namespace {

enum class Parts { Shared, Different, Bodies, PackedBodies, Uneven, Chains, OneBody };

Assembly& GetAssembly(int count, Parts parts = Parts::Shared)
{
    static Assembly* assembly = nullptr;
    static int size = 0;
    static Parts kind;
    if (size != count || kind != parts) {
        size = count;
        kind = parts;
        const Assembly::Kind shapes = parts == Parts::Bodies         ? Assembly::Bodies
                                      : parts == Parts::PackedBodies ? Assembly::PackedBodies
                                      : parts == Parts::Uneven       ? Assembly::Uneven
                                      : parts == Parts::Chains       ? Assembly::Chains
                                      : parts == Parts::OneBody      ? Assembly::OneBody
                                                                     : Assembly::Simple;
        assembly = new Assembly(count, parts == Parts::Different ? count : 100,
                                shapes); // the former one stays: ending it would take longer
    }
    return *assembly;
}

/// What happens between two frames, while the eye turns.
enum class Change {
    None,
    SameMove,           // one part in a thousand, as in a mechanism
    OthersMove,         // … other ones each time
    SomeRecoloured,     // one part in a thousand
    AnotherHighlighted, // each time
    AnotherHidden,      //
    AnotherMoves,       //
    AnotherRecoloured,  //
    Glass,              // none, but one sees through all faces, so that their order shows
    // None, while something is highlighted
    SomeHighlighted, // one part in ten
    GroupHighlighted,
    AllHighlighted
};

/// Does nothing with what it is told: what remains is the library's way to the driver.
class Idle : public QRTDrawRender
{
public:
    explicit Idle(const QRTSupport& support) : QRTDrawRender(support) {}
    int DrawsLeaves(QRTVizElementType) override { return 1; }
    int DrawsPages(QRTVizElementType) override { return 1; }
    std::size_t DrawLeaves(std::span<const QRTLeafRun> leaves) override
    {
        for (const QRTLeafRun& run : leaves)
            seen += run.chosen.count;
        return leaves.size();
    }
    bool DrawBagAgain(const QRTWholeBag& bag) override
    {
        seen += static_cast<double>(bag.GetLeafCount());
        return true;
    }
    static inline double seen = 0;

protected:
    std::unique_ptr<QRTDrawRender> CreateLevel() const override
    {
        return std::unique_ptr<QRTDrawRender>(new Idle(*this));
    }

private:
    Idle(const Idle&) = default;
};

void MakeChange(Assembly& assembly, Change change, std::size_t frame)
{
    std::vector<QRT3DBagRep*>& parts = assembly.parts;
    constexpr std::size_t OneIn = 1000;
    const std::size_t first = change == Change::OthersMove ? frame * 7 % OneIn : 0;
    const auto another = [&](std::size_t number) { return parts[number * 7919 % parts.size()]; };
    switch (change) {
    case Change::SameMove:
    case Change::OthersMove:
        for (std::size_t i = first; i < parts.size(); i += OneIn) {
            QRT4x4Matrix matrix = *parts[i]->GetMatrix();
            matrix *= QRT4x4Matrix(QRTMathVectorf(0, 0, frame % 2 ? 0.5f : -0.5f));
            parts[i]->SetMatrix(matrix);
        }
        break;
    case Change::SomeRecoloured:
        for (std::size_t i = frame * 7 % OneIn; i < parts.size(); i += OneIn)
            parts[i]->SetColorRGBA(static_cast<int>(frame % 256), static_cast<int>(i % 256), 0, 255);
        break;
    case Change::AnotherHighlighted:
        another(frame - 1)->SetHighlightMode(0, 0);
        another(frame)->SetHighlightMode(1, 0);
        break;
    case Change::AnotherHidden:
        another(frame - 1)->SetShowMode(0, 0);
        another(frame)->SetShowMode(1, 0);
        break;
    case Change::AnotherMoves:
        another(frame)->SetMatrix(*another(frame + 1)->GetMatrix());
        break;
    case Change::AnotherRecoloured:
        another(frame)->SetColorRGBA(static_cast<int>(frame % 256), 0, 0, 255);
        break;
    default:
        break;
    }
}

/// What lasts while frames are drawn.
void Highlight(Assembly& assembly, Change change, int on)
{
    constexpr std::size_t OneIn = 10;
    if (change == Change::SomeHighlighted)
        for (std::size_t i = 0; i < assembly.parts.size(); i += OneIn)
            assembly.parts[i]->SetHighlightMode(on, 0);
    if (change == Change::GroupHighlighted)
        (*assembly.root->GetChildren())[0]->SetHighlightMode(on, 0);
    if (change == Change::AllHighlighted)
        assembly.root->SetHighlightMode(on, 0);
}

double GetThreadTime()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
}

struct Frames
{
    Change change = Change::None;
    int viewMode = Shading | Edges;
    float share = 1; // of the width that is seen
    Parts parts = Parts::Shared;
    int turning = 1;                              // 0: the eye rests
    enum { Open, Housed, Hidden } housing = Open; // in a closed box; Hidden: with occlusion culling
    enum { Uncut, Cut, Dragged } section = Uncut; // by a plane through the middle, or near it
};

void DrawFrames(benchmark::State& state, const Frames& frames)
{
    const auto& [change, viewMode, share, parts, turning, housing, section] = frames;
    constexpr int Size = 512;
    Assembly& assembly = GetAssembly(static_cast<int>(state.range(0)), parts);
    QRTSupport like(Size, Size, nullptr);
    like.SetCullingPrecision(0); // no part is too small
    const auto image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
    const auto support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
    if (!support || !support->SetContext()) {
        state.SkipWithError("no OpenGL");
        return;
    }
    support->SetViewMode(FormOfView, 0);
    support->SetViewMode(viewMode, 1);
    double culling = 0, playing = 0, drawing = 0; // seconds
    const auto measure = [](double& sum, auto work) {
        const double start = GetThreadTime();
        work();
        sum += GetThreadTime() - start;
    };
    const auto drawFrame = [&](int number) {
        assembly.Look(share, 0.4f + 0.01f * static_cast<float>(turning * number));
        if (section == Frames::Dragged)
            assembly.MoveSection(0.001f * static_cast<float>(number % 100));
        const auto frame = QRTMake<QRTFrameData>();
        list<QRTViewpoint> views = assembly.views;
        frame->SetMainViewpointList(views);
        views = frame->GetMainViewpointList();
        measure(culling, [&] {
            if (housing == Frames::Hidden)
                QRTMake<QRTPassOcclusion>(support.Get(), "Occlusion")->Execute(frame.Get());
            const std::unique_ptr<QRTCullingRender> render(support->CreateCullingRender());
            render->UseOcclusion(frame->GetOcclusion());
            render->Draw(views, 0, 0);
        });
        measure(playing, [&] { Idle(*support).Draw(views, 0, 0); });
        measure(drawing, [&] {
            support->Clear();
            const std::unique_ptr<QRTDrawRender> render(support->CreateDrawingRender());
            render->Draw(views, 0, 0);
        });
        support->ResetDL(views);
    };
    assembly.MakeFaces(change == Change::Glass);
    assembly.SetHousing(housing != Frames::Open);
    assembly.SetSection(section != Frames::Uncut);
    Highlight(assembly, change, 1);
    int number = 0;
    constexpr int FramesBefore = 10;
    while (number < FramesBefore)
        drawFrame(++number);
    culling = playing = drawing = Idle::seen = 0;
    for (auto _ : state) {
        MakeChange(assembly, change, static_cast<std::size_t>(++number));
        const double before = culling + drawing;
        drawFrame(number);
        state.SetIterationTime(culling + drawing - before);
    }
    for (QRT3DBagRep* part : assembly.parts)
        if (part->GetGraphicAttributeSet().IsHighlighted())
            part->SetHighlightMode(0, 0);
    Highlight(assembly, change, 0);
    const double perFrame = 1000 / static_cast<double>(state.iterations());
    constexpr int StreamCount = 2; // faces and edges
    state.counters["seen"] = Idle::seen / StreamCount / static_cast<double>(state.iterations());
    state.counters["culling_ms"] = culling * perFrame;
    state.counters["playing_ms"] = playing * perFrame;
    state.counters["drawing_ms"] = drawing * perFrame;
    support->UnsetContext();
}

QRTRef<QRTGraphicWindow> MakeWindow(Assembly& assembly)
{
    constexpr int Size = 512;
    assembly.MakeFaces(false);
    assembly.Look(1);
    const auto window = QRTRef<QRTGraphicWindow>::Take(createGraphicWindow(Size, Size));
    window->SetCullingPrecision(0);
    assembly.view.AddRef();
    window->AddViewpoint(&assembly.view, 1);
    window->Create(nullptr);
    return window;
}

/// The way of a user's frame, through the event loop: one is drawn while the next one is culled.
void InAWindow(benchmark::State& state)
{
    Assembly& assembly = GetAssembly(static_cast<int>(state.range(0)));
    const QRTRef<QRTGraphicWindow> window = MakeWindow(assembly);
    QRTVisualizationScheduler& scheduler = *QRTVisualizationScheduler::GetInstance();
    float angle = 0.4f;
    const auto turn = [&] {
        assembly.Look(1, angle += 0.01f);
        scheduler.DrawRequest(window.Get());
        scheduler.DoDrawJob();
    };
    turn();
    turn();
    for (auto _ : state)
        turn();
}

/// On a ground that follows the scene and has its shadow, which waits while parts move.
void InAnAmbiance(benchmark::State& state, Change change)
{
    Assembly& assembly = GetAssembly(static_cast<int>(state.range(0)));
    const QRTRef<QRTGraphicWindow> window = MakeWindow(assembly);
    window->SetInfiniteEnvironment(QRTString("Summer"));
    QRTVisualizationScheduler& scheduler = *QRTVisualizationScheduler::GetInstance();
    std::size_t number = 0;
    const auto drawFrame = [&] {
        assembly.Look(1, 0.4f + 0.01f * static_cast<float>(++number));
        MakeChange(assembly, change, number);
        scheduler.DrawRequest(window.Get());
        scheduler.DoDrawJob();
    };
    drawFrame();
    drawFrame();
    for (auto _ : state)
        drawFrame();
}

} // namespace

void Sizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond)->UseManualTime();
}

void SizesInWindows(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond)->UseRealTime();
}

#define QRT_FRAMES(Name, ...) BENCHMARK_CAPTURE(DrawFrames, Name, Frames{__VA_ARGS__})->Apply(Sizes)

QRT_FRAMES(all_seen, );
QRT_FRAMES(a_tenth_seen, .share = 0.086f);
QRT_FRAMES(materials, .viewMode = Shading | Edges | Materials);
QRT_FRAMES(outlines, .viewMode = Shading | Edges | Outlines);
QRT_FRAMES(wires, .viewMode = Shading | Wireframe);
QRT_FRAMES(edges_alone, .viewMode = Edges);
QRT_FRAMES(half_transparent, .viewMode = Shading | Edges | SeeThrough);
QRT_FRAMES(of_glass, .change = Change::Glass);
QRT_FRAMES(one_in_10_highlighted, .change = Change::SomeHighlighted);
QRT_FRAMES(a_group_highlighted, .change = Change::GroupHighlighted);
QRT_FRAMES(all_highlighted, .change = Change::AllHighlighted);
QRT_FRAMES(another_highlighted_each_time, .change = Change::AnotherHighlighted);
QRT_FRAMES(another_hidden_each_time, .change = Change::AnotherHidden);
QRT_FRAMES(another_moves_each_time, .change = Change::AnotherMoves);
QRT_FRAMES(another_recoloured_each_time, .change = Change::AnotherRecoloured);
QRT_FRAMES(one_in_1000_recoloured, .change = Change::SomeRecoloured);
QRT_FRAMES(one_in_1000_moves, .change = Change::SameMove);
QRT_FRAMES(others_move_each_time, .change = Change::OthersMove);
QRT_FRAMES(in_a_housing, .viewMode = Shading | Edges | Materials, .housing = Frames::Housed);
QRT_FRAMES(hidden_by_it, .viewMode = Shading | Edges | Materials, .housing = Frames::Hidden);
QRT_FRAMES(all_different, .parts = Parts::Different);
QRT_FRAMES(all_different_a_tenth_seen, .share = 0.086f, .parts = Parts::Different);
QRT_FRAMES(all_different_of_glass, .change = Change::Glass, .parts = Parts::Different);
QRT_FRAMES(bodies, .parts = Parts::Bodies);
QRT_FRAMES(bodies_at_rest, .parts = Parts::Bodies, .turning = 0);
QRT_FRAMES(bodies_another_highlighted_each_time, .change = Change::AnotherHighlighted, .parts = Parts::Bodies);
QRT_FRAMES(bodies_outlines, .viewMode = Shading | Edges | Outlines, .parts = Parts::Bodies);
QRT_FRAMES(bodies_wires, .viewMode = Shading | Wireframe, .parts = Parts::Bodies);
QRT_FRAMES(bodies_materials, .viewMode = Shading | Edges | Materials, .parts = Parts::Bodies);
QRT_FRAMES(packed_bodies, .parts = Parts::PackedBodies);
QRT_FRAMES(packed_bodies_outlines, .viewMode = Shading | Edges | Outlines, .parts = Parts::PackedBodies);
QRT_FRAMES(packed_bodies_wires, .viewMode = Shading | Wireframe, .parts = Parts::PackedBodies);
QRT_FRAMES(packed_bodies_materials, .viewMode = Shading | Edges | Materials, .parts = Parts::PackedBodies);
QRT_FRAMES(uneven, .parts = Parts::Uneven);
QRT_FRAMES(uneven_a_tenth_seen, .share = 0.086f, .parts = Parts::Uneven);
QRT_FRAMES(uneven_materials, .viewMode = Shading | Edges | Materials, .parts = Parts::Uneven);
QRT_FRAMES(uneven_another_highlighted_each_time, .change = Change::AnotherHighlighted, .parts = Parts::Uneven);
QRT_FRAMES(uneven_another_hidden_each_time, .change = Change::AnotherHidden, .parts = Parts::Uneven);
QRT_FRAMES(uneven_another_recoloured_each_time, .change = Change::AnotherRecoloured, .parts = Parts::Uneven);
QRT_FRAMES(uneven_another_moves_each_time, .change = Change::AnotherMoves, .parts = Parts::Uneven);
QRT_FRAMES(uneven_one_in_1000_moves, .change = Change::SameMove, .parts = Parts::Uneven);
QRT_FRAMES(uneven_others_move_each_time, .change = Change::OthersMove, .parts = Parts::Uneven);
QRT_FRAMES(uneven_others_move_a_tenth_seen, .change = Change::OthersMove, .share = 0.086f, .parts = Parts::Uneven);
QRT_FRAMES(others_move_a_tenth_seen, .change = Change::OthersMove, .share = 0.086f);
QRT_FRAMES(chains, .parts = Parts::Chains);
QRT_FRAMES(chains_a_tenth_seen, .share = 0.086f, .parts = Parts::Chains);
QRT_FRAMES(a_section_turns, .section = Frames::Cut);
QRT_FRAMES(a_section_is_dragged, .turning = 0, .section = Frames::Dragged);
QRT_FRAMES(uneven_a_section_is_dragged, .parts = Parts::Uneven, .turning = 0, .section = Frames::Dragged);
BENCHMARK_CAPTURE(DrawFrames, one_body_a_section_is_dragged,
                  Frames{.parts = Parts::OneBody, .turning = 0, .section = Frames::Dragged})
    ->ArgName("triangles")
    ->Arg(10000000)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime();
BENCHMARK(InAWindow)->Apply(SizesInWindows);
BENCHMARK_CAPTURE(InAnAmbiance, turning, Change::None)->Apply(SizesInWindows);
BENCHMARK_CAPTURE(InAnAmbiance, another_moves_each_time, Change::AnotherMoves)->Apply(SizesInWindows);
