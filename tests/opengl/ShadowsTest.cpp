// Parts throw shadows on each other, where the light doesn't reach, and these follow what changes.

#include "Boxes.h"
#include "Sandbox.h"
#include "SecondProcess.h"
#include "card/QRTDriver.h"
#include "clipping/QRTVisClippingFilter.h"
#include "clipping/QRTVisContextFilter.h"
#include "clipping/QRTVisLayerFilter.h"
#include "environments/QRTVisGlowingData.h"
#include "environments/QRTVisInfiniteEnvironment.h"
#include "environments/QRTVisPlaneEnvData.h"
#include "foundation/QRTPathElement.h"
#include "foundation/QRTRepPath.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "images/QRTPixelImage.h"
#include "looks/Inheritance.h"
#include "looks/ShadowChanges.h"
#include "looks/ViewModes.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "reps3d/QRT3DMirrorRep.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <numbers>
#include <string>
#include <utility>
#include <vector>

namespace {

// Edge of the square picture in pixels. The picture takes 3 * 200 * 200 = 120000 bytes of RGB, and
// limits and columns written as plain numbers in the tests, such as 197 or "of 120000", depend on
// this value.
constexpr int Size = 200;

// Puts a stored box into a bag of its own, so that tests can move, scale or hide it by the bag
// alone. The matrix holds the three axes and then the shift, so the box is scaled about its own
// middle before it is moved. The scene gets the bag, and what is returned is only a handle to it.
// The box is child 0 of the bag, so whatever a test adds later starts at index 1.
QRT3DBagRep* Place(QRT3DBagRep& scene, float scale, const QRTMathVectorf& move)
{
    auto* const bag = new QRT3DBagRep;
    bag->SetMatrix(QRT4x4Matrix({scale, 0, 0}, {0, scale, 0}, {0, 0, scale}, move));
    QRT3DRep* const box = Boxes::MakeStoredBox();
    // The sphere is given before scaling: 7 becomes 35 for the large box with its scale of 5.
    box->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
    bag->AddChild(*box);
    scene.AddChild(*bag);
    return bag;
}

// Takes a tree of reps apart from the top and destroys it from the leaves up. A child leaves its
// parent before the call goes down into it, so entry 0 is a new one in each turn and the loop ends
// with an empty list. A rep that has children has to be a bag, since the cast doesn't check it. A
// rep that stood in two bags would be destroyed while the second one still lists it.
void EndWithChildren(QRT3DRep& rep)
{
    while (rep.GetChildren() && !rep.GetChildren()->IsEmpty()) {
        auto& child = static_cast<QRT3DRep&>(*(*rep.GetChildren())[0]);
        static_cast<QRT3DBagRep&>(rep).RemoveChild(child);
        EndWithChildren(child);
    }
    rep.Destroy();
}

/// For matt surfaces alone.
QRT3DLightSourceRep* MakeLight(QRTLightSourceMode mode, const QRTMathDirectionf& way, float strength)
{
    // For a directional light the way points from the scene to the light: {1, 0, 1} shines from
    // the upper right. For a spot it is the way in which the beam goes.
    QRT3DLightSourceRep* const light = QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, mode, {}, way, 90);
    const float colour[] = {strength, strength, strength, 1}, none[] = {0, 0, 0, 1};
    light->SetColorParameters(none, colour, none);
    return light;
}

/// A box that floats above a large one, whose upper side lies at 0.
class Shadows : public testing::Test
{
protected:
    // The view looks down at 45 degrees, along {0, 1, -1}, without perspective. So a point at
    // height h covers the place on the ground that lies h further back in y: the middle of the
    // floating box, at height 12, is seen before y = 12, while the row y = 0 stays free for
    // measuring shadows.
    Shadows()
    {
        view->SetMain3DViewpoint(1);
        view->AddRep(scene);
        view->SetProjectionType(QRTParallelProjection);
        view->Set({0, -60, 60}, {0, 1, -1}, {0, 0, 1});
        view->Reframe(Size, Size, 4, 1);
    }
    // The view lets go of the scene and the support ends before any rep is destroyed, so neither
    // can still use one. Only what hangs in the scene is ended here: a test that takes a part out
    // has to put it back or destroy it itself.
    ~Shadows() override
    {
        view->RemoveRep(scene);
        support = nullptr;
        EndWithChildren(*scene);
    }

    // Gives the light to the scene and builds a new support that draws into the image. Calling it
    // again drops the former support with its settings, such as map size, version, smoothing and
    // further shadowing lights, so these are set after it. Lights of earlier calls stay in the
    // scene and go on shining, but the new support gets shadows from the newest alone.
    void Show(QRT3DLightSourceRep* light)
    {
        scene->AddChild(*light);
        // It serves only as a pattern that carries size and viewpoint, and ends with this method.
        QRTSupport like(Size, Size, nullptr);
        view->AddRef(); // for the support
        like.AddViewpoint(view.Get(), 1);
        support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
        // Clears all modes first, so that shading is the only one that is on.
        support->SetViewMode(QRTViewMode::AnyForm, 0);
        support->SetViewMode(QRTViewMode::Shading, 1);
        support->SetShadowingLight(light);
        support->SetShadowMode(QRTShadowModeAutomatic);
    }
    // Returns a copy, because the next picture is drawn into the same image and tests compare
    // several of them.
    std::vector<unsigned char> Draw()
    {
        support->Draw();
        const unsigned char* const pixels = image->GetPixelsToRead();
        return {pixels, pixels + 3 * Size * Size};
    }
    /// How bright the large box is there.
    int GetBrightness(float x, float y)
    {
        // Reads the last picture and doesn't draw, so a draw has to come first. Size and the last
        // two numbers are the same as in the call of Reframe in the constructor, or the pixel
        // would belong to another projection. The place has to lie within the picture, as nothing
        // here limits the index.
        QRTMathPoint2Df pixel;
        view->ComputePixelFromModel({x, y, 0}, pixel, Size, Size, 4, 1);
        // The viewpoint counts rows from the other end than the image does: y = 0 becomes row 199.
        const int row = Size - 1 - static_cast<int>(pixel.y), column = static_cast<int>(pixel.x);
        const unsigned char* const colour = image->GetPixelsToRead() + 3 * (Size * row + column);
        // The sum of three colours, from 0 to 765. Tolerances in the tests are to be read on this
        // scale: 3 is one step in each colour.
        return colour[0] + colour[1] + colour[2];
    }

    // The order of these members counts: the scene has to exist before the two calls of Place that
    // fill it.
    const QRTRef<QRT3DViewpoint> view = QRTMake<QRT3DViewpoint>();
    QRT3DBagRep* const scene = new QRT3DBagRep;
    // Scaled by 5 and with its upper side at 0, it reaches from -20 to 0 in height. So the box is
    // 4 high, and the small one, with its middle at 12, reaches from 10 to 14.
    QRT3DBagRep* const ground = Place(*scene, 5, {0, 0, -10});
    QRT3DBagRep* const box = Place(*scene, 1, {0, 0, 12});
    const QRTRef<QRTPixelImage> image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
    QRTRef<QRTSupport> support;
};

/// All objects of the model are the same part.
class OnePart : public QRTVisContextFilterStrategy
{
public:
    explicit OnePart(QRTRep& rep) : _rep(rep) {}
    // It doesn't look at the path it is asked about, so each path that a filter resolves leads to
    // the same rep.
    void ComputeRepPath(QRTRepPath& reps, QRTPathElement&) override { reps.AddRep(_rep); }

private:
    QRTRep& _rep;
};

/// Who looks for faults sees where the light shines, from the second picture on.
const SecondProcess withTrace("shadowTrace", [] {
    // Tests of this framework are abstract without a body, so an empty one is needed to use the
    // fixture as a plain object. Deriving from it also gives access to its protected members.
    struct Scene : Shadows
    {
        void TestBody() override {}
        void Try()
        {
            Show(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {1, 0, 1}, 90));
            const auto draw = [this] {
                support->Draw();
                const unsigned char* const pixels = image->GetPixelsToRead();
                return std::vector<unsigned char>(pixels, pixels + 3 * Size * Size);
            };
            // The first picture has no trace in it yet and serves as the measure for the next two.
            const std::vector<unsigned char> plain = draw();
            EXPECT_NE(draw(), plain);
            EXPECT_NE(draw(), plain);
        }
    } scene;
    scene.Try();
});

} // namespace

TEST_F(Shadows, CanBeTraced)
{
    Sandbox sandbox;
    // Has to be set before the second process runs, since that is where the pictures with the
    // trace are drawn.
    sandbox.Set("QRT_TRACES", "VisuShadowMapping");
    EXPECT_EQ(withTrace.Run(), 0);
}

