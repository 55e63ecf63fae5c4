/*
 * Checks how bags keep their children, add up their boxes, sort them and pass drawing and
 * highlighting on. The leaves append their names to one static log when they are drawn or
 * highlighted, so a short string tells which were reached and in what order. The fixture's Draw
 * clears that log, selects the shown or the hidden space and returns what was written. Tests that
 * highlight or draw a path without it have to clear the log themselves.
 */
#include "foundation/QRTRepPath.h"
#include "foundation/QRTRepRender.h"
#include "reps2d/QRT2DBagRepWithToleranceScale.h"
#include "reps3d/QRT3DRep.h"
#include "support/QRTSupport.h"

#include <gmock/gmock.h>

#include <deque>

// The grouping nodes of 2D scenes: who hangs where, how large it is, and what is drawn

namespace {

/// Writes its name, and the tolerance scale when there is one, into a log.
class Leaf : public QRT2DRep
{
public:
    // The box is 2 wide and 1 high from x on, so a leaf at 10 covers 10 to 12.
    explicit Leaf(char name, float x = 0) : _name(name) { SetBoundingElement(QRT2DBoundingBox(x, x + 2, 0, 1)); }
    void DrawShading(QRTRender& render, int) override
    {
        float scale;
        render.GetToleranceScale(scale);
        log += _name;
        // A scale of 1 is left out; "a2" means that the leaf a was drawn under a scale of 2.
        if (scale != 1)
            log += std::to_string(static_cast<int>(scale));
    }
    void SetHighlightMode(int on, int recursive) override
    {
        // The base comes first, so the leaf has its flag before it takes itself out of the bag.
        QRT2DRep::SetHighlightMode(on, recursive);
        log += _name;
        if (leaves)
            std::exchange(leaves, nullptr)->RemoveChild(*this);
    }

    static inline std::string log;
    QRT2DBagRep* leaves = nullptr; // at the next highlight

private:
    const char _name;
};

/// Visits everything.
class Render : public QRTRepRender
{
public:
    using QRTRepRender::IsDrawable;
    using QRTRepRender::IsInside;
    using QRTRepRender::IsToSmall;
    using QRTRepRender::QRTRepRender;

    // With place and size out of the decision, a name missing from the log was held back for
    // another reason.
    int IsDrawable(const QRTGraphicAttributeSet&, const QRT2DBoundingBox&, const QRTRep&) override { return 1; }
    int IsToSmall(const QRT2DBoundingBox&) override { return 0; }
    int IsInside(const QRT2DBoundingBox&) override { return 0; }
};

class Bags2D : public testing::Test
{
protected:
    std::string Draw(QRTRep& rep, int showSpace = 1)
    {
        Leaf::log.clear();
        // 1 selects the shown space, 0 the hidden one.
        render.showSpace = showSpace;
        rep.Draw(render, 0);
        return Leaf::log;
    }

    QRTSupport support{100, 100, nullptr};
    Render render{support};
};

} // namespace

TEST_F(Bags2D, HoldEachChildOnce)
{
    QRT2DBagRep bag;
    Leaf leaf('a');
    QRT3DRep solid;
    EXPECT_EQ(bag.AddChild(leaf), S_OK);
    // Refused children leave no trace: the size and the number of parents stay at 1 below.
    EXPECT_EQ(bag.AddChild(leaf), E_FAIL);
    EXPECT_EQ(bag.AddChild(bag), E_FAIL);
    EXPECT_EQ(bag.AddChild(solid), E_FAIL);
    EXPECT_EQ(bag.GetChildren()->Size(), 1);
    EXPECT_EQ(leaf.GetNbParents(), 1);
    bag.RemoveChild(leaf);
    EXPECT_EQ(leaf.GetNbParents(), 0);
}

TEST_F(Bags2D, EndWithTheChildrenThatNobodyElseHolds)
{
    // Static, because a local class can't use the automatic variables of its function. It keeps
    // its value between runs, hence the reset below.
    static int ended;
    struct Counted : QRT2DRep
    {
        ~Counted() override { ++ended; }
    };
    ended = 0;
    auto *const first = new QRT2DBagRep, *const second = new QRT2DBagRep;
    auto* const shared = new Counted;
    first->AddChild(*new Counted);
    first->AddChild(*shared);
    second->AddChild(*shared);
    first->Destroy();
    // Only the child that the first bag held alone has ended; the shared one waits for the second
    // bag.
    EXPECT_EQ(ended, 1);
    EXPECT_EQ(shared->GetNbParents(), 1);
    second->Destroy();
    EXPECT_EQ(ended, 2);
}

TEST_F(Bags2D, ReachAllChildrenWhileOneLeaves)
{
    QRT2DBagRep bag;
    Leaf a('a'), b('b'), c('c');
    for (Leaf* leaf : {&a, &b, &c})
        bag.AddChild(*leaf);
    // When b leaves, c moves up in the list. A loop that simply counted on would step over c, and
    // the log would say "ab".
    b.leaves = &bag;
    Leaf::log.clear();
    bag.SetHighlightMode(1, 1);
    EXPECT_EQ(Leaf::log, "abc");
    EXPECT_EQ(bag.GetChildren()->Size(), 2);
    EXPECT_TRUE(bag.GetGraphicAttributeSet().IsHighlighted() && c.GetGraphicAttributeSet().IsHighlighted());
}

