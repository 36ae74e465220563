#include "kernel/supports/ZelGraphicWindow.h"

#include "kernel/viewpoints/ZelVisuAnimation.h"

void ZelGraphicWindow::AddAnimation(ZelVisuAnimationWeakRef* animation)
{
    if (!animation || m_animations.Locate(animation) >= 0) return;
    m_animations.Append(animation);
    animation->AddRef();
}

void ZelGraphicWindow::EndAnimation(ZelVisuAnimationWeakRef* animation)
{
    if (m_animations.Remove(animation) < 0) return;
    delete animation->GetComponent();
    animation->Release();
}

// Steps send events: whoever gets them may start, end and abort animations, or close the window.
void ZelGraphicWindow::StepAnimations()
{
    const auto alive = ZelRef<ZelGraphicWindow>::Share(this);
    const list<ZelVisuAnimationWeakRef> started = m_animations;
    for (int i = 0; i < started.Count(); ++i) started[i]->AddRef();
    for (int i = 0; i < started.Count(); ++i) {
        ZelVisuAnimation* animation = started[i]->GetComponent();
        if (m_animations.Locate(started[i]) >= 0 && (!animation || animation->Step())) EndAnimation(started[i]);
        started[i]->Release();
    }
}

void ZelGraphicWindow::AbortAllAnimations(unsigned char)
{
    const auto alive = ZelRef<ZelGraphicWindow>::Share(this);
    // Those that end may start others, which end next. A tour would go on for ever: it stops on its way, and viewers
    // start no flight for who hears of that.
    constexpr int longestChain = 1000;
    const bool stopsTours = m_stopsTours; // already, when one of them calls this
    for (int length = 0; m_animations.Count(); ++length) {
        m_stopsTours |= length >= longestChain;
        for (int left = m_animations.Count(); left > 0 && m_animations.Count(); --left) {
            ZelVisuAnimationWeakRef* animation = m_animations.RemoveAt(0);
            ZelVisuAnimation* running = animation->GetComponent();
            if (running && !m_stopsTours) running->CutShortImmediately();
            delete animation->GetComponent();
            animation->Release();
        }
    }
    m_stopsTours = stopsTours;
}

float ZelGraphicWindow::AlarmClockForAnimations()
{
    float earliest = -1;
    for (int i = 0; i < m_animations.Count(); ++i) {
        ZelVisuAnimation* animation = m_animations[i]->GetComponent();
        const float delay = animation ? animation->WakeUp() : 0; // what has ended is taken out by the next step
        if (i == 0 || delay < earliest) earliest = delay;
    }
    return earliest;
}
