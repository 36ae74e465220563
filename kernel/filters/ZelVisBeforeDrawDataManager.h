#pragma once

#include "platform/framework/ZelRef.h"

#include <mutex>
#include <vector>

class ZelVisBeforeDrawData;

// The jobs to run before the next frame, for the whole process. It exists while somebody uses it: whoever may queue
// jobs calls AddRef when it is made and Release when it ends. Scenes that are read on threads do so, too.
class ZelVisBeforeDrawDataManager {
public:
    static void AddRef();
    static void Release();
    static ZelVisBeforeDrawDataManager* GetManager(); // null while nobody uses it

    void AddData(ZelVisBeforeDrawData* job); // once, however often it is given
    void Run();                              // jobs queued meanwhile wait for the next run

private:
    using Queue = std::vector<ZelRef<ZelVisBeforeDrawData>>;
    ZelVisBeforeDrawDataManager() = default;
    static ZelVisBeforeDrawDataManager& GetOnly();
    Queue TakeQueue();

    std::mutex m_mutex; // guards the rest
    int m_users = 0;
    Queue m_queue;
};
