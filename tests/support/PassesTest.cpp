// Passes, the tree that they form, and the threads that run them.
#include "frames/EnteredPasses.h"
#include "frames/QRTFrameData.h"
#include "frames/QRTPassContainer.h"
#include "frames/QRTPooledThread.h"
#include "frames/QRTThreadPool.h"
#include "frames/QRTVizMainThread.h"
#include "frames/QRTVizPerfoInteraction.h"
#include "support/QRTSupport.h"
#include "threads/QRTClock.h"

#include <gmock/gmock.h>

#include <cstring>
#include <functional>
#include <thread>

namespace {

using testing::ElementsAre;

// Builds small trees of passes and checks their numbers, locks, descriptions and times, then runs
// tasks on pooled threads and on a borrowed main thread. MakePass and MakeContainer put the trees
// together from bare pointers, and a test holds only the root. Task wraps a function as the work
// of a thread and counts its own destructions, which shows whether anyone has kept a reference.
// Passes, clock and threads share state across tests or threads, so entered passes and the clock
// are reset after use and results are read after a join, a wait or the end of a pool.
class Task : public QRTThreadBehaviour
{
public:
    explicit Task(std::function<void()> work) : _work(std::move(work)) {}
    ~Task() override { ++ended; }
    void Run() override { _work(); }
    // Atomic because the last reference to a task may be dropped on a pool thread. It is not
    // reset, so a test compares it with the value noted at its start.
    static inline std::atomic<int> ended = 0;

private:
    const std::function<void()> _work;
};

QRTPass* MakePass(const char* name)
{
    return new QRTPass(nullptr, name);
}

template <class Container>
Container* MakeContainer(const char* name, std::initializer_list<QRTPass*> children)
{
    auto* const container = new Container(nullptr, name);
    for (QRTPass* child : children)
        container->AddChildPass(child);
    return container;
}

} // namespace

TEST(Passes, FormATreeWithNumbersAndDescriptions)
{
    QRTPass *const a = MakePass("a"), *const b = MakePass("b"), *const c = MakePass("c");
    auto* const atomic = MakeContainer<QRTPassContainerAtomic>("both", {a, b});
    // The pass c is given twice but taken once, which is why two sub-passes are expected below.
    auto* const parallel = MakeContainer<QRTPassContainerParallel>("side", {atomic, c, c});
    const auto root = QRTRef<QRTPassContainerGeneral>::Take(MakeContainer<QRTPassContainerGeneral>("root", {parallel}));
    root->ComputeIDs(nullptr);
    // Numbers start at 1 and go depth first, a container before its children: root 1, parallel 2,
    // atomic 3, a 4, b 5, c 6.
    const QRTPass* const inOrder[] = {root.Get(), parallel, atomic, a, b, c};
    for (unsigned i = 0; i < std::size(inOrder); ++i)
        EXPECT_EQ(inOrder[i]->GetID(), i + 1) << inOrder[i]->GetName();
    // Each child's description is followed by a comma. The inner one, "Atomic for a,b,", already
    // ends with its own, hence the two in a row.
    EXPECT_EQ(parallel->GetDescription(), "side : // for both : Atomic for a,b,,c,");
    EXPECT_EQ(parallel->GetSubPasses().Size(), 2);
}

TEST(Passes, LockForAllChildrenEachThingOnce)
{
    class Locking : public QRTPass
    {
    public:
        explicit Locking(std::uint64_t support) : QRTPass(nullptr, "")
        {
            _toLock.Append(QRTVisualizationResource::Context());
            _toLock.Append({QRTVisualizationResource::DrawingSupport, support, 1});
        }
    };
    const auto container = QRTRef<QRTPassContainerAtomic>::Take(
        MakeContainer<QRTPassContainerAtomic>("", {new Locking(1), new Locking(2)}));
    // Both children want the context and each wants a support of its own. The context is listed
    // once, which makes three entries rather than four.
    EXPECT_EQ(container->GetPassResourcesToLock().Size(), 3);
    EXPECT_EQ(container->GetPassResourcesToUnlock().Size(), 0);
}

