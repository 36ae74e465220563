#include "kernel/frames/ZelMTPassLauncher.h"

#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelPass.h"
#include "kernel/frames/ZelPassIterator.h"
#include "kernel/frames/ZelSchedulerTrace.h"
#include "kernel/frames/ZelThreadPool.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <cstdlib>

namespace {
int ReadNumber(const char* variable, int otherwise)
{
    const char* text = ZelGetEnv(variable);
    return text ? std::atoi(text) : otherwise;
}

bool Draws(ZelPass& pass)
{
    const ZelListValZelVisualizationResource resources = pass.GetPassResourcesToLock();
    for (int i = 1; i <= resources.Size(); ++i)
        if (resources[i].kind == ZelVisualizationResource::GraphicsPipe) return true;
    return false;
}

// Runs one pass and gives back what it locked.
class ZelPassThreadBehaviour : public ZelThreadBehaviour {
    ZEL_CLASS(ZelPassThreadBehaviour, ZelThreadBehaviour)
    ZelPassThreadBehaviour(ZelPass& pass, ZelFrameData* frame, ZelWaitingPoint& ended)
        : m_pass(pass), m_frame(frame), m_ended(ended)
    {
    }
    void Execute() override
    {
        m_pass.Run(m_frame);
        // What stays locked for want of memory is free again after the next pass that waits for it: that runs alone.
        ZelFailWhenMemoryIsShort(0, [this] { return m_pass.UnlockResources(), 0; });
        hasEnded = true;
        m_ended.Broadcast();
    }
    std::atomic<bool> hasEnded{false};

private:
    ZelPass& m_pass;
    ZelFrameData* const m_frame;
    ZelWaitingPoint& m_ended;
};
}

// A pass of this step.
class ZelMTPassLauncher::Task {
public:
    Task(ZelPass& pass, ZelPassIterator& frame, ZelThreadPool& threads, ZelWaitingPoint& ended)
        : staysHere(Draws(pass)), m_pass(ZelRef<ZelPass>::Share(&pass)), m_threads(threads),
          m_frameID(reinterpret_cast<void*>(intptr_t(frame.GetFrameData()->GetFrameID()))),
          m_work(ZelRef<ZelPassThreadBehaviour>::Take(new ZelPassThreadBehaviour(pass, frame.GetFrameData(), ended)))
    {
    }
    Task(const Task&) = delete;
    Task& operator=(const Task&) = delete;
    ~Task()
    {
        if (state == Running) Finish(); // an error ends the step early
        if (state == Ended) m_pass->PostRun();
    }

    enum { Waiting, Running, Ended } state = Waiting;
    const bool staysHere; // on the thread of the event loop

    ZelThreadBehaviour* GetWork() const { return m_work.Get(); }
    bool TryLock() { return m_pass->TryLockResources(m_frameID); }
    void Run(ZelPooledThread* thread) // null: here
    {
        ZelSchedulerTrace().Print("MTPL Running Pass %s %p\n", m_pass->GetName(), static_cast<void*>(m_pass.Get()));
        m_pass->PreRun();
        state = Running;
        m_thread = thread;
        thread ? thread->Start() : m_work->Execute();
    }
    void FinishIfDone()
    {
        if (state == Running && m_work->hasEnded) Finish();
    }

private:
    void Finish()
    {
        if (m_thread) {
            m_thread->WaitForEndOfTask();
            m_threads.ReleaseThread(m_thread);
        }
        state = Ended;
    }

    const ZelRef<ZelPass> m_pass; // another one may take it out of its group
    ZelThreadPool& m_threads;
    void* const m_frameID;
    const ZelRef<ZelPassThreadBehaviour> m_work;
    ZelPooledThread* m_thread = nullptr;
};

ZelMTPassLauncher::ZelMTPassLauncher() : ZelPassLauncher("MTPLMono")
{
    if (ReadNumber("ZelVisuNoThread", 1) != 0) return;
    constexpr int maximum = 64;
    const bool several = ZelVisualizationScheduler::GetInstance()->multiProcessingMode;
    const int count = several ? ReadNumber("ZelVisuNbThread", ZelThreads::GetProcessorsNumber()) : 1;
    const int stackSize = std::max(ReadNumber("ZelVisuThreadsStackSize", 0), 0);
    m_threads = std::make_unique<ZelThreadPool>(std::clamp(count, 1, maximum), unsigned(stackSize));
    m_drawsAnywhere = ZelGetEnv("ZelVisuAnyThreadForOGL") != nullptr;
}

ZelMTPassLauncher::~ZelMTPassLauncher() = default;

void ZelMTPassLauncher::PromotePassIterator(ZelPassIterator* frame)
{
    if (!frame) return;
    ZelPassLauncher::PromotePassIterator(frame);
    ZelVisualizationScheduler::GetInstance()->ManageCurrentDestroyedCache();
}

void ZelMTPassLauncher::Run() { m_threads ? RunOnThreads() : ZelPassLauncher::Run(); }

// --- Several threads ---

void ZelMTPassLauncher::AddTasks(ZelPassIterator& frame, Tasks& tasks)
{
    ZelPass* item = frame.CurrentItem();
    const list<ZelPass> passes = item ? item->GetSubPasses() : list<ZelPass>();
    for (int i = 0; passes[i]; ++i) tasks.push_back(std::make_unique<Task>(*passes[i], frame, *m_threads, m_taskEnded));
}

void ZelMTPassLauncher::RunOnThreads()
{
    Tasks tasks;
    for (ZelPassIterator* frame : m_frames) AddTasks(*frame, tasks);
    for (;;) {
        m_taskEnded.Reset(); // before the look at who has ended
        for (const auto& task : tasks) task->FinishIfDone();
        if (StartTasks(tasks) || StartWaitingFrame(tasks)) continue;

        const auto isIn = [](auto state) { return [state](const auto& task) { return task->state == state; }; };
        if (std::any_of(tasks.begin(), tasks.end(), isIn(Task::Running))) {
            m_taskEnded.Wait();
            continue;
        }
        // Somebody keeps a resource beyond his item. Nobody runs who could be disturbed.
        const auto left = std::find_if(tasks.begin(), tasks.end(), isIn(Task::Waiting));
        if (left == tasks.end()) break;
        (*left)->Run(nullptr);
    }
    for (ZelPassIterator* frame : m_frames) frame->Next();
}

// Those for other threads first, so that they run beside the one that is run here.
bool ZelMTPassLauncher::StartTasks(Tasks& tasks)
{
    bool any = false;
    for (const auto& task : tasks) {
        if (task->state != Task::Waiting || (task->staysHere && !m_drawsAnywhere)) continue;
        if (m_threads->GetNbRemainingThreads() <= 0) break;
        if (!task->TryLock()) continue;
        task->Run(m_threads->GetThread(task->GetWork())); // here when the system has no thread for us
        any = true;
    }
    for (const auto& task : tasks) {
        if (task->state != Task::Waiting || !task->staysHere || m_drawsAnywhere || !task->TryLock()) continue;
        task->Run(nullptr);
        return true;
    }
    return any;
}

bool ZelMTPassLauncher::StartWaitingFrame(Tasks& tasks)
{
    ZelPassIterator* frame = FindOldestWaiting();
    if (!frame) return false;
    PromotePassIterator(frame);
    AddTasks(*frame, tasks);
    return true;
}
