// The boxes of what reps draw, in any frame, and of what planes and scissors leave of it.

#include "SecondProcess.h"

#include "clipping/QRTVisCircularScissorFilter.h"
#include "clipping/QRTVisClippingFilter.h"
#include "clipping/QRTVisClippingSectionsFilter.h"
#include "clipping/QRTVisClippingTrihedron.h"
#include "clipping/QRTVisPolygonalScissorFilter.h"
#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTMathTransformation.h"
#include "opengl/Boxes.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "renders/QRT3DBoundingBoxRender.h"
#include "renders/QRT3DOrientedBoundingBoxRender.h"
#include "renders/SceneBoxRender.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DLineRep.h"
#include "reps3d/QRTLeafPacker.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "tessellation/QRTSurfacicRep.h"

#include <gtest/gtest.h>

#include <functional>
#include <utility>
#include <vector>

namespace {

// The cases in OfLinesIsCutToo that fail compare such a box with {}, so one that nothing has
// filled must equal {}.
struct Box
{
    QRTMathPointf low, high;
};

// Compares with EXPECT, axis by axis, so that one wrong side does not hide the other five. The
// default tolerance suits coordinates of a few units; larger scenes and round outlines pass a
// wider one.
void ExpectNear(const Box& found, const Box& wanted, const char* what, float tolerance = 1e-4f)
{
    for (int axis = 0; axis < 3; ++axis) {
        EXPECT_NEAR(found.low[axis], wanted.low[axis], tolerance) << what << ", axis " << axis;
        EXPECT_NEAR(found.high[axis], wanted.high[axis], tolerance) << what << ", axis " << axis;
    }
}

// Keeps one part below one bag. The parameter is a function that makes the part, so each test
// starts with a new one and may change matrices and children freely.
class BoundingBoxes : public testing::TestWithParam<QRT3DRep* (*)()>
{
protected:
    BoundingBoxes() : part(GetParam()()), bag(new QRT3DBagRep)
    {
        // Half the diagonal of 10 by 6 by 4 is the root of 25 + 9 + 4, about 6.2, so a radius of 7
        // holds the whole part.
        part->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 7, 0));
        bag->AddChild(*part);
    }
    // Only the bag is destroyed here, so a test that moves the part must leave it somewhere below
    // the bag.
    ~BoundingBoxes() override { bag->Destroy(); }

    // Draws the bag into a new render, so nothing of an earlier measurement remains, and returns
    // the box in the coordinates of the given frame. The filter is pushed before the bag is drawn
    // and so lies outside the bag's matrix. Without a filter the push and the pop still take
    // place, with null.
    Box Measure(QRTVisFilter* filter = nullptr, const QRTMathTransformation& frame = {})
    {
        QRT3DBoundingBoxRender render(support, frame);
        render.SetFiltersApply(filter != nullptr);
        render.PushFilter(filter);
        bag->Draw(render, 1);
        render.PopFilter(filter);
        Box box;
        // ASSERT cannot stand here, as it would leave a function that returns a box without a
        // value.
        EXPECT_EQ(render.GetBoundingBox(box.low, box.high), S_OK);
        return box;
    }

    QRTSupport support{100, 100, nullptr};
    QRT3DRep* const part; // 10 by 6 by 4, in the middle
    QRT3DBagRep* const bag;
};

// Both ways of making the part must lead to the same numbers, so every TEST_P of this fixture runs
// once with each.
INSTANTIATE_TEST_SUITE_P(OfParts, BoundingBoxes, testing::Values(Boxes::MakeStoredBox, Boxes::MakePackedBox));

// A rotation vector: its direction is the axis, here z, and its length is the angle, here 90
// degrees.
const QRTMathVectorf QuarterTurn(0, 0, static_cast<float>(QRTPI / 2));

} // namespace

/// A triangle and a vertex of its own that no triangle has.
static void ExpectFaceUpTo(float height)
{
    const float vertices[] = {0, 0, 0, 4, 0, 0, 0, 3, 0, 0, 0, 9}, normal[] = {0, 0, 1};
    // Indices count floats, not vertices: 0, 3 and 6 name the first three vertices. The fourth, at
    // (0, 0, 9), is left over, so the box ends at z = 0 if the triangle is measured and at z = 9
    // if all vertices are.
    const int triangle[] = {0, 3, 6};
    QRT3DFaceGP face(vertices, 12, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                     QRTViz3DFaceVertexBuffer::CopyVertices);
    QRTSupport support(10, 10, nullptr);
    QRT3DBoundingBoxRender render(support, {});
    render.Draw3DFace(face);
    Box box;
    ASSERT_EQ(render.GetBoundingBox(box.low, box.high), S_OK);
    ExpectNear(box, {{0, 0, 0}, {4, 3, height}}, "the face");
}
// The old measurement counts the leftover vertex as well, hence 9. The test below runs this check
// through Run once the variable is set.
static const SecondProcess older("older", [] { ExpectFaceUpTo(9); });

