#include "kernel/filters/ZelVisBeforeDrawDataManager.h"

#include "kernel/filters/ZelVisBeforeDrawData.h"

#include <algorithm>

ZelVisBeforeDrawDataManager* ZelVisBeforeDrawDataManager::_theOne = nullptr;
int ZelVisBeforeDrawDataManager::_nRef = 0;

ZelVisBeforeDrawDataManager::~ZelVisBeforeDrawDataManager() = default;

void ZelVisBeforeDrawDataManager::AddRef()
{
    if (!_theOne) _theOne = new ZelVisBeforeDrawDataManager;
    ++_nRef;
}

void ZelVisBeforeDrawDataManager::Release()
{
    if (--_nRef == 0) delete std::exchange(_theOne, nullptr);
}

void ZelVisBeforeDrawDataManager::AddData(ZelVisBeforeDrawData* job)
{
    const auto isJob = [job](const auto& queued) { return queued.Get() == job; };
    if (job && std::none_of(m_queue.begin(), m_queue.end(), isJob))
        m_queue.push_back(ZelRef<ZelVisBeforeDrawData>::Share(job));
}

void ZelVisBeforeDrawDataManager::Run()
{
    // A job may queue others, and may end the last user of this object.
    const auto jobs = std::exchange(m_queue, {});
    for (const auto& job : jobs) job->Update();
}
