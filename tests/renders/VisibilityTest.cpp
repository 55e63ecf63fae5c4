#include "geometry/QRT3DBoundingSphere.h"
#include "mathematics/QRTMathPlane.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "renders/QRT3DBoundingElementRender.h"
#include "renders/Occlusion.h"
#include "renders/QRTPooledDisplayList.h"
#include "renders/SceneCamera.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

#include <gtest/gtest.h>

#include <random>

// What a culling render leaves out, and what remains in sight

using QRTInternal::Occlusion;
using QRTInternal::SceneCamera;

namespace {

constexpr float Width = 800, Height = 600, PixelsPerMillimetre = 4;

/// Lets a test choose the stream that records.
struct Probe : QRTCullingRender
{
    using QRTCullingRender::_displayList;
    using QRTCullingRender::_elementType;
    using QRTCullingRender::QRTCullingRender;

    bool IsLeftOut(QRTRep& rep, const QRT3DBoundingSphere& sphere)
    {
        IsDrawable(rep.GetGraphicAttributeSet(), sphere, rep, nullptr);
        return IsToSmall(sphere);
    }
};

class Visibility : public testing::Test
{
protected:
    Visibility()
    {
        QRTGraphicAttributeSet solid;
        solid.SetType(3);
        scene.SetGraphicAttributeSet(solid);
        group.SetGraphicAttributeSet(solid);
        scene.SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 100, 0));
        camera.AddRep(&scene);
        camera.SetMain3DViewpoint(1);
        camera.Set(QRTMathPointf(0, 0, 300), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
        camera.SetFocus(300);
    }

    float GetWindowDepth(const QRTMathPointf& point) const
    {
        QRT4x4Matrix projection;
        camera.ComputeProjectionMatrix(Width, Height, 1, projection);
        const float* const m = projection.GetMatrix();
        const float z = (camera.GetInverseMatrix() * point).z;
        return ((m[10] * z + m[14]) / (m[11] * z + m[15]) + 1) / 2;
    }

    QRTSupport support{int(Width), int(Height), nullptr};
    QRT3DViewpoint camera;
    QRT3DRep scene;
    QRT3DBagRep group;
};

} // namespace

TEST_F(Visibility, WhatIsHiddenBehindAWallIsLeftOutAndNothingElse)
{
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        camera.SetProjectionType(projection);
        support.SetOcclusionMode(1);
        camera.SetNearFar(Width, Height, PixelsPerMillimetre);

        // A wall at z = 20 that covers the left half of the window.
        float* maps[5];
        support.GetOcclusionMaps(&maps[0], &maps[1], &maps[2], &maps[3], &maps[4]);
        const float wall = GetWindowDepth(QRTMathPointf(0, 0, 20));
        for (int level = 0, size = 128; level < 5; ++level, size /= 2)
            for (int i = 0; i < size * size; ++i)
                maps[level][i] = i % size < size / 2 ? wall : 1;
        const Occlusion occlusion(support, camera);
        Probe render(support);
        render.UseOcclusion(&occlusion);
        render.BeginDraw(camera, 0);

        std::mt19937 random(3);
        std::uniform_real_distribution<float> place(-60, 60), size(1, 15), part(-1, 1);
        int hidden = 0, leftOut = 0;
        for (int i = 0; i < 5000; ++i) {
            const QRT3DBoundingSphere sphere(QRTMathPointf(place(random), place(random), place(random)), size(random),
                                             0);
            const bool isLeftOut = render.IsLeftOut(scene, sphere);
            bool isHidden = true;
            for (int k = 0; k < 100 && isHidden; ++k) {
                const QRTMathPointf point =
                    sphere.GetCenter() +
                    QRTMathDirectionf(part(random), part(random), part(random)) * sphere.GetRadius();
                QRTMathPoint2Df pixel;
                camera.ComputePixelFromModel(point, pixel, Width, Height, PixelsPerMillimetre, 1);
                isHidden = point.z < 20 && pixel.x < Width / 2;
            }
            ASSERT_TRUE(isHidden || !isLeftOut) << projection << ' ' << i;
            hidden += isHidden;
            leftOut += isLeftOut;
        }
        EXPECT_GT(leftOut, hidden * 0.8) << projection;

        const QRT3DBoundingSphere behind(QRTMathPointf(-20, 0, 0), 5, 0);
        EXPECT_TRUE(render.IsToSmall(behind));
        render._elementType = QRTTransparent;
        EXPECT_FALSE(render.IsToSmall(behind)) << "only solids and surfaces are looked up";
        render.EndDraw(camera);
        list<QRTViewpoint> views;
        views.Append(&camera);
        support.ResetDL(views);
    }
}

