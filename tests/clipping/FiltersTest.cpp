/*
 * Pushes filters onto a render and checks which reps are then left out, dimmed or stripped of
 * their edges. The layer tests move one rep from layer to layer and ask the render about each. The
 * context and plane tests let a WalkingRender go down the reps and compare the string of layer
 * digits and marks it writes. Publisher, Letter and Strategy record the calls they get, so order
 * and number can be checked too. What a test pushes it pops again, and several tests check that
 * the render is then as before.
 */
#include "basics/QRTVizIntList.h"
#include "clipping/QRTVis2DModeFilter.h"
#include "clipping/QRTVisBeforeDrawData.h"
#include "clipping/QRTVisClippingFilter.h"
#include "clipping/QRTVisContextFilter.h"
#include "clipping/QRTVisLayerFilter.h"
#include "clipping/QRTVisPublisher.h"
#include "clipping/l_QRTVisFilter.h"
#include "foundation/QRTPathElement.h"
#include "foundation/QRTRepPath.h"
#include "foundation/QRTRepRender.h"
#include "looks/ViewModes.h"
#include "mathematics/QRTMathPlane.h"
#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathTransformation.h"
#include "opengl/Boxes.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "renders/QRT3DBoundingBoxRender.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRT3DRep.h"
#include "streams/QRTStreamer.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"

#include <gmock/gmock.h>

#include <array>

// Filters: what they hide, what they hand over, and how they describe themselves

namespace {

using Layers = std::array<unsigned char, 1024>;
using LayerFilter = QRTRef<QRTVisLayerFilter>;

// A 1 means shown and a 0 hidden, so AllBut({5}) has 1023 ones and a zero at index 5. The numbers
// index the array unchecked and must lie in 0 to 1023.
Layers AllBut(std::initializer_list<int> hidden)
{
    Layers shown;
    shown.fill(1);
    for (const int layer : hidden)
        shown[layer] = 0;
    return shown;
}

// The mode comes as a plain int so that a test can also pass a number that is no known mode. The
// table is a temporary which ends with the return statement, so the filter can't go on pointing
// into it.
LayerFilter Hide(std::initializer_list<int> layers, int mode)
{
    return LayerFilter::Take(
        QRTVisLayerFilter::Create(AllBut(layers).data(), static_cast<QRTVisFilterMergeMode>(mode)));
}

class Filters : public testing::Test
{
protected:
    /// Which of some layers a walk leaves out now.
    std::vector<int> Hidden()
    {
        std::vector<int> hidden;
        // The inner filter of NestTheirLayers has zeros for 1000 and 1023 as well, yet no expected
        // list names them: filters leave these two shown, while 999 can still be hidden. Results
        // come in the order of this list, which the expected vectors rely on.
        for (const int layer : {4, 5, 6, 7, 999, 1000, 1023}) {
            rep.SetLayerNumber(layer);
            if (render.FilterRepresentation(rep))
                hidden.push_back(layer);
        }
        return hidden;
    }

    // Stands before render because members are built in the order of their declaration, and render
    // is built from it.
    QRTSupport support{100, 100, nullptr};
    QRTRepRender render{support};
    QRT3DRep rep;
};

/// Writes down what filters tell.
struct Publisher : QRTVisPublisher
{
    HRESULT OpenSection(const char* name) override { return Add("open ", name); }
    HRESULT CloseSection(const char* name) override { return Add("close ", name); }
    HRESULT PublishData(const char* name, const void* data, int size) override
    {
        // One block gives two lines, its size and a sample of its content. The result of this
        // first Add can be dropped, as the second one returns the same.
        Add(std::to_string(size) + " bytes ", name);
        // In what a layer filter publishes, a byte other than zero marks a hidden layer, the
        // reverse of the table AllBut makes. Byte 5 is read whatever the size, so blocks must have
        // at least six bytes.
        return Add("layer 5 hidden: ", static_cast<const char*>(data)[5] ? "yes" : "no");
    }
    HRESULT PublishText(const char* name, const char*) override { return Add("text ", name); }
    HRESULT PublishInt(const char* name, int value) override { return Add(std::to_string(value) + ' ', name); }
    HRESULT PublishObject(const char* name, const void*) override { return Add("object ", name); }
    // The line is written before the answer is given, so a refused call leaves its trace as well.
    // That is how DescribeThemselves sees at which call publishing stopped.
    HRESULT Add(const std::string& what, const char* name)
    {
        lines.push_back(what + name);
        return refuses ? E_FAIL : S_OK;
    }
    // Makes each call answer E_FAIL from then on, to see whether a filter goes on publishing.
    bool refuses = false;
    std::vector<std::string> lines;
};

} // namespace

