/*
 * Runs the state machine, contexts, GPU storages, textures and graphics card queries, mostly
 * against a fake driver instead of a real one. The fake keeps its state in static members, such as
 * the current context, the number of switches and the deleted buffers, so a test that changes a
 * setting there must put it back for the tests after it. State machine tests need no context and
 * count would-be driver calls in a subclass. The memory account is checked in a second process,
 * because its settings have to be in place before the library loads.
 */
#include "FakeDriver.h"

#include "Sandbox.h"
#include "SecondProcess.h"
#include "card/QRTGraphicsCard.h"
#include "card/QRTVisuContextManager.h"
#include "card/QRTVisuTextureCache.h"
#include "frames/QRTFrameData.h"
#include "frames/QRTVisualizationScheduler.h"
#include "renders/QRTDataShadowMapping.h"

#include <gmock/gmock.h>

#include <atomic>
#include <chrono>
#include <thread>

namespace {

// One fixture serves three suites through the aliases below it. Its set-up runs once for each
// suite, so FakeDriver::Enter can be called several times in one process.
class Support : public testing::Test
{
protected:
    static void SetUpTestSuite() { FakeDriver::Enter(); }
};
using Contexts = Support;
using Storages = Support;
using Textures = Support;

/// Counts the calls that a driver would issue.
class CountingMachine : public QRTVisuStateMachine
{
public:
    // The base class returns zero when a change has to be issued, and that adds one to calls. Any
    // other result leaves the count alone.
    std::uint8_t ApplyModification(int index) override
    {
        const std::uint8_t isDone = QRTVisuStateMachine::ApplyModification(index);
        calls += !isDone;
        return isDone;
    }
    // No setter in these tests passes 77, so a 77 that comes back shows that the value was asked
    // for and not remembered.
    void GetParameter(int, std::uint32_t* value) override { *value = 77; }
    // Three planes make the fourth request the first one to fail.
    void ComputeMaxClippingPlane() override { _planeCount = 3; }
    using QRTVisuStateMachine::ResetParameters;
    int calls = 0;
};

} // namespace

TEST(StateMachine, IssuesCallsOnlyForChanges)
{
    CountingMachine machine;
    machine.SetBlend(1);
    machine.SetStencilTest(1);
    EXPECT_EQ(machine.calls, 0); // waits for the context
    machine.Flush();
    EXPECT_EQ(machine.calls, 2);

    // From here on a change is issued without waiting for Flush. Blending is already known to be
    // 1, so setting it again adds no call.
    machine.SetAutoFlushFlag(1);
    machine.SetBlend(1);
    EXPECT_EQ(machine.calls, 2);
    EXPECT_EQ(machine.DepthMask(0), 77u); // nobody knew it: the driver was asked
    // Each DepthMask returns the former value: 77 from the query, then the 0 set just before. Both
    // are changes, which takes the count from 2 to 4.
    EXPECT_EQ(machine.DepthMask(1), 0u);
    EXPECT_EQ(machine.calls, 4);
    EXPECT_EQ(machine.FrontFace(0), 77u);
    EXPECT_EQ(machine.calls, 4);

    // A reset forgets the known values but issues nothing, not even on Flush. Setting blending to
    // 1 therefore counts as a change again, the fifth call.
    machine.ResetParameters();
    machine.Flush();
    EXPECT_EQ(machine.calls, 4);
    machine.SetBlend(1);
    EXPECT_EQ(machine.calls, 5);
}

TEST(StateMachine, HandsOutPlanesAndStencilBitsOnce)
{
    CountingMachine machine;
    int plane;
    for (const int expected : {0, 1, 2}) {
        EXPECT_EQ(machine.GetClippingID(plane), 1);
        EXPECT_EQ(plane, expected);
    }
    // Planes 0 to 2 are taken, so the request returns 0 and writes -1 instead of leaving the old
    // number in place.
    EXPECT_EQ(machine.GetClippingID(plane), 0);
    EXPECT_EQ(plane, -1);
    EXPECT_EQ(machine.ReleaseClippingID(1), 1);
    // Plane 3 lies outside the range 0 to 2 and is refused. Only plane 1 has come back, so the
    // next request gets it.
    EXPECT_EQ(machine.ReleaseClippingID(3), 0);
    machine.GetClippingID(plane);
    EXPECT_EQ(plane, 1);

    std::uint32_t bit;
    // Stencil bits are handed out and given back as masks (1, 2, 4), not as positions. A mask that
    // is already free can't be released a second time.
    for (const std::uint32_t expected : {1u, 2u, 4u}) {
        EXPECT_EQ(machine.GetStencilMaskBit(bit), 1);
        EXPECT_EQ(bit, expected);
    }
    EXPECT_EQ(machine.ReleaseStencilMaskBit(2), 1);
    EXPECT_EQ(machine.ReleaseStencilMaskBit(2), 0);
    machine.GetStencilMaskBit(bit);
    EXPECT_EQ(bit, 2u);
}

