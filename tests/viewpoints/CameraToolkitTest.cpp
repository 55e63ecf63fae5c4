// Cameras taken from views and given back to them, and the standard views.

#include "reps2d/QRT2DLineRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/PlainWindow.h"
#include "system/As.h"
#include "system/QRTRef.h"
#include "system/QRTSettingRepository.h"
#include "viewers/QRTViz2DViewer.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRTViz2DCamera.h"
#include "viewpoints/QRTViz3DCamera.h"
#include "viewpoints/QRTVizCameraToolkit.h"

#include <gtest/gtest.h>

using QRTInternal::As;

namespace {

// Gives each test a 3D viewer with a window of its own and the main viewpoint of that viewer.
// Cameras are taken from it, the view is changed, and the camera is applied again.
class CameraToolkit : public testing::Test
{
protected:
    CameraToolkit()
    {
        GivePlainWindowsToViewers();
        // The tests read the view directly after applying a camera, so it has to be there at once
        // and not at the end of an animation. The destructor switches the mode back to 1 for other
        // tests.
        QRTSetViewpointAnimationMode(0);
        viewer = QRTRef<QRTViz3DViewer>::Take(new QRTViz3DViewer("Views", 400, 300));
        viewer->Create(nullptr);
        view = viewer->GetMain3DViewpoint();
    }
    ~CameraToolkit() override { QRTSetViewpointAnimationMode(1); }

    // The camera that the toolkit creates belongs to the caller, so it is handed to a reference
    // that releases it at the end of the test.
    static QRTRef<QRTVizCamera> Capture(QRTVizViewer& viewer)
    {
        QRTVizCamera* camera;
        EXPECT_EQ(QRTVizCreateCameraFromViewer(&viewer, camera), S_OK);
        return QRTRef<QRTVizCamera>::Take(camera);
    }

    QRTRef<QRTViz3DViewer> viewer;
    // Belongs to the viewer above and is valid as long as that is held.
    QRT3DViewpoint* view;
};

void ExpectNear(const QRTMathVectorf& found, const QRTMathVectorf& wanted, const char* what)
{
    EXPECT_LT((found - wanted).Length(), 1e-6f) << what << ": " << found.x << ' ' << found.y << ' ' << found.z;
}

} // namespace

TEST_F(CameraToolkit, SavedViewsComeBackExactly)
{
    struct Case
    {
        const char* what;
        QRTProjectionType projection;
        QRTMathPointf eye;
        float focus, angle;
    } cases[] = {
        {"perspective", QRTPerspectiveProjection, {1, 2, 3}, 50, 12},
        {"parallel", QRTParallelProjection, {1, 2, 3}, 50, 12},
        {"a detail far from the origin", QRTPerspectiveProjection, {1e6f, -2e6f, 3e5f}, 3, 12},
    };
    for (const Case& c : cases) {
        // This up isn't square to the sight: their product is 2 - 3 = -1. The viewpoint may
        // straighten it, so the directions are compared with those of a copy of the view and not
        // with these.
        const QRTMathDirectionf sight(1, 2, -3), up(0, 1, 1);
        view->SetProjectionType(c.projection);
        view->SetFocus(c.focus);
        view->SetAngle(c.angle);
        view->Set(c.eye, sight, up);
        const QRT3DViewpoint former(*view);
        const QRTRef<QRTVizCamera> camera = Capture(*viewer);

        // Swaps the two projection types, which relies on their values being 0 and 1. Each value
        // that the camera has to bring back is changed first, or a forgotten one would go
        // unnoticed.
        view->SetProjectionType(QRTProjectionType(1 - c.projection));
        view->SetFocus(7);
        view->SetAngle(40);
        view->Set({9, 9, 9}, {0, 0, 1}, {1, 0, 0});
        EXPECT_EQ(QRTVizApplyCameraToViewer(viewer.Get(), camera.Get()), S_OK) << c.what;
        EXPECT_EQ(view->GetProjectionType(), c.projection) << c.what;
        EXPECT_EQ(view->GetOrigin(), c.eye) << c.what;
        ExpectNear(view->GetSightDirection(), former.GetSightDirection(), c.what);
        ExpectNear(view->GetUpDirection(), former.GetUpDirection(), c.what);
        EXPECT_FLOAT_EQ(view->GetFocusDistance(), c.focus) << c.what;
        EXPECT_NEAR(view->GetAngle(), c.angle, 1e-4f) << c.what;
    }
}

