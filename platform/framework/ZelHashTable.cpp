#include "platform/framework/ZelHashTable.h"

#include <cstdint>

using namespace zel;

void HashSlots::Place(const Slot& slot)
{
    size_t i = Start(slot.hash);
    while (m_slots[i].entry) i = (i + 1) & (m_slots.size() - 1);
    m_slots[i] = slot;
}

void HashSlots::Add(void* entry, unsigned int hash)
{
    if (2 * (m_count + 1) > m_slots.size()) {
        std::vector<Slot> old(m_slots.empty() ? 16 : 2 * m_slots.size());
        old.swap(m_slots);
        for (const Slot& slot : old)
            if (slot.entry) Place(slot);
    }
    Place({entry, hash});
    ++m_count;
}

void HashSlots::Clear()
{
    m_slots.clear();
    m_count = 0;
}

unsigned int ZelHashTable::HashOf(const void* entry) const
{
    if (m_hash) return m_hash(entry);
    auto address = reinterpret_cast<uintptr_t>(entry);
    return unsigned(address >> 4 ^ address >> 32);
}

void* ZelHashTable::Locate(const void* entry) const
{
    if (!entry) return nullptr;
    return m_slots.Find(HashOf(entry), [&](const void* stored) {
        return stored == entry || (m_compare && m_compare(stored, entry) == 0);
    });
}

int ZelHashTable::Insert(void* entry)
{
    if (!entry || Locate(entry)) return 0;
    m_slots.Add(entry, HashOf(entry));
    return 1;
}

int ZelSysSimpleHashTable::Insert(void* item)
{
    if (!item) return 0;
    unsigned int hash = m_key(item);
    if (m_slots.Find(hash, [&](void* stored) { return stored == item || m_compare(stored, item) == 1; })) return 0;
    m_slots.Add(item, hash);
    return 1;
}