// Outer hides layer 5 and inner hides 6 and 999, so the list found with both pushed tells how the
// inner mode treats what lies below it: {5, 6, 999} means joined, {6, 999} means the outer one no
// longer counts.
TEST_F(Filters, NestTheirLayers)
{
    struct Case
    {
        const char* what;
        // The modes go through Hide's cast. In the third case the outer mode is 1, which doesn't
        // help it: the inner 0 decides and layer 5 is shown again.
        int outerMode, innerMode;
        std::vector<int> both;
    } cases[] = {
        {"replaces", 0, 0, {6, 999}},
        {"merges", 0, 1, {5, 6, 999}},
        {"replaces one that merges", 1, 0, {6, 999}},
        {"merges, and may be replaced", 0, 2, {5, 6, 999}},
        {"replaces, and may be extended", 0, 3, {6, 999}},
        {"an unknown mode replaces", 1, 5, {6, 999}},
    };
    for (const Case& c : cases) {
        const LayerFilter outer = Hide({5}, c.outerMode), inner = Hide({6, 999, 1000, 1023}, c.innerMode);
        render.PushFilter(outer.Get());
        EXPECT_EQ(Hidden(), std::vector{5}) << c.what;
        render.PushFilter(inner.Get());
        EXPECT_EQ(Hidden(), c.both) << c.what;
        // Layer 5 alone must be hidden again afterwards, so merging may not have written the inner
        // layers into the outer filter.
        render.PopFilter(inner.Get());
        EXPECT_EQ(Hidden(), std::vector{5}) << c.what;
        render.PopFilter(outer.Get());
        EXPECT_EQ(Hidden(), std::vector<int>{}) << c.what;
    }
}

TEST_F(Filters, UpdateTheirLayersAsTheirModeSays)
{
    struct Case
    {
        const char* what;
        int mode;
        // Modes 0 and 1 ignore updates and stay at {5}. Mode 2 takes the new table in place of the
        // old one. Mode 3 adds it to the first table, not to the last update: {5} with {6} gives
        // {5, 6}, then {5} with {7} gives {5, 7}. Its updates aren't streamed either, so {5} is
        // read back.
        std::vector<int> once, twice, readBack;
    } cases[] = {
        {"replace", 0, {5}, {5}, {5}},
        {"merge", 1, {5}, {5}, {5}},
        {"merge and replace", 2, {6}, {7}, {7}},
        {"replace and extend", 3, {5, 6}, {5, 7}, {5}},
    };
    for (const Case& c : cases) {
        const LayerFilter filter = Hide({5}, c.mode);
        // Pushes the filter just for the question, so the render is empty again before the next
        // one and no two filters mix.
        const auto hiddenBy = [&](QRTVisLayerFilter* pushed) {
            render.PushFilter(pushed);
            const std::vector<int> hidden = Hidden();
            render.PopFilter(pushed);
            return hidden;
        };
        filter->UpdateLayerFilter(AllBut({6}).data());
        EXPECT_EQ(hiddenBy(filter.Get()), c.once) << c.what;
        filter->UpdateLayerFilter(AllBut({7}).data());
        EXPECT_EQ(hiddenBy(filter.Get()), c.twice) << c.what;

        QRTStreamer stream;
        EXPECT_EQ(filter->Stream(stream, 0), S_OK) << c.what;
        // Goes back to the start, so that UnStream reads what Stream has just written.
        stream.Reset();
        // Begins with no hidden layer, so whatever it hides after UnStream must have come out of
        // the stream.
        const LayerFilter read = Hide({}, 0);
        read->UnStream(stream);
        EXPECT_EQ(hiddenBy(read.Get()), c.readBack) << c.what;
        Layers layers;
        QRTVisFilterMergeMode mode;
        read->GetLayerFilter(layers.data(), mode);
        EXPECT_EQ(mode, c.mode) << c.what;
    }
}

