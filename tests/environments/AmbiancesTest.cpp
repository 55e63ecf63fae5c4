// Ambiances: what they consist of, what changes them for a while, and what a support draws of them.

#include "clipping/QRTVisClippingFilter.h"
#include "effects/GroundShadows.h"
#include "environments/QRT3DMirrorData.h"
#include "environments/QRTVisInfiniteEnvDeactivationOverload.h"
#include "environments/QRTVisInfiniteEnvGridOverload.h"
#include "environments/QRTVisInfiniteEnvNoShowSpaceOverload.h"
#include "environments/QRTVisInfiniteEnvPrintOverload.h"
#include "environments/QRTVisInfiniteEnvUpdateData.h"
#include "environments/QRTVisInfiniteEnvironment.h"
#include "environments/QRTVisInfiniteEnvironmentFactory.h"
#include "environments/QRTVisInfinitePlane.h"
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "frames/QRTFrameData.h"
#include "opengl/Boxes.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "support/QRTSupport.h"
#include "system/QRTSysPreferenceRepository.h"
#include "system/QRTUnicodeString.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gmock/gmock.h>

#include <set>

namespace {

using Ambiance = QRTRef<QRTVisInfiniteEnvironment>;
using Data = QRTVisInfiniteEnvironmentExtendedData;

// Holds the reference that Create hands out, so a test need not release it. The result can be
// null, as for "None", and is therefore tested where that may happen.
Ambiance Make(const char* name)
{
    return Ambiance::Take(QRTVisInfiniteEnvironment::Create(QRTString(name)));
}

} // namespace

// A known name gives a furnished ambiance. An unknown one gives an empty ambiance that bears the
// name as its ID, not null.
TEST(Ambiances, ComeWithTheSystemOrBeginEmpty)
{
    std::set<std::string> names;
    // The set rejects a repeated name, so the count after the loop is one of different names.
    for (const QRTString& name : QRTVisInfiniteEnvironmentFactory::GetPredefinedList("All")) {
        EXPECT_TRUE(names.insert(name.ConvertToChar()).second) << name.ConvertToChar() << " twice";
        const Ambiance ambiance = Make(name);
        // "None" is listed but stands for no ambiance at all. The check must come before the calls
        // below, which need an object.
        ASSERT_EQ(bool(ambiance), !(name == "None"));
        QRTVisPlaneEnvData ground;
        if (!ambiance)
            continue;
        ambiance->GetPlaneData(ground);
        EXPECT_TRUE(ground._activation && ground._positionMode == QRTVisPlaneEnvData::QRTVisPositionAutomatic);
        EXPECT_NE(ambiance->GetGlobalIlluminationType(), QRTVisNoGI);
    }
    // "None" is counted too, as its name is inserted before the loop skips it: 15 ambiances and
    // "None" make 16.
    EXPECT_EQ(names.size(), 16U);
    const Ambiance neon = Make("Neon"), own = Make("My hall");
    QRTVisSkyEnvData sky;
    ASSERT_EQ(neon->GetSkyData(1, sky), S_OK);
    EXPECT_EQ(sky._skyLineCol.Alpha(), 0);
    QRTVisLightEnvData light;
    // Indices begin at 0, so success at 4 and failure at 5 mean that there are five lights.
    EXPECT_EQ(neon->GetLightData(4, light), S_OK);
    EXPECT_EQ(neon->GetLightData(5, light), E_FAIL);
    EXPECT_STREQ(own->GetID().ConvertToChar(), "My hall");
    EXPECT_EQ(own->GetLightData(0, light), E_FAIL);
}

