/*
 * Builds a small scene, a bag moved to z = 5 that holds a flat mirror and a line, with an eye at z
 * = 15 looking down, and asks what mirroring makes of it. The tests find the mirror through its
 * path, derive the mirrored viewpoint from its plane, and follow what happens when the scene
 * changes or the mirror goes. The last test uses the same bag and line for a rep that draws
 * another one by its path, and reads the result from a ShapeLog.
 */
#include "ShapeLog.h"

#include "environments/QRT3DMirroring.h"
#include "environments/l_QRT3DMirroring.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "reps3d/QRT3DLineRep.h"
#include "reps3d/QRT3DMirrorRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

// Flat mirrors, and reps that stand for a path

namespace {

/// In the plane z = 0, seen from above.
QRT3DMirrorRep* MakeMirror()
{
    // The normal has length 2, yet the clipping plane is later expected to have (0, 0, 1), so it
    // has to be normalised on the way. The triangles hold offsets into the floats, not vertex
    // numbers: 3 is the second corner, 9 the fourth.
    const float vertices[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0}, normal[] = {0, 0, 2};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    return new QRT3DMirrorRep(vertices, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr);
}

void ExpectNear(const QRTMathPointf& point, const QRTMathPointf& expected)
{
    EXPECT_NEAR(point.x, expected.x, 1e-4);
    EXPECT_NEAR(point.y, expected.y, 1e-4);
    EXPECT_NEAR(point.z, expected.z, 1e-4);
}

struct Mirrors : testing::Test
{
    // Members are initialised in the order of their declaration, so the reps and the view exist
    // when this body hangs them together.
    Mirrors()
    {
        bag->AddChild(*mirror);
        bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, 5)));
        bag->AddChild(*line);
        view.AddRep(bag);
        view.Set(QRTMathPointf(0, 0, 15), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    }
    ~Mirrors() override { bag->Destroy(); }

    QRT3DMirrorRep* const mirror = MakeMirror();
    QRT3DLineRep* const line = new QRT3DLineRep(QRTMathPointf(0, 0, 0), QRTMathPointf(2, 0, 0));
    QRT3DBagRep* const bag = new QRT3DBagRep;
    QRT3DViewpoint view;
};

} // namespace

TEST_F(Mirrors, AreFoundWhereTheyStand)
{
    const auto mirroring = QRTRef<l_QRT3DMirroring>::Take(l_QRT3DMirroring::Create());
    EXPECT_TRUE(mirroring->IsInvalid());
    ASSERT_EQ(mirroring->Update(&view, nullptr), 1);
    EXPECT_FALSE(mirroring->IsInvalid() || mirroring->GetCurrentMirror());
    EXPECT_EQ((*mirroring)[0]->GiveRep(), mirror);
    // The path holds the bag and the mirror; the bag's matrix is what puts the mirror at z = 5.
    EXPECT_EQ((*mirroring)[0]->GiveRepPath()->Size(), 2);

    // A number is spread over the bits of the mask, here 2 and 8: 1 = 01 gives 2, 2 = 10 gives 8,
    // and 3 = 11 gives both, 10.
    mirroring->SetStencilBitsMask(0b1010);
    EXPECT_EQ(mirroring->GetStencilID(1), 2u);
    EXPECT_EQ(mirroring->GetStencilID(2), 8u);
    EXPECT_EQ(mirroring->GetStencilID(3), 10u);
    // Until here no mirror was current, and the plane below is that of the current one. Number 1
    // is the mirror at index 0.
    mirroring->SetCurrentID(1);
    QRTMathPointf point;
    QRTMathVectorf normal;
    mirroring->GetCurrentClippingPlane(point, normal);
    EXPECT_EQ(point.z, 5);
    EXPECT_EQ(normal, QRTMathVectorf(0, 0, 1));

    const std::unique_ptr<QRT3DViewpoint> behind(mirroring->CreateMirroredViewpoint(view));
    ASSERT_TRUE(behind);
    // The eye is 10 above the mirror, so its image lies 10 below: 5 - 10 = -5. A reflection swaps
    // left and right, which is why the axes become indirect.
    ExpectNear(behind->GetOrigin(), {0, 0, -5});
    EXPECT_EQ(behind->GetSightDirection().z, 1);
    EXPECT_TRUE(behind->IsIndirectAxisMode());
    EXPECT_TRUE(behind->GetBag().GetChildren()->Contains(bag));
}

