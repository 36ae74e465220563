/*
 * Keeps the font and the storage and state objects of one rendering context, and reports its
 * creation in the trace.
 */
#include "kernel/frames/ZelVisuContext.h"

#include "kernel/effects/ZelVisGPUStorageManager.h"
#include "kernel/effects/ZelVisTexturesStorageManager.h"
#include "kernel/frames/ZelVisuContextTrace.h"
#include "kernel/frames/ZelVisuStateMachine.h"
#include "platform/threads/ZelThreads.h"

ZelVisuContext::ZelVisuContext(ZelVisuContext* sharedContext)
    : m_creatingThread(ZelThreads::GetCurrentThreadId()), m_sharedContext(sharedContext)
{
    ZelVisuContextTrace().Print("\nCreating visu context %p on thread %lu\n", static_cast<void*>(this),
                                m_creatingThread);
}

ZelVisuContext::~ZelVisuContext()
{
    // Explicit resets fix the order in which these three end, whatever the order of their
    // declarations.
    m_stateMachine.reset();
    m_gpuStorageManager.reset();
    m_texturesStorageManager.reset();
}

void ZelVisuContext::FlushStateMachine()
{
    if (m_stateMachine) m_stateMachine->Flush();
}

void* ZelVisuContext::GetCharacterFont() const
{
    // The fallback goes one step only: the shared context's own shared context isn't asked.
    return m_characterFont || !m_sharedContext ? m_characterFont : m_sharedContext->m_characterFont;
}
