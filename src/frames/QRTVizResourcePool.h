#pragma once

#include "frames/QRTVisualizationResource.h"
#include "system/QRTRef.h"
#include "threads/QRTWaitingPoint.h"

#include <map>
#include <memory>
#include <mutex>
#include <vector>

class QRTPooledThread;
class QRTVizMainThread;

/// Who holds which resource, so that passes of frames that are under way together leave each other alone; and the threads
/// that resources are bound to.
class QRTVizResourcePool
{
public:
    QRTVizResourcePool();
    QRTVizResourcePool(const QRTVizResourcePool&) = delete;
    QRTVizResourcePool& operator=(const QRTVizResourcePool&) = delete;
    ~QRTVizResourcePool();

    int Lock(const QRTVisualizationResource& resource, std::uint64_t frame); ///< 0: refused
    /// All, or none of them. The answer is how many stand before the first one that is refused.
    int LockAll(const QRTListValQRTVisualizationResource& resources, std::uint64_t frame);
    void Unlock(const QRTVisualizationResource& resource); ///< frees the resource, whoever holds it
    void UnlockFrame(std::uint64_t frame);                 ///< frees what a frame still holds at its end
    void WaitForRelease();                                 ///< opens again with the next one
    QRTWaitingPoint& GetReleaseSignal() { return _released; }

    /// Made on first use; null: not for a context.
    QRTPooledThread* GetContextThread(const QRTVisualizationResource& key);
    QRTVizMainThread* GetMainThread(); ///< made on first use

private:
    struct Held
    {
        QRTVisualizationResource resource;
        std::uint64_t frame; // that locked it first
    };

    Held* Find(const QRTVisualizationResource& resource);
    bool IsFree(const QRTVisualizationResource& resource, std::uint64_t frame);

    std::mutex _mutex;
    std::vector<Held> _held;
    QRTWaitingPoint _released;
    std::map<std::uint64_t, std::unique_ptr<QRTPooledThread>> _contextThreads; // by their objects
    QRTRef<QRTVizMainThread> _mainThread;
};