/// Which passes draw a support follows from its settings. Those of other rooms take part as soon as they are entered.
TEST(Passes, OfASupportFollowItsSettings)
{
    class Support : public QRTSupport
    {
    public:
        Support() : QRTSupport(800, 600, nullptr) {}
        std::string Describe()
        {
            // Settings reach the list of passes only through this call, so it has to come before
            // the container is read.
            UpdateAlgo();
            std::string text;
            for (QRTPass* pass : GetPassContainer()->GetSerialMembers())
                text += std::string(pass->GetDescription().ConvertToChar()) + "; ";
            return text;
        }
    } support;
    const std::string usual = "Culling; Drawing Serial container : Atomic for Clear,Drawing,Swap,; ";
    const auto make = [](QRTSupport* shown, const char* name, int) { return new QRTPass(shown, name ? name : "HLR"); };
    const char* const entered[] = {"QRTPassHLR", "QRTPassOcclusionCulling", "QRTPassOcclusionDrawing",
                                   "QRTPassComputeSprites"};
    // In the last row the passes are still entered but no setting asks for them, so the usual list
    // must come back.
    const struct
    {
        const char* what;
        int viewMode;
        short occlusion;
        int sprites;
        const char* passes;
    } cases[] = {
        {"hidden lines", 0x10, 0, 0, "HLR : Atomic for HLR,Swap,; "},
        {"sprites", 3, 0, 1,
         "Culling Serial Container : Atomic for Compute  Sprites,Culling,; "
         "Drawing Serial container : Atomic for Clear,Drawing,Swap,; "},
        {"occlusion", 3, 2, 0,
         "Occlusion Culling (debug); Culling Serial Container : Atomic for Occlusion Drawing,Culling,; "
         "Drawing Serial container : Atomic for Clear,Drawing,Swap,; "},
        {"nothing special", 3, 0, 0, usual.c_str()},
    };
    EXPECT_EQ(support.Describe(), usual);
    for (const char* const name : entered)
        QRTInternal::EnterPass(name, make);
    for (const auto& [what, viewMode, occlusion, sprites, passes] : cases) {
        // Each row sets all three, so nothing is left over from the row before.
        support.SetViewMode(viewMode, 1);
        support.SetOcclusionMode(occlusion);
        support.ActivateSprites(sprites);
        EXPECT_EQ(support.Describe(), passes) << what;
    }
    for (const char* const name : entered)
        QRTInternal::EnterPass(name, nullptr);
    // The mode still asks for hidden lines, but with no such pass entered the support falls back
    // to its usual ones.
    support.SetViewMode(0x10, 1);
    EXPECT_EQ(support.Describe(), usual) << "without the pass that hides lines";
}

/// From the start of the first child to the end of the last one, on whatever threads.
TEST(Passes, OfAContainerAreTimedTogether)
{
    constexpr int Count = 8;
    class Counting : public QRTPassContainerParallel
    {
    public:
        Counting() : QRTPassContainerParallel(nullptr, "all") {}
        void PreExecute(QRTFrameData* frame) override
        {
            // The base class does its own work first; the count only notes that the hook was
            // called.
            QRTPassContainerParallel::PreExecute(frame);
            ++begun;
        }
        void PostExecute(QRTFrameData* frame) override
        {
            QRTPassContainerParallel::PostExecute(frame);
            ++ended;
        }
        // Plain integers are enough as long as each hook runs on one thread per round, and they
        // are read only after all threads are joined.
        int begun = 0, ended = 0;
    };
    const auto container = QRTMake<Counting>();
    for (int i = 0; i < Count; ++i)
        container->AddChildPass(MakePass("part"));
    unsigned counter = 0;
    container->ComputeIDs(&counter);
    const auto frame = QRTMake<QRTFrameData>();
    // The same frame serves all rounds, so its counts of begun and ended children have to start
    // afresh each time. If they didn't, begun and ended would fall behind run.
    for (int run = 1; run <= 20; ++run) {
        std::vector<std::thread> threads;
        // The children run on their own threads and nobody runs the container itself. Whichever
        // child comes first or last has to call its hooks, and exactly once.
        for (QRTPass* pass : container->GetSubPasses())
            threads.emplace_back([&frame, pass] { pass->Run(frame.Get()); });
        for (std::thread& thread : threads)
            thread.join();
        EXPECT_EQ(container->begun, run);
        EXPECT_EQ(container->ended, run);
    }
    QRTVizDuration all;
    container->ComputeDurationTree(all, frame.Get());
    EXPECT_STREQ(all.GetName(), "all");
    EXPECT_EQ(all.GetChildList().Size(), Count);
}

