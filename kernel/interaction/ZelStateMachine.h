// A small state machine: named events lead from state to state, and each way may perform an action, to which others
// listen. Nothing here owns what it points to.
#pragma once

#include "platform/framework/ZelList.h"

class ZelState;
class ZelStateAction;

class ZelStateEvent {
public:
    explicit ZelStateEvent(const char* name) : _name(name) {}
    int operator==(const ZelStateEvent& other) const; // the same name

private:
    const char* _name;
};

class ZelStateActionListener {
public:
    virtual ~ZelStateActionListener() = default;
    virtual void ActionPerformed(ZelStateAction* action) = 0; // may remove itself or others
};

class ZelStateAction {
public:
    explicit ZelStateAction(const char* name) : _name(name) {}
    const char* GetName() const { return _name; }
    void AddActionListener(ZelStateActionListener* listener); // null or one it has: nothing
    void RemoveActionListener(ZelStateActionListener* listener);
    void Performe();

private:
    const char* _name;
    list<ZelStateActionListener> _listeners;
    int _iterator = 0; // the next listener to call
};

class ZelStateTransition {
public:
    ZelStateTransition(ZelStateEvent* event, ZelStateAction* action, ZelState* target) // null action: none
        : _event(event), _action(action), _target(target)
    {
    }
    ZelStateTransition(ZelState* from, ZelStateEvent* event, ZelStateAction* action, ZelState* target); // joins from
    int IsTriggered(ZelStateEvent* event) const { return event && _event && *_event == *event; }
    ZelStateAction* GetAction() const { return _action; }
    ZelState* GetTarget() const { return _target; }
    ZelState* Take() const; // performs the action and answers the target

private:
    ZelStateEvent* _event;
    ZelStateAction* _action;
    ZelState* _target;
};

class ZelState {
public:
    explicit ZelState(const char* name = nullptr) : _name(name) {}
    virtual ~ZelState() = default;
    const char* GetName() const { return _name; }
    void AddTransition(ZelStateTransition* transition); // null or one it has: nothing
    void RemoveTransition(ZelStateTransition* transition) { _transitions.Remove(transition); }
    int IsSensible(ZelStateEvent* event) const { return Find(event) != nullptr; }
    virtual ZelState* Feed(ZelStateEvent* event); // takes the first transition for it; null: there is none
    virtual ZelState* Activate() { return this; } // the state to go on to

private:
    ZelStateTransition* Find(ZelStateEvent* event) const;

    const char* _name;
    list<ZelStateTransition> _transitions;
};

class ZelRelaxationState : public ZelState { // left as soon as it is entered
public:
    explicit ZelRelaxationState(ZelStateTransition* transition) : _transition(transition) {}
    ZelRelaxationState(const char* name, ZelStateTransition* transition) : ZelState(name), _transition(transition) {}
    void SetTransition(ZelStateTransition* transition) { _transition = transition; }
    ZelState* Activate() override { return _transition ? _transition->Take() : this; }

private:
    ZelStateTransition* _transition;
};

class ZelStateMachine {
public:
    explicit ZelStateMachine(ZelState* initial) : _initial(initial), _current(initial) {}
    void operator<<(ZelStateEvent* event); // the current state may ignore it
    ZelState* GetCurrentState() const { return _current; }

protected:
    ZelState* _initial;
    ZelState* _current;
};
