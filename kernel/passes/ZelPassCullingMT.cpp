#include "kernel/passes/ZelPassCullingMT.h"

#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelThreadPool.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelRepRenderDrawMgt.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <chrono>

namespace {
ZelThreadPool& GetCullingThreads()
{
    constexpr int maximum = 30;
    static ZelThreadPool* const pool = new ZelThreadPool(maximum, 0); // for all supports, up to the end of the process
    return *pool;
}

// The number of a shared walk, to its end. 0: none was free.
struct WalkNumber {
    explicit WalkNumber(bool wanted) : id(wanted ? ZelRepRenderDrawMgt::PushDraw() : 0) {}
    ~WalkNumber() { ZelRepRenderDrawMgt::PopDraw(id); }
    WalkNumber(const WalkNumber&) = delete;
    WalkNumber& operator=(const WalkNumber&) = delete;
    const unsigned int id;
};

// Threads at work on shares of a walk. Nobody goes on before they have ended.
class Helpers {
public:
    explicit Helpers(size_t maximum) { m_threads.reserve(maximum); }
    ~Helpers()
    {
        for (ZelPooledThread* thread : m_threads) {
            thread->WaitForEndOfTask();
            GetCullingThreads().ReleaseThread(thread);
        }
    }
    Helpers(const Helpers&) = delete;
    Helpers& operator=(const Helpers&) = delete;
    void Start(ZelThreadBehaviour* share)
    {
        ZelPooledThread* const thread = GetCullingThreads().GetThread(share);
        if (!thread) return;
        m_threads.push_back(thread);
        thread->Start();
    }

private:
    std::vector<ZelPooledThread*> m_threads;
};

// Milliseconds, or below 0 when memory was short.
float Measure(ZelSupport& support, ZelCullingRender& render, list<ZelViewpoint>& viewpoints)
{
    return ZelFailWhenMemoryIsShort(-1.f, [&] {
        const auto start = std::chrono::steady_clock::now();
        support.DrawWithRender(render, viewpoints);
        return std::chrono::duration<float, std::milli>(std::chrono::steady_clock::now() - start).count();
    });
}

// The share of one thread. It walks frozen copies of the viewpoints.
class ZelMTCullingBehaviour : public ZelThreadBehaviour {
    ZEL_CLASS(ZelMTCullingBehaviour, ZelThreadBehaviour)
    ZelMTCullingBehaviour(ZelSupport& support, const list<ZelViewpoint>& viewpoints,
                          std::unique_ptr<ZelCullingRender> render)
        : m_support(support), m_render(std::move(render))
    {
        m_ownedCopies.reserve(size_t(viewpoints.Count()));
        for (int i = 0; i < viewpoints.Count(); ++i) {
            ZelViewpoint* copy = nullptr;
            viewpoints[i]->Clone(&copy);
            m_ownedCopies.push_back(ZelRef<ZelViewpoint>::Take(copy));
            copy->SetDisplayListPool(viewpoints[i]->GetDisplayListPool());
            m_copies.Append(copy);
        }
    }
    void Execute() override { m_time = Measure(m_support, *m_render, m_copies); }
    float GetTime() const { return m_time; }
    void GiveDisplayListsTo(const list<ZelViewpoint>& viewpoints)
    {
        for (int i = 0; i < m_copies.Count(); ++i) m_copies[i]->GiveFilledDisplayLists(*viewpoints[i]);
    }

private:
    ZelSupport& m_support;
    const std::unique_ptr<ZelCullingRender> m_render;
    std::vector<ZelRef<ZelViewpoint>> m_ownedCopies;
    list<ZelViewpoint> m_copies; // the same
    float m_time = 0;
};
}

ZelPassCullingMT::ZelPassCullingMT(ZelSupport* support, const char* name)
    : ZelPassCulling(support, name), m_threadCount(support ? support->GetMultiThreadCullingMode() : 0)
{
}

void ZelPassCullingMT::Execute(ZelFrameData* frame)
{
    const WalkNumber walk(m_support && frame && m_threadCount > 1 && !HasSprites());
    if (walk.id == 0) return ZelPassCulling::Execute(frame);

    list<ZelViewpoint> shared, others;
    const list<ZelViewpoint>& all = frame->GetMainViewpointList();
    for (int i = 0; i < all.Count() && all[i]; ++i) {
        list<ZelViewpoint>& target = all[i]->Is3D() ? shared : others;
        if (!all[i]->IsEmpty() && target.Locate(all[i]) < 0) target.Append(all[i]);
    }
    // The threads must find the bounds of what they share.
    for (int i = 0; i < shared.Count(); ++i)
        static_cast<Zel3DViewpoint*>(shared[i])->SetNearFar(m_support->GetWidth(), m_support->GetHeight(),
                                                            m_support->GetPixelDensity());
    const auto makeRender = [&](int thread) {
        std::unique_ptr<ZelCullingRender> render = CreateRender(*frame);
        if (render) {
            render->SetMultiThreadMode(m_threadCount);
            render->GetSharedWalk() = {int(walk.id), ZelRepRenderDrawMgt::IsUsedOddTimes(walk.id), thread};
        }
        return render;
    };

    // This thread has the first share, and walks the viewpoints themselves. Whatever nobody else takes falls to it, so
    // that it doesn't matter how many threads there are to help.
    std::vector<ZelRef<ZelMTCullingBehaviour>> shares;
    for (int thread = 1; thread < m_threadCount && shared.Count() > 0; ++thread)
        if (auto render = makeRender(thread))
            shares.push_back(
                ZelRef<ZelMTCullingBehaviour>::Take(new ZelMTCullingBehaviour(*m_support, shared, std::move(render))));
    std::vector<float> times(1);
    {
        Helpers helpers(shares.size());
        for (const auto& share : shares) helpers.Start(share.Get());
        if (const auto render = makeRender(0)) times[0] = Measure(*m_support, *render, shared);
        if (const std::unique_ptr<ZelCullingRender> render = CreateRender(*frame))
            m_support->DrawWithRender(*render, others);
    }
    for (const auto& share : shares) {
        share->GiveDisplayListsTo(shared);
        times.push_back(share->GetTime());
    }
    if (*std::min_element(times.begin(), times.end()) < 0) throw std::bad_alloc(); // parts of the scene are missing
    m_support->SetCullingTimes(std::move(times));
}
