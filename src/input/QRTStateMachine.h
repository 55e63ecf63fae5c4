#pragma once

#include "basics/list.h"

class QRTState;
class QRTStateAction;

// A small general state machine. Whoever builds one owns its parts; the parts only point at each other.

/// Events of equal names are equal.
class QRTStateEvent
{
public:
    explicit QRTStateEvent(const char* name) : _name(name) {}
    bool operator==(const QRTStateEvent& other) const;

private:
    const char* _name;
};

/// Does what an action stands for.
class QRTStateActionListener
{
public:
    virtual ~QRTStateActionListener() = default;
    virtual void ActionPerformed(QRTStateAction* action) = 0;
};

/// What a transition does, by name.
class QRTStateAction
{
public:
    explicit QRTStateAction(const char* name) : _name(name) {}
    const char* GetName() const { return _name; }
    void AddActionListener(QRTStateActionListener* listener) { _listeners.AppendIfAbsent(listener); }
    void RemoveActionListener(QRTStateActionListener* listener) { _listeners.RemoveItem(listener); }
    void Performe(); ///< calls the listeners in their order

private:
    const char* _name;
    QRTList<QRTStateActionListener> _listeners;
};

/// Leads from one state to another with an event.
class QRTStateTransition
{
public:
    QRTStateTransition(QRTState& from, QRTStateEvent* event, QRTStateAction* action, QRTState* target);
    QRTStateTransition(QRTStateEvent* event, QRTStateAction* action, QRTState* target); ///< it belongs to no state yet
    bool IsTriggered(const QRTStateEvent& event) const { return _event && *_event == event; }
    QRTStateAction* GetAction() const { return _action; } ///< null: none
    QRTState* GetTarget() const { return _target; }
    QRTState* Go() const; ///< performs the action and answers the target

private:
    QRTStateEvent* _event;
    QRTStateAction* _action;
    QRTState* _target;
};

/// Waits for the events of its transitions.
class QRTState
{
public:
    explicit QRTState(const char* name) : _name(name) {}
    virtual ~QRTState() = default;
    virtual QRTState* Feed(QRTStateEvent* event); ///< answers the next state; null: no transition waits for the event
    /// Called when the state was entered; answers the state in which the machine goes on.
    virtual QRTState* Activate() { return this; }

    const char* GetName() const { return _name; }
    bool IsSensible(const QRTStateEvent& event) const { return Find(event) != nullptr; }
    void AddTransition(QRTStateTransition* transition) { _transitions.AppendIfAbsent(transition); }
    void RemoveTransition(QRTStateTransition* transition) { _transitions.RemoveItem(transition); }

private:
    const QRTStateTransition* Find(const QRTStateEvent& event) const;

    const char* _name;
    QRTList<QRTStateTransition> _transitions;
};

/// A state that is left at once, with its own transition.
class QRTRelaxationState : public QRTState
{
public:
    explicit QRTRelaxationState(const char* name, QRTStateTransition* transition = nullptr)
        : QRTState(name), _transition(transition)
    {}
    void SetTransition(QRTStateTransition* transition) { _transition = transition; }
    QRTState* Activate() override { return _transition ? _transition->Go() : this; }

private:
    QRTStateTransition* _transition;
};

/// Goes from state to state with the events that it is fed.
class QRTStateMachine
{
public:
    explicit QRTStateMachine(QRTState* initial) : _current(initial) {}
    QRTState* GetCurrentState() const { return _current; }
    QRTStateMachine& operator<<(QRTStateEvent& event); ///< dropped when the current state doesn't expect it

private:
    QRTState* _current;
};