TEST(Ambiances, AreEdited)
{
    const Ambiance hall = Make("My hall");
    QRTVisLightEnvData light;
    QRTVisSunEnvData sun;
    sun._angle = 3;
    // Adding returns the index of the new light. Lights of different kinds share one numbering:
    // the sun gets 0 and the lamp 1.
    EXPECT_EQ(hall->AddSun(light, sun), 0);
    EXPECT_EQ(hall->AddMinerLamp(light), 1);
    QRTVisLightType type;
    ASSERT_EQ(hall->GetLightData(1, light, type), S_OK);
    EXPECT_TRUE(type == QRTVisMinerLamp && !light._shadowActivation && !light._influencedByPlane);
    // Reading as a sun fails on another kind of light, but modifying as a sun turns the light at
    // that index into one. The index stays the same.
    EXPECT_EQ(hall->GetSunData(1, sun), E_FAIL);
    EXPECT_EQ(hall->ModifySun(1, sun), S_OK);
    EXPECT_EQ(hall->GetLightType(1), QRTVisSun);

    QRTVisSkyEnvData sky;
    EXPECT_EQ(hall->AddBasicBackground({}), 0);
    // Backgrounds behave like the lights: the basic one can't be read as a sky until ModifySky has
    // made it one. Index 1 fails because modifying never appends.
    EXPECT_EQ(hall->GetSkyData(0, sky), E_FAIL);
    sky._skyIntensity = 0.5f;
    EXPECT_EQ(hall->ModifySky(0, sky), S_OK);
    EXPECT_EQ(hall->ModifySky(1, sky), E_FAIL);
    // Cloned before everything is removed, so the checks below show that the copy shares neither
    // its backgrounds nor its lights with the first.
    const Ambiance copy = Ambiance::Take(hall->Clone());
    hall->RemoveAllBackgrounds();
    hall->RemoveAllLights();
    QRTVisBackgroundEnvData background;
    EXPECT_EQ(hall->GetBackgroundData(0, background), E_FAIL);
    EXPECT_EQ(hall->GetLightData(0, light), E_FAIL);
    // Cleared, since the variable still holds the 0.5 set above and would otherwise pass the check
    // without being read.
    sky = {};
    EXPECT_EQ(copy->GetSkyData(0, sky), S_OK);
    EXPECT_EQ(sky._skyIntensity, 0.5f);
    EXPECT_EQ(copy->GetSunData(1, sun), S_OK);
}

