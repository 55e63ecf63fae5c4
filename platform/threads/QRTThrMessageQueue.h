#pragma once

#include "system/QRTBaseUnknown.h"

#include <condition_variable>
#include <deque>
#include <mutex>

/// Something that one thread tells another. Derived classes add the content.
class QRTThrMessage : public QRTBaseUnknown
{
    QRTDeclareClass(QRTThrMessage, QRTBaseUnknown)
};

/// Messages between any threads, first in, first out.
class QRTThrMessageQueue
{
public:
    QRTThrMessageQueue() = default;
    QRTThrMessageQueue(const QRTThrMessageQueue&) = delete;
    QRTThrMessageQueue& operator=(const QRTThrMessageQueue&) = delete;
    ~QRTThrMessageQueue(); ///< releases what nobody took

    void SetPolicy(int) {}
    void PutMsg(QRTThrMessage* message);               ///< with a reference of its own; null is ignored
    QRTThrMessage* GetMsg(std::uint32_t milliseconds); ///< the oldest, the caller's; null: none came in time

private:
    std::mutex _mutex;
    std::condition_variable _comes;
    std::deque<QRTThrMessage*> _messages;
};