TEST_F(Bags2D, AreAsLargeAsTheirPlacedChildren)
{
    QRT2DBagRep bag, outer;
    Leaf a('a'), b('b', 10), hidden('h', 100);
    hidden.SetShowMode(1, 0);
    for (Leaf* leaf : {&a, &b, &hidden})
        bag.AddChild(*leaf);
    outer.AddChild(bag);
    const auto sizeOf = [](const QRT2DBoundingBox& box) {
        std::array<float, 4> sides;
        box.GetParameter(&sides[0], &sides[1], &sides[2], &sides[3]);
        // Rounding to two decimals lets the turned boxes be compared by equality.
        for (float& side : sides)
            side = std::round(side * 100) / 100;
        return sides;
    };
    EXPECT_THAT(sizeOf(outer.GetBoundingElement()), testing::ElementsAre(0, 12, 0, 1));
    // Called with 0, the computation takes in the hidden leaf as well, which ends at 100 + 2.
    bag.ComputeBoundingElement(0);
    EXPECT_THAT(sizeOf(bag.GetBoundingElement()), testing::ElementsAre(0, 102, 0, 1));

    // Each child's box is turned by itself: together they need less room than the whole turned at once.
    const float s = std::sqrt(0.5f);
    bag.SetMatrix(QRT3x3Matrix(QRTMathVector2Df(s, s), QRTMathVector2Df(-s, s), QRTMathPoint2Df(0, 0)));
    // The turn by 45 degrees maps (x, y) to (s(x - y), s(x + y)): (0, 1) gives the left side
    // -0.71, (12, 0) the right side 8.49 and (12, 1) the top 9.19. The hidden leaf is left out
    // again.
    EXPECT_THAT(sizeOf(outer.GetBoundingElement()), testing::ElementsAre(-0.71f, 8.49f, 0, 9.19f));
    EXPECT_THAT(sizeOf(bag.GetShowBoundingElement()), testing::ElementsAre(-0.71f, 8.49f, 0, 9.19f));
    int isHidden = 0;
    bag.GetNoshowBoundingElement(isHidden);
    EXPECT_TRUE(isHidden);
    bag.ResetMatrix();
    EXPECT_THAT(sizeOf(outer.GetBoundingElement()), testing::ElementsAre(0, 12, 0, 1));

    // The attributes of a include that it is shown, so the outer box must grow without any call to
    // a bag.
    hidden.SetGraphicAttributeSet(a.GetGraphicAttributeSet()); // comes back by whatever setter
    EXPECT_THAT(sizeOf(outer.GetBoundingElement()), testing::ElementsAre(0, 102, 0, 1));
}

TEST_F(Bags2D, ShowWhatBelongsToTheSpace)
{
    QRT2DBagRep bag, hiddenBag;
    Leaf a('a'), b('b'), c('c');
    b.SetShowMode(1, 0);
    hiddenBag.SetShowMode(1, 1);
    hiddenBag.AddChild(c);
    bag.AddChild(a);
    bag.AddChild(b);
    bag.AddChild(hiddenBag);
    // The leaf c isn't hidden itself, yet it is drawn in the hidden space, because the bag above
    // it belongs there.
    EXPECT_FALSE(c.IsHidden());
    EXPECT_EQ(Draw(bag, 1), "a");
    EXPECT_EQ(Draw(bag, 0), "bc");
    bag.SetFiltered(1);
    EXPECT_EQ(Draw(bag, 1), "");
}

TEST_F(Bags2D, DrawAPathAlone)
{
    QRT2DBagRep bag, inner;
    Leaf a('a'), b('b'), c('c');
    inner.AddChild(b);
    inner.AddChild(c);
    bag.AddChild(a);
    bag.AddChild(inner);
    const auto draw = [&](std::initializer_list<QRTRep*> reps) {
        QRTRepPath path;
        for (QRTRep* rep : reps)
            path.AddRep(*rep);
        path.InitToTopRep();
        Leaf::log.clear();
        path.NextChildRep()->DrawPath(render, 0, path);
        return Leaf::log;
    };
    EXPECT_EQ(draw({&bag, &inner, &c}), "c");
    // A path that ends at a bag draws all that hangs below it, but not the sibling a.
    EXPECT_EQ(draw({&bag, &inner}), "bc");
}

TEST_F(Bags2D, SortTheirChildrenByLook)
{
    QRT2DBagRep bag;
    Leaf a('a'), b('b'), c('c');
    a.SetColor(9);
    b.SetColor(3);
    c.SetHighlightMode(1, 0); // counts before colours
    for (Leaf* leaf : {&c, &a, &b})
        bag.AddChild(*leaf);
    bag.SortGraphicAttributeSet();
    // Colour 3 comes before 9, and the highlighted c goes last although it was added first.
    EXPECT_EQ(Draw(bag), "bac");

    // These 40 leaves look the same, so sorting must keep their order. A short list might keep it
    // by luck, as common sorts treat few elements differently.
    const std::string alike = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMN";
    QRT2DBagRep many;
    // A deque leaves its elements in place as it grows; a vector would move the leaves away from
    // the addresses that the bag knows.
    std::deque<Leaf> leaves;
    for (const char name : alike)
        many.AddChild(leaves.emplace_back(name));
    many.SortGraphicAttributeSet();
    EXPECT_EQ(Draw(many), alike);
}

TEST_F(Bags2D, ScaleToleranceForWhatHangsBelow)
{
    QRT2DBagRepWithToleranceScale outer, inner;
    Leaf a('a'), b('b');
    outer.SetToleranceScale(5);
    inner.SetToleranceScale(2);
    inner.AddChild(a);
    outer.AddChild(inner);
    outer.AddChild(b);
    // The inner scale replaces the outer one, giving 2 and not 10, and the outer 5 is back when b
    // is drawn after the inner bag.
    EXPECT_EQ(Draw(outer), "a2b5");
    float scale;
    render.GetToleranceScale(scale);
    EXPECT_EQ(scale, 1);
}
