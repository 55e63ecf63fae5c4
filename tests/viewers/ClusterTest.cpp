// Views on a cluster of displays, whose engine a driver would bring.

#include "geometry/QRT4x4Matrix.h"
#include "looks/QRTDisplayListEntry.h"
#include "opengl/Boxes.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "renders/QRTPooledDisplayList.h"
#include "reps3d/QRT3DBagRep.h"
#include "support/PlainWindow.h"
#include "support/QRTClusterEngine.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gmock/gmock.h>

#include <cstdlib>

namespace {

using testing::ElementsAre;

// Plays the engine of a cluster of displays: it knows at most one window as the cluster's and logs
// the brackets and full-screen calls it receives, in order. The library reaches it through an
// entry point that returns the global displays, so a test turns the cluster on by assigning that
// pointer. The fixture releases the engine after each test.
class Displays : public QRTClusterEngine
{
public:
    // Counts as running from the start, since nothing in these tests starts it.
    explicit Displays(QRTSupport* shown = nullptr) : shown(shown) { _isRunning = true; }

    int IsClusterWindow(QRTSupport* support) override { return support == shown; }
    QRTSupport* GetClusterWindow() override { return shown; }
    void SetFullScreen(QRTSupport*, int on) override { log.push_back(on ? "full" : "window"); }
    void BeginBlock() override { log.push_back("block"); }
    void EndBlock() override { log.push_back("end"); }
    // Logged under words of their own, so that a sphere among the blocks would break the strict
    // alternation that a test expects.
    void BeginSphere(const float*, float) override { log.push_back("sphere"); }
    void EndSphere() override { log.push_back("end of sphere"); }
    using QRTClusterEngine::GetEnvOverrides;
    using QRTClusterEngine::GetEnvSettings;

    // Not owned: the window must outlast its use by the engine.
    QRTSupport* const shown;
    std::vector<std::string> log;
};

// Null means that there is no cluster. The entry point reads it at each call, so an engine may be
// set long after loading.
Displays* displays = nullptr;

/// Entered before the library looks for its driver.
const bool isEntered = [] {
    // A lambda without captures converts to a plain function pointer, which can then travel as the
    // void* that the entry point takes.
    QRTClusterEngine* (*const get)() = []() -> QRTClusterEngine* { return displays; };
    QRTSetEntryPoint(QRTInternal::QRTDriverLibraryName(), "Driver_GetClusterEngine", reinterpret_cast<void*>(get));
    GivePlainWindowsToViewers();
    return true;
}();

struct Cluster : testing::Test
{
    ~Cluster() override
    {
        // A test that stops early may not have made an engine. The pointer is cleared as well, so
        // the next test begins without a cluster.
        if (displays)
            displays->Release();
        displays = nullptr;
    }
};

} // namespace

TEST_F(Cluster, DrawsAsTheUserAndTheEnvironmentSay)
{
    EXPECT_EQ(QRTClusterEngine::GetClusterEngine(), nullptr);
    displays = new Displays;
    EXPECT_EQ(QRTClusterEngine::GetClusterEngine(), displays);
    EXPECT_TRUE(displays->DoFrustumCulling(1));
    EXPECT_TRUE(displays->DoMasterRendering(1));
    EXPECT_FALSE(displays->ActivateFirstWindow(1));
    EXPECT_EQ(displays->GetPixelCullingMode(1), QRTClusterUsualCulling);
    EXPECT_EQ(displays->GetLODMode(1), QRTClusterUsualLOD);
    EXPECT_EQ(displays->GetMinNumberOfChildrenToMakeABlock(), 50);
    EXPECT_FALSE(displays->IsClusterAvailable());

    QRTSetClusterFrustumCulling(2);
    QRTSetClusterLODMode(QRTClusterMiddleLOD);
    // With the setting 2 the answer depends on the argument: no for 1, yes for 0.
    EXPECT_FALSE(displays->DoFrustumCulling(1));
    EXPECT_TRUE(displays->DoFrustumCulling(0));
    EXPECT_EQ(displays->GetLODMode(1), QRTClusterMiddleLOD);
    // The settings belong to the process and not to the engine, so later tests would inherit them.
    QRTSetClusterFrustumCulling(0);
    QRTSetClusterLODMode(QRTClusterOwnLOD);

    setenv("QRTClusterForce_DisplayIsPlanar", "", 1);
    setenv("QRTClusterOverride_IsClusterAvailable", "yes", 1);
    setenv("QRTClusterOverride_ActivateFirstWindow", "1", 1);
    // The variables were set after the engine was made, so they have to be read now.
    displays->GetEnvSettings();
    displays->GetEnvOverrides();
    EXPECT_FALSE(displays->DoFrustumCulling(1));
    EXPECT_EQ(displays->GetPixelCullingMode(0), QRTClusterNoCulling);
    EXPECT_TRUE(displays->ActivateFirstWindow(1));
    EXPECT_FALSE(displays->ActivateFirstWindow(0));
    EXPECT_TRUE(displays->IsClusterActive());
    setenv("QRTClusterOverride_IsClusterActive", "0", 1);
    // Read again, because the variable is newer than the last reading.
    displays->GetEnvOverrides();
    EXPECT_FALSE(displays->IsClusterActive());
    // The environment outlives the test, and the engines of other tests could read it too.
    for (const char* const name : {"QRTClusterForce_DisplayIsPlanar", "QRTClusterOverride_IsClusterAvailable",
                                   "QRTClusterOverride_ActivateFirstWindow", "QRTClusterOverride_IsClusterActive"})
        unsetenv(name);
}

