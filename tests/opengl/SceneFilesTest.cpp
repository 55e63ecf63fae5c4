/*
 * Writes scenes to a file, reads them back and compares pictures of both. SceneFromFile does the
 * writing and reading, either in full or lightly, where large bodies are first represented by
 * coarse proxies. Draw makes a picture of a scene without a window, while Viewer shows it in a web
 * viewer, whose application loop has to be turned for proxies to get finer by and by. Most light
 * tests look at a scene read in full and at its light twin in the same way, expect equal pictures,
 * and use FindLightForms to see which proxies are still in the scene.
 */
#include "Boxes.h"
#include "KeptPictures.h"
#include "Sandbox.h"
#include "plugins/Scenes.h"

#include "card/QRTDriver.h"
#include "clipping/QRTVisClippingFilter.h"
#include "command/QRTApplication.h"
#include "files/QRTReadVrx.h"
#include "files/QRTVRXAdhesion.h"
#include "files/QRTWriteVrx.h"
#include "foundation/SemanticLevel.h"
#include "frames/QRTVisualizationScheduler.h"
#include "images/QRTPixelImage.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTMappingOperator.h"
#include "looks/ViewModes.h"
#include "picking/QRTPickPath.h"
#include "picking/QRTPickPathList.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DArrowGP.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DFixedPlanGP.h"
#include "primitives3d/QRT3DImagePixelGP.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "reps2d/QRT2DSymbolRep.h"
#include "reps3d/QRT3DCloudOfPointsRep.h"
#include "reps3d/QRT3DCuboidRep.h"
#include "reps3d/QRT3DCurvedPipeRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "system/QRTRef.h"
#include "tessellation/QRTVRXRep.h"
#include "tessellation/QRTVizUV3DRep.h"
#include "viewers/QRTViz3DWebViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <vector>

// Scenes look the same before they are written and after they were read, at once or by and by.