TEST_F(Mirrors, ReflectWhatTheyAreTold)
{
    QRTRepPath path;
    path.AddRep(*bag);
    path.AddRep(*line);
    mirror->AddMirroredRep(path);
    ASSERT_TRUE(mirror->GetMirroredReps());
    mirror->SetBlurring(0.5f, 3);
    const auto data = QRTRef<QRT3DMirrorData>::Take(QRT3DMirrorData::Create(mirror, nullptr, nullptr));
    EXPECT_EQ(data->IsBlurred(), 3);
    // Reflection in a plane of constant z turns the sign of z, so the -1 has to come out positive.
    view.SetProjectionDirection(QRTMathDirectionf(0, 1, -1));
    {
        const std::unique_ptr<QRT3DViewpoint> behind(data->CreateMirrorViewpoint(view, nullptr));
        EXPECT_EQ(behind->GetBag().GetChildren()->Size(), 1);
        EXPECT_TRUE(behind->IsProjectionDirection());
        EXPECT_GT(behind->GetProjectionDirection().z, 0);
    }
    mirror->EmptyMirroredRep();
    EXPECT_FALSE(mirror->GetMirroredReps());
    mirror->Destroy(); // the data outlives it
    EXPECT_TRUE(!data->GiveRep() && !data->IsBlurred() && !data->CreateMirrorViewpoint(view, nullptr));
}

TEST_F(Mirrors, AreLookedForAgainAfterAChange)
{
    QRT3DMirroring* const node = QRT3DMirroring::Create(&view);
    EXPECT_EQ(QRT3DMirroring::Create(nullptr), nullptr);
    const QRTRef letter(node->GenerateLetter());
    letter->Update(&view, nullptr);
    EXPECT_EQ(node->GenerateLetter(), letter.Get());
    // Both spheres are computed before the bag moves, so that the move falls on bounds that are up
    // to date.
    bag->GetBoundingElement();
    view.GetBag().GetBoundingElement();
    bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, 6)));
    const QRTRef moved(node->GenerateLetter());
    EXPECT_NE(moved.Get(), letter.Get());
    EXPECT_EQ(moved->Update(&view, nullptr), 1);
    view.GetBag().GetBoundingElement();
    view.RemoveReps(bag);
    view.EndRemoveReps();
    EXPECT_EQ(node->GenerateLetter()->Update(&view, nullptr), 0) << "a mirror that went with others";
    view.AddRep(bag);
    node->Destroy();
    EXPECT_TRUE(view.GetBag().GetChildren()->Contains(bag));
}

TEST_F(Mirrors, APathIsDrawnWhereItsElementHangs)
{
    const auto path = QRTRef<QRTRepPath>::Take(new QRTRepPath);
    path->AddRep(*bag);
    path->AddRep(*line);
    auto* const element = new QRTVizBasePathElementRep(path.Get(), 0);
    // The line runs from x = 0 to 2, so its middle is 1, and the bag lifts it to z = 5.
    ExpectNear(element->GetBoundingElement().GetCenter(), {1, 0, 5});

    const QRTSupport support(100, 100, nullptr);
    ShapeLog log(support);
    EXPECT_EQ(log.Draw(*element, 1), "line 2"); // and no mirror
    // The copy has a state of its own, so it still draws after the element is switched off.
    auto* const copy = new QRTVizBasePathElementRep(*element);
    element->SetInvalidDraw();
    EXPECT_EQ(log.Draw(*element, 1), "");
    EXPECT_EQ(log.Draw(*copy, 1), "line 2");
    element->Destroy();
    copy->Destroy();

    auto* const empty = new QRTVizBasePathElementRep(nullptr, 0);
    // Starts out set, to show that the failing call resets it to null.
    QRTRepPath* none = path.Get();
    EXPECT_EQ(empty->GetRepPath(none), E_FAIL);
    EXPECT_TRUE(!none && empty->GetRepPath().Size() == 0);
    empty->Destroy();
}
