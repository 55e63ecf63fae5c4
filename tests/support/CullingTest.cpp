// How scenes go through frames.
#include "Sandbox.h"
#include "SecondProcess.h"
#include "support/PlainWindow.h"

#include "card/DriverEntry.h"
#include "frames/QRTFrameData.h"
#include "frames/QRTFrameManager.h"
#include "frames/QRTPassCullingMT.h"
#include "frames/QRTPassDrawing.h"
#include "frames/QRTVisualizationScheduler.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTMappingOperator.h"
#include "looks/QRTMaterialNotification.h"
#include "looks/ViewModes.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDataShadowMapping.h"
#include "renders/QRTPooledDisplayList.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "support/QRTSupport.h"
#include "system/QRTLibraries.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace {

class Support : public QRTSupport
{
public:
    // The number of threads is fixed here, so tests make a new support for each number they try.
    explicit Support(int threads) : QRTSupport(800, 600, nullptr) { SetCullingThreads(threads); }
};

QRT3DRep* MakeTriangle()
{
    const float points[] = {0, 0, 0, 1, 0, 0, 0, 1, 0}, normal[] = {0, 0, 1};
    // Indices are offsets into the array of floats, not numbers of points: 0, 3 and 6 are where
    // the three corners start.
    const int triangle[] = {0, 3, 6};
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::SolidType);
    auto* const face =
        new QRT3DFaceGP(points, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1);
    auto* const rep = new QRT3DCustomRep(face, look);
    // No corner is farther than 1 from the origin, so a radius of 2 encloses the triangle and a
    // camera that looks there doesn't cull it.
    rep->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 2, 0));
    return rep;
}

/// Bags in bags, with leaves on every level.
QRT3DBagRep* MakeScene(int levels, int& leafCount)
{
    auto* const bag = new QRT3DBagRep;
    // leafCount is only added to, so callers start it at 0. A bag has five leaves of its own.
    for (int i = 0; i < 5; ++i, ++leafCount)
        bag->AddChild(*MakeTriangle());
    // Four bags on each further level: 0 levels give 5 leaves, 3 levels give 85 bags with 425
    // leaves, and 5 levels give 1365 bags with 6825.
    for (int i = 0; levels > 0 && i < 4; ++i)
        bag->AddChild(*MakeScene(levels - 1, leafCount));
    return bag;
}

int CountFaces(const QRTFrameData& frame)
{
    int count = 0;
    for (const QRTViewpoint* viewpoint : frame.GetMainViewpointList())
        for (const QRTPooledDisplayList* displayList : viewpoint->GetFilledDisplayList())
            for (int i = 0; i < displayList->GetNbElem(QRTSolids); ++i)
                count += *displayList->GetTypes(QRTSolids, i) == QRTDrawFace3D;
    return count;
}

} // namespace

/// Threads share the scene: what one of them records no other one does.
TEST(Culling, RecordsEachLeafOnceOnAnyNumberOfThreads)
{
    int leafCount = 0;
    QRT3DBagRep* const scene = MakeScene(5, leafCount);
    const auto camera = QRTMake<QRT3DViewpoint>(QRTMathPointf(0, 0, 50), QRTMathDirectionf(0, 0, -1),
                                                QRTMathDirectionf(0, 1, 0), 1.f, 100.f, QRTPerspectiveProjection, 50.f);
    camera->AddRep(scene);
    // Without threads, with one, with a few and with more than most machines have cores: the scene
    // and the camera stay the same, so only the sharing of the work differs.
    for (const int threads : {0, 1, 3, 40}) {
        Support support(threads);
        QRTPassCullingMT culling(&support, "");
        // Several frames go through one pass object, so that anything it carries over from the
        // frame before would spoil the count.
        for (int frameCount = 0; frameCount < 3; ++frameCount) {
            list<QRTViewpoint> viewpoints;
            viewpoints.Append(camera.Get());
            // Each round needs an empty frame, while the display lists hang on the viewpoint that
            // all rounds share.
            const auto frame = QRTMake<QRTFrameData>();
            frame->SetMainViewpointList(viewpoints);
            culling.Run(frame.Get());
            EXPECT_EQ(CountFaces(*frame), leafCount) << threads;
        }
    }
    scene->Destroy();
}