TEST(BoundingBox, OfFacesIsMeasuredTheOldWayWhereTheEnvironmentAsksForIt)
{
    ExpectFaceUpTo(0);
    setenv("BBRENDER_USE_OLD_CODE", "", 1);
    // After a failure EXPECT still lets the test reach unsetenv, so the variable does not stay set
    // for the tests that follow.
    EXPECT_EQ(older.Run(), 0);
    unsetenv("BBRENDER_USE_OLD_CODE");
}

TEST_P(BoundingBoxes, AreExactInEveryFrame)
{
    ExpectNear(Measure(), {{-5, -3, -2}, {5, 3, 2}}, "as it is");
    // The part's length of 10 now lies along y and its width of 6 along x, about x = 100: from 97
    // to 103.
    bag->SetMatrix(QRT4x4Matrix({100, 0, 0}, QuarterTurn, QRTMathPointf()));
    ExpectNear(Measure(), {{97, -5, -2}, {103, 5, 2}}, "turned and moved");
    // The origin of the frame is subtracted: 97 - 100 = -3 along x and -5 - 1 = -6 along y.
    ExpectNear(Measure(nullptr, QRTMathTransformation(QRTMathVector(100, 1, 0))), {{-3, -6, -2}, {3, 4, 2}},
               "seen from a frame");

    // Three matrices now lie above the part. The inner one takes its middle to (20, 0, 0), the
    // outer one turns that to (0, 20, 0) and lifts it to z = 50, and the bag turns it to (-20, 0,
    // 50) and adds 100. That gives x from 75 to 85.
    auto* const outer = new QRT3DBagRep;
    outer->SetMatrix(QRT4x4Matrix({0, 0, 50}, QuarterTurn, QRTMathPointf()));
    bag->AddChild(*outer);
    auto* const inner = new QRT3DBagRep;
    inner->SetMatrix(QRT4x4Matrix(QRTMathVectorf(20, 0, 0)));
    outer->AddChild(*inner);
    inner->AddChild(*part);
    // By now the part is below the inner bag, so at no time is it without a parent.
    bag->RemoveChild(*part);
    ExpectNear(Measure(), {{75, -3, 48}, {85, 3, 52}}, "the inner matrix comes first");
}

TEST_P(BoundingBoxes, EndAtPlanes)
{
    // The normal of a plane points to the side that is kept: the first plane leaves x <= 1, the
    // second y >= -1.
    const float points[] = {1, 0, 0, 0, -1, 0}, normals[] = {-1, 0, 0, 0, 1, 0};
    const int values[] = {0, 0};
    const auto filter = QRTRef<QRTVisClippingFilter>::Take(QRTVisClippingFilter::Create(2, points, normals, values));
    ExpectNear(Measure(filter.Get()), {{-5, -1, -2}, {1, 3, 2}}, "two planes");
    // The part now reaches from x = -2 to 8 and is still cut at 1. A plane that moved along with
    // the bag would cut it at 4.
    bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(3, 0, 0)));
    ExpectNear(Measure(filter.Get()), {{-2, -1, -2}, {1, 3, 2}}, "planes stay where the filter was pushed");

    const float slanted[] = {-1, -1, 0}, middle[] = {3, 0, 0};
    // The first argument is the number of planes, so the slanted one replaces both others. It
    // keeps x + y <= 3, which at y = -3 lets x go up to 6.
    filter->SetClippingPlane(1, middle, slanted, values);
    ExpectNear(Measure(filter.Get()), {{-2, -3, -2}, {6, 3, 2}}, "a slanted one");
}

TEST_P(BoundingBoxes, EndAtSections)
{
    const auto filter = QRTRef<QRTVisClippingSectionsFilter>::Take(QRTVisClippingSectionsFilter::Create());
    // The corner opens towards positive x, y and z. From (1, -9, -9) it spans the whole part in y
    // and z, so taking it away works like one plane at x = 1.
    const auto corner = QRTRef<QRTVisClippingTrihedron>::Take(
        QRTVisClippingTrihedron::Create({1, -9, -9}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 1));
    filter->AddClippingGeom(corner.Get());
    ExpectNear(Measure(filter.Get()), {{-5, -3, -2}, {1, 3, 2}}, "all beyond x = 1 goes");
    // The filter works with the trihedron itself, so a change shows at the next measurement. From
    // (1, 0, 0) it takes one corner of the part away, and what is left still touches all six
    // sides.
    corner->SetOrigin({1, 0, 0});
    ExpectNear(Measure(filter.Get()), {{-5, -3, -2}, {5, 3, 2}}, "a corner that leaves the others");
    corner->SetClippingOrientation(-1);
    ExpectNear(Measure(filter.Get()), {{1, 0, 0}, {5, 3, 2}}, "the corner alone");
}