namespace {

using Pixels = std::vector<unsigned char>;
constexpr int Size = 200;

// The image has to be Size by Size with three bytes a pixel.
Pixels GetPixels(QRTPixelImage& image)
{
    return {image.GetPixelsToRead(), image.GetPixelsToRead() + Size * Size * 3};
}

// Counts pixels, not bytes: one that differs in all three channels counts once. b must be at least
// as long as a.
int CountOthers(const Pixels& a, const Pixels& b)
{
    int count = 0;
    for (std::size_t i = 0; i < a.size(); i += 3)
        count += !std::equal(&a[i], &a[i] + 3, &b[i]);
    return count;
}

// Gives an empty result if there is no support or context. Nothing of the view or the support
// outlives the call, so the same scene can be drawn again in another mode.
Pixels Draw(QRTRep& scene, int viewMode)
{
    auto& rep = static_cast<QRT3DRep&>(scene);
    QRT3DViewpoint view;
    view.SetMain3DViewpoint(1);
    view.Set({60, -90, 50}, {-60, 90, -40}, {0, 0, 1});
    view.SetFocus(115);
    view.SetAngle(14);
    view.AddRep(&rep);
    list<QRTViewpoint> views;
    views.Append(&view);
    const auto image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
    QRTSupport like(Size, Size, nullptr);
    const auto support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
    if (!support || !support->SetContext())
        return {};
    // The form that the view itself would prescribe is switched off, so that viewMode alone
    // decides.
    support->SetViewMode(QRTViewMode::FormOfView, 0);
    support->SetViewMode(viewMode, 1);
    // The culling goes over the views before anything is drawn, and the drawing follows on a
    // cleared picture.
    std::unique_ptr<QRTCullingRender>(support->CreateCullingRender())->Draw(views, 0, 0);
    support->Clear();
    std::unique_ptr<QRTDrawRender>(support->CreateDrawingRender())->Draw(views, 0, 0);
    // What was prepared for these views is dropped while the context is still current.
    support->ResetDL(views);
    support->GrabPixelImage(0, 0, Size, Size, image.Get(), 0);
    support->UnsetContext();
    // The view ends with this function but the scene doesn't, so they are parted first.
    view.RemoveRep(&rep);
    return GetPixels(*image);
}

QRT3DCustomRep* MakeCustom(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& look = Boxes::edgeLook)
{
    auto* const rep = QRT3DCustomRep::CreateRep(primitive, look);
    // The bounds are set by hand: a sphere of 20 around the origin, where all of these primitives
    // are placed.
    rep->SetBoundingElement({{0, 0, 0}, 20, 0});
    return rep;
}

QRT3DRep* MakeCuboid()
{
    constexpr int SomeFacesAndAllEdges = 0x1C7;
    auto* const cuboid = QRT3DCuboidRep::CreateRep(SomeFacesAndAllEdges);
    // A corner and three edges: the opposite corner is (8, 4, 1).
    cuboid->Modify({-8, -8, -8}, {16, 0, 0}, {0, 12, 0}, {0, 0, 9});
    cuboid->SetColor(7);
    return cuboid;
}

// A pipe with a bent spine: x goes from -12 to 12 in steps of 6, and z is -5, -4, -1, 4 and 11.
// The sections are circles of radius 3 in planes across x.
QRT3DRep* MakePipe()
{
    constexpr int Rings = 5, Sides = 12;
    auto* const spine = new float[3 * Rings];
    auto* const sections = new float[3 * Rings * Sides];
    for (int i = 0; i < Rings; ++i) {
        const float x = 6.f * static_cast<float>(i) - 12, z = static_cast<float>(i * i) - 5;
        const float center[] = {x, 0, z};
        std::copy_n(center, 3, spine + 3 * i);
        for (int k = 0; k < Sides; ++k) {
            const float angle = static_cast<float>(k) * 2 * 3.14159f / Sides;
            const float point[] = {x, 3 * std::cos(angle), z + 3 * std::sin(angle)};
            // The points of a ring follow each other, three floats each. Ring 2, side 3 is point
            // 27 and starts at 81: its angle is 90 degrees, so it is about (0, 0, -1 + 3).
            std::copy_n(point, 3, sections + 3 * (i * Sides + k));
        }
    }
    float start[] = {-1, 0, 0}, end[] = {1, 0, 0};
    return MakeCustom(new QRT3DCurvedPipeGP(spine, Rings, sections, Sides, start, end, 3), Boxes::faceLook);
}

QRTSurfacicRep* MakeColouredBody(int sideCount)
{
    auto* const body = MakeBody(sideCount);
    // One colour for each of the body's three faces, so that a mix-up of faces shows in the
    // picture.
    const int colours[][3] = {{220, 120, 40}, {40, 160, 220}, {90, 200, 90}};
    for (int i = 0; i < 3; ++i)
        body->SetGeomFaceAttribut(
            i, Boxes::GetLook(QRTGraphicAttributeSet::SolidType, colours[i][0], colours[i][1], colours[i][2]));
    body->SetGeomEdgesAttribut(Boxes::edgeLook);
    return body;
}

/// In a picture that no view has laid on it yet.
QRT3DRep* MakeWrappedBody()
{
    // Three pixels in a row: red, green and blue. Taken by the nearest one and repeated, they make
    // sharp stripes, in which a shifted mapping is easy to see.
    const unsigned char picture[] = {250, 40, 40, 40, 250, 40, 40, 40, 250};
    auto* const material = new QRTGraphicMaterial(new QRTTexturePixelImage(3, 1, QRTPixelsRGB, picture),
                                                  QRTTextureReplace, QRTTextureNearest, QRTTextureNearest,
                                                  QRTMappingOfPrimitive, QRTTextureRepeat, QRTTextureRepeat);
    material->SetMappingOperator(new QRTMappingOperator);
    QRT3DBagRep* const bag = MakeBag({MakeColouredBody(24)});
    bag->SetGraphicMaterial(material);
    // The material is on the bag, and the body below gets it only by inheritance.
    bag->SetMaterialInheritance(1);
    return bag;
}

// The caller takes over rep.
struct Named
{
    const char* name;
    QRTRep* rep;
};

/// What the examples and tests of the library are made of.
std::vector<Named> MakeAll()
{
    float points[] = {-9, 0, 0, 0, 9, 3, 9, 0, -3, 5, -8, 8};
    const QRTMathPointf origin(0, 0, 0);
    QRT4x4Matrix here;
    const auto image = QRTMake<QRTPixelImage>(16, 16, QRTPixelsRGB);
    // Larger products are cut to a byte: 37 * 7 = 259 becomes 3. That gives a pattern without
    // plain areas.
    for (int i = 0; i < 16 * 16 * 3; ++i)
        image->GetPixelsToModify()[i] = static_cast<unsigned char>(i * 7);
    auto* const shiny = MakeColouredBody(24);
    auto* const material = new QRTGraphicMaterial;
    material->SetColor(QRTDiffuseColor, 0.1f, 0.7f, 0.3f);
    shiny->SetGraphicMaterial(material);
    shiny->SetMaterialInheritance(1);
    auto* const glass = MakeColouredBody(24);
    glass->SetTransparentMode(1);
    // The last number is the opacity, 90 of 255, so that what lies behind can be seen.
    glass->SetColorRGBA(10, 60, 250, 90);
    return {
        {"cuboid", MakeCuboid()},
        {"cloud", QRT3DCloudOfPointsRep::CreateRep(points, 4, QRTSymbolCross)},
        {"body", MakeColouredBody(200)},
        {"material", shiny},
        {"glass", glass},
        {"texture", MakeWrappedBody()},
        {"stored-box", Boxes::MakeStoredBox()},
        {"packed-box", Boxes::MakePackedBox()},
        {"pipe", MakePipe()},
        {"cylinder", new QRT3DCylinderRep({-5, -5, -5}, {9, 6, 8}, 4)},
        {"arrow", MakeCustom(new QRT3DArrowGP(origin, {1, 0, 0}, 60, 15, 0))},
        {"fixed-arrow", MakeCustom(new QRT3DFixedArrowGP(origin, {0, 0, 1}, {1, 0, 0}, 30))},
        {"fixed-plane", MakeCustom(new QRT3DFixedPlanGP(origin, {1, 0, 0}, {0, 1, 0}, 40))},
        {"text", MakeCustom(new QRT3DAnnotationTextGP(origin, "Bore 12", QRTAnchorPoint{}, 5, 0))},
        {"image", MakeCustom(new QRT3DImagePixelGP(origin, image.Get(), 0, 0))},
        {"line", QRT3DLineRep::CreateRep({-9, -3, -3}, {9, 6, 8})},
        {"point", QRT3DPointRep::CreateRep({1, 2, 3}, QRTSymbolCross)},
        {"plane", QRT3DPlanRep::CreateRep(origin, {1, 0, 0}, {0, 1, 0}, 8)},
        {"arc", QRT3DArcEllipseRep::CreateRep(origin, {0, 0, 1}, 9, 5, {1, 0, 0}, 0, 4, 0)},
        {"axis", QRT3DAxisRep::CreateRep(here, 10, 2)},
        {"axis-system", QRT3DAxisSystemRep::CreateRep(origin, {1, 0, 0}, {0, 1, 0}, {0, 0, 1})},
        {"drawing", QRT2DTo3DRep::CreateRep(MakeEverything2D(), origin, {1, 0, 0}, {0, 0, 1}, 0)},
        {"everything", MakeEverything3D(1)},
    };
}

struct SceneFromFile : testing::Test
{
    // Stands before path, which is made from it.
    const Sandbox sandbox;
    const std::string path = sandbox.Path("scene.vrx");

