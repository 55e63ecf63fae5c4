/*
 * Runs one piece of work on the caller's thread and on detached helper threads at once.
 * WorkTogether puts a Job from the caller's stack into a shared list; waiting threads take it,
 * count themselves busy and execute it while the caller does its own share. The caller then takes
 * the job off the list and waits until nobody is busy with it, so the Job outlives its use.
 */
#include "threads/Helpers.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <system_error>
#include <thread>
#include <vector>

namespace QRTInternal {

namespace {

class Helpers
{
public:
    void Work(std::size_t others, const std::function<void()>& work)
    {
        Job job{work, others};
        {
            const std::scoped_lock guard(_lock);
            _jobs.push_back(&job);
            // The limit is on all threads, busy or free: with 3 there and 5 wanted, two are made.
            while (_threads < others && Start()) {
            }
        }
        _hasJobs.notify_all();
        work();
        std::unique_lock guard(_lock);
        std::erase(_jobs, &job); // who hasn't begun comes too late
        _hasEnded.wait(guard, [&] { return job.busy == 0; });
    }

private:
    struct Job
    {
        const std::function<void()>& work;
        std::size_t wanted; // threads that may still begin
        std::size_t busy = 0;
    };

    bool Start()
    {
        try {
            std::thread([this] { Run(); }).detach();
            ++_threads;
            return true;
        } catch (const std::system_error&) { // there is no room for more: it takes longer
            return false;
        }
    }

    void Run()
    {
        for (std::unique_lock guard(_lock);;) {
            _hasJobs.wait(guard, [this] { return !_jobs.empty(); });
            Job& job = *_jobs.back();
            // With 2 wanted, the first thread leaves the job listed and the second removes it;
            // under the lock it is still the last.
            if (--job.wanted == 0)
                _jobs.pop_back();
            ++job.busy;
            guard.unlock();
            job.work();
            guard.lock();
            // The caller can see 0 only once the lock is free; after that the job is gone.
            if (--job.busy == 0)
                _hasEnded.notify_all();
        }
    }

    std::mutex _lock;
    std::condition_variable _hasJobs, _hasEnded;
    std::vector<Job*> _jobs; // the last ones first: others may wait for them
    std::size_t _threads = 0;
};

} // namespace

std::size_t CountProcessors()
{
    static const std::size_t count = std::max(std::thread::hardware_concurrency(), 1u);
    return count;
}

void WorkTogether(std::size_t others, const std::function<void()>& work)
{
    static Helpers& helpers = *new Helpers; // its threads never end
    if (others > 0)
        helpers.Work(others, work);
    else
        work();
}

} // namespace QRTInternal
