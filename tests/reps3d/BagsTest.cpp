#include "ShapeLog.h"

#include "clipping/QRTVisLayerFilter.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DPolylineGP.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "reps3d/QRT3DBagRepWithBox.h"
#include "reps3d/QRT3DBagRepWithToleranceScale.h"
#include "reps3d/QRT3DBoundingBoxRep.h"
#include "reps3d/QRT3DCurvedPipeRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DFilterBagRepWithToleranceScale.h"
#include "reps3d/QRT3DLineRep.h"
#include "reps3d/QRT3DLodRep.h"
#include "reps3d/QRT3DPLMBagRep.h"
#include "reps3d/QRT3DSemanticBagRep.h"
#include "reps3d/QRTLeafBlock.h"
#include "reps3d/QRTLeafPacker.h"
#include "reps3d/QRTMonoWireRep.h"
#include "reps3d/QRTSorted3DBagRep.h"
#include "streams/QRTStreamer.h"
#include "tessellation/QRTSurfacicRep.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <array>

// Bags that do more than hold their content, and reps that choose among several versions or elements

namespace {

using QRTViewMode::Edges, QRTViewMode::Shading;

class Bags : public testing::Test
{
protected:
    // Gives a new line on the heap at each call. A test that hangs it in a bag on the stack ends
    // it itself with Destroy.
    QRT3DLineRep* MakeLine() const { return new QRT3DLineRep(QRTMathPointf(0, 0, 0), QRTMathPointf(0, 0, 1)); }

    // Has to stand before log, which is built from it: members are initialised in the order of
    // their declaration.
    QRTSupport support{100, 100, nullptr};
    ShapeLog log{support};
};

/// Writes down the tolerance scale and the filters that hold for a leaf.
class Witness : public QRT3DRep
{
public:
    // Keeps a reference to the string, so the string must outlive the witness. The sphere gives
    // this rep a size, since it has no geometry to take one from.
    explicit Witness(std::string& log) : _log(log) { SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 1, 0)); }
    void DrawShading(QRTRender& render, int) override
    {
        float scale;
        render.GetToleranceScale(scale);
        // The cast to int makes 10 come out as "10 " and not as "10.000000 ".
        _log += std::to_string(static_cast<int>(scale)) + ' ';
    }

private:
    std::string& _log;
};

} // namespace

// The same witness hangs at two depths: below inner, and directly below outer after it. The inner
// scale replaces the outer one, as 2 is written and not 2 * 10 = 20. The 10 that follows shows
// that the outer scale holds again once inner has been left.
TEST_F(Bags, ScaleToleranceForWhatHangsBelow)
{
    std::string scales;
    QRT3DBagRepWithToleranceScale outer;
    QRT3DFilterBagRepWithToleranceScale inner;
    Witness witness(scales);
    outer.SetToleranceScale(10);
    inner.SetToleranceScale(2);
    inner.AddChild(witness);
    outer.AddChild(inner);
    outer.AddChild(witness);
    log.Draw(outer, Shading);
    EXPECT_EQ(scales, "2 10 ");
    float scale;
    // Drawing must also leave the render as it was, or the scale of one bag would leak into
    // whatever is drawn next.
    log.GetToleranceScale(scale);
    EXPECT_EQ(scale, 1);
    // Locals die in reverse order, so the witness goes before both bags. Emptying them first means
    // that neither still holds it by then.
    outer.Empty();
    inner.Empty();
}

TEST_F(Bags, AreOfTheLowestTypeThatTheyHold)
{
    using enum QRTGraphicAttributeSet::Type;
    // The line type comes first, in the middle and last, so a bag that took its type from only the
    // first or the last child would fail in one of the rows.
    const std::array<unsigned, 3> orders[] = {
        {LineType, SolidType, SolidType}, {SolidType, LineType, SurfaceType}, {SolidType, SurfaceType, LineType}};
    for (const auto& types : orders) {
        auto* const bag = new QRT3DBagRep;
        for (const unsigned type : types) {
            QRTGraphicAttributeSet look;
            look.SetType(type);
            QRTRep* const line = MakeLine();
            line->SetGraphicAttributeSet(look);
            bag->AddChild(*line);
        }
        EXPECT_EQ(bag->GetGraphicAttributeSet().GetType(), LineType) << testing::PrintToString(types);
        bag->Destroy();
    }
}