/// Below a bag that asks for them, whoever comes there first, and not again in the next frames.
TEST(Culling, BringsTextureCoordinatesUpToDateOnce)
{
    struct Leaf : QRT3DCustomRep
    {
        // Without bounds in view, culling could leave the leaf out and its texture coordinates
        // would never be asked for.
        Leaf() { SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 2, 0)); }
        void UpdateTextureCoordinates(QRTMappingOperator*) override { ++updated; }
        // A plain int will do: one thread at most should come to a leaf in a frame, and the test
        // reads it after Run.
        int updated = 0;
    };
    constexpr int Count = 12;
    auto* const material = new QRTGraphicMaterial;
    material->SetTextureImage(new QRTTexturePixelImage(2, 2, QRTPixelsRGB));
    material->SetMappingOperator(new QRTMappingOperator);
    // Keeps the material alive over the three rounds, each of which destroys a bag that uses it.
    material->AddReference();
    for (const int threads : {0, 1, 3}) {
        const auto camera =
            QRTMake<QRT3DViewpoint>(QRTMathPointf(0, 0, 50), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0),
                                    1.f, 100.f, QRTPerspectiveProjection, 50.f);
        auto* const scene = new QRT3DBagRep;
        std::vector<Leaf*> leaves;
        for (int i = 0; i < Count; ++i)
            scene->AddChild(*leaves.emplace_back(new Leaf));
        scene->SetGraphicMaterial(material);
        // The leaves have no material of their own, so they take the texture and its mapping from
        // the bag.
        scene->SetMaterialInheritance(1);
        camera->AddRep(scene);
        Support support(threads);
        support.SetViewMode(QRTViewMode::Materials, 1);
        QRTPassCullingMT culling(&support, "");
        // The first frame updates the leaves and the second doesn't. Before the third the bag is
        // marked as out of date, which brings them to 2, and the fourth leaves them there.
        for (const int expected : {1, 1, 2, 2}) {
            // True only before the third frame: in the first two 1 is expected, and by the fourth
            // the leaf has reached 2.
            if (expected == 2 && leaves[0]->updated == 1)
                scene->SetIsValidTC(0);
            list<QRTViewpoint> viewpoints;
            viewpoints.Append(camera.Get());
            const auto frame = QRTMake<QRTFrameData>();
            frame->SetMainViewpointList(viewpoints);
            culling.Run(frame.Get());
            EXPECT_EQ(std::ranges::count(leaves, expected, &Leaf::updated), Count) << threads;
        }
        scene->Destroy();
    }
    material->SubReference();
    material->Destroy();
}