    OwnRep WriteAndRead(QRTRep& scene, bool lightly) const
    {
        EXPECT_EQ(QRTWriteVrx(&scene, path.c_str(), QRTVrxUsual), 0u);
        return Read(lightly);
    }
    OwnRep Read(bool lightly) const
    {
        // The switch is global. It is on just for this one reading and goes off again, so that
        // other readings are in full.
        if (lightly)
            QRTSetLightSceneGraph(1);
        QRT3DRep* const read = QRTReadVrx(path.c_str(), QRTVrxUsual);
        QRTSetLightSceneGraph(0);
        return OwnRep(read);
    }
};

} // namespace

TEST_F(SceneFromFile, LooksAsItDid)
{
    using namespace QRTViewMode;
    for (const auto& [name, rep] : MakeAll()) {
        // The bag has the rep only on loan from owned.
        const OwnRep owned(rep), scene(MakeBag({rep}));
        const OwnRep read = WriteAndRead(*scene, false);
        ASSERT_TRUE(read) << name;
        for (const int mode : {int{Shading | Edges}, int{Shading}, int{Edges}, Shading | Materials,
                               Shading | Edges | Outlines | HidingFaces}) {
            const Pixels before = Draw(*scene, mode), after = Draw(*read, mode);
            KeepPicture(before, Size, name + std::to_string(mode) + "-before");
            KeepPicture(after, Size, name + std::to_string(mode) + "-after");
            // Twenty of 200 * 200 = 40000 pixels.
            constexpr int Few = 20; // of lines in one place either may be seen
            const bool isAnotherClass = mode == Edges && name == std::string("cuboid"); // with faces as wires
            EXPECT_LE(CountOthers(before, after), isAnotherClass ? 2000 : Few) << name << ", view mode " << mode;
        }
        // The rep leaves the bag before either of the two owners lets go.
        static_cast<QRT3DBagRep&>(*scene).RemoveChild(*rep);
    }
}

