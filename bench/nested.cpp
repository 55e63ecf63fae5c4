// A user's work in an assembly whose bags are nested ten deep, beside the same parts at the same places in groups of a hundred,
// and all in one bag. Times are those of the calling thread's processor; see opengl.cpp for how to leave the card's cost out.
#include "Assembly.h"
#include "Measures.h"

#include "clipping/QRTVisClippingFilter.h"
#include "foundation/QRTRepPath.h"
#include "looks/ViewModes.h"
#include "picking/QRTPickPathList.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "viewers/QRTViz3DWebViewer.h"

#include <benchmark/benchmark.h>

#include <limits>
#include <string>
#include <utility>

namespace {

constexpr int Width = 1200, Height = 800;

// The values index ArrangementNames, so both must keep the same order.
enum Arrangement { Nested, Grouped, Flat };

/// The same parts, each with all bags above it multiplied into its matrix.
QRT3DBagRep* Flatten(const Assembly& assembly, std::size_t groupSize, std::vector<QRT3DBagRep*>& parts)
{
    // A lambda cannot name itself, so it receives itself as the first argument and passes itself
    // on.
    const auto add = [&](const auto& again, const QRT3DBagRep& bag, const QRT4x4Matrix& above) -> void {
        // A bag's own matrix stands on the left, the product of those above it on the right. A bag
        // without a matrix passes on what it got.
        const QRT4x4Matrix here = bag.GetMatrix() ? *bag.GetMatrix() * above : above;
        // A naming context of 1 ends the descent: such a bag is taken as a part. The children of
        // other bags are cast to bags unchecked, so these must hold nothing else.
        if (bag.GetNamingContext() != 1) {
            for (QRTRep* const child : *bag.GetChildren())
                again(again, static_cast<QRT3DBagRep&>(*child), here);
            return;
        }
        // Copied, so that the matrix of the part in the assembly stays as it is and only the copy
        // gets the multiplied one.
        auto* const part = new QRT3DBagRep(bag);
        part->SetMatrix(here);
        parts.push_back(part);
    };
    add(add, *assembly.root, QRT4x4Matrix());
    auto* const all = new QRT3DBagRep;
    // With a group size of 0 this stays the outer bag, and the parts hang directly in it.
    QRT3DBagRep* group = all;
    for (std::size_t i = 0; i < parts.size(); ++i) {
        // With 100, new groups start at parts 0, 100, 200 and so on; part 250 lands in the third.
        if (groupSize > 0 && i % groupSize == 0)
            all->AddChild(*(group = new QRT3DBagRep));
        group->AddChild(*parts[i]);
    }
    return all;
}

// One arrangement of the assembly with its viewer and what a user does to it. Benchmarks share an
// instance one after another, so a change lasts until something undoes it. Most actions advance
// _number, from which the next part, shape or place for the mouse is derived; the sequence is thus
// repeatable, but depends on which actions ran before.
class Work
{
public:
    static Work& Get(int arrangement, int count)
    {
        static Work* work = nullptr;
        static std::pair<int, int> kind;
        // Built only when the arrangement or the count changes, so consecutive benchmarks of one
        // kind share the instance. The former one loses its scene but stays in memory.
        if (!work || kind != std::pair(arrangement, count)) {
            if (work)
                work->_viewer->RemoveRep(work->_scene);
            kind = {arrangement, count};
            work = new Work(arrangement, count); // ending the former one would take longer
        }
        return *work;
    }

