// What stands in scene files: reps of every class, what several of them share, and what damaged files do.

#include "clipping/QRTVisLayerFilter.h"
#include "files/QRTVRXSetting.h"
#include "files/SceneProtocols.h"
#include "looks/QRTGraphicMaterial.h"
#include "primitives2d/QRT2DMarkerGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DPolylineGP.h"
#include "reps2d/QRT2DAnnotationTextRep.h"
#include "reps2d/QRT2DArcCircleRep.h"
#include "reps2d/QRT2DArrowSymbolRep.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/QRT2DCustomRep.h"
#include "reps2d/QRT2DLineRep.h"
#include "reps2d/QRT2DPerforatedPolygonRep.h"
#include "reps2d/QRT2DPointRep.h"
#include "reps2d/QRT2DPolygonRep.h"
#include "reps2d/QRT2DScissorBagRep.h"
#include "reps2d/QRT2DTo3DRep.h"
#include "reps3d/QRT3DArcCircleRep.h"
#include "reps3d/QRT3DAxisRep.h"
#include "reps3d/QRT3DAxisSystemRep.h"
#include "reps3d/QRT3DBagRepWithToleranceScale.h"
#include "reps3d/QRT3DCloudOfPointsRep.h"
#include "reps3d/QRT3DCuboidRep.h"
#include "reps3d/QRT3DCurveRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DFilterBagRepWithToleranceScale.h"
#include "reps3d/QRT3DLineRep.h"
#include "reps3d/QRT3DLodRep.h"
#include "reps3d/QRT3DPlanRep.h"
#include "reps3d/QRT3DPointRep.h"
#include "reps3d/QRT3DSemanticBagRep.h"
#include "reps3d/QRTMonoWireRep.h"
#include "reps3d/QRTVizVoxelRep.h"
#include "streams/QRTStreamer.h"
#include "system/QRTLibraries.h"
#include "tessellation/Cylinder.h"
#include "tessellation/QRTVizSurfacicRepProxy.h"

#include <gmock/gmock.h>

#include <memory>
#include <random>
#include <string>

namespace {

struct DestroyRep
{
    void operator()(QRTRep* rep) const { rep->Destroy(); }
};
using OwnRep = std::unique_ptr<QRTRep, DestroyRep>;

struct SceneCodec : testing::Test
{
    static void SetUpTestSuite() { ASSERT_TRUE(QRTGetEntryPoint("QRTVisDmuStream").library); }

