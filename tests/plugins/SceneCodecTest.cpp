// What stands in scene files: reps of every class, what several of them share, and what damaged files do.

#include "Scenes.h"
#include "files/QRTVRXSetting.h"
#include "files/QRTVizUVRStreamOptions.h"
#include "files/SceneProtocols.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTMappingOperator.h"
#include "looks/ViewModes.h"
#include "primitives2d/QRT2DLineGeometryGP.h"
#include "primitives3d/compact/QRTViz3DLine.h"
#include "primitives3d/compact/QRTViz3DMarker.h"
#include "reps2d/QRT2DBagRepWithToleranceScale.h"
#include "reps3d/QRT3DCloudOfPointsRep.h"
#include "reps3d/QRT3DCuboidRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "streams/QRTStreamer.h"
#include "system/QRTLibraries.h"
#include "system/QRTRef.h"
#include "tessellation/QRTVizMonoWireRep.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <random>
#include <string>

namespace {

// Each test sends reps through Write and Read. Write finds the codec from the rep itself, Read
// from the class name that leads the bytes, so a root class needs both lookups to work. Both hand
// over plain strings, which lets a test measure, compare or alter the bytes in between.
struct SceneCodec : testing::Test
{
    static void SetUpTestSuite() { ASSERT_TRUE(QRTGetEntryPoint("QRTVisDmuStream").library); }

