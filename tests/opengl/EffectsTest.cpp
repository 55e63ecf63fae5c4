// What is drawn over a scene, or shown in it: mirrors, glow, highlight, shade in corners, and parts that move in a picture
// that stays.

#include "Boxes.h"
#include "KeptPictures.h"
#include "SecondProcess.h"
#include "card/DriverEntry.h"
#include "card/QRTDriver.h"
#include "clipping/FilterChanges.h"
#include "clipping/QRTVisClippingFilter.h"
#include "environments/QRTVisAdvancedHighlightData.h"
#include "environments/QRTVisGlowingData.h"
#include "environments/QRTVisInfiniteEnvGridOverload.h"
#include "environments/QRTVisInfiniteEnvironment.h"
#include "environments/QRTVisSSAOGIEnvData.h"
#include "files/QRTReadVrx.h"
#include "files/QRTWriteVrx.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "images/QRTPixelImage.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTIShader.h"
#include "looks/ShadowChanges.h"
#include "looks/ViewModes.h"
#include "mathematics/QRTMathConstants.h"
#include "primitives2d/QRT2DLineGP.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/QRT2DCustomRep.h"
#include "reps2d/QRT2DTo3DRep.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "reps3d/QRT3DMirrorRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "system/QRTLibraries.h"
#include "system/QRTRef.h"
#include "system/QRTUnicodeString.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <functional>
#include <limits>
#include <set>
#include <utility>
#include <vector>

namespace {

// KeepPicture, the image and the pixel arithmetic below share these two sizes. Pixels are three
// bytes each with no padding between rows, so a picture is 3 * 240 * 160 = 115200 bytes and the
// pixel in column c of row r begins at byte 3 * (240 * r + c).
constexpr int Width = 240, Height = 160;

// The channels are int rather than bytes, so tests can subtract and double them without wrapping:
// 2 * 220 is 440 here, and a difference may be negative.
struct Colour
{
    int red, green, blue;
    // A plain sum from 0 to 765, without weights for the eye. Thresholds in the tests are in this
    // unit: the grey 200 200 200 would give 600 in full light.
    int GetBrightness() const { return red + green + blue; }
    bool operator==(const Colour&) const = default;
};
// Failure messages get their colours through this, both where a test streams one and where the
// test framework prints the two sides of a comparison.
std::ostream& operator<<(std::ostream& out, const Colour& colour)
{
    return out << colour.red << ' ' << colour.green << ' ' << colour.blue;
}

/// One looks along y and a little down. Boxes are 10 wide, 6 deep and 4 high.
class Effects : public testing::Test
{
protected:
    // A local support serves as the pattern: it gets the viewpoint and the background colour, and
    // createSupport makes from it the one that draws into the image. The background matters to
    // many tests: with 0.2, 0.3 and 0.4 its blue is about twice its red, so that empty places can
    // be told from red, green and grey boxes.
    Effects()
    {
        view->SetMain3DViewpoint(1);
        view->AddRep(scene);
        // The eye is 80 before the origin and 20 above it, and the sight falls by 0.25 for each
        // unit along y. After 80 units it has fallen by 20, so the middle of the picture shows the
        // origin.
        view->Set({0, -80, 20}, {0, 1, -0.25f}, {0, 0, 1});
        view->SetFocus(80);
        view->SetAngle(20);
        QRTSupport like(Width, Height, nullptr);
        view->AddRef(); // for the support
        like.AddViewpoint(view.Get(), 1);
        like.SetBackgroundColor(0.2f, 0.3f, 0.4f);
        support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
        // Form bits add up when they are set, so the old form is cleared first. The tests that
        // change the form keep to the same two steps.
        support->SetViewMode(QRTViewMode::AnyForm, 0);
        support->SetViewMode(QRTViewMode::Shading | QRTViewMode::Materials, 1);
    }
    // The support goes first, while the viewpoint and the parts that it draws still exist. Then
    // parts are taken out of their parents before they are destroyed. The loops take bags and
    // mirrors out of the scene, so a test that hangs one of them elsewhere puts it back before it
    // ends.
    ~Effects() override
    {
        support = nullptr;
        // Some tests add parts to the highlight and leave them there. They are taken out here,
        // before the parts themselves are destroyed.
        view->EmptyHighlightBag();
        view->RemoveRep(scene);
        for (QRT3DBagRep* const bag : bags)
            scene->RemoveChild(*bag);
        for (QRT3DBagRep* const bag : bags) {
            // The first child is the shape that AddShape put in. A test may append further
            // children to a bag, but this one has to stay at index 0, or the wrong part is
            // destroyed here.
            QRTRep* const box = (*bag->GetChildren())[0];
            bag->RemoveChild(*box);
            box->Destroy();
            bag->Destroy();
        }
        for (QRT3DMirrorRep* const mirror : mirrors) {
            scene->RemoveChild(*mirror);
            mirror->Destroy();
        }
        scene->Destroy();
    }

    // Gives the bag round the box and not the box itself: place and colour belong to the bag, so
    // tests move and paint that. The box is its first child. The sphere of radius 7 holds the
    // whole box, whose half diagonal is the root of 25 + 9 + 4, about 6.2.
    QRT3DBagRep* AddBox(const QRTMathVectorf& place, int red, int green, int blue)
    {
        QRT3DRep* const box = Boxes::MakeStoredBox();
        box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
        return AddShape(*box, place, red, green, blue);
    }
    /// A box that sends out its own colour, whatever light falls on it.
    void AddLamp(const QRTMathVectorf& place, std::array<float, 3> colour)
    {
        constexpr float None[] = {0, 0, 0};
        auto* const material = new QRTGraphicMaterial(colour.data(), None, None, 0.5f, 1, 0, 0, 0, 0);
        material->SetMaterialPropertiesActivation(1);
        QRT3DRep& lamp = static_cast<QRT3DRep&>(*(*AddBox(place, 255, 255, 255)->GetChildren())[0]);
        lamp.SetGraphicMaterial(material);
        lamp.SetMaterialInheritance(1);
    }
    // Hangs the shape into the scene in a bag of its own, whose colour replaces that of the shape
    // by the inheritance mode. From here on the fixture owns both: the destructor destroys the
    // shape with its bag, so the caller must not. A test that wants the shape's own look sets the
    // inheritance mode to 0 afterwards.
    QRT3DBagRep* AddShape(QRT3DRep& shape, const QRTMathVectorf& place, int red, int green, int blue)
    {
        auto* const bag = new QRT3DBagRep;
        bag->AddChild(shape);
        bag->SetMatrix(QRT4x4Matrix(place));
        bag->SetColor(QRTGraphicAttributeSet::DirectColor);
        bag->SetColorRGBA(red, green, blue, 255);
        bag->SetInheritanceMode(QRTInheritance::Color);
        scene->AddChild(*bag);
        bags.push_back(bag);
        return bag;
    }
    /// From one corner along two sides.
    QRT3DMirrorRep* AddMirror(const QRTMathPointf& corner, const QRTMathVectorf& a, const QRTMathVectorf& b)
    {
        std::vector<float> vertices;
        for (const QRTMathPointf& point : {corner, corner + a, corner + a + b, corner + b})
            vertices.insert(vertices.end(), {point.x, point.y, point.z});
        const QRTMathVectorf normal = a ^ b;
        const float across[] = {normal.x, normal.y, normal.z};
        // Indices count floats, not points, so point n begins at 3 * n. The points go round the
        // border, while a strip needs them crosswise: corner, corner + a, corner + b, corner + a +
        // b, which are 0, 3, 9 and 6. With 0, 3, 6, 9 the two triangles would overlap and leave a
        // gap.
        const int strip[] = {0, 3, 9, 6}, length = 4;
        mirrors.push_back(
            QRT3DMirrorRep::CreateRep(vertices.data(), 12, across, nullptr, 0, strip, 1, &length, nullptr, 0, nullptr));
        scene->AddChild(*mirrors.back());
        return mirrors.back();
    }

    // The result is a copy, which later pictures leave alone. GetColour reads the image itself and
    // so sees the latest picture, whatever vectors a test still holds. Whoever compares colours of
    // two pictures reads the first ones before drawing again.
    std::vector<unsigned char> Draw()
    {
        support->Draw();
        const std::vector pixels(image->GetPixelsToRead(), image->GetPixelsToRead() + 3 * Width * Height);
        KeepPicture(pixels, Width);
        return pixels;
    }
    /// Where a point of the scene is seen.
    Colour GetColour(const QRTMathPointf& point, int right = 0, int up = 0) const
    {
        QRTMathPoint2Df pixel;
        view->ComputePixelFromModel(point, pixel, Width, Height, 4, 1);
        const int row = Height - 1 - static_cast<int>(pixel.y) + up, column = static_cast<int>(pixel.x) + right;
        const unsigned char* const colour = image->GetPixelsToRead() + 3 * (Width * row + column);
        return {colour[0], colour[1], colour[2]};
    }

    /// By how much it makes the point brighter.
    int GetGlow(QRTVisInfiniteEnvironment& ambiance, const QRTMathPointf& point)
    {
        int brightness[2];
        for (const unsigned isOn : {0u, 1u}) {
            QRTVisGlowingData glow;
            glow._activationOnScene = isOn;
            ambiance.SetGlow(glow);
            Draw();
            brightness[isOn] = GetColour(point).GetBrightness();
        }
        return brightness[1] - brightness[0];
    }

    const QRTRef<QRT3DViewpoint> view = QRTMake<QRT3DViewpoint>();
    // A bare pointer, owned by the fixture: it is destroyed last of the parts, after the bags and
    // mirrors have left it.
    QRT3DBagRep* const scene = new QRT3DBagRep;
    std::vector<QRT3DBagRep*> bags;
    std::vector<QRT3DMirrorRep*> mirrors;
    const QRTRef<QRTPixelImage> image = QRTMake<QRTPixelImage>(Width, Height, QRTPixelsRGB);
    // Declared after the image and the view, which it uses, so that it would also be the first of
    // them to go if the destructor didn't release it already.
    QRTRef<QRTSupport> support;
};

/// An ambiance without a ground.
class ShadeInCorners : public Effects
{
protected:
    // The fixture below is complete by now, so the support exists. Without its ground the ambiance
    // adds no surface that could shade the boxes or be shaded by them.
    ShadeInCorners()
    {
        ambiance->RemovePlane();
        support->SetInfiniteEnvironment(ambiance.Get());
    }
    // Light and shade are set in one call, so the present light is read first and handed back as
    // it was. Without an argument the shade has the default values of its type. It may be called
    // again with others, as the tests that compare contrasts do.
    void Shade(const QRTVisSSAOGIEnvData& shade = {})
    {
        QRTVisGlobalIlluminationEnvData light;
        ambiance->GetGlobalIllumination(light);
        ambiance->SetGlobalIllumination(light, shade);
        ambiance->ActivateGlobalIllumination(1);
    }

    const QRTRef<QRTVisInfiniteEnvironment> ambiance =
        QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
};

/// A driver whose card knows no effects: all that is left out are these.
const SecondProcess withoutEffects("withoutEffects", [] {
    // The driver's question whether an extension is there gets the answer 0 for whatever name.
    // This has to stand before the scene is built, since that creates the support. The plus turns
    // the lambda into a plain function pointer, which is possible because it captures nothing.
    QRTSetEntryPoint(QRTInternal::QRTDriverLibraryName(), "Driver_IsOpenGLExtensionPresent",
                     reinterpret_cast<void*>(+[](const char*) -> std::uint16_t { return 0; }));
    // The fixture is abstract until it has a TestBody, so an empty one lets it be built outside
    // the test runner. Being derived, it also reaches the protected helpers.
    struct Scene : Effects
    {
        void TestBody() override {}
        // Asks for a blurred mirror, a shiny ground and both glows at once. None of them may spoil
        // the scene: the front of the box, at y = -3 since it is 6 deep, must still be bright.
        // Then a highlighted part has to look different although the advanced highlight was asked
        // for.
        void Try()
        {
            QRT3DBagRep* const marked = AddBox({0, 0, 0}, 200, 200, 200);
            AddMirror({-30, 20, -12}, {60, 0, 0}, {0, 0, 30})->SetBlurring(5, 2);
            support->ActivateMirroring(1);
            QRTVisGlowingData glow;
            glow._activationOnScene = glow._activationOnBackground = 1;
            const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create("Shiny"));
            ambiance->SetGlow(glow);
            support->SetInfiniteEnvironment(ambiance.Get());
            const std::vector<unsigned char> plain = Draw();
            const Colour before = GetColour({0, -3, 0});
            EXPECT_GT(before.GetBrightness(), 150) << before;

            support->ActivateAdvancedHighlight(1, {});
            marked->SetHighlightMode(1, 0);
            EXPECT_NE(Draw(), plain);
            EXPECT_NE(GetColour({0, -3, 0}), before);
        }
    } scene;
    scene.Try();
});

} // namespace

/// As other faces do, there.
TEST_F(Effects, MirrorsOnlyHideInViewsWithoutHiddenLines)
{
    AddBox({-15, 0, 0}, 220, 40, 40);
    AddBox({15, 30, 0}, 40, 220, 40); // behind the mirror
    AddMirror({-30, 20, -12}, {60, 0, 0}, {0, 0, 30});
    support->ActivateMirroring(1);
    for (const int mode : {QRTViewMode::WithoutHidden, QRTViewMode::HidingFaces}) {
        support->SetViewMode(QRTViewMode::AnyForm, 0);
        support->SetViewMode(mode, 1);
        const std::vector<unsigned char> pixels = Draw();
        // The first pixel of the buffer is a corner of the picture, where nothing stands. The
        // point at height 12 lies on the mirror, which reaches from -12 to 18, and above the
        // boxes.
        EXPECT_EQ(GetColour({0, 20, 12}), (Colour{pixels[0], pixels[1], pixels[2]})) << mode << ": the background";
        int redCount = 0, greenCount = 0;
        for (std::size_t i = 0; i < pixels.size(); i += 3) {
            // One channel must be more than twice the other. A red of 220 against 40 passes, while
            // the background with about 51 red and 76 green counts for neither.
            redCount += pixels[i] > 2 * pixels[i + 1];
            greenCount += pixels[i + 1] > 2 * pixels[i];
        }
        EXPECT_GT(redCount, 20) << mode;
        EXPECT_EQ(greenCount, 0) << mode;
    }
}