    static std::string Write(QRTRep& rep, int setting = QRTVRXSetting::Usual)
    {
        QRTStreamer streamer;
        const QRTVRXSetting flags(setting);
        auto* const codec = static_cast<QRTProtocolDmuStream*>(
            QRTVizBaseCodeExtension::GetExt(QRTProtocolDmuStream::ClassID(), static_cast<QRTBaseUnknown*>(&rep)));
        if (!codec)
            return {};
        EXPECT_EQ(codec->Stream(streamer, &flags, 1), S_OK);
        codec->Release();
        return {streamer.GetBuffer(), streamer.GetLength()};
    }
    static OwnRep Read(std::string bytes, bool* isDamaged = nullptr)
    {
        QRTStreamer streamer(bytes.data(), static_cast<int>(bytes.size()));
        char* name = nullptr;
        streamer.ReadClassName(name);
        auto* const codec = static_cast<QRTProtocolDmuStream*>(
            QRTVizBaseCodeExtension::GetExt(QRTProtocolDmuStream::ClassID(), const_cast<const char*>(name)));
        delete[] name;
        if (isDamaged)
            *isDamaged = true;
        if (!codec)
            return nullptr;
        void* read = nullptr;
        codec->UnStream(streamer, read);
        codec->Release();
        if (isDamaged)
            *isDamaged = streamer.IsCorrupted();
        else
            EXPECT_FALSE(streamer.IsCorrupted());
        return OwnRep(static_cast<QRTRep*>(read));
    }
};

QRT3DBagRep* MakeBag(std::initializer_list<QRTRep*> children)
{
    auto* const bag = QRT3DBagRep::CreateRep();
    for (QRTRep* const child : children)
        bag->AddChild(*child);
    return bag;
}

QRT3DBagRep* MakeEverything3D()
{
    const QRTMathPointf a{0, 0, 0}, b{10, 20, 30};
    QRT4x4Matrix place(QRTMathVectorf{1, 2, 3});
    float points[] = {0, 0, 0, 1, 0, 0, 1, 1, 0, 5, 5, 5};

    auto* const lod = QRT3DLodRep::CreateRep();
    lod->AddLod(QRT3DLineRep::CreateRep(a, b), 0.1f);
    lod->AddLod(MakeBag({QRT3DPointRep::CreateRep(b, QRTSymbolType{})}), 5);
    auto* const curve = QRT3DCurveRep::CreateRep();
    curve->AddWireframeLOD(0, new QRT3DPolylineGP(points, 4, 1), 0.5f);
    auto* const wire = QRTMonoWireRep::CreateRep();
    wire->AddGeomElt(QRTWireEdges, new QRT3DPolylineGP(points, 3, 1), new QRTGraphicAttributeSet);
    auto* const filtered = QRT3DFilterBagRepWithToleranceScale::CreateRep();
    unsigned char shown[1024] = {};
    shown[7] = 1;
    auto* const filter = QRTVisLayerFilter::Create(shown, QRTLayersMerge);
    filtered->AddFilter(filter);
    filter->Release();
    filtered->SetToleranceScale(4);
    auto* const scaled = QRT3DBagRepWithToleranceScale::CreateRep();
    scaled->SetToleranceScale(0.25f);
    scaled->AddChild(*QRT3DPlanRep::CreateRep(a, {1, 0, 0}, {0, 1, 0}, 3));
    auto* const custom = QRT3DCustomRep::CreateRep(new QRT3DMarkerGP, {});
    custom->SetLayerNumber(12);
    custom->SetGeometricModelId(4711);
    auto* const proxy = QRTVizSurfacicRepProxy::CreateRep();
    auto* const source = MakeCylinder(12, false);
    proxy->BuildFrom(source, 1);
    source->Destroy();

    auto* const root = new _QRTVizVoxelLevel{.count = 1, .masks = new std::uint8_t[1]{0x81}};
    QRTVizPtrList<_QRTVizVoxelLevel> levels;
    levels.Append(root);

    QRT3DBagRep* const all = MakeBag({
        new QRTVizVoxelRep(a, 8, levels),
        lod,
        curve,
        wire,
        filtered,
        scaled,
        custom,
        proxy,
        MakeCylinder(16, false),
        QRT3DAxisRep::CreateRep(place, 10, 2),
        new QRT3DCylinderRep(a, b, 3),
        QRT3DArcEllipseRep::CreateRep(a, {0, 0, 1}, 5, 3, {1, 0, 0}, 0, 2, 0),
        QRT3DArcCircleRep::CreateRep(a, {0, 0, 1}, 5, {1, 0, 0}, 0, 2, 0),
        QRT3DAxisSystemRep::CreateRep(a, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}),
        QRT3DAxisSystemRep::CreateRep(a, {1, 0, 0}, {0, 1, 0}),
        QRT3DSemanticBagRep::CreateRep(QRT3DSemanticBagRep::Planes),
    });
    all->SetMatrix(place);
    all->SetColorRGBA(10, 20, 30, 255);
    all->SetInheritanceMode(4);
    return all;
}