TEST_P(BoundingBoxes, EndAtScissors)
{
    // The plane lies at z = 100, far from the part, and cuts it all the same: the outline acts
    // along the whole normal, and z keeps its range from -2 to 2.
    const QRTMathPointf origin(0, 0, 100);
    const QRTMathDirectionf x(1, 0, 0), y(0, 1, 0);
    const float corner[] = {-4, -2, 4, -2, 4, 0, 0, 0, 0, 9, -4, 9}; // an L
    const auto polygonal = QRTRef<QRTVisPolygonalScissorFilter>::Take(
        QRTVisPolygonalScissorFilter::Create(6, corner, origin, x, y, QRTGraphicAttributeSet()));
    ExpectNear(Measure(polygonal.Get()), {{-4, -2, -2}, {4, 3, 2}}, "a polygon");
    // With the axes exchanged, the second coordinate of the outline runs along x. It goes from -2
    // to 9, and the part ends it at 5.
    polygonal->SetPolygonAndPlane(6, corner, origin, y, x, QRTGraphicAttributeSet());
    ExpectNear(Measure(polygonal.Get()), {{-2, -3, -2}, {5, 3, 2}}, "in another plane");

    const float center[] = {5, 0};
    const auto circular = QRTRef<QRTVisCircularScissorFilter>::Take(
        QRTVisCircularScissorFilter::Create(center, 2, origin, x, y, QRTGraphicAttributeSet()));
    // The circle begins at 5 - 2 = 3, and the part ends it at x = 5. The wide tolerance allows for
    // an outline that is not exactly round.
    ExpectNear(Measure(circular.Get()), {{3, -2, -2}, {5, 2, 2}}, "a circle", 0.03f);
}

/// A line that runs through the notch of a polygon has two pieces left; what lies outside altogether has no box.
TEST(BoundingBox, OfLinesIsCutToo)
{
    // A square of 10 with a notch from x = 4 to 6 that goes down to y = 2. The line at y = 1
    // passes below the notch and stays whole; the one from 4.5 to 5.5 at y = 5 lies inside it and
    // vanishes.
    const float notched[] = {0, 0, 10, 0, 10, 10, 6, 10, 6, 2, 4, 2, 4, 10, 0, 10};
    const auto filter = QRTRef<QRTVisPolygonalScissorFilter>::Take(QRTVisPolygonalScissorFilter::Create(
        8, notched, QRTMathPointf(), {1, 0, 0}, {0, 1, 0}, QRTGraphicAttributeSet()));
    const QRTSupport support(100, 100, nullptr);
    struct Case
    {
        const char* what;
        QRTMathPointf from, to;
        HRESULT result;
        Box box;
    } cases[] = {
        {"through both arms", {-5, 5, 0}, {5, 5, 0}, S_OK, {{0, 5, 0}, {4, 5, 0}}},
        {"whole", {1, 1, 0}, {9, 1, 7}, S_OK, {{1, 1, 0}, {9, 1, 7}}},
        {"in the notch", {4.5f, 5, 0}, {5.5f, 5, 0}, E_FAIL, {}},
        {"beside", {20, 5, 0}, {30, 5, 0}, E_FAIL, {}},
    };
    for (const Case& c : cases) {
        QRT3DLineRep* const line = QRT3DLineRep::CreateRep(c.from, c.to);
        // Each line needs its own render, because boxes add up over all that is drawn.
        QRT3DBoundingBoxRender render(support, {});
        render.SetFiltersApply(1);
        render.PushFilter(filter.Get());
        line->Draw(render, 1);
        Box box;
        EXPECT_EQ(render.GetBoundingBox(box.low, box.high), c.result) << c.what;
        ExpectNear(box, c.box, c.what);
        EXPECT_EQ(render.GetBoundingBox3D(box.low, box.high), E_FAIL) << c.what << ": there are no surfaces";
        render.PopFilter(filter.Get());
        line->Destroy();
    }
}