TEST_F(Filters, StayOutOfStreamsWhenTheyChange)
{
    // This mode takes updates, as the third case of the test above shows, so the update below
    // really changes the filter.
    const LayerFilter filter = Hide({5}, QRTLayersMergeAndReplace);
    QRTStreamer stream;
    EXPECT_EQ(filter->Stream(stream, 0), S_OK);
    filter->DesactivateStreaming();
    filter->UpdateLayerFilter(AllBut({6}).data());
    EXPECT_EQ(filter->Stream(stream, 0), E_FAIL);
}

TEST_F(Filters, DescribeThemselves)
{
    Publisher publisher;
    const LayerFilter filter = Hide({5}, 0);
    filter->Publish(publisher);
    EXPECT_THAT(publisher.lines, testing::ElementsAre("open QRTVisLayerFilter", "1024 bytes layers",
                                                      "layer 5 hidden: yes", "close QRTVisLayerFilter"));
    publisher.lines.clear();
    // The first call, which opens the section, now fails. Publish has to stop there, without data
    // and without closing what wasn't opened.
    publisher.refuses = true;
    filter->Publish(publisher);
    EXPECT_THAT(publisher.lines, testing::ElementsAre("open QRTVisLayerFilter"));
}

TEST_F(Filters, KnowTheirType)
{
    const LayerFilter filter = Hide({}, 0);
    EXPECT_TRUE(filter->IsATypeOfFilter(QRTVisFilter::GetFilterType()));
    EXPECT_TRUE(filter->IsATypeOfFilter(QRTVisLayerFilter::GetFilterType()));
    EXPECT_FALSE(filter->IsATypeOfFilter(QRTVisContextFilter::GetFilterType()));
    // Numbers for filters of clients must lie above the built-in ones, or the two could be
    // mistaken for each other. Just the distance between two calls is checked, since the first
    // number depends on how many were given out before.
    const unsigned own = QRTVisFilter::GetNewFilterID();
    EXPECT_GT(own, QRTVisFilter::RepViewMode);
    EXPECT_EQ(QRTVisFilter::GetNewFilterID(), own + 1);
}

// --- Letters of a client ---------------------------------------------------------------------------------------------

namespace {

/// Hides one layer, and all points right of the origin.
class Letter : public l_QRTVisFilter
{
public:
    // The log is kept by reference and has to outlive the letter.
    Letter(std::string& log, char name, int hiddenLayer) : _log(log), _name(name), _hiddenLayer(hiddenLayer) {}
    // Notes the question before answering it, so the log shows who was asked even when the answer
    // is to hide the rep.
    int IsFiltered(QRTRep& rep, QRTRepRender&) override
    {
        _log += _name;
        _log += '?';
        return rep.GetLayerNumber() == _hiddenLayer;
    }
    void FilterRepresentation(QRTRep&, QRTRepRender&) override { (_log += _name) += '<'; }
    void EndFilterRepresentation(QRTRep&, QRTRepRender&) override { (_log += _name) += '>'; }
    // A point with x of exactly 0 is kept. The tests for lines, triangles and polygons aren't
    // overridden here, so they show what the base class makes of this answer.
    int IsPointFiltered(const QRTMathPointf& point, QRTRepRender&) override { return point.x > 0; }
    void Update() override { (_log += _name) += '!'; }

private:
    std::string& _log;
    const char _name;
    const int _hiddenLayer;
};

// A filter around a Letter, through which the tests see what the render asks and tells it.
class Filter : public QRTVisFilter
{
public:
    Filter(std::string& log, char name, int hiddenLayer)
    {
        auto* const letter = new Letter(log, name, hiddenLayer);
        SetLetter(letter);
        // SetLetter holds a reference of its own, so the one from new must be given back, or the
        // letter would outlive its filter for good.
        letter->Release();
        ActivateAutomaticUpdate();
    }
};

} // namespace