QRT2DBagRep* MakeEverything2D()
{
    const float centre[] = {1, 2}, points[] = {0, 0, 10, 0, 10, 10, 0, 10, 2, 2, 8, 2, 5, 8};
    const int sizes[] = {4, 3};
    auto* const all = new QRT2DBagRep;
    auto* const scissor = new QRT2DScissorBagRep(4, points, 1);
    scissor->ActivateScissor(1);
    for (QRTRep* const child : std::initializer_list<QRTRep*>{
             scissor, new QRT2DPointRep({3, 4}, QRTSymbolType{}), new QRT2DLineRep({0, 0}, {5, 5}),
             new QRT2DArcCircleRep(centre, 5, 0, 2, 0, 0), new QRT2DArcEllipseRep(centre, 5, 3, 0, 2, 1, 0, 0),
             new QRT2DPolygonRep(points, 4, 1), new QRT2DPerforatedPolygonRep(2, sizes, points, 2),
             new QRT2DArrowSymbolRep(centre, points + 2, 4, 0.5f, QRTSymbolType{}, 0),
             new QRT2DCustomRep(new QRT2DMarkerGP, {})})
        all->AddChild(*child);
    all->SetMatrix(QRT3x3Matrix(QRTMathVector2Df{3, 4}));
    return all;
}

std::string Describe(QRTRep& rep)
{
    std::string text = rep.IsA();
    if (const auto* const children = rep.GetChildren()) {
        text += '(';
        for (QRTRep* const child : *children)
            text += Describe(*child) + ' ';
        text += ')';
    }
    return text;
}

TEST_F(SceneCodec, BringsEveryRepBackAsItWas)
{
    const OwnRep sheet(MakeEverything2D());
    auto* const drawing = MakeEverything2D();
    const OwnRep scene(MakeEverything3D());
    scene->AddChild(*QRT2DTo3DRep::CreateRep(drawing, {1, 2, 3}, {1, 0, 0}, {0, 1, 0}, QRT2DTo3DRep::FacesViewer));
    for (QRTRep* const rep : {sheet.get(), scene.get()}) {
        const std::string bytes = Write(*rep);
        ASSERT_FALSE(bytes.empty());
        const OwnRep read = Read(bytes);
        ASSERT_TRUE(read);
        EXPECT_EQ(Describe(*read), Describe(*rep));
        EXPECT_EQ(Write(*read), bytes);
    }
    const OwnRep read = Read(Write(*scene));
    auto& bag = static_cast<QRT3DBagRep&>(*read);
    const auto& sphere = bag.GetBoundingElement();
    const auto& original = static_cast<QRT3DBagRep&>(*scene).GetBoundingElement();
    EXPECT_NEAR(sphere.GetRadius(), original.GetRadius(), 1e-4f);
    auto& body = static_cast<QRTSurfacicRep&>(*(*bag.GetChildren())[8]);
    EXPECT_EQ(body.GeomNumberOfFaces(), 3);
    EXPECT_EQ(body.GeomNumberOfEdges(), 2);
    EXPECT_EQ(body.GeomFace(0)->GetVertexBuffer(), body.GetVertexBuffer());
    EXPECT_EQ(body.GeomEdge(1)->GetSize(), 17);
}

TEST_F(SceneCodec, KeepsWhatIsShared)
{
    auto* const shape = MakeCylinder(64, false);
    auto* const material = new QRTGraphicMaterial; // ends with its last rep
    material->SetColor(QRTDiffuseColor, 0.25f, 0.5f, 0.75f);
    const OwnRep scene(MakeBag({}));
    for (int i = 0; i < 50; ++i) {
        auto* const placed = MakeBag({shape});
        placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(static_cast<float>(i), 0, 0)));
        placed->SetGraphicMaterial(material);
        scene->AddChild(*placed);
    }
    const std::string bytes = Write(*scene);
    EXPECT_LT(bytes.size(), 20'000u);
    const OwnRep read = Read(bytes);
    const auto& children = *read->GetChildren();
    ASSERT_EQ(children.Size(), 50);
    EXPECT_EQ((*children[0]->GetChildren())[0], (*children[49]->GetChildren())[0]);
    EXPECT_EQ((*children[0]->GetChildren())[0]->GetNbParents(), 50);
    QRTGraphicMaterial* const readMaterial = children[0]->GetGraphicMaterial();
    ASSERT_TRUE(readMaterial);
    EXPECT_EQ(readMaterial, children[49]->GetGraphicMaterial());
    EXPECT_EQ(readMaterial->GetReferenceNumber(), 50);
    float red, green, blue;
    readMaterial->GetColor(QRTDiffuseColor, red, green, blue);
    EXPECT_FLOAT_EQ(green, 0.5f);
}

