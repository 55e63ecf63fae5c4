/*
 * Draws small scenes in a viewer of 400 by 300 pixels and judges them by the colours of the pixels
 * that come out. The fixture sets up a black view without axis or gradient; a test adds its parts,
 * picks a view mode and calls Find, which draws, grabs the image and returns the count and the
 * bounding box of the pixels that match a condition. Tests then compare these numbers between
 * modes, settings or positions, mostly with wide margins. Parts given to Show are removed and
 * destroyed by the fixture, the others by the test that made them.
 */
#include "Boxes.h"

#include "clipping/QRTVisRepViewModeFilter.h"
#include "environments/QRTVisInfiniteEnvironment.h"
#include "environments/QRTVisPlaneBasicTextureEnvData.h"
#include "environments/QRTVisPlaneEnvData.h"
#include "environments/QRTVisSkyEnvData.h"
#include "images/QRTPixelImage.h"
#include "images/QRTVizAnimatedTexture.h"
#include "input/QRTViewerEvent.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "navigation/QRT3DViewpointRep.h"
#include "navigation/QRTBasic3DViewpointEditor.h"
#include "navigation/QRTFlyGlider.h"
#include "picking/QRTPickPathList.h"
#include "primitives3d/compact/QRTViz3DLine.h"
#include "primitives3d/compact/QRTViz3DMarker.h"
#include "reps3d/QRT3DArcCircleRep.h"
#include "reps3d/QRT3DCuboidRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRT3DScalePlaneRep.h"
#include "reps3d/QRTVizVoxelRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTCharacterFont.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTWindowsDrawingArea.h"
#include "system/QRTUnicodeString.h"
#include "tessellation/QRTVizMonoWireRep.h"
#include "viewers/QRTViz3DWebViewer.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/QRTTestInput.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <thread>
#include <utility>
#include <vector>

// What a view shows beside the model: where a flight goes, other cameras, scales, a ground and a sky; and parts with a view
// mode of their own.

namespace {

using namespace QRTViewMode;

constexpr int Width = 400, Height = 300;

// The box starts inside out, so the first match sets all four sides. With no match left stays 400
// and right 0; look at count before trusting a width or height.
struct Pixels
{
    int count = 0, left = Width, right = 0, top = Height, bottom = 0;
};

// The view has to be black and empty before a test adds its parts, since IsInk takes any pixel
// that is bright enough for a part of the scene.
struct ViewWithHelpers : testing::Test
{
    ViewWithHelpers()
    {
        viewer->SetReferenceAxis(0);
        viewer->Create(nullptr);
        viewer->SetBackgroundColor(0, 0, 0, 0);
        viewer->SetGraduatedBackground(0);
        UseMode(Shading | Edges);
    }
    // Each part leaves the viewer before it is destroyed, so the viewer is not left holding a dead
    // part.
    ~ViewWithHelpers() override
    {
        for (QRT3DRep* const rep : reps) {
            viewer->RemoveRep(rep);
            rep->Destroy();
        }
    }

    // Hands the part over to the fixture: a test must not destroy it as well. The bounding sphere
    // lies round the origin and replaces any the part had, so this suits only parts that are
    // centred there.
    void Show(QRT3DRep& rep, float radius)
    {
        rep.SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, radius, 0));
        viewer->AddRep(&rep);
        reps.push_back(&rep);
    }
    // Clears the former mode first; otherwise its bits would stay on beside the new ones.
    void UseMode(int mode)
    {
        viewer->SetViewMode(AnyForm, 0);
        viewer->SetViewMode(mode, 1);
    }
    // Calls the condition exactly once for each pixel, in the order of the image. Some tests rely
    // on this: they count the calls to know the position, or return false throughout and use Find
    // just to walk over the picture.
    Pixels Find(const std::function<bool(int red, int green, int blue)>& isLookedFor)
    {
        viewer->GetSupport()->Draw();
        const auto image =
            QRTRef<QRTPixelImage>::Take(viewer->GetSupport()->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        const unsigned char* pixel = image->GetPixelsToRead();
        Pixels found;
        for (int i = 0; i < Width * Height; ++i, pixel += 3)
            if (isLookedFor(pixel[0], pixel[1], pixel[2])) {
                // The image begins with its lowest row, while y counts from the top: pixel 0 gives
                // x 0 and y 299, the last one, 119999, gives x 399 and y 0.
                const int x = i % Width, y = Height - 1 - i / Width;
                ++found.count;
                found = {found.count, std::min(found.left, x), std::max(found.right, x), std::min(found.top, y),
                         std::max(found.bottom, y)};
            }
        return found;
    }

    const QRTRef<QRTViz3DWebViewer> viewer = QRTMake<QRTViz3DWebViewer>("Scene", Width, Height);
    std::vector<QRT3DRep*> reps;
};