TEST_F(Shadows, LieWhereTheLightDoesNotReachAndFollowChanges)
{
    // From the right: below the box there is light, and to the left of it there is none
    QRT3DLightSourceRep* const sun =
        QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {1, 0, 1}, 90);
    Show(sun);
    support->Draw();
    // The shadow of the box, with its middle at height 12, falls around x = -12 when the light
    // comes from {1, 0, 1}. So 12 lies in full light.
    const int lit = GetBrightness(12, 0);
    // Less than three quarters of the light, written without fractions: with 400 in the light,
    // twice the shaded value has to stay below 600.
    EXPECT_LT(2 * GetBrightness(-12, 0), lit + lit / 2);
    EXPECT_NEAR(GetBrightness(-22, 0), lit, 3);

    support->SetLightViewFitting(QRTFitWhatIsSeen);
    support->Draw();
    EXPECT_LT(2 * GetBrightness(-12, 0), lit + lit / 2);
    EXPECT_NEAR(GetBrightness(-22, 0), lit, 3);
    // Back to the former fitting, so that the steps below depend on the moves alone.
    support->SetLightViewFitting(QRTFitBoxOfScene);

    // The middle of the shadow moves along, to 24 - 12 = 12, and the two places change their
    // roles.
    box->SetMatrix(QRT4x4Matrix({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {24, 0, 12}));
    support->Draw();
    EXPECT_NEAR(GetBrightness(-12, 0), lit, 3);
    EXPECT_LT(GetBrightness(12, 0), lit * 3 / 4);

    // The middle of the shadow would lie at 24 + 12 = 36. Both places are in the light then, and
    // comparing them with each other leaves out how bright this new light is.
    sun->SetLocationParameters({}, {-1, 0, 1}); // now it would fall beyond the ground
    support->Draw();
    EXPECT_NEAR(GetBrightness(12, 0), GetBrightness(-12, 0), 3);

    // With this light the shadow would lie at 12 again, so an even brightness there shows that
    // switching off works.
    sun->SetLocationParameters({}, {1, 0, 1});
    support->SetShadowMode(QRTShadowOff);
    support->Draw();
    EXPECT_NEAR(GetBrightness(12, 0), lit, 3);
}

/// In place of the scene, as large as fits, with a margin around it.
TEST_F(Shadows, CanBeLookedAtAsAMap)
{
    // From straight above, the map shows the large box as a plain area with the small one in its
    // middle.
    Show(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {0, 0, 1}, 90));
    support->SetShadowVersion(QRTShadowMapAlone);
    const std::vector<unsigned char> map = Draw();
    const auto isAlike = [&](int x, int otherX) {
        // The middle row: 200 * 200 / 2 is pixel 20000, the start of row 100. Three bytes make up
        // one pixel.
        const auto get = [&](int column) { return map.begin() + 3 * (Size * Size / 2 + column); };
        return std::equal(get(x), get(x) + 3, get(otherX));
    };
    EXPECT_TRUE(isAlike(2, 197)) << "the margin";
    EXPECT_FALSE(isAlike(2, 20));
    EXPECT_TRUE(isAlike(20, 180)) << "the ground";
    EXPECT_FALSE(isAlike(20, 100)) << "the box is nearer to the light";
}

TEST_F(Shadows, GetAsSharpAsTheirMapsAreLarge)
{
    Show(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {1, 0, 1}, 90));
    const auto draw = [this](int size) {
        support->SetShadowMapSize(size);
        support->Draw();
        const unsigned char* const pixels = image->GetPixelsToRead();
        return std::vector<unsigned char>(pixels, pixels + 3 * Size * Size);
    };
    const std::vector<unsigned char> coarse = draw(32), fine = draw(128);
    EXPECT_NE(fine, coarse);
    // Switching shadows off and on again has to lead to the very same picture, byte for byte.
    support->SetShadowMode(QRTShadowOff);
    support->SetShadowMode(QRTShadowModeAutomatic);
    EXPECT_EQ(draw(128), fine);
}

/// Cells of the map are half as large as this thing is high.
TEST_F(Shadows, BeginAtLowThingsAndEndWhereTheyShouldWithCoarseMaps)
{
    box->SetMatrix(QRT4x4Matrix({1, 0, 0}, {0, 1, 0}, {0, 0, 0.25f}, {0, 0, 0.5f})); // 1 high
    // The light falls so flat that a thing 1 high throws a shadow 4 long. This makes a shift by
    // one cell of the map, half a unit, easy to see.
    Show(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {4, 0, 1}, 90));
    support->SetShadowMapSize(128);
    support->Draw();
    const int lit = GetBrightness(20, 0);
    EXPECT_LT(GetBrightness(-6, 0), lit - 30) << "beside it";
    // Where the shadow ends, the brightness has to lie in the middle between light and shade. With
    // 400 and 200 these would be 300, and 8 more or less are allowed.
    EXPECT_NEAR(GetBrightness(-9, 0), (lit + GetBrightness(-6, 0)) / 2, 8) << "its border";
}

TEST_F(Shadows, LeaveTheFootOfALitWallItsLight)
{
    // As large as the ground and moved back by 20, it reaches from -10 to 10 in height. So it
    // stands in the ground, and its front is a wall that rises from it.
    box->SetMatrix(QRT4x4Matrix({5, 0, 0}, {0, 5, 0}, {0, 0, 5}, {0, 20, 0}));
    // The light comes from the side of the eye, so the front of the wall is lit and its shadow
    // falls away to the back. What one sees at its foot should hardly differ with and without
    // shadows.
    Show(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {0.35f, -0.5f, 0.8f}, 90));
    support->SetShadowMapSize(128);
    const std::vector<unsigned char> shadowed = Draw();
    support->SetShadowMode(QRTShadowOff);
    const std::vector<unsigned char> lit = Draw();
    int darkened = 0;
    // Counts single colour values and not pixels, and passes over differences of up to 8 levels.
    for (std::size_t i = 0; i < lit.size(); ++i)
        darkened += lit[i] - shadowed[i] > 8;
    EXPECT_LT(darkened, 50) << "of 120000";
}

TEST_F(Shadows, AreWholeWhenWhatThrowsThemStandsBesideThePicture)
{
    // The picture shows the middle of the shadow and 8 units around it. The middle of the box lies
    // 12 to the right, so the map has to reach further than what is seen.
    view->Reframe(Size, Size, 4, 1, QRT3DBoundingSphere({-12, 0, 0}, 8, 0));
    // The directional light of the first round stays in the scene and shines in the second one
    // too, without shadows, because the new support knows only the spot.
    for (const QRTLightSourceType type : {QRTDirectionalLight, QRTSpotLight}) {
        // The beam of the spot starts at {30, 0, 42} and goes along {-1, 0, -1}. It passes {0, 0,
        // 12}, the middle of the box, and meets the ground at x = 30 - 42 = -12, so both kinds of
        // light throw the shadow to the same place.
        Show(QRT3DLightSourceRep::CreateRep(
            type, QRTLightOfScene, {30, 0, 42},
            type == QRTSpotLight ? QRTMathDirectionf(-1, 0, -1) : QRTMathDirectionf(1, 0, 1), 60));
        const auto draw = [this](QRTVisLightViewFittingMode fitting) {
            support->SetLightViewFitting(fitting);
            support->Draw();
            const unsigned char* const pixels = image->GetPixelsToRead();
            return std::vector<unsigned char>(pixels, pixels + 3 * Size * Size);
        };
        const std::vector<unsigned char> whole = draw(QRTFitBoxOfScene), fitted = draw(QRTFitWhatIsSeen);
        int different = 0; // borders are as sharp as their map
        for (std::size_t i = 0; i < whole.size(); ++i)
            different += std::abs(whole[i] - fitted[i]) > 30;
        // At most one value in 50, which is 2400 of 120000, may differ by more than 30 levels.
        // That leaves room for borders but not for a missing piece of the shadow.
        EXPECT_LT(different, 3 * Size * Size / 50) << type;
    }
}