// Also with a name that would end a line of the source.
TEST(Ambiances, AreKeptAndWrittenAsSource)
{
    // The settings are shared by the tests, and what another one left there would shift the
    // indices asked for below.
    QRTVisInfiniteEnvironment::DeleteAllEnvInSettings();
    // The source text serves as a fingerprint: comparing two of them compares at once all that
    // DumpCCode writes.
    const auto getSource = [](const QRTVisInfiniteEnvironment& ambiance) {
        QRTUnicodeString text;
        ambiance.DumpCCode(text);
        return std::string(text.ConvertToString().ConvertToChar());
    };
    for (const char* const name : {"Heat", "KORVALiveSimulation", "Neon", "CrystalLab"}) {
        const Ambiance given = Make(name);
        QRTVisPlaneBasicTextureEnvData texture;
        texture._texture = "wood \"fine\"\n.png";
        // Only an ambiance without a texture gets this one, so those that bring a texture of their
        // own are tested with it.
        if (given->GetPlaneTextureType() == QRTVisNoPlaneTexture)
            given->SetPlaneTexture(texture);
        QRTVisPlaneEnvData ground;
        given->GetPlaneData(ground);
        ground._baseRadius = 60;
        given->SetPlane(ground);
        QRTVisBackgroundEnvData veil;
        veil._layerMode = 1;
        given->AddBasicBackground(veil);
        QRTVisLightEnvData light;
        // With 29 more lights the indices reach two digits. As text, "Light10" sorts before
        // "Light2", so an order taken from the keys as text would mix up the lights.
        for (int i = 1; i < 30; ++i) {
            light._direction = QRTMathDirectionf(1, 0.1f * static_cast<float>(i), -0.3f);
            given->AddLight(light);
        }
        const QRTString own((std::string("My ") + name).c_str());
        ASSERT_EQ(given->SaveToSettings(own), S_OK);
        // Saving again under the same name must replace what is there. Doubled or left over
        // entries would show in the comparison of the sources.
        ASSERT_EQ(given->SaveToSettings(own), S_OK);
        const Ambiance kept = Ambiance::Take(QRTVisInfiniteEnvironment::Create(own));
        EXPECT_EQ(kept->GetVersion(), 4);
        EXPECT_EQ(kept->GetType(), given->GetType());
        EXPECT_EQ(getSource(*kept), getSource(*given));
        QRTVisLightEnvData again;
        // Ends at the first index that either of them lacks. The comparison is exact because a
        // number written with too few digits would come back slightly changed.
        for (unsigned i = 0; given->GetLightData(i, light) == S_OK && kept->GetLightData(i, again) == S_OK; ++i)
            EXPECT_TRUE(light._direction == again._direction) << "to the last bit";
    }
    EXPECT_THAT(getSource(*Make("Neon")), testing::HasSubstr("data3._kDiff=0.6f;\n"));
    EXPECT_THAT(getSource(*Make("LightBlue")), testing::HasSubstr("env->SetType(QRTVisEnvParallel);\n"));
    QRTString name, infoName;
    // Four were saved, and the rest move up when the first is deleted: index 0 is now the second
    // one saved, 2 is the last, and 3 fails.
    QRTVisInfiniteEnvironment::DeleteEnvInSettings("My Heat");
    EXPECT_EQ(QRTVisInfiniteEnvironment::GetCustomEnvNameFromSettings(0, name, infoName), S_OK);
    EXPECT_STREQ(name.ConvertToChar(), "My KORVALiveSimulation");
    EXPECT_EQ(QRTVisInfiniteEnvironment::GetCustomEnvNameFromSettings(3, name, infoName), E_FAIL);
    EXPECT_EQ(Make("Neon")->SaveToSettings("DefaultEnvironment"), E_FAIL) << "its name has this key";

    // "Default" is looked up by way of this setting, so the ambiance has the ID of the one it
    // leads to.
    QRTVisInfiniteEnvironment::SetDefaultEnv("My Neon");
    EXPECT_STREQ(Make("Default")->GetID().ConvertToChar(), "My Neon");
    QRTVisInfiniteEnvironment::DeleteAllEnvInSettings();
    // Its target is gone, and the result is null, not an empty ambiance as for other unknown
    // names.
    EXPECT_FALSE(Make("Default"));
    // Leads to a predefined ambiance again, so that later tests don't find a default without a
    // target.
    QRTVisInfiniteEnvironment::SetDefaultEnv("DarkBlue");
}

/// A direction isn't a colour, though both are four numbers.
TEST(Ambiances, KeepTheParametersOfTheirEffects)
{
    const Ambiance given = Make("My sky");
    QRTVisShaderBackgroundEnvData effect;
    // The parameters asked for by name below, "Ground" and "SkyIntensity", belong to this effect.
    effect._shaderFile = "shaderInfiniteEnv.fx";
    given->AddShaderBackground(QRTVisBackgroundEnvData(), effect);
    QRTVisColorf down, kept;
    ASSERT_EQ(given->GetShaderBackgroundData(0, "Ground", down), S_OK);
    // The parameter points down, so a component is negative. Limiting it to the range of a colour,
    // 0 to 1, would lose the direction.
    EXPECT_EQ(down.Blue(), -1);
    ASSERT_EQ(given->ModifyShaderBackground(0, "SkyIntensity", 0.25f), S_OK);
    ASSERT_EQ(given->SaveToSettings("My sky"), S_OK);

    const Ambiance read = Ambiance::Take(QRTVisInfiniteEnvironment::CreateFromSettings("My sky"));
    float intensity, least, most, step;
    EXPECT_EQ(read->GetShaderBackgroundData(0, "Ground", kept), S_OK);
    EXPECT_EQ(kept, down);
    EXPECT_EQ(read->GetShaderBackgroundData(0, "SkyIntensity", intensity, least, most, step), S_OK);
    EXPECT_EQ(intensity, 0.25f);
    QRTUnicodeString source;
    read->DumpCCode(source);
    // Values below 0 are written as a colour within 0 to 1 that is then doubled and lowered by 1.
    // Blue 0 becomes 0 * 2 - 1 = -1, and red 0.5 becomes 0.
    EXPECT_THAT(source.ConvertToString().ConvertToChar(),
                testing::HasSubstr("(0, \"Ground\", ((QRTVisColorf(0.5f, 0.5f, 0, 0.5f) *= 2) += -1));\n"));
    // Evaluates the expression that was just expected as text, to show that the written source
    // gives the same value back.
    EXPECT_EQ((QRTVisColorf(0.5f, 0.5f, 0, 0.5f) *= 2) += -1, down);
    QRTVisInfiniteEnvironment::DeleteAllEnvInSettings();
}