    // Takes an object or a class name, whichever GetExt is to be asked with. The downcast holds
    // because the extension is requested by the class ID of that very protocol. Without a codec
    // the result is empty, and both callers test for that before use.
    template <class ObjectOrName>
    static QRTRef<QRTProtocolDmuStream> FindCodec(ObjectOrName* of)
    {
        return QRTRef<QRTProtocolDmuStream>::Take(
            static_cast<QRTProtocolDmuStream*>(QRTVizBaseCodeExtension::GetExt(QRTProtocolDmuStream::ClassID(), of)));
    }
    // Returns an empty string when the rep's class has no codec, without failing the test here, so
    // callers that depend on a codec have to check.
    static std::string Write(QRTRep& rep, int setting = QRTVRXSetting::Usual, QRTVizUVRStreamOptions* options = nullptr)
    {
        QRTStreamer streamer;
        streamer.SetUVR(options);
        const QRTVRXSetting flags(setting);
        // The cast settles the template argument: GetExt is to be asked with an object, where Read
        // asks with a name.
        const auto codec = FindCodec(static_cast<QRTBaseUnknown*>(&rep));
        if (!codec)
            return {};
        EXPECT_EQ(codec->Stream(streamer, &flags, 1), S_OK);
        // Built from pointer and length, since records contain zero bytes that would end a C
        // string early.
        return {streamer.GetBuffer(), streamer.GetLength()};
    }
    // The bytes come by value because the streamer wants a writable buffer, which must live until
    // UnStream is done. A caller that passes isDamaged gets the verdict and judges it; without it,
    // corruption fails the test at once.
    static OwnRep Read(std::string bytes, bool* isDamaged = nullptr, QRTVizUVRStreamOptions* options = nullptr)
    {
        QRTStreamer streamer(bytes.data(), static_cast<int>(bytes.size()));
        streamer.SetUVR(options);
        char* name = nullptr;
        // The name has to be read first: it chooses the codec, which then goes on from where the
        // streamer stands. The array belongs to this function and is deleted once the lookup is
        // over.
        streamer.ReadClassName(name);
        const auto codec = FindCodec(const_cast<const char*>(name));
        delete[] name;
        // Preset, so that bytes whose class name leads to no codec count as damaged although
        // nothing was unstreamed.
        if (isDamaged)
            *isDamaged = true;
        if (!codec)
            return nullptr;
        void* read = nullptr;
        codec->UnStream(streamer, read);
        if (isDamaged)
            *isDamaged = streamer.IsCorrupted();
        else
            EXPECT_FALSE(streamer.IsCorrupted());
        // May be null, and may also hold a rep although the bytes were damaged. The caller owns it
        // either way.
        return OwnRep(static_cast<QRTRep*>(read));
    }
};

TEST_F(SceneCodec, BringsEveryRepBackAsItWas)
{
    const OwnRep sheet(MakeEverything2D());
    auto* const drawing = MakeEverything2D();
    const OwnRep scene(MakeEverything3D());
    // Added last, so that the child numbers 5 and 9 used below still count what MakeEverything3D
    // put in.
    scene->AddChild(*QRT2DTo3DRep::CreateRep(drawing, {1, 2, 3}, {1, 0, 0}, {0, 1, 0}, QRT2DTo3DRep::FacesViewer));
    for (QRTRep* const rep : {sheet.get(), scene.get()}) {
        const std::string bytes = Write(*rep);
        ASSERT_FALSE(bytes.empty());
        const OwnRep read = Read(bytes);
        ASSERT_TRUE(read);
        EXPECT_EQ(Describe(*read), Describe(*rep));
        // Writing the copy again must give the same bytes, which also catches differences that
        // Describe does not spell out.
        EXPECT_EQ(Write(*read), bytes);
    }
    const OwnRep read = Read(Write(*scene));
    auto& bag = static_cast<QRT3DBagRep&>(*read);
    const auto& sphere = bag.GetBoundingElement();
    const auto& original = static_cast<QRT3DBagRep&>(*scene).GetBoundingElement();
    EXPECT_NEAR(sphere.GetRadius(), original.GetRadius(), 1e-4f);
    // These casts are unchecked and rest on the order in which MakeEverything3D adds its children.
    // Whoever inserts one there has to adjust the numbers here.
    auto& body = static_cast<QRTSurfacicRep&>(*(*bag.GetChildren())[9]);
    const auto& filtered = static_cast<QRT3DFilterBagRep&>(*(*bag.GetChildren())[5]);
    for (const unsigned kind : {QRTVisFilter::Layer, QRTVisFilter::Clipping, QRTVisFilter::PolygonalScissor})
        EXPECT_EQ(filtered.GetFilterNumber(kind), 1) << kind;
    EXPECT_EQ(body.GeomNumberOfFaces(), 3);
    EXPECT_EQ(body.GeomNumberOfEdges(), 2);
    // The same pointer, not merely equal points: the face must come back on the buffer of its body
    // rather than with a copy.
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
        // Children 0 to 24 get the material, 25 to 49 none.
        if (i < 25)
            placed->SetGraphicMaterial(material);
        scene->AddChild(*placed);
    }
    const std::string bytes = Write(*scene);
    // That is 400 bytes for each of the 50 placements, with the one shape and the one material
    // included.
    EXPECT_LT(bytes.size(), 20'000u);
    const OwnRep read = Read(bytes);
    const auto& children = *read->GetChildren();
    ASSERT_EQ(children.Size(), 50);
    // First and last child must hold the same object, and its 50 parents show that no placement in
    // between got a copy.
    EXPECT_EQ((*children[0]->GetChildren())[0], (*children[49]->GetChildren())[0]);
    EXPECT_EQ((*children[0]->GetChildren())[0]->GetNbParents(), 50);
    QRTGraphicMaterial* const readMaterial = children[0]->GetGraphicMaterial();
    ASSERT_TRUE(readMaterial);
    EXPECT_EQ(readMaterial, children[24]->GetGraphicMaterial());
    // One reference for each of the 25 bags: reading must leave none of its own behind, or the
    // material would outlive the scene.
    EXPECT_EQ(readMaterial->GetReferenceNumber(), 25);
    QRTMathVectorf translation;
    static_cast<QRT3DBagRep*>(children[49])->GetMatrix()->GetTranslation(translation);
    EXPECT_EQ(translation, QRTMathVectorf(49, 0, 0));
    float red, green, blue;
    readMaterial->GetColor(QRTDiffuseColor, red, green, blue);
    EXPECT_FLOAT_EQ(green, 0.5f);
}

/// Files have no mapping: a view that shows what comes back lays no texture where there are coordinates.
TEST_F(SceneCodec, KeepsTheTextureOfAPartThatHasNoneInItsFirstPlace)
{
    auto* const shape = MakeCylinder(8, false);
    // The order matters: the shape is met first under the bag without a material, and only the
    // second place calls for texture coordinates.
    auto* const plain = MakeBag({shape});
    auto* const wooden = MakeBag({shape});
    auto* const wood = new QRTGraphicMaterial;
    const unsigned char pixels[2 * 2 * 3] = {200, 60};
    wood->SetTextureImage(new QRTTexturePixelImage(2, 2, QRTPixelsRGB, pixels));
    wood->SetMappingOperator(new QRTMappingOperator);
    wooden->SetGraphicMaterial(wood);
    wooden->SetMaterialInheritance(1);
    const OwnRep scene(MakeBag({plain, wooden})), read = Read(Write(*scene));
    const auto& body = static_cast<const QRTSurfacicRep&>(*(*(*read->GetChildren())[1]->GetChildren())[0]);
    // Still one body in both places, so the coordinates were not gained by splitting it into a
    // plain and a textured copy.
    EXPECT_EQ(body.GetNbParents(), 2);
    EXPECT_TRUE(body.GetVertexBuffer()->HasTextures());
}

/// A view with materials notes on each bag that the textures below have been laid.
TEST_F(SceneCodec, WritesAsLittleOnceASceneWasDrawn)
{
    QRTRep* const shape = QRT3DPointRep::CreateRep({0, 0, 0}, QRTSymbolType{});
    const OwnRep scene(MakeBag({}));
    for (int i = 0; i < 100; ++i) {
        auto* const placed = MakeBag({shape});
        placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(static_cast<float>(i), 0, 0)));
        scene->AddChild(*placed);
    }
    const std::size_t before = Write(*scene).size();
    // Marks 34 of the 100 bags. As neighbours differ, one value noted for the whole scene could
    // not bring this back.
    for (int i = 0; i < 100; i += 3)
        (*scene->GetChildren())[i]->SetIsValidTC(1);
    const std::string drawn = Write(*scene);
    // 17 bytes more for 34 marked bags, so there is not even one byte to spend on each.
    EXPECT_LE(drawn.size(), before + 4 * 4 + 1);
    const OwnRep read = Read(drawn);
    for (int i = 0; i < 100; ++i)
        EXPECT_EQ((*read->GetChildren())[i]->GetIsValidTC(), i % 3 == 0) << i;
}

