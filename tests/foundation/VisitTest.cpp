/*
 * Draws small scenes into a log of text lines and tests how reps, bags, paths, materials and
 * bounding spheres behave while they are edited, shared and destroyed. The fixture hangs reps
 * below a camera; its Draw runs a fresh Log over them, a render that notes calls as lines, so that
 * a test can compare their order. A Leaf is the smallest rep that draws something, and its Mark
 * supplies the name that appears in the log. Leaves are made with new and end through Destroy,
 * which also takes them out of their parents.
 */
#include "Sandbox.h"
#include "foundation/QRTDynamicGP.h"
#include "foundation/QRTRepPath.h"
#include "foundation/QRTRepRender.h"
#include "foundation/QRTRepWeakRef.h"
#include "frames/QRTVisualizationScheduler.h"
#include "looks/QRTGraphicMaterial.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "support/QRTSupport.h"
#include "system/QRTProcess.h"
#include "system/QRTTrace.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gmock/gmock.h>

#include <random>

// A client's own rep, primitive and render, as a host derives them.

namespace {

// Reference counted: the Leaf that makes it holds the first reference and gives it up with
// Release, so the mark may live longer than its leaf. ImmediateDraw stays empty because Log notes
// the name in DrawDynamicGP.
class Mark : public QRTDynamicGP
{
public:
    explicit Mark(std::string name) : name(std::move(name)) {}
    void ImmediateDraw(QRTRender&, const QRTViewpoint*, const QRTViewport*) override {}

    const std::string name;
};

class Leaf : public QRT3DRep
{
public:
    explicit Leaf(const char* name, float x = 0) : _mark(new Mark(name))
    {
        // A sphere of radius 1 round (x, 0, 0), so x alone decides whether the leaf lies in the
        // camera's view.
        SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(x, 0, 0), 1, 0));
    }
    ~Leaf() override { _mark->Release(); }

    void DrawShading(QRTRender& render, int inside) override
    {
        if (OkToDraw(render, &inside))
            _mark->Draw(render);
    }

private:
    Mark* _mark;
};

class Log : public QRTRepRender
{
public:
    explicit Log(const QRTSupport& support)
        : QRTRepRender(support), _lines(std::make_shared<std::vector<std::string>>())
    {}

    QRTRender* PushMatrix(const QRT4x4Matrix& matrix) override
    {
        Add("push");
        // The child is a copy and shares _lines with its parent. What is drawn below the matrix
        // therefore lands between "push" and "pop" in the same log.
        auto* const child = new Log(*this);
        *child *= matrix;
        return child;
    }
    void PopMatrix(QRTRender* child) override
    {
        Add("pop");
        QRTRepRender::PopMatrix(child);
    }
    void SetForeground(const int& index) override { Add("color " + std::to_string(index)); }
    void SetMaterialProperties(QRTGraphicMaterial&) override { Add("material"); }
    // The cast holds because the leaves in these tests draw nothing but Marks.
    void DrawDynamicGP(QRTDynamicGP& mark) override { Add(static_cast<Mark&>(mark).name); }

    // Empties the shared vector itself and leaves the pointer alone, so a render and its children
    // go on writing to one place.
    std::vector<std::string> Take() { return std::exchange(*_lines, {}); }

private:
    void Add(const std::string& line) { _lines->push_back(line); }

    std::shared_ptr<std::vector<std::string>> _lines; // of the render and its children
};

struct RepVisit : testing::Test
{
    // The camera stands at z = 100 and looks down the z axis at the origin, which puts a Leaf with
    // x = 0 in the middle of the view.
    RepVisit()
    {
        camera.SetMain3DViewpoint(1);
        camera.Set(QRTMathPointf(0, 0, 100), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
        camera.SetFocus(100);
    }

    std::vector<std::string> Draw()
    {
        camera.CreateViewport(400, 400, 4, 1);
        // A new Log for every call, so that two draws in one test can be compared without the
        // lines of the first showing up in the second.
        Log log(support);
        list<QRTViewpoint> viewpoints;
        viewpoints.Append(&camera);
        log.Draw(viewpoints, 0, 0);
        return log.Take();
    }

    QRTSupport support{400, 400, nullptr};
    QRT3DViewpoint camera;
};

} // namespace

