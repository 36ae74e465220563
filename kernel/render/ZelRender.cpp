#include "kernel/render/ZelRender.h"

#include "kernel/effects/ZelVisGPUStorageManager.h"

void ZelRender::UpdateFrameCounterOnGPUStorage(unsigned int storageId, unsigned int memorySpace)
{
    if (!m_gpuStorageManager) return;
    ZelVisGPUStorage* storage = m_gpuStorageManager->GetStorage(storageId, memorySpace);
    if (storage && storage->frame != 0) storage->frame = m_gpuStorageManager->GetFrame();
}

void ZelRender::Unlock2DMode()
{
    if (--m_twoDModeLocks == 0) m_twoDModeState = 0;
}

void ZelRender::Set2DModeState(int state)
{
    if (state == 1 || state == -1) m_twoDModeState = state;
    ++m_twoDModeLocks;
}