TEST_F(Contexts, StayCurrentUntilTheLastUserLetsGo)
{
    QRTVisuContextManager manager;
    QRTNativeDevice device;
    QRTVisuContext* const a = manager.CreateContext(&device, 1);
    QRTVisuContext* const b = manager.CreateContext(&device, 1);
    ASSERT_TRUE(a && b);
    EXPECT_TRUE(a->HasSharedcontext());

    // Calls nest: the first one switches and returns 1, the second one only adds a user and
    // returns 0. The first Unset returns 0 as well, because one user is left, so the driver sees
    // no further switch.
    EXPECT_EQ(manager.SetCurrentContext(a), 1);
    const int switches = FakeDriver::switches;
    EXPECT_EQ(manager.SetCurrentContext(a), 0);
    EXPECT_EQ(manager.UnsetCurrentContext(a), 0);
    EXPECT_EQ(FakeDriver::switches, switches);
    EXPECT_EQ(manager.GetCurrentContext(), a);
    // What is current belongs to a thread, so another thread finds nothing although a is current
    // here.
    std::thread([&] { EXPECT_EQ(manager.GetCurrentContext(), nullptr); }).join();

    EXPECT_EQ(manager.SetCurrentContext(b), 1);
    EXPECT_EQ(FakeDriver::current, b);
    // Destroying the current context has to clear both the manager's record and the driver's, or
    // later calls would reach a dead context.
    manager.DestroyContext(b);
    EXPECT_EQ(manager.GetCurrentContext(), nullptr);
    EXPECT_EQ(FakeDriver::current, nullptr);
    EXPECT_EQ(manager.UnsetCurrentContext(a), 1); // nobody made it current here: nothing happens
    manager.SetCurrentContext(a);
    std::thread([&] { manager.DestroyContext(a); }).join();
    EXPECT_EQ(manager.GetCurrentContext(), nullptr) << "it ended on another thread";
}

TEST_F(Contexts, ThatDrawOnTheProcessorAreCurrentOnOneThreadAtATime)
{
    // The setting has to stand before the contexts are created. It is put back at once, and the
    // waiting below still happens, so contexts go by what held at their creation.
    FakeDriver::acceleration = QRTAccelerationSoftware;
    QRTVisuContextManager manager;
    QRTNativeDevice device;
    QRTVisuContext* const a = manager.CreateContext(&device, 0);
    QRTVisuContext* const b = manager.CreateContext(&device, 0);
    FakeDriver::acceleration = QRTAccelerationUnknown;

    manager.SetCurrentContext(a);
    std::atomic<bool> isDrawing = false;
    // This thread has to wait in SetCurrentContext although b is another context than a. The flag
    // is atomic because both threads use it.
    std::thread other([&] {
        manager.SetCurrentContext(b);
        isDrawing = true;
        manager.UnsetCurrentContext(b);
    });
    std::thread([&] { EXPECT_FALSE(QRTVisuContextManager::Visit(manager, *b)) << "visitors never wait"; }).join();
    // The thread that already draws may visit b too. The result is a temporary, so the visit ends
    // with this statement.
    EXPECT_TRUE(QRTVisuContextManager::Visit(manager, *b));
    // Gives the other thread time to get through if it didn't wait. A slow machine can hide such a
    // mistake, but can't make the test fail wrongly.
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    EXPECT_FALSE(isDrawing);
    // Has to come before the join: the other thread waits for this release, and joining first
    // would never return.
    manager.UnsetCurrentContext(a);
    other.join();
    EXPECT_TRUE(isDrawing);
    manager.DestroyContext(a);
    manager.DestroyContext(b);
}