// Green must exceed twice the red and twice the blue, so white and grey do not count, however
// bright they are.
bool IsGreen(int red, int green, int blue)
{
    return green > 60 && green > 2 * red && green > 2 * blue;
}
bool IsRed(int red, int green, int blue)
{
    return red > 100 && green < 50 && blue < 50;
}
// The sum of the channels decides, so a dark colour can be missed: a pure blue of 90 is no ink,
// one of 200 is.
bool IsInk(int red, int green, int blue)
{
    return red + green + blue > 100;
}

// Green is 0 in each look made here, so green pixels beside such parts must come from something
// else.
QRTGraphicAttributeSet MakeLook(unsigned type, int red, int blue)
{
    QRTGraphicAttributeSet look;
    look.SetType(type);
    look.SetThickness(1);
    look.SetColor(255);
    look.SetColorRGBA(red, 0, blue, 255);
    return look;
}

} // namespace

TEST_F(ViewWithHelpers, AnArrowBendsToWhereAFlightGoes)
{
    QRTViewerEvent event;
    event.SetVizViewer(viewer.Get());
    const auto end = [](QRTBasic3DViewpointEditor* editor) { editor->Release(); };
    // The deleter's type is enough, as a lambda without captures can be made anew from it; the
    // editor is released on each way out of the test.
    const std::unique_ptr<QRTBasic3DViewpointEditor, decltype(end)> editor(
        new QRTBasic3DViewpointEditor("Pilot", *viewer->GetMain3DViewpoint(), QRTBasic3DViewpointEditorMode::Fly));
    editor->Activate(&event);
    QRTMouseEvent mouse;
    mouse.position = {Width / 2, Height / 2};
    editor->StartFly(mouse);
    const Pixels straight = Find(IsGreen);
    EXPECT_GT(straight.count, 500);
    // The two sides of a centred box add up to the width, 400. A tolerance of 20 lets the middle
    // be off by 10 pixels.
    EXPECT_NEAR(straight.left + straight.right, Width, 20);
    for (const int way : {1, -1}) {
        // The mouse goes to x 390 and then to x 10, ten pixels from either border.
        mouse.position.x = Width / 2 + way * (Width / 2 - 10);
        editor->DriveFly(mouse);
        editor->ComputeNextStep(nullptr, nullptr, nullptr, nullptr, 0);
        const Pixels bent = Find(IsGreen);
        // Multiplying by way turns the shift to the left into a positive number, so one comparison
        // serves both sides: the middle must move by more than 10 pixels towards the mouse.
        EXPECT_GT(way * (bent.left + bent.right - Width), 20) << way;
    }
    editor->StopFly(mouse);
    EXPECT_EQ(Find(IsGreen).count, 0);
}

TEST_F(ViewWithHelpers, AnotherCameraShowsWhatItSees)
{
    QRT3DViewpoint camera{{0, 0, 0}, {0, 1, 0}, {0, 0, 1}, 1, 100, QRTPerspectiveProjection, 30};
    camera.SetFocus(20);
    Show(*QRT3DViewpointRep::CreateRep(&camera, viewer.Get()), 30);
    QRT3DViewpoint& own = *viewer->GetMain3DViewpoint();
    // The camera looks along y from the origin with a focus of 20, so y 10 puts the middle of that
    // stretch in the centre of the view.
    own.Set({80, 10, 0}, {-1, 0, 0}, {0, 0, 1}); // from its side
    own.SetFocus(80);
    int heights[2];
    for (const bool isWide : {false, true}) {
        camera.SetAngle(isWide ? 30 : 15);
        const Pixels found = Find(IsInk);
        EXPECT_GT(found.count, 50);
        // The flag serves as index: the narrow angle fills heights[0], the wide one heights[1].
        heights[isWide] = found.bottom - found.top;
    }
    // The height follows the tangent and not the angle: tan 30 / tan 15 is 0.577 / 0.268, about
    // 2.15, which lies between the limits 2.0 and 2.6.
    EXPECT_NEAR(heights[1] / static_cast<double>(heights[0]), 2.3, 0.3);
}