TEST_F(Effects, MirrorsThatAreWiresReflectNothing)
{
    AddBox({0, 0, 0}, 220, 40, 40);
    AddMirror({-30, 20, -12}, {60, 0, 0}, {0, 0, 30});
    support->SetViewMode(QRTViewMode::AnyForm, 0);
    support->SetViewMode(QRTViewMode::Wireframe, 1);
    // Drawn before mirrors are asked for, so the comparison with the next picture shows whether
    // asking for them changes a single byte.
    const std::vector<unsigned char> plain = Draw();
    support->ActivateMirroring(1);
    EXPECT_EQ(Draw(), plain);
}

// The mirror lies at y = 20, so what stands at y appears at 40 - y. The backs of the boxes at y =
// 3 are therefore seen at y = 37, which is where the two points are.
TEST_F(Effects, MirrorsShowWhatStandsBeforeThem)
{
    AddBox({-15, 0, 0}, 220, 40, 40);
    AddBox({15, 0, 0}, 40, 220, 40);
    AddMirror({-30, 20, -12}, {60, 0, 0}, {0, 0, 30});                         // behind both
    const QRTMathPointf behindRed(-15, 40 - 3, 1), behindGreen(15, 40 - 3, 1); // where their backs appear
    support->ActivateMirroring(1);
    for (const int samples : {0, 1}) {
        support->SetAntiAliasingMode(samples);
        Draw();
        const Colour red = GetColour(behindRed), green = GetColour(behindGreen);
        EXPECT_GT(red.red, 2 * red.green) << red;
        EXPECT_GT(green.green, 2 * green.red) << green;
        // The boxes end at x = -10 and begin at x = 10, so at x = 0 the mirror has nothing but the
        // background to show, and that is more blue than red.
        const Colour empty = GetColour({0, 40, 1}); // between them it shows the background
        EXPECT_GT(empty.blue, empty.red) << empty;
    }

    // It follows what moves, and is a plain face where nobody asks for mirrors
    bags[0]->SetMatrix(QRT4x4Matrix(QRTMathVectorf(-15, 0, -30)));
    Draw();
    EXPECT_LT(GetColour(behindRed).red, 80);
    support->ActivateMirroring(0);
    Draw();
    // Without mirroring both points lie on the same flat face in the same light, so their colours
    // must be equal and not just alike.
    EXPECT_EQ(GetColour(behindRed), GetColour(behindGreen));

    // Where the ground alone mirrors they are looked for once they are asked for again
    support->SetInfiniteEnvironment(QRTString("Heat"));
    // This picture is drawn while mirrors of the scene are off but the surroundings are there.
    // What the support learns about the scene now must not keep it from finding the mirror in the
    // picture after the next call.
    Draw();
    support->ActivateMirroring(1);
    Draw();
    const Colour green = GetColour(behindGreen);
    EXPECT_GT(green.green, 2 * green.red) << green;
}

// The wall at y = 20 shows the reverse of the small mirror at y = 4, which therefore appears at y
// = 36. There the background has to be seen, and not a blank face. The box's back, at y = 3,
// appears at 37 and is red where the small mirror, which ends at x = 3, leaves it free.
TEST_F(Effects, MirrorsShowTheSurroundingsInEachOther)
{
    AddBox({0, 0, 0}, 220, 40, 40);
    AddMirror({-30, 20, -12}, {60, 0, 0}, {0, 0, 30});
    AddMirror({-3, 4, -1.5f}, {6, 0, 0}, {0, 0, 3}); // on the back of the box
    support->ActivateMirroring(1);
    for (const int samples : {1, 8}) {
        support->SetNbJitteringSamples(samples);
        Draw();
        const Colour inBoth = GetColour({0, 40 - 4, 0}), besideIt = GetColour({4, 40 - 3, 0});
        EXPECT_GT(inBoth.blue, inBoth.red + 20) << inBoth;
        EXPECT_GT(besideIt.red, 2 * besideIt.green) << besideIt;
    }
}

// The mirror cuts through the box at half its height, so wall and reflection meet in the plane z =
// 0. What lies below the plane must not get into the reflection, or one would look into the box at
// that seam.
TEST_F(Effects, BodiesInAMirrorAreWholeWhereTheyMeetIt)
{
    QRT3DBagRep* const box = AddBox({0, 0, 0}, 220, 40, 40);
    AddMirror({-30, -30, 0}, {60, 0, 0}, {0, 60, 0});
    support->ActivateMirroring(1);
    // A quarter turn about z: the side of length 10 now runs along y, and the front stands at y =
    // -5 instead of -3.
    box->SetMatrix(
        QRT4x4Matrix({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, 0})); // so deep that one would see its lid from below
    // From y = -85 the sight falls by 20 on its 80 units to y = -5 and so meets the seam. The tiny
    // angle set next enlarges it until 21 pixels above each other show nothing but wall and
    // reflection, hence two colours at most.
    view->Set({0, -85, 20}, {0, 1, -0.25f}, {0, 0, 1});
    view->SetAngle(0.5f);
    Draw();
    std::set<int> colours;
    for (int up = -10; up <= 10; ++up)
        colours.insert(GetColour({0, -5, 0}, 0, up).red);
    EXPECT_LE(colours.size(), 2u) << "the wall and its reflection, and nothing from inside";

    // The floor of one that stands on it doesn't show there
    view->SetAngle(20);
    box->SetColorRGBA(220, 40, 40, 60);
    box->SetTransparentMode(1);
    box->SetInheritanceMode(QRTInheritance::Color | QRTInheritance::Alpha);
    std::vector<Colour> seen;
    // The box is 4 high, so its floor is at -0.001 in the first picture and exactly in the plane
    // of the mirror in the second. Seen through the glassy box the two must look the same, though
    // in the second case the depths of floor and mirror coincide.
    for (const float height : {1.999f, 2.f}) {
        box->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, height)));
        Draw();
        seen.push_back(GetColour({0, 0, 0}));
    }
    EXPECT_EQ(seen[0], seen[1]);
}

// Two boxes are cut in their middle and seen in a floor, then many narrow bars. The first part
// asks that the border of cut faces is drawn in the reflection too, the second that edges there
// are no thicker or denser than a picture of crowded bars can bear.
TEST_F(Effects, MirrorsShowEdgesAndSectionsAsTheSceneDoes)
{
    constexpr int BarCount = 40, Reach = 8; // pixels
    AddMirror({-30, -30, -3}, {60, 0, 0}, {0, 60, 0});
    support->ActivateMirroring(1);
    // The mirror at z = -3 turns a height z into -6 - z. The boxes touch at z = 2, so their joint
    // is seen at -8.
    const QRTMathPointf reflected(0, 0, -8);
    // Sets the edges on or off, draws, and adds up the red of 17 pixels side by side round the
    // reflected point. The edge mode stays as it was set, and the picture can be examined
    // afterwards.
    const auto getRed = [&](bool hasEdges) {
        support->SetViewMode(QRTViewMode::Edges, hasEdges);
        Draw();
        int sum = 0;
        for (int i = -Reach; i <= Reach; ++i)
            sum += GetColour(reflected, i).red; // edges are blue
        return sum;
    };
    const float middle[] = {0, 0, 0}, behind[] = {0, 1, 0};
    const int unused = 0;
    const auto cut = QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, middle, behind, &unused));
    auto* const parts = new QRT3DFilterBagRep;
    parts->AddFilter(cut.Get());
    // With inheritance 0 the black of the bag isn't handed down, so the boxes have their own look.
    // Being 4 high, one reaches from -2 to 2 and the other from 2 to 6.
    for (const float height : {0.f, 4.f}) // they touch each other
        AddBox({0, 0, height}, 0, 0, 0)->SetInheritanceMode(0);
    for (QRT3DBagRep* const box : bags) {
        scene->RemoveChild(*box);
        parts->AddChild(*box);
    }
    scene->AddChild(*parts);
    // Called for the picture and for switching the edges on; the sum isn't needed here.
    getRed(true);
    int darkest = std::numeric_limits<int>::max();
    // The line may fall a few pixels beside the computed one, so the darkest of seven rows counts.
    // Five pixels higher there is the plain cut face, which must be more than twice as bright.
    for (int up = -3; up <= 3; ++up)
        darkest = std::min(darkest, GetColour(reflected, 0, up).GetBrightness());
    EXPECT_LT(darkest, GetColour(reflected, 0, 5).GetBrightness() / 2) << "the border of both cut faces";
    scene->RemoveChild(*parts);
    // The bags return to the scene, where the destructor expects them, and are hidden so that they
    // don't stand before the bars that follow.
    for (QRT3DBagRep* const box : bags) {
        parts->RemoveChild(*box);
        scene->AddChild(*box);
        box->SetShowMode(1, 0);
    }
    parts->Destroy();

    for (int i = 0; i < BarCount; ++i) { // so close that their edges crowd
        // The three numbers are factors for the usual box of 10 by 6 by 4, so a bar is 0.6 wide, 6
        // deep and 8 high. With one bar every 0.8 there is 0.2 between neighbours, and the 40
        // reach from x = -16 to about 15.
        QRT3DRep* const bar = Boxes::MakePackedBoxOf({0.06f, 1, 2});
        bar->SetBoundingElement(QRT3DBoundingSphere({}, 6, 0));
        AddShape(*bar, {0.8f * static_cast<float>(i - BarCount / 2), 0, 4}, 0, 0, 0)->SetInheritanceMode(0);
    }
    // Edges are blue and take red away wherever they cover a bar. At least 70 percent of the red
    // must remain.
    EXPECT_GT(getRed(true), 0.7 * getRed(false));
}

/// As the base edges of bodies on a shiny ground do.
TEST_F(Effects, LinesInThePlaneOfAMirrorDontDarkenIt)
{
    AddMirror({-30, -30, 0}, {60, 0, 0}, {0, 60, 0})->SetBlurring(5, 2);
    support->ActivateMirroring(1);
    Draw();
    // Two pixels above the place where the line will be. The mirror is blurred, so a reflected
    // line would spread this far and change the colour.
    const Colour plain = GetColour({0, 0, 0}, 0, 2);
    const float ends[] = {-10, 0, 0, 10, 0, 0};
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::LineType);
    auto* const line = new QRT3DCustomRep(new QRT3DLineGP(ends, 2, 1, QRT3DLineGP::Polyline), look);
    line->SetBoundingElement(QRT3DBoundingSphere({}, 10, 0));
    AddShape(*line, {0, 0, 0}, 0, 0, 0);
    Draw();
    // Black where the line itself lies shows that it is drawn at all; otherwise the next
    // comparison would hold for a line that is missing.
    EXPECT_EQ(GetColour({0, 0, 0}).GetBrightness(), 0) << "it is seen itself";
    EXPECT_EQ(GetColour({0, 0, 0}, 0, 2), plain);
}

TEST_F(Effects, MirrorsAreAsSmoothAsThePicture)
{
    AddBox({0, 0, 0}, 220, 40, 40)->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0.4f, 0), QRTMathPointf()));
    AddMirror({-30, 20, -12}, {30, 0, 0}, {0, 0, 30});
    support->ActivateMirroring(1);
    // The second mirror begins at x = 0, where the first one ends, in the same plane. The measured
    // pixels lie eight to the left of that border and so in the first mirror in both rounds.
    for (const bool hasSecond : {false, true}) {
        if (hasSecond) // then each has its own number in the stencil buffer
            AddMirror({0, 20, -12}, {30, 0, 0}, {0, 0, 30});
        // Counts the different reds in a column of 17 pixels. Where a border is smoothed, mixtures
        // of box and background join the plain colours, so eight samples must bring at least three
        // more than one sample does.
        const auto countColours = [&](int samples) { // on an upright line through the reflected box alone
            support->SetNbJitteringSamples(samples);
            Draw();
            std::set<int> colours;
            for (int up = -8; up <= 8; ++up)
                colours.insert(GetColour({0, 40, 0}, -8, up).red);
            return colours.size();
        };
        const std::size_t plain = countColours(1);
        EXPECT_GT(countColours(8), plain + 2) << hasSecond;
    }
}

/// Also along its border, which is in parts of pixels there.
TEST_F(Effects, SmoothedMirrorsStayWhenOthersCome)
{
    AddBox({0, 0, 0}, 220, 40, 40)->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0.4f, 0), QRTMathPointf()));
    // Both sides are slanted a little, so the border runs across pixels instead of between them.
    // Its right end goes from x = 0 at the bottom to x = -1 at the top.
    AddMirror({-30, 20, -12}, {30, 0, 2}, {-1, 0, 30}); // ends in the middle of the reflected box
    support->ActivateMirroring(1);
    const struct
    {
        int antiAliasing, samples;
    } cases[] = {{1, 1}, {0, 8}};
    std::vector<std::vector<unsigned char>> alone;
    for (const bool hasSecond : {false, true}) {
        // The second mirror isn't seen itself; its mere presence makes the support handle more
        // than one. The pictures of the first round, drawn without it, are what those of the
        // second round are compared with.
        if (hasSecond)
            AddMirror({-60, 14, -12}, {0, -20, 0}, {0, 0, 20}); // beside the view
        for (const auto& [antiAliasing, samples] : cases) {
            support->SetAntiAliasingMode(antiAliasing);
            support->SetNbJitteringSamples(samples);
            const std::vector<unsigned char> pixels = Draw();
            if (hasSecond)
                EXPECT_TRUE(pixels == alone[samples > 1]) << samples;
            else
                alone.push_back(pixels);
        }
    }
}

// Two mirrors side by side at y = 14 show one half of the same box each. The back at y = 3 appears
// at 28 - 3 = 25. A third one beside the view makes sure that mirrors which aren't seen don't mix
// up the pictures of those that are.
TEST_F(Effects, EachMirrorHasItsOwnPictureAndBlur)
{
    AddBox({0, 0, 0}, 220, 40, 40);
    AddMirror({-24, 14, -12}, {23, 0, 0}, {0, 0, 30});
    QRT3DMirrorRep* const right = AddMirror({1, 14, -12}, {23, 0, 0}, {0, 0, 30});
    AddMirror({-60, 14, -12}, {0, -20, 0}, {0, 0, 20}); // beside the view
    support->ActivateMirroring(1);
    const std::vector<unsigned char> sharp = Draw();
    const QRTMathPointf leftHalf(-3, 28 - 3, 1), rightHalf(3, 28 - 3, 1);
    EXPECT_GT(GetColour(leftHalf).red, 2 * GetColour(leftHalf).green);
    EXPECT_GT(GetColour(rightHalf).red, 2 * GetColour(rightHalf).green);

    right->SetBlurring(6, 2);
    const std::vector<unsigned char> blurred = Draw();
    int changed[2] = {0, 0};
    // Counts pixels whose red changed noticeably, on the left under index 0 and on the right under
    // index 1. Blurring the right mirror may touch no more than two on the left, but must alter
    // over a hundred on the right.
    for (int i = 0; i < Width * Height; ++i)
        changed[i % Width > Width / 2] += std::abs(sharp[3 * i] - blurred[3 * i]) > 10;
    EXPECT_LT(changed[0], 3);
    EXPECT_GT(changed[1], 100);

    // As wide in a small view as in a large one, where it covers more pixels
    const auto measure = [&](float level) {
        right->SetBlurring(level, 2);
        const std::vector<unsigned char> pixels = Draw();
        int change = 0;
        for (std::size_t i = 0; i < pixels.size(); ++i)
            change += std::abs(sharp[i] - pixels[i]);
        return change;
    };
    // The levels are taken relative to the height: a level times 160 / 1000 is the blur in pixels,
    // so 500 / 160 = 3.125 makes half a pixel. If a blur that small were rounded to none or to a
    // whole pixel, one of the two comparisons below would fail.
    const int half = measure(500.f / Height), whole = measure(1000.f / Height);
    EXPECT_GT(half, 0);
    EXPECT_LT(half, 0.8 * whole) << "half a pixel, and a whole one";
}