TEST_F(Storages, NumbersHoldInEveryContextAndComeBackAfterwards)
{
    // Two spaces are numbered 0 and 1, which is why space 2 is refused below with 0.
    QRTVisGPUStorageManager::SetNumberOfMemorySpaceToManage(2);
    auto a = std::make_unique<FakeDriver::Context>(), b = std::make_unique<FakeDriver::Context>();
    QRTVisGPUStorageManager &first = *a->GetGPUStorageManager(), &second = *b->GetGPUStorageManager();
    // Asking with 0 draws a fresh number. The number holds for all managers but the storage
    // doesn't: the second manager has none until it creates one under the same number.
    const std::uint32_t number = first.CreateStorage(0, 1);
    EXPECT_EQ(second.GetStorage(number, 1), nullptr);
    EXPECT_EQ(second.CreateStorage(number, 1), number);
    EXPECT_EQ(first.CreateStorage(0, 2), 0u); // there is no such space
    first.GetStorage(number, 1)->SetID(11);
    first.GetStorage(number, 1)->SetFrame(first.GetFrame());
    second.GetStorage(number, 1)->SetID(22);

    QRTVisGPUStorageManager::sResetStorageInAllManagers(number, 1);
    // The frame has to stay 0 after a reset, even when the storage is touched again in the current
    // frame.
    first.UpdateFrameCounterOnStorage(number, 1);
    EXPECT_EQ(first.GetStorage(number, 1)->GetFrame(), 0);

    // Freeing by number on another thread deletes no buffer yet. The call without arguments does
    // it later, for both contexts, and then the number can be given out again.
    std::thread([&] { QRTVisGPUStorageManager::sFreeStorageInAllManagers(number, 1); }).join();
    EXPECT_TRUE(FakeDriver::deletedBuffers.empty());
    QRTVisGPUStorageManager::sFreeStorageInAllManagers();
    EXPECT_THAT(FakeDriver::deletedBuffers, testing::ElementsAre(11, 22));
    EXPECT_EQ(second.CreateStorage(0, 1), number);

    // What a primitive has in one context stays its own when another one draws it, whatever was given up meanwhile.
    const std::uint32_t kept = first.CreateStorage(0, 1);
    QRTVisGPUStorageManager::sFreeStorageInAllManagers(number, 1);
    QRTVisGPUStorageManager::sFreeStorageInAllManagers();
    // The second manager never had a storage under this number, and another number was freed in
    // between. It still has to get the number it asks for, not a recycled one.
    EXPECT_EQ(second.CreateStorage(kept, 1), kept);
}

/// The switch that leaves the account out is read when the library is loaded.
static const SecondProcess accountant("accountant", [] {
    FakeDriver::Enter();
    FakeDriver::Context context;
    QRTVisGPUStorageManager& manager = *context.GetGPUStorageManager();
    // A request that fits is answered with the whole free amount, one that doesn't with 0. After
    // 2e8 is taken from 2.5e8, 5e7 is left, too little for 1e8.
    EXPECT_EQ(manager.CheckMemFree(1000), 2.5e8f);
    EXPECT_EQ(manager.CheckMemFree(3e8f), 0);
    manager.DecreaseMemFree(2e8f);
    EXPECT_EQ(manager.CheckMemFree(1e8f), 0);
    const std::uint32_t number = manager.CreateStorage(0, 0);
    manager.GetStorage(number, 0)->SetID(1);
    manager.GetStorage(number, 0)->SetSize(200000000);
    std::uint32_t used;
    manager.GetMemoryUsed(&used, 0);
    EXPECT_EQ(used, 200000000u);
    // Destroying the storage gives its size back: 5e7 and 2e8 make 2.5e8 again.
    manager.DestroyStorage(number, 0);
    EXPECT_EQ(manager.CheckMemFree(1), 2.5e8f);

    for (int i = 0; i < 65535; ++i)
        manager.IncreaseFrameCounter();
    // The counter wraps to 1 and skips 0, which is the frame of a storage that was reset.
    EXPECT_EQ(manager.GetFrame(), 1);
});
TEST_F(Storages, KeepAccountOfTheMemory)
{
    Sandbox sandbox;
    sandbox.Set("QRTVBOInShared", "0");
    sandbox.Set("QRTGFXMEM", "2.5e8");
    EXPECT_EQ(accountant.Run(), 0);
}

TEST_F(Textures, AreMadeOnceForEachContextAndAfterChanges)
{
    FakeDriver::Context a, b;
    const auto texture = QRTMake<FakeDriver::Texture>(300, 200, QRTTextureRGBA);
    EXPECT_EQ(texture->Bind(nullptr), 0u);
    const std::uint32_t name = texture->Bind(&a);
    EXPECT_NE(texture->Bind(&b), name);
    EXPECT_EQ(texture->Bind(&a), name);
    // The same size is no change and keeps the name. Rounding 300 by 200 up to 512 by 256 is one,
    // so the next Bind makes a new texture.
    texture->SetDimension(300, 200);
    EXPECT_EQ(texture->Bind(&a), name);
    texture->ResizeDimensionToPowerOf2();
    EXPECT_NE(texture->Bind(&a), name);
    int width, height;
    texture->GetDimension(width, height);
    EXPECT_EQ(width, 512);
    EXPECT_EQ(height, 256);
    EXPECT_EQ(texture->GetPixelsArray(), nullptr);
    texture->SetStoreInRamFlag(1);
    EXPECT_NE(texture->GetPixelsArray(), nullptr);
}