// Of parts that are as thick in two or three directions too, which have no axes of their own.
TEST_P(BoundingBoxes, TurnWithTheirPart)
{
    const QRTMathVectorf sizes[] = {{10, 6, 4}, {6, 6, 10}, {10, 10, 4}, {6, 6, 6}, {10, 6, 0}};
    for (const QRTMathVectorf& size : sizes) {
        // Factors from the part's own size to the wanted one: {6, 6, 10} needs 0.6, 1 and 2.5. The
        // last size has a factor of 0 and flattens the part.
        const QRTMathVectorf scale(size.x / 10, size.y / 6, size.z / 4);
        const QRT4x4Matrix shaped({scale.x, 0, 0}, {0, scale.y, 0}, {0, 0, scale.z}, {});
        const QRT4x4Matrix turned(QRTMathVectorf(0.3f, -1.1f, 0.7f), QRTMathPointf());
        const QRT4x4Matrix moved(QRTMathVectorf(300, -20, 70));
        // The leftmost matrix acts first: the part is scaled along its own axes, turned about its
        // middle and then moved. Another order would shear it or carry its middle elsewhere.
        bag->SetMatrix(shaped * turned * moved);
        Box box;
        QRT4x4Matrix frame;
        ASSERT_EQ(QRTVizGetOrientedBoundingBox(bag, box.low, box.high, frame), S_OK);
        const QRTMathVectorf extent = box.high - box.low;
        float found[] = {extent.x, extent.y, extent.z}, wanted[] = {size.x, size.y, size.z};
        // The sides must already come in ascending order, the longest along z. The slack of 0.001
        // is for equal sides that rounding sets apart.
        EXPECT_TRUE(std::ranges::is_sorted(found, [](float a, float b) { return a < b - 1e-3f; }));
        std::ranges::sort(found);
        std::ranges::sort(wanted);
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(found[i], wanted[i], 2e-3) << size.x << " by " << size.y << " by " << size.z;
        // low and high are given in the box's own frame, and the matrix leads from there to the
        // scene. The middle can be checked even for a cube, whose axes could be any.
        const QRTMathPointf middle = frame * (box.low + 0.5f * extent);
        EXPECT_LT((middle - QRTMathPointf(300, -20, 70)).Length(), 1e-3);
    }
}

/// The body's faces keep their former boxes until it leaves edit mode, and these lie where the other one was measured.
TEST(BoundingBox, HoldsVerticesThatHaveMoved)
{
    const auto addSquare = [](QRTSurfacicRep& body, float size) {
        // A slanted face: z changes along with y, so its box is a full cube from -size to size.
        const float points[] = {-size, -size, -size, size, -size, -size, size, size, size, -size, size, size};
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        body.AddGeomFace(new QRT3DFaceGP(points, 12, nullptr, 0, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                         nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices),
                         new QRTGraphicAttributeSet);
        // The radius of 100 also holds the corner that is moved to -80 later.
        body.SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 100, 0));
    };
    QRTSurfacicRep large, edited;
    addSquare(large, 50);
    addSquare(edited, 5);
    edited.SetEditMode(1);
    QRTVizVertexBuffer& vertices = *edited.GeomFace(0)->GetVertexBuffer();
    vertices.GetVertices()[0] = -80;
    vertices.ResetStorage();
    const QRTSupport support(100, 100, nullptr);
    QRT3DBoundingBoxRender render(support, {});
    // After this the box reaches from -50 to 50, and the former box of the edited face, -5 to 5,
    // lies inside it. A render that skipped the face for that reason would miss the corner at -80.
    large.Draw(render, 1);
    edited.Draw(render, 1);
    Box box;
    EXPECT_EQ(render.GetBoundingBox3D(box.low, box.high), S_OK);
    ExpectNear(box, {{-80, -50, -50}, {50, 50, 50}}, "surfaces");
}

TEST(OrientedBoundingBoxes, NeedAnExtent)
{
    Box box;
    QRT4x4Matrix frame;
    EXPECT_EQ(QRTVizGetOrientedBoundingBox(nullptr, box.low, box.high, frame), S_FALSE);
    const float points[] = {1, 2, 3, 1, 2, 3, 4, 6, 3};
    for (const int count : {2, 3}) {
        // With a count of 2 the line starts at float 0 and joins (1, 2, 3) to itself. With 3 it
        // starts at float 3 and leads to (4, 6, 3), which is a length of 5.
        auto* const line = new QRT3DLineRep(points + 3 * (count - 2));
        EXPECT_EQ(QRTVizGetOrientedBoundingBox(line, box.low, box.high, frame), count == 2 ? E_FAIL : S_OK);
        line->Destroy();
    }
    // The box is the one from the last pass. The direction (3, 4, 0) has become the last axis,
    // where the longest side goes.
    ExpectNear({{}, QRTMathPointf() + (box.high - box.low)}, {{0, 0, 0}, {0, 0, 5}}, "along the line");
}