TEST_F(Effects, MirrorsLookOnlyAtWhatTheyShow)
{
    // Draws nothing and counts how often it is asked to and lies in what is being looked at.
    // OkToDraw makes that decision from its bounding sphere, so the count tells whose eye it was
    // in.
    struct Part : QRT3DRep
    {
        void DrawShading(QRTRender& render, int inside) override { visits += OkToDraw(render, &inside); }
        int visits = 0;
    };
    auto* const part = new Part;
    part->SetBoundingElement(QRT3DBoundingSphere({}, 2, 0));
    AddShape(*part, {-10, 0, 0}, 220, 40, 40);
    support->ActivateMirroring(1);
    const struct
    {
        const char* what;
        float left;
        // The part is at x = -10 and each mirror is 25 wide. From -20 to 5 the mirror shows it, so
        // it is visited twice; from 15 to 40 the mirror is seen but can't show the part; the one
        // that begins at 100 isn't seen at all.
        int visits; // by the view, and by the mirror
    } cases[] = {{"shown", -20, 2}, {"beside the mirror", 15, 1}, {"a mirror out of view", 100, 1}};
    for (const auto& c : cases) {
        QRT3DMirrorRep* const mirror = AddMirror({c.left, 20, -12}, {25, 0, 0}, {0, 0, 30});
        // The picture in which a new mirror is first found may visit the part in another way, so
        // its visits are thrown away and those of the next picture count.
        Draw(); // looks for mirrors
        part->visits = 0;
        Draw();
        EXPECT_EQ(part->visits, c.visits) << c.what;
        // Hidden so that the next case has just its own mirror to deal with.
        mirror->SetShowMode(1, 0);
    }
}

// A mirror may be given paths to the parts that it shows. Told of the box alone it must lose the
// post, and told of both it must give the same picture as a mirror that shows the whole scene,
// with edges and without.
TEST_F(Effects, MirrorsShowThePartsThatTheyAreToldAsInTheScene)
{
    QRT3DBagRep* const box = AddBox({-12, 0, 0}, 220, 40, 40);
    auto* const post = new QRT3DCylinderRep({0, 0, -5}, {0, 0, 5}, 4);
    AddShape(*post, {12, 0, 0}, 40, 220, 40);
    QRT3DMirrorRep* const mirror = AddMirror({-30, 20, -12}, {60, 0, 0}, {0, 0, 30});
    support->ActivateMirroring(1);
    for (const int lines : {0, static_cast<int>(QRTViewMode::Edges)}) {
        support->SetViewMode(lines, 1);
        mirror->EmptyMirroredRep();
        const std::vector<unsigned char> all = Draw();
        // One path ends at a bag and the other at the shape itself, so both kinds have to work.
        // The paths begin at the scene, so the places of the bags on the way count as well.
        QRTRepPath toBox, toPost;
        toBox.AddRep(*scene); // a bag with all that it holds
        toBox.AddRep(*box);
        toPost.AddRep(*scene);
        toPost.AddRep(*bags[1]);
        toPost.AddRep(*post);
        mirror->DefineMirroredRep(toBox);
        EXPECT_NE(Draw(), all);
        mirror->AddMirroredRep(toPost);
        EXPECT_EQ(Draw(), all) << lines;
    }
    // Moved while the mirror still has its list. The picture must equal the one drawn afterwards
    // without a list, so parts from the list are followed and not kept where they were.
    box->SetMatrix(QRT4x4Matrix(QRTMathVectorf(-12, 0, 12)));
    const std::vector<unsigned char> moved = Draw();
    mirror->EmptyMirroredRep();
    EXPECT_EQ(Draw(), moved);
}

// The picture with one mirror hung under two bags must be that of two mirrors alike in each bag. A
// mirror therefore needs a reflection for every place in which it is seen, not one for each
// object.
TEST_F(Effects, AMirrorUnderSeveralBagsReflectsWhatStandsBeforeEach)
{
    AddBox({-12, 0, 0}, 220, 40, 40);
    AddBox({12, 0, 0}, 40, 220, 40);
    QRT3DMirrorRep* const first = AddMirror({0, 0, 0}, {22, 0, 0}, {0, 0, 30});
    QRT3DMirrorRep* const second = AddMirror({0, 0, 0}, {22, 0, 0}, {0, 0, 30});
    // They are taken out of the scene, so that they are seen through the doors alone. Their own
    // corner is the origin, and the matrix of a door puts them in place.
    scene->RemoveChild(*first);
    scene->RemoveChild(*second);
    support->ActivateMirroring(1);
    using Places = std::array<QRT4x4Matrix, 2>;
    const auto draw = [&](QRT3DMirrorRep& left, QRT3DMirrorRep& right, const Places& places) {
        QRT3DBagRep* const doors[] = {new QRT3DBagRep, new QRT3DBagRep};
        for (int i = 0; i < 2; ++i)
            doors[i]->SetMatrix(places[i]);
        doors[0]->AddChild(left);
        doors[1]->AddChild(right);
        for (QRT3DBagRep* const door : doors)
            scene->AddChild(*door);
        const std::vector<unsigned char> pixels = Draw();
        // The doors live for one picture. They are emptied before they are destroyed, since the
        // mirrors inside are used again by the next call.
        for (QRT3DBagRep* const door : doors) {
            scene->RemoveChild(*door);
            door->Empty();
            door->Destroy();
        }
        return pixels;
    };
    // The first pair is turned by about 11 degrees to either side, as 0.2 is the sine of that, so
    // the planes differ. The second pair lies in one plane, y = 16, with one of them out of view;
    // there the two could be taken for the same mirror though just one is seen.
    const Places ofCabinet = {QRT4x4Matrix({0.98f, 0.2f, 0}, {-0.2f, 0.98f, 0}, {0, 0, 1}, {-23, 16, -12}),
                              QRT4x4Matrix({0.98f, -0.2f, 0}, {0.2f, 0.98f, 0}, {0, 0, 1}, {1, 20, -12})};
    const Places onOneWall = {QRT4x4Matrix(QRTMathVectorf(-200, 16, -12)), // beside the view
                              QRT4x4Matrix(QRTMathVectorf(1, 16, -12))};
    for (const Places& places : {ofCabinet, onOneWall}) {
        const std::vector<unsigned char> twoMirrors = draw(*first, *second, places);
        EXPECT_EQ(draw(*first, *first, places), twoMirrors);
    }
    // Back into the scene, from which the destructor takes them.
    scene->AddChild(*first);
    scene->AddChild(*second);
}

/// Told in the frame of the eye, or in that of the scene: it is the same lamp.
TEST_F(Effects, MirrorsReflectTheLampsOfTheEye)
{
    AddBox({0, 0, 0}, 200, 200, 200);
    AddMirror({-30, 10, -2}, {60, 0, 0}, {0, -15, 26}); // it leans over the box and shows the top
    // The mirror goes through (10, -2) in y and z with the normal (0.866, 0.5). The middle of the
    // box's top at (0, 2) is 6.66 before it, and twice that along the normal leads to (11.5, 8.7).
    const QRTMathPointf reflectedTop(0, 11.5f, 8.7f);
    support->ActivateMirroring(1);
    // In the frame of the eye y is up and z points back from the sight. With these two directions
    // the same lamp can be told in the frame of the scene.
    const QRTMathVectorf up = view->GetUpDirection(), back = -QRTMathVectorf(view->GetSightDirection());
    // The lamp exists for this one picture. It has left the scene when the function returns, but
    // the image still shows its light, so GetColour may be used right after.
    const auto draw = [&](QRTLightSourceType type, QRTLightSourceMode mode, const QRTMathPointf& place,
                          const QRTMathVectorf& way) {
        constexpr float Cone = 30;
        QRT3DLightSourceRep* const lamp =
            QRT3DLightSourceRep::CreateRep(type, mode, place, QRTMathDirectionf(way), Cone);
        scene->AddChild(*lamp);
        std::vector<unsigned char> pixels = Draw();
        scene->RemoveChild(*lamp);
        lamp->Destroy();
        return pixels;
    };
    struct Case
    {
        const char* what;
        QRTLightSourceType type;
        // Place and direction in parts along the two axes of the eye. A bulb with 40 and -50 hangs
        // 40 above the eye and 50 ahead of it. The directions have length 1, as 0.64 + 0.36 = 1.
        float above, behind, upwards, backwards;
    } cases[] = {
        {"the sun", QRTDirectionalLight, 0, 0, 0.8f, 0.6f},
        {"a bulb", QRTPointLight, 40, -50, 0, 1},
        {"a spot", QRTSpotLight, 40, -50, -0.8f, -0.6f},
    };
    for (const Case& c : cases) {
        const std::vector<unsigned char> ofScene =
            draw(c.type, QRTLightOfScene, view->GetOrigin() + up * c.above + back * c.behind,
                 up * c.upwards + back * c.backwards);
        // Read before the second lamp is drawn, which overwrites the image. The limit of 300 makes
        // sure that the lamp really lights the reflected top, or two dark pictures would pass as
        // equal.
        const Colour expected = GetColour(reflectedTop);
        EXPECT_GT(expected.GetBrightness(), 300) << c.what;
        const std::vector<unsigned char> ofEye =
            draw(c.type, QRTLightOfEye, {0, c.above, c.behind}, {0, c.upwards, c.backwards});
        // Both ways of telling the lamp round differently, so steps of up to 3 are let through,
        // and up to nine bytes may differ by more.
        int changed = 0;
        for (std::size_t i = 0; i < ofEye.size(); ++i)
            changed += std::abs(ofEye[i] - ofScene[i]) > 3;
        EXPECT_LT(changed, 10) << c.what << ": " << GetColour(reflectedTop) << " in place of " << expected;
    }
}

/// Its picture is dark below and light above.
TEST_F(Effects, ChromeHangsInAFloorAndStandsInAWall)
{
    const unsigned char picture[] = {20, 20, 20, 220, 220, 220};
    auto* const chrome = new QRTGraphicMaterial(new QRTTexturePixelImage(1, 2, QRTPixelsRGB, picture),
                                                QRTTextureReplace, QRTTextureNearest, QRTTextureNearest,
                                                QRTMappingReflection, QRTTextureRepeat, QRTTextureRepeat);
    auto& box = static_cast<QRT3DRep&>(*(*AddBox({0, 0, 0}, 255, 255, 255)->GetChildren())[0]);
    box.SetGraphicMaterial(chrome);
    box.SetMaterialInheritance(1);
    AddMirror({-30, -30, -3}, {60, 0, 0}, {0, 50, 0});
    AddMirror({-30, 20, -3}, {60, 0, 0}, {0, 0, 30});
    support->ActivateMirroring(1);
    Draw();
    // The floor at z = -3 sends height 0 to -6. The wall at y = 20 sends the back of the box from
    // y = 3 to 37.
    const QRTMathPointf front(0, -3, 0), inFloor(0, -3, -6), inWall(0, 40 - 3, 1);
    EXPECT_LT(GetColour(front).GetBrightness(), 200);
    EXPECT_GT(GetColour(inFloor).GetBrightness(), 400);
    EXPECT_LT(GetColour(inWall).GetBrightness(), 200);
}

/// How much of the picture the lines of a grid cover: thick, and dashed.
TEST_F(Effects, GridsHaveTheirWidthsAndPatterns)
{
    AddBox({0, 0, 0}, 220, 40, 40);
    const auto grid = QRTRef<QRTVisInfiniteEnvGridOverload>::Take(
        QRTVisInfiniteEnvGridOverload::Create({0, 0, -4}, {0, 0, 1}, {1, 0, 0}, 60, 0));
    const std::vector<unsigned char> plain = Draw();
    support->PushOverloadInfiniteEnvironment(grid.Get());
    // Sets both looks on the same grid, draws, and counts pixels whose blue differs by more than
    // 12 from the picture without a grid. The background has about 102 blue, so black lines stand
    // out well from it.
    const auto count = [&](std::uint8_t width, std::uint8_t lineType) {
        grid->SetWidth(width, 1);
        grid->SetLineType(lineType, 1);
        const std::vector<unsigned char> drawn = Draw();
        int covered = 0;
        for (int i = 0; i < Width * Height; ++i)
            covered += std::abs(drawn[3 * i + 2] - plain[3 * i + 2]) > 12;
        return covered;
    };
    grid->SetGridStepNum(8, 0);
    grid->SetColor({0, 0, 0, 255}, {0, 0, 0, 255}, {0, 0, 0, 0});
    constexpr std::uint8_t Thick = 5, Dashed = 4;
    // The three counts come from three pictures drawn in this order. A line of width 5 must cover
    // over twice what one of width 1 does, and its dashes between a fifth and four fifths of the
    // unbroken line.
    const int thin = count(1, 1), thick = count(Thick, 1), dashed = count(Thick, Dashed);
    EXPECT_GT(thin, 200);
    EXPECT_GT(thick, 2 * thin);
    EXPECT_LT(dashed, thick * 4 / 5);
    EXPECT_GT(dashed, thick / 5);
}