TEST_F(Shadows, StayAsSharpWhateverLiesOutOfSightOrFarBehind)
{
    Show(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {1, 0, 1}, 90));
    support->SetLightViewFitting(QRTFitWhatIsSeen);
    const auto getRow = [this] {
        support->Draw();
        std::vector<int> row;
        // The outer two places are lit and the inner three are shaded. A coarser map would move or
        // blur the borders and so change a value next to them.
        for (const float x : {-22, -17, -12, -7, -2}) // the borders of the shadow lie between
            row.push_back(GetBrightness(x, 0));
        return row;
    };
    struct Large
    {
        QRTProjectionType seenIn;
        float scale;
        QRTMathVectorf place;
    };
    // The first one stands far to the right, out of sight. The other two lie straight behind the
    // scene along the line of sight, where a fit to the depth of all that is drawn would stretch
    // the map over an enormous range.
    for (const auto& [seenIn, scale, place] : {Large{QRTParallelProjection, 1000, {20000, 0, 0}},
                                               {QRTParallelProjection, 1e6f, {0, 1e8f, -1e8f}},
                                               {QRTPerspectiveProjection, 1000, {0, 20000, -20000}}}) {
        view->SetProjectionType(seenIn);
        // The same sphere in each round keeps the frame independent of how large the scene has
        // become.
        view->Reframe(Size, Size, 4, 1, QRT3DBoundingSphere({}, 35, 0));
        // Measured anew in each round, since the same places fall on other pixels in another
        // projection.
        const std::vector<int> alone = getRow();
        QRT3DBagRep* const large = Place(*scene, scale, place);
        const std::vector<int> row = getRow();
        for (std::size_t i = 0; i < row.size(); ++i)
            EXPECT_NEAR(row[i], alone[i], 3) << scale << ", " << i;
        // It stays in the scene until the end, but hidden, so that the next round starts without
        // it.
        large->SetShowMode(1, 0);
    }
}

/// Pages are put together from such pictures.
TEST_F(Shadows, AreAsDarkWhereTheyLeaveThePicture)
{
    // Only 1.5 units around the middle of the shadow, so that the whole picture lies within it. A
    // lighter border would break the comparison below, which holds the picture against itself,
    // shifted by one pixel.
    view->Reframe(Size, Size, 4, 1, QRT3DBoundingSphere({-12, 0, 0}, 1.5f, 0));
    Show(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {1, 0, 1}, 90));
    support->Draw();
    const unsigned char* const pixels = image->GetPixelsToRead();
    EXPECT_TRUE(std::equal(pixels + 3, pixels + 3 * Size * Size, pixels)) << "each pixel is like the next one";
}

/// From the left and from the right.
TEST_F(Shadows, OfSeveralLightsFollowChangesAndCuts)
{
    QRT3DLightSourceRep* const other =
        QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {-1, 0, 1}, 90);
    // Show adds only the light that it is given, so the second one has to be put into the scene
    // here.
    scene->AddChild(*other);
    Show(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {1, 0, 1}, 90));
    support->AddShadowingLight(other);
    // The box moves into a bag with filters. It has to leave the scene first, or it would hang in
    // both and be drawn once without them.
    scene->RemoveChild(*box);
    auto* const cut = new QRT3DFilterBagRep;
    cut->AddChild(*box);
    scene->AddChild(*cut);
    const auto getShadows = [this](float middle) { // at both sides
        support->Draw();
        // Measured in front of both shadows, where both lights shine. Each shadow takes away one
        // of the two lights, so a loss of a tenth is enough to count as shaded.
        const int lit = GetBrightness(middle, -8);
        return std::array{GetBrightness(middle - 12, 0) < lit * 9 / 10, GetBrightness(middle + 12, 0) < lit * 9 / 10};
    };
    constexpr std::array both{true, true}, none{false, false};
    EXPECT_EQ(getShadows(0), both);
    // The shadows move with the box to 8 - 12 = -4 and 8 + 12 = 20.
    box->SetMatrix(QRT4x4Matrix(QRTMathVectorf(8, 0, 12)));
    EXPECT_EQ(getShadows(8), both);

    // Both ways of cutting remove what lies above height 5: the box, from 10 to 14, goes and the
    // ground stays. The filter and the plane of the support need opposite normals for it.
    const float low[] = {0, 0, 5}, down[] = {0, 0, -1}, up[] = {0, 0, 1};
    int unused = 0;
    for (const bool isFilter : {false, true}) {
        const auto filter = QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, low, down, &unused));
        // Both branches of the choice need the same type, so the result of AddFilter is cast away
        // to match the other call.
        isFilter ? static_cast<void>(cut->AddFilter(filter.Get())) : support->AddClippingPlane(1, low, up, 0);
        EXPECT_EQ(getShadows(8), none) << isFilter;
        isFilter ? cut->EmptyFilters() : support->RemoveClippingPlane();
        EXPECT_EQ(getShadows(8), both) << isFilter;
    }
    support->SetViewMode(QRTViewMode::AnyForm, 0);
    support->SetViewMode(QRTViewMode::HidingFaces, 1);
    // Without faces nothing is darker than its surroundings. The comparison is strict, so two
    // black places count as unshaded as well.
    EXPECT_EQ(getShadows(8), none) << "there are lines alone";
}

TEST_F(Shadows, GoWhenPartsAreHiddenTurnToGlassOrShowTheirEdgesAlone)
{
    scene->RemoveChild(*box);
    auto* const shown = new QRT3DFilterBagRep;
    shown->AddChild(*box);
    scene->AddChild(*shown);
    constexpr int HiddenLayer = 7;
    unsigned char layers[1024];
    // All layers are on but one, so moving the part to that layer hides it, and the filter changes
    // nothing until then.
    std::ranges::fill(layers, 1);
    layers[HiddenLayer] = 0;
    shown->AddFilter(QRTRef<QRTVisLayerFilter>::Take(QRTVisLayerFilter::Create(layers, QRTLayersReplace)).Get());
    // Thanks to OnePart, the path made below stands for the box, although it holds nothing but an
    // empty object.
    const auto context =
        QRTRef<QRTVisContextFilter>::Take(QRTVisContextFilter::Create(QRTMake<OnePart>(*box).Get(), 0));
    shown->AddFilter(context.Get());
    const auto object = QRTMake<QRTBaseUnknown>();
    const auto path = QRTMake<QRTPathElement>();
    path->AddChildElement(object.Get());
    Show(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {1, 0, 1}, 90));
    auto& part = static_cast<QRT3DRep&>(*(*box->GetChildren())[0]);
    part.SetInheritanceMode(0);
    const auto hasShadow = [this] {
        support->Draw();
        // Both places lie at the same x, but the second one is in front of the shadow. The test
        // needs no fixed brightness this way.
        return GetBrightness(-12, 0) < GetBrightness(-12, -8) * 9 / 10;
    };
    const auto setGlass = [&](int on) {
        box->SetTransparentMode(on);
        box->SetInheritanceMode(QRTInheritance::Alpha);
    };
    const std::pair<const char*, std::function<void(bool)>> changes[] = {
        {"glass", setGlass},
        {"its place in the model",
         [&](bool on) {
             // Adding the same path again with zeros takes the effect back, so no call to remove
             // it is needed.
             context->AddPath(path.Get(), {on, 0, 0});
         }},
        {"another layer", [&](bool on) { part.SetLayerNumber(on ? HiddenLayer : 1); }},
        {"edges", [&](bool on) { part.SetViewMode(on ? QRTViewMode::Edges : QRTViewMode::AnyForm, on, 0); }}};
    // The shadow has to be there at first, or its absence after a change would mean nothing. Each
    // change is then undone and checked again, so that the next one starts from the same state.
    EXPECT_TRUE(hasShadow());
    for (const auto& [name, change] : changes) {
        change(true);
        EXPECT_FALSE(hasShadow()) << name;
        change(false);
        EXPECT_TRUE(hasShadow()) << name;
    }
}