TEST_F(SceneFromFile, HasOutlinesWhereBodiesAreSmoothOrWere)
{
    using namespace QRTViewMode;
    QRTSurfacicRep* const body = MakeColouredBody(24);
    const OwnRep ordinary(MakeBag({body})), smooth(MakeBag({QRTMakeUVRep(*body)})), read = WriteAndRead(*smooth, false);
    // Draws the scene with and without outlines; the pixels that differ are the outlines
    // themselves. The coloured faces and edges cancel out.
    const auto countOutlined = [](QRTRep& scene) {
        return CountOthers(Draw(scene, Shading | Edges), Draw(scene, Shading | Edges | Outlines));
    };
    const int expected = countOutlined(*ordinary);
    EXPECT_GT(expected, 50);
    // An eighth either way, because the smooth form isn't outlined in exactly the same pixels.
    EXPECT_NEAR(countOutlined(*smooth), expected, expected / 8);
    EXPECT_NEAR(countOutlined(*read), expected, expected / 8);
}

namespace {

/// A viewer on what was read, as a user has it.
struct Viewer
{
    explicit Viewer(QRTRep& scene)
    {
        viewer->SetReferenceAxis(0);
        viewer->AddRep(static_cast<QRT3DRep*>(&scene));
        viewer->Create(nullptr);
        viewer->Reframe();
    }
    /// Turns the application's loop until that is so; false: it takes too long.
    template <class IsDone>
    static bool TurnUntil(IsDone isDone)
    {
        // The condition is asked before the first turn, so nothing is processed if it already
        // holds. After 60 seconds it gives up, but only in a turn where ProcessEvents returns 0.
        for (const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60); !isDone();)
            if (QRTApplication::MainApplication()->ProcessEvents(1) == 0 && std::chrono::steady_clock::now() > end)
                return false;
        return true;
    }
    // Takes the first byte of the picture as background and counts the bytes, not pixels, that
    // differ from it. That is a rough measure of whether and how much is shown.
    std::ptrdiff_t CountShown() const
    {
        const Pixels now = GetPicture();
        return std::ssize(now) - std::ranges::count(now, now[0]);
    }
    // A tenth of all bytes: more than 12000 of 120000.
    bool ShowsSomething() const { return CountShown() > Size * Size * 3 / 10; }
    QRT3DViewpoint& GetView() const { return *viewer->GetMain3DViewpoint(); }
    Pixels GetPicture() const
    {
        const auto image =
            QRTRef<QRTPixelImage>::Take(viewer->GetSupport()->GrabPixelImage(0, 0, Size, Size, nullptr, 0));
        return GetPixels(*image);
    }

