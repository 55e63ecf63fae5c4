/*
 * Hands messages between threads through a locked deque. PutMsg adds a reference, which GetMsg
 * passes on to its caller.
 */
#include "threads/QRTThrMessageQueue.h"

#include <chrono>

QRTThrMessageQueue::~QRTThrMessageQueue()
{
    for (QRTThrMessage* const message : _messages)
        message->Release();
}

void QRTThrMessageQueue::PutMsg(QRTThrMessage* message)
{
    if (!message)
        return;
    message->AddRef();
    {
        const std::lock_guard lock(_mutex);
        _messages.push_back(message);
    }
    _comes.notify_one();
}

QRTThrMessage* QRTThrMessageQueue::GetMsg(std::uint32_t milliseconds)
{
    std::unique_lock lock(_mutex);
    // The condition is tested before any waiting, so 0 milliseconds just looks, and a wake-up
    // without a message waits on.
    if (!_comes.wait_for(lock, std::chrono::milliseconds(milliseconds), [this] { return !_messages.empty(); }))
        return nullptr;
    QRTThrMessage* const oldest = _messages.front();
    _messages.pop_front();
    return oldest;
}
