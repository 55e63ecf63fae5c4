// Bodies that throw or leave early, tiny stacks, second runs; the clock of tests; numbers under a decimal comma; pools.
#include "CommaLocale.h"
#include "Worker.h"
#include "threads/ForAll.h"
#include "threads/NYQSysCLocale.h"
#include "threads/QRTClock.h"
#include "threads/QRTMemoryPools.h"
#include "threads/QRTWaitingPoint.h"

#include <gtest/gtest.h>

#include <csignal>
#include <pthread.h>
#include <set>
#include <stdexcept>

// Runs threads whose bodies return, throw or leave early, and checks the code, the identifier and
// the lifetime they leave behind. The later tests cover what threads share: a replaceable clock, a
// number format that a guard changes for one thread, work spread by ForAll, and memory pools. Join
// comes before results are read, since it is what makes plain variables written by a body visible
// to the test.
TEST(Threads, TellHowTheyEnded)
{
    struct Case
    {
        const char* what;
        std::function<int()> body;
        // The row with 1 asks for less than a thread can run on, yet snprintf must still format
        // 0.5 as 0.500000, which is 8 characters.
        std::size_t stackSize;
        // What the thread reports after Join: the body's own value, -1 when an exception left the
        // body, 0 when pthread_exit ended it.
        int code;
    } const cases[] = {
        {"returns", [] { return 7; }, 0, 7},
        {"throws", []() -> int { throw std::runtime_error("expected by the test"); }, 0, -1},
        {"leaves by the system's road", []() -> int { pthread_exit(nullptr); }, 0, 0},
        {"has a tiny stack", [] { return std::snprintf(nullptr, 0, "%f", 0.5); }, 1, 8},
        {"cannot be interrupted by the program's signals",
         [] {
             sigset_t blocked;
             // With a null set this only reads the mask. SIGTERM blocked gives 1 and SIGSEGV open
             // gives 0, so the sum is 1.
             pthread_sigmask(SIG_BLOCK, nullptr, &blocked);
             return sigismember(&blocked, SIGTERM) + sigismember(&blocked, SIGSEGV);
         },
         0, 1},
    };
    for (const Case& c : cases) {
        Worker worker(c.body, c.stackSize);
        ASSERT_TRUE(worker.isStarted) << c.what;
        worker.Join();
        // A second Join must return at once; the destructor adds a third.
        worker.Join();
        EXPECT_FALSE(worker.IsRunning()) << c.what;
        EXPECT_EQ(worker.GetThreadReturnCode(), c.code) << c.what;
    }
}

TEST(Threads, RunAgainButNotTwiceAtOnce)
{
    QRTWaitingPoint goOn;
    int runs = 0;
    std::uint32_t seen = 0;
    Worker worker([&] {
        // Holds the first run open, so that the second Run meets a thread that is surely still
        // going.
        goOn.Wait();
        seen = QRTGetThreadId();
        return ++runs;
    });
    EXPECT_TRUE(FAILED(worker.Run()));
    EXPECT_TRUE(worker.IsRunning());
    const std::uint32_t first = worker.GetThreadId();
    goOn.Broadcast();
    worker.Join();
    EXPECT_EQ(seen, first);
    EXPECT_NE(first, 0u);
    EXPECT_NE(first, QRTGetThreadId());

    // goOn was not reset, so the second body passes it without a new broadcast and returns 2.
    EXPECT_TRUE(SUCCEEDED(worker.Run()));
    worker.Join();
    EXPECT_EQ(worker.GetThreadReturnCode(), 2);
}

TEST(Threads, AnObjectMayEndInsideItsBody)
{
    QRTWaitingPoint ended;
    struct Suicidal : QRTThreads
    {
        explicit Suicidal(QRTWaitingPoint& ended) : QRTThreads("Suicidal"), ended(ended) {}
        int Begin(void*) override
        {
            // Taken before the deletion, because the member is gone afterwards while the point
            // itself lives in the test.
            QRTWaitingPoint& signal = ended;
            Join(); // from the thread itself: no wait
            delete this;
            signal.Broadcast();
            return 0;
        }
        QRTWaitingPoint& ended;
    };
    // Nobody keeps the pointer: the body deletes the object, perhaps before Run has returned.
    ASSERT_TRUE(SUCCEEDED((new Suicidal(ended))->Run()));
    EXPECT_TRUE(ended.Wait(20000));
}