/// Scenes keep boxes of what was packed. After each change they tell the same as a walk that looks at every part.
TEST(BoundingBoxOfScene, FollowsWhatChanges)
{
    QRT3DRep* const part = Boxes::MakeStoredBox(); // 10 by 6 by 4, in the middle
    part->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 7, 0));
    auto* const scene = new QRT3DBagRep;
    std::vector<QRT3DBagRep*> groups, parts;
    constexpr int Groups = 20, InGroup = 30;
    // Part k of group i is parts[30 * i + k], so parts[77], which most of the changes concern, is
    // number 17 of group 2.
    for (int i = 0; i < Groups; ++i) {
        groups.push_back(new QRT3DBagRep);
        groups[i]->SetMatrix(QRT4x4Matrix(static_cast<float>(i) * QuarterTurn, {static_cast<float>(i), 0, 0}));
        for (int k = 0; k < InGroup; ++k) {
            parts.push_back(new QRT3DBagRep);
            parts.back()->SetMatrix(QRT4x4Matrix(QRTMathVectorf(20.f * static_cast<float>(k), 0, 0)));
            parts.back()->AddChild(*part);
            groups[i]->AddChild(*parts.back());
        }
        scene->AddChild(*groups[i]);
    }
    // Packing comes before the first change, so that the changes meet a block that exists and has
    // to follow them.
    scene->GetPacker().GetBlock(*scene); // as frames do

    const QRTSupport support(100, 100, nullptr);
    const auto measure = [&]<class Render>(Render&& render) {
        scene->GetBoundingElement();
        scene->Draw(render, 1);
        Box box;
        EXPECT_EQ(render.GetBoundingBox(box.low, box.high), S_OK);
        return box;
    };
    const QRTMathTransformation frame;
    const QRT4x4Matrix away(QRTMathVectorf(0, 0, 900));
    // The changes build on each other. The part rises to z = 900 and is hidden; then its group
    // moves by 5 along z, so once the part is seen again its top is at 900 + 5 + 2 = 907.
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"nothing", [] {}},
        {"a part rises", [&] { parts[77]->SetMatrix(away); }},
        {"it is hidden", [&] { parts[77]->SetShowMode(1, 0); }},
        {"its group moves", [&] { groups[2]->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, -800, 5))); }},
        {"it is seen", [&] { parts[77]->SetShowMode(0, 0); }},
        {"another group is hidden", [&] { groups[0]->SetShowMode(1, 0); }},
        {"the part leaves", [&] { groups[2]->RemoveChild(*parts[77]); }},
        {"it comes elsewhere", [&] { groups[5]->AddChild(*parts[77]); }},
        {"it holds a line",
         [&] {
             parts[77]->AddChild(*new QRT3DLineRep({0, 0, 0}, {-700, 0, 0}));
         }},
    };
    for (const auto& [what, change] : changes) {
        change();
        const Box wanted = measure(QRT3DBoundingBoxRender(support, frame));
        ExpectNear(measure(QRTInternal::SceneBoxRender(support, frame)), wanted, what, 1e-3f);
    }
    scene->Destroy();
}

/// Another view, or a shadow, may have packed the scene without its lines.
TEST(BoundingBoxOfScene, HoldsWhatOtherViewsLeaveOut)
{
    const float points[] = {-30, 0, 0, 40, 5, 0};
    auto* const line = new QRT3DCustomRep(new QRT3DLineGP(points, 2, 1, QRT3DLineGP::Polyline), Boxes::edgeLook);
    line->SetBoundingElement(QRT3DBoundingSphere({5, 0, 0}, 36, 0));
    auto* const scene = new QRT3DBagRep;
    scene->AddChild(*line);
    QRTLeafForm form;
    form.hidesLines = true;
    // This block is made for a form that hides lines. The render below must find the line all the
    // same.
    scene->GetPacker().For(form).GetBlock(*scene);

    QRTInternal::SceneBoxRender render(QRTSupport(100, 100, nullptr), {});
    scene->Draw(render, 1);
    Box box;
    EXPECT_EQ(render.GetBoundingBox(box.low, box.high), S_OK);
    ExpectNear(box, {{-30, 0, 0}, {40, 5, 0}}, "line");
    scene->Destroy();
}
