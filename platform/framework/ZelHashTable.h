#pragma once

#include <cstddef>
#include <vector>

// The caller's entries, found by key; owns none of them.
class ZelHashTable {
public:
    using Hash = unsigned int (*)(const void*);
    using Compare = int (*)(const void*, const void*); // 0 for equal keys

    ZelHashTable(Hash = nullptr, Compare = nullptr, int size = 0); // without functions the address itself is the key
    int Insert(void* entry);                                       // 1; 0 and unchanged when an equal key is stored
    void* Locate(const void* entry) const;                         // the stored entry, or null
    void RemoveAll();                                              // forgets, frees nothing

private:
    struct Slot {
        void* entry = nullptr;
        unsigned int hash = 0;
    };
    unsigned int HashOf(const void* entry) const;
    size_t Find(const void* entry, unsigned int hash) const;
    void Grow();

    Hash m_hash;
    Compare m_compare;
    std::vector<Slot> m_slots; // open addressing; a power of two, never full
    size_t m_count = 0;
};

// A set of pointers; mind the other compare rule.
class ZelSysSimpleHashTable {
public:
    ZelSysSimpleHashTable(int size, unsigned int (*key)(void*), int (*compare)(void*, void*)); // 1 for equal
    int Insert(void* item); // 1 when it was not there yet

private:
    unsigned int (*m_key)(void*);
    int (*m_compare)(void*, void*);
    std::vector<std::vector<void*>> m_buckets;
    size_t m_count = 0;
};