TEST_F(CameraToolkit, SheetsComeBackToo)
{
    const auto sheet = QRTRef<QRTViz2DViewer>::Take(new QRTViz2DViewer("Sheet", 400, 300));
    sheet->Create(nullptr);
    QRT2DViewpoint& page = *sheet->GetMain2DViewpoint();
    page.SetOrigin({12, -7});
    page.SetZoom(3);
    const QRTRef<QRTVizCamera> camera = Capture(*sheet);
    page.SetOrigin({0, 0});
    page.SetZoom(1);
    // The camera of a sheet has no meaning for a 3D viewer, so applying it there fails instead of
    // doing half of the work.
    EXPECT_EQ(QRTVizApplyCameraToViewer(viewer.Get(), camera.Get()), E_FAIL) << "to a 3D view";
    EXPECT_EQ(QRTVizApplyCameraToViewer(sheet.Get(), camera.Get()), S_OK);
    EXPECT_EQ(page.GetOrigin(), QRTMathPoint2Df(12, -7));
    EXPECT_EQ(page.GetZoom(), 3);
}

TEST_F(CameraToolkit, SheetsShowAPartOfWhatTheyHold)
{
    struct Case
    {
        const char* part;
        float box[4]; // where it begins, and how far it goes in what is left
        QRTMathPoint2Df middle;
    } cases[] = {
        {"all of it", {0, 1, 0, 1}, {50, 100}},
        {"the top right quarter", {0.5f, 1, 0.5f, 1}, {75, 150}},
        {"something in the middle", {0.25f, 0.75f, 0.25f, 0.5f}, {53.125f, 87.5f}},
    };
    const auto sheet = QRTRef<QRTViz2DViewer>::Take(new QRTViz2DViewer("Sheet", 400, 300));
    sheet->Create(nullptr);
    // The single rep of the sheet, so its ends are the bounds that the fractions refer to. It is
    // taken out of the viewer before it is destroyed.
    auto* const line = new QRT2DLineRep({0, 0}, {100, 200});
    sheet->AddRep(line);
    for (const Case& c : cases) {
        const auto camera = QRTMake<QRTViz2DCamera>("part");
        camera->SetReframe(1);
        camera->Set2DBoundingBox(c.box[0], c.box[1], c.box[2], c.box[3]);
        EXPECT_EQ(QRTVizApplyCameraToViewer(sheet.Get(), camera.Get()), S_OK) << c.part;
        const QRTMathPoint2Df middle = sheet->GetMain2DViewpoint()->GetOrigin();
        EXPECT_NEAR(middle.x, c.middle.x, 1e-3f) << c.part;
        EXPECT_NEAR(middle.y, c.middle.y, 1e-3f) << c.part;
    }
    sheet->RemoveRep(line);
    line->Destroy();
}

TEST_F(CameraToolkit, StandardViewsTurnAboutTheTarget)
{
    struct Case
    {
        const char* name;
        QRTMathDirectionf sight, up;
    } cases[] = {
        {"Isometric", {-1, -1, -1}, {-1, -1, 2}}, {"Front", {-1, 0, 0}, {0, 0, 1}}, {"Back", {1, 0, 0}, {0, 0, 1}},
        {"Left", {0, 1, 0}, {0, 0, 1}},           {"Right", {0, -1, 0}, {0, 0, 1}}, {"Top", {0, 0, -1}, {-1, 0, 0}},
        {"Bottom", {0, 0, 1}, {1, 0, 0}},
    };
    view->SetFocus(100);
    view->Set({10, 20, 30}, {1, 2, 3}, {0, 0, 1});
    // Taken once before the loop. Each standard view starts from the one before, so a target that
    // crept a little with each would be found here.
    const QRTMathPointf target = view->GetTarget();
    for (const Case& c : cases) {
        EXPECT_EQ(QRTVizApplyStandardCamera(viewer.Get(), c.name), S_OK) << c.name;
        ExpectNear(view->GetSightDirection(), c.sight, c.name);
        ExpectNear(view->GetUpDirection(), c.up, c.name);
        EXPECT_LT(view->GetTarget().DistanceTo(target), 1e-3f) << c.name;
        EXPECT_FLOAT_EQ(view->GetFocusDistance(), 100) << c.name;
    }
    // An unknown name is no error and answers S_OK, while a missing viewer answers E_FAIL.
    EXPECT_EQ(QRTVizApplyStandardCamera(viewer.Get(), "Upside down"), S_OK) << "nobody knows it";
    EXPECT_EQ(QRTVizApplyStandardCamera(nullptr, "Front"), E_FAIL);
}

