#include "kernel/render/ZelDLPool.h"

#include <algorithm>
#include <memory>
#include <mutex>

int ZelDLPool::Release()
{
    const int left = --m_references;
    if (left == 0) delete this;
    return left;
}

// Lists in use stay with those who hold them.
ZelDLPool::~ZelDLPool()
{
    for (ZelPooledDisplayList* list : m_all) list->SetPool(nullptr);
    for (ZelPooledDisplayList* list : m_free) delete list;
}

ZelPooledDisplayList* ZelDLPool::GetDL(unsigned char create, unsigned int slot)
{
    auto& own = m_slots[std::min(slot, SlotCount - 1)];
    std::scoped_lock lock(m_lock);
    if (!m_free.empty()) {
        auto found = std::find(m_free.begin(), m_free.end(), own[0]); // the main walk always takes the same one
        if (found == m_free.end()) found = std::find(m_free.begin(), m_free.end(), own[1]);
        if (found == m_free.end()) --found;
        ZelPooledDisplayList* const list = *found;
        m_free.erase(found);
        return list;
    }
    if (!create) return nullptr;
    auto list = std::make_unique<ZelPooledDisplayList>(m_type, this);
    m_free.reserve(m_all.size() + 1); // lists come back also when memory is short
    m_all.push_back(list.get());
    own[own[0] ? 1 : 0] = list.get();
    return list.release();
}

void ZelDLPool::ReleaseDL(ZelPooledDisplayList* list)
{
    std::scoped_lock lock(m_lock);
    if (list && std::find(m_free.begin(), m_free.end(), list) == m_free.end()) m_free.push_back(list);
}