TEST_F(Cluster, HearsWhatBelongsTogether)
{
    QRTSupport support(400, 400, nullptr);
    displays = new Displays(&support);
    QRT3DViewpoint camera;
    camera.Set(QRTMathPointf(0, 0, 100), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    const auto makeGroup = [](int count) {
        auto* const group = new QRT3DBagRep;
        for (int i = 0; i < count; ++i) {
            QRT3DRep* const box = Boxes::MakeStoredBox();
            box->SetBoundingElement(QRT3DBoundingSphere({0, 0, 0}, 7, 0));
            group->AddChild(*box);
        }
        return group;
    };
    // 50 is the minimum number of children for a block that the first test reads, so the groups
    // lie at it and just above it.
    auto *const small = makeGroup(50), *const large = makeGroup(51), *const all = new QRT3DBagRep;
    all->AddChild(*small);
    all->AddChild(*large);
    camera.AddRep(all);
    list<QRTViewpoint> views;
    views.Append(&camera);
    // One whole frame: cull, count the recorded faces, draw, then reset the lists so that the next
    // call counts only its own.
    const auto count = [&] {
        const std::unique_ptr<QRTCullingRender> culling(support.CreateCullingRender());
        // The support creates the cluster's kind of render because the engine names it as its
        // window.
        EXPECT_STREQ(culling->IsA(), "QRTCullingRenderGLCluster");
        culling->Draw(views, 0, 0);
        int faces = 0;
        for (const QRTPooledDisplayList* displayList : camera.GetFilledDisplayList())
            for (int i = 0; i < displayList->GetNbElem(QRTSolids); ++i)
                faces += *displayList->GetTypes(QRTSolids, i) == QRTDrawFace3D;
        QRTDrawRender(support).Draw(views, 0, 0);
        support.ResetDL(views);
        return faces;
    };
    const int inView = count();
    // 50 and 51 boxes must leave at least one face entry each; a box may leave more.
    EXPECT_GE(inView, 101);
    EXPECT_THAT(displays->log, testing::Contains("block"));
    // Even places hold "block" and odd ones "end". A block opened inside another would put "block"
    // at an odd place.
    for (std::size_t i = 0; i < displays->log.size(); ++i)
        EXPECT_EQ(displays->log[i], i % 2 ? "end" : "block");

    all->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, 1000))); // behind the eye
    EXPECT_EQ(count(), 0);
    // The boxes are still behind the eye, but with both kinds of culling off they must be recorded
    // all the same.
    QRTSetClusterFrustumCulling(2);
    QRTSetClusterPixelCulling(QRTClusterNoCulling);
    EXPECT_GE(count(), inView);
    QRTSetClusterFrustumCulling(0);
    QRTSetClusterPixelCulling(QRTClusterOwnCulling);
    all->Destroy();
}

TEST_F(Cluster, ShowsOneArrowWhereTheMouseIs)
{
    auto* const viewer = new QRTViz3DViewer("Wall", 300, 200);
    viewer->Create(nullptr);
    // The cast holds because plain windows were given to viewers while the program loaded.
    auto* const window = static_cast<PlainWindow*>(viewer->GetSupport());
    const int views = window->GetListOfViewpoint().Size();
    displays = new Displays(window);
    // The arrow is a furtive rep in a viewpoint that is not 3D, so only those are counted.
    const auto countArrows = [&] {
        int arrows = 0;
        for (QRTViewpoint* const view : window->GetListOfViewpoint())
            arrows += view->Is3D() ? 0 : view->GetFurtiveRepList().Size();
        return arrows;
    };
    displays->SetAsGLClusterWindow(window, 1);
    // Naming the same window twice must add one viewpoint, not two.
    displays->SetAsGLClusterWindow(window, 1);
    EXPECT_EQ(window->GetListOfViewpoint().Size(), views + 1);
    // Three device events stand for a moving mouse; the arrow must be moved or replaced, not added
    // each time.
    for (int i = 0; i < 3; ++i)
        window->DispatchCallbacks(QRTGraphicWindow::DEVICE_ACTION(), nullptr);
    EXPECT_EQ(countArrows(), 1);
    displays->SetMouseMode(0);
    EXPECT_EQ(countArrows(), 0);
    EXPECT_EQ(window->GetListOfViewpoint().Size(), views);
    // With the mouse mode at 0, naming the window again adds no viewpoint.
    displays->SetAsGLClusterWindow(window, 1);
    EXPECT_EQ(window->GetListOfViewpoint().Size(), views) << "no arrow is wanted";

    // An arrow is wanted again, so the viewer below ends with the mouse mode on.
    displays->SetMouseMode(1);
    window->DispatchCallbacks(QRTGraphicWindow::DEVICE_ACTION(), nullptr);
    viewer->SetFullScreen(1);
    EXPECT_THAT(displays->log, testing::Contains("full"));
    viewer->Release(); // before the engine
}
