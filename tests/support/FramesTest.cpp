// How requests become frames, and how these go through their passes.
#include "support/PlainWindow.h"

#include "command/QRTRecord.h"
#include "frames/QRTFrameManager.h"
#include "frames/QRTPassContainer.h"
#include "frames/QRTSupportAlgoFactory.h"
#include "frames/QRTVisualizationScheduler.h"
#include "frames/QRTVizResourcePool.h"
#include "support/QRTSwapEvent.h"
#include "support/QRTUpdateEvent.h"
#include "system/QRTProcess.h"
#include "threads/QRTWaitingPoint.h"
#include "window/QRTMessageLoop.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <functional>
#include <mutex>
#include <thread>

namespace {

using testing::ElementsAre;

/// A pass that does what a test wants, and may need the graphics context or its support.
class TestPass : public QRTPass
{
public:
    using Work = std::function<void(QRTFrameData&)>;
    using Resources = std::initializer_list<QRTVisualizationResource>;

    TestPass(QRTSupport* support, const char* name, Work work, Resources lock = {}, Resources unlock = {})
        : QRTPass(support, name), _work(std::move(work))
    {
        for (const QRTVisualizationResource& resource : lock)
            _toLock.Append(resource);
        for (const QRTVisualizationResource& resource : unlock)
            _toUnlock.Append(resource);
    }
    void Execute(QRTFrameData* frame) override { _work(*frame); }

private:
    const Work _work;
};

/// What happened, in its order, from any thread.
class Notes
{
public:
    void Add(std::string note)
    {
        const std::lock_guard lock(_mutex);
        _notes.push_back(std::move(note));
    }
    std::vector<std::string> Take()
    {
        const std::lock_guard lock(_mutex);
        return std::exchange(_notes, {});
    }

private:
    std::mutex _mutex;
    std::vector<std::string> _notes;
};

const QRTVisualizationResource Context = QRTVisualizationResource::Context();

struct Frames : testing::TestWithParam<const char*>
{
    Frames()
    {
        if (GetParam())
            setenv("QRTVisuNoThread", GetParam(), 1);
    }
    ~Frames() override { unsetenv("QRTVisuNoThread"); }

    static QRTVisualizationScheduler& GetScheduler() { return *QRTVisualizationScheduler::GetInstance(); }
    static int CountFrames(const QRTGraphicWindow& window)
    {
        const QRTGWFrames* const frames = GetScheduler().GetFrameManager()->GetGWIteratorList(&window);
        return frames ? const_cast<QRTGWFrames*>(frames)->GetFrames().size() : 0;
    }

    /// A window whose frames run these passes, one in each job.
    QRTRef<PlainWindow> MakeWindow(std::initializer_list<QRTPass*> passes)
    {
        auto window = QRTMake<PlainWindow>();
        window->Create(nullptr);
        auto* const root = new QRTPassContainerGeneral(window.Get(), "root");
        for (QRTPass* pass : passes)
            root->AddChildPass(pass);
        root->ComputeIDs(nullptr);
        window->SetNewPassContainer(root);
        window->UncachePassContainer();
        return window;
    }
    QRTPass* Note(const char* name, TestPass::Resources lock = {}, TestPass::Resources unlock = {})
    {
        return new TestPass(
            nullptr, name, [this, name](QRTFrameData&) { notes.Add(name); }, lock, unlock);
    }

    Notes notes;
};

INSTANTIATE_TEST_SUITE_P(WithThreads, Frames, testing::Values(nullptr));
INSTANTIATE_TEST_SUITE_P(OnOneThread, Frames, testing::Values("1"));

} // namespace