/// A ground that stands among the surfaces has the same shadow and the same lines as one behind them all.
TEST_F(Effects, GroundsLookAlikeWithDepths)
{
    AddBox({0, 0, 0}, 220, 40, 40);
    AddBox({8, 9, 3}, 40, 40, 220);
    view->Set({30, -60, 55}, {-0.4f, 0.8f, -0.7f}, {0, 0, 1});
    const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create("DarkGrey"));
    QRTVisLightEnvData sun;
    sun._direction = QRTMathDirectionf(0.5f, 0.3f, -1);
    sun._shadowColor = QRTVisColor(0, 0, 0, 255);
    ambiance->AddLight(sun);
    support->SetInfiniteEnvironment(ambiance.Get());
    // Reads the data of the ground, changes mode and height and sets it again, so the rest stays
    // as the ambiance made it. At -2.5 the ground is half a unit below the lower box, so neither
    // mode has surfaces that coincide.
    const auto draw = [&](QRTVisPlaneEnvData::PositionMode mode) {
        QRTVisPlaneEnvData ground;
        ambiance->GetPlaneData(ground);
        ground._positionMode = mode;
        ground._origin.z = -2.5f;
        ambiance->SetPlane(ground);
        return Draw();
    };
    const std::vector<unsigned char> behind = draw(QRTVisPlaneEnvData::QRTVisPositionManual),
                                     among = draw(QRTVisPlaneEnvData::QRTVisPositionManualWithZBuffer);
    // Compares the red of 38400 pixels. Fewer than 40 may differ clearly, which leaves room for
    // borders that the two ways of drawing round differently.
    int different = 0;
    for (std::size_t i = 0; i < behind.size(); i += 3)
        different += std::abs(behind[i] - among[i]) > 12;
    EXPECT_LT(different, 40);
}

/// Also where they fade since they are seen flat.
TEST_F(Effects, GroundsHideWhatLiesBelowThem)
{
    AddBox({8, 0, 0}, 40, 40, 220);
    QRT3DBagRep* const buried = AddBox({-4, 0, -5}, 220, 40, 40);
    const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
    QRTVisPlaneEnvData ground;
    ground._positionMode = QRTVisPlaneEnvData::QRTVisPositionManualWithZBuffer;
    ground._baseRadius = 100;
    support->SetInfiniteEnvironment(ambiance.Get());
    struct Case
    {
        const char* what;
        float height; // of the eye
        int alpha;
        bool isHidden;
    };
    // The eye aims at the origin from each height, as the sight falls by height / 80 for each
    // unit. At height 5 the ground is seen flat and fades, yet must hide. With alpha 128, or from
    // below, the box has to be seen.
    for (const Case& c : {Case{"from above", 20, 255, true}, Case{"flat", 5, 255, true},
                          Case{"through a clear ground", 20, 128, false}, Case{"from below", -20, 255, false}}) {
        ground._color.SetAlpha(c.alpha);
        ambiance->SetPlane(ground);
        view->Set({0, -80, c.height}, {0, 1, c.height / -80}, {0, 0, 1});
        buried->SetShowMode(0, 0);
        const std::vector<unsigned char> with = Draw();
        buried->SetShowMode(1, 0);
        EXPECT_EQ(with == Draw(), c.isHidden) << c.what;
    }
}

/// They have no colour: one would see shadows and reflections through them.
TEST_F(Effects, GroundsShowTheirGridAloneBehindFacesThatOnlyHideLines)
{
    AddBox({0, 0, 0}, 220, 40, 40);
    view->Set({0, -60, 45}, {0, 0.8f, -0.6f}, {0, 0, 1});
    support->SetViewMode(QRTViewMode::AnyForm, 0);
    support->SetViewMode(QRTViewMode::HidingFaces, 1);
    for (const auto& [name, hasGrid] : {std::pair("CleanSpace", false), {"Shiny", false}, {"DarkGrey", true}}) {
        const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create(name));
        support->SetInfiniteEnvironment(ambiance.Get());
        Draw();
        // Samples the front of the box at about ninety places. Faces that only hide lines have no
        // colour, so an even ground shows evenly there, and a spread of more than 9 means that
        // grid lines cross behind it.
        std::vector<int> front; // of the box
        for (float x = -4.5f; x < 4.5f; x += 0.1f)
            front.push_back(GetColour({x, -3, -0.5f}).GetBrightness());
        const auto [darkest, brightest] = std::ranges::minmax(front);
        EXPECT_EQ(brightest - darkest > 9, hasGrid) << name << ' ' << darkest << ' ' << brightest;
    }
}

// Sun rays move by (0.5, -0.5) for each unit down, so the shadow of the middle of the box falls 12
// below at (6, -6). The left half shades about x = 1 to 6 and the right half 6 to 11, which is
// where the points at 2 and 9 lie.
TEST_F(Effects, GroundsLoseTheShadowOfWhatIsCutAway)
{
    AddBox({0, 0, 0}, 220, 40, 40);
    view->Set({0, -60, 45}, {0, 0.8f, -0.7f}, {0, 0, 1});
    const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create("DarkGrey"));
    QRTVisLightEnvData sun;
    sun._direction = QRTMathDirectionf(0.5f, -0.5f, -1);
    sun._shadowColor = QRTVisColor(0, 0, 0, 255);
    ambiance->AddLight(sun);
    QRTVisPlaneEnvData ground;
    ambiance->GetPlaneData(ground);
    ground._positionMode = QRTVisPlaneEnvData::QRTVisPositionManual;
    ground._origin.z = -12;
    ambiance->SetPlane(ground);
    support->SetInfiniteEnvironment(ambiance.Get());
    const QRTMathPointf left(2, -6, -12), right(9, -6, -12);
    const auto getShades = [&] {
        Draw();
        return std::pair(GetColour(left).GetBrightness(), GetColour(right).GetBrightness());
    };
    const auto whole = getShades();
    constexpr float middle[] = {0, 0, 0}, toRight[] = {1, 0, 0}, toLeft[] = {-1, 0, 0};
    // Keeps the half to which the direction points. With the left half gone its shadow must go
    // too: the point at 2 becomes lighter while that at 9 stays.
    support->AddClippingPlane(1, middle, toRight, 0);
    const auto one = getShades();
    // This plane takes the place of the one before. If both were in force nothing of the box would
    // remain, and neither point could be as dark as under the whole box.
    support->AddClippingPlane(1, middle, toLeft, 0);
    const auto other = getShades();
    // The counter tells that filters have changed, which makes grounds draw their shadows again.
    // Drawing a cut scene must not raise it by itself.
    const std::uint32_t changes = QRTInternal::filterChanges;
    Draw();
    EXPECT_EQ(QRTInternal::filterChanges, changes) << "all grounds would get their shadows anew in each frame";
    support->RemoveClippingPlane();
    EXPECT_EQ(getShades(), whole);
    EXPECT_GT(one.first, whole.first + 30);
    EXPECT_NEAR(one.second, whole.second, 9);
    EXPECT_NEAR(other.first, whole.first, 9);
    EXPECT_GT(other.second, whole.second + 30);
}

TEST_F(Effects, GroundsThatMirrorKeepTheirShadows)
{
    AddBox({0, 0, 0}, 220, 40, 40);
    const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create("Shiny"));
    support->SetInfiniteEnvironment(ambiance.Get());
    // The first picture may still build the shadows of the ground. The reference is the second
    // one, after which neither the picture nor the counter of shadow changes may move.
    Draw();
    const std::vector<unsigned char> before = Draw();
    const std::uint32_t changes = QRTInternal::shadowChanges;
    EXPECT_EQ(Draw(), before);
    EXPECT_EQ(QRTInternal::shadowChanges, changes) << "they would get them anew in each frame";
}

// In the automatic mode the ground places itself by the parts, so lifting the box by 12 would move
// it. The lock must hold it where it was.
TEST_F(Effects, AGroundMayBeHeldWhileItsPartsMove)
{
    QRT3DBagRep* const box = AddBox({0, 0, 0}, 220, 40, 40);
    view->Set({0, -60, 45}, {0, 0.8f, -0.7f}, {0, 0, 1});
    const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create("DarkGrey"));
    QRTVisPlaneEnvData ground;
    ambiance->GetPlaneData(ground);
    ground._positionMode = QRTVisPlaneEnvData::QRTVisPositionAutomatic;
    ground._gridActivation = 1;
    ambiance->SetPlane(ground);
    support->SetInfiniteEnvironment(ambiance.Get());
    const auto getFront = [&] { // nearer than the box
        std::vector<unsigned char> picture = Draw();
        picture.erase(picture.begin(), picture.end() - 3 * Width * 30);
        return picture;
    };
    const std::vector<unsigned char> before = getFront();
    // Locks are counted. After two of them one release still holds the ground, and the second lets
    // it follow the lifted box.
    support->LockGridPlaneAutoPosition(1);
    support->LockGridPlaneAutoPosition(1);
    box->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, 12)));
    EXPECT_EQ(getFront(), before);
    support->LockGridPlaneAutoPosition(0);
    EXPECT_EQ(getFront(), before) << "held twice";
    support->LockGridPlaneAutoPosition(0);
    EXPECT_NE(getFront(), before);
}

/// Grounds whose corners are shaded stand among the surfaces.
TEST_F(Effects, SheetsCoverTheGroundOnWhichTheyLie)
{
    constexpr float Side = 12, Bottom = -2;
    // Here the corners are already in the order that a strip needs, so the indices simply go up,
    // unlike in AddMirror.
    const float corners[] = {-Side, -Side, Bottom, Side, -Side, Bottom, -Side, Side, Bottom, Side, Side, Bottom};
    const float up[] = {0, 0, 1};
    const int strip[] = {0, 3, 6, 9}, length = 4;
    auto* const sheet = new QRT3DCustomRep;
    sheet->AddGP(new QRT3DFaceGP(corners, 12, up, 3, nullptr, 0, strip, 1, &length, nullptr, 0, nullptr, nullptr, 0,
                                 QRTViz3DFaceVertexBuffer::CopyVertices),
                 Boxes::faceLook);
    // The half diagonal of a square with half sides of 12 is 16.97, so a radius of 17 just holds
    // it.
    sheet->SetBoundingElement(QRT3DBoundingSphere({0, 0, Bottom}, 17, 0));
    AddShape(*sheet, {}, 220, 90, 30);
    for (const char* const name : {"CleanSpace", "Shiny"})
        for (const int hasGrid : {0, 1}) {
            const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create(name));
            QRTVisPlaneEnvData ground;
            ambiance->GetPlaneData(ground);
            ground._gridActivation = hasGrid;
            ambiance->SetPlane(ground);
            support->SetInfiniteEnvironment(ambiance.Get());
            // The first direction looks almost straight down. Its 0.01 along y keeps it from being
            // parallel to the up direction given below, with which no picture would be defined.
            for (const QRTMathVectorf& sight : {QRTMathVectorf(0, 0.01f, -1), QRTMathVectorf(0.3f, 0.5f, -0.9f),
                                                QRTMathVectorf(-0.7f, 0.4f, -0.5f), QRTMathVectorf(0.2f, 1, -0.2f)}) {
                // Scaled to a length of 110 and turned round, this is the way from the middle of
                // the sheet to the eye, so that the sheet is seen from the same distance in each
                // direction.
                const QRTMathVectorf back = sight * (-110 / sight.Length());
                view->Set({back.x, back.y, back.z + Bottom}, QRTMathDirectionf(sight), {0, 0, 1});
                Draw();
                int torn = 0;
                // Goes from -10 to 10 in both directions, 441 points, and stays two units away
                // from the border. A point counts as torn when its red is weak or less than twice
                // its blue, since the sheet has 220 red against 30 blue.
                for (float x = 2 - Side; x < Side - 1; ++x)
                    for (float y = 2 - Side; y < Side - 1; ++y) {
                        const Colour colour = GetColour({x, y, Bottom});
                        torn += colour.red < 150 || colour.red < 2 * colour.blue; // by the ground or its lines
                    }
                EXPECT_EQ(torn, 0) << name << ", grid " << hasGrid << ", " << sight.x << ' ' << sight.y << ' '
                                   << sight.z;
            }
        }
}

TEST_F(Effects, WhatShinesByItselfGlows)
{
    AddLamp({0, 0, 0}, {1, 0.5f, 0.2f});
    AddBox({25, 0, 0}, 90, 90, 90);

    const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
    ambiance->RemovePlane();
    support->SetInfiniteEnvironment(ambiance.Get());
    Draw();
    const QRTMathPointf above(0, 0, 2), far(-25, 0, 12), other(25, -3, 0);
    // Read from the picture without a glow: four pixels above the lamp, far away from it, and on a
    // grey box that doesn't shine.
    const Colour before = GetColour(above, 0, 4), farBefore = GetColour(far), otherBefore = GetColour(other);

    QRTVisGlowingData glow;
    glow._activationOnScene = 1;
    glow._effectSizeOnScene = 20;
    ambiance->SetGlow(glow);
    for (const int samples : {0, 1}) {
        support->SetAntiAliasingMode(samples);
        Draw();
        const Colour after = GetColour(above, 0, 4);
        EXPECT_GT(after.red, before.red + 30) << after;
        // The lamp has more red than blue, so its halo must add more red as well. A white or grey
        // halo would pass the comparison before but not this one.
        EXPECT_GT(after.red - before.red, after.blue - before.blue) << after;
        EXPECT_NEAR(GetColour(far).GetBrightness(), farBefore.GetBrightness(), 3);
        EXPECT_NEAR(GetColour(other).GetBrightness(), otherBefore.GetBrightness(), 6);
    }
    const std::vector<unsigned char> still = Draw();
    // During a manipulation a view may save effort, but the glow must be the same to the last
    // byte. The manipulation is ended again, as the support goes on to be used in the destructor.
    support->GetLetter()->StartManipulation(); // somewhere: pictures are as good as ever
    EXPECT_EQ(Draw(), still);
    support->GetLetter()->StopManipulation();
}

/// On a box that mirrors a lamp into the eye.
TEST_F(Effects, ShineGlowsAsStronglyAsLightArrives)
{
    AddBox({0, 0, 0}, 90, 90, 90);
    const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
    ambiance->RemovePlane();
    support->SetInfiniteEnvironment(ambiance.Get());
    struct Case
    {
        const char* name;
        QRTMathDirectionf axis;
        float exponent, fading;
        bool arrives;
    };
    // From the lamp to the point the way rises by 19.25 on 77, which is 0.25 on 1, so the first
    // axis hits it nearly in the middle of the cone. The second points 45 degrees aside, where an
    // exponent of 60 leaves hardly any light and an exponent of 0 leaves it whole.
    const QRTMathDirectionf ahead(0, 1, 0.24f), aside(1, 1, 0.24f);
    for (const Case& lamp : {Case{"in the middle of the cone", ahead, 60, 1, true},
                             {"even", aside, 0, 1, true},
                             {"beside the middle", aside, 60, 1, false},
                             {"far", ahead, 0, 50, false}}) {
        QRT3DLightSourceRep* const light =
            QRT3DLightSourceRep::CreateRep(QRTSpotLight, QRTLightOfScene, {0, -80, -18.5f}, lamp.axis, 80);
        light->SetSpotLightParameters(80, lamp.exponent);
        light->SetAttenuationParameters(lamp.fading, 0, 0);
        // Two of the three colours of the light are black, so it has nothing but the third to make
        // the box shine with. Whatever glows comes from there.
        const float none[] = {0, 0, 0, 1}, dim[] = {0.3f, 0.3f, 0.3f, 1};
        light->SetColorParameters(none, none, dim);
        scene->AddChild(*light);
        const int glow = GetGlow(*ambiance, {0, -3, 0.75f});
        if (lamp.arrives)
            EXPECT_GT(glow, 30) << lamp.name;
        else
            EXPECT_NEAR(glow, 0, 6) << lamp.name;
        scene->RemoveChild(*light);
        light->Destroy();
    }
}

