#pragma once

#include "threads/QRTThreads.h"

#include <functional>
#include <memory>
#include <vector>

/// A thread with its body beside it; the end of its scope joins it.
class Worker : public QRTThreads
{
public:
    explicit Worker(std::function<int()> body, std::size_t stackSize = 0) : QRTThreads("Worker"), _body(std::move(body))
    {
        isStarted = SUCCEEDED(Run(stackSize));
    }
    ~Worker() override { Join(); }

    bool isStarted;

private:
    int Begin(void*) override { return _body(); }

    std::function<int()> _body;
};

/// Runs the body on so many threads at once, and returns when all have ended.
inline void RunOnThreads(int count, const std::function<void(int)>& body)
{
    std::vector<std::unique_ptr<Worker>> workers;
    for (int i = 0; i < count; ++i)
        workers.push_back(std::make_unique<Worker>([&body, i] {
            body(i);
            return 0;
        }));
}