/// Below matrices that turn, mirror and stretch, spheres become ellipsoids.
TEST_F(Visibility, PartsThatGrowUnevenlyAreLeftOutOnlyWhereNobodySeesThem)
{
    std::minstd_rand random;
    std::uniform_real_distribution<float> part(-1, 1);
    const auto any = [&](float size) { return QRTMathVectorf(part(random), part(random), part(random)) * size; };
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        camera.SetProjectionType(projection);
        camera.SetNearFar(Width, Height, PixelsPerMillimetre);
        camera.CreateViewport(Width, Height, PixelsPerMillimetre, 1);
        const SceneCamera outer(*static_cast<QRT3DViewport*>(camera.GetViewport()), camera);
        int outside = 0, facing = 0;
        for (int i = 0; i < 1000; ++i) {
            const QRT4x4Matrix matrix(any(2), any(2), any(2), any(100));
            SceneCamera inner = outer;
            inner.MoveBelow(matrix);
            const QRTMathPointf center = QRTMathPointf() + any(50);
            const bool isOutside = inner.IsOutside(center, 10);
            outside += isOutside;
            for (int k = 0; k < 100 && isOutside; ++k) {
                const QRTMathPointf point = matrix * (center + QRTMathVectorf(QRTMathDirectionf(any(1))) * 10);
                const float depth = 300 - point.z;
                QRTMathPoint2Df pixel;
                camera.ComputePixelFromModel(point, pixel, Width, Height, PixelsPerMillimetre, 1);
                ASSERT_FALSE(1 < pixel.x && pixel.x < Width - 1 && 1 < pixel.y && pixel.y < Height - 1 &&
                             camera.GetNearPlane() < depth && depth < camera.GetFarPlane())
                    << i;
            }

            const QRTMathVectorf side = any(1), other = any(1);
            const QRTMathVectorf normal = (matrix * side ^ matrix * other) * (matrix.GetDeterminant() < 0 ? -1 : 1);
            const bool isFacing = inner.IsFacing(center, side ^ other);
            facing += isFacing;
            ASSERT_EQ(isFacing, outer.IsFacing(matrix * center, normal)) << i;
        }
        EXPECT_GT(outside, 10);
        EXPECT_GT(facing, 300);
    }
}

TEST_F(Visibility, ADebugViewMarksWhatIsHidden)
{
    support.SetOcclusionMode(2);
    float* maps[5];
    support.GetOcclusionMaps(&maps[0], &maps[1], &maps[2], &maps[3], &maps[4]);
    for (int level = 0, size = 128; level < 5; ++level, size /= 2)
        std::fill_n(maps[level], size * size, 0.001f);
    camera.SetNearFar(Width, Height, PixelsPerMillimetre);
    const Occlusion occlusion(support, camera);
    Probe render(support);
    render.UseOcclusion(&occlusion);
    render.BeginDraw(camera, 0);
    const QRT3DBoundingSphere hidden(QRTMathPointf(0, 0, 0), 10, 0), seen(QRTMathPointf(0, 0, 250), 60, 0);
    const auto countMarks = [&] { return render._displayList->ContainsGeometry(QRTSolids); };
    EXPECT_FALSE(render.IsLeftOut(group, hidden));
    EXPECT_FALSE(render.IsLeftOut(group, seen));
    EXPECT_FALSE(countMarks());
    EXPECT_TRUE(render.IsLeftOut(scene, seen));
    EXPECT_FALSE(countMarks());
    EXPECT_FALSE(render.IsLeftOut(scene, hidden));
    EXPECT_TRUE(countMarks());
    render._elementType = QRTTransparent;
    EXPECT_TRUE(render.IsLeftOut(group, seen));
    render.EndDraw(camera);
}

TEST_F(Visibility, TheFarSideOfTheSeeThroughPlaneIsLeftOut)
{
    const QRTMathPlane plane(QRTMathPoint(10, 0, 0), QRTMathDirection(0, 1, 0), QRTMathDirection(0, 0, 1)); // normal x
    support.SetSeeThruMode(1);
    support.SetSeeThruPlane(&plane);
    Probe render(support);
    render.BeginDraw(camera, 0);
    const struct
    {
        const char* what;
        float x, radius;
        bool isLeftOut;
    } cases[] = {
        {"beyond", 0, 9, true}, {"across", 0, 11, false}, {"before", 30, 9, false}, {"too small", 30, 1e-3f, true}};
    for (const auto& c : cases)
        EXPECT_EQ(render.IsToSmall(QRT3DBoundingSphere(QRTMathPointf(c.x, 0, 0), c.radius, 0)), c.isLeftOut) << c.what;
    QRTRender* const below = render.PushMatrix(QRT4x4Matrix(QRTMathVectorf(30, 0, 0)));
    EXPECT_FALSE(below->IsToSmall(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 9, 0)));
    render.PopMatrix(below);
    render.EndDraw(camera);
}

