#include "kernel/frames/ZelPassCullingMT.h"

#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelThreadPool.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelRepRenderDrawMgt.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <chrono>

namespace {
ZelThreadPool& GetCullingThreads()
{
    constexpr int maximum = 30;
    static ZelThreadPool* const pool = new ZelThreadPool(maximum, 0); // for all supports, up to the end of the process
    return *pool;
}

float Measure(ZelSupport& support, ZelCullingRender& render, list<ZelViewpoint>& viewpoints) // milliseconds
{
    const auto start = std::chrono::steady_clock::now();
    support.DrawWithRender(render, viewpoints);
    return std::chrono::duration<float, std::milli>(std::chrono::steady_clock::now() - start).count();
}

// The share of one thread. It walks frozen copies of the viewpoints.
class ZelMTCullingBehaviour : public ZelThreadBehaviour {
    ZEL_CLASS(ZelMTCullingBehaviour, ZelThreadBehaviour)
    ZelMTCullingBehaviour(ZelSupport& support, const list<ZelViewpoint>& viewpoints,
                          std::unique_ptr<ZelCullingRender> render)
        : m_support(support), m_render(std::move(render))
    {
        for (int i = 0; i < viewpoints.Count(); ++i) {
            ZelViewpoint* copy = nullptr;
            viewpoints[i]->Clone(&copy);
            copy->SetDisplayListPool(viewpoints[i]->GetDisplayListPool());
            m_copies.Append(copy);
        }
    }
    ~ZelMTCullingBehaviour() override
    {
        for (int i = 0; i < m_copies.Count(); ++i) m_copies[i]->Release();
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
    list<ZelViewpoint> m_copies; // with a reference each
    float m_time = 0;
};
}

ZelPassCullingMT::ZelPassCullingMT(ZelSupport* support, const char* name)
    : ZelPassCulling(support, name), m_threadCount(support ? support->GetMultiThreadCullingMode() : 0)
{
}

void ZelPassCullingMT::Execute(ZelFrameData* frame)
{
    const unsigned int id = m_support && frame && m_threadCount > 1 ? ZelRepRenderDrawMgt::PushDraw() : 0;
    if (id == 0) return ZelPassCulling::Execute(frame);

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
            render->GetSharedWalk() = {int(id), ZelRepRenderDrawMgt::IsUsedOddTimes(id), thread};
        }
        return render;
    };

    // This thread has the first share, and walks the viewpoints themselves. Whatever nobody else takes falls to it, so
    // that it doesn't matter how many threads there are to help.
    std::vector<ZelRef<ZelMTCullingBehaviour>> shares;
    std::vector<ZelPooledThread*> threads;
    for (int thread = 1; thread < m_threadCount && shared.Count() > 0; ++thread)
        if (auto render = makeRender(thread))
            shares.push_back(
                ZelRef<ZelMTCullingBehaviour>::Take(new ZelMTCullingBehaviour(*m_support, shared, std::move(render))));
    for (const auto& share : shares)
        if (ZelPooledThread* thread = GetCullingThreads().GetThread(share.Get())) {
            threads.push_back(thread);
            thread->Start();
        }
    std::vector<float> times(1);
    if (const auto render = makeRender(0)) times[0] = Measure(*m_support, *render, shared);
    if (const std::unique_ptr<ZelCullingRender> render = CreateRender(*frame))
        m_support->DrawWithRender(*render, others);

    for (ZelPooledThread* thread : threads) {
        thread->WaitForEndOfTask();
        GetCullingThreads().ReleaseThread(thread);
    }
    for (const auto& share : shares) {
        share->GiveDisplayListsTo(shared);
        times.push_back(share->GetTime());
    }
    m_support->SetCullingTimes(std::move(times));
    ZelRepRenderDrawMgt::PopDraw(id);
}