/// The plane is as large on the screen as it says, and the model has the scale.
TEST_F(ViewWithHelpers, AScalePlaneMeasuresTheModel)
{
    constexpr float Size = 20, Spacing = 5;
    const float line[] = {-5, 0, 0, 5, 0, 0};
    auto* const wire = QRTVizMonoWireRep::CreateRep();
    wire->SetWireEdge(new QRTViz3DLine(line, 2, QRT3DLineGP::Polyline, 1, 0),
                      MakeLook(QRTGraphicAttributeSet::LineType, 255, 0));
    Show(*wire, 5);
    QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
    // In a parallel projection the size on the screen does not depend on the distance, so
    // millimetres can be turned into pixels by one factor.
    view.SetProjectionType(QRTParallelProjection);
    view.Set({0, -50, 0}, {0, 1, 0}, {0, 0, 1});
    const float pixelsPerMillimetre = viewer->GetSupport()->GetMMInSupportUnit();
    for (const float scale : {1.f, 0.5f, 2.f}) {
        auto* const plane = QRT3DScalePlaneRep::CreateRep(scale, Size, Size, Spacing, Spacing);
        viewer->AddRep(plane);
        plane->ComputeScaleInCylindric(viewer.Get());
        // The line is the only red thing here, so red measures the model, while all ink takes in
        // the plane as well.
        const Pixels model = Find(IsRed), all = Find(IsInk);
        // The line is 10 long: at a scale of 0.5 it must cover 5 millimetres of the screen, at 2
        // it must cover 20, each within 2 pixels.
        EXPECT_NEAR(model.right - model.left, 10 * scale * pixelsPerMillimetre, 2) << scale;
        EXPECT_GE(all.right - all.left, Size * pixelsPerMillimetre - 2) << scale;
        EXPECT_LE(all.right - all.left, Size * pixelsPerMillimetre + 40) << scale; // the numbers
        viewer->RemoveRep(plane);
        plane->Destroy();
    }
}

TEST_F(ViewWithHelpers, AWireShowsItsEndsWhereEdgesShow)
{
    const float points[] = {-5, 0, 0, 0, 3, 2, 5, 0, 0};
    auto* const wire = QRTVizMonoWireRep::CreateRep();
    wire->SetWireEdge(new QRTViz3DLine(points, 3, QRT3DLineGP::Polyline, 1, 0),
                      MakeLook(QRTGraphicAttributeSet::LineType, 255, 0));
    // The markers sit on the first point and, six floats further on, on the third; the bend
    // between them has none. They are blue and the line is red, so the two can be counted apart.
    wire->SetWirePoints(new QRTViz3DMarker(points, 1, QRTSymbolCross, 1),
                        new QRTViz3DMarker(points + 6, 1, QRTSymbolCross, 1),
                        MakeLook(QRTGraphicAttributeSet::PlainType, 0, 255));
    Show(*wire, 6);
    viewer->Reframe();
    const auto isBlue = [](int red, int, int blue) { return blue > 100 && red < 50; };
    // The single modes are converted to int, because the elements of such a list need one common
    // type and the combined ones are int already.
    for (const int mode : {int{Shading}, Shading | Edges, int{WithoutHidden}, int{HidingFaces}}) {
        UseMode(mode);
        EXPECT_GT(Find(IsRed).count, 100) << mode;
        // The ends must be missing with Shading alone and show in the other three modes; up to 5
        // blue pixels still count as missing.
        EXPECT_EQ(Find(isBlue).count > 5, mode != Shading) << mode;
    }
}

