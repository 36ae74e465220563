#include "kernel/frames/ZelPass.h"

#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelPassContainer.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/supports/ZelSupport.h"
#include "platform/framework/ZelShortMemory.h"
#include "platform/framework/ZelTrace.h"

#include <vector>

using namespace zel;

namespace {
ZelTrace& ResourcesTrace()
{
    static ZelTrace trace("VisuResources", "Visualization Scheduler Resources");
    return trace;
}

const char* ShareText(const ZelVisualizationResource& resource)
{
    return resource.shareMode == ZelVisualizationResource::NoShare ? "NO_SHARE" : "SHARE_IN_FRAME";
}

bool IsGroup(const ZelPass& pass) { return pass.IsAKindOf(ZelPassContainer::MetaObject()); }

// The first ones of a list.
void Unlock(const ZelPass& pass, const ZelListValZelVisualizationResource& resources, int count)
{
    ZelVizResourcePool& pool = ZelVisualizationScheduler::GetInstance()->GetResourcePool();
    const char* const text =
        IsGroup(pass) ? "ZelPassCont(%s)::UnlockResources  %d %p\n" : "ZelPass(%s)::UnlockResources %d %p\n";
    for (int i = 1; i <= count; ++i) {
        pool.TryUnlockResource(resources[i]);
        ResourcesTrace().Print(text, pass.GetName(), resources[i].kind, resources[i].object);
    }
}
}

ZelPass::ZelPass(ZelSupport* support, const char* name)
    : m_support(support), m_nameText(name), m_name(name ? static_cast<const char*>(m_nameText) : nullptr),
      m_duration(name)
{
}

ZelPass::~ZelPass() = default;

void ZelPass::PreRun()
{
    if (m_support) m_support->LockUpdatePassAlgoFlag();
}

void ZelPass::PostRun()
{
    if (m_support) m_support->UnlockUpdatePassAlgoFlag();
}

void ZelPass::Run(ZelFrameData* frame)
{
    const ShortMemoryWatch watch;
    ZelFailWhenMemoryIsShort(false, [&] {
        PreExecute(frame);
        if (!frame || !frame->IsDropped()) Execute(frame);
        PostExecute(frame);
        return true;
    });
    if (frame && watch.HasSeenAny()) frame->Drop();
}

void ZelPass::RunAsItem(ZelFrameData* frame)
{
    const list<ZelPass> named = GetSubPasses();
    std::vector<ZelRef<ZelPass>> passes; // one may take others out of its group
    for (int i = 0; named[i]; ++i) passes.push_back(ZelRef<ZelPass>::Share(named[i]));
    for (const auto& pass : passes) {
        pass->PreRun();
        pass->Run(frame);
        pass->PostRun();
    }
}

ZelString ZelPass::GetDescription() const { return m_name; }

void ZelPass::ComputeIDs(int* counter)
{
    if (counter) m_id = ++*counter;
}

list<ZelPass> ZelPass::GetSubPasses()
{
    list<ZelPass> itself;
    itself.Append(this);
    return itself;
}

// --- Times: of each frame in its data, since frames share the passes, and of the last run in the pass ---

ZelVizTimerInteraction& ZelPass::GetTimer(ZelFrameData* frame)
{
    ZelVizTimerInteraction* timer = &m_timer;
    if (frame) frame->GetTimer(&timer, m_id);
    return *timer;
}

void ZelPass::PreExecute(ZelFrameData* frame)
{
    if (m_timeResponsible) m_timeResponsible->OneOfYourPassIsBeginning(frame); // brackets open from the outside
    GetTimer(frame).StartInteraction(m_name);
}

void ZelPass::PostExecute(ZelFrameData* frame)
{
    if (m_timeResponsible) m_timeResponsible->OneOfYourPassIsEnding(frame);
    unsigned long cpu, elapsed;
    GetTimer(frame).StopInteraction(cpu, elapsed);
    ZelVizDuration duration(m_name);
    duration.cpu = unsigned(cpu);
    duration.elapsed = unsigned(elapsed);
    if (frame) frame->SetVizDuration(duration, m_id);
    m_duration = duration;
}

void ZelPass::ComputeDurationTree(ZelVizDuration& tree, ZelFrameData* frame)
{
    if (frame) {
        frame->GetVizDuration(tree, m_id);
        return;
    }
    tree = m_duration;
}

// --- Resources ---

void ZelPass::UseGraphicsPipe()
{
    const void* display = m_support ? m_support->GetDisplay() : nullptr;
    if (!display || display == reinterpret_cast<void*>(-1)) return;
    m_resourcesToLock.Append({ZelVisualizationResource::GraphicsPipe, display});
    m_resourcesToUnlock.Append({ZelVisualizationResource::GraphicsPipe, display});
}

void ZelPass::LockSupport()
{
    if (m_support)
        m_resourcesToLock.Append(
            {ZelVisualizationResource::Support, m_support, ZelVisualizationResource::ShareInFrame});
}

void ZelPass::UnlockSupport()
{
    if (m_support) m_resourcesToUnlock.Append({ZelVisualizationResource::Support, m_support});
}

int ZelPass::TryLockResources(void* frameID)
{
    ZelVizResourcePool& pool = ZelVisualizationScheduler::GetInstance()->GetResourcePool();
    const ZelListValZelVisualizationResource resources = GetPassResourcesToLock();
    const bool isGroup = IsGroup(*this);
    for (int i = 1; i <= resources.Size(); ++i) {
        const ZelVisualizationResource& resource = resources[i];
        const int locked = pool.TryLockResource(resource, frameID);
        const char* const result = !locked ? "Failed" : isGroup ? "Succeed " : "Succeed"; // groups have two blanks
        ResourcesTrace().Print("%s(%s)::TryLockResources %s %d %p frameID=%p %s\n", isGroup ? "ZelPassCont" : "ZelPass",
                               m_name, result, resource.kind, resource.object, frameID, ShareText(resource));
        if (locked) continue;
        Unlock(*this, resources, i - 1);
        return 0;
    }
    return 1;
}

void ZelPass::UnlockResources()
{
    const ZelListValZelVisualizationResource resources = GetPassResourcesToUnlock();
    Unlock(*this, resources, resources.Size());
}
