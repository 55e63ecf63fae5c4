#pragma once

#include "system/QRTEventSubscriber.h"

#include <functional>
#include <memory>

/// Something that brings input to the loop of the program.
class QRTEventSource
{
public:
    virtual ~QRTEventSource() = default;
    virtual bool HandleNext() = 0;         ///< handles one input that waits; false: none does
    virtual int GetDescriptor() const = 0; ///< a descriptor that is readable when input comes; -1: there is none
    /// In how many milliseconds it has something to do by itself, as for a timer; -1: nothing.
    virtual int GetWait() const { return -1; }
};

/// The loop of the program. It handles input, calls that threads have posted, time-outs, and work for moments when nothing else is
/// to do.
///
/// Functions that it calls may add and remove anything, also themselves. They may turn the loop again, as a dialog does. They may
/// throw: the exception leaves ProcessEvents, and the loop can go on afterwards. Only Post, Wake and Quit may be called from other
/// threads than that of the loop.
class QRTApplication : public QRTEventSubscriber
{
    QRTDeclareClass(QRTApplication, QRTEventSubscriber)
public:
    static QRTApplication* MainApplication(); ///< never null
    static constexpr int Idle = 2;            ///< the kind of subscription for moments when nothing else is to do

    /// Calls the function once, after this time. The answer is a number for RemoveTimeOut, never 0. Remove the time-out before
    /// `data` ends.
    int AddTimeOut(int milliseconds, void (*callback)(void* data), void* data);
    void RemoveTimeOut(int identifier); ///< does nothing where there is no such time-out any more

    /// The function is called when nothing else is to do, and again after something has happened or the wait was over. It isn't
    /// called any more once its object has ended.
    template <class T>
    void Subscribe(QRTEventSubscriber* subscriber, int kind, void (T::*method)(void* data), void* data = nullptr)
    {
        AddIdle(subscriber, kind, static_cast<IdleMethod>(method), data);
    }
    void RemoveSubscribe(QRTEventSubscriber* subscriber, int kind);

    void Post(std::function<void()> call);  ///< the loop makes this call soon. From any thread
    void Wake();                            ///< tells the loop that a source has something to do. From any thread
    void AddSource(QRTEventSource* source); ///< the source stays the caller's
    void RemoveSource(QRTEventSource* source);

    /// For hosts with a loop of their own: a descriptor that is readable while there is something to do. The host calls
    /// ProcessEvents then. −1: the process can't open one more descriptor.
    int GetDescriptor();

    /// Makes one turn, and answers how many things it did. It handles posted calls first, then input, then time-outs. If there were
    /// none, it calls those who want to hear of such moments. Then it waits until something comes, for up to maxWait milliseconds,
    /// or for as long as it takes with -1, and handles that.
    int ProcessEvents(int maxWait = 0);
    int Run();               ///< turns until somebody calls Quit, and answers its code
    void Quit(int code = 0); ///< ends the innermost Run, or the next one as soon as it begins. From any thread
    bool HasQuit() const;    ///< for programs that call ProcessEvents themselves: somebody has called Quit

private:
    using IdleMethod = void (QRTEventSubscriber::*)(void* data);
    struct Loop;

    QRTApplication();
    ~QRTApplication() override; // lives as long as the process
    void AddIdle(QRTEventSubscriber* subscriber, int kind, IdleMethod method, void* data);

    const std::unique_ptr<Loop> _loop;
};