TEST_F(Filters, AreAskedFromTheTopAndToldOnlyOfWhatIsVisited)
{
    std::string log;
    // Both come after log, so they end before the string their letters write to.
    const auto a = QRTRef<Filter>::Take(new Filter(log, 'a', 5)), b = QRTRef<Filter>::Take(new Filter(log, 'b', 6));
    render.PushFilter(a.Get());
    render.PushFilter(b.Get());
    const auto visit = [&](int layer) {
        log.clear();
        rep.SetLayerNumber(layer);
        // Carries what DrawRepresentation found out over to EndDrawRepresentation. The visitor
        // calls both even for a hidden rep, and the log shows that the filters then hear nothing
        // of the end.
        void* state = nullptr;
        render.DrawRepresentation(rep, 0, state);
        render.EndDrawRepresentation(rep, state);
        return log;
    };
    // The filter pushed last is asked first, and the ends come in reverse order of the beginnings.
    // With layer 5, b lets the rep pass and a hides it. With layer 6, b hides it at once and a
    // isn't even asked. Neither of them gets a beginning.
    EXPECT_EQ(visit(4), "b?a?b<a<a>b>");
    EXPECT_EQ(visit(5), "b?a?");
    EXPECT_EQ(visit(6), "b?");
    // The argument names a, yet b is gone afterwards: what is popped depends on the stack, not on
    // the pointer.
    render.PopFilter(a.Get()); // the top one goes
    EXPECT_EQ(visit(4), "a?a<a>");
    // Leaves the stack empty, since render belongs to the fixture and outlives a, b and the log.
    render.PopFilter(a.Get());
}

// The points at x 1 and 2 are removed and the one at -1 is kept. A shape goes only if all its
// points do, so a line from -1 to 2 stays whole.
TEST_F(Filters, RemoveWhatLiesWhollyInTheirHalf)
{
    std::string log;
    const auto letter = QRTRef<Letter>::Take(new Letter(log, 'a', 0));
    const QRTMathPointf left(-1, 0, 0), right(1, 0, 0), far(2, 0, 0);
    float* rest;
    int count;
    EXPECT_TRUE(letter->IsLineFiltered(right, far, render, rest, count));
    EXPECT_FALSE(letter->IsLineFiltered(left, far, render, rest, count));
    EXPECT_TRUE(letter->IsTriangleFiltered(right, far, right, render, rest, count));
    EXPECT_FALSE(letter->IsTriangleFiltered(right, far, left, render, rest, count));

    QRTVizIntList polygon, replacement;
    const auto add = [&](const QRTMathPointf& point) {
        for (const float value : {point.x, point.y, point.z})
            polygon.Append(value);
    };
    // Without points there is none that is kept, so an empty polygon counts as removed.
    EXPECT_EQ(letter->IsPolygonFiltered(polygon, replacement, render), 1);
    add(right);
    add(far);
    EXPECT_EQ(letter->IsPolygonFiltered(polygon, replacement, render), 1);
    add(left);
    EXPECT_EQ(letter->IsPolygonFiltered(polygon, replacement, render), 0);
}

TEST_F(Filters, ChangeNothingWithoutTheirArrays)
{
    const auto planes = QRTRef<QRTVisClippingFilter>::Take(QRTVisClippingFilter::Create(1, nullptr, nullptr, nullptr));
    // Starts at -1 so that the 0 below must have been written by the filter. Though the filter was
    // made for one plane, it has none without arrays.
    int count = -1;
    planes->GetClippingPlane(&count, nullptr, nullptr, nullptr);
    EXPECT_EQ(count, 0);
    const auto layers = QRTRef<QRTVisLayerFilter>::Take(QRTVisLayerFilter::Create(nullptr, QRTLayersReplace));
    unsigned char hidden[1024];
    QRTVisFilterMergeMode mode;
    layers->GetLayerFilter(hidden, mode);
    // The array isn't initialised, so all 1024 zeros must come from GetLayerFilter.
    EXPECT_EQ(std::ranges::count(hidden, 0), 1024);
}

