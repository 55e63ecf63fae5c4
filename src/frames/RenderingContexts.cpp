#include "card/QRTVisuContextManager.h"
#include "frames/QRTVisualizationScheduler.h"

#include <atomic>
#include <mutex>

// The one manager of rendering contexts. It lives until the end of the process: graphic objects may end after all else.

static std::atomic<QRTVisuContextManager*> contextManager = nullptr;

QRTVisuContextManager* QRTVisualizationScheduler::GetContextManager()
{
    static std::once_flag made;
    static thread_local bool isMaking = false; // the driver asks for it meanwhile; other threads wait
    if (!isMaking)
        std::call_once(made, [] {
            isMaking = true;
            contextManager = new QRTVisuContextManager;
            contextManager.load()->Init();
            isMaking = false;
        });
    return contextManager;
}

QRTVisuContextManager* QRTVisualizationScheduler::IsThereAContextManager()
{
    return contextManager;
}
