#include "kernel/viewpoints/ZelVisuAnimation.h"

#include "kernel/frames/ZelVizTimerInteraction.h"
#include "platform/framework/ZelTrace.h"

#include <algorithm>

namespace {

void Trace(const char* format, const void* animation)
{
    static ZelTrace trace("VisuAnimation", "");
    if (ZelDevelopmentStage()) trace.Print(format, animation);
}

// Milliseconds since the last call; the first one answers 0.
float Lap(std::unique_ptr<ZelVizTimerInteraction>& clock)
{
    if (!clock) clock = std::make_unique<ZelVizTimerInteraction>();
    unsigned long cpu, elapsed;
    clock->StopInteraction(cpu, elapsed);
    clock->StartInteraction("stepToStep");
    return float(elapsed);
}

} // namespace

// --- Weak reference ---

ZelVisuAnimationWeakRef::ZelVisuAnimationWeakRef(ZelVisuAnimation* animation) { SetComponent(animation); }

ZelVisuAnimationWeakRef::~ZelVisuAnimationWeakRef() { SetComponent(nullptr); }

void ZelVisuAnimationWeakRef::SetComponent(ZelVisuAnimation* animation)
{
    if (m_animation) m_animation->m_weakRef = nullptr;
    m_animation = animation;
    if (!m_animation) return;
    m_animation->UnreferenceWeakRef();
    m_animation->m_weakRef = this;
}

void ZelVisuAnimationWeakRef::Release()
{
    if (--m_references == 0) delete this;
}

ZelVisuAnimationWeakRef* ZelVisuAnimation::GetWeakRef()
{
    if (m_weakRef)
        m_weakRef->AddRef();
    else
        m_weakRef = new ZelVisuAnimationWeakRef(this);
    return m_weakRef;
}

void ZelVisuAnimation::UnreferenceWeakRef()
{
    if (m_weakRef) m_weakRef->KillRef();
    m_weakRef = nullptr;
}

// --- Animation ---

ZelVisuAnimation::ZelVisuAnimation(float duration, unsigned char backAndForth, int minimumSteps, float delay)
    : m_duration(backAndForth ? duration / 2 : duration), m_backAndForth(backAndForth != 0),
      m_minimumSteps(minimumSteps), m_delay(delay)
{
    Trace("NEW VISUANIMATION : %p\n", this);
    Sleep();
}

ZelVisuAnimation::~ZelVisuAnimation()
{
    Trace("DEL VISUANIMATION :%p\n", this);
    UnreferenceWeakRef();
}

int ZelVisuAnimation::Step()
{
    if (m_sleeping) return 0;
    const bool first = !m_stepClock;
    m_elapsed += Lap(m_stepClock) / 1000;
    ++m_passSteps;
    if (!first) Evaluate();

    ZelVisuAnimationWeakRef* self = GetWeakRef();
    GoToStep();
    const bool alive = self->GetComponent() != nullptr;
    self->Release();
    return alive ? FinishStep() : 0;
}

// Whether the animation has ended, or its next pass begins.
int ZelVisuAnimation::FinishStep()
{
    const bool atStart = m_value == 0, atEnd = m_value == 100;
    const bool mayEnd = m_steps == m_minimumSteps;
    if (!mayEnd) ++m_steps;
    if (mayEnd && (m_backward ? atStart : atEnd && !m_backAndForth)) {
        RestartPass(false);
        return 1;
    }
    if (atEnd)
        RestartPass(m_backAndForth);
    else if (atStart && m_steps != 1)
        RestartPass(false);
    return 0;
}

void ZelVisuAnimation::RestartPass(bool backward)
{
    m_backward = backward;
    m_value = m_elapsed = m_shown = 0;
    m_passSteps = 0;
}

void ZelVisuAnimation::FirstValuation(float firstStepDuration)
{
    m_value = m_duration > 0 ? std::min(100 * firstStepDuration / m_duration, 100.0f) : 100;
}

void ZelVisuAnimation::Evaluate()
{
    // Frames may become faster than was expected; nothing goes back then.
    m_shown = std::max(m_shown, m_passSteps > 0 ? m_elapsed + m_elapsed / float(m_passSteps) : m_elapsed);
    m_value = m_shown >= m_duration ? 100 : 100 * m_shown / m_duration;
    if (m_backward) m_value = 100 - m_value;
}

void ZelVisuAnimation::CutShortImmediately()
{
    m_value = 100;
    GoToStep();
}

void ZelVisuAnimation::Sleep()
{
    if (m_delay <= 0) return;
    m_sleeping = true;
    Lap(m_delayClock);
}

float ZelVisuAnimation::WakeUp()
{
    m_delay = std::max(m_delay - (m_delayClock ? Lap(m_delayClock) : 0), 0.0f);
    m_sleeping = m_delay > 0;
    return m_delay;
}