/// … and those of a part whose material, or what lays its texture, is another one than before.
TEST(Culling, LaysTexturesAnewWhereTheirMappingChanged)
{
    struct Part : QRT3DCustomRep
    {
        Part() { SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 2, 0)); }
        // Keeps the operator instead of a count, so a case can tell which material was used. Null
        // means that nothing was laid.
        void UpdateTextureCoordinates(QRTMappingOperator* mapping) override { laidBy = mapping; }
        bool GetLeafContent(QRTLeafContent&) const override { return false; } // frames visit it, as bodies in edit mode
        const QRTMappingOperator* laidBy = nullptr;
    };
    auto* const part = new Part;
    const auto camera = QRTMake<QRT3DViewpoint>(QRTMathPointf(0, 0, 50), QRTMathDirectionf(0, 0, -1),
                                                QRTMathDirectionf(0, 1, 0), 1.f, 100.f, QRTPerspectiveProjection, 50.f);
    Support support(0);
    support.SetViewMode(QRTViewMode::Materials, 1);
    QRTPassCullingMT culling(&support, "");
    auto* const plain = new QRTGraphicMaterial;
    auto* const textured = new QRTGraphicMaterial;
    auto* const first = new QRTMappingOperator;
    auto* const second = new QRTMappingOperator;
    auto* const ofBag = new QRTGraphicMaterial;
    auto* const ofOtherBag = new QRTGraphicMaterial;
    auto* const texture = new QRTTexturePixelImage(2, 2, QRTPixelsRGB);
    // The cases take materials and mappings away from their users and give them back later. These
    // references keep them alive meanwhile.
    for (QRTGraphicMaterial* const material : {plain, textured, ofBag, ofOtherBag})
        material->AddReference();
    for (QRTMappingOperator* const mapping : {first, second})
        mapping->AddReference();
    // Each bag gets the same texture but another mapping, second for bag and first for otherBag,
    // so laidBy tells whose material reached the part.
    const auto makeBag = [&](QRTGraphicMaterial& material, QRTMappingOperator& mapping) {
        material.SetTextureImage(texture);
        material.SetMappingOperator(&mapping);
        auto* const bag = new QRT3DBagRep;
        bag->SetGraphicMaterial(&material);
        bag->SetMaterialInheritance(1);
        camera->AddRep(bag);
        return bag;
    };
    QRT3DBagRep *const bag = makeBag(*ofBag, *second), *const otherBag = makeBag(*ofOtherBag, *first);
    // Has no material, so a part in it gets one from itself, from the view or not at all.
    auto* const plainBag = new QRT3DBagRep;
    camera->AddRep(plainBag);
    bag->AddChild(*part);
    // With this value the part's own material goes before that of its bag. Once it has none, the
    // bag's takes over.
    part->SetMaterialInheritance(2);

    // The cases build on one another: each changes what the one before has left, so their order
    // matters and none can be taken out alone. A null laidBy means that the frame must not lay the
    // texture again, be it that nothing changed, that only the colour did, or that there is no
    // texture.
    const struct
    {
        const char* what;
        std::function<void()> change;
        const QRTMappingOperator* laidBy;
    } cases[] = {
        {"a plain material", [&] { part->SetGraphicMaterial(plain); }, nullptr},
        {"one that has no texture yet",
         [&] {
             // A mapping without a texture has nothing to lay. The next case adds the texture to
             // the same material, and only then is first expected.
             textured->SetMappingOperator(first);
             part->SetGraphicMaterial(textured);
         },
         nullptr},
        {"its texture", [&] { textured->SetTextureImage(texture); }, first},
        {"nothing new", [] {}, nullptr},
        {"another mapping", [&] { textured->SetMappingOperator(second); }, second},
        {"a mapping that changed", [&] { second->SendMaterialNotification(QRTMappingChanged); }, second},
        {"another colour", [&] { textured->SetColor(QRTDiffuseColor, 1, 0, 0); }, nullptr},
        {"the plain material for a while", [&] { part->SetGraphicMaterial(plain); }, nullptr},
        {"the textured one again, which still lies there", [&] { part->SetGraphicMaterial(textured); }, nullptr},
        {"that of its bag", [&] { part->SetGraphicMaterial(nullptr); }, second},
        {"that of another bag",
         [&] {
             // Moves from a bag that lays with second to one that lays with first, although no
             // material changed.
             bag->RemoveChild(*part);
             otherBag->AddChild(*part);
         },
         first},
        {"that of the former bag, where it comes before it leaves",
         [&] {
             // For a moment the part has two parents. Leaving the other bag afterwards must not
             // undo what it got from this one.
             bag->AddChild(*part);
             otherBag->RemoveChild(*part);
         },
         second},
        {"none in a plain bag",
         [&] {
             bag->RemoveChild(*part);
             plainBag->AddChild(*part);
         },
         nullptr},
        {"that of a bag where it comes before it leaves the plain one",
         [&] {
             // The other way round: the parent it leaves last has no material, and that must not
             // count as the part having none.
             otherBag->AddChild(*part);
             plainBag->RemoveChild(*part);
         },
         first},
        {"none once more",
         [&] {
             // Back in the plain bag, the part has no material of its own or from a parent. The
             // cases after this one need that, since the material of the view is only seen then.
             otherBag->RemoveChild(*part);
             plainBag->AddChild(*part);
         },
         nullptr},
        {"that of the view", [&] { support.SetGraphicMaterial(ofBag); }, second},
        {"another one of the view", [&] { support.SetGraphicMaterial(ofOtherBag); }, first},
        {"another mapping of the view's", [&] { ofOtherBag->SetMappingOperator(second); }, second},
        {"nothing new in the view", [] {}, nullptr},
    };
    camera->SetMain3DViewpoint(1);
    // InitAlgoData fills the frame from the viewpoints of the support, so the camera has to be
    // added there instead of to the frame.
    support.AddViewpoint(camera.Get(), 1);
    for (const auto& [what, change, laidBy] : cases) {
        change();
        // Cleared after the change and before the frame, so that only what culling does is seen.
        part->laidBy = nullptr;
        const auto frame = QRTMake<QRTFrameData>();
        support.InitAlgoData(frame.Get());
        culling.Run(frame.Get());
        EXPECT_EQ(part->laidBy, laidBy) << what;
    }
    // The view lets go of the camera before the bags that hang in it are destroyed.
    support.RemoveViewpoint(camera.Get());
    for (QRT3DBagRep* const each : {bag, otherBag, plainBag})
        each->Destroy();
    // Materials go before the mappings they refer to. Each reference taken above is given back
    // before its object is destroyed.
    for (QRTGraphicMaterial* const material : {plain, textured, ofBag, ofOtherBag}) {
        material->SubReference();
        material->Destroy();
    }
    for (QRTMappingOperator* const mapping : {first, second}) {
        mapping->SubReference();
        mapping->Destroy();
    }
}

