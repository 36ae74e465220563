#pragma once

#include <memory>

class ZelVisuAnimation;
class ZelVizTimerInteraction;

// How windows and viewers hold an animation that may end at any moment.
class ZelVisuAnimationWeakRef {
public:
    explicit ZelVisuAnimationWeakRef(ZelVisuAnimation* animation); // one reference; replaces the one it has
    ZelVisuAnimationWeakRef(const ZelVisuAnimationWeakRef&) = delete;
    ZelVisuAnimationWeakRef& operator=(const ZelVisuAnimationWeakRef&) = delete;
    virtual ~ZelVisuAnimationWeakRef();

    virtual ZelVisuAnimation* GetComponent() { return m_animation; } // null: it has ended
    void SetComponent(ZelVisuAnimation* animation);
    void KillRef() { m_animation = nullptr; }
    void AddRef() { ++m_references; }
    void Release();

private:
    ZelVisuAnimation* m_animation = nullptr;
    int m_references = 1;
};

// Runs a value from 0 to 100 in a given time and applies it before each frame. Windows step the animations that they
// were given and delete them when they have ended.
class ZelVisuAnimation {
public:
    // Seconds; back and forth each take half of them. It doesn't end before the minimum of steps (below 1: never, 1: as
    // soon as it may). Milliseconds of delay before it starts.
    ZelVisuAnimation(float duration, unsigned char backAndForth, int minimumSteps, float delay);
    ZelVisuAnimation(const ZelVisuAnimation&) = delete;
    ZelVisuAnimation& operator=(const ZelVisuAnimation&) = delete;
    virtual ~ZelVisuAnimation();

    virtual void GoToStep() {}                    // applies the value; what that leads to may delete the animation
    int Step();                                   // 1: it has ended
    void FirstValuation(float firstStepDuration); // the first frame's expected time in seconds
    void Evaluate();                              // the value for the time that the next frame will be shown at
    void CutShort() { m_value = 100; }
    void CutShortImmediately(); // to the end, at once

    void Sleep();
    float WakeUp(); // the milliseconds of delay that are left; 0: it runs
    int IsSleeping() const { return m_sleeping; }
    float GetDelay() const { return m_delay; }

    ZelVisuAnimationWeakRef* GetWeakRef(); // with a reference for the caller
    void UnreferenceWeakRef();

protected:
    float GetValue() const { return m_value; }

private:
    friend class ZelVisuAnimationWeakRef;
    int FinishStep();
    void RestartPass(bool backward);

    const float m_duration; // of one pass
    const bool m_backAndForth;
    const int m_minimumSteps;
    float m_delay;
    bool m_sleeping = false;
    bool m_backward = false;
    float m_value = 0;
    float m_elapsed = 0; // seconds of this pass
    float m_shown = 0;   // and when the next frame is expected
    int m_passSteps = 0; // of this pass
    int m_steps = 1;     // all, up to the minimum
    std::unique_ptr<ZelVizTimerInteraction> m_stepClock, m_delayClock;
    ZelVisuAnimationWeakRef* m_weakRef = nullptr; // not counted
};