/// Also that of a body which was drawn before, alone or among others.
TEST_F(ViewWithHelpers, BordersOfBodiesFollowTheSetting)
{
    // Indices count floats and not points: 6 means the third corner, (9, 9, 0). The rim names
    // corner 0 again at its end to close the square.
    constexpr unsigned corners[] = {0, 3, 6, 0, 6, 9}, rim[] = {0, 3, 6, 9, 0};
    constexpr float vertices[] = {-9, -9, 0, 9, -9, 0, 9, 9, 0, -9, 9, 0}, normal[] = {0, 0, 1};
    // Both looks are blue, so the green that the test looks for can only come with the border
    // setting.
    const QRTGraphicAttributeSet faceLook = MakeLook(QRTGraphicAttributeSet::SolidType, 0, 200),
                                 edgeLook = MakeLook(QRTGraphicAttributeSet::LineType, 0, 90);
    auto** const face =
        new QRTVizPrimitive* [1] { new QRTViz3DFace(corners, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, normal) };
    auto** const border = new QRTVizPrimitive* [1] { new QRTViz3DEdge(rim, 5, 2, 1) };
    auto** const sets = new QRTVizPrimitiveSet* [2] {
        new QRTVizSimplePrimitiveSet(1, face, &faceLook, QRTVizFaces, 0),
            new QRTVizSimplePrimitiveSet(1, border, &edgeLook, QRTVizBorderEdges, 0)
    };
    const auto buffer = QRTRef<QRTVizVertexBuffer>::Take(
        new QRTVizOptimizedVertexBuffer(4, 0, vertices, nullptr, nullptr, 0, nullptr, nullptr));
    QRT3DRep* const body = QRTVizVertexBufferRep::CreateRep(buffer.Get(), 2, sets);
    body->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 13, 0));
    auto* const bag = new QRT3DBagRep;
    bag->AddChild(*body);
    Show(*bag, 13);
    viewer->Reframe();
    // This draws the body once with the setting off, so the next check shows that a change reaches
    // a body that has been drawn already.
    EXPECT_EQ(Find(IsGreen).count, 0);
    QRTSetBorderEdgesMode(1);
    EXPECT_GT(Find(IsGreen).count, 200);
    // The setting belongs to no viewer, so it must be put back for the tests that follow, besides
    // being checked in this direction too.
    QRTSetBorderEdgesMode(0);
    EXPECT_EQ(Find(IsGreen).count, 0);
}

/// It is all that one sees of a smooth body there.
TEST_F(ViewWithHelpers, ClicksOnAnOutlineFindItsBody)
{
    Show(*new QRT3DCylinderRep({0, 0, 0}, {0, 0, 20}, 10, nullptr), 15);
    viewer->Reframe();
    for (const int mode : {Shading | Edges | Outlines | HidingFaces, int{WithoutHidden}}) {
        UseMode(mode);
        int missed = 0;
        // The condition gets only colours, so it keeps its own pixel counter and repeats the
        // formula of Find to learn where it is. The image has been grabbed by then, so picking
        // cannot disturb the pixels still to come.
        Find([&, i = 0](int red, int green, int blue) mutable {
            const int x = i % Width, y = Height - 1 - i / Width;
            ++i;
            if (!IsInk(red, green, blue))
                return false;
            QRTPickPathList hits;
            // Half a pixel is added to aim at the middle of the pixel and not at its corner.
            viewer->Pick(QRTPickWithoutBackground, static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f, 4, 4,
                         hits);
            missed += hits.GetPathCount() == 0;
            return true;
        });
        EXPECT_EQ(missed, 0) << mode;
    }
}

TEST_F(ViewWithHelpers, CuboidsHaveTheirColourInDrawings)
{
    // Two separate groups of bits, the six lowest and the three above them, so they can be joined.
    // This Edges hides the view mode of the same name, which therefore needs its full name below.
    constexpr int Faces = 0x3F, Edges = 0x1C0;
    for (const int mode : {Shading | QRTViewMode::Edges | Outlines | HidingFaces, int{WithoutHidden}}) {
        UseMode(mode);
        int counts[2] = {};
        for (const int mask : {Faces, Faces | Edges}) {
            auto* const cuboid = new QRT3DCuboidRep(mask);
            cuboid->Modify({-10, -10, -10}, {20, 0, 0}, {0, 20, 0}, {0, 0, 20});
            cuboid->SetColor(QRTGraphicAttributeSet::DirectColor);
            cuboid->SetColorRGBA(255, 0, 0, 255);
            viewer->AddRep(cuboid);
            viewer->Reframe();
            // Index 0 holds the count for faces alone, index 1 that for faces with edges.
            counts[mask != Faces] = Find(IsRed).count;
            viewer->RemoveRep(cuboid);
            cuboid->Destroy();
        }
        EXPECT_GT(counts[0], 300) << mode;
        // Edges that showed through the faces would take red pixels away, so the two counts may
        // differ by 20 at most.
        EXPECT_NEAR(counts[1], counts[0], 20) << "its own edges hide behind it, too, in mode " << mode;
    }
}