/// The sheet has a hole in its middle, and what else there is stands beside.
TEST_F(Shadows, FollowTheShapesOfPartsAndTheHolesOfTextures)
{
    (*box->GetChildren())[0]->SetShowMode(1, 0);
    // Three columns, the middle one clear. The place measured below gets its light through this
    // hole, so the test starts without a shadow there, and each change closes the hole or moves
    // something in front of the light.
    QRT3DRep* const sheet = Boxes::MakeCutOut({255, 0, 255});
    constexpr int Around = 8;
    constexpr float Beside = 10;
    float up[] = {0, 0, 1}, down[] = {0, 0, -1};
    // The pipe stands at y = 10, with its axis from -2 to 2. Each of its two rings has 8 points
    // with 3 numbers, so 6 * 8 = 48 are needed for both.
    auto *const spine = new float[6]{0, Beside, -2, 0, Beside, 2}, *const rings = new float[6 * Around];
    for (int i = 0; i < 2 * Around; ++i) {
        // The remainder lets the angle start again for the second ring: points 2 and 10 both lie
        // at a quarter turn, at {0, 13}, one at height -2 and one at 2.
        const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i % Around) / Around;
        const float place[] = {3 * std::cos(angle), Beside + 3 * std::sin(angle), i < Around ? -2.f : 2.f};
        std::copy_n(place, 3, rings + 3 * i);
    }
    auto* const pipe = new QRT3DCurvedPipeGP(spine, 2, rings, Around, down, up, 3);
    auto* const packed = static_cast<QRTVizVertexBufferRep*>(Boxes::MakePackedBox());
    for (QRT3DRep* const part :
         {sheet, static_cast<QRT3DRep*>(new QRT3DCustomRep(pipe, Boxes::faceLook)), static_cast<QRT3DRep*>(packed)}) {
        // Large enough for the parts at y = 10 as well as at 0, so the changes below can move them
        // without setting it again.
        part->SetBoundingElement(QRT3DBoundingSphere({}, 20, 0));
        box->AddChild(*part);
    }
    const auto move = [](float* points, int count, const QRTMathVectorf& way) {
        // The coordinates lie one after the other, so the remainder picks the part of the way that
        // belongs to each: number 7 is the y of the third point.
        for (int i = 0; i < 3 * count; ++i)
            points[i] += way[i % 3];
    };
    const auto movePacked = [&](float y) {
        move(packed->GetVertexBuffer()->GetVertices(), 8, {0, y, 0});
        // The vertices are changed in place, behind the back of their buffer, and this call is
        // what makes the change known.
        packed->GetVertexBuffer()->ResetStorage();
    };
    movePacked(Beside);
    Show(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {1, 0, 1}, 90));
    // Without materials the texture and its hole wouldn't count, as the first change below shows.
    support->SetViewMode(QRTViewMode::Materials, 1);

    auto& face = static_cast<QRT3DFaceGP&>(*static_cast<QRT3DCustomRep*>(sheet)->GetGP(0));
    QRTGraphicMaterial& material = *sheet->GetGraphicMaterial();
    const auto hasShadow = [this] {
        support->Draw();
        return GetBrightness(-12, 0) < GetBrightness(-12, -8) * 9 / 10;
    };
    const std::pair<const char*, std::function<void(bool)>> changes[] = {
        {"without materials", [&](bool on) { support->SetViewMode(QRTViewMode::Materials, !on); }},
        {"a function without opacity",
         [&](bool on) { material.SetTextureFunction(on ? QRTTextureModulate : QRTTextureModulateAll); }},
        {"other pixels",
         [&](bool on) {
             // With four bytes for each pixel, byte 7 is 4 * 1 + 3, the opacity of the second
             // pixel. That is the hole.
             material.GetTextureImage()->GetPixelsToModify()[7] = on ? 255 : 0;
             material.GetTextureImage()->SetImagePixelsModification();
         }},
        {"other coordinates",
         [&](bool on) {
             // When on, the first of the two coordinates is 0 at all four corners, so the whole
             // sheet shows the opaque first column.
             float coordinates[] = {0, 0, on ? 0.f : 1, 0, on ? 0.f : 1, 1, 0, 1};
             face.SetTextureCoordinates(coordinates, 2, QRTViz3DFaceVertexBuffer::CopyTextures);
         }},
        {"no coordinates",
         [&](bool on) {
             float coordinates[] = {0, 0, 1, 0, 1, 1, 0, 1};
             face.SetTextureCoordinates(on ? nullptr : coordinates, on ? 0 : 2, QRTViz3DFaceVertexBuffer::CopyTextures);
         }},
        {"vertices of a face",
         [&](bool on) {
             // Moves the sheet by 3, so that its hole no longer lies above the measured place, and
             // back again when off.
             move(face.GetVertexBuffer()->GetVertices(), 4, {on ? 3.f : -3, 0, 0});
             face.GetVertexBuffer()->ResetStorage();
         }},
        {"a pipe",
         [&](bool on) {
             const QRTMathVectorf way(0, on ? -Beside : Beside, 0);
             float *points, *sections, *start, *end, inverseRadius;
             int count, sides;
             // Axis and rings have to move together, and the box around the pipe is computed from
             // them afterwards.
             pipe->Get(&points, &count, &sections, &sides, &start, &end, &inverseRadius);
             move(points, count, way);
             move(sections, count * sides, way);
             pipe->ComputeBox();
         }},
        {"vertices of a packed part", [&](bool on) { movePacked(on ? -Beside : Beside); }}};
    EXPECT_FALSE(hasShadow());
    for (const auto& [name, change] : changes) {
        change(true);
        EXPECT_TRUE(hasShadow()) << name;
        change(false);
        EXPECT_FALSE(hasShadow()) << name;
    }
    // Read after the last change has been undone and drawn. A further picture without any change
    // must leave the counter as it is, and the result of that call is of no interest.
    const std::uint32_t known = QRTInternal::shadowChanges;
    hasShadow();
    EXPECT_EQ(QRTInternal::shadowChanges, known) << "the maps would be drawn anew in each frame";
}

TEST_F(Shadows, TakeAwayTheLightOfTheirOwnLampAlone)
{
    // A weak light from the eye that stays on throughout. Its level is what has to be left where
    // the other lamps are shaded.
    Show(MakeLight(QRTLightOfEye, {0, 0, 1}, 0.2f));
    const auto draw = [this] { // where lights from the right and from the left don't shine
        support->Draw();
        return std::pair{GetBrightness(-12, 0), GetBrightness(12, 0)};
    };
    const auto [off, alsoOff] = draw();
    const auto add = [&](const QRTMathDirectionf& way) {
        // On an upward surface each of them gives 0.9 * 0.71 = 0.64, and two give 1.27, more than
        // white. Taking one share from such a clipped sum would leave the wrong rest, so this
        // shows whether the light is left out before clipping.
        QRT3DLightSourceRep* const light =
            MakeLight(QRTLightOfScene, way, 0.9f); // two are more than white surfaces show
        scene->AddChild(*light);
        support->AddShadowingLight(light);
    };
    add({1, 0, 1});
    // Almost the same way as the first, so both shadows cover x = -12, and no more than the light
    // of the eye is left there.
    add({1, 0.1f, 1});
    const auto [shaded, lit] = draw();
    EXPECT_NEAR(shaded, off, 3);
    EXPECT_GT(lit, alsoOff * 5 / 4);
    // This one comes from the left and throws its shadow to x = 12. There its own light is
    // missing, but that of the other two must stay.
    add({-1, 0, 1});
    EXPECT_NEAR(draw().second, lit, 3);
}

/// None of them lights it, so their shadows can't take a colour out of it.
TEST_F(Shadows, OfColouredLampsAreGreyOnTheGroundOfAnAmbiance)
{
    QRT3DLightSourceRep* const lamp = MakeLight(QRTLightOfScene, {1, 0, 1}, 0);
    Show(lamp);
    const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
    QRTVisPlaneEnvData plane;
    plane._positionMode = QRTVisPlaneEnvData::QRTVisPositionManualWithZBuffer;
    plane._origin.z = 1; // it covers the large box
    plane._gridActivation = plane._lightColorActivation = 0;
    plane._color = plane._colorBackgound = QRTVisColor(150, 150, 150, 255);
    ambiance->SetPlane(plane);
    support->SetInfiniteEnvironment(ambiance.Get());
    constexpr float red[] = {0.8f, 0, 0, 1};
    // The lamp turns red only now, after the ambiance is set. The ground doesn't take up its
    // light, so its shadow has to darken all three colours alike.
    lamp->SetColorParameters(nullptr, red, nullptr);
    for (const int isSmooth : {0, 1}) {
        support->SetAntiAliasingMode(isSmooth);
        const std::vector<unsigned char> pixels = Draw();
        EXPECT_LT(GetBrightness(-12, 0), GetBrightness(12, 0) * 9 / 10) << isSmooth;
        int teal = 0; // far more so than edges
        for (std::size_t i = 0; i < pixels.size(); i += 3)
            teal += pixels[i] + 30 < std::min(pixels[i + 1], pixels[i + 2]);
        EXPECT_EQ(teal, 0) << isSmooth;
    }
}

TEST_F(Shadows, HoldTheShineOfOtherLampsAlone)
{
    Show(MakeLight(QRTLightOfEye, {0, 0, 1}, 0.3f));
    const auto addShiningLight = [this] { // into the eye, from behind the box
        // The eye looks along {0, 1, -1}, and a level surface throws light from {0, 1, 1} right
        // back to it. The shadow of the box falls towards the eye, around y = -12.
        QRT3DLightSourceRep* const light = MakeLight(QRTLightOfScene, {0, 1, 1}, 0);
        scene->AddChild(*light);
        return light;
    };
    const auto shine = [](QRT3DLightSourceRep& light, float strength) {
        // The array lives until the end of this statement, which is long enough for the call.
        light.SetColorParameters(nullptr, nullptr, std::array{strength, strength, strength, 1.f}.data());
    };
    QRT3DLightSourceRep *const lamp = addShiningLight(), *const other = addShiningLight();
    // Only this one gets a shadow. The other shines from the same direction without one, so its
    // shine has to stay in the shaded place.
    support->AddShadowingLight(lamp);
    const auto ambiance = QRTRef<QRTVisInfiniteEnvironment>::Take(QRTVisInfiniteEnvironment::Create());
    ambiance->RemovePlane();
    support->SetInfiniteEnvironment(ambiance.Get());
    QRTVisGlowingData glow;
    glow._effectSizeOnScene = 1; // what glows beside the shadow stays there
    for (const auto& [isSmooth, glows] : {std::pair{0, 0u}, {1, 0u}, {0, 1u}, {1, 1u}}) {
        support->SetAntiAliasingMode(isSmooth);
        glow._activationOnScene = glows;
        ambiance->SetGlow(glow);
        for (const float ofOther : {0.f, 0.2f}) {
            shine(*lamp, 0);
            shine(*other, ofOther);
            support->Draw();
            // The measure for the shadow: the lamp is off, but the shine of the other one is in
            // it.
            const int without = GetBrightness(0, -12);
            for (const float ofLamp : {0.3f, 2.f}) { // also brighter than white
                shine(*lamp, ofLamp);
                support->Draw();
                const std::string name = std::to_string(isSmooth) + ", glow " + std::to_string(glows) + ", " +
                                         std::to_string(ofOther) + ", " + std::to_string(ofLamp);
                EXPECT_NEAR(GetBrightness(0, -12), without, 4) << name;
                // Away from the shadow the shine has to be strong, or its absence in the shadow
                // would prove nothing.
                EXPECT_GT(GetBrightness(20, -12), without + 100) << name;
            }
        }
    }
}