    void Draw() { _viewer->GetSupport()->Draw(); }
    void Turn()
    {
        // The view changes by 0.01 radian before each of these frames, so no two successive ones
        // show the same picture.
        _angle += 0.01f;
        Look();
        Draw();
    }
    void Look()
    {
        // The angle moves the sight in a circle about the z axis while it keeps looking somewhat
        // down. The eye is set back from the centre along the sight, so the camera circles the
        // assembly.
        const QRTMathDirectionf sight(-std::sin(_angle), -std::cos(_angle), -0.3f);
        const float distance = 4 * _sphere.GetRadius();
        QRT3DViewpoint& camera = *_viewer->GetMain3DViewpoint();
        camera.Set(_sphere.GetCenter() - QRTMathVectorf(sight.x, sight.y, sight.z) * distance, sight, {0, 0, 1});
        // The share narrows the view without moving the eye: 1 gives atan(0.3), about 16.7
        // degrees, 0.5 about 8.5 and 0.086 about 1.5.
        camera.SetAngle(std::atan(_share * 0.3f) * 180 / 3.14159f);
        camera.SetFocus(distance);
    }
    void See(float share)
    {
        _share = share;
        // Two frames with the new share, so that the change of view is over before a benchmark
        // goes on.
        Turn();
        Turn();
    }
    // Strides through the parts: among 100,000 the first calls give 7919, 15838 and 23757. As 7919
    // is prime, no part returns before all had their turn, unless the number of parts is a
    // multiple of it. There must be at least one part.
    QRT3DBagRep& GetAnother() { return *_parts[++_number * 7919 % _parts.size()]; }
    template <class Change>
    void ChangeSome(Change change) ///< one part in a thousand, other ones each time
    {
        constexpr std::size_t OneIn = 1000;
        // The first call takes parts 7, 1007, 2007 and so on, the next 14, 1014, 2014, if nothing
        // else advances _number between them. Among 100,000 parts this makes 100.
        for (std::size_t i = ++_number * 7 % OneIn; i < _parts.size(); i += OneIn)
            change(*_parts[i]);
    }
    /// What lies under the mouse, somewhere in the middle of the picture.
    void Pick(float halfSize, QRTPickPathList& hits)
    {
        ++_number;
        // The place swings between 30 and 70 percent of the picture, from 360 to 840 across and
        // from 240 to 560 down. The two rates differ, so the places do not run along a single
        // closed line.
        const float x = Width * (0.5f + 0.2f * std::sin(0.37f * static_cast<float>(_number))),
                    y = Height * (0.5f + 0.2f * std::cos(0.23f * static_cast<float>(_number)));
        _viewer->Pick(QRTPickWithoutBackground, x, y, halfSize, halfSize, hits);
        _hits = hits.GetPathCount();
    }
    void Pick(float halfSize)
    {
        QRTPickPathList hits;
        Pick(halfSize, hits);
    }
    void Frame()
    {
        QRTPickPathList hits;
        // The limit is raised as far as an int goes, so that it does not cut the count of parts in
        // the rectangle.
        hits.SetMaxPickLimit(std::numeric_limits<int>::max());
        // Half sizes of 600 and 400 about the centre span the whole picture.
        _viewer->Pick(QRTPickNotOutside, Width / 2, Height / 2, Width / 2, Height / 2, hits);
        _hits = hits.GetPathCount();
    }
    void HighlightHit() ///< in place of the last one
    {
        QRTPickPathList hits;
        Pick(4, hits);
        // After the pick, so the mouse still meets the scene with the former highlight in it. If
        // nothing is hit, no highlight remains.
        EndHighlights();
        // Copies the path, because the list of hits ends with this method while the highlight goes
        // on.
        if (_hits > 0)
            Highlight(new QRTRepPath(*(*hits.GetPickPathList())[0]));
    }
    void HighlightAnother() ///< by its path, in place of the last one
    {
        EndHighlights();
        Highlight(MakePath(GetAnother()));
    }
    void HighlightThousand(bool areFaces) ///< whole parts, or one face of each
    {
        for (int i = 0; i < 1000; ++i) {
            const QRT3DBagRep& part = GetAnother();
            QRTRepPath* const path = MakePath(part);
            path->SetPSOFaceZ(1);
            // For a face the path goes one step further, to the first child of the part, and names
            // face 0 of it. The part must still have that child.
            if (areFaces) {
                int first = 0;
                list<int> faces;
                faces.Append(&first);
                path->AddRep(*(*part.GetChildren())[0]);
                path->SetSubElementList(faces);
            }
            Highlight(path);
        }
        Turn();
    }
    void EndHighlights()
    {
        // The member is emptied before the loop starts, so it does not keep pointers to reps that
        // are destroyed in it. Each leaves the viewpoint before its end.
        for (QRTVizBasePathElementRep* const lit : std::exchange(_lit, {})) {
            _viewer->GetMain3DViewpoint()->RemoveRepFromHighlight(lit);
            lit->Destroy();
        }
    }
    void DeletePart()
    {
        QRT3DBagRep& part = GetAnother();
        QRTRep* const shape = (*part.GetChildren())[0];
        // Takes the first child out and leaves the part, now without it, in its bag. The check
        // passes over a part that has no child left. Nothing puts the child back, so later
        // benchmarks on this instance go without it.
        if (shape)
            part.RemoveChild(static_cast<QRT3DRep&>(*shape));
    }
    void EndSelection()
    {
        // Goes through all parts rather than remembering the selected ones; this runs after the
        // timed loop.
        for (QRT3DBagRep* const part : _parts)
            if (part->GetGraphicAttributeSet().IsHighlighted())
                part->SetHighlightMode(0, 0);
        Turn();
    }
    void ShowAll()
    {
        for (QRT3DBagRep* const part : _parts)
            part->SetShowMode(0, 0);
        Turn();
    }
    void ChangeShape() ///< which some hundredth of the parts have
    {
        // The increment happens here, and the next line picks the shape with the new number. The
        // second argument runs from 1 to 9.
        QRTGraphicAttributeSet look = GetLook(QRTGraphicAttributeSet::SolidType, 1 + ++_number % 9);
        _assembly.shapes[_number % _assembly.shapes.size()]->SetAttribut(0, look);
    }
    void ChangeOneShape() ///< that a single part has
    {
        QRTGraphicAttributeSet look = GetLook(QRTGraphicAttributeSet::SolidType, 1 + ++_number % 9);
        _own->SetAttribut(0, look);
    }
    void SetViewMode(int mode, int on)
    {
        _viewer->SetViewMode(mode, on);
        Turn();
    }
    void Cut() ///< a bit deeper each time
    {
        const QRTMathVectorf kept(0, 1, 0);
        _depth += 0.002f;
        // Starts half a radius below the centre along y and rises by 0.002 of a radius with each
        // call: 0.498 after the first, 0.4 after fifty.
        const QRTMathPointf place = _sphere.GetCenter() - kept * (_sphere.GetRadius() * (0.5f - _depth));
        constexpr int Unused = 0;
        // The first call makes the filter and hangs it in the scene; later ones move the plane of
        // the same filter, which is what dragging does.
        if (_cut)
            _cut->SetClippingPlane(1, place.Data(), kept.Data(), &Unused);
        else
            _scene->AddFilter(_cut = QRTVisClippingFilter::Create(1, place.Data(), kept.Data(), &Unused));
    }
    void EndCut()
    {
        if (!_cut)
            return;
        // Taken out of the scene before the reference is given up. Depth goes back to 0, so each
        // row with a section starts at the same place.
        _scene->RemoveFilter(_cut);
        std::exchange(_cut, nullptr)->Release();
        _depth = 0;
    }
    int GetHits() const { return _hits; }
    std::size_t CountParts() const { return _parts.size(); }

private:
    // Takes over the caller's reference to the path and releases it once the new rep has been made
    // from it, so callers must finish setting up the path first.
    void Highlight(QRTRepPath* path)
    {
        _lit.push_back(new QRTVizBasePathElementRep(path, 0));
        path->Release();
        _lit.back()->SetHighlightMode(1, 0);
        _viewer->GetMain3DViewpoint()->AddRepForHighlight(_lit.back());
    }
    QRTRepPath* MakePath(const QRTRep& part) const
    {
        std::vector<const QRTRep*> way;
        // Climbs from the part through first parents up to the scene. At the root the step to the
        // scene is made by hand, because its first parent may be that other view.
        for (const QRTRep* rep = &part; rep != _scene; // the assembly hangs in a view of its own, too
             rep = rep == _assembly.root ? _scene : rep->GetRepParents(0))
            way.push_back(rep);
        auto* const path = new QRTRepPath(_viewer->GetMain3DViewpoint());
        path->AddRep(*_scene);
        // The way was collected from the part upwards and is taken from its back, so the path runs
        // from the scene down to the part.
        for (; !way.empty(); way.pop_back())
            path->AddRep(*way.back());
        return path;
    }

