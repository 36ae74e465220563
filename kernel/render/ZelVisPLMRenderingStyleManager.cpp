#include "kernel/render/ZelVisPLMRenderingStyleManager.h"

#include "platform/threads/ZelMutex.h"

#include <mutex>
#include <utility>

namespace {
constinit ZelMutex s_lock; // guards the next two
ZelVisPLMRenderingStyleManager* s_instance = nullptr;
int s_users = 0;
}

ZelVisPLMRenderingStyleManager* ZelVisPLMRenderingStyleManager::GetManager()
{
    const std::scoped_lock lock(s_lock);
    if (!s_instance) s_instance = new ZelVisPLMRenderingStyleManager;
    ++s_users;
    return s_instance;
}

void ZelVisPLMRenderingStyleManager::Destroy()
{
    const std::scoped_lock lock(s_lock);
    if (s_instance && --s_users == 0) delete std::exchange(s_instance, nullptr);
}

void ZelVisPLMRenderingStyleManager::SetRenderingStyles(unsigned int set, ZelVisPLMRenderingStyleData* styles,
                                                        unsigned int count)
{
    if (set >= SetCount) return;
    m_sets[set].styles.reset(styles);
    m_sets[set].count = styles ? count : 0;
}

void ZelVisPLMRenderingStyleManager::ResetRenderingStyles(unsigned int set) { SetRenderingStyles(set, nullptr, 0); }

void ZelVisPLMRenderingStyleManager::ModifyRenderingStyle(unsigned int set, unsigned int id,
                                                          const ZelVisPLMRenderingStyleData& style)
{
    if (ZelVisPLMRenderingStyleData* const old = GetRenderingStyle(set, id)) *old = style;
}

ZelVisPLMRenderingStyleData* ZelVisPLMRenderingStyleManager::GetRenderingStyle(unsigned int set, unsigned int id) const
{
    return set < SetCount && id < m_sets[set].count ? &m_sets[set].styles[id] : nullptr;
}
