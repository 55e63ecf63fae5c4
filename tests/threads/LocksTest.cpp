// Recursive locks, readers and writers, latches that lose no signal; a thousand threads that count, register and lock.
#include "Worker.h"
#include "system/QRTNotification.h"
#include "system/QRTRef.h"
#include "threads/QRTClock.h"
#include "threads/QRTMutex.h"
#include "threads/QRTResourceLock.h"
#include "threads/QRTWaitingPoint.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Exercises the locks by sending a second thread against a lock that this thread holds; the other
// thread signals a QRTWaitingPoint once it is through. A wait of Briefly must run out, which
// proves that the lock still holds, while a wait of LongEnough ends as soon as the signal comes.
// Workers start in their constructor and join in their destructor, so they are declared after the
// locks and points that their bodies use. The last test lets a thousand threads use references,
// the class registry and both kinds of lock together.
constexpr std::uint32_t Briefly = 20, LongEnough = 20000; // milliseconds

// constinit demands constant initialisation, so the mutex is ready before any dynamic initialiser
// runs, whatever the order of the translation units.
constinit QRTMutex mutexOfStaticInitialisers;
const bool lockedAtLoad = [] {
    std::lock_guard lock(mutexOfStaticInitialisers);
    return true;
}();

} // namespace

TEST(Mutex, LocksAgainOnItsThreadOnly)
{
    QRTMutex mutex;
    QRTWaitingPoint inside;
    std::atomic<bool> isInside = false;

    // The same thread locks twice, so a mutex without a count would block here for good.
    mutex.Lock();
    mutex.Lock();
    Worker other([&] {
        std::lock_guard lock(mutex);
        isInside = true;
        inside.Broadcast();
        return 0;
    });
    mutex.Unlock();
    EXPECT_FALSE(inside.Wait(Briefly)) << "one lock of two is left";
    // The flag is set before the broadcast, so it would also betray an entry whose signal had not
    // arrived yet.
    EXPECT_FALSE(isInside);
    mutex.Unlock();
    EXPECT_TRUE(inside.Wait(LongEnough));
    EXPECT_TRUE(lockedAtLoad);
}

TEST(ResourceLock, TheWriterLocksAgain)
{
    QRTResourceLock lock;
    QRTWaitingPoint reading;

    lock.LockWrite();
    lock.LockRead();
    // One thread now holds three locks of mixed kinds. Unlock takes no kind, so three calls must
    // undo them, and the reader stays out after the second.
    lock.LockWrite();
    Worker reader([&] {
        lock.LockRead();
        reading.Broadcast();
        lock.Unlock();
        return 0;
    });
    lock.Unlock();
    lock.Unlock();
    EXPECT_FALSE(reading.Wait(Briefly));
    lock.Unlock();
    EXPECT_TRUE(reading.Wait(LongEnough));
}

TEST(ResourceLock, OnlyWhoReadsAlreadyPassesAWaitingWriter)
{
    QRTResourceLock lock;
    QRTWaitingPoint written, read;
    std::atomic<bool> isWritten = false, wasWritten = false;

    lock.LockRead();
    Worker writer([&] {
        lock.LockWrite();
        isWritten = true;
        written.Broadcast();
        lock.Unlock();
        return 0;
    });
    // Besides proving that the reader blocks the writer, this gives the writer time to queue
    // before the newcomer arrives.
    EXPECT_FALSE(written.Wait(Briefly));
    Worker newcomer([&] {
        lock.LockRead();
        // Recorded under the read lock: true means that the newcomer came in after the writer, not
        // before.
        wasWritten = isWritten.load();
        read.Broadcast();
        lock.Unlock();
        return 0;
    });
    // This thread reads already. If it had to queue behind the writer, each would wait for the
    // other.
    lock.LockRead();
    lock.Unlock();
    EXPECT_FALSE(written.Wait(Briefly));
    lock.Unlock();
    EXPECT_TRUE(written.Wait(LongEnough));
    EXPECT_TRUE(read.Wait(LongEnough));
    EXPECT_TRUE(wasWritten);
}

