#include "kernel/filters/ZelVisBeforeDrawDataManager.h"

#include "kernel/filters/ZelVisBeforeDrawData.h"

#include <algorithm>
#include <utility>

ZelVisBeforeDrawDataManager& ZelVisBeforeDrawDataManager::GetOnly()
{
    // Somebody may just be running it when the last user ends.
    static auto* const only = new ZelVisBeforeDrawDataManager;
    return *only;
}

ZelVisBeforeDrawDataManager* ZelVisBeforeDrawDataManager::GetManager()
{
    ZelVisBeforeDrawDataManager& only = GetOnly();
    const std::scoped_lock lock(only.m_mutex);
    return only.m_users > 0 ? &only : nullptr;
}

void ZelVisBeforeDrawDataManager::AddRef()
{
    const std::scoped_lock lock(GetOnly().m_mutex);
    ++GetOnly().m_users;
}

void ZelVisBeforeDrawDataManager::Release()
{
    Queue unwanted; // ends without the lock
    const std::scoped_lock lock(GetOnly().m_mutex);
    if (--GetOnly().m_users == 0) unwanted.swap(GetOnly().m_queue);
}

void ZelVisBeforeDrawDataManager::AddData(ZelVisBeforeDrawData* job)
{
    const std::scoped_lock lock(m_mutex);
    if (job && std::ranges::find(m_queue, job, &ZelRef<ZelVisBeforeDrawData>::Get) == m_queue.end())
        m_queue.push_back(ZelRef<ZelVisBeforeDrawData>::Share(job));
}

ZelVisBeforeDrawDataManager::Queue ZelVisBeforeDrawDataManager::TakeQueue()
{
    const std::scoped_lock lock(m_mutex);
    return std::exchange(m_queue, {});
}

void ZelVisBeforeDrawDataManager::Run()
{
    for (const auto& job : TakeQueue()) job->Update(); // which may queue others, and end the last user
}