// Saves an ambiance in today's form, then overwrites single keys until it looks like an older one.
// The steps build on each other: version 3, version 2, then none, with the keys written before
// still in the store.
TEST(Ambiances, OfOlderVersionsAreUnderstood)
{
    auto& store = *QRTSysPreferenceRepository::GetPreferenceRepository("VisInfiniteEnvironment_CustomEnv");
    // The type of the literals decides how a preference is stored: 3u is written as an unsigned
    // number, 3.5f as a float. All keys lie below the name of the ambiance, "Old".
    const auto write = [&]<class Value>(const std::string& key, std::initializer_list<Value> values) {
        store.WritePreference(QRTString(("Old." + key).c_str()), std::data(values), static_cast<int>(values.size()));
    };
    ASSERT_EQ(Make("Neon")->SaveToSettings("Old"), S_OK);
    const auto read = [] { return Ambiance::Take(QRTVisInfiniteEnvironment::CreateFromSettings("Old")); };

    // Shadow maps counted from 256 pixels on
    write("Version", {3u});
    write("Lights.Light0.Shadow.MapSize", {1u});
    QRTVisLightEnvData light;
    read()->GetLightData(0, light);
    // The stored 1 reads as 3, since sizes saved with version 3 are moved up by two.
    EXPECT_EQ(light._shadowMapSize, 3U);

    // Uniform light had a colour of its own
    write("Version", {2u});
    write("GlobalIllumination.GIType", {0u});
    write("GlobalIllumination.UniformAmbient.AmbientColor", {10u, 20u, 30u, 255u});
    QRTVisGlobalIlluminationEnvData all;
    read()->GetGlobalIllumination(all);
    EXPECT_EQ(all._color, QRTVisColor(10, 20, 30, 255));
    // A stored colour would have no effect if it were still chosen automatically, so reading it
    // turns that off.
    EXPECT_FALSE(all._automaticColor);

    // Neither levels nor a version, and nothing of smoothing
    store.DelPreference("Old.Version");
    write("GlobalIllumination.GIType", {2u});
    write("GlobalIllumination.Radius", {3.5f});
    write("Type", {7u});
    write("Background9.Direction", {0.f, 0.f, 1.f});
    const Ambiance first = read();
    QRTVisSSAOGIEnvData shade;
    ASSERT_EQ(first->GetSSAOGIData(shade), S_OK);
    EXPECT_EQ(shade._radius, 3.5f);
    // These aren't stored in such an old ambiance and get fixed values: smoothing on at level 10,
    // and no use of the plane.
    EXPECT_TRUE(shade._blur && shade._blurLevel == 10 && !shade._usePlane);
    // A missing version reads as -1, which is below every real one.
    EXPECT_EQ(first->GetVersion(), -1);
    EXPECT_EQ(first->GetType(), 7) << "which asks nothing of the views";
    EXPECT_EQ(first->SaveToSettings("New"), S_OK) << "also of this type";
    EXPECT_EQ(first->GetBackgroundType(0), QRTVisSkyBackground);
    // The lights saved at the start are still in the store below "Lights.", but without a version
    // they aren't taken from there.
    EXPECT_EQ(first->GetLightData(0, light), E_FAIL);
    QRTVisInfiniteEnvironment::DeleteAllEnvInSettings();
}