TEST_F(Filters, AreBroughtUpToDateOnceAFrame)
{
    std::string log;
    // Paired with the release at the end of the test, and needed before a list can be asked for.
    QRTVisAcquireBeforeDrawList();
    {
        const auto a = QRTRef<Filter>::Take(new Filter(log, 'a', 0)), b = QRTRef<Filter>::Take(new Filter(log, 'b', 0));
        // Filter a comes twice but must be updated once, in the place of its first registration:
        // "a!b!".
        for (Filter* const filter : {a.Get(), b.Get(), a.Get()}) {
            QRTVisBeforeDrawData* const update = filter->GiveUpdateData();
            QRTVisRegisterBeforeDrawData(QRTVisGetBeforeDrawList(), update);
            // GiveUpdateData hands over a reference. The list keeps its own, so the update is
            // still there when the list is flushed.
            update->Release();
        }
        QRTVisFlushBeforeDrawList(QRTVisGetBeforeDrawList());
        EXPECT_EQ(log, "a!b!");
        // Registered but not flushed before the block ends and takes the filter with it. The flush
        // after the block must then pass over this entry and leave the log as it is.
        QRTVisBeforeDrawData* const update = a->GiveUpdateData();
        QRTVisRegisterBeforeDrawData(QRTVisGetBeforeDrawList(), update);
        update->Release();
    }
    QRTVisFlushBeforeDrawList(QRTVisGetBeforeDrawList()); // the filter has ended
    EXPECT_EQ(log, "a!b!");
    QRTVisReleaseBeforeDrawList();
}

// --- By place in the model -------------------------------------------------------------------------------------------

namespace {

/// Paths may leave out bags.
class Strategy : public QRTVisContextFilterStrategy
{
public:
    // Walks the model path from its top and adds the rep of each object that has one. The map's
    // operator[] gives null for an unknown object, which is skipped, so the rep path can be
    // shorter than the model path.
    void ComputeRepPath(QRTRepPath& reps, QRTPathElement& model) override
    {
        ++calls;
        model.InitToTopObject();
        while (QRTBaseUnknown* const object = model.NextChildObject())
            if (QRTRep* const rep = repsOfObjects[object])
                reps.AddRep(*rep);
    }
    std::map<const QRTBaseUnknown*, QRTRep*> repsOfObjects;
    // Lets a test see whether the filter asked again or used what it had worked out before.
    int calls = 0;
};

/// Writes down what its walk shows.
class WalkingRender : public QRTRepRender
{
public:
    explicit WalkingRender(const QRTSupport& support, bool isPicking = false) : QRTRepRender(support)
    {
        _isPicking = isPicking;
    }
    // Mirrors how a drawing render goes down the tree. A rep that is filtered is left at once,
    // with its children and without EndFilterRepresentation, as that call belongs to those let in.
    void Walk(QRTRep& rep)
    {
        if (FilterRepresentation(rep))
            return;
        if (rep.GetNbParents() > 0) {
            // Gives one digit per rep, so layer numbers must stay within 0 to 9. A '-' for dimmed
            // comes before a quote for missing edges, as in "5-'".
            shown += static_cast<char>('0' + rep.GetLayerNumber());
            if (IsDimming())
                shown += '-';
            if (!ViewMode(QRTViewMode::Edges))
                shown += '\'';
        }
        if (::list<QRTRep>* const children = rep.GetChildren())
            for (QRTRep* child : *children)
                Walk(*child);
        // Comes after the children, so that what the filter sets for a bag still holds while they
        // are walked.
        EndFilterRepresentation(rep);
    }
    bool IsDimming() const { return ColorInheritance() != 0 || Get2DModeInheritanceCounter() > 0; }
    std::string shown;
};

class ContextFilters : public testing::Test
{
protected:
    /// A top bag, below it 1 with 2 and 3, and 4 with 5, which holds 6 and 7.
    ContextFilters()
    {
        // Makes a rep whose number serves as its layer, as its index in both arrays and as the key
        // to its model object. It returns null for anything but a bag, so the result may be
        // dereferenced only where isBag is true.
        const auto add = [&](QRT3DBagRep& parent, int number, bool isBag) {
            QRT3DRep* const rep = isBag ? new QRT3DBagRep : new QRT3DRep;
            rep->SetLayerNumber(static_cast<short>(number));
            parent.AddChild(*rep);
            reps[number] = rep;
            objects[number] = QRTMake<QRTBaseUnknown>();
            strategy->repsOfObjects[objects[number].Get()] = rep;
            return isBag ? static_cast<QRT3DBagRep*>(rep) : nullptr;
        };
        QRT3DBagRep& first = *add(top, 1, true);
        add(first, 2, false);
        add(first, 3, false);
        QRT3DBagRep& second = *add(*add(top, 4, true), 5, true);
        add(second, 6, false);
        add(second, 7, false);
    }
    ~ContextFilters() override
    {
        // Each child is taken out before it is destroyed, so top isn't left with a pointer to a
        // rep that has ended. Taking out the first one moves up the rest until the list is empty.
        while (!top.GetChildren()->IsEmpty()) {
            auto* const rep = static_cast<QRT3DRep*>((*top.GetChildren())[0]);
            top.RemoveChild(*rep);
            rep->Destroy();
        }
    }
    QRTRef<QRTPathElement> Path(std::initializer_list<int> numbers)
    {
        auto path = QRTMake<QRTPathElement>();
        for (const int number : numbers)
            path->AddChildElement(objects[number].Get());
        return path;
    }
    std::string Show(QRTVisContextFilter& filter, bool isPicking = false)
    {
        filter.Update();
        WalkingRender render(support, isPicking);
        // Both modes are switched on, so a missing edge mode during the walk can only stem from
        // the filter.
        render.SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
        render.PushFilter(&filter);
        for (QRTRep* rep : *top.GetChildren()) // as a view does with its bag
            render.Walk(*rep);
        render.PopFilter(&filter);
        EXPECT_TRUE(render.ViewMode(QRTViewMode::Edges)) << "as before";
        EXPECT_FALSE(render.ViewMode(QRTViewMode::WithoutPoints));
        return render.shown;
    }