TEST_P(Frames, ManyRequestsGiveOne)
{
    const auto window = MakeWindow({Note("cull"), Note("draw", {Context}, {Context})});
    for (int request = 0; request < 10; ++request)
        GetScheduler().DrawRequest(window.Get());
    EXPECT_EQ(CountFrames(*window), 1);

    GetScheduler().DoDrawJob();
    EXPECT_THAT(notes.Take(), ElementsAre("cull"));
    GetScheduler().DrawRequest(window.Get()); // what changed since isn't in the first
    EXPECT_EQ(CountFrames(*window), 2);
    for (int turn = 0; turn < 20; ++turn)
        QRTMessageLoop::RunOnce(0);
    EXPECT_EQ(CountFrames(*window), 0);
    EXPECT_EQ(notes.Take().size(), 3u);

    GetScheduler().LockDrawRequest(1);
    GetScheduler().DrawRequest(window.Get());
    GetScheduler().LockDrawRequest(0);
    EXPECT_EQ(CountFrames(*window), 0);
}

/// On one thread they come one after the other: who has waited longest, and among equals who was asked for last.
TEST_P(Frames, OfAllWindowsGetTheirTurn)
{
    const auto first = MakeWindow({Note("a"), Note("b")}), second = MakeWindow({Note("c"), Note("d")}),
               late = MakeWindow({Note("e"), Note("f")});
    GetScheduler().DrawRequest(first.Get());
    GetScheduler().DrawRequest(second.Get());
    GetScheduler().DoDrawJob();
    GetScheduler().DrawRequest(late.Get());
    for (int job = 0; job < 5; ++job)
        GetScheduler().DoDrawJob();
    if (GetParam())
        EXPECT_THAT(notes.Take(), ElementsAre("c", "d", "a", "b", "e", "f"));
    else
        EXPECT_THAT(notes.Take(), testing::UnorderedElementsAre("a", "b", "c", "d", "e", "f"));
}

TEST_P(Frames, BeginAnewOnRequest)
{
    const auto first = MakeWindow({Note("a"), Note("b")}), second = MakeWindow({Note("c"), Note("d")});
    for (const auto& window : {first, second})
        GetScheduler().DrawRequest(window.Get());
    GetScheduler().DoDrawJob();
    GetScheduler().GetFrameManager()->ResetAndRedraw();
    for (const auto& window : {first, second}) {
        EXPECT_EQ(CountFrames(*window), 1);
        EXPECT_TRUE(GetScheduler().GetFrameManager()->GetGWIteratorList(window.Get())->GetFrames()[0]->HasNotBegun());
    }
}

/// As after a change of the view mode: whoever draws at once builds the new tree of passes.
TEST_P(Frames, TakeTheTreeThatADirectDrawingHasBuilt)
{
    struct Factory : QRTSupportAlgoFactory
    {
        explicit Factory(std::function<QRTPass*()> makePass) : make(std::move(makePass)) {}
        void CreateSupportAlgo(QRTSupport* support) override
        {
            auto* const root = new QRTPassContainerGeneral(support, "root");
            root->AddChildPass(make());
            root->ComputeIDs(nullptr);
            support->SetNewPassContainer(root);
            support->SetUpdatePassAlgoFlag(0);
        }
        std::function<QRTPass*()> make;
    };
    const auto window = MakeWindow({Note("former")});
    const auto factory = QRTMake<Factory>([this] { return Note("new"); });
    GetScheduler().DrawRequest(window.Get());
    QRTSupport::SetAlgoFactory(factory.Get());
    window->SetUpdatePassAlgoFlag(1);
    window->Draw();
    EXPECT_THAT(notes.Take(), ElementsAre("new"));
    GetScheduler().DoDrawJob();
    EXPECT_THAT(notes.Take(), ElementsAre("new"));

    GetScheduler().DrawRequest(window.Get());
    factory->make = [this] { return Note("newest"); };
    window->UpdateAlgo();
    GetScheduler().DoDrawJob();
    EXPECT_THAT(notes.Take(), ElementsAre("newest"));
    QRTSupport::SetAlgoFactory(&QRTSupportAlgoFactory::Get());
}