TEST_F(Bags, KeepLookAndSizeInStreams)
{
    QRT3DBagRep bag, read;
    QRT3DLineRep* const line = MakeLine();
    bag.AddChild(*line);
    bag.SetColor(12);
    // Asked for before streaming, as the value that the bag read back has to match exactly.
    const float radius = bag.GetBoundingElement().GetRadius();
    QRTStreamer stream;
    bag.Stream(stream, 0);
    // Goes back to the start, so that UnStream reads what Stream has just written.
    stream.Reset();
    read.UnStream(stream);
    EXPECT_EQ(read.GetGraphicAttributeSet().GetColor(), 12u);
    // The cast is unchecked and relies on the bounding element that was read being a sphere.
    EXPECT_EQ(static_cast<QRT3DBoundingSphere*>(read.GetBoundingCube())->GetRadius(), radius);
    line->Destroy();
}

// Follows one filter through adding, copying, removing and assigning. Adding it twice or removing
// it twice fails, and a bag without a layer filter answers E_FAIL when asked for its layers.
TEST_F(Bags, HoldTheirFilters)
{
    unsigned char shown[1024] = {}, hidden[1024];
    shown[7] = 1;
    auto* const filter = QRTVisLayerFilter::Create(shown, QRTVisFilterMergeMode{});
    ASSERT_TRUE(filter);
    const unsigned type = QRTVisLayerFilter::GetFilterType();
    QRT3DFilterBagRep bag;
    EXPECT_EQ(bag.GetLayerFilter(hidden), E_FAIL);
    EXPECT_EQ(bag.AddFilter(filter), S_OK);
    EXPECT_EQ(bag.AddFilter(filter), E_FAIL);
    // From here on the raw pointer stays usable only through the references that the bags hold.
    filter->Release(); // the bag holds it
    {
        QRT3DFilterBagRep copy(bag);
        // The copy was made before this and has its own hold on the filter. That keeps the pointer
        // valid for the second, failing removal and leaves the copy's count at 1.
        EXPECT_EQ(bag.RemoveFilter(filter), S_OK);
        EXPECT_EQ(bag.RemoveFilter(filter), E_FAIL);
        EXPECT_EQ(copy.GetFilterNumber(type), 1);
        EXPECT_EQ(copy.GetLayerFilter(hidden), S_OK);
        // The answer is the inverse of what was given: layer 7 was marked as shown, so hidden[7]
        // is zero, while the unmarked layer 8 is set.
        EXPECT_TRUE(!hidden[7] && hidden[8]);
        bag = copy;
    }
    // The copy is gone by now, so the assignment must have given the bag a hold of its own.
    EXPECT_EQ(bag.GetFilterNumber(type), 1);

    // Leaves of a hidden layer aren't drawn
    QRT3DLineRep* const line = MakeLine();
    line->SetLayerNumber(7);
    bag.AddChild(*line);
    EXPECT_EQ(log.Draw(bag, Shading), "line 2");
    line->SetLayerNumber(8);
    EXPECT_EQ(log.Draw(bag, Shading), "");
    line->Destroy();
}

TEST_F(Bags, ForgetTheirBoxWhenTheContentChanges)
{
    QRT3DBagRepWithBox bag;
    QRT3DLineRep* const line = MakeLine();
    bag.AddChild(*line);
    // Brings the bag's size up to date before the box is set, so that the line's new sphere below
    // is a change to a bag already measured.
    bag.GetBoundingElement();
    float box[6] = {0, 0, 0, 1, 1, 1};
    bag.SetBoundingBox(box);
    ASSERT_TRUE(bag.GetBoundingBox());
    EXPECT_EQ(bag.GetBoundingBox()[5], 1);
    // Nothing is called on the bag itself: the change climbs from the child to its parent, which
    // drops the box that it was given. GetBoundingBox then returns null.
    line->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 9, 0));
    EXPECT_FALSE(bag.GetBoundingBox());
    line->Destroy();
}