/// It is lit by normals that its triangles don't have: in the shadow these would show.
TEST_F(Shadows, OnCurvedSurfacesAreEven)
{
    // It lies just above the ground in the middle of the shadow, from x = -14 to -10. The normals
    // lean right at its left border and left at its right one, so the lamp from {1, 0, 1} would
    // light the left with 0.99 of its strength and the right with 0.14.
    constexpr float points[] = {-14, -2, 0.1f, -10, -2, 0.1f, -10, 2, 0.1f, -14, 2, 0.1f};
    constexpr float normals[] = {0.6f, 0, 0.8f, -0.6f, 0, 0.8f, -0.6f, 0, 0.8f, 0.6f, 0, 0.8f};
    // These count numbers and not points: 3 is where the second point starts.
    constexpr int triangles[] = {0, 3, 6, 0, 6, 9};
    scene->AddChild(*new QRT3DCustomRep(
        new QRT3DFaceGP(points, 12, normals, 12, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 5),
        Boxes::faceLook));
    Show(MakeLight(QRTLightOfEye, {0, 0, 1}, 0.3f));
    QRT3DLightSourceRep* const lamp = MakeLight(QRTLightOfScene, {1, 0, 1}, 0);
    scene->AddChild(*lamp);
    support->AddShadowingLight(lamp);
    const auto draw = [this] {
        support->Draw();
        return std::array{GetBrightness(-13.5f, 0), GetBrightness(-12, 0), GetBrightness(-10.5f, 0)};
    };
    for (const auto& [version, isSmooth] :
         {std::pair{QRTShadowAutomatic, 0}, {QRTShadowAutomatic, 1}, {QRTShadowBlended, 0}, {QRTShadowBlended, 1}}) {
        support->SetShadowVersion(version);
        support->SetAntiAliasingMode(isSmooth);
        constexpr float off[] = {0, 0, 0, 1}, on[] = {0.6f, 0.6f, 0.6f, 1};
        // With the lamp off the light of the eye alone remains. In its own shadow the lamp must
        // not change this at any of the three places, though its light would fall unevenly on
        // them.
        lamp->SetColorParameters(off, off, off);
        const std::array dark = draw();
        lamp->SetColorParameters(off, on, off);
        const std::array shaded = draw();
        for (std::size_t i = 0; i < dark.size(); ++i)
            EXPECT_NEAR(shaded[i], dark[i], 3) << i << ", version " << version << (isSmooth ? ", smooth" : "");
    }
}

TEST_F(Shadows, AreThrownByLampsAndByLightsThatMoveWithTheEye)
{
    // The line from this lamp to {-20, 0, 0} crosses height 12 at x = 2, so it runs through the
    // box.
    Show(QRT3DLightSourceRep::CreateRep(QRTSpotLight, QRTLightOfScene, {24, 0, 24}, {-1, 0, -1}, 60));
    support->SetAntiAliasingMode(1);
    support->Draw();
    const int shaded = GetBrightness(-20, 0);
    support->SetShadowMode(QRTShadowOff);
    support->Draw();
    EXPECT_LT(shaded, GetBrightness(-20, 0) * 3 / 4);

    // It shines from the upper right of the picture
    Show(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfEye, {}, {1, 0.3f, 0.3f}, 90));
    support->Draw();
    // In the axes of the scene this light comes from {1, 0, 0.42}, if x points right, y up and z
    // to the eye. So the shadow falls to the left at y = 0, and 11 lies beside it.
    const int moved = GetBrightness(-20, 0), beside = GetBrightness(-20, 11);
    EXPECT_LT(moved, beside * 9 / 10) << "the lamp shines there, too";
}

/// As lamps do that hang in a hood.
TEST_F(Shadows, FollowTheGroupsInWhichLampsStand)
{
    const auto makeLamp = [](float x, float z) {
        return QRT3DLightSourceRep::CreateRep(QRTSpotLight, QRTLightOfScene, {x, 0, z}, {-1, 0, -1}, 60);
    };
    QRT3DLightSourceRep* const lamp = makeLamp(24, 24);
    Show(lamp);
    support->Draw();
    const int shaded = GetBrightness(-20, 0), beside = GetBrightness(-20, 11);
    EXPECT_LT(shaded, beside * 9 / 10);

    QRT3DBagRep* const hood = Place(*scene, 1, {0, 0, -30}); // within the ground
    // The place is relative to the hood: with it at {0, 0, -30} the lamp is at {14, 0, 24} in the
    // scene.
    QRT3DLightSourceRep* const carried = makeLamp(14, 54);
    hood->AddChild(*carried);
    support->SetShadowingLight(carried);
    scene->RemoveChild(*lamp);
    lamp->Destroy();
    // Draws once with the hood at its first place, so that the next picture has to notice the move
    // and not only a new lamp.
    support->Draw();
    // Now the lamp stands at 14 + 10 = 24, just where the first one stood, and the same brightness
    // is expected.
    hood->SetMatrix(QRT4x4Matrix(QRTMathVectorf(10, 0, -30)));
    support->Draw();
    EXPECT_NEAR(GetBrightness(-20, 0), shaded, 3);
    EXPECT_NEAR(GetBrightness(-20, 11), beside, 3);
}

TEST_F(Shadows, OfALampStayWhenAnotherOneHasEnded)
{
    const auto makeSun = [](float x) {
        return QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {x, 0, 1}, 90);
    };
    // All three exist at once, so the late one can't get the address of a light that has ended.
    QRT3DLightSourceRep *const former = makeSun(1), *const sun = makeSun(-1), *const late = makeSun(-1);
    Show(former);
    scene->AddChild(*sun);
    support->AddShadowingLight(sun);
    const auto end = [this](QRT3DLightSourceRep& light) {
        scene->RemoveChild(light);
        light.Destroy();
    };
    const auto isShaded = [this] {
        support->Draw();
        return GetBrightness(12, 0) < GetBrightness(12, -8) * 9 / 10;
    };
    EXPECT_TRUE(isShaded());
    // The first light ends while the support still has it in its list. The shadow of the second
    // one has to outlast that, also when shadows are switched off and on.
    end(*former);
    support->SetShadowMode(QRTShadowOff);
    support->SetShadowMode(QRTShadowModeAutomatic);
    EXPECT_TRUE(isShaded());

    end(*sun);
    scene->AddChild(*late);
    // It takes the place of the ended light, with the same direction, so the shadow has to fall on
    // the same spot.
    support->AddShadowingLight(late);
    EXPECT_TRUE(isShaded());
}

/// As on a planet behind a satellite, that isn't as near as it looks.
TEST_F(Shadows, DoNotFallOnWhatAnotherViewShows)
{
    Show(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {1, 0, 1}, 90));
    const auto behind = QRTMake<QRT3DViewpoint>(*view);
    behind->SetMain3DViewpoint(0);
    // The ground moves from the scene to the second viewpoint. The box would throw its shadow
    // there if depths of both views were mixed.
    behind->AddRep(ground);
    scene->RemoveChild(*ground);
    Place(*scene, 1, {0, 0, -30}); // so far down it shines
    behind->AddRef();              // for the support
    support->AddViewpoint(behind.Get(), 0);
    for (const int isSmooth : {0, 1}) {
        support->SetAntiAliasingMode(isSmooth);
        support->Draw();
        EXPECT_GT(GetBrightness(-22, 0), 50) << isSmooth;
        // Exactly equal, since a shadow would make the first place darker. The check before it
        // makes sure that the ground is seen at all.
        EXPECT_EQ(GetBrightness(-12, 0), GetBrightness(-22, 0)) << isSmooth;
    }
    // Back into the scene, so that the fixture ends it with the others and the second viewpoint no
    // longer holds it.
    behind->RemoveRep(ground);
    scene->AddChild(*ground);
}