TEST(ResourceLock, NobodyReadsWhatIsBeingWritten)
{
    QRTResourceLock lock;
    int left = 0, right = 0; // equal outside of a write
    std::atomic<int> torn = 0;

    // Workers 0 and 4 write and the other six read, hence 2 * 2000 in the final count.
    RunOnThreads(8, [&](int worker) {
        for (int i = 0; i < 2000; ++i)
            if (worker % 4 == 0) {
                lock.LockWrite();
                // Between the two increments left is one ahead of right, which a reader let in too
                // early would count as torn.
                ++left;
                ++right;
                lock.Unlock();
            } else {
                lock.LockRead();
                // Readers add side by side under the shared lock, so torn has to be atomic while
                // left and right need not be.
                torn += left != right;
                lock.Unlock();
            }
    });
    EXPECT_EQ(torn, 0);
    EXPECT_EQ(left, 2 * 2000);
}

TEST(WaitingPoint, StaysOpenUntilItIsReset)
{
    QRTWaitingPoint point;
    EXPECT_FALSE(point.Wait(0));
    EXPECT_FALSE(point.Wait(Briefly));
    point.Broadcast();
    // Without a limit, this returns only because the point is open; waiting does not close it, as
    // the next line shows.
    point.Wait();
    EXPECT_TRUE(point.Wait(0));
    point.Reset();
    EXPECT_FALSE(point.Wait(0));
}

TEST(WaitingPoint, TwoThreadsWakeEachOther)
{
    constexpr int Rounds = 10000;
    QRTWaitingPoint ping, pong;
    std::atomic<int> served = 0, returned = 0;

    Worker server([&] {
        while (returned < Rounds) {
            ping.Wait();
            // Reset comes before the counters are read. A broadcast after it opens the point
            // again, and one before it has its count already in served, so no round is lost.
            ping.Reset();
            while (returned < served) {
                ++returned;
                pong.Broadcast();
            }
        }
        return 0;
    });
    for (int round = 1; round <= Rounds; ++round) {
        served = round;
        ping.Broadcast();
        // The count decides, not the signal: a pong left from an earlier round may open the point
        // too soon.
        while (returned < round) {
            ASSERT_TRUE(pong.Wait(LongEnough)) << "round " << round;
            pong.Reset();
        }
    }
}

TEST(WaitingPoint, LetsGoOfTheMutexWhileWaiting)
{
    QRTMutex mutex;
    QRTWaitingPoint point;
    bool isReady = false;

    mutex.Lock();
    Worker other([&] {
        std::lock_guard lock(mutex);
        isReady = true;
        point.Broadcast();
        return 0;
    });
    while (!isReady) {
        // Both isReady and the reset are handled under the mutex, so the other thread can signal
        // only once Wait lets go of it.
        point.Reset();
        if (!isReady)
            point.Wait(mutex);
    }
    // The waiter has the lock again: nobody else gets in.
    QRTWaitingPoint inside;
    Worker late([&] {
        std::lock_guard lock(mutex);
        inside.Broadcast();
        return 0;
    });
    EXPECT_FALSE(inside.Wait(Briefly));
    mutex.Unlock();
    EXPECT_TRUE(inside.Wait(LongEnough));
}

TEST(ManyThreads, CountRegisterAndLock)
{
    constexpr int Threads = 1000;
    const auto shared = QRTMake<QRTNotification>();
    QRTMutex mutex;
    QRTResourceLock resource;
    int counted = 0;
    std::vector<QRTMetaClass*> classes(10);

    RunOnThreads(Threads, [&](int worker) {
        const QRTRef<QRTNotification> own(shared.Get());
        const int kind = worker % int(classes.size());
        const std::string name = "ManyThreadsClass" + std::to_string(kind);
        QRTMetaClass* const meta = fct_RetrieveMetaObject(name.c_str(), QRTOrdinaryClass, QRTNotification::MetaObject(),
                                                          "QRTNull", "Kestrova", 0);
        EXPECT_TRUE(own->IsAKindOf("QRTBaseUnknown"));

        resource.LockRead();
        // Several threads may find the slot empty and then all store; they store the same pointer,
        // since one name has one class.
        const bool isNew = !classes[kind];
        resource.Unlock();
        if (isNew) {
            resource.LockWrite();
            classes[kind] = meta;
            resource.Unlock();
        }
        std::lock_guard lock(mutex);
        std::lock_guard again(mutex);
        ++counted;
        EXPECT_EQ(meta, QueryMetaObject(name.c_str()));
    });
    EXPECT_EQ(counted, Threads);
    // AddRef returns the new count: one for shared and one for this call, so a thousand own
    // references have come and gone.
    EXPECT_EQ(shared->AddRef(), 2u);
    shared->Release();
}
