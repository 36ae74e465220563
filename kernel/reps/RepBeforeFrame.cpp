#include "kernel/reps/RepBeforeFrame.h"

#include "platform/threads/ZelMutex.h"

#include <mutex>

using namespace zel;

namespace {
constinit ZelMutex s_lock;
}
constinit RepBeforeFrame* RepBeforeFrame::s_first = nullptr;

void RepBeforeFrame::EnterFrames()
{
    const std::scoped_lock lock(s_lock);
    m_next = s_first;
    if (m_next) m_next->m_previous = this;
    s_first = this;
}

void RepBeforeFrame::LeaveFrames()
{
    const std::scoped_lock lock(s_lock);
    (m_previous ? m_previous->m_next : s_first) = m_next;
    if (m_next) m_next->m_previous = m_previous;
}

void RepBeforeFrame::UpdateAll()
{
    const std::scoped_lock lock(s_lock);
    for (RepBeforeFrame* rep = s_first; rep; rep = rep->m_next) rep->UpdateBeforeFrame();
}