TEST(Passes, OfAFrameAreKnownByTheirNumbers)
{
    const auto frame = QRTMake<QRTFrameData>(), next = QRTMake<QRTFrameData>();
    EXPECT_EQ(next->GetFrameID(), frame->GetFrameID() + 1);
    QRTVizDuration duration("before");
    unsigned count = 7;
    // Nothing is noted for pass number 3 yet. The getters fail and leave the caller's variables as
    // they were, which the next checks confirm.
    EXPECT_EQ(frame->GetVizDuration(duration, 3), E_FAIL);
    EXPECT_EQ(frame->GetNbBegunChildren(count, 3), E_FAIL);
    EXPECT_STREQ(duration.GetName(), "before");
    EXPECT_EQ(count, 7u);
    frame->SetNbEndedChildren(2, 3);
    EXPECT_EQ(frame->GetNbEndedChildren(count, 3), S_OK);
    EXPECT_EQ(count, 2u);
    // Noting a count of ended children for a pass doesn't make a duration for it.
    EXPECT_EQ(frame->GetVizDuration(duration, 3), E_FAIL);
}

// --- Times -----------------------------------------------------------------------------------------------------------

TEST(Durations, KeepTheirNamesAndParts)
{
    QRTVizDuration whole(std::string(200, 'x').c_str());
    // A name keeps at most 127 characters; the rest of the 200 is cut off.
    EXPECT_EQ(std::strlen(whole.GetName()), 127u);
    whole.AddChild(new QRTVizDuration("part"));
    whole.SetTimes(1, 2);
    QRTVizDuration copy = whole;
    // Copying a duration takes its name and times but not its parts.
    EXPECT_TRUE(copy.GetChildList().IsEmpty());
    // Adds the times up, processor time 1 + 1 = 2 and elapsed time 2 + 2 = 4. After the assignment
    // there must be one part, neither lost nor doubled.
    copy += whole;
    whole = copy;
    EXPECT_EQ(whole.GetCPUTime(), 2u);
    EXPECT_EQ(whole.GetElapsedTime(), 4u);
    EXPECT_EQ(whole.GetChildList().Size(), 1);
}

TEST(Durations, AreMeasuredFromAStartToAStop)
{
    QRTVizTimerInteraction plain;
    QRTVizPerfoInteraction noted;
    for (QRTVizTimerInteraction* timer : {&plain, static_cast<QRTVizTimerInteraction*>(&noted)}) {
        unsigned cpu = 5, elapsed = 5;
        // Stopping without a start fails, yet it sets both results to zero instead of leaving the
        // fives.
        EXPECT_EQ(timer->StopInteraction(&cpu, &elapsed), E_FAIL);
        EXPECT_EQ(cpu + elapsed, 0u);
        EXPECT_EQ(timer->StartInteraction("once"), S_OK);
        // A second start is refused and doesn't disturb the one under way, so the stop below still
        // succeeds.
        EXPECT_EQ(timer->StartInteraction("again"), E_FAIL);
        QRTSleep(3);
        EXPECT_EQ(timer->StopInteraction(&cpu, &elapsed), S_OK);
        // One less than the time slept, to leave room for rounding.
        EXPECT_GE(elapsed, 2u);
    }
}