TEST_F(Bags, HaveNoSizeOnceTheyAreEmptied)
{
    QRT3DRep part;
    part.SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 5, 0));
    QRT3DBagRep inner, outer;
    inner.AddChild(part);
    outer.AddChild(inner);
    EXPECT_EQ(outer.GetBoundingElement().GetRadius(), 5);
    // Only inner is emptied, and outer still holds it. Yet the radius of 5 that outer has already
    // worked out must go too, so the change has to pass upwards. An emptied bag has a valid but
    // empty size, which is not the same as an invalid one.
    inner.Empty();
    EXPECT_FALSE(inner.IsInvalid());
    EXPECT_TRUE(inner.GetBoundingElement().IsEmpty());
    EXPECT_TRUE(outer.GetBoundingElement().IsEmpty());
}

// One bag hangs below both a shown and a hidden parent, and holds a shown part of radius 1 and a
// hidden one of radius 5. Whatever size is kept for the shared bag must not depend on which parent
// asked first.
TEST_F(Bags, AreAsLargeAsWhatTheyShowWhoeverAsksFirst)
{
    QRT3DRep part, hiddenPart;
    part.SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 1, 0));
    hiddenPart.SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 5, 0));
    hiddenPart.SetShowMode(1, 0);
    QRT3DBagRep shared, shown, hidden;
    for (QRT3DRep* rep : {&part, &hiddenPart})
        shared.AddChild(*rep);
    for (QRT3DBagRep* bag : {&hidden, &shown})
        bag->AddChild(shared);
    hidden.SetShowMode(1, 0);
    // The hidden parent asks first on purpose. If its answer were reused for the shown one, the
    // next line could get 5 in place of 1.
    hidden.GetBoundingElement();
    EXPECT_EQ(shown.GetBoundingElement().GetRadius(), 1);
    hidden.AddChild(hiddenPart);
    EXPECT_EQ(hidden.GetBoundingElement().GetRadius(), 5);
    // Changing the show mode must also discard the size: in a shown bag the hidden part no longer
    // counts, so 5 falls back to 1.
    hidden.SetShowMode(0, 0);
    EXPECT_EQ(hidden.GetBoundingElement().GetRadius(), 1);
}

TEST_F(Bags, HighlightedRepsComeAndGoTogether)
{
    QRTSorted3DBagRep bag;
    QRT3DRep reps[3];
    // Added from the highest address to the lowest, so the order checked further down can't come
    // from the order of insertion.
    for (int i = 2; i >= 0; --i) {
        reps[i].SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(static_cast<float>(10 * i), 0, 0), 1, 0));
        EXPECT_EQ(bag.AddChild(reps[i]), S_OK);
        EXPECT_EQ(bag.AddChild(reps[i]), E_FAIL) << "twice";
    }
    EXPECT_FALSE(bag.IsInvalid());
    // The spheres have radius 1 and centres at 0, 10 and 20, so they reach from -1 to 21, half of
    // which is 11. Without the last one they end at 11, which gives 6.
    EXPECT_NEAR(bag.GetBoundingElement().GetRadius(), 11, 1e-3f);
    // A deferred removal is completed by EndRemoveChildren; the children and the size are looked
    // at only after that call.
    bag.RemoveChildDeferred(reps[2]);
    EXPECT_FALSE(bag.IsInvalid());
    bag.EndRemoveChildren();
    ASSERT_EQ(bag.GetChildren()->Size(), 2);
    EXPECT_EQ((*bag.GetChildren())[0], &reps[0]) << "by their addresses";
    EXPECT_NEAR(bag.GetBoundingElement().GetRadius(), 6, 1e-3f);
    bag.RemoveSortedChild(reps[0]);
    // No parent is left after a single removal, so the second AddChild, which failed, can't have
    // added a link to the bag either.
    EXPECT_EQ(reps[0].GetNbParents(), 0);
    bag.EmptySorted();
    EXPECT_TRUE(bag.GetBoundingElement().IsEmpty());
}