    // Made before the constructor's body runs, which already uses it.
    QRTRef<QRTViz3DWebViewer> viewer = QRTMake<QRTViz3DWebViewer>("Scene", Size, Size);
};

// Thirty parts share three bodies, ten parts each, so a body that is replaced must be replaced in
// ten places. Beside them is a group with two levels of detail.
QRT3DBagRep* MakeAssembly()
{
    auto* const scene = MakeBag({});
    QRTSurfacicRep* const shapes[] = {MakeColouredBody(150), MakeColouredBody(400), MakeColouredBody(12)};
    shapes[1]->SetEditMode(1); // as hosts make them: each face with vertices of its own
    for (int i = 0; i < 30; ++i) {
        auto* const part = MakeBag({shapes[i % 3]});
        // Six in a row, 25 apart, and each one higher than the last: part 8 is at (50, 25, 8).
        part->SetMatrix(QRT4x4Matrix(
            QRTMathVectorf(static_cast<float>(i % 6) * 25, static_cast<float>(i / 6) * 25, static_cast<float>(i))));
        scene->AddChild(*part);
    }
    auto* const levels = QRT3DLodRep::CreateRep();
    levels->AddLod(MakeColouredBody(300), 0.01f);
    levels->AddLod(MakeColouredBody(8), 50);
    auto* const beside = MakeBag({levels});
    beside->SetMatrix(QRT4x4Matrix(QRTMathVectorf(-25, 0, 0)));
    scene->AddChild(*beside);
    return scene;
}

// Collects the light forms below rep in the order in which they are met, each once even if many
// parts share it. The walk ends at a light form and doesn't look into it. The pointers own
// nothing.
std::vector<QRTVizSurfacicRepProxy*> FindLightForms(QRTRep& rep)
{
    // Holds during the whole walk, so that looking at the scene leaves its light forms as they
    // are.
    const QRTInternal::SemanticLevel level(QRTInternal::SemanticLevel::AsItIs);
    if (rep.IsAKindOf(QRTVizSurfacicRepProxy::MetaObject()))
        return {static_cast<QRTVizSurfacicRepProxy*>(&rep)};
    std::vector<QRTVizSurfacicRepProxy*> found;
    if (const auto* const children = rep.GetChildren())
        for (QRTRep* const child : *children)
            for (QRTVizSurfacicRepProxy* const form : FindLightForms(*child))
                if (!std::ranges::count(found, form))
                    found.push_back(form);
    return found;
}

} // namespace

TEST_F(SceneFromFile, ShowsALargeBodyWholeInItsFirstFrame)
{
    const OwnRep scene(MakeBag({MakeColouredBody(400)})), whole = WriteAndRead(*scene, false), light = Read(true);
    ASSERT_EQ(FindLightForms(*light).size(), 1u);
    Viewer expected(*whole), viewer(*light);
    viewer.viewer->GetSupport()->GetLetter()->StartManipulation(); // so that its pictures are what the window shows
    // Both viewers have to show something first; two empty pictures would be equal as well.
    ASSERT_TRUE(Viewer::TurnUntil([&] { return viewer.ShowsSomething() && expected.ShowsSomething(); }));
    EXPECT_EQ(CountOthers(viewer.GetPicture(), expected.GetPicture()), 0);
    // Ends what StartManipulation began, before the viewers go.
    viewer.viewer->GetSupport()->GetLetter()->StopManipulation();
    expected.viewer = viewer.viewer = {};
}