TEST_F(Effects, WhatGlowsIsAsBrightInMirrors)
{
    AddLamp({-15, 0, 0}, {0.5f, 0.25f, 0.1f});
    AddBox({15, 0, 0}, 90, 90, 90);
    AddMirror({-30, 20, -12}, {60, 0, 0}, {0, 0, 30});
    support->ActivateMirroring(1);
    const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
    ambiance->RemovePlane();
    support->SetInfiniteEnvironment(ambiance.Get());
    // The wall at y = 20 shows the backs of both boxes at y = 37: that of the lamp at x = -15 and
    // that of the grey box at 15.
    const QRTMathPointf lamp(-15, -3, 0), itsBack(-15, 40 - 3, 1), otherBack(15, 40 - 3, 1);
    Draw();
    const Colour dull = GetColour(itsBack), other = GetColour(otherBack);
    QRTVisGlowingData glow;
    glow._activationOnScene = 1;
    // With either strength the reflected lamp has to be about as bright as the lamp itself, within
    // 40 steps. A glow that was added twice, or left out in the mirror, would separate them. The
    // grey box must stay as it was.
    for (const float strength : {1.f, 0.5f}) {
        glow._effectCoefOnScene = strength;
        ambiance->SetGlow(glow);
        Draw();
        const Colour seen = GetColour(lamp), reflected = GetColour(itsBack);
        EXPECT_GT(reflected.red, dull.red + 60) << reflected;
        EXPECT_NEAR(reflected.red, seen.red, 40) << seen << reflected;
        EXPECT_NEAR(reflected.green, seen.green, 40) << seen << reflected;
        EXPECT_NEAR(GetColour(otherBack).GetBrightness(), other.GetBrightness(), 6);
    }
}

/// Of a small lamp in the dark.
TEST_F(Effects, HalosAreSmoothHoweverManyPassesTheyTake)
{
    AddLamp({0, 0, 0}, {0.5f, 0.4f, 0.2f});
    // The eye is 200 away and 50 high, with the same slope of 0.25, so the lamp is still in the
    // middle but small, and its halo covers mostly background.
    view->Set({0, -200, 50}, {0, 1, -0.25f}, {0, 0, 1});
    const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
    ambiance->RemovePlane();
    support->SetInfiniteEnvironment(ambiance.Get());
    QRTVisGlowingData glow;
    glow._activationOnScene = 1;
    glow._effectSizeOnScene = 40;
    std::vector<int> lamps;
    for (const int passes : {2, 4}) {
        glow._numPassOnScene = passes;
        ambiance->SetGlow(glow);
        Draw();
        const QRTMathPointf front(0, -3, 0);
        lamps.push_back(GetColour(front).GetBrightness());
        int grain = 0, strength = 0, count = 0;
        for (int up = 7; up < 12; ++up)
            for (int right = -12; right <= 12; ++right, ++count) {
                const int red = GetColour(front, right, up).red;
                // Twice a pixel less both its neighbours is 0 on an even slope and large where
                // pixels jump. Over 125 pixels it has to average under 4, while the halo itself
                // adds more than 4 on average against a pixel of the same row 100 columns to the
                // left.
                grain += std::abs(2 * red - GetColour(front, right - 1, up).red - GetColour(front, right + 1, up).red);
                strength += red - GetColour(front, -100, up).red;
            }
        EXPECT_GT(strength, 4 * count) << passes;
        EXPECT_LT(grain, 4 * count) << passes;
    }
    // More passes may make the halo smoother, but mustn't make the lamp brighter.
    EXPECT_NEAR(lamps[0], lamps[1], 10);
}

/// A lamp, and a pane before it.
TEST_F(Effects, WhatGlowsDoesSoThroughGlass)
{
    AddLamp({0, 0, 0}, {0.5f, 0.25f, 0.1f});
    // On its way to the lamp's front the sight passes y = -10 at a height of about 1.8, so it goes
    // through the pane, which reaches from 0 to 4.
    QRT3DBagRep* const pane = AddBox({0, -10, 2}, 90, 90, 90);
    pane->SetInheritanceMode(QRTInheritance::Color | QRTInheritance::Alpha);
    const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
    ambiance->RemovePlane();
    support->SetInfiniteEnvironment(ambiance.Get());
    // The glow is measured as a difference, so the colour that the pane adds is in both pictures
    // and drops out. At 255 the pane is opaque and isn't marked as transparent.
    const auto getGlowBehind = [&](int opacity) {
        pane->SetColorRGBA(90, 90, 90, opacity);
        pane->SetTransparentMode(opacity < 255);
        return GetGlow(*ambiance, {0, -3, 0});
    };
    // A pane of opacity 60 lets 195 / 255 of the light through, about 76 percent, which lies
    // between the limits of a third and four fifths.
    const int open = getGlowBehind(0), behindGlass = getGlowBehind(60), hidden = getGlowBehind(255);
    EXPECT_GT(open, 60);
    EXPECT_GT(behindGlass, open / 3);
    EXPECT_LT(behindGlass, open * 4 / 5);
    EXPECT_LT(hidden, 6);
}

/// A lamp at the border of one view, an empty view beside that.
TEST_F(Effects, GlowStaysInItsView)
{
    AddLamp({10, 0, 0}, {1, 1, 1});
    const auto other = QRTMake<QRT3DViewpoint>(*view);
    other->SetMain3DViewpoint(1);
    other->AddRef(); // for the support
    support->AddViewpoint(other.Get(), 1);
    view->SetGLViewport(0, 0, Width / 2, Height);
    other->SetGLViewport(Width / 2, 0, Width / 2, Height);

    const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
    ambiance->RemovePlane();
    support->SetInfiniteEnvironment(ambiance.Get());
    const std::vector<unsigned char> before = Draw();
    QRTVisGlowingData glow;
    glow._activationOnScene = 1;
    glow._effectSizeOnScene = 20;
    for (const int passes : {1, 3}) {
        glow._numPassOnScene = passes;
        ambiance->SetGlow(glow);
        const std::vector<unsigned char> after = Draw();
        int changes[2] = {0, 0};
        // A byte's place divided by 3 is its pixel, and that modulo the width its column. Changes
        // left of the middle count under 0 and the others under 1, where not one byte may change
        // by more than 3.
        for (std::size_t i = 0; i < after.size(); ++i)
            changes[i / 3 % Width >= Width / 2] += std::abs(after[i] - before[i]) > 3;
        EXPECT_GT(changes[0], 300) << passes;
        EXPECT_EQ(changes[1], 0) << passes;
    }
    // The viewpoint leaves the support first, and then the reference that was added for the
    // support is given back. The first view gets the whole picture again.
    support->RemoveViewpoint(other.Get());
    other->Release();
    view->SetGLViewport(0, 0, Width, Height);
}

// The yellow box stands at y = 9 to 15 behind the red one. Its outline has to be green and its
// halo blue, also where the red box covers it, while the red box keeps its colour.
TEST_F(Effects, HighlightedPartsAreOutlinedAlsoBehindOthers)
{
    AddBox({0, 0, 0}, 200, 40, 40);
    QRT3DRep* const packed = Boxes::MakePackedBox(); // the usual highlight of such parts shows their edges alone
    packed->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
    QRT3DBagRep* const hidden = AddShape(*packed, {0, 12, 0}, 200, 200, 40);
    // The highlight takes a path that begins at the viewpoint and goes through the scene to the
    // bag. The element made from it is owned by the test, which takes it out of the highlight and
    // destroys it at the end.
    QRTRepPath path(view.Get());
    path.AddRep(*scene);
    path.AddRep(*hidden);
    const auto own = QRTRef<QRTRepPath>::Take(new QRTRepPath(path));
    auto* const element = new QRTVizBasePathElementRep(own.Get(), 0);
    view->AddRepForHighlight(element);

    const QRTMathPointf corner(5, 9, 2), middle(0, -3, 0), beside(14, 9, 0);
    QRTVisAdvancedHighlightData data;
    data._outlineColor = QRTVisColor(0, 255, 0, 255);
    data._haloColor = QRTVisColor(0, 0, 255, 255);
    data._haloSize = 6;
    // Drawn first with the advanced highlight off, which gives the colour beside the box before
    // there is any halo.
    support->ActivateAdvancedHighlight(0, data);
    Draw();
    const Colour plain = GetColour(beside);
    for (const int passes : {1, 4}) {
        data._haloPasses = passes;
        support->ActivateAdvancedHighlight(1, data);
        Draw();
        int greenest = 0;
        // The outline may run a pixel or two beside the computed corner, so the greenest of 25
        // pixels round it counts.
        for (int x = -2; x <= 2; ++x)
            for (int y = -2; y <= 2; ++y) {
                const Colour colour = GetColour(corner, x, y);
                greenest = std::max(greenest, colour.green - colour.red);
            }
        EXPECT_GT(greenest, 100) << passes;
        const Colour inside = GetColour({0, 9, 2}, 0, -3), before = GetColour({1, -3, 0});
        EXPECT_GT(inside.blue, inside.green) << inside; // no lines there
        EXPECT_GT(before.red, before.green) << before;
        const Colour halo = GetColour(corner, 6, 0);
        EXPECT_GT(halo.blue, plain.blue + 15) << halo;
        // Twenty pixels further to the right is beyond a halo of size 6 with up to four passes, so
        // nothing may have changed there.
        EXPECT_EQ(GetColour(beside, 20), plain);
    }
    data._haloPasses = std::numeric_limits<int>::max(); // a hundred must do, or this picture takes a year
    support->ActivateAdvancedHighlight(1, data);
    Draw();
    // The place that was untouched before must now be reached, so a huge number of passes is cut
    // down but not to a handful.
    EXPECT_GT(GetColour(beside, 20).blue, plain.blue + 15);
    // What these pictures look like isn't examined. It is enough that drawing with such sizes
    // comes to its end.
    for (const float size : {-7.f, 1e30f}) { // as a host may give them; the driver takes no such rectangle
        data._haloSize = size;
        support->ActivateAdvancedHighlight(1, data);
        Draw();
    }
    // Taken out and then closed with the second call before the element is destroyed. The advanced
    // highlight is still active, so the next picture shows that no halo stays behind without a
    // highlighted part.
    view->RemoveRepFromHighlight(element);
    view->EndRemoveRepsFromHighlight();
    element->Destroy();
    Draw();
    EXPECT_EQ(GetColour(corner, 6, 0), plain);
}

TEST_F(ShadeInCorners, IsDarkerThanOpenPlaces)
{
    view->Set({0, -60, 50}, {0, 1, -0.8f}, {0, 0, 1});
    // Boxes 10 wide and 6 deep, set 10 and 6 apart, close up without gaps. Their tops are at -4 +
    // 2 = -2, the height on which the box in the middle stands.
    for (int i = -2; i <= 2; ++i)
        for (int k = -2; k <= 2; ++k)
            AddBox({10.f * static_cast<float>(i), 6.f * static_cast<float>(k), -4}, 200, 200, 200); // a floor
    AddBox({0, 0, 0}, 200, 200, 200);
    // One point is 0.6 before the front of the standing box, the other far from it on the same
    // floor.
    const QRTMathPointf foot(2.5f, -3.6f, -2), open(-12, -9, -2);
    Draw();
    const int footBefore = GetColour(foot).GetBrightness(), openBefore = GetColour(open).GetBrightness();

    Shade();
    for (const int samples : {0, 1}) {
        support->SetAntiAliasingMode(samples);
        Draw();
        // Compares how much each place has darkened, multiplied out instead of divided. If both
        // had 400 before and have 300 and 390 now, 300 * 400 = 120000 is below 390 * 400 * 0.85 =
        // 132600, so the corner is shaded enough.
        EXPECT_LT(GetColour(foot).GetBrightness() * openBefore, GetColour(open).GetBrightness() * footBefore * 0.85)
            << samples;
    }
}

/// Also where it leaves the picture.
TEST_F(ShadeInCorners, LeavesBareWallsAlone)
{
    // The eye is close to the wall and looks along it at a slant, so depths change quickly from
    // pixel to pixel and the wall runs out of the picture. A flat wall has no corners, so strong
    // contrast must give the same picture as none.
    view->Set({0, -10, 0}, {-0.6f, 1, 0.1f}, {0, 0, 1});
    view->SetFocus(10);
    for (int i = -3; i <= 3; ++i)
        for (int k = -3; k <= 3; ++k)
            AddBox({10.f * static_cast<float>(i), 0, 4.f * static_cast<float>(k)}, 200, 200, 200);
    const auto drawWith = [&](float contrast) {
        QRTVisSSAOGIEnvData shade;
        shade._contrast = contrast;
        Shade(shade);
        return Draw();
    };
    EXPECT_EQ(drawWith(2), drawWith(0));
}

/// Who stands in a long hall sees no clouds behind its furniture.
TEST_F(ShadeInCorners, StaysBesidePartsOfLargeScenes)
{
    for (int i = -2; i <= 2; ++i)
        for (int k = -3; k <= 3; ++k)
            AddBox({10.f * static_cast<float>(i), 0, 4.f * static_cast<float>(k)}, 200, 200, 200); // a wall
    AddBox({0, -9, 0}, 200, 200, 200);
    // This box makes the whole scene some three thousand units long. If the reach of the shade
    // followed that size, it would cover the entire wall.
    AddBox({3000, 0, 0}, 200, 200, 200);
    const QRTMathPointf near(6, -3, 0), apart(14, -3, 0);
    Draw();
    const int nearBefore = GetColour(near).GetBrightness(), apartBefore = GetColour(apart).GetBrightness();
    Shade();
    Draw();
    EXPECT_LT(GetColour(near).GetBrightness(), nearBefore * 0.9);
    EXPECT_GT(GetColour(apart).GetBrightness(), apartBefore * 0.96);
}

