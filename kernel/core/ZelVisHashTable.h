// Untyped keys to untyped values, with the caller's hash and equality. The table owns neither. Its entries lie densely
// in the order of insertion, in one block with the heads of the chains: adding one allocates only when the table is
// full.
#pragma once

#include <memory>

class ZelVisHashTable {
public:
    struct Entry {
        void* key = nullptr;
        void* value = nullptr;
        Entry* next = nullptr; // in the same bucket
    };
    using Hash = unsigned int (*)(void* key);
    using Compare = int (*)(void* stored, void* asked); // other than 0: equal

    ZelVisHashTable(int size, Hash hash, Compare compare);

    int Insert(void* key, void* value);          // 1 added, 0 already there (its value stays), -1 no memory
    Entry* LocateBucket(void* key) const;        // the key's entry or null
    void* Locate(void* key, void*& value) const; // the stored key or null
    void Remove(void* key);                      // the last entry takes the free place
    void RemoveAll();
    int Size() const { return m_size; }
    int ReAllocate(int bucketCount); // below 1: twice as many; 0 without memory, and nothing changed

    // In storage order: Next of null is the first key, Next of the last one null.
    void* Next(void* key, void*& value) const;
    void* Get(int index) const;

    // Keys of one hash value: the first, then those that follow a key.
    void* KeyLocate(unsigned int hash) const;
    void* NextWithKey(void* key) const;

    static int UpToNiceModulo(int size); // the next number without a prime factor below 20 but itself
    void PrintStats() const {}

private:
    struct Slot : Entry {
        Entry* head = nullptr; // of the bucket with this number, whatever entry lies here
    };
    Entry*& HeadOf(void* key) const { return m_slots[m_hash(key) % unsigned(m_bucketCount)].head; }
    Entry** LinkTo(void* key) const; // the pointer that leads to the key's entry, or the null at its chain's end

    Compare m_compare;
    Hash m_hash;
    std::unique_ptr<Slot[]> m_slots;
    int m_bucketCount = 0;
    int m_size = 0;
};

// For keys that are compared by address.
unsigned int ZelVisHashIt(void* key);
int ZelVisHashCompare(void* stored, void* asked);
