#pragma once

#include "system/QRTEventSubscriber.h"

#include <functional>
#include <memory>

/// Where input comes from.
class QRTEventSource
{
public:
    virtual ~QRTEventSource() = default;
    virtual bool HandleNext() = 0;             ///< handles one waiting input; false: nothing waits
    virtual int GetDescriptor() const = 0;     ///< readable when input arrives; -1: none
    virtual int GetWait() const { return -1; } ///< milliseconds until it has work of its own (a timer); -1: none
};

/// The one loop of the program: posted calls, input, time-outs and idle work.
/// Callbacks may add and remove anything, themselves included, turn the loop again (a modal dialog), and throw: the
/// exception leaves ProcessEvents, the loop stays usable. The host's own events are dispatched on the application's
/// callback manager. But for Post, Wake and Quit, everything runs on the thread that turns the loop.
class QRTApplication : public QRTEventSubscriber
{
    QRTDeclareClass(QRTApplication, QRTEventSubscriber)
public:
    static QRTApplication* MainApplication(); ///< never null
    static constexpr int Idle = 2;            ///< the one kind of subscription

    /// Runs once, in the next turn at the earliest; an identifier, never 0. Due times follow QRTGetClock. Whoever hands
    /// in a pointer takes the time-out back before the pointer dies.
    int AddTimeOut(int milliseconds, void (*callback)(void* data), void* data);
    void RemoveTimeOut(int identifier); ///< 0, unknown, already run: nothing

    /// Called when the loop has run dry, and again only after something happened or the wait was over. The death of a
    /// subscriber removes it.
    template <class T>
    void Subscribe(QRTEventSubscriber* subscriber, int kind, void (T::*method)(void* data), void* data = nullptr)
    {
        AddIdle(subscriber, kind, static_cast<IdleMethod>(method), data);
    }
    void RemoveSubscribe(QRTEventSubscriber* subscriber, int kind);

    void Post(std::function<void()> call);  ///< from any thread; wakes the loop
    void Wake();                            ///< from any thread: a source has something of its own
    void AddSource(QRTEventSource* source); ///< not owned
    void RemoveSource(QRTEventSource* source);

    /// For hosts with a loop of their own: readable while a turn has something to do, be it input, a posted call, a time-out
    /// or idle work. The host then calls ProcessEvents. −1: the process has no descriptor to spare.
    int GetDescriptor();

    /// One turn; how many things it did. It does what waits when it begins: posted calls, then input, then due
    /// time-outs. If there was nothing, the idle subscribers are called; then it sleeps until something comes, at most
    /// maxWait milliseconds (-1: without limit), and does that.
    int ProcessEvents(int maxWait = 0);
    int Run();               ///< turns until Quit; its code
    void Quit(int code = 0); ///< ends the innermost Run, or the next one at once; from any thread
    bool HasQuit() const; ///< for programs that turn the loop themselves: Quit was called, and no Run has ended by it

private:
    using IdleMethod = void (QRTEventSubscriber::*)(void* data);
    struct Loop;

    QRTApplication();
    ~QRTApplication() override; // lives as long as the process
    void AddIdle(QRTEventSubscriber* subscriber, int kind, IdleMethod method, void* data);

    const std::unique_ptr<Loop> _loop;
};