TEST_F(SceneFromFile, IsWholeInAllPicturesThatAreKept)
{
    const OwnRep scene(MakeAssembly()), whole = WriteAndRead(*scene, false), light = Read(true);
    const auto forms = FindLightForms(*light);
    ASSERT_EQ(forms.size(), 2u) << "small bodies are there at once";
    Viewer expected(*whole), viewer(*light);
    const float angle = viewer.GetView().GetAngle();
    // The angle is first four times as wide, which makes everything small, and then what Reframe
    // chose. Both viewers take the same steps, so that their views stay equal.
    for (const float share : {4.f, 1.f}) // from afar all are fine enough
        for (const Viewer* const each : {&expected, &viewer}) {
            each->GetView().SetAngle(share * angle);
            each->viewer->GetSupport()->Draw();
        }
    // Asked before a picture is taken: drawing has left the forms coarse, and yet the picture
    // taken next has to be that of the whole bodies.
    EXPECT_TRUE(std::ranges::all_of(forms, &QRTVizSurfacicRepProxy::IsCoarse));
    EXPECT_EQ(CountOthers(viewer.GetPicture(), expected.GetPicture()), 0);
    // The same proxies must still be there: refining happens within them and doesn't exchange them
    // for bodies.
    EXPECT_EQ(FindLightForms(*light), forms) << "they got finer in their places";
    expected.viewer = viewer.viewer = {};
}

/// First the coarse forms of its bodies are cut, and then the whole ones in their places.
TEST_F(SceneFromFile, IsClosedWhereItIsCut)
{
    const OwnRep scene(MakeAssembly()), whole = WriteAndRead(*scene, false), light = Read(true);
    const auto forms = FindLightForms(*light);
    // Puts the scene into a bag with one clipping plane, which goes slantwise through the middle
    // of its bounds. The bag is destroyed by hand at the end of the test.
    const auto cut = [](QRTRep& rep) {
        const QRTMathPointf middle = static_cast<QRT3DRep&>(rep).GetBoundingElement().GetCenter();
        const QRTMathVectorf kept(0.2f, 0.9f, -0.4f);
        constexpr int Unused = 0;
        auto* const bag = new QRT3DFilterBagRep;
        bag->AddFilter(
            QRTRef<QRTVisClippingFilter>::Take(QRTVisClippingFilter::Create(1, middle.Data(), kept.Data(), &Unused))
                .Get());
        bag->AddChild(static_cast<QRT3DRep&>(rep));
        return bag;
    };
    QRT3DFilterBagRep *const cutWhole = cut(*whole), *const cutLight = cut(*light);
    Viewer expected(*cutWhole), viewer(*cutLight);
    const float angle = viewer.GetView().GetAngle();
    for (const float share : {4.f, 1.f}) {
        for (const Viewer* const each : {&expected, &viewer}) {
            each->GetView().SetAngle(share * angle);
            each->viewer->GetSupport()->Draw();
        }
        // From afar the cut has to be made on coarse forms. For the second share nothing is said
        // of them, and just the picture counts.
        if (share > 1) {
            EXPECT_TRUE(std::ranges::all_of(forms, &QRTVizSurfacicRepProxy::IsCoarse)) << "from afar";
        }
    }
    EXPECT_EQ(CountOthers(viewer.GetPicture(), expected.GetPicture()), 0);
    expected.viewer = viewer.viewer = {};
    // First the viewers let go of the bags, then the bags of their scenes, and only then are the
    // bags destroyed. whole and light still own the scenes.
    cutWhole->RemoveChild(*whole);
    cutLight->RemoveChild(*light);
    cutWhole->Destroy();
    cutLight->Destroy();
}

