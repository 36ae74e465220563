#pragma once

#include "platform/framework/ZelRef.h"

#include <vector>

class ZelVisBeforeDrawData;

// The jobs to run before the next frame, for the whole process. It exists while somebody uses it: whoever may queue
// jobs calls AddRef when it is made and Release when it ends. For the thread that edits the scene and prepares frames.
class ZelVisBeforeDrawDataManager {
public:
    static void AddRef();
    static void Release();
    static ZelVisBeforeDrawDataManager* GetManager() { return _theOne; } // null while nobody uses it

    void AddData(ZelVisBeforeDrawData* job); // once, however often it is given
    void Run();                              // jobs queued meanwhile wait for the next run

private:
    ZelVisBeforeDrawDataManager() = default;
    ~ZelVisBeforeDrawDataManager();
    static ZelVisBeforeDrawDataManager* _theOne;
    static int _nRef;
    std::vector<ZelRef<ZelVisBeforeDrawData>> m_queue;
};
