#include "kernel/frames/ZelFrameManager.h"

#include "kernel/frames/ZelERunGraphics.h"
#include "kernel/frames/ZelGWFrames.h"
#include "kernel/frames/ZelMTPassLauncher.h"
#include "kernel/frames/ZelPass.h"
#include "kernel/frames/ZelPassContainer.h"
#include "kernel/frames/ZelPassIterator.h"
#include "kernel/frames/ZelSchedulerTrace.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "platform/commands/ZelCleaner.h"
#include "platform/commands/ZelRecord.h"
#include "platform/framework/ZelShortMemory.h"
#include "platform/threads/ZelThreads.h"

// Keeps the windows of a turn to its end, and with them the scheduler that owns the manager.
class ZelFrameManager::Turn {
public:
    explicit Turn(ZelFrameManager& manager) : m_manager(manager), m_first(manager.m_heldWindows.size())
    {
        m_scheduler->AddRef();
    }
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;
    ~Turn()
    {
        while (m_manager.m_heldWindows.size() > m_first) {
            const ZelRef<ZelGraphicWindow> window = std::move(m_manager.m_heldWindows.back());
            m_manager.m_heldWindows.pop_back(); // before its end, which may call the manager
        }
        m_scheduler->Release();
    }

    void HoldWindows() // those that have frames now
    {
        for (int i = 0; i < m_manager.m_windowFrames.Count(); ++i)
            m_manager.m_heldWindows.push_back(ZelRef<ZelGraphicWindow>::Share(m_manager.m_windowFrames[i]->GetGW()));
    }
    size_t GetCount() const { return m_manager.m_heldWindows.size() - m_first; }
    ZelGraphicWindow* operator[](size_t i) const { return m_manager.m_heldWindows[m_first + i].Get(); }

private:
    ZelVisualizationScheduler* const m_scheduler = ZelVisualizationScheduler::GetInstance();
    ZelFrameManager& m_manager;
    const size_t m_first;
};

ZelFrameManager::ZelFrameManager() : m_runStrategy(new ZelERunGraphics) {}

ZelFrameManager::~ZelFrameManager()
{
    while (m_windowFrames.Count()) delete m_windowFrames.RemoveAt(0);
    ReleaseEventLoopCB();
}

// --- Requests ---

void ZelFrameManager::DrawRequest(ZelGraphicWindow* window)
{
    if (!window || window->IsDeprecated()) return;
    if (m_runningThread && m_runningThread != ZelThreads::GetCurrentThreadId()) {
        std::scoped_lock lock(m_lateRequestsLock);
        m_lateRequests.push_back(ZelRef<ZelGraphicWindow>::Share(window));
        return;
    }
    InitEventLoopCB();
    if (!ZelFailWhenMemoryIsShort(false, [&] { return QueueFrame(*window), true; })) return;
    if (!m_eventPending) SendEventInEventLoop(window);
}

void ZelFrameManager::QueueFrame(ZelGraphicWindow& window)
{
    const ZelPassContainerGeneral* tree = window.GetPassContainer();
    if (!tree) return;

    if (window.GetSlaveMode() && !window.GetVirtualWindow()) { // the master of a wall draws through its slaves
        for (int i = 0; ZelGraphicWindow* slave = window.GetSlaveWindow(i); ++i) DrawRequest(slave);
        return;
    }

    ZelGWFrames* frames = GetGWIteratorList(&window);
    if (!frames) {
        auto made = std::make_unique<ZelGWFrames>(&window);
        m_windowFrames.Append(made.get());
        frames = made.release();
    }
    if (frames->GetTheWaitingNewFrame() < 0) *frames += new ZelPassIterator(tree->GetSerialMembers());
}

ZelGWFrames* ZelFrameManager::GetGWIteratorList(ZelGraphicWindow* window) const
{
    for (int i = 0; i < m_windowFrames.Count(); ++i)
        if (m_windowFrames[i]->GetGW() == window) return m_windowFrames[i];
    return nullptr;
}