TEST_F(Shadows, LookAlikeWhenTheyArePicturesOfTheirOwn)
{
    Show(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {1, 0, 1}, 90));
    const auto draw = [this] {
        support->Draw();
        const unsigned char* const pixels = image->GetPixelsToRead();
        return std::vector<unsigned char>(pixels, pixels + 3 * Size * Size);
    };
    const std::vector<unsigned char> usual = draw();
    support->SetShadowVersion(QRTShadowBlended);
    const std::vector<unsigned char> blended = draw();
    int largest = 0;
    for (std::size_t i = 0; i < usual.size(); ++i)
        largest = std::max(largest, std::abs(usual[i] - blended[i]));
    // The two ways may differ by rounding, but by no more than 2 of 255 levels anywhere, borders
    // included.
    EXPECT_LE(largest, 2);
}

/// Of people, trees and signs on flat faces.
TEST_F(Shadows, OfPicturesHaveTheShapeOfTheirOpaquePixels)
{
    auto* const bag = new QRT3DBagRep;
    bag->AddChild(*Boxes::MakeCutOut());
    // At height 6 with light from {0, -0.5, 1}, the shadow is shifted by 3 to the back, while the
    // sheet itself is seen before the ground 6 further back. So at x = 9.5 the ground in the
    // shadow shows at y = 1.5, and the sheet covers it at 4.5 and 7.5.
    bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(12, 0, 6)));
    scene->AddChild(*bag);
    Show(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {0, -0.5f, 1}, 90));
    support->SetViewMode(QRTViewMode::Materials, 1);
    for (const QRTVisShadowVersion version : {QRTShadowAutomatic, QRTShadowBlended}) {
        support->SetShadowVersion(version);
        support->Draw();
        const int ground = GetBrightness(20, 1.5f);
        EXPECT_LT(GetBrightness(9.5f, 1.5f), ground * 3 / 4) << version << ": its shadow";
        for (const float y : {1.5f, 4.5f, 7.5f})
            EXPECT_NEAR(GetBrightness(14.5f, y), ground, 3) << version << ": where it is clear, at " << y;
        EXPECT_NEAR(GetBrightness(9.5f, 4.5f), GetBrightness(9.5f, 7.5f), 3) << version << ": itself before its shadow";
    }
}

/// It loses as much light as what is opaque.
TEST_F(Shadows, FallOnWhatOneSeesThrough)
{
    std::vector<unsigned char> border(40, 255);
    // Twenty opaque columns, then ten that fade, 230, 205 and so on down to 5, and ten clear ones.
    // The fading ones are blended with what lies behind them.
    for (std::size_t i = 20; i < border.size(); ++i)
        border[i] = static_cast<unsigned char>(std::max(255 - 25 * (static_cast<int>(i) - 19), 0));
    const std::vector<unsigned char> netFromAfar = {100};
    auto* const bag = new QRT3DBagRep;
    QRT3DRep* const sheet = Boxes::MakeCutOut(border);
    bag->AddChild(*sheet);
    scene->AddChild(*bag);
    Show(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {0, 0, 1}, 90));
    support->SetViewMode(QRTViewMode::Materials, 1);
    const auto getColumns = [&](float place) {
        bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(place, 0, 0.5f)));
        support->Draw();
        return std::array{GetBrightness(place - 2, 0), GetBrightness(place + 0.4f, 0), GetBrightness(place + 0.8f, 0),
                          GetBrightness(place + 1.2f, 0), GetBrightness(place + 1.6f, 0)};
    };
    constexpr float UnderBox = 0, Beside = 14;
    // The first column is opaque at both places. These two values tell what part of the light the
    // shadow leaves, before the sheet is changed.
    const std::array opaque{getColumns(UnderBox)[0], getColumns(Beside)[0]};
    EXPECT_LT(opaque[0], opaque[1] * 3 / 4);
    const auto compare = [&](const char* name) {
        const std::array shaded = getColumns(UnderBox), lit = getColumns(Beside);
        for (std::size_t i = 0; i < lit.size(); ++i)
            EXPECT_NEAR(shaded[i], opaque[0] * lit[i] / opaque[1], 6) << name << ", column " << i;
    };
    compare("the border of a picture");
    Boxes::ShowColumns(*sheet, netFromAfar);
    compare("a net from afar");
    support->SetViewMode(QRTViewMode::Materials, 0);
    bag->SetColor(QRTGraphicAttributeSet::DirectColor);
    // The opacity of 100 is the same as that of the net, but it comes from the colour of the bag
    // now that materials are off.
    bag->SetColorRGBA(255, 255, 255, 100);
    bag->SetTransparentMode(1);
    bag->SetInheritanceMode(QRTInheritance::ASMColor | QRTInheritance::Alpha);
    compare("glass");
}

TEST_F(Shadows, ReachAsFarAsTheConeOfASpot)
{
    box->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, 4)));
    // The place {9, 0} lies 23 to the side and 10 below the lamp, 66 degrees off the axis, and the
    // line to it runs through the middle of the box. The place {9, 12} is at 69 degrees, and the
    // line to it passes beside the box. Both are within 75.
    Show(QRT3DLightSourceRep::CreateRep(QRTSpotLight, QRTLightOfScene, {-14, 0, 10}, {0, 0, -1}, 75));
    support->Draw();
    const int inShadow = GetBrightness(9, 0), besideIt = GetBrightness(9, 12); // more than 60 degrees off its axis
    support->SetShadowMode(QRTShadowOff);
    support->Draw();
    EXPECT_LT(inShadow, GetBrightness(9, 0) * 4 / 5);
    EXPECT_NEAR(besideIt, GetBrightness(9, 12), 3);
}

/// Of a pixel or two, which have nothing of their own beside them.
TEST_F(Shadows, LeaveThinPartsBeforeTheSkyTheirLight)
{
    view->SetProjectionType(QRTPerspectiveProjection);
    // The view is level now, so the sky is behind the upper part of the box.
    view->Set({0, -60, 10}, {0, 1, 0}, {0, 0, 1});
    Show(MakeLight(QRTLightOfScene, {1, -1, 0.5f}, 0.8f));
    ground->SetMatrix(QRT4x4Matrix({5, 0, 0}, {0, 5, 0}, {0, 0, 5}, {0, 0, -20}));
    for (const float width : {0.02f, 0.04f, 0.08f}) {
        box->SetMatrix(QRT4x4Matrix({width, 0, 0}, {0, width, 0}, {0, 0, 3}, {0, 0, 10}));
        support->SetShadowMode(QRTShadowModeAutomatic);
        const std::vector<unsigned char> with = Draw();
        support->SetShadowMode(QRTShadowOff);
        const std::vector<unsigned char> without = Draw();
        int seen = 0, darker = 0;
        for (std::size_t at = 0; at < with.size() / 2; at += 3) { // above the ground
            // Pixel 0 is sky, so whatever differs from it belongs to the thin box. Enough of these
            // are needed, or finding none that is darker would mean nothing.
            seen += without[at] != without[0];
            darker += with[at] + 8 < without[at];
        }
        EXPECT_GT(seen, 20) << width;
        EXPECT_EQ(darker, 0) << width;
    }
}

/// Those of handrails and wires, which a view from afar shows as lines.
TEST_F(Shadows, AreThrownByThinRodsInTheLightOfASpot)
{
    Show(QRT3DLightSourceRep::CreateRep(QRTSpotLight, QRTLightOfScene, {0, -10, 24}, {0, 0.45f, -1}, 80));
    scene->RemoveChild(*box);
    const std::vector<unsigned char> without = Draw();
    // The lamp stands at y = -10 and height 24, so the shadow of a rod at y = 0 and height 4 falls
    // around y = 2, beside the rod.
    auto* const rod = new QRT3DCylinderRep({-4, 0, 4}, {4, 0, 4}, 0.03f);
    scene->AddChild(*rod);
    const std::vector<unsigned char> with = Draw();
    int darker = 0;
    for (std::size_t at = 0; at < with.size(); at += 3)
        darker += with[at] < without[at] && with[at] > 0; // the rod itself is black
    EXPECT_GT(darker, 20);
    // The box was taken out so that its shadow doesn't cover that of the rod. It goes back in, or
    // the fixture wouldn't end it.
    scene->AddChild(*box);
}