TEST_F(ViewWithHelpers, VoxelsShowInAllViewModes)
{
    QRTVizPtrList<_QRTVizVoxelLevel> levels;
    levels.Append(new _QRTVizVoxelLevel{.count = 1, .masks = new std::uint8_t[1]{0x97}});
    Show(*new QRTVizVoxelRep({0, 0, 0}, 16, levels), 28);
    viewer->Reframe();
    // Counted in the fixture's own mode, Shading with Edges. The camera does not move afterwards,
    // so the other modes must give exactly this number.
    const int count = Find(IsInk).count;
    EXPECT_GT(count, 0);
    for (const int mode : {int{Edges}, Shading | Edges | Outlines | HidingFaces, int{WithoutHidden}}) {
        UseMode(mode);
        EXPECT_EQ(Find(IsInk).count, count) << mode;
    }
}

/// Also where the box lies in the middle of a long one, far from all of its points, and where a bag places it.
TEST_F(ViewWithHelpers, ABoxLeavesThePartsThatCrossIt)
{
    const auto line = [](int type) {
        // As segments these points give two separate lines, at y 0 and y 20; as a polyline they
        // are joined at x 30 too. Either way nothing comes near y 10 in the middle, where the
        // second box lies.
        constexpr float points[] = {-30, 0, 0, 30, 0, 0, 30, 20, 0, -30, 20, 0};
        auto* const rep = new QRT3DCustomRep(new QRT3DLineGP(points, 4, 1, type), MakeLook(1, 255, 0));
        rep->SetBoundingElement(QRT3DBoundingSphere({0, 10, 0}, 32, 0));
        return rep;
    };
    // The arc has its centre 500 below the origin and a radius of 500, so it passes through the
    // origin half way between its ends, far from both.
    const std::pair<const char*, QRT3DRep*> parts[] = {
        {"segments", line(QRT3DLineGP::Segments)},
        {"polyline", line(QRT3DLineGP::Polyline)},
        {"cylinder", new QRT3DCylinderRep({-30, 0, 0}, {30, 0, 0}, 2, nullptr)},
        {"arc", new QRT3DArcCircleRep({0, -500, 0}, {0, 0, 1}, 500, {1, 0, 0}, 0, 3.14f, 0)}};
    constexpr float outwards[] = {-1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1};
    const auto setBox = [&](float x, float y) {
        constexpr float Half = 2.5f;
        float points[18];
        // Each point is the middle of one side of the box: the normal times 2.5, moved to the
        // centre. With x at 3 the first two sides lie at x 0.5 and x 5.5, more than 24 from the
        // nearest end of the long line.
        for (int i = 0; i < 18; ++i)
            points[i] = outwards[i] * Half + (i % 3 == 0 ? x : i % 3 == 1 ? y : 0);
        viewer->AddCullingBox(6, points, outwards);
    };
    for (const auto& [name, part] : parts) {
        auto* const bag = new QRT3DBagRep;
        bag->AddChild(*part);
        viewer->AddRep(bag);
        // In the second round the bag moves its part by 700 and the box goes along, so a test of
        // the part against the box that left out the bag's matrix would fail here.
        for (const float place : {0.f, 700.f}) {
            bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(place, 0, 0)));
            viewer->Reframe();
            setBox(place + 3, 0);
            EXPECT_GT(Find(IsInk).count, 100) << name << " at " << place;
            // This box reaches from y 7.5 to y 12.5. The cylinder ends at y 2 and the arc does not
            // rise above y 0, so nothing may be left to see.
            setBox(place + 3, 10);
            EXPECT_EQ(Find(IsInk).count, 0) << name << " at " << place;
            // Without this the next Reframe and the next part would still have the old box.
            viewer->RemoveCullingBox();
        }
        viewer->RemoveRep(bag);
        bag->Destroy();
    }
}