TEST_P(Frames, RunThePassesThatAHostGaveBeforeTheFirstOne)
{
    const auto givePasses = [this](QRTSupport& support) {
        auto* const root = new QRTPassContainerGeneral(&support, "root");
        root->AddChildPass(Note("own"));
        support.SetNewPassContainer(root);
    };
    QRTSupport picture(10, 10, nullptr);
    givePasses(picture);
    picture.Draw();
    EXPECT_THAT(notes.Take(), ElementsAre("own"));

    const auto window = QRTMake<PlainWindow>();
    givePasses(*window);
    window->Create(nullptr);
    GetScheduler().DrawRequest(window.Get());
    GetScheduler().DoDrawJob();
    EXPECT_THAT(notes.Take(), ElementsAre("own"));
}

TEST_P(Frames, MayAskForMoreOfThem)
{
    PlainWindow* asked = nullptr;
    int drawn = 0;
    const auto draw = [&](QRTFrameData&) {
        if (++drawn < 5)
            GetScheduler().DrawRequest(asked);
        GetScheduler().GetFrameManager()->ResetAndRedraw();
        GetScheduler().DoDrawJob(); // as an event loop would that a pass turns
    };
    const auto window = MakeWindow({new TestPass(nullptr, "draw", draw, {Context}, {Context})});
    asked = window.Get();
    GetScheduler().DrawRequest(asked);
    for (int job = 0; job < 10; ++job)
        GetScheduler().DoDrawJob();
    EXPECT_EQ(drawn, 10);
}

/// Only one thread may touch windows and their contexts.
TEST_P(Frames, DrawOnTheThreadOfTheWindows)
{
    std::thread::id thread;
    const auto window = MakeWindow({new TestPass(
        nullptr, "draw", [&](QRTFrameData&) { thread = std::this_thread::get_id(); }, {Context}, {Context})});
    GetScheduler().DrawRequest(window.Get());
    GetScheduler().DoDrawJob();
    EXPECT_EQ(thread, std::this_thread::get_id());
}

TEST_P(Frames, TellHowLongTheyTook)
{
    class Listener : public QRTEventSubscriber
    {
    public:
        void OnSwap(const char*, void*, QRTNotification* notification, void*, int)
        {
            const auto& swap = static_cast<const QRTSwapEvent&>(*notification);
            ASSERT_EQ(swap.GetDurations().Size(), 1);
            EXPECT_STREQ(swap.GetDurations()[0]->GetName(), "Visualization Time");
            for (const QRTVizDuration* pass : swap.GetDurations()[0]->GetChildList())
                told.push_back(pass->GetName());
        }
        void OnUpdate(const char*, void*, QRTNotification* notification, void*, int)
        {
            told.push_back(std::to_string(static_cast<const QRTUpdateEvent&>(*notification).indicators[0]));
        }
        std::vector<std::string> told;
    };
    Listener listener;
    const auto first = MakeWindow({Note("a"), Note("b")}), second = MakeWindow({Note("c"), Note("d")});
    for (const auto& window : {first, second}) {
        listener.AddCallback(window.Get(), QRTGraphicWindow::GRAPHICWINDOW_SWAP(), &Listener::OnSwap);
        listener.AddCallback(window.Get(), QRTGraphicWindow::GRAPHICWINDOW_UPDATE(), &Listener::OnUpdate);
        GetScheduler().DrawRequest(window.Get());
        GetScheduler().DoDrawJob();
        EXPECT_THAT(std::exchange(listener.told, {}), ElementsAre("1"));
        GetScheduler().DoDrawJob();
        EXPECT_THAT(std::exchange(listener.told, {}), window == first ? ElementsAre("a", "b") : ElementsAre("c", "d"));
    }
}

TEST_P(Frames, OfAReplayRunToTheirEndAtOnce)
{
    QRTRecord::SetState(0, 1);
    const auto first = MakeWindow({Note("a"), Note("b")}), second = MakeWindow({Note("c"), Note("d"), Note("e")});
    for (const auto& window : {first, second})
        GetScheduler().DrawRequest(window.Get());
    GetScheduler().DoDrawJob();
    EXPECT_EQ(notes.Take().size(), 5u);
    EXPECT_FALSE(GetScheduler().GetFrameManager()->HasFrames());
    QRTRecord::SetState(0, 0);
}

