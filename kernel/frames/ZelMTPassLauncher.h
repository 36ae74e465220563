#pragma once

#include "kernel/frames/ZelPassLauncher.h"
#include "platform/threads/ZelWaitingPoint.h"

#include <memory>

class ZelThreadPool;

// The frame manager's launcher. What is destroyed from the start of a frame on is kept until that frame has ended.
//
// Passes run on the calling thread, unless "ZelVisuNoThread" is "0" in the environment. Then those of all frames run
// at the same time as far as the resources that they lock allow it, on "ZelVisuNbThread" threads (one a processor), and
// waiting frames may start beside the others. Whoever draws stays on the calling thread, which is the one of the event
// loop, unless "ZelVisuAnyThreadForOGL" is set. "ZelVisuThreadsStackSize" is in bytes.
class ZelMTPassLauncher : public ZelPassLauncher {
public:
    ZelMTPassLauncher();
    ~ZelMTPassLauncher() override;
    void Run() override; // returns when all the passes of the step have ended

protected:
    void PromotePassIterator(ZelPassIterator* frame) override;

private:
    class Task;
    using Tasks = std::vector<std::unique_ptr<Task>>;

    void RunOnThreads();
    void AddTasks(ZelPassIterator& frame, Tasks& tasks);
    bool StartTasks(Tasks& tasks);
    bool StartWaitingFrame(Tasks& tasks);

    std::unique_ptr<ZelThreadPool> m_threads; // null: only the calling one
    bool m_drawsAnywhere = false;
    ZelWaitingPoint m_taskEnded;
};