TEST_F(ViewWithHelpers, PartsBelowAFilterHaveItsViewMode)
{
    auto* const group = QRT3DFilterBagRep::CreateRep();
    QRT3DRep* const box = Boxes::MakePackedBox();
    box->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 6.2f, 0));
    group->AddChild(*box);
    Show(*group, 6.2f);
    viewer->Reframe();
    const int whole = Find(IsInk).count;
    const auto filter = QRTRef<QRTVisRepViewModeFilter>::Take(QRTVisRepViewModeFilter::Create(Wireframe));
    group->AddFilter(filter.Get());
    EXPECT_EQ(Find(IsInk).count, whole); // the view has the say
    // With RepsDecide in the view's mode the filter's Wireframe counts, and the faces, which make
    // up most of the ink, go.
    UseMode(Shading | Edges | RepsDecide);
    EXPECT_LT(Find(IsInk).count, whole / 3);
    group->RemoveFilter(filter.Get());
    EXPECT_EQ(Find(IsInk).count, whole);
}

TEST_F(ViewWithHelpers, TheViewModeOfAFilterEndsWithIt)
{
    QRT3DFilterBagRep* const groups[] = {QRT3DFilterBagRep::CreateRep(), QRT3DFilterBagRep::CreateRep()};
    // The spheres have a radius of 6.2, so 15 keeps the two boxes apart and neither covers the
    // other's pixels.
    groups[1]->SetMatrix(QRT4x4Matrix(QRTMathVectorf(15, 0, 0)));
    for (QRT3DFilterBagRep* const group : groups) {
        QRT3DRep* const box = Boxes::MakeStoredBox();
        box->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 6.2f, 0));
        group->AddChild(*box);
        viewer->AddRep(group);
        // The groups are registered here and not through Show, which would set a sphere round the
        // origin on the group itself.
        reps.push_back(group);
    }
    auto* const red = new QRTGraphicMaterial;
    red->SetMaterialPropertiesActivation(1);
    for (const QRTColorType type : {QRTAmbientColor, QRTDiffuseColor})
        red->SetColor(type, 1, 0, 0);
    groups[0]->SetGraphicMaterial(red);
    groups[0]->SetMaterialInheritance(1);
    viewer->Reframe();
    UseMode(Shading | Edges | Materials | RepsDecide);
    EXPECT_GT(Find(IsRed).count, 1000);
    // This mode lacks Materials, so the first box loses its red. Red left anywhere would mean that
    // the filter had no effect or that the material had passed to the second group.
    const auto filter = QRTRef<QRTVisRepViewModeFilter>::Take(QRTVisRepViewModeFilter::Create(Shading | Edges));
    groups[0]->AddFilter(filter.Get());
    EXPECT_EQ(Find(IsRed).count, 0) << "nor does the next group get its material";
    filter->SetRepViewMode(Wireframe);
    (*groups[0]->GetChildren())[0]->SetShowMode(1, 0);
    // With the first box hidden, only the second group gives ink. If the filter's Wireframe
    // spilled over to it, taking the filter away would change the count.
    const int rest = Find(IsInk).count;
    groups[0]->RemoveFilter(filter.Get());
    EXPECT_EQ(Find(IsInk).count, rest) << "it had nothing to show";
}

TEST_F(ViewWithHelpers, AnAnnotationHasASizeInTheModel)
{
    QRTUnicodeString text("Bore 12 H7");
    QRT3DViewpoint* const view = viewer->GetMain3DViewpoint();
    view->SetProjectionType(QRTParallelProjection);
    view->Set({0, 0, 100}, {0, 0, -1}, {0, 1, 0});
    // Sizes below zero cannot be results, so they show whether the call has written anything.
    float width = -1, height = -1;
    QRT3DViewpoint hidden;
    GetModelSizeOfAnnotation(&text, &hidden, width, height);
    EXPECT_EQ(width, -1) << "nobody shows this view";
    GetModelSizeOfAnnotation(&text, view, width, height);
    const float former = width;
    EXPECT_GT(width, 3 * height);
    EXPECT_GT(height, 0);
    text = text + text;
    GetModelSizeOfAnnotation(&text, view, width, height);
    // Twice the text must be twice as wide, give or take a twentieth of the single width.
    EXPECT_NEAR(width, 2 * former, former / 20);
}