// --- What goes wrong -------------------------------------------------------------------------------------------------

TEST_P(Frames, AreDroppedWhenAPassThrows)
{
    QRTSetLogHook([](const char*, const char*) {});
    const auto throwing = [](QRTFrameData&) { throw std::runtime_error("no memory"); };
    const auto window = MakeWindow({new TestPass(nullptr, "cull", throwing, {Context}, {Context}), Note("draw")});
    const auto other = MakeWindow({Note("other", {Context}, {Context})});
    for (int i = 0; i < 3; ++i) {
        GetScheduler().DrawRequest(window.Get());
        GetScheduler().DrawRequest(other.Get());
        for (int job = 0; job < 4; ++job)
            GetScheduler().DoDrawJob();
        EXPECT_THAT(notes.Take(), ElementsAre("other"));
        EXPECT_FALSE(GetScheduler().GetFrameManager()->HasFrames());
    }
    QRTSetLogHook(nullptr);
}

TEST_P(Frames, GoWithTheirWindowAndLeaveTheOthers)
{
    auto dying = MakeWindow({Note("cull", {Context}), Note("draw")}); // it holds the context from step to step
    const auto other = MakeWindow({Note("other", {Context}, {Context})});
    GetScheduler().DrawRequest(dying.Get());
    GetScheduler().DoDrawJob();
    GetScheduler().DrawRequest(other.Get());
    dying = {};
    for (int turn = 0; turn < 20; ++turn)
        QRTMessageLoop::RunOnce(0);
    EXPECT_THAT(notes.Take(), ElementsAre("cull", "other"));
}

/// What they might still have read isn't kept for them.
TEST_P(Frames, KeepNothingAliveWhenTheyAreGone)
{
    const auto other = MakeWindow({Note("other")});
    auto dying = MakeWindow({Note("cull"), Note("draw")});
    GetScheduler().DrawRequest(dying.Get());
    GetScheduler().DoDrawJob();
    EXPECT_EQ(GetScheduler().DestroyNewedFloat(new float[1]), 1);
    dying = {};
    float* const values = new float[1];
    EXPECT_EQ(GetScheduler().DestroyNewedFloat(values), 0);
    delete[] values;
}

/// Somebody else may draw into an image meanwhile, from before a frame begins or until after it has ended.
TEST_P(Frames, ShareWhatIsGivenUpWithOtherDrawings)
{
    const auto window = MakeWindow({Note("cull"), Note("draw")});
    const auto giveUp = [] { return GetScheduler().DestroyNewedFloat(new float[1]); };
    GetScheduler().LockCachedDestructions();
    GetScheduler().DrawRequest(window.Get());
    GetScheduler().DoDrawJob();
    GetScheduler().UnlockCachedDestructions();
    EXPECT_EQ(giveUp(), 1) << "the frame may read it";
    GetScheduler().LockCachedDestructions();
    for (int turn = 0; turn < 20; ++turn)
        QRTMessageLoop::RunOnce(0);
    EXPECT_EQ(CountFrames(*window), 0);
    EXPECT_EQ(giveUp(), 1) << "the other drawing may read it";
    GetScheduler().UnlockCachedDestructions();
    EXPECT_EQ(GetScheduler().DestroyNewedFloat(std::make_unique<float[]>(1).get()), 0) << "nobody is left";
}