TEST_F(RepVisit, LogsMatricesColorsAndPrimitivesInOrder)
{
    auto* const bag = new QRT3DBagRep;
    auto* const moved = new QRT3DBagRep;
    moved->SetMatrix(QRT4x4Matrix(QRTMathVectorf(5, 0, 0)));
    auto* const red = new Leaf("red");
    red->SetColor(7);
    red->SetInheritanceMode(QRTInheritance::Color);
    moved->AddChild(*red);
    bag->AddChild(*moved);
    bag->AddChild(*new Leaf("plain"));
    camera.AddRep(bag);

    // The matrix of `moved` gives "push" and "pop". The colour lines all stand between them, and
    // "plain" behind them gets none.
    EXPECT_THAT(Draw(), testing::ElementsAre("push", "color 7", "color 7", "red", "color 7", "pop", "plain"));

    // With the leaf hidden its colour lines go too, while the bag's matrix is still pushed and
    // popped.
    red->SetShowMode(1, 0);
    EXPECT_THAT(Draw(), testing::ElementsAre("push", "pop", "plain"));
    bag->Destroy();
}

TEST_F(RepVisit, HandsMaterialsOnAndTakesThemBack)
{
    support.SetViewMode(8, 1);
    auto* const bag = new QRT3DBagRep;
    auto* const steel = new QRTGraphicMaterial;
    bag->SetGraphicMaterial(steel);
    bag->SetMaterialInheritance(1);
    auto* const own = new Leaf("own");
    own->SetGraphicMaterial(new QRTGraphicMaterial);
    own->SetMaterialInheritance(2);
    bag->AddChild(*own);
    bag->AddChild(*new Leaf("inherited"));
    camera.AddRep(bag);
    camera.AddRep(new Leaf("without"));

    // The bag's, the leaf's, and the bag's again; behind the bag nothing is left of them.
    EXPECT_THAT(Draw(), testing::ElementsAre("material", "material", "own", "material", "inherited", "without"));
    // Drawing must give back every reference it took on the material; what is left is the bag's
    // own.
    EXPECT_EQ(steel->GetReferenceNumber(), 1);
    // Destroying a child takes it out of the list, so index 0 is the next one each time until the
    // list is empty.
    while (!camera.GetBag().GetChildren()->IsEmpty())
        (*camera.GetBag().GetChildren())[0]->Destroy();
}

TEST_F(RepVisit, KeepsAMaterialThatIsGivenUpMeanwhile)
{
    // Takes the material away from its bag in the middle of the bag's drawing. The render has to
    // hold the material itself, since it hands it on once more for the leaf that follows.
    struct Thief : Leaf
    {
        explicit Thief(QRT3DBagRep& bag) : Leaf("thief"), bag(bag) {}
        void DrawShading(QRTRender& render, int inside) override
        {
            bag.SetGraphicMaterial(nullptr);
            Leaf::DrawShading(render, inside);
        }
        QRT3DBagRep& bag;
    };
    support.SetViewMode(8, 1);
    auto* const bag = new QRT3DBagRep;
    bag->SetGraphicMaterial(new QRTGraphicMaterial);
    bag->SetMaterialInheritance(1);
    auto* const thief = new Thief(*bag);
    thief->SetGraphicMaterial(new QRTGraphicMaterial);
    thief->SetMaterialInheritance(2);
    bag->AddChild(*thief);
    // Added behind the thief so that it is drawn after the bag has given up its material.
    bag->AddChild(*new Leaf("next"));
    camera.AddRep(bag);

    EXPECT_THAT(Draw(), testing::ElementsAre("material", "material", "thief", "material", "next"));
    // In the second draw the bag has no material from the start: only the thief's own is set, and
    // "next" is drawn without one.
    EXPECT_THAT(Draw(), testing::ElementsAre("material", "thief", "next"));
    // Goes over a copy of the list, because each Destroy changes the bag's own list.
    for (QRTRep* const leaf : list<QRTRep>(*bag->GetChildren()))
        leaf->Destroy();
    bag->Destroy();
}

TEST(Primitives, LiveOnWhileAFrameMayReadThem)
{
    struct Watched : Mark
    {
        explicit Watched(bool& hasEnded) : Mark("watched"), hasEnded(hasEnded) {}
        ~Watched() override { hasEnded = true; }
        bool& hasEnded;
    };
    bool hasEnded = false;
    QRTVisualizationScheduler::LockCachedDestructions();
    (new Watched(hasEnded))->Release();
    EXPECT_FALSE(hasEnded);
    QRTVisualizationScheduler::UnlockCachedDestructions();
    EXPECT_TRUE(hasEnded);
}

