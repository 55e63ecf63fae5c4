// Scene files while memory runs out: each is tried with memory for no large block, for one, for two …
#include "Allocations.h"
#include "Sandbox.h"
#include "SecondProcess.h"

#include "plugins/Scenes.h"

#include "files/QRTReadVrx.h"
#include "files/QRTSceneServices.h"
#include "files/QRTVizUVRStreamOptions.h"
#include "files/QRTVizXMLStreamOptions.h"
#include "files/QRTWriteVrx.h"
#include "foundation/QRTRepWeakRef.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "reps3d/QRT3DBagRep.h"
#include "system/QRTProcess.h"
#include "tessellation/QRTSurfacicRep.h"

#include <gtest/gtest.h>

#include <functional>

#include <sys/wait.h>
#include <unistd.h>

namespace {

constexpr std::size_t Large = 4096;

/// A body whose arrays are large blocks.
QRT3DBagRep* MakeScene()
{
    // 3000 points of three floats take 36,000 bytes and 2998 triangles of three ints 35,976, both
    // well above Large.
    constexpr int Points = 3000;
    std::vector<float> points;
    std::vector<int> triangles;
    // The points zigzag between y = 0 and y = 1 while x grows by one with every second point:
    // point 4 is (2, 0, 4), point 5 is (2, 1, 5).
    for (int i = 0; i < Points; ++i) {
        points.insert(points.end(), {static_cast<float>(i / 2), static_cast<float>(i % 2), static_cast<float>(i % 7)});
        // From the third point on, each forms a triangle with the two before it. The indices are
        // places of coordinates, so point 2 adds 0, 3, 6.
        if (i > 1)
            triangles.insert(triangles.end(), {3 * i - 6, 3 * i - 3, 3 * i});
    }
    const float normal[] = {0, 0, 1};
    // The arrays end with this function, so the face needs copies that it keeps.
    constexpr char CopyArrays = 1 | 4;
    auto* const body = new QRTSurfacicRep;
    body->AddGeomFace(new QRT3DFaceGP(points.data(), 3 * Points, normal, 3, triangles.data(), Points - 2, nullptr, 0,
                                      nullptr, nullptr, 0, nullptr, nullptr, 0, CopyArrays),
                      new QRTGraphicAttributeSet);
    auto* const scene = new QRT3DBagRep;
    scene->AddChild(*body);
    return scene;
}

/// How often it failed before there was memory enough.
int CountFailures(const std::function<bool()>& work)
{
    // Ends the search when the work fails whatever it is given. The check after the loop then
    // reports it.
    constexpr int Most = 1000;
    int failures = 0;
    smallestLimited = Large;
    // failures is the budget of the next try as well as the result, so it grows after a failure
    // and stays after the success. Work that needs two large blocks fails with 0 and 1, is done
    // with 2, and the answer is 2.
    for (bool isDone = false; !isDone && failures < Most; failures += !isDone) {
        allocationsLeft = failures;
        isDone = work();
        allocationsLeft = Plenty;
    }
    smallestLimited = 0;
    EXPECT_LT(failures, Most);
    return failures;
}

} // namespace

TEST(SceneFilesWithoutMemory, TellIt)
{
    const Sandbox sandbox;
    const std::string path = sandbox.Path("scene.vrx");
    QRT3DBagRep* const scene = MakeScene();
    ASSERT_EQ(QRTWriteVrx(scene, path.c_str(), QRTVrxUsual), 0u);
    // Taken from a file written with plenty of memory, as the measure for the tries below.
    const std::string before = sandbox.Read("scene.vrx");

    EXPECT_GT(CountFailures([&] {
                  const bool isWritten = QRTWriteVrx(scene, path.c_str(), QRTVrxUsual) == 0;
                  // Lifted already here, since reading the file back takes a large block itself.
                  allocationsLeft = Plenty;
                  // This holds for both outcomes: a failed write leaves the old file as it was,
                  // and a successful one writes the same scene to the same bytes.
                  EXPECT_EQ(sandbox.Read("scene.vrx"), before);
                  return isWritten;
              }),
              0);
    const QRTVizXMLStreamOptions options(QRTVizXMLForK);
    // Only the result for lack of memory counts as a failure, so any other result ends the tries.
    EXPECT_GT(
        CountFailures([&] { return QRTWriteXML(scene, sandbox.Path("scene.xml").c_str(), options) != E_OUTOFMEMORY; }),
        0);
    EXPECT_GT(CountFailures([&] {
                  const vrxFileStatus read = QRTReadVrxWithStatus(path.c_str(), QRTVrxUsual);
                  // The status and the scene must agree: no scene without success, and no success
                  // without a scene.
                  EXPECT_EQ(read.status == 0, read.rep != nullptr);
                  if (!read.rep)
                      return false;
                  // MakeScene puts a single body into its bag, so the first child read back must
                  // be that body.
                  const auto* const body = static_cast<const QRTSurfacicRep*>((*read.rep->GetChildren())[0]);
                  EXPECT_EQ(body->GeomNumberOfFaces(), 1);
                  read.rep->Destroy();
                  return true;
              }),
              0);
    scene->Destroy();
}