TEST(Ambiances, ChangeForAWhile)
{
    // Takes over the overload and applies it to data with one background, one light and a red
    // plane, so that whatever it adds, removes or recolours can be told. The overload may be gone
    // afterwards; only the returned data is to be used.
    const auto apply = [](QRTVisInfiniteEnvironmentOverload* overload) {
        const auto held = QRTRef<QRTVisInfiniteEnvironmentOverload>::Take(overload);
        Data data;
        data.backgrounds.emplace_back();
        data.lights.emplace_back();
        data.plane._color = QRTVisColor(255, 0, 0, 255);
        held->ApplicateOverload(data);
        return data;
    };
    auto* const paper = QRTVisInfiniteEnvPrintOverload::Create();
    paper->SetWhiteBackgroundMode();
    const Data printed = apply(paper);
    ASSERT_EQ(printed.backgrounds.size(), 1U);
    EXPECT_EQ(printed.backgrounds[0]._color, QRTVisColor(255, 255, 255, 255));
    // The lights are removed without being marked as replaced, and the plane is switched off,
    // which leaves nothing but white behind the scene.
    EXPECT_TRUE(printed.lights.empty() && !printed.replacesLights && !printed.plane._activation);

    // Larger pictures have a wider shade in corners, up to a limit
    for (const auto& [width, radius] : {std::pair(800u, 0.2f), {1500u, 0.3f}, {3000u, 0.33f}}) {
        const auto tile = QRTRef<QRTVisInfiniteEnvPrintOverload>::Take(QRTVisInfiniteEnvPrintOverload::Create());
        tile->SetTileMode(1000, width, width);
        Data data;
        data.illumination.type = QRTVisSSAOGI;
        tile->ApplicateOverload(data);
        // The radius grows with the width over 1000 but never shrinks: 800 keeps 0.2, 1500 gives
        // 0.2 * 1.5 = 0.3, and 3000 would give 0.6 but stops at 0.33.
        EXPECT_FLOAT_EQ(data.illumination.occlusion._adaptativeMaxRadius, radius);
        EXPECT_EQ(data.plane.isTile, width > 1000);
    }

    auto* const grid = QRTVisInfiniteEnvGridOverload::Create({1, 2, 3}, {0, 0, 1}, {1, 0, 0}, 10, 1);
    // The sign of a step is dropped: -2.5 is kept as 2.5.
    grid->SetGridStepSize(-2.5f, 4);
    const Data gridded = apply(grid);
    ASSERT_TRUE(gridded.gridPlane);
    // The grid gets a plane of its own beside the ambiance's, so the ground isn't drawn twice.
    EXPECT_TRUE(gridded.plane._groundActivation && !gridded.gridPlane->_groundActivation);
    EXPECT_EQ(gridded.gridPlane->gridStep, 2.5f);

    const Data hidden = apply(QRTVisInfiniteEnvNoShowSpaceOverload::Create());
    // One background is added to the given one, and the red of the plane falls from 255 to about
    // half.
    EXPECT_EQ(hidden.backgrounds.size(), 2U);
    EXPECT_LT(hidden.plane._color.Red(), 130);

    auto* const without = QRTVisInfiniteEnvDeactivationOverload::Create();
    without->DeactivateBackground();
    without->DeactivateLighting();
    // Takes back only the line before it: the light stays, while the background remains removed.
    without->RestoreLightingActivation();
    const Data left = apply(without);
    EXPECT_TRUE(left.backgrounds.empty() && !left.replacesBackground && left.lights.size() == 1);
}