TEST_F(RepVisit, SkipsWhatLiesOutsideTheView)
{
    auto* const near = new Leaf("near");
    // At x = 1000 with radius 1, seen from a distance of 100, it lies far to the side of the view.
    auto* const far = new Leaf("far", 1000);
    camera.AddRep(near);
    camera.AddRep(far);
    EXPECT_THAT(Draw(), testing::ElementsAre("near"));
    near->Destroy();
    far->Destroy();
}

TEST_F(RepVisit, DrawsAnElementOnceThatHangsWhereItsPathLeads)
{
    auto* const bag = new QRT3DBagRep;
    bag->AddChild(*new Leaf("part"));
    // The path ends at the bag in which the element itself hangs, so drawing the element leads
    // back to the element. "part" is expected twice, once from the bag and once through the path;
    // without a stop the drawing would never end.
    const auto path = QRTMake<QRTRepPath>(&camera);
    path->AddRep(*bag);
    auto* const element = new QRTVizBasePathElementRep(path.Get(), 0);
    element->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 1, 0));
    bag->AddChild(*element);
    camera.AddRep(bag);
    EXPECT_THAT(Draw(), testing::ElementsAre("part", "part"));
    bag->Destroy();
}

/// As a highlighted part that is deleted: its neighbours must not light up instead.
TEST_F(RepVisit, APathThatLostItsEndShowsNothing)
{
    auto* const bag = new QRT3DBagRep;
    auto* const part = new Leaf("part");
    bag->AddChild(*part);
    bag->AddChild(*new Leaf("neighbour"));
    const auto path = QRTMake<QRTRepPath>(&camera);
    path->AddRep(*bag);
    path->AddRep(*part);
    auto* const element = new QRTVizBasePathElementRep(path.Get(), 0);
    element->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 1, 0));
    // Only the element hangs below the camera, not the bag. What appears comes through the path
    // alone, which is why "neighbour" is not drawn.
    camera.AddRep(element);
    EXPECT_THAT(Draw(), testing::ElementsAre("part"));
    part->Destroy();
    // The path still begins with the bag. If it were simply cut short at the lost end, it would
    // lead to the whole bag and draw the neighbour.
    EXPECT_THAT(Draw(), testing::ElementsAre());
    Log log(support);
    log.DrawPath(*path, camera, 0);
    EXPECT_THAT(log.Take(), testing::ElementsAre());
    element->Destroy();
    bag->Destroy();
}

TEST_F(RepVisit, FindsWhatIsHiddenFarFromWhatIsShown)
{
    auto* const bag = new QRT3DBagRep;
    auto* const hidden = new Leaf("hidden");
    hidden->SetShowMode(1, 0);
    bag->AddChild(*hidden);
    // The shown leaf is out of view at 1000 while the hidden one is at the origin. A bag judged
    // only by the sphere of its shown children would be skipped in the other space as well, and
    // "hidden" would never be drawn.
    bag->AddChild(*new Leaf("shown", 1000));
    camera.AddRep(bag);
    EXPECT_THAT(Draw(), testing::ElementsAre());
    camera.SetShowSpace(0);
    EXPECT_THAT(Draw(), testing::ElementsAre("hidden"));
    bag->Destroy();
}

TEST(Reps, EndWhatTheyLendAloneOrTogether)
{
    using namespace QRTInheritance;
    const struct
    {
        // `left` is what remains when Colors, LineWidth and Alpha were set first and `mode` is
        // applied after them. End takes flags away, as 1 does for Color and 2 for LineWidth; a
        // plain flag such as LineType is added to the rest, and 0 clears everything.
        unsigned mode, left;
    } cases[] = {{End(Color), LineWidth | ASMColor | Alpha},
                 {1, LineWidth | ASMColor | Alpha},
                 {2, Colors | Alpha},
                 {End(ASMColor | Alpha), Color | LineWidth},
                 {End(Lines), Colors | Alpha},
                 {LineType, Colors | Lines | Alpha},
                 {0, 0}};
    for (const auto& [mode, left] : cases) {
        auto* const rep = new QRT3DBagRep;
        rep->SetInheritanceMode(Colors | LineWidth | Alpha);
        rep->SetInheritanceMode(mode);
        EXPECT_EQ(rep->GetInheritanceMode(), left) << mode;
        rep->Destroy();
    }
}