// --- Threads ---------------------------------------------------------------------------------------------------------

TEST(PooledThreads, AreHandedOutUpToTheirMaximum)
{
    QRTThreadPool pool(2);
    QRTPooledThread* const first = pool.Acquire(nullptr);
    QRTPooledThread* const second = pool.Acquire(nullptr);
    EXPECT_TRUE(first && second && first != second);
    // With both threads out, Acquire returns null at once instead of waiting.
    EXPECT_EQ(pool.Acquire(nullptr), nullptr);
    EXPECT_EQ(pool.GetNbAvailable(), 0);
    pool.Release(second);
    // Releasing the same thread twice counts once. If it were listed twice, two callers could be
    // handed the same thread.
    pool.Release(second);
    EXPECT_EQ(pool.GetNbAvailable(), 1);
    EXPECT_EQ(pool.Acquire(nullptr), second);
}

TEST(PooledThreads, GoBackByThemselves)
{
    constexpr int Count = 500;
    std::atomic<int> sum = 0;
    const int ended = Task::ended;
    {
        // The sum is read right after this block, so the pool's end has to wait for tasks that are
        // still running.
        QRTThreadPool pool(3);
        for (int i = 1; i <= Count; ++i) {
            const auto task = QRTMake<Task>([&sum, i] { sum += i; });
            QRTPooledThread* thread;
            // Waiting only tells that a thread may be free, so Acquire is tried again until it
            // really hands one out.
            while (!(thread = pool.Acquire(task.Get())))
                pool.WaitForAvailable();
            // Must come before Start. A short task could otherwise be over before its thread knew
            // that it should go back by itself.
            thread->SetAutoReleaseMode(1);
            thread->Start();
        }
    }
    // With 500 tasks the sum is 500 * 501 / 2 = 125250; a lost or repeated task would change it.
    EXPECT_EQ(sum, Count * (Count + 1) / 2);
    EXPECT_EQ(Task::ended, ended + Count);
}

TEST(PooledThreads, TellTheTimeOfTheirTaskBelowZero)
{
    static std::atomic<std::uint64_t> now;
    QRTSetClock([] { return now.load(); });
    QRTPooledThread thread("test");
    for (const bool hasThread : {false, true}) { // without one the caller does the task
        if (hasThread)
            thread.Run();
        // The task moves the made-up clock itself, so the measured time is exact: 1500 clock units
        // are told as -1.5, in units a thousand times larger and with the sign turned.
        const auto task = QRTMake<Task>([] { now += 1500; });
        thread.SetBehaviour(task.Get());
        thread.Start();
        thread.WaitForEndOfTask();
        EXPECT_EQ(thread.GetTaskTime(), -1.5f);
    }
    // Puts the usual clock back, since the made-up one holds for the whole process.
    QRTSetClock(nullptr);
}

/// The main thread works for others while it waits.
TEST(PooledThreads, MayLendTheMainThread)
{
    QRTPooledThread worker("worker");
    worker.Run();
    const auto main = QRTMake<QRTVizMainThread>();
    for (const int requests : {0, 1, 300}) {
        // Needs no lock, because the worker waits for each request to be done before it posts the
        // next.
        std::vector<std::thread::id> threads;
        const auto request = QRTMake<Task>([&] { threads.push_back(std::this_thread::get_id()); });
        // Runs on the worker and posts request to the main thread each time. WaitDone has to
        // follow every Post, or a new request could overtake one still running.
        const auto task = QRTMake<Task>([&] {
            for (int i = 0; i < requests; ++i) {
                main->SetBehaviour(request.Get());
                main->Post();
                main->WaitDone();
            }
            main->SetBehaviour(nullptr);
        });
        // Starts the task on the worker and keeps the calling thread busy with posted requests
        // until the task is over. With 0 requests it must still return.
        main->Serve(&worker, task.Get());
        EXPECT_EQ(std::ranges::count(threads, std::this_thread::get_id()), requests);
    }
}