// An ambiance may impose projection, gravity and colours on a support and its viewpoints. Once it
// goes, each value returns to what it was, unless the user changed it in the meantime.
TEST(Ambiances, LeaveASupportAsItWas)
{
    QRTSupport support(400, 300, nullptr);
    auto* const view = new QRT3DViewpoint;
    view->SetMain3DViewpoint(1);
    view->SetProjectionType(QRTPerspectiveProjection);
    view->SetGravityMode(QRTGravityOff);
    support.AddViewpoint(view, 1);
    auto* const plan = new QRT3DViewpoint; // beside it
    plan->SetMain3DViewpoint(1);
    plan->SetProjectionType(QRTParallelProjection);
    support.AddViewpoint(plan, 2);
    support.SetBackgroundColor(0.2f, 0.4f, 0.6f);
    support.SetGlobalAmbientLight(0.1f, 0.2f, 0.3f);
    // Puts everything an ambiance may impose into one list of numbers, enumerators included, so
    // that one comparison covers it. Index 0 is the red of the background.
    const auto getAll = [&] {
        float background[3], ambient[3];
        support.GetBackgroundColor(background, background + 1, background + 2);
        support.GetGlobalAmbientLight(ambient, ambient + 1, ambient + 2);
        return std::vector{background[0],
                           background[1],
                           background[2],
                           ambient[0],
                           ambient[1],
                           ambient[2],
                           float(view->GetProjectionType()),
                           float(view->GetGravityMode()),
                           float(plan->GetProjectionType())};
    };
    const auto before = getAll();
    support.SetInfiniteEnvironment(QRTString("LightBlue"));
    EXPECT_EQ(view->GetProjectionType(), QRTParallelProjection);
    view->SetProjectionType(QRTPerspectiveProjection); // by the user
    // The grid changes the ambiance for a while without choosing another. Imposing the projection
    // anew here would undo what the user has just set.
    support.ActivateGridPlane(0, {0, 0, 1}, {1, 0, 0});
    EXPECT_EQ(view->GetProjectionType(), QRTPerspectiveProjection) << "nothing else was chosen";
    support.SetInfiniteEnvironment(QRTString("Shiny"));
    EXPECT_EQ(view->GetGravityMode(), QRTGravityNearest);
    EXPECT_NE(getAll(), before);
    // Set while an ambiance is shown, so it must be remembered and appear when the ambiance goes.
    support.SetBackgroundColor(0.3f, 0.4f, 0.6f); // for later
    support.SetInfiniteEnvironment(QRTString("None"));
    auto wanted = before;
    wanted[0] = 0.3f;
    // The tolerance lets a colour be off by one step of an 8-bit channel, 1/255 or about 0.004.
    EXPECT_THAT(getAll(), testing::Pointwise(testing::FloatNear(0.005f), wanted));

    support.SetInfiniteEnvironment(QRTString("Shiny"));
    const QRTProjectionType imposed = plan->GetProjectionType();
    EXPECT_NE(imposed, QRTParallelProjection);
    // Only this viewpoint is changed by hand, so the two must be treated separately when the
    // ambiance goes.
    view->SetProjectionType(QRTParallelProjection);
    support.SetInfiniteEnvironment(QRTString("None"));
    EXPECT_EQ(view->GetProjectionType(), QRTParallelProjection) << "chosen by the user";
    EXPECT_EQ(plan->GetProjectionType(), QRTParallelProjection) << "as it was before";
}

TEST(Ambiances, ShadeCornersInMotionAsTheirSupportWants)
{
    QRTSupport support(400, 300, nullptr);
    Data data;
    data.illumination.type = QRTVisSSAOGI;
    // Builds the drawn ambiance anew at each call. As the data is captured by reference, later
    // changes to it count.
    const auto isShaded = [&](int isMoving) {
        const auto letter =
            QRTRef<l_QRTVisInfiniteEnvironment>::Take(l_QRTVisInfiniteEnvironment::Create(data, support, nullptr));
        letter->UpdateFromFrameData(QRTVisInfiniteEnvUpdateData(), isMoving);
        return letter->GetSSAO() != nullptr;
    };
    EXPECT_TRUE(isShaded(1));
    QRTVisDynamicRenderingQualityData quality;
    quality.ambientOcclusion.isOff = 1;
    support.SetDynamicRenderingQuality(quality);
    EXPECT_FALSE(isShaded(1));
    // Switching the shade off in the dynamic quality concerns frames in motion only; at rest it is
    // drawn.
    EXPECT_TRUE(isShaded(0));
    data.illumination._coef = 0;
    EXPECT_FALSE(isShaded(0)) << "there is no such light";
}