/// Matrices make ropes of short cylinders. Spheres alone would reach twice as far.
TEST_F(Bags, AreAsLargeAsThePartsThatTheyStretch)
{
    // Each part is stretched by 28000 along z and by 6 across. A part of length 1 then has a
    // radius of about 14000, to which the width adds almost nothing. Its sphere of 1.12 would give
    // 1.12 * 28000 = 31360.
    float base[] = {0, 0, 0}, axis[] = {0, 0, 1};
    const auto makeCustom = [&](float radius) {
        auto* const part = new QRT3DCustomRep(new QRT3DCylinderGP(base, axis, 1, 0.01f), {});
        // The sphere is centred halfway up. A radius of 1.12 just encloses a cylinder of radius 1
        // and height 1, as the square root of 1 + 0.25 is about 1.118.
        part->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0.5f}, radius, 0));
        return part;
    };
    const auto makePipe = [] {
        auto* const spine = new float[]{0, 0, 0, 0, 0, 1};
        // Two rings of four points, 24 floats in all: the first at z = 0 and the second at z = 1,
        // matching the two points of the spine.
        auto* const rings = new float[]{1, 0, 0, 0, 1, 0, -1, 0, 0, 0, -1, 0, 1, 0, 1, 0, 1, 1, -1, 0, 1, 0, -1, 1};
        float down[] = {0, 0, -1}, up[] = {0, 0, 1};
        auto* const pipe = new QRT3DCurvedPipeRep(1, 0.1f);
        pipe->AddLOD(0, new QRT3DCurvedPipeGP(spine, 2, rings, 4, down, up, 1));
        pipe->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0.5f}, 1.12f, 0));
        return pipe;
    };
    // Part i is moved up by height * i / count. With 4 and 4 the offsets are 0, 1, 2 and 3, so
    // parts of length 1 stand end to end and reach 4. With 1 and 0 the one part stays in place.
    const auto makeGroup = [&](int count, float height) {
        auto* const group = new QRT3DBagRep;
        for (int i = 0; i < count; ++i) {
            auto* const part = new QRT3DBagRep;
            part->SetMatrix(
                QRT4x4Matrix(QRTMathVectorf(0, 0, height * static_cast<float>(i) / static_cast<float>(count))));
            part->AddChild(*makeCustom(1.12f));
            group->AddChild(*part);
        }
        return group;
    };
    const auto makeEditedBody = [] { // it lay flat, and stands upright now
        const float flat[] = {-1, -0.5f, 0, 1, -0.5f, 0, 1, 0.5f, 0, -1, 0.5f, 0},
                    upright[] = {-1, 0, 0, 1, 0, 0, 1, 0, 1, -1, 0, 1};
        // The indices count floats, not vertices: 3 is where the second vertex starts, and 9 the
        // fourth.
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        auto* const face = new QRT3DFaceGP(flat, 12, nullptr, 0, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                           nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
        auto* const body = new QRTSurfacicRep;
        body->AddGeomFace(face, new QRTGraphicAttributeSet);
        body->SetEditMode(1);
        // Writes over the face's own copy of the vertices. The old ones all have z = 0, so a size
        // still taken from them would be about 7 after stretching, far from the expected 14000.
        std::ranges::copy(upright, body->GeomFace(0)->GetVertexBuffer()->GetVertices());
        body->GeomFace(0)->GetVertexBuffer()->ResetStorage();
        body->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0.5f}, 1.12f, 0));
        return body;
    };
    // The length is what the radius is reckoned from, as 14000 * length. In the last case the
    // sphere set on the part, of radius 5, reaches well beyond the geometry and must win: 5 *
    // 28000 = 140000, hence a length of 10.
    const struct
    {
        const char* what;
        QRT3DRep* part;
        float length;
    } cases[] = {
        {"a cylinder", new QRT3DCylinderRep(QRTMathPointf(base), QRTMathPointf(0, 0, 1), 1), 1},
        {"a pipe", makePipe(), 1},
        {"primitives", makeCustom(1.12f), 1},
        {"a group", makeGroup(1, 0), 1},
        {"several parts", makeGroup(4, 4), 4},
        {"a body whose vertices have moved", makeEditedBody(), 1},
        {"a part of which its host knows more", makeCustom(5), 10},
    };
    for (const auto& [what, part, length] : cases) {
        QRT3DBagRep bag;
        bag.AddChild(*part);
        bag.SetMatrix(QRT4x4Matrix({6, 0, 0}, {0, 6, 0}, {0, 0, 28000}, {0, 0, 0}));
        EXPECT_NEAR(bag.GetBoundingElement().GetRadius(), 14000 * length, 10) << what;
        // The bag lives until the end of the pass, so the part is taken out before it is ended.
        bag.RemoveChild(*part);
        part->Destroy();
    }
}