TEST(Reps, ARepWithTwoParentsLeavesBothAndItsPathsAnswerNull)
{
    QRT3DBagRep first, second;
    auto* const leaf = new Leaf("leaf");
    EXPECT_EQ(first.AddChild(*leaf), S_OK);
    EXPECT_EQ(second.AddChild(*leaf), S_OK);
    // A parent takes a child only once. The refused call leaves the number of parents at 2.
    EXPECT_EQ(second.AddChild(*leaf), E_FAIL);
    EXPECT_EQ(leaf->GetNbParents(), 2);

    QRTRepPath path;
    path.AddRep(first);
    path.AddRep(*leaf);
    const QRTRep_WR reference(leaf);
    EXPECT_TRUE(path.IsValid());

    // Destroy takes the leaf out of both bags. The path keeps its place for it, but that place now
    // reads null and makes the path invalid; the weak reference answers null too.
    leaf->Destroy();
    EXPECT_TRUE(first.GetChildren()->IsEmpty());
    EXPECT_TRUE(second.GetChildren()->IsEmpty());
    EXPECT_EQ(path[1], nullptr);
    EXPECT_FALSE(path.IsValid());
    EXPECT_EQ(reference.GiveRep(), nullptr);
}

/// Stands for a plug-in that keeps reps in use.
class QRTDmuAccess
{
public:
    // Sets the count directly: with 2 a Destroy reports a leak and leaves the rep alive.
    static void SetCounter(QRTRep& rep, int count) { rep._ownCounter = count; }
};

TEST(Reps, TellDevelopersWhenTheyAreDestroyedWhileInUse)
{
    const Sandbox box;
    const std::string path = box.Path("leaks.log");
    auto* const leaf = new Leaf("leaf");
    QRTDmuAccess::SetCounter(*leaf, 2);
    // Both globals are exchanged and put back below, so that later tests do not write to this log.
    // QRTVisLogFile points into `path`, which therefore has to live until then.
    const int formerStage = std::exchange(*QRTVisIAmInDevStage, 1);
    const char* const formerLog = std::exchange(QRTVisLogFile, path.c_str());
    testing::internal::CaptureStdout();
    leaf->Destroy();
    EXPECT_THAT(testing::internal::GetCapturedStdout(),
                testing::EndsWith("--- Leak of a rep, see file " + path + "  for the stack\n"));
    EXPECT_THAT(box.Read("leaks.log"), testing::HasSubstr("--- Leak of a rep\n"));
    *QRTVisIAmInDevStage = formerStage;
    QRTVisLogFile = formerLog;
    // The leaf outlived the first Destroy. The count is lowered so that the second one can end it.
    QRTDmuAccess::SetCounter(*leaf, 1);
    leaf->Destroy();
}

TEST(Reps, ABagRefusesWhatStandsAboveIt)
{
    QRT3DBagRep top, middle, bottom;
    top.AddChild(middle);
    middle.AddChild(bottom);
    EXPECT_EQ(bottom.AddChild(top), E_FAIL);
    EXPECT_EQ(top.AddChild(top), E_FAIL);
    // A second way down to the same rep is allowed, since it closes no circle; only a rep that
    // stands above the bag, or the bag itself, is refused.
    EXPECT_EQ(top.AddChild(bottom), S_OK);
}

TEST_F(RepVisit, OverflowsNoStackHoweverDeepRepsHang)
{
    std::vector<std::string> logged;
    // Static because the hook is a lambda without captures and cannot reach a local. The hook is
    // taken off at the end, before the vector it points to is gone.
    static std::vector<std::string>* lines;
    lines = &logged;
    QRTSetLogHook([](const char*, const char* text) { lines->push_back(text); });
    for (const int depth : {900, 100000}) {
        auto* const top = new QRT3DBagRep;
        QRT3DBagRep* bottom = top;
        // Starts at 1 because `top` is the first bag of the chain, so `depth` counts the bags
        // without the leaf.
        for (int i = 1; i < depth; ++i) {
            auto* const next = new QRT3DBagRep;
            bottom->AddChild(*next);
            bottom = next;
        }
        auto* const leaf = new Leaf("leaf", 5);
        bottom->AddChild(*leaf);
        const QRTRep_WR weak(leaf);
        camera.AddRep(top);
        // The bounding sphere has to come up from the leaf through every level, at depth 100000
        // too, where the drawing below gives up and logs one line.
        EXPECT_EQ(top->GetBoundingElement().GetCenter().x, 5);

        EXPECT_EQ(Draw().size(), depth == 900 ? 1u : 0u);
        EXPECT_EQ(logged.size(), depth == 900 ? 0u : 1u) << "what is left out is logged";
        top->Destroy();
        EXPECT_EQ(weak.GiveRep(), nullptr) << "all of it ends";
    }
    QRTSetLogHook(nullptr);
}