/// Who looks for faults of shadows sees where the light shines.
static const SecondProcess lamplighter("lamplighter", [] {
    // The plus sign turns the lambda into a plain function pointer, which the cast to void* below
    // needs.
    const auto answer = +[](std::int32_t) -> std::uint16_t { return 1; };
    // Has to be set before the support is made and shadows are switched on, so that the question
    // whether shadows are possible is answered with 1.
    QRTSetEntryPoint(QRTInternal::QRTDriverLibraryName(), "Driver_GetShadowMappingAbilityFlag",
                     reinterpret_cast<void*>(answer));
    const auto camera = QRTMake<QRT3DViewpoint>(QRTMathPointf(0, 0, 50), QRTMathDirectionf(0, 0, -1),
                                                QRTMathDirectionf(0, 1, 0), 1.f, 100.f, QRTPerspectiveProjection, 50.f);
    camera->SetMain3DViewpoint(1);
    int leafCount = 0;
    QRT3DBagRep* const scene = MakeScene(0, leafCount);
    camera->AddRep(scene);
    Support support(0);
    support.SetShadowOnFlag(1);
    const auto shadow = QRTMake<QRTDataShadowMapping>(nullptr);
    shadow->CreateShadowMappingDebugRep();
    // One triangle stands for the frustum of a light. With the five leaves of the scene, six faces
    // are expected.
    shadow->GetShadowMappingDebugRep()->AddChild(*MakeTriangle());

    const auto frame = QRTMake<QRTFrameData>();
    list<QRTViewpoint> viewpoints;
    viewpoints.Append(camera.Get());
    frame->SetMainViewpointList(viewpoints);
    // Culling finds the representation of the light through the shadow data of the frame, since it
    // isn't in the scene.
    frame->AddShadowData(shadow.Get());
    QRTPassCulling(&support, "").Run(frame.Get());
    EXPECT_EQ(CountFaces(*frame), leafCount + 1);
    QRTPassDrawing(&support, "").Run(frame.Get());
    // It is hung up for one frame only. If it still had a parent after drawing, it would stay in
    // view and be added again in the next frame.
    EXPECT_EQ(shadow->GetShadowMappingDebugRep()->GetNbParents(), 0);
    scene->Destroy();
});
TEST(Culling, ShowsTheFrustumsOfLightsWhenAsked)
{
    Sandbox sandbox;
    // The setting has to be there before the second process starts. The triangle of the light is
    // only counted because of it.
    sandbox.Set("QRT_TRACES", "VisuShadowMapping");
    EXPECT_EQ(lamplighter.Run(), 0);
}