/// It is less than a pixel wide, so that it comes and goes along its line.
TEST_F(ShadeInCorners, HasNoStripesAlongAThinLedge)
{
    // The up direction is tilted a little, so the ledge crosses rows of pixels slowly and is
    // caught by some and missed by others.
    view->Set({0, -60, 30}, {0, 1, -0.5f}, {0.1f, 0, 1});
    // Fronts are at 3 before each centre. The upper wall therefore stands back by 0.06, which
    // makes the ledge at height 2, and the floor, 4 high and at -0.8, ends at 1.2.
    for (const QRTMathVectorf& place :
         {QRTMathVectorf(0, 0.06f, 4), QRTMathVectorf(0, 0, 0), QRTMathVectorf(0, -6, -0.8f)}) {
        QRT3DRep* const box = Boxes::MakePackedBoxOf({6, 1, 1});
        box->SetBoundingElement(QRT3DBoundingSphere({}, 31, 0));
        AddShape(*box, place, 200, 200, 200); // a wall, its foot and the floor
    }
    Shade();
    Draw();
    int darkest = std::numeric_limits<int>::max(), brightest = 0;
    // At height 1.5 the samples lie between floor and ledge. The wall is even along x, so a
    // darkest value of more than 87 percent of the brightest means that the ledge casts no
    // stripes.
    for (float x = -14; x <= 14; x += 0.2f) { // just below it
        const int brightness = GetColour({x, -3, 1.5f}).GetBrightness();
        darkest = std::min(darkest, brightness);
        brightest = std::max(brightest, brightness);
    }
    EXPECT_GT(darkest, brightest * 0.87);
}

/// Their flanks are a pixel or two wide, by turns.
TEST_F(ShadeInCorners, HasNoStreaksOnSlatsInSmoothPictures)
{
    // From x = 60 and y = -80 the sight goes 0.75 to the left for each unit ahead and meets the
    // middle of the slats. Seen at this slant their flanks show as well.
    view->Set({60, -80, 0}, {-0.75f, 1, 0}, {0.02f, 0, 1});
    view->SetAngle(8);
    const auto add = [&](const QRTMathVectorf& size, const QRTMathVectorf& place) {
        QRT3DRep* const box = Boxes::MakePackedBoxOf(size);
        box->SetBoundingElement(QRT3DBoundingSphere({}, 32, 0));
        AddShape(*box, place, 200, 200, 200);
    };
    add({6, 0.1f, 4}, {0, 0.6f, 0});
    // A slat is 0.75 wide, 0.6 deep and 12 high, with 0.25 of space up to the next. Its back at y
    // = 0.3 touches the front of the wall.
    for (int i = -30; i <= 30; ++i)
        add({0.075f, 0.1f, 3}, {static_cast<float>(i), 0, 0});
    Shade();
    support->SetNbJitteringSamples(8);
    Draw();
    float least = 1;
    for (int slat = -8; slat <= 8; ++slat) { // each is even along its length
        int darkest = std::numeric_limits<int>::max(), brightest = 0;
        for (float z = -4; z <= 4; z += 0.2f) {
            // Five pixels side by side are added up, so a slat's border that falls into another
            // column doesn't count as a change of brightness.
            int brightness = 0;
            for (int right = -2; right <= 2; ++right)
                brightness += GetColour({static_cast<float>(slat), -0.3f, z}, right, 0).GetBrightness();
            darkest = std::min(darkest, brightness);
            brightest = std::max(brightest, brightness);
        }
        // Keeps the worst of the 17 slats. One streaky slat is enough to fail, however even the
        // others are.
        least = std::min(least, static_cast<float>(darkest) / static_cast<float>(brightest));
    }
    EXPECT_GT(least, 0.92);
}

/// It hides much of what shades them.
TEST_F(ShadeInCorners, StaysBetweenFinsBesideWhatStandsFarBefore)
{
    const auto add = [&](const QRTMathVectorf& size, const QRTMathVectorf& place) {
        QRT3DRep* const box = Boxes::MakePackedBoxOf(size);
        box->SetBoundingElement(QRT3DBoundingSphere({}, 32, 0));
        AddShape(*box, place, 200, 200, 200);
    };
    view->Set({-45, -90, 27}, {0.5f, 1, -0.3f}, {0, 0, 1});
    // Fins 0.2 thick and 60 high, one every 2 units, so there are deep gaps between them which the
    // shade fills.
    for (int i = -12; i <= 12; ++i)
        add({0.02f, 1, 15}, {2.f * static_cast<float>(i), 0, 0});
    QRTVisSSAOGIEnvData shade;
    shade._radius = 12;
    shade._attenuation = 1;
    Shade(shade);
    // Half way from the eye to the origin, on the line of sight: at y = -46 it has come 44 along,
    // which gives x = -45 + 22 and about z = 27 - 13. A small box here covers much of the fins
    // behind it.
    const QRTMathPointf middle(-23, -46, 14);
    const auto getBrightness = [&] {
        Draw();
        int sum = 0;
        // The row lies 13 pixels below the middle and is the same in both pictures, so it shows
        // fins with and without the box above. The fins may become at most a tenth brighter: the
        // box mustn't take their shade away.
        for (int right = -20; right <= 20; ++right)
            sum += GetColour(middle, right, -13).GetBrightness(); // just below the box
        return sum;
    };
    const int before = getBrightness();
    add({1, 0.1f, 1}, middle - QRTMathPointf());
    const int now = getBrightness();
    EXPECT_LT(now, before * 1.1);
}

/// As the hair of a bow.
TEST_F(ShadeInCorners, StaysBehindRodsThinnerThanAPixel)
{
    view->Set({0, -60, 50}, {0, 1, -0.8f}, {0, 0, 1});
    for (int i = -2; i <= 2; ++i)
        for (int k = -2; k <= 2; ++k)
            AddBox({10.f * static_cast<float>(i), 6.f * static_cast<float>(k), -4}, 200, 200, 200); // a floor
    AddBox({0, 0, 0}, 200, 200, 200);
    // The foot of the box is shaded. The rods are put on the line from there to the eye, after 15
    // percent of the way, and so stand before the shaded corner.
    const QRTMathPointf foot(0, -3.2f, -2), middle = foot + 0.15f * (view->GetOrigin() - foot);
    // 41 rods, 0.1 apart, in a plane that is nearly upright to the sight, since (0, 0.6, 0.8) and
    // (0, 1, -0.8) give about 0. Each is 0.04 thick, so more than half of the space between their
    // axes is open.
    for (int i = -20; i <= 20; ++i) {
        const QRTMathPointf place = middle + 0.1f * static_cast<float>(i) * QRTMathVectorf(0, 0.6f, 0.8f);
        const QRTMathVectorf half(8, 0, 0);
        AddShape(*new QRT3DCylinderRep(place - half, place + half, 0.02f), {}, 200, 200, 200);
    }
    const auto getBrightness = [&](float contrast) {
        QRTVisSSAOGIEnvData shade;
        shade._contrast = contrast;
        Shade(shade);
        Draw();
        return GetColour(middle).GetBrightness();
    };
    // Contrast 0 is the same picture without shade. The pixel at the rods may lose no more than 2
    // percent against it.
    EXPECT_GT(getBrightness(2), getBrightness(0) * 0.98);
}

TEST_F(ShadeInCorners, IsNotCastByDrawingsOnSurfaces)
{
    for (int i = -2; i <= 2; ++i)
        AddBox({10.f * static_cast<float>(i), 0, 0}, 200, 200, 200); // a wall
    Shade();
    const QRTMathPointf middle(0, -3, 0);
    Draw();
    // Four pixels above the place where the line will be drawn. A line that counted as a body
    // before the wall would darken this pixel.
    const Colour before = GetColour(middle, 4, 4);

    auto* const drawing = new QRT2DBagRep;
    const QRTMathPoint2Df line[] = {{-8, 0}, {8, 0}};
    QRTGraphicAttributeSet ink;
    ink.SetType(QRTGraphicAttributeSet::LineType);
    ink.SetColor(QRTGraphicAttributeSet::DirectColor);
    ink.SetColorRGBA(60, 0, 0, 255);
    drawing->AddChild(*new QRT2DCustomRep(new QRT2DLineGP(line, 2, 1, QRT2DLineGP::Polyline), ink));
    // The sheet is put 0.1 before the wall, with its axes along x and z. That small step in depth
    // is what mustn't be taken for a corner.
    QRT3DRep* const sheet =
        QRT2DTo3DRep::CreateRep(drawing, middle + QRTMathVectorf(0, -0.1f, 0), {1, 0, 0}, {0, 0, 1}, 0);
    scene->AddChild(*sheet);
    Draw();
    EXPECT_LT(GetColour(middle, 4, 0).GetBrightness(), before.GetBrightness() / 2);
    EXPECT_EQ(GetColour(middle, 4, 4), before);
    scene->RemoveChild(*sheet);
    sheet->Destroy();
}

TEST_F(Effects, SkyAndGroundGoOnBehindWhoTurnsAway)
{
    AddBox({0, 0, 0}, 200, 200, 200);
    support->SetInfiniteEnvironment(QRTString("Heat"));
    // Eight directions round the full circle, all level. In each of them a point 1.5 above the
    // sight has to be sky, more blue than red, and one as far below it sand, more red than blue.
    for (int degrees = 0; degrees < 360; degrees += 45) {
        const auto angle = static_cast<float>(degrees * QRTDegreeToRadian);
        const QRTMathVectorf ahead(std::sin(angle), std::cos(angle), 0), up(0, 0, 1);
        view->Set({0, -30, 0}, QRTMathDirectionf(ahead), {0, 0, 1});
        Draw();
        const Colour sky = GetColour(view->GetOrigin() + 10 * ahead + 1.5f * up),
                     sand = GetColour(view->GetOrigin() + 10 * ahead - 1.5f * up);
        EXPECT_GT(sky.blue, sky.red) << degrees;
        EXPECT_LT(sand.blue, sand.red) << degrees;
    }
}

/// Models with y up look as those with z up do.
TEST_F(Effects, AmbiancesStandOnTheirGround)
{
    AddBox({0, 0, 0}, 200, 200, 200);
    AddBox({0, 0, 8}, 90, 90, 200);
    // The second frame carries z to y and y to -z. Scene, sky, light, ground, eye and up direction
    // are all turned by it, so each picture has to come out as in the usual frame.
    const QRT4x4Matrix usual, yIsUp({1, 0, 0}, {0, 0, -1}, {0, 1, 0}, {0, 0, 0});
    const QRTMathVectorf ways[] = {{0, 1, -0.3f}, {1, 0.2f, 0}, {-1, 0, -0.1f}, {0.3f, -1, 0.1f}, {0.2f, 0.5f, 0.9f}};
    // Builds the whole ambiance anew in the given frame and joins ten pictures to one vector: five
    // directions, each in parallel and in perspective projection. The order is the same for both
    // frames, so bytes can be compared one by one.
    const auto draw = [&](const QRT4x4Matrix& frame, bool hasImages) {
        const auto turn = [&](const QRTMathVectorf& way) { return QRTMathDirectionf(frame * way); };
        const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
        QRTVisBackgroundEnvData background;
        background._direction = turn({0, 0, -1});
        QRTVisTexturedBackgroundEnvData images;
        for (int i = 0; i < 6; ++i)
            images._textureFiles[i] = ("VisInfiniteBackground" + std::to_string(i + 1) + ".jpg").c_str();
        hasImages ? ambiance->AddTexturedBackground(background, images) : ambiance->AddSky(background, {});
        QRTVisLightEnvData light;
        light._direction = turn({0.4f, 0.5f, -0.5f});
        ambiance->AddLight(light);
        QRTVisPlaneEnvData ground;
        ground._normal = turn({0, 0, 1});
        ambiance->SetPlane(ground);
        support->SetInfiniteEnvironment(ambiance.Get());
        scene->SetMatrix(frame);
        std::vector<unsigned char> pictures;
        for (const QRTProjectionType type : {QRTParallelProjection, QRTPerspectiveProjection})
            for (const QRTMathVectorf& way : ways) {
                view->SetProjectionType(type);
                // The eye is 80 back from the origin along the turned direction, so every picture
                // has the boxes near its middle.
                view->Set(QRTMathPointf() - 80 * QRTMathVectorf(turn(way)), turn(way), turn({0, 0, 1}));
                const std::vector<unsigned char> picture = Draw();
                pictures.insert(pictures.end(), picture.begin(), picture.end());
            }
        return pictures;
    };
    for (const bool hasImages : {false, true}) {
        const std::vector<unsigned char> wanted = draw(usual, hasImages), turned = draw(yIsUp, hasImages);
        int others = 0;
        for (std::size_t i = 0; i < wanted.size(); ++i)
            others += std::abs(wanted[i] - turned[i]) > 8;
        // Fewer than 50 of over a million bytes may differ clearly, which leaves room for rounding
        // at borders.
        EXPECT_LT(others, 50) << (hasImages ? "images" : "a sky");
    }
}

TEST_F(Effects, BackgroundsAreAsOpaqueAsTheirColour)
{
    // Lays a second background over a plain red one. The red is added while its colour is opaque;
    // the alpha is changed afterwards and so holds for the upper one alone.
    const auto draw = [&](bool isEffect, int alpha) {
        const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
        ambiance->RemovePlane();
        QRTVisBackgroundEnvData background;
        background._color = QRTVisColor(255, 0, 0, 255);
        ambiance->AddBasicBackground(background);
        background._color.SetAlpha(alpha);
        QRTVisShaderBackgroundEnvData effect;
        effect._shaderFile = "shaderInfiniteEnv.fx";
        QRTVisTexturedBackgroundEnvData images;
        std::ranges::fill(images._textureFiles, QRTString("VisInfiniteBackground1.jpg"));
        isEffect ? ambiance->AddShaderBackground(background, effect)
                 : ambiance->AddTexturedBackground(background, images);
        support->SetInfiniteEnvironment(ambiance.Get());
        Draw();
        return GetColour({0, 0, 0});
    };
    for (const bool isEffect : {false, true}) {
        const Colour clear = draw(isEffect, 0), half = draw(isEffect, 128), full = draw(isEffect, 255);
        // With alpha 0 the red below must be untouched. With 128 about half of the upper blue
        // arrives, as the red has none of its own to add.
        EXPECT_EQ(clear, (Colour{255, 0, 0})) << isEffect;
        EXPECT_GT(full.blue, 100) << isEffect << ": " << full;
        EXPECT_NEAR(half.blue, full.blue / 2, 3) << isEffect;
    }
}