TEST_F(SceneCodec, ReplacesWhatHasNoRecord)
{
    float points[] = {0, 0, 0, 1, 1, 1};
    constexpr int FacesAndEdges = 0x1FF;
    auto* const box = QRT3DCuboidRep::CreateRep(FacesAndEdges);
    box->Modify({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
    // A box has 6 faces and 12 edges: the first case expects parts for the faces alone, the second
    // for both, and the cloud becomes a single part.
    const struct
    {
        QRTRep* rep;
        int partCount;
    } cases[] = {{QRT3DCuboidRep::CreateRep({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 3), 6},
                 {box, 6 + 12},
                 {QRT3DCloudOfPointsRep::CreateRep(points, 2, QRTSymbolType{}), 1}};
    const OwnRep scene(MakeBag({}));
    // Each rep is written twice, first as the root of a file and then as a child, since the
    // replacement has to work in both places. From AddChild on the scene owns it.
    for (const auto& [rep, count] : cases) {
        const OwnRep alone = Read(Write(*rep));
        EXPECT_TRUE(alone && static_cast<QRT3DCustomRep&>(*alone).GetGPSize() == count) << count;
        scene->AddChild(*rep);
    }
    const OwnRep read = Read(Write(*scene));
    ASSERT_EQ(read->GetChildren()->Size(), 3);
    for (int i = 0; i < 3; ++i) {
        QRTRep* const rep = (*read->GetChildren())[i];
        EXPECT_STREQ(rep->IsA(), "QRT3DCustomRep") << i;
        EXPECT_EQ(static_cast<QRT3DCustomRep*>(rep)->GetGPSize(), cases[i].partCount) << i;
    }
}

TEST_F(SceneCodec, KeepsWiresThatCanBeRefinedAsOrdinaryOnes)
{
    float points[] = {0, 0, 0, 1, 1, 1};
    QRTGraphicAttributeSet ofLine, ofEnds;
    ofLine.SetColor(7);
    ofEnds.SetColor(9);
    auto* const wire = QRTVizMonoWireRep::CreateRep();
    wire->SetWireEdge(new QRTViz3DLine(points, 2, 1, 1, 0), ofLine);
    wire->SetWirePoints(new QRTViz3DMarker(points, 1, QRTSymbolCross, 1), nullptr, ofEnds);
    // Initialised from left to right: the scene owns the wire before it is written a second time,
    // now as a root.
    const OwnRep scene(MakeBag({wire})), read = Read(Write(*scene)), alone = Read(Write(*wire));
    for (QRTRep* const rep : {(*read->GetChildren())[0], alone.get()}) {
        const auto* const found = dynamic_cast<QRTMonoWireRep*>(rep);
        ASSERT_TRUE(found);
        EXPECT_EQ(found->GeomNumberOfElt(QRTWireFaces), 1);
        ASSERT_EQ(found->GeomNumberOfElt(QRTWireEdges), 1);
        EXPECT_EQ(found->GeomEltAttribut(QRTWireEdges, 0)->GetColor(), 7u);
        // What was set as the points of the wire is found under QRTWireFaces. Its colour 9,
        // against 7 for the edge, shows that the two attribute sets were not swapped.
        EXPECT_EQ(found->GeomEltAttribut(QRTWireFaces)->GetColor(), 9u);
    }
}

TEST_F(SceneCodec, KeepsHowExactlyDrawingsAreDrawn)
{
    // Two points, then a tangent of length 1 for each end: 0.6 and 0.8 give 0.36 + 0.64 = 1. The
    // tangents differ, so mixing up the ends would show.
    const float points[] = {0, 0, 5, 0}, tangents[] = {0, 1, 0.6f, 0.8f};
    auto* const fine = new QRT2DBagRepWithToleranceScale;
    fine->SetToleranceScale(0.25f);
    fine->AddChild(*new QRT2DCustomRep(new QRT2DLineGeometryGP(points, 2, tangents, 1, 1), {}));
    auto* const sheet = new QRT2DBagRep;
    sheet->AddChild(*fine);
    const OwnRep scene(sheet), read = Read(Write(*scene));
    auto* const found = dynamic_cast<QRT2DBagRepWithToleranceScale*>((*read->GetChildren())[0]);
    ASSERT_TRUE(found);
    float scale = 0;
    found->GetToleranceScale(scale);
    EXPECT_EQ(scale, 0.25f);
    const auto* const line =
        dynamic_cast<QRT2DLineGeometryGP*>(static_cast<QRT2DCustomRep&>(*(*found->GetChildren())[0]).GetGP(0));
    ASSERT_TRUE(line);
    QRTMathDirection2Df start, end;
    line->GetExtremityTangents(start, end);
    EXPECT_EQ(start.y, 1);
    EXPECT_EQ(end.x, 0.6f);
}

/// Those of its window: it hides the rest of its content.
TEST_F(SceneCodec, KeepsTheBoundsThatAFenceWasGiven)
{
    const float window[] = {0, 0, 2, 0, 2, 1, 0, 1};
    auto* const fence = new QRT2DScissorBagRep(4, window, 1);
    fence->AddChild(*new QRT2DLineRep({0, 0}, {50, 0}));
    fence->SetMatrix(QRT3x3Matrix(QRTMathVector2Df{-10, 0}));
    auto* const sheet = new QRT2DBagRep;
    sheet->AddChild(*fence);
    const OwnRep scene(sheet);
    // Writes and reads anew at each call, so it answers for the scene as it stands at that moment.
    const auto getRight = [&] {
        float left, right, bottom, top;
        const OwnRep read = Read(Write(*scene));
        static_cast<QRT2DBagRep&>(*read).GetShowBoundingElement().GetParameter(&left, &right, &bottom, &top);
        return right;
    };
    // The line ends at 50 and the matrix moves it by -10, which makes 40. The window, whose right
    // side is at 2, does not count until bounds are set.
    EXPECT_EQ(getRight(), 40) << "nobody gave it any";
    fence->SetBoundingElement({0, 2, 0, 1});
    // The bounds are taken as given: moved by the matrix, the right side would be at -8.
    EXPECT_EQ(getRight(), 2);
}

/// Bags tell those above of the first change alone: they have to know that they were measured.
TEST_F(SceneCodec, TellsFencesOfWhatIsAddedFarBelow)
{
    const float window[] = {0, 0, 300, 0, 300, 200, 0, 200};
    auto* const detail = new QRT2DScissorBagRep(4, window, 0);
    auto *const layer = new QRT2DBagRep, *const symbol = new QRT2DBagRep, *const sheet = new QRT2DBagRep;
    sheet->AddChild(*detail);
    detail->AddChild(*layer);
    layer->AddChild(*symbol);
    symbol->AddChild(*new QRT2DLineRep({20, 20}, {40, 40}));
    const OwnRep scene(sheet);
    // Called for its effect alone: the bags have to be measured before they are written.
    sheet->GetShowBoundingElement();
    const OwnRep read = Read(Write(*scene));
    const auto getFirst = [](QRTRep& bag) -> QRTRep& { return *(*bag.GetChildren())[0]; };
    QRTRep& fence = getFirst(*read);
    // Without this the last check would prove nothing, as a fence that came back invalid would
    // pass it unchanged.
    EXPECT_FALSE(fence.IsInvalid());
    // Goes into the symbol, two bags below the fence. The news has to climb through the layer, and
    // a bag that came back as not yet measured would keep it to itself.
    getFirst(getFirst(fence)).AddChild(*new QRT2DLineRep({240, 20}, {260, 40}));
    EXPECT_TRUE(fence.IsInvalid());
}

TEST_F(SceneCodec, StepsOverWhatLaterVersionsAdd)
{
    const OwnRep scene(MakeBag({MakeBag({QRT3DPointRep::CreateRep({1, 1, 1}, QRTSymbolType{})}),
                                QRT3DLineRep::CreateRep({0, 0, 0}, {1, 1, 1})}));
    const std::string bytes = Write(*scene);
    // Alters one byte of the first record that matches: place 1 is its class, place 2 its form.
    // Read gets no isDamaged, so an unknown record must also not count as corruption.
    const auto readWith = [&](char from, char to, std::size_t place) {
        std::string later = bytes;
        const std::size_t child = later.find(std::string{0, from, 1, 1}); // a record: its class, form and dimension
        later[child + place] = to;
        return Describe(*Read(later));
    };
    constexpr char LineClass = 104, BagClass = 98, Unknown = 60, LaterForm = 3;
    // An unknown leaf leaves an empty bag in its place, so the number and order of children stay.
    // An unknown record with children, as in the last case, still comes back as a bag that holds
    // them.
    EXPECT_EQ(readWith(LineClass, Unknown, 1), "QRT3DBagRep(QRT3DBagRep(QRT3DPointRep ) QRT3DBagRep() )");
    EXPECT_EQ(readWith(LineClass, LaterForm, 2), "QRT3DBagRep(QRT3DBagRep(QRT3DPointRep ) QRT3DBagRep() )");
    EXPECT_EQ(readWith(BagClass, Unknown, 1), "QRT3DBagRep(QRT3DBagRep(QRT3DPointRep ) QRT3DLineRep )");
}

TEST_F(SceneCodec, KeepsBodiesThatCanBeRefined)
{
    // The line behind the body shows that reading goes on at the right place after the body's
    // longer story.
    const OwnRep scene(MakeBag({MakeCylinder(32, true), QRT3DLineRep::CreateRep({0, 0, 0}, {1, 1, 1})}));
    QRTVizUVRStreamOptions options(QRTUVBodies);
    const OwnRep read = Read(Write(*scene, QRTVRXSetting::Usual, &options), nullptr, &options);
    EXPECT_EQ(Describe(*read), "QRT3DBagRep(QRTVizUV3DRep QRT3DLineRep )");
}

TEST_F(SceneCodec, LeavesOutWhatTheSettingSays)
{
    auto* const hidden = QRT3DPointRep::CreateRep({1, 1, 1}, QRTSymbolType{});
    hidden->SetShowMode(1, 0);
    auto* const lod = QRT3DLodRep::CreateRep();
    for (const float sag : {1.f, 2.f})
        lod->AddLod(QRT3DLineRep::CreateRep({0, 0, 0}, {1, 1, 1}), sag);
    const OwnRep scene(MakeBag({hidden, lod, QRT3DCustomRep::CreateRep(new QRT3DMarkerGP, {})}));
    const auto count = [&](int setting) { return Read(Write(*scene, setting))->GetChildren()->Size(); };
    // The hidden point is missing here and returns with ShowAndNoShow. With No3DCustomRep the
    // custom rep goes as well, which leaves the levels of detail alone.
    EXPECT_EQ(count(QRTVRXSetting::Usual), 2);
    EXPECT_EQ(count(QRTVRXSetting::ShowAndNoShow), 3);
    EXPECT_EQ(count(QRTVRXSetting::No3DCustomRep), 1);

    // Levels of detail go, the parts stay
    auto* const body = MakeCylinder(32, false);
    body->AddLOD(new QRT3DFaceGP(*body->GeomFace(0)), new QRTGraphicAttributeSet, 1);
    scene->AddChild(*body);
    // The first tuple is spelled out because the braced list takes its element type from it.
    for (const auto& [setting, lods, levels] :
         {std::tuple(QRTVRXSetting::Usual, 2, 1), {QRTVRXSetting::NoLods, 1, 0}}) {
        const OwnRep read = Read(Write(*scene, setting));
        // Three again, but not the same three: the hidden point is left out, so the lod rep is
        // child 0, the custom rep 1 and the body 2.
        ASSERT_EQ(read->GetChildren()->Size(), 3);
        EXPECT_EQ(static_cast<QRT3DLodRep*>((*read->GetChildren())[0])->NbLods(), lods);
        EXPECT_EQ(static_cast<QRTSurfacicRep*>((*read->GetChildren())[2])->NumberOfLODs(), levels);
    }

    const OwnRep solids(MakeBag({MakeCylinder(8, false), QRT3DLineRep::CreateRep({0, 0, 0}, {1, 1, 1}),
                                 QRT3DAxisSystemRep::CreateRep({0, 0, 0}, {1, 0, 0}, {0, 1, 0})}));
    const auto describe = [&](int setting) { return Describe(*Read(Write(*solids, setting))); };
    EXPECT_EQ(describe(QRTVRXSetting::Lineic), "QRT3DBagRep(QRT3DLineRep )");
    EXPECT_EQ(describe(QRTVRXSetting::Lineic | QRTVRXSetting::Axis), "QRT3DBagRep(QRT3DLineRep QRT3DAxisSystemRep )");
    // With no flag set the body itself stays and loses only its edges.
    const OwnRep bare = Read(Write(*solids, 0));
    EXPECT_EQ(static_cast<QRTSurfacicRep*>((*bare->GetChildren())[0])->GeomNumberOfEdges(), 0);
}

TEST_F(SceneCodec, BearsDamage)
{
    const OwnRep scene(MakeEverything3D());
    scene->AddChild(*QRT2DTo3DRep::CreateRep(MakeEverything2D(), {1, 2, 3}, {1, 0, 0}, {0, 1, 0}, 1));
    const std::string whole = Write(*scene);
    // A fixed seed, so that a failing round comes back in the next run.
    std::mt19937 random(42);
    for (int i = 0; i < 3000; ++i) {
        std::string bytes = whole;
        // Every fourth round cuts the file to between 1 byte and one less than the whole. The
        // others overwrite 1 to 4 bytes: the limit is drawn again at each step, and k = 0 always
        // passes. The first byte is never touched.
        if (i % 4 == 0)
            bytes.resize(1 + random() % (whole.size() - 1));
        else
            for (unsigned k = 0; k <= random() % 4; ++k)
                bytes[1 + random() % (bytes.size() - 1)] = static_cast<char>(random());
        bool isDamaged = false;
        const OwnRep read = Read(bytes, &isDamaged);
        // Only a cut must be noticed. An overwritten byte may give another valid value, such as a
        // different coordinate, which nobody can tell from the real one.
        EXPECT_TRUE(isDamaged || i % 4 != 0);
        // Whatever comes back has to bear being measured and then destroyed, even if damage was
        // reported.
        if (read)
            static_cast<QRT3DBagRep&>(*read).GetBoundingElement();
    }
}

TEST_F(SceneCodec, TakesUnknownViewModesForNone)
{
    const OwnRep rep(new QRT3DCylinderRep({0, 0, 0}, {0, 0, 1}, 1));
    std::string bytes = Write(*rep);
    static_cast<QRT3DRep&>(*rep).SetViewMode(QRTViewMode::Shading, 1, 0);
    const std::string shaded = Write(*rep);
    // With equal lengths, the first byte that differs is the one holding the view mode, and no
    // position has to be written down here.
    ASSERT_EQ(bytes.size(), shaded.size());
    const auto mode = std::ranges::mismatch(bytes, shaded).in1; // the upper five bits
    ASSERT_NE(mode, bytes.end());
    *mode = static_cast<char>(*mode | 0xF8);
    const OwnRep read = Read(bytes);
    ASSERT_TRUE(read);
    // Asks with all bits set, so any mode that slipped through would show. Read has already
    // checked that the file does not count as corrupted.
    EXPECT_EQ(static_cast<QRT3DRep&>(*read).ViewMode(~0, nullptr), 0);
}

TEST_F(SceneCodec, RefusesScenesThatNoThreadCanWalk)
{
    auto* deep = MakeBag({});
    for (int i = 0; i < 1100; ++i)
        deep = MakeBag({deep});
    const OwnRep tower(deep);
    // Depth is refused while writing, before there is a file.
    EXPECT_ANY_THROW(Write(*tower));

    // A kilobyte that stands for more parts than anybody can draw
    auto* shared = MakeBag({});
    // Each round adds three bags and doubles the ways down to the innermost one: 91 bags in all,
    // but 2^30 paths, over a billion. The nesting is only 61 deep, so the limit on depth does not
    // step in.
    for (int i = 0; i < 30; ++i)
        shared = MakeBag({MakeBag({shared}), MakeBag({shared})});
    const OwnRep bomb(shared);
    bool isDamaged = false;
    // Writing goes through, as shared bags are written once. It is the reader that has to refuse.
    Read(Write(*bomb), &isDamaged);
    EXPECT_TRUE(isDamaged);
}

} // namespace
