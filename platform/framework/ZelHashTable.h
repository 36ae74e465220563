#pragma once

#include <cstddef>
#include <vector>

namespace zel {
// Open addressing under both tables below: pointers with their hashes, never full.
class HashSlots {
public:
    template<class Equal> void* Find(unsigned int hash, const Equal& equal) const // null when absent
    {
        if (m_slots.empty()) return nullptr;
        for (size_t i = Start(hash);; i = (i + 1) & (m_slots.size() - 1)) {
            const Slot& slot = m_slots[i];
            if (!slot.entry || (slot.hash == hash && equal(slot.entry))) return slot.entry;
        }
    }
    void Add(void* entry, unsigned int hash);
    void Clear();

private:
    struct Slot {
        void* entry = nullptr;
        unsigned int hash = 0;
    };
    size_t Start(unsigned int hash) const { return (hash * 0x9e3779b97f4a7c15u >> 32) & (m_slots.size() - 1); }
    void Place(const Slot& slot);

    std::vector<Slot> m_slots; // their number is a power of two
    size_t m_count = 0;
};
}

// The caller's entries, found by key; owns none of them. Without functions the address itself is the key.
class ZelHashTable {
public:
    using Hash = unsigned int (*)(const void*);
    using Compare = int (*)(const void*, const void*); // 0 for equal keys

    ZelHashTable(Hash hash = nullptr, Compare compare = nullptr, int /*size*/ = 0) : m_hash(hash), m_compare(compare) {}
    int Insert(void* entry);               // 1; 0 and unchanged when an equal key is stored
    void* Locate(const void* entry) const; // the stored entry, or null
    void RemoveAll() { m_slots.Clear(); }  // forgets, frees nothing

private:
    unsigned int HashOf(const void* entry) const;

    Hash m_hash;
    Compare m_compare;
    zel::HashSlots m_slots;
};

// A set of pointers; mind the other compare rule.
class ZelSysSimpleHashTable {
public:
    ZelSysSimpleHashTable(int /*size*/, unsigned int (*key)(void*), int (*compare)(void*, void*)) // 1 for equal
        : m_key(key), m_compare(compare)
    {
    }
    int Insert(void* item); // 1 when it was not there yet

private:
    unsigned int (*m_key)(void*);
    int (*m_compare)(void*, void*);
    zel::HashSlots m_slots;
};
