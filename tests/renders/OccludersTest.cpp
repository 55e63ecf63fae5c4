#include "effects/QRTPassOcclusionCulling.h"
#include "effects/QRTPassOcclusionDrawing.h"
#include "frames/QRTFrameData.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "renders/Occlusion.h"
#include "renders/QRTOcclusionRender.h"
#include "renders/QRTPooledDisplayList.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <algorithm>

// What is recorded to hide others

namespace {

using enum QRTGraphicAttributeSet::Type;

class Occluders : public testing::Test
{
protected:
    Occluders()
    {
        camera.SetMain3DViewpoint(1);
        camera.Set(QRTMathPointf(0, 0, 101), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
        camera.SetClippingValue(1, 1000);
        camera.SetClippingMode(3);
        camera.SetAngle(60);
        views.Append(&camera);
    }

    static QRTGraphicAttributeSet GetLook(unsigned type, bool isGlass = false)
    {
        QRTGraphicAttributeSet look;
        look.SetType(type);
        look.SetTransparentMode(isGlass);
        return look;
    }
    static QRT3DCustomRep* MakePart(const QRTGraphicAttributeSet& look, const QRTGraphicAttributeSet& ofFace,
                                    float radius)
    {
        const float vertices[] = {-1, -1, 0, 1, -1, 0, 0, 1, 0}, normal[] = {0, 0, 1};
        const int triangle[] = {0, 3, 6};
        auto* const face = new QRT3DFaceGP(vertices, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0,
                                           nullptr, nullptr, 0, 1);
        auto* const part = new QRT3DCustomRep(face, ofFace);
        part->AddGP(new QRT3DLineGP(vertices, 3, 1, QRT3DLineGP::Polyline), GetLook(LineType));
        part->SetGraphicAttributeSet(look);
        part->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), radius, 0));
        return part;
    }

    QRTSupport support{800, 600, nullptr};
    QRT3DViewpoint camera;
    list<QRTViewpoint> views;
};

} // namespace

/// From 0.3 times the distance behind the near plane on, which is 100 here.
TEST_F(Occluders, AreOpaqueSurfacesOfLargeParts)
{
    const QRTGraphicAttributeSet plain, solid = GetLook(SolidType), surface = GetLook(SurfaceType),
                                        glass = GetLook(SolidType, true);
    struct Case
    {
        const char* what;
        QRTGraphicAttributeSet look, ofFace;
        float radius;
        int stream; // of the copy; -1: none
    } cases[] = {
        {"a solid that is just large enough", solid, solid, 30, QRTOccluderSolids},
        {"one that is too small", solid, solid, 29.9f, -1},
        {"a surface", surface, surface, 40, QRTOccluderSurfaces},
        {"only the primitives say what they are", plain, solid, 40, QRTOccluderSolids},
        {"glass", glass, glass, 40, -1},
        {"a pane of glass in a solid", solid, glass, 40, -1},
        {"what lies over the scene", plain, plain, 40, -1},
    };
    for (const Case& c : cases)
        for (const bool isWide : {false, true}) {
            auto* const bag = new QRT3DBagRep;
            bag->AddChild(*MakePart(c.look, c.ofFace, c.radius));
            for (int i = 0; isWide && i < 2000; ++i)
                bag->AddChild(*MakePart(solid, solid, 1));
            camera.AddRep(bag);
            QRTOcclusionRender(support).Draw(views, 0, 0);
            const QRTPooledDisplayList& recorded = *camera.GetFilledDisplayList()[0];
            for (const int stream : {QRTOccluderSolids, QRTOccluderSurfaces})
                EXPECT_EQ(recorded.ContainsGeometry(stream), stream == c.stream) << c.what << ' ' << isWide;
            EXPECT_FALSE(recorded.ContainsGeometry(QRTInDepth)) << c.what;
            support.ResetDL(views);
            camera.RemoveRep(bag);
            bag->Destroy();
        }
}

/// The first main 3D view has the maps. A support whose driver doesn't fill them hides nothing.
TEST_F(Occluders, AreRecordedForOneView)
{
    QRT2DViewpoint sheet;
    QRT3DViewpoint second;
    second.SetMain3DViewpoint(1);
    QRT3DCustomRep* const part = MakePart(GetLook(SolidType), GetLook(SolidType), 40);
    camera.AddRep(part);
    views.RemoveAll();
    for (QRTViewpoint* view : std::initializer_list<QRTViewpoint*>{&sheet, &camera, &second})
        views.Append(view);
    const auto frame = QRTMake<QRTFrameData>();
    frame->SetMainViewpointList(views);
    QRTMake<QRTPassOcclusionCulling>(&support, "Occlusion Culling")->Execute(frame.Get());
    const list<QRTViewpoint> recorded = frame->GetOcclusionCullingViewpointList();
    ASSERT_EQ(recorded.Size(), 1);
    EXPECT_EQ(recorded[0], frame->GetMainViewpointList()[1]);
    EXPECT_TRUE(recorded[0]->GetFilledDisplayList()[0]->ContainsGeometry(QRTOccluderSolids));

    float* maps[5];
    support.GetOcclusionMaps(&maps[0], &maps[1], &maps[2], &maps[3], &maps[4]);
    std::fill_n(maps[0], 128 * 128, 0.f); // of a frame before
    QRTMake<QRTPassOcclusionDrawing>(&support, "Occlusion Drawing")->Execute(frame.Get());
    EXPECT_TRUE(recorded[0]->GetFilledDisplayList().IsEmpty());
    EXPECT_TRUE(!frame->GetOcclusion() || frame->GetOcclusion()->HidesNothing());
    camera.RemoveRep(part);
    part->Destroy();
}
