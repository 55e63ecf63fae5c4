// A day's work with a million parts: a row for each step, in its order, and what the process holds after it. The column CPU
// is the calling thread's; see opengl.cpp for how to leave the rasteriser out.
#include "Assembly.h"
#include "Measures.h"

#include "clipping/QRTVisClippingFilter.h"
#include "files/QRTReadVrx.h"
#include "files/QRTWriteVrx.h"
#include "images/QRTPixelImage.h"
#include "looks/ViewModes.h"
#include "picking/QRTPickPathList.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "support/QRTSupport.h"
#include "support/QRTVisPrintSupport.h"
#include "viewers/QRTViz3DWebViewer.h"

#include <benchmark/benchmark.h>

#include <filesystem>
#include <limits>

namespace {

constexpr int PartCount = 1000000, Width = 1200, Height = 800;

// Holds the one scene that the steps work on in turn. Each step finds what the earlier ones left
// behind, so their order matters: Open reads the file that Save wrote, and EndCut needs a Cut
// before it.
class Day
{
public:
    static Day& Get()
    {
        static Day* const day = new Day; // ending it isn't measured
        return *day;
    }

    void Save() { QRTWriteVrx(_assembly.root, _path.c_str(), QRTVrxWithCustomReps); }
    void Open() { _copy = QRTReadVrx(_path.c_str(), QRTVrxWithCustomReps); }
    void Close()
    {
        // Null if Open hasn't run; then just the file is removed.
        if (_copy)
            _copy->Destroy();
        std::filesystem::remove(_path);
    }

    void Draw() { _viewer->GetSupport()->Draw(); }
    void Turn()
    {
        QRT3DViewpoint& camera = *_viewer->GetMain3DViewpoint();
        // Each call changes the direction before it draws, so no two frames in a row show the same
        // view.
        _angle += 0.02f;
        camera.Set(camera.GetOrigin(), {-0.35f, 0.62f + _angle, -0.7f}, {0, 0, 1});
        _viewer->ReframeOn(_scene->GetBoundingElement());
        Draw();
    }
    void SelectByRectangle()
    {
        QRTPickPathList hits;
        // The limit must not cut the list short, as a million parts may be hit.
        hits.SetMaxPickLimit(std::numeric_limits<int>::max());
        _viewer->Pick(QRTPickNotOutside, Width / 2, Height / 2, Width / 2, Height / 2, hits);
    }
    template <class Change>
    void ChangeParts(Change change) ///< each of them
    {
        // The frame comes after the last change, so a step costs a million changes and one
        // picture.
        for (QRT3DBagRep* const part : _assembly.parts)
            change(*part);
        Draw();
    }
    // The root's first child is an outer bag of the even nesting, with 10,000 of the million
    // parts.
    void HideGroup(int isHidden)
    {
        (*_assembly.root->GetChildren())[0]->SetShowMode(isHidden, 0);
        Draw();
    }
    void SetViewMode(int mode, int on)
    {
        _viewer->SetViewMode(mode, on);
        Draw();
    }
    void Cut() ///< a bit deeper each time
    {
        const QRT3DBoundingSphere& sphere = _scene->GetBoundingElement();
        const QRTMathVectorf kept(0, 1, 0);
        // The first call puts the plane 0.48 radii before the middle. One section and twenty drags
        // bring the depth to 0.92, so it stops 0.08 radii short of the middle.
        _depth += 0.02f;
        const QRTMathPointf place = sphere.GetCenter() - kept * (sphere.GetRadius() * (1 - _depth));
        constexpr int Unused = 0;
        // Just the first call makes a filter; later ones move its plane. So the steps for the
        // section and for dragging it measure different things.
        if (_cut)
            _cut->SetClippingPlane(1, place.Data(), kept.Data(), &Unused);
        else
            _scene->AddFilter(_cut = QRTVisClippingFilter::Create(1, place.Data(), kept.Data(), &Unused));
        Draw();
    }
    void EndCut()
    {
        // The scene gives up the filter before the reference from Create is released. Null then
        // lets a later Cut make a new one.
        _scene->RemoveFilter(_cut);
        std::exchange(_cut, nullptr)->Release();
        Draw();
    }
    void SetAmbiance(const char* name)
    {
        _viewer->SetInfiniteEnvironment(name);
        Draw();
    }
    void Print()
    {
        QRTVisPrintSupport printer;
        printer.SetWhiteBackgroundMode(1);
        // The picture is let go at once, before the memory of the step is read.
        QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(*_viewer->GetSupport(), 4.f));
    }

private:
    Day()
    {
        _scene->AddChild(*_assembly.root);
        _viewer->Create(nullptr);
        _viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
        _viewer->SetStaticQuality(0.5f, 0); // no part is too small
        _viewer->AddRep(_scene);
    }