/// As of a lamp in the middle of a room. On the way to the last places the shadow goes on from one map to the next.
TEST_F(Shadows, OfAPointLampFallToAllSides)
{
    Show(QRT3DLightSourceRep::CreateRep(QRTPointLight, QRTLightOfScene, {0, 0, 6}, {0, 0, 1}, 90));
    struct Case
    {
        QRTMathVectorf box;
        // A place on the ground, outwards from the lamp behind the box. For the first box the line
        // to {20, 4} passes x = 9 at y = 1.8. The last two cases lie on both sides of the
        // diagonal, with x = 15.5 above y = 14.3 and x = 14 below it, where the shadow goes from
        // one map to the next.
        float x, y;
    } cases[] = {{{9, 0, 6}, 20, 4},  {{-9, 0, 6}, -20, -4},     {{0, 8, 6}, 8, 14},    {{0, -8, 6}, 8, -14},
                 {{8, 7, 6}, 20, 14}, {{8, 7, 6}, 15.5f, 14.3f}, {{8, 7, 6}, 14, 14.3f}};
    for (const auto& [place, x, y] : cases) {
        box->SetMatrix(QRT4x4Matrix({1, 0, 0}, {0, 1, 0}, {0, 0, 3}, place));
        support->SetShadowMode(QRTShadowModeAutomatic);
        support->Draw();
        const int inShadow = GetBrightness(x, y), opposite = GetBrightness(-x, -y);
        support->SetShadowMode(QRTShadowOff);
        support->Draw();
        EXPECT_LT(inShadow, GetBrightness(x, y) * 9 / 10) << x << ", " << y;
        // The box stands on the other side, so the opposite place has to keep all its light. A
        // shadow that turned up in the wrong map would show here.
        EXPECT_NEAR(opposite, GetBrightness(-x, -y), 3) << x << ", " << y;
    }
}

/// Also where one of the maps ends.
TEST_F(Shadows, OfAPointLampAreThrownBySmallParts)
{
    Show(QRT3DLightSourceRep::CreateRep(QRTPointLight, QRTLightOfScene, {0, 0, 10}, {0, 0, 1}, 90));
    constexpr float Small = 0.12f;
    for (const float x : {4.8f, -4.8f}) {
        // Halfway between the lamp at height 10 and the ground, so the shadow falls at twice the
        // distance, at 9.6. This is just inside 45 degrees from straight down, close to the end of
        // a map.
        box->SetMatrix(QRT4x4Matrix({Small, 0, 0}, {0, Small, 0}, {0, 0, Small}, {x, 0, 5}));
        support->Draw();
        EXPECT_LT(GetBrightness(2 * x, 0), GetBrightness(-2 * x, 0) * 9 / 10) << x;
    }
}

/// As of a row of street lamps.
TEST_F(Shadows, OfALampFallFromEachPlaceInWhichItStands)
{
    const auto makeLamp = [] {
        return QRT3DLightSourceRep::CreateRep(QRTSpotLight, QRTLightOfScene, {0, 0, 30}, {0, 0.3f, -1}, 50);
    };
    QRT3DBagRep* posts[3];
    for (const int i : {0, 1, 2})
        posts[i] = Place(*scene, 1, {12.f * static_cast<float>(i - 1), 0, -10}); // within the ground
    // This post is turned by half a turn, so its lamp leans the other way. Its shadows come out
    // right only if direction and place both follow the bag.
    posts[2]->SetMatrix(QRT4x4Matrix({-1, 0, 0}, {0, -1, 0}, {0, 0, 1}, {12, 0, -10}));
    // A hidden post. Its lamp is treated alike in both pictures, whether it is shared or its own.
    posts[0]->SetShowMode(1, 0);
    QRT3DLightSourceRep* const shared = makeLamp();
    Show(shared);
    // Show has put it into the scene, but it is to stand in the three posts alone.
    scene->RemoveChild(*shared);
    for (QRT3DBagRep* const post : posts)
        post->AddChild(*shared);
    const std::vector<unsigned char> together = Draw();

    for (QRT3DBagRep* const post : posts) {
        // The shared lamp leaves each post before it is destroyed, since the fixture would
        // otherwise meet it there again.
        post->RemoveChild(*shared);
        QRT3DLightSourceRep* const own = makeLamp();
        post->AddChild(*own);
        support->AddShadowingLight(own);
    }
    shared->Destroy();
    EXPECT_TRUE(Draw() == together);
    support->SetShadowMode(QRTShadowOff);
    // Makes sure that there are shadows in the picture, without which the comparison above would
    // say little.
    EXPECT_FALSE(Draw() == together);
}

/// What one sees of a smooth pixel lies beside its middle, where it is lit. Of a surface that one looks along that is far away.
TEST_F(Shadows, InSmoothPicturesEndWhereTheLightDoes)
{
    view->Set({0, -60, 10}, {0, 6, -1}, {0, 0, 1});
    view->Reframe(Size, Size, 4, 1, QRT3DBoundingSphere({18, -10.5f, 0}, 2, 0)); // beside the box
    Show(MakeLight(QRTLightOfEye, {0, 0, 1}, 0.8f));
    support->SetAntiAliasingMode(1);
    support->SetShadowMapSize(1024);
    const auto getLargestDifference = [this](QRTLightSourceType type, const QRTMathPointf& place, bool isShaded) {
        QRT3DLightSourceRep* const lamp = QRT3DLightSourceRep::CreateRep(type, QRTLightOfScene, place, {0, 0, -1}, 60);
        const float colour[] = {0.1f, 0.1f, 0.1f, 1}, none[] = {0, 0, 0, 1};
        lamp->SetColorParameters(none, colour, none);
        lamp->SetAttenuationParameters(1, 0, 0);
        scene->AddChild(*lamp);
        // Replaces the former light, which has been destroyed by then, so each call looks at one
        // lamp alone.
        support->SetShadowingLight(lamp);
        const std::vector<unsigned char> drawn = Draw();
        // What is expected depends on the case: if all the light of the lamp is held back, the
        // picture has to be as with a black lamp, otherwise as without shadows.
        if (isShaded)
            lamp->SetColorParameters(none, none, none);
        else
            support->SetShadowMode(QRTShadowOff);
        const std::vector<unsigned char> expected = Draw();
        support->SetShadowMode(QRTShadowModeAutomatic);
        scene->RemoveChild(*lamp);
        lamp->Destroy();
        int largest = 0;
        for (std::size_t i = 0; i < drawn.size(); ++i)
            largest = std::max(largest, std::abs(drawn[i] - expected[i]));
        return largest;
    };
    // The lamp stands in the middle of the box, which reaches from 10 to 14 in height, so none of
    // its light may get out.
    EXPECT_LE(getLargestDifference(QRTSpotLight, {0, 0, 12}, true), 3) << "a lamp in a closed box";
    box->SetShowMode(1, 0);
    // From below, looking up at the underside of the large box at -20. The lamp hangs 4 below it
    // with nothing in between, so no pixel may get darker.
    view->Set({0, -60, -30}, {0, 6, 1}, {0, 0, 1});
    view->Reframe(Size, Size, 4, 1);
    EXPECT_LE(getLargestDifference(QRTPointLight, {0, 0, -24}, false), 3) << "a bulb under a bare ceiling";
}

/// Of a box that stands in the shade one side faces the light, and the next one doesn't: both show in the pixels between them.
TEST_F(Shadows, InSmoothPicturesCoverTheBordersOfFaces)
{
    auto* const small = new QRT3DBagRep;
    auto* const part = new QRT3DCustomRep; // without edges, which would cover them
    const std::array<float, 24> vertices = Boxes::GetVertices({1, 1, 1});
    constexpr int places[] = {0, 3, 6, 9}, length = 4;
    for (int i = 0; i < 6; ++i) {
        float points[12], normal[3];
        for (int k = 0; k < 4; ++k)
            std::copy_n(&vertices[3 * Boxes::corners[i][k]], 3, points + 3 * k);
        std::copy_n(&Boxes::normals[i][0], 3, normal);
        // Points and normal are arrays of this turn of the loop, so the face has to copy them.
        // Each face has one normal for all its corners, which gives the box sharp borders.
        part->AddGP(new QRT3DFaceGP(points, 12, normal, 3, nullptr, 0, places, 1, &length, nullptr, 0, nullptr, nullptr,
                                    0, QRTViz3DFaceVertexBuffer::CopyVertices),
                    Boxes::faceLook);
    }
    part->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
    small->AddChild(*part);
    // Turned by about 18 degrees and scaled to 0.8 on each side of its middle in height, so it
    // stands on the ground at 0 and its top lies at 1.6, in the middle of the frame set below.
    small->SetMatrix(QRT4x4Matrix({0.4f, 0.13f, 0}, {-0.13f, 0.4f, 0}, {0, 0, 0.4f}, {-12, 0, 0.8f}));
    scene->AddChild(*small);
    scene->AddChild(*MakeLight(QRTLightOfScene, {0, -1, 0}, 0.3f));                       // it throws none
    view->Reframe(Size, Size, 4, 1, QRT3DBoundingSphere({-11.6f, -1.2f, 1.6f}, 0.5f, 0)); // nothing else
    Show(MakeLight(QRTLightOfScene, {1, 0, 1}, 0.9f));
    const int brightest = std::ranges::max(Draw());
    support->SetAntiAliasingMode(1);
    // A border pixel mixes two faces, so it can't be brighter than the brighter one of them. A
    // bright seam would show that the light of the lamp was let through there.
    EXPECT_LE(std::ranges::max(Draw()), brightest + 3);
    support->SetShadowMode(QRTShadowOff);
    // Without shadows it gets clearly brighter, so the limit above was measured on a box that does
    // stand in the shade.
    EXPECT_GT(std::ranges::max(Draw()), brightest + 10);
}