TEST(Culling, SkipsMissingViewpoints)
{
    int leafCount = 0;
    QRT3DBagRep* const scene = MakeScene(0, leafCount);
    const auto camera = QRTMake<QRT3DViewpoint>();
    camera->AddRep(scene);
    for (const int threads : {0, 3}) {
        Support support(threads);
        list<QRTViewpoint> viewpoints;
        // The empty entry comes first, so stopping at it would also lose the camera behind it.
        viewpoints.Append(nullptr);
        viewpoints.Append(camera.Get());
        list<QRTViewpoint> shown = support.Culling(viewpoints);
        // The result leaves the empty entry out, whereas the list that was passed in still has it
        // for the calls below.
        EXPECT_EQ(shown.Size(), 1);
        EXPECT_FALSE(camera->GetFilledDisplayList().IsEmpty());

        const std::unique_ptr<QRTCullingRender> render(support.CreateCullingRender());
        render->Draw(viewpoints, 0, 0);
        render->DrawFurtive(viewpoints, 0, 0);
        render->DrawDialog(viewpoints, 0, 0);
        // Empties the display lists, so the next round, with threads, can't pass on what this one
        // has recorded.
        support.ResetDL(viewpoints);
        EXPECT_TRUE(camera->GetFilledDisplayList().IsEmpty());
    }
    scene->Destroy();
}

/// One frame is drawn while the next one is culled, and between the two the scene changes.
TEST(Culling, StandsChangesBetweenTheStepsOfAFrame)
{
    int leafCount = 0;
    // Three levels give 425 leaves, enough for culling to take a while.
    QRT3DBagRep* const scene = MakeScene(3, leafCount);
    auto* const camera = new QRT3DViewpoint;
    camera->SetMain3DViewpoint(1);
    camera->AddRep(scene);
    const auto window = QRTMake<PlainWindow>();
    window->AddViewpoint(camera, 1);
    window->Create(nullptr);
    QRTVisualizationScheduler& scheduler = *QRTVisualizationScheduler::GetInstance();
    for (int i = 0; i < 300; ++i) {
        // Steps of a tenth of a radian lead the camera nearly five times round the origin at a
        // distance of 50. It looks back at the centre all the time: at angle 0 it stands at (0, 0,
        // 50) and looks along (0, 0, -1).
        const float angle = static_cast<float>(i) / 10;
        camera->Set(QRTMathPointf(50 * std::sin(angle), 0, 50 * std::cos(angle)),
                    QRTMathDirectionf(-std::sin(angle), 0, -std::cos(angle)), QRTMathDirectionf(0, 1, 0));
        // The part goes for good although the frame before may have recorded it. A new triangle
        // takes its place, so the root keeps nine children.
        QRTRep& part = *(*scene->GetChildren())[0];
        scene->RemoveChild(part);
        part.Destroy();
        scene->AddChild(*MakeTriangle());
        scheduler.DrawRequest(window.Get());
        // There is nothing to compare: the test passes when all 300 frames get through without
        // touching what was destroyed.
        scheduler.DoDrawJob();
    }
    scene->Destroy();
}

/// A highlighted part that has gone isn't looked for again in every frame.
TEST(Culling, AsksForLostPathsAnew)
{
    class Element : public QRTVizBasePathElementRep
    {
    public:
        using QRTVizBasePathElementRep::QRTVizBasePathElementRep;
        // Counts the question and reports success without mending the path, so the path stays
        // lost.
        HRESULT UpdateRepPath() override { return ++asked, S_OK; }
        int asked = 0;
    };
    auto* const camera = new QRT3DViewpoint;
    QRT3DRep* const part = MakeTriangle();
    const auto path = QRTMake<QRTRepPath>(camera);
    path->AddRep(*part);
    auto* const element = new Element(path.Get(), 0);
    // The element refers to the part through the path alone. The part itself is never added to the
    // camera.
    camera->AddFurtiveRep(element);
    Support support(0);
    support.AddViewpoint(camera, 1);
    const auto frame = QRTMake<QRTFrameData>();
    support.InitAlgoData(frame.Get());
    // A path whose parts all live gives no reason to ask.
    EXPECT_EQ(element->asked, 0);
    // Breaks the path, so the next InitAlgoData has to ask once.
    part->Destroy();
    support.InitAlgoData(frame.Get());
    EXPECT_EQ(element->asked, 1);
    element->Destroy();
}