TEST_F(SceneCodec, ReplacesWhatHasNoRecord)
{
    float points[] = {0, 0, 0, 1, 1, 1};
    const OwnRep scene(MakeBag({QRT3DCuboidRep::CreateRep({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 3),
                                QRT3DCloudOfPointsRep::CreateRep(points, 2, QRTSymbolType{})}));
    const OwnRep read = Read(Write(*scene));
    EXPECT_EQ(Describe(*read), "QRT3DBagRep(QRT3DCustomRep QRT3DCustomRep )");
    EXPECT_EQ(static_cast<QRT3DCustomRep*>((*read->GetChildren())[0])->GetGPSize(), 6);
}

TEST_F(SceneCodec, LeavesOutWhatTheSettingSays)
{
    auto* const hidden = QRT3DPointRep::CreateRep({1, 1, 1}, QRTSymbolType{});
    hidden->SetShowMode(1, 0);
    auto* const lod = QRT3DLodRep::CreateRep();
    lod->AddLod(QRT3DLineRep::CreateRep({0, 0, 0}, {1, 1, 1}), 1);
    const OwnRep scene(MakeBag({hidden, lod, QRT3DCustomRep::CreateRep(new QRT3DMarkerGP, {})}));
    const auto count = [&](int setting) { return Read(Write(*scene, setting))->GetChildren()->Size(); };
    EXPECT_EQ(count(QRTVRXSetting::Usual), 2);
    EXPECT_EQ(count(QRTVRXSetting::ShowAndNoShow), 3);
    EXPECT_EQ(count(QRTVRXSetting::NoLods), 1);
    EXPECT_EQ(count(QRTVRXSetting::No3DCustomRep | QRTVRXSetting::NoLods), 0);
}

TEST_F(SceneCodec, BearsDamage)
{
    const OwnRep scene(MakeEverything3D());
    scene->AddChild(*QRT2DTo3DRep::CreateRep(MakeEverything2D(), {1, 2, 3}, {1, 0, 0}, {0, 1, 0}, 1));
    const std::string whole = Write(*scene);
    std::mt19937 random(42);
    for (int i = 0; i < 3000; ++i) {
        std::string bytes = whole;
        if (i % 4 == 0)
            bytes.resize(1 + random() % (whole.size() - 1));
        else
            for (unsigned k = 0; k <= random() % 4; ++k)
                bytes[1 + random() % (bytes.size() - 1)] = static_cast<char>(random());
        bool isDamaged = false;
        const OwnRep read = Read(bytes, &isDamaged);
        EXPECT_TRUE(isDamaged || i % 4 != 0);
        if (read)
            static_cast<QRT3DBagRep&>(*read).GetBoundingElement();
    }
}

TEST_F(SceneCodec, RefusesScenesThatNoThreadCanWalk)
{
    auto* deep = MakeBag({});
    for (int i = 0; i < 1100; ++i)
        deep = MakeBag({deep});
    const OwnRep tower(deep);
    EXPECT_ANY_THROW(Write(*tower));

    // A kilobyte that stands for more parts than anybody can draw
    auto* shared = MakeBag({});
    for (int i = 0; i < 30; ++i)
        shared = MakeBag({MakeBag({shared}), MakeBag({shared})});
    const OwnRep bomb(shared);
    bool isDamaged = false;
    Read(Write(*bomb), &isDamaged);
    EXPECT_TRUE(isDamaged);
}

} // namespace