TEST_F(Bags, LeaveOutPlanesWhereAViewShowsNone)
{
    constexpr int WithoutPlanes = 0x40000;
    QRT3DSemanticBagRep bag(QRT3DSemanticBagRep::Planes);
    QRT3DLineRep* const line = MakeLine();
    bag.AddChild(*line);
    EXPECT_EQ(log.Draw(bag, Shading), "line 2");
    EXPECT_EQ(log.Draw(bag, Shading | WithoutPlanes), "");
    // The same bag with the same line is drawn again once its type is another, so the mode bit
    // works on the meaning of the bag and not on its content.
    bag.SetType(1);
    EXPECT_EQ(log.Draw(bag, Shading | WithoutPlanes), "line 2");
    line->Destroy();
}

TEST_F(Bags, AreFilteredByWhatTheyMean)
{
    QRT3DBagRep scene;
    auto *const planes = new QRT3DSemanticBagRep(3), *const axes = new QRT3DSemanticBagRep(4),
                *const inner = new QRT3DSemanticBagRep(3);
    scene.AddChild(*planes);
    scene.AddChild(*axes);
    axes->AddChild(*inner);
    // The inner bag has type 3 but hangs below one of type 4. The filter must therefore pass
    // through bags that it doesn't match, and leave them unfiltered. The second pass takes it away
    // again.
    for (const int on : {1, 0}) {
        EXPECT_EQ(QRTVisSetSemanticFilter(&scene, 3, on), S_OK);
        EXPECT_THAT((std::vector{planes->IsFiltered(), axes->IsFiltered(), inner->IsFiltered()}),
                    testing::ElementsAre(on, 0, on));
    }
    inner->Destroy();
    axes->Destroy();
    planes->Destroy();
}

TEST_F(Bags, TheBoxOfABagEndsOnce)
{
    QRT3DBoundingSphere sphere({0, 0, 0}, 2, 0), everywhere;
    everywhere.SetInfinite();
    auto* const box = new QRT3DBoundingBoxRep(&sphere);
    EXPECT_THAT(log.Draw(*box, Shading), testing::HasSubstr("line"));
    box->Destroy();
    // These two end by their destructors, while the one above ends by Destroy, so both ways are
    // run. An infinite sphere has no edges to draw, and its rep stays without children.
    const QRT3DBoundingBoxRep alone(&sphere), none(&everywhere);
    EXPECT_TRUE(none.GetChildren()->IsEmpty());
}

/// Two views ask by turns, then one alone.
TEST_F(Bags, KeepTheBlockOfAViewWhileThatOfAnotherIsOutOfDate)
{
    auto* const bag = new QRT3DBagRep;
    bag->AddChild(*MakeLine());
    bag->AddChild(*MakeLine());
    QRTLeafForm plain, outlined;
    outlined.showsOutlines = true;
    // The block for the plain form is made once and not asked for again, so each change of colour
    // below leaves it further behind. That must not make the outlined form start a new block: its
    // number has to stay the same through all 20 changes.
    bag->GetPacker().For(plain).GetBlock(*bag);
    const auto getNumber = [&] { return bag->GetPacker().For(outlined).GetBlock(*bag).number; };
    const std::uint64_t number = getNumber();
    for (int i = 0; i < 20; ++i) {
        (*bag->GetChildren())[i % 2]->SetColor(static_cast<unsigned>(i));
        EXPECT_EQ(getNumber(), number) << i;
    }
    bag->Destroy();
}

