#pragma once

#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"
#include "plugins/opengl/ZelOpenGLGeometry.h"

#include <mutex>

// A storage that is up to date. This needs no lock: only the thread that has the context makes storages there, and
// other threads end only those of dead elements. Null now and then, since storages that nobody asked for in many frames
// are given up.
inline const ZelVisGPUStorage* ZelOpenGLDrawRender::FindWhole(unsigned id, unsigned space) const
{
    constexpr uint16_t often = 64;
    const ZelVisGPUStorage* const storage =
        m_transient || !m_gpuStorageManager ? nullptr : m_gpuStorageManager->GetStorage(id, space);
    const uint16_t lastUse = storage && storage->renderData ? uint16_t(storage->frame) : uint16_t(0);
    return lastUse && uint16_t(m_frame - lastUse) < often ? storage : nullptr;
}

// Finds an element's copy by its storage id, which is given out here, and has it loaded when it is missing or out of
// date; contexts share what they store. Streamed: there is none, and the element is drawn from its arrays.
template<class Load> unsigned ZelOpenGLDrawRender::FindSlice(unsigned& id, unsigned space, Load load)
{
    if (m_transient || !m_gpuStorageManager) return ZelOpenGLGeometry::Streamed;
    if (const ZelVisGPUStorage* const whole = FindWhole(id, space)) return whole->renderData;

    const std::scoped_lock lock(ZelVisGPUStorageManager::sGetMutex());
    if (!StorageIDisValid(id)) id = m_gpuStorageManager->CreateStorage(0, space);
    ZelVisGPUStorage* storage = m_gpuStorageManager->GetStorage(id, space);
    if (!storage && m_gpuStorageManager->CreateStorage(id, space) == id) // the id is that of another context
        storage = m_gpuStorageManager->GetStorage(id, space);
    if (!storage) return ZelOpenGLGeometry::Streamed;

    if (!storage->frame || !storage->renderData) {
        m_gpuStorageManager->DestroyStorage(storage);
        const uint32_t room = m_gpuStorageManager->GetFreeMemory();
        uint32_t size = 0;
        const ZelVisGPUStorage* const copy = ZelVisGPUStorageManager::sFindCopy(id, space);
        if (copy && copy->size <= room && ZelOpenGLGeometry::Get().Share(copy->renderData)) {
            storage->renderData = copy->renderData;
            size = copy->size;
        } else {
            storage->renderData = load(room, size);
        }
        if (storage->renderData) {
            storage->size = size;
            m_gpuStorageManager->SetFreeMemory(room - size);
        } else {
            // An empty record would make reps build the element anew at every frame.
            storage->renderData = ZelOpenGLGeometry::Streamed;
            m_gpuStorageManager->NoteRefusal();
        }
    }
    storage->frame = m_frame;
    return storage->renderData;
}