TEST_F(ViewWithHelpers, AGroundShowsItsImageAtItsScale)
{
    const std::string file = (std::filesystem::temp_directory_path() / "ground-of-views.png").string();
    constexpr int Side = 32;
    const auto image = QRTMake<QRTPixelImage>(Side, Side, QRTPixelsRGB);
    unsigned char* pixel = image->GetPixelsToModify();
    // Columns 0 to 15 get full red, in byte 0, and columns 16 to 31 full blue, in byte 2.
    for (int i = 0; i < Side * Side; ++i, pixel += 3)
        pixel[i % Side < Side / 2 ? 0 : 2] = 255; // red and blue bands
    ASSERT_EQ(image->WriteToFile("PNG", file.c_str()), 0);

    Show(*Boxes::MakePackedBox(), 6.2f);
    viewer->Reframe();
    // Round 0 has no image and gives the number of changes that the scene has anyway; rounds 1 and
    // 2 show the image at scales 0.3 and 0.1.
    int changes[3];
    for (int i = 0; i < 3; ++i) {
        const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
        QRTVisPlaneEnvData ground;
        ground._gridActivation = 0;
        ambiance->SetPlane(ground);
        if (i > 0) {
            QRTVisPlaneBasicTextureEnvData texture;
            texture._texture = file.c_str();
            texture._scale = i == 1 ? 0.3f : 0.1f;
            ambiance->SetPlaneTexture(texture);
        }
        viewer->SetInfiniteEnvironment(ambiance.Get());
        bool wasRed = false;
        changes[i] = 0;
        // Counts the changes between red and blue along the rows. Pixels whose red and blue differ
        // by 20 or less are passed over and keep the last colour: red, blue, grey, blue, red gives
        // 3, as the count starts from not red.
        Find([&](int red, int, int blue) {
            if (std::abs(red - blue) > 20)
                changes[i] += std::exchange(wasRed, red > blue) != (red > blue);
            return false;
        });
    }
    std::filesystem::remove(file);
    EXPECT_GT(changes[1], 2 * changes[0] + 100);
    // A third of the scale makes the bands narrower, so there must be at least half as many
    // changes again.
    EXPECT_GT(changes[2], changes[1] * 3 / 2);
}

TEST_F(ViewWithHelpers, ASkyIsDeeperAboveItsHorizon)
{
    viewer->GetMain3DViewpoint()->Set({0, 0, 1}, {0, 1, 0.1f}, {0, 0, 1});
    int former = 0;
    for (const unsigned rise : {1, 2, 3}) { // the quicker, the deeper
        const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
        QRTVisSkyEnvData sky;
        sky._skyLineType = rise;
        sky._skyLineRatio = 40;
        ambiance->AddSky({}, sky);
        viewer->SetInfiniteEnvironment(ambiance.Get());
        // Makes a condition for a given depth, measured as blue minus red. What passes at 90
        // passes at 40 too, so the deep pixels are a part of the pale ones.
        const auto isDeep = [](int depth) { return [=](int red, int, int blue) { return blue - red > depth; }; };
        const Pixels pale = Find(isDeep(40)), deep = Find(isDeep(90));
        EXPECT_GT(pale.count, 5 * Width) << rise;
        // Since y grows downwards, a smaller bottom means that the deep blue ends higher up than
        // the pale.
        EXPECT_LT(deep.bottom, pale.bottom) << rise;
        EXPECT_GT(deep.count, former) << rise;
        former = deep.count;
    }
}

