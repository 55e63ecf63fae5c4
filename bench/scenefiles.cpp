/*
 * Measures what it costs to write a large scene to a file, read it back whole or lightly, show a
 * first picture, refine a near view and swap light forms for full ones. Write builds the scene in
 * memory and puts it where GetPath says; the other benchmarks read that file, so it has to be
 * there before they run. They load through Read, which sets the mode ahead of each load. Window
 * shows a scene in a view of its own, and where the scene is destroyed, the window ends first.
 */
#include "../tests/tessellation/Cylinder.h"
#include "card/QRTDriver.h"
#include "command/QRTApplication.h"
#include "files/QRTReadVrx.h"
#include "files/QRTVRXAdhesion.h"
#include "files/QRTWriteVrx.h"
#include "frames/QRTVisualizationScheduler.h"
#include "looks/ViewModes.h"
#include "reps3d/QRT3DBagRep.h"
#include "support/QRTGraphicWindow.h"
#include "system/QRTRef.h"
#include "tessellation/QRTVizSurfacicRepProxy.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <cstdlib>
#include <string>
#include <unordered_set>
#include <vector>

#include <malloc.h>

// What a scene file of a million parts costs: they are placed in three levels of bags, and a hundred of them share a body
// of 900 triangles. All times are those on the clock. SCENE names the file, PARTS tells how many the writer puts into it.

using namespace QRTInternal;

namespace {

// Used for the assemblies in a group and for the parts in an assembly, so one group holds 100 *
// 100 = 10,000 parts.
constexpr int InBag = 100;

const std::string& GetPath()
{
    // The environment is looked up on the first call only, so writer and readers get the same path
    // for the whole run.
    static const std::string path = std::getenv("SCENE") ? std::getenv("SCENE") : "/tmp/million.vrx";
    return path;
}

QRTSurfacicRep* MakeShape(int number)
{
    constexpr int Sides = 225, Colours = 12;
    QRTSurfacicRep* const shape = MakeCylinder(Sides, false);
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::SolidType); // else faces are drawn over one another
    // Colours run from 1 to 12: shape 11 has colour 12, and shape 12 has colour 1 again.
    look.SetColor(static_cast<unsigned>(1 + number % Colours));
    for (int i = 0; i < shape->GeomNumberOfFaces(); ++i)
        shape->SetGeomFaceAttribut(i, look);
    QRTGraphicAttributeSet lines;
    lines.SetType(QRTGraphicAttributeSet::LineType);
    shape->SetGeomEdgesAttribut(lines);
    // The centre lies half way up the axis, so the radius has to reach the rims. A radius of 3 and
    // a height of 8 would give hypot(3, 4) = 5.
    shape->SetBoundingElement({{0, 0, Height / 2}, std::hypot(Radius, Height / 2), 0});
    return shape;
}

// Groups are filled completely, so the count is rounded up to a multiple of 10,000: asking for
// 15,000 parts gives 20,000. The number of shapes follows from the count asked for, one per
// hundred parts, and at least one is needed because the choice of a shape divides by their number.
QRT3DBagRep* MakeScene(int partCount)
{
    constexpr int Uses = 100;
    std::vector<QRTSurfacicRep*> shapes;
    for (int i = 0; i < partCount / Uses; ++i)
        shapes.push_back(MakeShape(i));
    int number = 0;
    // Puts bag i into a grid of 5 by 5 by as many layers as it takes, four for a hundred bags. Bag
    // 37 lands at column 2, row 2, layer 1, each times step. The steps 30, 150 and 750 grow by
    // five, the width of the grid one level below.
    const auto place = [&](QRT3DBagRep* bag, int i, float step) {
        bag->SetMatrix(
            QRT4x4Matrix(QRTMathVectorf(static_cast<float>(i % 5) * step, static_cast<float>(i / 5 % 5) * step,
                                        static_cast<float>(i / 25) * step)));
        return bag;
    };
    auto* const scene = new QRT3DBagRep;
    for (int outer = 0; number < partCount; ++outer) {
        auto* const group = place(new QRT3DBagRep, outer, 25 * 30);
        for (int inner = 0; inner < InBag; ++inner) {
            auto* const assembly = place(new QRT3DBagRep, inner, 5 * 30);
            for (int i = 0; i < InBag; ++i) {
                auto* const part = place(new QRT3DBagRep, i, 30);
                // Neighbours get shapes far apart in the list: with 10,000 shapes, parts 0, 1 and
                // 2 take shapes 0, 7919 and 5838. As 7919 shares no factor with 10,000, a million
                // parts use each shape exactly 100 times. The product passes the range of int,
                // hence the cast before it.
                part->AddChild(*shapes[static_cast<std::size_t>(number++) * 7919 % shapes.size()]);
                assembly->AddChild(*part);
            }
            group->AddChild(*assembly);
        }
        scene->AddChild(*group);
    }
    return scene;
}