/// Whatever the view showed when they were drawn.
TEST_F(Effects, ShadowsOnTheGroundAreThoseOfWholeParts)
{
    AddBox({0, 0, 0}, 200, 200, 200);
    // The ambiance is taken away and set again, so its shadows are made while the view is in the
    // given form. Then the view goes back to shading, and the picture must not tell what form it
    // had when the shadows were drawn.
    const auto drawAfter = [&](int form) {
        support->SetInfiniteEnvironment(QRTString("None"));
        support->SetInfiniteEnvironment(QRTString("Shiny"));
        for (const int mode : {form, int{QRTViewMode::Shading}}) {
            support->SetViewMode(QRTViewMode::AnyForm, 0);
            support->SetViewMode(mode, 1);
            Draw();
        }
        return Draw();
    };
    const std::vector<unsigned char> wanted = drawAfter(QRTViewMode::Shading);
    for (const int form : {QRTViewMode::Wireframe, QRTViewMode::SeeThrough})
        EXPECT_TRUE(drawAfter(QRTViewMode::Shading | form) == wanted) << form;
}

/// Those of nets are even shades, though each pixel of the shadow holds many of theirs.
TEST_F(Effects, ShadowsOnTheGroundHaveTheShapeOfOpaquePixels)
{
    // Some pixels of this part are clear. The sun comes at 45 degrees, so from height 8 the shadow
    // lands 8 nearer on the ground: y = -8, with x unchanged.
    QRT3DRep* const print = Boxes::MakeCutOut();
    AddShape(*print, {0, 0, 8}, 255, 255, 255);
    const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
    QRTVisLightEnvData sun;
    sun._direction = QRTMathDirectionf(0, -1, -1);
    sun._shadowColor = QRTVisColor(0, 0, 0, 255);
    ambiance->AddLight(sun);
    QRTVisPlaneEnvData ground;
    // Both colours of the ground are the same, so differences in brightness come from the shadow
    // and not from a gradient.
    ground._color = ground._colorBackgound = QRTVisColor(150, 150, 150, 255);
    ground._positionMode = QRTVisPlaneEnvData::QRTVisPositionManual; // through the origin
    ambiance->SetPlane(ground);
    support->SetInfiniteEnvironment(ambiance.Get());
    Draw();
    // The opaque side of the part has its shadow at x = -2.5, the clear side lets the light
    // through at 2.5. Their difference is the measure for the nets below.
    const int shade = GetColour({-2.5f, -8, 0}).GetBrightness(), light = GetColour({2.5f, -8, 0}).GetBrightness();
    EXPECT_LT(shade, light / 2);

    // Every third of the 1311 values is opaque, far finer than the pixels of the shadow. Taken one
    // by one these would be hit or missed and give stripes; the brightness may spread by less than
    // half of the step from light to shade.
    std::vector<unsigned char> threads(1311);
    for (std::size_t i = 0; i < threads.size(); i += 3)
        threads[i] = 255;
    Boxes::ShowColumns(*print, threads);
    // Drawn once without the ambiance, so the ground has to make its shadows again from the
    // changed part.
    support->SetInfiniteEnvironment(nullptr);
    Draw();
    support->SetInfiniteEnvironment(ambiance.Get());
    Draw();
    std::vector<int> under;
    for (float x = -4; x <= 4; x += 0.25f)
        under.push_back(GetColour({x, -8, 0}).GetBrightness());
    const auto [darkest, brightest] = std::ranges::minmax(under);
    EXPECT_LT(brightest - darkest, (light - shade) / 2);
}

/// However that becomes another one while the ground is there.
TEST_F(Effects, TheGroundFollowsLooksAndLights)
{
    QRT3DBagRep* const bag = AddBox({0, 0, 0}, 200, 200, 200);
    auto& box = static_cast<QRT3DRep&>(*(*bag->GetChildren())[0]);
    auto* const glass = new QRTGraphicMaterial;
    glass->SetMaterialPropertiesActivation(1);
    const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
    QRTVisPlaneEnvData ground;
    ground._color = ground._colorBackgound = QRTVisColor(150, 150, 150, 255);
    ambiance->SetPlane(ground);
    QRTVisLightEnvData sun;
    sun._direction = QRTMathDirectionf(0.4f, 0, -1);
    ambiance->AddLight(sun);
    support->SetInfiniteEnvironment(ambiance.Get());
    std::vector<unsigned char> former = Draw();
    // Asks two things of a change that the caller has just made: that it shows in the next
    // picture, and that this equals the picture after the ambiance was taken away and set again.
    // The latter becomes the reference for the next change, so the steps build on each other and
    // their order counts.
    const auto expectChange = [&](const char* what) {
        const std::vector<unsigned char> changed = Draw();
        EXPECT_NE(changed, former) << what;
        support->SetInfiniteEnvironment(nullptr);
        Draw();
        support->SetInfiniteEnvironment(ambiance.Get());
        former = Draw();
        EXPECT_TRUE(changed == former) << what;
    };
    bag->SetTransparentMode(1);
    bag->SetInheritanceMode(QRTInheritance::Alpha);
    expectChange("see-through by its group");
    bag->SetInheritanceMode(QRTInheritance::End(QRTInheritance::Alpha));
    expectChange("opaque again");
    box.SetGraphicMaterial(glass);
    box.SetMaterialInheritance(1);
    expectChange("with a material");
    glass->SetCoefficient(QRTTransparency, 0.7f);
    expectChange("which becomes glass");
    support->SetViewMode(QRTViewMode::Materials, 0);
    expectChange("that isn't shown");
    constexpr int FaceCount = 6;
    // The stored box has six faces with vertices of their own. Each x shrinks to 0.4 of its value,
    // which makes the box 4 wide instead of 10. ResetStorage has to follow, as the vertices are
    // changed behind the back of whatever was stored from them.
    for (int i = 0; i < FaceCount; ++i) {
        QRTVizVertexBuffer& buffer = *static_cast<QRT3DFaceGP*>(box.GetGeomElement(i))->GetVertexBuffer();
        for (unsigned k = 0; k < buffer.GetNumberOfVertices(); ++k)
            buffer.GetVertices()[3 * k] *= 0.4f;
        buffer.ResetStorage();
    }
    expectChange("narrower");
    support->SetGlobalAmbientLight(0.9f, 0.6f, 0.6f);
    expectChange("in another light");
}

TEST_F(Effects, PartsMayHaveOnesOfTheirOwn)
{
    // The effect gives tone times share times the part of the normal that faces the eye. With the
    // values set here that is pure green, so a wrong value for either name, for instance one taken
    // from the view, shows at once as another colour.
    constexpr char Text[] = R"(
float4x4 wvp : WorldViewProjection;
float4x4 view : View;
float4x4 world : World;
float4 projection = {0, 1, 0, 1};        // called as the view's own values
float4 highlight = {1, 1, 1, 1};
string maker = "who wrote it";           // nothing that a card knows
struct vertexOUT { float4 Place : POSITION; float3 Normal : TEXCOORD0; };
vertexOUT PartVS(float4 iPlace : POSITION, float3 iNormal : NORMAL, uniform float4x4 iWhole, uniform float4x4 iView)
{
    vertexOUT OUT;
    OUT.Place = mul(iWhole, iPlace);
    OUT.Normal = mul(iView, float4(iNormal, 0.0)).xyz;
    return OUT;
}
float4 PartPS(float3 iNormal : TEXCOORD0, uniform float4 iTone, uniform float4 iShare) : COLOR
{
    return float4(iTone.rgb * iShare.rgb * saturate(iNormal.z), 1.0);
}
technique Part { pass p0 { VertexProgram = compile vp40 PartVS(wvp, view); FragmentProgram = compile fp40 PartPS(projection, highlight); } }
)";
    QRT3DRep& part = static_cast<QRT3DRep&>(*(*AddBox({0, 0, 0}, 255, 255, 255)->GetChildren())[0]);
    auto* const material = new QRTGraphicMaterial;
    part.SetGraphicMaterial(material);
    part.SetMaterialInheritance(1);
    Draw(); // it is shown already when it gets its effect
    material->setShaderMode(QRTFxShader);
    material->setShaderBuffer(Text, "part");
    ASSERT_TRUE(material->GenerateShader());
    const QRTMathPointf left(-3, -3, 0), right(3, -3, 0);
    Draw();
    for (const QRTMathPointf& point : {left, right}) {
        const Colour colour = GetColour(point);
        // The front is tilted against the sight by a slope of 0.25, so its normal has 0.97 towards
        // the eye and the green comes to about 247. Red and blue are multiplied by 0 and must be
        // exactly that.
        EXPECT_TRUE(colour.green > 200 && colour.red == 0 && colour.blue == 0) << colour;
    }
    part.SetHighlightMode(1, 0);
    Draw();
    const Colour selected = GetColour(left);
    EXPECT_TRUE(selected.red > 100 && selected.green > 100) << selected << ": both are told";
    part.SetHighlightMode(0, 0);
    // Stands before the right half of the part and reaches from x = -2 to 8. It has to cover the
    // part, so the effect must write and respect depths.
    AddBox({3, -10, 0}, 200, 40, 40); // it stands in the scene as all others
    const float place[] = {0, 0, 0}, kept[] = {-1, 0, 0};
    Draw();
    EXPECT_GT(GetColour({3, -13, 0}).red, 150);
    support->AddClippingPlane(1, place, kept, 0);
    Draw();
    EXPECT_GT(GetColour(left).green, 200);
    // The plane keeps what lies at negative x, so at x = 3 both boxes are cut away and the colour
    // is that of the empty place at x = 20.
    EXPECT_EQ(GetColour(right), GetColour({20, -3, 0}));
    support->RemoveClippingPlane();

    // Cut in its middle it is closed, in its own colour
    const float middle[] = {0, 0, 0}, behind[] = {0, 1, 0};
    const int unused = 0;
    const auto cut = QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, middle, behind, &unused));
    auto* const below = new QRT3DFilterBagRep;
    below->AddFilter(cut.Get());
    scene->RemoveChild(*bags[0]);
    below->AddChild(*bags[0]);
    scene->AddChild(*below);
    bags[1]->SetShowMode(1, 0);
    Draw();
    const Colour closed = GetColour({-3, 0, 0});
    // The cut face has the white of the bag, not the green of the effect: even its weakest channel
    // must be above 150.
    EXPECT_GT(std::min({closed.red, closed.green, closed.blue}), 150) << closed;

    const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
    ambiance->RemovePlane();
    support->SetInfiniteEnvironment(ambiance.Get());
    Draw();
    const Colour dull = GetColour({-3, 0, 0});
    QRTVisGlowingData glow;
    glow._activationOnScene = 1;
    ambiance->SetGlow(glow);
    Draw();
    EXPECT_NEAR(GetColour({-3, 0, 0}).GetBrightness(), dull.GetBrightness(), 6) << "cut faces don't glow";
    // The part goes back into the scene before the filter bag is destroyed, where the destructor
    // looks for it.
    support->SetInfiniteEnvironment(nullptr);
    below->RemoveChild(*bags[0]);
    scene->RemoveChild(*below);
    scene->AddChild(*bags[0]);
    below->Destroy();
}

/// Each letter has some samples of the pixels in which it ends.
TEST_F(Effects, TextsAreAsSmoothAsThePicture)
{
    // Counts the different colours in the whole picture, which holds nothing but the text and the
    // background.
    const auto countColours = [&](int smooth) {
        support->SetAntiAliasingMode(smooth);
        const std::vector<unsigned char> pixels = Draw();
        std::set<std::array<unsigned char, 3>> colours;
        for (std::size_t i = 0; i < pixels.size(); i += 3)
            colours.insert({pixels[i], pixels[i + 1], pixels[i + 2]});
        return colours.size();
    };
    const auto look = Boxes::GetLook(QRTGraphicAttributeSet::LineType, 250, 250, 40);
    auto* const note = new QRT3DCustomRep(
        new QRT3DAnnotationTextGP({0, 0, 0}, QRTUnicodeString("Sphere 8"), QRTAnchorBottom, 0, 0), look);
    note->SetBoundingElement(QRT3DBoundingSphere({}, 0, 15));
    scene->AddChild(*note);
    // Without smoothing a pixel is text or background, which makes 2 colours. With four samples it
    // can be covered by 0, 1, 2, 3 or 4 of them, which makes 5.
    EXPECT_EQ(countColours(0), 2u);
    EXPECT_EQ(countColours(1), 5u) << "of four samples";
    scene->RemoveChild(*note);
    note->Destroy();
}