// Follows grounds through their frames: measuring the scene, moving with it, taking over from a
// former ground, and frames that overlap.
TEST(Ground, LiesUnderTheScene)
{
    QRTSupport support(400, 300, nullptr);
    auto* const view = new QRT3DViewpoint;
    view->SetMain3DViewpoint(1);
    support.AddViewpoint(view, 1);
    QRT3DRep* const box = Boxes::MakeStoredBox(); // 10 by 6 by 4, in the middle
    // The sphere reaches down to -7, the box only to -2. A ground placed by the sphere would
    // therefore fail the first check of its height.
    box->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 7, 0));
    auto* const bag = new QRT3DBagRep;
    bag->AddChild(*box);
    view->AddRep(bag);

    QRTVisPlaneEnvExtendedData data;
    data._positionMode = QRTVisPlaneEnvData::QRTVisPositionAutomatic;
    data._altitudeRatio = 0;
    data._mirrorCoef = 0.5f;
    // Sees the settings as they are at the time of the call, since they are captured by reference.
    // A former ground may hand its place on to the new one.
    const auto make = [&](const QRTVisInfinitePlane* former) {
        QRTVisInfinitePlane* const made = QRTVisInfinitePlane::Create(data, {}, QRTVisColorf(), 0, former);
        made->Attach(support);
        return made;
    };
    QRTVisInfinitePlane* const ground = make(nullptr);
    // Nothing has been measured yet, so there is no place to draw it at.
    EXPECT_FALSE(static_cast<const QRTVisInfinitePlane*>(ground)->IsOkToDraw());
    const auto beginFrame = [&](QRTVisInfinitePlane& plane, bool isDirect = false) {
        const auto frame = QRTMake<QRTFrameData>();
        if (isDirect)
            frame->SetDirect();
        list<QRTViewpoint> views;
        views.Append(view);
        frame->SetMainViewpointList(views);
        QRTVisInfinitePlaneUpdateData place;
        plane.InitFrameData(*frame, place);
        return place;
    };
    const auto update = [&](QRTVisInfinitePlane& plane) {
        QRTVisInfinitePlaneUpdateData place = beginFrame(plane);
        if (place.mustDrawAgain) // the scene took long to measure, as on a busy machine: the ground waits for a frame
            place = beginFrame(plane);
        // The order matters: InitFrameData fills the place from the frame, ComputePosition works
        // in it, and only UpdatePosition moves the ground.
        plane.ComputePosition(place);
        plane.UpdatePosition(place);
        return plane.GetCenter()[2];
    };
    EXPECT_FLOAT_EQ(update(*ground), -2);
    bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, 50)));
    EXPECT_FALSE(ground->IsUpdated());
    // The underside of the box is now at 50 - 2 = 48.
    EXPECT_FLOAT_EQ(update(*ground), 48);
    QRTMathPointf mirrored;
    QRTMathVectorf normal;
    ground->GetMirrorData()->GetClippingPlane(mirrored, normal);
    EXPECT_FLOAT_EQ(mirrored.z, 48);
    // The normal of the mirror may point to either side, so only its size is compared.
    EXPECT_FLOAT_EQ(std::abs(normal.z), 1);
    EXPECT_EQ(ground->GetPlaneIndexSize(), 152U);

    QRT3DFilterBagRep cut;
    EXPECT_FALSE(beginFrame(*ground).mustCastShadows);
    constexpr float point[] = {0, 0, 0}, along[] = {1, 0, 0};
    constexpr int value = 0;
    const auto filter = QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, point, along, &value));
    // This bag is empty and not part of the viewpoint, yet a new filter in it is enough for the
    // shadows to be cast again.
    cut.AddFilter(filter.Get());
    EXPECT_TRUE(beginFrame(*ground).mustCastShadows) << "of what a cut has left";
    EXPECT_EQ(ground->GetGridVerticesSize(0), 3 * 2 * 20U);
    view->SetProjectionType(QRTParallelProjection);
    view->Set(QRTMathPointf(0, 0, 500), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    EXPECT_FLOAT_EQ(ground->ComputeDrawRatio(view), 1);

    // One that follows it begins there, unless it is to lie elsewhere
    data._gridActivation = 0;
    QRTVisInfinitePlane* const next = make(ground);
    // No frame has begun for it; the place comes from the former ground, and even the mirror is
    // shared.
    EXPECT_FLOAT_EQ(next->GetCenter()[2], 48);
    EXPECT_EQ(next->GetMirrorData(), ground->GetMirrorData());
    // The lock is passed on by the former ground and outweighs the new altitude ratio, which would
    // otherwise ask for another height.
    ground->LockAutoPositionUpdate(1);
    data._altitudeRatio = 10;
    QRTVisInfinitePlane* const staying = make(ground);
    EXPECT_FLOAT_EQ(staying->GetCenter()[2], 48) << "it is locked";
    ground->LockAutoPositionUpdate(0);
    QRTVisInfinitePlane* const lower = make(ground);
    EXPECT_FALSE(static_cast<const QRTVisInfinitePlane*>(lower)->IsOkToDraw()) << "it must be measured anew";
    // A mirror at the former height would be wrong for a ground that lies elsewhere, so it isn't
    // shared.
    EXPECT_NE(lower->GetMirrorData(), ground->GetMirrorData());

    data._positionMode = QRTVisPlaneEnvData::QRTVisPositionManual; // without a size: as large as the scene wants it
    data._origin.z = 7;
    QRTVisInfinitePlane* const placed = make(ground);
    EXPECT_FLOAT_EQ(update(*placed), 7);
    // The first element of the matrix holds the scale along x, so equal elements mean equally
    // large grounds.
    EXPECT_FLOAT_EQ(placed->GetPlaneMatrix().GetMatrix()[0], ground->GetPlaneMatrix().GetMatrix()[0]);
    QRTVisInfinitePlane* const like = make(placed);
    EXPECT_TRUE(static_cast<const QRTVisInfinitePlane*>(like)->IsOkToDraw()) << "it lies like the former one";

    // Two frames overlap here. The first is computed with the scene at 60, the second begins after
    // it went back to 50, and then the first result is applied. The ground now lies too high,
    // which the next frame has to notice.
    bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, 60)));
    QRTVisInfinitePlaneUpdateData former = beginFrame(*ground);
    ground->ComputePosition(former);
    bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, 50)));
    beginFrame(*ground);
    ground->UpdatePosition(former);
    EXPECT_TRUE(beginFrame(*ground, true).mustMove) << "for a picture, while the window's frames are under way";
    for (QRTVisInfinitePlane* const one : {ground, next, staying, lower, placed, like})
        one->Destroy();
    // Only the bag of the scene is left, so the destroyed grounds have taken their own parts out
    // of the viewpoint.
    EXPECT_EQ(view->GetBag().GetChildren()->Size(), 1) << "the scene lives on";
    bag->Destroy();
}

