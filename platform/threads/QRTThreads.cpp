/*
 * Runs an object's body on a POSIX thread and reports on it from outside. Run hands a Start to
 * Enter, and both sides share a Progress with the thread's number, running flag and return code.
 * The queries and Join read that record, which stays valid when the object ends inside its own
 * body. The mutex guards the object's changing fields, but Join waits for the flag without it. An
 * ended thread is joined by Join or by the next Run.
 */
#include "threads/QRTThreads.h"

#include "system/QRTError.h"
#include "system/QRTProcess.h"

#include <algorithm>
#include <atomic>
#include <csignal>
#include <exception>
#include <pthread.h>
#include <sched.h>
#include <unistd.h>

namespace {

std::atomic<std::uint32_t> lastThreadId = 0;
// 0 means that the thread has no number yet; the counter's first one is 1.
thread_local std::uint32_t ownThreadId = 0;

// What a body needs to unwind an exception and to write a log line, above every system's least size.
constexpr std::size_t LeastStackSize = 128 * 1024;

void LogException(const std::string& thread, const char* text)
{
    QRTSysLogAbend(("Thread " + thread + " ended by an exception: " + text).c_str());
}

/// Signals stay with the program's own threads; what a thread's own fault raises comes through.
class SignalsBlocked
{
public:
    SignalsBlocked()
    {
        sigset_t blocked;
        sigfillset(&blocked);
        for (int fault : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT, SIGTRAP, SIGSYS})
            sigdelset(&blocked, fault);
        pthread_sigmask(SIG_BLOCK, &blocked, &_former);
    }
    ~SignalsBlocked() { pthread_sigmask(SIG_SETMASK, &_former, nullptr); }

private:
    sigset_t _former;
};

} // namespace

// The creating thread takes the number, so it is known before the new thread runs. The flag starts
// at 1, so a Join right after Run really waits.
struct QRTThreads::Progress
{
    const std::uint32_t threadId = ++lastThreadId;
    std::atomic<int> isRunning = 1;
    std::atomic<int> returnCode = 0;
};

struct QRTThreads::Start
{
    QRTThreads* thread;
    std::shared_ptr<Progress> progress;
};

std::uint32_t QRTGetThreadId()
{
    // Threads that Enter didn't start get their number here, when they first ask.
    if (ownThreadId == 0)
        ownThreadId = ++lastThreadId;
    return ownThreadId;
}

std::uint32_t QRTGetSystemThreadId()
{
    return static_cast<std::uint32_t>(gettid());
}

QRTThreads::QRTThreads(const char* name) : _name(name ? name : "") {}

QRTThreads::~QRTThreads()
{
    Join();
    if (!_isCollected) // it ends inside its own body
        pthread_detach(_thread);
}

void* QRTThreads::Enter(void* given)
{
    const std::unique_ptr<Start> start(static_cast<Start*>(given));
    // Record and name are copied before the body runs, for the code after it needs them even
    // without the object.
    const std::shared_ptr<Progress> progress = start->progress;
    const std::string name = start->thread->_name;
    ownThreadId = progress->threadId;
    // The system refuses a longer name altogether, so it is cut.
    pthread_setname_np(pthread_self(), name.substr(0, 15).c_str());

    // The return code is stored before this destructor clears the flag, so whoever sees the thread
    // ended finds the code of a body that returned or threw.
    struct End // by whatever road the body is left
    {
        ~End()
        {
            progress.isRunning = 0;
            progress.isRunning.notify_all();
        }
        Progress& progress;
    } const end{*progress};

    try {
        progress->returnCode = start->thread->Begin(nullptr); // the object may be gone from here on
        return nullptr;
    } catch (const QRTError& error) {
        LogException(name, error.GetMessageText(0));
    } catch (const std::exception& exception) {
        LogException(name, exception.what());
    } catch (...) {
        if (!std::current_exception()) // pthread_exit unwinds too, and has to get through
            throw;
        LogException(name, "of unknown kind");
    }
    progress->returnCode = -1;
    return nullptr;
}

HRESULT QRTThreads::Run(std::size_t stackSize)
{
    // Held until the new record is in place: a body that asks for its own state at once waits for
    // that.
    std::lock_guard lock(_mutex);
    if (_progress && _progress->isRunning)
        return E_FAIL;
    Collect();

    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    if (stackSize != 0)
        pthread_attr_setstacksize(&attributes, std::max(stackSize, LeastStackSize));

    auto progress = std::make_shared<Progress>();
    auto start = std::make_unique<Start>(this, progress);
    int failure;
    {
        const SignalsBlocked blocked; // a new thread inherits the mask
        failure = pthread_create(&_thread, &attributes, Enter, start.get());
    }
    pthread_attr_destroy(&attributes);
    if (failure)
        return E_FAIL;

    // Until here the pointer still frees the Start if no thread came of it.
    start.release(); // the thread's own now
    _progress = std::move(progress);
    _isCollected = false;
    return S_OK;
}

void QRTThreads::Join()
{
    const std::shared_ptr<Progress> progress = GetProgress();
    if (!progress || progress->threadId == QRTGetThreadId())
        return;
    // Sleeps while the flag is 1 and returns at once when it is 0 already.
    progress->isRunning.wait(1);

    std::lock_guard lock(_mutex);
    // Meanwhile another thread may have collected this run and started the next; then the handle
    // belongs to that one and is left alone.
    if (progress == _progress)
        Collect();
}

void QRTThreads::Collect()
{
    // The flag falls shortly before the thread is really gone; the join waits for that rest.
    if (!_isCollected)
        pthread_join(_thread, nullptr);
    _isCollected = true;
}

std::shared_ptr<QRTThreads::Progress> QRTThreads::GetProgress() const
{
    std::lock_guard lock(_mutex);
    return _progress;
}

bool QRTThreads::IsRunning() const
{
    const auto progress = GetProgress();
    return progress && progress->isRunning;
}

std::uint32_t QRTThreads::GetThreadId() const
{
    const auto progress = GetProgress();
    return progress ? progress->threadId : 0;
}

int QRTThreads::GetThreadReturnCode() const
{
    const auto progress = GetProgress();
    return progress ? progress->returnCode.load() : 0;
}

int QRTThreads::GetProcessorsNumber()
{
    cpu_set_t usable;
    if (sched_getaffinity(0, sizeof usable, &usable) == 0)
        return CPU_COUNT(&usable);
    return std::max(1u, std::thread::hardware_concurrency()); // more processors than the set can name
}
