#pragma once

#include "system/QRTResult.h"

#include <memory>
#include <mutex>
#include <string>
#include <thread>

/// The calling thread's number: not 0, unique while it lives.
std::uint32_t QRTGetThreadId();
std::uint32_t QRTGetSystemThreadId(); ///< of the calling thread; unique among all programs

/// A thread: derive and write the body. It ends by returning; tell it to through a flag and a waiting point.
/// Join before the derived object dies, for the body uses its members. An object may run again after that.
class QRTThreads
{
public:
    explicit QRTThreads(const char* name); ///< debuggers see the first 15 characters
    QRTThreads(const QRTThreads&) = delete;
    QRTThreads& operator=(const QRTThreads&) = delete;
    virtual ~QRTThreads();

    /// E_FAIL: there is no thread to be had, or it runs already; callers then do the work themselves.
    /// A stack size of 0 is the system's default, one that is too small is raised.
    HRESULT Run(std::size_t stackSize = 0);
    void Join(); ///< waits for the end; returns at once without a thread, and from the thread itself
    bool IsRunning() const;
    std::uint32_t GetThreadId() const; ///< 0 before Run
    int GetThreadReturnCode() const;   ///< what the body returned; -1: an exception left it
    static int GetProcessorsNumber();  ///< processors that this process may use, at least 1

protected:
    virtual int Begin(void* = nullptr) = 0; ///< the body

private:
    struct Progress; // of one run; outlives an object that ends inside its own body
    struct Start;

    static void* Enter(void* start);
    std::shared_ptr<Progress> GetProgress() const;
    void Collect(); // an ended thread, under the mutex

    const std::string _name;
    mutable std::mutex _mutex;
    std::shared_ptr<Progress> _progress;
    std::thread::native_handle_type _thread = {};
    bool _isCollected = true;
};
