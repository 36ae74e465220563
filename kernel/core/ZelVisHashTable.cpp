/*
 * Stores pairs densely in one array of slots and threads them into bucket chains by pointers into
 * that same array. Capacity and bucket count are one number, so Insert grows the block just when
 * it is full. LinkTo yields the pointer that leads to an entry, which lets Insert append and
 * Remove unlink without treating the head of a chain apart. Remove moves entries and ReAllocate
 * replaces the block, so entry pointers must not be kept across changes.
 */
#include "kernel/core/ZelVisHashTable.h"

#include "platform/framework/ZelTrace.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <new>
#include <utility>

ZelVisHashTable::ZelVisHashTable(int size, Hash hash, Compare compare) : m_compare(compare), m_hash(hash)
{
    ReAllocate(std::max(size, 5)); // without memory the first insertion tries again
}

ZelVisHashTable::Entry** ZelVisHashTable::LinkTo(void* key) const
{
    Entry** link = &HeadOf(key);
    while (*link && !m_compare((*link)->key, key)) link = &(*link)->next;
    return link;
}

int ZelVisHashTable::Insert(void* key, void* value)
{
    // Without buckets the modulo would divide by 0; the null link leads to the growth below, since
    // 0 entries equal 0 buckets.
    Entry** link = m_bucketCount ? LinkTo(key) : nullptr;
    if (link && *link) return 0;
    if (m_size == m_bucketCount) {
        if (!ReAllocate(0)) return -1;
        // The earlier link pointed into the block that has just been freed.
        link = LinkTo(key);
    }
    *link = &m_slots[m_size++];
    **link = {key, value, nullptr};
    return 1;
}

ZelVisHashTable::Entry* ZelVisHashTable::LocateBucket(void* key) const { return m_size ? *LinkTo(key) : nullptr; }

void* ZelVisHashTable::Locate(void* key, void*& value) const
{
    const Entry* entry = LocateBucket(key);
    value = entry ? entry->value : nullptr;
    return entry ? entry->key : nullptr;
}

void ZelVisHashTable::Remove(void* key)
{
    Entry** link = m_size ? LinkTo(key) : nullptr;
    if (!link || !*link) return;
    Entry* const removed = *link;
    *link = removed->next;

    // The last entry moves into the gap, so that the used slots stay dense.
    Entry* const last = &m_slots[m_size - 1];
    if (removed != last) {
        // Searched only after the unlinking, because the last entry may have followed the removed
        // one in the same chain.
        Entry** toLast = &HeadOf(last->key);
        while (*toLast != last) toLast = &(*toLast)->next;
        *toLast = removed;
        *removed = *last;
    }
    --m_size;

    // Shrinks below a quarter full: 13 entries in 53 buckets ask for 14 and get 17. If that fails,
    // the larger block simply stays.
    if (m_size >= 12 && m_size < m_bucketCount / 4.0) ReAllocate(int(m_size * 1.1));
}

void ZelVisHashTable::RemoveAll()
{
    m_size = 0;
    // Clearing the heads is enough, since an insertion overwrites the rest of an entry. The block
    // keeps its size.
    for (int i = 0; i < m_bucketCount; ++i) m_slots[i].head = nullptr;
}

int ZelVisHashTable::ReAllocate(int bucketCount)
{
    // Never too few for the entries: all of them move, or none.
    const int wanted = std::max({bucketCount < 1 ? 2 * m_bucketCount : bucketCount, m_size, 1});
    const int newCount = UpToNiceModulo(wanted);
    std::unique_ptr<Slot[]> slots(new (std::nothrow) Slot[newCount]);
    if (!slots) {
        char message[100];
        std::snprintf(message, sizeof message, "ZelVisHashTable: no memory for %d entries", newCount);
        ZelSysLogAbend(message);
        return 0;
    }

    const std::unique_ptr<Slot[]> old = std::exchange(m_slots, std::move(slots));
    m_bucketCount = newCount;
    const int count = std::exchange(m_size, 0);
    // The new block has room for all of them, so Insert cannot come back here, and the storage
    // order is kept.
    for (int i = 0; i < count; ++i) Insert(old[i].key, old[i].value);
    return 1;
}

void* ZelVisHashTable::Next(void* key, void*& value) const
{
    value = nullptr;
    int next = 0;
    if (key) {
        const Entry* entry = LocateBucket(key);
        if (!entry) return nullptr;
        // The place follows from the entry's address. Removing a key during such a walk can move
        // the last entry to a place already passed, where the walk misses it.
        next = int(static_cast<const Slot*>(entry) - m_slots.get()) + 1;
    }
    if (next >= m_size) return nullptr;
    value = m_slots[next].value;
    return m_slots[next].key;
}

void* ZelVisHashTable::Get(int index) const { return index >= 0 && index < m_size ? m_slots[index].key : nullptr; }

void* ZelVisHashTable::KeyLocate(unsigned int hash) const
{
    if (!m_size) return nullptr;
    // Different hashes share a bucket, such as 3 and 20 among 17 buckets, so the whole hash is
    // compared along the chain.
    const Entry* entry = m_slots[hash % unsigned(m_bucketCount)].head;
    while (entry && m_hash(entry->key) != hash) entry = entry->next;
    return entry ? entry->key : nullptr;
}

void* ZelVisHashTable::NextWithKey(void* key) const
{
    const Entry* entry = key ? LocateBucket(key) : nullptr;
    if (!entry) return nullptr;
    const unsigned int hash = m_hash(key);
    do entry = entry->next;
    while (entry && m_hash(entry->key) != hash);
    return entry ? entry->key : nullptr;
}

int ZelVisHashTable::UpToNiceModulo(int size)
{
    const auto isNice = [](unsigned int n) {
        for (unsigned int prime : {2, 3, 5, 7, 11, 13, 17, 19})
            if (prime < n && n % prime == 0) return false;
        return true;
    };
    // Counts up from the given size: 20, 21 and 22 have small factors, so 20 gives 23, while 19
    // stays 19.
    unsigned int n = unsigned(size);
    while (!isNice(n)) ++n;
    return int(n);
}

// The lowest two bits of an address are nearly always 0.
unsigned int ZelVisHashIt(void* key) { return unsigned(int32_t(uint32_t(reinterpret_cast<uintptr_t>(key))) >> 2); }
int ZelVisHashCompare(void* stored, void* asked) { return stored == asked; }