TEST_F(ViewWithHelpers, PicturesOfAPartFollowOneAnother)
{
    constexpr unsigned Side = 4, Delay = 100, Pause = 300, Runs = 2;
    constexpr unsigned char Colours[][3] = {{255, 0, 0}, {0, 255, 0}, {0, 0, 255}};
    auto* const pictures = new QRTVizAnimatedTexture(Side, Side, QRTPixelsRGB);
    for (const auto& colour : Colours) {
        std::vector<unsigned char> pixels;
        for (unsigned i = 0; i < Side * Side; ++i)
            pixels.insert(pixels.end(), colour, colour + 3);
        pictures->AddFrame(new QRTTexturePixelImage(Side, Side, QRTPixelsRGB, pixels.data()));
    }
    pictures->SetFrameDelay(Delay);
    pictures->SetTermDelay(Pause);
    pictures->SetIterationMax(Runs);

    const float points[] = {-5, -5, 0, 5, -5, 0, 5, 5, 0, -5, 5, 0}, normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    auto* const board = new QRT3DCustomRep;
    board->AddGP(
        new QRT3DFaceGP(points, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1),
        MakeLook(QRTGraphicAttributeSet::SolidType, 255, 255));
    // Replacing the colour and taking the nearest pixel keeps the pictures' pure colours, so the
    // largest channel tells which one is shown.
    board->SetGraphicMaterial(new QRTGraphicMaterial(pictures, QRTTextureReplace, QRTTextureNearest, QRTTextureNearest,
                                                     QRTMappingInScene, QRTTextureRepeat, QRTTextureRepeat));
    board->SetMaterialInheritance(1);
    Show(*board, 8);
    viewer->GetMain3DViewpoint()->Set({0, 0, 40}, {0, 0, -1}, {0, 1, 0});
    UseMode(Shading | Materials);

    QRTTestInput time(*static_cast<QRTGraphicWindow*>(viewer->GetSupport())->GetDrawingArea());
    viewer->Draw();
    std::string shown;
    // Two runs of 3 * 100 + 300 make 1200, so there are 12 samples. In each run red and green get
    // one and blue four, its own and three in the pause: RGBBBB, twice.
    for (unsigned passed = 0; passed < Runs * (3 * Delay + Pause); passed += Delay) {
        // The first wait of 1 puts the samples at 1, 101, 201 and so on, just after each change
        // and not right on it.
        time.Wait(passed ? Delay : 1);
        const auto image =
            QRTRef<QRTPixelImage>::Take(viewer->GetSupport()->GrabPixelImage(Width / 2, Height / 2, 1, 1, nullptr, 0));
        const unsigned char* const pixel = image->GetPixelsToRead();
        // The position of the largest of the three bytes picks the letter.
        shown += "RGB"[std::max_element(pixel, pixel + 3) - pixel];
    }
    EXPECT_EQ(shown, "RGBBBBRGBBBB");
}

/// However long it takes to draw.
TEST_F(ViewWithHelpers, AFrameShowsOnePictureOfAnAnimatedTexture)
{
    struct Asked : QRTVizAnimatedTexture
    {
        using QRTVizAnimatedTexture::QRTVizAnimatedTexture;
        // Notes each time it is asked for. The pause of 2 milliseconds makes sure that a clock
        // read anew for the next box would give another time.
        QRTTexturePixelImage* GetPictureAt(std::uint64_t time, std::uint64_t& until) override
        {
            times.push_back(time);
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
            return QRTVizAnimatedTexture::GetPictureAt(time, until);
        }
        std::vector<std::uint64_t> times;
    };
    auto* const pictures = new Asked(4, 4, QRTPixelsRGB);
    pictures->AddFrame(new QRTTexturePixelImage(4, 4, QRTPixelsRGB));
    const auto end = [](QRTTexturePixelImage* image) { image->SubReference(), image->Destroy(); };
    const std::unique_ptr<QRTTexturePixelImage, decltype(end)> held(pictures, end);
    // The reference that the deleter of held gives back; the test reads the list of times after
    // each drawing and so needs the texture to stay.
    pictures->AddReference();
    for (int i = 0; i < 2; ++i) {
        QRT3DRep* const box = Boxes::MakeBoxByNormals(false);
        box->SetGraphicMaterial(new QRTGraphicMaterial(pictures, QRTTextureReplace, QRTTextureNearest,
                                                       QRTTextureNearest, QRTMappingInScene, QRTTextureRepeat,
                                                       QRTTextureRepeat));
        box->SetMaterialInheritance(1);
        Show(*box, 8);
    }
    UseMode(Shading | Materials);
    viewer->Reframe();
    for (int frame = 0; frame < 2; ++frame) {
        // Forgets what was asked during earlier drawings, so that only the requests of this one
        // frame are compared.
        pictures->times.clear();
        viewer->GetSupport()->Draw();
        // A single request would equal itself and prove nothing, and an empty list has no first
        // element to compare with.
        ASSERT_GT(pictures->times.size(), 1u);
        EXPECT_EQ(std::ranges::count(pictures->times, pictures->times[0]), std::ssize(pictures->times));
    }
}