/// Names of the shaders round them are free, and words of the card's own language. A wrong text draws nothing.
TEST_F(Effects, OfHostsNameWhatTheyLike)
{
    QRT3DRep& part = static_cast<QRT3DRep&>(*(*AddBox({0, 0, 0}, 255, 255, 255)->GetChildren())[0]);
    // Writes an effect in which the given name is a parameter, draws the box with it and gives the
    // colour of its front. Other words that the card's language may claim stand in the text
    // already as a struct, a variable or a function. A right effect gives pure green.
    const auto draw = [&](const std::string& name) {
        const std::string text = "float4x4 camera : WorldViewProjection;\nfloat4 " + name + R"( = {0, 1, 0, 1};
struct sample { float4 patch : POSITION; };
sample main(float4 precise : POSITION, uniform float4x4 buffer) { sample shared; shared.patch = mul(buffer, precise); return shared; }
float3 saturated(float3 input) { float filter = 1, active = 1; return saturate(input) * filter * active; }
float4 PartPS(uniform float4 varying) : COLOR { return float4(saturated(varying.rgb), )" +
                                 name + R"(.a); }
technique Part { pass p0 { VertexProgram = compile vp40 main(camera); FragmentProgram = compile fp40 PartPS()" +
                                 name + "); } }";
        auto* const material = new QRTGraphicMaterial;
        part.SetGraphicMaterial(material);
        part.SetMaterialInheritance(1);
        material->setShaderMode(QRTFxShader);
        material->setShaderBuffer(text.c_str(), name.c_str());
        EXPECT_TRUE(material->GenerateShader()) << name;
        Draw();
        return GetColour({0, -3, 0});
    };
    for (const char* const name : {"skyColour", "place", "normal", "coordinates", "tint", "result_", "input", "output",
                                   "filter", "common", "active", "smooth", "flat", "texture", "mix"})
        EXPECT_EQ(draw(name), (Colour{0, 255, 0})) << name;
    // A name with a plus in it spoils the text. The error output is captured because the complaint
    // is expected there; draw still expects GenerateShader to succeed, so the failure has to come
    // out in the message and in the colour.
    testing::internal::CaptureStderr();
    EXPECT_NE(draw("wrong +"), (Colour{0, 255, 0}));
    EXPECT_NE(testing::internal::GetCapturedStderr().find("can't be drawn"), std::string::npos);
}

/// And bring them along when the scene moves on.
TEST_F(Effects, OfPartsShowPicturesFromFiles)
{
    constexpr char Text[] = R"(
float4x4 wvp : WorldViewProjection;
sampler2D map;
struct vertexOUT { float4 Place : POSITION; };
vertexOUT PartVS(float4 iPlace : POSITION, uniform float4x4 iWhole)
{
    vertexOUT OUT;
    OUT.Place = mul(iWhole, iPlace);
    return OUT;
}
float4 PartPS(uniform sampler2D iMap) : COLOR { return tex2D(iMap, float2(0.5, 0.5)); }
technique Part { pass p0 { VertexProgram = compile vp40 PartVS(wvp); FragmentProgram = compile fp40 PartPS(map); } }
)";
    // One even grey, so the colour that the effect reads is 90 wherever it looks in the picture.
    const auto picture = QRTMake<QRTPixelImage>(2, 2, QRTPixelsRGB);
    std::fill_n(picture->GetPixelsToModify(), 2 * 2 * 3, static_cast<unsigned char>(90));
    const std::string path = testing::TempDir() + "pictureOfEffect.png";
    ASSERT_EQ(picture->WriteToFile("PNG", path.c_str()), 0);
    // Two parts with a material each, both naming the same file. This is what lets the end of the
    // test ask whether the picture is shared.
    for (const float x : {0.f, 12.f}) {
        auto* const material = new QRTGraphicMaterial;
        material->setShaderBuffer(Text, "part");
        ASSERT_TRUE(material->GenerateShader());
        material->setParameterString(material->getParameter("map"), path.c_str(), static_cast<int>(path.size()));
        auto& part = static_cast<QRT3DRep&>(*(*AddBox({x, 0, 0}, 255, 255, 255)->GetChildren())[0]);
        part.SetGraphicMaterial(material);
        part.SetMaterialInheritance(1);
    }
    Draw();
    EXPECT_EQ(GetColour({0, -3, 0}), (Colour{90, 90, 90}));

    const std::string file = testing::TempDir() + "pictureOfEffect.vrx";
    ASSERT_EQ(QRTWriteVrx(scene, file.c_str(), QRTVrxShowAndNoShow), 0u);
    // The picture file is gone before the scene is read again, so the colours below can only come
    // from what the scene file holds itself.
    std::remove(path.c_str());
    view->RemoveRep(scene);
    auto* const read = static_cast<QRT3DBagRep*>(QRTReadVrxWithStatus(file.c_str(), QRTVrxUsual).rep);
    std::remove(file.c_str());
    ASSERT_TRUE(read);
    view->AddRep(read);
    Draw();
    EXPECT_EQ(GetColour({0, -3, 0}), (Colour{90, 90, 90}));
    EXPECT_EQ(GetColour({12, -3, 0}), (Colour{90, 90, 90}));
    // Collects the picture behind the parameter of each part that was read. Equal pointers mean
    // that both parts share one picture instead of holding a copy each.
    std::vector<const QRTTexturePixelImage*> pictures;
    for (QRTRep* const bag : *read->GetChildren()) {
        const auto* const part = static_cast<QRT3DRep*>((*static_cast<QRT3DBagRep*>(bag)->GetChildren())[0]);
        QRTIShader* const effect = part->GetGraphicMaterial()->IsShader();
        pictures.push_back(effect->GetPicture(effect->getParameter("map")));
    }
    EXPECT_EQ(pictures, std::vector(2, pictures[0])) << "the file has it once";
    view->RemoveRep(read);
    read->Destroy();
    // The destructor takes this scene out of the view, so it is put back in place of the one that
    // was read.
    view->AddRep(scene);
}

TEST_F(Effects, AMaterialOfTheViewIsSeenOnAllPartsWithoutOne)
{
    AddBox({-8, 0, 0}, 220, 40, 40);
    auto* const own = new QRTGraphicMaterial;
    own->SetColor(QRTDiffuseColor, 0, 0, 1);
    own->SetMaterialPropertiesActivation(1);
    QRT3DBagRep* const withOwn = AddBox({8, 0, 0}, 220, 40, 40);
    withOwn->SetGraphicMaterial(own);
    withOwn->SetMaterialInheritance(1);
    const std::vector<unsigned char> before = Draw();
    const QRTMathPointf plain(-8, -3, 0), painted(8, -3, 0);
    const Colour ofPainted = GetColour(painted);
    const unsigned char green[] = {0, 200, 0};
    // A single green pixel that replaces the colour of the face, so light has no part in it and
    // the result can be compared exactly.
    support->SetGraphicMaterial(new QRTGraphicMaterial(new QRTTexturePixelImage(1, 1, QRTPixelsRGB, green),
                                                       QRTTextureReplace, QRTTextureLinear, QRTTextureTrilinear,
                                                       QRTMappingReflection, QRTTextureRepeat, QRTTextureRepeat));
    Draw();
    EXPECT_EQ(GetColour(plain), (Colour{0, 200, 0}));
    // The part with a material of its own must look as before, while the plain one takes that of
    // the view. After the reset the whole picture has to be as at the start.
    EXPECT_EQ(GetColour(painted), ofPainted);
    support->ResetGraphicMaterial();
    EXPECT_EQ(Draw(), before);
}

/// The rest of the scene is drawn once; one can't tell.
TEST_F(Effects, SpritesMoveInAPictureThatStays)
{
    AddBox({0, 0, 0}, 220, 40, 40);
    AddBox({20, 10, 0}, 40, 40, 220);
    QRT3DBagRep* const moved = AddBox({0, 0, 0}, 40, 220, 40);
    moved->SetAsSprite(1);
    support->SetViewMode(QRTViewMode::Edges, 1);
    // Draws the same state with sprites and without and counts pixels whose red and green together
    // differ by more than 6. At its end sprites are on again and one more picture is drawn, so the
    // next change meets a kept picture that it has to make invalid or can go on using.
    const auto expectSame = [&](const char* what, int most = 16) {
        support->ActivateSprites(1);
        const std::vector<unsigned char> withSprites = Draw();
        support->ActivateSprites(0);
        const std::vector<unsigned char> usual = Draw();
        int different = 0;
        for (std::size_t i = 0; i < usual.size(); i += 3)
            different += std::abs(usual[i] - withSprites[i]) + std::abs(usual[i + 1] - withSprites[i + 1]) > 6;
        EXPECT_LT(different, most) << what; // where depths are nearly the same
        support->ActivateSprites(1);
        Draw();
    };
    expectSame("it begins");
    // The two boxes have the same size, so 0.02 is all that separates their fronts. The sprite has
    // to be sorted by depth against a picture drawn earlier, with the precision of a scene that is
    // drawn at once.
    moved->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0.02f, 0)));
    constexpr int AnEdge = 36; // may be that of either
    expectSame("it stands a hair behind a box", AnEdge);
    // Its floor is at 1.98 and the top of the other box at 2, so it is sunk in a little and the
    // two surfaces nearly coincide.
    moved->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, 3.98f)));
    expectSame("it stands on a box");
    support->SetAntiAliasingMode(1);
    expectSame("… with smooth borders", AnEdge);
    support->SetAntiAliasingMode(0);
    moved->SetMatrix(QRT4x4Matrix(QRTMathVectorf(10, 4, 1))); // behind one box, before the other
    expectSame("it moves");
    view->Set({20, -80, 30}, {-0.25f, 1, -0.35f}, {0, 0, 1});
    expectSame("the view turns");
    support->SetBackgroundColor(0.9f, 0.9f, 0.9f);
    // With this flag the host asks for the kept picture to be drawn again, here after another
    // background colour was set.
    support->SetUpdateSpritesMapsFlag(1);
    expectSame("the host asks for it");
    {
        const auto other = QRTMake<QRT3DViewpoint>(*view);
        other->AddRep(scene);
        // This reference is given back by the Release below, after the viewpoint has left the
        // support. The scene is taken out of the second view as well, before both go on without
        // each other.
        other->AddRef(); // for the support
        support->AddViewpoint(other.Get(), 1);
        view->SetGLViewport(0, 0, Width / 2, Height);
        other->SetGLViewport(Width / 2, 0, Width / 2, Height);
        expectSame("another view of it stands beside");
        support->RemoveViewpoint(other.Get());
        other->RemoveRep(scene);
        other->Release();
        view->SetGLViewport(0, 0, Width, Height);
    }
    support->SetInfiniteEnvironment("DarkGrey"); // with a sky, a ground and lights
    expectSame("it has surroundings");
    Draw();
    const auto getSky = [&] { // in the middle of the highest row
        const unsigned char* const colour = image->GetPixelsToRead() + 3 * (Width * (Height - 1) + Width / 2);
        return Colour{colour[0], colour[1], colour[2]};
    };
    const QRTMathPointf ground(-20, -5, -3);
    // Both colours are read from the picture with sprites. Without sprites they must be exactly
    // the same, where the comparison before lets small differences pass.
    const Colour skyBehindSprites = getSky(), groundBehindSprites = GetColour(ground);
    support->ActivateSprites(0);
    Draw();
    EXPECT_EQ(getSky(), skyBehindSprites);
    EXPECT_EQ(GetColour(ground), groundBehindSprites);
}

/// The outermost group decides.
TEST_F(Effects, LowlightedPartsLeaveTheColourOfTheirGroup)
{
    // The group has its own box and two parts with another colour inside. As the colour of the
    // group wins over theirs, lowlighting one of the parts must not change a byte.
    QRT3DBagRep* const group = AddBox({0, 0, 0}, 210, 170, 120);
    const auto add = [&](float x) {
        auto* const part = new QRT3DBagRep;
        part->AddChild(*Boxes::MakeStoredBox());
        part->SetMatrix(QRT4x4Matrix(QRTMathVectorf(x, 0, 0)));
        part->SetColor(QRTGraphicAttributeSet::DirectColor);
        part->SetColorRGBA(40, 200, 60, 255);
        part->SetInheritanceMode(QRTInheritance::Colors);
        group->AddChild(*part);
        return part;
    };
    QRT3DBagRep* const first = add(-14);
    add(14);
    for (const int mode : {int{QRTViewMode::Shading}, QRTViewMode::Shading | QRTViewMode::Materials}) {
        support->SetViewMode(mode, 1);
        first->SetLowlightMode(0);
        const std::vector<unsigned char> usual = Draw();
        first->SetLowlightMode(1);
        EXPECT_EQ(Draw(), usual) << mode;
    }
}

/// Boxes in each other: the smaller one lies on top, whichever was drawn before.
TEST_F(Effects, SpritesLieAmongOthersWhereAPlaneCutsThem)
{
    // Eight boxes round the same middle, with factors from 6 down to 6 - 0.6 * 7 = 1.8. The plane
    // through the middle cuts all of them, so the cut faces lie in one plane and depth alone can't
    // tell which is on top.
    constexpr int Count = 8;
    for (int i = 0; i < Count; ++i) {
        QRT3DBagRep* const box = AddBox({}, 30 * i, 250 - 30 * i, i % 2 * 200);
        const float size = 6 - 0.6f * static_cast<float>(i);
        box->SetMatrix(
            QRT4x4Matrix(QRTMathVectorf(size, 0, 0), QRTMathVectorf(0, size, 0), QRTMathVectorf(0, 0, size), {}));
        // Numbers 2 to 6 are sprites, while 0, 1 and 7 belong to the picture that stays. So the
        // smallest box, which has to lie on top, is drawn before the sprites that it must cover.
        box->SetAsSprite(i > 1 && i < Count - 1);
    }
    const float middle[] = {0, 0, 0}, kept[] = {0, 1, 0};
    support->AddClippingPlane(1, middle, kept, 0);
    const std::vector<unsigned char> usual = Draw();
    support->ActivateSprites(1);
    // The first picture with sprites makes the one that is kept, the second draws the sprites into
    // it. It is the second that must equal the usual picture.
    Draw();
    EXPECT_EQ(Draw(), usual);
}

// Each case switches on something that needs the whole scene, sprites included. With sprites the
// picture must then be the same as without, and when the case is switched off again the plain one
// has to return.
TEST_F(Effects, ShowTheWholeSceneWhilePartsAreSprites)
{
    QRT3DBagRep* const highlighted = AddBox({0, 0, 0}, 220, 40, 40);
    AddBox({-9, -10, -2}, 40, 220, 40)->SetAsSprite(1); // its edges crowd with no others
    AddMirror({-30, 20, -12}, {60, 0, 0}, {0, 0, 30});
    view->AddRepForHighlight(highlighted);
    const auto setForm = [this](int form) {
        support->SetViewMode(QRTViewMode::AnyForm, 0);
        support->SetViewMode(form, 1);
    };
    // Each case can be switched on and off by its function, and off means the state that the
    // fixture began with as far as the picture goes. The cases run one after the other in the same
    // scene, so one that left something behind would disturb the next.
    const struct
    {
        const char* what;
        std::function<void(bool)> activate;
    } cases[] = {
        {"a highlight", [this](bool on) { support->ActivateAdvancedHighlight(on, {}); }},
        {"mirrors", [this](bool on) { support->ActivateMirroring(on); }},
        {"shade in corners",
         [this](bool on) {
             on ? support->SetInfiniteEnvironment("CleanSpace") : support->SetInfiniteEnvironment(nullptr);
         }},
        {"no hidden lines", [&](bool on) { setForm(on ? QRTViewMode::WithoutHidden : QRTViewMode::Shading); }},
        {"faces that hide lines",
         [&](bool on) { setForm(on ? QRTViewMode::HidingFaces | QRTViewMode::Edges : int{QRTViewMode::Shading}); }},
    };
    for (const auto& [what, activate] : cases) {
        const std::vector<unsigned char> plain = Draw();
        activate(true);
        Draw();
        // The picture before this one is thrown away, since mirrors and shadows may be looked for
        // in it. What follows is compared with a settled state.
        const std::vector<unsigned char> usual = Draw();
        EXPECT_NE(usual, plain) << what;
        support->ActivateSprites(1);
        Draw();
        EXPECT_EQ(Draw(), usual) << what;
        activate(false);
        // The case ends while sprites are still on, so this is a picture with sprites compared
        // with one drawn without them.
        const std::vector<unsigned char> now = Draw();
        int others = 0;
        for (std::size_t i = 0; i < plain.size(); i += 3)
            others += !std::equal(&plain[i], &plain[i] + 3, &now[i]);
        EXPECT_LE(others, 1) << "without " << what; // pixel in which edges of both meet
        support->ActivateSprites(0);
    }
}

TEST_F(Effects, WhereNoneCanRunTheSceneIsWholeAndHighlightedPartsAreMarked)
{
    // The scene of the second process runs here. A result of 0 says that it came to its end and
    // that its expectations held.
    EXPECT_EQ(withoutEffects.Run(), 0);
}
