#include "kernel/primitives/Zel3DIndexedLineGPVBO.h"

#include "kernel/render/ZelRender.h"

Zel3DIndexedLineGPVBO::~Zel3DIndexedLineGPVBO()
{
    ZelVisGPUStorageManager::sFreeStorageInAllManagers(m_verticesStorage, ZelVertexBufferSpace);
    ZelVisGPUStorageManager::sFreeStorageInAllManagers(m_indicesStorage, ZelPrimitiveSpace);
}

void Zel3DIndexedLineGPVBO::Draw(ZelRender& render)
{
    if (HasVerticesStorage()) render.UpdateFrameCounterOnGPUStorage(m_verticesStorage, ZelVertexBufferSpace);
    if (HasIndicesStorage()) render.UpdateFrameCounterOnGPUStorage(m_indicesStorage, ZelPrimitiveSpace);
    render.Draw3DBufferedIndexedLine(*this);
}