TEST_F(SceneFromFile, GetsFinerWhileItIsShown)
{
    const OwnRep scene(MakeAssembly());
    const OwnRep whole = WriteAndRead(*scene, false);
    for (const float closest : {1.f, 8.f}) { // with the second one the eye is among the parts
        SCOPED_TRACE(closest);
        // Read anew for each distance, because the forms of the round before have already become
        // finer. The whole scene can be used again.
        const OwnRep light = Read(true);
        const auto forms = FindLightForms(*light);
        const auto countCoarse = [&] { return std::ranges::count_if(forms, &QRTVizSurfacicRepProxy::IsCoarse); };
        Viewer expected(*whole), viewer(*light);
        const QRT3DBoundingSphere all = static_cast<QRT3DRep&>(*whole).GetBoundingElement();
        // Frames a sphere around the same middle in both viewers: 0.1 makes its radius ten times
        // that of the scene, 8 an eighth of it.
        const auto look = [&](float nearer) {
            for (const Viewer* const each : {&expected, &viewer}) {
                each->viewer->ReframeOn({all.GetCenter(), all.GetRadius() / nearer, 0});
                each->viewer->Draw();
            }
        };
        look(0.1f);
        ASSERT_TRUE(Viewer::TurnUntil([&] { return viewer.CountShown() > 0; }));
        EXPECT_EQ(countCoarse(), 2) << "from afar";
        look(closest);
        // Also stops as soon as the scene has other forms than at the start. Then the old ones
        // aren't asked any more, and the next check reports it.
        EXPECT_TRUE(Viewer::TurnUntil([&] { return FindLightForms(*light) != forms || countCoarse() == 0; }));
        EXPECT_EQ(FindLightForms(*light), forms) << "they get finer in their places";
        // The finer forms show only once they have been drawn, so the loop goes on turning until
        // the pictures are equal.
        EXPECT_TRUE(Viewer::TurnUntil([&] { return viewer.GetPicture() == expected.GetPicture(); }));
        expected.viewer = viewer.viewer = {};
    }
}

/// As a host saves an assembly of files that it read.
TEST_F(SceneFromFile, IsWholeWhereItIsAFileWithinAFile)
{
    auto* const part = QRTVRXRep::CreateRep();
    part->AddChild(*MakeColouredBody(400));
    auto* const placed = MakeBag({part});
    // Far from the small body at the origin, so that the view below shows the inner file's part
    // alone. A placement that got lost on the way would leave it empty.
    placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(1000, 0, 0)));
    const OwnRep scene(MakeBag({placed, MakeColouredBody(12)})), light = WriteAndRead(*scene, true);
    const auto forms = FindLightForms(*light);
    // The body with 12 sides is too small for a light form.
    ASSERT_EQ(forms.size(), 1u);
    Viewer viewer(*light);
    viewer.viewer->ReframeOn({{1000, 0, 10}, 15, 0});
    viewer.viewer->GetSupport()->Draw();
    EXPECT_FALSE(forms[0]->IsCoarse());
    viewer.viewer = {};
    // There is a whole body to be had in place of the form, even from a file within a file.
    EXPECT_NE(forms[0]->SwitchToFull(), forms[0]);
}

/// Hosts take parts of files into scenes of their own.
TEST_F(SceneFromFile, GetsFinerWhereItsPartsWereMoved)
{
    const OwnRep scene(MakeBag({MakeBag({MakeColouredBody(400)}), MakeColouredBody(12)}));
    for (const bool isShared : {true, false}) {
        SCOPED_TRACE(isShared);
        const OwnRep light = WriteAndRead(*scene, true), own(MakeBag({}));
        const auto forms = FindLightForms(*light);
        ASSERT_EQ(forms.size(), 1u);
        // The group is the bag right above the form, and content is what holds the group in the
        // scene that was read.
        QRTRep &group = *forms[0]->GetRepParents(0), &content = *group.GetRepParents(0);
        // If shared, the group has two parents from now on, the old scene and the new one.
        // Otherwise it is taken out of the old one first.
        if (!isShared)
            content.RemoveChild(group);
        own->AddChild(group);
        Viewer viewer(*own);
        viewer.viewer->GetSupport()->Draw();
        EXPECT_FALSE(forms[0]->IsCoarse());
        // Outlines can't be had from the light form, so the next drawing has to put the body
        // itself in its place.
        viewer.viewer->GetSupport()->SetViewMode(QRTViewMode::Outlines, 1);
        viewer.viewer->GetSupport()->Draw();
        EXPECT_TRUE(FindLightForms(*own).empty()) << "outlines are those of bodies";
        viewer.viewer = {};
    }
}