TEST_F(CameraToolkit, SitesSayWhereTheFrontIs)
{
    QRTSettingRepository& named = *QRTSettingRepository::GetRepository("NamedViews");
    QRTSettingRepository& standard = *QRTSettingRepository::GetRepository("QRTStandardViewSetting");
    // Builds the list anew at each call, so that it follows the settings written just before, and
    // answers the sight and the up of the camera at the given position.
    const auto getView = [](int position) {
        QRTRawCollPV cameras;
        EXPECT_EQ(QRTVizCreateStandardCameraList3DViewer(cameras), S_OK);
        EXPECT_EQ(QRTVizCreateStandardCameraList3DViewer(cameras), E_FAIL) << "the list isn't empty";
        std::pair<QRTMathVectorf, QRTMathVectorf> found;
        // The collection counts from 1. The loop goes on after it has found its camera, because
        // each one in the list has to be taken over and released.
        for (int i = 1; i <= cameras.Size(); ++i) {
            const auto camera = QRTRef<QRTVizCamera>::Take(static_cast<QRTVizCamera*>(cameras[i]));
            auto& camera3D = *As<QRTViz3DCamera>(camera.Get());
            if (i == position)
                found = {QRTMathVectorf(camera3D.GetDirection()), QRTMathVectorf(camera3D.GetZenith())};
        }
        return found;
    };
    constexpr int Iso = 1, Front = 2;
    const auto write = [](QRTSettingRepository& settings, const char* key, int value) {
        settings.WriteSetting(key, &value, 1);
    };
    write(named, "FrontView_Sight", 2);
    write(named, "FrontView_Right", 1);
    ExpectNear(getView(Front).first, {0, -1, 0}, "the front view of a site");
    // A number that stands for no direction is passed over, and the front view looks along -x
    // again as it does without settings.
    write(named, "FrontView_Sight", 14);
    ExpectNear(getView(Front).first, {-1, 0, 0}, "no such direction");

    // The same value has no effect until an isometric sight is written too: before that the front
    // stays at (-1, 0, 0), afterwards it is (0, 0, -1).
    write(standard, "Front_Sight", 5);
    ExpectNear(getView(Front).first, {-1, 0, 0}, "each view has its own only with an isometric one");
    write(standard, "Iso_Sight", 5);
    ExpectNear(getView(Front).first, {0, 0, -1}, "each view has its own");
    ExpectNear(getView(Iso).second, {1, 0, 0}, "an up along the sight is none");

    // A quarter turn about z: x becomes y, and y becomes -x. The third axis, the cross product of
    // the two, stays (0, 0, 1), so a sight along x turns to y and an upright up stays as it is.
    const double first[] = {0, 1, 0}, second[] = {-1, 0, 0};
    standard.WriteSetting("FirstAxis", first, 3);
    standard.WriteSetting("SecondAxis", second, 3);
    write(standard, "Front_Sight", 0);
    write(standard, "UseLocalAxis", 1);
    ExpectNear(getView(Front).first, {1, 0, 0}, "here 1 is off");
    write(standard, "UseLocalAxis", 0);
    ExpectNear(getView(Front).first, {0, 1, 0}, "an axis system of the site's own");
    ExpectNear(getView(Front).second, {0, 0, 1}, "both directions turn");
    // The repositories are found by name and shared, so values left in them would change the
    // standard views of other tests.
    named.Rollback();
    standard.Rollback();
}
