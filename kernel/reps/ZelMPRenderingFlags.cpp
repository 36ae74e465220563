#include "kernel/reps/ZelMPRenderingFlags.h"

int ZelMPRenderingFlags::checkStructure(int set, int entry)
{
    if (set < 1 || entry < 1 || entry > MaxEntries) return 0;
    if (size_t(set) > m_sets.size()) m_sets.resize(set, std::vector<Entry>(1));
    std::vector<Entry>& entries = m_sets[set - 1];
    if (size_t(entry) > entries.size()) entries.resize(entry);
    return 1;
}

void ZelMPRenderingFlags::AddFlagSet(int set, int count)
{
    if (count > 0 && checkStructure(set, 1)) checkStructure(set, int(m_sets[set - 1].size()) + count);
}

int ZelMPRenderingFlags::GetNbFlagSet(int set) const
{
    return set < 2 || size_t(set) > m_sets.size() ? 0 : int(m_sets[set - 1].size());
}

void ZelMPRenderingFlags::CleanFlags(int count)
{
    const size_t removed = count > 0 ? size_t(count) : 0;
    m_sets.resize(removed < m_sets.size() ? m_sets.size() - removed : 0);
}