TEST(Reps, WideBagsFollowTheirChildren)
{
    QRT3DBagRep bag;
    std::vector<Leaf*> leaves;
    for (int i = 0; i < 1000; ++i) {
        leaves.push_back(new Leaf("leaf", static_cast<float>(i)));
        bag.AddChild(*leaves.back());
    }
    // Tells whether the bag's sphere holds a leaf of radius 1 at x, with a little room for
    // rounding. For leaves from 0 to 999 the tight sphere has its centre at 499.5 and radius
    // 500.5, and for x = 0 the left side is 499.5 + 1 = 500.5.
    const auto reaches = [&](float x) {
        const QRT3DBoundingSphere& sphere = bag.GetBoundingElement();
        return std::abs(sphere.GetCenter().x - x) + 1 <= sphere.GetRadius() * 1.001f;
    };
    EXPECT_TRUE(reaches(0));
    EXPECT_TRUE(reaches(999));

    // The child is moved without a word to the bag, whose sphere must notice it all the same. The
    // steps below do the same for a child that ends, is added or is hidden, so the sphere has to
    // shrink as well as grow.
    leaves[500]->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(5000, 0, 0), 1, 0));
    EXPECT_TRUE(reaches(5000));
    leaves[500]->Destroy();
    EXPECT_FALSE(reaches(5000));
    // The new leaf takes the place of the destroyed one, so the loop at the end meets no dead
    // pointer.
    leaves[500] = new Leaf("late", -3000);
    bag.AddChild(*leaves[500]);
    EXPECT_TRUE(reaches(-3000));
    leaves[500]->SetShowMode(1, 0);
    EXPECT_FALSE(reaches(-3000));

    for (Leaf* leaf : leaves)
        leaf->Destroy();
    EXPECT_TRUE(bag.GetBoundingElement().IsEmpty());
}

TEST(Reps, FlatAssembliesAreMeasuredRoundTheirMiddle)
{
    for (const int side :
         {3, 6, 40}) { // parts one behind the other, row by row: few, many, and as many as stand in groups
        QRT3DBagRep bag;
        for (int i = 0; i < side * side; ++i) {
            auto* const leaf = new Leaf("leaf", 0);
            const QRTMathPointf place(static_cast<float>(i % side), static_cast<float>(i / side), 0);
            leaf->SetBoundingElement(QRT3DBoundingSphere(place, 0.1f, 0));
            bag.AddChild(*leaf);
        }
        // The distance from the middle to a corner leaf, plus the leaf's radius. For side 3 the
        // middle is 1 and the radius 1.414 + 0.1 = 1.514.
        const float middle = (side - 1) * 0.5f, radius = middle * std::sqrt(2.f) + 0.1f;
        const QRT3DBoundingSphere& sphere = bag.GetBoundingElement();
        EXPECT_LT(sphere.GetCenter().DistanceTo({middle, middle, 0}), 0.07f * radius) << side;
        EXPECT_LT(sphere.GetRadius(), 1.15f * radius) << side;
        for (const QRTRep* leaf : *bag.GetChildren()) {
            const QRT3DBoundingSphere& part = static_cast<const QRT3DRep*>(leaf)->GetBoundingElement();
            // The sphere may be somewhat too large or off centre, but no child may stick out of
            // it, apart from rounding.
            EXPECT_LE(sphere.GetCenter().DistanceTo(part.GetCenter()) + 0.1f, sphere.GetRadius() * 1.0001f) << side;
        }
        while (!bag.GetChildren()->IsEmpty())
            (*bag.GetChildren())[0]->Destroy();
    }
}