// Makes a bag that moves one line by (1, 2, 3). The tests tell parts apart by element 12 of the
// matrix, the shift along x, which is 1 until a test moves the part.
static QRT3DBagRep* MakePart()
{
    const float points[] = {0, 0, 0, 1, 0, 0};
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::LineType);
    auto* const line = new QRT3DCustomRep(new QRT3DLineGP(points, 2, 1, QRT3DLineGP::Polyline), look);
    line->SetBoundingElement({QRTMathPointf(0, 0, 0), 1, 0});
    auto* const part = new QRT3DBagRep;
    part->AddChild(*line);
    part->SetMatrix(QRT4x4Matrix(QRTMathVectorf(1, 2, 3)));
    return part;
}

/// They show the same parts in other ways, and share where those stand until one of them moves.
TEST_F(Bags, BlocksOfTwoViewsKeepTheirPlacesApart)
{
    auto* const bag = new QRT3DBagRep;
    QRT3DBagRep* const parts[] = {MakePart(), MakePart()};
    for (QRT3DBagRep* const part : parts)
        bag->AddChild(*part);
    QRTLeafForm plain, outlined;
    outlined.showsOutlines = true;
    const auto getBlock = [&](const QRTLeafForm& form) -> const QRTLeafBlock& {
        return bag->GetPacker().For(form).GetBlock(*bag);
    };
    ASSERT_EQ(getBlock(plain).GetCount(), 2u);
    // Equal addresses, not just equal values: the two blocks read the same storage as long as
    // nothing has moved.
    EXPECT_EQ(&getBlock(plain).matrices[1], &getBlock(outlined).matrices[1]);
    parts[1]->SetMatrix(QRT4x4Matrix(QRTMathVectorf(4, 5, 6)));
    // The outlined view asks first after the move. The plain one asks later and must still learn
    // of it, with the new place and with index 1 in its own list of moved leaves.
    EXPECT_EQ(getBlock(outlined).matrices[1].GetMatrix()[12], 4);
    for (const QRTLeafForm& form : {plain, outlined}) {
        EXPECT_EQ(getBlock(form).matrices[0].GetMatrix()[12], 1);
        EXPECT_EQ(getBlock(form).matrices[1].GetMatrix()[12], 4);
        EXPECT_EQ(getBlock(form).moved, std::vector<std::uint32_t>{1});
    }
    bag->Destroy();
}

/// As many leaves as before: those between the two stand elsewhere now, though nothing about them changed.
TEST_F(Bags, BlocksFollowWhereOnePartGoesAndAnotherComes)
{
    auto* const bag = new QRT3DBagRep;
    auto* const assembly = new QRT3DBagRep;
    bag->AddChild(*assembly);
    QRT3DBagRep* groups[3];
    for (QRT3DBagRep*& group : groups) {
        group = new QRT3DBagRep;
        group->AddChild(*MakePart());
        group->AddChild(*MakePart());
        assembly->AddChild(*group);
    }
    // Compares the primitives in the block, in order, with those met by walking the groups. A
    // block with the right count but stale or shifted leaves would therefore fail.
    const auto expectAll = [&] {
        const QRTLeafBlock& block = bag->GetPacker().GetBlock(*bag);
        std::vector<const void*> drawn, there;
        for (std::uint32_t leaf = 0; leaf < block.GetCount(); ++leaf)
            drawn.push_back(block.GetContent(leaf).pieces.at(0).primitive);
        for (const QRT3DBagRep* const group : groups)
            for (QRTRep* const part : *group->GetChildren())
                there.push_back(static_cast<QRT3DCustomRep*>((*part->GetChildren())[0])->GetGP(0));
        EXPECT_EQ(drawn, there);
    };
    expectAll();
    // The first of six leaves goes and a new one comes last. The count stays at 6 while the five
    // that remain each move down by one, so the count alone can't show that the block is out of
    // date.
    QRTRep* const gone = (*groups[0]->GetChildren())[0];
    groups[0]->RemoveChild(*gone);
    gone->Destroy();
    groups[2]->AddChild(*MakePart());
    expectAll();
    bag->Destroy();
}