// --- What remains in a clipping box ------------------------------------------------------------------------------------

namespace {

class ClippedScene : public testing::Test
{
protected:
    ClippedScene()
    {
        camera.SetMain3DViewpoint(1);
        camera.Set(QRTMathPointf(0, 0, 300), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
        camera.SetFocus(300);
        float points[18], normals[18] = {};
        for (int i = 0; i < 6; ++i) { // a cube from -20 to 20
            normals[3 * i + i / 2] = i % 2 ? 1 : -1;
            for (int k = 0; k < 3; ++k)
                points[3 * i + k] = 20 * normals[3 * i + k];
        }
        support.SetBoxPointAndNormal(6, points, normals);
    }
    ~ClippedScene() override
    {
        for (QRTRep* rep : roots)
            rep->Destroy();
    }

    /// A triangle that begins at x and ends `length` beside it.
    static QRT3DRep* MakeLeaf(float x, float length = 2)
    {
        const float vertices[] = {x, -1, 0, x + length, -1, 0, x, 1, 0}, normal[] = {0, 0, 1};
        const int triangle[] = {0, 3, 6};
        auto* const face = new QRT3DFaceGP(vertices, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0,
                                           nullptr, nullptr, 0, 1);
        QRTGraphicAttributeSet look;
        look.SetType(QRTGraphicAttributeSet::SolidType);
        auto* const leaf = new QRT3DCustomRep(face, look);
        leaf->SetGraphicAttributeSet(look);
        leaf->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(x + length / 2, 0, 0), length / 2 + 1, 0));
        return leaf;
    }
    static QRT3DBagRep* MakeBag(std::initializer_list<QRTRep*> children)
    {
        auto* const bag = new QRT3DBagRep;
        for (QRTRep* child : children)
            bag->AddChild(*child);
        return bag;
    }

    QRT3DBoundingSphere Measure(QRT3DRep* rep)
    {
        roots.Append(rep);
        camera.AddRep(rep);
        list<QRTViewpoint> views;
        views.Append(&camera);
        QRT3DBoundingElementRender render(support);
        render.Draw(views, 0, 0.5f);
        support.ResetDL(views);
        camera.RemoveRep(rep);
        return render.GetBoundingElement();
    }

    QRTSupport support{int(Width), int(Height), nullptr};
    QRT3DViewpoint camera;
    list<QRTRep> roots;
};

} // namespace

TEST_F(ClippedScene, IsMeasuredByTheGroupsInSight)
{
    struct Expected
    {
        float left, right; // none: equal
    };
    const auto expect = [&](const char* what, QRT3DRep* rep, Expected expected) {
        const QRT3DBoundingSphere sphere = Measure(rep);
        if (expected.left == expected.right) {
            EXPECT_TRUE(sphere.IsEmpty()) << what;
            return;
        }
        EXPECT_NEAR(sphere.GetCenter().x - sphere.GetRadius(), expected.left, 0.01) << what;
        EXPECT_NEAR(sphere.GetCenter().x + sphere.GetRadius(), expected.right, 0.01) << what;
    };
    expect("wholly in the box", MakeBag({MakeLeaf(0)}), {-1, 3});
    expect("beside the box", MakeBag({MakeLeaf(50)}), {});
    expect("partly in it", MakeBag({MakeLeaf(10, 30)}), {9, 41});
    expect("only its sphere is partly in it", MakeBag({MakeLeaf(20.5f, 30)}), {});
    expect("a leaf without a group", MakeLeaf(0), {});
    expect("groups beside each other",
           MakeBag({MakeBag({MakeLeaf(-10)}), MakeBag({MakeLeaf(50)}), MakeBag({MakeLeaf(8)})}), {-11, 11});
    expect("a leaf before a group that is out of sight", MakeBag({MakeLeaf(0), MakeBag({MakeLeaf(50)})}), {-1, 53});

    QRT3DBagRep* const placed = MakeBag({MakeBag({MakeLeaf(1)})});
    placed->SetMatrix(QRT4x4Matrix({3, 0, 0}, {0, 3, 0}, {0, 0, 3}, {2, 0, 0}));
    expect("three times as large", placed, {2, 14});
}