void Write(benchmark::State& state)
{
    constexpr int Million = 1000000;
    const char* const parts = std::getenv("PARTS");
    QRT3DBagRep* const scene = MakeScene(parts ? std::atoi(parts) : Million);
    // Building the scene is outside the loop and not timed; each iteration writes the same scene
    // to the same path.
    for (auto _ : state)
        if (QRTWriteVrx(scene, GetPath().c_str(), QRTVrxUsual) != 0)
            state.SkipWithError("not written");
    // the scene stays: ending it would take longer than the measurement
}

QRT3DRep* Read(bool lightly)
{
    // Set before each read, so that the mode an earlier benchmark chose doesn't carry over.
    QRTSetLightSceneGraph(lightly);
    return QRTReadVrx(GetPath().c_str(), QRTVrxUsual);
}

/// The heap keeps its pages: fresh ones cost more than reading.
const int keepsPages = mallopt(M_TRIM_THRESHOLD, 2'000'000'000) & mallopt(M_MMAP_MAX, 0) & mallopt(M_ARENA_MAX, 1);

void ReadAgain(benchmark::State& state, bool lightly)
{
    // A first read that isn't timed makes the heap grow to its full size. Since freed pages are
    // kept, the timed reads find them ready.
    Read(lightly)->Destroy();
    for (auto _ : state) {
        QRT3DRep* const scene = Read(lightly);
        state.PauseTiming();
        scene->Destroy();
        state.ResumeTiming();
    }
}

void ReadWhole(benchmark::State& state)
{
    ReadAgain(state, false);
}
void ReadLightly(benchmark::State& state)
{
    ReadAgain(state, true);
}

/// A window on the whole scene.
class Window
{
public:
    // The scene's bounding sphere decides where the eye stands, so the view fits a scene of any
    // size.
    explicit Window(QRT3DRep& scene)
    {
        QRTRep::SetSemanticLevel(-1); // nothing here needs whole bodies
        const QRT3DBoundingSphere all = scene.GetBoundingElement();
        // From four radii away a sphere reaches asin(1/4), about 14.5 degrees, to each side of the
        // line of sight. The angle of 14 set below goes with this factor, so change both together.
        const float distance = 4 * all.GetRadius();
        const QRTMathDirectionf sight(-0.5f, -0.8f, -0.4f);
        _view->SetMain3DViewpoint(1);
        _view->Set(all.GetCenter() - QRTMathVectorf(sight) * distance, sight, {0, 0, 1});
        _view->SetAngle(14);
        _view->SetFocus(distance);
        _view->AddRep(&scene);
        _view->AddRef();
        _window->AddViewpoint(_view.Get(), 1);
        _window->Create(nullptr);
        _window->SetViewMode(QRTViewMode::FormOfView, 0);
        _window->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
        _window->SetCullingPrecision(0); // no part is too small
    }
    void Draw()
    {
        QRTVisualizationScheduler::GetInstance()->DrawRequest(_window.Get());
        QRTVisualizationScheduler::GetInstance()->DoDrawJob();
        QRTVisualizationScheduler::GetInstance()->DoDrawJob();
    }
    void Approach(float share)
    {
        // The eye stays where it is and only the angle narrows: a share of 0.03 gives 0.42
        // degrees.
        _view->SetAngle(14 * share);
        Draw();
    }

private:
    static constexpr int Size = 1024;
    const QRTRef<QRTGraphicWindow> _window = QRTRef<QRTGraphicWindow>::Take(createGraphicWindow(Size, Size));
    const QRTRef<QRT3DViewpoint> _view = QRTMake<QRT3DViewpoint>();
};

void ShowFirstPicture(benchmark::State& state)
{
    // Calls end while the window still stands. This lets the caller stop the clock after the
    // picture is drawn but before window and scene are taken down.
    const auto show = [](auto end) {
        QRT3DRep* const scene = Read(true);
        {
            Window window(*scene);
            window.Draw();
            end();
        }
        scene->Destroy();
    };
    show([] {});
    for (auto _ : state) {
        // The clock stops inside show and starts again after it has returned, so reading, opening
        // the window and drawing count, and cleaning up doesn't.
        show([&] { state.PauseTiming(); });
        state.ResumeTiming();
    }
}

// Walks the tree from rep downwards. Bodies are shared by many parts and are reached once for each
// use, so the set is what keeps every form to a single entry. The walk doesn't go below a form it
// has found.
std::unordered_set<QRTVizSurfacicRepProxy*> FindLightForms(QRTRep& rep)
{
    std::unordered_set<QRTVizSurfacicRepProxy*> found;
    const auto look = [&](auto look, QRTRep& at) -> void {
        if (at.IsAKindOf(QRTVizSurfacicRepProxy::MetaObject()))
            found.insert(static_cast<QRTVizSurfacicRepProxy*>(&at));
        else if (const auto* const children = at.GetChildren())
            for (QRTRep* const child : *children)
                look(look, *child);
    };
    QRTRep::SetSemanticLevel(-1); // nothing here needs whole bodies
    look(look, rep);
    return found;
}

/// How long it takes until all that a near view shows is as fine as it wants.
void GetFiner(benchmark::State& state)
{
    QRT3DRep* const scene = Read(true);
    const auto forms = FindLightForms(*scene);
    Window window(*scene);
    window.Draw();
    const auto countCoarse = [&] { return std::ranges::count_if(forms, &QRTVizSurfacicRepProxy::IsCoarse); };
    // Taken after the first picture, so forms that became finer while it was drawn aren't counted
    // as a gain of the near view.
    const auto before = countCoarse();
    double longest = 0;
    for (auto _ : state) {
        window.Approach(0.03f);
        // Ends after 50 turns in a row in which ProcessEvents returned zero; any other result
        // starts the count again. Those last quiet turns are part of the measured time.
        for (int quiet = 0; quiet < 50;) {
            const auto start = std::chrono::steady_clock::now();
            quiet = QRTApplication::MainApplication()->ProcessEvents(2) ? 0 : quiet + 1;
            const std::chrono::duration<double, std::milli> turn = std::chrono::steady_clock::now() - start;
            // The longest single turn tells how long the application would have been unable to
            // respond.
            longest = std::max(longest, turn.count());
        }
    }
    state.counters["forms"] = static_cast<double>(before);
    state.counters["finer"] = static_cast<double>(before - countCoarse());
    state.counters["longest_turn_ms"] = longest;
}

void ClickOnOne(benchmark::State& state)
{
    QRT3DRep* const scene = Read(true);
    // Each iteration moves on to another form, so none is switched twice; the hundred iterations
    // need at least as many forms in the file.
    const auto forms = FindLightForms(*scene);
    auto next = forms.begin();
    for (auto _ : state)
        if ((*next)->SwitchToFull() == *next++)
            state.SkipWithError("it can't be read");
}

} // namespace

// Registered first, so that in a full run the file is written before the others read it.
BENCHMARK(Write)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
BENCHMARK(ReadWhole)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
BENCHMARK(ReadLightly)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);
BENCHMARK(ShowFirstPicture)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
// One iteration only: after it the view is already near and its forms are refined, so a second
// would measure next to nothing.
BENCHMARK(GetFiner)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(ClickOnOne)->Unit(benchmark::kMicrosecond)->UseRealTime()->Iterations(100);