    Work(int arrangement, int count) : _assembly(*new Assembly(count, 100, Assembly::Uneven))
    {
        // Flatten fills _parts with its copies; for the nested arrangement they are taken from the
        // assembly below. Either must be done before GetAnother, which divides by their number.
        _scene->AddChild(arrangement == Nested ? *_assembly.root
                                               : *Flatten(_assembly, arrangement == Grouped ? 100 : 0, _parts));
        if (arrangement == Nested)
            _parts = _assembly.parts;
        GetAnother().AddChild(*_own);
        _viewer->Create(nullptr);
        _viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
        _viewer->SetStaticQuality(0.5f, 0); // no part is too small
        _viewer->AddRep(_scene);
        See(1);
    }

    // Declared first because the sphere below is computed from it, and members are initialized in
    // the order of their declaration.
    Assembly& _assembly;
    const QRT3DBoundingSphere _sphere = _assembly.root->GetBoundingElement(); // so all arrangements show the same
    std::vector<QRT3DBagRep*> _parts;
    QRT3DFilterBagRep* const _scene = new QRT3DFilterBagRep;
    const QRTRef<QRTViz3DWebViewer> _viewer = QRTMake<QRTViz3DWebViewer>("Work", Width, Height);
    QRT3DCustomRep* const _own = MakeShape(1, 1);
    QRTVisClippingFilter* _cut = nullptr;
    std::vector<QRTVizBasePathElementRep*> _lit;
    float _angle = 0.4f, _share = 1, _depth = 0;
    std::size_t _number = 0;
    int _hits = 0;
};

const char* const ArrangementNames[] = {"nested", "grouped", "flat"};

/// A row for each arrangement. What happens between two frames counts with the frame, but for `prepare`.
const bool areRowsEntered = [] {
    using namespace QRTViewMode;
    // What is timed, what prepares it and what undoes it, as plain function pointers, so the
    // lambdas in the table must not capture. Rows without an after step leave their changes in the
    // scene.
    struct Row
    {
        const char* what;
        void (*work)(Work&);
        void (*before)(Work&) = nullptr;
        void (*after)(Work&) = nullptr;
        int times = 100;
    };
    static constexpr auto turn = [](Work& work) { work.Turn(); };
    static constexpr auto seeTenth = [](Work& work) { work.See(0.086f); };
    static constexpr auto seeHalf = [](Work& work) { work.See(0.5f); };
    static constexpr auto seeAll = [](Work& work) { work.See(1); };
    static constexpr auto moveSome = [](Work& work) {
        // Steps by 0.01 along z and adds up from call to call. The matrix is read through its
        // pointer, so each part must have one.
        work.ChangeSome(
            [](QRT3DBagRep& part) { part.SetMatrix(*part.GetMatrix() * QRT4x4Matrix(QRTMathVectorf(0, 0, 0.01f))); });
        work.Turn();
    };
    static constexpr auto recolourSome = [](Work& work) {
        // rand is not seeded here, so the colours follow the same sequence in each process unless
        // something else seeds it.
        work.ChangeSome([](QRT3DBagRep& part) { part.SetColorRGBA(rand() % 256, rand() % 256, 0, 255); });
        work.Turn();
    };
    static const Row rows[] = {
        {"turn", turn},
        {"turn, half seen", turn, seeHalf, seeAll},
        {"turn, a tenth seen", turn, seeTenth, seeAll},
        {"turn, materials", turn, [](Work& work) { work.SetViewMode(Materials, 1); },
         [](Work& work) { work.SetViewMode(Materials, 0); }},
        {"turn, outlines", turn, [](Work& work) { work.SetViewMode(Outlines, 1); },
         [](Work& work) { work.SetViewMode(Outlines, 0); }},
        {"turn, see-through", turn, [](Work& work) { work.SetViewMode(SeeThrough, 1); },
         [](Work& work) { work.SetViewMode(SeeThrough, 0); }},
        {"another view mode",
         [](Work& work) {
             static int on = 0;
             // Flips the mode with each call, so it may end switched on; the after step turns it
             // off for the rows that follow.
             work.SetViewMode(Materials, on ^= 1);
         },
         nullptr, [](Work& work) { work.SetViewMode(Materials, 0); }, 10},
        {"click", [](Work& work) { work.Pick(0.01f); }},
        {"click round", [](Work& work) { work.Pick(4); }},
        {"click, a tenth seen", [](Work& work) { work.Pick(4); }, seeTenth, seeAll},
        {"rectangle over all", [](Work& work) { work.Frame(); }, nullptr, nullptr, 5},
        {"hover",
         [](Work& work) {
             work.HighlightHit();
             work.Draw();
         },
         nullptr, [](Work& work) { work.EndHighlights(); }},
        {"another part is highlighted",
         [](Work& work) {
             work.HighlightAnother();
             work.Turn();
         },
         nullptr, [](Work& work) { work.EndHighlights(); }},
        {"a highlighted part, turn", turn, [](Work& work) { work.HighlightAnother(); },
         [](Work& work) { work.EndHighlights(); }},
        {"a thousand highlighted parts, turn", turn, [](Work& work) { work.HighlightThousand(false); },
         [](Work& work) { work.EndHighlights(); }},
        {"a thousand highlighted faces, turn", turn, [](Work& work) { work.HighlightThousand(true); },
         [](Work& work) { work.EndHighlights(); }},
        {"a part moves",
         [](Work& work) {
             QRT3DBagRep& part = work.GetAnother();
             part.SetMatrix(*part.GetMatrix() * QRT4x4Matrix(QRTMathVectorf(0, 0, 0.01f)));
             work.Turn();
         }},
        {"a part gets another colour",
         [](Work& work) {
             work.GetAnother().SetColorRGBA(rand() % 256, 0, 0, 255);
             work.Turn();
         }},
        {"a part is selected",
         [](Work& work) {
             work.GetAnother().SetHighlightMode(1, 0);
             work.Turn();
         },
         nullptr, [](Work& work) { work.EndSelection(); }},
        {"a part is hidden",
         [](Work& work) {
             work.GetAnother().SetShowMode(1, 0);
             work.Turn();
         },
         nullptr, [](Work& work) { work.ShowAll(); }},
        {"a part is deleted",
         [](Work& work) {
             work.DeletePart();
             work.Turn();
         }},
        {"a shape gets another look",
         [](Work& work) {
             work.ChangeShape();
             work.Turn();
         },
         nullptr, nullptr, 20},
        {"the shape of one part gets another look",
         [](Work& work) {
             work.ChangeOneShape();
             work.Turn();
         },
         nullptr, nullptr, 20},
        {"one in 1,000 moves", moveSome},
        {"one in 1,000 moves, half seen", moveSome, seeHalf, seeAll},
        {"one in 1,000 moves, a tenth seen", moveSome, seeTenth, seeAll},
        {"one in 1,000 gets another colour", recolourSome},
        {"section dragged",
         [](Work& work) {
             work.Cut();
             work.Draw();
         },
         nullptr, [](Work& work) { work.EndCut(); }, 20},
        {"turn with a section", turn,
         [](Work& work) {
             work.Cut();
             work.Turn();
         },
         [](Work& work) { work.EndCut(); }, 20},
    };
    // The rows are innermost, so all rows of one arrangement follow each other and use the same
    // instance; in the order of registration, six are built.
    for (const int count : {100000, 1000000})
        for (const int arrangement : {Nested, Grouped, Flat})
            for (const Row& row : rows)
                benchmark::RegisterBenchmark(
                    (std::to_string(count) + " " + ArrangementNames[arrangement] + "/" + row.what).c_str(),
                    [=](benchmark::State& state) {
                        // Fetched when the benchmark runs, not when it is registered, and before
                        // the loop, so building the scene is not timed.
                        Work& work = Work::Get(arrangement, count);
                        if (row.before)
                            row.before(work);
                        // One round outside the loop keeps what the first one alone has to do out
                        // of the median and the worst time.
                        row.work(work);
                        std::vector<double> times;
                        for (auto _ : state) {
                            const Stopwatch watch;
                            row.work(work);
                            times.push_back(watch.GetMilliseconds());
                        }
                        // Sorted so that the middle and the last element can be read off: of 100
                        // times, the median is the 51st. The number of iterations is fixed by the
                        // row and above 0, so the list is not empty.
                        std::ranges::sort(times);
                        state.counters["median"] = times[times.size() / 2];
                        state.counters["worst"] = times.back();
                        // The count from the last pick; rows that do not pick show what an earlier
                        // one left.
                        state.counters["hits"] = work.GetHits();
                        if (row.after)
                            row.after(work);
                    })
                    ->Iterations(row.times)
                    ->Unit(benchmark::kMillisecond);
    return true;
}();

} // namespace
