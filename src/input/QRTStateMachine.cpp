/*
 * Runs the state machine: an event finds a transition of the current state by name, the transition
 * performs its action, and its target becomes the current state.
 */
#include "input/QRTStateMachine.h"

#include <cstring>

bool QRTStateEvent::operator==(const QRTStateEvent& other) const
{
    return std::strcmp(_name, other._name) == 0;
}

void QRTStateAction::Performe()
{
    const list<QRTStateActionListener> listeners = _listeners; // they may go meanwhile
    for (QRTStateActionListener* const listener : listeners)
        listener->ActionPerformed(this);
}

QRTStateTransition::QRTStateTransition(QRTState& from, QRTStateEvent* event, QRTStateAction* action, QRTState* target)
    : QRTStateTransition(event, action, target)
{
    from.AddTransition(this);
}

QRTStateTransition::QRTStateTransition(QRTStateEvent* event, QRTStateAction* action, QRTState* target)
    : _event(event), _action(action), _target(target)
{}

QRTState* QRTStateTransition::Go() const
{
    if (_action)
        _action->Performe();
    return _target;
}

const QRTStateTransition* QRTState::Find(const QRTStateEvent& event) const
{
    // When several transitions wait for the same event, the first in the list wins.
    for (const QRTStateTransition* const transition : _transitions)
        if (transition->IsTriggered(event))
            return transition;
    return nullptr;
}

QRTState* QRTState::Feed(QRTStateEvent* event)
{
    const QRTStateTransition* const transition = event ? Find(*event) : nullptr;
    return transition ? transition->Go() : nullptr;
}

QRTStateMachine& QRTStateMachine::operator<<(QRTStateEvent& event)
{
    // Feed answers null for an event without a transition, which would leave the machine without a
    // state.
    if (!_current->IsSensible(event))
        return *this;
    // The action runs before `_current` changes, so listeners still see the state that is being
    // left.
    _current = _current->Feed(&event);
    // Goes on through relaxation states until a state answers itself; a ring of them would never
    // end.
    for (QRTState* next; (next = _current->Activate()) != _current;)
        _current = next;
    return *this;
}