    QRTSupport support{100, 100, nullptr};
    QRTRef<Strategy> strategy = QRTMake<Strategy>();
    QRT3DBagRep top;
    // Slot 0 stays empty here. The numbers in the drawing above are the indices.
    QRT3DRep* reps[8]{};
    QRTRef<QRTBaseUnknown> objects[8];
};

} // namespace

TEST_F(ContextFilters, HideDimAndOverload)
{
    const auto filter = QRTRef<QRTVisContextFilter>::Take(QRTVisContextFilter::Create(strategy.Get(), 0));
    EXPECT_EQ(QRTVisContextFilter::Create(nullptr, 0), nullptr);
    EXPECT_EQ(Show(*filter), "1234567");
    EXPECT_EQ(filter->AddPath(nullptr, {}), E_FAIL);
    // Of the three numbers the first hides, the second bars from picking and the third dims.
    filter->AddPath(Path({1, 3}).Get(), {1, 0, 0});
    filter->AddPath(Path({4, 6}).Get(), {0, 1, 0}); // 5 is left out
    EXPECT_EQ(Show(*filter), "124567");
    EXPECT_EQ(Show(*filter, true), "12457") << "6 can't be picked";
    EXPECT_EQ(filter->IsPathVisible(Path({1, 3}).Get()), E_FAIL);
    EXPECT_EQ(filter->IsPathVisible(Path({1}).Get()), S_OK);
    EXPECT_EQ(filter->IsPathVisible(Path({7}).Get()), S_OK);

    // Dims, and takes over the view modes: edges and points are switched off, while the mesh,
    // which isn't named, stays on.
    QRTVisContextFilterValue withoutEdges(0, 0, 1);
    withoutEdges.OverloadViewEdge(0);
    withoutEdges.OverloadViewPoint(0);
    EXPECT_TRUE(withoutEdges.IsViewModeOverload() && withoutEdges.GetViewMesh() && !withoutEdges.GetViewEdge());
    filter->AddPath(Path({4, 5}).Get(), withoutEdges);
    // Rep 4 lies above the path and keeps its looks. The value of 5 reaches 6 and 7 below it, even
    // though 6 has a path of its own.
    EXPECT_EQ(Show(*filter), "1245-'6-'7-'");

    // A part that moves is looked for again, one that ends is forgotten.
    const int calls = strategy->calls;
    EXPECT_EQ(Show(*filter), "1245-'6-'7-'");
    // Nothing has changed between the two walks, so the filter must manage without asking the
    // strategy again.
    EXPECT_EQ(strategy->calls, calls);
    auto& first = static_cast<QRT3DBagRep&>(*reps[1]);
    first.RemoveChild(*reps[3]);
    top.AddChild(*reps[3]);
    Show(*filter);
    EXPECT_GT(strategy->calls, calls);
    // Path makes a new path object each time, so paths are matched by the objects in them and not
    // by address.
    EXPECT_EQ(filter->RemovePath(Path({4, 5}).Get()), S_OK);
    EXPECT_EQ(filter->RemovePath(Path({7, 5}).Get()), E_FAIL);
    // Done before the rep ends, or the strategy would go on handing out a pointer to it.
    strategy->repsOfObjects.erase(objects[6].Get());
    reps[6]->Destroy();
    filter->Empty();
    // Rep 3 is visible again since Empty dropped its path, and it comes last because it now hangs
    // at the end of top.
    EXPECT_EQ(Show(*filter), "124573");
}