TEST(Clock, ATestClockMovesTheStampsAndNotTheWaits)
{
    const std::uint64_t before = QRTGetClock();
    EXPECT_GT(before, 1600000000000u); // the year 2020

    QRTSetClock([]() -> std::uint64_t { return 5000; });
    EXPECT_EQ(QRTGetClock(), 5000u);
    QRTWaitingPoint closed;
    // The clock stands still at 5000, so a wait measured by it would never run out.
    EXPECT_FALSE(closed.Wait(10));
    QRTSleep(10);
    QRTSetClock(nullptr);
    // The real clock is back, and a wait and a sleep of 10 ms each have passed since before.
    EXPECT_GE(QRTGetClock(), before + 20);
}

TEST_F(CommaLocale, TheGuardServesItsThreadOnly)
{
    const auto write = [] {
        char text[16];
        std::snprintf(text, sizeof text, "%.1f", 1.5);
        return std::string(text);
    };
    ASSERT_EQ(write(), "1,5");
    {
        NYQSysCLocale::ThreadLC guard;
        EXPECT_EQ(write(), "1.5");
        {
            // The end of the nested guard must give back the outer guard's format, not the comma.
            NYQSysCLocale::ThreadLC nested;
            EXPECT_EQ(std::strtod("2.5", nullptr), 2.5);
        }
        EXPECT_EQ(write(), "1.5");
        // Another thread started under the guard still writes the comma.
        RunOnThreads(1, [&](int) { EXPECT_EQ(write(), "1,5"); });
    }
    EXPECT_EQ(write(), "1,5");
}

TEST(Threads, HandOverWhatAnyOfThemThrows)
{
    constexpr std::size_t Many = 10000;
    std::atomic<std::size_t> done = 0;
    const auto work = [&](std::size_t i) {
        if (i == Many / 2)
            throw std::runtime_error("expected by the test");
        ++done;
    };
    // Indexes 0 to 4999 never reach the one that throws, 5000; the second call does, and its
    // caller gets the exception.
    QRTInternal::ForAll(Many / 2, work);
    EXPECT_EQ(done, Many / 2);
    EXPECT_THROW(QRTInternal::ForAll(Many, work), std::runtime_error);
}

TEST(Work, WithinOtherWorkComesToAnEnd)
{
    constexpr int Callers = 4, Some = 50;
    std::atomic<int> done = 0;
    RunOnThreads(Callers, [&](int) {
        // The inner calls run on threads busy with the outer ones. If they only waited for free
        // threads, nothing would end; 4 * 50 * 50 makes 10000.
        QRTInternal::ForAll(Some, [&](std::size_t) { QRTInternal::ForAll(Some, [&](std::size_t) { ++done; }); });
    });
    EXPECT_EQ(done, Callers * Some * Some);
}

TEST(Pools, BlocksAreAlignedAndMayEndOnAnotherThread)
{
    void* const pool = QRTSysCreatePool(0, 4096, "reps");
    ASSERT_TRUE(pool);
    std::vector<void*> blocks;
    for (std::size_t size : {0, 1, 17, 4096}) {
        blocks.push_back(QRTSpecializedNew(size, pool));
        EXPECT_EQ(reinterpret_cast<std::uintptr_t>(blocks.back()) % 16, 0u) << size;
    }
    // All four addresses differ, so even the block of size 0 has one of its own.
    EXPECT_EQ(std::set<void*>(blocks.begin(), blocks.end()).size(), blocks.size());
    RunOnThreads(1, [&](int) {
        for (void* block : blocks)
            QRTSpecializedDelete(block);
    });
    QRTSpecializedDelete(nullptr, pool);
}