/// The user closes it, maybe while it is drawn. The host keeps the object.
TEST_P(Frames, GoWithTheNativeWindow)
{
    PlainWindow* closing = nullptr;
    const auto close = [&](QRTFrameData&) { closing->GetDrawingArea()->DestroyWindow(); };
    for (const int jobs : {1, 2}) {
        const auto window =
            MakeWindow({Note("cull"), new TestPass(nullptr, "draw", close, {Context}, {Context}), Note("never")});
        closing = window.Get();
        for (int job = 0; job < jobs; ++job) {
            GetScheduler().DrawRequest(closing);
            GetScheduler().DoDrawJob();
        }
        closing->GetDrawingArea()->DestroyWindow();
        EXPECT_FALSE(GetScheduler().GetFrameManager()->HasFrames()) << jobs;
        GetScheduler().DrawRequest(closing); // would wait for ever, and other windows with it
        EXPECT_FALSE(GetScheduler().GetFrameManager()->HasFrames()) << jobs;
    }
    EXPECT_THAT(notes.Take(), testing::Each("cull"));
}

/// A replay draws at once also what is asked for meanwhile.
TEST_P(Frames, OfAReplayMayEndTheWindowsThatTheyAskedFor)
{
    QRTRecord::SetState(0, 1);
    QRTRef<PlainWindow> asked;
    const auto end = [&](QRTFrameData&) { asked = {}; };
    const auto ask = [&](QRTFrameData&) { GetScheduler().DrawRequest(asked.Get()); };
    asked = MakeWindow({new TestPass(nullptr, "end", end, {Context}, {Context}), Note("never")});
    const auto window = MakeWindow({new TestPass(nullptr, "ask", ask, {Context}, {Context}), Note("draw")});
    GetScheduler().DrawRequest(window.Get());
    GetScheduler().DoDrawJob();
    EXPECT_FALSE(GetScheduler().GetFrameManager()->HasFrames());
    EXPECT_THAT(notes.Take(), ElementsAre("draw"));
    QRTRecord::SetState(0, 0);
}

/// Who shares a window on another thread may be the last to do so, whatever is drawn meanwhile.
TEST_P(Frames, GoOnWhileWindowsAreGivenUpElsewhere)
{
    constexpr int Count = 50;
    const int ended = PlainWindow::ended;
    const auto other = MakeWindow({Note("a"), Note("b", {Context}, {Context})});
    for (int i = 0; i < Count; ++i) {
        auto window = MakeWindow({Note("a"), Note("b", {Context}, {Context})});
        for (const auto& asking : {window, other})
            GetScheduler().DrawRequest(asking.Get());
        std::thread elsewhere([&] { window = {}; });
        GetScheduler().DoDrawJob();
        elsewhere.join();
        GetScheduler().DoDrawJob();
        QRTMessageLoop::RunOnce(0);
        EXPECT_EQ(PlainWindow::ended, ended + i + 1);
    }
}

TEST_P(Frames, MayEndTheLastWindowWithTheirEvents)
{
    class Closer : public QRTEventSubscriber
    {
    public:
        void Close(const char*, void*, QRTNotification*, void*, int) { window = {}; }
        QRTRef<PlainWindow> window;
    };
    const int ended = PlainWindow::ended;
    Closer closer;
    closer.window = MakeWindow({Note("draw", {Context}, {Context})});
    closer.AddCallback(closer.window.Get(), QRTGraphicWindow::GRAPHICWINDOW_SWAP(), &Closer::Close);
    GetScheduler().DrawRequest(closer.window.Get());
    GetScheduler().DoDrawJob();
    EXPECT_EQ(PlainWindow::ended, ended + 1);
}

TEST_P(Frames, ComeByTheThousandWhileWindowsComeAndGo)
{
    constexpr int Count = 2000;
    std::atomic<int> drawn = 0;
    std::vector<QRTRef<PlainWindow>> windows(4);
    for (int i = 0; i < Count; ++i) {
        QRTRef<PlainWindow>& window = windows[i * 7 % windows.size()];
        if (!window || i % 50 < 4)
            window = MakeWindow({new TestPass(nullptr, "cull", [](QRTFrameData&) {}),
                                 new TestPass(nullptr, "draw", [&](QRTFrameData&) { ++drawn; }, {Context}, {Context})});
        for (const QRTRef<PlainWindow>& other : windows)
            GetScheduler().DrawRequest(other.Get());
        GetScheduler().DoDrawJob();
    }
    EXPECT_GT(drawn, Count / 3);
}