TEST_F(ContextFilters, TakePathsThatBeginAboveTheirBag)
{
    // The path begins at the scene, which lies above the bag holding the filter. It takes effect
    // once holder has the filter: then 3 vanishes, and the walk gives "124567".
    const auto filter = QRTRef<QRTVisContextFilter>::Take(QRTVisContextFilter::Create(strategy.Get(), 0));
    QRT3DFilterBagRep holder;
    QRT3DBagRep scene;
    scene.AddChild(holder);
    holder.AddChild(*reps[1]);
    objects[0] = QRTMake<QRTBaseUnknown>();
    strategy->repsOfObjects[objects[0].Get()] = &scene;
    filter->AddPath(Path({0, 3}).Get(), {1, 0, 0});
    EXPECT_EQ(Show(*filter), "1234567") << "no bag has it";
    holder.AddFilter(filter.Get());
    EXPECT_EQ(Show(*filter), "124567");
    // Holder and scene are locals and end before the fixture, so rep 1 has to leave them first.
    holder.RemoveChild(*reps[1]);
    scene.RemoveChild(holder);
}

TEST_F(ContextFilters, DescribeTheirPaths)
{
    const auto filter = QRTRef<QRTVisContextFilter>::Take(QRTVisContextFilter::Create(strategy.Get(), 0));
    filter->AddPath(Path({4, 6}).Get(), {0, 1, 0});
    // No walk happens here, so the path has to be worked out explicitly before it is published.
    filter->Initialize();
    Publisher publisher;
    filter->Publish(publisher);
    std::string text;
    // Drops the names of sections and keeps just their nesting. Four reps are expected for a path
    // of two objects, as the way from top to 6 leads through 4 and 5.
    for (const std::string& line : publisher.lines)
        text += line.starts_with("open") ? "(" : line.starts_with("close") ? ")" : line + ' ';
    // Those of reps with the value, from the root down, then those of model objects
    EXPECT_EQ(text, "(0 negativemode (object rep 0 validity (object rep 0 validity (object rep 0 validity "
                    "(object rep 0 validity (0 lowint 1 nopick 0 invisible )))))(object object (object object "
                    "(object object ))))");
}

TEST_F(ContextFilters, ShowOnlyTheirPaths)
{
    const auto filter = QRTRef<QRTVisContextFilter>::Take(QRTVisContextFilter::Create(strategy.Get(), 1));
    EXPECT_EQ(Show(*filter), "");
    filter->AddPath(Path({4, 5}).Get(), {1, 0, 0}); // which can't hide it here
    // Rep 4 is shown because it leads to 5, and 6 and 7 because they lie below it.
    EXPECT_EQ(Show(*filter), "4567");
    filter->AddPath(Path({1, 2}).Get(), {});
    EXPECT_EQ(Show(*filter), "124567");
    EXPECT_EQ(filter->IsPathVisible(Path({1}).Get()), S_OK);
    EXPECT_EQ(filter->IsPathVisible(Path({1, 3}).Get()), E_FAIL);
    EXPECT_EQ(filter->IsPathVisible(Path({4, 5, 6}).Get()), S_OK);
}