bool ZelFrameManager::IsFrameWaiting(ZelGraphicWindow* window) const
{
    if (!window || !m_eventPending) return false;
    if (GetGWIteratorList(window)) return true;
    for (int i = 0; ZelGraphicWindow* slave = window->GetSlaveWindow(i); ++i)
        if (GetGWIteratorList(slave)) return true;
    return false;
}

void ZelFrameManager::SetNewAlgoOnGW(ZelGraphicWindow* window)
{
    if (!window) return;
    window->UpdateAlgo();
    ReinitGWFrames(window);
    for (int i = 0; ZelGraphicWindow* slave = window->GetSlaveWindow(i); ++i) ReinitGWFrames(slave);
}

void ZelFrameManager::ReinitGWFrames(ZelGraphicWindow* window)
{
    ZelGWFrames* frames = GetGWIteratorList(window);
    const int waiting = frames ? frames->GetTheWaitingNewFrame() : -1;
    const ZelPassContainerGeneral* tree = window ? window->GetPassContainer() : nullptr;
    if (waiting < 0 || !tree) return;
    const std::unique_ptr<ZelPassIterator> old((*frames)[waiting]);
    *frames -= old.get();
    *frames += new ZelPassIterator(tree->GetSerialMembers());
}

void ZelFrameManager::ResetAndRedraw()
{
    if (m_runningThread) { // the pass that asks belongs to one of those frames
        m_resetAfterRun = true;
        return;
    }
    list<ZelGWFrames> dropped;
    std::swap(dropped, m_windowFrames);
    for (int i = 0; i < dropped.Count(); ++i) DrawRequest(dropped[i]->GetGW());
    for (int i = 0; i < dropped.Count(); ++i) delete dropped[i];
}

void ZelFrameManager::UnregisterGW(ZelGraphicWindow* window)
{
    ZelSchedulerTrace().Print("ZelFrameManager Unregistering GW %p\n", static_cast<void*>(window));
    ZelGWFrames* frames = GetGWIteratorList(window);
    if (!frames) return;
    m_windowFrames.Remove(frames);
    delete frames;
    m_eventPending = false;
}

// --- A turn ---

void ZelFrameManager::DoDrawJob()
{
    if (m_runningThread) return; // the turn that runs goes on with what is pending
    if (!m_windowFrames.Count()) {
        m_eventPending = false;
        return;
    }
    Turn turn(*this);
    if (!ZelFailWhenMemoryIsShort(false, [&] { return Run(turn), true; })) DropFrames();
    const zel::Transaction transaction; // what has ended meanwhile doesn't wait for the user's next one
}

void ZelFrameManager::DropFrames()
{
    m_runningThread = 0;
    m_eventPending = false;
    if (m_passLauncher) m_passLauncher->Reset();
    while (const int count = m_windowFrames.Count()) delete m_windowFrames.RemoveAt(count - 1);
    ZelVisualizationScheduler::GetInstance()->ManageCurrentDestroyedCache();
}

void ZelFrameManager::Run(Turn& turn)
{
    // The master of a wall has no frames: its animations and its settings go with those of its slaves.
    turn.HoldWindows();
    const size_t movedCount = turn.GetCount();
    for (size_t i = 0; i < movedCount; ++i) {
        ZelGraphicWindow* window = turn[i];
        const ZelGWFrames* const frames = GetGWIteratorList(window);
        if (!frames) continue; // an animation has ended its frames
        // A frame that has started shows no further step, which would only ask for the next one.
        if (frames->GetTheWaitingNewFrame() < 0) continue;
        ZelGraphicWindow* master = window->GetVirtualWindow();
        if (master && master->GetSlaveWindow(0) == window) master->StepAnimations();
        window->StepAnimations();
    }
    m_eventPending = false;

    // Only now is it known which passes are needed: the last step of a motion may bring some back.
    turn.HoldWindows(); // animations may have brought more of them
    for (size_t i = movedCount; i < turn.GetCount(); ++i) {
        ZelGraphicWindow* window = turn[i];
        window->UpdateMirroring(); // a new main viewpoint may bring or take away a pass
        ZelGraphicWindow* master = window->GetVirtualWindow();
        if (master && master->GetUpdatePassAlgoFlag()) SetNewAlgoOnGW(master);
        if (window->GetUpdatePassAlgoFlag()) SetNewAlgoOnGW(window);
        window->UncachePassContainer();
    }
    RunGraphics(turn);
}