    // A hundred shapes cover each size that the assembly has for them once; more would repeat.
    Assembly _assembly{PartCount, 100};
    QRT3DFilterBagRep* const _scene = new QRT3DFilterBagRep;
    const QRTRef<QRTViz3DWebViewer> _viewer = QRTMake<QRTViz3DWebViewer>("Day", Width, Height);
    const std::string _path = std::filesystem::temp_directory_path() / "day.vrx";
    QRT3DRep* _copy = nullptr;
    // Carries the reference from Create until EndCut releases it. Null means that there is no
    // section.
    QRTVisClippingFilter* _cut = nullptr;
    float _angle = 0, _depth = 0.5f; // 1: in the middle
};

// The value is of no use; making it enters the steps before main starts.
const bool areStepsEntered = [] {
    using namespace QRTViewMode;
    const auto enter = [](const char* name, int times, auto step) {
        benchmark::RegisterBenchmark(name,
                                     [step](benchmark::State& state) {
                                         // The first step to run builds the whole scene here,
                                         // before the timed loop.
                                         Day& day = Day::Get();
                                         for (auto _ : state)
                                             step(day);
                                         // Read after the loop, so that it doesn't count as time.
                                         state.counters["MB"] = GetMemory() / 1e6;
                                     })
            ->Iterations(times)
            ->Unit(benchmark::kMillisecond);
    };
    constexpr int Several = 20;
    enter("save", 1, [](Day& day) { day.Save(); });
    enter("open", 1, [](Day& day) { day.Open(); });
    enter("close", 1, [](Day& day) { day.Close(); });
    // The same call as the turns below, but the first frame also bears whatever is prepared just
    // once.
    enter("first picture", 1, [](Day& day) { day.Turn(); });
    enter("turn", Several, [](Day& day) { day.Turn(); });
    enter("rectangle over all", 1, [](Day& day) { day.SelectByRectangle(); });
    enter("another one", 1, [](Day& day) { day.SelectByRectangle(); });
    // The 1 enters the change and the 0 its undoing right after it, so later steps start from the
    // plain scene again. Several rows have the same name for the undoing and are told apart by
    // their place.
    for (const int on : {1, 0})
        enter(on ? "highlight each part" : "… and no more", 1,
              [on](Day& day) { day.ChangeParts([on](QRT3DBagRep& part) { part.SetHighlightMode(on, 0); }); });
    for (const int on : {1, 0})
        enter(on ? "hide each part" : "… and no more", 1,
              [on](Day& day) { day.ChangeParts([on](QRT3DBagRep& part) { part.SetShowMode(on, 0); }); });
    for (const int on : {1, 0})
        enter(on ? "hide a group" : "… and no more", 1, [on](Day& day) { day.HideGroup(on); });
    enter("recolour each part", 1,
          [](Day& day) { day.ChangeParts([](QRT3DBagRep& part) { part.SetColorRGBA(90, 120, 200, 255); }); });
    // Multiplies the matrix the part has, so each stays in its place but for a shift of 0.2.
    enter("move each part", 1, [](Day& day) {
        day.ChangeParts(
            [](QRT3DBagRep& part) { part.SetMatrix(*part.GetMatrix() * QRT4x4Matrix(QRTMathVectorf(0, 0, 0.2f))); });
    });
    enter("materials", 1, [](Day& day) { day.SetViewMode(Materials, 1); });
    enter("… no more", 1, [](Day& day) { day.SetViewMode(Materials, 0); });
    // Switched on a second time, to compare with the first.
    enter("… and again", 1, [](Day& day) { day.SetViewMode(Materials, 1); });
    enter("section", 1, [](Day& day) { day.Cut(); });
    enter("… dragged", Several, [](Day& day) { day.Cut(); });
    enter("… and no more", 1, [](Day& day) { day.EndCut(); });
    enter("ambiance", 1, [](Day& day) { day.SetAmbiance("CleanSpace"); });
    enter("… turned", Several, [](Day& day) { day.Turn(); });
    enter("… and no more", 1, [](Day& day) { day.SetAmbiance("None"); });
    enter("page", 1, [](Day& day) { day.Print(); });
    enter("view without hidden lines", 1, [](Day& day) { day.SetViewMode(WithoutHidden, 1); });
    enter("page of it", 1, [](Day& day) { day.Print(); });
    return true;
}();

} // namespace