TEST(Reps, AssembliesAreMeasuredTightlyInAnyOrder)
{
    for (const int pairs : {31, 32, 61, 700, 3000}) { // a fence: each post is followed by the one opposite
        QRT3DBagRep bag;
        const auto put = [&bag](float x, float y) {
            auto* const leaf = new Leaf("leaf", 0);
            leaf->SetBoundingElement(QRT3DBoundingSphere({x, y, 0}, 0.1f, 0));
            bag.AddChild(*leaf);
            return leaf;
        };
        for (int i = 0; i < pairs; ++i)
            for (const float side : {-6.f, 6.f})
                put(-7 + 14.f * static_cast<float>(i) / static_cast<float>(pairs - 1), side);
        // The posts run from x = -7 to 7 at y = -6 and 6, so the corners are hypot(7, 6) = 9.22
        // from the origin. With the leaf's radius that makes 9.32, of which 3 percent may be lost.
        const float radius = std::hypot(7.f, 6.f) + 0.1f;
        EXPECT_NEAR(bag.GetBoundingElement().GetRadius(), radius, 0.03f * radius) << pairs;

        Leaf* const far = put(50, 0); // while it shows
        // The sphere now has to touch (-7, 6), (-7, -6) and (50, 0). Its centre is near x = 21.2
        // and its radius about 28.8 + 0.1, hence 29 give or take 1.
        EXPECT_NEAR(bag.GetBoundingElement().GetRadius(), 29, 1) << pairs;
        far->SetShowMode(1, 0);
        EXPECT_NEAR(bag.GetBoundingElement().GetRadius(), radius, 0.03f * radius) << pairs;
        while (!bag.GetChildren()->IsEmpty())
            (*bag.GetChildren())[0]->Destroy();
    }
}

TEST(Reps, WideBagsFollowTheirChildrenThroughAnyEdit)
{
    // A fixed seed, so that a failing step comes back at the next run.
    std::mt19937 random(1);
    const auto upTo = [&](std::size_t most) { return random() % (most + 1); };
    const auto placeAnywhere = [&](QRT3DRep& leaf) {
        const auto x = static_cast<float>(upTo(100000));
        leaf.SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(x, 0, 0), 1, 0));
    };
    QRT3DBagRep bag;
    std::vector<QRT3DRep*> leaves;
    for (int step = 0; step < 1000; ++step) {
        // Every hundredth step may add up to 2000 leaves and the others up to 3, so the bag is
        // tested both wide and narrow, and while it passes from one to the other.
        const std::size_t few = step % 100 ? 3 : 2000;
        for (std::size_t i = upTo(few); i > 0; --i) {
            leaves.push_back(new Leaf("leaf", 0));
            placeAnywhere(*leaves.back());
            bag.AddChild(*leaves.back());
        }
        for (std::size_t i = upTo(step % 150 ? 3 : leaves.size()); i > 0 && !leaves.empty(); --i) {
            // Swapping a random leaf to the end lets pop_back remove it without moving the rest.
            std::swap(leaves[upTo(leaves.size() - 1)], leaves.back());
            // For odd i the leaf is taken out of the bag first; otherwise Destroy has to detach it
            // by itself.
            if (i % 2)
                bag.RemoveChild(*leaves.back());
            leaves.back()->Destroy();
            leaves.pop_back();
        }
        for (std::size_t i = upTo(3); i > 0 && !leaves.empty(); --i)
            placeAnywhere(*leaves[upTo(leaves.size() - 1)]);
        if (upTo(50) == 0)
            bag.SortGraphicAttributeSet();
        // About a third of the steps ask for nothing, so that edits pile up before the sphere is
        // next measured.
        if (leaves.empty() || upTo(2) == 0)
            continue;
        const auto getX = [](const QRT3DRep* leaf) {
            return const_cast<QRT3DRep*>(leaf)->GetBoundingElement().GetCenter().x;
        };
        const auto [first, last] = std::ranges::minmax(leaves, {}, getX);
        const QRT3DBoundingSphere& all = bag.GetBoundingElement();
        // All leaves lie on the x axis, so the tight sphere reaches exactly from the first to the
        // last: leaves at 100 and 300 give 99 to 301. The tolerance allows for float rounding at
        // values up to 100000.
        ASSERT_NEAR(all.GetCenter().x - all.GetRadius(), getX(first) - 1, 0.2) << "step " << step;
        ASSERT_NEAR(all.GetCenter().x + all.GetRadius(), getX(last) + 1, 0.2) << "step " << step;
    }
    for (QRT3DRep* leaf : leaves)
        leaf->Destroy();
}