/// Wherever memory ends: what was read of the scene goes, which takes none.
TEST(SceneFilesWithoutMemory, EndNoProcess)
{
    const OwnRep scene(MakeEverything3D(1));
    scene->AddChild(*QRT2DTo3DRep::CreateRep(MakeEverything2D(), {1, 2, 3}, {1, 0, 0}, {0, 1, 0}, 1));
    const Sandbox sandbox;
    const std::string path = sandbox.Path("a scene in a folder.vrx"), refinable = sandbox.Path("refinable.uvr");
    ASSERT_EQ(QRTWriteVrx(scene.get(), path.c_str(), QRTVrxUsual), 0u);
    const QRTUnicodeString pathOfRefinable(refinable.c_str());
    QRTVizUVRStreamOptions options;
    ASSERT_EQ(QRTWriteUVR(scene.get(), pathOfRefinable, options), S_OK);
    const std::string bytes = sandbox.Read("a scene in a folder.vrx");
    const struct
    {
        const char* what;
        std::function<QRTRep*()> read;
    } cases[] = {
        {"a file", [&] { return QRTReadVrx(path.c_str(), QRTVrxUsual); }},
        {"bytes", [&] { return QRTReadVrx(bytes.data(), static_cast<int>(bytes.size())); }},
        {"refinable bodies",
         [&] {
             // Starts as null, so that a read which hands over nothing counts as failed.
             QRTRep* read = nullptr;
             QRTReadUVR(pathOfRefinable, read);
             return read;
         }},
    };
    QRTSetLogHook([](const char*, const char*) {});
    for (const auto& [what, read] : cases) {
        bool isRead = false;
        // smallestLimited is 0 here, so blocks of all sizes count, and each try gets one
        // allocation further than the last.
        for (int allocations = 0; !isRead && allocations < 50'000; ++allocations) {
            allocationsLeft = allocations;
            QRTRep* const scene = read();
            isRead = scene;
            // From here on each request is refused, so the scene has to be taken apart without a
            // single new block.
            allocationsLeft = 0;
            if (scene)
                scene->Destroy();
            // The next round and the messages need memory again.
            allocationsLeft = Plenty;
        }
        EXPECT_TRUE(isRead) << what;
    }
    QRTSetLogHook(nullptr);
}

namespace {

/// Runs in a process of its own, and answers how that ended.
int Fork(const std::function<int()>& work)
{
    const pid_t process = fork();
    // _exit leaves without running the exit handlers or flushing the output buffers that the child
    // has copied from its parent.
    if (process == 0)
        _exit(work());
    int end = -1;
    // The answer is the raw status: 0 stands for an exit with 0, and anything else has to be taken
    // apart with WIFEXITED and its like.
    waitpid(process, &end, 0);
    return end;
}

/// No scene has ended yet in this process.
const SecondProcess beginner("beginner", [] {
    constexpr int NotRead = 1, Most = 10'000, Step = 9; // a process for each would take a minute
    const Sandbox sandbox;
    const std::string path = sandbox.Path("scene.vrx");
    // Even the scene for the file is made in a child, so that this process stays without one.
    ASSERT_EQ(Fork([&] { return QRTWriteVrx(MakeScene(), path.c_str(), QRTVrxUsual); }), 0);
    // Done before the loop, so that the children inherit its effect and don't spend their budgets
    // on it.
    QRTForceVrxLibraryLoading(1);
    QRTSetLogHook([](const char*, const char*) {});
    int end = NotRead;
    for (int allocations = 0; end != 0 && allocations < Most; allocations += Step) {
        // The budget is set in the child's copy of the variable, so the parent keeps its memory
        // and each child starts from the same state.
        end = Fork([&] {
            allocationsLeft = allocations;
            return QRTReadVrx(path.c_str(), QRTVrxUsual) ? 0 : NotRead;
        });
        // A child that found too little memory exits with NotRead, which is allowed. One that was
        // ended by a signal fails here.
        ASSERT_TRUE(WIFEXITED(end)) << allocations;
    }
    EXPECT_EQ(end, 0);
    QRTSetLogHook(nullptr);
});

} // namespace

TEST(SceneFilesWithoutMemory, EndNoProcessThatBegins)
{
    EXPECT_EQ(beginner.Run(), 0);
}

TEST(ScenesWithoutMemory, End)
{
    constexpr int Wide = 2000;
    QRT3DBagRep* const scene = MakeBag({});
    QRTRep* const shape = MakeBody(8);
    // Each bag holds the same shape and a body of its own, so the shape has 2000 parents.
    for (int i = 0; i < Wide; ++i)
        scene->AddChild(*MakeBag({shape, MakeBody(4)}));
    scene->GetBoundingElement();
    // i / 3 runs through 0, 1, 2 up to 666, each counted in the list as it is after the removals
    // before, so 667 of the 2000 bags go.
    for (int i = 0; i < Wide; i += 3) {
        QRTRep* const part = (*scene->GetChildren())[i / 3];
        scene->RemoveChild(*part); // leaves a gap in a long list
        part->Destroy();
    }
    // The shape was in all bags, so its absence at the end shows that the last of them has let go
    // of it.
    const QRTRep_WR isThere(shape);
    allocationsLeft = 0;
    scene->Destroy();
    allocationsLeft = Plenty;
    EXPECT_FALSE(isThere.GiveRep());
}