void ZelFrameManager::RunGraphics(Turn& turn)
{
    if (!m_passLauncher) m_passLauncher = std::make_unique<ZelMTPassLauncher>();
    Trace();
    for (int i = 0; i < m_windowFrames.Count(); ++i)
        for (int j = 0; j < m_windowFrames[i]->GetNbFrames(); ++j) (*m_windowFrames[i])[j]->MarkPosition();

    // A recorded session and its replay show the same only when every turn ends all frames.
    const bool toTheEnd = ZelRecord::IsRecording();
    m_runningThread = ZelThreads::GetCurrentThreadId();
    list<ZelGraphicWindow> ended = m_runStrategy->RunGraphics(m_windowFrames, m_passLauncher.get());
    while (toTheEnd && m_windowFrames.Count()) {
        turn.HoldWindows();
        const list<ZelGraphicWindow> more = m_runStrategy->RunGraphics(m_windowFrames, m_passLauncher.get());
        for (int i = 0; i < more.Count(); ++i)
            if (ended.Locate(more[i]) < 0) ended.Append(more[i]);
    }
    m_runningThread = 0;

    list<ZelGraphicWindow> advanced = ended;
    for (int i = 0; i < m_windowFrames.Count(); ++i) {
        const ZelGWFrames& frames = *m_windowFrames[i];
        bool moved = false;
        for (int j = 0; j < frames.GetNbFrames(); ++j) moved |= frames[j]->HasMovedSinceMark();
        if (moved && advanced.Locate(frames.GetGW()) < 0) advanced.Append(frames.GetGW());
    }
    if (m_resetAfterRun.exchange(false)) ResetAndRedraw();
    for (const auto& window : std::exchange(m_lateRequests, {})) DrawRequest(window.Get());
    if (m_windowFrames.Count()) SendEventInEventLoop(m_windowFrames[0]->GetGW()); // for the next step

    SendEvents(ended, [](ZelGraphicWindow& window, bool) { window.GenerateSwapEvent(); });
    SendEvents(advanced, [](ZelGraphicWindow& window, bool first) { window.GenerateUpdateEvent(first); });
}

void ZelFrameManager::SendEvents(const list<ZelGraphicWindow>& windows, void (*send)(ZelGraphicWindow&, bool))
{
    // The parts of a wall answer together, once, through their master.
    std::vector<ZelRef<ZelGraphicWindow>> walls;
    bool first = true;
    for (int i = 0; i < windows.Count(); ++i) {
        if (!windows[i]->GetSlaveMode()) {
            send(*windows[i], std::exchange(first, false));
            continue;
        }
        ZelGraphicWindow* master = windows[i]->GetVirtualWindow();
        bool known = !master;
        for (const auto& wall : walls) known |= wall.Get() == master;
        if (!known) walls.push_back(ZelRef<ZelGraphicWindow>::Share(master));
    }
    for (const auto& wall : walls) send(*wall, std::exchange(first, false));
}

void ZelFrameManager::Trace() const
{
    if (!ZelSchedulerTrace().IsActive()) return;
    for (int i = 0; i < m_windowFrames.Count(); ++i) {
        const ZelGWFrames& frames = *m_windowFrames[i];
        ZelSchedulerTrace().Print("GW %p has %d frames :\n", static_cast<void*>(frames.GetGW()), frames.GetNbFrames());
        for (int j = 0; j < frames.GetNbFrames(); ++j) {
            const ZelPass* pass = frames[j]->CurrentItem();
            const ZelString description = pass ? pass->GetDescription() : "?";
            ZelSchedulerTrace().Print("\tIterator %p --> %s %p\n", static_cast<void*>(frames[j]),
                                      static_cast<const char*>(description), static_cast<const void*>(pass));
        }
    }
}
