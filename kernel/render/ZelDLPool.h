#pragma once

#include "kernel/render/ZelDisplayList.h"
#include "platform/threads/ZelMutex.h"

#include <atomic>
#include <vector>

// The display lists of a viewpoint, kept from frame to frame with the memory that they have grown to. Walks and resets
// of several threads share it.
class ZelDLPool {
public:
    static constexpr unsigned int SlotCount = 3; // by the content of a walk, so that a list finds what it held before

    ZelDLPool() = default;
    ZelDLPool(const ZelDLPool&) = delete;
    ZelDLPool& operator=(const ZelDLPool&) = delete;
    void AddRef() { ++m_references; }
    int Release();

    // A free list, or a new one if asked for.
    ZelPooledDisplayList* GetDL(unsigned char create, unsigned int slot);
    void ReleaseDL(ZelPooledDisplayList* list);           // after its Reset
    void SetType(DisplayListType type) { m_type = type; } // of the lists made from now on

private:
    ~ZelDLPool();

    ZelMutex m_lock;
    std::atomic<int> m_references{1};
    DisplayListType m_type = ZelDisplayList3D;
    ZelPooledDisplayList* m_slots[SlotCount][2] = {}; // the lists that were made for the slot last
    std::vector<ZelPooledDisplayList*> m_all, m_free;
};