/// None of them needs a visit of its own.
TEST_F(Bags, PartsThatLendTheirLookStandInTheBlock)
{
    using enum QRTInheritance::Kind;
    auto* const bag = new QRT3DBagRep;
    // The last entry joins two kinds in one mode, so a combination is tried as well as single
    // ones.
    constexpr int Kinds[] = {Color, ASMColor, LineWidth, LineType, Alpha, ASMColor | Alpha};
    for (const int kinds : Kinds) {
        QRT3DBagRep* const part = MakePart();
        part->SetColorRGBA(200, 100, 0, 100);
        part->SetTransparentMode(1);
        part->SetInheritanceMode(static_cast<unsigned>(kinds));
        bag->AddChild(*part);
    }
    const QRTLeafBlock& block = bag->GetPacker().GetBlock(*bag);
    EXPECT_EQ(block.GetCount(), std::size(Kinds));
    // A part that had to be drawn apart from the block would be listed here.
    EXPECT_TRUE(block.others.empty());
    bag->Destroy();
}

TEST_F(Bags, OneLevelOfDetailIsDrawn)
{
    auto* const levels = new QRT3DLodRep;
    // A null level is refused with -1 and takes no index, so the line added next becomes level 0.
    EXPECT_EQ(levels->AddLod(nullptr, 0), -1);
    levels->AddLod(MakeLine(), 0.1f);
    auto* const bag = new QRT3DBagRep;
    levels->AddLod(bag, 1);
    EXPECT_EQ(log.Draw(*levels, Shading), "line 2");
    log.level = 1;
    EXPECT_EQ(log.Draw(*levels, Shading), "");
    // Indices outside the levels give null, or a sag of 0.
    EXPECT_TRUE(!levels->GetLod(-1) && !levels->GetLod(2) && levels->GetLodSag(5) == 0);
    // There is no level 2, so this changes nothing; the next call removes the empty bag.
    levels->SuppressLod(2);
    levels->SuppressLod(1);
    EXPECT_EQ(levels->NbLods(), 1);
    // The log still asks for level 1, which is gone, so the last one left is drawn instead.
    EXPECT_EQ(log.Draw(*levels, Shading), "line 2");
    levels->Destroy();
}

TEST_F(Bags, WireBodiesHaveALookForEachEdge)
{
    const auto makeLine = [] {
        const float points[6] = {};
        return new QRT3DPolylineGP(points, 2, 1);
    };
    auto* const wire = new QRTMonoWireRep;
    wire->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 1, 0));
    EXPECT_EQ(wire->AddGeomElt(QRTGeomLines, makeLine(), nullptr), E_FAIL); // and is ended
    EXPECT_EQ(wire->AddGeomElt(QRTWireEdges, makeLine(), new QRTGraphicAttributeSet), S_OK);
    EXPECT_EQ(wire->AddGeomElt(QRTWireFaces, makeLine(), new QRTGraphicAttributeSet), S_OK);
    QRTGraphicAttributeSet look;
    look.SetColor(5);
    EXPECT_EQ(wire->SetGeomEltAttribut(QRTWireEdges, 0, look), S_OK);
    // There is one edge, at index 0, so index 1 is refused.
    EXPECT_EQ(wire->SetGeomEltAttribut(QRTWireEdges, 1, look), E_FAIL);
    EXPECT_EQ(wire->GeomEltAttribut(QRTWireEdges, 0)->GetColor(), 5u);
    EXPECT_EQ(wire->ReplaceGeomElt(QRTWireEdges, makeLine(), 0), S_OK);
    // Shading alone draws one of the two elements, and Edges brings in the other. Two lines and
    // not three also show that the replacement took the old edge's place.
    EXPECT_EQ(log.Draw(*wire, Shading), "line 2");
    EXPECT_EQ(log.Draw(*wire, Shading | Edges), "line 2 line 2");

    // An index beyond the elements must not keep the valid one beside it from being drawn. The
    // list is given addresses, so both numbers are declared ahead of it.
    int first = 0, beyond = 9;
    list<int> elements;
    elements.Append(&first);
    elements.Append(&beyond);
    EXPECT_THAT(log.DrawPath(*wire, Shading, elements), testing::HasSubstr("line 2"));
    wire->Destroy();
}
