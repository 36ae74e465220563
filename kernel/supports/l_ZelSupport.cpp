#include "kernel/supports/l_ZelSupport.h"

#include "kernel/supports/ZelSupport.h"
#include "kernel/supports/ZelUpdateWatcher.h"
#include "platform/framework/ZelEnvironment.h"

#include <atomic>

namespace {
std::atomic<unsigned int> s_dynamicStates; // of all supports; read by passes on their own threads
}

l_ZelSupport::l_ZelSupport(ZelSupport& support) : m_support(support)
{
    if (ZelGetEnv("VISU_DEBUG_SPRITES")) AddDebugMode(ZelDebugSprites);
}

l_ZelSupport::l_ZelSupport(ZelSupport& support, const l_ZelSupport& source)
    : ZelEventSubscriber(), m_support(support), m_quality(source.m_quality)
{
}

l_ZelSupport::~l_ZelSupport()
{
    StopManipulation();
    StopViewpointManipulation();
    if (m_animations > 0) --s_dynamicStates;
}

void l_ZelSupport::Start(bool& state)
{
    if (!state) ++s_dynamicStates;
    state = true;
}

void l_ZelSupport::Stop(bool& state)
{
    if (state) --s_dynamicStates;
    state = false;
}

void l_ZelSupport::StartViewpointAnimation()
{
    if (m_animations++ == 0) ++s_dynamicStates;
}

void l_ZelSupport::StopViewpointAnimation()
{
    if (m_animations > 0 && --m_animations == 0) --s_dynamicStates;
}

unsigned int l_ZelSupport::IsDynamicMode() { return s_dynamicStates; }

void l_ZelSupport::UseUpdateWatcher(unsigned char use)
{
    if (use == 1) {
        if (!m_support.GetMain3DViewpoint()) return;
        if (!m_watcher) m_watcher = ZelRef<ZelUpdateWatcher>::Take(new ZelUpdateWatcher(m_support.GetViewpoints()));
        ++m_watcherUses;
    } else if (m_watcherUses > 0 && --m_watcherUses == 0) {
        m_watcher = {};
    }
}

void l_ZelSupport::FollowMainViewpoint()
{
    Zel3DViewpoint* const viewpoint = m_support.GetMain3DViewpoint();
    if (m_watcher && viewpoint && !m_watcher->Watches(*viewpoint))
        m_watcher = ZelRef<ZelUpdateWatcher>::Take(new ZelUpdateWatcher(m_support.GetViewpoints()));
}

void l_ZelSupport::SetUpToDateFlag(unsigned int algorithm)
{
    if (m_watcher) m_watcher->SetUpToDateFlag(algorithm);
}

unsigned int l_ZelSupport::GetUpToDateFlag(unsigned int algorithm) const
{
    return m_watcher ? m_watcher->GetUpToDateFlag(algorithm) : 0;
}

void l_ZelSupport::AddDebugMode(l_ZelSupportDebugMode mode)
{
    if (!GetDebugModeFlag(mode)) m_debugModes.Append(mode);
}
