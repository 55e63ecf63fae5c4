/*
 * Lends out threads up to a maximum: Acquire takes the one that has been idle longest, or makes
 * one, and Release puts it back at the end of the list. One mutex guards both lists; a thread is
 * busy while it stands in _threads but not in _idle. WaitForAvailable reserves nothing, so Acquire
 * can still return null after it.
 */
#include "frames/QRTThreadPool.h"

#include "frames/QRTPooledThread.h"

#include <algorithm>

QRTThreadPool::QRTThreadPool(int maximum, std::size_t stackSize) : _maximum(maximum), _stackSize(stackSize) {}

QRTThreadPool::~QRTThreadPool()
{
    // The mutex isn't held here: a thread that ends its task needs it in Release, and Join would
    // wait for that thread forever.
    for (const std::unique_ptr<QRTPooledThread>& thread : _threads)
        thread->Stop();
    for (const std::unique_ptr<QRTPooledThread>& thread : _threads)
        thread->Join(); // one that ends its task still comes back to the list of idle ones
}

QRTPooledThread* QRTThreadPool::Acquire(QRTThreadBehaviour* task)
{
    const std::lock_guard lock(_mutex);
    if (_idle.empty()) {
        if (static_cast<int>(_threads.size()) >= _maximum)
            return nullptr;
        _threads.push_back(std::make_unique<QRTPooledThread>("VisuPooledThread", this));
        _threads.back()->Run(_stackSize);
        _idle.push_back(_threads.back().get());
    }
    QRTPooledThread* const thread = _idle.front();
    _idle.erase(_idle.begin());
    thread->SetBehaviour(task);
    return thread;
}

void QRTThreadPool::Release(QRTPooledThread* thread)
{
    const std::lock_guard lock(_mutex);
    const auto is = [thread](const std::unique_ptr<QRTPooledThread>& own) { return own.get() == thread; };
    // Listed twice, an idle thread would be handed to two tasks at once.
    if (std::ranges::none_of(_threads, is) || std::ranges::count(_idle, thread))
        return;
    thread->SetBehaviour(nullptr);
    _idle.push_back(thread);
    _released.notify_all();
}

int QRTThreadPool::GetNbAvailable() const
{
    const std::lock_guard lock(_mutex);
    // With a maximum of 4, 3 threads made and 1 of them idle, 2 are busy and 2 available.
    return _maximum - static_cast<int>(_threads.size() - _idle.size());
}

void QRTThreadPool::WaitForAvailable()
{
    std::unique_lock lock(_mutex);
    _released.wait(lock, [this] { return !_idle.empty() || static_cast<int>(_threads.size()) < _maximum; });
}