/// A mast is thinner than what a light form tells apart.
TEST_F(SceneFromFile, ShowsSlenderBodiesFromTheBeginning)
{
    constexpr float Slenderness = 40;
    QRTSurfacicRep* const mast = MakeColouredBody(150);
    // Gives each face vertices of its own. If faces shared a buffer, the loop below would stretch
    // it once for each of them: z = 1 would become 40 and then 1600.
    mast->SetEditMode(1);
    for (int i = 0; i < mast->GeomNumberOfFaces(); ++i) {
        const QRTVizVertexBuffer& buffer = *mast->GeomFace(i)->GetVertexBuffer();
        for (unsigned vertex = 0; vertex < buffer.GetNumberOfVertices(); ++vertex)
            buffer.GetVertices()[3 * vertex + 2] *= Slenderness;
    }
    // The bounds don't follow from changed vertices by themselves. The new sphere has its centre
    // at half the stretched height and reaches from bottom to top.
    mast->SetBoundingElement({{0, 0, Height / 2 * Slenderness}, Height / 2 * Slenderness, 0});
    const OwnRep scene(MakeBag({mast})), whole = WriteAndRead(*scene, false), light = Read(true);
    ASSERT_EQ(FindLightForms(*light).size(), 1u);
    Viewer expected(*whole), viewer(*light);
    ASSERT_TRUE(Viewer::TurnUntil([&] { return expected.CountShown() > 0; }));
    // Asked without waiting for the light viewer: at least half as much as in full has to be there
    // already.
    EXPECT_GT(viewer.CountShown(), expected.CountShown() / 2);
    EXPECT_TRUE(Viewer::TurnUntil([&] { return viewer.GetPicture() == expected.GetPicture(); }));
    expected.viewer = viewer.viewer = {};
}

TEST_F(SceneFromFile, IsMeasuredByRaysAsItIsInFull)
{
    const OwnRep scene(MakeAssembly()), whole = WriteAndRead(*scene, false), light = Read(true);
    const auto forms = FindLightForms(*light);
    // Sends a ray along x and gives the x of each hit. The viewer ends with the call, so the two
    // scenes don't affect each other.
    const auto measure = [](QRTRep& along) {
        Viewer viewer(along);
        QRTPickPathList hits;
        // The ray starts between the group at x = -25 and part 0 at x = 0. Next in its way is part
        // 1 at x = 25, hence two hits.
        viewer.viewer->Pick(QRTPickSimple, {-12, 3, 8}, {1, 0, 0}, 0, 50, 0.01f, 0.01f, hits, nullptr, 0);
        std::vector<float> found;
        for (const QRTPickPath* const hit : *hits.GetPickPathList())
            found.push_back(hit->GetGlobalIntersection().x);
        return found;
    };
    const std::vector<float> expected = measure(*whole);
    EXPECT_EQ(expected.size(), 2u) << "one for each of two bodies";
    // Equal to the last bit: a hit on a coarse form would lie slightly elsewhere.
    EXPECT_EQ(measure(*light), expected);
    EXPECT_EQ(FindLightForms(*light), forms) << "they got finer in their places";
}

TEST_F(SceneFromFile, LoadsOneBodyWhereSomebodyNeedsIt)
{
    const OwnRep scene(MakeAssembly());
    const OwnRep light = WriteAndRead(*scene, true);
    auto forms = FindLightForms(*light);
    QRTRep* const body = forms.front()->SwitchToFull();
    ASSERT_TRUE(body && body->IsAKindOf(QRTSurfacicRep::MetaObject()));
    EXPECT_EQ(static_cast<QRTSurfacicRep*>(body)->GeomNumberOfFaces(), 3);
    // The whole body has taken the form's place in all ten parts that share it.
    EXPECT_EQ(body->GetNbParents(), 10);
    EXPECT_EQ(FindLightForms(*light), std::vector{forms.back()}) << "the other one stays light";

    // The file may be replaced meanwhile: what was opened stays
    const OwnRep other(MakeBag({}));
    ASSERT_EQ(QRTWriteVrx(other.get(), path.c_str(), QRTVrxUsual), 0u);
    EXPECT_NE(forms.back()->SwitchToFull(), forms.back());
}
