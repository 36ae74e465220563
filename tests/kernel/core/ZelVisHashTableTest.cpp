/*
 * Tests a hash table that maps pointers to pointers and can also be read by position. Entries keep
 * the order of insertion until one is removed; then the last entry moves into the gap. Small
 * tables check each rule by itself, and a long random history is compared with a plain list that
 * follows the same rule. Null marks the start and the end of a walk.
 */
#include "kernel/core/ZelVisHashTable.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <random>
#include <vector>

namespace {
// Multiples of 4 resemble aligned addresses. Callers start at 1, since key(0) would be null and
// end a walk.
void* key(uintptr_t n) { return reinterpret_cast<void*>(4 * n); }

// Walks the table with Next and checks on the way that Get finds the same key at the same
// position. At the end the value must have been reset to null.
std::vector<void*> keysInOrder(const ZelVisHashTable& table)
{
    std::vector<void*> keys;
    void* value = nullptr;
    for (void* k = table.Next(nullptr, value); k; k = table.Next(k, value)) {
        EXPECT_EQ(table.Get(int(keys.size())), k);
        keys.push_back(k);
    }
    EXPECT_EQ(value, nullptr);
    return keys;
}

TEST(ZelVisHashTable, GrowsByNumbersWithoutSmallFactors)
{
    // The results needn't be prime: 529 is 23 * 23 and stays as it is.
    const int cases[][2] = {{0, 0},   {1, 1},   {4, 5},     {8, 11},    {14, 17},
                            {19, 19}, {20, 23}, {100, 101}, {529, 529}, {1000, 1009}};
    for (const auto& [from, to] : cases) EXPECT_EQ(ZelVisHashTable::UpToNiceModulo(from), to);
    // The low 32 bits, 0x80000008, are shifted right by two as a signed number, which fills in
    // ones from the left.
    EXPECT_EQ(ZelVisHashIt(reinterpret_cast<void*>(uintptr_t(0x180000008))), 0xE0000002u); // the sign goes along
}

TEST(ZelVisHashTable, KeepsTheOrderOfInsertionAndFillsGapsWithTheLastEntry)
{
    ZelVisHashTable table(0, ZelVisHashIt, ZelVisHashCompare);
    void* value = nullptr;
    EXPECT_EQ(table.Next(nullptr, value), nullptr);
    for (int i = 1; i <= 6; ++i) EXPECT_EQ(table.Insert(key(i), key(10 * i)), 1); // the sixth makes it grow
    // A key already present is refused with 0 and keeps its old value, key(30).
    EXPECT_EQ(table.Insert(key(3), key(99)), 0);
    EXPECT_EQ(table.Locate(key(3), value), key(3));
    EXPECT_EQ(value, key(30));

    // Key 6, the last one, takes the place of key 2. The second call finds nothing and must change
    // nothing.
    table.Remove(key(2));
    table.Remove(key(2));
    EXPECT_EQ(keysInOrder(table), (std::vector<void*>{key(1), key(6), key(3), key(4), key(5)}));
    table.Remove(key(5));
    EXPECT_EQ(keysInOrder(table), (std::vector<void*>{key(1), key(6), key(3), key(4)}));
    EXPECT_EQ(table.Get(-1), nullptr);
    EXPECT_EQ(table.Get(4), nullptr);
    table.RemoveAll();
    EXPECT_EQ(table.LocateBucket(key(1)), nullptr);
    // The table has to stay usable after RemoveAll, and a null value is allowed.
    EXPECT_EQ(table.Insert(key(1), nullptr), 1);
}

TEST(ZelVisHashTable, HoldsWhatAPlainListHoldsThroughAnyHistory)
{
    // Few hashes for many keys: the chains are long, and neighbours in them differ in hash.
    const auto hash = [](void* k) { return unsigned(reinterpret_cast<uintptr_t>(k) / 4 % 7) * 101; };
    ZelVisHashTable table(97, hash, ZelVisHashCompare);
    std::vector<void*> expected;
    std::mt19937 random(11);
    for (int i = 0; i < 20000; ++i) {
        void* const k = key(1 + random() % 300);
        const auto found = std::find(expected.begin(), expected.end(), k);
        // The share of insertions alternates between 70 and 30 percent every 4000 steps, so the
        // table both fills up and drains.
        if (random() % 1000 < (i / 4000 % 2 ? 300u : 700u)) {
            ASSERT_EQ(table.Insert(k, k), found == expected.end());
            if (found == expected.end()) expected.push_back(k);
        } else {
            table.Remove(k);
            // Mirrors the table's rule of moving the last entry into the gap; plain erasing would
            // give another order.
            if (found != expected.end()) {
                *found = expected.back();
                expected.pop_back();
            }
        }
        // Walking the whole table at each step would be slow, so it is compared every 500 steps.
        if (i % 500 == 0) { ASSERT_EQ(keysInOrder(table), expected); }
    }
    size_t found = 0;
    // KeyLocate finds the first entry with a hash and NextWithKey the further ones. The seven
    // hashes cover all the keys, so the total must equal the size of the list.
    for (unsigned int h = 0; h < 7; ++h)
        for (void* k = table.KeyLocate(101 * h); k; k = table.NextWithKey(k), ++found) ASSERT_EQ(hash(k), 101 * h);
    EXPECT_EQ(found, expected.size());
    EXPECT_EQ(table.ReAllocate(3), 1); // too few: makes room for all
    EXPECT_EQ(keysInOrder(table), expected);
}
}
