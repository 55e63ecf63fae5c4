#include "support/QRTVisuContextManager.h"
#include "support/QRTVisualizationScheduler.h"

#include <atomic>
#include <mutex>

// The one manager of rendering contexts. It lives until the end of the process: graphic objects may end after all else.

static std::atomic<QRTVisuContextManager*> contextManager = nullptr;

QRTVisuContextManager* QRTVisualizationScheduler::GetContextManager()
{
    if (!contextManager) {
        static std::once_flag made;
        std::call_once(made, [] {
            contextManager = new QRTVisuContextManager;
            contextManager.load()->Init(); // the driver asks for it meanwhile
        });
    }
    return contextManager;
}

QRTVisuContextManager* QRTVisualizationScheduler::IsThereAContextManager()
{
    return contextManager;
}