TEST_F(Textures, OfEffectsAreUsedAgainWhileTheyRest)
{
    QRTVisuTextureCache::AddUser();
    QRTVisuTextureCache& cache = *QRTVisuTextureCache::GetInstance();
    int owner = 0;
    const auto get = [&](int width, QRTTextureFormat format, int rectangleMode, const char* name) {
        // Take adopts the reference that GetTexture hands out. Letting go of the result thus
        // leaves the texture resting in the cache.
        return QRTRef<QRTVisuTexture>::Take(cache.GetTexture(name, &owner, {}, width, 200, format, rectangleMode));
    };
    auto first = get(300, QRTTextureRGBA, 0, "b");
    ASSERT_TRUE(first);
    EXPECT_NE(get(300, QRTTextureRGBA, 0, "a"), first); // in use
    const QRTVisuTexture* const resting = first.Get();
    first = nullptr;
    // Without a name the texture keeps its old one, "b", and so stands second among a, b, c and d
    // below.
    EXPECT_EQ(get(300, QRTTextureRGBA, 0, nullptr), resting) << "though it was made larger than asked";
    EXPECT_NE(get(300, QRTTextureRGBA, 1, "c"), resting);
    EXPECT_NE(get(300, QRTTextureDepth, 0, "d"), resting);

    list<QRTVisuTexture> all;
    cache.GetAllTextures(&owner, all);
    ASSERT_EQ(all.Size(), 4);
    EXPECT_EQ(all[1], resting) << "sorted by name";
    // Nobody uses the four textures any more. They outlast two calls of Clean and go with the
    // third.
    for (const int left : {4, 4, 0}) {
        cache.Clean();
        all.RemoveAll();
        cache.GetAllTextures(&owner, all);
        EXPECT_EQ(all.Size(), left);
    }
    QRTVisuTextureCache::RemoveUser();
    EXPECT_EQ(QRTVisuTextureCache::GetInstance(), nullptr);
}

TEST_F(Textures, OfAFrameAreGivenBackWithIt)
{
    const auto map = QRTMake<FakeDriver::Texture>(300, 200, QRTTextureDepth),
               picture = QRTMake<FakeDriver::Texture>(300, 200, QRTTextureRGBA);
    const auto shadow = QRTMake<QRTDataShadowMapping>(nullptr);
    shadow->SetShadowTexture(map.Get());
    shadow->SetBlendTexture(picture.Get());
    auto frame = QRTMake<QRTFrameData>();
    for (int again = 0; again < 2; ++again)
        frame->AddShadowData(shadow.Get());
    EXPECT_EQ(frame->GetShadowDataList().Size(), 1);
    EXPECT_EQ(frame->GetAllTextures().Size(), 1);

    QRTVisuTexture* found = nullptr;
    for (const auto& texture : {map, picture})
        frame->AddVisuTexture("glow", texture.Get());
    frame->GetVisuTexture("glow", found);
    // A later texture replaces an earlier one of the same name. The exchange empties found, so
    // that the lookup after Clean can't pass or fail on an old pointer.
    EXPECT_EQ(QRTRef<QRTVisuTexture>::Take(std::exchange(found, nullptr)).Get(), picture.Get());
    frame->Clean();
    frame->GetVisuTexture("glow", found);
    EXPECT_EQ(found, nullptr);
    // Clean takes the blend texture from the shadow data but leaves the shadow map, which can
    // serve the next frame.
    EXPECT_EQ(shadow->GetBlendTexture(), nullptr);
    EXPECT_EQ(shadow->GetShadowTextureToModify(), map.Get());
}

TEST(GraphicsCard, AnswersWhatNobodyKnows)
{
    unsigned vendor = 1, device = 1;
    QRTGetGraphicCardVendorAndDeviceID(&vendor, nullptr);
    // With one of the two pointers missing nothing is written, so vendor keeps its 1.
    EXPECT_EQ(vendor, 1u);
    QRTGetGraphicCardVendorAndDeviceID(&vendor, &device);
    EVendorID known;
    QRTGetGraphicCardVendorID(known);
    EXPECT_TRUE(known == UnknownVendor || known == static_cast<EVendorID>(vendor));
    unsigned char text[256];
    unsigned short version[4];
    QRTGetGraphicCardDriver(text);
    QRTGetGraphicCardDriver(version);
    // Both overloads must tell the same driver. The first number of the text is cut to 16 bits
    // because the array holds no more: 65537 would be compared as 1.
    EXPECT_EQ(std::atoi(reinterpret_cast<char*>(text)) & 0xffff, version[0]);
    QRTGetGraphicCardName(text);
    EXPECT_NE(text[0], 0);
    QRTGetGraphicCardDriverPackage(text);
    EXPECT_NE(text[0], 0);
    EXPECT_GE(QRTGetVideoMemorySize(), 1u << 20);
}