TEST(Ground, HasSoftShadows)
{
    using QRTInternal::BlurMask;
    // Row 4, column 4, or index 40: four pixels from each edge, so no blur below reaches the
    // border.
    constexpr int Size = 9, Middle = 4 * Size + 4;
    std::vector<std::uint8_t> mask(Size * Size);
    // An empty mask has nothing to spread and comes back unchanged.
    EXPECT_EQ(BlurMask(mask, Size, 0, 2), mask);
    mask[Middle] = 255;
    const std::vector<std::uint8_t> box = BlurMask(mask, Size, 0, 2);
    // The box spreads 255 evenly over 5 by 5 pixels: 255 / 25 = 10.2, cut to 10. The others stay
    // 0.
    EXPECT_EQ(std::ranges::count(box, 10), 25);
    EXPECT_EQ(std::ranges::count(box, 0), Size * Size - 25);
    const std::vector<std::uint8_t> tent = BlurMask(mask, Size, 1, 1);
    // The weights are 1/4, 1/2, 1/4 in each direction. The middle gets 255 / 4 = 63.75, its
    // neighbour 255 / 8 = 31.875 and the diagonal one 255 / 16 = 15.9, all cut to whole numbers.
    EXPECT_EQ(tent[Middle], 63);
    EXPECT_EQ(tent[Middle + 1], 31);
    EXPECT_EQ(tent[Middle + Size + 1], 15);
}
