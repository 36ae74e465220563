#include "kernel/gpu/ZelVisuContext.h"

#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/gpu/ZelVisTexturesStorageManager.h"
#include "kernel/gpu/ZelVisuContextTrace.h"
#include "kernel/gpu/ZelVisuStateMachine.h"
#include "platform/threads/ZelThreads.h"

ZelVisuContext::ZelVisuContext(ZelVisuContext* sharedContext) : m_sharedContext(sharedContext)
{
    ZelVisuContextTrace().Print("\nCreating visu context %p on thread %lu\n", static_cast<void*>(this),
                                ZelThreads::GetCurrentThreadId());
}

ZelVisuContext::~ZelVisuContext()
{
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
    return m_characterFont || !m_sharedContext ? m_characterFont : m_sharedContext->m_characterFont;
}