// --- Side by side ----------------------------------------------------------------------------------------------------

namespace {

struct FramesSideBySide : Frames
{
    ~FramesSideBySide() override { unsetenv("QRTVisuNbThread"); }
};

INSTANTIATE_TEST_SUITE_P(WithThreads, FramesSideBySide, testing::Values(nullptr));

} // namespace

/// One is culled while another one is drawn.
TEST_P(FramesSideBySide, ShareTheTime)
{
    setenv("QRTVisuNbThread", "2", 1); // also on a machine with a single processor
    GetScheduler().SetMultithreadFlag(1);
    QRTWaitingPoint culled;
    bool isInTime = false;
    const auto first =
        MakeWindow({Note("cull"), new TestPass(nullptr, "draw", [&](QRTFrameData&) { isInTime = culled.Wait(5000); },
                                               {Context}, {Context})});
    const auto second = MakeWindow({new TestPass(nullptr, "cull", [&](QRTFrameData&) { culled.Broadcast(); })});
    GetScheduler().DrawRequest(first.Get());
    GetScheduler().DoDrawJob();
    GetScheduler().DrawRequest(second.Get());
    GetScheduler().DoDrawJob();
    EXPECT_TRUE(isInTime);
}

TEST_P(FramesSideBySide, NeedNoMoreThanOneThread)
{
    for (const char* threads : {"1", "0", "-3"}) {
        setenv("QRTVisuNbThread", threads, 1);
        const auto first = MakeWindow({Note("a"), Note("b", {Context}, {Context})}),
                   second = MakeWindow({Note("c"), Note("d", {Context}, {Context})});
        for (const auto& window : {first, second})
            GetScheduler().DrawRequest(window.Get());
        for (int job = 0; job < 5; ++job)
            GetScheduler().DoDrawJob();
        EXPECT_EQ(notes.Take().size(), 4u) << threads;
    }
}

TEST_P(FramesSideBySide, WaitForWhatSomebodyElseHolds)
{
    const auto window = MakeWindow({Note("draw", {Context}, {Context})});
    GetScheduler().GetResourcePool()->Lock(Context, 0);
    GetScheduler().DrawRequest(window.Get());
    GetScheduler().DoDrawJob();
    GetScheduler().DoDrawJob();
    EXPECT_THAT(notes.Take(), ElementsAre());
    GetScheduler().GetResourcePool()->Unlock(Context);
    GetScheduler().DoDrawJob();
    EXPECT_THAT(notes.Take(), ElementsAre("draw"));
}

TEST(Resources, AreSharedAsTheFirstOwnerSays)
{
    using Resource = QRTVisualizationResource;
    constexpr std::uint32_t Everybody = 2;
    const struct
    {
        const char* what;
        std::uint32_t sharing;
        int sameFrame, otherFrame;
    } cases[] = {
        {"with nobody", Resource::NO_SHARE, 0, 0},
        {"in the frame", Resource::SHARE_IN_FRAME, 1, 0},
        {"with everybody", Everybody, 1, 1},
    };
    for (const auto& [what, sharing, sameFrame, otherFrame] : cases) {
        QRTVizResourcePool pool;
        const Resource first{Resource::DrawingSupport, 100, sharing}, other{Resource::DrawingSupport, 200, sharing};
        EXPECT_TRUE(pool.Lock(first, 7)) << what;
        EXPECT_EQ(pool.Lock(first, 7), sameFrame) << what;
        EXPECT_EQ(pool.Lock(first, 8), otherFrame) << what;

        QRTListValQRTVisualizationResource both;
        both.Append(other);
        both.Append(first);
        EXPECT_EQ(pool.LockAll(both, 8), 1 + otherFrame) << what;
        pool.Unlock(first);
        EXPECT_EQ(pool.LockAll(both, 8), 2) << what;
        pool.UnlockFrame(8);
        EXPECT_TRUE(pool.Lock(first, 9) && pool.Lock(other, 9)) << what;
    }
}
