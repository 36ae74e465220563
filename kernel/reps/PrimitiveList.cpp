#include "kernel/reps/PrimitiveList.h"

#include "kernel/primitives/ZelGraphicPrimitive.h"

#include <algorithm>

using namespace zel;

PrimitiveList::~PrimitiveList()
{
    // In place: a rep must end even when there is no memory left.
    std::ranges::sort(m_entries, {}, &Entry::gp);
    for (size_t i = 0; i < m_entries.size(); ++i)
        if (i == 0 || m_entries[i].gp != m_entries[i - 1].gp) ZelGraphicPrimitive::Destroy(m_entries[i].gp);
}

std::vector<PrimitiveList::Entry>::iterator PrimitiveList::FindLast(const ZelGraphicPrimitive* gp)
{
    const auto found =
        std::find_if(m_entries.rbegin(), m_entries.rend(), [gp](const Entry& entry) { return entry.gp == gp; });
    return found == m_entries.rend() ? m_entries.end() : std::prev(found.base());
}

void PrimitiveList::Add(ZelGraphicPrimitive* gp, const ZelGraphicAttributeSet& set)
{
    if (gp) m_entries.push_back({gp, std::make_unique<ZelGraphicAttributeSet>(set)});
}

void PrimitiveList::Remove(const ZelGraphicPrimitive* gp)
{
    if (const auto entry = FindLast(gp); entry != m_entries.end()) m_entries.erase(entry);
}

void PrimitiveList::Replace(const ZelGraphicPrimitive* former, ZelGraphicPrimitive* gp,
                            const ZelGraphicAttributeSet* set)
{
    const auto entry = FindLast(former);
    if (!gp || entry == m_entries.end()) return;
    entry->gp = gp;
    if (set) entry->attributes = std::make_unique<ZelGraphicAttributeSet>(*set);
}

void PrimitiveList::Reserve(int count)
{
    const size_t wanted = m_entries.size() + size_t(std::max(count, 0));
    // At least twice the room: callers ask for one more each time.
    if (wanted > m_entries.capacity()) m_entries.reserve(std::max(wanted, 2 * m_entries.capacity()));
}

ZelGraphicPrimitive* PrimitiveList::Get(int index) const
{
    return index >= 0 && index < GetCount() ? m_entries[size_t(index)].gp : nullptr;
}

ZelGraphicAttributeSet* PrimitiveList::GetAttributes(int index) const
{
    static ZelGraphicAttributeSet none;
    if (m_entries.empty()) return &none;
    return m_entries[index >= 0 && index < GetCount() ? size_t(index) : 0].attributes.get();
}