TEST_F(Shadows, LieBeforeAMirrorAndNotOnIt)
{
    Show(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {1, 0, 1}, 90));
    support->ActivateMirroring(1);
    const float corners[] = {-14, -2, 0.1f, -10, -2, 0.1f, -10, 2, 0.1f, -14, 2, 0.1f}, up[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    QRT3DMirrorRep* const mirror =
        QRT3DMirrorRep::CreateRep(corners, 12, up, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr);
    mirror->SetBoundingElement(QRT3DBoundingSphere({-12, 0, 0}, 3, 0));
    scene->AddChild(*mirror);
    support->Draw();
    // The mirror ends at x = -10. Both places lie in the shadow, but only the second one shows the
    // ground itself, and only there may the light come back when shadows are off.
    const int onMirror = GetBrightness(-12, 0), besideIt = GetBrightness(-8, 0);
    support->SetShadowMode(QRTShadowOff);
    support->Draw();
    EXPECT_NEAR(GetBrightness(-12, 0), onMirror, 3);
    EXPECT_GT(GetBrightness(-8, 0), besideIt + 50);
}

TEST_F(Shadows, LeaveEmbersAsBrightAsTheyGlow)
{
    const float white[] = {1, 1, 1, 1}, black[] = {0, 0, 0, 1};
    ground->SetGraphicMaterial(new QRTGraphicMaterial(white, black, black, 0, 1, 0, 0, 0, 0));
    // The material is set on the bag, and the part within has to take it over.
    ground->SetMaterialInheritance(1);
    Show(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {1, 0, 1}, 90));
    support->SetViewMode(QRTViewMode::Materials, 1);
    support->Draw();
    const int inShadow = GetBrightness(-12, 0);
    support->SetShadowMode(QRTShadowOff);
    support->Draw();
    EXPECT_EQ(GetBrightness(-12, 0), inShadow);
    // With shadows off, the two places are still alike, which shows that the glow is all there is
    // and a shadow has nothing to take away.
    EXPECT_EQ(GetBrightness(-8, 0), inShadow) << "no lamp lights them";
}

/// Each of two mirrors that stand behind the boxes shows what lies on the large one, with a little of its own colour.
TEST_F(Shadows, AreReflected)
{
    Show(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {1, 0, 1}, 90));
    support->ActivateMirroring(1);
    constexpr float Middle = -12, Behind = 12;
    // Two mirrors side by side, from -22 to -12 and from -12 to -2. They stand upright at y = 12
    // and face the eye.
    for (const float left : {Middle - 10, Middle}) {
        const float right = left + 10,
                    corners[] = {left, Behind, 0, right, Behind, 0, right, Behind, 20, left, Behind, 20};
        const float towardsEye[] = {0, -1, 0};
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        QRT3DMirrorRep* const mirror =
            QRT3DMirrorRep::CreateRep(corners, 12, towardsEye, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr);
        mirror->SetBoundingElement(QRT3DBoundingSphere({left + 5, Behind, 10}, 12, 0));
        scene->AddChild(*mirror);
    }
    for (const bool isSmooth : {false, true}) {
        support->SetAntiAliasingMode(isSmooth);
        support->Draw();
        // A mirror at y = 12 shows the ground at y = 0 as if it lay at 24. The line of sight to
        // that place meets the mirror at height 12, below its top at 20. The steps run from -20 to
        // -4, across the joint at -12.
        for (float x = Middle - 8; x <= Middle + 8; x += 4)
            EXPECT_NEAR(GetBrightness(x, 2 * Behind), GetBrightness(x, 0), 25) << x << ' ' << isSmooth;
    }

    // Now they are seen in the mirrors alone
    view->Reframe(Size, Size, 4, 1, QRT3DBoundingSphere({Middle, 2 * Behind, 0}, 5, 0));
    support->Draw();
    const int shaded = GetBrightness(Middle + 2, 2 * Behind);
    // The shaded ground is out of the picture now, and only its reflection is seen. A fit to what
    // is seen still has to include it.
    support->SetLightViewFitting(QRTFitWhatIsSeen);
    support->Draw();
    EXPECT_NEAR(GetBrightness(Middle + 2, 2 * Behind), shaded, 3);
}

TEST_F(Shadows, AreSeenThroughGlassThatKeepsItsOwnLight)
{
    constexpr int Opacity = 153;
    Show(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {1, 0, 1}, 90));
    support->Draw();
    const int depth = GetBrightness(-22, 0) - GetBrightness(-12, 0);
    // The glass leaves about a sixth of this difference, so it has to be large, or the tolerance
    // of 6 below would hide a failure.
    ASSERT_GT(depth, 100);

    // From there the line of sight goes 30 back and 30 down to {-17, 0, 0}, so the glass covers
    // both measured places. Its own shadow falls around y = -30, away from them.
    QRT3DBagRep* const glass = Place(*scene, 3, {-17, -30, 30});
    glass->SetColor(QRTGraphicAttributeSet::DirectColor);
    glass->SetColorRGBA(255, 255, 255, Opacity);
    glass->SetTransparentMode(1);
    glass->SetInheritanceMode(QRTInheritance::ASMColor | QRTInheritance::Alpha);
    support->Draw();
    constexpr int Through = 255 - Opacity; // of two faces, one after the other
    // Each face lets 102 of 255 through, which is 0.4, and two let 0.16 through. A difference of
    // 150 becomes 60 and then 24.
    EXPECT_NEAR(GetBrightness(-22, 0) - GetBrightness(-12, 0), depth * Through / 255 * Through / 255, 6);
}

/// Full light takes the hue out of it: with the shadows it would come back.
TEST_F(Shadows, LeaveTheColourOfBrightGlass)
{
    // With the second light the ground gets 0.9 + 0.64, more than full light, so its stronger
    // colours are clipped. If the shares of the lamps were put together after clipping, the
    // mixture would change even where no shadow falls, as at the place measured below.
    Show(MakeLight(QRTLightOfScene, {0, 0, 1}, 0.9f));
    scene->AddChild(*MakeLight(QRTLightOfScene, {0, -1, 1}, 0.9f));
    ground->SetColor(QRTGraphicAttributeSet::DirectColor);
    ground->SetColorRGBA(120, 170, 230, 110);
    ground->SetTransparentMode(1);
    ground->SetInheritanceMode(QRTInheritance::ASMColor | QRTInheritance::Alpha);
    support->Draw();
    const int shaded = GetBrightness(20, -12);
    support->SetShadowMode(QRTShadowOff);
    support->Draw();
    EXPECT_NEAR(shaded, GetBrightness(20, -12), 3);
}

TEST_F(Shadows, LampsShineFromBesideThePictureAndLeaveTheViewItsOwnLight)
{
    const auto makeLight = [](float brightness) {
        auto* const light = QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {0, 0, 1}, 90);
        const float colour[] = {brightness, brightness, brightness, 1}, none[] = {0, 0, 0, 1};
        light->SetColorParameters(none, colour, none);
        return light;
    };
    // Far beside the picture, but directional lights reach everywhere, so those that shine have to
    // count.
    QRT3DBagRep* const lamps = Place(*scene, 1, {1000, 0, 0});
    constexpr int Many = 40; // more than there can be
    // All of them are black, so a choice among too many lights has to prefer those that give
    // light.
    for (int i = 0; i < Many; ++i)
        lamps->AddChild(*makeLight(0));
    QRT3DLightSourceRep* const own = makeLight(0.5f);
    own->SetApplicativeMode(1);
    Show(own);
    support->SetShadowMode(QRTShadowOff);
    support->Draw();
    const int usual = GetBrightness(12, 0);
    EXPECT_GT(usual, 100);

    // Child 0 is the box that Place has put in, so this is the first lamp. With 0.3 more than the
    // 0.5 of the own light, the ground gets well over a quarter brighter.
    static_cast<QRT3DLightSourceRep&>(*(*lamps->GetChildren())[1])
        .SetColorParameters(nullptr, std::array{0.3f, 0.3f, 0.3f, 1.f}.data(), nullptr);
    support->Draw();
    EXPECT_GT(GetBrightness(12, 0), usual * 5 / 4);
}
