#include "kernel/interaction/ZelStateMachine.h"

#include <cstring>

int ZelStateEvent::operator==(const ZelStateEvent& other) const
{
    return this == &other || std::strcmp(_name, other._name) == 0;
}

void ZelStateAction::AddActionListener(ZelStateActionListener* listener)
{
    if (listener && _listeners.Locate(listener) < 0) _listeners.Append(listener);
}

void ZelStateAction::RemoveActionListener(ZelStateActionListener* listener)
{
    const int at = _listeners.Remove(listener);
    if (at >= 0 && at < _iterator) --_iterator;
}

void ZelStateAction::Performe()
{
    for (_iterator = 0; _iterator < _listeners.Count();) _listeners[_iterator++]->ActionPerformed(this);
}

ZelStateTransition::ZelStateTransition(ZelState* from, ZelStateEvent* event, ZelStateAction* action, ZelState* target)
    : ZelStateTransition(event, action, target)
{
    if (from) from->AddTransition(this);
}

ZelState* ZelStateTransition::Take() const
{
    ZelState* target = _target; // the action may do away with this transition
    if (_action) _action->Performe();
    return target;
}

void ZelState::AddTransition(ZelStateTransition* transition)
{
    if (transition && _transitions.Locate(transition) < 0) _transitions.Append(transition);
}

ZelStateTransition* ZelState::Find(ZelStateEvent* event) const
{
    for (int i = 0; i < _transitions.Count(); ++i)
        if (_transitions[i]->IsTriggered(event)) return _transitions[i];
    return nullptr;
}

ZelState* ZelState::Feed(ZelStateEvent* event)
{
    const ZelStateTransition* transition = Find(event);
    return transition ? transition->Take() : nullptr;
}

void ZelStateMachine::operator<<(ZelStateEvent* event)
{
    if (!_current || !_current->IsSensible(event)) return;
    _current = _current->Feed(event);
    while (_current) {
        ZelState* next = _current->Activate();
        if (next == _current) return;
        _current = next;
    }
}