TEST_F(ContextFilters, CountForBoxesBeforeAnyFrame)
{
    const auto filter = QRTRef<QRTVisContextFilter>::Take(QRTVisContextFilter::Create(strategy.Get(), 0));
    static_cast<QRT3DBagRep&>(*reps[1]).AddChild(*Boxes::MakeStoredBox());
    // Takes a new render each time, so that no box from the earlier measurement remains. Unlike
    // Show, it doesn't call Update first.
    const auto measure = [&] {
        QRT3DBoundingBoxRender render(support, QRTMathTransformation());
        render.SetFiltersApply(1);
        render.PushFilter(filter.Get());
        reps[1]->Draw(render, 1);
        render.PopFilter(filter.Get());
        QRTMathPointf low, high;
        return render.GetBoundingBox(low, high);
    };
    EXPECT_EQ(measure(), S_OK);
    filter->AddPath(Path({1}).Get(), {1, 0, 0});
    EXPECT_EQ(measure(), E_FAIL) << "it is hidden";
}

// --- By the working plane --------------------------------------------------------------------------------------------

TEST_F(ContextFilters, WorkInAPlane)
{
    const auto getLine = [](float height) {
        auto* const rep = new QRT3DCustomRep;
        // Both points have the same height, so the whole line lies in the plane z = height: flat
        // in the plane at 2, high one above it.
        const float points[] = {0, 0, height, 5, 5, height};
        rep->AddGP(new QRT3DLineGP(points, 2, 1, QRT3DLineGP::Polyline), QRTGraphicAttributeSet());
        return rep;
    };
    auto& bag = static_cast<QRT3DBagRep&>(*reps[1]);
    QRT3DRep *const flat = getLine(2), *const high = getLine(3);
    flat->SetLayerNumber(8);
    high->SetLayerNumber(9);
    bag.AddChild(*flat);
    bag.AddChild(*high);

    // A sheet in the plane, with an edge
    const float corners[] = {0, 0, 2, 5, 0, 2, 0, 5, 2}, up[] = {0, 0, 1};
    // Positions in the array of floats rather than numbers of points: 3 is where the second corner
    // begins.
    int triangle[] = {0, 3, 6};
    auto* const face =
        new QRT3DFaceGP(corners, 9, up, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 5);
    auto* const sheet = new QRT3DCustomRep(face, QRTGraphicAttributeSet());
    sheet->AddGP(new QRT3DEdgeGP(face, nullptr, triangle, 3), QRTGraphicAttributeSet());
    sheet->SetLayerNumber(0);
    bag.AddChild(*sheet);

    const auto show = [&](QRTVis2DModeType type, bool isPicking, int viewMode = QRTViewMode::Edges) {
        const auto filter = QRTRef<QRTVis2DModeFilter>::Take(
            QRTVis2DModeFilter::Create(QRTMathPlane({0, 0, 2}, QRTMathVector(0, 0, 1)), type));
        WalkingRender render(support, isPicking);
        // Clears all forms first, so the sheet is judged by exactly those the caller names: it
        // stays as edges and goes once shading is on.
        render.SetViewMode(QRTViewMode::AnyForm, 0);
        render.SetViewMode(viewMode, 1);
        render.PushFilter(filter.Get());
        for (QRT3DRep* rep : std::initializer_list<QRT3DRep*>{flat, high, sheet})
            render.Walk(*rep);
        render.PopFilter(filter.Get());
        EXPECT_EQ(render.Get2DModeState(), 0);
        EXPECT_FALSE(render.IsDimming());
        return render.shown;
    };
    EXPECT_EQ(show(QRT2DModeOff, false), "890");
    EXPECT_EQ(show(QRT2DModeRemove, false), "80");
    EXPECT_EQ(show(QRT2DModeRemove, false, QRTViewMode::Shading | QRTViewMode::Edges), "8") << "faces never lie in it";
    EXPECT_EQ(show(QRT2DModeRemove, true), "80");
    EXPECT_EQ(show(QRT2DModeDim, false), "89-0");
    EXPECT_EQ(show(QRT2DModeDim, true), "890");
    // Pick changes nothing while drawing and removes 9 while picking. Dim is the opposite, marking
    // 9 while drawing and letting it be picked. DimAndPick does both.
    EXPECT_EQ(show(QRT2DModePick, false), "890");
    EXPECT_EQ(show(QRT2DModePick, true), "80");
    EXPECT_EQ(show(QRT2DModeDimAndPick, false), "89-0");
    EXPECT_EQ(show(QRT2DModeDimAndPick, true), "80");
}
