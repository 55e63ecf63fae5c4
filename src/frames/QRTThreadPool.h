#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <vector>

class QRTPooledThread;
class QRTThreadBehaviour;

/// Hands out threads, which it makes when they are needed.
class QRTThreadPool
{
public:
    explicit QRTThreadPool(int maximum, std::size_t stackSize = 0);
    QRTThreadPool(const QRTThreadPool&) = delete;
    QRTThreadPool& operator=(const QRTThreadPool&) = delete;
    virtual ~QRTThreadPool(); ///< after all tasks under way

    virtual QRTPooledThread* Acquire(QRTThreadBehaviour* task); ///< not started yet; null: all are busy
    virtual void Release(QRTPooledThread* thread);              ///< ignored, unless it was acquired here
    int GetNbAvailable() const;
    void WaitForAvailable();

private:
    const int _maximum;
    const std::size_t _stackSize;
    mutable std::mutex _mutex;
    std::condition_variable _released;
    std::vector<std::unique_ptr<QRTPooledThread>> _threads;
    std::vector<QRTPooledThread*> _idle;
};
